/** Paper, messenger text and tax-invoice data of the document in the studio. */

import { workInMemo, workTitle } from '../../books/customer-view';
import { partyDetails } from '../../books/party/client-record';
import {
  type DocType,
  docTypeName,
  type PrintableQuoteRequest,
  type ShareMode,
} from '../../books/quotes/document';
import { eventDocumentSource, priceEventDocument } from '../../books/quotes/event-quote';
import { buildQuoteShareText, settledOf } from '../../books/quotes/share-text';
import { isOffer } from '../../books/rules/classify';
import { memoWithoutCosts } from '../../books/visibility';
import { getEventQuoteData } from '../../core/data/quote-data';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { numbered } from '../../papers/event-outputs';
import { offersPrice } from '../../papers/price';
import { renderPrintableQuoteWindow } from '../../papers/print';
import { focusUnpricedRow } from '../../smartinput/lists/row-actions';
import { copyWithFeedback } from '../../ui';
import { autoSaveCurrentQsmToVaultIfNeeded } from '../vault/commands';
import { findSavedQuote, vaultDataOf } from '../vault/saved-quote';
import { hasDetails, saveQsmClientToCrm } from './client';
import { readStudio, type StudioDocument, studioDraft, summarizeItems } from './draft';
import { findLiveEvent, formOf, takeColleaguesChanges, takePriceOfJob, titleThatHolds } from './form-of';
import { hasValidTotal } from './job';
import { studioCommand } from './rights';
import { studioQuote } from './rows';
import { buildTaxInvoiceText, pricedForInvoice } from './tax-text';
import { isForOther } from './which-job';
import { clientQuestion } from './whose-client';

/** The job that the document is about, unless it is written for another client. */
function jobOf(doc: StudioDocument): CalendarEvent | undefined {
  const job = findLiveEvent(doc.eventId);
  return job && !isForOther(job, findSavedQuote(doc.vaultId)) ? job : undefined;
}

/**
 * What a colleague has changed in the job since its document was opened is on whatever goes out. A saved quote keeps
 * what it offered, but a statement asks for what was booked.
 */
function takeChangesOfJob(isSale: boolean): void {
  const doc = readStudio();
  const job = jobOf(doc);
  if (job && !doc.vaultId) takeColleaguesChanges(formOf(job));
  else if (job && isSale) takePriceOfJob(job);
}

function requestOf(doc: StudioDocument, fallbackTitle: string): PrintableQuoteRequest {
  const { items, total, booked, vatMode, theme } = doc;
  const job = jobOf(doc);
  const work = workTitle(doc.title, items, doc.client) || (items.length ? '' : workInMemo(doc.memo));
  return {
    client: doc.client,
    ...partyDetails(doc),
    ...{ items, total, booked, vatMode, theme },
    memo: memoWithoutCosts(doc.memo),
    title: work || fallbackTitle,
    dateStr: doc.date,
    // One client's photos are on no paper for another.
    files: job ? getEventQuoteData(job).files : [],
    // The client's preference acted when the client was entered. From then on the form's mode holds.
    _userManualVat: true,
  };
}

/** A quote that goes out is kept in the vault. That brings what a colleague has changed in it, and its number. */
function readQuoteToSend(): StudioDocument {
  const title = titleThatHolds();
  void autoSaveCurrentQsmToVaultIfNeeded();
  return { ...readStudio(), title };
}

/** The job that was booked from the saved quote in the studio. */
function bookedJobOf(doc: StudioDocument): CalendarEvent | undefined {
  const job = doc.vaultId ? jobOf(doc) : undefined;
  return job?.start_date && !isOffer(job) ? job : undefined;
}

/** Its job was booked at the price of an earlier version: what the quote says now is a new offer. */
function isRevised(doc: StudioDocument): boolean {
  const [quote, job] = [findSavedQuote(doc.vaultId), bookedJobOf(doc)];
  if (!quote || !job) return false;
  return vaultDataOf(quote).versionHistory.some(({ totalAmount }) => totalAmount === Number(job.amount));
}

