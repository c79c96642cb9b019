/*
 * Drives the voucher window in a browser page and checks what reaches the books. A test fills a
 * page with ready-made rows, opens the form through a function of the page, types and clicks as a
 * user would, and answers the question that may follow. Toasts mostly serve as the sign that a
 * save is through, and rows and balances are read after it. Balances are signed: on the sales
 * side, plus is what the party owes and minus is credit that it holds. Each test opens a page of
 * its own, so none depends on rows that another has booked.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent, TODAY } from '../../../test/fixtures';
import { aDocument, anOpeningBalance, booksOf, PARTY } from '../../../test/ledger';
import { reload } from '../../../test/loading';
import { openPage, rowsOn, run, says, toastsOn, valuesOf } from '../../../test/page';
import { getLedgerData } from '../../books/rules/classify';
import { addDays } from '../../core/values/dates';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * Supply, VAT and total in this order, as the formatted text of the fields, hence strings in the
 * expectations.
 */
const summary = (page: Page) => valuesOf(page, 'erp-v-supply-sum', 'erp-v-vat-sum', 'erp-v-total-sum');
const balance = (page: Page, party = PARTY) => run(page, 'computePartySignedBalance', party, true);
/**
 * This toggles: a second call folds the details again.
 */
const unfold = (page: Page) => page.click('#erp-v-details > summary');
/**
 * Read through polls, as the focus may move a moment after the key or click that causes it.
 */
const focusedId = (page: Page) => page.evaluate(() => document.activeElement?.id);

test('a statement typed in rows and in the popup is booked with its new party, printed, and there after a reload', async () => {
  // A name that is also markup must come through letter by letter in the toast, the title and the
  // client's row; where it was taken for HTML, the text would be gone.
  const party = '<img src=x>';
  const page = await openPage();
  await run(page, 'openErpVoucherModal', '', { direction: 'sales' });
  // Saving without a party ends in a toast and leaves the form open, so the test can go on in it.
  await button(page, '✅ 확인 (저장)').click();
  await expect.poll(() => toastsOn(page)).toEqual(['🏢 장부명 / 거래처명을 입력해 주세요!']);
  await page.fill('#erp-v-party', party);

  await button(page, '+ 빈 줄 추가').click();
  await page.locator('.erp-v-inp-name:focus').fill('채널 간판');
  await page.locator('.erp-v-inp-price').pressSequentially('10000');
  // "0" and "0." count as 1 on the way, and must stay as they are typed.
  await page.fill('.erp-v-inp-qty', '');
  // Key by key, because the field goes through "0" and "0." before it holds 0.5; filling it at
  // once would skip those states.
  await page.locator('.erp-v-inp-qty').pressSequentially('0.5');
  // 0.5 × 10,000 is 5,000 with the VAT inside: 5,000 / 1.1 gives 4,545, and the remaining 455 is
  // the VAT, so both parts still add up to the total.
  expect(await summary(page)).toEqual(['4,545', '455', '5,000']);

  await button(page, '＋ 품목 및 세부항목 추가').click();
  // The popup refuses an item that has neither a name nor a total. Below, a total without a name
  // is enough.
  await button(page, '✅ 확인').click();
  await expect.poll(() => toastsOn(page)).toContain('📦 품목명 또는 합계 금액을 입력해 주세요!');
  await page.fill('#erp-item-spec', '3m');
  await page.fill('#erp-item-total', '100000');
  // Enter in the last field takes the item over and keeps the popup open for the next one: the
  // spec stays, the total is emptied and the focus returns to the name.
  await page.press('#erp-item-note', 'Enter');
  await expect.poll(() => focusedId(page)).toBe('erp-item-name');
  expect(await valuesOf(page, 'erp-item-spec', 'erp-item-total')).toEqual(['3m', '']);
  // Cancelling drops what the popup still holds, not the item that was taken over before: the sums
  // below count it.
  await page.locator('#erp-item-popup').getByText('취소').click();

  await unfold(page);
  await page.selectOption('#erp-v-vat-mode', 'exclusive');
  // The same prices now count as supply: 5,000 + 100,000 = 105,000, with 10,500 on top.
  expect(await summary(page)).toEqual(['105,000', '10,500', '115,500']);
  await page.check('#erp-v-chk-print');
  await button(page, '✅ 확인 (저장)').click();
  await page.frameLocator('#inapp-a4-viewer-modal iframe').getByText('115,500').first().waitFor();
  await expect
    .poll(() => toastsOn(page))
    .toContain(`✅ [${party}] 출고·매출 전표(115,500원)가 저장되었습니다!`);

  // Rows are read after the reload, so they must have been stored and not just held by the page.
  await reload(page);
  // The title names the first item and counts the others: two rows make it 외 1건.
  const title = `[출고·매출] ${party} · 채널 간판 외 1건`;
  expect((await rowsOn(page, 'events')).filter((event) => event.client_name === party)).toMatchObject([
    { title, amount: 115_500 },
  ]);
  expect(await rowsOn(page, 'clients')).toMatchObject([
    { client_name: party, memo: '[장부번호: 1001] [매출거래처]' },
  ]);
  expect(await rowsOn(page, 'auditLogs')).toContainEqual(
    expect.objectContaining({ target_title: `[전표등록] ${title}` }),
  );
});

