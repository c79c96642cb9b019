/** How long the program is used actively: the counting, without clock, storage or cloud. */

export interface UsageMeter {
  today_ymd: string;
  today_minutes: number;
  total_minutes: number;
  /** The newest 60 days of use, in order. */
  recent_days: string[];
  active_days_count: number;
}

const KEPT_DAYS = 60;

const count = (value: unknown) => Math.max(0, Number(value) || 0);

/** The meter in a stored or received record, whatever that holds. */
export function meterOf(record: unknown, today: string): UsageMeter {
  const stored = Object(record) as Partial<Record<keyof UsageMeter, unknown>>;
  const days = Array.isArray(stored.recent_days) ? stored.recent_days : [];
  return {
    today_ymd: typeof stored.today_ymd === 'string' ? stored.today_ymd : today,
    today_minutes: count(stored.today_minutes),
    total_minutes: count(stored.total_minutes),
    recent_days: days.filter((day) => typeof day === 'string'),
    active_days_count: count(stored.active_days_count),
  };
}

const minutesOn = (day: string, meter: UsageMeter) => (meter.today_ymd === day ? meter.today_minutes : 0);
const newestDays = (days: Iterable<string>) => [...new Set(days)].sort().slice(-KEPT_DAYS);

/** What this device has counted together with what other devices of the member have reported. */
export function mergeMeters(own: UsageMeter, reported: UsageMeter, today: string): UsageMeter {
  const days = new Set([...own.recent_days, ...reported.recent_days]);
  return {
    today_ymd: today,
    today_minutes: Math.max(minutesOn(today, own), minutesOn(today, reported)),
    total_minutes: Math.max(own.total_minutes, reported.total_minutes),
    recent_days: newestDays(days),
    active_days_count: Math.max(own.active_days_count, reported.active_days_count, days.size),
  };
}

/** Minutes for the seconds since the last tick. A computer that has slept counts two at most. */
export const minutesFor = (seconds: number) =>
  seconds < 45 ? 0 : Math.min(2, Math.max(1, Math.round(seconds / 60)));

export function withMinutes(meter: UsageMeter, minutes: number, today: string): UsageMeter {
  const today_minutes = minutesOn(today, meter) + minutes;
  const isNewDay = !meter.recent_days.includes(today);
  const recent_days = newestDays([...meter.recent_days, today]);
  return {
    today_ymd: today,
    today_minutes,
    total_minutes: Math.max(today_minutes, meter.total_minutes + minutes),
    recent_days,
    active_days_count: Math.max(meter.active_days_count + Number(isNewDay), recent_days.length),
  };
}
