/** How money was paid, where a text says so. */
import { wordsFor } from '../vocabulary';
import { findAmounts } from './amounts';

export const PAYMENT_METHODS = ['현금', '카드', '계좌이체'] as const;
export type PaymentMethod = (typeof PAYMENT_METHODS)[number];

/** A 현금영수증 is also written for a transfer. */
const METHODS: readonly [PaymentMethod, RegExp][] = [
  ['현금', new RegExp(`${wordsFor('cash')}(?!영수증)`)],
  ['카드', /카드|법카/],
  ['계좌이체', /이체|입금|송금|계좌|통장|은행|토스|페이(?![가-힣])/],
];

export function methodIn(text: string): PaymentMethod | undefined {
  const [method, other] = METHODS.flatMap(([name, words]) => (words.test(text) ? [name] : []));
  return other ? undefined : method;
}

/** What stands behind the price: "카드 200장 5만원 현금" */
export function methodInTitle(title: string): PaymentMethod | undefined {
  const [price] = findAmounts(title);
  return price && methodIn(title.slice(price.end));
}
