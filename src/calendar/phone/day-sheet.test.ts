/*
 * Drives the phone layout through the day sheet, its quick line and the full form, and follows
 * what is entered into the stored rows, the toasts and the browser's history. Each test opens a
 * page of its own with the events it needs, so none depends on another's leftovers. Saving,
 * sorting and history settle after a tap has returned, which is why many results are polled or
 * waited for. Tests that reckon with relative days fix the clock through `now`.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent, TODAY } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { reload } from '../../../test/loading';
import { openPage, rowsOn, says, toastsOn } from '../../../test/page';
import { dragFinger, p } from '../../../test/shop-front';

/**
 * Ends on the row itself, so that a descendant such as `.ring` as well as a condition such as
 * `:last-child` can be appended.
 */
const ROW = '#m-sheet-checklist li';

/** The browser's history follows the open layers a moment later. */
const layersInHistory = (page: Page, count: number) =>
  page.waitForFunction((count) => (history.state?.openLayers ?? 0) === count, count);

test('the day is a checklist: a ring finishes a job, the row opens it, the bin deletes it', async () => {
  const events = [
    anEvent({ title: '[디자인] 시안 컨펌', start_time: '08:00', contact_phone: '010-0000-1201' }),
    anEvent({ title: '[시공]' }),
  ];
  const page = await openPage({ phone: true, events });
  await page.tap('.day-cell.today');
  const titles = () => page.locator(`${ROW} strong`).allTextContents();
  // The tag in brackets is left out of a title, but a title that is nothing else keeps it, or the
  // row would have no name.
  await expect.poll(titles).toEqual(['시안 컨펌', '[시공]']);

  await page.waitForSelector(`${ROW} [href="tel:010-0000-1201"]`);

  // Of several matches `page.tap` takes the first. Here that is 시안 컨펌; once it has sunk to the
  // end, the same kind of selector reaches [시공], which is then opened and deleted.
  await page.tap(`${ROW} .ring`);
  await expect.poll(titles).toEqual(['[시공]', '시안 컨펌']);
  // The ring and the part that opens the job share a row, so finishing must not open the form as
  // well.
  expect(await page.isVisible('#event-modal')).toBe(false);

  await page.tap(`${ROW} .row-body`);
  expect(await page.inputValue('#evt-title')).toBe('[시공]');
  await page.tap('#event-modal .modal-close');
  await page.tap(`${ROW} [title="일정 삭제"]`);
  await page.tap('#app-confirm-ok');
  await expect.poll(titles).toEqual(['시안 컨펌']);
});

test('a job that is ticked off goes to the end of a long list, which stays where it is', async () => {
  const events = Array.from({ length: 25 }, (_, at) => anEvent({ title: `현장 ${at}` }));
  const page = await openPage({ phone: true, events });
  await page.tap('.day-cell.today');
  await page.tap(`${ROW} .ring >> nth=0`);
  // Waits until the row has moved. Read any earlier, the scroll position would be 0 whether or not
  // the list follows the row.
  await page.waitForSelector(`${ROW}:last-child.done`);
  // The list must not scroll after the finished row, or whoever ticks off several jobs would lose
  // his place each time.
  expect(await page.locator('#m-sheet-checklist').evaluate((list) => list.scrollTop)).toBe(0);
});

test('of two clients in one line each has a job of his own, one after the other', async () => {
  const page = await openPage({ phone: true });
  await page.tap('.day-cell.today');
  const line = page.locator('#m-quick-evt-input');
  await line.fill('하늘카페 현수막 5만 새봄분식 배너 3만');
  await page.tap('#m-btn-quick-save');
  // One save takes only the first client's part, 하늘카페 with 5만, and leaves the rest in the line for
  // the next. Waiting for that rest keeps the second tap from saving the first part again.
  await expect.poll(() => line.inputValue()).toBe('새봄분식 배너 3만');
  await page.tap('#m-btn-quick-save');
  await expect.poll(async () => (await rowsOn(page, 'events')).length).toBe(2);
  // Arrays are matched by position, so the order counts too: the job saved last stands first.
  expect(await rowsOn(page, 'events')).toMatchObject([
    { client_name: '새봄분식', amount: 30_000 },
    { client_name: '하늘카페', amount: 50_000 },
  ]);
});

