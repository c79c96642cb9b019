/*
 * Checks on small typed tables that the reader finds the price and the quantity that a customer
 * pays for, and admits doubt where the figures leave several answers. `read` takes a text the
 * whole way: cells, money in won, tables, and then covers, which are dropped across all sheets at
 * once. Random tables are compared with amounts that were reckoned while they were made, and typed
 * ones with a line of names, quantities and prices. The last tests hold what must stay unproven or
 * contradictory.
 */
import { expect, test } from 'vitest';
import { randomOf } from '../../../test/random';
import { readTables, withoutCovers } from './read-tables';
import { withMoneyInWon } from './won';

/**
 * Only a cell that is a figure from end to end becomes a number, as in a spreadsheet. "15%",
 * "50m", "3/5" and an empty cell stay text, and the reader has to make sense of them.
 */
const FIGURE = /^-?[\d,]+(?:\.\d+)?$/;
/** Cells stand between bars, a blank line between sheets. */
const read = (text: string) =>
  withoutCovers(
    text.split('\n\n').flatMap((sheet) => {
      // Trimming takes off the indent of the typed tables below. Bars at the ends survive it, so
      // empty first and last cells keep their columns.
      const rows = sheet.split('\n').map((line) =>
        line
          .trim()
          .split('|')
          .map((cell) => (FIGURE.test(cell) ? Number(cell.replaceAll(',', '')) : cell)),
      );
      // `readTables` takes money as it stands, so thousands must be turned into won first: 990
      // under "금액(천원, VAT포함)" is 990,000, which is 6 × 150,000 and a tenth.
      return readTables(withMoneyInWon(rows).rows);
    }),
  );
const goodsIn = (text: string) => read(text).flatMap(({ goods }) => goods);

type Line = Record<string, number | string>;
/**
 * Columns that must not be taken for the customer's price, though several of them fit the quantity
 * just as well. The empty list leaves them out.
 */
const FORMER = [
  ...[[], ['매입단가', '매입금액'], ['실행단가', '실행금액'], ['정가'], ['전년단가'], ['원가']],
  ...[['외주비'], ['재료비', '노무비']],
];

/**
 * Rows whose price for the customer is known, between columns that say something else: what the firm pays, what it cost
 * last year, the price before a discount, its parts, the VAT, codes and people.
 */
