/** The program's shortcut on the Windows desktop. */
import fs from 'node:fs';
import path from 'node:path';
import { app, shell } from 'electron';
import { programToStart } from '../auto-launch';
import { APP_DIR } from '../host';
import { DATA_DIR } from '../store/data-folder';
import { ICON_NAME, writeIconFiles } from '../window/icon';

/** Where a desktop may lie: the cloud drive of the system moves it, under its Korean or English name. */
function desktopFolders(): string[] {
  const home = app.getPath('home');
  const folders = [
    app.getPath('desktop'),
    path.join(home, 'Desktop'),
    path.join(home, 'OneDrive', '바탕 화면'),
    path.join(home, 'OneDrive', 'Desktop'),
  ];
  return [...new Set(folders)].filter((folder) => fs.existsSync(folder));
}

/** True when at least one desktop now has the shortcut. */
export function ensureDesktopShortcutCreated(): boolean {
  if (process.platform !== 'win32') return false;
  try {
    writeIconFiles();
    const { file, args } = programToStart();
    const programFolder = path.dirname(process.execPath);
    const icon = [programFolder, DATA_DIR, APP_DIR]
      .map((folder) => path.join(folder, ICON_NAME))
      .find((candidate) => fs.existsSync(candidate));
    const written = desktopFolders().map((folder) =>
      shell.writeShortcutLink(path.join(folder, '누브라 AI 비서.lnk'), 'create', {
        target: file,
        args: args.join(' '),
        cwd: programFolder,
        description: '누브라 AI 비서 - 바탕화면 투명 달력 & 포스트잇',
        icon: icon ?? file,
        iconIndex: 0,
      }),
    );
    return written.includes(true);
  } catch (error) {
    console.error('Desktop shortcut creation notice:', error);
    return false;
  }
}
