/** The photos of a stored event, addressed by its id. */
import { command } from '../core/command';
import { getEventImages } from '../core/device/images';
import { state } from '../core/state';
import { copyImageDataToClipboard, imageFileName, saveImageDataToFile } from './copy-save';
import { openImageLightbox } from './lightbox';

const eventById = (id: string) => state.events.find((event) => event.id === id);

export const openEventGalleryLightbox = command('openEventGalleryLightbox', (id: string, index = 0) => {
  const event = eventById(id);
  openImageLightbox(getEventImages(event), event?.title || '일정 첨부 이미지', index);
});

export const copyEventImageAt = command('copyEventImageAt', (id: string, index = 0, click?: Event) => {
  click?.preventDefault();
  return copyImageDataToClipboard(getEventImages(eventById(id))[index], click);
});

export const saveEventImageAt = command('saveEventImageAt', (id: string, index = 0, click?: Event) => {
  click?.preventDefault();
  const event = eventById(id);
  const name = imageFileName(event?.title || '일정이미지', index);
  return saveImageDataToFile(getEventImages(event)[index], name, click);
});
