/** What is told in several clauses. */

import { hasInvoice } from '../../books/titles/payment-note';
import { namedPayee } from '../../books/titles/payout';
import { namesGoods } from '../../books/titles/priced-parts';
import { mattersIn } from '../../books/titles/several-matters';
import { withoutNames } from '../../books/titles/title-client';
import { withoutDeduction, withoutSetOff } from '../../books/titles/told-sums';
import type { Span } from '../../korean/span';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { isProductOrSpecWord } from '../../korean/trade-words';
import { isOfMoney, saidInFull, type VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { readCompleteOrder } from './events/change-event';
import { TOOK_HERE } from './ledger/kinds';
import { SENDS_WORDS } from './ledger/refusals';
import { purposeOf } from './purpose';
import { isAsking, type Reading, readSentence, type Surroundings } from './reading';

const MOVES = wordsFor('transfer');
/** What a client still owes stands in the books, where the rest of a payout doesn't. */
const OF_CLIENT = new RegExp(`${MOVES}|${wordsFor('rest')}|나머지|\\d.*원?[은는]`);
const OF_PAYOUT = new RegExp(MOVES);
const IS_REST = new RegExp(`^[\\s,.]*(?:나머지|${wordsFor('rest')})`);

/** 간판 280만 | 계약금은 아직, 간판 80만원 | 돈은 끝나고 받기로, 간판 다 붙였고 | 돈은 아직 */
const ITS_MONEY = new RegExp(
  `^(.*(?:\\d[^\\s\\d]*(?:\\s확정)?|\\S(?:[어음고]|는데|지만)))[\\s,]+(?:아직\\s)?(?:(?:${wordsFor('deposit', 'advanceIn', 'rest', 'receive')}|나머지|돈|대금)(?:[은는이도]?\\s|(?=없)|$)|[못안]\\s?받).*$`,
);
const IS_OPEN = /아직|없[이음고]/;
/** Work that is still to be done or has just been, without what is told of money that hasn't come: that changes nothing about the job. */
function withoutOpenMoney(reading: Reading): Reading | undefined {
  const { text, facts } = reading;
  const [, job = ''] = ITS_MONEY.exec(text) ?? [];
  const told = facts.verbs.filter((verb) => verb.start >= job.length && isOfMoney(verb));
  const isOpen = told[0]
    ? told.every(({ mood, isNegated }) => isNegated || mood === 'coming')
    : IS_OPEN.test(text.slice(job.length));
  const work = job && isOpen ? readSentence(saidInFull(job), reading) : undefined;
  return work && (purposeOf(work) === 'planned' || readCompleteOrder(work))
    ? { ...work, moneyToCome: text.slice(job.length).replace(/^[\s,]+/, '') }
    : undefined;
}

/** What is told before money that is still to come: 간판 120만원 반은 받았고 | 나머지는 다음달, 7만원 받음 | 10만원은 월말. */
function beforePromise({ text, facts, today }: Reading): string {
  const moved = facts.verbs.find(
    (verb) => isOfMoney(verb) && verb.mood === 'done' && !verb.isNegated && text.length > verb.end,
  );
  const [told = text.slice(0, moved?.end ?? 0)] = /^.+[가-힣](?:고|는데|지만)(?=,?\s)/.exec(text) ?? [];
  const isAfter = ({ start }: { start: number }) => start >= told.length;
  const later = text.slice(told.length);
  const isDue = facts.days.some((day) => isAfter(day) && day.to > today);
  // 싱크대 5만원 받았고 문고리 2만원은 나중에: that is another price.
  const hasCome = facts.verbs.some((verb) => !isAfter(verb) && verb.verb === 'receive') && !namesGoods(later);
  const isToCome =
    (isDue && (hasCome ? OF_CLIENT : OF_PAYOUT).test(later)) ||
    facts.verbs.some(
      (verb) => isAfter(verb) && isOfMoney(verb) && (verb.isNegated || verb.mood === 'coming'),
    );
  const hasMoved = TOOK_HERE.test(told) || facts.verbs.some((verb) => !isAfter(verb) && isOfMoney(verb));
  const hasSum = facts.amounts.some(isAfter);
  const isRest = hasCome || !hasSum || IS_REST.test(later);
  // 간판 50만원 받음 나머지 30만원 다음주: the two are the price of that work.
  const isPrice =
    hasSum && facts.amounts.some((sum) => !isAfter(sum) && !sum.role) && namesGoods(withoutNames(told));
  return hasMoved && isToCome && isRest && !isPrice && !facts.amounts.every(isAfter) ? told : '';
}

/** Whatever is still to come changes nothing in the books. */
export function readTold(said: string, surroundings: Surroundings): Reading {
  const { text: plain, deduction } = withoutDeduction(withoutSetOff(said));
  const reading = { ...readSentence(plain, surroundings), ...(deduction && { deduction }) };
  const work = withoutOpenMoney(reading);
  if (work) return work;
  const told = beforePromise(reading);
  return told ? readSentence(saidInFull(told), surroundings) : reading;
}

/** 금강전기 계산서 66만원 왔어 모란빌라 배선한거 | 15일에 줘야돼: the bill is owed from now on, and its payment is to be remembered. */
function billAndPayday({ text, facts, today }: Reading): [told: string, promise: string] | undefined {
  const day = facts.days.find(({ from, to }) => from > today && from === to);
  const toPay = facts.verbs.find((verb) => isOfMoney(verb) && verb.mood === 'coming');
  const [sum] = facts.amounts;
  const payee = namedPayee(text);
  if (!day || !toPay || !sum || !payee || !hasInvoice(text)) return undefined;
  const slice = ({ start, end }: Span) => text.slice(start, end).trim();
  return [
    collapseSpaces(wordsLeft(text, [day, toPay])),
    `${payee}한테 ${slice(day)} ${slice(sum)} 보내야 돼`,
  ];
}

/** 300만원 입금됐어 | 나머지 30만원은 다음주에 준대: what has come is booked, and what is promised is an order of its own. */
export function withoutPromise(said: string, surroundings: Surroundings): [told: string, promise?: string] {
  const reading = readSentence(said, surroundings);
  const bill = billAndPayday(reading);
  if (bill) return bill;
  const told = withoutOpenMoney(reading) ? '' : beforePromise(reading);
  if (!told) return [said];
  const { text, facts, today } = reading;
  const isAfter = ({ start }: { start: number }) => start >= told.length;
  const day = facts.days.find((each) => isAfter(each) && each.to > today);
  const before = wordsLeft(text, facts.days).slice(0, facts.amounts[0]!.start).trim();
  // 간판 나머지 10만원 may be new work.
  const named = before.split(/\s+/).filter((word) => !isProductOrSpecWord(word));
  const whose = (reading.party.isCertain && reading.party.name) || named.join(' ') || before;
  // 나머지는 나중에, 나머지는 다음달: there is no day on which it could be remembered.
  if (!day || !whose || (day.isRough && !facts.amounts.some(isAfter))) return [saidInFull(told)];
  const later = text.slice(told.length).replace(/^[\s,.]+/, '');
  const isPaidOut = facts.verbs.some((verb) => !isAfter(verb) && verb.verb === 'pay');
  const agreed = facts.verbs.some(isAfter) ? '' : isPaidOut ? ' 보내기로 했어' : ' 받기로 했어';
  return [saidInFull(told), `${whose} ${later}${agreed}`];
}

/** What the program is to show, send or write is one thing: 하늘카페 3시 미소치과 5시 일정 문자로 보내줘. */
const isForProgram = ({ verb, mood }: VerbSpan) =>
  mood === 'order' && ['show', 'send', 'write', 'remember'].includes(verb);

/** Each order or matter of a line by itself. What is asked, or is a note, stays whole. */
export function ordersIn(said: string, surroundings: Surroundings): string[] {
  const reading = readSentence(said, surroundings);
  const isWhole =
    isAsking(reading) ||
    reading.isAnalyticalOrCreative ||
    reading.isQuoteDraftRequest ||
    reading.isMessage ||
    reading.facts.verbs.some(isForProgram) ||
    SENDS_WORDS.test(said) ||
    /메모|포스트잇/.test(reading.rest);
  return isWhole ? [said] : mattersIn(said, surroundings.parties);
}
