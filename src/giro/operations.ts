/** Paying, hiding and deleting bills. A bill's amount, dates, star and alerts never change here. */

import {
  _getCachedGiroBills,
  type GiroBillDetails,
  getGiroBillDetails,
  giroPatch,
  paidAlong,
  totalOf,
} from '../books/documents/giro-bill';
import { isRecurring } from '../books/recurrence';
import { markBills, payBill, payTogether, togglePayment } from '../books/rules/settlement/payment-badge';
import { auditOfMark } from '../books/rules/settlement/replaced-payment';
import { mayStore } from '../books/visibility';
import { command } from '../core/command';
import { changeRows, commitRows, findRow, type SaveOutcome } from '../core/data/rows';
import { getEventImages, serializeEventImages } from '../core/device/images';
import { toastWhenSaved } from '../core/outcome';
import { showToast, type ToastKind } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { hasFinancePermission } from '../core/user/rights';
import { formatWon } from '../core/values/money';
import { confirmPresent } from '../ui';
import { onGbmRowCheckChange } from './centre';
import { getFilteredGbmBills, giroView, NO_TICKS, unpaidOf } from './listing';
import { giroCommand } from './quick-entry';

/**
 * Gets the row it changes, so that a patch can build on the data already in that row, as giroPatch
 * does.
 */
type Patch = (event: CalendarEvent) => Partial<CalendarEvent>;

/**
 * The row stays stored with a flag, which is what lets the trash bring it back.
 */
const moveToTrash: Patch = () => ({ is_deleted: true });

const findBill = (id: string) => _getCachedGiroBills().find((bill) => bill.id === id);

async function changeBills(bills: readonly GiroBillDetails[], patch: Patch, toast: string, kind: ToastKind) {
  // All or nothing: one bill that may not be stored stops the whole batch before a row is changed.
  if (!bills.every(({ rawEvent }) => mayStore(rawEvent))) return;
  const ids = bills.map(({ id }) => id);
  await toastWhenSaved(changeRows('cal_events', ids, patch), toast, kind);
}

/**
 * A function and not a list, because rows can change while a confirmation is open. Callers run it
 * again after the answer and act on what it finds then.
 */
type Find = () => readonly GiroBillDetails[];
type Name = (bills: readonly GiroBillDetails[]) => string;
const countAndSum: Name = (bills) => `${bills.length}건(총 ${formatWon(totalOf(bills))})`;

const eventsOf = (bills: readonly GiroBillDetails[]) => bills.map(({ rawEvent }) => rawEvent);

async function savePaid(paid: readonly CalendarEvent[], toast: string) {
  // The same all-or-nothing rule as in changeBills, here for rows that are already complete and
  // not for a patch.
  if (paid.every(mayStore))
    await toastWhenSaved(commitRows({ cal_events: paid }, { audit: auditOfMark }), toast);
}

/** Marks it on the day of a payment that was told elsewhere, and keeps its proof. Undefined where it may not be changed. */
export function payOpenBill(id: string, day: string, photo = ''): Promise<SaveOutcome> | undefined {
  const bill = findRow('cal_events', id);
  // Undefined tells the caller that no saving was started, which differs from a saving that
  // failed.
  if (!bill || !mayStore(bill)) return undefined;
  // Without a photo this is the empty string, and spreading that adds no field. With one, the
  // photo goes behind the images the bill already has.
  const proven = photo && { image_data: serializeEventImages([...getEventImages(bill), photo]) };
  // payBill returns a list, as a payment can close more than one bill; the sum and the count in
  // the toast cover all of its rows.
  const paid = payBill({ ...bill, ...proven }, day);
  const saving = commitRows({ cal_events: paid }, { audit: auditOfMark });
  const sum = formatWon(totalOf(paid.map((event) => getGiroBillDetails(event))));
  const name = `[${getGiroBillDetails(bill).issuerName}] ${sum} 고지서 ${paid.length}건`;
  // Not awaited: the caller gets the saving itself and can react to its outcome while the toast
  // follows separately.
  void toastWhenSaved(saving, `✅ ${name}을 납부완료로 바꿨습니다!`);
  return saving;
}

/**
 * The question is built by a function, so it names the bills found at the time of the call, and it
 * is empty when none is left. The object particle is added here, so name must end without one.
 */
const confirmPaying = (find: Find, name: Name) =>
  confirmPresent(() => (find().length ? `${name(find())}을 모두 오늘 납부한 것으로 표시할까요?` : ''), {
    confirmLabel: '일괄 납부완료',
  });

/**
 * Here name has to bring its own object particle, unlike in confirmPaying: both callers end their
 * text with it.
 */
const confirmDeleting = (find: Find, name: Name) =>
  confirmPresent(() => (find().length ? `${name(find())} 삭제할까요?\n휴지통에서 되살릴 수 있습니다.` : ''), {
    confirmLabel: '삭제',
    danger: true,
  });

