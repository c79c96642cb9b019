/** Two people at two PCs that are online note one payment at the same moment: both hear of it at once. */
import { expect, onTestFinished, test } from 'vitest';
import { startCloud } from '../cloud/server/index.ts';
import { aClient } from './fixtures';
import { openPage, rowsOn, run } from './page';

test('a payment that two devices note in the same second is named on both, and one tap takes one back', async () => {
  const cloud = await startCloud();
  onTestFinished(() => cloud.stop());
  const open = () =>
    openPage({
      now: 'real',
      clients: [aClient({ client_name: '하늘카페' })],
      storage: { zodaz_sb_url: cloud.url, zodaz_sb_key: cloud.anonKey },
    });
  const [first, second] = [await open(), await open()];
  for (const page of [first, second]) await page.waitForSelector('#sync-badge.online');
  await run(first, 'openEventModal');
  for (const [id, value] of [
    ['title', '간판 시공'],
    ['client', '하늘카페'],
    ['amount', '330000'],
  ])
    await first.fill(`#evt-${id}`, value!);
  await run(first, 'saveEventFromModal');
  await expect.poll(async () => (await rowsOn(second, 'events')).length).toBe(1);
  const [job] = await rowsOn(second, 'events');

  await run(first, 'openErpVoucherModal', '', { direction: 'collection', party: '하늘카페' });
  await first.fill('#erp-v-paid-amount', '330000');
  await Promise.all([run(second, 'toggleEventPaymentPaid', job!.id), run(first, 'saveErpVoucher')]);
  const buttons = [first, second].map((page) => page.getByRole('button', { name: '330,000원 하나 취소' }));
  for (const button of buttons) await button.waitFor();
  const owed = () =>
    Promise.all([first, second].map((page) => run(page, 'computePartySignedBalance', '하늘카페', true)));
  expect(await owed()).toEqual([-330_000, -330_000]);
  await buttons[1]!.click();
  for (const button of buttons) await button.waitFor({ state: 'detached' });
  await expect.poll(owed).toEqual([0, 0]);
});
