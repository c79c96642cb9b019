import type { VatMode } from '../../core/types';
import { splitVat, type VatBreakdown, wholeWon } from '../../core/values/money';
import type { TaxMode } from './types';

/** A stored value as a number; anything unreadable is 0. */
export function toNumber(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

/** Whole won, halves up, never negative. */
export const toWon = (value: unknown) => Math.max(0, wholeWon(value));

export const sumOf = <T>(list: readonly T[], amount: (item: T) => number) =>
  list.reduce((sum, item) => sum + amount(item), 0);

export const toTaxMode = (value: unknown): TaxMode =>
  value === 'no_vat' || value === 'vat_exclusive' ? value : 'vat_10';

export const TAX_MODE_OF: Record<VatMode, TaxMode> = {
  inclusive: 'vat_10',
  exclusive: 'vat_exclusive',
  none: 'no_vat',
};

export const VAT_MODE_OF: Record<TaxMode, VatMode> = {
  vat_10: 'inclusive',
  vat_exclusive: 'exclusive',
  no_vat: 'none',
};

/** Backs the VAT out of a total. */
export const fromTotal = (total: number, mode: TaxMode): VatBreakdown =>
  mode === 'no_vat' ? { supply: total, vat: 0, total } : splitVat(total);

/** Adds the VAT to a supply amount. */
export function fromSupply(supply: number, mode: TaxMode): VatBreakdown {
  const vat = mode === 'no_vat' ? 0 : Math.round(supply / 10);
  return { supply, vat, total: supply + vat };
}

/** Reads an amount as the mode means it: a supply when VAT goes on top, else a total. */
export const applyTaxMode = (amount: number, mode: TaxMode) =>
  mode === 'vat_exclusive' ? fromSupply(amount, mode) : fromTotal(amount, mode);
