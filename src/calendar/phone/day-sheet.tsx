/*
 * Draws the phone's sheet for one day: a header with the day's distance, holiday and weather, its
 * events with the open ones first, and a line for quick entry. A module-level observable decides
 * whether the sheet is shown, while the day itself is the shared `state.selectedDate`, which the
 * rows, the subtitle and the full form all read. Rows pass event ids to the calendar's actions and
 * keep nothing themselves. The full form takes over what was typed in the quick line. A closed
 * sheet leaves only its empty frame in the page.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { readable } from '../../books/readable';
import { isBookedOn } from '../../books/recurrence';
import { isBookEntry, looksDone, remindsOfBill } from '../../books/rules/classify';
import { canEditEvent } from '../../books/visibility';
import { command } from '../../core/command';
import { getEventImages } from '../../core/device/images';
import { readLocal, writeLocal } from '../../core/device/local-storage';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { safeColor } from '../../core/values/colors';
import { daysBetween, fullDay, today, weekdayOf } from '../../core/values/dates';
import { getKoreanHolidayName } from '../../core/values/holidays';
import { menuActionOf } from '../../shell/navigation';
import {
  Button,
  cx,
  EmptyState,
  observable,
  quietEmoji,
  SmallButton,
  useClosing,
  useObservable,
} from '../../ui';
import { quickDeleteEventById, toggleEventDone } from '../actions/quick-actions';
import { Contacts } from '../contacts';
import { wholeDayOf } from '../date-index';
import { amountBadgeOf } from '../day-panel/amount-badge';
import { PhoneMoneyOffers } from '../day-panel/overdue-banner';
import { withoutTag } from '../day-view';
import { eventDraft } from '../event-modal/draft';
import { taken } from '../event-modal/form';
import { openEventModal } from '../event-modal/open';
import { openRouteModal } from '../route/route-modal';
import { useCalendar } from '../use-calendar';
import { stepDay } from '../views';
import { weatherCache } from '../weather';
import { quickEvent } from './quick-add';
import { focusQuickLine, QuickLine, quickLine } from './quick-line';

const HINT_CLOSED = 'zodaz_m_hint_closed';

const isOpen = observable(false);

/**
 * Without a date the sheet opens on the day that is already selected. The date is written before
 * the sheet is shown, so its first render reads the new day.
 */
export const openMobileDaySheet = command('openMobileDaySheet', (date?: string) => {
  if (date) state.selectedDate = date;
  isOpen.set(true);
});

export const closeMobileDaySheet = () => isOpen.set(false);

/**
 * Counts from `from` to `date`, so later days are positive: from 2026-12-26, the 24th gives -2 and
 * '2일 전', and 2027-01-02 gives 7 and '7일 후'. The default is worked out at each call, so a page
 * left open past midnight still counts from the current day.
 */
export function relativeDay(date: string, from = today()): string {
  const days = daysBetween(from, date);
  // The key -1 needs its quotes to be a valid property name; the lookup by number finds it because
  // property keys are strings.
  const near: Record<number, string> = { '-1': '어제', 0: '오늘', 1: '내일' };
  return near[days] ?? (days < 0 ? `${-days}일 전` : `${days}일 후`);
}

/** Open jobs first; within both groups the day's order stays. */
export const openFirst = (events: readonly CalendarEvent[]) => [
  ...events.filter((event) => !event.is_done),
  ...events.filter((event) => event.is_done),
];

/**
 * A missing holiday or weather entry is dropped before the join, so no stray separator is left.
 * The weather comes from what the cache holds at this render; nothing is fetched here.
 */
function subtitleOf(date: string): string {
  const holiday = getKoreanHolidayName(date);
  const weather = weatherCache[date];
  return [relativeDay(date), holiday && `🇰🇷 ${holiday}`, weather && `${weather.icon} ${weather.max}°`]
    .filter(Boolean)
    .join(' · ');
}

/** Two lines: who to call first, and where to park. */
const MOST_MEMO = 60;

/**
 * Each entry is a text or whatever falsy value its condition left, and the filter at the end keeps
 * the non-empty strings. The order here is the order in the row. An amount needs both the finance
 * permission and a day on which the event is booked.
 */
function detailsOf(event: CalendarEvent) {
  const images = getEventImages(event).length;
  // Spreading splits the text by code points, so the cut can't halve an emoji made of a surrogate
  // pair. A memo of 61 gets its first 60 and '…'; one of exactly 60 stays whole.
  const memo = [...(readable(event).description ?? '')];
  return [
    !event.all_day && event.start_time && `⏰ ${event.start_time}`,
    event.client_name && `🏢 ${event.client_name}`,
    hasFinancePermission() && isBookedOn(event, state.selectedDate) && amountBadgeOf(event)?.text,
    event.location && `📍 ${event.location}`,
    images > 0 && `🖼️ ${images}장`,
    memo.length > 0 && `📝 ${memo.slice(0, MOST_MEMO).join('')}${memo.length > MOST_MEMO ? '…' : ''}`,
  ].filter((text) => typeof text === 'string' && text);
}

/**
 * The done look depends on the selected day as well as on the event. The ring can't be pressed for
 * book entries and bill reminders, but their rows still open the event.
 */
