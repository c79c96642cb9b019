/** What a day's cell shows, as plain data: two equal records need no redraw. */

import { isToldByForm } from '../books/party/vendors';
import { readable } from '../books/readable';
import { isRecurring, occurrenceOn } from '../books/recurrence';
import { looksDone } from '../books/rules/classify';
import { type EventList, perInputs } from '../core/data/event-views';
import { getEventImages } from '../core/device/images';
import type { ViewMode } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { inkClasses, safeColor } from '../core/values/colors';
import { parseDay, WEEKDAYS } from '../core/values/dates';
import { getKoreanHolidayName } from '../core/values/holidays';
import { compactName } from '../core/values/text';
import { orderInMessage } from '../korean/chat';
import { withoutLegalForm } from '../korean/names/parties';
import { residentOf } from '../korean/names/residents';
import { shownEventsOf } from './date-index';
import { ddayOf } from './dday';
import { type MonthRoom, type Room, shareRows } from './month-room';
import { stripTitleTag } from './title-tag';
import { daysOf, VIEW_MODES } from './views';
import { weatherCache } from './weather';

export interface PillView {
  id: string;
  color: string;
  ink: string;
  done: boolean;
  starred: boolean;
  dday?: string;
  urgent?: boolean;
  marks?: string;
  time?: string;
  title: string;
  /** The beginning of the title, for a narrow column on a busy day. */
  client?: string;
  /** One line would cut it, and the day has a second one to spare. */
  long?: boolean;
  badge?: string;
  memo?: string;
  tooltip: string;
}

export interface DayView {
  date: string;
  weekday: number;
  label: string;
  holiday?: string;
  otherMonth: boolean;
  today: boolean;
  selected: boolean;
  count: number;
  pills: PillView[];
  /** The day has room for names of two lines. */
  longNames: boolean;
  /** Redraws the chip when a new forecast comes. */
  weather: unknown;
}

/** What the whole grid has in common. */
export interface GridView {
  mode: ViewMode;
  /** `YYYY-MM` of the month shown. */
  month: string;
  today: string;
  selected: string;
  phone: boolean;
  room: MonthRoom;
  /** Paper shows every job: nothing can be opened there. */
  paper?: boolean;
}

/** The colour tells what a leading tag such as `[시공]` says, unless it is all there is. */
export const withoutTag = (title: string) => stripTitleTag(title) || title;

