/*
 * Drives the client history, the settlement and the screens around them in a browser page through
 * Playwright. Each test opens a page of its own with the rows, role and window size it needs,
 * opens a screen by running one of the app's commands or by clicking, and then compares figures,
 * form values, toasts and stored rows. Screens draw themselves again after a change, so figures
 * that follow one are mostly polled for and not read once. Many tests look at the same money on
 * several screens, which have to agree.
 */
import fs from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { clippedAmounts } from '../../scripts/tour/clipped-amounts';
import { aClient, anEvent, TODAY, USERS } from '../../test/fixtures';
import { aBill } from '../../test/giro';
import { aDocument, anOpeningBalance, booksOf, PARTY } from '../../test/ledger';
import { openPage, rowsOn, run, runAgreed, says, toastsOn } from '../../test/page';
import { RECEIPT_HEADING } from '../books/visibility';

/**
 * A job of PARTY, unless `fields` names another client: it is spread last.
 */
const job = (title: string, fields = {}) => anEvent({ title, client_name: PARTY, ...fields });

/** Billed 330,000 in the quarter, of which one voucher has paid 150,000; and four rows that are no sales. */
const books = () => [
  ...booksOf(
    aDocument('sales', 110_000, { id: 'first', date: '2026-01-12' }),
    job('간판', {
      id: 'second',
      amount: 220_000,
      payment_status: 'unpaid',
      quote_data: { vatMode: 'exclusive', items: [{ name: '채널', qty: 2, unitPrice: 100_000 }] },
    }),
    aDocument('collection', 150_000, { id: 'voucher' }),
    aDocument('purchase', 33_000),
    aDocument('payment', 33_000),
  ),
  job('보관 견적', {
    payment_status: 'quote_draft',
    quote_data: { items: [{ name: '초안', unitPrice: 999 }] },
  }),
  aBill({ issuerName: PARTY }),
];

/**
 * Gives the figures in the order of the page, so the lists expected below break when cards are
 * moved.
 */
const cards = (page: Page, root: string) => page.locator(`${root} .kpi-value`).allTextContents();

async function copiedBy(page: Page, ...command: [string, ...unknown[]]) {
  await page.evaluate('navigator.clipboard.writeText = async (text) => { window.copied = text }; 0');
  await run(page, ...command);
  return page.evaluate<string>('window.copied');
}

test('dashboard, history, statement manager and widgets agree, and count a collection once', async () => {
  const page = await openPage({ events: books() });
  // 110,000 + 220,000 were sold and the voucher brought 150,000, so 180,000 is owed before any
  // screen is open.
  expect(await page.textContent('body')).toMatch(/미수금\(받을돈\)\s*18만원/);
  await run(page, 'openSettlementModal', PARTY);
  // The default period would leave out the sale of January. The five cards then read sold,
  // received, open, spent and the rest, 330,000 − 33,000 = 297,000.
  await page.selectOption('#settle-period-filter', 'recent_3m');
  await expect
    .poll(() => cards(page, '.settlement'))
    .toEqual(['330,000원', '150,000원', '180,000원', '33,000원', '297,000원']);
  const statement = await copiedBy(page, 'copySettlementStatementForKakao');
  expect(statement).toContain('• 기 입금 합계: 150,000원');
  // Vouchers and other rows without a sale must not become lines of 0원 in the text.
  expect(statement).not.toContain(' : 0원');

  // The history has seven cards: four about sales, then three about the client as a supplier, with
  // 33,000 bought, 33,000 paid and 0 owed.
  await page.locator('#settlement-tbody').getByRole('button', { name: PARTY, exact: true }).first().click();
  // What the firm buys from this client is no cost of his jobs.
  await expect
    .poll(() => cards(page, '.client-history'))
    .toEqual(['330,000원', '150,000원', '180,000원', '330,000원', '33,000원', '33,000원', '0원']);
  expect(await page.textContent('#client-history-list')).not.toMatch(/보관 견적|지로/);
  // The voucher pays the oldest sale first. January takes 110,000 of the 150,000, so the sign is
  // left with 40,000 paid and 180,000 open.
  const text = await copiedBy(page, 'copyClientStatementForKakao', PARTY);
  expect(text).toContain(`2. [${TODAY}] 간판\n   청구액: 220,000원 (입금 40,000원 / 잔금 180,000원)\n---`);
  expect(text).toMatch(/330,000원\n.*150,000원\n.*180,000원$/m);

  await run(page, 'openPurchaseStatementManagerModal', PARTY, 'sales');
  await expect.poll(() => page.textContent('.psm .kpi-row')).toMatch(/330,000.*180,000/);
  await runAgreed(page, 'settleAllClientUnpaid', PARTY);
  await expect.poll(() => page.textContent('.psm .kpi-row')).not.toContain('180,000');
  // The history has been open since before the payment, below the statement manager, and must show
  // the new sums without being opened again.
  expect((await cards(page, '.client-history')).slice(1, 3)).toEqual(['330,000원', '0원']);
});

