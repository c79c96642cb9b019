/** A firm's week in the calendar, by real clicks: the office types, the workshop opens, the phone is on site. */
import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, today } from '../src/core/values/dates';
import { reload } from './loading';
import { type Office, startOffice } from './office';
import { rowsOn, says } from './page';

/**
 * Plays one office through two PC pages and a phone page, then reads the calendar back from all
 * three. The tests share these variables and the stored calendar, so they must run in order: the
 * job typed in the first is dragged in the second, paid in the third and looked up again after the
 * reload in the last. A change made on one page is polled for on the others, because it reaches
 * them at no fixed moment.
 */
let firm: Office;
let office: Page;
let workshop: Page;
let phone: Page;

/**
 * Thirty-one days from the first always end in the next month, however long this one is:
 * 2026-02-01 gives 2026-03-04, cut to 2026-03.
 */
const monthAfter = (month: string) => addDays(`${month}-01`, 31).slice(0, 7);
/** The month after this one, so that no alert comes between. */
const MONTH = monthAfter(today().slice(0, 7));
const last = addDays(`${monthAfter(MONTH)}-01`, -1);
const day = (number: number) => addDays(`${MONTH}-01`, number - 1);
/** Too large to travel inside the row. */
const DRAWING = randomBytes(600_000);

const pages = () => [office, workshop, phone];
const cell = (page: Page, date: string) => page.locator(`.day-cell[data-date="${date}"]`);
const pill = (page: Page, date: string, title: string) =>
  cell(page, date).locator('.event-pill', { hasText: title });
/**
 * Goes one month forward from where the page stands, so it reaches MONTH only if called once while
 * the current month is shown.
 */
const showMonth = (page: Page) => page.click(page === phone ? '#m-btn-next' : '#btn-next-month');
const inFolder = (name: string) => path.join(firm.folder, name);

/**
 * Reads at once without waiting, and gives an empty list where no pill matches. A job of several
 * days yields one date for each cell, in grid order.
 */
const daysOf = (page: Page, title: string) =>
  page
    .locator('.day-cell', { has: page.locator('.event-pill', { hasText: title }) })
    .evaluateAll((cells) => cells.map((each) => each.getAttribute('data-date')));

/**
 * The whole list is compared, so a pill left behind on an old day fails just as a missing one
 * does.
 */
async function expectEverywhere(title: string, days: string[]) {
  for (const page of pages()) await expect.poll(() => daysOf(page, title)).toEqual(days);
}

const jobOn = async (page: Page, title: string) =>
  (await rowsOn(page, 'events')).find((job) => job.title === title);

/**
 * Leaves the form open and unsaved; the caller fills in the rest and ends with save.
 */
async function startJob(date: string, title: string) {
  await cell(office, date).locator('.day-head').dblclick();
  await office.fill('#evt-title', title);
}

async function save(page: Page) {
  await page.click('#btn-save-event');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
}

/**
 * The day's sheet stays open under the form, so callers close it themselves after saving.
 */
async function openOnPhone(date: string, title: string) {
  await cell(phone, date).tap();
  await phone.locator('#m-sheet-checklist .row-body', { hasText: title }).tap();
}

beforeAll(async () => {
  firm = await startOffice();
  [office, workshop, phone] = [firm.pcs[0].page, firm.pcs[1].page, firm.phone];
  for (const page of pages()) await showMonth(page);
});

// If startOffice failed, firm is still undefined, and the question mark keeps a second error from
// covering the first.
afterAll(() => firm?.stop());

