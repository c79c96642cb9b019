/*
 * Runs a real page through backup, deletion, edit and reload with 1100 rows, whose descriptions
 * alone come to 2.2 million characters. The order matters: the backup is taken before the
 * deletion, so restoring it brings all rows back.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { reload } from '../../../test/loading';
import { openPage, rowsOn, run } from '../../../test/page';

test('a store too large for localStorage, and its daily backup, come back from the real IndexedDB', async () => {
  const events = Array.from({ length: 1100 }, (_, i) =>
    anEvent({
      title: `일 ${i}`,
      start_date: '2020-01-01',
      end_date: '2020-01-01',
      description: '가'.repeat(2000),
    }),
  );
  const page = await openPage({ events });
  await run(page, 'quickDailyBackupNow');
  await run(page, 'deleteRowsForGood', 'cal_events', [events[1]!.id]);
  await run(page, 'saveChangesNow');
  // Not saved yet when the page goes.
  await run(page, 'upsertEventToCloud', { ...events[0], title: '마지막 수정' });
  await reload(page);
  const titles = (await rowsOn(page, 'events')).map(({ title }) => title);
  expect(titles).toEqual(['마지막 수정', ...events.slice(2).map(({ title }) => title)]);

  const [backup] = (await run(page, 'getBrowserDailyBackups')) as { dateKey: string }[];
  // Not awaited yet: the confirm button has to be clicked while the restore is pending. The count
  // rises from 1099 to 1100.
  const restoring = run(page, 'restoreFromBrowserBackup', backup!.dateKey);
  await page.click('#app-confirm-ok');
  await restoring;
  expect(await rowsOn(page, 'events')).toHaveLength(events.length);
});
