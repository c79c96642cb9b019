/** The money of a single event, from its columns: what the calendar, the dashboards and the directory add up. */
import type { CalendarEvent } from '../../core/types';
import { toNumber, toWon } from './amounts';
import { getLedgerData, isGiroBillEvent, isSavedQuoteVaultEvent, isSettlementVoucher } from './classify';

export interface EventLedgerNums {
  revenue: number;
  /** `paid` equals `collected`, `unpaid` equals `remaining`, `net` equals `netProfit`. */
  paid: number;
  collected: number;
  unpaid: number;
  remaining: number;
  expense: number;
  net: number;
  netProfit: number;
  status: string;
  taxStatus: string;
  hasLedger: boolean;
}

function figures(status: string, taxStatus = 'none', revenue = 0, paid = 0, expense = 0): EventLedgerNums {
  const unpaid = status === 'paid' ? 0 : Math.max(0, revenue - paid);
  const net = revenue - expense;
  return {
    revenue,
    paid,
    collected: paid,
    unpaid,
    remaining: unpaid,
    expense,
    net,
    netProfit: net,
    status: paid > 0 && unpaid > 0 ? 'partial' : status,
    taxStatus,
    hasLedger: revenue > 0 || expense > 0 || (status !== 'none' && status !== 'expense'),
  };
}

function inferStatus(amount: number, paid: number, expense: number): string {
  if (amount === 0 && expense > 0) return 'expense';
  if (amount > 0 && paid >= amount) return 'paid';
  return amount > 0 || paid > 0 ? 'unpaid' : 'none';
}

export function getEventLedgerNums(event: CalendarEvent | null | undefined): EventLedgerNums {
  if (!event || event.is_deleted) return figures('none');
  const stored = event.payment_status || 'none';
  if (isGiroBillEvent(event) || isSavedQuoteVaultEvent(event))
    return { ...figures(stored), hasLedger: false };
  const amount = Math.max(0, toNumber(event.amount));
  const paid = Math.max(0, toNumber(event.paid_amount));
  const expense = Math.max(0, toNumber(event.expense_amount));
  const status = stored === 'none' ? inferStatus(amount, paid, expense) : stored;
  const taxStatus = event.tax_invoice_status || 'none';
  if (status === 'expense') return figures(status, taxStatus, 0, 0, expense || amount);
  return figures(
    status,
    taxStatus,
    amount,
    status === 'paid' ? paid || amount : Math.min(paid, amount),
    expense,
  );
}

/**
 * What an event adds to a total of money collected. What a voucher has paid into statements is already in
 * their paid amounts, so only its unspent credit counts.
 */
export function collectedAmount(event: CalendarEvent, nums = getEventLedgerNums(event)): number {
  if (!isSettlementVoucher(event)) return nums.collected;
  return Math.min(nums.collected, toWon(getLedgerData(event).unallocatedCredit));
}
