/**
 * Which version of a row wins: the one rule behind the first load, every reload, each incoming change, and
 * every push that runs into a conflict.
 */
import { changesCombined } from '../../app-events';
import { command } from '../../command';
import { getLocalImageMap, saveLocalImageCache } from '../../device/local-images';
import type {
  CalendarEvent,
  Memo,
  QuoteAttachment,
  QuoteData,
  Row,
  SyncedTable,
  WorkspaceUser,
} from '../../types';
import { combineVersions } from './combine';
import { momentOf, momentText, versionAfter } from './moments';
import { _mergeMemoReadByCrdt } from './readers';
import { copyOf, sameValue } from './values';

/** A row that the cloud doesn't list may just have been made; so long it is not taken for deleted. */
export const FRESH = 45_000;

export const isPending = (row: Row) => Boolean(row._pendingSync);
/** Spread it over a copy of a row to strip the sync marks. */
export const NO_MARKS = { _pendingSync: undefined, _base: undefined, _sent: undefined, _isSeed: undefined };
const hasInlineImage = (value: unknown) => typeof value === 'string' && value.includes('data:image/');

/** A file that was too large for its row went out without its data: the device that has it keeps it. */
function keepFileData(local: unknown, cloud: unknown): unknown {
  const files = (cloud as QuoteData | null)?.files;
  const own = (local as QuoteData | null)?.files;
  if (!files?.length || !own?.length || files.every((file) => file?.dataUrl)) return cloud;
  const held = new Map(own.map((file: QuoteAttachment) => [file.id, file.dataUrl]));
  return {
    ...(cloud as QuoteData),
    files: files.map((file) => (file?.dataUrl ? file : { ...file, dataUrl: held.get(file?.id) ?? '' })),
  };
}

let lastKeys: string[] = [];

/** Most rows of a list have the same fields in the same order: seeing that costs next to nothing. */
function haveSameKeys(a: object, b: object): boolean {
  const isLast = (row: object) => {
    let i = 0;
    for (const key in row) if (key !== lastKeys[i++]) return false;
    return i === lastKeys.length;
  };
  if (!isLast(b)) lastKeys = Object.keys(b);
  return isLast(a);
}

/** The cloud's version as this device holds it: with the fields and media that only the device has. */
function adopt<T extends Row>(local: T | undefined, cloud: T, heldImage?: string): T {
  const own = (local ?? {}) as Partial<CalendarEvent> & Record<string, unknown>;
  const theirs = cloud as Partial<CalendarEvent>;
  const kept: Record<string, unknown> = {};
  if (!haveSameKeys(own, cloud)) {
    for (const key in own) if (!(key in cloud) && !key.startsWith('_')) kept[key] = own[key];
  }
  const image = hasInlineImage(own.image_data) ? own.image_data : heldImage;
  if (!theirs.image_data && hasInlineImage(image)) kept['image_data'] = image;
  const quote = keepFileData(own.quote_data, theirs.quote_data);
  if (quote !== theirs.quote_data) kept['quote_data'] = quote;
  for (const _ in kept) return { ...cloud, ...kept };
  return cloud;
}

/** Versions that only differ in who has read a message. */
function withAllReaders<T extends Row>(table: SyncedTable, local: T, cloud: T, result: T): T {
  if (table !== 'cal_memos') return result;
  const title = _mergeMemoReadByCrdt(local as unknown as Memo, cloud as unknown as Memo);
  return title === null || title === (result as unknown as Memo).title ? result : { ...result, title };
}

/** A user's finance flag stays on this device, so a withdrawal made elsewhere arrives only as another role. */
function withoutLapsedRight<T extends Row>(local: T | undefined, merged: T): T {
  const [before, now] = [local, merged] as Partial<WorkspaceUser>[];
  return now!.can_view_finance && now!.role !== before?.role
    ? { ...merged, can_view_finance: undefined }
    : merged;
}

/**
 * Merges the cloud's version of a row with the device's. The later one wins, the cloud's on a tie. A pending
 * change is never dropped: if the cloud has a newer version, both are combined into a new pending one. A
 * stale version changes nothing, unless `isPresent` says that it was just read from the cloud.
 */
export function mergeRow<T extends Row>(
  table: SyncedTable,
  local: T | undefined,
  cloud: T,
  heldImage?: string,
  isPresent = false,
): T {
  const merged = mergeVersions(table, local, cloud, heldImage, isPresent);
  return table === 'cal_users' ? withoutLapsedRight(local, merged) : merged;
}

/** The firm's lists have one id on all devices: two may have begun them before they knew of each other. */
const isMadeTwice = (local: Row, cloud: Row) =>
  (local as Partial<Memo>).scope === 'firm_lists' &&
  !local._base &&
  momentOf(local.created_at) !== momentOf(cloud.created_at) &&
  !local._sent?.some(({ updated_at }) => momentOf(updated_at) === momentOf(cloud.updated_at));

