/** Money that was only promised, and noted on the calendar so that nobody forgets it. */

import type { CalendarEvent } from '../../core/types';
import { formatDateYMD } from '../../core/values/dates';
import { findAmounts } from '../../korean/money/amounts';
import { resolveParty } from '../party/vendors';
import { isMoneyUnsaid } from '../rules/classify';
import { getPartyLedger } from '../rules/ledger/ledgers';
import { paymentsOf } from '../rules/settlement/part-payments';
import { nameOfMoney } from './money-name';

/**
 * "가온치과 잔금 30만원 다음주에 준대", and just that has come since: there is nothing left to collect or to book. It follows from the
 * books, so that the reminder is back when the payment is taken back.
 */
export function isPromiseKept(event: CalendarEvent): boolean {
  const { title, client_name: party, created_at: noted, start_date: day } = event;
  if (!party || !isMoneyUnsaid(event)) return false;
  const [sum, other] = findAmounts(title);
  if (!sum || other || ['goods', 'wages'].includes(nameOfMoney(title))) return false;
  const since = noted ? formatDateYMD(noted) : day;
  const hasMoved = (isSales: boolean) =>
    getPartyLedger(resolveParty(party).name, isSales).some((row) =>
      paymentsOf(row).some((payment) => payment.sum === sum.value && payment.date >= since),
    );
  return hasMoved(true) || hasMoved(false);
}
