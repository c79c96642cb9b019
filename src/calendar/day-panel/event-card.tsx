/*
 * Draws one event of a day's list, either as a single line or as a whole card with badges, links,
 * checklist, pictures and footer actions. EventCard picks the form from isLine and from its own
 * unfolded state, the only state kept here; changes to the event go out through imported actions
 * by id. A click on the body opens the event, while clicks inside CONTROLS are left to the control
 * that was hit. The date passed down is the visit being shown, and it decides the done look, the
 * day count, whether the amount appears and which visit an action concerns.
 */
import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { readable } from '../../books/readable';
import {
  alertMinutesOf,
  getRecurrenceLabel,
  isBookedOn,
  isRecurring,
  occurrenceOn,
  timeSpanOf,
} from '../../books/recurrence';
import {
  isBookEntry,
  isDelivery,
  isGiroBillEvent,
  isPurchaseStatementEvent,
  looksDone,
  remindsOfBill,
} from '../../books/rules/classify';
import { callCommand } from '../../core/command';
import { getEventImages } from '../../core/device/images';
import type { CalendarEvent, Subtask } from '../../core/types';
import { safeColor } from '../../core/values/colors';
import { copyEventImageAt, openEventGalleryLightbox, saveEventImageAt } from '../../images/event-images';
import { ImageStrip } from '../../images/image-strip';
import {
  Badge,
  Checkbox,
  copyWithFeedback,
  cx,
  Icon,
  isOnControl,
  quietEmoji,
  runAction,
  SmallButton,
  toneClass,
} from '../../ui';
import { scheduleFollowUpAS } from '../actions/follow-up';
import {
  copyEventForKakao,
  duplicateEvent,
  toggleEventDone,
  toggleEventPaymentPaid,
  toggleEventStar,
  toggleEventSubtaskDirect,
} from '../actions/quick-actions';
import { openWorkFolderPath } from '../actions/work-folder';
import { DdayBadge, ddayOf } from '../dday';
import { openEventModal } from '../event-modal/open';
import { kakaoMapUrl, MapLink, naverMapUrl } from '../maps';
import { amountBadgeOf } from './amount-badge';
import { QuoteBox } from './quote-box';

/**
 * A day has 1440 minutes, and whatever is that long or longer reads 하루전, so 2880 does too. Alerts
 * of 1440 and 30 give "하루전, 30분전". No alerts give an empty string, which the card replaces with
 * 없음.
 */
const alertsOf = (event: CalendarEvent) =>
  alertMinutesOf(event)
    .map((minutes) => (minutes >= 1440 ? '하루전' : `${minutes}분전`))
    .join(', ');

/** The parts of a card that answer a click themselves. */
const CONTROLS = 'a, button, label, .day-event-links, .day-event-steps, .day-event-quote';

interface BadgeButtonProps {
  /**
   * Reaches the page only on the clickable form; the plain label drops it.
   */
  title: string;
  class?: string;
  /** Without it the badge is only a label. */
  onClick: (() => unknown) | false;
  children: ComponentChildren;
}

/**
 * Because onClick may be false, a caller can write a condition followed by && and the handler, and
 * gets a button or a label accordingly. The click's detail counts clicks in a row: 1 for the
 * first, 2 for the second of a double click, and 0 for a press from the keyboard, which therefore
 * still runs.
 */
const BadgeButton = ({ onClick, title, children, ...props }: BadgeButtonProps) =>
  onClick ? (
    <button
      class={cx('badge', props.class)}
      title={title}
      // The second half of a double click would take back what the first has done.
      onClick={({ detail }) => void (detail < 2 && runAction(onClick))}
    >
      {quietEmoji(children)}
    </button>
  ) : (
    <span class={cx('badge', props.class)}>{quietEmoji(children)}</span>
  );

/**
 * The client's name, not an id, is what both commands receive, so the history that opens is the
 * one for the name exactly as the event spells it. The event itself only decides between the bill
 * manager and the client history.
 */
