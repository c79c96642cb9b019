/** Every party's balance and every payment book's turnover over a period. */

import { sumOf } from '../../books/rules/amounts';
import { awaitedSince, claimOfLedger, rowsUntil } from '../../books/rules/claims/claims';
import { balanceChange } from '../../books/rules/ledger/chronology';
import {
  closingsIn,
  isIdleWriteOff,
  moneyIn,
  notedBookOfMoney,
  sumOfClosings,
} from '../../books/rules/ledger/details';
import type { EnrichedStatement } from '../../books/rules/types';
import { daysBetween } from '../../core/values/dates';
import { groupBy } from '../../core/values/groups';
import type { ErpPrintContext } from '../context';

type Figure = (row: EnrichedStatement) => number;

const NO_METHOD = '결제방법 미기재';

/** The money of a credit sale that was marked as paid stands where a voucher would have put it. */
function sumUpBooks(rows: readonly EnrichedStatement[], openOf: Figure) {
  const entries = rows.flatMap((row) => {
    const bill = { name: row.ledgerBook, billed: row.totalAmount, settled: 0, unpaid: openOf(row) };
    const settled = moneyIn(row);
    const name = settled ? (notedBookOfMoney(row) ?? NO_METHOD) : bill.name;
    return name === bill.name ? { ...bill, settled } : [bill, { name, billed: 0, settled, unpaid: 0 }];
  });
  return Array.from(
    groupBy(entries, ({ name }) => name),
    ([name, own]) => ({
      name,
      count: own.length,
      billed: sumOf(own, ({ billed }) => billed),
      settled: sumOf(own, ({ settled }) => settled),
      /** Of its statements, whichever book their payments went into. */
      unpaid: sumOf(own, ({ unpaid }) => unpaid),
    }),
  );
}

/** The day whose balances the overview shows: what is paid or agreed for after it isn't in them. */
export const balanceDay = ({ rawEndDate, issueDate }: ErpPrintContext) =>
  rawEndDate && rawEndDate < issueDate ? rawEndDate : issueDate;

const partyOf = ({ vendorName }: EnrichedStatement) => vendorName || '미지정';

/** Covers the whole side, whatever the context's scope. */
export function sumUpBalances(context: ErpPrintContext) {
  const { rawStartDate, allModeStatements, issueDate } = context;
  const day = balanceDay(context);
  const open = new Map(claimOfLedger(allModeStatements, day).open.map(({ row, amount }) => [row.id, amount]));
  const openOf: Figure = ({ id }) => open.get(id) ?? 0;
  const isEarlier = ({ date }: EnrichedStatement) => date !== '' && date < rawStartDate;
  const isCarried = (row: EnrichedStatement) => isEarlier(row) || row.voucherType === 'opening_balance';
  const rows = rowsUntil(allModeStatements, issueDate).filter(
    (row) => row.date <= day && !(row.isZeroMemo && !row.funds) && !isIdleWriteOff(row),
  );
  const ledgers = groupBy(allModeStatements, partyOf);
  const parties = Array.from(groupBy(rows, partyOf), ([name, own]) => {
    const shown = own.filter((row) => !isCarried(row));
    const carry = sumOf(own.filter(isCarried), balanceChange);
    const total = sumOf(shown, ({ totalAmount }) => totalAmount);
    const paid = sumOf(shown, moneyIn);
    const closings = closingsIn(shown);
    const balance = carry + total - paid - sumOfClosings(closings);
    const openSince = awaitedSince(own.filter((row) => openOf(row) > 0));
    return {
      ...{ name, carry, total, paid, closings },
      remaining: Math.max(0, balance),
      /** What is left of the money that was paid ahead. */
      credit: Math.max(0, -balance),
      /** More than remains in the ledger, where deposits wait for work that is planned or has no price yet. */
      asked: claimOfLedger(ledgers.get(name)!, day).total,
      lastDate: own.at(-1)!.date,
      elapsedDays: balance > 0 && openSince ? Math.max(0, daysBetween(openSince, issueDate)) : 0,
    };
  });
  return {
    parties: parties
      .filter(({ carry, total, paid, remaining }) => carry || total || paid || remaining)
      .sort((a, b) => b.remaining - a.remaining || b.total - a.total),
    books: sumUpBooks(
      rows.filter((row) => !isEarlier(row)),
      openOf,
    ),
  };
}

type Balances = ReturnType<typeof sumUpBalances>;
export type PartyBalance = Balances['parties'][number];
export type BookTotal = Balances['books'][number];
