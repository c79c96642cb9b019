/**
 * What the money in a typed text is: the one answer for the job form, the phone's line and the assistant. Either it is
 * certain and fills in by itself, or the user picks one of the options with a tap. Nothing in between.
 */

import { today } from '../../core/values/dates';
import { splitVat } from '../../core/values/money';
import { findDays } from '../../korean/days';
import { type Amount, findAmounts } from '../../korean/money/amounts';
import { COUNT, readNumeral } from '../../korean/money/numerals';
import { findVat } from '../../korean/money/vat';
import { findQuantities } from '../../korean/quantities';
import { readText } from '../../korean/read';
import { collapseSpaces, UNDERSTOOD, withoutSpans, wordsLeft } from '../../korean/text';
import { isNobody, isWorkWord, peopleNamedIn } from '../../korean/trade-words';
import { findVerbs } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isWages, usualVatMode } from '../documents/carry-over';
import { getQuoteVatBreakdown } from '../documents/totals';
import { isSupplier } from '../party/directory';
import { isNoParty } from '../party/vendors';
import { sumOf } from '../rules/amounts';
import { askedOn } from '../rules/claims/instalments';
import { claimOn } from '../rules/ledger/ledgers';
import { appointmentIn, daysOfWork } from './appointment';
import { paysNextStage } from './contracts';
import { orderOf } from './message-order';
import { withoutIntroduction } from './new-client';
import { isOfOpenJob, paysPlannedJob } from './open-job';
import { billsForAdvance, namesAdvance } from './paid-ahead';
import { askedPart, notesOn, type PaymentNote, paymentNotesIn, portionsIn } from './payment-note';
import { isHandedOver, mayBePaid, payoutIn, saysOwedByUs, saysPaidByUs } from './payout';
import {
  CHANGES_PRICE,
  EARLIER,
  hasProduct,
  isBill,
  isOldDebt,
  isShortened,
  namesGoods,
  namesOffer,
  ownCostsIn,
  sumOfOwnCosts,
} from './priced-parts';
import { gaveBack, gotBack, hasToPay, isOwed, lessOwedIn, tellsOfOpenMoney } from './settled-debt';
import {
  depositsIn,
  LEADING_TAGS,
  type PricedTitle,
  parseScheduleSmartTitle,
  receivedOf,
  saysCalledOff,
} from './smart-title';
import { asksForPrice, paidFor, seemsSpent } from './spending';
import { clientOfTitle, knownClientIn, namesSeveralClients, withoutNames } from './title-client';
import { MAX_PIECES } from './title-items';
import { withoutUnitPrice, withoutWithheldTax, withSumsOfDeal } from './told-sums';

export type MoneyKind =
  /** New work, which the client owes. */
  | 'billed'
  /** The price of work that nobody has ordered yet. */
  | 'offered'
  /** New work that is paid. */
  | 'paid'
  /** A client has paid for what is in the books. */
  | 'received'
  /** The firm has paid for what is in the books. */
  | 'repaid'
  /** A client has paid for what is still to be billed. */
  | 'prepaid_in'
  /** The firm has paid for what is still to be bought. */
  | 'prepaid_out'
  /** The firm has bought something, or hired somebody. */
  | 'spent'
  /** A debt from earlier books. */
  | 'carried';

export interface MoneyOption {
  kind: MoneyKind;
  /** With its VAT. */
  sum: number;
  /** Empty when the text names nobody for it. */
  party: string;
  /** What has come in of it already, or was paid of what is spent. */
  received?: number;
  /** What the firm itself pays for the work, where the text names that beside its price. */
  cost?: number;
  /** It is a deposit or an advance. */
  isAhead?: true;
  /** The open bill that a deposit was for, where the party has several. */
  bill?: { id: string; name: string };
}

