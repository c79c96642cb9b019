/** Headings for rows that were copied without theirs, from the middle of a sheet: what stands in a column tells it. */
import { plainText } from '../../core/values/text';
import { findCodes, phoneIn } from '../../korean/codes';
import { withoutLegalForm } from '../../korean/names/parties';
import { findSizes } from '../../korean/sizes';
import { FAMILY, FIRM_KIND, isSupplyShop, isTrait, mayNameMaker, PERSON } from '../../korean/trade-words';
import { partyNames } from '../party/vendors';
import { sumOf } from '../rules/amounts';
import { type Column, findNet, findProduct, findTotal } from './arithmetic';
import { countIn, IS_UNIT, isDay, isGoods, isRowNumber, isSumRow, LEAST_PRICE, readCell } from './cells';
import { type Heading, type Role, readHeading, UNNAMED_RANK } from './headings';
import type { Cell, Row } from './heads';

/** 대성철강, 한국금속(주), 박과장: whoever makes the goods, and not what they are. */
const FIRM = new RegExp(`[가-힣]{2}(?:${FIRM_KIND}|금속)$`);
const CLERK = new RegExp(`^${FAMILY}[가-힣]{0,2}(?:대리|주임|사원)$`);
export const isSomebody = (text: string) =>
  phoneIn(text) !== '' ||
  withoutLegalForm(text) !== text ||
  [PERSON, CLERK, FIRM].some((name) => name.test(text)) ||
  isSupplyShop(text) ||
  mayNameMaker(text) ||
  partyNames().includes(text);

/** 3000x600, 투명 3T, H300, 1,220폭: a size or a model, but no telephone and no margin. */
const isMeasured = (text: string) =>
  findSizes(text).length > 0 ||
  (/^[^가-힣%₩]*\d[^가-힣%₩]*[가-힣]?$/.test(text) && !findCodes(text).some(({ code }) => code !== 'other'));

/** LS-220 */
export const IS_CODE = /^[^가-힣\s]*\d[^가-힣\s]*$/;

const PLAIN_SIZE = /^[1-9]\d{2,3}$/;

const isMostly = (texts: readonly string[], is: (text: string) => boolean) =>
  texts.length > 0 && texts.filter(is).length * 2 > texts.length;

const figureIn = (cell: Cell | undefined) =>
  typeof cell === 'number' ? cell : cell ? (readCell(cell).number ?? Number.NaN) : Number.NaN;

/** Also "3명" and "500매" */
export function countedIn(cell: Cell | undefined): number {
  const text = plainText(cell);
  const [, percent] = /^-?([\d.]+)\s*%$/.exec(text) ?? [];
  if (percent) return Number(percent) / 100;
  const { number, pieces } = readCell(text);
  return number ?? pieces ?? (countIn(text).qty || Number.NaN);
}

export interface FoundColumns {
  headings: Heading[];
  /** Whether its figures multiply out. */
  isProven: boolean;
  /** The columns of several prices that do, such as what the firm pays and what it asks. */
  rivals: string[];
}

