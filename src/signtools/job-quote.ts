import { isSameParty } from '../books/party/vendors';
import { isFilledItem } from '../books/quotes/rows';
import type { CalendarEvent } from '../core/types';
import { studioDraft } from '../quotes/studio/draft';
import { openQuoteStatementManagerModal } from '../quotes/studio/open';
import { setStudioItems } from '../quotes/studio/rows';
import { clientOf } from './measuring/event-photos';

/** Opens a job's own quote, and takes along what was typed for its customer and belongs to no job yet. */
export function openQuoteOf(event: CalendarEvent): void {
  const { eventId, vaultId, client, items } = studioDraft.get();
  if (eventId === event.id && !vaultId) {
    openQuoteStatementManagerModal();
    return;
  }
  const customer = clientOf(event);
  const isSameClient = !customer || !client.trim() || isSameParty(client, customer);
  const typed = !eventId && !vaultId && isSameClient ? items.filter(isFilledItem) : [];
  openQuoteStatementManagerModal('', event.id);
  if (typed.length) setStudioItems([...studioDraft.get().items.filter(isFilledItem), ...typed]);
}
