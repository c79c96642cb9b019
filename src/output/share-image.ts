/** A document as a picture, which a chat shows without anybody opening a file. */
import { command } from '../core/command';
import { readFileAsDataUrl } from '../core/device/images';
import { hostBridge } from '../core/host';
import { showToast } from '../core/toast';
import { watchDesk } from '../core/user/desk';
import { mayShownDocumentGoOut, offerDownload } from '../ui';
import { convertToPng, ensureHtml2PdfLib } from './converter';
import { showMobileKakaoShareSheet } from './handover';
import { isLandscape, shareTitle } from './names';
import { canShareFile, isPhoneLike, shareFile } from './system-share';
import { extractCurrentViewerCleanHtml } from './viewer';

/** The host's capture ends here, however long the document is. */
const HOST_CAPTURE_HEIGHT = 4200;

/**
 * Answers false alike for a missing host, a host without this method, a refusal and an exception,
 * so `makePicture` can go on to draw the picture in the page. A capture that reaches the height
 * limit still counts as a success; the user is only warned and pointed to the PDF.
 */
async function captureByHost(html: string, landscape: boolean): Promise<boolean> {
  try {
    const reply = await hostBridge()?.copyHtmlAsImageClipboard?.({ html, landscape });
    if (reply?.ok && reply.height >= HOST_CAPTURE_HEIGHT)
      showToast('문서가 길어 이미지에는 앞부분만 담겼습니다. 전체 내용은 PDF로 보내 주세요.', 'warn');
    return reply?.ok ?? false;
  } catch (error) {
    console.warn('The host could not capture the document:', error);
    return false;
  }
}

/** False when neither the host's clipboard nor the browser's took it. */
export async function copyPng(png: Blob): Promise<boolean> {
  // The optional call skips its argument too, so the picture is turned into a data URL only where
  // the host has this method.
  const byHost = async () => (await hostBridge()?.copyImageClipboard?.(await readFileAsDataUrl(png)))?.ok;
  const byBrowser = async () => {
    // Browsers leave `navigator.clipboard` out on a page that came over plain HTTP.
    if (!navigator.clipboard?.write) return false;
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]);
    return true;
  };
  for (const copy of [byHost, byBrowser]) {
    // The handler answers undefined, so a copy that throws counts as refused and the next one gets
    // its turn. Without it a failing host would keep the browser from being tried.
    if (await copy().catch((error) => console.warn('The clipboard refused the picture:', error))) return true;
  }
  return false;
}

/** The host's capture goes straight to the clipboard; without it the page draws the picture for `deliver`. */
export async function makePicture<Delivered extends string>(
  html: string,
  landscape: boolean,
  deliver: (png: Blob) => Promise<Delivered>,
): Promise<Delivered | 'captured' | 'noConverter' | 'failed'> {
  if (await captureByHost(html, landscape)) return 'captured';
  if (!(await ensureHtml2PdfLib())) return 'noConverter';
  try {
    // The `await` is needed: without it a rejection from `deliver` would bypass this `catch` and
    // reach the caller.
    return await deliver(await convertToPng(html, landscape));
  } catch (error) {
    console.warn('Making the picture failed:', error);
    return 'failed';
  }
}

/**
 * 'downloaded' has no entry because `sharePicture` builds its text from the file's name, and
 * 'noConverter' and 'cancelled' return before the lookup. A new outcome needs an entry here or a
 * branch there.
 */
type Wording = Record<
  'started' | 'captured' | 'shared' | 'coverMsg' | 'offered' | 'copied' | 'failed',
  string
>;

async function handOver(png: Blob, title: string, coverMsg: string) {
  const file = new File([png], `${title}.png`, { type: 'image/png' });
  if (isPhoneLike()) {
    // A device that can't share files is treated like a failed attempt: both lead to the sheet,
    // where the next tap is a fresh user gesture. 'shared' and 'cancelled' go back as they are, so
    // no sheet opens after a cancel.
    const outcome = canShareFile(file) ? await shareFile(file, title) : 'failed';
    if (outcome !== 'failed') return outcome;
    showMobileKakaoShareSheet({ blob: png, file, fileName: file.name, kind: 'image', coverMsg });
    return 'offered';
  }
  if (await copyPng(png)) return 'copied';
  offerDownload(file.name, png, file.type);
  return 'downloaded';
}

