/** What the rest of the page uses of the cloud. */

export { initSupabaseConnection } from './connect';
export { manualCloudSyncNow, setupMobileSyncLifecycle, updateOnlineBannerState } from './foreground';
export { isImageSourceUrl } from './merge/image-sources';
export { learnCloudVersions } from './merge/marks';
export { titleWithReader } from './merge/readers';
export { IMAGE_LEFT_OUT, TQ_CLIENTS_VALID_COLS, TQ_EVENTS_VALID_COLS, TQ_TABLE_MAP } from './merge/tables';
export { announcePresence, type OnlineDevice, onlineDevices } from './presence';
export { showReader } from './receipts';
export {
  type Admission,
  broadcastToWorkspace,
  buildClient,
  callCloud,
  cloud,
  connectedSession,
  isInvitedStaff,
  isStaffDevice,
  openWorkspace,
  reopenWorkspace,
  signIn,
} from './transfer/client';
export {
  askIsOwner,
  claimOwnership,
  isOwnerDevice,
  logInToCloud,
  type PinCheck,
} from './transfer/owner';
export { refreshFromCloud } from './transfer/pull';
export { messageOf } from './transfer/push';
export {
  batchUpsertToCloud,
  claimEmailLog,
  deleteRowsForGood,
  flushPendingCloudSync,
  recordAudit,
  syncMemoInBackground,
  upsertEventToCloud,
} from './transfer/write';
