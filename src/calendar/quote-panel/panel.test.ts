/*
 * Drives the event modal in a real browser page and checks that the quote panel, the billed
 * amount, the copied message, the printed sheet and the saved job agree on one total. Tests mostly
 * start from `openJob` or a new event, type or paste as a user would, and end with `savedJob`,
 * which reads back the stored row. Prices come in from rows, memo, title, clipboard or the amount
 * field, and the tests settle which of them wins and when VAT is added. The later ones cover
 * attachments, the quick buttons with their industry packs, and pasted tables.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent } from '../../../test/fixtures';
import { openPage, rowsOn, run, says, toastsOn } from '../../../test/page';
import { getLedgerData, isOffer } from '../../books/rules/classify';
import type { CalendarEvent, QuoteData } from '../../core/types';

/**
 * The modal is opened by its command, not by a click in the calendar, and the quote fold is then
 * opened because its fields have to be visible before Playwright can fill them. The browser
 * permissions are needed by tests that read or write the clipboard through `navigator.clipboard`.
 */
async function openJob(fields: Partial<CalendarEvent> = {}) {
  const event = anEvent(fields);
  const page = await openPage({
    events: [event],
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  await run(page, 'openEventModal', event.id);
  await page.click('#quote-panel-box > summary');
  return page;
}

const clipboardOf = (page: Page) => page.evaluate(() => navigator.clipboard.readText());
/**
 * Returns the first row of the events table, so it suits tests that keep a single event. Tests
 * that go on with the job open it again by the id of this row.
 */
const savedJob = async (page: Page) => {
  await run(page, 'saveEventFromModal');
  return (await rowsOn(page, 'events'))[0]!;
};

test('the same total stands in the panel, on paper, in the message and on the job', async () => {
  const page = await openJob();
  await page.click('#quote-preset-tags >> text=+돌출간판');
  // The preset brings no price here, so the focus lands in the new row's price field and the test
  // can type at once. 30만 is read as 300,000, which makes 600,000 for two.
  await page.locator('.q-inp-price:focus').pressSequentially('30만');
  await page.fill('.q-inp-qty', '2');
  // The header has two columns and the rows have four: number, name, quantity and price. The sheet
  // row comes to 4 × 25,000 = 100,000, and the banner row is there to be removed.
  await page.evaluate(() => navigator.clipboard.writeText('No\t품명\n1\t시트\t4\t25,000\n2\t배너\t1\t7,000'));
  await page.getByText('클립보드 붙여넣기').click();
  // `nth` counts from zero, so this is the third row, the banner for 7,000. What remains is
  // 600,000 + 100,000 = 700,000, and the exclusive mode puts 70,000 on top.
  await page.locator('.quote-item-row .item-remove').nth(2).click();
  await page.selectOption('#evt-quote-vat-mode', 'exclusive');
  expect(await page.locator('.q-row-subtotal').allTextContents()).toEqual(['600,000원', '100,000원']);
  expect(await page.textContent('#evt-quote-total-label')).toBe(
    '공급가 700,000원 + 부가세 70,000원 = 총 770,000원',
  );

  await run(page, 'copyQuoteForKakao');
  expect(await clipboardOf(page)).toContain('합계금액(VAT 포함): 770,000원');
  await page.click('#btn-output-menu');
  await page.getByText('견적서 양식/인쇄').click();
  expect(await page.frameLocator('#inapp-a4-viewer-iframe').locator('#bot-grand-val').textContent()).toBe(
    '₩ 770,000',
  );
  await run(page, 'closeInAppPrintableViewer');
  expect(await savedJob(page)).toMatchObject({ amount: 770_000, vat_included: true });
});

test('the price in a quote memo is shown as the amount before it is booked; a size or a code is none', async () => {
  const page = await openJob({ title: '실측' });
  // Sizes and a door code are numbers without a unit of money, so the amount has to stay empty.
  // The next memo has 120만 + 30만 = 1,500,000, and its 1004 must not be added to that.
  await page.fill('#evt-quote-memo', '전면 4500x900, 돌출 1200x600, 현관 비번 1004');
  expect(await page.inputValue('#evt-amount')).toBe('');
  await page.fill('#evt-quote-memo', '간판 120만 + 시트 30만, 현관 비번 1004');
  expect(await page.inputValue('#evt-amount')).toBe('1,500,000');
  // A figure that can't be read isn't saved as none.
  await page.fill('#evt-paid-amount', '10000+5000');
  // This save has to be refused: the paid amount isn't a plain figure. The `:focus` in the next
  // selector also proves that the cursor was put into the field at fault, with the typed text
  // intact.
  await run(page, 'saveEventFromModal');
  expect(await page.inputValue('#evt-paid-amount:focus')).toBe('10000+5000');
  await page.fill('#evt-paid-amount', '');
  expect(await savedJob(page)).toMatchObject({ amount: 1_500_000 });
});

test('rows that are only a quote so far are no debt until they are billed', async () => {
  const page = await openJob({ title: '돌출간판', client_name: '오월의꽃' });
  // Reads the caption of the chosen option, not its value, since the caption is what the user goes
  // by.
  const status = () => page.locator('#evt-payment-status option:checked').textContent();
  await page.click('#quote-preset-tags >> text=+돌출간판');
  await page.locator('.q-inp-price:focus').pressSequentially('62만');
  expect(await status()).toContain('미정산');
  // Choosing `none` by hand turns the same 620,000 from a claim into an offer. The amount is saved
  // either way; only the status decides what `isOffer` says, as the switch back to `unpaid` shows
  // below.
  await page.selectOption('#evt-payment-status', 'none');
  expect(await status()).toContain('견적/청구전');
  const job = await savedJob(page);
  expect([job.amount, isOffer(job)]).toEqual([620_000, true]);
  await run(page, 'openEventModal', job.id);
  await page.selectOption('#evt-payment-status', 'unpaid');
  expect(isOffer(await savedJob(page))).toBe(false);
});

test('a billed amount without rows follows the VAT mode, gets its VAT only once, and has received no more', async () => {
  const page = await openJob({ amount: 1_000_000, paid_amount: 1_000_000, payment_status: 'paid' });
  // Both fields are read together because VAT may change what is billed but never what has been
  // received: 1,000,000 becomes 1,100,000 while the paid amount stays at 1,000,000.
  const amounts = () => Promise.all(['#evt-amount', '#evt-paid-amount'].map((id) => page.inputValue(id)));
  await page.check('#evt-vat-included');
  expect(await amounts()).toEqual(['1,100,000', '1,000,000']);
  // The message has to repeat 1,100,000. Were the VAT added again to an amount that already holds
  // it, it would say 1,210,000.
  await run(page, 'copyQuoteForKakao');
  expect(await clipboardOf(page)).toContain('합계금액(VAT 포함): 1,100,000원');

  await page.uncheck('#evt-vat-included');
  expect(await page.inputValue('#evt-quote-vat-mode')).toBe('inclusive');
  expect(await amounts()).toEqual(['1,000,000', '1,000,000']);

  // There are neither rows nor a memo yet, so there is nothing to take over and the amount must
  // survive the click. With the memo filled in, the same button sets 1,200,000 + 300,000 =
  // 1,500,000.
  await page.getByText('청구액에 반영').click();
  expect((await toastsOn(page)).at(-1)).toContain('반영할 견적 금액이 없습니다');
  await page.fill('#evt-quote-memo', '전면간판 120만 + 유리시트 30만');
  await page.getByText('청구액에 반영').click();
  expect(await amounts()).toEqual(['1,500,000', '1,000,000']);
});

test('a job that was saved with VAT on top by mistake is one like all others once the tick is off', async () => {
  const page = await openJob({ amount: 330_000, payment_status: 'unpaid' });
  // The tick raises 330,000 by a tenth to 363,000, and that is saved. After the job is opened
  // again, taking the tick off has to lead back to 330,000 from the stored data alone, with the
  // ledger's mode back at `inclusive`.
  await page.check('#evt-vat-included');
  const job = await savedJob(page);
  expect(job).toMatchObject({ amount: 363_000 });
  await run(page, 'openEventModal', job.id);
  await page.uncheck('#evt-vat-included');
  const corrected = await savedJob(page);
  expect([corrected.amount, getLedgerData(corrected).vatMode]).toEqual([330_000, 'inclusive']);
});

test('VAT that is ticked before the price is typed comes on top of it, once', async () => {
  const page = await openJob({ title: '배너' });
  await page.check('#evt-vat-included');
  // Typed key by key, so the field keeps the focus with an unfinished figure in it. VAT added at
  // each key would spoil what is typed next, so until the field is left only the summary line
  // shows the 220,000.
  await page.locator('#evt-amount').pressSequentially('200000');
  expect(await page.textContent('#evt-ledger-live-summary')).toContain('청구 200,000원 (VAT포함 220,000원)');
  const label = page.locator('label[for="evt-amount"]');
  expect(await label.textContent()).not.toContain('VAT포함');
  // Leaving the field is what adds the VAT: 200,000 becomes 220,000, and the label now says that
  // it is included.
  await page.focus('#evt-paid-amount');
  expect(await page.inputValue('#evt-amount')).toBe('220,000');
  expect(await label.textContent()).toContain('VAT포함');
  // The save happens with the cursor back in the field. It must not take the 220,000 for a freshly
  // typed price and make 242,000 of it.
  await page.focus('#evt-amount');
  expect(await savedJob(page)).toMatchObject({ amount: 220_000, payment_status: 'unpaid' });
});

test('a total that a title has brought with its VAT gets none on top when it is corrected', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.check('#evt-vat-included');
  await page.fill('#evt-title', '배너 20만원');
  // The price in the title reaches the amount with a delay, so the test waits for 220,000, which
  // is 20만 plus its VAT.
  await page.waitForFunction(
    () => document.querySelector<HTMLInputElement>('#evt-amount')!.value === '220,000',
  );
  expect(await page.textContent('label[for="evt-amount"]')).toContain('VAT포함');
  // The label already says that VAT is included, so a correction is taken as a total: 210,000
  // stays and doesn't become 231,000.
  await page.fill('#evt-amount', '210000');
  await page.focus('#evt-paid-amount');
  expect(await page.inputValue('#evt-amount')).toBe('210,000');
});

test("a client's usual VAT is chosen beside a typed amount, and taking it off leaves the amount", async () => {
  const page = await openPage({
    clients: [aClient({ client_name: '별빛웨딩', memo: '[세금: vat_exclusive]' })],
  });
  await run(page, 'openEventModal');
  await page.fill('#evt-client', '별빛웨딩');
  await page.fill('#evt-amount', '500000');
  // The client's memo has ticked the box, yet the typed 500,000 was not raised. Taking the tick
  // off therefore has nothing to subtract, and only a tick set by hand brings the amount to
  // 550,000.
  expect(await page.isChecked('#evt-vat-included')).toBe(true);
  await page.uncheck('#evt-vat-included');
  expect(await page.inputValue('#evt-amount')).toBe('500,000');
  await page.check('#evt-vat-included');
  expect(await page.inputValue('#evt-amount')).toBe('550,000');
});

test('a price that was corrected over its row gets its VAT from the tick, not the former price back', async () => {
  // The row holds its VAT inside the price: 745,455 + 74,545 = 820,000.
  const row = { name: '어닝', qty: 1, unitPrice: 820_000, supply: 745_455, tax: 74_545, total: 820_000 };
  const quote_data = { items: [row], files: [], memo: '' };
  const page = await openJob({ amount: 820_000, payment_status: 'unpaid', quote_data });
  await page.fill('#evt-amount', '150000');
  // VAT is reckoned from the corrected 150,000, giving 165,000. The row's 820,000 must not come
  // back, neither as it was nor with VAT on top. In the saved job the single row has taken over
  // the new price of 150,000.
  await page.check('#evt-vat-included');
  expect(await page.inputValue('#evt-amount')).toBe('165,000');
  await page.uncheck('#evt-vat-included');
  expect(await page.inputValue('#evt-amount')).toBe('150,000');
  await page.check('#evt-vat-included');
  const job = await savedJob(page);
  expect(job).toMatchObject({ amount: 165_000, quote_data: { items: [{ unitPrice: 150_000 }] } });
});

// An amount equal to the rows' total follows them, here to 110,000 × 3 = 330,000. An amount of
// 90,000 differs from the 100,000 of its rows, so it counts as agreed and stays. What has been
// paid is untouched in both cases.
test.each([
  [100_000, 330_000],
  [90_000, 90_000],
])('a job of %i won over rows of 100,000 is billed %i when they grow to 330,000', async (amount, billed) => {
  const quote_data = { items: [{ name: '시트', qty: 1, unitPrice: 100_000 }], files: [], memo: '' };
  const page = await openJob({ amount, paid_amount: 10_000, payment_status: 'partial', quote_data });
  await page.fill('.q-inp-price', '110000');
  await page.fill('.q-inp-qty', '3');
  expect(await savedJob(page)).toMatchObject({ amount: billed, paid_amount: 10_000 });
});

test('the total of typed rows is shown as the amount before it is booked, and one that is deleted is not booked', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  const amount = () => page.inputValue('#evt-amount');
  await page.fill('#evt-title', '썬팅 33만원');
  await page.click('#quote-panel-box > summary');
  // The title has brought 330,000, and the new row is added to it: 330,000 + 50,000 = 380,000.
  // Dropping the price from the title afterwards takes nothing away from the rows.
  await run(page, 'addQuoteItemRow', '시트', 1, 50_000);
  expect(await amount()).toBe('380,000');
  await page.fill('#evt-title', '유리문 썬팅');
  expect(await amount(), 'the rows keep their prices').toBe('380,000');
  await page.getByText('품목비우기').click();
  await page.click('#app-confirm-ok');
  // The amount starts out empty, so the 100,000 below can come only from the row of 2 × 50,000.
  // Once that row is removed the field has to be empty again, or a deleted row would be billed.
  await page.fill('#evt-amount', '');
  await run(page, 'addQuoteItemRow', '시트', 2, 50_000);
  expect(await amount()).toBe('100,000');
  await page.locator('.quote-item-row .item-remove').click();
  expect(await amount()).toBe('');
  await run(page, 'addQuoteItemRow', '철거', 1, 70_000);
  // An amount emptied by hand is a decision. Editing the row's note afterwards must not fill it
  // again, so 0 is saved although the row still costs 70,000.
  await page.fill('#evt-amount', '');
  await page.fill('.q-inp-note', '서비스');
  expect(await savedJob(page)).toMatchObject({ amount: 0, quote_data: { items: [{ unitPrice: 70_000 }] } });
});