test('a job is typed and pasted with its photo, files and folder, which the other PC opens and saves', async () => {
  const [{ standin }, other] = firm.pcs;
  fs.writeFileSync(inFolder('도면.pdf'), DRAWING);
  await startJob(day(10), '전면 간판');
  await office.selectOption('#evt-category', '시공/설치');
  await office.fill('#evt-client', '바다횟집');
  await office.fill('#evt-end-date', day(12));
  await office.click('#evt-client-details summary');
  // The answer has to be ready before the click that opens the dialog.
  await standin.answerDialog({ filePaths: [firm.folder] });
  await office.click('#btn-pick-work-folder');
  await says(office, '작업 폴더가 선택되었습니다');
  // A heading and one row, parted by tabs, hence one item: 2 × 550,000 makes the 1,100,000 that a
  // later test expects as the amount.
  await standin.copyElsewhere({ 'text/plain': '번호\t품명\t수량\t단가\n1\t채널간판\t2\t550,000' });
  await office.click('#quote-panel-box > summary');
  await office.click('text=클립보드 붙여넣기(Ctrl+V)');
  await says(office, '1개 품목이 자동 입력되었습니다');
  await office.screenshot({ path: inFolder('현장.png') });
  await office.setInputFiles('#evt-img-file-input', [inFolder('현장.png'), inFolder('도면.pdf')]);
  await save(office);
  await expectEverywhere('전면 간판', [day(10), day(11), day(12)]);

  await cell(workshop, day(11)).locator('.day-head').click();
  const card = workshop.locator('.day-event');
  // naturalWidth stays 0 until the picture has loaded, so this proves that its data reached the
  // other PC, not just an img element.
  await expect
    .poll(() => card.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(0);
  await card.getByText('작업폴더 열기').click();
  await says(workshop, '작업 폴더를 열었습니다');
  await card.getByText('📂 열기').click();
  await says(workshop, "'도면.pdf' 파일을 열었습니다");
  // The records keep the order of the clicks: the work folder was opened first, the drawing
  // second.
  const [folder, drawing] = (await other.standin.records()).shell.filter(({ call }) => call === 'openPath');
  expect(folder?.target).toBe(firm.folder);
  expect(fs.readFileSync(drawing!.target).equals(DRAWING)).toBe(true);

  await other.standin.answerDialog({ filePath: inFolder('사본.pdf') });
  await card.getByText('💾 저장').click();
  await says(workshop, '파일이 저장되었습니다');
  expect(fs.readFileSync(inFolder('사본.pdf')).equals(DRAWING)).toBe(true);
});

test('the three-day job is dragged across the end of the month', async () => {
  await pill(workshop, day(10), '전면 간판').dragTo(cell(workshop, last));
  await expectEverywhere('전면 간판', [last, addDays(last, 1), addDays(last, 2)]);
});

test('the phone adds a photo and ticks the job off while the office has it open and books the payment', async () => {
  // The office opens its form before the phone changes anything, so what it saves at the end
  // started from an older state of the job.
  await pill(office, last, '전면 간판').click();
  await office.selectOption('#evt-payment-status', 'paid');

  await openOnPhone(last, '전면 간판');
  // The wait starts before the tap and is awaited after it; otherwise a quick download could be
  // missed.
  const download = phone.waitForEvent('download');
  await phone.locator('#event-modal .file-card').getByText('📂 열기').tap();
  expect(fs.readFileSync(await (await download).path()).equals(DRAWING)).toBe(true);
  const buffer = await phone.screenshot();
  await phone.setInputFiles('#evt-img-file-input', { name: '현장.png', mimeType: 'image/png', buffer });
  await save(phone);
  await phone.tap('#m-sheet-checklist .ring');
  await phone.tap('#m-sheet-close');
  // Only when the phone's tick has reached the office does the office save, so that its older form
  // comes last and must not undo the tick or the added photo.
  await expect.poll(() => jobOn(office, '전면 간판')).toMatchObject({ is_done: true });
  await save(office);

  for (const page of pages()) {
    await expect
      .poll(() => jobOn(page, '전면 간판'))
      .toMatchObject({
        is_done: true,
        amount: 1_100_000,
        paid_amount: 1_100_000,
        payment_status: 'paid',
        image_data: expect.stringMatching(/^\["http[^"]+","http[^"]+"\]$/),
      });
  }
});

test('a repeating job gets an exception on the phone, and a copy of it its own days', async () => {
  await startJob(day(3), '주간 점검');
  await office.selectOption('#evt-recurrence', 'weekly');
  await office.fill('#evt-recurrence-until', day(24));
  await save(office);
  await expectEverywhere('주간 점검', [day(3), day(10), day(17), day(24)]);

  await openOnPhone(day(17), '주간 점검');
  await phone.tap('#btn-exclude-date');
  await save(phone);
  await phone.tap('#m-sheet-close');
  await expectEverywhere('주간 점검', [day(3), day(10), day(24)]);

  await pill(workshop, day(3), '주간 점검').click();
  await workshop.click('#btn-duplicate-event');
  await says(workshop, '일정의 복사본을 열었습니다');
  await workshop.fill('#evt-title', '창고 정리');
  // The copy brings the exception for day 17 along. It has to go, since the copy is to start on
  // that very day; with the end still at day 24, days 17 and 24 remain.
  await workshop.click('#evt-excluded-dates button');
  await workshop.fill('#evt-start-date', day(17));
  await save(workshop);
  await expectEverywhere('창고 정리', [day(17), day(24)]);
});

test('every device has the same week after a restart', async () => {
  for (const page of pages()) {
    await reload(page);
    await showMonth(page);
  }
  await expectEverywhere('주간 점검', [day(3), day(10), day(24)]);
  await expectEverywhere('창고 정리', [day(17), day(24)]);
  for (const page of pages())
    expect(await jobOn(page, '전면 간판')).toMatchObject({ payment_status: 'paid' });
});
