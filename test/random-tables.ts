/**
 * Tables as firms write them, with what they say: which goods for how much, and what is the firm's own business.
 * Knows nothing of the code that reads them.
 */
import { randomOf } from './random';

/**
 * A number stays a number until `asCopied` prints it. `randomTable` relies on that, since only
 * numeric cells are divided when a table counts in thousands.
 */
export type Cell = string | number;

/**
 * `rows` is what a reader gets to see; the other fields are the answers to hold its result
 * against.
 */
export interface RandomTable {
  /**
   * Rows differ in length: title lines and footnotes have fewer cells than there are columns.
   * Blank rows, section titles and sums stand among the goods.
   */
  rows: Cell[][];
  /** What the customer pays for each, as the table prints it. */
  goods: { name: string; amount: number; isCharge?: boolean }[];
  /** Names of suppliers and people, and costs: no customer may read them. */
  secrets: string[];
  /** Whether the amounts hold VAT, where the table says it. */
  holdsVat: boolean | undefined;
  /**
   * Without headings there is also no title, no count in thousands, no freight column and no
   * currency, because each of these needs words above the columns.
   */
  hasHead: boolean;
  /** Its money is in no won. */
  currency: string;
}

/**
 * Drawn with repeats, so the same name may come twice in a row, which is what makes a merged cell
 * possible.
 */
const GOODS = [
  ...['LED 채널간판', '돌출간판', '현수막', '아크릴 명판', '유리문 시트', '각파이프', '석고보드', '천장틀'],
  ...['외벽 도장', '강마루', '철거공사', '스카이차', '조명 교체', '명함', '배너 거치대', '전단지 A4'],
  ...['목공 인건비', '방화문', '타일 시공', '고무스카시', '포맥스 출력', '안내 표지판', '용접', '시안비'],
];
const SPECS = ['3000x600', '5T', 'H300', '9.5T', '600×1800', '50x50x2.0', '1200*2400', '투명 3T'];
/**
 * Used only under headings. In a bare table nothing but their place would tell these words from a
 * name.
 */
const WORDY_SPECS = ['LED 내장', '양면', '스텐 헤어라인', '무광'];
const UNITS = ['EA', '개', 'm', '㎡', '식', '장', 'SET', '본'];
const NOTES = ['야간', '재시공', '현장 실측 후', '2층', '로고 포함'];
const SUPPLIERS = ['대성철강', '우진아크릴', '한국금속(주)', '미래광고', '세일유리'];
const PEOPLE = ['박과장', '김실장', '이대리'];

/**
 * One word may stand for two kinds: '총액' is a sum with VAT under `gross` and a sum with the fee
 * under `withFreight`. Both never meet in one table, as freight is drawn only where there is no
 * VAT column.
 */
