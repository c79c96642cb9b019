/*
 * Drives the event form in a real browser page and checks what is stored, shown and said
 * afterwards. The tests open a page with their own seeded rows, so no state passes from one test
 * to another. They then open the form, fill fields by their ids and save, either through the
 * `save` helper or by pressing the button themselves when a question or a refusal is expected.
 * Calls through `run` stand for what other screens or colleagues do while the form is open. Dates
 * count from the fixed day `TODAY`.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent, TODAY, USERS } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { openPage, rowsOn, run, says, toastsOn, valuesOf } from '../../../test/page';
import type { QuoteData } from '../../core/types';

/**
 * Clicks the save button, waits until the form is hidden and returns the stored events. A save
 * that is refused or asks something leaves the form open, so this would time out there; such tests
 * click the button themselves and read the rows with `rowsOn`.
 */
async function save(page: Page) {
  await page.click('#btn-save-event');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  return rowsOn(page, 'events');
}

test('the rest of a payment, typed over the deposit, is added to it', async () => {
  const job = { id: 'job', client_name: '미소치과', amount: 1_650_000, paid_amount: 500_000 };
  const page = await openPage({ events: [anEvent({ ...job, payment_status: 'partial' })] });
  await run(page, 'openEventModal', 'job');
  // 600,000 typed over a deposit of 500,000 is taken as the new total, so 100,000 has come in now.
  // The message spells that out because the user could have meant 600,000 more.
  await page.fill('#evt-paid-amount', '600000');
  await save(page);
  await says(page, '이번에 받은 돈 100,000원을 더해 모두 600,000원입니다');
  await run(page, 'openEventModal', 'job');
  // Here the typed sum is exactly the rest: 600,000 received + 1,050,000 = 1,650,000, the price.
  // That makes the second meaning likely, so the form asks, and the chosen button stores the full
  // price as received.
  await page.fill('#evt-paid-amount', '1050000');
  await page.click('#btn-save-event');
  await page.getByRole('button', { name: '더 받아 모두 1,650,000원' }).click();
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  expect(await rowsOn(page, 'events')).toMatchObject([{ paid_amount: 1_650_000, payment_status: 'paid' }]);
});

// The columns are the other debt of the client, the new price and the message. A price of 10,000
// leaves 60,000 of the 70,000 too much: without a debt all of it waits, a debt of 50,000 leaves
// 10,000, and one of 90,000 takes it all. With the price emptied, the whole 70,000 waits although
// 90,000 is owed.
test.each([
  [0, '10000', '60,000원 많아 선입금으로 남았습니다'],
  [50_000, '10000', '60,000원 많아 이 거래처의 다른 미수금을 갚고 10,000원은 선입금으로 남았습니다'],
  [90_000, '10000', '60,000원 많아 이 거래처의 다른 미수금을 갚는 데 쓰였습니다'],
  [90_000, '', '70,000원 많아 선입금으로 남았습니다'],
])(
  'beside %i won that are owed, it is said where money for goods that came back is, at a new price of "%s"',
  async (amount, price, place) => {
    const returned = { id: 'job', client_name: '미소치과', amount: 70_000, paid_amount: 70_000 };
    // The other job is seeded in the first case too, but with a price of 0 and the status `none`,
    // so that it owes nothing.
    const other = anEvent({ client_name: '미소치과', amount, payment_status: amount ? 'unpaid' : 'none' });
    const page = await openPage({ events: [anEvent({ ...returned, payment_status: 'paid' }), other] });
    await run(page, 'openEventModal', 'job');
    await page.fill('#evt-amount', price);
    await save(page);
    await says(page, `${place}. 돌려주었으면 받은 금액에서도`);
  },
);

test('Ctrl+Enter takes the client that Enter would take, and saves the job', async () => {
  const page = await openPage({ clients: [aClient({ client_name: '하늘카페' })] });
  await page.keyboard.press('Alt+n');
  await page.locator('#evt-title:focus').fill('간판 수리');
  // Only the initial consonants of the client's name are typed. The stored name below proves that
  // the suggestion was taken and not the typed letters.
  await page.locator('#evt-client').pressSequentially('ㅎㄴㅋ');
  // The shortcut can take a client only once an option of the list is active, and the attribute on
  // the field shows that. Pressed earlier, it would race with the suggestions.
  await page.waitForSelector('#evt-client[aria-activedescendant]');
  await page.keyboard.press('Control+Enter');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  expect(await rowsOn(page, 'events')).toMatchObject([{ title: '간판 수리', client_name: '하늘카페' }]);
});

test('what a collection has paid too much is given back in the ledger, and that is said', async () => {
  const job = anEvent({ id: 'job', client_name: '미소치과', amount: 70_000, payment_status: 'unpaid' });
  const page = await openPage({ events: [job] });
  await run(page, 'openErpVoucherModal', '', { direction: 'collection', party: '미소치과' });
  // The voucher is saved as the form proposes it, which pays the whole debt of 70,000. The money
  // is therefore booked on a document of its own and not in the job's received amount.
  await page.click('text=확인 (저장)');
  await page.waitForSelector('#erp-v-party', { state: 'detached' });
  await run(page, 'openEventModal', 'job');
  await page.fill('#evt-amount', '50000');
  await save(page);
  // 70,000 collected less the new price of 50,000 leaves 20,000. Since a voucher holds the money,
  // the advice points to a payment entry in the ledger and not to the received amount of the job,
  // as it does for money typed into the job itself.
  await says(page, '20,000원 많아 선입금으로 남았습니다. 돌려주었으면 매입처 장부의 [지급 등록]');
});

test('a job whose proof is a completed card payment is paid, until another proof is chosen', async () => {
  const page = await openPage({
    events: [
      anEvent({ id: 'open', amount: 100_000, payment_status: 'unpaid' }),
      anEvent({ id: 'begun', amount: 100_000, paid_amount: 30_000, payment_status: 'partial' }),
      anEvent({
        id: 'returned',
        amount: 100_000,
        paid_amount: 100_000,
        paid_at: TODAY,
        payment_status: 'paid',
        tax_invoice_status: 'card',
      }),
    ],
  });
  const paid = () => page.inputValue('#evt-paid-amount');
  await run(page, 'openEventModal', 'open');
  await page.click('#evt-receipt-fold > summary');
  // Card, back to unissued, and card again: the sum that the card filled in has to go when the
  // proof is changed and come back when it is chosen anew. The loop ends on the card, so the job
  // is saved as paid.
  for (const [proof, sum] of [
    ['card', '100,000'],
    ['unissued', ''],
    ['card', '100,000'],
  ] as const) {
    await page.selectOption('#evt-tax-invoice', proof);
    await expect.poll(paid).toBe(sum);
  }
  await save(page);
  // What the card has paid besides a deposit, only the user knows.
  await run(page, 'openEventModal', 'begun');
  await page.click('#evt-receipt-fold > summary');
  await page.selectOption('#evt-tax-invoice', 'card');
  await save(page);
  // The card payment is called off.
  await run(page, 'openEventModal', 'returned');
  // The job was stored as paid by card. Typing 0 as received also resets the status to `unpaid`
  // and the proof to `none`, as the last expected row shows.
  await page.fill('#evt-paid-amount', '0');
  // The rows stand in the order in which they were seeded. The second one keeps its 30,000 and
  // stays partial: the card neither raises the sum to 100,000 nor replaces the deposit.
  expect(await save(page)).toMatchObject([
    { paid_amount: 100_000, payment_status: 'paid', payment_method: '카드결제' },
    { paid_amount: 30_000, payment_status: 'partial' },
    { paid_amount: 0, payment_status: 'unpaid', tax_invoice_status: 'none' },
  ]);
});

test('the form of a cost says before it is saved whether it will be owed', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.selectOption('#evt-payment-status', 'expense');
  // Both titles go into the same open form, so the second one must also undo what the first one
  // led to. On credit nothing is paid and 180,000 is owed; by card 180,000 is paid and 0 is owed.
  for (const [title, line] of [
    ['아트지 2연 18만원 외상', '💸 지출 180,000원 · 지급 0원 · 🚨 줄 돈 180,000원'],
    ['아트지 2연 18만원 카드 결제', '💸 지출 180,000원 · 지급 180,000원 · 🚨 줄 돈 0원'],
  ] as const) {
    await page.fill('#evt-title', title);
    await expect.poll(() => page.textContent('#evt-ledger-live-summary')).toBe(line);
  }
  expect(await save(page)).toMatchObject([{ expense_amount: 180_000, paid_amount: 180_000 }]);
});

test("a customer's debt becomes money that the firm owes only after a question", async () => {
  const job = { id: 'sign', title: '하늘카페 간판', client_name: '하늘카페', payment_status: 'unpaid' };
  const page = await openPage({ events: [anEvent({ ...job, amount: 850_000 })] });
  await run(page, 'openEventModal', 'sign');
  await page.selectOption('#evt-payment-status', 'expense');
  expect(await page.textContent('#evt-ledger-live-summary')).toContain('줄 돈 850,000원');
  // Changing the status from a sale to a cost turns a claim of 850,000 into a debt of the same
  // size, so saving asks first. Cancelling has to leave both the open form and the stored row as
  // they were.
  await page.click('#btn-save-event');
  await page.click('#app-confirm-cancel');
  expect(await page.isVisible('#event-modal')).toBe(true);
  expect(await rowsOn(page, 'events')).toMatchObject([{ amount: 850_000, payment_status: 'unpaid' }]);
  await page.click('#btn-save-event');
  await page.getByRole('button', { name: '매입으로 바꾸기' }).click();
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  // The sum moves from `amount` to `expense_amount`. If it stayed in both, the job would count as
  // a sale and as a purchase.
  expect(await rowsOn(page, 'events')).toMatchObject([{ amount: 0, expense_amount: 850_000 }]);
});

