/** What was bought for the clients' sites: opening the settlement, and typing into a job of a client with hundreds of them. */
import type { Page } from 'playwright-core';
import { ledgerSideOf, withLedgerData } from '../../src/books/rules/classify';
import type { CalendarEvent } from '../../src/core/types';
import { addDays, today } from '../../src/core/values/dates';
import { anEvent } from '../../test/fixtures';
import { aDocument } from '../../test/ledger';
import { median, startTiming } from './shared/busy';
import { firmOf, MANY, partyName } from './shared/firm';
import { inBrowser } from './shared/page';
import { inTurns, openFirms } from './shared/two-firms';

const ROUNDS = 11;
const FEWER = 2000;
const WORKS = ['전면간판', '돌출간판', '배너', '현수막', '유리시트', '메뉴판'];

/** Five years of a client: its jobs, each with a purchase for one of them. */
const yearsOf = (client: string, jobs: number): CalendarEvent[] =>
  Array.from({ length: jobs }, (_, n) => {
    // The factor 7919 shares no divisor with 1825, so up to 1825 jobs of one client all fall on
    // different days, in scattered order. Job 1 lies 7919 % 1825 = 619 days back.
    const day = addDays(today(), -((n * 7919) % 1825));
    // Index 5n + 1 never meets index n modulo six, as their difference 4n + 1 is odd. Job 2 is
    // works[2] and its purchase names works[11 % 6 = 5], so a purchase always belongs to a
    // different work than the job beside it.
    const [work, other] = [n, 5 * n + 1].map((at) => `${client} ${WORKS[at % WORKS.length]}`);
    return [
      anEvent({ title: work, client_name: client, start_date: day, end_date: day, amount: 330_000 }),
      aDocument('purchase', 55_000, { party: '삼진자재', date: day, memo: `${other} 자재` }),
    ];
  }).flat();

const CLIENTS = [
  { client: '하늘카페', jobs: 400 },
  { client: '솔밭분식', jobs: 20 },
] as const;

/** What a party has sold to the firm was for the site of another one. */
function firmWithSites(size: number) {
  const { events, clients } = firmOf(size);
  // Only purchases get a project memo. With 2,000 events there are 200 names to go round, so the
  // event at 205 names party 5.
  const withSite = (event: CalendarEvent, at: number) =>
    ledgerSideOf(event) === 'purchase'
      ? withLedgerData(event, { projectMemo: `${partyName(at % (size / 10))} 자재` })
      : event;
  return { events: events.map(withSite), clients };
}

/**
 * Takes the first event of the client that has an amount. It fails if there is none, so it can
 * only run in the firm that was given the clients.
 */
const openJobOf = (client: string) => `
  openEventModal(state.events.find((event) => event.client_name === '${client}' && event.amount).id);
  await painted();
`;
/**
 * Setting `value` fires no event, so the input event is dispatched by hand.
 */
const TYPE_LETTER = `
  const title = document.getElementById('evt-title');
  title.value += '가';
  title.dispatchEvent(new Event('input', { bubbles: true }));
  await painted();
`;
/** Just after a change of the data, so that no cache is warm. */
const CHANGE = 'await toggleEventStar(state.events[7].id);';
/**
 * The check keeps a settlement that failed to open from counting as a fast one.
 */
const OPEN_SETTLEMENT = `
  openSettlementModal();
  await painted();
  if (!document.querySelector('#settlement-modal .modal-box')) throw new Error('not open');
`;

export default inBrowser(async () => {
  const [large, small] = [MANY, FEWER].map(firmWithSites);
  // Only the large firm gets these clients, 840 events for their 420 jobs. That is why the letters
  // are timed in the first page alone, for both clients.
  large!.events.push(...CLIENTS.flatMap(({ client, jobs }) => yearsOf(client, jobs)));
  const pages = await openFirms([large!, small!]);
  const clocks = new Map<Page, Awaited<ReturnType<typeof startTiming>>>();
  for (const page of pages) clocks.set(page, await startTiming(page));
  const run = (page: Page, script: string) => page.evaluate(`(async () => { ${script} })()`);
  // Only `act` is timed. Preparing and closing stay outside the clock, and closing lets the next
  // round open the modal anew.
  const timeIn = async (page: Page, before: string, act: string, modal: string) => {
    await run(page, before);
    const time = await clocks.get(page)!(act);
    await run(page, `closeModal('${modal}')`);
    return time;
  };

  const letters = await inTurns(CLIENTS, ROUNDS, ({ client }) =>
    timeIn(pages[0]!, openJobOf(client), TYPE_LETTER, 'event-modal'),
  );
  const openings = await inTurns(pages, ROUNDS, (page) =>
    timeIn(page, CHANGE, OPEN_SETTLEMENT, 'settlement-modal'),
  );
  // Expects the heavier case first, as both CLIENTS and `pages` have it, so that a ratio above 1
  // means the larger one is slower.
  const lineOf = (what: string, times: readonly number[][], goal: number) => {
    const [many = 0, few = 0] = times.map(median);
    return { what: `${what} (${many.toFixed(1)} ms, ${few.toFixed(1)} ms)`, ratio: many / few, goal };
  };
  return [
    lineOf('a letter typed into a job, of a client with 400 jobs against one with 20', letters, 2),
    lineOf('opening the settlement, 20,000 events against 2,000', openings, 3),
  ];
});
