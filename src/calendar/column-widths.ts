/** The weekday columns can be made wider and narrower; each keeps a share of the grid's width. */
import { command } from '../core/command';
import { readLocalJson, removeLocal, writeLocal } from '../core/device/local-storage';
import { showToast } from '../core/toast';
import { clamp } from '../core/values/numbers';
import { isPhoneLayout, trackPointer } from '../ui';

const KEY = 'zodaz_cal_col_weights_v1';
const LEAST = 0.45;
const FREE_DAY = 0.55;

let weights: number[] = [];

export function readWeights(stored: unknown): number[] {
  const usable = Array.isArray(stored) && stored.length === 7 && stored.every((weight) => weight > 0.2);
  return usable ? stored.map(Number) : Array(7).fill(1);
}

/** Moves the border right of a column by a share of the pair's width; neither gets too narrow. */
export function moveBorder(before: readonly number[], column: number, share: number): number[] {
  const sum = before[column]! + before[column + 1]!;
  const left = clamp(before[column]! + share * sum, LEAST, sum - LEAST);
  return before.with(column, left).with(column + 1, sum - left);
}

const board = () => document.querySelector<HTMLElement>('.calendar-board');

function show(next: number[]) {
  weights = next;
  const tracks = weights.map((weight) => `minmax(0, ${weight.toFixed(3)}fr)`).join(' ');
  board()?.style.setProperty('--cal-col-template', tracks);
}

/** Weekdays on which the month shown has no job. */
let freeWeekend: readonly number[] = [];

/** Until somebody has dragged a border, a weekend without jobs leaves its room to the working days. */
const fittingWeights = () =>
  readWeights(undefined).map((_, day) => (freeWeekend.includes(day) ? FREE_DAY : 1));

/** Phones have no borders to drag. */
export const initCalendarColumnResizer = command('initCalendarColumnResizer', () => {
  const chosen = !isPhoneLayout() && readLocalJson(KEY);
  show(chosen ? readWeights(chosen) : fittingWeights());
});

export function narrowFreeWeekend(sunday: boolean, saturday: boolean): void {
  freeWeekend = [...(sunday ? [0] : []), ...(saturday ? [6] : [])];
  initCalendarColumnResizer();
}

export function startColumnDrag(column: number, event: PointerEvent) {
  if (event.button !== 0) return;
  const header = (event.currentTarget as Element).parentElement!;
  const pair =
    header.getBoundingClientRect().width + (header.nextElementSibling?.getBoundingClientRect().width ?? 0);
  const before = weights;
  trackPointer(
    event,
    (dx) => show(moveBorder(before, column, dx / Math.max(80, pair))),
    () => writeLocal(KEY, JSON.stringify(weights)),
  );
}

export function resetColumns() {
  removeLocal(KEY);
  initCalendarColumnResizer();
  showToast('↺ 달력 요일 칸 너비를 균등하게 초기화했습니다.');
}
