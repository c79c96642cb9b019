/** The picture that goes along with the next command. */
import { drawOnCanvas, fitWithin, loadImage, readFileAsDataUrl } from '../../core/device/images';
import { showToast } from '../../core/toast';
import { attachPicture } from '../conversation';

/** Small enough to send to a model, and large enough to read a delivery note on it. */
const FOR_MODEL = { longestSide: 1650, quality: 0.88 };
const TO_LOOK_AT = { longestSide: 360, quality: 0.8 };

function encode(image: HTMLImageElement, { longestSide, quality }: typeof FOR_MODEL): string {
  const size = fitWithin(image.naturalWidth || 800, image.naturalHeight || 800, longestSide);
  return drawOnCanvas(image, { ...size, onWhite: true }).toDataURL('image/jpeg', quality);
}

export async function compressAndAttachAiImage(file: File | undefined): Promise<void> {
  if (!file) return;
  let image: HTMLImageElement;
  try {
    image = await loadImage(await readFileAsDataUrl(file));
  } catch {
    showToast('사진을 읽지 못했습니다. PNG나 JPG 파일인지 확인해 주세요.', 'warn');
    return;
  }
  const jpeg = encode(image, FOR_MODEL);
  attachPicture({
    mimeType: 'image/jpeg',
    base64: jpeg.slice(jpeg.indexOf(',') + 1),
    dataUrl: encode(image, TO_LOOK_AT),
    name: file.name || '캡처 이미지.jpg',
  });
  showToast('📷 사진이 AI 비서에 첨부되었습니다! 요청을 입력하고 실행을 누르세요.', 'info');
}
