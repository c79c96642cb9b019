/*
 * Checks the upload form by writing it and reading it back. Invoices pass through
 * `buildRowsMatrix`, `uploadSheets` and `buildBiff8XlsBytes`, and a separate spreadsheet library
 * parses the bytes, so a fault in any of these steps shows up as a wrong cell or a parse error.
 * The helpers reduce the parsed sheet to values or fill colours by column letter. The clock is
 * fixed for the whole file, because invoice dates are limited to the present day.
 */
import { type CellObject, read, utils } from '@e965/xlsx';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { isValidKoreanBizNoChecksum } from '../../korean/codes';
import { buildBiff8XlsBytes } from './biff8';
import { buildRowsMatrix, exportWarnings, type HometaxExportRow } from './invoice-rows';
import { uploadSheets } from './upload-workbook';

// Months count from zero, so this is 9 December 2026. At half past midnight in Korea it is still
// the 8th in UTC, so a date taken from UTC would fail there.
beforeAll(() => void vi.setSystemTime(new Date(2026, 11, 9, 0, 30)));
afterAll(() => void vi.useRealTimers());

/**
 * The business type splits at the dot, into 제조 for column H and 간판 for column I.
 */
const SUPPLIER = {
  bizNo: '123-45-67890',
  companyName: '한빛사인',
  ceoName: '김한빛',
  address: '서울 중구 을지로 1',
  bizType: '제조·간판',
  email: 'bill@hanbit.example',
};

/**
 * With no `itemLines`, the totals become one item named by `itemLabel`. Tests that pass lines must
 * make them add up to 10,000 and 1,000, or change the totals, to see those lines in the form.
 */
const invoice = (fields: Partial<HometaxExportRow> = {}): HometaxExportRow => ({
  vendorName: '하늘카페',
  cBizNo: '987-65-43210',
  ymd: '2026-11-30',
  supply: 10_000,
  vat: 1000,
  itemLabel: '현수막 외 1건',
  receiptOrClaim: '02',
  ...fields,
});

function workbookOf(rows: HometaxExportRow[], supplier = SUPPLIER) {
  const bytes = buildBiff8XlsBytes(uploadSheets(buildRowsMatrix(rows, supplier).dataRows));
  // `WTF` makes the parser throw on what it would otherwise tolerate, and `cellStyles` is needed
  // for the fill colours.
  return read(bytes, { WTF: true, cellStyles: true });
}

/** The cells of one row of the form, by column letter. */
function formRow(book: ReturnType<typeof read>, row: number): [string, CellObject][] {
  // Keys that begin with "!" hold the sheet's own properties, not cells. Decoded rows count from
  // zero, hence the `row - 1` below.
  const cells = Object.entries<CellObject>(book.Sheets['엑셀업로드양식']!);
  return cells
    .filter(([address]) => !address.startsWith('!') && utils.decode_cell(address).r === row - 1)
    .map(([address, cell]) => [address.replace(/\d+/, ''), cell]);
}

/**
 * Row 7 is the first below the headers. Empty cells don't come back, so a column that is absent
 * here was left blank.
 */
const written = (fields: Partial<HometaxExportRow>) =>
  Object.fromEntries(formRow(workbookOf([invoice(fields)]), 7).map(([column, { v }]) => [column, v]));

/**
 * The colours are those of the default palette for the indexes in `styles.ts`: FFCC00 for orange,
 * 99CCFF for blue and FFFF99 for yellow.
 */
const filledWith = (cells: [string, CellObject][], rgb: string) =>
  cells.filter(([, { s }]) => s?.fgColor?.rgb === rgb).map(([column]) => column);

// The fifteen orange letters and the 44 blue headers together account for all 59 columns.
test('the form has its 59 headers in row 6, the required ones in orange', () => {
  const book = workbookOf([]);
  expect(book.SheetNames).toEqual(['엑셀업로드양식', '항목설명']);
  const headers = formRow(book, 6);
  expect(filledWith(headers, 'FFCC00').join(' ')).toBe('A B C E F K M N T U W X AB AC BG');
  expect(filledWith(headers, '99CCFF')).toHaveLength(44);
  expect(Object.fromEntries(headers)).toMatchObject({
    T: { v: '공급가액' },
    AE: { v: '일자2\n(2자리, 작성년월 제외)' },
    BA: { v: '세액4' },
    BG: { v: '영수(01),\n청구(02)' },
  });
});

