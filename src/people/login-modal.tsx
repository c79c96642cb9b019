/*
 * Lets somebody choose their name and type a PIN to become the user of this device, or go on from
 * there to the account forms. The choice and the PIN stand in one draft outside the components, so
 * that a caller can fill in a member before the modal is shown. doLogin hands both to logIn, which
 * decides and reports, and closes the modal only when that returns true. Code that writes in a
 * member's name asks requireLogin first and stops on false.
 */
import { command } from '../core/command';
import { findRow } from '../core/data/rows';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { canManageUsers } from '../core/user/rights';
import { activeUsers, departmentOf, ROLES } from '../core/user/roles';
import { Region } from '../shell/contributions';
import { switchTab } from '../shell/navigation';
import {
  Button,
  Card,
  closeModal,
  createDraft,
  Field,
  Hint,
  Modal,
  ModalContent,
  Notice,
  Select,
  Spacer,
  Stack,
  showModal,
  TextInput,
  Toolbar,
  useObservable,
  useRows,
} from '../ui';
import { editRefusal } from './accounts';
import { bringDeskBack, putDeskAway } from './desk';
import { isLoggedOut, NOBODY, setCurrentUser } from './device-user';
import { ForgottenPin } from './forgotten-pin';
import { logIn, loginRefusal } from './login';
import { hasLoginPin, MAX_PIN_LENGTH } from './pins';
import { openUserModal } from './user-modal';

declare module '../shell/feature' {
  interface Regions {
    /** Under the list of members, for whoever isn't in it. */
    login: object;
  }
}

export const LOGIN_MODAL = 'login-modal';

const draft = createDraft({ userId: '', pin: '' });

/** With this member chosen. */
export function askForLogin(userId: string): void {
  draft.reset({ userId, pin: '' });
  showModal(LOGIN_MODAL);
}

/** Logs the present user out. What was half-typed waits for whoever logs in as this member. */
export function logOutAndAsk(userId: string): void {
  // The order matters: the desk is put away while the leaving member is still the current user,
  // and brought back once NOBODY is. logIn keeps the same order.
  putDeskAway();
  setCurrentUser(NOBODY);
  bringDeskBack();
  askForLogin(userId);
}

/** Whoever hasn't logged in yet names himself: the first of the list is the owner. */
export const openLoginModal = command('openLoginModal', () => askForLogin(state.currentUser?.id ?? ''));

/** For whatever writes in a member's name: false while nobody is logged in, who is then asked to. */
export function requireLogin(): boolean {
  // Nothing waits for the login here: the caller gets false at once, and what it wanted to do has
  // to be started again afterwards.
  if (!isLoggedOut()) return true;
  openLoginModal();
  return false;
}

const doLogin = command('doLogin', () => {
  const { userId, pin } = draft.get();
  const user = findRow('cal_users', userId);
  if (!user) return showToast('직원 목록에서 본인 이름을 선택해 주세요.', 'warn');
  // On a refusal logIn has shown the reason itself, and the modal stays open for another try.
  if (logIn(user, pin.trim())) closeModal(LOGIN_MODAL);
});

/**
 * A role for which ROLES has no login label is shown by its own name in capitals, so 'helper'
 * would read HELPER.
 */
const optionOf = (user: WorkspaceUser) => ({
  value: user.id,
  label: `${user.name} (${departmentOf(user)} · ${ROLES[user.role]?.login ?? user.role.toUpperCase()})`,
});

/**
 * The login modal goes before next opens a modal or a tab of its own. The userId handed to
 * openUserModal comes from the render, so the reset of the draft on closing doesn't touch it.
 */
const leaveFor = (next: () => unknown) => () => {
  closeModal(LOGIN_MODAL);
  next();
};

function LoginForm() {
  const { userId } = useObservable(draft);
  // The result isn't used: the call is there to have the form drawn anew when the members change,
  // since findRow is a plain read.
  useRows('cal_users');
  const selected = findRow('cal_users', userId);
  const footer = (
    <>
      {selected && !editRefusal(selected) && (
        <Button id="btn-edit-selected-user" onClick={leaveFor(() => openUserModal(userId))}>
          ✏️ 선택된 계정 이름·권한 변경
        </Button>
      )}
      <Spacer />
      <Button onClick={() => closeModal(LOGIN_MODAL)}>닫기</Button>
      <Button id="btn-do-login" variant="primary" onClick={() => doLogin()}>
        로그인
      </Button>
    </>
  );
  return (
    <ModalContent title="🔑 직원 로그인 및 계정 전환" footer={footer}>
      <Stack>
        {isLoggedOut() && (
          <Notice tone="warn">이 기기에 로그인한 직원이 없어 공용 일정만 볼 수 있습니다.</Notice>
        )}
        <Hint>본인 이름을 선택하고 PIN 번호를 입력해 주세요.</Hint>
        <Field id="login-user-select" label="직원 선택">
          <Select
            {...draft.bind('userId')}
            options={[
              ...(selected ? [] : [{ value: '', label: '본인 이름 선택' }]),
              ...activeUsers().map(optionOf),
            ]}
          />
        </Field>
        <Field
          id="login-pin-input"
          label="PIN 번호"
          hint={
            selected &&
            !hasLoginPin(selected) &&
            (loginRefusal(selected, '') ?? '아직 PIN 번호를 정하지 않은 계정입니다. 비워 두세요.')
          }
        >
          <TextInput
            {...draft.bind('pin')}
            type="password"
            maxLength={MAX_PIN_LENGTH}
            autofocus
            onEnter={() => doLogin()}
          />
        </Field>
        <ForgottenPin user={selected} />
        <Region name="login" />
        {canManageUsers() && (
          <Card title="👥 직원 추가 및 매출·견적 열람 권한 관리 바로가기">
            <Toolbar>
              <Button onClick={leaveFor(() => openUserModal())}>➕ 신규 직원 등록</Button>
              <Button onClick={leaveFor(() => switchTab('users'))}>👥 전체 직원·권한 목록</Button>
            </Toolbar>
          </Card>
        )}
      </Stack>
    </ModalContent>
  );
}

/**
 * The reset on closing also drops the typed PIN, which would otherwise stay in the module's draft.
 */
export const LoginModal = () => (
  <Modal id={LOGIN_MODAL} width="520px" closesUnasked onClose={() => draft.reset()}>
    <LoginForm />
  </Modal>
);
