/*
 * Yields the work of reading the history as separate functions that a caller can run one at a
 * time. Each event goes through the four readers first, then come the lookups by party, by item
 * and by phrase, and last the ledgers and the parties' items.
 */
import { knownVendors } from '../../books/party/vendors';
import { getPartyLedger } from '../../books/rules/ledger/ledgers';
import { readEvents } from '../../core/data/read-ahead';
import { eventsOfParty, partyNameOf } from './events';
import { BOUGHT, readItems, SOLD } from './item-uses';
import { phraseOf, preparePartyItems } from './parties';
import { entriesOf, eventsOfPhrase } from './past-price';

const READERS = [partyNameOf, phraseOf, readItems, entriesOf];

/** All that the suggestions need, in small steps. */
export function* readHistory(): Iterable<() => unknown> {
  yield* readEvents((event) => READERS.forEach((read) => void read(event)));
  yield* eventsOfParty.prepare();
  yield knownVendors;
  yield* SOLD.prepare();
  yield* BOUGHT.prepare();
  yield* eventsOfPhrase.prepare();
  // The lists show what each party owes.
  for (const isSales of [true, false]) yield () => getPartyLedger('', isSales);
  yield* preparePartyItems();
}
