/** Opening, saving and copying an attachment, of the event that is being edited or of a stored one. */
import { eventDraft } from '../../calendar/event-modal/draft';
import { command } from '../../core/command';
import { hostBridge } from '../../core/host';
import { getEventQuoteData } from '../../core/quote-data';
import { findRow } from '../../core/rows';
import { showToast } from '../../core/toast';
import type { QuoteAttachment } from '../../core/types';
import { copyImageDataToClipboard, saveImageDataToFile } from '../../images/copy-save';
import { openImageLightbox } from '../../images/lightbox';
import { offerDownload } from '../../ui';
import { isImageAttachment } from './attachment';

/**
 * Without an event id the attachments are those of the form being edited, including ones not yet
 * saved.
 */
const attachmentsOf = (eventId?: string | null): readonly QuoteAttachment[] =>
  eventId ? getEventQuoteData(findRow('cal_events', eventId)).files : eventDraft.get().quoteFiles;

/**
 * An index outside the list gives null, which the commands below take as nothing to do.
 */
export const getTargetQuoteAttachment = command(
  'getTargetQuoteAttachment',
  (index: number, eventId?: string | null) => attachmentsOf(eventId)[index] ?? null,
);

/** A command on one attachment. Its click doesn't reach the card that the button lies in. */
const attachmentCommand = (
  name: string,
  act: (file: QuoteAttachment, all: readonly QuoteAttachment[]) => unknown,
) =>
  command(name, async (index: number, eventId?: string | null, click?: Event): Promise<void> => {
    // The event is optional, so the commands can also be called from code without a click. Act
    // gets the whole list as well, because opening a picture also needs the others.
    click?.preventDefault();
    click?.stopPropagation();
    const file = getTargetQuoteAttachment(index, eventId);
    if (file) await act(file, attachmentsOf(eventId));
  });

/**
 * The browser's way of handing over a file, used when the host gives no reply. An attachment
 * without a dataUrl has no content here, only a path that a page can't open.
 */
async function download({ name, dataUrl }: QuoteAttachment, fallbackName: string) {
  if (!dataUrl) {
    return showToast('브라우저 모드에서는 원본 PC에 저장된 로컬 경로 파일을 직접 열 수 없습니다.', 'warn');
  }
  // A rejected fetch becomes undefined, so it ends in the same message as a bad response.
  const response = await fetch(dataUrl).catch(() => undefined);
  if (!response?.ok) return showToast('파일 열기 오류: 파일을 찾을 수 없습니다.', 'error');
  offerDownload(name || fallbackName, await response.blob(), 'application/octet-stream');
  showToast(`💾 '${name || fallbackName}' 파일 다운로드를 시작합니다.`, 'info');
}

export const openQuoteAttachmentAt = attachmentCommand('openQuoteAttachmentAt', async (file, all) => {
  const { name, dataUrl, localPath } = file;
  if (isImageAttachment(file)) {
    // The lightbox gets the pictures alone, and so the position is counted among them: after a PDF
    // and one picture, the second picture is at 1, not 2.
    const pictures = all.filter(isImageAttachment);
    const sources = pictures.map((picture) => picture.dataUrl!);
    return openImageLightbox(sources, name || '견적서 첨부 이미지', pictures.indexOf(file));
  }
  // Without a host, or with one that lacks this method, the chain gives undefined and the file is
  // downloaded instead. A canceled reply shows no message, since the user chose it.
  const reply = await hostBridge()?.openAttachedFile?.({ name, dataUrl, localPath });
  if (!reply) await download(file, '견적서_첨부파일');
  else if (reply.ok) showToast(`📂 '${name}' 파일을 열었습니다.`, 'info');
  else if (!reply.canceled)
    showToast(`파일 열기 오류: ${reply.error || '파일을 찾을 수 없습니다.'}`, 'error');
});

export const saveQuoteAttachmentAt = attachmentCommand('saveQuoteAttachmentAt', async (file, all) => {
  const { name, dataUrl, localPath } = file;
  if (isImageAttachment(file)) {
    return saveImageDataToFile(dataUrl, name || `견적서_이미지_${all.indexOf(file) + 1}.jpg`);
  }
  // Follows the same three outcomes as opening, but success names the path that the host reports.
  const reply = await hostBridge()?.saveAttachedFile?.({ name, dataUrl, localPath });
  if (!reply) await download(file, '견적서_파일');
  else if (reply.ok) showToast(`💾 파일이 저장되었습니다: ${reply.filePath}`, 'success');
  else if (!reply.canceled)
    showToast(`파일 저장 오류: ${reply.error || '파일을 찾을 수 없습니다.'}`, 'error');
});

/**
 * For anything but a picture this does nothing and shows no message.
 */
export const copyQuoteAttachmentAt = attachmentCommand(
  'copyQuoteAttachmentAt',
  (file) => isImageAttachment(file) && copyImageDataToClipboard(file.dataUrl),
);
