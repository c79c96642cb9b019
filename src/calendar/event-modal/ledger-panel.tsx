/*
 * Renders the money part of the event form and sums up, while the user types, what a save would
 * book. LedgerPanel and ReceiptFields read the shared eventDraft and their inputs write back to
 * it, so nothing typed here is stored until the form is saved. Choosing a job for a purchase in
 * SiteCosts is different: it commits at once through giveTo. The summary is put together from
 * helpers that return an empty string when they have nothing to say. When the form shows a later
 * day of a repeating event, the figures are presented as those of its first day.
 */
import type { ComponentChildren } from 'preact';
import { captureDocument } from '../../books/capture';
import { toWon } from '../../books/rules/amounts';
import { isPurchaseStatementEvent } from '../../books/rules/classify';
import { tellClosings } from '../../books/rules/ledger/details';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { claimOn, unspentCredit } from '../../books/rules/ledger/ledgers';
import { boughtFor, boughtForJob, discountOn, sharedCostsOf, workOf } from '../../books/site-costs';
import { paysWhatIsOpen } from '../../books/titles/money';
import { commitRows, findRow } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission, requireFinance } from '../../core/user/rights';
import { shortDay, spokenDay } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import {
  methodInJob,
  PAYMENT_METHODS,
  type PaymentMethod,
  shownMethod,
} from '../../korean/money/payment-methods';
import { ClientChips } from '../../smartinput/lists/item-list';
import {
  Card,
  Checkbox,
  Disclosure,
  Field,
  FormGrid,
  MoneyInput,
  Notice,
  quietEmoji,
  Select,
  SmallButton,
  useObservable,
  useRows,
} from '../../ui';
import { noteOnVatOfClient } from '../automatics/notices';
import { movedByFields } from '../automatics/open-money';
import { PastPriceHint } from '../automatics/title-banner';
import { describePayment } from '../phone/quick-collection';
import {
  addVatToTypedAmount,
  billedAmount,
  lacksVat,
  onAmountTyped,
  onLedgerVatCheckboxChange,
} from '../quote-panel/quote-draft';
import { eventDraft, mayBeOffer, onEventPaymentStatusChange } from './draft';
import { Fold } from './fold';
import { type EventForm, formOf } from './form';
import { costLine, ledgerLine } from './ledger-line';
import { bookedDayOfForm, eventAsOpened, openedDay, openedForm, sourceOfForm } from './open';
import { recordOf } from './record';

const nameOf = (job: CalendarEvent) => `${shortDay(job.start_date)} ${workOf(job)}`;

/**
 * Books the purchase as a cost of the chosen job, independently of the draft. requireFinance also
 * gets a callback with the same two ids, and the rows are looked up after that check, so a
 * repeated call works on the rows as they are by then.
 */
async function giveTo(jobId: string, purchaseId: string): Promise<void> {
  if (!requireFinance('매입의 연결 현장 변경', () => giveTo(jobId, purchaseId))) return;
  const [job, purchase] = [findRow('cal_events', jobId), findRow('cal_events', purchaseId)];
  // If either id finds no row, nothing is saved and no toast appears.
  if (!job || !purchase) return;
  await toastWhenSaved(
    commitRows({ cal_events: [boughtFor(job, purchase)] }, { audit: purchase.title }),
    `✅ ${purchase.client_name} 매입 ${formatWon(toWon(purchase.expense_amount))}을 [${nameOf(job)}]의 원가로 넣었습니다.`,
  );
}

function SiteCosts({ job }: { job: CalendarEvent }) {
  const costs = sharedCostsOf(job);
  if (!costs.length) return null;
  // A guessed link selects the empty value and not job.id. Picking a listed job is then a change
  // of the value, which calls giveTo and turns the guess into a choice. Once the link is no guess,
  // the empty option is gone and job.id is selected.
  return (
    <ul class="evt-site-costs" aria-label="연결 현장 매입">
      {costs.map(({ purchase, sum, jobs, isGuess }) => (
        <li key={purchase.id}>
          <span>
            {shortDay(purchase.start_date)} {purchase.client_name} <b>{formatWon(sum)}</b>
          </span>
          <Select
            aria-label="어느 일정의 매입인가요?"
            title={isGuess ? '날짜가 가까운 일정의 원가로 넣었습니다. 맞는 일정을 고르세요.' : undefined}
            options={[
              ...(isGuess ? [{ value: '', label: `추정: ${nameOf(job)}` }] : []),
              ...jobs.map((each) => ({ value: each.id, label: nameOf(each) })),
            ]}
            value={isGuess ? '' : job.id}
            onChange={(id) => giveTo(id, purchase.id)}
          />
        </li>
      ))}
    </ul>
  );
}

