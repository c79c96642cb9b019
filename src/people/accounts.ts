/** Creating, changing and deleting the firm's members. Each change checks the right to make it. */
import { isOwner } from '../books/visibility';
import { command } from '../core/command';
import { mayChangeRow } from '../core/data/editing';
import { commitRows, findRow, removeRows } from '../core/data/rows';
import { writeLocal } from '../core/device/local-storage';
import { refuse } from '../core/refuse';
import { slot } from '../core/slot';
import { state } from '../core/state';
import { isStaffDevice, recordAudit } from '../core/sync';
import { isLoggedInToCloud, requireKeys } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import type { CalendarEvent, Memo, Role, WorkspaceUser } from '../core/types';
import {
  announceRights,
  canManageUsers,
  hasOfficeRights,
  requireFinance,
  setFinanceLockMode,
} from '../core/user/rights';
import { activeUsers } from '../core/user/roles';
import { formatDateYMD, instant, now } from '../core/values/dates';
import { isValidUuidStr, uuid } from '../core/values/ids';
import { isProven, notePinEntered } from './device-user';
import { hashPin } from './pin';
import {
  administrators,
  canUnlockFinance,
  lengthRefusal,
  opensOtherRights,
  replaceFinancePin,
  SAME_PIN,
  withHashedPin,
} from './pins';

export const NEEDS_ADMIN_LOGIN = '대표/관리자 계정으로 로그인한 뒤에 변경할 수 있습니다.';
const LAST_ADMIN =
  '👑 회사에 한 명뿐인 관리자입니다. 다른 직원을 먼저 대표/관리자로 지정한 뒤에 변경하거나 삭제해 주세요.';
const LAST_PIN =
  '👑 관리자 가운데 이분에게만 PIN 번호가 있습니다. 다른 대표/관리자의 PIN 번호를 먼저 정한 뒤에 변경하거나 삭제해 주세요.';
const ONLY_READS =
  '👀 뷰어는 일정만 열람합니다. 매출·견적을 보게 하려면 [✏️ 이름·권한 설정]에서 권한 등급을 바꿔 주세요.';

export const userForm = (user?: WorkspaceUser) => ({
  id: user?.id ?? '',
  name: user?.name ?? '',
  department: user?.department ?? '',
  role: user?.role ?? 'staff',
  canViewFinance: user ? hasOfficeRights(user) : false,
  pin: '',
  email: user?.email ?? '',
  morningTime: user?.morning_mail_time || '08:30',
  color: user?.color || '#3b82f6',
  morningMail: user?.morning_mail_enabled !== false,
  preAlertMail: user?.pre_alert_mail_enabled !== false,
});
export type UserForm = ReturnType<typeof userForm>;

export const isCurrent = (user: WorkspaceUser) => user.id === state.currentUser?.id;

/** Why this user, or a new one, can't be edited here; undefined when it can. */
export function editRefusal(user: WorkspaceUser | undefined): string | undefined {
  if (canManageUsers()) return undefined;
  if (!user) return '새 직원 등록은 관리자(Admin)만 가능합니다.';
  if (!isCurrent(user)) return '다른 직원의 설정은 관리자(Admin)만 변경할 수 있습니다.';
  if (isStaffDevice() && hasOfficeRights(user) && !user.pin_code)
    return '이 계정의 첫 PIN 번호는 PIN 번호로 로그인한 다른 대표/관리자가 정해야 합니다.';
  // A link can name anybody, and whoever edits an account can replace its PIN.
  const needsProof = isStaffDevice() && (hasOfficeRights(user) || user.pin_code);
  return needsProof && !(isProven(user) && isLoggedInToCloud(user.id))
    ? '이 계정의 설정은 PIN 번호로 로그인한 뒤에 변경할 수 있습니다.'
    : undefined;
}

/**
 * Why this administrator has to stay one, if he has. Without one nobody manages the firm, and without a PIN of one it is open
 * to whoever has its code.
 */
export function whyAdminStays(user: WorkspaceUser): string | undefined {
  const admins = administrators();
  const others = admins.filter(({ id }) => id !== user.id);
  if (others.length === admins.length) return undefined;
  if (!others.length) return LAST_ADMIN;
  return user.pin_code && !others.some(({ pin_code }) => pin_code) ? LAST_PIN : undefined;
}

/** The finance flag stays on this device, so between devices the right travels as the role. */
export function roleFor({ role, canViewFinance }: Pick<UserForm, 'role' | 'canViewFinance'>): Role {
  if (canViewFinance) return role === 'admin' ? 'admin' : 'manager';
  return role === 'manager' ? 'staff' : role;
}

/** In the staff mode of an owner's PC anybody may sit there: a new PIN or role would be their way out of it. */
export const changesAccess = (form: UserForm): boolean =>
  canManageUsers() &&
  (Boolean(form.pin.trim()) || roleFor(form) !== (findRow('cal_users', form.id)?.role ?? 'staff'));

