/** Whether a title's sum is what the firm itself pays, and no price for a customer. */
import { PRICE_PART } from '../../korean/money/breakdowns';
import { collapseSpaces } from '../../korean/text';
import {
  HIRED_PERSON,
  isBookWord,
  isBoughtAt,
  isMaterial,
  isProductOrSpecWord,
  isStock,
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
  isOnCredit: boolean;
}

const HIRED = new RegExp(
  `(?<![가-힣])${wordsFor('labour', 'outsourced', 'outsourcedCost', 'service', 'rent')}(?![가-힣])`,
);
export const HAS_SENT =
  /(?<![가-힣])(?:송금|(?:송금|이체)(?:함|했\S*|해\s?[줌줬]\S*)|보[냄냈]\S*)(?![가-힣])/;
const HIRED_ALONE = new RegExp(
  `^(?:용역|알바|관리비|출력[소실]|${wordsFor('worker')})$|(?:가공|운송|숙박|교통|간식|접대)비$`,
);
/** What is hired for a job: a crane, a welder. */
export const isHired = (words: string) =>
  words.split(' ').every((word) => isSupply(word) && !isMaterial(word));
const isRent = isWordFor('rent', 'lease');
/** "지게차 대여", "비계 임대": the firm hires them. A 포토존 대여 may be what it offers. */
function isRentedMachine(work: string): boolean {
  const [last = '', ...things] = work.split(' ').reverse();
  return isRent(last) && things.every(isSupply);
}
/** How it was paid or ordered, and for how long: "현장 갈바 카드", "현장 합판 주문", "현장 크레인 2일" */
const isSaidOfCost = (word: string) =>
  isBookWord(word) ||
  /^(?:\d{1,2}일|하루|이틀|사흘|처리비?|비용|주문|발주|배송비?|들어감|외상으로|불[러렀]\S*|부름|(?:가져|갖고|들고|실어)[왔옴]\S*)$/.test(
    word,
  );
/** "현장 합판", "현장 폐기물 처리비", "현장 컨테이너 임대", "현장에 쓸 아크릴" */
function isTakenBySite(work: string): boolean {
  const words = /^현장(?:에서|에)?\s+(?:쓸\s+)?(.+)$/.exec(work)?.[1]?.split(' ') ?? [];
  const isCost = (word: string) => isSupply(word) || isStuff(word.replace(/(?<=..)값$/, ''));
  return (
    isRent(words.at(-1) ?? '') ||
    (words.some(isCost) && words.every((word) => isCost(word) || isSaidOfCost(word)))
  );
}
/** "하늘카페 목수 3명 90만원", "하늘카페 철거 인부 인건비 36만원": whose work is paid, and not what is made for the client. */
const isLabour = ({ work }: TitleOfSum) => work.split(' ').some(isWorker);
/** The client has a contract that is still open: work of several days, or one that is paid in parts. */
const isUnderContract = (client: string) =>
  getPartyLedger(resolveParty(client).name, true).some(
    ({ date, title, unpaidAmount, rawEvent }) =>
      unpaidAmount > 0 &&
      !rawEvent.is_done &&
      (lastDayOfWork(rawEvent) > date || new RegExp(PRICE_PART).test(title)),
  );
/** "보성빌라 목수 3명 90만원", "보성빌라 사다리차 12만원": while they are done up, that is what the job takes. */
const isTakenByContract = ({ client, work }: TitleOfSum) =>
  isTakenBySite(`현장 ${work}`) && isUnderContract(client);
/** Of a sign only the firm needs the 원단, and the knife that cuts it; of a lunch, nobody else. */
const MATERIAL =
  /(?<![가-힣])(?:원단|천|소재|자재|재료|토너|잉크|(?:커터|재단)?칼날?|끈|노끈|로프|아일렛|헤라|스퀴지|(?:양면)?테이프|가공비|도시락)(?:\s?주문)?(?=\s*(?:\d|$))/;