test('a collection opens ready to type over, and a double click on 연속 등록 books it once', async () => {
  const page = await openPage({ events: booksOf(aDocument('sales', 330_000)) });
  await run(page, 'openErpVoucherModal', '', { direction: 'collection', party: PARTY });
  // The amount has the focus, and typing must replace the proposed sum, not be added to its
  // digits.
  await expect.poll(() => focusedId(page)).toBe('erp-v-paid-amount');
  await page.keyboard.type('100000');
  // The delay holds each press down for 150 ms, which gives the first click time to book and to
  // fill the form anew before the second arrives.
  await button(page, '🔄 연속 등록').dblclick({ delay: 150 });
  await expect.poll(() => toastsOn(page)).toHaveLength(1);
  // 330,000 − 100,000. Had the second click booked as well, the proposed 230,000 would have been
  // collected too and nothing would be left.
  expect(await balance(page)).toBe(230_000);
  expect(await valuesOf(page, 'erp-v-paid-amount', 'erp-v-no')).toEqual(['230,000', 'V-20260310-02']);
  expect(await page.textContent('#erp-v-party-balance-hint')).toContain('현재 미수잔액: 230,000원');
  // Click and type instead of `fill`, which would clear the field by itself: the name of the last
  // payer has to give way to plain typing.
  await page.click('#erp-v-party');
  await page.keyboard.type('하늘카페');
  expect(await page.inputValue('#erp-v-party'), 'the next payer').toBe('하늘카페');
});

test('the money of a branch that is known by its whole name opens no second account', async () => {
  const party = '하늘카페 부평역점';
  const page = await openPage({ events: booksOf(aDocument('sales', 330_000, { party })) });
  // Collects 100,000 under the name as the payer gave it, then picks the button that says whose
  // account it is.
  const collect = async (payer: string, answer: string) => {
    await run(page, 'openErpVoucherModal', '', { direction: 'collection', party: payer });
    await page.fill('#erp-v-paid-amount', '100000');
    await button(page, '✅ 확인 (저장)').click();
    await button(page, answer).click();
    await says(page, '기장되어 잔액에 반영되었습니다!');
  };
  // The name of the branch alone leads to the existing account: 330,000 − 100,000 = 230,000.
  await collect('부평역점', party);
  expect(await balance(page, party)).toBe(230_000);
  // Answered with a new party, the money leaves the first account at 230,000 and stands as a
  // credit of 100,000 on an account of its own.
  await collect('하늘카페', '새 거래처 [하늘카페]');
  expect([await balance(page, party), await balance(page, '하늘카페')]).toEqual([230_000, -100_000]);
});

test('what is folded is saved, and lies open where it holds more than usual', async () => {
  const page = await openPage({ events: booksOf(aDocument('sales', 330_000)) });
  const isUnfolded = () => page.locator('#erp-v-memo').isVisible();
  await run(page, 'openErpVoucherModal', '', { direction: 'collection', party: PARTY });
  expect(await isUnfolded()).toBe(false);
  await unfold(page);
  await page.fill('#erp-v-memo', '잔금은 1월');
  // Folded again before the save, so the memo is out of sight when it is booked.
  await unfold(page);
  await button(page, '✅ 확인 (저장)').click();
  // The memo is part of the title, which is how the new row is found among the two.
  const { id } = (await rowsOn(page, 'events')).find(({ title }) => title.includes('잔금은 1월'))!;
  await run(page, 'openErpVoucherModal', id);
  // Nobody unfolds it this time: a stored memo opens the details by itself.
  expect(await isUnfolded()).toBe(true);
  // The other kind of document brings other fields, and the keyboard stays where it was.
  await page.selectOption('#erp-v-direction', 'sales');
  await page.locator('#erp-v-items-tbody').waitFor();
  await expect.poll(() => focusedId(page)).toBe('erp-v-direction');
});

test('Enter leads through the rows of a statement', async () => {
  const page = await openPage();
  await run(page, 'openErpVoucherModal');
  await button(page, '+ 빈 줄 추가').click();
  // Just the first row is added by button. Enter after the price, the fourth cell, has to open the
  // next row and put the focus on its name, for which each round waits.
  for (const [at, name] of ['깃대', '깃발'].entries()) {
    await page.locator('#erp-v-items-tbody tr').nth(at).locator('.erp-v-inp-name:focus').waitFor();
    for (const cell of [name, '5m', '2', '60000']) {
      // Puts the whole cell in at once without key presses, so Enter is the only key that can move
      // the focus.
      await page.keyboard.insertText(cell);
      await page.keyboard.press('Enter');
    }
  }
  await page.locator('#erp-v-items-tbody tr').nth(2).locator('.erp-v-inp-name:focus').waitFor();
  const totals = page.locator('#erp-v-items-tbody [data-field="total"] input');
  // 2 × 60,000 in both rows; the third, opened by the last Enter, is still empty.
  expect(await totals.evaluateAll((inputs: HTMLInputElement[]) => inputs.map(({ value }) => value))).toEqual([
    '120,000',
    '120,000',
    '',
  ]);
});

