/** What the rest of the page uses of the cloud. */
export {
  type Admission,
  broadcastToWorkspace,
  buildClient,
  callCloud,
  cloud,
  connectedSession,
  isStaffDevice,
  openWorkspace,
  signIn,
} from './client';
export { initSupabaseConnection } from './connect';
export { manualCloudSyncNow, setupMobileSyncLifecycle, updateOnlineBannerState } from './foreground';
export { isImageSourceUrl } from './image-sources';
export { learnCloudVersions } from './marks';
export {
  askIsOwner,
  claimOwnership,
  endCloudLogin,
  isOwnerDevice,
  logInToCloud,
  type PinCheck,
} from './owner';
export { announcePresence, type OnlineDevice, onlineDevices } from './presence';
export { refreshFromCloud } from './pull';
export { messageOf } from './push';
export { titleWithReader } from './readers';
export { showReader } from './receipts';
export { IMAGE_LEFT_OUT, TQ_CLIENTS_VALID_COLS, TQ_EVENTS_VALID_COLS, TQ_TABLE_MAP } from './tables';
export {
  batchUpsertToCloud,
  claimEmailLog,
  deleteRowsForGood,
  flushPendingCloudSync,
  recordAudit,
  syncMemoInBackground,
  upsertEventToCloud,
} from './write';
