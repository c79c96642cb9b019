/** The firm's quotes and sales documents, as the list under the studio filters and adds them up. */

import { type PricedDocument, priceDocument } from '../../books/documents/totals';
import { keepShowing } from '../../books/party/rename';
import { isNoParty } from '../../books/party/vendors';
import { eventDocumentSource, eventVatMode, vatModeOrDefault } from '../../books/quotes/event-quote';
import { quoteNumberOf } from '../../books/quotes/numbers';
import {
  isGiroBillEvent,
  isOpeningBalance,
  isPurchaseStatementEvent,
  isSavedQuoteVaultEvent,
  isSettlementVoucher,
  partyOf,
} from '../../books/rules/classify';
import { holderOfProof } from '../../books/rules/ledger/details';
import { getEventLedgerNums, openEvents, stillToCome } from '../../books/rules/ledger/event-figures';
import { type ListPeriod, listPeriodTest } from '../../books/rules/ledger/filters';
import { provesPayment } from '../../books/rules/settlement/payment';
import { canViewEvent, viewerKey } from '../../books/visibility';
import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { eventsBy, eventsWhere, perList } from '../../core/data/event-views';
import { getEventQuoteData } from '../../core/data/quote-data';
import { findRow } from '../../core/data/rows';
import { observable, pageValue, pageValues } from '../../core/observable';
import { state } from '../../core/state';
import type { CalendarEvent, VatMode } from '../../core/types';
import { holds } from '../../core/user/desk';
import { newestFirst } from '../../core/values/best';
import { formatDateYMD, today } from '../../core/values/dates';
import { holdsWords } from '../../core/values/text';

export type ListTab = 'all' | 'quote' | 'statement' | 'unpaid' | 'untaxed';

export interface ListFilter {
  tab: ListTab;
  period: ListPeriod;
  client: string;
  query: string;
}

export const listView = observable<ListFilter>({ tab: 'all', period: 'all', client: '', query: '' });
keepShowing(listView, 'client');
/** It outlives tabs and filters. */
export const listSelection = observable<ReadonlySet<string>>(new Set());
holds([listView.keep, listSelection.keep]);

/** A ticked job that a colleague has given to another client is out of this one's list, where nobody sees its tick. */
export function untickMovedDocuments(changed: readonly string[] = [...listSelection.get()]): void {
  const { client } = listView.get();
  const isMoved = (id: string) => findRow('cal_events', id)?.client_name?.trim() !== client;
  const moved = new Set(client ? changed.filter(isMoved) : []);
  const kept = [...listSelection.get()].filter((id) => !moved.has(id));
  if (kept.length < listSelection.get().size) listSelection.set(new Set(kept));
}

pageValues(listView, { qsmActiveTab: 'tab' });
pageValue('qsmSelectedEventIds', listSelection.get, listSelection.set);

export interface ListedDocument {
  id: string;
  date: string;
  event: CalendarEvent;
  priced: PricedDocument;
  itemCount: number;
  revenue: number;
  /** What of it the client owes today, once the client's credit is taken off. */
  owed: number;
  /** What is open of work that is planned for a later day. */
  planned: number;
  isTaxIssued: boolean;
  isVoucher: boolean;
  /** A debt from earlier books was invoiced then. */
  isOpening: boolean;
  /** Built at the first search. */
  searchText?: string;
}

function readDocument(event: CalendarEvent, firmDefault: VatMode): ListedDocument | null {
  if (isGiroBillEvent(event) || isPurchaseStatementEvent(event) || isSavedQuoteVaultEvent(event)) return null;
  const { items, files, memo } = getEventQuoteData(event);
  const { revenue } = getEventLedgerNums(event);
  const belongs =
    items.length ||
    files.length ||
    memo ||
    revenue > 0 ||
    /견적|실측|시안|시공|출력|제작|수금/.test(event.category ?? '') ||
    /견적|시공|명세/.test(event.title);
  if (!belongs || event.payment_status === 'expense') return null;
  const isVoucher = isSettlementVoucher(event);
  const { tax_invoice_status: proof } = holderOfProof(event);
  let priced: PricedDocument | undefined;
  return {
    id: event.id,
    date: event.start_date || '',
    event,
    /** The list is shown before all of it is priced. Money that was received is no sale of its own. */
    get priced() {
      priced ??= priceDocument(isVoucher ? {} : eventDocumentSource(event, eventVatMode(event, firmDefault)));
      return priced;
    },
    itemCount: items.length,
    revenue,
    owed: 0,
    planned: 0,
    isTaxIssued: proof === 'issued' || provesPayment(proof),
    isVoucher,
    isOpening: isOpeningBalance(event),
  };
}

interface ListedClient {
  name: string;
  count: number;
  revenue: number;
}

/**
 * The default VAT mode prices every document without one of its own, what was planned is owed one day, and the user
 * decides which documents there are.
 */
function readerFor(vatMode: VatMode) {
  const documents = new WeakMap<CalendarEvent, ListedDocument | null>();
  return {
    documentOf(event: CalendarEvent): ListedDocument | null {
      let listed = documents.get(event);
      if (listed === undefined) {
        listed = readDocument(event, vatMode);
        documents.set(event, listed);
      }
      return listed;
    },
    /** What is open on a document depends on its client's other rows too, and on nobody else's. */
    addUpClient: perList((ofClient, name: string): ListedClient => {
      const client = { name, count: 0, revenue: 0 };
      const owed = new Map(openEvents(ofClient).map(({ event, unpaid }) => [event, unpaid]));
      for (const event of ofClient) {
        const listed = documents.get(event);
        if (!listed) continue;
        listed.owed = owed.get(event) ?? 0;
        listed.planned = stillToCome(event);
        client.count++;
        client.revenue += listed.revenue;
      }
      return client;
    }),
  };
}

