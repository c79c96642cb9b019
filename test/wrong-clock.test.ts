/** A PC whose date was set wrong works in the same firm as the others. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { foundFirm, logIn, shows, startFirmCloud, stopFirmCloud } from './firm-devices';
import { USERS } from './fixtures';
import { openPage, rowsOn, run, says } from './page';

beforeAll(startFirmCloud);
afterAll(stopFirmCloud);

test.each([
  ['fast', '2032-03-05T09:00:00'],
  ['slow', '2015-01-01T09:00:00'],
])('a %s clock deletes nobody’s words', async (name, now) => {
  // The cloud is shared by both rounds, so each founds a firm of its own: `clock-fast` and
  // `clock-slow`.
  const code = `clock-${name}`;
  const owner = await foundFirm(code);
  const write = async (page: typeof owner, text: string) => {
    await run(page, 'toggleOfficeChatPanel', true);
    await page.fill('#office-chat-input', text);
    await page.press('#office-chat-input', 'Enter');
  };
  await owner.fill('#quick-memo-input', '지운 메모');
  await run(owner, 'addNewMemo');
  const memo = (await rowsOn(owner, 'memos')).find(({ content }) => content === '지운 메모')!;
  // The deleted memo still has to be among the rows at the end. To a PC in 2032 it looks years
  // old, which puts the purge below to the test.
  await run(owner, 'deleteMemoItem', memo.id);
  await write(owner, '내일 8시 상차');
  await owner.waitForSelector('#sync-badge.online');

  // The PC gets the cloud's address and key from the owner's page, and so works in the same firm.
  const cloud = await owner.evaluate(() => ({
    zodaz_sb_url: localStorage['zodaz_sb_url'],
    zodaz_sb_key: localStorage['zodaz_sb_key'],
  }));
  const pc = await openPage({
    now,
    storage: { ...cloud, zodaz_workspace_id: code, zodaz_current_user_id: '' },
  });
  await pc.waitForSelector('#sync-badge.online');
  await logIn(pc, USERS.admin.id, '1111');
  await shows(pc, USERS.admin.name, 'ADMIN');
  await says(pc, '날짜·시간이 맞지 않습니다');
  // Run by hand on the PC with the wrong date, after the warning has appeared.
  await run(pc, 'purgeExpiredArchivedMemos');
  await write(pc, '네');
  // Read on the owner's page, so "네" counts only when it has come through the cloud. "확인" then
  // goes the other way.
  const words = async () => (await rowsOn(owner, 'memos')).map(({ content }) => content);
  await expect.poll(words).toContain('네');
  await write(owner, '확인');
  await expect.poll(async () => (await rowsOn(pc, 'memos')).map(({ content }) => content)).toContain('확인');
  expect(await words()).toEqual(expect.arrayContaining(['지운 메모', '내일 8시 상차', '네', '확인']));
});

test('a clock that is set ahead shortens no wait for a new PIN', async () => {
  const owner = await foundFirm('clock-pin');
  await logIn(owner, USERS.admin.id, '1111');
  // `void` keeps `evaluate` from waiting for a dialog that the test has yet to answer.
  const forget = () => owner.evaluate(`void helpWithForgottenPin('${USERS.admin.id}')`);
  await forget();
  await owner.getByRole('button', { name: '초기화 신청' }).click();
  await owner.waitForSelector('#sync-badge.online');
  // Set ahead by 25 hours, or 90,000,000 ms, after the request was made. Asking again must bring
  // the warning and no field for a new PIN.
  await owner.clock.setSystemTime(Date.now() + 25 * 3_600_000);
  await forget();
  await says(owner, '날짜·시간이 맞지 않습니다');
  // `count` doesn't wait, so it comes after the message, when the page has decided.
  expect(await owner.locator('#custom-prompt-input').count()).toBe(0);
});
