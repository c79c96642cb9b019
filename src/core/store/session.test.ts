/*
 * Checks that `confirmWrites` goes by object identity: an equal copy in the backlog stands for a
 * later edit, which confirming the earlier write must not remove.
 */
import { expect, test } from 'vitest';
import { type RowWrite, writeKey } from './changes';
import { type Backlog, confirmWrites } from './session';

test('an edit that is made while its row is being saved waits for the next save', () => {
  const typed: RowWrite = { table: 'cal_events', id: '1' };
  const typedSince = { ...typed };
  const key = writeKey(typed.table, typed.id);
  const backlog: Backlog = new Map([[key, typedSince]]);
  confirmWrites(backlog, [typed]);
  expect(backlog.get(key)).toBe(typedSince);
  confirmWrites(backlog, [typedSince]);
  expect(backlog.size).toBe(0);
});
