/** Inline images of rows whose cloud copy carries none, by row id, kept on this device. */
import { command } from '../command';
import { readLocal, readLocalJson, writeLocal } from './local-storage';

const KEY = 'zodaz_local_images';

export const getLocalImageMap = command(
  'getLocalImageMap',
  (): Record<string, string> => readLocalJson<Record<string, string>>(KEY) ?? {},
);

export const saveLocalImageCache = command('saveLocalImageCache', (id: string, imageData: string) => {
  if (!id) return;
  const images = getLocalImageMap();
  if (!imageData && !(id in images)) return;
  if (imageData) images[id] = imageData;
  else delete images[id];
  writeLocal(KEY, JSON.stringify(images));
});

export const getLocalImageCache = command(
  'getLocalImageCache',
  (id: string): string => (id && getLocalImageMap()[id]) || '',
);

/** Large images and backups go to the cloud only on devices where this was switched on by hand. */
export const isCloudImageSyncEnabled = command(
  'isCloudImageSyncEnabled',
  () => readLocal('zodaz_cloud_image_sync') === 'true',
);
