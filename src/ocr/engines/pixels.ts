import { drawOnCanvas, loadImage } from '../../core/device/images';
import { inBackground } from './background';
import type { RgbaImage } from './page-cleaning';

type ScaleFor = (width: number, height: number) => number;

const sizeAt = (width: number, height: number, scale: number) => ({
  width: Math.max(1, Math.round(width * scale)),
  height: Math.max(1, Math.round(height * scale)),
});

async function readBeside(dataUrl: string, scaleFor: ScaleFor): Promise<RgbaImage> {
  const picture = await createImageBitmap(await (await fetch(dataUrl)).blob());
  const { width, height } = sizeAt(picture.width, picture.height, scaleFor(picture.width, picture.height));
  return inBackground('drawPixels', [picture, width, height], [picture]);
}

/** For browsers whose workers can't draw. */
async function readHere(dataUrl: string, scaleFor: ScaleFor): Promise<RgbaImage> {
  const image = await loadImage(dataUrl);
  // Here the browser decodes beside the page's own work, otherwise within the next lines.
  await image.decode();
  const { naturalWidth, naturalHeight } = image;
  const size = sizeAt(naturalWidth, naturalHeight, scaleFor(naturalWidth, naturalHeight));
  const canvas = drawOnCanvas(image, { ...size, onWhite: true });
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, size.width, size.height);
  return { ...size, data };
}

/** The pixels of a picture on white, at the scale that its size asks for. */
export const readPixels = (dataUrl: string, scaleFor: ScaleFor): Promise<RgbaImage> =>
  globalThis.OffscreenCanvas
    ? readBeside(dataUrl, scaleFor).catch(() => readHere(dataUrl, scaleFor))
    : readHere(dataUrl, scaleFor);
