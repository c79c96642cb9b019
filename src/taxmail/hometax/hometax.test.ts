/*
 * Drives the tax-invoice export in a real page and reads the result back from the downloaded
 * workbook, the clipboard text, the toasts and the stored rows. The page tests share one small
 * ledger and a fixed clock, open the modal through the same commands as the app, and then check
 * which sales are offered, how they are summed and what gets marked. The last ones skip the page:
 * they put a job or document into the books and look at what buildInvoices makes of it.
 */
import fs from 'node:fs';
import { read, utils } from '@e965/xlsx';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { openPage, rowsOn, run, says, toastsOn } from '../../../test/page';
import { withJobMoney } from '../../books/jobs';
import { QUOTE_SUPPLIER_STORAGE_KEY } from '../../books/profile';
import { buildAllEnrichedPsmStatements } from '../../books/rules/ledger/ledgers';
import { state } from '../../core/state';
import { buildInvoices } from './invoices';

/**
 * Fixed, since the offered month, the dates of invoices and what counts as planned or unfinished
 * all depend on today.
 */
const NOW = '2026-03-10T10:00:00+09:00';
/**
 * This party never gets a client card, so it stands for a buyer without a business number. The
 * slash in its name also has to survive the way into the workbook.
 */
const OTHER = 'A/B상사';

/**
 * February holds a sale without VAT, one with VAT, a part payment and three small sales of the
 * other party; March holds one sale, and the one in May still lies ahead of NOW. 1,007 won alone
 * splits into 915 + 92, three times 276 VAT, while the sum of 3,021 splits into 2,746 + 275.
 */
const books = () =>
  booksOf(
    aDocument('sales', 100_000, { id: 'free', date: '2026-02-03', vatMode: 'none' }),
    aDocument('sales', 110_000, { id: 'taxed', date: '2026-02-10' }),
    aDocument('collection', 40_000, { date: '2026-02-20' }),
    aDocument('sales', 55_000, { id: 'march', date: '2026-03-02' }),
    aDocument('sales', 7_700_000, { date: '2026-05-11' }),
    // Split one by one, these three have a won too much VAT.
    ...[1, 2, 3].map((day) => aDocument('sales', 1_007, { party: OTHER, date: `2026-02-0${day}` })),
  );

/**
 * Opens the statement manager first and the export from there, as a user would. Our own number is
 * put into storage because nothing is marked as issued without a valid one; the café's default
 * number passes the check too, so tests that need a bad one pass it in.
 */
async function openExport(events = books(), biz_number = '123-45-67891') {
  const clients = [aClient({ client_name: '하늘카페', biz_number })];
  const storage = { [QUOTE_SUPPLIER_STORAGE_KEY]: JSON.stringify({ bizNo: '211-81-12347' }) };
  const page = await openPage({ events, clients, storage, now: NOW });
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await run(page, 'openPsmHometaxExcelModal');
  return page;
}

/** Party, date, supply, VAT and note of each invoice, as another reader finds them in the file. */
async function download(page: Page) {
  await page.click('#htx-download-btn');
  // The wait for the download starts together with the click that confirms the items; begun after
  // the click, it could miss the event.
  const [file] = await Promise.all([page.waitForEvent('download'), page.click('#app-confirm-ok')]);
  const sheet = read(fs.readFileSync(await file.path())).Sheets['엑셀업로드양식']!;
  // The range counts from zero, so 6 starts at row 7, where the form's data begins. The header
  // option 'A' keys the cells by column letter, which lets the next line pick them by the form's
  // own columns.
  const rows = utils.sheet_to_json<Record<string, unknown>>(sheet, { header: 'A', range: 6 });
  return { name: file.suggestedFilename(), rows: rows.map(({ M, B, T, U, V }) => [M, B, T, U, V]) };
}

