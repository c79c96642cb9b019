/** How money came in, as far as anybody has written it down. */
import type { CalendarEvent } from '../../core/types';
import {
  methodIn,
  methodInTitle,
  type PaymentMethod,
  storedMethod,
} from '../../korean/money/payment-methods';
import { getLedgerData } from '../rules/classify';
import { isPayable } from '../rules/ledger/details';
import type { EnrichedStatement } from '../rules/types';

/** "간판 33만원 카드결제": the slip is its proof, unless the title speaks of an invoice, or another method was chosen. */
export const isByCard = (title: string, method: string | null | undefined) =>
  method ? storedMethod(method) === '카드' : methodInTitle(title) === '카드' && !/계산서/.test(title);

const IS_ISSUED = String.raw`\s?(?:발행\s?)?(?:완료|[함됨]|했\S*|됐\S*|끊(?:음|었\S*)|끊어\s?[줌줬드]\S*)(?![가-힣]|\s*(?:이?후|뒤|시|전|예정|요청)(?![가-힣]))`;
const INVOICED = new RegExp(`계산서${IS_ISSUED}`);
const CASH_RECEIPT = '(?:현금\\s?영수증|현영)';
const RECEIPTED = new RegExp(`${CASH_RECEIPT}${IS_ISSUED}`);
/** It was issued, or is still to be. */
const NAMES_PROOF = new RegExp(
  `(?:${CASH_RECEIPT}|(계산서))\\s?발행(?![가-힣]|\\s*(?:이?후|뒤|시|전|예정|요청|부탁))`,
);
/**
 * What proves a sale by its title: "현수막 11만원 계산서 발행 완료", "완납 현금영수증 발행함". Another paper would tax it twice. A
 * card slip and a cash receipt are for money that has come in.
 */
export function proofSaid(title: string, isPaid: boolean, method?: string | null) {
  if (INVOICED.test(title)) return 'issued';
  if (!isPaid) return undefined;
  return isByCard(title, method) ? 'card' : RECEIPTED.test(title) ? 'cash_receipt' : undefined;
}

/** The paper of "현수막 11만원 현금영수증 발행", of which only the user knows whether it was issued. */
export function proofNamed(title: string) {
  const named = NAMES_PROOF.exec(title);
  if (!named || INVOICED.test(title) || RECEIPTED.test(title)) return undefined;
  return named[1] ? 'issued' : 'cash_receipt';
}

/** "합판 33만원 세금계산서 받음": what the supplier has sent for a purchase. */
export const saysInvoiceReceived = (title: string) =>
  /계산서\s?(?:수취\s?)?(?:완료|함|했\S*|수취|받(?:음|았\S*))(?![가-힣])/.test(title);

export function withProofOfTitle(job: CalendarEvent): CalendarEvent {
  const proof = job.amount && proofSaid(job.title ?? '', job.payment_status === 'paid');
  return proof ? { ...job, tax_invoice_status: proof } : job;
}

/** What was chosen, else what the title says. That was the first payment. */
export function methodOfPayment(row: EnrichedStatement, isFirst: boolean): PaymentMethod | undefined {
  // Of a statement the row would say 은행 where nothing was chosen.
  const { paymentMethod = row.rawEvent.payment_method } = isPayable(row) ? getLedgerData(row.rawEvent) : row;
  return methodIn(paymentMethod ?? '') ?? (isFirst ? methodInTitle(row.rawEvent.title ?? '') : undefined);
}
