import { render } from 'preact';
import { safeColor } from '../../core/colors';
import { command } from '../../core/command';
import { addDays, daysBetween, parseDay, today } from '../../core/dates';
import { getKoreanHolidayName } from '../../core/holidays';
import { getEventImages } from '../../core/images';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { closeModal, openModal } from '../../ui/modal';
import { toggleEventDone } from '../actions/quick-actions';
import { getEventsForDate } from '../date-index';
import { withoutTag } from '../day-view';
import { openEventModal } from '../event-modal/open';
import { redrawCalendar } from '../redraw';
import { showSelectedMonth } from '../views';
import { weatherCache } from '../weather';
import { focusQuickLine, QuickLine } from './quick-line';

const SHEET = 'mobile-day-sheet';

export function relativeDay(date: string, from = today()): string {
  const days = daysBetween(from, date);
  const near: Record<number, string> = { '-1': '어제', 0: '오늘', 1: '내일' };
  return near[days] ?? (days < 0 ? `${-days}일 전` : `${days}일 후`);
}

/** Open jobs first; within both groups the day's order stays. */
export const openFirst = (events: readonly CalendarEvent[]) => [
  ...events.filter((event) => !event.is_done),
  ...events.filter((event) => event.is_done),
];

const fullDate = new Intl.DateTimeFormat('ko-KR', { dateStyle: 'full' });

function subtitleOf(date: string): string {
  const holiday = getKoreanHolidayName(date);
  const weather = weatherCache[date];
  return [relativeDay(date), holiday && `🇰🇷 ${holiday}`, weather && `${weather.icon} ${weather.max}°`]
    .filter(Boolean)
    .join(' · ');
}

function stepDay(days: -1 | 1) {
  state.selectedDate = addDays(state.selectedDate, days);
  showSelectedMonth();
  redrawCalendar();
}

function detailsOf(event: CalendarEvent): string {
  const images = getEventImages(event).length;
  const memo = event.description ?? '';
  return [
    !event.all_day && event.start_time && `⏰ ${event.start_time}`,
    event.client_name && `🏢 ${event.client_name}`,
    event.location && `📍 ${event.location}`,
    images > 0 && `🖼️ ${images}장`,
    memo && `📝 ${memo.slice(0, 24)}${memo.length > 24 ? '…' : ''}`,
  ]
    .filter(Boolean)
    .join('  ');
}

const DoneButton = ({ event }: { event: CalendarEvent }) => (
  <button
    type="button"
    class="ring"
    title="완료 체크"
    onClick={(click) => {
      click.stopPropagation();
      void toggleEventDone(event.id);
    }}
  >
    ✓
  </button>
);

const EventRow = ({ event }: { event: CalendarEvent }) => (
  <li
    class={event.is_done ? 'done' : undefined}
    style={`--event:${safeColor(event.color, '#38bdf8')}`}
    onClick={() => openEventModal(event.id)}
  >
    <DoneButton event={event} />
    <div>
      <strong>{withoutTag(event.title)}</strong>
      <p>
        <span class="category">{event.category || '업무'}</span> {detailsOf(event)}
      </p>
    </div>
  </li>
);

export const renderMobileDaySheet = command('renderMobileDaySheet', () => {
  const sheet = document.getElementById(SHEET);
  if (!sheet || sheet.classList.contains('hidden')) return;
  const date = state.selectedDate || today();
  const events = openFirst(getEventsForDate(date));
  render(
    <>
      <header class="m-row">
        <button
          id="m-sheet-close"
          type="button"
          class="icon-btn"
          title="닫기"
          onClick={() => closeModal(SHEET)}
        >
          ‹
        </button>
        <div class="sheet-date">
          <h2 id="m-sheet-date-title">{fullDate.format(parseDay(date))}</h2>
          <p id="m-sheet-date-sub">{subtitleOf(date)}</p>
        </div>
        <button id="m-sheet-prev-day" type="button" class="icon-btn" title="전날" onClick={() => stepDay(-1)}>
          ◀
        </button>
        <button
          id="m-sheet-next-day"
          type="button"
          class="icon-btn"
          title="다음 날"
          onClick={() => stepDay(1)}
        >
          ▶
        </button>
      </header>
      <ul id="m-sheet-checklist">
        {events.length ? (
          events.map((event) => <EventRow key={event.id} event={event} />)
        ) : (
          <li class="empty-state">이 날짜에 등록된 일정이 없습니다. 아래 입력창에 바로 입력해 보세요!</li>
        )}
      </ul>
      <QuickLine />
    </>,
    sheet,
  );
});

export const openMobileDaySheet = command('openMobileDaySheet', (date?: string) => {
  if (date) state.selectedDate = date;
  openModal(SHEET);
  renderMobileDaySheet();
});

export const closeMobileDaySheet = () => closeModal(SHEET);

function addJob() {
  openMobileDaySheet();
  focusQuickLine();
}

/** The day on a phone, above everything, and the button that opens it for a new job. */
export const PhoneDay = () => (
  <>
    <button id="mobile-fab-add" type="button" title="새 일정" onClick={addJob}>
      +
    </button>
    <div id={SHEET} class="hidden" />
  </>
);
