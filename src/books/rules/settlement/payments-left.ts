/** A job that is given to another client leaves what vouchers have paid on it with the client who paid. */

import { findRow } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { hasFinancePermission } from '../../../core/user/rights';
import { formatWon } from '../../../core/values/money';
import { sumOf, toWon } from '../amounts';
import { getLedgerData, ledgerSideOf, partyOf } from '../classify';
import { getStatementDetails, isWriteOff } from '../ledger/details';

/**
 * What is left, and with whom; `writtenOff` is what was given up of it, and no money. `paid` is the version that still names
 * its vouchers.
 */
export function paymentsLeft(
  paid: CalendarEvent,
  party: string,
): { payer: string; sum: number; writtenOff: number } | undefined {
  const isSales = ledgerSideOf(paid) === 'sales';
  const left = (getLedgerData(paid).voucherPayments ?? []).flatMap(({ voucherId, amount }) => {
    const voucher = findRow('cal_events', voucherId);
    if (!voucher || voucher.is_deleted || partyOf(voucher, isSales) === party) return [];
    const isLetOff = isWriteOff(getStatementDetails(voucher, isSales));
    return { payer: partyOf(voucher, isSales), amount: toWon(amount), isLetOff };
  });
  const [sum, writtenOff] = [false, true].map((isWanted) =>
    sumOf(left, ({ amount, isLetOff }) => (isLetOff === isWanted ? amount : 0)),
  );
  return party && left[0] ? { payer: left[0].payer, sum: sum!, writtenOff: writtenOff! } : undefined;
}

/** Says so, and what to do when only the name was wrong: nothing else shows why a paid job is open again. */
export function noteOnPaymentsLeft(paid: CalendarEvent, party: string): string {
  const left = hasFinancePermission() ? paymentsLeft(paid, party) : undefined;
  if (!left) return '';
  const { payer, sum, writtenOff } = left;
  const kind = ledgerSideOf(paid) === 'sales' ? '수금' : '지급';
  return [
    sum &&
      `⚠️ ${kind}전표의 ${formatWon(sum)}은 [${payer}] 거래처에 그대로 남아 있습니다. [${party}]의 돈이면 ${kind}전표의 거래처도 바꿔 주세요.`,
    writtenOff &&
      `⚠️ [${payer}]에서 할인·대손으로 정리한 ${formatWon(writtenOff)}은 [${party}]에서 빠지지 않습니다. 필요하면 다시 적어 주세요.`,
  ]
    .filter(Boolean)
    .join(' ');
}