/**
 * OFFER isn't in this list. LedgerPanel puts it in front for forms that are an offer or may become
 * one.
 */
const PAYMENT_STATUSES = [
  { value: 'none', label: '➖ 해당없음 (일반 일정)' },
  { value: 'unpaid', label: '⚠️ 미정산 (전액 미수금)' },
  { value: 'partial', label: '🌓 부분입금 (선금만 입금/잔금남음)' },
  { value: 'billed', label: '🧾 청구완료 (입금대기)' },
  { value: 'paid', label: '✅ 정산완료 (전액 완납)' },
  { value: 'expense', label: '💸 지출/매입 내역' },
];

/** Only quoted so far: nobody owes it. */
const OFFER = { value: 'offer', label: '📐 견적/청구전' };

/**
 * Each label is an emoji, a space and the text. labelIn relies on that order to cut the emoji off.
 */
const TAX_STATUSES = [
  { value: 'none', label: '➖ 증빙 미지정' },
  { value: 'unissued', label: '⏳ 세금계산서 미발행' },
  { value: 'issued', label: '✅ 세금계산서 발행완료' },
  { value: 'cash_receipt', label: '🧾 현금영수증 발행' },
  { value: 'card', label: '💳 카드결제 완료' },
];

/**
 * The Record type demands an icon for each payment method, so a method added to the type doesn't
 * compile until it has one here.
 */
const ICONS: Record<PaymentMethod, string> = { 현금: '💵', 카드: '💳', 계좌이체: '🏦', 어음: '📄' };
/**
 * An option's value is the word that methodInJob gives, not the method itself. The field therefore
 * selects by shownMethod of what the draft holds.
 */
const METHOD_OPTIONS = [
  { value: '', label: '선택 안함' },
  ...PAYMENT_METHODS.map((method) => ({
    value: methodInJob(method) as string,
    label: `${ICONS[method]} ${methodInJob(method)}`,
  })),
];

/**
 * Cuts everything up to the first space. The label of the empty payment method has no emoji and
 * would lose its first word, so ReceiptFields asks for a method's label only when one is set. A
 * value that isn't among the options is returned as it stands.
 */
const labelIn = (options: readonly { value: string; label: string }[], value: string) =>
  // Without its emoji.
  options.find((option) => option.value === value)?.label.replace(/^\S+ /, '') ?? value;

/** Whether a cost is paid or owed depends on its title, its method and its proof, so the line says what will be booked. */
function purchaseLine(form: EventForm): string {
  // A payment that the fields amount to goes first: its description is the whole line, and no cost
  // is worked out.
  const payment = movedByFields(form);
  if (payment) return `💸 저장하면: ${describePayment(payment, form.startDate)}`;
  // The price of what is marked as an expense is what the firm pays.
  const isCost = form.amount ? form.paymentStatus === 'expense' && !form.expenseAmount : form.expenseAmount;
  // A price of 100,000 with a cost of 30,000 is a job that also cost something: isCost is false,
  // and the empty result makes LedgerPanel show ledgerLine instead. A price of 50,000 marked as an
  // expense, with no separate cost, does count as one.
  if (!isCost || !hasFinancePermission()) return '';
  // Builds the row that a save would make, without storing it. Images and quote files are left
  // out, because this runs again whenever the panel renders and only the figures are read.
  const booked = recordOf({ ...form, images: [], quoteFiles: [] }, sourceOfForm(), true);
  if (!isPurchaseStatementEvent(booked)) return '';
  // Both figures come from the built row, since it may count as paid what nobody typed as
  // received: goods for 150,000 whose title says they were bought by card have a paid amount of
  // 150,000.
  return costLine(Number(booked.expense_amount), Number(booked.paid_amount));
}

