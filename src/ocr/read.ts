/** The ways in which a picture or a text gets into the studio. */
import { command } from '../core/command';
import { hostBridge } from '../core/host';
import { showToast } from '../core/toast';
import { compressImageToDataUrl } from '../core/values/compress';
import { ensureDataUrlFromImageSrc, rotateDataUrlByDegrees } from '../images/convert';
import { openImageLightbox } from '../images/lightbox';
import { readClipboardImage } from '../ui';
import { engines } from './engines';
import { endScan, runScan, type Scan, startScan } from './scan';
import { readTextIntoForm } from './studio/fill';
import { clearOcrExtractedFieldsOnly, studio } from './studio/state';

const NO_PDF =
  'PDF는 사진이 아니라 바로 읽지 못합니다. PDF를 열어 한 쪽씩 화면을 캡처(Win + Shift + S)한 뒤 Ctrl + V로 붙여넣어 주세요.';
const NO_PICTURE = '먼저 거래명세표나 영수증 사진을 촬영하거나 선택해 주세요!';

/**
 * Expects a scan that the caller has started. The fields are cleared before the new picture
 * appears, so it never stands beside the values of the old one.
 */
function show(scan: Scan, image: string): Promise<void> {
  clearOcrExtractedFieldsOnly();
  studio.patch({ image });
  return runScan(scan, image, engines);
}

/** Reads a picture that the studio may show already. */
export const runOcrOnImageDataUrl = command('runOcrOnImageDataUrl', async (image: string): Promise<void> => {
  // An empty image starts no scan and so leaves a running one alone.
  if (image) await runScan(startScan(), image, engines);
});

/** Reads a stored picture, which may have to be fetched first. */
export async function readStoredPicture(source: string): Promise<void> {
  // Started before the fetch, so that a scan begun in the meantime makes this one outdated and the
  // check below drops its picture. The studio shows the source at once, while it is still being
  // fetched.
  const scan = startScan();
  studio.patch({ image: source });
  const image = await ensureDataUrlFromImageSrc(source);
  if (scan.isCurrent() && image) await runScan(scan, image, engines);
}

async function readFile(file: Blob, longestSide: number, quality: number, text: string): Promise<void> {
  // Turned away before a scan is started, so a reading under way goes on.
  if (file.type === 'application/pdf') return showToast(NO_PDF, 'warn');
  const scan = startScan();
  scan.onProgress(20, text);
  // The new picture isn't the attachment that the studio may have been opened with.
  studio.patch({ attachmentId: '' });
  let image: string;
  try {
    image = await compressImageToDataUrl(file, longestSide, quality);
  } catch (error) {
    // A replaced scan fails silently. Going on to endScan would end the newer scan instead.
    if (!scan.isCurrent()) return;
    endScan();
    showToast(`사진 로드 중 오류가 발생했습니다: ${(error as Error)?.message}`, 'error');
    return;
  }
  if (scan.isCurrent()) await show(scan, image);
}

export const readChosenFile = (file: Blob) =>
  readFile(file, 1750, 0.89, '⚡ 고화질 사진 준비 및 초정밀 AI OCR 판독 시작 중...');
/**
 * Pasted pictures keep a longer side and a higher quality than chosen files: 1850 at 0.92 against
 * 1750 at 0.89.
 */
export const readPastedPicture = (file: Blob) =>
  readFile(file, 1850, 0.92, '⚡ 붙여넣은 사진 초고속 압축 및 AI OCR 판독 시작 중...');

function readPastedText(text: string, message: string): void {
  // Ends a running scan first, so that its late result can't write over the pasted text.
  endScan();
  clearOcrExtractedFieldsOnly();
  readTextIntoForm(text.trim());
  showToast(message, 'success');
}

export const pasteImageIntoOcrStudio = command('pasteImageIntoOcrStudio', async (): Promise<void> => {
  // Tries the host's clipboard, then the browser's, and looks for a picture before text in each.
  // Without a host bridge, or when its call fails, copied is undefined and the browser's part
  // takes over.
  const copied = await hostBridge()
    ?.readClipboardFiles?.()
    .catch(() => undefined);
  if (copied?.ok && copied.imageDataUrl) {
    studio.patch({ attachmentId: '' });
    return show(startScan(), copied.imageDataUrl);
  }
  if (copied?.ok && copied.text.trim())
    return readPastedText(copied.text, '📋 클립보드 텍스트에서 거래처 및 금액을 추출했습니다!');
  const picture = await readClipboardImage();
  if (picture) return readPastedPicture(picture);
  // A refused permission counts as empty text and leads to the hint below.
  const text = await navigator.clipboard?.readText?.().catch(() => '');
  if (text?.trim())
    return readPastedText(text, '📋 복사된 문자/카톡 텍스트에서 매입 정보를 자동 추출했습니다!');
  showToast(
    '클립보드에 복사된 이미지가 없습니다. 카톡 사진을 복사(Ctrl+C)하거나 캡처(Win+Shift+S)한 뒤 Ctrl+V를 눌러주세요.',
    'info',
  );
});

export const rotateOcrCurrentImage = command('rotateOcrCurrentImage', async (degrees = 90): Promise<void> => {
  const { image } = studio.get();
  if (!image) return showToast(NO_PICTURE, 'warn');
  // The scan starts before the picture is fetched and turned, both of which take time. If another
  // one starts meanwhile, the turned picture is dropped without a message.
  const scan = startScan();
  const turned = await rotateDataUrlByDegrees(await ensureDataUrlFromImageSrc(image), degrees);
  if (!scan.isCurrent()) return;
  showToast(`🔄 사진을 ${degrees > 0 ? '우측' : '좌측'} 90° 회전하여 다시 판독합니다...`, 'info');
  await show(scan, turned);
});

/** Reads the picture again through all engines. */
export const runPaddleOcrOnCurrentImage = command('runPaddleOcrOnCurrentImage', async (): Promise<void> => {
  const { image } = studio.get();
  if (!image) return showToast(`${NO_PICTURE} (또는 상단 [🧪 샘플 명세서 1초 체험] 클릭)`, 'warn');
  // Cleared here because readStoredPicture leaves the fields as they are.
  clearOcrExtractedFieldsOnly();
  await readStoredPicture(image);
});

export const openOcrPreviewLightbox = command('openOcrPreviewLightbox', () => {
  const { image } = studio.get();
  if (image) openImageLightbox(image, '거래명세표·영수증 원본 확대 보기');
  else showToast(NO_PICTURE, 'warn');
});
