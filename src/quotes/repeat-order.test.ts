/*
 * Runs the quote studio in a browser page and checks when booking a quote changes the job it
 * belongs to, and when it makes another. The tests seed a page with events or fill the studio's
 * fields, act by clicks and by the functions named in run(), and read the stored events back. Jobs
 * and saved quotes lie in the same list and are told apart by payment_status. Where a click starts
 * a save, a poll or an expected message comes before the rows are judged, because the click itself
 * doesn't wait for the write.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent, TODAY } from '../../test/fixtures';
import { openPage, rowsOn, run, says } from '../../test/page';
import { getEventQuoteData } from '../core/data/quote-data';
import type { CalendarEvent, QuoteData } from '../core/types';

/**
 * One row of 1 × 500,000 with VAT included, so the total is 500,000 as well. The order and the
 * quote share this array: a test that needs other rows builds new ones and leaves these alone.
 */
const ROWS = [{ name: '돌출간판', qty: 1, unitPrice: 500_000 }];
const quoteData = { items: ROWS, files: [], memo: '', vatMode: 'inclusive' as const };

/** An order of March, delivered and paid, with the quote that it came from. */
const order = anEvent({
  id: 'march',
  title: '[시공/설치] 돌출간판',
  client_name: '하늘카페',
  start_date: '2026-03-05',
  description: '사장님 깐깐하심, 외주 마진 주의',
  amount: 500_000,
  paid_amount: 500_000,
  payment_status: 'paid',
  quote_data: quoteData,
});
/**
 * The quote and its job are tied by linkedEventId, which holds the order's id. Tests that need a
 * quote not yet booked replace it with an empty string. The title and the date differ from the
 * order's, so that a test can see whether one was written over the other.
 */
const quote = anEvent({
  id: 'quote',
  title: '돌출간판',
  client_name: '하늘카페',
  start_date: '2026-02-20',
  payment_status: 'quote_draft',
  quote_data: {
    ...{ ...quoteData, isSavedQuoteVault: true, quoteNo: 'QT-2026-0001', version: 1 },
    ...{ totalAmount: 500_000, linkedEventId: 'march' },
  } as CalendarEvent['quote_data'],
});

/**
 * Leaves out saved quotes, which are events too. The order is that of rowsOn, and the tests count
 * on the job made last standing first, whatever its date.
 */
const jobsOn = async (page: Page) =>
  (await rowsOn(page, 'events')).filter((row) => row.payment_status !== 'quote_draft');

test('a second order from a saved quote is a job of its own, by each way', async () => {
  const page = await openPage({ events: [order, quote] });
  await run(page, 'openQuoteStatementManagerModal', '', 'quote');
  await page.fill('#qsm-date', '2026-04-10');
  // Two signs at 500,000 make the 1,000,000 expected below. The save that follows is the one for a
  // new quote, so the quote linked to the March order stays in the vault beside it.
  await page.fill('.qsm-inp-qty', '2');
  await page.click('.studio-more');
  await page.click('#btn-qsm-save-vault-new');
  await says(page, '[저장된 견적 보관함]에 저장되었습니다!');
  await page.locator('#qsm-vault-list').getByText('달력반영').first().click();
  await expect.poll(async () => (await jobsOn(page)).length).toBe(2);
  const [second, first] = await jobsOn(page);
  expect(second).toMatchObject({ start_date: '2026-04-10', amount: 1_000_000, payment_status: 'unpaid' });
  // An unchanged updated_at shows that the March order was not even rewritten with equal values,
  // which its date and amount alone couldn't tell.
  expect(first).toMatchObject({ start_date: '2026-03-05', amount: 500_000, updated_at: order.updated_at });

  // The last row is the older quote, whose job is paid in full. Booking it must therefore ask
  // first, and the answer here gives a third job, dated today rather than on the day of the quote
  // or of the March order.
  await page.locator('#qsm-vault-list').getByText('달력반영').last().click();
  const question = page.locator('#app-fork-modal');
  await question.getByText('수금이 끝난 일정입니다.').waitFor();
  await question.getByText('새 일정', { exact: true }).click();
  await expect.poll(async () => (await jobsOn(page)).length).toBe(3);
  const orders = (await jobsOn(page)).map(({ amount, start_date }) => [amount, start_date]);
  expect(orders).toEqual([
    [500_000, TODAY],
    [1_000_000, '2026-04-10'],
    [500_000, '2026-03-05'],
  ]);
});

