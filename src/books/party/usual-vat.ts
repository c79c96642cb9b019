/**
 * How prices for a client are meant where its card doesn't say: as its deals tell, else as the firm writes its prices.
 * Every form that proposes a VAT mode follows the party's card, so one price comes to one sum wherever it is typed.
 */
import { eventsBy } from '../../core/data/event-views';
import { getEventQuoteData } from '../../core/data/quote-data';
import type { CalendarEvent } from '../../core/types';
import { vatModeOf } from '../rules/amounts';
import { getLedgerData, ledgerSideOf, partyOf } from '../rules/classify';

const CARD_BOOK = /카드|신용|체크/;
const IS_INVOICED = /계산서|세금|부가세/;

type Usage = 'invoiced' | 'net' | 'gross';

/** Who pays at the counter pays the whole sum, also a firm whose monthly bills get the VAT on top. */
const isPaidAtOnce = ({ amount, paid_amount, paid_at, start_date }: CalendarEvent) =>
  paid_at?.slice(0, 10) === start_date && Number(paid_amount) >= Number(amount);

/** What a deal tells of how its client's prices are meant. What the program itself has put on top proves nothing. */
function usagesIn(event: CalendarEvent): Usage[] {
  const quote = getEventQuoteData(event);
  const isInvoiced = event.tax_invoice_status === 'issued';
  const mode = vatModeOf(quote) ?? (isInvoiced ? 'exclusive' : undefined);
  if (event.is_deleted || quote.isVatProposed || !mode || mode === 'none') return [];
  if (mode === 'exclusive') return isInvoiced ? ['invoiced', 'net'] : ['net'];
  const isBill = ledgerSideOf(event) === 'sales' && !getLedgerData(event).sourceRecord;
  return isBill && !isPaidAtOnce(event) ? ['gross'] : [];
}

const keyOf = (usage: Usage, party: string) => `${usage}:${party}`;
const dealsOf = eventsBy((event) => usagesIn(event).map((usage) => keyOf(usage, partyOf(event, true))));

/** Another list when a party is used to something new. */
export const vatUsages = dealsOf.keys;

const knows = (party: string, usage: Usage) => dealsOf(keyOf(usage, party)).length > 0;

/**
 * A business number comes with the first invoice, and a remark that a client pays by card at any time. Who was billed before, at prices that
 * held the VAT, needn't pay 10 % more from then on.
 */
const mayBeTaxed = (party: string) => knows(party, 'net') || !knows(party, 'gross');
export const isTaxedByNumber = (party: string, bizNo: string | undefined): boolean =>
  Boolean(bizNo?.trim()) && mayBeTaxed(party);

type KnownTerms = Record<'name' | 'bizNumber' | 'tradeMethod' | 'ledgerBook' | 'memo', string>;

/** Who is invoiced or pays by card gets the VAT on top. A mail address says nothing: private people have one, too. */
export const isTaxedClient = ({ name, bizNumber, tradeMethod, ledgerBook, memo }: KnownTerms): boolean =>
  knows(name, 'invoiced') ||
  isTaxedByNumber(name, bizNumber) ||
  [tradeMethod, memo].some((terms) => IS_INVOICED.test(terms)) ||
  ((CARD_BOOK.test(ledgerBook) || [tradeMethod, memo].some((terms) => terms?.includes('카드'))) &&
    mayBeTaxed(name));
