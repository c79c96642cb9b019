/** The voucher form's fields: what every document needs in front, the rest folded under a line that says what it holds. */

import type { ComponentChildren } from 'preact';
import { useMemo, useRef } from 'preact/hooks';
import {
  DIRECTION_LABELS,
  isAdvance,
  isSalesDirection,
  isSettlement,
} from '../../books/documents/directions';
import {
  holdsUnusualDetails,
  PAY_METHODS,
  type PayMethod,
  type SummaryField,
  type VoucherForm,
} from '../../books/documents/form-rules';
import { getPartyMasterConfig } from '../../books/party/master';
import { bookWithoutMoney } from '../../books/rules/books';
import { computePartySignedBalance } from '../../books/rules/ledger/ledgers';
import type { PayStatus } from '../../books/rules/types';
import { formatWon } from '../../core/values/money';
import { BookInput, PartyInput } from '../../smartinput/lists/party-list';
import {
  Badge,
  Button,
  Checkbox,
  type ComboHandle,
  DateInput,
  Disclosure,
  Field,
  Icon,
  MoneyInput,
  Notice,
  type Option,
  quietEmoji,
  Select,
  SmallButton,
  TextInput,
  Toolbar,
} from '../../ui';
import { openErpPartyModal } from '../party/editor-commands';
import {
  fillErpVoucherFullUnpaid,
  onErpVoucherDirectionChange,
  onErpVoucherManualTotalInput,
  onErpVoucherPaidAmountInput,
  onErpVoucherPartyChanged,
  onErpVoucherPayMethodChange,
  onErpVoucherPayStatusChange,
  recalcAllErpVoucherRows,
  voucherDraft,
} from './draft';
import { VAT_MODES } from './vat-modes';

/**
 * Only the label of 은행 is longer; its value stays the bare method, which is what chooseMethod
 * compares with.
 */
const METHOD_OPTIONS = PAY_METHODS.map((value) => ({
  value,
  label: value === '은행' ? '은행 (계좌이체)' : value,
}));
/**
 * Typed as a full Record, so a status added to PayStatus fails to compile until it has a label
 * here.
 */
const STATUS_LABELS: Record<PayStatus, string> = {
  unpaid: '🚨 미정산 (외상)',
  prepaid: '💰 선입 (선입금 / 선금)',
  partial: '🌓 부분수금 / 계약금',
  paid: '✅ 완납 / 지급완료',
};
/** A payment of any size is made. Whether it settles a debt is the statements' to say. */
const PAYMENT_LABELS: Option<PayStatus>[] = [
  { value: 'paid', label: '💵 수금 / 지급 (외상 대금)' },
  { value: 'prepaid', label: '💰 선입 / 선지급 (선금)' },
];

/**
 * The form is handed down to be drawn. Changes go back through voucherDraft.bind or the handlers
 * of ./draft; nothing here writes to this object.
 */
interface FormProps {
  form: VoucherForm;
}

/**
 * The number beside the label appears once the master data has a code for the typed name. The
 * direction picks the side handed to PartyInput. onCommit stands after the spread, so it wins over
 * one that bind might bring.
 */
const PartyField = ({ form }: FormProps) => {
  const { code } = getPartyMasterConfig(form.party);
  return (
    <Field
      id="erp-v-party"
      label="🏢 장부명 / 거래처명"
      required
      class="voucher-wide"
      aside={<span id="erp-v-party-code">{code && `장부#${code}`}</span>}
    >
      <PartyInput
        side={isSalesDirection(form.direction) ? 'sales' : 'purchase'}
        {...voucherDraft.bind('party')}
        onCommit={onErpVoucherPartyChanged}
        placeholder="거래처명 선택 또는 직접 입력"
      />
      <Button onClick={() => openErpPartyModal(form.party, true)}>+ 장부등록/수정</Button>
    </Field>
  );
};

const DateField = () => (
  <Field id="erp-v-date" label="📅 거래일자" required>
    <DateInput {...voucherDraft.bind('date')} />
  </Field>
);

/**
 * The choice reaches further than its own field: it decides which layout MainFields draws, how
 * balance and amounts are worded, and which fields Details folds away.
 */
