/** What is told in several clauses. */

import { clauseStarts } from '../../books/titles/clauses';
import { withPlainSums } from '../../books/titles/plain-sums';
import { mattersIn } from '../../books/titles/several-matters';
import { withoutDeduction, withoutSetOff } from '../../books/titles/told-sums';
import { findAmounts } from '../../korean/money/amounts';
import { likelihood } from '../../korean/usage/usage';
import { findVerbs, isOfMoney, saidInFull, type VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { readCompleteOrder } from './events/change-event';
import { SENDS_WORDS } from './ledger/refusals';
import { purposeOf } from './purpose';
import { isAsking, type Reading, readSentence, type Surroundings } from './reading';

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

/** Whatever is still to come changes nothing in the books. */
export function readTold(said: string, surroundings: Surroundings): Reading {
  const { text: plain, deduction } = withoutDeduction(withPlainSums(withoutSetOff(said)));
  const reading = { ...readSentence(plain, surroundings), ...(deduction && { deduction }) };
  return withoutOpenMoney(reading) ?? reading;
}

/** What the program is to show, send or write is one thing: 하늘카페 3시 미소치과 5시 일정 문자로 보내줘. */
const isForProgram = ({ verb, mood }: VerbSpan) =>
  mood === 'order' && ['show', 'send', 'write', 'remember'].includes(verb);

/** 40만원 들어왔어 | 그럼 이제 얼마 남은 거지?: the entry's own card says what is left. */
function withoutBalance(said: string): string {
  const start = clauseStarts(said).at(-1)!;
  const told = said.slice(0, start).trim();
  const isTold =
    findAmounts(told)[0] &&
    findVerbs(told).some((verb) => isOfMoney(verb) && ['done', 'link'].includes(verb.mood));
  return isTold && /얼마.*남|남.*얼마|잔액|끝이/.test(said.slice(start)) ? told : said;
}

/** Each order or matter of a line by itself. What is asked, or is a note, stays whole. */
export function ordersIn(typed: string, surroundings: Surroundings): string[] {
  const said = withoutBalance(typed);
  const reading = readSentence(said, surroundings);
  const isWhole =
    isAsking(reading) ||
    reading.isAnalyticalOrCreative ||
    reading.isQuoteDraftRequest ||
    reading.isMessage ||
    reading.facts.verbs.some(isForProgram) ||
    SENDS_WORDS.test(said) ||
    // 거기 부속값 2만 더 부쳐서 12만으로 해줘; but 하나약국은 3시 미소치과는 11시로 변경 are two orders
    (findAmounts(said)[0] && likelihood('change', said) > 0.5) ||
    /메모|포스트잇/.test(reading.rest);
  return isWhole ? [said] : mattersIn(said, surroundings.parties);
}
