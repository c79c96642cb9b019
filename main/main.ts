/** The start of the program on this PC. */
import './engine';
import fs from 'node:fs';
import path from 'node:path';
import { app, BrowserWindow, globalShortcut, Menu } from 'electron';
import { configHandlers, loadConfig } from './config';
import { fileHandlers } from './files/files';
import { ensureDesktopShortcutCreated } from './files/shortcut-file';
import { formerPcHandlers, prepareDataFolder } from './former-pc';
import { registerHandlers } from './handlers';
import { host, isHeadless } from './host';
import { mailHandlers } from './mail';
import { ensureManualPdfGenerated } from './manual';
import { notificationHandlers } from './notifications';
import { paperHandlers } from './paper';
import { phoneHandlers, startLocalMobileWebServer } from './phone-server';
import { closePopouts, popoutHandlers } from './popouts';
import { priceHandlers } from './price-proxy';
import { quoteLearnHandlers, resumeQuoteLearnWatcher, stopQuoteLearnWatcher } from './quote-learning';
import { backupHandlers } from './store/backups';
import { finishStoreFile, storeHandlers } from './store/store-file';
import { finishWorkRecords, workRecordHandlers } from './store/work-records';
import { updateHandlers } from './update/update';
import { setupTray } from './window/tray';
import { createWindow, showMainWindow, windowHandlers } from './window/window';

const onlyPrintsManual = app.commandLine.hasSwitch('make-pdf');
if (onlyPrintsManual) {
  // The calendar may be running: two processes can't share the web view's files.
  const folder = path.join(app.getPath('userData'), 'manual-print');
  fs.mkdirSync(folder, { recursive: true });
  app.setPath('sessionData', folder);
}

if (onlyPrintsManual || app.requestSingleInstanceLock()) run();
else app.quit();

function run(): void {
  if (!onlyPrintsManual) prepareDataFolder();
  registerHandlers({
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
  });
  app.on('second-instance', () => {
    ensureDesktopShortcutCreated();
    showMainWindow();
  });
  app.on('window-all-closed', () => {
    // The manual's window closes before its PDF is on the disk.
    if (process.platform !== 'darwin' && !onlyPrintsManual) app.quit();
  });
  app.on('before-quit', () => {
    host.isQuitting = true;
    closePopouts();
  });
  app.on('will-quit', stopQuoteLearnWatcher);
  app.on('will-quit', endAfterLastWrite);
  app
    .whenReady()
    .then(onlyPrintsManual ? printManual : start)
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

function start(): void {
  replaceDefaultMenu();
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
  startLocalMobileWebServer()
    .then(({ url }) => {
      if (isHeadless()) console.log(`화면 없이 실행 중입니다. 브라우저에서 여세요: ${url}`);
    })
    .catch((error) => console.error('Phone server error:', error));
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
