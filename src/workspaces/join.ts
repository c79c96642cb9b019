/** The way into a workspace: by its code, by an invitation, or into a new one. */
import { hasWork } from '../backups/whose';
import { deskLeft, deskTaken, workspaceChanged } from '../core/app-events';
import { command } from '../core/command';
import { commitRows, findRow } from '../core/data/rows';
import { writeLocal } from '../core/device/local-storage';
import { emitter } from '../core/emitter';
import { observable } from '../core/observable';
import { refuse } from '../core/refuse';
import { DEFAULT_USER_NAME } from '../core/seed';
import { slot } from '../core/slot';
import { state } from '../core/state';
import { workspacesHere } from '../core/store/local-copy';
import {
  type Admission,
  buildClient,
  initSupabaseConnection,
  isInvitedStaff,
  isStaffDevice,
  messageOf,
  openWorkspace,
} from '../core/sync';
import { FOUNDER_IS_GONE, rememberStanding, setsFirstPin, wantsNewPin } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { hasUnsavedWork } from '../core/user/desk';
import {
  announceRights,
  hasFinancePermission,
  hasOfficeRights,
  lockFinance,
  requireFinance,
} from '../core/user/rights';
import { activeUsers } from '../core/user/roles';
import { untilFirmIsDone } from '../core/user/work-under-way';
import { now } from '../core/values/dates';
import { uuid } from '../core/values/ids';
import { renamedRows } from '../people/accounts';
import {
  followUsers,
  forgetPins,
  isLoggedOut,
  isProven,
  mayTakeNameWithoutPin,
  NEW_PIN_FIRST,
  NOBODY,
  rememberedUserId,
  setCurrentUser,
  wasUserRemoved,
} from '../people/device-user';
import { administrators, forgetMasterPin, hasLoginPin, withHashedPin } from '../people/pins';
import { syncQuoteSupplierConfigWithCloud } from '../profile/sync';
import { hasPins, packBelongings } from './bring-along';
import { readPasscode, reasonOf, setPasscode, workspaceExists } from './cloud';
import { cleanCode, codeAsFounded, FORMER_CODE } from './codes';
import { type DeviceRole, rememberRole, setDeviceRole } from './device-role';
import { enterWorkspace, presentWorkspace, userLeftIn, type Workspace } from './enter';

/** What an invitation makes of the device; without one it stays what it is. */
export type InvitedRole = 'staff' | 'admin' | '';

export const REFUSALS: Partial<Record<Admission['status'], string>> = {
  wrong_passcode: '🔒 이 방은 비밀번호가 설정되어 있습니다. 올바른 비밀번호를 입력해 주세요.',
  not_found:
    '❌ 존재하지 않는 회사 전용코드입니다. 초대 링크나 직원 기기로는 새 회사 캘린더를 만들 수 없으니, 대표님께 코드를 확인해 주세요.',
  too_many_tries: '🔒 회사 전용코드나 비밀번호를 여러 번 잘못 입력했습니다. 5분 뒤에 다시 시도해 주세요.',
};
const FAILED =
  '회사 캘린더를 열지 못했습니다. 인터넷 연결과 이 기기의 저장 공간을 확인한 뒤 다시 시도해 주세요.';
const NOT_SHARED =
  '☁️ 클라우드 주소가 설정되지 않아 이 기기에만 저장됩니다. 다른 기기와 함께 쓰려면 클라우드를 먼저 설정해 주세요.';
const REMOVED = '이 기기에서 쓰던 직원 계정이 삭제되었습니다. 다른 계정은 PIN 번호로 로그인해 주세요.';
const ONLY_READS = '열람 전용 계정에서 다른 직원의 이름으로 바꾸려면 그 계정의 PIN 번호로 로그인해 주세요.';
const NO_ADMIN_PIN =
  '대표/관리자 PIN 번호가 아직 없어 이 기기를 대표용으로 바꿀 수 없습니다. 대표님 기기에서 먼저 PIN 번호를 정해 주세요.';

export const WORKSPACE_MODAL = 'workspace-modal';

/** The cloud hasn't let the device in. */
export const joinRefused = emitter<Admission['status']>();
/** What was typed in the screen that asked for the workspace has been read. */
export const movingIn = emitter();
/** The name of the firm that is being loaded, else empty. What is typed meanwhile would belong to nobody. */
export const openingFirm = observable('');
/** An invitation names this member, whose PIN the device has to enter first. */
export const memberPinWanted = emitter<string>();
/** A staff device has come in without a name that tells its user from the others. */
export const nameWanted = emitter();
/** An admin link has led into the workspace and waits for the PIN. The value is the link's user name. */
export const adminPinWanted = emitter<string>();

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

