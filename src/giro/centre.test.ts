/*
 * Drives the giro bill centre in a real page, from typing a bill in to paying, moving, copying,
 * exporting and printing it. Each test opens its own page with the events it needs, acts through
 * buttons or the page's global functions, and then compares what is shown with the stored event
 * rows. Bills are ordinary events, so calendar actions and the centre work on the same rows. The
 * expected sums rest on a fixture bill of 14,000 won, due on 2026-03-10, which is also the tests'
 * today.
 */
import fs from 'node:fs';
import { expect, test } from 'vitest';
import { TODAY } from '../../test/fixtures';
import { aBill } from '../../test/giro';
import { openPage, rowsOn, run, says, toastsOn } from '../../test/page';
import type { GiroBillDetails } from '../books/documents/giro-bill';

test('a bill typed in on a phone is stored once, and falls due at midnight by itself', async () => {
  const page = await openPage({ phone: true, events: [], now: `${TODAY}T23:50:00+09:00` });
  // A selected day other than today shows that the form proposes today, and that the calendar
  // button later really changes the selection.
  await page.evaluate("state.selectedDate = '2026-03-02'");
  await run(page, 'openGiroBillManagerModal');
  await page.getByRole('button', { name: '✍️ 지로 3초 수기 등록' }).tap();
  expect(await page.inputValue('#gbm-q-due-date')).toBe(TODAY);
  // The first submit lacks an issuer and the second an amount, so each leaves its own toast. The
  // markup and quotes in the name must come back from storage unchanged.
  await run(page, 'submitQuickGiroBill');
  await page.fill('#gbm-q-issuer', '<b>전력 & "공사"');
  await run(page, 'submitQuickGiroBill');
  expect(await toastsOn(page)).toEqual(
    expect.arrayContaining([expect.stringContaining('청구기관(상호명'), expect.stringContaining('고지금액')]),
  );

  await page.fill('#gbm-q-due-date', '2026-03-11');
  await page.fill('#gbm-q-amount', '48000');
  // Two submits in the same moment, like a double tap. The array match below also compares
  // lengths, so a second row would fail it.
  await page.evaluate('Promise.all([submitQuickGiroBill(), submitQuickGiroBill()])');
  const bills = (await rowsOn(page, 'events')).filter((event) => event.payment_status === 'giro');
  expect(bills).toMatchObject([
    { start_date: '2026-03-11', client_name: '<b>전력 & "공사"', _pendingSync: expect.anything() },
  ]);
  await page.locator('.gbm-card', { hasText: '⏰ 마감임박 D-1' }).waitFor();

  // Eleven minutes on from 23:50 is 00:01 of the next day. The card must change from D-1 to D-Day
  // without a reload.
  await page.clock.fastForward('11:00');
  await page.locator('.gbm-card', { hasText: '🚨 오늘 마감 (D-Day)' }).waitFor();
  await page.getByRole('button', { name: '📅 납기일 달력보기' }).tap();
  await page.locator('.gbm').waitFor({ state: 'detached' });
  expect(await page.evaluate('state.selectedDate')).toBe('2026-03-11');

  // Without a word, one paper that is entered twice would be paid twice.
  await run(page, 'openGiroBillManagerModal');
  await page.fill('#gbm-q-amount', '48000');
  // `void` keeps evaluate from waiting for the submit, which stays open until the question is
  // answered further down.
  await page.evaluate('void submitQuickGiroBill()');
  await page.locator('#app-confirm-modal', { hasText: '한 장 더 등록할까요?' }).waitFor();
  await page.tap('#app-confirm-cancel');
  expect((await rowsOn(page, 'events')).filter((event) => event.payment_status === 'giro')).toHaveLength(1);
});

test("a bill that a filter hides is neither paid nor deleted with the others, and an issuer's button pays the bills whose sum it names", async () => {
  const [toll, oldToll, tax] = [
    aBill(),
    aBill({ dueDate: '2026-01-05' }),
    aBill({ issuerName: '세무서', totalAmount: 5000 }),
  ];
  const page = await openPage({ events: [toll, oldToll, tax] });
  await page.getByRole('button', { name: '지로 · 공과금' }).first().click();
  await page.getByLabel('세무서 선택').check();
  await page.fill('#gbm-search-input', '도로공사');
  await page.selectOption('#gbm-period-filter', 'this_month');
  // The search and the month leave one toll bill, 14,000 won. The radar ignores both filters:
  // 14,000 + 14,000 + 5,000 = 33,000.
  await expect.poll(() => page.textContent('#gbm-kpi-unpaid')).toBe('14,000원');
  expect(await page.textContent('.gbm-radar')).toContain('3건 (총 33,000원)');

  // The tax bill is still ticked but hidden by the search, so paying finds nothing selected.
  // Clearing the search brings it back with its tick, and the deletion then names just its 5,000
  // won.
  await page.getByRole('button', { name: '✅ 선택 고지서 일괄 납부완료' }).click();
  await says(page, '고지서를 먼저 선택해 주세요');
  await page.fill('#gbm-search-input', '');
  await page.getByRole('button', { name: '🗑️ 선택 일괄 삭제' }).click();
  expect(await page.textContent('#app-confirm-modal')).toContain('1건(총 5,000원)');
  await page.click('#app-confirm-ok');
  await page.locator('#gbm-issuer-sidebar-list button', { hasText: '도로공사' }).click();
  // The month filter is still on, so the January toll bill is neither in the sum nor paid.
  await page.getByRole('button', { name: '✅ 미납(14,000원) 일괄 납부완료' }).click();
  await page.click('#app-confirm-ok');
  await says(page, '미납 지로 1건(총 14,000원)');
  // Rows keep the order in which they were passed in. A deleted bill stays as a row with its flag
  // set.
  expect(await rowsOn(page, 'events')).toMatchObject([
    { is_deleted: false, is_done: true, paid_amount: 14_000, is_starred: true },
    { is_deleted: false, is_done: false },
    { is_deleted: true, is_done: false },
  ]);
});

