import { hasFinancePermission } from '../../core/rights';
import type { SaveOutcome } from '../../core/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { sumOf } from './amounts';
import { isSalesStatementEvent } from './classify';
import { isPayable, paidByHand } from './details';
import { findLedgerRow } from './ledgers';

const isIssued = (event: CalendarEvent | undefined) => event?.tax_invoice_status === 'issued';

/** The customer holds a tax invoice over what the sale was before, and the tax office another one. */
export function remindOfIssuedInvoice(
  before: CalendarEvent | undefined,
  after: CalendarEvent | undefined,
): void {
  if (!isIssued(before) || !isIssued(after)) return;
  const isOtherAmount = (before?.amount || 0) !== (after?.amount || 0);
  if (!isOtherAmount && before?.client_name?.trim() === after?.client_name?.trim()) return;
  const changed = isOtherAmount ? '금액이' : '거래처가';
  showToast(`🧾 이미 발행한 세금계산서와 ${changed} 달라졌습니다. 수정세금계산서를 발행해 주세요.`, 'warn');
}

/**
 * What deleted sales leave to be done: a deposit that the firm still owes, and an invoice that counts on. What vouchers
 * paid becomes credit by itself. Call it before the delete, and what it returns with the save.
 */
export function remindersOfDeleting(ids: readonly string[]): (saving: Promise<SaveOutcome>) => Promise<void> {
  const rows = hasFinancePermission() ? ids.flatMap((id) => findLedgerRow(id) ?? []) : [];
  const sales = rows.filter((row) => isPayable(row) && isSalesStatementEvent(row.rawEvent));
  const received = sumOf(sales, paidByHand);
  const hasInvoice = sales.some(({ rawEvent }) => isIssued(rawEvent));
  return async (saving) => {
    if ((await saving) === 'failed') return;
    if (received > 0)
      showToast(
        `💰 삭제한 매출에 적혀 있던 받은 돈 ${formatWon(received)}도 장부에서 빠졌습니다. 실제로 받은 돈이면 휴지통에서 복구하거나 수금 전표로 남겨 주세요.`,
        'warn',
      );
    if (hasInvoice)
      showToast(
        '🧾 삭제한 매출은 세금계산서를 이미 발행했습니다. 취소된 거래이면 수정세금계산서를 발행해 주세요.',
        'warn',
      );
  };
}
