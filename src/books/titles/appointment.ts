/** When a job is, as its title says it: never whom it is for or what. */
import { addDays, daysBetween, spokenDay, today } from '../../core/values/dates';
import { lookingOfMessage, orderInMessage } from '../../korean/chat';
import { findCodes } from '../../korean/codes';
import { type DaySpan, findDays, isHolidayName } from '../../korean/days';
import { lengthsIn } from '../../korean/lengths';
import { isDeadline, ownDays } from '../../korean/looking';
import { findAmounts } from '../../korean/money/amounts';
import { findParties } from '../../korean/names/parties';
import { isBill } from '../../korean/own-costs';
import { withoutTakenBack } from '../../korean/said-anew';
import type { Span } from '../../korean/span';
import { collapseSpaces, withoutSpans, wordsLeft } from '../../korean/text';
import { findTimes, isOpenOn, type TimeSpan } from '../../korean/times';
import { DAYS_IN_WORDS, isProductOrSpecWord, isWorkWord, saysHow } from '../../korean/trade-words';
import { COUNTER } from '../../korean/units';
import { endsClause, findVerbs, isOfMoney } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { partyNames } from '../party/vendors';
import { daysToRemind, namesWork, remindsOfMoney } from './money-to-come';
import { namesThing } from './priced-parts';

const LONGEST_JOB = 21;
/** A flat is done up for weeks: "12/22~2/14", "12월 22일부터 2월 14일까지" */
const NAMES_BOTH_DAYS = /\d일?\s*(?:[~∼〜-]|부터)\s*(?:\d{4}[-./])?\d{1,2}(?:\/|월\s?)\d/;

/** "3월 메뉴판" has no day; "24~26일" has three. */
function isAppointment(title: string, { from, to, isRough, start, end }: DaySpan): boolean {
  if (from === to) return true;
  // But "3/1~5/31 행사 현수막" says how long that is on.
  const [next = ''] = title.slice(end).trimStart().split(' ');
  const isLongJob = NAMES_BOTH_DAYS.test(title.slice(start, end)) && !saysHow(next);
  return !isRough && (daysBetween(from, to) < LONGEST_JOB || isLongJob);
}

const DAYS = new RegExp(`\\d{1,2}일(?:간|치|동안)?|${DAYS_IN_WORDS}`, 'g');
/** How many days a title says that the work takes; 1 when it says none. */
export function daysOfWork(title: string): number {
  const lengths = lengthsIn(title);
  for (const { 0: said, index } of title.matchAll(DAYS)) {
    // 하루 10만원씩 이틀치: the price of one day
    if (/^하루(?:에|당)?\s?\d/.test(title.slice(index))) continue;
    const word = DAYS_IN_WORDS.split('|').indexOf(said) + 1;
    const isCounted = /[간치동안]$/.test(said) || lengths.some(({ start }) => start === index);
    if (word || isCounted) return word || Number.parseInt(said, 10);
  }
  return 1;
}

/** 오늘의 커피 is a name, and no job begins at 24시까지. */
const PART_OF_NAME = /^24시|의$/;

const IS_PAYMENT = new RegExp(
  String.raw`(?:${wordsFor('transfer')}|(?:[천백만원]\s.*${wordsFor('rest')}|(?:받|입금).*나머지[는도]?)(?:\s?\d\S*)?)\s*$`,
);
const isPaid = (title: string) => findVerbs(title).some((verb) => isOfMoney(verb) && verb.mood === 'done');
/** Until then it has to be paid: "부가세 예정고지 85만원 1/25까지", "자동차세 납기 1/31", but not "합판 33만원 25일까지 납품". */
const isDueDay = (title: string, day: DaySpan) =>
  day.to > today() &&
  isDeadline(title, day) &&
  !isWorkWord(title.slice(day.end).trim().split(/\s/)[0]!) &&
  !isPaid(title);
export const dueDayIn = (title: string): string | undefined =>
  findDays(title, { today: today() }).find((day) => isDueDay(title, day))?.to;
/** A bill stands on the day until which it has to be paid; what was bought on credit, on the day of the purchase. */
export const dayOfBill = (title: string) => (isBill(title) ? dueDayIn(title) : undefined);

/** "도어락 12만 월말", "간판 80만 잔금 40만 12/10": done today and paid then. Of a bill nothing else is to be done. */
const isPayday = (title: string, { from, to, start, end }: DaySpan) =>
  !isBill(title) &&
  from === to &&
  ((/^(?:월말|말일)/.test(title.slice(start, end)) && /[천백만원]\s*$/.test(title.slice(0, start))) ||
    (IS_PAYMENT.test(title.slice(0, start)) && !title.slice(end).trim()));

