/** What a sentence is for, decided before any rule reads it: `rules.ts` has the readers of each purpose. */
import { remindsOfMoney } from '../../books/titles/money-to-come';
import { isForLater, isNoWork } from '../../books/titles/planned';
import { hasProduct, namesGoods } from '../../books/titles/priced-parts';
import { withoutNames } from '../../books/titles/title-client';
import { isAct, isGoodsWord, isMaterial } from '../../korean/trade-words';
import { isOfMoney } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isToBook } from './events/new-event';
import { isWork } from './events/which-event';
import { isUnread, isVerb, isWord } from './facts';
import { isOwnCost } from './ledger/goods';
import { isAsking, type Reading } from './reading';

/**
 * - `planned`: work with its price that is still to be done, whatever is told of the money: 금요일 간판 280만 계약금은 먼저 받기로
 * - `order`: goods or work, by their name alone: 명세서 봉투 500매 5만원, 기존 간판 제거
 * - `other`: something is asked, told or to be done in the program
 */
export type Purpose = 'planned' | 'order' | 'other';

/** 고쳐달라네, 달아줘야 돼: so people tell what is wanted, whatever the verb. */
const IS_WANTED = /달[래라](?!고\s해|서)|[가-힣]야\s?[되돼된됨해하함]/;

/** Work on a day to come, or that somebody wants. Money that moves then is none, nor is what was done. */
function isPlanned(reading: Reading): boolean {
  const { text, today, facts } = reading;
  return (
    facts.amounts.length > 0 &&
    !isToBook(reading) &&
    (isForLater(text, today) || (IS_WANTED.test(text) && !facts.verbs.some(isOfMoney))) &&
    (namesGoods(withoutNames(text)) ||
      facts.verbs.some(isWork) ||
      facts.spans.some((span) => isUnread(span) && isAct(span.text))) &&
    !isAsking(reading) &&
    !facts.verbs.some(isNoWork) &&
    !remindsOfMoney(text, today)
  );
}

/** 시공, 간판시공: 내일 하늘카페 시공 may ask for one that is there; with a price it is new. */
const MAY_STAND_THERE = new RegExp(`${wordsFor('appointment')}$`);

/** A name is what its last word is: a 명세서 봉투 is an envelope, and a 현수막 견적 a quote. */
export function purposeOf(reading: Reading): Purpose {
  if (isPlanned(reading)) return 'planned';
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
