/*
 * Plays out two losses of localStorage in a real browser page and checks what the next start makes
 * of the copy in IndexedDB. One test empties it under an open page, the other puts an older state
 * back. Copying runs in the background, so both wait until the copy holds the expected text before
 * they disturb localStorage.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { goTo, pageIsReady } from '../../../test/loading';
import { openPage, run } from '../../../test/page';

/**
 * A key that isn't stored reads as null, so comparing two results also shows a setting that
 * appeared or vanished.
 */
const settingsOf = (page: Page) =>
  page.evaluate(() => {
    const names = [
      'workspace_id',
      'workspace_passcode',
      'member_role',
      'finance_lock_mode',
      'current_user_id',
      'theme',
    ];
    return Object.fromEntries(names.map((name) => [name, localStorage.getItem(`zodaz_${name}`)]));
  });

const copyOf = (page: Page, key: string) =>
  page.evaluate(
    (key) =>
      new Promise((resolve) => {
        const request = indexedDB.open('zodaz_device_store');
        request.onsuccess = () => {
          const found = request.result.transaction('stores').objectStore('stores').get(`setting ${key}`);
          found.onsuccess = () => {
            request.result.close();
            resolve(found.result);
          };
        };
      }),
    key,
  );
const copyIs = (page: Page, key: string, text: string) => expect.poll(() => copyOf(page, key)).toBe(text);

test('a browser that has lost localStorage finds its firm, with the rights, the lock and the settings it had', async () => {
  const page = await openPage({
    role: 'staff',
    events: [anEvent({ title: '하늘카페 간판' })],
    storage: {
      zodaz_workspace_passcode: '1111',
      zodaz_member_role: 'staff',
      zodaz_finance_lock_mode: 'locked',
      zodaz_theme: 'midnight',
    },
  });
  const before = await settingsOf(page);
  await copyIs(page, 'zodaz_member_role', 'staff');
  // The test's rows come from localStorage, and IndexedDB has them after the first save.
  await run(page, 'saveStoreLocally', true);
  // The second round starts from settings that were themselves restored, so a restored state must
  // survive another loss.
  for (const start of [() => page.goto(page.url()), () => page.reload()]) {
    // The page is still open, and goes on saving its settings.
    await page.evaluate('localStorage.clear(); applyFontScale(110)');
    await run(page, 'saveStoreLocally', true);
    await start();
    await pageIsReady(page);
    await page.locator('.event-pill', { hasText: '하늘카페 간판' }).waitFor();
    expect(await settingsOf(page)).toEqual(before);
  }
});

test('after a power cut the later state counts: the firm that was left is not entered again', async () => {
  const page = await openPage();
  await copyIs(page, 'zodaz_workspace_name', '한빛광고기획');
  // The count goes into localStorage before the copy is committed, so this snapshot already holds
  // it.
  const onDisk = await page.evaluate(() => ({ ...localStorage }));
  await run(page, 'applyWorkspaceSwitch', 'nv-other', '다른 회사');
  await copyIs(page, 'zodaz_workspace_id', 'nv-other');
  // The page is closed by then: an open one would take the old state for a change, and copy it.
  const address = page.url();
  // A stylesheet of the same origin keeps localStorage within reach while no script of the page
  // runs.
  await goTo(page, new URL('base.css', address).href);
  await page.evaluate((entries) => {
    localStorage.clear();
    Object.assign(localStorage, entries);
  }, onDisk);
  await goTo(page, address);
  await pageIsReady(page);
  // If the snapshot counts 1, the switch has made the copy 2; 2 is higher, so the copy replaces
  // the snapshot.
  expect(await page.evaluate(() => localStorage.getItem('zodaz_workspace_id'))).toBe('nv-other');
});