/** What happens on a day besides the work: "간판 20일 오픈", "배너 15만원 금요일 준대" */
const OF_OTHERS = new RegExp(
  String.raw`^(?:에\s)?(?:오픈|개업|개원|입주|행사|준공|휴무|공휴일)|정산|${wordsFor('receive', 'pay', 'credit', 'owed', 'rest', 'means')}|(?<![가-힣])[받주]기로|준[다대]|주신`,
);
const IS_COUNT = new RegExp(`^\\d+\\s?${COUNTER}`);
/**
 * "17만원 내일 시공", "현수막 금요일 9만원", "간판 월요일 시공 완료": behind the work, a day is the job's, unless goods follow that may be named
 * by it: "수요일 예배 현수막".
 */
function isOfWork(title: string, { start, end }: Span): boolean {
  const rest = title.slice(end).trimStart();
  // 파이프 1/2 20개
  const isSize = /^\d+\/\d+$/.test(title.slice(start, end)) && IS_COUNT.test(rest);
  return (
    !isSize &&
    /[가-힣/]/.test(title.slice(start, end)) &&
    (isProductOrSpecWord(/^[^\s]*/.exec(rest)![0]) || !(namesThing(rest) || OF_OTHERS.test(rest)))
  );
}

/** "하늘카페 어제 30만원 입금됐어": with no work or wage beside it, the day is that of the money. */
function tellsOnlyOfMoney(words: string): boolean {
  const verbs = findVerbs(words).filter(({ mood }) => mood !== 'modifier');
  const isMoved = verbs.every((verb) => isOfMoney(verb) && verb.mood !== 'coming');
  return verbs[0] !== undefined && isMoved && !findAmounts(words)[1] && !namesWork(words);
}

/**
 * A day counts where a title begins or ends, before a time of day and beside the work that is done then; anywhere else
 * "3.5" may be a size and 오늘 a name.
 */
export function appointmentIn(
  title: string,
  said = today(),
  looking?: 'ahead',
): { days: DaySpan[]; times: TimeSpan[] } {
  const found = findDays(title, { today: said, looking }).filter((day) => !isOpenOn(title, day));
  // 목욜밤 10시
  const times = findTimes(withoutSpans(title, found)).filter(
    ({ start, end }) => !PART_OF_NAME.test(title.slice(start, end)),
  );
  const isReminder = remindsOfMoney(title, said);
  const days = (isReminder ? daysToRemind(found, said) : found).filter(
    (day) => isAppointment(title, day) && (isReminder || !isPayday(title, day)),
  );
  const rest = wordsLeft(title, [...times, ...days, ...findCodes(title)]);
  // 신정 1월 1일 휴무
  const isOccasion = (words: string) =>
    isHolidayName(words) && !found.some(({ start }) => !title.slice(0, start).trim());
  const isBegin = (before: string) => !before || isOccasion(before);
  const isAtEdge = ({ start, end }: Span) => isBegin(rest.slice(0, start).trim()) || !rest.slice(end).trim();
  // "정우건설 25일 공사완료 현수막", but 수요일 예배 and 20일 행사 name the banner
  const isBehindClient = ({ start, end }: Span) =>
    /^\d/.test(title.slice(start, end)) &&
    findParties(rest, partyNames()).some(
      (party) =>
        party.isCertain && !rest.slice(0, party.start).trim() && !rest.slice(party.end, start).trim(),
    ) &&
    !OF_OTHERS.test(title.slice(end).trimStart());
  // 비 온다니까 | 모레 하늘카페 시공, but 자재 가져왔는데 | 월말 결제
  const isBehindReason = ({ start, end }: Span) =>
    endsClause(rest.slice(0, start).trim()) && !OF_OTHERS.test(title.slice(end).trimStart());
  const isBeforeTime = (day: Span) =>
    times.some(({ start }) => start >= day.end && !title.slice(day.end, start).trim());
  return {
    days: days.filter(
      (day) =>
        day.from !== day.to ||
        isAtEdge(day) ||
        isBeforeTime(day) ||
        isBehindClient(day) ||
        isBehindReason(day) ||
        isOfWork(title, day) ||
        isReminder ||
        (day.to <= said && tellsOnlyOfMoney(rest)) ||
        // 배너 9만원 어제 입금
        (day.to < said && !day.otherDay && /[천백만원]\s*$/.test(title.slice(0, day.start))) ||
        (isBill(title) && (day.to <= said || isDueDay(title, day))),
    ),
    times: times.filter((time) => !time.isRough || isAtEdge(time)),
  };
}

/** Of a week, a weekend or a part of a month the first day that can be meant. A week begins on Sunday, and work on Monday. */
export function firstDayOf({ from, to }: Pick<DaySpan, 'from' | 'to'>, today: string): string {
  const first = addDays(from, 6) === to ? addDays(from, 1) : from;
  return first > today || to < today ? first : today;
}

/**
 * "수요일에 실측했고 월요일 시공": where one day lies behind, the job is on the one that lies ahead. The month of "이번달 보험료 25일에 나가" only
 * says where its day lies.
 */
