/** What a sentence books in the ledger: which kind of entry, for what, how much and when. */

import { areCarriedOver, isWages } from '../../books/documents/carry-over';
import { isLength } from '../../books/titles/appointment';
import { hasProduct, isBill } from '../../books/titles/priced-parts';
import { LENGTH } from '../../books/titles/title-items';
import type { Amount } from '../../korean/amounts';
import type { DaySpan } from '../../korean/days';
import { withoutLegalForm } from '../../korean/parties';
import type { Quantity } from '../../korean/quantities';
import type { Span } from '../../korean/span';
import { withoutSpans } from '../../korean/text';
import {
  BRANCH_SUFFIX_REGEX,
  GOODS,
  isBoughtAt,
  isMaterial,
  isProductOrSpecWord,
  isProductWord,
  isStock,
  isSupply,
  PERSON,
} from '../../korean/trade-words';
import type { Verb, VerbSpan } from '../../korean/verbs';
import type { AiLedgerSpec, EntryType } from '../types';
import { type Facts, isWord, type Sense } from './facts';
import type { Reading } from './reading';
import { asWork, workDoneIn } from './work-done';

export const DEFAULT_ITEMS: Record<EntryType, string> = {
  sales: '출고·납품',
  purchase: '자재·외주 매입',
  collection: '외상매출 대금 입금',
  payment: '외상매입 대금 지급',
  prepaid_in: '선입금 (선수금)',
  prepaid_out: '선지급금 (선급금)',
};

// ---- which kind of entry

interface Signs {
  text: string;
  has: (...senses: Sense[]) => boolean;
  did: (...verbs: Verb[]) => boolean;
  /** The party has only ever sold to the firm. */
  isVendor: boolean;
  /** 대림타일 타일 of a shop that has never bought from the firm, what somebody was hired for, a supplier’s material. */
  isSuppliersGoods: boolean;
  /** The party has a job, perhaps a planned one, that isn't paid. */
  hasOpenSale: boolean;
  /** 하늘카페에서, 하늘카페가: the party did what is told. */
  isByParty: boolean;
  /** 새봄분식에서 30만원 보냈어, of somebody whom the books don't know yet. */
  isFromNewcomer: boolean;
  /** 종로타일에서 자재 샀어: the firm did. 하늘카페에서 현수막 주문했어, 구매했어: the client did. */
  isBoughtThere: boolean;
  /** 종로타일에, 김목수한테: where money goes. */
  isToParty: boolean;
  /** 주유, 식대, 주차비: no customer pays for that. */
  isOwnCost: boolean;
  /** 현수막값 6만원 줬어, 20만원 보내줬어, of a client who owes for work and is owed nothing: the client paid. */
  isForWork: boolean;
  /** A sign or a print is named besides the party, who may be called 삼원아크릴. */
  isForProduct: boolean;
  /** Things were named, and not only money. */
  hasGoods: boolean;
  /** The last verb, which says what is to be booked: 매출 5만원 입금 처리해줘. */
  last: Verb | undefined;
}

interface Kind {
  type: EntryType;
  when: (signs: Signs) => boolean;
  /** Nothing else can be meant. */
  isPlain: (signs: Signs) => boolean;
}

/** Unlike 입금, which is said of both directions. */
export const ARRIVES = /받|수금|들어|드러/;

const SENT = /(?<![가-힣])(?:보[냈냄]|부[쳤침]|(?:송금|이체)\s?[했함])/;

/** 통장에 넣었대: told as done, and no order. */
const PUT_IN = /넣(?:었|음(?![가-힣])|으[셨심]|어\s?(?:줬|줌|주[셨심]))/;

/** 주고 갔어, 주더라: nobody says that of himself. */
export const SAID_OF_OTHERS =
  /(?<![가-힣])(?:(?:주|갚|내|보내|[계정]산하)고\s?(?:갔|감)|(?:주|갚|보내)(?:더[라군]|네))/;
const PAID_AND_CAME = /(?<![가-힣])(?:주|드리|갚|내|보내|부치)고\s?(?:왔|옴)/;

/** 배너 5만원 외상으로 줬어: things were given, and no money. */
const GAVE_ON_CREDIT = /외상(?:으로)?\s?(?:줬|줌|주고|드[렸림]|보[냈냄])/;
/** 메뉴판 5만원 나갔어 */
const WENT_OUT = /(?<![가-힣])나[갔감]/;
/** 결제했어, 카드 긁음: said of who buys. Money that is owed is sent or given as well. */
export const PAID_IN_SHOP = /결[제재]|긁|카드/;
const SETTLED = /결제|갚|긁|[계정]산/;

