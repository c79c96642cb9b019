/** What a text seems to tell of as spent by the firm, and where. */

import type { CalendarEvent } from '../../core/types';
import type { Amount } from '../../korean/money/amounts';
import { findAmounts } from '../../korean/money/amounts';
import { residentOf } from '../../korean/names/residents';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import {
  HIRED_PERSON,
  isMaterial,
  isProductOrSpecWord,
  isRetailer,
  isStock,
  isSupply,
  isSupplyShop,
  isWorkWord,
  mayNameMaker,
} from '../../korean/trade-words';
import { findVerbs } from '../../korean/verbs';
import { isWages } from '../documents/carry-over';
import { isSupplier } from '../party/directory';
import { toWon } from '../rules/amounts';
import { isShop, soundsLikeCustomer } from './new-client';
import { isBoughtAt, isCost, isSold, mayHaveSold, mayNameShop } from './own-spending';
import { saysOwedByUs } from './paid-by-us';
import { isBill, isMeal, PRESENT } from './priced-parts';
import { clientOfTitle, clientsIn, withoutNames } from './title-client';

/** What the firm spends for a customer is a cost of his job, and no purchase from him. */
export const isCostOfJob = ({ client }: { client: string }) => client !== '' && !isSupplier(client);

/**
 * "전기공사 하청 250만원", "인부 2명 일당 18만원 3일": the title says for what the cost was paid. With a price, the cost is all
 * that the job took.
 */
export function namesItsCost({ title, amount, expense_amount }: CalendarEvent): boolean {
  const cost = toWon(expense_amount);
  if (!cost || toWon(amount)) return false;
  return isWages(title) || findAmounts(title).some(({ value }) => value === cost);
}

/**
 * "바다횟집 사다리차 12만 지출" only notes what was paid for a customer. With a price, or with work that may still be done, it is a
 * job that has costs.
 */
export const isCostNote = (event: CalendarEvent): boolean =>
  namesItsCost(event) && (isWages(event.title) || !withoutNames(event.title).split(' ').some(isWorkWord));

const BY_DAY = /(?<![가-힣])일당/;
/** "박씨 일당 15만원" is one day's work, unless the title counts days or people. */
export const isOneDay = (title: string, sum: Amount) =>
  BY_DAY.test(title) && !/\d|[두세네]\s?(?:명|분|사람)|이틀|사흘|나흘/.test(wordsLeft(title, [sum]));

const SAYS_SPENT = /지출/;

/** Whether the firm seems to have spent it: then that is offered first. */
export function seemsSpent(text: string, client: string): boolean {
  const hasBought = findVerbs(text).some(
    ({ verb, mood, isNegated }) => verb === 'buy' && mood !== 'coming' && !isNegated,
  );
  // "철거 인부 3명 일당 17만원씩": whoever was paid by the day, worked for the firm.
  const isSpent = hasBought || SAYS_SPENT.test(text) || BY_DAY.test(text);
  if (isSpent || isBill(text) || isSupplier(client)) return true;
  const words = withoutNames(wordsLeft(text, findAmounts(text)))
    .split(/\s+/)
    .filter(Boolean);
  // "아크릴 5장 9만원": only the client tells whether it is bought or sold.
  const isBought = (word: string) =>
    HIRED_PERSON.test(word) ||
    isMaterial(word) ||
    (isCost(word) && !(client && isStock(word))) ||
    (isSupplyShop(word) && (!client || saysOwedByUs(text)));
  const [first = '', ...goods] = words;
  // "대성건재 페인트 10만원 외상 안양교회 현장": the church is where it went.
  const isBoughtThere = isBoughtAt(first, goods.join(' ')) || mayHaveSold(first, goods.join(' '));
  if (!client && isBoughtThere) return true;
  if (!client && words.some((word) => soundsLikeCustomer(word) && !isBought(word))) return false;
  return !words.some(isSold) && words.some(isBought);
}

/** "래미안 1203호 폐기물 처리비 45만원" says where the work is: who lives behind a door is a customer, and sells nothing. */
const isHome = (name: string) => /\d(?:동|호)실?$/.test(name) || residentOf(name) !== undefined;

/** "미소치과 접대비 15만원", "하늘카페 개업 화환 10만원": whoever is named gets it, and sells nothing. */
const IS_GIVEN = new RegExp(`(?<![가-힣])(?:접대|대접|화환|축의금|부조금|조의금)|${PRESENT}`);

/**
 * Who is paid for what a title names: the tiler of "성우타일 김민정님 타일 96만원", and not the customer whose tiles they are. Of "점심
 * 24000 카드" that isn't known.
 */
export function payeeIn(title: string): string {
  if (IS_GIVEN.test(title)) return '';
  const parties = clientsIn(title);
  const supplier = parties.find(({ name }) => isSupplier(name));
  if (supplier) return supplier.name;
  const rest = collapseSpaces(wordsLeft(title, parties));
  const worker = rest.split(' ').find((word) => HIRED_PERSON.test(word) || isSupplyShop(word));
  if (worker) return worker.replace(/님$/, '');
  // "대한아크릴 27만원 외상": what is owed or sent is somebody's, so the word names the shop, and no goods.
  const [first = ''] = rest.split(' ');
  if (/외상|송금|이체/.test(title) && (mayNameShop(first) || mayNameMaker(first))) return first;
  const { name } = clientOfTitle(rest, '');
  const [, particle, goods = ''] = /^(에서)?\s*(\S*)/.exec(rest.slice(name.length))!;
  // "점심 김밥 12000" names what was bought, and "대성 12만" who sold it.
  const namesGoods = goods ? isProductOrSpecWord(goods) || isSupply(goods) : !name.includes(' ');
  const isSeller = particle !== undefined || isShop(name) || namesGoods;
  return isSeller && !isHome(name) ? name : '';
}

/** "박씨 일당 15만원", "대성식당 점심 2만원", "편의점 생수 3천원" */
const isPaidOnTheDay = (text: string, payee: string) =>
  isWages(text) || HIRED_PERSON.test(payee) || isMeal(text) || isRetailer(payee);

/** Who was paid for what the firm has spent, or is owed for it. */
export function paidFor(text: string, client: string): string {
  // "대박페인트 페인트 27만원 외상 하늘카페 현장": somebody is owed it, whomever it was bought for.
  const seller = saysOwedByUs(text) ? payeeIn(text) : '';
  if (seller) return seller;
  const payee = client || payeeIn(text);
  const isPaidAtOnce = isPaidOnTheDay(text, payee) && !saysOwedByUs(text);
  return client || (isPaidAtOnce ? '' : payee);
}
