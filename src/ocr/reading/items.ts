import { sumLabelIn } from '../../books/party/printed-words';
import { productAt } from '../../books/tables/cells';
import { withoutSpaces } from '../../core/values/text';
import { BANK, CARD_COMPANY } from '../../korean/codes';
import { printedUnitOf } from '../../korean/money/printed-unit';
import type { ScannedItem } from './document';
import { isSumLabel } from './sums';
import { collapseHangulSpaces, holdsPhoneOrBizNumber, parseMoney, stripNonMoneyCodes } from './text';

const NO_ITEM_START =
  /^20\d{2}\s?년\s?\d{1,2}\s?월\s?\d{1,2}\s?일[\s\d,]*$|^\[공급(?:자|받는자)\]|^(?:적\s*요|금\s*액|세\s*액|수\s*량|단\s*가|총액?|공란(?:수)?|TOTAL|VAT)(?![가-힣A-Za-z])/i;
/** Of the delivery, at the beginning of a row. */
const DAY = /^(?:1[0-2]|0?[1-9])\s*[/.월-]\s*(?:[12]\d|3[01]|0?[1-9])(?:\s*일(?![가-힣]))?\s+(?=\S)/;
/** Looked for in the line without its spaces, which engines put between the letters of a word. */
const NO_ITEM_WORD = new RegExp(
  '합계|소계|총계|[월일누]계[\\s\\d]|공급대가|일금|입금(?!표)|출금|송금|보냈|일시불|잔액|미수금|전[일월]미수|전월이월|당월매출|누적금?액?|총금액|견적금액|공급총액|금회금액|결제(?:대상)?금액|총구매액|청구금?액|공급가|부가세|사업자|등록번호|대표자|거래명세|명세표|명세서|세금계산|영수증|계좌정보|은행|예금주|(?<!안)전화|팩스|' +
    '포인트(?=[\\d:：(]|$|적립|사용|잔|누적)|적립(?!식)|(?:주문|거래|관리|일련|회원|접수|식별)번호|주소|소재지|품목명규격|품목번호|세부항목|전표번호|장부명|거래구분|결제방법|결제장부|거래일|작성(?:년월)?일|공급받는자|공급자|인수자|서명|' +
    '전미수액|당기매매액|총미수액|총전표수|납품처|업태|종목|승인(?:번호|NO|\\d)|카드승인|카드(?:번호|NO|종류|\\d{4}[-*])|신용카드|단말기?(?:번호|ID|NO)|' +
    '가맹점?(?:번호|NO)|[과면]세.{0,2}가액|^[과면]세[\\d,]+원?$|받[은을](?:금액|돈)|거스름|차량번호(?!판)|차량\\d{2,3}[가-힣]\\d{4}|[가-힣](?:시|군|구)[가-힣\\d]*(?:로|길)\\d+',
  'i',
);
/** What this trade makes: 신한은행 간판, 전화번호 스티커, 거래명세서 인쇄. */
const MADE_THING =
  /(?:간판|현수막|배너|스티커|시트지?|실사|출력물?|인쇄|명함|전단지?|안내판|표지판|명판|현판|문패|도장|양식|용지|봉투|책자|사인물?|글자|채널|스카시|제작|시공|설치|교체|철거|보수|부착)(?:\([^)]*\)|[A-Za-z]+)?$/;
/** "유종 : 경유  단가 : 1,642": what a piece costs, without how many. */
export const PRICE_OF_ONE = /(?:^\D*단\s*가\s*[:：]|\t단\s*가\t)\s*[\d,]+\s*원?$/;
/** How a receipt was paid. */
const PAYMENT = new RegExp(
  `^(?:\\d[.)])?(?:신용|법인|[가-힣]크|${BANK}|${CARD_COMPANY})?(?:카드|현금|외상|계좌이체|[가-힣]{2,3}페이)(?:\\([^)]*\\)|\\d{4}[^\\d가-힣]+)?(?:결제|승인|금액)?[\\d,]+원?$`,
  'i',
);
const PHONE_WORD = /(?<![A-Za-z])(?:TEL|FAX)/i;
const MATERIAL = /[가-힣]|\b(?:LED|SMPS|PC|UV|PVC|RGB|CN|Flex)\b/i;
const UNITS = '개|장|본|식|대|박스|롤|L|ℓ|리터|m|M|EA|ea|세트|봉|통|타|줄|평|회|건';
/** Beside a figure whose name wasn't read. */
const ONLY_UNIT = /^(?:원|개|건|회|EA)$/i;
const QUANTITY = new RegExp(`(?:^|\\s)(\\d+(?:\\.\\d+)?)\\s*(?:${UNITS})?\\s*[×xX*@]?$`);
const DIMENSION =
  /(?<!\w|(?<!\w)\d,)\d[\d,]*(?:\.\d+)?(?:\s*[*×xX]\s*\d[\d,]*(?:\.\d+)?){1,2}(?!\w|,\d|\s*=)/g;
