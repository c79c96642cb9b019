/** What the assistant's card books: one entry where the money is certain, or one of several kinds that the user picks. */

import { choicesFor } from '../src/ai-secretary/actions/ledger/entry-card';
import { waysToBook } from '../src/ai-secretary/actions/ledger/open-questions';
import { conversation } from '../src/ai-secretary/conversation';
import type { ParsedIntent } from '../src/ai-secretary/intent';
import type { AiLedgerSpec } from '../src/ai-secretary/types';

/** Of the card that waits. */
export const entriesOffered = (): AiLedgerSpec[] =>
  choicesFor(conversation.get().ledgerDraft).map(({ entry }) => entry);

/** Of an order, before its card is shown. */
export function entriesOf(order: ParsedIntent | undefined): Partial<AiLedgerSpec>[] {
  if (order?.action !== 'create_ledger_entry') return [];
  const { ledgerEntry, options } = order.params;
  return options ? waysToBook(ledgerEntry, options).map(({ entry }) => entry) : [ledgerEntry];
}
