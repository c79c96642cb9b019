/**
 * Whether this device is an owner of its workspace. The database decides, and checks the PINs; the page
 * remembers the last answer so that it is known at once and offline.
 */
import { userChanged } from '../app-events';
import { readLocal, removeLocal, writeLocal } from '../device/local-storage';
import { state } from '../state';
import { callCloud, chooseBackend, isStaffDevice } from './client';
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

const ownerKey = (code: string) => `zodaz_device_owner_${code}`;
/** Set while a logout hasn't reached the cloud. */
const logoutKey = (code: string) => `zodaz_cloud_logout_${code}`;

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

/** Asks the cloud again. Never rejects: when it can't be reached, the last answer stands. */
export async function askIsOwner(code = state.workspaceId): Promise<boolean> {
  try {
    if (hasCloud()) rememberOwnership(code, await callCloud<boolean>('is_workspace_owner', { code }));
  } catch (error) {
    console.warn('Ownership not checked:', messageOf(error));
  }
  return isOwnerDevice(code);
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
export const logInToCloud = (userId: string, pin: string) =>
  checkPin('log_in', state.workspaceId, { user_id: userId, pin });

/** Ends the login, now or at the next sync. Never rejects. */
export async function endCloudLogin(code = state.workspaceId): Promise<void> {
  if (!hasCloud()) return;
  writeLocal(logoutKey(code), '1');
  if (isStaffDevice()) rememberOwnership(code, false);
  try {
    // What was changed during the login is sent with its rights.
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
