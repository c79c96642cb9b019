/** One ledger row as a transaction statement or quote. */

import type { DocType } from '../books/quotes/document';
import { toNumber } from '../books/rules/amounts';
import { command } from '../core/command';
import { requireFinance } from '../core/rights';
import { findRow } from '../core/rows';
import { eventPrintRequest, openEventQuotePrintById } from './event-outputs';
import { PRINT_PURPOSE, renderPrintableQuoteWindow } from './print';

export const printQuoteForEventId = command(
  'printQuoteForEventId',
  async (eventId: string, docType: DocType = 'statement'): Promise<void> => {
    if (!requireFinance(PRINT_PURPOSE, () => printQuoteForEventId(eventId, docType))) return;
    const event = findRow('cal_events', eventId);
    if (!event) return;
    if (toNumber(event.amount) > 0) return openEventQuotePrintById(eventId, null, docType);
    // A purchase keeps its money in `expense_amount`.
    const request = eventPrintRequest({ ...event, amount: toNumber(event.expense_amount) }, docType);
    await renderPrintableQuoteWindow(request);
  },
);
