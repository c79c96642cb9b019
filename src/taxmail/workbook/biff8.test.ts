/*
 * Builds workbooks and reads them back with a separate library, so the writer is checked against a
 * reader that shares none of its code. Where cell values can't show the layout, the tests walk the
 * raw records of the Workbook stream and compare bytes and offsets. The last tests cover container
 * sizes and the limits that make the writer throw.
 */
import { CFB, read, utils } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { buildBiff8XlsBytes, WorkbookTooLargeError, type XlsCell, type XlsSheetSpec } from './biff8';
import { buildCompoundFile, MAX_STREAM_BYTES } from './compound-file';

const open = (sheets: XlsSheetSpec[]) => read(buildBiff8XlsBytes(sheets), { WTF: true, cellStyles: true });

const streamOf = (file: Uint8Array): Buffer =>
  Buffer.from(CFB.find(CFB.read(Buffer.from(file), { type: 'buffer' }), 'Workbook').content);

/**
 * Each record is a 2-byte type, a 2-byte length and the body. The loop also stops at type 0,
 * because a short stream comes back padded with zeros.
 */
function recordsOf(sheets: XlsSheetSpec[]) {
  const stream = streamOf(buildBiff8XlsBytes(sheets));
  const records: { type: number; offset: number; body: Buffer }[] = [];
  for (let offset = 0; offset < stream.length && stream.readUInt16LE(offset); ) {
    const end = offset + 4 + stream.readUInt16LE(offset + 2);
    records.push({ type: stream.readUInt16LE(offset), offset, body: stream.subarray(offset + 4, end) });
    offset = end;
  }
  return { stream, ofType: (...types: number[]) => records.filter(({ type }) => types.includes(type)) };
}

test('another reader finds the sheets, values and widths', () => {
  const book = open([
    {
      name: '가'.repeat(40),
      colWidths: [12.5, 0, 300],
      rows: [
        ['간판 🏢', 0, -1.5, 50_000_000_000, '', null, Number.NaN],
        undefined,
        [{ v: '' }, { v: null }, { v: 7 }, { v: 7, t: 'n' }, '007'],
      ],
    },
    { rows: [['간판 🏢']] },
  ]);
  expect(book.SheetNames).toEqual(['가'.repeat(31), 'Sheet1']);
  const sheet = book.Sheets[book.SheetNames[0]!]!;
  const cells = Object.entries(sheet).filter(([address]) => !address.startsWith('!'));
  expect(Object.fromEntries(cells.map(([address, { v }]) => [address, v]))).toEqual({
    A1: '간판 🏢',
    B1: 0,
    C1: -1.5,
    D1: 50_000_000_000,
    G1: 'NaN',
    A3: '',
    C3: '7',
    D3: 7,
    E3: '007',
  });
  expect(sheet['!ref']).toBe('A1:G3');
  // 300 × 256 = 76,800 is above the cap of 65,000 units; width 0 writes no column record.
  expect(Array.from(sheet['!cols']!, (column) => column?.width)).toEqual([12.5, undefined, 65_000 / 256]);
  expect(book.Sheets.Sheet1!.A1.v).toBe('간판 🏢');
});

// After its counts and a first text of n characters, the string table's record has 8213 - 2n bytes left.
test.each([
  { what: 'a cut text goes on after an option byte', first: 4104, continued: [1, 0x63, 0] },
  { what: 'a text whose header does not fit starts without one', first: 4105, continued: [2, 0, 1] },
])('$what', ({ first, continued }) => {
  // With 4104, 5 bytes are left: 3 for the header of 'bc' and 2 for 'b', so 'c' (0x63) follows a
  // new option byte. With 4105, the 3 left have no room for a character, so 'bc' starts in the
  // next record.
  const texts = ['가'.repeat(first), 'bc', '', '나다'.repeat(6000)];
  const sheets = [{ rows: [texts.map((v) => ({ v }))] }];
  const records = recordsOf(sheets).ofType(0x00fc, 0x003c);
  expect([...records[1]!.body.subarray(0, 3)]).toEqual(continued);
  expect(Math.max(...records.map(({ body }) => body.length))).toBeLessThanOrEqual(8224);
  expect(utils.sheet_to_json(open(sheets).Sheets.Sheet1!, { header: 1 })).toEqual([texts]);
});

test('equal texts are stored once, and the string index points at every n-th of them', () => {
  const text = (n: number) => `품목${String(n).padStart(4, '0')}`;
  const { stream, ofType } = recordsOf([
    { rows: Array.from({ length: 2000 }, (_, n) => [text(n), text(0)]) },
  ]);
  const table = ofType(0x00fc, 0x003c);
  expect([table[0]!.body.readUInt32LE(0), table[0]!.body.readUInt32LE(4)]).toEqual([4000, 2000]);

  const index = ofType(0x00ff)[0]!.body;
  expect([index.readUInt16LE(0), index.length]).toEqual([16, 2 + 125 * 8]);
  for (let bucket = 0; bucket < 125; bucket++) {
    const offset = index.readUInt32LE(2 + bucket * 8);
    // Records are in stream order, so the last one starting before the string contains it.
    const record = table.findLast((candidate) => candidate.offset < offset)!;
    const inRecord = index.readUInt16LE(6 + bucket * 8);
    expect(inRecord).toBe(offset - record.offset);
    // The offset counts the 4-byte record header, which the body lacks; 3 more bytes skip the
    // text's length and option byte.
    const uncut = record.body.subarray(inRecord - 4 + 3).toString('utf16le', 0, 12);
    // A record's end may cut the text, so only the part present is compared; `|| 1` makes an empty
    // part fail.
    expect([stream.readUInt16LE(offset), uncut]).toEqual([6, text(bucket * 16).slice(0, uncut.length || 1)]);
  }
});

test('only the first sheet is selected, with its cursor on A7', () => {
  const { ofType } = recordsOf([{ rows: [] }, { rows: [] }]);
  expect(ofType(0x023e).map(({ body }) => body.readUInt16LE(0))).toEqual([0x06b6, 0x00b6]);
  expect(ofType(0x001d).map(({ body }) => body.readUInt16LE(1))).toEqual([6, 0]);
});

// Sizes are in 512-byte sectors, and one allocation sector maps 128. 126 data sectors, a directory
// and one allocation sector fill it exactly; with the header that is 129 × 512 = 66,048. One more
// byte needs another data sector and a second allocation sector.
test.each([
  [100, 5632],
  [126 * 512, 66_048],
  [126 * 512 + 1, 67_072],
  [254 * 512, 132_608],
  [MAX_STREAM_BYTES, 7_143_936],
])('a stream of %i bytes makes a file of %i', (size, fileSize) => {
  const stream = Buffer.alloc(size, '0123456');
  const file = buildCompoundFile('Workbook', stream);
  expect(file.length).toBe(fileSize);
  expect(streamOf(file).equals(Buffer.concat([stream], Math.max(4096, size)))).toBe(true);
});

// The last case passes the row and column limits, but its 400,000 number records of 18 bytes take
// 7,200,000 bytes.
test.each<[string, XlsCell[][]]>([
  ['65,536행', Array(65_537).fill([])],
  ['256열', [Array(257).fill(1)]],
  ['32,767자', [['가'.repeat(32_768)]]],
  ['7MB', Array(2000).fill(Array(200).fill(1))],
])('a workbook beyond %s is refused', (limit, rows) => {
  const build = () => buildBiff8XlsBytes([{ rows }]);
  expect(build).toThrow(WorkbookTooLargeError);
  expect(build).toThrow(limit);
});
