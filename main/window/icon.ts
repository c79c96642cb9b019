/** The program's icon, for its windows, the tray, notifications and the shortcut. */
import fs from 'node:fs';
import path from 'node:path';
import { type NativeImage, nativeImage } from 'electron';
import { APP_DIR, INSTALL_DIR } from '../host';
import { DATA_DIR } from '../store/data-folder';
import iconFile from './icon.ico?inline';
import picture from './icon.png?inline';

export const ICON_NAME = '누브라AI비서.ico';
export const PROGRAM_NAME = '누브라AI비서.exe';

/** The shortcut and the installed program take their picture from these files. */
export function writeIconFiles(): void {
  const icon = Buffer.from(iconFile.split(',')[1]!, 'base64');
  const folders = [DATA_DIR, APP_DIR];
  if (fs.existsSync(path.join(INSTALL_DIR, PROGRAM_NAME))) folders.push(INSTALL_DIR);
  for (const folder of folders) {
    try {
      fs.writeFileSync(path.join(folder, ICON_NAME), icon);
    } catch {
      // The program also runs from folders that it may only read.
    }
  }
}

let cachedAppIcon: NativeImage | undefined;

export function createTrayIcon(): NativeImage {
  cachedAppIcon ??= nativeImage.createFromDataURL(picture);
  return cachedAppIcon;
}
