/** Whether this is an owner's device or a staff device. A device without a role counts as an owner's. */
import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import { isStaffDevice } from '../core/sync';

const ROLE = 'zodaz_member_role';
/** Set when no invitation made this a staff device, but the cloud's answer about the present workspace. */
const BY_CLOUD = 'zodaz_staff_role_by_cloud';

export type DeviceRole = 'boss' | 'staff' | 'staff-by-cloud' | 'none';

/** Such a device stays a staff device in every workspace, until an admin link is confirmed. */
export const isInvitedStaff = () => isStaffDevice() && readLocal(BY_CLOUD) === null;

export function setDeviceRole(role: DeviceRole): void {
  if (role === 'none') removeLocal(ROLE);
  else writeLocal(ROLE, role === 'boss' ? 'boss' : 'staff');
  if (role === 'staff-by-cloud') writeLocal(BY_CLOUD, '1');
  else removeLocal(BY_CLOUD);
}

/** Returns the function that restores the role and the finance lock mode as they are now. */
export function rememberRole(): () => void {
  const before = ([ROLE, BY_CLOUD, 'zodaz_finance_lock_mode'] as const).map(
    (key) => [key, readLocal(key)] as const,
  );
  return () => {
    for (const [key, text] of before) {
      if (text === null) removeLocal(key);
      else writeLocal(key, text);
    }
  };
}