test('a payment typed as a job of its own is no second sale of what is planned, unless the user says so', async () => {
  const page = await openPage({ clients: [aClient({ client_name: '김밥나라' })] });
  for (const [day, title] of [
    ['2026-03-30', '김밥나라 현수막 2장 10만원'],
    [TODAY, '김밥나라 현수막 2장 10만원 입금'],
  ] as const) {
    await run(page, 'openEventModal', null, day);
    await page.fill('#evt-title', title);
    // The price is read from the title after typing. Waiting for it makes sure that the save which
    // follows sees a priced job, since the question below depends on it.
    await expect.poll(() => page.inputValue('#evt-amount')).toBe('100,000');
    // The planned job of 30 March is stored, while the one for today stays open in the form. Its
    // title differs by the word for a payment received, which is what leads to the question.
    if (day !== TODAY) await save(page);
  }
  await page.click('#btn-save-event');
  await page.getByText('예정된 일의 입금인가요?').waitFor();
  await page.click('#app-confirm-cancel');
  expect(await rowsOn(page, 'events')).toHaveLength(1);
});

test('a client typed once more behind the name that the title has filled in stays one client', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '행복유치원 현수막 5만원');
  await expect.poll(() => page.inputValue('#evt-client')).toBe('행복유치원');
  await page.click('#evt-client');
  // The caret is set behind the name that the title has filled in, so the typing appends to it and
  // the field holds the name twice in a row. It must be stored once, or a second client would come
  // into being.
  await page.press('#evt-client', 'End');
  await page.locator('#evt-client').pressSequentially('행복유치원');
  expect(await save(page)).toMatchObject([{ client_name: '행복유치원', amount: 50_000 }]);
});

test('the second click of a double click on a job does nothing in the form that the first one opened', async () => {
  // The three days are the Monday, Wednesday and Friday of one week, so they lie in different
  // columns and the second click falls on different spots of the form that has just opened.
  const days = ['2026-03-09', '2026-03-11', '2026-03-13'];
  const page = await openPage({
    events: days.map((day) => anEvent({ id: day, title: day, start_date: day })),
  });
  for (const day of days) {
    await page.dblclick(`.day-cell[data-date="${day}"] >> text=${day}`);
    await page.waitForSelector('#event-modal', { state: 'visible' });
    // Focus still in the title shows that the second click neither moved to another field nor
    // pressed anything in the form.
    expect(await page.evaluate(() => document.activeElement?.id)).toBe('evt-title');
    await run(page, 'closeModal', 'event-modal');
  }
});

test('a job is typed with its price, checklist and stages, and sold once', async () => {
  const page = await openPage();
  await page.dblclick('.day-cell[data-date="2026-03-30"]');
  await page.fill('#evt-title', '[실측/견적] 전면 간판');
  // Choosing a tag replaces the one that the title begins with: "[실측/견적]" becomes "[시공/설치]", as
  // the stored title shows, and no second tag is put in front.
  await page.click('.evt-tag:has-text("시공/설치")');
  await page.fill('#evt-client', '바다횟집');
  await page.fill('#evt-amount', '1000000');
  // Ticking the box adds 10% to the typed price: 1,000,000 becomes 1,100,000. With 300,000
  // received, 800,000 is left open, which the summary states below.
  await page.check('#evt-vat-included');
  await page.fill('#evt-paid-amount', '300000');
  expect(await page.textContent('#evt-ledger-live-summary')).toBe(
    '📊 청구 1,000,000원 (VAT포함 1,100,000원) · 입금 300,000원 · 🚨 미수잔금 800,000원',
  );
  await page.click('#evt-checklist-fold > summary');
  await page.fill('#new-subtask-input', ' 구청 허가 ');
  await page.press('#new-subtask-input', 'Enter');
  await page.click('#evt-pipeline-fold > summary');
  await page.check('#evt-batch-pipeline');
  // Without the production stage two stages remain, design and installation. Together with the job
  // itself that makes three rows, and the price stands on the first of them alone.
  await page.uncheck('#pipe-chk-prod');
  await page.click('#evt-permit-fold > summary');
  await page.selectOption('#evt-permit-as-track', 'permit_3y');
  // Both calls start in the same script, so the second begins before the first has finished. Three
  // events, one log entry and one toast afterwards show that the second one stored nothing.
  await page.evaluate('saveEventFromModal(); saveEventFromModal()');

  const events = await rowsOn(page, 'events');
  expect(
    events.map(({ title, start_date, amount, payment_status }) => [
      title,
      start_date,
      amount,
      payment_status,
    ]),
  ).toEqual([
    ['[시공/설치] 전면 간판', '2026-03-30', 1_100_000, 'partial'],
    ['[디자인/시안] 전면 간판', '2026-04-01', 0, 'none'],
    ['[시공/설치] 전면 간판', '2026-04-05', 0, 'none'],
  ]);
  // The permit runs from the installation.
  expect(events.map(({ quote_data }) => (quote_data as QuoteData).permitAsTrack)).toEqual([
    ...[undefined, undefined, 'permit_3y'],
  ]);
  expect(events[0]).toMatchObject({
    color: '#10b981',
    attendees: [USERS.admin.id],
    subtasks: [{ text: '구청 허가', done: false }],
  });
  expect(await rowsOn(page, 'clients')).toMatchObject([
    { client_name: '바다횟집', memo: '[매출거래처] [장부번호:1001] [결제장부:외상매출]' },
  ]);
  // The sale and its two stages are logged as one creation, under the id of the job that carries
  // the price.
  expect(await rowsOn(page, 'auditLogs')).toMatchObject([
    { action_type: 'CREATE', target_id: events[0]!.id },
  ]);
  await expect.poll(() => toastsOn(page)).toEqual(['새 일정이 등록되었습니다.']);
});

test('a deposit that is booked already is asked about when it is typed into a job, and counts once', async () => {
  const planned = anEvent({ id: 'job', client_name: PARTY, amount: 5_000_000, payment_status: 'unpaid' });
  // The books hold a deposit of 1,000,000 that came in before and belongs to no job yet, beside a
  // planned job of 5,000,000 for the same party.
  const page = await openPage({ events: booksOf(planned, aDocument('prepaid_in', 1_000_000)) });
  await run(page, 'openEventModal', 'job');
  await page.fill('#evt-paid-amount', '1500000');
  await page.click('#btn-save-event');
  // The answer says that the typed 1,500,000 includes the booked 1,000,000. The balance is then
  // 5,000,000 − 1,500,000 = 3,500,000; counted twice, the deposit would bring it down to
  // 2,500,000.
  await page.click('#app-fork-modal button:has-text("들어 있음")');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  expect(await run(page, 'computePartySignedBalance', PARTY, true)).toBe(3_500_000);
  await run(page, 'openEventModal', 'job');
  // Reopened, the field shows the full sum that was typed, although a part of it is covered by the
  // earlier deposit.
  expect(await page.inputValue('#evt-paid-amount')).toBe('1,500,000');
});

test('the end follows the start, and a step needs no Enter', async () => {
  const job = anEvent({ id: 'job', start_date: '2026-03-10', end_date: '2026-03-12' });
  const page = await openPage({ events: [{ ...job, start_time: '09:00', end_time: '10:30' }] });
  await run(page, 'openEventModal', 'job');
  // What the field holds when the year was typed as 26.
  await page.fill('#evt-start-date', '0026-03-20');
  // The job keeps its length in days and in minutes: the 10th to the 12th becomes the 20th to the
  // 22nd, and 09:00–10:30 moved to 15:00 ends at 16:30.
  await page.fill('#evt-start-time', '15:00');
  await page.click('#evt-checklist-fold > summary');
  // The text is still in the input when the job is saved, and no Enter has been pressed. Saving
  // has to pick it up, or the step would be lost without a word.
  await page.fill('#new-subtask-input', '사다리차 예약');
  expect((await save(page))[0]).toMatchObject({
    start_date: '2026-03-20',
    end_date: '2026-03-22',
    start_time: '15:00',
    end_time: '16:30',
    subtasks: [{ text: '사다리차 예약', done: false }],
  });
  await run(page, 'openEventModal', 'job');
  await page.selectOption('#evt-recurrence', 'weekly');
  // The job now starts on 20 March, so an end of the repetition on 1 March lies before it. Such a
  // save is refused with a message.
  await page.fill('#evt-recurrence-until', '2026-03-01');
  await page.click('#btn-save-event');
  await says(page, '반복 종료일은 시작일보다 빠를 수 없습니다.');
});

test('a price in the title is sold once, also when a stage or a follow-up is saved later', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '바다횟집 전면간판 100만원');
  await page.click('#evt-pipeline-fold > summary');
  await page.check('#evt-batch-pipeline');
  // A stage and a follow-up may carry the title with its price. The job is the first row and its
  // stage the second; a new follow-up is read as the first row below.
  const [job, stage] = await save(page);
  await run(page, 'scheduleFollowUpAS', job!.id);
  const [followUp] = await rowsOn(page, 'events');
  for (const { id } of [stage!, followUp!]) {
    await run(page, 'openEventModal', id);
    // Ticking "done" gives the save a real change to store. Reopening a row whose title names a
    // price must not bill it, so a single row with 1,000,000 remains at the end.
    await page.check('#evt-is-done');
    await save(page);
  }
  const sold = (await rowsOn(page, 'events')).filter(({ amount }) => amount);
  expect(sold).toMatchObject([{ id: job!.id, amount: 1_000_000 }]);
});

