/** Items pinned at a fixed price, on all devices of the firm (`core/data/shared-lists.ts`). */

import { command } from '../../core/command';
import { firmListKey, writeFirmList } from '../../core/device/firm-lists';
import { readLocalJson } from '../../core/device/local-storage';
import { showToast } from '../../core/toast';
import { now } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { pickedToast } from '../../core/values/picked-toast';
import { compactName } from '../../core/values/text';
import { DEFAULT_SPEC } from '../documents/totals';

export interface FavoriteItem {
  name: string;
  spec: string;
  unitPrice: number;
  savedAt: string;
}

/**
 * Worked out again at each call, because the key follows the workspace that is open at that
 * moment.
 */
const getFavQuoteItemsStorageKey = command('getFavQuoteItemsStorageKey', () =>
  firmListKey('zodaz_fav_quote_items'),
);

/**
 * Keyed by compacted name. Nothing stored gives an empty Map, and entries that are null or have no
 * name are dropped. Each call builds a new Map, so a change to it lasts only once it is saved.
 */
export const getFavQuoteItemsMap = command('getFavQuoteItemsMap', (): Map<string, FavoriteItem> => {
  const stored = readLocalJson<Record<string, FavoriteItem | null>>(getFavQuoteItemsStorageKey()) ?? {};
  return new Map(Object.entries(stored).flatMap(([key, item]) => (item?.name ? [[key, item]] : [])));
});

/**
 * Writes the whole list, not one entry, and returns false when it could not be stored.
 */
const saveFavQuoteItemsMap = command(
  'saveFavQuoteItemsMap',
  (favorites: ReadonlyMap<string, FavoriteItem>): boolean =>
    writeFirmList('zodaz_fav_quote_items', Object.fromEntries(favorites)),
);

const sayPinned = pickedToast(
  showToast,
  (count) => `⭐ 품목 ${count}건이 자주 쓰는 고정단가 품목으로 등록되었습니다!`,
);

/** Pins the item, or unpins it, and says so. */
export function toggleFavoriteItem(item: { name: string; spec?: string; unitPrice?: number }): void {
  const { name } = item;
  const favorites = getFavQuoteItemsMap();
  // A missing or unreadable price becomes 0.
  const unitPrice = Number(item.unitPrice) || 0;
  // `delete` tells whether the key was there, so this one call both unpins and decides the
  // direction: "LED 채널" removes a pin made as "led채널".
  const wasPinned = favorites.delete(compactName(name));
  if (!wasPinned)
    favorites.set(compactName(name), { name, spec: item.spec || DEFAULT_SPEC, unitPrice, savedAt: now() });
  // Failure comes first, so neither success message can appear for a change that was not kept.
  if (!saveFavQuoteItemsMap(favorites))
    showToast('저장 공간이 부족해 고정단가 품목을 저장하지 못했습니다.', 'warn');
  else if (wasPinned) showToast(`☆ [${name}] 즐겨찾기 고정이 해제되었습니다.`, 'info');
  else sayPinned(`⭐ [${name} · ${formatWon(unitPrice)}] 자주 쓰는 고정단가 품목으로 등록되었습니다!`);
}
