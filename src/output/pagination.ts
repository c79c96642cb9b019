/**
 * Where the pages of a laid-out document end. The converter's own page breaks cut through table rows and
 * repeat no table head. Positions are CSS pixels from the top of the document.
 */

export interface Band {
  top: number;
  bottom: number;
}

/** Something that a page break must not cut. */
interface Block extends Band {
  /** Of a table row: the head that is repeated when a page begins with the row. */
  head?: Band;
}

export interface Layout extends Band {
  blocks: Block[];
  forcedBreaks: number[];
}

export interface PaperPage extends Band {
  /** Blank paper above a page that continues a sheet, which has no padding of its own there. */
  inset: number;
  head?: Band;
}

const CONTINUATION_INSET = 28;
/** Neighbouring rows share a border, and positions are fractions. */
const SLACK = 1;
const FORCED = ['page', 'always', 'left', 'right'];

export const heightOf = (band?: Band) => (band ? band.bottom - band.top : 0);

function bandOf(element: Element): Band {
  const { top, bottom } = element.getBoundingClientRect();
  return { top, bottom };
}

function linesOf(text: Node): Band[] {
  const range = text.ownerDocument!.createRange();
  range.selectNodeContents(text);
  // The boxes of closely set lines overlap; their letters don't.
  return [...range.getClientRects()].map(({ top, bottom, height }) => ({
    top: top + height / 8,
    bottom: bottom - height / 8,
  }));
}

/** Of a row, or of a group of rows that stay together. */
function rowBlock(part: HTMLTableRowElement | HTMLTableSectionElement): Block {
  const head = part.closest('table')?.tHead;
  if (!head || head.contains(part)) return bandOf(part);
  const first = 'rows' in part ? part.rows[0] : part;
  // A head never stands alone at the foot of a page.
  if (first?.rowIndex === head.rows.length) return { top: bandOf(head).top, bottom: bandOf(part).bottom };
  return { ...bandOf(part), head: bandOf(head) };
}

export function measureLayout(target: HTMLElement, pageHeight: number): Layout {
  const layout: Layout = { ...bandOf(target), blocks: [], forcedBreaks: [] };
  const view = target.ownerDocument.defaultView!;
  const headings: Band[] = [];
  function visit(node: Node): void {
    if (node.nodeType === Node.TEXT_NODE && node.textContent?.trim()) layout.blocks.push(...linesOf(node));
    if (node.nodeType !== Node.ELEMENT_NODE) return;
    const element = node as HTMLElement;
    const style = view.getComputedStyle(element);
    if (style.display === 'none') return;
    const band = bandOf(element);
    if (style.breakAfter === 'avoid') headings.push(band);
    if (FORCED.includes(style.breakBefore)) layout.forcedBreaks.push(band.top);
    if (FORCED.includes(style.breakAfter) || element.matches('.html2pdf__page-break'))
      layout.forcedBreaks.push(band.bottom);
    const staysWhole = style.breakInside.startsWith('avoid') || element.matches('tr');
    if (element.matches('img, svg')) layout.blocks.push(band);
    else if (staysWhole && element.matches('tbody')) {
      // Its rows stay whole also where it finds no page that is long enough.
      layout.blocks.push(rowBlock(element as HTMLTableSectionElement));
      element.childNodes.forEach(visit);
    } else if (!staysWhole || heightOf(band) > pageHeight) element.childNodes.forEach(visit);
    else if (style.breakBefore === 'avoid' && layout.blocks.length)
      layout.blocks.at(-1)!.bottom = band.bottom;
    else layout.blocks.push(element.matches('tr') ? rowBlock(element as HTMLTableRowElement) : band);
  }
  target.childNodes.forEach(visit);
  for (const { top, bottom } of headings) {
    const next = layout.blocks.find((block) => block.top >= bottom - SLACK);
    if (next) layout.blocks.push({ top, bottom: next.bottom });
  }
  return layout;
}

/** The lowest line at or above `limit` that cuts nothing, save what doesn't fit on a page anyway. */
function lastGap(blocks: readonly Block[], top: number, limit: number): number {
  const cut = blocks.find(
    (block) => block.top > top + SLACK && block.top < limit - SLACK && block.bottom > limit + SLACK,
  );
  return cut ? lastGap(blocks, top, cut.top) : limit;
}

export function paginate(layout: Layout, pageHeight: number): PaperPage[] {
  const pages: PaperPage[] = [];
  let { top, blocks } = layout;
  let inset = 0;
  while (blocks.length && top < layout.bottom) {
    const head = blocks.find((block) => Math.abs(block.top - top) <= SLACK)?.head;
    const repeated = heightOf(head) < pageHeight / 2 ? head : undefined;
    const limit = Math.min(layout.bottom, top + pageHeight - inset - heightOf(repeated));
    const forced = layout.forcedBreaks.find((at) => at > top + SLACK && at <= limit);
    const bottom = forced ?? lastGap(blocks, top, limit);
    // A sheet's empty lower end is worth no page.
    if (blocks.some((block) => block.top < bottom - SLACK))
      pages.push({ top, bottom, inset, head: repeated });
    blocks = blocks.filter((block) => block.bottom > bottom + SLACK);
    inset = forced === undefined ? CONTINUATION_INSET : 0;
    top = bottom;
  }
  return pages.length ? pages : [{ top: layout.top, bottom: layout.top + pageHeight, inset: 0 }];
}