function randomTable(seed: number) {
  const below = randomOf(seed);
  const pick = <T>(values: readonly T[]): T => values[below(values.length)]!;
  // The columns come together or not at all, each time with a chance of one half.
  const maybe = (...columns: string[]) => (below(2) ? columns : []);
  // What may stand between price and amount. The empty list is there twice, so that a third of the
  // choices are plain tables.
  const factor = pick([[], [], ['인원', '일수'], ['가로(mm)', '세로(mm)'], ['할인율'], ['할인액']]);
  const [price, amount] = [pick(['단가', '판매단가', '공급단가']), pick(['금액', '공급가액', '견적금액'])];
  const former = pick(FORMER);
  // `former` is listed in front of the quantity in half of the tables, and behind the amount in
  // all of them. The filter keeps the first of two equal headings, so a column isn't printed
  // twice.
  const columns = [
    ...[...maybe('No'), ...maybe('품목코드'), '품명', ...maybe('규격'), ...(below(2) ? former : [])],
    ...pick([
      ['수량', ...factor, price],
      [...factor, price, '수량'],
    ]),
    ...[amount, ...pick([[], ['세액'], ['부가세', '합계(VAT포함)']]), ...former],
    ...[...maybe('담당', '매입처'), ...maybe('비고')],
  ].filter((column, at, all) => all.indexOf(column) === at);
  const has = (column: string) => factor.includes(column);
  const goods = Array.from({ length: 1 + below(6) }, (_, at): Line => {
    const [qty, own] = [pick([1, 2, 3, 10, 12.5]), pick([500, 1500, 27_300, 35_000, 1_850_000])];
    const cost = Math.round((own * pick([0.5, 0.65, 0.8])) / 10) * 10;
    const [people, days, off] = [1 + below(3), 1 + below(4), below(3) / 10];
    const [width, height] = [600 + 100 * below(30), 400 + 100 * below(20)];
    // Millimetres to square metres: 900 × 2,100 is 1.89. Without the size columns the factor is 1,
    // as a reader of the table couldn't know of it.
    const area = has('가로(mm)') ? (width * height) / 1e6 : 1;
    const full = qty * own * area * (has('일수') ? people * days : 1);
    // A discount in won is rounded to hundreds, so it may differ from the rate: 10% of 1,500 is
    // printed as 200 and leaves 1,300, where the rate leaves 1,350.
    const less = Math.round((full * off) / 100) * 100;
    const sum = Math.round(has('할인율') ? full * (1 - off) : has('할인액') ? full - less : full);
    // Labour is later what material leaves of the sum, so that the two parts add up to the amount
    // in spite of the rounding.
    const [material, vat] = [Math.round(sum * 0.6), Math.round(sum / 10)];
    // A row has values for all columns that might have been drawn, and `columns` picks those that
    // are printed. Values under unprinted headings must not affect the amount, which is why `has`
    // is asked above.
    return {
      ...{ No: at + 1, 품목코드: `A-${at}`, 품명: `간판 ${at}`, 규격: pick(['', '3000x600', '9.5']) },
      ...{
        매입단가: cost,
        매입금액: Math.round(cost * qty),
        실행단가: cost,
        실행금액: Math.round(cost * qty),
      },
      ...{ 원가: cost, 외주비: cost, 재료비: material, 노무비: sum - material },
      ...{ 정가: own + 5000, 전년단가: own - 100, 수량: qty, [price]: own, [amount]: sum },
      ...{ 인원: people, 일수: days, '가로(mm)': width, '세로(mm)': height, 할인율: off, 할인액: less },
      ...{ 세액: vat, 부가세: vat, '합계(VAT포함)': sum + vat },
      ...{ 담당: '박과장', 매입처: '대성철강', 비고: pick(['', '야간']) },
    };
  });
  // A row with an amount alone, in about one table of three. It counts as one piece at that price.
  if (!below(3)) goods.push({ 품명: '운반비', [amount]: 50_000 });
  // Taken before the total is added: if the reader took "합계" for goods, it would return one row
  // too many and the test would fail.
  const amounts = goods.map((row) => row[amount] as number);
  const total = { 품명: '합계', [amount]: amounts.reduce((sum, each) => sum + each, 0) };
  const rows: Line[] = below(2) ? [...goods, total] : goods;
  // A heading that a row has no value for gives an empty cell, so "운반비" and "합계" keep their
  // amounts in the right column.
  const text = [columns, ...rows.map((row) => columns.map((column) => row[column] ?? ''))]
    .map((line) => line.join('|'))
    .join('\n');
  return { text, amounts };
}

test('whatever stands between them, the rows come to the amounts that the customer pays', () => {
  for (let seed = 0; seed < 300; seed++) {
    const { text, amounts } = randomTable(seed);
    const [table] = read(text);
    // Quantity times price has to give the amount again, whatever factors or discounts stood
    // between them. Rounding takes away what the division left over.
    const sums = table!.goods.map(({ qty, unitPrice }) => Math.round(qty * unitPrice));
    // The table is passed as the message, so a failure shows what was read and not just its
    // figures.
    expect([table!.isProven, sums], text).toEqual([true, amounts]);
    // The person in charge, the supplier and the item codes may be in the table, but must not get
    // into the goods.
    expect(JSON.stringify(table!.goods), text).not.toMatch(/박과장|대성철강|A-\d/);
  }
});

