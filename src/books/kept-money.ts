/** A cancelled job leaves the books, but not the deposit that came in for it. */
import { findRow, type SaveOutcome } from '../core/data/rows';
import { toastWhenSaved } from '../core/outcome';
import { showToast } from '../core/toast';
import { today } from '../core/values/dates';
import { formatWon } from '../core/values/money';
import { withOthers } from '../core/values/text';
import { formForDocument } from './documents/form-values';
import { bookEntry, type LedgerEntry } from './entries';
import { isNoParty } from './party/vendors';
import { sumOf } from './rules/amounts';
import { isPurchaseStatementEvent } from './rules/classify';
import { fitted, isJob, paymentsByHand } from './rules/ledger/dated-payments';
import { paidByHand } from './rules/ledger/details';
import { withReceived } from './rules/settlement/payment';
import type { EnrichedStatement, LedgerSide } from './rules/types';

/** Nothing has come in on a day to come. */
const isPast = (day: string) => day < today();

const isSale = ({ rawEvent }: EnrichedStatement) => !isPurchaseStatementEvent(rawEvent);

function vouchersOf(row: EnrichedStatement): LedgerEntry[] {
  const { payMethod } = formForDocument(row, isSale(row));
  const moved = paymentsByHand(row).filter(({ sum }) => sum > 0);
  return fitted(moved, paidByHand(row), row.date).map(({ date, sum }) => ({
    direction: isSale(row) ? 'collection' : 'payment',
    party: row.vendorName,
    date: isPast(date) ? date : today(),
    amount: sum,
    memo: withOthers(row.items[0]?.name || row.title, row.items.length),
    ...(payMethod !== '외상' && { payMethod }),
    ledgerBook: moved[0]?.book,
  }));
}

/**
 * Books what had been noted on these rows, which are in the trash by now, as vouchers of their own. They hold it no longer,
 * so that it isn't there twice once they are restored.
 */
const keepMoneyOf = (rows: readonly EnrichedStatement[]): Promise<SaveOutcome>[] =>
  rows.flatMap((row) => {
    const deleted = findRow('cal_events', row.id);
    if (!deleted?.is_deleted) return [];
    return vouchersOf(row).flatMap((entry, at) => {
      const events = at ? [] : [withReceived(deleted, isSale(row), 0)];
      const booked = bookEntry({ ...entry, events });
      return 'problem' in booked ? [] : booked.outcome;
    });
  });

const WORDS = {
  sales: { rows: '매출', money: '받은 돈', isReal: '실제로 받은 돈이면', voucher: '수금' },
  purchase: { rows: '매입', money: '준 돈', isReal: '실제로 준 돈이면', voucher: '지급' },
} as const;

function offer(paid: readonly EnrichedStatement[], side: LedgerSide): void {
  if (!paid.length) return;
  const { rows, money, isReal, voucher } = WORDS[side];
  const gone = `💰 삭제한 ${rows}에 적혀 있던 ${money} ${formatWon(sumOf(paid, paidByHand))}도 장부에서 빠졌습니다.`;
  const keep = {
    label: `${money} 남기기`,
    run() {
      const saving = keepMoneyOf(paid);
      const parties = [...new Set(paid.map(({ vendorName }) => vendorName))].join(', ');
      if (saving.length)
        void toastWhenSaved(saving, `💵 ${money}을 [${parties}]의 ${voucher}으로 남겼습니다.`);
      else showToast(`이미 복구한 ${rows}이라 ${money}도 장부에 있습니다.`);
    },
  };
  // Nobody's money can't be told from other people's later on.
  if (paid.some(({ vendorName }) => isNoParty(vendorName)))
    showToast(`${gone} ${isReal} 휴지통에서 복구하거나 ${voucher} 전표로 남겨 주세요.`, 'warn');
  else showToast(`${gone} 일은 취소되었어도 ${isReal} 남겨 주세요.`, 'lasting', keep);
}

/**
 * Tells of the money that has gone with deleted rows, given as they were. Whoever deletes a cost that was paid at once has
 * mistyped it, but what was paid ahead comes back or buys something else.
 */
export function offerToKeepMoney(rows: readonly EnrichedStatement[]): void {
  const paid = rows.filter((row) => isJob(row) && paidByHand(row) > 0);
  offer(paid.filter(isSale), 'sales');
  offer(
    paid.filter((row) => !isSale(row) && row.isPartial),
    'purchase',
  );
}
