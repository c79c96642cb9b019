/** A key in the event modal's fields with a list, until the painted frame, in a large and a small firm. */
import type { Page } from 'playwright-core';
import { pageIsReady } from '../../test/loading';
import { median, startTiming } from './shared/busy';
import { firmOf, SIZES } from './shared/firm';
import { closeBrowser, launchPage } from './shared/page';

const FIELDS = [
  { what: 'the title', selector: '#evt-title', texts: ['ㅎ', '혀', '현', '현수', '현수막', '현수막 1'] },
  {
    what: "an item's name",
    selector: '.q-inp-name',
    texts: ['ㅊ', '채', '챈', '채널', '채널간', '채널간판 1'],
  },
  {
    what: 'the client',
    selector: '#evt-client',
    texts: ['ㅎ', '한', '한빛', '한빛상', '한빛상사', '한빛상사 1'],
  },
];
type Field = (typeof FIELDS)[number];

const STARTS = 5;
const ROUNDS = 5;
/** Nobody has opened a form and typed a letter into it sooner. */
const FIRST_KEY_AFTER_MS = 2000;

/** A colleague changes a job, which every list has to take in. */
const CHANGE = `{
  const event = state.events[Math.floor(Math.random() * state.events.length)];
  const update = { ...event, title: event.title + ' ', updated_at: new Date().toISOString() };
  applyIncomingEventDelta({ eventType: 'UPDATE', new: update, old: {} });
}`;

const openForm = (page: Page) => page.evaluate('openEventModal(); addQuoteItemRow(); painted();');

const typeText = ({ selector }: Field, text: string) => `
  const input = document.querySelector('${selector}');
  input.focus();
  input.value = '${text}';
  input.dispatchEvent(new Event('input', { bubbles: true }));
  await painted();
  if (!document.querySelector('.combo-option')) throw new Error('no list for ${text}');
`;

async function timeFirstKeys(page: Page): Promise<number[]> {
  await page.reload();
  await pageIsReady(page);
  const time = await startTiming(page);
  await page.waitForTimeout(FIRST_KEY_AFTER_MS);
  await openForm(page);
  const times: number[] = [];
  for (const field of FIELDS) times.push(await time(typeText(field, field.texts[0]!)));
  return times;
}

/** The first key after a change, and those that follow it. */
async function timeKeys(page: Page, field: Field): Promise<{ first: number; later: number[] }> {
  const time = await startTiming(page);
  await openForm(page);
  await page.evaluate(CHANGE);
  const times: number[] = [];
  for (const text of field.texts) times.push(await time(typeText(field, text)));
  await page.evaluate("closeModal('event-modal')");
  const [first = 0, ...later] = times;
  return { first, later };
}

export default async function smartInput() {
  try {
    const pages: Page[] = [];
    for (const size of SIZES) pages.push((await launchPage({ ...firmOf(size), now: 'real' })).page);
    const line = (what: string, [many = 0, few = 0]: number[]) => ({
      what: `${what}, 20,000 events against 200 (${many.toFixed(1)} ms, ${few.toFixed(1)} ms)`,
      ratio: many / few,
      goal: 2,
    });

    const starts: number[][][] = pages.map(() => []);
    for (let round = 0; round < STARTS; round++)
      for (const [at, page] of pages.entries()) starts[at]!.push(await timeFirstKeys(page));
    const lines = FIELDS.map(({ what }, field) =>
      line(
        `the first key in ${what}, two seconds after a start`,
        starts.map((rounds) => median(rounds.map((times) => times[field]!))),
      ),
    );

    for (const field of FIELDS) {
      const first: number[][] = pages.map(() => []);
      const later: number[][] = pages.map(() => []);
      for (let round = 0; round < ROUNDS; round++) {
        for (const [at, page] of pages.entries()) {
          const times = await timeKeys(page, field);
          first[at]!.push(times.first);
          later[at]!.push(...times.later);
        }
      }
      lines.push(line(`the first key in ${field.what} after a change`, first.map(median)));
      lines.push(line(`a further key in ${field.what}`, later.map(median)));
    }
    return lines;
  } finally {
    await closeBrowser();
  }
}
