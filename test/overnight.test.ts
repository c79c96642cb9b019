/** Windows stay open overnight: whatever they propose or show of "today" is the new day's in the morning. */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCloud } from '../cloud/server/index.ts';
import { layLine } from './devices';
import { anEvent } from './fixtures';
import { openPage, rowsOn, run, takeErrors } from './page';

/**
 * At +09:00 this is six hours before a new day, month and year, so one night changes all three at
 * once.
 */
const EVENING = '2026-12-31T18:00:00+09:00';
/**
 * Jumps from 18:00 to 09:00 on 1 January 2027. A timer that came due in between fires at most
 * once, as after a computer's sleep.
 */
const sleepUntilMorning = (page: Page) => page.clock.fastForward('15:00:00');

test('a line of the ledger, a voucher and a quote that were opened last year are dated today', async () => {
  const page = await openPage({ now: EVENING });
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await page.click('#psm-btn-quick-top');
  await page.fill('#psm-q-date', '2026-12-15');
  await page.fill('#psm-q-vendor', '하늘카페');
  await page.fill('#psm-q-items', '간판');
  await page.fill('#psm-q-total', '100000');
  await page.click('#btn-psm-q-submit');
  // The row proves that the line was saved before the period changes and two more windows open.
  await page.waitForSelector('tr:has-text("2026-12-15")');
  await page.selectOption('#psm-period-filter', 'this_month');
  await run(page, 'openErpVoucherModal');
  await run(page, 'openQuoteStatementManagerModal');
  await sleepUntilMorning(page);

  // In the evening `this_month` began on 1 December. The filter is not touched again, so its
  // window has to move by itself.
  expect(await run(page, 'getPsmDateWindow')).toMatchObject({ startDate: '2027-01-01' });
  expect(await page.inputValue('#qsm-date')).toBe('2027-01-01');
  expect(await page.inputValue('#erp-v-date')).toBe('2027-01-01');
  await run(page, 'closeStudioWorkspaceModals');
  await run(page, 'openPurchaseStatementManagerModal', '하늘카페', 'sales');
  await page.click('#psm-btn-quick-top');
  // The quick line last held 2026-12-15. Opened anew, it has to propose the new day instead of
  // that date.
  expect(await page.inputValue('#psm-q-date')).toBe('2027-01-01');
});

test('a stored voucher, a chosen day and a line that is being typed keep their day', async () => {
  // Dated the day before EVENING, so its day can be mistaken neither for the old today nor for the
  // new one.
  const sale = anEvent({
    client_name: '하늘카페',
    amount: 50_000,
    start_date: '2026-12-30',
    payment_status: 'unpaid',
  });
  const page = await openPage({ now: EVENING, events: [sale] });
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await page.click('#psm-btn-quick-top');
  await page.fill('#psm-q-date', '2026-12-15');
  await page.fill('#psm-q-items', '간판');
  await run(page, 'openErpVoucherModal', sale.id);
  await sleepUntilMorning(page);
  expect(await page.inputValue('#erp-v-date')).toBe('2026-12-30');
  expect(await page.inputValue('#psm-q-date')).toBe('2026-12-15');
  // Reads the stored event instead of the field: the night must not redate the sale behind an open
  // voucher.
  expect((await rowsOn(page, 'events'))[0]!.start_date).toBe('2026-12-30');
});

test('the calendar shows the new day and its month in the morning, but stays where somebody is at work', async () => {
  const page = await openPage({ now: EVENING });
  await page.click('.day-cell[data-date="2026-12-24"]');
  await sleepUntilMorning(page);
  await page.waitForSelector('.day-cell.today.selected[data-date="2027-01-01"]');

  // 09:00 plus 14:50 is 23:50. The 20th is clicked then, and twelve minutes later it is 00:02 on 2
  // January: the mark of today moves on, but so fresh a selection stays.
  await page.clock.fastForward('14:50:00');
  await page.click('.day-cell[data-date="2027-01-20"]');
  await page.clock.fastForward('12:00');
  await page.waitForSelector('.day-cell.today[data-date="2027-01-02"]');
  expect(await page.getAttribute('.day-cell.selected', 'data-date')).toBe('2027-01-20');
});

test('an empty form of a new event becomes one of the new day, one that was begun stays', async () => {
  const page = await openPage({ now: EVENING });
  await page.click('#btn-new-event');
  await page.waitForSelector('#evt-title');
  await sleepUntilMorning(page);
  expect(await page.inputValue('#evt-start-date')).toBe('2027-01-01');
  await page.fill('#evt-title', '새해 인사');
  // One more day, to 09:00 on 2 January. The typed title makes the form a begun one, so it keeps 1
  // January.
  await page.clock.fastForward('24:00:00');
  expect(await page.inputValue('#evt-start-date')).toBe('2027-01-01');
  expect(await page.inputValue('#evt-title')).toBe('새해 인사');
});

test('a window that was left with the cursor in a field finds the cloud again by itself', async () => {
  const cloud = await startCloud();
  const line = await layLine(cloud.url);
  onTestFinished(async () => {
    line.close();
    await cloud.stop();
  });
  const page = await openPage({ storage: { zodaz_sb_url: line.url, zodaz_sb_key: cloud.anonKey } });
  await page.waitForSelector('#sync-badge.online');
  await page.focus('#calendar-search');
  line.cut();
  await page.clock.fastForward('02:00');
  // The page has to notice the cut before the line is mended, or the last wait could pass without
  // any reconnecting.
  await page.waitForSelector('#sync-badge:not(.online)');
  line.mend();
  await page.clock.fastForward('02:00');
  await page.waitForSelector('#sync-badge.online');
  // The browser reports the cut connection.
  takeErrors(page);
});
