/*
 * Follows a quote's number through a browser page: from the printed paper into the saved job, the
 * calendar search, the studio and the vault. Each test prints first, reads the number off the
 * paper, and then expects the stored rows to carry that same number.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, rowsOn, run } from '../../test/page';
import { getEventQuoteData } from '../core/data/quote-data';

/**
 * Needs a paper that is already open, and closes it again, so that the next call can't read the
 * number of an earlier one.
 */
async function paperNumber(page: Page): Promise<string> {
  const viewer = page.frameLocator('#inapp-a4-viewer-iframe');
  const number = (await viewer.locator('#doc-no-val').textContent())!;
  await run(page, 'closeInAppPrintableViewer');
  return number;
}

test('a quote that went out before its job was saved keeps its number, and is found by it', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '간판 설치');
  await page.fill('#evt-client', '하늘카페');
  await page.fill('#evt-amount', '1100000');
  await page.press('#evt-amount', 'Tab');
  await run(page, 'openQuotePrintPreview');
  const number = await paperNumber(page);
  await page.click('#btn-save-event');

  // Another price is another version of the same quote.
  const [job] = await rowsOn(page, 'events');
  await run(page, 'openEventModal', job!.id);
  await page.fill('#evt-amount', '1000000');
  await page.click('#btn-save-event');
  await run(page, 'openEventQuotePrintById', job!.id);
  expect(await paperNumber(page)).toBe(number);
  const search = page.getByPlaceholder('일정 · 거래처 · 장소 검색');
  // One digit too many must hide the job. Without this step the next search would prove nothing,
  // as the job was in the grid already.
  await search.fill(`${number}0`);
  await page.waitForSelector('#calendar-grid >> text=간판 설치', { state: 'detached' });
  await search.fill(number);
  await page.waitForSelector('#calendar-grid >> text=간판 설치');

  await run(page, 'openQuoteStatementManagerModal', '', job!.id);
  await run(page, 'saveQsmToQuoteVault');
  await run(page, 'printFromQsmStudio');
  expect(await paperNumber(page)).toBe(number);

  // The vault counts on from its own numbers, and a copy is another quote.
  await run(page, 'saveQsmToQuoteVault', true);
  await run(page, 'duplicateEvent', job!.id);
  await page.click('#btn-save-event');
  // Four rows in sorted order: the copy has no number yet, the quote saved as new takes the
  // vault's first, and the job shares its number with its own saved quote.
  const numbers = (await rowsOn(page, 'events')).map((event) => getEventQuoteData(event)['quoteNo'] ?? '');
  expect(numbers.sort()).toEqual(['', 'QT-2026-0001', number, number]);
});

test('a quote that only its memo prices is kept when it goes out, as the work that the customer reads', async () => {
  const page = await openPage();
  await run(page, 'openQuoteStatementManagerModal');
  await page.fill('#qsm-client', '하늘카페');
  await page.fill('#qsm-memo', '유리창 시트지 교체 45만원');
  await run(page, 'printFromQsmStudio');
  // The memo's 45만원 is 45 × 10,000, so the paper's row and the stored total are both 450,000, and
  // the price is cut from the name.
  const row = page.frameLocator('#inapp-a4-viewer-iframe').locator('tbody tr', { hasText: '450,000' });
  expect(await row.first().innerText()).toMatch(/^1\s+유리창 시트지 교체\s/);
  const quoteNo = await paperNumber(page);
  expect(await rowsOn(page, 'events')).toMatchObject([
    { title: '하늘카페 유리창 시트지 교체', quote_data: { quoteNo, totalAmount: 450_000 } },
  ]);
});
