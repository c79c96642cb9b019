/** The assistant's answers that need no model, and what a model is told of the firm, in a large and a small firm. */
import type { Page } from 'playwright-core';
import { pageIsReady } from '../../test/loading';
import { startTiming } from './shared/busy';
import { partyName } from './shared/firm';
import { inBrowser } from './shared/page';
import { compare, inTurns, openFirms } from './shared/two-firms';

const PARTY = partyName(3);
const COMMANDS = {
  'the week is asked for': '이번주 일정',
  "a party's balance is asked for": `${PARTY} 미수 얼마야`,
  'a sale is booked': `${PARTY} 거래내역에 현수막 50,000원 추가해줘`,
};
const QUESTION = `${PARTY} 채널간판 단가 비교해서 추천해줘`;
const ROUNDS = 9;
const LONGEST_BLOCK_MS = 50;

const TYPE_NAME = `
  const input = document.querySelector('#ais-input');
  input.focus();
  for (const text of ['@', '@ㅎ', '@한', '@한빛']) {
    input.value = text;
    input.setSelectionRange(text.length, text.length);
    input.dispatchEvent(new Event('input', { bubbles: true }));
    await painted();
    if (!document.querySelector('.ais-vendor-ac-item')) throw new Error('no list for ' + text);
  }
  input.value = '';
  input.dispatchEvent(new Event('input', { bubbles: true }));`;

/** The longest time for which the page takes no input while the context is built. */
const longestBlock = (page: Page) =>
  page.evaluate<number>(`(async () => {
    let longest = 0;
    let last = performance.now();
    let isDone = false;
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
      if (!isDone) port2.postMessage(0);
    };
    port2.postMessage(0);
    await buildLiveWorkspaceContext(${JSON.stringify(QUESTION)}, [${JSON.stringify(PARTY)}]);
    await new Promise((done) => setTimeout(done));
    isDone = true;
    return longest;
  })()`);

export default inBrowser(async () => {
  const pages = await openFirms();
  // Other work on the machine makes a block look longer, so the shortest of three starts counts.
  const blocks: number[] = [];
  for (let start = 0; start < 3; start++) {
    blocks.push(await longestBlock(pages[0]!));
    await pages[0]!.reload();
    await pageIsReady(pages[0]!);
  }
  const first = Math.min(...blocks);
  const clocks = await Promise.all(pages.map(startTiming));
  for (const page of pages) {
    await page.evaluate('toggleAiSecretaryDrawer()');
    await page.waitForSelector('#ais-input');
  }
  const measure = async (what: string, script: string, goal?: number) => {
    const times = await inTurns(clocks, ROUNDS, (time) => time(script));
    return compare(`assistant: ${what} (the first time ${times[0]![0]!.toFixed(0)} ms)`, times, goal);
  };
  const lines = [];
  for (const [what, text] of Object.entries(COMMANDS))
    lines.push(await measure(what, `await handleUserCommand(${JSON.stringify(text)}); await painted();`));
  const build = `await buildLiveWorkspaceContext(${JSON.stringify(QUESTION)}, [${JSON.stringify(PARTY)}]);`;
  lines.push(await measure("a model's context is built", build, 5));
  const what = `assistant: the longest block while the first context is built (${first.toFixed(0)} ms), against ${LONGEST_BLOCK_MS} ms`;
  // Each at the start of a word, so that the list is searched anew.
  lines.push(await measure('a key after "@" is typed', TYPE_NAME));
  return [...lines, { what, ratio: first / LONGEST_BLOCK_MS, goal: 1 }];
});
