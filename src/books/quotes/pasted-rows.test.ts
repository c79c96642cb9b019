/*
 * Checks how text that was copied from a spreadsheet, PDF, mail or chat becomes rows of a quote.
 * Written tables come first, each with the exact rows, names or question that it must give;
 * generated ones follow, which are held against the sum or the goods they were made from. Most
 * texts are read in two ways: readPastedItems gives the bare rows, while pastedInQuote also tells
 * what was left out and what remains in doubt. The rule behind the generated firms' tables is that
 * a reading is right or says that something is open. Written tables use bars for legibility, and
 * these become tabs before they are read.
 */
import { expect, test } from 'vitest';
import { randomOf } from '../../../test/random';
import { asCopied, asLines, randomTable as randomTableOfFirm } from '../../../test/random-tables';
import { takeTextBeside, textsBeside } from '../documents/row-readings';
import { pastedInQuote, readPastedItems } from './pasted-rows';
import { withItemField } from './rows';
import { isScattered } from './scattered-cells';

/** Cells stand between bars, as they would be copied with tabs. */
const tabbed = (table: string) =>
  table
    .trim()
    .split('\n')
    .map((line) => line.trim().replaceAll('|', '\t'))
    .join('\n');

// Each case has a title, a table, the rows as "name quantity×price" and, if something is set
// aside, that with its price. Printed sums often decide the reading. In the message with a frame
// and a discount, "전면간판 2개 120만원" could mean each or both; 1,200,000 + 180,000 + 100,000 + 50,000
// - 100,000 is the printed 1,430,000, so it is 2×600000. In the rental table, 2 machines for 12
// months at 89,000 make 2,136,000, hence a quantity of 24. A discount goes into the price: 10 ×
// 25,000 - 50,000 is 200,000, so 10×20000.
test.each<[string, string, string, string?]>([
  [
    'names that begin with a size',
    `3M 시트 1220폭 15 18,000 270,000
    M10 앙카 50 400 20,000`,
    '3M 시트 15×18000, M10 앙카 50×400',
  ],
  [
    'lines under the words of a trade form',
    `월 일 공종 품 목 규 격 수 량 단 가 공급가액 세 액
    3 2 도장공사 수성페인트 2회 85 7,000 595,000 59,500
    3 9 목공사 석고보드 9.5T 40 6,500 260,000 26,000
    합 계 855,000 85,500`,
    '수성페인트 85×7000, 석고보드 40×6500',
  ],
  [
    'a quantity that is larger than its price',
    `봉투 1,000매 x 95원 = 95,000원
    명함 50,000원`,
    '봉투 1000×95, 명함 1×50000',
  ],
  [
    'prices for each, in a messenger’s words',
    `현수막 5m x 90cm 3장 개당 45000
    배너 2세트 6만5천원씩
    배송비 5천원`,
    '현수막 3×45000, 배너 2×65000, 배송비 1×5000',
  ],
  [
    'two prices, of which the total counts one',
    `품목|수량|본사공급가|점주청구가
    전면간판|1|1,850,000|2,400,000
    돌출간판|2|210,000|290,000
    ||합계|2,980,000`,
    '전면간판 1×2400000, 돌출간판 2×290000',
  ],
  [
    'English words, with numbers below "Item"',
    `Item|Description|Qty|Unit Price|Amount
    1|Frontlit letters|8|120,000|960,000
    2|Installation|1|500,000|500,000
    Tax (10%)||||146,000
    Total||||1,606,000`,
    'Frontlit letters 8×120000, Installation 1×500000',
  ],
  [
    'shares under a heading that ends like a fee',
    `공사명|금액|구성비
    철거|3,200,000|64%
    목공|1,800,000|36%
    도급액|5,000,000|100%`,
    '철거 1×3200000, 목공 1×1800000',
  ],
  [
    'names that say only how much, and the price that was agreed on',
    `구분|내용|견적가|네고가
    자재|동파이프 외|500,000|450,000
    인건비|2인 1일|600,000|560,000
    합계||1,100,000|1,010,000`,
    '동파이프 외 1×450000, 인건비 2인 1일 1×560000',
  ],
  [
    'a word on VAT behind a price',
    `외부간판 220만원(부가세별도)
    내부사인 45만원
    총 265만원`,
    '외부간판 1×2200000, 내부사인 1×450000',
  ],
  [
    'a sum that is called otherwise',
    `현수막 3장 x 35,000 = 105,000
    택배비 5,000
    도합 110,000`,
    '현수막 3×35000, 택배비 1×5000',
  ],
  [
    'cells that span the columns of number and name',
    `번호|품명|규격|수량|단가|금액
    1-1|채널간판|3000x600|1|850,000|850,000
    운반 및 설치비|||||200,000
    특별할인|||||-50,000
    합계|||||1,000,000`,
    '채널간판 1×850000, 운반 및 설치비 1×200000, 특별할인 1×-50000',
  ],
  [
    'the same as a word processor copies them, without the cells that they span',
    `번호|품명|규격|수량|단가|금액
    ①|아크릴 명판|150x50|30|6,500|195,000
    운반비|20,000
    공급가액 합계|215,000
    부가세(10%)|21,500`,
    '아크릴 명판 30×6500, 운반비 1×20000',
  ],
  [
    'a name that spans several rows',
    `품명|규격|수량|단가|금액
    현수막|600x90|5|20,000|100,000
    |500x90|3|18,000|54,000`,
    '현수막 5×20000, 현수막 3×18000',
  ],
  [
    'a spec alone where its name spans two lines',
    `품명 규격 수량 단가 금액
    아크릴 명판 투명 3T 10 8,000 80,000
    백색 5T 5 12,000 60,000`,
    '아크릴 명판 10×8000, 아크릴 명판 5×12000',
  ],
  [
    'a spec and a unit where its name spans two lines',
    `품명 규격 단위 수량 단가 금액
    현수막 5m 장 10 8,000 80,000
    9m 장 5 12,000 60,000`,
    '현수막 10×8000, 현수막 5×12000',
  ],
  [
    'a job that costs as much as those above it',
    `현수막|1|50,000
    배너|1|50,000
    기타 잡일|1|100,000`,
    '현수막 1×50000, 배너 1×50000, 기타 잡일 1×100000',
  ],
  [
    'words that say what one costs',
    `행사 현수막 세트 3개 개당 8만원
    유리 썬팅 6칸 칸당 70,000
    명함 개당 9천원 10통`,
    '행사 현수막 세트 3×80000, 유리 썬팅 6×70000, 명함 10×9000',
  ],
  [
    'the offers of several firms, of which one holds',
    `업체명|품목|수량|단가|금액
    A광고|안내판|10|85,000|850,000
    B기획|안내판|10|79,000|790,000`,
    '안내판 10×85000',
    '안내판 79000',
  ],
  [
    'a size and dots in its lines',
    `외부 전면간판 8m x 0.9m ...... 3,200,000
    돌출 0.6 x 0.6 ...... 450,000
    합 3,650,000`,
    '외부 전면간판 1×3200000, 돌출 1×450000',
  ],
  [
    'the amount and VAT of a delivery behind prices without a use for them',
    `품명 수량 시중가 판매가 공급가액 VAT
    현수막 2 42,000 35,000 70,000 7,000
    배너 3 33,000 30,000 90,000 9,000
    배송비 50,000 5,000`,
    '현수막 2×35000, 배너 3×30000, 배송비 1×50000',
  ],
  [
    'a fee that its amounts leave out',
    `품목|대수|월 렌탈료|개월|총액|설치비
    전광판|1|320,000|12|3,840,000|150,000
    키오스크|2|89,000|12|2,136,000|0`,
    '전광판 12×320000, 키오스크 24×89000',
    '설치비 150000',
  ],
  [
    'prices that name what they are for, in a quoted mail',
    `> 1) 아크릴 명판 30개 × 6,500원/개 195,000원
    > 2) 설치 출장 — 80,000원
    > 합계 275,000원`.replaceAll('    ', ''),
    '아크릴 명판 30×6500, 설치 출장 1×80000',
  ],
  [
    'cells that several spaces part, and one between thousands',
    `품  명   수량   단가   금액
    방염필름   35   18 000   630 000
    합계         630 000`,
    '방염필름 35×18000',
  ],
  [
    'a fee that only its total holds',
    `품목|공급가액|부가세|봉사료|합계
    복사용지|45,455|4,545|0|50,000
    회의 식대|90,909|9,091|10,000|110,000`,
    '복사용지 1×45455, 회의 식대 1×90909, 봉사료 1×10000',
  ],
  [
    'the messages of a chat, and who has written them',
    `[최실장] [오후 2:11] 어닝 천갈이 → 85만
    [최실장] [오후 2:12] 조명 교체 4개 개당 3만5천
    [최실장] [오후 2:13] 다해서 99만이요`.replaceAll('    ', ''),
    '어닝 천갈이 1×850000, 조명 교체 4×35000',
  ],
  [
    'prices for two makes, of which one is ordered',
    `무광 18만원
    유광 16만원`,
    '무광 1×180000',
    '유광 160000',
  ],
  [
    'a word on the VAT that its prices hold',
    `간판 제작|1식|3,300,000|VAT포함
    시트 시공|1식|550,000|VAT포함`,
    '간판 제작 1×3300000, 시트 시공 1×550000',
  ],
  [
    'instalments alone',
    `계약금|30%|3,000,000
    중도금|40%|4,000,000
    잔금|30%|3,000,000`,
    '',
  ],
  [
    'prices that were discounted in the row, by its printed total',
    `품명|수량|단가|할인|금액
    거치대|10|25,000|-50,000|200,000
    현수막|3|40,000|0|120,000
    합계||||320,000`,
    '거치대 10×20000, 현수막 3×40000',
  ],
  [
    'an option that its total leaves out',
    `번호|품명|수량|단가|금액
    1|간판|1|1,000,000|1,000,000
    2|조명 추가(옵션)|1|300,000|(300,000)
    합계||||1,000,000`,
    '간판 1×1000000',
    '조명 추가(옵션) 300000',
  ],
  [
    'options below its total',
    `품목|수량|단가|금액
    간판|1|2,800,000|2,800,000
    시공|1|400,000|400,000
    합계|||3,200,000
    [선택사항]|||
    타이머|2|80,000|160,000`,
    '간판 1×2800000, 시공 1×400000',
    '타이머 80000',
  ],
  [
    'a price that is open, and one that is named in a note',
    `품명|수량|단가|금액
    입간판|2|180,000|360,000
    운반비|||별도 협의
    ※ 유효기간 30일|||
    ※ 사다리차 사용 시 150,000원 별도|||`,
    '입간판 2×180000',
    '운반비 0, ※ 사다리차 사용 시 150,000원 별도 150000',
  ],
  [
    'the lines of a PDF',
    `품명 규격 수량 단가 금액
    돌출 간판 800x800 2 200,000 400,000
    운반 및 설치비 200,000
    합계 600,000`,
    '돌출 간판 2×200000, 운반 및 설치비 1×200000',
  ],
  [
    'the lines of a message, whose sums are said of all pieces',
    `간판 교체 견적입니다
    - 전면간판 2개 120만원
    - 썬팅 12m2 x 15,000원 = 180,000원
    프레임 10만원, 도색 5만원
    네고 -10만
    합계 1,430,000원`,
    '전면간판 2×600000, 썬팅 12×15000, 프레임 1×100000, 도색 1×50000, 네고 1×-100000',
  ],
  [
    'each cell on its own line, of which the empty ones have none',
    `견적서
    번호
    품명
    규격
    수량
    단가
    금액
    비고
    1
    전면간판
    1,200
    1
    850,000
    850,000
    야간
    2
    현수막
    2
    50,000
    100,000
    운반비
    20,000
    합계
    970,000
    유효기간 30일`,
    '전면간판 1×850000, 현수막 2×50000, 운반비 1×20000',
  ],
])('a pasted table with %s', (_, table, expected, leftOut = '') => {
  const items = readPastedItems(tabbed(table));
  const { doubt, leftOut: left } = pastedInQuote(tabbed(table), 'exclusive');
  // Joined into one string, so that a missing, added or misplaced row fails as surely as a wrong
  // figure does.
  expect(items.map(({ name, qty, unitPrice }) => `${name} ${qty}×${unitPrice}`).join(', ')).toBe(expected);
  // Quantities aren't compared for what was left out. A case without a fourth entry demands that
  // nothing was left out at all.
  expect(left.map(({ name, unitPrice }) => `${name} ${unitPrice}`).join(', ')).toBe(leftOut);
  // All of these tables must be read without a question. A table that leaves something open
  // belongs with the cases on doubt further down.
  expect(doubt).toBe('');
});

