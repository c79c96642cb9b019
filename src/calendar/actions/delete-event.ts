/** The one way into the trash and out of it: the ledger's payments follow in the same change. */

import { remindersOfDeleting } from '../../books/kept-money';
import { deleteWithSettlement, restoreWithSettlement } from '../../books/rules/settlement/booking';
import { commitRows, findRow, type SaveOutcome } from '../../core/data/rows';

/** Asks nothing and checks no right; the caller does both. */
export async function deleteEvent(id: string): Promise<SaveOutcome> {
  const event = findRow('cal_events', id);
  if (!event || event.is_deleted) return 'failed';
  const remind = remindersOfDeleting([id]);
  const saving = commitRows({ cal_events: deleteWithSettlement([id]) }, { audit: event.title });
  await remind(saving);
  return saving;
}

export function restoreEvent(id: string): Promise<SaveOutcome> {
  const event = findRow('cal_events', id);
  if (!event?.is_deleted) return Promise.resolve('failed');
  return commitRows({ cal_events: restoreWithSettlement([id]) }, { audit: event.title });
}
