/** The tray icon. It brings back a hidden calendar, and its menu is the only way to quit the program. */
import { setTimeout as pause } from 'node:timers/promises';
import { app, dialog, Menu, type MenuItemConstructorOptions, Tray } from 'electron';
import { applyAutoLaunch } from '../auto-launch';
import { emit } from '../handlers';
import { host } from '../host';
import { openManual } from '../manual';
import { showAiPopout } from '../popouts/ai';
import { createTrayIcon } from './icon';
import { setClickThroughMode, showMainWindow, toggleMainWindow, togglePin } from './window';

/**
 * The page does the update check: this only shows the window and sends it the message, on the
 * channel that the global shortcuts use too.
 */
function checkForUpdate(): void {
  showMainWindow();
  emit(host.mainWindow, 'onGlobalShortcut', 'check-update');
}

function recoverAssistant(): void {
  showAiPopout(true);
  showMainWindow();
  // The optional call does nothing on a page that hasn't defined the function, and void keeps its
  // result from being sent back here.
  host.mainWindow?.webContents
    .executeJavaScript('void globalThis.resetAiSecretaryWindow?.()')
    .catch((error) => console.error('Assistant recovery notice:', error));
}

/** A page that doesn't answer keeps nobody from quitting. */
const unsavedWork = async (): Promise<string[]> =>
  (await Promise.race([
    host.mainWindow?.webContents.executeJavaScript('globalThis.unsavedWork?.()').catch(() => []),
    pause(1000),
  ])) ?? [];

/**
 * A missing window, a failed script and a second of silence all count as nothing unsaved, so none
 * of them holds up the quit.
 */
async function quit(): Promise<void> {
  const unsaved = await unsavedWork();
  if (host.mainWindow && unsaved.length) {
    // The question belongs to the main window, which may be hidden in the tray, so that comes up
    // first.
    showMainWindow();
    const { response } = await dialog.showMessageBox(host.mainWindow, {
      type: 'warning',
      title: '달력 완전 종료',
      message: '저장하지 않은 내용이 있습니다. 그래도 종료할까요?',
      detail: `종료하면 작성 중이던 내용은 사라집니다: ${unsaved.join(', ')}`,
      buttons: ['종료', '취소'],
      defaultId: 1,
      cancelId: 1,
    });
    // Only button 0 quits. Closing the dialog with Esc gives cancelId 1, which leaves the program
    // running.
    if (response !== 0) return;
  }
  app.quit();
}

/**
 * Labels and the tick are read from host when the menu is built. Whoever changes such a state has
 * to call host.updateTrayMenu afterwards, as setClickThroughMode and togglePin do.
 */
const menuItems = (): MenuItemConstructorOptions[] => [
  { label: '📅 누브라 AI 비서 열기 / 숨기기 (Alt+C)', click: toggleMainWindow },
  {
    label: host.isClickThrough ? '🔓 창 위치·크기 잠금 해제 (Alt+L)' : '🔒 창 위치·크기 고정 잠금 (Alt+L)',
    // Electron hands the menu item to a click function as its first argument, so
    // setClickThroughMode can't be given directly: it would take the item for the wanted state.
    click: () => setClickThroughMode(!host.isClickThrough),
  },
  { label: host.isPinned ? '📌 항상 위 고정 해제' : '📌 항상 위 고정 켜기', click: togglePin },
  { type: 'separator' },
  { label: '🤖 AI 비서 창 화면 중앙 복구', click: recoverAssistant },
  { label: '🔄 최신 업데이트 확인 및 설치', click: checkForUpdate },
  { label: '📖 상세 사용설명서 (PDF) 열기', click: openManual },
  {
    label: '🚀 윈도우 부팅 시 자동 실행',
    type: 'checkbox',
    checked: host.isAutoLaunch,
    click: () => applyAutoLaunch(!host.isAutoLaunch),
  },
  { type: 'separator' },
  { label: '❌ 달력 완전 종료', click: () => void quit() },
];

/**
 * Without a tray the program still runs: a failure is only logged.
 */
export function setupTray(): void {
  try {
    const tray = new Tray(createTrayIcon());
    host.tray = tray;
    // The text of a built menu stays as it is, so each update builds a new one from the present
    // state.
    host.updateTrayMenu = () => tray.setContextMenu(Menu.buildFromTemplate(menuItems()));
    tray.setToolTip('누브라 AI 비서 - 바탕화면 투명 달력 (클릭하여 열기)');
    // A double-click also sends a click, so this may run twice. Showing twice changes nothing,
    // where toggling would hide the window again.
    tray.on('click', showMainWindow);
    tray.on('double-click', showMainWindow);
    host.updateTrayMenu();
  } catch (error) {
    console.error('Tray setup warning:', error);
  }
}