const DirectionField = ({ form }: FormProps) => (
  <Field id="erp-v-direction" label="거래구분" required>
    <Select value={form.direction} onChange={onErpVoucherDirectionChange} options={DIRECTION_LABELS} />
  </Field>
);

/**
 * Stands in front for a statement and in Details for a payment, so MainFields and Details do not
 * both draw its id.
 */
const MemoField = () => (
  <Field id="erp-v-memo" label="📝 적요 (건명 / 현장명 / 품목요약)" class="voucher-wide">
    <TextInput
      {...voucherDraft.bind('memo')}
      placeholder="비워두면 품목명 기준으로 자동 생성됩니다 (예: 현수막철거인건비 외 1건)"
    />
  </Field>
);

/**
 * The reverse of MemoField: in front for a payment, folded into Details for other documents.
 */
function MethodFields({ form }: FormProps) {
  const bookList = useRef<ComboHandle>(null);
  function chooseMethod(method: PayMethod) {
    // The method is handed to the draft before the list opens. For 은행 the account still has to be
    // named, so the book list opens at once; other methods leave it alone.
    onErpVoucherPayMethodChange(method);
    if (method === '은행') bookList.current?.open();
  }
  return (
    <>
      <Field id="erp-v-pay-method" label="💳 결제방법">
        <Select value={form.payMethod} onChange={chooseMethod} options={METHOD_OPTIONS} />
      </Field>
      <Field id="erp-v-ledger-book" label="📒 결제장부">
        <BookInput
          {...voucherDraft.bind('ledgerBook')}
          comboRef={bookList}
          payMethod={form.payMethod}
          isSales={isSalesDirection(form.direction)}
          placeholder="예: 기업은행 / 외상매출"
        />
      </Field>
    </>
  );
}

interface AmountProps {
  id: string;
  label: string;
  /**
   * Takes markup as well as text, since PaidAmount passes a span with an id of its own.
   */
  caption: ComponentChildren;
  value: number;
  onChange: (amount: number) => void;
  isMain?: boolean;
  allowNegative?: boolean;
}

/**
 * value, onChange and allowNegative travel to MoneyInput in the rest props. A plain false would be
 * written out as data-main="false" and still match a [data-main] selector, so undefined leaves the
 * attribute off.
 */
const Amount = ({ id, label, caption, isMain, ...input }: AmountProps) => (
  <label class="voucher-amount" for={id} data-main={isMain || undefined}>
    <span>
      {quietEmoji(label)} <small>{caption}</small>
    </span>
    <MoneyInput id={id} {...input} />
  </label>
);

const SUMS: Record<SummaryField, { label: string; caption: string }> = {
  supply: { label: '공급가액', caption: '금액' },
  vat: { label: '부가세', caption: '세액' },
  total: { label: '거래합계', caption: '역산' },
};

/**
 * field names both the form value shown and the sum that the handler is told was typed, so total
 * gets the id erp-v-total-sum and reports 'total'. The total is in front for a statement and in
 * Details for a payment; supply and VAT are folded for both.
 */
const Sum = ({ form, field, isMain }: FormProps & { field: SummaryField; isMain?: boolean }) => (
  <Amount
    id={`erp-v-${field}-sum`}
    {...SUMS[field]}
    isMain={isMain}
    // Below 0 for a return.
    allowNegative={!isSettlement(form.direction)}
    value={form[field]}
    onChange={(amount) => onErpVoucherManualTotalInput(field, amount)}
  />
);

/**
 * The main figure of a payment; for a statement the total has that place. Unlike Sum, it passes no
 * allowNegative.
 */
const PaidAmount = ({ form }: FormProps) => (
  <Amount
    id="erp-v-paid-amount"
    label="결제액"
    caption={<span id="erp-v-paid-sub">{isSalesDirection(form.direction) ? '수금액' : '지급액'}</span>}
    isMain={isSettlement(form.direction)}
    value={form.paid}
    onChange={onErpVoucherPaidAmountInput}
  />
);

/**
 * The sign picks the wording, and the amount is shown without it. For a sales party, 30,000 reads
 * as 미수잔액 30,000 still to be received, and -30,000 as 선입금(선수금) 30,000 already held in advance.
 * Zero gets a plain line with no button.
 */
