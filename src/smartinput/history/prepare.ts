/** Reads the firm's events for the suggestions before the first key needs them, while the page takes input. */
import { knownVendors } from '../../books/party/vendors';
import { getPartyLedger } from '../../books/rules/ledger/ledgers';
import { rowsChanged } from '../../core/app-events';
import { debounceCall } from '../../core/data/redraw';
import { state } from '../../core/state';
import { forEachInSlices } from '../../core/values/slices';
import { eventsOfParty, partyNameOf } from './events';
import { BOUGHT, readItems, SOLD } from './item-uses';
import { phraseOf, preparePartyItems } from './parties';
import { entriesOf, eventsOfPhrase } from './past-price';

const READERS = [partyNameOf, phraseOf, readItems, entriesOf];
/** Fewer changes are soon read at the next key. */
const MANY_ROWS = 200;
const DELAY_MS = 600;

function* steps(): Iterable<() => unknown> {
  for (const event of state.events) yield () => READERS.forEach((read) => void read(event));
  yield eventsOfParty.all;
  yield knownVendors;
  yield* SOLD.prepare();
  yield* BOUGHT.prepare();
  yield () => eventsOfPhrase('');
  // The lists show what each party owes.
  for (const isSales of [true, false]) yield () => getPartyLedger('', isSales);
  yield* preparePartyItems();
}

let running: object | undefined;

function prepareSuggestions(): Promise<void> {
  const run = {};
  running = run;
  return forEachInSlices(steps(), (step) => {
    if (run !== running) return false;
    step();
  });
}

/** After the start, a workspace's change or a long sync. Single changes are taken in by the views themselves. */
export function keepSuggestionsReady(): void {
  const prepareSoon = () => debounceCall('prepareSuggestions', () => void prepareSuggestions(), DELAY_MS);
  rowsChanged.on(({ table, ids }) => {
    if (table === 'cal_events' && (!ids || ids.length > MANY_ROWS)) prepareSoon();
  });
  prepareSoon();
}