// The voucher's 150,000 pays the first sale in full and 40,000 of the second. The buttons of a
// sale change that sale, and none of them may undo what the voucher has paid.
test("a row's controls never lose money that a voucher brought in", async () => {
  const page = await openPage({ events: books() });
  await run(page, 'openSettlementModal');
  await page.selectOption('#settle-period-filter', 'all');
  const row = (id: string) => page.locator(`#settlement-tbody [data-key="${id}"]`);
  const collected = () => page.textContent('#settle-kpi-paid');
  // Enters an amount for the second sale and stops at the question that follows, since each caller
  // answers it differently.
  async function receive(amount: string) {
    await row('second').getByRole('button', { name: '💵 선금/부분' }).click();
    await page.fill('#custom-app-prompt-modal input', amount);
    await page.keyboard.press('Enter');
  }

  // A voucher is the money itself and can't become unpaid. The sums below would be 150,000 off if
  // this had an effect.
  await run(page, 'quickChangePaymentStatus', 'voucher', 'unpaid');
  await row('first').getByRole('button', { name: '⚠️ 미수전환' }).click();
  // What the voucher had paid of it is the client's credit, so nothing more is owed than before.
  await expect.poll(() => row('first').textContent()).toContain('잔액: 110,000원');
  expect(await page.textContent('#settle-kpi-unpaid')).toBe('180,000원');
  // 10,000 as the whole of what was received contradicts the 40,000 that the voucher has brought
  // for this sale, so it is refused and the collected sum stays.
  await receive('10,000');
  await page.getByRole('button', { name: '모두 10,000원', exact: true }).click();
  await says(page, '수금 전표로 40,000원이 입금된 건입니다');
  expect(await collected()).toBe('150,000원');

  // '22만' has to be read as 220,000, the full price of the second sale.
  await receive('22만');
  // The client's credit may be a part of it.
  await page.getByRole('button', { name: '따로 받은 돈' }).click();
  await row('second').getByText('완납:03-10').waitFor();
  expect(await collected()).toBe('330,000원');
  // The button bears the present state and moves the sale on to the next one, from no proof to an
  // invoice not yet issued.
  await row('second').getByRole('button', { name: '증빙없음' }).click();
  await row('second').getByText('🧾 계산서미발행').waitFor();
});

// 120,000 came in for 100,000, which leaves an advance of 20,000. The other client's job is on 20
// March, ten days after the page's own date, and is therefore not owed yet.
test('papers and the client’s card tell money that is left over as an advance, and a later job as planned', async () => {
  const page = await openPage({
    events: [
      ...booksOf(aDocument('sales', 100_000), aDocument('collection', 120_000)),
      job('간판', { client_name: '나중상회', amount: 330_000, start_date: '2026-03-20' }),
    ],
  });
  await run(page, 'openSettlementModal', PARTY);
  expect(await copiedBy(page, 'copySettlementStatementForKakao')).toContain(' : 선입금 20,000원\n');
  // Nothing is billed to this client so far, so a copied statement would be empty; the user is
  // told where to find the planned job instead.
  await run(page, 'copyClientStatementForKakao', '나중상회');
  await says(page, '복사할 금액 내역이 없습니다. 예정된 작업은 아래 목록에서');
  await run(page, 'openSettlementModal', '나중상회');
  await run(page, 'printSettlementStatement');
  const cells = page.frameLocator('#inapp-a4-viewer-iframe').locator('td.number');
  // The printed sheet does list the planned job, but its sum is marked as planned and not as open.
  expect(await cells.last().textContent()).toBe('예정 330,000원');
  await run(page, 'openClientHistoryModal');
  const card = page.locator('.cli-card', { hasText: PARTY });
  await expect.poll(() => card.textContent()).toContain('선입 2만원');
});

// A collection booked as a discount is no money: the received sum stays 0 and the discount has a
// line of its own. A reader can then follow 110,000 − 0 − 11,000 = 99,000.
test('with a discount, the sums of a copied statement still lead to what is open', async () => {
  const discount = aDocument('collection', 11_000, { ledgerBook: '할인' });
  const page = await openPage({ events: booksOf(aDocument('sales', 110_000), discount) });
  await run(page, 'openSettlementModal', PARTY);
  const text = await copiedBy(page, 'copySettlementStatementForKakao');
  expect(text).toMatch(
    /할인 11,000원 · 미수 99,000원.*청구 합계: 110,000원.*입금 합계: 0원\n• 할인: 11,000원\n.*미수금 합계: 99,000원/s,
  );
});

// The job has earned 1,100,000 − 100,000 discount − 200,000 for the ladder truck = 800,000. The
// 70,000 was bought from the same party and is no cost of its job.
test('a discount, and what was spent under the customer’s name, lower what the job and the customer have earned', async () => {
  const page = await openPage({
    clients: [aClient({ client_name: PARTY })],
    events: booksOf(
      job('간판', { id: 'job', amount: 1_100_000, payment_status: 'unpaid' }),
      aDocument('collection', 100_000, { ledgerBook: '할인' }),
      aDocument('collection', 1_000_000),
      aDocument('purchase', 70_000, { memo: '커피' }),
    ),
  });
  // The cost goes in through the quick line and bears the customer's name, which is what counts it
  // against the customer.
  await run(page, 'openSettlementModal');
  await page.fill('#ql-client', PARTY);
  await page.fill('#ql-title', '사다리차');
  await page.fill('#ql-amount', '200000');
  await page.selectOption('#ql-type', 'expense');
  await run(page, 'addQuickLedgerEntry');
  const row = page.locator('#settlement-tbody tr', { hasText: '간판' });
  // The table, the client's summary and the job's own form each have to arrive at 800,000.
  await expect.poll(() => row.textContent()).toContain('순수익 800,000원');
  await run(page, 'openClientHistoryModal', PARTY);
  const earned = page.locator('#client-summary-box .kpi', { hasText: '순수익' }).locator('.kpi-value');
  expect(await earned.textContent()).toBe('800,000원');
  const badge = page.locator('#client-history-rows .cli-row', { hasText: '간판' });
  expect(await badge.textContent()).toContain('✅ 수금 100만원 · 할인 10만원');
  await run(page, 'openEventModal', 'job');
  await expect.poll(() => page.textContent('#evt-ledger-live-summary')).toContain('순이익 800,000원');
});