/**
 * Rows under this head need their empty cells, too: "마루||2|300,000|600,000" has no spec, and with
 * one bar less its quantity would slip into that column.
 */
const HEAD = '품명|규격|수량|단가|금액';
// A heading line becomes a prefix in brackets for the rows below it, and its number is dropped:
// "4. 욕실공사" gives "[욕실공사] 타일". The difficult part is where a room ends. After a subtotal, a
// delivery fee belongs to no room. A discount straight below a room's row stays with that room,
// but the site fee at the end doesn't: its 30,000 are 5% of 600,000, which is both rooms together.
// A title such as "[견적서]" and a numbered item without a price are no rooms either.
test.each([
  [
    `${HEAD}\n[거실]\n도배|실크|1|400,000|400,000\n마루||2|300,000|600,000\n[안방]\n도배|실크|1|200,000|200,000`,
    '[거실] 도배, [거실] 마루, [안방] 도배',
  ],
  [`${HEAD}\n4. 욕실공사\n타일||2|300,000|600,000`, '[욕실공사] 타일'],
  [
    `${HEAD}\n거실||||\n도배||1|400,000|400,000\n소계||||400,000\n안방||||\n도배||1|200,000|200,000\n소계||||200,000\n운반비||1|50,000|50,000`,
    '[거실] 도배, [안방] 도배, 운반비',
  ],
  ['[거실]\n도배 40만원\n마루 80만원\n[안방]\n도배 20만원', '[거실] 도배, [거실] 마루, [안방] 도배'],
  ['거실\n도배 40만원\n탕전실\n도배 10만원\n안방\n도배 20만원', '[거실] 도배, [탕전실] 도배, [안방] 도배'],
  ['1. 욕실공사\n타일 60만원\n2. 기존 간판 철거\n폐기물 9만원', '[욕실공사] 타일, [기존 간판 철거] 폐기물'],
  ['[견적서]\n현수막 1장 6만원\n배너 1개 5만원', '현수막, 배너'],
  // Sentences, terms and goods without a price are no rooms.
  ['네 사장님\n아래 금액으로 해드릴게요\n전면간판 80만원\n돌출간판 30만원', '전면간판, 돌출간판'],
  [
    '1. 전면간판 80만원\n2. 기존간판 철거 무상\n3. 배너 5만원\n4. 시트\n5. 명판 3만원',
    '전면간판, 배너, 명판',
  ],
  [`하늘카페\n서울시 마포구\n2. 공사기간 3일\n${HEAD}\n도배||1|400,000|400,000`, '도배'],
  [
    `■ 거실\n${HEAD}\n도배||1|400,000|400,000\n■ 안방\n${HEAD}\n도배||1|200,000|200,000`,
    '[거실] 도배, [안방] 도배',
  ],
  [
    `${HEAD}\n탕전실||||\n도배||1|400,000|400,000\n할인||||-5,000\n안방||||\n도배||1|200,000|200,000\n현장관리비(5%)||||30,000\n네고||||-9,000`,
    '[탕전실] 도배, [탕전실] 할인, [안방] 도배, 현장관리비(5%), 네고',
  ],
  [
    `■ 거실\n${HEAD}\n도배||1|400,000|400,000\n■ 안방||||\n도배||1|200,000|200,000`,
    '[거실] 도배, [안방] 도배',
  ],
  ['남자 화장실\n타일 50만원\n여자 화장실\n타일 60만원', '[남자 화장실] 타일, [여자 화장실] 타일'],
  ['1. 설비\n배관 40만원\n2. 전기\n조명 20만원', '[설비] 배관, [전기] 조명'],
  [`No|${HEAD}\n1|도배||1|400,000|400,000\n2|방수||||\n3|타일||2|300,000|600,000`, '도배, 타일'],
])('each row is told apart by its room: %s', (table, names) => {
  const { rows } = pastedInQuote(tabbed(table), 'exclusive');
  // Just the names and their order are compared, so a wrong price in one of these cases would go
  // unnoticed here.
  expect(rows.map(({ name }) => name).join(', ')).toBe(names);
});

