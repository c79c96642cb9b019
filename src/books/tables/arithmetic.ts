/**
 * Which of a table's columns are its quantity, price and amount: those in which one gives the other, whatever their
 * headings are called. The headings choose only between columns that fit alike.
 */
import { sumOf } from '../rules/amounts';
import { isClose } from './cells';
import { COST_RANK, type Heading } from './headings';

export interface Column extends Heading {
  at: number;
  /** For each row of goods; NaN where its cell has no figure. */
  values: readonly number[];
}

/** How a price becomes an amount. */
interface Way {
  counts: readonly Column[];
  /** Sizes in metres, centimetres or millimetres, or an area. */
  sizes: readonly Column[];
  metre: number;
  /** A discount in per cent or in won. */
  less?: Column | undefined;
  /** 1.1 where only the amount holds VAT. */
  vat: number;
}

export interface Reading extends Way {
  amount: Column | undefined;
  price: Column | undefined;
  /** For each row, whether its price gives its amount; nothing where it has only one of them. */
  fits: readonly (boolean | undefined)[];
  /** Nearly all rows fit, or there is nothing that could contradict. */
  isProven: boolean;
  /** Columns that may hold the price as well, and say another one. */
  rivals: readonly Column[];
}

const isOf = (...roles: Heading['role'][]) => {
  const wanted = new Set(roles);
  return ({ role }: Column) => wanted.has(role);
};
const hasFigures = ({ values }: Column) => values.some((value) => value);

const NEARLY_ALL = 0.75;
const areNearlyAll = (found: readonly (boolean | undefined)[]) => {
  const known = found.filter((each) => each !== undefined);
  return known.length > 0 && known.filter(Boolean).length >= known.length * NEARLY_ALL;
};
/** In nearly all rows that have both figures. */
const agree = (a: Column, valueIn: (row: number) => number) =>
  areNearlyAll(
    a.values.map((value, row) => (value && valueIn(row) ? isClose(value, valueIn(row)) : undefined)),
  );

const subsetsOf = <T>(list: readonly T[]): T[][] =>
  Array.from({ length: 2 ** list.length }, (_, subset) => list.filter((__, at) => (subset >> at) & 1));

/** An empty cell of a factor multiplies by 1. */
const productOf = (columns: readonly Column[], row: number) =>
  columns.reduce((product, { values }) => product * (values[row] || 1), 1);

/** 10 %, as a spreadsheet stores it or as it is written. */
const shareOf = (rate: number) => (rate < 1 ? rate : rate / 100);

function amountBy({ counts, sizes, metre, less, vat }: Way, price: Column, row: number): number {
  const gross =
    ((price.values[row]! / price.per) * productOf(counts, row) * productOf(sizes, row)) /
    metre ** sizes.length;
  const off = Math.abs(less?.values[row] || 0);
  return (less?.role === 'rate' ? gross * (1 - shareOf(off)) : gross - off) * vat;
}

/** Many papers drop what is below a hundred or a thousand won, and print an area with two decimals. */
const isRounded = (amount: number, exact: number) =>
  Math.abs(amount - exact) <= Math.min(1000, Math.abs(amount) / 100) && amount % 100 === 0;

function waysOf(columns: readonly Column[]): Way[] {
  const counts = subsetsOf(columns.filter(isOf('count')).slice(0, 4));
  const lengths = columns.filter(isOf('size')).slice(0, 2);
  const sizes = [
    { sizes: [], metre: 1 },
    ...columns.filter(isOf('measure')).map((area) => ({ sizes: [area], metre: 1 })),
    ...[1, 100, 1000].flatMap((metre) => [
      ...lengths.map((length) => ({ sizes: [length], metre })),
      ...(lengths.length > 1 ? [{ sizes: lengths, metre }] : []),
    ]),
  ];
  const discounts = [undefined, ...columns.filter(isOf('rate', 'discount'))];
  const isVatNamed = columns.some(
    ({ role, text, holdsVat }) => role === 'vat' || holdsVat || /VAT|부가/i.test(text),
  );
  const vats = isVatNamed ? [1, 1.1, 1 / 1.1] : [1];
  return sizes.flatMap((size) =>
    discounts.flatMap((less) =>
      vats.flatMap((vat) => counts.map((some) => ({ ...size, counts: some, less, vat }))),
    ),
  );
}
const complexityOf = ({ counts, sizes, less, vat }: Way) =>
  Math.max(0, counts.length - 1) + sizes.length + (less ? 1 : 0) + (vat === 1 ? 0 : 1);

type Explained = Way & Pick<Reading, 'fits'>;

/** The simplest way from the price to the amount that most rows agree with. */
function explain(amount: Column, price: Column, ways: readonly Way[]): Explained | undefined {
  let best: (Explained & { score: number }) | undefined;
  for (const way of ways) {
    const fits = amount.values.map((value, row) => {
      if (!value || !price.values[row]) return undefined;
      const exact = amountBy(way, price, row);
      return isClose(value, exact) || isRounded(value, exact);
    });
    const score = fits.filter(Boolean).length - complexityOf(way) / 10 + (way.counts.length ? 0.05 : 0);
    if (areNearlyAll(fits) && (!best || score > best.score)) best = { ...way, fits, score };
  }
  return best;
}

/** An area whose column isn't called one, or has none, is told by price and amount. */
const impliedCount = (amount: number, price: number) => Number((amount / price).toFixed(2));
const isImplied = (amount = 0, price = 0) =>
  amount >= price && isClose(impliedCount(amount, price) * price, amount);

const isSame = (a: Column, b: Column) => agree(a, (row) => b.values[row]!);

