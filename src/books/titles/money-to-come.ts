/** Money that is still to move is a reminder on its day: nothing was bought or sold for it, and nothing is paid yet. */
import { today } from '../../core/values/dates';
import { type DaySpan, findDays } from '../../korean/days';
import { lengthsIn } from '../../korean/lengths';
import { IN_PAST, isDeadline } from '../../korean/looking';
import { findAmounts } from '../../korean/money/amounts';
import { withoutBreakdown } from '../../korean/money/breakdowns';
import { findParties } from '../../korean/names/parties';
import { isBill, isRegularCost } from '../../korean/own-costs';
import { findQuantities } from '../../korean/quantities';
import { wordsLeft } from '../../korean/text';
import {
  DAYS_IN_WORDS,
  isProductOrSpecWord,
  isSupply,
  isWorkWord,
  mayNameMaker,
} from '../../korean/trade-words';
import { likelihood } from '../../korean/usage/usage';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { isWordFor } from '../../korean/vocabulary';
import { isWages } from '../documents/carry-over';
import { partyNames } from '../party/vendors';
import { isOwed } from '../rules/claims/instalments';
import { claimOn } from '../rules/ledger/ledgers';
import { hasInvoice } from './payment-note';

const KINDS_OF_WORK = [isProductOrSpecWord, isWorkWord, isSupply, isWordFor('thing')];
const IS_LENGTH = new RegExp(`^(?:${DAYS_IN_WORDS}|반나절)`);
const isCredit = isWordFor('credit');
/** 도배, 도배비, 모듈값, 이틀; 대성도배 has done it. */
function isWork(word: string): boolean {
  const thing = word.replace(/(?<=..)[값비]$/, '');
  const isOfKind = KINDS_OF_WORK.some((isKind) => isKind(thing)) && !mayNameMaker(word);
  return isOfKind || IS_LENGTH.test(word) || isCredit(word);
}
export const namesWork = (words: string) => words.split(/\s+/).some((word) => word && isWork(word));
/** 간판값 절반 60만원은 20일에 주신대 */
const IS_PART = /(?<![가-힣])(?:절?반|일부)(?![가-힣]{2})/;
/** 김씨 일당 17만 토욜에 줘야 돼, but not 4일 일당 96만원: so long he has worked. */
export const isWageAlone = (text: string) => isWages(text) && !lengthsIn(text)[0];
/** 자재값 88만원, 자재 대금 88만원, 지게차 대여료 26만원: no goods are named, but a payment. */
export const namesPayment = (text: string) =>
  /(?:[가-힣][값비료]|대금)[은는이]?\s*\d/.test(text) &&
  // 수리비 14만원 나왔어, 자재값 88만원 외상으로 샀고: that is owed from now on.
  !HAS_PAST.test(text);
const HAS_PAST = new RegExp(IN_PAST);
/** How much it counts what the books and the verbs tell, beside how such sentences are usually meant. */
const KNOWN = 8;
/** 오늘 못 냈어 내일 내야 돼, 오늘 준다더니 월욜에 준대: today it wasn't. */
export function daysToRemind<Day extends Pick<DaySpan, 'from'>>(days: readonly Day[], said: string): Day[] {
  const later = days.filter(({ from }) => from > said);
  return later[0] ? later : days.filter(({ from }) => from === said);
}

/** 송금하기, 줘야 돼, 준대, 잔금 270만 담주 금욜: with its goods or work beside it, a sum is owed from now on instead. */
export function remindsOfMoney(typed: string, said = today()): boolean {
  const text = withoutBreakdown(typed);
  const verbs = findVerbs(text);
  const moves = verbs.filter((verb) => isOfMoney(verb) && verb.mood !== 'modifier');
  const days = findDays(text, { today: said });
  const isAhead = days.some(({ from }) => from > said);
  const isRegular = isRegularCost(text);
  // 월세 70만 25일에 나감, said before
  if (moves.some(({ mood, isNegated }) => mood === 'done' && !isNegated))
    return isRegular && isAhead && !days.some((day) => isDeadline(text, day));
  if (days[0] && days.every(({ to }) => to < said)) return false;
  // "자동차세 납기 1/31" is owed until then.
  const isPromised = verbs.some(({ mood }) => mood === 'coming');
  if (isBill(text) && !isPromised && days.some((day) => isDeadline(text, day))) return false;
  const sums = findAmounts(text);
  const parties = findParties(text, partyNames());
  const isPart = IS_PART.test(text);
  const isStillOpen = !isAhead && !isPromised && moves.some(({ isNegated }) => isNegated);
  // 점심값 3만2천 아직 안 줌: what it was for is owed, where 하늘카페 아직 30만원 안 줬어 is in the books.
  const named = wordsLeft(text, [...verbs, ...parties, ...sums]).replace(/아직|여태/, '');
  const isOpen =
    (isAhead || isStillOpen || isPromised) &&
    parties.some(({ name }) =>
      [true, false].some((isSales) => {
        const claim = claimOn(name, isSales);
        // 대한아크릴 20만원 아직 못 보냄: a part of what the firm owes them, for it names nothing that was bought.
        const isOfBill = isPart || (!isSales && isStillOpen && !/[가-힣]{2}/.test(named));
        return sums.some(({ value }) => isOwed(claim, value) || (isOfBill && value < claim.total));
      }),
    );
  // 점심값 3만2천 아직 안 줌: owed from now on
  if (isStillOpen && sums[0] && !isOpen) return false;
  // 잔금 160만 받기로 한 날
  if (!moves[0] && !isPromised && !isOpen)
    return isAhead
      ? isRegular
      : (days.length > 0 || parties.length > 0) &&
          sums.length > 0 &&
          verbs.some(isOfMoney) &&
          likelihood('later', text) > 0.8;
  // 배너2개
  const words = wordsLeft(text, [...verbs, ...parties, ...findQuantities(text)]);
  const isUnpaid =
    !isAhead && moves.length > 0 && moves.every(({ isNegated }) => isNegated) && /[가-힣]{2}/.test(named);
  // "간판값 10일에 준대" names no sum that could be owed from now on, and "간판 계약금 80만원 내일 준대" no price.
  const isPriced = sums.some(({ role }) => role !== 'deposit' && role !== 'balance');
  const isWage = isPromised && isWageAlone(text);
  const isToPay =
    isAhead &&
    namesPayment(text) &&
    moves.some(({ verb, mood }) => mood === 'coming' && (verb === 'pay' || text.includes('대금')));
  if (
    isPriced &&
    !isOpen &&
    !isRegular &&
    !isWage &&
    !isToPay &&
    (hasInvoice(text) || namesWork(words) || isUnpaid)
  )
    return false;
  // 아직 못 보냈어 | 담주에 줘야 돼
  const areToCome = moves.every(
    ({ mood, isNegated }) => mood === 'coming' || isNegated || (mood === 'noun' && isAhead),
  );
  const told = !moves[0] || !sums[0] ? 0 : areToCome ? KNOWN : -KNOWN;
  return likelihood('later', text, told + (isOpen ? KNOWN : 0)) > 0.5;
}