test('a saved quote that two devices promote becomes one job, offline and while it lies open', async () => {
  const data = { ...(quote.quote_data as QuoteData), linkedEventId: '' };
  const devices = [1, 2].map(() => openPage({ events: [{ ...quote, quote_data: data }] }));
  const [one, other] = (await Promise.all(devices)) as [Page, Page];
  await run(other, 'openQuoteStatementManagerModal', '', 'quote');
  // Both devices load the quote before either books it, so the second one's studio still holds a
  // quote without a job when the first has made one.
  for (const page of [one, other]) await run(page, 'loadSavedQuoteFromVault', 'quote');
  await run(one, 'promoteVaultQuoteToCalendar', 'quote');
  const [job] = await jobsOn(one);
  // The other device hears of it.
  await other.evaluate(
    ([row, linkedEventId]) => {
      // Stands in for what a sync would bring: the colleague's job goes in front, so the quote,
      // the single event there before, moves to index 1 and gets its link. The events are cloned,
      // so the studio can't pass by still holding the same objects, and the cache is dropped
      // because the list changed from outside.
      const { state } = window as unknown as { state: { events: CalendarEvent[] } };
      state.events = [row, ...state.events.map((event) => structuredClone(event))];
      Object.assign(state.events[1]!.quote_data!, { linkedEventId });
      (window as unknown as { invalidatePsmStatementsCache(): void }).invalidatePsmStatementsCache();
    },
    [{ ...job!, id: 'by colleague' }, 'by colleague'] as const,
  );
  // The save must find the job through the link that came in meanwhile. The job was renamed to 'by
  // colleague' because booking this quote gives an equal id on another device, as the offline page
  // shows; under its own id, a second job made here would look like the one that was found.
  await other.click('#btn-qsm-save-calendar');
  await says(other, '업데이트되었습니다');
  expect((await jobsOn(other)).map(({ id }) => id)).toEqual(['by colleague']);

  const offline = await openPage({ events: [{ ...quote, quote_data: data }] });
  await run(offline, 'promoteVaultQuoteToCalendar', 'quote');
  // This page never heard of the first device, yet its job gets the same id. Two offline bookings
  // of one quote can thus meet as one row; a random id would leave two.
  expect((await jobsOn(offline)).map(({ id }) => id)).toEqual([job!.id]);
});

test('what was agreed on is the quote from then on: the earlier version, or a part of it', async () => {
  const [sign, crane] = [ROWS[0]!, { name: '스카이차', qty: 1, unitPrice: 300_000 }];
  // Version 1 came to 500,000 + 300,000 = 800,000. The current version 2 has the sign at 400,000
  // and so comes to 700,000, which makes it plain from the total which of the two was booked.
  const earlier = {
    version: 1,
    totalAmount: 800_000,
    vatMode: 'inclusive',
    items: [sign, crane],
    title: '돌출간판',
  };
  const data = {
    ...(quote.quote_data as QuoteData),
    ...{ linkedEventId: '', version: 2, totalAmount: 700_000, versionHistory: [earlier] },
    items: [{ ...sign, unitPrice: 400_000 }, crane],
  };
  const page = await openPage({ events: [{ ...quote, quote_data: data }] });
  await run(page, 'openQuoteStatementManagerModal');
  // Gives the amount of each job, then the version and total of the saved quote. One comparison
  // thus checks that job and quote agree and that no second job appeared, since another amount
  // would lengthen the list.
  const bookedAndOffered = async () => {
    const { version, totalAmount } = getEventQuoteData(
      (await rowsOn(page, 'events')).find(({ id }) => id === 'quote')!,
    ) as QuoteData & { version: number };
    return [...(await jobsOn(page)).map(({ amount }) => amount), version, totalAmount];
  };
  const vault = page.locator('#qsm-vault-list');
  await vault.getByText('이전 v1').click();
  await page.selectOption('#qsm-payment-status', 'unpaid');
  await page.click('#btn-qsm-save-calendar');
  await says(page, '통합 장부에 등록되었습니다');
  // Going back to version 1 doesn't reuse its number: the old rows on top of version 2 become
  // version 3, at 800,000 in both job and quote.
  expect(await bookedAndOffered()).toEqual([800_000, 3, 800_000]);
  await vault.getByText('계약확정').waitFor();

  // Opened again to book the payment, the refused price doesn't return, and nobody asks about unsaved text.
  await vault.getByText('불러오기').click();
  // The last button of the last row takes the crane out, which leaves 800,000 − 300,000 = 500,000
  // and makes version 4.
  await page.locator('.qsm-item-row').last().locator('button').last().click();
  await page.click('#btn-qsm-save-calendar');
  // The sale was last month's.
  await page.click('#app-confirm-ok');
  await says(page, '업데이트되었습니다');
  expect(await bookedAndOffered()).toEqual([500_000, 4, 500_000]);
  await vault.getByText('불러오기').click();
  await page.selectOption('#qsm-payment-status', 'paid');
  await page.selectOption('#qsm-quote-stage', '보류');
  await page.click('#btn-qsm-save-calendar');
  await expect.poll(async () => (await jobsOn(page))[0]!.paid_amount).toBe(500_000);
  // Payment and stage changed but the rows and the price did not, so the version stays at 4.
  expect(await bookedAndOffered()).toEqual([500_000, 4, 500_000]);
  await vault.getByText('보류').waitFor();
});

