import { isFirm } from '../../books/party/whose-paper';
import { digitsOf, formatBizNumber, plainText, withoutSpaces } from '../../core/values/text';
import { completeSums, sumOf } from './amounts';
import {
  type DocMode,
  emptyDocument,
  isOnlyCustomer,
  isTillSlip,
  type OcrParsedDocument,
  type OcrPartyProfile,
  type ReadingContext,
  type ScannedItem,
  type VatModeHint,
} from './document';
import { resolveKnownPurchaseVendorForOcr } from './known-vendors';
import { withoutRowNumber, withoutStaff } from './names';
import { isNear, solveSums } from './sums';
import { normalizeOcrDateString, parseCleanOcrNumber } from './text';

type Answer = Record<string, unknown>;

const SUMMARY_ROW =
  /^(?:\(?서명\)?|인수자|합계(?:금액)?|소계|총[계액]|공급가액|부가(?:가치)?세|세액|VAT|이월|총전표수|\d+\/\d+)$|^(?:전미수|총미수|당기매매)/;

const TAX_STATUSES = ['issued', 'unissued', 'card', 'cash_receipt'] as const;

const amount = (value: unknown) => Math.max(0, parseCleanOcrNumber(value));
const size = (value: unknown) => Math.abs(parseCleanOcrNumber(value));
const oneOf = <T extends string>(value: unknown, allowed: readonly T[]): T | undefined =>
  allowed.find((word) => word === plainText(value).toLowerCase());
const bizNumber = (value: unknown) =>
  digitsOf(value).length === 10 ? formatBizNumber(plainText(value)) : plainText(value);

/** Models read a price from the neighbouring column, or drop a digit; the row's amount tells. */
function repairPrice(qty: number, unitPrice: number, sum: number): number {
  if (!sum) return unitPrice;
  const each = Math.round(sum / qty);
  const isRowSum = qty > 1 && unitPrice === sum && Math.abs(each * qty - sum) <= 20;
  const lacksDigit =
    unitPrice > 0 && Math.abs(unitPrice * 10 - sum) <= 20 && Math.abs(qty * unitPrice - sum) > 100;
  return !unitPrice || isRowSum || lacksDigit ? each : unitPrice;
}

function toItem(row: Answer): ScannedItem[] {
  const name = plainText(row.name);
  const read = Number(plainText(row.qty ?? 1).replace(/[^\d.]/g, ''));
  const qty = Number.isFinite(read) && read > 0 ? read : 1;
  const unitPrice = repairPrice(qty, size(row.unitPrice), size(row.amount ?? row.supplyAmount));
  if (SUMMARY_ROW.test(withoutSpaces(name)) || !(name || unitPrice)) return [];
  // A return or discount takes away from the sum.
  const isTakenOff = [row.qty, row.unitPrice, row.amount].some((value) => parseCleanOcrNumber(value) < 0);
  const signed = isTakenOff ? -unitPrice : unitPrice;
  return [{ name, spec: plainText(row.spec), qty, unitPrice: signed, note: plainText(row.note) }];
}

/** Despite the prompt a model may name the firm itself as the other party, and a paper between two others names neither. */
function checkParties(doc: OcrParsedDocument, other: OcrPartyProfile, context: ReadingContext): void {
  const { companyName, bizNo } = context.firm;
  const isOwn = ({ vendorName: name, bizNumber }: Pick<OcrPartyProfile, 'vendorName' | 'bizNumber'>) =>
    isFirm({ name, bizNumber }, { name: companyName, bizNumber: bizNo });
  if (!isOwn(doc)) {
    if (other.vendorName) doc.profiles = [other];
    if (companyName && other.vendorName && !isTillSlip(doc) && doc.docCategory !== 'giro' && !isOwn(other))
      Object.assign(doc, { isPartyInDoubt: true, isSideInDoubt: true });
    return;
  }
  const { vendorName, bizNumber } = doc;
  // Nobody owes himself anything.
  if (other.vendorName) doc.profiles = [{ ...other, vendorName, bizNumber }];
  // A purchase from the firm itself: either the party is wrong, or the side.
  doc.isSideInDoubt = doc.docCategory === 'purchase' && !isOnlyCustomer(other.vendorName, context);
  Object.assign(doc, { vendorName: other.vendorName, bizNumber: other.bizNumber });
  if (doc.vendorName && doc.docCategory === 'purchase') doc.docCategory = 'sales';
}