// Neither party has a sale or a purchase, so whatever the screens say can come from the opening
// balances alone. Reading jobs only would leave both parties out.
test('what is owed from earlier books alone stands beside a supplier, and in the text for a client', async () => {
  const events = [anOpeningBalance('purchase', 450_000), anOpeningBalance('sales', 300_000, '가나안경')];
  const page = await openPage({ events });
  await run(page, 'openClientHistoryModal');
  await page.locator('.cli-card', { hasText: '줄 돈 45만원' }).waitFor();
  await page.locator('.cli-row', { hasText: '이월 45만원 · 미지급' }).waitFor();
  expect(await copiedBy(page, 'copyClientStatementForKakao', '가나안경')).toContain('잔여 미수금: 300,000원');
  await run(page, 'openSettlementModal', '가나안경');
  await page.selectOption('#settle-period-filter', 'all');
  expect(await copiedBy(page, 'copySettlementStatementForKakao')).toMatch(
    / : 300,000원 \(미수 300,000원\).*총 청구 합계: 300,000원/s,
  );
});

// The month holds 440,000 and the job of November another 660,000. The statement adds up its own
// month, and names the 1,100,000 separately so that the client doesn't take 440,000 for the whole
// debt.
test("the month's statement also names what is owed from before it", async () => {
  const older = job('시트', { amount: 660_000, start_date: '2025-11-12' });
  const page = await openPage({ events: [older, job('배너', { amount: 440_000 })] });
  await run(page, 'openSettlementModal', PARTY);
  expect(await copiedBy(page, 'copySettlementStatementForKakao')).toMatch(
    /잔여 미수금 합계: 440,000원\n.*현재 미수금: 1,100,000원/,
  );
  const account = '국민은행 123-45-6789';
  // Saved before printing, because the sheet takes the account from these settings.
  await run(page, 'saveQuoteSupplierConfig', { companyName: '한빛광고', bankAccount: account });
  await run(page, 'printSettlementStatement');
  const sheet = page.frameLocator('#inapp-a4-viewer-iframe');
  await sheet.getByText('현재 미수금: 1,100,000원').waitFor();
  await sheet.getByText(account).waitFor();
});

test('a job that was planned is owed on its day, also in a program that stays open', async () => {
  const events = [job('간판', { amount: 330_000, start_date: '2026-03-20' })];
  const page = await openPage({ events });
  const card = page.locator('.cli-card', { hasText: PARTY });
  await run(page, 'openClientHistoryModal');
  await expect.poll(() => card.textContent()).toContain('예정 33만원');
  await run(page, 'closeModal', 'client-history-modal');
  // Moves the page's clock to the morning of the job without loading the page again. A status that
  // was worked out once at the start would still say that the job is planned.
  await page.clock.setSystemTime(new Date('2026-03-20T09:00:00+09:00'));
  await run(page, 'openClientHistoryModal');
  await expect.poll(() => card.textContent()).toContain('미수 33만원');
});

test('neither a mistyped amount nor a second part wipes a deposit, and the printed sheet leaves with the finance right', async () => {
  const page = await openPage({
    users: [{ ...USERS.admin, pin_code: '2580' }],
    events: [job('간판', { amount: 110_000, paid_amount: 30_000 })],
  });
  await run(page, 'openSettlementModal');
  await page.getByRole('button', { name: '💵 선금/부분' }).click();
  // With a letter o in place of a zero this is no number. It must be refused, as reading the
  // digits that are left would replace the 30,000.
  await page.fill('#custom-app-prompt-modal input', '5o,000');
  await page.keyboard.press('Enter');
  await says(page, '입금액을 숫자로 입력해 주세요');
  expect(await rowsOn(page, 'events')).toMatchObject([{ paid_amount: 30_000 }]);

  // A second part as large as the first one is no "nothing has changed".
  await page.getByRole('button', { name: '💵 선금/부분' }).click();
  // Enter alone confirms the 30,000 already standing in the field, and the offer is 30,000 +
  // 30,000 = 60,000.
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: '더 받아 모두 60,000원' }).waitFor();
  await page.keyboard.press('Escape');

  // The second part of the payment, typed alone, after a click into the number that is selected already.
  await page.getByRole('button', { name: '💵 선금/부분' }).click();
  // The click mustn't undo the selection, or the typed digits would be added to the number that is
  // there.
  await page.click('#custom-app-prompt-modal input');
  await page.keyboard.type('50,000');
  await page.keyboard.press('Enter');
  // 30,000 + 50,000 = 80,000 is stored as the new total, which leaves 30,000 of the 110,000.
  await page.getByRole('button', { name: '더 받아 모두 80,000원' }).click();
  await says(page, '남은 미수금: 30,000원');
  expect(await rowsOn(page, 'events')).toMatchObject([{ paid_amount: 80_000 }]);

  // "Paid" by mistake, and taken back.
  await page.getByRole('button', { name: '✅ 완납' }).click();
  // Taking "paid" back restores the deposit of 80,000. Setting the sale to unpaid with 0 would
  // lose the money noted before.
  await page.getByRole('button', { name: '⚠️ 미수전환' }).click();
  await says(page, "정산 상태가 '💵 부분입금'");
  expect(await rowsOn(page, 'events')).toMatchObject([{ payment_status: 'partial', paid_amount: 80_000 }]);

  await run(page, 'printSettlementStatement');
  await page.frameLocator('#inapp-a4-viewer-iframe').locator('.sums').waitFor();
  // The chip in the header gives up the right to see finances. The sheet is a layer with amounts
  // on it and has to close with that right.
  await run(page, 'onFinanceHeaderChipClick');
  await page.locator('#inapp-a4-viewer-iframe').waitFor({ state: 'hidden' });
});

