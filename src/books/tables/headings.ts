/** What the headings of a table propose that its columns hold. Its sums decide between them: see `arithmetic.ts`. */
import { findVat } from '../../korean/money/vat';
import { COUNTER } from '../../korean/units';

export type Role =
  | 'number'
  | 'code'
  | 'day'
  | 'name'
  /** The trade or the place of a row, in front of its name: 공종, 위치. */
  | 'group'
  | 'spec'
  | 'unit'
  /** How many: pieces, people, days. Several multiply. */
  | 'count'
  | 'size'
  /** How many the price is for: 기준수량. */
  | 'base'
  /** An area or a weight, which the price may be for. */
  | 'measure'
  | 'price'
  | 'amount'
  /** Either of them, and mostly the price: 판매가. */
  | 'money'
  /** The same, and mostly the amount: 재료비. */
  | 'fee'
  /** What is paid once besides the goods: 배송비. */
  | 'charge'
  | 'rate'
  | 'discount'
  | 'vat'
  /** What was billed before, or is still owed. */
  | 'balance'
  | 'note'
  /** For the firm alone: who supplies it, what it earns. */
  | 'internal'
  | 'unknown';

/** What the goods of a row may cost. */
export const PRICE_ROLES: readonly Role[] = ['price', 'money', 'fee', 'amount'];

