/*
 * Runs the reports in a real browser page, from the manager and the modal to the viewer, the
 * shares and the CSV file. Each test opens a page with its own books, calls commands by name
 * through `run` and then reads what the user would see. Within a test the steps build on one
 * another, so their order matters. The expected numbers and periods take 2026-03-10 as today,
 * unless a test moves the clock.
 */
import fs from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent } from '../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../test/ledger';
import { openPage, run, says, toastsOn } from '../../test/page';
import { QUOTE_SUPPLIER_STORAGE_KEY } from '../books/profile';

/**
 * Quotes, a tag, an ampersand and a backslash: a place that forgets to escape a name would garble
 * it.
 */
const ODD_NAME = `<b>"김'씨" & \\상회`;
/**
 * `supply` is without tax but `unitPrice` includes it: 200,000 gives a unit price of 220,000, a
 * tax of 20,000 and a total of 220,000. The ledger is expected to print the unit price without
 * tax, 200,000.
 */
const item = (name: string, supply: number, note = '') => ({
  name,
  spec: '1식',
  qty: 1,
  unitPrice: supply * 1.1,
  supply,
  tax: supply / 10,
  total: supply + supply / 10,
  note,
});

/**
 * The client owes 110,000 + 330,000 - 60,000 = 380,000. February lies before the month that is
 * reported on, so it turns up as the carried balance. The purchase belongs to another party, which
 * has rows on that side only.
 */
const books = () =>
  booksOf(
    aDocument('sales', 110_000, { id: 'february', date: '2026-02-10' }),
    aDocument('sales', 330_000, {
      id: 'march',
      date: '2026-03-05',
      memo: '2층',
      items: [item('간판', 200_000, '야간'), item('현수막', 100_000)],
    }),
    aDocument('collection', 60_000, { date: '2026-03-06' }),
    aDocument('purchase', 77_000, { id: 'purchase', party: ODD_NAME }),
  );

const viewer = (page: Page) => page.frameLocator('#inapp-a4-viewer-iframe');
const preview = (page: Page, kind: string) => page.click(`[data-kind=${kind}] .preview`);
/**
 * `evaluateAll` doesn't wait for anything, so without the wait for the top bar it could return an
 * empty list. Each row becomes one string, in which an empty cell shows as two bars in a row.
 */
const rowsIn = async (page: Page) => {
  await viewer(page).locator('.viewer-topbar').waitFor();
  return viewer(page)
    .locator('.items-table > tbody > tr:not(.ending-row)')
    .evaluateAll((rows) => rows.map((row) => [...row.children].map((cell) => cell.textContent).join('|')));
};

/** Replaces what is shared by a record of it. */
const catchShares = (page: Page) =>
  page.evaluate(`window.shares = [];
    for (const name of ['shareHtmlAsKakaoPdf', 'copyHtmlAsKakaoImage'])
      window[name].wrap('test', async (_, html, fileName) => (shares.push({ name, html, fileName }), false));`);
/**
 * `shares` exists only after `catchShares` has run in the page.
 */
const lastShare = (page: Page) =>
  page.evaluate<Record<'name' | 'html' | 'fileName', string>>('shares.at(-1)');

test('the tax-invoice sheet cancels the invoice of a deleted sale, with and without others of its client', async () => {
  const invoiced = { client_name: PARTY, payment_status: 'unpaid', tax_invoice_status: 'issued' };
  const page = await openPage({
    events: [
      anEvent({ ...invoiced, id: 'sign', title: '간판', amount: 1_100_000, start_date: '2026-03-02' }),
      anEvent({ ...invoiced, id: 'banner', title: '배너', amount: 550_000, start_date: '2026-03-03' }),
    ],
  });
  // The first round expects only the sign, though the banner is still there with its invoice
  // issued. 1,100,000 is taken back as 1,000,000 and 100,000 of tax.
  const cancelled = ['1|03-02|간판||1|-|-1,000,000|-100,000|취소'];
  for (const id of ['sign', 'banner']) {
    await run(page, 'quickDeleteEventById', id, null, true);
    await run(page, 'openPurchaseStatementManagerModal', PARTY, 'sales');
    await run(page, 'openErpPrintModal');
    await preview(page, 'tax_invoice_summary');
    expect(await rowsIn(page)).toEqual(cancelled);
    await run(page, 'closeInAppPrintableViewer');
    await run(page, 'closeStudioWorkspaceModals');
    // Added after the comparison, so that the second round expects both cancellations.
    cancelled.push('2|03-03|배너||1|-|-500,000|-50,000|취소');
  }
});

