/** The sums that a text names: what each of them counts, what they make together, and which is a part of which. */
import { today } from '../../core/values/dates';
import { splitVat } from '../../core/values/money';
import { findDays } from '../../korean/days';
import { type Amount, findAmounts } from '../../korean/money/amounts';
import { COUNT, readNumeral, SUM } from '../../korean/money/numerals';
import { isBill } from '../../korean/own-costs';
import { findQuantities } from '../../korean/quantities';
import { readText } from '../../korean/read';
import { withoutSpans } from '../../korean/text';
import { peopleNamedIn } from '../../korean/trade-words';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isSupplier } from '../party/directory';
import { sumOf } from '../rules/amounts';
import { appointmentIn, daysOfWork } from './appointment';
import { hasNote, namesThingOf, notesOn, paymentNotesIn } from './payment-note';
import { payoutIn } from './payout';
import { isShortened, namesGoods } from './priced-parts';
import { seemsSpent } from './spending';
import { knownClientIn, withoutNames } from './title-client';
import { MAX_PIECES } from './title-items';
import { DOOR, withPriceInUnits, withSpelledSums } from './told-sums';

/** "창고 4500" costs no 4,500원. */
const LEAST_BARE = 9999;
const UNITS: Record<string, number> = { 백: 1_000_000, 천: 10_000_000, 만: 10_000 };
/** The 62 of "간판 62" and "간판62", the 1.2백 of "간판 1.2백", 3백5, but neither 600각 nor P5 */
const FIGURE = new RegExp(
  String.raw`(?<![\d백천만A-Za-z.,:~∼-])(\d{1,3}(?:,\d{3})+|\d+(?:\.\d)?)(?:([백천만])([1-9])?(?!\d)|(?=(?:으?로|에서?|은|인데|${wordsFor('came')})?(?![\d가-힣A-Za-z.%~∼-]|:\d)|추가))`,
  'g',
);
/** "간판 3" are three, and "각 2.5" is 25,000원. */
const LEAST_FIGURE = 5;
const IS_YEAR = /^(?:19|20)\d\d$/;
/** "담배 4500", "백시멘트 2포 9천": whoever is known to sell to the firm has sold it for a few notes. */
function seemsBought(text: string): boolean {
  const known = knownClientIn(text);
  return known ? isSupplier(known) && !findVerbs(text).some(isOfMoney) : seemsSpent(text, '');
}

/** Money as people write it among themselves, or in a hurry: without its 만. */
function figuresIn(typed: string): number[] {
  const text = withSpelledSums(typed);
  const { days, times } = appointmentIn(text);
  const others = readText(text).filter(({ kind }) => kind !== 'amount');
  // "잔금 2310 12/31에 들어옴": no day of the job, and no sum either
  const dates = findDays(text, { today: today() }).filter(({ start, end }) =>
    text.slice(start, end).includes('/'),
  );
  const words = withoutSpans(text, [...others, ...days, ...dates, ...times]).replace(DOOR, '');
  return Array.from(words.matchAll(FIGURE)).flatMap(({ 1: digits = '', 2: unit, 3: tenths = 0 }) => {
    const value = Number(digits.replaceAll(',', '')) + Number(tenths) / 10;
    if (digits.includes('.') || unit) return Math.round(value * (UNITS[unit!] ?? 10_000));
    // "담배 4500" is paid with a note, where "창고 4500" is a contract.
    if (value > LEAST_BARE || (value >= 1000 && seemsBought(text))) return value;
    return value < LEAST_FIGURE || IS_YEAR.test(digits) ? [] : Math.round(value * 10_000);
  });
}

const IS_FIGURE = /^[\d.,]+[백천만]?$/;
/** "시트지 12" for 120,000 won, or for 132,000 with the VAT: on paper the price has a column of its own. */
export function withoutSum(work: string, totals: readonly number[]): string {
  const sums = totals.flatMap((total) => [total, splitVat(total).supply]);
  const isSum = (word: string) => IS_FIGURE.test(word) && figuresIn(word).some((sum) => sums.includes(sum));
  return work
    .split(' ')
    .filter((word) => !isSum(word))
    .join(' ');
}

