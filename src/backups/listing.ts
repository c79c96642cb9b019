/** The backups of all three places as one list. It is read when something has changed, never by a redraw. */
import type { BackupFile, FormerPc } from '../../main/channels';
import { channelOpened, workspaceChanged } from '../core/app-events';
import { command } from '../core/command';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import { observable } from '../ui';
import {
  downloadBrowserDailyBackup,
  restoreFromBackupFile,
  restoreFromBrowserBackup,
  restoreFromCloudBackup,
} from './actions';
import { type DailyBackupEntry, getBrowserDailyBackups } from './browser';
import { type CloudBackupHead, listCloudBackups } from './cloud';
import { askToGoOnWith } from './former-pc';
import { backupsChanged } from './save';

/**
 * One row of the list, wherever the backup lies. The prefix of the id keeps equal names from
 * different places apart.
 */
export interface ListedBackup {
  id: string;
  savedAt: string;
  name: string;
  note?: string;
  place: string;
  actions: { label: string; run: () => Promise<void> }[];
}

/**
 * An entry with `undoes` was made just before a restore, so it names that restore in place of the
 * counts and offers to take it back. The actions pass on only the day's key.
 */
const inBrowser = (entry: DailyBackupEntry): ListedBackup => ({
  id: `browser:${entry.dateKey}`,
  savedAt: entry.savedAt,
  name: `📅 ${entry.label || entry.dateKey}`,
  note: entry.undoes
    ? `'${entry.undoes}' 직전`
    : `(일정 ${entry.eventsCount ?? 0}건 · 거래처 ${entry.clientsCount ?? 0}곳)`,
  place: `📱 날짜별 브라우저 보관 (${entry.sizeKB ?? 1}KB)`,
  actions: [
    { label: entry.undoes ? '↩️ 복원 취소' : '⏪ 복원', run: () => restoreFromBrowserBackup(entry.dateKey) },
    { label: '📥 저장', run: () => downloadBrowserDailyBackup(entry.dateKey) },
  ],
});

const inCloud = (row: CloudBackupHead): ListedBackup => ({
  id: `cloud:${row.id}`,
  savedAt: row.created_at,
  name: `☁️ ${row.backup_label}`,
  note: `(일정 ${row.events_count ?? 0}건)`,
  place: '☁️ 클라우드 서버 (PC 고장 시에도 복원 가능)',
  actions: [{ label: '⏪ 클라우드에서 복원', run: () => restoreFromCloudBackup(row.id) }],
});

/**
 * Rounded to whole KB: 1,536 bytes show as 2KB, 400 bytes as 0KB.
 */
const onThisPc = ({ fileName, createdAt, size }: BackupFile): ListedBackup => ({
  id: `file:${fileName}`,
  savedAt: createdAt,
  name: `💻 ${fileName}`,
  place: `내 PC 로컬 백업폴더 (${Math.round((size ?? 0) / 1024)}KB)`,
  actions: [{ label: '⏪ 이 시점으로 복원', run: () => restoreFromBackupFile(fileName) }],
});

const ofOtherPc = (pc: FormerPc): ListedBackup => ({
  id: `pc:${pc.name}`,
  savedAt: pc.usedAt,
  name: `📦 ${pc.name}에서 쓰던 자료 전체`,
  place: '다른 PC에서 복사해 온 폴더',
  actions: [{ label: '이어서 쓰기', run: () => askToGoOnWith(pc) }],
});

/** Null until the first reading has ended. */
export const listedBackups = observable<ListedBackup[] | null>(null);

/**
 * The number of the latest reading. An older one that ends late must not overwrite a newer list:
 * if reading 1 still waits for the cloud when reading 2 starts, it finds 2 here and gives up.
 */
let lastReading = 0;

const renderBackupsAndAudit = command('renderBackupsAndAudit', async (): Promise<void> => {
  // Counted before the role is checked, so that a change to a user without the right also stops a
  // reading under way.
  const reading = ++lastReading;
  if (state.currentUser?.role !== 'admin') return listedBackups.set(null);
  // Without a host, files and PCs are empty lists; the cloud's function gives an empty list by
  // itself.
  const [files = [], pcs = [], heads] = await Promise.all([
    hostBridge()?.listBackups?.(),
    hostBridge()?.findFormerPcs?.(),
    listCloudBackups(),
  ]);
  if (reading !== lastReading) return;
  state.backups = files;
  // Grouped by place and not sorted by time across them. The browser's entries are read only now,
  // after the waiting, so they are current.
  listedBackups.set([
    ...pcs.map(ofOtherPc),
    ...getBrowserDailyBackups().map(inBrowser),
    ...heads.map(inCloud),
    ...files.map(onThisPc),
  ]);
});

/** Keeps the list fresh until the returned function is called. */
export function watchBackups(): () => void {
  void renderBackupsAndAudit();
  const stops = [backupsChanged, workspaceChanged, channelOpened].map((news) =>
    news.on(renderBackupsAndAudit),
  );
  return () => {
    for (const stop of stops) stop();
    // Without this, a reading still under way would fill the list again after it was cleared.
    lastReading++;
    listedBackups.set(null);
  };
}
