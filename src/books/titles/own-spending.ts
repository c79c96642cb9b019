/** Whether a title's sum may be what the firm itself pays, and no price for a customer. */
import { addDays, today } from '../../core/values/dates';
import { PRICE_PART } from '../../korean/money/breakdowns';
import { collapseSpaces } from '../../korean/text';
import {
  HIRED_PERSON,
  isByTradesman,
  isGoodsWord,
  isMaterial,
  isPlace,
  isProductOrSpecWord,
  isStock,
  isSupply,
  isSupplyShop,
  isWorker,
  PERSON,
} from '../../korean/trade-words';
import { isWordFor, wordsFor } from '../../korean/vocabulary';
import { isOnlySupplier, isSupplier } from '../party/directory';
import { resolveParty } from '../party/vendors';
import { lastDayOfWork } from '../recurrence';
import { getPartyLedger } from '../rules/ledger/ledgers';
import { soundsLikeCustomer } from './new-client';
import { countsGoods, namesGoods } from './priced-parts';
import { withoutClient } from './title-client';

export interface TitleOfSum {
  /** What it says besides its sums and what belongs to them. */
  words: string;
  /** The words without the client. */
  goods: string;
  /** The goods without their measures and numbers. */
  work: string;
  /** The words behind the last sum. */
  behind: string;
  /** Empty when it names none. */
  client: string;
  isClientKnown: boolean;
  /** Chosen in the form, whatever the title says. */
  isClientChosen: boolean;
  isSent: boolean;
}

const wordsIn = (text: string) => text.split(/\s+/).filter(Boolean);

/** What a job takes, whoever pays for it in the end: 합판, 크레인, 인건비. */
export const isCost = isWordFor(
  ...(['material', 'stock', 'goods', 'materialCost', 'hired', 'rent'] as const),
  ...(['labour', 'wage', 'worker', 'outsourced'] as const),
);
/** What is made or done for a customer. */
export const isSold = (word: string) => isProductOrSpecWord(word) && !/^\d/.test(word) && !isCost(word);
const namesSale = (words: string) => wordsIn(words).some(isSold);
/** "철물점 페인트 3만원" was bought there, as long as the words name no sign and no work: "철물점 간판 교체". */
export const isBoughtAt = (shop: string, words: string) => isSupplyShop(shop) && !namesSale(words);
/** "아크릴 5장", "크레인 2일" */
const namesOnlyCosts = (words: string) => !namesSale(words) && wordsIn(words).some(isCost);

export const HAS_SENT =
  /(?<![가-힣])(?:송금|(?:송금|이체)(?:함|했\S*|해\s?[줌줬]\S*)|보[냄냈]\S*)(?![가-힣])/;
/** What is hired for a job: a crane, a welder. */
const isHired = (words: string) => words.split(' ').every((word) => isSupply(word) && !isMaterial(word));

/** 레일조명 and 실크벽지 are goods, where 대성건재 is who sells them. */
const MAY_BE_GOODS = /(?:타일|벽지|조명|목재|자재|강재|철재|페인트|공구|볼트|스틸|아크릴)$/;
/** 대한아크릴, but 투명아크릴 too */
export const mayNameShop = (word: string) => word.length > 3 && MAY_BE_GOODS.test(word);
/**
 * Where something was bought for a client's job: "대성건재 하늘카페 석고보드", "하늘카페 시멘트 대성건재", "한솔목재 하늘카페 각재".
 * Empty when the words name no such shop.
 */
export function shopFor(client: string, text: string): string {
  const words = collapseSpaces(text);
  const said = withoutClient(words, client).split(' ');
  const shop = said.find((word) => isSupplyShop(word.replace(/에서$/, '')));
  const isNamedFirst = words.startsWith(`${shop} ${client} `);
  if (!shop || !client || (MAY_BE_GOODS.test(shop) && !isNamedFirst)) return '';
  const others = said.filter((word) => word !== shop).join(' ');
  return namesOnlyCosts(others) ? shop.replace(/에서$/, '') : '';
}

