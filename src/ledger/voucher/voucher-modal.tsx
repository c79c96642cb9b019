import type { VatMode } from '../../core/types';
import './voucher.css';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import {
  DIRECTION_LABELS,
  isSalesDirection,
  isSettlement,
  SETTLEMENT_KINDS,
  type VoucherDirection,
} from '../../books/documents/directions';
import {
  PAY_METHODS,
  type PayMethod,
  type SummaryField,
  type VoucherForm,
} from '../../books/documents/form-rules';
import { getPartyMasterConfig } from '../../books/party/master';
import { computePartySignedBalance, findLedgerRow } from '../../books/rules/ledgers';
import type { PayStatus } from '../../books/rules/types';
import { formatAmount } from '../../core/values/money';
import { BookInput, PartyInput } from '../../smartinput/lists/party-list';
import {
  Badge,
  Button,
  Checkbox,
  type ComboHandle,
  closeModal,
  DateInput,
  Field,
  Icon,
  Modal,
  ModalContent,
  MoneyInput,
  quietEmoji,
  Select,
  Spacer,
  TextInput,
  Toolbar,
  useObservable,
  useRows,
} from '../../ui';
import { openErpPartyModal } from '../party/editor-commands';
import { deleteErpVoucherFromModal, openLinkedEventFromErpVoucher, saveErpVoucher } from './commands';
import {
  fillErpVoucherFullUnpaid,
  onErpVoucherDirectionChange,
  onErpVoucherManualTotalInput,
  onErpVoucherPaidAmountInput,
  onErpVoucherPartyChanged,
  onErpVoucherPayMethodChange,
  onErpVoucherPayStatusChange,
  recalcAllErpVoucherRows,
  VOUCHER_MODAL,
  voucherDraft,
} from './draft';
import { ITEM_POPUP } from './item-popup';
import { ItemTable } from './item-table';
import { VAT_MODES } from './vat-modes';

const DIRECTION_OPTIONS = Object.entries(DIRECTION_LABELS).map(([value, label]) => ({
  value: value as VoucherDirection,
  label,
}));
const VAT_OPTIONS = Object.entries(VAT_MODES).map(([value, { label }]) => ({
  value: value as VatMode,
  label,
}));
const METHOD_OPTIONS = PAY_METHODS.map((value) => ({
  value,
  label: value === '은행' ? '은행 (계좌이체)' : value,
}));
const STATUS_OPTIONS: { value: PayStatus; label: string }[] = [
  { value: 'unpaid', label: '🚨 미정산 (외상)' },
  { value: 'prepaid', label: '💰 선입 (선입금 / 선금)' },
  { value: 'partial', label: '🌓 부분수금 / 계약금' },
  { value: 'paid', label: '✅ 완납 / 지급완료' },
];

interface FormProps {
  form: VoucherForm;
}

function HeadFields({ form }: FormProps) {
  const bookList = useRef<ComboHandle>(null);
  const { code } = getPartyMasterConfig(form.party);

  function chooseMethod(method: PayMethod) {
    onErpVoucherPayMethodChange(method);
    if (method === '은행') bookList.current?.open();
  }

  return (
    <div class="voucher-head">
      <Field id="erp-v-date" label="📅 거래일자" required>
        <DateInput {...voucherDraft.bind('date')} />
      </Field>
      <Field id="erp-v-direction" label="거래구분" required class="voucher-direction">
        <Select value={form.direction} onChange={onErpVoucherDirectionChange} options={DIRECTION_OPTIONS} />
      </Field>
      <Field
        id="erp-v-party"
        label="🏢 장부명 / 거래처명"
        required
        class="voucher-party"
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
      <Field id="erp-v-vat-mode" label="🧾 세금(부가세) 계산" class="voucher-vat-mode">
        <Select value={form.vatMode} onChange={recalcAllErpVoucherRows} options={VAT_OPTIONS} />
      </Field>
      <Field id="erp-v-no" label="🔢 전표번호">
        <TextInput {...voucherDraft.bind('voucherNo')} placeholder="자동채번" />
      </Field>
      <Field id="erp-v-memo" label="📝 적요 (건명 / 현장명 / 품목요약)" class="voucher-memo">
        <TextInput
          {...voucherDraft.bind('memo')}
          placeholder="비워두면 품목명 기준으로 자동 생성됩니다 (예: 현수막철거인건비 외 1건)"
        />
      </Field>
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
      <Field id="erp-v-pay-status" label="✅ 수금/지급 상태">
        <Select value={form.payStatus} onChange={onErpVoucherPayStatusChange} options={STATUS_OPTIONS} />
      </Field>
    </div>
  );
}

interface AmountProps {
  id: string;
  label: string;
  caption: ComponentChildren;
  value: number;
  onChange: (amount: number) => void;
  isMain?: boolean;
}

const Amount = ({ id, label, caption, isMain, ...input }: AmountProps) => (
  <label class="voucher-amount" for={id} data-main={isMain || undefined}>
    <span>
      {quietEmoji(label)} <small>{caption}</small>
    </span>
    <MoneyInput id={id} {...input} />
  </label>
);

