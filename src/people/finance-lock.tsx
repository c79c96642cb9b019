/** The PIN prompt in front of the money screens, and the switch that locks them. */
import { command } from '../core/command';
import { changeRows } from '../core/data/rows';
import { state } from '../core/state';
import { isStaffDevice, recordAudit } from '../core/sync';
import { requireKeys } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import {
  announceRights,
  canManageUsers,
  hasFinancePermission,
  lockFinance,
  unlockFinance,
} from '../core/user/rights';
import {
  Button,
  Card,
  closeModal,
  createDraft,
  Field,
  FormGrid,
  Modal,
  ModalContent,
  Notice,
  runAction,
  SmallButton,
  Stack,
  showModal,
  singleFlight,
  TextInput,
  useObservable,
} from '../ui';
import { NEEDS_ADMIN_LOGIN } from './accounts';
import { notePinEntered } from './device-user';
import { cancelPinReset, ForgottenPin } from './forgotten-pin';
import { isTypedAgain } from './new-pin';
import { hashPin } from './pin';
import {
  canUnlockAgain,
  canUnlockFinance,
  forgetFinancePin,
  hasMasterPin,
  hasOwnMasterPin,
  isAdministratorHere,
  isAdministratorsPin,
  isFinancePinLapsed,
  isMasterPin,
  isValidFinanceAdminPin,
  MAX_PIN_LENGTH,
  noteFinancePin,
  pinOwner,
  pinRefusal,
  replaceFinancePin,
  storeMasterPin,
} from './pins';
import { pinError } from './wrong-pins';

export const FINANCE_MODAL = 'finance-pin-modal';
export const DEFAULT_REASON = '견적서·거래명세서·매출 장부 열람';
export const WRONG_FINANCE_PIN = '❌ PIN 번호가 일치하지 않습니다. 사업장 대표 또는 관리자에게 문의하세요.';

interface PinRequest {
  reason: string;
  /** Returns why the PIN is refused, or undefined. By default any finance holder's PIN is accepted. */
  check?: (pin: string) => Promise<string | undefined>;
  /**
   * Runs through `runAction` once the prompt is closed and the rights are announced. The form for
   * setting a PIN never gets as far as this callback.
   */
  onUnlock?: () => unknown;
  /** The user wants to lock, and no PIN would unlock again: only the form for setting one is shown. */
  locksAfterSetUp?: boolean;
}

/**
 * One draft serves both forms: `pin` unlocks, while `oldPin` and `newPin` belong to the change
 * box. `isChanging` tells whether that box is unfolded under the prompt.
 */
const draft = createDraft({
  request: { reason: '' } as PinRequest,
  pin: '',
  isChanging: false,
  oldPin: '',
  newPin: '',
});

/** A newer request replaces the one that waits. */
export function askForFinancePin(request: PinRequest): void {
  // The reset comes before the new request is set, so nothing typed for the earlier one, and no
  // callback of it, is carried over.
  draft.reset();
  draft.set({ request, isChanging: Boolean(request.locksAfterSetUp) });
  showModal(FINANCE_MODAL);
}

/**
 * Anything but a function given as `retry` is dropped, so the confirming command can run
 * `onUnlock` without testing its type.
 */
export const promptFinanceUnlock = command('promptFinanceUnlock', (reason?: string, retry?: () => unknown) =>
  askForFinancePin({
    reason: reason || DEFAULT_REASON,
    onUnlock: typeof retry === 'function' ? retry : undefined,
  }),
);

const checkFinancePin = async (pin: string) => pinError(isValidFinanceAdminPin(pin), WRONG_FINANCE_PIN);

/** The guard of what only an administrator may do, whoever is logged in. */
export function requireAdministrator(reason: string, retry?: () => unknown): boolean {
  // True lets the caller go on at once. False means that the prompt is open and the caller must
  // stop: its work goes on only if it was passed as `retry`.
  if (isAdministratorHere()) return true;
  askForFinancePin({
    reason,
    check: async (pin) => pinError(isAdministratorsPin(pin), WRONG_FINANCE_PIN),
    ...(retry && { onUnlock: retry }),
  });
  return false;
}

/** Fields of earlier versions have cut a new PIN without a word, and its owner still types all of it. */
async function checkTyped(typed: string, check: NonNullable<PinRequest['check']>) {
  // The whole input is tried first, so a PIN that fits as typed is never shortened. Were the
  // maximum 8, a refused `1234567890` would be tried again as `12345678`. The result carries the
  // text that was checked last, because the caller must note the PIN that really matched and not
  // what was typed.
  const refusal = await check(typed);
  const cut = typed.slice(0, MAX_PIN_LENGTH);
  return refusal && cut !== typed ? { pin: cut, refusal: await check(cut) } : { pin: typed, refusal };
}

