/** Work with its price on a day to come is an order, whatever words stand in its names. */
import { today } from '../../core/values/dates';
import { findAmounts } from '../../korean/money/amounts';
import { isBill } from '../../korean/own-costs';
import { ownVerbs } from '../../korean/own-verbs';
import { wordsLeft } from '../../korean/text';
import type { VerbSpan } from '../../korean/verbs';
import { takeAppointment } from './appointment';
import { payoutIn } from './payout';
import { withoutNames } from './title-client';

/** The job's own day lies ahead, or the last one for it. Nothing is to be done on a payday, or for money that the firm pays. */
export function isForLater(text: string, said = today()): boolean {
  const { title, day } = takeAppointment(text, said);
  // Of "아침 9시 도색" no breakfast was paid.
  const isSpent = findAmounts(text).length > 0 && (isBill(title) || payoutIn(text) !== undefined);
  return day !== undefined && day.from > said && !isSpent;
}

/** It tells, asks or orders something else than work: money that moves, what was done. */
export const isNoWork = ({ verb, mood, isNegated }: VerbSpan): boolean =>
  isNegated ||
  verb === 'pay' ||
  mood === 'order' ||
  (mood === 'done' && verb !== 'buy') ||
  (!['work', 'sell', 'buy', 'add', 'finish'].includes(verb) && mood !== 'modifier' && mood !== 'coming');

/** "알림장문구 셔터그림 담주토 55만": beside whose it is, something is named that nobody has to know. */
export function isPlannedWork(text: string): boolean {
  const sums = findAmounts(text);
  const { title } = takeAppointment(text);
  const words = wordsLeft(title, findAmounts(title)).trim().split(/\s+/);
  return (
    sums.length === 1 &&
    !sums[0]!.isBare &&
    words.length > 1 &&
    isForLater(text) &&
    !ownVerbs(withoutNames(text)).some(isNoWork)
  );
}
