/** The data stamp that keys everything derived from the events and clients, and the pacing of redraws. */
import { redrawRequested } from '../app-events';
import { command } from '../command';
import { state } from '../state';

const page = globalThis as { _calMutRev?: number };
page._calMutRev ??= 1;

const dataRevision = () => page._calMutRev ?? 1;

export const bumpCalDataRev = command('bumpCalDataRev', () => {
  page._calMutRev = dataRevision() + 1;
});

/** Changes whenever a record may have changed: events, clients, revision. */
export const getPerfDataStamp = command(
  'getPerfDataStamp',
  () => `${state.events.length}:${state.clients.length}:${dataRevision()}`,
);

let pendingRedraw = 0;

/** Redraws the main window at once. Screens that read their rows through hooks redraw by themselves. */
export const renderAll = command('renderAll', () => {
  if (pendingRedraw) globalThis.cancelAnimationFrame?.(pendingRedraw);
  pendingRedraw = 0;
  bumpCalDataRev();
  redrawRequested.emit();
});

/** One full redraw at the next frame, however many changes ask for it. */
command('scheduleBackgroundRenderAll', () => {
  pendingRedraw ||= requestAnimationFrame(() => renderAll());
});

/** Runs work that the present screen doesn't need after the next paint. */
export const afterPaint = (run: () => void) => requestAnimationFrame(() => setTimeout(run));

const timers = new Map<string, ReturnType<typeof setTimeout>>();

/** Runs `fn` once, `delayMs` after the last call with the same key. */
export const debounceCall = command('_debounceCall', (key: string, fn: () => void, delayMs = 120) => {
  clearTimeout(timers.get(key));
  timers.set(
    key,
    setTimeout(() => {
      timers.delete(key);
      try {
        fn();
      } catch (error) {
        console.error(`[debounceCall:${key}]`, error);
      }
    }, delayMs),
  );
});
