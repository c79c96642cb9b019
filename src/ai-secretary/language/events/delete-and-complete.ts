/** Orders that delete an event or mark it as done. */

import { hasProduct } from '../../../books/titles/priced-parts';
import type { VerbSpan } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import { intent, type ParsedIntent } from '../../intent';
import type { Reading } from '../reading';
import { enteredIn, isAboutEvent, isOrdered, movesMoney, orderOf, targetOf } from './which-event';

const DELETES = new RegExp(`^(?:지[우워]|삭제|${wordsFor('callOff')})`);
export function readDeleteOrder(reading: Reading): ParsedIntent | undefined {
  const facts = reading.factsFor('around');
  const order = orderOf(facts);
  if (!isOrdered(order) || order.verb !== 'cancel') return undefined;
  if (!isAboutEvent(reading, facts) || movesMoney(facts)) return undefined;
  // "3만원 빼줘" is a discount; "현수막 3만원 지워줘" names the job, which is shown before it goes.
  if (facts.amounts.length && !DELETES.test(reading.text.slice(order.start))) return undefined;
  // 55만원 카드 취소했어 is about a payment.
  if (facts.amounts.length && facts.senses.has('paid')) return undefined;
  // 완료 취소
  if (facts.verbs.some(({ verb }) => verb === 'finish')) return undefined;
  const [sum] = facts.amounts;
  const target = { ...targetOf(reading, facts, order), ...(sum && { sum: sum.value }) };
  const { date, keyword, isLastCreated } = target;
  const entered = enteredIn(facts);
  // 어제 넣은 거: the day of the entry, and not that of the job.
  const isOfEntry = entered !== undefined && date !== '' && facts.days[0]!.end <= entered.start;
  return keyword || isLastCreated || date || 'isAll' in target
    ? intent('delete_event', isOfEntry ? { ...target, date: '', enteredOn: date } : target)
    : undefined;
}

/** 간판 다 달았어. Other things that were 달았다 stand in the books, and with its price it is a job of its own. */
const isHung = ({ text, facts }: Reading, { mood, start, isNegated }: VerbSpan) =>
  !facts.amounts.length &&
  mood === 'done' &&
  !isNegated &&
  text.startsWith('달', start) &&
  hasProduct(text.slice(0, start));

export function readCompleteOrder(reading: Reading): ParsedIntent | undefined {
  const facts = reading.factsFor('around');
  const order = orderOf(facts);
  const finished = facts.verbs.find((verb) => verb.verb === 'finish' || isHung(reading, verb));
  if (!order || !finished || !isAboutEvent(reading, facts) || movesMoney(facts)) return undefined;
  // 금요일 9시 하늘카페 간판 마무리: that is still to be done.
  const isPlanned =
    facts.days.some(({ from }) => from > reading.today) && facts.times.some(({ isRough }) => !isRough);
  if (isPlanned && finished.mood === 'noun') return undefined;
  // 시공 끝났어 150만원: the price would be lost.
  if (facts.senses.has('question') || (facts.amounts.length && finished.mood === 'done')) return undefined;
  const isUndone =
    finished !== order && (order.verb === 'cancel' || (order.verb === 'correct' && finished.isNegated));
  // 아직 안 끝났어; "Is it done?" must not mark it as done.
  if (!isOrdered(order) || (!isUndone && (finished !== order || reading.text.endsWith('?'))))
    return undefined;
  const target = targetOf(reading, facts, order);
  // 오늘 거 다 했어: everything; 간판 다 했어: all of that job.
  // Who has been there may have to go again.
  const isVisit = /^(?:갔다|다녀)/.test(reading.text.slice(finished.start));
  const isAll = !target.keyword && !target.isLastCreated && reading.text.startsWith('다', finished.start);
  return intent('update_event', {
    mode: 'complete',
    isDone: !isUndone,
    ...target,
    ...(isVisit && { isOrdered: false }),
    ...(isAll && { isAll, date: facts.days[0]?.from ?? reading.today, endDate: facts.days[0]?.to }),
  });
}
