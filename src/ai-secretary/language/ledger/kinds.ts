/** What the words of a sentence tell of money: whether it came or went, or that something was sold or bought. */

import { UNNAMED_GOODS } from '../../../books/documents/item-rows';
import type { MoneyKind } from '../../../books/titles/money';
import { askedPart } from '../../../books/titles/payment-note';
import { isBoughtAt, isPrintedAt } from '../../../books/titles/payout';
import { asksForWork, hasProduct } from '../../../books/titles/priced-parts';
import { paysOpenBill } from '../../../books/titles/settled-debt';
import type { PricedTitle } from '../../../books/titles/smart-title';
import { isForHands, seemsSpent, wentToCustomer } from '../../../books/titles/spending';
import { isBill } from '../../../korean/own-costs';
import { withoutSpans } from '../../../korean/text';
import { HIRED_PERSON, isStock } from '../../../korean/trade-words';
import { likelihood } from '../../../korean/usage/usage';
import type { Verb } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import type { EntryType } from '../../types';
import type { Facts, Sense } from '../facts';
import type { Reading } from '../reading';
import { isOwnCost, isSomebody } from './goods';

export const DEFAULT_ITEMS: Record<EntryType, string> = {
  sales: '출고·납품',
  purchase: UNNAMED_GOODS,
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
  prepaid_in: 'prepaid_in',
  prepaid_out: 'prepaid_out',
  spent: 'purchase',
};

/** Unlike 입금, which is said of both directions. */
export const ARRIVES = new RegExp(`받|들어|드러|${wordsFor('came')}|(?<![가-힣])수금`);
/** 결제했어, 카드 긁음: said of who buys. Money that is owed is sent or given as well. */
export const PAID_IN_SHOP = /결[제재]|긁|카드/;
/** Unlike 보내줬어, which is said of who sent it here. */
const IS_SENT = /보[냈냄]|송금|이체|부[쳤침]/;

const BY_PARTY = /(?:에서|에게서|한테서|가|이|께서)$/;
const TO_PARTY = /(?:에게|한테|에)$/;
/** Whom the particle behind the name makes the one who pays, or is paid. 하늘스카이: the 이 of a name is no particle. */
export function roleOf({ party }: Reading): 'payer' | 'payee' | undefined {
  if (party.name.replace(/\s/g, '').includes(party.said.replace(/\s/g, ''))) return undefined;
  if (BY_PARTY.test(party.said)) return 'payer';
  return TO_PARTY.test(party.said) ? 'payee' : undefined;
}
/** Of a client it may be said as well: 하늘카페 간판값 20만원 줬어. And goods are given, too: 하늘카페 배너 어제 줬어 5만원. */
const GAVE = /(?<![가-힣])(?:지급|지불|지출|줬|줌)/;
/** What is left of a job that stands in the books. */
const IS_REMAINDER = new RegExp(`(?<![가-힣])(?:${wordsFor('rest')}|나머지|남은)`);
const OUTSOURCED = new RegExp(wordsFor('outsourced'));

/** Money that came or went, in words that are said of other things too. */
export const tellsOfMoney = ({ facts }: Reading) => facts.amounts.length === 1 && facts.senses.has('came');

/** What has come in of a price, as the job's form reads the same words. */
export function paymentOf({ receipt: said, isMeansAlone, isPayment }: PricedTitle, isToCome: boolean) {
  const receipt = isMeansAlone && isToCome ? undefined : said;
  const isPaid = receipt !== undefined && 'share' in receipt && receipt.share === 1;
  return {
    paymentStatus: isPaid ? 'paid' : 'unpaid',
    ...(receipt && !isPaid && { receipt }),
    isUnclear: isPayment && !receipt,
  };
}

interface Told {
  /** What the money may be by the words alone. */
  kinds: readonly MoneyKind[];
  /**
   * - `word`: 매출, 매입, 계약금, 명함 외상, which hold whatever else is open
   * - `move`: who moved it to whom, which the books may confirm
   * - `open`: only the user knows
   */
  by: 'word' | 'move' | 'open';
}
const told = (by: Told['by'], ...kinds: MoneyKind[]): Told => ({ by, kinds });

/** 부가세 410만원 납부했어: of all sales, and not of one price. */
export const isTax = ({ amounts }: Facts) => amounts.every(({ role }) => role === 'vat');
/** 기름값, 인건비, 크레인: what the firm itself pays, whoever it is for. */
export const isOurCost = ({ text, facts }: Reading) =>
  isOwnCost(withoutSpans(text, facts.parties)) || isTax(facts);

