import { writeLocal } from '../core/device/local-storage';
import { emitter } from '../core/emitter';
import { saveHostConfig } from '../core/host';
import { state } from '../core/state';
import { loadStoreLocally, saveStoreLocally } from '../core/store';
import { followUsers } from '../people/device-user';

export interface Workspace {
  id: string;
  name: string;
  passcode: string;
}

export const presentWorkspace = (): Workspace => ({
  id: state.workspaceId,
  name: state.workspaceName,
  passcode: state.workspacePasscode,
});

function show({ id, name, passcode }: Workspace): void {
  state.workspaceId = id;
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
 * can't be saved, nothing changes and it throws.
 */
export async function enterWorkspace(workspace: Workspace): Promise<void> {
  const before = presentWorkspace();
  await saveStoreLocally(true);
  show(workspace);
  try {
    await loadStoreLocally();
  } catch (error) {
    show(before);
    throw error;
  }
  followUsers();
  writeLocal('zodaz_workspace_id', workspace.id);
  writeLocal('zodaz_workspace_name', workspace.name);
  keepPasscode(workspace.passcode);
  await saveHostConfig({ workspaceId: workspace.id, workspaceName: workspace.name });
}
