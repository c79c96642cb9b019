/*
 * Connects the handling of users, PINs and desks with the rest of the application. It exports one
 * feature that gives the shell its tab, windows, chips and start-up steps, and subscribes to the
 * core's events. A change to the users' rows goes to `followUsers` first, which brings the current
 * user up to date and may emit `userRemoved` or `pinWanted`. Those signals are answered here by
 * putting work away and asking for a login. `userChanged` in turn saves the login, reports who
 * works here and brings back stored work.
 */
import './people.css';
import {
  channelOpened,
  cloudReloaded,
  deskLeft,
  deskTaken,
  rowsChanged,
  userChanged,
} from '../core/app-events';
import { command } from '../core/command';
import { loginWanted } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { financePrompt } from '../core/user/rights';
import type { Feature } from '../shell/feature';
import { frameChanged } from '../shell/frame/use-frame';
import { holdInputUntil } from '../shell/start-up';
import { isModalOpen } from '../ui';
import { FinanceChip, PhoneFinanceButton, UserChip } from './chips';
import {
  bringDeskBack,
  bringStoredDeskBack,
  forgetDesksOfRemoved,
  guardBillStudio,
  outliveHiding,
  putDeskAway,
  returnToMoney,
} from './desk';
import { followUsers, isLoggedOut, keepLogin, pinWanted, restoreLogin, userRemoved } from './device-user';
import { FINANCE_MODAL, FinancePinModal, lockAfterNewPin, promptFinanceUnlock } from './finance-lock';
import { reportAfterReload, reportWhoWorksHere, waitForMembers } from './login';
import { askForLogin, LOGIN_MODAL, LoginModal, logOutAndAsk, openLoginModal } from './login-modal';
import { followOtherWindows } from './other-windows';
import { putSettingsAwayWithUser } from './own-settings';
import { moveRowsOfRenamedMembers } from './renames';
import { hasScreenLock, lockPersonalCalendarNow, screenLockChanged } from './screen-lock/lock';
import { showLockOverlay } from './screen-lock/overlay';
import { QuickSetUpModal, ScreenLockCard, screenLockButton } from './screen-lock/set-up';
import { desksAreWritable } from './stored-desks';
import { UserModal } from './user-modal';
import { usersTab } from './users-tab';

// Everything that shows the user or depends on the finance right redraws on `userChanged`.
for (const name of [
  'renderCurrentUserHeader',
  'renderUsersTable',
  'updateFinanceRoleHeaderUI',
  'applyEventModalFinanceVisibility',
]) {
  command(name, () => userChanged.emit());
}

/**
 * `followUsers` emits the signal for this last, when `NOBODY` has already taken the removed user's
 * place. The desk is put away before another is brought back, so the two do not mix.
 */
function endRemovedUsersWork(): void {
  putDeskAway();
  bringDeskBack();
  openLoginModal();
}

/**
 * `followUsers` stops as soon as it has asked for the PIN and leaves the current user in place, so
 * the logging out has to happen here.
 */
function askForNewPin(user: WorkspaceUser): void {
  logOutAndAsk(user.id);
  showToast(`🔑 ${user.name}님의 PIN 번호가 바뀌었습니다. 새 PIN 번호로 로그인해 주세요.`, 'warn');
}

/** Nobody types before the page could keep it. */
function followStoredDesks(): void {
  // Tried once at the start and again at every change of user or rights.
  void bringStoredDeskBack();
  // Work with money in it waits until its owner may see money here.
  userChanged.on(() => void bringStoredDeskBack());
  holdInputUntil(desksAreWritable());
}

/** Only after the first connection: until then an invitation may still bring the user. */
function offerLogin(): void {
  // Whoever comes by an invitation is being asked for a name.
  if (document.querySelector('#custom-app-prompt-modal')) return;
  // A login or PIN window that is already open is left alone, as opening another would disturb
  // whoever is typing there.
  if (isLoggedOut() && ![FINANCE_MODAL, LOGIN_MODAL].some(isModalOpen)) openLoginModal();
}

export const people: Feature = {
  name: 'people',
  tabs: [usersTab],
  layers: [LoginModal, UserModal, FinancePinModal, QuickSetUpModal],
  settings: [{ order: 0, Card: ScreenLockCard }],
  titleBarChips: [
    { order: 30, Chip: UserChip },
    { order: 40, Chip: FinanceChip },
  ],
  phoneChips: [{ order: 40, Chip: PhoneFinanceButton }],
  titleBarButtons: [screenLockButton],
  shortcuts: [{ keys: 'Ctrl+Shift+KeyL', when: hasScreenLock, run: lockPersonalCalendarNow }],
  wrap() {
    // Gives the core's `financePrompt` its window, so code that only knows the rights module, such
    // as the locked banner, can ask for the PIN.
    financePrompt.fill(promptFinanceUnlock);
    returnToMoney();
    pinWanted.on(askForNewPin);
    // The `||` skips the request while the login window is open, so a login already begun is not
    // replaced.
    loginWanted.on((userId) => void (isModalOpen(LOGIN_MODAL) || askForLogin(userId)));
    rowsChanged.on(({ table, source }) => {
      if (table !== 'cal_users') return;
      // Must run before `lockAfterNewPin`, which then judges the rights of the updated user.
      // `source` is passed on because only a remote change can withdraw rights or demand a new
      // PIN.
      followUsers(source);
      lockAfterNewPin();
      void forgetDesksOfRemoved();
    });
    userChanged.on(() => void reportWhoWorksHere());
    channelOpened.on(waitForMembers);
    cloudReloaded.on(() => void reportAfterReload());
    userRemoved.on(endRemovedUsersWork);
    deskLeft.on(putDeskAway);
    deskTaken.on(bringDeskBack);
    // Cheap at every signal: `keepLogin` writes the host's file only on the desktop, and only when
    // user or lock mode differs from what is saved.
    userChanged.on(keepLogin);
    putSettingsAwayWithUser();
    moveRowsOfRenamedMembers();
    screenLockChanged.on(showLockOverlay);
    screenLockChanged.on(frameChanged.emit);
  },
  // The desks' database opens while the rows are read.
  prepare: [showLockOverlay, restoreLogin, () => void desksAreWritable()],
  start: [guardBillStudio, followOtherWindows, followStoredDesks, outliveHiding],
  afterConnect: [offerLogin],
};
