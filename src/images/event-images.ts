/** The photos of a stored event, addressed by its id. */
import { copyable } from '../books/readable';
import { command } from '../core/command';
import { findRow } from '../core/data/rows';
import { getEventImages } from '../core/device/images';
import type { CalendarEvent } from '../core/types';
import { copyImageDataToClipboard, imageFileName, saveImageDataToFile } from './copy-save';
import { openImageLightbox } from './lightbox';

/**
 * Undefined for a missing event, so callers add their own fallback with `||`, which also covers an
 * empty title.
 */
const titleOf = (event: CalendarEvent | undefined) => event && copyable(event).title;

/**
 * Needs no range check of its own: `openImageLightbox` clamps the index and does nothing without
 * pictures.
 */
export const openEventGalleryLightbox = command('openEventGalleryLightbox', (id: string, index = 0) => {
  const event = findRow('cal_events', id);
  openImageLightbox(getEventImages(event), titleOf(event) || '일정 첨부 이미지', index);
});

/**
 * Unlike the gallery, this doesn't clamp: an index past the end hands undefined to the copy
 * function.
 */
export const copyEventImageAt = command('copyEventImageAt', (id: string, index = 0, click?: Event) => {
  // Keeps the browser's default action, such as its context menu, from following the copy.
  click?.preventDefault();
  return copyImageDataToClipboard(getEventImages(findRow('cal_events', id))[index], click);
});

export const saveEventImageAt = command('saveEventImageAt', (id: string, index = 0, click?: Event) => {
  click?.preventDefault();
  const event = findRow('cal_events', id);
  // Takes the zero-based index; the title or its fallback leads the file name.
  const name = imageFileName(titleOf(event) || '일정이미지', index);
  return saveImageDataToFile(getEventImages(event)[index], name, click);
});
