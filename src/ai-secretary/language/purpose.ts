/** What a sentence is for, decided before any rule reads it: `rules.ts` has the readers of each purpose. */
import { hasProduct } from '../../books/titles/priced-parts';
import { isAct, isGoodsWord, isMaterial } from '../../korean/trade-words';
import { wordsFor } from '../../korean/vocabulary';
import { isVerb, isWord } from './facts';
import { isOwnCost } from './ledger/goods';
import { isAsking, type Reading } from './reading';

/**
 * - `order`: goods or work, by their name alone: 명세서 봉투 500매 5만원, 기존 간판 제거
 * - `other`: something is asked, told or to be done in the program
 */
export type Purpose = 'order' | 'other';

/** 시공, 간판시공: 내일 하늘카페 시공 may ask for one that is there; with a price it is new. */
const MAY_STAND_THERE = new RegExp(`${wordsFor('appointment')}$`);

/** A name is what its last word is: a 명세서 봉투 is an envelope, and a 현수막 견적 a quote. */
export function purposeOf(reading: Reading): Purpose {
  const { facts } = reading;
  const head = facts.spans.findLast((span) => isVerb(span) || (isWord(span) && span.sense !== 'filler'));
  // 이번 달 일당, 하이패스 충전: what the firm itself pays is asked for.
  if (isOwnCost(reading.rest)) return 'other';
  // 취소됐대 | 금강건설 현수막: whatever is named behind it, it is told or ordered.
  const isSaid = facts.verbs.some(({ verb, mood }) => verb !== 'work' && mood !== 'modifier');
  // 현수막 8일로, 시트지 3시로: it is moved there.
  const isMoved =
    (reading.party.isCertain || !facts.amounts.length) &&
    [...facts.days, ...facts.times].some(({ end }) => reading.text.endsWith('로', end));
  if (!head || isSaid || isMoved || isAsking(reading)) return 'other';
  const said = reading.text.slice(head.start, head.end);
  const before = facts.spans[facts.spans.indexOf(head) - 1];
  // 명세서 인쇄, 일정 복구
  const isOfProgram = before && isWord(before) && before.sense && before.sense !== 'filler';
  if (isAct(said) && isOfProgram) return 'other';
  if (MAY_STAND_THERE.test(said) && !facts.amounts.length) return 'other';
  const isGoods = isVerb(head)
    ? head.verb === 'work' && head.mood === 'noun'
    : isWord(head) && !head.sense && (hasProduct(said) || isMaterial(said)) && !isGoodsWord(said);
  return isGoods ? 'order' : 'other';
}
