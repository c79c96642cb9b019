/** Setting and removing the screen lock: the settings card, and the quick dialog behind the title bar's button. */
import { useState } from 'preact/hooks';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import type { TitleBarButton } from '../../shell/feature';
import {
  Badge,
  Button,
  Card,
  closeModal,
  createDraft,
  Field,
  FieldError,
  FormGrid,
  Hint,
  Modal,
  ModalContent,
  Stack,
  showCustomInputModal,
  showModal,
  TextInput,
  Toolbar,
  useDraft,
  useEmitter,
  useObservable,
} from '../../ui';
import {
  emptyLockForm,
  hasScreenLock,
  isLockPassword,
  lockPersonalCalendarNow,
  removeScreenLock,
  saveCfg,
  screenLockChanged,
  setWindowUnlocked,
} from './lock';

const QUICK_MODAL = 'personal-lock-quick-modal';

/**
 * Lives outside the component, so typed text outlasts a change of tab. Saving here or in the quick
 * dialog empties it, as does switching the lock off, so that no typed password stays behind.
 */
const cardDraft = createDraft(emptyLockForm());
holds([cardDraft.keep]);

const savePersonalCalendarLock = command('savePersonalCalendarLock', () => {
  // saveCfg both checks and stores. On a refusal the draft is kept, so that the entry can be
  // corrected.
  const error = saveCfg(cardDraft.get());
  if (error) return showToast(`${error.icon} ${error.text}`, 'warn');
  cardDraft.reset(emptyLockForm());
  showToast(
    '🔒 개인 달력 비밀번호가 설정되었습니다! 다음 실행부터 비밀번호를 입력하고 입장합니다.',
    'success',
  );
});

const disablePersonalCalendarLock = command('disablePersonalCalendarLock', async (): Promise<void> => {
  if (!hasScreenLock()) return;
  const question = '개인 달력 잠금을 해제하려면 현재 비밀번호를 입력하세요:';
  const typed = await showCustomInputModal('잠금 끄기', question, '', { masked: true });
  // Only null means cancelled. An empty answer goes on to the password check like any other.
  if (typed === null) return;
  if (!isLockPassword(typed)) return showToast('❌ 현재 비밀번호가 일치하지 않습니다.', 'error');
  removeScreenLock();
  // Takes back the window's unlocked mark along with the lock, whereas the reset on the cover sets
  // that mark.
  setWindowUnlocked(false);
  cardDraft.reset(emptyLockForm());
  showToast('🔓 개인 달력 잠금이 해제되었습니다. 이제 비밀번호 없이 바로 입장합니다.');
});

/**
 * new-password tells the browser that a password is being chosen here, not that a saved one should
 * be filled in.
 */
const masked = { type: 'password', autocomplete: 'new-password' } as const;

export function ScreenLockCard() {
  // Two sources redraw the card: the draft while somebody types, and screenLockChanged for the
  // badge and buttons, because hasScreenLock is a plain call that announces nothing itself.
  useObservable(cardDraft);
  useEmitter(screenLockChanged);
  const isSet = hasScreenLock();
  const badge = (
    <Badge id="plock-status-badge" tone={isSet && 'warn'}>
      {isSet ? '🔒 잠금 켜짐 (입장 시 비번 필요)' : '🔓 꺼짐 (바로 입장)'}
    </Badge>
  );
  return (
    <Card id="settings-personal-lock-card" title="🔐 개인 달력 잠금 비밀번호 (선택 옵션)" actions={badge}>
      <Hint>
        비밀번호를 안 쓰시면 꺼둔 채 바로 입장하고, 이 기기에서 나만 달력을 열고 싶을 때만 비밀번호를 설정해
        사용하세요.
      </Hint>
      <FormGrid columns={3}>
        <Field id="plock-inp-pw" label="🔑 새 비밀번호 (2~30자)">
          <TextInput {...masked} {...cardDraft.bind('password')} placeholder="숫자·영문 자유 입력" />
        </Field>
        <Field id="plock-inp-pw2" label="✅ 비밀번호 확인">
          <TextInput {...masked} {...cardDraft.bind('confirmation')} placeholder="한 번 더 입력" />
        </Field>
        <Field id="plock-inp-hint" label="💡 비밀번호 힌트 (선택)">
          <TextInput {...cardDraft.bind('hint')} placeholder="예: 내 생일 4자리" />
        </Field>
      </FormGrid>
      <Toolbar>
        <Button onClick={() => savePersonalCalendarLock()}>🔒 비밀번호 설정 / 변경</Button>
        {isSet && (
          <>
            <Button id="plock-btn-lock-now" onClick={() => lockPersonalCalendarNow()}>
              🛡️ 지금 바로 잠그기
            </Button>
            <Button id="plock-btn-disable" onClick={() => disablePersonalCalendarLock()}>
              🔓 잠금 끄기 (비번 해제)
            </Button>
          </>
        )}
      </Toolbar>
    </Card>
  );
}