test('a line is booked once, at the end, and reaches the CSV file', async () => {
  const page = await openPage({
    events: [job('메모만')],
    clients: [aClient({ client_name: PARTY, memo: '[세금: vat_exclusive]' })],
  });
  await run(page, 'openSettlementModal');
  await page.fill('#ql-client', PARTY);
  await page.fill('#ql-title', '"급한" 현수막');
  // Waits until the client's memo has switched the VAT mode, since that makes the 50,000 typed
  // next a price of 55,000.
  await expect.poll(() => page.inputValue('#ql-vat')).toBe('exclusive');
  await page.fill('#ql-amount', '50000');
  // A deposit without the money received would be a claim.
  await page.selectOption('#ql-type', 'partial');
  await run(page, 'addQuickLedgerEntry');
  // Still the one row from the start: the deposit without money was not booked as anything.
  expect(await rowsOn(page, 'events')).toHaveLength(1);
  await page.selectOption('#ql-type', 'unpaid');
  // Two calls at once, like a double click. The second one starts before the first has finished
  // and must not book the line again.
  await page.evaluate('Promise.all([addQuickLedgerEntry(), addQuickLedgerEntry()])');
  expect(await rowsOn(page, 'events')).toMatchObject([
    { title: '메모만' },
    { amount: 55_000, _pendingSync: expect.anything() },
  ]);
  // The client stays for the next line, where another name replaces it.
  await page.click('#ql-client');
  await page.keyboard.type('다른상회');
  expect(await page.inputValue('#ql-client')).toBe('다른상회');

  // The sale is expected in the file although this search matches nothing in the table.
  await page.fill('#settle-search-input', 'matches nothing');
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByText('📊 엑셀(CSV)').click(),
  ]);
  // Drops the heading and compares all that is left, which also proves that the job without money
  // isn't exported. Quotes within a title are doubled, as CSV asks.
  expect(
    fs
      .readFileSync(await download.path(), 'utf8')
      .split('\r\n')
      .slice(1),
  ).toEqual([
    `"${TODAY}","${PARTY}","","""급한"" 현수막","55000","0","55000","0","55000","미수금","없음","","","[장부 빠른 기장]"`,
  ]);

  // The same sale once more, by somebody who didn't see the first one.
  expect(await toastsOn(page)).not.toContainEqual(expect.stringContaining('이미 있습니다'));
  // The title lacks a word of the first one, and 50,000 is typed again without VAT. The earlier
  // sale must be recognised all the same, by the client and the 55,000 that was booked.
  await page.fill('#ql-client', PARTY);
  await page.fill('#ql-title', '현수막');
  await page.fill('#ql-amount', '50000');
  await run(page, 'addQuickLedgerEntry');
  await says(page, '["급한" 현수막] 55,000원이 미수로 이미 있습니다');
});

test('a part payment of a sale that a colleague has deleted meanwhile is not noted, and the user hears so', async () => {
  const page = await openPage({ events: booksOf(aDocument('sales', 50_000, { id: 's' })) });
  // `void` keeps evaluate from waiting for the command, which ends only when the prompt is
  // answered.
  await page.evaluate("void promptPartialPayment('s')");
  await page.getByText('입금액 입력').waitFor();
  // Deletes the sale in the page's own state while the prompt is open, so the check has to come
  // after the answer and not before the question.
  await page.evaluate('void (state.events[0].is_deleted = true)');
  await page.getByRole('button', { name: '확인', exact: true }).click();
  await says(page, '입금액을 적지 않았습니다');
  expect(await rowsOn(page, 'events')).toMatchObject([{ paid_amount: 0 }]);
});

// The question is asked while 200,000 is noted, and offers 200,000 + 300,000 = 500,000. When the
// answer comes, a colleague has noted 450,000, and writing 500,000 would wipe out 250,000 of that.
// The amount from before the question has to be compared with the row once more.
test('what a colleague notes while it is asked whether a payment came on top is not written over', async () => {
  const sale = (paid: number) => aDocument('sales', 850_000, { id: 's', paid, payStatus: 'partial' });
  const page = await openPage({ events: booksOf(sale(200_000)) });
  await page.evaluate("void promptPartialPayment('s')");
  await page.getByRole('textbox', { name: '입금액' }).fill('300000');
  await page.getByRole('button', { name: '확인', exact: true }).click();
  await page.getByText('더 받아 모두 500,000원').waitFor();
  // Comes in by the path for changes of other devices, stamped with the present time.
  await run(page, 'applyIncomingEventDelta', {
    eventType: 'UPDATE',
    new: { ...sale(450_000), updated_at: new Date().toISOString() },
  });
  await page.getByText('더 받아 모두 500,000원').click();
  await says(page, '450,000원으로 바뀌어 적지 않았습니다');
  expect(await rowsOn(page, 'events')).toMatchObject([{ paid_amount: 450_000 }]);
});

// One sale has VAT within its price and the other 20,000 on top of 200,000; the sheet must still
// add up to 330,000 without listing either of them twice.
test.each(['openClientLedgerQuotePrint', 'openSettlementQuotePrint'])(
  '%s bills each sale once, across VAT modes',
  async (command) => {
    const page = await openPage({ events: books() });
    // Both screens are opened for either command, as one prints what the settlement shows and the
    // other what the history shows.
    await run(page, 'openSettlementModal', PARTY);
    await page.selectOption('#settle-period-filter', 'all');
    await run(page, 'openClientHistoryModal', PARTY);
    await run(page, command, 'statement');
    const sheet = await page
      .frameLocator('#inapp-a4-viewer-modal iframe')
      .locator('.page-wrap')
      .textContent();
    expect(sheet).toMatch(/330,000.*입금하신 금액150,000.*180,000/s);
    // Neither the saved quote nor the purchase and its payment belong on the paper. The total of
    // 330,000 doesn't contain the text "33,000", so it can't set this off.
    expect(sheet).not.toMatch(/초안|33,000/);
  },
);

