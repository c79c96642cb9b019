/** Which of a paper's printed sums are supply, VAT and total: those for which supply + VAT = total. */
import { namesGoods } from '../../books/tables/headings';
import { splitVat } from '../../core/values/money';
import { type OcrParsedDocument, unique } from './document';
import { parseMoney, stripNonMoneyCodes } from './text';

/** `sum` may be any of them but the VAT; `free` and `extra` are parts beside the taxed supply; `other` is no sum of this paper. */
type Role = 'supply' | 'vat' | 'total' | 'sum' | 'free' | 'extra' | 'discount' | 'other';

export interface PrintedSum {
  role: Role;
  value: number;
}

export type Sums = Pick<OcrParsedDocument, 'supplyAmount' | 'vatAmount' | 'totalAmount'> & {
  /** A printed total that the reading doesn't explain. */
  otherTotal?: number;
};

/** The first that fits holds. What is marked as a row stands among the goods as well. */
const LABELS: readonly [Role, string, 'row'?][] = [
  [
    'other',
    '승인\\s*(?:번호|NO\\.?)|[가-힣]*미수(?:금액?|액|잔액)?|[가-힣]*잔(?:여금액|[액고금여])|전\\s*잔|[가-힣]*이월(?:액|금액)?|계약\\s*금액|(?<![가-힣])(?:전[회월](?:\\s*까지)?|기)\\s*(?:기성|청구|수령|지급)(?:금액|액|금)?|누적?계?(?:금액)?(?=[\\s\\d:：])|납기\\s*후(?:\\s*금액)?|' +
      '입금(?:액|금액)?|선[수입급]?금|수금액?|계약금|중도금|예약금|받[은으]신?\\s*(?:금액|돈)|거스름돈?|총\\s*수량|카드번호|전표번호|포인트',
  ],
  [
    'free',
    '면세\\s*(?:물품(?:\\s*(?:공급\\s*)?(?:가액|금액|합계))?|(?:공급\\s*)?(?:가액|금액|합계|품목))|(?<![가-힣])면세(?=[ \\t:]+\\d)',
  ],
  ['extra', '배송비|택배비|운송비|운임|봉사료', 'row'],
  ['discount', '(?:할인|감면)(?:액|금액)?|에누리|네고(?:금액)?|절사(?:액|금액)?|단수\\s*정리', 'row'],
  ['total', '공급\\s*대가(?:\\s*총액)?|공급\\s*총액'],
  [
    'supply',
    '공급\\s*가액?|과세\\s*(?:물품(?:\\s*(?:가액|금액|합계))?|(?:가액|금액|합계))|순매입액|물품대|당월매출|(?<![가-힣])과세(?=[ \\t:]+\\d)',
  ],
  // "부가세 포함 1,320,000원" below its rows; behind a thing it is the price of that one.
  [
    'total',
    '^\\P{L}*(?:부가\\s*(?:가치)?세|V\\.?A\\.?T\\.?)\\s*포함(?:해서|하여|하면|된)?(?:\\s*(?:금액|가격))?',
  ],
  ['vat', '부가\\s*(?:가치)?세액?|세\\s*액|V\\.?A\\.?T\\.?|세금(?!계산)'],
  ['sum', '소\\s*계|(?:상품|주문|거래)\\s*(?:금액|합계)'],
  [
    'total',
    '(?:총\\s*)?합\\s*계\\s*(?:금\\s*액)?|총\\s*계|총\\s*액|총\\s*공사비|총\\s*(?:구매)?금?액|(?:총\\s*)?견적\\s*(?:총액|금액)|당기매매액|금회금액|(?:금[회월]|당[회월]|이번)\\s*(?:기성|청구)(?:\\s*청구)?(?:금액|액|금)?|(?:최종|결제(?:\\s*대상)?|청구|받을|판매|이체|송금|출금|승인|이용|지급|수령|영수)\\s*금액|(?:실\\s?)?(?:지급|수령|영수)액|' +
      '일금[^\\d\\n]{0,20}|TOTAL|(?<![가-힣])총(?=\\s*[\\d₩])',
  ],
  // What was paid in cash may be more.
  ['sum', '(?:신용|체크)\\s*카드(?:\\s*(?:결제|승인))?(?=[ \\t:：₩]*\\d{1,3}(?:,\\d{3})+\\s*원?\\s*$)'],
  ['sum', '(?<![가-힣])(?:금\\s*액|계)(?![가-힣])'],
];
const LABEL = new RegExp(LABELS.map(([, words]) => `(${words})`).join('|'), 'giu');
/** The whole text is a sum's label. */
const ONLY_SUM = new RegExp(
  `^(?:${LABELS.filter(([, , isRow]) => !isRow)
    .map(([, words]) => words)
    .join('|')})$`,
  'i',
);
export const isSumLabel = (text: string) => ONLY_SUM.test(text);
/** Of which the month and the day may not have been read, or stand in cells of their own. */
const DAY =
  /(?<!\d)(?:20)?\d{2}\s*[년./-]\s*\d{1,2}\s*[월./-]\s*\d{1,2}\s*일?(?!\d)|(?<![\d,.-])20[2-4]\d(?:[ \t]+[01]?\d[ \t]+[0-3]?\d)?(?![\d,]|\.\d|\s?원)/g;