// Of the three addresses the first two fill R and S, and the third is left out. The second item
// has no name, quantity or price: it takes the invoice's label and a quantity of 1, and its unit
// price stays blank, while its zero amounts are written as 0.
test('every detail of an invoice stands in its column', () => {
  expect(
    written({
      cManager: '이하늘',
      cAddr: ' 경기 성남시\r\n  판교로 2 ',
      cEmail: 'a@sky.example, 없음; b@sky.example c@sky.example || 음식점',
      cBizType: '음식점 / 카페, 제과',
      receiptOrClaim: '01',
      note: '11월분',
      itemLines: [
        { name: '현수막', spec: '600x900', qty: 2.5, unitPrice: 4000, supply: 10_000, vat: 1000 },
        { supply: 0, vat: 0, note: '서비스' },
      ],
    }),
  ).toEqual({
    ...{ A: '01', B: '20261130', T: 10_000, U: 1000, V: '11월분', BG: '01' },
    ...{ C: '1234567890', E: '한빛사인', F: '김한빛', G: '서울 중구 을지로 1', H: '제조', I: '간판' },
    ...{ J: 'bill@hanbit.example', K: '9876543210', M: '하늘카페', N: '이하늘', O: '경기 성남시 판교로 2' },
    ...{ P: '음식점', Q: '카페, 제과', R: 'a@sky.example', S: 'b@sky.example' },
    ...{ W: '30', X: '현수막', Y: '600x900', Z: 2.5, AA: 4000, AB: 10_000, AC: 1000 },
    ...{ AE: '30', AF: '현수막 외 1건', AH: 1, AJ: 0, AK: 0, AL: '서비스' },
  });
});

test.each([
  ['VAT is a won short', [{ name: '가', supply: 10_000, vat: 999 }]],
  ['supply is a won over', [{ name: '가', supply: 10_001, vat: 1000 }]],
  ['lines are five', Array(5).fill({ name: '가', supply: 2000, vat: 200 })],
])('one item stands in when the %s', (_, itemLines) => {
  const cells = written({ itemLines });
  expect(cells).toMatchObject({ X: '현수막 외 1건', Z: 1, AA: 10_000, AB: 10_000, AC: 1000, BG: '02' });
  expect(cells).not.toHaveProperty('AE');
});

test('nothing is dated after today', () => {
  // Two lines of 5,000 and 500 match the totals, so both are kept and the second one's day can be
  // checked in AE.
  const itemLines = [1, 2].map(() => ({ supply: 5000, vat: 500 }));
  expect(written({ ymd: '2026-12-31', itemLines })).toMatchObject({ B: '20261209', W: '09', AE: '09' });
});

test('long texts are cut to what the portal takes, never within a character', () => {
  const long = '가'.repeat(200);
  // The building emoji takes two UTF-16 units, so the name has 46. Cutting at 45 leaves half of
  // it, which is dropped too, and 44 characters remain.
  const line = { name: `${'가'.repeat(44)}🏢`, spec: long, note: long, supply: 10_000, vat: 0 };
  expect(written({ vat: 0, note: long, itemLines: [line] })).toMatchObject({
    U: 0,
    V: '가'.repeat(120),
    X: '가'.repeat(44),
    Y: '가'.repeat(25),
    AD: '가'.repeat(40),
  });
});

test('a missing or short business number is counted and shown in yellow', () => {
  const rows = [invoice(), invoice({ cBizNo: '123-45' }), invoice({ cBizNo: undefined })];
  const supplier = { ...SUPPLIER, bizNo: '' };
  expect(exportWarnings(rows, supplier, true)).toEqual(
    expect.arrayContaining(['공급자 사업자번호 미등록', '거래처 사업자번호 미등록 2건 노란색 표시']),
  );
  expect(buildRowsMatrix(rows, supplier)).toMatchObject({ missingBizCount: 2, missingSupBiz: true });
  const book = workbookOf(rows, supplier);
  // Row 7 is yellow only for the supplier: the buyer's number there has ten digits, and the fill
  // doesn't depend on the check digit.
  expect([7, 8, 9].map((row) => filledWith(formRow(book, row), 'FFFF99').join())).toEqual([
    'C',
    'C,K',
    'C,K',
  ]);
});

test('the text form has 59 values a line, whatever the texts hold', () => {
  // Left as they are, the tab would add a column and the line break a row.
  const rows = [invoice({ vendorName: '하늘\t카페', note: '첫 줄\n둘째 줄' }), invoice({ cBizNo: '12' })];
  const lines = buildRowsMatrix(rows, SUPPLIER).tsvText.split('\r\n');
  const [first = [], second = []] = lines.map((line) => line.split('\t'));
  expect([lines.length, first.length, second.length]).toEqual([2, 59, 59]);
  // Counted from zero, these are columns M, T and V of the first row and K of the second, where
  // the short number is pasted without its warning style.
  expect([first[12], first[19], first[21], second[10]]).toEqual([
    '하늘 카페',
    '10000',
    '첫 줄 둘째 줄',
    '12',
  ]);
});

test('a registration number with one wrong digit, or two that changed places, shows', () => {
  // The first number is valid. The others change its last digit, swap its 7 and 8, and change its
  // third digit.
  const numbers = ['123-45-67891', '123-45-67890', '123-45-68791', '124-45-67891'];
  expect(numbers.map(isValidKoreanBizNoChecksum)).toEqual([true, false, false, false]);
});
