/** The tab that lists every event with its recurrence and alerts. */
import { isBookEntry, looksDone } from '../../books/rules/classify';
import './agenda.css';
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import { readable } from '../../books/readable';
import {
  alertMinutesOf,
  getRecurrenceLabel,
  isRecurring,
  latestFirst,
  nextOccurrence,
  timeSpanOf,
} from '../../books/recurrence';
import { canEditEvent, canViewEvent, isKeptOffCalendar, viewerKey } from '../../books/visibility';
import { userChanged } from '../../core/app-events';
import { eventsWhere } from '../../core/data/event-views';
import { getEventImages } from '../../core/device/images';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { attendeesOf } from '../../core/user/roles';
import { safeColor } from '../../core/values/colors';
import { shortDay, today, weekdayOf } from '../../core/values/dates';
import { formatAmount } from '../../core/values/money';
import type { Tab } from '../../shell/feature';
import {
  Badge,
  Button,
  type Column,
  cx,
  DataTable,
  Hint,
  observable,
  pageValues,
  quietEmoji,
  Select,
  SmallButton,
  Stack,
  type TableHandle,
  Toolbar,
  useEmitter,
  useObservable,
  usePhoneLayout,
  useRows,
} from '../../ui';
import { quickDeleteEventById, toggleEventDone } from '../actions/quick-actions';
import { withoutTag } from '../day-view';
import { openEventModal } from '../event-modal/open';

/**
 * The keys are also the values of the select, so FILTER_OPTIONS needs a label for each of them.
 */
const FILTERS = {
  all: () => true,
  recurring: isRecurring,
  shared: ({ scope }: CalendarEvent) => scope === 'shared',
  personal: ({ scope }: CalendarEvent) => scope === 'personal',
};
type AgendaFilter = keyof typeof FILTERS;

/**
 * What may be listed depends on who is looking, so viewerKey goes along with the condition. The
 * latest-first order isn't only for show: the cut after the first rows and the search for today's
 * row both rely on it.
 */
const viewableEvents = eventsWhere((event) => canViewEvent(event) && !isKeptOffCalendar(event), {
  compare: latestFirst,
  key: viewerKey,
});

/**
 * Filtering keeps the order, so the result needs no second sort.
 */
const agendaEvents = (filter: AgendaFilter) => viewableEvents().filter(FILTERS[filter]);

/**
 * Longer lists are cut here until the user asks for the rest.
 */
const FIRST_ROWS = 250;
/**
 * How far past today's row the opening scroll aims, so that some earlier days show as well.
 */
const ROWS_BELOW_TODAY = 5;
/** Stands for the row with the button that shows the rest. */
const MORE = { id: 'agenda-more' } as CalendarEvent;

const FILTER_OPTIONS = {
  all: '모든 일정 (일반 + 반복)',
  recurring: '🔁 반복 일정만 보기',
  shared: '🌐 공용 일정만 보기',
  personal: '🔒 개인 일정만 보기',
};

/**
 * Lives outside the component, so the chosen filter and the expanded list are still there when the
 * tab is mounted again.
 */
const view = observable({ filter: 'all' as AgendaFilter, isExpanded: false });
pageValues(view, { _agendaExpandAll: 'isExpanded' });

const isShared = (event: CalendarEvent) => event.scope === 'shared';
/**
 * Hands the colour to the stylesheet as a custom property, with a light blue for safeColor to fall
 * back on.
 */
const colorOf = (event: CalendarEvent) => ({ '--event': safeColor(event.color, '#38bdf8') });

/** A series is listed by its first day, which may be years ago. */
function nextVisit(event: CalendarEvent): string {
  // Counts from today, not from the first day. Without a further occurrence the series is shown as
  // ended.
  const day = nextOccurrence(event, today());
  return day ? `다음 ${shortDay(day)}` : '종료';
}