/** Without those that are another one with its VAT. */
function withoutGross(columns: readonly Column[], all: readonly Column[]): Column[] {
  const vats = all.filter((column) => column.role === 'vat' && hasFigures(column));
  const isGrossOf = (column: Column, net: Column) =>
    agree(column, (row) => net.values[row]! * 1.1) ||
    vats.some((vat) => agree(column, (row) => net.values[row]! + vat.values[row]!));
  return columns.filter((column) => !columns.some((net) => net !== column && isGrossOf(column, net)));
}

/** Without material and labour, whose sum is a column of its own. */
function withoutParts(columns: readonly Column[], all: readonly Column[]): Column[] {
  const [count] = all.filter(isOf('count'));
  const parts = new Set<Column>();
  for (const sum of columns) {
    const others = columns.filter((column) => column !== sum && !parts.has(column)).slice(0, 6);
    const found = subsetsOf(others).find((some) => {
      const sumIn = (row: number) => sumOf(some, ({ values }) => values[row] || 0);
      const ofAll = (row: number) => sumIn(row) * (count?.values[row] || 1);
      return some.length > 1 && (agree(sum, sumIn) || agree(sum, ofAll));
    });
    for (const part of found ?? []) parts.add(part);
  }
  return columns.filter((column) => !parts.has(column));
}

/** What the headings say of columns that fit alike; those that are left say different prices. */
function likeliest(columns: readonly Column[], printed: readonly number[]): Column[] {
  const rank = Math.max(...columns.map((column) => column.rank));
  const ranked = columns.filter((column) => column.rank === rank);
  const [first] = ranked;
  if (!first || ranked.every((column) => isSame(first, column))) return ranked.slice(-1);
  const isPrinted = ({ values }: Column) => {
    const sum = sumOf(values, (value) => value || 0);
    return printed.some((figure) => isClose(figure, sum) || isClose(figure, sum * 1.1));
  };
  const known = ranked.filter(isPrinted);
  return known.length === 1 ? known : ranked;
}

/** `printed` are sums that stand outside of the table. */
export function solveColumns(given: readonly Column[], printed: readonly number[]): Reading {
  const isCounted = given.some((column) => isOf('count', 'size', 'measure')(column) && hasFigures(column));
  const isMoneyNamed = given.some((column) => isOf('price', 'money', 'amount')(column) && hasFigures(column));
  // What stands between prices and amounts under any other heading may be their quantity.
  const columns = given.map((column) =>
    !isCounted && isMoneyNamed && column.role === 'unknown' && hasFigures(column)
      ? { ...column, role: 'count' as const }
      : column,
  );
  const named = columns.filter((column) => isOf('price', 'money', 'amount')(column) && hasFigures(column));
  const money = named.length
    ? named
    : columns.filter((column) => column.role === 'unknown' && hasFigures(column));
  const ways = waysOf(columns);
  const sums = withoutGross(
    money.filter((column) => column.role !== 'price'),
    columns,
  );
  const isPriceOf = (column: Column) =>
    sums.some((sum) => sum !== column && !isSame(sum, column) && explain(sum, column, ways));
  const amounts = withoutParts(
    sums.filter((sum) => !isPriceOf(sum)),
    columns,
  );
  const [amount, ...rivals] = named.length ? likeliest(amounts, printed) : [];
  const count = given.filter(isOf('count')).slice(0, 1);
  const plain: Way = { counts: count, sizes: [], metre: 1, vat: 1 };
  if (!amount) {
    const prices = likeliest(withoutParts(withoutGross(money, columns), columns), printed);
    const [price, ...others] = prices;
    return { ...plain, amount, price, fits: [], isProven: !others.length, rivals: others };
  }
  const prices = withoutGross(
    money.filter((column) => column !== amount && (column.rank !== COST_RANK || !amount.rank)),
    columns,
  );
  const explained = prices
    .flatMap((price) => {
      const way = explain(amount, price, ways);
      const isPrice = price.role === 'price' ? 1 : 0;
      return way
        ? { way, price, score: way.fits.filter(Boolean).length * 10 + isPrice - complexityOf(way) * 2 }
        : [];
    })
    .sort((a, b) => b.score - a.score);
  const [best] = explained;
  if (best) return { ...best.way, amount, price: best.price, isProven: !rivals.length, rivals };
  const price = likeliest(prices.filter(isOf('price')), printed)[0];
  const fits = amount.values.map((value, row) =>
    value && price?.values[row] ? !isCounted && isImplied(value, price.values[row]) : undefined,
  );
  return { ...plain, amount, price, fits, isProven: !rivals.length && !fits.includes(false), rivals };
}

/** A row's quantity, price for one and amount, as the reading has them; what is printed as the amount holds. */
export function priceIn({ amount, price, ...way }: Reading, columns: readonly Column[], row: number) {
  const counts = way.counts.length ? way.counts : columns.filter(isOf('count')).slice(0, 1);
  const areas = counts.length
    ? []
    : way.sizes.length === 1
      ? way.sizes
      : columns.filter(isOf('measure')).slice(0, 1);
  const qty = productOf([...counts, ...areas], row);
  const isCounted = counts.length + areas.length > 0;
  if (!isCounted && isImplied(amount?.values[row], price?.values[row])) {
    const [sum, unitPrice] = [amount!.values[row]!, price!.values[row]!];
    return { qty: impliedCount(sum, unitPrice), unitPrice, amount: sum };
  }
  const own = (price?.values[row] || 0) / (price?.per ?? 1);
  const printed = (amount?.values[row] || 0) / Math.max(1, way.vat);
  const isOwn = own && way.sizes.every((size) => areas.includes(size)) && !way.less && way.vat >= 1;
  const sum = printed || (price && own ? amountBy({ ...way, vat: 1 }, price, row) : 0);
  return { qty, unitPrice: isOwn ? own : sum / qty, amount: sum };
}
