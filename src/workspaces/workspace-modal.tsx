/** Where a device joins another workspace or founds one, and where the owner invites and sets the passcode. */

import { userChanged, workspaceChanged } from '../core/app-events';
import { command } from '../core/command';
import { readLocal } from '../core/device/local-storage';
import { refuse } from '../core/refuse';
import { state } from '../core/state';
import { watchFirm } from '../core/store';
import { cloud, isInvitedStaff, messageOf } from '../core/sync';
import { isAdminsDevice, requireKeys } from '../core/sync/transfer/owner';
import { connectionStatus } from '../core/sync/transfer/status';
import { showToast } from '../core/toast';
import { holds } from '../core/user/desk';
import { canManageUsers, requireFinance } from '../core/user/rights';
import { finishBeforeLeaving } from '../core/user/work-under-way';
import { isLoggedOut } from '../people/device-user';
import { LostPhone } from '../people/lost-phone';
import { unsavedInOtherWindows } from '../people/other-windows';
import {
  Button,
  Card,
  closeModal,
  confirmAction,
  createDraft,
  Field,
  FormGrid,
  Hint,
  Icon,
  isModalOpen,
  Modal,
  ModalContent,
  Notice,
  SmallButton,
  Spacer,
  showModal,
  TextInput,
  Toolbar,
  useEmitter,
  useObservable,
  useRows,
} from '../ui';
import { readPasscode, reasonOf, setPasscode } from './cloud';
import { cleanCode, drawCode, FORMER_CODE, isSameCode, isShortCode } from './codes';
import { keepPasscode, passcodeChanged } from './enter';
import { askForFirmName, nameFirm } from './firm-name';
import { applyWorkspaceSwitch, WORKSPACE_MODAL, wouldFoundAnother } from './join';
import { copyInvitation, mayInvite, shareChoice, whyNoInvitation } from './share/commands';
import { ShareBox } from './share/share-box';

/**
 * Holds two passcodes that must not be mixed up: `passcode` is for the firm to be joined,
 * `ownPasscode` is the present firm's, which the owner may change. `isHidden` says that the
 * present firm has a passcode that this device isn't shown. Each field also has an origin, and
 * only `user` counts as typed.
 */
const draft = createDraft({
  userName: '',
  code: '',
  name: '',
  passcode: '',
  ownPasscode: '',
  isHidden: false,
});
holds([draft.keep]);

/** The passcode may have been changed on another device of the owner. */
async function showPresentPasscode(): Promise<void> {
  const code = state.workspaceId;
  if (!cloud.raw || !code) return;
  // Taken before the request. If the device has moved to another firm by the time the answer is
  // there, the answer is dropped; else the former firm's passcode would be kept for the new one.
  const isHere = watchFirm();
  try {
    const present = await readPasscode(code);
    if (!isHere()) return;
    // Another device has set a new one, which is shown to whoever enters his PIN here.
    const isTyped = draft.originOf('ownPasscode') === 'user';
    // Only null means that the passcode isn't told. An empty text goes on below and is kept like
    // any other.
    if (present === null) {
      // A new calendar isn't there yet, so that nobody can have set its password.
      if (connectionStatus().connection !== 'online') return;
      // The passcode kept on this device is out of date, so the field is emptied, unless the user
      // is typing there: then the spread of `false` adds nothing and his text stays.
      if (isAdminsDevice()) draft.set({ isHidden: true, ...(!isTyped && { ownPasscode: '' }) }, 'cloud');
      return;
    }
    keepPasscode(present);
    // Set as coming from the cloud, so that `hasNewPasscode` doesn't take it for something the
    // user typed.
    if (!isTyped) draft.set({ ownPasscode: present }, 'cloud');
  } catch (error) {
    // The form stays usable, with the passcode that this device knew when it opened.
    console.warn('Passcode not read:', messageOf(error));
  }
}

/**
 * Fills the form from what this device knows and shows it, before the cloud is asked.
 */
async function openForm(showsInvitations: boolean): Promise<void> {
  // They would push the field that has the focus out of sight.
  shareChoice.patch({ isShown: showsInvitations });
  draft.reset({
    userName: (!isLoggedOut() && state.currentUser?.name) || readLocal('zodaz_user_name') || '관리자',
    code: state.workspaceId,
    name: state.workspaceName || '내 달력',
    passcode: '',
    ownPasscode: state.workspacePasscode,
    isHidden: false,
  });
  showModal(WORKSPACE_MODAL);
  // Comes after the window is shown, so nobody waits for the network to see it. The user may
  // already be typing by then, which is why the answer respects a typed passcode.
  if (canManageUsers()) await showPresentPasscode();
}

