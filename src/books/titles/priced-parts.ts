/** Which of a title's sums are items. Where that can't be told, there is none: a guess would be booked. */
import { type Amount, findAmounts } from '../../korean/money/amounts';
import { addUpTo } from '../../korean/money/breakdowns';
import { isBill } from '../../korean/own-costs';
import { verbsInNames } from '../../korean/own-verbs';
import type { Found } from '../../korean/read';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import {
  isAct,
  isGoodsWord,
  isLaid,
  isProductOrSpecWord,
  isSupply,
  isWorkWord,
} from '../../korean/trade-words';
import { COUNTER } from '../../korean/units';
import { findVerbs } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { sumOf } from '../rules/amounts';
import { isShop } from './new-client';
import { namesThingOf, unpaidNotesIn } from './payment-note';

/** A piece of a title that has one price. */
export interface PricedPart extends Span {
  price: Amount;
}

/** "베란다 확장 추가 350만원", "설계비 150만원 별도": not in what was agreed before. But 추가입금 is more money for it. */
export const IS_NEW_WORK =
  /(?<![가-힣])더\s?(?:달|해|만들|설치|놔|놓)|추가(?!\s?[입송수]금)|(?<!(?:VAT|부가세)\s?)별도|따로/i;

const STILL_OWED = String.raw`(?<![가-힣])(?:안|못)\s?(?:[줌줬]|주[심셨]|${wordsFor('came')})|${wordsFor('owed', 'credit', 'rest')}|못\s?받|남[은음았]`;
/** "전기이월 120만원", "작년 간판 80만원", "지난달 도배 35만원 아직 안 줌", but neither "작년 간판 수리 12만원" nor "작년 시안 8만원" */
export const EARLIER = String.raw`이월(?!\s?상품)|(?:재?작년|지난해|전년도?|\d년\s?전)(?!에?\s?(?:시안|디자인|단가))(?:에\s한)?\s?[가-힣]*(?=\s*(?:\d|$|못))|(?<![가-힣])(?:옛날|예전|예?전에|기존|지난\s?[달번주]|저번)(?=(?:(?!오늘|어제|방금|아까).)*(?:${STILL_OWED}))|(?<!\S)구\)`;
const OF_EARLIER_BOOKS = new RegExp(EARLIER);
/** It was billed then. */
export const isOldDebt = (title: string) => OF_EARLIER_BOOKS.test(title);
/** "간판 가격 5만원 올림", "배너 단가 3천원 내림": by how much a price changes is none. */
export const CHANGES_PRICE =
  /(?:가격|금액|단가|공임|[가-힣]값)[은는을를도]?\s+(?:\S+\s+){0,2}(?:올[리린림렸려]|내[리린림렸려]|낮[추춘춤췄]|인[상하](?![가-힣]{2}))/;
/** What remains to be paid of a job in the books, and what the firm itself pays: "잔금 20만원", "직원 월급 250만원". */
const NO_SALE = new RegExp(
  [
    `${wordsFor('deposit', 'rest', 'owed')}|밀린|이월(?!\\s?상품)|보증금|수금|환불|납부|지급|매입|(?<!출)입고(?![가-힣])`,
    // 세금환급 배너 is for a tax office.
    String.raw`환급(?:함|예정|완료|해\s?[줌준줘드]\S*)?\s*$`,
    // "폐기물 버리는데 9만원" is what it has cost.
    '(?<![가-힣]*[했됐갔왔샀줬았었났])(?<=[가-힣])는데(?=\\s*$)',
    // 구매고객 안내판 is a sign.
    '(?<!공동)구[매입](?:비|함|하기|완료)?(?![가-힣])',
    // 변경계약 4700만원, 200만원 증액: the job is in the books with its first price.
    CHANGES_PRICE.source,
    '변경\\s?계약|계약(?:\\s?금액)?\\s?변경|(?<![가-힣])(?:증액|감액)(?![가-힣]*[판수])',
    '(?:자재비|재료비)(?!\\s*(?:별도|포함))|자재대|(?<![가-힣])(?:사기|사러|사야|사\\s?[옴온줌줬]|사\\s?드[림렸]\\S*|삼(?=\\s*$)|샀(?:음|다|어)|썼(?:음|다|어)|씀|불렀(?:음|다|어))(?![가-힣])',
    // Lent or borrowed
    '빌(?:려|린|림)|(?<![가-힣])꿔',
    // What the firm has broken: "유리 깨먹음 변상 15만원"
    '(?:변상|배상|손해)(?![가-힣])',
  ].join('|'),
);
export const isNoSale = (words: string) => NO_SALE.test(words) || isBill(words);

/** 보내줌, 깎아줌: money and things are handed over so, where 달아줌 is work. */
const withoutHandingOver = (text: string) =>
  wordsLeft(
    text,
    findVerbs(text).filter(({ verb }) =>
      ['pay', 'refund', 'discount', 'buy', 'send', 'receive'].includes(verb),
    ),
  );

