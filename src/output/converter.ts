/** PDF files and pictures without the host, through the html2pdf library. */
import { command } from '../core/command';
import { loadLibrary } from '../ui';
import { imagesLoaded, parseForPaper, renderInIsolatedA4Iframe } from './isolated-frame';
import { type Band, heightOf, measureLayout, paginate } from './pagination';

interface Pdf {
  addPage(): void;
  output(type: 'blob'): Blob;
}

interface Converter {
  set(options: object): Converter;
  from(source: HTMLElement): Converter;
  toCanvas(): Converter;
  toPdf(): Converter;
  get(key: 'canvas'): Promise<HTMLCanvasElement>;
  get(key: 'pdf'): Promise<Pdf>;
}

/** Millimetres: top, left, bottom, right. */
type Margins = readonly [number, number, number, number];

const SCALE = 2;
/** Phones give a space canvas beyond these. */
const MOST_PIXELS = 16_000_000;
const LONGEST_SIDE = 16_000;

export const ensureHtml2PdfLib = command('ensureHtml2PdfLib', async () => !!(await loadLibrary('html2pdf')));

/** A converter is a thenable, so no async function may return one. */
const converter = () => (window as unknown as { html2pdf: () => Converter }).html2pdf();

/** The library draws a copy of the whole page. It needs only its own overlay, and can't read the page's CSS. */
const isOfThePage = (element: Element) =>
  !element.matches('html, head, body') && !element.closest('.html2pdf__overlay');

const DRAWING = { scale: SCALE, useCORS: true, backgroundColor: '#ffffff', ignoreElements: isOfThePage };

const paperSettings = (landscape: boolean, margins: Margins) => ({
  margin: [...margins],
  image: { type: 'jpeg', quality: 0.98 },
  jsPDF: { unit: 'mm', format: 'a4', orientation: landscape ? 'landscape' : 'portrait' },
  enableLinks: false,
});

let jobs = 0;

/** After a failure the library leaves its invisible overlay on the page, where it would take every click. */
async function withoutLeftovers<T>(source: HTMLElement, job: Promise<T>): Promise<T> {
  const mark = `converter-job-${++jobs}`;
  source.classList.add(mark);
  try {
    return await job;
  } finally {
    document.querySelector(`.${mark}`)?.closest('.html2pdf__overlay')?.remove();
  }
}

function copyAttributes(from: Element, to: Element): void {
  for (const name of to.getAttributeNames()) to.removeAttribute(name);
  for (const { name, value } of from.attributes) to.setAttribute(name, value);
}

/** Turns the library's copy of the page into a copy of the document, so that neither's styles reach the other. */
async function transplant(
  source: Document,
  copy: Document,
  container: HTMLElement,
  band: Band,
): Promise<void> {
  const childrenOf = (parent: Element) => [...parent.childNodes].map((node) => copy.importNode(node, true));
  copyAttributes(source.documentElement, copy.documentElement);
  copyAttributes(source.body, copy.body);
  copy.head.replaceChildren(...childrenOf(source.head));
  container.removeAttribute('style');
  container.style.display = 'flow-root';
  container.replaceChildren(...childrenOf(source.body));
  copy.body.replaceChildren(container);
  // Hidden rows keep their room and cost the library nothing.
  const rows = container.querySelectorAll('tr');
  source.querySelectorAll('tr').forEach((row, index) => {
    const { top, bottom } = row.getBoundingClientRect();
    if (bottom <= band.top + 1 || top >= band.bottom - 1) rows[index]!.style.visibility = 'hidden';
  });
  await imagesLoaded(copy);
}

/** Draws a horizontal band of an element that is laid out in the isolated frame. */
function drawBand(target: HTMLElement, band: Band, scale = SCALE): Promise<HTMLCanvasElement> {
  const source = target.ownerDocument;
  const { left, width } = target.getBoundingClientRect();
  const html2canvas = {
    ...DRAWING,
    scale,
    logging: false,
    x: left,
    y: band.top,
    width,
    height: heightOf(band),
    scrollX: 0,
    scrollY: 0,
    windowWidth: source.defaultView!.innerWidth,
    windowHeight: source.defaultView!.innerHeight,
    onclone: (copy: Document, container: HTMLElement) => transplant(source, copy, container, band),
  };
  const standIn = document.createElement('div');
  return withoutLeftovers(standIn, converter().set({ html2canvas }).from(standIn).toCanvas().get('canvas'));
}

/** Page by page: one canvas for a long ledger would be larger than a phone allows. */
async function drawPdf(target: HTMLElement, landscape: boolean): Promise<Blob> {
  const margins: Margins = landscape ? [3, 3, 3, 3] : [4, 4, 6, 4];
  const [paperWidth, paperHeight] = landscape ? [297, 210] : [210, 297];
  const ratio = (paperHeight - margins[0] - margins[2]) / (paperWidth - margins[1] - margins[3]);
  const width = Math.floor(target.getBoundingClientRect().width);
  const pageHeight = Math.floor(width * ratio) - 1;
  const heads = new Map<number, HTMLCanvasElement>();
  const paper = document.createElement('canvas');
  Object.assign(paper, { width: width * SCALE, height: pageHeight * SCALE });
  const context = paper.getContext('2d')!;
  context.fillStyle = '#ffffff';
  let pdf: Pdf | undefined;

  for (const page of paginate(measureLayout(target, pageHeight), pageHeight)) {
    const { head, inset } = page;
    context.fillRect(0, 0, paper.width, paper.height);
    if (head) {
      if (!heads.has(head.top)) heads.set(head.top, await drawBand(target, head));
      context.drawImage(heads.get(head.top)!, 0, inset * SCALE);
    }
    context.drawImage(await drawBand(target, page), 0, Math.floor((inset + heightOf(head)) * SCALE));
    pdf?.addPage();
    pdf = await converter()
      .set({ ...paperSettings(landscape, margins), pdf })
      .from(paper)
      .toPdf()
      .get('pdf');
  }
  return pdf!.output('blob');
}

export const convertToPdf = (html: string, landscape: boolean) =>
  renderInIsolatedA4Iframe(html, (target) => drawPdf(target, landscape), landscape);

/** The library's own way, in the page itself, for a browser in which the isolated frame fails. */
export async function convertInPage(html: string, landscape: boolean): Promise<Blob> {
  const root = parseForPaper(html);
  const block = document.createElement('div');
  block.style.cssText = 'background:#fff;color:#0f172a';
  block.append(...root.querySelectorAll('style'), ...root.querySelector('body')!.childNodes);
  const settings = { html2canvas: DRAWING, pagebreak: { mode: ['css', 'legacy'] } };
  const job = converter().set({ ...paperSettings(landscape, [8, 8, 10, 8]), ...settings });
  const pdf = await withoutLeftovers(block, job.from(block).toPdf().get('pdf'));
  return pdf.output('blob');
}

async function drawPng(target: HTMLElement): Promise<Blob> {
  const { top, bottom, width, height } = target.getBoundingClientRect();
  const scale = Math.min(SCALE, Math.sqrt(MOST_PIXELS / (width * height)), LONGEST_SIDE / height);
  const canvas = await drawBand(target, { top, bottom }, scale);
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  if (!png) throw new Error('The canvas gave no picture');
  return png;
}

export const convertToPng = (html: string, landscape: boolean) =>
  renderInIsolatedA4Iframe(html, drawPng, landscape);
