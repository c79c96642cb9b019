/** IndexedDB takes no decoded pictures: among the values that wait there, their text stands in for them. */
import { loadImage } from './images';

interface StoredPicture {
  storedPicture: string;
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

/** Throws for a picture that the browser lets nobody read. */
export const picturesAsText = <T>(values: T): T =>
  replaceIn(values, (each): StoredPicture | undefined => {
    if (each instanceof HTMLImageElement) return { storedPicture: each.src };
    if (!(each instanceof HTMLCanvasElement)) return undefined;
    const { width, height } = each;
    return { storedPicture: each.toDataURL('image/webp', 0.92), size: { width, height } };
  });

export async function textsAsPictures<T>(stored: T): Promise<T> {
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
    loading.push(loadImage(storedPicture).then((image) => canvas.getContext('2d')!.drawImage(image, 0, 0)));
    return canvas;
  });
  await Promise.all(loading);
  return values;
}