/** A note that names no amount: (VAT 포함), (10%). */
const NOTE = /\([^)\d]*\)|\(?\d+\s*%\)?/g;
const NUMBER = '-?\\d{1,3}(?:,\\d{3})+|-?\\d+';
/** The numbers that follow a label at once. A number of things is no amount. */
const RUN = new RegExp(
  `^[ \\t:：=₩￦\\\\원금정|]*((?:(?:${NUMBER})(?![\\d,]|\\s*[개장건식회점만억매])[ \\t₩￦원정|]*)+)`,
);

export const isTenth = (vat: number, supply: number) =>
  vat > 0 && Math.abs(vat - supply / 10) <= Math.min(50, supply / 100);

const signedNumbersIn = (text: string) =>
  (text.match(new RegExp(NUMBER, 'g')) ?? []).map(
    (number) => (number.startsWith('-') ? -1 : 1) * parseMoney(number),
  );

const labelsIn = (line: string) =>
  [...line.matchAll(LABEL)].map((found) => ({
    role: LABELS[found.slice(1).findIndex((text) => text !== undefined)]![0],
    end: found.index + found[0].length,
  }));

/** "합계 500,000 50,000": the second is the VAT beside the first. */
function sumsOfRun(role: Role, numbers: readonly number[]): PrintedSum[] {
  const [first, second] = numbers;
  if (first === undefined) return [];
  if (role === 'discount') return first ? [{ role, value: Math.abs(first) }] : [];
  // Of "8,909" a single figure may have been read.
  if (role === 'vat') return first >= 10 || first === 0 ? [{ role, value: first }] : [];
  const amounts = numbers.filter((value) => value >= 100);
  if (role !== 'total' && role !== 'sum') return amounts.slice(0, 1).map((value) => ({ role, value }));
  const at = amounts.findIndex((value, index) => {
    const next = amounts[index + 1] ?? 0;
    return isTenth(next, value) || isTenth(next, value - next);
  });
  if (at >= 0) return amounts.slice(at).map((value, index) => ({ role: index === 1 ? 'vat' : 'sum', value }));
  return second === undefined || amounts.length < 2
    ? amounts.map((value) => ({ role, value }))
    : amounts.map((value) => ({ role: 'sum', value }));
}

/** The paper's sums with their labels, which stand before the numbers or above them. */
export function findPrintedSums(lines: readonly string[], unit = 1): PrintedSum[] {
  const sums = findLabelledSums(lines, unit);
  const isVatOf = (total: number, { role, value }: PrintedSum) =>
    role === 'total' && isTenth(total, value - total);
  // "합계 48,000 부가세 포함 4,364"
  return sums.map((sum) =>
    sum.role === 'total' && sums.some((other) => isVatOf(sum.value, other)) ? { ...sum, role: 'vat' } : sum,
  );
}

/** "이 금액을 청구함" may stand between a sum's label and the sum. */
const IS_CLAIM = /^[^\d\n]*이 금액을[^\d\n]*$/;

function findLabelledSums(all: readonly string[], unit: number): PrintedSum[] {
  const lines = all.filter((line) => !IS_CLAIM.test(line));
  const numbersIn = (text: string) => signedNumbersIn(text).map((value) => value * unit);
  return lines.flatMap((raw, at) => {
    const heading = lines[at - 1] ?? '';
    const cells = raw.replace(DAY, ' ');
    if (!/\d|별도|포함/.test(heading) && !namesGoods(heading) && !/[가-힣]{2}/.test(cells)) {
      const labels = labelsIn(heading);
      const numbers = numbersIn(cells);
      if (labels.length && numbers.length >= labels.length)
        return labels.flatMap(({ role }, column) => sumsOfRun(role, [numbers[column]!]));
    }
    const line = stripNonMoneyCodes(raw).replace(DAY, ' ').replace(NOTE, ' ');
    return labelsIn(line).flatMap(({ role, end }) =>
      sumsOfRun(role, numbersIn(line.slice(end).match(RUN)?.[1] ?? '')),
    );
  });
}

