/**
 * What a party owes on a day, and for what: work that is done or billed by then, less every payment that has come in.
 * Whatever asks a client for money, or tells somebody what a client owes, asks here.
 */
import { today } from '../../core/values/dates';
import { sumOf, toWon } from './amounts';
import { balanceChange } from './chronology';
import { isLedgerDocument } from './classify';
import { isPayable } from './details';
import { getPartyLedgers, type Ledger, ledgerOfTypedName } from './ledgers';
import type { EnrichedStatement } from './types';

export interface ClaimedStatement {
  row: EnrichedStatement;
  /** What is still to pay of it. */
  open: number;
}

export interface Claim {
  day: string;
  /** What the party owes in all, never below 0. */
  total: number;
  /** Oldest first; none when nothing is owed. Their open sums less `credit` are the total. */
  statements: readonly ClaimedStatement[];
  /** Money that has come in and paid none of the statements: advances, returns, surpluses. */
  credit: number;
  /** The same as `total`, but negative when the party has paid more than it owes. */
  balance: number;
  /** What is priced for later days, or not billed yet. Nobody may be asked for it, but lists that look ahead name it. */
  planned: number;
}

/** A job that is marked as not billed is a quote until it is done. */
const isDoneOrBilled = ({ rawEvent }: EnrichedStatement) =>
  rawEvent.payment_status !== 'none' || Boolean(rawEvent.is_done) || isLedgerDocument(rawEvent);

/** Whether the row counts on that day: a statement once it can be claimed, a payment once it has come in. */
export const countsOn = (row: EnrichedStatement, day: string) =>
  row.date <= day && (!isPayable(row) || isDoneOrBilled(row));

/** What later vouchers have paid of each statement: on the day it was still open. */
function paidLater(ledger: Ledger, day: string): ReadonlyMap<string, number> {
  const amounts = new Map<string, number>();
  for (const { date, settledAllocations } of ledger) {
    if (date <= day) continue;
    for (const { id, appliedAmt } of settledAllocations)
      amounts.set(id, (amounts.get(id) ?? 0) + toWon(appliedAmt));
  }
  return amounts;
}

function buildClaim(ledger: Ledger, day: string): Claim {
  const later = paidLater(ledger, day);
  const openOf = (row: EnrichedStatement) =>
    row.unpaidAmount + Math.min(row._allocatedByVoucher, later.get(row.id) ?? 0);
  const counted = ledger.filter((row) => countsOn(row, day));
  const balance = sumOf(counted, balanceChange);
  const total = Math.max(0, balance);
  const statements = total
    ? counted.flatMap((row) => (isPayable(row) && openOf(row) > 0 ? { row, open: openOf(row) } : []))
    : [];
  return {
    day,
    total,
    statements,
    credit: Math.max(0, sumOf(statements, ({ open }) => open) - total),
    balance,
    planned: sumOf(ledger, (row) => (isPayable(row) && !countsOn(row, day) ? row.unpaidAmount : 0)),
  };
}

/** A party's ledger is the same array until the party changes. */
const known = new WeakMap<Ledger, Claim>();

/** For a ledger of either side: on the purchase side it is what the firm owes the party. */
export function claimOfLedger(ledger: Ledger, day = today()): Claim {
  let claim = known.get(ledger);
  if (claim?.day !== day) {
    claim = buildClaim(ledger, day);
    known.set(ledger, claim);
  }
  return claim;
}

/** What this party owes the firm. The name may be one that is being typed. */
export const claimOn = (party: string, day = today()): Claim =>
  claimOfLedger(ledgerOfTypedName(party, true), day);

/** Every client who owes something on that day, the largest sum first. */
export const allClaims = (day = today()): { party: string; claim: Claim }[] =>
  Array.from(getPartyLedgers(true), ([party, ledger]) => ({ party, claim: claimOfLedger(ledger, day) }))
    .filter(({ claim }) => claim.total > 0)
    .sort((a, b) => b.claim.total - a.claim.total);
