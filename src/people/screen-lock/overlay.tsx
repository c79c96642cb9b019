/*
 * Covers the page while the screen is locked and lets a person through either with the password or
 * by resetting a forgotten lock. Both ways mark the window as unlocked, but only the reset also
 * removes the stored lock. The reset depends on lockReset, which keeps the waiting period for
 * people who know no PIN. The cover redraws on screenLockChanged, so a new request shows up as a
 * notice.
 */
import { useRef, useState } from 'preact/hooks';
import { showToast } from '../../core/toast';
import { started } from '../../shell/start-up';
import {
  Button,
  FieldError,
  Icon,
  Notice,
  SmallButton,
  showCustomInputModal,
  TextInput,
  useEmitter,
} from '../../ui';
import { pageCover } from '../page-cover';
import { hasPinOfOwner, isPinOfOwner } from '../pins';
import { NEEDS_CLOUD } from '../reset-request';
import { pinError } from '../wrong-pins';
import {
  isLockPassword,
  isScreenLocked,
  loadCfg,
  lockReset,
  removeScreenLock,
  screenLockChanged,
  setWindowUnlocked,
} from './lock';

const WITH_PIN =
  '비밀번호를 잊으셨다면 대표님이나 이 기기에 로그인된 분의 PIN 번호로 잠금을 바로 초기화할 수 있습니다.\nPIN 번호도 모르면 빈칸으로 두고 확인을 누르세요. 24시간 뒤에 초기화할 수 있습니다.';
const WRONG_PIN = 'PIN 번호가 일치하지 않습니다.';
const RESET_WORD = '초기화';
const WITHOUT_PIN = `비밀번호를 잊으셨다면 이 기기의 개인 잠금을 초기화할 수 있습니다.\n계속하려면 아래에 "${RESET_WORD}"라고 입력하세요.`;

function reset(): void {
  removeScreenLock();
  setWindowUnlocked(true);
  showToast('🔓 개인 달력 잠금이 초기화되었습니다.');
}

/** Where there is a PIN, whoever merely stands here must not get in. Answers what is wrong. */
async function resetForgottenLock(): Promise<string> {
  // Only then the members are read, and their PINs known.
  await started;
  // Checked before any dialog: a wait that is over resets at once, and undefined ends in the
  // NEEDS_CLOUD message without a question.
  const isOver = await lockReset.isOver();
  if (isOver === undefined) return NEEDS_CLOUD;
  if (isOver) {
    reset();
    return '';
  }
  const hasPin = hasPinOfOwner();
  const typed = hasPin
    ? await showCustomInputModal('잠금 초기화', WITH_PIN, '', { masked: true })
    : await showCustomInputModal('잠금 초기화', WITHOUT_PIN);
  // A cancelled dialog becomes undefined and changes nothing. An empty or blank answer becomes ''
  // and, where there is a PIN, starts the wait.
  const answer = typed?.trim();
  if (hasPin && answer === '') {
    lockReset.ask();
    screenLockChanged.emit();
  }
  // The button hands this '' to setError, so a cancelled attempt also clears an older error.
  if (!answer) return '';
  const error = hasPin
    ? pinError(isPinOfOwner(answer), WRONG_PIN)
    : answer !== RESET_WORD && `"${RESET_WORD}"라고 입력해야 잠금이 초기화됩니다.`;
  if (!error) reset();
  return error || '';
}

function LockScreen() {
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');
  const input = useRef<HTMLInputElement>(null);
  const { hint } = loadCfg();
  const news = lockReset.news('아래 버튼으로', '잠금을 초기화할', '비밀번호');
  useEmitter(screenLockChanged);

  function unlock() {
    if (isLockPassword(password)) {
      // Must be read before lockReset.end() withdraws the request, or the warning about a
      // cancelled reset could not be decided.
      const wasAsked = lockReset.isAsked();
      lockReset.end();
      setWindowUnlocked(true);
      showToast('🔓 잠금이 해제되었습니다!', 'success');
      if (wasAsked) showToast('누군가 신청해 둔 잠금 초기화를 취소했습니다.', 'warn');
      return;
    }
    setError('비밀번호가 일치하지 않습니다. 다시 입력해 주세요.');
    setPassword('');
    input.current?.focus();
  }

  return (
    <>
      <div class="page-cover-emblem">
        <Icon emoji="🔐" />
      </div>
      <h2>누브라 AI 비서</h2>
      <p>
        개인 달력이 안전하게 잠겨 있습니다.
        <br />
        비밀번호를 입력하고 입장하세요.
      </p>
      {hint && <Notice tone="warn">힌트: {hint}</Notice>}
      <TextInput
        type="password"
        value={password}
        onChange={setPassword}
        onEnter={unlock}
        inputRef={input}
        placeholder="비밀번호 입력 후 Enter"
        aria-label="비밀번호"
        autofocus
      />
      {error && <FieldError>{error}</FieldError>}
      {news && <Notice tone="warn">{news}</Notice>}
      <Button variant="primary" onClick={unlock}>
        잠금 해제
      </Button>
      <SmallButton variant="ghost" onClick={async () => setError(await resetForgottenLock())}>
        비밀번호를 잊으셨나요? (이 기기 잠금 초기화)
      </SmallButton>
    </>
  );
}

const cover = pageCover('personal-cal-lock-overlay', '화면 잠금', LockScreen);

/**
 * Follows the current lock state in both directions, so the same call puts the cover up or takes
 * it away.
 */
export const showLockOverlay = () => cover.set(isScreenLocked());
