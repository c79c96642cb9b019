/*
 * Drives the statement manager in a real browser page, from search, filters and ticks to quick
 * entry, settlement and the list of unpaid parties. Most tests start from the same small set of
 * books, opened by openManager, and check both the figures on screen and the rows that were
 * stored. The steps within a test build on each other, so the expected sums depend on what was
 * paid or entered before. Screen updates are awaited by polling, since they may come after the
 * click that causes them.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, USERS } from '../../test/fixtures';
import { aDocument, anOpeningBalance, booksOf, PARTY } from '../../test/ledger';
import { openPage, rowsOn, run, says, toastsOn } from '../../test/page';
import { addDays } from '../core/values/dates';

/**
 * A party name full of markup and quotes. It has to come through lists, attributes, inputs and the
 * clipboard as plain text.
 */
const ODD = `<img src=x> "'&`;
const MANAGER = '#purchase-statement-manager-modal';

/**
 * PARTY owes 50,000 + 110,000 + 220,000 - 60,000 = 320,000 and ODD owes 550,000, together 870,000.
 * The deposit e is money held for a third party, and f is the one purchase. A function rather than
 * a constant, so each caller gets freshly built documents.
 */
const books = () =>
  booksOf(
    { ...anOpeningBalance('sales', 50_000, PARTY, '2026-02-01'), id: 'opening' },
    aDocument('sales', 110_000, { id: 'a', date: '2026-02-08', memo: '채널간판' }),
    aDocument('sales', 220_000, { id: 'b', date: '2026-03-02', dueDate: '2026-03-09' }),
    aDocument('collection', 60_000, { id: 'c', date: '2026-03-05' }),
    aDocument('sales', 550_000, { id: 'd', party: ODD, date: '2026-03-06' }),
    aDocument('prepaid_in', 30_000, { id: 'e', party: '한길상사', date: '2026-03-07' }),
    aDocument('purchase', 77_000, { id: 'f', party: '대성아크릴' }),
  );

/**
 * The options are spread last and override the books and the window size, even with undefined. The
 * modal is opened by its id, hence the slice that drops the "#".
 */
async function openManager(options: Parameters<typeof openPage>[0] = {}) {
  const page = await openPage({ events: books(), viewport: { width: 1920, height: 1040 }, ...options });
  await run(page, 'openModal', MANAGER.slice(1));
  return page;
}

const row = (page: Page, id: string) => page.locator(`tr[data-st-id="${id}"]`);
/**
 * Returns the ids in the order of the page, so comparing them checks the sorting as well as the
 * selection.
 */
const idsOf = (page: Page, selector = 'tr[data-st-id]') =>
  page.locator(selector).evaluateAll((rows) => rows.map((each) => (each as HTMLElement).dataset.stId));
