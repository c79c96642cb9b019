/** The photos of the event that is being edited. */
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { compressImageToDataUrl } from '../../core/values/compress';
import { copyImageDataToClipboard, saveImageDataToFile } from '../../images/copy-save';
import { openImageLightbox } from '../../images/lightbox';
import { eventDraft } from './draft';
import { readBeforeSave, watchForm } from './reading';

const photos = () => eventDraft.get().images;

export const photoCount = () => photos().length;

async function compressAndAppend(files: readonly Blob[]): Promise<number> {
  const isSameForm = watchForm();
  let added = 0;
  for (const file of files) {
    const source = await compressImageToDataUrl(file).catch(() => '');
    if (!isSameForm()) return 0;
    if (!source) continue;
    eventDraft.set({ images: [...photos(), source] });
    added++;
  }
  if (added < files.length)
    showToast(`사진 ${files.length - added}장을 읽지 못했습니다. 파일을 확인해 주세요.`, 'warn');
  return added;
}

/** Compresses the images and appends them in their order. Returns how many were added. */
export const addPhotos = (files: readonly Blob[]) => readBeforeSave(compressAndAppend(files));

export const removeEventImgAt = command('removeEventImgAt', (index: number) =>
  eventDraft.set({ images: photos().filter((_, i) => i !== index) }),
);

export const clearEventImg = command('clearEventImg', () => eventDraft.set({ images: [] }));

export const openPendingEventLightbox = command('openPendingEventLightbox', (index: number = 0) =>
  openImageLightbox(photos(), '일정 첨부 이미지 미리보기', index),
);

export const copyPendingEventImageAt = command('copyPendingEventImageAt', (index: number, click?: Event) =>
  copyImageDataToClipboard(photos()[index], click),
);

export const savePendingEventImageAt = command('savePendingEventImageAt', (index: number, click?: Event) =>
  saveImageDataToFile(photos()[index], `누브라 AI 비서_첨부이미지_${index + 1}.jpg`, click),
);
