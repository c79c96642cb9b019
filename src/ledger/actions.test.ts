/*
 * Runs ledger commands in a page and checks what is left afterwards: the last toast, a party's
 * balance, the stored rows. A test seeds its documents through openPage, calls commands by name or
 * clicks the buttons, then reads the state back. Steps within a test build on each other, so the
 * expected balances are running totals. Where something must change while a question is open, the
 * command's promise is kept and awaited only after the answer.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent } from '../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../test/ledger';
import { openPage, rowsOn, run, runAgreed, says, toastsOn } from '../../test/page';

/**
 * The ticks cross into the page as an array and become a Set there. The void keeps evaluate from
 * trying to send back window, which Object.assign returns.
 */
const showSide = (page: Page, psmActiveLedgerMode: string, ticks: string[] = []) =>
  page.evaluate(
    ([side, ids]) =>
      void Object.assign(window, { psmActiveLedgerMode: side, psmSelectedStatementIds: new Set(ids) }),
    [psmActiveLedgerMode, ticks] as const,
  );
/**
 * Reads the sales side unless told otherwise; what is owed on purchases needs false as the last
 * argument, even for the same party.
 */
const balance = (page: Page, party = PARTY, isSales = true) =>
  run(page, 'computePartySignedBalance', party, isSales);
const lastToast = async (page: Page) => (await toastsOn(page)).at(-1);
const clientNames = async (page: Page) => (await rowsOn(page, 'clients')).map((client) => client.client_name);

test('the badges and batch buttons mark statements and leave vouchers alone', async () => {
  const page = await openPage({
    events: booksOf(
      aDocument('purchase', 50_000, { id: 'a', date: '2026-03-01', payMethod: '카드' }),
      aDocument('purchase', 70_000, { id: 'b' }),
      aDocument('payment', 30_000, { id: 'v' }),
    ),
  });
  // Rows are fetched anew at each call, so a lookup shows the state after the last command.
  const event = async (id: string) => (await rowsOn(page, 'events')).find((each) => each.id === id);
  await run(page, 'togglePurchaseStatementTaxStatus', 'a');
  expect(await lastToast(page)).toBe('⏳ 세금계산서 [미수취] 상태로 전환되었습니다.');

  // Two statements are settled, but the total is what was still owed: 50,000 + 70,000 less the
  // payment voucher of 30,000 gives 90,000.
  await runAgreed(page, 'settleAllUnpaidForVendor', PARTY);
  expect(await lastToast(page)).toBe(`✅ [${PARTY}] 미지급 전표 2건 (총 90,000원) 일괄 완료 처리!`);
  expect(await event('b')).toMatchObject({
    color: '#10b981',
    paid_at: '2026-03-10',
    payment_status: 'expense',
  });

  // Of three ticks one counts: b is a statement, v a voucher, and gone matches no document.
  // Reopening b puts 70,000 back on a balance of zero, while v keeps its paid amount.
  await showSide(page, 'purchase', ['b', 'v', 'gone']);
  await runAgreed(page, 'batchSettleSelectedPurchaseStatements', 'unpaid');
  expect(await lastToast(page)).toBe('🚨 선택한 전표 1건이 일괄 [미지급] 처리되었습니다!');
  expect([await balance(page, PARTY, false), (await event('v'))?.paid_amount]).toEqual([70_000, 30_000]);
  // Nothing here clears the ticks, yet the command asks for a selection: the batch before it has
  // to leave them empty.
  await run(page, 'batchDeleteSelectedPurchaseStatements');
  expect(await lastToast(page)).toBe('먼저 체크박스로 삭제할 전표를 선택해 주세요!');

  // Beyond the voucher, a had needed only 20,000, so reopening it raises 70,000 to 90,000.
  // Deleting the voucher uncovers its 30,000, and the full 120,000 is owed.
  await run(page, 'togglePurchaseStatementPayStatus', 'a');
  expect(await balance(page, PARTY, false)).toBe(90_000);
  await runAgreed(page, 'deletePurchaseStatementById', 'v');
  expect(await balance(page, PARTY, false)).toBe(120_000);
});

test('a batch that reopens what a voucher paid says where that money is, and saving the statement uses it', async () => {
  const page = await openPage({
    events: booksOf(aDocument('sales', 50_000, { id: 's' }), aDocument('collection', 30_000)),
  });
  await showSide(page, 'sales', ['s']);
  await runAgreed(page, 'batchSettleSelectedPurchaseStatements', 'unpaid');
  expect(await balance(page)).toBe(20_000);
  await says(page, '따로 등록한 수금 30,000원은 그대로 남아');
  // Saving the reopened statement unchanged must neither lose nor double the separate 30,000:
  // 50,000 less 30,000 stays 20,000. The toggle after it settles just that rest.
  await run(page, 'openErpVoucherModal', 's');
  await run(page, 'saveErpVoucher');
  expect(await balance(page)).toBe(20_000);
  await run(page, 'togglePurchaseStatementPayStatus', 's');
  expect(await balance(page)).toBe(0);
});

