/** Where the main window stands and how large it is: the rules, in whole screen pixels. */
import type { Bounds } from '../config-types';

export const MIN_SIZE = { width: 540, height: 560 };
export const MINI_MIN_SIZE = { width: 360, height: 480 };
const MINI_WIDTH = 430;
/** How far a window may miss the work area's size and still count as filling it. */
const TOLERANCE = 40;

interface Size {
  width: number;
  height: number;
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

const capped = (area: Size, width: number, height: number, share = { width: 0.82, height: 0.82 }): Size => ({
  width: Math.min(width, Math.round(area.width * share.width)),
  height: Math.min(height, Math.round(area.height * share.height)),
});

const centred = (area: Bounds, { width, height }: Size): Bounds => ({
  x: Math.round(area.x + (area.width - width) / 2),
  y: Math.round(area.y + (area.height - height) / 2),
  width,
  height,
});

export const defaultBounds = (area: Bounds): Bounds => centred(area, capped(area, 1220, 840));

/** The title bar can be taken hold of: its middle lies on a screen, not above it and not at its foot. */
export function isReachable({ x, y, width }: Bounds, workAreas: Bounds[]): boolean {
  const middle = x + Math.round(width / 2);
  return workAreas.some(
    (area) =>
      middle >= area.x && middle <= area.x + area.width && y >= area.y - 20 && y <= area.y + area.height - 60,
  );
}

/** The window's place at a start: the saved one, on the screen where it was, unless nobody could reach it. */
export function placeAtStart(saved: Partial<Bounds>, area: Bounds, workAreas: Bounds[]): Bounds {
  const hasSize = isNumber(saved.width) && isNumber(saved.height);
  const wanted = hasSize ? (saved as Size) : capped(area, 1220, 840);
  const size = {
    width: Math.max(MIN_SIZE.width, Math.min(wanted.width, area.width)),
    height: Math.max(MIN_SIZE.height, Math.min(wanted.height, area.height)),
  };
  const middle = centred(area, size);
  // The mini widget was narrower than the calendar may be: it grows into the screen, not out of it.
  const inside = (at: number, start: number, room: number, before: number, now: number) =>
    now > before ? Math.min(at, Math.max(start, start + room - now)) : at;
  const place = {
    ...size,
    x: isNumber(saved.x) ? inside(saved.x, area.x, area.width, wanted.width, size.width) : middle.x,
    y: isNumber(saved.y) ? inside(saved.y, area.y, area.height, wanted.height, size.height) : middle.y,
  };
  return isReachable(place, workAreas) ? place : centred(area, capped(area, 1240, 850));
}

export const fillsWorkArea = (window: Size, area: Size) =>
  Math.abs(window.width - area.width) <= TOLERANCE && Math.abs(window.height - area.height) <= TOLERANCE;

/** Only such a window is worth going back to. */
export const isClearlySmaller = (window: Size, area: Size) =>
  window.width < area.width - TOLERANCE && window.height < area.height - TOLERANCE;

/** Where a window that filled the work area goes back to. */
export function restoredBounds(remembered: Bounds | null, area: Bounds): Bounds {
  if (remembered && isClearlySmaller(remembered, area) && remembered.x >= area.x - TOLERANCE)
    return remembered;
  return centred(area, capped(area, 1220, 840, { width: 0.8, height: 0.82 }));
}

/** Makes room for a large dialog without leaving the screen; null when the window is large enough. */
export function grownBounds(window: Bounds, wanted: Partial<Size>, area: Bounds): Bounds | null {
  const grow = (now: number, asked: number | undefined, most: number) =>
    Math.max(now, Math.min(Math.round(Number(asked)) || now, most));
  const width = grow(window.width, wanted.width, area.width);
  const height = grow(window.height, wanted.height, area.height);
  if (width === window.width && height === window.height) return null;
  return {
    x: Math.max(area.x, Math.min(window.x, area.x + area.width - width)),
    y: Math.max(area.y, Math.min(window.y, area.y + area.height - height)),
    width,
    height,
  };
}

/** The narrow calendar at the right edge of the screen. */
export function miniWidgetBounds(window: Bounds, area: Bounds): Bounds {
  const height = Math.min(Math.max(window.height, 700), area.height - 20);
  return {
    x: Math.max(area.x, area.x + area.width - MINI_WIDTH - 16),
    y: Math.max(area.y, Math.min(window.y, area.y + area.height - height)),
    width: MINI_WIDTH,
    height,
  };
}

export const opacityFrom = (value: unknown) => Math.max(0.2, Math.min(Number(value) || 0.92, 1));
