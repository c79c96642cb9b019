/** Backups of the firm's data, and restoring them. */
export { type DailyBackupEntry, getBrowserDailyBackups, readBrowserBackup } from './browser';
export { type CloudBackupHead, listCloudBackups, readCloudBackup } from './cloud';
export { applyRestoredSnapshotData, compareBackup, lossesByBackup } from './restore';
export { revertAuditChange } from './revert';
export { backUpNow, runDailyBackup } from './save';
export { type BackupSnapshot, buildFullBackupSnapshotPayload } from './snapshot';
