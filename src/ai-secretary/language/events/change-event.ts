/** Orders that delete an event, mark it as done or change it. */

import { withDiscount } from '../../../books/titles/discount';
import { hasProduct } from '../../../books/titles/priced-parts';
import { type DaySpan, readLength } from '../../../korean/days';
import { isOnGoods } from '../../../korean/own-verbs';
import { newSumIn } from '../../../korean/said-anew';
import type { Span } from '../../../korean/span';
import { findVerbs, type VerbSpan } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import { type IntentOf, intent, type ParsedIntent, sayOnly } from '../../intent';
import type { Facts } from '../facts';
import { isAboutLedger } from '../ledger/refusals';
import { type Reading, readSentence } from '../reading';
import { newEventOf, readTitledJob } from './new-event';
import {
  CHANGES,
  enteredIn,
  isAboutEvent,
  isFollowed,
  isOrdered,
  isWork,
  keywordOf,
  movesMoney,
  ONE_EVENT_AT_A_TIME,
  orderOf,
  targetOf,
} from './which-event';

/** Somebody has called the job off: 하늘카페 실측 안 한대. */
export const CALLED_OFF =
  /\s(?:안|못)\s?(?:한[대단다]\S*|하겠대|하신대|하기로\s?[했함]\S*|[가오해]\S?도\s?[된되돼]\S*)[.!~]*$|\s없던\s?(?:일|걸|것으)로(?:\s\S+)?[.!~]*$/;
const DELETES = new RegExp(`^(?:지[우워]|삭제|${wordsFor('callOff')})`);
const PAYMENT_ENTRY =
  /(입금|수금|송금|지급|출금)\s?(?:한|된|등록한)?\s?(?:[거꺼것건]|내역|전표)?[을를]?\s?(?:좀\s)?(?:취소|지워|삭제)/;
/** 아까 금강건설 입금 취소해줘: the entry in the books, which is shown before it goes. */
function deletesPayment({ text, party }: Reading, sum?: number): ParsedIntent | undefined {
  const [, kind] = PAYMENT_ENTRY.exec(text) ?? [];
  if (!kind || !party.isCertain) return undefined;
  const vendorName = party.name;
  const what = { keyword: `${vendorName} ${kind === '송금' ? '지급' : kind}`, vendorName, isInBooks: true };
  return intent('delete_event', { ...what, isLastCreated: true, ...(sum && { sum }) });
}

/** 유리창 글씨 지워줘, 간판 빼줘: work on goods, unless the calendar has a job of that name. */
function workOrdered(reading: Reading, { start, end, mood }: VerbSpan): IntentOf<'create_event'> | undefined {
  const { text } = reading;
  const order = findVerbs(text).find((verb) => verb.start === start);
  const isWork = order && mood === 'order' && !/^삭제/.test(text.slice(start)) && isOnGoods(text, order);
  const job = isWork && newEventOf(readSentence(`${text.slice(0, start)}제거${text.slice(end)}`, reading));
  return job && job.action === 'create_event' ? job : undefined;
}

