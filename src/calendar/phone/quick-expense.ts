/** "주유 5만원", "대성목재 합판 45만원 외상" on the quick line: what the firm has spent, which is no job. */

import { recordsForNewParty } from '../../books/party/clients';
import { unspentCredit } from '../../books/rules/ledger/ledgers';
import { noteOnRepeatedBill, noteOnRepeatedPayment } from '../../books/rules/repeats';
import { saveWithSettlement } from '../../books/rules/settlement/booking';
import { mayWriteInScope } from '../../books/visibility';
import { commitRows } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import type { CalendarEvent } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { spokenDay, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { askAboutCost } from '../actions/double-costs';

/** The answer to what was entered for another day says so. */
export const dayUnlessToday = (day: string) => (day === today() ? '' : `${spokenDay(day)} `);

/** What is still to be paid of it, once it has used what was paid before. */
const owedOf = ({ expense_amount, paid_amount, client_name }: CalendarEvent) => {
  const open = Number(expense_amount) - Number(paid_amount);
  return Math.max(0, open - (client_name ? unspentCredit(client_name, '', false) : 0));
};

export function describeExpense(expense: CalendarEvent): string {
  const party = expense.client_name ? `${expense.client_name} ` : '';
  const [sum, owed] = [Number(expense.expense_amount), owedOf(expense)];
  const rest = owed === sum ? ' (아직 안 준 돈)' : ` (줄 돈 ${formatWon(owed)} 남음)`;
  return `${party}지출 ${formatWon(sum)}${owed ? rest : ''}`;
}

/** False when nothing was booked. */
export function bookExpense(expense: CalendarEvent): boolean {
  if (!requireFinance('지출 등록') || !mayWriteInScope('shared')) return false;
  const [sum, owed] = [Number(expense.expense_amount), owedOf(expense)];
  const outcome = commitRows(
    {
      cal_events: saveWithSettlement(expense),
      cal_clients: recordsForNewParty(expense.client_name ?? '', false),
    },
    { audit: expense.title },
  );
  const kind = owed === sum ? '줄 돈으로' : '지출로';
  const rest = owed && owed < sum ? ` 줄 돈 ${formatWon(owed)}이 남아 있습니다.` : '';
  void toastWhenSaved(
    outcome,
    `✓ '${expense.title}' ${formatWon(sum)}을 ${dayUnlessToday(expense.start_date)}${kind} 장부에 적었습니다.${rest}${noteOnRepeatedBill(expense) || noteOnRepeatedPayment(undefined, expense)}`,
  ).then(() => askAboutCost(expense));
  return true;
}