const NUMBER = /(?<![\w.,-])\d+(?:,\d{3})*(?:\.\d+)?/g;
/** A number with a letter on it is a measure or a quantity: 1000W, 5000K, 1200개, 500매. */
const PRICE = /(?<![\w.-])(?:\d{1,3}(?:,\d{3})+|[1-9]\d{2,6})(?![\w.-]|,\d|\*\*|(?!원)[가-힣])/g;
/** And not "245 000". */
const SUMS_IN_CELL = /^(?!\d{1,3}(?: \d{3})+$)(?:\d[\d,]*\s+)+\d[\d,]*$/;
const PRICE_BEFORE_QUANTITY = /^\D*단\s*가\D*수\s*량\D*$/;

/** A return or discount, whose row takes away from the sum. */
export const NEGATIVE = /(?<!\S)[-−–△▲]\s?(?=\d[\d,]*(?:[\s원]|$))/g;
const DISCOUNT = /^(?:[가-힣]{0,4}\s?(?:할인|감면|에누리|네고|절사)|단수\s?정리|D\/?C)\s?(?:금액|액)?$/i;

const toNumber = (cell: string) => {
  // A ruled line beside a number is often read as a bar.
  const plain = cell.replace(/[,원₩|\s]/g, '');
  return /^-?(?:0|(?!0\d)\d{1,10})(?:\.\d+)?$/.test(plain) ? Number(plain) : undefined;
};

/** Without the row's number, and what a ruled line is read as. The 2 of "2층 도배" and the 25 of "25톤 크레인" belong to the name. */
const withoutNumber = (name: string) =>
  name.replace(/^(?:[\s.)|—_=~:;-]|\d+(?![\dA-Za-z]|층|호|차|구|단|인|평|중|면|열|톤))+/, '');

interface Product extends Pick<ScannedItem, 'qty' | 'unitPrice'> {
  /** Where it begins. */
  at: number;
}

/** The last three numbers that multiply out: a size may stand before them. Tills print the price before the quantity. */
function findProduct(
  values: readonly number[],
  leastTolerance: number,
  isPriceFirst: boolean,
): Product | undefined {
  // Fuel is sold in thousandths: the point of 31.486 was taken for a comma.
  const qtyOf = (count: number, unitPrice: number, sum: number) =>
    count > 10_000 && Math.abs((count / 1000) * unitPrice - sum) <= 10 ? count / 1000 : count;
  for (const isSwapped of [isPriceFirst, !isPriceFirst]) {
    const inOrder = (a: number, b: number) => (isSwapped ? ([b, a] as const) : ([a, b] as const));
    const at = productAt(values, (first, second, sum) => {
      const [count, unitPrice] = inOrder(first, second);
      const qty = qtyOf(count, unitPrice, sum);
      const tolerance = Math.max(unitPrice < 100 ? 1 : leastTolerance, sum * 0.02);
      const isProduct = sum > 0 && Math.abs(qty * unitPrice - sum) <= tolerance;
      return isProduct && qty > 0 && qty <= 10_000 && unitPrice >= 10;
    });
    if (at < 0) continue;
    const [count, unitPrice] = inOrder(values[at]!, values[at + 1]!);
    return { at, qty: qtyOf(count, unitPrice, values[at + 2]!), unitPrice };
  }
  return undefined;
}

/** The product's quantity and price; else the likeliest two numbers. */
function readQuantityAndPrice(
  values: readonly number[],
  isPriceFirst: boolean,
): Pick<ScannedItem, 'qty' | 'unitPrice'> {
  const product = findProduct(values, 100, isPriceFirst);
  if (product) return { qty: product.qty, unitPrice: product.unitPrice };
  const [first = 0, second = 0, sum = 0] = values;
  // "5|" beside a ruled line is read as 51, which price and sum contradict.
  const qty = second >= 500 ? sum / second : 0;
  if (qty >= 1 && [`${qty}1`, `1${qty}`].includes(String(first))) return { qty, unitPrice: second };
  if (first <= 500 && second >= 500) return { qty: first, unitPrice: second };
  return { qty: 1, unitPrice: values.find((value) => value >= 500) ?? 0 };
}

