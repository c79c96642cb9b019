/** What the firm itself spends: whether a text seems to tell of it, who is paid, and when a title names no price for a customer. */
import type { CalendarEvent } from '../../core/types';
import { isMember } from '../../core/user/roles';
import { addDays, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { type Amount, findAmounts, hasSum } from '../../korean/money/amounts';
import { PRICE_PART } from '../../korean/money/breakdowns';
import { residentOf } from '../../korean/names/residents';
import { isBill, isMeal, isOfVan } from '../../korean/own-costs';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import {
  ARE_PLACES,
  isByTradesman,
  isFirmKind,
  isMaterial,
  isNobody,
  isOfTrade,
  isPlace,
  isRetailer,
  isStock,
  isSupply,
  isSupplyShop,
  isTrade,
  isWorker,
  isWorkWord,
  PERSON,
  paysTradesman,
  sellsToAnybody,
  tradesmanIn,
} from '../../korean/trade-words';
import { likelihood } from '../../korean/usage/usage';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isWages } from '../documents/carry-over';
import { isOnlySupplier, isSupplier } from '../party/directory';
import { resolveParty } from '../party/vendors';
import { lastDayOfWork } from '../recurrence';
import { toWon } from '../rules/amounts';
import { isOwed } from '../rules/claims/instalments';
import { isPurchaseStatementEvent } from '../rules/classify';
import { claimOn, getPartyLedger } from '../rules/ledger/ledgers';
import { guessNewClient, isAnyShop, isShop, namedIn, SIGN, soundsLikeCustomer } from './new-client';
import { hasInvoice, hasNote } from './payment-note';
import {
  IS_GIVEN,
  IS_HANDED_OVER,
  isBoughtAt,
  isBuying,
  isDealer,
  LOTS,
  MAY_BE_GOODS,
  mayBePaid,
  maySell,
  namedPayee,
  namesOnlyCosts,
  namesSale,
  partiesIn,
  payoutIn,
  roleInPayment,
  saysOwedByUs,
  saysPaidByUs,
  sellsGoods,
  subcontractorIn,
  wordsIn,
} from './payout';
import { namesGoods, tellsOfWork } from './priced-parts';
import { paysOpenBill } from './settled-debt';
import { clientOfTitle, clientsIn, proposedClientsIn, withoutClient, withoutNames } from './title-client';
import { mayPayFor } from './unsaid-sum';

/** What a new cost was booked as, where it may have been meant otherwise. */
export function noteOnCost(event: CalendarEvent): string | undefined {
  const { title, client_name: client = '', expense_amount: cost } = event;
  if (!cost || !client) return undefined;
  // "하도급비 132만원 송금 완료": just as much was owed already, and would be a second purchase.
  if (isPurchaseStatementEvent(event))
    return isOwed(claimOn(client, false), Number(cost))
      ? `지출 ${formatWon(Number(cost))}은 새 매입으로 적었습니다. 이미 적은 매입의 대금을 낸 것이면 이 일정의 지출을 지우고 매입 원장의 [지급 등록]에 적어 주세요.`
      : undefined;
  // The shop of "아크릴판 구입" may be new, and so may a customer whom a first visit has cost money.
  return resolveParty(client).exists && !/외상|매입/.test(title)
    ? undefined
    : `지출 ${formatWon(cost)}은 일정의 원가로만 적었습니다. ${client}에서 산 것이면 정산 상태를 [지출/매입 내역]으로 바꿔 주세요.`;
}

const shopOf = (word: string) => word.replace(/에서$/, '');
/** Where something was bought, for a client or not: "대성건재 하늘카페 석고보드", "하늘카페 각재 한솔목재에서". */
export function shopIn(text: string, client: string): string {
  const said = wordsIn(withoutClient(text, client));
  // "하늘카페 을지로조명 조명 12개": nobody names the goods twice.
  const isBesideGoods = (word: string) => said.some((other) => other !== word && word.endsWith(other));
  const isShop = (word: string) =>
    sellsGoods(shopOf(word)) &&
    (text.trimStart().startsWith(word) || !MAY_BE_GOODS.test(word) || isBesideGoods(word));
  const shop = said.find(isShop) ?? '';
  return isBoughtAt(shopOf(shop), said.filter((word) => word !== shop).join(' ')) ? shopOf(shop) : '';
}

