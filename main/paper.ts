/** Printable documents become PDF files and pictures; a file is dragged out of the window. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { app, BrowserWindow, type BrowserWindowConstructorOptions, shell } from 'electron';
import { copyFile, copyImage } from './files/file-clipboard';
import { pdfBaseName, sharedPdfBaseName } from './files/file-names';
import { askWhereToSave, writeUserFile } from './files/user-file';
import { errorText, type Handlers } from './handlers';
import { createTrayIcon } from './window/icon';

/** Tool bars and buttons of a document's viewer, which no picture shows. */
export const TOOLBARS = '.no-print, .viewer-topbar, .tax-quick-bar, .print-bar';
/**
 * `!important` lets these rules win over the document's own. Taking away scaling, outer margins
 * and shadows gives `MEASURE_SCRIPT` the sheet's natural size, and the hidden overflow keeps
 * scroll bars out of the picture.
 */
const PICTURE_STYLE = `<style>
  ${TOOLBARS} { display: none !important; }
  html, body { margin: 0 !important; padding: 8px !important; background: #fff !important; overflow: hidden !important; }
  .page-wrap { margin: 0 !important; padding: 0 !important; background: #fff !important; }
  .a4-fit-stage { width: auto !important; height: auto !important; margin: 0 !important; }
  .a4-fit-target, .quote-sheet, .statement-sheet, .a4-sheet, .sheet, .page, .cal-pdf-sheet {
    margin: 0 auto !important; transform: none !important; box-shadow: none !important;
  }
</style>`;

/**
 * Runs inside the page and returns plain numbers. The selector list finds the first match in
 * document order, whatever the order of the names here; a document without such a sheet is
 * measured by its body. The 16 extra pixels of width are the body's 8 of padding on both sides: a
 * sheet 900 wide gives 916, or `scrollWidth` if that is larger.
 */
const MEASURE_SCRIPT = `(() => {
  const sheet = document.querySelector(
    '.cal-pdf-sheet, .quote-sheet, .statement-sheet, .a4-sheet, .a4-page, .sheet, .page',
  ) ?? document.body;
  const { width, height } = sheet.getBoundingClientRect();
  const { scrollWidth, scrollHeight } = document.documentElement;
  return {
    width: Math.max(width + 16, scrollWidth),
    height: Math.max(height + 24, scrollHeight, document.body.scrollHeight),
  };
})()`;

/**
 * The replacement is a function, because `$&` and the like in a plain replacement string would be
 * read as patterns. Markup for a document without a closing head tag goes in front of everything.
 */
export const addToHead = (html: string, markup: string) =>
  /<\/head>/i.test(html) ? html.replace(/<\/head>/i, (end) => markup + end) : markup + html;

/** Ahead of all else in the file. A document is finished when it arrives, with texts of many people: none may run. */
const FILE_HEAD = `<meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="script-src 'none'">`;

/**
 * The head must follow the doctype: markup ahead of it would put the page into quirks mode and
 * change its layout. It must also precede the rest, as a policy in a meta tag doesn't reach back
 * to scripts before it.
 */
const asFile = (html: string) =>
  /<!doctype[^>]*>/i.test(html)
    ? html.replace(/<!doctype[^>]*>/i, (type) => type + FILE_HEAD)
    : FILE_HEAD + html;

/** A page that has run out of memory answers nothing any more. */
const crashOf = ({ webContents }: BrowserWindow) =>
  new Promise<never>((_, reject) => {
    // This promise never resolves, it can only lose the race in `inHiddenWindow` or end it with an
    // error. Without it, a call that waits for a dead page could hang and keep its window.
    webContents.once('render-process-gone', (_event, { reason }) =>
      reject(new Error(`문서를 그리는 중에 멈추었습니다 (${reason})`)),
    );
  });

/**
 * Loads a file, lets `use` work on the window and hands back its result. `use` must finish all its
 * work on the window before its promise settles, as the window is gone right afterwards, on
 * success and on failure alike.
 */