// When each cell has its own line, the number of cells and the product have to show where a row
// ends. The first case has five cells for five headings, but 2 × 50,000 is 100,000 and not
// 120,000. The second has six cells, although its 1 × 850,000 is right. Either is reason enough to
// read no row rather than a guessed one.
test.each([
  ['figures that disagree', '현수막\n5x1m\n2\n50,000\n120,000'],
  ['more cells than the head has', '전면간판\nLED 내장\n3000x600\n1\n850,000\n850,000'],
])('cells on lines of their own are no rows with %s', (_, cells) => {
  const text = `품명\n규격\n수량\n단가\n금액\n${cells}`;
  // An empty list alone would look the same as a text without prices. The second value tells the
  // two apart: the text is a table whose cells have come apart.
  expect([readPastedItems(text), isScattered(text)]).toEqual([[], true]);
});

/**
 * Headings by the column keys that randomTable uses. The quantity has none here and gets its
 * heading where the head line is made. A new column key needs a heading in one of the two places,
 * or its head cell is left empty.
 */
const HEADS = {
  no: '번호',
  name: '품명',
  spec: '규격',
  unit: '단위',
  price: '단가',
  amount: '금액',
  note: '비고',
};
/**
 * Several names hold figures of their own, which must not be taken for a quantity or price. As a
 * line of a PDF, "LED 모듈 3구 12 45,000 540,000" has a 3 before its quantity, and just 12 × 45,000
 * gives the amount.
 */
