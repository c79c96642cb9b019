/** What one click does to an event in a list. A click that is passed in doesn't reach the card below. */

import { paidPatch, withBillInStep } from '../../books/documents/giro-bill';
import { copyable, readable } from '../../books/readable';
import { datesFrom, getRecurrenceLabel, isRecurring, lastDayOfWork } from '../../books/recurrence';
import { reminderOfReopening } from '../../books/reopened';
import { toWon } from '../../books/rules/amounts';
import { namesStage } from '../../books/rules/claims/stages';
import {
  carriesMoney,
  isBookEntry,
  isGiroBillEvent,
  isOpeningBalance,
  isPurchaseStatementEvent,
  isSalesStatementEvent,
  isSettlementVoucher,
  ledgerSideOf,
  withLedgerData,
} from '../../books/rules/classify';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { noteOnBilledOffer, noteOnRepeatedPayment } from '../../books/rules/repeats';
import { asUnsettled, withoutMoney } from '../../books/rules/settlement/booking';
import { togglePayment } from '../../books/rules/settlement/payment-badge';
import { isMarkedPaid } from '../../books/rules/settlement/replaced-payment';
import { presentDay } from '../../books/rules/unfinished';
import { withoutReceipts } from '../../books/titles/smart-title';
import { canEditEvent, canViewEvent, mayWriteInScope } from '../../books/visibility';
import { callCommand, command } from '../../core/command';
import { changeRows, commitRows, findRow } from '../../core/data/rows';
import { noteOnWaiting } from '../../core/outcome';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission, requireFinance } from '../../core/user/rights';
import { monthOf, now, today } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { formatWon } from '../../core/values/money';
import { confirmAction, copyWithFeedback, isPhoneLayout, whenStill } from '../../ui';
import { eventDraft } from '../event-modal/draft';
import { openEventModal, openedDay, sourceOfForm } from '../event-modal/open';
import { recordOf } from '../event-modal/record';
import { visitOf } from '../visit';
import { deleteEvent } from './delete-event';
import { rowsOfTick } from './done-offer';
import { eventNoticeText } from './messenger-texts';
import { monthQuestion, textOfDeleting } from './month-question';

function eventOfClick(id: string, click?: Event | null) {
  click?.stopPropagation();
  return findRow('cal_events', id);
}

async function change(id: string, fields: Partial<CalendarEvent>, toast: string) {
  if ((await changeRows('cal_events', id, fields)) !== 'failed') showToast(toast);
}

/** A job's money leaves the books with it, which is no step for somebody from whom it is hidden. */
export function mayDelete(event: CalendarEvent): boolean {
  if (canEditEvent(event)) return !carriesMoney(event) || requireFinance('금액이 있는 일정 삭제');
  showToast('삭제 권한이 없습니다.', 'error');
  return false;
}

/** Who ends a contract means the days to come, and not what the client still owes for it. */
const seriesQuestion = (
  event: CalendarEvent,
) => `'${readable(event).title}'은(는) 반복 일정입니다 (${getRecurrenceLabel(event)}).
지난 날과 앞으로의 날까지 전체를 삭제하시겠습니까?${carriesMoney(event) ? ' 장부에 적힌 금액도 함께 빠집니다.' : ''}
하루만 빼려면 일정을 열어 [이 날 제외]를 누르고, 앞으로의 날만 끝내려면 [반복 종료일]을 적어 주세요.`;

/** Deletes a repeating event as a whole, whichever day was clicked. */
export const deleteQuestion = (event: CalendarEvent) => ({
  text: [
    isRecurring(event) ? seriesQuestion(event) : `'${readable(event).title}' 일정을 삭제하시겠습니까?`,
    textOfDeleting(event),
  ]
    .filter(Boolean)
    .join('\n\n'),
  confirmLabel: isRecurring(event) ? '전체 삭제' : '삭제',
  danger: true,
});

/** The phone has no way to the backups, but the assistant opens the trash there. */
export const whereToRestore = (onPc: string) =>
  isPhoneLayout() ? 'AI 비서에게 "삭제한 거 복구해줘"라고 하시면 복원 가능' : onPc;

