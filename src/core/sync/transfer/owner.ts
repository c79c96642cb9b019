/**
 * Whether this device is an owner of its workspace. The database decides, and checks the PINs; the page
 * remembers the last answer so that it is known at once and offline.
 */
import { userChanged } from '../../app-events';
import { readLocal, removeLocal, writeLocal } from '../../device/local-storage';
import type { StoredKey } from '../../device/stored';
import { state } from '../../state';
import { showToast } from '../../toast';
import { type Admission, callCloud, chooseBackend, connectedSession, isStaffDevice } from './client';
import { messageOf, pushAll } from './push';

export interface PinCheck {
  /**
   * `no_pin`: there is no PIN of its own to check against, so nothing was proven. `unknown_user`: the cloud
   * has no such active user. `no_cloud`: none is set up. `unreachable`: it couldn't be asked.
   */
  status:
    | 'accepted'
    | 'wrong_pin'
    | 'too_many_tries'
    | 'no_pin'
    | 'unknown_user'
    | 'no_cloud'
    | 'unreachable';
  /** Whose PIN it was. */
  userId?: string;
}

const ownerKey = (code: string): StoredKey => `zodaz_device_owner_${code}`;
/** Set while a logout hasn't reached the cloud. */
const logoutKey = (code: string): StoredKey => `zodaz_cloud_logout_${code}`;

/** The user whose PIN the cloud has accepted on this device. */
const loginKey = (code: string): StoredKey => `zodaz_cloud_login_${code}`;

const hasCloud = () => Object.values(chooseBackend()).every(Boolean);

/** The cloud's last answer; without one, every device but a staff device. `userChanged` fires on a change. */
export function isOwnerDevice(code = state.workspaceId): boolean {
  const answer = hasCloud() ? readLocal(ownerKey(code)) : null;
  return answer === null ? !isStaffDevice() : answer === 'true';
}

export function rememberOwnership(code: string, isOwner: boolean): void {
  // The cloud still counts a login that has ended here.
  if (isOwner && readLocal(logoutKey(code))) return;
  const before = isOwnerDevice(code);
  writeLocal(ownerKey(code), String(isOwner));
  if (before !== isOwner && code === state.workspaceId) userChanged.emit();
}

const keysKey = (code: string): StoredKey => `zodaz_device_keys_${code}`;
const founderKey = (code: string): StoredKey => `zodaz_device_founder_${code}`;

export function rememberAdmission(code: string, { role, holds_keys, is_founder }: Admission): void {
  writeLocal(keysKey(code), String(holds_keys !== false));
  // A cloud whose schema is older doesn't say it.
  if (is_founder !== undefined) writeLocal(founderKey(code), String(is_founder));
  rememberOwnership(code, role === 'owner');
}

/** Whether the workspace was made on this device. Without a cloud, each device has its own. */
export function isFounderDevice(): boolean {
  const answer = hasCloud() ? readLocal(founderKey(state.workspaceId)) : null;
  return answer === null ? isOwnerDevice() : answer === 'true';
}

const hasAdminPin = () =>
  state.users.some(({ role, is_active, pin_code }) => role === 'admin' && is_active !== false && pin_code);

/**
 * Whether the cloud lets this device lock others out: by the passcode, an administrator's PIN or his removal. Until an
 * administrator has a PIN, whoever has the code sees the books, but these are left to the founder's device.
 */
const holdsKeys = () =>
  !hasCloud() || (isOwnerDevice() && (hasAdminPin() || readLocal(keysKey(state.workspaceId)) !== 'false'));

/** The guard of such a change; it tells the user where it can be made. */
export function requireKeys(): boolean {
  if (holdsKeys()) return true;
  showToast(
    hasAdminPin()
      ? '대표/관리자 계정에 PIN 번호로 로그인한 뒤에 할 수 있습니다.'
      : '🔑 대표 PIN 번호가 아직 없어 이 기기에서는 할 수 없습니다. 회사 캘린더를 처음 만든 기기에서 대표 PIN 번호를 먼저 정해 주세요.',
    'warn',
  );
  return false;
}

/** Asks the cloud again. Never rejects: when it can't be reached, the last answer stands. */
export async function askIsOwner(code = state.workspaceId): Promise<boolean> {
  try {
    if (hasCloud()) rememberOwnership(code, await callCloud<boolean>('is_workspace_owner', { code }));
  } catch (error) {
    console.warn('Ownership not checked:', messageOf(error));
  }
  return isOwnerDevice(code);
}