const NAMES = ['LED 모듈 3구', '각파이프 30x30', '외벽 도장 2회', '1층 유리문', '목공 인건비', '철거'];

/** Any columns in some order, with sections, merged extras and a discount, and what it all comes to. */
function randomTable(seed: number) {
  // All choices for a table come from this one generator, so the same seed makes the same table
  // again. A draw that is added or moved changes what the later ones give.
  const below = randomOf(seed);
  // The result of below serves as an index, so it has to lie between 0 and the length less one.
  // The list must not be empty.
  const pick = <T>(values: readonly T[]): T => values[below(values.length)]!;
  // Quantity and price may change places, but the amount stays behind both, and a unit comes just
  // in front of the quantity.
  const priced = pick([
    ['qty', 'price', 'amount'],
    ['price', 'qty', 'amount'],
    ['unit', 'qty', 'price', 'amount'],
  ]);
  // Number, spec and note are each there or not, independently of one another. Name, quantity,
  // price and amount are in every table.
  const columns = [
    ...pick([['no'], []]),
    'name',
    ...pick([['spec'], []]),
    ...priced,
    ...pick([['note'], []]),
  ];
  // Either the number or the name. Section titles and sum lines are written into it, as text in
  // merged cells is when copied, so a title may stand below the heading "번호".
  const first = columns[0]!;
  const lines: Record<string, string>[] = [{ ...HEADS, qty: '수량' }];
  let total = 0;
  // Keeps the running total and the lines in step. Section titles are pushed without it, because
  // they have no amount.
  const add = (amount: number, cells: Record<string, string>) => {
    total += amount;
    // The default format keeps at most three decimals, so a tiny binary remainder in a product
    // with 12.6 doesn't show in the cell.
    lines.push({ ...cells, amount: amount.toLocaleString() });
  };
  // The limit is drawn anew on each pass. The first pass always runs, since 1 is below 2 + 0; the
  // highest limit is 7, so a table has one to six rows of goods, and short ones are more frequent.
  for (let no = 1; no < 2 + below(6); no++) {
    // About one row in four gets a section title in front. Titles may thus follow at every row or
    // be missing altogether.
    if (!below(4)) lines.push({ [first]: pick(['1. 간판공사', '[외부]', '가. 철거']) });
    // A quantity of 12.6 makes sure that quantities aren't taken for whole numbers.
    const [qty, price] = [pick([1, 3, 12, 100, 12.6]), pick([1200, 45_000, 350_000])];
    // The bare "1200" is the awkward one: it looks like the price of 1,200 that may stand in the
    // same row. With a quantity of 3, the PDF line reads "1200 3 1,200 3,600", and the spec has to
    // be kept out of the product.
    const spec = pick(['', '3000x600', 'H900', '1200', '9.5T']);
    // Texts are made for each optional column, even if the table lacks it. The last step picks out
    // the columns that are there.
    const texts = { no: `${no}`, name: pick(NAMES), spec, unit: pick(['EA', 'm']), note: pick(['', '야간']) };
    add(qty * price, { ...texts, qty: `${qty}`, price: price.toLocaleString() });
  }
  // An extra has a name and an amount but neither quantity nor price, so it has to count once. Its
  // name may stand in the number's column, as a merged cell would leave it.
  if (below(2)) add(50_000, { [pick([first, 'name'])]: '운반 및 설치비' });
  if (below(2)) add(-1000, { [first]: '단수정리' });
  // Taken before the sum line is added. That line goes through add as well and doubles the total,
  // which nobody reads afterwards.
  const goods = total;
  if (below(2)) add(total, { [first]: pick(['합계', '총 금액', '계']) });
  // Cells that a line doesn't have become empty strings, so all lines are equally long and the
  // tabs of a spreadsheet keep their columns.
  return { cells: lines.map((line) => columns.map((column) => line[column] ?? '')), goods };
}

// The spreadsheet keeps empty cells between its tabs. The PDF drops them and puts a space between
// the rest, which is also what stands within a name, so neither the column nor the end of a name
// can be seen from the text.
test.each([
  ['a spreadsheet', (cells: string[][]) => cells.map((line) => line.join('\t'))],
  ['a PDF', (cells: string[][]) => cells.map((line) => line.filter(Boolean).join(' '))],
])('whatever its columns, a table from %s comes to its sum', (_, copy) => {
  for (let seed = 0; seed < 150; seed++) {
    const { cells, goods } = randomTable(seed);
    const text = copy(cells).join('\n');
    // Quantity times price is the same if the two are swapped, so this sum can't show such a
    // mistake. The written tables above do, as they compare both figures.
    const sum = readPastedItems(text).reduce((all, row) => all + Number(row.qty) * Number(row.unitPrice), 0);
    // Both sides are rounded, because products with 12.6 may carry a binary remainder. The text is
    // the message of a failure and shows the table that was misread.
    expect(Math.round(sum), text).toBe(Math.round(goods));
  }
});

/**
 * Puts a row into one line as name, spec, quantity×price and note, without the parts that are
 * empty. In the cases below, the spec is "1식" where a table gives neither a size nor a unit, and
 * holds the unit where there is just that, as in "현수막 · 장 · 3×45000".
 */
