/*
 * Follows a user without the finance right through the page and checks that prices are neither
 * shown to him nor changed by him. Each test opens a page in a role with seeded rows, acts through
 * commands or the form, and compares the stored rows, the toasts or what is visible. Where the
 * finance PIN is asked for, the tests cancel and stay in staff mode, so a row that changed anyway
 * would show up.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent, TODAY, USERS } from '../../test/fixtures';
import { reload } from '../../test/loading';
import { openPage, rowsOn, run, says, toastsOn } from '../../test/page';
import { uuid } from '../core/values/ids';

/**
 * The price stands both in the amount and in the quote, since a copy could carry it along by
 * either.
 */
const price = (amount: number) => ({
  amount,
  payment_status: 'unpaid',
  quote_data: { items: [{ name: '채널', qty: 1, unitPrice: amount }], files: [], memo: '' },
});

// The price is also in the title of the job, and in the description of the bill, so leaving out
// the amount alone would not hide it from a copy.
test('a member without the finance right changes no book: not by a copy, not by the trash', async () => {
  const job = anEvent({ title: '간판 55만원', client_name: '하늘카페', ...price(550_000) });
  const bill = anEvent({ title: '통행료', payment_status: 'giro', description: '톨비 3,200원' });
  const page = await openPage({
    role: 'staff',
    events: [
      job,
      bill,
      anEvent({ title: '옛 간판', is_deleted: true, ...price(330_000) }),
      anEvent({ title: '회의', is_deleted: true }),
    ],
  });
  await run(page, 'duplicateEvent', job.id);
  await page.click('#btn-save-event');
  await run(page, 'duplicateEvent', bill.id);
  await page.click('#btn-save-event');
  // The newest row comes first, so the copy of the bill precedes that of the job. Both have lost
  // the amount in their words: '간판 55만원' became '간판 (복제)', and '톨비 3,200원' became '톨비'.
  const [billCopy, copy] = await rowsOn(page, 'events');
  expect(copy).toMatchObject({ title: '간판 (복제)', client_name: '하늘카페', amount: 0 });
  expect(copy!.quote_data).toMatchObject({ items: [] });
  expect(billCopy!.description).toBe('톨비');

  // Deleting the priced job and giving it another client each ask for the PIN. After two refusals
  // the stored row still has its old client and is not deleted.
  await run(page, 'openEventModal', job.id);
  await page.click('#btn-delete-event');
  await page.getByText('취소 (직원모드 유지)').click();
  await page.fill('#evt-client', '하늘서점');
  await page.click('#btn-save-event');
  await page.getByText('취소 (직원모드 유지)').click();
  expect((await rowsOn(page, 'events')).find(({ id }) => id === job.id)).toMatchObject({
    is_deleted: false,
    client_name: '하늘카페',
  });
  await run(page, 'closeModal', 'event-modal');

  await run(page, 'openTrashModal');
  const listed = () => page.locator('#trash-list-container h3').allTextContents();
  // Deleting the priced row for good asks for the PIN as well, and is refused.
  await page.locator('#trash-list-container tr', { hasText: '옛 간판' }).getByText('영구삭제').click();
  await page.getByText('취소 (직원모드 유지)').click();
  // Emptying needs only the confirmation: the meeting without a price goes, the priced job stays
  // and is counted in the message.
  await page.click('#btn-empty-trash');
  await page.click('#app-confirm-ok');
  await says(page, '금액이 있는 일정 1건은');
  expect(await listed()).toEqual([expect.stringContaining('옛 간판')]);
});

test('a price in the title of a new job is booked by nobody who may not see it', async () => {
  const page = await openPage({ role: 'staff', clients: [aClient()] });
  await run(page, 'openEventModal', null, TODAY);
  await page.fill('#evt-title', '하늘카페 현수막 교체 25만원');
  await page.click('#btn-save-event');
  // The same through the quick entry for mobile, which does not use the event form.
  await run(page, 'saveMobileQuickEvent', '하늘카페 간판 철거 30만원');
  const events = await rowsOn(page, 'events');
  // Both titles are stored word for word, but no amount is booked; a missing amount is read as 0.
  expect(events.map(({ title, amount }) => [title, amount ?? 0])).toEqual([
    ['하늘카페 간판 철거 30만원', 0],
    ['하늘카페 현수막 교체 25만원', 0],
  ]);
  // The words stay, and whoever keeps the books says what their price is.
  await page.evaluate((id) => localStorage.setItem('zodaz_current_user_id', id), USERS.admin.id);
  // The user id written just before takes effect on loading, so from here on the page belongs to
  // the administrator.
  await reload(page);
  await run(page, 'openEventModal', events[1]!.id);
  // The form offers the price found in the title, and only the click books it: 25만원 becomes
  // 250,000.
  await page.click('#evt-title-unpriced :text("25만원 청구")');
  expect(await page.inputValue('#evt-amount')).toBe('250,000');
});

test("a colleague's remark in the title of a priced job stays off the customer's paper", async () => {
  const items = [{ name: '채널', spec: '1식', qty: 1, unitPrice: 550_000 }];
  const job = anEvent({
    title: '하늘카페 채널 55만원 외상',
    client_name: '하늘카페',
    ...price(550_000),
    quote_data: { items, files: [], memo: '' },
  });
  const page = await openPage({ role: 'staff', events: [job] });
  await run(page, 'openEventModal', job.id);
  // What the employee sees and sends back has asterisks in place of the price. Saving has to put
  // 55만원 back and still keep the word that he added.
  await page.fill('#evt-title', '하늘카페 채널 ***원 외상 급함');
  await page.click('#btn-save-event');
  await says(page, '일정이 수정되었습니다');
  const [saved] = await rowsOn(page, 'events');
  expect(saved!.title).toBe('하늘카페 채널 55만원 외상 급함');
  // The added remark must not have found its way into the name of the quote item.
  expect(saved!.quote_data).toMatchObject({ items: [{ name: '채널' }] });
});