async function sharePicture(html: string, title: string, landscape: boolean, wording: Wording) {
  showToast(wording.started, 'info');
  // Taken before the slow conversion. If the desk has changed by the time the page has drawn the
  // picture, it is dropped as 'cancelled', without a message.
  const isSameDesk = watchDesk();
  const outcome = await makePicture(html, landscape, async (png) =>
    isSameDesk() ? handOver(png, title, wording.coverMsg) : 'cancelled',
  );
  if (outcome === 'noConverter')
    return showToast('이미지 변환 라이브러리를 불러오지 못했습니다. 인터넷 연결을 확인해주세요.', 'warn');
  if (outcome === 'cancelled') return false;
  const text = outcome === 'downloaded' ? `🖼️ [${title}.png] 이미지 저장 완료!` : wording[outcome];
  showToast(text, outcome === 'failed' ? 'warn' : 'success');
  return outcome !== 'failed';
}

/** True when the picture was handed over; it tells the user the outcome itself. */
export const copyHtmlAsKakaoImage = command(
  'copyHtmlAsKakaoImage',
  async (
    text: string,
    fileName: string = '문서',
    options: { landscape?: boolean } = {},
  ): Promise<boolean | void> => {
    const html = text?.trim();
    if (!html) return showToast('이미지로 복사할 문서 내용을 찾을 수 없습니다.', 'warn');
    const title = shareTitle(fileName);
    return sharePicture(html, title, isLandscape(html, options.landscape), {
      started: '🖼️ 원본 디자인 그대로 고화질 이미지를 복사하고 있습니다...',
      captured: `🖼️ [${title}] 원본 고화질 이미지 복사 완료! 카톡방에서 Ctrl+V → 엔터로 바로 전송하세요!`,
      shared: '🖼️ 고화질 이미지 공유 완료!',
      coverMsg: `[${title}] 이미지 전달드립니다.`,
      offered: '🖼️ 고화질 이미지 준비 완료! 아래 버튼으로 카톡에 바로 보내세요!',
      copied: `🖼️ [${title}] 고화질 이미지 복사 완료! 카톡방에서 Ctrl+V로 바로 전송하세요!`,
      failed: '이미지 복사 중 오류가 발생했습니다.',
    });
  },
);

export const shareCurrentInAppViewerImage = command('shareCurrentInAppViewerImage', async () => {
  // Has to come before the document is read: the user's answer may change the sheet, for example
  // by correcting its total, and the picture must show the result.
  if (!(await mayShownDocumentGoOut())) return;
  const { html, safeTitle } = extractCurrentViewerCleanHtml();
  if (!html) return showToast('이미지로 저장할 문서를 찾을 수 없습니다.', 'warn');
  await sharePicture(html, safeTitle, isLandscape(html), {
    started: '🖼️ 원본 디자인 그대로 고화질 A4 이미지를 생성하고 있습니다...',
    captured:
      '🖼️ 원본 고화질 문서 이미지가 클립보드에 복사되었습니다! 카톡 대화방에서 Ctrl+V로 바로 붙여넣으세요!',
    shared: '✅ 고화질 견적서 이미지 공유 완료!',
    coverMsg: `[${safeTitle}] 전달드립니다.`,
    offered: '🖼️ 이미지 준비 완료! 아래 버튼으로 카카오톡에 바로 보내세요!',
    copied: '🖼️ 고화질 문서 이미지가 클립보드에 복사되었습니다! 카톡 대화방에서 Ctrl+V로 바로 붙여넣으세요!',
    failed: '이미지 변환 중 오류가 발생했습니다. PDF 저장을 이용해 주세요.',
  });
});
