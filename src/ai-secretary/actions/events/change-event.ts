/** Changes an event of the calendar, and takes that back. */

import { isOnlySupplier } from '../../../books/party/directory';
import { isRecurring } from '../../../books/recurrence';
import { remindOfIssuedPapers } from '../../../books/rules/issued-papers';
import { noteOnBilledOffer } from '../../../books/rules/repeats';
import { resumedDays, resumedOn } from '../../../books/rules/unfinished';
import { canEditEvent } from '../../../books/visibility';
import { mayChangeMonths, withMoneyInPlace } from '../../../calendar/actions/month-question';
import { mayLeaveForm, openEventModal } from '../../../calendar/event-modal/open';
import { changeRows } from '../../../core/data/rows';
import { showToast } from '../../../core/toast';
import type { CalendarEvent } from '../../../core/types';
import { addDays, daysBetween, today, weekdayOf } from '../../../core/values/dates';
import { withToParticle } from '../../../core/values/hangul';
import { inBrackets } from '../../../core/values/text';
import { closeButtons, conversation, say } from '../../conversation';
import { type IntentOf, intent } from '../../intent';
import { billsOffered } from '../../language/ledger/refusals';
import { readDay, readTime } from '../../language/values';
import { NOT_SAVED_YET } from '../../money/booking';
import { bold, button, buttons, card, paragraph } from '../../parts';
import { isMoneyDocument, toldEvent } from '../../schedule';
import type { ChangedEvent, EventChange, EventOrder, Message } from '../../types';
import { explainLedger } from '../ledger/hints';
import { askAll, askWhich, eventOfCard, jumpToDate, stopWaiting } from './event-cards';
import { findCalendarEventsForAiAction } from './find-events';
import { proposeEvent, proposePrice, standsAlready } from './new-event';
import { changeOf, eventAfter, fieldsOf, isAsChanged } from './planned-change';
import { timeOf } from './times';

/**
 * Counted back from today. With today at 2027-03-10 the limit is 2027-02-07: an event that starts
 * before it is not changed unasked when the user named no day.
 */
const LONG_AGO_DAYS = 31;

/**
 * Serves both directions: undoUpdate passes the old values as the change. The result must be
 * compared with 'failed', as both callers do before they tell of any success.
 */
const save = (event: CalendarEvent, change: EventChange) =>
  changeRows('cal_events', event.id, eventAfter(event, change), { audit: event.title });

/**
 * The returned text tells what came of the order, even where nothing was saved, as with a
 * recurring event. It is undefined when the event is gone, may not be edited, was not agreed to or
 * could not be saved; updateChosen then leaves the buttons of its card open.
 */
