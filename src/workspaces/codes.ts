/** Workspace codes: how a typed one is read, and how a new one is drawn. */
import { announceAllRows } from '../core/data/derived';
import { changeTimes, keepChangeTimes } from '../core/device/changed-at';
import { readFirmLists, restoreFirmLists } from '../core/device/firm-lists';
import { claimPlainKeys, readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import { OF_FIRM_SESSION } from '../core/device/stored';
import { readWorkRecords, restoreWorkRecords } from '../core/device/work-records';
import { hostBridge, saveHostConfig } from '../core/host';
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

/** No two of them sound alike in Korean or look alike. */
const SIGNS = 'cdhkmprwxy23456789';

/** A firm without a password opens to whoever has its code: these are 50 random bits, which nobody else draws or guesses. */
export function drawCode(prefix: 'nv-' | 'my-'): string {
  const drawn = Array.from(
    crypto.getRandomValues(new Uint32Array(12)),
    (number) => SIGNS[number % SIGNS.length],
  );
  return prefix + drawn.join('').replace(/(.{4})(?!$)/g, '$1-');
}

/** Whether a code may be found by trying, as those of earlier versions. */
export const isShortCode = (code: string) => code.length < 12;

/** Whoever leaves a firm, or founds one after some days of use, needs the code to get back. */
export const FORMER_CODE = 'zodaz_former_workspace_id';

export const isSameCode = (first: string | null, second: string) =>
  first?.toLowerCase() === second.toLowerCase();

/** The typed code as the firm has it. Phones begin with a capital; a firm's own code may have some from earlier. */
export async function codeAsFounded(typed: string): Promise<string> {
  const code = cleanCode(typed);
  const small = code.toLowerCase();
  const isKnown = [small, state.workspaceId, readLocal(FORMER_CODE)].includes(code);
  return isKnown || (buildClient() && (await workspaceExists(code))) ? code : small;
}

/** Earlier versions drew a new device's code before they could ask the cloud whether another firm has it. */
const UNCHECKED = 'zodaz_unchecked_workspace_id';

export const hasUncheckedCode = () => readLocal(UNCHECKED) === state.workspaceId;

/** From here on the device's code is known to be its own. */
export const trustCode = () => removeLocal(UNCHECKED);

async function moveTo(code: string): Promise<void> {
  const rows = Object.fromEntries(LISTS.map((name) => [name, state[name]]));
  const formerId = state.workspaceId;
  const workRecords = await readWorkRecords(formerId);
  const lists = readFirmLists(formerId);
  const { smtpHost, smtpPort, smtpUser, smtpPass, smtpFromName, smtpOfStaff } = state.config;
  const session = OF_FIRM_SESSION.map((key) => [key, readLocal(key)] as const);
  await enterWorkspace({ id: code, name: state.workspaceName, passcode: '' });
  for (const [key, value] of session) if (value) writeLocal(key, value);
  await saveHostConfig({ smtpHost, smtpPort, smtpUser, smtpPass, smtpFromName, smtpOfStaff });
  keepChangeTimes(code, changeTimes(formerId));
  claimPlainKeys(code, formerId);
  await hostBridge()?.moveQuoteLearnDb?.({ from: formerId, to: code });
  Object.assign(state, rows);
  announceAllRows();
  followUsers();
  await saveStoreLocally(true);
  await restoreWorkRecords(code, workRecords);
  restoreFirmLists(code, lists, () => false);
}

/** Another firm may have the code that a new device drew: its data then moves to a free one. */
async function settleFirstCode(): Promise<void> {
  const code = readLocal(UNCHECKED);
  if (!code || !buildClient()) return;
  // The browser writes localStorage to disk late: after a power cut the note may be one of a code long since
  // left, or of the workspace that this device has founded itself.
  if (code !== state.workspaceId) return trustCode();
  const isTaken = (await workspaceExists(code)) && !(await isMember({ id: code }));
  const free = isTaken ? drawCode('nv-') : code;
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
