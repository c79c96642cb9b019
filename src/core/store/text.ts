/**
 * A store as text. The whole one is for the host's file; in the light one pictures and files stand apart, so
 * that it fits into the browser's memories. Only rows with a long text are searched for them.
 */
import { getTexts } from '../device-db';
import { LONG, mediaKeysOf, putMediaBack, takeMediaOut } from '../media';
import type { Row, StoreLists, StoreSnapshot } from '../types';
import { LISTS, type ListName } from './merge';

type Head = Omit<StoreSnapshot, keyof StoreLists>;
type RowTexts = Record<ListName, string[]>;

/** One join of all rows: a text put together from large parts would be copied once more when it is used. */
function lay(head: Head, rows: RowTexts): string {
  const parts = [JSON.stringify(head).slice(0, -1)];
  for (const name of LISTS) {
    const first = parts.length;
    for (const text of rows[name]) parts.push(text);
    if (parts.length === first) parts.push('');
    parts[first] = `"${name}":[${parts[first]}`;
    parts[parts.length - 1] += ']';
  }
  parts[parts.length - 1] += '}';
  return parts.join(',');
}

/** `keep` names the pictures and files that must stay inside the light text. */
export function textsOf(
  head: Head,
  lists: StoreLists,
  prefix: string,
  keep?: (key: string) => boolean,
): { whole: string; light: string; media: ReadonlyMap<string, string> } {
  const texts = {} as RowTexts;
  const long: Row[] = [];
  const places: NonNullable<StoreSnapshot['mediaApart']> = [];
  for (const name of LISTS) {
    texts[name] = (lists[name] as Row[]).map((row, place) => {
      const text = JSON.stringify(row);
      if (text.length >= LONG) places.push([name, place]);
      if (text.length >= LONG) long.push(row);
      return text;
    });
  }
  const whole = lay(head, texts);
  const { light, media } = takeMediaOut(long, prefix, keep);
  if (!media.size) return { whole, light: whole, media };
  for (const [i, [name, place]] of places.entries()) texts[name][place] = JSON.stringify(light[i]);
  return { whole, light: lay({ ...head, mediaApart: places }, texts), media };
}

/** The count that a store's text begins with; 0 for one of a time when nobody counted. */
export const saveCountOf = (text: string | null | undefined) =>
  Number(/^\{"saveCount":(\d+)/.exec(text ?? '')?.[1] ?? 0);

export function readStoreText(text: string | null | undefined): StoreSnapshot | undefined {
  try {
    return text ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Puts pictures and files back into the rows that they were taken out of. What the large memory has lost comes
 * from a whole copy of the store. False when some are in neither.
 */
export async function fillIn(store: StoreSnapshot | undefined, whole?: StoreSnapshot): Promise<boolean> {
  if (!store?.mediaApart) return true;
  const keys = mediaKeysOf(store.mediaApart.map(([name, place]) => store[name][place]));
  const media = await getTexts('media', keys);
  if (media.size < keys.size) {
    for (const [key, text] of takeMediaOut(whole, `${store.workspaceId}/`).media) {
      if (keys.has(key)) media.set(key, text);
    }
  }
  for (const [name, place] of store.mediaApart) store[name][place] = putMediaBack(store[name][place]!, media);
  store.mediaApart = undefined;
  return media.size === keys.size;
}
