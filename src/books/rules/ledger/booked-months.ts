/** Which month's books a change alters. What was billed, paid or spent in a month that is over may be reported already. */
import { findRow, recordPaymentDays } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { monthOf, today } from '../../../core/values/dates';
import { toNumber, toWon } from '../amounts';
import { getLedgerData, isGiroBillEvent, isSavedQuoteVaultEvent, ledgerSideOf } from '../classify';
import type { DatedSum } from '../types';
import { fundsOf, paymentsByHand } from './dated-payments';
import { closedBy, getStatementDetails, isDiscount, isReturn, isVoucherRow, paidByVouchers } from './details';

export type BookedKind = 'sale' | 'cost' | 'received' | 'paid' | 'closed';

export interface BookedSum extends DatedSum {
  kind: BookedKind;
}

/** All money that the event brings into the books by itself, each sum on its day. */
export function bookedSums(event: CalendarEvent | undefined): BookedSum[] {
  if (!event || event.is_deleted || isGiroBillEvent(event) || isSavedQuoteVaultEvent(event)) return [];
  const side = ledgerSideOf(event);
  const isSales = side === 'sales';
  const { start_date: date } = event;
  const ownCost = side === 'purchase' ? 0 : toNumber(event.expense_amount);
  const sums: BookedSum[] = [{ kind: 'cost', date, sum: ownCost }];
  if (side) {
    const byVouchers = paidByVouchers(event);
    const row = { ...getStatementDetails(event, isSales), _allocatedByVoucher: byVouchers };
    const isVoucher = isVoucherRow(row);
    const payments = isVoucher ? fundsOf(row, row.paidAmount) : paymentsByHand(row);
    const traded = isSales ? 'sale' : 'cost';
    if (isDiscount(row)) return [{ kind: traded, date, sum: -row.paidAmount }];
    if (!isVoucher) sums.push({ kind: traded, date: row.date, sum: row.totalAmount });
    const kind = closedBy(row) && !isReturn(row) ? 'closed' : isSales ? 'received' : 'paid';
    sums.push(...payments.map(({ date: day, sum }) => ({ kind, date: day, sum }) as const));
  }
  return sums.filter(({ sum }) => sum !== 0);
}

/** What was written off or let off of a sale goes when that is deleted, from the day on which it was noted. */
const writeOffsOf = (event: CalendarEvent): (BookedSum & { id: string })[] =>
  (getLedgerData(event).voucherPayments ?? []).flatMap(({ voucherId: id, amount, isWriteOff }) =>
    (isWriteOff ? bookedSums(findRow('cal_events', id)) : []).map((booked) => ({
      ...booked,
      id,
      sum: Math.sign(booked.sum) * toWon(amount),
    })),
  );

export interface EventChange {
  before: CalendarEvent | undefined;
  /** Left out when the event is deleted. */
  after?: CalendarEvent;
}

export interface MonthChange {
  month: string;
  kind: BookedKind;
  /** Below 0 when the month loses it. */
  sum: number;
}

/** Billed, spent, or of a day that is over: with its event it would leave a month to which it belongs. */
const leavesItsMonth = ({ before, after }: EventChange): boolean =>
  before !== undefined &&
  after !== undefined &&
  monthOf(before.start_date) !== monthOf(after.start_date) &&
  (before.start_date < today() ||
    before.tax_invoice_status === 'issued' ||
    toNumber(before.expense_amount) > 0);

/** What these changes take from months that are over, or add to them, and what they take along into another month. */
export function changesOfMonths(changes: readonly EventChange[]): MonthChange[] {
  const found = new Map<string, MonthChange>();
  const deleted = new Set(changes.flatMap(({ before, after }) => (before && !after ? before.id : [])));
  for (const change of changes) {
    const { before, after } = change;
    const isMove = leavesItsMonth(change);
    const add = (event: CalendarEvent | undefined, sign: 1 | -1) => {
      // As a save notes the days of its payments.
      const own = bookedSums(event && (recordPaymentDays(event, before) ?? event));
      const others = event && !after ? writeOffsOf(event).filter(({ id }) => !deleted.has(id)) : [];
      for (const { date, kind, sum } of [...own, ...others]) {
        const month = monthOf(date);
        if (!isMove && month >= monthOf(today())) continue;
        const key = month + kind;
        found.set(key, { month, kind, sum: (found.get(key)?.sum ?? 0) + sign * sum });
      }
    };
    add(before, -1);
    add(after, 1);
  }
  return [...found.values()].filter(({ sum }) => sum !== 0).sort((a, b) => a.month.localeCompare(b.month));
}
