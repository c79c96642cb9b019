import { smartCompressImageDataUrl } from '../../core/values/compress';
import { ocrDraft, studio } from '../studio/state';

/** The document's picture, small enough to be kept with an event; empty when the user doesn't want it. */
export async function archivedPhoto(): Promise<string> {
  const { image } = studio.get();
  if (!image || !ocrDraft.get().attachesPhoto) return '';
  return smartCompressImageDataUrl(image, { maxDim: 1120, targetKB: 95 });
}
