/** Opening the capture studio for a party, whose facts are then looked up, from the command to the painted frame, in a large and in a small workspace. */
import type { Page } from 'playwright-core';
import { firmOf, median } from './ledger';
import { closeBrowser, launchPage } from './shared/page';

const ROUNDS = 11;

async function timeOpening(): Promise<number> {
  const page = window as unknown as Record<string, (...args: unknown[]) => unknown>;
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  await painted();
  const start = performance.now();
  page['openOcrReceiptModal']!({ source: 'psm', party: '거래처 1' });
  await painted();
  const time = performance.now() - start;
  if (!document.getElementById('ocr-vendor-name')) throw new Error('not opened');
  page['closeModal']!('ocr-receipt-modal');
  page['resetOcrStudioForm']!(true);
  return time;
}

/** A job has just changed, as it mostly has. */
async function openAfterChange(page: Page): Promise<number> {
  await page.evaluate('toggleQsmEventTaxStatus(state.events[5].id)');
  await page.waitForTimeout(400);
  return page.evaluate(timeOpening);
}

export default async function capture() {
  try {
    const pages: Page[] = [];
    for (const firm of [firmOf(20_000, 300), firmOf(200, 30)])
      pages.push((await launchPage({ ...firm, now: 'real' })).page);
    const times: number[][] = [[], []];
    for (let round = 0; round < ROUNDS; round++)
      for (const [at, page] of pages.entries()) times[at]!.push(await openAfterChange(page));
    const [many, few] = times.map(median) as [number, number];
    return {
      what: `opening the capture studio for a party, 20,000 events against 200 (${many.toFixed(0)} ms, ${few.toFixed(0)} ms)`,
      ratio: many / few,
      goal: 2,
    };
  } finally {
    await closeBrowser();
  }
}
