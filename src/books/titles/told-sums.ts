/** Sums that a text names besides the one that is meant: what one piece costs, and what a card company has counted up. */
import { today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { type Amount, findAmounts } from '../../korean/money/amounts';
import { COUNT, findNumerals, SUM } from '../../korean/money/numerals';
import { findQuantities } from '../../korean/quantities';
import { readText } from '../../korean/read';
import type { Span } from '../../korean/span';
import { collapseSpaces, withoutSpans, withPlainSigns, wordsLeft } from '../../korean/text';
import { findTimes } from '../../korean/times';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { daysOfWork } from './appointment';
import { namesThingOf } from './payment-note';

/** On a card's slip: 누적 1,234,000원 */
const COUNTED_UP = /누(?:적|계)(?:\s?(?:금액|액))?\s*[:：]?\s*[\d,]+\s?원?/g;

/** "목수 2명 28만원씩 56만원" names one sum, and what each of them gets. */
export function unitPricesIn(text: string): Amount[] {
  const amounts = findAmounts(text);
  const counts = findQuantities(text).map(({ value }) => value);
  const all = counts.reduce((product, count) => product * count, daysOfWork(text));
  return amounts.filter(({ per, value, end }, at) => {
    // "3대 13만5천원 대당 4만5천원"
    const [next, former] = [amounts[at + 1], amounts[at - 1]];
    const total = next && !next.per ? next : former;
    const times = per && total && !total.per ? total.value / value : 0;
    const isBeside =
      total && total === next && /^[\s,=(]*(?:해서|이면|이니까?)?\s*$/.test(text.slice(end, total.start));
    return times > 1 && Number.isInteger(times) && (isBeside || times === all || counts.includes(times));
  });
}
export function withoutUnitPrice(text: string): string {
  const units = unitPricesIn(text);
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

/** 공사 380에 하기로 했어, 간판 달아주고 210 받기로: an agreed price */
const SHORT_PRICE =
  /(?<=[가-힣],?\s)(?<!월\s)[1-9]\d{1,2}(?=(?:에|으로)\s(?:해\s?[주드]|하기로|했)|\s받기로)/g;
/** The 1203 of "래미안 1203 누수 35", but not the 150 of "대성목재 150 결제" and "하늘카페 150 다 들어왔다" */
export const DOOR = new RegExp(
  String.raw`(?<=^\S+ )\d{3,4}(?= (?!(?:다 )?(?:받|들어|보[내냄냈]|[줌줬갚]|${wordsFor('receive', 'pay', 'means', 'credit')}))[가-힣])`,
);
const FIGURE =
  /(?<![\d.,:/~A-Za-z-]|(?<![총욜계잔])[가-힣])[1-9]\d{0,2}(?=(?:[은는을]|에서?|인데|중(?:에서?)?)?(?:[\s)]|[,.](?!\d)|$)|받|남|들어|보[내냈냄])/g;
const BEFORE_MONEY = new RegExp(
  `^\\s?(?:더\\s)?(?:받|남|들어|보[내냈냄]|[줬줌준넣]|주[고셨심]|드[렸리림]|${wordsFor('pay', 'receive', 'came')})`,
);
/** 방음문 180인데 100만 먼저 주셨어, 간판 90 달았음 30 받음: where one figure is money, the others are, too. */
function withFiguresAsSums(text: string): string {
  const others: Span[] = [...readText(text), ...findDays(text, { today: today() }), ...findTimes(text)];
  const visible = withoutSpans(text, others).replace(DOOR, (door) => ' '.repeat(door.length));
  const figures = Array.from(visible.matchAll(FIGURE), ({ 0: said, index }) => ({
    value: Number(said) * 10_000,
    isMoney: BEFORE_MONEY.test(text.slice(index + said.length)),
    end: index + said.length,
  }));
  const sums = [...figures, ...findAmounts(text).filter(({ value }) => value >= 10_000)];
  const all = sums.reduce((total, { value }) => total + value, 0);
  // 간판 80 계약금 40 잔금 40
  const areParts = sums[2] !== undefined && sums.some(({ value }) => value * 2 === all);
  const isMoved = findVerbs(text).some(
    (verb) => isOfMoney(verb) && verb.mood !== 'modifier' && verb.start > (figures.at(-1)?.end ?? 0),
  );
  return (sums[1] && (isMoved || figures.some(({ isMoney }) => isMoney))) || areParts
    ? figures.reduceRight((left, { end }) => `${left.slice(0, end)}만${left.slice(end)}`, text)
    : text;
}
const IS_ALONE = new RegExp(`^(?:$|\\s(?!${COUNT}))`);
/** 사십만원인데, "입금됐다 백이십", "오십 보냄" */
export function withSpelledSums(text: string): string {
  const sums = findAmounts(text);
  const isOfMoves = findVerbs(text).some(isOfMoney);
  const spelled = findNumerals(withPlainSigns(text)).filter(
    ({ isSpelled, start, end, value }) =>
      isSpelled &&
      (sums.some((sum) => sum.start <= start && sum.end >= end) ||
        (isOfMoves &&
          value >= 10 &&
          value < 10_000 &&
          /(?:^|\s)$/.test(text.slice(0, start)) &&
          // 천 두 롤 is cloth.
          IS_ALONE.test(text.slice(end)))),
  );
  return spelled.reduceRight(
    (left, { start, end, value }) => `${left.slice(0, start)}${inFigures(value)}${left.slice(end)}`,
    text,
  );
}
const inFigures = (value: number) => (value % 10_000 ? value.toLocaleString('ko') : `${value / 10_000}만`);
export const withPriceInUnits = (text: string) =>
  withFiguresAsSums(withSpelledSums(text)).replace(SHORT_PRICE, '$&만');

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

const NAMES_VAT = /부가(?:가치)?세|VAT|부별/i;
/** 40만원에 부가세 4만원, 44만원; 150만원에 부가세 별도라 165만원: the last one is the price. */
export function withoutNetPrice(text: string): string {
  const sums = findAmounts(text).filter(({ role }) => role !== 'vat');
  for (const [at, net] of sums.entries()) {
    const total = sums.slice(at + 1).find(({ value }) => Math.abs(net.value * 1.1 - value) <= 1);
    const between = text.slice(net.start, total?.start);
    if (!total || !NAMES_VAT.test(between)) continue;
    const days = findDays(between, { today: today() }).map(({ start, end }) => between.slice(start, end));
    return collapseSpaces(
      [text.slice(0, net.start), ...days, '부가세 포함', text.slice(total.start)].join(' '),
    );
  }
  return text;
}

const IS_OF_OTHER = new RegExp(
  `${wordsFor('rest', 'credit', 'owed', 'unpaid', 'discount')}|나머지|남[은음았]|아직|기로|깎|빼|떼|까고|(?<![가-힣])[안못덜]\\s`,
);
/** 명함 3만원, 전단지 12만원 해서 15만원 받았어, 배관 22만 카드 15만 현금 7만 받음: one sum, whatever it is made up of. */
export function withoutPartsOfSum(text: string): string {
  const sums = findAmounts(text).filter(({ role, per }) => role !== 'vat' && !per);
  if (!sums[2]) return text;
  const all = sums.reduce((total, { value }) => total + value, 0);
  // 간판 50만원, 배너 30만원, 명함 20만원: what has a thing of its own is no sum of the others.
  const hasThing = sums.map(({ start }, at) => at > 0 && namesThingOf(text.slice(sums[at - 1]!.end, start)));
  const whole = [!hasThing.at(-1) && sums.at(-1), !hasThing.includes(true) && sums[0]].find(
    (sum) => sum && sum.value * 2 === all,
  );
  const isOther =
    IS_OF_OTHER.test(text) ||
    findVerbs(text).some(({ mood }) => mood === 'coming') ||
    findDays(text, { today: today() }).some(({ start, from }) => start > sums[0]!.start && from > today());
  if (!whole || isOther) return text;
  const label = {
    kind: 'label',
    start: whole.start,
    end: whole.start + text.slice(whole.start).search(/\d/),
  };
  return collapseSpaces(wordsLeft(text, [label, ...sums.filter((sum) => sum !== whole)]));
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
  const sums = withoutPartsOfSum(withoutNetPrice(typed.replace(INSTALMENTS, ' ')));
  const { text } = withoutDeduction(withoutVatApart(sums));
  return collapseSpaces(withoutOwnCosts(text.replace(COUNTED_UP, ' ')).replace(/\(\s*\)/g, ' '));
};