test('a month becomes one invoice a party with the ledger’s sums, and is not offered twice', async () => {
  const page = await openExport();
  // On the 10th, the former month's can still be made out.
  expect(await page.inputValue('#htx-month-select')).toBe('2026-02');
  // Nothing is ticked yet, so this must end in a toast and not in a file.
  await page.click('#htx-download-btn');
  expect(await toastsOn(page)).toContain('내보낼 거래처를 1곳 이상 체크해 주세요!');

  await page.selectOption('#htx-month-select', '2026-02');
  await page.click('text=☑️ 전체선택');
  await page.check('#htx-auto-mark-issued');
  // Five statements make three lines: the other party's three share one, while the café's two
  // differ in VAT and get one each. The sum is 100,000 + 110,000 + 3,021.
  expect(await page.textContent('#htx-vendor-summary')).toBe(
    '선택: 2/2개 거래처 · 전표 5건 (발행 3줄) · 213,021원 · ⚠️사업자번호 미등록 1곳 · ⚠️대표자명 미등록 1곳(홈택스 필수 항목) · 사업장 주소 미등록 1곳 · ⚠️부가세 없는 1건 포함(면세는 세금계산서가 아니라 계산서로 발행)',
  );
  // Merged sales are dated on the last day of February, which has ended by NOW. The other party's
  // VAT is 275 and not 276, because the sum is split and not the parts.
  expect(await download(page)).toEqual({
    name: '홈택스_세금계산서_2026-02_전체2곳_월합산.xls',
    rows: [
      [OTHER, '20260228', 2746, 275, '2026-02 월합산 (3건)'],
      // What was sold without VAT is no part of an invoice with it.
      ['하늘카페', '20260228', 100_000, 0, '2026-02 월합산 (1건)'],
      ['하늘카페', '20260228', 100_000, 10_000, '2026-02 월합산 (1건)'],
    ],
  });
  // Nobody can issue an invoice to a client without a business number.
  await says(
    page,
    '🧾 계산서 완료 2건 자동반영 · 사업자번호가 없거나 틀려 발행할 수 없는 3건은 미발행 그대로',
  );
  // Read from the stored rows and not from the screen: both café sales are marked, the three of
  // the unnumbered party are not.
  const issued = (await rowsOn(page, 'events')).filter((event) => event.tax_invoice_status === 'issued');
  expect(issued.map(({ id }) => id).sort()).toEqual(['free', 'taxed']);

  // Second round over the whole period. The café's February is gone since it was marked, whereas
  // the other party comes back because it never was.
  await run(page, 'openPsmHometaxExcelModal');
  await page.selectOption('#htx-scope-select', 'all');
  await page.click('text=☑️ 전체선택');
  await page.check('#htx-auto-mark-issued');
  // March hasn't ended at NOW, so its invoice is dated today, the 10th, and not the 31st. The sale
  // of May is missing although the scope is the whole period.
  expect((await download(page)).rows).toEqual([
    [OTHER, '20260228', 2746, 275, '2026-02 월합산 (3건)'],
    ['하늘카페', '20260310', 50_000, 5_000, '2026-03 월합산 (1건)'],
  ]);
  await says(page, '계산서 완료 1건 자동반영');
  // March has nothing left to invoice, so the empty list has to point to the month that does:
  // February with the three unmarked sales.
  await run(page, 'openPsmHometaxExcelModal', '2026-03');
  expect(await page.textContent('#htx-vendor-summary')).toContain('세금계산서 미발행 월: 2026-02 (3건)');
});

// A wrong digit doesn't stop the export itself. The number is named before the download and again
// in the toast, and only the marking is withheld.
test('a client whose business number has a wrong digit is named, and his invoice not taken for issued', async () => {
  // Differs from the default number in its last digit alone, which is enough to fail the checksum.
  const page = await openExport([aDocument('sales', 55_000, { date: '2026-03-02' })], '123-45-67890');
  await page.click('text=☑️ 전체선택');
  await page.check('#htx-auto-mark-issued');
  const named = '잘못 적힌 사업자번호: 하늘카페 123-45-67890';
  expect(await page.textContent('#htx-vendor-summary')).toContain(named);
  await download(page);
  await says(page, named);
  // Marking was switched on, so the status stays as it was because of the number and not because
  // nobody asked.
  expect((await rowsOn(page, 'events')).map((event) => event.tax_invoice_status)).toEqual(['unissued']);
});

