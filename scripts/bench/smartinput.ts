/** A key in the event modal's fields with a list, until the painted frame, in a large and a small firm. */
import type { Page } from 'playwright-core';
import { pageIsReady } from '../../test/loading';
import { startTiming } from './shared/busy';
import { inBrowser } from './shared/page';
import { compare, inTurns, openFirms } from './shared/two-firms';

/**
 * Each text is the whole value of the field after one more key, with Hangul syllables still being
 * composed. The first one stands for the first key, the other five for further keys.
 */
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

/**
 * The value of the script is that of its last expression, so `evaluate` waits for the promise of
 * `painted()`.
 */
const openForm = (page: Page) => page.evaluate('openEventModal(); addQuoteItemRow(); painted();');

/**
 * Without a list on the page the key had nothing to show, and its time would look better than it
 * is; hence the error.
 */
const typeText = ({ selector }: Field, text: string) => `
  const input = document.querySelector('${selector}');
  input.focus();
  input.value = '${text}';
  input.dispatchEvent(new Event('input', { bubbles: true }));
  await painted();
  if (!document.querySelector('.combo-option')) throw new Error('no list for ${text}');
`;

/**
 * Gives one time for each field, in the order of FIELDS. All of them are typed into the same form,
 * so only the title's key is the very first after the start.
 */
async function timeFirstKeys(page: Page): Promise<number[]> {
  await page.reload();
  await pageIsReady(page);
  // The timing is set up after the reload, because a reload discards everything that was put into
  // the page before.
  const time = await startTiming(page);
  await page.waitForTimeout(FIRST_KEY_AFTER_MS);
  await openForm(page);
  const times: number[] = [];
  for (const field of FIELDS) times.push(await time(typeText(field, field.texts[0]!)));
  return times;
}

/** The first key after a change, and those that follow it. */
async function timeKeys(page: Page, field: Field): Promise<number[]> {
  const time = await startTiming(page);
  await openForm(page);
  // The change comes after the form has been opened, so that the first key meets it and not the
  // opening.
  await page.evaluate(CHANGE);
  const times: number[] = [];
  for (const text of field.texts) times.push(await time(typeText(field, text)));
  await page.evaluate("closeModal('event-modal')");
  return times;
}

export default inBrowser(async () => {
  const pages = await openFirms();
  const starts = await inTurns(pages, STARTS, timeFirstKeys);
  // `starts` is nested by firm, round and field. Each line picks one field out of every round and
  // leaves firms and rounds as `compare` expects them.
  const lines = FIELDS.map(({ what }, field) =>
    compare(
      `the first key in ${what}, two seconds after a start`,
      starts.map((rounds) => rounds.map((times) => times[field]!)),
    ),
  );
  for (const field of FIELDS) {
    const firms = await inTurns(pages, ROUNDS, (page) => timeKeys(page, field));
    // The first keys give one time a round. The further ones are flattened, so five rounds of five
    // keys make 25 times for each firm.
    const [first, later] = [
      firms.map((rounds) => rounds.map((times) => times[0]!)),
      firms.map((rounds) => rounds.flatMap((times) => times.slice(1))),
    ];
    lines.push(compare(`the first key in ${field.what} after a change`, first));
    lines.push(compare(`a further key in ${field.what}`, later));
  }
  return lines;
});