test.each([
  ['openSettlementQuotePrint', 'openSettlementModal'],
  ['openClientLedgerQuotePrint', 'openClientHistoryModal'],
])(
  '%s for nobody in particular asks whose paper it is to be, and lists that client alone',
  async (print, open) => {
    // The two jobs of this client make 110,000, the same as the one job of the other. The sum
    // alone would not tell whose paper it is, which is why the text is searched for the other's
    // name, job and business number too.
    const other = { client_name: '바다횟집', amount: 55_000 };
    const page = await openPage({
      events: [
        job('간판', { amount: 110_000 }),
        anEvent({ title: '어닝', ...other }),
        anEvent({ title: '시트', ...other }),
      ],
      clients: [aClient({ client_name: PARTY, biz_number: '111-11-11111' })],
    });
    await run(page, open);
    // Not awaited here: the command waits for the choice below, and awaiting it first would hang
    // the test.
    const printing = run(page, print, 'statement');
    await page.selectOption('#app-choice', '바다횟집');
    await page.click('#app-choice-ok');
    await printing;
    const sheet = await page
      .frameLocator('#inapp-a4-viewer-modal iframe')
      .locator('.page-wrap')
      .textContent();
    expect(sheet).toMatch(/바다횟집.*110,000/s);
    expect(sheet).not.toMatch(/간판|하늘카페|111-11/);
  },
);

test('on a phone a payment is booked from the client, with the open balance filled in', async () => {
  // The firm also buys there.
  const events = booksOf(aDocument('sales', 110_000), aDocument('purchase', 20_000));
  const page = await openPage({ phone: true, events });
  await run(page, 'openClientHistoryModal', PARTY);
  // The client is also a supplier with an open balance, so both buttons are offered.
  await page.getByRole('button', { name: '💸 지급 등록' }).waitFor();
  await page.getByRole('button', { name: '💵 수금 등록' }).tap();
  // The field holds what the client owes, 110,000. The 20,000 that the firm owes in return is not
  // set off against it.
  await expect.poll(() => page.inputValue('#erp-v-paid-amount')).toBe('110,000');
  await page.getByRole('button', { name: '✅ 확인 (저장)', exact: true }).tap();
  const sold = ['110,000원', '110,000원', '0원', '110,000원'];
  // The payment closes the sales side and leaves the purchases at 20,000 bought, 0 paid and 20,000
  // owed.
  await expect.poll(() => cards(page, '.client-history')).toEqual([...sold, '20,000원', '0원', '20,000원']);
});

test('an earlier order that is looked up from the form of a new one replaces it only when the user agrees', async () => {
  const page = await openPage({ events: [job('배너', { amount: 50_000 })] });
  await page.dblclick('.day-cell[data-date="2026-03-30"]');
  await page.fill('#evt-title', '배너 다시 주문');
  await page.fill('#evt-client', PARTY);
  // Refusing comes first, because it must leave the typed title as it was for the second round,
  // which then replaces it.
  for (const answer of ['취소', '저장 없이 계속']) {
    await page.click('#event-modal button:has-text("이력조회")');
    await page.click('#client-history-list .cli-row:has-text("배너")');
    await page.getByRole('alertdialog').getByRole('button', { name: answer, exact: true }).click();
    // After a refusal the history still lies over the form, and has to be closed before its button
    // can be clicked again.
    if (answer === '취소') await page.press('#client-history-search', 'Escape');
    await expect
      .poll(() => page.inputValue('#evt-title'))
      .toBe(answer === '취소' ? '배너 다시 주문' : '배너');
  }
});

// The wages have no VAT, so no invoice is to be expected for them, even though the row itself says
// 'unissued'.
test('an invoice is missing for materials, not for wages', async () => {
  const events = booksOf(
    aDocument('purchase', 660_000, { memo: '방수자재' }),
    // As the quick entry books them.
    { ...aDocument('purchase', 180_000, { memo: '일당', vatMode: 'none' }), tax_invoice_status: 'unissued' },
  );
  const page = await openPage({ events });
  await run(page, 'openClientHistoryModal', PARTY);
  const missing = page.locator('.cli-row', { hasText: '계산서미수취' });
  await expect
    .poll(() => missing.locator('b').allTextContents())
    .toEqual([expect.stringContaining('방수자재')]);
  // Both purchases are listed. Without this, the wages could have passed by not being shown at
  // all.
  expect(await page.locator('.cli-row').count()).toBe(2);
});

