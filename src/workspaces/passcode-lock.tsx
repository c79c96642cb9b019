/** Covers the page of a staff device until the workspace's new passcode is entered. */
import { readLocal, removeLocal, writeLocal } from '../core/local-storage';
import { state } from '../core/state';
import { cloud } from '../core/sync';
import { showToast } from '../core/toast';
import { WaitingButton } from '../shell/waiting-button';
import { asksForPasscode, enterPasscode, listenToMembership, REFUSALS, reasonOf } from './api';

const PERIOD = 60_000;
const LOCKED = 'zodaz_passcode_lock';

const screen = () => document.getElementById('staff-pass-lock')!;
const input = () => document.getElementById('lock-staff-pass-input') as HTMLInputElement;

function lockPage(isLocked: boolean): void {
  if (isLocked !== screen().classList.contains('hidden')) return;
  if (isLocked) writeLocal(LOCKED, '1');
  else removeLocal(LOCKED);
  screen().classList.toggle('hidden', !isLocked);
  for (const part of screen().parentElement!.children) {
    if (part !== screen()) (part as HTMLElement).inert = isLocked;
  }
  if (!isLocked) return;
  input().value = '';
  input().focus();
}

/** Before any data is shown: neither a restart nor a line that is down opens a locked page. */
export const restorePasscodeLock = () => lockPage(readLocal(LOCKED) !== null);

async function recheck(): Promise<void> {
  listenToMembership(recheck);
  const isAsked = await asksForPasscode();
  if (isAsked !== undefined) lockPage(isAsked);
}

function refuse(message: string, kind: 'warn' | 'error'): void {
  showToast(message, kind);
  input().focus();
}

async function unlock(): Promise<void> {
  const passcode = input().value.trim();
  if (!passcode) return refuse('🔐 변경된 회사 전용코드 비밀번호를 입력해 주세요.', 'warn');
  if (!cloud.raw || !state.workspaceId) return refuse('서버 연결 상태를 확인해 주세요.', 'error');
  try {
    const status = await enterPasscode(passcode);
    if (status === 'wrong_passcode') {
      return refuse('🔒 비밀번호가 일치하지 않습니다. 대표님께 새 비밀번호를 확인해 주세요.', 'error');
    }
    if (status !== 'opened') return refuse(REFUSALS[status]!, 'error');
    await recheck();
    if (screen().classList.contains('hidden')) {
      showToast('🔓 회사 전용코드 비밀번호 확인 완료! 회사 달력 연결이 재개되었습니다.', 'success');
    }
  } catch (error) {
    refuse(`비밀번호 확인 오류: ${reasonOf(error)}`, 'error');
  }
}

/** Asks once now, every minute, and whenever the cloud reports that the device was shut out. */
export function keepCheckingPasscode(): void {
  void recheck();
  setInterval(() => {
    if (document.visibilityState === 'visible') void recheck();
  }, PERIOD);
}

export const PasscodeLock = () => (
  <div id="staff-pass-lock" class="hidden">
    <section role="alertdialog" aria-modal="true" aria-labelledby="staff-pass-lock-title">
      <div class="lock-icon">🔐</div>
      <h2 id="staff-pass-lock-title">회사 달력 회사 전용코드 비밀번호 확인 필요</h2>
      <p>
        <span>대표님에 의해 회사 달력 회사 전용코드 비밀번호가 설정(또는 변경)되었습니다.</span>
        <span>계속 이용하시려면 변경된 회사 전용코드 비밀번호를 입력해 주세요.</span>
      </p>
      <small>대표님께 전달받은 새 회사 전용코드 비밀번호를 아래에 입력하시면 즉시 잠금이 해제됩니다.</small>
      <form onSubmit={(event) => event.preventDefault()}>
        <label for="lock-staff-pass-input">🔐 변경된 회사 달력 회사 전용코드 비밀번호 입력</label>
        <div class="ws-row">
          <input
            id="lock-staff-pass-input"
            type="password"
            autocomplete="off"
            placeholder="대표님께 확인한 새 회사 전용코드 비밀번호"
          />
          <WaitingButton id="btn-unlock-staff-pass" type="submit" class="btn btn-primary" press={unlock}>
            🔓 확인
          </WaitingButton>
        </div>
      </form>
    </section>
  </div>
);
