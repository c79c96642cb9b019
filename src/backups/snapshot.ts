/** A copy of the firm's data, the same in a backup file, a browser entry and the cloud. */

import { getVendorMetaMap } from '../books/party/vendor-meta';
import type { SupplierConfig } from '../books/profile';
import { command } from '../core/command';
import { changeTimes } from '../core/device/changed-at';
import { readWorkRecords, type WorkRecords } from '../core/device/work-records';
import { state } from '../core/state';
import { NO_MARKS } from '../core/sync/merge/merge';
import { isHistory, withoutInlineMedia } from '../core/sync/merge/tables';
import { showToast } from '../core/toast';
import type { CalendarEvent, Row, StoreLists } from '../core/types';
import { finishBeforeLeaving } from '../core/user/work-under-way';
import { now, today } from '../core/values/dates';
import { jsonPieces } from '../core/values/json-pieces';
import { forEachInSlices } from '../core/values/slices';
import { readParts } from './parts';

/** By id: the fields that a restore gave to a row, of a new one only its time; null for a row that it took out. */
export type RowChanges = Partial<Record<keyof StoreLists, Record<string, Record<string, unknown> | null>>>;

export interface BackupPlace {
  label: string;
  dateKey: string;
  /** On the PC. */
  fileName?: string;
}

export interface Undoes {
  /** The restore. */
  title: string;
  /** Where this copy lies: once it has taken the restore back, it is a backup like any other. */
  place?: BackupPlace;
  rows: RowChanges;
  profile?: SupplierConfig;
  /** As it left them, where it changed them. */
  workRecords: WorkRecords;
  parts: Record<string, unknown>;
}

export interface BackupSnapshot extends StoreLists {
  version: 2;
  dateKey: string;
  savedAt: string;
  workspaceId: string;
  /** The clients' cards say the same. Earlier versions kept some of it here alone, and look for it here. */
  vendorMeta: Readonly<Record<string, unknown>>;
  /** Bills of quantities and what else lies on the device outside the rows. */
  workRecords?: WorkRecords;
  /** When those were last changed that have no time of their own. */
  changedAt?: Readonly<Record<string, string>>;
  /** What else the firm has beside its rows, by the names of `parts.ts`. */
  parts?: Record<string, unknown>;
  /** The photos and files of the firm's cloud, by their addresses in the rows. Only a file that was exported has them. */
  media?: Record<string, string>;
  /** In the safety copy of a restore: what that has changed. */
  undoes?: Undoes;
  /** Set when the events stand in it without their pictures and files. */
  lightweight?: true;
}

const MAILS = 120;
const HISTORY = 150;
const LONGEST_PICTURE = 4000;

export const workspaceOfLists = () => state.workspaceId || 'default';

/** What this copy takes back, if it was made before a restore. In another calendar it is a backup like any other. */
export const undoneBy = ({ undoes, workspaceId }: Partial<BackupSnapshot>) =>
  workspaceId === workspaceOfLists() ? undoes : undefined;

/** Undefined for a file that names no workspace, not even in its rows. */
export function workspaceOfBackup(snapshot: Partial<BackupSnapshot>): string | undefined {
  const rows = Object.values(snapshot).filter(Array.isArray).flat() as (Row | null)[];
  return snapshot.workspaceId || rows.find((row) => row?.workspace_id)?.workspace_id || undefined;
}

const stripHeavyMediaForLightBackup = command('stripHeavyMediaForLightBackup', <T>(event: T): T => {
  if (!event || typeof event !== 'object') return event;
  const light: Partial<CalendarEvent> = { ...event };
  if ((light.image_data?.length ?? 0) > LONGEST_PICTURE) light.image_data = '';
  const quote = light.quote_data;
  if (quote && typeof quote === 'object' && Array.isArray(quote.files)) {
    light.quote_data = { ...quote, files: [] };
  }
  return light as T;
});

export const withoutMedia = (snapshot: BackupSnapshot): BackupSnapshot => ({
  ...snapshot,
  events: snapshot.events.map((event) => stripHeavyMediaForLightBackup(event)),
  lightweight: true,
});

/** JSON that is made in slices, so that the page stays responsive. `map` is applied to each row. */
export async function jsonBlob(record: object, map?: (value: unknown) => unknown): Promise<Blob> {
  const blobs: Blob[] = [];
  await forEachInSlices(jsonPieces(record, { map }), (text) => blobs.push(new Blob([text])));
  return new Blob(blobs);
}

/** A change replaces a record, so the snapshot can share those that carry no sync marks. */
const copiesOf = <T extends Row>(rows: readonly T[]): T[] =>
  rows.map((row) =>
    row._pendingSync || row._isSeed || row._base || row._sent ? { ...row, ...NO_MARKS } : row,
  );

export const buildFullBackupSnapshotPayload = command(
  'buildFullBackupSnapshotPayload',
  ({ stripImages = false } = {}): BackupSnapshot => {
    const snapshot: BackupSnapshot = {
      version: 2,
      dateKey: today(),
      savedAt: now(),
      workspaceId: workspaceOfLists(),
      users: copiesOf(state.users),
      events: copiesOf(state.events),
      memos: copiesOf(state.memos),
      clients: copiesOf(state.clients),
      vendorMeta: getVendorMetaMap(),
      emailLogs: copiesOf(state.emailLogs.slice(0, MAILS)),
      // A restore doesn't read it, and each entry would bring the photos of its job twice more.
      auditLogs: copiesOf(state.auditLogs.filter(isHistory).slice(0, HISTORY)).map((entry) => ({
        ...entry,
        before_data: withoutInlineMedia(entry.before_data),
        after_data: withoutInlineMedia(entry.after_data),
      })),
    };
    return stripImages ? withoutMedia(snapshot) : snapshot;
  },
);

/** The whole copy, with the work that has to be read from the disk first. */
export const buildBackup = (): Promise<BackupSnapshot> => finishBeforeLeaving(readEverything());

async function readEverything(): Promise<BackupSnapshot> {
  const snapshot = buildFullBackupSnapshotPayload();
  try {
    const workRecords = await readWorkRecords(snapshot.workspaceId);
    const changedAt = changeTimes(snapshot.workspaceId);
    return { ...snapshot, changedAt, workRecords, parts: await readParts() };
  } catch (error) {
    showToast(`이번 백업에는 내역서와 만기 관리 대장이 빠졌습니다. ${(error as Error).message}`, 'warn');
    return snapshot;
  }
}