function OpenBalance({ form }: FormProps) {
  const isSales = isSalesDirection(form.direction);
  const balance = computePartySignedBalance(form.party, isSales);
  const amount = formatWon(Math.abs(balance));
  if (balance === 0) return <span class="tone-muted">현재 잔액 0원</span>;
  if (balance < 0) {
    return (
      <span>
        <b class="tone-success">
          <Icon emoji="💰" /> 현재 {isSales ? '선입금(선수금)' : '선지급(선급금)'} 잔액: {amount}
        </b>{' '}
        <span class="tone-muted">(새 전표 저장 시 자동 차감)</span>
      </span>
    );
  }
  // A stored payment is in the balance already, and an advance waits for the next sale with its whole sum.
  const isMoney = !bookWithoutMoney(form.ledgerBook);
  // All four must hold before the typed sum is compared with the debt: not yet stored, a
  // settlement, no advance, and a book that stands for money. A book that bookWithoutMoney names,
  // such as 상계, raises no warning.
  const paysDebts = !form.id && isSettlement(form.direction) && !isAdvance(form.direction) && isMoney;
  // With 300,000 open and 350,000 typed, 50,000 is too much and the warning appears; 200,000 typed
  // gives -100,000 and stays silent.
  const tooMuch = paysDebts ? form.paid - balance : 0;
  return (
    <>
      <b class="tone-danger">
        현재 {isSales ? '미수잔액' : '미지급잔액'}: {amount}
      </b>
      <SmallButton onClick={() => fillErpVoucherFullUnpaid()}>전액채우기</SmallButton>
      {tooMuch > 0 && (
        <span role="status" class="tone-warn">
          잔액보다 {formatWon(tooMuch)} 많습니다. 남는 돈은 {isSales ? '선수금' : '선지급금'}이 됩니다.
        </span>
      )}
    </>
  );
}

/**
 * The toolbar is drawn even without a party; only its contents wait for a name that is more than
 * spaces. The badge also needs a covered amount above 0.
 */
const Balance = ({ form }: FormProps) => (
  <Toolbar id="erp-v-party-balance-hint">
    {form.party.trim() && (
      <>
        <OpenBalance form={form} />
        {form.coveredAmount > 0 && (
          <Badge tone="info">
            {`📌 별도 ${isSalesDirection(form.direction) ? '선입/수금' : '선지급/지급'} ${formatWon(form.coveredAmount)} 충당 중`}
          </Badge>
        )}
      </>
    )}
  </Toolbar>
);

/** A set-off lowers two balances, and each side of the ledger has its own. */
function SetOffHint({ form }: FormProps) {
  // Only the book 상계 gets the hint: a money book gives a falsy value here, and any other name
  // fails the comparison. An advance is left out whatever its book.
  if (isAdvance(form.direction) || bookWithoutMoney(form.ledgerBook) !== '상계') return null;
  // The counterpart is on the opposite side: a set-off in sales needs its twin among the purchase
  // payments.
  const other = isSalesDirection(form.direction) ? '매입 원장의 [지급 등록]' : '매출 원장의 [수금 등록]';
  return (
    <Notice id="erp-v-set-off" tone="warn" role="status">
      이 전표는 {isSalesDirection(form.direction) ? '받을' : '줄'} 돈만 줄입니다. {other}에도 같은 금액을
      결제장부 "상계"로 적어야 양쪽 잔액이 맞습니다.
    </Notice>
  );
}

/** Who pays how much, when and how. */
const PaymentFields = ({ form }: FormProps) => (
  <div class="voucher-head voucher-payment">
    <PartyField form={form} />
    <Balance form={form} />
    <PaidAmount form={form} />
    <DateField />
    <MethodFields form={form} />
    <DirectionField form={form} />
    <SetOffHint form={form} />
  </div>
);

/**
 * Method and book are missing here since Details holds them for a statement. The total leads the
 * summary, followed by the paid amount.
 */
const StatementFields = ({ form }: FormProps) => (
  <div class="voucher-top">
    <div class="voucher-head">
      <PartyField form={form} />
      <DateField />
      <Balance form={form} />
      <MemoField />
      <DirectionField form={form} />
    </div>
    <div class="voucher-summary">
      <Sum form={form} field="total" isMain />
      <PaidAmount form={form} />
    </div>
  </div>
);

