/**
 * What was received or paid on a sale or purchase itself, such as with a click on its badge, on the day on which it came.
 * A job of December that is paid in January is owed at the end of the year, whatever becomes of it later, and a deposit
 * that came in November for it is the client's money until then, as an advance is.
 */
import { perRecord } from '../../../core/data/event-views';
import type { CalendarEvent } from '../../../core/types';
import { formatDateYMD } from '../../../core/values/dates';
import { withOthers } from '../../../core/values/text';
import { fitInto, sumOf, toWon } from '../amounts';
import { getLedgerData, ledgerSideOf } from '../classify';
import type { DatedSum, EnrichedStatement, Refund } from '../types';
import { balanceChange } from './chronology';
import { asMoneyOnly, bookOfMoney, isPayable, isReturn, isVoucherRow, paidByHand } from './details';
import { comparePsmStatementChrono } from './order';

type Ledger = readonly EnrichedStatement[];

/** The payments that make up this sum, the first ones first; what they don't account for came on `day`. */
export function fitted(payments: readonly Refund[], received: number, day: string): Refund[] {
  const kept = fitInto(payments, 'sum', received);
  const left = received - sumOf(kept, ({ sum }) => sum);
  return left > 0 ? [...kept, { date: day, sum: left }] : kept;
}

/** Money goes back on its own day, and the month in which it had come keeps it. */
export const refundsOf = (event: CalendarEvent): Refund[] =>
  (getLedgerData(event).refunds ?? []).map((refund) => ({ ...refund, sum: -toWon(refund.sum) }));
/** What came with the row before any of it was given back. */
const withRefunded = (sum: number, event: CalendarEvent) =>
  sum - sumOf(refundsOf(event), (refund) => refund.sum);

/** A voucher's money, and what was given back of it. */
export const fundsOf = ({ date, rawEvent }: EnrichedStatement, funds: number): Refund[] => [
  { date, sum: withRefunded(funds, rawEvent) },
  ...refundsOf(rawEvent),
];

interface Payment extends DatedSum {
  /** The book in which the money is. */
  book: string;
}

/** The money for returned goods, where it was handed back: else the return pays what is open. */
function handedBack(row: EnrichedStatement): Payment[] {
  const date = row.rawEvent.paid_at?.slice(0, 10) || row.date;
  return row.receivedAmount < 0 ? [{ date, sum: row.receivedAmount, book: bookOfMoney(row) }] : [];
}

/**
 * The day of what a row was paid with, where it names none. Older books noted none for a part payment: a deposit had come
 * when its job was last changed, and what may have come later counts on the day of the work.
 */
export function dayOfUndated({ start_date: date, updated_at }: CalendarEvent): string {
  const changed = updated_at ? formatDateYMD(updated_at) : date;
  return changed < date ? changed : date;
}

/**
 * What was received or paid on the row itself, in the order in which it came, and what was given back of it as sums below
 * 0. The row is one of `getPartyLedger`.
 */
export function paymentsByHand(row: EnrichedStatement): Payment[] {
  if (isReturn(row)) return handedBack(row);
  // Beside a voucher, the event's day is that of the voucher.
  const day = (!row._allocatedByVoucher && row.rawEvent.paid_at?.slice(0, 10)) || dayOfUndated(row.rawEvent);
  const received = withRefunded(paidByHand(row), row.rawEvent);
  const payments = fitted(getLedgerData(row.rawEvent).partPayments ?? [], received, day);
  return [...payments, ...refundsOf(row.rawEvent)].map((payment, index) => ({
    ...payment,
    book: payment.book ?? bookOfMoney(row, index === 0),
  }));
}

/** Also of work that has no price, or none any more. */
export const isJob = (row: EnrichedStatement) =>
  isPayable(row) || (row.isZeroMemo && (row.voucherType === 'sales' || row.voucherType === 'purchase'));

const paymentsApart = (row: EnrichedStatement) =>
  row.date && (row.receivedAmount || getLedgerData(row.rawEvent).refunds) && isJob(row)
    ? paymentsByHand(row).filter(({ date, sum }) => date !== row.date || sum < 0)
    : [];

type PaidStatements = EnrichedStatement['_paidStatements'];