test('a statement that an advance paid is saved unchanged without paying twice; deleted, it gives the credit back', async () => {
  // Of 110,000, 20,000 was paid on the statement itself and 50,000 comes from the advance, which
  // leaves 40,000. The save below must report the same rest.
  const page = await openPage({
    events: booksOf(aDocument('prepaid_in', 50_000), aDocument('sales', 110_000, { id: 's', paid: 20_000 })),
  });
  await run(page, 'openErpVoucherModal', 's');
  expect(await page.textContent('#erp-v-party-balance-hint')).toContain('📌 별도 선입/수금 50,000원 충당 중');
  await button(page, '✅ 확인 (저장)').click();
  await expect
    .poll(() => toastsOn(page))
    .toEqual([`✅ [${PARTY}] 출고·매출 전표(110,000원) 저장 · 선입/수금 50,000원 반영 (남은 잔액 40,000원)`]);
  await run(page, 'openErpVoucherModal', 's');
  await page.click('#erp-v-btn-delete');
  await page.click('#app-confirm-ok');
  // The statement goes together with the 20,000 noted on it, while the advance is a document of
  // its own: its 50,000 is free again, hence minus 50,000 and not minus 70,000.
  await expect.poll(() => balance(page)).toBe(-50_000);
  expect(await page.isVisible('#erp-voucher-modal')).toBe(false);
});

test('a payment and an invoice that are marked while the form is open survive its save', async () => {
  const page = await openPage({ events: booksOf(aDocument('sales', 110_000, { id: 's' })) });
  await run(page, 'openErpVoucherModal', 's');
  await page.fill('#erp-v-total-sum', '150000');
  // Both marks are set behind the open form, whose draft still says unpaid and without an invoice.
  await run(page, 'togglePurchaseStatementPayStatus', 's');
  await run(page, 'togglePurchaseStatementTaxStatus', 's');
  await run(page, 'saveErpVoucher');
  // The mark paid the old price of 110,000, and the form raises it to 150,000, so 40,000 is open.
  // 150,000 would mean that the form wrote its old state back, 0 that the new price passed for
  // paid.
  expect(await balance(page)).toBe(40_000);
  expect(await rowsOn(page, 'events')).toMatchObject([{ tax_invoice_status: 'issued' }]);
});

test('a memo that a colleague has written meanwhile, and this form replaces, is named', async () => {
  const [sale] = booksOf(aDocument('sales', 100_000));
  const page = await openPage({ events: [sale!] });
  await run(page, 'openErpVoucherModal', sale!.id);
  await page.fill('#erp-v-memo', '본점 간판');
  // The colleague's row differs just in its memo, which lies inside the ledger data, so that
  // object is copied along with the row.
  const theirs = { ...sale!, quote_data: { ...getLedgerData(sale), projectMemo: '2호점 간판' } };
  await run(page, 'batchUpsertToCloud', 'cal_events', [theirs]);
  await run(page, 'saveErpVoucher');
  // Both sides changed the same field. What was typed here is booked, and the toast names the
  // value that it replaces.
  await says(page, '적요 본점 간판 (다른 값: 2호점 간판)');
});

test('a payment that a colleague deletes while its form is open comes back only when that is wanted', async () => {
  const page = await openPage({
    events: booksOf(aDocument('sales', 110_000), aDocument('collection', 60_000, { id: 'v' })),
  });
  await run(page, 'openErpVoucherModal', 'v');
  // Deletes the payment while its form stays open with the old id.
  await run(page, 'quickDeleteEventById', 'v', null, true);
  // Cancel comes first because it leaves the form open: the second round saves the same form
  // again. Owed is 110,000 without the payment and 50,000 with it.
  for (const [answer, owed] of [
    ['cancel', 110_000],
    ['ok', 50_000],
  ] as const) {
    // Not awaited yet: the save goes on only after the question is answered, so waiting for it
    // here would never end.
    const saving = run(page, 'saveErpVoucher');
    await page.getByText('삭제된 전표입니다').waitFor();
    await page.click(`#app-confirm-${answer}`);
    await saving;
    expect(await balance(page)).toBe(owed);
  }
  // One sale and one payment: the second save has brought the payment back once.
  expect(await rowsOn(page, 'events')).toHaveLength(2);
});