/** Whatever asks for money asks for what was booked: its price may have been changed on the calendar since it was offered. */
function priceOfBooked(doc: StudioDocument): Partial<StudioDocument> {
  const job = bookedJobOf(doc);
  const total = Number(job?.amount) || 0;
  const isTyped = (['items', 'vatMode'] as const).some((key) => studioDraft.originOf(key) !== 'initial');
  if (!job || isTyped || total <= 0 || total === doc.priced.grandTotal) return {};
  const { items = [], total: lumpSum = 0, vatMode, booked } = eventDocumentSource(job);
  showToast(
    `📅 견적은 ${formatWon(doc.priced.grandTotal)}이지만, 달력·장부에 등록된 ${formatWon(total)}으로 발행합니다.`,
    'warn',
  );
  return { items: [...items], total: lumpSum, vatMode, booked, priced: priceEventDocument(job) };
}

/** A statement and a tax invoice are dated as the sale was booked, not as its saved quote was written. */
function readSale(): StudioDocument {
  const doc = readStudio();
  const date = studioDraft.originOf('date') === 'user' ? undefined : bookedJobOf(doc)?.start_date;
  return { ...doc, ...priceOfBooked(doc), date: date ?? doc.date };
}

const goToPrice = () => focusUnpricedRow(studioQuote);

export const printFromQsmStudio = studioCommand(
  'printFromQsmStudio',
  async (docType: DocType = 'quote', shareMode: ShareMode = '') => {
    takeChangesOfJob(docType === 'statement');
    if (!hasValidTotal(readStudio())) return;
    if (!(await offersPrice({ ...readStudio(), docType }, goToPrice))) return;
    const doc = docType === 'quote' ? readQuoteToSend() : { ...readSale(), title: titleThatHolds() };
    if (doc.client && hasDetails(doc) && !clientQuestion()) void saveQsmClientToCrm();
    const request = requestOf(doc, `${doc.client} ${docTypeName(docType)}`.trim());
    const saved = findSavedQuote(studioDraft.get().vaultId);
    const job = findLiveEvent(doc.eventId);
    const quote = saved
      ? { ...request, docType, quoteNo: vaultDataOf(saved).quoteNo }
      : numbered({ ...request, docType }, job);
    const source = docType === 'quote' ? (saved ?? job) : job;
    await renderPrintableQuoteWindow({ ...quote, shareMode }, source && [source]);
  },
);

export const copyFromQsmStudioKakao = studioCommand(
  'copyFromQsmStudioKakao',
  async (button: HTMLElement | null = document.getElementById('btn-qsm-copy-kakao')) => {
    takeChangesOfJob(false);
    if (!hasValidTotal(readStudio())) return;
    if (!(await offersPrice(readStudio(), goToPrice))) return;
    const { received, closings } = settledOf(jobOf(readStudio()));
    const asksForRest = (received || closings.length) && !isRevised(readStudio());
    const booked = asksForRest ? priceOfBooked(readStudio()) : {};
    const doc = { ...readQuoteToSend(), ...booked };
    const request = requestOf(doc, '견적 및 거래명세 안내');
    const text = buildQuoteShareText({ ...request, ...settledOf(jobOf(doc)) });
    await copyWithFeedback(text, {
      button,
      flash: '✅ 카톡 복사완료!',
      toast: '💬 견적·거래명세 안내문이 복사되었습니다! 카카오톡이나 문자에 Ctrl+V로 붙여넣으세요.',
    });
  },
);

export const copyFromQsmStudioTax = studioCommand(
  'copyFromQsmStudioTax',
  async (button: HTMLElement | null = document.getElementById('btn-qsm-copy-tax')) => {
    takeChangesOfJob(true);
    if (!hasValidTotal(readStudio())) return;
    const doc = readSale();
    void saveQsmClientToCrm();
    const summary = summarizeItems(doc.items, doc.title || '간판/시공 외');
    await copyWithFeedback(
      buildTaxInvoiceText(
        doc,
        ['작성일자', doc.date],
        ['품목명', summary],
        pricedForInvoice(jobOf(doc), doc.priced),
      ),
      {
        button,
        flash: '✅ 세금정보 복사완료!',
        toast: '🏛️ 홈택스 전자세금계산서 발행용 사업자·공급가·세액 정보가 복사되었습니다!',
      },
    );
  },
);
