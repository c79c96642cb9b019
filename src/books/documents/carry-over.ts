/** A balance that a firm brings along from its earlier books: owed, but no sale of this year and long since invoiced. */

import type { VatMode } from '../../core/types';
import { CARD_COMPANY } from '../../korean/codes';
import { readLength } from '../../korean/days';
import { isOfVan } from '../../korean/own-costs';
import { HIRED_PERSON, isAct, isTrade, isWorker, isWorkWord } from '../../korean/trade-words';
import { isWordFor, wordsFor } from '../../korean/vocabulary';
import { getPartyMasterConfig } from '../party/master';

const BEFORE =
  '(?:(?:\\d{4}년도?)?\\d{1,2}월(?:말|분|까지)?|\\d{4}년도?|작년도?|지난해|전년도?|전기|전월|지난달|저번달)?';
const DEBT = `(?:외상(?:금|매출금|매입금)|${wordsFor('owed', 'owedByUs', 'credit')})`;
const PHRASES = [
  `${BEFORE}(?:기초)?${DEBT}?이월(?:잔액|잔고|금액?|분|${DEBT}(?:잔액)?)?`,
  `${BEFORE}기초(?:잔액|잔고|${DEBT})`,
  '(?:전(?:기|월)?|지난달|저번달)(?:의)?(?:잔액|잔고|미수금?|외상값?|미지급금?)',
  `(?:\\d{4}년도?|작년도?|지난해|전년도?|기존|이전|예전)(?:의)?(?:잔액|${DEBT}(?:잔액)?)`,
  // What was left of last year's work
  `(?:작년|지난해|전년)[가-힣]{0,12}${wordsFor('rest', 'owed', 'credit')}`,
];
/** Explained by a second phrase, as in "전기이월 (기초 미수금)", it is still nothing else. */
const CARRIED_OVER = new RegExp(`^${DEBT}?(?:${PHRASES.join('|')}){1,2}${DEBT}?$`);

/** "전기이월", "이월 미수금", "기초 잔액". In construction "기초" alone is a foundation. */
const isCarriedOver = (name: string) => CARRIED_OVER.test(name.replace(/[\s()[\]]/g, ''));

export const areCarriedOver = (names: readonly string[]) => names.length > 0 && names.every(isCarriedOver);

const WAGES = new RegExp(wordsFor('labour', 'wage'));
export const isWages = (text: string) => WAGES.test(text);

const isHisWork = isWordFor('outsourced');
/** 3명, 두명, 둘 */
const COUNTS = /^(?:\d|[한두세네]\s?(?:명|분|품)$|[둘셋넷](?:이서?)?$)/;
const isMeans = isWordFor('means', 'cash');
/** Wages by their name, "미장 김반장", "철거 인부 3명", "목수 두명", or what 김목수 got for 목공 or for two days. The paint that he has bought is none. */
export function isPaidForWork(party: string, name: string): boolean {
  const words = name.trim().split(/\s+/);
  const paid = words.findLast((word) => !COUNTS.test(word) && !readLength(word) && !isMeans(word)) ?? '';
  const isWork = !paid || [isTrade, isAct, isWorkWord].some((kind) => kind(paid)) || isHisWork(paid);
  const isOfWorker = isWork && (HIRED_PERSON.test(party) || /^[가-힣]씨$/.test(party));
  // "박기사 주유" tells who has filled up the van.
  const isHired = !isOfVan(name) && words.some((word) => HIRED_PERSON.test(word));
  return isOfWorker || isWages(name) || isWorker(paid) || isHired;
}

const UNTAXED = new RegExp(
  [
    wordsFor('untaxed'),
    // 아크릴 30만원 부가세 별도 says how the price is meant.
    '부가(?:가치)?세(?=$|\\s*(?:납부|신고|예정|확정))',
    '(?<![가-힣])(?:대출\\s?)?이자(?![가-힣])|카드\\s(?:값|대금)',
    // As a bank's list calls who was paid
    String.raw`^${CARD_COMPANY}카드(?:\s(?:결제[일액대]|이용|청구|출금)\S*)?$`,
  ].join('|'),
);
/** Taxes, insurance, fines, interest and gifts of money hold no VAT that could be claimed back. */
export const isUntaxedCost = (name: string) => UNTAXED.test(name.trim());

/** "계약 해지 위약금": nothing was supplied for it, whoever has to pay it. */
export const isPenalty = (name: string) => /위약금|해약금|손해\s?배상/.test(name);

/**
 * What goes on top of a typed amount: nothing on wages, a penalty or a balance that is brought along, else what the party is
 * used to.
 */
export function usualVatMode(party: string, isSales: boolean, names: readonly string[]): VatMode {
  const areAll = (is: (name: string) => boolean) => names.length > 0 && names.every(is);
  const isUntaxed = !isSales && (areAll(isUntaxedCost) || isUntaxedCost(party));
  if (areCarriedOver(names) || areAll(isPenalty) || isUntaxed) return 'none';
  const { vatCalc, bizNumber } = getPartyMasterConfig(party, isSales ? 'sales' : 'purchase');
  // Workers send no invoice. An agency that hires them out has a business number.
  return !isSales && !bizNumber && areAll((name) => isPaidForWork(party, name)) ? 'none' : vatCalc;
}
