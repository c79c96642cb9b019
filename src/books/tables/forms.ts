/** Goods that fill a form each: "품목: 간판", "수량: 2" and "금액: 160,000" on lines of their own. */
import { plainText } from '../../core/values/text';
import { notedUnit } from '../../korean/money/printed-unit';
import { isSumRow, readCell } from './cells';
import { PRICE_ROLES, readHeading } from './headings';
import { type Cell, findHeads, type Row } from './heads';

/** What a line says under which name. */
type Pair = readonly [label: string, value: Cell];

const LABELLED = /^\P{L}*([^:：]{1,12}?)\s*[:：]\s*(\S.*)$/u;

function pairIn(row: Row): Pair | undefined {
  const [first = '', second, third] = row.filter((cell) => cell !== '');
  const [, label, value] = LABELLED.exec(plainText(first)) ?? [];
  const pair: Pair | undefined =
    second !== undefined
      ? [plainText(first).replace(/\s*[:：]$/, ''), second]
      : label
        ? [label, value!]
        : undefined;
  const isKnown = pair && readHeading(pair[0]).role !== 'unknown' && !notedUnit(plainText(first));
  return isKnown && third === undefined ? pair : undefined;
}

const isFigure = (value: Cell) => typeof value === 'number' || readCell(value).number !== undefined;

/** "110,000원 (부가세 별도)" is a figure, and what is said of it. */
function withoutRemark(value: Cell): readonly [Cell, remark: string] {
  const [, figure, remark] = /^(.*\d.*?)\s*(\(.*\))$/.exec(plainText(value)) ?? [];
  return figure && isFigure(figure) && !isFigure(value) ? [figure, remark!] : [value, ''];
}

const countsOrPrices = (label: string) => ['count', 'price'].includes(readHeading(label).role);

interface Form {
  at: number;
  cells: Map<string, Cell>;
  remarks: Row[];
}

/** It names its goods, and what they cost. */
function isOfGoods({ cells }: Form): boolean {
  const has = (isIt: (role: string, value: Cell) => boolean) =>
    [...cells].some(([label, value]) => isIt(readHeading(label).role, value));
  return (
    has((role, value) => role === 'name' && !isFigure(value)) &&
    has((role, value) => PRICE_ROLES.some((price) => price === role) && isFigure(value))
  );
}

/** One row for each form, below a head with their labels; as it was where the sheet has a table. */
export function withFormsInRows(rows: readonly Row[]): readonly Row[] {
  const pairs = rows.map(pairIn);
  const labelled = pairs.flatMap((pair) => pair?.[0] ?? []);
  const countOf = (label: string) => labelled.filter((other) => other === label).length;
  const most = Math.max(...labelled.map(countOf));
  // "합계" below all of them is none of the last one's.
  const isInForm = (at: number) => {
    const [label] = pairs[at] ?? [];
    return label !== undefined && !(isSumRow(label) && countOf(label) < most);
  };
  const forms: Form[] = [];
  let isOpen = false;
  for (const [at, pair] of pairs.entries()) {
    // "현수막 | 3장" is the row of a table.
    if (!pair && rows[at]!.filter((cell) => cell !== '').length > 1) isOpen = false;
    if (!pair || !isInForm(at)) continue;
    const [label, value] = pair;
    const [figure, remark] = withoutRemark(value);
    const last = forms.at(-1);
    if (isOpen && last && !last.cells.has(label)) last.cells.set(label, figure);
    else forms.push({ at, cells: new Map([[label, figure]]), remarks: [] });
    if (remark) forms.at(-1)!.remarks.push([remark]);
    isOpen = true;
  }
  const goods = forms.filter(isOfGoods);
  const [first] = goods;
  // "공사명" and "공사금액" alone are what a contract says of itself.
  const isCounted = goods.length > 1 || [...(first?.cells.keys() ?? [])].some(countsOrPrices);
  if (!first || !isCounted || findHeads(rows).length) return rows;
  const labels = [...new Set(goods.flatMap(({ cells }) => [...cells.keys()]))];
  return rows.flatMap((row, at) => {
    const form = goods.find((each) => each.at === at);
    if (!form) return at > first.at && isInForm(at) ? [] : [row];
    const cells = labels.map((label) => form.cells.get(label) ?? '');
    return [...(form === first ? [labels] : []), cells, ...form.remarks];
  });
}