function ClientBadge({ event, client }: { event: CalendarEvent; client: string }) {
  const isBill = isGiroBillEvent(event);
  const open = isBill ? 'openGiroBillManagerModal' : 'openClientHistoryModal';
  const target = isBill ? '지로·고지서 내역 보기' : '거래처의 전체 일정 누적 이력 모아보기';
  return (
    <BadgeButton title={`클릭하여 '${client}' ${target}`} onClick={() => callCommand(open, client)}>
      {isBill ? '🏛️' : '🏢'} {client}
    </BadgeButton>
  );
}

/**
 * Keyed by the kind of badge that amountBadgeOf returns. A new kind needs its tone here, or the
 * lookup in AmountBadge no longer passes the type check.
 */
const AMOUNT_TONES = { paid: 'success', billed: 'warn', unpaid: 'danger' } as const;

/**
 * Shows the amount, and where canToggle allows it, a click switches between paid and unpaid.
 * Otherwise the same text stands as a label without a tooltip.
 */
function AmountBadge({ event }: { event: CalendarEvent }) {
  const badge = amountBadgeOf(event);
  if (!badge) return null;
  // Asked first both in the tooltip and in the handler, so an event that is a bill and also a
  // purchase statement is worded as a bill and toggled as one. Keep the two in the same order, or
  // the tooltip would promise something other than the click does.
  const isBill = isGiroBillEvent(event);
  return (
    <BadgeButton
      class={cx('amount-badge', badge.kind, toneClass(AMOUNT_TONES[badge.kind]))}
      title={`클릭하여 ${isBill ? '납부완료 ↔ 미납' : isPurchaseStatementEvent(event) ? '지급완료 ↔ 미지급' : '수금완료 ↔ 미수금'} 상태 전환`}
      onClick={
        badge.canToggle &&
        (() =>
          isBill ? callCommand('toggleGiroBillPaidStatus', event.id) : toggleEventPaymentPaid(event.id))
      }
    >
      {badge.text}
    </BadgeButton>
  );
}

/**
 * The click is not cancelled, so it does two things: it copies the number and still lets the
 * browser follow the tel: link. The copy serves a desktop without a dialler, the link a phone.
 * Children come before the number; the whole card puts an icon there, the single line nothing.
 */
const PhoneLink = ({ phone, children }: { phone: string; children?: ComponentChildren }) => (
  <a
    href={`tel:${phone}`}
    title="클릭하여 전화번호 복사 / 모바일 통화"
    onClick={() => copyWithFeedback(phone, { toast: `📞 전화번호(${phone})가 복사되었습니다!` })}
  >
    {children}
    {phone}
  </a>
);

/**
 * Each part depends on its own field, and a place brings both map links with it. The wrapper's
 * class is listed in CONTROLS, so a click that lands between two links does not open the event.
 */
function Links({ event }: { event: CalendarEvent }) {
  // Taken out as constants, so that the check on folder still holds for the type inside its click
  // handler, which runs later.
  const { location: place, contact_phone: phone, work_folder: folder } = event;
  // Empty strings count as missing here. Without this return, an event with none of the three
  // would leave an empty row on the card.
  if (!place && !phone && !folder) return null;
  return (
    <div class="day-event-links">
      {place && <span class="day-event-place">{quietEmoji(`📍 ${place}`)}</span>}
      {place && (
        <>
          <MapLink url={naverMapUrl(place)} title="네이버 지도에서 위치 보기">
            🗺️ 네이버지도
          </MapLink>
          <MapLink url={kakaoMapUrl(place)} title="카카오맵에서 위치 보기">
            🚕 카카오맵
          </MapLink>
        </>
      )}
      {phone && (
        <PhoneLink phone={phone}>
          <Icon emoji="📞" />{' '}
        </PhoneLink>
      )}
      {folder && (
        <button
          title={`윈도우 탐색기로 작업 폴더 바로 열기 (${folder})`}
          onClick={() => openWorkFolderPath(folder)}
        >
          <Icon emoji="📂" /> 작업폴더 열기
        </button>
      )}
    </div>
  );
}

