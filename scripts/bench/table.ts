/** A table opens at the cost of what is visible, not of what it holds. */

import { buildSample } from '../../test/kit/build';
import { median } from './shared/busy';
import { SIZES } from './shared/firm';
import { inBrowser, launchPage } from './shared/page';
import { inTurns } from './shared/two-firms';

const RUNS = 15;

/** From the command to the end of the first frame that shows the rows. */
const OPEN = `new Promise((done, fail) => requestAnimationFrame(async () => {
  const start = performance.now();
  await openModal('sample-ledger');
  await Promise.resolve();
  if (!document.querySelector('#sample-table [data-key]')) fail(new Error('No rows were drawn'));
  setTimeout(() => {
    done(performance.now() - start);
    closeModal('sample-ledger');
  });
}))`;

export default inBrowser(async () => {
  const { page } = await launchPage({ setUp: buildSample(), now: 'real' });
  const times = await inTurns(SIZES, RUNS, async (count) => {
    await page.evaluate(`sampleEntries(${count})`);
    return page.evaluate<number>(OPEN);
  });
  const [many = 0, few = 0] = times.map(median);
  return { what: 'opening a table of 20,000 rows ÷ one of 200', ratio: many / few, goal: 2 };
});
