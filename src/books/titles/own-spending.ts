/** Whether a title's sum may be what the firm itself pays, and no price for a customer. */
import { PRICE_PART } from '../../korean/money/breakdowns';
import { collapseSpaces } from '../../korean/text';
import {
  HIRED_PERSON,
  isBoughtAt,
  isGoodsWord,
  isMaterial,
  isProductOrSpecWord,
  isSupply,
  isSupplyShop,
  isTradesmanAlone,
  isWorker,
  PERSON,
} from '../../korean/trade-words';
import { isWordFor, wordsFor } from '../../korean/vocabulary';
import { isOnlySupplier, isSupplier } from '../party/directory';
import { resolveParty } from '../party/vendors';
import { lastDayOfWork } from '../recurrence';
import { getPartyLedger } from '../rules/ledger/ledgers';
import { isOffice, soundsLikeCustomer } from './new-client';
import { countsGoods, INSTALLS, namesGoods } from './priced-parts';
import { withoutClient } from './title-client';

export interface TitleOfSum {
  tags: string;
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
  isClientBehind: boolean;
  isSent: boolean;
}

const wordsIn = (text: string) => text.split(/\s+/).filter(Boolean);

/** What a job takes, whoever pays for it in the end: 합판, 크레인, 인건비. */
export const isCost = isWordFor(
  ...(['material', 'stock', 'goods', 'materialCost', 'hired', 'hireCost', 'rent'] as const),
  ...(['labour', 'wage', 'worker', 'outsourced', 'outsourcedCost', 'service'] as const),
);
/** What is made or done for a customer. */
export const isSold = (word: string) => isProductOrSpecWord(word) && !/^\d/.test(word) && !isCost(word);
const namesSale = (words: string) => wordsIn(words).some(isSold);
/** "아크릴 5장", "크레인 2일" */
const namesOnlyCosts = (words: string) => !namesSale(words) && wordsIn(words).some(isCost);

export const HAS_SENT =
  /(?<![가-힣])(?:송금|(?:송금|이체)(?:함|했\S*|해\s?[줌줬]\S*)|보[냄냈]\S*)(?![가-힣])/;
/** What is hired for a job: a crane, a welder. */
export const isHired = (words: string) =>
  words.split(' ').every((word) => isSupply(word) && !isMaterial(word));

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

/** "전기 이실장 래미안 전기공사": who is called by his trade, and works in it, works for the firm. */
export function isByTradesman(words: string): boolean {
  const said = words.split(' ');
  return said.some(
    (trade, at) =>
      trade.length > 1 &&
      PERSON.test(said[at + 1] ?? '') &&
      said.slice(at + 2).some((word) => word.startsWith(trade)),
  );
}

/** The client has a contract that is still open: work of several days, or one that is paid in parts. */
const isUnderContract = (client: string) =>
  getPartyLedger(resolveParty(client).name, true).some(
    ({ date, title, unpaidAmount, rawEvent }) =>
      unpaidAmount > 0 &&
      !rawEvent.is_done &&
      (lastDayOfWork(rawEvent) > date || new RegExp(PRICE_PART).test(title)),
  );

/** Work that others do for the firm: 간판 수리 외주줌, 철거업체, 아크릴 재단 맡김, and 3품 or 2공수, days of one man's work. */
const GIVEN_AWAY = new RegExp(
  String.raw`(?<![가-힣])${wordsFor('outsourced', 'outsourcedCost')}|업[체자](?![가-힣])|맡[김겼긴]|(?:\d|(?<![가-힣])[한두세네반])\s?(?:품|공수)(?![가-힣])`,
);
/** Only who makes a thing needs these, and of a lunch nobody else pays: 현수막 원단, 간판 자재, 재단 칼. */
const NEEDED_BY_MAKER =
  /(?<![가-힣\d])(?:부?자재|재료|원단|천|소재|토너|잉크|(?:커터|재단)?칼날?|끈|노끈|로프|아일렛|헤라|스퀴지|(?:양면)?테이프|도시락)(?![가-힣])/;
/** "현장 합판", "어닝용 전선", "들어갈 타일", "LED 모듈 발주", "크레인 임대" */
const TAKEN_BY_JOB = new RegExp(
  `(?<![가-힣])(?:현장|들어갈|쓸|쓰일|발주|주문|${wordsFor('rent', 'lease')})|용 `,
);
const FEE =
  /(?:신청|접수|게시|등록|허가|신고|가공|재단|절곡|도금|[커컷]팅|운송|숙박|교통|간식|접대)[비료](?![가-힣])|(?:수수료|예치금|관리비)(?![가-힣])/;
