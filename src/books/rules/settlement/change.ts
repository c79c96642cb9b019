/** A change of the ledger in the making: copies of the rows that it touches, laid over the stored ones. */
import { findRow } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { toWon } from '../amounts';
import { getLedgerData, ledgerSideOf, partyOf, withLedgerData } from '../classify';
import { getStatementDetails, isPayable, isWriteOff, notedOn } from '../ledger/details';
import { findLedgerEvent, getPartyLedger } from '../ledger/ledgers';
import type { StatementDetails, VoucherPayment } from '../types';
import { recordedPayments } from './reconcile';

/** The live rows of one party on one side. Allocations never leave an account. */
export interface Account {
  isSales: boolean;
  rows: Map<string, StatementDetails>;
}

export interface LedgerChange {
  accounts: Map<string, Account>;
  changed: Map<string, CalendarEvent>;
}

export const startChange = (): LedgerChange => ({ accounts: new Map(), changed: new Map() });

/** Earlier versions only noted what a write-off closes now: it still knows that when it is changed. */
function withNoted(row: StatementDetails, isSales: boolean): StatementDetails {
  const writtenOff = notedOn(row);
  if (!writtenOff || getLedgerData(row.rawEvent).writtenOff) return row;
  return getStatementDetails(withLedgerData(row.rawEvent, { writtenOff }), isSales);
}

/** The account that the event belongs to; none for a deleted event or one without money. */
export function accountOf(change: LedgerChange, event: CalendarEvent | undefined): Account | undefined {
  const side = ledgerSideOf(event);
  if (!event || !side) return undefined;
  const isSales = side === 'sales';
  const party = partyOf(event, isSales);
  const key = `${side}:${party}`;
  if (!change.accounts.has(key)) {
    const ledger = getPartyLedger(party, isSales);
    change.accounts.set(key, {
      isSales,
      rows: new Map(ledger.map((row) => [row.id, withNoted(row, isSales)])),
    });
    // What reconciling has corrected only for reading is stored along with this change.
    for (const { id, rawEvent } of ledger)
      if (rawEvent !== findLedgerEvent(id)) change.changed.set(id, rawEvent);
  }
  return change.accounts.get(key);
}

export function readEvent(change: LedgerChange, id: string): CalendarEvent | undefined {
  const stored = findLedgerEvent(id);
  accountOf(change, stored);
  return change.changed.get(id) ?? stored ?? findRow('cal_events', id);
}

export function writeEvent(change: LedgerChange, event: CalendarEvent): void {
  accountOf(change, readEvent(change, event.id))?.rows.delete(event.id);
  const account = accountOf(change, event);
  account?.rows.set(event.id, getStatementDetails(event, account.isSales));
  change.changed.set(event.id, event);
}

/** The event as a row of its account, if it is a live ledger row. */
export function readRow(change: LedgerChange, id: string) {
  const account = accountOf(change, readEvent(change, id));
  const row = account?.rows.get(id);
  return account && row && { account, row };
}

function paymentsByStatement(account: Account): Map<string, Map<string, number>> {
  const payments = new Map<string, Map<string, number>>();
  for (const voucher of account.rows.values()) {
    for (const { id, appliedAmt } of voucher.settledAllocations) {
      const byVoucher = payments.get(id) ?? new Map<string, number>();
      payments.set(id, byVoucher.set(voucher.id, (byVoucher.get(voucher.id) ?? 0) + toWon(appliedAmt)));
    }
  }
  return payments;
}

/** Gives every allocation of a changed row its second record, which `reconcile.ts` compares with the first. */
export function mirrorAllocations(change: LedgerChange, account: Account): void {
  const payments = paymentsByStatement(account);
  const rows = [...account.rows.values()];
  const changedVouchers = rows.filter((row) => row.settledAllocations.length && change.changed.has(row.id));
  const targets = new Set(changedVouchers.flatMap((row) => row.settledAllocations.map(({ id }) => id)));
  for (const { rawEvent } of changedVouchers) {
    if (getLedgerData(rawEvent).hasMirroredAllocations) continue;
    writeEvent(change, withLedgerData(rawEvent, { hasMirroredAllocations: true }));
  }
  for (const row of rows) {
    if (!isPayable(row) || !(change.changed.has(row.id) || targets.has(row.id))) continue;
    const actual = payments.get(row.id) ?? new Map<string, number>();
    const recorded = recordedPayments(row);
    const isRecorded = ({ voucherId, amount }: VoucherPayment) => actual.get(voucherId) === amount;
    if (recorded.length === actual.size && recorded.every(isRecorded)) continue;
    const voucherPayments = Array.from(actual, ([voucherId, amount]): VoucherPayment => {
      const voucher = account.rows.get(voucherId);
      return { voucherId, amount, ...(voucher && isWriteOff(voucher) && { isWriteOff: true }) };
    });
    writeEvent(change, withLedgerData(row.rawEvent, { voucherPayments }));
  }
}
