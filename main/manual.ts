/** The user manual: a page that comes with the program, and its printed form. */
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { app, shell } from 'electron';
import { writeUserFile } from './files/user-file';
import { APP_DIR, INSTALL_DIR, MANUAL_NAME } from './host';
import { inHiddenWindow } from './paper';

const PAGE = `${MANUAL_NAME}.html`;
const PDF = `${MANUAL_NAME}.pdf`;

/** A smaller file is a print that failed, an older one shows the manual before the last update. */
function isPrinted(page: string, pdf: string): boolean {
  // A PDF that doesn't exist yet gives undefined here instead of an exception, and so counts as
  // not printed.
  const printed = fs.statSync(pdf, { throwIfNoEntry: false });
  return printed !== undefined && printed.size > 10_000 && printed.mtimeMs >= fs.statSync(page).mtimeMs;
}

const printPage = (page: string) =>
  inHiddenWindow(page, { width: 960, height: 1350 }, async ({ webContents }) => {
    // `loadFile` settles when loading ends; the half second leaves the page time to finish drawing
    // before the print.
    await pause(500);
    const margins = { top: 0.35, bottom: 0.35, left: 0.35, right: 0.35 };
    return webContents.printToPDF({ pageSize: 'A4', printBackground: true, margins });
  });

/**
 * Prints only when `isPrinted` turns the present PDF down, or when the `make-pdf` switch asks for
 * a new one. A failed print or write is logged and not thrown, so the start of the program can
 * call this without waiting for it.
 */
export async function ensureManualPdfGenerated(): Promise<void> {
  const folder = [APP_DIR, INSTALL_DIR].find((each) => fs.existsSync(path.join(each, PAGE)));
  if (!folder) return;
  const page = path.join(folder, PAGE);
  const pdf = path.join(folder, PDF);
  if (isPrinted(page, pdf) && !app.commandLine.hasSwitch('make-pdf')) return;
  try {
    const printed = await printPage(page);
    writeUserFile(pdf, printed);
    // The page was found in `INSTALL_DIR` in this case; `openManual` looks into `APP_DIR` first,
    // so the print goes there as well.
    if (folder !== APP_DIR) writeUserFile(path.join(APP_DIR, PDF), printed);
  } catch (error) {
    console.error('Manual PDF generation notice:', error);
  }
}

/**
 * A PDF in one of its three folders wins over an HTML page, and the program's own folder comes
 * first for both. Without a file there, nothing happens.
 */
export function openManual(): void {
  const programFolder = path.dirname(process.execPath);
  const manual = [
    ...[programFolder, APP_DIR, INSTALL_DIR].map((folder) => path.join(folder, PDF)),
    ...[programFolder, APP_DIR].map((folder) => path.join(folder, PAGE)),
  ].find((file) => fs.existsSync(file));
  if (manual) void shell.openPath(manual);
}
