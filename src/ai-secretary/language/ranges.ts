/** Reads the day, week or month that a question about the schedule means. */
import { addDays, parseDay } from '../../core/values/dates';
import {
  ANY_DAY,
  dayOfMonth,
  dayWithoutYear,
  findWrittenDate,
  WEEKDAYS,
  weekdayOf,
  weekShiftOf,
} from './dates';

export interface ScheduleRange {
  startDate: string;
  endDate: string;
  /** Every day from the first to the last. */
  dates: string[];
  label: string;
}

const MOST_DAYS = 62;

/** Every day from the first to the last, at most 62; none when they are the wrong way round. */
export function buildRangeDates(start: string, end: string): string[] {
  const dates: string[] = [];
  for (let day = start; day <= end && dates.length < MOST_DAYS; day = addDays(day, 1)) dates.push(day);
  return dates;
}

const makeRange = (start: string, end: string, label: string): ScheduleRange => {
  const dates = buildRangeDates(start, end);
  return { startDate: dates[0]!, endDate: dates.at(-1)!, dates, label };
};

/** `2025-03-24 (월요일)`, or with a lead word `내일 (2025-03-06 목요일)`. */
export const dayLabel = (day: string, lead = '') =>
  lead ? `${lead} (${day} ${weekdayOf(day)}요일)` : `${day} (${weekdayOf(day)}요일)`;
const oneDay = (day: string, lead = '') => makeRange(day, day, dayLabel(day, lead));

const leadOf = (weeks: number) => `${['지지난', '지난', '이번', '다음', '다다음'][weeks + 2]} 주`;
const sundayOf = (day: string) => addDays(day, -parseDay(day).getDay());
export function weekRange(today: string, weeks: number): ScheduleRange {
  const sunday = addDays(sundayOf(today), weeks * 7);
  const saturday = addDays(sunday, 6);
  return makeRange(sunday, saturday, `${leadOf(weeks)} (${sunday.slice(5)} 일 ~ ${saturday.slice(5)} 토)`);
}

const wholeMonth = (year: number, month: number) => {
  const first = dayOfMonth(year, month, 1);
  const last = dayOfMonth(year, month + 1, 0);
  return makeRange(first, last, `${Number(first.slice(0, 4))}년 ${Number(first.slice(5, 7))}월 전체 일정`);
};
export const monthRange = (today: string, months: number) =>
  wholeMonth(Number(today.slice(0, 4)), Number(today.slice(5, 7)) + months);

/** The week that a text names, counted from this one. */
function readWeek(text: string): number | undefined {
  if (/이번\s*주|금주/.test(text)) return 0;
  return weekShiftOf(text) ?? (text.includes('차주') ? 1 : undefined);
}
const MONTHS: [RegExp, number][] = [
  [/다다음\s*달/, 2],
  [/이번\s*달|당월|이달/, 0],
  [/다음\s*달|내달/, 1],
  [/(?:지난|저번)\s*달|전월/, -1],
];
const YEARS: [RegExp, number][] = [
  [/올해|금년/, 0],
  [/작년/, -1],
  [/내년/, 1],
];
const DAYS: [string, number, string][] = [
  ['오늘|금일', 0, '오늘'],
  ['어제', -1, '어제'],
  ['그저께|그제', -2, '그저께'],
  ['내일|명일', 1, '내일'],
  ['모레', 2, '모레'],
  ['글피', 3, '글피'],
];
/** What may follow a day word. Other letters make it the start of a name. */
const AFTER_DAY =
  '[\\s,!?.]|$|일정|스케줄|오전|오후|아침|저녁|밤|에|은|는|이|가|의|까지|부터|도|만|거|꺼|뭐|할';
const WEEKDAY = new RegExp(
  `((?:이번|다다음|다음|지지난|저저번|지난|저번)\\s*주|금주|차주|지난|저번)?\\s*([${WEEKDAYS}])요일`,
);

function readWeekday(text: string, today: string): ScheduleRange | undefined {
  const match = WEEKDAY.exec(text);
  if (!match) return undefined;
  const [, week, letter = ''] = match;
  const weekday = WEEKDAYS.indexOf(letter);
  const shift = week && readWeek(week);
  if (typeof shift === 'number')
    return oneDay(addDays(sundayOf(today), shift * 7 + weekday), `${leadOf(shift)} ${letter}요일`);
  const difference = (weekday - parseDay(today).getDay() + 7) % 7;
  if (week) return oneDay(addDays(today, difference - 7), `지난 ${letter}요일`);
  return oneDay(addDays(today, difference), difference ? `${letter}요일` : '오늘');
}

function readMonth(text: string, today: string): ScheduleRange | undefined {
  const shift = MONTHS.find(([words]) => words.test(text))?.[1];
  if (shift !== undefined) return monthRange(today, shift);
  // 11월분 수금 names what is paid, and no days.
  const month = /\d\s*일/.test(text) ? 0 : Number(/(\d{1,2})\s*월(?!분)/.exec(text)?.[1] ?? 0);
  if (month < 1 || month > 12) return undefined;
  const years = YEARS.find(([words]) => words.test(text));
  if (years) return wholeMonth(Number(today.slice(0, 4)) + years[1], month);
  return wholeMonth(Number(dayWithoutYear(month, 28, today, ANY_DAY).slice(0, 4)), month);
}

function readDayOfMonth(text: string, today: string): ScheduleRange | undefined {
  const day = Number(/(?<!\d)(\d{1,2})\s*일/.exec(text)?.[1] ?? 0);
  if (day < 1 || day > 31) return undefined;
  const [year = 0, month = 0, date = 0] = today.split('-').map(Number);
  const inThisMonth = dayOfMonth(year, month, day);
  const isLongPast = inThisMonth < today && date - day > 15;
  return oneDay(isLongPast ? dayOfMonth(year, month + 1, day) : inThisMonth);
}

/** The week or month of a text that names none of its days. */
export function parseSpan(text: string, today: string): ScheduleRange | undefined {
  const range = parseScheduleQueryFromText(text, today);
  return range && range.dates.length > 1 ? range : undefined;
}

/** Nothing when the text names no day. A day a little in the past stays in this month. */
export function parseScheduleQueryFromText(said: string, today: string): ScheduleRange | undefined {
  const text = said.trim();
  const written = findWrittenDate(text, today);
  if (written) return oneDay(written);
  const weekday = readWeekday(text, today);
  if (weekday) return weekday;
  const week = readWeek(text);
  if (week !== undefined) return weekRange(today, week);
  const month = readMonth(text, today);
  if (month) return month;
  const day = DAYS.find(([words]) => new RegExp(`(?:^|[\\s,!?.])(?:${words})(?=${AFTER_DAY})`).test(text));
  if (day) return oneDay(addDays(today, day[1]), day[2]);
  return readDayOfMonth(text, today);
}