const BY_MEANS = new RegExp(`${wordsFor('means')}(?:으?로)?\\s*$`);
/** "현금 7만원 카드 10만원 받음" */
const areByMeans = (text: string, sums: readonly Amount[]) =>
  sums.every(({ start }) => BY_MEANS.test(text.slice(0, start)));

/** "100만원 할인 5만", "100만원 네고 95만", "6만원 5만원에 해줌" */
const LOWERS = new RegExp(
  `${wordsFor('discount')}|할인가|깎|빼|→|->|[원만천](?:에|으로)\\s?(?:해|하|함|했|맞춰|드[리렸림]|얘기|합의|끝)(?!.*\\d)`,
  'i',
);
/** "12만원에서 10만원", "9만원인데 7만원 받았어": less may have been agreed on, or paid of it. */
const MAY_LOWER = /(?<=[원만천백\d])(?:에서|인데)/;
/** "9만원인데 7만원만 받았어" */
const CAME_IN_PART = new RegExp(
  `^(?!.*(?:깎|빼|${wordsFor('discount')})).*\\d.*\\d\\S*[원만천]만\\s(?:(?:먼저|우선|일단)\\s)?(?:${wordsFor('came', 'transfer')}|주[셨심]|[줬줌]|보[냈냄])`,
);
/** But "간판 120만원 선금 50만원 빼고 70만원 남음" still costs 120만원. */
const isLowered = (text: string, [, second, more]: readonly Amount[]) =>
  second?.role !== 'deposit' &&
  !CAME_IN_PART.test(text) &&
  (LOWERS.test(text) || (!more && MAY_LOWER.test(text) && !NAMES_PAID_PART.test(text) && !payoutIn(text)));
/** "10% 할인", "5프로 네고" */
const LESS_PERCENT = new RegExp(String.raw`(\d{1,2})\s?(?:%|프로|퍼센트)\s?${wordsFor('discount')}`, 'i');

/** "임대 월 45만원 3개월치" */
const SAYS_MONTHLY = /(?<![가-힣])(?:매?월|매달|한\s?달에?)\s?\d/;
const MONTHS = new RegExp(String.raw`^\s*(\d{1,2}|${COUNT})\s?(?:개월|달)\s?(?:치|분)(?![가-힣])`);
/** "30만씩 세번", "20만원씩 3개월" */
const INSTALMENTS = new RegExp(String.raw`^\s*(\d{1,2}|${COUNT})\s?(?:번|회|차례|달|개월)(?![가-힣]{2})`);
/** "배너 4만원 3개", "인부 25만 3일": what stands behind the price of one may count them. Of "명함 3만원 500매" it is a lot. */
function timesBehind(text: string, { end, per }: Amount): number {
  const rest = text.slice(end);
  const [count] = findQuantities(text).filter(({ start }) => start >= end && !text.slice(end, start).trim());
  if (count) return count.value <= MAX_PIECES ? count.value : 1;
  const [, months] = MONTHS.exec(rest) ?? [];
  if (months && SAYS_MONTHLY.test(text)) return readNumeral(months);
  const [, turns] = (per && INSTALMENTS.exec(rest)) || [];
  if (turns) return readNumeral(turns);
  return /^\s*(?:\d{1,2}일|하루|이틀|사흘|나흘|닷새)/.test(rest) ? daysOfWork(text) : 1;
}

/** "폐기물 1톤 2차 35만원씩": of several counts, the one beside the price is priced. 2층 and 3월 count nothing. */
const COUNTED_BY_PRICE = new RegExp(
  String.raw`(?<!\d)(\d{1,3})\s?(?![층월동호시각천백만원])[가-힣]{1,2}\s+${SUM}\s?씩`,
);
/** "간판 1천5백" is 15 million, where "주차비 3천" and the 3천 of "명함 2만5천원 택배비 3천" take three notes. */
function wonIn(text: string, amount: Amount): number {
  const isSmall =
    isBill(text) ||
    seemsBought(text) ||
    findAmounts(text).some(({ value }) => value >= 10_000 && value < 1_000_000);
  const isOfThousands = isShortened(text.slice(amount.start, amount.end), amount) && !isSmall;
  return amount.value * (isOfThousands ? 10_000 : 1);
}

