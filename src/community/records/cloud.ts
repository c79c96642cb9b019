/**
 * The records that members of all firms share, as rows of the cloud's audit table under a workspace of their own.
 * Whatever is read here was written by strangers.
 */

import { schedulerTicked } from '../../core/app-events';
import { readLocalList, writeLocal } from '../../core/device/local-storage';
import { cloud, connectedSession } from '../../core/sync';
import { instant, now } from '../../core/values/dates';
import { isOwn } from './author';
import { textOf } from './stores';

const PELMO_LOUNGE_WORKSPACE_ID = '__pelmo_lounge_v1__';
const COLUMNS = 'id, actor_name, action_type, target_id, target_title, after_data, created_at';
const MOST_READ = 140;

export interface CommunityRecord {
  rowUuid?: string;
  postId?: string;
  id?: string;
  nickname?: string;
  title?: string;
  name?: string;
  authorDeviceId?: string;
  createdAt?: string;
  visibility?: 'public' | 'private';
  isSeed?: boolean;
  isDeleted?: boolean;
}

export interface CommunityRow {
  id: string;
  actor_name: string | null;
  action_type: string;
  target_id: string;
  target_title: string | null;
  after_data: Record<string, unknown>;
  created_at: string;
}

/** The kinds of records, with the actions that mark a row as live or as removed. */
export const ACTIONS = {
  pelmo_site: ['SITE_POST', 'SITE_DELETE'],
  pelmo_lounge: ['LOUNGE_POST', 'LOUNGE_DELETE'],
  pelmo_gallery: ['GALLERY_POST', 'GALLERY_DELETE'],
  pelmo_trade: ['TRADE_POST', 'TRADE_DELETE'],
  pelmo_jobs: ['JOBS_POST', 'JOBS_DELETE'],
  pelmo_comment: ['POST_COMMENT', 'COMMENT_DELETE'],
} as const;
export type TargetType = keyof typeof ACTIONS;

/** None until the cloud has let this device in. */
export const communityCloud = () => (connectedSession() ? cloud.raw : null);

export const isRemoved = ({ action_type, after_data }: CommunityRow) =>
  action_type.endsWith('_DELETE') ||
  Boolean(after_data['isDeleted']) ||
  after_data['visibility'] === 'private';

/** A stranger's row may lack an action, and have a date that no clock shows. */
const rowOf = (row: Partial<CommunityRow>) =>
  ({
    ...row,
    action_type: textOf(row.action_type),
    after_data: Object(row.after_data),
    created_at: new Date(instant(row.created_at)).toISOString(),
  }) as CommunityRow;

/** The newest rows of one kind; null when the cloud can't tell. */
export async function readRows(type: TargetType, limit: number): Promise<CommunityRow[] | null> {
  const { data } =
    (await communityCloud()
      ?.from('tq_audit_logs')
      .select(COLUMNS)
      .eq('workspace_id', PELMO_LOUNGE_WORKSPACE_ID)
      .eq('target_type', type)
      .order('created_at', { ascending: false })
      .limit(limit)) ?? {};
  return data?.map(rowOf) ?? null;
}

// --- What still has to be sent ---

const OUTBOX = 'zodaz_pelmo_outbox_v1';

interface Unsent {
  type: TargetType;
  action: string;
  record: CommunityRecord;
  /** The other members see no version of it. */
  isHereOnly?: boolean;
}

const rowIdOf = ({ rowUuid, postId, id }: CommunityRecord) => rowUuid || postId || id || '';
const isTombstone = ({ type, action }: Unsent) => action === ACTIONS[type][1];

/** What this device has removed, whether the cloud knows of it or not: an answer may be older than that. */
const takenBack = new Set<string>();
export const isTakenBack = (rowId: string) => takenBack.has(rowId);

let outbox: Unsent[] | undefined;
function unsent(): Unsent[] {
  if (!outbox) {
    outbox = readLocalList<Unsent>(OUTBOX);
    for (const { record } of outbox.filter(isTombstone)) takenBack.add(rowIdOf(record));
  }
  return outbox;
}

/** Records of this kind that the cloud doesn't have yet. */
export const unsentRecords = (type: TargetType) =>
  unsent().flatMap((entry) => (entry.type === type && !isTombstone(entry) ? entry.record : []));

function keepUnsent(list: Unsent[]): void {
  outbox = list;
  // A list that is too long for the device's storage lasts as long as the page.
  writeLocal(OUTBOX, JSON.stringify(list));
}

const withoutRow = (id: string) => unsent().filter(({ record }) => rowIdOf(record) !== id);

async function send({ type, action, record }: Unsent): Promise<boolean> {
  const isComment = type === 'pelmo_comment';
  const { data } =
    (await communityCloud()
      ?.from('tq_audit_logs')
      .upsert(
        {
          id: rowIdOf(record),
          workspace_id: PELMO_LOUNGE_WORKSPACE_ID,
          actor_id: null,
          actor_name: record.nickname || '펠모 회원',
          action_type: action,
          target_type: type,
          target_id: isComment ? record.postId : rowIdOf(record),
          target_title: record.title || record.name || '',
          before_data: null,
          after_data: record,
          created_at: record.createdAt || now(),
        },
        { onConflict: 'workspace_id,id' },
      )
      .select('id')) ?? {};
  return Boolean(data?.length);
}

