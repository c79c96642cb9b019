/** What the words of a sentence tell of money: whether it came or went, or that something was sold or bought. */

import { UNNAMED_GOODS } from '../../../books/documents/item-rows';
import type { MoneyKind } from '../../../books/titles/money';
import { askedPart } from '../../../books/titles/payment-note';
import { roleOf } from '../../../books/titles/payout';
import type { PricedTitle } from '../../../books/titles/smart-title';
import { isClaimed } from '../../../books/titles/spending';
import { withoutSpans } from '../../../korean/text';
import { likelihood } from '../../../korean/usage/usage';
import type { Verb } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import type { EntryType } from '../../types';
import { type Facts, hasSense, type Sense } from '../facts';
import type { Reading } from '../reading';
import { isOwnCost } from './goods';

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

/** 부가세 410만원 납부했어: of all sales, and not of one price. */
export const isTax = ({ amounts }: Facts) => amounts.every(({ role }) => role === 'vat');
/** 기름값, 인건비, 크레인: what the firm itself pays, whoever it is for. */
export const isOurCost = ({ text, facts }: Reading) =>
  isOwnCost(withoutSpans(text, facts.parties)) || isTax(facts);

/**
 * What the sentence itself calls it, by bookkeeping words that no title has, or by a verb of its own: 매출 등록, 미지급금 지급, 팔았어. It
 * holds whatever else is open.
 */
export function kindCalled(
  { text, facts, party, isVendor }: Reading,
  isMoved: boolean,
): MoneyKind | undefined {
  const has = (...senses: Sense[]) => hasSense(facts, ...senses);
  const did = (wanted: Verb) => facts.verbs.some(({ verb, isNegated }) => verb === wanted && !isNegated);
  // A customer who buys has ordered it from the firm: 하늘카페에서 현수막을 주문했어.
  const isOfCustomer =
    party.isCertain && isVendor?.(party.name) !== true && roleOf(party.said, party.name) === 'payer';
  // 외상매입 대금 30만원 지급: whether it was bought before, the books know.
  const mayPayDebt = isMoved && /외상\s?매입|매입\s대금/.test(text);
  if (!mayPayDebt && (has('purchase') || (did('buy') && likelihood('income', text) < 0.5)))
    return isOfCustomer ? undefined : 'spent';
  if (has('payable')) return isMoved ? 'repaid' : 'spent';
  if ((has('sale') || did('sell')) && (!isMoved || has('paid'))) return has('paid') ? 'paid' : 'billed';
  const isAsked = askedPart(text) < 1 || isClaimed(text, party.name);
  if (!has('advance', 'advanceOut', 'part') || isAsked) return undefined;
  if (isMoved) return has('advance') && did('receive') ? 'received' : undefined;
  const income = has('advanceOut') ? 0 : likelihood('income', text);
  return income > 0.7 ? 'received' : income < 0.3 ? 'repaid' : undefined;
}