// A title, the sheets, and the goods as "name quantity×price". The price is the amount for one,
// even where the table prints another: 돌출간판 costs 2 × 500,000 and 200,000 once, so 1,200,000 / 2 =
// 600,000. People and days multiply into the quantity, as 2 × 3 gives 6 for 용접공. Where the
// quantity is a size, as "20mm", it follows from the amount: 39,600 / 3,300 = 12.
test.each([
  [
    'material and labour under a head of two rows',
    `공종|품 명|규격|단위|수량|재료비||노무비||합 계||비고
    |||||단가|금액|단가|금액|단가|금액|
    목공사|석고보드|9.5T|㎡|40|3,500|140,000|8,000|320,000|11,500|460,000|
    |천장틀|M-BAR|㎡|40|6,000|240,000|9,000|360,000|15,000|600,000|보강
    |소계|||||380,000||680,000||1,060,000|`,
    '석고보드 40×11500, 천장틀 40×15000',
  ],
  [
    'amounts in thousands, and with VAT',
    `품명|수량|단가(원)|금액(천원, VAT포함)
    볼라드|6|150,000|990
    가드레일|20|45,000|990`,
    '볼라드 6×150000, 가드레일 20×45000',
  ],
  [
    'a cover with the sums of two tables, which have columns of their own',
    `공종|수량|단위|금액
    자재|1|식|460,000
    인건비|1|식|2,340,000
    관리비|||140,000

    품명|규격|수량|단가|금액
    각파이프|50x50|10|28,000|280,000
    갈바|1.2T|4|45,000|180,000
    소계||||460,000
    구분|인원|일수|일당|금액
    용접공|2|3|300,000|1,800,000
    조공|1|3|180,000|540,000`,
    '관리비 1×140000, 각파이프 10×28000, 갈바 4×45000, 용접공 6×300000, 조공 3×180000',
  ],
  [
    'prices by area and by the hundred',
    `품명|가로|세로|평|단가|수량|금액
    강화유리|900|2,100|20.6|6,000|2|247,200
    거울|600|1,500|9.8|4,000|1|39,200

    품명|수량|단가(100매당)|금액
    봉투|1,000|12,000|120,000`,
    '강화유리 2×123600, 거울 1×39200, 봉투 1000×120',
  ],
  [
    'what is owed besides, and how it is to be paid',
    `월일|품목|수량|단가|공급가액|세액
    3/5|현수막|2|50,000|100,000|10,000
    3/7|〃|1|40,000|40,000|4,000
    |직접공사비|||140,000|
    |전잔액|||300,000|
    |누계|||454,000|
    |미수금|||454,000|
    |계약금 50%|||70,000|`,
    '현수막 2×50000, 현수막 1×40000',
  ],
  [
    'overheads that are in no column of its parts',
    `명칭|수량|재료비||노무비||합계
    ||단가|금액|단가|금액|금액
    먹매김|85|0|0|2,800|238,000|238,000
    벽돌|40|9,800|392,000|21,000|840,000|1,232,000
    직접공사비||||||1,470,000
    간접노무비||||||53,900
    공과잡비||||||44,100`,
    '먹매김 85×2800, 벽돌 40×30800, 간접노무비 1×53900, 공과잡비 1×44100',
  ],
  [
    'names that span the columns and rows of their parts, and two sums of all so far',
    `비목||금액|비고
    재료비|직접재료비|18,000,000|
    노무비|직접노무비|12,000,000|
    |간접노무비|1,440,000|12%
    경비|산재보험료|560,000|
    순공사원가||32,000,000|
    이윤||3,000,000|
    총원가||35,000,000|`,
    '직접재료비 1×18000000, 직접노무비 1×12000000, 간접노무비 1×1440000, 경비 산재보험료 1×560000, 이윤 1×3000000',
  ],
  [
    'goods that only their kind names',
    `구분|내용|금액
    간판|전면 5m|4,500,000
    가맹비|브랜드 사용|5,000,000`,
    '간판 전면 5m 1×4500000, 가맹비 브랜드 사용 1×5000000',
  ],
  [
    'a first and a second offer',
    `품목|수량|1차 단가|2차 단가|최종금액
    스카시|24|18,000|16,500|396,000
    시공비|1|300,000|280,000|280,000`,
    '스카시 24×16500, 시공비 1×280000',
  ],
  [
    'a size for a quantity, and numbers beside the names',
    `번호 품명|수량|단가|금액
    1 양면테이프|20mm|3,300|39,600
    2 아크릴|5|10,000|50,000`,
    '양면테이프 12×3300, 아크릴 5×10000',
  ],
  [
    'whom its goods are for, where goods use to stand',
    `연번|업소명|간판종류|수량|단가|금액
    1|하늘카페|벽면이용간판|1|2,400,000|2,400,000
    2|미소약국|돌출간판|1|700,000|700,000`,
    '벽면이용간판 1×2400000, 돌출간판 1×700000',
  ],
  [
    'what its supplier asks, and its client pays',
    `제품|업체명|업체단가|마진20%|고객단가|수량|고객금액
    펜스|대한펜스|50,000|10,000|60,000|12|720,000

    상품명|수량|상품금액|배송비|총 주문금액
    키링|30|90,000|3,000|93,000
    카드|2|24,000|3,000|27,000`,
    '펜스 12×60000, 키링 30×3000, 카드 2×12000',
  ],
  [
    'what was paid for all, and is asked for one',
    `입고일|공급사|상품|입고수량|입고단가|입고금액|판매단가
    3/2|신광LED|투광기|10|32,000|320,000|55,000
    3/5|신광LED|안정기|20|9,000|180,000|16,000`,
    '투광기 10×55000, 안정기 20×16000',
  ],
  [
    'fees that aren’t called so',
    `간판종류|크기|수량|제작비|설치비|장비비|합계
    옥상간판|8x2m|1|6,500,000|1,200,000|900,000|8,600,000
    벽면간판|5x0.8m|2|2,800,000|500,000|300,000|3,600,000`,
    '옥상간판 1×8600000, 벽면간판 2×1800000',
  ],
  [
    'English heads',
    `Product|Qty|List Price|Disc %|Net Price|Total
    Monitor arm|10|60,000|15%|51,000|510,000
    LED bar|20|25,000|10%|22,500|450,000`,
    'Monitor arm 10×51000, LED bar 20×22500',
  ],
  [
    'the entries of an account',
    `일자|적요|수량|단가|매출|수금|잔액
    |전월이월|||||1,200,000
    03/03|현수막|2|45,000|90,000||1,290,000
    03/10|입금||||1,000,000|290,000
    03/21|명함|3|20,000|60,000||350,000`,
    '현수막 2×45000, 명함 3×20000',
  ],
  [
    'two lists side by side',
    `품명|규격|단가|품명|규격|단가
    현수막|5m|45,000|배너|600x1800|35,000`,
    '현수막 1×45000, 배너 1×35000',
  ],
  [
    'what was agreed at first, and what holds now',
    `품명|당초|||변경|||증감
    |수량|단가|금액|수량|단가|금액|금액
    타일|20|45,000|900,000|25|45,000|1,125,000|225,000
    문짝|2|400,000|800,000|3|420,000|1,260,000|460,000`,
    '타일 25×45000, 문짝 3×420000',
  ],
  [
    'formulas, beside what a customer has planned and spent',
    `세부사업|산출내역|예산액|집행액|잔액
    안내판 제작|150,000원×4개|650,000|580,000|20,000
    강사 대기실|12,000원 × 3명 × 2회|80,000|72,000|8,000`,
    '안내판 제작 4×150000, 강사 대기실 6×12000',
  ],
  [
    'prices for ten metres, and for a hundred pieces without an order',
    `품명|기준수량|단가|주문수량|금액
    케이블|10m|15,000|50m|75,000
    몰딩|2.4m|6,000|24m|60,000

    품명|기준수량|단가
    봉투|100|12,000`,
    '케이블 50×1500, 몰딩 24×2500, 봉투 1×12000',
  ],
  [
    'parts below what they belong to, on several floors',
    `층|공종|수량|단가|금액
    1F|채널간판|||
    |- 제작|1|2,100,000|2,100,000
    |- 설치|1|500,000|500,000
    2F|벽체 철거|60|12,000|720,000`,
    '채널간판 제작 1×2100000, 채널간판 설치 1×500000, 벽체 철거 60×12000',
  ],
  [
    'a heading that ends like a fee, above its goods',
    `메뉴/장비|인원(수량)|단가|금액
    다과|80|7,000|560,000
    생수|100|500|50,000`,
    '다과 80×7000, 생수 100×500',
  ],
  [
    'what is added once to the price of several',
    `품목|수량|단가|설치비|합계
    돌출간판|2|500,000|200,000|1,200,000
    배너|3|30,000|10,000|100,000`,
    '돌출간판 2×600000, 배너 3×33333',
  ],
  [
    'the instalments of its price below it',
    `품명|수량|단가|금액
    간판|2|500,000|1,000,000
    구분|비율|금액|지급시기
    계약금|30%|300,000|계약 시
    잔금|70%|700,000|준공 후 7일`,
    '간판 2×500000',
  ],
])('a table with %s', (_, text, expected) => {
  // The right goods aren't enough: no table of the text may be in doubt, a cover included.
  expect(read(text).every(({ isProven }) => isProven)).toBe(true);
  // Prices are rounded for the comparison alone: three 배너 for 100,000 come to 33,333.33 each.
  const goods = goodsIn(text).map(({ name, qty, unitPrice }) => `${name} ${qty}×${Math.round(unitPrice)}`);
  expect(goods.join(', ')).toBe(expected);
});

