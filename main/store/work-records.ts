/** Work that is no row of the store, such as bills of quantities: a file for each record of a workspace. */
import path from 'node:path';
import type { Handlers } from '../handlers';
import { HOST_ID } from '../host';
import { DATA_DIR } from './data-folder';
import { readJsonFile, setDamagedFileAside, writeLargeFileSafely } from './safe-file';

/** PCs that run the program from one shared folder keep their own. */
const FOLDER = path.join(DATA_DIR, `work_records_${HOST_ID}`);

/** Two workspaces never share a folder, not even where the disk takes capital letters for small ones. */
export const workspaceFolder = (workspaceId: string) =>
  workspaceId.replace(/[^a-z0-9가-힣-]/g, (sign) => `_${sign.charCodeAt(0).toString(16).padStart(4, '0')}`) ||
  'default';

function fileOf(workspaceId: string, name: string): string {
  if (!/^\w+$/.test(name)) throw new Error('올바른 기록 이름이 아닙니다.');
  return path.join(FOLDER, workspaceFolder(workspaceId), `${name}.json`);
}

let lastWrite: Promise<void> = Promise.resolve();
export const finishWorkRecords = (): Promise<void> => lastWrite.catch(() => {});

export const workRecordHandlers = {
  async loadWorkRecord({ workspaceId, name }) {
    const file = fileOf(workspaceId, name);
    await finishWorkRecords();
    const read = readJsonFile(file, () => true);
    if (read.state === 'unreadable') throw read.error;
    if (read.state === 'damaged') setDamagedFileAside(file);
    return { ok: true, value: read.state === 'read' ? read.value : undefined };
  },

  async saveWorkRecord({ workspaceId, name, text }) {
    const file = fileOf(workspaceId, name);
    lastWrite = finishWorkRecords().then(() => writeLargeFileSafely(file, text));
    await lastWrite;
    return { ok: true };
  },
} satisfies Partial<Handlers>;
