/**
 * The backups folder: one file for each backup, and of each workspace the newest thirty of the daily ones and of the
 * others. A workspace finds none of another one's that was here: whoever founds one at the firm's PC is its administrator,
 * not the firm's.
 */
import fs from 'node:fs';
import path from 'node:path';
import { shell } from 'electron';
import type { BackupFile } from '../channels';
import { loadConfig } from '../config';
import type { Handlers } from '../handlers';
import { BACKUP_DIR } from './data-folder';
import { otherPcs } from './other-pcs';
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

/** The program writes the workspace before the lists, so that a large file needn't be read. */
const HEAD_LENGTH = 4096;
const WORKSPACE_IN_HEAD = /^\uFEFF?\s*\{[^{[]*?"workspaceId"\s*:\s*("(?:[^"\\]|\\.)*")/;

function readHead(filePath: string): string {
  const file = fs.openSync(filePath, 'r');
  try {
    const head = Buffer.alloc(HEAD_LENGTH);
    return head.toString('utf8', 0, fs.readSync(file, head));
  } finally {
    fs.closeSync(file);
  }
}

/** A file of another form names it further on, or only in its rows. */
function workspaceInside(snapshot: unknown): unknown {
  const { workspaceId, ...lists } = Object(snapshot);
  const row = Object.values(lists)
    .flat()
    .find((value) => Object(value).workspace_id);
  return workspaceId || Object(row).workspace_id;
}

function readWorkspace(filePath: string): unknown {
  const named = WORKSPACE_IN_HEAD.exec(readHead(filePath))?.[1];
  if (named) return JSON.parse(named);
  const read = readJsonFile(filePath);
  return read.state === 'read' ? workspaceInside(read.value) : undefined;
}

const known = new Map<string, unknown>();

/** Undefined for a file that names none. */
function workspaceOf({ filePath, size, createdAt }: BackupFile): unknown {
  const version = `${filePath} ${size} ${createdAt}`;
  if (!known.has(version)) known.set(version, readWorkspace(filePath));
  return known.get(version);
}

/**
 * Also those that came with the folder of another PC. The page asks for a PIN before it opens one of theirs, or a file that names
 * no workspace.
 */
function ownBackups(): BackupFile[] {
  const { workspaceId, broughtAlong } = loadConfig();
  const known = [undefined, workspaceId, ...otherPcs().map((pc) => pc.workspaceId)];
  return backupFiles().filter((file) => known.includes(workspaceOf(file)) || file.fileName === broughtAlong);
}

/** Backups that clicks have made, such as those before a restore, must not push the daily ones out. */
const isDaily = (fileName: string) => fileName.includes('_일일자동백업_');

/** On a PC whose clock was set back, the backup just made looks like the oldest. */
function dropOldBackups(justMade: string): void {
  const files = backupFiles();
  const workspace = workspaceOf(files.find(({ filePath }) => filePath === justMade)!);
  const isOfKind = (file: BackupFile) =>
    isDaily(file.fileName) === isDaily(path.basename(justMade)) && workspaceOf(file) === workspace;
  const others = files.filter((file) => file.filePath !== justMade && isOfKind(file));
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

  saveBackupSnapshot: async ({ label, data, stagedAs, replaces }) => {
    const content = data ? JSON.stringify(data, null, 2) : staged.get(stagedAs);
    staged.delete(stagedAs);
    if (!content) return { ok: false, error: '백업할 데이터가 없습니다.' };
    const createdAt = new Date().toISOString();
    const safeLabel = (label || 'auto').replace(/[^A-Za-z0-9가-힣_-]/g, '_');
    const former = replaces && ownBackups().find((file) => file.fileName === replaces)?.fileName;
    const fileName = former || `backup_${createdAt.replace(/[:.]/g, '-')}_${safeLabel}.json`;
    const filePath = path.join(BACKUP_DIR, fileName);
    await writeLargeFileSafely(filePath, content);
    dropOldBackups(filePath);
    return { ok: true, fileName, filePath, createdAt };
  },

  listBackups: ownBackups,

  readBackup: (name) => {
    const file = ownBackups().find(({ fileName }) => fileName === name);
    const read = file && readJsonFile(file.filePath);
    if (read?.state === 'read') return { ok: true, data: read.value };
    if (!read || read.state === 'missing') return { ok: false, error: '백업 파일을 찾을 수 없습니다.' };
    if (read.state === 'damaged') return { ok: false, error: '백업 파일이 손상되어 읽을 수 없습니다.' };
    throw read.error;
  },

  openBackupFolder: async () => {
    const problem = await shell.openPath(BACKUP_DIR);
    return problem ? { ok: false, error: problem } : { ok: true };
  },
} satisfies Partial<Handlers>;