test("a profile keeps the ledger's settings, and completes the client's jobs", async () => {
  // The tag in front of the memo holds the client's VAT mode for the ledger. The form hides it,
  // and saving has to put it back.
  const record = aClient({ client_name: PARTY, memo: '[세금: no_vat] 주차 불가' });
  const page = await openPage({
    phone: true,
    clients: [record],
    events: [job('간판', { location: '현장' })],
  });
  await run(page, 'openClientHistoryModal');
  // The search finds the client by a word of the memo.
  await page.fill('#client-history-search', '주차');
  await page.locator('.cli-card').tap();
  await page.locator('.cli-row').waitFor();
  await page.getByText('✏️ 거래처 사업자·담당자 수정').tap();
  expect(await page.inputValue('#cli-edit-memo')).toBe('주차 불가');
  const typed = {
    biz: '1234567890',
    email: 'a@sky.example',
    biztype: '도소매',
    phone: '010-1',
    location: '본점',
  };
  for (const [field, value] of Object.entries(typed)) await page.fill(`#cli-edit-${field}`, value);
  // A colleague's change while the form is open.
  await run(page, 'batchUpsertToCloud', 'cal_clients', [{ ...record, manager_name: '정하늘' }]);
  await page.getByText('💾 거래처 정보 저장').tap();
  await page.getByText('🏷️ 업태/종목: 도소매').waitFor();
  // The business number gets its hyphens on saving. The business type has no field of its own and
  // is kept behind the e-mail address, after "||".
  expect(await rowsOn(page, 'clients')).toMatchObject([
    {
      id: record.id,
      memo: record.memo,
      manager_name: '정하늘',
      biz_number: '123-45-67890',
      email: 'a@sky.example || 도소매',
    },
  ]);
  // The job had an address of its own and keeps it; it had no phone number and takes the one from
  // the card.
  expect(await rowsOn(page, 'events')).toMatchObject([{ location: '현장', contact_phone: '010-1' }]);

  // A new name has to move the jobs along with the card, under the same id. The phone number on
  // the job came from the card, so it follows the card's change.
  await run(page, 'toggleClientProfileEditor', true, PARTY);
  await page.fill('#cli-edit-name', '구름카페');
  await page.fill('#cli-edit-phone', '010-2');
  await page.getByText('💾 거래처 정보 저장').tap();
  await page.getByText('이름 변경').tap();
  await page.getByRole('heading', { name: '구름카페' }).waitFor();
  expect(await rowsOn(page, 'clients')).toMatchObject([{ id: record.id, client_name: '구름카페' }]);
  expect(await rowsOn(page, 'events')).toMatchObject([{ client_name: '구름카페', contact_phone: '010-2' }]);
  // Everything is saved, so that leaving loses nothing.
  await page.keyboard.press('Escape');
  // The form must go without a question about unsaved changes.
  await page.getByRole('heading', { name: '구름카페' }).waitFor({ state: 'detached' });
  await run(page, 'openClientHistoryModal', '구름카페');

  await page.tap('#btn-new-evt-for-client');
  await expect.poll(() => page.inputValue('#evt-phone')).toBe('010-2');

  await run(page, 'toggleClientProfileEditor', true, '구름카페');
  await runAgreed(page, 'deleteClientProfile');
  expect(await rowsOn(page, 'clients')).toEqual([]);
});

// The first job is open and matches the old card in both the number and the address, so it takes
// both new ones. The second is past and paid: its papers get the corrected number, but the work
// was done at the old address. The third has a number and an address of its own and is left alone.
test('a corrected card is on the papers of its jobs; other sites, and work that is over, keep their address', async () => {
  const card = { biz_number: '124-81-00990', location: '동탄대로 55', contact_phone: '031-1' };
  const ofJob = (biz: string) => ({ quote_data: { items: [], clientBizNo: biz, clientManager: '김과장' } });
  const past = { start_date: '2026-01-12', end_date: '2026-01-12' };
  const owed = { amount: 462_000, payment_status: 'unpaid', location: card.location };
  const events = [
    job('현수막', { ...owed, ...ofJob(card.biz_number) }),
    job('배너', {
      ...owed,
      ...past,
      payment_status: 'paid',
      paid_amount: 462_000,
      ...ofJob(card.biz_number),
    }),
    job('지점 간판', { ...owed, location: '수원역점', ...ofJob('220-81-62517') }),
  ];
  const page = await openPage({ clients: [aClient({ client_name: PARTY, ...card })], events });
  // Reads the address and the business number of each job, the two things that a card may pass on.
  const jobs = async () =>
    (await rowsOn(page, 'events')).map(({ location, quote_data }) => [
      location,
      (quote_data as { clientBizNo: string }).clientBizNo,
    ]);
  await run(page, 'openClientHistoryModal', PARTY);
  await run(page, 'toggleClientProfileEditor', true, PARTY);
  await page.fill('#cli-edit-biz', '124-81-00998');
  await page.fill('#cli-edit-location', '동탄대로 77');
  await page.getByText('💾 거래처 정보 저장').click();
  await says(page, '저장되었습니다');
  expect(await jobs()).toEqual([
    ['동탄대로 77', '124-81-00998'],
    ['동탄대로 55', '124-81-00998'],
    ['수원역점', '220-81-62517'],
  ]);
});

// The form is the same for every client, so a value left in a field would be saved on the next
// card.
test('the next client gets nothing from the card before', async () => {
  const page = await openPage();
  await run(page, 'openClientHistoryModal');
  // Fills only the fields it is given and leaves the others as the form shows them. That is what
  // would bring a leftover to light.
  const register = async (name: string, fields: Record<string, string>) => {
    await page.fill('#cli-edit-name', name);
    for (const [field, value] of Object.entries(fields)) await page.fill(`#cli-edit-${field}`, value);
    await page.getByText('💾 거래처 정보 저장').click();
  };
  await page.getByRole('button', { name: '➕ 신규/정보등록' }).click();
  await register('금강건설', { biz: '2148812345', email: 'tax@gk.example', phone: '02-1' });
  await page.getByRole('heading', { name: '금강건설' }).waitFor();
  await page.getByRole('button', { name: '➕ 신규/정보등록' }).click();
  await register('김영수', { phone: '010-2' });
  await page.getByRole('heading', { name: '김영수' }).waitFor();

  await page.getByText('✏️ 거래처 사업자·담당자 수정').click();
  // Another name is typed over an existing card here, and the user then says that it is a new
  // client. The new card takes the name and the address, but not the phone number of the card it
  // was typed over.
  await register('박민수', { location: '합정동' });
  await page.getByRole('button', { name: '새 거래처로 등록' }).click();
  await page.getByRole('heading', { name: '박민수' }).waitFor();
  expect(await rowsOn(page, 'clients')).toMatchObject([
    { client_name: '박민수', biz_number: '', email: '', contact_phone: '', location: '합정동' },
    { client_name: '김영수', biz_number: '', email: '', contact_phone: '010-2' },
    { client_name: '금강건설', biz_number: '214-88-12345', contact_phone: '02-1' },
  ]);

  // The card of one client doesn't stay open over the jobs of another.
  await page.getByText('✏️ 거래처 사업자·담당자 수정').click();
  // Nothing was changed on the open card, so choosing another client closes it without asking.
  await page.selectOption('#client-history-select', '김영수');
  await page.getByRole('heading', { name: '김영수' }).waitFor();
  await page.getByText('✏️ 거래처 사업자·담당자 수정').click();
  await page.fill('#cli-edit-phone', '010-3');
  // Now a phone number is typed and not saved. Refusing to leave has to put the selection back as
  // well, or the list would name one client over the form of another.
  await page.selectOption('#client-history-select', '금강건설');
  await page.click('#app-confirm-cancel');
  expect(await page.inputValue('#client-history-select')).toBe('김영수');
  expect(await page.inputValue('#cli-edit-phone')).toBe('010-3');
});

