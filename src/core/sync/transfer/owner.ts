/**
 * What this device may do in its workspace: what the person may do for whom it acts. The database decides, and checks the
 * PINs; the page remembers the last answer so that it is known at once and offline.
 */
import { rowsAccepted, userChanged } from '../../app-events';
import { readLocal, writeLocal } from '../../device/local-storage';
import type { StoredKey } from '../../device/stored';
import { emitter } from '../../emitter';
import { refuse } from '../../refuse';
import { state } from '../../state';
import { showToast } from '../../toast';
import { isPending } from '../merge/merge';
import {
  callCloud,
  chooseBackend,
  connectedSession,
  isStaffDevice,
  openWorkspace,
  type Standing,
} from './client';
import { messageOf, pushAll } from './push';
import { hasSyncedBefore } from './reconcile';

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
const keysKey = (code: string): StoredKey => `zodaz_device_keys_${code}`;
const rightsKey = (code: string): StoredKey => `zodaz_device_rights_${code}`;
const personKey = (code: string): StoredKey => `zodaz_device_person_${code}`;

const hasCloud = () => Object.values(chooseBackend()).every(Boolean);

/** The cloud's last answer; without one, every device but a staff device. `userChanged` fires on a change. */
export function isOwnerDevice(code = state.workspaceId): boolean {
  const answer = hasCloud() ? readLocal(ownerKey(code)) : null;
  return answer === null ? !isStaffDevice() : answer === 'true';
}

/** What the person here has proven to the cloud. One whose schema is older tells owners from the others, and no more. */
const provenRights = (code: string): Standing['rights'] =>
  ((hasCloud() && readLocal(rightsKey(code))) as Standing['rights']) ||
  (isOwnerDevice(code) ? 'admin' : 'staff');

export function rememberStanding(code: string, { role, rights, user_id, holds_keys }: Standing): void {
  const before = [isOwnerDevice(code), provenRights(code)].join();
  if (holds_keys !== undefined) writeLocal(keysKey(code), String(holds_keys));
  writeLocal(rightsKey(code), rights ?? '');
  writeLocal(personKey(code), user_id ?? '');
  writeLocal(ownerKey(code), String(role === 'owner'));
  const isOther = before !== [isOwnerDevice(code), provenRights(code)].join();
  if (isOther && code === state.workspaceId) userChanged.emit();
}

/** Whether an administrator works here, who has entered his PIN: only there a forgotten one is replaced. */
export const isAdminsDevice = () => provenRights(state.workspaceId) === 'admin';

const hasAdminPin = () =>
  state.users.some(({ role, is_active, pin_code }) => role === 'admin' && is_active !== false && pin_code);

/**
 * Whether the cloud lets this device lock others out: by the passcode, an administrator's PIN or his removal. Until an
 * administrator has a PIN, whoever has the code sees the books, but these are left to the founder's device.
 */
const holdsKeys = () =>
  !hasCloud() || (isOwnerDevice() && (hasAdminPin() || readLocal(keysKey(state.workspaceId)) !== 'false'));

/** Until an administrator has a PIN, code and passcode are all there is, and the first PIN is set here. */
export const setsFirstPin = () =>
  isOwnerDevice() && !hasAdminPin() && readLocal(keysKey(state.workspaceId)) === 'true';

/** Whether the last user's PIN was changed elsewhere: the cloud then lets nobody go on here without a PIN. */
export const wantsNewPin = () => provenRights(state.workspaceId) === 'guest' && hasAdminPin();

/** A copy of its data gives no right: anybody could make one. */
export const FOUNDER_IS_GONE =
  '그 기기가 이제 없으면, 회사 클라우드를 운영하는 분께 PIN까지 초기화(reset_access, forget_pins)해 달라고 하세요. 그러면 새 비밀번호로 가장 먼저 들어온 기기에서 정합니다.';

/** The guard of such a change; it tells the user where it can be made. */
export function requireKeys(): boolean {
  if (holdsKeys()) return true;
  return refuse(
    hasAdminPin()
      ? '대표/관리자 계정에 PIN 번호로 로그인한 뒤에 할 수 있습니다.'
      : `🔑 대표 PIN 번호가 아직 없어 이 기기에서는 할 수 없습니다. 회사 캘린더를 처음 만든 기기에서 대표 PIN 번호를 먼저 정해 주세요. ${FOUNDER_IS_GONE}`,
  );
}

