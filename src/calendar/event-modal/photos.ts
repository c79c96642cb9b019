/** The photos of the event that is being edited. */
import { command } from '../../core/command';
import { copyImageDataToClipboard, saveImageDataToFile } from '../../images/copy-save';
import { openImageLightbox } from '../../images/lightbox';
import { readPictures } from '../../ui';
import { eventDraft } from './draft';
import { readBeforeSave, watchForm } from './reading';

/**
 * Reads the draft afresh at each call, so the commands below work on the present list and not on
 * one from an earlier render.
 */
const photos = () => eventDraft.get().images;

export const photoCount = () => photos().length;

async function readAndAppend(files: readonly (Blob | string)[]): Promise<number> {
  // Must be taken before the wait, as it remembers which form is open now.
  const isSameForm = watchForm();
  const pictures = await readPictures(files);
  // Another event was opened meanwhile: its form must not receive these pictures, so they are
  // dropped and 0 is reported.
  if (!isSameForm()) return 0;
  // The list is read after the wait, which keeps pictures that were added or removed while these
  // were being compressed.
  eventDraft.set({ images: [...photos(), ...pictures] });
  return pictures.length;
}

/** Compresses the images and appends them in their order. Returns how many were added. */
export const addPhotos = (files: readonly (Blob | string)[]) => readBeforeSave(readAndAppend(files));

/**
 * An index beyond the end removes nothing.
 */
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

/**
 * File names count from 1, so index 0 is saved with the number 1.
 */
export const savePendingEventImageAt = command('savePendingEventImageAt', (index: number, click?: Event) =>
  saveImageDataToFile(photos()[index], `누브라 AI 비서_첨부이미지_${index + 1}.jpg`, click),
);
