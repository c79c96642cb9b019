/** Whether a sentence tells of a sale, of a purchase, or of money that came or went. */
import type { Verb } from '../../../korean/verbs';
import { isWordFor, wordsFor } from '../../../korean/vocabulary';
import type { EntryType } from '../../types';
import type { Sense } from '../facts';
import type { Reading } from '../reading';
import { isTradeWord } from './goods';

export const DEFAULT_ITEMS: Record<EntryType, string> = {
  sales: '출고·납품',
  purchase: '자재·외주 매입',
  collection: '외상매출 대금 입금',
  payment: '외상매입 대금 지급',
  prepaid_in: '선입금 (선수금)',
  prepaid_out: '선지급금 (선급금)',
};

export interface Signs {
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
  /** 종로타일에서 자재 샀어, 매입했어: the firm did. 하늘카페에서 현수막 주문했어, 구매했어: the client did. */
  isBoughtThere: boolean;
  /** 종로타일에, 김목수한테: where money goes. */
  isToParty: boolean;
  /** 대성자재 외상값, of a shop that the books don't know yet: the firm owes it. */
  isNewShopsDebt: boolean;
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
export const ARRIVES = new RegExp(`받|들어|드러|${wordsFor('came')}|(?<![가-힣])수금`);

const SENT = /(?<![가-힣])(?:보[냈냄]|부[쳤침]|(?:송금|이체)\s?[했함])/;

/** 통장에 넣었대: told as done, and no order. */
const PUT_IN = /(?<!(?:입찰|투찰|견적).*)넣(?:었|음(?![가-힣])|으[셨심]|어\s?(?:줬|줌|주[셨심]))/;

/** 주고 갔어, 주더라: nobody says that of himself. */
export const SAID_OF_OTHERS =
  /(?<![가-힣])(?:(?:주|갚|내|보내|[계정]산하)고\s?(?:갔|감|가[셨심])|(?:주|갚|보내)(?:더[라군]|네))/;
const PAID_AND_CAME = /(?<![가-힣])(?:주|드리|갚|내|보내|부치)고\s?(?:왔|옴)/;

/** 배너 5만원 외상으로 줬어: things were given, and no money. */
const GAVE_ON_CREDIT = /외상(?:으로)?\s?(?:줬|줌|주고|드[렸림]|보[냈냄])/;
/** 메뉴판 5만원 나갔어 */
const WENT_OUT = /(?<![가-힣])나[갔감]/;
/** 결제했어, 카드 긁음: said of who buys. Money that is owed is sent or given as well. */
export const PAID_IN_SHOP = /결[제재]|긁|카드/;
const SETTLED = /결[제재]|갚|긁|[계정]산/;

/** 타일 45만원 외상으로 가져왔어: what a client takes away is 가져갔어. */
export const TOOK_HERE = /(?<![가-힣])(?:가져|갖고|가지고|들고|떼|실어)\s?[왔옴온]/;

/** What a job costs the firm: 자재값, 인건비, 하청 준 거 */
export const OWN_COST = new RegExp(
  String.raw`(?<![가-힣])(?:부?자재|재료|${wordsFor('labour')}|${wordsFor('outsourced')}(?:을|를)?\s?(?:준|맡긴))`,
);

/** 정전기공사 외주비 550만원 외상: whoever isn't a client is owed that. */
export const HIRED = new RegExp(
  `(?<![가-힣])(?:(?:용역|${wordsFor('outsourced')})(?:비|대금|공사비)?|${wordsFor('outsourcedCost')})(?![가-힣])`,
);

/** What the firm hires itself: 스카이차, 포크레인 */
export const isForHire = isWordFor('hired');

/** Money that came or went, in words that are said of other things too. */
export const tellsOfMoney = ({ text, facts }: Reading) =>
  facts.amounts.length === 1 && (facts.senses.has('came') || PUT_IN.test(text));

/** 사장님 오셔서 200만원 받아가셨어 */
const TAKEN_AWAY = /(?<![가-힣])(?:받아|가져)\s?[가갔감]/;

/** 50만원 외상: somebody owes it to somebody. */
export const SOMEBODY_OWES: Kind = {
  type: 'sales',
  when: ({ has }) => has('debt', 'credit', 'book'),
  // 외상 처리해줘 may as well mean that it was paid.
  isPlain: ({ did }) => !did('handle'),
};

/** 작업 완료 미수 */
const ENDS_UNPAID = new RegExp(`${wordsFor('owed')}[.!~]*$`);

const IS_OUTSOURCED = new RegExp(wordsFor('outsourced'));
const FOR_PURCHASE = new RegExp(`매입|자재|${wordsFor('outsourced')}`);

/** The first row that fits. */
export const KINDS: readonly Kind[] = [
  {
    type: 'payment',
    when: ({ text, hasGoods, isVendor }) => isVendor && !hasGoods && TAKEN_AWAY.test(text),
    isPlain: () => false,
  },
  // But 대성건설 선급금 300만원 입금: to whoever does the work, it is what the client pays in advance.
  {
    type: 'prepaid_out',
    when: ({ has, did, isVendor, isToParty }) =>
      has('advanceOut') && (isVendor || isToParty || !did('receive')),
    isPlain: () => true,
  },
  {
    type: 'prepaid_out',
    when: ({ has, isVendor, text }) =>
      has('advance', 'part') && (isVendor || (FOR_PURCHASE.test(text) && !ARRIVES.test(text))),
    isPlain: () => true,
  },
  // 중도금 300만원 받음: it pays the job that is in the books.
  {
    type: 'collection',
    when: ({ has, hasOpenSale }) => has('part', 'advanceOut') && !has('advance') && hasOpenSale,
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
    when: ({ has }) => has('advance', 'advanceOut', 'part'),
    isPlain: ({ did }) => !did('pay'),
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
      isOwnCost &&
      !isByParty &&
      did('receive') &&
      /(?:입금|송금)[했함]/.test(text) &&
      IS_OUTSOURCED.test(text),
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
    when: ({ did, has, isVendor, isNewShopsDebt, isToParty, isOwnCost, isForWork, isForProduct, text }) =>
      did('pay') &&
      !isVendor &&
      !isNewShopsDebt &&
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
    // 간판 33만원 시공 완료 외상, 작업 완료 미수: the work is done, and nothing was paid.
    when: ({ has, did, hasGoods, text }) =>
      has('debt', 'credit') &&
      did('handle', 'finish') &&
      !(hasGoods && (has('credit') || ENDS_UNPAID.test(text))),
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