export function readDeleteOrder(said: Reading): ParsedIntent | undefined {
  const reading = CALLED_OFF.test(said.text)
    ? readSentence(said.text.replace(CALLED_OFF, ' 취소'), said)
    : said;
  const facts = reading.factsFor('around');
  const last = orderOf(facts);
  // 취소 하늘카페 시공
  const isFirst = last?.verb === 'work' && last.mood === 'noun' && facts.verbs[0]!.mood === 'noun';
  const order = isFirst ? facts.verbs[0] : last;
  // 취소한대: who has heard so is asked before anything goes.
  const isToCome = order !== undefined && order.mood === 'coming' && !order.isNegated;
  if (order?.verb !== 'cancel' || !(isToCome || isOrdered(order))) return undefined;
  const payment = isToCome ? undefined : deletesPayment(reading, facts.amounts[0]?.value);
  if (payment) return payment;
  const job = workOrdered(reading, order);
  if (!isAboutEvent(reading, facts)) return job;
  if (movesMoney(facts)) return undefined;
  // "3만원 빼줘" is a discount; "현수막 3만원 지워줘" names the job, which is shown before it goes.
  if (facts.amounts.length && !DELETES.test(reading.text.slice(order.start))) return undefined;
  // 55만원 카드 취소했어 is about a payment.
  if (facts.amounts.length && facts.senses.has('paid')) return undefined;
  // 70만원짜리 50만원짜리 중에 50만원짜리는 취소됐어
  const sum = facts.amounts.findLast(({ end }) => end <= order.start) ?? facts.amounts[0];
  const named = targetOf(reading, facts, order);
  // 하늘카페 계약 취소됐어: their job, and not the deposit that they paid.
  const keyword = named.keyword.replace(/(?<=\S)\s계약$/, '');
  const target = { ...named, keyword, ...(sum && { sum: sum.value }) };
  const { date, isLastCreated } = target;
  const entered = enteredIn(facts);
  // 어제 넣은 거: the day of the entry, and not that of the job.
  const isOfEntry = entered !== undefined && date !== '' && facts.days[0]!.end <= entered.start;
  const wanted = isOfEntry ? { ...target, date: '', enteredOn: date } : target;
  return keyword || isLastCreated || date || 'isAll' in target
    ? intent('delete_event', job ? { ...wanted, otherwise: job } : wanted)
    : undefined;
}

/**
 * A job is done when its sign hangs: 간판 다 달았어. 장부에 달았어 is about the books, and with a price it tells of a job that
 * isn't in the calendar.
 */
const isHung = ({ text, facts }: Reading, { mood, start, isNegated }: VerbSpan) =>
  !facts.amounts.length &&
  mood === 'done' &&
  !isNegated &&
  text.startsWith('달', start) &&
  hasProduct(text.slice(0, start));

/** 리플렛 납품 완료, 납품함: as 간판 설치 완료 */
const isDelivered = ({ text }: Reading, { mood, start, isNegated }: VerbSpan) =>
  mood === 'done' && !isNegated && text.startsWith('납품', start);

/** 완료로 바꿔줘, 미완료 처리해줘, 완료 표시 해제: which mark a job gets, whatever else such verbs change or delete. */
export const SETS_MARK =
  /(?<![가-힣])(?:완료로\s(?:바꿔|변경|수정|고쳐|표시|체크|해)|(미완료(?:로\s?|\s(?:처리|표시|체크))|완료\s(?:(?:표시|체크)를?\s)?(?:해제|취소|풀어|지워|빼)))\S*(?:\s(?:해\s?)?(?:[줘주]|부탁)\S*)?$/;

export function readCompleteOrder(said: Reading): ParsedIntent | undefined {
  const marked = said.text.replace(SETS_MARK, (_, undone) => `완료 ${undone ? '취소' : '처리'}해줘`);
  const reading = marked === said.text ? said : readSentence(marked, said);
  const { facts } = reading;
  const order = orderOf(facts);
  // 끝난 거 체크해줘: the order says so again.
  const finished = [order, ...facts.verbs].find(
    (verb) => verb && (verb.verb === 'finish' || isHung(reading, verb) || isDelivered(reading, verb)),
  );
  if (!order || !finished || !isAboutEvent(reading, facts) || movesMoney(facts)) return undefined;
  // 남도목재에서 각재 32만원어치 갖다줬어: a supplier has brought what he sells.
  if (facts.amounts.length && reading.isVendor?.(reading.party.name)) return undefined;
  // 금요일 9시 하늘카페 간판 마무리, 신청 마감 17일: that is still to be done.
  if (finished.mood === 'noun' && facts.days.some(({ from }) => from > reading.today)) return undefined;
  if (facts.senses.has('question')) return undefined;
  const isUndone =
    finished !== order && (order.verb === 'cancel' || (order.verb === 'correct' && finished.isNegated));
  // 아직 안 끝났어; "Is it done?" must not mark it as done.
  if (!isOrdered(order) || (!isUndone && (finished !== order || reading.text.endsWith('?'))))
    return undefined;
  const target = targetOf(reading, facts, order);
  // 간판 설치 완료 15만원: the job of that price, or one that the calendar doesn't have yet.
  const [sum] = facts.amounts;
  const job = sum && newEventOf(reading);
  if (job && job.action !== 'create_event') return job;
  // 오늘 거 다 했어: everything; 간판 다 했어: all of that job.
  // 하늘카페 갔다왔어 tells of a visit, after which the job may go on, and of 배너 갖다줌 a part may be left: the user is asked.
  const isVisit = /^(?:갔다|다녀|갖다|가져다)/.test(reading.text.slice(finished.start));
  const isAll = !target.keyword && !target.isLastCreated && reading.text.startsWith('다', finished.start);
  return intent('update_event', {
    mode: 'complete',
    isDone: !isUndone,
    ...target,
    ...(job && { sum: sum.value, otherwise: job }),
    ...(isVisit && { isOrdered: false }),
    ...(isAll && { isAll, date: facts.days[0]?.from ?? reading.today, endDate: facts.days[0]?.to }),
  });
}