const HIRED = new RegExp(
  `(?<![가-힣])${wordsFor('labour', 'outsourced', 'outsourcedCost', 'service', 'rent')}(?![가-힣])`,
);
/** "새봄) 하나약국 간판", "새봄: 하나약국 간판": one pays, the other has it. */
const TWO_NAMES = /^[^()]+\)|[가-힣]\s?[:>/]|[가-힣]-\s/;

type Rule = (title: TitleOfSum) => boolean;

/** What gives such a title away, whoever it is for. */
const OF_ANYBODY: readonly Rule[] = [
  // 대한아크릴 아크릴 5장 35만원 is bought from there, and 대성환경 철거 55만원 may be: who has only ever sold to the firm works for it.
  ({ tags, words, client, goods }) =>
    isOnlySupplier(client) || (isSupplier(client) && namesOnlyCosts(goods) && !INSTALLS.test(tags + words)),
  ({ client, goods, words }) => isBoughtAt(client, goods) || shopFor(client, words) !== '',
  // "하늘카페 목수 3명 90만원": whose work is paid, and not what is made for the client.
  ({ work, words }) => wordsIn(work).some(isWorker) || GIVEN_AWAY.test(words),
  ({ words }) => NEEDED_BY_MAKER.test(words) && !INSTALLS.test(words),
  ({ goods }) => TAKEN_BY_JOB.test(goods) && !namesSale(goods),
  // "보성빌라 사다리차 12만원": while it is done up, that is what the job takes.
  ({ client, work }) => namesOnlyCosts(work) && isUnderContract(client),
];

/** The same, when nobody has chosen the client. */
const UNLESS_CHOSEN: readonly Rule[] = [
  // "래미안 201호 미장 김반장 25만원"; but "래미안 201호 도배 120만원 김반장" says who is sent there.
  ({ goods, behind, words }) => isByTradesman(words) || (!behind && isTradesmanAlone(goods)),
  // "목공 인건비 40만원 보냄": who sent it to whom?
  ({ isClientKnown, words, isSent }) => isSent && (!isClientKnown || HIRED.test(words) || FEE.test(words)),
  // "용달비 4만원 하늘카페" says where it was needed.
  ({ isClientBehind, goods }) => isClientBehind && isHired(goods),
  // "구청 게시대 신고 수수료 5천원" is paid to the office.
  ({ client, isClientKnown, words }) => (!isClientKnown || isOffice(client)) && FEE.test(words),
];

/** The same, when the title names nobody whom the firm knows. */
const OF_STRANGERS: readonly Rule[] = [
  // "출력소 현수막 5장 12만원": who prints for other sign-makers sells what they sell.
  ({ client }) => TWO_NAMES.test(client) || /출력[소실]$/.test(client),
  // "토너 6만원 쿠팡"
  ({ behind, words }) => isBoughtAt(behind, words),
  // 목수 인건비 100만원 is what he gets, as are "김목수 3일 84만원" and "최목수 목공 35만원".
  ({ client, words }) => HIRED.test(words) || HIRED_PERSON.test(client) || isTradesmanAlone(words),
  // "서울조명 각파이프"
  ({ client, words }) => {
    const [first = '', ...others] = wordsIn(words);
    return isSupplyShop(client || first) && !others.some(isSold);
  },
  (title) => !isCustomer(title.client) && !namesPricedWork(title),
];

/** A name of several words was found by its address or its branch. */
const isCustomer = (name: string) => name.includes(' ') || soundsLikeCustomer(name);

/** "시멘트 20포 12만" and "사무실 인터넷 3만원" are more likely bought than sold; a sum alone says neither. */
function namesPricedWork({ client, goods, work, words }: TitleOfSum): boolean {
  const [first = ''] = wordsIn(words);
  const isBought = namesOnlyCosts(words) && (isSupply(first) || isGoodsWord(first));
  if (isBought || (client && !goods)) return false;
  return !work || namesGoods(work) || (client !== '' && countsGoods(words));
}

export function isSpentByFirm(title: TitleOfSum): boolean {
  const fits = (rules: readonly Rule[]) => rules.some((isSpent) => isSpent(title));
  if (fits(OF_ANYBODY)) return true;
  return !title.isClientChosen && (fits(UNLESS_CHOSEN) || (!title.isClientKnown && fits(OF_STRANGERS)));
}
