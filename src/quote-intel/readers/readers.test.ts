/*
 * Checks the readers from a finished input to the quotes or records that come out: workbooks and
 * CSV files, exported chats, and documents that a model reads. Tables are built in memory and pass
 * through a real workbook where its format matters, or go in as bare rows. Chats and model answers
 * are handed straight to their functions. The last tests talk to a model server that is started
 * once for the file, with its requests and localStorage emptied before each test. The firm's
 * profile lies in the shared state, so the test that sets it also clears it.
 */
import * as XLSX from '@e965/xlsx';
import iconv from 'iconv-lite';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ModelReply, type ModelServer, startModelServer } from '../../../test/model-server';
import { randomTable } from '../../../test/random-tables';
import { multiAiProviders } from '../../ai-engine/api';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { today } from '../../core/values/dates';
import { atOnce } from '../../core/values/slices';
import { parseKakaoTalkSubcontractTxt } from './chat-log';
import { casesOf, normalizeAiQuoteToMaster } from './extraction';
import { callGeminiQuoteExtractor } from './model';
import { quotesInSheets as readInSteps } from './spreadsheet';
import { readWorkbook, type Sheet } from './workbook';

const readSheets = (...file: Parameters<typeof readWorkbook>) => readWorkbook(...file).sheets;
/**
 * The reader works in steps; atOnce runs them through, so that a test can look at the result
 * directly.
 */
const quotesInSheets = (...workbook: Parameters<typeof readInSteps>) => atOnce(readInSteps(...workbook));
/**
 * Gives the first quote only. Tests of workbooks with several quotes call quotesInSheets.
 */
const quoteInSheets = (sheets: Sheet[], fileName: string, isCsv: boolean) =>
  quotesInSheets({ sheets }, fileName, isCsv)[0]!;

/**
 * Headings with spaces inside, an empty price and an empty amount are here on purpose. The items
 * come to 1,850,000 + 90,000 + 100,000 = 2,040,000, which agrees with the total rows. The second
 * row names both the customer and the sender, and only the first may become the client.
 */
const TABLE = [
  ['견적일자', new Date(Date.UTC(2024, 2, 5))],
  ['하늘카페 귀하', '', '상   호', '한빛사인'],
  [],
  ['No', '품 목', '규격', '수량', '단   가', '금   액'],
  [1, 'LED  채널간판', '4000x600', 1, 1_850_000, ''],
  [2, '현수막', '5m', 2, '', '90,000원'],
  [3, '계약금', '', 1, '₩100,000', ''],
  ['', '합   계', '', '', '', 2_040_000],
  ['', '공급가액', '', '', '', 2_040_000],
  ['', '부가세', '', '', '', 204_000],
];

function workbook(bookType: XLSX.BookType, rows: unknown[][] = TABLE): ArrayBuffer {
  const book = XLSX.utils.book_new();
  // The date in TABLE is made in UTC, where month 2 is March. Reading it in UTC as well keeps it
  // on 5 March in whatever time zone the test runs.
  const sheet = XLSX.utils.aoa_to_sheet(rows, { UTC: true, dateNF: 'm/d/yy' });
  XLSX.utils.book_append_sheet(book, sheet, '견적');
  return XLSX.write(book, { type: 'array', bookType });
}

/**
 * The quotation marks keep "45,000" in one cell. The first two lines hold the date and the client,
 * and a later test cuts off just these.
 */
const CSV =
  '견적일자,2024-03-05\n수신,하늘카페 귀하\n품목,규격,수량,단가,금액\n현수막,5m,2,"45,000","90,000"\n소계,,,,90000';

// Runs the same table through the present format and the old binary one. The banner has no price
// of its own: 90,000 for 2 gives 45,000.
test.each(['xlsx', 'biff8'] as const)('a price table in a workbook (%s) is read without a model', (type) => {
  const { quote } = quoteInSheets(readSheets(XLSX, workbook(type)), '견적.xlsx', false);
  expect(quote).toMatchObject({
    date: '2024-03-05',
    client: '하늘카페',
    source_type: 'excel',
    total_supply_amount: 2_040_000,
    items: [
      { name: 'LED 채널간판', specs: '4000x600', unit_price: 1_850_000, category: 'LED간판/채널' },
      { name: '현수막', qty: 2, unit_price: 45_000, amount: 90_000 },
      { name: '계약금', unit_price: 100_000 },
    ],
  });
  expect(quote!.items).toHaveLength(3);
});

