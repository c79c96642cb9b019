import { getEventQuoteData } from '../quote-data';
import type { CalendarEvent } from '../types';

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

const won = (value: unknown) => (Number.isFinite(Number(value)) ? Math.round(Number(value)) : 0);

/**
 * What a job costs. `amount` is what the customer owes, VAT inside, however it was entered: nobody adds
 * 10 % to it. The split comes from the quote when it has one, else from the amount.
 */
export function getEventMoney(event: Pick<CalendarEvent, 'amount' | 'quote_data'>): VatBreakdown {
  const total = won(event.amount);
  const quote = getEventQuoteData(event);
  if (quote.vatMode === 'none' || quote.taxMode === 'no_vat') return { supply: total, vat: 0, total };
  const supply = won(quote.supplyAmount);
  const vat = won(quote.vatAmount);
  if (supply && supply + vat === total) return { supply, vat, total };
  return splitVat(total);
}

const grouped = new Intl.NumberFormat('ko-KR');
/** Whole won with thousands separators, without the unit. */
export const formatAmount = (amount: number) => grouped.format(won(amount) || 0);
export const formatWon = (amount: number) => `${formatAmount(amount)}원`;

/** A short amount for chips and badges; nothing for nothing. */
export function formatKRWShort(value: unknown): string {
  const amount = Number(value) || 0;
  if (amount <= 0) return '';
  if (amount < 10_000) return `${grouped.format(amount)}원`;
  return `${grouped.format(Math.round(amount / 1000) / 10)}만원`;
}
