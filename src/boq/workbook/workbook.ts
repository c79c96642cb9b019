/** The seven sheets of a cost statement, tied together by formulas from the prices to the cover. */

import { today } from '../../core/values/dates';
import type { BoqCostResult } from '../model/engine';
import { projectTitle } from '../model/projects';
import { rowsOf, usedPrices } from '../model/saved-prices';
import { companyOf } from '../model/texts';
import type { BoqMasterDb, BoqProject } from '../model/types';
import { billSheet, summarySheet } from './bill-sheets';
import type { SheetContent } from './cells';
import { buildXlsxPackageEntries } from './package';
import { analysisSheets, comparisonSheet, rowsById } from './price-sheets';
import { makeSheetXml, type XlsxSheetOptions } from './sheet';
import { coverSheet, statementSheet } from './statement-sheet';
import { buildZodazStylesXml } from './styles';
import { buildZipStoreBlob } from './zip';

/**
 * Thirteen widths for columns A to M, shared by '공종별내역서' and '일위대가': a change here moves both
 * sheets.
 */
const BILL_WIDTHS = [28, 22, 5.5, 8, 11, 13, 11, 13, 10.5, 12, 11, 13.5, 9];
/**
 * Passing this also leaves a sheet without repeated heading rows, since `writeWorkbook` takes any
 * `options` as the sign of a one-page sheet.
 */
const ONE_PAGE: XlsxSheetOptions = { fitToHeight: 1, showPageFooter: false };

interface Sheet extends SheetContent {
  name: string;
  widths: number[];
  /** Only those that fit on one page have any. */
  options?: XlsxSheetOptions;
}

/** `result` is the project's own, just computed. */
export function buildSheets(all: BoqMasterDb, project: BoqProject, result: BoqCostResult): Sheet[] {
  // Prices saved with the project win over the master database, which serves only where `prices`
  // is null or undefined. The row maps and the price sheets below must come from this same `db`,
  // or the rows looked up by id would not be those written.
  const db = usedPrices(project.prices ?? all, rowsOf(project));
  const title = projectTitle(project);
  const subtitle = `[ ${title} ]`;
  const facts = { title, date: project.date || today(), firm: companyOf(project) };
  const materialRows = rowsById(db.materials);
  const unitCostRows = rowsById(db.unitCosts);
  const analyses = analysisSheets(db, materialRows, subtitle);
  const bill = billSheet(result.sectionSummaries, unitCostRows, materialRows, subtitle);
  // Built from the details upwards, though returned cover first: the summary needs the bill's
  // `subtotals`, and the statement needs the summary's `rowsOfType`.
  const summary = summarySheet(result, bill.subtotals, title, subtitle);

  // Takes only `rows` and `merges` out of a built sheet, so that extras such as `subtotals` or
  // `rowsOfType` stay behind.
  const sheet = (
    name: string,
    { rows, merges }: SheetContent,
    widths: number[],
    options?: XlsxSheetOptions,
  ): Sheet => ({ name, rows, merges, widths, options });
  return [
    sheet('표지', coverSheet(result, project, facts), [6, ...Array(10).fill(12), 6], {
      ...ONE_PAGE,
      showGridLines: false,
    }),
    sheet(
      '원가계산서',
      statementSheet(result, summary.rowsOfType, facts),
      [20, 14, 5, 8.5, 11, 13.5, 10, 13.5, 10, 13, 9, 14.5, 9.5],
      ONE_PAGE,
    ),
    sheet('공종별집계표', summary, [32, 16, 5.5, 7, 12.5, 13.5, 12.5, 13.5, 11.5, 12.5, 12.5, 14.5, 10]),
    sheet('공종별내역서', bill, BILL_WIDTHS),
    sheet('일위대가목록', analyses.list, [14, 30, 26, 7, 13, 13, 13, 15, 12]),
    sheet('일위대가', analyses.blocks, BILL_WIDTHS),
    sheet(
      '단가대비표',
      comparisonSheet(db.materials, subtitle),
      [13, 24, 24, 6, 11.5, 11.5, 11.5, 11.5, 11.5, 13, 12, 12, 13],
    ),
  ];
}

export function writeWorkbook(sheets: readonly Sheet[], themeKey: string): Blob {
  // A sheet without `options` may run over several pages, so its rows 1 to 4 are repeated at the
  // top of each; on a single page there is nothing to repeat.
  const parts = sheets.map(({ name, rows, merges, widths, options }) => ({
    name,
    printTitles: options ? '' : '$1:$4',
    xml: makeSheetXml(rows, widths, { merges, ...options }),
  }));
  return buildZipStoreBlob(buildXlsxPackageEntries(parts, buildZodazStylesXml(themeKey)));
}

/**
 * Characters that Windows forbids in file names become underscores: a title 'A/B' dated 2026-03-10
 * gives 'A_B_2026-03-10.xlsx'. Without a date the file takes today's, as `buildSheets` does for
 * its `facts`.
 */
export const workbookFileName = (project: BoqProject) =>
  `${projectTitle(project).replace(/[\\/:*?"<>|]/g, '_')}_${project.date || today()}.xlsx`;
