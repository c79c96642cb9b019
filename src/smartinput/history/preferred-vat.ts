/** Whether a party's quotes get VAT on top, or none, by what the firm knows about it. */

import { findClient, getPartyMasterConfig } from '../../books/party/master';
import { withoutMemoTags } from '../../books/party/memo-tags';
import { detailsOfEvent } from '../../books/party/party-details';
import { isNoParty } from '../../books/party/vendors';
import type { VatSignals } from '../../books/quotes/document';
import { vatModeOf } from '../../books/rules/amounts';
import { command } from '../../core/command';
import { getEventQuoteData } from '../../core/quote-data';
import type { CalendarEvent } from '../../core/types';
import { eventsOfParty } from './events';

const INVOICED = ['unissued', 'issued', 'card', 'cash_receipt'];
const CARD_BOOK = /카드|신용|체크/;
const TAXED_TRADE = /카드|계산서|세금/;
const TAXED_MEMO = /계산서|세금|카드|부가세/;

const isTaxedDeal = ({ taxInvoiceStatus, paymentMethod, vatIncluded }: VatSignals) =>
  INVOICED.includes(taxInvoiceStatus?.trim() ?? '') ||
  /카드|계산서|신용|체크/.test(paymentMethod ?? '') ||
  vatIncluded === true;

const hasBusinessData = ({ clientBizNo, clientEmail }: VatSignals) =>
  Boolean(clientBizNo?.trim() || clientEmail?.trim());

export function vatSignalsOf(event: CalendarEvent): VatSignals {
  const { bizNumber, email } = detailsOfEvent(event);
  return {
    taxInvoiceStatus: event.tax_invoice_status,
    paymentMethod: event.payment_method,
    vatIncluded: event.vat_included,
    clientBizNo: bizNumber,
    clientEmail: email,
  };
}

/** What the program itself has booked proves nothing: only an invoice that was issued does, and had VAT. */
const wasInvoiced = (event: CalendarEvent) =>
  event.tax_invoice_status === 'issued' && vatModeOf(getEventQuoteData(event)) !== 'none';

/** Empty means no preference: the form keeps its mode. */
export const resolvePreferredQuoteVatModeForClient = command(
  'resolvePreferredQuoteVatModeForClient',
  (client: string, signals: VatSignals = {}): 'exclusive' | 'none' | '' => {
    if (isTaxedDeal(signals)) return 'exclusive';
    const name = client?.trim() ?? '';
    if (isNoParty(name)) return hasBusinessData(signals) ? 'exclusive' : '';

    const { exists, vatCalc, tradeMethod, ledgerBook, bizNo, email, memo } = getPartyMasterConfig(name);
    if (TAXED_TRADE.test(tradeMethod) || CARD_BOOK.test(ledgerBook)) return 'exclusive';
    // A party that is kept without VAT may well have a business number.
    if (exists && vatCalc === 'none') return 'none';
    const isTaxed =
      hasBusinessData(signals) ||
      hasBusinessData({ clientBizNo: bizNo, clientEmail: email }) ||
      vatCalc === 'exclusive' ||
      TAXED_MEMO.test(`${memo} ${withoutMemoTags(findClient(name)?.memo ?? '')}`) ||
      eventsOfParty(name).some(wasInvoiced);
    return isTaxed ? 'exclusive' : '';
  },
);
