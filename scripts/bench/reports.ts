/** Building a long ledger, against what the browser then needs to lay it out. */

import { aDocument, PARTY } from '../../test/ledger';
import { median } from './shared/busy';
import { inBrowser, launchPage } from './shared/page';

/**
 * Builds the same long ledger several times in one page and divides the median time for its HTML
 * by that for its layout. buildAndLayOut runs inside the page, with a new frame for each round,
 * and returns both times and the number of rows found.
 */
const ROWS = 2000;
const ROUNDS = 7;

function buildAndLayOut(party: string) {
  const { buildErpReportHtml } = window as unknown as Record<string, (...args: unknown[]) => string>;
  const doc = document.body.appendChild(document.createElement('iframe')).contentDocument!;
  const start = performance.now();
  const html = buildErpReportHtml!('ledger_detail', {
    mode: 'sales',
    scope: 'vendor',
    party,
    startDate: '',
    endDate: '',
  });
  const build = performance.now() - start;
  doc.write(html);
  doc.close();
  // The second clock starts after write and close, so parsing counts for neither figure. Asking
  // for the rectangle then forces the layout.
  const parsed = performance.now();
  doc.body.getBoundingClientRect();
  const layout = performance.now() - parsed;
  const rows = doc.querySelectorAll('.voucher-group-start').length;
  // Without this, each round would leave another 2,000 rows in the page for the next one.
  doc.defaultView!.frameElement!.remove();
  return { build, layout, rows };
}

export default inBrowser(async () => {
  const events = Array.from({ length: ROWS }, (_, n) => aDocument('sales', 11_000 * (n + 1)));
  const { page } = await launchPage({ events, now: 'real' });
  const rounds = [];
  for (let round = 0; round < ROUNDS; round++) rounds.push(await page.evaluate(buildAndLayOut, PARTY));
  // Each document must start one group, or the times would be those of a different ledger. The
  // first round stands for the others, which use the same events.
  if (rounds[0]!.rows !== ROWS) throw new Error(`The ledger has ${rounds[0]!.rows} rows`);
  const build = median(rounds.map((round) => round.build));
  const layout = median(rounds.map((round) => round.layout));
  return {
    what: `building a detailed ledger of 2,000 rows against its layout (${build.toFixed(0)} ms and ${layout.toFixed(0)} ms)`,
    ratio: build / layout,
    goal: 1,
  };
});
