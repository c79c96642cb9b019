/**
 * The workspace in IndexedDB: one record for each row, a head with the number of the last save, and for the
 * latest saves a log of the rows that they wrote, from which the other windows catch up.
 *
 * Reading 20,000 records takes several times as long as reading one large one. So a large workspace also has a
 * checkpoint, a copy of all records in one blob, which the log brings up to date. It is only a cache.
 */
import { commitTexts, getBlobAndText, getTexts, getTextsByPrefix, putTexts } from '../device/device-db';
import { putMediaBack } from '../device/media';
import type { Row, StoreHead, SyncedTable } from '../types';
import { forEachInSlices, whenIdle } from '../values/slices';
import { type Entry, type RowWrite, writeKey } from './changes';
import { perTable } from './merge';
import { keyOf, saveCountOf } from './text';

const LOGGED_SAVES = 2000;
/** A new checkpoint is due when a start would read this many records one by one. */
const CHECKPOINT_EVERY = 1000;

const prefixOf = (workspaceId: string) => `rows ${workspaceId} `;
/** Sorts before every row's key. */
const headKey = (workspaceId: string) => `${prefixOf(workspaceId)}#head`;
const checkpointKey = (workspaceId: string) => `checkpoint ${workspaceId}`;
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
  rows: RowName[];
}

export interface StoredRows {
  head: StoreHead;
  entries: Record<SyncedTable, Map<string, Entry>>;
  /** The rows that were read, of which those without an entry are deleted. None when all were read. */
  names?: RowName[];
}

/**
 * A record, or its line in the checkpoint. Decoding each line just before it is parsed takes half as long as
 * decoding the whole checkpoint into one string.
 */
type RecordText = string | Uint8Array<ArrayBuffer>;

const utf8 = new TextDecoder();
const textOf = (record: RecordText) => (typeof record === 'string' ? record : utf8.decode(record));

type Lines = Uint8Array<ArrayBuffer>[];

function splitLines(bytes: Uint8Array<ArrayBuffer>): Lines {
  const lines: Lines = [];
  for (let start = 0; ; ) {
    const newline = bytes.indexOf(0x0a, start);
    lines.push(bytes.subarray(start, newline < 0 ? undefined : newline));
    if (newline < 0) return lines;
    start = newline + 1;
  }
}

/** Each chunk holds only until the next one is asked for. At the end there is none. */
function readChunks(blob: Blob): () => Promise<Uint8Array | undefined> {
  const stream = blob.stream();
  try {
    const reader = stream.getReader({ mode: 'byob' });
    let memory = new ArrayBuffer(CHUNK);
    return async () => {
      const { value } = await reader.read(new Uint8Array(memory));
      if (!value?.length) return undefined;
      memory = value.buffer;
      return value;
    };
  } catch {
    // Not every browser can read a blob into memory that the page has already. New memory takes it several times as long.
    const reader = stream.getReader();
    return async () => (await reader.read()).value;
  }
}

const CHUNK = 250_000;
/** The page can draw between two batches of this many bytes. */
const BATCH = 1_000_000;

/**
 * The lines of a checkpoint as they arrive, each batch in the memory of the one before. Read as a whole, its 40 MB would
 * all be memory that is new to the page.
 */
async function* readLines(checkpoint: Blob): AsyncGenerator<Lines> {
  const read = readChunks(checkpoint);
  let batch = new Uint8Array(BATCH);
  let size = 0;
  for (let chunk = await read(); chunk; chunk = await read()) {
    if (size + chunk.length > batch.length) {
      const lines = splitLines(batch.subarray(0, size));
      const unfinished = lines.pop()!;
      if (lines.length) yield lines;
      const needed = unfinished.length + chunk.length;
      const next = needed > batch.length ? new Uint8Array(2 * needed) : batch;
      next.set(unfinished);
      batch = next;
      size = unfinished.length;
    }
    batch.set(chunk, size);
    size += chunk.length;
  }
  yield splitLines(batch.subarray(0, size));
}