/** 타일 45만원 외상으로 가져왔어: what a client takes away is 가져갔어. */
export const TOOK_HERE = /(?<![가-힣])(?:가져|갖고|가지고|들고|떼|실어)\s?[왔옴온]/;

/** What a job costs the firm: 자재값, 인건비, 하청 준 거 */
export const OWN_COST = /(?<![가-힣])(?:부?자재|재료|인건비|노임|품값|(?:하청|외주)(?:을|를)?\s?(?:준|맡긴))/;

/** 정전기공사 외주비 550만원 외상: whoever isn't a client is owed that. */
const HIRED = /(?<![가-힣])(?:외주|하도급|하청|용역)(?:비|대금|공사비)?(?![가-힣])/;

/** Money that came or went, in words that are said of other things too. */
export const tellsOfMoney = ({ text, facts }: Reading) =>
  facts.amounts.length === 1 && (facts.senses.has('came') || PUT_IN.test(text));

/** 사장님 오셔서 200만원 받아가셨어 */
const TAKEN_AWAY = /(?<![가-힣])(?:받아|가져)\s?[가갔감]/;

/** 50만원 외상: somebody owes it to somebody. */
const SOMEBODY_OWES: Kind = {
  type: 'sales',
  when: ({ has }) => has('debt', 'credit', 'book'),
  isPlain: () => true,
};

