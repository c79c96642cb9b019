/**
 * The title bar, in the same order at every width: where we are and who works here, the frequent buttons as
 * far as they fit, one menu with all the rest, the window's own buttons.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { callCommand, command } from '../../core/command';
import { hasOwnWindow, hostBridge } from '../../core/host';
import { state } from '../../core/state';
import { manualCloudSyncNow } from '../../core/sync';
import { connectionStatus } from '../../core/sync/transfer/status';
import { Icon, quietEmoji } from '../../ui';
import { Chips, contributed } from '../contributions';
import type { HeaderChip, TitleBarButton } from '../feature';
import { Label } from '../label';
import { cycleLayoutMode, layoutButtonText, layoutMode } from '../look/layout';
import { FontScaleControl } from '../look/look-controls';
import { chooseTheme, THEMES } from '../look/themes';
import { frameChanged, useFrame } from './use-frame';
import {
  onTitleBarDoubleClick,
  setOpacity,
  startWindowDrag,
  toggleAutoLaunch,
  toggleLock,
  toggleMiniWidgetMode,
  togglePin,
  toggleSound,
  windowState,
} from './window-controls';

/**
 * Joins the menu button's `popovertarget` to the popover's id, which lets the browser open and
 * close it without a handler.
 */
const MENU = 'titlebar-menu';

/**
 * Texts, `active` and `exists` are functions, so each redraw asks `windowState` and the host
 * afresh. The order matters: buttons marked `inBar` claim the room in the bar from first to last.
 */
const WINDOW_SWITCHES: TitleBarButton[] = [
  {
    id: 'btn-mini-widget',
    text: () => (windowState.mini ? '🗓️ 전체달력' : '📱 미니위젯'),
    title: '초슬림 미니위젯 모드 (오늘 일정 + 포스트잇 보드만 보기 · 단축키: Alt+W)',
    press: () => void toggleMiniWidgetMode(),
    active: () => windowState.mini,
    leadsAway: true,
    inBar: true,
  },
  {
    id: 'btn-pin',
    text: () => '📌 고정',
    title: '항상 위에 고정 토글',
    press: togglePin,
    active: () => windowState.pinned,
    // Leaves the button out where the host lacks the method, as in a plain browser tab. The
    // switches without `exists` are there everywhere.
    exists: () => Boolean(hostBridge()?.togglePin),
    inBar: true,
  },
  {
    id: 'btn-click-through',
    text: () => (windowState.locked ? '🔒 위치잠금중' : '🔓 위치고정'),
    title: '달력 창 위치·크기 이동 잠금 (일정 등록/클릭은 그대로 가능 · 단축키: Alt+L)',
    press: toggleLock,
    active: () => windowState.locked,
    exists: () => Boolean(hostBridge()?.setClickThrough),
  },
  {
    id: 'btn-sound-toggle',
    text: () => (windowState.sound ? '🔔 알림음' : '🔕 무음'),
    title: '일정 알림 시 차임벨 효과음 켜기/끄기',
    press: toggleSound,
    active: () => windowState.sound,
  },
  {
    id: 'btn-autolaunch',
    text: () => '🚀 자동실행',
    title: 'PC 부팅 시 달력 자동실행 켜기/끄기',
    press: toggleAutoLaunch,
    active: () => windowState.autoLaunch,
    exists: () => Boolean(hostBridge()?.toggleAutoLaunch),
  },
];

/** Phones, which have no title bar, show them in their tool row. */
export const addedButtons: TitleBarButton[] = [];

/** For a script of its own, which is no feature of this page. */
command('addTitleBarButton', (button: TitleBarButton) => {
  // Changing the array redraws nothing by itself, hence the emit after it. The id becomes both the
  // list key and the element's id, so it has to differ from those of the other buttons.
  addedButtons.push(button);
  frameChanged.emit();
});

const WorkspaceChip = () => (
  <button
    id="workspace-chip"
    class="chip"
    title="회사 캘린더 전환 · 연동코드 관리"
    onClick={() => callCommand('openWorkspaceModal')}
  >
    <Icon emoji="🏠" /> <span id="current-workspace-name">{state.workspaceName || '내 달력'}</span>
    <small id="current-workspace-code">{state.workspaceId || '회사 전용코드'}</small>
  </button>
);

function SyncBadge() {
  const { badge, connection, isOnline } = connectionStatus();
  // Three looks: while waiting the badge has neither class, otherwise `isOnline` decides.
  const look = connection === 'waiting' ? '' : isOnline ? ' online' : ' offline';
  return (
    <button
      id="sync-badge"
      class={`sync-badge${look}`}
      title="클릭하여 클라우드와 즉시 수동 동기화"
      onClick={() => void manualCloudSyncNow()}
    >
      <span>{badge}</span>
    </button>
  );
}

export const workspaceChips: HeaderChip[] = [
  { order: 10, Chip: WorkspaceChip },
  { order: 20, Chip: SyncBadge },
];

/**
 * Having `active` is what makes a button a switch. Without it `aria-pressed` is undefined and left
 * out, so a screen reader announces an ordinary button and not one that is switched off.
 */
function ToolButton({ button: { id, text, title, press, active, leadsAway } }: { button: TitleBarButton }) {
  return (
    <button
      id={id}
      class={active?.() ? 'tool-btn active' : 'tool-btn'}
      title={title}
      aria-pressed={active?.()}
      onClick={({ currentTarget }) => {
        // A switch shows its new state in the menu; anything else leads away from it.
        if (!active || leadsAway) currentTarget.closest<HTMLElement>('[popover]')?.hidePopover();
        // Runs after the menu has been closed, so whatever it opens does not compete with the
        // popover. For a button in the bar `closest` finds no popover and there is nothing to
        // close.
        press();
      }}
    >
      <Label text={text()} />
    </button>
  );
}

