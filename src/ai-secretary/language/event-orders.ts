/** Orders about events of the calendar: delete, complete, move and create. */

import { isLength } from '../../books/titles/appointment';
import { hasProduct, INSTALLS, isOfLastYear, NO_SALE } from '../../books/titles/priced-parts';
import type { PricedTitle } from '../../books/titles/smart-title';
import { parseScheduleSmartTitle, priceToConfirm } from '../../books/titles/smart-title';
import { addDays } from '../../core/values/dates';
import { withToParticle } from '../../core/values/hangul';
import { type DaySpan, findDays, readLength } from '../../korean/days';
import type { Span } from '../../korean/span';
import { withoutSpans } from '../../korean/text';
import type { VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { intent, type ParsedIntent, type WantedEvent } from '../intent';
import { type Facts, isWord, type Sense } from './facts';
import { tellsOfMoney } from './ledger/kinds';
import { paymentOf } from './ledger/paid-job';
import { isAsking, isToShow, OPENS_WINDOW, type Reading, readSentence } from './reading';
import { PAST } from './words';
import { asWork, lookingOf } from './work-done';

const isVerb = (span: Span): span is VerbSpan => span.kind === 'verb';

const LEDGER: readonly Sense[] = [
  'sale',
  'purchase',
  'debt',
  'payable',
  'credit',
  'advance',
  'advanceOut',
  'book',
];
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
const orderOf = ({ verbs }: Facts): VerbSpan | undefined => verbs.at(-1);
const isOrdered = (verb: VerbSpan | undefined): verb is VerbSpan =>
  verb !== undefined && !verb.isNegated && ['order', 'noun', 'done'].includes(verb.mood);

/** What the event is called: whatever names neither its day nor what is to become of it. */
function keywordOf({ text, party }: Reading, { spans }: Facts, order: VerbSpan): string {
  const isName = (span: Span) => {
    if (isWord(span)) return !NO_NAME.includes(span.sense) && !/^[그저이]거[를은는]?$/.test(span.text);
    if (isVerb(span))
      return span !== order && span.mood === 'noun' && span.verb !== 'finish' && span.verb !== 'add';
    return ['party', 'size', 'quantity', 'code'].includes(span.kind);
  };
  const nameOf = (span: Span) =>
    span.kind === 'party' && party.isCertain ? party.name : text.slice(span.start, span.end);
  return spans.filter(isName).map(nameOf).join(' ');
}

/** 넣은 거, 등록한 일정 */
const enteredIn = ({ verbs }: Facts) => verbs.find(({ verb, mood }) => verb === 'add' && mood === 'modifier');

/** 오전 일정, 오후 거: of a day's jobs only these. */
function partOfDay({ times }: Facts): Pick<WantedEvent, 'partOfDay'> {
  const part = times.find(({ isRough }) => isRough);
  return part ? { partOfDay: part.from < '12:00' ? 'morning' : 'afternoon' } : {};
}

function targetOf(reading: Reading, facts: Facts, order: VerbSpan) {
  const keyword = keywordOf(reading, facts, order);
  return {
    ...(!keyword && partOfDay(facts)),
    keyword,
    vendorName: reading.party.name,
    isLastCreated: facts.senses.has('just'),
    isOnCalendar: facts.senses.has('calendar'),
    ...daysOfAll(facts, keyword, reading.today),
  };
}

const CHANGES: readonly VerbSpan['verb'][] = ['cancel', 'correct', 'move', 'finish'];
/** 취소하고, but not 수정해서, which only says how. */
const isFollowed = (text: string, { mood, start, end }: VerbSpan) =>
  mood === 'link' && text.slice(start, end).endsWith('고');
const ONE_BY_ONE = intent(
  'none',
  {},
  '📅 일정은 한 번에 한 건씩 등록해 드려요. 한 건씩 나누어 말씀해 주세요!',
);

const isWork = ({ verb }: VerbSpan) => verb === 'work';
/** Whether the sentence can be about an event that stands in the calendar. */
function isAboutEvent(
  { text, party, isLedgerOnlyRequest }: Reading,
  { senses, verbs, days, times }: Facts,
): boolean {
  if (
    isLedgerOnlyRequest ||
    LEDGER.some((sense) => senses.has(sense)) ||
    senses.has('order') ||
    senses.has('instead')
  )
    return false;
  if (/포스트잇|메모(?![지리])|기억|예약\s*발송|자동\s*발송/.test(text)) return false;
  const isNamed = party.name !== '' && !senses.has('paper');
  return (
    senses.has('calendar') ||
    senses.has('all') ||
    senses.has('just') ||
    verbs.some(isWork) ||
    isNamed ||
    days.length > 0 ||
    times.length > 0
  );
}
const movesMoney = ({ verbs, senses }: Facts) =>
  !senses.has('calendar') && verbs.some(({ verb }) => verb === 'receive' || verb === 'pay');

const dateOf = ({ days: [day] }: Facts) => (day && day.from === day.to ? day.from : '');
/** 이번주 일정 모두; without a day, those of today. */
const daysOfAll = ({ days: [day], senses }: Facts, keyword: string, today: string) => {
  if (!senses.has('all')) return {};
  if (day) return { isAll: true, date: day.from, endDate: day.to };
  return { isAll: true, ...(!keyword && { date: today }) };
};

const DELETES = new RegExp(`^(?:지[우워]|삭제|${wordsFor('callOff')})`);
export function readDeleteOrder(reading: Reading): ParsedIntent | undefined {
  const facts = reading.factsFor('around');
  const order = orderOf(facts);
  if (!isOrdered(order) || order.verb !== 'cancel') return undefined;
  if (!isAboutEvent(reading, facts) || movesMoney(facts)) return undefined;
  // "3만원 빼줘" is a discount; "현수막 3만원 지워줘" names the job, which is shown before it goes.
  if (facts.amounts.length && !DELETES.test(reading.text.slice(order.start))) return undefined;
  // 55만원 카드 취소했어 is about a payment.
  if (facts.amounts.length && facts.senses.has('paid')) return undefined;
  // 완료 취소
  if (facts.verbs.some(({ verb }) => verb === 'finish')) return undefined;
  const [sum] = facts.amounts;
  const target = { ...targetOf(reading, facts, order), ...(sum && { sum: sum.value }) };
  const date = dateOf(facts);
  const entered = enteredIn(facts);
  // 어제 넣은 거: the day of the entry, and not that of the job.
  if (entered && date && facts.days[0]!.end <= entered.start)
    return intent('delete_event', { ...target, enteredOn: date });
  const isFound = target.keyword || target.isLastCreated || date || 'isAll' in target;
  return isFound ? intent('delete_event', { date, ...target }) : undefined;
}

/** 간판 다 달았어. Other things that were 달았다 stand in the books, and with its price it is a job of its own. */
const isHung = ({ text, facts }: Reading, { verb, mood, start, isNegated }: VerbSpan) =>
  !facts.amounts.length &&
  verb === 'add' &&
  mood === 'done' &&
  !isNegated &&
  text.startsWith('달', start) &&
  hasProduct(text.slice(0, start));

export function readCompleteOrder(reading: Reading): ParsedIntent | undefined {
  const facts = reading.factsFor('around');
  const order = orderOf(facts);
  const finished = facts.verbs.find((verb) => verb.verb === 'finish' || isHung(reading, verb));
  if (!order || !finished || !isAboutEvent(reading, facts) || movesMoney(facts)) return undefined;
  // 금요일 9시 마무리 작업: that is still to be done.
  const isPlanned =
    facts.days.some(({ from }) => from > reading.today) && facts.times.some(({ isRough }) => !isRough);
  if (isPlanned && finished.mood === 'noun') return undefined;
  // 시공 끝났어 150만원: the price would be lost.
  if (facts.senses.has('question') || (facts.amounts.length && finished.mood === 'done')) return undefined;
  const isUndone =
    finished !== order && (order.verb === 'cancel' || (order.verb === 'correct' && finished.isNegated));
  // 아직 안 끝났어; "Is it done?" must not mark it as done.
  if (!isOrdered(order) || (!isUndone && (finished !== order || reading.text.endsWith('?'))))
    return undefined;
  const target = targetOf(reading, facts, order);
  // 오늘 거 다 했어: everything; 간판 다 했어: all of that job.
  // Who has been there may have to go again.
  const isVisit = /^(?:갔다|다녀)/.test(reading.text.slice(finished.start));
  const isAll = !target.keyword && !target.isLastCreated && reading.text.startsWith('다', finished.start);
  return intent('update_event', {
    mode: 'complete',
    date: dateOf(facts),
    isDone: !isUndone,
    ...target,
    ...(isVisit && { isOrdered: false }),
    ...(isAll && { isAll, date: facts.days[0]?.from ?? reading.today, endDate: facts.days[0]?.to }),
  });
}

/** 취소하지 마, 잡지 마 */
export function readForbiddenOrder(reading: Reading): ParsedIntent | undefined {
  const facts = reading.factsFor('around');
  const order = orderOf(facts);
  if (!order?.isNegated || order.mood !== 'order' || !isAboutEvent(reading, facts)) return undefined;
  return intent('none', {}, '📅 네, 일정을 그대로 두었습니다.');
}

/** 제목 하늘카페 간판 교체로 바꿔줘 */
const NEW_TITLE = /(?:제목|이름)(?:을|은|만)?\s+(?<title>.+?)\s*(?:으로|로)\s*$/;

/** 한 시간만 늦춰줘, 30분 당겨줘 */
const TIME_SHIFT =
  /(?:(?<hours>\d{1,2}|[한두세네])\s?시간\s?(?<half>반)?)?\s?(?:(?<minutes>\d{1,2})\s?분)?\s?(?:만|정도|쯤)?\s*(?:더\s*|좀\s*)?$/;
function minutesIn(said: string): { start: number; minutes: number } | undefined {
  const found = TIME_SHIFT.exec(said);
  const { hours = '', half, minutes = '' } = found?.groups ?? {};
  const count = ' 한두세네'.indexOf(hours);
  const sum = (count > 0 ? count : Number(hours)) * 60 + (half ? 30 : 0) + Number(minutes);
  return found && sum > 0 ? { start: found.index, minutes: sum } : undefined;
}

/** 오늘 거 다 내일로, 하늘카페 시공 3시로: to move it is all that can be meant. */
function bareMove({ text }: Reading, { spans, verbs }: Facts): VerbSpan | undefined {
  const [last, verb] = [spans.at(-1), verbs.at(-1)];
  if (!last || !['day', 'time'].includes(last.kind) || !/로[\s.!~]*$/.test(text)) return undefined;
  if (verb && (verb.verb !== 'work' || verb.mood !== 'noun')) return undefined;
  return {
    kind: 'verb',
    start: text.length,
    end: text.length,
    verb: 'move',
    mood: 'order',
    isNegated: false,
  };
}

const isOnlyParty = (words: string, { party }: Reading) => words.trim() === party.said.trim();
const RENAMES_PARTY =
  '🏢 거래처 이름은 원장에서 그 거래처의 [✏️ 장부·세금 수정]을 눌러 바꾸실 수 있어요. 일정의 이름이라면 "하늘카페 시공 제목 …로 바꿔줘"처럼 말씀해 주세요. 아직 바꾼 것은 없습니다.';

const ASKS_WHERE_TO = intent(
  'none',
  {},
  '📅 언제로 옮길까요? "내일 3시로 옮겨줘"처럼 날짜나 시각을 함께 말씀해 주세요. 아직 바꾼 것은 없습니다.',
);

/** 끝나는 날만 하루 미뤄줘: the job itself stays where it is. */
const LAST_DAY_ONLY = /(?:끝나는|마치는)\s?날|(?:종료|마감|완료|준공)일/;
const CHANGES_END = intent(
  'none',
  {},
  '📅 끝나는 날만 바꾸시려면 달력에서 그 일정을 열어 [종료일]을 고쳐 주세요. 아직 바꾼 것은 없습니다.',
);

/** What names the event, where the rest of the text names the change: 하늘카페 시공 | 하루 미뤄줘. */
function eventBefore(place: number, reading: Reading, facts: Facts, order: VerbSpan) {
  const isBefore = ({ end }: Span) => end <= place;
  const before = { ...facts, spans: facts.spans.filter(isBefore), days: facts.days.filter(isBefore) };
  return { date: dateOf(before), ...targetOf(reading, before, order) };
}

/** "내일 시공 3시로" names the day on which the job stands, "시공 내일 3시로" the one to which it moves. */
function newDayOf(text: string, { days, times }: Facts, order: VerbSpan): DaySpan | undefined {
  const [day, time] = [days.at(-1), times.at(-1)];
  if (!day || !time) return day;
  const until = time.start >= day.end ? time.start : order.start;
  return text.slice(day.end, until).trim() ? undefined : day;
}

/** Without its week */
const WEEKDAY = /^[월화수목금토일](?:요일|욜)/;
const POSTPONES = /^(?:미[루뤄]|늦[추춰]|연기)/;

export function readMoveOrder(reading: Reading): ParsedIntent | undefined {
  const { text } = reading;
  const facts = reading.factsFor('ahead');
  const order = bareMove(reading, facts) ?? orderOf(facts);
  if (!isOrdered(order) || (order.verb !== 'move' && order.verb !== 'correct')) return undefined;
  if (order.mood === 'done' || !isAboutEvent(reading, facts)) return undefined;
  // 하늘카페 모레로 미루고 미소치과 내일로 당겨
  if (facts.verbs.some((verb) => isFollowed(text, verb) && CHANGES.includes(verb.verb))) return ONE_BY_ONE;
  const isJob = facts.senses.has('calendar') || facts.verbs.some(isWork);
  const said = text.slice(0, order.start);
  if (LAST_DAY_ONLY.test(said)) return CHANGES_END;

  const renamed = NEW_TITLE.exec(said);
  // 하늘카페 이름 하늘베이커리로: the client's own, and no job's.
  if (renamed && reading.party.isCertain && isOnlyParty(text.slice(0, renamed.index), reading))
    return intent('explain_ledger', { vendorName: reading.party.name, isPurchase: false }, RENAMES_PARTY);
  if (renamed) {
    const event = eventBefore(renamed.index, reading, facts, order);
    return intent('update_event', { ...event, mode: 'edit', newTitle: renamed.groups!['title']! });
  }
  if (facts.amounts.length) {
    const event = { date: dateOf(facts), ...targetOf(reading, facts, order) };
    return isJob || reading.party.isCertain
      ? intent('update_event', { ...event, mode: 'amount' })
      : undefined;
  }
  // 하루 미뤄줘, 3일 뒤로 옮겨줘: from the job's own day.
  const length = order.verb === 'move' ? readLength(said) : undefined;
  if (length) {
    const isEarlier = /[당땡]/.test(text.slice(order.start, order.end));
    const event = eventBefore(length.start, reading, facts, order);
    return intent('update_event', {
      ...event,
      mode: 'reschedule',
      moveDays: isEarlier ? -length.days : length.days,
    });
  }
  const shift = order.verb === 'move' ? minutesIn(said) : undefined;
  if (shift) {
    const isEarlier = /[당땡]/.test(text.slice(order.start, order.end));
    const event = eventBefore(shift.start, reading, facts, order);
    const moveMinutes = isEarlier ? -shift.minutes : shift.minutes;
    return intent('update_event', { ...event, mode: 'reschedule', moveMinutes });
  }
  const newDay = newDayOf(text, facts, order);
  const lastTime = facts.times.at(-1);
  // 오후 거 내일로: it says which ones.
  const isWhich = lastTime?.isRough && newDay && lastTime.end <= newDay.start;
  const newTime = isWhich ? '' : (lastTime?.from ?? '');
  if (!newDay && !newTime) return isJob && order.verb === 'move' ? ASKS_WHERE_TO : undefined;
  // 다음주로
  if (newDay && newDay.from !== newDay.to) return ASKS_WHERE_TO;
  const before = {
    ...facts,
    days: facts.days.filter((day) => day !== newDay),
    times: newTime ? facts.times.slice(0, -1) : facts.times,
  };
  return intent('update_event', {
    date: dateOf(before),
    ...targetOf(reading, before, order),
    mode: 'reschedule',
    newDate: newDay?.from ?? '',
    newTime,
    ...(newDay &&
      WEEKDAY.test(text.slice(newDay.start)) &&
      POSTPONES.test(text.slice(order.start)) && { isLater: true }),
  });
}

// ---- new events

/** With the days of the calendar. The 2일 of "2명 2일 25만원씩" is none. */
function factsOfJob(reading: Reading): Facts {
  const { factsFor, text } = reading;
  const read = factsFor(lookingOf(reading));
  // 12시 하늘카페 사장님이랑 점심: that is what they meet for.
  const isMeal = ({ start, end }: Span) =>
    /^(?:아침|점심|저녁)$/.test(text.slice(start, end)) &&
    read.times.some((time) => !time.isRough && time.end <= start);
  const facts = { ...read, times: read.times.filter((time) => !isMeal(time)) };
  if (!facts.amounts.some(({ per }) => per)) return facts;
  return { ...facts, days: facts.days.filter((day) => !isLength(text, day)) };
}

function isNewEvent(reading: Reading, { senses, verbs, days, times, spans }: Facts): boolean {
  if (reading.isExplicitScheduleCreate) return true;
  const { text } = reading;
  if (reading.isLedgerOnlyRequest || reading.isQuoteDraftRequest || OPENS_WINDOW.test(text)) return false;
  if (['sale', 'purchase', 'credit', 'order'].some((sense) => senses.has(sense as Sense))) return false;
  if (/포스트잇|메모에|메모로|사진|얼마/.test(text)) return false;
  // 하늘카페 지난달 미수금 80만원 등록해줘
  const isOldDebt = senses.has('debt') && reading.facts.days.some(({ to }) => to < reading.today);
  if (isOldDebt && reading.facts.amounts.length) return false;
  const last = verbs.at(-1);
  // 어제 하늘카페 30만원 넣었더라 tells of money.
  const adds = isOrdered(last) && last.verb === 'add' && !(last.mood === 'done' && tellsOfMoney(reading));
  if (adds && (verbs.some(isWork) || days.length || times.some(({ isRough }) => !isRough))) return true;
  // 하늘카페 금요일 3시 미팅
  const end = spans.at(-1);
  const isJob = end !== undefined && ((isVerb(end) && isWork(end)) || /(?:회식|집합|출발)$/.test(text));
  return days.length > 0 && times.length > 0 && isJob && !text.endsWith('?');
}

const REPEATS = /매주|매월|매달|매일|격주/;
const RECURRENCES: Record<string, string> = {
  매주: 'weekly',
  매월: 'monthly',
  매달: 'monthly',
  매일: 'daily',
};

/** 매월 25일 강남빌딩 점검 반복 등록: how often, from which day on, and the words that say so. */
function repetitionIn(text: string, today: string) {
  const often = /(매주|매월|매달|매일)(?:\s?(\d{1,2}일)(?:에|마다)?(?![가-힣]))?/.exec(text);
  if (!often) return undefined;
  const cut = [often, /(?<![가-힣])반복(?:등록)?/.exec(text)].flatMap((said) =>
    said ? [{ kind: 'repetition', start: said.index, end: said.index + said[0].length }] : [],
  );
  const from = often[2] && findDays(often[2], { today })[0]?.from;
  return { recurrence: RECURRENCES[often[1]!]!, from, cut };
}

const IS_PAYMENT = new RegExp(wordsFor('transfer'));
const IS_APPOINTMENT = new RegExp(wordsFor('appointment', 'sell'));
/** What a vendor delivers is no sale, nor is what a quote says, or a day on which money is to move. */
function isNoSale({ text, party, isVendor }: Reading, facts: Facts): boolean {
  // "저녁 7시 도배" is no dinner.
  const words = withoutSpans(text, [
    ...facts.amounts.filter(({ role }) => role === 'deposit'),
    ...facts.times.filter(({ isRough }) => !isRough),
  ]);
  const isMoneyDay = (IS_PAYMENT.test(words) || NO_SALE.test(words)) && !IS_APPOINTMENT.test(text);
  const isOffer = /^(?!.*납품).*견적/.test(text) || (party.name !== '' && isVendor?.(party.name) === true);
  return isMoneyDay || (isOffer && !INSTALLS.test(text));
}

/** 5만원*2, 2장 5만원 씩: without it, the sum is another one. */
const COUNTS = /^(?:씩|각|[*x×])$/;

/** What the job is called; with `isPrice`, also what its price is counted by. */
function titleOf(reading: Reading, facts: Facts, cut: readonly Span[], isPrice = false): string {
  const { text, party } = reading;
  const order = facts.verbs.at(-1);
  const isOrder = order && order.verb === 'add' && order.mood !== 'done';
  const calendar = facts.spans.filter(
    (span) =>
      isWord(span) &&
      (span.sense === 'calendar' ||
        (span.sense === 'filler' &&
          !(isPrice && COUNTS.test(span.text)) &&
          span.start > (facts.amounts[0]?.start ?? text.length))),
  );
  const gone = [...facts.days, ...facts.times, ...cut, ...calendar, ...(isOrder ? [order] : [])];
  const said = withoutSpans(text, gone).replace(/[\uE000\s]+/g, ' ');
  // The title is printed as the item.
  const title = (facts.amounts.length ? asWork(said) : said)
    .replace(/(?<!\S)(?:[~.,]|\(\s*\)|에|으로|로|을|를)(?!\S)/g, ' ')
    .replace(/(?<=[가-힣])좀(?!\S)/g, '')
    .replace(/(?<=\d(?:개|장|대|세트))에(?!\S)/g, '')
    .replace(/^@|(?<=\s)@/g, '')
    // 다음 주 중에, 이번 주 안에, 이따 4시
    .replace(/^(?:중에|안에|내로|이따가?|일찍)\s+/, '')
    .replace(/\s+/g, ' ')
    .replace(/[\s.!?,]+$/, '')
    // 간판 하기로 했어, 어닝 달기로 함: the title is printed as the item.
    // 갈바 60만원 들어감 is what it has cost.
    .replace(/\s들어가(?:기로\s?\S*|야\s?[돼되해]\S*)?$|(?<!\d\S*)\s들어(?:감|간다)$/g, '')
    .replace(/(?:\s*하기로|(?<=기)로)\s?(?:(?:했|함|됐|정했|정함|확정|결정)\S*(?!\S)|한\S*$)|\s*하기로$/g, '')
    // 메뉴판 하나 더 해달래
    .replace(/\s해\s?달(?:래|라)\S*(?:\s(?:[했함하]\S*))?$/, '')
    .trim();
  return title || (party.name ? `${party.name} 업무` : '새 일정');
}

/** The day, or where only a week or a month is named the first one that can be meant. */
function dayOf([day]: readonly DaySpan[], today: string): { date: string; doubt: string } {
  if (!day) return { date: today, doubt: '날짜 말씀이 없어 오늘로 적었습니다.' };
  if (day.from === day.to) return { date: day.from, doubt: '' };
  // A week begins on Sunday, and work on Monday.
  const first = addDays(day.from, 6) === day.to ? addDays(day.from, 1) : day.from;
  const date = first > today ? first : today;
  return { date, doubt: `날짜가 정확하지 않아 ${withToParticle(date.slice(5))} 적었습니다.` };
}

const PLEASE = /(?<=\s)해\s?(?:줘요?|주세요|주라)[.!~]*$/;
/** 금요일 미소치과 간판 설치 해줘: what is to be done on a day is put on the calendar. */
function withOrder(reading: Reading): Reading {
  const { text, facts, ...around } = reading;
  const isJob = facts.verbs.some(isWork) || hasProduct(text);
  const isOther = facts.senses.has('calendar') || facts.senses.has('paper');
  return PLEASE.test(text) && facts.days.length > 0 && isJob && !isOther
    ? readSentence(text.replace(PLEASE, '등록해줘'), around)
    : reading;
}

export function readNewEvent(typed: Reading): ParsedIntent | undefined {
  const reading = withOrder(typed);
  return isNewEvent(reading, factsOfJob(reading)) ? newEventOf(reading) : undefined;
}

/** "하늘카페 현수막 3만원", "담주 월욜 간판 달기": no order, but a job as its title would name it. */
const NO_JOB: readonly Sense[] = [
  ...LEDGER,
  'question',
  'order',
  'paper',
  'instead',
  'mistake',
  'paid',
  'partial',
];
const JOB_VERBS: readonly VerbSpan['verb'][] = ['work', 'sell', 'buy', 'add'];

/** 내일 비오나, 간판 30만원 맞지, but not 시트지 */
export const ASKS = /(?:[가-힣](?:[오되있하가]나|노|냐|까)|맞[나지죠]|[였었았했]지|뭐|데)요?[.!~]*$/;
export const TELLS = new RegExp(
  `(?<!(?:기로|야)\\s?)(?:[${PAST}앗엇햇]\\S*|[줌음됨남감옴네]|(?<![포명])함|[준한된]대|달래|더라(?:[고구]요?)?)[.!~]*$`,
);

/** 하늘카페 시안 보내기 낼까지, 25일 세금계산서 발행: on a day to come, whatever is named is to be done. */
function isPlan({ today }: Reading, { senses, verbs, days, amounts }: Facts): boolean {
  const isTold = (said: VerbSpan) =>
    said.isNegated ||
    !['coming', 'noun', 'link', 'modifier'].includes(said.mood) ||
    (['cancel', 'move', 'finish', 'handle', 'show'].includes(said.verb) && !isToShow(said));
  return (
    days.some(({ from, isRough }) => from > today && !isRough) &&
    !amounts.length &&
    !(['question', 'order', 'instead', 'mistake'] as const).some((sense) => senses.has(sense)) &&
    !verbs.some(isTold)
  );
}

/** 내일 하늘카페 견적서 보내기, 모레 잔금 받아야 돼: it asks for no quotes and no figures. */
export const isToDo = (reading: Reading): boolean => {
  const facts = factsOfJob(reading);
  return isPlan(reading, facts) && (facts.verbs.at(-1)?.mood === 'coming' || /기[.!~]*$/.test(reading.text));
};

/** 오늘 20만원 더 */
const MORE = /^(?:더|또|다시|추가로)$/;

/** What a model would find out: whether the words that name a job are to be put on the calendar. */
export function readTitledJob(reading: Reading): ParsedIntent | undefined {
  const facts = factsOfJob(reading);
  const { senses, verbs, days, times, spans } = facts;
  // "아니 4시로" and "그중에 10만원은 미소치과꺼" are about what was said before.
  if (isAsking(reading) || /^(?:아니|아냐|ㄴㄴ|말고|그\s?중|나머지)/.test(reading.text)) return undefined;
  const title = titleOf(reading, facts, []);
  // 현수막 30만원 만들어줬어, 명함 뽑아줬어
  const isMade = ({ mood, start, end }: VerbSpan) =>
    mood === 'done' && asWork(`${title} ${reading.text.slice(start, end)}`) === title;
  const isOther = verbs.some((said) => said.isNegated || (!JOB_VERBS.includes(said.verb) && !isMade(said)));
  if (
    !isPlan(reading, facts) &&
    (isOther || reading.isAnalyticalOrCreative || NO_JOB.some((sense) => senses.has(sense)))
  )
    return undefined;
  const hasGoods = spans.some(
    (span) => isVerb(span) || (isWord(span) && !span.sense && !MORE.test(span.text)),
  );
  const isNamed = hasGoods || spans.some(({ kind }) => kind === 'party');
  if (ASKS.test(title) || REPORTS.test(title)) return undefined;
  // 수고했어 오늘, 어제 갔다왔지: it tells of what has been.
  const isPlanned =
    (times.length > 0 && lookingOf(reading) !== 'back') ||
    days.some(({ from }) => from > reading.today) ||
    (!TELLS.test(title) && days.some(({ to, isRough }) => to >= reading.today && !isRough));
  if (isNamed && isPlanned) return newEventOf(reading);
  // Whatever was done about the money isn't known: 간판값 30만원 떼였어, 두번 들어가있네.
  const isTold = TELLS.test(title) || (TELLS.test(reading.text) && !hasProduct(title));
  if (isTold || !hasGoods) return undefined;
  // Without anybody or anything that the firm sells, it may be a cost: 장갑 5만원.
  if (!reading.party.name && (!hasProduct(title) || HIRED_FOR.test(reading.text))) return undefined;
  if (parseScheduleSmartTitle(title, reading.party.name).hasPrice) return newEventOf(reading);
  // 현수막 35000: the card shows how it was read.
  const offer = priceToConfirm(reading.text, reading.party.name);
  const job = offer && newEventOf(readSentence(offer.title, reading));
  // 메뉴판 44만원에서 40만원으로 해주기로 함: the job may stand in the books with its first price.
  if (!offer?.before || job?.action !== 'create_event') return job;
  return { ...job, params: { ...job.params, priceBefore: offer.before } };
}

/** 간판 달러 가는데 사다리차 15만원: what the firm hires is no sale, unless it names who pays. */
const HIRED_FOR = new RegExp(
  String.raw`${wordsFor('hired')}\s[^가-힣]*[\d일이삼사오육칠팔구십백천만]+원?\S*$`,
);

/** 300만원 달라고 해, 비싸다고 하네: what somebody says or is to be told is no job. */
const REPORTS = /[가-힣](?:[라다냐]고\s?(?:[해했함하그]\S*)?|(?<![원만천])(?:이야|이에요|입니다))[.!~]*$/;

/** 공사 480만원이야, 480만원입니다 */
const TELLS_PRICE = /[원만천]\s?(?:이야|이에요|예요|이래|입니다|임|으로\s?(?:했|정했|하기로)\S*)[.!~]*$/;

/** The job that the words name, whether they order it or not. `price`: what a note's money is. */
export function newEventOf(reading: Reading, price?: PricedTitle): ParsedIntent {
  const facts = factsOfJob(reading);
  const { text, today } = reading;
  // 저녁에 하늘카페 7시: one time, said in two places.
  const exact = facts.times.filter(({ isRough }) => !isRough);
  const times = exact.length ? exact : facts.times;
  // 작년 현수막 또 해달래, 4월 10일 납품: when the earlier one was isn't when this one is.
  const days = facts.days.filter(({ to, isRough }) => !isRough || to >= today);
  // 하늘카페랑 미소치과 실측: for whom, only the card can say.
  const isForTwo =
    new Set(facts.parties.filter(({ isCertain }) => isCertain).map(({ name }) => name)).size > 1;
  const party = isForTwo ? { ...reading.party, name: '' } : reading.party;
  const isPeriod = days.some(({ from, to, isRough }) => from !== to && !isRough);
  const [time] = times;
  const isSeveralDays = new Set(days.map(({ from }) => from)).size > 1;
  // 취소하고 다시 잡아줘; 16일 철거하고 17일 시공
  const isSeveralSteps = facts.verbs.some(
    (verb) =>
      isFollowed(text, verb) && (CHANGES.includes(verb.verb) || (verb.verb === 'work' && isSeveralDays)),
  );
  if (isSeveralSteps || (times.length > 1 && !isPeriod && !isSeveralDays)) return ONE_BY_ONE;
  if (isSeveralDays || isPeriod || REPEATS.test(text)) {
    const reply =
      '🗓️ 반복되거나 여러 날에 걸친 일정은 등록 창에서 정확히 정하실 수 있어요. 말씀하신 내용으로 창을 열어드립니다!';
    const repetition = repetitionIn(text, today);
    const startDate = repetition?.from || days.map(({ from }) => from).sort()[0];
    const endDate =
      repetition?.from ||
      days
        .map(({ to }) => to)
        .sort()
        .at(-1);
    const job = {
      title: titleOf(reading, facts, repetition?.cut ?? []),
      ...(repetition && { recurrence: repetition.recurrence }),
      ...(startDate && { startDate, endDate }),
      ...(time &&
        !time.isRough && { startTime: time.from, ...(time.to !== time.from && { endTime: time.to }) }),
    };
    return intent('open_modal', { modalKey: 'new_event', job }, reply);
  }
  // A staff dinner at 7 is in the evening.
  const isDinner =
    /회식|동창회|모임|송년회/.test(text) && time && time.from >= '05:00' && time.from < '10:00';
  const startTime = isDinner
    ? `${Number(time.from.slice(0, 2)) + 12}${time.from.slice(2)}`
    : (time?.from ?? '');

  const prices = facts.amounts.filter(
    ({ role, isBare }) => role !== 'deposit' && role !== 'balance' && !isBare,
  );
  const noSale = isNoSale(reading, facts);
  // As the form reads it when the same words are typed there.
  const read = price ?? parseScheduleSmartTitle(titleOf(reading, facts, [], true), party.name);
  const isSale = read.hasPrice && (price !== undefined || (!noSale && !isOfLastYear(text)));
  const sum = isSale ? read.rawSupplySum : 0;
  // What the client owes holds the VAT.
  const vatMode = read.hasPrice ? read.vatHint : '';
  const amount = vatMode === 'exclusive' ? Math.round(sum * 1.1) : sum;
  const { date, doubt } = dayOf(days, today);
  const { isUnclear, ...payment } = read.hasPrice ? paymentOf(read, date > today) : { paymentStatus: 'none' };
  const vats = facts.spans.filter((span) => span.kind === 'vat');
  const doubts = [
    doubt,
    time?.isRough && `시각은 ${startTime}으로 적었습니다.`,
    amount > 0 &&
      reading.seesMoney !== false &&
      !party.name &&
      !(read.hasPrice && read.vendorName) &&
      '누구에게 받을 금액인지 거래처를 말씀해 주세요.',
    prices.length > 0 && !noSale && !isSale && '금액은 분명하지 않아 제목에만 적었습니다.',
  ].filter(Boolean);
  return intent(
    'create_event',
    {
      date,
      ...(startTime && { startTime }),
      ...(time && time.to !== time.from && { endTime: time.to }),
      vendorName: party.name,
      title: titleOf(reading, facts, isSale && !prices[1] ? [...prices, ...vats] : []),
      amount,
      ...(amount > 0 && {
        mayPrice: days.length || time ? 'thatDay' : TELLS_PRICE.test(text) ? 'any' : 'unpriced',
      }),
      ...(vatMode && { hasVat: true, vatMode }),
      ...(isSale ? payment : { paymentStatus: 'none' }),
    },
    `📅 ${doubts.map((text) => `${text} `).join('')}아래 내용으로 캘린더 일정을 등록할까요?`,
  );
}