test('cells that span the row number name an item, and what has no price in its column is left to the user', () => {
  // The row without a number and a name belongs to the banner above it. "운반비" stands in the number
  // column and has only an amount, which becomes its price. The night work has its price among the
  // remarks, so it is left out of the quote. The three items add up to the stated 190,000.
  const csv =
    '번호,품목,규격,단가,금액,비고\n1,현수막,5m,45000,90000\n,,3m,30000,30000\n운반비,,,,70000\n2,야간 작업,,,,"기본 150,000원"\n총 공사금액(VAT 별도),,,,190000';
  const { quote, leftOut } = quoteInSheets(readSheets(XLSX, csv), 'a.csv', true);
  expect(quote!.items.map(({ name, unit_price }) => `${name} ${unit_price}`)).toEqual([
    '현수막 45000',
    '현수막 30000',
    '운반비 70000',
  ]);
  expect(leftOut).toMatchObject([{ name: '야간 작업', unit_price: 150_000 }]);
});

test('what the firm sells for is learned, and not what it pays; a price that may be another is left to the user', () => {
  const read = (text: string) =>
    quoteInSheets(readSheets(XLSX, `하늘카페 귀하\n${text}`), '하늘카페.csv', true);
  // Each row has a price paid and a price asked. The amounts follow the second: 2 × 45,000 =
  // 90,000, where the price paid would give 36,000.
  const sold =
    '품목코드,품목명,수량,매입단가,판매단가,금액\nA01,명판,2,18000,45000,90000\nA02,배너,1,12000,30000,30000';
  expect(read(sold).quote!.items).toMatchObject([
    { name: '명판', unit_price: 45_000 },
    { name: '배너', unit_price: 30_000 },
  ]);
  // Both offers are sound in themselves, 2 × 150,000 = 300,000 and 2 × 200,000 = 400,000. Nothing
  // tells which one holds, so the item goes to the user and not into the quote.
  const offers = '품목,수량,A안 단가,A안 금액,B안 단가,B안 금액\n간판,2,150000,300000,200000,400000';
  expect(read(offers)).toMatchObject({ quote: { items: [] }, leftOut: [{ name: '간판' }] });
});

// The check goes one way. An item that the reader leaves out is no failure, but one that it
// teaches must have a name and an amount that the table really states.
test.each([false, true])(
  'a table of any firm teaches the prices that it says, or leaves them to the user; with headings of its own: %s',
  (hasOwnHeads) => {
    for (let seed = 0; seed < 150; seed++) {
      const { rows, goods, holdsVat, currency } = randomTable(seed, hasOwnHeads);
      const read = () => quoteInSheets([rows], '하늘카페 견적.xlsx', false);
      // A table in another currency has to be refused as a whole, so there are no items to
      // compare.
      if (currency) {
        expect(read, `${seed}`).toThrow('원화가 아니어서');
        continue;
      }
      const { quote } = read();
      // Learned prices are without VAT. Where the table's amounts hold it, 110,000 is expected as
      // 100,000.
      const net = goods.map(({ name, amount }) => ({ name, amount: holdsVat ? amount / 1.1 : amount }));
      for (const { name, amount } of quote?.items ?? []) {
        // Prices are rounded to whole won on the way, so an amount may be off by up to 3.
        const isSaid = net.some((good) => good.name === name && Math.abs(good.amount - amount) <= 3);
        // The message carries the seed and the whole table, since a failure in a loop of 150 would
        // otherwise not show its input.
        expect(isSaid, `${seed}: ${name} ${amount}\n${rows.map((row) => row.join('|')).join('\n')}`).toBe(
          true,
        );
      }
    }
  },
);

