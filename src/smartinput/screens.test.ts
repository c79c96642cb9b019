/*
 * Drives the forms for jobs, quotes, vouchers and payment reminders in a real browser page, from
 * the keystroke to the stored record. Each test opens its own page with the clients, past jobs and
 * role that it needs, calls the app's functions by name through `run`, and then types, taps or
 * clicks as a user would. What it expects is read back from the fields, the visible text, the
 * ledger or the stored rows. Within a test the steps build on each other, so their order matters.
 * Several tests share the same small history of past jobs, whose prices tell which job a figure
 * was taken from.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent } from '../../test/fixtures';
import { openPage, rowsOn, run, toastsOn, valuesOf } from '../../test/page';
import type { EnrichedStatement } from '../books/rules/types';

/**
 * `fields` is spread last, so a caller can add a location or replace the memo.
 */
const cashClient = (client_name: string, fields = {}) =>
  aClient({ client_name, memo: '[거래방식: 현금거래]', ...fields });

/**
 * A finished job that is still unpaid. Its single item has quantity 1 and the whole amount as unit
 * price, so the price of the item and the total of the job are the same figure.
 */
const pastJob = (client_name: string, name: string, amount: number, start_date = '2026-02-01') =>
  anEvent({
    title: `${client_name} ${name}`,
    client_name,
    start_date,
    amount,
    is_done: true,
    payment_status: 'unpaid',
    quote_data: { items: [{ name, spec: '1식', qty: 1, unitPrice: amount }], files: [], memo: '' },
  });

/**
 * Waits until the modal is gone; otherwise the next step could go on in the form that is still
 * closing.
 */
async function save(page: Page) {
  await page.click('#btn-save-event');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
}

/**
 * The total is what the ledger must show as unpaid. "2개 3만원" is a price for both, while "개당 5천원"
 * is multiplied: 20 × 5,000 = 100,000. VAT comes on top where the title says so: 3 × 35,000 =
 * 105,000, plus 10,500 makes 115,500. Two prices are added up, 2,500,000 + 300,000, but a deposit
 * is not taken off the 1,800,000. Sizes such as 600x900 are no quantities, and a title without a
 * client goes to 미지정 매출처.
 */
const JOBS: [title: string, client: string, total: number][] = [
  ['하늘카페 현수막 2개 3만원', '하늘카페', 30_000],
  ['[시공/설치] 하늘카페 전면간판 120만원 (VAT 포함)', '하늘카페', 1_200_000],
  ['하늘카페 현수막 600x900 2개 3만원 부가세별도', '하늘카페', 33_000],
  ['미소치과 스티커 20장 개당 5천원', '미소치과', 100_000],
  // That the first job was booked proves nothing about VAT.
  ['미소치과 명함 500장 2만5천원', '미소치과', 25_000],
  ['바다인쇄 배너 3개 개당 35,000원 VAT 별도', '바다 인쇄', 115_500],
  ['다온상사 강남점 간판 1,200만원', '다온상사 강남점', 12_000_000],
  ['별빛학원 간판 250만원, 철거 30만원', '별빛학원', 2_800_000],
  ['한결부동산 돌출간판 3백만원 + VAT', '한결부동산', 3_300_000],
  ['금강건설 옥상간판 1천만원 vat별도', '금강건설', 11_000_000],
  ['소망교회 현수막 5000x900 8만원', '소망교회', 80_000],
  ['푸른약국 시트 5만원 + 시공비 3만원 면세', '푸른약국', 80_000],
  ['우리면세점 포맥스 3T 10개 2만원', '우리면세점', 20_000],
  ['봄날꽃집 현판 1200x300x5mm 2개 7만원', '봄날꽃집', 70_000],
  ['대박식당 메뉴판 3장 10만원', '대박식당', 100_000],
  ['으뜸안경 썬팅 12평 평당 3만원', '으뜸안경', 360_000],
  ['새솔유치원 어깨띠 30개 3천원씩', '새솔유치원', 90_000],
  ['청춘포차 네온 삼십오만원', '청춘포차', 350_000],
  ['한빛세탁 채널간판 180만원 계약금 50만원', '한빛세탁', 1_800_000],
  ['명함 200장 15,000원', '미지정 매출처', 15_000],
];

