/** A browser can show the calendar in several windows. One person sits before them: who leaves one leaves all. */

import { state } from '../core/state';
import { unsavedWork } from '../core/user/desk';
import { announceRights, endWindowUnlock, LOCK_MODE } from '../core/user/rights';
import { activeUsers } from '../core/user/roles';
import { answerWindows, askWindows } from './ask-windows';
import { bringDeskBack, putDeskAway } from './desk';
import { CURRENT, setCurrentUser } from './device-user';
import { LOCKED_AT, setWindowUnlocked } from './screen-lock/lock';

function followLockMode(mode: string | null): void {
  if (mode === 'locked') endWindowUnlock();
  announceRights();
}

function followUser(id: string | null): void {
  const user = activeUsers().find((each) => each.id === id);
  // A window may show another firm, whose members these are not.
  if (!user || user.id === state.currentUser?.id) return;
  putDeskAway();
  setCurrentUser(user);
  bringDeskBack();
}

/** What would be lost in the others if they were loaded anew. */
export const unsavedInOtherWindows = async (): Promise<string[]> => [
  ...new Set((await askWindows<string[]>('unsaved')).flat()),
];

/** The browser reports only what another window has written. */
export function followOtherWindows(): void {
  answerWindows('unsaved', unsavedWork);
  addEventListener('storage', ({ key, newValue }) => {
    if (key === LOCKED_AT) setWindowUnlocked(false);
    else if (key === LOCK_MODE) followLockMode(newValue);
    else if (key === CURRENT) followUser(newValue);
  });
}
