/** Reads all events in slices after the start, before a form or a key needs what they say, while the page takes input. */
import { rowsChanged } from '../app-events';
import { forEachInSlices } from '../values/slices';
import { debounceCall } from './redraw';

type Steps = () => Iterable<() => unknown>;

/** Fewer changes are soon read when they are needed. */
const MANY_ROWS = 200;
const DELAY_MS = 600;

const readers: Steps[] = [];
/** For small steps that leave their result in a cache. Whatever was declared first is read first. */
export const readsAhead = (steps: Steps): void => void readers.push(steps);

function* allSteps() {
  for (const steps of readers) yield* steps();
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
