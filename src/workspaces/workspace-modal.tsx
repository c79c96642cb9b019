/** Where a device joins another workspace or founds one, and where the owner sets the passcode. */
import { command } from '../core/command';
import { readLocal } from '../core/local-storage';
import { state } from '../core/state';
import { cloud, isStaffDevice, messageOf } from '../core/sync';
import { showToast } from '../core/toast';
import { WaitingButton } from '../shell/waiting-button';
import { closeModal, Modal, openModal } from '../ui/modal';
import { applyWorkspaceSwitch, drawFreeCode, keepPasscode, readPasscode, reasonOf, setPasscode } from './api';
import { updateWorkspaceHeaderUI } from './header';

const MODAL = 'workspace-modal';

const input = (id: string) => document.getElementById(id) as HTMLInputElement;
const textOf = (id: string) => input(id).value;

const FOR_OWNERS = ['ws-boss-passcode-box', 'btn-ws-solo-quick', 'btn-gen-ws-code'];

/** The passcode may have been changed on another device of the owner. */
async function showPresentPasscode(): Promise<void> {
  const known = state.workspacePasscode;
  const code = state.workspaceId;
  const field = input('ws-cur-passcode-edit');
  field.value = known;
  if (!cloud.raw || !code) return;
  try {
    const present = await readPasscode(code);
    if (present === null || code !== state.workspaceId) return;
    keepPasscode(present);
    if (field.value === known) field.value = present;
  } catch (error) {
    console.warn('Passcode not read:', messageOf(error));
  }
}

export const openWorkspaceModal = command('openWorkspaceModal', async (): Promise<void> => {
  updateWorkspaceHeaderUI();
  const isStaff = isStaffDevice();
  for (const id of FOR_OWNERS) document.getElementById(id)!.classList.toggle('hidden', isStaff);
  input('ws-input-username').value = state.currentUser?.name || readLocal('zodaz_user_name') || '관리자';
  input('ws-input-code').value = state.workspaceId;
  input('ws-input-name').value = state.workspaceName || '내 달력';
  input('ws-input-passcode').value = '';
  openModal(MODAL);
  if (!isStaff) await showPresentPasscode();
});

async function savePasscode(): Promise<void> {
  if (isStaffDevice()) {
    showToast('👑 회사 전용코드 비밀번호 설정·변경은 대표님 기기에서만 가능합니다.', 'warn');
    return;
  }
  const code = state.workspaceId;
  if (!cloud.raw || !code) {
    showToast('클라우드 서버 연결 후 비밀번호를 저장할 수 있습니다.', 'warn');
    return;
  }
  const passcode = textOf('ws-cur-passcode-edit').trim();
  try {
    await setPasscode(code, passcode);
  } catch (error) {
    showToast(`비밀번호 저장 오류: ${reasonOf(error)}`, 'error');
    return;
  }
  if (code === state.workspaceId) keepPasscode(passcode);
  showToast(
    passcode
      ? '🔐 회사 전용코드 비밀번호가 저장되었습니다! 기존 비밀번호를 쓰던 퇴사/이전 직원 기기는 즉시 재인증 잠금됩니다.'
      : '🔓 회사 전용코드 비밀번호가 해제되었습니다.',
    'success',
  );
}

/** Gives a new code to `use`, or says that there is none to be had now. */
async function withFreeCode(prefix: 'nv-' | 'my-', use: (code: string) => unknown): Promise<void> {
  let code: string;
  try {
    code = await drawFreeCode(prefix);
  } catch (error) {
    console.warn('Workspace code:', messageOf(error));
    showToast('새 회사 전용코드를 만들지 못했습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.', 'error');
    return;
  }
  await use(code);
}

const fillInNewCode = () =>
  withFreeCode('nv-', (code) => {
    input('ws-input-code').value = code;
  });

const foundOwnWorkspace = () => {
  const userName = textOf('ws-input-username').trim() || '관리자';
  return withFreeCode('my-', (code) => applyWorkspaceSwitch(code, `${userName}님의 달력`, '', userName));
};

const joinByForm = () =>
  applyWorkspaceSwitch(
    textOf('ws-input-code'),
    textOf('ws-input-name'),
    textOf('ws-input-passcode'),
    textOf('ws-input-username'),
  );

const Footer = () => (
  <>
    <WaitingButton id="btn-ws-solo-quick" press={foundOwnWorkspace}>
      ⚡ 회사 전용코드 1초 자동생성
    </WaitingButton>
    <button type="button" class="btn" onClick={() => closeModal(MODAL)}>
      닫기
    </button>
    <WaitingButton id="btn-ws-apply" class="btn btn-primary" press={joinByForm}>
      🚀 이 전용코드로 연결 / 시작하기
    </WaitingButton>
  </>
);

export const WorkspaceModal = () => (
  <Modal
    id={MODAL}
    title="📱 모바일 QR · 💻 PC 직원 공유 & 회사 전용코드 설정"
    width="620px"
    footer={<Footer />}
  >
    <section class="ws-present">
      <h3>현재 연결된 회사 캘린더</h3>
      <strong id="ws-modal-cur-name" />
      <code id="ws-modal-cur-code" />
    </section>
    <p class="ws-hint">
      💡 내 다른 PC나 사무실 동료 PC에서 위 <b>[공유 링크]</b>를 열거나 아래 <b>[회사 전용코드]</b>를 입력하면
      일정과 포스트잇이 0.1초 만에 실시간 공유됩니다.
    </p>
    <div id="ws-boss-passcode-box" class="ws-field">
      <label for="ws-cur-passcode-edit">
        🔐 직원 접속용 전용코드 비밀번호 설정/변경 (퇴사자 발생 시 변경하면 기존 직원 기기 즉시 잠금)
      </label>
      <div class="ws-row">
        <input
          id="ws-cur-passcode-edit"
          autocomplete="off"
          placeholder="비밀번호 없음 (설정하려면 입력, 해제 시 비우기)"
        />
        <WaitingButton id="btn-save-cur-ws-passcode" press={savePasscode}>
          🔒 비밀번호 저장/변경
        </WaitingButton>
      </div>
    </div>
    <div class="ws-field">
      <label for="ws-input-username">👤 이 기기에서 사용할 내 이름 (호칭) *</label>
      <input id="ws-input-username" autocomplete="off" />
    </div>
    <fieldset>
      <legend>🔄 다른 회사 전용코드로 전환하거나 새로 만들기</legend>
      <div class="ws-field">
        <label for="ws-input-code">🔑 회사 전용코드 (영문/숫자/한글) *</label>
        <div class="ws-row">
          <input id="ws-input-code" autocomplete="off" autocapitalize="off" spellcheck={false} />
          <WaitingButton id="btn-gen-ws-code" press={fillInNewCode}>
            🎲 자동생성
          </WaitingButton>
        </div>
      </div>
      <div class="ws-field">
        <label for="ws-input-name">🏢 회사 · 팀 이름 (새로 만들 때)</label>
        <input id="ws-input-name" autocomplete="off" />
      </div>
      <div class="ws-field">
        <label for="ws-input-passcode">
          🔒 회사 전용코드 비밀번호 (선택사항 — 설정 시 비밀번호를 아는 사람만 입장 가능)
        </label>
        <input
          id="ws-input-passcode"
          type="password"
          autocomplete="new-password"
          placeholder="비밀번호 없이 쓰려면 비워두세요"
        />
      </div>
    </fieldset>
  </Modal>
);