/** Money of a visit that pays what the client owes, and not the work of that day. */
function noteOnDebt({ id, title, client, amount, paidAmount, startDate }: EventForm): string {
  // The claim is looked up only for a new event with a client and received money but no price. In
  // other cases the total is 0, which ends in an empty line.
  const { total } = !id && client && !amount && paidAmount ? claimOn(client) : { total: 0 };
  // paysWhatIsOpen reads the field names of a stored row, so the draft's names are translated
  // first.
  const money = { title, client_name: client, paid_amount: paidAmount, start_date: startDate };
  return total && hasFinancePermission() && paysWhatIsOpen(money)
    ? `💵 받은 돈은 남은 미수 ${formatWon(total)}에서 빠집니다`
    : '';
}

/** What is being typed stays until it is saved, and is merged then. A payment that has come in meanwhile must be seen before. */
function bookedMeanwhile(id: string): string {
  const event = findRow('cal_events', id);
  // Compares by identity: the same object means that the row hasn't been replaced since the modal
  // opened. A new event has no row and ends here, too.
  if (!event || event === eventAsOpened.get() || !hasFinancePermission()) return '';
  // Compares the form as it was opened with the row as it is now, not with the draft. Otherwise
  // the user's own typing would be reported as a change in the books.
  const [opened, present] = [openedForm.get(), formOf(event)];
  // If 300,000 has come in and the price is as before, the first entry is false and is filtered
  // out, so the note names the payment alone.
  const changed = [
    present.amount !== opened.amount && `청구 ${formatWon(present.amount)}`,
    present.paidAmount !== opened.paidAmount && `입금 ${formatWon(present.paidAmount)}`,
  ].filter(Boolean);
  return changed.length ? `📒 그 사이 장부가 바뀌었습니다(${changed.join(', ')})` : '';
}

/** What is marked there belongs to the month in which it was booked: the visit of January isn't paid because December's is. */
function OfBookedDay({ children }: { children: ComponentChildren }) {
  // booked is filled only if openedDay is set, which is why day! below needs no check of its own.
  const [booked, day] = [bookedDayOfForm(), openedDay.get()];
  if (!booked) return <>{children}</>;
  return (
    <>
      <Notice>
        🔁 {spokenDay(day!)} 방문의 금액은 장부에 없습니다. 이번 것도 받을 돈이면 [📋 일정 복제]로 따로 등록해
        주세요.
      </Notice>
      <Disclosure title={`📒 첫 회(${spokenDay(booked)})의 금액 · 정산 상태`}>{children}</Disclosure>
    </>
  );
}

