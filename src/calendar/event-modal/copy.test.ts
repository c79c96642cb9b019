import { expect, test } from 'vitest';
import { openPage, rowsOn } from '../../../test/page';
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
  expect(sales.sort()).toEqual([
    ['대성상사 배너 2개 12만원 (복제)', '대성상사', 120_000, 0, '배너 2'],
    ['대성상사 배너 2개 12만원 완납', '대성상사', 120_000, 120_000, '배너 2'],
    ['대성상사 배너 3개 18만원 계약금 10만 받음', '대성상사', 180_000, 100_000, '배너 3'],
    ['대성상사 배너 3개 18만원 계좌이체 받음', '대성상사', 180_000, 180_000, '배너 3'],
    ['대성상사 배너 3개 18만원', '대성상사', 180_000, 0, '배너 3'],
    ['대성상사 배너 재설치', '대성상사', 120_000, 0, '배너 재설치 1'],
  ]);
});