export const openWorkspaceModal = command('openWorkspaceModal', () => openForm(false));
export const openWorkspaceShareCenter = command('openWorkspaceShareCenter', () => openForm(true));

const NEW_ELSEWHERE =
  '🔐 다른 기기에서 비밀번호를 바꾸었습니다. 지금 비밀번호를 보려면 위쪽의 내 이름을 눌러 PIN 번호로 다시 로그인해 주세요.';

/** Whether it is saved; else the user has been told why not. */
async function savePasscode(): Promise<boolean> {
  // The checks go from who may do it to whether it can be done now. Each one that fails ends here,
  // before anything is sent.
  if (!canManageUsers()) return refuse('👑 회사 전용코드 비밀번호 설정·변경은 대표님 기기에서만 가능합니다.');
  // It locks the firm's other devices, which is not for a colleague who works at the owner's PC.
  if (!requireFinance('회사 전용코드 비밀번호 변경', savePasscode) || !requireKeys()) return false;
  const code = state.workspaceId;
  if (!cloud.raw || !code) return refuse('클라우드 서버 연결 후 비밀번호를 저장할 수 있습니다.');
  // An untouched field is empty here because the passcode is unknown, not because there is none.
  // Saving it would remove the passcode that was set on the other device.
  if (draft.get().isHidden && draft.originOf('ownPasscode') !== 'user') return refuse(NEW_ELSEWHERE);
  // Empty after trimming means that the firm shall have no passcode, and it is saved like any
  // other value.
  const passcode = draft.get().ownPasscode.trim();
  try {
    // The cloud goes first. When it fails, the device keeps its former passcode, which is still
    // the one that counts.
    await finishBeforeLeaving(setPasscode(code, passcode));
  } catch (error) {
    return refuse(`비밀번호 저장 오류: ${reasonOf(error)}`, 'error');
  }
  keepPasscode(passcode);
  // This device has just set the passcode, so there is nothing unknown about it any more.
  draft.set({ isHidden: false }, 'cloud');
  showToast(
    passcode
      ? '🔐 회사 전용코드 비밀번호가 저장되었습니다! 기존 비밀번호를 쓰던 퇴사/이전 직원 기기는 즉시 재인증 잠금됩니다.'
      : '🔓 회사 전용코드 비밀번호가 해제되었습니다.',
    'success',
  );
  return true;
}

/**
 * Typed, and different from the kept one after trimming: with `7777` kept, typing `7777` and a
 * space isn't new. A save makes the two equal, so this turns false without the draft being reset.
 */
const hasNewPasscode = () =>
  draft.originOf('ownPasscode') === 'user' && draft.get().ownPasscode.trim() !== state.workspacePasscode;
const OF_PRESENT_FIRM =
  '🔐 맨 위 칸에 적은 비밀번호는 지금 연결된 캘린더의 것입니다. [🔒 비밀번호 저장/변경]으로 먼저 저장하거나 지워 주세요. 옮겨 갈 회사의 비밀번호는 아래 칸에 넣습니다.';

/** Drafts wait in this window for the way back. The other windows are loaded anew. */
async function lostWork(): Promise<string> {
  // An empty answer means that nothing would be lost. `mayLeaveWork` then asks nothing, while the
  // question about a new calendar is asked in any case.
  const names = await unsavedInOtherWindows();
  return names.length
    ? `다른 창에 저장하지 않은 내용이 있습니다: ${names.join(', ')}\n캘린더를 옮기면 사라집니다.`
    : '';
}

async function mayLeaveWork(): Promise<boolean> {
  const text = await lostWork();
  return !text || confirmAction({ text, confirmLabel: '옮기기' });
}

/**
 * Asks before the device leaves for a new, empty calendar. `question` goes first in the text.
 * Where it or the lost work is empty, joining leaves line breaks at the ends, which `trim`
 * removes.
 */
const mayLeaveForNewCalendar = async (question = '') =>
  confirmAction({
    title: '새 캘린더 만들기',
    text: [
      question,
      `지금 쓰는 '${state.workspaceName}' 캘린더에서 나가 비어 있는 새 캘린더로 옮깁니다. 직원들과 공유도 끊깁니다.`,
      `지금 자료는 그대로 남아 있으며, 전용코드 '${state.workspaceId}'를 다시 넣으면 돌아옵니다.`,
      await lostWork(),
    ]
      .join('\n')
      .trim(),
    confirmLabel: '새 캘린더로 옮기기',
  });