async function applyUpdateToEv({
  id,
  order,
}: {
  id: string;
  order: EventOrder;
}): Promise<string | undefined> {
  const event = eventOfCard(id);
  if (!event) return undefined;
  if (!canEditEvent(event)) {
    showToast('이 일정을 수정할 권한이 없습니다.', 'error');
    return undefined;
  }
  const { change: planned, told } = changeOf(event, order);
  // Where proposePrice takes the price up, the order ends here with nothing saved. Otherwise it
  // goes on like any other change.
  if (order.newPrice && proposePrice(event, order.newPrice)) return '금액 변경 확인 대기';
  if (!told.length) {
    say('cal', [
      paragraph([
        bold(toldEvent(event).title),
        order.mode === 'amount'
          ? '의 금액은 일정 창에서 직접 바꾸실 수 있어요. 창을 열어드립니다. 아직 바뀐 것은 없습니다.'
          : '에서 무엇을 바꿀지 알아듣지 못했습니다. 일정 창을 열어드립니다. 아직 바뀐 것은 없습니다.',
      ]),
      buttons(button('✏️ 상세 열기', 'openEvent', { id })),
    ]);
    // If the user stays in the form at hand, the button in the answer above is still a way to the
    // event.
    if (await mayLeaveForm()) {
      openEventModal(id);
      // On a phone the form covers the answer.
      showToast('아직 바뀐 것은 없습니다. 이 창에서 고친 뒤 [일정 저장]을 눌러 주세요.', 'info');
    }
    return '일정 창에서 직접 수정하도록 안내';
  }
  // A planned change without a first day, a start time or a set done mark passes. Taking the mark
  // off passes too, as is_done is then falsy.
  if (isRecurring(event) && (planned.start_date || planned.start_time || planned.is_done)) {
    say('cal', [
      paragraph([
        bold(toldEvent(event).title),
        '은(는) 반복 일정이라 날짜·시각·완료 표시를 바꾸면 모든 회차가 함께 바뀝니다. 일정 창에서 직접 정해 주세요.',
      ]),
      buttons(button('✏️ 상세 열기', 'openEvent', { id })),
    ]);
    return '반복 일정은 바꾸지 않음';
  }
  // The change that comes back is the one to save and tell of, not `planned`. No result and an
  // empty list both leave `agreed` undefined, which ends the order before anything is written.
  const [agreed] = (await withMoneyInPlace([{ event, change: planned }])) ?? [];
  if (!agreed) {
    say('idle', '아무것도 바꾸지 않았습니다.');
    return undefined;
  }
  const { change } = agreed;
  // Only the end moves: an event from the 3rd to the 5th that now ends on the 8th still starts on
  // the 3rd. The calendar then jumps to the day the work resumes instead of the first day.
  const isExtended = change.end_date && !change.start_date;
  // These values travel in the undo button together with the saved change, so that undoUpdate can
  // tell whether the event still stands as it was left here, and what to put back.
  const before = fieldsOf(event, change);
  if ((await save(event, change)) === 'failed') {
    say('think', `⚠️ ${NOT_SAVED_YET}`);
    return undefined;
  }
  remindOfIssuedPapers(event, { ...event, ...change });
  const changed = toldEvent({ ...event, ...change });
  conversation.patch({ changedEvent: id });
  jumpToDate(isExtended ? resumedOn(changed) : changed.start_date);
  // Its first day stays, and the money there.
  const done = isExtended
    ? [`📅 ${resumedDays(changed)}에 이어서 진행`, ...told.filter((text) => !text.startsWith('📅'))]
    : told;
  say('wink', [
    paragraph([bold('✅ 일정을 수정했습니다!'), noteOnBilledOffer(event, { ...event, ...change })]),
    card(
      ['• 일정: ', bold(changed.title), ` (${changed.start_date} ${timeOf(changed)})`],
      ['• 변경: ', bold(done.join(' · ') || '수정 완료')],
    ),
    buttons(
      button('↩️ 원래대로 되돌리기', 'undoUpdate', { id, before, after: change }, 'ghost'),
      button('✏️ 상세 열기', 'openEvent', { id }),
    ),
  ]);
  showToast(`✅ ${inBrackets(changed.title)} 일정 수정 완료!`, 'success');
  return `일정 수정 완료: ${changed.title} (${done.join(', ')})`;
}

/** From a card that proposed it. */
export async function updateChosen(args: { id: string; order: EventOrder }, { id }: Message): Promise<void> {
  // Here `id` is the message with the card; the id of the event is in `args`.
  stopWaiting(id);
  if (await applyUpdateToEv(args)) closeButtons(id, '✅ 확인했습니다.');
}

/**
 * The buttons are closed when the event has changed since or the undo is saved. After a refused
 * question or a failed save they stay, so the undo can be tried again.
 */