function Summary({ form }: FormProps) {
  const isVoucher = isSettlement(form.direction);
  const bind = (field: SummaryField) => ({
    value: form[field],
    onChange: (amount: number) => onErpVoucherManualTotalInput(field, amount),
  });
  return (
    <div class="voucher-summary">
      <Amount id="erp-v-supply-sum" label="공급가액" caption="금액" {...bind('supply')} />
      <Amount id="erp-v-vat-sum" label="부가세" caption="세액" {...bind('vat')} />
      <Amount id="erp-v-total-sum" label="거래합계" caption="역산" isMain={!isVoucher} {...bind('total')} />
      <Amount
        id="erp-v-paid-amount"
        label="결제액"
        caption={<span id="erp-v-paid-sub">{isSalesDirection(form.direction) ? '수금액' : '지급액'}</span>}
        isMain={isVoucher}
        value={form.paid}
        onChange={onErpVoucherPaidAmountInput}
      />
    </div>
  );
}

function Balance({ form }: FormProps) {
  const isSales = isSalesDirection(form.direction);
  const balance = computePartySignedBalance(form.party, isSales);
  const amount = `₩${formatAmount(Math.abs(balance))}원`;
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
  return (
    <>
      <b class="tone-danger">
        현재 {isSales ? '미수잔액' : '미지급잔액'}: {amount}
      </b>
      <Button size="sm" onClick={() => fillErpVoucherFullUnpaid()}>
        전액채우기
      </Button>
    </>
  );
}

function Options({ form }: FormProps) {
  const isVoucher = isSettlement(form.direction);
  return (
    <div class="voucher-options">
      <Toolbar class="voucher-checks">
        <Checkbox id="erp-v-chk-tax" {...voucherDraft.bind('hasTaxInvoice')} disabled={isVoucher}>
          🧾 세금계산서 발행/수취 처리
        </Checkbox>
        <Checkbox id="erp-v-chk-print" {...voucherDraft.bind('printAfterSave')} disabled={isVoucher}>
          저장 후 거래명세표 바로 인쇄
        </Checkbox>
        <Checkbox id="erp-v-chk-cal" {...voucherDraft.bind('showOnCalendar')}>
          📅 달력 날짜칸에 표시
        </Checkbox>
      </Toolbar>
      <Toolbar id="erp-v-party-balance-hint">
        {form.party.trim() && (
          <>
            <Balance form={form} />
            {form.coveredAmount > 0 && (
              <Badge tone="info">📌 별도 선입/수금 ₩{formatAmount(form.coveredAmount)}원 충당 중</Badge>
            )}
          </>
        )}
      </Toolbar>
      <Field id="erp-v-due-date" label="수금/결제예정일:" inline>
        <DateInput {...voucherDraft.bind('dueDate')} disabled={isVoucher} />
      </Field>
    </div>
  );
}

function titleOf({ id, party, direction }: VoucherForm): string {
  if (id) return `🧾 [${findLedgerRow(id)?.vendorName ?? party}] 거래전표 상세 · 수정`;
  return isSettlement(direction) ? SETTLEMENT_KINDS[direction].formTitle : '🧾 매입매출 거래전표 입력 · 수정';
}

const Footer = ({ isEditing }: { isEditing: boolean }) => (
  <>
    {isEditing && (
      <>
        <Button id="erp-v-btn-delete" variant="danger" onClick={() => deleteErpVoucherFromModal()}>
          전표 삭제
        </Button>
        <Button id="erp-v-btn-open-event" onClick={() => openLinkedEventFromErpVoucher()}>
          📅 달력 상세창 열기
        </Button>
      </>
    )}
    <Spacer />
    <Button onClick={() => closeModal(VOUCHER_MODAL)}>취소</Button>
    {/* The next collection opens with the remaining balance filled in: a double click would book that too. */}
    <Button onClick={(click) => click.detail < 2 && saveErpVoucher(true)}>🔄 연속 등록</Button>
    <Button variant="primary" onClick={() => saveErpVoucher()}>
      ✅ 확인 (저장)
    </Button>
  </>
);

function Voucher() {
  const form = useObservable(voucherDraft);
  useRows('cal_events', 'cal_clients');
  const { badge, tone } = VAT_MODES[form.vatMode];
  const title = (
    <>
      <span id="erp-v-modal-title">{quietEmoji(titleOf(form))}</span>{' '}
      <Badge id="erp-v-party-vat-badge" tone={tone}>
        {quietEmoji(badge)}
      </Badge>
    </>
  );
  return (
    <ModalContent title={title} footer={<Footer isEditing={Boolean(form.id)} />}>
      <input type="hidden" id="erp-v-id" value={form.id} />
      <div class="voucher-top">
        <HeadFields form={form} />
        <Summary form={form} />
      </div>
      {!isSettlement(form.direction) && <ItemTable />}
      <Options form={form} />
    </ModalContent>
  );
}

export const VoucherModal = () => (
  <Modal id={VOUCHER_MODAL} size="lg" width="1080px" class="voucher" onClose={() => closeModal(ITEM_POPUP)}>
    <Voucher />
  </Modal>
);
