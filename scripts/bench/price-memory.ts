/** A price memory of 5,000 quotes: a key in a quote row, the program's start, and the page while it learns. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type BookType, utils, write } from '@e965/xlsx';
import type { Page } from 'playwright-core';
import { askHost } from '../../test/bridge';
import { pageIsReady } from '../../test/loading';
import { type Program, startProgram } from '../../test/program';
import { median, startTiming } from './shared/busy';
import { FEW, firmOf } from './shared/firm';
import { inBrowser, launchPage } from './shared/page';
import { inTurns } from './shared/two-firms';

/**
 * Measures what a store of learned quotes costs at three moments: a key typed in a quote row, the
 * program's start, and the learning of new workbooks. The same generated records serve the first
 * two, imported into a page for the keys and written as JSON files for the start. Both set a full
 * store against an empty one and divide the medians. The learning part goes on with the full
 * program after its timed starts, and looks at the longest task instead of a duration.
 */
const QUOTES = 5000;
const ITEMS = 6;
const ROUNDS = 9;
const LONGEST_TASK_MS = 200;
const WORKBOOKS = 20;
const LEARNED_WITHIN_MS = 60_000;

const KINDS = [
  'LED 채널간판',
  '돌출간판',
  '현수막',
  '유리창 시트',
  '아크릴 현판',
  '크레인',
  '시공비',
  '스카시',
];
const PLACES = ['전면', '측면', '입구', '옥상', '로비', '주차장', '매장', '외벽', '계단', '창문'];

/** Some 2,400 different items: a firm names the same things again and again. */
const itemOf = (n: number) => ({
  name: `${PLACES[n % 10]} ${KINDS[Math.floor(n / 10) % 8]} ${Math.floor(n / 80) % 30}`,
  specs: `${300 + (n % 40) * 10}x${600 + (n % 30) * 10} 5T`,
  qty: 1 + (n % 3),
  unit_price: 50_000 + (n % 400) * 1000,
  amount: (1 + (n % 3)) * (50_000 + (n % 400) * 1000),
  category: '',
});

/**
 * The item numbers reach 4999 × 13 + 25 = 65,012 while itemOf repeats after 2,400, so the same
 * item comes back in many quotes, at the same price. File name and source hash differ for each
 * quote, and the clients repeat after 800.
 */
const quotesMaster = Array.from({ length: QUOTES }, (_, n) => ({
  quote_no: '',
  date: `20${20 + (n % 7)}-${String(1 + (n % 12)).padStart(2, '0')}-15`,
  client: `한빛상사 ${n % 800}`,
  file_name: `견적서 ${n}.xlsx`,
  source_hash: `hash ${n}`,
  source_type: 'excel',
  total_supply_amount: 0,
  items: Array.from({ length: ITEMS }, (_, i) => itemOf(n * 13 + i * 5)),
}));
const subcontract = {
  all_records: Array.from({ length: 1000 }, (_, n) => ({
    date: '2025-05-05',
    vendor: '대한아크릴',
    category: '아크릴다보현판',
    request_context: `${300 + n}x700 5T 현판 얼마예요?`,
    sizes: [`${300 + n}x700`],
    thickness: ['5T'],
    vendor_reply: `${3 + (n % 9)}만원입니다`,
  })),
};

/**
 * The whole text of the field at successive moments of typing, unfinished syllables included.
 */
const TYPED = ['ㅊ', '채', '채널', '채널간', '채널간판', '아크릴', '아크릴 현', '아크릴 현판'];

/**
 * Script text for the timer from startTiming, which has put painted() on window. Setting value
 * raises no input event, so one is dispatched by hand. The text lands between single quotes as it
 * is, so it must contain no quote, backslash or line break.
 */
const typeName = (text: string) => `
  const input = document.querySelector('#qsm-items-list .qsm-inp-name');
  input.focus();
  input.value = '${text}';
  input.dispatchEvent(new Event('input', { bubbles: true }));
  await painted();`;
/** The similar quotes are looked for in a pause of the typing. */
const PAUSE_MS = 200;

/**
 * The store is imported before the editor opens, and the two pages differ in nothing else, so a
 * difference in their times comes from the store.
 */
async function openStudio(isFull: boolean): Promise<Page> {
  const { page } = await launchPage({ ...firmOf(FEW), now: 'real' });
  if (isFull) {
    await page.evaluate(
      (backup) =>
        (
          window as unknown as { quoteAutoLearner: { importLearnedDbJson(backup: object): unknown } }
        ).quoteAutoLearner.importLearnedDbJson(backup),
      { quotesMaster, subcontract },
    );
  }
  await page.evaluate('openQuoteStatementManagerModal()');
  return page;
}

const measureKeys = inBrowser(async () => {
  const timers = [];
  // The full page comes first; the destructuring of the medians below relies on this order.
  for (const isFull of [true, false]) timers.push(await startTiming(await openStudio(isFull)));
  const times = await inTurns(timers, ROUNDS * TYPED.length, async (time, round) => {
    // Work that the previous text has put off gets this time to run before the clock starts, so
    // that it isn't charged to the next key.
    await pause(PAUSE_MS);
    return time(typeName(TYPED[round % TYPED.length]!));
  });
  const [full = 0, empty = 0] = times.map(median);
  return {
    what: `a key in a quote row, ${QUOTES} learned quotes against none (${full.toFixed(1)} ms, ${empty.toFixed(1)} ms)`,
    ratio: full / empty,
    goal: 2,
  };
});