// The colleague's 60,000 leaves 50,000 open of 110,000. Typing 60,000 repeats a sum of the same
// day; 110,000 repeats nothing but is more than what is open. Booked all the same, they end at
// 50,000 − 60,000 = −10,000 and 50,000 − 110,000 = −60,000.
test.each([
  ['the same sum', 60_000, '같은 거래이면 취소해 주세요', -10_000],
  ['a part of it', 110_000, '이미 적은 돈이면 취소해 주세요', -60_000],
])(
  'money of which a colleague notes %s meanwhile is noted only when that is wanted',
  async (_name, typed, question, rest) => {
    const [sale, theirs] = booksOf(aDocument('sales', 110_000), aDocument('collection', 60_000));
    const page = await openPage({ events: [sale!] });
    await run(page, 'openErpVoucherModal', '', { direction: 'collection', party: PARTY });
    await page.fill('#erp-v-paid-amount', String(typed));
    // The row comes in after the form was opened: just rows changed since then lead to the
    // question.
    await run(page, 'applyIncomingEventDelta', { eventType: 'INSERT', new: theirs });
    for (const [answer, owed] of [
      ['cancel', 50_000],
      ['ok', rest],
    ] as const) {
      const saving = run(page, 'saveErpVoucher');
      await page.getByText(question).waitFor();
      await page.click(`#app-confirm-${answer}`);
      await saving;
      expect(await balance(page)).toBe(owed);
    }
  },
);

test('a party set up from the form comes back with its side, VAT mode and code', async () => {
  const page = await openPage({ clients: [aClient()] });
  await run(page, 'openErpVoucherModal', '', { direction: 'sales' });
  // The first consonants of two syllables are enough for the party to be offered.
  await page.fill('#erp-v-party', 'ㅎㄴ');
  await page.getByRole('option', { name: PARTY }).click();
  expect(await page.inputValue('#erp-v-party')).toBe(PARTY);
  await page.fill('#erp-v-party', '가나상사');
  await button(page, '+ 장부등록/수정').click();
  await page.selectOption('#erp-p-role', 'purchase');
  await page.selectOption('#erp-p-vat-calc', 'none');
  await page.fill('#erp-p-memo', '월말 결제');
  await button(page, '✅ 확인 (장부 저장)').click();
  // The form was opened as a sale. The side and VAT mode chosen for the party replace what it
  // began with, and the ledger book follows them.
  expect(await valuesOf(page, 'erp-v-direction', 'erp-v-vat-mode', 'erp-v-ledger-book')).toEqual([
    'purchase',
    'none',
    '외상매입',
  ]);
  expect(await page.textContent('#erp-v-party-code')).toBe('장부#1001');
  // The client's settings are kept as bracketed tags in the memo, with the typed note behind them.
  expect((await rowsOn(page, 'clients'))[0]).toMatchObject({
    grade: 'partner',
    memo: '[장부번호: 1001] [장부명: 가나상사] [거래구분: purchase] [세금: no_vat] [거래방식: 외상거래] [결제장부: 외상매입] [잔액출력: print] [분류: 자재/도매] [매입거래처] 월말 결제',
  });
});

test('a business number puts the VAT on top of a client’s prices, unless somebody has chosen otherwise', async () => {
  const page = await openPage({
    clients: ['한빛상사', '금강건설', '새롬치과'].map((client_name) => aClient({ client_name })),
    events: booksOf(aDocument('sales', 300_000, { party: '새롬치과', vatMode: 'inclusive' })),
  });
  // Each row gives the party, the mode chosen by hand, the amount expected for a price of
  // 1,000,000, and the field that is filled with which text. With VAT on top it becomes 1,100,000;
  // otherwise it stays as it is.
  for (const [party, chosen, total, field, text] of [
    ['한빛상사', '', '1,100,000', '#erp-p-bizno', '123-45-67890'],
    ['금강건설', 'inclusive', '1,000,000', '#erp-p-bizno', '123-45-67890'],
    // How he pays makes nothing dearer for whom prices have held the VAT.
    ['새롬치과', '', '1,000,000', '#erp-p-memo', '카드 결제 원함'],
  ] as const) {
    await run(page, 'openErpPartyModal', party);
    expect(await page.inputValue('#erp-p-vat-calc')).toBe('inclusive');
    // Chosen by hand is also what was changed and put back.
    for (const mode of chosen ? ['exclusive', chosen] : []) await page.selectOption('#erp-p-vat-calc', mode);
    await page.fill(field, text);
    // The expected mode follows from the expected amount: just the first party, with a new number
    // and no choice by hand, changes to VAT on top.
    const mode = total === '1,100,000' ? 'exclusive' : 'inclusive';
    expect(await page.inputValue('#erp-p-vat-calc')).toBe(mode);
    await button(page, '✅ 확인 (장부 저장)').click();
    // The form closes once the party is saved; the event opened next has to find the new mode.
    await page.waitForSelector('#erp-p-name', { state: 'detached' });
    await run(page, 'openEventModal', null, TODAY);
    await page.fill('#evt-title', `${party} 간판 100만원`);
    // The price is read from the title, 100만원 being 1,000,000, and the party's mode decides
    // whether VAT is added.
    await expect.poll(() => page.inputValue('#evt-amount')).toBe(total);
    await run(page, 'closeModal', 'event-modal');
  }
});

