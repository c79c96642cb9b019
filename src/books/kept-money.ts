/** A cancelled job leaves the books, but not the deposit that came in for it. */
import { findRow, type SaveOutcome } from '../core/data/rows';
import { toastWhenSaved } from '../core/outcome';
import { showToast } from '../core/toast';
import { today } from '../core/values/dates';
import { formatWon } from '../core/values/money';
import { formForDocument } from './documents/form-values';
import { bookEntry, type LedgerEntry } from './entries';
import { isNoParty } from './party/vendors';
import { sumOf } from './rules/amounts';
import { fitted, paymentsByHand } from './rules/ledger/dated-payments';
import { paidByHand } from './rules/ledger/details';
import { withReceived } from './rules/settlement/payment';
import type { EnrichedStatement } from './rules/types';

/** Nothing has come in on a day to come. */
const isPast = (day: string) => day < today();

function collectionsOf(row: EnrichedStatement): LedgerEntry[] {
  const { payMethod } = formForDocument(row, true);
  const came = paymentsByHand(row).filter(({ sum }) => sum > 0);
  return fitted(came, paidByHand(row), row.date).map(({ date, sum }) => ({
    direction: 'collection',
    party: row.vendorName,
    date: isPast(date) ? date : today(),
    amount: sum,
    memo: row.items[0]?.name || row.title,
    ...(payMethod !== '외상' && { payMethod }),
    ledgerBook: came[0]?.book,
  }));
}

/**
 * Books what had been noted on these sales, which are in the trash by now, as collections of their own. They hold it no
 * longer, so that it isn't there twice once they are restored.
 */
const keepMoneyOf = (sales: readonly EnrichedStatement[]): Promise<SaveOutcome>[] =>
  sales.flatMap((row) => {
    const deleted = findRow('cal_events', row.id);
    if (!deleted?.is_deleted) return [];
    return collectionsOf(row).flatMap((entry, at) => {
      const booked = bookEntry({ ...entry, ...(at === 0 && { events: [withReceived(deleted, true, 0)] }) });
      return 'problem' in booked ? [] : booked.outcome;
    });
  });

/** Tells of the money that has gone with deleted sales. `sales`: as they were. */
export function offerToKeepMoney(sales: readonly EnrichedStatement[]): void {
  const paid = sales.filter((row) => paidByHand(row) > 0);
  if (!paid.length) return;
  const gone = `💰 삭제한 매출에 적혀 있던 받은 돈 ${formatWon(sumOf(paid, paidByHand))}도 장부에서 빠졌습니다.`;
  const keep = {
    label: '받은 돈 남기기',
    run() {
      const saving = keepMoneyOf(paid);
      const parties = [...new Set(paid.map(({ vendorName }) => vendorName))].join(', ');
      if (saving.length) void toastWhenSaved(saving, `💵 받은 돈을 [${parties}]의 수금으로 남겼습니다.`);
      else showToast('이미 복구한 매출이라 받은 돈도 장부에 있습니다.');
    },
  };
  // Nobody's money can't be told from other people's later on.
  if (paid.some(({ vendorName }) => isNoParty(vendorName)))
    showToast(`${gone} 실제로 받은 돈이면 휴지통에서 복구하거나 수금 전표로 남겨 주세요.`, 'warn');
  else showToast(`${gone} 일은 취소되었어도 실제로 받은 돈이면 남겨 주세요.`, 'lasting', keep);
}
