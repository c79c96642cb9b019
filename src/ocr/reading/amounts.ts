import { isUntaxedCost } from '../../books/documents/carry-over';
import { DEFAULT_SPEC } from '../../books/documents/totals';
import { readCopiedTable } from '../../books/quotes/copied-table';
import { readPastedItems, readProvenItems } from '../../books/quotes/pasted-rows';
import type { QuoteItem } from '../../core/types';
import { splitVat } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { MONEY_UNIT, printedUnitOf } from '../../korean/money/printed-unit';
import { findVat } from '../../korean/money/vat';
import { wordsLeft } from '../../korean/text';
import { isTillSlip, type OcrParsedDocument, type ScannedItem, unique, type VatModeHint } from './document';
import { COUNT, isGoods, PRICE_OF_ONE, readItems, withoutAdvertising } from './items';
import { capturesOf } from './names';
import { findPrintedSums, isNear, isTenth, type PrintedSum, solveSums } from './sums';
import { parseMoney, stripNonMoneyCodes } from './text';

const toNumber = (text: string) => Number(text.replaceAll(',', ''));
const amountOf = ({ qty, unitPrice }: ScannedItem) => Math.round(qty * unitPrice);
export const sumOf = (items: readonly ScannedItem[]) => items.reduce((sum, item) => sum + amountOf(item), 0);

function findVatMode(text: string): VatModeHint {
  const modes = findVat(text).map(({ mode }) => mode);
  return (['exclusive', 'inclusive', 'none'] as const).find((mode) => modes.includes(mode)) ?? '';
}

/** "폐기물 2톤 350,000원, 부가세 포함 385,000원": the same price twice. */
const SAID_WITH_VAT = /포함(?:해서|하여|하면|된)?[ \t:]*([\d,]{4,})/g;
function priceSaidTwice(text: string, rows: number): Partial<OcrParsedDocument> {
  const total = capturesOf(text, SAID_WITH_VAT)
    .map(parseMoney)
    .find((sum) => isNear(sum, rows * 1.1));
  return total ? { supplyAmount: rows, vatAmount: total - rows, totalAmount: total } : {};
}

/** What was owed before, or is still owed, is in a total beside the paper's own. */
const OLD_DEBTS = /미수|잔액|잔금|이월|입금|누계/;

const OLD_BALANCE = /(?:미수[가-힣]*|이월[가-힣]*|잔(?:[액고금]|여금)?)[ \t:：]*(\d[\d,]{2,})/g;
const PAYMENT = /(?<![가-힣]|포함 )(?:[금당]일\s?)?(?:입금|수금)액?[ \t:：]*([\d,]+)(?![\d,-])/;
/** 입금 200,000: what a paper says was paid on delivery, or of older debts. */
export const paymentOn = (text: string) => parseMoney(text.match(PAYMENT)?.[1]);

/** "본드 44,000 / 전잔 308,000 / 합계 352,000": only the rows are new. */
function withoutOldBalance(doc: OcrParsedDocument, text: string): Partial<OcrParsedDocument> {
  const rows = sumOf(doc.items);
  if (doc.supplyAmount || !rows) return {};
  const paid = paymentOn(text);
  const own = Array.from(text.matchAll(OLD_BALANCE), ([, before]) => parseMoney(before))
    .filter(Boolean)
    .map((before) => doc.totalAmount - before + paid)
    .find((sum) => isNear(sum, rows) || isNear(sum, Math.round(rows * 1.1)));
  return own ? { totalAmount: own } : {};
}

const isSum = ({ role, value }: PrintedSum) => value > 0 && /supply|total|sum/.test(role);
/** A till's rows come to supply + VAT, whether their sum was read or not. */
function comesToSum(items: readonly ScannedItem[], printed: readonly PrintedSum[]): boolean {
  const rows = sumOf(items);
  const free = printed.flatMap(({ role, value }) => (role === 'free' ? value : []));
  const isGross = (supply: number) =>
    printed.some(
      ({ role, value }) =>
        role === 'vat' &&
        isTenth(value, supply) &&
        [0, ...free].some((more) => isNear(supply + value + more, rows)),
    );
  // The supply itself is mostly left out on a receipt.
  const withVat = Math.round(rows * 1.1);
  return printed.some(
    (sum) => isSum(sum) && ([rows, withVat].some((own) => isNear(sum.value, own)) || isGross(sum.value)),
  );
}

const comesNear = (items: readonly ScannedItem[], printed: readonly PrintedSum[]) =>
  printed.some((sum) => isSum(sum) && Math.abs(sum.value - sumOf(items)) < 0.03 * sum.value);