/**
 * Ends with a line break, which together with the one from joining makes a blank line before the
 * explanation.
 */
const unknownCode = (code: string) =>
  `'${code}' 코드의 회사가 없습니다. 새로 만들까요?\n쓰던 회사의 코드라면 취소하고, 잘못 적은 글자가 없는지 확인해 주세요.\n`;

/**
 * Moves to a calendar with a freshly drawn code, named after the user and without a passcode. The
 * question comes first, so cancelling leaves everything as it was.
 */
async function foundOwnWorkspace() {
  if (!(await mayLeaveForNewCalendar())) return;
  const userName = draft.get().userName.trim() || '관리자';
  await applyWorkspaceSwitch(drawCode('my-'), `${userName}님의 달력`, '', userName);
}

/**
 * Handles joining another firm, founding one and renaming the present one, depending on the code
 * in the form. A typed passcode for the present firm is dealt with first, then the questions are
 * asked, then the name is saved, and the switch comes last. Each step can end the whole.
 */
async function joinByForm() {
  const { code, name, passcode, userName } = draft.get();
  const wanted = cleanCode(code);
  const staysHere = isSameCode(state.workspaceId, wanted);
  if (hasNewPasscode()) {
    // A move would leave the typed passcode unsaved, so the user has to save or clear it first.
    if (!staysHere) return showToast(OF_PRESENT_FIRM, 'warn');
    if (!(await savePasscode())) return;
  }
  // Decides which question is asked: an unknown code gets the one about a new calendar; a known
  // one of another firm gets one only if other windows hold unsaved work; the present code gets
  // none.
  const isNew = await wouldFoundAnother(wanted);
  if (isNew ? !(await mayLeaveForNewCalendar(unknownCode(wanted))) : !staysHere && !(await mayLeaveWork()))
    return;
  // The form shows the present firm's name, which is no other one's.
  const typedName = draft.originOf('name') === 'user' ? name.trim() : '';
  // Only a name typed by the user, not empty and different from the present one, renames the firm.
  // Together with another firm's code, a typed name is just passed on to the switch.
  const isRenamed = staysHere && typedName && typedName !== state.workspaceName;
  if (isRenamed && !(await nameFirm(typedName))) return;
  await applyWorkspaceSwitch(code, typedName, passcode, userName);
  // Refused. Of the two fields for a passcode, this is the one that the refusal is about.
  if (isModalOpen(WORKSPACE_MODAL)) document.getElementById('ws-input-passcode')?.focus();
}

/**
 * Much of what is shown comes from `state`, which is read anew at each drawing. The subscriptions
 * to users, workspace and passcode are there to bring that drawing about, so a new value from
 * `state` may need one too.
 */
