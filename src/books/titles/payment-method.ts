/** How money came in, as far as anybody has written it down. */
import type { CalendarEvent } from '../../core/types';
import { findAmounts } from '../../korean/amounts';
import { getLedgerData } from '../rules/classify';
import { isPayable } from '../rules/details';
import type { EnrichedStatement } from '../rules/types';

export const PAYMENT_METHODS = ['현금', '카드', '계좌이체'] as const;
type PaymentMethod = (typeof PAYMENT_METHODS)[number];

/** A 현금영수증 is also written for a transfer. */
const METHODS: readonly [PaymentMethod, RegExp][] = [
  ['현금', /현금(?!영수증)/],
  ['카드', /카드/],
  ['계좌이체', /이체|입금|송금|계좌|통장|은행/],
];

function methodIn(text: string): PaymentMethod | undefined {
  const [method, other] = METHODS.flatMap(([name, words]) => (words.test(text) ? [name] : []));
  return other ? undefined : method;
}

/** What stands behind the price: "카드 200장 5만원 현금" */
function methodInTitle(title: string): PaymentMethod | undefined {
  const [price] = findAmounts(title);
  return price && methodIn(title.slice(price.end));
}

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