const asScanned = ({ name, spec = '', qty, unitPrice }: QuoteItem): ScannedItem => ({
  name,
  spec: spec === DEFAULT_SPEC || COUNT.exec(spec)?.[1] === String(qty) ? '' : spec,
  qty: Number(qty),
  unitPrice: Number(unitPrice),
});

const LEAST_PRICE = 10;

/** "판넬 15 38,000" may cost 38,000 in all or each: the printed sums tell. */
function readFittingItems(
  lines: readonly string[],
  printed: readonly PrintedSum[],
  text: string,
): ScannedItem[] {
  // Cells under headings say more than the lines of a recognised page, where their sums agree.
  const hasCells = text.includes('\t');
  const proven = hasCells ? readProvenItems(text).map(asScanned).filter(isGoods) : [];
  // Where a heading or a cell wasn't recognised, the cells stand under the wrong headings: 620,000 pieces at 1 won, or
  // 3,800 at 10 won for "10 38,000".
  const isPrinted = ({ name, qty }: ScannedItem) =>
    lines.some((line) => line.includes(name) && (line.match(IN_CELL) ?? []).map(parseMoney).includes(qty));
  const areAligned = (rows: readonly ScannedItem[]) =>
    rows.every(
      (row) =>
        Math.abs(row.unitPrice) >= LEAST_PRICE && (row.qty <= Math.abs(row.unitPrice) || isPrinted(row)),
    );
  if (areAligned(proven) && proven.length && (comesToSum(proven, printed) || !printed.some(isSum)))
    return proven;
  const items = readItems(lines);
  if (comesToSum(items, printed)) return items;
  const rows = text.split('\n').filter((line) => !PRICE_OF_ONE.test(line));
  const table = hasCells ? readPastedItems(rows.join('\n')).map(asScanned).filter(isGoods) : [];
  const others = [true, false].map((isPriceAlone) => readItems(lines, isPriceAlone));
  // A quantity by which its amount can't be divided was taken for a size.
  const isCountSpec = table.some(({ spec }) => /^\d$/.test(spec));
  const aligned = areAligned(table) && !isCountSpec ? table : [];
  const readings = [...others, aligned];
  return (
    readings.find((each) => comesToSum(each, printed)) ??
    // A bag for 100 won is no row.
    [items, ...readings].find((each) => comesNear(each, printed)) ??
    (items.length ? items : aligned)
  );
}

const IN_CELL = /(?<!\S)\d[\d,]*(?!\S)/g;

/** "양면테이프 20mm 3,300 39,600", whose quantity wasn't read: the price before the amount tells it. */
function withPrintedPrice(item: ScannedItem, lines: readonly string[]): ScannedItem {
  const amount = amountOf(item);
  for (const line of lines.filter((line) => line.includes(item.name))) {
    const figures = (line.match(IN_CELL) ?? []).map(parseMoney);
    const before = figures.slice(0, Math.max(0, figures.indexOf(amount)));
    const unitPrice = before.at(-1) ?? 0;
    const qty = amount / unitPrice;
    if (unitPrice >= 500 && !before.includes(item.unitPrice) && Number.isInteger(qty) && qty > 1)
      return { ...item, qty, unitPrice };
  }
  return item;
}

const NUMBER = /(?<![\w.,-])\d+(?:,\d{3})*(?:\.\d+)?(?![\w.,가-힣])/g;

/** "경유 51.447L 1,555": by the litre, where that comes to the sum. */
function byMeasure(items: ScannedItem[], printed: readonly PrintedSum[]): ScannedItem[] {
  const [only, ...others] = items;
  const [measure = '', figure = ''] =
    /(?<![\w.])(\d+(?:\.\d+)?)\s?(?:L|ℓ|kWh|kg|m)(?![\w*])/i.exec(`${only?.name} ${only?.spec}`) ?? [];
  const qty = parseFloat(figure);
  if (!only || others.length || !qty) return items;
  const name = only.name.split(measure)[0]!.trim();
  // "@1,600" is read as 21,600.
  const prices = [only.unitPrice, only.unitPrice % 10_000];
  const sold = prices.map((unitPrice) => ({ ...only, name, spec: '', qty, unitPrice }));
  const fitting = sold.find((item) => printed.some((sum) => isSum(sum) && isNear(sum.value, amountOf(item))));
  return fitting ? [fitting] : items;
}

/** What is paid beside the goods, which weren't read. */
const EXTRA = /^(?:배송|택배|운송)비$/;

