/** Hands a document to the messenger as a PDF, by the best way that this device has. */
import { command } from '../core/command';
import { hostBridge } from '../core/host';
import { showToast } from '../core/toast';
import { watchDesk } from '../core/user/desk';
import { copyTextSafe, mayShownDocumentGoOut, offerDownload } from '../ui';
import { showKakaoPdfDragCard, showMobileKakaoShareSheet } from './handover';
import { isLandscape, shareTitle } from './names';
import { exportErpHtmlToPdf, PDF_TYPE } from './pdf';
import { canShareFile, isPhoneLike, shareFile } from './system-share';
import { extractCurrentViewerCleanHtml } from './viewer';

interface Share {
  html: string;
  title: string;
  landscape: boolean;
  coverMsg: string;
  /** Whether whoever wanted it still works here: the next user is shown no paper of the last one's. */
  isSameDesk: () => boolean;
}

/**
 * True means that the matter is settled and no other way is tried; false sends
 * `shareHtmlAsKakaoPdf` on to saving or to the browser. False covers a host without this method, a
 * refusal, an exception, and a reply without a file path, which the card can't do without.
 */
async function shareByDragCard({ html, title, landscape, coverMsg, isSameDesk }: Share): Promise<boolean> {
  const write = hostBridge()?.shareHtmlAsPdfClipboard;
  if (!write) return false;
  showToast('⏳ 고화질 A4 PDF를 생성하고 있습니다...', 'info');
  try {
    const reply = await write({ html, fileName: title, landscape });
    // After a change of user, true ends the share here: no card, no message and no second attempt.
    if (!isSameDesk()) return true;
    if (!reply.ok && reply.error) showToast(`PDF 변환 오류: ${reply.error}`, 'warn');
    if (!reply.ok || !reply.filePath) return false;
    const fileName = reply.fileName || `${title}.pdf`;
    showKakaoPdfDragCard({ filePath: reply.filePath, fileName, coverMsg, html, landscape });
    showToast(`💬 [${fileName}] 생성 완료! 우측 하단 노란 박스를 카톡방에 끌어다 놓으세요!`, 'success');
    return true;
  } catch (error) {
    console.warn('The host could not share the PDF:', error);
    return false;
  }
}

async function shareBySaving({ html, title, landscape, coverMsg }: Share): Promise<boolean> {
  // The export has already told the user about a cancel or an error, so nothing is added and the
  // message isn't copied.
  if (!(await exportErpHtmlToPdf(html, title, { landscape }))) return false;
  showToast(
    (await copyTextSafe(coverMsg))
      ? '📤 PDF 저장 + 카톡 안내문구 복사 완료! 저장된 PDF를 카톡방에 끌어다 놓고 Ctrl+V 하세요.'
      : '📤 PDF 저장 완료! 저장된 PDF를 카톡방에 끌어다 놓으세요.',
    'success',
  );
  return true;
}

async function shareFromBrowser({ html, title, landscape, coverMsg, isSameDesk }: Share): Promise<boolean> {
  // With `returnBlob` nothing is saved, and the answer is null when the converter is missing or
  // fails.
  const blob = await exportErpHtmlToPdf(html, title, { landscape, returnBlob: true });
  if (!isSameDesk()) return false;
  // Without data the export runs again in its saving form, which can still fall back on the
  // in-page conversion and at last on the print dialog.
  if (!(blob instanceof Blob)) return exportErpHtmlToPdf(html, title, { landscape });
  const fileName = `${title}.pdf`;
  const file = new File([blob], fileName, { type: PDF_TYPE });
  // `html` and `landscape` go along so that the sheet can offer to send the document as a picture
  // instead.
  function offerSheet(toast: string) {
    showMobileKakaoShareSheet({ blob: file, file, fileName, kind: 'pdf', coverMsg, html, landscape });
    showToast(toast, 'success');
  }

  // Asked before `isPhoneLike`, so a desktop browser that can share files gets the dialog as well.
  // A failed attempt leads to the sheet, whose button gives the new tap that sharing needs.
  if (canShareFile(file)) {
    const outcome = await shareFile(file, title, coverMsg);
    if (outcome === 'cancelled') return false;
    if (outcome === 'shared') showToast('💬 카카오톡 PDF 공유가 완료되었습니다!', 'success');
    else offerSheet('💬 PDF 준비 완료! 아래 노란 버튼을 눌러 카카오톡으로 바로 보내세요!');
  } else if (isPhoneLike()) offerSheet('💬 PDF 준비 완료! 아래 버튼으로 공유하거나 저장하세요.');
  else {
    offerDownload(fileName, blob, PDF_TYPE);
    await copyTextSafe(coverMsg);
    showToast(`📥 [${fileName}] 저장 완료! 카톡 대화방에 파일을 끌어다 놓고 전송하세요.`, 'success');
  }
  return true;
}

/** True when the file was handed over; it tells the user the outcome itself. */
export const shareHtmlAsKakaoPdf = command(
  'shareHtmlAsKakaoPdf',
  async (
    text: string,
    fileName: string = '문서',
    options: { landscape?: boolean; coverMsg?: string } = {},
  ): Promise<boolean | void> => {
    const html = text?.trim();
    if (!html) return showToast('공유할 문서 내용을 찾을 수 없습니다.', 'warn');
    const title = shareTitle(fileName);
    const coverMsg =
      options.coverMsg ||
      `안녕하세요! [${title}] PDF 문서 전달드립니다. 확인 후 문의사항 있으시면 언제든 편하게 연락 주세요.`;
    const landscape = isLandscape(html, options.landscape);
    const share = { html, title, coverMsg, landscape, isSameDesk: watchDesk() };
    // The drag card is tried first. Only when it answers false does the host's ability to save
    // decide between the two remaining ways.
    if (await shareByDragCard(share)) return true;
    return hostBridge()?.saveHtmlAsPdf ? shareBySaving(share) : shareFromBrowser(share);
  },
);

export const shareCurrentInAppViewerPdf = command('shareCurrentInAppViewerPdf', async () => {
  if (!(await mayShownDocumentGoOut())) return undefined;
  const { html, safeTitle } = extractCurrentViewerCleanHtml();
  // An empty document gets its warning in there. No orientation is passed, so the document's page
  // rule decides.
  return shareHtmlAsKakaoPdf(html, safeTitle);
});
