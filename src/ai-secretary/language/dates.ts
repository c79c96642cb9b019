/** Reads one day or one time of day from a spoken sentence. `today` is the day from which relative words count. */
import { addDays, addMonths, formatDateYMD, lastDayOf, monthOf, parseDay } from '../../core/values/dates';

export const WEEKDAYS = '일월화수목금토';
export const weekdayOf = (ymd: string) => WEEKDAYS.charAt(parseDay(ymd).getDay());

/** A day past the end of its month is one of the next. */
export const dayOfMonth = (year: number, month: number, day: number) =>
  formatDateYMD(new Date(year, month - 1, day));

const FULL = String.raw`20\d\d[-./년\s]+\d{1,2}[-./월\s]+\d{1,2}`;
const MONTH_DAY = String.raw`(?:(?:내년|작년|올해)\s*)?\d{1,2}\s*월\s*\d{1,2}\s*일`;
/** Standing alone: inside a longer text it may be a size or a phone number. */
const SLASHED = String.raw`(?<=^|\s)(?:(?:내년|작년|올해)\s*)?\d{1,2}(?:[/.]\d{1,2}일(?!간)|/\d{1,2}(?=\s|$|[자날에로,]|부터|까지))`;
/** 12.30 하늘카페 시공, 하늘카페 시공 12.30 10시: anywhere else it may be a size. */
const DOTTED = String.raw`(?:^\d{1,2}[.-]\d{1,2}(?=\s|$)|(?<=\s)\d{1,2}[.-]\d{1,2}(?=\s+(?:오전\s*|오후\s*)?\d{1,2}[시:]))`;
const MONTH = String.raw`(?:(?:지난|저번|이번|다음)\s*달|전월|당월|이달|내달|익월)`;
const IN_MONTH = String.raw`${MONTH}\s*\d{1,2}\s*일`;
const MONTH_END = String.raw`(?:(?:${MONTH}|\d{1,2}\s*월)\s*)?(?:말일|월말)|(?:${MONTH}|\d{1,2}\s*월)\s*말(?=\s|$|까지|에|쯤|경)`;
/** 3일 뒤, 일주일 후, 2주 전에, 한 달 뒤 */
const DISTANCE = String.raw`(?:\d{1,3}\s*일|(?:일|이|\d{1,2})\s*주일?|(?:한|두|\d{1,2})\s*(?:달|개월))\s*(?:뒤|후|전)(?=\s|$|에|로)`;
const WEEKDAY = String.raw`(?:(?:다다음|다음|이번|지지난|저저번|지난|저번)\s*주\s*|(?:지난|저번)\s*)?[${WEEKDAYS}]요일`;
/** Not the 3일 of "3일간". */
const DAY = String.raw`(?<![\d/.])\d{1,2}일(?!간|짜리|치|동안)`;
const RELATIVE = '오늘|금일|내일|명일|모레|글피|어제|그끄저께|그저께|엊?그제';

/** Everything that names a day of an event, to find the days of a sentence or to cut them out of a title. */
export const DATE_WORDS = new RegExp(
  [
    `${FULL}(?:\\s*일)?`,
    MONTH_DAY,
    SLASHED,
    DOTTED,
    DISTANCE,
    IN_MONTH,
    MONTH_END,
    RELATIVE,
    WEEKDAY,
    DAY,
  ].join('|'),
  'g',
);
export const TIME_WORDS =
  /(?:(?:오전|오후|새벽|아침|낮|저녁|밤)\s*)?(?:\d{1,2}\s*시(?!공|안|트|설)\s*(?:반|\d{1,2}\s*분)?|\d{1,2}:\d{2})/g;

const numbersIn = (text: string) => (text.match(/\d+/g) ?? []).map(Number);
const find = (text: string, source: string) => new RegExp(source).exec(text)?.[0];

/** How many days back and ahead a day without a year may lie, before that of another year is meant. */
interface Reach {
  back: number;
  ahead: number;
}
/** On 2 January, 30 December is the one just past. */
export const ANY_DAY: Reach = { back: 270, ahead: 300 };
/** In December a job on 5 January is one of next year, */
export const COMING_DAY: Reach = { back: 92, ahead: 330 };
/** and in January a sale of 30 December one of last year. In December one of 2 January is still to come. */
export const BOOKED_DAY: Reach = { back: 334, ahead: 92 };

export function dayWithoutYear(month: number, day: number, today: string, { back, ahead }: Reach): string {
  const year = Number(today.slice(0, 4));
  const date = dayOfMonth(year, month, day);
  if (date < addDays(today, -back)) return dayOfMonth(year + 1, month, day);
  return date > addDays(today, ahead) ? dayOfMonth(year - 1, month, day) : date;
}

/** 2주 전 is 14 days before today. */
function dayAway(distance: string, today: string): string {
  const count = numbersIn(distance)[0] ?? (/^[이두]/.test(distance) ? 2 : 1);
  const signed = distance.endsWith('전') ? -count : count;
  if (/[달월]/.test(distance)) {
    const month = addMonths(monthOf(today), signed);
    // A shorter month may not have the day.
    return [`${month}-${today.slice(8)}`, lastDayOf(month)].toSorted()[0]!;
  }
  return addDays(today, distance.includes('주') ? signed * 7 : signed);
}