function mergeVersions<T extends Row>(
  table: SyncedTable,
  local: T | undefined,
  cloud: T,
  heldImage: string | undefined,
  isPresent: boolean,
): T {
  if (!local) return adopt(undefined, cloud, heldImage);
  if (!isPending(local) && local.updated_at === cloud.updated_at) {
    return withAllReaders(table, local, cloud, adopt(local, cloud, heldImage));
  }
  const [own, theirs] = [momentOf(local.updated_at), momentOf(cloud.updated_at)];
  if (!isPending(local)) {
    const isOwnLater = own > theirs && theirs > 0;
    return withAllReaders(table, local, cloud, isOwnLater ? local : adopt(local, cloud, heldImage));
  }
  if (own === theirs && own === local._pendingSync) {
    const taken = adopt(local, cloud, heldImage);
    return sameContent(taken, cloud) ? taken : local;
  }
  if (!isPresent && theirs <= (local._base ? momentOf(local._base.updated_at) : own)) return local;
  const mine = isMadeTwice(local, cloud) ? { ...local, _sent: undefined } : local;
  // Older than every version that this change is based on, so it contains nothing new.
  const known = [...(mine._base ? [mine._base] : []), ...(mine._sent ?? [])];
  if (known.length && known.every((version) => momentOf(version.updated_at) > theirs)) return local;
  const theirVersion = adopt(local, cloud, heldImage);
  const combined = withAllReaders(
    table,
    local,
    cloud,
    combineVersions(table, mine, theirVersion, own > theirs),
  );
  const isOwnEarlier = local._sent?.some((version) => momentOf(version.updated_at) === theirs);
  if (!isOwnEarlier) changesCombined.emit({ table, own: local, theirs: theirVersion, merged: combined });
  if (sameContent(combined, theirVersion)) return theirVersion;
  const version = versionAfter(Math.max(own, theirs));
  return {
    ...combined,
    ...{ updated_at: momentText(version), _pendingSync: version, _base: copyOf(cloud) },
    _sent: local._sent?.map((sent) => ontoVersion(table, sent, local._base, theirVersion)),
  };
}

/**
 * What this device has sent, as if it had been made from the cloud's present version. What it had only left as it was would
 * else count as its own change, and hide that somebody has taken a later change back.
 */
const ontoVersion = (table: SyncedTable, sent: Row, base: Row | undefined, cloud: Row): Row => ({
  ...combineVersions(table, { ...sent, _base: base }, cloud, true),
  ...{ updated_at: sent.updated_at, _base: undefined },
});

export const sameContent = (a: Row, b: Row) =>
  Object.keys(b).every(
    (key) =>
      key.startsWith('_') || key === 'updated_at' || sameValue(a[key as keyof Row], b[key as keyof Row]),
  );

/**
 * Whether a row that the cloud lacks is kept: it is pending, or so new that the cloud's list may predate it.
 * A time far in the future doesn't count as new, or a row from a fast clock would outlive its deletion.
 */
function isKeptWithoutCloud(row: Row, at: number): boolean {
  if (isPending(row)) return true;
  const touched = Date.parse(row.updated_at || row.created_at || '');
  return !row.is_deleted && Math.abs(touched - at) < FRESH;
}

/** Merges the cloud's complete list with the device's. Local rows that are kept come first. */
export function mergeList<T extends Row>(
  table: SyncedTable,
  cloudRows: readonly T[],
  local: readonly T[],
): T[] {
  const here = new Map(local.map((row) => [row.id, row]));
  const held = table === 'cal_events' || table === 'cal_memos' ? getLocalImageMap() : {};
  let matched = 0;
  const settled = cloudRows.map((cloud) => {
    const own = here.get(cloud.id);
    if (own) matched++;
    if (own === cloud) return own;
    const image = (cloud as Partial<CalendarEvent>).image_data;
    if (image && held[cloud.id] && !hasInlineImage(image)) saveLocalImageCache(cloud.id, '');
    return mergeRow(table, own, cloud, held[cloud.id]);
  });
  if (matched === here.size) return settled;
  const there = new Set(cloudRows.map((row) => row.id));
  const at = Date.now();
  const kept = local.filter((row) => row.id && !there.has(row.id) && isKeptWithoutCloud(row, at));
  return kept.length ? [...kept.reverse(), ...settled] : settled;
}

/** The same for whoever has a list of events or post-its from the cloud. */
export const mergeCloudRowsWithLocalImages = command(
  'mergeCloudRowsWithLocalImages',
  <T extends CalendarEvent | Memo>(cloudRows: unknown, localRows: readonly T[] | null | undefined): T[] => {
    if (!Array.isArray(cloudRows)) return [...(localRows ?? [])];
    return mergeList('cal_events', cloudRows as T[], localRows ?? []);
  },
);
