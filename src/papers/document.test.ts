/*
 * Tests what quotes and statements print, on two levels. The first tests pass a request straight
 * to `build` and check the resulting data; the later ones each open a page with their own events,
 * run the app's commands in it and read the sheet inside the viewer's iframe. Where a command
 * stops to ask something, the test keeps its promise, answers in the page and only then awaits it,
 * since awaiting first would wait for an answer that nobody gives. Sums are written out as
 * expected figures, so a change to rounding, VAT or the wording on the paper shows up here.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent, USERS } from '../../test/fixtures';
import { openPage, run, says } from '../../test/page';
import { readPdf } from '../../test/pdf';
import { getDefaultQuoteSupplierConfig } from '../books/profile';
import {
  buildQuoteDocument,
  fileNameOf,
  type PrintableQuoteRequest,
  textsOfType,
} from '../books/quotes/document';
import { DOCUMENT_THEMES } from '../books/quotes/themes';
import type { CalendarEvent } from '../core/types';
import { addDays, today } from '../core/values/dates';
import { eventPrintRequest } from './event-outputs';

/**
 * The defaults are spread first, so a test names only the profile fields it changes. The
 * preference is the same whichever client is asked for.
 */
const build = (request: PrintableQuoteRequest, preferred = '', profile = {}) =>
  buildQuoteDocument(request, {
    profile: { ...getDefaultQuoteSupplierConfig(), ...profile },
    preferredVatMode: () => preferred,
  });

// Each row holds a request, the client's preference and the mode that must be printed. A bare
// 'inclusive' gives way to a preferred 'exclusive', but not once the user chose it by hand, the
// request is a gross statement, or booked figures come along. A preferred 'none' counts only where
// the request names no mode, and a requested 'none' stays.
test.each<[PrintableQuoteRequest, string, string]>([
  [{ vatMode: 'inclusive' }, 'exclusive', 'exclusive'],
  [{ vatMode: 'inclusive', _userManualVat: true }, 'exclusive', 'inclusive'],
  [{ vatMode: 'inclusive', _isErpGrossStatement: true }, 'exclusive', 'inclusive'],
  [{ vatMode: 'inclusive', booked: { supply: 1000, vat: 100, total: 1100 } }, 'exclusive', 'inclusive'],
  [{ vatMode: 'none' }, 'exclusive', 'none'],
  [{ vatMode: 'inclusive' }, 'none', 'inclusive'],
  [{}, 'none', 'none'],
  [{ vatIncluded: true }, '', 'exclusive'],
])('%j for a client who prefers "%s" is printed %s', (request, preferred, mode) => {
  expect(build({ total: 1100, ...request }, preferred).priced.vatMode).toBe(mode);
});

test('a job’s quote keeps the price that was offered, whatever VAT its client gets by now', () => {
  const items = [{ name: '간판', unitPrice: 1000 }];
  const job = anEvent({ quote_data: { items, files: [], memo: '', vatMode: 'inclusive' } });
  // Here 'inclusive' must hold against the preference, unlike in the first row of the table above.
  // Were the preference applied, 10% would come on top and the offered 1,000 would become 1,100.
  expect(build(eventPrintRequest(job), 'exclusive').priced.grandTotal).toBe(1000);
});

test("a statement's number has its own year, its file name is safe, and notices are numbered once", () => {
  // Both kinds of line break and an empty line are mixed in on purpose. The typed numbers "1." and
  // "2." must go, while the 3.5 that begins the last line is a quantity and must stay whole.
  const noticeLines = '1. 아무 말\r\n\r\n2. 시공비 별도\n3.5톤 스카이차 포함';
  const doc = build({ docType: 'statement', dateStr: '2027-01-05', client: 'A/B: 상사' }, '', {
    noticeLines,
  });
  // The year comes from the paper's date in 2027, not from the day the test runs.
  expect(doc.numbers.statement).toMatch(/^TS-2027-\d{4}$/);
  // Slash and colon each become an underscore, while the space stays: "A/B: 상사" turns into "A_B_
  // 상사".
  expect(fileNameOf(doc, 'statement')).toBe('거래명세서_A_B_ 상사_2027-01-05');
  // The first typed notice is missing because the first place on the paper belongs to the VAT
  // notice.
  expect(doc.notices).toEqual(['시공비 별도', '3.5톤 스카이차 포함']);
  // What is planned for later is offered today.
  const planned = build({ dateStr: addDays(today(), 20) });
  expect(textsOfType(planned, 'quote')['doc-date-val']).toBe(today());
  // A statement keeps the planned day, 20 days ahead, since it tells when the work takes place.
  expect(textsOfType(planned, 'statement')['doc-date-val']).toBe(planned.date);
});