test('twenty jobs, typed as titles alone, stand in the sales ledger', { timeout: 180_000 }, async () => {
  // The card is written 바다 인쇄 and the title 바다인쇄, yet the job must land on the card. Most clients
  // in the list have no card at all.
  const clients = [
    cashClient('하늘카페'),
    cashClient('바다 인쇄'),
    aClient({ client_name: '소망교회', memo: '[세금: no_vat]' }),
  ];
  const page = await openPage({ clients });
  // All jobs are saved on one page, so a later title meets the earlier jobs of its client, as the
  // second one for 미소치과 does.
  for (const [title] of JOBS) {
    await run(page, 'openEventModal');
    await page.locator('#evt-title').pressSequentially(title);
    await save(page);
  }
  const rows = await run<EnrichedStatement[]>(page, 'buildAllEnrichedPsmStatements', true);
  const booked = rows.map((row) => [row.title, row.vendorName, row.unpaidAmount]);
  // Both sides are sorted because the ledger's order isn't the point here. A job that is missing,
  // doubled or booked to another client still fails the comparison.
  expect(booked.sort()).toEqual(JOBS.toSorted());
  expect(rows.find((row) => row.vendorName === '소망교회')?.vatAmount).toBe(0);

  // Nothing was received for it yet, so the price is corrected in the title.
  const stored = rows.find((row) => row.totalAmount === 30_000)!;
  await run(page, 'openEventModal', stored.id);
  await page.fill('#evt-title', '하늘카페 현수막 3개 6만원');
  await page.click('#evt-receipt-fold > summary');
  await page.selectOption('#evt-tax-invoice', 'issued');
  await save(page);
  // The 60,000 includes VAT: 60,000 / 1.1 gives a supply amount of 54,545. The three pieces share
  // the sum at 20,000 each.
  expect((await rowsOn(page, 'events')).find(({ id }) => id === stored.id)).toMatchObject({
    amount: 60_000,
    quote_data: { supplyAmount: 54_545, items: [{ qty: 3, unitPrice: 20_000 }] },
  });
});

test('the title fills the form while it is composed, takes its work back, and leaves what was typed', async () => {
  const page = await openPage({ clients: [cashClient('하늘카페', { location: '마포구' })] });
  // Playwright's keyboard types finished characters. Composing a syllable step by step, as a
  // Korean input method does, takes the DevTools protocol.
  const session = await page.context().newCDPSession(page);
  const form = () => valuesOf(page, 'evt-client', 'evt-location', 'evt-amount', 'evt-payment-status');
  await run(page, 'openEventModal');
  await page.locator('#evt-title').pressSequentially('하늘카페 현수막 2개 3만');
  // The title already ends in 3만 when 원 is composed. None of the half-finished syllables may
  // disturb the price or the client that were read so far.
  for (const text of ['ㅇ', '우', '워', '원']) {
    await session.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
    expect(await form()).toEqual(['하늘카페', '마포구', '30,000', 'unpaid']);
  }
  await session.send('Input.insertText', { text: '원' });
  expect(await page.textContent('#evt-smart-korean-parse-banner > span')).toBe(
    '✨ 자동인식: 🏢 기존 매출처 [하늘카페] 자동연동 · 📦 품목 [현수막×2] · 💰 청구액 30,000원 (부가세포함/정액)',
  );
  await page.click('text=+VAT별도(33,000원) 전환');
  // The switch to VAT on top outlasts a new price: 40,000 + 4,000 = 44,000.
  await page.fill('#evt-title', '하늘카페 현수막 2개 4만원');
  expect(await page.inputValue('#evt-amount')).toBe('44,000');

  // Without a price in the title, the amount, the payment status and the item row that came from
  // it are withdrawn. The client is still named, so it stays with its location.
  await page.fill('#evt-title', '하늘카페 현수막');
  expect(await form()).toEqual(['하늘카페', '마포구', '', 'none']);
  expect(await page.locator('.quote-item-row').count()).toBe(0);

  // A sum that nobody has agreed on is not booked, and the form says so.
  await page.fill('#evt-title', '하늘카페 현수막 4만원 정도');
  expect(await page.inputValue('#evt-amount')).toBe('');
  expect(await page.isVisible('#evt-title-unpriced')).toBe(true);

  await page.fill('#evt-client', '다온상사');
  await page.fill('#evt-amount', '2만5천');
  await page.fill('#evt-title', '하늘카페 현수막 3만원');
  // The typed client and amount stand against the title. The location is empty because it had come
  // from the card of 하늘카페.
  expect(await form()).toEqual(['다온상사', '', '25,000', 'unpaid']);
});