/**
 * A step is known only by its position: the index is the key and also what
 * toggleEventSubtaskDirect receives. The steps must therefore arrive complete and in their stored
 * order; a filtered or sorted list would tick the wrong one. With 2 of 5 done the heading ends in
 * (2/5).
 */
const Checklist = ({ id, steps }: { id: string; steps: readonly Subtask[] }) => (
  <div class="day-event-steps">
    <strong>
      {quietEmoji(`☑️ 세부 진행 체크 (${steps.filter((step) => step.done).length}/${steps.length})`)}
    </strong>
    {steps.map((step, index) => (
      <Checkbox
        key={index}
        class={cx(step.done && 'done')}
        value={step.done}
        onChange={() => void toggleEventSubtaskDirect(id, index)}
      >
        {step.text}
      </Checkbox>
    ))}
  </div>
);

export interface CardProps {
  event: CalendarEvent;
  /** The day in whose list the card stands: a repeating job has one there for each visit. */
  date: string;
  /**
   * When false, the amount badge and the quote box are left out; the other parts do not depend on
   * it.
   */
  showsMoney: boolean;
  /** A low window: one line until it is unfolded. */
  isLine: boolean;
}

/**
 * Holds no state of its own. The single line passes isOpen as false throughout, since unfolding
 * replaces that line with the whole card, whose button then folds it again.
 */
const UnfoldButton = ({ isOpen, toggle }: { isOpen: boolean; toggle: () => void }) => (
  <SmallButton
    icon={isOpen ? '▲' : '▼'}
    class="day-event-unfold"
    title={isOpen ? '접기' : '더보기'}
    aria-expanded={isOpen}
    onClick={toggle}
  />
);

/** When, for whom, and the number to call. */
const EventLine = ({ event, date, unfold }: { event: CalendarEvent; date: string; unfold: () => void }) => (
  <article
    class={cx('day-event', 'line', looksDone(event, date) && 'done')}
    style={`--event:${safeColor(event.color)}`}
    title={readable(event).title}
    data-event-id={event.id}
    onClick={(click) => isOnControl(click, CONTROLS) || openEventModal(event.id, date)}
  >
    {!event.all_day && <time>{event.start_time}</time>}
    <h3>
      <button class="truncate" onClick={() => openEventModal(event.id, date)}>
        {event.client_name || readable(event).title}
      </button>
    </h3>
    {event.contact_phone && <PhoneLink phone={event.contact_phone} />}
    <UnfoldButton isOpen={false} toggle={unfold} />
  </article>
);

/**
 * Text comes from readable, while flags, colours and the id come from the event itself.
 */
