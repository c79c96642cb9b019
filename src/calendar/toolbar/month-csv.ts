/*
 * Writes the displayed month to a CSV file, one row for each event on each day. The command takes
 * the month's days, rowsOfDay turns each into rows through the calendar's own date index, and
 * HEADER goes on top.
 */
import { copyable } from '../../books/readable';
import { timeSpanOf } from '../../books/recurrence';
import { command } from '../../core/command';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { weekdayOf } from '../../core/values/dates';
import { getKoreanHolidayName } from '../../core/values/holidays';
import { downloadCsv, toCsv } from '../../ui/files/csv';
import { getEventsForDate } from '../date-index';
import { daysOf, shownMonth } from '../views';

/**
 * The order must match the ten cells that rowsOfDay builds, in its holiday row too.
 */
const HEADER = [
  '날짜',
  '요일',
  '공휴일',
  '구분',
  '분류',
  '완료여부',
  '시간',
  '일정 제목',
  '담당자',
  '상세 메모',
];

function rowsOfDay(date: string): string[][] {
  const holiday = getKoreanHolidayName(date) ?? '';
  const day = [date, weekdayOf(date), holiday];
  const events = getEventsForDate(date).map((event) => copyable(event));
  // A holiday without events still gets a row; an ordinary empty day gets none.
  if (!events.length && holiday) return [[...day, '-', '-', '-', '-', `[공휴일] ${holiday}`, '-', '']];
  return events.map((event) => [
    ...day,
    event.scope === 'shared' ? '공용일정' : '개인일정',
    event.category || '업무',
    event.is_done ? '완료' : '진행중',
    timeSpanOf(event),
    event.title,
    event.owner_name ?? '',
    (event.description ?? '').replace(/\r?\n/g, ' '),
  ]);
}

/** The displayed month as the calendar shows it: the scope filter and the search text apply. */
export const exportCurrentMonthCsv = command('exportCurrentMonthCsv', () => {
  const month = shownMonth();
  // The month view also holds days of the neighbouring months, which the prefix removes.
  const days = daysOf('month', month, state.selectedDate).filter((date) => date.startsWith(month));
  downloadCsv(`누브라 AI 비서_일정표_${month}.csv`, toCsv([HEADER, ...days.flatMap(rowsOfDay)]));
  showToast(
    `📊 ${state.currentYear}년 ${state.currentMonth + 1}월 일정표 엑셀(CSV) 파일이 저장되었습니다!`,
    'success',
  );
});
