/** What a text seems to tell of as spent by the firm, and where. */

import type { Amount } from '../../korean/amounts';
import { findAmounts } from '../../korean/amounts';
import { withoutSums } from '../../korean/hidden-sums';
import { findQuantities } from '../../korean/quantities';
import { residentOf } from '../../korean/residents';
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
import { findVat } from '../../korean/vat';
import type { VerbSpan } from '../../korean/verbs';
import { findVerbs } from '../../korean/verbs';
import { isWordFor } from '../../korean/vocabulary';
import { areCarriedOver, isWages } from '../documents/carry-over';
import { getQuoteVatBreakdown } from '../documents/totals';
import { isOnlySupplier, isSupplier } from '../party/directory';
import { namesStage } from '../rules/stages';
import { isShop } from './new-client';
import { isHired, mayNameShop } from './own-spending';
import { saysOwedByUs, saysPaidByUs } from './paid-by-us';
import { saysCardSlip } from './payment-method';
import { isBill, isOfLastYear, namesGoods, PRESENT } from './priced-parts';
import { debtTo, INVOICE_CAME, isBilled, tellsOfDebt } from './settled-debt';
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

/** The one sum of "한국유통 포맥스 12만원 매입" or "점심 24000 카드", which the firm seems to have spent. */
function spentIn(title: string, client: string): number | undefined {
  const [sum, ...more] = findAmounts(title);
  const tells = (told: VerbSpan['verb']) =>
    findVerbs(title).some(
      ({ verb, mood, isNegated }) => verb === told && (mood === 'done' || mood === 'noun') && !isNegated,
    );
  const isAccount = /외상/.test(title);
  // What was bought on account is in the books since then, or should be.
  const isAccountPaid = /외상(?:값|대금)/.test(title) || (isAccount && tells('pay'));
  if (isAccountPaid || tellsOfDebt(title, client)) return undefined;
  const debt = debtTo(client);
  // The invoice for a purchase that is in the books
  if (debt && sum && INVOICE_CAME.test(title) && isBilled(debt, sum.value)) return undefined;
  // "대한아크릴 반품 5만원 환불받음" is money that comes back.
  if (findVerbs(title).some(({ verb }) => verb === 'refund')) return undefined;
  // "동화자재 석고보드 32만원 외상": a shop that the books don't know yet.
  const isFromShop = isSupplier(client) || (!client && sellerIn(title) !== '');
  const isOnAccount = isFromShop && /외상(?![값대금])/.test(title);
  // "한국유통 포맥스 12만원": whoever only sells to the firm is paid for goods.
  const hasGoods = namesGoods(wordsLeft(title, sum ? [sum] : []));
  const isGoods = isOnlySupplier(client) && hasGoods;
  const isBought = /매입/.test(title) || tells('buy') || isOnAccount || isGoods;
  // What is sent to somebody who is owed money needn't be for anything new.
  const isPaidByUs = saysCardSlip(title) || (!client && hasGoods && saysPaidByUs(title));
  const isPaid = (tells('pay') || isPaidByUs) && !namesStage(title) && !debt?.total;
  const isSpent =
    (!client && costsFirm(title)) || isBill(title) || (!isCostOfJob({ client }) && (isBought || isPaid));
  // Of "목수 2명 일당 25만원씩" the sum is what one man gets for a day.
  const isOfEach =
    (sum?.per && !isOneDay(title, sum)) || (isWages(title) && findQuantities(title).length > 0);
  if (!isSpent || more.length || isOfEach || !sum) return undefined;
  // "LED모듈 15만원 부가세 별도 매입" costs 16만5천원. 별도 alone may be said of the delivery.
  const isNet = findVat(title).some(
    ({ mode, start, end }) => mode === 'exclusive' && title.slice(start, end) !== '별도',
  );
  return getQuoteVatBreakdown(sum.value, isNet ? 'exclusive' : 'inclusive').grandTotal;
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

/** What the firm seems to have spent, and where. */
export interface Spending {
  sum: number;
  seller: string;
}

export function spendingIn(title: string, client: string): Spending | undefined {
  // "대성자재 작년 외상값 45만원" is no purchase of this year.
  const sum = isEarlierDebt(title, client) ? undefined : spentIn(title, client);
  // "박씨 일당 15만원" is paid on the day.
  const seller = client || (!isWages(title) ? sellerIn(title) : saysOwedByUs(title) ? payeeIn(title) : '');
  return sum ? { sum, seller } : undefined;
}
