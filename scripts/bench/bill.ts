/** The bill-of-quantities studio: an edited quantity until it is painted, and writing the workbook. */
import { read, utils, write } from '@e965/xlsx';
import type { Page } from 'playwright-core';
import { computeProject } from '../../src/boq/model/engine';
import { createBlankProject } from '../../src/boq/model/projects';
import type { BoqMasterDb, BoqMaterial, BoqProject } from '../../src/boq/model/types';
import { buildSheets, writeWorkbook } from '../../src/boq/workbook/workbook';
import { median, timed } from './shared/busy';
import { inBrowser, launchPage } from './shared/page';
import { inTurns } from './shared/two-firms';

const ROUNDS = 15;

const aMaterial = (n: number): BoqMaterial => ({
  id: `M${n}`,
  code: `S-${n}`,
  name: `석고보드 ${n}`,
  spec: 'T=9.5, 900×1800',
  unit: '매',
  matPps: 4500,
  matTrade: 4300,
  matDist: 4700,
  matInfo: 4400,
  matSurvey: 0,
  matUnit: 4300 + n,
  labUnit: 0,
  expUnit: 0,
  note: '',
  kind: '자재',
});

/**
 * Row n takes material n % materials and refers to it by `refMatId`. Both firms measured here have
 * fewer rows than materials, so with 2,000 rows and 3,000 materials no material is used twice and
 * the last 1,000 stay unused.
 */
function aFirm(rows: number, materials: number): [BoqMasterDb, BoqProject] {
  const db = { materials: Array.from({ length: materials }, (_, n) => aMaterial(n)), unitCosts: [] };
  const project = createBlankProject('시청 별관');
  project.sections[0]!.items = Array.from({ length: rows }, (_, n) => {
    const { id, name, spec, unit, matUnit, labUnit, expUnit } = db.materials[n % materials]!;
    return { name, spec, unit, qty: n + 1, matUnit, labUnit, expUnit, refUcId: '', refMatId: id };
  });
  return [db, project];
}

/**
 * Puts the firm into the page's localStorage before the studio is opened, then waits for the
 * quantity field that `editQuantity` will change.
 */
async function openStudio(rows: number, materials: number): Promise<Page> {
  const [db, project] = aFirm(rows, materials);
  const { page } = await launchPage({ now: 'real' });
  await page.evaluate(
    ([prices, bill]) => {
      localStorage.setItem('zodaz_boq_master_db_v1', prices!);
      localStorage.setItem('zodaz_boq_active_project_v1', bill!);
    },
    [JSON.stringify(db), JSON.stringify(project)],
  );
  await page.evaluate('openZodazBoqStudioModal()');
  await page.waitForSelector('[aria-label="수량 2"]');
  return page;
}

/** From leaving the field to the frame that shows the new totals. */
const editQuantity = (page: Page, qty: number) =>
  page.evaluate(async (qty) => {
    // Callbacks of requestAnimationFrame run before the frame is painted, so the timeout set
    // inside one ends after that frame's work.
    const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    const field = document.querySelector<HTMLInputElement>('[aria-label="수량 2"]')!;
    const total = () => document.getElementById('nb-kpi-bar')!.textContent;
    field.focus();
    field.value = String(qty);
    field.dispatchEvent(new Event('input', { bubbles: true }));
    // What the `input` event sets off is painted before the clock starts, and `before` is read
    // after it: only the work of `change` is timed and checked.
    await painted();
    const before = total();
    const start = performance.now();
    field.dispatchEvent(new Event('change', { bubbles: true }));
    await painted();
    if (total() === before) throw new Error('the totals have not changed');
    return performance.now() - start;
  }, qty);

async function edits() {
  const pages = [await openStudio(2000, 3000), await openStudio(20, 30)];
  // The quantity differs in each round, since a repeated one would leave the totals as they were
  // and `editQuantity` would throw.
  const times = await inTurns(pages, ROUNDS, (page, round) => editQuantity(page, 1000 + round));
  const [many, few] = times.map(median) as [number, number];
  // Without `atLeast` the goal is an upper limit: 12 ms against 5 ms gives 2.4, which meets 3.
  return {
    what: `an edited quantity, painted with all totals: 2,000 rows and 3,000 materials against 20 and 30 (${many.toFixed(1)} ms, ${few.toFixed(1)} ms)`,
    ratio: many / few,
    goal: 3,
  };
}

async function writing() {
  const [db, project] = aFirm(2000, 3000);
  // Both start from cells that are ready in their own form.
  const sheets = buildSheets(db, project, computeProject(db, project));
  const ours = () => writeWorkbook(sheets, 'zodaz_original');
  // The library gets its cells by reading our own file, formulas included, so both write the same
  // content.
  const book = read(await ours().arrayBuffer(), { cellFormula: true });
  const library = () => write(book, { bookType: 'xlsx', type: 'buffer', compression: false });
  const cells = ({ Sheets }: typeof book) =>
    JSON.stringify(utils.sheet_to_json(Sheets['공종별내역서']!, { header: 1, blankrows: false }));
  // A library that dropped cells would win time unfairly, so its file is read back and the rows of
  // this one sheet are compared first.
  if (cells(read(library())) !== cells(book)) throw new Error('The two workbooks differ');
  // Each ratio comes from two runs in direct succession, so a slow spell of the machine tends to
  // hit both, and the median drops outliers. The library's time is on top: 300 ms against 100 ms
  // gives 3, above the least wanted, 2.
  const ratios = Array.from({ length: 7 }, () => timed(library) / timed(ours));
  return {
    what: 'a spreadsheet library writing the cells of a cost statement of 2,000 rows ÷ our writer',
    ratio: median(ratios),
    goal: 2,
    atLeast: true,
  };
}

/**
 * The edits are done before the writing starts, so the two don't compete for the processor.
 */
export default inBrowser(async () => [await edits(), await writing()]);
