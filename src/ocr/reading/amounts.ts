import { splitVat } from '../../core/values/money';
import { findVat } from '../../korean/vat';
import { type OcrParsedDocument, type ScannedItem, unique, type VatModeHint } from './document';
import { FILLER, MONEY, parseMoney, stripNonMoneyCodes } from './text';

const SUPPLY = new RegExp(
  `(?:공급가액|공급가|순매입액|물품대|^[ \\t]*금[ \\t]*액|\\t[ \\t]*금[ \\t]*액)${FILLER}${MONEY}`,
  'm',
);
/** The number before a percent sign is the rate. */
const VAT = new RegExp(
  `(?:부가세|세액|VAT)\\s*(?:\\([\\d%\\s]*\\))?${FILLER}(\\d{1,3}(?:,\\d{3})+|[1-9]\\d{1,8})(?![\\d%])`,
);
const TOTAL = new RegExp(
  '(?:합계금액|총합계|총금액|견적금액|총견적금액|공급총액|공급대가(?:총액)?|당기매매액|당기합계|금회합계|금회금액|당일합계|금일합계|당월합계|' +
    '결제금액|받을금액|청구금액|일금[^\\d\\n]{0,20}|' +
    `^[ \\t]*합[ \\t]*계|\\t[ \\t]*합[ \\t]*계)\\s*(?:\\([^)]*\\))?${FILLER}${MONEY}`,
  'm',
);

/** As people write it, in the middle of a line. A number of things is no amount. */
const WRITTEN_TOTAL = new RegExp(
  `(?:(?<![가-힣])(?:합[ \\t]*계|총)|총액|총계|TOTAL)[ \\t]*(?:\\([^)\\n]*\\))?${FILLER}${MONEY}(?![\\d,]|\\s*[개장건식회점만억])`,
  'i',
);

/** Its last column is the VAT as often as not, and the first row's day or number follows. */
const TABLE_HEADING = /^\D*(?:수량|단가)\D*$/gm;

/** A tax invoice has its sums under these headings; the item table has others beside them. */
const SUM_COLUMNS = /^(?!.*(?:품\s*목|수량|단가)).*공급가액\D*세액\D*$/;

function findVatMode(text: string): VatModeHint {
  const modes = findVat(text).map(({ mode }) => mode);
  return (['exclusive', 'inclusive', 'none'] as const).find((mode) => modes.includes(mode)) ?? '';
}

/** A sum line "합계 500,000 50,000" names supply and VAT, or the total and the VAT inside it. */
function readSumLine(line: string): Pick<OcrParsedDocument, 'supplyAmount' | 'vatAmount'> | undefined {
  const numbers = [...stripNonMoneyCodes(line).matchAll(new RegExp(MONEY, 'g'))].map(([text]) =>
    parseMoney(text),
  );
  const at = numbers.findIndex((sum, index) => {
    const vat = numbers[index + 1] ?? Number.NaN;
    return sum >= 1000 && Math.abs(sum * 0.1 - vat) <= Math.max(50, sum * 0.01);
  });
  if (at < 0) return undefined;
  const [sum, vatAmount] = [numbers[at]!, numbers[at + 1]!];
  const isTotal = Math.abs(sum / 11 - vatAmount) < Math.abs(sum / 10 - vatAmount);
  return { supplyAmount: isTotal ? sum - vatAmount : sum, vatAmount };
}

