/** A saved quote: an event that is on no calendar and in no ledger. Its money lies only in its quote data. */

import { withOfferedPrice } from '../../books/jobs';
import { nextQuoteNumber, numberToSave } from '../../books/quotes/numbers';
import { isSavedQuoteVaultEvent } from '../../books/rules/classify';
import { canViewEvent, viewerKey } from '../../books/visibility';
import { eventsWhere, perEvent } from '../../core/data/event-views';
import { newEvent } from '../../core/data/new-event';
import { getEventQuoteData } from '../../core/data/quote-data';
import { sameValue } from '../../core/sync/merge/values';
import type { CalendarEvent, QuoteData, QuoteItem, VatMode } from '../../core/types';
import { formatDateYMD, instant, now, today } from '../../core/values/dates';
import { holdsWords } from '../../core/values/text';
import { recipientOf } from '../studio/client';
import { quoteFieldsOf, type StudioDocument, type StudioForm } from '../studio/draft';
import { editableRows, findLiveEvent, formOf } from '../studio/form-of';
import { isUnbilled } from '../studio/job';

/**
 * The order counts: stageOf takes the first entry for a quote without a stage, and the panel lays
 * out its tabs in this order. stageOf and STAGE_TONES compare the words themselves, so a renamed
 * stage must change there too.
 */
export const QUOTE_STAGES = ['상담중', '견적발송', '계약확정', '보류'];
/**
 * Stored as client_name when the document has no client. clientOf turns it back into an empty
 * text, so that isSameOffer doesn't take the placeholder for a changed client.
 */
export const NO_CLIENT = '미지정 고객';
/**
 * Limits the history, not the version number. Saving over v16 with 15 snapshots kept adds the one
 * of v16, drops the oldest and makes v17.
 */
const KEPT_VERSIONS = 15;

/**
 * What a stored quote held just before nextVersion replaced it. The current version isn't among
 * them: a quote at v3 holds the snapshots of v1 and v2.
 */
interface VaultVersionSnapshot {
  version: number;
  savedAt: string;
  date: string;
  title: string;
  client: string;
  quoteStage: string;
  supplyAmount: number;
  vatAmount: number;
  totalAmount: number;
  vatMode: VatMode;
  theme: string;
  memo: string;
  items: readonly QuoteItem[];
}

interface VaultFields {
  quoteNo: string;
  hasJobsNumber?: boolean;
  version: number;
  quoteStage: string;
  /** Oldest first. */
  versionHistory: readonly VaultVersionSnapshot[];
  /** The job that was made from this quote. */
  linkedEventId: string;
  supplyAmount: number;
  vatAmount: number;
  totalAmount: number;
}

/** What its job was billed for is agreed, wherever that was done. */
export function stageOf({ quoteStage, linkedEventId }: Partial<VaultFields>): string {
  const stage = quoteStage || QUOTE_STAGES[0]!;
  const isOpen = stage === '상담중' || stage === '견적발송';
  // Only the two open stages give way to the job: 견적발송 with a billed job reads as 계약확정, while 보류
  // stays 보류. Nothing is stored here, so the answer follows the job as it is now.
  return isOpen && !isUnbilled(findLiveEvent(linkedEventId)) ? '계약확정' : stage;
}

/**
 * Any of the vault's fields may be missing in the stored data, so they are filled in here and
 * callers need no checks. A version of 0, -2 or 'x' becomes 1, and an amount that is no number
 * becomes 0. The stage comes from stageOf and may differ from the stored one.
 */
export function vaultDataOf(quote: CalendarEvent): QuoteData & VaultFields {
  const data = getEventQuoteData(quote) as QuoteData & Partial<VaultFields>;
  return {
    ...data,
    quoteNo: data.quoteNo ?? '',
    version: Math.max(1, Number(data.version) || 1),
    quoteStage: stageOf(data),
    versionHistory: Array.isArray(data.versionHistory) ? data.versionHistory : [],
    linkedEventId: data.linkedEventId ?? '',
    supplyAmount: Number(data.supplyAmount) || 0,
    vatAmount: Number(data.vatAmount) || 0,
    totalAmount: Number(data.totalAmount) || 0,
  };
}

/**
 * Makes a new event and leaves the given one as it was. A field that isn't passed keeps its value,
 * but one passed as undefined overwrites it.
 */
export const withVaultData = (
  quote: CalendarEvent,
  fields: Partial<QuoteData & VaultFields>,
): CalendarEvent => ({
  ...quote,
  quote_data: { ...getEventQuoteData(quote), ...fields },
});

/**
 * Jobs and saved quotes are rows of the same table, so an id alone doesn't tell them apart. The id
 * of an ordinary event gives undefined, just like an unknown one.
 */
export function findSavedQuote(id: string): CalendarEvent | undefined {
  const event = findLiveEvent(id);
  return isSavedQuoteVaultEvent(event) ? event : undefined;
}

export const clientOf = ({ client_name }: CalendarEvent) =>
  client_name === NO_CLIENT ? '' : (client_name ?? '');

/**
 * Later spreads win: the recipient replaces what formOf found, and the stage is the one from
 * stageOf. As withOffer stores the document's stage, one taken over from the job can be written
 * down at the next save.
 */
export const formOfQuote = (quote: CalendarEvent): StudioForm => ({
  ...formOf(quote),
  ...recipientOf(quote, clientOf(quote)),
  stage: vaultDataOf(quote).quoteStage,
});

const changedAt = perEvent((quote) => instant(quote.updated_at || quote.created_at));

/**
 * Nobody chose the day on which the quote was written, or offered anew: what is agreed later is ordered, and owed,
 * from that day on.
 */