/**
 * Whether this makes another account the first administrator's with a PIN. From then on only such a one counts, and who has
 * none himself would be locked out.
 */
export function needsOwnPinFirst(form: UserForm): boolean {
  const { currentUser } = state;
  const hasPin = form.pin.trim() || findRow('cal_users', form.id)?.pin_code;
  return (
    canManageUsers() &&
    !currentUser!.pin_code &&
    form.id !== currentUser!.id &&
    roleFor(form) === 'admin' &&
    Boolean(hasPin)
  );
}

function rowFrom(form: UserForm, existing: WorkspaceUser | undefined): WorkspaceUser {
  const rights = canManageUsers() ? form : userForm(existing);
  const role = roleFor(rights);
  const pin = form.pin.trim();
  return {
    ...(existing ?? { id: form.id || uuid(), workspace_id: state.workspaceId, created_at: now() }),
    name: form.name.trim(),
    department: form.department.trim() || '일반',
    role,
    can_view_finance: role === 'admin' || role === 'manager' || rights.canViewFinance,
    // Empty stands for the role's default PIN.
    pin_code: pin ? hashPin(pin) : (existing?.pin_code ?? ''),
    email: form.email.trim(),
    morning_mail_time: form.morningTime || '08:30',
    color: form.color || '#3b82f6',
    morning_mail_enabled: form.morningMail,
    pre_alert_mail_enabled: form.preAlertMail,
    is_active: true,
  };
}

/** The title of a note or chat message that names a member by the old name, with the new one. */
export const withNewName =
  slot<(memo: Memo, before: string, name: string) => string | undefined>('withNewName');

/** Two members with one name would see and rewrite each other's rows. */
const isNameTaken = (name: string, stored: WorkspaceUser | undefined) =>
  name !== stored?.name && state.users.some((user) => user.id !== stored?.id && user.name?.trim() === name);

const isPrivate = ({ scope }: { scope?: string }) => ['personal', 'dm', 'chat'].includes(scope ?? '');

/** Who has left the firm under this name last, and has private words here. Entered with that id, they have them again. */
export function formerMember(name: string): { id: string; lastWords: string } | undefined {
  const isTheirs = (row: CalendarEvent | Memo) =>
    isPrivate(row) &&
    row.owner_name?.trim() === name.trim() &&
    isValidUuidStr(row.owner_id) &&
    !findRow('cal_users', row.owner_id);
  const [last] = [...state.events, ...state.memos]
    .filter(isTheirs)
    .sort((a, b) => instant(b.created_at) - instant(a.created_at));
  return last && { id: last.owner_id!, lastWords: formatDateYMD(instant(last.created_at)) };
}

/** What carries a member's name, under the new one. */
export function renamedRows(before: WorkspaceUser | undefined, name: string) {
  if (!before?.name || before.name === name) return {};
  const rename = <T extends { owner_id?: string | null; owner_name?: string }>(rows: readonly T[]) =>
    rows.filter((row) => isOwner(row, before)).map((row) => ({ ...row, owner_name: name }));
  // What a viewer may not change follows on the next device of somebody else.
  const events = rename(state.events).filter((event) => mayChangeRow('cal_events', event));
  const written = new Map<string, Memo>(rename(state.memos).map((memo) => [memo.id, memo]));
  for (const memo of state.memos) {
    const title = withNewName(memo, before.name, name);
    if (title) written.set(memo.id, { ...(written.get(memo.id) ?? memo), title });
  }
  return { cal_events: events, cal_memos: [...written.values()] };
}

/** Rights that were taken away lock the money at once. Only a PIN or a login unlocks it. */
function followOwnRights(user: WorkspaceUser): void {
  if (!isCurrent(user)) return;
  if (!hasOfficeRights(user)) setFinanceLockMode('locked');
  announceRights();
}

/** Why the form can't be saved as it is. */
export function formRefusal(form: UserForm): string | undefined {
  const stored = findRow('cal_users', form.id);
  const pin = form.pin.trim();
  return (
    editRefusal(stored) ||
    (!form.name.trim() && '직원 이름을 입력해 주세요.') ||
    (isNameTaken(form.name.trim(), stored) &&
      '같은 이름의 직원이 이미 있습니다. 구분할 수 있는 다른 이름을 입력해 주세요.') ||
    (pin && lengthRefusal(pin)) ||
    (canManageUsers() && opensOtherRights(pin, { id: form.id, role: roleFor(form) }) && SAME_PIN) ||
    undefined
  );
}