test("staff can tick a bill off in the calendar, but learn no amount and can't open the centre", async () => {
  const bill = aBill();
  const page = await openPage({ role: 'staff', events: [bill] });
  await run(page, 'toggleEventDone', bill.id);
  // The toast names the issuer without a sum, while the row below still records the 14,000 won as
  // paid.
  expect(await toastsOn(page)).toContain('✅ [도로공사] 지로 고지서가 [납부완료] 처리되었습니다!');
  expect(await rowsOn(page, 'events')).toMatchObject([{ paid_amount: 14_000 }]);
  await run(page, 'openGiroBillManagerModal');
  await page.getByText('통합 관리 센터 열람').waitFor();
  expect(await page.locator('.gbm').count()).toBe(0);
});

test("a bill's memo hides its amount from staff, and keeps it when they save the event", async () => {
  const bill = { ...aBill(), description: '납기: 2026-03-10 / 금액: 14,000원' };
  const page = await openPage({ role: 'staff', events: [bill] });
  await page.getByText('금액: ***원').first().waitFor();
  await run(page, 'openEventModal', bill.id);
  await page.fill('#evt-location', '본사');
  // This searches the page's whole markup, so an amount that is merely hidden from view would fail
  // as well.
  expect(await page.content()).not.toContain('14,000');
  await run(page, 'saveEventFromModal');
  // The form was opened with the masked memo. Saving must not write "***" over the stored amount.
  expect(await rowsOn(page, 'events')).toMatchObject([{ location: '본사', description: bill.description }]);
  expect(await rowsOn(page, 'clients')).toEqual([]);
});

test('whatever the calendar does to a bill, it stands on its due date', async () => {
  const late = { ...aBill({ dueDate: '2026-03-02' }), description: '납기: 2026-03-02 / 금액: 14,000원' };
  const paid = aBill({ dueDate: '2026-02-25' }, true);
  const page = await openPage({ events: [late, paid] });
  // Puts the event's start date beside the bill's due date, so that any drift between the two
  // shows.
  const bills = async () =>
    (await run<GiroBillDetails[]>(page, 'getFilteredGbmBills')).map(
      ({ rawEvent, dueDate, isPaid }) => `${rawEvent.start_date} ${dueDate} ${isPaid}`,
    );
  // Neither way of carrying over may touch an overdue bill: it stays on 2026-03-02.
  await run(page, 'carryOverAllOverdueToToday');
  await run(page, 'carryOverEventToToday', late.id);
  expect((await bills())[0]).toBe('2026-03-02 2026-03-02 false');

  // An explicit move does change the due date, and the date written in the memo follows.
  await run(page, 'moveEventToDate', late.id, '2026-03-20');
  await page.getByText('납기: 2026-03-20 / 금액: 14,000원').waitFor();
  await run(page, 'duplicateEvent', paid.id);
  await page.fill('#evt-start-date', '2026-03-25');
  await run(page, 'saveEventFromModal');
  expect(await bills()).toEqual([
    '2026-03-20 2026-03-20 false',
    '2026-03-25 2026-03-25 false',
    '2026-02-25 2026-02-25 true',
  ]);
  // Saved as it was opened, on the day that the copy itself has chosen.
  await run(page, 'duplicateEvent', paid.id);
  // The copy lands on 2026-03-10, not on the original's 2026-02-25, and is unpaid although the
  // original was paid.
  await run(page, 'saveEventFromModal');
  expect(await bills()).toContain('2026-03-10 2026-03-10 false');
});

test('the CSV file and the report hold the current list', async () => {
  const page = await openPage({
    events: [
      aBill({ projectMemo: '2월, "미납"', afterDueAmount: 15_000 }),
      aBill({ totalAmount: 3000 }, true),
      aBill({ issuerName: '세무서' }),
    ],
  });
  // Opened for one issuer, the list leaves out 세무서: a header and two bills make three lines, with
  // no line break at the end.
  await run(page, 'openGiroBillManagerModal', '도로공사');
  // The wait starts before the export, or the download could be over before anyone listens.
  const [download] = await Promise.all([page.waitForEvent('download'), run(page, 'exportGiroBillsCsv')]);
  const lines = fs.readFileSync(await download.path(), 'utf8').split('\r\n');
  expect(lines).toHaveLength(3);
  // The byte order mark lets Excel recognise the file as UTF-8.
  expect(lines[0]).toMatch(/^\uFEFF"납부기한",/);
  expect(lines[1]).toBe(
    '"2026-03-10","2026-02-20","도로공사","통행료","","2월, ""미납""","","","14000","15000","미납",""',
  );

  await page.getByRole('button', { name: '🖨️ 이 기관 지로 내역서 인쇄' }).click();
  const sums = page.frameLocator('#inapp-a4-viewer-modal iframe').locator('.sums b');
  // Total, paid and unpaid: 14,000 + 3,000 = 17,000. The 15,000 due after the deadline is not
  // counted.
  await expect.poll(() => sums.allTextContents()).toEqual(['17,000원', '3,000원', '14,000원']);
});
