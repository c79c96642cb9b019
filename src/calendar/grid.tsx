/*
 * Draws the days as cells with their pills, and turns clicks, keys, drags and swipes on them into
 * calls to the rest of the calendar. Board gathers the view, the dates and the layout into one
 * GridView, from which dayViewsOf makes the days, unless firstPicture still supplies them. The
 * handlers sit on the grid element alone and find the day and the job through the data-date and
 * data-event-id that the cells and pills carry. They share the selected day in state.selectedDate,
 * and the two touch handlers share the finger that came down.
 */
import { useLayoutEffect } from 'preact/hooks';
import { state } from '../core/state';
import { today, WEEKDAYS } from '../core/values/dates';
import { clamp } from '../core/values/numbers';
import { cx, EmojiIcon, isPhoneLayout, observable, quietEmoji, useObservable, usePhoneLayout } from '../ui';
import { moveEventToDate } from './actions/move-event';
import { narrowFreeWeekend, resetColumns, startColumnDrag } from './column-widths';
import {
  type DayView,
  dayViewsOf,
  type GridView,
  isSameDayView,
  type PillView,
  withoutTag,
} from './day-view';
import { DdayBadge } from './dday';
import { openEventModal } from './event-modal/open';
import { firstPicture } from './first-picture';
import { followHeight, monthRoom } from './month-room';
import { openMobileDaySheet } from './phone/day-sheet';
import { listDrawer } from './redraw-list';
import { Countdown } from './toolbar/countdown';
import { MonthStatsBar } from './toolbar/month-bar';
import { SearchSteps } from './toolbar/search-steps';
import { Toolbar } from './toolbar/toolbar';
import { useCalendar } from './use-calendar';
import { movePeriod, shownMonth, stepDay } from './views';
import { WeatherChip } from './weather';

/** Narrow columns show the name without its leading tag. */
function PillTitle({ title, client }: Pick<PillView, 'title' | 'client'>) {
  // The last occurrence counts because the tag may hold the same word: if '[간판] 간판' has the name
  // '간판', the cut falls after the tag and not inside it. A client's name is cut off by its length,
  // so the name has to begin with it.
  const name = withoutTag(title);
  return (
    <span class="pill-text">
      {name !== title && <span class="pill-kind">{title.slice(0, title.lastIndexOf(name))}</span>}
      <span class="pill-name">
        {client || name}
        {client && <span class="pill-work">{name.slice(client.length)}</span>}
      </span>
    </span>
  );
}

/**
 * The id on the outer element is what pillAt reads for clicks and drags. Marks are split by code
 * point and each serves as its own key, so a pill should not carry the same mark twice.
 */
const EventPill = ({ pill }: { pill: PillView }) => (
  <div
    class={cx(
      'event-pill',
      pill.ink,
      pill.done && 'done',
      pill.starred && 'starred',
      pill.long && 'long-name',
    )}
    style={`--event:${pill.color}`}
    title={pill.tooltip}
    data-event-id={pill.id}
    draggable
  >
    <div class="pill-row">
      {pill.done && (
        <span class="pill-tag">
          ✓<span class="wide-only">완료</span>
        </span>
      )}
      {pill.starred && <span class="pill-tag">⭐</span>}
      {pill.dday && <DdayBadge label={pill.dday} urgent={pill.urgent} />}
      {pill.marks &&
        [...pill.marks].map((emoji) => (
          <span key={emoji} class="pill-tag">
            <EmojiIcon emoji={emoji} />
          </span>
        ))}
      <span class="pill-title">
        {pill.time && <time>{pill.time} </time>}
        <PillTitle title={pill.title} client={pill.client} />
      </span>
      {pill.badge && <span class="pill-tag wide-only">{pill.badge}</span>}
    </div>
    {pill.memo && <div class="pill-memo">{quietEmoji(`📝 ${pill.memo}`)}</div>}
  </div>
);

/** The weekday stands above the column too. */
function DayNumber({ label }: Pick<DayView, 'label'>) {
  // A label without a space has no second part, and then only the date is drawn.
  const [date, weekday] = label.split(' ');
  return (
    <span class="day-number">
      {date}
      {weekday && <span class="day-weekday"> {weekday}</span>}
    </span>
  );
}

