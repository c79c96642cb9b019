/*
 * Checks the writing of a workbook from the bytes of the archive up to the cells that a reader
 * gets back. Some tests compare raw bytes, XML or plain results of the helpers. Others send rows
 * through `makeSheetXml`, `buildXlsxPackageEntries` and `buildZipStoreBlob` and open the result
 * with a separate spreadsheet library, so a mistake in how these layers fit together shows as
 * well.
 */
import { read, utils } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { heightFor, quantity } from './cells';
import { buildXlsxPackageEntries } from './package';
import { colLetter, make13ColHeaderRows, makeSheetXml } from './sheet';
import { buildZodazStylesXml } from './styles';
import { buildZipStoreBlob, crc32 } from './zip';

test('the archive: checksum, sizes and names in bytes', async () => {
  // The customary check value of CRC-32; its top bit is set, so a signed result would fail here.
  expect(crc32(new TextEncoder().encode('123456789'))).toBe(0xcbf43926);
  // Without entries only the closing record of 22 bytes remains.
  expect(buildZipStoreBlob([]).size).toBe(22);
  const bytes = new DataView(await buildZipStoreBlob([{ name: '표지.xml', content: '가' }]).arrayBuffer());
  // The local header takes 30 bytes, the name 10 (two Korean letters of 3 bytes each and '.xml')
  // and the content 3, so the directory starts at 43.
  const directory = 30 + 10 + 3;
  expect([bytes.getUint16(26, true), bytes.getUint32(18, true)]).toEqual([10, 3]);
  // The last 6 bytes are the directory's offset in 4 and the length of an empty archive comment in
  // 2.
  expect([bytes.getUint32(directory, true), bytes.getUint32(bytes.byteLength - 6, true)]).toEqual([
    0x02014b50,
    directory,
  ]);
});

test('columns are named as a spreadsheet names them', () => {
  // Columns count from 1, and 702 = 26 × 26 + 26 is the last name of two letters.
  expect([0, 1, 26, 27, 52, 53, 702, 703].map(colLetter)).toEqual([
    '',
    'A',
    'Z',
    'AA',
    'AZ',
    'BA',
    'ZZ',
    'AAA',
  ]);
  expect(make13ColHeaderRows('제목', '').merges).toEqual(
    'A1:M1 A2:M2 E3:F3 G3:H3 I3:J3 K3:L3 A3:A4 B3:B4 C3:C4 D3:D4 M3:M4'.split(' '),
  );
});

test('cells of every kind, and a pasted control character that would spoil the file', async () => {
  // The lone surrogate must go, while the pair that makes up the emoji must survive.
  const cells = [
    { c: 1, v: 'a\u0000\u0008<b>&"\'\ud800 \u{1f3d7}', s: 8 },
    { c: 2, v: 0, f: 'A1<2' },
    { c: 3, v: '', f: 'B1', s: 10 },
    { c: 4, v: '', s: 9 },
    { c: 5, v: 3.595, f: '' },
  ];
  const xml = makeSheetXml([{ r: 1, ht: 28, cells }], [12], { showGridLines: false, showPageFooter: false });
  expect(xml).toContain('<row r="1" ht="28" customHeight="1">');
  expect(xml).toContain(
    '<c r="B1"><f>A1&lt;2</f><v>0</v></c><c r="C1" s="10"><f>B1</f></c><c r="D1" s="9"/><c r="E1"><v>3.595</v></c>',
  );
  expect(xml).not.toMatch(/mergeCells|headerFooter/);
  // The apostrophe is there on purpose: a quoted sheet name in a reference, as print titles need
  // it, has to double it.
  const sheets = [{ name: "표'지", printTitles: '$1:$4', xml }];
  const file = buildZipStoreBlob(buildXlsxPackageEntries(sheets, buildZodazStylesXml('none')));
  const book = read(await file.arrayBuffer());
  expect(book.Sheets["표'지"]!['A1'].v).toBe('a<b>&"\' \u{1f3d7}');
});

test('a theme colours the heads, the fills and the thin lines, and nothing else', () => {
  const styles = buildZodazStylesXml('mono_clean');
  // Cells point to their style by its position, so a style added or dropped in the middle would
  // give later cells another look.
  expect([...styles.matchAll(/count="(\d+)"/g)].map(([, count]) => Number(count))).toEqual([
    4, 8, 11, 7, 1, 45, 1,
  ]);
  expect(styles.match(/FF374151/g)).toHaveLength(10);
  expect(styles).toContain('<color rgb="FF111827"/>');
  expect(styles).toContain('<bottom style="double"><color rgb="FF000000"/></bottom>');
});

test('quantities are written with their thousands, and no whole one ends in a point', async () => {
  const typed = [12_000, 2.5, 5, 0];
  const xml = makeSheetXml([{ r: 1, cells: typed.map((qty, at) => quantity(at + 1, qty)) }], [12]);
  const file = buildZipStoreBlob(
    buildXlsxPackageEntries([{ name: '표지', printTitles: '', xml }], buildZodazStylesXml('')),
  );
  const { Sheets } = read(await file.arrayBuffer());
  // `raw: false` returns the text as formatted, so this tests the number formats and not just the
  // stored values.
  expect(utils.sheet_to_json(Sheets['표지']!, { header: 1, raw: false })).toEqual([
    ['12,000', '2.5', '5', '-'],
  ]);
});

test('a name that takes several lines has room for them', () => {
  const name = '천장 경량철골틀 및 석고보드 2겹 마감';
  // The short name keeps the least height of 18, and the undefined text beside it adds nothing;
  // the long one, at the same width of 28, needs 25.
  expect([heightFor(18, ['바닥 보양', 28], [undefined, 22]), heightFor(18, [name, 28])]).toEqual([18, 25]);
});