export const isNear = (a: number, b: number) => a > 0 && Math.abs(a - b) <= 10;

/**
 * The reading on which most figures agree. `rows` is what the rows come to. Where nothing agrees, the figures stay as
 * they are printed, and 0 for those that aren't.
 */
export function solveSums(printed: readonly PrintedSum[], rows: number, explainsMore = false): Sums {
  const valuesOf = (...roles: Role[]) =>
    unique(printed.filter(({ role }) => roles.includes(role)).map(({ value }) => value));
  const supplies = valuesOf('supply').filter(Boolean);
  const totals = valuesOf('total').filter(Boolean);
  const sums = unique([...totals, ...valuesOf('sum'), ...supplies]).filter(Boolean);
  const vats = valuesOf('vat');
  const [extras, discounts] = [valuesOf('free', 'extra'), valuesOf('discount')];
  const known = unique([...sums, ...(rows > 0 ? [rows] : [])]);
  const partsOf = (supply: number) =>
    sums.some((sum) => isNear(sum, supply) || extras.some((extra) => isNear(sum + extra, supply)));

  const candidates = [
    ...sums.flatMap((total) => vats.map((vat) => ({ supply: total - vat, vat, total }))),
    ...known.flatMap((supply) => vats.map((vat) => ({ supply, vat, total: supply + vat }))),
    // A till's rows hold the VAT that is printed below them.
    ...vats
      .filter((vat) => isTenth(vat, rows - vat))
      .map((vat) => ({ supply: rows - vat, vat, total: rows })),
    // "부가세" may stand before the supply, where a figure between them wasn't read.
    ...unique([...known, ...vats]).flatMap((supply) =>
      sums
        .filter((total) => isTenth(total - supply, supply) && !discounts.includes(total - supply))
        .map((total) => ({ supply, vat: total - supply, total })),
    ),
    // A supply that is the total has no VAT.
    ...(vats.some(Boolean) ? [] : supplies.filter((sum) => totals.includes(sum))).map((total) => ({
      supply: total,
      vat: 0,
      total,
    })),
  ].filter(({ supply }) => supply > 0);
  const agreementOf = ({ supply, vat, total }: (typeof candidates)[number]) =>
    (vat ? (partsOf(supply) ? 2 : 0) : supplies.includes(supply) ? 2 : 0) +
    (sums.some((sum) => isNear(sum, total)) ? 2 : 0) +
    (isNear(rows, supply) || isNear(rows, total) ? 2 : 0) +
    (isTenth(vat, supply) || (!vat && vats.includes(0)) ? 1 : 0) +
    (vats.includes(vat) ? 0.5 : 0) +
    (supplies.includes(supply) ? 0.3 : 0) +
    (totals.includes(total) ? 0.3 : 0);
  const [best] = candidates
    .map((sum) => ({ ...sum, agreement: agreementOf(sum) }))
    .sort((a, b) => b.agreement - a.agreement || b.total - a.total);

  const isExplained = (value: number, total: number, supply: number) =>
    value <= total + 10 ||
    isNear(value, supply) ||
    discounts.some((discount) => isNear(value - discount, total));
  if (best && best.agreement >= 3) {
    const { supply, vat, total } = best;
    const otherTotal = explainsMore ? undefined : totals.find((value) => !isExplained(value, total, supply));
    // What is taken off in the end, "절사 -7,950", is taken off the VAT too.
    const reduced = totals.find((value) => discounts.some((discount) => isNear(total - discount, value)));
    if (reduced) {
      const within = vat ? splitVat(reduced) : { supply: reduced, vat: 0 };
      return { supplyAmount: within.supply, vatAmount: within.vat, totalAmount: reduced };
    }
    return { supplyAmount: supply, vatAmount: vat, totalAmount: total, ...(otherTotal && { otherTotal }) };
  }
  const choices = totals.length ? totals : valuesOf('sum').filter(Boolean);
  // "상품합계 236,000 배송비 3,000 총 결제금액 239,000"
  const withExtra = totals.find((value) =>
    extras.some((extra) => extra > 0 && known.some((sum) => isNear(sum + extra, value))),
  );
  const total = withExtra ?? choices.find((value) => isNear(value, rows)) ?? choices.at(-1) ?? 0;
  const vat = vats.find(Boolean) ?? 0;
  const supply = supplies[0] ?? (vat && total > vat ? total - vat : 0);
  const otherTotal = explainsMore ? undefined : totals.find((value) => !isExplained(value, total, supply));
  return { supplyAmount: supply, vatAmount: vat, totalAmount: total, ...(otherTotal && { otherTotal }) };
}
