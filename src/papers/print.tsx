/** Builds a quote or transaction statement from a plain request, and shows or shares it. */

import { getClientDirectoryMap } from '../books/party/directory';
import { getQuoteSupplierConfig } from '../books/profile';
import {
  buildQuoteDocument,
  type DocType,
  fileNameOf,
  type PrintableQuoteRequest,
} from '../books/quotes/document';
import { freeQuoteNumber } from '../books/quotes/numbers';
import { themesCss } from '../books/quotes/themes';
import { command } from '../core/command';
import { dropLastingToast, showToast } from '../core/toast';
import { copyHtmlAsKakaoImage } from '../output/share-image';
import { shareHtmlAsKakaoPdf } from '../output/share-pdf';
import { resolvePreferredQuoteVatModeForClient } from '../smartinput/history/preferred-vat';
import { documentHtml, lastDocument, renderDocumentControls, showDocument, shownDocument } from '../ui';
import { LiveControls } from './live-controls';
import { offersPrice } from './price';
import { QuoteSheet } from './sheet';
import sheetCss from './sheet.css?inline';

export const PRINT_PURPOSE = '견적서·거래명세서 양식 인쇄/PDF 열람';

const documentOf = (request: PrintableQuoteRequest) =>
  buildQuoteDocument(request, {
    profile: getQuoteSupplierConfig(),
    known: getClientDirectoryMap().get(request.client?.trim() ?? ''),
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
  /** What its job would be printed as now. */
  present?: (() => PrintableQuoteRequest | undefined) | undefined;
}
let lastShown: ShownPaper | undefined;

/** Not guarded by the finance right: a caller asks for it where it must. */
export const renderPrintableQuoteWindow = command(
  'renderPrintableQuoteWindow',
  async (request: PrintableQuoteRequest = {}, present?: ShownPaper['present']): Promise<void> => {
    if (request.docType !== 'statement' && !offersPrice(request)) return;
    const { doc, html, fileName } = buildQuotePage(request);
    Object.assign(globalThis, { _lastPrintableQuoteOpts: request });
    if (request.shareMode === 'kakao_pdf' || request.shareMode === 'image') {
      lastDocument.set({ html, title: fileName });
      await (request.shareMode === 'image' ? copyHtmlAsKakaoImage : shareHtmlAsKakaoPdf)(html, fileName);
      return;
    }
    lastShown = { request, html, present };
    /** What the user has turned the paper into, it is also saved as and built again as. */
    const takeType = (docType: DocType) => {
      const shown = shownDocument.get();
      if (shown?.html !== html) return;
      lastShown = { ...lastShown, request: { ...request, docType }, html };
      shownDocument.set({ ...shown, title: fileNameOf(doc, docType) });
    };
    showDocument({
      html,
      title: fileName,
      hasSidebar: true,
      onLoad: (page) =>
        renderDocumentControls(page, <LiveControls page={page} doc={doc} onTypeChange={takeType} />),
    });
  },
);

export const isQuoteShown = () => !!lastShown && shownDocument.get()?.html === lastShown.html;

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
  const present = isQuoteShown() && lastShown?.present?.();
  const totalOf = (request: PrintableQuoteRequest) => documentOf(request).priced.grandTotal;
  if (!present || totalOf(present) === totalOf(lastShown!.request)) return;
  lastShown!.present = undefined;
  sayPaperIsOutdated();
}

/** Builds the quote in the viewer again, with the profile as it is now. Another document there stays. */
export async function rebuildShownQuote(): Promise<void> {
  if (isQuoteShown()) await renderPrintableQuoteWindow(lastShown!.request, lastShown!.present);
}