test('the formats of a workbook say what is a share and what no won', () => {
  const sheet = XLSX.utils.aoa_to_sheet([
    HEADER,
    ['일반관리비', '', 0.06, '', 300_000],
    ['철골', '', 1, 5000, 5000],
  ]);
  // C2 is the 0.06 in the quantity column. Shown as a percentage it is a share, so the row counts
  // as one piece for 300,000; taken for a quantity it would make the price 5,000,000.
  sheet.C2!.z = '0%';
  const book = XLSX.utils.book_new();
  XLSX.utils.book_append_sheet(book, sheet);
  // A function, because the sheet changes between the two readings: each call writes the workbook
  // anew and so picks up the format set last.
  const read = () =>
    quoteInSheets(readSheets(XLSX, XLSX.write(book, { type: 'array' })), '하늘카페.xlsx', false);
  expect(read().quote!.items).toMatchObject([{ qty: 1, unit_price: 300_000 }, { unit_price: 5000 }]);
  // D3 is the price of the second item. One cell in dollars is enough to have the whole workbook
  // refused.
  sheet.D3!.z = '[$$-409]#,##0.00';
  expect(read).toThrow('원화가 아니어서');
});

test('a CSV file is read as text; without a date and a client its name tells them', () => {
  const read = (text: string, name: string) => quoteInSheets(readSheets(XLSX, text), name, true).quote;
  expect(read(CSV, 'a.csv')).toMatchObject({
    date: '2024-03-05',
    client: '하늘카페',
    items: [{ unit_price: 45_000, amount: 90_000 }],
  });
  // Without its first two lines the table has neither date nor client. Both then come from the
  // file name, where the digits become the date and the word for a quote is dropped from the
  // client.
  const bare = CSV.split('\n').slice(2).join('\n');
  expect(read(bare, '20240307_미소치과 견적서.csv')).toMatchObject({
    date: '2024-03-07',
    client: '미소치과',
  });
});

/**
 * Has to stand above the next test.each, whose rows are built while the module loads. The test
 * further up may use it all the same, because its body runs later.
 */
const HEADER = ['품명', '규격', '수량', '단가', '금액'];

// The expected prices are per piece and without VAT. "5만5천원" is 55,000, and without a tenth on top
// 50,000. Where only the total holds VAT, the 50,000 stays as it is. Prices in thousands turn 25
// into 25,000. In the bill with two header rows the price is the 32,000 under the total, as 12.5 ×
// 32,000 = 400,000, and not the 20,000 for material.
test.each<[string, (string | number)[][], client: string, prices: number[]]>([
  [
    'a sentence above the table, the sender’s box first',
    [
      ['상 호', '한빛사인'],
      ['수신처', '미소치과 귀중'],
      ['아래 내역과 같이 견적합니다.', '합계금액', 49_500],
      HEADER,
      ['현수막', '5m', 1, 45_000, 45_000],
      ['부가가치세', '', '', '', 4500],
      ['총 견적금액', '', '', '', 49_500],
    ],
    '미소치과',
    [45_000],
  ],
  [
    'a bill of quantities with a header of two rows',
    [
      ['거래처명 : 금강건설'],
      ['품 명', '규격', '수량', '재료비', '', '합 계', ''],
      ['', '', '', '단가', '금액', '단가', '금액'],
      ['바닥 타일', '600각', 12.5, 20_000, 250_000, 32_000, 400_000],
      ['[ 합 계 ]', '', '', '', 250_000, '', 400_000],
    ],
    '금강건설',
    [32_000],
  ],
  [
    'prices with VAT',
    [
      ['상호(법인명)', '하늘카페'],
      HEADER,
      ['현수막', '', 2, '5만5천원', 110_000],
      ['합계 (VAT 포함)', '', '', '', 110_000],
    ],
    '하늘카페',
    [50_000],
  ],
  [
    'a sentence that says that the prices hold VAT',
    [
      ['수신 : 하늘카페 귀하'],
      HEADER,
      ['현수막', '', 1, 55_000, 55_000],
      ['합계', '', '', '', 55_000],
      ['※ 상기 금액은 부가세 포함 금액입니다.'],
    ],
    '하늘카페',
    [50_000],
  ],
  [
    'prices without VAT above a total that has it',
    [
      ['수신 : 하늘카페 귀하'],
      HEADER,
      ['현수막', '', 1, 50_000, 50_000],
      ['합계 50,000원 (VAT 포함 55,000원)'],
    ],
    '하늘카페',
    [50_000],
  ],
  [
    'prices in thousands',
    [['미소치과 2호점 귀하', '(단위: 천원)'], HEADER, ['필름 시공', '', 30, 25, 750]],
    '미소치과 2호점',
    [25_000],
  ],
])('%s', (_form, rows, client, prices) => {
  const { quote } = quoteInSheets(readSheets(XLSX, workbook('xlsx', rows)), 'a.xlsx', false);
  expect(quote!.client).toBe(client);
  expect(quote!.items.map(({ unit_price }) => unit_price)).toEqual(prices);
});