/** "6개" in a cell of its own. */
export const COUNT = /^(\d{1,4})\s?(?:개|인분|잔|병|매|장|식|대|세트|EA|SET)$/i;

interface Layout {
  isPriceFirst: boolean;
  /** Whether a row's only amount is the price of one piece, or that of all. Without it, the likelier one. */
  isPriceAlone?: boolean | undefined;
}

function readTableRow(line: string, { isPriceFirst, isPriceAlone }: Layout): ScannedItem | undefined {
  const cells = line
    .split(/\s{2,}|\t/)
    // "20,000 200,000" are two columns that stand close.
    .flatMap((cell) => (SUMS_IN_CELL.test(cell.trim()) ? cell.trim().split(/\s+/) : cell.trim()))
    .filter((cell) => /[\p{L}\d]/u.test(cell))
    .map((cell) => cell.replace(COUNT, '$1'));
  if (cells.length < 3) return undefined;
  const nameAt = cells.findIndex((cell) => toNumber(cell) === undefined && /[가-힣]|[A-Za-z]{2}/.test(cell));
  if (nameAt < 0 || nameAt > 2) return undefined;
  const name = withoutNumber(cells[nameAt]!).trim();
  if (!name) return undefined;

  const rest = cells.slice(nameAt + 1);
  const firstNumber = rest.findIndex((cell) => (toNumber(cell) ?? 0) > 0);
  if (firstNumber < 0) return undefined;
  const spec = rest.slice(0, firstNumber).filter((cell) => toNumber(cell) === undefined);
  const values = rest.map(toNumber).filter((value) => value !== undefined && value > 0) as number[];
  const amounts = readQuantityAndPrice(values, isPriceFirst);
  if (isPriceAlone === false && values.length === 2 && amounts.qty > 1)
    amounts.unitPrice = Math.round(amounts.unitPrice / amounts.qty);
  return amounts.unitPrice ? { name, spec: spec.join(' ').slice(0, 30), ...amounts } : undefined;
}

function readInlineRow(line: string, { isPriceFirst, isPriceAlone }: Layout): ScannedItem | undefined {
  const clean = stripNonMoneyCodes(line);
  const withoutSizes = clean.replace(DIMENSION, (size) => ' '.repeat(size.length));
  const numbers = [...withoutSizes.matchAll(NUMBER)].map(({ 0: text, index }) => ({
    value: Number(text.replaceAll(',', '')),
    index,
  }));
  const values = numbers.map(({ value }) => value);
  const product = findProduct(values, 10, isPriceFirst);
  const prices = [...withoutSizes.matchAll(PRICE)]
    .map(({ 0: text, index }) => ({ value: parseMoney(text), index }))
    .filter(({ value }) => value >= 500 && !(value >= 2020 && value <= 2035));
  const [first] = prices;
  if (!first) return undefined;

  let left = withoutNumber(clean.slice(0, product ? numbers[product.at]!.index : first.index))
    .replace(/[\t|]/g, ' ')
    .trim();
  let { qty, unitPrice } = product ?? { qty: 1, unitPrice: first.value };
  const quantity = !product && left.match(QUANTITY);
  if (quantity) {
    left = left.slice(0, quantity.index);
    qty = Math.max(0.1, Number(quantity[1]) || 1);
    // What is bought by the hundred is cheap.
    const isLikelySum = first.value >= qty * (qty < 100 ? 500 : 50);
    const isRowSum =
      prices.length === 1 && qty > 1 && (isPriceAlone === undefined ? isLikelySum : !isPriceAlone);
    unitPrice = isRowSum ? Math.round(first.value / qty) : first.value;
  }
  const name = left
    .replace(/^[^가-힣A-Za-z0-9()]+/, '')
    .replace(/[×xX*@=|—_~:;\s-]+$/, '')
    .slice(0, 40)
    .trim();
  const spec = left.match(/[[(]([^\])]*)[\])]/)?.[1]?.trim() ?? '';
  return MATERIAL.test(name) ? { name, spec, qty, unitPrice } : undefined;
}

/** What stands before the row's first number. */
const headOf = (line: string) =>
  withoutSpaces(line.match(/^[\d.)\s]*([^\d]*)/)?.[1]).replace(/[:：|₩\\-]+$/, '');
