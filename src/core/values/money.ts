import { formatNumber } from './numbers';

export interface VatBreakdown {
  supply: number;
  vat: number;
  total: number;
}

/** Splits a total that holds 10 % VAT. */
export function splitVat(total: number): VatBreakdown {
  const supply = Math.round(total / 1.1);
  return { supply, vat: total - supply, total };
}

/**
 * A supply price with 10 % VAT. Halves go down: 50,000 won are 45,455 without VAT, and must come to 50,000 again.
 */
export const withVat = (supply: number) => Math.ceil((supply * 11 - 5) / 10);

/** Whole won, halves up; anything unreadable is 0. */
export const wholeWon = (value: unknown) =>
  (Number.isFinite(Number(value)) && Math.round(Number(value))) || 0;

/** Whole won with thousands separators, without the unit. */
export const formatAmount = (amount: number) => formatNumber(wholeWon(amount));
/** As it stands in the column of a paper. */
export const amountOrDash = (amount: number) => (amount ? formatAmount(amount) : '-');
export const formatWon = (amount: number) => `${formatAmount(amount)}원`;

/** A short amount for chips and badges; nothing for nothing. */
export function formatKRWShort(value: unknown): string {
  const amount = Number(value) || 0;
  if (amount <= 0) return '';
  if (amount < 10_000) return `${formatNumber(amount)}원`;
  return `${formatNumber(Math.round(amount / 1000) / 10)}만원`;
}