/** The first row that fits. */
const KINDS: readonly Kind[] = [
  {
    type: 'payment',
    when: ({ text, hasGoods, isVendor }) => isVendor && !hasGoods && TAKEN_AWAY.test(text),
    isPlain: () => false,
  },
  { type: 'prepaid_out', when: ({ has }) => has('advanceOut'), isPlain: () => true },
  {
    type: 'prepaid_out',
    when: ({ has, isVendor, text }) => has('advance', 'part') && (isVendor || /매입|외주|자재/.test(text)),
    isPlain: ({ has }) => !has('part'),
  },
  // 중도금 300만원 받음: it pays the job that is in the books.
  {
    type: 'collection',
    when: ({ has, hasOpenSale }) => has('part') && !has('advance') && hasOpenSale,
    isPlain: () => false,
  },
  // 하늘가구에 계약금 50만원 보냈어. 보내줬어 is said of who sent it to the firm.
  {
    type: 'prepaid_out',
    when: ({ has, did, isByParty, isToParty, text }) =>
      has('advance', 'part') && did('pay') && !isByParty && (isToParty || SENT.test(text)),
    isPlain: () => false,
  },
  {
    type: 'prepaid_in',
    when: ({ has }) => has('advance', 'part'),
    isPlain: ({ has, did }) => !has('part') && !did('pay'),
  },
  {
    type: 'collection',
    when: ({ has, last }) => has('sale') && last === 'receive',
    isPlain: () => false,
  },
  {
    type: 'sales',
    when: ({ has, did }) => has('sale') || did('sell'),
    // Money that has come may be for this sale, or the payment of an older one.
    isPlain: ({ has, did, isVendor }) =>
      !isVendor && !has('purchase') && !did('buy') && (has('paid') || !did('receive', 'pay')),
  },
  {
    type: 'sales',
    when: ({ has, did, hasGoods, isVendor, isOwnCost, isForProduct, text }) =>
      did('pay') &&
      hasGoods &&
      !isVendor &&
      !isOwnCost &&
      ((has('credit') && GAVE_ON_CREDIT.test(text)) || (WENT_OUT.test(text) && isForProduct)),
    isPlain: () => false,
  },
  // 하늘카페에서 현수막을 주문했어
  {
    type: 'sales',
    when: ({ did, isByParty, isBoughtThere, isVendor }) =>
      did('buy') && isByParty && !isBoughtThere && !isVendor,
    isPlain: () => false,
  },
  {
    type: 'purchase',
    when: ({ has, did }) => has('purchase') || did('buy'),
    isPlain: ({ has, did }) => has('paid') || !did('receive', 'pay'),
  },
  {
    type: 'purchase',
    // 하늘카페에서 외상값 가져왔어 is money.
    when: ({ has, hasGoods, isByParty, text }) =>
      (isByParty ? hasGoods && !has('debt') : has('credit')) && TOOK_HERE.test(text),
    isPlain: () => false,
  },
  // 도배 하청 준 거 80만원 입금했어
  {
    type: 'payment',
    when: ({ did, isOwnCost, isByParty, text }) =>
      isOwnCost && !isByParty && did('receive') && /(?:입금|송금)[했함]/.test(text) && /하청|외주/.test(text),
    isPlain: () => false,
  },
  // 대한아크릴에 20만원 넣었어
  {
    type: 'payment',
    when: ({ has, hasGoods, isVendor, isToParty, text }) =>
      PUT_IN.test(text) && (isVendor || isToParty) && !hasGoods && !has('book', 'calendar'),
    isPlain: () => false,
  },
  // 외상 40만원 갚고 왔어: who comes back has paid; 주고 갔어 is said of others.
  {
    type: 'payment',
    when: ({ text }) => PAID_AND_CAME.test(text),
    isPlain: () => false,
  },
  // 송금 20만원 왔어, 20만원 넣어주셨어
  {
    type: 'collection',
    when: ({ has, hasGoods, isVendor, text }) =>
      ((has('came') && !isVendor) || PUT_IN.test(text)) && !hasGoods && !has('book', 'calendar'),
    isPlain: () => false,
  },
  // 대한아크릴 아크릴 10장 들어왔어 33만원
  {
    type: 'purchase',
    when: ({ did, isVendor, hasGoods, text }) => isVendor && hasGoods && did('receive') && ARRIVES.test(text),
    isPlain: () => false,
  },
  // 한샘에서 싱크대 들어왔어 210만원; but 현수막 5만원 들어왔어 is money.
  {
    type: 'purchase',
    when: ({ isByParty, isFromNewcomer, hasOpenSale, text }) =>
      (isByParty || isFromNewcomer) &&
      !hasOpenSale &&
      isTradeWord(/(\S+?)[이가은는]?\s들어\s?[왔옴온]/.exec(text)?.[1] ?? '없음'),
    isPlain: () => false,
  },
  // To a vendor money goes: 대한아크릴에 30만원 입금했어. 하늘카페에 입금 처리해줘 may name whose account is settled.
  {
    type: 'payment',
    when: ({ did, isVendor, isToParty, hasOpenSale, last, text }) =>
      (isVendor || (isToParty && !hasOpenSale && last === 'receive' && !text.includes('처리'))) &&
      did('receive') &&
      !ARRIVES.test(text),
    isPlain: () => false,
  },
  // 대한아크릴에서 아크릴 20만원 보내줬어
  {
    type: 'purchase',
    when: ({ did, isVendor, isByParty, hasGoods, text }) =>
      isVendor && isByParty && hasGoods && did('pay') && !PAID_IN_SHOP.test(text),
    isPlain: () => false,
  },
  // 대한아크릴에서 수금 와서 40만원 줬어
  {
    type: 'payment',
    when: ({ did, isVendor, last }) => isVendor && did('receive') && last === 'pay',
    isPlain: () => false,
  },
  {
    type: 'collection',
    when: ({ did, isByParty, isFromNewcomer, isVendor, text }) =>
      did('receive') ||
      (did('pay') && (isByParty || isFromNewcomer) && !(isVendor && PAID_IN_SHOP.test(text))),
    isPlain: ({ did }) => !did('pay'),
  },
  // 하늘카페 외상값 갚았어, 카드로 결제했어: the client did, most likely. 주유 7만원 카드로 결제: the firm itself.
  {
    type: 'collection',
    when: ({ did, has, isVendor, isToParty, isOwnCost, isForWork, isForProduct, text }) =>
      did('pay') &&
      !isVendor &&
      !isToParty &&
      !isOwnCost &&
      (isForWork ||
        has('debt', 'credit') ||
        SETTLED.test(text) ||
        // 현수막 5만원 이체 완료
        (isForProduct && /이체\s?(?:완료|됨|됐|했|함)/.test(text))),
    isPlain: () => false,
  },
  { type: 'payment', when: ({ did }) => did('pay'), isPlain: () => true },
  // 미수금 30만원 처리해줘: it was paid, most likely.
  {
    type: 'payment',
    when: ({ has, did, isVendor }) =>
      (has('payable') || (isVendor && has('debt', 'credit'))) && did('handle', 'finish'),
    isPlain: () => false,
  },
  {
    type: 'collection',
    when: ({ has, did }) => has('debt', 'credit') && did('handle', 'finish'),
    isPlain: () => false,
  },
  {
    type: 'purchase',
    when: ({ has, isVendor, isSuppliersGoods }) =>
      has('payable') || (isVendor && has('debt', 'credit', 'book')) || (isSuppliersGoods && has('credit')),
    isPlain: () => false,
  },
  // 장부 적어줘 미소치과 현금 30만원
  {
    type: 'collection',
    when: ({ has, hasGoods, hasOpenSale }) => has('paid') && has('book') && !hasGoods && hasOpenSale,
    isPlain: () => false,
  },
  SOMEBODY_OWES,
];

