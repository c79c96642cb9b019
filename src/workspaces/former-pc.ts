/** A new PC whose data folder was copied from the former one goes on with that one's data. */
import { hasWork } from '../backups/whose';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import { formatDateYMD } from '../core/values/dates';
import { askWhichWay } from '../ui';

const MOST_OFFERED = 3;
const ANEW = '';

export async function offerFormerPc(): Promise<void> {
  const found = (await hostBridge()?.findFormerPcs?.()) ?? [];
  // What was entered here meanwhile would be out of sight.
  if (!found.length || hasWork(state)) return;
  const pcs = found.slice(0, MOST_OFFERED);
  const chosen = await askWhichWay({
    title: '📦 다른 PC의 자료가 있습니다',
    text: [
      ...pcs.map(({ name, usedAt }) => `• ${name} (${formatDateYMD(usedAt)}까지 사용)`),
      '',
      '새 PC로 옮기면서 폴더를 복사해 오셨으면 그 자료를 이어서 씁니다. 일정과 장부, 업무항목과 고정단가가 그대로 나오고, 메일 비밀번호와 AI 키, 회사 캘린더를 함께 쓰시면 회사 비밀번호와 PIN 번호만 다시 넣으시면 됩니다.',
      '여러 PC가 한 폴더에서 함께 켜는 프로그램이면 [새로 시작]을 눌러 주세요.',
    ].join('\n'),
    choices: [
      { value: ANEW, label: '새로 시작' },
      ...pcs.toReversed().map(({ name }) => ({ value: name, label: `${name} 이어서 쓰기` })),
    ],
  });
  if (chosen !== undefined) await hostBridge()?.goOnWithPc?.(chosen);
}