/** Words that name a sum or a detail when they are all that is said, and a thing to be made when more follows. */
const isNoName = (line: string) => {
  const head = headOf(line);
  return (
    isSumLabel(head) ||
    sumLabelIn(head) !== undefined ||
    (NO_ITEM_WORD.test(withoutSpaces(line)) && !MADE_THING.test(head))
  );
};

/** "공급가액 2,678,000 부가세 267,800", in the cells of a table's goods. */
const SUM_AS_SPEC = /^\d{1,3}(?:,\d{3}){2,}$|^\d{2,3},\d{3}$/;
/** An account's number, which stands in a cell like any price. */
const NO_PRICE = 1_000_000_000;
/** Whether a row of a table's cells is goods, and not "승인번호 59058353" or a line of sums. */
export const isGoods = ({ name, spec, unitPrice }: ScannedItem) =>
  unitPrice < NO_PRICE &&
  /\p{L}/u.test(name) &&
  !SUM_AS_SPEC.test(spec) &&
  !NO_ITEM_START.test(name) &&
  !PAYMENT.test(withoutSpaces(name) + unitPrice) &&
  !ONLY_UNIT.test(name) &&
  !isNoName(`${name} ${unitPrice}`);

const isNoItem = (line: string) =>
  NO_ITEM_START.test(line) ||
  PRICE_OF_ONE.test(line) ||
  isNoName(line) ||
  PAYMENT.test(withoutSpaces(line)) ||
  PHONE_WORD.test(line) ||
  holdsPhoneOrBizNumber(line);

/** "28만원씩 84만원" names the price and then the sum. */
const PRICE_AND_SUM = /(\d[\d,]*)\s?원?씩\s*(?:총|합)?\s*(\d[\d,]*)(?=\s?원)/;
/** "3롤 단가 62,000원" and "3롤 개당 62,000원" leave the sum to the reader. */
const PRICE_OF_EACH = new RegExp(
  `(?<!\\d)(\\d+)\\s*(?:${UNITS})\\s*(?:단가|[가-힣]당|각)\\s*(?::\\s*)?(\\d[\\d,]*)\\s*(?:원\\s*)?$`,
);
/** "2 x = 54,000", between which the price wasn't read. */
const PRICE_MISSING = /(?<!\d)(\d+)\s*[xX×*]\s*=\s*(\d[\d,]*)/;
const withQuantity = (line: string) =>
  line
    .replace(PRICE_MISSING, (text, qty: string, sum: string) => {
      const price = parseMoney(sum) / Number(qty);
      return Number.isInteger(price) ? `${qty} ${price} ${sum}` : text;
    })
    .replace(PRICE_AND_SUM, (text, price: string, sum: string) => {
      const qty = parseMoney(sum) / parseMoney(price);
      return Number.isInteger(qty) ? `${qty} ${price} ${sum}` : text;
    })
    .replace(
      PRICE_OF_EACH,
      (_, qty: string, price: string) => `${qty} ${price} ${Number(qty) * parseMoney(price)}`,
    );

/** "… 2 × 15,000 = 30,000 부가세 별도": behind a row's amount stands a remark, which names no sum. */
function withoutRemark(line: string): string {
  const numbers = [...line.replace(DIMENSION, (size) => ' '.repeat(size.length)).matchAll(NUMBER)];
  const values = numbers.map(([text]) => Number(text.replaceAll(',', '')));
  const product = findProduct(values, 10, false);
  const amount = product && numbers[product.at + 2];
  return amount ? line.slice(0, amount.index + amount[0].length) : line;
}

function readRow(raw: string, layout: Layout): ScannedItem[] {
  const line = withoutRemark(withQuantity(raw));
  if (isNoItem(line)) return [];
  const unsigned = line.replace(NEGATIVE, '');
  const item = readTableRow(unsigned, layout) ?? readInlineRow(unsigned, layout);
  if (!item || ONLY_UNIT.test(item.name)) return [];
  const isTakenOff = unsigned !== line || DISCOUNT.test(item.name);
  return [isTakenOff ? { ...item, unitPrice: -item.unitPrice } : item];
}

/** "4,500 6 27,000": nothing costs 6 won, so 650 is the price in "650 40 26,000" too, whatever was read of the heading. */
function showsPriceFirst(line: string): boolean {
  const [, price, count, sum] = /(?<![\d,])([\d,]{3,})\s+([2-9])\s+([\d,]{3,})$/.exec(line.trim()) ?? [];
  return count !== undefined && parseMoney(price) * Number(count) === parseMoney(sum);
}

export const isItemRow = (line: string) => readRow(line.replace(DAY, ''), { isPriceFirst: false }).length > 0;