/** Most titles begin with their category already. */
function Title({ event }: { event: CalendarEvent }) {
  // With the category 시공, the title "[시공] 간판" shows its tag once. A title that begins with another
  // tag keeps it beside the category.
  const tag = `[${event.category || '업무'}]`;
  const { title } = readable(event);
  return (
    <>
      <span class="category" style={colorOf(event)}>
        {tag}
      </span>{' '}
      {title.startsWith(tag) ? withoutTag(title) : title}
    </>
  );
}

const COLUMNS: Column<CalendarEvent>[] = [
  {
    header: '구분',
    width: 80,
    // Everything that isn't shared gets the personal badge, also an event without a scope.
    cell: (event) => (
      <Badge tone={isShared(event) && 'info'}>{isShared(event) ? '🌐 공용' : '🔒 개인'}</Badge>
    ),
  },
  { header: '일정 제목', cell: (event) => <Title event={event} /> },
  {
    header: '기간 / 시간',
    width: 184,
    class: 'dates',
    // An event without an end date lasts one day, so its start stands on both sides.
    cell: (event) => (
      <>
        {event.start_date} ~ {event.end_date || event.start_date} <small>({timeSpanOf(event)})</small>
      </>
    ),
  },
  {
    header: '반복 설정',
    width: 116,
    // The end of the series and its next visit appear only where they apply; a single event shows
    // just its label.
    cell: (event) => (
      <>
        <span class={isRecurring(event) ? 'tone-primary' : 'tone-muted'}>{getRecurrenceLabel(event)}</span>{' '}
        {event.recurrence_until && <small>(~{event.recurrence_until})</small>}
        {isRecurring(event) && <small>{nextVisit(event)}</small>}
      </>
    ),
  },
  {
    header: '작성자 / 참석자',
    width: 136,
    minor: true,
    cell: (event) => {
      const attendees = attendeesOf(event).join(', ');
      return (
        <>
          {event.owner_name} {attendees && <small>({attendees})</small>}
        </>
      );
    },
  },
  {
    header: '사전 알림',
    width: 100,
    minor: true,
    // Alerts of 1440 and 10 minutes read "1일전, 10분전"; an event without alerts leaves the cell
    // empty.
    cell: (event) =>
      alertMinutesOf(event)
        .map((minutes) => (minutes >= 1440 ? '1일전' : `${minutes}분전`))
        .join(', '),
  },
  {
    header: '관리',
    width: 92,
    align: 'right',
    cell: ({ id }) => <SmallButton onClick={() => openEventModal(id)}>수정/상세</SmallButton>,
  },
];

/**
 * Draws the whole event in one cell, since a phone has no room for columns. The delete button is
 * there only for who may edit the event, and entries of the books get no tick.
 */
function PhoneCard({ event }: { event: CalendarEvent }) {
  const { id, start_date: day } = event;
  const photos = getEventImages(event).length;
  // A missing detail yields an empty or false value and is filtered out, so that separators stand
  // only between details that exist.
  const details = [
    `👤 ${event.owner_name || '관리자'}`,
    event.client_name && `🏢 ${event.client_name}`,
    event.location && `📍 ${event.location}`,
    photos > 0 && `🖼️ 사진 ${photos}장`,
    isRecurring(event) && `🔁 ${getRecurrenceLabel(event)} · ${nextVisit(event)}`,
  ].filter(Boolean);
  // The done look follows looksDone, whereas the tick shows the stored is_done; the two can
  // differ.
  return (
    <div class={cx('agenda-card', looksDone(event) && 'done')} style={colorOf(event)}>
      <header>
        <b>
          {day && `${shortDay(day).replaceAll('-', '.')} (${weekdayOf(day)}) `}
          {event.all_day ? '종일' : event.start_time}
        </b>
        <span class="category truncate">{event.category || '업무'}</span>
        <span class="scope">{isShared(event) ? '공용' : '개인'}</span>
        {canEditEvent(event) && (
          <Button icon="🗑️" title="일정 삭제" onClick={() => quickDeleteEventById(id)} />
        )}
        {!isBookEntry(event) && (
          <button
            class="ring"
            aria-label="완료 체크"
            aria-pressed={Boolean(event.is_done)}
            onClick={() => void toggleEventDone(id)}
          >
            ✓
          </button>
        )}
      </header>
      <strong>{withoutTag(readable(event).title)}</strong>
      <p>
        {details.map((detail, index) => (
          <>
            {index > 0 && ' · '}
            {quietEmoji(detail)}
          </>
        ))}
      </p>
    </div>
  );
}