const confirmFinancePinUnlock = command(
  'confirmFinancePinUnlock',
  singleFlight(async () => {
    // Request and PIN are read together before anything is awaited, so the callback that runs
    // later belongs to the request for which this PIN was typed.
    const { request, pin: typed } = draft.get();
    const { pin, refusal } = await checkTyped(typed.trim(), request.check ?? checkFinancePin);
    if (refusal) {
      showToast(refusal, 'error');
      // The window stays open with the wrong PIN selected, so the next key typed replaces it.
      document.querySelector<HTMLInputElement>('#finance-pin-input')?.select();
      return;
    }
    unlockFinance();
    noteFinancePin(pin);
    // Closing resets the draft through the modal's `onClose`. `onUnlock` survives because
    // `request` was taken out beforehand.
    closeModal(FINANCE_MODAL);
    // Announced only after the unlocking, so whatever redraws on it finds the money open, and
    // before `onUnlock`, which may show such a screen.
    announceRights();
    // The PIN of a member who merely holds the finance right leaves a requested reset running.
    // Only an administrator's shows that the PIN is still known.
    if (isAdministratorsPin(pin)) cancelPinReset();
    showToast('👑 대표/관리자 권한이 인증되어 견적서·거래명세서·매출 장부 잠금이 해제되었습니다!', 'success');
    if (request.onUnlock) void runAction(request.onUnlock);
  }),
);

function switchToStaffMode(): void {
  lockFinance();
  announceRights();
  showToast(
    '🔒 [직원 공유 모드]로 전환되었습니다! 견적서·거래명세서·매출·미수금이 화면에서 모두 숨겨집니다. (다시 열람하려면 상단 [🔒 직원모드] 클릭)',
  );
}

/** Whoever knows only the old PIN is out, on every device that it has unlocked. */
export function lockAfterNewPin(): void {
  // Runs after every change to the list of users, so it has to stay silent when the money is
  // locked already or the PIN used here still holds.
  if (!hasFinancePermission() || !isFinancePinLapsed()) return;
  lockFinance();
  forgetFinancePin();
  announceRights();
  showToast('🔒 PIN 번호가 바뀌어 매출·견적을 다시 잠갔습니다. 새 PIN 번호로 열어 주세요.');
}

const FIRST_PIN_IS_OWNERS =
  '아직 정해진 대표 PIN 번호가 없습니다. 첫 PIN 번호는 대표님이 대표/관리자 계정으로 로그인해서 정해 주세요.';

/** Also becomes an administrator's login PIN, on every device: the first is that of the one who sets it. */
const changeFinanceMasterPin = command(
  'changeFinanceMasterPin',
  singleFlight(async () => {
    const { request, oldPin } = draft.get();
    const newPin = draft.get().newPin.trim();
    // Where no PIN has been set, `wrong` is false and the first one can be chosen without an old
    // one.
    const wrong =
      hasMasterPin() && pinError(isMasterPin(oldPin.trim()), '현재 PIN 번호가 일치하지 않습니다.');
    if (wrong) return showToast(wrong, 'error');
    // Knowing the old PIN is not enough: the user who is logged in must also be allowed to manage
    // users. The message depends on whether a PIN of the firm's own exists.
    if (!canManageUsers())
      return showToast(hasOwnMasterPin() ? NEEDS_ADMIN_LOGIN : FIRST_PIN_IS_OWNERS, 'warn');
    if (!requireKeys()) return;
    // Without an owner, an administrator with an empty id stands in, so the new PIN is still
    // judged as an administrator's.
    const refusal = pinRefusal(newPin, pinOwner() ?? { id: '', role: 'admin' });
    if (refusal) return showToast(refusal, 'warn');
    if (!(await isTypedAgain(newPin))) return;
    // Asked again after the wait for the second typing, since the list of users may have changed
    // meanwhile.
    const admin = pinOwner();
    const hash = hashPin(newPin);
    // Stored on this device first. If that fails, the command ends before the administrator's row
    // is touched, and the old PIN stays in force there.
    if (!storeMasterPin(hash))
      return showToast('이 기기에 PIN 번호를 저장하지 못했습니다. 저장 공간을 확인해 주세요.', 'error');
    if (admin) {
      // Has to precede the change of the row: `lockAfterNewPin` follows changes to `cal_users` and
      // would take the PIN that opened this device for a lapsed one.
      replaceFinancePin(admin.pin_code, hash);
      // `admin` still carries the old PIN, hence the copy with the new hash. Once noted, the same
      // hash coming back in the user's row counts as entered and does not log them out.
      if (admin.id === state.currentUser?.id) notePinEntered({ ...admin, pin_code: hash });
      if ((await changeRows('cal_users', admin.id, { pin_code: hash })) === 'failed') return;
      void recordAudit('USER_CHANGE', 'user', admin.id, `${admin.name} (PIN 번호 변경)`);
    }
    draft.set({ oldPin: '', newPin: '', isChanging: false });
    showToast('🔐 대표/관리자 PIN 번호가 변경되었습니다.', 'success');
    // An ordinary change ends here, with the prompt still open and its change box folded. Only a
    // request to lock goes on, now that a PIN exists to unlock with.
    if (!request.locksAfterSetUp) return;
    closeModal(FINANCE_MODAL);
    switchToStaffMode();
  }),
);

