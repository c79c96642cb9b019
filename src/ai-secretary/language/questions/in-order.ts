/** What is asked. As with all rules, the first that fits answers. */

import { contact, toldContact } from './contact';
import { figuresOfOther, firmFigures, items, jobProfit, partyFigures } from './money';
import { partyPapers, savedQuotes } from './papers';
import type { Rule } from './rule';
import { schedule } from './schedule';

export const QUESTIONS: readonly Rule[] = [
  figuresOfOther,
  toldContact,
  contact,
  items,
  partyPapers,
  jobProfit,
  schedule,
  savedQuotes,
  partyFigures,
  firmFigures,
];
