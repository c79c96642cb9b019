/** "간판 100만원 할인 5만": what remains is what will be billed, once the user says so. */
import { formatWon } from '../../core/values/money';
import { findAmounts } from '../../korean/amounts';
import { collapseSpaces } from '../../korean/text';

const WORDS = /^\s*(?:할인|네고|에누리|DC|빼|깎)[가-힣]*(?:\s?(?:함|[주줌]|드림|했[음어]))?/i;
const EMPTY_BRACKETS = /[([]\s*[)\]]/g;

/** The title with its one price less its one discount. */
export function withDiscount(title: string): { value: number; title: string } | undefined {
  const [price, discount, more] = findAmounts(title);
  if (price?.role || !price || price.per || price.isBare || more) return undefined;
  if (discount?.role !== 'discount' || discount.value >= price.value) return undefined;
  const value = price.value - discount.value;
  const between = title.slice(price.end, discount.start);
  const after = title.slice(discount.end).replace(WORDS, '');
  const text = `${title.slice(0, price.start)}${formatWon(value)}${between}${after}`;
  return { value, title: collapseSpaces(text.replace(EMPTY_BRACKETS, ' ')) };
}
