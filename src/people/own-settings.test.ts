/*
 * Checks, with a Map in place of localStorage, that a stored setting is swapped when the user
 * changes.
 */
import { expect, test, vi } from 'vitest';
import { USERS } from '../../test/fixtures';
import { userChanged } from '../core/app-events';
import { readLocal, writeLocal } from '../core/device/local-storage';
import { state } from '../core/state';
import { putSettingsAwayWithUser } from './own-settings';

const stored = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, text: string) => stored.set(key, text),
  removeItem: (key: string) => stored.delete(key),
});

test('whom somebody last wrote to is nobody else’s, and is there again for them', () => {
  putSettingsAwayWithUser();
  const enter = (user: typeof USERS.admin) => {
    state.currentUser = user;
    userChanged.emit();
    return readLocal('zodaz_last_dm_to');
  };
  // The first user known is only remembered as the owner, and nothing is moved. Entering as staff
  // then puts the value under the administrator's own key, and the return fetches it from there.
  enter(USERS.admin);
  writeLocal('zodaz_last_dm_to', '박실장');
  expect([enter(USERS.staff), enter(USERS.admin)]).toEqual([null, '박실장']);
});