export function EventCard({ event, date, showsMoney, isLine }: CardProps) {
  const { id } = event;
  const { title, description: memo, subtasks: steps } = readable(event);
  // True for a delivery until it is done, which gives it a tick box even when it is a book entry.
  const isToDeliver = isDelivery(event) && !event.is_done;
  // An ordinary job can be ticked and unticked. A book entry cannot, except a delivery still to be
  // made: ticking it sets is_done, isToDeliver turns false, and the box disappears together with
  // the 완료됨 badge. A card that reminds of a bill on this date has no box in any of these cases.
  const canBeTicked = (!isBookEntry(event) || isToDeliver) && !remindsOfBill(event, date);
  // Matters only while the list has no room for whole cards, which the style sheet knows.
  const [isOpen, setOpen] = useState(false);
  // The state lives here and not in EventLine, so it survives the swap between the two forms. The
  // return has to stay below useState, since hooks must run in the same order on each render. When
  // isLine is false, the whole card is drawn whatever isOpen says, and isOpen then only sets the
  // class and the arrow.
  if (isLine && !isOpen) return <EventLine event={event} date={date} unfold={() => setOpen(true)} />;
  // The title is a button with its own handler because the article ignores clicks on buttons; this
  // way one click opens the event once, and the keyboard can reach it. The done look asks
  // looksDone for this date, whereas the box and the badge read is_done, so the two can differ. An
  // amount needs both showsMoney and isBookedOn, which keeps it off the days of an event on which
  // it is not booked.
  return (
    <article
      class={cx(
        'day-event',
        looksDone(event, date) && 'done',
        event.is_starred && 'starred',
        isOpen && 'open',
      )}
      style={`--event:${safeColor(event.color)}`}
      data-event-id={id}
      onClick={(click) => isOnControl(click, CONTROLS) || openEventModal(id, date)}
    >
      <header>
        <time>{timeSpanOf(event, ' ~ ')}</time>
        <DdayBadge {...ddayOf(occurrenceOn(event, date))} />
        {event.is_done && canBeTicked && <Badge tone="success">✓ 완료됨</Badge>}
        <span class="spacer" />
        <UnfoldButton isOpen={isOpen} toggle={() => setOpen(!isOpen)} />
        <SmallButton
          icon={event.is_starred ? '⭐' : '☆'}
          title="중요 일정 상단 고정"
          onClick={() => void toggleEventStar(id)}
        />
      </header>
      <div class="day-event-title">
        {canBeTicked && (
          <Checkbox
            title="완료 체크"
            aria-label="완료 체크"
            value={Boolean(event.is_done)}
            onChange={() => void toggleEventDone(id)}
          />
        )}
        <h3>
          <button onClick={() => openEventModal(id, date)}>{title}</button>
        </h3>
      </div>
      <div class="day-event-badges">
        <Badge>
          {event.scope === 'shared' ? '🌐 공용' : '🔒 개인'} · {event.category || '업무'}
        </Badge>
        {event.client_name && <ClientBadge event={event} client={event.client_name} />}
        {showsMoney && isBookedOn(event, date) && <AmountBadge event={event} />}
      </div>
      <Links event={event} />
      <div class="day-event-rest">
        {steps?.length ? <Checklist id={id} steps={steps} /> : null}
        {memo ? (
          <p class="day-event-memo">
            <Icon emoji="📝" /> <strong>일정 메모:</strong> {memo}
          </p>
        ) : (
          <p class="day-event-memo empty">(등록된 상세 메모 없음 - 클릭하여 메모 입력)</p>
        )}
        {showsMoney && <QuoteBox event={event} />}
        <ImageStrip
          images={getEventImages(event)}
          copyTitle="이미지 복사 (Ctrl+V 붙여넣기)"
          onOpen={(index) => openEventGalleryLightbox(id, index)}
          onCopy={(index) => copyEventImageAt(id, index)}
          onSave={(index) => saveEventImageAt(id, index)}
        />
        <p class="day-event-meta">
          <span>{quietEmoji(`👤 ${event.owner_name || '작성자'}`)}</span>
          {isRecurring(event) && <span>{quietEmoji(`🔁 ${getRecurrenceLabel(event)}`)}</span>}
          <span>{quietEmoji(`⏰ 알림: ${alertsOf(event) || '없음'}`)}</span>
        </p>
        <footer>
          <SmallButton
            variant="ghost"
            title="현장에 갈 직원에게 보낼 안내문 복사 (회사 메모와 진행체크 포함)"
            onClick={() => copyEventForKakao(id, null, date)}
          >
            💬직원안내
          </SmallButton>
          <SmallButton
            variant="ghost"
            title="1년 뒤 A/S·정기점검 일정 원클릭 예약"
            onClick={() => scheduleFollowUpAS(id, null, date)}
          >
            🔧점검예약
          </SmallButton>
          <SmallButton variant="ghost" title="이 일정 복제하기" onClick={() => duplicateEvent(id, date)}>
            📋복제
          </SmallButton>
        </footer>
      </div>
    </article>
  );
}
