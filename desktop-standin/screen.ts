/** The displays on the desk and the mouse between them. */
import { EventEmitter } from 'node:events';
import { needsReady } from './app';
import { makeEvent } from './event';

type Rectangle = Electron.Rectangle;
type Point = Electron.Point;

export interface DisplaySettings {
  bounds: Rectangle;
  /** What the task bar leaves free; its 40 pixels at the bottom are taken when this is left out. */
  workArea?: Rectangle;
  scaleFactor?: number;
}

function makeDisplay(
  { bounds, workArea, scaleFactor = 1 }: DisplaySettings,
  index: number,
): Electron.Display {
  // A display of 1920 by 1080 leaves 1920 by 1040, starting at the same corner.
  const free = workArea ?? { ...bounds, height: bounds.height - 40 };
  // The id follows from the place in the list, so a display that keeps its place keeps its id when
  // changeDisplays builds everything anew.
  return {
    id: index + 1,
    label: `Display ${index + 1}`,
    bounds,
    workArea: free,
    size: { width: bounds.width, height: bounds.height },
    workAreaSize: { width: free.width, height: free.height },
    scaleFactor,
    nativeOrigin: { x: bounds.x, y: bounds.y },
    rotation: 0,
    internal: false,
    detected: true,
    monochrome: false,
    colorDepth: 24,
    colorSpace: '',
    depthPerComponent: 8,
    displayFrequency: 60,
    touchSupport: 'unknown',
    accelerometerSupport: 'unknown',
    maximumCursorSize: { width: 0, height: 0 },
  };
}

let displays = [makeDisplay({ bounds: { x: 0, y: 0, width: 1920, height: 1080 } }, 0)];
let cursor: Point = { x: 0, y: 0 };

/**
 * How far a point lies outside a stretch on one axis, and 0 within it or on either edge. For a
 * stretch from 0 of length 1920, 2000 gives 80, -30 gives 30 and 1920 gives 0.
 */
const gap = (at: number, from: number, length: number) => Math.max(from - at, 0, at - (from + length));
const distance = ({ x, y }: Point, { bounds }: Electron.Display) =>
  Math.hypot(gap(x, bounds.x, bounds.width), gap(y, bounds.y, bounds.height));
/**
 * Each side is held at 0 or more before multiplying: two rectangles apart on both axes would
 * otherwise give two negatives and so a positive area.
 */
const overlap = (a: Rectangle, b: Rectangle) =>
  Math.max(0, Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)) *
  Math.max(0, Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y));

/**
 * On equal distance the display earlier in the list wins. The list must not be empty, as reduce
 * has no starting value here.
 */
const getDisplayNearestPoint = (point: Point) =>
  displays.reduce((best, each) => (distance(point, each) < distance(point, best) ? each : best));

const getters = {
  getAllDisplays: () => displays,
  getPrimaryDisplay: () => displays[0]!,
  getCursorScreenPoint: () => cursor,
  getDisplayNearestPoint,
  getDisplayMatching(area: Rectangle) {
    const best = displays.reduce((found, each) =>
      overlap(area, each.bounds) > overlap(area, found.bounds) ? each : found,
    );
    if (overlap(area, best.bounds) > 0) return best;
    // An area that touches no display is judged by its centre.
    return getDisplayNearestPoint({ x: area.x + area.width / 2, y: area.y + area.height / 2 });
  },
} satisfies Partial<Electron.Screen>;

export const screen = Object.assign(new EventEmitter(), getters);
// Callers from outside get every getter behind the readiness check. The getters call each other
// directly, so one question is checked once.
for (const [name, get] of Object.entries(getters)) {
  (screen as unknown as Record<string, unknown>)[name] = (...args: never[]) => {
    needsReady('screen');
    return (get as (...args: never[]) => unknown)(...args);
  };
}

export function moveCursor(to: Point): void {
  cursor = to;
}

/** Displays are plugged in, taken away or given another size, as their place in the list says. */
export function changeDisplays(settings: DisplaySettings[]): void {
  const before = displays;
  // The new list is in place before the first event goes out, so a listener that asks for the
  // displays gets the new ones.
  displays = settings.map(makeDisplay);
  for (const [index, display] of displays.entries()) {
    const old = before[index];
    if (!old) {
      screen.emit('display-added', makeEvent(), display);
      continue;
    }
    // The rectangles may be new objects with the old numbers, so they are compared as text and not
    // by identity.
    const changed = (['bounds', 'workArea', 'scaleFactor'] as const).filter(
      (metric) => JSON.stringify(old[metric]) !== JSON.stringify(display[metric]),
    );
    if (changed.length) screen.emit('display-metrics-changed', makeEvent(), display, changed);
  }
  // Going from three displays to one reports the old second and third as removed.
  for (const display of before.slice(displays.length)) screen.emit('display-removed', makeEvent(), display);
}
