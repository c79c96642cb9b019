/** One paper, payment or job that has been entered twice: photographed, typed by a colleague, or said again. */
import { hasFinancePermission } from '../../core/rights';
import type { CalendarEvent } from '../../core/types';
import { formatDateYMD, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { isNoParty, resolveParty } from '../party/vendors';
import { toWon } from './amounts';
import { getLedgerData, isMeasuringVisit, isOffer, ledgerSideOf } from './classify';
import { isPayable, paidByHand } from './details';
import { getPartyLedger, ledgerRowOf } from './ledgers';
import { allocatedTo } from './reconcile';
import type { DatedSum, EnrichedStatement } from './types';

export const billOf = (row: EnrichedStatement): DatedSum => ({
  date: row.date,
  sum: isPayable(row) ? row.totalAmount : 0,
});

/**
 * A part payment came on the day that was noted with it. In older books it has none: it came when the job was last
 * changed. Of two halves the second is no repetition of the first, unless the job itself is of that day.
 */
function dayOfPartPayment({ rawEvent, unpaidAmount }: EnrichedStatement, sum: number): string {
  const noted = getLedgerData(rawEvent).partPayments?.find((payment) => toWon(payment.sum) === sum);
  const changed = sum === unpaidAmount ? rawEvent.created_at : rawEvent.updated_at;
  return noted?.date || (changed ? formatDateYMD(changed) : '');
}

/** A voucher's money, or what a job was marked as paid with. */
export function paymentOf(row: EnrichedStatement): DatedSum {
  if (row.isSettlementHistory) return { date: row.date, sum: row.funds };
  const sum = paidByHand(row);
  return { date: row.rawEvent.paid_at || dayOfPartPayment(row, sum), sum };
}

/** Of a job that was paid in parts, each of them may be the money that is entered once more. */
const paymentsIn = (row: EnrichedStatement): readonly DatedSum[] => [
  paymentOf(row),
  ...((!row.isSettlementHistory && getLedgerData(row.rawEvent).partPayments) || []),
];

const isSame = (a: DatedSum, b: DatedSum) =>
  a.sum > 0 && a.sum === b.sum && a.date.slice(0, 10) === b.date.slice(0, 10);

/** The party's rows that bill this sum on this day, or that say it was paid then. */
export function rowsLike(
  party: string,
  isSales: boolean,
  isBill: boolean,
  sum: DatedSum,
): EnrichedStatement[] {
  return getPartyLedger(resolveParty(party).name, isSales).filter((row) =>
    (isBill ? [billOf(row)] : paymentsIn(row)).some((each) => isSame(each, sum)),
  );
}

/** What the client was billed at this price, be it net or gross: when the price is lowered, that is no second sale. */
export const billedAt = (party: string, price: number): EnrichedStatement | undefined =>
  getPartyLedger(resolveParty(party).name, true).findLast(
    (row) => isPayable(row) && [price, Math.round(price * 1.1)].includes(row.totalAmount),
  );

/** The other rows that may be the same deal as this event, or the same payment. */
export function repeatsOf(event: CalendarEvent, isBill: boolean): EnrichedStatement[] {
  const row = ledgerRowOf(event);
  if (!row) return [];
  const sum = isBill ? billOf(row) : paymentOf(row);
  const like = rowsLike(row.vendorName, ledgerSideOf(event) === 'sales', isBill, sum);
  // Customers without a name are many people: two of them pay the same price, and seldom for the same work.
  const others = isNoParty(row.vendorName) ? like.filter(({ title }) => title === row.title) : like;
  // Two jobs that were paid at once are two payments.
  return others.filter((other) => other.id !== row.id && (isBill || !isPayable(row) || !isPayable(other)));
}

export const REPEATED = ' 같은 날짜에 같은 금액이 이미 있습니다. 두 번 적은 것이 아닌지 확인해 주세요.';

/** What follows the word of success, when a colleague has entered the same new job. */
export const noteOnRepeatedBill = (event: CalendarEvent) => (repeatsOf(event, true).length ? REPEATED : '');

/**
 * What follows the word of success when money is noted on a job that a voucher has brought already: it may have paid an
 * older job, so that this one still looks unpaid.
 */
export function noteOnRepeatedPayment(before: CalendarEvent | undefined, event: CalendarEvent): string {
  const party = event.client_name?.trim();
  const sum = toWon(event.paid_amount) - toWon(before?.paid_amount);
  if (!party || sum <= 0 || ledgerSideOf(event) !== 'sales' || !hasFinancePermission()) return '';
  const like = rowsLike(party, true, false, { date: today(), sum });
  // The voucher that has just paid this job is the money itself.
  return like.some((row) => row.isSettlementHistory && !allocatedTo(row, event.id)) ? REPEATED : '';
}

/** What follows the word of success when a quote on the calendar is done: with that it is billed, unless only sizes were taken. */
export function noteOnBilledOffer(before: CalendarEvent, after: CalendarEvent): string {
  if (!isOffer(before)) return '';
  const isOnlyMeasured = after.is_done && !before.is_done && isMeasuringVisit(after.title);
  // The firm would never be paid for work that nobody knows to be unbilled.
  if (!hasFinancePermission())
    return isOnlyMeasured
      ? ' 실측만 끝난 것으로 보아 청구하지 않았습니다. 공사까지 끝났으면 대표님께 알려 주세요.'
      : '';
  const price = formatWon(Number(after.amount));
  if (ledgerSideOf(after) === 'sales')
    return ` 견적 금액 ${price}이 장부에 청구되었습니다.${noteOnRepeatedBill(after)}`;
  return isOnlyMeasured
    ? ` 실측만 끝난 것으로 보아 견적 금액 ${price}은 청구하지 않았습니다. 공사까지 끝났으면 정산 상태를 [미정산]으로 바꿔 주세요.`
    : '';
}
