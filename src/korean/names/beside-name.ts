/** What is written right behind a name: the (신대방) of 김영희(신대방) and the 2 of 김영희2 may tell another party. */
import { findDays } from '../days';
import { readText } from '../read';
import { wordsLeft } from '../text';
import { findTimes } from '../times';
import { isOfTrade } from '../trade-words';
import { findVerbs } from '../verbs';

/** Also 김영희[신대방] and 김영희-신대방 */
const IN_BRACKETS = /^(?:\s?\(([^()]+)\)|\[([^[\]]+)\]|-([가-힣]+))/;
/** By the last digits of a phone or business number the program itself tells two of one name apart: 김영수(4444). */
const DIGITS = /^\d{4}$/;
const MARK = /^(?:\d{1,4}|[A-Za-z])(?![A-Za-z\d]|[.,/:~*%+-]\s?\d)/;

/** Whether every word tells of the work, its day or its price, and none of who is meant: (2층), (급함), (간판 2개). */
export function isAboutWork(words: string): boolean {
  // Only where a day stands matters, and not which it is.
  const days = findDays(words, { today: '2000-01-01' });
  const rest = wordsLeft(words, [...days, ...findTimes(words), ...readText(words)]);
  return rest
    .split(/[\s,/·+]+/)
    .filter(Boolean)
    .every((word) => isOfTrade(word) || findVerbs(word).length > 0);
}

/** `rest`: the text behind the name. Empty when nothing stands there that may belong to it. */
export function besideName(rest: string): string {
  const [bracket, ...words] = IN_BRACKETS.exec(rest) ?? [];
  const inside = words.join('');
  if (bracket) return !DIGITS.test(inside) && isAboutWork(inside) ? '' : bracket;
  const mark = MARK.exec(rest)?.[0] ?? '';
  return mark && !readText(rest).some(({ start }) => start < mark.length) ? mark : '';
}
