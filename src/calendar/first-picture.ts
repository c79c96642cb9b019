/**
 * The month as it stood when the page was last left. It is on the screen at once at the next start, while
 * years of jobs are still being read from the store, and gives way to the real one.
 */

import { isLedgerDocument } from '../books/rules/classify';
import { readLocalJson, writeLocal } from '../core/device/local-storage';
import { observable } from '../core/observable';
import { state } from '../core/state';
import { thisMonth, today } from '../core/values/dates';
import { isPhoneLayout } from '../shell/look/layout';
import { started } from '../shell/start-up';
import { getEventsForDate } from './date-index';
import { type DayView, dayViewsOf, type GridView } from './day-view';
import { monthRoom } from './month-room';

const KEY = 'zodaz_first_picture_v1';

interface Picture {
  workspaceId: string;
  grid: GridView;
  days: DayView[];
}

/** The days to show until the rows are loaded: none, or those of the picture. */
export const firstPicture = observable<readonly DayView[] | undefined>([]);

/** What a start shows: today's month, week or day. */
const startingGrid = (): GridView => ({
  mode: state.viewMode,
  month: thisMonth(),
  today: today(),
  selected: today(),
  phone: isPhoneLayout(),
  room: monthRoom.get(),
});

/** A finance right that was unlocked by PIN ends with the window. */
function withoutLedgerDocuments(day: DayView): DayView {
  const events = getEventsForDate(day.date);
  return { ...day, pills: day.pills.filter((_, index) => !isLedgerDocument(events[index]!)) };
}

function keepPicture() {
  if (!state.events.length) return;
  const grid = startingGrid();
  const picture: Picture = {
    workspaceId: state.workspaceId,
    grid,
    days: dayViewsOf(grid).map(withoutLedgerDocuments),
  };
  writeLocal(KEY, JSON.stringify(picture));
}

/** The kept days, if they are the ones to show now. What counts the days to a date is left to the real ones. */
function readPicture(now: GridView): DayView[] | undefined {
  const kept = readLocalJson<Picture>(KEY);
  if (kept?.workspaceId !== state.workspaceId) return undefined;
  const { mode, month, phone } = kept.grid;
  if (mode !== now.mode || month !== now.month || phone !== now.phone) return undefined;
  if (mode !== 'month' && kept.grid.today !== now.today) return undefined;
  if (kept.grid.today === now.today) return kept.days;
  return kept.days.map((day) => ({
    ...day,
    today: day.date === now.today,
    selected: day.date === now.selected,
    pills: day.pills.map((pill) => ({ ...pill, dday: undefined })),
  }));
}

export const keepPictureForNextStart = () => window.addEventListener('pagehide', keepPicture);

const INPUT = 'pointerdown mousedown touchstart click dblclick contextmenu dragstart keydown'.split(' ');

function refuse(event: Event) {
  event.preventDefault();
  event.stopPropagation();
}

/**
 * Nothing in the picture can be touched until the store is read. The end of `inert` would restyle the whole page
 * just when it is about to take input.
 */
function refuseInput(isRefused: boolean) {
  const screen = document.querySelector<HTMLElement>('.main-container')!;
  for (const type of INPUT) {
    if (isRefused) screen.addEventListener(type, refuse, { capture: true, passive: false });
    else screen.removeEventListener(type, refuse, { capture: true });
  }
}

export function drawFirstPicture() {
  const days = readPicture(startingGrid());
  if (!days) return;
  refuseInput(true);
  firstPicture.set(days);
}

export function endFirstPicture() {
  firstPicture.set(undefined);
  void started.then(() => refuseInput(false));
}