const PHONE_COLUMNS: Column<CalendarEvent>[] = [
  { header: '일정', card: 'title', cell: (event) => <PhoneCard event={event} /> },
];

function Agenda() {
  // The events are read from outside the component, so the memo below can't notice their changes
  // by itself. This sum changes with the event rows, the user rows or the signed-in user, and
  // makes it read them again.
  const revision = useRows('cal_events', 'cal_users') + useEmitter(userChanged);
  const { filter, isExpanded } = useObservable(view);
  const isPhone = usePhoneLayout();
  const events = useMemo(() => agendaEvents(filter), [revision, filter]);
  // Negative for a list shorter than the limit, which is why the next step tests for more than 0.
  // With 251 events it is 1.
  const hidden = isExpanded ? 0 : events.length - FIRST_ROWS;
  const table = useRef<TableHandle>(null);
  // MORE is a row like the others to the table, and groupRow recognises it by identity to draw the
  // button in its place.
  const rows = hidden > 0 ? [...events.slice(0, FIRST_ROWS), MORE] : events;
  const day = today();
  // The first row that doesn't start after today: today's own, or else the nearest past one. MORE
  // has no start date, so the comparison is false for it. The result is -1 when everything lies
  // ahead.
  const nearest = rows.findIndex(({ start_date }) => start_date <= day);
  // With the next days above it and the last ones below.
  useLayoutEffect(() => {
    // With today's row at index 40 this is row 45, or the last row if the list ends sooner.
    // Nothing scrolls when today's row is already first or there is none. The effect depends on
    // the filter alone, so an edit or the expansion doesn't move the list under the user.
    const row = rows[Math.min(nearest + ROWS_BELOW_TODAY, rows.length - 1)];
    if (nearest > 0 && row) table.current?.scrollToRow(row.id);
  }, [filter]);
  return (
    <Stack grow class="agenda">
      <Toolbar>
        <header>
          <h1>{quietEmoji('📋 전체 일정 및 반복 일정 관리')}</h1>
          <Hint>
            공용 일정과 개인 일정, 반복 규칙(매일/매주/매월/매년) 및 사전 알림 설정을 한눈에 관리합니다.
          </Hint>
        </header>
        <Select
          id="agenda-type-filter"
          aria-label="일정 종류"
          options={FILTER_OPTIONS}
          value={filter}
          onChange={(filter) => view.patch({ filter })}
        />
        <Button
          id="btn-agenda-new"
          variant="primary"
          onClick={() => openEventModal(null, state.selectedDate)}
        >
          + 새 일정 추가
        </Button>
      </Toolbar>
      <DataTable
        grow
        bodyId="agenda-tbody"
        rows={rows}
        columns={isPhone ? PHONE_COLUMNS : COLUMNS}
        scrollKey={filter}
        tableRef={table}
        rowClass={({ start_date }) => start_date === day && 'today'}
        empty="표시할 일정이 없습니다."
        onRowOpen={({ id }) => openEventModal(id)}
        groupRow={(row) =>
          row === MORE && (
            <Button class="show-all" variant="ghost" onClick={() => view.patch({ isExpanded: true })}>
              ⚡ 최근 일정 {FIRST_ROWS}건을 먼저 표시했습니다 · 클릭하여 이전 일정 +{formatAmount(hidden)}건
              모두 보기
            </Button>
          )
        }
      />
    </Stack>
  );
}

/**
 * The key is the name by which switchTab opens the tab.
 */
export const agendaTab: Tab = { key: 'agenda', label: '📋 일정목록·반복', Screen: Agenda };
