/** What Windows has to start to bring up this program: at sign-in and from the desktop shortcut. */
import fs from 'node:fs';
import path from 'node:path';
import { app } from 'electron';
import { saveConfig } from './config';
import { APP_DIR, host } from './host';
import { PROGRAM_NAME } from './window/icon';

export function programToStart(): { file: string; args: string[] } {
  const running = process.execPath;
  const installed = path.join(path.dirname(running), PROGRAM_NAME);
  return {
    file: fs.existsSync(installed) ? installed : running,
    // The bare runtime of a development run has to be told which program it is.
    args: app.isPackaged ? [] : [`"${APP_DIR}"`],
  };
}

/** Switches the start at sign-in; the answer is what the system has then made of it. */
export function applyAutoLaunch(wanted: boolean): boolean {
  const { file, args } = programToStart();
  app.setLoginItemSettings({ openAtLogin: wanted, path: file, args });
  host.isAutoLaunch = app.getLoginItemSettings({ path: file, args }).openAtLogin;
  saveConfig({ autoLaunch: host.isAutoLaunch });
  host.updateTrayMenu();
  return host.isAutoLaunch;
}