test('the price of a past job is offered, not its VAT a second time, until the title names another', async () => {
  const page = await openPage({
    events: [pastJob('가나상사', '간판 수리', 70_000)],
    clients: [aClient({ client_name: '가나상사' })],
  });
  const form = () => valuesOf(page, 'evt-client', 'evt-amount', 'evt-payment-status');
  await run(page, 'openEventModal');
  await page.selectOption('#evt-payment-status', 'paid');
  await page.locator('#evt-title').pressSequentially('가나상사 간판 수리');
  // The past price appears as a hint and the amount stays empty until the user accepts it. The
  // status that was chosen by hand isn't touched.
  expect(await form()).toEqual(['가나상사', '', 'paid']);
  expect(await page.textContent('#evt-auto-price-hint')).toContain('[가나상사 · 간판 수리] 70,000원');
  await page.getByText('이 금액으로 청구').click();
  expect(await form()).toEqual(['가나상사', '70,000', 'paid']);
  await page.focus('#evt-title');
  await page.keyboard.press('End');
  await page.keyboard.type(' 9만원');
  expect(await form()).toEqual(['가나상사', '90,000', 'paid']);
  expect(await page.isVisible('#evt-auto-price-hint')).toBe(false);

  // The same job picked from the title's list keeps its total when the title is typed on. Whose it was is only offered.
  await run(page, 'openEventModal');
  // These are the initials of 간판 수리.
  await page.fill('#evt-title', 'ㄱㅍㅅㄹ');
  await page.keyboard.press('Enter');
  await page.keyboard.type(' 2층');
  expect(await form()).toEqual(['', '70,000', 'unpaid']);
  expect(await page.inputValue('#evt-title')).toBe('간판 수리 2층');
  await page.click('#evt-title-known-client >> text=가나상사');
  expect(await form()).toEqual(['가나상사', '70,000', 'unpaid']);
  // No card exists for this name. The client follows the title all the same, and the total of the
  // picked job remains.
  await page.fill('#evt-title', '라일락미용실 간판 수리');
  expect(await form()).toEqual(['라일락미용실', '70,000', 'unpaid']);

  // The item's name replaces the words that named the client, who stays.
  await run(page, 'openEventModal');
  await page.locator('#evt-title').pressSequentially('가나상사 간판');
  await page.click('.popover >> text=간판 수리');
  expect(await form()).toEqual(['가나상사', '70,000', 'unpaid']);
  await page.fill('#evt-title', '다온상사 간판 수리');
  expect(await form()).toEqual(['다온상사', '70,000', 'unpaid']);
});

/**
 * Two clients had the same item at different prices, the dearer one later, so a total shows whose
 * price was used. Each amount splits evenly into net and VAT, as 88,000 into 80,000 and 8,000.
 */
const HISTORY = [
  pastJob('푸른호텔', '소원홀', 55_000),
  pastJob('별빛웨딩', '소원홀', 88_000, '2026-02-20'),
  pastJob('푸른호텔', '안내판', 22_000),
];