// ---- its day, its time, its title or its price

/** The new title of a job: 제목 하늘카페 간판 교체로 바꿔줘. */
const NEW_TITLE = /(?:제목|이름)[을은만]?\s+(.+?)\s*(?:으로|로)\s*$/;

/** By how much a job's time is moved: 한 시간만 늦춰줘, 1시간 30분 당겨줘. */
const TIME_SHIFT =
  /(?:(\d{1,2}|[한두세네])\s?시간\s?(반)?)?\s?(?:(\d{1,2})\s?분)?\s?(?:만|정도|쯤)?\s*(?:더\s*|좀\s*)?$/;
function minutesIn(said: string): { start: number; minutes: number } | undefined {
  const found = TIME_SHIFT.exec(said);
  const [, hours = '', half, minutes = half ? '30' : ''] = found ?? [];
  const sum = (Number(hours) || ' 한두세네'.indexOf(hours)) * 60 + Number(minutes);
  return found && sum > 0 ? { start: found.index, minutes: sum } : undefined;
}

/** What may follow the new day or time: 4시로 | 해줘, 금요일로 | 하자, 네시반 | 이야. */
const SO_BE_IT =
  /^(?:\s*(?:(?:해|하[자재]|한대|할게|\S+기로|간다고|옮겨|미[뤄루]|늦춰|앞?당겨|연기|변경|바꿔|수정)\S*(?:\s(?:줘|주세요|했\S*))?|이야|이에요|예요|입니다|임))?[\s.!~]*$/;
/** 토요일이야, 토요일이래 */
const IS_DAY = /(?:이야|이래요?|이에요|예요|입니다|임)$/;
/** A weekday without its week: 수요일로, where 다음 주 수요일로 is one certain day. */
const WEEKDAY = /^[월화수목금토일](?:요일|욜)/;
const WEEK = /^(?:이번|다음|담|다다음)\s?주\s?/;
const INSTEAD = /^\s*(?:말고|아니고|아니라|대신)\s*$/;

/**
 * 하늘카페 시공 3시로, 하늘카페 시공 오늘 두시 말고 내일 네시: to move it is all that can be meant. `order` says so in full, and `job`
 * is what the words make of a job that isn't in the calendar yet.
 */
