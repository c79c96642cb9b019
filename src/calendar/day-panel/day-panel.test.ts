/*
 * Runs the calendar page in a real browser and checks the day panel together with what surrounds
 * it: ledger documents, the overdue banner, trash, CSV export, route and briefing. Most tests open
 * a page with prepared rows, act by clicks or by commands called through `run`, then compare the
 * screen with the rows the page has stored. The clock is fixed: `TODAY` is 2026-03-10, and the
 * expected dates, day limits and countdowns are reckoned from it. Results that arrive late are
 * awaited with `waitForSelector`, `says` or `expect.poll`, while stored rows are read directly.
 */
import fs from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent, TODAY, USERS } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { reload } from '../../../test/loading';
import { openPage, rowsOn, run, says } from '../../../test/page';

/**
 * Reads the rows afresh at each call, so a result taken before a click doesn't show what the click
 * changed.
 */
const eventOn = async (page: Page, id: string) =>
  (await rowsOn(page, 'events')).find((event) => event.id === id);

/**
 * The wait has to begin before the click, because a download that started first would be missed.
 */
async function downloadedCsv(page: Page) {
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#btn-export-csv')]);
  return fs.readFile(await download.path(), 'utf8');
}

test("a card's controls change the job without opening it", async () => {
  const job = anEvent({
    amount: 300_000,
    paid_amount: 100_000,
    payment_status: 'partial',
    client_name: '하늘카페',
    contact_phone: '010-1111-2222',
    location: '마포 1',
    subtasks: [{ text: '철거', done: false }],
  });
  const page = await openPage({ events: [job] });
  // Of 300,000 the job has 100,000 paid. The click books the remaining 200,000, and the badge
  // changes from the split form to the settled one.
  await page.click('.amount-badge:has-text("🌓 선금 10만원 · 잔금 20만원")');
  await page.waitForSelector('.amount-badge:has-text("💰 30만원 · ✅ 수금완료")');
  await page.click('[title="중요 일정 상단 고정"]');
  await page.click('.day-event-steps >> text=철거');
  await page.click('.day-event-title input');
  // One look at the stored row covers all four clicks. `_pendingSync` holds a number while a
  // change still has to be sent.
  expect(await eventOn(page, job.id)).toMatchObject({
    paid_amount: 300_000,
    paid_at: TODAY,
    is_starred: true,
    is_done: true,
    subtasks: [{ done: true }],
    _pendingSync: expect.any(Number),
  });
  // Toggling back restores the earlier part payment of 100,000, not zero, and leaves the done mark
  // as it was.
  await page.click('.amount-badge');
  expect(await eventOn(page, job.id)).toMatchObject({
    payment_status: 'partial',
    paid_amount: 100_000,
    is_done: true,
  });
  expect(await page.isVisible('#event-modal')).toBe(false);

  // A copy and an inspection first exist only in the form, so cancelling both leaves the one
  // original row.
  await page.click('text=📋복제');
  expect(await page.inputValue('#evt-title')).toBe(`${job.title} (복제)`);
  await page.click('#event-modal footer >> text=취소');
  await page.click('text=🔧점검예약');
  await page.click('#event-modal footer >> text=취소');
  expect(await rowsOn(page, 'events')).toHaveLength(1);

  // Naming another client clears the phone and the location, which belonged to the first one,
  // while the amount stays and the payment starts again as unpaid. The inspection is dated one
  // year after `TODAY`, carries the new client and has no payment status.
  await page.click('text=📋복제');
  await page.fill('#evt-client', '바다식당');
  await page.press('#evt-client', 'Tab');
  await page.click('#btn-save-event');
  await page.click('text=🔧점검예약');
  await page.click('#btn-save-event');
  expect(await rowsOn(page, 'events')).toMatchObject([
    { start_date: '2027-03-10', payment_status: 'none', client_name: '바다식당' },
    { client_name: '바다식당', contact_phone: '', location: '', amount: 300_000, payment_status: 'unpaid' },
    { id: job.id },
  ]);

  // The copy would take the place of what is being typed.
  await run(page, 'openEventModal', job.id);
  await page.fill('#evt-title', '반쯤 고친 제목');
  await page.click('#btn-duplicate-event');
  await page.click('#app-confirm-cancel');
  expect(await page.inputValue('#evt-title')).toBe('반쯤 고친 제목');
});