// The ledger has goods, a quantity, a price and an amount that fit together, 2 × 5,000 = 10,000,
// and must be refused nevertheless. The price list in dollars is the one case with a reason of its
// own; the others share the default.
test.each([
  ['a bank statement', '거래일시,내용,출금액,입금액,잔액\n2026-03-03,주유소,"70,000",0,"3,130,000"'],
  [
    'a ledger',
    '거래처별 원장\n일자,거래처,품목,수량,단가,금액,입금,잔액\n2025-01-05,하늘카페,간판,2,5000,10000,,10000',
  ],
  ['a list of expenses', '4월 지출내역\n날짜,내역,금액,비고\n2026-04-02,점심식대,"48,000",'],
  ['a list of clients', '거래처명,대표자,전화번호,사업자번호\n하늘카페,김하늘,0212345678,123-45-67890'],
  ['a price list in dollars', '품명,수량,단가(USD),금액(USD)\n네온튜브,40,12.5,500', '원화가 아니어서'],
])('%s teaches no prices and goes to no model', (_, text, reason = '견적서가 아니라') => {
  // The reader throws here and returns no fallback text, so there is nothing that could be passed
  // on to a model.
  expect(() => quoteInSheets(readSheets(XLSX, text), '자료.csv', true)).toThrow(reason);
});

/**
 * Builds two parties' boxes side by side, as on a printed statement. Each argument is the party's
 * role, its name and its registration number.
 */
const inColumns = (left: readonly string[], right: readonly string[]) => [
  [left[0], '상호', left[1], right[0], '상호', right[1]],
  ['', '등록번호', left[2], '', '등록번호', right[2]],
];
const US = ['한빛사인', '220-81-62517'];
const THEM = ['대성목재', '617-20-84301'];

// The second value is true where the firm pays the prices, false where it asks them, and undefined
// where it is neither party. The client is then the other side: the supplier in the first case,
// the customer in the second. The firm's name with a space in it still has to be recognised.
test.each<[string, boolean | undefined, string, unknown[][]]>([
  ['is addressed to the firm', true, '대성목재', [['수신: 한빛사인 귀하'], ['공급자 상호', '대성목재']]],
  [
    'names the firm as its buyer',
    true,
    '대성목재',
    [
      ['공급받는자', '한빛 사인'],
      ['공급자', '대성목재'],
    ],
  ],
  ['has the buyer on the left', true, '대성목재', inColumns(['공급받는자', ...US], ['공급자', ...THEM])],
  ['has the firm as its supplier', false, '대성목재', inColumns(['공급받는자', ...THEM], ['공급자', ...US])],
  ["is the firm's own order", true, '대성목재', [['발주서'], ['대성목재 귀중', '', '상호', '한빛사인']]],
  ['is addressed to a customer', false, '하늘카페', [['하늘카페 귀하'], ['상호', '한빛사인']]],
  [
    'is between two others',
    undefined,
    '대성목재',
    inColumns(['공급자', ...THEM], ['공급받는자', '하늘카페', '206-14-58825']),
  ],
])('whose prices a workbook holds that %s', (_, isFromSupplier, client, head) => {
  const firm = { companyName: US[0], bizNo: US[1] };
  const memo = { id: 'profile', scope: 'supplier_cfg', content: JSON.stringify(firm) };
  Object.assign(state, { memos: [memo] });
  // Object.assign changes the state silently. This call tells whatever is derived from the rows
  // that the memos are new.
  announceAllRows();
  const rows = [...head, HEADER, ['합판', '12T', 20, 32_000]];
  const read = quoteInSheets(readSheets(XLSX, workbook('xlsx', rows)), 'a', false);
  expect([read.isFromSupplier, read.quote!.client]).toEqual([isFromSupplier, client]);
  // The tests below expect a state without a profile: with one, the firm's name could decide whose
  // prices a sheet holds.
  Object.assign(state, { memos: [] });
  announceAllRows();
});