const MOST_SUMS = 4;
/** "창고 4500" costs no 4,500원. */
const LEAST_BARE = 9999;
const UNITS: Record<string, number> = { 백: 1_000_000, 천: 10_000_000, 만: 10_000 };
/** The 62 of "간판 62" and "간판62", the 1.2백 of "간판 1.2백", 3백5, but neither 600각 nor P5 */
const FIGURE = new RegExp(
  String.raw`(?<![\d백천만A-Za-z.,:~∼-])(\d{1,3}(?:,\d{3})+|\d+(?:\.\d)?)(?:([백천만])([1-9])?(?!\d)|(?=(?:으?로|에서?|은|인데|${wordsFor('came')})?(?![\d가-힣A-Za-z.%-])|추가))`,
  'g',
);
/** "간판 3" are three, and "각 2.5" is 25,000원. */
const LEAST_FIGURE = 5;
const IS_YEAR = /^(?:19|20)\d\d$/;
/** The 1203 of "래미안 1203 누수 35", but not the 150 of "대성목재 150 결제" */
const DOOR = new RegExp(
  String.raw`(?<=^\S+ )\d{3,4}(?= (?!받|들어|보[냄냈]|[줌줬갚]|${wordsFor('receive', 'pay', 'means', 'credit')})[가-힣])`,
);
/** Money as people write it among themselves, or in a hurry: without its 만. */
function figuresIn(text: string): number[] {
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
    if (value > LEAST_BARE || (value >= 1000 && !knownClientIn(text) && seemsSpent(text, ''))) return value;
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

/** "100만원 할인 5만", "100만원 네고 95만", "6만원 5만원에 해줌" */
const LOWERS = new RegExp(
  `${wordsFor('discount')}|할인가|깎|빼|에서|인데|→|->|[원만천]에\\s?(?:해|하기|함|했|맞춰|드[리렸림])`,
  'i',
);
/** "10% 할인", "5프로 네고" */
const LESS_PERCENT = new RegExp(String.raw`(\d{1,2})\s?(?:%|프로|퍼센트)\s?${wordsFor('discount')}`, 'i');
const REST = new RegExp(wordsFor('rest'));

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
const COUNTED_BY_PRICE =
  /(?<!\d)(\d{1,3})\s?(?![층월동호시각천백만원])[가-힣]{1,2}\s+\d[\d,.]*\s?[천백십만]*\s?원?\s?씩/;
/** "간판 1천5백" is 15 million, where "주차비 3천" and the 3천 of "명함 2만5천원 택배비 3천" take three notes. */
function wonIn(text: string, amount: Amount): number {
  const isSmall =
    isBill(text) ||
    /택배|배송/.test(text) ||
    findAmounts(text).some(({ value }) => value >= 10_000 && value < 1_000_000);
  const isOfThousands = isShortened(text.slice(amount.start, amount.end), amount) && !isSmall;
  return amount.value * (isOfThousands ? 10_000 : 1);
}

/** "50만원 입금 30만원 입금": each has come by itself, and belongs to whoever has sent it. */
function areTwoPayments(text: string, sums: readonly Amount[]): boolean {
  const notes = paymentNotesIn(text, readText(text));
  const isPaid = (sum: Amount) => !sum.role && notesOn(sum, notes, sums).some(({ says }) => says === 'come');
  return sums.length > 1 && sums.every(isPaid);
}

/** "잔금 200만원 받고 20만원은 서비스": the first sum has come, and the second one is another matter. */
const hasComeFirst = (text: string, [first]: readonly Amount[]) =>
  first !== undefined && /^\s?받고/.test(text.slice(first.end));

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

/** What the text's money may come to: each sum that it names, and what they make together. */
function sumsIn(text: string): number[] {
  const amounts = findAmounts(text.replace(/[~∼〜]/g, '/')).filter(
    ({ role, value, isBare }) => value > (isBare ? LEAST_BARE : 0) && role !== 'vat',
  );
  const byLength = amounts.flatMap((amount) => sumsByLength(text, amount));
  if (byLength[0]) return byLength;
  const figures = amounts[0] ? amounts.map(({ value }) => value) : figuresIn(text);
  // "현수막 5m 2장, 장당 4만원": the length counts nothing.
  const isOfPiece = amounts.some(({ per }) => per === '개');
  const counts = findQuantities(text).filter(
    ({ measure }) => !isOfPiece || measure === '개' || measure === '명' || measure === '일',
  );
  const hasUnitPrice = amounts.some(({ per }) => per);
  const isOfEach = hasUnitPrice || IS_OF_EACH.test(text);
  const named = counts.every(({ measure }) => measure === '일') ? peopleNamedIn(text) : 0;
  const people = counts.find(({ measure }) => measure === '명')?.value ?? (named > 1 ? named : undefined);
  const [count, other] = counts;
  const things = (withoutNames(text).match(NAMED_BEFORE_EACH)?.length ?? 0) + 1;
  const priced = Number(COUNTED_BY_PRICE.exec(text)?.[1]) || (count && !other ? count.value : things);
  // "목수 2명 3일 25만원씩"
  const counted = people ? people * daysOfWork(text) : priced;
  const pieces = isOfEach ? counted : 1;
  const sums = figures.map((figure, at) => {
    const amount = amounts[at];
    if (!amount) return figure * pieces;
    const won = wonIn(text, amount);
    if (won !== figure) return won;
    if (amount.per === '일') return figure * (people ?? 1) * daysOfWork(text);
    return amount.per || !hasUnitPrice ? figure * Math.max(pieces, timesBehind(text, amount)) : figure;
  });
  const [first = 0, second = 0] = sums;
  const percent = Number(LESS_PERCENT.exec(text)?.[1] ?? 0);
  // "잔금 50만원 받고 5만원 깎아줌"
  const hasComeWhole = /^\s?(?:받[고았음]|입금|들어[왔옴])/.test(text.slice(amounts[0]?.end));
  const isLowered = LOWERS.test(text) && second < first && !hasComeWhole;
  const off = second || Math.round((first * percent) / 100);
  if (isLowered) return [second > first / 2 ? second : first - off, ...sums];
  if (hasComeFirst(text, amounts)) return sums;
  // "간판 60만원 30만원은 현금 30만원은 외상"
  const isSplit =
    sums.length > 2 &&
    first === sumOf(sums.slice(1), (sum) => sum) &&
    !namesGoods(text.slice(amounts[0]?.end));
  // "현수막 3만원 배너 5만원 8만원 입금"
  const whole = sums.at(-1) ?? 0;
  if (sums.length > 2 && whole === sumOf(sums.slice(0, -1), (sum) => sum)) return [whole, ...sums];
  // "인부 3명 4일 18만씩 216만": both are one sum.
  const isCountedUp = sums.some((sum, at) => sum !== figures[at] && figures.includes(sum));
  const hasWhole =
    isCountedUp ||
    isSplit ||
    (areTwoPayments(text, amounts) && !knownClientIn(text)) ||
    amounts.some(({ role }) => role === 'total') ||
    /\d\S*\s?중(?!도)/.test(text);
  // Of "간판 60만원 계약금 20만원" one is a part of the other, of "배너 9만원 시트 5만원 외상" none.
  const parts = ['deposit', 'included', ...(REST.test(text) ? ['balance'] : [])];
  const prices = sums.filter((_, at) => !parts.includes(amounts[at]?.role ?? ''));
  const all = sumOf(prices[0] ? prices : sums, (sum) => sum);
  // "목수 2명 일당 50만": for each of them, or for both? But "모듈 200개 개당 850원" are never 850원.
  const isOfOne = (at: number) => amounts[at]?.per === '개' && count?.measure === '개' && !other;
  return [...(hasWhole ? [] : [all]), ...sums, ...figures.filter((_, at) => !isOfOne(at))];
}

/** Whose new work it may be. A new name has to look like one: nobody owes money as 옥상방수. */
function customerIn(text: string, client: string): string {
  if (!isNoParty(client)) return client;
  if (namesSeveralClients(text)) return '';
  const spans = readText(text);
  const [sum] = spans.filter(({ kind }) => kind === 'amount');
  // 서초빌라 302호 is another customer than 서초빌라 401호.
  const others = spans.filter((span) => span.kind !== 'code' || !['address', 'name'].includes(span.code));
  const words = wordsLeft(text, others);
  const beforePrice = withoutIntroduction(words.slice(0, sum?.start).trim());
  const { name, exists } = clientOfTitle(words.trim(), '', beforePrice);
  // "50만원 입금됨", "30만원 보내줘야 돼"
  const isTold = name !== '' && findVerbs(words).some(({ start }) => words.startsWith(name, start));
  return exists || !(isNobody(name) || isWorkWord(name) || isTold) ? name : '';
}

/** "이월 만복상회", "옛날장부 진미식당": that word is nobody's name. */
const STARTS_EARLIER = new RegExp(`^\\S*(?:${EARLIER})\\S*\\s+`);

const hasNote = (text: string, ...wanted: PaymentNote['says'][]) =>
  paymentNotesIn(text, readText(text)).some(({ says }) => wanted.includes(says));
/** Also "계약금 50 받음", where the sum has no unit. */
const saysCome = (text: string) =>
  hasNote(findAmounts(text)[0] ? text : text.replace(/\d(?=\s+[가-힣]+$)/, '$&만'), 'come');

const ON_CREDIT = new RegExp(String.raw`${wordsFor('credit')}(?:으?로|임|함)?[\s)\]]*$`);
const CREDIT_BEHIND_SUM = new RegExp(String.raw`[만천백\d]원?\s?${wordsFor('credit')}(?![값대금])`);
/** Whatever it was for, it is in the books. */
const NAMES_DEBT = /밀린|외상[값대]/;
/** What it may be, the likeliest first. */
function kindsOf(text: string, party: string): MoneyKind[] {
  const payout = payoutIn(text);
  const kinds = kindsByBooks(text, party);
  if (!payout) return kinds;
  // "이반장 일당 25만원 하늘카페": no customer pays him.
  const isWage = payout.payee !== '' && isWages(text);
  return [...new Set<MoneyKind>(['spent', ...kinds.filter((kind) => !isWage || kind === 'repaid')])];
}

function kindsByBooks(text: string, party: string): MoneyKind[] {
  const isSpent = seemsSpent(text, party);
  const hasCome = saysCome(text);
  const isOffer = !hasCome && namesOffer(text);
  const claim = claimOn(party);
  const isOwedSum = findAmounts(text).some(({ value }) => isOwed(claim, value));
  // What is more than all that is owed
  const isOfNextStage = paysNextStage(text, party) && (sumsIn(text)[0] ?? 0) > claim.total + claim.planned;
  // "3월분 기성 500만원 청구" while other sums are open
  const isAskedNow = asksForPrice(text, party) && !isOwedSum && !NAMES_REST.test(text);
  const isOfBooks =
    !isOffer && !isOfNextStage && !isAskedNow && askedPart(text) === 1 && tellsOfOpenMoney(text, party);
  const sold: MoneyKind[] = hasCome ? ['paid', 'billed'] : [isOffer ? 'offered' : 'billed', 'paid'];
  // A supplier who owes nothing has sent nothing back.
  const owes = !isSupplier(party) || claim.total > 0 || findVerbs(text).some(({ verb }) => verb === 'refund');
  const settled: MoneyKind[] = party
    ? [...(isSupplier(party) ? ['repaid' as const] : []), ...(owes ? ['received' as const] : [])]
    : [];
  if (isOldDebt(text)) {
    if (hasCome && isOfBooks) return [...settled, 'carried', 'billed'];
    // "대한아크릴 지난달 외상 50만원 정리" pays what is open with them.
    if (isSupplier(party) && owesNamedSum(text, party)) return [...settled, 'carried', 'billed'];
    // "지난주 목수 1명 28만 아직 못 줌", "작년 12/31 대성목재 각재 38만 외상"
    const namesCost = !/이월|미수|못\s?받/.test(text) && seemsSpent(withoutNames(text), '');
    if (namesCost) return ['spent', ...settled, 'carried', 'billed'];
    // "작년 12월 공구렌탈 11만원 냄"
    return ['carried', ...settled, 'billed', ...(/이월|미수/.test(text) ? [] : (['spent'] as const))];
  }
  if (isSupplier(party) && gotBack(text)) return ['received', 'spent', ...sold];
  // "대한아크릴 27만원 외상" is one more debt to a supplier, where "외상값 27만원" pays the former ones.
  // So is "대한아크릴 전선 12만원 외상 하늘카페", where the site stands last.
  const isOnCredit = ON_CREDIT.test(text) || (CREDIT_BEHIND_SUM.test(text) && saysOwedByUs(text));
  if (isSupplier(party) && isOnCredit) return ['spent', ...settled, ...sold];
  // "김반장 밀린 노임 30만원 송금"
  if (isSupplier(party) && NAMES_DEBT.test(text) && claimOn(party, false).total > 0)
    return [...settled, 'spent', ...sold];
  // "하늘카페 크레인 25만원": what a job takes is a cost, whatever its client owes.
  // But "베란다 페인트 45만원 입금" pays for that job, where just so much is owed.
  const isPaidBack = hasCome && isOwedSum && /입금|들어[왔옴]|받[음았]/.test(text);
  if (isOfBooks && (!isSpent || isSupplier(party) || isPaidBack)) return [...settled, ...sold, 'spent'];
  return isSpent ? ['spent', ...sold, ...settled] : [...sold, ...settled, 'spent'];
}

/** Nothing stands before the sum but names and what the money is called: any other word may be the work. */
const NAMES_NO_WORK = new RegExp(`^(?:${wordsFor('deposit', 'rest', 'owed')}|[\\s${UNDERSTOOD}])*\\d`);
/** "50만원 받으러 가기", "잔금 50만원 입금 예정": a reminder of what is in the books. */
function isReminder(text: string): boolean {
  if (saysCome(text)) return false;
  const toCome = [
    ...findVerbs(text).filter(({ mood }) => mood === 'coming'),
    ...paymentNotesIn(text, readText(text)).filter(({ says }) => says === 'to-come'),
  ];
  const words = withoutSpans(text, [...toCome, ...appointmentIn(text).days]);
  return toCome[0] !== undefined && NAMES_NO_WORK.test(withoutNames(words));
}

/** "대성전기 18만원 월요일에 보내야 돼": the debt stands in the books, so nothing new is bought, and nothing is paid yet. */
const owesNamedSum = (text: string, party: string) =>
  findAmounts(text).some(({ value }) => isOwed(claimOn(party, false), value));

const PAID_WHOLE = new RegExp(wordsFor('receiveAll'));
/** Of "간판 220만원 완납" a part may have come before. */
function openSum(text: string, client: string, sum: number): number {
  const { total, planned } = claimOn(client);
  return PAID_WHOLE.test(text) && total + planned > 0 ? Math.min(sum, total + planned) : sum;
}

const SHORT_SUM = /(?<=\s)\d{1,4}(?=\s[가-힣]{2,}(?:\s|$))/g;
const NAMES_REST = new RegExp(`${wordsFor('rest', 'owed', 'credit')}|나머지|남[은음았김겨]|유보|보류`);
/** "10만원은 월말", "10만원은 담주에 준대", but "문고리 2만원은 나중에" is another price. */
const isPutOff = (text: string) =>
  !namesGoods(text) &&
  (findVerbs(text).some(({ mood }) => mood === 'coming') ||
    findDays(text, { today: today() }).some(({ to }) => to > today()));
/**
 * "7만원 받음 나머지 10만원 다음주", "1100만 입금 하자유보 230 남김": up to where the payment is told, and what is left to pay. That has
 * not come, though both together are what was owed.
 */
function withoutRest(text: string): [told: string, rest: number] {
  const note = paymentNotesIn(text, readText(text)).findLast(({ says }) => says !== 'to-come');
  const [told, behind] = [text.slice(0, note?.end), note ? text.slice(note.end) : ''];
  const isRest = NAMES_REST.test(behind) || isPutOff(behind);
  const rest = isRest && (findAmounts(behind)[0]?.value ?? figuresIn(behind)[0]);
  return rest && sumsIn(told)[0] ? [told, rest] : [text, 0];
}

/** "56만원 중 10만원 줌", "90만원인데 50만원 먼저 보냄" */
const NAMES_PAID_PART = new RegExp(
  String.raw`\d\S*\s?(?:중에?서?\s.*\d\S*|\s(?:먼저|우선|일단))\s(?:[줬줌]|보[냈냄]|${wordsFor('pay')})`,
);
/** "잔금 220 중 100 카드": the second sum is what has moved, whatever follows it. */
const OF_WHOLE = /\d\S*\s?(?:중(?:에서?)?|가운데)\s?\d/;
const NAMES_DEPOSIT = new RegExp(String.raw`\d.*\s${wordsFor('deposit')}\s?\d`);
const DEPOSIT_FIRST = new RegExp(String.raw`^\D*${wordsFor('deposit')}\s?\d`);
/** "선금 30 주고 감 간판 90" names the price last, where "계약금 1000만 잔금 2000만" are its parts. */
const isPriceLast = (text: string) => DEPOSIT_FIRST.test(text) && !NAMES_REST.test(text);
/**
 * "간판 60 계약금 20", "인테리어 800만원 중 200만원 받음": the smaller sum behind a price may have been paid of it. "7만원 받음 나머지
 * 10만원 다음주" has both parts of a price.
 */
function pricePaidInPart(text: string): number[] {
  // "50 받고 38 남음"
  const isShort = !findAmounts(text)[0] && NAMES_REST.test(text);
  const [told, rest] = withoutRest(isShort ? text.replace(SHORT_SUM, '$&만') : text);
  if (rest) {
    const ofPrice = pricePaidInPart(told);
    const [paid = 0] = sumsIn(told);
    return ofPrice[0] ? ofPrice : [paid + rest, paid];
  }
  const amounts = findAmounts(text);
  const marked = amounts.flatMap((sum) => (sum.isBare ? [] : wonIn(text, sum)));
  const [first = 0, last = 0, more] = marked[1] ? marked : figuresIn(text);
  const isDepositFirst = first < last && isPriceLast(text);
  const [price, paid] = isDepositFirst ? [last, first] : [first, last];
  if (more !== undefined || !paid || paid >= price || areTwoPayments(text, amounts)) return [];
  if (hasComeFirst(text, amounts)) return [];
  const isPart =
    !LOWERS.test(text) && (isDepositFirst || NAMES_DEPOSIT.test(text) || hasNote(text, 'come', 'part'));
  const [one, second] = amounts;
  const between = one && second ? text.slice(one.end, second.start) : undefined;
  // "시트지 28만원인데 10만원 선지급했음": what is paid out behind a price, and not for other goods, is a part of it.
  const isPaidOut =
    between !== undefined && !namesGoods(between) && !isBill(between) && payoutIn(text) !== undefined;
  // "하청 300만원 줬고 나머지 100만원은 담달"
  if (isPaidOut && second?.role === 'balance') return [price + paid, price];
  return isPart || isPaidOut || NAMES_PAID_PART.test(text) || OF_WHOLE.test(text) ? [price, paid] : [];
}

/** What has come of the money that a client has to pay, where the words name no sum: "잔금 받음", "선금 50% 입금". */
function sumsWithoutFigure(text: string, client: string): number[] {
  const claim = claimOn(client);
  const { open, later } = claim;
  const whole = claim.total || claim.planned;
  const share = sumOf(portionsIn(text), (portion) => portion.share ?? 0);
  // Of a contract that is paid in parts, the part that is asked for now
  if (!share || share > 1) return [...new Set([askedOn(claim) || whole, whole])];
  const ofJobs = [...open, ...later].map(({ row, amount }) =>
    Math.min(amount, Math.round(row.totalAmount * share)),
  );
  return [...new Set(ofJobs)].slice(0, MOST_SUMS);
}

const saysDebtPaid = (text: string) =>
  (NAMES_REST.test(text) || /대금|밀린/.test(text)) &&
  findVerbs(text).some(({ verb, mood, isNegated }) => verb === 'pay' && mood === 'done' && !isNegated);

/** What a text's money may be, also where one kind seems certain. */
export function moneyOptions(title: string, client = ''): MoneyOption[] {
  const options = optionsFor(title, client);
  const cost = payoutIn(title) ? 0 : sumOfOwnCosts(title);
  if (!cost) return options;
  const [price] = optionsFor(collapseSpaces(wordsLeft(title, ownCostsIn(title))), client);
  if (!price || !isOfSale(price) || price.sum <= cost) return options;
  // "간판 150만원 재료비 60만원" is paid out of the price, "도배 60만원 인건비 40만원" rather charged on top.
  const others = NAMES_LABOUR.test(title) ? options.splice(0, 1) : [];
  return [...others, { ...price, cost }, ...options];
}

const NAMES_LABOUR = new RegExp(`${wordsFor('labour')}|(?:시공|설치|작업|철거)비|공임`);

const isOfSale = ({ kind }: MoneyOption) => kind === 'billed' || kind === 'paid' || kind === 'offered';

/** "아크릴 단가 올랐어요 24만원", "LED바 4천원에서 4천5백원으로 인상": what things cost from now on, and none was bought yet. */
const IS_RAISED =
  /(?<![가-힣])오(?:릅니다|를\s?예정)|(?<![가-힣])인[상하](?:[됐되된됨될함했한합]|\s?예정|\s|$)/;
const IS_LOWERED = /(?<![가-힣])(?:내[리린림렸려]|낮[추춘춤췄]|인하)/;
export function tellsOfPrices(text: string, party: string): boolean {
  const verbs = findVerbs(text);
  const hasRisen =
    IS_RAISED.test(text) ||
    CHANGES_PRICE.test(text) ||
    verbs.some(({ start }) => /^(?:오[르른름를]|올[라랐랏])/.test(text.slice(start)));
  const isMoved = verbs.some(({ verb }) => verb === 'pay' || verb === 'receive' || verb === 'buy');
  // "하늘카페 간판 가격 5만원 올림" may be billed on top.
  const isOfCustomer = party !== '' && !isSupplier(party) && !IS_LOWERED.test(text);
  return hasRisen && !isMoved && !isBill(text) && !isOfCustomer;
}

const BANK =
  '(?:국민|신한|우리|하나|농협|기업|신협|수협|우체국|새마을|카카오|토스|케이|KB|NH|IBK)(?:은행|뱅크|금고|통장|계좌)?';
/** "대표 가수금 200만원", "통장이체 국민에서 신한 300만", "대출 5천만원 들어옴": the firm has neither earned nor spent it. */
const STAYS_OURS = new RegExp(
  [
    '가(?:수|지급)금',
    String.raw`(?<![가-힣])${BANK}에서\s(?:\S+\s)?${BANK}(?:으?로|에)?(?![가-힣])`,
    String.raw`(?<![가-힣])대출(?:금|\s?(?:실행|받))?\s*(?:\d\S*\s*)?(?:실행|입금|받[음았]|들어[왔옴])`,
    String.raw`(?<![가-힣])(?:시재|(?:ATM|현금)(?:에서)?\s?(?:인출|출금)(?!기))`,
  ].join('|'),
);
/** But "국민은행에서 신한은행으로 간판 교체 300만원" is sold. */
export const staysOurs = (text: string) => STAYS_OURS.test(withoutNames(text)) && !hasProduct(text);

function optionsFor(title: string, client: string): MoneyOption[] {
  const parse = parseScheduleSmartTitle(title, client);
  const [tags = ''] = LEADING_TAGS.exec(title) ?? [];
  const said = orderOf(title.slice(tags.length)).text;
  const text = withSumsOfDeal(payoutIn(said) ? withoutWithheldTax(said) : said);
  const known = client || knownClientIn(text);
  // "미수 50만원 다음달로 이월": it is owed already, and goes on to be.
  if (/[달월년]로\s?(?:이월|넘[김어겨기])/.test(text)) return [];
  const isLessOwed = (gaveBack(text) && !isSupplier(known)) || lessOwedIn(text, known) !== undefined;
  if (
    isLessOwed ||
    saysCalledOff(text) ||
    staysOurs(text) ||
    tellsOfPrices(text, known) ||
    (isReminder(text) && (hasToPay(known) || owesNamedSum(text, known)))
  )
    return [];
  const told = withoutUnitPrice(text);
  const [price, paid = 0] = pricePaidInPart(told);
  const isOnePrice = isPriceLast(told) || NAMES_DEPOSIT.test(told) || NAMES_PAID_PART.test(told);
  const named = price && (isOnePrice || payoutIn(text)) ? [] : sumsIn(told);
  const asked = askedPart(text);
  const typed = asked < 1 && named[0] ? [Math.round(named[0] * asked), ...named] : named;
  const sums = parse.hasPrice
    ? [parse.rawSupplySum]
    : [...new Set(price ? [price, ...typed] : typed)].slice(0, MOST_SUMS);
  // "45만원 중 20만원 입금", "9만원 반은 현금 반은 외상"
  const isSpent = seemsSpent(text, known);
  const share = sumOf(portionsIn(text, isSpent), (portion) => portion.share ?? 0);
  const ofShare = share < 1 ? Math.round((sums[0] ?? 0) * share) : 0;
  const part = parse.hasPrice ? receivedOf(parse.receipt, parse.rawSupplySum) : paid || ofShare;
  if (!sums[0]) {
    // "하늘카페 잔금 완납" books nothing, though a debt is open: how much has come in only the user knows.
    // "한길조명 외상값 다 갚음"
    const owedByUs = isSupplier(known) && saysDebtPaid(text) ? claimOn(known, false).total : 0;
    if (owedByUs > 0) return [{ kind: 'repaid', sum: owedByUs, party: known }];
    const hasCome = known && hasToPay(known) && hasNote(text, 'come', 'part', 'may-come');
    const received = hasCome ? sumsWithoutFigure(text, known) : [];
    return received.map((sum) => ({ kind: 'received', sum, party: known }));
  }
  const kinds = kindsOf(text, known);
  const customer = parse.hasPrice ? parse.vendorName : customerIn(text.replace(STARTS_EARLIER, ''), client);
  const isNet = findVat(text).some(({ mode }) => mode === 'exclusive');
  const optionFor = (kind: MoneyKind, sum: number): MoneyOption => {
    const inAll = getQuoteVatBreakdown(sum, isNet ? 'exclusive' : 'inclusive').grandTotal;
    if (kind === 'spent') {
      // "대진유리 옥상 방수 380만원 아직 못 보냄": if it is no sale to them, they are owed it.
      const payee =
        paidFor(text, known) || (isHandedOver(text) && !known && mayBePaid(customer) ? customer : '');
      // "대성금속 하청 600만 계약금 200 이체": they are owed the rest.
      const isPart = part > 0 && part < inAll && (payee !== known || isSupplier(known) || isSpent);
      return { kind, sum: inAll, party: payee, ...(isPart && { received: part }) };
    }
    if (kind === 'carried') return { kind, sum, party: known || customer };
    if (kind === 'received') return { kind, sum: openSum(text, known, part || sum), party: known };
    if (kind === 'repaid') return { kind, sum: part || sum, party: known };
    if (isNet || kind === 'paid') return { kind, sum: inAll, party: customer };
    const { grandTotal } = getQuoteVatBreakdown(sum, usualVatMode(customer, true, [text]));
    return { kind, sum: grandTotal, party: customer };
  };
  const isOfBooks = /수금/.test(tags) || (parse.hasPrice && !parse.changesOrder && isOfJobInBooks(parse));
  const [likeliest, ...others] = new Set(isOfBooks ? ['received' as const, ...kinds] : kinds);
  // Which of several sums is the price is chosen along with the likeliest kind.
  const first = sums
    .map((sum) => optionFor(likeliest!, sum))
    .filter((option, at, all) => all.findIndex(({ sum }) => sum === option.sum) === at);
  const inPart = part && part < sums[0] ? [{ ...optionFor('billed', sums[0]), received: part }] : [];
  const options = [
    ...(isOfSale(first[0]!) ? [...inPart, ...first] : [...first, ...inPart]),
    ...others.map((kind) => optionFor(kind, sums[0]!)),
  ];
  const isAhead =
    !parse.hasPrice && !price && !sums[1] && tellsOfAdvance(text) && !paysNextStage(text, known);
  return isAhead ? placesOfAdvance(text, options) : options;
}

const tellsOfAdvance = (text: string) =>
  namesAdvance(text) && !portionsIn(text)[0] && (saysCome(text) || saysPaidByUs(text));

const isPaidOut = ({ kind }: MoneyOption) => kind === 'spent' || kind === 'repaid' || kind === 'prepaid_out';

/** The open bills that an advance may pay, or the next one; behind them the same for money that went the other way. */
function placesOfAdvance(text: string, options: readonly MoneyOption[]): MoneyOption[] {
  const likeliest = options[0]!;
  const opposite = options.find((option) => isPaidOut(option) !== isPaidOut(likeliest));
  return [likeliest, ...(opposite ? [opposite] : [])].flatMap((option) => {
    const { sum, party } = option;
    const [settled, waiting] = isPaidOut(option)
      ? (['repaid', 'prepaid_out'] as const)
      : (['received', 'prepaid_in'] as const);
    const { bills, isOnly, mayWait } = billsForAdvance(text, party, !isPaidOut(option), sum);
    const advance = { sum, party, isAhead: true } as const;
    return [
      ...bills.map((bill) => ({ ...advance, kind: settled, ...(!isOnly && { bill }) })),
      ...(mayWait ? [{ ...advance, kind: waiting }] : []),
    ];
  });
}

/** "10만원만 받음 나머지 다음달": it says itself that more is owed. */
const IS_PART = /원만\s?(?:받|입금|들어|보내|주[셨심]|줌|줬)|\d.*\s나머지/;

const HOW_PAID = new RegExp(
  `${wordsFor('receive', 'receiveAll', 'pay', 'transfer', 'means', 'cash', 'came', 'deposit', 'rest')}|법카|신용|체크|계좌|통장|[가-힣]{2,3}은행|농협|(?:계산서|영수증)[은는도]?\\s?(?:발행|끊)\\S*|(?:세금|현금)(?=계산서|영수증)|뱅킹|토스|페이|일시불|할부|전액|모두|다|완료|처리|정산|확인|받[음았]\\S*|들어\\S*|보[냈냄]\\S*|[줬줌]\\S*|갚\\S*|긁\\S*|[됨됐함했]\\S*`,
  'g',
);
/** What nobody has understood behind the sum may say that it is still to come: "50만원 카드로 하자고 함". */
function hasOpenWords(text: string): boolean {
  const [sum] = findAmounts(text);
  const end = sum?.end ?? text.search(/\d\D*$/) + 1;
  const { days, times } = appointmentIn(text);
  const known = [...readText(text), ...paymentNotesIn(text, readText(text)), ...days, ...times];
  // "10만원만 받음 나머지 다음달": the sum itself has come.
  const behind = wordsLeft(text, known)
    .slice(end)
    .replace(/(?:나머지|남[은음았아]).*$/, '');
  const left = withoutNames(behind).replace(HOW_PAID, ' ');
  return /[가-힣]{2}/.test(left);
}

/** "서울식당 잔금 70만원 받음" while just that is owed: words and books agree, so nobody is asked. */
export function certainPayment(
  text: string,
  [likeliest, other]: readonly MoneyOption[],
): MoneyOption | undefined {
  const { kind, sum = 0, party = '' } = likeliest ?? {};
  if (likeliest?.isAhead) {
    const mayPayOther = other && isPaidOut(other) === isPaidOut(likeliest);
    return party && !mayPayOther ? likeliest : undefined;
  }
  const isReceived = kind === 'received';
  if (!party || (!isReceived && kind !== 'repaid')) return undefined;
  if (!(isReceived ? saysCome(text) : saysPaidByUs(text))) return undefined;
  const claim = claimOn(party, isReceived);
  const [told, rest] = withoutRest(text);
  if (hasOpenWords(told)) return undefined;
  // "간판 50만원 받음 나머지 30만원" pays the 80만원 that are owed, and may be new work beside another debt.
  if (rest) return isOwed(claim, sum + rest) ? likeliest : undefined;
  const amounts = findAmounts(text);
  // "어닝 잔금 20만원 받음" says itself that it pays a part of what is owed.
  const isPart = amounts.some(({ role, value }) => role === 'balance' && value === sum) || IS_PART.test(text);
  const isOfGoods = !NAMES_DEBT.test(text) && namesGoods(withoutNames(wordsLeft(text, amounts)));
  const isRestOfPlanned = isPart && claim.later.some(({ amount }) => amount === sum);
  const isAgreed = isPart ? sum <= claim.total || isRestOfPlanned : !isOfGoods && isOwed(claim, sum);
  return isAgreed ? likeliest : undefined;
}

const isOfJobInBooks = (parse: PricedTitle) => isOfOpenJob(parse) || paysPlannedJob(parse);

/** What is certain, or else the options: the likeliest first, and none when the text names no sum. */
export function readMoney(title: string, client = '') {
  const price = parseScheduleSmartTitle(title, client);
  return price.hasPrice && !isOfJobInBooks(price) ? { price } : { options: moneyOptions(title, client) };
}

/** What may have come in for a job of that price; 0 when only the user knows how much. A deposit needn't have come yet. */
function receivedIn(title: string, client: string, price: number): number | undefined {
  const parse = parseScheduleSmartTitle(title, client);
  if (!parse.hasPrice) return undefined;
  const { agreed, rest } = depositsIn(title);
  // "110만원 계약금 50만원 잔금 60만원" says how all of it will be paid, and of nothing that it has been.
  if (!parse.receipt && rest && agreed + rest === parse.rawSupplySum) return undefined;
  // "계약금 30만원 다음주 입금"
  if (!parse.receipt && hasNote(title, 'to-come')) return undefined;
  const sum = receivedOf(parse.receipt, price) || agreed || (parse.isPart && pricePaidInPart(title)[1]);
  if (sum) return Math.min(sum, price);
  return parse.isPayment ? (parse.isPart ? 0 : price) : undefined;
}

interface PricedJob {
  title: string;
  client: string;
  amount: number;
  paidAmount: number;
  expenseAmount: number;
}

export function moneyBeside({ title, client, amount, paidAmount, expenseAmount }: PricedJob): MoneyOption[] {
  const received = paidAmount ? undefined : receivedIn(title, client, amount);
  const cost = expenseAmount ? 0 : sumOfOwnCosts(title);
  return [
    ...(received === undefined ? [] : [{ kind: 'paid' as const, sum: received, party: client }]),
    ...(cost ? [{ kind: 'spent' as const, sum: cost, party: client }] : []),
  ];
}
