/** What a bill that is called unpaid leaves behind: the payments that were booked on their own. */
import { callCommand } from '../core/command';
import { findRow, type SaveOutcome } from '../core/data/rows';
import { showToast } from '../core/toast';
import { formatWon } from '../core/values/money';
import { sumOf, toWon } from './rules/amounts';
import { getLedgerData, isPurchaseStatementEvent } from './rules/classify';
import { closedBy } from './rules/ledger/details';
import { findLedgerRow } from './rules/ledger/ledgers';

const paymentsOn = (ids: readonly string[]) =>
  ids.flatMap((id) => getLedgerData(findRow('cal_events', id)).voucherPayments ?? []);

/**
 * Their money goes back on account, so that the party owes no more than before: only whoever deletes the payment itself has
 * taken it back. Call it before the change, and what it returns with the save.
 */
export function reminderOfReopening(ids: readonly string[]): (saving: Promise<SaveOutcome>) => Promise<void> {
  const before = paymentsOn(ids);
  return async (saving) => {
    if ((await saving) === 'failed') return;
    const still = new Set(paymentsOn(ids).map(({ voucherId }) => voucherId));
    const released = before.filter(({ voucherId }) => !still.has(voucherId));
    const voucher = findLedgerRow(released.at(-1)?.voucherId ?? '');
    if (!voucher) return;
    const [payment, credit] = isPurchaseStatementEvent(voucher.rawEvent)
      ? ['지급', '선지급금']
      : ['수금', '선입금'];
    const name = closedBy(voucher) ?? payment;
    showToast(
      `💰 따로 등록한 ${name} ${formatWon(sumOf(released, ({ amount }) => toWon(amount)))}은 그대로 남아 ${credit}이 되고, 잔액은 늘지 않습니다. 잘못 등록한 ${name}이면 그 전표를 지워 주세요.`,
      'lasting',
      { label: `${name} 전표 열기`, run: () => callCommand('openErpVoucherModal', voucher.id) },
    );
  };
}
