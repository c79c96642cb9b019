/*
 * Holds the money of quotes and statements to worked numbers, from the VAT split of one amount to
 * the finished message. Most cases follow one path: a text or a stored event becomes rows,
 * priceDocument turns these into supply, VAT and grand total, and the test compares them with what
 * was printed or booked. The contract's test needs an order, because booksOf must fill the ledger
 * before the event is priced. The others hand over their input directly. Many figures are chosen
 * so that rounding by a single won shows which way a total was reached.
 */
import { describe, expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import type { CalendarEvent, QuoteData, QuoteItem, VatMode } from '../../core/types';
import {
  combineDocuments,
  getQuoteVatBreakdown,
  lacksPrice,
  type PricedDocument,
  priceDocument,
} from '../documents/totals';
import { priceEventDocument } from './event-quote';
import { extractAmountFromQuoteMemo } from './memo-amount';
import { pastedInQuote, readPastedItems } from './pasted-rows';
import { toEditableItems, withItemField } from './rows';
import { buildQuoteShareText } from './share-text';

/**
 * The Omit leaves a shape that both getQuoteVatBreakdown and priceDocument fill, so that one
 * helper reads the results of either.
 */
const figures = ({ supply, vat, grandTotal }: Omit<PricedDocument, 'lines' | 'rawSum' | 'isFree'>) => [
  supply,
  vat,
  grandTotal,
];
/**
 * The quote is stored as JSON, so a field that is undefined is absent when it is read back. Being
 * last, `quote_data` wins over one in `fields`.
 */
const job = (fields: Partial<CalendarEvent>, quote: Partial<QuoteData>): CalendarEvent => ({
  id: 'job',
  title: '간판 교체',
  start_date: '2026-03-07',
  ...fields,
  quote_data: JSON.stringify(quote),
});

test('a contract that is lowered by a stage, which has its own bill, shows no discount', () => {
  // Its rows come to 44,000,000 and its amount is 30,800,000, so a line of -13,200,000 has to
  // close the gap. The bill booked below is of just that sum.
  const contract = anEvent({
    id: 'contract',
    client_name: PARTY,
    amount: 30_800_000,
    quote_data: { items: [{ name: '농로포장', qty: 1, unitPrice: 44_000_000 }], files: [], memo: '' },
  });
  // A function, since the lines have to be priced anew after booksOf has changed the ledger.
  const lastLine = () => priceEventDocument(contract).lines.at(-1);
  booksOf(contract);
  expect(lastLine()).toMatchObject({ name: '할인', amount: -13_200_000 });
  booksOf(contract, aDocument('sales', 13_200_000, { memo: '농로포장 1회 기성금' }));
  expect(lastLine()).toMatchObject({ name: '금액 조정', amount: -13_200_000 });
});

// Supply is rounded and the VAT is the rest: 1,000,000 / 1.1 gives 909,091 and leaves 90,909. On
// top, 1,234.5 becomes 1,235. An unknown mode counts as inclusive, and a negative amount or a text
// that is no number comes to zeros.
test.each([
  [1_000_000, 'inclusive', [909_091, 90_909, 1_000_000]],
  [12_345, 'exclusive', [12_345, 1235, 13_580]],
  [110_000, 'none', [110_000, 0, 110_000]],
  [1000, 'unknown', [909, 91, 1000]],
  [-5000, 'exclusive', [0, 0, 0]],
  ['abc', 'inclusive', [0, 0, 0]],
])('VAT of %s, %s', (amount, mode, expected) => {
  expect(figures(getQuoteVatBreakdown(amount, mode))).toEqual(expected);
});

describe('a document', () => {
  // Zero and an emptied field are quantities of nothing, so their lines cost 0; undefined alone
  // becomes 1.
  test('counts only a missing quantity as 1', () => {
    const items = [undefined, 0, '' as const, 2.5].map((qty) => ({ name: '시트', qty, unitPrice: 1000 }));
    expect(priceDocument({ items }).lines.map((line) => line.amount)).toEqual([1000, 0, 0, 2500]);
  });

  // The credit of -1,100 is split into -1,000 and -100, whereas getQuoteVatBreakdown by itself
  // gives zeros for an amount below zero.
  test('falls back to its total when the lines come to nothing, and keeps a credit negative', () => {
    expect(priceDocument({ items: [{ name: '간판', unitPrice: '' }], total: 500 }).grandTotal).toBe(500);
    expect(priceDocument({ title: '보수', total: 500 }).lines).toMatchObject([{ name: '보수', amount: 500 }]);
    expect(figures(priceDocument({ items: [{ name: '반품', unitPrice: -1100 }] }))).toEqual([
      -1000, -100, -1100,
    ]);
  });

  // Three times 33,333 is 99,999, one won less than was booked. With VAT, 110,000 / 3 is shown as
  // 36,667, though three of these would be 110,001, so the amount must come from the booking. Once
  // the quantity is edited the booking no longer holds, and 6 × 36,667 = 220,002 counts.
  test('prints ledger lines that hold a net price at their booked amount, until they are edited', () => {
    const items = [
      { name: '현수막', qty: 3, unitPrice: 33_333, supply: 100_000, tax: 10_000, total: 110_000 },
    ];
    const priced = priceDocument({ items, vatMode: 'inclusive' });
    expect(priced.lines[0]).toMatchObject({ unitPrice: 36_667, amount: 110_000 });
    expect(figures(priced)).toEqual([100_000, 10_000, 110_000]);

    const editable = toEditableItems(items, 'inclusive');
    expect(priceDocument({ items: editable }).grandTotal).toBe(110_000);
    expect(priceDocument({ items: [withItemField(editable[0]!, 'qty', '6')] }).grandTotal).toBe(220_002);
  });

  // 500 is not the tenth of 10,000, and must not be worked out again as 1,000.
  test('keeps a VAT that was typed in the ledger', () => {
    const items = [{ name: '자재', unitPrice: 10_000, supply: 10_000, tax: 500, total: 10_500 }];
    expect(figures(priceDocument({ items, vatMode: 'exclusive' }))).toEqual([10_000, 500, 10_500]);
  });
});

const net = [{ name: '간판', unitPrice: 100_000 }];
// The event's amount goes before a sum in the memo. What the memo says of VAT goes before the
// quote's mode: "VAT포함" keeps 1,500,000 in an exclusive quote, and "부가세 별도" makes 1,650,000 in an
// inclusive one. The booked total of 110,000 holds while the event's amount equals it; with an
// amount of 100,000 it does not.
test.each([
  ['an amount that holds its VAT', job({ amount: 1_100_000, vat_included: true }, {}), 1_100_000],
  ['an amount before the memo', job({ amount: 50_000 }, { memo: '150만원' }), 50_000],
  ['the memo last', job({}, { memo: '150만원', vatMode: 'exclusive' }), 1_650_000],
  ['a memo with the VAT inside', job({}, { memo: '150만원 VAT포함', vatMode: 'exclusive' }), 1_500_000],
  ['a memo with the VAT on top', job({}, { memo: '150만원 부가세 별도', vatMode: 'inclusive' }), 1_650_000],
  [
    'booked totals',
    job({ amount: 110_000 }, { items: net, supplyAmount: 100_000, totalAmount: 110_000 }),
    110_000,
  ],
  [
    'lines changed since',
    job({ amount: 100_000 }, { items: net, supplyAmount: 100_000, totalAmount: 110_000 }),
    100_000,
  ],
])('a stored event: %s', (_, event, total) => {
  expect(priceEventDocument(event).grandTotal).toBe(total);
});

// A name that speaks of a discount turns the typed price negative. Goods whose names merely
// contain such a word keep theirs, as do the 12 volts of "DC" beside the discount "D.C".
test.each([
  ['단골 할인', -50_000],
  ['네고', -50_000],
  ['끝자리 절삭', -50_000],
  ['원단위 절사', -50_000],
  ['단수정리', -50_000],
  ['오픈 할인 (5%)', -50_000],
  ['할인 행사 현수막', 50_000],
  ['D.C', -50_000],
  ['LED 모듈 12V DC', 50_000],
])('the price of "%s" typed as 50,000 is %i', (name, price) => {
  expect(withItemField({ name, qty: 1, unitPrice: '' }, 'unitPrice', 50_000).unitPrice).toBe(price);
  // Now the price is there first and the name grows by one character at a time. "할인 행사 현수막" passes
  // through "할인" on its way, and must still end at 50,000.
  let row: QuoteItem = { name: '', qty: 1, unitPrice: 50_000 };
  for (let length = 1; length <= name.length; length++)
    row = withItemField(row, 'name', name.slice(0, length));
  expect(row.unitPrice).toBe(price);
});

// An amount of 0 does not say by itself that the work is free: without `isFree` the rows' 3 ×
// 30,000 stand. With it, a line of -90,000 brings the total to 0, so that the client still sees
// what the gift is worth.
test('a job whose amount was emptied is offered at what its rows come to, and a gift is called one', () => {
  const items = [{ name: '현수막', qty: 3, unitPrice: 30_000 }];
  const priced = (isFree?: boolean) =>
    priceEventDocument(job({ amount: 0 }, { items, isFree, isSalesStatement: true, totalAmount: 0 }));
  expect(priced()).toMatchObject({ grandTotal: 90_000, lines: [{ amount: 90_000 }] });
  expect(priced(true)).toMatchObject({ grandTotal: 0, lines: [{}, { name: '무상 제공', amount: -90_000 }] });
  const text = buildQuoteShareText({ items, booked: { supply: 0, vat: 0, total: 0 } });
  expect(text).toContain('💰 합계금액: 0원 (무상 제공)');
});

// The three pieces are 100,005 and their VAT 10,001, so 110,006 in all. Two such documents must
// come to 220,012, though the VAT on 200,010 at once would give 220,011. Where the modes differ,
// the lines are combined with their VAT inside.
test('combined documents come to the sum of their totals', () => {
  const thirds = [1, 2, 3].map((n) => ({ name: `조각 ${n}`, unitPrice: 33_335 }));
  const exclusive = priceDocument({ items: thirds, vatMode: 'exclusive' });
  const mixed = priceDocument(combineDocuments([exclusive, priceDocument({ total: 110_000 })]));
  expect(mixed).toMatchObject({ vatMode: 'inclusive', rawSum: 220_006, grandTotal: 220_006, vat: 20_001 });

  const equal = priceDocument(combineDocuments([exclusive, exclusive]));
  expect(equal).toMatchObject({ vatMode: 'exclusive', rawSum: 200_010, grandTotal: 220_012 });
  expect(equal.lines[0]!.unitPrice).toBe(33_335);

  // Apart, each 85,000 holds a VAT of 7,727, together 15,454. Taken from the 170,000 at once it is
  // 15,455.
  const halves = [1, 2].map(() => priceDocument({ total: 85_000 }));
  expect(priceDocument(combineDocuments(halves)), 'as on their tax invoice').toMatchObject({ vat: 15_455 });
});

// The 110,000 covers both rows of the first document, so these lack nothing although they have no
// price of their own. The second has no such total, which leaves its 현수막 open.
test('in a combined document work lacks its price only where no price was agreed on for all of it', () => {
  const agreed = { items: [{ name: '간판' }, { name: '시트' }], total: 110_000 };
  const forgotten = { items: [{ name: '배너', unitPrice: 50_000 }, { name: '현수막' }] };
  const { lines } = priceDocument(combineDocuments([agreed, forgotten].map(priceDocument)));
  expect(lines.filter(lacksPrice).map(({ name }) => name)).toEqual(['현수막']);
});

// Sums in one memo are added, and a price for one is multiplied: 20 × 5,000 + 30,000 = 130,000. A
// written product counts once, by its result. Years, phone and registration numbers, sizes and a
// range such as "30~40만원" are no amounts and come to 0.
test.each([
  ['전면간판 120만 + 유리시트 30만', 1_500_000],
  ['스티커 20장 개당 5천원 + 배너 삼만원', 130_000],
  ['3만 5천원', 35_000],
  ['1.5만', 15_000],
  ['1,500만원', 15_000_000],
  ['2024년 시공 예정', 0],
  ['연락처 010-1234-5678', 0],
  ['2026-03-07 설치 850,000원', 850_000],
  ['사각간판 1: 3,600 × 729 mm (면적 2.6229 ㎡)', 0],
  ['현수막 5000x900mm 2장 개당 4만원', 80_000],
  ['전면간판 120만\n유리시트 30만', 1_500_000],
  ['2EA × 850,000 = 1,700,000', 1_700_000],
  ['₩850,000', 850_000],
  ['전면 4500x900, 돌출 1200x600', 0],
  ['현관 비번 1004, 사업자 1234567890', 0],
  ['사업자 123-45-67890', 0],
  ['예상 30~40만원', 0],
])('the amount in the memo "%s"', (memo, amount) => {
  expect(extractAmountFromQuoteMemo(memo)).toBe(amount);
});

// The figures of a row decide what they are. 1,000 × 50 = 50,000 confirms a quantity of 1,000, but
// the 600 in front of 20000 is a price, as nothing confirms it. "3장" at "35만원" becomes one piece,
// since 350,000 can't be divided by 3, while 1,200,000 under "금액" makes three of 400,000. Sums,
// VAT and row numbers become no rows, and the firm's purchase price and margin must not reach the
// note.
test.each([
  [
    '전면 채널간판\t2\t850,000\t야간작업',
    [{ name: '전면 채널간판', qty: 2, unitPrice: 850_000, spec: '1식', note: '' }],
  ],
  ['No\t품명\t수량\r\n1\t전면간판\t1\t1,500,000원', [{ name: '전면간판', qty: 1, unitPrice: 1_500_000 }]],
  ['7\t돌출간판\t300,000', [{ qty: 1, unitPrice: 300_000 }]],
  ['50000\t현수막', [{ name: '현수막', unitPrice: 50_000 }]],
  ['볼트\t600\t20000', [{ qty: 1, unitPrice: 600 }]],
  ['전단지\t1,000\t50\t50,000', [{ qty: 1000, unitPrice: 50 }]],
  ['전면간판\t2EA × 850,000 = 1,700,000', [{ name: '전면간판', qty: 2, unitPrice: 850_000 }]],
  ['전단지\t수량: 1,000장\t₩50\t₩50,000', [{ name: '전단지', qty: 1000, unitPrice: 50 }]],
  ['현수막\t3장\t35만원\n합 계\t\t350,000\n부가세\t35,000', [{ name: '현수막', qty: 1, unitPrice: 350_000 }]],
  ['명함\t500매\t50\t25,000\n총 공사비\t25,000\nVAT 10%\t2,500', [{ name: '명함', qty: 500, unitPrice: 50 }]],
  ['할인\t1\t-50,000', [{ qty: 1, unitPrice: -50_000 }]],
  [
    '2025-03-05\t현수막\t2\t30,000\t60,000\n25/03/06\t간판\t1\t500,000',
    [
      { name: '현수막', qty: 2, unitPrice: 30_000, note: '2025-03-05' },
      { name: '간판', qty: 1, unitPrice: 500_000, note: '25/03/06' },
    ],
  ],
  [
    '콘크리트\t25-21-12\t6\t95,000\n네고금액\t-5,000\n철거공사 계\t565,000\nSUB TOTAL\t565,000',
    [{ qty: 6, spec: '25-21-12' }, { unitPrice: -5000 }],
  ],
  ['신발장\t1200\t1\t450,000', [{ qty: 1, unitPrice: 450_000, spec: '1200' }]],
  ['유리\t1200\t2400\t2\t150,000\t300,000', [{ qty: 2, unitPrice: 150_000, spec: '1200×2400' }]],
  ['품목\t단가\t수량\t금액\n배너\t45,000\t3\t135,000', [{ qty: 3, unitPrice: 45_000 }]],
  ['품목\t규격\t금액\n신발장\t1200\t450,000', [{ qty: 1, unitPrice: 450_000, spec: '1200' }]],
  ['품목\t수량\t단가\n필름\t12m\t18,000원', [{ spec: 'm', qty: 12, unitPrice: 18_000 }]],
  ['목수\t3명\t280,000\t840,000', [{ spec: '명', qty: 3, unitPrice: 280_000 }]],
  ['견적금액\t이백만원정\t₩2,000,000\n품명\t수량\t단가\n철거\t1\t2,000,000', [{ name: '철거' }]],
  ['현수막\t30,000\t2\t60,000', [{ qty: 2, unitPrice: 30_000 }]],
  ['유리\t1200\t2400\t2\t150,000', [{ qty: 2, unitPrice: 150_000 }]],
  ['품명\t가로\t단가\t수량\t금액\n거울\t900\t85,000\t2\t170,000', [{ qty: 2, unitPrice: 85_000 }]],
  [
    '품명\t규격\t단위\t수량\t단가\n강마루\t㎡\t㎡\t32\t45,000\n채널\tH450\t식\t1\t450,000',
    [{ spec: '㎡' }, { spec: 'H450 / 식' }],
  ],
  ['자재 반품\t1\t(150,000)', [{ qty: 1, unitPrice: -150_000 }]],
  ['품명\t수량\t금액\n간판\t3\t1,200,000', [{ qty: 3, unitPrice: 400_000 }]],
  ['품명\t단위\t수량\t단가\t금액\n공과잡비\t%\t5\t\t264,000', [{ qty: 1, unitPrice: 264_000 }]],
  // Only the sums tell that what stands under "인건" is money, and in thousands too.
  [
    '단위: 천원\n공종\t물량\t재료\t인건\t계\n철거\t1\t0\t800\t800\n목공\t1\t1,500\t1,200\t2,700',
    [
      { qty: 1, unitPrice: 800_000 },
      { qty: 1, unitPrice: 2_700_000 },
    ],
  ],
  ['품명\t수량\t단가\t금액\n시안비\t1\t0\t무상', [{ qty: 1, unitPrice: 0 }]],
  [
    '품명\t수량\t매입단가\t단가\t금액\t마진\n간판\t2\t120,000\t200,000\t400,000\t40%',
    [{ name: '간판', qty: 2, unitPrice: 200_000, note: '' }],
  ],
  ['배너 할인가\t10\t30,000\t300,000', [{ name: '배너 할인가', qty: 10 }]],
  ['8\t\t\n9\t시공비\t\n1\t2\n가\t나\n간판 100000', []],
])('pasted cells %j', (text, items) => {
  // toMatchObject compares the length of arrays too, so a row too many fails, while fields that a
  // case does not name go unchecked.
  expect(readPastedItems(text)).toMatchObject(items);
});

// The price of one is put together from its parts: 2,973 + 12,165 = 15,138, or 2,100,000 / 35 =
// 60,000 where there are only amounts. In the last sheet 121,000 / 11 would give 11,000, which is
// the price with its VAT and not the one wanted.
test.each([
  [
    'a price and an amount for each',
    '수량\t재료단가\t재료비\t노무단가\t노무비\t합계',
    '12.5\t2,973\t37,162\t12,165\t152,062\t189,224',
    12.5,
    15_138,
  ],
  [
    'the same with their sum',
    '수량\t재\t재\t노\t노\t경\t경\t계\t계',
    '85\t0\t0\t19,320\t1,642,200\t0\t0\t19,320\t1,642,200',
    85,
    19_320,
  ],
  [
    'unit prices, and one amount',
    '수량\t재료비\t노무비\t경비\t계\t금액',
    '120\t3,000\t12,000\t0\t15,000\t1,800,000',
    120,
    15_000,
  ],
  ['amounts alone', '수량\t재료비\t노무비\t계', '35\t900,000\t1,200,000\t2,100,000', 35, 60_000],
  [
    'a VAT column, which is no part of the price',
    '수량\t단가\t공급가액\t세액\t합계',
    '11\t10,000\t110,000\t11,000\t121,000',
    11,
    10_000,
  ],
])('a pasted sheet of material and labour with %s', (_, head, cells, qty, unitPrice) => {
  // The bare 9.5 stands under "규격", so it has to become the spec and not a quantity.
  const text = `품명\t규격\t단위\t${head}\n석고보드\t9.5\t틀\t${cells}`;
  expect(readPastedItems(text)).toMatchObject([{ name: '석고보드', spec: '9.5 / 틀', qty, unitPrice }]);
});

// "목공사" is the first text of its row, yet the head puts the name in the second column, so the
// trade goes to the note. The next row begins with an empty cell. The subtotal of 2,040,000 is
// what both rows come to, and adds none.
test("a pasted sheet's head says which text is the name, also where the trade stands in front of the first row", () => {
  const head = '공종\t품명\t규격\t단위\t수량\t단가\t금액\t비고';
  const rows =
    '목공사\t석고보드\t9.5T\t㎡\t120\t15,000\t1,800,000\t\n\t천장틀\t\t㎡\t30\t8,000\t240,000\t보강';
  expect(readPastedItems(`${head}\n${rows}\n소계\t\t\t\t\t\t2,040,000`)).toMatchObject([
    { name: '석고보드', spec: '9.5T / ㎡', note: '목공사' },
    { name: '천장틀', spec: '㎡', note: '보강' },
  ]);
});

/**
 * The rows come to 1,000,000 + 20 × 45,000 = 1,900,000. The line break at the end lets each foot
 * start a line of its own.
 */
const ROWS = '품명\t수량\t단가\t금액\n철거\t1\t1,000,000\t1,000,000\n가벽\t20\t45,000\t900,000\n';
// Behind each foot stands what it comes to with prices that hold the VAT, then with VAT on top.
// Where 1,900,000 already holds it, the net prices in whole won are 909,091 and 40,909; these come
// to 1,727,271, and with VAT to 1,899,998, so the two won are told. A deposit and the rest to pay
// divide the price and don't change it.
test.each([
  ['부가세\t\t\t190,000\n총합계\t\t\t2,090,000\n단수정리\t\t\t-10,000', 2_080_000, 2_080_000],
  ['합계(VAT포함)\t\t\t2,090,000', 2_090_000, 2_090_000],
  ['\t\t\t1,900,000\t190,000\t2,090,000', 2_090_000, 2_090_000],
  ['할인금액\t\t\t100,000\n합계\t\t\t1,800,000', 1_800_000, 1_980_000],
  ['직접공사비\t\t\t1,900,000\n이윤\t5%\t\t95,000\n합계\t\t\t1,995,000', 1_995_000, 2_194_500],
  ['합계(부가세 포함)\t\t\t1,900,000', 1_900_000, '붙여넣은 품목은 1,899,998원'],
  // The price that remains to pay, under whatever name.
  ['합계\t\t\t1,900,000\n네고금액(VAT별도)\t\t\t1,800,000', 1_980_000, 1_980_000],
  ['합계(만원단위 절사)\t\t\t1,850,000', 1_850_000, 2_035_000],
  ['견적금액(VAT별도)\t\t\t1,900,000\n최종 견적가\t\t\t1,900,000', 2_090_000, 2_090_000],
  ['합계\t\t\t1,900,000\n계약금(30%)\t\t\t570,000\n잔금\t\t\t1,330,000', 1_900_000, 2_090_000],
  ['부가세\t\t\t190,000\n총합계\t\t\t2,090,000\n절사 후 금액\t\t\t2,000,000', 2_000_000, 2_000_000],
  ['운반비\t\t\t별도 협의\n합계\t\t\t2,000,000', '표의 합계는 2,000,000원', '표의 합계는 2,000,000원'],
])(
  'a pasted quote with %j below comes to the total printed there, or says that it does not',
  (foot, ...expected) => {
    // A doubt takes the place of the total, so a case that expects a number also proves that
    // nothing was doubted.
    const totals = (['inclusive', 'exclusive'] as const).map((vatMode) => {
      const { rows, doubt } = pastedInQuote(ROWS + foot, vatMode);
      return doubt || priceDocument({ items: rows, vatMode }).grandTotal;
    });
    expect(totals).toEqual(expected.map((e) => (typeof e === 'string' ? expect.stringContaining(e) : e)));
  },
);

// Twenty at 45 thousand are 900,000. The unit may stand above the table, in its title or in one
// column's head, which then holds for that column alone. Without a head, or with 1,900,000 under
// "천원", the user is told of the unit instead.
test.each([
  ['(단위: 천원)\n품명\t수량\t단가\t금액\n가벽\t20\t45\t900\n합계\t\t\t900', 900_000],
  ['(Unit: KRW 1,000)\nItem\tQty\tUnit Price\tAmount\n가벽\t20\t45\t900', 900_000],
  ['견적서\t\t(만원)\n품명\t수량\t단가\t금액\n가벽\t20\t4.5\t90\n네고금액\t\t\t85', 850_000],
  ['품명\t수량\t단가(원)\t금액(천원)\n가벽\t20\t45,000\t900\n합계\t\t\t900', 900_000],
  ['품명\t수량\t"단가\n(천원)"\t"금액\n(천원)"\n"가벽\n(""석고"")"\t20\t45\t900', 900_000],
  ['단위: 천원\n가벽\t20\t45\t900', '금액 단위가 천원'],
  ['단위: 천원\n품명\t수량\t금액\n가벽\t1\t1,900,000', '금액 단위가 천원'],
])('the money of a pasted table %j is in the unit that it names, or in doubt', (text, expected) => {
  const { rows, doubt } = pastedInQuote(text, 'inclusive');
  if (typeof expected === 'string') expect(doubt).toContain(expected);
  else expect([priceDocument({ items: rows }).grandTotal, doubt]).toEqual([expected, '']);
  // A quoted cell may hold a line break, which becomes a space, and doubled quotes, which become
  // single ones.
  expect(rows[0]!.name).toMatch(/^가벽(?: \("석고"\))?$/);
});

// 1,800,000 and its tenth are the 1,980,000 above, so the two agree and the price stays net.
test('a total above the table may add the VAT that its rows are without', () => {
  const text = '총 견적금액: 1,980,000원 (VAT 포함)\n품명\t수량\t단가\t금액\n간판\t1\t1,800,000\t1,800,000';
  expect(pastedInQuote(text, 'exclusive')).toMatchObject({ rows: [{ unitPrice: 1_800_000 }], doubt: '' });
});

test('a total above the table and a VAT column without one agree with the rows', () => {
  const text =
    '견적금액\t(₩2,200,000)\n품명\t수량\t단가\t공급가액\t세액\n간판\t1\t2,000,000\t2,000,000\t200,000';
  const { rows, doubt } = pastedInQuote(text, 'inclusive');
  expect([priceDocument({ items: rows }).grandTotal, doubt]).toEqual([2_200_000, '']);
});

// Empty price cells must not turn the 6 into a price: the row stays, at 0.
test("a buyer's bill of quantities keeps its quantities, and its prices stay open", () => {
  const text = '품명\t규격\t수량\t단위\t단가\t금액\n방화문\t1000x2100\t6\t개소\t\t\n운반비\t\t\t\t\t50,000';
  expect(readPastedItems(text)).toMatchObject([
    { name: '방화문', qty: 6, unitPrice: 0 },
    { name: '운반비', qty: 1, unitPrice: 50_000 },
  ]);
});

// "5m" is no quantity, as 3 × 45,000 = 135,000 shows. With no head to say whom "긴급" and "야간" are
// meant for, the note stays empty.
test('without a head, a size behind the name is the spec, and words that may be the firm’s own stay out', () => {
  expect(readPastedItems('1\t현수막\t5m\t3\t45000\t135000\t긴급\t야간')).toEqual([
    { name: '현수막', spec: '5m', qty: 3, unitPrice: 45_000, note: '' },
  ]);
  expect(readPastedItems('배너\t600×1800\t장\t12\t30000\n아크릴\t㎡\t2.64\t90000')).toMatchObject([
    { spec: '600×1800 / 장', qty: 12, note: '' },
    { spec: '㎡', qty: 2.64, note: '' },
  ]);
});

test('a message without VAT speaks of none', () => {
  const text = buildQuoteShareText({ title: '현수막', total: 110_000, vatMode: 'none' });
  expect(text).toContain('💰 합계금액: 110,000원 (부가세 미적용)');
  // The pattern has "부 가 세" with its spaces, as the VAT line spells it, so "부가세 미적용" may stay.
  expect(text).not.toMatch(/VAT|부 가 세/);
});

// splitSpec takes "장" as a unit without a size, and parts "3mm / ㎡" into the size in brackets and
// the unit behind the quantity.
test('a message counts in the unit that the spec names', () => {
  const items = [
    { name: '전단', spec: '장', qty: 30, unitPrice: 100 },
    { name: '시트', spec: '3mm / ㎡', qty: 2, unitPrice: 5000 },
  ];
  expect(buildQuoteShareText({ items })).toContain(
    '1. 전단 : 30장 × 100원 = 3,000원\n2. 시트 [3mm] : 2㎡ × 5,000원 = 10,000원',
  );
});

// `vatIncluded` without a `vatMode` means VAT on top. The second item has neither name nor price,
// so it gets the default name and only its quantity. The text ends at the total because nothing
// was paid and no bank account or company name is set up.
test('the messenger text', () => {
  const items = [{ name: '간판', spec: '4m', qty: 2, unitPrice: 500_000, note: '야간' }, { name: '' }];
  expect(
    buildQuoteShareText({
      client: '한빛카페',
      dateStr: '2026-03-07',
      items,
      memo: '철거 포함',
      vatIncluded: true,
    }),
  ).toBe(
    `📐 [견적서 안내] 한빛카페 귀하
• 건명: -
• 일자: 2026-03-07
──────────────────
[산출 품목 내역] (단가 부가세 별도)
1. 간판 [4m] (야간) : 2 × 500,000원 = 1,000,000원
2. 품목 : 수량 1
──────────────────
[견적 상세 메모]
철거 포함
──────────────────
• 공급가액(VAT 별도): 1,000,000원
• 부 가 세(10%): 100,000원
💰 합계금액(VAT 포함): 1,100,000원`,
  );
});

// The rows come to 600,000 + 2,395,000 = 2,995,000, and 299,500 is the tenth of it. As VAT it goes
// into the prices of a quote that holds it; under "비고" the same figure changes nothing.
test.each([
  ['부가세\t299,500', 3_294_500],
  ['VAT 별도', 3_294_500],
  ['비고\t299,500', 2_995_000],
])('a pasted table with "%s" below comes to %i in a quote whose prices hold the VAT', (line, total) => {
  const text = `품명\t수량\t단가\n철거\t40\t15,000\n가벽\t20\t119,750\n${line}`;
  // Cut to the two goods, so that a row made from the line below can't disturb the comparison.
  const items = readPastedItems(text).slice(0, 2);
  const rowsIn = (vatMode: VatMode) => pastedInQuote(text, vatMode).rows.slice(0, 2);
  expect(
    rowsIn('inclusive').reduce((sum, { qty, unitPrice }) => sum + Number(qty) * Number(unitPrice), 0),
  ).toBe(total);
  expect(rowsIn('exclusive')).toMatchObject(items);
});
