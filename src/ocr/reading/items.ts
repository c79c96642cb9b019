import { type ScannedItem, unique } from './document';
import { holdsPhoneOrBizNumber, parseMoney, stripNonMoneyCodes } from './text';

const NO_ITEM = new RegExp(
  '^\\[공급(?:자|받는자)\\]|^\\d+\\s*/\\s*\\d+|^(?:적\\s*요|금\\s*액)(?![가-힣A-Za-z])|' +
    '합계|공급가액|부가세|사업자|등록번호|대표자|거래명세|명세표|명세서|세금계산|영수증|계좌정보|입금계좌|은행|예금주|전화|팩스|' +
    '(?<![A-Z])(?:TEL|FAX)|주소|소재지|품목명\\s+규격|품목명\\t|품목\\s*번호|세부항목|전표번호|장부명|거래구분|결제방법|결제장부|' +
    '거래일자|공급받는자|공급자|인수자|서\\s*명|전미수액|당기매매액|총미수액|총전표수|납품처|업태|종목|' +
    '승인\\s*(?:번호|NO)|카드\\s*(?:번호|NO)|단말기?\\s*(?:번호|ID|NO)|가맹점?\\s*(?:번호|NO)',
  'i',
);
const SIGNATURE = /^\(?\s*서\s*명\s*\)?$/;
const MATERIAL = /[가-힣]|\b(?:LED|SMPS|PC|UV|PVC|RGB|CN|Flex)\b/i;
const UNITS = '개|장|식|대|박스|롤|m|M|EA|ea|세트|봉|통|타|줄|평|회|건';
const QUANTITY = new RegExp(`(?:^|\\s)(\\d+(?:\\.\\d+)?)\\s*(?:${UNITS})?\\s*[×xX*]?$`);
const DIMENSION = /(?<!\w)\d+(?:\.\d+)?(?:\s*[*×xX]\s*\d+(?:\.\d+)?){1,2}(?!\w)/g;
/** A number with a letter on it is a measure: 1000W, 5000K. */
const PRICE = /(?<![\w.-])(?:\d{1,3}(?:,\d{3})+|[1-9]\d{2,8})(?![\w.-])/g;

const toNumber = (cell: string) => {
  const plain = cell.replace(/[,원₩\s]/g, '');
  return /^-?\d+(?:\.\d+)?$/.test(plain) ? Number(plain) : undefined;
};

/** The first quantity, price and sum side by side that multiply out; else the likeliest two numbers. */
function readQuantityAndPrice(values: readonly number[]): Pick<ScannedItem, 'qty' | 'unitPrice'> {
  for (let at = 0; at + 2 < values.length; at++) {
    const [qty, unitPrice, sum] = values.slice(at) as [number, number, number];
    const tolerance = Math.max(100, sum * 0.02);
    if (qty <= 10_000 && unitPrice >= 100 && Math.abs(qty * unitPrice - sum) <= tolerance)
      return { qty, unitPrice };
  }
  const [first = 0, second = 0] = values;
  if (first <= 500 && second >= 500) return { qty: first, unitPrice: second };
  return { qty: 1, unitPrice: values.find((value) => value >= 500) ?? 0 };
}

function readTableRow(line: string): ScannedItem | undefined {
  const cells = line
    .split(/\s{2,}|\t/)
    .map((cell) => cell.trim())
    .filter(Boolean);
  if (cells.length < 3) return undefined;
  const nameAt = cells.findIndex((cell) => toNumber(cell) === undefined && /[가-힣]|[A-Za-z]{2}/.test(cell));
  if (nameAt < 0 || nameAt > 2) return undefined;
  const name = cells[nameAt]!.replace(/^[\d.)\s-]+/, '').trim();
  if (!name || SIGNATURE.test(name)) return undefined;

  const rest = cells.slice(nameAt + 1);
  const firstNumber = rest.findIndex((cell) => (toNumber(cell) ?? 0) > 0);
  if (firstNumber < 0) return undefined;
  const spec = rest.slice(0, firstNumber).filter((cell) => toNumber(cell) === undefined);
  const amounts = readQuantityAndPrice(
    rest.map(toNumber).filter((value) => value !== undefined && value > 0) as number[],
  );
  return amounts.unitPrice >= 100 ? { name, spec: spec.join(' ').slice(0, 30), ...amounts } : undefined;
}

function readInlineRow(line: string): ScannedItem | undefined {
  const clean = stripNonMoneyCodes(line);
  const withoutSizes = clean.replace(DIMENSION, (size) => ' '.repeat(size.length));
  const prices = [...withoutSizes.matchAll(PRICE)]
    .map(({ 0: text, index }) => ({ value: parseMoney(text), index }))
    .filter(({ value }) => value >= 500 && !(value >= 2020 && value <= 2035));
  const [first] = prices;
  if (!first) return undefined;

  let left = clean
    .slice(0, first.index)
    .replace(/^[\d\s.)|—_=~:;-]+/, '')
    .replace(/[\t|]/g, ' ')
    .trim();
  if (!MATERIAL.test(left) || SIGNATURE.test(left)) return undefined;
  const quantity = left.match(QUANTITY);
  const qty = quantity ? Math.max(0.1, Number(quantity[1]) || 1) : 1;
  if (quantity) left = left.slice(0, quantity.index);

  const isRowSum = prices.length === 1 && qty > 1 && first.value >= qty * 500;
  const unitPrice = isRowSum ? Math.round(first.value / qty) : first.value;
  const name = left
    .replace(/^[^가-힣A-Za-z0-9()]+/, '')
    .replace(/[×xX*=|—_~:;\s-]+$/, '')
    .slice(0, 40)
    .trim();
  const spec = left.match(/[[(]([^\])]*)[\])]/)?.[1]?.trim() ?? '';
  return MATERIAL.test(name) ? { name, spec, qty, unitPrice } : undefined;
}

export function readItems(lines: readonly string[]): { items: ScannedItem[]; names: string[] } {
  const items = lines.flatMap((line) => {
    if (NO_ITEM.test(line) || holdsPhoneOrBizNumber(line)) return [];
    return readTableRow(line) ?? readInlineRow(line) ?? [];
  });
  return { items, names: unique(items.map(({ name }) => name)) };
}