test('event modal: client and item by keyboard, a chip by mouse, and the amount follows the rows', async () => {
  const page = await openPage({ events: HISTORY });
  await run(page, 'openEventModal');
  await page.locator('#evt-client').pressSequentially('ㅍㄹ');
  await page.keyboard.press('Enter');
  await run(page, 'addQuoteItemRow');
  await page.locator('.q-inp-name').pressSequentially('ㅅㅇㅎ');
  expect(await page.locator('.popover').count()).toBe(1);
  await page.keyboard.press('Enter');
  // Picking the item moves the cursor to the quantity, so the 2 typed next lands there. At the
  // 55,000 that this client paid before, that makes 110,000.
  await page.waitForSelector('.q-inp-qty:focus');
  await page.keyboard.type('2');
  expect(await valuesOf(page, 'evt-client', 'evt-title', 'evt-amount')).toEqual([
    '푸른호텔',
    '소원홀',
    '110,000',
  ]);
  // The chip adds a row of 22,000 to the 110,000. The new title must leave both rows as they are.
  await page.click('#evt-client-history-chips-bar >> text=안내판');
  await page.fill('#evt-title', '소원홀 외');
  expect(await page.inputValue('#evt-amount')).toBe('132,000');
});

test('studio by touch: VAT on top takes net prices, a star pins, a chosen mode stays', async () => {
  const page = await openPage({
    events: HISTORY,
    clients: [aClient({ client_name: '푸른호텔', biz_number: '123-45-67890' })],
    phone: true,
  });
  await run(page, 'openQuoteStatementManagerModal');
  await page.tap('#qsm-client');
  await page.tap('.combo-option:has-text("푸른호텔")');
  // Picking this client, who has a business number, sets the mode to VAT on top.
  expect(await page.inputValue('#qsm-vat-mode')).toBe('exclusive');
  await page.tap('.qsm-inp-name');
  const hall = page.locator('.quote-ac-item:has-text("소원홀")');
  await hall.locator('.quote-ac-star').tap();
  await hall.locator('.quote-ac-star[aria-pressed="true"]').waitFor();
  // The past total of 88,000 enters as 80,000 net and gets its VAT back. Taken as a net price it
  // would come to 96,800.
  await hall.locator('button:has-text("별빛웨딩")').tap();
  expect(await page.textContent('#qsm-total-summary')).toContain('총 88,000원');

  await page.selectOption('#qsm-vat-mode', 'inclusive');
  await page.tap('#qsm-client-details > summary');
  await page.fill('#qsm-email', 'tax@example.com');
  // Filling in the e-mail must not bring back the mode that came with the client.
  expect(await page.inputValue('#qsm-vat-mode')).toBe('inclusive');
  // Not awaited yet: loading waits for the answer to a dialog, which the next line gives. The same
  // holds for the copying at the end of the reminder test.
  const loading = run(page, 'loadEventIntoQsmStudio', HISTORY[0]!.id);
  await page.tap('#app-confirm-ok');
  await loading;
  expect(await page.textContent('#qsm-total-summary')).toContain('합계 55,000원');
});

test('ledger: a chip and a list fill voucher rows, and the quick entry adds no VAT twice', async () => {
  const clients = [aClient({ client_name: '별빛웨딩', memo: '[세금: vat_exclusive]' })];
  const page = await openPage({ events: HISTORY, clients });
  await run(page, 'openErpVoucherModal', '', { direction: 'sales' });
  await page.fill('#erp-v-party', 'ㅍㄹ');
  // In this field Enter alone would keep ㅍㄹ as the name; the arrow key chooses the row first.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.click('#erp-client-history-chips-bar >> text=안내판');
  await run(page, 'openErpItemPopup');
  await page.fill('#erp-item-search', '소원');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await run(page, 'confirmErpItemPopup');
  // The rows are a global of the page, hence the expression as a string. Both prices are those of
  // 푸른호텔: 22,000 from the chip and 55,000 from the list.
  expect(await page.evaluate('erpVoucherItems.map((row) => row.total)')).toEqual([22_000, 55_000]);
  await run(page, 'closeModal', 'erp-voucher-modal');

  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await run(page, 'toggleQuickPurchaseStatementForm');
  await page.fill('#psm-q-vendor', '');
  await page.fill('#psm-q-items', '소원');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // With no vendor given, the total is that of the later 소원홀 job. Its client has VAT on top, but
  // the 88,000 already includes it and must not grow to 96,800.
  expect(await valuesOf(page, 'psm-q-vendor', 'psm-q-total')).toEqual(['', '88,000']);
});

