/** Jobs whose title tells of money that is in no book: an employee's price, and whatever was saved without an answer. */

import { isRecurring } from '../../books/recurrence';
import { hasOwnMoneyForm, isMoneyUnsaid } from '../../books/rules/classify';
import { readMoney } from '../../books/titles/money';
import { isPromiseKept } from '../../books/titles/promised';
import { titleWithSpaces } from '../../books/titles/smart-title';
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

/** What its title tells, while nobody has said what that is; 0 when it tells of no money that has moved or is owed. */
export function unbookedSumOf(event: CalendarEvent): number {
  if (hasMoney(event) || hasOwnMoneyForm(event) || !isMoneyUnsaid(event) || !hasSum(event.title)) return 0;
  if (isPromiseKept(event)) return 0;
  const { price, options = [] } = readMoney(titleWithSpaces(event.title), event.client_name ?? '');
  if (price) return price.rawSupplySum;
  const [likeliest] = options;
  return likeliest && likeliest.kind !== 'offered' ? likeliest.sum : 0;
}

const unbooked = eventsWhere(
  (event) =>
    isRecent(event) &&
    hasFinancePermission() &&
    !isRecurring(event) &&
    isWork(event) &&
    canViewEvent(event) &&
    unbookedSumOf(event) > 0,
  { key: () => today() + viewerKey() },
);

/** A payment that has come since is a row of its own, which the view above doesn't follow. */
export const getUnbookedEvents = () => unbooked().filter((event) => !isPromiseKept(event));
