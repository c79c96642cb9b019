/** Money that was only promised, and noted on the calendar so that nobody forgets it. */

import type { CalendarEvent } from '../../core/types';
import { formatDateYMD } from '../../core/values/dates';
import { findAmounts } from '../../korean/money/amounts';
import { billIn } from '../../korean/own-costs';
import { NO_SUPPLIER, resolveParty } from '../party/vendors';
import { isMoneyUnsaid } from '../rules/classify';
import { getPartyLedger } from '../rules/ledger/ledgers';
import { paymentsOf } from '../rules/settlement/part-payments';
import type { EnrichedStatement } from '../rules/types';
import { nameOfMoney } from './money-name';
import { remindsOfMoney } from './money-to-come';

/**
 * "가온치과 잔금 30만원 다음주에 준대", "10일 급여 600만원", and just that has moved since: there is nothing left to collect, to pay or to
 * book. It follows from the books, so that the reminder is back when the payment is taken back.
 */
export function isPromiseKept(event: CalendarEvent): boolean {
  const { title, client_name: party, created_at: noted, start_date: day } = event;
  // What the firm itself pays each month names nobody.
  const bill = party ? '' : billIn(title).trim();
  if (!(party || bill) || !isMoneyUnsaid(event)) return false;
  const [sum, other] = findAmounts(title);
  const since = noted ? formatDateYMD(noted) : day;
  // 간판값 76만원 준대 is no sale of 76만원.
  const isPromise = bill || !['goods', 'wages'].includes(nameOfMoney(title)) || remindsOfMoney(title, since);
  if (!sum || other || !isPromise) return false;
  const hasMoved = (row: EnrichedStatement) =>
    paymentsOf(row).some((payment) => payment.sum === sum.value && payment.date >= since);
  if (!party)
    return getPartyLedger(NO_SUPPLIER, false).some((row) => row.title.includes(bill) && hasMoved(row));
  const { name } = resolveParty(party);
  return [true, false].some((isSales) => getPartyLedger(name, isSales).some(hasMoved));
}