function impliedMove({
  text,
  party,
  factsFor,
}: Reading): { order: string; job: string; isTold: boolean } | undefined {
  const { days, times, verbs } = factsFor('ahead');
  // A day and the time behind it are one answer to when.
  const when: { start: number; end: number }[] = [];
  for (const { kind, start, end } of [...days, ...times].toSorted((a, b) => a.start - b.start)) {
    const before = when.at(-1);
    if (kind === 'time' && before && !text.slice(before.end, start).trim()) before.end = end;
    else when.push({ start, end });
  }
  const [to, from] = [when.at(-1), when.at(-2)];
  if (!to) return undefined;
  const isInstead = from !== undefined && INSTEAD.test(text.slice(from.end, to.start));
  const behind = text.slice(to.end);
  const isEnd = SO_BE_IT.test(behind);
  // 수요일 말고 목요일에 하늘카페 방문
  const isJobBehind = isInstead && verbs.some(({ verb, start }) => verb === 'work' && start >= to.end);
  // 월요일로 미뤄달래 says by itself that it is moved.
  const moved = verbs.find(({ verb, start }) => verb === 'move' && start >= to.end);
  if ((!isEnd && !isJobBehind) || (moved && !isInstead)) return undefined;
  const said = text.slice(to.start, to.end);
  const day = said.replace(/(?:에|으?로)$/, '').replace(IS_DAY, '');
  // 다음주 금요일 말고 수요일에: of the same week.
  const [week = ''] = (isInstead && WEEKDAY.test(day) && WEEK.exec(text.slice(from.start, from.end))) || [];
  const goal = week + day;
  const words = text.slice(0, isInstead ? from.start : to.start);
  // 대박포차는 토요일, 대박포차 토요일이래
  const isTold = !said.endsWith('로') && party.name !== '' && (/[은는]\s*$/.test(words) || IS_DAY.test(said));
  if (!isInstead && !isTold && !said.endsWith('로')) return undefined;
  const event = (isEnd ? words : `${words} ${behind.trim()}`).trim();
  const isNamed = verbs.every(
    ({ verb, mood, start }) => (isEnd && start >= to.end) || (verb === 'work' && mood === 'noun'),
  );
  if (!event || !isNamed) return undefined;
  // Of "오늘 말고 내일" the first is the day on which the job stands.
  const before = days.find((one) => isInstead && one.start >= from.start && one.end <= from.end);
  const former = before ? `${text.slice(before.start, before.end)} ` : '';
  return {
    order: `${former}${event} ${goal}로 옮겨줘`,
    job: `${goal} ${event.replace(/(?<=\S\S)[은는]$/, '')}`,
    isTold,
  };
}

/** The price of a job that stands in the calendar: 벽면 그림 48만으로 올려, 청춘포차 8만원 아니고 9만원이야. */
export function readNewPrice(said: Reading): ParsedIntent | undefined {
  const anew = newSumIn(said.text);
  if (!anew) return undefined;
  const job = anew.about
    .replace(/^(?:(?:아까|방금|금방|참|아)[\s,]+)+/, '')
    .replace(/(?<=[가-힣]{2})[은는]$/, '');
  const order = readSentence(`${job} 일정 ${anew.sum}원으로 고쳐줘`, said);
  const change = isAboutLedger(order.facts) ? undefined : readMove(order);
  if (change?.action !== 'update_event' || !anew.former) return change;
  // 메뉴판 44만원에서 40만원으로 해주기로 함: the job may be a new one.
  const otherwise = withDiscount(said.text) && readTitledJob(said);
  const isNew = otherwise && otherwise.action === 'create_event';
  return { ...change, params: { ...change.params, sum: anew.former, ...(isNew && { otherwise }) } };
}

export const ASKS_WHERE_TO = sayOnly(
  '📅 언제로 옮길까요? "내일 3시로 옮겨줘"처럼 날짜나 시각을 함께 말씀해 주세요. 끝나는 날만 바꾸시려면 달력에서 그 일정을 열어 [종료일]을 고쳐 주세요. 아직 바꾼 것은 없습니다.',
);
/** 끝나는 날만 하루 미뤄줘: the job itself stays where it is. */
const LAST_DAY_ONLY = /(?:끝나는|마치는)\s?날|(?:종료|마감|완료|준공)일/;

/** What names the event, where the rest of the text names the change: 하늘카페 시공 | 하루 미뤄줘. */
function eventBefore(place: number, reading: Reading, facts: Facts, order: VerbSpan) {
  const isBefore = ({ end }: Span) => end <= place;
  const before = { ...facts, spans: facts.spans.filter(isBefore), days: facts.days.filter(isBefore) };
  return targetOf(reading, before, order);
}

/** "내일 시공 3시로" names the day on which the job stands, "시공 내일 3시로" the one to which it moves. */
function newDayOf(text: string, { days, times }: Facts, order: VerbSpan): DaySpan | undefined {
  const [day, time] = [days.at(-1), times.at(-1)];
  if (!day || !time) return day;
  const until = time.start >= day.end ? time.start : order.start;
  return text.slice(day.end, until).trim() ? undefined : day;
}

