/** Any document as an A4 PDF: through the host, else the converter, else the print dialog. */
import { command } from '../core/command';
import { hostBridge } from '../core/host';
import { showToast } from '../core/toast';
import { today } from '../core/values/dates';
import { mayShownDocumentGoOut, offerDownload } from '../ui';
import { convertInPage, convertToPdf, ensureHtml2PdfLib } from './converter';
import { isLandscape, pdfName } from './names';
import { currentDocument, openInAppPrintableViewer } from './viewer';

export const PDF_TYPE = 'application/pdf';

export interface ExportOptions {
  /** Left out, the document's page rule decides. */
  landscape?: boolean;
  /** Answers the PDF's data, or null, and saves nothing. */
  returnBlob?: boolean;
}

async function attempt(convert: () => Promise<Blob>): Promise<Blob | null> {
  if (!(await ensureHtml2PdfLib())) return null;
  try {
    return await convert();
  } catch (error) {
    console.warn('PDF conversion failed:', error);
    return null;
  }
}

function offerPrintDialog(html: string, name: string): void {
  openInAppPrintableViewer(html, name, {
    print: true,
    // The print dialog proposes the title as the file's name.
    onLoad(doc) {
      doc.title = name;
    },
  });
  showToast('🖨️ 인쇄 창에서 대상을 [PDF로 저장]으로 선택해 저장하세요.', 'info');
}

async function exportPdf(
  html: string,
  fileName?: string,
  options?: { landscape?: boolean },
): Promise<boolean>;
async function exportPdf(
  html: string,
  fileName: string,
  options: ExportOptions,
): Promise<Blob | boolean | null>;
async function exportPdf(html: string, fileName = '문서', options: ExportOptions = {}) {
  const name = pdfName(fileName);
  const landscape = isLandscape(html, options.landscape);
  const save = hostBridge()?.saveHtmlAsPdf;
  if (save && !options.returnBlob) {
    const reply = await save({ html, fileName: name, landscape, openAfterSave: true });
    if (reply.ok) showToast(`📥 PDF 파일 저장 완료! (${reply.filePath})`, 'success');
    else if (!reply.canceled) showToast(`PDF 저장 오류: ${reply.error || '알 수 없는 오류'}`, 'error');
    return reply.ok;
  }

  showToast('⏳ 고화질 A4 PDF 문서를 생성하고 있습니다...', 'info');
  const pdf = await attempt(() => convertToPdf(html, landscape));
  if (options.returnBlob) return pdf;
  if (pdf) {
    offerDownload(`${name}.pdf`, pdf, PDF_TYPE);
    showToast(`📥 [${name}.pdf] 저장이 완료되었습니다!`, 'success');
    return true;
  }

  showToast('⏳ PDF 문서를 생성하고 있습니다...', 'info');
  const plainPdf = await attempt(() => convertInPage(html, landscape));
  if (plainPdf) {
    offerDownload(`${name}.pdf`, plainPdf, PDF_TYPE);
    showToast(`📥 [${name}.pdf] 다운로드가 완료되었습니다!`, 'success');
  } else offerPrintDialog(html, name);
  return true;
}

/** False when the user cancelled or the host failed; it tells the user the outcome itself. */
export const exportErpHtmlToPdf = command('exportErpHtmlToPdf', exportPdf);

export const downloadCurrentInAppViewerPdf = command('downloadCurrentInAppViewerPdf', async () => {
  if (!(await mayShownDocumentGoOut())) return;
  const { html, title } = currentDocument();
  if (html) await exportErpHtmlToPdf(html, title || `장부보고서_${today()}`);
  else showToast('저장할 문서 내용을 찾을 수 없습니다.', 'warn');
});