export function headingsWithout(rows: readonly Row[]): FoundColumns {
  const width = Math.max(...rows.map(({ length }) => length));
  const isFigure = (cell: Cell | undefined) =>
    !Number.isNaN(figureIn(cell)) || findSizes(plainText(cell)).length > 0;
  const withFigures = (least: number) =>
    rows.filter((row) => {
      const label = row.map(plainText).find((text) => /\p{L}/u.test(text)) ?? '';
      return label && !isSumRow(label) && row.filter(isFigure).length >= least;
    });
  const priced = withFigures(2);
  const goods = priced.length ? priced : withFigures(1);
  const cellsAt = (at: number) => goods.map((row) => plainText(row[at])).filter(Boolean);
  const textsAt = Array.from({ length: width }, (_, at) =>
    cellsAt(at).filter((cell) => Number.isNaN(figureIn(cell))),
  );
  const isText = (at: number) => textsAt[at]!.length * 2 > cellsAt(at).length;
  const isWordy = (text: string, at: number) =>
    /\p{L}{2}/u.test(text) &&
    !IS_CODE.test(text) &&
    !IS_UNIT.test(text) &&
    !isDay(text, at) &&
    !isRowNumber(text);
  // A supplier may stand in front of the goods, and a place or a trade, which several share.
  const goodsIn = (at: number) =>
    sumOf([...new Set(textsAt[at]!)], (text) =>
      isSomebody(text) ? -1 : Number(isWordy(text, at) && isGoods(text)),
    );
  const lastFigures = textsAt.findLastIndex((_, at) => cellsAt(at).length > 0 && !isText(at));
  const isNote = (at: number) => Number(at > lastFigures);
  const [nameAt = -1] = textsAt
    .flatMap((texts, at) => (isText(at) && texts.some((text) => isWordy(text, at)) ? at : []))
    .sort((a, b) => isNote(a) - isNote(b) || goodsIn(b) - goodsIn(a) || a - b);

  // Where one sign is "3000x900", another's "600" is a size, too.
  const isOfSizes = (at: number) =>
    at > nameAt &&
    textsAt[at]!.some((text) => findSizes(text).length) &&
    cellsAt(at).every((cell) => PLAIN_SIZE.test(cell) || (textsAt[at]!.includes(cell) && isMeasured(cell)));

  const blank = readHeading('');
  const columns = textsAt.map(
    (_, at): Column => ({
      ...{ ...blank, at, sums: [] },
      values: at > nameAt && !isOfSizes(at) ? goods.map((row) => countedIn(row[at])) : [],
    }),
  );
  const hasSeparators = goods.some((row) => row.some((cell) => /\d,\d{3}/.test(plainText(cell))));
  const { product, rivals } = findProduct(columns);
  const net = product ? undefined : findNet(columns);
  // Several pieces would leave open whether it is the price of one.
  const isSingle = columns.every(({ values }) =>
    values.every((value) => !(value > 1 && value < LEAST_PRICE)),
  );
  const total = product || net || !isSingle ? undefined : findTotal(columns);
  // "1200" is a size beside a price of "45,000", and 900 beside one of 85000.
  const isSize = (at: number) =>
    cellsAt(at).every((cell) => PLAIN_SIZE.test(cell)) &&
    columns[at]!.values.every((value, row) => {
      const price = product?.price.values[row] ?? 0;
      return !value || value * 50 < price || (hasSeparators && value >= 1000);
    });
  const roleOf = (at: number): Role => {
    if (at === nameAt) return 'name';
    if (isOfSizes(at)) return 'spec';
    if ([product?.amount, net, total].some((column) => column?.at === at)) return 'amount';
    if (net && at === net.at - 1 && !isText(at)) return 'count';
    if (product?.price.at === at) return 'price';
    if (product?.counts.some((count) => count.at === at)) return 'count';
    if (product?.sizes.some((size) => size.at === at)) return 'size';
    if (product?.less?.at === at) return 'discount';
    const texts = textsAt[at]!;
    if (!isText(at)) return at < nameAt ? 'number' : isSize(at) ? 'size' : 'internal';
    if (isMostly(texts, (text) => text.endsWith('%'))) return 'internal';
    if (!product && !net && isMostly(texts, (text) => readCell(text).pieces !== undefined)) return 'count';
    if (isMostly(texts, (text) => isDay(text, at))) return 'note';
    if (isMostly(texts, (text) => IS_UNIT.test(text))) return 'unit';
    if (isMostly(texts, (text) => findSizes(text).length > 0)) return 'spec';
    if (isMostly(texts, (text) => isMeasured(text) || IS_UNIT.test(text) || isTrait(text)))
      return at < nameAt ? 'code' : 'spec';
    return 'unknown';
  };
  return {
    headings: textsAt.map((_, at) => ({ ...blank, role: roleOf(at), rank: UNNAMED_RANK })),
    isProven: [product, net, total].some(Boolean),
    rivals:
      rivals.length && product ? [product.amount, ...rivals].map((column) => `${column.at + 1}번째`) : [],
  };
}
