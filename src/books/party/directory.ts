/** Everybody the firm deals with, by name: the client records, then the names that only events carry. */
import { command } from '../../core/command';
import { derived } from '../../core/derived';
import { getEventImages } from '../../core/device/images';
import { state } from '../../core/state';
import type { CalendarEvent, ClientRecord } from '../../core/types';
import { getLedgerData, isGiroBillEvent, isSavedQuoteVaultEvent } from '../rules/classify';
import { collectedAmount, getEventLedgerNums } from '../rules/event-figures';
import { clientNameOf, readClient } from './client-record';
import { isNoParty } from './vendors';

export interface ClientDirectoryEntry {
  id: string;
  name: string;
  manager_name: string;
  phone: string;
  location: string;
  work_folder: string;
  memo: string;
  grade: string;
  biz_number: string;
  email: string;
  biz_type: string;
  /** A client record exists. */
  hasProfile: boolean;
  /** Events, without saved quotes. */
  count: number;
  totalRevenue: number;
  totalPaid: number;
  /** What the client still owes, as in the ledger; never below 0. */
  totalUnpaid: number;
  totalExpense: number;
  photoCount: number;
  lastDate: string;
}

function newEntry(name: string, record?: ClientRecord): ClientDirectoryEntry {
  const client = readClient(record);
  return {
    id: record?.id ?? `cli_${name}`,
    name,
    manager_name: client.manager,
    phone: client.phone,
    location: client.location,
    work_folder: client.workFolder,
    memo: client.memo,
    grade: client.grade,
    biz_number: client.bizNumber,
    email: client.email,
    biz_type: client.bizType,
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
  const data = getLedgerData(event);
  const nums = getEventLedgerNums(event);
  if (!isSavedQuoteVaultEvent(event)) entry.count++;
  entry.manager_name ||= data.clientManager ?? '';
  entry.biz_number ||= data.clientBizNo ?? '';
  entry.email ||= data.clientEmail ?? '';
  entry.biz_type ||= data.clientBizType ?? '';
  entry.location ||= event.location ?? '';
  entry.phone ||= event.contact_phone ?? '';
  entry.work_folder ||= event.work_folder ?? '';
  if (event.start_date > entry.lastDate) entry.lastDate = event.start_date;
  entry.totalRevenue += nums.revenue;
  entry.totalPaid += collectedAmount(event, nums);
  entry.totalUnpaid += nums.unpaid - nums.credit;
  entry.totalExpense += nums.expense;
  entry.photoCount += getEventImages(event).length;
}

function buildDirectory(
  clients = state.clients,
  events: readonly CalendarEvent[] = state.events,
): ReadonlyMap<string, ClientDirectoryEntry> {
  const directory = new Map<string, ClientDirectoryEntry>();
  for (const record of clients) {
    const name = clientNameOf(record);
    // Of two records with one name, the first is the one that `saveClient` updates.
    if (name && !record.is_deleted && !directory.has(name)) directory.set(name, newEntry(name, record));
  }
  for (const event of events) {
    const name = event.client_name?.trim();
    if (!name || isNoParty(name) || event.is_deleted || isGiroBillEvent(event)) continue;
    if (!directory.has(name)) directory.set(name, newEntry(name));
    addEvent(directory.get(name)!, event);
  }
  for (const entry of directory.values()) entry.totalUnpaid = Math.max(0, entry.totalUnpaid);
  return directory;
}

export const getClientDirectoryMap = command(
  'getClientDirectoryMap',
  derived(['cal_clients', 'cal_events'], buildDirectory),
);

let askedName = '';

const eventsOfAskedName = derived(
  ['cal_events'],
  () => {
    const [named, unnamed]: [CalendarEvent[], CalendarEvent[]] = [[], []];
    for (const event of state.events) {
      if (!event.client_name) unnamed.push(event);
      else if (event.client_name.trim() === askedName) named.push(event);
    }
    return { named, unnamed };
  },
  () => askedName,
);

/**
 * The events that name this client, and those that name none; deleted ones too. A form asks several questions
 * about its client, which share this one scan.
 */
export function scanEventsFor(name: string): Record<'named' | 'unnamed', readonly CalendarEvent[]> {
  askedName = name;
  return eventsOfAskedName();
}

/** One client's entry, without building the whole directory after a change. */
export const findDirectoryEntry = (name: string) =>
  buildDirectory(
    state.clients.filter((record) => clientNameOf(record) === name),
    scanEventsFor(name).named,
  ).get(name);
