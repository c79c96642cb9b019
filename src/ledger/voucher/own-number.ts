/** Two devices that book at the same moment give out one voucher number. When they hear of each other, the later is numbered anew. */

import { isNumberTaken, renumberDoubles } from '../../books/documents/numbers';
import { getLedgerData } from '../../books/rules/classify';
import { rowsChanged, workspaceEntered } from '../../core/app-events';
import { commitRows, findRow } from '../../core/data/rows';
import { state } from '../../core/state';
import { instant } from '../../core/values/dates';

const JUST_NOW = 10_000;

/** Documents with a number that was free when they were booked on this device, which alone gives them another. */
const numberedHere = new Set<string>();

function noteNewNumber(id: string): void {
  const event = findRow('cal_events', id);
  if (!event || Date.now() - instant(event.created_at) > JUST_NOW) return;
  const { voucherNo } = getLedgerData(event);
  // Who typed the number of another document has meant it.
  if (voucherNo && !isNumberTaken(voucherNo, event)) numberedHere.add(id);
}

export function keepNumbersApart(): void {
  rowsChanged.on(({ table, source, ids }) => {
    if (table !== 'cal_events') return;
    if (source === 'local') ids?.forEach(noteNewNumber);
    else if (numberedHere.size && state.currentUser?.role !== 'viewer')
      void commitRows({ cal_events: renumberDoubles(numberedHere).filter(({ id }) => numberedHere.has(id)) });
  });
  workspaceEntered.on(() => numberedHere.clear());
}