export interface TitleOfSum {
  /** What it says besides its sums and what belongs to them. */
  words: string;
  /** The goods without their measures and numbers. */
  work: string;
  /** The words behind the last sum. */
  behind: string;
  /** Empty when it names none. */
  client: string;
  isClientKnown: boolean;
  /** All of it but the known names and its day. */
  text: string;
  /** As it was typed. */
  typed: string;
}

/** Work that others do, what only the firm needs for its own, and fees: 간판 수리 외주줌, 3품, 현수막 원단, 신고 수수료. */
const OF_FIRM = new RegExp(
  [
    `(?<![가-힣])${wordsFor('outsourced')}|업[체자](?![가-힣])|맡[김겼긴]`,
    String.raw`(?:\d|(?<![가-힣])[한두세네반])\s?(?:품|공수)(?![가-힣])`,
    String.raw`(?<![가-힣\d])(?:부?자재|재료|원단|천|소재|토너|잉크|칼날?|끈|노끈|로프|(?:양면)?테이프|도시락)(?![가-힣])`,
    '(?:신청|접수|게시|등록|허가|신고|가공|재단|운송|숙박|교통|접대|소개|중개)[비료](?![가-힣])|(?:수수료|예치금|관리비)(?![가-힣])',
  ].join('|'),
);
/** "현장 합판", "어닝용 전선", "LED 모듈 발주", "크레인 임대" */
const TAKEN_BY_JOB = new RegExp(`(?<![가-힣])(?:현장|들어갈|쓸|쓰일|발주|주문|임대|${wordsFor('rent')})|용 `);
const LABOUR = new RegExp(wordsFor('labour'));
/** An 출력소 sells what sign-makers sell. */
const MAY_BE_PAID = /출력[소실]$/;
/** "새봄) 하나약국 간판", "새봄: 하나약국 간판": one pays, the other has it. */
const isBehindOther = (text: string, client: string) =>
  client !== '' && /^[^()\d]+[가-힣]\s?[):>/-]\s?$/.test(text.slice(0, text.indexOf(client)));

/** How long after a job its last costs are noted. */
const DAYS_AFTER = 31;
/** The client has a contract that is still open, or was until lately: work of several days, or one that is paid in parts. */
const isUnderContract = (client: string) =>
  getPartyLedger(resolveParty(client).name, true).some(
    ({ date, title, unpaidAmount, rawEvent }) =>
      ((unpaidAmount > 0 && !rawEvent.is_done) || addDays(lastDayOfWork(rawEvent), DAYS_AFTER) > today()) &&
      (lastDayOfWork(rawEvent) > date || new RegExp(PRICE_PART).test(title)),
  );

const HAS_SENT =
  /(?<![가-힣])(?:송금|(?:송금|이체)함|보(?:[냄냈]|내\s?(?:줬|주[셨심]|[왔옴]))\S*)(?![가-힣])/;
/** "담소국수에서 선금 100만원 보내줬어": from there it came. */
const IS_SENT = new RegExp(`${wordsFor('transfer')}|보[내냈냄]`);
/**
 * "부산상사 시트지 2롤 20만원", "김사장 크레인 25만원", "세광LED 모듈 50개 5만원": somebody new, named with nothing but what jobs take, may
 * have sold it. Of what is sold by the same name, as 시트지, only a trader may.
 */
function mayHaveSold(name: string, goods: string): boolean {
  // "한빛상사 유리창 시트" says where it hangs, and so for whom it is done.
  if (!name || !namesOnlyCosts(goods) || wordsIn(goods).some(isPlace)) return false;
  if (isDealer(name) || PERSON.test(name)) return true;
  return !soundsLikeCustomer(name) && !wordsIn(goods).some(isStock);
}