/** "PVC 시트 백색" on a till's receipt, and below it "3 × 92,000  276,000", or the goods' number before that. */
const ONLY_FIGURES = /^(?:\d{8,14}\s+)?(\d[\d,]*)[xX×*@\s]+(\d[\d,]*)\s+(\d[\d,]*)$/;
/** So does an order on a screen: "충전드릴 배터리", and below it "2개  138,000원". */
const COUNT_AND_SUM = /^(\d{1,4})\s?(?:개|매|장|EA)\s+(\d{1,3}(?:,\d{3})+)\s?원?$/i;
/** And so does what is sold by the litre, also where the sum behind it has faded: "1,638원 x 57.998L". */
const BY_LITRE = /^(\d[\d,]*)\s?원?\s*[xX×*]\s*(\d+\.\d+)\s?[LℓＬ](?!.*\d,\d{3})/;
const withNameAbove = (lines: readonly string[]) =>
  lines.map((line, at) => {
    const [, price, litres] = BY_LITRE.exec(line.trim()) ?? [];
    if (price && MATERIAL.test(lines[at - 1] ?? ''))
      return `${lines[at - 1]}\t${litres}\t${price}\t${Math.round(Number(litres) * parseMoney(price))}`;
    const [, count, total] = COUNT_AND_SUM.exec(line.trim()) ?? [];
    const above = lines[at - 1] ?? '';
    if (count && MATERIAL.test(above) && !isNoItem(above))
      return `${above}\t${count}\t${parseMoney(total) / Number(count)}\t${total}`;
    const [first = 0, second = 0, sum] = (ONLY_FIGURES.exec(line.trim()) ?? []).slice(1).map(parseMoney);
    const name = lines[at - 1] ?? '';
    const isRow = sum && first * second === sum && MATERIAL.test(name) && !isNoItem(name);
    return isRow ? `${name}\t${first}\t${second}\t${sum}` : line;
  });

export function readItems(all: readonly string[], isPriceAlone?: boolean): ScannedItem[] {
  const lines = withNameAbove(all);
  const isPriceFirst = lines.some((line) => PRICE_BEFORE_QUANTITY.test(line) || showsPriceFirst(line));
  return lines.flatMap((line) => readRow(line.replace(DAY, ''), { isPriceFirst, isPriceAlone }));
}

/** Below the sum and the approval of its payment, a shop advertises. */
export function withoutAdvertising(lines: readonly string[]): readonly string[] {
  const total = lines.findIndex((line) => /합\s?계|(?:결제|판매|받을)\s?금액/.test(line));
  const end = lines.findIndex((line, at) => total >= 0 && at > total && /승인\s?번호|거스름/.test(line));
  return end < 0 ? lines : lines.slice(0, end);
}

/** Lines that name a thing and a price that none of the items has: rows that weren't read. */
export function linesLeftOut(
  text: string,
  items: readonly { qty: number | ''; unitPrice: number | '' }[],
): ScannedItem[] {
  // In a paper in thousands, no figure of a line is a price yet.
  if (printedUnitOf(text) > 1) return [];
  const lines = withoutAdvertising(collapseHangulSpaces(text).split('\n'));
  const known = new Set(
    items.flatMap(({ qty, unitPrice }) =>
      [Number(unitPrice), Math.round(Number(qty) * Number(unitPrice))].map(Math.abs),
    ),
  );
  const sum = items.reduce((total, { qty, unitPrice }) => total + Number(qty) * Number(unitPrice), 0);
  // What was paid for all of them.
  known.add(Math.round(sum)).add(Math.round(sum * 1.1));
  return lines.flatMap((typed) => {
    const line = withoutRemark(typed).replace(NEGATIVE, '');
    const prices = Array.from(stripNonMoneyCodes(line).matchAll(PRICE), ({ 0: price, index }) => ({
      value: parseMoney(price),
      index,
    })).filter(({ value }) => value >= 1000);
    const [first] = prices;
    const words = withoutNumber(line.slice(0, first?.index)).replace(/\s+/g, ' ');
    const name = words
      .replace(/ \d* ?$/, '')
      .trim()
      .slice(0, 40);
    if (!first || isNoItem(line) || !MATERIAL.test(name) || prices.some(({ value }) => known.has(value)))
      return [];
    const price = prices.at(-1)!.value;
    return { name, spec: '', qty: 1, unitPrice: /(?<!\S)[-−–△▲]\s?\d/.test(typed) ? -price : price };
  });
}
