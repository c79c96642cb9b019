/** What a customer's message orders, as one would write it in a title. */
import { today } from '../../core/values/dates';
import { orderInMessage } from '../../korean/chat';
import { findAmounts } from '../../korean/money/amounts';
import { withSpacedDoors } from '../../korean/names/residents';
import { findQuantities } from '../../korean/quantities';
import { withoutTakenBack } from '../../korean/said-anew';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { partyNames } from '../party/vendors';
import { withOthersBill } from './others-bill';
import { withoutNetPrice, withoutSetOff, withPriceInUnits } from './told-sums';

const LIST_NUMBER = /(?<!\S)(?:(\d{1,2})[.)]|([①-⑳]))\s*(?=[가-힣A-Za-z])/g;
/** "1. 돌출간판 12만원 2. 배너 7만원": the numbers say nothing of the goods. */
function withoutListNumbers(text: string): string {
  const numbers = Array.from(text.matchAll(LIST_NUMBER), ([, digits, sign]) =>
    sign ? sign.charCodeAt(0) - 0x245f : Number(digits),
  );
  return numbers.length > 1 && numbers.every((number, at) => number === at + 1)
    ? text.replace(LIST_NUMBER, '')
    : text;
}

const JOINS_ORDERS = /(?:이?랑|하고|요[.,!~]?)\s|^\s?\d/;
const nameIn = (phrase: string) =>
  phrase
    .replace(/^[\s,./+]+/, '')
    .trim()
    .replace(/[은는]$/, '');

/** Where the thing that has this price is named first, and where again beside the price. */
function namedTwice(before: string): { first: number; again: number } | undefined {
  for (const { index: again } of before.matchAll(/(?<=\s)[가-힣A-Za-z]/g)) {
    const name = nameIn(before.slice(again));
    const first = before.indexOf(name);
    if (name.length > 1 && first < again && JOINS_ORDERS.test(before.slice(first + name.length, again)))
      return { first, again };
  }
  return undefined;
}

/**
 * "현수막 4장이랑 배너 2개, 현수막 장당 3만원 배너는 개당 8만원" names each thing twice: "현수막 4장 장당 3만원 배너 2개 개당 8만원". Nothing
 * when a price may be for one or for all of them.
 */
function withCountsAtPrices(text: string): string | undefined {
  const prices = findAmounts(text).filter(({ role }) => !role);
  const twice = prices[0] && namedTwice(text.slice(0, prices[0].start));
  if (!twice) return text;
  const order = text.slice(twice.first, twice.again);
  const counts = findQuantities(order).filter(({ measure }) => measure === '개');
  const priced = prices.map(({ start, end }, at) => {
    const phrase = text.slice(prices[at - 1]?.end ?? twice.again, start);
    const own = findQuantities(phrase);
    const name = nameIn(wordsLeft(phrase, own));
    const price = text.slice(start, end);
    return { phrase, name, at: name ? order.indexOf(name) : -1, price, isCounted: own.length > 0 };
  });
  const used = new Set<unknown>();
  let said = text.slice(0, twice.first);
  for (const [index, { phrase, name, at, price, isCounted }] of priced.entries()) {
    const next = Math.min(order.length, ...priced.flatMap((other) => (other.at > at ? other.at : [])));
    const count = at < 0 ? undefined : counts.find(({ start }) => start > at && start < next);
    used.add(count);
    // "메뉴판 10장 5천원씩" has its own count.
    const isSeveral = !isCounted && count !== undefined && count.value > 1;
    if (isSeveral && !prices[index]!.per) return undefined;
    const ordered = isSeveral ? `${name} ${order.slice(count.start, count.end)}` : name;
    said += `${at < 0 || isCounted ? phrase : phrase.replace(/[^\s,./+].*$/, ordered)} ${price}`;
  }
  // "현수막 4장이랑 배너 2개요, 현수막 장당 3만원": and the other?
  if (counts.some((count) => !used.has(count))) return undefined;
  return collapseSpaces(said + text.slice(prices.at(-1)!.end));
}

/** Without greeting, list numbers and what is said twice. `isOpen`: what the prices are for, only the customer knows. */
export function orderOf(title: string): { text: string; isOpen: boolean } {
  const said = withoutTakenBack(withSpacedDoors(orderInMessage(title, partyNames())), today());
  const text = withoutNetPrice(withPriceInUnits(withOthersBill(withoutSetOff(withoutListNumbers(said)))));
  const plain = withCountsAtPrices(text);
  return { text: plain ?? text, isOpen: plain === undefined };
}
