/** A job that is given to another client leaves what vouchers have paid on it with the client who paid. */

import { findRow } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { hasFinancePermission } from '../../../core/user/rights';
import { formatWon } from '../../../core/values/money';
import { sumOf, toWon } from '../amounts';
import { getLedgerData, ledgerSideOf, partyOf } from '../classify';

/** What is left, and with whom. `paid` is the version that still names its vouchers. */
export function paymentsLeft(paid: CalendarEvent, party: string): { payer: string; sum: number } | undefined {
  const left = (getLedgerData(paid).voucherPayments ?? []).flatMap(({ voucherId, amount }) => {
    const voucher = findRow('cal_events', voucherId);
    const payer = voucher && !voucher.is_deleted ? partyOf(voucher, ledgerSideOf(paid) === 'sales') : party;
    return payer === party ? [] : [{ payer, amount: toWon(amount) }];
  });
  const sum = sumOf(left, ({ amount }) => amount);
  return party && sum ? { payer: left[0]!.payer, sum } : undefined;
}

/** Says so, and what to do when only the name was wrong: nothing else shows why a paid job is open again. */
export function noteOnPaymentsLeft(paid: CalendarEvent, party: string): string {
  const left = hasFinancePermission() ? paymentsLeft(paid, party) : undefined;
  if (!left) return '';
  const kind = ledgerSideOf(paid) === 'sales' ? '수금' : '지급';
  return `⚠️ ${kind}전표의 ${formatWon(left.sum)}은 [${left.payer}] 거래처에 그대로 남아 있습니다. [${party}]의 돈이면 ${kind}전표의 거래처도 바꿔 주세요.`;
}
