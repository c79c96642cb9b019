/**
 * How prices for a client are meant where its card doesn't say: as its deals tell, else as the firm writes its prices.
 * Every form that proposes a VAT mode follows the party's card, so one price comes to one sum wherever it is typed.
 */
import { eventsBy } from '../../core/event-views';
import { getEventQuoteData } from '../../core/quote-data';
import { vatModeOf } from '../rules/amounts';
import { partyOf } from '../rules/classify';

const CARD_BOOK = /카드|신용|체크/;
const TAXED_TRADE = /카드|계산서|세금/;
const TAXED_MEMO = /계산서|세금|카드|부가세/;

/**
 * What the program itself has booked proves nothing: only an invoice that was issued does. One whose price held the VAT,
 * or had none, tells that the client's prices are meant so.
 */
const invoicesOf = eventsBy((event) => {
  if (event.is_deleted || event.tax_invoice_status !== 'issued') return undefined;
  const quote = getEventQuoteData(event);
  const tellsUsage = (vatModeOf(quote) ?? 'exclusive') === 'exclusive' && !quote.isVatProposed;
  return tellsUsage ? partyOf(event, true) : undefined;
});

/** Another list when another party gets its first invoice, or loses its last one. */
export const invoicedParties = invoicesOf.keys;

interface KnownTerms {
  name: string;
  bizNo: string;
  tradeMethod: string;
  ledgerBook: string;
  memo: string;
}

/** Who is invoiced or pays by card gets the VAT on top. A mail address says nothing: private people have one, too. */
export const isTaxedClient = ({ name, bizNo, tradeMethod, ledgerBook, memo }: KnownTerms): boolean =>
  Boolean(bizNo) ||
  TAXED_TRADE.test(tradeMethod) ||
  CARD_BOOK.test(ledgerBook) ||
  TAXED_MEMO.test(memo) ||
  invoicesOf(name).length > 0;