test('from the manager to a ledger whose top bar keeps its party, period and edits', async () => {
  const page = await openPage({ events: books(), clients: [aClient({ biz_number: '123-45-67890' })] });
  await run(page, 'openPurchaseStatementManagerModal', PARTY, 'sales');
  await page.getByRole('button', { name: '🖨️ 기간보고서·PDF' }).click();
  // The start is the date of the client's first row, as the preset `all` gives it.
  expect(await page.inputValue('#erp-pr-start')).toBe('2026-02-10');
  await page.click('[data-preset=this_month]');
  expect(await page.textContent('#erp-pr-live-summary')).toBe(
    '대상 2건 · 거래합계 330,000원 · 결제 60,000원 · 잔액 380,000원',
  );
  // The ledger's own balance, reached without the report, has to agree with the summary.
  expect(await run(page, 'computePartySignedBalance', PARTY, true)).toBe(380_000);

  await preview(page, 'ledger_detail');
  // The running balance goes 110,000, 440,000, 380,000. Only the first item line of a document
  // carries its date, total and balance; an item's note follows that item and the memo comes last.
  // The 2 in the total row counts documents, not lines.
  expect(await rowsIn(page)).toEqual([
    '2026-03-01이전 이월|이월|전기이월 기초잔액 (1건 누적)|-|-|-|-|-|-|110,000',
    '2026-03-05|출고|간판|1|200,000|200,000|20,000|330,000||440,000',
    '||└ 야간',
    '||현수막|1|100,000|100,000|10,000|||',
    '||└ 메모: 2층',
    '2026-03-06|수금|외상매출 대금 입금|-|-|-|-|-|60,000|380,000',
    '당 기 합 계 (총 2건)|300,000|30,000|330,000|60,000|₩380,000',
  ]);
  expect(await viewer(page).locator('.meta-list span').allTextContents()).toEqual([
    expect.stringMatching(/^LD-20260310-\d{4}$/),
    '2026-03-10',
    '2026-03-01 ~ 2026-03-31',
    '하늘카페 귀하',
    '123-45-67890',
  ]);

  // The title is edited before the theme is switched, so the check below also proves that the
  // switch keeps edits. The viewer's own controls must not get into the extracted page.
  await viewer(page).locator('h1').fill('고친 제목');
  await viewer(page).locator('#erp-live-theme-sel').selectOption('classic_gold');
  const { html } = await run<{ html: string }>(page, 'extractCurrentViewerCleanHtml');
  expect(html).toMatch(/sheet-ledger-detail theme-classic_gold.*고친 제목/s);
  expect(html).not.toMatch(/양식 전환|mobile-a4-fit-style/);
  expect(await page.evaluate('localStorage.erp_print_theme')).toBe('classic_gold');

  await viewer(page).locator('td.num').first().fill('1');
  // Not awaited yet: the command stays pending until the confirm dialog is answered, so waiting
  // here would hang the test.
  const sharing = run(page, 'shareCurrentInAppViewerPdf');
  await page.getByText('합계와 잔액은 저절로 바뀌지 않으니').waitFor();
  await page.click('#app-confirm-cancel');
  await sharing;

  // Moves the form to everybody and the manager to purchases while the report stays open. Changing
  // the kind in its top bar must still give this client's sales for March.
  await run(page, 'openErpPrintModal', 'all');
  await run(page, 'switchPsmLedgerMode', 'purchase');
  await viewer(page).locator('#erp-live-kind-sel').selectOption('payment_request');
  await viewer(page).locator('.theme-classic_gold h1', { hasText: '청구서' }).waitFor();
  expect(await viewer(page).locator('.sum-head b').textContent()).toBe('₩ 380,000');
  // 300,000 + 30,000 + 110,000 - 60,000 = 380,000.
  expect(await viewer(page).locator('.bottom-totals-wrap > div').allTextContents()).toEqual([
    '공 급 가 액 (VAT 별도)300,000',
    '부 가 세 (세액)30,000',
    '전기이월110,000',
    '당기 기입금 차감액-60,000',
    '청 구 합 계 금 액 (VAT 포함)₩ 380,000',
  ]);
  expect(await rowsIn(page)).toHaveLength(6);

  // Arrives as a change from elsewhere, which is the kind that sets off the notice about changed
  // books.
  const sale = { ...aDocument('sales', 11_000, { date: '2026-03-07' }), updated_at: '2026-03-10' };
  await run(page, 'applyIncomingEventDelta', { eventType: 'INSERT', new: sale });
  await says(page, '장부가 바뀌어 열려 있는 문서와 다릅니다');
  await run(page, 'closeInAppPrintableViewer');
  // The last document can still be extracted after the viewer has closed.
  expect(await run(page, 'extractCurrentViewerCleanHtml')).toMatchObject({
    html: expect.stringContaining('PR-20260310'),
    safeTitle: '청구서_PaymentRequest_하늘카페_2026-03-01~2026-03-31',
  });
});