const POSTPONES = /(?<![가-힣])(?:미[루뤄뤘룸]|밀[렸리림]|늦[추춰췄춤]|연기)/;
const BRINGS_FORWARD = /(?<![가-힣])앞?[당땡]/;
/** 수요일로 미뤄줘: which Wednesday that is, the job's own day tells. */
export const weekOf = (said: string): Pick<IntentOf<'update_event'>['params'], 'week'> =>
  WEEKDAY.test(said)
    ? { week: POSTPONES.test(said) ? 'after' : BRINGS_FORWARD.test(said) ? 'before' : 'nearest' }
    : {};

/** 하늘카페 간판 30만원 금요일로: what stands last is the change, and the sum tells which job. */
function isWhichJob(reading: Reading, facts: Facts, order: VerbSpan, { end }: Span): boolean {
  const behind = reading.text.slice(end, order.start);
  const saysWhen = [...facts.days, ...facts.times].some(({ start }) => start >= end) || readLength(behind);
  return Boolean(saysWhen) && keywordOf(reading, facts, order) !== reading.party.name;
}

const AGREED = '\\s(?:하[기자재]|한[대다]|해)\\S*(?:\\s[했함]\\S*)?$';
const MOVED = '(앞?당겨|땡겨|미뤄|늦춰|옮겨)서';
/** What is told of how or why a job is changed, as the order that it comes to. */
const CHANGES_TOLD: readonly (readonly [RegExp, string])[] = [
  // 하루 | 씩 | 미뤄
  [/(?<=하루|이틀|사흘|일주일|\d일)씩(?=\s)/, ''],
  // 아니 | 대박포차는 토요일로
  [/^(?:아니[야다]?|아냐)[\s,.]+/, ''],
  // 일요일은 시끄럽다고 안 된대 | 월요일로
  [
    /(?:^|\s)(?:[가-힣]요일|[가-힣]욜|\d+일|주말|오늘|내일|모레)[은는]?(?:\s\S+(?:[다라]고|라|서|니까))?\s안\s?된[대다]\S*(?=\s.*로(?:\s|$))/,
    '',
  ],
  // 그 다음날로 해줘
  [/\s(?:그\s?)?(?:다음|담)\s?날로(?:\s(?:해|하|옮|미|변경|바)\S*(?:\s\S+)?)?$/, ' 하루 뒤로 옮겨줘'],
  // 하루 당겨서 목요일에 하기로 했어: from the job's own day, which the weekday only says again.
  [new RegExp(`(\\s(?:하루|이틀|사흘|일주일|\\d일))\\s${MOVED}(?:\\s.*)?${AGREED}`), '$1 $2줘'],
  // 미뤄서 다음 주 화요일에 하기로 했어
  [new RegExp(`\\s${MOVED}\\s(.+?)(?:에|으?로)?${AGREED}`), ' $2로 $1줘'],
];

export function readMoveOrder(typed: Reading): ParsedIntent | undefined {
  const order = CHANGES_TOLD.reduce((text, [told, meant]) => text.replace(told, meant), typed.text);
  const said = order === typed.text ? typed : readSentence(order, typed);
  const implied = impliedMove(said);
  const found = readMove(implied ? readSentence(implied.order, said) : said);
  const isOrder = said.facts.verbs.some(({ verb }) => verb === 'move' || verb === 'correct');
  if (found?.action !== 'update_event') return found;
  const mayBeNew = implied && !isOrder && found.params.vendorName;
  const job = mayBeNew ? readTitledJob(readSentence(implied.job, said)) : undefined;
  // The day that doesn't suit may name another job, and what was agreed may stand in the calendar already.
  const mayBeOther = (said !== typed || implied?.isTold) && found.params.mode === 'reschedule';
  return {
    ...found,
    params: {
      ...found.params,
      ...(job?.action === 'create_event' && { otherwise: job }),
      ...(mayBeOther && { isOrdered: false }),
    },
  };
}

