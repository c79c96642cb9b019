/** Connects the page to the cloud for the workspace that is open here. */
import { workspaceChanged } from '../app-events';
import { command } from '../command';
import { writeLocal } from '../local-storage';
import { renderAll } from '../redraw';
import { state } from '../state';
import { currentStay } from '../store';
import { showToast } from '../toast';
import { buildClient, cloud, isStaffDevice, openWorkspace } from './client';
import { learnCloudVersions } from './marks';
import { scheduleCalStorageBackgroundMigration } from './offload-pass';
import { rememberOwnership } from './owner';
import { loadWorkspace } from './pull';
import { messageOf } from './push';
import type { Stay } from './read';
import { openChannel } from './realtime';
import { createWorkspaceScopedClient } from './scoped';
import { showConnection } from './status';

let connecting: { stay: Stay; done: Promise<boolean> } | undefined;

/** A staff device gets its lock screen; an owner device has only this to go by. */
const SHUT_OUT =
  '🔒 회사 전용코드 비밀번호를 다시 확인해야 합니다. 위쪽의 회사 이름을 눌러 비밀번호를 입력하고 연결해 주세요.';

function takeName(name: string | undefined) {
  state.workspaceName = name || state.workspaceName || '내 달력';
  writeLocal('zodaz_workspace_name', state.workspaceName);
  workspaceChanged.emit();
}

async function connect(stay: Stay): Promise<boolean> {
  const admission = await openWorkspace(stay.id, {
    passcode: state.workspacePasscode,
    name: state.workspaceName,
    mayCreate: true,
  });
  if (stay !== currentStay()) return false;
  if (admission.status === 'wrong_passcode' && !isStaffDevice()) showToast(SHUT_OUT, 'warn');
  if (admission.status !== 'opened' && admission.status !== 'created') {
    throw new Error(`the workspace is closed to this device: ${admission.status}`);
  }
  cloud.admitted = stay;
  rememberOwnership(stay.id, admission.role === 'owner');
  takeName(admission.name);
  await openChannel(stay);
  const isInStep = await loadWorkspace(stay);
  if (!isInStep || stay !== currentStay()) return false;
  renderAll();
  scheduleCalStorageBackgroundMigration();
  return true;
}

/** True when this device is in step with the cloud. Asked again while it connects, it gives the same answer. */
export const initSupabaseConnection = command('initSupabaseConnection', async (): Promise<boolean> => {
  const stay = currentStay();
  const client = buildClient();
  if (!client || !stay) {
    cloud.scoped = null;
    showConnection('none');
    return false;
  }
  learnCloudVersions();
  cloud.scoped = createWorkspaceScopedClient(client, () => currentStay()?.id ?? state.workspaceId);
  if (connecting?.stay === stay) return connecting.done;
  const done = connect(stay).catch((error) => {
    console.warn('Cloud sync fallback to local:', messageOf(error));
    if (stay === currentStay()) showConnection('failed');
    return false;
  });
  connecting = { stay, done };
  await done;
  if (connecting?.done === done) connecting = undefined;
  return done;
});