/** "한솔치과 루버 90만원": for the firm nobody spends so much at a counter. */
const LARGE_PURCHASE = 100_000;
/** "온누리약국 파스 8천원", "한솔치과 스케일링 2만원": no thing that signs are made of, and nothing that is built. */
function mayBeTheirs(client: string, goods: string, text: string): boolean {
  const words = goods.split(/[^\p{L}\d]+/u).filter((word) => /\p{L}/u.test(word));
  return (
    words[0] !== undefined &&
    sellsToAnybody(client) &&
    findAmounts(text).every(({ value }) => value < LARGE_PURCHASE) &&
    !words.some((word) => isOfTrade(word) || SIGN.test(word))
  );
}

/** The job takes it, or the firm has it done, whoever the client is. */
function isOfFirm({ words, work, behind, client }: TitleOfSum): boolean {
  const goods = withoutClient(words, client);
  // "보성빌라 합판 12만원": while it is done up, that is what the job takes. And what comes by the box, a dealer sells.
  const isByLot = LOTS.test(words) && !wordsIn(work).some(isStock);
  return (
    isOnlySupplier(client) ||
    isBoughtAt(client, goods) ||
    shopIn(words, client) !== '' ||
    (isSupplier(client) && namesOnlyCosts(goods)) ||
    wordsIn(work).some(isWorker) ||
    COUNTS_WORKERS.test(words) ||
    OF_FIRM.test(words) ||
    (TAKEN_BY_JOB.test(goods) && !namesSale(goods)) ||
    // "용달비 4만원 하늘카페" was paid for them.
    (behind !== '' && wordsIn(goods).every((word) => isSupply(word) && !isMaterial(word))) ||
    (namesOnlyCosts(work) && (isByLot || isUnderContract(client))) ||
    // "래미안 201호 미장 김반장 25만원"; but "래미안 201호 도배 120만원 김반장" says who is sent there.
    (!withoutClient(behind, client) && [goods, work, words].some(isByTradesman))
  );
}

/** 한양시트 of "한양시트에서 하늘카페 시트지 18만" */
function shopNamedIn(text: string): string {
  const [, shop = ''] = /(?:^|\s)([가-힣A-Z]{3,})에서\s/.exec(text) ?? [];
  return isNobody(shop) ? '' : shop;
}
/** "한양시트에서 시트지 18만": who is no client has sold it there. */
function isFromSeller(text: string): boolean {
  const shop = shopNamedIn(text);
  return (
    shop !== '' &&
    !(soundsLikeCustomer(shop) && !isDealer(shop)) &&
    !clientsIn(text).some(({ start }) => text.startsWith(shop, start)) &&
    !IS_SENT.test(text) &&
    !findVerbs(text).some(({ verb }) => verb === 'receive' || verb === 'sell')
  );
}

/** How much it counts that the words are known to say so, likely do, or only seem to, beside how such sentences are usually meant. */
const KNOWN = 6;
const LIKELY = 2.5;
const SEEMING = 1;

/** One of those who are named and known, or whom two known ones are called like */
const knownAmong = (text: string): string =>
  partiesIn(text)[0]?.name ?? clientOfTitle(text, '').open?.written ?? '';
function newCustomerIn(text: string): string {
  const name = guessNewClient(text);
  // "한진기계 창고바닥 에폭시" says whose floor that is.
  const isHisPlace = wordsIn(text).some((word, at) => at > 0 && ARE_PLACES.test(word));
  return (isHisPlace || soundsLikeCustomer(name)) && !isDealer(name) && !isFirmKind(name) ? name : '';
}

/** "이준호 15만원", "카센터 12만원": without any work, whoever works here and whoever only sells are rather paid. */
const isPaidAlone = (name: string, goods: string) =>
  name !== '' &&
  !namesGoods(goods) &&
  (isMember(name) || (isAnyShop(name) && isSupplyShop(name) && !resolveParty(name).exists));

