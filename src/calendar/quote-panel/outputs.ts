/** Paper and messenger text of the quote that stands in the event modal. */

import { workTitle } from '../../books/customer-view';
import { partyDetails } from '../../books/party/client-record';
import {
  type DocType,
  docTypeName,
  type PrintableQuoteRequest,
  type ShareMode,
} from '../../books/quotes/document';
import { agreedTotals, billedAmount, FREE_OF_CHARGE } from '../../books/quotes/event-quote';
import { buildQuoteShareText, settledOf } from '../../books/quotes/share-text';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import { requireFinance } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { numbered } from '../../papers/event-outputs';
import { offersPrice } from '../../papers/price';
import { firstQuoteNumber, PRINT_PURPOSE, renderPrintableQuoteWindow } from '../../papers/print';
import { focusUnpricedRow } from '../../smartinput/lists/row-actions';
import { copyWithFeedback, goToField, holdsUnreadNumber } from '../../ui';
import { EVENT_MODAL, eventDraft } from '../event-modal/draft';
import { openedForm } from '../event-modal/open';
import { eventQuote, getActiveQuoteVatMode, getQuoteCalculatedTotal } from './quote-draft';

/**
 * Takes the form as it stands, unsaved changes included. Each call reads the draft anew, so a
 * request made before a wait can differ from one made after it.
 */
function draftRequest(fallbackTitle: string): PrintableQuoteRequest {
  const draft = eventDraft.get();
  const vatMode = getActiveQuoteVatMode();
  const total = getQuoteCalculatedTotal();
  const amount = Number(draft.amount);
  // An amount outweighs the mark: a job marked free with 50,000 typed in is billed as 50,000.
  const isFree = !amount && draft.isFree;
  // Rows without a sum leave the typed amount to speak: total 0 and amount 300,000 go through
  // `billedAmount`. With a sum from the rows, that sum is the total, and what was agreed goes
  // beside it as `booked`.
  return {
    title: workTitle(draft.title, draft.quoteItems, draft.client) || fallbackTitle,
    client: draft.client.trim(),
    ...partyDetails(draft),
    dateStr: draft.startDate,
    memo: draft.quoteMemo.trim(),
    items: draft.quoteItems,
    files: draft.quoteFiles,
    ...(!total && amount > 0 ? billedAmount({ amount }, vatMode) : { total }),
    ...(total && {
      booked: isFree
        ? FREE_OF_CHARGE
        : agreedTotals({ amount, quote_data: { items: draft.quoteItems, files: [], memo: '' } }, vatMode),
    }),
    vatMode,
    theme: draft.theme,
    taxInvoiceStatus: draft.taxInvoiceStatus,
    paymentMethod: draft.paymentMethod,
    // The form has followed the client's preference as far as its amount allows: the paper must match it.
    _userManualVat: true,
  };
}

/** A form in which something was typed has a colleague's new price only once it is saved. */
function warnOfOtherPrice(): void {
  const [{ id, amount }, opened] = [eventDraft.get(), openedForm.get()];
  const present = Number(findRow('cal_events', id)?.amount ?? amount);
  // Opened at 500,000, untouched, and now stored as 550,000: the user is warned. Once the amount
  // was changed in the form, nothing is said. An event without a stored row is compared with its
  // own amount.
  if (amount === opened.amount && present !== amount)
    showToast(
      `⚠️ 그 사이 이 일정의 청구액이 ${formatWon(present)}으로 바뀌었습니다. 일정을 저장한 뒤 다시 발행하면 바뀐 금액으로 나옵니다.`,
      'warn',
    );
}

/** The job is saved with the number that its quote went out under. */
function numberedDraft(request: PrintableQuoteRequest): PrintableQuoteRequest {
  const { id, quoteNo: known } = eventDraft.get();
  const job = findRow('cal_events', id);
  // A stored job gets its number through `numbered`; only an unsaved one is numbered from the
  // draft.
  if (job) return numbered(request, job);
  const quoteNo = known || firstQuoteNumber(request);
  // Only a quote leaves its number in the draft, where the next printing finds it as `known`. A
  // statement of an unsaved job carries a number without keeping it.
  if (request.docType === 'quote') eventDraft.set({ quoteNo }, 'paper');
  return { ...request, quoteNo };
}

/** Its prices lie in a fold. */
function goToQuote(): void {
  // Without rows there is none to price, so the memo field is shown instead.
  if (eventDraft.get().quoteItems.length) focusUnpricedRow(eventQuote);
  else goToField(document.getElementById('evt-quote-memo'));
}

export const openQuotePrintPreview = command(
  'openQuotePrintPreview',
  async (docType: DocType = 'quote', shareMode: ShareMode = ''): Promise<void> => {
    // The second argument repeats this same call, with its document type and share mode.
    if (!requireFinance(PRINT_PURPOSE, () => openQuotePrintPreview(docType, shareMode))) return;
    if (holdsUnreadNumber(`#${EVENT_MODAL}`)) return;
    // A function, since prices can be filled in while `offersPrice` waits: the paper is made from
    // the form as it is afterwards.
    const request = () => ({ ...draftRequest(docTypeName(docType)), docType });
    if (!(await offersPrice(request(), goToQuote))) return;
    warnOfOtherPrice();
    // Numbered only after the price question is passed, so that a printing given up there leaves
    // no number in the draft.
    const printed = { ...numberedDraft(request()), shareMode };
    // Undefined for an event that isn't stored yet; no job is then handed to the print window.
    const job = findRow('cal_events', eventDraft.get().id);
    await renderPrintableQuoteWindow(printed, job && [job]);
  },
);

export const openTransactionStatementPreview = command(
  'openTransactionStatementPreview',
  (shareMode: ShareMode = '') => openQuotePrintPreview('statement', shareMode),
);

/** What the printed paper says, and what was typed as received since. */
function settledInForm() {
  const { id, paidAmount } = eventDraft.get();
  const { received, closings } = settledOf(findRow('cal_events', id));
  // Only the difference since opening is added, as the stored sum already holds the rest. Opened
  // with 100,000 paid, now 150,000, and 100,000 stored as received: 100,000 + 150,000 - 100,000
  // gives 150,000.
  return { received: received + paidAmount - openedForm.get().paidAmount, closings };
}

export const copyQuoteForKakao = command('copyQuoteForKakao', async () => {
  if (holdsUnreadNumber(`#${EVENT_MODAL}`)) return;
  if (!(await offersPrice(draftRequest('견적 안내'), goToQuote))) return;
  warnOfOtherPrice();
  // Built again after the wait, for the same reason as on paper. The text is given no quote number
  // here.
  const request = { ...draftRequest('견적 안내'), ...settledInForm() };
  await copyWithFeedback(buildQuoteShareText(request), {
    toast: '💬 견적 안내문이 클립보드에 복사되었습니다! 카카오톡이나 문자에 Ctrl+V로 붙여넣으세요.',
  });
});