// The books are full of amounts, and one job has a sum in the text of its description, under the
// heading for receipts. None of them may reach the screen of a user without the right to see them.
test('staff find jobs by client or title, and see no amount anywhere', async () => {
  const page = await openPage({
    role: 'staff',
    events: [
      ...books(),
      job(`${PARTY} 옆 점포`, { client_name: '다온', description: `${RECEIPT_HEADING}\n• 합계: 987,000원` }),
    ],
  });
  await run(page, 'openClientHistoryModal');
  // Matches an amount in either spelling, with thousands or in 만원. It is checked again after a
  // client is chosen.
  expect(await page.textContent('.client-history')).not.toMatch(/\d(,000|만원)/);
  // One letter finds a job, a second one loses it, and going back must find it again; a search
  // that only narrows its last result would stay empty. The empty search lists the two jobs and
  // none of the vouchers.
  for (const [search, titles] of [
    ['점', 1],
    ['점방', 0],
    ['점', 1],
    ['간판', 1],
    ['', 2],
  ] as const) {
    await page.fill('#client-history-search', search);
    await expect.poll(() => page.locator('.cli-row').count()).toBe(titles);
  }
  await page.selectOption('#client-history-select', PARTY);
  await page.getByText('🔑 매출·명세서 권한해제').waitFor();
  // Two jobs are listed but the total says one: the second belongs to another client, and is shown
  // because its title has this client's name.
  await page.getByText('(총 1건 · 사진 0장)').waitFor();
  expect(await page.locator('.cli-row b').allTextContents()).toEqual(['간판', `${PARTY} 옆 점포`]);
  expect(await page.textContent('.client-history')).not.toMatch(/\d(,000|만원)/);

  // A new name would leave the client's jobs and balance behind.
  await page.getByText('✏️ 거래처 사업자·담당자 수정').click();
  await page.fill('#cli-edit-name', '구름카페');
  await page.getByText('💾 거래처 정보 저장').click();
  // The new name becomes a request for somebody with the right to make it, and no card is written
  // meanwhile.
  await page.getByText('요청 항목: 거래처명 변경').waitFor();
  expect(await rowsOn(page, 'clients')).toEqual([]);
});

// The 61,111 already holds its VAT, whatever `vat_included` suggests: 55,555 + 5,556. Adding 10%
// once more would ask for an invoice of about 67,222.
test("a job's tax request adds no VAT to the billed amount, and a refused copy is no success", async () => {
  const page = await openPage({ events: [job('간판', { id: 'job', amount: 61_111, vat_included: true })] });
  await run(page, 'openEventModal', 'job');
  expect(await copiedBy(page, 'copyCurrentEventTaxInvoiceInfo')).toMatch(/55,555원\n.*5,556원\n.*61,111원$/);
  // Refuses both ways of copying, the clipboard of the browser and the older command, so that no
  // fallback can succeed.
  await page.evaluate(
    'navigator.clipboard.writeText = () => Promise.reject(); document.execCommand = () => false; 0',
  );
  await run(page, 'copyClientTaxInvoiceInfo', PARTY);
  expect((await toastsOn(page)).at(-1)).toContain('복사하지 못했습니다');
});

test('in a narrow window the settlement table gives up a minor column, not its amounts or buttons', async () => {
  const page = await openPage({
    events: [
      anEvent({ title: '하늘카페 간판', client_name: '하늘카페', amount: 110_000, payment_status: 'unpaid' }),
    ],
    viewport: { width: 820, height: 900 },
    storage: { zodaz_theme: 'frost' },
  });
  await run(page, 'openSettlementModal');
  const table = page.locator('#settlement-modal .data-table');
  await table.getByText('완납').waitFor();
  expect(await table.getByText('증빙 · 결제수단').count()).toBe(0);
  // How far the content is wider than its box; above 0, the amounts or buttons at the edge could
  // only be reached by scrolling sideways.
  const overhang = () => table.evaluate((box) => box.scrollWidth - box.clientWidth);
  await expect.poll(overhang).toBe(0);
  // The column has to come back by itself when the window grows, without the screen being opened
  // again.
  await page.setViewportSize({ width: 1180, height: 900 });
  await table.getByText('증빙 · 결제수단').waitFor();
});

// The names differ by a space. The record that is open is the one that stays, and the other gives
// it what it lacks.
test('one client that two devices have entered in two spellings is offered as one', async () => {
  const names = ['새벽시장', '새벽 시장'];
  const page = await openPage({
    clients: [
      aClient({ client_name: names[0]!, phone: '010-1111-2222', work_folder: 'D:/시장' }),
      aClient({ client_name: names[1]!, work_folder: 'Z:/새벽시장' }),
    ],
    events: names.map((client_name) =>
      job('간판', { client_name, amount: 110_000, payment_status: 'unpaid' }),
    ),
  });
  await run(page, 'openClientHistoryModal', names[1]);
  await page.getByText(`'${names[1]}'(으)로 합치기`).click();
  // Each record has a work folder and only one can be kept, so the question names the one that
  // will be lost before the user agrees.
  await page.getByText('작업 폴더: Z:/새벽시장 (없어짐: D:/시장)').waitFor();
  await page.click('#app-confirm-ok');
  await says(page, '에 합쳤습니다');
  // The record that stays had no phone number, and takes it from the other.
  await expect.poll(() => page.textContent('.cli-facts')).toContain('010-1111-2222');
  // The jobs of both spellings now count for one client: 110,000 + 110,000.
  expect(await run(page, 'computePartySignedBalance', names[1], true)).toBe(220_000);
  expect(await rowsOn(page, 'clients')).toMatchObject([{ work_folder: 'Z:/새벽시장' }]);
});

