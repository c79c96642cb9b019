/** What a rule is, and what tells a question from an order. */

import type { ParsedIntent } from '../../intent';
import type { Reading } from '../reading';
import { anyOf } from '../words';

export type Rule = (reading: Reading) => ParsedIntent | undefined | false;

export const ASKS_HOW = anyOf('방법, 어떻게, 사용법');

/** 오늘 매출 정리해줘, 이번 주 일정 좀 정리해줘: to be told. Of a party it may mean that its debt is settled. */
const ASKS_FOR_OVERVIEW =
  /(?:매출|매입|지출|비용|경비|수입|수금|입금|돈|미수금?|일정|스케줄|내역)[을를은]?\s+(?:좀\s+)?정리(?:\s?좀)?\s?해\s?(?:줘|주|봐|라)\S*$/;

/** An answer to a question would look as if the order had been carried out. */
export const isChange = (reading: Reading) =>
  !(ASKS_FOR_OVERVIEW.test(reading.text) && !reading.party.name && !reading.facts.amounts.length) &&
  isOrdered(reading);
const isOrdered = ({ facts, text }: Reading) =>
  facts.senses.has('order') ||
  // 현판 언제 달아
  (!/(?:언제|몇\s?시에?)\s+\S+$/.test(text) &&
    facts.verbs.some(
      ({ verb, mood }) =>
        (['add', 'cancel', 'correct', 'move', 'finish', 'handle', 'refund', 'discount'].includes(verb) &&
          ['order', 'noun', 'done'].includes(mood)) ||
        (['receive', 'pay'].includes(verb) && mood === 'order'),
    ));
