/** In which columns a sheet has its prices and amounts. */
import type { SheetRows } from './package-reader';
import { colLetter } from './sheet';

/** The usual order of a bill's columns. */
export const USUAL_COLUMNS = {
  name: 'A',
  spec: 'B',
  unit: 'C',
  qty: 'D',
  matUnit: 'E',
  matAmount: 'F',
  labUnit: 'G',
  labAmount: 'H',
  expUnit: 'I',
  expAmount: 'J',
  totalAmount: 'L',
};
export type Columns = typeof USUAL_COLUMNS;

/** The list of unit-cost analyses has no amounts. */
export const COLUMNS_OF_LIST: Columns = { ...USUAL_COLUMNS, matUnit: 'E', labUnit: 'F', expUnit: 'G' };

type Column = keyof Columns | undefined;
/** What stands under each heading: a text or quantity, or a price and its amount. */
const HEADS: [head: RegExp, first: Column, amount?: Column][] = [
  [/^재료비/, 'matUnit', 'matAmount'],
  [/^노무비/, 'labUnit', 'labAmount'],
  [/^경비/, 'expUnit', 'expAmount'],
  [/^[합총]?계/, undefined, 'totalAmount'],
  [/^(?:품명|품목|공종|명칭)/, 'name'],
  [/^규격/, 'spec'],
  [/^단위/, 'unit'],
  [/^수량/, 'qty'],
];
const LETTERS = Array.from({ length: 30 }, (_, at) => colLetter(at + 1));

/** A heading stands over one or two columns, whose own heads in the next row may say which is the price. */
export function columnsOf(rows: SheetRows | undefined, usual: Columns = USUAL_COLUMNS): Columns {
  const textAt = (row: number, column: string) => rows?.get(row)?.get(column)?.replace(/\s/g, '') ?? '';
  const top = [...(rows?.keys() ?? [])].find((row) =>
    [/^재료비/, /^노무비/].every((head) => LETTERS.some((column) => head.test(textAt(row, column)))),
  );
  if (top === undefined) return usual;
  const found: Partial<Columns> = {};
  let [heading, start] = ['', 0];
  for (const [at, column] of LETTERS.entries()) {
    const own = textAt(top, column);
    if (own) [heading, start] = [own, at];
    const [kind] = /단가|금액/.exec(own + textAt(top + 1, column)) ?? [['단가', '금액'][at - start]];
    const [, first, amount] = HEADS.find(([head]) => head.test(heading)) ?? [];
    const field = kind === '단가' ? first : kind === '금액' ? amount : undefined;
    if (field) found[field] ??= column;
  }
  const { name, spec, unit, qty } = usual;
  const none = Object.fromEntries(Object.keys(usual).map((field) => [field, ''])) as Columns;
  return { ...none, name, spec, unit, qty, ...found };
}
