/*
 * Plugs the studio figures into the shell as three regions, count pills for the menu and a start
 * step that keeps them current. News only schedules a computation; the pills read the last
 * finished snapshot.
 */
import './widgets.css';
import { dayChanged, rowsChanged, userChanged } from '../core/app-events';
import { calendarView } from '../core/state';
import type { Feature } from '../shell/feature';
import { frameChanged } from '../shell/frame/use-frame';
import { CommandColumn } from './command-column';
import { countOf } from './parts';
import { scheduleWidgets } from './shown-figures';
import { BriefingCard, KpiBar } from './summary';

function followTheCalendar() {
  // News in quick succession ends in one draw, as scheduleWidgets ignores calls while one is
  // pending. That draw may itself emit frameChanged; the pass this causes stops at the unchanged
  // render key.
  for (const news of [calendarView, rowsChanged, userChanged, dayChanged, frameChanged]) {
    news.on(scheduleWidgets);
  }
  scheduleWidgets();
}

/** The figures around the calendar in the three studio layouts. */
export const widgets: Feature = {
  name: 'widgets',
  regions: { 'left-column': CommandColumn, 'above-calendar': KpiBar, 'above-day': BriefingCard },
  menuPills: {
    // Read anew at each call, and 0 before the first figures. A count shown here must also be in
    // countsOf, or its change wouldn't redraw the frame.
    settlement: () => `${countOf('receivables')}건`,
    purchase: () => `${countOf('payables')}건`,
    giro: () => `${countOf('unpaidBills')}건`,
  },
  start: [followTheCalendar],
};