/**
 * Writes a record's row. False while the other members don't see the change: it is sent once the cloud can be reached. What
 * they have never seen is taken back at once.
 */
export async function upsertPublicAuditRecord(
  type: TargetType,
  action: string,
  record: CommunityRecord,
): Promise<boolean> {
  const entry: Unsent = { type, action, record };
  const waiting = unsent().find((each) => rowIdOf(each.record) === rowIdOf(record));
  entry.isHereOnly = waiting ? waiting.isHereOnly : !isTombstone(entry);
  if (isTombstone(entry)) takenBack.add(rowIdOf(record));
  else takenBack.delete(rowIdOf(record));
  // Before the attempt: the page may be closed during it.
  keepUnsent([...withoutRow(rowIdOf(record)), entry]);
  const isSent = await send(entry);
  if (isSent) keepUnsent(unsent().filter((each) => each !== entry));
  return isSent || (isTombstone(entry) && entry.isHereOnly === true);
}

let sending: Promise<void> | undefined;

async function sendAll(): Promise<void> {
  for (const entry of [...unsent()]) {
    if (unsent().includes(entry) && (await send(entry)))
      keepUnsent(unsent().filter((each) => each !== entry));
  }
}

function sendUnsent(): Promise<void> {
  sending ??= sendAll().finally(() => {
    sending = undefined;
  });
  return sending;
}

/** Also without a refresh: what was made private must not stay public for longer than the line was cut. */
export const followConnection = () => schedulerTicked.on(() => void (unsent().length && sendUnsent()));

// --- Reading ---

interface CommunityFetchResult<T> {
  items: T[];
  deletedIds: Set<string>;
}

/** A record as it is used here: who wrote it and when is what the cloud says. */
const itemOf = (row: CommunityRow) => ({
  ...row.after_data,
  rowUuid: row.id,
  postId: row.target_id || row.id,
  nickname: textOf(row.after_data['nickname']) || row.actor_name || '펠모 회원',
  createdAt: row.created_at,
  visibility: 'public' as const,
  isSeed: false,
});
type Item = ReturnType<typeof itemOf> & Record<string, unknown>;

async function fetchPublicPostsFromAuditTable(type: TargetType): Promise<CommunityFetchResult<Item> | null> {
  const rows = await readRows(type, MOST_READ);
  if (!rows) return null;
  const deletedIds = new Set(takenBack);
  for (const row of rows) if (isRemoved(row)) deletedIds.add(row.target_id || row.id);
  const live = rows.filter((row) => !deletedIds.has(row.target_id || row.id)).map(itemOf) as Item[];
  const items = live.filter((item) => textOf(item['title']) || textOf(item['name']));
  return { items, deletedIds };
}

const ASKED_AT_ONCE = 100;

/**
 * Of records that are older than what was read: those that have been removed since, and those that the cloud
 * doesn't know, because it is a new one or was restored.
 */
async function findChanged(ids: readonly string[]) {
  const removed = new Set<string>();
  const unknown = new Set<string>();
  for (let start = 0; start < ids.length; start += ASKED_AT_ONCE) {
    const asked = ids.slice(start, start + ASKED_AT_ONCE);
    const { data } =
      (await communityCloud()
        ?.from('tq_audit_logs')
        .select('id, action_type')
        .eq('workspace_id', PELMO_LOUNGE_WORKSPACE_ID)
        .in('id', asked)) ?? {};
    if (!data) continue;
    const actions = new Map(data.map(({ id, action_type }) => [id, textOf(action_type)]));
    for (const id of asked) {
      if (!actions.has(id)) unknown.add(id);
      else if (actions.get(id)!.endsWith('_DELETE')) removed.add(id);
    }
  }
  return { removed, unknown };
}

/**
 * Sends what is unsent and reads the public records of one kind. The older ones of the cache stay, as long as
 * their authors haven't removed them, and this device's own are sent again when the cloud has lost them. Null when
 * the cloud can't be asked.
 */
export async function refreshPublic<T extends CommunityRecord>(
  type: TargetType,
  cached: () => readonly T[],
  shape: (item: Item) => T,
): Promise<T[] | null> {
  await sendUnsent();
  const answer = await fetchPublicPostsFromAuditTable(type);
  if (!answer) return null;
  const listed = new Set(answer.items.map(({ postId }) => postId));
  const isOlder = (record: T) => !listed.has(rowIdOf(record)) && !answer.deletedIds.has(rowIdOf(record));
  const waiting = new Set(unsentRecords(type).map(rowIdOf));
  const asked = cached()
    .filter(isOlder)
    .map(rowIdOf)
    .filter((id) => !waiting.has(id));
  const { removed, unknown } = await findChanged(asked);
  const lost = cached().filter((record) => isOwn(record) && unknown.has(rowIdOf(record)));
  for (const record of lost) {
    if (!isTakenBack(rowIdOf(record))) await upsertPublicAuditRecord(type, ACTIONS[type][0], record);
  }
  // Read again: the user may have written or removed one during the requests.
  const older = cached().filter((record) => isOlder(record) && !removed.has(rowIdOf(record)));
  const items = answer.items.filter(({ postId }) => !takenBack.has(postId));
  return [...items.map(shape), ...older];
}