// ---- what for

/** 송정리 이장님이 5만원 줬어: somebody of the party did. */
const BY_PERSON = /(?:[님씨](?:이|가|께서)|께서)(?=\s)/;
/** 내가, 우리가; 같이 names nobody, and 제일스카이 ends so by itself. */
const NOT_OF_PARTY = /^(?:(?:내|제|우리|저희|같|많|없|높|길|넓|깊)[이가]|\S*스카이)$/;
/** 간호사가, 김과장이; 오셔서, 주고 가셨어: nobody speaks like that of himself. */
const isSomebody = (span: Span) =>
  isWord(span) &&
  !span.sense &&
  (/[가-힣](?:셔서|셨\S*|시고|시면서)$/.test(span.text) ||
    (/[가-힣][이가]$/.test(span.text) &&
      !NOT_OF_PARTY.test(span.text) &&
      !isTradeWord(span.text) &&
      !isTradeWord(span.text.slice(0, -1))));

/** 현수막값, but not 자재값, which the firm pays for its client's site. */
function isPriceOfProduct(word: string): boolean {
  const [, product = ''] = /^(.+)값[을은]?$/.exec(word) ?? [];
  return isProductWord(product) && !GOODS.test(product);
}

/** 실리콘, but not 자재값 and 공사비, which stand for money. */
export const thingsIn = ({ name, unread }: Goods) =>
  [...name.split(' '), ...unread].filter(
    (word) => word && !/(?:[값비대금분치]|^\d\S*)$/.test(word) && !GOODS.test(word) && !isCircumstance(word),
  );

/** 들렀더니, 가서, 토스로, 김과장: how it came about, and nothing that was paid for. */
const isCircumstance = (word: string) =>
  PERSON.test(word) || (/(?:더니|다가|니까|[가-힣]서|[가-힣]로)$/.test(word) && !isTradeWord(word));

/** 단말기로, but not 고속도로 톨비 */
const isMeans = (word: string) => /[가-힣]{2}로$/.test(word) && !isTradeWord(word);

const isVerb = (span: Span): span is VerbSpan => span.kind === 'verb';
/** 현수막, 600x900, 3장, 시공, 불 안 들어오는 */
const isGoods = (span: Span) =>
  (isWord(span) && !span.sense) ||
  ['size', 'quantity'].includes(span.kind) ||
  (isVerb(span) && (span.mood === 'modifier' || (span.mood === 'noun' && span.verb === 'work')));

/** 매입, 매출, 구매, 추가 */
const isBooking = (span: Span) =>
  isWord(span)
    ? span.sense === 'purchase' || span.sense === 'sale'
    : isVerb(span) && (MOVES.includes(span.verb) || span.verb === 'add');

export const MATERIAL =
  /^(?:자재|외주|재료|원단|부자재|운반|배송|택배|시공|인건|수리|작업|설치|제작|디자인|설비|전기)(?:비|대|비용)?$/;
/** Also 현수막값 and 간판값을, which are paid. */
export function isTradeWord(word: string): boolean {
  const what = word.replace(/(?<=..)값(?:을|으로)?$/, '');
  return isProductOrSpecWord(what) || isSupply(what) || MATERIAL.test(what);
}

export interface Goods {
  name: string;
  /** The first word, which may as well be the name of somebody new. */
  first: string;
  /** Words that may be goods as well as anything else. */
  unread: string[];
  /** 5월 행사 현수막: the month is part of the name, and no day of the books. */
  hasDay: boolean;
}