const ofItems = (text: string) =>
  readPastedItems(text).map(({ name, spec, qty, unitPrice, note }) =>
    [name, spec, `${qty}×${unitPrice}`, note].filter(Boolean).join(' · '),
  );

// These cases settle which columns count and which stay out. A banner of 5 by 0.9 is 4.5 square
// metres; at 10,000 each, two make 90,000, so the row says 2×45000. Without a head, 10 × 20,000 =
// 200,000 and 10 × 28,000 = 280,000 both multiply out, and the lower pair is the firm's cost,
// which isn't shown. Where delivery is part of the amounts, 3,000 and 4,000 become one row of
// 7,000. A missing quantity follows from the sum: 110,000 / 2,200 is 50.
test.each([
  [
    'what the firm pays, and whom, reaches no customer',
    `품목코드|품명|규격|수량|단가|금액|외주비|외주처|담당|비고
    A01|스카시|H300|5|60,000|300,000|35,000|대성아크릴|박과장|야간`,
    ['스카시 · H300 · 5×60000 · 야간'],
  ],
  [
    'what stands between price and amount counts',
    `품명|가로(m)|세로(m)|일수|수량|단가|금액
    현수막|5|0.9||2|10,000|90,000
    스카이차|||2|1|650,000|1,300,000`,
    ['현수막 · 5×0.9 · 2×45000', '스카이차 · 일수 2 × 수량 1 · 2×650000'],
  ],
  [
    'what is owed besides is no goods',
    `월일|품목|규격|수량|단가|공급가액|세액
    3/5|현수막|5m|2|50,000|100,000|10,000
    |전잔액||||300,000|
    |누계||||410,000|
    |미수금||||410,000|`,
    ['현수막 · 5m · 2×50000'],
  ],
  [
    'what was paid before and remains to pay is none either',
    `Item|Qty|Price|Amount
    LED sign|1|3,000,000|3,000,000
    Deposit paid|||-1,000,000
    Balance due|||2,000,000`,
    ['LED sign · 1식 · 1×3000000'],
  ],
  [
    'what is called alike is sold',
    `품명|수량|단가|금액
    입금표 인쇄|1|30,000|30,000
    잔액 표시판|1|20,000|20,000`,
    ['입금표 인쇄 · 1식 · 1×30000', '잔액 표시판 · 1식 · 1×20000'],
  ],
  [
    'a list without a head has no balances either',
    `현수막|5m|2|50,000|100,000
    전잔액||||300,000
    미수금||||400,000`,
    ['현수막 · 5m · 2×50000'],
  ],
  [
    'English headings number its rows, and a remark on costs stays out',
    `Item|Description|Qty|U/Price|Amount|Supplier|비고
    1|Acrylic sign 600x400|2|180,000|360,000|Daesung|원가 150만, 네고 가능
    2|Installation|1|150,000|150,000|Hanil|야간
    월계||||510,000||`,
    ['Acrylic sign 600x400 · 1식 · 2×180000', 'Installation · 1식 · 1×150000 · 야간'],
  ],
  [
    'a fee beside the amount counts, where a total holds both',
    `내용|글자수|자당 단가|금액|설치비|합계
    고무스카시|4|45,000|180,000|50,000|230,000`,
    ['고무스카시 · 1식 · 4×57500'],
  ],
  [
    'the lines of the firm’s own sheet lose its costs and suppliers, too',
    `품명 매입처 수량 원가 단가 금액 비고
    각파이프 대성철강 10 20,000 28,000 280,000 야간
    갈바 한국금속(주) 4 31,000 45,000 180,000
    운반비 50,000`,
    ['각파이프 · 1식 · 10×28000 · 야간', '갈바 · 1식 · 4×45000', '운반비 · 1식 · 1×50000'],
  ],
  [
    'without a head, only its name, size, quantity and price are taken',
    `LS-220|대성철강|각파이프|50x50|10|20,000|200,000|28,000|280,000|야간
    LS-230|한국금속(주)|갈바|1.2T|4|31,000|124,000|45,000|180,000|`,
    ['각파이프 · 50x50 · 10×28000', '갈바 · 1.2T · 4×45000'],
  ],
  [
    'without a head, a price that nothing proves is no cost, and has none in its spec',
    `명판|35,000|5|60,000
    배너|12,000|2|30,000
    LED 바|120|850|1,500`,
    ['명판 · 1식 · 5×60000', '배너 · 1식 · 2×30000', 'LED 바 · 1식 · 120×1500'],
  ],
  [
    'what a tax invoice was approved with isn’t told, though it ends like a paper size',
    `작성일자|품목|수량|단가|공급가액|승인번호
    20260305|거치대|10|12,500|125,000|20260305-41000012-a1`,
    ['거치대 · 1식 · 10×12500'],
  ],
  [
    'a supplier is no kind of goods that nobody has in a list',
    `벤더명|제목|수량|단가|금액
    한국금속(주)|시안|2|450,000|900,000`,
    ['시안 · 1식 · 2×450000'],
  ],
  [
    'accounts and buyers aren’t told',
    `순번|적요|거래처|수량|단가|금액|계정과목|수취인명
    1|승강기 안내문 제작|한빛광고|8|12,000|96,000|소모품비|김지수
    2|단지 안내판 보수|한빛광고|1|450,000|450,000|수선비|박서준`,
    ['승강기 안내문 제작 · 1식 · 8×12000', '단지 안내판 보수 · 1식 · 1×450000'],
  ],
  [
    'without a head, makers in front of the goods aren’t told',
    `제일금속|손잡이|10|5,000|50,000
    부광금속|경첩|4|7,000|28,000`,
    ['손잡이 · 1식 · 10×5000', '경첩 · 1식 · 4×7000'],
  ],
  [
    'without a head, shares and the VAT aren’t told',
    `목공사|1|12,000,000|1,200,000|45%
    타일|3|900,000|90,000|30%`,
    ['목공사 · 1식 · 1×12000000', '타일 · 1식 · 3×300000'],
  ],
  [
    'without a head, the trades in front of the goods aren’t their names',
    `목공|문틀 보수|2|개소|150,000|300,000
    목공|문짝 교체|2|짝|220,000|440,000`,
    ['문틀 보수 · 개소 · 2×150000', '문짝 교체 · 짝 · 2×220000'],
  ],
  [
    'what was offered counts, and not the buyer’s budget',
    `품목|예산|견적|차이
    간판|3,000,000|2,700,000|300,000`,
    ['간판 · 1식 · 1×2700000'],
  ],
  [
    'without a head, the price is what the cost and the profit add up to',
    `입간판|85,000|130,000|45,000
    메뉴판|40,000|75,000|35,000`,
    ['입간판 · 1식 · 1×130000', '메뉴판 · 1식 · 1×75000'],
  ],
  [
    'a head of two rows may end in the profit',
    `품명|수량|매입||매출||
    ||단가|금액|단가|금액|이익
    조명|4|22,000|88,000|35,000|140,000|52,000`,
    ['조명 · 1식 · 4×35000'],
  ],
  [
    'parts without a head may be 0',
    `강남|50,000|180,000|120,000|350,000
    잠실|0|90,000|60,000|150,000`,
    ['강남 · 1식 · 1×350000', '잠실 · 1식 · 1×150000'],
  ],
  [
    'a line may name its own figures',
    `항목: 유리문 시트 / 수량: 2 / 금액: 160,000
    항목: 창문 선팅 / 수량: 5 / 금액: 350,000`,
    ['유리문 시트 · 1식 · 2×80000', '창문 선팅 · 1식 · 5×70000'],
  ],
  [
    'or name one on each line',
    `- 품목: 유리문 시트 (반투명)
    - 수량: 2
    - 금액: 160,000원

    - 품목: 문패
    - 수량: 1
    - 금액: 30,000원
    합계: 190,000원`,
    ['유리문 시트 (반투명) · 1식 · 2×80000', '문패 · 1식 · 1×30000'],
  ],
  [
    'what is said of a sum is no part of it',
    `품목: 아크릴 꽂이
    단가: 2,200원
    합계: 110,000원 (부가세 별도)`,
    ['아크릴 꽂이 · 1식 · 50×2200'],
  ],
  [
    'a row that says how it is reckoned is no form of the one above it',
    `품목|계산
    현수막|3장 × 45,000원 = 135,000원
    족자|10개 × 8,000원 = 80,000원
    합계|215,000원`,
    ['현수막 · 장 · 3×45000', '족자 · 개 · 10×8000'],
  ],
  [
    'a cost in dollars says nothing beside prices in won',
    `품명|수량|수입단가($)|판매단가|금액
    네온튜브|40|12.5|35,000|1,400,000`,
    ['네온튜브 · 1식 · 40×35000'],
  ],
  [
    'sums need no separators where they multiply out',
    `현수막 2장 x 45000 = 90000
    배너 3개 x 30000 = 90000
    퀵비 15000`,
    ['현수막 · 장 · 2×45000', '배너 · 개 · 3×30000', '퀵비 · 1식 · 1×15000'],
  ],
  [
    'a head may have words that nobody has in a list',
    `필요한거|몇개|크기|한개 가격|다합치면
    입간판|2|A1|110,000|220,000
    창문 글씨|1|2m|70,000|70,000`,
    ['입간판 · A1 · 2×110000', '창문 글씨 · 2m · 1×70000'],
  ],
  [
    'delivery in the amount of a row is a row of its own',
    `품명|수량|단가|배송비|금액
    현수막|2|50,000|3,000|103,000
    배너|3|30,000|4,000|94,000
    합계||||197,000`,
    ['현수막 · 1식 · 2×50000', '배너 · 1식 · 3×30000', '배송비 · 1식 · 1×7000'],
  ],
])('of a pasted table, %s', (_, table, expected) => expect(ofItems(tabbed(table))).toEqual(expected));