// With no firm in the state, only words can tell. "하청" and "매입" mark prices that are paid, "판매"
// and an addressee mark prices that are asked, and a bare price list stays undecided. "도매상가" is a
// place that happens to contain the word for wholesale, so it must not count as a hint.
test.each([
  ['하청단가표.xlsx', [], true],
  ['단가표.xlsx', [['2026년 매입 단가표']], true],
  ['판매단가표.xlsx', [], false],
  ['단가표.xlsx', [['수신: 하늘카페 귀하']], false],
  ['단가표.xlsx', [], undefined],
  ['도매상가 견적서.xlsx', [], undefined],
])('whose prices %s with %j holds', (name, head, isFromSupplier) =>
  expect(quoteInSheets([[...head, HEADER, ['각파이프', '50x50', 1, 28_500]]], name, false)).toMatchObject({
    isFromSupplier,
  }),
);

// The same row is read twice, with and without the price quoted to the customer. The 1,700,000
// beside the cost of 1,200,000 shows that the sheet is not a subcontractor's.
test('a sheet with its costs beside its prices is the firm’s own quote, and one with costs alone isn’t', () => {
  const row = ['도장', '우리도장', 1_200_000];
  const whose = (rows: (string | number)[][]) => quoteInSheets([rows], '단가표.xlsx', false).isFromSupplier;
  expect(
    whose([
      ['공사명', '외주처', '외주금액', '견적금액'],
      [...row, 1_700_000],
    ]),
  ).toBe(undefined);
  expect(whose([['공사명', '외주처', '외주금액'], row])).toBe(true);
});

test('the sums of a bill’s sections are no items', () => {
  // The line of the first sheet comes back as a heading above the details in the second. Learned
  // as an item, it would teach 6,727,936 as the price of one piece of demolition.
  const sections = [HEADER, ['010102 철거공사', '', 1, 6_727_936, 6_727_936]];
  const details = [HEADER, ['010102 철거공사'], ['천장 철거', '', 10, 6000, 60_000]];
  expect(quoteInSheets([sections, details], 'a.xlsx', false).quote!.items).toMatchObject([
    { name: '천장 철거', unit_price: 6000 },
  ]);
});

test('nor are those of a cover, also where not all of its sheets were read', () => {
  // Two lines of the cover are the sums of the sheets that follow: 2 × 500,000 and 40 × 15,000.
  // The electrical work has no sheet here, so its 800,000 is neither learned nor lost, but left to
  // the user.
  const cover = [
    ['공종', '금액'],
    ['간판공사', 1_000_000],
    ['도장공사', 600_000],
    ['전기공사', 800_000],
  ];
  const details = [
    [HEADER, ['채널간판', '', 2, 500_000, 1_000_000]],
    [HEADER, ['외벽 도장', '', 40, 15_000, 600_000]],
  ];
  expect(quoteInSheets([cover, ...details], 'a.xlsx', false)).toMatchObject({
    quote: { items: [{ name: '채널간판' }, { name: '외벽 도장' }] },
    leftOut: [{ name: '전기공사' }],
  });
});

test('in a workbook with a sheet for each customer, each is a quote and says whether VAT is in its prices', () => {
  const sheet = (client: string, price: number, vat: string) => [
    [`${client} 귀하`],
    HEADER,
    ['채널간판', '', 1, price],
    [vat],
  ];
  // Each sheet's note on VAT holds for that sheet alone. 110,000 becomes 100,000, while 1,650,000
  // stays, although the two come from one file.
  const sheets = [
    sheet('미소치과', 1_650_000, 'VAT 별도'),
    sheet('참좋은분식', 110_000, '부가세 포함 금액입니다'),
  ];
  expect(quotesInSheets({ sheets }, '견적모음.xlsx', false)).toMatchObject([
    { quote: { client: '미소치과', items: [{ unit_price: 1_650_000 }] } },
    { quote: { client: '참좋은분식', items: [{ unit_price: 100_000 }] } },
  ]);
});