function WorkspaceForm() {
  const { isHidden } = useObservable(draft);
  useRows('cal_users');
  useEmitter(userChanged, workspaceChanged, passcodeChanged);
  const { isShown } = useObservable(shareChoice);
  // Invited staff don't get the two buttons that draw a new code.
  const mayFound = !isInvitedStaff();
  const formerCode = readLocal(FORMER_CODE);
  const footer = (
    <>
      {mayFound && (
        <Button id="btn-ws-solo-quick" onClick={foundOwnWorkspace}>
          ⚡ 회사 전용코드 1초 자동생성
        </Button>
      )}
      <Spacer />
      <Button onClick={() => closeModal(WORKSPACE_MODAL)}>닫기</Button>
      <Button id="btn-ws-apply" variant="primary" onClick={joinByForm}>
        🚀 이 전용코드로 연결 / 시작하기
      </Button>
    </>
  );
  // The notice about a short code also waits for `isHidden` to be false: while it is true, the
  // firm does have a passcode, even if none is kept on this device.
  return (
    <ModalContent title="📱 모바일 QR · 💻 PC 직원 공유 & 회사 전용코드 설정" footer={footer}>
      <section class="ws-present">
        <div>
          <h3>현재 연결된 회사 캘린더</h3>
          <strong id="ws-modal-cur-name">{state.workspaceName || '내 달력'}</strong>
          {canManageUsers() && (
            <SmallButton icon="✏️" title="회사 캘린더 이름 고치기" onClick={askForFirmName} />
          )}
          <code id="ws-modal-cur-code">{state.workspaceId}</code>
        </div>
        <Toolbar>
          <Button
            id="btn-toggle-ws-qr"
            active={isShown}
            onClick={() => shareChoice.patch({ isShown: !isShown })}
          >
            📱 QR·직원 PC 공유 열기/접기
          </Button>
          <Button id="btn-copy-ws-invite" onClick={copyInvitation}>
            🔑 회사 전용코드만 복사
          </Button>
        </Toolbar>
      </section>
      {canManageUsers() &&
        cloud.raw &&
        !isHidden &&
        !state.workspacePasscode &&
        isShortCode(state.workspaceId) && (
          <Notice id="ws-short-code-notice" tone="warn" class="notice-with-action">
            <p>
              <Icon emoji="🔓" /> 회사 전용코드가 짧고 비밀번호가 없습니다. 모르는 사람이 코드를 차례로 넣어
              보다가 회사 자료에 들어올 수 있으니 비밀번호를 정해 주세요.
            </p>
            <SmallButton onClick={() => document.getElementById('ws-cur-passcode-edit')?.focus()}>
              비밀번호 정하기
            </SmallButton>
          </Notice>
        )}
      {isShown && mayInvite() && <ShareBox />}
      {isShown && !mayInvite() && <Notice tone="warn">{whyNoInvitation()}</Notice>}
      <Hint>
        💡 내 다른 PC나 사무실 동료 PC에서 위 <b>[공유 링크]</b>를 열거나 아래 <b>[회사 전용코드]</b>를
        입력하면 일정과 포스트잇이 0.1초 만에 실시간 공유됩니다.
      </Hint>
      {!canManageUsers() && <LostPhone />}
      {canManageUsers() && (
        <div id="ws-boss-passcode-box">
          <Field
            id="ws-cur-passcode-edit"
            label="🔐 직원 접속용 전용코드 비밀번호 설정/변경 (퇴사자 발생 시 변경하면 기존 직원 기기 즉시 잠금)"
            hint={isHidden && NEW_ELSEWHERE}
          >
            <TextInput
              {...draft.bind('ownPasscode')}
              placeholder={
                isHidden ? '새 비밀번호로 바꾸려면 입력' : '비밀번호 없음 (설정하려면 입력, 해제 시 비우기)'
              }
            />
            <Button id="btn-save-cur-ws-passcode" onClick={savePasscode}>
              🔒 비밀번호 저장/변경
            </Button>
          </Field>
        </div>
      )}
      <Field id="ws-input-username" label="👤 이 기기에서 사용할 내 이름 (호칭) *">
        <TextInput {...draft.bind('userName')} />
      </Field>
      <Card title="🔄 다른 회사 전용코드로 전환하거나 새로 만들기">
        <FormGrid class="ws-join">
          <Field id="ws-input-code" label="🔑 회사 전용코드 (영문/숫자/한글) *">
            <TextInput {...draft.bind('code')} autocapitalize="off" spellcheck={false} />
            {mayFound && (
              <Button id="btn-gen-ws-code" onClick={() => draft.set({ code: drawCode('nv-') })}>
                🎲 자동생성
              </Button>
            )}
          </Field>
          <Field id="ws-input-name" label="🏢 회사 · 팀 이름 (새로 만들 때)">
            <TextInput {...draft.bind('name')} />
          </Field>
          <Field
            id="ws-input-passcode"
            span="full"
            label="🔒 회사 전용코드 비밀번호 (선택사항 — 설정 시 비밀번호를 아는 사람만 입장 가능)"
            hint="비밀번호를 모르면 그 회사의 대표님께 확인해 주세요. 대표님이 잊으셨으면 회사 클라우드를 운영하는 분이 새로 정해 드릴 수 있습니다."
          >
            <TextInput
              {...draft.bind('passcode')}
              type="password"
              autocomplete="new-password"
              placeholder="비밀번호 없이 쓰려면 비워두세요"
            />
          </Field>
        </FormGrid>
        {formerCode && formerCode !== state.workspaceId && (
          <Hint>
            이 기기에서 바로 전에 쓰던 캘린더의 전용코드는 <b>{formerCode}</b>입니다. 그 자료는 그대로 있으며,
            이 코드를 넣으면 돌아갑니다.
          </Hint>
        )}
      </Card>
    </ModalContent>
  );
}

/** The passcode has a button of its own; once it is saved, nothing is left to lose. */
const isSaved = () =>
  !hasNewPasscode() &&
  (['userName', 'code', 'name', 'passcode'] as const).every((field) => draft.originOf(field) !== 'user');

/**
 * `isSaved` is handed over as a function, so it judges the draft as it is when called, not as it
 * was when the window was drawn.
 */
export const WorkspaceModal = () => (
  <Modal id={WORKSPACE_MODAL} size="lg" class="workspace-modal" closesUnasked={isSaved}>
    <WorkspaceForm />
  </Modal>
);
