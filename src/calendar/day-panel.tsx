/*
 * Draws the panel of the selected day: its heading, then a card for each event or a hint on an
 * empty day. `renderSelectedDayPanel` reads the date from `state`, gets the events in display
 * order from the date index and hands each to `EventCard`, which formats it with the small helpers
 * above. Whether `openEventModal` has been supplied decides between two forms of the panel: with
 * it there is an add button, without it a quick input line on wide layouts. The panel keeps no
 * state of its own, so it has to be rendered again after a change.
 */
import { render } from 'preact';
import { settings } from '#settings';
import { callSupplied, command, isSupplied } from '../core/command';
import { parseDay, today } from '../core/dates';
import { getKoreanHolidayName } from '../core/holidays';
import { getEventImages } from '../core/images';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { copyTextSafe } from '../shell/clipboard';
import { safeColor } from '../shell/colors';
import { isPhoneLayout } from '../shell/layout';
import { getEventsForDate } from './date-index';
import { DdayBadge, ddayOf } from './dday';
import { getRecurrenceLabel, isRecurring, WEEKDAYS } from './event-rules';
import { renderMobileDaySheet } from './phone/day-sheet';
import { QuickLine } from './phone/quick-line';
import { WeatherChip } from './weather';

/**
 * The all-day flag wins over a start time, and an event without a start counts as all day even if
 * it has an end. With 09:00 and 10:00 it gives `09:00 ~ 10:00`; without an end, just `09:00`.
 */
export const timeOf = (event: CalendarEvent) =>
  event.all_day || !event.start_time
    ? '종일'
    : `${event.start_time}${event.end_time ? ` ~ ${event.end_time}` : ''}`;

/**
 * Missing alerts count as one of 30 minutes, but an empty list stays empty and gives an empty
 * text. From 1440 minutes, which is one day, the wording changes: `[30, 1440]` reads `30분전, 하루전`.
 */
export const alertsOf = (event: CalendarEvent) =>
  (event.alert_minutes_before ?? [30])
    .map((minutes) => (minutes >= 1440 ? '하루전' : `${minutes}분전`))
    .join(', ');

/**
 * The message appears only when the copy succeeded, as `copyTextSafe` reports by its result.
 */
async function copyPhone(phone: string) {
  if (await copyTextSafe(phone)) showToast(`📞 전화번호(${phone})가 복사되었습니다!`, 'success');
}

/**
 * A map service whose address is not set drops out here, once on loading, so `Place` can build a
 * link from each entry without checking.
 */
const MAPS = [
  { label: '🗺️ 네이버지도', title: '네이버 지도에서 위치 보기', url: settings.naverMapSearchUrl },
  { label: '🚕 카카오맵', title: '카카오맵에서 위치 보기', url: settings.kakaoMapSearchUrl },
].filter(({ url }) => url);

/**
 * The place is free text, so it is encoded before it is joined to the search address. A click on a
 * link must stop here, or it would reach the card and open the event as well.
 */
const Place = ({ place }: { place: string }) => (
  <span class="day-event-place">
    📍 {place}
    {MAPS.map(({ label, title, url }) => (
      <a
        key={url}
        href={url + encodeURIComponent(place)}
        target="_blank"
        rel="noreferrer"
        title={title}
        onClick={(event) => event.stopPropagation()}
      >
        {label}
      </a>
    ))}
  </span>
);

const Phone = ({ phone }: { phone: string }) => (
  <a
    href={`tel:${phone}`}
    title="클릭하여 전화번호 복사 / 모바일 통화"
    onClick={(event) => {
      // The click is kept from the card but its default is not prevented, so the `tel:` link is
      // still followed while the number is being copied.
      event.stopPropagation();
      void copyPhone(phone);
    }}
  >
    📞 {phone}
  </a>
);

/**
 * Shows the steps without letting them be ticked. They carry no id, so their position serves as
 * the key.
 */
