/** Fits a document's sheets to the viewer's frame. */
import { clamp } from '../../core/values/numbers';

/**
 * A number is a scale, with 1 as the natural size. 'auto' shrinks to the width only in a narrow
 * frame, 'fit' takes in a whole sheet, 'fit-width' only its width.
 */
export type ZoomMode = 'auto' | 'fit' | 'fit-width' | number;

export const SHEETS = '.quote-sheet, .statement-sheet, .a4-sheet, .a4-page, .sheet, .page, .cal-pdf-sheet';

interface Frame {
  /**
   * Less a sidebar that stands beside the sheet.
   */
  width: number;
  /** Less the document's own tool bars. */
  height: number;
  isLandscape: boolean;
}

/** The fit modes never enlarge. */
export function fitSheet(mode: ZoomMode, frame: Frame) {
  // A4 in CSS pixels at 96 to the inch, as width and height.
  const [sheetWidth, sheetHeight] = frame.isLandscape ? [1123, 794] : [794, 1123];
  // The lower bounds keep the scales positive even for a frame that has no size yet.
  const width = Math.max(280, frame.width - 8);
  const height = Math.max(340, frame.height - 12);
  const isNarrow = width < sheetWidth + 16;
  // For a portrait sheet in a frame 390 wide, width is 382, which is narrow, and the scale is 376
  // / 794, about 0.47.
  const widthScale = clamp((width - 6) / sheetWidth, 0.32, 1);
  const pageScale = clamp(Math.min(widthScale, (height - 4) / sheetHeight), 0.32, 1);
  const scales = { auto: isNarrow ? widthScale : 1, fit: pageScale, 'fit-width': widthScale };
  // NaN or an unknown mode finds no entry in scales and falls back to 1.
  const scale =
    typeof mode === 'number' && Number.isFinite(mode) ? clamp(mode, 0.3, 1.5) : (scales[mode as 'auto'] ?? 1);
  // The 2 pixels absorb rounding. A fit mode can still overflow at its lowest scale: a landscape
  // sheet in a frame 280 wide is held at 0.32, which makes it 360 wide against 282.
  return { sheetWidth, isNarrow, scale, widthScale, overflows: Math.ceil(sheetWidth * scale) > width + 2 };
}

export type Fit = ReturnType<typeof fitSheet>;

/**
 * Used only in a narrow frame, where the bars keep to one line that scrolls sideways instead of
 * wrapping and taking height from the sheet.
 */
const COMPACT_BARS = `
  .viewer-topbar-title { display: none !important }
  .viewer-topbar, .viewer-controls, .tax-quick-bar { flex-wrap: nowrap !important }
  .viewer-controls, .tax-quick-bar { overflow-x: auto; scrollbar-width: none }
  .viewer-controls > *, .tax-quick-bar > * { flex: none; white-space: nowrap }
  .viewer-controls :not(svg + span) { font-size: 12px !important }
  .tax-quick-bar :not(svg + span) { font-size: 12px !important }`;

/** By the layout zoom, not a transform: text stays sharp, and a sheet takes exactly its scaled room. */
const fitStyle = ({ sheetWidth, scale, isNarrow, overflows }: Fit) => `
@media screen {
  html, body { margin: 0 !important; padding: 0 !important }
  html { overflow-x: ${overflows ? 'auto' : 'hidden'} !important; scrollbar-width: thin }
  .page-wrap { display: block !important; min-width: 100%; box-sizing: border-box;
    padding: ${isNarrow ? '6px 3px 20px' : '16px 12px 36px'} !important }
  .a4-fit-target { box-sizing: border-box; width: ${sheetWidth}px !important; min-width: ${sheetWidth}px !important;
    max-width: none !important; zoom: ${scale.toFixed(4)} !important; transform: none !important;
    margin: 0 ${overflows ? 0 : 'auto'} 14px !important;
    box-shadow: ${isNarrow ? '0 2px 8px rgb(0 0 0 / 0.12)' : '0 6px 24px rgb(0 0 0 / 0.16)'} !important }
  ${isNarrow ? COMPACT_BARS : ''}
}
@media print {
  .a4-fit-target { zoom: 1 !important; width: auto !important; min-width: 0 !important;
    transform: none !important; box-shadow: none !important }
}`;

function sheetsOf(doc: Document): Element[] {
  // Only the outermost matches count: zoom multiplies through nested elements, so a sheet inside a
  // sheet would be shrunk twice.
  const sheets = [...doc.querySelectorAll(SHEETS)].filter((sheet) => !sheet.parentElement?.closest(SHEETS));
  return sheets.length ? sheets : [...doc.querySelectorAll('.page-wrap > div:first-of-type')];
}

function fitStyleElement(doc: Document): Element {
  // The fixed id lets a later fit find the same element and replace its rules instead of adding
  // another set.
  const id = 'mobile-a4-fit-style';
  return (
    doc.getElementById(id) ??
    doc.head.appendChild(Object.assign(doc.createElement('style'), { id, className: 'no-print' }))
  );
}

/** Undefined for a document without sheets, which is left as it is. */
export function fitDocument(frame: HTMLIFrameElement, mode: ZoomMode): Fit | undefined {
  const doc = frame.contentDocument;
  const sheets = doc?.body ? sheetsOf(doc) : [];
  // Nothing in the document has been changed up to this point.
  if (!doc || !sheets[0]) return undefined;
  const heightOf = (bar: string) => doc.querySelector<HTMLElement>(bar)?.offsetHeight ?? 0;
  const styles = [...doc.head.querySelectorAll('style')].map((style) => style.textContent).join('');
  // A sidebar has a box of its own only while it stands beside the sheet.
  const sidebarWidth = doc.querySelector<HTMLElement>('.viewer-sidebar')?.offsetWidth ?? 0;
  // With a sidebar the room is taken from the width, otherwise from the height, never from both.
  const barsHeight = sidebarWidth ? 0 : heightOf('.viewer-topbar, .print-bar') + heightOf('.tax-quick-bar');
  const fit = fitSheet(mode, {
    width: frame.clientWidth - sidebarWidth,
    height: frame.clientHeight - barsHeight,
    isLandscape: /@page[^}]*landscape/i.test(styles) || sheets[0].classList.contains('cal-pdf-sheet'),
  });
  // On a narrow screen a touch scrolls; it must not put the cursor into the document.
  if (fit.isNarrow) {
    for (const text of doc.querySelectorAll('[contenteditable]'))
      text.setAttribute('contenteditable', 'false');
  }
  const scroller = doc.scrollingElement ?? doc.documentElement;
  // Kept as a share and read before the new zoom changes the height: 1000 of 4000 is 0.25, which
  // becomes 500 when the height shrinks to 2000.
  const position = scroller.scrollTop / Math.max(1, scroller.scrollHeight);
  for (const sheet of sheets) sheet.classList.add('a4-fit-target');
  fitStyleElement(doc).textContent = fitStyle(fit);
  // Reading scrollHeight here gives the height under the new rules, so this must follow the style.
  // 'auto' leaves the scroll position to the browser.
  if (mode !== 'auto' && position > 0.01) scroller.scrollTop = Math.round(position * scroller.scrollHeight);
  // The rules hide sideways overflow when the sheet fits, so an offset left from a larger zoom
  // would have no scroll bar to undo it.
  if (!fit.overflows) scroller.scrollLeft = 0;
  return fit;
}
