/*
 * Runs the calendar in a real page and checks recurring jobs, dragging, deleting and saving under
 * a filter. Each test opens its own page with its own events, then reads back what the screen
 * says, what the clipboard holds or which rows are stored.
 */
import { expect, test } from 'vitest';
import { anEvent, TODAY, USERS } from '../../test/fixtures';
import { openPage, rowsOn, run, says } from '../../test/page';

/** Every Tuesday since September, without the 17th. */
const weekly = anEvent({
  title: '정기 점검',
  start_date: '2025-09-02',
  end_date: '2025-09-02',
  recurrence_type: 'weekly',
  excluded_dates: ['2026-03-17'],
  show_dday: true,
  client_name: '하늘카페',
});

/**
 * Returns source text that is evaluated in the page. It gives one date for each matching pill; a
 * title with an apostrophe would end the quoted string early.
 */
const daysWith = (title: string) =>
  `[...document.querySelectorAll('.event-pill')].filter((pill) => pill.textContent.includes('${title}'))
    .map((pill) => pill.closest('.day-cell').dataset.date)`;

test('a weekly job with an excluded and a moved day is right wherever it is shown', async () => {
  const page = await openPage({
    events: [weekly],
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  const copied = async (button: string) => {
    await page.click(button);
    return page.evaluate(() => navigator.clipboard.readText());
  };
  const days = () => page.evaluate<string[]>(daysWith('정기 점검'));
  // The Tuesdays of March 2026 are the 3rd, 10th, 17th, 24th and 31st; the 17th is excluded.
  expect(await days()).toEqual(['2026-03-03', '2026-03-10', '2026-03-24', '2026-03-31']);
  await run(page, 'moveEventToDate', weekly.id, '2026-03-25', '2026-03-24');
  await says(page, '2026-03-24 하루만 2026-03-25로');
  await expect.poll(days).toEqual(['2026-03-03', '2026-03-10', '2026-03-25', '2026-03-31']);

  await page.click('.day-cell[data-date="2026-03-31"] .day-number');
  // 21 days before the 31st is the 10th: the badge counts to the day that was clicked, not to the
  // start of the series.
  expect(await page.textContent('.day-event .dday-badge')).toBe('D-21');
  expect(await copied('text=💬직원안내')).toContain('• 일시: 2026-03-31 (');
  await page.click('text=🔧점검예약');
  // A year after the clicked day, not after the start in September 2025.
  expect(await page.inputValue('#evt-start-date')).toBe('2027-03-31');
  await page.click('#event-modal footer >> text=취소');
  await page.click('.event-pill:has-text("정기 점검") >> nth=0');
  await page.click('#btn-output-menu');
  expect(await copied('#btn-care-msg-event')).toContain('📅 일 시: 2026-03-03');
  // From Tuesdays to Wednesdays.
  await page.fill('#evt-start-date', '2025-09-03');
  await page.click('#btn-save-event');
  await expect.poll(days).toContain('2026-03-11');
});

test('a job of several days that is dragged by its third day moves as far as it was dragged', async () => {
  const job = anEvent({ start_date: '2026-03-23', end_date: '2026-03-28' });
  const page = await openPage({ events: [job] });
  const cell = (day: string) => page.locator(`.day-cell[data-date="${day}"]`);
  // Grabbed on the 25th and dropped on the 26th, so both ends move by one day. Taking the drop day
  // as the new start would give the 26th to the 31st.
  await cell('2026-03-25').locator('.event-pill').dragTo(cell('2026-03-26'));
  await says(page, '2026-03-24 ~ 2026-03-29');
  expect(await rowsOn(page, 'events')).toMatchObject([{ start_date: '2026-03-24', end_date: '2026-03-29' }]);
});

test('the bin on a phone says that it takes the whole series', async () => {
  const page = await openPage({ events: [weekly], phone: true });
  await page.click(`.day-cell[data-date="${TODAY}"]`);
  await page.click('#mobile-day-sheet [title="일정 삭제"]');
  await page.waitForSelector('text=지난 날과 앞으로의 날까지 전체를 삭제');
  await page.click('#app-confirm-cancel');
  // Cancelling must leave the series undeleted.
  expect(await rowsOn(page, 'events')).toMatchObject([{ is_deleted: false }]);
});

test('a job that is saved under a filter is found, and a colleague keeps his own', async () => {
  const theirs = anEvent({ title: '어닝 교체' });
  const page = await openPage({ events: [theirs], role: 'staff', users: Object.values(USERS) });
  await page.fill('#calendar-search', '어닝');
  await run(page, 'openEventModal', null, '2026-03-12');
  await page.fill('#evt-title', '현수막');
  await page.click('#btn-save-event');
  // The search still hides the new title, so only this message tells where the job went.
  await says(page, "'현수막' 일정은 3월 12일에 있습니다");

  await run(page, 'openEventModal', theirs.id);
  await page.selectOption('#evt-scope', 'personal');
  await page.click('#btn-save-event');
  await says(page, '김대표님이 등록한 공용 일정은');
  expect((await rowsOn(page, 'events')).find(({ id }) => id === theirs.id)?.scope).toBe('shared');
});
