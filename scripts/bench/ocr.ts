/** Reading documents without key and network: how much is right, and how usable the page is meanwhile. */
import { QUOTE_SUPPLIER_STORAGE_KEY } from '../../src/books/profile';
import { launchPage } from '../../test/browser';
import { OWN_FIRM, type PaperDocument, paperDocuments, photograph } from '../../test/paper-documents';
import { median } from './shared/busy';
import { inBrowser } from './shared/page';

/**
 * Scans photographed papers one after another in a single page and scores the fields that the form
 * then shows. The observer is installed before the first scan, because long tasks gather in an
 * array on window that is read back once, after the last scan. Each turn photographs a paper,
 * resets the form and runs the scan inside the page; misses are kept by document name, times by
 * scan. Two results are counts to be reached, the third is a ratio.
 */
const watchTasks = () => {
  Object.assign(window, { longTasks: [] });
  new PerformanceObserver((list) => {
    const tasks = (window as unknown as { longTasks: number[] }).longTasks;
    tasks.push(...list.getEntries().map(({ duration }) => duration));
  }).observe({ type: 'longtask' });
};

/**
 * Runs inside the page, so it can use nothing from this module: the image comes in as an argument
 * and plain data goes back. The fields are read as soon as the awaited call resolves.
 */
const scan = async (image: string) => {
  const commands = window as unknown as Record<string, (image?: string) => Promise<void>>;
  const start = performance.now();
  await commands['runOcrOnImageDataUrl']!(image);
  const typed = (id: string) => document.querySelector<HTMLInputElement>(`#${id}`)!.value;
  return {
    ms: performance.now() - start,
    total: typed('ocr-total-amount'),
    bizNo: typed('ocr-biz-no'),
    vendor: typed('ocr-vendor-name'),
  };
};

async function readAll() {
  const { page } = await launchPage({
    now: 'real',
    storage: { [QUOTE_SUPPLIER_STORAGE_KEY]: JSON.stringify(OWN_FIRM) },
  });
  const missed: Record<'total' | 'bizNo' | 'vendor', string[]> = { total: [], bizNo: [], vendor: [] };
  const times: number[] = [];
  await page.evaluate(() => (window as unknown as { openOcrReceiptModal(): void }).openOcrReceiptModal());
  await page.evaluate(watchTasks);
  for (const paper of paperDocuments) {
    const image = await photograph(page.context().browser()!, paper);
    await page.evaluate('resetOcrStudioForm(true)');
    const read = await page.evaluate(scan, image);
    times.push(read.ms);
    // The form holds text, so a numeric total is compared in its grouped form: 1250000 must read
    // 1,250,000. Strings pass through toLocaleString unchanged and must match exactly.
    const isRight = (field: keyof typeof missed, expected: PaperDocument[keyof typeof missed]) =>
      read[field] === expected.toLocaleString('en-US') || missed[field].push(paper.name);
    isRight('total', paper.total);
    isRight('bizNo', paper.bizNo);
    isRight('vendor', paper.vendor);
  }
  const longTasks = await page.evaluate(() => (window as unknown as { longTasks: number[] }).longTasks);
  await page.context().close();
  const figure = (what: string, names: string[], goal: number) => ({
    what: `of ${paperDocuments.length} documents, ${what}${names.length ? ` (not in: ${names.join('; ')})` : ''}`,
    ratio: paperDocuments.length - names.length,
    goal,
    atLeast: true,
  });
  // The leading 0 covers a run without long tasks, where Math.max of nothing would give -Infinity.
  // A longest task of 150 ms gives 0.75.
  return [
    figure('the total is right', missed.total, 19),
    figure("the supplier's number is right", missed.bizNo, 17),
    {
      what: `the longest task on the page during a scan, against 200 ms (a scan takes ${(median(times) / 1000).toFixed(1)} s)`,
      ratio: Math.max(0, ...longTasks) / 200,
      goal: 1,
    },
  ];
}

export default inBrowser(readAll);
