/** Searching the calendar and opening a job cost what is on the screen, not what the workspace holds. */

import type { Page } from 'playwright-core';
import { pageIsReady } from '../../test/loading';
import { makeJobs, ONE_VIEW, THREE_YEARS } from './calendar';
import { startTiming } from './shared/busy';
import { FEW, MANY } from './shared/firm';
import { inBrowser } from './shared/page';
import { compare, inTurns, openFirms } from './shared/two-firms';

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

export default inBrowser(async () => {
  const pages = await openFirms([
    { events: makeJobs(MANY, THREE_YEARS), clients: [] },
    { events: makeJobs(FEW, ONE_VIEW), clients: [] },
  ]);
  const openings = await inTurns(await openFirms(), STARTS, firstOpening);
  const results = [compare('the first job that is opened after a start', openings)];
  for (const { what, script, goal } of CASES)
    results.push(compare(what, await inTurns(pages, RUNS, (page) => page.evaluate<number>(script)), goal));
  return results;
});