/** "50만원 입금 30만원 입금": each has come by itself, and belongs to whoever has sent it. */
function areTwoPayments(text: string, sums: readonly Amount[]): boolean {
  const notes = paymentNotesIn(text);
  const isPaid = (sum: Amount) => !sum.role && notesOn(sum, notes, sums).some(({ says }) => says === 'come');
  return sums.length > 1 && sums.every(isPaid);
}

/** "잔금 200만원 받고 20만원은 서비스", "120만원 들어왔는데 그중 20만원은 계약금": the first sum has come, and is no price. */
function hasComeFirst(text: string, [first, other]: readonly Amount[]): boolean {
  const behind = other ? text.slice(first?.end).trimStart() : '';
  const [verb] = findVerbs(behind);
  return (
    verb?.start === 0 && isOfMoney(verb) && !verb.isNegated && ['done', 'link', 'noun'].includes(verb.mood)
  );
}

/** "현수막 10m 3장 m당 8천원": each of them has that length, or all together. */
function sumsByLength(text: string, { per, value }: Amount): number[] {
  const counts = findQuantities(text);
  const length = counts.findLast(({ measure }) => measure === per)?.value ?? 0;
  const pieces = counts.find(({ measure }) => measure === '개')?.value ?? 1;
  const isOfLength = per && !['개', '명', '일'].includes(per);
  return isOfLength && length && pieces > 1 ? [value * length * pieces, value * length] : [];
}

/** "각 15", "장당 4", "10씩", "하나에 70" */
const IS_OF_EACH = /(?<![가-힣\d])(?:각|하나에|한\s?[개장대]에)\s?\d|[가-힣]당\s?\d|\d\s?씩/;
/** "1층 2층 안내판 각 4만원", "배너랑 현수막 각각 5만원" */
const NAMED_BEFORE_EACH = /(?:이?랑|하고)\s(?=.*각)|층\s(?=\d+층.*각)/g;

/** Each figure with what it counts: of "목수 2명 3일 25만원씩" 150만원. */
function countedSums(text: string, figures: readonly number[], amounts: readonly Amount[]): number[] {
  // "현수막 5m 2장, 장당 4만원": the length counts nothing.
  const isOfPiece = amounts.some(({ per }) => per === '개');
  const counts = findQuantities(text).filter(
    ({ measure }) => !isOfPiece || ['개', '명', '일'].includes(measure),
  );
  const hasUnitPrice = amounts.some(({ per }) => per);
  // "김반장 일당 15만원 최반장 일당 18만원": each of them has his own.
  const isOfEach = amounts.filter(({ per }) => per === '일').length > 1;
  const named = !isOfEach && counts.every(({ measure }) => measure === '일') ? peopleNamedIn(text) : 0;
  const people = counts.find(({ measure }) => measure === '명')?.value ?? (named > 1 ? named : undefined);
  const [count, other] = counts;
  const things = (withoutNames(text).match(NAMED_BEFORE_EACH)?.length ?? 0) + 1;
  const priced = Number(COUNTED_BY_PRICE.exec(text)?.[1]) || (count && !other ? count.value : things);
  const pieces = hasUnitPrice || IS_OF_EACH.test(text) ? (people ? people * daysOfWork(text) : priced) : 1;
  return figures.map((figure, at) => {
    const amount = amounts[at];
    if (!amount) return figure * pieces;
    const won = wonIn(text, amount);
    if (won !== figure) return won;
    if (amount.per === '일') return figure * (people ?? 1) * daysOfWork(text);
    return amount.per || !hasUnitPrice ? figure * Math.max(pieces, timesBehind(text, amount)) : figure;
  });
}

/** What is left of the first of two sums: "100만원 할인 5만", "6만원 5만원에 해줌". */
function loweredSum(text: string, [first = 0, second = 0]: readonly number[]): number {
  const percent = Number(LESS_PERCENT.exec(text)?.[1] ?? 0);
  if (second >= first) return 0;
  return second > first / 2 ? second : first - (second || Math.round((first * percent) / 100));
}

