/** Firms for the tests of the job form in Node, and what is in their books. */
import { afterEach, beforeEach, vi } from 'vitest';
import { isVoucherRow, paidByHand } from '../src/books/rules/ledger/details';
import { buildAllEnrichedPsmStatements } from '../src/books/rules/ledger/ledgers';
import { bindEventAutomatics } from '../src/calendar/automatics/event-form';
import { openEventModal } from '../src/calendar/event-modal/open';
import { findRow } from '../src/core/data/rows';
import { today } from '../src/core/values/dates';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient } from './fixtures';
import { openFirm } from './no-page';

// Runs once, when a test file imports this module, and so before the first job form is opened.
bindEventAutomatics();

// Every test starts with the same four clients; one carries a tax mark in its memo.
beforeEach(() => {
  openFirm([
    aClient({ client_name: '하늘카페' }),
    aClient({ client_name: '금강건설', memo: '[세금: vat_exclusive] 월말 결제' }),
    aClient({ client_name: '대성' }),
    aClient({ client_name: '새봄상사' }),
  ]);
});
afterEach(() => void vi.useRealTimers());

/** What is booked for each event. What vouchers paid of a job isn't counted. */
export const facts = () =>
  Object.fromEntries(
    [true, false].flatMap((isSales) =>
      buildAllEnrichedPsmStatements(isSales).map((row) => {
        // A voucher bills nothing and counts as money received. Counting it in the job's row as
        // well would count the same money twice.
        const [billed, received] = isVoucherRow(row)
          ? [0, row.paidAmount]
          : [row.totalAmount, paidByHand(row)];
        // A missing or unreadable cost becomes 0, so tests can compare plain numbers.
        const cost = Number(findRow('cal_events', row.id)!.expense_amount) || 0;
        return [row.id, { party: row.vendorName, isSales, date: row.date, billed, received, cost }];
      }),
    ),
  );

/**
 * With an id the day is dropped; without one a new event opens on that day.
 */
export function openJob(id = '', day = today()): void {
  openEventModal(id, id ? undefined : day);
  openModals.set(['event-modal']);
}