export const onFinanceHeaderChipClick = command('onFinanceHeaderChipClick', () => {
  // The order of the cases matters. Locking at once needs a PIN that can unlock again, or a staff
  // device. Otherwise a user who may not manage users is turned away, and one who may has to set a
  // PIN first, or nobody could get back in.
  if (!hasFinancePermission()) promptFinanceUnlock('대표/관리자 매출·견적·거래명세서 열람 모드 전환');
  else if (canUnlockAgain() || isStaffDevice()) switchToStaffMode();
  else if (!canManageUsers()) showToast(FIRST_PIN_IS_OWNERS, 'warn');
  else askForFinancePin({ reason: '직원 공유 모드로 잠그기', locksAfterSetUp: true });
});

function ChangeBox({ autofocus }: { autofocus?: boolean }) {
  useObservable(draft);
  const field = { type: 'password', onEnter: changeFinanceMasterPin } as const;
  // The same test decides in `changeFinanceMasterPin` whether the old PIN is checked. The two must
  // agree, or a PIN would be demanded for which there is no field.
  const asksOldPin = hasMasterPin();
  return (
    <Card id="finance-pin-change-box" title="🔐 대표 권한 해제용 PIN 번호 변경">
      <FormGrid columns={asksOldPin ? 2 : 1}>
        {asksOldPin && (
          <TextInput
            {...field}
            {...draft.bind('oldPin')}
            id="finance-old-pin"
            placeholder="현재 PIN"
            aria-label="현재 PIN"
          />
        )}
        <TextInput
          {...field}
          {...draft.bind('newPin')}
          id="finance-new-pin"
          placeholder={`새 PIN 4~${MAX_PIN_LENGTH}자리`}
          aria-label={`새 PIN 번호 (4~${MAX_PIN_LENGTH}자리)`}
          autofocus={autofocus}
        />
      </FormGrid>
      <Button variant={autofocus ? 'primary' : 'default'} onClick={() => changeFinanceMasterPin()}>
        변경저장
      </Button>
    </Card>
  );
}

function Prompt() {
  const { request, isChanging } = useObservable(draft);
  const close = () => closeModal(FINANCE_MODAL);
  const reason = <Notice id="finance-pin-reason">📌 요청 항목: {request.reason}</Notice>;
  if (request.locksAfterSetUp) {
    return (
      <ModalContent title="🔒 대표 · 관리자 PIN 번호 설정" footer={<Button onClick={close}>취소</Button>}>
        <Stack>
          {reason}
          <p>
            잠근 뒤 다시 열 때 쓸 PIN 번호(4~8자리)를 먼저 정해 주세요. 대표님의 로그인 PIN도 이 번호가
            됩니다.
          </p>
          <ChangeBox autofocus />
        </Stack>
      </ModalContent>
    );
  }
  const footer = (
    <>
      <Button onClick={close}>취소 (직원모드 유지)</Button>
      <Button variant="primary" onClick={() => confirmFinancePinUnlock()}>
        🔓 권한 인증 및 열람하기
      </Button>
    </>
  );
  // The hint about a missing PIN appears only for requests without their own `check`, because
  // `canUnlockFinance` speaks for the default one.
  return (
    <ModalContent title="🔒 대표 · 관리자 전용 권한 인증" footer={footer}>
      <Stack>
        {reason}
        <p>
          <b>견적서 · 거래명세서 · 매출/미수금 장부</b>는 사업장 대표·관리자 및 권한 부여 직원만 열람할 수
          있습니다. (대표/관리자 PIN 번호 입력)
        </p>
        <Field
          id="finance-pin-input"
          label="🔑 대표 / 관리자 PIN 번호 입력"
          hint={
            !request.check &&
            !canUnlockFinance() &&
            '아직 정해진 PIN 번호가 없습니다. 대표님 기기에서 먼저 PIN 번호를 정해 주세요.'
          }
        >
          <TextInput
            {...draft.bind('pin')}
            type="password"
            placeholder="PIN 번호 입력 후 Enter"
            onEnter={confirmFinancePinUnlock}
            autofocus
          />
        </Field>
        <ForgottenPin user={pinOwner()}>
          <SmallButton variant="ghost" onClick={() => draft.set({ isChanging: !isChanging })}>
            ⚙️ 대표 PIN 비밀번호 변경하기
          </SmallButton>
        </ForgottenPin>
        {isChanging && <ChangeBox />}
      </Stack>
    </ModalContent>
  );
}

export const FinancePinModal = () => (
  <Modal id={FINANCE_MODAL} width="480px" closesUnasked onClose={() => draft.reset()}>
    <Prompt />
  </Modal>
);
