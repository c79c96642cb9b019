/** An offer without a price is no offer. */

import { type DocumentSource, priceDocument } from '../books/documents/totals';
import { showToast } from '../core/toast';

/** Says what is missing where there is nothing to offer. What is given for free has its prices and a discount. */
export function offersPrice(request: DocumentSource): boolean {
  const { grandTotal, lines } = priceDocument(request);
  if (grandTotal || lines.some(({ amount }) => amount)) return true;
  showToast(
    '📐 견적 금액이 없습니다. 품목 단가를 입력하거나 견적 메모에 금액(예: 150만원)을 적어주세요.',
    'warn',
  );
  return false;
}