// The open form was filled under the old name. Saving by that name would bring it back as a second
// card, so the record has to be found by its id.
test('a client keeps its history and its one record when a colleague renames it while its card is open', async () => {
  const client = aClient({ client_name: '금강건설' });
  const job = anEvent({ title: '안내판', client_name: '금강건설' });
  const page = await openPage({ clients: [client], events: [job] });
  await run(page, 'openClientHistoryModal', '금강건설');
  await page.getByText('거래처 사업자·담당자 수정').click();
  await page.fill('#cli-edit-phone', '02-555-1234');
  // The job is renamed before the card, so for a moment the two disagree. The history must still
  // list the job when both have arrived.
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...job, client_name: '금강종합건설' }]);
  await run(page, 'batchUpsertToCloud', 'cal_clients', [{ ...client, client_name: '금강종합건설' }]);
  await page.locator('#client-history-modal').getByText('안내판').waitFor();
  await page.getByText('거래처 정보 저장').click();
  await says(page, '[금강종합건설] 거래처');
  const cards = (await rowsOn(page, 'clients')).map((card) => [card.client_name, card.contact_phone]);
  // One card, with the colleague's name and the phone number typed here.
  expect(cards).toEqual([['금강종합건설', '02-555-1234']]);
});

// The open balance is 98,765,432,100 − 12,345,678,900 = 86,419,753,200. The two widths come with
// different font scales, as larger type needs more room for the same digits.
test.each([
  [800, '100'],
  [1180, '130'],
])('sums of eleven digits are seen whole in a window of %i px at scale %s', async (width, zoom) => {
  const events = booksOf(aDocument('sales', 98_765_432_100), aDocument('collection', 12_345_678_900));
  const storage = { zodaz_font_scale: zoom };
  const page = await openPage({ viewport: { width, height: 700 }, events, storage });
  for (const command of [
    'openSettlementModal',
    'openPurchaseStatementManagerModal',
    'openPsmUnpaidVendorsModal',
  ]) {
    await run(page, command);
    // Waits for the balance on the screen that is open now, because measuring an unfinished screen
    // would find nothing cut off.
    await page.locator('.modal-backdrop:not(.hidden)').getByText('86,419,753,200').last().waitFor();
    // The command is passed as the message, so that a failure names its screen.
    expect(await page.evaluate(clippedAmounts), command).toEqual([]);
  }
});

test('an address list from a spreadsheet is registered at once, and known clients keep what their cards say', async () => {
  const known = aClient({ client_name: PARTY, contact_phone: '010-1111-2222' });
  const page = await openPage({ clients: [known] });
  await run(page, 'openClientHistoryModal');
  await page.click('text=신규/정보등록');
  // Sends a paste event with tab-separated text to the name field, the form in which spreadsheets
  // copy cells. It can be cancelled, which lets the form keep the text out of the field.
  const paste = (copied: string) =>
    page.locator('#cli-edit-name').evaluate((field, copied) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData('text/plain', copied);
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    }, copied);
  // Without a row of headings nothing says which column holds what, so the list is refused and the
  // user is asked to copy the headings too.
  await paste('푸른빌라\t정미경\t010-3333-4444');
  await says(page, '제목이 적힌 줄까지');
  // A title stands above the headings, so the first row can't be taken for them. One address has a
  // line break inside quotes and must not be split into two clients.
  await paste(
    [
      '거래처 명단\t\t\t\t\t\t\t',
      '거래처코드\t거래처명\t대표자\t대표전화\t사업자번호\t사업장 주소\t업태\t종목\t구분',
      `A1\t${PARTY}\t김하늘\t010-9999-9999\t1108122334\t\t음식\t카페\t매출처`,
      'A2\t푸른빌라\t정미경\t010-3333-4444\t\t"서울 은평구\n갈현로 11"\t\t\t매출처',
      'A3\t대성철물\t노대성\t02-355-2000\t\t\t\t\t매입처',
      'A4\t푸른빌라\t강동해\t\t\t\t\t\t매출처',
    ].join('\n'),
  );
  // The last row repeats a name from above with another manager. It is left out, and the user is
  // told before agreeing; the three that remain are one known client and two new ones.
  await page.getByText('두 번 적힌 이름은 첫 줄만 등록합니다: 푸른빌라').waitFor();
  await page.getByRole('button', { name: '3곳 등록' }).click();
  await says(page, '거래처 3곳이 등록되었습니다');
  const cards = (await rowsOn(page, 'clients')).map(
    ({ client_name, manager_name, contact_phone, biz_number, location, grade }) =>
      [client_name, manager_name, contact_phone, biz_number, location, grade].join('|'),
  );
  // The known client keeps its phone number although the list has another, and gets the manager
  // and the business number it lacked. The line break in the address has become a space, and the
  // supplier is graded 'partner'.
  expect(cards.sort()).toEqual([
    '대성철물|노대성|02-355-2000|||partner',
    '푸른빌라|정미경|010-3333-4444||서울 은평구 갈현로 11|normal',
    `${PARTY}|김하늘|010-1111-2222|110-81-22334||normal`,
  ]);
});