test('without the finance right no list and no automatic shows a past figure', async () => {
  const page = await openPage({ events: HISTORY, role: 'staff' });
  await run(page, 'openEventModal');
  await page.locator('#evt-title').pressSequentially('푸른호텔 안내판');
  expect(await page.locator('.popover').count()).toBe(0);
  await page.fill('#evt-client', '푸른');
  // A digit followed by 원 would be a sum of money. Names and counts may still be shown.
  expect(await page.textContent('.popover')).not.toMatch(/\d원/);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // Their own price is no bill before the owner has saved it.
  await page.fill('#evt-title', '푸른호텔 안내판 50만원');
  await page.waitForSelector('#evt-smart-korean-parse-banner:has-text("금액은 관리자가")');
  await save(page);
  // The past jobs all have an amount, so the filter leaves the new one. It was saved under its
  // client but without the 500,000 from the title.
  expect((await rowsOn(page, 'events')).filter(({ amount }) => !amount)).toMatchObject([
    { client_name: '푸른호텔' },
  ]);
});

test('the reminder lists the oldest open statements, and says when it could not be copied', async () => {
  // Ten jobs on consecutive days, from 01-20 to 01-29, at 10,000 each.
  const events = Array.from({ length: 10 }, (_, n) =>
    pastJob('푸른호텔', '안내판', 10_000, `2026-01-${20 + n}`),
  );
  const page = await openPage({ events });
  await run(page, 'openPurchaseStatementManagerModal', '푸른호텔', 'sales');
  await page.waitForSelector('text=🚨 장기미수 D+49일');
  await run(page, 'openUnpaidKakaoReminderModal');
  const text = await page.inputValue('#ukm-preview-text');
  expect(text).toContain('📋 [미수 내역 안내 (10건)]\n• 01/20 안내판: 10,000원\n');
  // Eight statements are written out, up to 01/27, and the other two are summed up in one line.
  // The balance still covers all ten.
  expect(text).toContain(
    '• 01/27 안내판: 10,000원\n• 외 2건\n--------------------------\n💰 미입금 잔액: 100,000원',
  );
  await page.click('#ukm-tone-monthly');
  expect(await page.inputValue('#ukm-preview-text')).toContain('💰 미정산 합계: 100,000원');
  const paid = { payment_status: 'paid', paid_amount: 10_000 };
  // A payment that arrives while the reminder is open lowers the sum in its text: 100,000 -
  // 10,000.
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...events[0], ...paid }]);
  expect(await page.inputValue('#ukm-preview-text')).toContain('💰 미정산 합계: 90,000원');

  // Both ways of copying have to fail, or the app could fall back on the other one.
  await page.evaluate(
    'navigator.clipboard.writeText = () => Promise.reject(); document.execCommand = () => false',
  );
  await run(page, 'copyUnpaidKakaoTextNow');
  expect((await toastsOn(page)).at(-1)).toContain('복사하지 못했습니다');
  expect(await page.isVisible('#unpaid-kakao-modal')).toBe(true);
  // The closing 0 is the value of the expression. Playwright calls a function that an expression
  // evaluates to, and this one would then run before anything was copied.
  await page.evaluate('navigator.clipboard.writeText = async (text) => { window.copied = text; }; 0');
  await page.fill('#ukm-preview-text', '고친 문구');
  // The text was edited by hand, so it is not rewritten after this second payment. Copying asks
  // first instead, naming the 80,000 that are still open.
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...events[1], ...paid }]);
  const copying = run(page, 'copyUnpaidKakaoTextNow');
  await page.getByText('지금 받을 돈은 80,000원입니다').waitFor();
  await page.click('#app-confirm-ok');
  await copying;
  expect([await page.evaluate('copied'), await page.isVisible('#unpaid-kakao-modal')]).toEqual([
    '고친 문구',
    false,
  ]);
});