const REST = new RegExp(wordsFor('rest'));
/** What several sums make together; 0 where they are parts of one, or one holds the others. */
function totalOf(text: string, sums: readonly number[], amounts: readonly Amount[]): number {
  const isWhole =
    (areTwoPayments(text, amounts) && !knownClientIn(text)) ||
    amounts.some(({ role }) => role === 'total') ||
    // 120만원 중에 40만원, 30만원인가 40만원인가
    /\d\S*(?:\s?중(?!도)|인[가지]\s)/.test(text);
  if (isWhole) return 0;
  // Of "간판 60만원 계약금 20만원" one is a part of the other, of "배너 9만원 시트 5만원 외상" none.
  const parts = ['deposit', 'included', ...(REST.test(text) ? ['balance'] : [])];
  const prices = sums.filter((_, at) => !parts.includes(amounts[at]?.role ?? ''));
  // "합판 72만원어치 가져왔는데 30만원만 주고 왔어": nothing adds them up.
  const isAlone = ({ start }: Amount, at: number) =>
    at > 0 && !namesThingOf(text.slice(amounts[at - 1]!.end, start));
  if (prices.length === amounts.length && !areByMeans(text, amounts) && amounts.some(isAlone)) return 0;
  return sumOf(prices[0] ? prices : sums, (sum) => sum);
}

const LEAST_A_DAY = 100_000;
const IS_COUNTED_BEHIND = /^\s*[*x×]?\s*(?:\d|[한두세네]\s?명|이틀|사흘|나흘|닷새)/;
/**
 * "일용직 2명 일당 36만원": what they get together, unless it is said of each, as in "일당 25만원 2명", or would be less than anybody works for.
 */
export const isForAll = (text: string, { value, per, end }: Amount, count: number) =>
  per === '일' &&
  // 이틀 했고 하루 30만원 is said of each day.
  count > (/하루\S?\s?\d/.test(text) ? daysOfWork(text) : 1) &&
  value / count >= LEAST_A_DAY &&
  !/씩|(?<![가-힣])각/.test(text) &&
  !IS_COUNTED_BEHIND.test(text.slice(end));

/** What the text's money may come to: each sum that it names, and what they make together. */
export function sumsIn(text: string): number[] {
  const amounts = findAmounts(text.replace(/[~∼〜]/g, '/')).filter(
    ({ role, value, isBare }) => value > (isBare ? LEAST_BARE : 0) && role !== 'vat',
  );
  const byLength = amounts.flatMap((amount) => sumsByLength(text, amount));
  if (byLength[0]) return byLength;
  const figures = amounts[0] ? amounts.map(({ value }) => value) : figuresIn(text);
  const sums = countedSums(text, figures, amounts);
  if (amounts[0] && !amounts[1] && isForAll(text, amounts[0], sums[0]! / figures[0]!)) return figures;
  const behind = text.slice(amounts[0]?.end);
  // "잔금 50만원 받고 5만원 깎아줌"
  const hasComeWhole = /^\s?(?:받[고았음]|입금|들어[왔옴])/.test(behind);
  const lowered = hasComeWhole || !isLowered(text, amounts) ? 0 : loweredSum(text, sums);
  if (lowered) return [lowered, ...sums];
  if (hasComeFirst(text, amounts)) return sums;
  // "현수막 3만원 배너 5만원 8만원 입금", "간판 60만원 30만원은 현금 30만원은 외상"
  const total = sumOf(sums, (sum) => sum);
  const wholes = [sums.at(-1), ...(namesGoods(behind) ? [] : [sums[0]])];
  const whole = sums.length > 2 && wholes.find((sum) => sum! * 2 === total);
  if (whole) return [whole, ...sums];
  // "인부 3명 4일 18만씩 216만": both are one sum.
  const isCountedUp = sums.some((sum, at) => sum !== figures[at] && figures.includes(sum));
  const all = isCountedUp ? 0 : totalOf(text, sums, amounts);
  // "목수 2명 일당 50만": for each of them, or for both? But "모듈 200개 개당 850원" are never 850원.
  const [count, other] = findQuantities(text).filter(({ measure }) => ['개', '명', '일'].includes(measure));
  const isOfOne = (at: number) => amounts[at]?.per === '개' && count?.measure === '개' && !other;
  return [...(all ? [all] : []), ...sums, ...figures.filter((_, at) => !isOfOne(at))];
}

