import { drawOnCanvas, loadImage } from '../core/device/images';

/** The web OCR service takes at most 1 MB. */
const MAX_UPLOAD_LENGTH = 920_000;

/** A JPEG copy, turned clockwise; the image itself when it can't be decoded. */
export async function rotateDataUrlByDegrees(dataUrl: string, degrees = 90): Promise<string> {
  const turn = (((Number(degrees) || 0) % 360) + 360) % 360;
  if (!dataUrl || turn === 0) return dataUrl;
  try {
    const source = drawOnCanvas(await loadImage(dataUrl), { onWhite: true });
    const isQuarter = turn % 180 !== 0;
    const canvas = Object.assign(document.createElement('canvas'), {
      width: isQuarter ? source.height : source.width,
      height: isQuarter ? source.width : source.height,
    });
    const context = canvas.getContext('2d')!;
    context.translate(canvas.width / 2, canvas.height / 2);
    context.rotate((turn * Math.PI) / 180);
    context.drawImage(source, -source.width / 2, -source.height / 2);
    return canvas.toDataURL('image/jpeg', 0.92);
  } catch {
    return dataUrl;
  }
}

/** A JPEG on white for an engine or an upload, never enlarged; the image itself when it can't be decoded. */
export async function compressDataUrlForCloudOcr(
  dataUrl: string,
  longestSide: number,
  quality: number,
): Promise<string> {
  try {
    const image = await loadImage(dataUrl);
    const { naturalWidth, naturalHeight } = image;
    const scale = Math.min(1, longestSide / Math.max(1, naturalWidth, naturalHeight));
    const canvas = drawOnCanvas(image, {
      width: Math.max(1, Math.round(naturalWidth * scale)),
      height: Math.max(1, Math.round(naturalHeight * scale)),
      onWhite: true,
    });
    const jpeg = canvas.toDataURL('image/jpeg', quality);
    return jpeg.length > MAX_UPLOAD_LENGTH ? canvas.toDataURL('image/jpeg', 0.65) : jpeg;
  } catch {
    return dataUrl;
  }
}