test('the statement of a free repair says what was repaired', () => {
  // Neither items nor a price are given, so the title has to become the only line, with a total of
  // 0.
  const { lines, grandTotal } = build({ docType: 'statement', title: '간판 등 교체' }).priced;
  expect([lines.map(({ name }) => name), grandTotal]).toEqual([['간판 등 교체'], 0]);
});

/**
 * Held inline, so the stamp needs no network to load.
 */
const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';
/**
 * Four notices, of which a quote's validity and the deposit have no place on a statement; the test
 * of the live controls relies on that.
 */
const storage = {
  zodaz_quote_supplier_config_v2: JSON.stringify({
    companyName: '한빛광고',
    ceoName: '김대표',
    authorName: '박실장',
    noticeLines: '부가세\n견적은 30일간 유효합니다.\n하자 보증 1년\n계약금 입금 후 제작합니다.',
    stampDataUrl: PIXEL,
  }),
};
/**
 * A frame locator looks its frame up at each use, so it may be made before the viewer has opened
 * and stays good when the sheet is drawn anew.
 */
const viewer = (page: Page) => page.frameLocator('#inapp-a4-viewer-iframe');

test('a spec without a space to break at stays on the sheet', async () => {
  const spec = 'GALVANIZED_STEEL_FRAME_50x50x2T/LED모듈12V백색/SMPS300W';
  // Long text in several columns at once, with a large quantity and price, leaves the table little
  // room to make up for the word that can't break.
  const items = [{ name: spec, spec, qty: 1200, unitPrice: 1_234_567, note: 'https://example.com/abcdef' }];
  const event = anEvent({ client_name: '하늘카페', quote_data: { items, files: [], memo: '' } });
  const page = await openPage({ storage, events: [event] });
  await run(page, 'openEventQuotePrintById', event.id);
  // The right edge is the left one plus the width, rounded because layout yields fractions. A
  // table pushed wider by its contents would end further right than the head of the sheet.
  const rightOf = async (selector: string) => {
    const box = await viewer(page).locator(selector).boundingBox();
    return Math.round(box!.x + box!.width);
  };
  expect(await rightOf('.items')).toBe(await rightOf('.head'));
});