export async function inHiddenWindow<Result>(
  file: string,
  options: BrowserWindowConstructorOptions,
  use: (window: BrowserWindow) => Promise<Result>,
): Promise<Result> {
  const window = new BrowserWindow({ show: false, backgroundColor: '#ffffff', ...options });
  try {
    return await Promise.race([window.loadFile(file).then(() => use(window)), crashOf(window)]);
  } finally {
    // `destroy` closes without asking the page, so an unload handler can't keep the window open.
    if (!window.isDestroyed()) window.destroy();
  }
}

/** Draws a document in a window of its own; neither that window nor the document's file outlives the call. */
async function draw<Result>(
  html: string,
  prefix: string,
  options: BrowserWindowConstructorOptions,
  use: (window: BrowserWindow) => Promise<Result>,
): Promise<Result> {
  // Two documents drawn in the same millisecond would otherwise share one file, and the first to
  // finish would delete it under the other.
  const suffix = Math.random().toString(36).slice(2, 8);
  const file = path.join(os.tmpdir(), `${prefix}${Date.now()}_${suffix}.html`);
  try {
    await fs.promises.writeFile(file, asFile(html));
    return await inHiddenWindow(file, options, use);
  } finally {
    // An error thrown in here would replace the finished result or the real cause of a failure, so
    // it is only logged. `force` accepts a file that was never written.
    await fs.promises
      .rm(file, { force: true })
      .catch((error) => console.error('Temporary document notice:', errorText(error)));
  }
}

/**
 * `width` and `height` are the size of the hidden window in pixels, not of the paper; `landscape`
 * turns the paper and leaves the window as it is.
 */
export interface PdfOptions {
  landscape: boolean;
  width: number;
  height: number;
  /** Time for fonts and pictures between the end of loading and the print. */
  settleMs: number;
  /** Start of the temporary file's name. */
  prefix: string;
  /** On all four sides, in inches, where the document sets none; 1 cm when left out. */
  margin?: number;
}

/** Prints a document on A4, or on the paper that its own page rule asks for. */
export function renderPdf(html: string, options: PdfOptions): Promise<Buffer> {
  // The margin is tested against undefined because 0 is a valid choice, a print to the paper's
  // edge. When it is left out, the spread adds no `margins` key and the print falls back to its
  // default.
  const { landscape, width, height, settleMs, prefix, margin } = options;
  return draw(html, prefix, { width, height }, async (window) => {
    await pause(settleMs);
    return window.webContents.printToPDF({
      pageSize: 'A4',
      landscape,
      printBackground: true,
      preferCSSPageSize: true,
      ...(margin !== undefined && { margins: { top: margin, right: margin, bottom: margin, left: margin } }),
    });
  });
}

/**
 * Rounds up first, so that no part of a pixel is cut off, then keeps to the limits: `between(840,
 * 812.3, 1600)` gives 840, 900.2 gives 901 and 2000 gives 1600.
 */
const between = (least: number, value: number, most: number) =>
  Math.min(Math.max(Math.ceil(value), least), most);

/**
 * Lays the document out at a base width, measures it, fits the window to it and photographs the
 * whole content area. The order matters: the measure depends on the first layout, and the picture
 * on the new window size.
 */
function capture(html: string, landscape: boolean) {
  const baseWidth = landscape ? 1140 : 840;
  const options: BrowserWindowConstructorOptions = {
    width: baseWidth,
    height: 1180,
    frame: false,
    enableLargerThanScreen: true,
    webPreferences: { offscreen: true },
  };
  return draw(addToHead(html, PICTURE_STYLE), 'erp_capimg_', options, async (window) => {
    window.webContents.setFrameRate(30);
    await pause(420);
    const measured = await window.webContents.executeJavaScript(MEASURE_SCRIPT);
    const width = between(baseWidth, measured.width, 1600);
    // The picture is 480 to 4200 pixels high, however short or long the document is.
    const height = between(480, measured.height, 4200);
    window.setContentSize(width, height);
    // The page has to be laid out and painted again at its new size before the picture is taken.
    await pause(320);
    return window.webContents.capturePage({ x: 0, y: 0, width, height });
  });
}

