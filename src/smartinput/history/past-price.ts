/** The price of the same job, done before. */

import { type StoredVatMode, storedVatMode, toWon, vatModeOf } from '../../books/rules/amounts';
import { getLedgerData, isOpeningBalance, isSalesStatementEvent } from '../../books/rules/classify';
import { titleWithoutTag } from '../../books/rules/ledger/details';
import { command } from '../../core/command';
import { eventsBy, perEvent } from '../../core/data/event-views';
import type { VatMode } from '../../core/types';
import { collapseSpaces } from '../../korean/text';
import { cleanScheduleTitleToItemName, dateOf, isTrade, partyNameOf, workInTitle } from './events';

export interface PastPriceMatch {
  clientName: string;
  itemName: string;
  /** VAT inside. */
  totalAmount: number;
  vatMode: VatMode;
  /** The same as the ledger's rows spell it. */
  taxMode: StoredVatMode;
  sourceDate: string;
  sourceId: string;
}

interface Entry {
  key: string;
  date: string;
  match: PastPriceMatch;
}

const normPhrase = (text: string) => collapseSpaces(titleWithoutTag(text.trim())).toLowerCase();

/** A collection sells nothing, and what an inspection costs isn't known before. */
const UNPRICED_TAG = /^\s*(?:\[[^\]]*\]\s*)*\[[^\]]*(?:수금|A\/S|점검)[^\]]*\]/;

/** Without a client, the key of a title that needs none to be recognised. */
const keyOf = (client: string, phrase: string) => `${client}\n${phrase}`;

export const entriesOf = perEvent((event): Entry[] => {
  const data = getLedgerData(event);
  const totalAmount = toWon(event.amount || data.totalAmount);
  if (!totalAmount || !isTrade(event) || !isSalesStatementEvent(event) || isOpeningBalance(event)) return [];
  const clientName = partyNameOf(event);
  const title = event.title ?? '';
  const onlyItem = data.items.length === 1 ? data.items[0]?.name : '';
  const phrases = [workInTitle(event), data.projectMemo, onlyItem].flatMap(
    (phrase) => String(phrase ?? '').trim() || [],
  );
  const vatMode = vatModeOf(data) ?? 'inclusive';
  const entry = (client: string, phrase: string, itemName = phrase): Entry => ({
    key: keyOf(normPhrase(client), normPhrase(phrase)),
    date: dateOf(event),
    match: {
      clientName,
      itemName,
      totalAmount,
      vatMode,
      taxMode: storedVatMode(vatMode),
      sourceDate: event.start_date ?? '',
      sourceId: event.id,
    },
  });
  return [
    ...(clientName ? phrases.map((phrase) => entry(clientName, phrase)) : []),
    entry('', title, phrases[0]),
    ...(phrases.length === 1 ? [entry('', phrases[0]!)] : []),
  ];
});

/** Also by the client alone, whatever his work was. */
export const eventsOfPhrase = eventsBy((event) =>
  event.is_deleted
    ? undefined
    : entriesOf(event).flatMap(({ key, match }) => [key, keyOf(normPhrase(match.clientName), '')]),
);

function keysFor(title: string, client: string): string[] {
  const after = (name: string) => keyOf(name, cleanScheduleTitleToItemName(title, name));
  if (client) return [after(client), keyOf(client, title)];
  // Any beginning of the title may be a client's name.
  const beginnings = Array.from({ length: title.length - 1 }, (_, at) => title.slice(0, at + 1)).filter(
    (name) => eventsOfPhrase(keyOf(name, ''))[0],
  );
  return [...beginnings.map(after), keyOf('', title)];
}

/** The newest sale with this client and item, or, without a client, with this title. */
export const lookupPastSchedulePrice = command(
  'lookupPastSchedulePrice',
  (title: string, client: string = '', excludedId: string = ''): PastPriceMatch | undefined => {
    const phrase = normPhrase(title);
    if (phrase.length < 2 || UNPRICED_TAG.test(title)) return undefined;
    const entriesFor = (key: string) =>
      eventsOfPhrase(key)
        .flatMap(entriesOf)
        .filter((entry) => entry.key === key);
    let newest: Entry | undefined;
    for (const entry of keysFor(phrase, normPhrase(client)).flatMap(entriesFor)) {
      if (entry.match.sourceId !== excludedId && (!newest || entry.date > newest.date)) newest = entry;
    }
    return newest?.match;
  },
);