test("what the money in an employee's title is stays open until it is said, and a deleted price stays away", async () => {
  const page = await openPage();
  const job = anEvent({ title: '24시해장국 폐기물차 25만원 나옴', client_name: '24시해장국' });
  // The row is written past the form, as another device would do it, so its title names a price
  // that no amount field holds. That puts it in the list of jobs whose price is missing from the
  // books.
  await run(page, 'batchUpsertToCloud', 'cal_events', [job]);
  const list = page.locator('#overdue-banner');
  await list.getByText('금액이 장부에 없는 일정 1건').click();
  await list.getByText(job.title!).click();
  await page.fill('#evt-location', '은평구');
  // Changing another field is no answer to what the 250,000 is. The amount stays 0 and the job
  // stays in the list, from which it is opened again right after this.
  expect(await save(page)).toMatchObject([{ amount: 0, location: '은평구' }]);
  await list.getByText(job.title!).click();
  // Pressing "지출" books the sum as a cost. The job then has its money in the ledger and the list
  // disappears.
  await page.click('#evt-title-unpriced :text("지출")');
  expect(await save(page)).toMatchObject([{ amount: 0, expense_amount: 250_000 }]);
  await list.waitFor({ state: 'detached' });

  // The spread keeps the id, so this replaces the same job with a title for a sale of two pieces.
  // The quantity from the title has to reach the item row once the price is billed.
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...job, title: '24시해장국 현수막 2장 3만원' }]);
  const badge = page.locator('.amount-badge');
  await badge.getByText('3만원 · 장부에 없음').click();
  await page.click('#evt-title-unpriced :text("청구")');
  expect(await save(page)).toMatchObject([{ amount: 30_000, quote_data: { items: [{ qty: 2 }] } }]);
  await badge.getByText('미수금').waitFor();

  await page.click('.day-event h3');
  await page.fill('#evt-amount', '');
  // Emptying the price also clears the total in the quote data. A total left behind there could
  // still give the job a price.
  expect(await save(page)).toMatchObject([{ amount: 0, quote_data: { totalAmount: 0 } }]);
  await badge.waitFor({ state: 'detached' });
  await page.click('.day-event h3');
  await page.fill('#evt-location', '은평구');
  // The title still says 30,000, but the user has deleted the price. Another save with an
  // unrelated change must not read it from the title again.
  expect(await save(page)).toMatchObject([{ amount: 0, location: '은평구' }]);
});

test('a job that a colleague deletes while its form is open comes back only when that is wanted', async () => {
  const page = await openPage({ events: [anEvent({ id: 'job', client_name: '하늘카페', amount: 50_000 })] });
  await run(page, 'openEventModal', 'job');
  await page.fill('#evt-location', '은평구');
  // The job is deleted behind the open form, which still holds an unsaved location. A plain save
  // would bring the row back unnoticed, hence the question.
  await run(page, 'quickDeleteEventById', 'job', null, true);
  // The order matters: cancelling leaves the row deleted and the form open, so the same form can
  // then be saved with the other answer.
  for (const [answer, is_deleted] of [
    ['cancel', true],
    ['ok', false],
  ] as const) {
    await page.click('#btn-save-event');
    await page.getByText('삭제된 일정입니다').waitFor();
    await page.click(`#app-confirm-${answer}`);
    await expect.poll(async () => (await rowsOn(page, 'events'))[0]).toMatchObject({ is_deleted });
  }
});

test('a double click on the save button reaches nothing behind the modal', async () => {
  // Eight jobs fill the calendar behind the form, so a stray second click would have something to
  // hit once the form has gone.
  const page = await openPage({ events: Array.from({ length: 8 }, () => anEvent()) });
  await page.click('#btn-new-event');
  await page.fill('#evt-title', '실측');
  await page.dblclick('#btn-save-event');
  expect(await page.isVisible('#event-modal')).toBe(false);
  // Eight seeded jobs and the new one make nine. A tenth would mean that the second click had
  // saved again.
  expect(await rowsOn(page, 'events')).toHaveLength(9);
});

test('a known client fills only the empty fields, and keeps one spelling and one record', async () => {
  const client = aClient({
    location: '마포구',
    contact_phone: '02-111',
    email: 'a@example.com || 음식점',
    memo: '단골',
  });
  const page = await openPage({ clients: [client] });
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '어닝 교체');
  // The phone is typed before the client is chosen. Choosing him fills the empty location from his
  // card but leaves this number alone.
  await page.fill('#evt-phone', '010-222');
  await page.fill('#evt-client', '하늘카페');
  await page.press('#evt-client', 'Tab');
  expect([await page.inputValue('#evt-location'), await page.inputValue('#evt-phone')]).toEqual([
    '마포구',
    '010-222',
  ]);
  // The spelling with a space is recognised as the known client. The job gets the name as it is on
  // the card, and the card list below still holds the one unchanged record.
  await page.fill('#evt-client', '하늘 카페');
  expect(await save(page)).toMatchObject([
    { client_name: '하늘카페', quote_data: { clientBizType: '음식점' } },
  ]);
  expect(await rowsOn(page, 'clients')).toMatchObject([client]);
});

test('a title names the client whom the firm knows, whatever the job costs', async () => {
  const page = await openPage({
    clients: [aClient({ contact_phone: '010-0000-1201', location: '성수동 1' })],
  });
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '하늘카페 간판 실측');
  expect(await page.inputValue('#evt-client')).toBe('하늘카페');
  expect(await page.inputValue('#evt-phone')).toBe('010-0000-1201');
  // A number in the title belongs to the site and goes before the one on the card. Once it is gone
  // from the title, the number of the card comes back.
  await page.fill('#evt-title', '하늘카페 간판 실측 연락처 010-7777-1201');
  expect(await page.inputValue('#evt-phone'), 'of the site').toBe('010-7777-1201');
  await page.fill('#evt-title', '하늘카페 간판 실측');
  expect(await page.inputValue('#evt-phone')).toBe('010-0000-1201');
  // A client deleted by hand counts as a decision, so the next title that names him does not fill
  // him in again.
  await page.fill('#evt-client', '');
  await page.fill('#evt-title', '하늘카페 옆집 간판 실측');
  expect(await page.inputValue('#evt-client'), 'emptied by hand').toBe('');
});

test('a sale for nobody stays one, until its title names a client', async () => {
  const page = await openPage({ clients: [aClient()] });
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '옆집 간판 100만원');
  await page.fill('#evt-client', '');
  const [job] = await save(page);
  expect(job).toMatchObject({ client_name: '', amount: 1_000_000 });
  await run(page, 'openEventModal', job!.id);
  // Opening and saving without a change must not read the title anew and guess a client. The zero
  // balance of the known client below shows that the 1,000,000 was not put on his account.
  expect(await save(page)).toMatchObject([{ client_name: '' }]);
  expect(await run(page, 'computePartySignedBalance', '하늘카페', true)).toBe(0);

  await run(page, 'openEventModal', job!.id);
  // Now the title itself changes and names the client. That is new information, so the empty field
  // may be filled.
  await page.fill('#evt-title', '하늘카페 간판 100만원');
  expect(await page.inputValue('#evt-client')).toBe('하늘카페');
  expect(await save(page)).toMatchObject([{ client_name: '하늘카페' }]);
});

test('a price that is corrected in the title of a stored job is billed, unless another was agreed on', async () => {
  const page = await openPage({ clients: [aClient()] });
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '하늘카페 현수막 2장 6만원');
  const [job] = await save(page);
  await run(page, 'openEventModal', job!.id);
  await page.fill('#evt-title', '하늘카페 현수막 3장 9만원');
  // The stored price came from the title, so a corrected title replaces it along with the
  // quantity: two for 60,000 become three for 90,000.
  expect(await page.inputValue('#evt-amount')).toBe('90,000');
  expect(await save(page)).toMatchObject([{ amount: 90_000, quote_data: { items: [{ qty: 3 }] } }]);

  await run(page, 'openEventModal', job!.id);
  await page.fill('#evt-amount', '80000');
  // The title still says 90,000 and has just gained a word. That is no new price, so the 80,000
  // typed by hand stays.
  await page.fill('#evt-title', '하늘카페 현수막 3장 9만원 급함');
  expect(await save(page)).toMatchObject([{ amount: 80_000 }]);
  await run(page, 'openEventModal', job!.id);
  // The gap between 90,000 in the title and 80,000 in the books is known by now, so opening the
  // job again does not bring it up.
  expect(await page.isVisible('#evt-title-unpriced')).toBe(false);
  await page.fill('#evt-title', '하늘카페 현수막 3장 10만원');
  // 100,000 is a new price, but the agreed one was typed by hand. The form therefore offers to
  // bill it and changes nothing by itself; saved without a press, the job keeps 80,000.
  await page.waitForSelector('#evt-title-unpriced >> text=10만원 청구');
  expect(await save(page)).toMatchObject([{ amount: 80_000 }]);
});