test.each([
  [
    '하늘카페 간판 견적 95만원',
    'rows',
    { payment_status: 'none', quote_data: { items: [{ name: '간판' }] } },
  ],
  ['하늘카페 간판 견적', 'memo', { payment_status: 'none' }],
  ['하늘카페 간판 견적', 'amount', { payment_status: 'none' }],
  ['하늘카페 간판', 'amount', { payment_status: 'unpaid' }],
  ['하늘카페 간판 견적', 'applied', { payment_status: 'unpaid' }],
  ['하늘카페 간판 견적 확정', 'rows', { payment_status: 'unpaid' }],
  ['[실측/견적] 하늘카페 간판', 'rows', { payment_status: 'unpaid' }],
])('the quote of %s, written as %s, is owed only when it was agreed on', async (title, how, expected) => {
  // In the first case the price stands in the title and in the added row as well. The saved amount
  // is still 950,000 and the items match a list of exactly one, so the price isn't counted twice.
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', title);
  await page.fill('#evt-client', '하늘카페');
  await page.click('#quote-panel-box > summary');
  if (how === 'memo') await page.fill('#evt-quote-memo', '간판 95만원');
  else if (how === 'amount') await page.fill('#evt-amount', '950000');
  else await run(page, 'addQuoteItemRow', '간판', 1, 950_000);
  // The same title and the same row are an offer until this click; taking the total over as billed
  // is what makes the difference between `none` and `unpaid`.
  if (how === 'applied') await page.getByText('청구액에 반영').click();
  // The status expected in the saved job also decides which words the live summary must show, so
  // the line on screen and the stored row are checked against each other.
  const isOwed = expected.payment_status === 'unpaid';
  const line = await page.textContent('#evt-ledger-live-summary');
  expect(line).toContain(isOwed ? '미수잔금 950,000원' : '견적 950,000원');
  expect(await savedJob(page)).toMatchObject({ amount: 950_000, ...expected });
});

