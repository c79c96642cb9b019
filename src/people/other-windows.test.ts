/*
 * Opens two windows of one browser and checks that a lock or a change of user in the first reaches
 * the second without anything being done there.
 */
import { expect, test } from 'vitest';
import { anEvent, USERS } from '../../test/fixtures';
import { openPage, run } from '../../test/page';
import { pageIsReady, reload } from '../../test/program';
import { simpleHash } from './screen-lock/lock';

test('the other windows of a browser are locked, and change their user, with the one in which that was done', async () => {
  const lock = { enabled: true, hash: simpleHash('secret') };
  const page = await openPage({
    events: [anEvent({ payment_status: 'unpaid', amount: 770_000 })],
    storage: { zodaz_personal_cal_lock_v1: JSON.stringify(lock) },
  });
  // A page of the same context shares localStorage with the first, which is how followOtherWindows
  // hears of its writes.
  const other = await page.context().newPage();
  await other.goto(page.url());
  await pageIsReady(other);
  const [overlay, password] = ['#personal-cal-lock-overlay', '#personal-cal-lock-overlay input'];
  for (const each of [page, other]) {
    await each.fill(password, 'secret');
    await each.press(password, 'Enter');
    await each.waitForSelector(overlay, { state: 'detached' });
  }
  // The second window shows an amount before the change, so that its disappearance at the end
  // proves something.
  await other.getByText('매출 · 미수금 원장').click();
  await other.getByText('770,000').first().waitFor();

  await page.keyboard.press('Control+Shift+KeyL');
  await other.waitForSelector(overlay);
  for (const each of [page, other]) {
    await each.fill(password, 'secret');
    await each.press(password, 'Enter');
  }

  await page.click('#user-chip');
  await page.selectOption('#login-user-select', USERS.staff.id);
  await page.click('#btn-do-login');
  await other.locator('#user-chip', { hasText: USERS.staff.name }).waitFor();
  // Polled, since the storage event arrives in the other window a moment later.
  await expect.poll(() => other.getByText('770,000').count()).toBe(0);
  expect(await run(other, 'hasFinancePermission')).toBe(false);
  // After a reload the user can't come from memory any more.
  await reload(page);
  expect(await page.textContent('#user-chip')).toContain(USERS.staff.name);
});