/** Work that others do, what only the firm needs for its own, and fees: 간판 수리 외주줌, 3품, 현수막 원단, 신고 수수료. */
const OF_FIRM = new RegExp(
  [
    `(?<![가-힣])${wordsFor('outsourced')}|업[체자](?![가-힣])|맡[김겼긴]`,
    String.raw`(?:\d|(?<![가-힣])[한두세네반])\s?(?:품|공수)(?![가-힣])`,
    String.raw`(?<![가-힣\d])(?:부?자재|재료|원단|천|소재|토너|잉크|칼날?|끈|노끈|로프|(?:양면)?테이프|도시락)(?![가-힣])`,
    '(?:신청|접수|게시|등록|허가|신고|가공|재단|운송|숙박|교통|접대)[비료](?![가-힣])|(?:수수료|예치금|관리비)(?![가-힣])',
  ].join('|'),
);
/** "현장 합판", "어닝용 전선", "LED 모듈 발주", "크레인 임대" */
const TAKEN_BY_JOB = new RegExp(`(?<![가-힣])(?:현장|들어갈|쓸|쓰일|발주|주문|임대|${wordsFor('rent')})|용 `);
const LABOUR = new RegExp(wordsFor('labour'));
/** "새봄) 하나약국 간판", "새봄: 하나약국 간판": one pays, the other has it. An 출력소 sells what sign-makers sell. */
const MAY_BE_PAID = /^[^()]+\)|[가-힣]\s?[:>/]|[가-힣]-\s|출력[소실]$/;

/** How long after a job its last costs are noted. */
const DAYS_AFTER = 31;
/** The client has a contract that is still open, or was until lately: work of several days, or one that is paid in parts. */
const isUnderContract = (client: string) =>
  getPartyLedger(resolveParty(client).name, true).some(
    ({ date, title, unpaidAmount, rawEvent }) =>
      ((unpaidAmount > 0 && !rawEvent.is_done) || addDays(lastDayOfWork(rawEvent), DAYS_AFTER) > today()) &&
      (lastDayOfWork(rawEvent) > date || new RegExp(PRICE_PART).test(title)),
  );

const TRADER = new RegExp(`${wordsFor('trader')}$`);
/**
 * "부산상사 시트지 2롤 20만원", "김사장 크레인 25만원", "세광LED 모듈 50개 5만원": somebody new, named with nothing but what jobs take, may
 * have sold it. Of what is sold by the same name, as 시트지, only a trader may.
 */
export function mayHaveSold(name: string, goods: string): boolean {
  // "한빛상사 유리창 시트" says where it hangs, and so for whom it is done.
  if (!name || !namesOnlyCosts(goods) || wordsIn(goods).some(isPlace)) return false;
  if (TRADER.test(name) || PERSON.test(name)) return true;
  return !soundsLikeCustomer(name) && !wordsIn(goods).some(isStock);
}

/** In doubt it may be: then the user says so with a tap. */
export function isSpentByFirm(title: TitleOfSum): boolean {
  const { words, goods, work, behind, client, isClientKnown, isClientChosen, isSent } = title;
  if (isOnlySupplier(client) || isBoughtAt(client, goods) || shopFor(client, words)) return true;
  if (isSupplier(client) && namesOnlyCosts(goods)) return true;
  if (wordsIn(work).some(isWorker) || OF_FIRM.test(words)) return true;
  if ((TAKEN_BY_JOB.test(goods) && !namesSale(goods)) || (behind && isHired(goods))) return true;
  // "보성빌라 합판 12만원": while it is done up, that is what the job takes.
  if (namesOnlyCosts(work) && isUnderContract(client)) return true;
  if (isClientChosen) return false;
  // "래미안 201호 미장 김반장 25만원"; but "래미안 201호 도배 120만원 김반장" says who is sent there.
  if (!behind && isByTradesman(goods)) return true;
  // "목공 인건비 40만원 보냄": who sent it to whom?
  if (isSent && (!isClientKnown || LABOUR.test(words))) return true;
  if (isClientKnown) return false;
  if (MAY_BE_PAID.test(client) || HIRED_PERSON.test(client) || LABOUR.test(words)) return true;
  const [first = '', ...others] = wordsIn(words);
  if (isBoughtAt(client || first, others.join(' ')) || isBoughtAt(behind, words)) return true;
  if (mayHaveSold(client, withoutClient(work, client))) return true;
  // "구로동 온기" was found by its district, and "다온상사 강남점" by its branch: nobody takes such a name for goods.
  if (client.includes(' ') || soundsLikeCustomer(client)) return false;
  // "대한현수막 출력비 4만원 외상": a printer's bill, or a price for a customer who isn't named?
  if (!client && /출력비/.test(words)) return true;
  // "시멘트 20포 12만" and "사무실 인터넷 3만원" are more likely bought than sold; a sum alone says neither.
  if (!work) return client !== '';
  if (namesOnlyCosts(words) && (isSupply(first) || isGoodsWord(first))) return true;
  return !(namesGoods(work) || (client !== '' && countsGoods(words)));
}
