/** A browser can show the calendar in several windows. One person sits before them: who leaves one leaves all. */
import { announceRights, endWindowUnlock, LOCK_MODE } from '../core/rights';
import { activeUsers } from '../core/roles';
import { state } from '../core/state';
import { clearDesk } from './clear-desk';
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
  clearDesk();
  setCurrentUser(user);
}

/** The browser reports only what another window has written. */
export function followOtherWindows(): void {
  addEventListener('storage', ({ key, newValue }) => {
    if (key === LOCKED_AT) setWindowUnlocked(false);
    else if (key === LOCK_MODE) followLockMode(newValue);
    else if (key === CURRENT) followUser(newValue);
  });
}
