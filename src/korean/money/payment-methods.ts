/** The ways to pay, for all forms and readers, and how a text says which of them it was. */
import { isSupplyShop } from '../trade-words';
import { wordsFor } from '../vocabulary';
import { findAmounts } from './amounts';

/** Jobs and vouchers store them by names of their own, and other devices go on reading these. */
const METHODS = {
  // A 현금영수증 is also written for a transfer.
  현금: { inJob: '현금', inVoucher: '현금', words: new RegExp(`${wordsFor('cash')}(?!영수증)`) },
  카드: { inJob: '카드결제', inVoucher: '카드', words: /카드|법카/ },
  계좌이체: {
    inJob: '계좌이체',
    inVoucher: '은행',
    words: /이체|입금|송금|계좌|통장|은행|토스|페이(?![가-힣])/,
  },
  어음: { inJob: '어음/기타', inVoucher: '어음', words: /어음/ },
} as const;

export type PaymentMethod = keyof typeof METHODS;
export const PAYMENT_METHODS = Object.keys(METHODS) as PaymentMethod[];

export const methodInJob = (method: PaymentMethod) => METHODS[method].inJob;
export const methodInVoucher = (method: PaymentMethod) => METHODS[method].inVoucher;

/** What is stored, by whichever form. */
export const storedMethod = (stored: string | null | undefined): PaymentMethod | undefined =>
  PAYMENT_METHODS.find((method) =>
    [method, methodInJob(method), methodInVoucher(method)].some((name) => name === stored),
  );

/** What is bought or sold by card or in cash isn't owed. */
export const paysAtOnce = (stored: string | null | undefined): boolean =>
  ['카드', '현금'].includes(storedMethod(stored) ?? '');

/** The same word for it, whichever form has stored it. */
export function shownMethod(stored: string | null | undefined): string {
  const method = storedMethod(stored);
  return method ? methodInJob(method) : (stored ?? '');
}

export function methodIn(text: string): PaymentMethod | undefined {
  const [method, other] = PAYMENT_METHODS.filter((each) => METHODS[each].words.test(text));
  return other ? undefined : method;
}

/** For a voucher. Money at the bank is in the party's own book, and what is paid there later is owed until then. */
export function methodNotByBank(text: string) {
  const method = methodIn(text);
  return method && method !== '계좌이체' ? methodInVoucher(method) : undefined;
}

/** Before a price 카드 may be what is sold, as in "카드 200장", but neither 법카 nor what stands before a shop: "카드 다이소". */
const SAYS_CARD = /(?<![가-힣])법(?:인\s?카드|카)(?:로|(?![가-힣]))/;
const CARD_AND_WORD = /(?<![가-힣])(?:체크|신용)?카드로?\s+([가-힣A-Z]+)/g;
/** Nor is it sold between the goods and their price: "실리콘 카드 7,700원", "김밥 현금 1만2천원". */
const AT_PRICE = new RegExp(`\\S\\s+(?:(?:체크|신용)?카드|(${wordsFor('cash')}))(?:으?로)?\\s*$`);

/** How the words before its price say that something was paid. */
export function methodBeforePrice(text: string): PaymentMethod | undefined {
  const words = text.slice(0, findAmounts(text)[0]?.start);
  const [isAtPrice, cash] = AT_PRICE.exec(words) ?? [];
  if (isAtPrice) return cash ? '현금' : '카드';
  const isByCard =
    SAYS_CARD.test(text) || Array.from(words.matchAll(CARD_AND_WORD)).some(([, word]) => isSupplyShop(word!));
  return isByCard ? '카드' : undefined;
}

/** What stands behind the price: "카드 200장 5만원 현금" */
export function methodInTitle(title: string): PaymentMethod | undefined {
  const [price] = findAmounts(title);
  return price && (methodIn(title.slice(price.end)) ?? methodBeforePrice(title));
}