// The second entry is a part of the question that must be asked; undefined means that none may be.
// A printed sum can settle a doubt. Three awnings at 200,000 are 600,000, not the 450,000 in their
// row, so the reader asks; with a total of 1,450,000 below, the amounts are confirmed and it
// doesn't. "돌출간판 2개 90만원" leaves open whether each or both cost that. A frame of 85,000 is asked
// about because the rows after it, 48,000 and 37,000, add up to the same.
test.each([
  ['품명|수량|단가|금액\n간판|2|500,000|1,000,000\n어닝|3|200,000|450,000', '금액대로 넣었습니다: 어닝'],
  [
    '품명|수량|A안 단가|A안 금액|B안 단가|B안 금액\n간판|2|150,000|300,000|200,000|400,000',
    '[A안 금액] 열로',
  ],
  ['품명|수량|단가|금액\n간판|2|500,000|1,000,000\n어닝|3|200,000|450,000\n합계|||1,450,000', undefined],
  ['장비명|대수|일수|일 단가\n발전기|2|3|90,000', '곱해서 넣었습니다: 대수 × 일수'],
  ['품명|수량|매입단가|매입금액\n간판|1|90,000|90,000', '고객에게 보일 단가로'],
  ['명판|5|35,000|60,000', '단가가 확실하지 않은 줄이 있습니다: 명판'],
  ['2개|돌출간판|900,000\n1개|배너|30,000', '전체 값인지 적혀 있지 않은 줄이 있습니다: 돌출간판.'],
  ['돌출간판 2개 90만원\n배너 3만원', '전체 값인지 적혀 있지 않은 줄이 있습니다: 돌출간판.'],
  ['3장 현수막 12만원\n배너 3만원', '전체 값인지 적혀 있지 않은 줄이 있습니다: 현수막.'],
  ['상품|수량|가격\n매트|2|130,000\n할인||-50,000', '전체 값인지 적혀 있지 않은 줄이 있습니다: 매트.'],
  ['종류|수량|가격\n스티커|1,000|65,000', '전체 값인지 적혀 있지 않은 줄이 있습니다: 스티커.'],
  ['시공인력|3명|250,000', '전체 값인지 적혀 있지 않은 줄이 있습니다: 시공인력.'],
  ['전면간판 8m 280만원\n돌출간판 45만원', undefined],
  ['돌출간판|2개|900,000\n합계||900,000', undefined],
  ['품명|수량|청구분\n간판|2|900,000\n배너|1|30,000', '가격은 [청구분] 열에서'],
  ['품명|수량|공급가\n간판|2|450,000', '전체 값인지 적혀 있지 않은 줄이 있습니다: 간판.'],
  [
    '품명|소비자가|할인|확정가|수량\n입간판|150,000|30,000|120,000|3',
    '전체 값인지 적혀 있지 않은 줄이 있습니다: 입간판.',
  ],
  ['품명|수량|개당|청구분\n간판|2|450,000|900,000', undefined],
  ['현장|도급금액|진척(%)|당월청구액\nA동|50,000,000|30|15,000,000', '가격은 [당월청구액] 열에서'],
  ['발주품목|본사지급단가|발주수|발주금액\n메뉴보드|180,000|3|540,000', '매입가나 원가만 있어'],
  ['선택|옵션|가격\n●|기본 시공|1,500,000\n|야간 작업|300,000', '[선택] 표시가 없는 줄도'],
  ['모델|총W|원/W|금액\n인버터|11,000|320|3,520,000', '쓰지 않은 열: 총W'],
  [
    '품명|수량|금액\n채널간판|1|3,000,000\n소계||3,000,000\n품명|수량|금액\n플렉스간판|1|1,800,000\n소계||1,800,000',
    '표마다 합계가 따로',
  ],
  [
    '부품|수량|단가|금액\n프레임|1|85,000|85,000\n각파이프|4|12,000|48,000\n용접|1|37,000|37,000',
    '더한 금액과 같은 줄이 있습니다: 프레임.',
  ],
  ['품목|수량/단가|금액\n시트|4 / 50,000|200,000', '단가가 확실하지 않은 줄이 있습니다: 시트'],
  ['Item|Qty|Unit Price|Amount\nNeon tube|40|US$ 12.50|US$ 500.00', '금액 단위가 US$인데'],
  ['통화: USD\nItem|Qty|Unit Price|Amount\nNeon tube|40|12.50|500.00', '금액 단위가 USD인데'],
  ['아크릴 봉 200개 15,000엔\n운임 3,000엔', '금액 단위가 엔인데'],
  ['품명|규격|수량|단가|금액\n유로폼|600x1200|40|12,000|480,000', undefined],
  ['Item|Qty|Unit Cost|Total Cost\nSign|2|450,000|900,000', undefined],
  ['제품|총액|개월|월납|이번달\n전광판|6,000,000|12|500,000|500,000', '쓰지 않은 열: 이번달'],
  ['점포|품목|견적가|본사지원|점주부담\n목동|간판|3,000,000|1,000,000|2,000,000', '가격은 [견적가] 열에서'],
  ['자재|면적|회배단가|수량\n시트|5|35,000|2', '쓰지 않은 열: 면적'],
  [
    'Part|Descr.|Ea|Net each|Ext.\nSGN-1|Room sign|24|18,500|444,000\nSGN-2|Directory|2|320,000|640,000',
    '품목명이 다른 칸에',
  ],
  ['- 포스터 A1: 9,000원*25장\n- 폼보드 A1: 18,000원*6개', '넣지 못한 수량이 있습니다: 25장, 6개'],
  ['시트 45만\n어닝 60만\n배송 3만\n전부 105만에 해드려요', '더한 금액과 같은 줄이 있습니다: 전부.'],
  ['옵션|포함|추가금\n단열|O|0\n에어컨|X|650,000', '[O] 표시가 없는 줄도'],
  ['구분|거실|안방|합계\n도배|420,000|260,000|680,000', undefined],
  ['품명|수량|단가|금액|보증금\n발전기|2|90,000|180,000|50,000', undefined],
])('a pasted table says what its own figures leave open: %j', (table, expected) => {
  const { doubt } = pastedInQuote(tabbed(table), 'exclusive');
  // Just a part of the question is compared, so the wording around it may change. Where no
  // question is expected, the text has to be empty, which also catches a needless one.
  if (expected) expect(doubt).toContain(expected);
  else expect(doubt).toBe('');
});