test('what is offered is no debt until it is agreed on, also after its job was edited', async () => {
  const page = await openPage({ clients: [aClient({ client_name: '하늘카페' })] });
  await run(page, 'openQuoteStatementManagerModal', '하늘카페');
  await page.fill('.qsm-inp-name', '어닝');
  await page.fill('.qsm-inp-price', '700000');
  await page.selectOption('#qsm-vat-mode', 'inclusive');
  await page.click('#btn-qsm-save-calendar');
  await says(page, '청구하기 전까지 미수금에 들어가지 않습니다');
  // Puts the newest job and the studio's unpaid total into one object, so that the poll waits
  // until both the stored row and the figure on screen are right.
  const owed = async () => ({
    ...(await jobsOn(page))[0]!,
    unpaid: await page.locator('#qsm-kpi-unpaid').textContent(),
  });
  const offered = { amount: 700_000, payment_status: 'none', unpaid: '0원' };
  await expect.poll(owed).toMatchObject(offered);
  // Saving the job from its own form with nothing but a place added must not turn 'none' into a
  // debt. The studio is then opened on that job again to read the unpaid figure afresh.
  await run(page, 'openEventModal', (await jobsOn(page))[0]!.id);
  await page.fill('#evt-location', '강남');
  await page.getByRole('button', { name: '일정 저장' }).click();
  await expect.poll(async () => (await jobsOn(page))[0]!.location).toBe('강남');
  await run(page, 'openQuoteStatementManagerModal', '', (await jobsOn(page))[0]!.id);
  await expect.poll(owed).toMatchObject(offered);
  // Choosing the agreed stage and going back has to restore 'none' as well, or a mere look at the
  // stages would leave a debt behind. Only the second choice, which is saved, makes the 700,000
  // owed.
  await page.selectOption('#qsm-quote-stage', '계약확정');
  await page.selectOption('#qsm-quote-stage', '견적발송');
  expect(await page.inputValue('#qsm-payment-status')).toBe('none');
  await page.selectOption('#qsm-quote-stage', '계약확정');
  await page.click('#btn-qsm-save-calendar');
  await expect.poll(owed).toMatchObject({ amount: 700_000, payment_status: 'unpaid', unpaid: '700,000원' });
});

