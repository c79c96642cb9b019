/** How money came in, as far as anybody has written it down. */
import type { CalendarEvent } from '../../core/types';
import { methodIn, methodInTitle, type PaymentMethod } from '../../korean/payment-methods';
import { getLedgerData } from '../rules/classify';
import { isPayable } from '../rules/details';
import type { EnrichedStatement } from '../rules/types';

/** "간판 33만원 카드결제": the slip proves that sale, unless the title speaks of an invoice. */
export const saysCardSlip = (title: string) => methodInTitle(title) === '카드' && !/계산서/.test(title);

/** For a job whose title alone says that it is paid. */
export const withCardSlip = (job: CalendarEvent): CalendarEvent =>
  job.payment_status === 'paid' && saysCardSlip(job.title ?? '')
    ? { ...job, tax_invoice_status: 'card' }
    : job;

/** What was chosen, else what the title says. That was the first payment. */
export function methodOfPayment(row: EnrichedStatement, isFirst: boolean): PaymentMethod | undefined {
  // Of a statement the row would say 은행 where nothing was chosen.
  const { paymentMethod = row.rawEvent.payment_method } = isPayable(row) ? getLedgerData(row.rawEvent) : row;
  return methodIn(paymentMethod ?? '') ?? (isFirst ? methodInTitle(row.rawEvent.title ?? '') : undefined);
}
