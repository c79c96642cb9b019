/*
 * Opens the real page with prepared events and checks the texts that the summary cards and the
 * command column show. Each test passes its own data, role or stored theme to openPage and then
 * polls, since the page may fill in its figures after it has opened. The expected strings are
 * exact, so a change to a fixture's amount or to the number format means working the totals out
 * again.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { demoFirm } from '../../test/demo-firm';
import { aClient, anEvent } from '../../test/fixtures';
import { openPage } from '../../test/page';

/**
 * Returns a function, not the texts, so that expect.poll can read the page afresh at each try. A
 * single reading therefore needs a second pair of brackets.
 */
const texts = (page: Page, selector: string) => () => page.locator(selector).allTextContents();
const figures = (page: Page) => texts(page, '.studio-kpi strong');

/**
 * Receivables come to 5,600,000: 1,000,000 less the 400,000 paid, plus the 5,000,000 job. March
 * sales are 1,000,000 only, as the paid 234,567 job began in February. The deleted job and the
 * draft quote enter neither sum, and the expense alone makes the 330,000 payable.
 */
const jobs = () => [
  anEvent({ amount: 1_000_000, paid_amount: 400_000, payment_status: 'partial' }),
  anEvent({
    start_date: '2026-02-27',
    end_date: '2026-03-02',
    amount: 234_567,
    payment_status: 'paid',
    is_done: true,
  }),
  // Runs today, but neither starts nor ends in March.
  anEvent({ start_date: '2026-02-20', end_date: '2026-04-03', amount: 5_000_000 }),
  anEvent({ start_date: '2026-01-06', recurrence_type: 'weekly' }),
  anEvent({ amount: 70_000, is_deleted: true }),
  anEvent({ start_date: '2026-01-15', payment_status: 'expense', expense_amount: 330_000, is_done: true }),
  anEvent({ amount: 900_000, payment_status: 'quote_draft' }),
];

test('the cards sum up the sales of the month shown, and what is owed today from all months', async () => {
  const page = await openPage({ events: jobs() });
  await expect.poll(figures(page)).toEqual(['3건 진행중', '1,000,000원', '5,600,000원', '330,000원']);
  expect(await texts(page, '.briefing-figure strong')()).toEqual(['100만원', '560만원', '33만원']);

  // Only the sales card follows the month. It falls to 0 although the 5,000,000 job ends on 3
  // April, while the day's count and both debts stay as they were.
  await page.click('#btn-next-month');
  await expect.poll(figures(page)).toEqual(['3건 진행중', '0원', '5,600,000원', '330,000원']);
  // Already paid, so it raises April's sales to 11 and leaves the receivables alone.
  const added = anEvent({ start_date: '2026-04-09', amount: 11, payment_status: 'paid' });
  await page.evaluate((event) => Reflect.get(window, 'batchUpsertToCloud')('cal_events', [event]), added);
  await expect.poll(async () => (await figures(page)())[1]).toBe('11원');
});

test('without the finance right no amount is in the page, and the day’s count still is', async () => {
  const page = await openPage({ events: jobs(), role: 'staff' });
  await expect.poll(figures(page)).toEqual(['3건 진행중', '🔒 잠금중', '🔒 잠금중', '🔒 잠금중']);
  // The first two badges are skipped: the finance lock replaces those of the two debt cards, which
  // would otherwise give counts.
  expect((await texts(page, '.studio-kpi small')()).slice(2)).toEqual(Array(2).fill('대표·관리자 전용'));
  expect(await texts(page, '.briefing-figure strong')()).toEqual(['잠금', '잠금', '잠금']);
});

test('the command column lists suppliers in ledger order, and the first three jobs left undone', async () => {
  const firm = demoFirm();
  // All share one date, so the list's first three can be told apart by title. The draft quote and
  // the weekly meeting are passed over although they come first, and '넷째' falls outside the limit.
  const late = (title: string, fields = {}) => anEvent({ title, start_date: '2026-11-03', ...fields });
  const page = await openPage({
    ...firm,
    storage: { zodaz_theme: 'studio_command' },
    clients: [aClient({ client_name: '가람시트', grade: 'partner' }), ...firm.clients],
    events: [
      late('보관한 견적', { payment_status: 'quote_draft' }),
      late('매주 회의', { recurrence_type: 'weekly' }),
      ...['첫째', '둘째', '셋째', '넷째'].map((title) => late(title)),
      ...firm.events,
    ],
  });
  await expect
    .poll(texts(page, '#studio-command-col .list-row'))
    .toEqual([
      '🏢 대한아크릴미지급 77.9만원',
      '🏢 빛나엘이디미지급 80.5만원',
      '🏢 우진철강정산완료 ✓',
      '🏢 가람시트정산완료 ✓',
      '첫째확인 ↗',
      '둘째확인 ↗',
      '셋째확인 ↗',
    ]);
  await page.locator('.list-row', { hasText: '둘째' }).click();
  expect(await page.inputValue('#evt-title')).toBe('둘째');
});
