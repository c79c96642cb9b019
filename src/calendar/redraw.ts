import { callSupplied } from '../core/command';

/** Redraws what shows the selected day and its period, without a change of the data. */
export function redrawCalendar() {
  callSupplied('renderCalendarGrid');
  callSupplied('renderSelectedDayPanel');
}

/** Where the window is too low for the whole month. */
export const revealSelectedDay = () =>
  document.querySelector('.day-cell.selected')?.scrollIntoView({ block: 'nearest' });