const EventRow = ({ event }: { event: CalendarEvent }) => (
  <li
    class={cx(looksDone(event, state.selectedDate) && 'done')}
    style={{ '--event': safeColor(event.color, '#38bdf8') }}
  >
    <button
      class="ring"
      aria-label="완료 체크"
      disabled={isBookEntry(event) || remindsOfBill(event, state.selectedDate)}
      aria-pressed={looksDone(event, state.selectedDate)}
      // The list would scroll after a row that moves with the focus in it.
      onMouseDown={(press) => press.preventDefault()}
      onClick={() => void toggleEventDone(event.id)}
    >
      <span>✓</span>
    </button>
    <div class="row-main">
      <button class="row-body" onClick={() => openEventModal(event.id, state.selectedDate)}>
        <strong>{withoutTag(readable(event).title)}</strong>
        <span class="category">{event.category || '업무'}</span>
        {detailsOf(event).map((text) => (
          <span key={text}>{quietEmoji(text)}</span>
        ))}
      </button>
      <Contacts phone={event.contact_phone} place={event.location} />
    </div>
    {canEditEvent(event) && (
      <Button icon="🗑️" title="일정 삭제" onClick={() => void quickDeleteEventById(event.id)} />
    )}
  </li>
);

/**
 * Opens the form for a new event first and then puts the values read from the quick line into its
 * draft. If the line is blank, the form stays as it opened.
 */
function openFullForm() {
  const { text, category } = quickLine.get();
  const title = text.trim();
  openEventModal(null, state.selectedDate);
  if (!title) return;
  const read = quickEvent(title, category);
  eventDraft.set({
    title: read.title,
    ...taken({
      startDate: read.start_date,
      endDate: read.end_date,
      allDay: read.all_day,
      startTime: read.start_time,
      endTime: read.end_time,
    }),
    category: read.category,
    color: read.color,
  });
  // Whoever is new isn't read from the title of a job without a price.
  if (read.client_name && !eventDraft.get().client) eventDraft.set({ client: read.client_name });
  // Emptied once the draft holds the job, so the same text isn't left behind to be saved a second
  // time.
  quickLine.set({ text: '' });
}

function Actions() {
  // Ends up as a function or as something falsy: the button needs both the permission and an
  // action supplied under this key.
  const openOcr = hasFinancePermission() && menuActionOf('ocr');
  return (
    <div class="m-row sheet-actions">
      <p id="m-sheet-date-sub">{subtitleOf(state.selectedDate)}</p>
      <SmallButton onClick={() => openRouteModal()}>🚗 현장동선</SmallButton>
      {openOcr && (
        <SmallButton
          class="m-finance-only-btn"
          onClick={() => {
            // Closed first, so that the sheet doesn't stay above whatever the tool opens.
            closeMobileDaySheet();
            openOcr();
          }}
        >
          📸 명세표OCR
        </SmallButton>
      )}
      <SmallButton id="m-sheet-open-full-modal" onClick={openFullForm}>
        + 상세등록
      </SmallButton>
    </div>
  );
}

function Header({ date }: { date: string }) {
  const header = useRef<HTMLElement>(null);
  // A warning that stays until it is read stands below the buttons.
  useLayoutEffect(() => {
    // The effect has no dependency list and so measures after every render, because a longer
    // subtitle can wrap and move the lower edge. A bottom of 95.6 becomes '96px'.
    const bottom = Math.round(header.current!.getBoundingClientRect().bottom);
    document.body.style.setProperty('--day-header-bottom', `${bottom}px`);
  });
  return (
    <header ref={header}>
      <div class="m-row">
        <Button id="m-sheet-close" icon="‹" title="닫기" onClick={closeMobileDaySheet} />
        <h2 id="m-sheet-date-title">{`${fullDay(date)} ${weekdayOf(date)}요일`}</h2>
        <Button id="m-sheet-prev-day" icon="◀" title="전날" onClick={() => stepDay(-1)} />
        <Button id="m-sheet-next-day" icon="▶" title="다음 날" onClick={() => stepDay(1)} />
      </div>
      <Actions />
    </header>
  );
}

function Hint() {
  // The function form reads the storage once per mount instead of at each render.
  const [isClosed, setClosed] = useState(() => readLocal(HINT_CLOSED) === '1');
  function close() {
    // The stored mark keeps the hint closed at later openings; the state hides it in the one on
    // screen.
    writeLocal(HINT_CLOSED, '1');
    setClosed(true);
  }
  return (
    <p id="m-sheet-hint-bar" class={cx(isClosed && 'hidden')}>
      원형 체크박스를 누르면 완료 처리되며, 일정을 터치하면 상세 정보·사진을 볼 수 있습니다
      <SmallButton id="m-sheet-hint-close" icon="✕" title="안내 닫기" onClick={close} />
    </p>
  );
}

function Sheet() {
  const { selectedDate: date } = useCalendar();
  const events = openFirst(wholeDayOf(date));
  return (
    <>
      <Header date={date} />
      <Hint />
      <PhoneMoneyOffers />
      <div id="m-sheet-checklist">
        <ul>
          {events.map((event) => (
            <EventRow key={event.id} event={event} />
          ))}
        </ul>
        {events.length === 0 && (
          <EmptyState icon="🗓️">
            이 날짜에 등록된 일정이 없습니다. 아래 입력창에 바로 입력해 보세요!
          </EmptyState>
        )}
      </div>
      <QuickLine />
    </>
  );
}

/**
 * The sheet must be opened first, because the quick line exists only inside it. No date is given,
 * so the job goes to the selected day.
 */
export function addJob() {
  openMobileDaySheet();
  focusQuickLine();
}

/** The day on a phone, above the month. */
export function PhoneDay() {
  // The outer element stays in the page and only `Sheet` comes and goes, so each opening mounts
  // its parts anew.
  const isShown = useObservable(isOpen);
  useClosing(closeMobileDaySheet, isShown);
  return (
    <div id="mobile-day-sheet" class={cx(!isShown && 'hidden')}>
      {isShown && <Sheet />}
    </div>
  );
}
