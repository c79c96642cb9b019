/** Searching the calendar and opening a job cost what is on the screen, not what the workspace holds. */

import type { Page } from 'playwright-core';
import { pageIsReady } from '../../test/loading';
import { FEW, MANY, makeJobs, median, ONE_VIEW, THREE_YEARS } from './calendar';
import { startTiming } from './shared/busy';
import { firmOf, SIZES } from './shared/firm';
import { closeBrowser, launchPage } from './shared/page';

const RUNS = 61;

/** The mean of the redraws that follow the letters of one word, each with its layout. */
const SEARCH = `(async () => {
  const texts = ['시', '시공', '시공 1', '시공 12', '크', '크레', ''];
  const shown = new Set();
  const start = performance.now();
  for (const text of texts) {
    state.searchQuery = text;
    await Promise.resolve();
    document.body.getBoundingClientRect();
    shown.add(document.querySelectorAll('.event-pill').length);
  }
  if (shown.size < 2) throw new Error('The search changed nothing');
  return (performance.now() - start) / texts.length;
})()`;

/** A job with a client, just after a change of the data, so that no cache is warm. */
const OPEN = `(async () => {
  const job = state.events[7];
  await toggleEventStar(job.id);
  await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 50)));
  const start = performance.now();
  openEventModal(job.id);
  await Promise.resolve();
  const title = document.getElementById('evt-title');
  if (title?.value !== job.title) throw new Error('The form was not drawn');
  title.getBoundingClientRect();
  const ms = performance.now() - start;
  closeModal('event-modal');
  return ms;
})()`;

const CASES = [
  { what: 'a letter typed into the search box', script: SEARCH, goal: 2 },
  { what: 'opening the event modal', script: OPEN, goal: 1.5 },
];

const STARTS = 5;
/** Nobody has opened a form sooner. */
const FIRST_OPENING_AFTER_MS = 2000;

async function firstOpening(page: Page): Promise<number> {
  await page.reload();
  await pageIsReady(page);
  const time = await startTiming(page);
  await page.waitForTimeout(FIRST_OPENING_AFTER_MS);
  return time(`
    openEventModal(state.events.find(({ amount, client_name }) => amount === 330000 && client_name).id);
    await painted();
    if (!document.getElementById('evt-title')?.value) throw new Error('The form was not drawn');
  `);
}

async function measureFirstOpening() {
  const pages: Page[] = [];
  for (const size of SIZES) pages.push((await launchPage({ ...firmOf(size), now: 'real' })).page);
  const times: number[][] = [[], []];
  for (let run = 0; run < STARTS; run++)
    for (const [i, page] of pages.entries()) times[i]!.push(await firstOpening(page));
  const [ofMany = 0, ofFew = 0] = times.map(median);
  const measured = `${ofMany.toFixed(1)} ms, ${ofFew.toFixed(1)} ms`;
  return {
    what: `the first job that is opened after a start, 20,000 events against 200 (${measured})`,
    ratio: ofMany / ofFew,
    goal: 2,
  };
}

export default async function events() {
  try {
    const many = await launchPage({ events: makeJobs(MANY, THREE_YEARS), now: 'real' });
    const few = await launchPage({ events: makeJobs(FEW, ONE_VIEW), now: 'real' });
    const results = [await measureFirstOpening()];
    for (const { what, script, goal } of CASES) {
      const times: number[][] = [[], []];
      for (let run = 0; run < RUNS; run++) {
        for (const [i, { page }] of [many, few].entries())
          times[i]!.push(await page.evaluate<number>(script));
      }
      const [ofMany = 0, ofFew = 0] = times.map(median);
      const measured = `${ofMany.toFixed(1)} ms, ${ofFew.toFixed(1)} ms`;
      results.push({ what: `${what}, 20,000 events against 200 (${measured})`, ratio: ofMany / ofFew, goal });
    }
    return results;
  } finally {
    await closeBrowser();
  }
}
