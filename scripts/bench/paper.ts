/** A long report on its way to a PDF: what the program adds to the browser's own print. */
import fs from 'node:fs';
import path from 'node:path';
import bundleStandin from '../../desktop-standin/bundle.mjs';
import { askHost } from '../../test/bridge';
import { readPdf } from '../../test/pdf';
import { startProgram } from '../../test/program';
import { median } from './shared/busy';

/**
 * Times two ways from the same HTML to a PDF and divides their medians. The table is built once as
 * a string; each run has the program save it through its host, then prints it from a file in a new
 * browser page. The last saved file is read back and must have the expected number of pages before
 * a ratio is returned.
 */
const PAGES = 10;
const ROWS = 420;
const RUNS = 7;
/** After loading, the program waits this long for fonts, whatever the document and the machine. */
const SETTLE_MS = 280;

const HEADS = ['일자', '구분', '품목', '수량', '단가', '공급가', '세액', '결제액', '누적잔액'];
/**
 * The cells follow from the index alone, so the table is the same in each bench run. The first row
 * has a price of 13,000, the last one 420 × 13,000 = 5,460,000.
 */
const row = (_: unknown, n: number) => {
  const price = (n + 1) * 13_000;
  const item = `${(n % 9) + 1}층 채널간판 제작·시공`;
  const cells = [
    `10/${(n % 31) + 1}`,
    '매출',
    item,
    1 + (n % 7),
    price,
    price,
    price / 10,
    0,
    price * (n + 1),
  ];
  return `<tr>${cells.map((cell) => `<td>${cell.toLocaleString()}</td>`).join('')}</tr>`;
};
const html = `<!DOCTYPE html><html lang="ko"><head><meta charset="utf-8"><title>기간별 거래원장</title><style>
  @page { size: A4; margin: 12mm }
  table { width: 100%; border-collapse: collapse; font-size: 11px }
  th, td { border: 1px solid #999; padding: 3px 5px }
</style></head><body><table class="a4-sheet">
  <thead><tr>${HEADS.map((head) => `<th>${head}</th>`).join('')}</tr></thead>
  <tbody>${Array.from({ length: ROWS }, row).join('')}</tbody></table></body></html>`;

async function msOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

export default async function paper() {
  await bundleStandin();
  const program = await startProgram();
  try {
    const filePath = path.join(program.userDataDir, 'report.pdf');
    const document = path.join(program.userDataDir, 'report.html');
    fs.writeFileSync(document, html);
    const saved: number[] = [];
    const printed: number[] = [];
    // Turn by turn, so that a busy moment of the machine falls on both.
    for (let run = 0; run < RUNS; run++) {
      // Answered outside the timed part and with the same path in each run, so the file read after
      // the loop is that of the last save.
      await program.standin.answerDialog({ filePath });
      saved.push(
        await msOf(async () => {
          // A failed save has to end the bench, or its time would enter the median.
          const outcome = await askHost(program.page, 'saveHtmlAsPdf', { html, openAfterSave: false });
          if (!outcome.ok) throw new Error(outcome.error);
        }),
      );
      const page = await program.page.context().newPage();
      await page.goto(`file://${document}`);
      // The page is loaded before this clock starts, so the print alone is timed.
      printed.push(await msOf(() => page.pdf({ preferCSSPageSize: true, printBackground: true })));
      await page.close();
    }
    const pages = readPdf(fs.readFileSync(filePath)).length;
    if (pages !== PAGES) throw new Error(`The report has ${pages} pages`);
    // With medians of 1,180 ms saved and 600 ms printed, (1,180 - 280) / 600 gives 1.5.
    return {
      what: `report of ${PAGES} pages to a saved PDF, less the fixed wait for fonts ÷ print of the loaded page`,
      ratio: (median(saved) - SETTLE_MS) / median(printed),
      goal: 1.5,
    };
  } finally {
    await program.stop();
  }
}