test('a picture that was copied in the file manager comes to the photos, not into a quote that is out of sight', async () => {
  const page = await openPage({ role: 'staff' });
  // A screenshot of the page serves as a real picture, so no image file is needed.
  const dataUrl = `data:image/png;base64,${(await page.screenshot()).toString('base64')}`;
  await run(page, 'openEventModal', null, TODAY);
  await page.evaluate((dataUrl) => {
    // Takes the place of the desktop bridge that reads copied files.
    const clipboard = { ok: true, files: [{ name: '현장.png', type: 'image', dataUrl }] };
    Object.assign(window, { calendarApp: { readClipboardFiles: async () => clipboard } });
    // Left empty on purpose: the paste event itself carries no file, so the picture can only come
    // from the bridge.
    const clipboardData = new DataTransfer();
    document
      .querySelector('#evt-desc')!
      .dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData }));
  }, dataUrl);
  await page.getByText('첨부 이미지 1장').waitFor();
});

// The number is how many pills the search for unpaid jobs must find in the calendar.
test.each([
  ['staff', 0],
  ['manager', 1],
] as const)('who owes money is found and copied with the finance right only: %s', async (role, found) => {
  const job = anEvent({ title: '간판', ...price(550_000) });
  const page = await openPage({ role, events: [job] });
  await page.getByPlaceholder('일정 · 거래처 · 장소 검색').fill('미수금');
  await expect.poll(() => page.locator('#calendar-grid .event-pill').count()).toBe(found);
  await run(page, 'copyEventQuoteForKakaoById', job.id);
  // The command is called directly, without a button, and the toast about the copied quote may
  // appear for the manager only.
  expect((await toastsOn(page)).join().includes('견적 내역이 복사')).toBe(role === 'manager');
});

test('a command about money asks for the PIN, from wherever it is called', async () => {
  const job = anEvent({ title: '간판', client_name: '하늘카페', ...price(550_000) });
  const bill = anEvent({ title: '통행료', payment_status: 'giro', expense_amount: 3_200 });
  const page = await openPage({ role: 'staff', events: [job, bill] });
  const before = await rowsOn(page, 'events');
  // Each entry is a command name with the argument it needs, if any. They are called by name, so
  // hiding a button would not be enough to pass.
  const calls: [string, string?][] = [
    ['togglePurchaseStatementPayStatus', job.id],
    ['togglePurchaseStatementTaxStatus', job.id],
    ['deletePurchaseStatementById', job.id],
    ['settleAllUnpaidForVendor', '하늘카페'],
    ['deletePurchaseVendor', '하늘카페'],
    ['deleteGiroBillById', bill.id],
    ['batchSettleSelectedGiroBills'],
    ['batchDeleteSelectedGiroBills'],
    ['openSettlementQuotePrint'],
    ['copySettlementStatementForKakao'],
    ['printSettlementStatement'],
    ['exportSettlementCsv'],
    ['copyPsmUnpaidVendorsList'],
    ['printPsmUnpaidVendorsList'],
    ['exportVendorPurchaseStatementsCsv'],
    ['openErpPrintModal'],
    ['generateAndOpenErpReport'],
    ['quickSharePsmKakaoPdf'],
    ['quickCopyPsmImage'],
    ['sharePsmMonthDirect', '2026-03'],
    ['exportHometaxBulkExcel'],
    ['runPsmHometaxExcelDownload'],
    ['copyPsmHometaxTsv'],
  ];
  for (const [name, ...args] of calls) {
    await run(page, name, ...args);
    // The name is given as the message, so a failure tells which command did not ask.
    expect(await page.isVisible('#finance-pin-modal'), name).toBe(true);
    // The dialog has to be closed each time, or the next command would pass on the one still open.
    await page.getByText('취소 (직원모드 유지)').click();
  }
  // After all the refusals the rows are as before, and no toast has reported anything.
  expect(await rowsOn(page, 'events')).toEqual(before);
  expect(await toastsOn(page)).toEqual([]);
});

test('a namesake’s personal events stay the namesake’s, also when he has left', async () => {
  // Both users have the same name, so only the owner id can tell whose event it is.
  const personal = { scope: 'personal', owner_name: '김반장' } as const;
  const page = await openPage({
    role: 'staff',
    users: [
      { ...USERS.admin, name: '김반장' },
      { ...USERS.staff, name: '김반장' },
    ],
    events: [
      anEvent({ ...personal, title: '병원', owner_id: USERS.admin.id }),
      anEvent({ ...personal, title: '치과', owner_id: USERS.staff.id }),
      anEvent({ ...personal, title: '은행', owner_id: null }),
      anEvent({ ...personal, title: '면접', owner_id: uuid() }),
    ],
  });
  const titles = await page.locator('.day-event h3').allTextContents();
  // The viewer sees his own event and the one without an owner id, where the name alone decides.
  // The administrator's event stays hidden, and so does the one whose owner id belongs to no
  // present user. The lookaheads make the order of the titles irrelevant.
  expect(titles.join()).toMatch(/^(?!.*병원)(?!.*면접)(?=.*치과)(?=.*은행)/);
});