/** A vision model's or the receipt function's JSON answer as a document. Odd values count as unknown. */
export function normalizeAiVisionResult(answer: Answer, context: ReadingContext): OcrParsedDocument {
  const doc: OcrParsedDocument = {
    ...emptyDocument(),
    docCategory: oneOf<DocMode>(answer.docCategory, ['giro', 'sales']) ?? 'purchase',
    vendorName: withoutStaff(withoutRowNumber(plainText(answer.vendorName))),
    bizNumber: bizNumber(answer.bizNumber),
    vatModeHint: oneOf<VatModeHint>(answer.vatModeHint, ['exclusive', 'inclusive', 'none']) ?? '',
    taxStatus: oneOf(answer.taxStatus, TAX_STATUSES) ?? 'unissued',
    giroCategory: plainText(answer.giroCategory) || 'other_giro',
    date: normalizeOcrDateString(answer.date),
    dueDate: normalizeOcrDateString(answer.dueDate),
    afterDueAmount: amount(answer.afterDueAmount),
    isQuote: answer.isQuote === true,
  };
  for (const field of [
    'ceoName', 'phone', 'email', 'address', 'bizType', 'bankAccount', 'electronicPayNo', 'virtualAccount', 'vehicleNo',
  ] as const) doc[field] = plainText(answer[field]); // biome-ignore format: a list of names
  const summary = plainText(answer.rawSummary);
  if (summary) doc.rawSummary = summary;
  if (doc.taxStatus === 'card') doc.payStatusHint = 'paid_card';
  else if (isTillSlip(doc) || answer.isPaid === true) doc.payStatusHint = 'paid_cash';
  const other = {
    vendorName: withoutRowNumber(plainText(answer.counterpartyAltName)),
    bizNumber: bizNumber(answer.counterpartyAltBizNo),
    ceoName: '',
    address: '',
  };
  checkParties(doc, other, context);

  const rows = Array.isArray(answer.items) ? answer.items : [];
  doc.items = rows.flatMap((row) => (row && typeof row === 'object' ? toItem(row as Answer) : []));
  const read = {
    supplyAmount: amount(answer.supplyAmount),
    vatAmount: amount(answer.vatAmount),
    totalAmount: amount(answer.totalAmount),
  };
  // On a paper without VAT a model works some out all the same.
  if (doc.vatModeHint === 'none' && read.totalAmount === read.supplyAmount) read.vatAmount = 0;
  // Money that came back: the device's own reading says what to do.
  if (parseCleanOcrNumber(answer.totalAmount) < 0) doc.items = [];
  if (doc.docCategory === 'giro') {
    const due = read.totalAmount || read.supplyAmount;
    Object.assign(doc, { supplyAmount: due, vatAmount: 0, totalAmount: due });
  } else {
    const [only] = doc.items;
    if (doc.items.length === 1 && only!.qty > 1 && only!.unitPrice === read.supplyAmount)
      only!.unitPrice = Math.round(read.supplyAmount / only!.qty);
    const rowSum = sumOf(doc.items);
    // A supply that nothing comes to may be what is owed in all: no VAT is put on that.
    const isAlone = read.supplyAmount > 0 && !read.vatAmount && !read.totalAmount;
    const balance = isAlone && !isNear(rowSum, read.supplyAmount) ? read.supplyAmount : 0;
    if (balance) read.supplyAmount = 0;
    const printed = [
      { role: 'supply', value: read.supplyAmount },
      { role: 'vat', value: read.vatAmount },
      { role: 'total', value: read.totalAmount },
    ] as const;
    Object.assign(
      doc,
      solveSums(
        printed.filter(({ value }) => value),
        rowSum,
      ),
    );
    if (balance) doc.otherTotal = balance;
    completeSums(doc);
  }
  return resolveKnownPurchaseVendorForOcr(doc, context);
}
