/** Whether a party's quotes get VAT on top, or none, by what the firm knows about it. */

import { detailsOfEvent } from '../../books/party/client-record';
import { getPartyMasterConfig, ownVatMode } from '../../books/party/master';
import { isTaxedByNumber, isTaxedClient } from '../../books/party/usual-vat';
import { isNoParty } from '../../books/party/vendors';
import type { VatSignals } from '../../books/quotes/document';
import { command } from '../../core/command';
import type { CalendarEvent, VatMode } from '../../core/types';

/** Origin of a VAT mode that a form took from its client. */
export const PREFERRED_VAT = 'preferred-vat';

const INVOICED = ['unissued', 'issued', 'card', 'cash_receipt'];

const isTaxedDeal = ({ taxInvoiceStatus, paymentMethod, vatIncluded }: VatSignals) =>
  INVOICED.includes(taxInvoiceStatus?.trim() ?? '') ||
  /카드|계산서|신용|체크/.test(paymentMethod ?? '') ||
  vatIncluded === true;

export function vatSignalsOf(event: CalendarEvent): VatSignals {
  const { bizNumber } = detailsOfEvent(event);
  return {
    taxInvoiceStatus: event.tax_invoice_status ?? undefined,
    paymentMethod: event.payment_method ?? undefined,
    vatIncluded: event.vat_included ?? undefined,
    clientBizNo: bizNumber,
  };
}

/** Empty means no preference: the form keeps its mode. */
export const resolvePreferredQuoteVatModeForClient = command(
  'resolvePreferredQuoteVatModeForClient',
  (client: string, signals: VatSignals = {}): VatMode | '' => {
    if (isTaxedDeal(signals)) return 'exclusive';
    const name = client?.trim() ?? '';
    const { clientBizNo } = signals;
    if (isNoParty(name)) return clientBizNo?.trim() ? 'exclusive' : '';

    const party = getPartyMasterConfig(name, 'sales');
    const own = ownVatMode(party.name);
    if (own || party.role === 'purchase') return own ?? '';
    return isTaxedByNumber(party.name, clientBizNo) || isTaxedClient(party) ? 'exclusive' : '';
  },
);