test('who works by phone is asked there whether a quote is billed whose work an employee has done', async () => {
  const job = { client_name: '킹콩부대찌개', amount: 5_000_000, payment_status: 'none', is_done: true };
  const items = [{ name: '간판', qty: 1, unitPrice: 5_000_000, total: 5_000_000 }];
  // `as const` keeps 'open' a literal type; as a plain string it wouldn't fit a field that takes
  // certain words only.
  const quote_data = { items, files: [], memo: '', doneOffer: 'open' } as const;
  const events = ['간판', '현수막'].map((title) => anEvent({ ...job, title, quote_data }));
  const page = await openPage({ phone: true, events });
  await page.tap('.day-cell.today');
  const question = page.locator('#m-done-offers');
  await question.getByText('일이 끝난 견적 2건, 청구할까요?').tap();
  await question.locator('li', { hasText: '간판' }).getByTitle('견적 금액을 장부에 청구').tap();
  await says(page, '견적 금액 5,000,000원이 장부에 청구되었습니다.');
  // One of the two quotes is billed by now. This answers for the one that is left, so the whole
  // question has to disappear.
  await question.getByText('견적으로 두기').tap();
  await question.waitFor({ state: 'detached' });
});

test('who works by phone finds there what employees have received and spent', async () => {
  const page = await openPage({
    phone: true,
    events: ['302호 수전 교체 12만원 받음', '실리콘 3만2천원 카드로 삼'].map((title) => anEvent({ title })),
  });
  await page.tap('.day-cell.today');
  const group = page.locator('#m-done-offers');
  await group.getByText('금액이 장부에 없는 일정 2건').tap();
  await group.getByText('실리콘').tap();
  // 3만2천원 is 32,000, which the button writes as 3.2만원. The count falls from 2 to 1 after the form
  // has been saved, while the job with 12만원 stays open.
  await page.locator('#event-modal').getByRole('button', { name: '3.2만원 지출' }).tap();
  await page.tap('#btn-save-event');
  await group.getByText('금액이 장부에 없는 일정 1건').waitFor();
});

test('who finishes a job that was only quoted reads that it is billed, and that it was billed before', async () => {
  const job = { client_name: '하늘카페', amount: 1_650_000 };
  const items = [{ name: '간판', qty: 1, unitPrice: 1_650_000, total: 1_650_000 }];
  const quote = anEvent({
    ...job,
    title: '간판',
    payment_status: 'none',
    quote_data: { items, files: [], memo: '' },
  });
  // Both jobs have the same client and the same sum, but only the second is owed already. That
  // likeness is what the message about an earlier bill rests on.
  const events = [quote, anEvent({ ...job, title: '간판 시공', payment_status: 'unpaid' })];
  const page = await openPage({ phone: true, events });
  await page.tap('.day-cell.today');
  await page.waitForSelector(
    `${ROW}:has(strong:text-is("간판 시공")):has-text("165만원"):has-text("미수금")`,
  );
  // `text-is` compares the whole title. A search for a part of it would find 간판 시공 as well.
  await page.tap(`${ROW}:has(strong:text-is("간판")) .ring`);
  await page.tap('#app-fork-modal button:has-text("청구하기")');
  await says(
    page,
    "'간판' 일정을 완료 처리했습니다. 견적 금액 1,650,000원이 장부에 청구되었습니다. 03-10 [간판 시공] 1,650,000원이 미수로 이미",
  );
  await page.tap(`${ROW}:has(strong:text-is("간판 시공")) .ring`);
  await says(page, "'간판 시공' 일정을 완료 처리했습니다.");
  // This job was unpaid before it was finished, so nothing new is billed. Only the last toast is
  // looked at, because the one for the quote does speak of billing.
  expect((await toastsOn(page)).at(-1)).not.toContain('청구');
});