/** A row of a paper in thousands with its amounts in won: those from the price on, before which the quantity stands. */
function inWon(line: string, unit: number): string {
  const numbers = Array.from(line.matchAll(NUMBER), ({ 0: text, index }) => ({
    index,
    value: toNumber(text),
  }));
  const at = numbers.findIndex(({ value: qty }, i) => {
    const [price, sum] = [numbers[i + 1]?.value, numbers[i + 2]?.value];
    return price && sum && Math.abs(qty * price - sum) <= 1;
  });
  const firstAmount = numbers[at < 0 ? numbers.length - 1 : at + 1]?.index ?? line.length;
  return line.replace(NUMBER, (text, index: number) =>
    index < firstAmount ? text : String(Math.round(toNumber(text) * unit)),
  );
}

/** 노무비 지급명세, 일용직 일당: its title, not a row of a builder's statement. */
const WAGES_SHEET =
  /^[^\w가-힣\d]*(?:(?:\d{4}년\s?)?\d{1,2}월분?\s?)?(?:일용[가-힣]*\s?)?(?:노\s?무\s?비|인건비|노임|일당|임금|급여)(?:\s?(?:지급|지불|정산|청구))*\s?(?:명세서?|내역서?|대장|표|서|영수증)?\s*$/m;

/** "내역 : 타일공사 노무비", on a receipt. */
const PAID_FOR_WORK = /^내\s?역[ \t:：].*(?:노무비|인건비|노임|일당)/m;

/** "금액(만원)": a unit that only a column's heading names. */
const UNIT_IN_HEAD = new RegExp(`\\t.*[([]\\s*${MONEY_UNIT}\\s*[)\\]]`);

export function readLabelledAmounts(
  doc: OcrParsedDocument,
  text: string,
  printedLines: readonly string[],
): void {
  const unit = printedUnitOf(text);
  const isUnitInHead = unit === 1 && UNIT_IN_HEAD.test(text);
  const lines = isUnitInHead ? readCopiedTable(printedLines.join('\n')).text.split('\n') : printedLines;
  const printed = findPrintedSums(lines, unit);
  const inFull = unit > 1 ? lines.map((line) => inWon(line, unit)) : lines;
  const goods = withoutAdvertising(inFull);
  const goodsText = goods === inFull ? text : withoutAdvertising(text.split('\n')).join('\n');
  doc.items = readFittingItems(goods, printed, goodsText).map((item) => withPrintedPrice(item, inFull));
  doc.items = byMeasure(doc.items, printed);
  if (doc.items.every(({ name }) => EXTRA.test(name)) && !comesToSum(doc.items, printed)) doc.items = [];
  // In thousands, a row's price is told from its quantity only by the sum that the rows come to.
  if (unit > 1 && !comesToSum(doc.items, printed)) doc.items = [];
  doc.vatModeHint = findVatMode(text);
  // "면세" is printed on papers with VAT too, as the name of an empty column.
  if (doc.vatModeHint === 'none' && printed.some(({ role, value }) => role === 'vat' && value))
    doc.vatModeHint = '';
  // Workers send no invoice. An agency that hires them out has a business number.
  const isForWorkers = !doc.bizNumber && (WAGES_SHEET.test(text) || PAID_FOR_WORK.test(text));
  const isUntaxed = doc.items.length > 0 && doc.items.every(({ name }) => isUntaxedCost(name));
  if (!doc.vatModeHint && (isForWorkers || isUntaxed) && !printed.some(({ role }) => role === 'vat'))
    doc.vatModeHint = 'none';
  Object.assign(doc, solveSums(printed, sumOf(doc.items), OLD_DEBTS.test(text)));
  // A VAT that is no tenth may be misread, and no printed total says that it isn't.
  const isTotalPrinted = printed.some(({ value }) => isNear(value, doc.totalAmount));
  if (doc.vatAmount && !isTenth(doc.vatAmount, doc.supplyAmount) && !isTotalPrinted) {
    doc.isSumAssumed = true;
    if (!printed.some(({ role }) => role === 'free') && isNear(sumOf(doc.items), doc.supplyAmount)) {
      doc.vatAmount = Math.round(doc.supplyAmount / 10);
      doc.totalAmount = doc.supplyAmount + doc.vatAmount;
    }
  }
  Object.assign(doc, withoutOldBalance(doc, text));
  // The total holds the VAT, and a row that is changed doesn't.
  if (doc.vatModeHint === 'inclusive' && doc.vatAmount && isNear(sumOf(doc.items), doc.supplyAmount))
    doc.vatModeHint = '';
  if (!doc.totalAmount) Object.assign(doc, priceSaidTwice(text, sumOf(doc.items)));
  const sent = doc.isTransfer ? parseMoney(text.match(SENT)?.[1]) : 0;
  if (sent && sent !== doc.totalAmount) {
    Object.assign(doc, { supplyAmount: 0, vatAmount: 0, totalAmount: sent });
    delete doc.otherTotal;
  }
  // 면세물품가액 25,000, and nothing else.
  const isAllFree = printed.some(({ role, value }) => role === 'free' && value === doc.totalAmount);
  const hasNoVat = printed.some(({ role, value }) => role === 'vat' && !value);
  if (doc.totalAmount && !doc.vatAmount && (hasNoVat || isAllFree)) doc.vatModeHint = 'none';
}

