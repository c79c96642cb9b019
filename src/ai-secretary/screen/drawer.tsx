/** The assistant's drawer, and the button that opens it. */
import './drawer.css';
import { useLayoutEffect } from 'preact/hooks';
import { ApiKeyButton, ApiKeyPanel, EngineBadge, keyPanelOpen } from '../../ai-engine/screens/wizard';
import { readLocal } from '../../core/device/local-storage';
import { showToast } from '../../core/toast';
import { Region } from '../../shell/contributions';
import {
  Button,
  cx,
  FloatingButton,
  FloatingPanelWindow,
  firstPicture,
  PanelHeader,
  SmallButton,
  Spacer,
  useObservable,
  usePhoneLayout,
  usePictureIntake,
} from '../../ui';
import { conversation } from '../conversation';
import { AI_SEC_AVATARS } from './character';
import { Chips } from './chips';
import { Composer } from './composer';
import { MemoryCount, MemoryPanel, toggleMemoryPanel, useMemoryPanel } from './memory-panel';
import { MessageList } from './messages';
import { drawer } from './panel';
import { compressAndAttachAiImage } from './picture';
import { showWelcome } from './welcome';
import {
  centreDrawer,
  popout,
  resetAiSecretaryWindow,
  showNextMood,
  toggleAiSecretaryDrawer,
} from './window';

/**
 * Adds the region's name to the shared list of types, which is what lets the header below place it
 * by that name. The type object asks for no particular props.
 */
declare module '../../shell/feature' {
  interface Regions {
    /** Among the tools in the assistant's header. */
    'assistant-tools': object;
  }
}

/**
 * A click doesn't change the picture here: it asks for the next mood, and the face follows once
 * the conversation holds it.
 */
function Face() {
  const mood = useObservable(conversation, ({ mood }) => mood);
  return (
    <img
      id="ais-hdr-avatar"
      class="ais-hdr-avatar"
      src={AI_SEC_AVATARS[mood]}
      alt="AI 비서"
      title="클릭하면 표정이 바뀌어요!"
      onClick={showNextMood}
    />
  );
}

function WindowTools() {
  // beforeEnlarging also serves as the sign that the drawer is enlarged: while it is set, the
  // button offers the way back to the basic size.
  const { beforeEnlarging } = useObservable(drawer);
  return (
    <span class="ais-window-tools">
      <SmallButton
        id="ais-popout-btn"
        variant="ghost"
        title="달력 프레임 밖 독립 창으로 빼기 (다른 모니터/바탕화면 자유 이동·크기 조절)"
        onClick={popout.open}
      >
        🪟 <span>창 분리</span>
      </SmallButton>
      <SmallButton
        id="ais-expand-btn"
        variant="ghost"
        title="창 크게보기 / 기본크기 전환"
        onClick={drawer.toggleEnlarged}
      >
        {beforeEnlarging ? '⤡' : '⤢'} <span>{beforeEnlarging ? '기본' : '크게'}</span>
      </SmallButton>
    </span>
  );
}

/**
 * On a phone the tools for moving, enlarging and popping out are left out along with the hint
 * about dragging; closing, memory, key and clearing stay.
 */
function Header() {
  // A phone gives the drawer one place and one size.
  const isPhone = usePhoneLayout();
  function centre() {
    centreDrawer();
    showToast('🎯 AI 비서 창을 화면 중앙 기본 크기로 복구했습니다!', 'success');
  }
  return (
    <PanelHeader panel={drawer} id="ais-drag-hdr">
      <Face />
      <div class="ais-hdr-name" title={isPhone ? undefined : '드래그하여 이동 · 더블클릭하여 크기 전환'}>
        <h2>누브라 AI 명령 비서</h2>
        <EngineBadge />
      </div>
      {!isPhone && <WindowTools />}
      <Button id="ais-close-btn" icon="✕" title="창 닫기" onClick={drawer.close} />
      <div class="ais-toolbar">
        <SmallButton
          id="ais-memory-btn"
          variant="ghost"
          title="AI 비서가 영구 기억 중인 교정·규칙 보기 및 관리"
          onClick={() => {
            // The key panel and the memory panel open from the same toolbar. Closing the first one
            // here keeps both from standing open when the memory is opened.
            keyPanelOpen.set(false);
            toggleMemoryPanel();
          }}
        >
          🧠 기억
          <MemoryCount />
        </SmallButton>
        <ApiKeyButton />
        <Region name="assistant-tools" />
        <Spacer />
        {!isPhone && (
          <SmallButton
            id="ais-center-btn"
            variant="ghost"
            title="AI 비서 창 크기·위치를 화면 중앙 기본상태로 즉시 복구"
            onClick={centre}
          >
            🎯 복구
          </SmallButton>
        )}
        <SmallButton
          id="ais-clear-btn"
          variant="ghost"
          title="현재 대화 내용 초기화"
          onClick={() => showWelcome()}
        >
          🧹 지우기
        </SmallButton>
      </div>
    </PanelHeader>
  );
}