export function LedgerPanel() {
  // Credit, purchases and the stored job come from rows and not from the draft, so the panel must
  // also render again when the table changes.
  useRows('cal_events');
  const form = useObservable(eventDraft);
  const credit = form.client && form.paymentStatus !== 'expense' ? unspentCredit(form.client, form.id) : 0;
  // Without finance rights, or for a new event, there is no job. Purchases and discount then count
  // as 0, and SiteCosts isn't rendered.
  const job = hasFinancePermission() ? findRow('cal_events', form.id) : undefined;
  const [bought, discount] = job ? [boughtForJob(job), discountOn(job)] : [0, 0];
  const isVatOnTop = form.vatMode === 'exclusive';
  // Order here is the order on screen; empty strings and false are skipped when rendering.
  // ledgerLine expects the amount with its VAT inside, hence billedAmount and not the typed
  // amount. The split further down keeps each separator with the part before it, so "a · b"
  // becomes "a · " and "b".
  const summary = [
    purchaseLine(form) || ledgerLine({ ...form, amount: billedAmount(form) }, isVatOnTop, bought, discount),
    ...tellClosings(getEventLedgerNums(job).closings).map(
      (text) => `📒 받은 금액 중 ${text}은 입금이 아닙니다`,
    ),
    noteOnDebt(form),
    credit > 0 && `💰 장부에 따로 적힌 선입금 ${formatWon(credit)}`,
    noteOnVatOfClient(form),
    bookedMeanwhile(form.id),
  ];
  // Beside a ticked "+10%" the amount would read as one to which the VAT is still to come.
  const holdsVat = isVatOnTop && !lacksVat(form);
  // A form that already is an offer keeps the option even where mayBeOffer says no, or its Select
  // would hold a value without an option.
  const isOfferable = form.paymentStatus === 'offer' || mayBeOffer(form);
  // The amount is taken over while it is typed, but addVatToTypedAmount waits for the field to be
  // left, so that no VAT is put on half a number. SiteCosts stands outside OfBookedDay and stays
  // in view on later days of a repeating event.
  return (
    <Card
      id="ledger-panel-box"
      title="📒 매출 · 수금 장부"
      actions={
        <SmallButton variant="ghost" onClick={() => captureDocument({ source: 'event' })}>
          📸 견적·명세서·영수증 OCR 자동입력
        </SmallButton>
      }
    >
      <OfBookedDay>
        <FormGrid>
          <Field id="evt-amount" label={`💰 총 청구금액 / 매출액 (원)${holdsVat ? ' · VAT포함' : ''}`}>
            {/* A stored return stays editable. */}
            <MoneyInput
              value={form.amount}
              onChange={onAmountTyped}
              onBlur={addVatToTypedAmount}
              allowNegative={form.amount < 0}
            />
            <Checkbox id="evt-vat-included" value={isVatOnTop} onChange={onLedgerVatCheckboxChange}>
              VAT별도(+10%)
            </Checkbox>
          </Field>
          <Field id="evt-paid-amount" label="💵 받은 금액 (선금·계약금·완납액)">
            <MoneyInput {...eventDraft.bind('paidAmount')} />
          </Field>
          <Field id="evt-payment-status" label="💳 정산 / 수금 상태">
            <Select
              options={isOfferable ? [OFFER, ...PAYMENT_STATUSES] : PAYMENT_STATUSES}
              value={form.paymentStatus}
              onChange={onEventPaymentStatusChange}
            />
          </Field>
          <Field id="evt-expense-amount" label="💸 지출 / 매입·원가 (원)">
            <MoneyInput {...eventDraft.bind('expenseAmount')} />
          </Field>
        </FormGrid>
        {!form.id && <ClientChips mode="evt" />}
        <PastPriceHint />
        <p id="evt-ledger-live-summary" aria-live="polite">
          {summary.map(
            (line, rank) =>
              line && (
                <span key={rank}>
                  {line.split(/(?<= · )/).map((part, index) => (
                    <span key={index}>{quietEmoji(part)}</span>
                  ))}
                </span>
              ),
          )}
        </p>
      </OfBookedDay>
      {job && <SiteCosts job={job} />}
    </Card>
  );
}

/** How it was paid, and which paper proves it. */
export function ReceiptFields() {
  const { paymentMethod, taxInvoiceStatus } = useObservable(eventDraft);
  const booked = bookedDayOfForm();
  // In the payment field, value must follow the spread of bind: it replaces the bound value with
  // the one that matches an option.
  return (
    <Fold
      id="evt-receipt-fold"
      title="🧾 결제수단 · 증빙"
      summary={
        booked
          ? `첫 회(${spokenDay(booked)})의 것`
          : [
              paymentMethod && labelIn(METHOD_OPTIONS, shownMethod(paymentMethod)),
              labelIn(TAX_STATUSES, taxInvoiceStatus),
            ]
              .filter(Boolean)
              .join(' · ')
      }
    >
      <FormGrid>
        <Field id="evt-payment-method" label="🏦 결제수단">
          <Select
            options={METHOD_OPTIONS}
            {...eventDraft.bind('paymentMethod')}
            value={shownMethod(paymentMethod)}
          />
        </Field>
        <Field id="evt-tax-invoice" label="🧾 세금계산서 · 증빙 상태">
          <Select options={TAX_STATUSES} {...eventDraft.bind('taxInvoiceStatus')} />
        </Field>
      </FormGrid>
    </Fold>
  );
}
