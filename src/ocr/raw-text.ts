/** What the raw-text box shows for a document that came as data. */
import { formatAmount, formatWon } from '../core/values/money';
import type { OcrParsedDocument } from './reading/document';

const KINDS = {
  giro: '🏛️ 지로·공과금 고지서',
  sales: '💰 매출·출고 전표',
  purchase: '📦 매입 거래명세표/영수증',
};

export function describeDocument(doc: OcrParsedDocument, heading: string): string {
  // Amounts are rounded to whole won: 2.5 x 1,333 = 3,332.5 shows as 3,333.
  const items = doc.items.map(
    ({ name, spec, qty, unitPrice }) =>
      `${name} (${spec || '1식'}) x ${qty} = ${formatWon(Math.round(qty * unitPrice))}`,
  );
  // Empty fields fall through to the next choice: the due date before the date, the business
  // number before the payment number, and a dash at the end. Without items a blank line keeps
  // their place.
  return [
    heading,
    `구분: ${KINDS[doc.docCategory]}`,
    `상호/기관: ${doc.vendorName || '-'} (${doc.bizNumber || doc.electronicPayNo || '-'})`,
    `일자/납기: ${doc.dueDate || doc.date || '-'}`,
    ...(items.length ? items : ['']),
    `공급가: ${formatAmount(doc.supplyAmount)}원 / 부가세: ${formatAmount(doc.vatAmount)}원 / 합계: ${formatWon(doc.totalAmount)}`,
  ].join('\n');
}

/**
 * Empty readings are dropped first, so a single text comes back without a separator.
 */
export const joinReadings = (texts: readonly string[]) =>
  texts.filter(Boolean).join('\n\n--- [교차 검증 원문] ---\n');
