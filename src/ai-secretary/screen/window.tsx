/** The drawer and its pop-out: where the assistant is shown, and what the pop-out reports. */
import type { AiPopoutAction, AiPopoutPayload } from '../../../main/channels';
import { engineBadgeText } from '../../ai-engine/screens/status';
import { command } from '../../core/command';
import { hostBridge, saveHostConfig } from '../../core/host';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { createPopout } from '../../ui';
import { conversation } from '../conversation';
import { handleUserCommand } from '../pipeline';
import type { Mood } from '../types';
import { BrowserPopout } from './browser-popout';
import { AI_SEC_AVATARS } from './character';
import { typedOrder } from './composer';
import { drawer } from './panel';
import { showWelcome } from './welcome';

// ---- the face in the header

const MOODS: readonly Mood[] = ['wink', 'guide', 'cal', 'memo', 'think', 'idle'];
let moodIndex = 0;

export function showNextMood(): void {
  moodIndex = (moodIndex + 1) % MOODS.length;
  conversation.patch({ mood: MOODS[moodIndex]! });
}

// ---- the pop-out

const findControl = (mirrorId: string) =>
  document.querySelector<HTMLElement>(`#${drawer.spec.id} [data-ais-mirror-id="${CSS.escape(mirrorId)}"]`);

/** The drawn list as markup. What was chosen and typed is no part of that until it stands in attributes. */
function listMarkup(): string {
  const list = document.getElementById('ais-messages')!;
  const copy = list.cloneNode(true) as HTMLElement;
  const fields = [...list.querySelectorAll<HTMLInputElement | HTMLSelectElement>('input, select')];
  for (const [index, field] of [...copy.querySelectorAll('input, select')].entries()) {
    const { value } = fields[index]!;
    if (field instanceof HTMLSelectElement) {
      for (const option of field.options) option.toggleAttribute('selected', option.value === value);
    } else field.setAttribute('value', value);
  }
  return copy.innerHTML;
}

const isLight = () => getComputedStyle(document.documentElement).colorScheme === 'light';

export const popout = createPopout<AiPopoutPayload>({
  panel: drawer,
  payload: () => ({
    title: '누브라 AI 명령 비서',
    isLight: isLight(),
    headerAvatarSrc: AI_SEC_AVATARS[conversation.get().mood],
    engineBadge: engineBadgeText(),
    chipsHtml: document.querySelector(`#${drawer.spec.id} .ais-chips`)?.innerHTML ?? '',
    messagesHtml: listMarkup(),
  }),
  host: {
    open: (payload) => hostBridge()?.openAiPopout?.({ ...payload, typed: typedOrder.get() }),
    sync: (payload) => hostBridge()?.syncAiPopout?.(payload),
    close: () => hostBridge()?.closeAiPopout?.(),
    onClosed: (listener) => hostBridge()?.onAiPopoutClosed?.(listener),
  },
  browser: {
    name: 'ai_sec_popout_web',
    title: '누브라 AI 명령 비서 (독립창)',
    width: 470,
    height: 680,
    Page: (payload) => <BrowserPopout {...payload} run={handleUserCommand} act={handlePopoutAction} />,
  },
  texts: {
    opened: '🪟 AI 비서를 독립 창으로 뺐습니다! 달력 밖 어디로든 자유롭게 옮겨 쓰세요.',
    blocked: '브라우저 팝업 차단을 해제하시면 AI 비서를 별도 창으로 뺄 수 있습니다.',
  },
});

function takeValues(values: Record<string, string>): void {
  for (const [mirrorId, value] of Object.entries(values)) {
    const field = findControl(mirrorId);
    const isSelect = field instanceof HTMLSelectElement;
    if (!(isSelect || field instanceof HTMLInputElement) || field.value === value) continue;
    field.value = value;
    field.dispatchEvent(new Event(isSelect ? 'change' : 'input', { bubbles: true }));
  }
}

/** Does in the drawer what was done to its copy. */
function handlePopoutAction({ actId, selectVals, selectOnly, special, text }: AiPopoutAction): void {
  if (!popout.isOpen()) return;
  takeValues(selectVals ?? {});
  if (selectOnly) return;
  if (special === 'write') typedOrder.set(text ?? '');
  else if (special === 'dock') popout.dock();
  else if (special === 'clear') showWelcome();
  else if (special === 'mood') showNextMood();
  else if (actId) findControl(actId)?.click();
}

export function followPopout(): void {
  // The next user's words take the place of this one's there too.
  holds([() => () => popout.sync({ typed: typedOrder.get() })]);
  const host = hostBridge();
  host?.onAiPopoutCommand?.((text) => handleUserCommand(text));
  host?.onAiPopoutAction?.(handlePopoutAction);
  // One that was open before this page was loaded shows a conversation that is gone.
  void host?.closeAiPopout?.();
}

// ---- showing the drawer

/** In this page, wherever it was before. */
export function showDrawer(): void {
  if (popout.isOpen()) popout.dock();
  else drawer.open();
}

/** What a click on the floating button does. */
export const toggleAiSecretaryDrawer = command('toggleAiSecretaryDrawer', (): void => {
  if (popout.isOpen()) void popout.open();
  else if (drawer.isOpen()) drawer.close();
  else drawer.open();
});

export function centreDrawer(): void {
  showDrawer();
  drawer.centre();
}

/** For a window that got lost: on another monitor, behind the calendar, too small. */
export const resetAiSecretaryWindow = command('resetAiSecretaryWindow', async (): Promise<void> => {
  centreDrawer();
  await saveHostConfig({ aiPopoutBounds: null }).catch(() => {});
  showToast('🎯 AI 비서 창을 화면 중앙 기본 위치로 복구했습니다!', 'success');
});

// ---- for other features

/** Shows the assistant and gives it a command. */
export function askAiSecretary(text: string): Promise<void> {
  if (!popout.isOpen()) drawer.open();
  return handleUserCommand(text);
}