test('the live controls change the sheet and keep what was edited in it', async () => {
  // Markup and quotes in a name must be printed as plain characters. Were they taken as HTML, the
  // text read back would lack the tags.
  const client = `<b>"하늘" & '카페'</b>`;
  // One row for each awkward case: no quantity, a quantity of 0, a negative price, and a price of
  // 0 with a unit that carries its own number.
  const items = [
    { name: '간판', unitPrice: 120_000 },
    { name: '시트', spec: '장', qty: 0, unitPrice: 5000 },
    { name: '할인', unitPrice: -10_000 },
    { name: '전단', spec: '1장', qty: 30, unitPrice: 0 },
  ];
  const event = anEvent({ client_name: client, quote_data: { items, files: [], memo: '' } });
  const page = await openPage({
    storage,
    events: [event],
    clients: [aClient({ client_name: client, manager_name: '이점장' })],
    // Without these permissions the page could not read the clipboard back.
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  const opened = run(page, 'openEventQuotePrintById', event.id);
  await page.getByText('이대로 내보내기').click();
  await opened;
  const sheet = viewer(page);
  const text = (selector: string) => sheet.locator(selector).textContent();
  await sheet.locator('#live-vat-sel').waitFor();
  expect(await text('.meta b')).toBe(client);
  // A discount keeps its sign, and an amount of 0 is printed as a dash, be it 0 × 5,000 or 30 × 0.
  // The last two cells belong to blank rows.
  expect(await sheet.locator('td.amount').allTextContents()).toEqual([
    '120,000',
    '-',
    '-10,000',
    '-',
    '',
    '',
  ]);
  // A missing quantity is printed as 1, but a given 0 stays 0. The unit comes from the spec,
  // without the number in "1장".
  expect(await sheet.locator('td.qty').allTextContents()).toEqual(['1 식', '0 장', '1 식', '30 장', '', '']);
  expect(await sheet.locator('#doc-bizno-row').isVisible()).toBe(false);

  // Edited before the controls are used, so that a control which redrew the sheet from the stored
  // quote would lose the figure and be noticed.
  await sheet.locator('td.amount').first().fill('130,000');
  await sheet.locator('#live-vat-sel').selectOption('exclusive');
  await sheet.locator('#live-doctype-sel').selectOption('statement');
  await sheet.locator('#live-theme-sel').selectOption('burgundy_rose');
  await sheet.locator('#live-stamp-chk').uncheck();
  // 130,000 less the discount of 10,000 is 120,000, and 10% VAT makes 132,000. With the stored
  // 120,000 for the sign it would be 121,000.
  expect(await text('#top-grand-val')).toBe('₩ 132,000');
  expect(await text('#notice-line-0')).toContain('부가세 별도');
  expect(await text('#sheet-main-title')).toBe('거래명세서');
  expect(await text('#doc-no-val')).toMatch(/^TS-/);
  expect(await text('#sign-left')).toBe('이점장');
  // Of the four stored notices the validity and the deposit are gone, and the warranty has moved
  // up from third to second. The closing `$` makes sure that nothing follows it.
  expect(await sheet.locator('.notice-box').innerText()).toMatch(/^1\..*\s+2\. 하자 보증 1년$/);
  // The file's name follows the kind chosen in the sheet, not the quote that was opened.
  expect(await run(page, 'extractCurrentViewerCleanHtml')).toMatchObject({
    safeTitle: expect.stringMatching(/^거래명세서_/),
  });
  // Read after the extraction, so it also shows that taking a copy leaves the open sheet as it
  // was.
  expect(await sheet.locator('td.amount').first().textContent()).toBe('130,000');
  expect(await sheet.locator('#doc-bizno-row').isVisible()).toBe(true);
  expect(await sheet.locator('#sheet-stamp-img').isVisible()).toBe(false);
  expect(await sheet.locator('.quote-sheet').getAttribute('class')).toBe(
    'quote-sheet theme-burgundy_rose a4-fit-target',
  );

  await sheet.getByText('사업자번호: 미입력').click();
  expect(await page.textContent('#app-alert-modal')).toContain(
    '사업자등록번호 정보가 아직 입력되지 않았습니다.',
  );
  // The alert lies over the viewer and has to be closed before the next click inside it.
  await page.click('#app-alert-ok');
  await sheet.getByText('세금계산서 전체정보 복사').click();
  await page.click('#app-alert-ok');
  const copied = await page.evaluate(() => navigator.clipboard.readText());
  // The contact stands in the client record, which has to be found by a name full of markup
  // characters.
  expect(copied).toContain('• 대표/담당자: 이점장');
  // The copied figures are those of the edited sheet, not those of the stored quote.
  expect(copied).toContain('• 공급가액: 120,000원 / 세액: 12,000원 / 합계: ₩ 132,000');

  // The button sits in the sheet, but the form it opens belongs to the page around the viewer. The
  // name is polled because the sheet takes it over some time after the click.
  await sheet.getByText('우리 회사·로고·도장 설정').click();
  await page.fill('#qs-company-name', '새빛광고');
  await page.getByText('업체정보·로고·도장 저장').click();
  await expect.poll(() => text('.company')).toBe('새빛광고');
});

// Invoiced were 1,100,000 and the sale now stands at 1,320,000, so 220,000 are open: 200,000 plus
// 20,000 VAT. The 880,000 once offered must play no part.
test('the copied invoice data of a sale that was invoiced at another price hold the difference', async () => {
  const offered = { items: [{ name: '간판', unitPrice: 880_000 }], files: [], memo: '' };
  const sale = anEvent({
    ...{ client_name: '하늘카페', amount: 1_320_000, payment_status: 'unpaid', tax_invoice_status: 'issued' },
    quote_data: { ...offered, invoicedSum: 1_100_000 } as CalendarEvent['quote_data'],
  });
  // This saved quote has no invoiced sum of its own. The figure can be reached only through
  // `linkedEventId`, which is why both papers must give the same text.
  const quote = anEvent({
    ...{ client_name: '하늘카페', payment_status: 'quote_draft' },
    quote_data: {
      ...offered,
      isSavedQuoteVault: true,
      linkedEventId: sale.id,
    } as CalendarEvent['quote_data'],
  });
  const page = await openPage({
    events: [sale, quote],
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  for (const [command, id] of [
    ['openEventQuotePrintById', sale.id],
    ['printSavedVaultQuote', quote.id],
  ] as const) {
    await run(page, command, id);
    await viewer(page).getByText('세금계산서 전체정보 복사').click();
    await page.click('#app-alert-ok');
    expect(await page.evaluate(() => navigator.clipboard.readText())).toContain(
      '공급가액: 200,000원 / 세액: 20,000원 / 합계: 220,000원 (발행한 세금계산서와의 차액',
    );
  }
});

test('the statement of work that still goes on doesn’t confirm that it was delivered', async () => {
  const job = anEvent({ amount: 1_000_000, start_date: today() });
  // Differs from `job` in nothing but its id and an end nine days ahead, so the end alone has to
  // account for the other wording.
  const going = { ...job, id: 'going', end_date: addDays(today(), 9) };
  // The dates above come from the clock of the test, so the page has to go by the same day.
  const page = await openPage({ events: [job, going], now: 'real' });
  for (const [{ id }, words] of [
    [job, '정히 거래(납품·시공)하였음'],
    [going, '위와 같이 거래 내역을 명세합니다'],
  ] as const) {
    await run(page, 'openEventQuotePrintById', id, null, 'statement');
    await viewer(page).locator('#sheet-footer-greeting', { hasText: words }).waitFor();
  }
});

test('a job without a price is no quote: its prices are asked for', async () => {
  const event = anEvent({ title: '분양사무소 실측' });
  const page = await openPage({ events: [event] });
  // Copying and printing must both end in the studio, with the job's title already filled in, and
  // not in an empty quote.
  for (const command of ['copyEventQuoteForKakaoById', 'openEventQuotePrintById']) {
    await run(page, command, event.id);
    await says(page, '견적 금액이 없습니다');
    await expect.poll(() => page.inputValue('#qsm-title')).toBe('분양사무소 실측');
  }
  await run(page, 'printFromQsmStudio');
  // Evaluated as an expression in the page. Still empty here, it shows that printing from the
  // studio was held back as well.
  expect(await page.evaluate('_currentInAppViewerHtml')).toBe('');
  await page.fill('.qsm-inp-price', '250000');
  await run(page, 'printFromQsmStudio');
  await expect.poll(() => viewer(page).locator('#bot-grand-val').textContent()).toBe('₩ 250,000');
});

test('rows without a price are named before anything goes out, and their price is one click away', async () => {
  const sign = { name: '돌출간판', unitPrice: 550_000 };
  // The price is blank, so the 550,000 of the saved quote is the sign's alone.
  const banner = { name: '현수막', spec: '3000×900mm', unitPrice: '' as const };
  const quote = { items: [sign, banner], files: [], memo: '', vatMode: 'inclusive' as const };
  const event = anEvent({ client_name: '하늘카페', quote_data: quote });
  const saved = { ...quote, isSavedQuoteVault: true, totalAmount: 550_000 };
  const vault = anEvent({ client_name: '하늘카페', payment_status: 'quote_draft', quote_data: saved });
  const page = await openPage({
    events: [event, vault],
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  // Matches only a question that names the banner together with its size, so a general warning
  // would not do.
  const question = page.locator('#app-fork-modal', { hasText: '• 현수막 (3000×900mm)' });
  // Cancels each time, which lets the same document be asked about again by the next command.
  async function asks(command: string, ...args: unknown[]) {
    const done = run(page, command, ...args);
    await question.getByText('취소').click();
    await done;
  }
  await asks('openEventQuotePrintById', event.id);
  await asks('openEventQuotePrintById', event.id, null, 'statement');
  await asks('copyEventQuoteForKakaoById', event.id);
  await asks('printSavedVaultQuote', vault.id, 'quote', 'image');
  // The next two commands work on the form of the open event, so it has to be on screen first.
  await run(page, 'openEventModal', event.id);
  await asks('openQuotePrintPreview', 'quote', 'kakao_pdf');
  await asks('copyQuoteForKakao');
  // None of the cancelled commands may have put anything into the viewer.
  expect(await page.evaluate('_currentInAppViewerHtml')).toBe('');
  await run(page, 'closeModal', 'event-modal');

  await run(page, 'openQuoteStatementManagerModal', '', event.id);
  await asks('printFromQsmStudio');
  const copied = run(page, 'copyFromQsmStudioKakao');
  await question.getByText('금액 입력').click();
  await copied;
  // The answer has to lead to the field that lacks a price: the second one, the banner's, must
  // have the focus.
  await page.locator('.qsm-inp-price').nth(1).and(page.locator(':focus')).waitFor();

  // One answer holds for the same document, and no message says that work costs 0 won.
  const sent = run(page, 'copyFromQsmStudioKakao');
  await question.getByText('이대로 내보내기').click();
  await sent;
  // The line break right after the quantity proves that no amount follows, not even 0 won.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain(
    '2. 현수막 [3000×900mm] : 수량 1\n',
  );
  // Awaited without an answer: the document is the one just confirmed, and a second question would
  // leave this hanging.
  await run(page, 'printFromQsmStudio');
  await viewer(page).locator('#bot-grand-val', { hasText: '550,000' }).waitFor();
});

test('sums follow the figures that are edited on the paper, and ask before they go out when they were edited themselves', async () => {
  const items = [
    { name: '간판', qty: 7, unitPrice: 380_000 },
    { name: '시트', qty: 2, unitPrice: 50_000 },
  ];
  const quote_data = { items, files: [], memo: '', vatMode: 'inclusive' as const };
  const job = anEvent({ client_name: '하늘카페', amount: 2_760_000, quote_data });
  const page = await openPage({ events: [job] });
  await run(page, 'openEventQuotePrintById', job.id);
  const sheet = viewer(page);
  // Rows and columns are found by position and class, so row 2 is the first blank row below the
  // two items.
  const cell = (row: number, column: string) => sheet.locator(`tr.line >> nth=${row} >> td.${column}`);
  const total = () => sheet.locator('#top-grand-val').textContent();
  await sheet.locator('#live-vat-sel').waitFor();
  // Each step builds on the ones before it. The sign goes from 7 × 300,000 to 6 × 300,000, and
  // with the sheet's 100,000 the sum falls from 2,200,000 to 1,900,000. "8만원" is read as 80,000,
  // which for two pieces gives back a price of 40,000. Words instead of a price count as nothing,
  // and a price in the blank row is taken once.
  for (const [row, column, typed, other, shown, sum] of [
    [0, 'price', '300,000', 'amount', '2,100,000', '₩ 2,200,000'],
    [0, 'qty', '6 식', 'amount', '1,800,000', '₩ 1,900,000'],
    [1, 'amount', '8만원', 'price', '40,000', '₩ 1,880,000'],
    [1, 'price', '별도', 'amount', '-', '₩ 1,800,000'],
    [2, 'price', '20,000', 'amount', '20,000', '₩ 1,820,000'],
  ] as const) {
    await cell(row, column).fill(typed);
    expect([await cell(row, other).textContent(), await total()]).toEqual([shown, sum]);
  }
  // Moves out of the edited cell. The user must then be told that the edits stay on the paper and
  // the job keeps its 2,760,000.
  await cell(0, 'name').click();
  await says(page, '장부의 금액은 2,760,000원 그대로입니다');
  await sheet.locator('#live-vat-sel').selectOption('exclusive');
  // The edited 1,820,000 plus 10% VAT of 182,000.
  expect(await total()).toBe('₩ 2,002,000');

  // Typed over by hand, the total no longer agrees with its rows, which are left alone.
  await sheet.locator('#bot-grand-val').fill('₩ 2,000,000');
  // The order matters: the cancel must leave the typed total as it is, or the second round would
  // have nothing to ask. The second answer then puts the total right.
  for (const answer of ['취소', '합계 맞추기']) {
    const sharing = run(page, 'shareCurrentInAppViewerPdf');
    await page.locator('#app-fork-modal', { hasText: '합계는 2,002,000원' }).getByText(answer).click();
    await sharing;
  }
  expect(await sheet.locator('#bot-grand-val').textContent()).toBe('₩ 2,002,000');
});

test('whoever gets a quote as a file or a picture reads no empty labels', async () => {
  const page = await openPage();
  await run(page, 'renderPrintableQuoteWindow', { total: 1000, client: '하늘카페' });
  // On screen the empty label is there to be filled in, so its absence below is the work of the
  // extraction.
  await viewer(page).getByText('담 당 자').waitFor();
  const picture = await page.context().newPage();
  await picture.setContent(await page.evaluate<string>('extractCurrentViewerCleanHtml().html'));
  // The end of the pattern is the point: after the client's name no further label may follow.
  expect(await picture.locator('.meta').innerText()).toMatch(/수 신 처\s+하늘카페$/);
});

test('without the finance right nothing is printed', async () => {
  const event = anEvent({ amount: 50_000 });
  const page = await openPage({ events: [event], role: 'staff' });
  await run(page, 'openEventQuotePrintById', event.id);
  await run(page, 'openQuotePrintPreview');
  // Both ways of printing were tried above, and neither may have filled the viewer.
  expect(await page.evaluate('_currentInAppViewerHtml')).toBe('');
});

test('a shown quote tells that its price differs from the books, and is taken away with the finance right', async () => {
  const event = anEvent({ amount: 50_000 });
  const page = await openPage({
    events: [event],
    users: [{ ...USERS.admin, pin_code: '2580' }, USERS.staff],
  });
  await run(page, 'openEventQuotePrintById', event.id);
  // Adds VAT on the paper only, so its total now departs from the booked 50,000.
  await viewer(page).locator('#live-vat-sel').selectOption('exclusive');
  await says(page, '장부의 금액은 50,000원 그대로입니다');
  // The date far ahead makes this change newer than the event that the page has loaded.
  const priced = { ...event, amount: 60_000, updated_at: '2100-01-01T00:00:00Z' };
  await run(page, 'applyIncomingEventDelta', { eventType: 'UPDATE', new: priced });
  await says(page, '열려 있는 문서와 다릅니다');
  await run(page, 'onFinanceHeaderChipClick');
  await page.locator('#inapp-a4-viewer-iframe').waitFor({ state: 'hidden' });
  // The notice speaks about a price, so it has to go together with the document.
  await page.getByText('열려 있는 문서와 다릅니다').waitFor({ state: 'detached' });
});

// The two widths lie on either side of 1,100 px, where the buttons move between the viewer's own
// bar and the sheet.
test.each([1180, 1020])('in a window of %i px the viewer offers each action once', async (width) => {
  const page = await openPage({ viewport: { width, height: 820 } });
  await run(page, 'renderPrintableQuoteWindow', { total: 1000 });
  await viewer(page).locator('#live-vat-sel').waitFor();
  for (const name of [/인쇄/, /카톡 PDF공유/, /이미지/, /공급자|우리 회사/]) {
    const places = [page.locator('#inapp-a4-viewer-modal'), viewer(page)];
    // Searching by role passes over hidden buttons, and a search in the modal doesn't enter the
    // iframe, so each place counts only what it shows itself.
    const counts = await Promise.all(places.map((place) => place.getByRole('button', { name }).count()));
    expect(counts, String(name)).toEqual(width > 1100 ? [0, 1] : [1, 0]);
  }
});

test('seven rows fill one page in every theme, and totals and seal take the last rows along', async () => {
  const page = await openPage({ storage });
  // A second page takes the bare document, so that neither the viewer nor the app around it gets
  // into the print.
  const paper = await page.context().newPage();
  async function print(rows: number, theme: string) {
    const items = Array.from({ length: rows }, (_, n) => ({ name: `간판 ${n + 1}`, unitPrice: 10_000 }));
    await run(page, 'renderPrintableQuoteWindow', { items, theme, client: '하늘카페' });
    await paper.setContent(await page.evaluate<string>('_currentInAppViewerHtml'));
    // Lets the document's own page rule set the paper size in place of the browser's default.
    return readPdf(await paper.pdf({ preferCSSPageSize: true }));
  }
  for (const theme of Object.keys(DOCUMENT_THEMES)) {
    expect(await print(7, theme), theme).toHaveLength(1);
  }
  // The page would end inside the notices, before the greeting, or before the totals: the second and the third alike.
  for (const rows of [19, 22, 52, 54, 64, 103]) {
    // Only the last page is read. It must open with the repeated table head, still hold the last
    // item, and then carry the total, notices, seal and greeting in that order. Spaces are removed
    // because labels may be spaced out, and the `s` flag lets the pattern run across lines.
    expect((await print(rows, 'orange')).at(-1)!.text.replaceAll(' ', ''), `${rows} rows`).toMatch(
      new RegExp(`^No.*간판${rows}.*합계.*기타안내사항.*확인/도장.*기원합니다`, 's'),
    );
  }
});

// 4,906,000 less the 2,000,000 already paid leaves 2,906,000. A quote is only an offer, so the
// same sheet must hide that row once it is switched over.
test('a statement shows what was paid of it, and what is open', async () => {
  const job = { id: 'job', client_name: '하늘카페', amount: 4_906_000, payment_status: 'partial' };
  const page = await openPage({ events: [anEvent({ ...job, paid_amount: 2_000_000 })] });
  await run(page, 'openEventQuotePrintById', 'job', null, 'statement');
  const paper = page.frameLocator('iframe');
  await paper.locator('#rest-val', { hasText: '2,906,000' }).waitFor();
  await paper.locator('#live-doctype-sel').selectOption('quote');
  await paper.locator('#rest-row').waitFor({ state: 'hidden' });
});