test('a collection deleted in the calendar gives its money back, and pays again when it is restored', async () => {
  const sale = aDocument('sales', 110_000);
  const collection = aDocument('collection', 110_000);
  const page = await openPage({ events: booksOf(sale, collection) });
  // Neither command may act on a collection. Afterwards there are still two rows, each with
  // 110,000 paid, so nothing was toggled off or booked twice.
  await run(page, 'toggleEventPaymentPaid', collection.id);
  await run(page, 'duplicateEvent', collection.id);
  expect((await rowsOn(page, 'events')).map((event) => event.paid_amount)).toEqual([110_000, 110_000]);

  await run(page, 'openEventModal', collection.id);
  await page.click('#btn-delete-event');
  // The sale is checked rather than the collection: its paid amount comes from the collection and
  // falls to 0 when that is deleted.
  expect(await eventOn(page, sale.id)).toMatchObject({ payment_status: 'unpaid', paid_amount: 0 });
  await page.click('#btn-open-trash:has-text("1")');
  await page.click('text=♻️ 1초 복구');
  await page.waitForSelector('text=휴지통이 비어 있습니다.');
  expect(await eventOn(page, sale.id)).toMatchObject({ payment_status: 'paid', paid_amount: 110_000 });
});

test("an open day shows a payment from another device, also when the job's row came before the payment's", async () => {
  const job = anEvent({ amount: 600_000, payment_status: 'unpaid', client_name: PARTY });
  // The collection itself stays off the calendar, so the job's badge is the only place where the
  // payment can show.
  const collection = aDocument('collection', 600_000, { showOnCalendar: false });
  const received = booksOf(job, collection);
  const page = await openPage({ events: [job] });
  await page.waitForSelector('.amount-badge:has-text("미수금")');
  for (const row of received) {
    // The late `updated_at` makes each incoming row newer than the one the page holds.
    const change = { eventType: 'UPDATE', new: { ...row, updated_at: `${TODAY}T23:00:00Z` } };
    await run(page, 'applyIncomingEventDelta', change);
    // Waiting for a frame between the rows gives the page time to draw the job before its payment
    // is there. The badge must then be drawn again when the second row comes.
    await page.evaluate(() => new Promise(requestAnimationFrame));
  }
  await page.waitForSelector('.amount-badge:has-text("💰 60만원 · ✅ 수금완료")');
});

