/** What the firm's records tell the readers, in the shape that they take. */
import { clientNameOf, readClient } from '../books/party/client-record';
import { getVendorExtraMeta } from '../books/party/master';
import { ROLE_MARKERS } from '../books/party/memo-tags';
import { getVendorMetaMap } from '../books/party/vendor-meta';
import { isNoParty } from '../books/party/vendors';
import { getQuoteSupplierConfig } from '../books/profile';
import { isPurchaseStatementEvent } from '../books/rules/classify';
import { derived } from '../core/derived';
import { getEventQuoteData } from '../core/quote-data';
import { state } from '../core/state';
import type { KnownPurchaseVendor, ReadingContext } from './reading/document';

const FACTS = ['bizNumber', 'ceoName', 'phone', 'address', 'bizType', 'bankAccount'] as const;
type Facts = Record<(typeof FACTS)[number], string>;

/** Suppliers by their client records and by the purchases that name them; the latest known value of each fact. */
function buildDirectory(): readonly KnownPurchaseVendor[] {
  const byName = new Map<string, KnownPurchaseVendor>();
  function add(name: string, facts: Partial<Facts>, statements: number) {
    if (isNoParty(name)) return;
    const known = byName.get(name) ?? {
      name,
      bizNumber: '',
      ceoName: '',
      phone: '',
      address: '',
      bizType: '',
      bankAccount: '',
      statementCount: 0,
    };
    for (const fact of FACTS) known[fact] = facts[fact]?.trim() || known[fact];
    known.statementCount += statements;
    byName.set(name, known);
  }

  const records = new Map<string, Facts>();
  for (const record of state.clients) {
    const name = clientNameOf(record);
    if (record.is_deleted || !name || records.has(name)) continue;
    const client = readClient(record);
    const { category, bankAccount } = getVendorExtraMeta(name);
    const facts = {
      bizNumber: client.bizNumber,
      ceoName: client.manager,
      phone: client.phone,
      address: client.location,
      bizType: client.bizType || category,
      bankAccount,
    };
    records.set(name, facts);
    if (client.grade === 'partner' || client.memo.includes(ROLE_MARKERS.purchase)) add(name, facts, 0);
  }
  for (const event of state.events) {
    if (!isPurchaseStatementEvent(event)) continue;
    const name = event.client_name?.trim() ?? '';
    const quote = getEventQuoteData(event);
    const bankAccount = typeof quote.bankAccount === 'string' ? quote.bankAccount : '';
    const own = {
      bizNumber: quote.clientBizNo,
      ceoName: quote.clientManager,
      phone: event.contact_phone,
      address: event.location,
      bizType: quote.clientBizType,
    };
    add(name, { ...(records.get(name) ?? own), ...(bankAccount && { bankAccount }) }, 1);
  }
  return [...byName.values()].sort(
    (a, b) => b.statementCount - a.statementCount || a.name.localeCompare(b.name, 'ko'),
  );
}

/** Walks all events once after a change. It is asked for when a document is read or its party is entered. */
export const getKnownPurchaseVendorDirectory = derived(
  ['cal_clients', 'cal_events'],
  buildDirectory,
  getVendorMetaMap,
);

const clientNames = derived(['cal_clients'], () =>
  state.clients.flatMap((record) => {
    const name = clientNameOf(record);
    return record.is_deleted || !name ? [] : [{ name, bizNumber: readClient(record).bizNumber }];
  }),
);

export const readingContext = (): ReadingContext => ({
  firm: getQuoteSupplierConfig(),
  clients: clientNames(),
  vendors: getKnownPurchaseVendorDirectory(),
});
