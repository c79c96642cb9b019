/** What is taken back with the click or button that did it is in the books as before, and what is repeated begins anew. */
import { expect, test } from 'vitest';
import { newQuoteItem } from '../src/books/quotes/rows';
import type { CalendarEvent, QuoteData } from '../src/core/types';
import { anEvent } from './fixtures';
import { booksOf, PARTY } from './ledger';
import { openPage, rowsOn, run, toastsOn } from './page';

/**
 * One string serves as the job's image_data and as the dataUrl of 현장.png, so the picture and the
 * attached file are the same photo.
 */
const PHOTO = 'data:image/png;base64,iVBORw0KGgo=';
const items = [newQuoteItem('간판', 1, 200_000)];
/**
 * Spread into each quote. It has no totalAmount, which each test adds or casts away.
 */
const vatInside = { items, files: [], memo: '', vatMode: 'inclusive' as const };

// The job begins as 'none', an offer that is no debt yet. The first toggle makes it paid with
// 200,000, and the second has to lead back to 'none', not to 'unpaid', which would leave the
// client owing 200,000.
test('an offer that was marked as paid by mistake is owed by nobody afterwards, though it was saved meanwhile', async () => {
  const money = { amount: 200_000, expense_amount: 0, payment_status: 'none' };
  const quote_data = { ...vatInside, totalAmount: 200_000 };
  const page = await openPage({
    events: [anEvent({ id: 'offer', client_name: PARTY, ...money, quote_data })],
  });
  // A function, so that the balance is worked out in the page after the last toggle.
  const balance = () => run(page, 'computePartySignedBalance', PARTY, true);
  await run(page, 'toggleEventPaymentPaid', 'offer');
  expect(await rowsOn(page, 'events')).toMatchObject([{ payment_status: 'paid', paid_amount: 200_000 }]);
  // Saving through the form rewrites the job while it is paid. What it was before the first toggle
  // must outlast that, or the second toggle could not restore it.
  await run(page, 'openEventModal', 'offer');
  await page.fill('#evt-title', '하늘카페 정문 간판');
  await page.click('#btn-save-event');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  await run(page, 'toggleEventPaymentPaid', 'offer');
  expect(await rowsOn(page, 'events')).toMatchObject([{ payment_status: 'none' }]);
  expect(await balance()).toBe(0);
});

// Both copies are made of the same job, and only the client typed into the form differs. The PDF
// goes along to either client, the photo only to PARTY.
test("a copy keeps the first job's pictures for the same client only", async () => {
  const files = [
    { name: '현장.png', type: 'image/png', dataUrl: PHOTO },
    { name: '도면.pdf', type: 'application/pdf', dataUrl: 'data:application/pdf;base64,JVBERi0=' },
  ];
  const quote_data = { ...vatInside, files } as unknown as CalendarEvent['quote_data'];
  const job = anEvent({ id: 'job', client_name: PARTY, amount: 200_000, image_data: PHOTO, quote_data });
  const page = await openPage({ events: booksOf(job) });
  for (const client of [PARTY, '새봄상사']) {
    await run(page, 'duplicateEvent', 'job');
    await page.fill('#evt-client', client);
    await page.click('#btn-save-event');
    await page.waitForSelector('#event-modal', { state: 'hidden' });
  }
  // The job and its first copy both bear PARTY. A Map keeps the last entry of a key, so the later
  // row in the order of rowsOn is the one compared.
  const filesOf = new Map(
    (await rowsOn(page, 'events')).map(({ client_name, quote_data }) => [
      client_name,
      (quote_data as QuoteData).files.map(({ name }) => name),
    ]),
  );
  expect(filesOf.get(PARTY)).toEqual(['현장.png', '도면.pdf']);
  expect(filesOf.get('새봄상사')).toEqual(['도면.pdf']);
});

test('a paid expense that is called unpaid without a price is one that is owed, and the program says so', async () => {
  const sale = { client_name: PARTY, amount: 200_000, payment_status: 'unpaid', payment_method: '현금' };
  const job = anEvent({ id: 'job', ...sale });
  const page = await openPage({ events: booksOf(job) });
  // The order matters: the sale has to be saved as a purchase first, so that 'unpaid' then means
  // money the firm owes and not money it is owed.
  for (const status of ['expense', 'unpaid']) {
    await run(page, 'openEventModal', 'job');
    await run(page, 'onEventPaymentStatusChange', status);
    await page.click('#btn-save-event');
    // Only the turn from sale to purchase is asked about. The answer has to come before the wait
    // below, as the form closes only after it.
    if (status === 'expense') await page.getByRole('button', { name: '매입으로 바꾸기' }).click();
    await page.waitForSelector('#event-modal', { state: 'hidden' });
  }
  // The toast may come after the form has closed, hence the poll. Other toasts in the list do no
  // harm.
  await expect
    .poll(() => toastsOn(page))
    .toContainEqual(expect.stringMatching(/지출\/매입 내역 그대로.*줄 돈 200,000원/));
});