test('what the firm reckoned for itself beside its quote is no price for customers', () => {
  const sheets = [
    [['하늘카페 귀하'], HEADER, ['채널간판', '', 1, 900_000, 900_000]],
    [HEADER, ['채널간판', '', 1, 500_000, 500_000]],
    [['발 주 서'], HEADER, ['아크릴 가공', '', 1, 20_000, 20_000]],
    [HEADER, ['운반비', '', 1, 50_000, 50_000]],
  ];
  // One name for each sheet, in the same order. They make the difference here: the second sheet
  // has the same item as the first at 500,000 instead of 900,000, and counts as a cost. The sheet
  // named "추가" joins the customer's quote, and the order stands by itself.
  const names = ['견적서', '실행내역', '발주', '추가'];
  expect(quotesInSheets({ sheets, names }, '간판.xlsx', false)).toMatchObject([
    { quote: { client: '하늘카페', items: [{ unit_price: 900_000 }, { unit_price: 50_000 }] } },
    { isFromSupplier: true, quote: { items: [{ unit_price: 500_000 }] } },
    { isFromSupplier: undefined, quote: { items: [{ unit_price: 20_000 }] } },
  ]);
});

test('an old web page that an accounting program has called ".xls" is read too', () => {
  const page =
    '<html><table><tr><td>품목</td><td>단가</td></tr><tr><td>현수막</td><td>45,000</td></tr></table></html>';
  // The page is in EUC-KR and not in UTF-8. The copy into a Uint8Array gives the bytes a buffer of
  // their own, as the one behind a Node Buffer may be larger than its content.
  const file = new Uint8Array(iconv.encode(page, 'euc-kr')).buffer;
  const { quote } = quoteInSheets(readSheets(XLSX, file), '하늘카페.xls', false);
  expect(quote).toMatchObject({ client: '하늘카페', items: [{ name: '현수막', unit_price: 45_000 }] });
});

test('a table that begins too far down is left to a model, with the beginning of the sheet', () => {
  // Thirty-five notes push the heading down to row 36. Of the 42 rows the fallback text keeps 35
  // lines, and no quote is made.
  const rows = [...Array.from({ length: 35 }, (_, n) => [`안내 ${n}`]), ...TABLE.slice(3)];
  const { quote, fallbackText } = quoteInSheets(readSheets(XLSX, workbook('xlsx', rows)), 'a.xlsx', false);
  expect(quote).toBeUndefined();
  expect(fallbackText.split('\n')).toHaveLength(35);
});

/**
 * Of the supplier's six messages two are prices. The one at 9:12 answers the question before it.
 * The next speaks of an account and a payment, and the one at 9:14 gives a size after the question
 * has had its answer. The bare "3만" has no question on its own day and doesn't say that it is a
 * price, whereas "개당" in the last message does.
 */
const DESKTOP = `대한아크릴 님과 카카오톡 대화
--------------- 2024년 3월 5일 화요일 ---------------
[김대표] [오전 9:10] 500*700 5T 다보현판 2개 얼마예요?
[대한아크릴] [오전 9:12] 개당 4만5천원입니다
[대한아크릴] [오전 9:13] 계좌로 50,000원 입금 부탁드려요
[대한아크릴] [오전 9:14] 규격은 4,000 입니다
--------------- 2024년 3월 6일 수요일 ---------------
[대한아크릴] [오후 1:00] 3만
[대한아크릴] [오후 1:02] 개당 3만원이요`;
/**
 * This export has no heading that names a partner and no divider between the days. Each message
 * brings its own date, and both senders may count as suppliers.
 */
const PHONE = `2024. 3. 5. 오전 9:10, 김대표 : A3 포맥스 3T 단가요
2024. 3. 5. 오전 9:12, 대한아크릴 : 7천원`;

