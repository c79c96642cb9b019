/** Workspace codes: how a typed one is read, and how a new one is drawn that no other firm has. */
import { announceAllRows } from '../core/data/derived';
import { readFirmLists, restoreFirmLists } from '../core/device/firm-lists';
import { claimPlainKeys, readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import { readWorkRecords, restoreWorkRecords } from '../core/device/work-records';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import { saveStoreLocally } from '../core/store';
import { LISTS } from '../core/store/merge';
import { buildClient, initSupabaseConnection, messageOf } from '../core/sync';
import { isMember } from '../core/sync/transfer/read';
import { showConnection } from '../core/sync/transfer/status';
import { followUsers } from '../people/device-user';
import { workspaceExists } from './cloud';
import { enterWorkspace } from './enter';

export const cleanCode = (text: string) => text.trim().replace(/\s+/g, '-');

function drawCode(prefix: string, digits: number): string {
  const least = 10 ** (digits - 1);
  return `${prefix}${least + Math.floor(Math.random() * 9 * least)}`;
}

const MOST_DRAWS = 20;

/** Throws when the cloud can't be asked: an unknown code may be a firm's. */
export async function drawFreeCode(prefix: 'nv-' | 'my-', digits = 4): Promise<string> {
  for (let i = 0; i < MOST_DRAWS; i++) {
    const code = drawCode(prefix, digits);
    if (!buildClient() || !(await workspaceExists(code))) return code;
  }
  throw new Error('no free workspace code');
}

const UNCHECKED = 'zodaz_unchecked_workspace_id';

/** The code that a new device begins with, before it has asked the cloud. */
export function drawFirstCode(): string {
  const code = drawCode('nv-', 6);
  writeLocal(UNCHECKED, code);
  return code;
}

export const hasUncheckedCode = () => readLocal(UNCHECKED) === state.workspaceId;

/** From here on the device's code is known to be its own. */
export const trustCode = () => removeLocal(UNCHECKED);

async function moveTo(code: string): Promise<void> {
  const rows = Object.fromEntries(LISTS.map((name) => [name, state[name]]));
  const formerId = state.workspaceId;
  const workRecords = await readWorkRecords(formerId);
  const lists = readFirmLists(formerId);
  await enterWorkspace({ id: code, name: state.workspaceName, passcode: '' });
  claimPlainKeys(code, formerId);
  await hostBridge()?.moveQuoteLearnDb?.({ from: formerId, to: code });
  Object.assign(state, rows);
  announceAllRows();
  followUsers();
  await saveStoreLocally(true);
  await restoreWorkRecords(code, workRecords);
  restoreFirmLists(code, lists, false);
}

/** Another firm may have the code that a new device drew: its data then moves to a free one. */
async function settleFirstCode(): Promise<void> {
  const code = readLocal(UNCHECKED);
  if (!code || !buildClient()) return;
  // The browser writes localStorage to disk late: after a power cut the note may be one of a code long since
  // left, or of the workspace that this device has founded itself.
  if (code !== state.workspaceId) return trustCode();
  const isTaken = (await workspaceExists(code)) && !(await isMember({ id: code }));
  const free = isTaken ? await drawFreeCode('nv-', 6) : code;
  // Meanwhile the user may have joined a firm.
  if (readLocal(UNCHECKED) !== code) return;
  if (free !== code) await moveTo(free);
  trustCode();
}

export const checkFirstCodeBeforeConnecting = () =>
  initSupabaseConnection.wrap('first-code', async (connect) => {
    try {
      await settleFirstCode();
    } catch (error) {
      console.warn('Workspace code not checked:', messageOf(error));
      showConnection('failed');
      return false;
    }
    return connect();
  });
