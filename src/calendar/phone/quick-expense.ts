/** "주유 5만원", "대성목재 합판 45만원 외상" on the quick line: what the firm has spent, which is no job. */

import { recordsForNewParty } from '../../books/party/clients';
import { saveWithSettlement } from '../../books/rules/booking';
import { noteOnRepeatedBill, noteOnRepeatedPayment } from '../../books/rules/repeats';
import { saysOwedByUs } from '../../books/titles/paid-by-us';
import { isCostOfJob, spendingIn } from '../../books/titles/spending';
import { mayWriteInScope } from '../../books/visibility';
import { toastWhenSaved } from '../../core/outcome';
import { hasFinancePermission, requireFinance } from '../../core/rights';
import { commitRows } from '../../core/rows';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { askIfBookedTwice } from '../actions/double-costs';
import { formOf } from '../event-modal/form';
import { recordOf } from '../event-modal/record';
import { type QuickCategory, quickEvent } from './quick-add';

/** The entry for what the line seems to tell of as spent, as the job form would store it. It counts once the user says so. */
export function offeredExpense(line: string, chosen?: QuickCategory): CalendarEvent | undefined {
  if (!line.trim() || !hasFinancePermission()) return undefined;
  const event = quickEvent(line, chosen);
  const form = formOf(event);
  // Nothing has been spent on a day to come.
  const spent = event.amount || form.startDate > today() ? undefined : spendingIn(form.title, form.client);
  if (!spent) return undefined;
  const { sum, seller: client } = spent;
  const paymentStatus = isCostOfJob(form) ? form.paymentStatus : 'expense';
  // Nobody is named to whom it could be owed.
  const paidAmount = client || saysOwedByUs(line) ? form.paidAmount : sum;
  return recordOf({ ...form, client, expenseAmount: sum, paymentStatus, paidAmount }, undefined, true);
}

const isOwed = ({ payment_status, expense_amount, paid_amount }: CalendarEvent) =>
  payment_status === 'expense' && Number(paid_amount) < Number(expense_amount);

export function describeExpense(expense: CalendarEvent): string {
  const party = expense.client_name ? `${expense.client_name} ` : '';
  const sum = formatWon(Number(expense.expense_amount));
  return `${party}지출 ${sum} 장부에 적기${isOwed(expense) ? ' (아직 안 준 돈)' : ''}`;
}

/** False when nothing was booked. */
export function bookExpense(expense: CalendarEvent): boolean {
  if (!requireFinance('지출 등록') || !mayWriteInScope('shared')) return false;
  const outcome = commitRows(
    {
      cal_events: saveWithSettlement(expense),
      cal_clients: recordsForNewParty(expense.client_name ?? '', false),
    },
    { audit: expense.title },
  );
  const kind = isOwed(expense) ? '줄 돈으로' : '지출로';
  void toastWhenSaved(
    outcome,
    `✓ '${expense.title}' ${formatWon(Number(expense.expense_amount))}을 ${kind} 장부에 적었습니다.${noteOnRepeatedBill(expense) || noteOnRepeatedPayment(undefined, expense)}`,
  ).then(() => askIfBookedTwice(expense));
  return true;
}