/** The day of a text that names its month too, in whatever way: the same for one day and for a range. */
export function findWrittenDate(text: string, today: string, reach = ANY_DAY): string | undefined {
  const full = find(text, FULL);
  if (full) {
    const [year = 0, month = 1, day = 1] = numbersIn(full);
    return dayOfMonth(year, month, day);
  }
  const written = find(text, MONTH_DAY) ?? find(text, SLASHED) ?? find(text, DOTTED);
  const [month = 0, day = 0] = numbersIn(written ?? '');
  const thisYear = Number(today.slice(0, 4));
  if (written && month >= 1 && month <= 12 && day >= 1 && day <= 31) {
    const year = { 내년: thisYear + 1, 작년: thisYear - 1, 올해: thisYear }[written.slice(0, 2)];
    return year ? dayOfMonth(year, month, day) : dayWithoutYear(month, day, today, reach);
  }

  const distance = find(text, DISTANCE);
  // A job "10일 전에" is to be done before the 10th.
  const isDeadline = reach === COMING_DAY && distance?.endsWith('전');
  if (distance && !isDeadline) return dayAway(distance, today);

  const inMonth = find(text, IN_MONTH) ?? find(text, MONTH_END);
  if (!inMonth) return undefined;
  const named = Number(/^(\d{1,2})\s*월/.exec(inMonth)?.[1] ?? 0);
  if (named >= 1 && named <= 12) {
    const year = Number(dayWithoutYear(named, 28, today, reach).slice(0, 4));
    return dayOfMonth(year, named + 1, 0);
  }
  const shift = /^(?:지난|저번|전월)/.test(inMonth) ? -1 : /^(?:다음|내달|익월)/.test(inMonth) ? 1 : 0;
  const thatMonth = Number(today.slice(5, 7)) + shift;
  const [dayInMonth] = numbersIn(inMonth);
  return dayInMonth ? dayOfMonth(thisYear, thatMonth, dayInMonth) : dayOfMonth(thisYear, thatMonth + 1, 0);
}

const SHIFTS: [RegExp, number][] = [
  [/오늘|금일/, 0],
  [/내일|명일/, 1],
  [/모레/, 2],
  [/글피/, 3],
  [/어제/, -1],
  [/그끄저께/, -3],
  [/그저께|그제/, -2],
];

/** How many weeks away the named week is. Nothing for this week, or for none. */
export function weekShiftOf(text: string): number | undefined {
  const word = /(다다음|다음|지지난|저저번|지난|저번)\s*주/.exec(text)?.[1];
  return word ? { 다다음: 2, 다음: 1, 지지난: -2, 저저번: -2, 지난: -1, 저번: -1 }[word] : undefined;
}

/** The day that a text names; today when it names none. Hide a party's name first. */
export function parseKoreanDateFromText(text: string, today: string, reach = ANY_DAY): string {
  const written = findWrittenDate(text, today, reach);
  if (written) return written;
  const base = parseDay(today);

  const shift = SHIFTS.find(([words]) => words.test(text));
  if (shift) return addDays(today, shift[1]);

  // A sale of the 3rd, told on the 16th, isn't one of next month.
  const isPast = reach.back > reach.ahead;
  const weekday = find(text, WEEKDAY);
  if (weekday) {
    const difference = WEEKDAYS.indexOf(weekday.at(-3)!) - base.getDay();
    const week = weekShiftOf(weekday);
    if (week) return addDays(today, difference + week * 7);
    if (/^(?:지난|저번)/.test(weekday)) return addDays(today, difference < 0 ? difference : difference - 7);
    if (isPast)
      return addDays(today, difference <= 0 || weekday.startsWith('이번') ? difference : difference - 7);
    const isToday = difference === 0 && weekday.startsWith('이번');
    return addDays(today, difference > 0 || isToday ? difference : difference + 7);
  }
  const day = numbersIn(find(text, DAY) ?? '')[0] ?? 0;
  if (day < 1 || day > 31) return today;
  // On 2 January a sale of the 31st is one of December; in February a job on the 31st is one of March.
  const isMeant = (date: string) =>
    Number(date.slice(8)) === day && (isPast ? date <= addDays(today, 25) : date >= today);
  const months = isPast ? [0, -1, -2] : [0, 1, 2];
  return months.map((away) => dayOfMonth(base.getFullYear(), base.getMonth() + 1 + away, day)).find(isMeant)!;
}

const two = (number: number) => String(number).padStart(2, '0');
const timeOf = (hour: number, minute: number) => `${two(Math.min(hour, 23))}:${two(Math.min(minute, 59))}`;

/** `HH:MM`, or an empty text. A bare hour from 1 to 6 is in the afternoon. */
export function parseKoreanTimeFromText(text: string): string {
  const spoken =
    /(?:(오전|오후|새벽|아침|저녁|밤)\s*)?(\d{1,2})\s*시(?!공|안|트|설)\s*(?:(반)|(\d{1,2})\s*분)?/.exec(
      text,
    );
  if (!spoken) {
    const written = /(?:(오후|저녁|밤)\s*)?(\d{1,2}):(\d{2})/.exec(text);
    if (!written) return '';
    const [, part, hours, minutes] = written;
    return timeOf(Number(hours) + (part && Number(hours) < 12 ? 12 : 0), Number(minutes));
  }
  const [, part, hourText, half, minutes] = spoken;
  const hour = Number(hourText);
  const isMorning = part === '오전' || part === '새벽' || part === '아침';
  const isAfternoon = part ? !isMorning : hour >= 1 && hour <= 6;
  const minute = half ? 30 : Number(minutes ?? 0);
  if (isAfternoon && hour < 12) return timeOf(hour + 12, minute);
  return timeOf(isMorning && hour === 12 ? 0 : hour, minute);
}
