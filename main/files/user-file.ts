/** Files that the program leaves where the user looks for them. */
import fs from 'node:fs';
import { dialog, type OpenDialogOptions, type SaveDialogOptions } from 'electron';
import { host } from '../host';
import { writeFileSafely } from '../store/safe-file';

/** The chosen folder, or an empty text when the dialog was closed without one. */
export async function askForFolder(title: string): Promise<string> {
  const options: OpenDialogOptions = { title, properties: ['openDirectory'] };
  const { filePaths } = host.mainWindow
    ? await dialog.showOpenDialog(host.mainWindow, options)
    : await dialog.showOpenDialog(options);
  return filePaths[0] ?? '';
}

/** The chosen path, or an empty text when the dialog was closed without one. */
export async function askWhereToSave(options: SaveDialogOptions): Promise<string> {
  const { canceled, filePath } = host.mainWindow
    ? await dialog.showSaveDialog(host.mainWindow, options)
    : await dialog.showSaveDialog(options);
  return canceled ? '' : filePath;
}

/** A target that is open in another program stays as it is, with no temporary file left beside it. */
export function writeUserFile(file: string, content: Uint8Array): void {
  try {
    writeFileSafely(file, content);
  } catch (error) {
    fs.rmSync(`${file}.tmp`, { force: true });
    throw error;
  }
}