/** An open PDF can't be replaced: the new one then lies beside it, with the time in its name. */
function writeSharedPdf(name: string, pdf: Buffer): string {
  const folder = path.join(app.getPath('documents'), '누브라AI비서_PDF공유');
  const file = path.join(folder, `${name}.pdf`);
  // Whatever the reason for a failed first write, the second name is tried: at 14:30:05, `report`
  // becomes `report_143005.pdf`. If that write fails too, the error goes to the caller.
  try {
    writeUserFile(file, pdf);
    return file;
  } catch {
    const time = new Date().toTimeString().slice(0, 8).replaceAll(':', '');
    const timed = path.join(folder, `${name}_${time}.pdf`);
    writeUserFile(timed, pdf);
    return timed;
  }
}

/**
 * The icon is drawn once and then reused from the temporary folder.
 */
function dragIcon(): string {
  const file = path.join(os.tmpdir(), 'cal_pdf_drag_icon.png');
  if (fs.existsSync(file)) return file;
  fs.writeFileSync(file, createTrayIcon().resize({ width: 32, height: 32 }).toPNG());
  return file;
}

export const paperHandlers = {
  async saveHtmlAsPdf({ html, fileName, landscape, openAfterSave }) {
    if (!html?.trim()) return { ok: false, error: '출력할 HTML 내용이 없습니다.' };
    const name = pdfBaseName(fileName || '기간별거래보고');
    // Asking comes before printing, so a cancelled dialog costs no hidden window.
    const filePath = await askWhereToSave({
      title: 'PDF 문서로 저장',
      defaultPath: path.join(app.getPath('documents'), `${name}.pdf`),
      filters: [{ name: 'PDF 문서 (*.pdf)', extensions: ['pdf'] }],
    });
    if (!filePath) return { ok: false, canceled: true };
    const pdf = await renderPdf(html, {
      landscape: landscape === true,
      width: 980,
      height: 1280,
      settleMs: 280,
      prefix: 'erp_print_',
    });
    writeUserFile(filePath, pdf);
    // Leaving `openAfterSave` out means yes. The PDF is already saved here, so a viewer that
    // doesn't open is logged and the answer stays ok.
    if (openAfterSave !== false) {
      const problem = await shell.openPath(filePath);
      if (problem) console.error('[print-html-to-pdf]', problem);
    }
    return { ok: true, filePath };
  },

  // The file is written before it goes to the clipboard, and `clipboardCopied` reports that second
  // step apart from `ok`. The returned `fileName` is read from the path, since the name may have
  // gained a time.
  async shareHtmlAsPdfClipboard({ html, fileName, landscape }) {
    if (!html?.trim()) return { ok: false, error: '변환할 HTML 내용이 없습니다.' };
    const pdf = await renderPdf(html, {
      landscape: landscape === true,
      ...(landscape ? { width: 1280, height: 920 } : { width: 980, height: 1280 }),
      settleMs: 320,
      prefix: 'erp_kakaopdf_',
    });
    const filePath = writeSharedPdf(sharedPdfBaseName(fileName || '문서'), pdf);
    return {
      ok: true,
      filePath,
      fileName: path.basename(filePath),
      clipboardCopied: await copyFile(filePath),
    };
  },

  async copyHtmlAsImageClipboard({ html, landscape }) {
    if (!html?.trim()) return { ok: false, error: '캡처할 HTML 내용이 없습니다.' };
    const picture = await capture(html, landscape === true);
    // Checked before copying, so that an empty capture doesn't replace what the user has on the
    // clipboard.
    if (picture.isEmpty()) return { ok: false, error: '이미지 캡처 결과가 비어 있습니다.' };
    await copyImage(picture);
    return { ok: true, ...picture.getSize() };
  },

  // No answer goes back: an empty path or a missing file ends the call quietly, and a failed drag
  // is only logged.
  startFileDrag(argument, sender) {
    const file = argument.trim();
    if (!file || !fs.existsSync(file)) return;
    try {
      sender?.webContents.startDrag({ file, icon: dragIcon() });
    } catch (error) {
      console.error('[start-file-drag error]', errorText(error));
    }
  },
} satisfies Partial<Handlers>;