/** Older invitations carry this name for whoever scans them. */
export const ANYBODY = '직원';

export const findByName = (name: string) => activeUsers().find((user) => user.name === name);

/** On a staff device nobody becomes this member by the name alone. */
export const needsPin = (user: WorkspaceUser) => Boolean(user.pin_code) || hasOfficeRights(user);

/**
 * The user that this device has been so far, or has generated for a new workspace: it gets the new name. Everybody
 * else may be at work on another device, and two would become one person.
 */
function userToRename(active: readonly WorkspaceUser[], isStaff: boolean, lastUserId: string | null) {
  const last = active.find((user) => user.id === lastUserId);
  if (last && last.name !== ANYBODY && !(isStaff && needsPin(last))) return last;
  return isStaff ? undefined : active.find((user) => user._isSeed);
}

function takeUser(name: string, isStaff: boolean, lastUserId: string | null): WorkspaceUser {
  const known = findByName(name);
  if (known) return known;
  const renamed = userToRename(activeUsers(), isStaff, lastUserId);
  const user = renamed ? { ...withHashedPin(renamed), name } : newUser(name, isStaff);
  // What can't be sent now stays pending and goes with the next connection.
  void commitRows({ cal_users: [user], ...renamedRows(renamed, name) }, { append: true });
  return user;
}

/** What was entered in another calendar is out of sight now. Whoever comes here for the first time reads how to get back to it. */
let wayBack = '';

function finishJoin(user: WorkspaceUser): void {
  if (user !== NOBODY) writeLocal('zodaz_user_name', user.name);
  setCurrentUser(user);
  showToast(
    `🏠 '${state.workspaceName}' (코드: ${state.workspaceId}) 회사 캘린더에 연결되었습니다!${wayBack}`,
    'success',
  );
  if (buildClient()) return;
  showToast(NOT_SHARED, 'warn');
  // Without a cloud, no reload follows that would settle whose profile this is.
  syncQuoteSupplierConfigWithCloud();
}

/** Whoever becomes an administrator by another one's PIN chooses one of his own, and logs in with it. */
export const logInWithNewPin = slot<(user: WorkspaceUser) => Promise<boolean>>('logInWithNewPin');

/** The last step of an admin link, after `admin` has entered his PIN. A link that names nobody stands for him. */
export async function becomeOwnerDevice(userName: string, admin: WorkspaceUser | undefined): Promise<void> {
  setDeviceRole('boss');
  const user =
    !userName && admin ? admin : takeUser(userName || DEFAULT_USER_NAME, false, rememberedUserId());
  writeLocal('zodaz_member_name', user.name);
  if (!admin?.pin_code || user.id === admin.id || !hasOfficeRights(user)) return finishJoin(user);
  if (user.pin_code) {
    finishJoin(NOBODY);
    return memberPinWanted.emit(user.id);
  }
  const isIn = await logInWithNewPin(user);
  finishJoin(isIn ? (findRow('cal_users', user.id) ?? user) : admin);
}

const NO_PASSCODE_HERE = `🔓 이 회사 캘린더에는 비밀번호가 없고, 이 기기에서는 정할 수 없습니다. 비밀번호는 회사 캘린더를 처음 만든 기기에서 정해 주세요. ${FOUNDER_IS_GONE} 그대로 들어가려면 비밀번호 칸을 비우고 다시 눌러 주세요.`;
const OTHER_PASSCODE =
  '🔒 이 회사 캘린더에는 이미 다른 비밀번호가 있습니다. 바꾸려면 위쪽 칸에 새 비밀번호를 넣고 [🔒 비밀번호 저장/변경]을 눌러 주세요.';

/**
 * Whoever types a passcode for a workspace of their own means it to be the one. It is set before anybody hears that the
 * calendar is ready; false when it isn't, which the user has been told.
 */
async function protect({ id, passcode }: Workspace, admission: Admission): Promise<boolean> {
  if (admission.status !== 'opened' || admission.role !== 'owner') return true;
  if (admission.has_passcode) {
    if (id !== state.workspaceId || (await readPasscode(id)) === passcode) return true;
    return refuse(OTHER_PASSCODE);
  }
  if (admission.holds_keys === false) return refuse(NO_PASSCODE_HERE);
  if (!requireFinance('회사 전용코드 비밀번호 설정')) return false;
  try {
    await setPasscode(id, passcode);
    return true;
  } catch (error) {
    return refuse(`회사 비밀번호를 정하지 못했습니다. ${reasonOf(error)}`, 'error');
  }
}