/** All records of a workspace as they are stored: of two of one row the later counts. */
interface StoredTexts {
  head: string;
  batches: Iterable<Iterable<RecordText>> | AsyncIterable<Iterable<RecordText>>;
  gone?: readonly RowName[];
  /** How many records were read one by one. */
  cost: number;
  byKey: () => Promise<ReadonlyMap<string, RecordText>>;
}

/** In slices: the page draws and takes input while years of rows are read. */
async function parseRecords({
  head,
  batches,
  gone = [],
}: Pick<StoredTexts, 'head' | 'batches' | 'gone'>): Promise<StoredRows> {
  const entries = perTable(() => new Map<string, Entry>());
  for await (const records of batches)
    await forEachInSlices(records, (record) => {
      const [table, rank, hash, size, mediaKeys, row] = JSON.parse(textOf(record)) as RowRecord;
      entries[table].set(row.id, { row, rank, hash, size, mediaKeys });
    });
  for (const [table, id] of gone) entries[table].delete(id);
  return { head: JSON.parse(head), entries };
}

const readText = async (key: string) => (await getTexts('stores', [key])).get(key);

/** The records written after the save `since`; nothing when the log doesn't reach back, or they are too many. */
async function readChanges(workspaceId: string, since: number, head: string) {
  const latest = saveCountOf(head);
  if (latest < since || latest - since > LOGGED_SAVES) return undefined;
  if (latest === since)
    return { names: new Map<string, RowName>(), records: new Map<string, string>(), cost: 0 };
  const logKeys = Array.from({ length: latest - since }, (_, i) => logKey(workspaceId, latest - i));
  const logs = await getTexts('stores', logKeys);
  const names = new Map<string, RowName>();
  for (let saveCount = latest; saveCount !== since; ) {
    const log: LogRecord | null = JSON.parse(logs.get(logKey(workspaceId, saveCount)) ?? 'null');
    if (log?.saveCount !== saveCount) return undefined;
    for (const name of log.rows) names.set(prefixOf(workspaceId) + writeKey(...name), name);
    saveCount = log.previous;
  }
  if (names.size > 2 * CHECKPOINT_EVERY) return undefined;
  return { names, records: await getTexts('stores', names.keys()), cost: Math.max(logs.size, names.size) };
}

/** For each workspace, how many records a start would read one by one. */
const readCosts = new Map<string, number>();

async function readFromCheckpoint(workspaceId: string): Promise<StoredTexts | undefined> {
  const [checkpoint, head] = await getBlobAndText('stores', checkpointKey(workspaceId), headKey(workspaceId));
  if (!head || !checkpoint) return undefined;
  const lines = readLines(checkpoint);
  const first: Lines = (await lines.next()).value;
  const changes = await readChanges(workspaceId, saveCountOf(textOf(first.shift()!)), head);
  if (!changes) return undefined;
  const { names, records: changed, cost } = changes;
  /** After its head, a checkpoint has a line with the key and a line with the record for each row. */
  async function* records() {
    let count = 0;
    const isRecord = () => count++ % 2 === 1;
    yield first.filter(isRecord);
    for await (const batch of lines) yield batch.filter(isRecord);
    yield changed.values();
  }
  return {
    head,
    cost,
    batches: records(),
    gone: [...names].flatMap(([key, name]) => (changed.has(key) ? [] : [name])),
    async byKey() {
      const [, ...stored] = splitLines(new Uint8Array(await checkpoint.arrayBuffer()));
      const texts = new Map<string, RecordText>();
      for (let i = 0; i < stored.length; i += 2) texts.set(JSON.parse(textOf(stored[i]!)), stored[i + 1]!);
      for (const key of names.keys()) texts.delete(key);
      for (const [key, record] of changed) texts.set(key, record);
      return texts;
    },
  };
}

