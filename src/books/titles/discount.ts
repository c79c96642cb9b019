/** "간판 100만원 할인 5만": what remains is what will be billed, once the user says so. */
import { formatWon } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { wordsFor } from '../../korean/vocabulary';
import { tidy } from './title-items';

const DISCOUNT = `(?:${wordsFor('discount')}|할인가|빼|깎)`;
/** "25만원 할인해서 22만원", "12만원에서 10만원으로 해드림", "12만원 → 10만원" */
const LOWERED_TO = new RegExp(
  String.raw`[원만천\d](?:에서|인데|짜리|\s*(?:[→⇒]|[-=]+>)|\s+${DISCOUNT}[가-힣]*)\s*(?:${DISCOUNT}[가-힣]*\s*)?$`,
  'i',
);
/** What was agreed on so: 할인해 줌, 으로 합의 */
const AS_AGREED = new RegExp(
  String.raw`^(?:으?로|에)?\s*(?:(?:${DISCOUNT}|맞춰|해|합의|결정|조정)[가-힣]*(?:\s?(?:함|[주줌]|드림|했[음어]))?)?(?=\s|$|[,()])`,
  'i',
);

/** The title with its one price less its one discount, or with the lower of its two prices. */
export function withDiscount(title: string) {
  const [price, lower, more] = findAmounts(title);
  if (!price || !lower || price.per || price.isBare || more || lower.value >= price.value) return undefined;
  const isDiscount = lower.role === 'discount';
  if (!isDiscount && !LOWERED_TO.test(title.slice(0, lower.start))) return undefined;
  // "120만 네고 110만": nobody takes off that much.
  const isOff = isDiscount && lower.value <= price.value / 2;
  // "총 100만원 할인 5만": the total may be what is left already.
  if (isOff && price.role) return undefined;
  const value = isOff ? price.value - lower.value : lower.value;
  // "총 50만원인데 45만원": the label stays.
  const start = price.start + Math.max(0, title.slice(price.start, price.end).search(/\d/));
  const between = isOff ? title.slice(price.end, lower.start) : '';
  const after = title.slice(lower.end).replace(AS_AGREED, '');
  const text = `${title.slice(0, start)}${formatWon(value)}${between}${after}`;
  return { before: price.value, value, title: tidy(text) };
}
