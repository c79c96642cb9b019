/** Money that is still to move is a reminder on its day: nothing was bought or sold for it, and nothing is paid yet. */
import { addDays, today } from '../../core/values/dates';
import { type DaySpan, findDays, isHolidayName } from '../../korean/days';
import { isDeadline } from '../../korean/looking';
import { findAmounts } from '../../korean/money/amounts';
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
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { isWordFor } from '../../korean/vocabulary';
import { partyNames } from '../party/vendors';
import { isOwed } from '../rules/claims/instalments';
import { claimOn } from '../rules/ledger/ledgers';
import { hasInvoice } from './payment-note';

/**
 * Nobody has paid a bill before it was written. So the 10일 of "10일 한결시트 결제 27만" lies ahead on the 3rd, where just that is open since
 * the 29th.
 */
export function daysOfMoney(days: readonly DaySpan[], text: string, said: string): DaySpan[] {
  const moved = findVerbs(text).findLast(isOfMoney);
  const isOpen = moved?.mood === 'noun' && days.some(({ from }) => from < said);
  const sums = isOpen ? findAmounts(text) : [];
  const parties = sums[0] ? findParties(text, partyNames()) : [];
  const paid = parties.flatMap(({ name }) =>
    [true, false].flatMap((isSales) => {
      const { open, total } = claimOn(name, isSales);
      return sums.flatMap(
        ({ value }) => open.find(({ amount }) => amount === value) ?? (value === total ? open.slice(-1) : []),
      );
    }),
  );
  const ahead = paid[0] ? findDays(text, { today: said, looking: 'ahead' }) : [];
  return days.map((day) => {
    const next = ahead.find(({ start }) => start === day.start)?.from ?? '';
    const isAhead = next > said && next < addDays(said, 32) && paid.every(({ row }) => row.date > day.from);
    return isAhead ? { ...day, from: next, to: next, otherDay: day.from } : day;
  });
}

/** 송금하기, 줘야 돼, 받기로 함, 준대; with a day to come also 낼모레 송금, 3/2 수금 and 25일 카드값. */
export function isStillToMove(text: string, said: string): boolean {
  // "자동차세 납기 1/31" is owed until then, and a 설 선물세트 is called so.
  const isLater = daysOfMoney(findDays(text, { today: said }), text, said).some(
    (day) =>
      day.from > said &&
      !isHolidayName(text.slice(day.start, day.end)) &&
      !(isBill(text) && isDeadline(text, day)),
  );
  // 70만원 넣어준대
  const moves = findVerbs(text).filter(
    (verb) => (isOfMoney(verb) || text.startsWith('넣', verb.start)) && verb.mood !== 'modifier',
  );
  const told = moves.filter(({ isNegated }) => !isNegated);
  if (!moves[0]) return isLater && isRegularCost(text);
  const isAgreed = isLater && !findAmounts(text)[1];
  return (
    told[0] !== undefined && told.every(({ mood }) => mood === 'coming' || (mood === 'noun' && isAgreed))
  );
}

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
const NAMES_PRICE = /[가-힣][값비](?:[은는을를도])?(?![가-힣])/;
/**
 * With goods, work or a wage beside it, the sum is owed from now on: "메뉴판 4만원 금요일에 준대", "김씨 일당 17만 토욜에 줘야돼". What was owed
 * before has only its day now.
 */
export function remindsOfMoney(text: string, said = today()): boolean {
  if (!isStillToMove(text, said)) return false;
  const parties = findParties(text, partyNames());
  const sums = findAmounts(text);
  const isOpen = ({ name }: { name: string }) =>
    [true, false].some((isSales) => sums.some(({ value }) => isOwed(claimOn(name, isSales), value)));
  if (isRegularCost(text) || parties.some(isOpen)) return true;
  // 배너2개
  const words = wordsLeft(text, [...findVerbs(text), ...parties, ...findQuantities(text)]);
  // "간판값 10일에 준대" names no sum that could be owed from now on.
  return !hasInvoice(text) && (!namesWork(words) || (!sums[0] && NAMES_PRICE.test(words)));
}
