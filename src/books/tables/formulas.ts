/** Cells that say how a sum is reckoned, as budgets and bills of quantities have them: "150,000원 × 3개 × 2회". */
import { plainText } from '../../core/values/text';
import { COUNTER } from '../../korean/units';
import { readHeading } from './headings';
import type { Cell, Head, Row } from './heads';

const TIMES = String.raw`\s*[x×*✕]\s*`;
const FACTOR = String.raw`[\d,]*\d(?:\.\d+)?\s*(?:원|${COUNTER}|[일회주월]|개월)?(?:\/${COUNTER})?`;
const FORMULA = new RegExp(
  String.raw`(?<![\d,.])${FACTOR}(?:${TIMES}${FACTOR})+(?:\s*=\s*[\d,]+\s*원?)?(?![\d,.])`,
  'i',
);
const IS_PRICE = /원(?:\/.+)?$/;

interface Formula {
  /** "3개", or the product of several counts. */
  qty: Cell;
  unitPrice: number;
  /** What else the cell says. */
  rest: string;
}

/** Nothing for sizes: only one factor may be money, and the others have units where it has none. */
function formulaIn(cell: Cell | undefined): Formula | undefined {
  const text = plainText(cell);
  const [typed = ''] = FORMULA.exec(text) ?? [];
  const factors = typed
    .replace(/\s*=.*$/, '')
    .split(new RegExp(TIMES, 'i'))
    .filter(Boolean);
  const named = factors.filter((factor) => IS_PRICE.test(factor));
  const bare = factors.filter((factor) => /^\d[\d,]*$/.test(factor));
  const [price, another] = named.length ? named : bare;
  if (!price || another || (!named.length && !price.includes(','))) return undefined;
  const figureOf = (factor: string) => Number.parseFloat(factor.replaceAll(',', ''));
  const counts = factors.filter((factor) => factor !== price);
  const [count, several] = counts;
  return {
    qty: several ? counts.reduce((qty, factor) => qty * figureOf(factor), 1) : count!,
    unitPrice: figureOf(price),
    rest: text
      .replace(typed, '')
      .replace(/\(\s*\)/, '')
      .trim(),
  };
}

/**
 * The same table with a quantity and a price behind each formula, from which the sums can tell the amount. `at` is the
 * formulas' column, or less than 0.
 */
export function withFormulas(rows: readonly Row[], head: Head, last: number) {
  const goods = rows.slice(head.end, last);
  const at = head.headings.findIndex((_, column) => {
    const cells = goods.filter((row) => plainText(row[column]));
    return cells.filter((row) => formulaIn(row[column])).length * 2 > cells.length;
  });
  if (at < 0) return { at, rows, head };
  const withFactors = (row: Row, line: number): Row => {
    if (line < head.end || line >= last) return row;
    const { rest = row[at] ?? '', qty = '', unitPrice = '' } = formulaIn(row[at]) ?? {};
    return [...row.slice(0, at), rest, qty, unitPrice, ...row.slice(at + 1)];
  };
  const headings = head.headings.toSpliced(at + 1, 0, readHeading('수량'), readHeading('단가'));
  return { at, rows: rows.map(withFactors), head: { ...head, headings } };
}
