/** Tables on the clipboard. A mail or a document copies their cells in HTML; its plain text breaks them apart. */

const BLOCK = /^(?:ADDRESS|BLOCKQUOTE|DIV|H\d|LI|P|PRE|TR)$/;
const UNSEEN = /^(?:HEAD|SCRIPT|STYLE|TITLE)$/;

const inOneLine = (text: string) => text.replace(/[\s\u00a0]+/g, ' ').trim();

function cellText(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return node.textContent!;
  const text = UNSEEN.test(node.nodeName) ? '' : Array.from(node.childNodes, cellText).join('');
  return node.nodeName === 'BR' || BLOCK.test(node.nodeName) ? ` ${text} ` : text;
}

/** One line for each row. A merged cell stands in its first place, and the others that it takes are empty. */
function rowsOf(table: HTMLTableElement): string {
  const grid: string[][] = Array.from(table.rows, () => []);
  for (const [y, row] of [...table.rows].entries()) {
    for (const cell of row.cells) {
      let x = 0;
      while (grid[y]![x] !== undefined) x++;
      for (let down = 0; down < Math.min(cell.rowSpan || 1, table.rows.length - y); down++)
        for (let right = 0; right < cell.colSpan; right++)
          grid[y + down]![x + right] = down || right ? '' : inOneLine(cellText(cell));
    }
  }
  return grid.map((cells) => Array.from(cells, (cell) => cell ?? '').join('\t')).join('\n');
}

function linesOf(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return node.textContent!.replace(/\s+/g, ' ');
  if (node.nodeName === 'BR') return '\n';
  // Mails are laid out in tables, too.
  if (node instanceof HTMLTableElement && !node.querySelector('table')) return `\n${rowsOf(node)}\n`;
  const text = UNSEEN.test(node.nodeName) ? '' : Array.from(node.childNodes, linesOf).join('');
  return BLOCK.test(node.nodeName) ? `\n${text}\n` : text;
}

/** Each line has as many cells, as spreadsheets copy them. A cell of several lines stands in quotation marks. */
function isWholeTable(text: string): boolean {
  const lines = text.replace(/"[^"\t]*"/g, '').split(/\r?\n/);
  const widths = new Set(lines.filter(Boolean).map((line) => line.split('\t').length));
  return widths.size === 1 && !widths.has(1);
}

/** The copied text with tabs between the cells of its tables. */
export function textWithCells(plain: string, html: string): string {
  if (isWholeTable(plain) || !/<table/i.test(html)) return plain;
  return linesOf(new DOMParser().parseFromString(html, 'text/html').body)
    .replace(/\n{2,}/g, '\n')
    .trim();
}

/** What was pasted, with tabs between the cells of its tables. */
export const pastedText = ({ clipboardData }: ClipboardEvent): string =>
  textWithCells(clipboardData?.getData('text/plain') ?? '', clipboardData?.getData('text/html') ?? '');

/** The same for a paste button. Nothing when the clipboard can't be read. */
export async function copiedText(): Promise<string | undefined> {
  const plain = await navigator.clipboard?.readText().catch(() => undefined);
  if (!plain || isWholeTable(plain)) return plain;
  const items = (await navigator.clipboard.read?.().catch(() => undefined)) ?? [];
  const rich = items.find(({ types }) => types.includes('text/html'));
  return textWithCells(plain, (await (await rich?.getType('text/html'))?.text()) ?? '');
}
