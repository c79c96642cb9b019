/**
 * What a party owes on a day, and for what: all sales up to it, less every payment that has come in by then. Work that
 * is planned for later and offers aren't owed. Whatever asks a client for money, or tells what a client owes, asks here.
 */
import { findRow } from '../../../core/data/rows';
import { spokenDay, today } from '../../../core/values/dates';
import { formatWon } from '../../../core/values/money';
import { lastDayOfWork } from '../../recurrence';
import { sumOf } from '../amounts';
import { getLedgerData } from '../classify';
import { withDatedPayments } from '../ledger/dated-payments';
import { asMoneyOnly, isPayable, isVoucherRow } from '../ledger/details';
import type { EnrichedStatement, StatementDetails } from '../types';

type Ledger = readonly EnrichedStatement[];

/** A part of a row's money. */
export interface Share {
  row: EnrichedStatement;
  amount: number;
}

export interface Claim {
  day: string;
  /** Negative when the party has paid more than it owes. It is asked for nothing then. */
  balance: number;
  /** The same, but never below 0: what may be asked for. */
  total: number;
  /** What is still to pay of each statement, the oldest first. */
  open: readonly Share[];
  /** Money that has come in and paid none of the statements up to the day. Their open sums less this are the balance. */
  credits: readonly Share[];
  /**
   * What is still to come for work of later days, less its deposits and the credit that is left for it. Nobody is asked for
   * it, but lists that look ahead name it. An advance that counts against what is owed today isn't taken off here again.
   */
  later: readonly Share[];
  /** The sum of `later`: with `total` it is all that the party has still to pay. */
  planned: number;
}

/** The day from which its money is awaited: the agreed one, or the last day of the work. */
export const payableFrom = ({ date, dueDate, rawEvent }: StatementDetails) =>
  dueDate || (date && lastDayOfWork(rawEvent));

/** Whether its client may be asked for it by then: work that is ticked off is done, whatever day was planned. */
export const isAwaited = (row: StatementDetails, day: string): boolean =>
  payableFrom(row) <= day || (!row.dueDate && Boolean(row.rawEvent.is_done));

/** Since when something of these is awaited; empty when none has a day. */
export const awaitedSince = (rows: readonly EnrichedStatement[]): string =>
  rows.map(payableFrom).filter(Boolean).sort()[0] ?? '';

export const sumOfShares = (shares: readonly Share[]) => sumOf(shares, ({ amount }) => amount);
const withMoney = (shares: readonly Share[]) => shares.filter(({ amount }) => amount > 0);

const END_OF_TIME = '9999-12-31';

/** What is open of a statement before any voucher paid it. */
const claimable = (row: EnrichedStatement) => row.unpaidAmount + row._allocatedByVoucher;

/**
 * The rows that count on a day. What was received above the price of planned work is there already, and may have paid
 * older statements: it counts from today on, as a row of that day.
 */
export function rowsUntil(ledger: Ledger, day: string): Ledger {
  const counted = ledger.filter((row) => row.date <= day);
  if (day < today()) return counted;
  let balance = counted.at(-1)?._vendorRunningBalance ?? 0;
  const ahead = ledger.filter((row) => row.date > day && !isVoucherRow(row) && row._chronoDeductAmt > 0);
  return [
    ...counted,
    ...ahead.map((row) => {
      balance -= row._chronoDeductAmt;
      const { _paidStatements } = row;
      return {
        ...asMoneyOnly(row, row._chronoDeductAmt),
        ...{ date: day, _paidStatements, _vendorRunningBalance: balance },
      };
    }),
  ];
}

function sharesOf(counted: Ledger) {
  const statements = counted.filter(isPayable);
  const open = new Map(statements.map((row) => [row.id, claimable(row)]));
  const credits = counted.map((row) => {
    let amount = row._chronoDeductAmt;
    for (const paid of row._paidStatements) {
      const before = open.get(paid.id);
      if (before === undefined) continue;
      open.set(paid.id, before - paid.amount);
      amount -= paid.amount;
    }
    return { row, amount };
  });
  // What was given back is no credit any more of the payment that it was taken from.
  for (const { row, amount } of credits) {
    let refunded = -amount;
    for (const credit of credits) {
      if (refunded <= 0) break;
      if (credit.amount <= 0 || credit.row.rawEvent.id !== row.rawEvent.id) continue;
      const taken = Math.min(refunded, credit.amount);
      credit.amount -= taken;
      refunded -= taken;
    }
  }
  const openShares = withMoney(statements.map((row) => ({ row, amount: open.get(row.id)! })));
  const creditShares = withMoney(credits);
  const balance = sumOfShares(openShares) - sumOfShares(creditShares);
  return { balance, open: openShares, credits: creditShares };
}

interface Deposit {
  /** The job that it pays. */
  id: string;
  amount: number;
}

/** What came in on another day for the sale or purchase of the same entry, or by a payment that was given for one. */
function ownDeposit({ id, rawEvent, _paidStatements }: EnrichedStatement): Deposit | undefined {
  const job = id === rawEvent.id ? getLedgerData(rawEvent).paysFor : rawEvent.id;
  return job ? _paidStatements.find((paid) => paid.id === job) : undefined;
}

