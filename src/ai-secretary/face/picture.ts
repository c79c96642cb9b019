/** The picture that goes along with the next command. */
import { drawOnCanvas, loadImage, readFileAsDataUrl } from '../../core/device/images';
import { showToast } from '../../core/toast';
import { attachPicture } from '../conversation';

const LONGEST_SIDE = 1650;
const QUALITY = 0.88;

/** Small enough to send to a model, and large enough to read a delivery note on it. */
function encode(image: HTMLImageElement): string {
  const [width, height] = [image.naturalWidth || 800, image.naturalHeight || 800];
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
  const size = {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
  return drawOnCanvas(image, { ...size, onWhite: true }).toDataURL('image/jpeg', QUALITY);
}

export async function compressAndAttachAiImage(file: File | undefined): Promise<void> {
  if (!file?.type.startsWith('image/')) return;
  let dataUrl: string;
  try {
    dataUrl = encode(await loadImage(await readFileAsDataUrl(file)));
  } catch {
    showToast('사진을 읽지 못했습니다. PNG나 JPG 파일인지 확인해 주세요.', 'warn');
    return;
  }
  attachPicture({
    mimeType: 'image/jpeg',
    base64: dataUrl.slice(dataUrl.indexOf(',') + 1),
    dataUrl,
    name: file.name || '캡처 이미지.jpg',
  });
  showToast('📷 사진이 AI 비서에 첨부되었습니다! 요청을 입력하고 실행을 누르세요.', 'info');
}