/** Words that stand together and end in one of the trade are goods, whatever they are: 불 안 들어오는 간판 수리. */
export function goodsOf(text: string, { spans, days, amounts }: Facts, counted?: Quantity): Goods {
  const isLabel = (span: Span, next?: Span) =>
    next !== undefined &&
    isWord(next) &&
    !next.sense &&
    days.some((day) => day === span && (day.isNamed || day.from !== day.to));
  const runs: Span[][] = [];
  let isOpen = false;
  spans.forEach((span, index) => {
    const belongs = isGoods(span) || isLabel(span, spans[index + 1]);
    if (belongs && isOpen) runs.at(-1)!.push(span);
    else if (belongs) runs.push([span]);
    isOpen = belongs;
  });
  const ordered = spans.find((span) => isVerb(span) && span.mood === 'order')?.start ?? text.length;
  const slice = ({ start, end }: Span) => text.slice(start, end);
  const wordsOf = (run: readonly Span[]) => run.filter((span) => isWord(span) || isVerb(span));
  const isKnown = (run: readonly Span[]) => {
    const last = wordsOf(run).at(-1);
    return run[0]!.start < ordered && (!last || isVerb(last) || isTradeWord(slice(last)));
  };
  const unread = runs.flatMap((run) => (isKnown(run) ? [] : wordsOf(run).map(slice)));
  const all = runs.flat();
  // Where goods stand: before their price, with at most the word that books them between: 아크릴판 매입 44만원.
  const isPriced = (run: readonly Span[]) => {
    const last = run.at(-1)!;
    const next = spans.slice(spans.indexOf(last) + 1).find((span) => !isBooking(span));
    return next?.kind === 'amount' && !BRANCH_SUFFIX_REGEX.test(slice(last));
  };
  const lasts = new Set(runs.map((run) => run.at(-1)));
  const named = runs
    .filter((run) => isKnown(run) || isPriced(run))
    .flat()
    // The 3 of "5만원*3" is no name.
    .filter((span) => span !== counted && (span.kind !== 'quantity' || /\D/.test(slice(span))))
    // 카드 단말기로 35만원, 45만원 결제하고 나머지는
    .filter(
      (span) =>
        !isWord(span) ||
        !(/^(?:나머지|잔금)[은는]$/.test(span.text) || (lasts.has(span) && isMeans(span.text))),
    );
  // It was read as a part of its sum.
  const wage = amounts.some((amount) => slice(amount).startsWith('일당')) ? ['일당'] : [];
  // 설비 박사장 is called by his trade and his name.
  const [start, next] = all;
  const isTrade =
    start &&
    next &&
    isWord(start) &&
    (isTradeWord(slice(start)) || /^(?:목수|도배사|미장|보조|인부|[가-힣]{1,3}공)$/.test(slice(start))) &&
    (PERSON.test(slice(next)) || /^[가-힣]{1,3}씨$/.test(slice(next)));
  const whom = isTrade ? next : start;
  return {
    name: [...named.map(slice), ...wage].join(' '),
    first: whom && isWord(whom) ? slice(whom) : '',
    unread,
    hasDay: all.some((span) => span.kind === 'day'),
  };
}

// ---- how much

interface Sum {
  amount: number;
  qty: number;
  /** Where the quantity stands, which has a column of its own on paper. */
  counted?: Quantity | undefined;
  isPlain: boolean;
}

/** Above it, a typing error is likelier than the sum. */
const MOST_AT_ONCE = 100_000_000;

/** 하루 25만원씩 */
const ONE_DAY = /(?<![가-힣])하루(?![가-힣])/;

/** The one sum that is meant; nothing when there are several. */
export function sumIn(text: string, { amounts, quantities }: Facts): Sum | undefined {
  const all = amounts.filter(({ role }) => role !== 'vat');
  // A bank's message ends with what is in the account. "배너 3만원 미수" is a sale of its own.
  const moved = all.filter(
    ({ role, start, end }, at) =>
      role !== 'balance' ||
      // 30만원 받았고 잔금 70만원 받음
      /^\s*(?:도|은|을)?\s*(?:받[았음아]|들어[왔옴])/.test(text.slice(end)) ||
      (at > 0 &&
        text
          .slice(all[at - 1]!.end, start)
          .split(/\s+/)
          .some((word) => word && isTradeWord(word))),
  );
  const sums = moved.length ? moved : all;
  const [first, second] = sums;
  // 50만원 중 20만원
  const isPart = sums.length === 2 && /^\s*중(?:에서?)?\s*$/.test(text.slice(first!.end, second!.start));
  const sum: Amount | undefined = isPart ? second : sums.length === 1 ? first : undefined;
  if (!sum || sum.value <= 0) return undefined;
  const fitting = quantities.filter(({ measure }) => measure === (sum.per ?? '개'));
  const counted = sum.per && !fitting[0] && !quantities[1] ? quantities : fitting;
  // 박반장 일당 18만원 is for one day.
  const isOneDay = sum.per === '일' && !quantities.length;
  // 일당 25만원 3일
  const isPerDay = sum.per === '일' && quantities.length === 1 && quantities[0]!.measure === '일';
  // "2명 이틀 25만원씩": the price of what, and how often?
  const isUnclear = (!counted[0] && !isOneDay) || LENGTH.test(text.replace(ONE_DAY, ''));
  if (sum.per && !isPerDay && isUnclear) return undefined;
  const count = counted[0]?.value ?? 1;
  const qty = Number.isInteger(count) && count <= 9999 ? count : 1;
  return {
    amount: sum.per ? Math.round(sum.value * count) : sum.value,
    qty,
    counted: qty > 1 ? counted[0] : undefined,
    isPlain:
      !isPart &&
      !sum.per &&
      // 1 50만원, and 3천, which may be 3천만
      !/\d\s+\d|^[^만억]*천$/.test(text.slice(sum.start, sum.end).trim()) &&
      !sum.isBare &&
      counted.length <= 1 &&
      sum.value < MOST_AT_ONCE &&
      !['discount', 'limit', 'cost'].includes(sum.role ?? '') &&
      // 12만원 3장 may be the price of one or of all.
      !counted.some(({ start, value }) => start > sum.start && value > 1),
  };
}

