/*
 * Lets a member's account be created, edited and deleted through one dialog. Opening fills a
 * single module-wide draft from the stored row, the fields write into it, and saving leads it
 * through a series of checks and questions before saveUser gets it. An unanswered or declined
 * question ends the series and leaves the dialog open. Deleting has its own series and can end
 * with the offer to change the firm's password.
 */
import { callCommand, command } from '../core/command';
import { findRow } from '../core/data/rows';
import { state } from '../core/state';
import { cloud } from '../core/sync';
import { showToast } from '../core/toast';
import type { Role, WorkspaceUser } from '../core/types';
import { holds } from '../core/user/desk';
import { canManageUsers, requireFinance } from '../core/user/rights';
import { ROLES } from '../core/user/roles';
import { safeColor } from '../core/values/colors';
import {
  askWhichWay,
  Button,
  Checkbox,
  closeModal,
  confirmAction,
  createDraft,
  EmailInput,
  Field,
  FormGrid,
  Hint,
  Modal,
  ModalContent,
  Select,
  Spacer,
  Stack,
  showModal,
  singleFlight,
  TextInput,
  Toolbar,
  useObservable,
} from '../ui';
import {
  canDeleteUsers,
  changesAccess,
  editRefusal,
  formerMember,
  formRefusal,
  isCurrent,
  needsOwnPinFirst,
  removeUser,
  roleFor,
  saveUser,
  type UserForm,
  userForm,
  whyAdminStays,
} from './accounts';
import { askForPin, isTypedAgain } from './new-pin';
import { MAX_PIN_LENGTH } from './pins';

export const USER_MODAL = 'user-modal';

/**
 * One draft serves every opening, so it is reset both when the dialog opens and when it closes.
 */
const draft = createDraft(userForm());
holds([draft.keep]);

/**
 * The choices follow the order of ROLES. Object.entries gives its keys as plain strings, hence the
 * cast.
 */
const ROLE_OPTIONS = Object.entries(ROLES).map(([role, { option }]) => ({
  value: role as Role,
  label: option,
}));

/** Has the cursor when the form opens. */
let firstField: 'name' | 'pin' = 'name';

/** For a new user when the id names nobody. */
export const openUserModal = command('openUserModal', (id?: string | null, first?: 'pin') => {
  const user = findRow('cal_users', id);
  // Asked before the draft is touched, so a refused opening changes nothing.
  const refusal = editRefusal(user);
  if (refusal) return showToast(refusal, 'warn');
  draft.reset(userForm(user));
  // Set before the dialog is shown, because the fields read it for autofocus while drawing. The
  // fallback also undoes an earlier opening that began at the PIN.
  firstField = first ?? 'name';
  showModal(USER_MODAL);
});

/**
 * A role brings its finance right with it: admin and manager get it, staff and viewer lose it. The
 * checkbox works the other way round and derives the role through roleFor.
 */
const onUserRoleSelectChange = command('onUserRoleSelectChange', (role: Role) =>
  draft.set({ role, canViewFinance: role === 'admin' || role === 'manager' }),
);

/** The form, with what was changed elsewhere meanwhile where nothing was typed here: a new name, or another role. */
function typedForm(): UserForm {
  const stored = findRow('cal_users', draft.get().id);
  // Typed values come last in the spread and so win over stored ones. If only the email was typed
  // here while the name was changed elsewhere, the result has the new name and the typed email. A
  // new user has no row, so the draft is taken whole.
  return stored ? { ...userForm(stored), ...draft.typed() } : draft.get();
}

/** Only who has left and comes back reads on in the private words that were written under the name. */
async function withFormerId(form: UserForm): Promise<UserForm | undefined> {
  // An existing account has an id and is never asked about. Only a new one whose name matches a
  // former member leads to the question.
  const former = form.id ? undefined : formerMember(form.name);
  if (!former) return form;
  const answer = await askWhichWay({
    title: '👤 전에 계시던 분인가요?',
    text: `전에 계시던 '${form.name.trim()}'님의 개인 일정·메모·쪽지가 남아 있습니다. (마지막 ${former.lastWords})\n같은 분이면 이어서 보시고, 다른 분이면 그 내용을 볼 수 없습니다.`,
    choices: { other: '다른 분', same: '같은 분' },
    isEven: true,
  });
  // No answer gives undefined, and the save stops. 'same' continues under the former id; 'other'
  // keeps the id empty, so that a new account is made.
  return answer && { ...form, id: answer === 'same' ? former.id : '' };
}

/** What whoever manages the firm no longer sees in another role. */
const LOSSES: Record<Exclude<Role, 'admin'>, string> = {
  manager: '직원 권한과 회사 비밀번호, 백업',
  staff: '매출·견적·장부와 직원 권한, 백업',
  viewer: '매출·견적·장부와 직원 권한, 백업',
};