export const daysOfJob = (text: string, days: readonly DaySpan[], today: string) => {
  const named = ownDays(text, days);
  const isWithin = (month: DaySpan) =>
    daysBetween(month.from, month.to) > 7 &&
    named.some(({ from, to }) => from === to && from >= month.from && to <= month.to);
  // 엊그제 배너 9만원 | 오늘 받음: then it was paid.
  const isPaidThen = ({ end }: DaySpan) => {
    const [verb] = findVerbs(text.slice(end));
    return verb?.mood === 'done' && isOfMoney(verb) && !text.slice(end, end + verb.start).trim();
  };
  const jobs = named.filter((day) => !isWithin(day));
  const done = jobs.filter((day) => !isPaidThen(day));
  const own = done[0] ? done : jobs;
  const ahead = own.filter(({ to }) => to >= today);
  return ahead[0] ? ahead : own;
};

/** 추석 휴무 is called so, where 한글날 하늘카페 간판 is only done then. */
export const isInTitle = (text: string, { start, end }: Pick<Span, 'start' | 'end'>) =>
  isHolidayName(text.slice(start, end)) && /^\s*\S+\s*$/.test(text.slice(0, start) + text.slice(end));

const LONGEST_ROUGH_DAY = 11;
/** "50만원 받음 나머지 30만원 다음주" */
const HAS_COME = new RegExp(`${wordsFor('came', 'transfer')}|나머지`);
/** "간판 주말 시공", "다음 달 초 도장 80만원": the job is on one of these days, of which only the user knows which. */
function roughDayIn(title: string, said: string): DaySpan | undefined {
  const day = findDays(title, { today: said }).find(
    (day) =>
      day.isRough &&
      !HAS_COME.test(title.slice(0, day.start)) &&
      daysBetween(day.from, day.to) < LONGEST_ROUGH_DAY &&
      (!title.slice(0, day.start).trim() || isOfWork(title, day)),
  );
  const from = day && firstDayOf(day, said);
  return from ? { ...day, from, to: from } : undefined;
}

export interface Appointment {
  /** What the job is called without them; the whole title when it is nothing else. */
  title: string;
  /** A rough one stays in the title. */
  day?: DaySpan;
  time?: { from: string; to: string };
  /** The other day that may be meant, and the title that names it. */
  otherwise?: { day: string; title: string };
}

const anHourAfter = (time: string) =>
  `${String((Number(time.slice(0, 2)) + 1) % 24).padStart(2, '0')}${time.slice(2)}`;
/** An hour, as long as no end is named. */
const endOf = ({ from, to }: TimeSpan) => (to === from ? anHourAfter(from) : to);

const JOINED_DAY = '(?:오늘|내일|낼|모레|[월화수목금토일](?:요일|욜))';
const PART = '(?:오전|오후|아침|저녁|밤|새벽)';
const JOINED = new RegExp(
  String.raw`(?=${JOINED_DAY}|${PART})(${JOINED_DAY})?(${PART}?(?!24)\d{1,2}시(?!간)(?:\d{1,2}분|반)?(?:(?:까지|부터|에|쯤|경|이후|전|으?로)(?![가-힣]))?)`,
  'g',
);
/** 미소치과내일2시실측, 금요일3시청담헤어 */
const separated = (title: string) => collapseSpaces(title.replace(JOINED, ' $1 $2 '));

/** The title without its day and time: on its day, 내일 would name the next one. `said` is when it was written. */
export function takeAppointment(typed: string, said?: string): Appointment {
  const title = separated(withoutTakenBack(orderInMessage(typed), said ?? today()));
  const { days, times } = appointmentIn(title, said, lookingOfMessage(typed));
  const rough = days[0] ? undefined : roughDayIn(title, said ?? today());
  const time = times.find(({ isRough }) => !isRough);
  // Of "오늘 전화온 다온상사 실측 토요일 2시" the day that stands with the time
  const day =
    days.find(({ end }) => time && !title.slice(end, time.start).trim()) ??
    daysOfJob(title, days, said ?? today())[0];
  // 내일은 비 온다니까 | 모레 시공
  const own = ownDays(title, days);
  const others = days.filter((other) => !own.includes(other) && /\D/.test(title[other.start]!));
  const read = [day, time, ...others].filter((span) => span !== undefined);
  return {
    title:
      collapseSpaces(
        wordsLeft(
          title,
          read.filter((span) => !isInTitle(title, span)),
        ),
      ) || title,
    ...((day ?? rough) && { day: day ?? rough }),
    ...(time && { time: { from: time.from, to: endOf(time) } }),
    ...(day?.otherDay && {
      otherwise: {
        day: day.otherDay,
        title: collapseSpaces(
          `${title.slice(0, day.start)}${spokenDay(day.otherDay)} ${title.slice(day.end)}`,
        ),
      },
    }),
  };
}
