/** Who comes by an invitation that names nobody in particular says who they are. */
import { changeRows, findRow } from '../core/data/rows';
import { state } from '../core/state';
import { watchFirm } from '../core/store';
import { isStaffDevice } from '../core/sync';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { isLoggedOut, mayTakeNameWithoutPin } from '../people/device-user';
import { logIn } from '../people/login';
import { LOGIN_MODAL, openLoginModal } from '../people/login-modal';
import { askForPin } from '../people/new-pin';
import { hashPin } from '../people/pin';
import { MAX_PIN_LENGTH } from '../people/pins';
import { Button, closeModal, confirmAction, showCustomInputModal } from '../ui';
import { enterByInvitation, type Invitation } from './invitation';
import { findByName, isNobodysName, joinAsStaff, needsPin } from './join';

/** A colleague of that name may work on another device. */
const isSamePerson = (name: string) =>
  confirmAction({
    text: `'${name}' 이름의 직원이 이미 등록되어 있습니다.\n본인이 맞으면 계속하고, 다른 분이면 구분되는 이름을 입력해 주세요.`,
    confirmLabel: '본인입니다',
    cancelLabel: '다른 이름 입력',
  });

/**
 * The signature fits the isRenamed slot in join.ts. There joinAsOwner takes false as "keep the old
 * name" and goes on as `last`, without touching the row.
 */
export const askWhetherRenamed = (last: WorkspaceUser, name: string) =>
  confirmAction({
    text: `'${last.name}' 계정의 이름을 '${name}'(으)로 바꿀까요? 다른 기기에서도 모두 바뀝니다.\n새로 온 직원이면 그대로 두고, [직원 · 열람권한]에서 먼저 등록한 뒤 위쪽의 이름을 눌러 로그인해 주세요.`,
    confirmLabel: '이름 바꾸기',
    cancelLabel: '그대로 두기',
  });

/**
 * The particle 을 right after `things` is fixed, so the text passed in has to end in a syllable
 * with a final consonant.
 */
export const askWhatComesAlong = (things: string) =>
  confirmAction({
    title: '이전 캘린더에서 가져오기',
    text: `이전 캘린더에서 쓰던 ${things}을 이 캘린더에서도 쓸까요?\n다른 회사의 캘린더이면 비워 두고 시작해 주세요.`,
    confirmLabel: '가져오기',
    cancelLabel: '비워 두고 시작',
  });

/**
 * Resolves to false when no PIN was chosen, before anything is written. Otherwise the result is
 * that of the login with the new PIN.
 */
export async function askForNewPin(user: WorkspaceUser): Promise<boolean> {
  const text = `${user.name}님이 이 회사 캘린더의 관리자로 쓸 본인 PIN 번호(4~${MAX_PIN_LENGTH}자리)를 정해 주세요.`;
  const pin = await askForPin(user, '🔑 본인 PIN 번호', text);
  if (!pin) return false;
  await changeRows('cal_users', user.id, { pin_code: hashPin(pin) });
  // `user` was handed in before the change and still carries the old pin_code, so the row is read
  // again for the login.
  return logIn(findRow('cal_users', user.id) ?? user, pin);
}

/**
 * Starts over after an unusable name or a denied identity. Nobody is joined before the last line.
 */
export async function askForName(): Promise<void> {
  const isHere = watchFirm();
  const question = `'${state.workspaceName}' 회사 캘린더에 연결되었습니다.\n동료들이 알아볼 수 있게 본인 이름을 입력해 주세요.`;
  const typed = await showCustomInputModal('👋 이름을 알려 주세요', question, '', {
    placeholder: '예: 박기사',
  });
  // Only a cancelled dialog gives null. An empty entry goes on to the check below, which turns it
  // down like '직원'.
  if (typed === null) return openLoginModal();
  const name = typed.trim();
  if (isNobodysName(name)) {
    showToast('다른 직원과 구분되는 본인 이름을 입력해 주세요.', 'warn');
    return askForName();
  }
  const colleague = findByName(name);
  // A colleague with a PIN or office rights isn't asked here, because joinAsStaff demands that PIN
  // anyway.
  if (colleague && !needsPin(colleague) && !(await isSamePerson(name))) return askForName();
  // The dialogs may have stood open for long: if the firm has changed or somebody has logged in
  // meanwhile, the typed name is dropped.
  if (isHere() && isLoggedOut()) joinAsStaff(name);
}

/** Not asked, whoever opens an old link takes the device's own empty calendar for the firm's. */
export async function askForPasscode(invitation: Invitation): Promise<void> {
  const text = `'${invitation.code}' 회사 캘린더에 들어가려면 회사 비밀번호가 필요합니다.\n대표님께 지금 쓰는 비밀번호를 확인해 입력해 주세요. 대표님이 잊으셨으면 회사 클라우드를 운영하는 분이 새로 정해 드릴 수 있습니다.`;
  const typed = await showCustomInputModal('🔒 회사 비밀번호', text, '', { masked: true });
  // Cancelled or blank input leaves the device as it is. Otherwise the same invitation is tried
  // again, with only its passcode replaced.
  if (typed?.trim()) await enterByInvitation({ ...invitation, passcode: typed.trim() });
}

/** In the login, for whoever isn't in the list yet. */
export function NewcomerButton() {
  if (!isStaffDevice() || !isLoggedOut() || !mayTakeNameWithoutPin('')) return null;
  const start = () => {
    // Cancelling the name question opens the login again.
    closeModal(LOGIN_MODAL);
    return askForName();
  };
  return <Button onClick={start}>👋 처음이에요 · 이름 입력</Button>;
}