test('a partly paid sale is invoiced whole, a planned one not yet; merged months are dated today', async () => {
  const page = await openExport();
  // Used twice, after each opening of the modal. The check that the unpaid switch starts off shows
  // on the second run that reopening has reset the choice.
  const chooseUnpaidOfCafe = async () => {
    await page.selectOption('#htx-scope-select', 'all');
    expect(await page.isChecked('#htx-only-unpaid')).toBe(false);
    await page.check('#htx-only-unpaid');
    // Initial consonants are enough to find 하늘카페. The file holds the café alone afterwards, so
    // selecting all here takes in the parties found and not the whole catalog.
    await page.fill('#htx-vendor-search', 'ㅎㄴ');
    await page.click('text=☑️ 전체선택');
    await page.uncheck('#htx-group-by-vendor');
  };
  await chooseUnpaidOfCafe();
  const single = await download(page);
  expect(single.name).toBe('홈택스_세금계산서_전체기간_미수_하늘카페_건별.xls');
  // The 40,000 won collected in February lower no line: the sales stand at their full supply and
  // VAT, each under its own date. The sale of May is absent as it is still planned.
  expect(single.rows.map((row) => row.slice(1, 4))).toEqual([
    ['20260203', 100_000, 0],
    ['20260210', 100_000, 10_000],
    ['20260302', 50_000, 5_000],
  ]);

  await run(page, 'openPsmHometaxExcelModal');
  await chooseUnpaidOfCafe();
  // The helper has just switched grouping off; ticking this one must bring it back, or the rows
  // below would stay single.
  await page.check('#htx-merge-all-months');
  // The taxed sales of February and March become 100,000 + 50,000 supply with 15,000 VAT. The one
  // without VAT keeps its own line even when months are merged, and both lines carry today's date.
  expect((await download(page)).rows).toEqual([
    ['하늘카페', '20260310', 100_000, 0, '2026-02 월합산 (1건)'],
    ['하늘카페', '20260310', 150_000, 15_000, '2026-02~2026-03 합산 (2건)'],
  ]);
});

// Three jobs at the same price, of which two must be counted: the first ended the day before NOW,
// the second runs until the end of May, and the third has no end date but is billed in parts.
test('work that goes on, or is billed part by part, is named before it is invoiced', async () => {
  const job = { client_name: '하늘카페', amount: 44_000_000, payment_status: 'unpaid' };
  const days = [
    { start_date: '2026-03-02', end_date: '2026-03-09' },
    { start_date: '2026-03-02', end_date: '2026-05-31' },
    // Of which the first part alone is billed now.
    { start_date: '2026-03-02', title: '하늘카페 방수 4400만원 1차 기성 2000만원 준공금 2400만원' },
  ];
  const page = await openExport(days.map((day) => anEvent({ ...job, ...day })));
  await page.click('text=☑️ 전체선택');
  expect(await page.textContent('#htx-vendor-summary')).toContain('아직 끝나지 않은 작업 2건 포함');
});

// Follows one issued sale through price changes, corrections and deletion. What is compared
// throughout is the sum last invoiced, not the price before the latest edit.
test('a sale with another price than its invoice stays named until that is corrected', async () => {
  const job = { client_name: '하늘카페', title: '하늘카페 간판', payment_status: 'unpaid' };
  const issued = { id: 'sign', amount: 500_000, start_date: '2026-03-02', tax_invoice_status: 'issued' };
  const page = await openExport([anEvent({ ...job, ...issued })]);
  const mark = '.psm-tax-badge';
  // True as well when the element doesn't exist, which is the case here: the notice isn't rendered
  // without a sale to correct.
  const isCorrected = () => page.isHidden('#htx-corrections');
  expect(await isCorrected()).toBe(true);
  await page.keyboard.press('Escape');

  const changePrice = async (price: string) => {
    await run(page, 'openEventModal', 'sign');
    await page.fill('#evt-amount', price);
    await page.click('#btn-save-event');
    // Saving goes on after the click, so the helper returns only once the event modal has closed.
    await expect.poll(() => page.isVisible('#event-modal')).toBe(false);
  };
  await changePrice('550000');
  // A second change before any correction: the notice must still start from the invoiced 500,000
  // and skip the 550,000 in between. The difference of 100,000 splits into 90,909 and 9,091.
  await changePrice('600000');
  await run(page, 'openPsmHometaxExcelModal');
  expect(await page.textContent('#htx-corrections')).toContain(
    '하늘카페 500,000원 → 600,000원 (작성일자 2026-03-10 · 수정할 공급가액 +90,909원 · 세액 +9,091원)',
  );
  // Nor does the workbook invoice its whole price once more.
  await page.uncheck('#htx-only-unissued');
  expect(await page.textContent('#htx-vendor-summary')).toContain('해당하는 거래처가 없습니다');
  await page.keyboard.press('Escape');

  // The badge in the ledger asks how the correction stands; answering that it was issued makes
  // 600,000 the invoiced sum, and the notice goes.
  await page.click(`${mark}:has-text("수정발행 필요")`);
  await page.click('#app-fork-modal button:has-text("수정세금계산서 발행함")');
  await expect.poll(() => page.textContent(mark)).toContain('계산서 발행');
  await run(page, 'openPsmHometaxExcelModal');
  expect(await isCorrected()).toBe(true);

  // The studio's list neither forgets the invoice nor asks for it once more.
  await page.keyboard.press('Escape');
  await changePrice('700000');
  // Not awaited here, because the command waits for the answer that the next line clicks. Awaiting
  // it at once would hang the test.
  const marking = run(page, 'toggleQsmEventTaxStatus', 'sign');
  await page.click('#app-fork-modal button:has-text("수정세금계산서 발행함")');
  await marking;
  await says(page, '700,000원으로 수정세금계산서를 발행한 것으로');
  // A price of nothing doesn't cancel the invoice: a correction is still due.
  await changePrice('0');
  await page.locator(mark, { hasText: '수정발행 필요' }).waitFor();
  await run(page, 'openPsmHometaxExcelModal');

  // Nor is the invoice of a deleted sale forgotten.
  const deleting = run(page, 'quickDeleteEventById', 'sign');
  await page.click('#app-confirm-ok');
  await deleting;
  // Compared with 700,000, the sum of the last correction, and no longer with the first invoice of
  // 500,000.
  await page.getByText('하늘카페 700,000원 → 삭제').waitFor();
  await page.click('#htx-corrections >> text=발행 완료');
  // Saying that no invoice was ever issued is the other way out, and removes the last entry and
  // the notice with it.
  await page.click('#app-fork-modal button:has-text("발행한 적 없음")');
  await page.locator('#htx-corrections').waitFor({ state: 'detached' });
});