test('a job typed into the quick line for a quote in the calendar is billed once, whichever is ticked off', async () => {
  const items = [{ name: '간판', qty: 1, unitPrice: 1_650_000, total: 1_650_000 }];
  const quote = anEvent({
    ...{ title: '간판 견적', client_name: '하늘카페', amount: 1_650_000, payment_status: 'none' },
    quote_data: { items, files: [], memo: '' },
  });
  const page = await openPage({ phone: true, events: [quote] });
  await page.tap('.day-cell.today');
  const line = '하늘카페 간판 시공 165만원';
  await page.fill('#m-quick-evt-input', line);
  await page.tap('#m-btn-quick-save');
  await page.tap('#app-fork-modal button:has-text("취소")');
  // Cancelling must leave the line as it was typed, since the next save takes it from there.
  await expect.poll(() => page.inputValue('#m-quick-evt-input')).toBe(line);
  await page.tap('#m-btn-quick-save');
  await page.tap('#app-fork-modal button:has-text("견적을 낸 그 일")');
  await page.tap(`${ROW}:has(strong:text-is("간판 견적")) .ring`);
  await says(page, "'간판 견적' 일정을 완료 처리했습니다.");
  // Quote and job are one piece of work, so 1,650,000 is owed; billed twice it would be 3,300,000.
  // The expression is passed as a string because it calls a global of the page that the test's
  // types don't know.
  expect(await page.evaluate('getClientDirectoryMap().get("하늘카페").totalUnpaid')).toBe(1_650_000);
});

test('what the quick line tells of a return, or of a job that costs less now, leads to where that is booked', async () => {
  const job = { title: '간판', client_name: '하늘카페', start_date: '2026-04-10', amount: 750_000 };
  const page = await openPage({
    phone: true,
    now: '2026-03-31T09:00:00+09:00',
    events: [...booksOf(aDocument('purchase', 360_000, { party: '대한목재' })), anEvent(job)],
  });
  await page.tap('#mobile-fab-add');
  await page.fill('#m-quick-evt-input', '하늘카페 간판 70만으로 조정');
  // The suggestion names the sum that is booked now, 750,000, and not the 70만 that was typed.
  await page.waitForSelector('#m-quick-less-owed >> text=간판 750,000원');
  // `fill` replaces the whole text, so the line about 70만 is never saved and changes nothing in
  // the books.
  await page.fill('#m-quick-evt-input', '대한목재 합판 2장 반품 12만');
  await page.tap('#m-quick-less-owed >> text=반품 120,000원');
  await page.tap('#erp-voucher-modal button:has-text("저장)")');
  await page.tap('button:has-text("줄 돈에서 빼기")');
  await expect.poll(() => page.inputValue('#m-quick-evt-input')).toBe('');
  // A return is typed as a positive 12만 but stored as a negative expense, so that it lowers what
  // was bought.
  expect((await rowsOn(page, 'events')).map(({ expense_amount }) => expense_amount)).toContain(-120_000);
});

test('the quick line saves on the day stepped to, or hands its text to the full form', async () => {
  // The last day of a month, so that one step forward also has to turn the month.
  const page = await openPage({ phone: true, now: '2026-03-31T09:00:00+09:00' });
  await page.tap('#mobile-fab-add');
  await page.waitForSelector('#m-quick-evt-input:focus');
  await page.tap('#m-sheet-next-day');
  await page.fill('#m-quick-evt-input', '시안 컨펌');
  await page.press('#m-quick-evt-input', 'Enter');
  await page.waitForSelector(ROW);
  // No category was tapped: 디자인/시안 and its colour come from the words of the title. Without a time
  // the job lasts all day.
  expect(await rowsOn(page, 'events')).toMatchObject([
    {
      title: '시안 컨펌',
      start_date: '2026-04-01',
      category: '디자인/시안',
      color: '#8b5cf6',
      all_day: true,
    },
  ]);
  // The month behind the sheet follows the day stepped to, from March into April.
  expect(await page.textContent('#m-current-month-label')).toBe('2026년 4월');

  await page.tap('.m-cat-circle >> text=시공/설치');
  await page.fill('#m-quick-evt-input', '모레 어닝 교체');
  await page.tap('#m-sheet-open-full-modal');
  expect(await page.inputValue('#evt-title'), 'on its day, 모레 would name another one').toBe('어닝 교체');
  // 모레 counts from today, not from the day the sheet shows: 31 March and two days is 2 April,
  // whereas from 1 April it would be the 3rd.
  expect(await page.inputValue('#evt-start-date')).toBe('2026-04-02');
  expect(await page.inputValue('#evt-category')).toBe('시공/설치');
  // Text brought over from the quick line counts as unsaved although nobody typed it into the
  // form, so going back has to ask first.
  await page.evaluate(() => history.back());
  await page.tap('#app-confirm-cancel');
  expect(await page.inputValue('#evt-title'), 'typed before the form was open').toBe('어닝 교체');
});

