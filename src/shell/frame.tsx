import { type ComponentType, render } from 'preact';
import { state } from '../core/state';
import { manualCloudSyncNow } from '../core/sync';
import { loginOpener, redrawTitleBar, workspaceOpener } from './slots';
import { type Tab, TabbedScreens } from './tabs';
import { renderTitleBar, setTitleBarButtons, type TitleBarButton } from './title-bar';
import { onTitleBarDoubleClick, startWindowDrag } from './window-controls';

/** What the features put on the screen. */
export interface ShellParts {
  tabs: readonly Tab[];
  titleBarButtons: readonly TitleBarButton[];
  PhoneHeader: ComponentType;
  /** Modals, sheets and whatever else lies above the page, hidden until it is opened. */
  layers: readonly ComponentType[];
}

interface ChipProps {
  id: string;
  class: string;
  title: string;
  opens: (() => unknown) & { isFilled?: boolean };
  children: preact.ComponentChildren;
}

/** A fact that is also the way to change it, as soon as a feature offers one. */
export const Chip = ({ opens, title, children, ...rest }: ChipProps) =>
  opens.isFilled !== false ? (
    <button type="button" title={title} onClick={() => opens()} {...rest}>
      {children}
    </button>
  ) : (
    <span {...rest}>{children}</span>
  );

const TitleBar = () => (
  <header class="titlebar" onMouseDown={startWindowDrag} onDblClick={onTitleBarDoubleClick}>
    <strong class="brand">누브라 AI 비서</strong>
    <Chip id="workspace-chip" class="chip" title="회사 캘린더 전환 · 연동코드 관리" opens={workspaceOpener}>
      🏠 <span id="current-workspace-name">{state.workspaceName}</span>
      <small id="current-workspace-code" />
    </Chip>
    <Chip id="sync-badge" class="sync-badge" title="지금 동기화" opens={manualCloudSyncNow}>
      로컬/대기
    </Chip>
    <Chip id="user-chip" class="chip current-user-chip" title="사용자 전환" opens={loginOpener}>
      <i id="current-user-dot" class="dot" />
      <span id="current-user-name" />
      <small id="current-user-role">ADMIN</small>
    </Chip>
    <div class="titlebar-tools" />
  </header>
);

/** Draws the frame of the page, once. Its regions are redrawn by their owners. */
export function drawFrame({ tabs, titleBarButtons, PhoneHeader, layers }: ShellParts) {
  setTitleBarButtons(titleBarButtons);
  redrawTitleBar.fill(renderTitleBar);
  render(
    <>
      <TitleBar />
      <PhoneHeader />
      <main class="main-container">
        <TabbedScreens tabs={tabs} />
      </main>
      {layers.map((Layer, i) => (
        <Layer key={i} />
      ))}
    </>,
    document.getElementById('app-root')!,
  );
  renderTitleBar();
}
