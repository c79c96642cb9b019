/** A visit of a repeating job that two devices move, neither seeing the other's move. */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCloud } from '../cloud/server/index.ts';
import { layLine } from './devices';
import { eventually } from './eventually';
import { anEvent, USERS } from './fixtures';
import { openPage, run, says, takeErrors } from './page';

const CODE = 'firm-visits';
/**
 * Both devices start with this same row, so their moves concern one visit of one series. Its
 * visits last two days and repeat after seven: 03-03 and 03-04, then 03-10 and 03-11, and so on.
 */
const weekly = anEvent({
  title: '정기 점검',
  start_date: '2026-03-03',
  end_date: '2026-03-04',
  recurrence_type: 'weekly',
});

test('a visit stands on one of the days, and who comes back hears of the other', async () => {
  const cloud = await startCloud();
  onTestFinished(() => cloud.stop());
  // Each device reaches the cloud over a line of its own, so one can be cut while the other stays
  // connected.
  const openDevice = async () => {
    const line = await layLine(cloud.url);
    onTestFinished(() => line.close());
    const stored = { saveCount: 1, workspaceId: CODE, users: Object.values(USERS), events: [weekly] };
    const page = await openPage({
      storage: {
        zodaz_sb_url: line.url,
        zodaz_sb_key: cloud.anonKey,
        zodaz_workspace_id: CODE,
        [`zodaz_calendar_db_${CODE}`]: JSON.stringify(stored),
      },
    });
    await page.waitForSelector('#sync-badge.online', { state: 'attached' });
    return { line, page };
  };
  const [office, site] = [await openDevice(), await openDevice()];
  // A visit of two days gives two entries, one for each day cell it has a pill in, with the year
  // cut off: '2026-03-10' becomes '03-10'.
  const daysOn = (page: Page) =>
    page.evaluate(() =>
      Array.from(document.querySelectorAll('.event-pill'), (pill) =>
        pill.closest<HTMLElement>('.day-cell')!.dataset['date']!.slice(5),
      ),
    );
  const others = ['03-17', '03-18', '03-24', '03-25', '03-31', '04-01'];
  await eventually(async () =>
    expect(await daysOn(site.page)).toEqual(['03-03', '03-04', '03-10', '03-11', ...others]),
  );
  site.line.cut();
  // The last argument is the day on which the visit is taken hold of. Here it is the second day,
  // so 03-11 to 03-14 shifts the visit by three days, to 03-13 and 03-14. The office takes the
  // first day and shifts by two, to 03-12 and 03-13.
  await run(site.page, 'moveEventToDate', weekly.id, '2026-03-14', '2026-03-11');
  await run(office.page, 'moveEventToDate', weekly.id, '2026-03-12', '2026-03-10');
  site.line.mend();
  // The office's move reached the cloud while the site was cut off, so its days stand, and the
  // site is told its own as the other value.
  await says(site.page, '날짜 2026-03-12 ~ 2026-03-13 (다른 값: 2026-03-13 ~ 2026-03-14)');
  for (const { page } of [office, site])
    await eventually(async () =>
      expect(await daysOn(page)).toEqual(['03-03', '03-04', '03-12', '03-13', ...others]),
    );
  // The browser reports the cut connection.
  takeErrors(site.page);
});
