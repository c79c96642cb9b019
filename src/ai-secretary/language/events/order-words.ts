/** What the orders about events have in common: their verbs, and the words of the books that make them something else. */

import type { Span } from '../../../korean/span';
import type { VerbSpan } from '../../../korean/verbs';
import { intent } from '../../intent';
import type { Facts, Sense } from '../facts';

export const isVerb = (span: Span): span is VerbSpan => span.kind === 'verb';

export const LEDGER: readonly Sense[] = [
  'sale',
  'purchase',
  'debt',
  'payable',
  'credit',
  'advance',
  'advanceOut',
  'book',
];
export const isOrdered = (verb: VerbSpan | undefined): verb is VerbSpan =>
  verb !== undefined && !verb.isNegated && ['order', 'noun', 'done'].includes(verb.mood);

export const CHANGES: readonly VerbSpan['verb'][] = ['cancel', 'correct', 'move', 'finish'];
/** 취소하고, but not 수정해서, which only says how. */
export const isFollowed = (text: string, { mood, start, end }: VerbSpan) =>
  mood === 'link' && text.slice(start, end).endsWith('고');
export const ONE_EVENT_AT_A_TIME = intent(
  'none',
  {},
  '📅 일정은 한 번에 한 건씩 등록해 드려요. 한 건씩 나누어 말씀해 주세요!',
);

export const isWork = ({ verb }: VerbSpan) => verb === 'work';

export const movesMoney = ({ verbs, senses }: Facts) =>
  !senses.has('calendar') && verbs.some(({ verb }) => verb === 'receive' || verb === 'pay');