/** True when it was saved; otherwise the user has been told why not. */
export async function saveUser(form: UserForm): Promise<boolean> {
  const refusal = formRefusal(form);
  if (refusal) return refuse(refusal);
  const stored = findRow('cal_users', form.id);
  const pin = form.pin.trim();
  const before = stored && withHashedPin(stored);
  const user = rowFrom(form, before);
  const reason = stored && user.role !== 'admin' && whyAdminStays(stored);
  if (reason) return refuse(reason);
  // The cloud keeps who locks whom out from a device that has only the code.
  const [wasAdmin, isAdmin] = [before?.role === 'admin', user.role === 'admin'];
  if (((pin && isAdmin) || (wasAdmin && !isAdmin)) && !requireKeys()) return false;
  if (pin) replaceFinancePin(before?.pin_code, user.pin_code!);
  if (isCurrent(user)) {
    writeLocal('zodaz_user_name', user.name);
    if (pin) notePinEntered(user);
  }
  const saving = commitRows({ cal_users: [user], ...renamedRows(before, user.name) }, { append: true });
  followOwnRights(user);
  if ((await saving) === 'failed') return false;
  const title = before ? `${user.name} (${user.morning_mail_time})` : `직원 등록: ${user.name}`;
  void recordAudit(before ? 'USER_CHANGE' : 'CREATE', 'user', user.id, title, before, user);
  const right = user.can_view_finance ? '💰매출·견적 열람가능' : '🔒일정전용/매출숨김';
  showToast(`✅ '${user.name}' 계정의 이름·권한(${right})이 저장되었습니다.`, 'success');
  const hadRights = before && hasOfficeRights(before);
  if (hasOfficeRights(user) && !hadRights) askForFirstPin(user);
  if (!hasOfficeRights(user) && (!before || hadRights)) askForOwnersPin();
  return true;
}

/** Until there is one, whoever sits at this PC can log in as its owner. */
function askForOwnersPin(): void {
  if (canUnlockFinance()) return;
  showToast(
    '🔑 대표님 PIN 번호가 아직 없어, 이 PC에서는 누구나 대표 계정으로 들어갈 수 있습니다. 위쪽의 [👑 매출·견적 열람중]을 눌러 정해 주세요.',
    'warn',
  );
}

/** On a staff device the right takes effect with the account's own PIN, which only an administrator can set first. */
function askForFirstPin(user: WorkspaceUser): void {
  if (user.pin_code || isCurrent(user)) return;
  showToast(`🔑 [${user.name}] 직원이 자기 기기에서 열람하려면 [이름·권한 설정]에서 PIN 번호를 정해 주세요.`);
}

export const toggleUserFinancePermissionQuick = command(
  'toggleUserFinancePermissionQuick',
  async (id: string): Promise<void> => {
    if (!canManageUsers()) return showToast(NEEDS_ADMIN_LOGIN, 'warn');
    // In the staff mode of the owner's PC anybody may sit there.
    const retry = () => toggleUserFinancePermissionQuick(id);
    if (!requireFinance('직원 매출·견적 열람 권한 변경', retry)) return;
    const before = findRow('cal_users', id);
    // An administrator holds the right by role.
    if (!before || before.role === 'admin') return;
    const isGranted = !hasOfficeRights(before);
    // The right makes a manager, who changes the firm's jobs; taken back, it would leave an employee, who does so too.
    if (isGranted && before.role === 'viewer') return showToast(ONLY_READS, 'warn');
    const role = isGranted ? 'manager' : before.role === 'manager' ? 'staff' : before.role;
    const user: WorkspaceUser = { ...withHashedPin(before), role, can_view_finance: isGranted };
    const saving = commitRows({ cal_users: [user] });
    followOwnRights(user);
    if ((await saving) === 'failed') return;
    const change = `매출·견적 열람 권한 ${isGranted ? '부여' : '해제'}`;
    void recordAudit('USER_CHANGE', 'user', id, `${user.name} (${change})`, before, user);
    showToast(
      isGranted
        ? `💰 [${user.name}] 직원에게 견적서·거래명세서·매출 장부 열람 권한이 부여되었습니다!`
        : `🔒 [${user.name}] 직원의 견적서·거래명세서·매출 열람이 제한되었습니다. (일정·현장정보만 공유)`,
      'success',
    );
    if (isGranted) askForFirstPin(user);
    else askForOwnersPin();
  },
);

export const canDeleteUsers = () => canManageUsers() && activeUsers().length > 1;

/** Whether the account is gone. */
export async function removeUser(id: string): Promise<boolean> {
  const user = findRow('cal_users', id);
  if (!user || !canDeleteUsers() || whyAdminStays(user)) return false;
  if (user.role === 'admin' && !requireKeys()) return false;
  void recordAudit('DELETE', 'user', id, `직원 삭제: ${user.name}`, withHashedPin(user));
  const attended = state.events
    .filter((event) => event.attendees?.includes(id))
    .map((event) => ({ ...event, attendees: event.attendees!.filter((each) => each !== id) }));
  // First, because whoever deletes their own account may change nothing afterwards.
  if ((await commitRows({ cal_events: attended })) === 'failed') return false;
  if ((await removeRows('cal_users', [id])) === 'failed') return false;
  showToast(`🗑️ ${user.name} 계정이 삭제되었습니다. (참석자 목록에서도 제거됨)`);
  return true;
}
