/**
 * When an alert is due, as a model that knows only starts and lead times, beside the program over days of a firm: jobs that
 * are entered late, moved or repeated, last for days or through the night, and a PC that sleeps.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { anEvent, USERS } from '../../test/fixtures';
import { randomOf } from '../../test/random';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { formatDateYMD, formatTimeHM } from '../core/values/dates';
import { alertMailsOf, sendAlertMail } from './alerts';
import { findDueAlerts } from './rules';
import { isShownHere, rememberShown } from './told';

const DAY = 1440;
const TICK = 5;
const DAYS = 12;
const FIRST = new Date(2026, 2, 2);
const momentOf = (minute: number) =>
  new Date(FIRST.getFullYear(), FIRST.getMonth(), FIRST.getDate(), 0, minute);
const dayOf = (day: number) => formatDateYMD(momentOf(day * DAY));

/** Work of which somebody knows one start at a time: a job, or one visit of a series. Minutes since the first day. */
interface Work {
  starts: readonly number[];
  leads: readonly number[];
  entered: number;
}
type Told = { start: number; lead: number };

/** Of the alerts whose time has come since the work was entered, the last, unless that start was told since then. */
function dueAt(now: number, { starts, leads, entered }: Work, told: Told | undefined): Told | undefined {
  for (const start of starts.filter((start) => start > now)) {
    const come = leads.filter((lead) => start - lead <= now && start - lead >= entered);
    const lead = Math.min(...come);
    if (come.length && !(told?.start === start && told.lead <= lead)) return { start, lead };
  }
  return undefined;
}

/** A job as the calendar stores it, and the days on which its work begins, counted one by one. */
function randomJob(random: (below: number) => number, from: number) {
  const first = from + random(4);
  const length = 1 + random(3);
  const [lastOfFirst, pause] = [first + length - 1, 1 + random(2)];
  const days = Array.from({ length: DAYS + 9 }, (_, day) => day);
  const left = first + (1 + random(2)) * 7;
  const weekdays = [momentOf(first * DAY).getDay(), (momentOf(first * DAY).getDay() + 4) % 7];
  const series = { end_date: dayOf(lastOfFirst), excluded_dates: [dayOf(left)] };
  const isOn = (day: number) => day >= first && day !== left;
  const kinds: [Partial<CalendarEvent>, number[]][] = [
    [{ end_date: dayOf(lastOfFirst) }, [first]],
    // Carried over: the days between are pauses.
    [
      {
        end_date: dayOf(lastOfFirst + pause + 2),
        excluded_dates: days.slice(lastOfFirst + 1, lastOfFirst + 1 + pause).map(dayOf),
      },
      [first, lastOfFirst + pause + 1],
    ],
    [{ recurrence_type: 'daily', excluded_dates: [dayOf(left)] }, days.filter(isOn)],
    [
      { ...series, recurrence_type: 'weekly', recurrence_days: weekdays.toSorted() },
      days.filter((day) => isOn(day) && weekdays.includes(momentOf(day * DAY).getDay())),
    ],
  ];
  const [fields, begins] = kinds[random(kinds.length)]!;
  return { fields: { start_date: dayOf(first), ...fields }, begins, isSeries: 'recurrence_type' in fields };
}

function life(seed: number) {
  const random = randomOf(seed);
  const timeOfDay = () => random(DAY / TICK) * TICK;
  const leads = [10, 30, 60, DAY].filter(() => random(2));
  const entered = random(3 * DAY);
  let job = randomJob(random, 1);
  let time = timeOfDay();
  const stored = anEvent({
    all_day: false,
    alert_minutes_before: leads,
    created_at: momentOf(entered).toISOString(),
    owner_id: USERS.staff.id,
    email_alert_enabled: true,
  });
  const works = () =>
    (job.isSeries ? job.begins.map((day) => [day]) : [job.begins]).map((days) => ({
      key: job.isSeries ? days[0]! : -1,
      work: { starts: days.map((day) => day * DAY + time), leads, entered },
    }));
  const store = () => {
    const ofDay = (minute: number) => formatTimeHM(momentOf(minute));
    state.events = [
      { ...stored, ...job.fields, start_time: ofDay(time), end_time: ofDay(time + 60 * (1 + random(12))) },
    ];
    announceAllRows();
  };

  const told = new Map<number, Told>();
  const [expected, shown, mailed]: string[][] = [[], [], []];
  const line = (now: number, start: string, lead: number) =>
    `${formatDateYMD(momentOf(now))} ${formatTimeHM(momentOf(now))}: ${start}, ${lead} before`;
  let isAwake = true;
  store();
  for (let now = Math.ceil(entered / TICK) * TICK; now < DAYS * DAY; now += TICK) {
    if (!random(100)) isAwake = !isAwake;
    if (!random(300)) {
      time = timeOfDay();
      const moved = randomJob(random, Math.floor(now / DAY));
      // The visits of a series keep their days.
      if (!job.isSeries && !moved.isSeries) job = moved;
      store();
    }
    if (!isAwake) continue;
    const at = momentOf(now);
    vi.setSystemTime(at);
    for (const { key, work } of works()) {
      const due = dueAt(now, work, told.get(key));
      if (!due) continue;
      told.set(key, due);
      const start = momentOf(due.start);
      expected!.push(line(now, `${formatDateYMD(start)} ${formatTimeHM(start)}`, due.lead));
    }
    for (const alert of findDueAlerts(at)) {
      const text = line(now, `${alert.day} ${alert.event.start_time}`, alert.minutes);
      if (!isShownHere(alert)) shown!.push(text);
      rememberShown(alert);
      for (const mail of alertMailsOf(alert)) {
        mailed!.push(text);
        void sendAlertMail(mail);
      }
    }
  }
  return { expected, shown, mailed };
}

test('an alert comes once for each start, at its time or when a PC wakes before the work', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const items = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, text: string) => items.set(key, text),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  state.users = [{ ...USERS.staff, email: 'worker@firm.kr' }];
  for (
    let seed = Number(process.env['SEED'] ?? 1), lives = Number(process.env['LIVES'] ?? 30);
    lives--;
    seed++
  ) {
    items.clear();
    state.emailLogs = [];
    const { expected, shown, mailed } = life(seed);
    expect(shown, `shown on the PC, seed ${seed}`).toEqual(expected);
    expect(mailed, `mailed, seed ${seed}`).toEqual(expected);
  }
});
