/** Opening, saving and copying an attachment, of the event that is being edited or of a stored one. */

import type { AttachedFile, Failure, Outcome } from '../../../main/channels';
import { isImageAttachment } from '../../books/attachment';
import { command } from '../../core/command';
import { getEventQuoteData } from '../../core/data/quote-data';
import { findRow } from '../../core/data/rows';
import { isWebAddress, readFileAsDataUrl } from '../../core/device/images';
import { fetchWithTimeout } from '../../core/fetch';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import type { QuoteAttachment } from '../../core/types';
import { copyImageDataToClipboard, saveImageDataToFile } from '../../images/copy-save';
import { openImageLightbox } from '../../images/lightbox';
import { offerDownload } from '../../ui';
import { eventDraft } from '../event-modal/draft';

/**
 * Without an event id the files are those of the form being edited, which may not be stored yet.
 */
const attachmentsOf = (eventId?: string | null): readonly QuoteAttachment[] =>
  eventId ? getEventQuoteData(findRow('cal_events', eventId)).files : eventDraft.get().quoteFiles;

/**
 * The index counts in the full list, pictures and other files together. One past the end gives
 * null, and the commands below then do nothing.
 */
const getTargetQuoteAttachment = command(
  'getTargetQuoteAttachment',
  (index: number, eventId?: string | null) => attachmentsOf(eventId)[index] ?? null,
);

/** A command on one attachment. Its click doesn't reach the card that the button lies in. */
const attachmentCommand = (
  name: string,
  act: (file: QuoteAttachment, all: readonly QuoteAttachment[]) => unknown,
) =>
  command(name, async (index: number, eventId?: string | null, click?: Event): Promise<void> => {
    // Optional, because thumbnails call these commands without a click event.
    click?.preventDefault();
    click?.stopPropagation();
    const file = getTargetQuoteAttachment(index, eventId);
    if (file) await act(file, attachmentsOf(eventId));
  });

/**
 * Failures come back as undefined, whether the server refused or the network broke, so that
 * callers have one case to handle. It reads a data URL as well as a web address, since fetch takes
 * both.
 */
async function fetchContent(source: string): Promise<Blob | undefined> {
  try {
    const response = await fetchWithTimeout(source, {}, 300_000);
    return response.ok ? await response.blob() : undefined;
  } catch (error) {
    console.warn('Attachment not fetched:', error);
    return undefined;
  }
}

const NOT_FETCHED = '클라우드에서 파일을 내려받지 못했습니다. 인터넷 연결을 확인해 주세요.';

/** The host takes a file's bytes or its path on this PC; a large file lies in the cloud's storage. */
async function handToHost<Reply extends Outcome>(
  { name, dataUrl, localPath }: QuoteAttachment,
  ask: (file: AttachedFile) => Promise<Reply>,
): Promise<Reply | Failure> {
  // Embedded bytes or a bare path can go to the host as they are; only a web address has to be
  // fetched first.
  if (!dataUrl || !isWebAddress(dataUrl)) return ask({ name, dataUrl, localPath });
  const content = await fetchContent(dataUrl);
  if (content) return ask({ name, dataUrl: await readFileAsDataUrl(content), localPath });
  // The download failed, so the copy on this PC is the last resort, this time without the address.
  const reply = localPath ? await ask({ name, localPath }) : undefined;
  // A success or the user's cancel stands. Any other reply gives way to the download error, which
  // also covers a file without a local path.
  return reply && (reply.ok || reply.canceled) ? reply : { ok: false, error: NOT_FETCHED };
}

/**
 * Stands in for the host when the app runs in a browser. A file known only by its local path can't
 * be reached from there, and the user is told so.
 */
async function download({ name, dataUrl }: QuoteAttachment, fallbackName: string) {
  if (!dataUrl) {
    return showToast('브라우저 모드에서는 원본 PC에 저장된 로컬 경로 파일을 직접 열 수 없습니다.', 'warn');
  }
  const content = await fetchContent(dataUrl);
  if (!content) return showToast(`파일 열기 오류: ${NOT_FETCHED}`, 'error');
  offerDownload(name || fallbackName, content, 'application/octet-stream');
  showToast(`💾 '${name || fallbackName}' 파일 다운로드를 시작합니다.`, 'info');
}

/**
 * A picture opens in the lightbox together with the event's other pictures; any other file goes to
 * the host, or is downloaded where there is none.
 */
export const openQuoteAttachmentAt = attachmentCommand('openQuoteAttachmentAt', async (file, all) => {
  const { name } = file;
  if (isImageAttachment(file)) {
    // The lightbox counts pictures only, so the position is worked out again: of a PDF and two
    // pictures, the file at index 2 opens at position 1.
    const pictures = all.filter(isImageAttachment);
    const sources = pictures.map((picture) => picture.dataUrl!);
    return openImageLightbox(sources, name || '견적서 첨부 이미지', pictures.indexOf(file));
  }
  const open = hostBridge()?.openAttachedFile;
  if (!open) return download(file, '견적서_첨부파일');
  const reply = await handToHost(file, open);
  // A success can also mean that only the folder was shown, so this case has to be tested before
  // the plain one.
  if (reply.ok && reply.isRevealed) {
    showToast(`'${name}' 파일은 프로그램이나 스크립트여서 실행하지 않고 폴더만 열었습니다.`, 'warn');
  } else if (reply.ok) showToast(`📂 '${name}' 파일을 열었습니다.`, 'info');
  else if (!reply.canceled)
    showToast(`파일 열기 오류: ${reply.error || '파일을 찾을 수 없습니다.'}`, 'error');
});

/**
 * Pictures take the image path also when there is a host. A picture without a name is numbered by
 * its place among all the files, so the third file becomes 견적서_이미지_3.jpg.
 */
export const saveQuoteAttachmentAt = attachmentCommand('saveQuoteAttachmentAt', async (file, all) => {
  const { name, dataUrl } = file;
  if (isImageAttachment(file)) {
    return saveImageDataToFile(dataUrl, name || `견적서_이미지_${all.indexOf(file) + 1}.jpg`);
  }
  const save = hostBridge()?.saveAttachedFile;
  if (!save) return download(file, '견적서_파일');
  // A cancelled dialog is neither a success nor an error, and ends without a message.
  const reply = await handToHost(file, save);
  if (reply.ok) showToast(`💾 파일이 저장되었습니다: ${reply.filePath}`, 'success');
  else if (!reply.canceled)
    showToast(`파일 저장 오류: ${reply.error || '파일을 찾을 수 없습니다.'}`, 'error');
});

/**
 * Does nothing for a file that isn't a picture.
 */
export const copyQuoteAttachmentAt = attachmentCommand(
  'copyQuoteAttachmentAt',
  (file) => isImageAttachment(file) && copyImageDataToClipboard(file.dataUrl),
);