/** What came in for work that has no price yet, or went back of it. */
function unpricedDeposit({ isKeptForJob, rawEvent, _chronoDeductAmt, _paidStatements }: EnrichedStatement) {
  const amount = isKeptForJob ? _chronoDeductAmt - sumOf(_paidStatements, (paid) => paid.amount) : 0;
  return amount ? { id: rawEvent.id, amount } : undefined;
}

/** A line that tells of money, and takes none off the balance. */
function asKept(row: EnrichedStatement, { id, amount }: Deposit): EnrichedStatement {
  const job = findRow('cal_events', id) ?? row.rawEvent;
  const when = row.isKeptForJob ? '금액이 정해지면' : `${spokenDay(job.start_date)} 건에서`;
  const name = `${row.items[0]?.name ?? ''} ${formatWon(amount)} (${when} 차감)`;
  return {
    ...row,
    items: [{ name: name.trim(), spec: '', qty: 1, unitPrice: 0 }],
    _chronoDeductAmt: row._chronoDeductAmt - amount,
    _paidStatements: row._paidStatements.filter((paid) => paid.id !== id),
  };
}

/**
 * The same rows as their party is asked for them. In the ledger a deposit counts on the day on which it came in. But what
 * was paid down for the sign of January pays no repair of December: until the work's day, and until it has a price, it
 * stays with its job. Only where nothing else is owed, it is the party's credit.
 */
export function withDepositsKept(counted: Ledger): Ledger {
  const deposits = new Map(
    counted.flatMap((row) => {
      const deposit = ownDeposit(row) ?? unpricedDeposit(row);
      return deposit ? [[row, deposit] as const] : [];
    }),
  );
  if (!deposits.size) return counted;
  const priced = new Set(counted.filter(isPayable).map(({ id }) => id));
  const ahead = [...deposits].flatMap(([row, { id }]) => (priced.has(id) ? [] : row));
  const parties = new Set(ahead.map(({ vendorName }) => vendorName));
  const kept = new Map<EnrichedStatement, EnrichedStatement>();
  for (const party of parties) {
    const own = ahead.filter(({ vendorName }) => vendorName === party);
    const deposited = sumOf(own, (row) => deposits.get(row)!.amount);
    if (sharesOf(counted.filter(({ vendorName }) => vendorName === party)).balance + deposited <= 0) continue;
    for (const row of own) kept.set(row, asKept(row, deposits.get(row)!));
  }
  if (!kept.size) return counted;
  const keptSoFar = new Map<string, number>();
  return counted.map((row) => {
    const party = row.vendorName;
    const sum = (keptSoFar.get(party) ?? 0) + (kept.has(row) ? deposits.get(row)!.amount : 0);
    keptSoFar.set(party, sum);
    const shown = kept.get(row) ?? row;
    return sum ? { ...shown, _vendorRunningBalance: row._vendorRunningBalance + sum } : shown;
  });
}

const sharesOn = (ledger: Ledger, day: string) => sharesOf(withDepositsKept(rowsUntil(ledger, day)));

function buildClaim(ledger: Ledger, day: string): Claim {
  const { balance, open, credits } = sharesOn(ledger, day);
  const total = Math.max(0, balance);
  const later = laterShares(ledger, day, total);
  return { day, balance, total, open, credits, later, planned: sumOfShares(later) };
}

function laterShares(ledger: Ledger, day: string, total: number): readonly Share[] {
  const rows = ledger.filter((row) => row.date > day && isPayable(row));
  if (!rows.length) return [];
  const deposits = new Map<string, number>();
  for (const row of ledger) {
    const own = ownDeposit(row);
    if (own) deposits.set(own.id, (deposits.get(own.id) ?? 0) + own.amount);
  }
  // Above 0, today's balance has used up advances that had paid these rows. Below 0, credit that paid no row yet will pay
  // these.
  let rest = sharesOn(ledger, END_OF_TIME).balance - total - sumOf(rows, (row) => row.unpaidAmount);
  return withMoney(
    rows.map((row) => {
      const change = Math.max(
        -row.unpaidAmount,
        Math.min(rest, row._allocatedByVoucher - (deposits.get(row.id) ?? 0)),
      );
      rest -= change;
      return { row, amount: row.unpaidAmount + change };
    }),
  );
}

/** What is still open of each statement once the credit has paid the oldest ones: together the balance. */
export function openAfterCredit({ open, credits }: Claim): readonly Share[] {
  let credit = sumOfShares(credits);
  if (!credit) return open;
  return withMoney(
    open.map(({ row, amount }) => {
      const used = Math.min(credit, amount);
      credit -= used;
      return { row, amount: amount - used };
    }),
  );
}

/** A party's ledger is the same array until the party changes. */
const known = new WeakMap<Ledger, Claim>();

/** For a ledger of either side: on the purchase side it is what the firm owes the party. */
export function claimOfLedger(ledger: Ledger, day = today()): Claim {
  let claim = known.get(ledger);
  if (claim?.day !== day) {
    claim = buildClaim(withDatedPayments(ledger), day);
    known.set(ledger, claim);
  }
  return claim;
}
