/** How money came in, as far as anybody has written it down. */
import type { CalendarEvent } from '../../core/types';
import { methodIn, methodInTitle, type PaymentMethod } from '../../korean/money/payment-methods';
import { getLedgerData } from '../rules/classify';
import { isPayable } from '../rules/ledger/details';
import type { EnrichedStatement } from '../rules/types';

/** "간판 33만원 카드결제": the slip proves that sale, unless the title speaks of an invoice. */
export const saysCardSlip = (title: string) => methodInTitle(title) === '카드' && !/계산서/.test(title);

const IS_ISSUED = String.raw`\s?(?:발행\s?)?(?:완료|[함됨]|했\S*|됐\S*|끊(?:음|었\S*)|끊어\s?[줌줬드]\S*)(?![가-힣]|\s*(?:이?후|뒤|시|전|예정|요청)(?![가-힣]))`;
const INVOICED = new RegExp(`계산서${IS_ISSUED}`);
const RECEIPTED = new RegExp(`현금\\s?영수증${IS_ISSUED}`);
/**
 * "현수막 11만원 계산서 발행 완료", "완납 현금영수증 발행함": another paper would tax the sale twice. A cash receipt is for money
 * that has come in.
 */
export function paperSaidIssued(title: string, isPaid: boolean): 'issued' | 'cash_receipt' | undefined {
  if (INVOICED.test(title)) return 'issued';
  return isPaid && RECEIPTED.test(title) ? 'cash_receipt' : undefined;
}

/** "합판 33만원 세금계산서 받음": what the supplier has sent for a purchase. */
export const saysInvoiceReceived = (title: string) =>
  /계산서\s?(?:수취\s?)?(?:완료|함|했\S*|수취|받(?:음|았\S*))(?![가-힣])/.test(title);

/** The card slip, the invoice or the cash receipt that a sale has by its title alone. */
export function withProofOfTitle(job: CalendarEvent): CalendarEvent {
  const title = job.title ?? '';
  const isPaid = job.payment_status === 'paid';
  if (isPaid && saysCardSlip(title)) return { ...job, tax_invoice_status: 'card' };
  const paper = paperSaidIssued(title, isPaid);
  return job.amount && paper ? { ...job, tax_invoice_status: paper } : job;
}

/** What was chosen, else what the title says. That was the first payment. */
export function methodOfPayment(row: EnrichedStatement, isFirst: boolean): PaymentMethod | undefined {
  // Of a statement the row would say 은행 where nothing was chosen.
  const { paymentMethod = row.rawEvent.payment_method } = isPayable(row) ? getLedgerData(row.rawEvent) : row;
  return methodIn(paymentMethod ?? '') ?? (isFirst ? methodInTitle(row.rawEvent.title ?? '') : undefined);
}