// Two equal sales, one paid by bank transfer and one by card. Only the second may be counted, so
// the warning has to look at how a sale was paid and not just that it was.
test('sales that a card has paid are named before they are invoiced', async () => {
  const sale = (id: string, day: number) => aDocument('sales', 110_000, { id, date: `2026-03-0${day}` });
  const page = await openExport(
    booksOf(
      sale('transfer', 1),
      aDocument('collection', 110_000, { date: '2026-03-02', payMethod: '은행' }),
      sale('card', 3),
      aDocument('collection', 110_000, { date: '2026-03-04', payMethod: '카드' }),
    ),
  );
  await page.click('text=☑️ 전체선택');
  expect(await page.textContent('#htx-vendor-summary')).toContain('⚠️카드로 받은 1건 포함');
});

// The same four sales are seen through both positions of the switch: 110,000 open, 220,000 +
// 330,000 by card and cash receipt, 440,000 issued. Listed and left out must add up to 1,100,000.
test('the sum of a month is that of its list, which names what it leaves out', async () => {
  const sale = (id: string, amount: number, tax_invoice_status: string) => ({
    ...aDocument('sales', amount, { id, date: '2026-03-02' }),
    tax_invoice_status,
  });
  const page = await openExport(
    booksOf(
      sale('open', 110_000, 'unissued'),
      sale('card', 220_000, 'card'),
      sale('cash', 330_000, 'cash_receipt'),
      sale('issued', 440_000, 'issued'),
    ),
  );
  const month = () => page.textContent('#htx-month-select option:checked');
  expect(await month()).toContain('(1건 · 110,000원)');
  expect(await page.textContent('#htx-vendor-list')).toContain('1건 · 110,000원');
  expect(await page.textContent('#htx-left-out')).toContain(
    '카드·현금영수증 2건 550,000원 · 이미 발행한 계산서 1건 440,000원',
  );
  await page.uncheck('#htx-only-unissued');
  expect(await month()).toContain('(4건 · 1,100,000원)');
  expect(await page.textContent('#htx-vendor-list')).toContain('4건 · 1,100,000원');
  expect(await page.isHidden('#htx-left-out')).toBe(true);
});

test('ticked statements are copied; a refused clipboard marks nothing and keeps the modal', async () => {
  const page = await openExport();
  // Ticked in the ledger before the export is opened again, so the modal starts from this one
  // statement.
  await run(page, 'onPsmRowCheckChange', 'taxed', true);
  await run(page, 'openPsmHometaxExcelModal');
  await page.check('#htx-auto-mark-issued');
  const statusOfTaxed = async () =>
    (await rowsOn(page, 'events')).find(({ id }) => id === 'taxed')!.tax_invoice_status;

  // Both ways to the clipboard are made to fail, the modern call and the older execCommand, so
  // that no fallback can succeed.
  await page.evaluate(() => {
    navigator.clipboard.writeText = () => Promise.reject(new Error('refused'));
    document.execCommand = () => false;
  });
  const copy = async () => {
    await page.click('text=📋 A7~BG 데이터 복사');
    expect(await page.textContent('#app-confirm-modal .dialog-text')).toContain('— 하늘카페 110,000원');
    await page.click('#app-confirm-ok');
  };
  await copy();
  await says(page, '클립보드 복사에 실패했습니다.');
  expect(await statusOfTaxed()).not.toBe('issued');

  // Only the modern call is repaired, and it keeps the text where the test can read it. The modal
  // isn't reopened: the second copy working shows that the refusal left it and its tick in place.
  await page.evaluate(() => {
    navigator.clipboard.writeText = async (text) => sessionStorage.setItem('copied', text);
  });
  await copy();
  await expect.poll(statusOfTaxed).toBe('issued');
  // One invoice gives one row, so splitting at tabs yields exactly the 59 columns A to BG. Index
  // 10 is column K with the buyer's number, 19 and 20 are T and U with supply and VAT.
  const cells = (await page.evaluate(() => sessionStorage.getItem('copied')))!.split('\t');
  expect([cells.length, cells[10], cells[19], cells[20]]).toEqual([59, '1234567891', '100000', '10000']);
  expect(await page.isVisible('#htx-download-btn')).toBe(false);
});

