/*
 * Opens the page with given jobs and checks that it comes up whole: on desktop and phone, with its
 * slots filled, with damaged rows among good ones, and while the host is still reading its store.
 * Each test opens a page of its own, so they share no state and can run in any order.
 */
import { expect, test } from 'vitest';
import { anEvent } from './fixtures';
import { pageIsReady } from './loading';
import { openPage, run } from './page';

test.each([{ phone: false }, { phone: true }])('the page starts with its jobs (%o)', async ({ phone }) => {
  const page = await openPage({ phone, events: [anEvent({ title: '바다식당 어닝 교체' })] });
  await page.getByText('바다식당 어닝 교체').first().waitFor({ state: 'attached' });
  expect(await page.evaluate(() => isSecureContext)).toBe(!phone);
});

test('every slot is filled', async () => {
  expect(await run(await openPage(), 'emptySlots')).toEqual([]);
});

test('rows with broken fields are drawn', async () => {
  // Each field has the wrong shape: null in a list, an object or a text instead of a list, a
  // number instead of files.
  const broken = {
    subtasks: [null],
    excluded_dates: {},
    attendees: 'x',
    quote_data: { items: [null], files: 3, ledgerBook: 5, isSalesStatement: true, totalAmount: 1000 },
  };
  const job = { ...anEvent({ title: '바다식당 어닝 교체', amount: 1000 }), ...broken } as never;
  const page = await openPage({ events: [job, anEvent({ title: '하늘카페 간판' })] });
  // The healthy job counts as much as the broken one: a bad row must not keep the others from
  // being drawn.
  for (const title of ['바다식당 어닝 교체', '하늘카페 간판'])
    await page.locator('.event-pill', { hasText: title }).waitFor();
  for (const screen of ['openPurchaseStatementManagerModal', 'openQuoteStatementManagerModal'])
    await run(page, screen);
});

test('the month of the last time is there at once, and takes input when the rows are read', async () => {
  const page = await openPage({ events: [anEvent({ title: '바다식당 어닝 교체' })] });
  // The host names the workspace, and is still reading the store.
  await page.addInitScript(() => {
    // The first call is answered at once with null. The second gets a promise whose resolver is
    // put on window as answer, so the test decides when reading ends. The script takes effect with
    // the reload, not on the page already loaded.
    let asked = 0;
    const loadLocalDb = () =>
      asked++ ? new Promise((answer) => Object.assign(window, { answer })) : Promise.resolve(null);
    Object.assign(window, { calendarApp: { loadLocalDb } });
  });
  await page.reload();
  const pill = page.locator('.event-pill', { hasText: '바다식당 어닝 교체' });
  const form = page.locator('#event-modal');
  // The pill is there before the rows are read, but this click must open nothing. The same click
  // after the answer opens the form.
  await pill.click();
  await page.waitForFunction('window.answer');
  expect(await form.isVisible()).toBe(false);
  await page.evaluate('answer(null)');
  await pageIsReady(page);
  await pill.click();
  await form.waitFor();
});