export function readLabelledAmounts(doc: OcrParsedDocument, text: string, lines: readonly string[]): void {
  const money = stripNonMoneyCodes(text);
  doc.supplyAmount = parseMoney(money.match(SUPPLY)?.[1]);
  doc.vatAmount = parseMoney(money.replace(TABLE_HEADING, '').match(VAT)?.[1]);
  doc.totalAmount = parseMoney(money.match(TOTAL)?.[1]);
  doc.vatModeHint = findVatMode(text);
  // "면세" is printed on papers with VAT too, as the name of an empty column.
  if (doc.vatAmount && doc.vatModeHint === 'none') doc.vatModeHint = '';
  for (const [at, line] of lines.entries()) {
    const isSumLine = /합\s*계/.test(line) || SUM_COLUMNS.test(lines[at - 1] ?? '');
    const sum = isSumLine && readSumLine(line);
    if (!sum) continue;
    // The line's first number was taken for the total or the VAT, because it follows the word.
    if (doc.totalAmount === sum.supplyAmount) doc.totalAmount = 0;
    if (doc.vatAmount === sum.supplyAmount) doc.vatAmount = 0;
    doc.supplyAmount ||= sum.supplyAmount;
    doc.vatAmount ||= sum.vatAmount;
    doc.totalAmount ||= sum.supplyAmount + sum.vatAmount;
  }
  doc.totalAmount ||= parseMoney(money.match(WRITTEN_TOTAL)?.[1]);
  const { supplyAmount: supply, vatAmount: vat, totalAmount: total } = doc;
  const isTaxed = vat > 0 && Math.abs(vat - supply / 10) <= Math.max(50, supply / 100);
  // A till's "금액" holds the VAT.
  if (vat && supply === total && Math.abs(total / 11 - vat) <= 1) doc.supplyAmount = total - vat;
  // What was owed before is in the total.
  if (isTaxed && total > supply + vat + 100 && /미수|잔액|잔금|이월/.test(text))
    doc.totalAmount = supply + vat;
}

/** The only amount of a message such as a card company's. */
export function findOnlyAmount(text: string): number {
  const amounts = unique(stripNonMoneyCodes(text).match(/(?<![\d,])\d{1,3}(?:,\d{3})+(?![\d,만억])/g) ?? []);
  return amounts.length === 1 ? parseMoney(amounts[0]) : 0;
}

const amountOf = ({ qty, unitPrice }: ScannedItem) => Math.round(qty * unitPrice);
const sumOf = (items: readonly ScannedItem[]) => items.reduce((sum, item) => sum + amountOf(item), 0);

/** A misread sum line looks like an item. It is none when the other rows come to that sum already. */
function withoutSums({ items, supplyAmount, totalAmount }: OcrParsedDocument): ScannedItem[] {
  const sums = [supplyAmount, totalAmount].filter((amount) => amount > 0);
  const others = items.filter((item) => !sums.includes(amountOf(item)));
  return sums.includes(sumOf(others)) ? others : items;
}

/** Works out the amounts that the page doesn't name, and gives a document with a total at least one row. */
export function completeAmounts(doc: OcrParsedDocument): void {
  const itemSum = sumOf(doc.items);
  // A till's prices hold the VAT.
  const isGross = doc.vatModeHint === 'inclusive' || ['card', 'cash_receipt'].includes(doc.taxStatus);
  if (isGross && !doc.supplyAmount) doc.totalAmount ||= itemSum;
  const isNet = doc.vatModeHint === 'exclusive' && (!itemSum || itemSum === doc.totalAmount);
  if (!doc.totalAmount) {
    const isKnown = doc.supplyAmount > 0 && doc.vatAmount > 0;
    doc.supplyAmount ||= itemSum;
    if (!isKnown) doc.vatAmount = doc.vatModeHint === 'none' ? 0 : Math.round(doc.supplyAmount * 0.1);
    doc.totalAmount = doc.supplyAmount + doc.vatAmount;
  } else if (!doc.supplyAmount && isNet) {
    // "합계 500,000 (부가세 별도)"
    doc.supplyAmount = doc.totalAmount;
    doc.vatAmount = Math.round(doc.supplyAmount * 0.1);
    doc.totalAmount += doc.vatAmount;
  } else if (!doc.supplyAmount) {
    const { supply, vat, total } = splitVat(doc.totalAmount);
    doc.supplyAmount = doc.vatModeHint === 'none' ? total : supply;
    doc.vatAmount = doc.vatModeHint === 'none' ? 0 : vat;
  }
  doc.detectedAmounts = unique([doc.totalAmount, doc.supplyAmount]).filter((amount) => amount > 0);
  doc.items = withoutSums(doc);
  doc.detectedItems = unique(doc.items.map(({ name }) => name));
  // What a customer gets isn't named after a purchase.
  if (doc.items.length || !doc.totalAmount || doc.docCategory === 'sales') return;
  const name = doc.vendorName ? `${doc.vendorName} 자재·외주 매입` : '거래명세표 매입 품목';
  doc.items = [{ name, spec: '1식', qty: 1, unitPrice: doc.supplyAmount || doc.totalAmount }];
}