/**
 * The empty program gets the store folder too, but no files in it, so the two starts differ just
 * in the learned files.
 */
const startWith = (isFull: boolean) =>
  startProgram({
    init(userDataDir) {
      const store = path.join(userDataDir, 'nv_data/quote_learning');
      fs.mkdirSync(store, { recursive: true });
      if (!isFull) return;
      fs.writeFileSync(path.join(store, 'learned_quotes_master.json'), JSON.stringify(quotesMaster, null, 2));
      fs.writeFileSync(path.join(store, 'learned_subcontract.json'), JSON.stringify(subcontract, null, 2));
    },
  });

/**
 * A reload stands for the start; the host process keeps running. The clock stops once the first
 * name field has taken a text, and fill waits until that field is there and can be edited.
 */
async function timeStart({ page }: Program): Promise<number> {
  const start = performance.now();
  await page.reload();
  await pageIsReady(page);
  await page.evaluate('openQuoteStatementManagerModal()');
  await page.locator('#qsm-items-list .qsm-inp-name').first().fill('채널');
  return performance.now() - start;
}

function writeWorkbooks(folder: string, run: number): void {
  // Object.values relies on the order of itemOf's keys: name, specs, qty and unit_price fall under
  // the four headings, while amount and the empty category stand to their right without one.
  const rows = [
    // To whom it went says whose prices they are.
    ['수신', '하늘카페'],
    ['품목', '규격', '수량', '단가'],
    ...Array.from({ length: 60 }, (_, n) => Object.values(itemOf(n))),
  ];
  // The formats alternate, so a run of 20 workbooks has ten of each; biff8 is saved with the
  // extension xls. Run and number are in both the title cell and the file name, so a later run
  // adds files and overwrites none.
  const types: BookType[] = ['xlsx', 'biff8'];
  for (let n = 0; n < WORKBOOKS; n++) {
    const book = utils.book_new();
    utils.book_append_sheet(book, utils.aoa_to_sheet([[`견적 ${run}-${n}`], ...rows]), '견적');
    const bookType = types[n % 2]!;
    const name = `견적 ${run}-${n}.${bookType === 'xlsx' ? 'xlsx' : 'xls'}`;
    fs.writeFileSync(path.join(folder, name), write(book, { type: 'buffer', bookType }));
  }
}

/** The longest task on the page until it knows this many quotes. The program may have begun to learn them by itself. */
const longestTask = ({ page }: Program, quotes: number) =>
  page.evaluate<number>(`(async () => {
    let longest = 0;
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
    }).observe({ entryTypes: ['longtask'] });
    await quoteAutoLearner.scanNow();
    const end = Date.now() + ${LEARNED_WITHIN_MS};
    while (__TEKVO_QUOTE_MASTER__.length < ${quotes}) {
      if (Date.now() > end) throw new Error(__TEKVO_QUOTE_MASTER__.length + ' of ${quotes} quotes are known');
      await new Promise((done) => setTimeout(done, 100));
    }
    await new Promise((done) => setTimeout(done, 100));
    return longest;
  })()`);

async function measureProgram() {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'price-bench-'));
  const programs = [await startWith(true), await startWith(false)];
  try {
    const [full = 0, empty = 0] = (await inTurns(programs, ROUNDS, timeStart)).map(median);
    // The folder is set after the start times are taken, so that they don't include any work on
    // it.
    await askHost(programs[0]!.page, 'saveConfig', { quoteLearnFolder: folder });
    await programs[0]!.page.evaluate('quoteAutoLearner.reload()');
    // Other work on the machine makes a task look longer, so the best of three runs counts.
    const longestOfRuns: number[] = [];
    for (let run = 0; run < 3; run++) {
      // Counted before the files are written, because the program may learn them by itself. A
      // later count could already include some, and the wait for 20 more would then run into its
      // time limit. From 5,000 known quotes, the first run waits for 5,020.
      const known = await programs[0]!.page.evaluate<number>('__TEKVO_QUOTE_MASTER__.length');
      writeWorkbooks(folder, run);
      longestOfRuns.push(await longestTask(programs[0]!, known + WORKBOOKS));
    }
    const longest = Math.min(...longestOfRuns);
    return [
      {
        what: `start until a quote can be written, ${QUOTES} learned quotes against none (${full.toFixed(0)} ms, ${empty.toFixed(0)} ms)`,
        ratio: full / empty,
        goal: 1.1,
      },
      {
        what: `longest task on the page while it learns ${WORKBOOKS} workbooks ÷ ${LONGEST_TASK_MS} ms (${longest.toFixed(0)} ms)`,
        ratio: longest / LONGEST_TASK_MS,
        goal: 1,
      },
    ];
  } finally {
    // The programs stop before the folder goes, since the full one still has it in its
    // configuration.
    for (const program of programs) await program.stop();
    fs.rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * One measurement after the other, so that neither loads the machine during the other.
 */
export default async function priceMemory() {
  return [await measureKeys(), ...(await measureProgram())];
}
