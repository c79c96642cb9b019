/*
 * Draws the tools of the title bar: opacity, font size, theme, layout, the features' buttons, the
 * window's toggles and the host's window buttons. Each button is described by functions that are
 * called at every drawing, so text and highlight follow the state at that moment. Nothing here
 * watches that state: after a change `renderTitleBar` has to run again. What needs the host is
 * left out where the host doesn't offer it.
 */
import { render } from 'preact';
import { command } from '../core/command';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import { cycleLayoutMode, layoutButtonText, layoutMode } from './layout';
import { alertChime } from './slots';
import { applyFontScale, chooseTheme, fontScale, THEMES } from './themes';
import {
  setOpacity,
  toggleAutoLaunch,
  toggleLock,
  toggleMiniWidgetMode,
  togglePin,
  toggleSound,
  windowState,
} from './window-controls';

/** A button of the title bar. Its text begins with a picture, which alone is shown where room is short. */
export interface TitleBarButton {
  /**
   * Serves as the element's id and as the key in the list, so it must be unique among all the
   * buttons.
   */
  id: string;
  /**
   * A function, because the text may change with the state. It must contain a space, at which
   * `ToolButton` splits it.
   */
  text: () => string;
  title: string;
  press: () => void;
  /**
   * Without it the button is never highlighted.
   */
  active?: () => boolean;
  /** False where it could do nothing. */
  exists?: () => boolean;
}

/**
 * These follow the features' buttons in the bar, in this order, less those whose `exists` gives
 * false.
 */
const windowToggles: TitleBarButton[] = [
  {
    id: 'btn-sound-toggle',
    text: () => (windowState.sound ? '🔔 알림음' : '🔕 무음'),
    title: '일정 알림 시 차임벨 효과음 켜기/끄기',
    press: toggleSound,
    active: () => windowState.sound,
    // The button shows only when something has filled the slot, for otherwise there is no chime to
    // switch.
    exists: () => alertChime.isFilled,
  },
  {
    id: 'btn-click-through',
    text: () => (windowState.locked ? '🔒 위치잠금중' : '🔓 위치고정'),
    title: '달력 창 위치·크기 이동 잠금 (일정 등록/클릭은 그대로 가능 · 단축키: Alt+L)',
    press: toggleLock,
    active: () => windowState.locked,
    // Asks whether the host has the method, without calling it. In a plain browser there is no
    // host, and the button is left out.
    exists: () => Boolean(hostBridge()?.setClickThrough),
  },
  {
    id: 'btn-mini-widget',
    text: () => (windowState.mini ? '🗓️ 전체달력' : '📱 미니위젯'),
    title: '초슬림 미니위젯 모드 (오늘 일정 + 포스트잇 보드만 보기 · 단축키: Alt+W)',
    // `void` drops the outcome, as `press` returns nothing.
    press: () => void toggleMiniWidgetMode(),
    active: () => windowState.mini,
  },
  {
    id: 'btn-pin',
    text: () => '📌 고정',
    title: '항상 위에 고정 토글',
    press: togglePin,
    active: () => windowState.pinned,
    exists: () => Boolean(hostBridge()?.togglePin),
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

function ToolButton({ id, text, title, press, active }: TitleBarButton) {
  const label = text();
  // Splits at the first space: in '📌 고정' the picture takes two UTF-16 units, so `gap` is 2, the
  // icon is '📌' and the text ' 고정' keeps its space. Searching for the space copes with pictures of
  // any length; without one `gap` would be -1 and cut off the last character.
  const gap = label.indexOf(' ');
  return (
    <button
      id={id}
      type="button"
      class={active?.() ? 'tool-btn active' : 'tool-btn'}
      title={title}
      onClick={press}
    >
      <span class="tool-icon">{label.slice(0, gap)}</span>
      <span class="tool-text">{label.slice(gap)}</span>
    </button>
  );
}

/**
 * Kept out of `windowToggles` because it stands before the divider and is drawn without asking
 * `exists`.
 */
const layoutButton: TitleBarButton = {
  id: 'btn-layout-mode',
  text: layoutButtonText,
  title: '가로/세로 화면 배치 전환',
  press: cycleLayoutMode,
  // Highlighted while a layout was set by hand, plain while it is automatic.
  active: () => layoutMode() !== 'auto',
};

/**
 * The slider and the number beside it both show `windowState.opacity`, so they agree at each
 * drawing. The range ends at 25, so the slider can't ask for less.
 */
const OpacityControl = () => (
  <label class="opacity-control" title="바탕화면 배경 투명도 조절">
    <span class="tool-icon">🌓</span>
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
 * Steps by 5 from the current scale and leaves the limits to `applyFontScale`: at 145 a press on
 * the larger button asks for 150 and stays at 145. That command also redraws the bar, which brings
 * the new number into the label.
 */
const FontScaleControl = () => (
  <div class="font-scale-control">
    <button
      id="btn-font-down"
      type="button"
      title="글자 작게"
      onClick={() => applyFontScale(fontScale() - 5)}
    >
      가-
    </button>
    <span id="font-scale-label">{fontScale()}%</span>
    <button id="btn-font-up" type="button" title="글자 크게" onClick={() => applyFontScale(fontScale() + 5)}>
      가+
    </button>
  </div>
);

/**
 * The selected entry comes from `state.theme`, so a theme chosen elsewhere shows here after the
 * next drawing.
 */
const ThemeSelector = () => (
  <select
    id="theme-selector"
    title="테마"
    value={state.theme}
    onChange={(event) => chooseTheme(event.currentTarget.value)}
  >
    {THEMES.map(({ key, label }) => (
      <option key={key} value={key}>
        {label}
      </option>
    ))}
  </select>
);

const WindowButtons = () => {
  const host = hostBridge();
  // A browser window has its own buttons, so none are drawn without a host. A host that lacks one
  // of the methods leaves that button without effect.
  if (!host) return null;
  return (
    <div class="window-buttons">
      <button
        id="btn-min"
        type="button"
        title="트레이/작업표시줄 최소화 (단축키: Alt+C 숨기기)"
        onClick={() => host.minimize?.()}
      >
        ─
      </button>
      <button id="btn-max" type="button" title="최대화/복원" onClick={() => host.maximize?.()}>
        ☐
      </button>
      <button id="btn-close" type="button" title="닫기" onClick={() => host.close?.()}>
        ✕
      </button>
    </div>
  );
};

let featureButtons: readonly TitleBarButton[] = [];
/**
 * Replaces the whole list and draws nothing; the buttons appear with the next `renderTitleBar`.
 */
export const setTitleBarButtons = (buttons: readonly TitleBarButton[]) => {
  featureButtons = buttons;
};

/** Draws the right half of the title bar; the left one belongs to the workspace and the user. */
export const renderTitleBar = command('renderTitleBar', () => {
  const tools = document.querySelector('.titlebar-tools');
  // The command may run while the page has no title bar; then there is nothing to render into.
  if (!tools) return;
  render(
    <>
      {hostBridge()?.setOpacity && <OpacityControl />}
      <FontScaleControl />
      <ThemeSelector />
      <ToolButton {...layoutButton} />
      <span class="divider" />
      {[...featureButtons, ...windowToggles]
        .filter(({ exists }) => exists?.() ?? true)
        .map((button) => (
          <ToolButton key={button.id} {...button} />
        ))}
      <WindowButtons />
    </>,
    tools,
  );
});