test("a new customer's name that begins with a supplier's leaves a sale a sale", async () => {
  const supplier = aClient({ client_name: '대성', grade: 'partner', biz_number: '333-33-33333' });
  const page = await openPage({ clients: [supplier] });
  // Typed over the party whose ledger was open.
  await run(page, 'openErpVoucherModal', '', { direction: 'sales', party: PARTY });
  await expect.poll(() => focusedId(page)).toBe('erp-v-party');
  // Typed letter by letter, the field holds the supplier's whole name, 대성, on the way to 대성건설. The
  // sale must not turn into a purchase at that point.
  await page.keyboard.type('대성건설');
  await page.fill('#erp-v-total-sum', '110000');
  await unfold(page);
  await page.selectOption('#erp-v-pay-status', 'paid');
  await page.selectOption('#erp-v-pay-method', '현금');
  expect(await valuesOf(page, 'erp-v-direction', 'erp-v-pay-status')).toEqual(['sales', 'paid']);
  await button(page, '✅ 확인 (저장)').click();
  expect(await rowsOn(page, 'events')).toMatchObject([
    { client_name: '대성건설', amount: 110_000, paid_amount: 110_000 },
  ]);
  // The customer gets a row of its own, and the supplier's comes out as it went in.
  expect(await rowsOn(page, 'clients')).toMatchObject([
    { client_name: '대성건설', grade: 'normal', memo: '[장부번호: 1001] [매출거래처]' },
    supplier,
  ]);
});

test("a supplier's first order is asked about and booked as the sale it was begun as; the second isn't asked about", async () => {
  const supplier = aClient({ client_name: PARTY, memo: '[매입거래처]' });
  const page = await openPage({ clients: [supplier], events: booksOf(aDocument('purchase', 550_000)) });
  // The sales side first, then the purchases.
  const balances = () =>
    Promise.all([true, false].map((isSales) => run(page, 'computePartySignedBalance', PARTY, isSales)));
  const sell = async (amount: string) => {
    await run(page, 'openErpVoucherModal', '', { direction: 'sales' });
    await page.fill('#erp-v-party', PARTY);
    await page.fill('#erp-v-total-sum', amount);
    await button(page, '✅ 확인 (저장)').click();
  };
  // The party is known just as a supplier, so the first sale needs the answer that follows.
  await sell('770000');
  await page.click('#app-fork-modal button:has-text("매출 (받을 돈)")');
  await says(page, `[${PARTY}] 출고·매출 전표(770,000원)`);
  // No button is clicked this time: a question would hold up the booking, and the toast below
  // would not come.
  await sell('30000');
  await says(page, `[${PARTY}] 출고·매출 전표(30,000원)`);
  // 770,000 + 30,000 are owed by the party, and the 550,000 owed to it isn't set off against them.
  expect(await balances()).toEqual([800_000, 550_000]);
});

test('without the finance right neither form opens', async () => {
  const page = await openPage({ role: 'staff', events: booksOf(aDocument('sales', 1000, { id: 's' })) });
  await run(page, 'openErpVoucherModal', 's');
  await run(page, 'openErpPartyModal', PARTY);
  // One field of each form stands for the whole form.
  expect(await page.locator('#erp-v-party, #erp-p-name').count()).toBe(0);
});

test('a new collection proposes what is open when it is begun, and less when a colleague books one meanwhile', async () => {
  const job = anEvent({ client_name: '하늘카페', amount: 500_000, payment_status: 'unpaid' });
  const later = { ...job, id: 'later', amount: 100_000 };
  const page = await openPage({ events: [job] });
  await run(page, 'openErpVoucherModal', '', { direction: 'collection' });
  await page.fill('#erp-v-party', '하늘카페');
  // Leaving the field settles the name, and what the party owes is proposed.
  await page.press('#erp-v-party', 'Tab');
  await expect.poll(() => page.inputValue('#erp-v-paid-amount')).toBe('500,000');
  await run(page, 'batchUpsertToCloud', 'cal_events', [later]);
  expect(await run(page, 'computePartySignedBalance', '하늘카페', true)).toBe(600_000);
  // 600,000 is owed now, but the proposal doesn't grow with a job that came in after the form was
  // begun.
  expect(await page.inputValue('#erp-v-paid-amount')).toBe('500,000');
  await run(page, 'toggleEventPaymentPaid', job.id);
  // With the first job paid, just 100,000 is open, and a proposal of 500,000 would be too much.
  await expect.poll(() => page.inputValue('#erp-v-paid-amount')).toBe('100,000');
  await run(page, 'toggleEventPaymentPaid', later.id);
  await expect.poll(() => page.inputValue('#erp-v-paid-amount')).toBe('');
  // The proposal had been emptied when nothing was open; it returns with the debt.
  await run(page, 'toggleEventPaymentPaid', later.id);
  await expect.poll(() => page.inputValue('#erp-v-paid-amount')).toBe('100,000');
  await run(page, 'toggleEventPaymentPaid', job.id);
  await page.click('text=확인 (저장)');
  // The first job is open again, which makes 600,000 owed, yet the 100,000 that stood in the form
  // is booked.
  await says(page, '수금(입금) 100,000원');
});

