/** The workspace's two ledgers, kept per party: a change rebuilds only the parties that it touches. */
import { command } from '../../../core/command';
import { type EventList, eventsBy, markEventsStale, perList } from '../../../core/data/event-views';
import { findRow } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { today } from '../../../core/values/dates';
import { forEachInSlices } from '../../../core/values/slices';
import { resolveParty } from '../../party/vendors';
import { firmAccount } from '../../profile';
import { sumOf, toWon } from '../amounts';
import { type Claim, claimOfLedger } from '../claims/claims';
import { ledgerSideOf, partyOf } from '../classify';
import type { EnrichedStatement } from '../types';
import { buildPartyLedger, ledgerMerger } from './chronology';
import { withDatedPayments } from './dated-payments';

export type Ledger = readonly EnrichedStatement[];

const NO_ROWS: Ledger = Object.freeze([]);

function sideOfBooks(isSales: boolean) {
  const eventsOf = eventsBy(
    (event) =>
      ledgerSideOf(event) === (isSales ? 'sales' : 'purchase') ? partyOf(event, isSales) : undefined,
    // A row that names no book stands in the one of the firm's account.
    { key: firmAccount },
  );
  const ledgerOf = perList((events): Ledger => buildPartyLedger(events, isSales));
  const datedLedgerOf = (events: EventList) => withDatedPayments(ledgerOf(events));
  const rowsOf = perList((events) => new Map(ledgerOf(events).map((row) => [row.id, row])));
  const everyOne = (read: (events: EventList) => Ledger) => {
    const merge = ledgerMerger();
    let known: {
      events?: ReadonlyMap<string, EventList>;
      ledgers: ReadonlyMap<string, Ledger>;
      all?: Ledger;
    };
    const ledgers = () => {
      const events = eventsOf.all();
      if (known?.events !== events)
        known = { events, ledgers: new Map(Array.from(events, ([name, own]) => [name, read(own)])) };
      return known.ledgers;
    };
    return {
      ledgers,
      all() {
        const own = ledgers();
        known.all ??= merge(own);
        return known.all;
      },
    };
  };
  return {
    eventsOf,
    ledgerOf,
    datedLedgerOf,
    rowsOf,
    every: everyOne(ledgerOf),
    everyDated: everyOne(datedLedgerOf),
  };
}

const SALES = sideOfBooks(true);
const PURCHASES = sideOfBooks(false);
const booksOf = (isSales: boolean) => (isSales ? SALES : PURCHASES);

/** Forgets both ledgers. Changes made through `core/rows.ts` don't need it. */
command('invalidatePsmStatementsCache', () => markEventsStale());

/** One party's rows in ledger order. The same array until that party changes, so it can key a cache. */
export function getPartyLedger(name: string, isSales: boolean): Ledger {
  const { eventsOf, ledgerOf } = booksOf(isSales);
  const events = eventsOf(name.trim());
  return events.length ? ledgerOf(events) : NO_ROWS;
}

/** What a party owed, or was owed, when these books began. It is a part of what is paid and owed, and of no sale or purchase. */
export const oldDebtOf = (party: string, isSales = true) =>
  sumOf(getPartyLedger(party, isSales), (row) =>
    row.voucherType === 'opening_balance' ? row.totalAmount : 0,
  );

/** Whether anything stands under this very name. */
export const isInBooks = (party: string) =>
  [true, false].some((isSales) => getPartyLedger(party, isSales).length > 0);

/** A vendor who never bought anything, or a client who never sold us anything. */
export const isOnOtherSideOnly = (party: string, isSales: boolean) =>
  !getPartyLedger(party, isSales).length && getPartyLedger(party, !isSales).length > 0;

/** Every party of a side that has rows, in no particular order. */
export const getPartyLedgers = (isSales: boolean): ReadonlyMap<string, Ledger> =>
  booksOf(isSales).every.ledgers();

/**
 * Builds what isn't built yet, party by party: for whatever needs all ledgers while the user may be typing, for which the
 * first reading of a large firm's books takes too long in one go.
 */
export async function buildLedgersInSlices(): Promise<void> {
  for (const isSales of [true, false])
    await forEachInSlices(booksOf(isSales).eventsOf.keys(), (name) =>
      claimOfLedger(getPartyLedger(name, isSales)),
    );
}

/** All rows of a side in ledger order. The same array until the side changes. */
export const buildAllEnrichedPsmStatements = command(
  'buildAllEnrichedPsmStatements',
  (isSales: boolean = false): Ledger => booksOf(isSales).every.all(),
);

/**
 * The same three for whatever shows or sums up a period: what was paid on a row before or after its day is a row of its
 * own (`dated-payments.ts`). Only the other rows are entries that can be found and changed by their id.
 */
export function getDatedLedger(name: string, isSales: boolean): Ledger {
  const { eventsOf, datedLedgerOf } = booksOf(isSales);
  const events = eventsOf(name.trim());
  return events.length ? datedLedgerOf(events) : NO_ROWS;
}
export const getDatedLedgers = (isSales: boolean) => booksOf(isSales).everyDated.ledgers();
export const getDatedRows = (isSales: boolean) => booksOf(isSales).everyDated.all();

/** The stored record of a live ledger row. */
export function findLedgerEvent(id: string) {
  const event = findRow('cal_events', id);
  return ledgerSideOf(event) ? event : undefined;
}

/** The row of a stored event, if it is in the books. */
export function ledgerRowOf(event: CalendarEvent, side = ledgerSideOf(event)): EnrichedStatement | undefined {
  if (!side) return undefined;
  const { eventsOf, rowsOf } = booksOf(side === 'sales');
  return rowsOf(eventsOf(partyOf(event, side === 'sales'))).get(event.id);
}

export function findLedgerRow(id: string): EnrichedStatement | undefined {
  const event = findRow('cal_events', id);
  return event && ledgerRowOf(event);
}

/** What this party owes the firm, or is owed by it, and for what. The name may be one that is being typed. */
export function claimOn(party: string, isSales = true, day = today()): Claim {
  const ledger = getPartyLedger(party, isSales);
  return claimOfLedger(ledger.length ? ledger : getPartyLedger(resolveParty(party).name, isSales), day);
}

/**
 * A party's deposits and overpayments that have paid nothing yet, and are there for any sale. `except`: the id of a row that
 * is left out.
 */
export const unspentCredit = (party: string, except = '', isSales = true): number =>
  sumOf(getPartyLedger(resolveParty(party).name, isSales), (row) =>
    row.id === except || row.isKeptForJob ? 0 : toWon(row.unallocatedCredit),
  );

/** The client's jobs that have a deposit and no price yet. */
export const jobsWithDeposit = (party: string, except = ''): Ledger =>
  getPartyLedger(resolveParty(party).name, true).filter(
    (row) => row.isKeptForJob && row.id !== except && row.unallocatedCredit > 0,
  );

/** What the party owes (sales) or is owed (purchase) today, less its unspent credit. Negative is credit. */
export const computePartySignedBalance = command(
  'computePartySignedBalance',
  (name: string, isSales: boolean) => claimOn(name, isSales).balance,
);

export const computePartyCurrentUnpaid = (name: string, isSales: boolean) => claimOn(name, isSales).total;

/** What all clients owe together, or what the firm owes its vendors. */
export function allClaims(isSales = true, day = today()): { sum: number; parties: number } {
  const ledgers = [...getPartyLedgers(isSales).values()];
  const owed = ledgers.map((ledger) => claimOfLedger(ledger, day).total).filter(Boolean);
  return { sum: sumOf(owed, Number), parties: owed.length };
}
