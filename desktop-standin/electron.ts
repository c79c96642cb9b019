/** Electron's module for machines that don't have its runtime. */
export { app } from './app';
export {
  ClipboardItem,
  clipboard,
  dialog,
  globalShortcut,
  Menu,
  MenuItem,
  Notification,
  safeStorage,
  shell,
  Tray,
} from './desktop';
export { NativeImage as nativeImage } from './image';
export { ipcMain } from './ipc';
export { screen } from './screen';
export { WebContents as webContents } from './web-contents';
export { BrowserWindow } from './window';
