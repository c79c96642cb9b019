/** Once per page load: inline pictures of old rows move to object storage, throttled. */
import { command } from '../../command';
import { rowById, rowsOf } from '../../data/row-index';
import type { SyncedTable } from '../../types';
import { pause } from '../../values/pause';
import { connectedSession } from './client';
import { pushRows } from './push';
import { holdsInlineMedia, offloadRowImagesToStorage } from './uploads';

const START_AFTER = 3500;
const PAUSE = 220;
const MAX_ROWS: [SyncedTable, number][] = [
  ['cal_events', 40],
  ['cal_memos', 20],
];

async function moveOldMedia(): Promise<void> {
  await pause(START_AFTER);
  // Taken after the wait: with no connection by then, or after a switch of workspace, the pass
  // ends at the next row.
  const session = connectedSession();
  for (const [table, most] of MAX_ROWS) {
    const old = rowsOf(table).filter((row) => row.id && !row.is_deleted && holdsInlineMedia(row));
    // Of 45 old events 40 are taken; the other 5 wait for a later page load.
    for (const { id } of old.slice(0, most)) {
      // Looked up afresh: the awaits for earlier rows leave time for this one to be replaced or
      // removed.
      const row = rowById(table, id);
      if (!session || session !== connectedSession()) return;
      if (!row) continue;
      await offloadRowImagesToStorage(row, session.id);
      await pushRows(table, [id]);
      await pause(PAUSE);
    }
  }
}

let hasRun = false;

export const scheduleCalStorageBackgroundMigration = command('scheduleCalStorageBackgroundMigration', () => {
  if (hasRun) return;
  // Set before the pass, so one that stops early isn't repeated until a reload.
  hasRun = true;
  moveOldMedia().catch((error) => console.warn('[CalStorage] background pass:', error));
});
