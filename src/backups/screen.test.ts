import { expect, test } from 'vitest';
import { anEvent } from '../../test/fixtures';
import { openPage, run } from '../../test/page';

test('the backups are listed when the tab opens and after a backup, not by a redraw', async () => {
  const page = await openPage({ events: [anEvent()] });
  await page.evaluate(
    `window.listings = 0; window.calendarApp = { listBackups: async () => (listings++, []) }`,
  );
  await run(page, 'switchTab', 'audit');
  await page.click('#btn-create-backup');
  await page.locator('#backup-tbody tr', { hasText: '수동백업_' }).waitFor();
  await page.waitForSelector('#btn-create-backup:not([aria-busy])');

  const listings = await page.evaluate('listings');
  await run(page, 'batchUpsertToCloud', 'cal_events', [anEvent()]);
  await run(page, 'renderAll');
  await page.selectOption('#audit-action-filter', 'DELETE');
  await page.getByText('변경 기록이 없습니다.').waitFor();
  expect(await page.evaluate('listings')).toBe(listings);
});
