/** What a client is told of each listed event. */
import { fitInto, sumOf } from '../../books/rules/amounts';
import { claimOfLedger } from '../../books/rules/claims/claims';
import { partyOf } from '../../books/rules/classify';
import { closedBy, isDiscount, isReturn, sumOfClosings } from '../../books/rules/ledger/details';
import { getEventLedgerNums, stillToCome } from '../../books/rules/ledger/event-figures';
import { getPartyLedger, ledgerRowOf } from '../../books/rules/ledger/ledgers';
import type { Closing } from '../../books/rules/types';
import type { CalendarEvent } from '../../core/types';
import { openAmounts } from './query';

/** `billed` less `received` and `closings` is what is `open` today or `planned` for later. */
export interface StatementLine {
  event: CalendarEvent;
  billed: number;
  received: number;
  closings: readonly Closing[];
  open: number;
  planned: number;
}

/** What no bill has used of the client's credit, by the id of its row. A deposit waits for the price of its own job. */
function unusedCredit(client: string): ReadonlyMap<string, number> {
  const ledger = getPartyLedger(client, true);
  const { total, planned } = claimOfLedger(ledger);
  const [kept, free] = [true, false].map((isKept) => ledger.filter((row) => row.isKeptForJob === isKept));
  const used = sumOf(ledger, (row) => row.unpaidAmount) - total - planned;
  const rest = sumOf(free!, (row) => row.unallocatedCredit) - Math.max(0, used);
  // The oldest is used first.
  const unused = [...kept!, ...fitInto(free!.toReversed(), 'unallocatedCredit', rest)];
  return new Map(unused.map((row) => [row.id, row.unallocatedCredit]));
}

/**
 * Whatever has paid or lowered a bill is told with it, whichever month it came in, so that a list of any period adds up and
 * asks for what is open of its bills. By themselves stand only the money and the returned goods that no bill has used yet.
 */
export function statementLines(events: readonly CalendarEvent[]): StatementLine[] {
  const open = openAmounts(events);
  const credits = new Map<string, ReadonlyMap<string, number>>();
  return events.flatMap((event) => {
    const { status, revenue, collected, closings } = getEventLedgerNums(event);
    // Costs are no customer's business.
    if (status === 'expense') return [];
    const client = partyOf(event, true);
    if (!credits.has(client)) credits.set(client, unusedCredit(client));
    const credit = credits.get(client)!.get(event.id) ?? 0;
    const row = ledgerRowOf(event);
    if (row?.isSettlementHistory) {
      const received = isReturn(row) ? collected : closedBy(row) ? 0 : credit;
      const billed = isReturn(row) || isDiscount(row) ? received - credit : 0;
      // They name it, and their sums stand with the bills.
      const names = closings.map(({ name }) => ({ name, sum: 0 }));
      return billed || received ? { event, billed, received, closings: names, open: 0, planned: 0 } : [];
    }
    // A balance from earlier books is no sale, but is billed.
    const billed = row?.totalAmount ?? revenue;
    const rest = { open: open.get(event) ?? 0, planned: stillToCome(event) };
    const received = billed - sumOfClosings(closings) - rest.open - rest.planned + credit;
    return { event, billed, received, closings, ...rest };
  });
}
