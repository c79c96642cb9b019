/** The one way into the trash and out of it: the ledger's payments follow in the same change. */

import { deleteWithSettlement, restoreWithSettlement } from '../../books/rules/booking';
import { ledgerSideOf } from '../../books/rules/classify';
import { isPayable, paidByHand } from '../../books/rules/details';
import { findLedgerRow } from '../../books/rules/ledgers';
import { hasFinancePermission } from '../../core/rights';
import { commitRows, findRow, type SaveOutcome } from '../../core/rows';
import { showToast } from '../../core/toast';
import { formatWon } from '../../core/values/money';

/** Asks nothing and checks no right; the caller does both. */
export async function deleteEvent(id: string): Promise<SaveOutcome> {
  const event = findRow('cal_events', id);
  if (!event || event.is_deleted) return 'failed';
  // A cancelled order may leave a deposit that the firm still owes. What vouchers paid becomes credit by itself.
  const row = hasFinancePermission() && ledgerSideOf(event) === 'sales' ? findLedgerRow(id) : undefined;
  const received = row && isPayable(row) ? paidByHand(row) : 0;
  const outcome = await commitRows({ cal_events: deleteWithSettlement([id]) }, { audit: event.title });
  if (received > 0 && outcome !== 'failed')
    showToast(
      `💰 이 일정에 적혀 있던 받은 돈 ${formatWon(received)}도 장부에서 빠졌습니다. 실제로 받은 돈이면 휴지통에서 복구하거나 수금 전표로 남겨 주세요.`,
      'warn',
    );
  return outcome;
}

export function restoreEvent(id: string): Promise<SaveOutcome> {
  const event = findRow('cal_events', id);
  if (!event?.is_deleted) return Promise.resolve('failed');
  return commitRows({ cal_events: restoreWithSettlement([id]) }, { audit: event.title });
}