test("a day's wages are a cost, though nobody was owed anything", async () => {
  const page = await openPage();
  await run(page, 'openErpVoucherModal', '', { direction: 'payment', party: '김반장' });
  await page.fill('#erp-v-paid-amount', '250000');
  await page.click('text=확인 (저장)');
  await page.click('#app-fork-modal button:has-text("인건비·경비")');
  await says(page, '[김반장] 입고·매입 전표(250,000원)');
  // Booked as a purchase that is paid at once: cost and payment are equal, so nothing stays open.
  // As a mere payment, the 250,000 would stand as an advance.
  expect(await rowsOn(page, 'events')).toMatchObject([{ expense_amount: 250_000, paid_amount: 250_000 }]);
  expect(await run(page, 'computePartySignedBalance', '김반장', false)).toBe(0);
});

test('money that is given back to a client is no cost, and pays none of the next sale', async () => {
  const page = await openPage();
  const enter = async (direction: string, amount: string) => {
    // Whoever is entering purchases goes on with them afterwards.
    await page.evaluate(() => void Object.assign(window, { psmActiveLedgerMode: 'purchase' }));
    await run(page, 'openErpVoucherModal', '', { direction, party: '간판천국' });
    await page.fill('#erp-v-paid-amount', amount);
    await page.click('text=확인 (저장)');
  };
  await enter('prepaid_in', '700000');
  await says(page, '선입금(선수금) 700,000원이 등록되었습니다');
  // Nothing is owed to this party, so the payment isn't booked before the user has said what it
  // was for.
  await enter('payment', '600000');
  await page.click('#app-fork-modal button:has-text("받은 돈 환불")');
  await says(page, '700,000원이 100,000원으로');
  // The refund changes a document of the sales side, but the form was filled in as a payment, so
  // the ledger stays on the purchases.
  expect(await page.evaluate(() => Reflect.get(window, 'psmActiveLedgerMode'))).toBe('purchase');
  // The refund has no row of its own; it is taken off the advance: 700,000 − 600,000.
  expect(await rowsOn(page, 'events')).toHaveLength(1);
  const balances = [true, false].map((isSales) =>
    run(page, 'computePartySignedBalance', '간판천국', isSales),
  );
  expect(await Promise.all(balances)).toEqual([-100_000, 0]);
});

test('what was paid above the lowered price of a job is given back from that job', async () => {
  const job = anEvent({
    client_name: PARTY,
    amount: 950_000,
    paid_amount: 1_200_000,
    payment_status: 'paid',
    paid_at: TODAY,
  });
  const page = await openPage({ events: [job] });
  // 950,000 − 1,200,000: the lowered price leaves a credit of 250,000 on the job.
  expect(await balance(page)).toBe(-250_000);
  await run(page, 'openErpVoucherModal', '', { direction: 'payment', party: PARTY });
  await page.fill('#erp-v-paid-amount', '250000');
  await page.click('text=확인 (저장)');
  await page.click('#app-fork-modal button:has-text("받은 돈 환불")');
  // After the refund the job is still paid in full, so no question follows whether the work was
  // cancelled.
  await says(page, '1,200,000원이 950,000원으로');
  expect(await balance(page)).toBe(0);
  const { title, category } = job;
  // Just the paid sum has changed; the job keeps its title, category and price.
  expect(await rowsOn(page, 'events')).toMatchObject([
    { title, category, amount: 950_000, paid_amount: 950_000 },
  ]);
});

test('what was paid too much can be given back after it has paid another debt', async () => {
  const sold = { client_name: PARTY, payment_status: 'paid', paid_at: TODAY };
  const page = await openPage({
    events: [
      anEvent({ ...sold, amount: 330_000, paid_amount: 440_000 }),
      anEvent({ ...sold, amount: 500_000, payment_status: 'unpaid', paid_at: '' }),
    ],
  });
  // The first job has 110,000 too much, which pays part of the second: 500,000 − 110,000.
  expect(await balance(page)).toBe(390_000);
  await run(page, 'openErpVoucherModal', '', { direction: 'payment', party: PARTY });
  await page.fill('#erp-v-paid-amount', '110000');
  await page.click('text=확인 (저장)');
  await page.click('#app-fork-modal button:has-text("받은 돈 환불")');
  // No credit is left to give back, so the refund looks through all receipts and finds the job
  // that was paid above its price.
  await says(page, '440,000원이 330,000원으로');
  // The second job has lost what the surplus had paid of it and is open in full again.
  expect(await balance(page)).toBe(500_000);
});

test('money under a name that two clients have may be from the one who owes it', async () => {
  const [paid, owing] = ['김영희', '김영희(신대방)'];
  const page = await openPage({
    events: booksOf(
      aDocument('sales', 300_000, { party: paid }),
      aDocument('collection', 300_000, { party: paid }),
      aDocument('sales', 450_000, { party: owing }),
    ),
  });
  // The typed name belongs to a client who owes nothing; the other name merely begins with it.
  await run(page, 'openErpVoucherModal', '', { direction: 'collection', party: paid });
  await page.fill('#erp-v-paid-amount', '450000');
  await page.click('text=확인 (저장)');
  await page.click(`#app-fork-modal button:has-text("${owing}")`);
  await says(page, `[${owing}] 수금(입금) 450,000원`);
  const balances = [paid, owing].map((party) => run(page, 'computePartySignedBalance', party, true));
  // Booked under the typed name, the money would leave minus 450,000 on one account and 450,000
  // open on the other.
  expect(await Promise.all(balances)).toEqual([0, 0]);
});