function DayCell({ day }: { day: DayView }) {
  // Jobs without a pill of their own: 8 jobs with 5 pills give '+3'. This comes before the note
  // for today, which in turn comes before the plain count, so a cell shows one of the three at
  // most.
  const more = day.count - day.pills.length;
  return (
    <div
      class={cx(
        'day-cell',
        day.otherMonth && 'other-month',
        day.today && 'today',
        day.selected && 'selected',
        day.weekday === 0 && 'sun',
        day.weekday === 6 && 'sat',
        day.holiday && 'holiday',
        day.longNames && 'long-names',
      )}
      data-date={day.date}
      style={`--pills:${clamp(day.pills.length, 1, 5)}`}
    >
      <div class="day-body">
        <div class="day-head">
          <DayNumber label={day.label} />
          {day.holiday && (
            <span class="day-holiday" title={day.holiday}>
              {day.holiday}
            </span>
          )}
          <WeatherChip date={day.date} />
          {more > 0 ? (
            <span class="day-more">+{more}</span>
          ) : day.today ? (
            <span class="day-note">오늘</span>
          ) : (
            day.count > 0 && <span class="day-note">{day.count}건</span>
          )}
        </div>
        {day.pills.map((pill) => (
          <EventPill key={pill.id} pill={pill} />
        ))}
      </div>
    </div>
  );
}

const cellsOf = listDrawer(isSameDayView, (day: DayView) => <DayCell day={day} />);

// --- What a pointer does on the grid ---

const cellAt = (event: Event) => (event.target as Element).closest<HTMLElement>('.day-cell');
/**
 * The target is the innermost element that was hit, so the search climbs from there. On a free
 * spot of a cell it finds no pill, while cellAt still finds the day.
 */
const pillAt = (event: Event) => (event.target as Element).closest<HTMLElement>('.event-pill');

/**
 * On a phone a tap on a pill opens the sheet of its day, not the job. A click outside the cells
 * leaves the selection alone.
 */
function onClick(event: MouseEvent) {
  const date = cellAt(event)?.dataset.date;
  if (!date) return;
  const eventId = pillAt(event)?.dataset.eventId;
  state.selectedDate = date;
  if (isPhoneLayout()) openMobileDaySheet(date);
  else if (eventId) openEventModal(eventId, date);
}

function onDoubleClick(event: MouseEvent) {
  const date = cellAt(event)?.dataset.date;
  if (!date) return;
  state.selectedDate = date;
  openEventModal(null, date);
}

/**
 * Up and down go by 7 because a row of the grid is a week.
 */
const DAYS_OF_KEY: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };

function onKeyDown(event: KeyboardEvent) {
  const days = DAYS_OF_KEY[event.key];
  // Combinations with Alt, Ctrl or Meta stay with the browser and the app's shortcuts. Other keys
  // leave before preventDefault too, so Tab still moves on from the grid, while the arrows no
  // longer scroll the page.
  if (event.altKey || event.ctrlKey || event.metaKey || !(days || event.key === 'Enter')) return;
  event.preventDefault();
  if (days) stepDay(days);
  else openEventModal(null, state.selectedDate);
}

/** The day from which a pill is dragged: a series shows one on each of its days. */
const DRAGGED_DAY = 'application/x-calendar-day';

function onDragStart(event: DragEvent) {
  const id = pillAt(event)?.dataset.eventId;
  if (!id || !event.dataTransfer) return;
  event.stopPropagation();
  event.dataTransfer.setData('text/plain', id);
  // The day travels beside the id, because the id alone does not tell which day of a series was
  // picked up.
  event.dataTransfer.setData(DRAGGED_DAY, cellAt(event)?.dataset.date ?? '');
  event.dataTransfer.effectAllowed = 'move';
}

/**
 * Keeps at most one cell marked. Called without a cell, it clears the mark.
 */
function markDropTarget(cell?: HTMLElement | null) {
  for (const marked of document.querySelectorAll('.day-cell.drag-over')) {
    if (marked !== cell) marked.classList.remove('drag-over');
  }
  cell?.classList.add('drag-over');
}

function onDragOver(event: DragEvent) {
  const cell = cellAt(event);
  if (!cell) return;
  // The browser allows a drop only where dragover is cancelled, so outside the cells there is no
  // drop target.
  event.preventDefault();
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
  markDropTarget(cell);
}

/**
 * This event also bubbles up when the pointer passes from one child to the next. The mark goes
 * only when the pointer enters something outside the grid, or nothing at all, as on leaving the
 * window.
 */
function onDragLeave(event: DragEvent) {
  const into = event.relatedTarget as Node | null;
  if (!into || !(event.currentTarget as Element).contains(into)) markDropTarget();
}

function onDrop(event: DragEvent) {
  const date = cellAt(event)?.dataset.date;
  // Cancelled even when no day was hit, or the browser might handle the dropped data itself, for
  // instance by opening it.
  event.preventDefault();
  markDropTarget();
  const id = event.dataTransfer?.getData('text/plain');
  // getData gives an empty string for a type that was not set, which becomes undefined here.
  if (id && date) void moveEventToDate(id, date, event.dataTransfer?.getData(DRAGGED_DAY) || undefined);
}

