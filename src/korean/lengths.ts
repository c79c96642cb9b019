/** Beside whoever or whatever is hired by the day, a number of days is how long that takes: 박씨 2일, 크레인 3일 임대. */
import { beginsWithTime } from './looking';
import { SUM } from './money/numerals';
import { isRegularCost } from './own-costs';
import type { Span } from './span';
import { DAY_WORKER } from './trade-words';
import { wordsFor } from './vocabulary';

const MOST_DAYS = 14;
const IS_COUNTED = new RegExp(
  String.raw`(?:(?:\d|[한두세네])\s?[명인]|씩|${DAY_WORKER}|${wordsFor('labour', 'wage', 'worker')}(?:\s*${SUM})?)\s*(?:이번\s?주\s*|[*x×]\s*)?$`,
);
const COUNTS_OR_TELLS = new RegExp(
  String.raw`^\s*[*x×]?\s*(?:\d+\s?(?:명|인)|일당|${SUM}\s?씩|(?:일\s?)?(?:했|하셨|함(?![가-힣]))|걸[렸려림])`,
);
const RENT = `(?:임대|${wordsFor('rent')})`;
const IS_HIRED = new RegExp(`(?:${wordsFor('byDay')}|${RENT})\\s*$`);
/** 크레인 3일 작업 may be on the 3rd. */
const IS_PAID_SO = new RegExp(`^\\s*(?:${RENT}(?![가-힣])|(?:${SUM})?\\s*$)`);

/** Whether a number of days, which has no particle, is no day. */
function isLength(text: string, { start, end }: Pick<Span, 'start' | 'end'>): boolean {
  const [before, behind] = [text.slice(0, start), text.slice(end)];
  // Nobody has worked 10 days for 급여 10일 580만, and 박반장 12일 10시 점검 has a time.
  if (Number.parseInt(text.slice(start), 10) > MOST_DAYS || isRegularCost(text) || beginsWithTime(behind))
    return false;
  return (
    IS_COUNTED.test(before) ||
    (IS_HIRED.test(before) && IS_PAID_SO.test(behind)) ||
    COUNTS_OR_TELLS.test(behind)
  );
}

/** The 2일 of "2명 2일", "박씨 2일", "일당 18만 2일", "크레인 2일 110만원" and "목공 2일 했음". */
export const lengthsIn = (text: string): (Span<'length'> & { value: number })[] =>
  Array.from(text.matchAll(/(?<![가-힣\d.,/]|월\s)\d{1,2}일(?![가-힣])/g), ({ 0: said, index: start }) => ({
    ...{ kind: 'length' as const, start, end: start + said.length, value: Number.parseInt(said, 10) },
  })).filter((span) => isLength(text, span));
