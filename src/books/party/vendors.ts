/** The party names that the firm already uses, so that one party keeps one spelling. */

import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { eventsBy } from '../../core/data/event-views';
import { getEventQuoteData } from '../../core/data/quote-data';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { compactName } from '../../core/values/text';
import { findAmounts } from '../../korean/money/amounts';
import { type PartyNames, partyCalled, withoutLegalForm } from '../../korean/names/parties';
import { _getFastClientByNameMap } from './client-index';
import { clientNameOf } from './client-record';
import { listSpellings, readMemoTags } from './memo-tags';

/** Where the books keep the costs of which nobody has said who was paid. */
export const NO_SUPPLIER = '미지정 매입처';
/** And the sales to people whom nobody has named. */
export const NO_CLIENT = '미지정 매출처';
const NO_PARTY = new Set(['', '미지정 고객', NO_CLIENT, NO_SUPPLIER, '매출거래처', '매입거래처']);

/** An empty name, or one of those that are stored in place of a party. */
export const isNoParty = (name: string) => NO_PARTY.has(name.trim());

/** A quote that was only printed has told nobody yet whether its 솔밭 is 솔밭분식. */
const isNameOpen = (event: CalendarEvent) =>
  event.payment_status === 'quote_draft' && Boolean(getEventQuoteData(event).isClientOpen);

const eventsOfName = eventsBy((event) => {
  const name = event.client_name?.trim();
  return !name || event.is_deleted || isNoParty(name) || isNameOpen(event) ? undefined : name;
});

/** The party's name by each vendor key: client records come before events, then the names of their books. */
export const knownVendors = derived(['cal_clients', eventsOfName.keys], (): ReadonlyMap<string, string> => {
  const byKey = new Map<string, string>();
  const add = (typed: string | undefined, name = typed) => {
    if (!typed || !name || isNoParty(typed)) return;
    const key = compactName(typed);
    if (!byKey.has(key)) byKey.set(key, name.trim());
  };
  for (const client of state.clients) if (!client.is_deleted) add(clientNameOf(client));
  for (const name of eventsOfName.keys()) add(name);
  for (const client of state.clients)
    if (!client.is_deleted) add(readMemoTags(client.memo ?? '').bookName, clientNameOf(client));
  return byKey;
});

/** The same for all spellings of a firm: 새벽시장 and 새벽 시장, 하늘카페 and (주)하늘카페. */
export const firmOf = (name: string) => compactName(withoutLegalForm(name));

/** "달빛 카페 50만원" was once kept as a spelling, and would hide that sum in each title. */
const endsInSum = (spelling: string) =>
  findAmounts(spelling).some(({ end, isBare }) => end === spelling.length && !isBare);

/** Everybody's name, for whatever finds parties in a text, with the other spellings that a user has confirmed. */
export const partyNames = derived(['cal_clients', knownVendors], (): PartyNames => {
  const spellings = new Map<string, string>();
  for (const client of state.clients)
    if (!client.is_deleted)
      for (const spelling of listSpellings(readMemoTags(client.memo ?? '').spellings))
        if (!endsInSum(spelling)) spellings.set(spelling, clientNameOf(client));
  return Object.assign([...knownVendors().values()], { spellings });
});

/** The names that two firms have but for their legal forms: (주)대명 and 재단법인 대명. */
const sharedNames = derived([partyNames], (): ReadonlySet<string> => {
  const [known, shared] = [new Set<string>(), new Set<string>()];
  for (const firm of partyNames().map(firmOf)) (known.has(firm) ? shared : known).add(firm);
  return shared;
});
/** Only its legal form tells this firm from another one. */
export const isToldByForm = (name: string) => sharedNames().has(firmOf(name));

/**
 * Who a typed name is, for whatever is booked under it: the registered spelling, or the typed one of a new party. While it is
 * open whose name it is (`whoseName`), nobody's.
 */
export function resolveParty(typed: string): { name: string; exists: boolean } {
  const name = typed.trim();
  // Two records may differ only in a space, and the typed name may mean either.
  if (_getFastClientByNameMap().has(name)) return { name, exists: true };
  const known =
    knownVendors().get(compactName(name)) ?? (isNoParty(name) ? undefined : partyCalled(name, partyNames()));
  return { name: known ?? name, exists: known !== undefined };
}

export const isSameParty = (a: string, b: string) =>
  compactName(resolveParty(a).name) === compactName(resolveParty(b).name);

export const resolveCanonicalVendorName = command('resolveCanonicalVendorName', resolveParty);
