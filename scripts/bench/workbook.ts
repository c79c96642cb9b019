/** The tax office's upload workbook, against a spreadsheet library writing the same cells in the same format. */
import { read, utils, write } from '@e965/xlsx';
import { buildBiff8XlsBytes } from '../../src/taxmail/workbook/biff8';
import { buildRowsMatrix, cellValue } from '../../src/taxmail/workbook/invoice-rows';
import { uploadSheets } from '../../src/taxmail/workbook/upload-workbook';
import { median, timed } from './shared/busy';

const ROWS = 5000;
const ROUNDS = 7;

const supplier = {
  bizNo: '123-45-67890',
  companyName: '한빛사인',
  ceoName: '김한빛',
  address: '서울 중구 1',
};
/**
 * Client fields repeat every 2000 rows, so rows 0, 2000 and 4000 share one client, while the item
 * label and the amounts differ in each row.
 */
const invoices = Array.from({ length: ROWS }, (_, n) => ({
  vendorName: `거래처 ${n % 2000}`,
  cBizNo: String(2_000_000_000 + (n % 2000)),
  cManager: '이하늘',
  cAddr: `경기 성남시 판교로 ${n % 2000}`,
  cEmail: `client${n % 2000}@shop.example`,
  cBizType: '음식점 / 카페',
  ymd: '2020-11-30',
  supply: 100_000 + n * 10,
  vat: 10_000 + n,
  itemLabel: `현수막 ${n}`,
  receiptOrClaim: '02' as const,
}));

export default function workbook() {
  const sheets = uploadSheets(buildRowsMatrix(invoices, supplier).dataRows);
  const book = utils.book_new();
  for (const { name, rows } of sheets) {
    // A missing row counts as an empty one. Empty text becomes null, for which the library writes
    // no cell.
    const values = rows.map((cells = []) => cells.map((cell) => (cell === '' ? null : cellValue(cell))));
    utils.book_append_sheet(book, utils.aoa_to_sheet(values, { dense: true }), name);
  }
  // Both start from cells that are ready in their own form.
  const ours = () => buildBiff8XlsBytes(sheets);
  const library = () => write(book, { bookType: 'biff8', type: 'buffer', bookSST: true });

  const asText = (file: Uint8Array) => utils.sheet_to_csv(read(file).Sheets['엑셀업로드양식']!);
  // Checked before any timing, since a ratio means little if the two writers produce different
  // values. The comparison is of one sheet's CSV text, so styles and widths don't count.
  if (asText(ours()) !== asText(library())) throw new Error('The two workbooks differ');

  // Each round times both writers in turn. A library time of 30 ms against 10 ms of ours gives 3,
  // and the median keeps one slow round from deciding.
  const ratios = Array.from({ length: ROUNDS }, () => timed(library) / timed(ours));
  return {
    what: `a spreadsheet library writing an upload workbook of ${ROWS} rows ÷ our writer`,
    ratio: median(ratios),
    goal: 2,
    atLeast: true,
  };
}
