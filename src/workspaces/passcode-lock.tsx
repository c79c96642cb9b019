/** Covers the page of a device that a new passcode has shut out, until that passcode is entered. */
import { useRef, useState } from 'preact/hooks';
import { putLocal, readLocal, removeLocal } from '../core/device/local-storage';
import { state } from '../core/state';
import { cloud } from '../core/sync';
import { showToast } from '../core/toast';
import { lockFinance } from '../core/user/rights';
import { forgetPins } from '../people/device-user';
import { logOutAndAsk } from '../people/login-modal';
import { pageCover } from '../people/page-cover';
import { Button, Field, Hint, Icon, singleFlight, TextInput } from '../ui';
import { reasonOf } from './cloud';
import { FORMER_CODE } from './codes';
import { applyWorkspaceSwitch, openingFirm, REFUSALS } from './join';
import { asksForPasscode, enterPasscode, listenToMembership } from './passcode';

const PERIOD = 60_000;
const LOCKED = 'zodaz_passcode_lock';

const cover = pageCover('staff-pass-lock', '회사 전용코드 비밀번호 확인', PasscodeForm);

function lockPage(isLocked: boolean): void {
  putLocal(LOCKED, isLocked ? '1' : null);
  cover.set(isLocked);
}

/** Before any data is shown: neither a restart nor a line that is down opens a locked page. */
export const restorePasscodeLock = () => lockPage(readLocal(LOCKED) !== null);

async function recheck(): Promise<void> {
  listenToMembership(recheck);
  const isAsked = await asksForPasscode();
  if (isAsked !== undefined) lockPage(isAsked);
}

const unlock = singleFlight(async (passcode: string): Promise<void> => {
  if (!passcode) return cover.say('🔐 변경된 회사 전용코드 비밀번호를 입력해 주세요.', 'warn');
  if (!cloud.raw || !state.workspaceId) return cover.say('서버 연결 상태를 확인해 주세요.', 'error');
  try {
    const status = await enterPasscode(passcode);
    if (status === 'wrong_passcode')
      return cover.say('🔒 비밀번호가 일치하지 않습니다. 대표님께 새 비밀번호를 확인해 주세요.', 'error');
    if (status !== 'opened') return cover.say(REFUSALS[status]!, 'error');
    await recheck();
    if (!cover.isShown())
      showToast('🔓 회사 전용코드 비밀번호 확인 완료! 회사 달력 연결이 재개되었습니다.', 'success');
  } catch (error) {
    cover.say(`비밀번호 확인 오류: ${reasonOf(error)}`, 'error');
  }
});

/** A firm locks its own calendar: who has worked for it goes on with his, which may be on this device alone. */
const returnToFormer = singleFlight(async (code: string): Promise<void> => {
  const lockedId = state.workspaceId;
  // Another calendar may ask who has come.
  const stop = openingFirm.on(() => void (state.workspaceId !== lockedId && lockPage(false)));
  await applyWorkspaceSwitch(code);
  stop();
  if (state.workspaceId === lockedId)
    return cover.say('그 캘린더를 열지 못했습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.', 'error');
  // Without a passcode its code would let the leaver back in.
  removeLocal(FORMER_CODE);
  // A device that was shut out may have been lost: whoever has a PIN enters it.
  const { currentUser } = state;
  if (!currentUser?.pin_code) return;
  forgetPins();
  lockFinance();
  logOutAndAsk(currentUser.id);
});

/** Asks once now, every minute, and whenever the cloud reports that the device was shut out. */
export function keepCheckingPasscode(): void {
  void recheck();
  setInterval(() => {
    if (document.visibilityState === 'visible') void recheck();
  }, PERIOD);
}

function PasscodeForm() {
  const [passcode, setPasscode] = useState('');
  const input = useRef<HTMLInputElement>(null);
  const submit = () => unlock(passcode.trim()).then(() => input.current?.focus());
  const formerCode = readLocal(FORMER_CODE);
  return (
    <>
      <div class="page-cover-emblem">
        <Icon emoji="🔐" />
      </div>
      <h2>회사 달력 회사 전용코드 비밀번호 확인 필요</h2>
      <p>
        대표님에 의해 회사 달력 회사 전용코드 비밀번호가 설정(또는 변경)되었습니다.
        <br />
        계속 이용하시려면 변경된 회사 전용코드 비밀번호를 입력해 주세요.
      </p>
      <Hint>
        대표님께 전달받은 새 회사 전용코드 비밀번호를 아래에 입력하시면 즉시 잠금이 해제됩니다. 이 기기에서
        쓰던 직원 계정이 삭제된 때에도 비밀번호를 묻습니다. 회사 비밀번호가 없으면 대표님께 회사 전용코드를
        받아 입력해 주세요. 대표님도 비밀번호를 모르시면 회사 클라우드를 운영하는 분이 새로 정해 드릴 수
        있습니다.
      </Hint>
      <Field id="lock-staff-pass-input" label="🔐 변경된 회사 달력 회사 전용코드 비밀번호 입력">
        <TextInput
          type="password"
          value={passcode}
          onChange={setPasscode}
          onEnter={submit}
          inputRef={input}
          placeholder="대표님께 확인한 새 회사 전용코드 비밀번호"
        />
      </Field>
      <Button id="btn-unlock-staff-pass" variant="primary" onClick={submit}>
        🔓 확인
      </Button>
      {formerCode && formerCode !== state.workspaceId && (
        <Button id="btn-leave-locked-firm" variant="ghost" onClick={() => returnToFormer(formerCode)}>
          전에 쓰던 캘린더({formerCode})로 돌아가기
        </Button>
      )}
    </>
  );
}
