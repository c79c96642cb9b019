/** The start of the program on this PC. */
import './engine';
import fs from 'node:fs';
import path from 'node:path';
import { app, BrowserWindow, globalShortcut, Menu } from 'electron';
import { configHandlers, loadConfig } from './config';
import { fileHandlers } from './files/files';
import { ensureDesktopShortcutCreated } from './files/shortcut-file';
import { formerPcHandlers, prepareDataFolder } from './former-pc';
import { type Handlers, registerHandlers } from './handlers';
import { host, isHeadless } from './host';
import { mailHandlers } from './mail';
import { ensureManualPdfGenerated } from './manual';
import { notificationHandlers } from './notifications';
import { paperHandlers } from './paper';
import { phoneHandlers, phonePages, startLocalMobileWebServer } from './phone-server';
import { closePopouts, popoutHandlers } from './popouts';
import { priceHandlers } from './price-proxy';
import { quoteLearnHandlers, resumeQuoteLearnWatcher, stopQuoteLearnWatcher } from './quote-learning';
import { backupHandlers } from './store/backups';
import { finishStoreFile, storeHandlers } from './store/store-file';
import { finishWorkRecords, workRecordHandlers } from './store/work-records';
import { updateHandlers } from './update/update';
import { setupTray } from './window/tray';
import { createWindow, showMainWindow, windowHandlers } from './window/window';
import { forgetAddress, openAddress, presentAddress, serveCalendar } from './without-screen/calendar-server';

const onlyPrintsManual = app.commandLine.hasSwitch('make-pdf');
if (onlyPrintsManual) {
  // The calendar may be running: two processes can't share the web view's files.
  const folder = path.join(app.getPath('userData'), 'manual-print');
  fs.mkdirSync(folder, { recursive: true });
  app.setPath('sessionData', folder);
}

if (onlyPrintsManual || app.requestSingleInstanceLock()) run();
else {
  const address = presentAddress();
  console.log(
    `이미 실행 중입니다. ${address ? `브라우저에서 여세요: ${address}` : '열려 있는 창을 쓰세요.'}`,
  );
  app.quit();
}

function run(): void {
  if (!onlyPrintsManual) prepareDataFolder();
  const handlers: Handlers = {
    ...formerPcHandlers,
    ...configHandlers,
    ...windowHandlers,
    ...storeHandlers,
    ...backupHandlers,
    ...workRecordHandlers,
    ...phoneHandlers,
    ...updateHandlers,
    ...fileHandlers,
    ...paperHandlers,
    ...mailHandlers,
    ...priceHandlers,
    ...quoteLearnHandlers,
    ...popoutHandlers,
    ...notificationHandlers,
  };
  registerHandlers(handlers);
  app.on('second-instance', () => {
    ensureDesktopShortcutCreated();
    showMainWindow();
  });
  app.on('window-all-closed', () => {
    // The manual's window closes before its PDF is on the disk.
    if (process.platform !== 'darwin' && !onlyPrintsManual && !isHeadless()) app.quit();
  });
  app.on('before-quit', () => {
    host.isQuitting = true;
    closePopouts();
  });
  app.on('will-quit', stopQuoteLearnWatcher);
  app.on('will-quit', endAfterLastWrite);
  app
    .whenReady()
    .then(onlyPrintsManual ? printManual : isHeadless() ? () => startWithoutScreen(handlers) : start)
    .catch((error) => console.error('Start error:', error));
}

async function printManual(): Promise<void> {
  await ensureManualPdfGenerated();
  app.quit();
}

/**
 * The default menu's keys open the developer tools, which would undo every lock, and reload the page over
 * unsaved typing. Text fields handle the editing keys themselves, except on macOS.
 */
function replaceDefaultMenu(): void {
  const isMac = process.platform === 'darwin';
  Menu.setApplicationMenu(isMac ? Menu.buildFromTemplate([{ role: 'appMenu' }, { role: 'editMenu' }]) : null);
}

/** The window is the browser that opens the address. */
async function startWithoutScreen(handlers: Handlers): Promise<void> {
  void ensureManualPdfGenerated();
  const lastPort = Number(/:(\d+)/.exec(presentAddress())?.[1]);
  const { url } = await startLocalMobileWebServer(serveCalendar(handlers, phonePages), lastPort);
  console.log(`화면 없이 실행 중입니다. 브라우저에서 여세요: ${openAddress(url)}`);
}

function start(): void {
  replaceDefaultMenu();
  forgetAddress();
  host.isAutoLaunch = loadConfig().autoLaunch === true;
  createWindow();
  app.on('activate', () => {
    if (!BrowserWindow.getAllWindows().length) createWindow();
  });
  setupTray();
  void ensureManualPdfGenerated();
  // Virus scanners look at each file that is written: the window comes first.
  setTimeout(ensureDesktopShortcutCreated, 2500);
  setTimeout(resumeQuoteLearnWatcher, 2500);
  startLocalMobileWebServer().catch((error) => console.error('Phone server error:', error));
}

let allIsWritten = false;
function endAfterLastWrite(event: Electron.Event): void {
  globalShortcut.unregisterAll();
  if (allIsWritten) return;
  event.preventDefault();
  void Promise.all([finishStoreFile(), finishWorkRecords()]).then(() => {
    allIsWritten = true;
    // In a later task: Electron ignores a new `quit` while it is still handling the one that was prevented.
    setImmediate(() => app.quit());
  });
}