// Without an account the title drops the word for paying in, and a person is wished something else
// than a business.
test.each([
  ['국민 123-45-678', '하늘카페', '대금 청구 및 입금 안내', '귀사의 무궁한 발전'],
  ['', '박정민', '대금 청구 안내', '고객님의 건강과 행복'],
])(
  'with the account "%s", the request to %s is titled "%s" and wishes "%s"',
  async (bankAccount, party, title, wish) => {
    const page = await openPage({
      events: booksOf(aDocument('sales', 110_000, { party })),
      storage: { [QUOTE_SUPPLIER_STORAGE_KEY]: JSON.stringify({ companyName: '다온기획', bankAccount }) },
    });
    await run(page, 'switchPsmLedgerMode', 'sales');
    await run(page, 'openErpPrintModal');
    expect(await page.getByText('입금계좌가 아직 없어').count()).toBe(bankAccount ? 0 : 1);
    const html = await run<string>(page, '_buildErpReportHtmlSmart', 'payment_request', {
      mode: 'sales',
      scope: 'vendor',
      party,
    });
    // Matches come in the order of the page, so this also checks that the title precedes the wish
    // and that neither occurs twice.
    const texts = html.match(/(?<=<h2[^>]*>)[^<]+|귀사의 무궁한 발전|고객님의 건강과 행복/g);
    expect(texts).toEqual([title, wish]);
  },
);