test('what the title says has come in is received, until somebody types another sum', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '하늘카페 현수막 6만원 현금 완납');
  expect(await page.inputValue('#evt-paid-amount')).toBe('60,000');
  expect(await save(page)).toMatchObject([{ amount: 60_000, paid_amount: 60_000, payment_status: 'paid' }]);
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '하늘카페 간판 80만원 입금');
  // The 0 is typed over the sum that the title had filled in. From then on the received amount
  // belongs to the user, while the price still follows the title from 800,000 to 900,000.
  await page.fill('#evt-paid-amount', '0');
  await page.fill('#evt-title', '하늘카페 간판 90만원 입금됨');
  const jobs = await save(page);
  expect(jobs.find(({ amount }) => amount === 900_000)).toMatchObject({ payment_status: 'unpaid' });
});

test('what the corrected title of a stored job says has come in is received, once', async () => {
  const page = await openPage({ clients: [aClient()] });
  // Opens the job, or a new form when the id is undefined, replaces the title and saves. This test
  // has a single event, so the first stored row is that job.
  const retitled = async (id: string | undefined, title: string) => {
    await run(page, 'openEventModal', id);
    await page.fill('#evt-title', title);
    return (await save(page))[0]!;
  };
  const { id } = await retitled(undefined, '하늘카페 간판 청소');
  // The title names two sums: 80,000 is the price and 30,000 the part that has come in.
  expect(await retitled(id, '하늘카페 간판 청소 8만 중 3만 입금')).toMatchObject({
    ...{ amount: 80_000, paid_amount: 30_000 },
  });
  expect(await retitled(id, '하늘카페 간판 청소 8만 완납')).toMatchObject({ payment_status: 'paid' });
  // The payment is taken back outside the form. The next title still contains the word for "paid
  // in full", but the previous one said so too, so it is no news and must not mark the job as paid
  // again.
  await run(page, 'toggleEventPaymentPaid', id);
  expect(await retitled(id, '하늘카페 간판 청소 8만 완납 확인')).toMatchObject({ payment_status: 'unpaid' });
  // A title that calls the job off does not touch the bill. The message tells the user that the
  // 80,000 still stands.
  await retitled(id, '취소 하늘카페 간판 청소 8만');
  await says(page, '청구액 80,000원은 그대로입니다.');
});

test('a price that is not booked is said when the job is saved', async () => {
  // A purchase makes this party known as a seller. A title with its name and a price may thus mean
  // a cost or a sale, so the form fills in the client but does not book the sum.
  const page = await openPage({ events: [aDocument('purchase', 330_000, { party: '(주)대성아크릴' })] });
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '대성아크릴 사무실 현판 55만원');
  expect(await page.inputValue('#evt-client')).toBe('(주)대성아크릴');
  await page.click('#btn-save-event');
  await says(page, '제목의 금액은 장부에 적지 않았습니다.');
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '간판 수리');
  // A price without a client is stored all the same, and the message says under which heading of
  // the ledger it can be found.
  await page.fill('#evt-amount', '300000');
  await page.click('#btn-save-event');
  await says(page, '장부의 [미지정 매출처]에 있습니다.');
  await run(page, 'openEventModal');
  // The title names a price of 600,000 and a deposit of 200,000 without saying that the deposit
  // has come in. The price is booked, and the message says that the other sum is not.
  await page.fill('#evt-title', '하늘카페 간판 60만원 계약금 20만원');
  await page.click('#btn-save-event');
  await says(page, '제목의 다른 금액은 장부에 적지 않았습니다.');
  const begun = (await rowsOn(page, 'events')).find(({ amount }) => amount === 600_000);
  await run(page, 'openEventModal', begun!.id);
  // When the job is opened again, the deposit is offered as received; one press fills in the
  // 200,000.
  await page.click('#evt-title-unpriced >> text=20만원 받음');
  expect(await page.inputValue('#evt-paid-amount')).toBe('200,000');
  await run(page, 'openEventModal');
  // The title begins with a part of a known client's name. The form offers the full name and
  // leaves the choice to the user.
  await page.fill('#evt-title', '하늘 간판 수리 50만원');
  await page.click('#evt-title-known-client >> text=하늘카페');
  expect(await page.inputValue('#evt-client')).toBe('하늘카페');
  // What the press on a cost takes for the seller's name may be the beginning of a known one.
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '대성 아크릴판 외상 175,000');
  await page.click('#evt-title-unpriced >> text=지출');
  await page.click('#evt-title-known-client >> text=(주)대성아크릴');
  expect(await page.inputValue('#evt-client')).toBe('(주)대성아크릴');
  await run(page, 'openEventModal');
  for (const [name, text] of Object.entries({ title: '명함', client: '대성' }))
    await page.fill(`#evt-${name}`, text);
  // The typed client is just the beginning of a known name. The save asks which one is meant, and
  // the answer both replaces the name and completes the save.
  await page.click('#btn-save-event');
  await page.getByRole('button', { name: '(주)대성아크릴', exact: true }).click();
  await expect
    .poll(async () => (await rowsOn(page, 'events')).find(({ title }) => title === '명함')?.client_name)
    .toBe('(주)대성아크릴');
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '하늘카페 2호점 간판 50만원');
  // The known name is followed by words that may mark a different branch. This choice opens a
  // client of its own under the longer name.
  await page.click('text=하늘카페 2호점 (새 거래처)');
  expect(await page.inputValue('#evt-client')).toBe('하늘카페 2호점');
  await run(page, 'openEventModal');
  // A cost with a counterpart that nobody has bought from yet is saved, and the message says what
  // to do if it was a purchase from that party.
  const bought = { title: '갈바판 구입', client: '삼화소재', 'expense-amount': '132000' };
  for (const [name, text] of Object.entries(bought)) await page.fill(`#evt-${name}`, text);
  await page.click('#btn-save-event');
  await says(page, '삼화소재에서 산 것이면');
  await run(page, 'openEventModal');
  for (const [name, text] of Object.entries({ title: '각파이프 외상', client: '대명철물' }))
    await page.fill(`#evt-${name}`, text);
  // The same party check must also work in two steps: the job is stored without any money first,
  // and the cost is added when it is opened again.
  const visit = (await save(page)).find(({ client_name }) => client_name === '대명철물');
  await run(page, 'openEventModal', visit!.id);
  await page.fill('#evt-expense-amount', '88000');
  await page.click('#btn-save-event');
  await says(page, '대명철물에서 산 것이면');
});

test('a name that is more than a known one fills in nothing until the user says whose it is, once', async () => {
  const known = { client_name: '김영희', contact_phone: '010-1000-2000', location: '봉천동 1' };
  const page = await openPage({ clients: [aClient(known)] });
  const form = () => valuesOf(page, 'evt-client', 'evt-phone', 'evt-location', 'evt-amount');
  await run(page, 'openEventModal');
  // Typed letter by letter, the title passes through the exact name of the known client before it
  // goes on. Whatever was filled in on the way has to be gone at the end, while the price stays.
  await page.locator('#evt-title').pressSequentially('김영희(신대방) 화장실 수리 80만원');
  expect(await form()).toEqual(['', '', '', '800,000']);
  // No Enter answers the question.
  await page.click('#btn-save-event');
  await page.waitForSelector('#app-fork-modal');
  // Neither key may settle whose job it is, since a wrong answer would put the bill on another
  // account. No event is stored after both of them.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
  expect(await rowsOn(page, 'events')).toEqual([]);
  // The two buttons can be pressed in turn. The known client brings his phone and address, the new
  // name takes them away again, and the price of 800,000 is untouched by either.
  await page.click('#evt-title-known-client button:has-text("🏢")');
  expect(await form()).toEqual(['김영희', '010-1000-2000', '봉천동 1', '800,000']);
  await page.click('#evt-title-known-client button:has-text("🆕")');
  expect(await form()).toEqual(['김영희(신대방)', '', '', '800,000']);
  await page.click('#evt-title-known-client button:has-text("🏢")');
  expect(await save(page)).toMatchObject([{ client_name: '김영희' }]);
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '김영희(신대방) 도배 30만원');
  // The answer is remembered beyond the form: the same longer name in another title now fills in
  // the known client without a question.
  await expect.poll(form).toEqual(['김영희', '010-1000-2000', '봉천동 1', '300,000']);
  // Not the one whose name it was.
  await page.fill('#evt-title', '김영희2 도배 30만원');
  // Another addition to the name is another person, so the remembered answer does not cover it.
  // The phone and address that were filled in for the known client leave with him.
  expect(await form()).toEqual(['', '', '', '300,000']);
});

test('money from one of two namesakes is asked about once he is chosen, and pays what he owes as the title says', async () => {
  const owed = { amount: 200_000, payment_status: 'unpaid' };
  const page = await openPage({
    events: [
      anEvent({ client_name: '재단법인 대명', ...owed }),
      anEvent({ client_name: '(주)대명', ...owed }),
      anEvent({ id: 'note', title: '대명 잔금 10만원 카드결제' }),
    ],
  });
  await run(page, 'openEventModal', 'note');
  await page.waitForSelector('#evt-title-known-client');
  // Two clients share the short name, and both owe 200,000. Until one is chosen, there is no
  // account that the money could be offered to, so that question stays hidden.
  expect(await page.isVisible('#evt-title-unpriced')).toBe(false);
  await page.click('#evt-title-known-client >> text=재단법인 대명');
  expect(await page.inputValue('#evt-client')).toBe('재단법인 대명');
  // The press opens the collection form with what the title says: the chosen client, 100,000 of
  // the 200,000 that he owes, and the card as the way of payment.
  await page.click('#evt-title-unpriced >> text=밀린 10만원 받음');
  expect(await valuesOf(page, 'erp-v-party', 'erp-v-paid-amount', 'erp-v-pay-method')).toEqual([
    '재단법인 대명',
    '100,000',
    '카드',
  ]);
  await page.click('text=확인 (저장)');
  await page.waitForSelector('#erp-v-party', { state: 'detached' });
  // Nothing else was to be done.
  expect(await page.isChecked('#evt-is-done')).toBe(true);
});

