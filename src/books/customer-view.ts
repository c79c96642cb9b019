/**
 * What of a job its customer may read. Papers, messages and mails take a job's texts from here: its description is the
 * firm's own note, and so are its checklist, its costs and the ledger's remarks.
 */
import { derived } from '../core/data/derived';
import { getEventQuoteData } from '../core/data/quote-data';
import { state } from '../core/state';
import type { CalendarEvent, QuoteAttachment, QuoteItem } from '../core/types';
import { digitsOf, withOthers } from '../core/values/text';
import { hasSum } from '../korean/money/amounts';
import { detailsOfEvent, type PartyDetails, readClient } from './party/client-record';
import { findClient } from './party/master';
import { isNoParty, resolveParty } from './party/vendors';
import { isLedgerDocument } from './rules/classify';
import { parseScheduleSmartTitle, withoutMoneyNotes, workInTitle } from './titles/smart-title';
import { withoutProgress, withoutRemarks } from './titles/title-items';
import { memoWithoutCosts } from './visibility';

export interface CustomerView extends PartyDetails {
  /** What the work is called. */
  title: string;
  client: string;
  date: string;
  items: readonly QuoteItem[];
  /** What was typed as the memo of its quote or statement. */
  memo: string;
  files: readonly QuoteAttachment[];
}

const phoneOwners = derived(['cal_clients'], () => {
  const owners = new Map<string, Set<string>>();
  for (const record of state.clients) {
    const { name, phone } = readClient(record);
    const digits = record.is_deleted ? '' : digitsOf(phone);
    if (digits) owners.set(digits, (owners.get(digits) ?? new Set()).add(name));
  }
  return owners;
});

/** What a job says of its client. A job that was another client's before may still have that one's number. */
export function recipientDetails(event: CalendarEvent): PartyDetails {
  const details = detailsOfEvent(event);
  const { name } = resolveParty(event.client_name ?? '');
  const owners = phoneOwners().get(digitsOf(details.phone));
  return owners && !owners.has(name) ? { ...details, phone: readClient(findClient(name)).phone } : details;
}

const summaryOf = (items: readonly Pick<QuoteItem, 'name'>[]) =>
  items[0]?.name ? withOthers(items[0].name, items.length) : '';

/** What a title with a price sells. The rows of a large quote, which begins with its 철거, would name less of the work. */
function workWithPrice(title: string, items: readonly QuoteItem[], client: string): string {
  if (!hasSum(title)) return '';
  const parse = parseScheduleSmartTitle(title, client);
  return (items.length > 1 && parse.hasPrice && summaryOf(parse.items)) || summaryOf(items);
}

/**
 * Of "하늘카페 간판 30만원 계약금 10만원 부가세 별도" a customer reads what is sold, and of "하늘카페 간판 교체 (급함)" the work
 * alone: the reader's own name would fill the short lines of a bill.
 */
export function workTitle(title: string, items: readonly QuoteItem[], client = ''): string {
  const priced = workWithPrice(title, items, client);
  const work = priced || workInTitle(title) || title;
  const name = `${client.trim()} `;
  const own = withoutProgress(work.startsWith(name) ? work.slice(name.length).trim() : work);
  return priced ? own : withoutRemarks(own);
}

/** "메뉴판 외 1건" of a quote that has no rows, but the memo "메뉴판 8만원, 배너 5만원"; empty when that names a sum alone. */
export function workInMemo(memo: string): string {
  const shown = memoWithoutCosts(memo);
  const parse = parseScheduleSmartTitle(shown);
  return (parse.hasPrice && workInTitle(shown) && summaryOf(parse.items)) || '';
}

/** The ledger writes the party, its remark and the total into a document's title. */
function titleOf(event: CalendarEvent, items: readonly QuoteItem[]): string {
  const work = workTitle(event.title, items, event.client_name ?? '');
  return (isLedgerDocument(event) && summaryOf(items)) || (event.amount ? withoutMoneyNotes(work) : work);
}

export function customerViewOf(event: CalendarEvent): CustomerView {
  const quote = getEventQuoteData(event);
  const { client_name, start_date } = event;
  return {
    title: titleOf(event, quote.items),
    // The books' own word for customers without a name is no addressee.
    client: isNoParty(client_name ?? '') ? '' : client_name!.trim(),
    ...recipientDetails(event),
    date: start_date,
    items: quote.items,
    memo: memoWithoutCosts(quote.memo),
    files: quote.files,
  };
}
