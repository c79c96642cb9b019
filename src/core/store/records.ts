/**
 * The workspace in IndexedDB: one record for each row, a head with the number of the last save, and for the
 * latest saves a log of the rows that they wrote, from which the other windows catch up.
 */
import { commitTexts, getTexts, getTextsByPrefix, putTexts } from '../device-db';
import { putMediaBack } from '../media';
import type { Row, StoreHead, SyncedTable } from '../types';
import { type Entry, type RowWrite, writeKey } from './changes';
import { perTable } from './merge';
import { keyOf, saveCountOf } from './text';

const LOGGED_SAVES = 200;
/** Of a save with more rows than this the other windows read everything again. */
const LOGGED_ROWS = 500;

const prefixOf = (workspaceId: string) => `rows ${workspaceId} `;
/** Sorts before every row's key. */
const headKey = (workspaceId: string) => `${prefixOf(workspaceId)}#head`;
const logKey = (workspaceId: string, saveCount: number) => `log ${workspaceId} ${saveCount % LOGGED_SAVES}`;

type RowRecord = [
  table: SyncedTable,
  rank: number,
  hash: string,
  size: number,
  mediaKeys: string[],
  row: Row,
];
type RowName = [table: SyncedTable, id: string];
interface LogRecord {
  saveCount: number;
  previous: number;
  rows?: RowName[];
}

export interface StoredRows {
  head: StoreHead;
  entries: Record<SyncedTable, Map<string, Entry>>;
  /** The rows that were read, of which those without an entry are deleted. None when all were read. */
  names?: RowName[];
}

function parseRecords(head: string, records: Iterable<string>): StoredRows {
  const entries = perTable(() => new Map<string, Entry>());
  for (const record of records) {
    const [table, rank, hash, size, mediaKeys, row] = JSON.parse(record) as RowRecord;
    entries[table].set(row.id, { row, rank, hash, size, mediaKeys });
  }
  return { head: JSON.parse(head), entries };
}

/** Pictures and files are still apart: see `loadMedia`. */
export async function readRecords(workspaceId: string): Promise<StoredRows | undefined> {
  const [head, ...records] = await getTextsByPrefix('stores', prefixOf(workspaceId));
  return head ? parseRecords(head, records) : undefined;
}

const readText = async (key: string) => (await getTexts('stores', [key])).get(key);

/** What was saved after the save `since`; nothing when IndexedDB doesn't hold the workspace. */
export async function readRecordsSince(workspaceId: string, since: number): Promise<StoredRows | undefined> {
  const head = await readText(headKey(workspaceId));
  if (!head) return undefined;
  const names: RowName[] = [];
  for (let saveCount = saveCountOf(head); saveCount !== since; ) {
    const log: LogRecord | null = JSON.parse((await readText(logKey(workspaceId, saveCount))) ?? 'null');
    if (saveCount < since || log?.saveCount !== saveCount || !log.rows) return readRecords(workspaceId);
    names.push(...log.rows);
    saveCount = log.previous;
  }
  const keys = names.map((name) => prefixOf(workspaceId) + writeKey(...name));
  return { ...parseRecords(head, (await getTexts('stores', keys)).values()), names };
}

/** Puts pictures and files back into the rows. `damaged` are the entries for which IndexedDB lacked some. */
export async function loadMedia({ entries }: StoredRows, spare?: () => Promise<ReadonlyMap<string, string>>) {
  const withMedia = Object.values(entries).flatMap((table) =>
    [...table.values()].filter(({ mediaKeys }) => mediaKeys.length),
  );
  if (!withMedia.length) return { damaged: [], isComplete: true };
  const media = await getTexts('media', new Set(withMedia.flatMap(({ mediaKeys }) => mediaKeys)));
  const lacksMedia = ({ mediaKeys }: Entry) => mediaKeys.some((key) => !media.has(key));
  const damaged = withMedia.filter(lacksMedia);
  if (damaged.length && spare) for (const [key, text] of await spare()) media.set(key, text);
  for (const entry of withMedia) entry.row = putMediaBack(entry.row, media);
  return { damaged, isComplete: !damaged.some(lacksMedia) };
}

/**
 * Writes the rows in one transaction, unless another window has saved since the save `previous`: then it
 * writes no row and returns false.
 */
export async function writeRecords(
  head: StoreHead,
  previous: number,
  writes: readonly RowWrite[],
  storedMedia: Set<string>,
): Promise<boolean> {
  const { workspaceId, saveCount = 0 } = head;
  const media = writes
    .flatMap(({ content }) => [...(content?.media ?? [])])
    .filter(([key]) => !storedMedia.has(key));
  if (media.length) await putTexts('media', media);
  for (const [key] of media) storedMedia.add(key);

  const names = writes.length > LOGGED_ROWS ? undefined : writes.map(({ table, id }): RowName => [table, id]);
  const texts = new Map<string, string | undefined>([
    [headKey(workspaceId), JSON.stringify(head)],
    [
      logKey(workspaceId, saveCount),
      JSON.stringify({ saveCount, previous, rows: names } satisfies LogRecord),
    ],
  ]);
  // Earlier versions kept the whole workspace as one text.
  if (!previous)
    for (const key of [keyOf(workspaceId), `${keyOf(workspaceId)} version`]) texts.set(key, undefined);
  for (const { table, id, content } of writes) {
    const fields =
      content && JSON.stringify([table, content.rank, content.hash, content.size, content.mediaKeys]);
    texts.set(
      prefixOf(workspaceId) + writeKey(table, id),
      fields && `${fields.slice(0, -1)},${content.jsonWithoutMedia}]`,
    );
  }
  return commitTexts(headKey(workspaceId), (found) => saveCountOf(found) === previous, texts);
}