/** "대성전기 블라인드 달아달래", "고쳐주기로 함": whoever asks for work buys it, where 30만원에 해주기로 names a price alone. */
export const asksForWork = (text: string) =>
  /[아어해려여쳐워와꿔]\s?(?:달(?:래|라|란)|줘야|(?<!에\s?해\s?)주기로)/.test(withoutHandingOver(text));

/** 갈아줌, 지워줬다, 해주고, 쏴드림: a verb ends in one of these vowels before 주다. */
const DONE_FOR = new RegExp(
  '[\u1161\u1162\u1165\u1167\u116a\u116f](?:줌|줬|주고|드림|드렸|드리고)'.normalize('NFD'),
);
/** "행복부동산 창문글씨 지워줌 3만": what was done for somebody is sold. */
export const tellsOfWork = (text: string): boolean =>
  DONE_FOR.test(
    withoutHandingOver(text.replace(/(?<=[아어해려여쳐워와꿔]) (?=[줌줬주드])/g, '')).normalize('NFD'),
  );

/** "간판 미확정 300만원", but "설치일 미정 300만원" leaves something else open. */
const UNSETTLED = String.raw`(?<!(?:날짜|일정|시간|[가-힣]일|장소|색상?|디자인|문구|사이즈)[은는]?\s?)${wordsFor('unsettled')}`;
/** "간판 80만원 불렀음", "시트 12만 얘기해둠": so much was asked for it, and nobody has said yes. */
const WAS_ASKED =
  /\d[\d,.]*\s?[천백십만]*\s?원?(?:에|으로|이?라고|정도)?\s(?:불[렀러]|부름|(?:얘기|이야기|말씀?|제시|제안)\s?(?:[했함]|해\s?[놨놓둠뒀]|드[렸림]))/;
const IS_UNSETTLED = new RegExp(String.raw`(?<![가-힣])${UNSETTLED}(?=\s*₩?\d)`);
/** "하늘카페 간판 견적 95만원": nobody has agreed on it yet. 견적대로 시공 and 견적 확정 are orders, and a 견적실 is a room. */
export const namesOffer = (work: string): boolean =>
  /견적(?!실|\s?(?:서\s?)?(?:대로|확정|승인|수락|통과|계약|합의))/.test(work) ||
  IS_UNSETTLED.test(work) ||
  (WAS_ASKED.test(work) && namesThing(work));

/** "행복빌라 302호 30만원 입금" says for which flat, and may pay an older job there. */
const IS_DOOR = /^B?\d+(?:동|호|층)실?$/;
export const hasProduct = (words: string) =>
  words
    .split(/[\s/,|·-]+/)
    .some(
      (word) =>
        /[\p{L}\d]/u.test(word) && !IS_DOOR.test(word) && (isProductOrSpecWord(word) || isWorkWord(word)),
    );

/** A thing that is made, and not only what is done with one: "350만원 오후 설치" says nothing new. */
export const namesThing = (words: string) =>
  words.split(/[\s/,|·-]+/).some((word) => /^\p{L}/u.test(word) && isProductOrSpecWord(word) && !isAct(word));

const COUNTED = /(\p{L}+)\s?\d[\d,]*[천만]?\s?(?:개|장|매|부|권|벌|종|창|폭|박스|EA)(?!\p{L})/giu;
/** "쿠폰 500장 8만원 입금완료": what is counted by the piece is goods, unless it is a shop's name or pays for them. */
const countsGoods = (words: string) =>
  [...words.matchAll(COUNTED)].some(([, word = '']) => !isShop(word) && !/어음|수표|상품권/.test(word));

export const namesGoods = (words: string) => hasProduct(words) || words.split(/\s+/).some(isSupply);

/** "인테리어 3000만원 계약금 900만원 입금": what is paid in parts is work, whatever it is called. */
const HAS_PARTS = new RegExp(wordsFor('deposit', 'stage'));
/** "2차 기성 2000만원 입금": what comes in for a stage was billed before. */
const PAYS_STAGE = new RegExp(`${wordsFor('stage')}(?![가-힣]).*${wordsFor('transfer', 'came')}`);

const IS_ABOUT_MONEY = new RegExp(
  String.raw`계산서|대금|\d-\d+-\d{5}|${wordsFor('transfer', 'advanceIn')}|받[기으을]|보내[기야]|갚|(?<![가-힣])(?:깔[린아려]|쌓인|남은|외상\s?장부|${wordsFor('means')}(?:으?로)?(?![가-힣]))`,
);
/** "하늘카페 50만원 입금" is money that came in; "현수막 5만원 입금완료" is a sale as well. */
const isOnlyMoney = (words: string) =>
  IS_ABOUT_MONEY.test(words) || findVerbs(words).some(({ verb }) => verb === 'receive' || verb === 'pay');

