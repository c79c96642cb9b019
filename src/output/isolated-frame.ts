/** Lays a document out at A4 width, out of sight and apart from the page's own styles. */
import { command } from '../core/command';
import { pause } from '../core/values/pause';
import { SHEETS } from '../ui';

const NOT_FOR_PAPER = '#mobile-a4-fit-style, .no-print, .viewer-topbar, .tax-quick-bar, .print-bar, script';
const IMAGE_WAIT_MS = 1200;

const RESET_STYLE = `
  html, body { margin: 0 !important; padding: 0 !important; background: #fff !important }
  html { overflow: hidden !important }
  .page-wrap { margin: 0 !important; padding: 0 !important; background: #fff !important }
  .a4-fit-target, .erp-lux-sheet, ${SHEETS} {
    margin: 0 auto !important; transform: none !important; box-shadow: none !important }`;

export const serialize = (root: Element) => `<!DOCTYPE html>\n${root.outerHTML}`;

/** A copy without tool bars, scripts and the viewer's zoom. */
export function cleanCopy(doc: Document): HTMLElement {
  const root = doc.documentElement.cloneNode(true) as HTMLElement;
  for (const element of root.querySelectorAll(NOT_FOR_PAPER)) element.remove();
  return root;
}

export function parseForPaper(html: string): HTMLElement {
  const root = cleanCopy(new DOMParser().parseFromString(html, 'text/html'));
  const reset = Object.assign(document.createElement('style'), { textContent: RESET_STYLE });
  root.querySelector('head')!.append(reset);
  return root;
}

/** A picture that doesn't come is left out; it must not hold up the document. */
export const imagesLoaded = (doc: Document) =>
  Promise.race([Promise.allSettled([...doc.images].map((image) => image.decode())), pause(IMAGE_WAIT_MS)]);

function createFrame(landscape: boolean): HTMLIFrameElement {
  const [width, height] = landscape ? [1123, 794] : [820, 1200];
  const frame = document.createElement('iframe');
  frame.id = 'a4-export-sandbox-iframe';
  frame.inert = true;
  frame.style.cssText = `position:fixed;top:0;left:0;z-index:-1;width:${width}px;max-width:none;height:${height}px;
    border:0;background:#fff;opacity:0.01;pointer-events:none`;
  return frame;
}

async function renderInFrame<T>(
  html: string,
  use: (target: HTMLElement, doc: Document) => T | Promise<T>,
  landscape: boolean = false,
): Promise<T> {
  const frame = document.body.appendChild(createFrame(landscape));
  try {
    const doc = frame.contentDocument!;
    doc.open();
    doc.write(serialize(parseForPaper(html)));
    doc.close();
    await pause(260);
    await imagesLoaded(doc);
    const sheets = doc.querySelectorAll<HTMLElement>(SHEETS);
    return await use(sheets.length === 1 ? sheets[0]! : doc.body, doc);
  } finally {
    frame.remove();
  }
}

/** The target is the document's sheet; with none or several, its body. */
export const renderInIsolatedA4Iframe = command('renderInIsolatedA4Iframe', renderInFrame);
