import { drawOnCanvas, loadImage } from '../../core/device/images';
import type { RgbaImage } from './page-cleaning';

/** The pixels of a picture on white, at the scale that its size asks for. */
export async function readPixels(
  dataUrl: string,
  scaleFor: (width: number, height: number) => number,
): Promise<RgbaImage> {
  const image = await loadImage(dataUrl);
  // Here the browser decodes beside the page's own work, otherwise within the next lines.
  await image.decode();
  const { naturalWidth, naturalHeight } = image;
  const scale = scaleFor(naturalWidth, naturalHeight);
  const width = Math.max(1, Math.round(naturalWidth * scale));
  const height = Math.max(1, Math.round(naturalHeight * scale));
  const canvas = drawOnCanvas(image, { width, height, onWhite: true });
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height);
  return { width, height, data };
}
