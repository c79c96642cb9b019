import { render } from 'preact';
import { settings } from '#settings';
import { safeColor } from '../../core/colors';
import { command } from '../../core/command';
import { parseDay, today } from '../../core/dates';
import { getKoreanHolidayName } from '../../core/holidays';
import { getEventImages } from '../../core/images';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { isPhoneLayout } from '../../shell/layout';
import { copyTextSafe } from '../../ui/clipboard';
import { getEventsForDate } from '../date-index';
import { isSame } from '../day-view';
import { DdayBadge, ddayOf } from '../dday';
import { getRecurrenceLabel, isRecurring, WEEKDAYS } from '../event-rules';
import { renderMobileDaySheet } from '../phone/day-sheet';
import { QuickLine } from '../phone/quick-line';
import { listDrawer } from '../redraw-list';
import { eventOpener } from '../slots';
import { WeatherChip } from '../weather';

export const timeOf = (event: CalendarEvent) =>
  event.all_day || !event.start_time
    ? '종일'
    : `${event.start_time}${event.end_time ? ` ~ ${event.end_time}` : ''}`;

export const alertsOf = (event: CalendarEvent) =>
  (event.alert_minutes_before ?? [30])
    .map((minutes) => (minutes >= 1440 ? '하루전' : `${minutes}분전`))
    .join(', ');

async function copyPhone(phone: string) {
  if (await copyTextSafe(phone)) showToast(`📞 전화번호(${phone})가 복사되었습니다!`, 'success');
}

const MAPS = [
  { label: '🗺️ 네이버지도', title: '네이버 지도에서 위치 보기', url: settings.naverMapSearchUrl },
  { label: '🚕 카카오맵', title: '카카오맵에서 위치 보기', url: settings.kakaoMapSearchUrl },
].filter(({ url }) => url);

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
      event.stopPropagation();
      void copyPhone(phone);
    }}
  >
    📞 {phone}
  </a>
);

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

/** What a card shows, as plain data: an equal one needs no redraw. */
function cardOf(event: CalendarEvent) {
  const dday = ddayOf(event);
  return {
    id: event.id,
    color: safeColor(event.color),
    done: Boolean(event.is_done),
    starred: Boolean(event.is_starred),
    time: timeOf(event),
    dday: dday?.label,
    urgent: dday?.urgent,
    kind: `${event.scope === 'shared' ? '🌐 공용' : '🔒 개인'} · ${event.category || '업무'}`,
    title: event.title,
    client: event.client_name || undefined,
    place: event.location || undefined,
    phone: event.contact_phone || undefined,
    /** As text, for its steps are changed in place. */
    steps: event.subtasks?.length ? JSON.stringify(event.subtasks) : undefined,
    memo: event.description || undefined,
    images: getEventImages(event),
    owner: event.owner_name || '작성자',
    recurrence: isRecurring(event) ? getRecurrenceLabel(event) : undefined,
    alerts: alertsOf(event),
  };
}
type CardView = ReturnType<typeof cardOf>;

const EventCard = ({ card }: { card: CardView }) => (
  <article
    class={`day-event${card.done ? ' done' : ''}${card.starred ? ' starred' : ''}`}
    style={`--event:${card.color}`}
    data-event-id={card.id}
    onClick={() => eventOpener(card.id)}
  >
    <header>
      <time>{card.time}</time>
      {card.done && <span class="badge badge-done">✓ 완료됨</span>}
      <DdayBadge label={card.dday} urgent={card.urgent} />
      <span class="badge">{card.kind}</span>
    </header>
    <h3>
      {card.starred && '⭐ '}
      {card.title}
    </h3>
    {(card.client || card.place || card.phone) && (
      <div class="day-event-links">
        {card.client && <span>🏢 {card.client}</span>}
        {card.place && <Place place={card.place} />}
        {card.phone && <Phone phone={card.phone} />}
      </div>
    )}
    {card.steps && <Checklist steps={JSON.parse(card.steps)} />}
    {card.memo && (
      <p class="day-event-memo">
        📝 <strong>일정 메모:</strong> {card.memo}
      </p>
    )}
    {card.images.length > 0 && (
      <div class="day-event-images">
        {card.images.map((source, i) => (
          <img key={source} src={source} alt={`첨부 ${i + 1}`} loading="lazy" />
        ))}
      </div>
    )}
    <footer>
      <span>👤 {card.owner}</span>
      {card.recurrence && <span>🔁 {card.recurrence}</span>}
      <span>⏰ 알림: {card.alerts}</span>
    </footer>
  </article>
);

const cardsOf = listDrawer(isSame<CardView>, (card: CardView) => <EventCard key={card.id} card={card} />);

const EmptyDay = () => (
  <div class="empty-state">
    <p>등록된 일정이 없습니다.</p>
    {eventOpener.isFilled ? (
      <p>우측 상단 [+ 일정추가] 버튼(또는 Alt+N)을 눌러 일정을 등록하세요.</p>
    ) : (
      <p>아래 입력창에 바로 입력해 보세요!</p>
    )}
  </div>
);

export function longDate(ymd: string): string {
  const day = parseDay(ymd);
  return `${day.getFullYear()}년 ${day.getMonth() + 1}월 ${day.getDate()}일 (${WEEKDAYS[day.getDay()]})`;
}

export const renderSelectedDayPanel = command('renderSelectedDayPanel', () => {
  renderMobileDaySheet();
  const panel = document.getElementById('top-day-card');
  if (!panel) return;
  const date = state.selectedDate;
  const events = getEventsForDate(date);
  const holiday = getKoreanHolidayName(date);
  const canEdit = eventOpener.isFilled;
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
            onClick={() => eventOpener(null, date)}
          >
            + 일정추가
          </button>
        )}
      </header>
      <div id="selected-day-events">
        {events.length ? <div class="day-event-list">{cardsOf(events.map(cardOf))}</div> : <EmptyDay />}
      </div>
      {!canEdit && !isPhoneLayout() && <QuickLine />}
    </>,
    panel,
  );
});
