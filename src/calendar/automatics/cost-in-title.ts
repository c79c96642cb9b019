/** What the firm pays, by the title of an expense. */

import { getQuoteVatBreakdown } from '../../books/documents/totals';
import { hasOwnMoneyForm, ledgerSideOf } from '../../books/rules/classify';
import { isOneDay } from '../../books/titles/spending';
import { hasFinancePermission } from '../../core/user/rights';
import { findAmounts } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { findVerbs } from '../../korean/verbs';
import { eventDraft } from '../event-modal/draft';
import { sourceOfForm } from '../event-modal/open';
import { TITLE, workIn } from './title-reading';

/** "시트 20만원 외상" was bought on account. "외상값 20만원" and "외상 20만원 송금" pay for an earlier purchase. */
export const isOnAccount = (title: string) =>
  /외상(?![값대금])/.test(title) && !findVerbs(title).some(({ verb }) => verb === 'pay');

/** The one sum that a title names, with its VAT. What goes back to the shop is no cost. */
function costIn(title: string): number {
  if (findVerbs(title).some(({ verb }) => verb === 'refund')) return 0;
  const [sum, other] = findAmounts(title).filter(({ isBare }) => !isBare);
  if (!sum || other || (sum.per && !isOneDay(title, sum))) return 0;
  if (!['total', 'cost', undefined].includes(sum.role) && !(sum.role === 'balance' && isOnAccount(title)))
    return 0;
  const isNet = findVat(title).some(({ mode }) => mode === 'exclusive');
  return getQuoteVatBreakdown(sum.value, isNet ? 'exclusive' : 'inclusive').grandTotal;
}

/** Of "합판 57만원", marked as an expense, the price is what the firm pays. */
export function followCost(): void {
  const { title, amount, paymentStatus } = eventDraft.get();
  const stored = sourceOfForm();
  // A visit without any money may turn out to be a purchase only now.
  const isNewHere = !stored || (!ledgerSideOf(stored) && !hasOwnMoneyForm(stored));
  if (!isNewHere || !hasFinancePermission()) return;
  const isCost = paymentStatus === 'expense' && !amount;
  eventDraft.autofill(TITLE, { expenseAmount: isCost ? costIn(workIn(title)) : 0 });
}