test('deleting a party takes only its documents and its record of the side shown', async () => {
  const page = await openPage({
    clients: [aClient({ id: 'customer' }), aClient({ id: 'supplier', grade: 'partner' })],
    events: booksOf(aDocument('sales', 1000), aDocument('purchase', 5000), aDocument('payment', 2000)),
  });
  // No side is chosen first, so the test relies on the page starting with purchases. The
  // supplier's card and two documents go; the sale of 1000 under the same name stays.
  await runAgreed(page, 'deletePurchaseVendor', PARTY);
  expect(await lastToast(page)).toBe(`🗑️ [${PARTY}] 매입처 및 전표 2장이 정리되었습니다.`);
  expect([await balance(page), await balance(page, PARTY, false)]).toEqual([1000, 0]);
  expect(await rowsOn(page, 'clients')).toMatchObject([{ id: 'customer' }]);
});

test('the clean-up removes the listed parties of which only the name is known', async () => {
  const memo = '[매출거래처]';
  // Seven cards carry nothing but a name and this memo, but PARTY has an event, so six are
  // removed: four named in the toast, two only counted.
  const customers = ['가', '나', '다', '라', '마', '바', PARTY].map((client_name) =>
    aClient({ client_name, memo }),
  );
  // Each card has its own reason to stay: no such memo, a business number, extra words in the
  // memo, or an event that lies in the trash.
  const kept = [
    aClient({ client_name: '달력 손님' }),
    aClient({ client_name: '번호 있는 곳', memo, biz_number: '111-11-11111' }),
    aClient({ client_name: '단골', memo: `${memo} 월말 결제` }),
    aClient({ client_name: '휴지통', memo }),
  ];
  const page = await openPage({
    clients: [...customers, ...kept, aClient({ client_name: '자재상', grade: 'partner' })],
    events: [anEvent({ client_name: PARTY }), anEvent({ client_name: '휴지통', is_deleted: true })],
  });
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await page.click('#psm-btn-cleanup');
  await page.click('#app-confirm-ok');
  await expect
    .poll(() => lastToast(page))
    .toBe('🧹 거래가 없는 빈 매출거래처 6곳(가, 나, 다, 라 외 2곳)을 깔끔하게 정리했습니다!');
  expect(await clientNames(page)).toEqual([PARTY, ...kept.map((client) => client.client_name), '자재상']);
});

test('a party that is registered under another spelling takes its documents along, if it is the same', async () => {
  const page = await openPage({ events: booksOf(aDocument('sales', 1000)) });
  // The rounds share one page, so their order matters. Cancelling stores no card; registering a
  // new party leaves the 1000 with the former name; renaming moves it, and the card from the
  // second round is still listed.
  for (const [name, answer, names, owed] of [
    ['(주)하늘 카페', '취소', [], 0],
    ['(주)하늘 카페', '새 거래처로 등록', ['(주)하늘 카페'], 0],
    ['하늘 카페', '이름 변경', ['하늘 카페', '(주)하늘 카페'], 1000],
  ] as const) {
    await run(page, 'openErpPartyModal');
    await page.fill('#erp-p-name', name);
    await page.getByText('✅ 확인 (장부 저장)').click();
    await page.getByRole('alertdialog').getByRole('button', { name: answer }).click();
    await expect.poll(() => clientNames(page)).toEqual(names);
    expect(await balance(page, name)).toBe(owed);
  }
});

test.each([
  ['settleAllUnpaidForVendor', PARTY],
  ['batchSettleSelectedPurchaseStatements', 'paid'],
])('%s pays what a colleague bills while it asks only once it was asked about', async (name, argument) => {
  const page = await openPage({ events: booksOf(aDocument('purchase', 50_000, { id: 'bill' })) });
  await showSide(page, 'purchase', ['bill']);
  // Awaiting here would hang, since the command finishes only after its question is answered
  // further down.
  const settling = run(page, name, argument);
  const question = page.locator('#app-confirm-modal');
  await question.getByText('1건').getByText('50,000원').waitFor();
  const raised = aDocument('purchase', 70_000, { id: 'bill' });
  await run(page, 'applyIncomingEventDelta', {
    eventType: 'UPDATE',
    new: { ...raised, updated_at: new Date().toISOString() },
  });
  // This answer belongs to the 50,000 shown before the change, so it must pay nothing. The
  // question returns with 70,000, the balance is untouched, and only the second answer settles it.
  await page.click('#app-confirm-ok');
  await question.getByText('1건').getByText('70,000원').waitFor();
  expect(await balance(page, PARTY, false)).toBe(70_000);
  await page.click('#app-confirm-ok');
  await settling;
  expect(await balance(page, PARTY, false)).toBe(0);
});

