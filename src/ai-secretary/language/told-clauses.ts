/** What is told in several clauses. */

import { withoutDeduction } from '../../books/titles/told-sums';
import { isOfMoney } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { TOOK_HERE } from './ledger/kinds';
import { type Reading, readSentence, type Surroundings } from './reading';

const MOVES = new RegExp(wordsFor('transfer'));

/** 간판 120만원 반은 받았고 나머지는 다음달에 준대: whatever is still to come changes nothing in the books. */
export function readTold(said: string, surroundings: Surroundings): Reading {
  const { text: plain, deduction } = withoutDeduction(said);
  const reading = { ...readSentence(plain, surroundings), ...(deduction && { deduction }) };
  const { text, facts } = reading;
  const [told = ''] = /^.+[가-힣](?:고|는데|지만)(?=,?\s)/.exec(text) ?? [];
  const isAfter = ({ start }: { start: number }) => start >= told.length;
  const isDue = facts.days.some((day) => isAfter(day) && day.to > reading.today);
  const isToCome =
    (isDue && MOVES.test(text.slice(told.length))) ||
    facts.verbs.some(
      (verb) => isAfter(verb) && isOfMoney(verb) && (verb.isNegated || verb.mood === 'coming'),
    );
  const hasMoved = TOOK_HERE.test(told) || facts.verbs.some((verb) => !isAfter(verb) && isOfMoney(verb));
  return hasMoved && isToCome && facts.amounts.length > 0 && !facts.amounts.some(isAfter)
    ? readSentence(told.replace(/(?:고|는데|지만)$/, '어'), surroundings)
    : reading;
}
