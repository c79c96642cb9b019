/** Silence is earned: which figures of a table no part of its reading accounts for, whatever their headings are. */
import { sumOf } from '../rules/amounts';
import {
  agree,
  type Column,
  hasFigures,
  isGrossOf,
  isMoney,
  isOf,
  isSummed,
  isTotalled,
  productOf,
  type Solved,
  sumIn,
  withoutParts,
} from './arithmetic';
import { NOW_RANK, PLAIN_RANK, PRICE_ROLES } from './headings';

/** What a price may still have to be multiplied with. */
const isFactor = isOf('count', 'size', 'measure', 'rate', 'discount');
const isUnknown = ({ role, rank }: Column) => role === 'unknown' && rank >= PLAIN_RANK;

/** What follows from the amount: with its VAT or a charge, as the rows above add up, or how many there are. */
function followsFrom(
  { reading: { amount, price }, charge }: Solved,
  column: Column,
  given: readonly Column[],
) {
  const { values } = amount!;
  const ways = [
    (row: number) => values[row]! + (charge?.values[row] || 0),
    (row: number) => sumOf(values.slice(0, row + 1), (value) => value || 0),
    (row: number) => values[row]! / (price?.values[row] || Number.NaN),
  ];
  return isGrossOf(column, amount!, given) || ways.some((valueIn) => agree(column, valueIn));
}

/**
 * Figures that may be asked for as well. Where a quantity and the price give the amount, only what is more than that;
 * where its heading alone tells it, any other sum that is no part of it; and where none is printed, whatever may multiply.
 */
export function unexplainedBy(solved: Solved, given: readonly Column[]): Column[] {
  const { price, amount, counts, sizes, less, fits, rivals, extras = [] } = solved.reading;
  if (rivals.length) return [];
  const used = new Set([price, amount, less, solved.charge, ...counts, ...sizes].map((column) => column?.at));
  const others = given.filter((column) => hasFigures(column) && !used.has(column.at));
  const chosen = amount ?? price;
  const unnamed = given.filter((column) => column.at === chosen?.at && isUnknown(column));
  const rank = Math.max(PLAIN_RANK, chosen?.rank ?? 0);
  const isAsked = (column: Column) =>
    (isUnknown(column) && rank < NOW_RANK) ||
    (isOf(...PRICE_ROLES, 'unknown')(column) && column.rank >= rank);
  if (!amount) {
    if (price && isTotalled(price, counts, given)) return [];
    return [...unnamed, ...others.filter((column) => isAsked(column) || isFactor(column))];
  }
  const isTold = fits.some((fit, row) => fit && productOf([...counts, ...sizes], row) !== 1);
  const whole = withoutParts([amount, ...(price ? [price] : []), ...others], given);
  if (!isTold && unnamed.length) {
    const open = others.filter((column) => isUnknown(column) && whole.includes(column));
    const isSum = whole.includes(amount) && others.some((column) => !whole.includes(column));
    return isSum && !open.length ? [] : [...unnamed, ...open];
  }
  const left = others.filter(
    (column) =>
      isAsked(column) && !extras.some(({ at }) => at === column.at) && !followsFrom(solved, column, given),
  );
  const isMore = (column: Column) => sumIn(column) > sumIn(amount);
  const isClaim = (column: Column) => column.rank === NOW_RANK && amount.rank < NOW_RANK;
  if (isTold) return left.filter((column) => isMore(column) || isClaim(column));
  // "견적가" may be shared by several who pay, "합계" is what its parts come to.
  const isSum = /[계총합]|total|sum/i.test(amount.text) || others.some(isOf('fee'));
  const isOther = (column: Column) =>
    isOf('amount', 'money', 'unknown')(column) &&
    !(isSum && !whole.includes(column)) &&
    (isSummed(column) || (!isSummed(amount) && isMoney(column)));
  const otherCounts = counts.length ? others.filter(isOf('count')) : [];
  return [...left.filter((column) => isMore(column) || isOther(column)), ...otherCounts];
}
