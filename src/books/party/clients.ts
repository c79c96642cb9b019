/** The one way to write client records, so that no editor drops what another one stored. */

import { commitRows, removeRows, type SaveOutcome } from '../../core/data/rows';
import { state } from '../../core/state';
import type { CalendarEvent, ClientColumn, ClientRecord } from '../../core/types';
import { instant, now } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { creditBook } from '../rules/books';
import { type ClientProfile, clientNameOf, DEFAULT_CATEGORY, packEmail, readClient } from './client-record';
import { findClient, getNextErpPartyCode, getPartyMasterConfig } from './master';
import { markDetails, memoTagsOf, ROLE_MARKERS, withTag, writeMemoTags } from './memo-tags';
import { isNoParty } from './vendors';

/** A field that is left out keeps its stored value; an empty text clears it. */
export type ClientFields = Partial<ClientProfile> & { name: string; bankAccount?: string };

/**
 * The record to store, for a `commitRows` together with other rows. A memo without tags replaces only the user's
 * text; one with tags is taken whole.
 */
export function buildClientRecord(fields: ClientFields, stored = findClient(fields.name)): ClientRecord {
  const before = readClient(stored);
  const value = (key: keyof ClientProfile) => fields[key]?.trim() ?? before[key];
  const memo = value('memo');
  const tagged = memoTagsOf(memo) ? memo : `${memoTagsOf(before.memo)} ${memo}`.trim();
  const { bankAccount } = fields;
  const changed = (['location', 'manager'] as const).filter((key) => value(key) !== before[key]);
  const columns: Record<ClientColumn, string> = {
    client_name: value('name'),
    manager_name: value('manager'),
    contact_phone: value('phone'),
    email: packEmail(value('email'), value('bizType')),
    biz_number: value('bizNumber'),
    location: value('location'),
    grade: value('grade') || 'normal',
    memo: markDetails(bankAccount ? withTag(tagged, 'bankAccount', bankAccount) : tagged, changed, false),
    work_folder: value('workFolder'),
  };
  return {
    id: stored?.id ?? uuid(),
    workspace_id: state.workspaceId,
    ...columns,
    created_at: stored?.created_at ?? now(),
    updated_at: now(),
  };
}

/** Creates or updates the record of that name, with what the user has read and saved as the party's own. */
export function saveClient(fields: ClientFields, newId = uuid()): Promise<SaveOutcome> {
  const name = fields.name.trim();
  if (!name) return Promise.resolve('failed');
  const built = buildClientRecord(fields);
  const record = { ...built, memo: markDetails(built.memo ?? '', Object.keys(fields), false) };
  const ids = new Set([findClient(name)?.id ?? newId, ...clientRecordsNamed(name).map(({ id }) => id)]);
  // What was cleared here must not come back from another record of that name.
  return commitRows({ cal_clients: Array.from(ids, (id) => ({ ...record, id })) });
}

/** Every live record of that name: devices that were offline may each have made one. */
export const clientRecordsNamed = (name: string) =>
  state.clients.filter((record) => !record.is_deleted && clientNameOf(record) === name.trim());

const memoOfNewParty = (isSales: boolean, code?: string) =>
  isSales
    ? writeMemoTags({ code }, 'sales')
    : writeMemoTags({ code, category: DEFAULT_CATEGORY }, 'purchase');

/** Without the party's number, and the usual book that a job's form writes. */
const withoutUsualTags = (memo: string) =>
  [true, false].reduce(
    (left, isSales) => left.replace(`[결제장부:${creditBook(isSales)}]`, ''),
    memo.replace(/\[장부번호:[^\]]*\]/, ''),
  );

/** It says no more than the record that a party's first document or job makes. */
export function isBlankCard(record: ClientRecord): boolean {
  const { name: _name, grade: _grade, memo, ...details } = readClient(record);
  const blank = [memoOfNewParty(true), memoOfNewParty(false), ROLE_MARKERS.purchase];
  return blank.includes(withoutUsualTags(memo).trim()) && !Object.values(details).some(Boolean);
}

export const isNewParty = (name: string) => !isNoParty(name) && !getPartyMasterConfig(name).exists;

/** The record for a party that is booked for the first time, to commit with its document; none for a known party. */
export function recordsForNewParty(
  name: string,
  isSales: boolean,
  profile: Partial<ClientProfile> = {},
): ClientRecord[] {
  if (!isNewParty(name)) return [];
  const memo = memoOfNewParty(isSales, getNextErpPartyCode());
  return [buildClientRecord({ memo, grade: isSales ? 'normal' : 'partner', ...profile, name })];
}

/**
 * A misspelt name has made a party of its own. Call it with the document as it was, once that bears the right one. Whatever
 * else is known of the party keeps it, as does an event in the trash, which may be restored. A card that is older than the
 * document was registered by itself.
 */
export async function removePartyOfSlip({ client_name, created_at }: CalendarEvent): Promise<void> {
  const name = client_name?.trim() ?? '';
  const records = clientRecordsNamed(name);
  const isUsed = state.events.some((event) => event.client_name?.trim() === name);
  const isOfDocument = (record: ClientRecord) => instant(record.created_at) >= instant(created_at);
  if (isUsed || !records.every((record) => isBlankCard(record) && isOfDocument(record))) return;
  await removeRows(
    'cal_clients',
    records.map(({ id }) => id),
  );
}
