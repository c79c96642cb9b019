/**
 * PCs whose files lie in the same data folder. Several run the program from one shared folder, or the folder was copied to a new
 * PC. Those of the firm that is open here have nothing that it lacks.
 */
import fs from 'node:fs';
import path from 'node:path';
import { isRecord } from '../../src/core/values/json';
import type { FormerPc } from '../channels';
import { loadConfig } from '../config';
import { HOST_ID } from '../host';
import { DATA_DIR } from './data-folder';
import { readJsonFile } from './safe-file';

const STORE = /^zodaz_store_(.+)\.json$/;

export function readSettingsOf(pc: string): Record<string, unknown> {
  const read = readJsonFile(path.join(DATA_DIR, `zodaz_config_${pc}.json`), isRecord);
  return read.state === 'read' ? (read.value as Record<string, unknown>) : {};
}

/** The last used first. */
export function otherPcs(): (FormerPc & { workspaceId: unknown })[] {
  const { workspaceId: own } = loadConfig();
  return fs
    .readdirSync(DATA_DIR)
    .flatMap((file) => {
      const name = STORE.exec(file)?.[1];
      if (!name || name === HOST_ID) return [];
      const { workspaceId } = readSettingsOf(name);
      if (workspaceId && workspaceId === own) return [];
      return { name, workspaceId, usedAt: fs.statSync(path.join(DATA_DIR, file)).mtime.toISOString() };
    })
    .sort((a, b) => b.usedAt.localeCompare(a.usedAt));
}
