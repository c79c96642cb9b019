/** The workspace's two ledgers, kept per party: a change rebuilds only the parties that it touches. */
import { rowsChanged } from '../../core/app-events';
import { command } from '../../core/command';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { buildPartyLedger, mergeLedgers, signedBalance } from './chronology';
import { ledgerSideOf, partyOf } from './classify';
import type { EnrichedStatement } from './types';

export type Ledger = readonly EnrichedStatement[];

interface Party {
  name: string;
  side: Side;
  events: Map<string, CalendarEvent>;
  ledger?: Ledger;
}

interface Side {
  isSales: boolean;
  parties: Map<string, Party>;
  ledgers?: ReadonlyMap<string, Ledger>;
  all?: Ledger;
}

interface Index {
  sales: Side;
  purchase: Side;
  partyOfEvent: Map<string, Party>;
  /** The list as it was last announced; one that was swapped without notice is read anew. */
  list: readonly CalendarEvent[];
  length: number;
  staleIds: Set<string>;
}

const NO_ROWS: Ledger = Object.freeze([]);
let index: Index | undefined;

rowsChanged.on(({ table, ids }) => {
  if (table !== 'cal_events' || !index) return;
  if (!ids) return invalidatePsmStatementsCache();
  for (const id of ids) index.staleIds.add(id);
  index.list = state.events;
  index.length = state.events.length;
});

/** Forgets both ledgers. Changes made through `core/rows.ts` don't need it. */
export const invalidatePsmStatementsCache = command('invalidatePsmStatementsCache', () => {
  index = undefined;
});

function invalidate(party: Party): void {
  party.ledger = undefined;
  party.side.ledgers = undefined;
  party.side.all = undefined;
}

function addEvent(to: Index, event: CalendarEvent): void {
  const sideName = ledgerSideOf(event);
  if (!sideName) return;
  const side = to[sideName];
  const name = partyOf(event, side.isSales);
  let party = side.parties.get(name);
  if (!party) {
    party = { name, side, events: new Map() };
    side.parties.set(name, party);
  }
  party.events.set(event.id, event);
  to.partyOfEvent.set(event.id, party);
  invalidate(party);
}

function removeEvent(from: Index, id: string): void {
  const party = from.partyOfEvent.get(id);
  if (!party) return;
  from.partyOfEvent.delete(id);
  party.events.delete(id);
  if (!party.events.size) party.side.parties.delete(party.name);
  invalidate(party);
}

function currentIndex(): Index {
  const list = state.events;
  if (index?.list !== list || index.length !== list.length) {
    index = {
      sales: { isSales: true, parties: new Map() },
      purchase: { isSales: false, parties: new Map() },
      partyOfEvent: new Map(),
      list,
      length: list.length,
      staleIds: new Set(),
    };
    for (const event of list) addEvent(index, event);
  } else if (index.staleIds.size) {
    for (const id of index.staleIds) removeEvent(index, id);
    for (const event of list) if (index.staleIds.has(event.id)) addEvent(index, event);
    index.staleIds.clear();
  }
  return index;
}

const currentSide = (isSales: boolean) => currentIndex()[isSales ? 'sales' : 'purchase'];

function ledgerOf(party: Party): Ledger {
  party.ledger ??= buildPartyLedger(party.events.values(), party.side.isSales);
  return party.ledger;
}

/** One party's rows in ledger order. The same array until that party changes, so it can key a cache. */
export function getPartyLedger(name: string, isSales: boolean): Ledger {
  const party = currentSide(isSales).parties.get(name.trim());
  return party ? ledgerOf(party) : NO_ROWS;
}

/** Every party of a side that has rows, in no particular order. */
export function getPartyLedgers(isSales: boolean): ReadonlyMap<string, Ledger> {
  const side = currentSide(isSales);
  side.ledgers ??= new Map(Array.from(side.parties, ([name, party]) => [name, ledgerOf(party)]));
  return side.ledgers;
}

/** All rows of a side in ledger order. The same array until the side changes. */
export const buildAllEnrichedPsmStatements = command(
  'buildAllEnrichedPsmStatements',
  (isSales: boolean = false): Ledger => {
    const side = currentSide(isSales);
    side.all ??= mergeLedgers(getPartyLedgers(isSales).values());
    return side.all;
  },
);

/** The stored record of a live ledger row, without a search through all events. */
export const findLedgerEvent = (id: string) => currentIndex().partyOfEvent.get(id)?.events.get(id);

export function findLedgerRow(id: string): EnrichedStatement | undefined {
  const party = currentIndex().partyOfEvent.get(id);
  return party && ledgerOf(party).find((row) => row.id === id);
}

/** What the party owes (sales) or is owed (purchase), less its unspent credit. Negative is credit. */
export const computePartySignedBalance = command(
  'computePartySignedBalance',
  (name: string, isSales: boolean) => signedBalance(getPartyLedger(name, isSales)),
);

export const computePartyCurrentUnpaid = (name: string, isSales: boolean) =>
  Math.max(0, computePartySignedBalance(name, isSales));