/** In doubt it may be: then the user says so with a tap. */
export function isSpentByFirm(title: TitleOfSum): boolean {
  const { client, work, text, typed, isClientKnown } = title;
  const goods = withoutClient(work, client);
  if (isPaidAlone(client, goods)) return true;
  if (isOfFirm(title) || MAY_BE_PAID.test(client) || isBehindOther(typed, client)) return true;
  // "소라식당 물 새는거 잡아드림 8만" was no meal.
  if (!tellsOfWork(text) && mayBeTheirs(client, goods, text)) return true;
  // "목공 인건비 40만원 보냄", "대한출력 출력비 6만원 이체함": who sent it to whom?
  if (isClientKnown) return HAS_SENT.test(text) && (LABOUR.test(title.words) || maySell(client));
  // "세광조명 LED등 12개 36만 외상"
  if (/외상|송금|이체/.test(text) && maySell(wordsIn(title.words)[0] ?? '')) return true;
  const isCustomer = soundsLikeCustomer(client) || client.includes(' ');
  // "3만원" names nothing that may have been bought.
  if (!isCustomer && !namesGoods(work)) return client !== '' || work !== '';
  return (
    (!isCustomer && mayHaveSold(client, goods)) ||
    (work !== '' && incomeWith(typed, client) < (client || namesSale(work) ? UNLIKELY : 0.5))
  );
}

/** "인부 3명", "용역 두명", "목공 2품", "철거 김반장팀", "김반장 외 2명", "박씨 김씨" */
const COUNTS_WORKERS = new RegExp(
  String.raw`(?<![가-힣])(?:알바생?|용역|사람|${wordsFor('worker', 'craft')})\s?(?:(?:\d|[한두세네])\s?(?:명|인|품|공수)|[둘셋넷](?:이서?)?(?![가-힣]))|[가-힣]반장(?:팀|네|\s외)|(?<![가-힣])[가-힣][씨군](?:이?랑|하고|[와과,])?\s[가-힣][씨군](?![가-힣])`,
);
const isForHands = (title: string) => isWages(title) || COUNTS_WORKERS.test(title);

/** "전기공사 하청 250만원" says for what the cost was paid. With a price, the cost is all that the job took. */
export function namesItsCost({ title, amount, expense_amount }: CalendarEvent): boolean {
  const cost = toWon(expense_amount);
  if (!cost || toWon(amount)) return false;
  // "타일 3박스 4만원씩"
  const isSum = ({ value, per }: Amount) => value === cost || (per !== undefined && cost % value === 0);
  return isForHands(title) || findAmounts(title).some(isSum);
}

/** "바다횟집 사다리차 12만 지출" tells of no work that was done for a customer, but only of what it took. */
export const namesOnlyCost = (title: string): boolean =>
  isForHands(title) || !withoutNames(title).split(' ').some(isWorkWord);
/** It only notes what was paid for a customer. With a price or work, it is a job that has costs. */
export const isCostNote = (event: CalendarEvent): boolean =>
  namesItsCost(event) && namesOnlyCost(event.title);

const BY_DAY = /(?<![가-힣])일당/;

/** "주차딱지 4만원 냄", "배너거치대 떼온거 4만" */
const WAS_PAID = /[만천백\d]원?\s(?:냄|냈[가-힣]*)[\s.]*$|(?<![가-힣])(?:떼|사)온[거것]/;

export const IS_CLAIMED = /(?:청구|계산서\s?(?:발행|끊)|미수)(?:\s?완료|[함해했었음됨]\S*)?\s*$/;
/** "도어락 2개 18만원 청구", "165만원 세금계산서 발행했어요", "간판값 12만원 안 줌": the client owes it, and nothing has come. */
export const isClaimed = (text: string, client: string) =>
  !isSupplier(client) &&
  !hasNote(text, 'come', 'part') &&
  (IS_CLAIMED.test(text) || findVerbs(text).findLast(isOfMoney)?.isNegated === true);

const HAS_COME_IN = new RegExp(`[만천백\\d]원?\\s${wordsFor('came')}`);

type Says = (text: string, client: string) => boolean;

