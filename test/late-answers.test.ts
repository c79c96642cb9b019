/** What arrives for a firm while the device moves on to the next one, whose rows a slow disk is still reading. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { foundFirm, openNewDevice, shows, startFirmCloud, stopFirmCloud, stored } from './firm-devices';
import { run } from './page';

// One cloud serves both tests, so each founds its firm under a code of its own, 'left' and
// 'first'. The device under test also has a firm of its own from its start, and that is the one it
// moves back to.
beforeAll(startFirmCloud);
afterAll(stopFirmCloud);

/** From now on the disk hands out no picture until the answer is called, and so no other firm's rows. */
async function holdDisk(page: Page) {
  // This runs inside the page. The mark on the body has three states: absent until the first read,
  // 'read' while one is held, 'free' afterwards. It stays 'free', so a second call on the same
  // loaded page would hold nothing.
  await page.evaluate(() => {
    const begin = IDBDatabase.prototype.transaction;
    IDBDatabase.prototype.transaction = function (...args) {
      const transaction = begin.apply(this, args);
      const isRead = args[0] === 'media' && document.body.dataset['disk'] !== 'free';
      if (!isRead) return transaction;
      document.body.dataset['disk'] = 'read';
      const store = transaction.objectStore('media');
      // A transaction is over when nothing more is asked of it.
      const ask = () => {
        // Each answered count asks for the next, so the transaction can't complete and whoever
        // waits for its end keeps waiting. Once the mark is 'free' no request follows, and it
        // completes by itself.
        if (document.body.dataset['disk'] !== 'free') store.count().onsuccess = ask;
      };
      ask();
      return transaction;
    };
  });
  return () =>
    page.evaluate(() => {
      document.body.dataset['disk'] = 'free';
    });
}

/** Moves on to a firm, and does something while its rows are being read. */
async function whileMoving(page: Page, code: string, meanwhile: () => Promise<void>) {
  const freeDisk = await holdDisk(page);
  // Not awaited here: the move can't end before the disk is freed below, so awaiting it would
  // hang. The mark 'read' then proves that the move has reached its read before anything else
  // happens.
  const moved = run(page, 'applyWorkspaceSwitch', code);
  await page.waitForSelector('body[data-disk="read"]');
  await meanwhile();
  await freeDisk();
  await moved;
  await page.waitForSelector('#sync-badge.online');
}

const accountOn = async (page: Page) =>
  (await run<{ bankAccount?: string }>(page, 'getQuoteSupplierConfig')).bankAccount;

test('an employee takes no account home that his firm changes while he leaves', async () => {
  const owner = await foundFirm('left');
  const pc = await openNewDevice();
  await pc.waitForSelector('#sync-badge.online');
  const home = (await stored(pc, 'zodaz_workspace_id'))!;
  await run(pc, 'applyWorkspaceSwitch', 'left', '', '', '외주기사', 'staff');
  await shows(pc, '외주기사', 'STAFF');
  await expect.poll(() => stored(pc, 'zodaz_device_owner_left')).toBe('false');
  await whileMoving(pc, home, async () => {
    await run(owner, 'saveQuoteSupplierConfig', { companyName: '한빛', bankAccount: '국민 222' });
    // The late change has to be seen on the device while the disk is still held. Without this wait
    // the test could pass merely because nothing had arrived yet.
    await expect.poll(() => accountOn(pc)).toBe('국민 222');
  });
  expect(await run(pc, 'syncQuoteSupplierConfigWithCloud')).toBeNull();
  // Nobody has saved an account at home, so it must be empty. '국민 222' here would have come along
  // from the firm he left.
  expect(await accountOn(pc)).toBe('');
});

test('an owner’s two firms each keep their account and what the assistant knows', async () => {
  const first = await foundFirm('first');
  const pc = await openNewDevice();
  await pc.waitForSelector('#sync-badge.online');
  const second = (await stored(pc, 'zodaz_workspace_id'))!;
  await run(pc, 'saveQuoteSupplierConfig', { companyName: '둘째', bankAccount: '농협 999' });
  await run(pc, 'applyWorkspaceSwitch', 'first', '', '', '김대표', 'admin');
  await pc.fill('#finance-pin-input', '1111');
  await pc.keyboard.press('Enter');
  await shows(pc, '김대표', 'ADMIN');
  await whileMoving(pc, second, async () => {
    await run(first, 'saveQuoteSupplierConfig', { companyName: '첫째', bankAccount: '국민 111' });
    await first.evaluate("aiSecretaryMemory.addOrUpdate({ fact: '하늘카페는 월요일에 쉰다' })");
    await expect.poll(() => accountOn(pc)).toBe('국민 111');
    // The fact is looked for in the whole storage, whatever its key, so that it has surely arrived
    // before the disk is freed.
    await expect.poll(() => pc.evaluate('JSON.stringify(localStorage)')).toContain('월요일에 쉰다');
  });
  expect(await accountOn(pc)).toBe('농협 999');
  expect(await pc.evaluate('aiSecretaryMemory.getAll()')).toEqual([]);
});
