/** Files and pictures that are kept with a quote. They travel inside the event's row, so they are kept small. */

import { loadImage, readFileAsDataUrl } from '../core/device/images';
import { hostBridge } from '../core/host';
import { isImageSourceUrl } from '../core/sync/merge/image-sources';
import type { QuoteAttachment } from '../core/types';
import { compressImageToDataUrl } from '../core/values/compress';

/** A larger file is kept by its path on this PC alone. */
const MAX_INLINE_BYTES = 4.5 * 1024 * 1024;
const IMAGE_EXTENSION = /^\.(png|jpe?g|gif|webp|bmp)$/;

export const ATTACHABLE_TYPES =
  'image/*,.pdf,.xlsx,.xls,.csv,.hwp,.hwpx,.doc,.docx,.ppt,.pptx,.txt,.zip,.ai,.psd';

/** A picture that has its content here. */
export const isImageAttachment = ({ type, dataUrl }: QuoteAttachment) =>
  !!dataUrl && (type === 'image' || isImageSourceUrl(dataUrl));

export const newAttachmentId = () => `qf_${Date.now()}_${Math.random().toString(36).slice(2, 6)}`;

/** Empty when it can't be read: the compression returns such a picture as it is. */
async function readPicture(file: File): Promise<string> {
  try {
    const picture = await compressImageToDataUrl(file, 1440, 0.86);
    await loadImage(picture);
    return picture;
  } catch {
    return '';
  }
}

/** `position` counts from 1 and names a picture that has no name. */
export async function attachmentFromFile(file: File, position: number): Promise<QuoteAttachment> {
  const ext = /\.[^.]+$/.exec(file.name)?.[0].toLowerCase() ?? '';
  const isCalledImage = file.type.startsWith('image/') || IMAGE_EXTENSION.test(ext);
  const picture = isCalledImage ? await readPicture(file) : '';
  const isImage = picture !== '';
  // Without its type, nobody takes the content of an unreadable picture for one.
  const content = isCalledImage ? new Blob([file]) : file;
  const read = async () => (file.size <= MAX_INLINE_BYTES ? readFileAsDataUrl(content) : '');
  return {
    id: newAttachmentId(),
    name: file.name || (isImage ? `견적서_이미지_${position}.jpg` : `견적첨부_${Date.now()}`),
    type: isImage ? 'image' : 'file',
    ext: ext || (isImage ? '.jpg' : ''),
    size: file.size,
    // An unreadable file may still open by its path; the caller warns when there is none either.
    dataUrl: picture || (await read().catch(() => '')),
    localPath: hostBridge()?.getPathForFile?.(file) ?? '',
  };
}

export const capturedPicture = (dataUrl: string, position: number, size = 0): QuoteAttachment => ({
  id: newAttachmentId(),
  name: `견적캡처_${position}.jpg`,
  type: 'image',
  ext: '.jpg',
  size,
  dataUrl,
  localPath: '',
});
