/** What the host's services share: where things lie on this PC, and the state of the program. */
import os from 'node:os';
import path from 'node:path';
import { app, type BrowserWindow, type Tray } from 'electron';

/** The folder with the program's own files: this script, the page in `src`, the pictures. */
export const APP_DIR = __dirname;
export const INSTALL_DIR = path.resolve(APP_DIR, '..', '..');
export const MANUAL_NAME = '누브라AI비서_사용설명서';

/** A window that must not appear: the program runs on a machine without a screen, or in a test. */
export const isHeadless = () => app.commandLine.hasSwitch('headless');

export function hostIdOf(computerName: string): string {
  return (computerName || 'pc').replace(/[^A-Za-z0-9가-힣_-]/g, '_');
}
export const HOST_ID = hostIdOf(os.hostname());

export const host = {
  mainWindow: null as BrowserWindow | null,
  tray: null as Tray | null,
  isPinned: false,
  isClickThrough: false,
  windowOpacity: 0.92,
  isAutoLaunch: false,
  isQuitting: false,
  /** The tray's menu names the modes as they are now; before there is a tray nothing has to follow them. */
  updateTrayMenu: () => {},
};