const LookRows = () => (
  <div class="look-rows">
    <select
      id="theme-selector"
      aria-label="테마"
      value={state.theme}
      onChange={(event) => chooseTheme(event.currentTarget.value)}
    >
      {THEMES.map(({ key, label }) => (
        <option key={key} value={key}>
          {label}
        </option>
      ))}
    </select>
    <div class="setting-row">
      <span>글자 크기</span>
      <FontScaleControl withIds />
    </div>
    <div class="setting-row">
      <span>화면 배치</span>
      <button
        id="btn-layout-mode"
        class={layoutMode() === 'auto' ? 'btn' : 'btn active'}
        title="가로/세로 화면 배치 전환"
        onClick={cycleLayoutMode}
      >
        {quietEmoji(layoutButtonText())}
      </button>
    </div>
  </div>
);

/**
 * Works in whole percent, as `windowState.opacity` does; `setOpacity` converts for the host. It
 * listens to input, so the window follows while the slider is still moving. `TitleBar` draws it
 * only if the host can set the opacity.
 */
const OpacityControl = () => (
  <label class="setting-row opacity-control" title="바탕화면 배경 투명도 조절">
    <span>
      <Icon emoji="🌓" /> 투명도
    </span>
    <input
      id="opacity-slider"
      type="range"
      min={25}
      max={100}
      value={windowState.opacity}
      onInput={(event) => setOpacity(Number(event.currentTarget.value))}
    />
    <span id="opacity-label">{windowState.opacity}%</span>
  </label>
);

/**
 * The last item of each row is the name of the host method that `WindowButtons` calls. `as const`
 * keeps these names as literal types, without which the lookup on the bridge would not type-check.
 */
const WINDOW_BUTTONS = [
  ['btn-min', '─', '트레이/작업표시줄 최소화 (단축키: Alt+C 숨기기)', 'minimize'],
  ['btn-max', '☐', '최대화/복원', 'maximize'],
  ['btn-close', '✕', '닫기', 'close'],
] as const;

const WindowButtons = () => (
  <div class="window-buttons">
    {WINDOW_BUTTONS.map(([id, sign, title, action]) => (
      <button key={id} id={id} title={title} aria-label={title} onClick={() => hostBridge()?.[action]?.()}>
        {sign}
      </button>
    ))}
  </div>
);

/** An upper bound, so that deciding what fits needs no layout: a Hangul letter is as wide as the type is high. */
const widthOf = ({ text }: TitleBarButton) => 36 + 12 * (text().length - text().indexOf(' ') - 1);

/**
 * Takes buttons from the front until the room is used up. A button that does not fit still adds to
 * the sum, so no narrower one behind it slips in and the order is kept. With room for 100, a label
 * of four letters needs 36 + 48 = 84 and fits; the next, with two letters, needs 60, brings the
 * sum to 144 and stays out.
 */
function fitting(buttons: readonly TitleBarButton[], room: number) {
  let used = 0;
  return buttons.filter((button) => {
    used += widthOf(button);
    return used <= room;
  });
}

export function TitleBar() {
  useFrame();
  const quickButtons = useRef<HTMLDivElement>(null);
  // No room until the observer has measured, so the first draw puts all the buttons into the menu.
  const [room, setRoom] = useState(0);
  // The ref is filled by the time a layout effect runs. The observer reports once as soon as it
  // starts and then at each change of size, so no separate first measurement is needed. The empty
  // dependency list keeps one observer for the life of the title bar, and the cleanup disconnects
  // it.
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => setRoom(entry!.contentRect.width));
    observer.observe(quickButtons.current!);
    return () => observer.disconnect();
  }, []);

  // Earlier groups have the first claim on the bar: the window's switches, then buttons added by
  // scripts, then those of the features. A button without `exists` counts as present.
  const buttons = [
    ...WINDOW_SWITCHES,
    ...addedButtons,
    ...contributed(({ titleBarButtons }) => titleBarButtons),
  ].filter(({ exists }) => exists?.() ?? true);
  const inBar = fitting(
    buttons.filter((button) => button.inBar),
    room,
  );
  // What the bar does not show lands here, be it a button that never asked for the bar or one that
  // found no room, so none gets lost on a narrow window. The menu then draws the switches apart
  // from the rest.
  const inMenu = buttons.filter((button) => !inBar.includes(button));
  const draw = (list: TitleBarButton[]) =>
    list.map((button) => <ToolButton key={button.id} button={button} />);

  return (
    <header class="titlebar" onMouseDown={startWindowDrag} onDblClick={onTitleBarDoubleClick}>
      <strong class="brand">누브라 AI 비서</strong>
      <div class="titlebar-chips">
        <Chips chips={contributed(({ titleBarChips }) => titleBarChips)} />
      </div>
      <div class="titlebar-tools" ref={quickButtons}>
        {draw(inBar)}
      </div>
      <button id="btn-titlebar-menu" class="tool-btn" popovertarget={MENU}>
        <Label text="🎨 화면·도구" />
      </button>
      <div id={MENU} popover="auto">
        <LookRows />
        {hostBridge()?.setOpacity && <OpacityControl />}
        <div class="menu-group">{draw(inMenu.filter(({ active }) => active))}</div>
        <div class="menu-group">{draw(inMenu.filter(({ active }) => !active))}</div>
      </div>
      {hasOwnWindow() && <WindowButtons />}
    </header>
  );
}
