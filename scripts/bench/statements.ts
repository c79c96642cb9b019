/** The statement manager with a large firm's books: marking a row paid, and searching the parties. */
import { firmsWithBooks } from './ledger';
import { inBrowser } from './shared/page';
import { compare, inTurns, openFirms } from './shared/two-firms';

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

export default inBrowser(async () => {
  const pages = await openFirms(firmsWithBooks());
  for (const page of pages) {
    await page.evaluate("openPurchaseStatementManagerModal('거래처 0', 'sales')");
    await page.waitForSelector('.psm-pay-badge');
  }
  const timesOf = (action: 'badge' | 'search') =>
    inTurns(pages, RUNS, (page, run) => page.evaluate(timeOnce, [action, run] as const));
  return [
    compare('a keystroke in the party search until the repaint', await timesOf('search')),
    compare('a click on a pay badge until the repaint', await timesOf('badge'), 3),
  ];
});
