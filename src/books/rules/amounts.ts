import type { QuoteData, VatMode } from '../../core/types';
import { splitVat, type VatBreakdown, wholeWon } from '../../core/values/money';

/** A stored value as a number; anything unreadable is 0. */
export function toNumber(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

/** Whole won, halves up, never negative. */
export const toWon = (value: unknown) => Math.max(0, wholeWon(value));

export function sumOf<T>(list: readonly T[], amount: (item: T) => number): number {
  let sum = 0;
  for (let i = 0; i < list.length; i++) sum += amount(list[i]!);
  return sum;
}

/** As many of the amounts, in their order, as there is room for. */
export function fitInto<K extends string, T extends Record<K, number>>(
  list: readonly T[],
  key: K,
  room: number,
): T[] {
  let left = room;
  return list.flatMap((entry) => {
    const amount = Math.min(left, toWon(entry[key]));
    left -= amount;
    return amount > 0 ? [{ ...entry, [key]: amount }] : [];
  });
}

/** How the ledger's rows and the parties' settings spell a VAT mode. Other devices rely on it. */
const STORED_MODES = { inclusive: 'vat_10', exclusive: 'vat_exclusive', none: 'no_vat' } as const;
export type StoredVatMode = (typeof STORED_MODES)[VatMode];

export const storedVatMode = (mode: VatMode): StoredVatMode => STORED_MODES[mode];

const MODES = new Map<unknown, VatMode>(
  (Object.keys(STORED_MODES) as VatMode[]).flatMap((mode) => [
    [mode, mode],
    [STORED_MODES[mode], mode],
  ]),
);

export const readVatMode = (stored: unknown): VatMode | undefined => MODES.get(stored);

/** A row names its mode twice, for the ledger and for its papers. Rows from elsewhere may have one of them, or none. */
export const vatModeOf = ({
  vatMode,
  taxMode,
}: Pick<QuoteData, 'vatMode'> & { taxMode?: unknown }): VatMode | undefined =>
  readVatMode(vatMode) ?? readVatMode(taxMode);

/** For the quote data of a row that is written. */
export const vatFields = (vatMode: VatMode) => ({ vatMode, taxMode: STORED_MODES[vatMode] });

/** Backs the VAT out of a total. */
export const fromTotal = (total: number, mode: VatMode): VatBreakdown =>
  mode === 'none' ? { supply: total, vat: 0, total } : splitVat(total);

/** Adds the VAT to a supply amount. */
export function fromSupply(supply: number, mode: VatMode): VatBreakdown {
  const vat = mode === 'none' ? 0 : Math.round(supply / 10);
  return { supply, vat, total: supply + vat };
}

/** Reads an amount as the mode means it: a supply when VAT goes on top, else a total. */
export const applyVatMode = (amount: number, mode: VatMode) =>
  mode === 'exclusive' ? fromSupply(amount, mode) : fromTotal(amount, mode);

/** One invoice for several statements: each one's VAT is off by up to a won, but the invoice holds 10 % of its whole sum. */
export function invoicedTogether(statements: readonly Pick<VatBreakdown, 'supply' | 'vat'>[]): VatBreakdown {
  const supply = sumOf(statements, (each) => each.supply);
  const vat = sumOf(statements, (each) => each.vat);
  const gap = Math.abs(vat - Math.round(supply * 0.1));
  const total = supply + vat;
  return vat > 0 && gap > 0 && gap <= statements.length ? splitVat(total) : { supply, vat, total };
}
