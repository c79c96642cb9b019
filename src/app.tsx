/**
 * The only file that knows every feature: what each puts on the screen, the order in which they add steps
 * around each other's commands, and the order in which they start.
 */
import './theme.css';
import './base.css';
import './shell/shell.css';
import './core/sync/banner.css';
import './update/update.css';
import './calendar/calendar.css';
import './calendar/phone/phone.css';
import './workspaces/workspaces.css';
import './backups/backups.css';

import { keepDailyBackups } from './backups';
import { listenToOtherWindows, loadStoreLocally } from './core/store';
import { initSupabaseConnection, learnCloudVersions, setupMobileSyncLifecycle } from './core/sync';
import { applyInvitationLink, applyInvitedRole, checkFirstCodeBeforeConnecting } from './workspaces';
import './images/event-images';
import './images/file-badge';
import './shell/user-header';
import { BackupsScreen } from './backups/screen';
import { renderBackupsAndAudit } from './backups/tables';
import { keepPictureForNextStart } from './calendar/first-picture';
import { drawFirstPicture, endFirstPicture } from './calendar/grid';
import { listenForNewEvent } from './calendar/new-event';
import { PhoneDay } from './calendar/phone/day-sheet';
import { PhoneHeader } from './calendar/phone/header';
import { revealSelectedDay } from './calendar/redraw';
import { renderAll } from './calendar/render-all';
import { CalendarScreen, followTheDay, followWindowSize } from './calendar/screen';
import { keepWeatherFresh } from './calendar/weather';
import { drawFrame } from './shell/frame';
import { keepBadgeAway } from './shell/hosting-badge';
import { restoreLayout } from './shell/layout';
import {
  chooseWorkspace,
  readHostConfig,
  replaceOldDefaultNames,
  reportReady,
  restoreViewSettings,
  startUp,
} from './shell/start-up';
import { MobileThemeSheet } from './shell/theme-sheet';
import { restoreLook } from './shell/themes';
import { restoreWindowState } from './shell/window-controls';
import { UpdateOverlay } from './update/overlay';
import { startUpdateService, updateButton } from './update/update';
import { keepCheckingPasscode, PasscodeLock, restorePasscodeLock } from './workspaces/passcode-lock';
import { WorkspaceModal } from './workspaces/workspace-modal';

/** Of two steps around one command, the later one here runs outermost. No module wraps on being imported. */
const WRAPPERS = [checkFirstCodeBeforeConnecting];
for (const wrap of WRAPPERS) wrap();

// Before anything is drawn, so that the window doesn't change its colours before the user's eyes.
restoreLook();
drawFrame({
  tabs: [
    { key: 'calendar', label: '📅 달력', Screen: CalendarScreen },
    {
      key: 'audit',
      label: '🛡️ 백업 · 변경이력',
      Screen: BackupsScreen,
      draw: renderBackupsAndAudit,
      adminOnly: true,
    },
  ],
  titleBarButtons: [updateButton],
  PhoneHeader,
  layers: [PhoneDay, MobileThemeSheet, WorkspaceModal, UpdateOverlay, PasscodeLock],
});

/** The firm's month stands before the cloud is asked: a slow network delays nothing but the sync. */
void startUp([
  keepBadgeAway,
  readHostConfig,
  restoreLook,
  restoreLayout,
  followWindowSize,
  restoreWindowState,
  restoreViewSettings,
  applyInvitedRole,
  restorePasscodeLock,
  chooseWorkspace,
  drawFirstPicture,
  loadStoreLocally,
  learnCloudVersions,
  renderAll,
  revealSelectedDay,
  endFirstPicture,
  keepPictureForNextStart,
  followTheDay,
  listenForNewEvent,
  listenToOtherWindows,
  reportReady,
  applyInvitationLink,
  initSupabaseConnection,
  keepCheckingPasscode,
  setupMobileSyncLifecycle,
  replaceOldDefaultNames,
  startUpdateService,
  keepWeatherFresh,
  keepDailyBackups,
]);
