/*
 * Drives the screen lock through a browser page, from setting it to opening, resetting and
 * removing it. Each test opens its own page; those that need an existing lock put one into storage
 * with withLock, so they don't depend on one another. The page's clock is moved forward by hand to
 * get past the waiting period.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { USERS } from '../../../test/fixtures';
import { reload } from '../../../test/loading';
import { openPage, run, says, toastsOn } from '../../../test/page';
import { hashPin } from '../pin';
import { simpleHash } from './lock';

const OVERLAY = '#personal-cal-lock-overlay';
const withLock = (lock: object) => ({ storage: { zodaz_personal_cal_lock_v1: JSON.stringify(lock) } });

async function typePassword(page: Page, password: string) {
  await page.fill(`${OVERLAY} input`, password);
  await page.keyboard.press('Enter');
}

test('the lock is set, covers the page and its shortcuts, and returns in every new window', async () => {
  const page = await openPage();
  await run(page, 'openPersonalLockQuickSetup');
  const fields = page.locator('#personal-lock-quick-modal input');
  // One and 31 characters lie just outside the range of 2 to 30. 'a ' against 'a' shows that a
  // trailing blank counts. '0429' is refused because the hint holds the same digits, although a
  // blank splits them.
  for (const [password, again, error] of [
    ['a', 'a', '2~30자로'],
    ['a'.repeat(31), 'a'.repeat(31), '2~30자로'],
    ['a ', 'a', '확인이 일치하지 않습니다'],
    ['0429', '0429', '힌트에 비밀번호가 들어 있습니다'],
  ] as const) {
    await fields.nth(2).fill('생일 04 29');
    await fields.nth(0).fill(password);
    await fields.nth(1).fill(again);
    await page.keyboard.press('Enter');
    expect(await page.textContent('#personal-lock-quick-modal [role=alert]')).toContain(error);
  }
  await fields.nth(2).fill(' 한 글자와 빈칸 ');
  // The blank makes this password two characters long, just enough. Enter in the confirmation
  // field saves and locks at once, so the cover with its hint follows.
  await fields.nth(0).fill('a ');
  await fields.nth(1).fill('a ');
  await page.keyboard.press('Enter');
  await page.getByText('힌트: 한 글자와 빈칸').waitFor();

  // Pressed while covered. The check for #event-modal after unlocking proves that the shortcut did
  // nothing, not merely that the cover hid its result.
  await page.keyboard.press('Alt+KeyN');
  expect(await page.isVisible('#user-chip')).toBe(false);
  await run(page, 'showToast', '10분 전: 하늘카페 방문');
  expect(await page.getByText('10분 전: 하늘카페 방문').isVisible()).toBe(false);
  await typePassword(page, 'a');
  await page.getByText('비밀번호가 일치하지 않습니다. 다시 입력해 주세요.').waitFor();
  await typePassword(page, 'a ');
  await page.waitForSelector('#user-chip');
  expect(await page.isVisible('#event-modal')).toBe(false);

  // A reload keeps the window unlocked. A new page in the same context shares the storage but must
  // ask for the password itself.
  await reload(page);
  expect(await page.isVisible(OVERLAY)).toBe(false);
  const nextWindow = await page.context().newPage();
  await nextWindow.goto(page.url());
  await nextWindow.waitForSelector(OVERLAY);
  await page.keyboard.press('Control+Shift+KeyL');
  await page.waitForSelector(OVERLAY);
});

test('a forgotten password is reset by the owner’s PIN, and by nobody who merely stands there', async () => {
  const page = await openPage({
    ...withLock({ enabled: true, hash: simpleHash('secret') }),
    users: [{ ...USERS.admin, pin_code: hashPin('2580') }, USERS.staff],
  });
  // With a PIN stored, the reset word is just a wrong answer. The accepted answer must come last,
  // as it takes the cover away.
  for (const [answer, staysLocked] of [
    ['초기화', true],
    ['2580', false],
  ] as const) {
    await page.getByText('비밀번호를 잊으셨나요?').click();
    await page.fill('#custom-prompt-input', answer);
    await page.click('#custom-prompt-ok');
    await page.waitForSelector(staysLocked ? `${OVERLAY} [role=alert]` : '#user-chip');
  }
  // The reset deletes the stored lock; it does not only open this window.
  expect(await page.evaluate(() => localStorage['zodaz_personal_cal_lock_v1'])).toBeUndefined();
});

test('whoever knows no PIN waits a day, unless the lock was opened meanwhile', async () => {
  const page = await openPage({
    ...withLock({ enabled: true, hash: simpleHash('secret') }),
    users: [{ ...USERS.admin, pin_code: hashPin('2580') }],
  });
  // Leaves the field empty, which asks for the wait where a PIN exists.
  const forget = async () => {
    await page.getByText('비밀번호를 잊으셨나요?').click();
    await page.click('#custom-prompt-ok');
  };
  await forget();
  await page.getByText('03-11 07:00부터').waitFor();
  await typePassword(page, 'secret');
  await says(page, '잠금 초기화를 취소했습니다');

  await page.keyboard.press('Control+Shift+KeyL');
  await forget();
  // After 23 hours the reset is still refused, and forget asks a second time. Another 1:01 makes
  // 24:01 since the first of these requests, so asking again must not restart the wait.
  await page.clock.fastForward('23:00:00');
  await forget();
  expect(await page.isVisible(OVERLAY)).toBe(true);
  await page.clock.fastForward('01:01:00');
  // No dialog is confirmed here, because a wait that is over resets straight away.
  await page.getByText('비밀번호를 잊으셨나요?').click();
  await page.waitForSelector('#user-chip');
});

test('without any PIN a typed word removes a forgotten lock', async () => {
  const page = await openPage(withLock({ enabled: true, hash: simpleHash('secret') }));
  for (const [answer, staysLocked] of [
    ['열어줘', true],
    ['초기화', false],
  ] as const) {
    await page.getByText('비밀번호를 잊으셨나요?').click();
    await page.getByText('"초기화"라고 입력하세요').waitFor();
    await page.fill('#custom-prompt-input', answer);
    await page.click('#custom-prompt-ok');
    await page.waitForSelector(staysLocked ? `${OVERLAY} [role=alert]` : '#user-chip');
  }
  expect(await page.evaluate(() => localStorage['zodaz_personal_cal_lock_v1'])).toBeUndefined();
});

test('the settings card sets the lock, and removes it only for the password', async () => {
  const page = await openPage(withLock({ enabled: true, hash: '' }));
  await page.keyboard.press('Control+Shift+KeyL');
  expect(await toastsOn(page)).toEqual([]);
  await run(page, 'switchTab', 'settings');
  for (const id of ['#plock-inp-pw', '#plock-inp-pw2']) await page.fill(id, 'secret');
  await page.getByText('비밀번호 설정 / 변경').click();
  for (const [password, badge] of [
    ['wrong', '잠금 켜짐'],
    ['secret', '꺼짐'],
  ] as const) {
    // The button exists only while a lock is set, so the first round also proves that saving
    // worked.
    await page.click('#plock-btn-disable');
    await page.fill('#custom-prompt-input', password);
    await page.click('#custom-prompt-ok');
    expect(await page.textContent('#plock-status-badge')).toContain(badge);
  }
});
