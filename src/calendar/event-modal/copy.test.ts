/*
 * Copies stored jobs through the event form in a browser page and compares the rows that end up
 * stored. The first test follows price, payment and item lines as the title of the copy changes;
 * the second follows the rows of a quote in both VAT modes. Both read the items through
 * `getLedgerData`, so they check what the ledger would list and not just the raw event.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { openPage, rowsOn, run, says } from '../../../test/page';
import { getLedgerData } from '../../books/rules/classify';

test('a copied job costs what its new title says, and what the first one did when that names no price; only what the new title says is paid', async () => {
  const page = await openPage();
  const save = async () => {
    await page.click('#btn-save-event');
    await page.waitForSelector('#event-modal', { state: 'hidden' });
  };
  await page.dblclick('.day-cell[data-date="2026-03-12"]');
  await page.fill('#evt-title', '대성상사 배너 2개 12만원 완납');
  await save();
  const paid = ['대성상사 배너 3개 18만원 계좌이체 받음', '대성상사 배너 3개 18만원 계약금 10만 받음'];
  // The empty string leaves the title that the form proposes: the expected row ends in "(복제)", has
  // lost the word for "paid in full", and so has 0 received.
  for (const title of ['', '대성상사 배너 3개 18만원', '대성상사 배너 재설치', ...paid]) {
    await page.click('.event-pill:has-text("12만원") >> nth=-1');
    await page.click('#event-modal footer >> text=일정 복제');
    await page.waitForSelector('#event-modal :text("새 일정 등록")');
    if (title) await page.fill('#evt-title', title);
    await page.fill('#evt-start-date', '2026-04-20');
    await save();
  }
  const sales = (await rowsOn(page, 'events')).map((event) => [
    event.title,
    event.client_name,
    event.amount,
    event.paid_amount,
    getLedgerData(event)
      .items.map(({ name, qty }) => `${name} ${qty}`)
      .join(),
  ]);
  // `sort` compares the rows as comma-joined text. A space sorts before a comma, so the two longer
  // titles that begin with "배너 3개 18만원" stand before the title that ends there.
  expect(sales.sort()).toEqual([
    ['대성상사 배너 2개 12만원 (복제)', '대성상사', 120_000, 0, '배너 2'],
    ['대성상사 배너 2개 12만원 완납', '대성상사', 120_000, 120_000, '배너 2'],
    ['대성상사 배너 3개 18만원 계약금 10만 받음', '대성상사', 180_000, 100_000, '배너 3'],
    ['대성상사 배너 3개 18만원 계좌이체 받음', '대성상사', 180_000, 180_000, '배너 3'],
    ['대성상사 배너 3개 18만원', '대성상사', 180_000, 0, '배너 3'],
    ['대성상사 배너 재설치', '대성상사', 120_000, 0, '배너 재설치 1'],
  ]);
});

test.each(['inclusive', 'exclusive'] as const)(
  'a copy of a quoted job (VAT %s) lists the former rows only while it is for the same work',
  async (vatMode) => {
    // The rows come to 1,800,000 + 20 × 45,000 = 2,700,000; with 10% VAT on top that is 2,970,000,
    // the price of the exclusive case.
    const items = [
      { name: '실크벽지', spec: '32평', qty: 1, unitPrice: 1_800_000 },
      { name: '욕실 타일', spec: '㎡', qty: 20, unitPrice: 45_000 },
    ];
    const job = anEvent({
      title: '[시공/설치] 거실 도배·욕실',
      client_name: '이영희',
      amount: vatMode === 'exclusive' ? 2_970_000 : 2_700_000,
      payment_status: 'unpaid',
      quote_data: { items, files: [], memo: '', vatMode, isSalesStatement: true },
    });
    const page = await openPage({ events: [job] });
    const copyFor = async (title: string) => {
      await run(page, 'duplicateEvent', job.id);
      await page.waitForSelector('#event-modal :text("새 일정 등록")');
      if (title) await page.fill('#evt-title', title);
      // Both copies get a price that differs from the sum of the rows, so the title alone decides
      // whether the rows stay.
      await page.fill('#evt-amount', '1200000');
      await page.click('#btn-save-event');
      await page.waitForSelector('#event-modal', { state: 'hidden' });
    };
    await copyFor('');
    await copyFor('[시공/설치] 작은방 도배');
    await says(page, '복제한 품목 2개는 빼고 [작은방 도배] 한 줄로');
    const copies = (await rowsOn(page, 'events')).filter(({ id }) => id !== job.id);
    expect(copies.map((copy) => [copy.amount, getLedgerData(copy).items.map(({ name }) => name)])).toEqual([
      [1_200_000, ['작은방 도배']],
      [1_200_000, ['실크벽지', '욕실 타일']],
    ]);
  },
);
