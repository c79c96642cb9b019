/*
 * Checks in a browser page that the month grid fits its window and that a printed month isn't cut
 * to what the screen has room for. Both tests judge by laid-out sizes, since a job can be in the
 * DOM and still be clipped by its cell or panel.
 */
import { expect, test } from 'vitest';
import { demoFirm } from '../../test/demo-firm';
import { anEvent, TODAY } from '../../test/fixtures';
import { openPage } from '../../test/page';

test('a small window shows the whole month and a job of today', async () => {
  const page = await openPage({ ...demoFirm(), viewport: { width: 1024, height: 700 } });
  const grid = page.locator('#calendar-grid');
  // Polled, because the number of rows is set only after the grid has been measured. Zero means
  // that no part of the grid has to be scrolled to.
  await expect.poll(() => grid.evaluate((el) => el.scrollHeight - el.clientHeight)).toBe(0);
  expect(await grid.locator('[data-date="2026-12-16"] .event-pill').count()).toBe(3);
  const isInSight = await page
    .locator('#selected-day-events h3')
    .first()
    .evaluate((title) => {
      const { bottom } = title.getBoundingClientRect();
      return bottom <= title.closest('.day-panel-body')!.getBoundingClientRect().bottom;
    });
  expect(isInSight).toBe(true);
  // The post-its are folded: a tab opens them and closes them again.
  const tab = page.locator('[data-memoscope="personal"]');
  await tab.click();
  await page.waitForSelector('#quick-memo-input', { state: 'visible' });
  await tab.click();
  await page.waitForSelector('#quick-memo-input', { state: 'hidden' });
});

test('the printed month shows every job of a busy day', async () => {
  const events = Array.from({ length: 9 }, (_, i) => anEvent({ title: `시공 ${i}` }));
  const page = await openPage({ events });
  const day = page.locator(`[data-date="${TODAY}"]`);
  expect(await day.locator('.event-pill').count()).toBe(4);
  // What isn't shown is counted.
  expect(await day.locator('.day-more').textContent()).toBe('+5');
  await page.emulateMedia({ media: 'print' });
  // Emulating print changes only the styles that apply. The page's own print handlers wait for
  // this event, so it is sent by hand.
  await page.evaluate(() => window.dispatchEvent(new Event('beforeprint')));
  const { bottom } = await day.evaluate((cell) => cell.getBoundingClientRect());
  // Counting starts at 0, so this is the ninth title, one of the five that +5 stood for.
  const last = await day.getByText('시공 8').evaluate((title) => title.getBoundingClientRect());
  expect(last.bottom).toBeLessThan(bottom);
  await page.evaluate(() => window.dispatchEvent(new Event('afterprint')));
  expect(await day.locator('.event-pill').count()).toBe(4);
});
