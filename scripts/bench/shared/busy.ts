/**
 * Times what the user waits for as the page's own work on it: all that its thread does from the input to the
 * painted frame. The wait for the next frame, and for a core that others use, isn't counted.
 */
import type { Page } from 'playwright-core';

export const median = (times: readonly number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!;

export function timed(work: () => unknown): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/** Call it in the page's scripts after the input. */
const HELPERS = `
  window.painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  window.settled = async () => {
    await painted();
    await new Promise((done) => setTimeout(done, 30));
    await new Promise((done) => requestIdleCallback(done, { timeout: 500 }));
  };
`;

/** How long the page's thread has worked until now. */
export async function busyClock(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () =>
    (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!
      .value * 1000;
}

export async function startTiming(page: Page) {
  await page.evaluate(HELPERS);
  const busyMs = await busyClock(page);
  /** `script` is the input with the wait for its paint. */
  return async (script: string) => {
    await page.evaluate('settled()');
    const start = await busyMs();
    await page.evaluate(`(async () => { ${script} })()`);
    return (await busyMs()) - start;
  };
}