/** On the proof of a transfer, where a fee may stand beside it. */
const SENT = /(?:입금|송금|이체|출금)\s?(?:금액|액)[ \t:：₩]*(\d[\d,]{2,})/;

/** Nobody has agreed on a budget or a limit. */
export function withoutLimits(line: string): string {
  const limits = findAmounts(line).filter(({ role }) => role === 'limit');
  return limits.length ? wordsLeft(line, limits) : line;
}

/** The only amount of a message such as a card company's. */
export function findOnlyAmount(text: string): number {
  const amounts = unique(stripNonMoneyCodes(text).match(/(?<![\d,])\d{1,3}(?:,\d{3})+(?![\d,만억])/g) ?? []);
  return amounts.length === 1 ? parseMoney(amounts[0]) : 0;
}

/**
 * A misread sum line looks like an item, and so does what a till prints after its goods. They are none when the other
 * rows, or the first ones, come to the paper's sum already.
 */
function withoutSums({ items, supplyAmount, totalAmount }: OcrParsedDocument): ScannedItem[] {
  const sums = [supplyAmount, totalAmount].filter((amount) => amount > 0);
  if (sums.includes(sumOf(items))) return items;
  const others = items.filter((item) => !sums.includes(amountOf(item)));
  if (sums.includes(sumOf(others))) return others;
  const last = items.findIndex((_, at) => sums.includes(sumOf(items.slice(0, at + 1))));
  return last < 0 ? items : items.slice(0, last + 1);
}

/** Works out the sums that the page doesn't name. */
export function completeSums(doc: OcrParsedDocument): void {
  const itemSum = sumOf(doc.items);
  const isTaxFree = doc.vatModeHint === 'none' && !doc.vatAmount;
  // A till's prices hold the VAT, and so does what was sent.
  const isGross = doc.vatModeHint === 'inclusive' || doc.isTransfer || isTillSlip(doc);
  if (isGross && !doc.supplyAmount && !doc.totalAmount) {
    doc.totalAmount = itemSum;
    doc.isSumAssumed = itemSum > 0;
  }
  // A total that holds the VAT is more than its rows.
  const isNet = doc.vatModeHint === 'exclusive' && (!itemSum || doc.totalAmount < itemSum * 1.05);
  if (!doc.totalAmount) {
    const isKnown = doc.supplyAmount > 0 && doc.vatAmount > 0;
    doc.isSumAssumed = !doc.supplyAmount && itemSum > 0;
    doc.supplyAmount ||= itemSum;
    if (!isKnown) doc.vatAmount = isTaxFree ? 0 : Math.round(doc.supplyAmount * 0.1);
    doc.totalAmount = doc.supplyAmount + doc.vatAmount;
  } else if (!doc.supplyAmount && isNet) {
    // "합계 500,000 (부가세 별도)"
    doc.supplyAmount = doc.totalAmount;
    doc.vatAmount = Math.round(doc.supplyAmount * 0.1);
    doc.totalAmount += doc.vatAmount;
  } else if (!doc.supplyAmount) {
    const { supply, vat, total } = splitVat(doc.totalAmount);
    doc.supplyAmount = isTaxFree ? total : supply;
    doc.vatAmount = isTaxFree ? 0 : vat;
  }
}

/** Completes the sums, and gives a purchase with a total at least one row. */
export function completeAmounts(doc: OcrParsedDocument): void {
  doc.isReturn = sumOf(doc.items) < 0;
  if (sumOf(doc.items) <= 0) doc.items = [];
  completeSums(doc);
  doc.detectedAmounts = unique([doc.totalAmount, doc.otherTotal ?? 0, doc.supplyAmount]).filter(
    (amount) => amount > 0,
  );
  doc.items = withoutSums(doc);
  doc.detectedItems = unique(doc.items.map(({ name }) => name));
  // What a customer gets isn't named after a purchase.
  if (doc.items.length || !doc.totalAmount || doc.docCategory === 'sales') return;
  const name = doc.vendorName ? `${doc.vendorName} 자재·외주 매입` : '거래명세표 매입 품목';
  doc.items = [{ name, spec: '1식', qty: 1, unitPrice: doc.supplyAmount || doc.totalAmount }];
}
