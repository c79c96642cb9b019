/** Whether this is an owner's device or a staff device. A device without a role counts as an owner's. */
import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import { STAFF_BY_CLOUD } from '../core/sync/transfer/client';

const ROLE = 'zodaz_member_role';

export type DeviceRole = 'boss' | 'staff' | 'staff-by-cloud' | 'none';

export function setDeviceRole(role: DeviceRole): void {
  if (role === 'none') removeLocal(ROLE);
  else writeLocal(ROLE, role === 'boss' ? 'boss' : 'staff');
  if (role === 'staff-by-cloud') writeLocal(STAFF_BY_CLOUD, '1');
  else removeLocal(STAFF_BY_CLOUD);
}

/** Returns the function that restores the role and the finance lock mode as they are now. */
export function rememberRole(): () => void {
  const before = ([ROLE, STAFF_BY_CLOUD, 'zodaz_finance_lock_mode'] as const).map(
    (key) => [key, readLocal(key)] as const,
  );
  return () => {
    for (const [key, text] of before) {
      if (text === null) removeLocal(key);
      else writeLocal(key, text);
    }
  };
}
