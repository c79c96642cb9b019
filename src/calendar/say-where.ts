import { readable } from '../books/readable';
import { isKeptOffCalendar } from '../books/visibility';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { getEventsForDate } from './date-index';
import { visitOf } from './visit';

/** Whoever saves a job while a search or a filter hides it would think that it is lost. */
export function sayWhereHidden(event: CalendarEvent): void {
  const isFiltered = state.searchQuery.trim() || state.scopeFilter !== 'all';
  const { start_date: day } = visitOf(event);
  if (!isFiltered || isKeptOffCalendar(event) || getEventsForDate(day).some(({ id }) => id === event.id))
    return;
  const [, month, date] = day.split('-').map(Number);
  showToast(
    `🔍 '${readable(event).title}' 일정은 ${month}월 ${date}일에 있습니다. 지금의 검색·필터를 해제하면 달력에 보입니다.`,
    'warn',
  );
}