test('a job that moves to another client leaves that one its card, and its site unless the first was a slip', async () => {
  const known = { contact_phone: '02-222', location: '을지로', biz_number: '222-22-22222' };
  const page = await openPage({
    clients: [
      aClient({ client_name: '금강건설', ...known }),
      aClient({ client_name: '미소약국' }),
      aClient({ biz_number: '111-11-11111', location: '마포구' }),
    ],
  });
  const cardOf = async (name: string) =>
    (await rowsOn(page, 'clients')).find(({ client_name }) => client_name === name);
  await run(page, 'openEventModal');
  const fields = { title: '어닝 교체', client: '하늘카페' };
  for (const [name, text] of Object.entries(fields)) await page.fill(`#evt-${name}`, text);
  // Leaving the field takes over the card of the client, which brings the location. The phone
  // typed afterwards is new and goes both to the job and to the card.
  await page.press('#evt-client', 'Tab');
  await page.fill('#evt-phone', '010-111');
  const [job] = await save(page);
  expect([job!.location, (await cardOf('하늘카페'))!.contact_phone]).toEqual(['마포구', '010-111']);

  await run(page, 'openEventModal', job!.id);
  // A half-typed name that fits another client, corrected back before leaving the field, must not
  // leave that client's data behind. The business number is still the one of the first client.
  await page.fill('#evt-client', '금강');
  await page.fill('#evt-client', '하늘카페');
  await page.press('#evt-client', 'Tab');
  expect(await page.inputValue('#evt-client-bizno')).toBe('111-11-11111');
  // Opens the job, changes the client, saves and answers the question about the site with the
  // given button. It returns the first stored event, which is the sole one here.
  const giveTo = async (client: string, answer: string) => {
    await run(page, 'openEventModal', job!.id);
    await page.fill('#evt-client', client);
    await page.click('#btn-save-event');
    await page.locator('#app-fork-modal').getByRole('button', { name: answer }).click();
    await page.waitForSelector('#event-modal', { state: 'hidden' });
    return (await rowsOn(page, 'events'))[0];
  };
  const typed = { contact_phone: '010-111' };
  // After "picked the wrong one", the location that came from the first client's card goes, and
  // the new client has none to put there. The typed phone was meant for the right client, so it
  // moves to his card and leaves the first one.
  expect(await giveTo('미소약국', '잘못 골랐음')).toMatchObject({ ...typed, location: '' });
  expect(await cardOf('미소약국')).toMatchObject(typed);
  expect(await cardOf('하늘카페')).toMatchObject({ contact_phone: '', location: '마포구' });

  const paper = { quote_data: { clientBizNo: '222-22-22222' } };
  // After "the site stays", the job keeps its typed phone, but neither card changes: the new
  // client holds on to 02-222, and the previous one keeps his number. The quote data takes the
  // business number of the new client.
  expect(await giveTo('금강건설', '현장은 그대로')).toMatchObject({ ...typed, ...paper });
  expect(await cardOf('금강건설')).toMatchObject(known);
  expect(await cardOf('미소약국')).toMatchObject(typed);
});

test('a client whose name was misspelt leaves no card behind', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '행복카페 메뉴판 7만원');
  const [job] = await save(page);
  // The client's card was created by the first save under the misspelt name. Once the job is
  // renamed, nothing else uses that card.
  await run(page, 'openEventModal', job!.id);
  await page.fill('#evt-client', '행복한카페');
  await save(page);
  const names = async () => (await rowsOn(page, 'clients')).map(({ client_name }) => client_name);
  // The list is polled because the old card may disappear after the form has closed. One card
  // under the corrected name has to remain.
  await expect.poll(names).toEqual(['행복한카페']);
});

test('a job that is given to another client says when its price has the VAT of the former one', async () => {
  // The first client has a business number and the second has none. In this test that decides
  // whether 10% VAT is added to the 150,000 of the title, giving 165,000.
  const clients = [aClient({ biz_number: '111-11-11111' }), aClient({ client_name: '미소약국' })];
  const page = await openPage({ clients });
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '하늘카페 문짝 수리 15만원');
  const [job] = await save(page);
  // The job goes to the client without a number and back again, so the button is tested in both
  // directions: 165,000 to 150,000, then 150,000 to 165,000.
  for (const [client, amount] of [
    ['미소약국', '150,000'],
    ['하늘카페', '165,000'],
  ] as const) {
    await run(page, 'openEventModal', job!.id);
    // The stored price must still be the one of the other client; otherwise the check after the
    // press would prove nothing.
    expect(await page.inputValue('#evt-amount')).not.toBe(amount);
    await page.fill('#evt-client', client);
    await page.click('#evt-vat-of-former-client button');
    expect(await page.inputValue('#evt-amount')).toBe(amount);
    await save(page);
  }
});

test('Tab leads past what is folded to the save button; what is written or wrong in there is shown', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '어닝 교체');
  const focused = () => page.evaluate(() => document.activeElement!.id);
  let tabs = 0;
  // Counts the presses from the title to the save button. The upper limit below keeps fields
  // inside closed folds from creeping into the path.
  for (; (await focused()) !== 'btn-save-event'; tabs++) await page.keyboard.press('Tab');
  expect(tabs).toBeLessThanOrEqual(20);

  expect(await page.isVisible('#new-subtask-input')).toBe(false);
  // A step that arrives from elsewhere opens the fold, so the user sees what was added. The
  // heading counts it as 0 of 1 done.
  await run(page, 'addSubtaskQuick', '철거');
  await page.waitForSelector('#new-subtask-input');
  await page.locator('#evt-checklist-fold > summary', { hasText: '체크리스트 0/1' }).waitFor();

  await run(page, 'addQuoteItemRow', '어닝');
  // The price field holds a sum and not a number. The fold is closed over it before saving, so the
  // refused save has to open the fold again to put the focus on the field.
  await page.fill('.q-inp-price', '10000+5000');
  await page.click('#quote-panel-box > summary');
  await page.click('#btn-save-event');
  await page.waitForSelector('.q-inp-price:focus');
});

test('on a phone a job opens with its call, way, notes and photos, and is saved above the keyboard', async () => {
  const job = anEvent({ contact_phone: '010-0000-1201', location: '마포구', description: '후문으로' });
  const page = await openPage({
    phone: true,
    events: [{ ...job, image_data: 'https://files.test/site.jpg' }],
  });
  await run(page, 'openEventModal', job.id);
  // Measures the lower edge of the first match inside the form, in pixels of the window. A call
  // after the page has changed measures afresh.
  const bottomOf = async (selector: string) => {
    const box = await page.locator(`#event-modal ${selector}`).first().boundingBox();
    return box!.y + box!.height;
  };
  // This is the upper edge of the save button. What a worker needs on site has to end above it, so
  // that it is visible without scrolling.
  const save = (await page.locator('#btn-save-event').boundingBox())!.y;
  for (const needed of ['[href^="tel:"]', '[href*="map"]', '#evt-desc', '.image-strip'])
    expect(await bottomOf(needed), needed).toBeLessThan(save);

  // A browser that lays the page out behind the keyboard.
  await page.tap('#evt-desc');
  await page.evaluate(() => {
    // The test browser has no on-screen keyboard. The height of the visual viewport is overridden
    // and a resize is sent, which is how a page hears that a keyboard has covered its lower part.
    Object.defineProperty(visualViewport, 'height', { value: 420 });
    visualViewport!.dispatchEvent(new Event('resize'));
  });
  await expect.poll(() => bottomOf('#btn-save-event')).toBeLessThan(420);
  expect(await bottomOf('#evt-desc')).toBeLessThan(await bottomOf('#btn-save-event'));
});

test('a refused save keeps the form; a viewer may save it as a personal event', async () => {
  const page = await openPage({ role: 'viewer' });
  // The shortcut opens the form. The first save fails for want of a title and the second because
  // of the viewer's role, and the form stays open both times.
  await page.keyboard.press('Alt+KeyN');
  await page.click('#btn-save-event');
  await page.fill('#evt-title', '치과');
  await page.click('#btn-save-event');
  // The shortcut is pressed again while the form is open. It must not start another event: the
  // title is still there when the job is saved below without being typed again.
  await page.keyboard.press('Alt+KeyN');
  expect(await toastsOn(page)).toEqual([
    '일정 제목을 입력해 주세요.',
    expect.stringContaining('뷰어(Viewer) 권한은'),
  ]);
  // A personal event belongs to the viewer himself and does not fall under the refusal, so the
  // same form can be saved once the scope is changed.
  await page.selectOption('#evt-scope', 'personal');
  expect(await save(page)).toMatchObject([{ title: '치과', scope: 'personal', owner_name: '최손님' }]);
});