const expectText = (page: Page, selector: string, text: string) =>
  expect.poll(() => page.locator(selector).textContent()).toBe(text);
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('a party is found by its consonants, and its month shows the carry-over and the running balance', async () => {
  const page = await openManager();
  // Three documents are open, not four: the 60,000 collected covers the opening 50,000 and 10,000
  // of a, which leaves a, b and d. The deposit is shown apart and not deducted from what others
  // owe.
  await expectText(page, '#psm-kpi-unpaid-sub', '미수금 거래처 2곳 · 총 3건 · 💰 선입 1곳 30,000원');
  await page.fill('#psm-vendor-search-input', 'ㅎㄴ');
  await expectText(page, '#psm-vendor-party-hdr-cnt', '1곳');
  await page.keyboard.press('Enter');
  await page.selectOption('#psm-period-filter', 'this_month');

  const cells = (selector: string) => page.locator(`${selector} td`).allTextContents();
  // The two February documents, 50,000 + 110,000, are folded into one row of 160,000 ahead of
  // March. Spreading '----' gives four cells with a dash each.
  await expect
    .poll(() => cells('.erp-carryover-row'))
    .toEqual([
      '',
      '2026-03-01 이전',
      '이월',
      '이월기초잔액 (전기 누적 2건)',
      ...'----',
      '160,000',
      '외상매출',
      '미수금 잔액 이월',
    ]);
  // The slice holds supply, VAT, total, collected and running balance. The balance goes on from
  // the carry-over: 160,000 + 220,000 = 380,000, then 380,000 - 60,000 = 320,000 in row c.
  expect((await cells('[data-st-id="b"]')).slice(4, 9)).toEqual([
    '200,000',
    '20,000',
    '220,000',
    '-',
    '380,000',
  ]);
  expect((await cells('[data-st-id="c"]')).slice(4, 9)).toEqual([...'---', '60,000', '320,000']);
  expect(await row(page, 'b').textContent()).toContain('기한경과 03-09');
  expect((await cells('tfoot')).slice(0, 6)).toEqual([
    '📊 조회기간 합계 (2건 · 이월 160,000원 포함)',
    ...['200,000', '20,000', '220,000', '60,000', '320,000'],
  ]);

  // The badge settles b alone, so 320,000 - 220,000 = 100,000 stays open. That is the rest of a,
  // which the batch button then offers as a single document.
  await row(page, 'b').locator('.psm-pay-badge').click();
  await expectText(page, '#psm-kpi-unpaid', '100,000원');
  await button(page, '✅ 미정산 일괄완납').click();
  expect(await page.textContent('#app-confirm-modal')).toContain('1건 (총 100,000원)');
  await page.click('#app-confirm-ok');
  await expectText(page, 'tfoot .psm-col-balance', '0');
  await expectText(page, '#psm-kpi-unpaid', '550,000원');
  // Neither the badge nor the batch button opened the voucher form, although a click on the date
  // cell of a row does, as the last step shows.
  expect(await page.locator('#erp-v-party').count()).toBe(0);

  await page.selectOption('#psm-pay-filter', 'unpaid');
  await expect.poll(() => idsOf(page)).toEqual(['d']);
  await row(page, 'd').locator('.psm-col-date').click();
  expect(await page.inputValue('#erp-v-party')).toBe(ODD);
});

test('rows are ticked by month, by range, all at once and by keyboard, and settled together', async () => {
  const page = await openManager();
  const ticked = () => idsOf(page, 'tr.erp-row-checked');
  // The opening balance is dated in February too, yet picking the month ticks just a, and the
  // label counts one row of 110,000.
  await page.selectOption('#psm-month-batch-select', '2026-02');
  await expect.poll(ticked).toEqual(['a']);
  await expectText(
    page,
    '#psm-month-batch-select [value="2026-02"]',
    '✅ [선택됨] 2026년 02월 (1행 · 110,000원)',
  );
  await page.check('#psm-select-all-chk');
  // Six rows but four sums: 50,000 + 110,000 + 220,000 + 550,000 = 930,000. The collection c and
  // the deposit e are counted as rows and add no money.
  await expectText(page, '#psm-checked-summary', '✔ 6건 선택됨 (930,000원)');
  await page.uncheck('#psm-select-all-chk');

  // After this click the newest row comes first, so the range from b to d takes in c between them,
  // and the arrow key moves from d down to c, where Space removes the tick.
  await button(page, '날 짜 ▲').click();
  await row(page, 'b').locator('input').click();
  await row(page, 'd')
    .locator('input')
    .click({ modifiers: ['Shift'] });
  await expect.poll(ticked).toEqual(['d', 'c', 'b']);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Space');
  await expect.poll(ticked).toEqual(['d', 'b']);

  await page.click('#psm-btn-batch-pay');
  await page.click('#app-confirm-ok');
  // Settling d and b takes 550,000 and 220,000 off the 870,000. The ticks are gone afterwards, so
  // a second batch can't catch the same rows.
  await expectText(page, '#psm-kpi-unpaid', '100,000원');
  expect(await ticked()).toEqual([]);
});

