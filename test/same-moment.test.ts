/** Two people at two PCs that are online note one payment at the same moment: both hear of it at once. */
import { expect, onTestFinished, test } from 'vitest';
import { startCloud } from '../cloud/server/index.ts';
import { aClient } from './fixtures';
import { openPage, rowsOn, run, says } from './page';

/** Both have the job, which one of them has entered. */
async function openBoth(price: string) {
  // The cloud is stopped when the calling test ends, because onTestFinished registers with the
  // test that is running. So each test has a cloud of its own and starts without the other's
  // payments.
  const cloud = await startCloud();
  onTestFinished(() => cloud.stop());
  const open = () =>
    openPage({
      now: 'real',
      clients: [aClient({ client_name: '하늘카페' })],
      storage: { zodaz_sb_url: cloud.url, zodaz_sb_key: cloud.anonKey },
    });
  const [first, second] = [await open(), await open()];
  const pages = [first, second];
  for (const page of pages) await page.waitForSelector('#sync-badge.online');
  await run(first, 'openEventModal');
  for (const [id, value] of [
    ['title', '간판 시공'],
    ['client', '하늘카페'],
    ['amount', price],
  ])
    await first.fill(`#evt-${id}`, value!);
  await run(first, 'saveEventFromModal');
  // The job has to travel from the first page through the cloud to the second before anything else
  // happens. Its id is read from the second page, so it is known to be valid on both.
  await expect.poll(async () => (await rowsOn(second, 'events')).length).toBe(1);
  const [job] = await rowsOn(second, 'events');
  // What the party still owes, as each page works it out, in the order first, second. Below zero
  // means more was noted than the job costs.
  const owed = () =>
    Promise.all(pages.map((page) => run(page, 'computePartySignedBalance', '하늘카페', true)));
  /** A warning's button on both. */
  const findButtons = async (name: string) => {
    // The buttons stand in the order of the pages, so buttons[1] belongs to the second one. They
    // are locators, which look the button up again at each use, so one can be clicked twice or
    // awaited until it is gone.
    const buttons = pages.map((page) => page.getByRole('button', { name }));
    for (const button of buttons) await button.waitFor();
    return buttons;
  };
  return { first, second, pages, id: job!.id, owed, findButtons };
}

test('a payment that two devices note in the same second is named on both, and one tap takes one back', async () => {
  const { first, second, id, owed, findButtons } = await openBoth('330000');
  await run(first, 'openErpVoucherModal', '', { direction: 'collection', party: '하늘카페' });
  await first.fill('#erp-v-paid-amount', '330000');
  // Both start together, so neither note is made in the knowledge of the other. The job of 330,000
  // is then paid twice, 330,000 - 2 × 330,000 = -330,000, and taking one back gives 0.
  await Promise.all([run(second, 'toggleEventPaymentPaid', id), run(first, 'saveErpVoucher')]);
  const buttons = await findButtons('330,000원 하나 취소');
  expect(await owed()).toEqual([-330_000, -330_000]);
  // Another window has gone into staff mode. What is refused there is still to be put right.
  await second.evaluate(() => localStorage.setItem('zodaz_finance_lock_mode', 'locked'));
  await buttons[1]!.click();
  await says(second, '삭제 권한이 없습니다');
  await second.evaluate(() => localStorage.removeItem('zodaz_finance_lock_mode'));
  await buttons[1]!.click();
  for (const button of buttons) await button.waitFor({ state: 'detached' });
  await expect.poll(owed).toEqual([0, 0]);
  // The warning is read with that.
  const warnings = async () =>
    (await rowsOn(first, 'memos')).filter(({ scope }) => scope === 'money_warning');
  await expect.poll(warnings).toEqual([]);
});

test('one sum that both note on the job itself counts once, and one tap adds the other', async () => {
  // 1,000,000 - 300,000 = 700,000 while the two equal sums count as one, and 400,000 once the tap
  // has added the second.
  const { pages, id, owed, findButtons } = await openBoth('1000000');
  for (const page of pages) {
    // Both forms are open and filled before either is saved, so each starts from a job with
    // nothing paid.
    await run(page, 'openEventModal', id);
    await page.fill('#evt-paid-amount', '300000');
  }
  await Promise.all(pages.map((page) => run(page, 'saveEventFromModal')));
  const buttons = await findButtons('300,000원 하나 더하기');
  expect(await owed()).toEqual([700_000, 700_000]);
  await buttons[1]!.click();
  for (const button of buttons) await button.waitFor({ state: 'detached' });
  await expect.poll(owed).toEqual([400_000, 400_000]);
});
