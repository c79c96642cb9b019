import type { DocType } from '../books/quotes/document';
import { command } from '../core/command';
import { openEventQuotePrintById } from './event-outputs';

/** One ledger row as a transaction statement or quote. The reports print a purchase, which has its parties the other way round. */
export const printQuoteForEventId = command(
  'printQuoteForEventId',
  async (eventId: string, docType: DocType = 'statement'): Promise<void> =>
    openEventQuotePrintById(eventId, null, docType),
);
