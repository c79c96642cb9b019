/** Typing into a long quote: all that the page's thread does for a keystroke, with layout and paint. */

import { anEvent } from '../../test/fixtures';
import { busyClock, median } from './shared/busy';
import { inBrowser, launchPage } from './shared/page';
import { inTurns } from './shared/two-firms';

/**
 * Compares a keystroke in a quote of 100 rows with one in a quote of 5, for each editor in turn.
 * openQuote brings a page to the point where a price field has the focus, and returns a function
 * that types one round there. measure alternates between the two quotes and divides the medians of
 * the thread's working time.
 */
const ROUNDS = 7;
/**
 * Seven digits and seven deletions: a round leaves the price as it found it, so the next one
 * starts from the same state.
 */
const KEYS = '1234567'.split('').concat(Array(7).fill('Backspace'));

const EDITORS = [
  {
    name: 'event modal',
    prefix: 'q',
    fold: '견적 · 품목 내역',
    open: (id: string) => `openEventModal('${id}')`,
  },
  { name: 'studio', prefix: 'qsm', open: (id: string) => `openQuoteStatementManagerModal('', '${id}')` },
];
type Editor = (typeof EDITORS)[number];

/** Opens a quote of that many rows, and returns the function that times one round of keystrokes in it. */
async function openQuote({ prefix, open, fold }: Editor, rows: number) {
  const items = Array.from({ length: rows }, (_, n) => ({ name: `채널간판 ${n}`, qty: 2, unitPrice: 5 }));
  const event = anEvent({ quote_data: { items, files: [], memo: '' } });
  const { page } = await launchPage({ events: [event], now: 'real' });
  await page.evaluate(open(event.id));
  if (fold) await page.locator('summary', { hasText: fold }).click();
  // With the caret at the end, the 0 turns the price 5 into 50, and the subtotal goes from 2 × 5 =
  // 10 to 100. Waiting for that text shows that the editor has handled the key before any timing
  // starts.
  await page.locator(`.${prefix}-inp-price`).nth(2).press('End');
  await page.keyboard.press('0');
  await page.locator(`.${prefix}-row-subtotal`, { hasText: '100원' }).waitFor();
  const busyMs = await busyClock(page);
  return async () => {
    const start = await busyMs();
    for (const key of KEYS) {
      await page.keyboard.press(key);
      // A timer set in the frame callback fires after that frame, so its layout and paint count
      // for this key.
      await page.evaluate(() => new Promise((painted) => requestAnimationFrame(() => setTimeout(painted))));
    }
    return ((await busyMs()) - start) / KEYS.length;
  };
}

const measure = (editor: Editor) =>
  inBrowser(async () => {
    const [typeInShort, typeInLong] = [await openQuote(editor, 5), await openQuote(editor, 100)];
    const rounds = await inTurns([typeInLong, typeInShort], ROUNDS, (type) => type());
    const [long = 0, short = 0] = rounds.map(median);
    const times = `${long.toFixed(1)} ms and ${short.toFixed(1)} ms`;
    return {
      what: `a keystroke in a quote of 100 rows against one of 5, ${editor.name} (${times})`,
      ratio: long / short,
      goal: 2,
    };
  });

export default async function quotes() {
  const results = [];
  for (const editor of EDITORS) results.push(await measure(editor)());
  return results;
}
