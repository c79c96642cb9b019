import { drawOnCanvas, loadImage } from '../core/device/images';

export { rotateDataUrlByDegrees } from '../images/convert';

/** The web OCR service takes at most 1 MB. */
const MAX_UPLOAD_LENGTH = 920_000;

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
