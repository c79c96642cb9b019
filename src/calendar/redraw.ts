import { redrawDayPanel, redrawGrid } from './slots';

/** Redraws what shows the selected day and its period, without a change of the data. */
export function redrawCalendar() {
  redrawGrid();
  redrawDayPanel();
}

/** Where the window is too low for the whole month. */
export const revealSelectedDay = () =>
  document.querySelector('.day-cell.selected')?.scrollIntoView({ block: 'nearest' });
