/** IndexedDB takes no decoded pictures: among the values that wait there, their file stands in for them. */
import { whenIdle } from '../values/slices';
import { loadImage } from './images';

const files = new WeakMap<HTMLCanvasElement, Blob | Promise<Blob>>();

/** In the background: it takes a second for a phone's photo. */
function encode(canvas: HTMLCanvasElement): Blob | Promise<Blob> {
  const present = files.get(canvas);
  if (present) return present;
  const encoding = new Promise<Blob>((resolve, reject) =>
    canvas.toBlob(
      (file) => (file ? resolve(file) : reject(new Error('The picture can’t be encoded'))),
      'image/webp',
      0.92,
    ),
  );
  files.set(canvas, encoding);
  encoding.then(
    (file) => files.set(canvas, file),
    () => files.delete(canvas),
  );
  return encoding;
}

/**
 * For a finished picture that is to outlive the page, which may end at once when it is left. Reading it waits until it has
 * been painted: both in one task would be felt.
 */
export const encodeAhead = (canvas: HTMLCanvasElement) => whenIdle(() => void encode(canvas));

interface StoredPicture {
  /** Earlier versions have stored a canvas as a data URL, too. */
  storedPicture: string | Blob;
  /** Of a canvas; an image has its own. */
  size?: { width: number; height: number };
}

/** A copy with others in place of some objects. What was one object before is one afterwards. */
function replaceIn<T>(
  value: T,
  replace: (each: object) => object | undefined,
  copies = new Map<unknown, unknown>(),
): T {
  if (typeof value !== 'object' || value === null) return value;
  const known = copies.get(value) ?? replace(value);
  if (known) {
    copies.set(value, known);
    return known as T;
  }
  const isPlain = Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype;
  if (!isPlain) return value;
  const copy = Array.isArray(value) ? [] : {};
  copies.set(value, copy);
  for (const [key, each] of Object.entries(value))
    Object.assign(copy, { [key]: replaceIn(each, replace, copies) });
  return copy as T;
}

/** The copy is complete once the pictures that are still being encoded have come. */
export function withStoredPictures<T>(values: T): { copy: T; coming: readonly Promise<unknown>[] } {
  const coming: Promise<unknown>[] = [];
  const copy = replaceIn(values, (each): StoredPicture | undefined => {
    if (each instanceof HTMLImageElement) return { storedPicture: each.src };
    if (!(each instanceof HTMLCanvasElement)) return undefined;
    const { width, height } = each;
    const stored: StoredPicture = { storedPicture: '', size: { width, height } };
    const file = encode(each);
    if (file instanceof Blob) stored.storedPicture = file;
    else coming.push(file.then((encoded) => Object.assign(stored, { storedPicture: encoded })));
    return stored;
  });
  return { copy, coming };
}

export async function readStoredPictures<T>(stored: T): Promise<T> {
  const loading: Promise<unknown>[] = [];
  const values = replaceIn(stored, (each) => {
    if (!('storedPicture' in each)) return undefined;
    const { storedPicture, size } = each as StoredPicture;
    if (!size) {
      const image = Object.assign(new Image(), { src: storedPicture });
      loading.push(image.decode());
      return image;
    }
    const canvas = Object.assign(document.createElement('canvas'), size);
    const isFile = storedPicture instanceof Blob;
    if (isFile) files.set(canvas, storedPicture);
    const picture = isFile ? createImageBitmap(storedPicture) : loadImage(storedPicture);
    loading.push(picture.then((decoded) => canvas.getContext('2d')!.drawImage(decoded, 0, 0)));
    return canvas;
  });
  await Promise.all(loading);
  return values;
}