/** The workspace as the cloud knows it; undefined when it has refused, which the user has been told. */
async function seekAdmission(wish: Workspace, asStaff: boolean, isInvited: boolean) {
  if (!buildClient())
    return { workspace: wish, isOwner: !asStaff, isNew: !workspacesHere().includes(wish.id) };
  const { id, name, passcode } = wish;
  // A link leads to somebody's firm, never to a new one.
  const mayCreate = !isInvited || id === state.workspaceId;
  const admission = await openWorkspace(id, { passcode, name, asStaff, mayCreate });
  const refusal = REFUSALS[admission.status];
  if (refusal) {
    showToast(refusal, 'error');
    joinRefused.emit(admission.status);
    return undefined;
  }
  rememberStanding(id, admission);
  if (passcode && !isInvited && !(await protect(wish, admission))) return undefined;
  // A member gets in without the passcode, but its invitations need the right one.
  const present = await readPasscode(id);
  const known = id === state.workspaceId ? state.workspacePasscode : '';
  const workspace = {
    id,
    name: admission.name || name || '공유 달력',
    passcode: present || passcode || known,
  };
  return {
    workspace,
    isOwner: !asStaff && admission.role === 'owner',
    isNew: admission.status === 'created',
  };
}

/**
 * Enters the workspace and loads it. Without the firm's own list of users nobody can tell who works here:
 * when the connection breaks meanwhile, the device goes back.
 */
async function load(workspace: Workspace, role: DeviceRole | undefined, asStranger: boolean): Promise<void> {
  await untilFirmIsDone();
  const before = presentWorkspace();
  const takeRoleBack = rememberRole();
  movingIn.emit();
  deskLeft.emit();
  openingFirm.set(workspace.name || workspace.id);
  // Rights are lowered before any row of the workspace is shown, and raised only when the last one is left.
  if (role && role !== 'none') setDeviceRole(role);
  try {
    await enterWorkspace(workspace, asStranger);
  } catch (error) {
    takeRoleBack();
    throw error;
  }
  if (role === 'none') setDeviceRole(role);
  if ((await initSupabaseConnection()) || !buildClient()) return;
  await enterWorkspace(before);
  takeRoleBack();
  void initSupabaseConnection();
  throw new Error('the connection broke while the workspace was loaded');
}

const moveIn = (...where: Parameters<typeof load>) => load(...where).finally(() => openingFirm.set(''));

/** Everybody who comes by the same invitation would be one person, with one set of private events and messages. */
export const isNobodysName = (name: string) =>
  !name || name === ANYBODY || (name === DEFAULT_USER_NAME && !findByName(name));

/** The last step of a staff device: it takes the account of this name, or a new one. */
export function joinAsStaff(name: string, lastUserId = rememberedUserId()) {
  const named = findByName(name);
  // Staff who open the calendar by their link every day enter their PIN once.
  if (named && named.id === lastUserId && isProven(named) && !hasOfficeRights(named))
    return finishJoin(named);
  forgetPins();
  if (!mayTakeNameWithoutPin(name))
    showToast(wantsNewPin() ? NEW_PIN_FIRST : wasUserRemoved() ? REMOVED : ONLY_READS, 'warn');
  else if (isNobodysName(name)) {
    finishJoin(NOBODY);
    nameWanted.emit();
  } else if (named && needsPin(named)) {
    finishJoin(NOBODY);
    memberPinWanted.emit(named.id);
  } else finishJoin(takeUser(name, true, lastUserId));
}

/** A new colleague at the owner's old PC types a name too, and would get the owner's account with all that is in it. */
export const isRenamed = slot<(last: WorkspaceUser, name: string) => Promise<boolean>>('isRenamed');

/**
 * With the money locked a colleague may work at the owner's PC, and a typed name is no login. Nor does whoever was
 * logged out come back as a new administrator.
 */
async function joinAsOwner(name: string, lastUserId: string | null): Promise<void> {
  const named = findByName(name);
  const isOther = named && lastUserId && named.id !== lastUserId;
  if (isOther && hasLoginPin(named) && !hasFinancePermission()) return memberPinWanted.emit(named.id);
  if (!named && isLoggedOut() && administrators().some(({ pin_code }) => pin_code))
    return memberPinWanted.emit('');
  const last = named ? undefined : userToRename(activeUsers(), false, lastUserId);
  const isNamed = last && !last._isSeed && last.name !== DEFAULT_USER_NAME;
  if (isNamed && (await isRenamed(last, name)) === false)
    return finishJoin(findRow('cal_users', last.id) ?? last);
  finishJoin(takeUser(name, false, lastUserId));
}

