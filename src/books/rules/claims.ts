/**
 * What a party owes on a day, and for what: work that is done or billed by then, less every payment that has come in.
 * Whatever asks a client for money, or tells somebody what a client owes, asks here.
 */
import { today } from '../../core/values/dates';
import { sumOf } from './amounts';
import { balanceChange } from './chronology';
import { isLedgerDocument } from './classify';
import { isPayable } from './details';
import { getPartyLedgers, type Ledger, ledgerOfTypedName } from './ledgers';
import type { EnrichedStatement } from './types';

/** A part of a row's money. */
export interface Share {
  row: EnrichedStatement;
  amount: number;
}

export interface Claim {
  day: string;
  /** Negative when the party has paid more than it owes. */
  balance: number;
  /** The same, but never below 0: what may be asked for. */
  total: number;
  /** What is still to pay of each statement, the oldest first. */
  open: readonly Share[];
  /** Money that has come in and paid none of these statements. Their open sums less this are the balance. */
  credits: readonly Share[];
  /** What is priced for later days, or not billed yet. Nobody is asked for it, but lists that look ahead name it. */
  planned: readonly Share[];
}

/** A job that is marked as not billed is an offer until it is done. */
const isDoneOrBilled = ({ rawEvent }: EnrichedStatement) =>
  rawEvent.payment_status !== 'none' || Boolean(rawEvent.is_done) || isLedgerDocument(rawEvent);

/** Whether the row counts on that day: a payment once it has come in, a statement once it can be claimed. */
export const countsOn = (row: EnrichedStatement, day: string) =>
  row.date <= day && (!isPayable(row) || isDoneOrBilled(row));

export const sumOfShares = (shares: readonly Share[]) => sumOf(shares, ({ amount }) => amount);
const withMoney = (shares: readonly Share[]) => shares.filter(({ amount }) => amount > 0);

function buildClaim(ledger: Ledger, day: string): Claim {
  const counted = ledger.filter((row) => countsOn(row, day));
  const statements = counted.filter(isPayable);
  const open = new Map(statements.map((row) => [row.id, row.unpaidAmount + row._allocatedByVoucher]));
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
  const balance = sumOf(counted, balanceChange);
  return {
    day,
    balance,
    total: Math.max(0, balance),
    open: withMoney(statements.map((row) => ({ row, amount: open.get(row.id)! }))),
    credits: withMoney(credits),
    planned: withMoney(
      ledger.flatMap((row) =>
        isPayable(row) && !countsOn(row, day) ? { row, amount: row.unpaidAmount } : [],
      ),
    ),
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
