/**
 * Which of a table's columns are its quantity, price and amount: those in which one gives the other, whatever their
 * headings are called. The headings choose only between columns that fit alike.
 */
import { sumOf } from '../rules/amounts';
import { isClose, LEAST_PRICE } from './cells';
import { COST_RANK, type Heading, NOW_RANK, PLAIN_RANK, PRICE_ROLES, UNNAMED_RANK } from './headings';

export interface Column extends Heading {
  at: number;
  /** For each row of goods; NaN where its cell has no figure. */
  values: readonly number[];
  /** What stands in the rows of sums. */
  sums: readonly number[];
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
  /** Several quantities, of which no amount says whether they multiply. */
  openCounts?: readonly Column[];
  /** Fees that the amount holds besides what a quantity and a price come to. */
  extras?: readonly Column[];
}

export const isOf = (...roles: Heading['role'][]) => {
  const wanted = new Set(roles);
  return ({ role }: Column) => wanted.has(role);
};
const isCost = ({ rank }: Column) => rank === COST_RANK;
export const hasFigures = ({ values }: Column) => values.some((value) => value);

const NEARLY_ALL = 0.75;
const areNearlyAll = (found: readonly (boolean | undefined)[]) => {
  const known = found.filter((each) => each !== undefined);
  return known.length > 0 && known.filter(Boolean).length >= known.length * NEARLY_ALL;
};
/** In nearly all rows that have both figures. */
export const agree = (a: Column, valueIn: (row: number) => number) =>
  areNearlyAll(
    a.values.map((value, row) => {
      const other = valueIn(row);
      const isKnown = !Number.isNaN(value + other) && (value !== 0 || other !== 0);
      return isKnown ? isEqual(value, other) : undefined;
    }),
  );

export const subsetsOf = <T>(list: readonly T[]): T[][] =>
  Array.from({ length: 2 ** list.length }, (_, subset) => list.filter((__, at) => (subset >> at) & 1));

/** An empty cell of a factor multiplies by 1. */
export const productOf = (columns: readonly Column[], row: number) =>
  columns.reduce((product, { values }) => product * (values[row] || 1), 1);

/** 10 %, as a spreadsheet stores it or as it is written. */
const shareOf = (rate: number) => (rate < 1 ? rate : rate / 100);

function amountBy({ counts, sizes, metre, less, vat }: Way, price: Column, row: number): number {
  const gross =
    ((price.values[row]! / price.per) * productOf(counts, row) * productOf(sizes, row)) /
    metre ** sizes.length;
  const off = Math.abs(less?.values[row] || 0);
  return (less?.role === 'rate' || off < 1 ? gross * (1 - shareOf(off)) : gross - off) * vat;
}

/** Of small sums a won or two are another sum. */
const isEqual = (a: number, b: number) => isClose(a, b) && Math.abs(a - b) <= Math.max(1, Math.abs(a) / 1000);
/** Many papers drop what is below ten, a hundred or a thousand won. */
const isRounded = (amount: number, exact: number) =>
  [10, 100, 1000].some(
    (unit) => amount % unit === 0 && Math.abs(amount - exact) < Math.min(unit, Math.abs(amount) / 100),
  );