test('the quick line reads day, time, client and price, and shows them before it saves', async () => {
  const page = await openPage({ phone: true, now: '2026-03-31T09:00:00+09:00' });
  await page.tap('#mobile-fab-add');
  await page.tap('.m-cat-circle >> text=시공/설치');
  await page.fill('#m-quick-evt-input', '내일 오후 2시 하늘카페 현수막 3장 9만원');
  // Read on 31 March, 내일 is 4/1, 오후 2시 is 14:00 and 9만원 is 90,000. The 3 of 3장 is a quantity and
  // must not be taken for money.
  expect(await page.textContent('#m-quick-read')).toBe(
    '⏰ 4/1 14:00 · 🏢 하늘카페 (새 거래처) · 💰 90,000원 미수',
  );
  // Day and time have fields of their own and leave the title; client, quantity and price stay in
  // it.
  await page.tap('#m-btn-quick-save');
  await expect
    .poll(() => rowsOn(page, 'events'))
    .toMatchObject([
      {
        ...{ category: '시공/설치', start_date: '2026-04-01', start_time: '14:00', all_day: false },
        ...{
          title: '하늘카페 현수막 3장 9만원',
          client_name: '하늘카페',
          amount: 90_000,
          payment_status: 'unpaid',
        },
      },
    ]);
});

test('what a client has paid goes from the quick line into the books', async () => {
  const job = anEvent({
    title: '돌출간판',
    client_name: '하늘카페',
    amount: 1_200_000,
    payment_status: 'unpaid',
  });
  const page = await openPage({ phone: true, events: [job] });
  await page.tap('#mobile-fab-add');
  await page.fill('#m-quick-evt-input', '하늘카페 78만원 현금 받음');
  // The expression matches the beginning only, because the rest of the button's text depends on
  // the sum.
  await page.tap('#m-quick-money >> text=/^밀린/');
  expect(await page.textContent('#m-quick-read')).toContain('하늘카페 수금 780,000원 → 남은 미수 420,000원');
  await page.tap('#m-btn-quick-save');
  // The payment is a row of its own beside the job, so the job's row is filtered out before
  // comparing.
  await expect
    .poll(async () => (await rowsOn(page, 'events')).filter(({ id }) => id !== job.id))
    .toMatchObject([
      {
        client_name: '하늘카페',
        paid_amount: 780_000,
        quote_data: { isCollectionVoucher: true, ledgerBook: '현금출납부' },
      },
    ]);
  expect(await page.inputValue('#m-quick-evt-input')).toBe('');
  await page.fill('#m-quick-evt-input', '하늘카페 42만원 입금');
  await page.tap('#m-quick-money >> text=/^밀린/');
  // The preview already reckons with the saved payment: 1,200,000 less 780,000 leaves 420,000, and
  // another 42만원 brings it to 0.
  expect(await page.textContent('#m-quick-read')).toContain('남은 미수 0원');
});

test('whose deposit it is, is asked where the line names nobody', async () => {
  const page = await openPage({ phone: true });
  await page.tap('#mobile-fab-add');
  await page.fill('#m-quick-evt-input', '계약금 80만 받음');
  await page.tap('#m-quick-money >> text=80만원 선금으로 받음');
  // With no client in the line, this tap opens a prompt instead of saving; the entry is made once
  // a name has been given.
  await page.tap('#m-btn-quick-save');
  await page.fill('#custom-prompt-input', '진한별');
  await page.tap('#custom-prompt-ok');
  await says(page, '진한별 선입금 800,000원을 장부에 적었습니다.');
});

test('whose money came is asked first, and then whether it pays what he owes', async () => {
  const client_name = '한솔마을 502동 1203호';
  const owed = anEvent({ client_name, title: '싱크대 교체', amount: 2_000_000, payment_status: 'unpaid' });
  const page = await openPage({ phone: true, events: [owed] });
  await page.tap('#mobile-fab-add');
  // The line leaves out 502동, so it doesn't name the stored client in full and the first save has
  // to ask who is meant.
  await page.fill('#m-quick-evt-input', '한솔마을 1203호 싱크대 끝 200만 받음');
  await page.tap('#m-btn-quick-save');
  await page.locator('#app-fork-modal').getByRole('button', { name: client_name, exact: true }).tap();
  await page.tap('#m-quick-money >> text=밀린 200만원 받음');
  // The first save only settled the client. Now that the sum is tied to what he owes, this one
  // books it: 2,000,000 less 2,000,000 leaves 0.
  await page.tap('#m-btn-quick-save');
  await says(page, `${client_name} 수금 2,000,000원을 장부에 적었습니다. 남은 미수 0원`);
});

