/** Everybody the firm deals with, by name: the client records, then the names that only events carry. */
import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { type EventList, eventsBy } from '../../core/data/event-views';
import { getEventImages } from '../../core/device/images';
import { state } from '../../core/state';
import type { CalendarEvent, ClientRecord } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { today } from '../../core/values/dates';
import { branchOf } from '../../korean/names/parties';
import { claimOfLedger } from '../rules/claims/claims';
import { getLedgerData, isGiroBillEvent, isSavedQuoteVaultEvent } from '../rules/classify';
import { collectedAmount, getEventLedgerNums } from '../rules/ledger/event-figures';
import { getPartyLedger } from '../rules/ledger/ledgers';
import { isOpenTo } from '../visibility';
import { asOneCard } from './client-index';
import { type ClientProfile, clientNameOf, detailsOfEvent, PARTY_DETAILS, readClient } from './client-record';
import { getPartyMasterConfig } from './master';
import { isNoParty, resolveParty } from './vendors';

/** What callers of the command call `manager`, `bizNumber`, `bizType` and `workFolder`. */
type StoredNames = Partial<Record<'manager_name' | 'biz_number' | 'biz_type' | 'work_folder', string>>;

export interface ClientDirectoryEntry extends ClientProfile, StoredNames {
  id: string;
  /** A client record exists. */
  hasProfile: boolean;
  /** Events, without saved quotes. */
  count: number;
  totalRevenue: number;
  totalPaid: number;
  /** What the client owes today. */
  totalUnpaid: number;
  totalExpense: number;
  photoCount: number;
  lastDate: string;
}

function newEntry(name: string, record?: ClientRecord): ClientDirectoryEntry {
  return {
    ...readClient(record),
    id: record?.id ?? `cli_${name}`,
    name,
    hasProfile: Boolean(record),
    count: 0,
    totalRevenue: 0,
    totalPaid: 0,
    totalUnpaid: 0,
    totalExpense: 0,
    photoCount: 0,
    lastDate: '',
  };
}

function addEvent(entry: ClientDirectoryEntry, event: CalendarEvent): void {
  const nums = getEventLedgerNums(event);
  if (!isSavedQuoteVaultEvent(event)) entry.count++;
  const details = detailsOfEvent(event);
  if (branchOf(entry.name, event.title)) details.location = '';
  for (const field of PARTY_DETAILS) entry[field] ||= details[field];
  entry.workFolder ||= event.work_folder ?? '';
  if (event.start_date > entry.lastDate) entry.lastDate = event.start_date;
  entry.totalRevenue += nums.revenue;
  entry.totalPaid += collectedAmount(event, nums);
  entry.totalExpense += nums.expense;
  entry.photoCount += getEventImages(event).length;
}

export const eventsOfClient = eventsBy(
  (event) => {
    const name = event.client_name?.trim();
    return !name || isNoParty(name) || event.is_deleted || isGiroBillEvent(event) ? undefined : name;
  },
  { isReadAhead: true },
);

/**
 * Whether only private events of somebody else name this party: a doctor, a school. Whoever sees the books finds it there,
 * where its money counts.
 */
export const isOthersParty = (name: string): boolean =>
  !hasFinancePermission() &&
  !recordsByName().has(name) &&
  eventsOfClient(name).every((event) => !isOpenTo(event, state.currentUser));

/** By the events that it adds up, or by the record of a client without any. */
const entries = new WeakMap<
  object,
  { record: ClientRecord | undefined; day: string; entry: ClientDirectoryEntry }
>();

function entryOf(name: string, record: ClientRecord | undefined, events: EventList): ClientDirectoryEntry {
  const source = events.length ? events : record!;
  let known = entries.get(source);
  const day = today();
  if (!known || known.record !== record || known.day !== day || known.entry.name !== name) {
    const entry = newEntry(name, record);
    for (const event of events) addEvent(entry, event);
    entry.totalUnpaid = claimOfLedger(getPartyLedger(name, true)).total;
    const { manager, bizNumber, bizType, workFolder } = entry;
    const stored = {
      manager_name: manager,
      biz_number: bizNumber,
      biz_type: bizType,
      work_folder: workFolder,
    };
    known = { record, day, entry: { ...entry, ...stored } };
    entries.set(source, known);
  }
  return known.entry;
}

const recordsByName = derived(['cal_clients'], () => {
  const byName = new Map<string, ClientRecord>();
  for (const record of state.clients) {
    const name = clientNameOf(record);
    if (name && !record.is_deleted) byName.set(name, asOneCard(byName.get(name), record));
  }
  return byName;
});

function buildDirectory(): ReadonlyMap<string, ClientDirectoryEntry> {
  const [records, events] = [recordsByName(), eventsOfClient.all()];
  const names = new Set([...records.keys(), ...events.keys()]);
  return new Map(
    Array.from(names, (name) => [name, entryOf(name, records.get(name), events.get(name) ?? [])]),
  );
}

export const getClientDirectoryMap = command(
  'getClientDirectoryMap',
  derived([recordsByName, eventsOfClient.all], buildDirectory, today),
);

const isMarkedAsPurchase = (event: CalendarEvent) =>
  event.payment_status === 'expense' || Boolean(getLedgerData(event).isPurchaseStatement);

/** Whether the firm buys from this party and doesn't work for it. A party that it hasn't met is no supplier yet. */
export function isSupplier(typed: string): boolean {
  const { name, exists } = resolveParty(typed);
  if (!exists) return false;
  if (getPartyMasterConfig(name, 'sales').role !== 'sales') return true;
  const purchases = getPartyLedger(name, false);
  // A cost that was once typed on its job doesn't make a customer a supplier.
  if (purchases.some(({ rawEvent }) => isMarkedAsPurchase(rawEvent))) return true;
  return purchases.length > 0 && !getPartyLedger(name, true).length;
}

/** The firm has sold nothing to this supplier, with whom it may not have dealt yet at all. */
export const isOnlySupplier = (party: string): boolean =>
  !getPartyLedger(resolveParty(party).name, true).length && isSupplier(party);

/** Adds up this client's events only. */
export function findDirectoryEntry(name: string): ClientDirectoryEntry | undefined {
  const [record, events] = [recordsByName().get(name), eventsOfClient(name)];
  return record || events.length ? entryOf(name, record, events) : undefined;
}