function waysOf(columns: readonly Column[]): Way[] {
  const counts = subsetsOf(columns.filter(isOf('count')).slice(0, 4));
  const lengths = columns.filter(isOf('size')).slice(0, 2);
  const sizes = [
    { sizes: [], metre: 1 },
    ...columns.filter(isOf('measure')).map((area) => ({ sizes: [area], metre: 1 })),
    ...(lengths.length ? [1, 100, 1000].map((metre) => ({ sizes: lengths, metre })) : []),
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
  Math.max(0, counts.length - 1) +
  counts.filter(({ rank }) => rank === UNNAMED_RANK).length +
  Math.min(1, sizes.length) +
  (less ? 1 : 0) +
  (vat === 1 ? 0 : 1);

const fitsOf = (way: Way, price: Column, amount: Column) =>
  amount.values.map((value, row) => {
    const own = price.values[row]!;
    const isOrdered = way.counts.every(({ values }) => values[row]);
    if (Number.isNaN(value + own) || (!value && !(own && isOrdered))) return undefined;
    const exact = amountBy(way, price, row);
    // A quantity that wasn't read contradicts nothing.
    const isCounted = !way.counts.length || way.counts.some(({ values }) => !Number.isNaN(values[row]!));
    if (!isCounted && !way.sizes.length && !way.less && Number.isInteger(value / own)) return undefined;
    return isEqual(value, exact) || (way.vat === 1 && isRounded(value, exact));
  });

type Explained = Way & Pick<Reading, 'fits'> & { score: number };

/** The simplest way from the price to the amount that most rows agree with, to the won where there is one. */
function explain(amount: Column, price: Column, ways: readonly Way[]): Explained | undefined {
  let best: Explained | undefined;
  for (const way of ways) {
    const fits = fitsOf(way, price, amount);
    if (!areNearlyAll(fits)) continue;
    const exact = fits.filter((fit, row) => fit && isEqual(amount.values[row]!, amountBy(way, price, row)));
    const score =
      fits.filter(Boolean).length + exact.length - complexityOf(way) / 5 + (way.counts.length ? 0.1 : 0);
    if (!best || score > best.score) best = { ...way, fits, score };
  }
  return best;
}

/** Most of its figures. */
const isBelow = ({ values }: Column, limit: number) =>
  values.filter((value) => value && Math.abs(value) < limit).length * 2 >= values.filter(Boolean).length;
export const isMoney = (column: Column) => !isBelow(column, LEAST_PRICE);

/** An area whose column isn't called one, or has none, is told by price and amount. */
const impliedCount = (amount: number, price: number) => Number((amount / price).toFixed(2));
const isImplied = (amount = 0, price = 0) =>
  price > 0 && amount >= price && isClose(impliedCount(amount, price) * price, amount);

export const sumIn = ({ values }: Column) => sumOf(values, (value) => value || 0);
export const isSummed = (column: Column) => column.sums.some((sum) => isClose(sum, sumIn(column)));

const isSame = (a: Column, b: Column) => agree(a, (row) => b.values[row]!);

/** It holds the VAT of another column, as far as a row has any. */
export const isGrossOf = (column: Column, net: Column, vats: readonly Column[]) =>
  column !== net &&
  (agree(column, (row) => net.values[row]! * 1.1) ||
    vats.some(
      (vat) =>
        agree(column, (row) => net.values[row]! + vat.values[row]!) &&
        agree(vat, (row) => vat.values[row]! && net.values[row]! / 10),
    ));

/** "간접노무비" has no parts, only a sum. */
const sumInRow = (columns: readonly Column[], row: number) =>
  columns.some(({ values }) => values[row]) ? sumOf(columns, ({ values }) => values[row] || 0) : Number.NaN;

/** Without material and labour, whose sum is a column of its own. */
export function withoutParts(columns: readonly Column[], all: readonly Column[]): Column[] {
  const [count] = all.filter(isOf('count'));
  const fees = all.filter((column) => isOf('fee')(column) && hasFigures(column) && !columns.includes(column));
  const parts = new Set<Column>();
  for (const sum of columns) {
    const others = [...columns, ...fees].filter((column) => column !== sum && !parts.has(column)).slice(0, 6);
    const found = subsetsOf(others).filter((some) => {
      const ofOne = (row: number) => sumInRow(some, row);
      const ofAll = (row: number) => ofOne(row) * (count?.values[row] || 1);
      return some.length > 1 && (agree(sum, ofOne) || agree(sum, ofAll));
    });
    for (const part of found.flat()) parts.add(part);
  }
  return columns.filter((column) => !parts.has(column));
}

/** What the headings say of columns that fit alike; those that are left say different prices. */
function likeliest(columns: readonly Column[], printed: readonly number[]): Column[] {
  const rank = Math.max(...columns.map((column) => column.rank));
  const ranked = columns.filter((column) => column.rank === rank);
  const [first] = ranked;
  if (!first || ranked.every((column) => isSame(first, column))) return ranked.slice(-1);
  const isPrinted = (column: Column) => {
    const sum = sumIn(column);
    return isSummed(column) || printed.some((figure) => isClose(figure, sum) || isClose(figure, sum * 1.1));
  };
  const known = ranked.filter(isPrinted);
  return known.length === 1 ? known : ranked;
}

/** What stands under any other heading may be a number of pieces, or money where its figures are as large. */
function withUnknown(columns: readonly Column[]): Column[] {
  const isAmount = (column: Column) => column.role === 'amount' && hasFigures(column);
  const hasMoney = columns.some((column) => isAmount(column) && isMoney(column));
  const isLarge = ({ values }: Column) => values.every((value) => !value || Math.abs(value) >= LEAST_PRICE);
  const isSum = isOf('amount', 'money', 'fee', 'unknown');
  // "출고 700 | 출고단가 90 | 출고금액 63,000"
  const isCounting = ({ values }: Column) =>
    columns.some(
      (price) =>
        price.role === 'price' &&
        columns.some((sum) => isSum(sum) && agree(sum, (row) => price.values[row]! * values[row]!)),
    );
  return columns.map((column) => {
    // "계" may be that of the pieces.
    if (hasMoney && isAmount(column) && column.values.every((value) => !value || value < LEAST_PRICE))
      return { ...column, role: 'count', rank: UNNAMED_RANK };
    if (column.role !== 'unknown' || !hasFigures(column)) return column;
    const rank = column.rank === NOW_RANK ? NOW_RANK : Math.min(column.rank, UNNAMED_RANK);
    return { ...column, role: isLarge(column) && !isCounting(column) ? 'fee' : 'count', rank };
  });
}

/** "매입단가 | 수량 | 금액": what the firm pays comes to an amount that isn't called so, and no other price does. */
function paidIn(columns: readonly Column[], ways: readonly Way[]): Column[] {
  const plain = ways.filter(({ less, vat }) => !less && vat === 1);
  const isOf = (price: Column, amount: Column) => {
    const way = price === amount || isSame(price, amount) ? undefined : explain(amount, price, plain);
    return way?.fits.some((fit, row) => fit && productOf([...way.counts, ...way.sizes], row) !== 1) ?? false;
  };
  const prices = columns.filter((column) => column.role !== 'amount' && PRICE_ROLES.includes(column.role));
  const [costs, asked] = [prices.filter(isCost), prices.filter((price) => !isCost(price))];
  return columns.filter(
    (sum) =>
      sum.role === 'amount' &&
      !isCost(sum) &&
      costs.some((cost) => isOf(cost, sum)) &&
      !asked.some((price) => isOf(price, sum)),
  );
}

/** `printed` are sums that stand outside of the table. */
function solveColumns(given: readonly Column[], printed: readonly number[]): Reading {
  const known = withUnknown(given);
  const paid = paidIn(known, waysOf(known)).map((column) => ({ ...column, rank: COST_RANK }));
  const columns = known.map((column) => paid.find(({ at }) => at === column.at) ?? column);
  const reading = solveAsked(columns, given, printed);
  const { amount, price } = reading;
  // What is billed this month is a part of the price.
  const isClaim =
    !price &&
    amount?.rank === NOW_RANK &&
    columns.some((each) => each.role === 'balance' && hasFigures(each));
  return { ...reading, isProven: reading.isProven && !isClaim && !paid.some((column) => column === amount) };
}

function solveAsked(
  columns: readonly Column[],
  given: readonly Column[],
  printed: readonly number[],
): Reading {
  const withFigures = (...roles: Heading['role'][]) => columns.filter(isOf(...roles)).filter(hasFigures);
  const money = withFigures(...PRICE_ROLES);
  const vats = withFigures('vat');
  const ways = waysOf(columns);
  const counts = given.filter(isOf('count')).slice(0, 1);
  // An amount beside its VAT doesn't hold it.
  const isNet = (amount: Column) => vats.some((vat) => agree(vat, (row) => amount.values[row]! / 10));
  const netWays = ways.filter(({ vat }) => vat <= 1);
  const wayTo = (amount: Column, price: Column) => explain(amount, price, isNet(amount) ? netWays : ways);
  const isPriceOf = (price: Column, amount: Column) =>
    price !== amount &&
    isCost(price) === isCost(amount) &&
    !isSame(price, amount) &&
    wayTo(amount, price) !== undefined;
  const isGross = (column: Column, all: readonly Column[]) => all.some((net) => isGrossOf(column, net, vats));
  const rates = withFigures('rate');
  const isShare = (sum: Column, of: Column) =>
    rates.some((rate) => agree(sum, (row) => of.values[row]! * shareOf(rate.values[row]!)));
  const isAmount = (column: Column) =>
    column.role === 'amount' ||
    (column.rank === NOW_RANK && money.some((whole) => isShare(column, whole))) ||
    (column.role !== 'price' &&
      (isNet(column) ||
        isSummed(column) ||
        counts.every(({ values }) => values.every((value) => !value || value === 1)) ||
        money.some((other) => isPriceOf(other, column)) ||
        money.some((other) => other.role === 'amount' && isGrossOf(other, column, vats))));
  const sums = money.filter(isAmount);
  const net = sums.filter((sum) => !isGross(sum, sums));
  const found = withoutParts(
    net.filter((sum) => !net.some((other) => isPriceOf(sum, other))),
    columns,
  );
  // What the quantities and a price come to goes before what stands there without a reason, such as a margin.
  const isListed = (price: Column, sum: Column) =>
    isOf('price', 'money')(price) && price !== sum && isCost(price) === isCost(sum) && isSame(price, sum);
  const isOffered = found.some((sum) => !isCost(sum));
  const explained = found.filter(
    (sum) =>
      !(isOffered && isCost(sum)) && money.some((price) => isPriceOf(price, sum) || isListed(price, sum)),
  );
  // What the firm has paid in all isn't what it asks for one.
  const isAsked = (price: Column) => isOf('price', 'money')(price) && price.rank >= PLAIN_RANK;
  const isPaid = found.length > 0 && !isOffered && money.some(isAsked);
  const amounts = isPaid ? [] : explained.length ? explained : found;
  const [whole, ...alike] = likeliest(amounts, printed);
  // "금회기성" is asked for now, whatever the contract's prices come to, and so may 40 % of them be.
  const others = found.filter(
    (sum) => whole && !isSame(sum, whole) && (sum.rank > whole.rank || isShare(sum, whole)),
  );
  const claimed = others.find(
    (sum) => sum.rank === NOW_RANK || (sum.role === 'amount' && isShare(sum, whole!)),
  );
  const amount = claimed ?? whole;
  const rivals = [...alike, ...others, ...(claimed ? [whole!] : [])].filter((sum) => sum !== claimed);
  const plain: Way = { counts, sizes: [], metre: 1, vat: 1 };
  if (!amount) {
    const prices = money.filter((price) => !isGross(price, money));
    // Only the printed total tells what the customer pays from what the firm does.
    const totalled = prices.filter((price) => isTotalled(price, counts, columns));
    const likely = totalled.length === 1 ? totalled : withoutParts(prices, columns);
    const [price, ...rest] = likeliest(likely, printed);
    const factors = given.filter(isOf('count')).filter(hasFigures);
    const openCounts = factors.length > 1 && price ? factors.slice(0, 4) : undefined;
    const isProven = !rest.length && !openCounts && price?.role !== 'fee';
    const way = { ...plain, counts: openCounts ?? counts };
    return { ...way, amount, price, fits: [], isProven, rivals: rest, ...(openCounts && { openCounts }) };
  }
  const priced = money.filter((column) => column !== amount && (!isCost(column) || isCost(amount)));
  const prices = priced.filter((price) => !isGross(price, priced));
  const [best] = prices
    .flatMap((price) => {
      const way = wayTo(amount, price);
      return way ? { way, price, score: way.score + (price.role === 'price' ? 0.1 : 0) } : [];
    })
    .sort((a, b) => b.score - a.score);
  // "소비자가 | 할인 | 확정가 | 수량": what is left of the price of one is that of one, too.
  const isOfOne =
    best?.way.less &&
    !best.way.counts.length &&
    amount.role !== 'amount' &&
    !isSummed(amount) &&
    counts.some(({ values }) => values.some((value) => value > 1));
  if (isOfOne)
    return { ...plain, amount: undefined, price: amount, fits: [], isProven: !rivals.length, rivals };
  if (best) return { ...best.way, amount, price: best.price, isProven: !rivals.length, rivals };
  // "500,000 × 2 + 설치비 200,000" has a fee that is added once, "280,000 × 8 + 식대 10,000 × 8" one for each.
  const extras = subsetsOf(priced.filter(isOf('fee')).slice(0, 3)).filter(({ length }) => length);
  const extra = extras.find((some) =>
    [[], counts].some((each) => {
      const feeIn = (row: number) => (sumInRow(some, row) || 0) * productOf(each, row);
      const goods = { ...amount, values: amount.values.map((value, row) => value - feeIn(row)) };
      return prices.some((price) => !some.includes(price) && wayTo(goods, price));
    }),
  );
  if (extra)
    return { ...plain, amount, price: undefined, fits: [], isProven: !rivals.length, rivals, extras: extra };
  // Material and labour may each have a price for one.
  const ofOne = prices.filter(isOf('price'));
  const [only, another] = ofOne;
  const price = another ? undefined : only;
  const isCounted = withFigures('count', 'size', 'measure').length > 0;
  const fits = price
    ? fitsOf(plain, price, amount).map((isFit, row) =>
        isFit === false && !isCounted ? isImplied(amount.values[row], price.values[row]) : isFit,
      )
    : [];
  const ofParts = (row: number) => productOf(counts, row) * sumInRow(ofOne, row);
  const isExplained = another ? agree(amount, ofParts) : fits.includes(true) || !fits.includes(false);
  const isProven = !rivals.length && isExplained;
  return { ...plain, amount, price, fits, isProven, rivals };
}

/** Whether the table prints what a price and the quantities come to. */
export const isTotalled = (price: Column, counts: readonly Column[], columns: readonly Column[]) => {
  const total = sumOf([...price.values.keys()], (row) => (price.values[row] || 0) * productOf(counts, row));
  return columns.some(({ sums }) => sums.some((sum) => isClose(sum, total) || isClose(sum, total * 1.1)));
};

export interface Solved {
  reading: Reading;
  /** As the reading takes them. */
  columns: readonly Column[];
  /** A column of delivery or other charges, which are no part of what the goods cost, and whether the table's sums hold them. */
  charge?: Column;
  isCharged?: boolean;
}

/** "단가 | 수량 | 금액 | 설치비": what isn't in the amount, and no part of another sum, is paid besides. */
function withFeeBeside(solved: Solved): Solved {
  const { price, amount, fits, rivals } = solved.reading;
  const columns = withUnknown(solved.columns);
  const money = columns.filter(isOf(...PRICE_ROLES)).filter(hasFigures);
  const isFee = (column: Column) =>
    column.role === 'fee' &&
    column.rank === PLAIN_RANK &&
    isMoney(column) &&
    column.at !== price?.at &&
    column.at !== amount?.at;
  const [fee, another] = withoutParts(money, columns).filter(isFee);
  if (!amount || rivals.length || !fee || another) return solved;
  const vat = columns.find(isOf('vat'));
  const holdsBoth = (column: Column, ...parts: readonly Column[]) =>
    agree(column, (row) => sumOf(parts, ({ values }) => values[row] || 0));
  const isCharged = money.some(
    (column) => holdsBoth(column, amount, fee) || (vat && holdsBoth(column, amount, vat, fee)),
  );
  return isCharged || (price && areNearlyAll(fits)) ? { ...solved, charge: fee, isCharged } : solved;
}

export function solveTable(given: readonly Column[], printed: readonly number[]): Solved {
  const solve = (columns: readonly Column[]) => ({ columns, reading: solveColumns(columns, printed) });
  const charge = given.find((column) => column.role === 'charge' && hasFigures(column));
  const asPart = () =>
    solve(given.map((column) => (column.role === 'charge' ? { ...column, role: 'fee' } : column)));
  if (!charge) return withFeeBeside(asPart());
  const chargeIn = (row: number) => charge.values[row] || 0;
  const others = given.filter((column) => column !== charge);
  const money = others.filter(isOf(...PRICE_ROLES));
  const holdsCharge = (sum: Column) =>
    sum.at > charge.at &&
    money.some((net) => net !== sum && agree(sum, (row) => net.values[row]! + chargeIn(row)));
  const isAmountAlone = money.filter((column) => !holdsCharge(column)).length === 1;
  const isFound = ({ reading: { isProven, fits } }: Solved) =>
    isProven && (areNearlyAll(fits) || isAmountAlone);
  const beside = solve(others.filter((column) => !holdsCharge(column)));
  if (isFound(beside)) {
    const { amount } = beside.reading;
    const holdsBoth = (column: Column) => agree(column, (row) => (amount?.values[row] ?? 0) + chargeIn(row));
    return { ...beside, charge, isCharged: others.some((column) => column !== amount && holdsBoth(column)) };
  }
  for (const sum of others.filter(isOf('amount', 'money', 'fee')).reverse()) {
    const goods = { ...sum, values: sum.values.map((value, row) => value - chargeIn(row)) };
    const inside = solve(others.map((column) => (column === sum ? goods : column)));
    if (isFound(inside) && inside.reading.amount === goods) return { ...inside, charge, isCharged: true };
  }
  return asPart();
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
  // A quantity that isn't there, or wasn't read: the price and what it comes to tell it.
  const isPlain = !way.sizes.length && !way.less && way.vat === 1 && price?.per === 1;
  const isCounted = [...counts, ...areas].some(({ values }) => !isPlain || !Number.isNaN(values[row]!));
  if (!isCounted && isImplied(amount?.values[row], price?.values[row])) {
    const [sum, unitPrice] = [amount!.values[row]!, price!.values[row]!];
    return { qty: impliedCount(sum, unitPrice), unitPrice, amount: sum };
  }
  // Thrown in, or not ordered.
  if (amount?.values[row] === 0) return { qty, unitPrice: 0, amount: 0 };
  const own = (price?.values[row] || 0) / (price?.per ?? 1);
  const printed = (amount?.values[row] || 0) / Math.max(1, way.vat);
  const isOwn =
    own &&
    !(printed && way.fits[row] === false) &&
    // What is called a price may be that of all pieces.
    !(printed && qty !== 1 && !way.counts.length && areas.length === 0 && isClose(own, printed)) &&
    way.sizes.every((size) => areas.includes(size)) &&
    !way.less &&
    way.vat >= 1;
  const sum = printed || (price && own ? amountBy({ ...way, vat: 1 }, price, row) : 0);
  return { qty, unitPrice: isOwn ? own : sum / qty, amount: sum };
}

export interface Product extends Way {
  price: Column;
  amount: Column;
  score: number;
}

const plainWay = { sizes: [], metre: 1, vat: 1 };
const waysOfCounts = (counts: readonly Column[]): Way[] =>
  subsetsOf(counts.slice(-4)).map((some) => ({ ...plainWay, counts: some }));

/** With width and height in millimetres, or with a discount. */
function furtherWays(price: Column, others: readonly Column[], counts: readonly Column[]): Way[] {
  const without = (...used: Column[]) => waysOfCounts(counts.filter((count) => !used.includes(count)));
  // Who takes off more than half names his cost, and what remains is the profit.
  const isOff = (less: Column) =>
    Math.abs(sumIn(less)) * 2 < sumIn(price) * Math.max(1, ...counts.map(sumIn));
  const areas = others.flatMap((width, at) => {
    const height = others[at + 1];
    return height && isMoney(width) && isMoney(height) ? [[width, height]] : [];
  });
  return [
    ...areas.flatMap((sizes) => without(...sizes).map((way) => ({ ...way, sizes, metre: 1000 }))),
    ...others.filter(isOff).flatMap((less) => without(less).map((way) => ({ ...way, less }))),
  ];
}

/** A larger number is money. */
const MOST_PIECES = 10_001;

function productAs(price: Column, amount: Column, figures: readonly Column[], isFar: boolean): Product[] {
  const others = figures.filter((other) => other !== price && other !== amount && other.at < amount.at);
  const isCount = (column: Column) =>
    isBelow(column, MOST_PIECES) && column.values.every((value, row) => !(value > amount.values[row]!));
  const counts = others.filter(isCount);
  const way = explain(amount, price, isFar ? furtherWays(price, others, counts) : waysOfCounts(counts));
  if (!way) return [];
  // The quantity stands in front of the price, unless that would be 12 won.
  const isBehind = way.counts.some(({ at }) => at > price.at);
  const isOdd = way.counts.length > 0 && isBelow(price, 20);
  return [{ ...way, price, amount, score: way.score - (isBehind ? 0.02 : 0) - (isOdd ? 0.03 : 0) }];
}

/** The amount that a tenth of it tells, which stands behind it as its VAT. */
export const findNet = (columns: readonly Column[]): Column | undefined =>
  columns.find(
    (net, at) =>
      isMoney(net) && columns[at + 1] && agree(columns[at + 1]!, (row) => Math.round(net.values[row]! / 10)),
  );

/** What two others add up to: material and labour, or a cost and the profit. */
export const findTotal = (columns: readonly Column[]): Column | undefined => {
  const money = columns.filter((column) => hasFigures(column) && isMoney(column)).slice(0, 8);
  return money.find((total) =>
    money.some((a) =>
      money.some(
        (b) =>
          a.at < b.at && a !== total && b !== total && agree(total, (row) => a.values[row]! + b.values[row]!),
      ),
    ),
  );
};

/**
 * The same where no heading says anything: which column is the product of others, and which others may be the amount as
 * well. What the firm asks is more than what it pays, so the largest is the likeliest.
 */
export function findProduct(columns: readonly Column[]): { product?: Product; rivals: readonly Column[] } {
  const figures = columns.filter(hasFigures).slice(0, 12);
  const find = (isFar: boolean) => {
    const found = figures.filter(isMoney).flatMap((amount) =>
      figures
        .filter((price) => price.at < amount.at)
        .flatMap((price) => productAs(price, amount, figures, isFar))
        .sort((a, b) => b.score - a.score)
        .slice(0, 1),
    );
    const isFactor = (column: Column) =>
      found.some((other) => [...other.counts, other.price].includes(column));
    return found.filter(({ amount }) => !isFactor(amount)).sort((a, b) => sumIn(b.amount) - sumIn(a.amount));
  };
  const largerThan = (product?: Product) =>
    figures.filter(
      (column) =>
        isMoney(column) &&
        !(product && (sumIn(column) <= sumIn(product.amount) || isGrossOf(column, product.amount, []))),
    );
  const near = find(false);
  const all = largerThan(near[0]).length ? [...find(true), ...near] : near;
  const [product, ...others] = all.sort((a, b) => sumIn(b.amount) - sumIn(a.amount));
  if (!product) return { rivals: [] };
  const rivals = [...others.map(({ amount }) => amount), ...largerThan(product)];
  return { product, rivals: rivals.filter((column) => !isSame(column, product.amount)) };
}