test('a refund counts on its own day and in its own book, and the month in which the money had come keeps it', async () => {
  // The advance lies in the month before, so a change of its sum would show in the wrong month.
  const before = aDocument('prepaid_in', 700_000, { party: '간판천국', date: '2026-02-20' });
  const page = await openPage({ events: booksOf(before) });
  await run(page, 'openErpVoucherModal', '', { direction: 'payment', party: '간판천국' });
  await page.fill('#erp-v-paid-amount', '600000');
  await page.selectOption('#erp-v-pay-method', '현금');
  await page.click('text=확인 (저장)');
  await page.click('#app-fork-modal button:has-text("받은 돈 환불")');
  await says(page, '700,000원이 100,000원으로');
  await run(page, 'openPurchaseStatementManagerModal', '간판천국', 'sales');
  // Finds a line of the statement by the day printed in it.
  const row = (day: string) => page.locator('#purchase-statement-manager-modal tr', { hasText: day });
  // The advance still shows the 700,000 that came in, though the toast named 100,000 as what is
  // left.
  await row('2026-02-20').getByText('700,000').first().waitFor();
  await row(TODAY).getByText('-600,000').waitFor();
  await row(TODAY).getByText('현금출납부').waitFor();
  // `count` doesn't wait, but the lines are there by now. The refund was in cash; the cash book
  // belongs to its line alone, not to the advance.
  expect(await row('2026-02-20').getByText('현금출납부').count()).toBe(0);
});

// Taken off the debt, the return leaves 330,000 − 66,000 = 264,000. Handed back as money, it
// leaves the debt at 330,000.
test.each([
  ['줄 돈에서 빼기', 264_000],
  ['돈으로 돌려받음', 330_000],
])('goods that go back to a supplier count on their own day: %s', async (answer, owed) => {
  const earlier = aDocument('purchase', 330_000, { date: addDays(TODAY, -40) });
  const page = await openPage({ events: booksOf(earlier) });
  await run(page, 'openErpVoucherModal', '', { direction: 'purchase', party: PARTY });
  // A total below zero is what makes the purchase a return and brings up the question.
  await page.fill('#erp-v-total-sum', '-66000');
  await page.fill('#erp-v-memo', '안정기 3개 반품');
  await button(page, '✅ 확인 (저장)').click();
  await button(page, answer).click();
  await says(page, '반품 66,000원이 저장되었습니다');
  expect(await run(page, 'computePartySignedBalance', PARTY, false)).toBe(owed);
  const purchases = (await rowsOn(page, 'events')).map((row) => [row.start_date, row.expense_amount]);
  // The return is a row of its own on today's date, and the earlier purchase keeps its day and
  // price. Sorting compares the pairs as text, so the date at the front decides the order.
  expect(purchases.sort()).toEqual([
    [earlier.start_date, 330_000],
    [TODAY, -66_000],
  ]);
});

test.each([
  ['purchase', '대한아크릴', '500000', 500_000],
  ['sales', '솔밭분식', '-200000', -200_000],
] as const)('an old balance (%s) is booked without a question', async (direction, party, sum, balance) => {
  const clients = ['하늘카페', '그린마트'];
  const page = await openPage({
    clients: clients.map((client_name) => aClient({ client_name })),
    events: booksOf(
      ...clients.map((client) => ({ ...anOpeningBalance('sales', 30_000, client), title: '전기이월' })),
    ),
  });
  await run(page, 'openErpVoucherModal', '', { direction, party });
  await page.fill('#erp-v-total-sum', sum);
  await page.fill('#erp-v-memo', '전기이월');
  await button(page, '✅ 확인 (저장)').click();
  // No question is answered here, so one that came up would keep the toast away. A total below
  // zero would be asked about as a return if the form didn't count as an opening balance.
  await says(page, '전표');
  expect(await run(page, 'computePartySignedBalance', party, direction === 'sales')).toBe(balance);
});

test('an advance that a supplier returns pays none of the next purchase', async () => {
  const page = await openPage({ events: booksOf(aDocument('prepaid_out', 300_000, { party: '삼화철강' })) });
  await run(page, 'openErpVoucherModal', '', { direction: 'collection', party: '삼화철강' });
  await page.fill('#erp-v-paid-amount', '300000');
  await page.click('text=확인 (저장)');
  // The supplier owes nothing on the sales side and holds an advance, which is when this choice is
  // offered.
  await page.click('#app-fork-modal button:has-text("준 돈 환불")');
  await says(page, '300,000원이 0원으로');
  const balances = [true, false].map((isSales) =>
    run(page, 'computePartySignedBalance', '삼화철강', isSales),
  );
  // As a mere collection, the money would be a credit on the sales side, and the advance would
  // still wait for the next purchase.
  expect(await Promise.all(balances)).toEqual([0, 0]);
});