/** "철거 인부 3명 17만원씩", "김씨 일당 18만원 줌": whoever is paid so, worked for the firm. */
const paysWorker: Says = (text, client) =>
  BY_DAY.test(text) ||
  /[만천백\d]원?\s들었/.test(text) ||
  // 거래처 돌릴 달력 맞췄어. 14만원 냈음: nobody is named who could have paid the firm.
  (!client && WAS_PAID.test(text) && !guessNewClient(text)) ||
  (isWages(text) && /(?<![가-힣])[줬줌]/.test(text)) ||
  COUNTS_WORKERS.test(text) ||
  paysTradesman(text) ||
  ((isWages(text) || IS_HANDED_OVER.test(text)) && tradesmanIn(withoutNames(text)) !== '') ||
  // 푸르지오 204동 현장 페인트 3통
  (/(?<![가-힣])현장(?![가-힣])/.test(text) && !tellsOfWork(text) && namesOnlyCosts(withoutNames(text)));

/** "철거 박반장 품값 40만원 송금", "현장 커피 9천원" */
const tellsOfCost = (text: string) =>
  isBuying(text) || isFromSeller(text) || payoutIn(text) !== undefined || hasInvoice(text) || isBill(text);

/** "한솔문구에서 하늘카페 벽지 80만원" */
function isBoughtFor(text: string): boolean {
  const shop = shopNamedIn(text);
  const isOther = ({ start }: { start: number }) => !text.startsWith(shop, start);
  const isSold = shop !== '' && !IS_SENT.test(text) && !HAS_COME_IN.test(text);
  return isSold && clientsIn(text).every(isOther) && partiesIn(text).some(isOther);
}

/** Besides the client somebody is named who is hired or sells: "타일나라 600각 25박스 72만원 김영희 현장". */
const namesSeller: Says = (text, client) => {
  const sums = findAmounts(text);
  return (
    subcontractorIn(text) !== '' ||
    clientsIn(text).some(({ name }) => name !== client && isSupplier(name)) ||
    shopIn(wordsLeft(text, sums), client) !== '' ||
    isBoughtFor(text) ||
    // "분당카페 철거 김반장 2일 50만원"; but "도배 120만원 김반장" says who is sent there.
    (sums[0] !== undefined && isByTradesman(withoutNames(text.slice(0, sums[0].start))))
  );
};

/** Whether the firm seems to have spent it: then that is offered first. */
export const seemsSpent = (text: string, client: string): boolean => incomeWith(text, client) < 0.5;

interface Money {
  /** A `MoneyKind` */
  kind: string;
  party: string;
  sum?: number;
  received?: number;
  isAhead?: boolean | undefined;
}
export const isPaidOut = (kind: string) => ['spent', 'repaid', 'prepaid_out'].includes(kind);

/** So few would mean it that it isn't certain, whatever the words seem to say. */
const UNLIKELY = 0.1;

/** How likely a client pays this money: by how people write, by what is certain of the words and by what the books know of the party. */
function incomeWith(text: string, party: string): number {
  const isKnown = resolveParty(party).exists && party.startsWith(shopNamedIn(text));
  const isMembers = isMember(party) && !namesGoods(withoutClient(text, party));
  const isOurs =
    (isKnown && isOnlySupplier(party)) || isMembers || paysWorker(text, party) || namesSeller(text, party);
  if (isOurs) return likelihood('income', text, -KNOWN);
  const known = party ? '' : knownAmong(text);
  const named = party || known || newCustomerIn(text);
  // 하늘카페에서 20만원 보냈어
  const hasSent = roleInPayment(text, party) === 'payer' && HAS_SENT.test(text);
  // 명함 다시 찍은 거 4만원 카드: nobody is named who might have paid the firm.
  const mayPay = named !== '' && !mayBePaid(named);
  const isClient = hasSent || isKnown || (mayPay && (known !== '' || soundsLikeCustomer(named)));
  // 하늘카페 20만원 줬어, but not 하늘카페 크레인 20만원 나갔어
  const hasToPay = isKnown && claimOn(party).total > 0 && !wordsIn(withoutNames(text)).some(isOfTrade);
  const ofParty = hasSent || hasToPay ? LIKELY : isClient ? SEEMING : mayPay ? 0 : -SEEMING;
  return likelihood('income', text, ofParty - (tellsOfCost(text) ? SEEMING : 0));
}