function Content() {
  // Only emptiness is taken from the conversation, since the messages themselves are drawn further
  // down by MessageList.
  const isEmpty = useObservable(conversation, ({ messages }) => messages.length === 0);
  // Both hooks run before includes looks at their results. Joined with || the second would be
  // skipped whenever the first is true, and the hooks would no longer run in the same order at
  // each draw.
  const hasPanel = [useMemoryPanel(), useObservable(keyPanelOpen)].includes(true);
  // Of several pictures dropped or pasted together only one is attached, since a command takes a
  // single picture.
  const { isOver, areaProps } = usePictureIntake((pictures) =>
    compressAndAttachAiImage(firstPicture(pictures)),
  );
  // Also after another workspace was entered or another user has logged in.
  useLayoutEffect(() => {
    // Emptiness is the only trigger, so whoever empties the conversation needn't think of the
    // welcome. As a layout effect it runs before the browser paints, so the bare list doesn't
    // flash up.
    if (isEmpty) showWelcome(true);
  }, [isEmpty]);
  return (
    <div class={cx('ais-content', hasPanel && 'has-panel', isOver && 'ais-drag-over')} {...areaProps}>
      <Header />
      <ApiKeyPanel />
      <MemoryPanel />
      <Chips />
      <MessageList />
      <Composer />
    </div>
  );
}

export const AssistantDrawer = () => (
  <FloatingPanelWindow panel={drawer} label="AI 비서">
    <Content />
  </FloatingPanelWindow>
);

/**
 * The button stores its place under this key and ButtonRoom looks for it there. Both have to use
 * the same one, or the room would stay reserved after the button was moved away.
 */
const PLACE_KEY = 'zodaz_fab_pos_ai_v1';

function OpenButton() {
  // Whatever isn't 'closed' counts as open, so aria-expanded is also true for a drawer that is
  // shown in some other way.
  const isOpen = useObservable(drawer, ({ view }) => view !== 'closed');
  return (
    <FloatingButton
      id="ai-secretary-fab"
      placeKey={PLACE_KEY}
      class="ais-fab"
      title="AI 명령 비서 열기 (드래그하여 원하는 위치로 이동 · 위치 자동 기억)"
      aria-expanded={isOpen}
      onClick={({ shiftKey }) => {
        // A plain click ends here. Only with Shift held does it go on to fetch the drawer to the
        // centre, which helps when it was left at an awkward place.
        if (!shiftKey) return toggleAiSecretaryDrawer();
        centreDrawer();
        showToast('🔄 AI 비서 창을 화면 중앙으로 불러왔습니다!', 'info');
      }}
      onContextMenu={(event) => {
        // Without this the browser's own menu would open on top of the reset. The promise isn't
        // waited for.
        event.preventDefault();
        void resetAiSecretaryWindow();
      }}
    >
      <img src={AI_SEC_AVATARS.idle} alt="" />
      <span class="ais-fab-name">AI 비서</span>
    </FloatingButton>
  );
}

/**
 * This one and PhoneAssistantButton exclude each other: both can be mounted at different places,
 * and for a given layout just one of them draws the button. That keeps its id unique.
 */
export const AssistantButton = () => (usePhoneLayout() ? null : <OpenButton />);

/** On a phone every free corner lies on the calendar, so the button starts in the header. */
export const PhoneAssistantButton = () => (usePhoneLayout() ? <OpenButton /> : null);

/** Leaves the lower right corner free for the floating buttons, as long as they stand there. */
export const ButtonRoom = () =>
  usePhoneLayout() || readLocal(PLACE_KEY) ? null : <div class="ais-fab-room" />;
