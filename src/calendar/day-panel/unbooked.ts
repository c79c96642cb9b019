/** Jobs whose title tells of money that is in no book: an employee's price, and whatever was saved without an answer. */

import { isRecurring } from '../../books/recurrence';
import { hasOwnMoneyForm, isMoneyUnsaid } from '../../books/rules/classify';
import { readMoney } from '../../books/titles/money';
import { canViewEvent, isWork, viewerKey } from '../../books/visibility';
import { eventsWhere } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { addDays, today } from '../../core/values/dates';
import { hasSum } from '../../korean/money/amounts';

const LOOK_BACK_DAYS = 45;

const hasMoney = ({ amount, expense_amount: cost, paid_amount: received }: CalendarEvent) =>
  Boolean(amount || Number(cost) || received);

const isRecent = ({ start_date: day }: CalendarEvent) =>
  day <= today() && day >= addDays(today(), -LOOK_BACK_DAYS);

function tellsOfMoney(event: CalendarEvent): boolean {
  if (!isMoneyUnsaid(event) || !hasSum(event.title)) return false;
  const { price, options = [] } = readMoney(event.title, event.client_name ?? '');
  return Boolean(price) || (options[0] !== undefined && options[0].kind !== 'offered');
}

export const getUnbookedEvents = eventsWhere(
  (event) =>
    !hasMoney(event) &&
    isRecent(event) &&
    hasFinancePermission() &&
    !isRecurring(event) &&
    !hasOwnMoneyForm(event) &&
    isWork(event) &&
    canViewEvent(event) &&
    tellsOfMoney(event),
  { key: () => today() + viewerKey() },
);
