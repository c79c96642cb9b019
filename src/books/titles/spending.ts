/** What a text seems to tell of as spent by the firm, and where. */

import type { Amount } from '../../korean/money/amounts';
import { findAmounts } from '../../korean/money/amounts';
import { withoutSums } from '../../korean/money/hidden-sums';
import { residentOf } from '../../korean/names/residents';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import {
  HIRED_PERSON,
  isBoughtAt,
  isProductOrSpecWord,
  isSupply,
  isSupplyShop,
  isTradesmanAlone,
  mayNameMaker,
} from '../../korean/trade-words';
import { findVerbs } from '../../korean/verbs';
import { isWordFor } from '../../korean/vocabulary';
import { areCarriedOver, isWages } from '../documents/carry-over';
import { isSupplier } from '../party/directory';
import { isShop } from './new-client';
import { isHired, mayNameShop } from './own-spending';
import { saysOwedByUs } from './paid-by-us';
import { isBill, isOfLastYear, namesGoods, PRESENT } from './priced-parts';
import { mayBePaidByUs } from './settled-debt';
import { clientOfTitle, clientsIn, namesSeveralClients, withoutClient } from './title-client';

/** What the firm spends for a customer is a cost of his job, and no purchase from him. */
export const isCostOfJob = ({ client }: { client: string }) => client !== '' && !isSupplier(client);

/** "박씨 일당 15만원" is one day's work, unless the title counts days or people. */
export const isOneDay = (title: string, sum: Amount) =>
  /(?<![가-힣])일당/.test(title) &&
  !/\d|[두세네]\s?(?:명|분|사람)|이틀|사흘|나흘/.test(wordsLeft(title, [sum]));

const isRent = isWordFor('rent', 'lease');
/** "스카이차 45만원", "지게차 임대 3일 60만원", and "동양철강 각파이프 396만원" from a shop that only sells those. */
function costsFirm(title: string): boolean {
  const sums = findAmounts(title);
  const [first = '', ...goods] = wordsLeft(title, sums).trim().split(/\s+/);
  const isRented = title.split(/\s+/).some(isRent);
  const isWorker = HIRED_PERSON.test(first) || isTradesmanAlone(title.slice(0, sums[0]?.start));
  return isWorker || isRented || isHired(first) || isBoughtAt(first, goods.join(' '));
}

/** Whether the firm seems to have spent it. Only the order in which the kinds are offered depends on this. */
export function seemsSpent(text: string, client: string): boolean {
  const hasBought = findVerbs(text).some(({ verb, isNegated }) => verb === 'buy' && !isNegated);
  const isFromShop = isSupplier(client) || (!client && sellerIn(text) !== '');
  return (
    /매입/.test(text) ||
    hasBought ||
    isBill(text) ||
    mayBePaidByUs(text) ||
    (!client && costsFirm(text)) ||
    (isFromShop && (namesGoods(text) || /외상/.test(text)))
  );
}

/** "래미안 1203호 폐기물 처리비 45만원" says where the work is: who lives behind a door is a customer, and sells nothing. */
const isHome = (name: string) => /\d(?:동|호)실?$/.test(name) || residentOf(name) !== undefined;

/** "미소치과 접대비 15만원", "하늘카페 개업 화환 10만원": whoever is named gets it, and sells nothing. */
const IS_GIVEN = new RegExp(`(?<![가-힣])(?:접대|대접|화환|축의금|부조금|조의금)|${PRESENT}`);

/** "대한아크릴 27만원 외상": what is owed or sent is somebody's, so the word names the shop, and no goods. */
function shopWithAccount(title: string): string {
  const [first = ''] = title.trim().split(' ');
  const mayBeShop = mayNameShop(first) || mayNameMaker(first);
  return /외상|송금|이체/.test(title) && mayBeShop ? first : '';
}

/** Who sold it: "태산스카이 크레인 35만원", "동양아크릴에서 8만원 구입". Of "점심 24000 카드" that isn't known. */
function sellerIn(title: string): string {
  if (IS_GIVEN.test(title)) return '';
  // "보성빌라 방수 하자 우레탄 12만원 외상 한일건재": the client sells nothing.
  if (namesSeveralClients(title)) return clientsIn(title).find(({ name }) => isSupplier(name))?.name ?? '';
  const { name, exists } = clientOfTitle(title, '');
  const [, particle = '', goods = ''] = /^(에서)?\s*(\S*)/.exec(title.split(name)[1] ?? '') ?? [];
  const isSeller =
    exists ||
    particle ||
    isShop(name) ||
    isSupplyShop(name) ||
    isSupply(goods) ||
    isHired(goods) ||
    isProductOrSpecWord(goods);
  if (!name) return shopWithAccount(title);
  return isSeller && !isHome(name) ? name : '';
}

/** Who is paid for what a title names: the tiler of "성우타일 김민정님 타일 96만원", and not the customer whose tiles they are. */
export function payeeIn(title: string): string {
  const parties = clientsIn(title);
  const supplier = parties.find(({ name }) => isSupplier(name));
  if (supplier) return supplier.name;
  const rest = collapseSpaces(wordsLeft(title, parties));
  const worker = rest.split(' ').find((word) => HIRED_PERSON.test(word) || isSupplyShop(word));
  return worker?.replace(/님$/, '') ?? sellerIn(rest);
}

/** "김영수 전기이월 120만원", "대성건설 기존 미수금 440만원": from earlier books, and no work of this day. */
export const isEarlierDebt = (title: string, client: string) =>
  isOfLastYear(title) ||
  areCarriedOver([withoutClient(withoutSums(title), clientOfTitle(title, client).name)]);

/** Who was paid for what the firm has spent, or is owed for it. "박씨 일당 15만원" is paid on the day. */
export const paidFor = (text: string, client: string) =>
  client || (!isWages(text) ? sellerIn(text) : saysOwedByUs(text) ? payeeIn(text) : '');
