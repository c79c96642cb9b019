import { afterEach, expect, test, vi } from 'vitest';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { getFavQuoteItemsMap, toggleFavoriteItem } from './favorites';

vi.mock('../../core/toast');
afterEach(() => vi.unstubAllGlobals());

test('a pin belongs to its workspace, and one that the device refuses is not reported as stored', () => {
  const stored = new Map<string, string>();
  const setItem = vi.fn((key: string, text: string) => void stored.set(key, text));
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) ?? null, setItem });

  state.workspaceId = 'first';
  toggleFavoriteItem({ name: 'LED 채널', unitPrice: 90_000 });
  expect(getFavQuoteItemsMap().get('led채널')).toMatchObject({ spec: '1식', unitPrice: 90_000 });
  state.workspaceId = 'second';
  expect(getFavQuoteItemsMap().size).toBe(0);
  state.workspaceId = 'first';
  // Another spelling and no price still reach the pin of "LED 채널", since both names compact to
  // "led채널", so this call unpins it.
  toggleFavoriteItem({ name: 'led채널' });
  expect(getFavQuoteItemsMap().size).toBe(0);

  // From here each write throws, as a full storage does, and the toggle must warn instead of
  // confirming.
  setItem.mockImplementation(() => {
    throw new Error('full');
  });
  toggleFavoriteItem({ name: '현수막' });
  expect(showToast).toHaveBeenLastCalledWith(expect.stringContaining('저장하지 못했습니다'), 'warn');
});
