/** A browser can show the calendar in several windows. One person sits before them: who leaves one leaves all. */

import { state } from '../core/state';
import { unsavedWork } from '../core/user/desk';
import { announceRights, endWindowUnlock, LOCK_MODE } from '../core/user/rights';
import { activeUsers } from '../core/user/roles';
import { pause } from '../core/values/pause';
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

const ANSWERED_WITHIN_MS = 300;
const channel = typeof BroadcastChannel === 'function' ? new BroadcastChannel('zodaz_desks') : undefined;

/** What would be lost in the others if they were loaded anew. */
export async function unsavedInOtherWindows(): Promise<string[]> {
  const names = new Set<string>();
  const take = ({ data }: MessageEvent) => {
    for (const name of data.unsaved ?? []) names.add(name);
  };
  channel?.addEventListener('message', take);
  channel?.postMessage({ asks: true });
  await pause(ANSWERED_WITHIN_MS);
  channel?.removeEventListener('message', take);
  return [...names];
}

/** The browser reports only what another window has written. */
export function followOtherWindows(): void {
  channel?.addEventListener('message', ({ data }) => {
    if (data.asks) channel.postMessage({ unsaved: unsavedWork() });
  });
  addEventListener('storage', ({ key, newValue }) => {
    if (key === LOCKED_AT) setWindowUnlocked(false);
    else if (key === LOCK_MODE) followLockMode(newValue);
    else if (key === CURRENT) followUser(newValue);
  });
}
