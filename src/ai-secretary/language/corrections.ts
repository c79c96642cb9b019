/** What the user says against a card that waits for a yes: 아니 7만원이야, 대성이야, 4시로. */
import { findAmounts } from '../../korean/amounts';
import { findDays } from '../../korean/days';
import { findParties } from '../../korean/parties';
import type { Span } from '../../korean/span';
import { findTimes } from '../../korean/times';
import { findVerbs, type Verb } from '../../korean/verbs';

export interface Correction {
  amount?: number;
  party?: string;
  date?: string;
  time?: string;
}

/** 아니면 offers a choice, and corrects nothing. */
export const CORRECTS =
  /^(?:아[\s,.]+)?(?:아니(?!면)|아냐|ㄴㄴ|말고|\S+(?:\s\S+)?\s?(?:말고|아니라|아니고)\s)/;
/** 아니 그거 말고, 하늘카페 말고 */
const LEAD =
  /^(?:아[\s,.]+)?(?:아니[야요다]?|아냐|ㄴㄴ|말고)?[\s,.]*(?:\S+(?:\s\S+)?\s?(?:말고|아니라|아니고)\s+)?/;
const END = /\s*(?:으로|로|만)?\s*(?:이야|이에요|예요|입니다|이요|야|요)?[\s.!~]*$/;

/** 5만원만 for "5만원만 받았어" */
function withoutVerb(text: string, told: readonly Verb[]): string {
  const last = findVerbs(text).at(-1);
  const isTold = last && told.includes(last.verb) && !last.isNegated && ['done', 'noun'].includes(last.mood);
  return isTold && /^[\s.!~]*$/.test(text.slice(last.end)) ? text.slice(0, last.start) : text;
}

interface Surroundings {
  parties: readonly string[];
  today: string;
  /** What was done with the money, which may be said once more: 아니 5만원만 받았어. */
  told?: readonly Verb[];
}

/** The one thing that all of the text names; nothing when a word is left over. */
export function readCorrection(
  said: string,
  { parties, today, told = [] }: Surroundings,
): Correction | undefined {
  const text = withoutVerb(said.replace(LEAD, ''), told).replace(END, '');
  const isWhole = ({ start, end }: Span) => start === 0 && end >= text.length;
  const sum = findAmounts(text).find(isWhole);
  if (sum) return sum.value > 0 && !sum.per && !sum.role ? { amount: sum.value } : undefined;
  const party = findParties(text, parties).find((span) => span.isCertain && isWhole(span));
  if (party) return { party: party.name };
  const time = findTimes(text).find((span) => isWhole(span) && !span.isRough);
  if (time) return { time: time.from };
  const day = findDays(text, { today }).find((span) => isWhole(span) && span.from === span.to);
  return day && { date: day.from };
}
