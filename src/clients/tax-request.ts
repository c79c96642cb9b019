/** The event modal's copy of what a tax invoice for its job needs. */

import { findDirectoryEntry } from '../books/party/directory';
import { fromTotal } from '../books/rules/amounts';
import { stillToInvoice } from '../books/rules/issued-papers';
import { eventDraft } from '../calendar/event-modal/draft';
import { priceDraftQuote } from '../calendar/quote-panel/quote-draft';
import { command } from '../core/command';
import { findRow } from '../core/data/rows';
import { requireFinance } from '../core/user/rights';
import { copyWithFeedback } from '../ui';
import { taxRequestText } from './texts';

export const TAX_COPY_PURPOSE = '세금계산서 발행정보 복사';

export const copyCurrentEventTaxInvoiceInfo = command('copyCurrentEventTaxInvoiceInfo', async () => {
  if (!requireFinance(TAX_COPY_PURPOSE, copyCurrentEventTaxInvoiceInfo)) return;
  const form = eventDraft.get();
  const { supply, vat, grandTotal: total, vatMode } = priceDraftQuote();
  // The billed amount already holds the VAT, also where the quote adds it on top.
  const money =
    form.amount && form.amount !== total ? fromTotal(form.amount, vatMode) : { supply, vat, total };
  const job = findRow('cal_events', form.id);
  const rest = job && stillToInvoice([job], money.total);
  await copyWithFeedback(taxRequestText(form, rest ?? money, findDirectoryEntry(form.client.trim())), {
    toast: '📋 세금계산서 발행정보(사업자번호·이메일·공급가·세액)가 복사되었습니다!',
  });
});