test('without the finance right the money is neither shown nor changed', async () => {
  // The stored cost of 7,000 and the quote row of 550,000 do not fit together on purpose. If a
  // save without the finance right worked the amounts out anew, the row would come back different.
  const money = { amount: 0, paid_amount: 0, expense_amount: 7000, payment_status: 'none' };
  const items = [{ name: '채널', qty: 1, unitPrice: 550_000 }];
  const job = anEvent({ ...money, category: '옛 분류', quote_data: { items, files: [], memo: '' } });
  const page = await openPage({ events: [job], role: 'staff' });
  await page.click('.day-event h3');
  await page.waitForSelector('#finance-locked-banner');
  expect(
    await page.locator('#quote-panel-box, #ledger-panel-box, .day-event-quote, .amount-badge').count(),
  ).toBe(0);
  await page.fill('#evt-location', '은평구');
  expect(await save(page)).toMatchObject([
    { ...money, category: '옛 분류', location: '은평구', quote_data: { items } },
  ]);
  await page.click('.day-event h3');
  // The job has a cost, and the new date lies in the next month. The message says that this move
  // is kept for the owner and administrators, and the stored date stays as it was.
  await page.fill('#evt-start-date', '2026-04-10');
  await page.click('#btn-save-event');
  await says(page, '대표/관리자만 다른 달로 옮길 수 있습니다');
  expect(await rowsOn(page, 'events')).toMatchObject([{ start_date: TODAY }]);
});

test('cancelling changes nothing, and saving keeps what a colleague changed meanwhile', async () => {
  const job = anEvent({
    amount: 100_000,
    payment_status: 'unpaid',
    subtasks: [{ text: '철거', done: false }],
  });
  const page = await openPage({ events: [job] });
  await run(page, 'openEventModal', job.id);
  await page.click('#evt-checklist-fold > summary');
  // The tick is made in the form alone. After cancelling and opening the job again it must be
  // gone, which the last check shows with `done: false`.
  await page.check('.evt-step input');
  await page.click('#event-modal button:has-text("취소")');
  await run(page, 'openEventModal', job.id);
  await page.fill('#evt-title', '새 제목');
  // The payment is booked past the open form, which has an unsaved title by then. The wait below
  // makes sure that the form has noticed it before the save.
  await run(page, 'toggleEventPaymentPaid', job.id);
  await page.locator('#evt-ledger-live-summary', { hasText: '바뀌었습니다(입금 100,000원)' }).waitFor();
  // The save joins both sides: the title comes from the form, while status, sum and day of the
  // payment come from the other change.
  expect(await save(page)).toMatchObject([
    {
      title: '새 제목',
      payment_status: 'paid',
      paid_amount: 100_000,
      paid_at: TODAY,
      subtasks: [{ done: false }],
    },
  ]);
});

test('who marks a job as paid hears what is open of a price that a colleague has raised meanwhile', async () => {
  const job = anEvent({ client_name: '하늘카페', amount: 200_000, payment_status: 'unpaid' });
  const page = await openPage({ events: [job] });
  await run(page, 'openEventModal', job.id);
  // Choosing "paid" fills in 200,000, the price that the form knows. The price then rises to
  // 250,000 elsewhere, and this sum must not grow with it, since nobody has said that 50,000 more
  // came in.
  await page.selectOption('#evt-payment-status', 'paid');
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...job, amount: 250_000 }]);
  // The preview of the statement also needs the current price, so the change is reported there
  // already, before the job is saved.
  await run(page, 'openTransactionStatementPreview');
  await says(page, '청구액이 250,000원으로 바뀌었습니다');
  await run(page, 'closeInAppPrintableViewer');
  expect(await save(page)).toMatchObject([{ amount: 250_000, paid_amount: 200_000 }]);
  await says(page, '50,000원은 미수금으로 남았습니다');
});

test('the form behind the quote centre shows what was saved there, with what was typed before', async () => {
  const quote_data = { items: [{ name: '간판', qty: 1, unitPrice: 850_000 }] } as unknown as QuoteData;
  const page = await openPage({
    events: [anEvent({ id: 'job', client_name: '하늘카페', amount: 850_000, quote_data })],
  });
  await run(page, 'openEventModal', 'job');
  // The note is typed and not saved when the quote centre opens over the form. It has to survive
  // the refresh that follows the save over there.
  await page.fill('#evt-desc', '뒷문 열쇠');
  await run(page, 'openQuoteStatementManagerModal', '', 'job');
  await page.fill('.qsm-inp-price', '900000');
  await run(page, 'saveQsmStudioToCalendar');
  await page.click('#quote-statement-manager-modal .modal-close');
  // The form shows the new price without being opened again. If it kept 850,000, the next save
  // would undo the quote.
  expect(await page.inputValue('#evt-amount')).toBe('900,000');
  expect(await page.inputValue('#evt-desc')).toBe('뒷문 열쇠');
  expect(await save(page)).toMatchObject([{ amount: 900_000, description: '뒷문 열쇠' }]);
});

test('edits from both sides meet: photos, ticks and notes are kept, and a raised price is no longer paid in full', async () => {
  const job = anEvent({
    amount: 100_000,
    payment_status: 'unpaid',
    subtasks: [{ text: '철거', done: false }],
  });
  const page = await openPage({ events: [job] });
  await run(page, 'openEventModal', job.id);
  // The form raises the price to 150,000 while the stored job still costs 100,000. The payment
  // booked further down therefore covers the old price, and the merged job is paid in part.
  await page.fill('#evt-amount', '150000');
  await run(page, 'addSubtaskQuick', '청소');
  await page.fill('#evt-desc', '열쇠는 옆 가게');
  // `pendingEventImages` is bound to the images of the draft, so the assignment adds a photo as if
  // the user had attached it.
  await page.evaluate("pendingEventImages = ['https://files.test/office.jpg']");
  await run(page, 'batchUpsertToCloud', 'cal_events', [
    { ...job, image_data: 'https://files.test/site.jpg', description: '실측 3,000 × 900' },
  ]);
  // The tick is set on the stored step, whereas the form knows that step as open and has added a
  // second one. The merge has to keep the tick and the addition.
  await run(page, 'toggleEventSubtaskDirect', job.id, 0);
  await run(page, 'toggleEventPaymentPaid', job.id);
  // Lists are united, with the photo from the form first. Both sides wrote a description where
  // there was none, so neither text is dropped: they are joined by an empty line, the one from the
  // form on top.
  expect(await save(page)).toMatchObject([
    {
      amount: 150_000,
      paid_amount: 100_000,
      payment_status: 'partial',
      subtasks: [
        { text: '철거', done: true },
        { text: '청소', done: false },
      ],
      image_data: '["https://files.test/office.jpg","https://files.test/site.jpg"]',
      description: '열쇠는 옆 가게\n\n실측 3,000 × 900',
    },
  ]);
});

test('a save waits for the files that are still being read', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '실측');
  // The reading of the files is started and not awaited, and two saves follow at once. One event
  // with both files shows that the saves waited for the reading and that the second stored no
  // copy.
  await page.evaluate(`
    processAndAttachQuoteFiles(['a.pdf', 'b.pdf'].map((name) => new File(['%PDF'], name)));
    Promise.all([saveEventFromModal(), saveEventFromModal()])`);
  expect(await rowsOn(page, 'events')).toMatchObject([
    { quote_data: { files: [{ name: 'a.pdf' }, { name: 'b.pdf' }] } },
  ]);
});

test('the open event does not follow into another workspace', async () => {
  const job = anEvent();
  const page = await openPage({ events: [job] });
  await run(page, 'openEventModal', job.id);
  // The form still holds an event of the first workspace at this moment. Left open, it could save
  // that event into the other one.
  await run(page, 'applyWorkspaceSwitch', 'other-firm', '다른 회사', '', '김대표');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
});

/**
 * Describes one paste or drop: the field it lands on, the names of its files and the plain text it
 * carries. Files and text may come together, as from a spreadsheet.
 */
interface Delivery {
  by: 'paste' | 'drop';
  on: string;
  files?: string[];
  text?: string;
}

/**
 * Builds the files inside the page and sends a synthetic paste or drop to the field. The result is
 * that of `dispatchEvent`: false when a handler has cancelled the event, true when the browser's
 * own handling was left to go on.
 */
const deliver = (page: Page, { on, ...delivery }: Delivery) =>
  page.locator(on).evaluate(async (target, { by, files = [], text }) => {
    const canvas = new OffscreenCanvas(8, 8);
    // The context itself is not used, but a browser can refuse to encode an offscreen canvas that
    // has none.
    canvas.getContext('2d');
    const picture = await canvas.convertToBlob();
    const data = new DataTransfer();
    if (text) data.setData('text/plain', text);
    for (const name of files) {
      // A .jpg is no readable picture here.
      const type = { png: 'image/png', jpg: 'image/jpeg' }[name.slice(-3)] ?? 'application/pdf';
      data.items.add(new File([type === 'image/png' ? picture : '%PDF'], name, { type }));
    }
    // One set of options serves both events: a clipboard event reads `clipboardData`, a drag event
    // reads `dataTransfer`, and the entry that does not concern it is ignored.
    const options = { bubbles: true, cancelable: true, clipboardData: data, dataTransfer: data };
    return target.dispatchEvent(
      by === 'paste' ? new ClipboardEvent(by, options) : new DragEvent(by, options),
    );
  }, delivery);

/**
 * Name, quantity and unit price divided by tabs, the way a spreadsheet puts a copied row on the
 * clipboard.
 */
const ROW = '채널간판\t2\t850,000';
/**
 * In the cases below, pasted pictures become photos, unless the title speaks of a quote. Then they
 * are its files, with numbered names for readable pictures. PDFs go to the quote files. A picture
 * that comes with a table is kept as a file beside the row that is read. A table alone in the
 * description stays text, and what is dropped on the quote memo goes to the quote under its own
 * name.
 */
