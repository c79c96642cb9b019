/** What the pages of both pop-outs share. They run inside their windows; the bridge is all they have. */
import { type ComponentChildren, type RefObject, render, type VNode } from 'preact';
import { followEnd } from '../../src/ui/dom/follow-end';
import { quietEmoji } from '../../src/ui/quiet-emoji';
import type { CalendarApp } from '../channels';

export { scrollToEnd } from '../../src/ui/dom/follow-end';
export { Mirror } from '../../src/ui/floating/mirror';

export const calendar = (globalThis as unknown as { calendarApp: CalendarApp }).calendarApp;

/** The host has put what the page shows first into its file. */
export const readPayload = <Payload,>(): Payload =>
  JSON.parse(document.getElementById('payload')!.textContent!);

let draw = () => {};
export const redraw = () => draw();

/** `close` is what Escape does. */
export function startPage(
  Page: () => VNode,
  list: RefObject<HTMLElement | null>,
  focusInput: () => void,
  close: () => void,
) {
  draw = () => render(<Page />, document.body);
  draw();
  window.addEventListener('keydown', (event) => {
    if (event.key === 'Escape' && !event.isComposing && !event.defaultPrevented) close();
  });
  followEnd(list.current!);
  focusInput();
}

/** Enter sends; but while a Korean syllable is being put together it only ends the syllable. */
export const isSendKey = (event: KeyboardEvent) =>
  event.key === 'Enter' && !event.shiftKey && !event.isComposing;

export const closestTo = (event: Event, selector: string) =>
  (event.target as Element).closest<HTMLElement>(selector);

interface ToolProps {
  title?: string;
  isOn?: boolean;
  onClick: () => void;
  children: ComponentChildren;
}

export const Tool = ({ title, isOn, onClick, children }: ToolProps) => (
  <button class={isOn ? 'popout-tool on' : 'popout-tool'} title={title} onClick={() => onClick()}>
    {quietEmoji(children)}
  </button>
);

let isPinned = true;

export const PinTool = ({ pin }: { pin: (isPinned: boolean) => void }) => (
  <Tool
    title="항상 다른 창 위에 고정 켜기/끄기"
    isOn={isPinned}
    onClick={() => {
      isPinned = !isPinned;
      pin(isPinned);
      redraw();
    }}
  >
    {isPinned ? '📌 고정' : '📌 해제'}
  </Tool>
);

export const DockTool = ({ onClick }: { onClick: () => void }) => (
  <Tool title="달력 안으로 다시 넣기" onClick={onClick}>
    ↩️ 달력으로
  </Tool>
);