// The owner comes from the memo's tag and not from the manager, who is just the contact. Two items
// are told as the first and "외 1건".
test("a month's invoice names the owner, the business items of the card and all that was sold", () => {
  const item = { spec: '', note: '', qty: 1, unitPrice: 50_000, supply: 50_000, tax: 5000, total: 55_000 };
  const items = ['간판', '크레인'].map((name) => ({ ...item, name }));
  const memo = '[대표자: 강하늘] [종목: 커피]';
  state.clients = [aClient({ client_name: '하늘카페', manager_name: '박대리', biz_type: '음식점', memo })];
  booksOf(aDocument('sales', 110_000, { items }));
  const options = { month: '', groupByVendor: true, mergeAllMonths: false };
  expect(buildInvoices(buildAllEnrichedPsmStatements(true), options)).toMatchObject([
    { cManager: '강하늘', cBizType: '음식점 / 커피', itemLabel: '간판 외 1건' },
  ]);
});

// The item's unit price of 55,000 holds VAT while its supply doesn't: 2 × 55,000 is the total of
// 110,000. The line must state 50,000, so that quantity times price gives the supply.
test('an invoice states its prices without the VAT that they hold', () => {
  const items = [
    {
      name: '메뉴판',
      spec: '',
      note: '',
      qty: 2,
      unitPrice: 55_000,
      supply: 100_000,
      tax: 10_000,
      total: 110_000,
    },
  ];
  booksOf(aDocument('sales', 110_000, { items }));
  const options = { month: '', groupByVendor: false, mergeAllMonths: false };
  const [invoice] = buildInvoices(buildAllEnrichedPsmStatements(true), options);
  expect(invoice!.itemLines).toMatchObject([{ qty: 2, unitPrice: 50_000, supply: 100_000, vat: 10_000 }]);
});

// Of the whole title only the work itself may reach the buyer: the tag in front, his own name, the
// remark in brackets and the mark of the copy all have to go.
test('an invoice names the work of a copied job, and neither that it was copied nor a note in its title', () => {
  const job = anEvent({
    title: '[납품] 하늘카페 배너 거치대 (급함, 전화할 것) (복제)',
    client_name: '하늘카페',
  });
  booksOf(withJobMoney(job, { total: 44_000 }));
  const options = { month: '', groupByVendor: false, mergeAllMonths: false };
  const [invoice] = buildInvoices(buildAllEnrichedPsmStatements(true), options);
  expect(invoice!.itemLines).toMatchObject([{ name: '배너 거치대' }]);
});

// The same two pieces at 20,000 in both cases. Where the price holds VAT, 40,000 splits into
// 36,364 + 3,636; without VAT the full 40,000 is supply. The one line must agree with the
// invoice's own sums.
test.each([
  ['inclusive', 20_000, 36_364, 3636],
  ['none', 20_000, 40_000, 0],
] as const)('an invoice lists the pieces of a job with VAT %s', (vatMode, unitPrice, supply, vat) => {
  const quote_data = {
    vatMode,
    items: [{ name: '명함', spec: '통', qty: 2, unitPrice }],
    files: [],
    memo: '',
  };
  booksOf(withJobMoney(anEvent({ client_name: '하늘카페', quote_data }), { total: 40_000 }));
  const options = { month: '', groupByVendor: false, mergeAllMonths: false };
  const [invoice] = buildInvoices(buildAllEnrichedPsmStatements(true), options);
  expect(invoice).toMatchObject({ supply, vat, itemLines: [{ name: '명함', qty: 2, supply, vat }] });
});