async function readOneByOne(workspaceId: string): Promise<StoredTexts | undefined> {
  const records = await getTextsByPrefix('stores', prefixOf(workspaceId));
  const head = records.get(headKey(workspaceId));
  records.delete(headKey(workspaceId));
  return head
    ? { head, batches: [records.values()], cost: records.size, byKey: async () => records }
    : undefined;
}

const warnOfCheckpoint = (error: unknown) => console.warn('[store] checkpoint not read:', error);

const readAllTexts = async (workspaceId: string) =>
  (await readFromCheckpoint(workspaceId).catch(warnOfCheckpoint)) ?? readOneByOne(workspaceId);

async function readAll(workspaceId: string) {
  let texts = await readAllTexts(workspaceId);
  let rows = texts && (await parseRecords(texts).catch(warnOfCheckpoint));
  if (texts && !rows) {
    texts = await readOneByOne(workspaceId);
    rows = texts && (await parseRecords(texts));
  }
  return { texts, rows: rows || undefined };
}

/** `ahead.ts` is a script of its own, with its own copy of this module. */
const page = globalThis as {
  rowsAhead?: Promise<{ workspaceId: string; read: ReturnType<typeof readAll> } | undefined>;
};

/** Reads the rows before the page can use them. An error reaches whoever does. */
export function readAhead(lastWorkspace: Promise<string | null>): void {
  page.rowsAhead = lastWorkspace.then(
    (workspaceId) => {
      if (!workspaceId) return undefined;
      const read = readAll(workspaceId);
      read.catch(() => {});
      return { workspaceId, read };
    },
    () => undefined,
  );
}

/** Writes a checkpoint in the background when one is due. `texts` are all records, if they are at hand. */
function keepCheckpoint(workspaceId: string, cost: number, texts?: StoredTexts) {
  readCosts.set(workspaceId, cost < CHECKPOINT_EVERY ? cost : 0);
  if (cost < CHECKPOINT_EVERY) return;
  const write = async () => {
    const stored = texts ?? (await readAllTexts(workspaceId));
    const records = await stored?.byKey();
    if (!records || records.size < CHECKPOINT_EVERY) return;
    const lines = [...records].map(([key, record]) => [`\n${JSON.stringify(key)}\n`, record]);
    const batches = Array.from({ length: Math.ceil(lines.length / 100) }, (_, i) =>
      lines.slice(i * 100, i * 100 + 100),
    );
    const blobs: Blob[] = [];
    await forEachInSlices(batches, (batch) => blobs.push(new Blob(batch.flat())));
    await putTexts('stores', [[checkpointKey(workspaceId), new Blob([stored!.head, ...blobs])]]);
  };
  whenIdle(() => void write().catch((error) => console.warn('[store] checkpoint not written:', error)));
}

/** Pictures and files are still apart: see `loadMedia`. */
export async function readRecords(workspaceId: string): Promise<StoredRows | undefined> {
  const rowsAhead = await page.rowsAhead;
  page.rowsAhead = undefined;
  const isAhead = rowsAhead?.workspaceId === workspaceId;
  const { texts, rows } = await (isAhead ? rowsAhead.read : readAll(workspaceId));
  keepCheckpoint(workspaceId, texts?.cost ?? 0, texts);
  return rows;
}

/** What was saved after the save `since`; nothing when IndexedDB doesn't hold the workspace. */
export async function readRecordsSince(workspaceId: string, since: number): Promise<StoredRows | undefined> {
  const head = await readText(headKey(workspaceId));
  if (!head) return undefined;
  const changes = await readChanges(workspaceId, since, head);
  if (!changes) return readRecords(workspaceId);
  const rows = await parseRecords({ head, batches: [changes.records.values()] });
  return { ...rows, names: [...changes.names.values()] };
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

  const names = writes.map(({ table, id }): RowName => [table, id]);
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
  if (!(await commitTexts(headKey(workspaceId), (found) => saveCountOf(found) === previous, texts)))
    return false;
  keepCheckpoint(workspaceId, (readCosts.get(workspaceId) ?? 0) + Math.max(1, writes.length));
  return true;
}