// The second entry is the heading and text of what was kept beside the first row. A cell without a
// heading has nothing in front of the colon, as in ": 대성철강".
test.each([
  ['각파이프|대성철강|10|28,000|280,000', ': 대성철강'],
  ['품명|수량|단가|금액|비고\n간판|1|90,000|90,000|우진아크릴 발주', '비고: 우진아크릴 발주'],
  ['품목|업체명|수량|단가|비고\n펜스|대한펜스|12|60,000|대한펜스 직송', '비고: 대한펜스 직송'],
  ['간판 2개 50만원 (원가 30만)\n설치 10만원\n합 60만', ': (원가 30만)'],
  ['품명|마감|수량|단가|금액\n간판|무광|2|500,000|1,000,000', '마감: 무광'],
  ['품명|벤더명|수량|단가|금액\n간판|세진|2|450,000|900,000', '벤더명: 세진'],
])(
  'what a pasted table says besides stays out without a question, and one tap away: %j',
  (table, expected) => {
    const { rows, doubt } = pastedInQuote(tabbed(table), 'exclusive');
    // The price is changed first, to show that the texts beside a row outlast an edit. Taking one
    // in must then leave the new price of 1 alone and put the text into the note.
    const edited = withItemField(rows[0]!, 'unitPrice', 1);
    const text = textsBeside(edited)[0]!;
    // This rules out just the question whether the item's name stands in another cell, which is
    // what "품목명" belongs to in the cases above. Other doubts about the table may still be raised.
    expect(doubt).not.toContain('품목명');
    expect(`${text.column}: ${text.text}`).toBe(expected);
    expect(takeTextBeside(edited, text)).toMatchObject({ unitPrice: 1, note: text.text });
  },
);