// ---- the entry

export const MOVES: readonly Verb[] = ['receive', 'pay', 'sell', 'buy'];

/** 11월 매출 30만원: of a month or week without its day the nearest one. */
function dayOf([day]: readonly DaySpan[], today: string): { date: string; isPlain: boolean } {
  if (!day || day.isNamed) return { date: today, isPlain: !day };
  if (day.from === day.to) return { date: day.from, isPlain: day.from <= today };
  return { date: day.to < today ? day.to : day.from > today ? day.from : today, isPlain: false };
}

/** What is quoted may be what somebody else wrote. */
const QUOTES = /["“”「」『』]/;

const METHODS =
  /(?<=법인|체크|신용|(?<![가-힣]))(?:현금(?!\s*영수증)|(?:카드|법카)(?=로|\s*(?:결제|긁)|[.!~]*$))/g;

/** How it was paid, where the sentence names one way. 카드 may also be what was made. */
export function methodOf(text: string, { parties }: Facts): string | undefined {
  const [method, ...others] = new Set(
    withoutSpans(text, parties)
      .trim()
      .match(METHODS)
      ?.map((said) => said.replace('법카', '카드')),
  );
  return others.length ? undefined : method;
}

interface ReadEntry {
  entry: Omit<AiLedgerSpec, 'paymentMethod' | 'autoExecute'> & { paymentMethod?: string };
  /** Every word is understood and allows no other entry. */
  isPlain: boolean;
  /** 대림LED 모듈 27만원 외상, of somebody new: neither the words nor the books tell who owes whom. */
  isEitherWay: boolean;
  unread: string[];
}

/** What is left of a job that stands in the books. */
export const IS_REMAINDER = /(?<![가-힣])(?:잔금|나머지|남은)/;
const STANDS_OPEN = /지난|저번|밀린|드디어|잔금|나머지|남은|미수|외상|계약금|선금|중도금/;
const workOf = (text: string, { amounts, parties, days, times }: Facts) =>
  workDoneIn(
    withoutSpans(text, [...parties, ...days, ...times])
      .slice(0, amounts[0]?.start)
      .replace(/\uE000/g, ' '),
  );

/** The 에서 of 하늘카페에서, with the name before it; nothing for 하늘스카이, whose 이 is no particle. */
function withParticle({ name, said, branch }: Reading['party']): string {
  const bare = (text: string) => withoutLegalForm(text).replace(/\s/g, '');
  return branch || (bare(name).includes(bare(said)) ? '' : said);
}

const OF_PERIOD = /^\s?(?:거|것|건|분|치|외상|대금|결제|미수|자재|물건)(?![가-힣]{3})/;
/** What a sentence names, as an entry. `assumed` is the kind of one that names none. */
export function readEntry(reading: Reading, vendorName: string, assumed?: EntryType): ReadEntry | undefined {
  const { text, facts, today, party } = reading;
  const { senses, verbs, vat, times, spans } = facts;
  // 지난달 거 20만원 부쳤어: it says what was paid, and not when.
  const isWhich = ({ from, to, end }: DaySpan) => from !== to && OF_PERIOD.test(text.slice(end));
  const days = facts.days.filter((day) => !isLength(text, day) && !isWhich(day));
  const isVendor = reading.isVendor?.(vendorName) ?? false;
  const bought = spans.flatMap((span) =>
    isWord(span) && !span.sense && !span.text.startsWith(vendorName) ? [span.text] : [],
  );
  const order = withoutSpans(text, facts.parties);
  const hasOpenSale = reading.hasOpenSale?.(vendorName) ?? false;
  const newcomer = party.said
    ? ''
    : (spans.filter(isWord).find((word) => word.text.startsWith(vendorName))?.text ?? '');
  const signs: Signs = {
    text,
    has: (...wanted) => wanted.some((sense) => senses.has(sense)),
    did: (...wanted) => verbs.some(({ verb, mood }) => wanted.includes(verb) && mood !== 'modifier'),
    isVendor,
    isSuppliersGoods:
      reading.isCustomer?.(vendorName) !== true &&
      (HIRED.test(order) ||
        (bought.length > 0 && isBoughtAt(vendorName, bought.join(' '))) ||
        // 실사 원단 2롤 26만원 삼원아크릴 외상, though they have bought signs as well
        (reading.isSupplier?.(vendorName) === true && bought.some(isMaterial))),
    hasOpenSale,
    // 50만원 보내주셨어: nobody speaks like that of himself.
    isByParty:
      // 대한아크릴에서 전화와서 40만원 보냈어: the vendor only asked.
      (/(?:에서|가|이|께서)$/.test(withParticle(party)) &&
        !(isVendor && spans.some((span) => isWord(span) && isCircumstance(span.text)))) ||
      (!isVendor && (BY_PERSON.test(order) || SAID_OF_OTHERS.test(order) || spans.some(isSomebody))) ||
      verbs.some(({ verb, start, end }) => verb === 'pay' && /[셨심]/.test(text.slice(start, end))),
    isBoughtThere: /에서$/.test(party.said) && /(?<![가-힣])샀/.test(order),
    isFromNewcomer: /(?:에서|에게서|한테서|께서)$/.test(newcomer) && !PAID_IN_SHOP.test(order),
    isToParty: /(?:에게|한테|에)$/.test(party.said || newcomer),
    isOwnCost: (isBill(order) && !hasProduct(order)) || OWN_COST.test(order),
    isForWork:
      hasOpenSale &&
      reading.isOwed?.(vendorName) !== true &&
      (spans.some((span) => isWord(span) && isPriceOfProduct(span.text)) ||
        !spans.some((span) => isWord(span) && !span.sense && !isCircumstance(span.text))),
    isForProduct: hasProduct(order),
    hasGoods: spans.some((span) => isWord(span) && !span.sense && isTradeWord(span.text)),
    last: verbs.at(-1)?.verb,
  };
  const kind = KINDS.find(({ when }) => when(signs));
  const sum = sumIn(text, facts);
  if (!(kind?.type ?? assumed) || !sum) return undefined;
  const goods = goodsOf(
    text,
    isVendor ? facts : { ...facts, spans: spans.filter((span) => !isSomebody(span)) },
    sum.counted,
  );
  const things = thingsIn(goods);
  // The tax that was withheld from an earlier wage may still stand open.
  const owed = isWages(text) ? reading.owedTo?.(vendorName) : undefined;
  const isNewWage = owed !== undefined && owed < sum.amount / 10;
  // 김목수 인건비 150만원 줬어: where nothing was owed, the money is what the work cost.
  const isCostPaid =
    kind?.type === 'payment' &&
    ((goods.name !== '' && (isNewWage || reading.isOwed?.(vendorName) === false)) ||
      // 종로타일 타일 5만원 카드로 긁음: it pays no older debt, unless that is for the same thing.
      (PAID_IN_SHOP.test(order) &&
        things.length > 0 &&
        reading.isOwed?.(vendorName, { price: sum.amount, things }) === false));
  // 하늘카페 명함 3만원 현금 받음: where nothing is open, the money is for what is named.
  // 지난주 금요일 is when it was paid.
  const standsOpen = STANDS_OPEN.test(
    withoutSpans(
      text,
      days.filter(({ from, to }) => from === to),
    ),
  );
  const work = kind?.type === 'collection' && !standsOpen ? workOf(text, facts) : '';
  const isSalePaid =
    // 간판값 절반 60만원
    !senses.has('partial') &&
    ((kind?.type === 'collection' &&
      !IS_REMAINDER.test(text) &&
      (goods.name.split(' ').some((word) => word && !/^\d차$/.test(word) && !word.startsWith(vendorName)) ||
        // 배너 거치대까지 해서 9만원 받았다
        goods.unread.some(isTradeWord)) &&
      reading.hasOpenSale?.(vendorName) === false) ||
      // 전등 교체해주고 8만원 받았어: it pays no older debt.
      (work !== '' &&
        reading.hasOpenSale?.(vendorName, { price: sum.amount, thing: work.split(' ')[0]! }) === false) ||
      // 메뉴판 5만원 받았어, where only a sign is open
      (kind?.type === 'collection' &&
        !standsOpen &&
        (hasProduct(goods.name) || goods.name.split(' ').some(isPriceOfProduct)) &&
        reading.hasOpenSale?.(vendorName, { price: sum.amount, product: goods.name }) === false));
  const entryType = isCostPaid ? 'purchase' : isSalePaid ? 'sales' : (kind?.type ?? assumed!);
  const isPayment = entryType !== 'sales' && entryType !== 'purchase';
  const isBroughtAlong =
    !isPayment && (!goods.name || areCarriedOver([goods.name])) && BROUGHT_ALONG.test(order);
  const said =
    (isSalePaid && (work || asWork(` ${goods.name || goods.unread.join(' ')}`).trim())) ||
    (!(isPayment && goods.unread.length) && goods.name);
  const itemName = isBroughtAlong ? '전기이월' : said;
  const isSpent = verbs.some(({ verb, mood }) => verb === 'write' && mood === 'done');
  // 메뉴판 납품하고 5만원 받음, 모듈 사고 20만원 줬어
  const isCash =
    (kind?.type === 'sales' && signs.did('sell') && signs.did('receive')) ||
    (kind?.type === 'purchase' && signs.did('buy') && signs.did('pay'));
  const isPaid = isPayment || isCostPaid || isSalePaid || isCash || isSpent || signs.has('paid');
  const paymentMethod = isPaid ? methodOf(text, facts) : undefined;
  // 간판, but not the 크레인 of 한진크레인, which is what they offer themselves.
  const isForCustomer = (thing: string) =>
    hasProduct(thing) &&
    !isStock(thing) &&
    !isSupply(thing) &&
    !thing.startsWith(vendorName) &&
    !vendorName.includes(thing);
  const mayBeVendor = !reading.parties.includes(vendorName) || reading.isCustomer?.(vendorName) === false;
  const { date, isPlain: isPlainDay } = goods.hasDay ? { date: today, isPlain: false } : dayOf(days, today);
  const last = verbs.at(-1);
  // 입금 처리해줘, but not 체크해줘 or 입금해줘
  const isOrder =
    last !== undefined &&
    ['order', 'noun'].includes(last.mood) &&
    (last.verb === 'add' ||
      last.verb === 'handle' ||
      (last.mood === 'order' && text.slice(last.start, last.end).includes('처리')));
  return {
    entry: {
      entryType,
      vendorName,
      date,
      itemName: itemName || DEFAULT_ITEMS[entryType],
      spec: sum.qty > 1 ? `${sum.qty}${sum.counted?.measure === '개' ? 'EA' : sum.counted?.unit}` : '1식',
      qty: sum.qty,
      amount: sum.amount,
      // What the firm charges for labour is a sale like any other.
      vatMode:
        entryType !== 'sales' && isWages(text) && !vat.length
          ? 'none'
          : vatModeOf(facts, isPaid && !isPayment),
      paymentStatus: entryType.startsWith('prepaid') ? 'prepaid' : isPaid ? 'paid' : 'unpaid',
      memo: '',
      ...(paymentMethod && { paymentMethod }),
      showOnCalendar: senses.has('onCalendar') && !senses.has('offCalendar'),
    },
    isPlain:
      isOrder &&
      !isCostPaid &&
      !isSalePaid &&
      (kind?.isPlain(signs) ?? true) &&
      sum.isPlain &&
      isPlainDay &&
      !goods.unread.length &&
      party.isCertain &&
      !senses.has('partial') &&
      facts.parties.length === 1 &&
      days.length <= 1 &&
      days.length === facts.days.length &&
      !times.length &&
      vat.length <= 1 &&
      !spans.some((span) => span.kind === 'code') &&
      !QUOTES.test(text) &&
      verbs.every(({ mood }) => ['order', 'noun', 'done', 'modifier'].includes(mood)),
    isEitherWay:
      kind === SOMEBODY_OWES && mayBeVendor && !text.includes('미수') && !things.some(isForCustomer),
    unread: isSalePaid && work ? [] : goods.unread,
  };
}

/** A debt from earlier books. */
const BROUGHT_ALONG = /이월|기초\s?잔액|전\s?잔액|(?:작년|지난해|전년도?)\s?(?:외상|미수|미지급)/;

/** What has changed hands was the whole sum, whatever the party's prices usually lack. */
const vatModeOf = ({ vat: [mode], amounts }: Facts, isPaid: boolean): AiLedgerSpec['vatMode'] =>
  mode ?? (amounts.some(({ role }) => role === 'supply') ? 'exclusive' : isPaid ? 'inclusive' : 'auto');