test('the quick entry uses credit, books a double click once, and is ready for the next line', async () => {
  const page = await openManager();
  await page.click('#psm-btn-quick-top');
  const expectToast = (text: string) => expect.poll(() => toastsOn(page)).toContain(text);
  await page.click('#btn-psm-q-submit');
  await expectToast('🏢 매출거래처명(고객사)을 입력해 주세요!');
  // Typed without choosing a field: the refused submit must have put the cursor into the empty
  // party field.
  await page.keyboard.type('한길상사');
  await page.click('#btn-psm-q-submit');
  await expectToast('💰 총 합계 금액을 입력해 주세요!');
  await page.fill('#psm-q-total', '-5000');
  await page.keyboard.press('Enter');
  await says(page, '이 칸에는 음수를 입력할 수 없습니다');
  await page.fill('#psm-q-items', '현수막');
  await page.fill('#psm-q-total', '11만');
  // The double click may book one sale only. The party then has two documents, its deposit e and
  // this sale, of which 110,000 - 30,000 = 80,000 is still owed.
  await page.dblclick('#btn-psm-q-submit');
  await expectToast('✅ [한길상사] 출고·매출전표(110,000원) 등록 · 기존 선입금 30,000원 자동 차감 완료!');
  await expectText(page, '#psm-kpi-count', '1개 매출처 · 2건');

  await page.locator('#psm-q-items').fill('시트');
  await page.keyboard.press('Enter');
  // The :focus selectors prove the keyboard path: Enter in the item field leads to the total, and
  // Enter there books the line and returns to an empty item field. The 5,000 raises the debt from
  // 80,000 to 85,000.
  await page.locator('#psm-q-total:focus').fill('5000');
  await page.keyboard.press('Enter');
  await expectText(page, '#psm-kpi-unpaid', '85,000원');
  expect(await page.locator('#psm-q-items:focus').inputValue()).toBe('');
  // toMatchObject also compares the length of an array, so two sales to the same new party have
  // registered it once.
  expect(await rowsOn(page, 'clients')).toMatchObject([{ client_name: '한길상사' }]);

  // Its lists would cover the ledger at the next visit.
  await page.click('#purchase-statement-manager-modal [data-close]');
  await run(page, 'openPurchaseStatementManagerModal', '한길상사', 'sales');
  await expectText(page, '#psm-kpi-count', '1개 매출처 · 3건');
  expect(await page.locator('#psm-quick-form-box').count()).toBe(0);

  await page.click('#psm-btn-quick-top');
  await page.selectOption('#psm-q-pay-status', 'paid');
  await page.fill('#psm-q-total', '7000');
  await page.click('#btn-psm-q-submit');
  await expectText(page, '#psm-kpi-count', '1개 매출처 · 4건');
  // Within the same side the status is kept for the next line; the change of tab below resets it.
  expect(await page.inputValue('#psm-q-pay-status')).toBe('paid');
  // A sale that was paid doesn't say that the next purchase is.
  await page.click('#btn-psm-tab-purchase');
  expect(await page.inputValue('#psm-q-pay-status')).toBe('unpaid');
  expect(await page.inputValue('#psm-q-vendor')).toBe('');
  // What was bought by card isn't owed, the next purchase may be again.
  for (const [proof, state] of [
    ['card', 'paid'],
    ['cash_receipt', 'cash'],
    ['unissued', 'unpaid'],
  ] as const) {
    await page.selectOption('#psm-q-tax-status', proof);
    await expect.poll(() => page.inputValue('#psm-q-pay-status')).toBe(state);
  }

  // Old papers are entered one after the other, but the next time it is today's sale again.
  const day = await page.inputValue('#psm-q-date');
  await page.fill('#psm-q-date', '2025-11-20');
  await page.fill('#psm-q-vendor', '한길상사');
  await page.fill('#psm-q-total', '9000');
  await page.selectOption('#psm-q-pay-status', 'paid');
  await page.click('#btn-psm-q-submit');
  // The party is known from sales, so an entry among the purchases is asked about before it is
  // booked.
  await page.click('#app-fork-modal button:has-text("매입 (줄 돈)")');
  await page.waitForSelector('tr:has-text("2025-11-20")');
  expect(await page.inputValue('#psm-q-date')).toBe('2025-11-20');
  // The first click closes the form and the second opens it anew, which drops the old date that
  // was kept between two lines.
  await page.click('#psm-btn-quick-top');
  await page.click('#psm-btn-quick-top');
  expect(await page.inputValue('#psm-q-date')).toBe(day);
  // Back among all parties, the last one isn't proposed.
  await page.click('text=장부와 매입처 통합');
  expect(await page.inputValue('#psm-q-vendor')).toBe('');
  // Nor has the next one been paid because the last one was.
  expect(await page.inputValue('#psm-q-pay-status')).toBe('paid');
  // The status of the last line stands until another party is typed, and falls back to unpaid
  // then.
  await page.fill('#psm-q-vendor', '대성목재');
  await expect.poll(() => page.inputValue('#psm-q-pay-status')).toBe('unpaid');
});

