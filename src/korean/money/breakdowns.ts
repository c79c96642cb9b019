/** What a price is made of, and what the parts of a contract's price are called. */

import { wordsFor } from '../vocabulary';
import { type Amount, findAmounts } from './amounts';

/** What a part of a contract's price is called: 선급금, 2차 기성. */
export const PRICE_PART = String.raw`(?:\d\s?[차회]\s?)?${wordsFor('deposit', 'stage', 'rest')}`;

const NAMES_PART = new RegExp(`(?!잔액)${PRICE_PART}`);
/** What a paper calls the payment that a text tells of: 계약금, 2차 기성. Empty where no part of a price is named. */
export const partNamedIn = (text: string): string => NAMES_PART.exec(text)?.[0] ?? '';

/** Whether these sums are all of the price, as the first of "간판 500만원 채널 300만원 돌출 200만원" seems to be. */
export const addUpTo = (price: Amount, parts: readonly Amount[]) =>
  parts.length > 1 &&
  !price.per &&
  parts.every(({ per }) => !per) &&
  parts.reduce((sum, { value }) => sum + value, 0) === price.value;

/** "간판 500만원 (채널 300만원, 돌출 200만원)", "잔금 80만원 (130만 중 50만 받음)": from what the price follows says nothing new. */
export function withoutBreakdown(text: string): string {
  const amounts = findAmounts(text);
  return text.replace(/\([^()]*\)/g, (said, start: number) => {
    const price = amounts.findLast(({ end }) => end <= start);
    const parts = amounts.filter((amount) => amount.start > start && amount.end < start + said.length);
    const [whole, part, more] = parts;
    const isLeft = whole && part && !more && whole.value - part.value === price?.value;
    return price && parts.every(({ role }) => !role) && (isLeft || addUpTo(price, parts)) ? ' ' : said;
  });
}
