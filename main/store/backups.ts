/** The backups folder: one file for each backup, the newest thirty of the daily ones and of the others. */
import fs from 'node:fs';
import path from 'node:path';
import { shell } from 'electron';
import type { BackupFile } from '../channels';
import type { Handlers } from '../handlers';
import { BACKUP_DIR } from './data-folder';
import { readJsonFile, writeLargeFileSafely } from './safe-file';

const KEPT = 30;

const backupFiles = () =>
  fs
    .readdirSync(BACKUP_DIR)
    .filter((name) => name.toLowerCase().endsWith('.json'))
    .map((fileName) => {
      const filePath = path.join(BACKUP_DIR, fileName);
      const { size, mtime } = fs.statSync(filePath);
      return { fileName, filePath, size, createdAt: mtime.toISOString() };
    })
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt));

/** Backups that clicks have made, such as those before a restore, must not push the daily ones out. */
const isDaily = (fileName: string) => fileName.includes('_일일자동백업_');

/** On a PC whose clock was set back, the backup just made looks like the oldest. */
function dropOldBackups(justMade: string): void {
  const isOfKind = ({ fileName }: BackupFile) => isDaily(fileName) === isDaily(path.basename(justMade));
  const others = backupFiles().filter((file) => file.filePath !== justMade && isOfKind(file));
  for (const { filePath } of others.slice(KEPT - 1)) {
    try {
      fs.unlinkSync(filePath);
    } catch (error) {
      console.error('Old backup notice:', error);
    }
  }
}

const staged = new Map<string | undefined, string[]>();
/** After this time the page that was sending the pieces is gone. */
const STAGED_LIFETIME = 10 * 60_000;

export const backupHandlers = {
  stageBackupText: ({ id, text }) => {
    if (!staged.has(id)) {
      staged.set(id, []);
      setTimeout(() => staged.delete(id), STAGED_LIFETIME).unref();
    }
    staged.get(id)!.push(text);
    return { ok: true };
  },

  saveBackupSnapshot: async ({ label, data, stagedAs }) => {
    const content = data ? JSON.stringify(data, null, 2) : staged.get(stagedAs);
    staged.delete(stagedAs);
    if (!content) return { ok: false, error: '백업할 데이터가 없습니다.' };
    const createdAt = new Date().toISOString();
    const safeLabel = (label || 'auto').replace(/[^A-Za-z0-9가-힣_-]/g, '_');
    const fileName = `backup_${createdAt.replace(/[:.]/g, '-')}_${safeLabel}.json`;
    const filePath = path.join(BACKUP_DIR, fileName);
    await writeLargeFileSafely(filePath, content);
    dropOldBackups(filePath);
    return { ok: true, fileName, filePath, createdAt };
  },

  listBackups: (): BackupFile[] => backupFiles(),

  readBackup: (name) => {
    const read = readJsonFile(path.join(BACKUP_DIR, path.basename(String(name))));
    if (read.state === 'read') return { ok: true, data: read.value };
    if (read.state === 'missing') return { ok: false, error: '백업 파일을 찾을 수 없습니다.' };
    if (read.state === 'damaged') return { ok: false, error: '백업 파일이 손상되어 읽을 수 없습니다.' };
    throw read.error;
  },

  openBackupFolder: async () => {
    const problem = await shell.openPath(BACKUP_DIR);
    return problem ? { ok: false, error: problem } : { ok: true };
  },
} satisfies Partial<Handlers>;