export const quickDeleteEventById = command(
  'quickDeleteEventById',
  async (id: string, click?: Event | null, skipQuestion = false): Promise<boolean> => {
    const event = eventOfClick(id, click);
    if (!event || !mayDelete(event)) return false;
    const { title } = readable(event);
    if (!skipQuestion && !(await confirmAction(deleteQuestion(event)))) return false;
    if ((await deleteEvent(id)) === 'failed') return false;
    showToast(`🗑️ '${title}' 일정이 삭제되었습니다. (${whereToRestore('[백업·변경이력]에서 복원 가능')})`);
    return true;
  },
);

/** "학원 중도금 1000만원" ticked off: the money may have come, and isn't in the ledger by that. */
const noteOnMoneyToEnter = (event: CalendarEvent): string =>
  !event.is_done &&
  hasFinancePermission() &&
  namesStage(event.title ?? '') &&
  !carriesMoney(event) &&
  claimOn(event.client_name ?? '').balance > 0
    ? ' 돈을 받으셨으면 매출 원장의 [수금 등록]으로 적어 주세요.'
    : '';

export const toggleEventDone = command('toggleEventDone', async (id: string, click?: Event) => {
  const event = eventOfClick(id, click);
  if (!event) return;
  if (isGiroBillEvent(event)) return callCommand('toggleGiroBillPaidStatus', id);
  const { title, is_done: wasDone } = readable(event);
  const question = `'${title}'은(는) 반복 일정입니다 (${getRecurrenceLabel(event)}).\n전체를 완료 처리하면 앞으로의 날도 완료로 표시되고 알림이 오지 않습니다.`;
  if (isRecurring(event) && !wasDone && !(await confirmAction({ text: question, confirmLabel: '전체 완료' })))
    return;
  // Who ticks a long job off in the evening may mean that day alone.
  const end = event.end_date ?? '';
  const isUnderWay = !isRecurring(event) && end > event.start_date && end > today();
  const rest = isUnderWay ? ` (${end}까지 전체)` : '';
  const toast = wasDone
    ? `↩️ '${title}' 완료 표시를 해제했습니다.`
    : `✅ '${title}' 일정을 완료 처리했습니다.${rest}`;
  const rows = await rowsOfTick(event);
  if (rows === null) return;
  const done = rows?.find((row) => row.id === id) ?? { ...event, is_done: !wasDone };
  const outcome = await (rows
    ? commitRows({ cal_events: rows }, { audit: event.title })
    : changeRows('cal_events', id, { is_done: done.is_done }));
  if (outcome !== 'failed')
    showToast(toast + noteOnWaiting(outcome) + noteOnBilledOffer(event, done) + noteOnMoneyToEnter(event));
});

export const toggleEventStar = command('toggleEventStar', async (id: string, click?: Event) => {
  const event = eventOfClick(id, click);
  if (!event) return;
  const toast = event.is_starred
    ? '중요 상단고정이 해제되었습니다.'
    : `⭐ '${readable(event).title}' 일정이 중요 상단고정 되었습니다.`;
  await change(id, { is_starred: !event.is_starred }, toast);
});

export const toggleEventSubtaskDirect = command(
  'toggleEventSubtaskDirect',
  async (id: string, index: number, click?: Event) => {
    const steps = eventOfClick(id, click)?.subtasks;
    const step = steps?.[index];
    if (step)
      await changeRows('cal_events', id, { subtasks: steps.with(index, { ...step, done: !step.done }) });
  },
);

export const toggleEventPaymentPaid = command('toggleEventPaymentPaid', async (id: string, click?: Event) => {
  const event = eventOfClick(id, click);
  if (!event) return;
  const isPaid = () => isMarkedPaid(findRow('cal_events', id) ?? event);
  const retry = whenStill(isPaid, () => toggleEventPaymentPaid(id));
  if (!requireFinance('수금/미수금 상태 변경', retry)) return;
  const isPurchase = isPurchaseStatementEvent(event);
  const toggled = togglePayment(id);
  const ask = monthQuestion(toggled.map((after) => ({ before: findRow('cal_events', after.id), after })));
  if (ask && !(await ask())) return;
  const rows = ask ? togglePayment(id) : toggled;
  if (!rows.length) return showToast('수금·지급 전표의 금액은 전표 화면에서 수정해 주세요.', 'warn');
  const remind = reminderOfReopening([id]);
  const saving = commitRows({ cal_events: rows }, { audit: event.title });
  if ((await saving) === 'failed') return;
  const received = toWon(rows[0]!.paid_amount);
  const toasts = isPurchase
    ? ['⚠️ 미지급 상태로 변경되었습니다.', `💸 '${event.title}' 전액 지급완료 처리되었습니다!`]
    : ['⚠️ 미수금 상태로 변경되었습니다.', `💰 '${event.title}' 전액 완납(수금완료) 처리되었습니다!`];
  if (isMarkedPaid(rows[0]!)) showToast(toasts[1]! + noteOnRepeatedPayment(event, rows[0]!), 'success');
  else if (!received) showToast(toasts[0]!, 'success');
  else showToast(`↩️ 이미 받은 ${formatWon(received)}은 그대로 두고 되돌렸습니다.`, 'success');
  await remind(saving);
});