test('a price corrected in the job is the next version of its quote, and the statement has the day of the sale', async () => {
  const agreed = { ...quote, quote_data: { ...(quote.quote_data as QuoteData), quoteStage: '계약확정' } };
  const page = await openPage({ events: [{ ...order, payment_status: 'unpaid', paid_amount: 0 }, agreed] });
  await run(page, 'openQuoteStatementManagerModal', '', 'march');
  await page.fill('.qsm-inp-price', '700000');
  await page.click('#btn-qsm-save-calendar');
  await says(page, '업데이트되었습니다');
  const saved = (await rowsOn(page, 'events')).find(({ id }) => id === 'quote')!;
  // The new price reaches the linked quote, but the job's longer title and its March date do not:
  // the quote keeps the name and the day under which it was offered.
  expect(saved).toMatchObject({ title: '돌출간판', start_date: '2026-02-20' });
  expect(getEventQuoteData(saved)).toMatchObject({
    ...{ version: 2, totalAmount: 700_000, linkedEventId: 'march', quoteStage: '계약확정' },
    versionHistory: [{ totalAmount: 500_000 }],
  });

  await run(page, 'loadSavedQuoteFromVault', 'quote');
  // Printed from the quote of 20 February, the statement must show 5 March, the day of the job it
  // is linked to, along with the corrected price.
  await run(page, 'printFromQsmStudio', 'statement');
  const paper = page.frameLocator('#inapp-a4-viewer-iframe').locator('body');
  await paper.getByText('돌출간판').first().waitFor();
  const text = await paper.innerText();
  expect(text).toContain('2026-03-05');
  expect(text).toContain('700,000');

  // In the job's own form, the quote stays what was offered.
  await run(page, 'openEventModal', 'march');
  // From here job and quote differ on purpose, 650,000 against 700,000. A statement follows the
  // job, while the saved quote's own paper keeps the offer. Switching that paper to its second
  // kind brings the message that names the booked amount.
  await page.fill('#evt-amount', '650000');
  await page.click('#btn-save-event');
  await says(page, '보관함의 견적서(QT-2026-0001)는 700,000원 그대로입니다');
  await run(page, 'loadSavedQuoteFromVault', 'quote');
  await run(page, 'printFromQsmStudio', 'statement');
  expect(await paper.locator('#bot-grand-val').textContent()).toBe('₩ 650,000');
  await run(page, 'printSavedVaultQuote', 'quote');
  await paper.locator('#bot-grand-val', { hasText: '700,000' }).waitFor();
  await paper.locator('select').first().selectOption({ index: 1 });
  await says(page, '달력·장부에 등록된 금액은 650,000원입니다');
  await run(page, 'closeInAppPrintableViewer');

  // Once a part is paid, the message asks for the rest.
  await run(page, 'openEventModal', 'march');
  await page.fill('#evt-paid-amount', '200000');
  await page.click('#btn-save-event');
  await expect.poll(async () => (await jobsOn(page))[0]!.paid_amount).toBe(200_000);
  await run(page, 'loadSavedQuoteFromVault', 'quote');
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await run(page, 'copyFromQsmStudioKakao');
  // The rest is counted from the job: 650,000 − 200,000 = 450,000. From the quote's 700,000 it
  // would be 500,000.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('남은 금액: 450,000원');
});