const DELIVERIES: [title: string, Delivery, { photos: number; files: string[]; rows: number }][] = [
  ['시공', { by: 'paste', on: '#evt-desc', files: ['a.png'] }, { photos: 1, files: [], rows: 0 }],
  [
    '견적 방문',
    { by: 'paste', on: '#evt-desc', files: ['a.png'] },
    { photos: 0, files: ['견적_이미지_1.jpg'], rows: 0 },
  ],
  [
    '시공',
    { by: 'paste', on: '#evt-desc', files: ['a.png', 'b.png', 'c.png'] },
    { photos: 3, files: [], rows: 0 },
  ],
  [
    '견적 방문',
    { by: 'paste', on: '#evt-desc', files: ['a.png', 'b.png', 'c.jpg'] },
    { photos: 0, files: ['견적_이미지_1.jpg', '견적_이미지_2.jpg', 'c.jpg'], rows: 0 },
  ],
  [
    '시공',
    { by: 'paste', on: '#evt-desc', files: ['a.png', 'b.pdf', 'c.png'] },
    { photos: 2, files: ['b.pdf'], rows: 0 },
  ],
  [
    '시공',
    { by: 'paste', on: '#evt-desc', files: ['a.png'], text: ROW },
    { photos: 0, files: ['엑셀_견적표_1.jpg'], rows: 1 },
  ],
  ['시공', { by: 'paste', on: '#evt-quote-memo', text: ROW }, { photos: 0, files: [], rows: 1 }],
  ['시공', { by: 'paste', on: '#evt-desc', text: ROW }, { photos: 0, files: [], rows: 0 }],
  [
    '시공',
    { by: 'drop', on: '#evt-desc', files: ['a.png', 'b.pdf', 'c.png'] },
    { photos: 2, files: ['b.pdf'], rows: 0 },
  ],
  [
    '시공',
    { by: 'drop', on: '#evt-quote-memo', files: ['a.png', 'b.pdf'] },
    { photos: 0, files: ['a.png', 'b.pdf'], rows: 0 },
  ],
];

test('pasted and dropped things go to the photos or to the quote', async () => {
  const page = await openPage();
  const attached = () =>
    page.evaluate(
      '({ photos: pendingEventImages.length, files: pendingQuoteFiles.map((file) => file.name), rows: pendingQuoteItems.length })',
    );
  for (const [title, delivery, expected] of DELIVERIES) {
    await run(page, 'openEventModal');
    // A neutral category leaves the title as the sign of whether the job is about a quote.
    await page.selectOption('#evt-category', '기타');
    await page.fill('#evt-title', title);
    const isLeftToField = await deliver(page, delivery);
    // In the description the pasted text must still arrive as text, so the event is not cancelled
    // there. In the quote memo it is, or the table would stand in the memo as well as in the rows.
    if (delivery.text) expect(isLeftToField, 'a table in the field too').toBe(delivery.on === '#evt-desc');
    // Files are read after the event has returned, so the counts are polled. Opening the form anew
    // in each round makes them start from nothing.
    await expect.poll(attached, { message: JSON.stringify(delivery) }).toEqual(expected);
  }
});

test('the colour follows the kind of work, also from a typed tag, until one is picked by hand', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  const shown = async () => [await page.inputValue('#evt-category'), await page.inputValue('#evt-color')];
  // The short tag "[시공]" is enough to find the full category "시공/설치" and its colour.
  await page.fill('#evt-title', '[시공] 하늘카페 간판');
  expect(await shown()).toEqual(['시공/설치', '#10b981']);
  await page.fill('#evt-title', '[A/S] 하늘카페 간판');
  expect(await shown()).toEqual(['A/S·점검', '#ef4444']);
  await page.selectOption('#evt-category', '출력/제작');
  expect(await shown()).toEqual(['출력/제작', '#f59e0b']);
  await page.fill('#evt-title', '[출력/제작] 하늘카페 간판');
  // The colour is now picked by hand. The next change of category still takes effect, but the
  // colour no longer follows it.
  await page.fill('#evt-color', '#123456');
  await page.selectOption('#evt-category', '디자인/시안');
  expect(await shown()).toEqual(['디자인/시안', '#123456']);
});

test('a message becomes an event of the day and time that it names', async () => {
  // The first line becomes the title. "Tomorrow" counts from the day the message was written, 9
  // March, and so means today. Two o'clock without a half of the day is taken as 14:00, and the
  // event lasts one hour.
  const content = '사장님\n내일 2시에 하늘카페 실측 부탁드려요';
  // Written yesterday, and read today.
  const created_at = '2026-03-09T09:00:00+09:00';
  const page = await openPage({ memos: [{ id: 'm', scope: 'chat', content, created_at }] });
  await run(page, 'convertMemoToEvent', 'm');
  expect(await save(page)).toMatchObject([
    { title: '사장님', start_date: TODAY, all_day: false, start_time: '14:00', end_time: '15:00' },
  ]);
});

test('a post-it becomes the start of a new event', async () => {
  // The emoji takes the 45th and 46th UTF-16 units of the first line. The title ends before it
  // with 44 characters, so no half of the emoji is left over, and the description keeps the full
  // text.
  const content = `${'가'.repeat(44)}😀 끝\n둘째 줄`;
  const page = await openPage({ memos: [{ id: 'm', scope: 'work', content }] });
  await run(page, 'convertMemoToEvent', 'm');
  expect(await save(page)).toMatchObject([{ title: '가'.repeat(44), description: content }]);

  // Not in the place of one that is being typed, unless the user says so.
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '쓰다 만 일정');
  // The call is not awaited here, because it stays pending until the question is answered.
  // Awaiting it before the click would block the test.
  const converting = run(page, 'convertMemoToEvent', 'm');
  await page.click('#app-confirm-cancel');
  await converting;
  expect(await page.inputValue('#evt-title')).toBe('쓰다 만 일정');
});

test('the work items editor changes the tags, the categories and the month bar', async () => {
  const page = await openPage({
    storage: { zodaz_work_items: '[{"id":"a","name":"상담","color":"#112233"}]' },
  });
  await run(page, 'openEventModal');
  await page.click('#btn-work-items-menu');
  await page.click('text=업무항목 추가·변경');
  // A single work item is stored, so deleting it is refused; without any, there would be no tag or
  // category to choose.
  await page.click('#work-items-list [title="삭제"]');
  expect(await toastsOn(page)).toEqual(['최소 1개의 업무항목은 유지해야 합니다.']);
  await page.fill('#new-wi-name', '수업');
  await page.press('#new-wi-name', 'Enter');
  const names = page.locator('#work-items-list .work-item-name');
  // A blank name is not accepted: the new item keeps its name, as the tags show at the end. The
  // other item is renamed and then changes places with it.
  await names.nth(1).fill(' ');
  await names.nth(0).fill('방문');
  await page.locator('#work-items-list [title="위로"]').nth(1).click();
  await expect.poll(() => page.locator('.evt-tag').allTextContents()).toEqual(['📌 [수업]', '📌 [방문]']);
  const pills = page.locator('.stat-pill.work-item');
  await expect.poll(() => pills.allTextContents()).toEqual(['📌 수업 0', '📌 방문 0']);
});

test('a new job is on the day that its title names, which leaves the title', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '내일 3시 간판 설치');
  expect(await page.inputValue('#evt-start-date')).toBe('2026-03-11');
  // With today as 10 March, "tomorrow" has moved the start to the 11th. This button takes that
  // back for those who did not mean the date.
  await page.click('#evt-title-when >> text=오늘로 두기');
  expect(await page.inputValue('#evt-start-date')).toBe('2026-03-10');

  await run(page, 'openEventModal');
  await page.fill('#evt-title', '[시공/설치] 모레 간판 설치');
  await save(page);
  expect(await rowsOn(page, 'events')).toMatchObject([
    { title: '[시공/설치] 간판 설치', start_date: '2026-03-12', end_date: '2026-03-12' },
  ]);
});

test('a new title’s time is that of the job, and another day than that of the form is offered, until some are chosen', async () => {
  const page = await openPage();
  // The form is opened on a chosen day, the 9th, which is not today. A day in the title is
  // therefore only offered here and does not replace the chosen one.
  await run(page, 'openEventModal', null, '2026-03-09');
  const values = () =>
    Promise.all(['title', 'start-date', 'start-time', 'end-time'].map((id) => page.inputValue(`#evt-${id}`)));
  // The usual times are read before anything is typed, to check later that they return when the
  // time is taken out of the title.
  const usual = (await values()).slice(2);
  await page.fill('#evt-title', '카페 실측 오전 11시');
  expect((await values()).slice(2)).toEqual(['11:00', '12:00']);
  await page.fill('#evt-title', '카페 실측');
  expect((await values()).slice(2)).toEqual(usual);
  await page.fill('#evt-title', '[시공/설치] 내일 3시 간판 설치');
  await page.click('#evt-title-when >> text=이 일시로 잡기');
  // "Tomorrow" is counted from today, the 10th, and not from the day of the form, which would give
  // the 10th. Three o'clock becomes 15:00 with an hour's length, and the words leave the title.
  const taken = ['[시공/설치] 간판 설치', '2026-03-11', '15:00', '16:00'];
  expect(await values()).toEqual(taken);
  // Day and time have been chosen by now. Another title with other ones neither changes them nor
  // brings up a new offer.
  await page.fill('#evt-title', '모레 5시 간판 설치');
  await page.waitForFunction(() => !document.querySelector('#evt-title-when'));
  expect((await values()).slice(1)).toEqual(taken.slice(1));
});