test('what is billed this month is asked for, and teaches no price', () => {
  // Of the contract's 24,000,000 and the 9,600,000 billed before, neither may be the amount.
  const [table] = read(
    '공종|계약금액|전회기성|금회기성|잔액\n금속공사|24,000,000|9,600,000|7,200,000|7,200,000',
  );
  expect(table).toMatchObject({ isProven: false, goods: [{ amount: 7_200_000 }] });
});

// Two offers both fit their quantity, 2 × 150,000 = 300,000 and 2 × 200,000 = 400,000, so no sum
// can choose between them. In the other tables, too, more than one column could be what is asked
// for.
test.each([
  ['two offers', '품명|수량|A안 단가|A안 금액|B안 단가|B안 금액\n간판|2|150,000|300,000|200,000|400,000'],
  ['three suppliers', '품명|수량|대성철강|한국금속|우진자재\n각파이프|20|28,000|27,500|29,000'],
  ['the part of a contract that is due', '공종|도급금액|기성율|기성금액\n목공사|12,000,000|40%|4,800,000'],
  ['prices by quantity', '품명|100장|500장|1,000장\n스티커|30,000|70,000|110,000'],
])('a table with %s doesn’t say which price holds', (_, text) => {
  // Exactly one table, with at least one heading among its rivals. Which headings they are is left
  // open.
  expect(read(text)).toMatchObject([
    { isProven: false, rivals: expect.arrayContaining([expect.any(String)]) },
  ]);
});

// 3 × 200,000 is 600,000 and not 450,000. The other three rows fit, so the columns are still told
// apart, and only 어닝 keeps its printed price as the contradicting one.
test('a row whose figures contradict each other is in doubt, and its amount holds', () => {
  const text =
    '품명|수량|단가|금액\n간판|2|500,000|1,000,000\n어닝|3|200,000|450,000\n시트|4|10,000|40,000\n배너|1|30,000|30,000';
  expect(goodsIn(text).map(({ amount, contradicting }) => [amount, contradicting])).toEqual([
    [1_000_000, undefined],
    [450_000, 200_000],
    [40_000, undefined],
    [30_000, undefined],
  ]);
});
