/** Conversions between the stored form of an image (WebP, or a storage address) and what other programs take. */

import { command } from '../core/command';
import { drawOnCanvas, isWebAddress, loadImage, readFileAsDataUrl } from '../core/device/images';
import { fetchWithTimeout } from '../core/fetch';

async function fetchPngOrJpeg(address: string): Promise<string | undefined> {
  const response = await fetchWithTimeout(address, { mode: 'cors', cache: 'force-cache' }, 60_000);
  const type = response.headers.get('content-type');
  if (!response.ok || (type !== 'image/jpeg' && type !== 'image/png')) return undefined;
  return readFileAsDataUrl(await response.blob());
}

/** A PNG or JPEG data URL; the source itself when it can't be converted. */
export const ensureDataUrlFromImageSrc = command(
  'ensureDataUrlFromImageSrc',
  async (input: string | null | undefined): Promise<string> => {
    const source = (input ?? '').trim();
    if (!source || /^data:image\/(png|jpe?g);base64,/i.test(source)) return source;
    // When the fetch fails, the image element may still load it.
    const fetched = isWebAddress(source) && (await fetchPngOrJpeg(source).catch(() => undefined));
    if (fetched) return fetched;
    try {
      return drawOnCanvas(await loadImage(source)).toDataURL('image/png');
    } catch {
      return source;
    }
  },
);

/** The image turned clockwise, as a JPEG; the source itself when it can't be read. */
export const rotateDataUrlByDegrees = command(
  'rotateDataUrlByDegrees',
  async (source: string, degrees = 90): Promise<string> => {
    const angle = ((degrees % 360) + 360) % 360;
    if (!source || angle === 0) return source;
    try {
      const image = await loadImage(source);
      const { naturalWidth, naturalHeight } = image;
      const [width, height] =
        angle % 180 === 90 ? [naturalHeight, naturalWidth] : [naturalWidth, naturalHeight];
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      const context = canvas.getContext('2d')!;
      context.fillStyle = '#ffffff';
      context.fillRect(0, 0, width, height);
      context.translate(width / 2, height / 2);
      context.rotate((angle * Math.PI) / 180);
      context.drawImage(image, -naturalWidth / 2, -naturalHeight / 2);
      return canvas.toDataURL('image/jpeg', 0.92);
    } catch {
      return source;
    }
  },
);