test.each(['settleAllUnpaidForVendor', 'settleAllClientUnpaid'])(
  '%s asks again for a party that a colleague renames meanwhile',
  async (name) => {
    const client = aClient({ client_name: PARTY });
    const sale = aDocument('sales', 50_000);
    const page = await openPage({ events: booksOf(sale), clients: [client] });
    await showSide(page, 'sales', []);
    const settling = run(page, name, PARTY);
    const question = page.locator('#app-confirm-modal');
    await question.getByText(`[${PARTY}]`).waitFor();
    const client_name = '하늘베이커리';
    // Card and document both take the new name while the question still shows the old one. The
    // command was started with the old name and has to follow the party.
    await run(page, 'batchUpsertToCloud', 'cal_clients', [{ ...client, client_name }]);
    await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...sale, client_name }]);
    await page.click('#app-confirm-ok');
    await question.getByText(`[${client_name}]`).getByText('50,000원').waitFor();
    await page.click('#app-confirm-ok');
    await settling;
    expect(await balance(page, client_name)).toBe(0);
  },
);

test('renaming a party to an existing name asks, and merges the two with what lies in the trash', async () => {
  // The name __proto__ is a hard case: as a key of a plain object it reaches the prototype instead
  // of creating an entry.
  const page = await openPage({
    clients: [
      aClient({ grade: 'vip', work_folder: 'D:/하늘', biz_number: '999-88-77777', email: 'old@sky.kr' }),
      aClient({ client_name: '__proto__', biz_number: '123-45-67890', memo: '[세금: no_vat] 말일 결제' }),
    ],
    events: [
      ...booksOf(
        aDocument('sales', 100_000),
        aDocument('collection', 30_000),
        aDocument('sales', 5000, { party: '__proto__' }),
      ),
      { ...aDocument('collection', 1000), is_deleted: true },
    ],
  });
  await run(page, 'openErpPartyModal', PARTY);
  // A colleague's change while the form is open.
  const [record] = await rowsOn(page, 'clients');
  await run(page, 'batchUpsertToCloud', 'cal_clients', [{ ...record, location: '본점' }]);
  await page.fill('#erp-p-name', '__proto__');
  const before = await rowsOn(page, 'clients');
  // The check at the top of the second round proves that cancelling changed no card; only then is
  // the merge accepted.
  for (const answer of ['취소', '거래처 합치기']) {
    expect(await rowsOn(page, 'clients')).toEqual(before);
    const saving = run(page, 'saveErpPartyModal');
    const question = page.getByRole('alertdialog');
    await question.getByText('사업자등록번호: 123-45-67890 (없어짐: 999-88-77777)').waitFor();
    await question.getByRole('button', { name: answer }).click();
    await saving;
  }
  // Two documents are reported as moved, the sale and the collection; the one in the trash is not
  // counted. The balance becomes 100,000 - 30,000 + 5000 = 75,000.
  await says(page, `✏️ [${PARTY}] → [__proto__] 거래처명 수정 완료! (기존 전표 2건 자동 이전)`);
  expect(await balance(page, '__proto__')).toBe(75_000);
  // An array must match in length too, so the cancelled round may not have left a log entry.
  expect(await rowsOn(page, 'auditLogs')).toMatchObject([
    { target_title: `거래처 합치기: [${PARTY}] → [__proto__]` },
  ]);
  expect(await rowsOn(page, 'clients')).toMatchObject([
    {
      client_name: '__proto__',
      grade: 'vip',
      work_folder: 'D:/하늘',
      location: '본점',
      // The card under the name that stays holds, and the other one fills its gaps.
      biz_number: '123-45-67890',
      email: expect.stringContaining('old@sky.kr'),
    },
  ]);
  // Searching the serialised rows also catches the former name inside a title or description, not
  // just as the party.
  expect(
    JSON.stringify(
      (await rowsOn(page, 'events')).map(({ title, description, client_name }) => [
        title,
        description,
        client_name,
      ]),
    ),
  ).not.toContain(PARTY);
  // The tax tag at the start of the memo is read as the VAT mode, and only the words after it
  // remain as memo.
  expect(await run(page, 'getPartyMasterConfig', '__proto__')).toMatchObject({
    bookName: '__proto__',
    code: '1001',
    vatCalc: 'none',
    memo: '말일 결제',
  });
});

test('a sale whose payment was booked on its own is called unpaid: the click leads to the payment, which alone takes it back', async () => {
  const page = await openPage({
    events: booksOf(aDocument('sales', 110_000, { id: 's' }), aDocument('collection', 110_000)),
  });
  await run(page, 'openPurchaseStatementManagerModal', PARTY, 'sales');
  await page
    .locator('#purchase-statement-manager-modal')
    .getByRole('button', { name: '수금완료' })
    .first()
    .click();
  // The click leaves the balance at zero because the separate collection still covers the sale.
  // Deleting that voucher is what makes the 110,000 owed again.
  await says(page, '따로 등록한 수금 110,000원은 그대로 남아');
  expect(await balance(page)).toBe(0);
  await page.getByRole('button', { name: '수금 전표 열기' }).click();
  await page.click('#erp-v-btn-delete');
  await page.click('#app-confirm-ok');
  await expect.poll(() => balance(page)).toBe(110_000);
});
