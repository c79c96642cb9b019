/** The day at a glance for whoever sits at the screen. */
import './briefing.css';
import { readable } from '../../books/readable';
import { userChanged } from '../../core/app-events';
import { callCommand, command } from '../../core/command';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { parseDay, today, WEEKDAYS } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import {
  Button,
  closeModal,
  EmptyState,
  Icon,
  Kpi,
  KpiRow,
  Modal,
  ModalHeader,
  quietEmoji,
  Section,
  SmallButton,
  showModal,
  useEmitter,
  useRows,
} from '../../ui';
import { openEventModal } from '../event-modal/open';
import { briefingFigures } from './figures';

/**
 * Opening, closing and the modal itself must use the same id; the id of the heading is built from
 * it too.
 */
const ID = 'quick-daily-briefing-modal';

export const openDailyBriefingModal = command('openDailyBriefingModal', () => showModal(ID));

/**
 * Returns a click handler that closes the briefing before it opens the next window, so the two
 * don't lie on top of each other. The result of the opener is passed on.
 */
const leaveFor = (open: () => unknown) => () => {
  closeModal(ID);
  return open();
};

function TodayRow({ event }: { event: CalendarEvent }) {
  // Keeps digits and plus signs for the tel: link, so "+82 2-123" becomes "+822123". A missing
  // number gives undefined and one without digits an empty string; both hide the call button.
  const phone = event.contact_phone?.replace(/[^\d+]/g, '');
  return (
    <li>
      <div>
        <strong>{readable(event).title || '(제목 없음)'}</strong>
        <p class="hint">
          {quietEmoji(event.start_time && !event.all_day ? `⏰ ${event.start_time}` : '📅 종일')}
          {event.client_name && (
            <>
              {' · '}
              <Icon emoji="🏢" /> {event.client_name}
            </>
          )}
          {event.is_done && ' · ✓ 완료됨'}
        </p>
      </div>
      {phone && (
        <a class="btn btn-sm" href={`tel:${phone}`}>
          {quietEmoji('📞 전화')}
        </a>
      )}
      <SmallButton onClick={leaveFor(() => openEventModal(event.id, today()))}>📄 열기</SmallButton>
    </li>
  );
}

/**
 * The unpaid sum comes with the row from the briefing's figures and is not worked out from the
 * event here, so it agrees with the total above. Without a client the title stands in, then a
 * general word.
 */
const UnpaidRow = ({ event, unpaid }: { event: CalendarEvent; unpaid: number }) => (
  <li>
    <div>
      <strong>{event.client_name || event.title || '거래처'}</strong>
      <p class="hint">
        {event.start_date} · {event.title}
      </p>
    </div>
    <strong class="tone-danger">{formatWon(unpaid)}</strong>
  </li>
);

function Briefing() {
  // Changed events or memos draw the briefing again, and so does another user below: without that,
  // the sums of somebody with the finance permission could stay on screen for the next one.
  useRows('cal_events', 'cal_memos');
  useEmitter(userChanged);
  // Heading, figures and the button for a new event share this one date, so they can't disagree
  // when midnight passes between them.
  const date = today();
  // Months count from 0, so March is 2 and the heading adds one. Weekdays count from Sunday as 0,
  // which the list of their names has to follow.
  const day = parseDay(date);
  // Decides three places: the outstanding balance, the month's revenue and the list of unpaid
  // jobs. The figures are worked out either way and only their display is withheld. Anybody else
  // sees the connection in place of the balance, as it was when last drawn.
  const showsMoney = hasFinancePermission();
  // The list of unpaid jobs may be empty even for those who see money; its section is then left
  // out, while an empty day still shows a message.
  const { events, openMemos, monthRevenue, unpaidTotal, largestUnpaid } = briefingFigures(date);
  return (
    <>
      <ModalHeader>
        <div class="modal-heading" id={`${ID}-title`}>
          <h2 id="briefing-modal-title">
            <Icon emoji="☀️" /> 오늘의 브리핑 ({day.getMonth() + 1}월 {day.getDate()}일{' '}
            {WEEKDAYS[day.getDay()]}요일)
          </h2>
        </div>
        <Button variant="ghost" onClick={() => closeModal(ID)}>
          ✕ 닫기
        </Button>
      </ModalHeader>
      <div id="briefing-modal-body" class="modal-body">
        <KpiRow>
          <Kpi label="📅 오늘 일정" value={`${events.length}건`} />
          <Kpi label="📝 미완료 메모" value={`${openMemos}건`} />
          {showsMoney ? (
            <Kpi
              label="💰 미수 잔액"
              value={formatWon(unpaidTotal)}
              tone={unpaidTotal > 0 ? 'danger' : 'success'}
            />
          ) : (
            <Kpi label="📡 연결 상태" value={navigator.onLine ? '정상 동기화' : '오프라인'} />
          )}
        </KpiRow>
        {showsMoney && (
          <p class="briefing-revenue">
            <span>{quietEmoji('📈 이번 달 누적 청구·매출')}</span> <strong>{formatWon(monthRevenue)}</strong>
          </p>
        )}
        <Section
          title={`📋 오늘 예정 일정 (${events.length}건)`}
          actions={
            <SmallButton onClick={leaveFor(() => openEventModal(null, date))}>+ 오늘 일정 추가</SmallButton>
          }
        >
          {events.length ? (
            <ul>
              {events.map((event) => (
                <TodayRow key={event.id} event={event} />
              ))}
            </ul>
          ) : (
            <EmptyState>오늘 예정된 일정이 없습니다. 여유롭게 하루를 계획해 보세요! ✨</EmptyState>
          )}
        </Section>
        {showsMoney && largestUnpaid.length > 0 && (
          <Section
            title={`💰 미수금 확인 필요 (상위 ${largestUnpaid.length}건)`}
            actions={
              <SmallButton onClick={leaveFor(() => callCommand('openSettlementModal'))}>
                전체 정산소 →
              </SmallButton>
            }
          >
            <ul>
              {largestUnpaid.map((row) => (
                <UnpaidRow key={row.event.id} {...row} />
              ))}
            </ul>
          </Section>
        )}
      </div>
    </>
  );
}

/**
 * Nothing is typed into the briefing, so closing it by a click beside it loses nothing.
 */
export const BriefingModal = () => (
  <Modal id={ID} class="briefing" width="540px" closesUnasked closeOnBackdrop>
    <Briefing />
  </Modal>
);