const copyNotice = (event: CalendarEvent, date?: string) =>
  copyWithFeedback(eventNoticeText(event, hasFinancePermission(), visitOf(event, date)), {
    toast: '💬 직원용 일정 안내가 복사되었습니다! (Ctrl+V로 붙여넣기)',
    failure: '복사 실패: 브라우저 권한을 확인하세요.',
    failureKind: 'error',
  });

/** What stands in the form holds, whether it is saved yet or not. */
export const copyFormForKakao = () =>
  copyNotice(recordOf(eventDraft.get(), sourceOfForm(), hasFinancePermission()), openedDay.get());

/** `date` is the day that was clicked, which of a repeating event names the visit. */
export const copyEventForKakao = command(
  'copyEventForKakao',
  async (id: string, click?: Event | null, date?: string) => {
    const event = eventOfClick(id, click);
    if (event) await copyNotice(event, date);
  },
);

/** The ledger's record of a sale, ordered again, is work that somebody has to do and mark as done. */
function asJob(event: CalendarEvent): CalendarEvent {
  if (!isSalesStatementEvent(event) || !isBookEntry(event)) return event;
  return {
    ...withLedgerData(event, { voucherType: undefined, showOnCalendar: undefined }),
    title: event.title.replace(/^\[출고·매출[^\]]*\]\s*/, '').replace(' · ', ' '),
    // The line that booking wrote tells what the first one came to.
    description: event.description?.replace(/^\[[^\]]*(?:전표|기장)[^\]]*\].*\n?/, '') ?? '',
  };
}

/** Without the finance right the copy has no price. */
function copyOf(event: CalendarEvent): CalendarEvent {
  if (!hasFinancePermission()) return withoutMoney(copyable(event));
  return isGiroBillEvent(event) ? { ...event, ...paidPatch(event, false) } : asJob(asUnsettled(event));
}

/**
 * A repeating event goes on from the given day. Only its first visit is booked, though: a later one is copied to be billed,
 * and would stand in the calendar twice from then on. What is over, or was begun in a month that is, is ordered anew today,
 * and not owed since then. Of work that was put off, the copy is done when it goes on.
 */
function datesOfCopy(event: CalendarEvent, date?: string): Partial<CalendarEvent> {
  if (isRecurring(event)) {
    const dates = datesFrom(event, visitOf(event, date).start_date);
    const isBilled = Boolean(event.amount || event.expense_amount) && dates.start_date! > event.start_date;
    return isBilled ? { ...dates, recurrence_type: 'none' } : dates;
  }
  const day = presentDay(event);
  const isPast = lastDayOfWork(event) < today() || monthOf(day) < monthOf(today());
  return datesFrom(event, isPast ? today() : day);
}

/** Opens a copy of the event. It is booked when its user saves it. */
export const duplicateEvent = command('duplicateEvent', (id: string, date?: string) => {
  const event = findRow('cal_events', id);
  if (!event || !canViewEvent(event) || !mayWriteInScope(event.scope)) return;
  // A copy would claim the same payments a second time.
  if (isSettlementVoucher(event) || isOpeningBalance(event)) {
    return showToast(
      '수금·지급 전표와 기초이월은 복제할 수 없습니다. 전표 화면에서 새로 등록해 주세요.',
      'warn',
    );
  }
  const source = copyOf(event);
  const copy: CalendarEvent = structuredClone({
    ...withBillInStep({ ...source, ...datesOfCopy(event, date) }, source),
    id: uuid(),
    title: `${ledgerSideOf(event) === 'purchase' ? source.title : withoutReceipts(source.title)} (복제)`,
    is_done: false,
    subtasks: source.subtasks?.map((step) => ({ ...step, done: false })),
    created_at: now(),
  });
  openEventModal(null, null, copy);
  showToast(`📋 '${source.title}' 일정의 복사본을 열었습니다. 날짜나 제목을 고치고 저장하면 등록됩니다.`);
});