const tidy = (text: string) =>
  text
    .replace(/\(\s*\)/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();

/** A column has no room for a legal form that tells nothing. */
const shortened = (text: string, { client_name }: Pick<CalendarEvent, 'client_name'>) =>
  tidy(isToldByForm(client_name ?? '') ? text : withoutLegalForm(text));

const wholeClient = (event: Pick<CalendarEvent, 'client_name'>) => shortened(event.client_name ?? '', event);

/** Of "래미안 101동 1203호 김민정" a column has room for her name only: the neighbours' begin alike. */
function shortClient(event: Pick<CalendarEvent, 'client_name'>): string {
  const client = wholeClient(event);
  return residentOf(client)?.person ?? client;
}

/** Whose job it is comes first, because a narrow column cuts the end. */
export function nameInMonth(event: Pick<CalendarEvent, 'title' | 'client_name'>): string {
  const client = shortClient(event);
  // A customer's pasted message begins with a greeting.
  const title = shortened(orderInMessage(withoutTag(event.title)), event) || event.title;
  const name = title.replace(wholeClient(event), client);
  // "하늘카페 간판" names "하늘카페 홍대점" already.
  const isNamed = compactName(name).startsWith(compactName(client));
  if (isNamed || name.split(' ')[0] === client.split(' ')[0]) return name;
  const rest = ` ${name} `.replace(`(${client})`, ' ').replace(` ${client} `, ' ');
  return tidy(`${client} ${rest}`);
}

function badgeOf(event: CalendarEvent): string | undefined {
  const steps = event.subtasks;
  if (steps?.length) return `☑️${steps.filter((step) => step.done).length}/${steps.length}`;
  const images = getEventImages(event).length;
  if (images) return images > 1 ? `🖼️${images}` : '🖼️';
  return event.description ? '📝' : undefined;
}

const marksOf = (event: CalendarEvent) =>
  `${event.scope === 'personal' ? '🔒' : ''}${isRecurring(event) ? '🔁' : ''}` || undefined;

function tooltipOf(event: CalendarEvent): string {
  const client = event.client_name ? ` (${event.client_name})` : '';
  const place = event.location ? ` [${event.location}]` : '';
  return `${event.title}${client}${place}${event.description ? ` - ${event.description}` : ''}`;
}

export function pillOf(stored: CalendarEvent, date: string, { mode, phone, today }: GridView): PillView {
  const event = readable(stored);
  const color = safeColor(event.color);
  const title = mode === 'month' ? nameInMonth(event) : phone ? withoutTag(event.title) : event.title;
  const client = shortClient(event);
  const dday = phone ? undefined : ddayOf(occurrenceOn(event, date), today);
  return {
    id: event.id,
    color,
    ink: inkClasses(color),
    done: looksDone(event, date),
    starred: Boolean(event.is_starred),
    dday: dday?.label,
    urgent: dday?.urgent,
    marks: phone ? undefined : marksOf(event),
    time: phone || event.all_day ? undefined : event.start_time || undefined,
    title,
    client: mode === 'month' && title.startsWith(client) ? client : undefined,
    badge: phone ? undefined : badgeOf(event),
    memo: mode === 'month' ? undefined : event.description || undefined,
    tooltip: tooltipOf(event),
  };
}

/** Whether a record still holds what an earlier one did, which may lack the fields that were empty. */
export function isSame<T extends object>(now: T, before: T, except?: keyof T): boolean {
  for (const key in now) if (key !== except && now[key] !== before[key]) return false;
  return true;
}

export const isSameDayView = (now: DayView, before: DayView) =>
  isSame(now, before, 'pills') &&
  now.pills.length === before.pills.length &&
  now.pills.every((pill, i) => isSame(pill, before.pills[i]!));

function mostPills({ mode, phone, paper }: GridView): number {
  if (paper) return Number.POSITIVE_INFINITY;
  return mode === 'month' && phone ? 5 : VIEW_MODES[mode].pills;
}

/** How many jobs each week shows on a day. */
function limitsOf(days: readonly string[], grid: GridView, rows: number): number[] {
  const most = mostPills(grid);
  const weeks = Array.from({ length: Math.ceil(days.length / 7) }, (_, i) => days.slice(7 * i, 7 * i + 7));
  if (grid.mode !== 'month' || grid.phone || grid.paper) return weeks.map(() => most);
  const busiest = weeks.map((week) =>
    Math.min(most, Math.max(...week.map((day) => shownEventsOf(day).length))),
  );
  const present = weeks.findIndex((week) => week.includes(grid.today));
  return shareRows(busiest, rows, Math.max(0, present));
}

/** The lines that a busy day has to spare go to the names that need them. */
function spareLines(pills: readonly PillView[], lines: number, syllables: number): PillView[] {
  let spare = lines - pills.length;
  return pills.map((pill) => {
    const isLong = spare > 0 && (pill.client || withoutTag(pill.title)).length > syllables;
    if (isLong) spare--;
    return { ...pill, long: isLong || undefined };
  });
}

/** The jobs for which a cell has room, in the day's order. What is done makes way for what is still open. */
function shownInCell(events: EventList, limit: number, date: string): EventList {
  if (events.length <= limit) return events;
  const makesWay = (event: CalendarEvent) => looksDone(event, date) && !event.is_starred;
  const byNeed = [...events.filter((event) => !makesWay(event)), ...events.filter(makesWay)];
  const shown = new Set(byNeed.slice(0, limit));
  return events.filter((event) => shown.has(event));
}

const known = perInputs<string, DayView>();

/** The same record as long as nothing that it shows has changed. */
function dayViewOf(date: string, weekday: number, limit: number, room: Room, grid: GridView): DayView {
  const { mode, month, phone, today } = grid;
  const { longNames, lines } = room;
  const { syllables } = grid.room;
  const events = shownEventsOf(date);
  const selected = date === grid.selected;
  const weather = weatherCache[date];
  const inputs = [events, limit, mode, month, phone, today, longNames, lines, syllables, selected, weather];
  return known(date, inputs, () => {
    const day = Number(date.slice(8));
    const pills = shownInCell(events, limit, date).map((event) => pillOf(event, date, grid));
    const areLong = pills.length <= longNames;
    return {
      date,
      weekday,
      label: mode === 'month' ? `${day}` : `${Number(date.slice(5, 7))}/${day} (${WEEKDAYS[weekday]})`,
      holiday: getKoreanHolidayName(date),
      otherMonth: mode === 'month' && !date.startsWith(month),
      today: date === today,
      selected,
      count: events.length,
      pills: mode === 'month' && !areLong ? spareLines(pills, lines, syllables) : pills,
      longNames: areLong,
      weather,
    };
  });
}

export function dayViewsOf(grid: GridView): DayView[] {
  const all = daysOf(grid.mode, grid.month, grid.selected);
  const { fiveWeeks } = grid.room;
  // A sixth week that lies wholly in the next month leaves its room to this one.
  const isShort = fiveWeeks && grid.mode === 'month' && !grid.paper && !all[35]!.startsWith(grid.month);
  const days = isShort ? all.slice(0, 35) : all;
  const room = isShort ? fiveWeeks : grid.room;
  const first = parseDay(days[0]!).getDay();
  const limits = limitsOf(days, grid, room.rows);
  return days.map((date, i) => dayViewOf(date, (first + i) % 7, limits[Math.floor(i / 7)]!, room, grid));
}