/**
 * The reply runs over two lines, which have to be joined before it holds both goods and price. The
 * 27,000 is the exporter's own remark. The line about the photo is a notice and must not be added
 * to the message before it, nor may the line with the date of saving become part of any message.
 */
const ANDROID = `조성민 님과 카카오톡 대화
저장한 날짜 : 2026년 12월 2일 오전 9:01

2026년 12월 1일 오후 2:00
2026년 12월 1일 오후 2:00, 김대표 : 아크릴 5T 투명도 취급하세요?
2026년 12월 1일 오후 2:10, 조성민 : 각파이프 50x50 6m 는
28,500원이요
2026년 12월 1일 오후 2:11, 김대표 : 지난번엔 27,000원이었는데요
2026년 12월 1일 오후 2:12, 조성민님이 사진을 보냈습니다.`;

test('in a chat of two only the other one names costs, also in a message of several lines', () =>
  expect(parseKakaoTalkSubcontractTxt(ANDROID, '조성민.txt').records).toMatchObject([
    { date: '2026-12-01', vendor: '조성민', vendor_reply: '각파이프 50x50 6m 는 28,500원이요' },
  ]));

test('prices that subcontractors have named are found in a chat, with what was asked', () => {
  // The vendor is the sender of the message. What remains of the file name would serve only if
  // there were no sender.
  const { isChatLog, records } = parseKakaoTalkSubcontractTxt(DESKTOP, 'KakaoTalk_20240306_대한.txt');
  expect(isChatLog).toBe(true);
  expect(records).toMatchObject([
    {
      date: '2024-03-05',
      vendor: '대한아크릴',
      category: '아크릴다보현판',
      request_context: '500*700 5T 다보현판 2개 얼마예요?',
      sizes: ['500*700'],
      thickness: ['5T'],
      vendor_reply: '개당 4만5천원입니다',
    },
    { date: '2024-03-06', request_context: '(사진/도면 문의 건)', vendor_reply: '개당 3만원이요' },
  ]);
  expect(parseKakaoTalkSubcontractTxt(PHONE, 'a.txt').records).toMatchObject([
    { date: '2024-03-05', sizes: ['A3'], thickness: ['3T'], vendor_reply: '7천원' },
  ]);
  // A text with a price but without a chat message or a divider is no chat, so another reader may
  // still have it.
  expect(parseKakaoTalkSubcontractTxt('간판 견적 3만원', 'a.txt').isChatLog).toBe(false);
});

const SOURCE = { fileName: '견적_0305.pdf', hash: 'ab12', type: 'pdf_text' };

test('a model’s answer becomes a quote, which says whether the firm pays its prices', () => {
  // Only the first row survives. Its price comes from the amount, 90,000 / 2 = 45,000. The second
  // is beyond what isUnitPrice accepts, and the third has no name.
  const items = [
    { name: '아크릴 현판', specs: '500x700 5T', qty: 2, unit_price: 0, amount: 90_000 },
    { name: '땅값', unit_price: 50_000_000 },
    { unit_price: 5000 },
  ];
  // The slashes are deliberate: a date in any form but YYYY-MM-DD is dropped, and today's takes
  // its place.
  const answer = { date: '2024/03/05', items };
  const isCost = (doc_type?: string) => normalizeAiQuoteToMaster({ ...answer, doc_type }, SOURCE).isCost;
  expect([isCost('subcontract_quote'), isCost('customer_quote'), isCost('')]).toEqual([
    true,
    false,
    undefined,
  ]);
  const { quote } = normalizeAiQuoteToMaster(answer, SOURCE);
  expect(quote).toMatchObject({
    date: today(),
    client: '견적_0305',
    source_hash: 'ab12',
    total_supply_amount: 90_000,
    items: [{ unit_price: 45_000, category: '입체/스카시간판' }],
  });
  expect(casesOf(quote!, quote!.items, 'ab12')).toMatchObject([
    {
      vendor: '견적_0305',
      request_context: '아크릴 현판 500x700 5T (수량 2)',
      sizes: ['500x700'],
      thickness: ['5T'],
      vendor_reply: '45,000원',
    },
  ]);
  // Nothing says that VAT is included, but the items come to 110,000 and the supply total is
  // 100,000, which is that sum without VAT. So the price is 110,000 / 2 / 1.1 = 50,000. The
  // quantity comes as text, as models may send it.
  const withVat = { total_supply_amount: 100_000, items: [{ name: '현수막', qty: '2', amount: 110_000 }] };
  // Here the model has put the sum with VAT into the supply total. As it equals the sum of the
  // items and VAT is said to be included, the total is reduced as well.
  const saidToHold = { ...withVat, total_supply_amount: 110_000, vat_included: true };
  for (const answer of [withVat, saidToHold])
    expect(normalizeAiQuoteToMaster(answer, SOURCE).quote).toMatchObject({
      total_supply_amount: 100_000,
      items: [{ unit_price: 50_000 }],
    });
  for (const answer of [undefined, { is_quote: false, items }, { items: 'none' }])
    expect(normalizeAiQuoteToMaster(answer as never, SOURCE)).toEqual({});
});