test('a price that was agreed on below the typed rows keeps its discount when the VAT is ticked', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await run(page, 'addQuoteItemRow', '간판', 1, 1_050_000);
  await page.fill('#evt-amount', '1000000');
  // The tick has to start from the agreed 1,000,000 and give 1,100,000. Started from the row it
  // would be 1,155,000, and the discount of 50,000 would be lost.
  await page.check('#evt-vat-included');
  expect(await page.inputValue('#evt-amount')).toBe('1,100,000');
  await page.uncheck('#evt-vat-included');
  expect(await page.inputValue('#evt-amount')).toBe('1,000,000');
});

/**
 * The rows come to 3 × 40,000 = 120,000 but 100,000 is billed. This difference marks the amount as
 * agreed, so it doesn't follow the rows.
 */
const agreed = {
  amount: 100_000,
  quote_data: {
    items: [{ name: '배너', qty: 3, unitPrice: 40_000 }],
    files: [],
    memo: '',
    vatMode: 'inclusive' as const,
  },
};

test('rows that change beside an agreed amount say so, and bill their own total at a click', async () => {
  const page = await openJob(agreed);
  const notice = page.locator('#evt-agreed-amount');
  // A difference that was there when the job was opened is no news. The notice comes once a row
  // changes: five pieces make 200,000.
  expect(await notice.count()).toBe(0);
  await page.fill('.q-inp-qty', '5');
  await notice.filter({ hasText: '견적 합계는 200,000원이지만 청구액은 100,000원 그대로' }).waitFor();
  await page.getByText('청구액에 반영').click();
  await notice.waitFor({ state: 'detached' });
  expect(await savedJob(page)).toMatchObject({ amount: 200_000 });
});