function paymentRow(
  row: EnrichedStatement,
  { date, sum, book }: Payment,
  index: number,
  _paidStatements: PaidStatements,
): EnrichedStatement {
  const isSales = ledgerSideOf(row.rawEvent) === 'sales';
  const isRefund = sum < 0;
  const payment = isSales ? '입금' : '지급';
  const what = isRefund ? '환불' : payment;
  // A voucher's own memo says what it was, and that this has gone back.
  const work = isVoucherRow(row)
    ? `${payment}액`
    : withOthers(row.items[0]?.name || row.title, row.items.length);
  const name = work.endsWith(what) ? work : `${work} ${what}`;
  return {
    ...asMoneyOnly(row, sum),
    // Not the day: two payments may come on the same one.
    id: `${row.id}:${index}`,
    date,
    dueDate: '',
    projectMemo: '',
    voucherNo: '',
    voucherType: isSales ? 'collection' : 'payment',
    ledgerBook: book,
    isPrepaid: date < row.date && !isRefund,
    paidAmount: sum,
    receivedAmount: sum,
    unpaidAmount: 0,
    isPaid: true,
    isPartial: false,
    isZeroMemo: false,
    taxStatus: 'none',
    items: [{ name, spec: '', qty: 1, unitPrice: sum }],
    images: [],
    funds: 0,
    settledAllocations: [],
    unallocatedCredit: 0,
    _paidStatements,
  };
}

/** Takes the first `sum` from these. */
function takeFirst(paid: { id: string; amount: number }[], sum: number): PaidStatements {
  const taken: { id: string; amount: number }[] = [];
  for (let left = sum; left > 0 && paid[0]; ) {
    const amount = Math.min(left, paid[0].amount);
    taken.push({ id: paid[0].id, amount });
    left -= amount;
    paid[0].amount -= amount;
    if (!paid[0].amount) paid.shift();
  }
  return taken;
}

function withPaymentsApart(row: EnrichedStatement, apart: readonly Payment[]): EnrichedStatement[] {
  const sum = sumOf(apart, (payment) => payment.sum);
  // What is above the price came last, and has paid other statements.
  const surplus = Math.min(sum, row._chronoDeductAmt);
  const settled = sum - surplus;
  const elsewhere = row._paidStatements.map((paid) => ({ ...paid }));
  const ownSurplus = takeFirst(elsewhere, row._chronoDeductAmt - surplus);
  const paid = [...(settled ? [{ id: row.id, amount: settled }] : []), ...elsewhere];
  const statement = {
    ...row,
    receivedAmount: row.receivedAmount - surplus,
    isPrepaidApplied: row.isPrepaidApplied || apart.some(({ date }) => date < row.date),
    _allocatedByVoucher: row._allocatedByVoucher + settled,
    _chronoDeductAmt: row._chronoDeductAmt - surplus,
    _paidStatements: ownSurplus,
  };
  return [
    statement,
    ...apart.map((payment, index) => paymentRow(row, payment, index, takeFirst(paid, payment.sum))),
  ];
}

/** A voucher as it was, and a row for each sum that was given back of its money. */
function withRefundsApart(voucher: EnrichedStatement): readonly EnrichedStatement[] {
  const refunds = refundsOf(voucher.rawEvent);
  if (!refunds.length) return [voucher];
  // Also when nothing is left of it.
  const row = { ...voucher, isZeroMemo: false };
  const { paidAmount, receivedAmount, funds, _chronoDeductAmt, ledgerBook: book, rawEvent } = row;
  return [
    {
      ...row,
      paidAmount: withRefunded(paidAmount, rawEvent),
      receivedAmount: withRefunded(receivedAmount, rawEvent),
      funds: withRefunded(funds, rawEvent),
      _chronoDeductAmt: withRefunded(_chronoDeductAmt, rawEvent),
    },
    ...refunds.map((refund, index) => paymentRow(row, { book, ...refund }, index, [])),
  ];
}

/** The return takes its price off the balance, and its money is owed no more once it was handed back. */
function withMoneyApart(row: EnrichedStatement): readonly EnrichedStatement[] {
  const [payment] = handedBack(row);
  if (!payment) return [row];
  return [{ ...row, receivedAmount: 0, _chronoDeductAmt: -payment.sum }, paymentRow(row, payment, 0, [])];
}

/** No entry of its own: it is changed with the row that it paid, which is the event's. */
export const isPaymentOnRow = (row: EnrichedStatement) => row.id !== row.rawEvent.id;

function withRowsApart(ledger: Ledger): Ledger {
  const rows = ledger.flatMap((row) => {
    if (isVoucherRow(row)) return withRefundsApart(row);
    if (isReturn(row)) return withMoneyApart(row);
    const apart = paymentsApart(row);
    return apart.length ? withPaymentsApart(row, apart) : row;
  });
  if (rows.length === ledger.length) return ledger;
  let balance = 0;
  return rows.sort(comparePsmStatementChrono).map((row) => {
    balance += balanceChange(row);
    return { ...row, _vendorRunningBalance: balance };
  });
}

/**
 * One party's ledger, in which these payments are rows of their own like a voucher's. The same array if there are none, or
 * if they are already.
 */
export const withDatedPayments = perRecord(
  (ledger: Ledger): Ledger => (ledger.some(isPaymentOnRow) ? ledger : withRowsApart(ledger)),
);
