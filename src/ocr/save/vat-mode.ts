import { sumOf } from '../../books/rules/amounts';
import type { VatMode } from '../../core/types';
import { lineSum, type OcrResult } from '../studio/form';

/**
 * How a quote must treat VAT so that the document's rows come to the document's total, and what is billed then.
 * `present` stays where the document doesn't tell.
 */
export function quoteTermsOf(result: OcrResult, present: VatMode): { vatMode: VatMode; billed: number } {
  const { totalAmount: total, supplyAmount: supply, vatAmount: vat, vatModeHint: hint, items } = result;
  const sum = Math.round(sumOf(items, (item) => Math.round(lineSum(item))));
  const isNear = (amount: number) =>
    sum > 0 && total > 0 && Math.abs(amount - total) <= Math.max(500, total * 0.02);
  const equal: VatMode =
    hint === 'exclusive' && !vat ? 'exclusive' : hint === 'inclusive' || vat ? 'inclusive' : 'none';

  const modeOf = (): VatMode => {
    // Of a few thousand won, the tolerance would take the total itself for the sum with VAT on top.
    if (sum > 0 && sum === total) return equal;
    if (isNear(sum * 1.1)) return 'exclusive';
    if (isNear(sum)) return equal;
    if (hint === 'exclusive' || (supply > 0 && vat > 0 && Math.abs(supply + vat - total) <= 500))
      return 'exclusive';
    return hint === 'none' ? 'none' : present;
  };
  const vatMode = modeOf();
  const isTotalNet = vatMode === 'exclusive' && !vat && sum > 0 && sum === total;
  return { vatMode, billed: isTotalNet ? total + Math.round(total * 0.1) : total };
}
