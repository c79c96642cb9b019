import { expect, test } from 'vitest';
import { randomOf } from '../../../test/random';
import { readTables, withoutCovers } from './read-tables';
import { withMoneyInWon } from './won';

const FIGURE = /^-?[\d,]+(?:\.\d+)?$/;
/** Cells stand between bars, a blank line between sheets. */
const read = (text: string) =>
  withoutCovers(
    text.split('\n\n').flatMap((sheet) => {
      const rows = sheet.split('\n').map((line) =>
        line
          .trim()
          .split('|')
          .map((cell) => (FIGURE.test(cell) ? Number(cell.replaceAll(',', '')) : cell)),
      );
      return readTables(withMoneyInWon(rows).rows);
    }),
  );
const goodsIn = (text: string) => read(text).flatMap(({ goods }) => goods);

const KINDS = ['실사 출력', '채널간판', '유리문', '각파이프', '도장'];
type Line = Record<string, number | string>;

/**
 * Rows whose price for the customer is known, between columns that say something else: what the firm pays, what it cost
 * last year, the price before a discount, the VAT, codes and people.
 */
function randomTable(seed: number) {
  const below = randomOf(seed);
  const pick = <T>(values: readonly T[]): T => values[below(values.length)]!;
  const maybe = (...columns: string[]) => (below(2) ? columns : []);
  const factor = pick([[], [], ['일수'], ['가로', '세로'], ['할인율']]);
  const price = pick(['단가', '판매단가', '견적단가']);
  const former = pick([
    [],
    ['매입단가', '매입금액'],
    ['실행단가', '실행금액'],
    ['정가'],
    ['전년단가'],
    ['원가'],
  ]);
  const columns = [
    ...maybe('No'),
    ...maybe('품목코드'),
    '품명',
    ...maybe('규격'),
    ...(below(2) ? former : []),
    ...pick([
      ['수량', ...factor, price],
      [...factor, price, '수량'],
    ]),
    '금액',
    ...maybe('세액', '합계'),
    ...former,
    ...maybe('담당', '매입처'),
    ...maybe('비고'),
  ].filter((column, at, all) => all.indexOf(column) === at);
  const rows = Array.from({ length: 2 + below(5) }, (_, at): Line => {
    const [qty, own] = [1 + below(30), 500 * (3 + below(400))];
    const cost = 100 * Math.ceil(own / (110 + below(80)));
    const [days, width, height, off] = [1 + below(4), 1 + below(6), (2 + below(20)) / 2, below(3) / 10];
    const times = factor.includes('일수') ? days : factor.includes('가로') ? width * height : 1;
    const amount = Math.round(qty * own * times * (factor.includes('할인율') ? 1 - off : 1));
    return {
      ...{
        No: at + 1,
        품목코드: `A-${at}`,
        품명: `${pick(KINDS)} ${at}`,
        규격: pick(['', '3000x600', '9.5']),
      },
      ...{ 매입단가: cost, 매입금액: cost * qty, 실행단가: cost, 실행금액: cost * qty, 원가: cost },
      ...{ 정가: own + 5000, 전년단가: own - 500, 수량: qty, [price]: own, 금액: amount },
      ...{ 일수: days, 가로: width, 세로: height, 할인율: off, 세액: amount / 10, 합계: amount * 1.1 },
      ...{ 담당: '박과장', 매입처: '대성철강', 비고: pick(['', '야간']) },
    };
  });
  const text = [columns, ...rows.map((row) => columns.map((column) => row[column]))]
    .map((line) => line.join('|'))
    .join('\n');
  return { text, amounts: rows.map((row) => row['금액'] as number) };
}

test('whatever stands between them, the rows come to the amounts that the customer pays', () => {
  for (let seed = 0; seed < 300; seed++) {
    const { text, amounts } = randomTable(seed);
    const [table] = read(text);
    const sums = table!.goods.map(({ qty, unitPrice }) => Math.round(qty * unitPrice));
    expect([table!.isProven, sums], text).toEqual([true, amounts]);
    expect(JSON.stringify(table!.goods), text).not.toMatch(/박과장|대성철강|A-\d/);
  }
});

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
])('a table with %s', (_, text, expected) => {
  expect(read(text).every(({ isProven }) => isProven)).toBe(true);
  const goods = goodsIn(text).map(({ name, qty, unitPrice }) => `${name} ${qty}×${Math.round(unitPrice)}`);
  expect(goods.join(', ')).toBe(expected);
});

test.each([
  ['two offers', '품명|수량|A안 단가|A안 금액|B안 단가|B안 금액\n간판|2|150,000|300,000|200,000|400,000'],
  ['three suppliers', '품명|수량|대성철강|한국금속|우진자재\n각파이프|20|28,000|27,500|29,000'],
  ['prices by quantity', '품명|100장|500장|1,000장\n스티커|30,000|70,000|110,000'],
])('a table with %s doesn’t say which price holds', (_, text) => {
  expect(read(text)).toMatchObject([
    { isProven: false, rivals: expect.arrayContaining([expect.any(String)]) },
  ]);
});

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