/** The period that a one-finger swipe asks for; a slanted one is a scroll. */
export const swipeDirection = (dx: number, dy: number): -1 | 0 | 1 =>
  Math.abs(dx) > 60 && Math.abs(dx) > 1.6 * Math.abs(dy) ? (dx < 0 ? 1 : -1) : 0;

/**
 * Where a single finger came down; undefined while no swipe can be under way.
 */
let touch: Touch | undefined;

function onTouchStart(event: TouchEvent) {
  // A second finger fires touchstart again and clears the start, so a pinch does not turn the
  // page.
  touch = event.touches.length === 1 ? event.touches[0] : undefined;
}

function onTouchEnd(event: TouchEvent) {
  const end = event.changedTouches[0];
  if (!touch || !end || event.touches.length || !isPhoneLayout()) return;
  // A move of -80 across and 30 down passes, as 80 is over 60 and over 48, and gives 1, the next
  // period. With 55 down the limit is 88, and it gives 0.
  const direction = swipeDirection(end.clientX - touch.clientX, end.clientY - touch.clientY);
  if (direction) movePeriod(direction);
}

/** Follows the calendar's view by itself. */
const toolbar = <Toolbar />;

/** Drawn once: it never changes. */
const weekdayHeader = (
  <div class="weekday-header">
    {WEEKDAYS.map((name, i) => (
      <div key={name} class={cx('weekday', i === 0 && 'sun', i === 6 && 'sat')}>
        {name}
        {i < 6 && (
          <span
            class="cal-col-grip"
            title="좌우로 드래그하여 요일 칸 너비 조절 (더블클릭: 균등 초기화)"
            onPointerDown={(event) => startColumnDrag(i, event)}
            onDblClick={resetColumns}
          />
        )}
      </div>
    ))}
  </div>
);

/** Paper shows every job of a day. */
const isOnPaper = observable(false);

/**
 * Board observes the flag, so it draws with paper set before printing and goes back afterwards.
 */
export function drawForPaper() {
  for (const event of ['beforeprint', 'afterprint']) {
    window.addEventListener(event, () => isOnPaper.set(event === 'beforeprint'));
  }
}

export function Board() {
  const { viewMode: mode, selectedDate } = useCalendar();
  const grid: GridView = {
    mode,
    month: shownMonth(),
    today: today(),
    selected: selectedDate,
    phone: usePhoneLayout(),
    room: useObservable(monthRoom),
    paper: useObservable(isOnPaper),
  };
  // The picture starts as an empty list, which ?? keeps: nothing is drawn until there is a picture
  // or endFirstPicture sets undefined. Only then are the real days computed.
  const days = useObservable(firstPicture) ?? dayViewsOf(grid);
  // The length is checked because every() holds for an empty list, which would make both weekend
  // days count as free before there is anything to show.
  const isFree = (weekday: number) =>
    mode === 'month' && days.length > 0 && days.every((day) => day.weekday !== weekday || !day.count);
  const [isSundayFree, isSaturdayFree] = [isFree(0), isFree(6)];
  // A layout effect runs before the browser paints, so the columns don't visibly jump. It stands
  // above the early return because hooks must run in the same order on each draw.
  useLayoutEffect(() => narrowFreeWeekend(isSundayFree, isSaturdayFree), [isSundayFree, isSaturdayFree]);
  if (!days.length) return null;
  return (
    <>
      <div class="board-top">
        {toolbar}
        <MonthStatsBar />
        <Countdown />
        <SearchSteps />
      </div>
      {mode !== 'day' && weekdayHeader}
      <div
        id="calendar-grid"
        ref={followHeight}
        class={cx('calendar-grid', `view-${mode}`, days[35]?.otherMonth && 'short-end')}
        role="application"
        aria-label="달력: 방향키로 날짜 선택, Enter로 새 일정"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: one tab stop for all days, which the arrow keys walk
        tabIndex={0}
        onKeyDown={onKeyDown}
        onClick={onClick}
        onDblClick={onDoubleClick}
        onDragStart={onDragStart}
        onDragOver={onDragOver}
        onDragLeave={onDragLeave}
        onDragEnd={() => markDropTarget()}
        onDrop={onDrop}
        onTouchStart={onTouchStart}
        onTouchEnd={onTouchEnd}
      >
        {cellsOf(days)}
      </div>
    </>
  );
}