test('who pays at the counter needs no name, and cash is in the till', async () => {
  const page = await openManager();
  await page.click('#psm-btn-quick-top');
  await page.selectOption('#psm-q-pay-status', 'cash');
  for (const [item, sum] of [
    ['명함', '15000'],
    ['코팅', '3000'],
  ] as const) {
    await page.fill('#psm-q-items', item);
    await page.fill('#psm-q-total', sum);
    await page.keyboard.press('Enter');
    await says(page, `${Number(sum).toLocaleString()}원 · 현금 수금완료`);
  }
  const sale = { client_name: '미지정 매출처', payment_status: 'paid', payment_method: '현금' };
  expect((await rowsOn(page, 'events')).slice(0, 2)).toMatchObject([
    { ...sale, paid_amount: 3000, quote_data: { ledgerBook: '현금출납부' } },
    { ...sale, paid_amount: 15_000, quote_data: { ledgerBook: '현금출납부' } },
  ]);
  // That name must not end up in the list of clients, where it would look like a real party.
  expect(
    (await rowsOn(page, 'clients')).filter(({ client_name }) => client_name?.includes('미지정')),
  ).toEqual([]);
});

test('a customer’s order that is typed among the purchases is asked about, and keeps its line', async () => {
  const page = await openManager();
  await page.click('#btn-psm-tab-purchase');
  await page.click('#psm-btn-quick-top');
  await page.fill('#psm-q-vendor', '한길상사');
  await page.fill('#psm-q-items', '배너');
  await page.fill('#psm-q-total', '48000');
  await page.keyboard.press('Enter');
  await page.click('#app-fork-modal button:has-text("매출 (받을 돈)")');
  await page.waitForSelector('#btn-psm-q-submit');
  // Party and item were typed before the question, and just the total is filled in again. The
  // message names 한길상사, so the party was carried over to the sales side.
  await page.fill('#psm-q-total', '48000');
  await page.keyboard.press('Enter');
  await says(page, '✅ [한길상사] 출고·매출전표(48,000원');
});

test('after a line was moved to the right party, the next one is for that party too', async () => {
  const page = await openManager();
  await page.click('#psm-btn-quick-top');
  await page.fill('#psm-q-vendor', '한길상사인쇄');
  await page.fill('#psm-q-items', '배너');
  await page.fill('#psm-q-total', '48000');
  await page.keyboard.press('Enter');
  // The line was booked under a wrong name and is corrected in the voucher form while the quick
  // entry still holds that name. Saving the voucher has to update the waiting form as well, or the
  // next line would go to the wrong party.
  await page.locator('tr:has-text("배너") [title="전표 상세/품목 편집"]').click();
  await page.fill('#erp-v-party', '한길상사');
  await page.keyboard.press('Tab');
  await button(page, '✅ 확인 (저장)').click();
  await expect.poll(() => page.inputValue('#psm-q-vendor')).toBe('한길상사');
});

test('a sale entered as paid asks about the deposit that is booked already, which counts once', async () => {
  const page = await openManager();
  await page.click('#psm-btn-quick-top');
  await page.fill('#psm-q-vendor', '한길상사');
  await page.fill('#psm-q-items', '현수막');
  await page.fill('#psm-q-total', '11만');
  await page.selectOption('#psm-q-pay-status', 'paid');
  await page.click('#btn-psm-q-submit');
  await page.click('#app-fork-modal button:has-text("들어 있음")');
  // The 110,000 was entered as paid, and 30,000 of it is the deposit e. Counting both would leave
  // the party 30,000 away from zero.
  await expect.poll(() => run(page, 'computePartySignedBalance', '한길상사', true)).toBe(0);
});

