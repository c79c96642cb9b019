import { getEventQuoteData } from '../../core/data/quote-data';
import { recordInvoicedSum, type SaveOutcome } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { monthOf } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { ownQuoteNumber, savedQuotesOf } from '../quotes/numbers';
import { sumOf, toWon } from './amounts';
import { isBilledInStages } from './claims/stages';
import { getLedgerData, isPurchaseStatementEvent, isSalesStatementEvent, withLedgerData } from './classify';
import { isPayable, paidByHand } from './ledger/details';
import { findLedgerRow } from './ledger/ledgers';
import type { StatementDetails } from './types';

const isIssued = (event: CalendarEvent | undefined) => event?.tax_invoice_status === 'issued';

/** The sum that the tax office knows, of a sale that has another price since. */
export const otherInvoicedSum = (event: CalendarEvent): number =>
  (isIssued(event) && getLedgerData(event).invoicedSum) || 0;

recordInvoicedSum.fill((event, before) => {
  const known = getLedgerData(event).invoicedSum;
  const isNewPrice = before?.amount && isIssued(before) && before.amount !== event.amount;
  const invoiced = isNewPrice ? getLedgerData(before).invoicedSum || before.amount : known;
  const isOpen = isIssued(event) && !isPurchaseStatementEvent(event) && invoiced !== event.amount;
  const invoicedSum = (isOpen && invoiced) || undefined;
  return invoicedSum === known ? event : withLedgerData(event, { invoicedSum });
});

/** A saved quote stays what was offered, so another price of its job is on the job's own paper alone. */
function remindOfSavedQuote(before: CalendarEvent | undefined, after: CalendarEvent | undefined): void {
  if (!after?.amount || (before?.amount || 0) === after.amount || isBilledInStages(after)) return;
  const quotes = savedQuotesOf(after.id);
  const offered = quotes.map((quote) => Number(getEventQuoteData(quote).totalAmount) || 0);
  const [quote] = quotes;
  if (!quote || !offered[0] || offered.includes(after.amount)) return;
  showToast(
    `📂 보관함의 견적서(${ownQuoteNumber(quote)})는 ${formatWon(offered[0])} 그대로입니다. 바뀐 금액의 견적서는 이 일정에서 인쇄하거나 보내 주세요.`,
    'warn',
  );
}

/** The invoice counts in the month for which it was written, but the books' sales and VAT go where the job goes. */
function remindOfInvoicedMonth(before: CalendarEvent, after: CalendarEvent): void {
  const [from, to] = [before, after].map(({ start_date }) => monthOf(start_date));
  if (from === to || !after.amount) return;
  const month = (ym = '') => `${Number(ym.slice(5))}월`;
  showToast(
    `🧾 세금계산서를 이미 발행한 매출이라, 장부의 매출과 부가세가 ${month(from)}에서 ${month(to)}로 옮겨졌습니다. 작성일자와 다르면 날짜를 되돌리거나 수정세금계산서를 발행해 주세요.`,
    'warn',
  );
}

/** The customer holds papers over what the sale was before: a quote, or a tax invoice, of which the tax office has one too. */
export function remindOfIssuedPapers(
  before: CalendarEvent | undefined,
  after: CalendarEvent | undefined,
): void {
  remindOfSavedQuote(before, after);
  // A supplier's invoice is the supplier's to correct.
  if (!before || !after || !isIssued(before) || !isIssued(after) || isPurchaseStatementEvent(after)) return;
  const isOtherAmount = (before.amount || 0) !== (after.amount || 0);
  if (isOtherAmount || before.client_name?.trim() !== after.client_name?.trim()) {
    const changed = isOtherAmount ? '금액이' : '거래처가';
    showToast(`🧾 이미 발행한 세금계산서와 ${changed} 달라졌습니다. 수정세금계산서를 발행해 주세요.`, 'warn');
  }
  remindOfInvoicedMonth(before, after);
}

/** What vouchers have paid on deleted rows stays with the client, and nothing else tells the user where it went. */
function noteOnPaymentsKept(rows: readonly StatementDetails[], isSales: boolean): string {
  const deleted = new Set(rows.map(({ id }) => id));
  const payments = rows
    .filter(({ rawEvent }) => isSalesStatementEvent(rawEvent) === isSales)
    .flatMap(({ rawEvent }) => getLedgerData(rawEvent).voucherPayments ?? [])
    .filter(({ voucherId }) => !deleted.has(voucherId));
  const kept = sumOf(payments, ({ amount }) => toWon(amount));
  const [payment, debt, credit] = isSales ? ['수금', '미수금', '선입금'] : ['지급', '미지급금', '선지급금'];
  return kept
    ? `💰 따로 등록한 ${payment} ${formatWon(kept)}은 그대로 남아, 거래처의 다른 ${debt}에 쓰이거나 ${credit}이 됩니다.`
    : '';
}

/**
 * What deleted sales leave to be done: a deposit that the firm still owes, and an invoice that counts on. What vouchers
 * paid becomes credit by itself, which is said. Call it before the delete, and what it returns with the save.
 */
export function remindersOfDeleting(ids: readonly string[]): (saving: Promise<SaveOutcome>) => Promise<void> {
  const rows = hasFinancePermission() ? ids.flatMap((id) => findLedgerRow(id) ?? []) : [];
  const sales = rows.filter((row) => isPayable(row) && isSalesStatementEvent(row.rawEvent));
  const received = sumOf(sales, paidByHand);
  const hasInvoice = sales.some(({ rawEvent }) => isIssued(rawEvent));
  const kept = [true, false].map((isSales) => noteOnPaymentsKept(rows, isSales)).filter(Boolean);
  return async (saving) => {
    if ((await saving) === 'failed') return;
    for (const note of kept) showToast(note, 'info');
    if (received > 0)
      showToast(
        `💰 삭제한 매출에 적혀 있던 받은 돈 ${formatWon(received)}도 장부에서 빠졌습니다. 실제로 받은 돈이면 휴지통에서 복구하거나 수금 전표로 남겨 주세요.`,
        'warn',
      );
    if (hasInvoice)
      showToast(
        '🧾 삭제한 매출은 세금계산서를 이미 발행했습니다. 취소된 거래이면 수정세금계산서를 발행해 주세요.',
        'warn',
      );
  };
}
