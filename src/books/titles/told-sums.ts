/** Sums that a text names besides the one that is meant: what one piece costs, and what a card company has counted up. */
import { type Amount, findAmounts } from '../../korean/money/amounts';
import { SUM } from '../../korean/money/numerals';
import { findQuantities } from '../../korean/quantities';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { wordsFor } from '../../korean/vocabulary';
import { daysOfWork } from './appointment';

/** On a card's slip: 누적 1,234,000원 */
const COUNTED_UP = /누(?:적|계)(?:\s?(?:금액|액))?\s*[:：]?\s*[\d,]+\s?원?/g;

/** "목수 2명 28만원씩 56만원" names one sum, and what each of them gets. */
export function withoutUnitPrice(text: string): string {
  const amounts = findAmounts(text);
  const counts = findQuantities(text).map(({ value }) => value);
  const all = counts.reduce((product, count) => product * count, daysOfWork(text));
  const units = amounts.filter(({ per, value, end }, at) => {
    const total = amounts[at + 1];
    const times = per && total && !total.per ? total.value / value : 0;
    const isBeside = total && /^[\s,=(]*(?:해서|이면|이니까?)?\s*$/.test(text.slice(end, total.start));
    return times > 1 && Number.isInteger(times) && (isBeside || times === all || counts.includes(times));
  });
  return units[0] ? collapseSpaces(wordsLeft(text, units)) : text;
}

const EACH_MONTH = String.raw`(?:매?월|매달|한\s?달에|달마다)`;
/** "간판 150만원 매달 50만원씩", "150만원 50만원씩 3개월": how the price is paid. "간판 150만원 관리비 월 10만원" are two. */
const INSTALMENTS = new RegExp(
  String.raw`(?<=\d\s?[백천만]*원?)[\s,(]+(?:${EACH_MONTH}\s?${SUM}(?:씩)?|${SUM}씩\s?(?=\d+\s?(?:개월|달|회|번)))(?:\s?\d+\s?(?:개월|달|회|번))?\)?`,
  'g',
);

const WITHHELD = /3\.3|8\.8|원천|세금|소득세/;
/** Of fees, with the local tax. */
const TAX_RATES = [0.033, 0.088];
/**
 * "일당 100만원 3.3% 떼고 96만7천원 이체" pays all of it: the rest is owed to the tax office, and not to him.
 */
export function withoutWithheldTax(text: string): string {
  const amounts = findAmounts(text);
  const net = amounts.at(-1);
  const isNetOf = (gross: number) =>
    TAX_RATES.some((rate) => Math.abs(gross * (1 - rate) - net!.value) < 1000);
  const gross = amounts.findLast(({ value }) => isNetOf(value));
  if (!net || !gross || !WITHHELD.test(text.slice(gross.end, net.start))) return text;
  return collapseSpaces(`${text.slice(0, gross.end)} ${text.slice(net.end)}`);
}

const COST = `(?:${wordsFor('materialCost', 'labour', 'outsourced')})[은는]?`;
const OWN_COST = new RegExp(String.raw`[\s,/]*${COST}\s*[:：]?\s*${SUM}`, 'g');
/** "간판 150 (외주 90)" has one price, and what the firm itself pays out of it. */
const withoutOwnCosts = (text: string) =>
  text.replace(/(?<=\d.*)\([^()]*\)/g, (said) => said.replace(OWN_COST, ' '));

/** "메뉴판 6만원 선금에서 까기로": a sale like any other, which what was paid in advance pays by itself. */
const FROM_ADVANCE = new RegExp(
  String.raw`(?<=\d\s?[백천만]*원?)[은는]?\s${wordsFor('deposit', 'advanceIn')}에서\s?(?:[까깜깠빼뺌뺐]|제[하함했]|차감|공제)[가-힣]*(?:\s[돼되됨하함했][가-힣]*)?[.!~]*$`,
);
export const withoutSetOff = (text: string) => text.replace(FROM_ADVANCE, '');

/** 공사 380에 하기로 했어, 간판 달아주고 210 받기로, 방음문 180인데 | 100만 먼저 주셨어: an agreed price */
const SHORT_PRICE =
  /(?<=[가-힣],?\s)(?<!월\s)[1-9]\d{1,2}(?=(?:에|으로)\s(?:해\s?[주드]|하기로|했)|\s받기로|(?:인데|이고|에\s(?:해|계약|맞|달))\S*.*\s[1-9]\d*(?:만|\s[가-힣]))/g;
const SHORT_PART = new RegExp(
  `(?<=\\d만(?:인데|이고|에).*\\s)[1-9]\\d{1,2}(?=\\s(?:(?:먼저|우선|일단)\\s)?(?:받|주[셨심]|[줬줌]|보[냈냄]|들어|${wordsFor('transfer', 'came')}))`,
);
export const withPriceInUnits = (text: string) =>
  text.replace(SHORT_PRICE, '$&만').replace(SHORT_PART, '$&만');

const COMES = new RegExp(`^\\s?(?:${wordsFor('receive', 'transfer', 'came')}|받[았은])`);
/** "철판값 110만원 빼고 865만원 입금": it may be what the firm owes them. */
const MAY_BE_SET_OFF = /^\s?(?:빼|떼|까|제하|공제하)고/;
const BEFORE_DEDUCTION = /[\s,(]*(?:(?:[가-힣]+(?:로|서|때문에)|하자(?:보수|수리)?비?)\s+)?$/;
const AFTER_SUM = new RegExp(
  String.raw`^\s?(?:${wordsFor('discount')}|깎|빼|떼)[가-힣]*(?:\s?(?:해\s?)?(?:[줌줬주드했]\S*|함))?[\s),]*`,
  'i',
);
/** "145만원 입금 하자로 5만원 차감" tells of a payment, and of a bill that gets smaller by the second sum. */
export function withoutDeduction(text: string): { text: string; deduction: number } {
  const amounts = findAmounts(text);
  const [price, off, come] = amounts;
  // "잔금 150만원 중 10만원 깎아주고 140만원 받음"
  if (price && off?.role === 'discount' && come && !amounts[3] && price.value - off.value === come.value) {
    // The label stays.
    const figure = price.start + text.slice(price.start).search(/\d/);
    const rest = `${text.slice(0, figure)} ${text.slice(come.start)}`;
    return { text: collapseSpaces(rest), deduction: off.value };
  }
  const [one, other, more] = amounts;
  const [taken, paid] = one?.role === 'discount' ? [one, other] : [other, one];
  const isDeduction = taken?.role === 'discount' && !more && !MAY_BE_SET_OFF.test(text.slice(taken.end));
  if (!isDeduction || !paid || !COMES.test(text.slice(paid.end))) return { text, deduction: 0 };
  const before = text.slice(0, taken.start).replace(BEFORE_DEDUCTION, ' ');
  const rest = collapseSpaces(before + text.slice(taken.end).replace(AFTER_SUM, ' '));
  return { text: rest, deduction: taken.value };
}

/** "타일 공급가액 500,000 부가세 50,000 합계 550,000" bills one sum, unless its total is another one. */
function withoutVatApart(text: string): string {
  const parts = findAmounts(text).filter(
    ({ role }) => role === 'supply' || role === 'vat' || role === 'total',
  );
  const sumCalled = (role: string) => parts.find((part) => part.role === role)?.value ?? 0;
  const [supply, vat, total] = [sumCalled('supply'), sumCalled('vat'), sumCalled('total')];
  if (!supply || !vat || (total && total !== supply + vat)) return text;
  const [{ start, end }] = parts as [Amount];
  const rest = wordsLeft(text, parts);
  return `${rest.slice(0, start)}${(supply + vat).toLocaleString('ko')}원 ${rest.slice(end)}`;
}

export const withSumsOfDeal = (typed: string): string => {
  const { text } = withoutDeduction(withoutVatApart(typed.replace(INSTALMENTS, ' ')));
  return collapseSpaces(withoutOwnCosts(text.replace(COUNTED_UP, ' ')).replace(/\(\s*\)/g, ' '));
};
