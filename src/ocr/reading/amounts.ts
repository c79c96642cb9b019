import { splitVat } from '../../core/values/money';
import type { OcrParsedDocument, VatModeHint } from './document';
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
  '(?:합계금액|총합계|총금액|견적금액|총견적금액|공급총액|당기매매액|당기합계|금회합계|금회금액|결제금액|받을금액|청구금액|' +
    `^[ \\t]*합[ \\t]*계|\\t[ \\t]*합[ \\t]*계)\\s*(?:\\([^)]*\\))?${FILLER}${MONEY}`,
  'm',
);

function findVatMode(text: string): VatModeHint {
  if (/부가세 별도|VAT ?별도|세액별도/i.test(text)) return 'exclusive';
  if (/부가세 ?포함|VAT ?포함/i.test(text)) return 'inclusive';
  return /면세|부가세\s*없음|영세율/.test(text) ? 'none' : '';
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
  doc.vatAmount = parseMoney(money.match(VAT)?.[1]);
  doc.totalAmount = parseMoney(money.match(TOTAL)?.[1]);
  doc.vatModeHint = findVatMode(text);
  for (const line of lines) {
    const sum = /합\s*계/.test(line) && readSumLine(line);
    if (!sum) continue;
    // The line's first number was taken for the total, because it follows the word.
    if (doc.totalAmount === sum.supplyAmount) doc.totalAmount = 0;
    doc.supplyAmount ||= sum.supplyAmount;
    doc.vatAmount ||= sum.vatAmount;
    doc.totalAmount ||= sum.supplyAmount + sum.vatAmount;
  }
}

/** Works out the amounts that the page doesn't name, and gives a document with a total at least one row. */
export function completeAmounts(doc: OcrParsedDocument): void {
  const itemSum = Math.round(doc.items.reduce((sum, { qty, unitPrice }) => sum + qty * unitPrice, 0));
  if (!doc.totalAmount) {
    const isKnown = doc.supplyAmount > 0 && doc.vatAmount > 0;
    doc.supplyAmount ||= itemSum;
    if (!isKnown) doc.vatAmount = doc.vatModeHint === 'none' ? 0 : Math.round(doc.supplyAmount * 0.1);
    doc.totalAmount = doc.supplyAmount + doc.vatAmount;
  } else if (!doc.supplyAmount) {
    const { supply, vat, total } = splitVat(doc.totalAmount);
    doc.supplyAmount = doc.vatModeHint === 'none' ? total : supply;
    doc.vatAmount = doc.vatModeHint === 'none' ? 0 : vat;
  }
  doc.detectedAmounts = [...new Set([doc.totalAmount, doc.supplyAmount])].filter((amount) => amount > 0);
  if (doc.items.length || !doc.totalAmount) return;
  const name = doc.vendorName ? `${doc.vendorName} 자재·외주 매입` : '거래명세표 매입 품목';
  doc.items = [{ name, spec: '1식', qty: 1, unitPrice: doc.supplyAmount || doc.totalAmount }];
}
