/** Changing the user of this device by PIN. */

import { refuse } from '../core/refuse';
import { state } from '../core/state';
import { isStaffDevice } from '../core/sync';
import {
  forgetReport,
  logInToCloud,
  type PinCheck,
  reportUser,
  wantsNewPin,
} from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { hasFinancePermission, hasOfficeRights, lockFinance, unlockFinance } from '../core/user/rights';
import { bringDeskBack, putDeskAway } from './desk';
import {
  forgetPins,
  isLoggedOut,
  mayTakeNameWithoutPin,
  NEW_PIN_FIRST,
  notePinEntered,
  setCurrentUser,
} from './device-user';
import { cancelPinReset } from './forgotten-pin';
import { canUnlockFinance, forgetFinancePin, hasLoginPin, isLoginPin } from './pins';
import { pinError, TOO_MANY_PINS } from './wrong-pins';

const WRONG_PIN = 'PIN 번호가 일치하지 않습니다.';
const NO_PIN_YET =
  '이 계정은 아직 PIN 번호가 없어 이 기기에서는 로그인할 수 없습니다. 대표님이 쓰시던 기기의 [직원 · 열람권한]에서 PIN 번호를 정해 주세요.';

const LOCKED =
  '🔒 직원모드에서는 PIN 번호가 없는 대표·매니저 계정으로 로그인할 수 없습니다. 위쪽의 [🔒 직원모드]를 눌러 먼저 잠금을 풀어 주세요.';

const NOT_CONFIRMED: Partial<Record<PinCheck['status'], string>> = {
  wrong_pin: '그사이 PIN 번호가 변경되었습니다. 새 PIN 번호로 다시 로그인해 주세요.',
  no_pin: '기본 PIN 번호로는 계정 설정을 바꿀 수 없습니다. 대표님 기기에서 이 계정의 PIN 번호를 정해 주세요.',
  too_many_tries: TOO_MANY_PINS,
  unreachable: '☁️ 클라우드에 연결되지 않았습니다. 직원·권한 변경은 연결된 뒤 다시 로그인해야 반영됩니다.',
};

let reporting = Promise.resolve();
/** What tells the cloud who works here: one that has begun before a login must not end it. */
let asking: Promise<unknown> = Promise.resolve();
let logins = 0;

function proveLogin(user: WorkspaceUser, pin: string): void {
  logins++;
  reporting = Promise.all([reporting, asking])
    .then(() => reportLogin(user, pin))
    .finally(() => {
      logins--;
    });
}

/** The cloud couldn't be asked. It is with the next connection. */
let unreported: { user: WorkspaceUser; pin: string } | undefined;

/** The page has checked the PIN already, so that a login works offline; the database checks it for its own rules. */
async function reportLogin(user: WorkspaceUser, pin: string): Promise<void> {
  const { status } = await logInToCloud(user.id, pin);
  if (status === 'unreachable') unreported = { user, pin };
  const warning = NOT_CONFIRMED[status];
  if (warning && isStaffDevice() && hasOfficeRights(user)) showToast(warning, 'warn');
}

/** Who works here may have been removed or got another PIN while the line was cut: the members are read first. */
let areMembersRead = false;
export function waitForMembers(): void {
  areMembersRead = false;
  forgetReport();
}

/** After the login, which is the proof where the cloud wants one. */
export async function reportWhoWorksHere(): Promise<void> {
  // Whoever logs in is announced a moment before the login is on its way.
  await Promise.resolve();
  await reporting;
  if (!areMembersRead) return;
  asking = Promise.all([asking, reportUser(() => logins > 0)]);
  await asking;
}

export async function reportAfterReload(): Promise<void> {
  areMembersRead = true;
  const login = unreported;
  unreported = undefined;
  if (login && login.user.id === state.currentUser?.id) proveLogin(login.user, login.pin);
  await reportWhoWorksHere();
}

/** Why this PIN doesn't let the user in here, if it doesn't. */
export function loginRefusal(user: WorkspaceUser, pin: string): string | undefined {
  if (hasLoginPin(user)) return isLoginPin(user, pin) ? undefined : WRONG_PIN;
  if (wantsNewPin()) return NEW_PIN_FIRST;
  if (isStaffDevice() && (hasOfficeRights(user) || !mayTakeNameWithoutPin(user.name))) return NO_PIN_YET;
  // In the staff mode of the owner's PC this account would open the money to anybody.
  if (hasOfficeRights(user) && !hasFinancePermission() && canUnlockFinance()) return LOCKED;
  return pin ? WRONG_PIN : undefined;
}

/** True when the user is logged in; otherwise nothing has changed and the reason is shown. */
export function logIn(user: WorkspaceUser, pin: string): boolean {
  const reason = loginRefusal(user, pin);
  const refusal = (pin && pinError(reason !== WRONG_PIN, WRONG_PIN)) || reason;
  if (refusal) return refuse(refusal, 'error');
  // What was begun while nobody was logged in belongs to the one who logs in for it.
  if (!isLoggedOut() && user.id !== state.currentUser?.id) putDeskAway();
  if (pin) notePinEntered(user);
  else forgetPins();
  const seesFinance = hasOfficeRights(user);
  if (seesFinance) unlockFinance();
  else lockFinance();
  forgetFinancePin();
  if (pin && user.role === 'admin') cancelPinReset();
  setCurrentUser(user);
  bringDeskBack();
  // Without a PIN, it is enough to say who works here now.
  if (pin) proveLogin(user, pin);
  const ofOthers = user.role === 'viewer' ? '👀 뷰어 일정 열람 모드' : '👷 일반직원 일정 공유 모드';
  const mode = seesFinance ? '👑 매출·견적 전체 열람 권한' : `${ofOthers} — 매출·견적 숨김`;
  showToast(`환영합니다, ${user.name}님! (${mode})`, 'success');
  return true;
}