test('a cash receipt that the title names is noted with one tap, and tells that the price has come in', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '새봄약국 현수막 11만원 현금영수증 발행');
  // The title says that a cash receipt was issued. One press records the proof, and since such a
  // receipt goes with money received, the job is stored as paid without a word about payment.
  await page.click('#evt-title-proof >> text=발행함');
  await page.waitForFunction(() => !document.querySelector('#evt-title-proof'));
  await save(page);
  expect((await rowsOn(page, 'events'))[0]).toMatchObject({
    tax_invoice_status: 'cash_receipt',
    payment_status: 'paid',
  });
});

test('a visit is settled by its title once its price is known, or says that it is not', async () => {
  // The ids double as the last word of the titles below. The first says that a transfer was
  // received; the second says "collected on site", which the form does not take as settled.
  const visits = ['이체받음', '현장수금'].map((id) =>
    anEvent({ id, title: '주방 누수', client_name: '김영희' }),
  );
  const page = await openPage({ events: visits });
  for (const { id } of visits) {
    await run(page, 'openEventModal', id);
    await page.fill('#evt-title', `주방 누수 18만 ${id}`);
    await save(page);
  }
  const [paid, open] = await rowsOn(page, 'events');
  expect(paid).toMatchObject({ amount: 180_000, paid_amount: 180_000, payment_status: 'paid' });
  // For the second visit neither the price nor a payment is booked, although the title names
  // 180,000, and the message says so.
  expect(open).toMatchObject({ amount: 0, payment_status: 'none' });
  await says(page, '제목의 금액은 장부에 적지 않았습니다');
});

test('a payment that has its own voucher is no new sale once its client owes nothing any more', async () => {
  const job = { title: '칸막이 철거', client_name: '미래학원', amount: 900_000, payment_status: 'unpaid' };
  const page = await openPage({
    events: [anEvent(job), anEvent({ id: 'note', title: '미래학원 철거 끝 90만 받아옴' })],
  });
  await run(page, 'openEventModal', 'note');
  // The sum in the title fits the open 900,000 of the client, so it is offered as payment of that
  // debt. The voucher then settles it, and the client owes nothing.
  await page.click('#evt-title-unpriced >> text=/^밀린/');
  await run(page, 'saveErpVoucher');
  await page.locator('#evt-title-unpriced').waitFor({ state: 'detached' });
  await save(page);
  // With the debt gone, the 900,000 in the title could look like a new sale. Opening and saving
  // the note once more must not bill it: the finished job stays the sole row with a price.
  await run(page, 'openEventModal', 'note');
  await page.fill('#evt-desc', '열쇠 돌려줌');
  const sales = (await save(page)).filter(({ amount }) => amount);
  expect(sales).toMatchObject([{ title: '칸막이 철거', paid_amount: 900_000 }]);
});

test.each([
  ['that waits', 400_000, 0],
  ['that has paid a bill', 300_000, 100_000],
])('a deposit %s is given back, and no bill gets smaller', async (_, received, owed) => {
  const page = await openPage({
    events: booksOf(aDocument('sales', 300_000), aDocument('collection', received)),
  });
  await run(page, 'openEventModal');
  await page.fill('#evt-title', `${PARTY} 선금 10만원 환불`);
  await page.click('#evt-title-less-owed >> text=100,000원 지급');
  await run(page, 'saveErpVoucher');
  expect(await run(page, 'computePartySignedBalance', PARTY, true)).toBe(owed);
  // The one amount in the books is still the bill of 300,000. The refund is neither a negative
  // sale nor a cut in that price.
  expect((await rowsOn(page, 'events')).map(({ amount }) => amount).filter(Boolean)).toEqual([300_000]);
});

test('a payment that the words and the books agree on is booked without a question, and one that is chosen makes no second line', async () => {
  const owed = { title: '간판', payment_status: 'unpaid' };
  const page = await openPage({
    events: [
      anEvent({ ...owed, client_name: '서울식당', amount: 700_000 }),
      anEvent({ ...owed, client_name: '해동상회', amount: 900_000 }),
    ],
  });
  const enter = async (title: string) => {
    await run(page, 'openEventModal');
    await page.fill('#evt-title', title);
  };
  await enter('서울식당 잔금 70만원 받음');
  // The words speak of a rest, and 700,000 is exactly what is owed. The form announces what saving
  // will book, so the save needs no press and no question.
  await page.waitForSelector('#evt-title-unpriced >> text=저장하면: 서울식당 수금 700,000원 → 남은 미수 0원');
  await save(page);
  await enter('안녕하세요 해동상회입니다 40만원 이체했습니다 확인 부탁드려요');
  await page.click('#evt-title-unpriced >> text=밀린 40만원 받음');
  // A greeting is nothing that was paid for.
  expect(await page.inputValue('#erp-v-memo')).toBe('');
  await run(page, 'saveErpVoucher');
  // The voucher holds all that the title said. The event form closes by itself without storing an
  // event, which would be a second line for the same money.
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  // 500,000 is still owed after the 400,000. The title says that just 100,000 of it came, so a
  // part payment is announced and booked by the save as well.
  await enter('해동상회 10만원만 받음');
  await page.waitForSelector('#evt-title-unpriced >> text=저장하면: 해동상회 수금 100,000원');
  await save(page);
  await enter('서울식당 간판 반품 10만원 돌려줌');
  await page.click('#evt-title-less-owed >> text=반품 100,000원');
  // Goods that came back are entered as a sale with a negative total, so the sum is −100,000. The
  // form is closed unsaved, as this test checks only how it is filled in.
  expect(await valuesOf(page, 'erp-v-party', 'erp-v-total-sum')).toEqual(['서울식당', '-100,000']);
  await run(page, 'closeModal', 'erp-voucher-modal');
  await enter('해동상회 간판 취소');
  await page.waitForSelector('#evt-title-less-owed >> text=취소된 일이면 [해동상회]에 청구한 거래를 열어');
  // What was taken off a bill is neither money that came nor a sale.
  await enter('해동상회 5만원 깎아줌');
  expect(await page.locator('#evt-title-unpriced').count()).toBe(0);
  // A discount is made on the bill itself, so the press opens the sale of 900,000 for editing and
  // books nothing on its own.
  await page.click('#evt-title-less-owed >> text=간판 900,000원');
  expect(await valuesOf(page, 'erp-v-party', 'erp-v-total-sum')).toEqual(['해동상회', '900,000']);
  await run(page, 'closeModal', 'erp-voucher-modal');
  await enter('해동상회 40만원 대손');
  await page.click('#evt-title-less-owed >> text=400,000원 대손');
  expect(await valuesOf(page, 'erp-v-paid-amount', 'erp-v-ledger-book')).toEqual(['400,000', '대손']);
  await run(page, 'closeModal', 'erp-voucher-modal');
  await page.click('#evt-title-less-owed >> text=이미 반영함');
  await page.locator('#evt-title-less-owed').waitFor({ state: 'detached' });
  // The two seeded sales are left out by their title. Sorting by the received sum makes the check
  // independent of the order in which the rows are stored.
  const added = (await rowsOn(page, 'events'))
    .filter(({ title }) => title !== '간판')
    .sort((one, other) => Number(other.paid_amount) - Number(one.paid_amount));
  // Three collections and nothing else: the return, the cancellation, the discount and the
  // write-off were looked at but not saved, so they leave no row.
  expect(added).toMatchObject([
    { client_name: '서울식당', paid_amount: 700_000, quote_data: { isCollectionVoucher: true } },
    { client_name: '해동상회', paid_amount: 400_000, quote_data: { isCollectionVoucher: true } },
    { client_name: '해동상회', paid_amount: 100_000, quote_data: { isCollectionVoucher: true } },
  ]);
});

test('money for what is in the books is asked about until its own form has been saved', async () => {
  const job = { title: '간판', client_name: '하늘카페', amount: 1_200_000, payment_status: 'unpaid' };
  const note = { id: 'note', title: '하늘카페 78만원 현금 받음', client_name: '하늘카페' };
  const page = await openPage({ clients: [aClient()], events: [anEvent(job), anEvent(note)] });
  await run(page, 'openEventModal', 'note');
  const choose = () => page.click('#evt-title-unpriced >> text=/^밀린/');
  await choose();
  // Closing the voucher without saving is no answer. The offer has to be there still, which the
  // second press proves.
  await run(page, 'closeModal', 'erp-voucher-modal');
  await choose();
  await run(page, 'saveErpVoucher');
  await page.locator('#evt-title-unpriced').waitFor({ state: 'detached' });
  expect((await rowsOn(page, 'events')).filter((row) => !row.amount && row.paid_amount)).toMatchObject([
    { client_name: '하늘카페', paid_amount: 780_000 },
  ]);
  // Nothing is lost by closing the form, and the answer holds.
  await page.click('#event-modal .modal-close');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  await run(page, 'openEventModal', 'note');
  expect(await page.locator('#evt-title-unpriced').count()).toBe(0);
});

test('a job that takes all day offers no alert before its start, and says why', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  const fold = page.locator('#evt-alert-fold');
  await fold.getByText('알림 1개').click();
  // An alert is counted back from the start time, and a job of the whole day has none. The choices
  // disappear from the form and a line gives the reason.
  await page.check('#evt-all-day');
  await fold.getByText('알림 없음').waitFor();
  await fold.getByText('시작 시각이 없어').waitFor();
  expect(await page.locator('[name="evt-alert-min"]').count()).toBe(0);
  await page.uncheck('#evt-all-day');
  // The alert that was set before is back without being chosen again, so the all-day switch only
  // suspends it.
  await fold.getByText('알림 1개').waitFor();
});
