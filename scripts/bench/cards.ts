/** The sign tools that draw cards: typing over large pictures, and opening them in a large workspace. */
import type { Page } from 'playwright-core';
import { pageIsReady } from '../../test/loading';
import { median, startTiming } from './shared/busy';
import { inBrowser, launchPage } from './shared/page';
import { compare, inTurns, openFirms } from './shared/two-firms';

/**
 * Five drafts at each size, so the two medians differ by picture size and not by the number of
 * cards.
 */
const DRAFTS = 5;
const KEYSTROKES = 15;
const ROUNDS = 5;

/** Photos with as much detail as real ones. */
const addDrafts = (width: number, height: number) => `
  clearAllDpsItems();
  for (let n = 0; n < ${DRAFTS}; n++) {
    const canvas = Object.assign(document.createElement('canvas'), { width: ${width}, height: ${height} });
    const context = canvas.getContext('2d');
    for (let i = 0; i < 3000; i++) {
      context.fillStyle = 'hsl(' + (i * 47 + n * 60) % 360 + ' 50% 55%)';
      context.fillRect((i * 613) % ${width}, (i * 389) % ${height}, ${width / 30}, ${height / 40});
    }
    const dataUrl = canvas.toDataURL('image/jpeg', 0.9);
    await pushExternalDraftsToProofStudio([{ dataUrl, spec: '4200*950', label: '시안 ' + n }]);
  }`;

/** Reading a pixel back ends the drawing, which the browser may put off. */
const typeOnce = (n: number) => `
  const title = document.getElementById('dps-title');
  title.value = '전면 간판 시안 ' + ${n};
  title.dispatchEvent(new Event('input', { bubbles: true }));
  await painted();
  await painted();
  document.getElementById('dps-preview-canvas').getContext('2d').getImageData(0, 0, 1, 1);`;

/**
 * Runs the same edit on the same page with large and then small pictures, and divides the medians.
 * Large is 4000 × 3000, 12,000,000 pixels; small is 816 × 612, 499,392 pixels. The order of the
 * sizes must match the destructuring of the medians below.
 */
async function keystroke() {
  const { page } = await launchPage({ now: 'real', viewport: { width: 1600, height: 1000 } });
  const time = await startTiming(page);
  await page.evaluate('openDesignProofStudioModal()');
  const medians: number[] = [];
  for (const [width, height] of [
    [4000, 3000],
    [816, 612],
  ] as const) {
    // The script starts by clearing the earlier drafts, so the second size is not timed with the
    // large pictures still in place. The async wrapper is needed because the script uses await.
    await page.evaluate(`(async () => { ${addDrafts(width, height)} })()`);
    const times: number[] = [];
    // The number in the title changes with each run, so every input event brings a new text.
    for (let n = 0; n < KEYSTROKES; n++) times.push(await time(typeOnce(n)));
    medians.push(median(times));
  }
  const [large, small] = medians as [number, number];
  return {
    what: `a keystroke in the proof studio, ${DRAFTS} drafts of 12 megapixels against 0.5 (${large.toFixed(0)} ms, ${small.toFixed(0)} ms)`,
    ratio: large / small,
    goal: 2,
  };
}

const TOOLS = {
  'the photo report': 'openPhotoReportModal()',
  'the proof studio': 'openDesignProofStudioModal()',
  'the permit register': "openSignCalcPermitModal('permit')",
};

/** After a fresh start of the page, so that nothing has been read for the tool. */
async function firstOpening(page: Page, open: string): Promise<number> {
  await page.reload();
  await pageIsReady(page);
  // A reload discards whatever was set up inside the old document, so the timing has to be started
  // again after it.
  const time = await startTiming(page);
  // With void, a promise returned by the opener is not passed on; the end of the measurement is
  // set by the two waits for a frame.
  return time(`void ${open}; await painted(); await painted();`);
}

async function openings() {
  const pages = await openFirms();
  const lines = [];
  for (const [tool, open] of Object.entries(TOOLS)) {
    const times = await inTurns(pages, ROUNDS, (page) => firstOpening(page, open));
    lines.push(compare(`first opening of ${tool}`, times));
  }
  return lines;
}

/**
 * The awaits in the array run one after the other, so typing and openings do not compete for the
 * processor.
 */
export default inBrowser(async () => [await keystroke(), ...(await openings())]);