const HEADS = {
  no: ['No', '번호', '순번', 'NO.', '연번', '#', ''],
  code: ['품목코드', '상품코드', '코드', '품번', '관리번호', '자재코드', '제품코드'],
  day: ['일자', '월일', '납품일', '거래일자', '출고일', '날짜'],
  name: [
    '품명',
    '품목',
    '품목명',
    '상품명',
    '내역',
    '항목',
    '제품명',
    '품 명',
    '내용',
    '자재명',
    '품명 및 규격',
  ],
  group: ['공종', '위치', '장소', '층', '현장'],
  spec: ['규격', '사양', '사이즈', '재질', '규 격', 'SIZE', '모델명', '옵션', '규격(mm)'],
  unit: ['단위', 'UNIT', '단 위'],
  qty: ['수량', '수 량', "Q'TY", '물량', '주문수량', 'EA', '개수', '납품수량'],
  price: [
    '단가',
    '단 가',
    '판매단가',
    '공급단가',
    '견적단가',
    'UNIT PRICE',
    '판매가',
    '납품단가',
    '적용단가',
  ],
  amount: ['금액', '금 액', '공급가액', '견적금액', 'AMOUNT', '합계', '계', '합계금액', '판매금액', '공급가'],
  cost: [
    '매입단가',
    '원가',
    '외주단가',
    '매입가',
    '입고단가',
    '실행단가',
    '사입가',
    '외주비',
    '공장도가',
    '도매가',
  ],
  costSum: ['매입금액', '원가금액', '실행금액', '외주금액', '원가합계', '매입액'],
  supplier: [
    '매입처',
    '거래처',
    '외주처',
    '공급업체',
    '협력사',
    '제작처',
    '구입처',
    '업체',
    '제조사',
    '공장',
    '발주',
  ],
  person: ['담당', '담당자', '시공팀', '작업자', '영업담당'],
  margin: ['마진', '이익', '이익금', '차액', '수익', '마진액', '남는 금액'],
  rate: ['마진율', '이익률', '마진(%)', '이윤율'],
  listed: ['정가', '소비자가', '기준단가', '시중가', '표준단가', '전년단가', '종전단가'],
  vat: ['세액', '부가세', 'VAT', '부가가치세'],
  gross: ['합계(VAT포함)', '총액', '공급대가', '총금액', '합계액'],
  note: ['비고', '적요', '참고', '특이사항', 'REMARK'],
  days: ['일수', '기간(일)', '작업일수'],
  people: ['인원', '인원수', '명수'],
  sets: ['세트', 'SET수', '세트수'],
  width: ['가로', '가로(mm)', 'W', '폭'],
  height: ['세로', '세로(mm)', 'H', '높이'],
  area: ['면적', '면적(㎡)', '㎡', '헤베'],
  percentOff: ['할인율', 'D/C', 'DC율', '할인(%)'],
  off: ['할인액', '할인금액', '할인', '에누리'],
  freight: ['배송비', '운임', '택배비', '운송비'],
  withFreight: ['총액', '합계액', '총금액'],
} as const;
/**
 * The keys of `HEADS` decide which columns can exist. A new kind that holds money must also go
 * into `isMoney`, or it is neither scaled to thousands nor marked with a currency.
 */
type Kind = keyof typeof HEADS;

/** What no list of headings holds: words of a trade or a firm of its own. */
const OWN_HEADS: Partial<Record<Kind, readonly string[]>> = {
  name: ['제목', '대상물', '무엇을', 'Article', '아이템', '발주분'],
  spec: ['스펙', '상태', '크기', '두께/크기', 'Type'],
  qty: ['몇 개', 'Pcs', '주문', '총수', '계약분', '신청'],
  price: ['개당', '책정', 'Rate', '요율', '건당', '1개 값'],
  amount: ['청구분', 'Sum', '합산', '소요액', '결제분', '총 비용', '들어갈 돈'],
  cost: ['벤더', '본사가', 'Net', '들여온 값', '받은 값', '공장'],
  costSum: ['벤더합', '나간 돈', 'Net sum', '내려준 값'],
  supplier: ['만든 곳', '어디서', '거래선', 'From', '벤더명'],
  person: ['기사', 'PM', '대응', '책임'],
  margin: ['GP', '남김', '우리 몫', '떨어지는 돈'],
  listed: ['카탈로그', '원래 값', 'MSRP', '전에는'],
  code: ['SKU', 'ref', '관리'],
};

const PRICES = [500, 1500, 8000, 12_500, 27_300, 35_000, 120_000, 450_000, 1_850_000];

