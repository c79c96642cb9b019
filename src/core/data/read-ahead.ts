/** Reads all events in slices after the start, before a form or a key needs what they say, while the page takes input. */
import { rowsChanged } from '../app-events';
import { state } from '../state';
import type { CalendarEvent } from '../types';
import { forEachInSlices } from '../values/slices';
import { debounceCall } from './redraw';

type Steps = () => Iterable<() => unknown>;

/** Fewer changes are soon read when they are needed. */
const MANY_ROWS = 200;
const DELAY_MS = 600;

const readers: Steps[] = [];
/** For small steps that leave their result in a cache. */
export const readsAhead = (steps: Steps): void => void readers.push(steps);

/** They take a millisecond. */
const EVENTS_AT_ONCE = 20;
/** For what is kept of each event. */
export function* readEvents(read: (event: CalendarEvent) => unknown): Iterable<() => unknown> {
  // Rows may come and go between two steps.
  const events = [...state.events];
  for (let at = 0; at < events.length; at += EVENTS_AT_ONCE)
    yield () => {
      for (const event of events.slice(at, at + EVENTS_AT_ONCE)) read(event);
    };
}

/** A screen's lists are declared after what the books know, and are needed first. */
export function* allSteps() {
  for (const steps of readers.toReversed()) yield* steps();
}

let running: object | undefined;

function readAll(): Promise<void> {
  const run = {};
  running = run;
  return forEachInSlices(allSteps(), (step) => {
    if (run !== running) return false;
    step();
  });
}

/** After the start, a workspace's change or a long sync. Single changes are taken in by the views themselves. */
export function keepReadAhead(): void {
  const readSoon = () => debounceCall('readAhead', () => void readAll(), DELAY_MS);
  rowsChanged.on(({ table, ids }) => {
    if (table === 'cal_events' && (!ids || ids.length > MANY_ROWS)) readSoon();
  });
  readSoon();
}