const NAMES_STUFF = /(?<![가-힣])부?(?:자재|재료)(?![가-힣])/;
/** "시멘트 20포 12만", "크레인 35만": for nobody, it is more likely bought or hired than sold. */
function isOnlySupply({ words: text, isOnCredit }: TitleOfSum): boolean {
  const [first = '', ...others] = text.split(' ');
  if (MATERIAL.test(text)) return true;
  // "사다리차 15층" says how high.
  const isWork = (word: string) => isProductOrSpecWord(word) && !/^\d+층$/.test(word);
  // "서울조명 각파이프", "대한아크릴 27만원 외상"; but "투명아크릴 3장" are goods.
  const isShop =
    isSupplyShop(first.replace(/에서$/, '')) ||
    (mayNameShop(first) && (isOnCredit || !/^\d/.test(others[0] ?? '')));
  const isBought = isSupply(first) || /^(?:소모품|부품|물품)$/.test(first);
  return (
    (isShop && others.every((word) => isStuff(word) || isSaidOfCost(word) || /^\d/.test(word))) ||
    (isBought && !others.some(isWork))
  );
}
/** "현수막 게시대 신청비 1만2천원 냄", "은행 수수료 500원", "상가 관리비 12만원": for nobody, it is what the firm itself has to pay. */
const FEE = /(?:신청|접수|게시|등록|허가|신고)(?:비|료)$|(?:수수료|예치금|관리비)$/;
/** "아크릴 커팅비", "철판 절곡": what a supplier does for the firm, even one who buys signs from it. */
function isSuppliersWork(work: string): boolean {
  const words = work.split(/\s+/);
  return words.some(isStuff) && !words.some((word) => isProductOrSpecWord(word) && !isStock(word));
}
const isStuff = (word: string) => isStock(word) || isMaterial(word);
/** "자재", "채널간판용", "들어갈": what follows is taken by the job. */
const isFor = (word: string) => /^(?:부?자재|재료|들어갈|쓸|쓰일)$|.용$/.test(word);
/** "타일 자재", "간판 자재 갈바", "채널간판용 LED", "들어갈 타일 주문" */
function isForStuff(text: string): boolean {
  const words = collapseSpaces(text).split(' ');
  const at = words.findIndex(isFor);
  return at >= 0 && words.slice(at + 1).every((word) => isStuff(word) || isSaidOfCost(word));
}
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
  const others = said.filter((word) => word !== shop);
  const isOnlyStuff =
    others.some(isStuff) && others.every((word) => isStuff(word) || !isProductOrSpecWord(word));
  return isOnlyStuff ? shop.replace(/에서$/, '') : '';
}

/** Names with a sign between them that no name has. */
const TWO_NAMES = /^[^()]+\)|[가-힣]\s?[:>/]|[가-힣]-\s/;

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

/** 3품, 한 품, 2공수: a day's work of one man, by which he is paid. */
const COUNTS_DAYS_WORK = /(?:\d|(?<![가-힣])[한두세네반])\s?(?:품|공수)(?![가-힣])/;
/** What is done with material before it comes to the firm. */
const PROCESSED = /(?:재단|가공|절곡|도금|커팅|컷팅)비(?![가-힣])/;

const IS_GIVEN_AWAY = new RegExp(
  String.raw`(?<![가-힣])(?:${wordsFor('outsourced', 'outsourcedCost')}(?![가-힣])|${wordsFor('outsourced')}\s?[줌줬준]|맡[김겼긴])`,
);

/** What gives such a title away, whoever it is for. */
const OF_ANYBODY: readonly ((title: TitleOfSum) => boolean)[] = [
  // 대한아크릴 아크릴 5장 35만원 is bought from there.
  ({ tags, words, client, goods }) =>
    (isOnlySupplier(client) || (isSupplier(client) && isSuppliersWork(goods))) &&
    !INSTALLS.test(tags + words),
  ({ client, goods }) => isBoughtAt(client, goods),
  ({ client, words }) => shopFor(client, words) !== '',
  // "하늘카페 타일 자재 8만원 카드결제": the client pays for the tiles, the firm for their material.
  ({ words }) => isForStuff(words),
  // "하늘카페 현장 합판 30만원" is what the job took.
  ({ work }) => isTakenBySite(work) || isRentedMachine(work),
  isTakenByContract,
  isLabour,
  // "하늘카페 철거업체 120만원" names only who did the work.
  ({ work }) => /^(?:\S+ )?\S*업[체자](?:\s불\S+)?$/.test(work),
  // "대성상가 철거 3품 54만원"
  ({ words }) => COUNTS_DAYS_WORK.test(words),
  // "하늘카페 배관교체 하도급 220만원": whoever did it is paid, or the firm itself was hired. "간판 수리 외주줌" says it.
  ({ words }) => IS_GIVEN_AWAY.test(words),
  // "하늘카페 LED 모듈 발주"; but of "다온상사 간판 발주" the client orders.
  ({ words, goods }) => /(?<![가-힣])발주(?![가-힣])/.test(words) && isSuppliersWork(goods),
];

