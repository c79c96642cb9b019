/** Connects the page to the cloud for the workspace that is open here. */
import { callSupplied, command } from '../command';
import { readLocal, writeLocal } from '../local-storage';
import { state } from '../state';
import { currentStay } from '../store';
import { type Admission, buildClient, cloud, openWorkspace } from './client';
import { learnCloudVersions } from './marks';
import { scheduleCalStorageBackgroundMigration } from './offload-pass';
import { loadWorkspace, type Meeting } from './pull';
import { messageOf } from './push';
import type { Stay } from './read';
import { openChannel } from './realtime';
import { createWorkspaceScopedClient } from './scoped';
import { showConnection } from './status';

let learned: Stay | undefined;
let connecting: { stay: Stay; done: Promise<boolean> } | undefined;

const metKey = (workspaceId: string) => `zodaz_cloud_init_${workspaceId}`;
const bornKey = (workspaceId: string) => `zodaz_cloud_born_${workspaceId}`;

/** A workspace that was created at another moment than the one known here lies in another cloud. */
function meetingWith(stay: Stay, admission: Admission): Meeting {
  const born = readLocal(bornKey(stay.id));
  return {
    isFirst: !readLocal(metKey(stay.id)),
    isElsewhere: Boolean(born) && born !== admission.created_at,
  };
}

function takeName(name: string | undefined) {
  state.workspaceName = name || state.workspaceName || '내 달력';
  writeLocal('zodaz_workspace_name', state.workspaceName);
  callSupplied('updateWorkspaceHeaderUI');
}

async function connect(stay: Stay): Promise<boolean> {
  const admission = await openWorkspace(stay.id, {
    passcode: state.workspacePasscode,
    name: state.workspaceName,
    mayCreate: true,
  });
  if (stay !== currentStay()) return false;
  if (admission.status !== 'opened' && admission.status !== 'created') {
    throw new Error(`the workspace is closed to this device: ${admission.status}`);
  }
  cloud.admitted = stay;
  takeName(admission.name);
  await openChannel(stay);
  const isInStep = await loadWorkspace(stay, meetingWith(stay, admission));
  if (!isInStep || stay !== currentStay()) return false;
  writeLocal(metKey(stay.id), '1');
  writeLocal(bornKey(stay.id), admission.created_at ?? '');
  callSupplied('renderAll');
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
  if (stay !== learned) learnCloudVersions();
  learned = stay;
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
