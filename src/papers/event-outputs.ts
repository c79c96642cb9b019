/** Paper and messenger text of a stored event's quote. */

import { customerViewOf } from '../books/customer-view';
import { partyDetails } from '../books/party/client-record';
import type { DocType, PrintableQuoteRequest } from '../books/quotes/document';
import { eventDocumentSource } from '../books/quotes/event-quote';
import { ownQuoteNumber, quoteNumberOf } from '../books/quotes/numbers';
import { buildQuoteShareText, settledOf } from '../books/quotes/share-text';
import { vatModeOf } from '../books/rules/amounts';
import { withLedgerData } from '../books/rules/classify';
import { canEditEvent } from '../books/visibility';
import { callCommand, command } from '../core/command';
import { getEventQuoteData } from '../core/data/quote-data';
import { changeRows, findRow } from '../core/data/rows';
import type { CalendarEvent } from '../core/types';
import { requireFinance } from '../core/user/rights';
import { copyWithFeedback } from '../ui';
import { offersPrice } from './price';
import { firstQuoteNumber, PRINT_PURPOSE, renderPrintableQuoteWindow } from './print';

export function eventPrintRequest(event: CalendarEvent, docType: DocType = 'quote'): PrintableQuoteRequest {
  const quote = getEventQuoteData(event);
  const shown = customerViewOf(event);
  const isLedgerStatement = !!(quote.isSalesStatement || quote.isPurchaseStatement);
  return {
    ...eventDocumentSource(event),
    title: shown.title,
    client: shown.client,
    ...partyDetails(shown),
    dateStr: shown.date,
    memo: shown.memo,
    files: shown.files,
    theme: quote.theme,
    docType,
    quoteNo: quoteNumberOf(event),
    taxInvoiceStatus: event.tax_invoice_status ?? undefined,
    paymentMethod: event.payment_method ?? undefined,
    // What was billed or offered is printed as it was, whatever holds for its client by now.
    _userManualVat: Boolean(event.amount || vatModeOf(quote)),
    _isErpGrossStatement: docType === 'statement' && isLedgerStatement && vatModeOf(quote) !== 'exclusive',
  };
}

/** A quote that goes out leaves its number with the job, where it is found whatever becomes of the job's price. */
export function numbered(
  request: PrintableQuoteRequest,
  job: CalendarEvent | undefined,
): PrintableQuoteRequest {
  if (!job || request.docType === 'statement') return request;
  const quoteNo = quoteNumberOf(job) || firstQuoteNumber(request);
  if (ownQuoteNumber(job) !== quoteNo && canEditEvent(job))
    void changeRows('cal_events', job.id, (row) => withLedgerData(row, { quoteNo }));
  return { ...request, quoteNo };
}

/** The event, unless its prices are to be entered first: the studio has them and, beside them, the button that prints them. */
async function pricedEvent(id: string, docType?: DocType): Promise<CalendarEvent | undefined> {
  const event = findRow('cal_events', id);
  const enterPrice = () => callCommand('openQuoteStatementManagerModal', '', id);
  const isReady = event && (await offersPrice(eventPrintRequest(event, docType), enterPrice));
  return isReady ? findRow('cal_events', id) : undefined;
}

export const openEventQuotePrintById = command(
  'openEventQuotePrintById',
  async (eventId: string, click?: Event | null, docType: DocType = 'quote'): Promise<void> => {
    click?.stopPropagation();
    if (!requireFinance(PRINT_PURPOSE, () => openEventQuotePrintById(eventId, null, docType))) return;
    const event = await pricedEvent(eventId, docType);
    if (event) await renderPrintableQuoteWindow(numbered(eventPrintRequest(event, docType), event), [event]);
  },
);

export const copyEventQuoteForKakaoById = command(
  'copyEventQuoteForKakaoById',
  async (eventId: string, click?: Event | null): Promise<void> => {
    click?.stopPropagation();
    if (!requireFinance(PRINT_PURPOSE, () => copyEventQuoteForKakaoById(eventId))) return;
    const event = await pricedEvent(eventId);
    if (!event) return;
    await copyWithFeedback(buildQuoteShareText({ ...eventPrintRequest(event), ...settledOf(event) }), {
      toast: '💬 견적 내역이 복사되었습니다! 카카오톡에서 Ctrl+V로 바로 전송하세요.',
    });
  },
);

/** One ledger row as a transaction statement or quote. The reports print a purchase, which has its parties the other way round. */
export const printQuoteForEventId = command(
  'printQuoteForEventId',
  async (eventId: string, docType: DocType = 'statement'): Promise<void> =>
    openEventQuotePrintById(eventId, null, docType),
);
