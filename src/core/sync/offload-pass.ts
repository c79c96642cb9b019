/** Once per page: pictures that still lie inside old rows move to the file store, at an easy pace. */
import { command } from '../command';
import { pause } from '../pause';
import { rowById, rowsOf } from '../row-index';
import type { SyncedTable } from '../types';
import { openStay } from './client';
import { pushRows } from './push';
import { holdsInlineMedia, offloadRowImagesToStorage } from './uploads';

const START_AFTER = 3500;
const PAUSE = 220;
/**
 * The most rows of each table in one pass: of 45 events with inline media, 40 are handled and 5
 * wait for a later page load.
 */
const MOST_ROWS: [SyncedTable, number][] = [
  ['cal_events', 40],
  ['cal_memos', 20],
];

async function moveOldMedia(): Promise<void> {
  await pause(START_AFTER);
  const stay = openStay();
  for (const [table, most] of MOST_ROWS) {
    const old = rowsOf(table).filter((row) => row.id && !row.is_deleted && holdsInlineMedia(row));
    for (const { id } of old.slice(0, most)) {
      // Looked up anew, since the row may have been replaced or removed during the waits for
      // earlier ones.
      const row = rowById(table, id);
      // Checked before every row, so that the pass ends once the workspace's connection is closed
      // or replaced.
      if (!stay || stay !== openStay()) return;
      if (!row) continue;
      await offloadRowImagesToStorage(row, stay.id);
      await pushRows(table, [id]);
      await pause(PAUSE);
    }
  }
}

let hasRun = false;

export const scheduleCalStorageBackgroundMigration = command('scheduleCalStorageBackgroundMigration', () => {
  if (hasRun) return;
  // Set before the work starts and never reset: a pass that fails isn't repeated on this page.
  hasRun = true;
  moveOldMedia().catch((error) => console.warn('[CalStorage] background pass:', error));
});
