/** Connects the page to the cloud for the workspace that is open here. */
import { workspaceChanged } from '../app-events';
import { command } from '../command';
import { renderAll } from '../data/redraw';
import { writeLocal } from '../device/local-storage';
import { state } from '../state';
import { currentSession } from '../store';
import { learnCloudVersions, shortenHistory } from './merge/marks';
import { openChannel } from './realtime';
import { createWorkspaceScopedClient } from './scoped';
import { buildClient, cloud, reopenWorkspace } from './transfer/client';
import { scheduleCalStorageBackgroundMigration } from './transfer/offload-pass';
import { rememberStanding } from './transfer/owner';
import { loadWorkspace } from './transfer/pull';
import { messageOf } from './transfer/push';
import type { WorkspaceSession } from './transfer/read';
import { showConnection } from './transfer/status';

/**
 * The attempt under way, kept with its session so that a call for another workspace doesn't get
 * this one's result.
 */
let connecting: { session: WorkspaceSession; done: Promise<boolean> } | undefined;

/**
 * An empty name keeps the present one.
 */
export function applyWorkspaceName(name: string | undefined) {
  state.workspaceName = name || state.workspaceName || '내 달력';
  writeLocal('zodaz_workspace_name', state.workspaceName);
  workspaceChanged.emit();
}

/**
 * The open workspace can change during each wait, so the session is compared again before results
 * are applied to the page.
 */
async function connect(session: WorkspaceSession): Promise<boolean> {
  const admission = await reopenWorkspace(session.id, {
    passcode: state.workspacePasscode,
    name: state.workspaceName,
    mayCreate: true,
  });
  if (session !== currentSession()) return false;
  if (admission.status !== 'opened' && admission.status !== 'created') {
    // Caught in initSupabaseConnection, which shows the failure and returns false.
    throw new Error(`the workspace is closed to this device: ${admission.status}`);
  }
  cloud.admitted = session;
  // At once in place of the former firm's, which would hear what the next lines announce.
  const opening = openChannel(session);
  rememberStanding(session.id, admission);
  applyWorkspaceName(admission.name);
  // Reading starts only once this has settled; a rejection skips the read and counts as a failed
  // connection.
  await opening;
  const isInSync = await loadWorkspace(session);
  if (!isInSync || session !== currentSession()) return false;
  renderAll();
  scheduleCalStorageBackgroundMigration();
  return true;
}

/** True when this device is in sync with the cloud. Calls during a connection attempt share its result. */
export const initSupabaseConnection = command('initSupabaseConnection', async (): Promise<boolean> => {
  const session = currentSession();
  const client = buildClient();
  if (!client || !session) {
    cloud.scoped = null;
    showConnection('none');
    if (session) shortenHistory();
    return false;
  }
  learnCloudVersions();
  // Passes a function instead of the id, so the id can be looked up at the time of use.
  cloud.scoped = createWorkspaceScopedClient(client, () => state.workspaceId);
  // Nothing is awaited between this check and the assignment to connecting, so two calls can't
  // both start an attempt for one session.
  if (connecting?.session === session) return connecting.done;
  // Turns a failure into false, so callers sharing the promise never see a rejection. A failure
  // for a workspace no longer open leaves the shown status alone.
  const done = connect(session).catch((error) => {
    console.warn('Cloud sync fallback to local:', messageOf(error));
    if (session === currentSession()) showConnection('failed');
    return false;
  });
  connecting = { session, done };
  await done;
  // An attempt for another workspace may have taken the place during the wait; it must not be
  // cleared here.
  if (connecting?.done === done) connecting = undefined;
  return done;
});
