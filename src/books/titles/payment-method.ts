/** How money came in, as far as anybody has written it down. */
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

/** What was chosen, else what the title says behind its price: "카드 200장 5만원 현금". That was the first payment. */
export function methodOfPayment(row: EnrichedStatement, isFirst: boolean): PaymentMethod | undefined {
  const title = row.rawEvent.title ?? '';
  const [price] = isFirst ? findAmounts(title) : [];
  // Of a statement the row would say 은행 where nothing was chosen.
  const { paymentMethod = row.rawEvent.payment_method } = isPayable(row) ? getLedgerData(row.rawEvent) : row;
  return methodIn(paymentMethod ?? '') ?? (price && methodIn(title.slice(price.end)));
}
