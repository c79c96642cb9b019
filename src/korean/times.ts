/** Times of day in what people write. */
import { COUNT, NUMERAL, readNumeral } from './money/numerals';
import { findOnce } from './read-once';
import { findForms, form, isPeriod, type Span } from './span';
import { UNDERSTOOD, withoutSpans, withPlainSigns } from './text';
import { wordsFor } from './vocabulary';

export interface TimeSpan extends Span<'time'> {
  /** `HH:MM`; empty where all of the day is meant: 하루종일. */
  from: string;
  /** The end of "9시부터 12시까지"; else the same. */
  to: string;
  /** Only a part of the day was named: 저녁에, 오후. */
  isRough: boolean;
}

const raw = String.raw;

/** Each part of the day with the hour that stands for it. */
const PARTS: Record<string, number> = {
  오전: 9, 새벽: 6, 아침: 8, 점심: 12, 낮: 12, 한낮: 12, 오후: 14, 저녁: 18, 밤: 21, am: 9, pm: 14,
}; // biome-ignore format: a list of words
export const PART = '오전|오후|새벽|아침|점심|저녁|한?낮|밤';

const two = (number: number) => String(number).padStart(2, '0');
const clock = (minutes: number) => `${two(Math.floor(minutes / 60) % 24)}:${two(minutes % 60)}`;

/** The firm dines in the evening, but puts up a 송년회 현수막 in the morning. */
const IS_DINNER = new RegExp(
  `(?:회식|동창회|모임|송년회|망년회|신년회)(?!\\s*(?:[가-힣]+\\s)?[가-힣]*${wordsFor('soldAtEnd')})`,
);
/**
 * Nobody writes 오후 for a job at 3, so a bare hour from 1 to 6 is in the afternoon, and up to 9 for a dinner; 03:00 is what it
 * says.
 */
function minutesOf(hourText: string, minute: number, part = '', isDinner = false): number | undefined {
  const hour = readNumeral(hourText) % 24;
  if (readNumeral(hourText) > 24 || minute > 59) return undefined;
  const isLate = part
    ? PARTS[part.toLowerCase()]! >= 12
    : hour >= 1 && hour <= (isDinner ? 9 : 6) && !hourText.startsWith('0');
  // 밤 12시 and 오전 12시 are midnight, 낮 12시 is noon.
  if (hour === 12) return (/^(?:오전|새벽|밤|저녁|am)$/i.test(part) ? 0 : 12) * 60 + minute;
  const isNight = part === '밤' && hour <= 4;
  return (isLate && !isNight && hour < 12 ? hour + 12 : hour) * 60 + minute;
}

/** Behind a hyphen only in "2-4시" and "10시-12시". */
const START = raw`(?<![가-힣\d:.,]|(?<!(?<![\d./-])\d{1,2}|[시분반])-)`;
/** What follows a time, and not the letters of a longer word. */
const END = '$|[^가-힣]|[에엔]|으?로|까지|부터|쯤|경|이후|말고|아니[고라]|(?<=오[전후])[은는] ';
/** 두 시안, 2 시공, "4/10 시민교회" and 한시적 name no time; 3시간 is how long it takes, and 24시편의점 is a shop. */
const HOUR = raw`(?:(?<part>${PART})\s?)?(?<hour>(?!24시(?!에(?![가-힣])|으?로|까지|부터|쯤|경|이후|전)\s?[가-힣])\d{1,2}(?!\s?시(?:간|안|공|트|설|작|청|장|내|즌)|\s시(?!반|${END}))|(?:${COUNT})(?=\s?시(?:반|[일이삼사오]?십|${END})))\s?시`;
const MINUTES = raw`(?:\s?(?<half>반)(?=${END}|이[야에])|\s?(?<minute>\d{1,2}|[일이삼사오십]{1,3})\s?분(?:\s?(?<before>전)(?=$|[^가-힣]|에|까지))?)?`;
const ROLE = raw`(?:까지|부터|에서|에는|[에엔]|으?로|쯤|경|이후|전까지|\s사이에?|(?<=오[전후])[은는](?= ))*`;

const ALL_DAY = -1;

interface Form {
  pattern: RegExp;
  read: (said: Record<string, string | undefined>, isDinner: boolean) => number | undefined;
}

