/*
 * Adds the administrators' tab for backups and ties backups to the rest of the app. `wrap`
 * registers the firm lists as a part of the backups and hangs the daily backup on the scheduler's
 * tick. The steps under `start` don't wait for each other: whatever they ask or fetch goes on in
 * the background.
 */
import './backups.css';
import { schedulerTicked } from '../core/app-events';
import { shareFirmLists } from '../core/data/shared-lists';
import {
  keepFirmListsOnHost,
  putFirmLists,
  readFirmLists,
  restoreFirmLists,
} from '../core/device/firm-lists';
import type { Feature } from '../shell/feature';
import { bringAlong, offerFormerPc } from './former-pc';
import { offerBackupsWhenEmpty } from './offer';
import { backsUp } from './parts';
import { runDailyBackup } from './save';
import { BackupsScreen } from './screen';
import { workspaceOfLists } from './snapshot';

export const backups: Feature = {
  name: 'backups',
  tabs: [{ key: 'audit', label: '🛡️ 백업 · 변경이력', Screen: BackupsScreen, adminOnly: true }],
  wrap() {
    backsUp('firm-lists', {
      // The workspace is looked up at each call, not once at registration.
      read: () => readFirmLists(workspaceOfLists()),
      restore: (copy, { isLater }) => restoreFirmLists(workspaceOfLists(), copy, (name) => !isLater(name)),
      put: putFirmLists,
    });
    schedulerTicked.on(runDailyBackup);
    shareFirmLists();
  },
  start: [
    () => void keepFirmListsOnHost(),
    bringAlong,
    () => void offerFormerPc(),
    () => void offerBackupsWhenEmpty(),
  ],
};