const openPersonalLockQuickSetup = command('openPersonalLockQuickSetup', () => showModal(QUICK_MODAL));

/**
 * Has a draft of its own, so what is typed here never shows up in the settings card.
 */
function QuickSetUp() {
  const draft = useDraft(emptyLockForm);
  const [error, setError] = useState('');

  // The lock is stored first, since lockPersonalCalendarNow needs one to lock with. A refusal
  // leaves the dialog open with its text. Enter in the confirmation field and the primary button
  // pass true; only the other button saves without locking.
  function save(locksNow: boolean) {
    const refusal = saveCfg(draft.get());
    if (refusal) return setError(refusal.text);
    cardDraft.reset(emptyLockForm());
    closeModal(QUICK_MODAL);
    if (locksNow) lockPersonalCalendarNow();
    else
      showToast(
        '🔒 화면 잠금 비밀번호가 설정되었습니다! 이제 상단 [바로잠금]으로 언제든 잠글 수 있습니다.',
        'success',
      );
  }

  // These inputs have no Field with a label around them, so the placeholder also serves as their
  // accessible name.
  const field = (key: 'password' | 'confirmation' | 'hint', placeholder: string) => ({
    ...draft.bind(key),
    placeholder,
    'aria-label': placeholder,
  });
  const footer = (
    <>
      <Button onClick={() => save(false)}>설정만 저장</Button>
      <Button variant="primary" onClick={() => save(true)}>
        설정 후 바로 잠금
      </Button>
    </>
  );
  return (
    <ModalContent title="🔒 개인 화면 잠금 설정" footer={footer}>
      <Stack>
        <Hint>
          비밀번호를 정해 두면 자리를 비울 때 상단 [바로잠금] 버튼이나 Ctrl+Shift+L로 화면을 즉시 잠글 수
          있습니다.
        </Hint>
        <TextInput {...masked} {...field('password', '새 비밀번호 입력 (2~30자)')} autofocus />
        <TextInput
          {...masked}
          {...field('confirmation', '비밀번호 한 번 더 확인')}
          onEnter={() => save(true)}
        />
        <TextInput {...field('hint', '비밀번호 힌트 (선택, 예: 생일 4자리)')} />
        {error && <FieldError>{error}</FieldError>}
      </Stack>
    </ModalContent>
  );
}

export const QuickSetUpModal = () => (
  <Modal id={QUICK_MODAL} size="sm" closeOnBackdrop closesUnasked>
    <QuickSetUp />
  </Modal>
);

/**
 * Whether a lock exists can change while the app runs, so nothing here is fixed at load: text and
 * active are functions, title is a getter, and press decides at the moment of the click.
 */
export const screenLockButton: TitleBarButton = {
  id: 'btn-personal-lock-now-top',
  text: () => (hasScreenLock() ? '🔒 바로잠금' : '🔒 화면잠금'),
  get title() {
    return hasScreenLock()
      ? '자리 비울 때 클릭! 달력 화면 즉시 잠금 (단축키 Ctrl+Shift+L)'
      : '개인 화면 잠금 비밀번호 설정 (자리 비울 때 1클릭 잠금)';
  },
  // One button with two uses: it locks at once where a password is set, and otherwise opens the
  // dialog that sets one.
  press: () => (hasScreenLock() ? lockPersonalCalendarNow() : openPersonalLockQuickSetup()),
  active: hasScreenLock,
  leadsAway: true,
  inBar: true,
};
