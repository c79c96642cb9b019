/** The one-click controls of a row: what has been received, and which proof was issued. */

import { reminderOfReopening } from '../../books/reopened';
import { toWon } from '../../books/rules/amounts';
import { isSettlementVoucher } from '../../books/rules/classify';
import { invoiceToCorrect } from '../../books/rules/issued-papers';
import { holderOfProof } from '../../books/rules/ledger/details';
import { collectionOf, getEventLedgerNums, settledAmount } from '../../books/rules/ledger/event-figures';
import { noteOnRepeatedPayment } from '../../books/rules/repeats';
import { asInBooks, saveWithSettlement, setPaymentByHand } from '../../books/rules/settlement/booking';
import { provesPayment } from '../../books/rules/settlement/payment';
import { markPayment } from '../../books/rules/settlement/payment-badge';
import { mayStore } from '../../books/visibility';
import {
  askAboutDeposit,
  coversVouchers,
  mayHoldDeposit,
  sumReceived,
} from '../../calendar/actions/deposit-question';
import { command } from '../../core/command';
import { changeRows, commitRows, findRow } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { formatAmount, formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { parseKoreanMoneyValue } from '../../korean/money/money';
import { togglePurchaseStatementTaxStatus } from '../../ledger/row-actions';
import { showCustomInputModal, withPresentAnswers } from '../../ui';
import { SETTLEMENT_PURPOSE } from './query';

/**
 * A status without an entry here is shown in the message as it is stored.
 */
const STATUS_NAMES = new Map([
  ['paid', '✅ 전액완납(입금확인)'],
  ['partial', '💵 부분입금'],
  ['billed', '🧾 청구완료'],
  ['unpaid', '⚠️ 미정산(미수)'],
]);

/** In the order in which the proof button steps through them. */
const PROOFS = [
  { value: 'none', badge: '증빙없음', toast: '증빙없음', csv: '없음' },
  {
    value: 'unissued',
    badge: '🧾 계산서미발행',
    toast: '🧾 세금계산서 미발행(발행예정)',
    csv: '계산서미발행',
  },
  { value: 'issued', badge: '✅ 계산서발행', toast: '✅ 세금계산서 발행완료', csv: '계산서발행완료' },
  { value: 'cash_receipt', badge: '💵 현금영수증', toast: '💵 현금영수증 발행', csv: '현금영수증' },
  { value: 'card', badge: '💳 카드결제', toast: '💳 카드결제 완료', csv: '카드결제' },
];

/**
 * Has no `value`, because it is worked out from the event and never stored. The proof button can't
 * step to it.
 */
const TO_CORRECT = { badge: '🧾 수정발행 필요', csv: '수정발행 필요' };

/**
 * A needed correction hides the stored proof. Otherwise the status is read from the row that holds
 * the proof, which may be another one than `event`, and an empty or unknown status is shown as no
 * proof.
 */
export const proofOf = (event: CalendarEvent) =>
  invoiceToCorrect(event)
    ? TO_CORRECT
    : (PROOFS.find(({ value }) => value === holderOfProof(event).tax_invoice_status) ?? PROOFS[0]!);

/** The event, if this user may change it here. A voucher's paid amount is the money received: only its form edits it. */
function changeable(id: string, retry: () => unknown): CalendarEvent | undefined {
  // `retry` repeats the caller's whole action and is handed to the rights check. When that check
  // fails, the callers get undefined and stop without changing anything.
  if (!requireFinance(SETTLEMENT_PURPOSE, retry)) return undefined;
  const event = findRow('cal_events', id);
  return event && !event.is_deleted && !isSettlementVoucher(event) && mayStore(event) ? event : undefined;
}

/** Only "paid" and "unpaid" say something about money. */
const rowsWithStatus = (event: CalendarEvent, status: string): CalendarEvent[] =>
  status === 'paid' || status === 'unpaid'
    ? markPayment(event, status)
    : saveWithSettlement({ ...asInBooks(event), payment_status: status });

export const quickChangePaymentStatus = command(
  'quickChangePaymentStatus',
  async (id: string, status: string): Promise<void> => {
    // The row is looked up by its id at the moment of the click, so the status is applied to the
    // row as it is now. No event or no resulting rows ends the action without a message.
    const event = changeable(id, () => quickChangePaymentStatus(id, status));
    const rows = event ? rowsWithStatus(event, status) : [];
    if (!event || !rows.length) return;
    // Prepared while the row still has its old status, and run only after the save has been
    // started and reported.
    const remind = reminderOfReopening([id]);
    const saving = commitRows({ cal_events: rows }, { audit: event.title });
    // The settlement may not reach the status that was asked for. If 'paid' was pressed and the
    // first row comes out as 'partial', the message says 부분입금 and not 완납.
    const reached = rows[0]!.payment_status === 'partial' ? 'partial' : status;
    await toastWhenSaved(
      saving,
      `💰 ${inBrackets(event.title)} 정산 상태가 '${STATUS_NAMES.get(reached) ?? reached}'(으)로 변경되었습니다.${noteOnRepeatedPayment(event, rows[0]!)}`,
    );
    await remind(saving);
  },
);

/** What came in by the `typed` sum. Undefined when the user doesn't go on, 'changed' when other sums were shown to him. */
async function askAboutReceived(id: string, typed: number, seen: { revenue: number; collected: number }) {
  // The input dialog may have been open for a while, so the row is read again instead of trusting
  // what the dialog was built from.
  const event = findRow('cal_events', id);
  if (!event || event.is_deleted)
    return void showToast('그 사이 삭제된 건입니다. 입금액을 적지 않았습니다.', 'warn');
  const nums = getEventLedgerNums(event);
  const [revenue, collected] = [nums.revenue, settledAmount(nums)];
  // A sum typed against old figures could overwrite a payment entered in the meantime. If both
  // figures changed, the message names the received one.
  if (collected !== seen.collected || revenue !== seen.revenue) {
    const changed = collected !== seen.collected ? '입금액이' : '청구액이';
    showToast(`💵 그 사이 ${changed} 바뀌었습니다. 바뀐 금액을 보고 다시 입력해 주세요.`, 'warn');
    return 'changed';
  }
  // Reads the row anew at each call, so sumReceived can see the amount as it stands whenever it
  // asks.
  const readBefore = () => settledAmount(getEventLedgerNums(findRow('cal_events', id)));
  const received = await sumReceived(readBefore, typed, revenue);
  // Both a withdrawn answer and a sum that fails the voucher check end here, before the deposit is
  // brought up.
  if (received === undefined || !coversVouchers(id, received)) return undefined;
  // `typed` is the sum that sumReceived settled on, which need not be the number the user entered.
  const money = { party: event.client_name ?? '', id, before: collected, typed: received };
  if (!mayHoldDeposit(money)) return { received, usesCredit: false };
  // A null answer becomes undefined, so the caller has one value for "don't go on".
  return (await askAboutDeposit(money)) ?? undefined;
}

/**
 * Asks for the whole sum received so far and not for the latest payment. Nothing is written until
 * the questions are answered, and the row is looked up again after them.
 */
export const promptPartialPayment = command('promptPartialPayment', async (id: string): Promise<void> => {
  const event = changeable(id, () => promptPartialPayment(id));
  if (!event) return;
  const nums = getEventLedgerNums(event);
  const [total, collected] = [nums.revenue, settledAmount(nums)];
  // The field proposes what has been received or, if that is 0, half of the bill: 150,000 for a
  // bill of 300,000.
  const answer = await showCustomInputModal(
    `💵 ${inBrackets(event.title)} 입금액 입력`,
    `총 청구액: ${formatWon(total)}\n현재 입금된 금액(선금+중도금 합산)을 원 단위로 입력하세요:`,
    formatAmount(collected || toWon(total / 2)),
  );
  if (answer === null) return;
  // An answer with a minus becomes 0 and then fails the test below, since the pattern allows no
  // minus. So "-5000" is refused and not booked as 5,000, while "0", "0원" and an empty answer pass
  // as 0.
  const typed = answer.includes('-') ? 0 : parseKoreanMoneyValue(answer);
  // A typing error must not wipe what has been received.
  if (!typed && !/^[\s0,]*원?$/.test(answer.trim()))
    return showToast('입금액을 숫자로 입력해 주세요. (예: 500,000 또는 50만)', 'warn');
  const answered = await withPresentAnswers(() => askAboutReceived(id, typed, { revenue: total, collected }));
  // Starts over with a new dialog that shows the changed figures. The number typed before is
  // dropped.
  if (answered === 'changed') return promptPartialPayment(id);
  // The questions may have taken time, so the new amount is put on the row as it is now and not on
  // `event`. A row that is gone ends the action.
  const current = findRow('cal_events', id);
  if (!answered || !current) return;
  // Paying from the client's deposit goes through the settlement with its second argument set; any
  // other sum is set by hand for this one row.
  const rows = answered.usesCredit
    ? saveWithSettlement({ ...asInBooks(current), paid_amount: answered.received }, true)
    : setPaymentByHand([id], answered.received);
  if (!rows.length) return;
  const saving = commitRows({ cal_events: rows }, { audit: event.title });
  // The client's deposit may have paid more of it than was typed.
  const present = findRow('cal_events', id)!;
  // Read from the row after the commit has been started, so the message tells what was booked. A
  // surplus is named only when there is credit.
  const { collected: paid, credit } = getEventLedgerNums(present);
  const surplus = credit ? ` · 초과 입금: ${formatWon(credit)}` : '';
  const note = answered.usesCredit ? '' : noteOnRepeatedPayment(current, rows[0]!);
  await toastWhenSaved(
    saving,
    `💵 ${inBrackets(event.title)} 입금액 ${formatWon(paid)} 반영 완료 (남은 미수금: ${formatWon(collectionOf(present).rest)}${surplus})${note}`,
  );
});

export const toggleTaxInvoiceStatus = command('toggleTaxInvoiceStatus', async (id: string): Promise<void> => {
  const event = changeable(id, () => toggleTaxInvoiceStatus(id));
  if (!event) return;
  // This row's own status isn't the one to step when an invoice needs correcting or another row
  // holds the proof. Both cases go to the action for purchase statements.
  if (invoiceToCorrect(event) || holderOfProof(event) !== event) return togglePurchaseStatementTaxStatus(id);
  // An unknown status gives -1, so the next step is the first proof. From the last one, index 4,
  // the step is (4 + 1) % 5 = 0, which is again no proof.
  const at = PROOFS.findIndex(({ value }) => value === (event.tax_invoice_status || 'none'));
  const next = PROOFS[(at + 1) % PROOFS.length]!;
  // The button steps through the proofs, so that none of them may move money.
  const { remaining } = getEventLedgerNums(event);
  // Only the proof status is saved below. When the next proof is one that shows payment and money
  // is still open, the message says that the open sum stays.
  const open = provesPayment(next.value) && remaining > 0;
  const hint = open ? ` · 미수금 ${formatWon(remaining)}은 그대로입니다. 받았으면 완납으로 바꿔 주세요.` : '';
  await toastWhenSaved(
    changeRows('cal_events', id, { tax_invoice_status: next.value }, { audit: event.title }),
    `🧾 ${inBrackets(event.title)} 증빙 상태: ${next.toast}${hint}`,
    'info',
  );
});
