/** What the month's height has room for: how many jobs its weeks show, and how many names take two lines. */

import { observable } from '../core/observable';

/** The padding and the border of a cell. */
const FRAME = 5;

/** The height of a name on two lines, as a multiple of its letters. */
const TWO_LINES = 2.5;
/** The width of a syllable, likewise. */
const SYLLABLE = 0.85;
/** From this height on the month is shown with six weeks, whichever month they belong to. */
const HIGH = 700;

export interface Room {
  /** The rows for jobs that the weeks have together. */
  rows: number;
  /** How many names of two lines a day holds. */
  longNames: number;
  /** How many lines a day has for its jobs. */
  lines: number;
}

export interface MonthRoom extends Room {
  /** In a low grid: what five weeks have room for, where the month needs no sixth. */
  fiveWeeks?: Room;
  /** How many syllables a column has room for. */
  syllables: number;
}

/** Unlimited until the grid has been laid out. */
export const monthRoom = observable<MonthRoom>({
  rows: Number.POSITIVE_INFINITY,
  longNames: 0,
  lines: 0,
  syllables: Number.POSITIVE_INFINITY,
});

/** Each week has a row, then each week with more jobs gets a second one, and so on, from the given week on. */
export function shareRows(wanted: readonly number[], room: number, first: number): number[] {
  const shares = wanted.map(() => 1);
  let left = room - shares.length;
  for (let next = 2; left > 0 && next <= Math.max(...wanted); next++) {
    for (let i = 0; i < wanted.length && left > 0; i++) {
      const week = (first + i) % wanted.length;
      if (wanted[week]! < next) continue;
      shares[week] = next;
      left--;
    }
  }
  return shares;
}

function measure(grid: Element, height: number): MonthRoom {
  const style = getComputedStyle(grid);
  const [head, pill, gap, letters] = ['--head', '--pill', '--gap', '--letters'].map((name) =>
    Number.parseFloat(style.getPropertyValue(name)),
  );
  const roomOf = (weeks: number): Room => {
    const free = height - weeks * (head! + FRAME);
    return {
      rows: Math.floor(free / (pill! + gap!)),
      longNames: Math.floor(free / weeks / (TWO_LINES * letters! + gap!)),
      lines: Math.floor(free / weeks / (pill! + gap!)),
    };
  };
  const column = grid.querySelector('.event-pill')?.clientWidth ?? Number.POSITIVE_INFINITY;
  return {
    ...roomOf(6),
    ...(height < HIGH && { fiveWeeks: roomOf(5) }),
    syllables: Math.floor((column - 6) / letters! / SYLLABLE),
  };
}

let observer: ResizeObserver | undefined;

/** Measures when the grid's size changes, so that no redraw has to. To be given as the grid's `ref`. */
export const followHeight = (grid: Element | null) => {
  observer?.disconnect();
  if (!grid) return;
  observer = new ResizeObserver(([entry]) => {
    const measured = measure(grid, entry!.contentRect.height);
    if (JSON.stringify(measured) !== JSON.stringify(monthRoom.get())) monthRoom.set(measured);
  });
  observer.observe(grid);
};
