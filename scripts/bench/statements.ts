/** The statement manager with a large firm's books: marking a row paid, and searching the parties. */
import type { Page } from 'playwright-core';
import { firmOf, median } from './ledger';
import { closeBrowser, launchPage } from './shared/page';

const RUNS = 40;

/** From the event until the frame that shows its result has been painted. */
async function timeOnce([action, run]: readonly ['badge' | 'search', number]) {
  const textOf = (id: string) => document.getElementById(id)!.textContent;
  const figure = action === 'badge' ? 'psm-kpi-paid' : 'psm-vendor-party-hdr-title';
  const before = textOf(figure);
  const input = document.querySelector<HTMLInputElement>('#psm-vendor-search-input')!;
  const badge = [...document.querySelectorAll<HTMLElement>('button.psm-pay-badge')].at(-1)!;
  // Starting in a frame's callback leaves out the idle wait for the display.
  await new Promise(requestAnimationFrame);
  const start = performance.now();
  if (action === 'badge') badge.click();
  else {
    input.value = ['ㄱㄹ', '거래처 1', '거래처 12', ''][run % 4]!;
    input.dispatchEvent(new Event('input', { bubbles: true }));
  }
  await new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(null);
  });
  const time = performance.now() - start;
  if (textOf(figure) === before) throw new Error('The manager was timed before its redraw');
  return time;
}

/** The two pages take turns, so that a busy machine slows both alike. */
async function compare(pages: Page[], action: 'badge' | 'search') {
  const times = pages.map((): number[] => []);
  for (let run = 0; run < RUNS; run++) {
    for (const [index, page] of pages.entries())
      times[index]!.push(await page.evaluate(timeOnce, [action, run] as const));
  }
  const [few, many] = times.map(median) as [number, number];
  return {
    ratio: many / few,
    figures: `20,000 events (${many.toFixed(1)} ms) against 200 (${few.toFixed(1)} ms)`,
  };
}

export default async function statements() {
  try {
    const pages: Page[] = [];
    for (const firm of [firmOf(200, 30), firmOf(20_000, 300)]) {
      const { page } = await launchPage({ ...firm, now: 'real' });
      await page.evaluate("openPurchaseStatementManagerModal('거래처 0', 'sales')");
      await page.waitForSelector('.psm-pay-badge');
      pages.push(page);
    }
    const search = await compare(pages, 'search');
    const badge = await compare(pages, 'badge');
    return [
      { what: `a click on a pay badge until the repaint, ${badge.figures}`, ratio: badge.ratio, goal: 3 },
      {
        what: `a keystroke in the party search until the repaint, ${search.figures}`,
        ratio: search.ratio,
        goal: 2,
      },
    ];
  } finally {
    await closeBrowser();
  }
}
