/** One paper, payment or job that has been entered twice: photographed, typed by a colleague, or said again. */

import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { addDays, daysBetween, formatDateYMD, shortDay, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { isAct } from '../../korean/trade-words';
import { UNNAMED_GOODS } from '../documents/item-rows';
import { isNoParty, NO_SUPPLIER, resolveParty } from '../party/vendors';
import { quoteNumberOf } from '../quotes/numbers';
import { restOfStages } from '../titles/contracts';
import { methodOfPayment } from '../titles/payment-method';
import { IS_CLAIMED } from '../titles/spending';
import { sumOf, toWon } from './amounts';
import { isNextPart } from './claims/instalments';
import {
  getLedgerData,
  isBookEntry,
  isMeasuringVisit,
  isOffer,
  ledgerSideOf,
  withOfferKept,
} from './classify';
import { allocatedTo, isPayable, paidByHand, titleWithoutTag } from './ledger/details';
import { findLedgerRow, getPartyLedger, getPartyLedgers, isInBooks, ledgerRowOf } from './ledger/ledgers';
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

/** Sold to somebody without a name, who has paid: the next customer at the counter buys the same. */
export function isCounterSale(event: CalendarEvent): boolean {
  const row = ledgerSideOf(event) === 'sales' ? ledgerRowOf(event) : undefined;
  return row !== undefined && isPayable(row) && isNoParty(row.vendorName) && row.unpaidAmount <= 0;
}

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

const SALE_DAYS_APART = 31;

interface NewSale {
  party: string;
  amount: number;
  date: string;
  /** Typed into the calendar, not into the ledger. */
  isJob?: boolean;
  isPaid?: boolean;
}

/**
 * The other side's record of the same sale. Two jobs or two ledger entries of one sum are ordinary repeat orders, and so
 * is an entry after a job that is paid, unless that one's money is told a second time in the same week.
 */
export const sameSaleOf = ({ party, amount, date, isJob = false, isPaid = false }: NewSale) =>
  amount > 0 && party.trim()
    ? getPartyLedger(resolveParty(party).name, true).findLast(
        (row) =>
          isPayable(row) &&
          row.totalAmount === amount &&
          row.date >= addDays(date, -SALE_DAYS_APART) &&
          row.date <= addDays(date, SALE_DAYS_APART) &&
          isBookEntry(row.rawEvent) === isJob &&
          (isJob || row.unpaidAmount > 0 || (isPaid && isOfThatWeek(row.date, date))),
      )
    : undefined;

/** One notes money on the day on which it moves, another from the bank's list at the week's end. */
const PAYMENT_DAYS_APART = 6;

export const isOfThatWeek = (a: string, b: string) =>
  Math.abs(daysBetween(a.slice(0, 10), b.slice(0, 10))) <= PAYMENT_DAYS_APART;

/**
 * The day of an earlier payment that a new voucher seems to repeat. Whoever orders the same each day also pays the same
 * each day, for a bill or the next part of a contract of that sum.
 */
export function dayOfSamePayment(party: string, isSales: boolean, { date, sum }: DatedSum, editedId = '') {
  const rows = getPartyLedger(resolveParty(party).name, isSales).filter(({ id }) => id !== editedId);
  if (rows.flatMap(paymentsIn).some((payment) => isSame(payment, { date, sum }))) return date;
  const hasItsBill = rows.some(
    (row) => isPayable(row) && (row.unpaidAmount === sum || isNextPart(row, sum, date)),
  );
  // What an advance has paid is still open.
  return rows
    .filter((row) => !hasItsBill || row.unallocatedCredit === sum)
    .flatMap(paymentsIn)
    .findLast((payment) => payment.sum === sum && isOfThatWeek(payment.date, date))
    ?.date.slice(0, 10);
}

/** What was bought is typed or told some days before or after its paper, and without one. */
export const PAPER_DAYS_APART = 3;

/** The day of a bill that a new one seems to repeat. Of customers without a name, only the goods can tell: see `repeatsOf`. */
export function dayOfSameBill(party: string, isSales: boolean, bill: DatedSum, editedId = '') {
  if (isSales && isNoParty(party)) return undefined;
  const { date, sum } = bill;
  const isOther = ({ id }: EnrichedStatement) => id !== editedId;
  if (rowsLike(party, isSales, true, bill).some(isOther)) return date;
  if (isSales) return undefined;
  const paper = getPartyLedger(resolveParty(party).name, false).findLast(
    (row) =>
      isOther(row) &&
      row.images.length > 0 &&
      billOf(row).sum === sum &&
      Math.abs(daysBetween(row.date, date)) <= PAPER_DAYS_APART,
  );
  return paper?.date;
}

/** Without a name, or with one that the books don't have, the same deal may stand under another. */
export const sameBillElsewhere = (party: string, isSales: boolean, { date, sum }: DatedSum) =>
  isInBooks(party)
    ? undefined
    : [...getPartyLedgers(isSales).values()]
        .flat()
        .find((row) => billOf(row).sum === sum && Math.abs(daysBetween(row.date, date)) <= PAPER_DAYS_APART);

/** What follows the word of success when the books hold the same sum of that day. */
export const noteOnSameSum = (day: string | undefined, date: string) =>
  day
    ? ` ${day === date ? '같은 날짜' : shortDay(day)}에 같은 금액이 이미 있습니다. 두 번 적은 것이 아닌지 확인해 주세요.`
    : '';

/** What the work is about, without the client and what is done with it: 간판 of "하늘카페 간판 시공 330만원". */
const subjectsIn = (title: string, party: string): string[] =>
  (
    titleWithoutTag(title)
      .replaceAll(party, ' ')
      .replace(UNNAMED_GOODS, ' ')
      .match(/[가-힣A-Za-z]{2,}/g) ?? []
  ).filter((word) => !isAct(word) && !/^[백천만]+원?$/.test(word));

export const namesWork = (title: string, party: string) => subjectsIn(title, party).length > 0;

export function isSameWork(a: string, b: string, party: string): boolean {
  const [some, others] = [subjectsIn(a, party), subjectsIn(b, party)];
  if (!some.length || !others.length) return true;
  return some.some((word) => others.some((other) => word.includes(other) || other.includes(word)));
}

/** Two quotes for one work, of which the client has wanted one: he is asked for both once both are billed. */
function areRivalQuotes(a: CalendarEvent, b: CalendarEvent, party: string): boolean {
  const [first, second] = [quoteNumberOf(a), quoteNumberOf(b)];
  const isOfThatTime = Math.abs(daysBetween(a.start_date, b.start_date)) <= SALE_DAYS_APART;
  return Boolean(first && second) && first !== second && isOfThatTime && namesWork(a.title, party);
}

/**
 * What the client owes for the same work: typed a second time or ordered again at the same price, or quoted at another. Who bills a sum
 * may mean any work of that price.
 */
function openBillLike(event: CalendarEvent): EnrichedStatement | undefined {
  const { id, title, client_name, amount } = event;
  const party = client_name?.trim();
  if (!party || isNoParty(party) || !toWon(amount)) return undefined;
  const open = getPartyLedger(resolveParty(party).name, true).filter(
    (row) =>
      row.id !== id &&
      isPayable(row) &&
      row.unpaidAmount > 0 &&
      (row.totalAmount === toWon(amount) || areRivalQuotes(row.rawEvent, event, party)),
  );
  return (
    open.findLast((row) => isSameWork(row.title, title, party)) ??
    (IS_CLAIMED.test(title) ? open.findLast((row) => row.totalAmount === toWon(amount)) : undefined)
  );
}

/** "1/8 카드값 180만원" was noted ahead as still to be paid, and now it is typed as paid. */
function ownBillLike({ id, title, client_name, start_date, paid_amount }: CalendarEvent) {
  if (!isNoParty(client_name ?? '') || !toWon(paid_amount)) return undefined;
  return getPartyLedger(NO_SUPPLIER, false).find(
    (row) =>
      row.id !== id &&
      row.unpaidAmount === toWon(paid_amount) &&
      isOfThatWeek(row.date, start_date) &&
      isSameWork(row.title, title, ''),
  );
}

/** Names that bill, after the word of success. Repeat orders are ordinary, so nothing is asked. */
export function noteOnOpenBill(event: CalendarEvent): string {
  const side = hasFinancePermission() && ledgerSideOf(event);
  const bill = side === 'sales' ? openBillLike(event) : side ? ownBillLike(event) : undefined;
  return bill
    ? ` ${shortDay(bill.date)} ${inBrackets(bill.title)} ${formatWon(bill.totalAmount)}이 ${side === 'sales' ? '미수로' : '줄 돈으로'} 이미 있습니다. 같은 일이면 하나를 지워 주세요.`
    : '';
}

/** 카드값 83만원 출금, 신한카드 결제대금 */
const IS_CARD_BILL = /카드\s?(?:값|(?:(?:결제|이용|사용)\s?)?대금|(?:결제|이용|사용)\s?금액)/;
/** A card's bill comes some weeks after the last thing that it is for. */
const CARD_BILL_DAYS = 45;

/** What was bought by card is in the books since then, so that its bill would count a second time. */
function noteOnCardBill({ id, title, start_date: date }: CalendarEvent): string {
  if (!IS_CARD_BILL.test(title)) return '';
  const byCard = [...getPartyLedgers(false).values()].flat().filter((row) => {
    const age = daysBetween(row.date, date);
    const isOfBill = row.id !== id && age >= 0 && age <= CARD_BILL_DAYS && !IS_CARD_BILL.test(row.title);
    return isOfBill && isPayable(row) && methodOfPayment(row, true) === '카드';
  });
  const sum = sumOf(byCard, ({ totalAmount }) => totalAmount);
  return sum
    ? ` 카드로 산 ${formatWon(sum)}은 산 날에 이미 적혀 있습니다. 그 카드의 대금이면 이 지출을 지워야 두 번 빠지지 않습니다.`
    : '';
}

/** What follows the word of success, when the same new job has been entered before. */
export function noteOnRepeatedBill(event: CalendarEvent): string {
  const { client_name, start_date: date } = event;
  const openBill = noteOnOpenBill(event);
  if (openBill) return openBill;
  const cardBill = ledgerSideOf(event) === 'purchase' && hasFinancePermission() && noteOnCardBill(event);
  if (cardBill) return cardBill;
  const party = client_name ?? '';
  if (repeatsOf(event, true).length) return noteOnSameSum(date, date);
  if (!party) return '';
  const day =
    ledgerSideOf(event) === 'sales'
      ? sameSaleOf({ party, amount: toWon(event.amount), date, isJob: !isBookEntry(event) })?.date
      : dayOfSameBill(party, false, { date, sum: toWon(event.expense_amount) }, event.id);
  return noteOnSameSum(day, date);
}

/** All of the voucher's money went to one bill of its sum, and was meant for that. */
const paysItsBill = ({ funds, settledAllocations }: EnrichedStatement) =>
  settledAllocations.some(
    ({ id, appliedAmt }) => appliedAmt === funds && findLedgerRow(id)?.totalAmount === funds,
  );

/**
 * What follows the word of success when money is noted on a job or purchase that a voucher has brought already: that pays
 * the oldest bill first, so that this one still looks unpaid, or paid in part. Or a colleague has booked what was paid
 * today as a new sale or purchase.
 */
export function noteOnRepeatedPayment(before: CalendarEvent | undefined, event: CalendarEvent): string {
  const party = event.client_name?.trim();
  const side = ledgerSideOf(event);
  const paid = toWon(event.paid_amount);
  const sum = paid - toWon(before?.paid_amount);
  if (!party || sum <= 0 || !side || !hasFinancePermission()) return '';
  const isWhole = paid === toWon(side === 'sales' ? event.amount : event.expense_amount);
  const day = today();
  const isSameVoucher = (row: EnrichedStatement) =>
    (row.funds === sum || (isWhole && row.funds === paid)) &&
    // The voucher that has paid this job alone is no other money.
    allocatedTo(row, event.id) < row.funds &&
    (row.date === day || (before !== undefined && isOfThatWeek(row.date, day) && !paysItsBill(row)));
  // Two jobs that are marked as paid, one after the other, are two payments.
  const isSameMark = (row: EnrichedStatement) =>
    row.id !== event.id &&
    (row.date === day) !== (event.start_date === day) &&
    (side === 'purchase' || isBookEntry(row.rawEvent) !== isBookEntry(event)) &&
    isSame(paymentOf(row), { date: day, sum });
  const like = getPartyLedger(resolveParty(party).name, side === 'sales').findLast((row) =>
    row.isSettlementHistory ? isSameVoucher(row) : isSameMark(row),
  );
  return noteOnSameSum(like && (like.isSettlementHistory ? like.date : day), day);
}

/** What follows the word of success when a quote on the calendar was billed, or its work ticked off. */
export function noteOnBilledOffer(before: CalendarEvent, changed: CalendarEvent): string {
  if (!isOffer(before)) return '';
  const after = withOfferKept(changed, before);
  const isDone = after.is_done && !before.is_done;
  const isInStages = Boolean(getLedgerData(after).hasStageBills);
  const isTicked = isDone && !isInStages;
  const isOnlyMeasured = isTicked && isMeasuringVisit(after.title);
  // The firm would never be paid for work that nobody knows to be unbilled.
  if (!hasFinancePermission()) {
    if (isOnlyMeasured)
      return ' 실측만 끝난 것으로 보아 청구하지 않았습니다. 공사까지 끝났으면 대표님께 알려 주세요.';
    return isTicked ? ' 청구는 대표님이 확인한 뒤에 합니다.' : '';
  }
  const price = formatWon(Number(after.amount));
  if (ledgerSideOf(after) === 'sales')
    return ` 견적 금액 ${price}이 장부에 청구되었습니다.${noteOnRepeatedBill(after)}`;
  if (isOnlyMeasured)
    return ` 실측만 끝난 것으로 보아 견적 금액 ${price}은 청구하지 않았습니다. 공사까지 끝났으면 정산 상태를 [미정산]으로 바꿔 주세요.`;
  if (isTicked)
    return ` 견적 금액 ${price}은 아직 청구하지 않았습니다. 청구하려면 정산 상태를 [미정산]으로 바꿔 주세요.`;
  const rest = isDone && isInStages ? restOfStages(after) : 0;
  return rest
    ? ` 견적 금액 ${price} 중 ${formatWon(rest)}은 아직 청구하지 않았습니다. 받을 돈이면 따로 청구해 주세요.`
    : '';
}