/** Needs no finance right, since the calendar's done switch leads here; the amount is told only with it. */
export const toggleGiroBillPaidStatus = command('toggleGiroBillPaidStatus', async (id: string) => {
  // Read before the toggle, so bill.isPaid further down still tells the state before the click.
  const bill = findBill(id);
  if (!bill) return;
  if (!mayStore(bill.rawEvent)) return;
  // Can return several rows: paying a bill also closes the earlier one it asks for again. The sum
  // is therefore taken over the rows and not from the clicked bill.
  const rows = togglePayment(id);
  const sum = totalOf(rows.map((event) => getGiroBillDetails(event)));
  const amount = hasFinancePermission() ? ` ${formatWon(sum)}` : '';
  const subject = `[${bill.issuerName}]${amount} 지로 고지서가`;
  const next = isRecurring(bill.rawEvent) ? ' 다음 고지서는 따로 등록해 주세요.' : '';
  const saving = commitRows({ cal_events: rows }, { audit: bill.rawEvent.title });
  // Paid before the click means reopened now, hence the unpaid message in this branch.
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
export const settleAllUnpaidForGiroIssuer = giroCommand(
  'settleAllUnpaidForGiroIssuer',
  async (name: string = '') => {
    const issuer = (name || giroView.get().gbmSelectedIssuer).trim();
    if (!issuer) return;
    // Passing true lifts the view's issuer filter, since name may be given directly. Period,
    // category, plate, payment state and search still apply.
    const open: Find = () =>
      unpaidOf(getFilteredGbmBills(true)).filter(({ issuerName }) => issuerName === issuer);
    if (!open().length) return showToast('미납 상태인 고지서가 없습니다.');
    const nameOf: Name = (bills) => `[${issuer}] 미납 지로 ${countAndSum(bills)}`;
    if (!(await confirmPaying(open, nameOf))) return;
    // Worded before saving: once the bills are paid, open() no longer finds them and the count
    // would be wrong.
    const toast = `✅ ${nameOf(open())}이 일괄 납부완료 처리되었습니다!`;
    await savePaid(markBills(eventsOf(open()), true), toast);
  },
);

/** Nobody pays or deletes what a filter hides. */
export function tickedBills(): GiroBillDetails[] {
  // Ticks can outlast a change of period or search, so the set may hold ids that the list no
  // longer shows.
  const ticked = giroView.get().gbmSelectedBillIds;
  return getFilteredGbmBills().filter(({ id }) => ticked.has(id));
}

export const batchSettleSelectedGiroBills = giroCommand('batchSettleSelectedGiroBills', async () => {
  if (!tickedBills().length)
    return showToast('체크박스로 납부완료 처리할 고지서를 먼저 선택해 주세요!', 'warn');
  // A bill that is paid already keeps the day of its payment.
  const findOpen: Find = () => {
    const open = unpaidOf(tickedBills());
    // The question also counts the bills that paidAlong adds. The Set keeps a bill once when it is
    // both ticked and paid along.
    return [...new Set([...open, ...open.flatMap(paidAlong)])];
  };
  if (!findOpen().length) return showToast('선택한 고지서는 이미 모두 납부완료 상태입니다.');
  if (!(await confirmPaying(findOpen, (bills) => `선택한 지로 고지서 ${countAndSum(bills)}`))) return;
  // Gets the ticked unpaid bills alone, because payTogether adds the ones paid along itself. It
  // must run before the ticks are cleared, or tickedBills would be empty.
  const paid = payTogether(eventsOf(unpaidOf(tickedBills())));
  giroView.patch(NO_TICKS);
  await savePaid(paid, `✅ 선택한 지로 고지서 ${paid.length}건이 일괄 [납부완료] 처리되었습니다!`);
});

export const deleteGiroBillById = giroCommand('deleteGiroBillById', async (id: string) => {
  const find: Find = () => _getCachedGiroBills().filter((bill) => bill.id === id);
  // The assertions hold because confirmDeleting calls name only when find returned a bill.
  const nameOf: Name = ([bill]) => `[${bill!.issuerName}] ${formatWon(bill!.totalAmount)} 지로 고지서를`;
  if (!(await confirmDeleting(find, nameOf))) return;
  // Removes the id from the selection, so no tick remains for a bill that has left the list.
  onGbmRowCheckChange(id, false);
  await changeBills(find(), moveToTrash, '🗑️ 지로 고지서 내역이 삭제(휴지통 이동)되었습니다.', 'info');
});

export const batchDeleteSelectedGiroBills = giroCommand('batchDeleteSelectedGiroBills', async () => {
  if (!tickedBills().length) return showToast('체크박스로 삭제할 고지서를 먼저 선택해 주세요!', 'warn');
  if (!(await confirmDeleting(tickedBills, (bills) => `선택한 지로 고지서 ${countAndSum(bills)}을`))) return;
  // Read again after the answer and kept in a constant, since the next line empties the ticks that
  // tickedBills depends on.
  const bills = tickedBills();
  giroView.patch(NO_TICKS);
  await changeBills(
    bills,
    moveToTrash,
    `🗑️ 선택한 지로 고지서 ${bills.length}건이 일괄 삭제되었습니다.`,
    'info',
  );
});
