/** What other devices say about who has read a message, before their change of the row arrives. */
import { announceRows } from '../data/derived';
import { positionOf, rowsById, rowsOf } from '../data/row-index';
import { markDirty } from '../store';
import type { Memo } from '../types';
import { titleWithReader } from './merge/readers';

/** Shows a reader on this device. The row is sent by the device on which it was read, and by no other. */
export function showReader(ids: readonly string[], reader: string): void {
  const changed = (rowsById('cal_memos', ids) as Memo[]).flatMap((memo) => {
    const title = titleWithReader(memo, reader);
    if (!title) return [];
    rowsOf('cal_memos')[positionOf('cal_memos', memo.id)] = { ...memo, title } as Memo;
    markDirty('cal_memos', memo.id);
    return memo.id;
  });
  if (changed.length) announceRows('cal_memos', 'remote', changed);
}
