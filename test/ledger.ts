/** Ledger documents for tests and benchmarks, written and settled by the ledger's own rules. */

import { isSettlement, type VoucherDirection } from '../src/books/documents/directions';
import { buildDocument, completeForm } from '../src/books/documents/document';
import { BLANK_FORM, type VoucherForm, withTypedAmount } from '../src/books/documents/form-rules';
import { bookDocument } from '../src/books/rules/settlement/booking';
import type { LedgerData, LedgerSide } from '../src/books/rules/types';
import { announceRows } from '../src/core/data/derived';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { anEvent, TODAY } from './fixtures';

export const PARTY = '하늘카페';

/** A statement with that total or a voucher of that amount, not yet settled. With `edited`, a new version of it. */
export function aDocument(
  direction: VoucherDirection,
  amount: number,
  fields: Partial<VoucherForm> = {},
  edited?: CalendarEvent,
): CalendarEvent {
  const form = { ...BLANK_FORM, direction, party: PARTY, date: TODAY, voucherNo: 'V-20260101-01', ...fields };
  const filled = isSettlement(direction) ? { ...form, paid: amount } : withTypedAmount(form, 'total', amount);
  const event = { ...buildDocument(completeForm(filled), edited), workspace_id: undefined };
  return fields.id ? { ...event, id: fields.id } : event;
}

/** Puts changed rows into this process's `state`, as a commit does. */
export function applyRows(rows: readonly CalendarEvent[]): void {
  const byId = new Map(state.events.map((event) => [event.id, event]));
  for (const row of rows) byId.set(row.id, row);
  state.events = [...byId.values()];
  announceRows(
    'cal_events',
    'local',
    rows.map(({ id }) => id),
  );
}

/** Books the documents one after the other into empty books, and returns the events: `openPage({ events })`. */
export function booksOf(...documents: CalendarEvent[]): CalendarEvent[] {
  state.events = [];
  announceRows('cal_events', 'remote');
  for (const document of documents) applyRows(bookDocument(document).rows);
  return state.events;
}

/** What a party owed or was owed when the firm began its books here. Such rows only come from an import. */
export const anOpeningBalance = (side: LedgerSide, amount: number, party = PARTY, date = '2025-12-31') =>
  anEvent({
    title: `[기초이월] ${party}`,
    client_name: party,
    start_date: date,
    payment_status: side === 'sales' ? 'unpaid' : 'expense',
    quote_data: {
      voucherType: 'opening_balance',
      isPurchaseOpening: side === 'purchase',
      totalAmount: amount,
      items: [],
      memo: '',
      files: [],
    } as LedgerData,
  });
