/** The way back when a PIN is forgotten. An administrator's is replaced where one still works. */
import type { ComponentChildren } from 'preact';
import { command } from '../core/command';
import { changeRows, findRow } from '../core/data/rows';
import { state } from '../core/state';
import { recordAudit } from '../core/sync';
import { isAdminsDevice } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { confirmAction, Notice, SmallButton, showAlert, Toolbar, useRevision } from '../ui';
import { askForPin } from './new-pin';
import { hashPin } from './pin';
import { canUnlockFinance } from './pins';
import { NEEDS_CLOUD, resetRequest } from './reset-request';

/**
 * The key is built by a function, so it follows the workspace that is open at the time, and a
 * reset requested in one firm does not count in another.
 */
const reset = resetRequest(() => `zodaz_pin_reset_${state.workspaceId}`);

/** To be called when an administrator's PIN was entered. */
export function cancelPinReset(): void {
  // Called at every unlocking with an administrator's PIN, so without a request it must do nothing
  // and show nothing.
  if (!reset.isAsked()) return;
  reset.end();
  showToast('누군가 신청해 둔 대표 PIN 번호 초기화를 취소했습니다.', 'warn');
}

const ASK_OWNER =
  '대표님께 부탁해 주세요. 대표님 기기의 [👥 직원 · 열람권한]에서 내 이름의 [✏️ 이름·권한 설정]을 누르면 새 PIN 번호를 정할 수 있습니다.';
const ELSEWHERE = [
  '관리자가 PIN 번호로 로그인해 있는 다른 기기에서 새 PIN 번호를 정할 수 있습니다. 매출·견적이 열려 있으면 [👥 직원 · 열람권한]에서 바로, 잠겨 있으면 이 창의 [PIN 번호를 잊으셨나요?]로 하루 뒤에 정합니다.',
  '그런 기기도 없으면 회사 클라우드를 운영하는 분에게 부탁해 주세요. 다시 들어오게 해 드릴 수 있습니다.',
].join('\n');
const WAIT =
  '이 기기에 관리자가 로그인해 있으므로 대표 PIN 번호를 새로 정할 수 있습니다.\n다른 사람이 이 기기에서 몰래 바꾸지 못하게 24시간을 기다립니다. 그 사이에 대표 PIN 번호로 열면 취소됩니다.';

async function setNewPin(admin: WorkspaceUser): Promise<void> {
  const pin = await askForPin(admin, '🔑 새 대표 PIN 번호', `${admin.name}님의 새 PIN 번호를 입력해 주세요.`);
  // The request is ended only after the new PIN has been stored. Whoever cancels the input, or
  // whose change fails, can try again without waiting another day.
  if (!pin || (await changeRows('cal_users', admin.id, { pin_code: hashPin(pin) })) === 'failed') return;
  reset.end();
  void recordAudit('USER_CHANGE', 'user', admin.id, `${admin.name} (PIN 번호 초기화)`);
  showToast('🔐 새 PIN 번호를 정했습니다. 이 번호로 열어 주세요.', 'success');
}

/**
 * Works through the cases from the least to the most that can be done here: another member is sent
 * to the owner, an administrator on a device that is not an administrator's is sent elsewhere, and
 * only then does the reset itself count.
 */
const helpWithPin = command('helpWithForgottenPin', async (userId: string): Promise<void> => {
  const user = findRow('cal_users', userId);
  if (user?.role !== 'admin') return showAlert(ASK_OWNER, 'PIN 번호를 잊으셨나요?');
  if (!isAdminsDevice()) return showAlert(ELSEWHERE, 'PIN 번호를 잊으셨나요?');
  // Three answers: undefined when it cannot be told without the cloud, true when the wait is over,
  // and false when it still runs or nothing was requested.
  const isOver = await reset.isOver();
  if (isOver === undefined) return showToast(NEEDS_CLOUD, 'warn');
  if (isOver) return setNewPin(user);
  // A running request is left as it is, so pressing the button again does not start the 24 hours
  // anew.
  if (
    reset.isAsked() ||
    !(await confirmAction({ title: 'PIN 번호 초기화', text: WAIT, confirmLabel: '초기화 신청' }))
  )
    return;
  reset.ask();
  void recordAudit('USER_CHANGE', 'user', user.id, `${user.name} (PIN 번호 초기화 신청)`);
});

/** Under the field that asks for this member's PIN, with what else can be done there. */
export function ForgottenPin({
  user,
  children,
}: {
  user: WorkspaceUser | undefined;
  children?: ComponentChildren;
}) {
  // The state of the reset lies outside the component, so it is redrawn by hand when the command
  // has ended. Otherwise the notice about a new request would not appear.
  const [, redraw] = useRevision();
  const news = reset.news('[PIN 번호를 잊으셨나요?]를 눌러', '새 PIN 번호를 정할', '대표 PIN 번호');
  // An owner who has none is locked out as well, once a manager's PIN has locked the money.
  const mayBeForgotten = user?.pin_code || (user?.role === 'admin' && canUnlockFinance());
  // Without the link the children are still shown, which keeps the button for changing the PIN in
  // the finance prompt.
  if (!user || !mayBeForgotten) return children ? <Toolbar>{children}</Toolbar> : null;
  return (
    <>
      {news && user.role === 'admin' && <Notice tone="warn">{news}</Notice>}
      <Toolbar>
        <SmallButton variant="ghost" onClick={() => helpWithPin(user.id).then(redraw)}>
          PIN 번호를 잊으셨나요?
        </SmallButton>
        {children}
      </Toolbar>
    </>
  );
}