test('ledger documents reach a user without the finance right by no door', async () => {
  // All the documents carry the same 987,000, so one number can be searched for everywhere. The
  // deleted collection is meant for the trash, and the purchase of 5 March lies before `TODAY`.
  const onCalendar = { showOnCalendar: true };
  const documents = [
    aDocument('sales', 987_000, onCalendar),
    aDocument('collection', 987_000, onCalendar),
    { ...aDocument('collection', 987_000, onCalendar), is_deleted: true },
    aDocument('purchase', 987_000, { ...onCalendar, date: '2026-03-05' }),
  ];
  // This job carries the statement flag in its data but is still a job. Both roles must see its
  // title, while its amount is held back from staff.
  const job = anEvent({
    title: '어닝 교체',
    amount: 987_000,
    quote_data: JSON.stringify({ isSalesStatement: true }),
  });
  // The manager's round is the counterproof: it shows that the money does appear in these places,
  // so its absence for staff means something.
  for (const [role, leaks] of [
    ['staff', false],
    ['manager', true],
  ] as const) {
    const page = await openPage({ events: [...documents, job], role });
    const csv = await downloadedCsv(page);
    await run(page, 'openTrashModal');
    await run(page, 'openDailyBriefingModal');
    await run(page, 'openEventModal', documents[1]!.id);
    // The pattern covers the full figure and the shortened `98.7`. Ids are cut out of the HTML
    // first, since one might contain these digits by chance.
    const places = ['#calendar-grid', '#top-day-card', '#trash-list-container', '#briefing-modal-body'];
    for (const place of places)
      expect(
        /987|98\.7/.test(
          await page.innerHTML(place).then((html) => html.replace(/data-(event-)?id="[^"]*"/g, '')),
        ),
        place,
      ).toBe(leaks);
    expect(csv.includes('987')).toBe(leaks);
    expect(await page.isVisible('#event-modal')).toBe(leaks);
    expect(await page.innerText('#selected-day-events')).toContain('어닝 교체');
  }
});

test('a right that is withdrawn takes the money out of the open briefing and closes an open statement', async () => {
  const purchase = aDocument('purchase', 70_000);
  const job = anEvent({ amount: 550_000, payment_status: 'unpaid' });
  const page = await openPage({ events: [purchase, job], role: 'manager' });
  await run(page, 'openEventModal', purchase.id);
  await run(page, 'openDailyBriefingModal');
  expect(await page.isVisible('#event-modal')).toBe(true);
  const briefing = () => page.textContent('#briefing-modal-body');
  expect(await briefing()).toContain('550,000원');
  // The role changes while both windows are open, without a reload. The briefing is polled because
  // it is redrawn some time after the row is saved, and the statement must be closed by then.
  await run(page, 'batchUpsertToCloud', 'cal_users', [{ ...USERS.manager, role: 'staff' }]);
  await expect.poll(briefing).not.toContain('550,000원');
  expect(await page.isVisible('#event-modal')).toBe(false);
});

test('overdue jobs of the last 45 days are carried over with their length, and back, also after a restart', async () => {
  // The limit is tested on both sides: 24 January is exactly 45 days before `TODAY` and 23 January
  // is 46. It is the last day of a job that counts, as the dates in the banner show. The others
  // are left out for one reason each: an issued tax invoice, done, recurring, a draft, somebody
  // else's, and a paid expense.
  const events = [
    anEvent({ title: '사흘 30만원', start_date: '2026-03-02', end_date: '2026-03-04' }),
    anEvent({ title: '경계', start_date: '2026-01-22', end_date: '2026-01-24' }),
    anEvent({ start_date: '2026-01-23' }),
    anEvent({ title: '리모델링', start_date: '2026-02-02', end_date: '2026-03-06' }),
    anEvent({ title: '발행', start_date: '2026-03-03', tax_invoice_status: 'issued' }),
    anEvent({ start_date: '2026-03-03', is_done: true }),
    anEvent({ start_date: '2026-03-03', recurrence_type: 'yearly' }),
    anEvent({ start_date: '2026-03-03', payment_status: 'quote_draft' }),
    anEvent({ start_date: '2026-03-03', scope: 'personal' }),
    anEvent({ start_date: '2026-03-03', payment_status: 'expense', expense_amount: 9, paid_amount: 9 }),
  ];
  const page = await openPage({ events, role: 'staff' });
  await page.click('text=미완료 이월 대상 일정');
  // Staff see the amount in the title as `***원`, though the stored title keeps it, as the audit
  // log shows further down.
  expect(await page.locator('#overdue-banner .truncate').allTextContents()).toEqual([
    '[03-04] 사흘 ***원',
    '[01-24] 경계',
    '[03-06] 리모델링',
  ]);
  // The first job ran for three days, 2 to 4 March, so it now runs from 10 to 12 March. That
  // leaves two for the button that moves all the rest.
  await page.locator('text=➡오늘로').first().click();
  await page.click('text=모두 오늘로 이월');
  await says(page, '📅 미완료 일정 2건을 모두 오늘');
  const days = (await rowsOn(page, 'events')).map(({ start_date, end_date }) => `${start_date} ${end_date}`);
  expect(days.slice(0, 5)).toEqual([
    `${TODAY} 2026-03-12`,
    `${TODAY} 2026-03-12`,
    '2026-01-23 2026-01-23',
    // What has been worked on for weeks goes on.
    `2026-02-02 ${TODAY}`,
    '2026-03-03 2026-03-03',
  ]);
  const audited = (await rowsOn(page, 'auditLogs')).map(({ target_title }) => target_title);
  expect(audited).toEqual(expect.arrayContaining(['사흘 30만원', '경계']));
  // The job with the issued invoice isn't carried over but offered here, since only its done mark
  // is missing.
  await page.click('text=완료 표시만 남은 일정 1건');
  await page.click('text=모두 완료');
  await page.waitForSelector('text=완료 1건 되돌리기');
  expect((await eventOn(page, events[4]!.id))?.is_done).toBe(true);
  // The reload shows that the undo steps are stored and not just held in memory. They are then
  // taken back one by one, the latest first.
  await reload(page);
  await page.click('text=완료 1건 되돌리기');
  await page.click('text=이월 2건 되돌리기');
  await page.click('text=이월 1건 되돌리기');
  await says(page, '↩️ 이월한 일정 1건');
  const dated = async () =>
    new Map((await rowsOn(page, 'events')).map((event) => [event.id, [event.start_date, event.is_done]]));
  // Start dates and done marks are compared for every event, so one that was never moved must be
  // unchanged too.
  expect(await dated()).toEqual(
    new Map(events.map((event) => [event.id, [event.start_date, event.is_done]])),
  );
});

test('what would all be carried over can all be read before', async () => {
  // Twelve days from 10 to 21 February, all within the 45. Reaching the entry of the earliest day
  // shows that the list isn't cut short.
  const days = Array.from({ length: 12 }, (_, index) => `2026-02-${index + 10}`);
  const page = await openPage({ events: days.map((day) => anEvent({ start_date: day, end_date: day })) });
  await page.click('text=미완료 이월 대상 일정 12건');
  await page.locator('#overdue-banner li', { hasText: '[02-10]' }).getByText('✅완료').click();
  await page.waitForSelector('text=미완료 이월 대상 일정 11건');
});

test('the trash lists and empties only what its user may bring back', async () => {
  // The scope and the deletion time decide what is listed. Counted in thirty days, a memo deleted
  // on 8 February runs out on 10 March, today, while one of 6 February is already past its time.
  const memo = (id: string, scope: string, deleted_at: string) => ({
    id,
    scope,
    content: id,
    is_deleted: true,
    deleted_at,
  });
  const others = anEvent({ is_deleted: true, scope: 'personal' });
  const page = await openPage({
    role: 'staff',
    events: [anEvent({ is_deleted: true }), others],
    memos: [
      memo('last-day', 'work', '2026-02-08T10:00:00Z'),
      memo('expired', 'work', '2026-02-06T00:00:00Z'),
      memo('chat', 'chat', '2026-03-09T00:00:00Z'),
      { ...memo('private', 'personal', '2026-03-09T00:00:00Z'), owner_id: USERS.admin.id },
    ],
  });
  await page.click('#btn-open-trash');
  expect(await page.locator('#trash-list-container h3').allTextContents()).toEqual([
    '📌 [포스트잇 · 공용] last-day ⚠️ 오늘 자동삭제',
    `📅 [일정 · ${TODAY}] 하늘카페 간판 시공`,
  ]);
  await expect.poll(() => page.textContent('#trash-count-badge')).toBe('2');
  // The command is called directly with the id of another user's personal event, which the list
  // doesn't offer. The row must survive that as well as the emptying.
  await run(page, 'permanentDeleteTrashItem', 'event', others.id);
  await page.click('#btn-empty-trash');
  expect(await page.textContent('#app-confirm-modal')).toContain('일정 1건과 포스트잇 1장');
  await page.click('#app-confirm-ok');
  await says(page, '휴지통을 모두 비웠습니다');
  const left = [...(await rowsOn(page, 'events')), ...(await rowsOn(page, 'memos'))];
  // The expired memo is gone too, although the question named only one memo: it was no longer
  // counted.
  expect(left.map(({ id }) => id)).toEqual([others.id, 'chat', 'private']);
});

test('the month CSV has the holidays and follows the filter of the month bar', async () => {
  // Starting on 17 March, the weekly job would fall on the 17th, 24th and 31st. The excluded date
  // leaves two rows in the file.
  const weekly = { start_date: '2026-03-17', recurrence_type: 'weekly', excluded_dates: ['2026-03-24'] };
  const events = [
    anEvent({
      ...weekly,
      title: '"정기" 점검',
      category: 'A/S·점검',
      description: '1층\r\n2층',
      all_day: false,
    }),
    anEvent(),
  ];
  const page = await openPage({ events, storage: { zodaz_theme: 'frost' } });
  // The pill works by filling in the search box. The plain second event doesn't match and drops
  // out of the export, but the holidays stay.
  await page.click('.stat-pill:has-text("A/S·점검")');
  expect(await page.inputValue('#calendar-search')).toBe('A/S·점검');
  // Quotes inside a field are doubled, as CSV requires, and the line break in the memo becomes a
  // space so that each event keeps to one line.
  const row = '"화","","공용일정","A/S·점검","진행중","09:00~10:00","""정기"" 점검","김대표","1층 2층"';
  expect((await downloadedCsv(page)).split('\r\n')).toEqual([
    '\uFEFF"날짜","요일","공휴일","구분","분류","완료여부","시간","일정 제목","담당자","상세 메모"',
    '"2026-03-01","일","삼일절","-","-","-","-","[공휴일] 삼일절","-",""',
    '"2026-03-02","월","대체공휴일","-","-","-","-","[공휴일] 대체공휴일","-",""',
    `"2026-03-17",${row}`,
    `"2026-03-31",${row}`,
  ]);
});

test('countdown, route and briefing each order the day in their own way', async () => {
  // Each view gets something to order differently or leave out: a starred job that isn't the
  // earliest, one without a time, a recurring one, a purchase statement and a wage.
  const events = [
    anEvent({ title: '오후', start_time: '14:00', all_day: false, location: '은평구', is_starred: true }),
    anEvent({ title: '아침', start_time: '08:30', all_day: false, amount: 50_000 }),
    anEvent({ title: '종일', start_time: '', location: '마포구' }),
    anEvent({
      title: '매주',
      start_time: '15:00',
      start_date: '2026-03-03',
      recurrence_type: 'weekly',
      location: '중구',
    }),
    anEvent({
      title: '[거래명세표] 대성아크릴 · 아크릴판',
      is_done: true,
      quote_data: { isPurchaseStatement: true, items: [], files: [], memo: '' },
    }),
    anEvent({
      title: '김반장 일당',
      payment_status: 'expense',
      expense_amount: 180_000,
      paid_amount: 180_000,
    }),
  ];
  const page = await openPage({ events });
  // One and a half hours before 08:30 the clock stands at 07:00. Moving it on by 1:35 gives 08:35,
  // which lies within the job, so the text changes without a reload.
  expect(await page.textContent('#next-event-countdown')).toContain('1시간 30분 뒤 시작 (08:30) · 아침');
  await page.clock.fastForward('01:35:00');
  await page.waitForSelector('#next-event-countdown:has-text("🚨 지금 진행 중 (08:30~10:00)")');

  await page.click('#btn-open-route-modal');
  const readStops = () => page.locator('#route-list-container li').allTextContents();
  // The route goes by time with the all-day job first, and the star gives no precedence. The
  // pattern takes the two characters after the dot, enough to tell the titles apart.
  await expect
    .poll(async () => (await readStops()).map((text) => /· (..)/.exec(text)?.[1]))
    .toEqual(['종일', '아침', '오후', '매주']);
  const stops = await readStops();
  // Only the last stop names a previous place, that of the afternoon job before it.
  expect(stops.map((text) => /이전 장소\((.*)\)/.exec(text)?.[1])).toEqual([
    undefined,
    undefined,
    undefined,
    '은평구',
  ]);
  await page.keyboard.press('Escape');

  // In the search box the shortcut must be left to typing. The same keys pressed on a button open
  // the briefing.
  await page.press('#calendar-search', 'Alt+KeyB');
  expect(await page.isVisible('#quick-daily-briefing-modal')).toBe(false);
  await page.press('#btn-today', 'Alt+KeyB');
  // Here the all-day job comes after the timed ones, unlike in the route. The last two entries
  // belong to the money part, which names the morning job again with its 50,000.
  expect(await page.locator('#briefing-modal-body li strong').allTextContents()).toEqual([
    '아침',
    '오후',
    '매주',
    '종일',
    '아침',
    '50,000원',
  ]);
});
