/**
 * What was received or paid on a sale or purchase itself, such as with a click on its badge, on the day on which it came.
 * A job of December that is paid in January is owed at the end of the year, whatever becomes of it later.
 */
import { sumOf, toWon } from './amounts';
import { balanceChange } from './chronology';
import { asMoneyOnly } from './claims';
import { getLedgerData, ledgerSideOf } from './classify';
import { bookOfMoney, isPayable, paidByHand } from './details';
import { comparePsmStatementChrono } from './order';
import type { DatedSum, EnrichedStatement } from './types';

type Ledger = readonly EnrichedStatement[];

/** The payments that make up this sum, the first ones first; what they don't account for came on `day`. */
export function fitted(payments: readonly DatedSum[], received: number, day: string): DatedSum[] {
  let left = received;
  const kept = payments.flatMap(({ date, sum }) => {
    const part = Math.min(left, toWon(sum));
    left -= part;
    return part > 0 ? [{ date, sum: part }] : [];
  });
  return left > 0 ? [...kept, { date: day, sum: left }] : kept;
}

interface Payment extends DatedSum {
  book: string;
}

function paidLater(row: EnrichedStatement): Payment[] {
  // What was received above the price pays other rows from this one.
  if (!row.date || !isPayable(row) || row.settledAllocations.length) return [];
  // Beside a voucher, the event's day is that of the voucher.
  const day = (!row._allocatedByVoucher && row.rawEvent.paid_at?.slice(0, 10)) || row.date;
  const payments = fitted(getLedgerData(row.rawEvent).partPayments ?? [], paidByHand(row), day);
  return payments
    .map((payment, index) => ({ ...payment, book: bookOfMoney(row, index === 0) }))
    .filter(({ date }) => date > row.date);
}

function paymentRow(
  row: EnrichedStatement,
  { date, sum, book }: Payment,
  settled: number,
): EnrichedStatement {
  const isSales = ledgerSideOf(row.rawEvent) === 'sales';
  const name = `${row.items[0]?.name || row.title} ${isSales ? '입금' : '지급'}`;
  return {
    ...asMoneyOnly(row, sum),
    id: `${row.id}:${date}`,
    date,
    dueDate: '',
    projectMemo: '',
    voucherNo: '',
    voucherType: isSales ? 'collection' : 'payment',
    ledgerBook: book,
    isPrepaid: false,
    paidAmount: sum,
    receivedAmount: sum,
    unpaidAmount: 0,
    isPaid: true,
    isPartial: false,
    taxStatus: 'none',
    items: [{ name, spec: '', qty: 1, unitPrice: sum }],
    images: [],
    funds: 0,
    unallocatedCredit: 0,
    _paidStatements: settled ? [{ id: row.id, amount: settled }] : [],
  };
}

function withPaymentsApart(row: EnrichedStatement, later: readonly Payment[]): EnrichedStatement[] {
  const sum = sumOf(later, (payment) => payment.sum);
  // What is above the price came last.
  const surplus = Math.min(sum, row._chronoDeductAmt);
  let open = sum - surplus;
  const statement = {
    ...row,
    receivedAmount: row.receivedAmount - surplus,
    _allocatedByVoucher: row._allocatedByVoucher + open,
    _chronoDeductAmt: row._chronoDeductAmt - surplus,
  };
  const payments = later.map((payment) => {
    const settled = Math.min(open, payment.sum);
    open -= settled;
    return paymentRow(row, payment, settled);
  });
  return [statement, ...payments];
}

/** No entry of its own: it is changed with the row that it paid, which is the event's. */
export const isPaymentOnRow = (row: EnrichedStatement) => row.id !== row.rawEvent.id;

/** One party's ledger, in which these payments are rows of their own like a voucher's. The same array if there are none. */
export function withDatedPayments(ledger: Ledger): Ledger {
  const rows = ledger.flatMap((row) => {
    const later = paidLater(row);
    return later.length ? withPaymentsApart(row, later) : row;
  });
  if (rows.length === ledger.length) return ledger;
  let balance = 0;
  return rows.sort(comparePsmStatementChrono).map((row) => {
    balance += balanceChange(row);
    return { ...row, _vendorRunningBalance: balance };
  });
}
