import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import { isForgottenInNewFirm, OF_FIRM_SESSION } from '../core/device/stored';
import { emitter } from '../core/emitter';
import { saveHostConfig } from '../core/host';
import { state } from '../core/state';
import { openStore, saveStoreLocally } from '../core/store';
import { endWindowUnlock } from '../core/user/rights';
import { CURRENT, followUsers, forgetUser } from '../people/device-user';

export interface Workspace {
  id: string;
  /** Empty for the one that it has on this device. */
  name: string;
  passcode: string;
}

export const presentWorkspace = (): Workspace => ({
  id: state.workspaceId,
  name: state.workspaceName,
  passcode: state.workspacePasscode,
});

/**
 * The finance lock, its PIN and the user stay with their firm: whoever makes a calendar of his own must not come back
 * as somebody else, or with a PIN that he has set there. A firm that this device hasn't left yet is as locked as the
 * last.
 */
function changeFinanceLock(from: string, to: string): void {
  if (from === to) return;
  endWindowUnlock();
  for (const key of OF_FIRM_SESSION) {
    writeLocal(`${key}_${from}`, readLocal(key) ?? '');
    const kept = readLocal(`${key}_${to}`);
    if (kept) writeLocal(key, kept);
    else if (kept === '' || isForgottenInNewFirm(key)) removeLocal(key);
  }
}

/** Who worked here when this device left that workspace; null when it never was there. */
export const userLeftIn = (workspaceId: string) => readLocal(`${CURRENT}_${workspaceId}`) || null;

function take({ id, name, passcode }: Workspace): void {
  changeFinanceLock(state.workspaceId, id);
  state.workspaceName = name;
  state.workspacePasscode = passcode;
}

export const passcodeChanged = emitter();

export function keepPasscode(passcode: string): void {
  state.workspacePasscode = passcode;
  writeLocal('zodaz_workspace_passcode', passcode);
  passcodeChanged.emit();
}

/**
 * Makes a workspace the one that this device works in, with what the device has of it. When the old one
 * can't be saved, nothing changes and it throws. Whoever left it last is at work there again, unless it is `asStranger`.
 */
export async function enterWorkspace(workspace: Workspace, asStranger = false): Promise<void> {
  await saveStoreLocally(true);
  await openStore(workspace.id, () => take(workspace));
  if (asStranger) forgetUser();
  followUsers();
  writeLocal('zodaz_workspace_id', workspace.id);
  writeLocal('zodaz_workspace_name', state.workspaceName);
  keepPasscode(workspace.passcode);
  await saveHostConfig({ workspaceId: workspace.id, workspaceName: state.workspaceName });
}
