import { state } from '../core/state';
import { addDays } from '../core/values/dates';
import { redrawDayPanel, redrawGrid } from './slots';
import { showSelectedMonth } from './views';

/** Redraws what shows the selected day and its period, without a change of the data. */
export function redrawCalendar() {
  redrawGrid();
  redrawDayPanel();
}

/** Where the window is too low for the whole month. */
export const revealSelectedDay = () =>
  document.querySelector('.day-cell.selected')?.scrollIntoView({ block: 'nearest' });

/** Selects an earlier or a later day; the month shown follows it. */
export function stepDay(days: number) {
  state.selectedDate = addDays(state.selectedDate, days);
  showSelectedMonth();
  redrawCalendar();
  revealSelectedDay();
}
