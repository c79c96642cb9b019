import { isSameParty } from '../books/party/vendors';
import { isFilledItem } from '../books/quotes/rows';
import type { CalendarEvent } from '../core/types';
import { studioDraft } from '../quotes/studio/draft';
import { loadEventIntoQsmStudio, openQuoteStatementManagerModal } from '../quotes/studio/open';
import { setStudioItems } from '../quotes/studio/rows';
import { clientOf } from './measuring/event-photos';

/**
 * Opens a job's own quote, and takes along what was typed for its customer and belongs to no job yet. False when the user
 * keeps another quote, which isn't saved, in its place.
 */
export async function openQuoteOf(event: CalendarEvent): Promise<boolean> {
  const { eventId, vaultId, client, items } = studioDraft.get();
  if (eventId === event.id && !vaultId) {
    openQuoteStatementManagerModal();
    return true;
  }
  const customer = clientOf(event);
  const isSameClient = !customer || !client.trim() || isSameParty(client, customer);
  const typed = !eventId && !vaultId && isSameClient ? items.filter(isFilledItem) : [];
  openQuoteStatementManagerModal();
  await loadEventIntoQsmStudio(event.id);
  if (studioDraft.get().eventId !== event.id) return false;
  if (typed.length) setStudioItems([...studioDraft.get().items.filter(isFilledItem), ...typed]);
  return true;
}
