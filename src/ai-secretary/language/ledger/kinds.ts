/** What the words of a sentence tell of money: whether it came or went, and for what. */

import type { MoneyKind } from '../../../books/titles/money';
import { hasProduct } from '../../../books/titles/priced-parts';
import type { Verb } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import type { EntryType } from '../../types';
import type { Sense } from '../facts';
import type { Reading } from '../reading';

export const DEFAULT_ITEMS: Record<EntryType, string> = {
  sales: '출고·납품',
  purchase: '자재·외주 매입',
  collection: '외상매출 대금 입금',
  payment: '외상매입 대금 지급',
  prepaid_in: '선입금 (선수금)',
  prepaid_out: '선지급금 (선급금)',
};

/** What each kind of money is in the ledger. */
export const ENTRY_TYPES: Record<MoneyKind, EntryType> = {
  billed: 'sales',
  offered: 'sales',
  paid: 'sales',
  carried: 'sales',
  received: 'collection',
  repaid: 'payment',
  spent: 'purchase',
};

export interface Told {
  text: string;
  has: (...senses: Sense[]) => boolean;
  did: (...verbs: Verb[]) => boolean;
  /** The party has only ever sold to the firm, or works for it. */
  isSeller: boolean;
  /** 하늘카페에서, 하늘카페가, 보내주셨어: the party did what is told. */
  isByParty: boolean;
  /** 종로타일에, 김목수한테: where money goes. */
  isToParty: boolean;
  /** 기름값, 인건비, 크레인: what the firm itself pays, whoever it is for. */
  isCost: boolean;
  /** 점심값, 주차비 */
  isBill: boolean;
  /** Things or work were named, and not only money. */
  hasGoods: boolean;
  /** 잔금, 밀린 돈, 지난달: it pays what stands in the books. */
  isOfOpen: boolean;
}

/** Unlike 입금, which is said of both directions. */
export const ARRIVES = new RegExp(`받|들어|드러|${wordsFor('came')}|(?<![가-힣])수금`);
/** 통장에 넣었대: told as done, and no order. */
const PUT_IN = /(?<!(?:입찰|투찰|견적).*)넣(?:었|음(?![가-힣])|으[셨심]|어\s?(?:줬|줌|주[셨심]))/;
/** 결제했어, 카드 긁음: said of who buys. Money that is owed is sent or given as well. */
export const PAID_IN_SHOP = /결[제재]|긁|카드/;
/** 타일 45만원 외상으로 가져왔어: what a client takes away is 가져갔어. */
export const TOOK_HERE = /(?<![가-힣])(?:가져|갖고|가지고|들고|떼|실어)\s?[왔옴온]/;
const BOUGHT_HERE = /(?<![가-힣])(?:샀|사\s?[왔옴]|매입|구[매입])/;

/** Money that came or went, in words that are said of other things too. */
export const tellsOfMoney = ({ text, facts }: Reading) =>
  facts.amounts.length === 1 && (facts.senses.has('came') || PUT_IN.test(text));

/** Whether money came or went; nothing where the words don't say it. */
function moveOf({
  text,
  has,
  did,
  isSeller,
  isByParty,
  isToParty,
  isCost,
}: Told): 'came' | 'went' | undefined {
  if (!did('receive', 'pay') && !PUT_IN.test(text) && !has('came')) return undefined;
  if (did('receive') && ARRIVES.test(text)) return 'came';
  if (isCost) return 'went';
  if (isByParty !== isToParty) return isByParty ? 'came' : 'went';
  return isSeller ? 'went' : 'came';
}

/** What kind of money the words tell of, whatever the books hold. */
export function kindTold(told: Told): MoneyKind | undefined {
  const { text, has, did, isSeller, isByParty } = told;
  const hasGoods = told.hasGoods && !told.isOfOpen;
  // 하늘카페에서 현수막을 주문했어
  if (did('buy') && isByParty && !isSeller && !BOUGHT_HERE.test(text)) return 'billed';
  if (has('purchase') || did('buy')) return 'spent';
  // 배너 10만원 외상으로 줬어: things were given, and no money.
  if (has('credit') && told.hasGoods && (isSeller || !ARRIVES.test(text)))
    return isSeller || told.isCost ? 'spent' : 'billed';
  const move = moveOf(told);
  // What a supplier brings or sends is no money: 아크릴 10장 들어왔어.
  if (move && isSeller && (hasGoods || told.isCost)) return 'spent';
  // 매출 5만원 입금 처리해줘: of the two, only the money can be booked.
  if (has('sale') && move && !has('paid')) return 'received';
  if (has('sale') || did('sell')) return move ? 'paid' : 'billed';
  if (move === 'came') return hasGoods ? 'paid' : 'received';
  if (move === 'went') return hasGoods || told.isCost ? 'spent' : 'repaid';
  if (isSeller || has('payable') || told.isBill) return 'spent';
  if (has('advance', 'advanceOut', 'part')) return 'received';
  // 현수막 9만원 (현금)
  if (has('paid') && hasProduct(text)) return 'paid';
  return has('credit', 'debt', 'book') ? 'billed' : undefined;
}

/** 매출 5만원 입금 처리해줘: two things are told, and only one can be booked. */
export function isMixed({ has, did, isSeller }: Told, kind: MoneyKind): boolean {
  const isMoved = did('receive', 'pay') && !has('paid');
  if (kind === 'billed' && !has('sale')) return did('handle') || isSeller;
  if (ENTRY_TYPES[kind] === 'sales') return isMoved || isSeller || has('purchase') || did('buy');
  if (kind === 'spent') return isMoved || !(has('purchase') || did('buy'));
  return kind === 'received' && did('pay');
}

/** A word of the books says the kind: 매출, 매입, 선금, 명함 외상. */
export const isNamedKind = ({ has, did, hasGoods }: Told): boolean =>
  (has('sale', 'purchase') && (has('paid') || !did('receive', 'pay'))) ||
  has('advance', 'advanceOut', 'part', 'payable') ||
  (hasGoods && has('credit'));
/** Of somebody new neither the books nor 외상 or 결제 tell whether he buys or sells. */
export const saysWhoseMoney = ({ text, has, did, isByParty, isToParty, isCost }: Told): boolean =>
  isByParty !== isToParty ||
  isCost ||
  ARRIVES.test(text) ||
  (has('credit') && hasProduct(text)) ||
  did('buy', 'sell') ||
  has('sale', 'purchase', 'advance', 'part', 'debt', 'payable', 'came');
