/** An offer without a price is no offer, and work without one would be missing from the total. */

import { priceDocument, unpricedLines } from '../books/documents/totals';
import type { PrintableQuoteRequest } from '../books/quotes/document';
import { splitSpec } from '../books/quotes/spec-unit';
import { showToast } from '../core/toast';
import { holds } from '../core/user/desk';
import { askWhichWay, observable } from '../ui';

/** The document that the user has last let go with unpriced rows: its next output asks nothing. */
const accepted = observable('');
holds([accepted.keep]);

/**
 * Every way out to a customer asks this first: paper, picture and message. Says what is missing where there is nothing to
 * offer, and names the rows without a price. What is given for free has its prices and a discount.
 */
export async function offersPrice(
  request: PrintableQuoteRequest,
  enterPrice?: () => unknown,
): Promise<boolean> {
  const { grandTotal, lines } = priceDocument(request);
  if (!lines.some(({ amount }) => amount) && !grandTotal && request.docType !== 'statement') {
    showToast(
      '📐 견적 금액이 없습니다. 품목 단가를 입력하거나 견적 메모에 금액(예: 150만원)을 적어주세요.',
      'warn',
    );
    enterPrice?.();
    return false;
  }
  const unpriced = unpricedLines(lines);
  const document = JSON.stringify([request.client, lines.map(({ name, amount }) => [name, amount])]);
  if (!unpriced.length || document === accepted.get()) return true;
  const names = unpriced.map(({ name, spec }) => {
    const { size } = splitSpec(spec);
    return `• ${name}${size && ` (${size})`}`;
  });
  const answer = await askWhichWay({
    title: '금액이 없는 품목이 있습니다',
    text: [...names, '', '이대로 내보내면 합계에 들어가지 않습니다.'].join('\n'),
    choices: [
      { value: 'send', label: '이대로 내보내기' },
      ...(enterPrice ? [{ value: 'enter', label: '금액 입력' } as const] : []),
    ],
  });
  if (answer === 'send') accepted.set(document);
  else if (answer) enterPrice?.();
  return answer === 'send';
}
