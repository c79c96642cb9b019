import { parseKoreanMoneyValue } from '../../korean/money';
import { QUANTITY_UNIT } from '../../korean/trade-words';
import { collapseBlanks, type SegmentPrice, withoutMatch } from './segment-price';
export interface SmartTitleItem {
  name: string;
  spec: string;
  qty: number;
  unitPrice: number;
  /** The line's amount as typed, before any VAT mode is applied. */
  lineSupply: number;
  note: string;
}

const OUTER_SEPARATORS = /^[\s·:_/|+-]+|[\s·:_/|+-]+$/g;
const SIZE = /\d{2,5}\s*[*xX×]\s*\d{2,5}(?:\s*[*xX×]\s*\d{1,5})?(?:\s*(?:mm|cm|m))?/g;
const THICKNESS = /(?<=^|\s)\d+(?:\.\d+)?t(?=\s|$)/i;
const QUANTITY = new RegExp(String.raw`(?<=^|\s)(\d{1,4}|\d,\d{3})\s*(${QUANTITY_UNIT})(?=[\s),.]|$)`, 'g');
/** A unit price is wrong without its quantity, so that is found in "현수막2개", "(2개)" and "4천장" too. */
const QUANTITY_OF_PIECES = new RegExp(
  String.raw`(?:\(|(?<=^|[\s가-힣]))(\d[\d,]*(?:만(?:\d천)?|천)?)\s*(${QUANTITY_UNIT})(?:\)|(?=[\s,.]|$))`,
  'g',
);
const BARE_QUANTITY = /(?<![*xX×-])\s(\d{1,3})$/;
const MAX_BARE_QUANTITY = 500;

const measured = (measure: string) =>
  new RegExp(String.raw`(?<=^|[\s(])([1-9]\d*(?:\.\d+)?)\s*(${measure})(?=[\s),.]|$)`);

/**
 * Cuts "3장", else a small number at the very end, out of a phrase. Without a `unit` none was named. The
 * quantity of "평당 3만원" is the area.
 */
export function takeQuantity(
  phrase: string,
  price: SegmentPrice,
): { qty: number; unit?: string; rest: string } {
  if (price.measure) {
    const amount = measured(price.measure).exec(phrase);
    if (!amount) return { qty: 1, rest: phrase };
    return { qty: Number(amount[1]), unit: amount[2]!, rest: withoutMatch(phrase, amount) };
  }

  const counted = [...phrase.matchAll(price.isUnitPrice ? QUANTITY_OF_PIECES : QUANTITY)].at(-1);
  const count = parseKoreanMoneyValue(counted?.[1]);
  if (counted && count >= 1) return { qty: count, unit: counted[2], rest: withoutMatch(phrase, counted) };

  const bare = BARE_QUANTITY.exec(phrase);
  const qty = Number(bare?.[1]);
  if (bare && qty >= 1 && qty <= MAX_BARE_QUANTITY)
    return { qty, unit: '개', rest: withoutMatch(phrase, bare) };
  return { qty: 1, rest: phrase };
}

export const withoutSizes = (phrase: string) => collapseBlanks(phrase.replace(SIZE, ' '));

/** One quote line from a phrase such as "현수막 600x900 2개" and its price. */
export function parseItemSpecAndQty(typed: string, price: SegmentPrice): SmartTitleItem {
  const { amount, isUnitPrice } = price;
  const phrase = typed.replace(OUTER_SEPARATORS, '');
  const sizes = (phrase.match(SIZE) ?? []).map((size) => size.replace(/\s/g, ''));
  const { qty, unit = '식', rest } = takeQuantity(withoutSizes(phrase), price);
  const thickness = THICKNESS.exec(rest)?.[0].toUpperCase();
  const specs = sizes.length === 0 && thickness ? [thickness] : sizes;

  const spec = specs.join(' · ');
  const line = { name: rest || specs.join(' ') || '매출 내역', note: '' };
  if (isUnitPrice || qty === 1) {
    return {
      ...line,
      spec: spec || `1${unit}`,
      qty,
      unitPrice: amount,
      lineSupply: Math.round(amount * qty),
    };
  }
  if (amount % qty === 0) {
    return { ...line, spec: spec || unit, qty, unitPrice: amount / qty, lineSupply: amount };
  }
  // A rounded unit price would change the total, so the lot becomes one line.
  const lot = [...specs, `${qty}${unit}`].join(' · ');
  return { ...line, spec: lot, qty: 1, unitPrice: amount, lineSupply: amount };
}
