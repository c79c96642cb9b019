/** Copies in the cloud, for devices on which this was switched on. */
import { command } from '../core/command';
import { isCloudImageSyncEnabled } from '../core/device/local-images';
import { getCurrentUser } from '../core/state';
import { cloud, connectedSession, messageOf } from '../core/sync';
import { withoutBrokenCharacters } from '../core/sync/merge/tables';
import { insertJson } from '../core/sync/transfer/client';
import { now } from '../core/values/dates';
import { uuid } from '../core/values/ids';
import { type BackupSnapshot, buildFullBackupSnapshotPayload, jsonBlob } from './snapshot';

const KEPT_PARTS = [
  ...(['users', 'events', 'memos', 'clients'] as const),
  ...(['vendorMeta', 'workRecords', 'changedAt', 'parts'] as const),
];

export interface CloudBackupRow {
  id: string;
  workspace_id: string;
  backup_label: string;
  created_by: string;
  events_count: number;
  users_count: number;
  snapshot_data: Pick<BackupSnapshot, (typeof KEPT_PARTS)[number]>;
  created_at: string;
}
export type CloudBackupHead = Omit<CloudBackupRow, 'snapshot_data' | 'users_count' | 'workspace_id'>;

const KEPT = 15;
/** Older rows than these wait for the next backup. */
const LAST_LOOKED_AT = 100;

const table = () => cloud.scoped?.from('cal_backups');

/**
 * Only an administrator's device can: for the others the database deletes nothing. On a device whose clock was set back,
 * the backup just made looks like the oldest.
 */
async function dropOldRows(justMade: string): Promise<void> {
  const newestFirst = table()?.select('id').order('created_at', { ascending: false });
  const { data, error } = (await newestFirst?.range(KEPT, LAST_LOOKED_AT)) ?? {};
  if (error) throw error;
  const ids = ((data as { id: string }[] | undefined) ?? [])
    .map(({ id }) => id)
    .filter((id) => id !== justMade);
  if (ids.length) await table()?.delete().in('id', ids);
}

/** Gives the row written; nothing when there is no cloud, when it is switched off or when it refuses. */
export const saveCloudBackupSnapshot = command(
  'saveCloudBackupSnapshot',
  async (
    label: string,
    snapshot: BackupSnapshot = buildFullBackupSnapshotPayload(),
  ): Promise<CloudBackupRow | undefined> => {
    if (!isCloudImageSyncEnabled() || connectedSession()?.id !== snapshot.workspaceId) return undefined;
    const { events, users } = snapshot;
    const row = {
      id: uuid(),
      workspace_id: snapshot.workspaceId,
      backup_label: label,
      created_by: getCurrentUser()?.name || '시스템',
      events_count: events.length,
      users_count: users.length,
      snapshot_data: {
        ...Object.fromEntries(KEPT_PARTS.map((part) => [part, snapshot[part]])),
        users: users.map(({ can_view_finance: _, ...user }) => user),
      } as CloudBackupRow['snapshot_data'],
      created_at: now(),
    };
    try {
      const { snapshot_data, ...head } = row;
      const data = await jsonBlob(snapshot_data, withoutBrokenCharacters);
      await insertJson(
        'tq_backups',
        new Blob([JSON.stringify(head).slice(0, -1), ',"snapshot_data":', data, '}']),
      );
    } catch (error) {
      console.warn('Cloud backup warning:', messageOf(error));
      return undefined;
    }
    await dropOldRows(row.id).catch((error) => console.warn('Old cloud backups remain:', messageOf(error)));
    return row;
  },
);

/** The newest first; none when the cloud can't be reached. */
export async function listCloudBackups(): Promise<CloudBackupHead[]> {
  const heads = table()?.select('id, backup_label, created_by, events_count, created_at');
  if (!heads || !connectedSession()) return [];
  try {
    const { data } = await heads.order('created_at', { ascending: false }).limit(KEPT);
    return (data ?? []) as unknown as CloudBackupHead[];
  } catch {
    return [];
  }
}

export async function readCloudBackup(id: string): Promise<CloudBackupRow | undefined> {
  const { data } = (await table()?.select('*').eq('id', id).single()) ?? {};
  return (data as CloudBackupRow | null) ?? undefined;
}
