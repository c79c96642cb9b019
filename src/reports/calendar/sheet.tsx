/** The calendar's present view as one landscape page. */

import { getQuoteSupplierConfig } from '../../books/profile';
import { copyable } from '../../books/readable';
import { isRecurring, occurrenceOn } from '../../books/recurrence';
import { looksDone } from '../../books/rules/classify';
import { titleWithoutTag } from '../../books/rules/ledger/details';
import { memoWithoutCosts } from '../../books/visibility';
import { getEventsForDate } from '../../calendar/date-index';
import { shownMonth } from '../../calendar/views';
import { command } from '../../core/command';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { safeColor } from '../../core/values/colors';
import { today } from '../../core/values/dates';
import { getKoreanHolidayName } from '../../core/values/holidays';
import { firstCharacters } from '../../output/names';
import { shareHtmlAsKakaoPdf } from '../../output/share-pdf';
import { cx, documentHtml, HeadRow, lastDocument } from '../../ui';
import { sheetPeriod } from './period';
import css from './sheet.css?inline';

interface Day {
  date: string;
  label: string;
  /**
   * Can be true only in the month view. Such a day is drawn with its events, but they are left out
   * of the totals in the heading.
   */
  isOutside: boolean;
  events: CalendarEvent[];
}

/**
 * Sunday comes first, so the days handed to `Grid` must start on a Sunday or they land under the
 * wrong heading.
 */
const HEADINGS = ['일 (SUN)', '월 (MON)', '화 (TUE)', '수 (WED)', '목 (THU)', '금 (FRI)', '토 (SAT)'];
const SCOPE_LABELS: Record<string, string> = { shared: '직원 공용일정', personal: '내 개인일정' };

/** By the number of weeks. The sheet's CSS has the cell heights that hold them. */
const EVENTS_PER_CELL: Record<number, number> = { 1: 14, 2: 14, 5: 7, 6: 6 };
/** How many lines of larger letters a day of a month has room for. */
const LARGE_LINES: Record<number, number> = { 5: 6, 6: 5 };

function cleanTitle(event: CalendarEvent): string {
  const { title } = copyable(event);
  // A title that is nothing but a tag would come out empty, so it is then kept whole.
  return titleWithoutTag(title) || title;
}

/** Six digits, so that an alpha can follow. */
function colorOf(event: CalendarEvent): string {
  const color = safeColor(event.color, '#2563eb');
  // A length of 4 is `#` and three digits. Each digit is doubled and `#` isn't matched, so `#abc`
  // becomes `#aabbcc`. `EventLine` appends `16` to it, a tint of about 9% (22 of 255).
  return color.length === 4 ? color.replace(/\w/g, '$&$&') : color;
}

function EventLine({ event, date }: { event: CalendarEvent; date: string }) {
  // Asked for this date, so that each visit of a repeating event can have its own tick.
  const isDone = looksDone(event, date);
  const title = cleanTitle(event);
  const client = event.client_name?.trim();
  const color = colorOf(event);
  // Parts that don't apply are falsy and drop out before joining. The client is added in brackets
  // only where the title doesn't name it already.
  const parts = [
    isDone && '✓',
    !event.all_day && event.start_time,
    client && !title.includes(client) && `[${client}]`,
    title,
  ];
  return (
    <div class={cx('event', isDone && 'done')} style={{ borderLeftColor: color, background: `${color}16` }}>
      {parts.filter(Boolean).join(' ')}
    </div>
  );
}

interface CellProps {
  day: Day;
  /**
   * Events beyond this are only counted: with a limit of 7, a day of 9 shows seven lines and then
   * a line for the other 2.
   */
  limit: number;
  /** There is room for two lines per event. */
  wraps: boolean;
}

function Cell({ day: { date, label, isOutside, events }, limit, wraps }: CellProps) {
  const holiday = getKoreanHolidayName(date);
  const isToday = date === today();
  return (
    <td class={cx(isOutside && 'outside', isToday && 'today', holiday && 'holiday')}>
      <div class={cx('cell', wraps && 'wraps')}>
        <div class="cell-head">
          <b>{label}</b>
          <span class="holiday-name">{holiday}</span>
          {isToday ? <span class="today-tag">오늘</span> : events.length > 0 && <span>{events.length}</span>}
        </div>
        {events.slice(0, limit).map((event) => (
          <EventLine key={event.id} event={event} date={date} />
        ))}
        {events.length > limit && <div class="more">{`+ ${events.length - limit}건 더보기`}</div>}
      </div>
    </td>
  );
}