/** Whether it is paid is only doubted where nearly everybody says so. */
const DOUBTFUL = 0.3;
/** How likely it has moved: "30만원 회수", "20만원 찍혔어" say so, and of "12/6 입금 약속" nothing has yet. */
export function paidIn(text: string, isPurchase = false): number {
  const isMoved = hasNote(text, 'come', 'part') || (isPurchase && saysPaidByUs(text));
  const before = isMoved ? KNOWN : hasInvoice(text) ? -KNOWN : 0;
  return likelihood(isPurchase ? 'paidOut' : 'paid', text, before) * (1 - likelihood('later', text));
}

/** How likely the money pays what stands open with the party, and nothing new; an even chance where so much doesn't. */
function settling(text: string, { party, sum = 0 }: Money, isSales: boolean): number {
  // "3만원 못 받음"
  if (isSales && isClaimed(text, party) && !/미수/.test(text)) return 0;
  const claim = claimOn(party, isSales);
  const open = claim.total + claim.planned;
  const isLikely = isOwed(claim, sum) || (sum < open && mayPayFor(text, claim.open));
  if (!party || open <= 0 || (sum > open && !isLikely)) return 0.5;
  return likelihood('settles', text, paysOpenBill(text, party, [sum]) ? KNOWN : isLikely ? LIKELY : 0);
}

/** An offer, and what is brought along from earlier books: their words say so. */
const isTold = ({ kind }: Money) => kind === 'offered' || kind === 'carried';
/** "간판 90에 했는데 40 받았어" */
const tellsOfParts = (options: readonly Money[]) =>
  options.some(({ sum, received }) => received || sum !== options[0]!.sum);

/** How well it fits what such words usually mean, and the books: the other choices are measured by it. */
function fitOf(text: string, money: Money, isOfParts: boolean): number {
  const { kind, party } = money;
  const isOut = isPaidOut(kind);
  const income = incomeWith(text, party);
  // Whoever is known as a client may always have paid.
  const isClient = resolveParty(party).exists && !isOnlySupplier(party) && !tellsOfCost(text);
  const side = isOut ? 1 - income : isClient ? Math.max(income, 0.5) : income;
  if (isTold(money) || isOfParts) return side;
  const isAhead = kind.startsWith('prepaid') || money.isAhead === true;
  const ahead = likelihood('before', text);
  if (isAhead) return side * ahead;
  const settles = settling(text, money, !isOut);
  const paid = paidIn(text);
  const state = kind === 'paid' ? paid : kind === 'billed' ? 1 - paid : 1;
  return (
    side *
    (1 - ahead) *
    // What stands open may always be what was paid.
    (kind === 'received' || kind === 'repaid' ? Math.max(settles, 0.5) : 1 - settles) *
    Math.min(1, state / DOUBTFUL)
  );
}

/** Money for the work or the goods that are still to come: "물건은 담주에 온대 20만원 먼저 부쳤어". */
export const isMovedBefore = (text: string): boolean =>
  likelihood('before', text) > 1 - UNLIKELY && !PAYS_SHARE.test(text);
/** "38만원 50% 먼저 줌" names the price, of which half has moved. */
const PAYS_SHARE = /\d[천백만]*원?\s(?:\d+\s?(?:%|프로)|절?반)(?=\s)/;

/** Whether nearly everybody who writes so means another one of them. */
export const isUnlikely = (
  text: string,
  money: Money,
  others: readonly Money[],
  share = UNLIKELY,
  shareOfOtherSide = share,
): boolean => {
  // Who gets his money back is told by the books.
  if (isTold(money) || findVerbs(text).some(({ verb }) => verb === 'refund')) return false;
  const isOfParts = tellsOfParts(others);
  const fit = fitOf(text, money, isOfParts);
  const shareFor = ({ kind }: Money) =>
    isPaidOut(kind) === isPaidOut(money.kind) ? share : shareOfOtherSide;
  return others.some((other) => !isTold(other) && fit < shareFor(other) * fitOf(text, other, isOfParts));
};