/** What a sentence itself says of its money. */
export function moneyTold(reading: Reading, vendorName: string, goods: string): Told | undefined {
  const { text, facts, newName, isCustomer } = reading;
  const { senses, verbs, spans } = facts;
  const has = (...wanted: Sense[]) => wanted.some((sense) => senses.has(sense));
  const did = (...wanted: Verb[]) => verbs.some(({ verb, isNegated }) => wanted.includes(verb) && !isNegated);
  const isNew = newName === vendorName;
  const isVendor = reading.isVendor?.(vendorName) === true;
  const isSeller =
    isVendor ||
    HIRED_PERSON.test(vendorName) ||
    (isNew && (isBoughtAt(vendorName, goods) || isPrintedAt(vendorName, text)));
  const words = withoutSpans(text, facts.parties);
  const isCost = isOurCost(reading) || OUTSOURCED.test(words) || isForHands(words);
  const isForUs = isCost || words.includes('자재');
  const isSold = hasProduct(goods) && !isForUs;
  const role = roleOf(reading);
  const isByParty = role === 'payer';
  const hasCome = has('came') || (did('receive') && ARRIVES.test(text));
  const isMoved = hasCome || did('receive', 'pay');
  // 고려철강 각관 56만원 외상으로 들어왔어: goods have come, and no money.
  if (hasCome && /외상으로/.test(text)) return told('word', 'spent');
  // A customer who buys has ordered it from the firm: 하늘카페에서 현수막을 주문했어.
  if (has('purchase') || did('buy'))
    return isByParty && !isSeller && !isNew ? told('open', 'spent', 'billed') : told('word', 'spent');
  if (has('sale') || did('sell')) {
    if (isVendor || (isMoved && !has('paid'))) return told('open', 'billed', 'paid', 'received');
    return told('word', has('paid') ? 'paid' : 'billed');
  }
  // 한국유통 포맥스 12만원 외상: somebody new may have bought the sheets or sold them.
  const mayBeBought = reading.isSupplier?.(vendorName) || (isNew && goods.split(' ').every(isStock));
  // 세광LED 안정기 12만원 외상 하늘카페: a supplier is named as well, whose goods they are.
  const isBesideSeller = facts.parties.some(
    ({ name }) => name !== vendorName && reading.isVendor?.(name) === true,
  );
  if (has('credit') && isSold && !isSeller && !hasCome && !mayBeBought && !isBesideSeller)
    return told('word', 'billed');
  // 방수 800만원 중도금 30% 청구: it has still to come.
  const isDeposit = has('advance', 'advanceOut', 'part') && askedPart(text) === 1;
  if (!hasCome && wentToCustomer(text, vendorName)) return told('open', 'billed', 'spent');
  if (isMoved) {
    const isOfBill = paysOpenBill(
      text,
      vendorName,
      facts.amounts.map(({ value }) => value),
    );
    const isOfDebt = !goods || has('debt') || IS_REMAINDER.test(text) || isOfBill;
    // 대한아크릴에서 카드로 긁음: there, and not by them.
    const isBy =
      hasCome || (isSeller ? isByParty && !PAID_IN_SHOP.test(text) : isByParty || spans.some(isSomebody));
    // 아크릴 10장 들어왔어: what a supplier brings is no money.
    if (isBy && (isSeller || isCost))
      return goods || (isSeller && isForUs)
        ? told('open', 'spent', 'received')
        : told('open', 'received', 'spent');
    const income = likelihood('income', text);
    // 최기사 10만원 입금했어: whoever is hired gets the money.
    const isTo =
      isVendor ||
      isCost ||
      HIRED_PERSON.test(vendorName) ||
      role === 'payee' ||
      (isCustomer?.(vendorName) !== true && GAVE.test(text) && income < 0.9) ||
      // 인부들 국밥 5만원 카드로 긁었어
      (!vendorName && income < 0.02);
    const isNewPayee = isNew && !isBy && seemsSpent(text, '');
    // 정타일 선금 50만원 송금했어
    if (isDeposit && isNewPayee) return told('word', 'repaid');
    // 한빛상사 30만원 송금했어: they may have sent it, or got it.
    if (!isBy && !isTo && (isNew || (isOfDebt && IS_SENT.test(text))))
      return told('open', isNewPayee ? 'spent' : isOfDebt ? 'received' : 'paid', 'repaid');
    if (isDeposit) return told('word', isBy || !isTo ? 'received' : 'repaid');
    const isOverdue = /밀린/.test(text);
    if (!isBy && isTo)
      return isOfDebt && (!isCost || isOverdue) ? told('move', 'repaid', 'spent') : told('move', 'spent');
    return isOfDebt ? told('move', 'received') : told('move', 'paid', 'received');
  }
  if (has('payable')) return told('word', 'spent');
  if (isDeposit) return told('word', isVendor || isForUs || has('advanceOut') ? 'repaid' : 'received');
  if (isForUs && has('credit', 'debt', 'book')) return told('open', 'spent', 'billed');
  if (isSeller && asksForWork(text)) return told('open', 'billed', 'spent');
  if (isSeller || isBill(text)) return told(isVendor || isCost ? 'move' : 'open', 'spent');
  // An old debt may be in the books already, or not: 지난달 미수금 30만원.
  if (has('debt') && facts.days.some(({ from, to }) => from !== to)) return told('open', 'carried', 'billed');
  if (has('debt') || (has('book') && !isNew)) return told('move', 'billed', 'carried');
  if (has('credit', 'book'))
    return isNew && seemsSpent(text, '') ? told('open', 'spent', 'billed') : told('open', 'billed', 'spent');
  return has('paid') && isSold ? told(isNew ? 'open' : 'move', 'paid') : undefined;
}
