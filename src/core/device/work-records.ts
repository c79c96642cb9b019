/**
 * Work that takes hours and is no row of the workspace, such as bills of quantities. The host keeps it in files,
 * a browser in IndexedDB. Both confirm a write when it is on the disk; localStorage, where earlier versions kept
 * it, is written there up to minutes later.
 */
import { command } from '../command';
import { emitter } from '../emitter';
import { hostBridge } from '../host';
import { instant, now } from '../values/dates';
import { noteChange } from './changed-at';
import { getTexts, putTexts } from './device-db';
import { isOutOfSpace, readLocal, removeLocal, workspaceKey, writeLocal } from './local-storage';
import { partyFieldOf } from './stored';

/** What a backup takes along. */
const NAMES = [
  'zodaz_boq_master_db_v1',
  'zodaz_boq_projects_v1',
  'zodaz_boq_active_project_v1',
  'tekvo_permit_as_tracker_v1',
] as const;
type RecordName = (typeof NAMES)[number];
export type WorkRecords = Partial<Record<RecordName, unknown>>;

/** Records were replaced by those of a backup. */
export const workRecordsRestored = emitter();

const keyOf = (workspaceId: string, name: string) => `work ${workspaceId} ${name}`;

function parse(text: string | null | undefined): unknown {
  try {
    return text ? JSON.parse(text) : undefined;
  } catch {
    // Its owner finds no record of its form in it and lays it aside.
    return text;
  }
}

async function readStored(workspaceId: string, name: string): Promise<unknown> {
  const reply = await hostBridge()?.loadWorkRecord?.({ workspaceId, name });
  if (reply && !reply.ok) throw new Error(reply.error);
  if (reply?.value !== undefined) return reply.value;
  const key = keyOf(workspaceId, name);
  return parse((await getTexts('stores', [key])).get(key));
}

async function writeStored(workspaceId: string, name: string, text: string): Promise<void> {
  const save = hostBridge()?.saveWorkRecord;
  if (save) {
    const reply = await save({ workspaceId, name, text });
    if (!reply.ok) throw new Error(reply.error);
    return;
  }
  await putTexts('stores', [[keyOf(workspaceId, name), text]]).catch((error) => {
    console.warn('[work records]', error);
    throw new Error(
      isOutOfSpace(error)
        ? '이 기기의 저장 공간이 부족합니다. 공간을 비운 뒤 다시 시도해 주세요.'
        : '이 브라우저가 저장을 허용하지 않습니다.',
    );
  });
}

let lastWrite: Promise<unknown> = Promise.resolve();
interface WaitingRecord {
  workspaceId: string;
  name: RecordName;
  value: unknown;
  done: Promise<void>;
}
const waiting = new Map<string, WaitingRecord>();

const write = ({ workspaceId, name, value }: WaitingRecord) =>
  writeStored(workspaceId, name, JSON.stringify(value));

/** What still waits for an earlier write: the host takes it in its turn, also from a page that is gone. */
globalThis.window?.addEventListener('pagehide', () => {
  for (const record of waiting.values()) void write(record).catch(() => {});
});

/**
 * Resolves when the record is on the disk, and rejects with a text for the user. Of several versions that wait
 * for an earlier write, only the last is written.
 */
export const saveWorkRecord = command(
  'saveWorkRecord',
  (workspaceId: string, name: RecordName, value: unknown): Promise<void> => {
    const key = keyOf(workspaceId, name);
    const planned = waiting.get(key);
    if (planned) {
      planned.value = value;
      return planned.done;
    }
    const next = { workspaceId, name, value, done: Promise.resolve() };
    next.done = lastWrite.then(async () => {
      waiting.delete(key);
      await write(next);
      noteChange(workspaceId, name);
      removeLocal(workspaceKey(name, workspaceId));
    });
    lastWrite = next.done.catch(() => {});
    waiting.set(key, next);
    return next.done;
  },
);

/** Undefined when there is none; rejects when it can't be read now, which is not the same. */
export const readWorkRecord = command(
  'readWorkRecord',
  async (workspaceId: string, name: RecordName): Promise<unknown> => {
    await lastWrite;
    return (await readStored(workspaceId, name)) ?? parse(readLocal(workspaceKey(name, workspaceId)));
  },
);

export async function readWorkRecords(workspaceId: string): Promise<WorkRecords> {
  const found: WorkRecords = {};
  for (const name of NAMES) {
    const value = await readWorkRecord(workspaceId, name);
    if (value !== undefined) found[name] = value;
  }
  return found;
}

