/*
 * Draws the selected day: a header with date, holiday and weather, a banner of waiting work, and a
 * card for each event that the current view lets through. DayPanel holds everything back while
 * firstPicture is set, then mounts SelectedDay, which takes the date from useCalendar and gathers
 * the lists. Two things spare redraws: the banner element is kept while its four lists stay the
 * same arrays, and a card is kept while its record is equal. Whatever a card shows must therefore
 * be reflected in that record, or it goes stale.
 */
import './day-panel.css';
import { useMemo } from 'preact/hooks';
import { findLedgerRow } from '../../books/rules/ledger/ledgers';
import { state } from '../../core/state';
import { hasFinancePermission } from '../../core/user/rights';
import { fullDay, today, weekdayOf } from '../../core/values/dates';
import { getKoreanHolidayName } from '../../core/values/holidays';
import { useFrame } from '../../shell/frame/use-frame';
import { isFlatWindow } from '../../shell/look/layout';
import { Badge, cx, EmptyState, SmallButton, useObservable } from '../../ui';
import { getDoneOffers } from '../actions/done-offer';
import { getEventsForDate, wholeDayOf } from '../date-index';
import { isSame } from '../day-view';
import { openEventModal } from '../event-modal/open';
import { firstPicture } from '../first-picture';
import { listDrawer } from '../redraw-list';
import { openRouteModal } from '../route/route-modal';
import { useCalendar } from '../use-calendar';
import { WeatherChip } from '../weather';
import { type CardProps, EventCard } from './event-card';
import { getOverdueIncompleteEvents, getSettledOpenEvents } from './overdue';
import { OverdueBanner } from './overdue-banner';
import { getUnbookedEvents } from './unbooked';

/** Everything that a card depends on: an equal record needs no redraw. */
interface CardView extends CardProps {
  /**
   * Filled from updated_at, so a new stamp makes the record differ even if the event object is
   * still the same one.
   */
  version: unknown;
  /** Another row may pay the event: its ledger row is replaced whenever the party's ledger changes. */
  ledgerRow: unknown;
  /**
   * Not handed to the card. It makes the records unequal when the date turns, so that what a card
   * says relative to today is drawn anew.
   */
  today: string;
}

/**
 * Only four fields reach the card; version, ledgerRow and today serve the comparison alone. The
 * key by event id keeps a card's unfolded state with its event when the order changes.
 */
const cardsOf = listDrawer(isSame<CardView>, ({ event, date, showsMoney, isLine }) => (
  <EventCard key={event.id} event={event} date={date} showsMoney={showsMoney} isLine={isLine} />
));

/**
 * Built once when the module loads, so Preact meets the same element on each render and skips it.
 * That works because the handlers read state.selectedDate at the click, not when the buttons are
 * made.
 */
const headerButtons = (
  <div class="day-panel-actions">
    <SmallButton
      id="btn-open-route-modal"
      aria-label="현장동선"
      title="선택한 날짜의 현장 방문 코스를 시간순 동선으로 보기"
      onClick={() => openRouteModal()}
    >
      🚗<span class="action-word"> 현장동선</span>
    </SmallButton>
    <SmallButton
      id="btn-add-selected-date"
      aria-label="+ 일정추가"
      title="일정추가"
      onClick={() => openEventModal(null, state.selectedDate)}
    >
      +<span class="action-word"> 일정추가</span>
    </SmallButton>
  </div>
);

/**
 * Rendered only when the filtered list is empty, so the count of the whole day equals the number
 * hidden. With 3 events on the day and a search that fits none, hidden is 3 and the text says how
 * to see those 3; with 0 it invites a new entry.
 */
function EmptyDay({ date }: { date: string }) {
  const hidden = wholeDayOf(date).length;
  // Trimmed, so that a search of blanks counts as none and the hint points to the view instead of
  // the search words.
  const query = state.searchQuery.trim();
  return hidden ? (
    <EmptyState>
      <p>{query ? `이날에는 '${query}'에 맞는 일정이 없습니다.` : '이 보기에 해당하는 일정이 없습니다.'}</p>
      <p>
        {query ? '검색어를 지우면' : '[전체 보기]를 누르면'} 이날의 일정 {hidden}건이 모두 보입니다.
      </p>
    </EmptyState>
  ) : (
    <EmptyState>
      <p>등록된 일정이 없습니다.</p>
      <p>우측 상단 [+ 일정추가] 버튼(또는 Alt+N)을 눌러 일정을 등록하세요.</p>
    </EmptyState>
  );
}

/** Empty while the rows are loaded. */
export const DayPanel = () => (useObservable(firstPicture) ? null : <SelectedDay />);

/**
 * Kept apart from DayPanel so that these hooks and lists do no work before there is something to
 * show.
 */
function SelectedDay() {
  const { selectedDate: date } = useCalendar();
  const events = getEventsForDate(date);
  const holiday = getKoreanHolidayName(date);
  useFrame();
  // Spread into each record below, so a change of rights, day or window shape redraws the cards
  // together.
  const context = { date, showsMoney: hasFinancePermission(), today: today(), isLine: isFlatWindow() };
  // These are the banner's dependencies, compared by identity: a getter that returned a fresh
  // array on each call would defeat the memo. The banner reads the lists itself and has its own
  // hooks for other causes.
  const listed = [getOverdueIncompleteEvents(), getSettledOpenEvents(), getUnbookedEvents(), getDoneOffers()];
  const banner = useMemo(() => <OverdueBanner />, listed);
  return (
    <>
      <header class="panel-header">
        <h2 id="selected-date-title">
          {`${fullDay(date)} (${weekdayOf(date)})`}
          {date === context.today && <Badge tone="primary">오늘</Badge>}
          {holiday && <Badge tone="danger">🇰🇷 {holiday}</Badge>}
          <WeatherChip date={date} />
        </h2>
        <p id="selected-date-sub" class="truncate">
          총 {events.length}건의 일정 (체크박스로 완료 표시 · 클릭하여 수정)
        </p>
        {headerButtons}
      </header>
      {/* Keyed, so that another day starts at its top. */}
      <div key={date} class="day-panel-body">
        {banner}
        <div
          id="selected-day-events"
          class={cx(events.length > 0 && 'day-event-list', events.length > 1 && 'several')}
        >
          {cardsOf(
            events.map((event) => ({
              event,
              version: event.updated_at,
              ledgerRow: findLedgerRow(event.id),
              ...context,
            })),
          )}
          {!events.length && <EmptyDay date={date} />}
        </div>
      </div>
    </>
  );
}