/**
 * What is said right before and behind a sum that nobody has agreed on, or not as the price of this job. "100만원 (무상 A/S
 * 1년)" says something else.
 */
const OPEN_BEFORE = new RegExp(
  String.raw`(?<![가-힣])(?:[가-힣]{1,3}(?<![식성서본])당|${UNSETTLED}|약|대략|예상|[가-힣]{0,4}[입투개]찰(?:\s?(?:금액|가격?))?|(?:기초|추정|예정)\s?(?:금액|가격?)|(?:타|경쟁)\s?업체|원래|정가|작년에?|저번에?|지난번에?|하루|시급|일급|주급|끝(?:자리|전|다리)|단수|(?:무료|무상|서비스|공짜)(?:로)?(?:\s?(?:해\s?[줌준줬]\S*|A\/?S|수리|보수|교체|점검))?\s*\(?)\s*$`,
);
const OPEN_WITHIN = /(?:정도|쯤|가량|내외|안팎|대|선)(?:에|으로|로)?$/;
/** "간판 1천5백" and "간판 1천5" are 15 million, "스티커 5천" a number of them or their price. */
export const isShortened = (said: string, { per, value }: Amount) =>
  !per && value < 10_000 && /[천백]\d?$/.test(said);
const isUnsettled = (title: string, amount: Amount, { start, end } = amount) =>
  OPEN_BEFORE.test(title.slice(0, start)) || OPEN_WITHIN.test(title.slice(start, end));
/** "간판 280 철거 40만원" has two prices, of which one lacks its 만. */
const BARE_PRICE = /(?<=[가-힣]\s*)(?<![\d,.])(?!20\d\d)\d{2,4}(?:에서\s*$|\s+(?=[가-힣]))/;
/** What may stand between a price and the same price again: "개당 3만원씩 해서 6만원". */
const NO_NAME = /^(?:[^\p{L}]|씩|에|이면|이니까?|해서|하면|도합|합(?:계|쳐서?|해)?|다|모두|전부|전체)*$/u;

/** "2개 6만원 (개당 3만원)" says one price twice, "5장 장당 4만원, 배너 20만원" two that happen to fit. */
export function isSaidTwice(
  title: string,
  spans: readonly Found[],
  [one, other, ...more]: readonly Amount[],
): boolean {
  if (!one || !other || more.length || !one.per === !other.per) return false;
  if (!NO_NAME.test(wordsLeft(title, spans).slice(one.end, other.start))) return false;
  const [piece, sum] = one.per ? [one, other] : [other, one];
  return spans.some((span) => span.kind === 'quantity' && span.value * piece.value === sum.value);
}

const isItem = (word: string) =>
  word !== '' && ((isProductOrSpecWord(word) && !isGoodsWord(word)) || isWorkWord(word) || isLaid(word));