export async function undoUpdate(changed: ChangedEvent, message: Message): Promise<void> {
  const event = eventOfCard(changed.id);
  if (!event || !canEditEvent(event)) return;
  if (!isAsChanged(event, changed)) {
    closeButtons(message.id, '그 뒤에 다시 바뀐 일정이라 그대로 두었습니다.');
    return;
  }
  // Here `before` is the event as it stands now and `after` the restored one, since an undo is a
  // change of its own to the months it touches.
  if (!(await mayChangeMonths([{ before: event, after: { ...event, ...changed.before } }]))) return;
  if ((await save(event, changed.before)) === 'failed') return;
  closeButtons(message.id, '↩️ 원래 상태로 되돌렸습니다.');
  showToast(`↩️ ${inBrackets(toldEvent(event).title)} 일정 수정을 되돌렸습니다.`, 'info');
}

/** Where an order moves all of them. */
function goalOf({ newDate, newTime, moveDays = 0, moveMinutes = 0 }: EventOrder): string {
  // Days win over minutes, and both win over a date or time. A moveDays of -2 gives "2일 앞으로"; 0
  // counts as no move.
  if (moveDays) return `${Math.abs(moveDays)}일 ${moveDays > 0 ? '뒤로' : '앞으로'}`;
  if (moveMinutes) return `${Math.abs(moveMinutes)}분 ${moveMinutes > 0 ? '뒤로' : '앞으로'}`;
  const day = newDate && `${newDate} (${weekdayOf(newDate)}요일)`;
  return withToParticle([day, newTime].filter(Boolean).join(' '));
}

/** `day` is the next such weekday from today. */
function inWeekOf(own: string, day: string, week: IntentOf<'update_event'>['params']['week']): string {
  // With `day` on Friday 2027-01-08 and the event on Wednesday 2027-01-20, 12 days make 1.71
  // weeks. "after" gives 2 weeks, the 22nd; "before" gives 1, the 15th; "nearest" rounds to 2, the
  // 22nd. On the same weekday "after" and "before" skip the event's own day.
  const weeks = daysBetween(day, own) / 7;
  const away = { after: Math.floor(weeks) + 1, before: Math.ceil(weeks) - 1, nearest: Math.round(weeks) };
  // The lower bound of 0 keeps the result from falling before `day`. A day already past, or an
  // order without a week, is left as it is.
  return week && day >= today() ? addDays(day, 7 * Math.max(0, away[week])) : day;
}

const NOTHING_TO_CHANGE =
  '🔍 수정할 일정을 찾지 못했습니다. 날짜와 일정 제목을 조금 더 정확히 말씀해 주세요! (예: 내일 현장 시공 모레로 옮겨줘)';

