/**
 * A saved quote that two devices change at the same time: its offer, its stage and its job are facts of their own.
 * Of two new offers the later one holds, and the other is kept as the version before it.
 */
import { getEventQuoteData } from '../../../core/data/quote-data';
import { sameValue } from '../../../core/sync/merge/values';
import type { CalendarEvent } from '../../../core/types';
import { toNumber } from '../amounts';

type Fields = Record<string, unknown>;

/** These change with each version, as all of its quote data but stage and job does. */
const COLUMNS = `title description category start_date end_date client_name contact_phone location amount
  expense_amount vat_included`.split(/\s+/);
/** What the history keeps of an earlier version's quote data. */
const KEPT = 'version quoteStage supplyAmount vatAmount totalAmount vatMode theme memo items'.split(' ');

const pick = (from: object, isWanted: (key: string) => boolean): Fields =>
  Object.fromEntries(Object.entries(from).filter(([key]) => isWanted(key)));

const dataOf = (fields: Fields): Fields => getEventQuoteData(fields as unknown as CalendarEvent);

export function takeSavedQuoteApart(fields: Fields): Fields {
  const { quoteStage, linkedEventId, files, ...data } = dataOf(fields);
  return {
    ...pick(fields, (key) => key !== 'quote_data' && !COLUMNS.includes(key)),
    quoteStage,
    linkedEventId,
    quote_offer: { ...pick(fields, (key) => COLUMNS.includes(key)), data },
  };
}

function withEarlierVersion(data: Fields, replaced: Fields): Fields {
  const earlier = dataOf(replaced);
  const { updated_at: savedAt, start_date: date, title, client_name: client } = replaced;
  const history = Array.isArray(data['versionHistory']) ? data['versionHistory'] : [];
  return {
    ...data,
    version: Math.max(toNumber(data['version']), toNumber(earlier['version'])) + 1,
    versionHistory: [
      ...history,
      { ...pick(earlier, (key) => KEPT.includes(key)), savedAt, date, title, client },
    ],
  };
}

/** Whether the offer's history has that version: the other device may have built on it. */
function isInHistory(data: Fields, version: Fields): boolean {
  const history = Array.isArray(data['versionHistory']) ? (data['versionHistory'] as Fields[]) : [];
  const { version: number, items } = dataOf(version);
  return history.some((entry) => entry['version'] === number && sameValue(entry['items'], items));
}

export function putSavedQuoteTogether(merged: Fields, [own, other, ...known]: readonly Fields[]): Fields {
  const { quoteStage, linkedEventId, quote_offer, ...columns } = merged;
  const { data, ...offered } = quote_offer as Fields & { data: Fields };
  const offerOf = (version: Fields) => takeSavedQuoteApart(version)['quote_offer'];
  const isOneOf = (version: Fields, others: readonly Fields[]) =>
    others.some((each) => sameValue(offerOf(each), offerOf(version)));
  const isReplaced = (version: Fields) =>
    !sameValue(quote_offer, offerOf(version)) && !isInHistory(data, version);
  // What this device has sent may never have arrived, so of its own only the common version is known to both.
  const replaced =
    (!isOneOf(own!, known.slice(0, 1)) && isReplaced(own!) && own) ||
    (!isOneOf(other!, known) && isReplaced(other!) && other);
  const offer = replaced && known.length ? withEarlierVersion(data, replaced) : data;
  return { ...columns, ...offered, quote_data: { ...offer, quoteStage, linkedEventId } };
}
