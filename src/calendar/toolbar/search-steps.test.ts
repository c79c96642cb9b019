/*
 * Drives the search buttons in a real page and reads the selected day after each click.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { openPage, says } from '../../../test/page';

test("a customer's jobs are found in other months, one after the other", async () => {
  // An undefined title falls back to the default customer, as for the deleted job.
  const job = (start_date: string, title = '도곡리마을회 현수막', fields = {}) =>
    anEvent({ start_date, title, ...fields });
  const page = await openPage({
    events: [
      job('2025-03-10'),
      job('2026-01-05'),
      job('2026-02-02', '온정약국 간판'),
      job('2026-02-03', undefined, { is_deleted: true }),
      job('2026-04-01'),
    ],
  });
  const day = () => page.locator('.day-cell.selected').getAttribute('data-date');
  await page.fill('#calendar-search', '도곡리');
  // The last step goes from January to April, past another customer's job and a deleted one in
  // February.
  for (const [button, found] of [
    ['이전 일정', '2026-01-05'],
    ['이전 일정', '2025-03-10'],
    ['다음 일정', '2026-01-05'],
    ['다음 일정', '2026-04-01'],
  ] as const) {
    await page.locator('#search-steps').getByText(button).click();
    await expect.poll(day).toBe(found);
  }
  await page.locator('#search-steps').getByText('다음 일정').click();
  await says(page, "'도곡리' 일정이 이 날 이후에는 없습니다");
  // A search without a result leaves the selection where it was.
  expect(await day()).toBe('2026-04-01');
});
