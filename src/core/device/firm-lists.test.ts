/*
 * Runs the firm lists against a Map in place of localStorage, which is emptied before each test.
 * Firm `first` then gets two items, and the tests read both firms' lists by workspace id.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { state } from '../state';
import { readFirmList, readFirmLists, restoreFirmLists, writeFirmList } from './firm-lists';
import { claimPlainKeys } from './local-storage';

const stored = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, text: string) => stored.set(key, text),
  removeItem: (key: string) => stored.delete(key),
});
const item = (id: string, name = id) => ({ id, name });

beforeEach(() => {
  stored.clear();
  // Set before the write below, which takes its key from the open workspace.
  state.workspaceId = 'first';
  claimPlainKeys('first');
  writeFirmList('zodaz_work_items', [item('a'), item('b')]);
});

test('a second firm on this PC begins without the first one’s list, and changes only its own', () => {
  state.workspaceId = 'second';
  expect(readFirmList('zodaz_work_items')).toBeUndefined();
  writeFirmList('zodaz_work_items', [item('c')]);
  expect(readFirmLists('second')).toEqual({ zodaz_work_items: [item('c')] });
  expect(readFirmLists('first')).toEqual({ zodaz_work_items: [item('a'), item('b')] });
});

test.each([
  ['a restore brings its own version back', false, [item('a', 'then'), item('c'), item('b')]],
  ['a merge only adds', true, [item('a'), item('b'), item('c')]],
])('%s', (_, staysPresent, expected) => {
  // The text `no list` is neither an array nor a record, so the union drops it and nothing is
  // stored under that name.
  const copies = { zodaz_work_items: [item('a', 'then'), item('c')], zodaz_quote_presets: 'no list' };
  // The answer decides whose entries lead the union: the copy's for false (a, c, then b), the
  // present ones for true.
  restoreFirmLists('first', copies, () => staysPresent);
  expect(readFirmLists('first')).toEqual({ zodaz_work_items: expected });
});
