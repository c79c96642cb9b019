/** Opening the quote centre, from the command to the painted frame, in a large and in a small workspace. */
import type { Page } from 'playwright-core';
import { addDays, today } from '../../src/core/values/dates';
import { anEvent } from '../../test/fixtures';
import { pageIsReady } from '../../test/loading';
import { SIZES } from './shared/firm';
import { inBrowser } from './shared/page';
import { compare, inTurns, openFirms } from './shared/two-firms';

const ROUNDS = 9;
const FIRST_ROUNDS = 5;

/** Three years of jobs for a tenth as many clients; half of them have items, and every twentieth is a saved quote. */
function makeEvents(count: number) {
  return Array.from({ length: count }, (_, n) => {
    const items = [1, 2, 3].map((qty) => ({ name: `채널간판 ${n}`, qty, unitPrice: 55_000 }));
    const isSaved = n % 20 === 0;
    return anEvent({
      id: `event-${n}`,
      client_name: `거래처 ${n % (count / 10)}`,
      start_date: addDays(today(), -((n * 11) % 1095)),
      amount: isSaved ? 0 : 330_000,
      payment_status: isSaved ? 'quote_draft' : 'unpaid',
      quote_data: n % 2 ? undefined : { items, files: [], memo: '', vatMode: 'inclusive' },
    });
  });
}

const OPEN = `(async () => {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  await painted();
  const start = performance.now();
  openQuoteStatementManagerModal();
  await painted();
  const form = performance.now() - start;
  if (!document.getElementById('qsm-client')) throw new Error('not opened');
  while (!document.querySelector('#qsm-history-list tr[data-key]')) await painted();
  const lists = performance.now() - start;
  closeModal('quote-statement-manager-modal');
  return { form, lists };
})()`;

type Times = Record<'form' | 'lists', number>;

async function openAfterChange(page: Page): Promise<Times> {
  await page.evaluate(`toggleQsmEventTaxStatus('event-1')`);
  await page.waitForTimeout(400);
  return page.evaluate<Times>(OPEN);
}

/** A fresh start of the page, so that nothing has been cached or compiled for the studio. */
async function openAfterStart(page: Page): Promise<Times> {
  await page.reload();
  await pageIsReady(page);
  return openAfterChange(page);
}

export default inBrowser(async () => {
  const pages = await openFirms(SIZES.map((size) => ({ events: makeEvents(size), clients: [] })));
  const first = await inTurns(pages, FIRST_ROUNDS, openAfterStart);
  const later = await inTurns(pages, ROUNDS, openAfterChange);
  return (['form', 'lists'] as const).flatMap((part) => {
    const timesOf = (firms: Times[][]) => firms.map((rounds) => rounds.map((times) => times[part]));
    return [
      compare(`first opening of the studio, until its ${part} can be seen`, timesOf(first), 3),
      compare(`opening after a change, until its ${part} can be seen`, timesOf(later), 3),
    ];
  });
});
