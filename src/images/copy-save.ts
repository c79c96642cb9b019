/** Takes an image out of the program: through the host on the desktop, by the browser's own means elsewhere. */
import { command } from '../core/command';
import { drawOnCanvas, loadImage, readFileAsDataUrl } from '../core/device/images';
import { hostBridge } from '../core/host';
import { messageOf } from '../core/sync';
import { showToast } from '../core/toast';
import { offerDownload } from '../ui';
import { ensureDataUrlFromImageSrc } from './convert';

/** "간판 시안_2.jpg" becomes "간판_시안_2.jpg". */
export const imageFileName = (title: string, index: number) =>
  `${title.replace(/[\\/:*?"<>|\s]+/g, '_')}_${index + 1}.jpg`;

async function toPngBlob(source: string): Promise<Blob> {
  const canvas = drawOnCanvas(await loadImage(await ensureDataUrlFromImageSrc(source)));
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  if (!blob) throw new Error('이미지를 변환할 수 없습니다.');
  return blob;
}

async function copyInBrowser(source: string): Promise<void> {
  if (!navigator.clipboard?.write)
    return showToast('이 브라우저에서는 이미지를 복사할 수 없습니다. [저장]을 이용해 주세요.', 'warn');
  // Safari accepts the write only during the click, so the item gets the promise, not the finished blob.
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': toPngBlob(source) })]);
  showToast('📋 이미지가 클립보드에 복사되었습니다! (Ctrl+V로 붙여넣기)', 'success');
}

export const copyImageDataToClipboard = command(
  'copyImageDataToClipboard',
  async (source: string | null | undefined, click?: Event): Promise<void> => {
    click?.stopPropagation();
    if (!source) return;
    try {
      const copy = hostBridge()?.copyImageClipboard;
      if (!copy || !(await copy(await ensureDataUrlFromImageSrc(source))).ok)
        return await copyInBrowser(source);
      showToast(
        '📋 이미지가 복사되었습니다! 일러스트레이터·포토샵·카톡·게시판에서 Ctrl+V로 바로 붙여넣으세요.',
        'success',
      );
    } catch (error) {
      showToast(`클립보드 이미지 복사 실패: ${messageOf(error)}`, 'error');
    }
  },
);

async function download(dataUrl: string, fileName: string): Promise<void> {
  // Design programs refuse a PNG that is named .jpg.
  const needsJpeg = /\.jpe?g$/i.test(fileName) && dataUrl.startsWith('data:image/png');
  const href = needsJpeg
    ? drawOnCanvas(await loadImage(dataUrl), { onWhite: true }).toDataURL('image/jpeg', 0.92)
    : dataUrl;
  // A link to another origin ignores `download` and would navigate the program away.
  if (!href.startsWith('data:')) throw new Error('이미지를 읽을 수 없습니다.');
  Object.assign(document.createElement('a'), { href, download: fileName }).click();
  showToast('💾 이미지 파일 다운로드가 시작되었습니다.');
}

/** The desktop asks where to, and may be told "cancel"; a browser has saved it by then. */
export async function saveDrawnPng(png: Blob, name: string, savedMessage: string): Promise<void> {
  if (hostBridge()?.saveImageFile) return saveImageDataToFile(await readFileAsDataUrl(png), name);
  offerDownload(name, png, 'image/png');
  showToast(savedMessage, 'success');
}

export const saveImageDataToFile = command(
  'saveImageDataToFile',
  async (
    source: string | null | undefined,
    defaultName = '누브라 AI 비서_첨부이미지.jpg',
    click?: Event,
  ): Promise<void> => {
    click?.stopPropagation();
    if (!source) return;
    try {
      const dataUrl = await ensureDataUrlFromImageSrc(source);
      const save = hostBridge()?.saveImageFile;
      if (!save) return await download(dataUrl, defaultName);
      const reply = await save({ dataUrl, defaultName });
      if (reply.ok) showToast(`💾 이미지가 저장되었습니다: ${reply.filePath}`, 'success');
      else if (!reply.canceled) throw new Error(reply.error);
    } catch (error) {
      showToast(`이미지 저장 실패: ${messageOf(error)}`, 'error');
    }
  },
);
