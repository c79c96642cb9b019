import { PARTY_DETAILS } from '../../books/party/client-record';
import { partyQuestion } from '../../calendar/actions/party-question';
import { changeRows } from '../../core/data/rows';
import { findSavedQuote, withVaultData } from '../vault/saved-quote';
import { followVatOfClient } from './automatics';
import { QUOTE_TITLE, readStudio, studioDraft, titleOfItems } from './draft';

/** Asks whose the document is, where that is open. Answers false when the user goes back to the form. */
export function clientQuestion(): (() => Promise<boolean>) | undefined {
  const written = studioDraft.get().client.trim();
  const ask = partyQuestion(written);
  if (!ask) return undefined;
  return async () => {
    const client = await ask();
    if (!client) return false;
    // When it went out, it was kept under the written name, with a title that was made of it.
    const doc = readStudio();
    const isTitleMade = doc.title === titleOfItems({ ...doc, client: written }, QUOTE_TITLE);
    // What was typed for the client went out with the quote, and is on no card yet.
    const sent = PARTY_DETAILS.filter((key) => doc[key] && studioDraft.originOf(key) === 'initial');
    const typed = Object.fromEntries(sent.map((key) => [key, doc[key]]));
    studioDraft.set({ client, ...typed, ...(isTitleMade && { title: '' }) });
    followVatOfClient();
    const quote = findSavedQuote(studioDraft.get().vaultId);
    if (quote?.client_name === written)
      void changeRows('cal_events', quote.id, (row) => ({
        ...withVaultData(row, { isClientOpen: undefined }),
        client_name: client,
      }));
    return true;
  };
}
