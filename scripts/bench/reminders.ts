/** The scheduler's tick when nothing is due, against a redraw, in a firm with years of jobs and a full mail log. */

import { USERS } from '../../test/fixtures';
import { makeJobs, THREE_YEARS } from './calendar';
import { median } from './shared/busy';
import { MANY } from './shared/firm';
import { inBrowser, launchPage } from './shared/page';

/**
 * Sets the scheduler's tick against a full redraw, in one page with a large firm and 500 mail log
 * rows. Each round times both in a single call into the page, the redraw first, and the medians
 * over all rounds make the ratio.
 */
const ROUNDS = 40;
/** The page's clock is too coarse for a single tick. */
const TICKS = 20;

interface MeasuredPage {
  runSchedulerTick(): Promise<void>;
  renderAll(): void;
}

export default inBrowser(async () => {
  // The sv locale writes year-month-day, and the zone makes it Seoul's day wherever the bench
  // runs.
  const today = new Intl.DateTimeFormat('sv', { timeZone: 'Asia/Seoul' }).format(new Date());
  const users = Object.values(USERS).map((user) => ({ ...user, email: 'member@example.com' }));
  // The first rows record today's key for each user as sent. When the users run out, the index
  // takes the place of the id: with 3 users, the fourth key ends in 3. The times go back one hour
  // a row.
  const emailLogs = Array.from({ length: 500 }, (_, i) => ({
    id: `mail-${i}`,
    dedupe_key: `MORNING_${today}_${users[i]?.id ?? i}`,
    status: 'sent' as const,
    created_at: new Date(Date.now() - i * 3_600_000).toISOString(),
  }));
  const { page } = await launchPage({ events: makeJobs(MANY, THREE_YEARS), users, emailLogs, now: 'real' });
  const ticks: number[] = [];
  const redraws: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const { tick, redraw } = await page.evaluate(async (count) => {
      const ours = window as unknown as MeasuredPage;
      const time = async (work: () => unknown, times: number) => {
        const start = performance.now();
        for (let i = 0; i < times; i++) {
          await work();
          // Forces the layout, so that its cost falls within the clock of the work that caused it.
          document.body.getBoundingClientRect();
        }
        return (performance.now() - start) / times;
      };
      return { redraw: await time(ours.renderAll, 1), tick: await time(ours.runSchedulerTick, count) };
    }, TICKS);
    ticks.push(tick);
    redraws.push(redraw);
  }
  const [tick, redraw] = [median(ticks), median(redraws)];
  return {
    what: `scheduler tick with nothing due against a redraw, 20,000 events (${tick.toFixed(2)} ms, ${redraw.toFixed(2)} ms)`,
    ratio: tick / redraw,
    goal: 0.1,
  };
});
