/*
 * Turns a sale into plain text to copy into a tax invoice form: one function settles which amounts
 * apply, the other lays out recipient, date, subject and those amounts. Neither calls the other,
 * so totals must already be reduced when the text is built.
 */
import type { QuoteVatBreakdown } from '../../books/documents/totals';
import { RULE_LINE } from '../../books/quotes/share-text';
import { stillToInvoice } from '../../books/rules/issued-papers';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import type { Recipient } from './draft';

/** A sale that has its invoice already needs only the difference to it. */
export function pricedForInvoice(
  job: CalendarEvent | undefined,
  priced: QuoteVatBreakdown,
): QuoteVatBreakdown {
  // Without a job there is nothing to compare with, and the priced figures pass through unchanged.
  const rest = job && stillToInvoice([job], priced.grandTotal);
  // Copies rather than alters `priced`; fields not named here still describe the full price.
  return rest
    ? { ...priced, supply: rest.supply, vat: rest.vat, grandTotal: rest.total, label: rest.note }
    : priced;
}

type Line = [label: string, value: string];

/** What the Hometax form for a tax invoice asks for, in its order. */
export function buildTaxInvoiceText(to: Recipient, date: Line, subject: Line, totals: QuoteVatBreakdown) {
  // A blank value keeps its row: ['연락처', ''] gives "• 연락처: (미입력)".
  const line = ([label, value]: Line) => `• ${label}: ${value || '(미입력)'}`;
  return [
    '🏛️ [홈택스 전자세금계산서 발행용 정보]',
    line(date),
    line(['공급받는자 상호', to.client]),
    line(['사업자등록번호', to.bizNumber]),
    line(['대표자/담당자명', to.manager]),
    line(['세금계산서 이메일', to.email]),
    line(['업태 / 종목', to.bizType]),
    line(['사업장 주소', to.location]),
    line(['연락처', to.phone]),
    RULE_LINE,
    line(subject),
    line(['공급가액(VAT 별도)', formatWon(totals.supply)]),
    line(['부가세액(10%)', formatWon(totals.vat)]),
    line(['합계금액(VAT 포함)', `${formatWon(totals.grandTotal)} (${totals.label})`]),
  ].join('\n');
}