/** What the rules take for the likeliest counts for four, but on whose money it is, they know little more than how people write. */
const LESS_LIKELY = 0.25;
const OTHER_SIDE = 0.6;
/** Whether hardly anybody means money that went the other way. Who has sent it to a client, only the user knows. */
export const isSideSure = (text: string, kind: string, options: readonly Money[]): boolean =>
  options.every(
    (way) =>
      isPaidOut(way.kind) === isPaidOut(kind) ||
      (way.kind !== 'repaid' && isUnlikely(text, way, options, LESS_LIKELY)),
  );
/** What most people mean who write so comes first. That alone makes nothing certain. */
export function likelierFirst<Option extends Money>(
  text: string,
  options: readonly Option[],
): (Option & { isGuess?: true })[] {
  const [likeliest] = options;
  if (!likeliest || !isUnlikely(text, likeliest, options, LESS_LIKELY, OTHER_SIDE)) return [...options];
  const isOfParts = tellsOfParts(options);
  const fits = options.map((option) => (isTold(option) ? 0 : fitOf(text, option, isOfParts)));
  const first = options[fits.indexOf(Math.max(...fits))]!;
  return [{ ...first, isGuess: true }, ...options.filter((option) => option !== first)];
}

/** "래미안 1203호 폐기물 처리비 45만원" says where the work is: who lives behind a door is a customer, and sells nothing. */
const isHome = (name: string) => /\d(?:동|호)실?$/.test(name) || residentOf(name) !== undefined;

/** "박기사 주유": who has filled up the van was paid nothing for it. */
const isDriver = (name: string, text: string) => isOfVan(text) && name.length < 4 && !isShop(name);

/**
 * Who is paid for what a title names: the tiler of "성우타일 김민정님 타일 96만원", and not the customer whose tiles they are. Of "점심
 * 24000 카드" that isn't known.
 */
export function payeeIn(title: string): string {
  const named = payoutIn(title)?.payee || namedPayee(title);
  if (named || IS_GIVEN.test(title)) return isDriver(named, title) ? '' : named;
  const rest = collapseSpaces(wordsLeft(title, clientsIn(title)));
  // "수원 카페 폐기물 70만원" is for the job of 김영희(수원), and no café has carried it away.
  if (proposedClientsIn(title).some(({ name }) => !isSupplier(name))) return '';
  const { name } = clientOfTitle(rest, '');
  const isNobody =
    !namedIn(title)(name) ||
    isHome(name) ||
    hasSum(name) ||
    // "다온분식 인건비 30만원": no shop is hired by the day.
    (isWages(title) && isShop(name)) ||
    /^(?:알바|일용)|현장$/.test(name) ||
    isDriver(name, title) ||
    // 시청 주차, 국세청 부가세
    (isBill(title) && name.endsWith('청'));
  return isNobody ? '' : name;
}

/** 철거업체, 도배팀 */
const isAnyCrew = (name: string) =>
  /(?:업[체자]|팀)$/.test(name) && isTrade(name.replace(/(?:업[체자]|팀)$/, ''));

/** Who was paid for what the firm has spent, or is owed for it; else the client for whose job it was. */
export function paidFor(text: string, client: string): string {
  const isOwed = saysOwedByUs(text);
  const payout = payoutIn(text);
  if (payout && (!isMeal(text) || isWages(text))) return payout.payee;
  // "대박페인트 페인트 27만원 외상 하늘카페 현장": somebody is owed it, whomever it was bought for.
  const isNamed = isOwed || IS_HANDED_OVER.test(text) || hasInvoice(text);
  const payee = client && !isNamed ? namedPayee(text) : payeeIn(text);
  // "대성식당 점심 2만원", "편의점 생수 3천원": nobody asks later who that was.
  const isNoName =
    isDriver(payee, text) || (!isOwed && (isMeal(text) || isRetailer(payee) || isAnyCrew(payee)));
  return (!isNoName && payee) || client;
}
