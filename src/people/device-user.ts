/** Who works on this device, and with which rights. */
import type { RowsChange } from '../core/app-events';
import { putLocal, readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { emitter } from '../core/emitter';
import { isDesktop, saveHostConfig } from '../core/host';
import { state } from '../core/state';
import { isStaffDevice } from '../core/sync';
import { wantsNewPin } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { announceRights, endWindowUnlock, hasOfficeRights, LOCK_MODE } from '../core/user/rights';
import { activeUsers } from '../core/user/roles';
import { isNewPin } from './pins';

export const CURRENT = 'zodaz_current_user_id';
/** Stands there when somebody was logged out. Without any id, the firm's first user would count as the present one. */
const LOGGED_OUT = 'none';
/** The user who has entered their PIN on this device. */
const PROVEN = 'zodaz_pin_confirmed_user_id';
/** That PIN, as it is stored. */
const ENTERED = 'zodaz_confirmed_pin';
const removedKey = (): StoredKey => `zodaz_removed_user_${state.workspaceId}`;

/** Stands in while nobody is logged in. With no current user at all, every right would count as held. */
export const NOBODY: WorkspaceUser = Object.freeze({ id: '', name: '로그인 필요', role: 'viewer' });

/** Before a firm is opened to somebody who has to enter his PIN there first. */
export const forgetUser = () => void writeLocal(CURRENT, LOGGED_OUT);

export const isLoggedOut = () => state.currentUser === NOBODY;

/** The account of this device's user has been deleted. */
export const userRemoved = emitter();
/** Another device has taken this one's user the office rights, or the account. */
export const rightsWithdrawn = emitter();
/** Another device has given this one's user another PIN, without which nobody goes on under that name. */
export const pinWanted = emitter<WorkspaceUser>();

export const isProven = (user: WorkspaceUser) => readLocal(PROVEN) === user.id;
/** To be called before `setCurrentUser` when the right PIN has been entered, or a new one chosen here. */
export function notePinEntered(user: WorkspaceUser): void {
  writeLocal(PROVEN, user.id);
  writeLocal(ENTERED, user.pin_code ?? '');
}
/** Another window of this browser hears of a new PIN as if another device had set it. */
const isEnteredPin = (user: WorkspaceUser) => Boolean(user.pin_code) && readLocal(ENTERED) === user.pin_code;
export const forgetPins = () => removeLocal(PROVEN);

/**
 * A staff device knows its user by name only, and a link can carry the owner's: until the PIN is entered,
 * nobody has more than a staff member's rights there.
 */
function withDeviceRights(user: WorkspaceUser): WorkspaceUser {
  if (!isStaffDevice() || !hasOfficeRights(user) || isProven(user)) return user;
  return { ...user, role: 'staff', can_view_finance: false };
}

export const wasUserRemoved = () => readLocal(removedKey()) !== null;

/**
 * Whose account another name would give more than their own: on a staff device, whoever was removed may take no other
 * one without that account's PIN, and nor may a viewer, who may only call himself something else. Where a PIN was changed,
 * nobody goes on without one.
 */
export function mayTakeNameWithoutPin(name: string): boolean {
  if (wantsNewPin()) return false;
  if (!isStaffDevice()) return true;
  const isTaken = activeUsers().some((user) => user.name === name);
  if (wasUserRemoved()) return isTaken && readLocal(removedKey()) === name;
  const { currentUser } = state;
  if (currentUser?.role !== 'viewer' || isLoggedOut() || name === currentUser.name) return true;
  return !isTaken && !currentUser.pin_code;
}

export const NEW_PIN_FIRST =
  '이 기기에서 쓰던 분의 PIN 번호가 바뀌었습니다. 새 PIN 번호로 로그인해 주세요. 다른 분은 본인 PIN 번호가 있어야 이 기기를 쓸 수 있습니다.';

/** The stored row behind `state.currentUser`, and the workspace it was chosen in. */
let chosen: { row: WorkspaceUser; workspaceId: string } | undefined;

function show(row: WorkspaceUser): void {
  chosen = { row, workspaceId: state.workspaceId };
  state.currentUser = withDeviceRights(row);
}

export function setCurrentUser(user: WorkspaceUser): void {
  show(user);
  writeLocal(CURRENT, user.id || LOGGED_OUT);
  if (user !== NOBODY) removeLocal(removedKey());
  announceRights();
}

export const rememberedUserId = () => state.currentUser?.id || readLocal(CURRENT);

function pickUser(before: WorkspaceUser | undefined): WorkspaceUser {
  const users = activeUsers();
  const ids = [before?.id, readLocal(CURRENT)].filter(Boolean);
  const remembered = ids.map((id) => users.find((user) => user.id === id)).find(Boolean);
  if (remembered) return remembered;
  // The generated first user gives way to the firm's own list: nobody was removed.
  const isFirstStart = !ids.length || before?._isSeed || users[0]?._isSeed;
  return (isFirstStart && !isStaffDevice() && users[0]) || NOBODY;
}

/**
 * What a change made on another device takes from the user who is logged in here. The cloud ends a login in the same
 * cases. False when it has logged them out.
 */
function endLapsedRights(before: WorkspaceUser, now: WorkspaceUser): boolean {
  if (hasOfficeRights(before) && !hasOfficeRights(now)) {
    endWindowUnlock();
    rightsWithdrawn.emit();
  }
  const hasNewPin = isNewPin(before.pin_code, now.pin_code) && !isEnteredPin(now);
  if (hasNewPin) forgetPins();
  // Without any PIN the account is open to all.
  if (!hasNewPin || !now.pin_code) return true;
  endWindowUnlock();
  pinWanted.emit(now);
  return false;
}

/** Whoever has been given the right still sees no money until they log in; taken away, it closes their windows. */
function announceNewRights(before: WorkspaceUser, now: WorkspaceUser): void {
  const [had, has] = [before, now].map(hasOfficeRights);
  if (had && !has)
    showToast('🔒 매출·견적 열람 권한이 해제되었습니다. 일정과 현장 정보는 그대로 볼 수 있습니다.');
  if (had || !has || hasOfficeRights(withDeviceRights(now))) return;
  const next = now.pin_code
    ? '위쪽의 내 이름을 눌러 본인 PIN 번호로 로그인하면 열립니다.'
    : '대표님이 PIN 번호를 정해 주시면, 위쪽의 내 이름을 눌러 그 번호로 로그인해 주세요.';
  showToast(`💰 매출·견적 열람 권한을 받았습니다. ${next}`);
}

/** Keeps `state.currentUser` in step with the list of users. */
export function followUsers(source: RowsChange['source'] = 'local'): void {
  if (!state.users.length) return;
  const before = chosen?.workspaceId === state.workspaceId ? chosen.row : undefined;
  const shown = JSON.stringify(state.currentUser);
  const user = pickUser(before);
  const wasRemoved = user === NOBODY && before?.id && !before._isSeed;
  if (wasRemoved) {
    writeLocal(removedKey(), before.name);
    endWindowUnlock();
    forgetPins();
    if (source === 'remote') rightsWithdrawn.emit();
  } else if (before?.id === user.id && source === 'remote') {
    if (!endLapsedRights(before, user)) return;
    announceNewRights(before, user);
  }
  if (user !== NOBODY && !user._isSeed && readLocal(CURRENT) !== user.id) writeLocal(CURRENT, user.id);
  show(user);
  if (JSON.stringify(state.currentUser) !== shown) announceRights();
  if (wasRemoved) userRemoved.emit();
}

/**
 * The browser writes localStorage to disk late: after a power cut, a PC that an employee had taken over would open as
 * its owner's. The host's file is written at once.
 */
export function restoreLogin(): void {
  const { login } = state.config;
  if (!login) return;
  putLocal(CURRENT, login.userId || null);
  putLocal(LOCK_MODE, login.lockMode || null);
}

export function keepLogin(): void {
  const login = { userId: readLocal(CURRENT) ?? '', lockMode: readLocal(LOCK_MODE) ?? '' };
  if (!isDesktop() || JSON.stringify(login) === JSON.stringify(state.config.login)) return;
  state.config = { ...state.config, login };
  void saveHostConfig({ login });
}
