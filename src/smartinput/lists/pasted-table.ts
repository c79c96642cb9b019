/** The rows of a copied table, for the form that it was pasted into. */
import { pastedInQuote } from '../../books/quotes/pasted-rows';
import { showToast } from '../../core/toast';
import type { VatMode } from '../../core/types';
import { lastPricesOf } from '../history/item-candidates';

/** Returns the number of rows. After `take`, it tells the user what is to be checked in them. */
export function takePastedTable(
  text: string,
  vatMode: VatMode,
  take: (pasted: ReturnType<typeof pastedInQuote>) => void,
  isPurchase = false,
): number {
  const pasted = pastedInQuote(text, vatMode, (name) => lastPricesOf(name, isPurchase));
  const { rows, doubt, leftOut } = pasted;
  if (!rows.length) return 0;
  take(pasted);
  if (doubt) showToast(doubt, 'warn');
  if (leftOut.length)
    showToast(
      `표에서 ${leftOut.length}줄은 품목인지 알 수 없어 넣지 않았습니다. 품목 아래에서 확인하고 추가해 주세요.`,
      'warn',
    );
  return rows.length;
}
