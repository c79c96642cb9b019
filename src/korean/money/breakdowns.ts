/** A price that is followed by what it is made of, or by the parts in which it will be paid. */

import { wordsFor } from '../vocabulary';
import { type Amount, findAmounts } from './amounts';

/** What a part of a contract's price is called: 선급금, 2차 기성. */
export const PRICE_PART = String.raw`(?:\d\s?[차회]\s?)?${wordsFor('deposit', 'interim', 'stage', 'rest')}`;
const STAGE = new RegExp(`${PRICE_PART}(?![가-힣])`);

/** Whether these sums are all of the price, as the first of "간판 500만원 채널 300만원 돌출 200만원" seems to be. */
export const addUpTo = (price: Amount, parts: readonly Amount[]) =>
  parts.length > 1 &&
  !price.per &&
  parts.every(({ per }) => !per) &&
  parts.reduce((sum, { value }) => sum + value, 0) === price.value;

/** (채널 300만원, 돌출 200만원) */
function inBrackets(text: string, amounts: readonly Amount[]) {
  for (const { index: start, 0: said } of text.matchAll(/\([^()]*\)/g)) {
    const end = start + said.length;
    const price = amounts.findLast((amount) => amount.end <= start);
    const parts = amounts.filter((amount) => amount.start > start && amount.end < end);
    if (price && parts.every(({ role }) => !role) && addUpTo(price, parts)) return { start, end };
  }
  return undefined;
}

/** 1차 기성 1500만원 2차 기성 1500만원 준공금 1000만원 */
function inStages(text: string, [price, ...parts]: readonly Amount[]) {
  // 계약금 1000만원 받음 잔금 2000만원: what is said of payments is read with them.
  if (!price || !addUpTo(price, parts) || parts.every(({ role }) => role)) return undefined;
  const labels = parts.map((part, at) => {
    const from = (parts[at - 1] ?? price).end;
    const label = STAGE.exec(text.slice(from, part.start));
    return label && from + label.index;
  });
  const [start] = labels;
  return typeof start === 'number' && !labels.includes(null) ? { start, end: parts.at(-1)!.end } : undefined;
}

/** "방수 4000만원 1차 기성 1500만원 2차 기성 2500만원" and "간판 500만원 (채널 300만원, 돌출 200만원)" without the parts. */
export function withoutBreakdown(text: string): string {
  const amounts = findAmounts(text);
  const parts = inBrackets(text, amounts) ?? inStages(text, amounts);
  return parts ? `${text.slice(0, parts.start)} ${text.slice(parts.end)}` : text;
}
