/** A table opens at the cost of what is visible, not of what it holds. */

import { buildSample } from '../../test/kit/build';
import { closeBrowser, launchPage } from './shared/page';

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

const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!;

export default async function table() {
  try {
    const { page } = await launchPage({ setUp: buildSample(), now: 'real' });
    const times = new Map<number, number[]>([
      [200, []],
      [20_000, []],
    ]);
    // Turn by turn, so that a busy moment of the machine falls on both.
    for (let run = 0; run < RUNS; run++) {
      for (const [count, measured] of times) {
        await page.evaluate(`sampleEntries(${count})`);
        measured.push(await page.evaluate<number>(OPEN));
      }
    }
    return {
      what: 'opening a table of 20,000 rows ÷ one of 200',
      ratio: median(times.get(20_000)!) / median(times.get(200)!),
      goal: 2,
    };
  } finally {
    await closeBrowser();
  }
}
