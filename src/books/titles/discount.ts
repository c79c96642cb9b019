/** "간판 100만원 할인 5만": what remains is what will be billed, once the user says so. */
import { formatWon } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { collapseSpaces } from '../../korean/text';
import { wordsFor } from '../../korean/vocabulary';

const WORDS = new RegExp(
  String.raw`^\s*(?:${wordsFor('discount')}|빼|깎)[가-힣]*(?:\s?(?:함|[주줌]|드림|했[음어]))?`,
  'i',
);
const EMPTY_BRACKETS = /[([]\s*[)\]]/g;

/** "25만원 할인해서 22만원", "12만원에서 10만원으로 해드림", "12만원 → 10만원" */
const LOWERED_TO = new RegExp(
  String.raw`^\s*(?:에서|인데|짜리|[→⇒]|[-=]+>)?\s*(?:(?:${wordsFor('discount')}|할인가|빼|깎)[가-힣]*\s*)?$`,
  'i',
);
const SUM = /^[\d,.만천백십원]+/;
const AS_AGREED = /^(?:으?로|에)?\s*(?:(?:맞춰|해|합의|결정|조정|할인)\s?[가-힣]*)?(?=\s|$|[,()])/;

/** What is left of a price. */
interface Discounted {
  /** The price as it was. */
  before: number;
  value: number;
  title: string;
}

/** The title with its one price less its one discount, or with the lower of its two prices. */
export function withDiscount(title: string): Discounted | undefined {
  const [price, discount, more] = findAmounts(title);
  if (!price || !discount || price.per || price.isBare || more) return undefined;
  // "총 50만원인데 45만원": the label stays.
  const start = price.start + Math.max(0, title.slice(price.start, price.end).search(/\d/));
  const said = title.slice(start, discount.start).replace(SUM, '');
  // "120만 네고 110만": nobody takes off that much.
  const isNewPrice =
    discount.role === 'discount'
      ? discount.value > price.value / 2
      : said.trim() !== '' && LOWERED_TO.test(said);
  if (isNewPrice && discount.value < price.value) {
    const after = title.slice(discount.end).replace(AS_AGREED, '');
    const text = `${title.slice(0, start)}${formatWon(discount.value)}${after}`;
    return { before: price.value, value: discount.value, title: collapseSpaces(text) };
  }
  if (price.role) return undefined;
  if (discount.role !== 'discount' || discount.value >= price.value) return undefined;
  const value = price.value - discount.value;
  const between = title.slice(price.end, discount.start);
  const after = title.slice(discount.end).replace(WORDS, '');
  const text = `${title.slice(0, price.start)}${formatWon(value)}${between}${after}`;
  return { before: price.value, value, title: collapseSpaces(text.replace(EMPTY_BRACKETS, ' ')) };
}
