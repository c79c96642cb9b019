/** A new PC whose data folder was copied from the former one goes on with that one's data. What was entered here comes along. */
import type { FormerPc } from '../../main/channels';
import { userChanged } from '../core/app-events';
import { hostBridge, saveHostConfig } from '../core/host';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import { canManageUsers } from '../core/user/rights';
import { formatDateYMD } from '../core/values/dates';
import { started } from '../shell/start-up';
import { askWhichWay, confirmAction } from '../ui';
import { bringIn } from './actions';
import { saveHostFile } from './save';
import { buildBackup } from './snapshot';
import { hasWork } from './whose';

const MOST_OFFERED = 3;
const AS_IT_IS = '';

const WHAT_COMES =
  '일정과 장부, 업무항목과 고정단가가 그대로 나오고, 메일 비밀번호와 AI 키, 회사 캘린더를 함께 쓰시면 회사 비밀번호와 PIN 번호만 다시 넣으시면 됩니다.';
const whatStays = () => (hasWork(state) ? ' 이 PC에 그사이 적은 일정과 장부도 함께 옮겨 드립니다.' : '');

async function goOnWith(name: string): Promise<void> {
  if (hasWork(state)) {
    const { fileName, error } = await saveHostFile('이어쓰기전백업', await buildBackup());
    if (!fileName)
      return showToast(`이 PC의 자료를 먼저 백업하지 못해 그대로 두었습니다. ${error ?? ''}`, 'error');
    await saveHostConfig({ broughtAlong: fileName });
  }
  await hostBridge()?.goOnWithPc?.(name);
}

/** From the list of the backups, where it stands until this PC has its data. */
export async function askToGoOnWith({ name, usedAt }: FormerPc): Promise<void> {
  const text = `${name}에서 ${formatDateYMD(usedAt)}까지 쓰던 자료를 이 PC에서 이어서 쓸까요? ${WHAT_COMES}${whatStays()}`;
  if (await confirmAction({ text, confirmLabel: '이어서 쓰기' })) await goOnWith(name);
}

/** Asks until somebody has answered, and as long as the calendar is empty. */
export async function offerFormerPc(): Promise<void> {
  const found = (await hostBridge()?.findFormerPcs?.()) ?? [];
  const isOpen = !hasWork(state) || (state.config.asksForFormerPc !== false && canManageUsers());
  if (!found.length || !isOpen) return;
  const pcs = found.slice(0, MOST_OFFERED);
  const chosen = await askWhichWay({
    title: '📦 다른 PC의 자료가 있습니다',
    text: [
      ...pcs.map(({ name, usedAt }) => `• ${name} (${formatDateYMD(usedAt)}까지 사용)`),
      '',
      `새 PC로 옮기면서 폴더를 복사해 오셨으면 그 자료를 이어서 씁니다. ${WHAT_COMES}${whatStays()}`,
      '여러 PC가 한 폴더에서 함께 켜는 프로그램이면 [새로 시작]을 눌러 주세요. 나중에 [백업 · 변경이력]에서 이어서 쓸 수도 있습니다.',
    ].join('\n'),
    choices: [
      { value: AS_IT_IS, label: '새로 시작' },
      ...pcs.toReversed().map(({ name }) => ({ value: name, label: `${name} 이어서 쓰기` })),
    ],
  });
  if (chosen === AS_IT_IS) await hostBridge()?.goOnWithPc?.(AS_IT_IS);
  else if (chosen) await goOnWith(chosen);
}

/** As soon as an administrator works here, whose data it comes into. */
export function bringAlong(): void {
  const bring = async () => {
    const { broughtAlong } = state.config;
    if (!broughtAlong || !canManageUsers()) return;
    state.config = { ...state.config, broughtAlong: undefined };
    const read = await hostBridge()?.readBackup?.(broughtAlong);
    const isIn = read?.ok && (await bringIn(read.data, '이 PC에 적어 둔 자료', 'merge', 'ours'));
    // Until then it stands among the backups, and the next start tries again.
    if (isIn) await saveHostConfig({ broughtAlong: '' });
  };
  userChanged.on(bring);
  void started.then(bring);
}
