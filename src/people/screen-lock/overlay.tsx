import { useRef, useState } from 'preact/hooks';
import { showToast } from '../../core/toast';
import { Button, Icon, Notice, showCustomInputModal, TextInput } from '../../ui';
import { pageCover } from '../page-cover';
import { isLockPassword, isScreenLocked, loadCfg, removeScreenLock, setWindowUnlocked } from './lock';

async function resetForgottenLock(): Promise<void> {
  const answer = await showCustomInputModal(
    '잠금 초기화',
    '비밀번호를 잊으셨다면 이 기기의 개인 잠금을 초기화할 수 있습니다.\n계속하려면 "초기화"라고 입력해 주세요.',
  );
  if (answer?.trim() !== '초기화') return;
  removeScreenLock();
  setWindowUnlocked(true);
  showToast('🔓 개인 달력 잠금이 초기화되었습니다.', 'info');
}

function LockScreen() {
  const [password, setPassword] = useState('');
  const [wasWrong, setWrong] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  const { hint } = loadCfg();

  function unlock() {
    if (isLockPassword(password)) {
      setWindowUnlocked(true);
      showToast('🔓 잠금이 해제되었습니다!', 'success');
      return;
    }
    setWrong(true);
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
      {wasWrong && (
        <p class="field-error" role="alert">
          비밀번호가 일치하지 않습니다. 다시 입력해 주세요.
        </p>
      )}
      <Button variant="primary" onClick={unlock}>
        잠금 해제
      </Button>
      <Button variant="ghost" size="sm" onClick={resetForgottenLock}>
        비밀번호를 잊으셨나요? (이 기기 잠금 초기화)
      </Button>
    </>
  );
}

const cover = pageCover('personal-cal-lock-overlay', '화면 잠금', LockScreen);

export const showLockOverlay = () => cover.set(isScreenLocked());