/**
 * Details asks the same isSettlement question, and the two must stay matched: a field shown in
 * front for one kind of document is left out of the fold for it. A field moved in one place has to
 * move in the other, or it is drawn twice or not at all.
 */
export const MainFields = ({ form }: FormProps) =>
  isSettlement(form.direction) ? <PaymentFields form={form} /> : <StatementFields form={form} />;

/**
 * Looked up by side first, then by status: partial is 부분수금 in sales and 부분지급 in purchase.
 */
const SHORT_STATUS: Record<'sales' | 'purchase', Record<PayStatus, string>> = {
  sales: { unpaid: '미수금', prepaid: '선입금', partial: '부분수금', paid: '완납' },
  purchase: { unpaid: '미지급', prepaid: '선지급', partial: '부분지급', paid: '지급완료' },
};

/** What the folded fields hold, so that nobody has to open them to see that all is as usual. */
function detailsOf({ direction, voucherNo, vatMode, payMethod, payStatus, hasTaxInvoice }: VoucherForm) {
  const vat = VAT_MODES[vatMode].short;
  const status = SHORT_STATUS[isSalesDirection(direction) ? 'sales' : 'purchase'][payStatus];
  // A payment's method already stands in front, so the line leaves it out, and the status with it.
  const own = isSettlement(direction) ? [] : [payMethod, status];
  // The false of an unticked invoice box and an empty voucher number drop out before the join, so
  // no stray dots remain. A statement in that state is left with method, status and VAT.
  return [...own, vat, hasTaxInvoice && '계산서 처리', voucherNo].filter(Boolean).join(' · ');
}

/**
 * The key and the memo both follow form.id: another document mounts a fresh Disclosure with its
 * own starting state, while edits to the same one pass an unchanged open. For a payment the due
 * date, the tax invoice and printing stay visible but disabled.
 */
export function Details({ form }: FormProps) {
  const isPayment = isSettlement(form.direction);
  // Only asked when the form opens: it must not unfold or fold while somebody types.
  const isUnusual = useMemo(() => holdsUnusualDetails(form), [form.id]);
  return (
    <Disclosure
      key={form.id}
      id="erp-v-details"
      open={isUnusual}
      title={
        <>
          {isPayment ? '전표번호 · 세금 · 상태 · 적요' : '결제방법 · 세금 · 전표번호'}{' '}
          <span class="voucher-details">{detailsOf(form)}</span>
        </>
      }
    >
      <div class="voucher-head">
        {isPayment ? <MemoField /> : <MethodFields form={form} />}
        <Field id="erp-v-pay-status" label="✅ 수금/지급 상태">
          <Select
            value={form.payStatus}
            onChange={onErpVoucherPayStatusChange}
            options={isPayment ? PAYMENT_LABELS : STATUS_LABELS}
          />
        </Field>
        <Field id="erp-v-vat-mode" label="🧾 세금(부가세) 계산">
          <Select value={form.vatMode} onChange={recalcAllErpVoucherRows} options={VAT_MODES} />
        </Field>
        <Field id="erp-v-no" label="🔢 전표번호">
          <TextInput {...voucherDraft.bind('voucherNo')} placeholder="자동채번" />
        </Field>
        <Field id="erp-v-due-date" label="수금/결제예정일:">
          <DateInput {...voucherDraft.bind('dueDate')} disabled={isPayment} />
        </Field>
        <Sum form={form} field="supply" />
        <Sum form={form} field="vat" />
        {isPayment && <Sum form={form} field="total" />}
      </div>
      <Toolbar class="voucher-checks">
        <Checkbox id="erp-v-chk-tax" {...voucherDraft.bind('hasTaxInvoice')} disabled={isPayment}>
          🧾 세금계산서 발행/수취 처리
        </Checkbox>
        <Checkbox id="erp-v-chk-print" {...voucherDraft.bind('printAfterSave')} disabled={isPayment}>
          저장 후 거래명세표 바로 인쇄
        </Checkbox>
        <Checkbox id="erp-v-chk-cal" {...voucherDraft.bind('showOnCalendar')}>
          📅 달력 날짜칸에 표시
        </Checkbox>
      </Toolbar>
    </Disclosure>
  );
}
