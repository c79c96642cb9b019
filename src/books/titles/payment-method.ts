/** How money came in, as far as anybody has written it down. */
import type { CalendarEvent } from '../../core/types';
import { methodIn, methodInTitle, type PaymentMethod } from '../../korean/payment-methods';
import { getLedgerData } from '../rules/classify';
import { isPayable } from '../rules/details';
import type { EnrichedStatement } from '../rules/types';

/** "간판 33만원 카드결제": the slip proves that sale, unless the title speaks of an invoice. */
export const saysCardSlip = (title: string) => methodInTitle(title) === '카드' && !/계산서/.test(title);

const INVOICED =
  /계산서\s?(?:발행\s?)?(?:완료|[함됨]|했\S*|됐\S*|끊(?:음|었\S*)|끊어\s?[줌줬드]\S*)(?![가-힣]|\s*(?:이?후|뒤|시|전|예정|요청)(?![가-힣]))/;
/** "현수막 11만원 계산서 발행 완료": a second invoice would tax the sale twice. */
export const saysInvoiced = (title: string) => INVOICED.test(title);

/** "합판 33만원 세금계산서 받음": what the supplier has sent for a purchase. */
export const saysInvoiceReceived = (title: string) =>
  /계산서\s?(?:수취\s?)?(?:완료|함|했\S*|수취|받(?:음|았\S*))(?![가-힣])/.test(title);

/** The card slip or the invoice that a sale has by its title alone. */
export function withProofOfTitle(job: CalendarEvent): CalendarEvent {
  const title = job.title ?? '';
  if (job.payment_status === 'paid' && saysCardSlip(title)) return { ...job, tax_invoice_status: 'card' };
  return job.amount && saysInvoiced(title) ? { ...job, tax_invoice_status: 'issued' } : job;
}

/** What was chosen, else what the title says. That was the first payment. */
export function methodOfPayment(row: EnrichedStatement, isFirst: boolean): PaymentMethod | undefined {
  // Of a statement the row would say 은행 where nothing was chosen.
  const { paymentMethod = row.rawEvent.payment_method } = isPayable(row) ? getLedgerData(row.rawEvent) : row;
  return methodIn(paymentMethod ?? '') ?? (isFirst ? methodInTitle(row.rawEvent.title ?? '') : undefined);
}