const GOOGLE = `AIza${'c'.repeat(35)}`;
const GPT = `sk-proj-${'g'.repeat(40)}`;
/**
 * An empty list of items is still a reading, because isExtraction looks for the keys and not for
 * their content.
 */
const READING = { is_quote: true, items: [] };
const TALK: ModelReply = '안녕하세요! 무엇을 도와드릴까요?';

let server: ModelServer;
beforeAll(async () => {
  server = await startModelServer();
  server.redirectSettings();
});
afterAll(() => server.stop());
beforeEach(() => {
  // A new store for each test, so that keys saved by one are not found by the next. The last test
  // depends on having none.
  const memory = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => memory.get(key) ?? null,
    setItem: (key: string, text: string) => void memory.set(key, text),
    removeItem: (key: string) => void memory.delete(key),
  });
  state.workspaceId = 'firm';
  server.reset();
});

/**
 * Saving a key sends requests of its own to the server. They are cleared afterwards, so that a
 * test counts only those of the reading.
 */
async function connect(...keys: string[]) {
  for (const key of keys) expect(await multiAiProviders.verifyAndSaveAnyKey(key)).toMatchObject({ ok: true });
  server.reset();
}

test('a provider that only chats passes the document on; a model at its limit is left alone', async () => {
  await connect(GOOGLE, GPT);
  multiAiProviders.setActiveProvider('openai');
  server.script('openai', TALK);
  // The path through the providers: OpenAI only talks, the first Gemini model is at its limit, the
  // second talks, and the third gives the reading. That makes three requests to Gemini.
  server.script('gemini-3.8-flash', { status: 429, message: 'GenerateRequestsPerDay' });
  server.script('gemini', TALK, { json: READING });
  const document = { fileName: 'a.pdf', rawText: `현수막 45,000원 ${'가'.repeat(20_000)}` };
  expect(await callGeminiQuoteExtractor(document)).toEqual(READING);
  const google = server.requests.filter(({ provider }) => provider === 'gemini');
  expect(google.map(({ model }) => model)).toEqual([
    'gemini-3.8-flash',
    'gemini-3.6-flash',
    'gemini-3-flash-preview',
  ]);
  expect(google.every(({ key, keyInAddress }) => key === GOOGLE && !keyInAddress)).toBe(true);
  // The document has over 20,000 characters and is cut to 10,000. The bound leaves a little room
  // for the heading above the text.
  expect(google[0]!.body.contents[0].parts[1].text.length).toBeLessThan(10_050);

  server.requests.length = 0;
  await callGeminiQuoteExtractor({ fileName: 'a.png', mimeType: 'image/png', base64: 'AAAA' });
  // Talk doesn't bar a model as a limit does, so the second one is asked again. It gives a reading
  // this time, which is why no request follows it.
  expect(server.asked().at(-1)).toBe('gemini:gemini-3.6-flash');
});

test('without a key the user hears what to do', async () => {
  // There is a text to read, so the call can't end early with undefined: it is the lack of a key
  // that rejects it, before any model is asked.
  await expect(callGeminiQuoteExtractor({ fileName: 'a', rawText: 'a' })).rejects.toThrow(
    'AI API 키가 필요합니다',
  );
  expect(server.requests).toEqual([]);
});