test('an invoice typed for what was delivered adds nothing to it, in the quick entry and in the voucher form', async () => {
  const page = await openManager();
  const isMarked = (id: string) =>
    expect
      .poll(async () => (await rowsOn(page, 'events')).find((event) => event.id === id))
      .toMatchObject({
        tax_invoice_status: 'issued',
      });
  await page.click('#psm-btn-quick-top');
  await page.fill('#psm-q-vendor', ODD);
  await page.fill('#psm-q-items', '3월분');
  // The same party and sum as document d, which is why the entry is taken for its invoice and not
  // for another sale.
  await page.fill('#psm-q-total', '550000');
  await page.selectOption('#psm-q-tax-status', 'issued');
  await page.click('#btn-psm-q-submit');
  await page.click('#app-fork-modal button:has-text("계산서만 표시")');
  await isMarked('d');
  await run(page, 'openErpVoucherModal', '', { direction: 'purchase', party: '대성아크릴' });
  await page.fill('#erp-v-total-sum', '77000');
  await page.click('#erp-v-details > summary');
  await page.check('#erp-v-chk-tax');
  await button(page, '✅ 확인 (저장)').click();
  await page.click('#app-fork-modal button:has-text("계산서만 표시")');
  await isMarked('f');
  // Both invoices only marked d and f, so the number of events is the one that the books started
  // with.
  expect(await rowsOn(page, 'events')).toHaveLength(books().length);
});