const keyOfReader = () => [vatModeOrDefault(), today(), viewerKey()].join();
let reader: ({ key: string } & ReturnType<typeof readerFor>) | undefined;

const visibleEvents = eventsWhere((event) => canViewEvent(event), {
  compare: (a, b) => newestFirst(a.start_date || '', b.start_date || ''),
  key: viewerKey,
});

/** As the ledger groups them: what is open on one row follows from the others of its group. */
const eventsOfClient = eventsBy((event) => (event.is_deleted ? undefined : partyOf(event, true)));

function readDocuments() {
  const key = keyOfReader();
  if (reader?.key !== key) reader = { key, ...readerFor(vatModeOrDefault()) };
  const { documentOf, addUpClient } = reader;
  const listed: ListedDocument[] = [];
  for (const event of visibleEvents()) {
    const document = documentOf(event);
    if (document) listed.push(document);
  }
  const clients = Array.from(eventsOfClient.all(), ([name, events]) => addUpClient(events, name));
  return { listed, clients: clients.filter(({ name, count }) => count && !isNoParty(name)) };
}

const documentsAndClients = derived([visibleEvents, eventsOfClient.all], readDocuments, keyOfReader);

/** Latest first; the documents of one day stand in the order of the events. */
export const allDocuments = (): readonly ListedDocument[] => documentsAndClients().listed;

const byRevenue = (a: ListedClient, b: ListedClient) =>
  b.revenue - a.revenue || b.count - a.count || (a.name < b.name ? -1 : 1);

let lastClients: readonly ListedClient[] = [];

/** Whose documents the list holds, the best customers first. The same array until their names, counts or order change. */
export const listedClients = derived([documentsAndClients], () => {
  const sorted = documentsAndClients().clients.sort(byRevenue);
  const isSame = ({ name, count }: ListedClient, at: number) =>
    name === lastClients[at]!.name && count === lastClients[at]!.count;
  if (sorted.length !== lastClients.length || !sorted.every(isSame)) lastClients = sorted;
  return lastClients;
});

/** What is only quoted, or was called off, is no sale. */
const wantsInvoice = ({ revenue, isTaxIssued, isOpening }: ListedDocument): boolean =>
  revenue > 0 && !isTaxIssued && !isOpening;

const TABS: Record<ListTab, (listed: ListedDocument) => boolean> = {
  all: () => true,
  quote: ({ event, itemCount }) =>
    itemCount > 0 || /견적|실측|상담|시안/.test(event.category ?? '') || /견적|상담/.test(event.title),
  statement: ({ event, revenue }) =>
    revenue > 0 || /시공|설치|출력|제작|수금|납품/.test(event.category ?? ''),
  unpaid: ({ owed }) => owed > 0,
  untaxed: wantsInvoice,
};

function searchTextOf(listed: ListedDocument): string {
  const { client_name, title, description } = listed.event;
  const { memo, items } = getEventQuoteData(listed.event);
  listed.searchText ??= [client_name, title, description, memo, quoteNumberOf(listed.event)]
    .concat(items.flatMap(({ name, spec, note }) => [name, spec, note]))
    .join(' ')
    .toLowerCase();
  return listed.searchText;
}

export function filterDocuments(documents: readonly ListedDocument[], filter: ListFilter) {
  if (filter.tab === 'all' && filter.period === 'all' && !filter.client && !filter.query) return documents;
  const from = new Date();
  from.setMonth(from.getMonth() - 3);
  const isInPeriod = listPeriodTest(filter.period, state, formatDateYMD(from));
  const isOnTab = TABS[filter.tab] ?? TABS.all;
  const client = filter.client.trim();
  const query = filter.query.trim().toLowerCase();
  return documents.filter(
    (listed) =>
      isInPeriod(listed.date) &&
      (!client || listed.event.client_name?.trim() === client) &&
      isOnTab(listed) &&
      holdsWords(searchTextOf(listed), query),
  );
}

export const listedDocuments = () => filterDocuments(allDocuments(), listView.get());

command('getFilteredQsmEvents', () => listedDocuments().map(({ event }) => event));

/** Also those that the filters hide, but none that has been deleted since. */
export function selectedDocuments(): ListedDocument[] {
  const ids = listSelection.get();
  return ids.size ? allDocuments().filter(({ id }) => ids.has(id)) : [];
}

export function addUp(documents: readonly ListedDocument[]) {
  const sums = {
    withItems: 0,
    total: 0,
    supply: 0,
    vat: 0,
    unpaid: 0,
    unpaidCount: 0,
    planned: 0,
    untaxedCount: 0,
  };
  for (const listed of documents) {
    const { priced, owed, planned, itemCount } = listed;
    sums.total += priced.grandTotal;
    sums.supply += priced.supply;
    sums.vat += priced.vat;
    sums.unpaid += owed;
    if (owed) sums.unpaidCount++;
    sums.planned += planned;
    if (itemCount) sums.withItems++;
    if (wantsInvoice(listed)) sums.untaxedCount++;
  }
  return sums;
}
