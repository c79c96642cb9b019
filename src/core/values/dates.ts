const two = (n: number) => String(n).padStart(2, '0');
const asDate = (d: Date | string | number) => (d instanceof Date ? d : new Date(d));

/** The local calendar day as `YYYY-MM-DD`. */
export function formatDateYMD(d: Date | string | number): string {
  const date = asDate(d);
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}

export function formatTimeHM(d: Date | string | number): string {
  const date = asDate(d);
  return `${two(date.getHours())}:${two(date.getMinutes())}`;
}

/** The minutes from midnight to an `HH:MM`. */
export function minutesOf(time: string): number {
  const [hour = 0, minute = 0] = time.split(':').map(Number);
  return hour * 60 + minute;
}
export const timeAt = (minutes: number) => `${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`;

/** The local `YYYY-MM-DD HH:MM`; nothing for a moment that can't be read. */
export function fmtDt(iso: unknown): string {
  const date = new Date(typeof iso === 'string' && iso ? iso : Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : `${formatDateYMD(date)} ${formatTimeHM(date)}`;
}

export function formatDateTimeKR(iso: string | null | undefined): string {
  if (!iso) return '-';
  const date = new Date(iso);
  if (Number.isNaN(date.getTime())) return iso;
  return `${formatDateYMD(date)} ${formatTimeHM(date)}:${two(date.getSeconds())}`;
}

/** Local midnight of a `YYYY-MM-DD` day. */
export function parseDay(ymd: string): Date {
  const [year = 0, month = 1, day = 1] = ymd.split('-').map(Number);
  return new Date(year, month - 1, day);
}

const dayNumbers = new Map<string, number>();
/** Days since 1970. Each is read once, for lists compare thousands of them. */
function dayNumber(ymd: string): number {
  const known = dayNumbers.get(ymd);
  if (known !== undefined) return known;
  const [year = 0, month = 1, day = 1] = ymd.split('-').map(Number);
  const number = Date.UTC(year, month - 1, day) / 86_400_000;
  dayNumbers.set(ymd, number);
  return number;
}

export function addDays(ymd: string, days: number): string {
  const date = parseDay(ymd);
  date.setDate(date.getDate() + days);
  return formatDateYMD(date);
}

/** Whole days from one day to another; a clock change in between doesn't matter. */
export const daysBetween = (from: string, to: string) => dayNumber(to) - dayNumber(from);

/** A month is a `YYYY-MM` text. */
export const isMonth = (text: string) => /^\d{4}-\d{2}$/.test(text);
export const monthOf = (day: string) => day.slice(0, 7);
export const addMonths = (month: string, count: number) =>
  monthOf(formatDateYMD(new Date(Number(month.slice(0, 4)), Number(month.slice(5)) - 1 + count)));
export const lastDayOf = (month: string) => addDays(`${addMonths(month, 1)}-01`, -1);

let lastRead = { minute: -1, day: '' };

/** Read for every row of long lists, and each day begins with a minute. */
export function today(): string {
  const minute = Math.floor(Date.now() / 60_000);
  if (minute !== lastRead.minute) lastRead = { minute, day: formatDateYMD(new Date()) };
  return lastRead.day;
}

export const thisMonth = () => monthOf(today());

/** Between the last three months and the next three a month and a day say enough. */
export const needsYear = (day: string) => Math.abs(daysBetween(today(), day)) > 92;

/** `MM-DD` for a day of this year; a job of last year keeps its year. */
export const shortDay = (day: string) => (day.slice(0, 4) === today().slice(0, 4) ? day.slice(5) : day);
/** "2026년 12월 4일" */
export function fullDay(day: string): string {
  const [year, month, date] = day.split('-').map(Number);
  return `${year}년 ${month}월 ${date}일`;
}
/** "12월 4일", as a customer reads it. */
export const spokenDay = (day: string) => fullDay(day).slice(needsYear(day) ? 0 : 6);

export const WEEKDAYS = ['일', '월', '화', '수', '목', '금', '토'] as const;
export const weekdayOf = (day: string) => WEEKDAYS[parseDay(day).getDay()]!;

export const now = () => new Date().toISOString();
/** A moment as a number, whether the page (`Z`) or the database (`+00:00`) wrote it; none counts as 0. */
export const instant = (iso: string | null | undefined) => (iso ? Date.parse(iso) || 0 : 0);

/** The latest day of a date field. In a list it stands for no day, and sorts after all others. */
export const LAST_DAY = '9999-12-31';
