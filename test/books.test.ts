/** A quarter's books kept on a PC and a phone, part of it offline. The expected balances are sums on paper. */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCloud } from '../cloud/server/index.ts';
import { EMPTY_QUOTE_DATA } from '../src/core/data/quote-data';
import { layLine } from './devices';
import { anEvent } from './fixtures';
import { openPage, rowsOn, run, runAgreed, takeErrors } from './page';

/**
 * Saves one voucher through the form and returns the id the page then focuses, with which the test
 * later edits, deletes and restores that voucher. With a VAT mode, the amount goes in as the
 * total; without one, as the amount paid, which suits collections and advances.
 */
async function enter(
  page: Page,
  direction: string,
  party: string,
  date: string,
  amount: number,
  vatMode?: string,
) {
  await run(page, 'openErpVoucherModal', '', { direction, party });
  await page.fill('#erp-v-date', date);
  await page.fill(vatMode ? '#erp-v-total-sum' : '#erp-v-paid-amount', String(amount));
  if (vatMode) {
    // The mode's list sits inside a details element, which has to be unfolded before an option can
    // be chosen.
    await page.click('#erp-v-details > summary');
    await page.selectOption('#erp-v-vat-mode', vatMode);
  }
  await run(page, 'saveErpVoucher');
  return page.evaluate<string>('psmFocusedStatementId');
}

test('both devices arrive at the balances on paper', async () => {
  const cloud = await startCloud();
  const line = await layLine(cloud.url);
  const device = (url: string, phone: boolean) =>
    openPage({ now: 'real', phone, storage: { zodaz_sb_url: url, zodaz_sb_key: cloud.anonKey } });
  // Registered before any page opens, so that the cloud and the line are also shut down when a
  // later step fails.
  onTestFinished(async () => {
    line.close();
    await cloud.stop();
  });
  const office = await device(cloud.url, false);
  await office.waitForSelector('#sync-badge.online');
  // Only the phone reaches the cloud through the line, so cutting it leaves the office connected.
  const phone = await device(line.url, true);

  async function expectBalances(party: string, sales: number, purchases: number) {
    for (const page of [office, phone]) {
      // A function, not a value: each poll computes both balances afresh until the device has
      // caught up.
      const balances = () =>
        Promise.all([true, false].map((isSales) => run(page, 'computePartySignedBalance', party, isSales)));
      await expect.poll(balances).toEqual([sales, purchases]);
    }
  }

  const opening = { ...EMPTY_QUOTE_DATA, voucherType: 'opening_balance', totalAmount: 500_000 };
  await run(
    office,
    'upsertEventToCloud',
    anEvent({ client_name: '금강', start_date: '2025-12-31', quote_data: opening }),
  );
  await enter(office, 'sales', '금강', '2026-01-05', 110_000, 'inclusive');
  await enter(office, 'sales', '금강', '2026-01-12', 200_000, 'exclusive');
  await enter(office, 'sales', '금강', '2026-01-20', 70_000, 'none');
  await enter(office, 'prepaid_out', '금강', '2026-01-21', 100_000);
  // Sales: 500,000 opening + 110,000 + 220,000 (200,000 plus 10% VAT) + 70,000 = 900,000. The
  // advance paid out counts as minus 100,000 on the purchase side.
  await expectBalances('금강', 900_000, -100_000);

  // Each device pays into the same opening balance and spends the same advance.
  line.cut();
  const collection = await enter(office, 'collection', '금강', '2026-02-02', 300_000);
  await enter(office, 'purchase', '금강', '2026-02-03', 88_000, 'inclusive');
  await enter(phone, 'collection', '금강', '2026-02-04', 550_000);
  await enter(phone, 'purchase', '금강', '2026-02-05', 66_000, 'inclusive');
  await run(phone, 'openGiroBillManagerModal', '전력공사');
  await run(phone, 'toggleQuickGiroBillForm');
  await phone.fill('#gbm-q-due-date', '2026-02-25');
  await phone.fill('#gbm-q-amount', '48000');
  await run(phone, 'submitQuickGiroBill');
  await run(phone, 'closeStudioWorkspaceModals');
  line.mend();
  await run(phone, 'manualCloudSyncNow');
  // Sales: 900,000 - 300,000 - 550,000 = 50,000. Purchases: -100,000 + 88,000 + 66,000 = 54,000. A
  // payment lost or counted twice in the sync would show here.
  await expectBalances('금강', 50_000, 54_000);
  await expect
    .poll(() => run(office, '_getCachedGiroBills'))
    .toMatchObject([{ issuerName: '전력공사', dueDate: '2026-02-25', totalAmount: 48_000 }]);

  // The phone edits a voucher the office entered while the line was cut. 20,000 more collected
  // takes sales from 50,000 to 30,000.
  await run(phone, 'openErpVoucherModal', collection);
  await phone.fill('#erp-v-paid-amount', '320000');
  await run(phone, 'saveErpVoucher');
  await expectBalances('금강', 30_000, 54_000);

  // Not awaited yet: the deletion finishes only after the click on the confirmation below.
  const deleted = run(office, 'quickDeleteEventById', collection);
  await office.click('#app-confirm-ok');
  await deleted;
  // Without the collection of 320,000, that much is owed again: 30,000 + 320,000.
  await expectBalances('금강', 350_000, 54_000);

  await run(office, 'openErpPartyModal', '금강');
  await office.fill('#erp-p-name', '금강건설');
  await office.selectOption('#erp-p-vat-calc', 'exclusive');
  await run(office, 'saveErpPartyModal');
  // The voucher went to the trash under the old name, yet must count for the renamed party once
  // restored.
  await runAgreed(office, 'restoreTrashItem', 'event', collection);
  await expectBalances('금강건설', 30_000, 54_000);
  // The array must match in length too, so a row left under the old name fails this.
  await expect.poll(() => rowsOn(phone, 'clients')).toMatchObject([{ client_name: '금강건설' }]);
  expect(await run(phone, 'getPartyMasterConfig', '금강건설')).toMatchObject({ vatCalc: 'exclusive' });

  // The office has its own copy of these settings by now, which must not hide the phone's later change.
  await run(phone, 'openErpPartyModal', '금강건설');
  await phone.selectOption('#erp-p-vat-calc', 'none');
  await phone.fill('#erp-p-bank', '국민 123');
  await run(phone, 'saveErpPartyModal');
  await expect
    .poll(() => run(office, 'getPartyMasterConfig', '금강건설'))
    .toMatchObject({ vatCalc: 'none', bankAccount: '국민 123' });
  // The browser logs each attempt to connect over the cut line.
  expect(takeErrors(phone).filter((error) => !error.startsWith('WebSocket connection'))).toEqual([]);
});
