import { command } from '../core/command';
import { state } from '../core/state';
import { focusQuickLine } from './phone/quick-line';
import { eventOpener } from './slots';

/** Starts a new job on a day: in the event window, or in the quick line while there is no such window. */
export const startNewEvent = command('startNewEvent', (date: string = state.selectedDate) => {
  state.selectedDate = date;
  if (eventOpener.isFilled) eventOpener(null, date);
  else focusQuickLine();
});