export async function changeEvent({ params }: IntentOf<'update_event'>): Promise<string | undefined> {
  const { events, isExact } = findCalendarEventsForAiAction({ ...params, isOnCalendar: true });
  const { mode, isDone, newTitle, newPrice, moveDays, moveMinutes, isOrdered = true } = params;
  // A "complete" order with isDone false takes the done mark off, so it must not count as
  // completing.
  const completes = mode === 'complete' && isDone !== false;
  // What is over is rarely meant, where something else fits too.
  const open = events.filter((event) => !event.is_done);
  // Taking the mark off looks at all events, completing only at open ones. Other changes prefer
  // open ones and fall back to finished ones if nothing else fits.
  const found = isDone !== false && (completes || open.length) ? open : events;
  const [first] = found;
  // Reached only when completing, with every match already done.
  if (!first && events[0]) {
    say('idle', [
      bold(toldEvent(events[0]).title),
      ` (${events[0].start_date}) 일정은 이미 완료되어 있습니다.`,
    ]);
    return '이미 완료된 일정';
  }
  const { vendorName = '', keyword = '' } = params;
  // A price order that meets no event, or only a money document, is about the ledger. Without
  // matching bills it goes on to proposeEvent, if `otherwise` holds something to propose.
  const isBilled = mode === 'amount' && (!first || isMoneyDocument(first));
  const bills = isBilled ? billsOffered(keyword, vendorName, params.sum) : [];
  if (isBilled && (bills[0] || !params.otherwise)) {
    // What the assistant booked into the ledger stands on no day.
    const reply =
      '📒 달력에는 그런 일정이 없습니다. 장부에 등록한 거래는 거래처 원장에서 열어 금액을 고치실 수 있어요.';
    const isPurchase = isOnlySupplier(vendorName);
    return explainLedger(intent('explain_ledger', { vendorName, isPurchase, bills }, reply));
  }
  // 하늘카페 수요일 말고 목요일에 방문, and on that Wednesday stands nothing, or 하늘카페는 목요일로, and only their bills stand anywhere
  const isOther =
    first && ((!isExact && params.date && params.date !== first.start_date) || isMoneyDocument(first));
  if ((!first || isOther) && params.otherwise) return proposeEvent(params.otherwise);
  if (!first) {
    say('think', NOTHING_TO_CHANGE);
    return '수정할 일정 없음';
  }
  // Whoever runs the command may hand on what a model wrote: 2027-1-7, 9:30.
  const day = readDay(params.newDate ?? '', today(), 'ahead');
  // The week is counted from the first event found, and the resulting date goes into the order for
  // whichever events it is applied to.
  const newDate = day && inWeekOf(first.start_date, day, params.week);
  const newTime = readTime(params.newTime ?? '');
  const changeThem = (label: string, order: EventOrder) =>
    button(label, 'changeEvents', { ids: found.map(({ id }) => id), order }, 'confirm');
  if (params.isAll && completes) {
    const question = `✅ 일정 ${found.length}건을 모두 완료 처리할까요?`;
    return askAll(found, question, changeThem(`✅ ${found.length}건 모두 완료`, { mode: 'complete' }));
  }
  // Empty and zero values are left out, but isDone is compared with undefined because false is an
  // order of its own.
  const order: EventOrder = {
    ...(mode && { mode }),
    ...(isDone !== undefined && { isDone }),
    ...(newDate && { newDate }),
    ...(newTime && { newTime }),
    ...(newTitle && { newTitle }),
    ...(newPrice && { newPrice }),
    ...(moveDays && { moveDays }),
    ...(moveMinutes && { moveMinutes }),
  };
  if (params.isAll && mode === 'reschedule') {
    const question = `📅 일정 ${found.length}건을 모두 ${goalOf(order)} 옮길까요?`;
    return askAll(found, question, changeThem(`📅 ${found.length}건 모두 옮기기`, order));
  }
  // An event of another day than the one that was said, of long ago or that is over may not be the one that was meant,
  // and one that is still to come is rarely done. 오늘 하늘카페 시공 완료로 바꿔줘: done today, on whatever day it stands.
  const isLikelyDay =
    params.date && !(mode === 'complete' && params.date === today())
      ? params.date === first.start_date
      : first.start_date >= addDays(today(), -LONG_AGO_DAYS) && !(completes && first.start_date > today());
  // A finished event is changed unasked only to take its done mark off. isOrdered counts as true
  // unless it is given as false.
  const isCertain =
    isOrdered && found.length === 1 && isExact && isLikelyDay && !(first.is_done && isDone !== false);
  // A new price has a card of its own.
  if (isCertain || (newPrice && found.length === 1)) return applyUpdateToEv({ id: first.id, order });
  const choose = (id: string) => button('이 일정 수정', 'updateEvent', { id, order });
  // 하늘카페 현수막 금요일로, and the calendar has only an 어닝 of theirs
  if (params.otherwise && !isExact)
    return proposeEvent(
      params.otherwise,
      standsAlready(first, '그 일정을 바꿀까요, 아니면 새로 하실 일인가요?', choose(first.id)),
    );
  // A single match with nothing to tell falls through to the question below, as there is no change
  // to describe.
  const { told } = changeOf(first, order);
  if (found.length === 1 && told.length)
    return askAll(found, `📅 아래 일정을 이렇게 바꿀까요? ${told.join(' · ')}`, choose(first.id));
  askWhich(`📅 일치하는 일정이 ${found.length}건 있습니다. 어느 일정을 수정할까요?`, found, choose);
  return '수정 대상 일정 선택 대기';
}