test('money that was left out on the quick line can still be chosen, and an offer is no debt', async () => {
  const page = await openPage({ phone: true });
  await page.tap('#mobile-fab-add');
  // 팔십만 is a number in words, 800,000, and has to be read like one in digits.
  await page.fill('#m-quick-evt-input', '금성전파사 간판견적 팔십만');
  // Leaving the money out must not take the other choices away, or a wrong tap could be undone
  // only by typing again.
  await page.tap('#m-quick-money >> text=적지 않음');
  await page.tap('#m-quick-money >> text=80만원 견적');
  expect(await page.textContent('#m-quick-read')).toContain('800,000원 견적');
  await page.tap('#m-btn-quick-save');
  await expect
    .poll(() => rowsOn(page, 'events'))
    .toMatchObject([{ client_name: '금성전파사', amount: 800_000, payment_status: 'none' }]);
  // What was typed is one of the buttons.
  await page.fill('#m-quick-evt-input', '장갑 테이프 1만8천원 지출');
  await page.waitForSelector('#m-quick-money button.active >> text=지출');
  await page.tap('#m-btn-quick-save');
  // 1만8천원 is 18,000. The quote saved before is still among the rows, so the sum is looked for and
  // not compared with the whole list.
  await expect
    .poll(async () => (await rowsOn(page, 'events')).map((row) => row['expense_amount']))
    .toContain(18_000);
});

test('the day is whole whatever the month is searched for, and a job added to it is in the list', async () => {
  const page = await openPage({ phone: true, events: [anEvent({ title: '간판 시공' })] });
  await page.tap('#m-btn-toggle-search');
  // Nothing of the search bar makes the page wider than the screen.
  expect(await page.evaluate(() => innerWidth)).toBe(390);
  // Neither job's title contains this word, so a day sheet that followed the search would show an
  // empty list.
  await page.fill('#calendar-search', '현수막');
  await page.tap('.day-cell.today');
  await page.fill('#m-quick-evt-input', '어닝 교체');
  await page.press('#m-quick-evt-input', 'Enter');
  // Sorted before comparing, because this is about which jobs are there and not about their order.
  await expect
    .poll(async () => (await page.locator(`${ROW} strong`).allTextContents()).sort())
    .toEqual(['간판 시공', '어닝 교체']);
});

test('the phone’s letter size is the same after a restart, in all of its parts', async () => {
  const page = await openPage({ phone: true });
  const sizes = () =>
    page.evaluate(() =>
      ['#m-current-month-label', '.day-cell', '.m-nav-item'].map((part) => {
        const element = document.querySelector(part)!;
        // The height is taken along with the letters, since a part could get larger text and still
        // keep its old box.
        return [getComputedStyle(element).fontSize, element.getBoundingClientRect().height];
      }),
    );
  const before = await sizes();
  await page.tap('#m-btn-tools');
  await page.tap('#m-btn-theme-picker');
  await page.locator('#mobile-theme-sheet .segmented button').last().tap();
  const chosen = await sizes();
  // Without this the test would also pass if the choice had no effect, as the sizes before and
  // after the restart would then be equal anyway.
  expect(chosen).not.toEqual(before);
  await reload(page);
  expect(await sizes()).toEqual(chosen);
});