/** "도배 120만원 장판 80만원": each item begins right behind the price before it, or with a sign. Else nothing. */
function partsOf(title: string, spans: readonly Found[], prices: readonly Amount[]): PricedPart[] {
  const words = wordsLeft(title, spans);
  const starts = prices.map(({ start }, at) => {
    const former = prices[at - 1]?.end ?? 0;
    const between = words.slice(former, start);
    const [, first = ''] = /^\s*[+,/·*x×]?\s*([^(\s]*)/.exec(between)!;
    if (at && !isItem(first)) return undefined;
    // "간판 30만원 설치 포함, 배너 5만원"
    return at && former + Math.max(0, between.search(/[+,/]/));
  });
  const isNamed = namesGoods(words.slice(0, prices[0]!.start)) && !starts.includes(undefined);
  if (!isNamed || addUpTo(prices[0]!, prices.slice(1))) return [];
  return prices.map((price, at) => ({
    kind: 'part',
    start: starts[at]!,
    end: starts[at + 1] ?? title.length,
    price,
  }));
}

/**
 * The items' places in a title with their prices. Nothing when a figure remains whose meaning is open. `isWork` says that the
 * title names work, whatever its words.
 */
export function pricedParts(title: string, spans: readonly Found[], isWork = false): PricedPart[] {
  const amounts = spans.filter((span): span is Amount => span.kind === 'amount');
  const whole = (price: Amount): PricedPart => ({ kind: 'part', start: 0, end: title.length, price });
  const hasGoods = hasProduct(wordsLeft(title, spans)) || countsGoods(title);
  // "현수막 15만원 외상" is sold on credit, "간판 미수 8만원" and "간판 잔금 8만원 미수" are what remains of a sale.
  const isRest = amounts.some(({ role, start }) => role === 'balance' && !/^[\d₩]/.test(title.slice(start)));
  const unpaid = hasGoods && !isRest ? unpaidNotesIn(title, amounts) : [];
  const isOnCredit = unpaid.length > 0 || (hasGoods && /외상(?!값|\s*받기(?!로))/.test(title));
  const isAsked = asksForWork(title);
  const isOfWork = isWork || isAsked || hasGoods || tellsOfWork(title) || HAS_PARTS.test(title);
  const words = wordsLeft(title, [...amounts, ...unpaid]);
  // 금 매입 배너 is sold.
  if (
    (!isAsked && isNoSale(wordsLeft(words, verbsInNames(words)))) ||
    PAYS_STAGE.test(words) ||
    (!isOfWork && isOnlyMoney(words))
  )
    return [];
  if (namesOffer(words) || isOldDebt(title)) return [];

  // A total holds over the other figures, wherever it stands.
  const [total, ...others] = amounts.filter(({ role }) => role === 'total');
  // "추가 70만원 (총 3270만원)": most of it is in the books already.
  const isAdded = amounts.length > 1 && /추가/.test(title);
  // "총 280만원인데 어제 100만원 받음"
  const next = amounts.find(({ start }) => total && start >= total.end);
  if (next && !next.role && !next.per && !namesThingOf(title.slice(total!.end, next.start))) return [];
  if (total) return isAdded || others.some(({ value }) => value !== total.value) ? [] : [whole(total)];

  const prices = amounts.filter(
    ({ isBare, role }) =>
      !isBare &&
      !['deposit', 'cost', 'vat', 'included'].includes(role ?? '') &&
      (role !== 'balance' || isOnCredit),
  );
  const isOpen = (price: Amount) =>
    price.role === 'limit' || price.role === 'discount' || price.value <= 0 || isUnsettled(title, price);
  const [first] = prices;
  if (!first || prices.some(isOpen)) return [];
  // The 3천 of "1억2천 계약금 3천"
  if (amounts.some((amount) => isShortened(title.slice(amount.start, amount.end), amount))) return [];
  const before = wordsLeft(title, spans).slice(0, first.start);
  const bare = BARE_PRICE.exec(before);
  if (bare && hasProduct(before.slice(0, bare.index))) return [];
  if (!prices[1]) return [whole(first)];
  return isSaidTwice(title, spans, prices)
    ? [whole(prices.find(({ per }) => per)!)]
    : partsOf(title, spans, prices);
}

const COUNT = String.raw`\d+\s?${COUNTER}`;
const CHANGES_ORDER = new RegExp(
  String.raw`${COUNT}\s?(?:→|[-=]+>|에서|말고)\s?${COUNT}|${COUNT}(?:으로|로)\s?(?:변경|바꿔|바꾸|수정|늘려|줄여)`,
  'i',
);
/** "메뉴판 3장으로 변경, 총 225,000원": what was ordered before costs that now. But "2장→3장 25,000원 추가" costs so much more. */
export const changesOrder = (title: string): boolean => CHANGES_ORDER.test(title) && !/추가/.test(title);

/** 재료비, 외주, 모듈값, 부품대 */
const COST = `(?<![가-힣])(?:${wordsFor('materialCost', 'labour', 'outsourced')}|${wordsFor('material', 'stock', 'goods')}(?:값|대))`;
const LABEL = new RegExp(`${COST}[는은]?\\s*[:：]?\\s*$`);
/** 자재값 70만원 들어감 */
const WAS_SPENT = /^\s?(?:들었|들어[갔감]|나[갔감]|썼|씀)[가-힣]*/;
export const saysSpent = (text: string) =>
  findAmounts(text).some(({ end }) => WAS_SPENT.test(text.slice(end)));
const isPrice = ({ role, isBare }: Amount) => !isBare && (role === undefined || role === 'total');

/** Nothing when the title names no other price: of "목공 인건비 80만원" that is what was sold. */
function ownCosts(title: string): Amount[] {
  const sums = findAmounts(title).map((sum): Amount => {
    const label = isPrice(sum) && LABEL.exec(title.slice(0, sum.start));
    const end = sum.end + (WAS_SPENT.exec(title.slice(sum.end))?.[0].length ?? 0);
    return label ? { ...sum, role: 'cost', start: label.index, end } : sum;
  });
  return sums.some(isPrice) ? sums.filter(({ role }) => role === 'cost') : [];
}

/** Where they stand, each with the comma before it: "간판 165만원, 재료비 60만원" keeps none. */
export const ownCostsIn = (title: string): Span[] =>
  ownCosts(title).map((cost) => ({ ...cost, start: title.slice(0, cost.start).search(/[\s,/+]*$/) }));

/** Of "간판 110만원 마진 20만원" nothing: that is what the firm earns. */
export const sumOfOwnCosts = (title: string) =>
  sumOf(
    ownCosts(title).filter(({ start }) => !title.startsWith('마진', start)),
    ({ value }) => value,
  );
