/** What two people have entered differently into one event while one of them was offline. */
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { sumOf, toWon } from './amounts';
import { isPurchaseStatementEvent } from './classify';
import { getStatementDetails } from './details';
import { recordedPayments } from './reconcile';

export interface Overwritten {
  /** With its particle. */
  label: string;
  kept: string;
  lost: string;
  isMoney: boolean;
}

function entriesOf(event: CalendarEvent) {
  const buys = isPurchaseStatementEvent(event);
  const row = getStatementDetails(event, !buys);
  const byVouchers = sumOf(recordedPayments(row), ({ amount }) => toWon(amount));
  return {
    날짜를: [event.start_date, !event.all_day && event.start_time].filter(Boolean).join(' '),
    금액을: formatWon(row.totalAmount),
    '받은 금액을': formatWon(row.receivedAmount - byVouchers),
    지출을: formatWon(buys ? 0 : toWon(event.expense_amount)),
  };
}

export function overwrittenIn(
  own: CalendarEvent,
  theirs: CalendarEvent,
  before: CalendarEvent,
  merged: CalendarEvent,
): Overwritten[] {
  const [mine, other, base, result] = [own, theirs, before, merged].map(entriesOf);
  return (Object.keys(result!) as (keyof ReturnType<typeof entriesOf>)[]).flatMap((label) => {
    const [a, b, kept] = [mine![label], other![label], result![label]];
    const isConflict = a !== b && a !== base![label] && b !== base![label];
    // A sum of both has lost nothing.
    if (!isConflict || (kept !== a && kept !== b)) return [];
    return { label, kept, lost: kept === a ? b : a, isMoney: label !== '날짜를' };
  });
}

/** Whether both have booked money for the event, together more than it costs: perhaps one payment, noted twice. */
export function mayBePaidTwice(own: CalendarEvent, theirs: CalendarEvent, before: CalendarEvent): boolean {
  const [mine, other, base] = [own, theirs, before].map((event) => getStatementDetails(event, true));
  const [first, second] = [mine!, other!].map((row) => row.receivedAmount - base!.receivedAmount);
  return first! > 0 && second! > 0 && base!.receivedAmount + first! + second! > mine!.totalAmount;
}
