import { viewerKey } from '../books/event-rules';
import { shownMonth } from '../calendar/views';
import { command } from '../core/command';
import { tableRevision } from '../core/derived';
import { hasFinancePermission } from '../core/rights';
import { state } from '../core/state';
import { today } from '../core/values/dates';
import { frameChanged } from '../shell/frame/use-frame';
import { currentTheme } from '../shell/look/themes';
import { isPhoneLayout } from '../ui';
import { computeStudioFigures, type StudioFigures } from './figures';

let figures: StudioFigures | undefined;
let renderKey = '';

/** None until the rows are loaded. */
export const shownFigures = () => figures;

export const renderStudioThemeWidgets = command('renderStudioThemeWidgets', () => {
  if (!currentTheme().studio || isPhoneLayout()) return;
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
  figures = computeStudioFigures();
  frameChanged.emit();
});

let isScheduled = false;

/** After the next paint: the calendar, which the user is looking at, doesn't wait for the sums. */
export function scheduleWidgets() {
  if (isScheduled) return;
  isScheduled = true;
  requestAnimationFrame(() =>
    setTimeout(() => {
      isScheduled = false;
      renderStudioThemeWidgets();
    }),
  );
}
