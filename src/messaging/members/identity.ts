/** Who speaks from this device. */
import { command } from '../../core/command';
import { readLocal, writeLocal } from '../../core/device/local-storage';
import { isDesktop } from '../../core/host';
import { state } from '../../core/state';

const DEVICE_ID = 'zodaz_chat_client_dev_id_v1';
const NOBODYS_NAME = '관리자';

export interface MemberIdentity {
  /** Empty while nobody is logged in. */
  id: string;
  name: string;
  devId: string;
}

const randomText = (length: number) =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('');

function newDeviceId(): string {
  const host = (state.config.hostId ?? '').replace(/[^\w-]/g, '').slice(0, 14);
  return `dev_${host || (isDesktop() ? 'pc' : 'web')}_${randomText(6)}${Date.now().toString(36).slice(-4)}`;
}

let deviceId = '';

/** Tells two devices of one member apart. */
export function getMyClientDeviceId(): string {
  if (deviceId) return deviceId;
  const stored = readLocal(DEVICE_ID) ?? '';
  deviceId = stored.length >= 8 ? stored : newDeviceId();
  if (deviceId !== stored && !writeLocal(DEVICE_ID, deviceId)) deviceId = `dev_mem_${randomText(8)}`;
  return deviceId;
}

function member() {
  const { id = '', name } = state.currentUser ?? {};
  return {
    id: id.trim(),
    name: (name || readLocal('zodaz_member_name') || '').trim() || NOBODYS_NAME,
  };
}

export const getMyMemberIdentity = command(
  'getMyMemberIdentity',
  (): MemberIdentity => ({ ...member(), devId: getMyClientDeviceId() }),
);

/** Changes whenever other messages may be this member's: a key for `derived`. */
export const memberKey = () => Object.values(member()).join(' ');

/** Whether this device's member is addressed as the boss, and may delete anybody's chat messages. */
export const isBossMember = command('isBossMember', (): boolean => {
  const user = state.currentUser;
  const name = user?.name || member().name;
  return (
    /대표|사장|원장|회장|CEO/i.test(name) ||
    /대표|경영총괄/.test(user?.department ?? '') ||
    (user ? user.role === 'admin' : name === NOBODYS_NAME)
  );
});
