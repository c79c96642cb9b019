/** What the firm's records tell the readers, in the shape that they take. */
import { clientNameOf, detailsOfEvent, type PartyDetails, readClient } from '../books/party/client-record';
import { getVendorExtraMeta } from '../books/party/master';
import { ROLE_MARKERS } from '../books/party/memo-tags';
import { isNoParty, partyNames } from '../books/party/vendors';
import { getQuoteSupplierConfig, knownFirmName } from '../books/profile';
import { isPurchaseStatementEvent } from '../books/rules/classify';
import { derived } from '../core/data/derived';
import { eventsBy } from '../core/data/event-views';
import { getEventQuoteData } from '../core/data/quote-data';
import { state } from '../core/state';
import type { CalendarEvent, ClientRecord } from '../core/types';
import { today } from '../core/values/dates';
import type { KnownPurchaseVendor, ReadingContext } from './reading/document';

/**
 * A purchase whose client name is blank is treated like an event that is no purchase, so no
 * supplier without a name arises.
 */
const purchasesOf = eventsBy((event) =>
  isPurchaseStatementEvent(event) ? event.client_name?.trim() || undefined : undefined,
);

const factsOf = (details: PartyDetails, bankAccount: string) => {
  const { bizNumber, manager: ceoName, phone, location: address, bizType } = details;
  return { bizNumber, ceoName, phone, address, bizType, bankAccount };
};

/**
 * The record's own business type goes first, and the category from the vendor settings fills in
 * when it is empty.
 */
function factsOfRecord(record: ClientRecord, name: string) {
  const client = readClient(record);
  const { category, bankAccount } = getVendorExtraMeta(name);
  return factsOf({ ...client, bizType: client.bizType || category }, bankAccount);
}

const accountOn = (event: CalendarEvent) => String(getEventQuoteData(event).bankAccount ?? '').trim();

/** Suppliers by their client records and by the purchases that name them. */
function buildDirectory(): readonly KnownPurchaseVendor[] {
  const byName = new Map<string, KnownPurchaseVendor>();
  const purchases = purchasesOf.all();
  for (const record of state.clients) {
    const name = clientNameOf(record);
    // Of several records with one name the first that qualifies is used. A deleted record is
    // passed over here, but its name can still enter below through its purchases.
    if (record.is_deleted || isNoParty(name) || byName.has(name)) continue;
    const statements = purchases.get(name) ?? [];
    const isSupplier = record.grade === 'partner' || record.memo?.includes(ROLE_MARKERS.purchase);
    // A client counts as a supplier by its grade, by the marker in its memo or by a single
    // purchase statement. One with none of these is left out.
    if (!isSupplier && !statements.length) continue;
    const facts = factsOfRecord(record, name);
    // The account in the settings goes first, then the first one found on a statement, so a
    // statement without an account doesn't hide that of another.
    const bankAccount = facts.bankAccount || statements.map(accountOn).find(Boolean) || '';
    byName.set(name, { name, ...facts, bankAccount, statementCount: statements.length });
  }
  for (const [name, [latest, ...earlier]] of purchases) {
    if (!latest || isNoParty(name) || byName.has(name)) continue;
    // Without a client record: what its latest statement says.
    const facts = factsOf(detailsOfEvent(latest), accountOn(latest));
    // The latest statement was split off above, so it is added to the count again: three
    // statements are two earlier ones plus 1.
    byName.set(name, { name, ...facts, statementCount: earlier.length + 1 });
  }
  // Suppliers with the most statements come first, and equal counts are put in Korean alphabetical
  // order.
  return [...byName.values()].sort(
    (a, b) => b.statementCount - a.statementCount || a.name.localeCompare(b.name, 'ko'),
  );
}

/** A party's settings are tags of its client record, so they change with that. */
export const getKnownPurchaseVendorDirectory = derived(['cal_clients'], buildDirectory, purchasesOf.all);

const clientNames = derived(['cal_clients'], () =>
  state.clients.flatMap((record) => {
    // Deleted and nameless records drop out. Unlike in the directory, two records of one name both
    // stay, each with its own business number.
    const name = clientNameOf(record);
    return record.is_deleted || !name ? [] : [{ name, bizNumber: readClient(record).bizNumber }];
  }),
);

/**
 * This is a function and not a derived value, so the day and the firm's data are asked for anew at
 * each call.
 */
export const readingContext = (): ReadingContext => ({
  // Before its data is filled in, the firm is known by the calendar's name.
  firm: { ...getQuoteSupplierConfig(), companyName: knownFirmName() },
  clients: clientNames(),
  vendors: getKnownPurchaseVendorDirectory(),
  spellings: partyNames().spellings,
  today: today(),
});
