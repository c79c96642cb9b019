import { redrawRequested, userChanged } from '../core/app-events';
import { type CalendarView, calendarView } from '../core/state';
import { useEmitter, useObservable, useRows } from '../ui';
import { weatherChanged } from './weather';

/** Redraws with whatever a day of the calendar is drawn from. */
export function useCalendar(): CalendarView {
  useRows('cal_events', 'cal_users', 'cal_clients');
  useEmitter(userChanged, weatherChanged, redrawRequested);
  return useObservable(calendarView);
}
