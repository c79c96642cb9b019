/*
 * Offers steps to the previous or next day that matches the search, beyond the days on the grid. A
 * button calls showNextFoundDay, which selects the day that nextFoundDay returns or shows a toast
 * when there is none.
 */
import { searchTest } from '../../books/search';
import { getWorkItems } from '../../books/work-items';
import { calendarView, state } from '../../core/state';
import { showToast } from '../../core/toast';
import { monthOf } from '../../core/values/dates';
import { quietEmoji, SmallButton, useObservable } from '../../ui';
import { datedMonths, eventsDatedIn, shownEventsOf } from '../date-index';
import { revealSelectedDay, showDay } from '../views';

/** The nearest day before (-1) or after (1) the selected one on which something begins that is searched for. */
function nextFoundDay(direction: -1 | 1): string | undefined {
  const { selectedDate, searchQuery } = state;
  const isFound = searchTest(searchQuery);
  const isAhead = (day: string, from: string) => (direction < 0 ? day < from : day > from);
  const months = datedMonths();
  // The first hit ends the search, so months must come nearest first: latest first going back,
  // reversed going forward.
  for (const month of direction < 0 ? months : months.reverse()) {
    // The selected month itself is kept, since it may have matches on either side of the selected
    // day.
    if (isAhead(monthOf(selectedDate), month)) continue;
    const days = eventsDatedIn(month).flatMap((event) =>
      monthOf(event.start_date) === month && isAhead(event.start_date, selectedDate) && isFound(event)
        ? event.start_date
        : [],
    );
    // Dates as YYYY-MM-DD sort correctly as text.
    const nearestFirst = [...new Set(days)].sort();
    if (direction < 0) nearestFirst.reverse();
    // A match may be hidden by the calendar's filters, so a day without shown events is skipped.
    const day = nearestFirst.find((day) => shownEventsOf(day).length);
    if (day) return day;
  }
  return undefined;
}

function showNextFoundDay(direction: -1 | 1) {
  const day = nextFoundDay(direction);
  if (!day)
    return showToast(
      `🔍 '${state.searchQuery.trim()}' 일정이 이 날 ${direction < 0 ? '이전' : '이후'}에는 없습니다.`,
      'info',
    );
  showDay(day);
  revealSelectedDay();
}

/** The grid shows what is found in its own days: the job that a customer calls about may be last year's. */
export function SearchSteps() {
  const { searchQuery } = useObservable(calendarView);
  const query = searchQuery.trim();
  // The name of a work item is a pill's filter, not a customer search.
  if (!query || getWorkItems().some(({ name }) => name === query)) return null;
  return (
    <div id="search-steps">
      <span class="truncate">{quietEmoji(`🔍 '${query}' 다른 날짜에서 찾기`)}</span>
      <SmallButton onClick={() => showNextFoundDay(-1)}>◀ 이전 일정</SmallButton>
      <SmallButton onClick={() => showNextFoundDay(1)}>다음 일정 ▶</SmallButton>
    </div>
  );
}