interface Entry {
  id?: unknown;
  savedAt?: string;
}
const isListOfRecords = (value: unknown): value is Entry[] =>
  Array.isArray(value) && value.every((each) => typeof (each as Entry | null)?.id === 'string');

/** The backup's version of what both have. What was added to a list since then stays in it. */
function restored(copy: unknown, present: unknown): unknown {
  if (!isListOfRecords(copy) || !isListOfRecords(present)) return copy;
  const ids = new Set(copy.map(({ id }) => id));
  return [...present.filter(({ id }) => !ids.has(id)), ...copy];
}

/** Of what both have, the later version. */
function merged(copy: unknown, present: unknown, isCopyLater: boolean): unknown {
  if (!isListOfRecords(copy) || !isListOfRecords(present))
    return present === undefined || isCopyLater ? copy : present;
  const there = new Map(copy.map((entry) => [entry.id, entry]));
  const isLater = (entry: Entry, own: Entry) =>
    entry.savedAt && own.savedAt ? instant(entry.savedAt) > instant(own.savedAt) : isCopyLater;
  const kept = present.map((own) => {
    const entry = there.get(own.id);
    there.delete(own.id);
    return entry && isLater(entry, own) ? entry : own;
  });
  return [...kept, ...there.values()];
}

const PROJECTS = 'zodaz_boq_projects_v1';
const PRICES = 'zodaz_boq_master_db_v1';
const ACTIVE_PROJECT = 'zodaz_boq_active_project_v1';

type Bill = (Entry & { sections?: { items?: unknown[] }[]; prices?: unknown }) | undefined;
const hasItems = (bill: Bill) => Boolean(bill?.sections?.some(({ items }) => items?.length));

/**
 * The bill that is being written is nowhere else: it goes into the vault when another one is to be open, with the prices
 * that it follows.
 */
function withOpenBillInVault(records: WorkRecords): WorkRecords {
  const open = records[ACTIVE_PROJECT] as Bill;
  const vault = records[PROJECTS];
  const others = isListOfRecords(vault) ? vault.filter(({ id }) => id !== open!.id) : [];
  const bill = { ...open, prices: open!.prices ?? records[PRICES], savedAt: now() };
  return { ...records, [PROJECTS]: [bill, ...others] };
}

/** Those that name clients, with the names that these have now. */
export function withPartyNames(records: unknown, nameOf: (party: string) => string): unknown {
  const renamed = Object.entries(Object(records)).map(([name, rows]) => {
    const field = partyFieldOf(name);
    if (!field || !Array.isArray(rows)) return [name, rows];
    const isNamed = (row: unknown) => typeof Object(row)[field] === 'string';
    return [name, rows.map((row) => (isNamed(row) ? { ...row, [field]: nameOf(row[field]) } : row))];
  });
  return Object.fromEntries(renamed);
}

/** For a merge, `isLater` says whether a record of the backup was changed after the one here. */
export async function restoreWorkRecords(
  workspaceId: string,
  records: unknown,
  isLater?: (name: RecordName) => boolean,
): Promise<void> {
  let copies = Object(records) as WorkRecords;
  const present = await readWorkRecords(workspaceId);
  const [open, next] = [present, copies].map((each) => each[ACTIVE_PROJECT] as Bill);
  if (next && hasItems(open) && open!.id !== next.id) {
    if (!isLater) {
      present[PROJECTS] = withOpenBillInVault(present)[PROJECTS];
      copies = { [PROJECTS]: [], ...copies };
    } else {
      if (hasItems(next)) copies = withOpenBillInVault(copies);
      copies = { ...copies, [ACTIVE_PROJECT]: open };
    }
  }
  for (const name of NAMES) {
    const copy = copies[name];
    if (typeof copy !== 'object' || copy === null) continue;
    const value = isLater ? merged(copy, present[name], isLater(name)) : restored(copy, present[name]);
    const formerKey = workspaceKey(name, workspaceId);
    // An update renews the page and leaves the studio: an older one reads only what lies under its own key.
    const isTakenOver = readLocal(formerKey) === null || (await readStored(workspaceId, name)) !== undefined;
    if (isTakenOver || !writeLocal(formerKey, JSON.stringify(value)))
      await saveWorkRecord(workspaceId, name, value);
  }
  workRecordsRestored.emit();
}
