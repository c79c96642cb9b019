/*
 * Drives the agenda tab in a page: which events it lists and in what order, where it opens, and
 * how a phone's cards react to taps. Each test opens a page with its own events, switches to the
 * tab, and then checks the rendered rows, the event form or the stored rows.
 */
import { expect, test } from 'vitest';
import { anEvent, TODAY, USERS } from '../../../test/fixtures';
import { openPage, rowsOn, run } from '../../../test/page';
import { addDays } from '../../core/values/dates';

/**
 * Runs inside the page, so it may use only its argument and the page's globals. It asks which
 * element lies at the row's middle, because a row can be rendered and still be scrolled away or
 * covered.
 */
const isInSight = (row: Element) => {
  const { top, bottom } = row.getBoundingClientRect();
  return document.elementFromPoint(innerWidth / 2, (top + bottom) / 2)?.closest('tr') === row;
};

test('the agenda lists what the user may see, latest first, and the rest on request', async () => {
  // With the meeting and the user's own event these make 251 visible rows, one more than the first
  // 250, hence the +1 on the button.
  const old = Array.from({ length: 249 }, (_, i) =>
    anEvent({ title: `옛일 ${i}`, start_date: '2025-01-01' }),
  );
  const page = await openPage({
    role: 'staff',
    events: [
      ...old,
      anEvent({
        title: '회의',
        all_day: false,
        recurrence_type: 'weekly',
        recurrence_days: [1, 3],
        alert_minutes_before: [1440, 10],
      }),
      anEvent({ title: '내 일', scope: 'personal', owner_id: USERS.staff.id, start_date: '2026-04-01' }),
      anEvent({ title: '남의 일', scope: 'personal', start_date: '2026-05-01' }),
      anEvent({ title: '보관 견적', payment_status: 'quote_draft', start_date: '2026-05-01' }),
    ],
  });
  await run(page, 'switchTab', 'agenda');
  const rows = page.locator('#agenda-tbody tr');
  // The two events of May would come before this one if they weren't hidden from the list.
  expect(await rows.first().textContent()).toContain('내 일');
  await page.selectOption('#agenda-type-filter', 'recurring');
  // Polls because the rows change only after the filter has rendered again.
  await expect
    .poll(() => rows.allTextContents())
    .toEqual([expect.stringMatching(/회의.*매주 \(월,수\).*1일전, 10분전/)]);
  await page.selectOption('#agenda-type-filter', 'all');
  await page.locator('.agenda .data-table').press('End');
  await page.click('button:has-text("이전 일정 +1건 모두 보기")');
  await page.click('tr:has-text("옛일 248") button');
  expect(await page.inputValue('#evt-title')).toBe('옛일 248');
});

test('the agenda opens at today, with the next days above it', async () => {
  // Covers 30 days back to 29 ahead. With the latest first, 29 rows stand above today, so the list
  // has to scroll to pass.
  const days = Array.from({ length: 60 }, (_, i) => addDays(TODAY, i - 30));
  const page = await openPage({
    events: days.map((day) => anEvent({ title: `${day} 시공`, start_date: day })),
  });
  await run(page, 'switchTab', 'agenda');
  for (const day of [TODAY, addDays(TODAY, 1)])
    await expect(
      page.locator('#agenda-tbody tr', { hasText: `${day} 시공` }).evaluate(isInSight),
    ).resolves.toBe(true);
});

test("a phone's card opens its event, and its tick only marks it done", async () => {
  const page = await openPage({ phone: true, events: [anEvent({ title: '[시공] 하늘카페' })] });
  await run(page, 'switchTab', 'agenda');
  await page.tap('.agenda-card .ring');
  // The class shows that the tick has taken effect; only then are the stored rows read.
  await page.waitForSelector('.agenda-card.done');
  expect((await rowsOn(page, 'events'))[0]!.is_done).toBe(true);
  expect(await page.isVisible('#evt-title')).toBe(false);
  // The card shows the title without its tag, while the form has it in full.
  await page.tap('.agenda-card :text-is("하늘카페")');
  expect(await page.inputValue('#evt-title')).toBe('[시공] 하늘카페');
});
