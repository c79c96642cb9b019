/** Every party's balance and every payment book's turnover over a period. */

import { claimOfLedger, payableFrom, rowsUntil } from '../../books/rules/claims/claims';
import { balanceChange } from '../../books/rules/ledger/chronology';
import {
  closingsIn,
  isIdleWriteOff,
  mergedClosings,
  moneyIn,
  notedBookOfMoney,
  sumOfClosings,
} from '../../books/rules/ledger/details';
import type { Closing, EnrichedStatement } from '../../books/rules/types';
import { daysBetween } from '../../core/values/dates';
import { groupBy } from '../../core/values/groups';
import type { ErpPrintContext } from '../context';

interface PartySums {
  name: string;
  /** Less than 0 when the party had paid ahead. */
  carry: number;
  total: number;
  paid: number;
  /** What was closed without money. */
  closings: readonly Closing[];
  lastDate: string;
  oldestOpenDate: string;
}

export interface PartyBalance extends PartySums {
  remaining: number;
  /** What is left of the money that was paid ahead. */
  credit: number;
  /** More than remains in the ledger, where deposits wait for work that is planned or has no price yet. */
  asked: number;
  /** Since the oldest open statement. */
  elapsedDays: number;
}

export interface BookTotal {
  name: string;
  count: number;
  billed: number;
  settled: number;
  /** Of its statements, whichever book their payments went into. */
  unpaid: number;
}

function entryOf<T>(entries: Map<string, T & { name: string }>, name: string, blank: T) {
  if (!entries.has(name)) entries.set(name, { name, ...blank });
  return entries.get(name)!;
}

function addToParty(party: PartySums, row: EnrichedStatement, open: number, isEarlier: boolean): void {
  if (isEarlier || row.voucherType === 'opening_balance') party.carry += balanceChange(row);
  else {
    party.total += row.totalAmount;
    party.paid += moneyIn(row);
    const closings = closingsIn([row]);
    if (closings.length) party.closings = mergedClosings([party.closings, closings]);
  }
  const since = open > 0 ? payableFrom(row) : '';
  if (since && (!party.oldestOpenDate || since < party.oldestOpenDate)) party.oldestOpenDate = since;
  party.lastDate = row.date;
}

const NO_METHOD = '결제방법 미기재';

/** The money of a credit sale that was marked as paid stands where a voucher would have put it. */
function addToBooks(books: Map<string, BookTotal>, row: EnrichedStatement, open: number): void {
  const noSums = { count: 0, billed: 0, settled: 0, unpaid: 0 };
  const book = entryOf(books, row.ledgerBook, noSums);
  book.count++;
  book.billed += row.totalAmount;
  book.unpaid += open;
  const money = moneyIn(row);
  if (!money) return;
  const bookOfPayment = entryOf(books, notedBookOfMoney(row) ?? NO_METHOD, noSums);
  if (bookOfPayment !== book) bookOfPayment.count++;
  bookOfPayment.settled += money;
}

function close(sums: PartySums, issueDate: string, asked: number): PartyBalance {
  const balance = sums.carry + sums.total - sums.paid - sumOfClosings(sums.closings);
  const remaining = Math.max(0, balance);
  const elapsedDays =
    remaining && sums.oldestOpenDate ? Math.max(0, daysBetween(sums.oldestOpenDate, issueDate)) : 0;
  return { ...sums, remaining, credit: Math.max(0, -balance), asked, elapsedDays };
}

/** The day whose balances the overview shows: what is paid or agreed for after it isn't in them. */
export const balanceDay = ({ rawEndDate, issueDate }: ErpPrintContext) =>
  rawEndDate && rawEndDate < issueDate ? rawEndDate : issueDate;

const NO_NAME = '미지정';

/** Covers the whole side, whatever the context's scope. */
export function sumUpBalances(context: ErpPrintContext) {
  const { rawStartDate, allModeStatements, issueDate } = context;
  const day = balanceDay(context);
  const open = new Map(claimOfLedger(allModeStatements, day).open.map(({ row, amount }) => [row.id, amount]));
  const parties = new Map<string, PartySums>();
  const books = new Map<string, BookTotal>();
  const noSums: Omit<PartySums, 'name'> = {
    carry: 0,
    total: 0,
    paid: 0,
    closings: [],
    lastDate: '',
    oldestOpenDate: '',
  };
  for (const row of rowsUntil(allModeStatements, issueDate)) {
    if ((row.isZeroMemo && !row.funds) || isIdleWriteOff(row)) continue;
    const party = entryOf(parties, row.vendorName || NO_NAME, noSums);
    if (row.date > day) continue;
    const isEarlier = Boolean(row.date) && row.date < rawStartDate;
    const openAmount = open.get(row.id) ?? 0;
    addToParty(party, row, openAmount, isEarlier);
    if (!isEarlier) addToBooks(books, row, openAmount);
  }
  const ledgers = groupBy(allModeStatements, (row) => row.vendorName || NO_NAME);
  const askedOf = ({ name }: PartySums) => claimOfLedger(ledgers.get(name)!, day).total;
  return {
    parties: [...parties.values()]
      .map((sums) => close(sums, issueDate, askedOf(sums)))
      .filter(({ carry, total, paid, remaining }) => carry || total || paid || remaining)
      .sort((a, b) => b.remaining - a.remaining || b.total - a.total),
    books: [...books.values()],
  };
}
