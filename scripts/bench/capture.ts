/** Opening the capture studio for a party, whose facts are then looked up, from the command to the painted frame, in a large and in a small workspace. */
import type { Page } from 'playwright-core';
import { firmsWithBooks } from './ledger';
import { inBrowser } from './shared/page';
import { compare, inTurns, openFirms } from './shared/two-firms';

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

export default inBrowser(async () => {
  const times = await inTurns(await openFirms(firmsWithBooks()), ROUNDS, openAfterChange);
  return compare('opening the capture studio for a party', times);
});
