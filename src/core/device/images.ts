import { command } from '../command';
import { finishBeforeLeaving } from '../user/work-under-way';
import { parseJson } from '../values/json';

type WithImages = { image_data?: unknown; images?: unknown };

const NONE: readonly string[] = Object.freeze([]);
const parsed = new WeakMap<object, { text: string; list: readonly string[] }>();

function parseImageText(text: string): readonly string[] {
  const list = text.startsWith('[') ? parseJson(text) : undefined;
  return Array.isArray(list) ? list.filter(Boolean) : [text];
}

/** The image sources of a record. The list is shared: never change it. */
export const getEventImages = command(
  'getEventImages',
  (record: WithImages | null | undefined): readonly string[] => {
    if (!record) return NONE;
    if (Array.isArray(record.images) && record.images.length > 0) return record.images.filter(Boolean);
    const text = String(record.image_data ?? '').trim();
    if (!text) return NONE;
    const known = parsed.get(record);
    if (known?.text === text) return known.list;
    const list = parseImageText(text);
    parsed.set(record, { text, list });
    return list;
  },
);

/** The `image_data` text for a list of sources; `getEventImages` reads it back. */
export const serializeEventImages = command(
  'serializeEventImages',
  (sources: readonly string[] | null | undefined): string => {
    const list = Array.isArray(sources) ? sources.filter(Boolean) : [];
    return list.length > 1 ? JSON.stringify(list) : (list[0] ?? '');
  },
);

/** Size of a base64 data URL in KB. */
export function estimateDataUrlKB(dataUrl: unknown): number {
  if (typeof dataUrl !== 'string' || !dataUrl) return 0;
  const length = dataUrl.length - (dataUrl.indexOf(',') + 1);
  return Math.max(1, Math.round((length * 0.75) / 1024));
}

export const readFileAsDataUrl = (file: Blob): Promise<string> =>
  finishBeforeLeaving(
    new Promise((resolve, reject) => {
      const reader = new FileReader();
      reader.onload = () => resolve(String(reader.result ?? ''));
      reader.onerror = () => reject(reader.error);
      reader.readAsDataURL(file);
    }),
  );

export const isWebAddress = (source: string) => /^https?:\/\//i.test(source);

/** Web addresses load with CORS, so that a canvas they are drawn on can be read back. */
export function loadImage(source: string): Promise<HTMLImageElement> {
  const isFromNetwork = isWebAddress(source);
  const loading = new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image();
    if (isFromNetwork) image.crossOrigin = 'anonymous';
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('이미지를 읽을 수 없습니다.'));
    image.src = source;
  });
  return isFromNetwork ? loading : finishBeforeLeaving(loading);
}

/** The size at which the longer side is at most `maxDim`. */
export function fitWithin(width: number, height: number, maxDim: number) {
  const scale = Math.min(1, maxDim / Math.max(width, height));
  const scaled = (side: number) => Math.max(1, Math.round(side * scale));
  return { width: scaled(width), height: scaled(height) };
}

/** An SVG may have no size of its own. */
export const sizeOf = (image: HTMLImageElement | ImageBitmap): [width: number, height: number] =>
  'naturalWidth' in image
    ? [image.naturalWidth || 1200, image.naturalHeight || 800]
    : [image.width, image.height];

/** The image on a new canvas, at its natural size unless one is given. JPEG has no transparency: use `onWhite`. */
export function drawOnCanvas(
  image: HTMLImageElement | ImageBitmap,
  { width = sizeOf(image)[0], height = sizeOf(image)[1], onWhite = false } = {},
): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d')!;
  if (onWhite) {
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, width, height);
  }
  // The default filter aliases small lettering when a phone photo shrinks to a third.
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  return canvas;
}