export function isLaterOrder(quote: CalendarEvent): boolean {
  const { start_date, created_at } = quote;
  // A new version moves start_date to the day of the new offer, so the first day is read from the
  // oldest snapshot. Without a history, start_date is still that day.
  const first = vaultDataOf(quote).versionHistory[0]?.date ?? start_date;
  const isAsWritten = Boolean(created_at) && formatDateYMD(new Date(created_at!)) === first;
  // Written and dated 2 March, a quote is a later order from 3 March on; offered anew for 9 March,
  // from 10 March on. Dated 5 March though written on the 2nd, it is none, because that day was
  // chosen.
  return isAsWritten && start_date >= first && start_date < today();
}

/** The last changed first. */
export const savedQuotes = eventsWhere((event) => isSavedQuoteVaultEvent(event) && canViewEvent(event), {
  compare: (a, b) => changedAt(b) - changedAt(a),
  key: viewerKey,
});

const columnsOf = (doc: StudioDocument) => ({
  title: doc.title,
  description: doc.memo,
  category: doc.category,
  start_date: doc.date,
  end_date: doc.date,
  client_name: doc.client || NO_CLIENT,
  contact_phone: doc.phone,
  location: doc.location,
});

/** The quote as the studio offers it now. */
function withOffer(quote: CalendarEvent, doc: StudioDocument, fields: Partial<VaultFields>): CalendarEvent {
  const { supply, vat, grandTotal: total } = doc.priced;
  // The caller's fields come last and win over those of the document. The price is put in after
  // that, on the event that already has the new columns and data.
  const content = { ...quoteFieldsOf(doc), quoteStage: doc.stage, ...fields };
  const changed = withVaultData({ ...quote, ...columnsOf(doc) }, content);
  return withOfferedPrice(changed, { supply, vat, total }, doc.vatMode);
}

export function firstVersion(doc: StudioDocument): CalendarEvent {
  const quote = newEvent({
    title: doc.title,
    color: '#8b5cf6',
    tax_invoice_status: 'none',
    pc_alert_enabled: false,
  });
  // The link to the job is set here. nextVersion and sameVersion pass none, so the stored link
  // stays.
  return withOffer(quote, doc, {
    ...numberToSave(findLiveEvent(doc.eventId)),
    version: 1,
    versionHistory: [],
    linkedEventId: doc.eventId,
  });
}

function snapshotOf(quote: CalendarEvent): VaultVersionSnapshot {
  // The history stays behind in data, from which only vatMode and theme are read. Inside a
  // snapshot it would nest each earlier history in the next one.
  const { version, quoteStage, supplyAmount, vatAmount, totalAmount, memo, items, ...data } =
    vaultDataOf(quote);
  return {
    ...{ version, quoteStage, supplyAmount, vatAmount, totalAmount, memo, items },
    savedAt: quote.updated_at || now(),
    date: quote.start_date,
    title: quote.title,
    client: quote.client_name ?? '',
    vatMode: data.vatMode ?? 'inclusive',
    theme: data.theme || 'orange',
  };
}

export function nextVersion(stored: CalendarEvent, doc: StudioDocument): CalendarEvent {
  // The snapshot is taken of the stored quote, so the old offer goes into the history and the new
  // one into the event. A number is drawn only for a quote that has none.
  const { quoteNo, version, versionHistory } = vaultDataOf(stored);
  return withOffer(stored, doc, {
    quoteNo: quoteNo || nextQuoteNumber(),
    version: version + 1,
    versionHistory: [...versionHistory, snapshotOf(stored)].slice(-KEPT_VERSIONS),
  });
}

/** The same version with what else was typed, such as the client's details. */
const sameVersion = (stored: CalendarEvent, doc: StudioDocument) => withOffer(stored, doc, {});

/** Whether the client is offered the same as before. Title, date, stage and theme don't count. */
export function isSameOffer(stored: CalendarEvent, doc: StudioDocument): boolean {
  const { items, totalAmount, vatMode, memo } = snapshotOf(stored);
  // The rows of each side pass through editableRows with that side's own VAT mode. The mode is
  // compared too, so switching it makes another offer even at an equal total.
  return sameValue(
    [editableRows(items, vatMode), totalAmount, vatMode, memo, clientOf(stored)],
    [editableRows(doc.items, doc.vatMode), doc.priced.grandTotal, doc.vatMode, doc.memo, doc.client],
  );
}

/** Whether the quote's paper would be the same as before. */
const isSamePaper = (stored: CalendarEvent, doc: StudioDocument) =>
  isSameOffer(stored, doc) &&
  sameValue(
    [stored.title, stored.start_date, vaultDataOf(stored).theme || 'orange'],
    [doc.title, doc.date, doc.theme],
  );

/** Only another paper is another version. */
export const nextOrSameVersion = (stored: CalendarEvent, doc: StudioDocument) =>
  isSamePaper(stored, doc) ? sameVersion(stored, doc) : nextVersion(stored, doc);

export function matchesSearch(quote: CalendarEvent, query: string): boolean {
  const { quoteNo, quoteStage, items, memo } = vaultDataOf(quote);
  const itemTexts = items.flatMap(({ name, spec }) => [name, spec]);
  // join writes a missing client or spec as nothing, so the word "undefined" doesn't get into the
  // text. The stage is the derived one: 계약확정 also finds a quote whose job was billed.
  const text = [quoteNo, quote.client_name, quote.title, quoteStage, ...itemTexts, memo].join(' ');
  return holdsWords(text.toLowerCase(), query.trim().toLowerCase());
}