test.each([
  ['to come', 7, 1_000_000],
  ['overdue', -7, 1_000_000],
  ['without a price', 7, 0],
])(
  'the deposit of a cancelled order, %s, is given back and nothing is owed for it',
  async (_, days, amount) => {
    // Seven days ahead or behind: the deposit can be given back either way, as long as the order
    // isn't paid in full.
    const start_date = addDays(TODAY, days);
    const order = anEvent({
      ...{
        client_name: PARTY,
        start_date,
        end_date: start_date,
        amount,
        paid_amount: 500_000,
        paid_at: TODAY,
      },
      payment_status: amount ? 'partial' : 'none',
      quote_data: { isSalesStatement: true, items: [], files: [], memo: '' },
    });
    const page = await openPage({ events: [order] });
    await run(page, 'openErpVoucherModal', '', { direction: 'payment', party: PARTY });
    await page.fill('#erp-v-paid-amount', '500000');
    await page.click('text=확인 (저장)');
    await page.click('#app-fork-modal button:has-text("받은 돈 환불")');
    // With a price, the emptied order would stay open for 1,000,000, so a second question asks
    // about the work. Without one there is nothing to claim.
    if (amount) await page.click('#app-fork-modal button:has-text("취소된 일")');
    await says(page, '500,000원이 0원으로');
    // A cancelled order keeps its row, with price and payment at 0, so it is neither owed nor
    // partly paid.
    expect(await rowsOn(page, 'events')).toMatchObject([
      { amount: 0, paid_amount: 0, payment_status: 'none', quote_data: { items: [] } },
    ]);
  },
);

test('a quote whose stages are billed by themselves is never billed as a whole', async () => {
  const items = [{ name: '인테리어', unitPrice: 33_000_000 }];
  const quote = anEvent({
    ...{ client_name: PARTY, amount: 33_000_000, payment_status: 'none' },
    quote_data: { items, files: [], memo: '' },
  });
  const page = await openPage({ events: [quote] });
  // The two stages, 11,000,000 and 22,000,000, add up to the quote.
  for (const [name, total] of [
    ['계약금', '11000000'],
    ['잔금', '22000000'],
  ] as const) {
    await run(page, 'openErpVoucherModal', '', { direction: 'sales', party: PARTY });
    await button(page, '+ 빈 줄 추가').click();
    await page.fill('.erp-v-inp-name', name);
    await page.fill('#erp-v-total-sum', total);
    await page.click('text=확인 (저장)');
    // The second stage is no question any more.
    if (name === '계약금') await page.click('#app-fork-modal button:has-text("이 공사의 일부")');
    // The form closes once the stage is booked. For the second stage, this also shows that no
    // question held it up.
    await page.waitForSelector('#erp-v-party', { state: 'detached' });
  }
  await run(page, 'toggleEventDone', quote.id);
  // Finishing the quoted work must not bill its 33,000,000 on top of the stages, which would make
  // 66,000,000.
  expect(await balance(page)).toBe(33_000_000);
});

test('a payment that is noted a second time is called a surplus, a deposit for planned work isn’t', async () => {
  const job = (client_name: string, start_date: string) =>
    anEvent({ client_name, start_date, end_date: start_date, amount: 300_000, payment_status: 'unpaid' });
  const page = await openPage({ events: [job('하늘카페', TODAY), job('온누리', '2026-03-20')] });
  // The first sum goes to work planned for a later day, the second pays an open job, and the third
  // finds nothing left to pay, so all of its 300,000 is surplus.
  for (const [party, isSurplus] of [
    ['온누리', false],
    ['하늘카페', false],
    ['하늘카페', true],
  ] as const) {
    const before = (await toastsOn(page)).length;
    await run(page, 'openErpVoucherModal', '', { direction: 'collection', party });
    await page.fill('#erp-v-paid-amount', '300000');
    await button(page, '✅ 확인 (저장)').click();
    // Toasts add up over the rounds, so the test waits for one more than before and then reads the
    // last.
    await expect.poll(async () => (await toastsOn(page)).length).toBe(before + 1);
    expect((await toastsOn(page)).at(-1)!.includes('300,000원 많아 선입금으로 남았습니다')).toBe(isSurplus);
  }
});

test('a payment that is more than what is open keeps its sum while other rows come in', async () => {
  const page = await openPage({ events: [anEvent({ title: '간판 시공' })] });
  for (const direction of ['collection', 'prepaid_in']) {
    // The sum is handed over by the caller, not proposed from what is open.
    await run(page, 'openErpVoucherModal', '', { direction, party: '하늘카페', sum: 20_000 });
    await run(page, 'batchUpsertToCloud', 'cal_events', [anEvent({ title: `현장 ${direction}` })]);
    // A proposal may follow the ledger when rows come in; a given sum may not, even where it is
    // more than what is owed.
    expect(await page.inputValue('#erp-v-paid-amount')).toBe('20,000');
    await run(page, 'closeModal', 'erp-voucher-modal');
  }
});