async function mayLowerOneself(form: UserForm): Promise<boolean> {
  // Taken from roleFor and not from form.role, because the finance right also counts towards the
  // role.
  const role = roleFor(form);
  const stored = findRow('cal_users', form.id);
  // The question is only for a current administrator who is really about to lose that role. A new
  // account, somebody else's account or an unchanged role passes without it, and so does an
  // administrator for whom whyAdminStays gives a reason.
  if (!stored || !isCurrent(stored) || stored.role !== 'admin' || role === 'admin' || whyAdminStays(stored))
    return true;
  return confirmAction({
    title: '⚠️ 본인 계정입니다',
    text: `본인의 권한을 [${ROLES[role].option}](으)로 낮춥니다. 저장하면 ${LOSSES[role]}을 더 볼 수 없고, 다른 대표/관리자만 되돌릴 수 있습니다.`,
    danger: true,
    confirmLabel: '내 권한 낮추기',
  });
}

async function setOwnPin(): Promise<boolean> {
  // Expects somebody to be logged in.
  const user = state.currentUser!;
  const text = `다른 대표/관리자에게 PIN 번호가 생기면 PIN 번호가 없는 대표님은 직원모드가 됩니다. ${user.name}님이 쓸 PIN 번호(4~${MAX_PIN_LENGTH}자리)를 먼저 정해 주세요.`;
  const pin = await askForPin(user, '🔑 본인 PIN 번호 먼저', text);
  // Built from one's own stored row and not from the open form, which may belong to somebody else;
  // only the PIN differs. Giving up at the PIN dialog counts as false and stops the outer save.
  return pin !== undefined && saveUser({ ...userForm(findRow('cal_users', user.id)), pin });
}

const saveUserFromModal = command(
  'saveUserFromModal',
  singleFlight(async () => {
    const form = typedForm();
    // This run ends here. The callback starts the whole save again from the top, so the form is
    // read and checked anew.
    if (changesAccess(form) && !requireFinance('직원 권한 · PIN 번호 변경', () => saveUserFromModal()))
      return;
    // Comes before the questions, so nobody answers dialogs for a form that is refused anyway.
    const refusal = formRefusal(form);
    if (refusal) return showToast(refusal, 'warn');
    // A blank PIN keeps the present one, so there is nothing to type again.
    if (form.pin.trim() && !(await isTypedAgain(form.pin))) return;
    // One's own PIN is asked for only after the lowering is confirmed, and it is saved at once.
    // Cancelling the question about a former member afterwards does not take it back.
    if (!(await mayLowerOneself(form)) || (needsOwnPinFirst(form) && !(await setOwnPin()))) return;
    const known = await withFormerId(form);
    // Closes only after a successful save; otherwise the typed values stay in the dialog.
    if (known && (await saveUser(known))) closeModal(USER_MODAL);
  }),
);

/** The device of somebody who has left goes on showing the firm's jobs and its clients' numbers. */
async function offerNewPasscode({ name, role }: WorkspaceUser): Promise<void> {
  const text = [
    `${name}님의 휴대폰과 PC는 닫혔습니다. 하지만 ${state.workspacePasscode ? '지금 회사 비밀번호를' : '회사 전용코드를'} 알면 다시 들어올 수 있습니다.`,
    '회사 비밀번호를 바꿔 주세요. 다른 직원들은 새 비밀번호를 한 번만 입력하면 됩니다.',
    // Whoever came by the admin link knows an administrator's PIN.
    ...(role === 'admin' ? ['관리자였던 분은 대표 PIN 번호도 알 수 있으니, PIN 번호도 바꿔 주세요.'] : []),
  ].join('\n');
  const labels = { confirmLabel: '비밀번호 바꾸기', cancelLabel: '나중에' };
  if (await confirmAction({ title: '🔐 퇴사자의 기기 잠그기', text, ...labels }))
    callCommand('openWorkspaceModal');
}

export const deleteUserAccountQuick = command('deleteUserAccountQuick', async (id: string): Promise<void> => {
  const user = findRow('cal_users', id);
  if (!user || !canManageUsers()) return;
  if (!canDeleteUsers()) return showToast('마지막 1명의 계정은 삭제할 수 없습니다.', 'warn');
  const reason = whyAdminStays(user);
  if (reason) return showToast(reason, 'warn');
  // The callback begins again with the same id, so the row and all the conditions above are
  // checked afresh.
  if (!requireFinance('직원 계정 삭제', () => deleteUserAccountQuick(id))) return;
  // Deleting one's own account takes away everything a lowered role would and logs out as well, so
  // it gets its own warning. It borrows the list of losses from staff.
  const question = isCurrent(user)
    ? {
        title: '⚠️ 본인 계정입니다',
        text: `지금 로그인한 본인 계정 [${user.name}]을(를) 삭제합니다. 삭제하면 바로 로그아웃되어 ${LOSSES.staff}, 본인의 개인 일정과 메모를 더 볼 수 없고, 다른 대표/관리자만 다시 등록할 수 있습니다.`,
        confirmLabel: '내 계정 삭제',
      }
    : {
        text: `[${user.name}] 직원/참석자를 삭제하시겠습니까?\n삭제하면 참석자 선택 목록에서도 즉시 제거됩니다.`,
        confirmLabel: '삭제',
      };
  if (!(await confirmAction({ ...question, danger: true }))) return;
  // Waits for the confirmation, so declining leaves the form as it was. The table's delete button
  // comes this way too, without the dialog being open.
  closeModal(USER_MODAL);
  const isGone = await removeUser(id);
  // The rights are checked again because whoever deleted their own account may have lost them by
  // now. user was read before the removal and still supplies the name and role. The offer is not
  // awaited, so the command ends without it.
  if (isGone && cloud.raw && canManageUsers()) void offerNewPasscode(user);
});

