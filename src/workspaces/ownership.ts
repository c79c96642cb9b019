/** How a device becomes an owner's, and how it stops being one. */

import { state } from '../core/state';
import { isInvitedStaff, isStaffDevice } from '../core/sync';
import { claimOwnership, isLoggedInToCloud, isOwnerDevice, setsFirstPin } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { endWindowUnlock } from '../core/user/rights';
import { followUsers, forgetPins } from '../people/device-user';
import { askForFinancePin, DEFAULT_REASON, WRONG_FINANCE_PIN } from '../people/finance-lock';
import { administrators, isLoginPin } from '../people/pins';
import { TOO_MANY_PINS } from '../people/wrong-pins';
import { setDeviceRole } from './device-role';
import { becomeOwnerDevice } from './join';

const UNREACHABLE = '클라우드 서버에 연결할 수 없습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.';

/** Only an administrator's own PIN confirms an admin link: a manager's or the device's master PIN doesn't. */
export function confirmAdminLink(userName: string): void {
  let admin: WorkspaceUser | undefined;
  askForFinancePin({
    reason: DEFAULT_REASON,
    async check(pin) {
      const { status } = await claimOwnership(pin);
      if (status === 'too_many_tries') return TOO_MANY_PINS;
      if (status === 'unreachable') return UNREACHABLE;
      admin = administrators().find((user) => isLoginPin(user, pin));
      // Where the cloud has no PIN to check, the installation's default counts, but not on a staff device.
      const isConfirmed =
        status === 'accepted' ||
        (admin && (status === 'no_cloud' || (status === 'no_pin' && isOwnerDevice())));
      return isConfirmed ? undefined : WRONG_FINANCE_PIN;
    },
    onUnlock: () => becomeOwnerDevice(userName, admin),
  });
}

/** Else whoever has lost the office rights would pick the name of an owner who has no PIN yet. */
export function becomeStaffDevice(): void {
  if (!isStaffDevice()) setDeviceRole('staff-by-cloud');
}

/**
 * A device that was an owner by the passcode alone loses that when an administrator sets a PIN, and has it back when the
 * operator of the cloud has taken the PINs away.
 */
export function followCloudOwnership(): void {
  if (isStaffDevice()) {
    if (isInvitedStaff() || !setsFirstPin() || !state.users.length) return;
    setDeviceRole('none');
    followUsers();
    return;
  }
  if (isOwnerDevice()) return;
  setDeviceRole('staff-by-cloud');
  // A manager at work there has entered a PIN of their own, and goes on working.
  if (state.currentUser?.pin_code && isLoggedInToCloud(state.currentUser.id)) return;
  endWindowUnlock();
  forgetPins();
  followUsers();
  showToast(
    '🔑 이 기기에서 대표/관리자 권한을 쓰려면 위쪽의 이름을 눌러 PIN 번호로 로그인해 주세요.',
    'warn',
  );
}