test('the modal follows a picked party to its side, refuses an empty period, and dates by today', async () => {
  const page = await openPage({
    events: books(),
    // Reading the clipboard at the end needs this permission.
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  await run(page, 'switchPsmLedgerMode', 'sales');
  await run(page, 'openErpPrintModal');
  await page.selectOption('#erp-pr-scope', 'vendor');
  // The page is on the sales side, where this party has no rows, so the pick has to switch to
  // purchases.
  await page.getByRole('option', { name: '상회' }).click();
  expect(await page.textContent('#erp-print-modal-title')).toContain(`[${ODD_NAME}]`);
  await page.click('[data-preset=last_year]');
  await preview(page, 'ledger_simple');
  expect((await toastsOn(page)).at(-1)).toContain('출력할 거래 내역이 없습니다');

  // The clock moves on while the modal is open. The sheet must carry the new day, as no issue date
  // was chosen.
  await page.clock.setSystemTime(new Date('2026-03-11T09:00:00+09:00'));
  await page.click('[data-preset=this_month]');
  await page.uncheck('#erp-pr-opt-stamp');
  await preview(page, 'tax_invoice_summary');
  const sheet = viewer(page);
  expect(await sheet.locator('.party-card').first().textContent()).toContain(ODD_NAME);
  expect(await sheet.locator('.meta-list').textContent()).toContain('TX-20260311');
  expect(await sheet.locator('.stamp-img').isVisible()).toBe(false);
  // The modal's switch only sets how the sheet starts out; the viewer's box can bring the stamp
  // back.
  await sheet.getByLabel('🔴 도장').check();
  expect(await sheet.locator('.stamp-img').isVisible()).toBe(true);
  // The button shows 77,000 without its tax, with a comma; what it copies is bare digits.
  await sheet.getByRole('button', { name: '💰 공급가: 70,000' }).click();
  await page.click('#app-alert-ok');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('70000');
});

test("a party's papers end before its planned job, and their overview says what everybody owes today", async () => {
  const page = await openPage({
    events: booksOf(
      aDocument('sales', 100_000, { date: '2026-03-02' }),
      aDocument('sales', 200_000, { date: '2026-03-02', party: '미소치과' }),
      aDocument('collection', 50_000, { date: '2026-03-06', party: '미소치과' }),
      aDocument('sales', 900_000, { date: '2026-03-20', party: '미소치과' }),
      aDocument('sales', 30_000, { date: '2026-03-02', party: '푸른약국' }),
      aDocument('collection', 40_000, { date: '2026-03-06', party: '푸른약국' }),
    ),
  });
  await run(page, 'switchPsmLedgerMode', 'sales');
  await run(page, 'openErpPrintModal', 'vendor', PARTY);
  await preview(page, 'balance_overview');
  // 100,000 + (200,000 - 50,000) = 250,000. The pharmacy has paid 10,000 too much, which is shown
  // apart instead of lowering the sum to 240,000, and the job of 20 March isn't counted yet.
  expect((await rowsIn(page)).find((row) => row.startsWith('총 합 계'))).toMatch(/₩250,000\s+선금 10,000/);

  await run(page, 'closeInAppPrintableViewer');
  await run(page, 'openErpPrintModal', 'vendor', '미소치과');
  await preview(page, 'ledger_detail');
  // The period ends with the payment of 6 March, not with the planned job of 20 March.
  await viewer(page).getByText('2026-03-02 ~ 2026-03-06', { exact: true }).waitFor();
});

test('quick share sends what the manager shows', async () => {
  const page = await openPage({ events: books() });
  await catchShares(page);
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await run(page, 'quickSharePsmKakaoPdf');
  expect((await lastShare(page)).fileName).toBe('미수금총괄잔액표_전체매출처_2026-02-10~2026-03-06');

  await run(page, 'selectPsmVendor', PARTY);
  await run(page, 'onPsmRowCheckChange', 'march', true);
  // January lies before the first sale, so there is nothing to send. April has no rows of its own
  // either, but two sales are still open by then, and so its paper goes out.
  await run(page, 'sharePsmMonthDirect', '2026-01');
  expect((await toastsOn(page)).at(-1)).toBe('2026-01 월에 해당하는 거래 내역이 없습니다.');
  await run(page, 'sharePsmMonthDirect', '2026-04', 'image');
  const april = await lastShare(page);
  expect([april.name, april.fileName]).toEqual([
    'copyHtmlAsKakaoImage',
    '거래원장_거래명세표_하늘카페_2026-04',
  ]);
  expect(april.html).toMatch(/LD-2026.*상세 미수내역 \(2건\) 입니다.*TS-2026.*일부결제·잔액/s);

  await page.selectOption('#psm-quick-doc-type', 'payment_request');
  // The ticked sale alone sets the period, which therefore starts and ends on 5 March. Afterwards
  // the ticks are gone, while the chosen kind of document is remembered.
  await run(page, 'quickSharePsmKakaoPdf');
  expect((await lastShare(page)).fileName).toBe('공식대금청구서_하늘카페_2026-03-05~2026-03-05');
  expect(await page.evaluate('[psmSelectedStatementIds.size, localStorage.psm_quick_doc_type_v1]')).toEqual([
    0,
    'payment_request',
  ]);
});

test('the listed rows as CSV, and a purchase as a statement', async () => {
  const job = {
    client_name: PARTY,
    amount: 50_000,
    payment_status: 'unpaid',
    tax_invoice_status: 'cash_receipt',
  };
  const page = await openPage({ events: [...books(), anEvent({ ...job, start_date: '2026-05-04' })] });
  await run(page, 'openPurchaseStatementManagerModal', PARTY, 'sales');
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    run(page, 'exportVendorPurchaseStatementsCsv'),
  ]);
  const lines = fs.readFileSync(await download.path(), 'utf8').split('\r\n');
  // A heading and four rows: two sales, the payment and the planned job. The purchase is on the
  // other side, and a line break at the end would make it six.
  expect(lines).toHaveLength(5);
  // Planned work isn't owed yet.
  expect(lines.map((line) => line.includes('"예정"'))).toEqual([false, false, false, false, true]);
  expect(lines[4]).toMatch(/"현금영수증"$/);
  expect(lines[2]).toBe(
    '"2026-03-05","하늘카페","","","간판[1식]x1 / 현수막[1식]x1","2층","300000","30000","330000","미수금(외상매출)","0","330000","계산서미처리"',
  );
  // Asks for a quote, which the reports feature turns into a purchase statement for this event.
  await run(page, 'printQuoteForEventId', 'purchase');
  // The supplier isn't billed for what it has sold.
  expect(await viewer(page).locator('body').innerText()).toMatch(/매입명세표[\s\S]*₩ 77,000/);
});

test("the calendar sheet counts the month's own days, and says what a cell can't hold", async () => {
  const on = (start_date: string, fields = {}) => anEvent({ start_date, end_date: start_date, ...fields });
  // Eleven events, but fifteen occurrences: nine on the 12th, the weekly one on the 2nd, 9th,
  // 16th, 23rd and 30th, and the long job counted once. The cell of the 12th has room for seven of
  // its nine.
  const events = [
    ...Array.from({ length: 9 }, () => on('2026-03-12')),
    on('2026-03-02', { recurrence_type: 'weekly' }),
    on('2026-03-30', {
      title: '[시공] 간판',
      client_name: '<하늘>',
      start_time: '09:00',
      all_day: false,
      end_date: '2026-04-02',
    }),
  ];
  const page = await openPage({ events });
  await catchShares(page);
  await page.click('#btn-share-calendar-pdf');
  const { html, fileName } = await lastShare(page);
  expect(fileName).toMatch(/_2026-03_월간일정표$/);
  // The weekly one stands on five Mondays.
  expect(html).toMatch(/총 11건 \(반복 포함 15회\).*\+ 2건 더보기/s);
  // The job runs from 30 March to 2 April and is drawn on all four days, since the sheet's last
  // week reaches into April.
  expect(html.match(/09:00 \[&lt;하늘>\] 간판/g)).toHaveLength(4);
});