/** The first that fits holds. Letters stand together, and what is in brackets is left out. */
const ROLES: readonly [Role, RegExp][] = [
  ['number', /^(?:(?:item)?no\.?|번호|순|[순연항]번|순서|#)$/],
  [
    'internal',
    /처$|공장$|(?:외주|매입|구매|공급|제조|제작|거래|발주|납품|협력)(?:업체|사|선)$|담당|^(?:성명|이름)$|(?:작성|작업|시공)자$|(?:수취|주문|구매|신청|수령|인수|받는|보내는)(?:인|자|분|사람)명?$|^계정|팀$|고객(?!.*(?:가|가격|금액)$)|내부|마진|이익|수익|차액|차익|차이|증감|재고|^업체명?$|^발주$|^(?:supplier|vendor|maker|margin|profit)$/,
  ],
  ['code', /코드|(?:식별|주문|전표|관리|바코드|품목|상품|제품)번호|바코드|^품번$|code|^partno|^일자-no/],
  ['day', /^(?:날짜|일자|년?월일?|일|월\/일|(?:거래|납품|출고|판매|작업|주문|사용)일자?|date)$/],
  ['discount', /^(?:할인|에누리|네고|감액)(?:금?액)?$/],
  ['charge', /^(?:배송|배달|운반|운송|택배|화물|탁송)(?:비|료|비용)(?:합계|총액|금액)?$|^운임비?$/],
  ['rate', /[율률]$|^%$|^d\.?\/?c\.?$/],
  ['balance', /잔[액고금여]|누[계적]|이월|미수|입금|(?<!검)수금|^전[회월]|기성?수령|기지급/],
  ['vat', /^(?:부가(?:가치)?세|세액|v\.?a\.?t\.?|세금|tax)(?:금?액)?$/],
  [
    'price',
    /단가|일당|노임|시급|[일월]대$|^[^담해]{1,3}당(?![월일회기초])|(?<!^(?:ext|extended|total|line)\.?)price$/,
  ],
  [
    'amount',
    /금액|총액|공급가액|(?:매입|매출|판매|공급|견적)액$|공급대가|공사비$|대금|기성$|amount|price$|^total$|(?:총|합|소)계$|^(?:매입|매출|판매|원가|견적)?계$/,
  ],
  ['unit', /^(?:단위|unit)$/],
  ['base', /^(?:기준|단위)수?량$/],
  [
    'count',
    /^(?:[수물]량|개월|기간|시간|인원|공수|품수|set$|세트$|ea$|q'?ty|quantity)|(?:소요|주문|필요|납품|판매|출고|작업)량|수량$|^회수$|(?:[개갯]|매|부|장|대|일|횟|박스|글자|세트|인원)수$|.인원$/,
  ],
  ['size', /^(?:가로|세로|폭|높이|너비|길이|깊이|width|height|depth|[whdl])(?:[mc]?m)?$/],
  ['measure', /^(?:평수?|회배|헤베|해베|㎡|m2|연장)$|(?:면적|중량|무게|체적)$/],
  ['money', /.(?:가격?|견적)$|^(?:가격|견적|도급|실행|예산|외주)$/],
  ['name', /^(?:품[명목]|(?:상품|제품|물품|자재|마감재)명?$|품종|item|product$|service$)/],
  ['spec', /^(?:규격|사양|사이즈|크기|옵션|재질|도수|모델|색상|치수|형식|상세|세부|spec|size)/],
  ['note', /^(?:비고|참고|적요|특이사항|메모|remark|note)/],
  [
    'name',
    /(?:항목|내역|내용)$|^(?:공사(?:명|내용)|(?:작업|시공|견적)명|명칭|(?:장비|설비)(?:명|$)|과업|서비스명?|description|scope)/,
  ],
  ['name', /^세?목$/],
  ['group', /^(?:현장명?|공[종정]|위치|장소|층|실명|부위)$|(?:점|지점|점포|건물|시설|단지|기관)명?$/],
  ['name', /[^성]명$/],
  ['name', /^(?:구분|분류|종류|공사|작업|비목)$/],
  ['fee', /^비용$|.(?:[비료]|비용|운임)$/],
];

/** 구분 may be a name, or the kind of what stands beside it. */
export const VAGUE_NAME = ROLES.findLastIndex(([role]) => role === 'name');

/** 품명, and not 내용, which may only say what is meant by the kind beside it. */
export const OWN_NAME = ROLES.findIndex(([role]) => role === 'name');

/** Whatever is called a name: 작품명, but 벤더명 as well. */
export const ANY_NAME = ROLES.findIndex(([role, words]) => role === 'name' && words.test('○명'));

/** Which of several prices the customer pays: what was agreed for now, before what is offered, before any other. */
export const NOW_RANK = 4;
const RANKS: readonly [number, RegExp][] = [
  // What a client pays this time, and not what the firm does.
  [NOW_RANK, /(?:금[회월]|당[월회]|이번)지급/],
  [0, /매입|원가|실행|집행|예산|지급|구매|구입|사입|입고|외주|업체|도매|공장도|하도급|하청/],
  // Material and labour are parts of a price, and in English a price is a cost as well.
  [
    1,
    /cost|^(?:재료|자재|노무|인건|시공|경)비|정가|예정|소비자|표준|시중|권장|기준|물가|전년|작년|종전|^list|기존|당초|이전|변경전/,
  ],
  [NOW_RANK, /금[년회월]|당[월회]|이번|변경|최종|확정|결정|조정|정산|네고|합의/],
  [3, /판매|매출|견적|청구|적용|도급|할인|공급|출고|납품|제안|계약|소매/],
];
/** "원가 150만, 네고 가능" is for the firm alone, whatever its column is called. */
export const speaksOfCosts = (text: string) => /원가|매입|마진|외주|하청|하도급|사입/.test(text);

export const PLAIN_RANK = 2;
/** Of a column that only its figures tell. */
export const UNNAMED_RANK = 1.5;
/** Only the firm reads it. */
export const COST_RANK = 0;

export interface Heading {
  text: string;
  role: Role;
  /** The earlier of two names is the better one. */
  order: number;
  rank: number;
  holdsVat: boolean;
  /** "단가(100매당)", "100매 단가" */
  per: number;
}

/** "2차 단가" is a later one. */
const PER = new RegExp(String.raw`(\d[\d,]*)${COUNTER}(?:당|단가)`, 'i');
/** What all people, days or hours cost is no price for one. */
export const countsWork = (text: string) => /인원|명수|공수|일수|기간|시간|개월|[횟회]수/.test(text);

/** "Material U/Price" is no sentence yet. */
const longestOf = (word: string) => (/[가-힣]/.test(word) ? 14 : 24);

export function readHeading(text: string): Heading {
  const compact = text.replace(/\s+/g, '').toLowerCase();
  const word = compact.replace(/(?<=.)[([].*?(?:[)\]]|$)/g, '');
  const order = word.length > longestOf(word) ? -1 : ROLES.findIndex(([, words]) => words.test(word));
  return {
    text: text.replace(/\s+/g, ' ').trim(),
    role: ROLES[order]?.[0] ?? (/[([]%[)\]]$/.test(compact) ? 'rate' : 'unknown'),
    order,
    rank: RANKS.find(([, words]) => words.test(compact))?.[0] ?? PLAIN_RANK,
    holdsVat: /포함|incl/i.test(text) && findVat(text).some(({ mode }) => mode === 'inclusive'),
    per: Number(PER.exec(compact)?.[1]?.replaceAll(',', '')) || 1,
  };
}

/** Forms spread short words over the width of a cell, and engines put spaces between their letters: "단  가". */
const spread = (words: string) =>
  words
    .split(' ')
    .map((word) => [...word].join(String.raw`\s*`))
    .join('|');
const OF_GOODS = spread('품명 품목 상품명 수량 물량 단가');
const BESIDE_GOODS = spread('내역 규격 단위 금액 공급가액 세액 비고');

const HEAD_CELL = new RegExp(`^(?:${OF_GOODS}|${BESIDE_GOODS})`);
const GOODS = new RegExp(OF_GOODS);
const HEADS = new RegExp(`${OF_GOODS}|${BESIDE_GOODS}`, 'g');

/** Of a text whose cells aren't known: a word that names a column. */
export const isHeadCell = (cell: string) => HEAD_CELL.test(cell);
/** Whether a line names a column that only goods have. "공급가액" and "세액" stand above sums as well. */
export const namesGoods = (line: string) => GOODS.test(line);
/** "품목 수량 금액" */
export const isHeadLine = (line: string) => namesGoods(line) && (line.match(HEADS)?.length ?? 0) > 1;