async function join(
  typed: Workspace,
  userName: string,
  role: InvitedRole,
  isInvited: boolean,
): Promise<void> {
  if (!typed.id) return showToast('회사 전용코드를 입력해 주세요.', 'warn');
  const wish = { ...typed, id: await codeAsFounded(typed.id) };
  const asStaff = role === 'staff' || isInvitedStaff();
  const admitted = await seekAdmission(wish, asStaff, isInvited);
  if (!admitted) return;
  const isSameWorkspace = wish.id === state.workspaceId;
  const lastUserId = isSameWorkspace ? rememberedUserId() : null;
  // A workspace that is new on this device generates its first user under this name.
  if (admitted.isOwner) writeLocal('zodaz_user_name', userName || DEFAULT_USER_NAME);
  const staffRole = asStaff ? 'staff' : 'staff-by-cloud';
  const former = state.workspaceId;
  const isWorthReturning = !isSameWorkspace && (hasWork(state) || hasUnsavedWork());
  const isFirstVisit = !workspacesHere().includes(wish.id);
  // His name in the form is the one of the calendar that he leaves. A new program's user may be a new colleague.
  const isStranger = !isSameWorkspace && !role && !admitted.isNew && (!isFirstVisit || hasPins());
  const unpack = isFirstVisit ? packBelongings() : undefined;
  await moveIn(
    admitted.workspace,
    !admitted.isOwner ? staffRole : isStaffDevice() ? 'none' : undefined,
    isStranger,
  );
  unpack?.();
  if (isWorthReturning) writeLocal(FORMER_CODE, former);
  wayBack =
    isWorthReturning && isFirstVisit
      ? ` 지금까지 적으신 일정은 이전 캘린더에 그대로 있습니다. 위쪽의 🏠 단추를 누르고 회사 전용코드 칸에 '${former}'를 넣으면 돌아갑니다.`
      : '';
  // Another firm's staff link takes nobody the calendar that he has founded here: no PIN would let him in.
  const isFounder = role !== 'staff' && setsFirstPin();
  if (isFounder && isStaffDevice()) setDeviceRole('none');
  const isStaff = !admitted.isOwner && !isFounder;
  // What unlocked the last firm's money must not unlock this one's.
  if (isStaff && !isSameWorkspace) forgetMasterPin();

  if (role === 'admin') {
    if (administrators().some(hasLoginPin)) adminPinWanted.emit(userName);
    else if (isStaff) showToast(NO_ADMIN_PIN, 'warn');
    else await becomeOwnerDevice(userName, administrators()[0]);
    return;
  }
  const lastId = lastUserId ?? userLeftIn(wish.id);
  // Whoever types no name comes back as who left.
  const last = activeUsers().find(({ id }) => id === lastId);
  if (isStaff) lockFinance();
  if (isStranger && !(last && !hasLoginPin(last))) {
    forgetPins();
    finishJoin(NOBODY);
    return memberPinWanted.emit((last ?? findByName(userName))?.id ?? '');
  }
  const name = isStranger ? '' : userName;
  if (!isStaff) return joinAsOwner(name || last?.name || DEFAULT_USER_NAME, lastId);
  // A link may have been opened by somebody else.
  joinAsStaff(name || (role ? '' : (last?.name ?? '')), lastUserId);
}

/** A mistyped code would found a new firm, and the one with all the work is out of sight. */
export async function wouldFoundAnother(typed: string): Promise<boolean> {
  try {
    const code = await codeAsFounded(typed);
    if (!code || code === state.workspaceId || isInvitedStaff()) return false;
    if (workspacesHere().includes(code)) return false;
    return !buildClient() || !(await workspaceExists(code));
  } catch {
    // The join itself says what is wrong.
    return false;
  }
}

let last: Promise<void> = Promise.resolve();

/** Never rejects: what went wrong is told, and the device stays where it was. One join after the other. */
export const applyWorkspaceSwitch = command(
  'applyWorkspaceSwitch',
  (
    code: string,
    workspaceName = '',
    passcode = '',
    userName = '',
    role: InvitedRole = '',
    isInvited = role !== '',
  ): Promise<void> => {
    const wish = { id: cleanCode(code), name: workspaceName.trim(), passcode: passcode.trim() };
    last = last
      .then(() => join(wish, userName.trim(), role, isInvited))
      .catch((error) => {
        console.warn('Workspace switch:', messageOf(error));
        showToast(FAILED, 'error');
      })
      .finally(() => {
        followUsers();
        workspaceChanged.emit();
        deskTaken.emit();
        announceRights();
      });
    return last;
  },
);