test('the message of a quote that was revised after its job was booked names the price of its paper', async () => {
  const job = { ...order, start_date: TODAY, payment_status: 'partial', paid_amount: 200_000 };
  const page = await openPage({
    events: [job, quote],
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  await run(page, 'openQuoteStatementManagerModal', '', 'quote');
  await page.fill('.qsm-inp-price', '760000');
  await run(page, 'saveQsmToQuoteVault');
  await run(page, 'copyFromQsmStudioKakao');
  const text = await page.evaluate(() => navigator.clipboard.readText());
  // The revised quote of 760,000 less the 200,000 already paid leaves 560,000; the job's old
  // 500,000 would leave 300,000. As a dot doesn't match a line break, the pattern also demands
  // that the three amounts stand on consecutive lines.
  expect(text).toMatch(/합계금액.*: 760,000원\n.*입금하신 금액: 200,000원\n.*남은 금액: 560,000원/);
});

test('the rest of a quote, with labour of its own, is asked about before it replaces the first part', async () => {
  const row = (name: string, unitPrice: number) => ({ name, spec: '', qty: 1, unitPrice });
  const first = [row('어닝', 700_000), row('시공비', 200_000)];
  const job = { ...order, start_date: TODAY, payment_status: 'unpaid', paid_amount: 0, amount: 900_000 };
  const offer = { ...(quote.quote_data as QuoteData), totalAmount: 900_000, items: first };
  const page = await openPage({
    events: [
      { ...job, quote_data: { ...quoteData, items: first } },
      { ...quote, quote_data: offer },
    ],
  });
  await run(page, 'openQuoteStatementManagerModal', '', 'quote');
  // The fields of the first row are overwritten and the labour row stays, so the new total is
  // 300,000 + 200,000 = 500,000. A labour row that both have in common must not make this pass for
  // a correction of the 900,000 job.
  await page.fill('.qsm-inp-name', '시트지');
  await page.fill('.qsm-inp-price', '300000');
  await page.click('#btn-qsm-save-calendar');
  await page.locator('#app-fork-modal').getByText('새 일정', { exact: true }).click();
  await expect.poll(async () => (await jobsOn(page)).map(({ amount }) => amount)).toEqual([500_000, 900_000]);
});

test('a paper for one client holds nothing of another, and none of the notes about a job', async () => {
  const page = await openPage({ events: [order], clients: [aClient({ client_name: '바다횟집' })] });
  await run(page, 'openQuoteStatementManagerModal', '', 'march');
  await run(page, 'printFromQsmStudio', 'statement');
  const paper = page.frameLocator('#inapp-a4-viewer-iframe').locator('body');
  await paper.getByText('돌출간판').first().waitFor();
  // The word comes from the order's description, which holds remarks about the customer that must
  // not get onto a paper.
  expect(await paper.innerText()).not.toContain('깐깐');
  await run(page, 'closeInAppPrintableViewer');

  await run(page, 'openQuoteStatementManagerModal', '바다횟집');
  expect(await page.inputValue('#qsm-client')).toBe('바다횟집');
  expect(await page.inputValue('.qsm-inp-name')).toBe('');

  await page.fill('.qsm-inp-name', '어닝');
  // Not awaited yet: the call stays open until the question about unsaved text is answered, so
  // waiting for it here would block the click that answers it.
  const opening = run(page, 'openQuoteStatementManagerModal', '', 'march');
  await page.locator('#app-confirm-cancel').click();
  await opening;
  // After the refusal the typed row is still there, and the March order has not been loaded over
  // it.
  expect(await page.inputValue('.qsm-inp-name')).toBe('어닝');
});

test("a neighbour's quote, written over a booked one, leaves that to its client, and asks before it touches the job", async () => {
  const photo = {
    id: 'photo',
    name: '욕실.png',
    type: 'image/png',
    dataUrl: 'data:image/png;base64,iVBORw0KGgo=',
  };
  // The photo belongs to the job and not to the quote, so a paper printed from the quote can get
  // it only by way of the link.
  const job = { ...order, quote_data: { ...getEventQuoteData(order), files: [photo] } };
  const page = await openPage({ events: [job, quote] });
  await run(page, 'openQuoteStatementManagerModal', '', 'quote');
  const paper = page.frameLocator('#inapp-a4-viewer-iframe').locator('body');
  for (const [client, photos] of [
    ['하늘카페', 1],
    ['최선희', 0],
  ] as const) {
    await page.fill('#qsm-client', client);
    await run(page, 'printFromQsmStudio');
    // Waits for the client's name first, because count() takes what is there at that moment: a
    // paper not yet drawn would have 0 photos and let the second round pass wrongly.
    await paper.getByText(client).first().waitFor();
    expect(await paper.locator(`img[src="${photo.dataUrl}"]`).count()).toBe(photos);
    await run(page, 'closeInAppPrintableViewer');
  }

  const saved = (await rowsOn(page, 'events')).filter((event) => getEventQuoteData(event).isSavedQuoteVault);
  const [next, first] = [saved.find(({ id }) => id !== 'quote')!, saved.find(({ id }) => id === 'quote')!];
  // The booked quote is compared as a whole, so printing for the other client may not have touched
  // a single field of it. The new quote starts with no linked job, the first stage of talks and a
  // number of its own.
  expect(first).toEqual(quote);
  expect(next).toMatchObject({ client_name: '최선희', start_date: TODAY });
  const { quoteNo, linkedEventId, quoteStage } = getEventQuoteData(next);
  expect([linkedEventId, quoteStage]).toEqual(['', '상담중']);
  expect(quoteNo).not.toBe(getEventQuoteData(quote).quoteNo);

  await page.click('#btn-qsm-save-calendar');
  await page.locator('#app-fork-modal').getByText('새 일정', { exact: true }).click();
  await expect.poll(async () => (await jobsOn(page)).length).toBe(2);
  expect(await jobsOn(page)).toMatchObject([
    { client_name: '최선희', payment_status: 'unpaid', paid_amount: 0 },
    { id: 'march', client_name: order.client_name, updated_at: order.updated_at },
  ]);
});

test("a job's address stays with it when another client pays, and is no part of that client's own order", async () => {
  const location = '크로바아파트 101동 1203호';
  const page = await openPage({ events: [{ ...order, location }] });
  // Both rounds run on one page, so the second starts with what the first left. A new job for 한지수
  // has no address; updating the March job then changes its client to 하늘본사 and keeps the address,
  // with the first round's job still in the list.
  for (const [choice, client, expected] of [
    [
      '새 일정',
      '한지수',
      [
        ['한지수', ''],
        ['하늘카페', location],
      ],
    ],
    [
      '기존 일정 갱신',
      '하늘본사',
      [
        ['한지수', ''],
        ['하늘본사', location],
      ],
    ],
  ] as const) {
    await run(page, 'openQuoteStatementManagerModal', '', 'march');
    await page.fill('#qsm-client', client);
    // Leaving the field lets the studio take in the new client before it prints.
    await page.press('#qsm-client', 'Tab');
    await run(page, 'printFromQsmStudio', 'statement');
    const paper = page.frameLocator('#inapp-a4-viewer-iframe').locator('body');
    await paper.getByText(client).first().waitFor();
    expect(await paper.innerText()).not.toContain(location);
    await run(page, 'closeInAppPrintableViewer');
    await page.click('#btn-qsm-save-calendar');
    await page.locator('#app-fork-modal').getByText(choice, { exact: true }).click();
    await expect
      .poll(async () => (await jobsOn(page)).map((job) => [job.client_name, job.location ?? '']))
      .toEqual(expected);
  }
});

test('the bill for the next branch, written over the last one, is a job of its own', async () => {
  const page = await openPage();
  await run(page, 'openQuoteStatementManagerModal', '합정점');
  await page.fill('.qsm-inp-name', '메뉴판');
  await page.fill('.qsm-inp-price', '110000');
  await page.selectOption('#qsm-payment-status', 'unpaid');
  await page.click('#btn-qsm-save-calendar');
  await says(page, '통합 장부에 등록되었습니다');
  for (const [branch, status] of [
    ['망원점', 'paid'],
    ['연남점', 'unpaid'],
  ] as const) {
    // After each booking the studio still holds the job just made, so the next branch is typed
    // over it. The question has to come for an unpaid job and for a paid one, which is why the two
    // rounds have different statuses.
    await page.fill('#qsm-client', branch);
    await page.selectOption('#qsm-payment-status', status);
    await page.click('#btn-qsm-save-calendar');
    await page.locator('#app-fork-modal').getByText('새 일정', { exact: true }).click();
    // The new job must be stored before the next round starts, or that round would write over a
    // studio still busy with this one.
    await expect.poll(async () => (await jobsOn(page))[0]!.client_name).toBe(branch);
  }
  expect((await jobsOn(page)).map((job) => [job.title, job.client_name, job.payment_status])).toEqual([
    ['[실측/견적] 연남점 메뉴판', '연남점', 'unpaid'],
    ['[실측/견적] 망원점 메뉴판', '망원점', 'paid'],
    ['[실측/견적] 합정점 메뉴판', '합정점', 'unpaid'],
  ]);
});

test('a quote that was booked just now is corrected without a question, also when it is paid', async () => {
  const page = await openPage();
  await run(page, 'openQuoteStatementManagerModal', '합정점');
  await page.fill('.qsm-inp-name', '메뉴판');
  await page.fill('.qsm-inp-price', '110000');
  await run(page, 'saveQsmToQuoteVault');
  await page.selectOption('#qsm-payment-status', 'paid');
  await page.click('#btn-qsm-save-calendar');
  await says(page, '통합 장부에 등록되었습니다');
  for (const [name, price] of [
    ['배너', 120_000],
    ['어닝', 130_000],
  ] as const) {
    await page.fill('.qsm-inp-name', name);
    await page.fill('.qsm-inp-price', String(price));
    // No choice is clicked here, so a question that came up would hold the save and the poll would
    // run out. The paid amount stays at the 110,000 that was received, though the price rises to
    // 120,000 and then 130,000.
    await page.click('#btn-qsm-save-calendar');
    await expect
      .poll(() => jobsOn(page))
      .toMatchObject([{ title: `[실측/견적] 합정점 ${name}`, amount: price, paid_amount: 110_000 }]);
  }

  // The next morning it is corrected, rather than ordered again.
  await page.selectOption('#qsm-payment-status', 'unpaid');
  await page.click('#btn-qsm-save-calendar');
  await expect.poll(async () => (await jobsOn(page))[0]!.payment_status).toBe('unpaid');
  // One second before midnight plus nine hours is 08:59:59 of the next day in Korea.
  await page.clock.setSystemTime(new Date(`${TODAY}T23:59:59+09:00`).getTime() + 9 * 3_600_000);
  await page.fill('.qsm-inp-price', '135000');
  await page.click('#btn-qsm-save-calendar');
  // The selector asks for the focused button, so this also checks that updating the job is the
  // choice offered by default when so little time has passed.
  await page.locator('#app-fork-modal button:focus', { hasText: '기존 일정 갱신' }).click();
  await expect.poll(async () => (await jobsOn(page)).map(({ amount }) => amount)).toEqual([135_000]);

  // What is still in the studio a month later may be the start of the next order.
  await page.clock.setSystemTime(new Date('2026-04-10T09:00:00+09:00'));
  await page.fill('.qsm-inp-price', '140000');
  await page.click('#btn-qsm-save-calendar');
  await page.locator('#app-fork-modal').getByText('새 일정', { exact: true }).click();
  await expect
    .poll(() => jobsOn(page))
    .toMatchObject([
      { start_date: '2026-04-10', amount: 140_000, paid_amount: 0 },
      { start_date: TODAY, amount: 135_000, paid_amount: 0 },
    ]);
});

// The first column fills the name of the test and is not used otherwise. The others are the
// payment status of the March order, the id of the event that the studio opens, and the field to
// change with its new text.
test.each([
  ['a new day', 'paid', 'march', ['#qsm-date', TODAY]],
  ['another name', 'unpaid', 'march', ['#qsm-title', '2층 돌출간판']],
  [
    "another name in last month's quote, which is printed first",
    'unpaid',
    'quote',
    ['#qsm-title', '2층 돌출간판'],
  ],
])(
  "this month's order, made of last month's with %s, leaves that one as it was",
  async (_, payment_status, from, [field, typed]) => {
    const march = { ...order, payment_status, paid_amount: payment_status === 'paid' ? 500_000 : 0 };
    // The quote gets a creation time in February to match its date, so that today's date on the
    // printed paper can't come from the moment the fixture was made.
    const page = await openPage({
      events: [march, { ...quote, created_at: `${quote.start_date}T03:00:00Z` }],
    });
    await run(page, 'openQuoteStatementManagerModal', '', from);
    await page.fill(field!, typed!);
    await page.fill('.qsm-inp-qty', '2');
    // Printing can store a quote by itself, as the test with the neighbour's quote shows. The
    // question must still come when the studio's content went out on paper just before.
    if (from === 'quote') {
      await run(page, 'printFromQsmStudio', 'quote');
      await page.frameLocator('#inapp-a4-viewer-iframe').getByText(TODAY).first().waitFor();
      await run(page, 'closeInAppPrintableViewer');
    }
    await page.click('#btn-qsm-save-calendar');
    await page.locator('#app-fork-modal').getByText('새 일정', { exact: true }).click();
    await expect.poll(async () => (await jobsOn(page)).length).toBe(2);
    expect(await jobsOn(page)).toMatchObject([
      { start_date: TODAY, amount: 1_000_000, payment_status: 'unpaid', paid_amount: 0 },
      { id: 'march', updated_at: order.updated_at },
    ]);
  },
);

test('a revised quote to a branch leaves the bill with the head office that pays it', async () => {
  const page = await openPage({
    events: [{ ...order, client_name: '본사', payment_status: 'unpaid' }, quote],
  });
  await run(page, 'promoteVaultQuoteToCalendar', 'quote');
  // The quote names 하늘카페 and its job 본사. Booking it again goes to the linked job, and the client
  // that was set there stays.
  expect(await jobsOn(page)).toMatchObject([{ id: 'march', client_name: '본사' }]);
});

test('a revised quote keeps the deposit of its job', async () => {
  const job = { ...order, paid_amount: 200_000, payment_status: 'partial' };
  const page = await openPage({ events: [job, quote] });
  await run(page, 'promoteVaultQuoteToCalendar', 'quote');
  // The deposit of 200,000 is known to the job and not to the quote, so writing the quote's values
  // over the job must leave both payment fields alone.
  expect(await jobsOn(page)).toMatchObject([
    { id: 'march', paid_amount: 200_000, payment_status: 'partial' },
  ]);
});

test('a copy of a job that is over is an order of today', async () => {
  const page = await openPage({ events: [order] });
  await run(page, 'duplicateEvent', 'march');
  await page.click('#btn-save-event');
  await expect.poll(async () => (await jobsOn(page)).length).toBe(2);
  // The source was paid in full in March, yet the copy begins with nothing paid, and its end moves
  // to today along with its start.
  expect((await jobsOn(page))[0]).toMatchObject({ start_date: TODAY, end_date: TODAY, paid_amount: 0 });
});

test('a sale of the ledger that is ordered again is a job to be done', async () => {
  const page = await openPage();
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await page.click('#psm-btn-quick-top');
  await page.fill('#psm-q-date', '2026-03-02');
  await page.fill('#psm-q-vendor', '하늘카페');
  await page.fill('#psm-q-items', '메뉴판');
  await page.fill('#psm-q-total', '220000');
  await page.click('#btn-psm-q-submit');
  await page.waitForSelector('tr:has-text("2026-03-02")');
  const [sale] = await rowsOn(page, 'events');
  await run(page, 'closeStudioWorkspaceModals');
  await run(page, 'duplicateEvent', sale!.id);
  await page.click('#btn-save-event');
  // The copy is found by the suffix that duplicating adds to its title. Ticking its box marks the
  // work as done but not as paid.
  const card = page.locator('.day-event', { hasText: '하늘카페 메뉴판 (복제)' });
  await card.locator('input[type=checkbox]').first().check();
  await expect
    .poll(async () => (await rowsOn(page, 'events')).find(({ id }) => id !== sale!.id))
    .toMatchObject({ is_done: true, amount: 220_000, payment_status: 'unpaid', description: '' });
  // Both the sale and its copy are still owed: 220,000 + 220,000 = 440,000.
  expect(await run(page, 'computePartySignedBalance', '하늘카페', true)).toBe(440_000);
});

test('the second half of a double click books no other quote that moved under the pointer', async () => {
  const quotes = ['하늘카페', '별빛약국'].map((client_name, index) => ({
    ...quote,
    id: `quote-${index}`,
    client_name,
    quote_data: {
      ...{ ...quoteData, isSavedQuoteVault: true, version: 1, totalAmount: 500_000 },
      quoteNo: `QT-2026-000${index + 1}`,
    } as CalendarEvent['quote_data'],
  }));
  const page = await openPage({ events: quotes });
  await run(page, 'openQuoteStatementManagerModal');
  const lastRow = page.locator('#qsm-vault-list tr').last();
  // Which quote stands last is read from the page rather than assumed, so the test doesn't depend
  // on how the vault sorts them.
  const party = (await lastRow.textContent())!.includes('별빛약국') ? '별빛약국' : '하늘카페';
  // The position is measured once and the raw mouse is used, because a locator would look for its
  // button again and follow it to its new place.
  const button = (await lastRow.getByText('달력반영').boundingBox())!;
  await page.mouse.move(button.x + 5, button.y + 5);
  await page.mouse.down();
  await page.mouse.up();
  // Waits until the other quote has moved to the last row, under the resting pointer. Without this
  // the second press could land on the old row and prove nothing.
  await page.locator('#qsm-vault-list tr').last().filter({ hasNotText: party }).waitFor();
  // A click count of 2 marks this press as the second of a double click, which is how the page can
  // tell it from a new click at the same spot.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  // A click of its own is heard.
  await page.locator('#qsm-vault-list').getByText('인쇄').last().click();
  await page.locator('#inapp-a4-viewer-iframe').waitFor();
  expect((await jobsOn(page)).map(({ client_name }) => client_name)).toEqual([party]);
});
