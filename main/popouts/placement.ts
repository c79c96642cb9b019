/** Where the pop-out windows stand: the rules, in whole screen pixels. */
import type { Bounds } from '../config-types';
import { isReachable } from '../window/window-geometry';

export const MIN_SIZE = { width: 340, height: 420 };
/** Between the calendar and a pop-out beside it; and what must be free there besides the pop-out. */
const GAP = 12;
const ROOM = 16;
/** A window that misses its place by no more is left alone. */
const TOLERANCE = 3;

export interface Desk {
  workAreas: Bounds[];
  /** The work area of the display that the calendar stands on. */
  reference: Bounds;
  /** The calendar's window. */
  calendar: Bounds | null;
}

type Saved = Partial<Bounds> | null | undefined;
type Side = 'left' | 'right';

const right = (area: Bounds) => area.x + area.width;
const bottom = (area: Bounds) => area.y + area.height;
const within = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most));

const rounded = ({ x, y, width, height }: Bounds): Bounds => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
});

const hasPlace = (saved: Saved): saved is Partial<Bounds> & { x: number; y: number } =>
  Number.isFinite(saved?.x) && Number.isFinite(saved?.y);

/** Next to the calendar, on the first of the sides that has room; null when neither has. */
function besideCalendar(desk: Desk, size: { width: number; height: number }, sides: Side[]) {
  const { calendar, reference: area } = desk;
  if (!calendar) return null;
  const needed = size.width + ROOM;
  const places = {
    left: calendar.x - needed >= area.x ? calendar.x - size.width - GAP : null,
    right: right(calendar) + needed <= right(area) ? right(calendar) + GAP : null,
  };
  const x = places[sides[0]!] ?? places[sides[1]!];
  return x === null ? null : { x, y: within(calendar.y, area.y + 10, bottom(area) - size.height - 10) };
}

// ---- The assistant's window always lies on the screen as a whole.

const limitedSize = (area: Bounds, width: number, height: number) => ({
  width: within(width, MIN_SIZE.width, area.width - 16),
  height: within(height, MIN_SIZE.height, area.height - 16),
});

/** Brings the window back on the screen, or into the middle of the calendar's display. */
export function clampAiPopoutBounds(
  { x, y, width = 465, height = 660 }: Partial<Bounds> & { x: number; y: number },
  { workAreas, reference }: Desk,
  forceCenter = false,
): Bounds {
  if (forceCenter) {
    const size = limitedSize(reference, width, height);
    return rounded({
      x: reference.x + Math.max(8, (reference.width - size.width) / 2),
      y: reference.y + Math.max(8, (reference.height - size.height) / 2),
      ...size,
    });
  }
  const holding = (pointX: number, pointY: number) =>
    workAreas.find(
      (area) => pointX >= area.x && pointX <= right(area) && pointY >= area.y && pointY <= bottom(area),
    );
  const target = holding(x + width / 2, y + height / 2) ?? reference;
  const size = limitedSize(target, width, height);
  const top = within(y, target.y, bottom(target) - size.height);
  const inTarget = within(x, target.x, right(target) - size.width);
  // It may lie across the seam of two displays, but not where its title bar can't be taken hold of.
  const leftmost = Math.min(...workAreas.map((area) => area.x));
  const acrossDisplays = within(x, leftmost, Math.max(...workAreas.map(right)) - size.width);
  const isOnDisplay = holding(acrossDisplays + size.width / 2, top + 24) !== undefined;
  return rounded({ x: isOnDisplay ? acrossDisplays : inTarget, y: top, ...size });
}

export const isMisplaced = (now: Bounds, wanted: Bounds) =>
  (['x', 'y', 'width', 'height'] as const).some((key) => Math.abs(now[key] - wanted[key]) > TOLERANCE);

export function placeAiPopout(saved: Saved, desk: Desk, forceCenter: boolean): Bounds {
  if (!forceCenter && hasPlace(saved)) return clampAiPopoutBounds(saved, desk);
  const { reference: area } = desk;
  const size = { width: 465, height: Math.min(680, area.height - 40) };
  const centred = {
    x: area.x + (area.width - size.width) / 2,
    y: area.y + Math.max(20, (area.height - size.height) / 2),
  };
  const place = forceCenter ? null : besideCalendar(desk, size, ['right', 'left']);
  return clampAiPopoutBounds({ ...size, ...(place ?? centred) }, desk);
}

// ---- The chat's window stands where the user left it, as long as it can be taken hold of.

export function placeChatPopout(saved: Saved, desk: Desk): Bounds {
  const { reference: area } = desk;
  const { width = 0, height = 0 } = saved ?? {};
  const size = {
    width: width >= MIN_SIZE.width ? Math.min(width, area.width) : 420,
    height: height >= MIN_SIZE.height ? Math.min(height, area.height) : Math.min(650, area.height - 40),
  };
  const atTheRight = {
    x: right(area) - size.width - 28,
    y: area.y + Math.max(20, (area.height - size.height) / 2),
  };
  const place = hasPlace(saved) ? saved : (besideCalendar(desk, size, ['left', 'right']) ?? atTheRight);
  const bounds = rounded({ x: place.x, y: place.y, ...size });
  return isReachable(bounds, desk.workAreas)
    ? bounds
    : { ...bounds, x: right(area) - size.width - 24, y: area.y + 40 };
}