test('the unpaid parties are searched, copied and printed whole, and lead to a collection', async () => {
  const page = await openManager({
    now: '2026-03-10T09:30:00+09:00',
    clients: [aClient({ contact_phone: '010-1234-5678' })],
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  // This filter narrows the ledger and must not reach the list of unpaid parties, which shows both
  // of them below.
  await page.selectOption('#psm-tax-filter', 'issued');
  await page.click('#psm-kpi-card-unpaid');
  await page.selectOption('#psm-uvm-sort', 'oldest_asc');
  // The age runs from a on 2026-02-08 to the fixed day 2026-03-10, which is 30 days. The older
  // opening balance doesn't count, since the collection has covered it.
  expect(await page.locator('#psm-uvm-body tbody tr').first().textContent()).toContain(`${PARTY} D+30`);
  await page.fill('#psm-uvm-search', 'IMG');
  await expectText(page, '#psm-uvm-footer-sum', '조회된 1곳 합계: 550,000원');

  await button(page, '📋 목록 복사').click();
  await expect.poll(() => toastsOn(page)).toEqual(['📋 미수금 거래처 2곳 목록이 복사되었습니다.']);
  // The search shows one party, but the copy holds both, 550,000 + 320,000 = 870,000. It starts
  // with the larger debt, although the screen is sorted by age.
  expect((await page.evaluate(() => navigator.clipboard.readText())).split('\n')).toEqual([
    '[미수금 거래처 현황 - 2026-03-10]',
    '총 2곳 / 합계: 870,000원',
    '-'.repeat(25),
    `1. ${ODD}: 550,000원 (1건)`,
    `2. ${PARTY}: 320,000원 (2건) / 010-1234-5678`,
  ]);
  await button(page, '🖨️ 현황표 인쇄').click();
  // The sum belongs to PARTY, which the search hides on screen, so finding it proves that the
  // whole list is printed.
  await page.frameLocator('#inapp-a4-viewer-modal iframe').getByText('320,000원').waitFor();
  await run(page, 'closeInAppPrintableViewer');

  await button(page, '💵 수금등록').click();
  expect(await page.inputValue('#erp-v-paid-amount')).toBe('550,000');
  expect(await idsOf(page)).toEqual(['d']);
});

test('a long ledger opens at its newest row, scrolls by key, and stays put when a row changes', async () => {
  // One sale a day, from n0 to n300. That is one more than the 300 rows that the table shows at
  // first, so exactly one is folded, while the footer still adds up all 301.
  const events = Array.from({ length: 301 }, (_, n) =>
    aDocument('sales', 1000, { id: `n${n}`, date: addDays('2025-05-01', n) }),
  );
  const page = await openManager({ events });
  const table = page.locator('.erp-ledger-table-wrap');
  const top = () => table.evaluate((box) => box.scrollTop);
  // The distance from the lower end is measured, as the newest row is at the bottom; below 2
  // allows for fractions of a pixel.
  await expect
    .poll(() => table.evaluate((box) => box.scrollHeight - box.clientHeight - box.scrollTop))
    .toBeLessThan(2);
  await expectText(page, 'tfoot .psm-col-total', '301,000');

  await page.keyboard.press('Home');
  expect(await page.locator('.psm-unfold').textContent()).toContain(
    '최근 300건을 먼저 표시 중입니다 (이전 1건 접힘',
  );
  await page.click('.psm-unfold');
  await row(page, 'n0').waitFor();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  // Two presses of 96 pixels each. Paying n12 redraws the table and must leave it at this
  // position.
  await expect.poll(top).toBe(192);
  await row(page, 'n12').locator('.psm-pay-badge').click();
  await expectText(page, '#psm-kpi-unpaid', '300,000원');
  // End in the search field and End in the list of unpaid parties belong to those elements and
  // must not scroll the ledger behind them.
  await page.press('#psm-vendor-search-input', 'End');
  await page.click('#psm-kpi-card-unpaid');
  await page.press('#psm-uvm-body', 'End');
  expect(await top()).toBe(192);
  await page.keyboard.press('Escape');

  await page.click('#btn-psm-view-card');
  await expect.poll(async () => (await idsOf(page, '.psm-card input')).length).toBe(301);
  // The cards are neither folded nor in the order of the table: all 301 are there, with the newest
  // first.
  expect((await idsOf(page, '.psm-card input'))[0]).toBe('n300');
});

test('naming a party keeps the filters, a plain opening drops them, and both need the finance right', async () => {
  const page = await openManager({ users: [{ ...USERS.admin, pin_code: '4821' }] });
  await page.selectOption('#psm-month-select', '02');
  await page.fill('#psm-search-input', '없는 품목');
  await page.getByText('조회된 거래 내역이 없습니다.').waitFor();
  // The month filter survives, so the two February rows are shown, while the search text that
  // matched nothing is dropped. The blanks around the name are trimmed.
  await run(page, 'openPurchaseStatementManagerModal', ` ${PARTY} `);
  await expect.poll(() => idsOf(page)).toEqual(['opening', 'a']);
  await run(page, 'studioSidebarNav', 'purchase');
  await expect.poll(() => idsOf(page)).toEqual(['f']);

  // Without the right, the page asks for permission to view the manager, which stays hidden.
  const staff = await openManager({ role: 'staff' });
  await staff.getByText('거래처별 전표 및 외상/미수 정산 센터 열람').waitFor();
  expect(await staff.isVisible(MANAGER)).toBe(false);
  // Runs on the admin's page, where the manager was open until now and has to close.
  await run(page, 'onFinanceHeaderChipClick');
  await page.locator(MANAGER).waitFor({ state: 'hidden' });
});

test('on a phone the parties are called up, and a tap returns to the ledger', async () => {
  // The undefined viewport removes the desktop size that openManager would set, so the size of the
  // phone applies.
  const page = await openManager({ phone: true, viewport: undefined });
  await button(page, '🏢 거래처 선택').tap();
  await page.locator('.psm-party', { hasText: '한길상사' }).tap();
  await expect.poll(() => idsOf(page)).toEqual(['e']);
  await expectText(page, '#psm-kpi-unpaid', '선입 30,000원');
  // A difference of 0 means that the content is no wider than the screen and nothing scrolls
  // sideways.
  expect(
    await page.locator(`${MANAGER} .modal-body`).evaluate((body) => body.scrollWidth - body.clientWidth),
  ).toBe(0);
});