function Grid({ days }: { days: Day[] }) {
  // Needs whole weeks: 35 days give 5 slices of 7. The number of weeks also has to be a key of
  // `EVENTS_PER_CELL`, which is read below without a fallback.
  const weeks = Array.from({ length: days.length / 7 }, (_, week) => days.slice(week * 7, week * 7 + 7));
  const lines = LARGE_LINES[weeks.length] ?? 0;
  // One crowded day makes the letters small on the whole sheet. Five weeks have 6 lines: with at
  // most 6 events on every day the grid is large, and days of up to 3 events may wrap, as 3 × 2
  // fits. One day of 7 ends both. Sheets of one or two weeks have no entry, so they are large only
  // when empty.
  const isLarge = days.every(({ events }) => events.length <= lines);
  return (
    <table class={cx(`grid weeks-${weeks.length}`, isLarge && 'large')}>
      <HeadRow heads={HEADINGS} />
      <tbody>
        {weeks.map((week, index) => (
          <tr key={index}>
            {week.map((day) => (
              <Cell
                key={day.date}
                day={day}
                limit={EVENTS_PER_CELL[weeks.length]!}
                wraps={isLarge && day.events.length * 2 <= lines}
              />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * Used when the period is a single day. Unlike a grid cell it has no limit and lists every event.
 * Costs are taken out of the memo before it is cut to 90 characters.
 */
const DayList = ({ events }: { events: CalendarEvent[] }) => (
  <table class="day-list">
    <HeadRow heads={['No', '시간', '거래처', '일정 내용', '메모']} />
    <tbody>
      {events.map((event, index) => (
        <tr key={event.id}>
          <td class="center">{index + 1}</td>
          <td class="center">{event.all_day ? '종일' : event.start_time}</td>
          <td>{event.client_name || '-'}</td>
          <td>
            <i style={{ background: colorOf(event) }} />
            {looksDone(event) && '✓ '}
            <b>{cleanTitle(event)}</b>
            {event.location && <small>{` [${event.location}]`}</small>}
          </td>
          <td>{firstCharacters(memoWithoutCosts(copyable(event).description), 90)}</td>
        </tr>
      ))}
      {!events.length && (
        <tr>
          <td class="center" colSpan={5}>
            등록된 일정이 없습니다.
          </td>
        </tr>
      )}
    </tbody>
  </table>
);

const buildMonthlyCalendarPrintHtml = command('buildMonthlyCalendarPrintHtml', () => {
  // Without a selected day the sheet is built around today. What is left in `period` is the list
  // of days.
  const { month, label, slug, ...period } = sheetPeriod(
    state.viewMode,
    shownMonth(),
    state.selectedDate || today(),
  );
  // Outside the month view `month` is undefined, so the label names the month as well: the fifth
  // of March reads `5` in a month and `3/5` in a week.
  const days = period.days.map(
    (date): Day => ({
      date,
      label: `${month ? '' : `${Number(date.slice(5, 7))}/`}${Number(date.slice(8))}`,
      isOutside: month !== undefined && !date.startsWith(month),
      events: getEventsForDate(date),
    }),
  );
  const profile = getQuoteSupplierConfig();
  const company = (profile.companyName || state.workspaceName || '캘린더 일정표').trim();
  // The footer puts its own `TEL` before the number, so a leading `T.` or `Tel:` is dropped here.
  // Letters with no separator after them stay.
  const phone = profile.telFax.replace(/^t(el)?[.:\s]+/i, '').trim();
  const search = state.searchQuery.trim();
  // A job of several days is one job, as on the screen. One that repeats is done on each visit.
  const events = days.flatMap(({ date, isOutside, events }) =>
    isOutside
      ? []
      : events.map((event) => ({
          id: event.id,
          visit: isRecurring(event) ? occurrenceOn(event, date).start_date : '',
        })),
  );
  // Counts distinct events, so a job that appears on three days is 1.
  const total = new Set(events.map(({ id }) => id)).size;
  // The visit is the start of the occurrence, and empty for what doesn't repeat. One three-day job
  // and one event that repeats four times give a total of 2 and 5 visits. The heading names the
  // visits only when they exceed the total.
  const visits = new Set(events.map(({ id, visit }) => id + visit)).size;
  const sheet = (
    <div class="cal-pdf-sheet">
      <header>
        <span class="pill company">{company}</span>
        <h1>📅 {label}</h1>
        <span class="pill">
          {SCOPE_LABELS[state.scopeFilter] ?? '전체 보기'}
          {search && ` · 검색: ${search}`}
        </span>
        <span class="pill">
          총 {total}건{visits > total && ` (반복 포함 ${visits}회)`}
        </span>
        <span>출력일: {today()}</span>
      </header>
      {days.length === 1 ? <DayList events={days[0]!.events} /> : <Grid days={days} />}
      <footer>
        <span>
          {company}
          {phone && ` · TEL ${phone}`}
        </span>
        <span>일정표 PDF 자동 생성 · {today()}</span>
      </footer>
    </div>
  );
  // The styles go in with the markup, so the page doesn't depend on the app's own.
  return {
    html: documentHtml(sheet, { title: `${company} ${label}`, landscape: true, css }),
    fileName: `${company}_${slug}`,
  };
});

export const shareMonthlyCalendarKakaoPdf = command('shareMonthlyCalendarKakaoPdf', () => {
  // Built anew from the present view, filter and search, so the PDF doesn't need an earlier
  // preview.
  const { html, fileName } = buildMonthlyCalendarPrintHtml();
  // Recorded before sharing starts, so it remains the last document even if sharing fails.
  lastDocument.set({ html, title: fileName });
  const coverMsg = `안녕하세요! [${fileName}] 일정표 PDF 전달드립니다.`;
  // The page was built as landscape too; both settings have to agree.
  return shareHtmlAsKakaoPdf(html, fileName, { landscape: true, coverMsg });
});
