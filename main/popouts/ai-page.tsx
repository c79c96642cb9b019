/** The assistant's page: it shows what the calendar's drawer shows, and reports what is done to it. */

import { createRef } from 'preact';
import type { Recogniser } from '../../src/ai-secretary/screen/speech';
import { quietEmoji } from '../../src/ui/quiet-emoji';
import type { AiPopoutPayload } from '../channels';
import {
  calendar,
  closestTo,
  DockTool,
  isSendKey,
  Mirror,
  PinTool,
  readPayload,
  redraw,
  scrollToEnd,
  startPage,
  Tool,
} from './frame';

/**
 * The payload object is kept and changed in place: a sync writes new avatar, badge and messages
 * into it, and the next redraw reads them from there.
 */
const view = readPayload<AiPopoutPayload>();
const title = (view.title || '누브라 AI 명령 비서').replace(/[<>&"]/g, '');
view.engineBadge = (view.engineBadge || '⚡ 명령 즉시실행 + Gemini AI').replace(/[<>&]/g, '');
document.title = view.title || 'AI 명령 비서';

const list = createRef<HTMLDivElement>();
/**
 * The command field is uncontrolled. The page gives it a text only at the first draw, through
 * `defaultValue`; after that its text is read and set through this ref, so redraws don't disturb
 * typing.
 */
const input = createRef<HTMLInputElement>();

// ---- commands

/** The calendar keeps it for its writer when another user takes over. */
const reportTyped = () => calendar.sendAiPopoutAction({ special: 'write', text: input.current!.value });

/**
 * Typed commands, chips and speech all end up here. Blank text is dropped before anything changes,
 * so it neither empties the field nor reaches the calendar. Any other command empties the field,
 * even when it came from a chip and something else was half typed.
 */
function run(text: string): void {
  const command = text.trim();
  if (!command) return;
  input.current!.value = '';
  // Setting `value` from a script fires no input event, so the emptied field has to be reported by
  // hand; otherwise the last text the calendar heard of would be the command just sent.
  reportTyped();
  calendar.sendAiPopoutCommand(command);
}

/**
 * A chip that carries a command is run as if typed; one with only a mirror id is reported as a
 * click on its counterpart. The field gets the focus back in each case, also when the click fell
 * between the chips.
 */
function runChip(event: MouseEvent): void {
  const { cmd, aisMirrorId } = closestTo(event, '.ais-chip')?.dataset ?? {};
  if (cmd) run(cmd);
  else if (aisMirrorId) calendar.sendAiPopoutAction({ actId: aisMirrorId });
  input.current!.focus();
}

let listening: Recogniser | null = null;

/**
 * The same button starts and stops. Stopping only asks the recogniser to end: `listening` stays
 * set until its `onend` arrives, so a second recogniser can't be started in between. Where the
 * browser has no recogniser, the click does nothing.
 */
function toggleListening() {
  if (listening) return listening.stop();
  const { webkitSpeechRecognition } = globalThis as { webkitSpeechRecognition?: new () => Recogniser };
  if (!webkitSpeechRecognition) return;
  listening = new webkitSpeechRecognition();
  listening.lang = 'ko-KR';
  // Only the first reading of the first result is used. When there is none, the empty string
  // reaches `run`, which ignores it.
  listening.onresult = ({ results }) => run(results[0]?.[0]?.transcript ?? '');
  // An error and a normal end both clear the state, so that the next click makes a new recogniser
  // and the button loses its recording look.
  listening.onerror = listening.onend = () => {
    listening = null;
    redraw();
  };
  listening.start();
  redraw();
}

// ---- the mirrored list: its controls are known by the ids that the calendar's page has given them

const FIELD = ':is(select, input)[data-ais-mirror-id]';
/**
 * Looked up anew at each call, because a sync can bring other fields.
 */
const mirroredFields = () => [...list.current!.querySelectorAll<HTMLInputElement>(FIELD)];
/**
 * The values are keyed by mirror id; if two fields had the same id, the later one in the page
 * would win.
 */
const fieldValues = () =>
  Object.fromEntries(mirroredFields().map((field) => [field.dataset['aisMirrorId']!, field.value]));

/**
 * Clicks on a select or an input are left to `reportChoice`, which hears of their changes. For
 * anything else the nearest element with a mirror id counts, so a click on an icon inside a button
 * still finds the button. The values of the fields go along, so the action arrives with what is
 * chosen here.
 */
function reportClick(event: MouseEvent): void {
  if (closestTo(event, 'select, input')) return;
  const actId = closestTo(event, '[data-ais-mirror-id]')?.dataset['aisMirrorId'];
  if (actId) calendar.sendAiPopoutAction({ actId, selectVals: fieldValues() });
}

/**
 * Without an `actId` this passes on values and presses nothing.
 */
function reportChoice(event: Event): void {
  if (!closestTo(event, FIELD)) return;
  calendar.sendAiPopoutAction({ selectOnly: true, selectVals: fieldValues() });
}

// A sync may carry only some parts, and what is absent stays as it is. An empty `typed` does clear
// the field, while an empty avatar or badge is ignored. Without new messages the list isn't
// scrolled and its fields are left alone.
calendar.onAiPopoutSync((payload) => {
  if (!payload) return;
  const { messagesHtml, headerAvatarSrc, engineBadge, typed } = payload;
  if (typed !== undefined) input.current!.value = typed;
  if (headerAvatarSrc) view.headerAvatarSrc = headerAvatarSrc;
  if (engineBadge) view.engineBadge = engineBadge;
  if (typeof messagesHtml !== 'string') return redraw();
  // Values and focus must be read before the redraw, which puts the calendar's copy in place of
  // these fields.
  const values = fieldValues();
  const focused = (document.activeElement as HTMLElement).dataset['aisMirrorId'];
  view.messagesHtml = messagesHtml;
  redraw();
  // What is chosen or half typed here is newer than the copy.
  for (const field of mirroredFields()) {
    const id = field.dataset['aisMirrorId']!;
    // A field whose id wasn't there before has no entry in `values` and keeps what came with the
    // copy.
    if (values[id]) field.value = values[id];
    if (id === focused) field.focus();
  }
  scrollToEnd(list.current!);
});

// ---- the page

function dock(): void {
  // Sent before the request to close, since closing ends the page that sends it.
  calendar.sendAiPopoutAction({ special: 'dock' });
  calendar.closeAiPopout();
}

const AiPage = () => (
  <>
    <header class="popout-bar">
      <div class="popout-name">
        <img
          src={view.headerAvatarSrc}
          alt="AI 비서"
          title="클릭하면 표정이 바뀌어요!"
          onClick={() => calendar.sendAiPopoutAction({ special: 'mood' })}
        />
        <div>
          <h1>
            {title} <small class="badge">독립창</small>
          </h1>
          <p>{view.engineBadge}</p>
        </div>
      </div>
      <PinTool pin={calendar.toggleAiPopoutPin} />
      <Tool
        title="창 크기·위치를 화면 중앙으로 복구"
        onClick={() => calendar.openAiPopout({ forceCenter: true })}
      >
        🎯 복구
      </Tool>
      <DockTool onClick={dock} />
      <Tool title="대화 지우기" onClick={() => calendar.sendAiPopoutAction({ special: 'clear' })}>
        🧹
      </Tool>
      <Tool onClick={calendar.closeAiPopout}>✕</Tool>
    </header>
    <Mirror class="popout-chips" html={view.chipsHtml} onClick={runChip} />
    <div class="popout-list" ref={list}>
      <Mirror class="ais-messages" html={view.messagesHtml} onClick={reportClick} onChange={reportChoice} />
    </div>
    <footer class="popout-composer">
      <button
        class={listening ? 'icon-btn recording' : 'icon-btn'}
        title="음성으로 명령하기"
        onClick={toggleListening}
      >
        {quietEmoji(listening ? '⏹️' : '🎤')}
      </button>
      <input
        ref={input}
        defaultValue={view.typed}
        placeholder="달력 밖에서도 자유롭게 시켜 보세요!"
        onInput={reportTyped}
        onKeyDown={(event) => {
          if (isSendKey(event)) run(event.currentTarget.value);
        }}
      />
      <button class="btn btn-primary" onClick={() => run(input.current!.value)}>
        실행
      </button>
    </footer>
  </>
);

// This has to come after the set-up above: the first draw fills `list` and `input`, which
// following the list's end and focusing the field rely on.
startPage(AiPage, list, () => input.current!.focus(), calendar.closeAiPopout);
