/**
 * A supplier's receipt may be the cost of a job and stand in the purchase ledger as well. Each shows it, and whatever
 * adds up both takes it off once.
 */
import { eventsWhere } from '../../core/event-views';
import type { CalendarEvent } from '../../core/types';
import { resolveParty } from '../party/vendors';
import { sumOf, toWon } from './amounts';
import { getLedgerData } from './classify';
import { isPayable } from './details';
import { getPartyLedger } from './ledgers';

const costReceiptsOf = (job: CalendarEvent) => getLedgerData(job).costReceipts ?? [];

const jobsWithReceipts = eventsWhere((event) => !event.is_deleted && costReceiptsOf(event).length > 0);

/** `isAddedUp` tells which events the sum holds. */
export function costsCountedTwice(isAddedUp: (event: CalendarEvent) => boolean): number {
  const taken = new Set<string>();
  return sumOf(jobsWithReceipts().filter(isAddedUp), (job) => {
    const twice = sumOf(costReceiptsOf(job), ({ party, date, total }) => {
      const purchase = getPartyLedger(resolveParty(party).name, false).find(
        (row) =>
          isPayable(row) &&
          row.date === date &&
          row.totalAmount === total &&
          !taken.has(row.id) &&
          isAddedUp(row.rawEvent),
      );
      if (!purchase) return 0;
      taken.add(purchase.id);
      return total;
    });
    return Math.min(twice, toWon(job.expense_amount));
  });
}