function readMove(reading: Reading): ParsedIntent | undefined {
  const facts = reading.factsFor('ahead');
  const order = orderOf(facts);
  if (!order || order.isNegated || (order.verb !== 'move' && order.verb !== 'correct')) return undefined;
  if (!isAboutEvent(reading, facts)) return undefined;
  if (order.mood === 'order' || order.mood === 'noun') return changeOf(reading, facts, order);
  const isTold = order.mood === 'done' || order.mood === 'coming';
  const change = isTold && !movesMoney(facts) ? changeOf(reading, facts, order) : undefined;
  // 다음주로 미뤄졌대
  if (change === ASKS_WHERE_TO && order.verb === 'move' && facts.days[0]) return change;
  if (change?.action !== 'update_event' || change.params.mode !== 'reschedule') return undefined;
  // 어제 옮겼어 doesn't say where to.
  const { moveDays, moveMinutes } = change.params;
  const saysWhereTo = moveDays || moveMinutes || /로\s*$/.test(reading.text.slice(0, order.start));
  // 하늘카페 시공 목요일로 밀렸어: nobody orders it, and the user may have moved the job already.
  return saysWhereTo ? { ...change, params: { ...change.params, isOrdered: false } } : undefined;
}

function changeOf(reading: Reading, facts: Facts, order: VerbSpan): ParsedIntent | undefined {
  const { text } = reading;
  // Two changes in one sentence: 하늘카페 모레로 미루고 미소치과 내일로 당겨.
  if (facts.verbs.some((verb) => isFollowed(text, verb) && CHANGES.includes(verb.verb)))
    return ONE_EVENT_AT_A_TIME;
  const said = text.slice(0, order.start);
  const isJob = facts.senses.has('calendar') || facts.verbs.some(isWork) || said.includes('날짜');
  if (LAST_DAY_ONLY.test(said)) return ASKS_WHERE_TO;

  const renamed = NEW_TITLE.exec(said);
  // 하늘카페 이름 하늘베이커리로: the client's own, and no job's.
  if (renamed && text.slice(0, renamed.index).trim() === reading.party.said) return undefined;
  if (renamed)
    return intent('update_event', {
      ...eventBefore(renamed.index, reading, facts, order),
      mode: 'edit',
      newTitle: renamed[1]!,
    });
  const sum = facts.amounts.at(-1);
  if (sum && isWhichJob(reading, facts, order, sum)) {
    const change = changeOf(reading, { ...facts, amounts: [] }, order);
    return change?.action === 'update_event'
      ? { ...change, params: { ...change.params, sum: sum.value } }
      : change;
  }
  if (sum)
    return isJob || reading.party.isCertain
      ? intent('update_event', {
          ...targetOf(reading, facts, order),
          mode: 'amount',
          ...(order.verb === 'correct' && { newPrice: sum.value }),
        })
      : undefined;
  // 하루 미뤄줘, 3일 뒤로 옮겨줘, 한 시간 당겨줘: from the job's own day and time.
  const shift = order.verb === 'move' ? (readLength(said) ?? minutesIn(said)) : undefined;
  if (shift) {
    const event = eventBefore(shift.start, reading, facts, order);
    const sign = /[당땡]/.test(text.slice(order.start, order.end)) ? -1 : 1;
    const moved = 'days' in shift ? { moveDays: sign * shift.days } : { moveMinutes: sign * shift.minutes };
    return intent('update_event', { ...event, mode: 'reschedule', ...moved });
  }
  const newDay = newDayOf(text, facts, order);
  const lastTime = facts.times.at(-1);
  // 오후 거 내일로: it says which ones.
  const isWhich = lastTime?.isRough && newDay && lastTime.end <= newDay.start;
  const newTime = isWhich ? '' : (lastTime?.from ?? '');
  const mayMove = isJob && (order.verb === 'move' || order.mood === 'noun' || /날짜|시간/.test(said));
  if (!newDay && !newTime) return mayMove ? ASKS_WHERE_TO : undefined;
  // A week is no day to move to: 다음주로.
  if (newDay && newDay.from !== newDay.to) return ASKS_WHERE_TO;
  const before = {
    ...facts,
    days: facts.days.filter((day) => day !== newDay),
    times: newTime ? facts.times.slice(0, -1) : facts.times,
  };
  return intent('update_event', {
    ...targetOf(reading, before, order),
    mode: 'reschedule',
    newDate: newDay?.from ?? '',
    newTime,
    ...(newDay && weekOf(text.slice(newDay.start))),
  });
}
