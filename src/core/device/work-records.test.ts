/*
 * Runs the taking over of older records and the restoring of a backup against two maps that stand
 * in for IndexedDB and localStorage. No host bridge is set up here, so each save goes through
 * `putTexts` into `texts`, while what lies in `local` is the older copy. Both maps are shared by
 * the tests and emptied before each.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { readWorkRecord, readWorkRecords, restoreWorkRecords, saveWorkRecord } from './work-records';

const texts = new Map<string, string>();
const local = new Map<string, string>();
vi.mock('./device-db', () => ({
  putTexts: async (_store: string, entries: [string, string][]) => {
    for (const [key, text] of entries) texts.set(key, text);
  },
  // Gives the whole map whatever keys are asked for, which is enough because `readStored` picks
  // its own key from it.
  getTexts: async () => texts,
}));
vi.stubGlobal('localStorage', {
  getItem: (key: string) => local.get(key) ?? null,
  setItem: (key: string, text: string) => local.set(key, text),
  removeItem: (key: string) => local.delete(key),
});
beforeEach(() => {
  texts.clear();
  local.clear();
});

const VAULT = 'zodaz_boq_projects_v1';
const OPEN = 'zodaz_boq_active_project_v1';
const bill = (id: string, items: unknown[] = [1]) => ({ id, sections: [{ items }] });

test('what an earlier version kept in localStorage is taken over, and is in a backup before that', async () => {
  local.set(VAULT, JSON.stringify([bill('old')]));
  expect(await readWorkRecords('firm')).toEqual({ [VAULT]: [bill('old')] });
  await saveWorkRecord('firm', VAULT, [bill('new')]);
  expect(await readWorkRecord('firm', VAULT)).toEqual([bill('new')]);
  expect(local.has(VAULT)).toBe(false);
});

test('a restored backup loses no bill that came after it, not even the open one', async () => {
  await saveWorkRecord('firm', VAULT, [bill('both', [1, 2]), bill('later')]);
  await saveWorkRecord('firm', OPEN, bill('being written'));
  // Without `isLater` this is a plain restore. The open bill has an item and another id than the
  // backup's, so it goes to the front of the vault with a `savedAt`. `later` stays because the
  // backup lacks it, and `both` goes back to the single item of the backup.
  await restoreWorkRecords('firm', { [VAULT]: [bill('both')], [OPEN]: bill('open then') });
  expect(await readWorkRecords('firm')).toEqual({
    [VAULT]: [{ ...bill('being written'), savedAt: expect.any(String) }, bill('later'), bill('both')],
    [OPEN]: bill('open then'),
  });
});