/** Asks the cloud again. Never rejects: when it can't be reached, the last answer stands. */
export async function askIsOwner(code = state.workspaceId): Promise<boolean> {
  try {
    const answer = hasCloud() ? await openWorkspace(code) : undefined;
    if (answer?.status === 'opened') rememberStanding(code, answer);
  } catch (error) {
    console.warn('Ownership not checked:', messageOf(error));
  }
  return isOwnerDevice(code);
}

// The first PIN of an administrator ends what code and passcode alone give, on the device that sets it too.
rowsAccepted.on(({ table }) => void (table === 'cal_users' && askIsOwner()));

/** Whether the cloud takes changes of this member's account, which has a PIN, from this device. */
export const isLoggedInToCloud = (userId: string) =>
  !hasCloud() ||
  isOwnerDevice() ||
  (readLocal(personKey(state.workspaceId)) === userId && provenRights(state.workspaceId) !== 'guest');

/**
 * Whether the cloud takes the firm's profile, lists and mail rules from this device: while an administrator or manager works
 * here, who has entered his PIN.
 */
export const hasProvenFinance = (): boolean =>
  !hasCloud() || ['admin', 'manager'].includes(provenRights(state.workspaceId)!);

/** The guard of a change that the cloud would refuse; it tells the user what to do. */
export const requireProvenFinance = (): boolean =>
  hasProvenFinance() || refuse('대표/관리자나 매니저 계정에 PIN 번호로 로그인한 뒤에 변경할 수 있습니다.');

let reported = '';

/** The cloud knows this member by a PIN that wasn't entered here. The value is his id. */
export const loginWanted = emitter<string>();

/** The account may have been made a moment ago, and what the last user has changed takes his rights. */
async function sendFormerChanges(): Promise<void> {
  const session = connectedSession();
  const { isUnreachable } = await pushAll();
  if (isUnreachable && session && hasSyncedBefore(session)) throw new Error('the last changes can’t be sent');
}

/**
 * Tells the cloud who works here, so that the device may do what that person may do. Never rejects: it tries again after
 * the next reload. What it learns while a login is on its way is of before that.
 */
export async function reportUser(isLoggingIn = () => false): Promise<void> {
  const [code, userId] = [state.workspaceId, state.currentUser?.id];
  const report = `${code} ${userId}`;
  if (!userId || report === reported || !connectedSession()) return;
  reported = report;
  try {
    await sendFormerChanges();
    const isTaken = await callCloud<boolean>('work_as', { code, user_id: userId });
    if (isLoggingIn()) return forgetReport();
    const hasPin = state.users.some((user) => user.id === userId && user.pin_code && !isPending(user));
    // Whose PIN was entered last doesn't work here any more.
    if (!isTaken && hasPin) await callCloud('log_out', { code });
    await askIsOwner(code);
    if (isTaken) return void pushAll();
    reported = '';
    if (!hasPin || `${state.workspaceId} ${state.currentUser?.id}` !== report) return;
    showToast(
      '☁️ 클라우드가 이 기기의 사용자를 확인하지 못했습니다. PIN 번호로 다시 로그인해야 변경한 내용이 다른 기기에 올라갑니다.',
      'warn',
    );
    loginWanted.emit(userId);
  } catch (error) {
    console.warn('User not reported:', messageOf(error));
    if (reported === report) reported = '';
  }
}

export function forgetReport(): void {
  reported = '';
}

async function checkPin(name: string, args: object): Promise<PinCheck> {
  if (!hasCloud()) return { status: 'no_cloud' };
  const code = state.workspaceId;
  try {
    await sendFormerChanges();
    const answer = await callCloud<PinCheck & { user_id?: string }>(name, { code, ...args });
    await askIsOwner(code);
    // Changes that the cloud refused to the last user can go now.
    if (answer.status === 'accepted') void pushAll();
    return { status: answer.status, userId: answer.user_id };
  } catch (error) {
    console.warn('PIN not checked by the cloud:', messageOf(error));
    return { status: 'unreachable' };
  }
}

/** An admin link: the PIN says which administrator this is, and the device acts for him. Never rejects. */
export const claimOwnership = (pin: string) => checkPin('claim_ownership', { pin });

/** Every PIN login, in place of the previous one. Never rejects. */
export const logInToCloud = (userId: string, pin: string): Promise<PinCheck> =>
  checkPin('log_in', { user_id: userId, pin });
