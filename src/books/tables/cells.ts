/** What single cells of a table say. */
import { isSumLabel } from '../../korean/money/amounts';
import { PRICE_PART } from '../../korean/money/breakdowns';
import { readText } from '../../korean/read';
import { wordsLeft } from '../../korean/text';
import { isProductOrSpecWord, isSupply, isWorkWord } from '../../korean/trade-words';
import { COUNTER } from '../../korean/units';
import { isDiscount } from '../documents/totals';

/** In a list of deliveries the day stands in front of the goods. */
const DATE = /^(?:20)?\d{2}[-./년]\s?(?:0?\d|1[0-2])[-./월]\s?\d{1,2}일?\.?(?:\s+\d{1,2}:\d{2}(?::\d{2})?)?$/;
/** "3/5" is a day only there: behind the name it may be a size. */
const DAY_OF_YEAR = /^\d{1,2}[-./월]\s?\d{1,2}일?$/;
export const isDay = (text: string, at: number) => DATE.test(text) || (at === 0 && DAY_OF_YEAR.test(text));

export const IS_UNIT = new RegExp(`^${COUNTER}$`, 'i');

export interface ReadCell {
  text?: string;
  number?: number;
  /** Marked as money, so it is no quantity. */
  isMoney?: boolean;
  /** "2EA × 850,000", "개당 3만원" */
  isOfEach?: boolean;
  /** "3장" and the 2 of "2EA × 850,000" */
  pieces?: number;
  unit?: string;
}

export function readCell(cell: string): ReadCell {
  // So does a spreadsheet write what is less than 0.
  const [, negative] = /^\(([₩\s]*\d{1,3}(?:,\d{3})+)\)$/.exec(cell) ?? [];
  if (negative) return { number: -Number(negative.replace(/\D/g, '')), isMoney: true };
  const digits = cell.replace(/[,\s]/g, '');
  if (/^-?\d+(\.\d+)?$/.test(digits)) return { number: Number(digits) };
  if (IS_UNIT.test(cell)) return { text: cell };
  const spans = readText(cell);
  const counted = spans.flatMap((span) => (span.kind === 'quantity' && span.measure === '개' ? [span] : []));
  const sums = spans.flatMap((span) => (span.kind === 'amount' ? [span] : []));
  const price = sums.find(({ per }) => per) ?? sums[0];
  const isOther = /[\p{L}\d]/u.test(wordsLeft(cell, spans)) || spans.length > counted.length + sums.length;
  if (isOther || counted.length > 1 || (sums.length > 1 && !price?.per)) return { text: cell };
  const pieces = counted[0];
  return {
    ...{ number: price?.value, isMoney: !!price, isOfEach: !!price?.per },
    ...(pieces && { pieces: pieces.value, unit: pieces.unit }),
  };
}

/** Each part of a sum may have been rounded. */
export const isClose = (a: number, b: number) => Math.abs(a - b) <= 3;

/** Less than that isn't money by its size alone. */
export const LEAST_PRICE = 100;

/** Where the last three numbers begin of which two give the third. A size may stand before them. */
export const productAt = (
  numbers: readonly number[],
  isProduct = (a: number, b: number, amount: number) => amount >= LEAST_PRICE && isClose(a * b, amount),
) =>
  numbers.findLastIndex(
    (first, at) => at + 2 < numbers.length && isProduct(first, numbers[at + 1]!, numbers[at + 2]!),
  );

/** "12m" of film and "3명" may be quantities, but "20mm" is how thick it is. */
export function countIn(cell: string): { qty: number; measure: string } {
  const [, digits = '', measure = ''] =
    /^([\d,.]+)\s*((?!원|[mc]m$|[TtΦφ]$)(?:[^\d\s]*|m[23]))$/.exec(cell) ?? [];
  return { qty: Number(digits.replaceAll(',', '')), measure };
}

/** "견적금액(VAT 별도)" */
export const withoutNote = (name: string) => name.replace(/(?<=\S)\s*[([].*/, '');
/** "최종 견적가", but not "현수막 할인가" */
const PRICE_LABEL =
  /^(?:(?:총|특별|최종|확정|결정|합의|조정|계약|제안|네고|할인|절[사삭]|견적|공사)\s?)+(?:가격?|후)$|^최종(?:\s?견적)?$/;
export const isTotal = (name: string) =>
  isSumLabel(name) ||
  isSumLabel(withoutNote(name)) ||
  PRICE_LABEL.test(withoutNote(name)) ||
  /^\P{L}*(?:총합?|합)$/u.test(name);

/** 1, 1-2, 3번, ①, 가, A. */
const COUNTS_ROWS = /^\P{L}*(?:\d\s?번|\p{L})?\P{L}*$/u;
export const isRowNumber = (cell: string) => COUNTS_ROWS.test(cell);

/** How the price is to be paid, below the goods: "계약금(30%)". */
const INSTALMENT = new RegExp(`^${PRICE_PART}(?![가-힣])`);
export const isInstalment = (name: string) => INSTALMENT.test(name);

/** "- 제작" stands below what it is a part of. */
const DASH = /^[-–·•ㄴ└∟]\s*(?=\p{L})/u;
export const isPart = (name: string) => DASH.test(name);
export const withoutDash = (name: string) => name.replace(DASH, '');

export const isGoods = (text: string) =>
  text
    .split(/[\s()/]+/)
    .some(
      (word) => /[가-힣]/.test(word) && [isProductOrSpecWord, isWorkWord, isSupply].some((is) => is(word)),
    );

/** "직접공사비" stands above the overheads that are reckoned from it, and "도합" says the sum of a list. */
export const isSumSoFar = (name: string, amount: number, sum: number, rows: number) =>
  sum > 0 &&
  isClose(amount, sum) &&
  (/(?:직접|순)\s?공사(?:비|원가)|직접비/.test(name) || (rows > 1 && !isGoods(name) && !/\s/.test(name)));

const BALANCE =
  /^[월일]계$|^(?:[전현금당총]?[일월회기]?|거래후|최종|전체)(?:잔[액고금]|잔|미수(?:금|액)?|미지급|이월|입금|수금|출금|결제|누[계적])(?:금|금?액|잔액|합계)?$/;
const BALANCE_IN_ENGLISH = /^(?:less\s+)?(?:deposit|balance|paid|payments?|amount due|previous)(?![-\w])/i;
/** What is below the goods and none: their sum, or what is owed besides. */
export const isSumRow = (name: string) =>
  (isTotal(name) && !isDiscount(name)) ||
  BALANCE_IN_ENGLISH.test(name) ||
  BALANCE.test(name.replace(/\s+|[([].*/g, ''));
