/** Links that bring a device into a workspace. */
import { readLocal, writeLocal } from '../core/device/local-storage';
import { emitter } from '../core/emitter';
import { state } from '../core/state';
import { announceRights, lockFinance } from '../core/user/rights';
import { followUsers } from '../people/device-user';
import { cleanCode, isSameCode } from './codes';
import { rememberRole, setDeviceRole } from './device-role';
import { ANYBODY, applyWorkspaceSwitch, type InvitedRole, joinRefused } from './join';

export interface Invitation {
  code: string;
  /** Empty when the link names nobody in particular. */
  userName: string;
  role: InvitedRole;
  passcode: string;
}

export function readInvitation(address: string): Invitation | undefined {
  const link = new URLSearchParams(address);
  const text = (name: string) => link.get(name)?.trim() ?? '';
  const code = cleanCode(text('ws') || text('room'));
  if (!code) return undefined;
  const asked = text('role').toLowerCase();
  const role = asked === 'staff' || asked === 'admin' ? asked : '';
  // Whoever opens the calendar by the same link every day keeps the name.
  const keepsName = !role || (role === 'staff' && isSameCode(readLocal('zodaz_workspace_id'), code));
  const named = text('user') === ANYBODY ? '' : text('user');
  const userName = named || (keepsName && readLocal('zodaz_user_name')) || '';
  return { code, userName, role, passcode: text('pass') };
}

let takeRoleBack = () => {};

/**
 * An invitation makes a staff device at once, before any data is shown, but for a calendar that is about to be left: that
 * one stays as it is. An admin link changes nothing until the workspace has let the device in and an administrator's PIN
 * has been entered.
 */
export function applyInvitedRole(): void {
  const invitation = readInvitation(location.search);
  if (!invitation) return;
  takeRoleBack = rememberRole();
  const present = readLocal('zodaz_workspace_id');
  if (invitation.role === 'staff' && (!present || isSameCode(present, invitation.code))) {
    setDeviceRole('staff');
    lockFinance();
  }
  if (invitation.role === 'admin' || !invitation.userName) return;
  writeLocal('zodaz_member_name', invitation.userName);
  writeLocal('zodaz_user_name', invitation.userName);
}

/** The firm has another passcode than the link. */
export const passcodeWanted = emitter<Invitation>();

export async function enterByInvitation(invitation: Invitation): Promise<void> {
  const { code, userName, role, passcode } = invitation;
  let lacksPasscode = false;
  const stop = joinRefused.on((status) => {
    lacksPasscode = status === 'wrong_passcode';
  });
  await applyWorkspaceSwitch(code, '내 달력', passcode, userName, role, true);
  stop();
  if (lacksPasscode) passcodeWanted.emit(invitation);
}

/** The address holds the passcode, and a reload must not join again. */
function forgetLink(): void {
  if (readInvitation(location.search))
    history.replaceState(history.state, '', location.pathname + location.hash);
}

/** Before the first connection: a device that has no workspace yet must not found one on its way. */
export async function applyInvitationLink(): Promise<void> {
  const invitation = readInvitation(location.search);
  if (!invitation) return;
  await enterByInvitation(invitation);
  // Refused, the device stays in its own workspace, as what it was there.
  if (!isSameCode(state.workspaceId, invitation.code)) {
    takeRoleBack();
    followUsers();
    announceRights();
  }
  forgetLink();
  // On a phone the window that asks for a PIN has an entry of its own above the link's in the browser's history.
  addEventListener('popstate', forgetLink);
}