function Checklist({ steps }: { steps: NonNullable<CalendarEvent['subtasks']> }) {
  const done = steps.filter((step) => step.done).length;
  return (
    <div class="day-event-steps">
      <strong>
        ☑️ 세부 진행 체크 ({done}/{steps.length})
      </strong>
      <ul>
        {steps.map((step, i) => (
          <li key={i} class={step.done ? 'done' : undefined}>
            {step.text}
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The whole article is the click target that opens the event, which is why the links inside stop
 * their clicks. The colour goes into an inline style and therefore passes through `safeColor`
 * first.
 */
const EventCard = ({ event }: { event: CalendarEvent }) => {
  const images = getEventImages(event);
  const { client_name: client, location, contact_phone: phone, subtasks, description: memo } = event;
  return (
    <article
      class={`day-event${event.is_done ? ' done' : ''}${event.is_starred ? ' starred' : ''}`}
      style={`--event:${safeColor(event.color)}`}
      data-event-id={event.id}
      onClick={() => callSupplied('openEventModal', event.id)}
    >
      <header>
        <time>{timeOf(event)}</time>
        {event.is_done && <span class="badge badge-done">✓ 완료됨</span>}
        <DdayBadge {...ddayOf(event)} />
        <span class="badge">
          {event.scope === 'shared' ? '🌐 공용' : '🔒 개인'} · {event.category || '업무'}
        </span>
      </header>
      <h3>
        {event.is_starred && '⭐ '}
        {event.title}
      </h3>
      {client || location || phone ? (
        <div class="day-event-links">
          {client ? <span>🏢 {client}</span> : null}
          {location ? <Place place={location} /> : null}
          {phone ? <Phone phone={phone} /> : null}
        </div>
      ) : null}
      {subtasks?.length ? <Checklist steps={subtasks} /> : null}
      {memo ? (
        <p class="day-event-memo">
          📝 <strong>일정 메모:</strong> {memo}
        </p>
      ) : null}
      {images.length > 0 && (
        <div class="day-event-images">
          {images.map((source, i) => (
            <img key={source} src={source} alt={`첨부 ${i + 1}`} loading="lazy" />
          ))}
        </div>
      )}
      <footer>
        <span>👤 {event.owner_name || '작성자'}</span>
        {isRecurring(event) && <span>🔁 {getRecurrenceLabel(event)}</span>}
        <span>⏰ 알림: {alertsOf(event)}</span>
      </footer>
    </article>
  );
};

/**
 * The hint has to match what the panel offers: the add button where events can be opened, the
 * input line otherwise.
 */
const EmptyDay = () => (
  <div class="empty-state">
    <p>등록된 일정이 없습니다.</p>
    {isSupplied('openEventModal') ? (
      <p>우측 상단 [+ 일정추가] 버튼(또는 Alt+N)을 눌러 일정을 등록하세요.</p>
    ) : (
      <p>아래 입력창에 바로 입력해 보세요!</p>
    )}
  </div>
);

/**
 * `getMonth` counts from zero, hence the added one; `getDay` counts from Sunday as zero, and
 * `WEEKDAYS` is read by that number. Day and month lose their leading zeros: `2026-03-05` begins
 * `2026년 3월 5일`.
 */
export function longDate(ymd: string): string {
  const day = parseDay(ymd);
  return `${day.getFullYear()}년 ${day.getMonth() + 1}월 ${day.getDate()}일 (${WEEKDAYS[day.getDay()]})`;
}

export const renderSelectedDayPanel = command('renderSelectedDayPanel', () => {
  // The phone's sheet is drawn before the panel is looked up, so it is also updated on a page that
  // has no panel.
  renderMobileDaySheet();
  const panel = document.getElementById('top-day-card');
  if (!panel) return;
  const date = state.selectedDate;
  const events = getEventsForDate(date);
  const holiday = getKoreanHolidayName(date);
  const canEdit = isSupplied('openEventModal');
  // Preact compares this with what it last rendered into the same element. The event ids as keys
  // let a card keep its elements when the order changes.
  render(
    <>
      <header class="panel-header">
        <div>
          <h2 id="selected-date-title">
            {longDate(date)}
            {date === today() && <span class="badge badge-today">오늘</span>}
            {holiday && <span class="badge badge-holiday">🇰🇷 {holiday}</span>}
            <WeatherChip date={date} />
          </h2>
          <p id="selected-date-sub">
            총 {events.length}건의 일정{canEdit && ' (체크박스로 완료 표시 · 클릭하여 수정)'}
          </p>
        </div>
        {canEdit && (
          <button
            id="btn-add-selected-date"
            type="button"
            class="btn btn-primary"
            onClick={() => callSupplied('openEventModal', null, date)}
          >
            + 일정추가
          </button>
        )}
      </header>
      <div id="selected-day-events">
        {events.length ? (
          <div class="day-event-list">
            {events.map((event) => (
              <EventCard key={event.id} event={event} />
            ))}
          </div>
        ) : (
          <EmptyDay />
        )}
      </div>
      {!canEdit && !isPhoneLayout() && <QuickLine />}
    </>,
    panel,
  );
});
