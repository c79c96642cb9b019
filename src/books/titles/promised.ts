/** Money that was only promised, and noted on the calendar so that nobody forgets it. */

import { perInputs, perRecord } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';
import { formatDateYMD, today } from '../../core/values/dates';
import { findAmounts } from '../../korean/money/amounts';
import { billIn } from '../../korean/own-costs';
import { NO_SUPPLIER, partyNames, resolveParty } from '../party/vendors';
import { isMoneyUnsaid } from '../rules/classify';
import { getPartyLedger, type Ledger } from '../rules/ledger/ledgers';
import { paymentsOf } from '../rules/settlement/part-payments';
import type { Refund } from '../rules/types';
import { nameOfMoney } from './money-name';
import { remindsOfMoney } from './money-to-come';

const paymentsIn = perRecord((ledger: Ledger) => ledger.flatMap(paymentsOf));

/** All overdue rows are asked after each change, so each title is read once. */
const known = perInputs<string, boolean>();
/** 간판값 76만원 준대 is no sale of 76만원. */
const isPromise = (title: string, since: string) =>
  known(
    `${since} ${title}`,
    [partyNames(), today()],
    () => !['goods', 'wages'].includes(nameOfMoney(title)) || remindsOfMoney(title, since),
  );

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
  if (!sum || other) return false;
  const isIt = (payment: Refund) => payment.sum === sum.value && payment.date >= since;
  if (!party)
    return getPartyLedger(NO_SUPPLIER, false).some(
      (row) => row.title.includes(bill) && paymentsOf(row).some(isIt),
    );
  const { name } = resolveParty(party);
  const hasMoved = [true, false].some((isSales) => paymentsIn(getPartyLedger(name, isSales)).some(isIt));
  return hasMoved && isPromise(title, since);
}