/** With headings that nobody has in a list, if wanted. */
export function randomTable(seed: number, hasOwnHeads = false): RandomTable {
  // All choices come from this one sequence, so the order of draws is part of what a seed means: a
  // draw added or dropped here changes everything drawn after it.
  const below = randomOf(seed * 7919 + 17);
  for (let n = 0; n < 5; n++) below(2);
  const pick = <T>(values: readonly T[]): T => values[below(values.length)]!;
  const oneIn = (n: number) => below(n) === 0;
  const some = <T>(isIn: boolean, ...values: T[]) => (isIn ? values : []);

  // Three tables in four have headings. Thousands depend on them, because the line that announces
  // the unit is printed just above.
  const hasHead = !oneIn(4);
  const thousands = hasHead && oneIn(10);
  // Further columns that the amount is multiplied or reduced by. Six of the thirteen choices are
  // empty, so somewhat more than half of the tables have one.
  const factor = pick<readonly Kind[]>([
    ...[[], [], [], [], [], []],
    ...[['days'], ['people', 'days'], ['sets'], ['width', 'height'], ['area'], ['percentOff'], ['off']],
  ] as const);
  const vatWay = pick(['none', 'none', 'none', 'column', 'column', 'inside', 'rows'] as const);
  const priced: Kind[] = pick<Kind[]>([
    ['qty', ...factor, 'price'],
    [...factor, 'price', 'qty'],
    [...factor, 'qty', 'price'],
  ]);
  const own: Kind[] = pick<Kind[]>([
    [],
    [],
    ['cost'],
    ['cost', 'costSum'],
    ['listed'],
    ['cost', 'margin'],
    ['margin', 'rate'],
  ]);
  // The unit price is left out only where no factor and no column of the firm's own stands beside
  // it; quantity and amount then remain.
  const isWithoutPrice = factor.length === 0 && own.length === 0 && oneIn(5);
  const people: Kind[] = pick<Kind[]>([[], [], ['supplier'], ['person'], ['supplier', 'person']]);
  const ownPlace = below(3);
  // Place 0 is in front of the name. A table without headings moves these columns behind the
  // amounts instead.
  const peoplePlace = below(4);
  // For goods of 100,000 with a fee of 3,000, 'beside' prints both and leaves the fee out of the
  // total, 'inside' prints 103,000 as the amount, and 'added' prints 100,000, 3,000 and 103,000 in
  // three columns.
  const freight =
    hasHead && vatWay === 'none' && oneIn(12) ? pick(['beside', 'inside', 'added'] as const) : '';
  const columns: Kind[] = [
    ...some<Kind>(oneIn(2), 'no'),
    ...some<Kind>(oneIn(8), 'day'),
    ...some<Kind>(oneIn(6), 'code'),
    ...some<Kind>(hasHead && oneIn(8), 'group'),
    ...(hasHead && peoplePlace === 0 ? people : []),
    'name',
    ...(peoplePlace === 1 ? people : []),
    ...some<Kind>(!oneIn(3), 'spec'),
    ...some<Kind>(oneIn(3), 'unit'),
    ...(ownPlace === 0 ? own : []),
    ...(isWithoutPrice ? (['qty'] as const) : priced),
    ...(ownPlace === 1 ? own : []),
    'amount',
    ...some<Kind>(freight !== '', 'freight'),
    ...some<Kind>(freight === 'added', 'withFreight'),
    ...(vatWay === 'column' ? pick<Kind[]>([['vat'], ['vat', 'gross']]) : []),
    ...(ownPlace === 2 ? own : []),
    ...(peoplePlace === 2 || (!hasHead && peoplePlace === 0) ? people : []),
    ...some<Kind>(oneIn(2), 'note'),
    ...(peoplePlace === 3 ? people : []),
  ];
  // Filled only from columns that the table has, so nothing counts as secret that was never
  // printed. A set, as one supplier may deliver several lines.
  const secrets = new Set<string>();
  const has = (kind: Kind) => columns.includes(kind);
  const text = (value: number) => value.toLocaleString('en-US');
  // Every quantity is 1, so without a factor the unit price and the amount are the same number.
  const isLikeOne = oneIn(6);
  const lines = Array.from(
    { length: 1 + below(7) },
    (_, at): Partial<Record<Kind, Cell>> & { name: string } => {
      const price = pick(PRICES);
      const qty = isLikeOne ? 1 : pick([1, 2, 3, 5, 10, 12, 100, 12.5]);
      const [days, crew, sets] = [1 + below(5), 1 + below(4), 1 + below(3)];
      const [width, height] = [600 + 100 * below(30), 400 + 100 * below(20)];
      const area = pick([1.5, 2.64, 12, 33.3]);
      const share = pick([0, 5, 10, 20]);
      // Only factors with a column of their own count, so that the printed numbers explain the
      // amount. A width of 2000 and a height of 1500 make 3 ㎡; at 35,000 for each of 2 pieces that
      // is 210,000.
      const times =
        (has('days') ? days : 1) *
        (has('people') ? crew : 1) *
        (has('sets') ? sets : 1) *
        (has('width') ? (width * height) / 1e6 : 1) *
        (has('area') ? area : 1);
      const full = price * qty * times;
      // The discount in won is rounded to tens, a percentage is not: 5% off 27,300 gives 1,370 off
      // and 25,930 to pay with an `off` column, but 25,935 with `percentOff`.
      const off = Math.round((full * share) / 1000) * 10;
      const amount = Math.round(
        has('percentOff') ? full * (1 - share / 100) : has('off') ? full - off : full,
      );
      const cost = Math.round((price * pick([0.45, 0.6, 0.72, 0.85])) / 10) * 10;
      const supplier = pick(SUPPLIERS);
      const charge = pick([3000, 5000]);
      const person = pick(PEOPLE);
      if (has('supplier')) secrets.add(supplier);
      if (has('person')) secrets.add(person);
      // Kept with and without the comma, as 21,000 and 21000, since a leak may be written either
      // way. Costs under 1,000 are left out: a short number like 230 can turn up inside another
      // one.
      if (has('cost') && cost >= 1000) secrets.add(text(cost)).add(`${cost}`);
      // Holds a value for each kind, whether or not the table has that column; `add` takes what it
      // needs.
      return {
        ...{
          no: at + 1,
          code: `A-${101 + at}`,
          day: `2026-03-${10 + at}`,
          name: pick(GOODS),
          group: pick(['1층', '외부', '홀']),
        },
        ...{
          spec: pick([...SPECS, ...some(hasHead, ...WORDY_SPECS), '']),
          unit: pick(UNITS),
          qty,
          price,
          amount,
        },
        ...{ cost, costSum: Math.round(cost * qty), supplier, person },
        ...{ margin: Math.round(amount - cost * qty * times), rate: pick(['30%', '25%', '41%']) },
        ...{ listed: Math.round((price * 1.2) / 100) * 100 + 100, note: pick(['', '', ...NOTES]) },
        ...{ vat: Math.round(amount / 10), gross: amount + Math.round(amount / 10) },
        ...{ days, people: crew, sets, width, height, area, percentOff: pick([`${share}%`]), off },
        freight: charge,
        withFreight: amount + charge,
      };
    },
  );
  // The amounts here are without freight, and the name is kept even where the row leaves it blank
  // as merged.
  const goods: RandomTable['goods'] = lines.map(({ name, amount }) => ({ name, amount: amount as number }));
  const rows: Cell[][] = [];
  const first = columns[0]!;
  // Puts the cells in column order. A kind without a column is dropped, and a column without a
  // value stays blank.
  const add = (cells: Partial<Record<Kind, Cell>>) => rows.push(columns.map((column) => cells[column] ?? ''));

  // The lines are drawn by now, so a seed gives the same lines with or without `hasOwnHeads`;
  // headings and what is drawn later may differ.
  const words = columns.map((column): string => {
    const known = pick(HEADS[column]);
    const own = hasOwnHeads && oneIn(3) ? OWN_HEADS[column] : undefined;
    return own ? pick(own) : known;
  });
  if (vatWay === 'inside')
    for (const [at, column] of columns.entries())
      if (column === 'amount' || column === 'price') words[at] += '(VAT포함)';
  if (hasHead) {
    if (oneIn(3)) rows.push(['견 적 서'], ['하늘카페 귀하', '', '2026년 3월 5일'], []);
    if (thousands) rows.push(['(단위: 천원)']);
    // This is the array itself, no copy: the fee's other name and the currency, written into
    // `words` further down, still reach the heading row.
    rows.push(words);
  }
  const isSectioned = oneIn(5);
  for (const [at, line] of lines.entries()) {
    if (isSectioned && at % 3 === 0) add({ [first]: pick(['1. 간판공사', '[외부]', '가. 철거', '■ 내부']) });
    // A merged cell.
    const isMerged = hasHead && at > 0 && has('spec') && line.name === lines[at - 1]!.name && line.spec;
    // The row shows the amount with its fee, while `goods` keeps the two apart.
    const cells = freight === 'inside' ? { ...line, amount: line.withFreight! } : line;
    add(isMerged ? { ...cells, name: '' } : cells);
    if (oneIn(15)) rows.push(columns.map(() => ''));
  }
  const extra = (name: string, amount: number) => {
    goods.push({ name, amount });
    add({ name, amount, withFreight: amount, ...(has('vat') && { vat: amount / 10, gross: amount * 1.1 }) });
  };
  if (oneIn(4)) extra(pick(['운반비', '배송비', '설치비', '출장비']), 50_000);
  const charges = lines.reduce((all, line) => all + Number(line.freight), 0);
  // Must be summed before the fee joins `goods`, or it would count twice. With goods of 150,000
  // and fees of 6,000 this is 156,000; `sum` is that for 'inside' and 150,000 otherwise.
  const withFreight = goods.reduce((all, { amount }) => all + amount, charges);
  const sum = freight === 'inside' ? withFreight : withFreight - charges;
  if (freight === 'inside' || freight === 'added')
    goods.push({ name: words[columns.indexOf('freight')]!, amount: charges, isCharge: true });
  const vat = Math.round(sum / 10);
  const total = {
    amount: sum,
    ...(freight === 'added' && { freight: charges, withFreight }),
    ...(has('vat') && { vat, gross: sum + vat }),
  };
  const labelled = pick([first, 'name'] as const);
  // The sums are printed but never enter `goods`. For 150,000 the three rows say 150,000, 15,000
  // and 165,000.
  if (vatWay === 'rows') {
    add({ [labelled]: pick(['공급가액', '소계', '공급가 합계']), amount: sum });
    add({ [labelled]: pick(['부가세', '부가세(10%)', 'VAT']), amount: vat });
    add({ [labelled]: pick(['합계', '총합계', '총 견적금액']), amount: sum + vat });
  } else if (oneIn(2)) add({ [labelled]: pick(['합계', '계', '총계', '합 계', 'TOTAL']), ...total });
  // An older balance in the amount column, which is neither goods nor part of the total.
  if (oneIn(8)) add({ [labelled]: pick(['누계', '전잔액', '미수금', '전월이월']), amount: 330_000 });
  if (oneIn(5)) rows.push([pick(['※ 견적 유효기간 30일', '입금계좌: 국민 123-45-678901', '* 부가세 별도'])]);

  const isMoney = (column: Kind) =>
    [
      'price',
      'amount',
      'cost',
      'costSum',
      'margin',
      'listed',
      'vat',
      'gross',
      'off',
      'freight',
      'withFreight',
    ].includes(column);
  // A fee that the amounts leave out is one whatever it is for.
  if (hasHead && freight === 'beside' && seed % 2) words[columns.indexOf('freight')] = '설치비';
  // Only the headings name the currency; the numbers stay as they were drawn.
  const currency = hasHead && !thousands && seed % 23 === 0 ? pick(['USD', '$', '위안', '€']) : '';
  if (currency)
    for (const [at, column] of columns.entries()) if (isMoney(column)) words[at] += `(${currency})`;
  // Only `rows` is scaled: 27,300 is printed as 27.3, while `goods` stays in full won. Quantities
  // and sizes are left alone. This copies the heading row, so `words` must be finished before.
  const scaled = rows.map((row) =>
    row.map((cell, at) =>
      thousands && typeof cell === 'number' && isMoney(columns[at]!) ? cell / 1000 : cell,
    ),
  );
  // Amounts with VAT in a column or rows of its own are net. For 'inside' only the heading says
  // so, hence the answer is undefined when there is none.
  const holdsVat = { none: undefined, column: false, rows: false, inside: true }[vatWay];
  return {
    rows: scaled,
    goods,
    secrets: [...secrets],
    holdsVat: hasHead || vatWay !== 'inside' ? holdsVat : undefined,
    hasHead,
    currency,
  };
}

/** As a spreadsheet copies them. */
export const asCopied = (rows: readonly Cell[][]) =>
  rows
    .map((row) =>
      row
        .map((cell) =>
          typeof cell === 'number' ? cell.toLocaleString('en-US', { maximumFractionDigits: 3 }) : cell,
        )
        .join('\t'),
    )
    .join('\n');

/** As a PDF or a messenger copies them: nothing says where a cell ends. */
export const asLines = (rows: readonly Cell[][]) =>
  asCopied(rows)
    .split('\n')
    .map((row) => row.split('\t').filter(Boolean).join(' '))
    .join('\n');