/** The cloud counts a member who has chosen their first PIN here as logged in. */
export const noteCloudLogin = (userId: string) => void writeLocal(loginKey(state.workspaceId), userId);

/** Whether the cloud takes changes of this member's account, which has a PIN, from this device. */
export const isLoggedInToCloud = (userId: string, code = state.workspaceId) =>
  !hasCloud() || isOwnerDevice(code) || readLocal(loginKey(code)) === userId;

/**
 * Whether the cloud takes the firm's profile and the mail rules from this device: from an owner's, and while an
 * administrator or manager is logged in with a PIN that the cloud has accepted.
 */
export function hasProvenFinance(code = state.workspaceId): boolean {
  if (!hasCloud() || isOwnerDevice(code)) return true;
  const user = state.users.find(({ id }) => id === readLocal(loginKey(code)));
  return user?.role === 'admin' || user?.role === 'manager';
}

/** The guard of a change that the cloud would refuse; it tells the user what to do. */
export function requireProvenFinance(): boolean {
  if (hasProvenFinance()) return true;
  showToast('대표/관리자나 매니저 계정에 PIN 번호로 로그인한 뒤에 변경할 수 있습니다.', 'warn');
  return false;
}

let reported = '';

/**
 * Tells the cloud who works here, so that it can take from this device what is taken from its user. Never rejects: it
 * tries again with the next connection.
 */
export async function reportUser(): Promise<void> {
  const [code, userId] = [state.workspaceId, state.currentUser?.id];
  const report = `${code} ${userId}`;
  if (!userId || report === reported || !connectedSession()) return;
  reported = report;
  try {
    // The account may have been made a moment ago.
    await pushAll();
    if (await callCloud<boolean>('work_as', { code, user_id: userId })) return;
    reported = '';
    const hasPin = state.users.some((user) => user.id === userId && user.pin_code);
    if (!hasPin || `${state.workspaceId} ${state.currentUser?.id}` !== report) return;
    showToast(
      '☁️ 클라우드가 이 기기의 사용자를 확인하지 못했습니다. 위쪽의 내 이름을 눌러 PIN 번호로 다시 로그인해야 변경한 내용이 다른 기기에 올라갑니다.',
      'warn',
    );
  } catch (error) {
    console.warn('User not reported:', messageOf(error));
  }
}

export function forgetReport(): void {
  reported = '';
}

async function checkPin(name: string, code: string, args: object): Promise<PinCheck> {
  if (!hasCloud()) return { status: 'no_cloud' };
  try {
    // A user or a PIN that was saved a moment ago has to be there first.
    await pushAll();
    await finishLogout(code);
    const answer = await callCloud<PinCheck & { user_id?: string }>(name, { code, ...args });
    await askIsOwner(code);
    // Changes that the cloud refused to a non-owner can go now.
    if (answer.status === 'accepted') void pushAll();
    return { status: answer.status, userId: answer.user_id };
  } catch (error) {
    console.warn('PIN not checked by the cloud:', messageOf(error));
    return { status: 'unreachable' };
  }
}

/** An admin link: any administrator's PIN makes this member device an owner for good. Never rejects. */
export const claimOwnership = (pin: string, code = state.workspaceId) =>
  checkPin('claim_ownership', code, { pin });

/**
 * Every PIN login, in place of the previous one. An administrator's makes this device an owner until it ends;
 * a manager's lets it save that manager's own profile. Never rejects.
 */
export async function logInToCloud(userId: string, pin: string): Promise<PinCheck> {
  const code = state.workspaceId;
  const answer = await checkPin('log_in', code, { user_id: userId, pin });
  if (answer.status === 'accepted') writeLocal(loginKey(code), userId);
  return answer;
}

/** Ends the login, now or at the next sync. Never rejects. */
export async function endCloudLogin(code = state.workspaceId): Promise<void> {
  removeLocal(loginKey(code));
  if (!hasCloud()) return;
  writeLocal(logoutKey(code), '1');
  if (isStaffDevice()) rememberOwnership(code, false);
  try {
    // Changes made during the login are sent before it ends, while the cloud still accepts them.
    await pushAll();
    await finishLogout(code);
  } catch (error) {
    console.warn('Cloud logout queued:', messageOf(error));
  }
}

export async function finishLogout(code: string): Promise<void> {
  if (!readLocal(logoutKey(code))) return;
  await callCloud('log_out', { code });
  removeLocal(logoutKey(code));
  await askIsOwner(code);
}
