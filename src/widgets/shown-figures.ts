import { buildLedgersInSlices } from '../books/rules/ledger/ledgers';
import { viewerKey } from '../books/visibility';
import { shownMonth } from '../calendar/views';
import { command } from '../core/command';
import { tableRevision } from '../core/data/derived';
import { afterPaint } from '../core/data/redraw';
import { emitter } from '../core/emitter';
import { state } from '../core/state';
import { sameValue } from '../core/sync/merge/values';
import { hasFinancePermission } from '../core/user/rights';
import { today } from '../core/values/dates';
import { whenIdle } from '../core/values/slices';
import { frameChanged, useFrame } from '../shell/frame/use-frame';
import { currentTheme } from '../shell/look/themes';
import { isPhoneLayout, useEmitter } from '../ui';
import { computeStudioFigures, type StudioFigures } from './figures';

let figures: StudioFigures | undefined;
let renderKey = '';

/** The figures have changed, but none that the menu shows beside its entries. */
const figuresChanged = emitter();

export function useFigures(): void {
  useFrame();
  useEmitter(figuresChanged);
}

const countsOf = (shown: StudioFigures | undefined) =>
  [shown?.receivables, shown?.payables, shown?.unpaidBills].map((tally) => tally?.count).join();

/** None until the rows are loaded. */
export const shownFigures = () => figures;

const areShown = () => Boolean(currentTheme().studio) && !isPhoneLayout();

const renderStudioThemeWidgets = command('renderStudioThemeWidgets', () => {
  if (!areShown()) return;
  const key = [
    tableRevision('cal_events'),
    tableRevision('cal_clients'),
    state.events.length,
    shownMonth(),
    today(),
    viewerKey(),
    hasFinancePermission(),
  ].join('|');
  if (key === renderKey) return;
  renderKey = key;
  const before = figures;
  figures = computeStudioFigures();
  if (countsOf(figures) !== countsOf(before)) frameChanged.emit();
  else if (!sameValue(figures, before)) figuresChanged.emit();
});

let isScheduled = false;

function draw() {
  isScheduled = false;
  renderStudioThemeWidgets();
}

async function drawAtStart() {
  if (areShown() && hasFinancePermission()) await buildLedgersInSlices();
  draw();
}

/**
 * After the next paint: the calendar, which the user is looking at, doesn't wait for the sums. At the start, which
 * reads the books of all parties, no click waits for them.
 */
export function scheduleWidgets() {
  if (isScheduled) return;
  isScheduled = true;
  if (figures) afterPaint(draw);
  else whenIdle(() => void drawAtStart());
}