/** The same, when nobody has chosen the client. */
const UNLESS_CHOSEN: readonly ((title: TitleOfSum) => boolean)[] = [
  ({ words }) => isByTradesman(words),
  // "래미안 201호 미장 김반장 25만원"; but "래미안 201호 도배 120만원 김반장" says who is sent there.
  ({ goods, behind }) => !behind && isTradesmanAlone(goods),
  // "아크릴 자재 대성 27만원 외상"
  ({ tags, client, words }) =>
    !client && NAMES_STUFF.test(words) && isSuppliersWork(words) && !INSTALLS.test(tags + words),
  // "목공 인건비 40만원 보냄": who sent it to whom?
  ({ client, isClientKnown, words, isSent }) =>
    isSent && client !== '' && (!isClientKnown || HIRED.test(words) || PROCESSED.test(words)),
  // "장비대 30만원 하늘카페 현장" says where it was needed.
  ({ words }) => /현장(?:에서)?$/.test(words),
  // So does "용달비 4만원 하늘카페".
  ({ isClientBehind, goods }) => isClientBehind && isHired(goods),
  // "구청 게시대 신고 수수료 5천원" is paid to the office.
  ({ client, words }) => (!client || isOffice(client)) && FEE.test(words),
];

/** A name of several words was found by its address or its branch. */
const isCustomer = (name: string) => name.includes(' ') || soundsLikeCustomer(name);

/** The same, when the title names nobody whom the firm knows. */
const OF_STRANGERS: readonly ((title: TitleOfSum) => boolean)[] = [
  // "출력소 현수막 5장 12만원": who prints for other sign-makers sells what they sell.
  ({ client }) => /출력[소실]$/.test(client),
  // "대원) 하나약국 간판": one pays, the other has it.
  ({ client }) => TWO_NAMES.test(client),
  // "시트지 25만원 주문함", "아크릴 재단 맡김 20만원", "시트지 재단비 21만원 보냄": of no client, the firm has ordered or paid it.
  ({ client, words, isSent }) =>
    !client && (isSent || /(?<![가-힣])(?:주문|맡[김겼])/.test(words)) && isSuppliersWork(words),
  // "토너 6만원 쿠팡"
  ({ behind, words }) => isBoughtAt(behind.replace(/에서$/, ''), words),
  // "세무사 수수료 11만원 이체"
  ({ goods }) => goods === '수수료',
  // 목수 인건비 100만원 is what he gets,
  ({ words }) => HIRED.test(words),
  // as are "김목수 3일 84만원", "박반장 28만원" and "최목수 목공 35만원".
  ({ client }) => HIRED_PERSON.test(client),
  ({ words }) => isTradesmanAlone(words),
  // "이대리 교통비 2만원" is what the firm gives him back.
  (title) => isOnlySupply(title) || HIRED_ALONE.test(title.goods),
  // "다온상사 50만원" names a customer, "컴퓨터 120만원" what was bought.
  ({ client, goods }) => client !== '' && !goods && !soundsLikeCustomer(client),
  // "톨게이트 주차 1만원", "사무실 인터넷 3만원": no work of the trade.
  ({ client, work, words }) =>
    !isCustomer(client) && work !== '' && !namesGoods(work) && !(client && countsGoods(words)),
];

export function isSpentByFirm(title: TitleOfSum): boolean {
  const fits = (rules: typeof OF_ANYBODY) => rules.some((isSpent) => isSpent(title));
  if (fits(OF_ANYBODY)) return true;
  return !title.isClientChosen && (fits(UNLESS_CHOSEN) || (!title.isClientKnown && fits(OF_STRANGERS)));
}
