/** The way into a workspace: by its code, by an invitation, or into a new one. */
import { workspaceChanged } from '../core/app-events';
import { command } from '../core/command';
import { now } from '../core/dates';
import { uuid } from '../core/ids';
import { readLocal, removeLocal, writeLocal } from '../core/local-storage';
import { renderAll } from '../core/redraw';
import { hasOfficeRights } from '../core/rights';
import { state } from '../core/state';
import { saveStoreLocally } from '../core/store';
import {
  type Admission,
  batchUpsertToCloud,
  buildClient,
  initSupabaseConnection,
  isStaffDevice,
  messageOf,
  openWorkspace,
} from '../core/sync';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { readPasscode } from './cloud';
import { cleanCode, trustCode } from './codes';
import { forgetPins, rememberedUserId, setCurrentUser } from './device-user';
import { enterWorkspace, presentWorkspace, type Workspace } from './enter';

/** What an invitation makes of the device; without one it stays what it is. */
export type InvitedRole = 'staff' | 'admin' | '';

export const REFUSALS: Partial<Record<Admission['status'], string>> = {
  wrong_passcode: '🔒 이 방은 비밀번호가 설정되어 있습니다. 올바른 비밀번호를 입력해 주세요.',
  not_found: '❌ 존재하지 않는 회사 전용코드입니다. 직원 모드에서는 새 회사 캘린더를 생성할 수 없습니다.',
  too_many_tries: '🔒 회사 전용코드나 비밀번호를 여러 번 잘못 입력했습니다. 5분 뒤에 다시 시도해 주세요.',
};
const FAILED =
  '회사 캘린더를 열지 못했습니다. 인터넷 연결과 이 기기의 저장 공간을 확인한 뒤 다시 시도해 주세요.';
const NOT_SHARED =
  '☁️ 클라우드 주소가 설정되지 않아 이 기기에만 저장됩니다. 다른 기기와 함께 쓰려면 클라우드를 먼저 설정해 주세요.';

export function lockFinance(): void {
  writeLocal('zodaz_finance_lock_mode', 'locked');
  globalThis.sessionStorage?.removeItem('zodaz_finance_session_unlocked');
}

/** What this device is now; gives the way back to it. */
export function rememberRole(): () => void {
  const before = ['zodaz_member_role', 'zodaz_finance_lock_mode'].map(
    (key) => [key, readLocal(key)] as const,
  );
  return () => {
    for (const [key, text] of before) {
      if (text === null) removeLocal(key);
      else writeLocal(key, text);
    }
  };
}

const newUser = (name: string, isStaff: boolean): WorkspaceUser => ({
  id: uuid(),
  workspace_id: state.workspaceId,
  name,
  email: '',
  // No PIN of its own: the installation's default counts.
  pin_code: '',
  role: isStaff ? 'staff' : 'admin',
  department: isStaff ? '현장/시공팀' : '기본',
  color: isStaff ? '#38bdf8' : '#0ea5e9',
  morning_mail_enabled: true,
  morning_mail_time: '08:30',
  pre_alert_mail_enabled: true,
  created_at: now(),
});

/** The user that this device has been so far, or the one that nobody has taken yet: it gets the new name. */
function userToRename(active: readonly WorkspaceUser[], isStaff: boolean, lastUserId: string | null) {
  const last = active.find((user) => user.id === lastUserId);
  if (last && !(isStaff && hasOfficeRights(last))) return last;
  const [only, ...others] = active;
  if (isStaff || !only || others.length) return undefined;
  return only.name === '관리자' || state.events.length <= 1 ? only : undefined;
}

function takeUser(name: string, isStaff: boolean, lastUserId: string | null): WorkspaceUser {
  const active = state.users.filter((user) => user.is_active !== false);
  const known = active.find((user) => user.name === name);
  if (known) return known;
  const renamed = userToRename(active, isStaff, lastUserId);
  const user = renamed ?? newUser(name, isStaff);
  if (renamed) Object.assign(renamed, { name, updated_at: now() });
  else state.users.push(user);
  // What can't be sent now stays marked and goes with the next connection.
  void batchUpsertToCloud('cal_users', [user]);
  return user;
}

/** The workspace as the cloud knows it; none when it has refused, which the user has been told. */
async function seekAdmission(wish: Workspace, asStaff: boolean): Promise<Workspace | undefined> {
  const { id, name, passcode } = wish;
  const admission = await openWorkspace(id, { passcode, name, asStaff, mayCreate: true });
  const refusal = REFUSALS[admission.status];
  if (refusal) {
    showToast(refusal, 'error');
    return undefined;
  }
  // A member gets in without the passcode, but its invitations need the right one.
  const present = await readPasscode(id);
  const known = id === state.workspaceId ? state.workspacePasscode : '';
  return { id, name: admission.name || name || '공유 달력', passcode: present || passcode || known };
}

/**
 * Enters the workspace and loads it. Without the firm's own list of users nobody can tell who works here:
 * when the line breaks meanwhile, the device goes back.
 */
async function moveIn(workspace: Workspace, role: InvitedRole): Promise<void> {
  const before = presentWorkspace();
  await enterWorkspace(workspace);
  trustCode();
  const takeRoleBack = rememberRole();
  if (role) writeLocal('zodaz_member_role', role === 'staff' ? 'staff' : 'boss');
  if ((await initSupabaseConnection()) || !buildClient()) return;
  takeRoleBack();
  await enterWorkspace(before);
  void initSupabaseConnection();
  throw new Error('the line broke while the workspace was loaded');
}

async function join(wish: Workspace, userName: string, role: InvitedRole): Promise<void> {
  if (!wish.id) {
    showToast('회사 전용코드를 입력해 주세요.', 'warn');
    return;
  }
  const isStaff = role === 'staff' || (role !== 'admin' && isStaffDevice());
  const name = userName.trim() || (isStaff ? '직원' : '관리자');
  writeLocal('zodaz_user_name', name);
  if (isStaff) lockFinance();

  const workspace = buildClient()
    ? await seekAdmission(wish, isStaff)
    : { ...wish, name: wish.name || '내 달력' };
  if (!workspace) return;
  const lastUserId = wish.id === state.workspaceId ? rememberedUserId() : null;
  await moveIn(workspace, role);

  if (role === 'admin') writeLocal('zodaz_finance_lock_mode', 'unlocked');
  if (isStaff) forgetPins();
  setCurrentUser(takeUser(name, isStaff, lastUserId));
  void saveStoreLocally();
  globalThis.document?.getElementById('workspace-modal')?.classList.add('hidden');
  showToast(`🏠 '${state.workspaceName}' (코드: ${wish.id}) 회사 캘린더에 연결되었습니다!`, 'success');
  if (!buildClient()) showToast(NOT_SHARED, 'warn');
}

let last: Promise<void> = Promise.resolve();

/** Never rejects: what went wrong is told, and the device stays where it was. One join after the other. */
export const applyWorkspaceSwitch = command(
  'applyWorkspaceSwitch',
  (code: string, workspaceName = '', passcode = '', userName = '', role: InvitedRole = ''): Promise<void> => {
    const wish = { id: cleanCode(code), name: workspaceName.trim(), passcode: passcode.trim() };
    last = last
      .then(() => join(wish, userName, role))
      .catch((error) => {
        console.warn('Workspace switch:', messageOf(error));
        showToast(FAILED, 'error');
      })
      .finally(() => {
        workspaceChanged.emit();
        renderAll();
      });
    return last;
  },
);