export const NAMES_REST = new RegExp(`${wordsFor('rest', 'owed', 'credit')}|나머지|남[은음았김겨]|유보|보류`);
/**
 * "7만원 받음 나머지 10만원 다음주", "1100만 입금 하자유보 230 남김": up to where the payment is told, and what is left to pay. That has
 * not come, though both together are what was owed.
 */
export function withoutRest(text: string): [told: string, rest: number] {
  const note = paymentNotesIn(text).findLast(({ says }) => says !== 'to-come');
  const [told, behind] = [text.slice(0, note?.end), note ? text.slice(note.end) : ''];
  const rest = NAMES_REST.test(behind) && (findAmounts(behind)[0]?.value ?? figuresIn(behind)[0]);
  return rest && sumsIn(told)[0] ? [told, rest] : [text, 0];
}

/** "56만원 중 10만원 줌", "90만원인데 50만원 먼저 보냄" */
export const NAMES_PAID_PART = new RegExp(
  String.raw`\d\S*\s?(?:중에?서?\s.*\d\S*|\s(?:먼저|우선|일단))\s(?:[줬줌]|보[냈냄]|${wordsFor('pay')})`,
);
/** "잔금 220 중 100 카드": the second sum is what has moved, whatever follows it. */
const OF_WHOLE = /\d\S*\s?(?:중(?:에서?)?|가운데)\s?\d/;
export const NAMES_DEPOSIT = new RegExp(String.raw`\d.*\s${wordsFor('deposit')}\s?\d`);
const DEPOSIT_FIRST = new RegExp(String.raw`^\D*${wordsFor('deposit')}\s?\d`);
/** "선금 30 주고 감 간판 90" names the price last, where "계약금 1000만 잔금 2000만" are its parts. */
export const isPriceLast = (text: string) => DEPOSIT_FIRST.test(text) && !NAMES_REST.test(text);
/**
 * "간판 60 계약금 20", "인테리어 800만원 중 200만원 받음": the smaller sum behind a price may have been paid of it. "7만원 받음 나머지
 * 10만원 다음주" has both parts of a price.
 */
export function pricePaidInPart(typed: string): number[] {
  const text = withPriceInUnits(typed);
  const [told, rest] = withoutRest(text);
  if (rest) {
    const ofPrice = pricePaidInPart(told);
    const [paid = 0] = sumsIn(told);
    return ofPrice[0] ? ofPrice : [paid + rest, paid];
  }
  const amounts = findAmounts(text).filter(({ isBare, role }) => !isBare && role !== 'vat');
  // "데크 680 선금 200"
  const figures = amounts[0] || !NAMES_DEPOSIT.test(text) ? [] : figuresIn(text);
  if (figures[1] && !figures[2] && figures[1] < figures[0]!) return figures;
  const values = amounts.map((sum) => wonIn(text, sum));
  const [first = 0, last = 0] = values;
  if (first < last && !values[2] && isPriceLast(text)) return [last, first];
  // "냉장고 수리 18만원 부품값 6만원인데 18만원만 입금": both are the price, and what is for nothing else was paid of it.
  const isPaid = ({ role, start }: Amount, at: number) =>
    at > 0 && (role === 'deposit' || !namesThingOf(text.slice(amounts[at - 1]!.end, start)));
  const at = amounts.findIndex(isPaid);
  const [price, paid] = [values.slice(0, at), values.slice(at)].map((sums) => sumOf(sums, (sum) => sum));
  if (areByMeans(text, amounts)) return [];
  if (at < 1 || paid! >= price! || hasComeFirst(text, amounts)) return [];
  if (isLowered(text, amounts)) return [];
  const hasMoved =
    hasNote(text, 'come', 'part', 'may-come') ||
    [NAMES_DEPOSIT, OF_WHOLE, NAMES_PAID_PART].some((part) => part.test(text)) ||
    payoutIn(text) !== undefined;
  return hasMoved ? [price!, paid!] : [];
}
