/** What one click does to an event in a list. A click that is passed in doesn't reach the card below. */

import { paidPatch } from '../../books/documents/giro-bill';
import { asUnsettled, saveWithSettlement, setPaymentByHand, withoutMoney } from '../../books/rules/booking';
import {
  isGiroBillEvent,
  isOpeningBalance,
  isPurchaseStatementEvent,
  isSettlementVoucher,
} from '../../books/rules/classify';
import { findLedgerRow } from '../../books/rules/ledgers';
import { canEditEvent, canViewEvent, mayWriteInScope, readableMemo } from '../../books/visibility';
import { callCommand, command } from '../../core/command';
import { hasFinancePermission, requireFinance } from '../../core/rights';
import { changeRows, commitRows, findRow } from '../../core/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { now } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { confirmAction, copyWithFeedback } from '../../ui';
import { openEventModal } from '../event-modal/open';
import { deleteEvent } from './delete-event';
import { eventNoticeText } from './messenger-texts';

function eventOfClick(id: string, click?: Event | null) {
  click?.stopPropagation();
  return findRow('cal_events', id);
}

async function change(id: string, fields: Partial<CalendarEvent>, toast: string) {
  if ((await changeRows('cal_events', id, fields)) !== 'failed') showToast(toast);
}

export function mayDelete(event: CalendarEvent): boolean {
  if (canEditEvent(event)) return true;
  showToast('삭제 권한이 없습니다.', 'error');
  return false;
}

export const quickDeleteEventById = command(
  'quickDeleteEventById',
  async (id: string, click?: Event | null, skipQuestion = false): Promise<boolean> => {
    const event = eventOfClick(id, click);
    if (!event || !mayDelete(event)) return false;
    const { title } = event;
    const question = { text: `'${title}' 일정을 삭제하시겠습니까?`, danger: true };
    if (!skipQuestion && !(await confirmAction(question))) return false;
    if ((await deleteEvent(id)) === 'failed') return false;
    showToast(`🗑️ '${title}' 일정이 삭제되었습니다. ([백업·변경이력]에서 복원 가능)`);
    return true;
  },
);

export const toggleEventDone = command('toggleEventDone', async (id: string, click?: Event) => {
  const event = eventOfClick(id, click);
  if (!event) return;
  if (isGiroBillEvent(event)) return callCommand('toggleGiroBillPaidStatus', id);
  const { title, is_done: wasDone } = event;
  const toast = wasDone
    ? `↩️ '${title}' 완료 표시를 해제했습니다.`
    : `✅ '${title}' 일정을 완료 처리했습니다.`;
  await change(id, { is_done: !wasDone }, toast);
});

export const toggleEventStar = command('toggleEventStar', async (id: string, click?: Event) => {
  const event = eventOfClick(id, click);
  if (!event) return;
  const toast = event.is_starred
    ? '중요 상단고정이 해제되었습니다.'
    : `⭐ '${event.title}' 일정이 중요 상단고정 되었습니다.`;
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

export const toggleEventPaymentPaid = command(
  'toggleEventPaymentPaid',
  async (id: string, click?: Event): Promise<void> => {
    const event = eventOfClick(id, click);
    if (!event || !requireFinance('수금/미수금 상태 변경', () => toggleEventPaymentPaid(id))) return;
    const isPurchase = isPurchaseStatementEvent(event);
    // A job without a price has no row, but can be marked all the same.
    const wasPaid = findLedgerRow(id)?.isPaid ?? event.payment_status === 'paid';
    const rows = setPaymentByHand([id], wasPaid ? 'unpaid' : 'paid');
    if (!rows.length) return showToast('수금·지급 전표의 금액은 전표 화면에서 수정해 주세요.', 'warn');
    if ((await commitRows({ cal_events: rows })) === 'failed') return;
    const toasts = isPurchase
      ? ['⚠️ 미지급 상태로 변경되었습니다.', `💸 '${event.title}' 전액 지급완료 처리되었습니다!`]
      : ['⚠️ 미수금 상태로 변경되었습니다.', `💰 '${event.title}' 전액 완납(수금완료) 처리되었습니다!`];
    showToast(toasts[wasPaid ? 0 : 1]!, 'success');
  },
);

export const copyEventForKakao = command('copyEventForKakao', async (id: string, click?: Event) => {
  const event = eventOfClick(id, click);
  if (!event) return;
  await copyWithFeedback(eventNoticeText(event, hasFinancePermission()), {
    toast: '💬 카카오톡/문자 안내 양식이 복사되었습니다! (Ctrl+V로 붙여넣기)',
    failure: '복사 실패: 브라우저 권한을 확인하세요.',
    failureKind: 'error',
  });
});

/** Nobody books a sale that they can't see. */
function copyOf(event: CalendarEvent): CalendarEvent {
  if (!hasFinancePermission()) return { ...withoutMoney(event), description: readableMemo(event) };
  return isGiroBillEvent(event) ? { ...event, ...paidPatch(event, false) } : asUnsettled(event);
}

export const duplicateEvent = command('duplicateEvent', async (id: string) => {
  const event = findRow('cal_events', id);
  if (!event || !canViewEvent(event) || !mayWriteInScope(event.scope)) return;
  // A copy would claim the same payments a second time.
  if (isSettlementVoucher(event) || isOpeningBalance(event)) {
    return showToast(
      '수금·지급 전표와 기초이월은 복제할 수 없습니다. 전표 화면에서 새로 등록해 주세요.',
      'warn',
    );
  }
  const copy: CalendarEvent = structuredClone({
    ...copyOf(event),
    id: uuid(),
    title: `${event.title} (복제)`,
    is_done: false,
    created_at: now(),
  });
  const saving = commitRows({ cal_events: saveWithSettlement(copy) }, { audit: copy.title });
  openEventModal(copy.id);
  if ((await saving) === 'failed') return;
  showToast(`📋 '${event.title}' 일정이 복제되었습니다! 날짜나 제목을 수정해 저장하세요.`, 'success');
});
