/** What the user says against a card that waits for a yes: 아니 7만원이야, 대성이야, 4시로. */
import { findAmounts } from '../../korean/amounts';
import { findDays } from '../../korean/days';
import { findParties } from '../../korean/parties';
import type { Span } from '../../korean/span';
import { findTimes } from '../../korean/times';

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
const END = /\s*(?:으로|로)?\s*(?:이야|이에요|예요|입니다|이요|야|요)?[\s.!~]*$/;

/** The one thing that all of the text names; nothing when a word is left over. */
export function readCorrection(
  said: string,
  { parties, today }: { parties: readonly string[]; today: string },
): Correction | undefined {
  const text = said.replace(LEAD, '').replace(END, '');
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