test('a viewer gets no bin and keeps the refused text; a closed hint stays closed', async () => {
  const page = await openPage({ phone: true, role: 'viewer', events: [anEvent()] });
  await page.tap(`.day-cell[data-date="${TODAY}"]`);
  await page.fill('#m-quick-evt-input', '현수막');
  await page.tap('#m-btn-quick-save');
  await expect.poll(async () => (await toastsOn(page)).join()).toContain('뷰어(Viewer) 권한');
  // A refused save must not empty the line, or the text would be lost with nothing stored.
  expect(await page.inputValue('#m-quick-evt-input')).toBe('현수막');
  expect(await page.locator(`${ROW} [title="일정 삭제"]`).count()).toBe(0);

  await page.tap('#m-sheet-hint-close');
  await page.tap('.m-nav-item[data-mtab=calendar]');
  await page.waitForSelector('#mobile-day-sheet', { state: 'hidden' });
  // A reload keeps the state of the history entry, so the closed sheet has to be gone from it
  // before the page is loaded again.
  await layersInHistory(page, 0);
  await reload(page);
  await page.tap('#mobile-fab-add');
  // `isVisible` answers at once. Without a row to wait for, the hint would count as hidden merely
  // because the sheet isn't drawn yet.
  await page.waitForSelector(ROW);
  expect(await page.isVisible('#m-sheet-hint-bar')).toBe(false);
});

test('the back button closes what was opened last, asks before typed text is lost, and leaves the page in the end', async () => {
  const page = await openPage({ phone: true });
  const layers = (count: number) => layersInHistory(page, count);
  const back = () => page.evaluate(() => history.back());

  await page.tap('#mobile-fab-add');
  await page.tap('#m-sheet-open-full-modal');
  await page.fill('#evt-title', '간판 점검');
  // The day sheet is the first layer and the form above it the second.
  await layers(2);
  await back();
  await page.tap('#app-confirm-cancel');
  // The press has already used up the form's history entry. Staying in the form has to put it
  // back, or the next press would find only the sheet's entry.
  await layers(2);
  expect(await page.inputValue('#evt-title')).toBe('간판 점검');
  await back();
  await page.tap('#app-confirm-ok');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  await layers(1);
  // Nothing is typed in the sheet, so this press closes it without a question.
  await back();
  await page.waitForSelector('#mobile-day-sheet', { state: 'hidden' });

  // What was closed by its own button, or by a reload, costs no press.
  await page.tap('#mobile-fab-add');
  await layers(1);
  await page.tap('#m-sheet-close');
  // Closing by button has to take the layer's entry back too; otherwise the next press of the back
  // button would seem to do nothing.
  await layers(0);
  await page.tap('[data-mtab="agenda"]');
  await layers(1);
  await reload(page);
  await layers(0);
  // As a reload leaves it that comes in the moment in which a layer opens.
  await page.evaluate(() => history.replaceState({ openLayers: 1 }, ''));
  // The state claims one open layer while none is open, and it survives the reload. The page has
  // to bring the count back to 0 by itself.
  await reload(page);
  await layers(0);
  // The tap is itself the check: it waits until the button can be reached and fails if it never
  // can.
  await page.tap('#mobile-fab-add');
});

test('the field that is typed into stays in sight above the keyboard', async () => {
  const page = await openPage({ phone: true, events: [anEvent()] });
  await page.tap('.day-cell.today');
  await page.tap(`${ROW} .row-body`);
  // Where the keyboard will be.
  await page.locator('#evt-phone').evaluate((field) => field.scrollIntoView({ block: 'end' }));
  await page.tap('#evt-phone');
  // Stands for the keyboard: the page keeps its width and loses height at the bottom, where the
  // field was just put.
  await page.setViewportSize({ width: 390, height: 450 });
  await page.waitForFunction(() => {
    const { left, top, bottom } = document.activeElement!.getBoundingClientRect();
    // `elementFromPoint` gives the topmost element there, or null outside the window. So the field
    // fails this both when it is scrolled away and when a bar covers it. The point lies 20 pixels
    // in from the left, at half the field's height.
    return document.elementFromPoint(left + 20, (top + bottom) / 2) === document.activeElement;
  });
});

test('a swipe turns the month, and the browser stays on the page', async () => {
  const page = await openPage({ phone: true, now: '2026-03-31T09:00:00+09:00' });
  const month = page.locator('#m-current-month-label');
  await dragFinger(page, [p(60, 400), p(330, 410)]);
  // Waits for February before the next swipe, so that the way back to March starts from a month
  // that has really turned. If the browser had left the page instead, the label would be missing.
  await expect.poll(() => month.textContent()).toBe('2026년 2월');
  await dragFinger(page, [p(330, 400), p(60, 410)]);
  await expect.poll(() => month.textContent()).toBe('2026년 3월');
});