/**
 * Role and finance box steer each other: a chosen role sets the box, and the box sets the role.
 * Both are disabled for those who can't manage users, and the box also for an administrator, whose
 * right comes with the role.
 */
function UserFields() {
  const { id, role, canViewFinance, color } = useObservable(draft);
  const setsRights = canManageUsers();
  // Without the right, a viewer is one again.
  const own = findRow('cal_users', id)?.role === 'viewer' && role === 'manager' ? 'viewer' : role;
  const footer = (
    <>
      {id && canDeleteUsers() && (
        <Button id="btn-delete-user" variant="danger" onClick={() => deleteUserAccountQuick(id)}>
          삭제
        </Button>
      )}
      <Spacer />
      <Button onClick={() => closeModal(USER_MODAL)}>취소</Button>
      <Button id="btn-save-user" variant="primary" onClick={() => saveUserFromModal()}>
        저장
      </Button>
    </>
  );
  return (
    <ModalContent title="👤 이름·권한 및 발송 시간 설정" footer={footer}>
      <input id="usr-id" type="hidden" value={id} />
      <FormGrid>
        <Field id="usr-name" label="이름 / 호칭 (언제든 변경 가능) *">
          <TextInput {...draft.bind('name')} autofocus={firstField === 'name'} />
        </Field>
        <Field id="usr-dept" label="부서/직책">
          <TextInput {...draft.bind('department')} placeholder="일반" />
        </Field>
        <Field id="usr-role" label="권한 등급" span="full">
          <Select
            value={role}
            onChange={onUserRoleSelectChange}
            options={ROLE_OPTIONS}
            disabled={!setsRights}
          />
        </Field>
        <Stack class="span-full user-finance-right" gap={1}>
          <Checkbox
            id="usr-can-finance"
            value={canViewFinance}
            onChange={(isGranted) =>
              draft.set({
                canViewFinance: isGranted,
                role: roleFor({ role: own, canViewFinance: isGranted }),
              })
            }
            disabled={!setsRights || role === 'admin'}
          >
            💰 이 계정에게 [견적서 · 거래명세서 · 매출/미수금 장부] 열람 및 발행 권한 부여
          </Checkbox>
          <Hint>
            권한이 없는 직원은 일정, 현장 주소, 연락처, 현장 사진, 체크리스트, 포스트잇만 볼 수 있고 견적
            단가, 거래명세서, 월 매출, 미수금은 보이지 않습니다.
          </Hint>
        </Stack>
        <Field
          id="usr-pin"
          label="로그인 / 권한해제 PIN 번호"
          hint={
            findRow('cal_users', id)?.pin_code
              ? '비워 두면 지금 PIN을 그대로 씁니다.'
              : '아직 정한 PIN이 없습니다.'
          }
        >
          <TextInput
            {...draft.bind('pin')}
            autofocus={firstField === 'pin'}
            type="password"
            autocomplete="new-password"
            placeholder={`4~${MAX_PIN_LENGTH}자리`}
          />
        </Field>
        <Field id="usr-color" label="프로필 색상">
          <TextInput {...draft.bind('color')} value={safeColor(color)} type="color" />
        </Field>
        <Field id="usr-email" class="user-mail" label="수신 이메일 주소 (아침 브리핑 & 사전 알림용)">
          <EmailInput {...draft.bind('email')} type="email" />
        </Field>
        <Field id="usr-morning-time" class="user-mail" label="🌅 매일 아침 일정 메일 발송 시각">
          <TextInput {...draft.bind('morningTime')} type="time" />
        </Field>
        <Toolbar class="span-full user-mail-switches">
          <Checkbox id="usr-morning-enabled" {...draft.bind('morningMail')}>
            아침 오늘 일정 메일 수신
          </Checkbox>
          <Checkbox id="usr-pre-enabled" {...draft.bind('preAlertMail')}>
            일정 시작 전 개별 메일 수신
          </Checkbox>
        </Toolbar>
      </FormGrid>
    </ModalContent>
  );
}

/**
 * isDirty is passed as a function, so the dialog can ask at any time whether something would be
 * lost. The reset on closing also removes a typed PIN.
 */
export const UserModal = () => (
  <Modal id={USER_MODAL} class="user-modal" hasChanges={draft.isDirty} onClose={() => draft.reset()}>
    <UserFields />
  </Modal>
);