// One column mixes sizes such as "3000x900" or "5T" with bare numbers such as 600, which could
// pass for a quantity or price. The same three rows are tried with different sizes, so that the
// result doesn't hang on which row has the bare number.
test.each([
  ['3000x900', '600', '600x1800'],
  ['3000x900', '600', '1800'],
  ['600', '5T', '900'],
])('rows without a head keep their sizes %s, %s and %s', (...sizes) => {
  // Each of these multiplies out, as 2 × 30,000 = 60,000 and 3 × 45,000 = 135,000. That accounts
  // for three columns and leaves the sizes as the spec.
  const prices = ['1\t500,000\t500,000', '2\t30,000\t60,000', '3\t45,000\t135,000'];
  const table = sizes.map((size, at) => `${['간판', '현판', '배너'][at]}\t${size}\t${prices[at]}`).join('\n');
  expect(readPastedItems(table).map(({ spec }) => spec)).toEqual(sizes);
});

// With two cells behind each name there is no product to go by. The other row's "3000x900" shows
// what kind of column the 600 is in. Fields that aren't named here, such as the quantity, are left
// open.
test('a size that is a number alone is no price, where nothing multiplies out', () =>
  expect(readPastedItems('간판\t3000x900\t500,000\n현판\t600\t30,000')).toMatchObject([
    { spec: '3000x900', unitPrice: 500_000 },
    { spec: '600', unitPrice: 30_000 },
  ]));

// An ordered quantity may be empty, as for "서랍", or 0, as for "문짝", and both mean that nobody
// wants the item. Its price is kept with what was left out, so that it can still be made into a
// row.
test('what a price list offers and nobody has ordered is no row, but may become one', () => {
  const table =
    '상품|공급가|주문수량|금액\n선반|12,000|10|120,000\n서랍|16,000||\n문짝|30,000|0|0\n브라켓|2,500|20|50,000';
  const { rows, leftOut } = pastedInQuote(tabbed(table), 'exclusive');
  expect(rows.map(({ name }) => name)).toEqual(['선반', '브라켓']);
  expect(leftOut.map(({ name, unitPrice }) => `${name} ${unitPrice}`)).toEqual(['서랍 16000', '문짝 30000']);
});

// A right reading isn't demanded of each table, just that a wrong one is admitted by a question or
// by something left out. A reader that doubted everything would pass the first check; the written
// tables that forbid a doubt guard against that.
test('a pasted table of any firm comes to what it says or to a doubt, and tells customers nothing of the firm’s own', () => {
  for (let seed = 0; seed < 150; seed++) {
    const { rows, goods, secrets, currency } = randomTableOfFirm(seed);
    const text = asCopied(rows);
    const items = readPastedItems(text);
    const { doubt, leftOut } = pastedInQuote(text, 'exclusive');
    const amounts = items.map(({ qty, unitPrice }) => Number(qty) * Number(unitPrice));
    // The number of rows is compared first, so that each of the goods has an item at its place.
    // The amounts may differ by 3, which leaves room for a price in whole won: 100,000 for 3
    // pieces would be 33,333 each and 99,999 together.
    const isRight =
      amounts.length === goods.length &&
      goods.every(({ name, amount }, at) => items[at]!.name === name && Math.abs(amount - amounts[at]!) <= 3);
    // In another currency, even rows with the right figures aren't enough, nor is something left
    // out: the reader has to raise a doubt.
    const isInWon = currency === '';
    expect((isInWon && isRight) || doubt !== '' || (isInWon && leftOut.length > 0), `${seed}\n${text}`).toBe(
      true,
    );
    // Name, spec and note are the texts of a row that are searched for the firm's own data. This
    // check holds whether or not a doubt was raised, so a question doesn't excuse a leak.
    const said = items.flatMap(({ name, spec, note }) => [name, spec, note]).join(' ');
    // Filtering gives the very words that leaked, and the seed and text in the message show from
    // which table.
    expect(
      secrets.filter((secret) => said.includes(secret)),
      `${seed}\n${text}`,
    ).toEqual([]);
  }
});

// The same rule under harder conditions: one run copies the table as lines, without cell borders,
// and the other keeps the cells but has headings that the reader can't look up. The third entry
// asks the generator for those headings.
test.each([
  ['without its cells', asLines, false],
  ['under headings that nobody has in a list', asCopied, true],
])('%s, the same table comes to what it says or to a doubt', (_, copy, hasOwnHeads) => {
  for (let seed = 0; seed < 150; seed++) {
    const { rows, goods, secrets, currency } = randomTableOfFirm(seed, hasOwnHeads);
    const text = copy(rows);
    const items = readPastedItems(text);
    const { doubt, leftOut } = pastedInQuote(text, 'exclusive');
    const amounts = items.map(({ qty, unitPrice }) => Number(qty) * Number(unitPrice));
    // Unlike the test before, this one doesn't compare names, so a row with the right amount and a
    // wrong name counts as right here.
    const isRight =
      amounts.length === goods.length &&
      goods.every(({ amount }, at) => Math.abs(amount - amounts[at]!) <= 3);
    const said = items.flatMap(({ name, spec, note }) => [name, spec, note]).join(' ');
    // Here a secret in a row is tolerated if the reading is also open in some way, as the last
    // line shows. In the test before, it never is.
    const isClean = !secrets.some((secret) => said.includes(secret));
    // Reading no rows at all also counts as told, because nothing wrong can then reach the quote.
    const isTold = doubt !== '' || leftOut.length > 0 || !items.length;
    // A table in another currency can't pass by its figures and needs one of the three signs
    // above. The seed in the message makes the failing table again.
    expect((isRight && isClean && !currency) || isTold, `${seed}\n${text}`).toBe(true);
  }
});
