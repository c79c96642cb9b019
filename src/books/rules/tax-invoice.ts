import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';

const isIssued = (event: CalendarEvent | undefined) => event?.tax_invoice_status === 'issued';

/** The customer holds a tax invoice over the amount that the sale had before, and the tax office another one. */
export function remindOfIssuedInvoice(
  before: CalendarEvent | undefined,
  after: CalendarEvent | undefined,
): void {
  if (!isIssued(before) || !isIssued(after) || (before?.amount || 0) === (after?.amount || 0)) return;
  showToast('🧾 이미 발행한 세금계산서와 금액이 달라졌습니다. 수정세금계산서를 발행해 주세요.', 'warn');
}
