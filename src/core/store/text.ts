/** A whole store as one JSON text, with pictures and files apart where IndexedDB holds them. */

import { getTexts } from '../device/device-db';
import { mediaKeysOf, putMediaBack, takeMediaOut } from '../device/media';
import type { StoredKey } from '../device/stored';
import type { Row, StoreHead, StoreLists, StoreSnapshot } from '../types';
import { LISTS } from './merge';

export const keyOf = (workspaceId: string): StoredKey => `zodaz_calendar_db_${workspaceId || 'default'}`;

/** `isInline` names the pictures and files that must stay inside the text. */
export function storeText(head: StoreHead, lists: StoreLists, isInline: (key: string) => boolean): string {
  const { light, media } = takeMediaOut(lists, `${head.workspaceId}/`, isInline);
  const mediaApart = LISTS.flatMap((name) =>
    (lists[name] as Row[]).flatMap((row, place) => (row === light[name][place] ? [] : [[name, place]])),
  );
  return JSON.stringify({ ...head, ...(media.size && { mediaApart }), ...light });
}

/** The save number that a store's text begins with; 0 for one from before saves were numbered. */
export const saveCountOf = (text: string | null | undefined) =>
  Number(/^\{"saveCount":(\d+)/.exec(text ?? '')?.[1] ?? 0);

/**
 * Puts pictures and files back into the rows that they were taken out of. What IndexedDB has lost comes from
 * `spare`. False when some are in neither.
 */
export async function fillIn(
  store: StoreSnapshot | undefined,
  spare?: () => Promise<ReadonlyMap<string, string>>,
): Promise<boolean> {
  if (!store?.mediaApart) return true;
  const keys = mediaKeysOf(store.mediaApart.map(([name, place]) => store[name][place]));
  const media = await getTexts('media', keys);
  if (media.size < keys.size && spare) {
    for (const [key, text] of await spare()) if (keys.has(key)) media.set(key, text);
  }
  for (const [name, place] of store.mediaApart) store[name][place] = putMediaBack(store[name][place]!, media);
  store.mediaApart = undefined;
  return media.size === keys.size;
}
