/** Which event of the calendar an order is about. */

import { PAST } from '../../../korean/looking';
import type { PartySpan } from '../../../korean/names/parties';
import type { Span } from '../../../korean/span';
import { endsClause, isOfMoney, type VerbSpan } from '../../../korean/verbs';
import { sayOnly } from '../../intent';
import { type Facts, hasSense, isVerb, isWord, OF_BOOKS, type Sense } from '../facts';
import type { Reading } from '../reading';

export const isOrdered = (verb: VerbSpan | undefined): verb is VerbSpan =>
  verb !== undefined && !verb.isNegated && ['order', 'noun', 'done'].includes(verb.mood);

export const CHANGES: readonly VerbSpan['verb'][] = ['cancel', 'correct', 'move', 'finish'];
/** 취소하고, but neither 끝나고 nor 끝냈고 */
const IS_JOINED = new RegExp(`(?<!끝나|[${PAST}])고$`);
/** Whether another order follows: 취소하고 …, but neither 수정해서 …, which only says how, nor 끝나고 …, which says when, or 끝냈고, which is behind. */
export const isFollowed = (text: string, { mood, start, end }: VerbSpan) =>
  mood === 'link' && IS_JOINED.test(text.slice(start, end));
export const ONE_EVENT_AT_A_TIME = sayOnly(
  '📅 일정은 한 번에 한 건씩 등록해 드려요. 한 건씩 나누어 말씀해 주세요!',
);

const isParty = (span: Span): span is PartySpan => span.kind === 'party';
export const isWork = ({ verb }: VerbSpan) => verb === 'work';

export const movesMoney = ({ verbs, senses }: Facts) => !senses.has('calendar') && verbs.some(isOfMoney);

/** Words that say how to find an event, but are no part of its name. */
const NO_NAME: readonly (Sense | undefined)[] = [
  'calendar',
  'filler',
  'all',
  'just',
  'question',
  'order',
  'field',
];

/** The order at the end: 완료 처리해줘, 취소해줘, 등록. Without its 해줘, a word of the calendar may end a title too. */
export const orderOf = ({ verbs }: Facts): VerbSpan | undefined => verbs.at(-1);

/** What the event is called: whatever names neither its day nor what is to become of it. */
export function keywordOf({ text, party }: Reading, { spans, senses }: Facts, order?: VerbSpan): string {
  const isName = (span: Span) => {
    // 비온대서 하늘카페 | 간판 다는거 | 미뤘어
    if (isWord(span))
      return (
        !NO_NAME.includes(span.sense) &&
        !endsClause(span.text) &&
        !/(?:[안없]\S*대|다고)$/.test(span.text) &&
        // 금요일 현장 두 군데 다
        !(senses.has('all') && span.text === '현장') &&
        !/(?:^[그저이]|[는은던할한])[거건][를은는]?$/.test(span.text)
      );
    if (isVerb(span))
      return span !== order && span.mood === 'noun' && !['finish', 'add', 'buy'].includes(span.verb);
    const isCount = span.kind === 'quantity' && !/(?:군데|곳|건)$/.test(text.slice(span.start, span.end));
    return isCount || ['party', 'size', 'code'].includes(span.kind);
  };
  const nameOf = (span: Span) =>
    isParty(span)
      ? party.isCertain
        ? party.name
        : (span.part ?? span.name)
      : text.slice(span.start, span.end);
  return spans.filter(isName).map(nameOf).join(' ');
}

/** What says that the event was entered then, and isn't on that day: 어제 넣은 거, 어제 등록한 일정. */
export const enteredIn = ({ verbs }: Facts) =>
  verbs.find(({ verb, mood }) => verb === 'add' && mood === 'modifier');

export function targetOf(reading: Reading, facts: Facts, order: VerbSpan) {
  const keyword = keywordOf(reading, facts, order);
  const [day] = facts.days;
  const isAll = facts.senses.has('all');
  const part = keyword ? undefined : facts.times.find(({ isRough }) => isRough);
  return {
    // 오전 일정, 오후 거: of a day's jobs only these.
    ...(part && { partOfDay: part.from < '12:00' ? ('morning' as const) : ('afternoon' as const) }),
    date: day && day.from === day.to ? day.from : '',
    keyword,
    vendorName: reading.party.name,
    isLastCreated: facts.senses.has('just'),
    isOnCalendar: facts.senses.has('calendar'),
    // 이번주 일정 모두; without a day, those of today.
    ...(isAll && { isAll, ...(!day && !keyword && { date: reading.today }) }),
    ...(isAll && day && { date: day.from, endDate: day.to }),
  };
}

/** Whether the sentence can be about an event that stands in the calendar. */
export function isAboutEvent({ text, party }: Reading, facts: Facts): boolean {
  if (hasSense(facts, ...OF_BOOKS, 'offCalendar', 'order', 'instead')) return false;
  // Notes, memories and scheduled mails are no events: 메모 전부 지워줘.
  if (/포스트잇|메모(?![지리])|기억|예약\s*발송|자동\s*발송/.test(text)) return false;
  return (
    facts.days.length > 0 ||
    facts.times.length > 0 ||
    facts.verbs.some(isWork) ||
    hasSense(facts, 'calendar', 'all', 'just') ||
    (party.name !== '' && !facts.senses.has('paper'))
  );
}