test('a save also says that the agreed amount stays: the notice may have been out of sight', async () => {
  const page = await openJob(agreed);
  await page.fill('.q-inp-qty', '5');
  expect(await savedJob(page)).toMatchObject({ amount: 100_000 });
  await says(page, '견적 합계는 200,000원이지만 청구액은 100,000원 그대로입니다.');
});

// Whether something is an image is decided by its content: the file with the type `image/jpeg` but
// no picture in it is counted among the files. That gives two files and one image, while the large
// one is named in a message of its own.
test('attachments are stored with the job; one that is too large is reported', async () => {
  const page = await openJob();
  const file = (name: string, buffer: Buffer) => ({ name, mimeType: 'application/octet-stream', buffer });
  await page.setInputFiles('#evt-quote-file-input', [
    file('견적.pdf', Buffer.from('%PDF')),
    file('시안.PNG', await page.screenshot()),
    { ...file('덜 받은 사진.jpg', Buffer.from('no picture')), mimeType: 'image/jpeg' },
    file('원본.ai', Buffer.alloc(4_718_593)),
  ]);
  await expect
    .poll(() => toastsOn(page))
    .toEqual([expect.stringContaining("'원본.ai'"), '📎 견적 파일 2건 및 이미지 1장이 첨부되었습니다!']);
  // The wait for the download has to begin before the click, or the event could fire with nobody
  // listening.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.locator('.file-card').getByText('열기').first().click(),
  ]);
  expect(Buffer.concat(await (await download.createReadStream()).toArray()).toString()).toBe('%PDF');

  await page.getByTitle('첨부 삭제').last().click();
  expect(((await savedJob(page)).quote_data as QuoteData).files).toMatchObject([
    { name: '견적.pdf', type: 'file', size: 4 },
    { ext: '.png', type: 'image', dataUrl: expect.stringMatching(/^data:image\//) },
    { name: '덜 받은 사진.jpg', type: 'file', dataUrl: expect.stringMatching(/^data:application\//) },
  ]);
});

test('quick buttons are edited by hand and replaced by a pack', async () => {
  const page = await openJob();
  const captions = (id: string) => page.locator(`#${id} button`).allTextContents();
  await page.click('#btn-work-items-menu');
  await page.getByText('내 업종 맞춤 메뉴 선택').click();
  await page.fill('#new-quote-preset-name', 'LED 아크릴 네온사인');
  await page.fill('#new-quote-preset-price', '150000');
  // Enter in the price field adds the button just as a click would. No label was typed, so the
  // button's caption is made from the name.
  await page.keyboard.press('Enter');
  await page.getByTitle('LED 아크릴 네온사인 (150,000원) 추가').click();
  expect(await page.inputValue('.q-inp-price')).toBe('150,000');

  // Without the tick a pack replaces only the quote buttons, which is why the checklist still has
  // its own captions further down.
  await page.uncheck('#chk-sync-all-industry-menus');
  await page.getByText('보험·재무설계').click();
  // Their own button isn't thrown away by a click.
  await page.getByText('직접 만든 항목 1개가 지워집니다: +LED').waitFor();
  await page.click('#app-confirm-cancel');
  expect(await captions('quote-preset-tags')).toContainEqual(expect.stringContaining('+LED'));
  await page.getByText('보험·재무설계').click();
  await page.click('#app-confirm-ok');
  await expect.poll(() => captions('quote-preset-tags')).toContain('+실손의료비');
  expect(await captions('subtask-preset-tags')).toContain('+시안 컨펌');

  // With the tick on, one pack changes work items, quote buttons and checklist together. Nobody is
  // asked this time, because all that would go comes from a pack.
  await page.check('#chk-sync-all-industry-menus');
  await page.getByText('부동산·공인중개').click();
  await page.click('#evt-checklist-fold > summary');
  // The caption is cut after nine characters, but the step added to the checklist carries the
  // whole text.
  await page.getByText('+등기부등본 권리관…').click();
  expect(await page.textContent('#evt-subtasks-list')).toContain('등기부등본 권리관계 확인');
  expect(await page.textContent('#prefix-tag-container')).toContain('매물투어/임장');

  // With a single button left, removing it has to change nothing.
  await run(page, 'saveSubtaskPresets', ['하나']);
  await run(page, 'removeCustomSubtaskPreset', 0);
  expect(await run(page, 'getSubtaskPresets')).toEqual(['하나']);
});

test("the desktop's clipboard: cells copied with their picture give rows and a picture, plain text goes to the memo", async () => {
  const page = await openJob();
  async function paste(text: string, imageDataUrl = '', html = '') {
    await page.evaluate(
      (clipboard) => Object.assign(window, { calendarApp: { readClipboardFiles: async () => clipboard } }),
      { ok: true, files: [], text, imageDataUrl, html },
    );
    await run(page, 'pasteClipboardIntoQuote');
  }
  await paste(' 철거 별도 ');
  // The cells become a row of 2 × 850,000 and the picture an attachment. The memo must still hold
  // only the earlier text, without its outer spaces.
  await paste('간판\t2\t850,000', `data:image/png;base64,${(await page.screenshot()).toString('base64')}`);
  expect(await page.evaluate('pendingQuoteFiles')).toMatchObject([{ name: '견적캡처_1.jpg', type: 'image' }]);
  expect(await page.textContent('.q-row-subtotal')).toBe('1,700,000원');
  expect(await page.inputValue('#evt-quote-memo')).toBe('철거 별도');
  // A document's cells are whole in its HTML alone.
  const cells = ['썬팅', '3', '10,000'];
  // In the plain text each cell stands on a line of its own, so nothing there says that the three
  // belong together. The HTML does, and gives 3 × 10,000 as one more row.
  await paste(
    cells.join('\n\n'),
    '',
    `<table><tr>${cells.map((cell) => `<td><p>${cell}</p></td>`).join('')}</table>`,
  );
  expect(await page.locator('.q-row-subtotal').allTextContents()).toEqual(['1,700,000원', '30,000원']);
});

test("a mail's table with merged cells arrives whole, and what may be a row is one tap away", async () => {
  const page = await openJob({ title: '간판 공사' });
  // The function runs inside the page and sees nothing of the test's variables, so its helper is
  // declared within it. A real copy of a selection is used because it fills the clipboard with
  // both HTML and plain text.
  await page.evaluate(() => {
    const mail = document.createElement('div');
    // Its cells are paragraphs, which tear them apart in the plain text.
    const row = (...cells: [text: string, width?: number][]) =>
      `<tr>${cells.map(([text, width = 1]) => `<td colspan="${width}"><p>${text}</p></td>`).join('')}</tr>`;
    mail.innerHTML = `<table>${row(['번호'], ['품명'], ['수량'], ['단가'], ['금액'])}
      ${row(['1'], ['채널간판'], ['2'], ['425,000'], ['850,000'])}
      ${row(['운반 및 설치비', 4], ['200,000'])}${row(['합계', 4], ['1,050,000'])}
      ${row(['※ 사다리차 150,000원 별도', 5])}</table>`;
    document.body.append(mail);
    getSelection()!.selectAllChildren(mail);
    document.execCommand('copy');
    mail.remove();
  });
  await page.getByText('클립보드 붙여넣기').click();
  const sums = page.locator('.q-row-subtotal');
  // The sum line of 1,050,000 must not become a row, as it repeats 850,000 + 200,000. The delivery
  // line counts although its name spans four columns. The note about 150,000 is only offered, and
  // a click adds it.
  await expect.poll(() => sums.allTextContents()).toEqual(['850,000원', '200,000원']);
  await page.getByRole('button', { name: '품목으로 추가' }).click();
  expect(await sums.allTextContents()).toEqual(['850,000원', '200,000원', '150,000원']);
  expect(await page.getByText('넣지 않은 줄').count()).toBe(0);
});

test('a column that nobody says to be for customers stays out of a pasted table, one tap away', async () => {
  const page = await openJob({ title: '간판 공사' });
  await page.evaluate(() =>
    navigator.clipboard.writeText('품명\t마감\t수량\t단가\t금액\n명판\t무광\t2\t50,000\t100,000'),
  );
  await page.getByText('클립보드 붙여넣기').click();
  // The quantity is changed before the left-out column is added. The click must put the note into
  // the row as it now is, with 3 pieces, and not bring back the pasted 2.
  await page.fill('.q-inp-qty', '3');
  expect(await toastsOn(page)).not.toContainEqual(expect.stringContaining('⚠️'));
  await page.getByRole('button', { name: '마감', exact: true }).click();
  expect(await page.getByText('넣지 않은 칸').count()).toBe(0);
  const { quote_data } = await savedJob(page);
  expect(quote_data).toMatchObject({ items: [{ name: '명판', qty: 3, note: '무광' }] });
});

test('a job whose amount is emptied is offered at what its rows come to, unless it is a gift', async () => {
  const items = [{ name: '간판', qty: 2, unitPrice: 500_000 }];
  const page = await openJob({ amount: 1_000_000, quote_data: { items, files: [], memo: '' } });
  // An empty amount doesn't mean free: the message falls back on the rows, 2 × 500,000. Only the
  // button for a gift makes the 0 binding, and then the message sent from the saved job says so.
  await page.fill('#evt-amount', '');
  await run(page, 'copyQuoteForKakao');
  expect(await clipboardOf(page)).toContain('합계금액(VAT 포함): 1,000,000원');
  await page.getByRole('button', { name: '무상으로 제공' }).click();
  const job = await savedJob(page);
  expect(job.amount).toBe(0);
  await run(page, 'copyEventQuoteForKakaoById', job.id);
  expect(await clipboardOf(page)).toContain('합계금액: 0원 (무상 제공)');
});