const FORMS: readonly Form[] = [
  // 세시, 오후세시반, 저녁 7시 20분, 네시 십오분 전
  form(raw`${START}${HOUR}${MINUTES}`, ({ part, hour = '', half, minute = '', before }, isDinner) => {
    const minutes = minutesOf(hour, half ? 30 : before ? 0 : readNumeral(minute), part, isDinner);
    return minutes && minutes - (before ? readNumeral(minute) : 0);
  }),
  // 14:30, 오후 2:30, 3:20pm, PM 3:20, 3pm, and the first of 9~12시 and 오후 2~4시
  form(
    raw`${START}(?:(?<part>${PART}|[ap]m)\s?)?(?<hour>\d{1,2})(?::(?<minute>\d{2})(?::\d{2})?(?![\d:])|(?=\s?[ap]m|\s?[~-]\s?\d{1,2}\s?시${ROLE}(?![가-힣])))(?:\s?(?<late>[ap]m)(?![a-z]))?`,
    ({ part, hour = '', minute = 0, late }, isDinner) =>
      minutesOf(hour, Number(minute), late ?? part, isDinner),
  ),
  form(raw`${START}(?<hour>정오|자정)`, ({ hour }) => (hour === '정오' ? 720 : 0)),
  // 저녁에, 오후, 점심때, 아침 일찍, 점심 먹고, but not 점심 2만원
  form(
    raw`${START}(?<part>${PART})(?:\s?(?:때|중|일찍|늦게|먹고|먹은\s?뒤에?)|같이|꺼|거)?(?=${END})(?!\s?[식밥값먹]|\s(?:\d[\d,.]*\s?|${NUMERAL}+)[천만원]|\s\d{4})`,
    ({ part = '' }) => PARTS[part]! * 60,
  ),
  // 하루종일, 온종일; 종일반 is a course.
  form(raw`${START}(?:하루\s?|온\s?)?종일(?=$|[^가-힣])`, () => ALL_DAY),
];

/** The 9시 of "오후 7시~9시" is in the evening, and the 2시 of "밤 10시~2시" in the night. */
function laterThan(from: string, to: string): string {
  const inEvening = `${Number(to.slice(0, 2)) + 12}${to.slice(2)}`;
  if (to < from && inEvening > from && inEvening < '24') return inEvening;
  // 밤 10시~2시
  return from >= '18' && to >= '12' && to < from
    ? clock((Number(to.slice(0, 2)) - 12) * 60 + Number(to.slice(3)))
    : to;
}

const OPEN = raw`(?:(?:영업|운영|진료|이용|수업|오픈|휴게|관람)\s?시간|브레이크\s?타임|라스트\s?오더)[은는]?`;
const WEEKDAY = '[월화수목금토일](?:요일)?';
const IS_OPEN_AT = new RegExp(raw`${OPEN}[\s:(]*$`);
const IS_OPEN_FROM_TO = new RegExp(
  raw`${OPEN}[^가-힣]*(?:(?:평일|주말|매일|공휴일|점심(?:시간)?|휴게(?:시간)?|브레이크\s?타임|변경|안내|${WEEKDAY}|(?<=(?:${UNDERSTOOD}|${WEEKDAY}\s?[~-])\s?)날+)[^가-힣]*)*$`,
);
/** 영업시간 | 월요일~금요일 | 10시~22시 */
export const isOpenOn = (text: string, { start, end }: Pick<Span, 'start' | 'end'>) =>
  /^\D+[~-]/.test(text.slice(start, end)) && IS_OPEN_AT.test(text.slice(0, start));
const LONGEST_HOURS = 60;
/**
 * "영업시간 평일 10시~22시 토 12시~20시 스티커": when the client is open, and not when the work is done. A day that was understood before
 * stands in `words` as 날: "영업시간 변경 내일 2시~4시 시공" is done at two.
 */
const areOpeningHours = (words: string, { start, from, to }: TimeSpan) =>
  (from === to ? IS_OPEN_AT : IS_OPEN_FROM_TO).test(words.slice(Math.max(0, start - LONGEST_HOURS), start));

/** Every time of a text, each with the words that belong to it: "3시까지", "저녁에". */
export const findTimes = findOnce((said: string): readonly TimeSpan[] => {
  const text = withPlainSigns(said);
  const role = new RegExp(`^${ROLE}(?![가-힣])`);
  const isDinner = IS_DINNER.test(text);
  const found = findForms<TimeSpan, Form>(text, FORMS, ({ 0: typed, index, groups = {} }, { read }) => {
    const minutes = read(groups, isDinner);
    if (minutes === undefined) return undefined;
    const end = index + typed.length;
    const time = minutes === ALL_DAY ? '' : clock(minutes);
    const after = role.exec(text.slice(end))?.[0].length ?? 0;
    return { kind: 'time', end: end + after, from: time, to: time, isRough: !groups['hour'] };
  });
  const times: TimeSpan[] = [];
  for (const span of found) {
    const before = times.at(-1);
    if (before && isPeriod(text, before, span))
      Object.assign(before, { to: laterThan(before.from, span.from), end: span.end });
    else times.push(span);
  }
  const words = withoutSpans(text.replaceAll(UNDERSTOOD, '날'), times);
  return times.filter((time) => !areOpeningHours(words, time));
});
