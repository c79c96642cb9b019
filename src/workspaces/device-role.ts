/** Whether this is an owner's device or a staff device. A device without a role counts as an owner's. */
import { putLocal, readLocal } from '../core/device/local-storage';
import { STAFF_BY_CLOUD } from '../core/sync/transfer/client';

const ROLE = 'zodaz_member_role';

export type DeviceRole = 'boss' | 'staff' | 'staff-by-cloud' | 'none';

export function setDeviceRole(role: DeviceRole): void {
  putLocal(ROLE, role === 'none' ? null : role === 'boss' ? 'boss' : 'staff');
  putLocal(STAFF_BY_CLOUD, role === 'staff-by-cloud' ? '1' : null);
}

/** Returns the function that restores the role and the finance lock mode as they are now. */
export function rememberRole(): () => void {
  const before = ([ROLE, STAFF_BY_CLOUD, 'zodaz_finance_lock_mode'] as const).map(
    (key) => [key, readLocal(key)] as const,
  );
  return () => {
    for (const [key, text] of before) putLocal(key, text);
  };
}
