/** What the buttons of the backups do. */

import { command } from '../core/command';
import { hostBridge } from '../core/host';
import { cloud, messageOf } from '../core/sync';
import { showToast } from '../core/toast';
import { today } from '../core/values/dates';
import { confirmAction, offerDownload } from '../ui';
import {
  applyRestoredSnapshotData,
  type BackupSnapshot,
  getBrowserDailyBackups,
  readBrowserBackup,
  readCloudBackup,
} from './api';
import { buildBackup } from './snapshot';

const download = (day: string, snapshot: BackupSnapshot) =>
  offerDownload(`zodaz_calendar_backup_${day}.json`, JSON.stringify(snapshot, null, 2), 'application/json');

export const exportJson = async () => download(today(), await buildBackup());

async function findBrowserBackup(dateKey: string) {
  const entry = getBrowserDailyBackups().find((each) => each.dateKey === dateKey);
  const data = entry && (await readBrowserBackup(entry));
  return data && { entry, data };
}

export const downloadBrowserDailyBackup = command(
  'downloadBrowserDailyBackup',
  async (dateKey: string): Promise<void> => {
    const found = await findBrowserBackup(dateKey);
    if (!found) {
      showToast('다운로드할 날짜 백업을 찾을 수 없습니다.', 'warn');
      return;
    }
    download(dateKey, found.data);
    showToast(`📥 [${found.entry.label || dateKey}] 백업 JSON 파일을 다운로드했습니다.`, 'info');
  },
);

export const restoreFromBrowserBackup = command(
  'restoreFromBrowserBackup',
  async (dateKey: string): Promise<void> => {
    const found = await findBrowserBackup(dateKey);
    if (!found) {
      showToast('해당 날짜의 백업 데이터를 찾을 수 없습니다.', 'error');
      return;
    }
    const { label, eventsCount, clientsCount } = found.entry;
    const question = [
      `📅 [${label || dateKey}] 시점으로 복원하시겠습니까?`,
      '(현재 상태는 자동으로 사전 백업된 후 복원됩니다.)',
      `• 일정/전표: ${eventsCount}건 · 거래처: ${clientsCount}곳`,
    ];
    if (!(await confirmAction({ text: question.join('\n'), confirmLabel: '복원' }))) return;
    await applyRestoredSnapshotData(found.data, `날짜별 백업 복원 (${label || dateKey})`);
  },
);

export const restoreFromBackupFile = command(
  'restoreFromBackupFile',
  async (fileName: string): Promise<void> => {
    const read = await hostBridge()?.readBackup?.(fileName);
    if (!read) return;
    if (!read.ok || !read.data) {
      showToast('백업 파일을 읽을 수 없습니다.', 'error');
      return;
    }
    await applyRestoredSnapshotData(read.data, `로컬 백업 복원 (${fileName})`);
  },
);

export const restoreFromCloudBackup = command('restoreFromCloudBackup', async (id: string): Promise<void> => {
  if (!cloud.scoped) {
    showToast('클라우드 연결이 필요합니다.', 'warn');
    return;
  }
  try {
    const row = await readCloudBackup(id);
    if (!row?.snapshot_data) {
      showToast('클라우드 백업 데이터를 불러오지 못했습니다.', 'error');
      return;
    }
    await applyRestoredSnapshotData(row.snapshot_data, `클라우드 백업 복원 (${row.backup_label})`);
  } catch (error) {
    showToast(`복원 오류: ${messageOf(error)}`, 'error');
  }
});

async function readJson(file: File): Promise<unknown> {
  try {
    return JSON.parse(await file.text());
  } catch {
    return undefined;
  }
}

/** What is no backup is refused by the restore itself. */
export async function importJson(file: File): Promise<void> {
  await applyRestoredSnapshotData(await readJson(file), `외부 백업파일 불러오기 (${file.name})`);
}

export async function openBackupFolder(): Promise<void> {
  await hostBridge()?.openBackupFolder?.();
}
