/*
 * Builds small workbooks in memory, passes them through `readContent` and compares what comes
 * back. The first group writes the XML parts by hand, so that it can hold odd, oversized or broken
 * markup, and expects either the materials or an error message. The second lets the spreadsheet
 * library write a bill whose headings change order, and checks the item's prices and the
 * contradiction found in its sum.
 */
import { utils, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { readContent } from './content';
import { buildZipStoreBlob } from './zip';

const READS = { materials: ['합판 T=12 31000'] };

const sheetOf = (rows: string) =>
  `<x:worksheet xmlns:x="urn:x"><x:sheetData>${rows}</x:sheetData></x:worksheet>`;
/**
 * The name is shared string 0, whose two runs must join to 합판, and the spec joins two inline runs.
 * O must give its stored 31000, not the 2 that its formula comes to.
 */
const plywood = (row: number) =>
  `<x:row r="${row}"><x:c r="B${row}" t="s"><x:v>0</x:v></x:c><x:c r="C${row}" t="inlineStr"><x:is><x:t>T=</x:t><x:t>12</x:t></x:is></x:c><x:c r="O${row}"><x:f>1+1</x:f><x:v>31000</x:v></x:c></x:row>`;

// An object is the content to be read, a string a piece of the error message. The 60,000 rows
// without cells must not count towards the limit that 20,001 filled ones break.
test.each([
  ['rich texts and prefixes', sheetOf(plywood(5)), READS],
  [
    'a form that is formatted far below its last row',
    sheetOf(plywood(5) + '<x:row r="9"/>'.repeat(60_000)),
    READS,
  ],
  ['a part that is cut short', sheetOf(plywood(5)).slice(0, -20), READS],
  [
    'more rows than the studio can take',
    sheetOf(
      plywood(5) +
        Array.from(
          { length: 20_001 },
          (_, n) => `<x:row r="${n + 6}"><x:c r="B1"><x:v>1</x:v></x:c></x:row>`,
        ).join(''),
    ),
    '20,000행이 넘는',
  ],
  ['elements in elements without an end', '<a>'.repeat(1000), '손상된 엑셀'],
  ['more than can be unpacked', ' '.repeat(101 * 1024 * 1024), '100MB가 넘는'],
])('%s', async (_, sheet, expected) => {
  // The sheet's name has spaces around it and its target starts with a slash; `readContent` must
  // still find it as 단가대비표.
  const blob = buildZipStoreBlob([
    {
      name: 'xl/workbook.xml',
      content: '<workbook xmlns:r="urn:r"><sheets><sheet name=" 단가대비표 " r:id="r1"/></sheets></workbook>',
    },
    {
      name: 'xl/_rels/workbook.xml.rels',
      content: '<Relationships><Relationship Id="r1" Target="/xl/worksheets/sheet1.xml"/></Relationships>',
    },
    { name: 'xl/sharedStrings.xml', content: '<sst><si><r><t>합</t></r><r><t>판</t></r></si></sst>' },
    { name: 'xl/worksheets/sheet1.xml', content: sheet },
  ]);
  // A rejection becomes its message, so one comparison serves both outcomes.
  const found = await readContent(new File([blob], '단가.xlsx'), false).then(
    ({ materials }) => ({
      materials: materials.map(({ name, spec, matUnit }) => `${name} ${spec} ${matUnit}`),
    }),
    (error) => error.message,
  );
  expect(found).toEqual(typeof expected === 'string' ? expect.stringContaining(expected) : expected);
});

const PARTS = { 재료비: 100, 노무비: 30, 경비: 5, 합계: 135 };
type Part = keyof typeof PARTS;

/** Two boards under headings in this order; `printed` stands in the sheet as their sum. */
async function readBill(order: readonly Part[], { hasHeadings = true, printed = 270 } = {}) {
  // Four blanks stand for A to D; a row with its own leading cells slices off as many.
  const pairs = (cells: (part: Part) => unknown[]) => ['', '', '', '', ...order.flatMap(cells)];
  // Without headings two empty rows remain, so the section stays in row 5, the item in 6 and the
  // sum in 7.
  const rows = [
    ['공종별내역서'],
    [],
    hasHeadings
      ? ['품  명', '규  격', '단위', '수량', ...pairs((part) => [[...part].join('  '), '']).slice(4)]
      : [],
    hasHeadings ? pairs(() => ['단  가', '금  액']) : [],
    ['010101 목공사'],
    ['보드', 'T=6', 'M2', 2, ...pairs((part) => [PARTS[part], 2 * PARTS[part]]).slice(4)],
    ['[ 합   계 ]', ...pairs((part) => ['', part === '합계' ? printed : 2 * PARTS[part]]).slice(1)],
  ];
  const book = utils.book_new();
  utils.book_append_sheet(book, utils.aoa_to_sheet(rows), '공종별내역서');
  const file = new File([write(book, { type: 'buffer', bookType: 'xlsx' })], '내역서.xlsx');
  const { sections, contradiction } = await readContent(file, true);
  const { matUnit, labUnit, expUnit } = sections[0]!.items[0]!;
  return { prices: [matUnit, labUnit, expUnit], contradiction };
}

test("a bill's headings say what its columns hold, and a sum that its rows don't come to is named", async () => {
  const usual = ['재료비', '노무비', '경비', '합계'] as const;
  const read = { prices: [100, 30, 5], contradiction: undefined };
  expect(await readBill(['노무비', '재료비', '경비', '합계'])).toEqual(read);
  expect(await readBill(['합계', '재료비', '노무비', '경비'])).toEqual(read);
  expect(await readBill(usual, { hasHeadings: false })).toEqual(read);
  // Two boards come to 200 + 60 + 10 = 270. One row allows a difference of 3 * 1 + 1 = 4, so 271
  // passes and 300 does not.
  expect(await readBill(usual, { printed: 271 })).toEqual(read);
  const contradiction = { printed: 300, read: 270 };
  expect(await readBill(usual, { printed: 300 })).toEqual({ ...read, contradiction });
});
