/** Paying, hiding and deleting bills. A bill's amount, dates, star and alerts never change here. */

import { _getCachedGiroBills, type GiroBillDetails, giroPatch, totalOf } from '../books/documents/giro-bill';
import { isRecurring } from '../books/recurrence';
import { markBills, togglePayment } from '../books/rules/payment-badge';
import { auditOfMark } from '../books/rules/replaced-payment';
import { mayStore } from '../books/visibility';
import { command } from '../core/command';
import { toastWhenSaved } from '../core/outcome';
import { hasFinancePermission, requireFinance } from '../core/rights';
import { changeRows, commitRows } from '../core/rows';
import { showToast, type ToastKind } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { formatWon } from '../core/values/money';
import { confirmAction } from '../ui';
import { onGbmRowCheckChange } from './centre';
import { getFilteredGbmBills, giroView, NO_TICKS, unpaidOf } from './listing';
import { GIRO_PURPOSE } from './quick-entry';

type Patch = (event: CalendarEvent) => Partial<CalendarEvent>;

const moveToTrash: Patch = () => ({ is_deleted: true });

const findBill = (id: string) => _getCachedGiroBills().find((bill) => bill.id === id);

async function changeBills(bills: readonly GiroBillDetails[], patch: Patch, toast: string, kind: ToastKind) {
  if (!bills.every(({ rawEvent }) => mayStore(rawEvent))) return;
  const ids = bills.map(({ id }) => id);
  await toastWhenSaved(changeRows('cal_events', ids, patch), toast, kind);
}

/** A bill that is paid already keeps the day of its payment. */
async function payBills(bills: readonly GiroBillDetails[], toast: string) {
  // As they are now: the question has left time for changes.
  const open = unpaidOf(bills.flatMap(({ id }) => findBill(id) ?? [])).map(({ rawEvent }) => rawEvent);
  if (open.every(mayStore))
    await toastWhenSaved(commitRows({ cal_events: markBills(open, true) }, { audit: auditOfMark }), toast);
}

const confirmPaying = (subject: string) =>
  confirmAction({ text: `${subject}을 모두 오늘 납부한 것으로 표시할까요?`, confirmLabel: '일괄 납부완료' });

const confirmDeleting = (subject: string) =>
  confirmAction({
    text: `${subject} 삭제할까요?\n휴지통에서 되살릴 수 있습니다.`,
    confirmLabel: '삭제',
    danger: true,
  });

/** Needs no finance right, since the calendar's done switch leads here; the amount is told only with it. */
export const toggleGiroBillPaidStatus = command('toggleGiroBillPaidStatus', async (id: string) => {
  const bill = findBill(id);
  if (!bill) return;
  if (!mayStore(bill.rawEvent)) return;
  const amount = hasFinancePermission() ? ` ${formatWon(bill.totalAmount)}` : '';
  const subject = `[${bill.issuerName}]${amount} 지로 고지서가`;
  const next = isRecurring(bill.rawEvent) ? ' 다음 고지서는 따로 등록해 주세요.' : '';
  const saving = commitRows({ cal_events: togglePayment(id) }, { audit: bill.rawEvent.title });
  if (bill.isPaid) await toastWhenSaved(saving, `🚨 ${subject} [미납] 상태로 전환되었습니다.`, 'info');
  else await toastWhenSaved(saving, `✅ ${subject} [납부완료] 처리되었습니다!${next}`);
});

export const toggleGiroBillCalendarVisibility = command(
  'toggleGiroBillCalendarVisibility',
  async (id: string) => {
    const bill = findBill(id);
    if (!bill) return;
    const showOnCalendar = !bill.showOnCalendar;
    const toast = showOnCalendar
      ? '📅 이 지로 납부기한이 달력에 함께 표시됩니다.'
      : '🙈 달력에서는 숨기고 [🏛️ 지로·공과금 센터]에만 보관합니다.';
    await changeBills([bill], (event) => giroPatch(event, { showOnCalendar }), toast, 'info');
  },
);

/** The issuer's unpaid bills that the centre lists: the sum of these stands on the button. */
export const settleAllUnpaidForGiroIssuer = command(
  'settleAllUnpaidForGiroIssuer',
  async (name: string = ''): Promise<void> => {
    const issuer = (name || giroView.get().gbmSelectedIssuer).trim();
    if (!issuer || !requireFinance(GIRO_PURPOSE, () => settleAllUnpaidForGiroIssuer(issuer))) return;
    const bills = unpaidOf(getFilteredGbmBills(true)).filter(({ issuerName }) => issuerName === issuer);
    if (!bills.length) return showToast('미납 상태인 고지서가 없습니다.');
    const subject = `[${issuer}] 미납 지로 ${bills.length}건(총 ${formatWon(totalOf(bills))})`;
    if (!(await confirmPaying(subject))) return;
    const toast = `✅ ${subject}이 일괄 납부완료 처리되었습니다!`;
    await payBills(bills, toast);
  },
);

export function tickedBills(): GiroBillDetails[] {
  const ticked = giroView.get().gbmSelectedBillIds;
  return _getCachedGiroBills().filter(({ id }) => ticked.has(id));
}

export const batchSettleSelectedGiroBills = command(
  'batchSettleSelectedGiroBills',
  async (): Promise<void> => {
    const bills = tickedBills();
    if (!bills.length) return showToast('체크박스로 납부완료 처리할 고지서를 먼저 선택해 주세요!', 'warn');
    const open = unpaidOf(bills);
    if (!open.length) return showToast('선택한 고지서는 이미 모두 납부완료 상태입니다.');
    if (!(await confirmPaying(`선택한 지로 고지서 ${open.length}건(총 ${formatWon(totalOf(open))})`))) return;
    giroView.patch(NO_TICKS);
    await payBills(bills, `✅ 선택한 지로 고지서 ${open.length}건이 일괄 [납부완료] 처리되었습니다!`);
  },
);

export const deleteGiroBillById = command('deleteGiroBillById', async (id: string) => {
  const bill = findBill(id);
  if (!bill || !(await confirmDeleting(`[${bill.issuerName}] ${formatWon(bill.totalAmount)} 지로 고지서를`)))
    return;
  onGbmRowCheckChange(id, false);
  await changeBills([bill], moveToTrash, '🗑️ 지로 고지서 내역이 삭제(휴지통 이동)되었습니다.', 'info');
});

export const batchDeleteSelectedGiroBills = command(
  'batchDeleteSelectedGiroBills',
  async (): Promise<void> => {
    const bills = tickedBills();
    if (!bills.length) return showToast('체크박스로 삭제할 고지서를 먼저 선택해 주세요!', 'warn');
    const subject = `선택한 지로 고지서 ${bills.length}건(총 ${formatWon(totalOf(bills))})을`;
    if (!(await confirmDeleting(subject))) return;
    giroView.patch(NO_TICKS);
    await changeBills(
      bills,
      moveToTrash,
      `🗑️ 선택한 지로 고지서 ${bills.length}건이 일괄 삭제되었습니다.`,
      'info',
    );
  },
);

declare module '../core/command' {
  interface NamedCommands {
    toggleGiroBillPaidStatus: typeof toggleGiroBillPaidStatus;
  }
}
