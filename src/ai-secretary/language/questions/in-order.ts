/** What is asked. As with all rules, the first that fits answers. */

import { readBought } from '../bought';
import { askWhichParty } from '../which-party';
import { contact, toldContact } from './contact';
import { jobProfit, periodFigures } from './firm-figures';
import { payables, topUnpaid } from './open-money';
import { partyPapers, savedQuotes } from './papers';
import { lastPartyFigures, partyFigures, partyOtherSpan, placeFigures, unknownParty } from './party-figures';
import type { Rule } from './rule';
import { jobNotes, openJobs, partySchedule, schedule } from './schedule';

export const QUESTIONS: readonly Rule[] = [
  askWhichParty,
  unknownParty,
  placeFigures,
  topUnpaid,
  toldContact,
  contact,
  jobNotes,
  readBought,
  partyPapers,
  openJobs,
  jobProfit,
  partySchedule,
  savedQuotes,
  partyOtherSpan,
  partyFigures,
  lastPartyFigures,
  payables,
  periodFigures,
  schedule,
];
