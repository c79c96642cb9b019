/** Builds a quote or transaction statement from a plain request, and shows or shares it. */

import { findDirectoryEntry } from '../books/party/directory';
import { getQuoteSupplierConfig } from '../books/profile';
import {
  buildQuoteDocument,
  type DocType,
  fileNameOf,
  type PrintableQuoteRequest,
} from '../books/quotes/document';
import { priceEventDocument } from '../books/quotes/event-quote';
import { freeQuoteNumber } from '../books/quotes/numbers';
import { settledOf } from '../books/quotes/share-text';
import { themesCss } from '../books/quotes/themes';
import { lastDayOfWork } from '../books/recurrence';
import { sumOf } from '../books/rules/amounts';
import { isOffer, isSavedQuoteVaultEvent } from '../books/rules/classify';
import { stillToInvoice } from '../books/rules/issued-papers';
import { getEventMoney, sumOfClosings } from '../books/rules/ledger/details';
import { command } from '../core/command';
import { getEventQuoteData } from '../core/data/quote-data';
import { findRow } from '../core/data/rows';
import { dropLastingToast, showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { holds } from '../core/user/desk';
import { today } from '../core/values/dates';
import { formatWon } from '../core/values/money';
import { copyHtmlAsKakaoImage } from '../output/share-image';
import { shareHtmlAsKakaoPdf } from '../output/share-pdf';
import { resolvePreferredQuoteVatModeForClient } from '../smartinput/history/preferred-vat';
import {
  documentHtml,
  lastDocument,
  observable,
  renderDocumentControls,
  showDocument,
  shownDocument,
} from '../ui';
import { LiveControls } from './live-controls';
import { haveSumsAgreed } from './live-sums';
import { offersPrice } from './price';
import { QuoteSheet } from './sheet';
import sheetCss from './sheet.css?inline';

export const PRINT_PURPOSE = '견적서·거래명세서 양식 인쇄/PDF 열람';

const documentOf = (request: PrintableQuoteRequest) =>
  buildQuoteDocument(request, {
    profile: getQuoteSupplierConfig(),
    known: findDirectoryEntry(request.client?.trim() ?? ''),
    preferredVatMode: resolvePreferredQuoteVatModeForClient,
  });

/** The number for a quote that goes out for the first time. It belongs to whatever the quote was printed from. */
export const firstQuoteNumber = (request: PrintableQuoteRequest) =>
  freeQuoteNumber(documentOf(request).numbers.quote);

/** The complete page, for whoever mails or saves it instead of showing it. */
function buildQuotePage(request: PrintableQuoteRequest) {
  const doc = documentOf(request);
  const fileName = fileNameOf(doc, doc.type);
  const html = documentHtml(<QuoteSheet doc={doc} />, { title: fileName, css: sheetCss + themesCss() });
  return { doc, html, fileName };
}

interface ShownPaper {
  request: PrintableQuoteRequest;
  html: string;
  /** The jobs and saved quotes that it was made from, and what they came to then. */
  sources: readonly CalendarEvent[];
  price: number;
}
const lastShown = observable<ShownPaper | undefined>(undefined);
holds([lastShown.keep]);

const presentPriceOf = (sources: readonly CalendarEvent[]) =>
  sumOf(sources, ({ id }) => {
    const event = findRow('cal_events', id);
    return event && !event.is_deleted ? priceEventDocument(event).grandTotal : 0;
  });

/** The sale that a saved quote has become. */
function saleOfQuote(quote: CalendarEvent): CalendarEvent | undefined {
  if (!isSavedQuoteVaultEvent(quote)) return undefined;
  const job = findRow('cal_events', String(getEventQuoteData(quote)['linkedEventId'] ?? ''));
  return job && !job.is_deleted && !isOffer(job) && Number(job.amount) > 0 ? job : undefined;
}

/** What its client needn't pay any more. */
function settledFor(sources: readonly CalendarEvent[]): PrintableQuoteRequest['settled'] {
  const { received, closings } = settledOf(...sources);
  const sum = received + sumOfClosings(closings);
  return sum ? { name: closings[0] ? '이미 정산된 금액' : '입금하신 금액', sum } : undefined;
}

/** An invoice is written over what was sold, whatever was offered before. */
function toInvoice({ sources }: ShownPaper, total: number) {
  const [first] = sources;
  const sale = first && saleOfQuote(first);
  if (!sale)
    return stillToInvoice(
      sources.flatMap(({ id }) => findRow('cal_events', id) ?? []),
      total,
    );
  const money = getEventMoney(sale);
  return (
    stillToInvoice([sale], money.total) ??
    (money.total === total ? undefined : { ...money, note: '달력·장부에 등록된 금액' })
  );
}

/** A saved quote that is turned into a statement asks for what was offered. Its job may have got another price since. */
function tellOfBookedPrice({ sources: [quote], price }: ShownPaper): void {
  const booked = Number(quote && saleOfQuote(quote)?.amount);
  if (booked && booked !== price)
    showToast(
      `📅 달력·장부에 등록된 금액은 ${formatWon(booked)}입니다. 그 금액의 거래명세서는 달력의 일정에서 인쇄해 주세요.`,
      'warn',
    );
}

/** A booked job's price changes on its paper alone: the customer would read another sum than the ledger asks for. */
function tellOfBookedTotal({ sources, price }: ShownPaper, total: number): void {
  const isBooked = sources.length > 0 && sources.every((job) => Number(job.amount) > 0 && !isOffer(job));
  if (isBooked && total !== price)
    showToast(
      `📒 합계는 이 문서에서만 바뀌고, 장부의 금액은 ${formatWon(price)} 그대로입니다. 청구할 금액이 바뀌었으면 일정에서도 바꿔 주세요.`,
      'warn',
    );
}

/** Not guarded by the finance right: a caller asks for it where it must. */
export const renderPrintableQuoteWindow = command(
  'renderPrintableQuoteWindow',
  async (request: PrintableQuoteRequest = {}, sources: readonly CalendarEvent[] = []): Promise<void> => {
    if (!(await offersPrice(request))) return;
    const isUnfinished = sources.some((job) => !job.is_done && lastDayOfWork(job) > today());
    const settled = settledFor(sources);
    const { doc, html, fileName } = buildQuotePage({ ...request, isUnfinished, settled });
    Object.assign(globalThis, { _lastPrintableQuoteOpts: request });
    if (request.shareMode === 'kakao_pdf' || request.shareMode === 'image') {
      lastDocument.set({ html, title: fileName });
      await (request.shareMode === 'image' ? copyHtmlAsKakaoImage : shareHtmlAsKakaoPdf)(html, fileName);
      return;
    }
    lastShown.set({ request, html, sources, price: presentPriceOf(sources) });
    const priced = observable(doc.priced);
    /** What the user has turned the paper into, it is also saved as and built again as. */
    const takeType = (docType: DocType) => {
      const shown = shownDocument.get();
      if (shown?.html !== html) return;
      lastShown.set({ ...lastShown.get()!, request: { ...request, docType }, html });
      if (docType === 'statement') tellOfBookedPrice(lastShown.get()!);
      shownDocument.set({ ...shown, title: fileNameOf(doc, docType) });
    };
    showDocument({
      html,
      title: fileName,
      hasSidebar: true,
      mayGoOut: (page) => haveSumsAgreed(page, priced.get()),
      onLoad: (page) =>
        renderDocumentControls(
          page,
          <LiveControls
            page={page}
            doc={doc}
            priced={priced}
            onTypeChange={takeType}
            onTotalChange={(total) => tellOfBookedTotal(lastShown.get()!, total)}
            toInvoice={(total) => toInvoice(lastShown.get()!, total)}
          />,
        ),
    });
  },
);

export function quoteInViewer(): ShownPaper | undefined {
  const paper = lastShown.get();
  return shownDocument.get()?.html === paper?.html ? paper : undefined;
}

const OUTDATED =
  '📒 그 사이 장부가 바뀌어 열려 있는 문서와 다릅니다. 문서를 닫고 다시 열면 바뀐 금액으로 나옵니다.';

/** The user may have edited an open paper, so it stays when a colleague changes what is on it. */
export function sayPaperIsOutdated(): void {
  const html = shownDocument.get()?.html;
  showToast(OUTDATED, 'lasting');
  const stop = shownDocument.on((shown) => {
    if (shown?.html === html) return;
    stop();
    dropLastingToast(OUTDATED);
  });
}

export function tellOfChangedPrice(): void {
  const paper = quoteInViewer();
  const price = paper && presentPriceOf(paper.sources);
  if (!paper || price === paper.price) return;
  lastShown.patch({ price });
  sayPaperIsOutdated();
}

/** Builds the quote in the viewer again, with the profile as it is now. Another document there stays. */
export async function rebuildShownQuote(): Promise<void> {
  const paper = quoteInViewer();
  if (paper) await renderPrintableQuoteWindow(paper.request, paper.sources);
}
