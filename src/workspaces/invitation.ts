/** Links that bring a device into a workspace. */
import { readLocal, writeLocal } from '../core/local-storage';
import { state } from '../core/state';
import { cleanCode } from './codes';
import { applyWorkspaceSwitch, type InvitedRole, lockFinance, rememberRole } from './join';

interface Invitation {
  code: string;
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
  const ownName = code === readLocal('zodaz_workspace_id') ? readLocal('zodaz_user_name') : '';
  const userName = text('user') || ownName || (role === 'staff' ? '직원' : '관리자');
  return { code, userName, role, passcode: text('pass') };
}

let takeRoleBack = () => {};

/**
 * An invitation makes a staff device at once, before any data is shown. An administrator's role, like the
 * workspace itself, takes effect only when the workspace has let the device in.
 */
export function applyInvitedRole(): void {
  const invitation = readInvitation(location.search);
  if (!invitation) return;
  takeRoleBack = rememberRole();
  if (invitation.role === 'staff') {
    writeLocal('zodaz_member_role', 'staff');
    lockFinance();
  }
  writeLocal('zodaz_member_name', invitation.userName);
  writeLocal('zodaz_user_name', invitation.userName);
}

/** Before the first connection: a device that has no workspace yet must not found one on its way. */
export async function applyInvitationLink(): Promise<void> {
  const invitation = readInvitation(location.search);
  if (!invitation) return;
  const { code, userName, role, passcode } = invitation;
  await applyWorkspaceSwitch(code, '내 달력', passcode, userName, role);
  // Refused, the device stays in its own workspace, as what it was there.
  if (state.workspaceId !== code) takeRoleBack();
  // The address holds the passcode, and a reload must not join again.
  history.replaceState(null, '', location.pathname + location.hash);
}
