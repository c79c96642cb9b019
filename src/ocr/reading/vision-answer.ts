import { formatBizNumber } from '../../books/party/client-record';
import { splitVat } from '../../core/values/money';
import { digitsOf, plainText, withoutSpaces } from '../../core/values/text';
import {
  type DocMode,
  emptyDocument,
  type OcrParsedDocument,
  overlap,
  type ReadingContext,
  type ScannedItem,
  type VatModeHint,
} from './document';
import { resolveKnownPurchaseVendorForOcr } from './known-vendors';
import { withoutRowNumber } from './parties';
import { normalizeOcrDateString, parseCleanOcrNumber } from './text';

type Answer = Record<string, unknown>;

const SUMMARY_ROW = /^(?:\(?서명\)?|인수자|합계|소계|이월|총전표수|\d+\/\d+)$|^(?:전미수|총미수|당기매매)/;

const TAX_STATUSES = ['issued', 'unissued', 'card', 'cash_receipt'] as const;

const amount = (value: unknown) => Math.max(0, parseCleanOcrNumber(value));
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
  const unitPrice = repairPrice(qty, amount(row.unitPrice), amount(row.amount ?? row.supplyAmount));
  if (SUMMARY_ROW.test(withoutSpaces(name)) || !(name || unitPrice)) return [];
  // A return or discount: without its sign it would be bought once more.
  if ([row.qty, row.unitPrice, row.amount].some((value) => parseCleanOcrNumber(value) < 0)) return [];
  return [{ name, spec: plainText(row.spec), qty, unitPrice, note: plainText(row.note) }];
}

type Amounts = Pick<OcrParsedDocument, 'supplyAmount' | 'vatAmount' | 'totalAmount'>;

/** Makes supply, VAT and total agree where one of them is missing or plainly another column's number. */
function reconcile(read: Amounts, itemSum: number, itemCount: number): Amounts {
  let { supplyAmount: supply, vatAmount: vat, totalAmount: total } = read;
  const isNear = (a: number, b: number, tolerance: number) => Math.abs(a - b) <= tolerance;
  if (!total) total = supply + vat;
  else if (!supply) {
    if (vat > 0 && vat < total) supply = total - vat;
    else if (itemSum > 0 && isNear(itemSum * 1.1, total, 100)) supply = itemSum;
    else supply = splitVat(total).supply;
    vat = total - supply;
  } else if (!vat && total > supply) vat = total - supply;
  else if (vat && !isNear(supply + vat, total, 100)) {
    const isTaxed = isNear(vat, supply * 0.1, Math.max(50, supply * 0.01));
    if ((itemSum > 0 && isNear(itemSum, supply, 200)) || isTaxed) total = supply + vat;
  }
  // A running balance was read as this document's supply.
  if (itemSum >= 1000 && itemCount >= 2 && supply > itemSum * 2) {
    supply = itemSum;
    vat = Math.round(itemSum * 0.1);
    total = supply + vat;
  }
  return { supplyAmount: supply, vatAmount: vat, totalAmount: total };
}

/** Despite the prompt a model may name the firm itself as the other party. */
function swapOwnFirm(doc: OcrParsedDocument, { firm }: ReadingContext): void {
  const own = digitsOf(firm.bizNo);
  const isOwn =
    overlap(withoutSpaces(firm.companyName), withoutSpaces(doc.vendorName)) ||
    (own && own === digitsOf(doc.bizNumber));
  if (!isOwn || !doc.counterpartyAltName) return;
  [doc.vendorName, doc.counterpartyAltName] = [doc.counterpartyAltName, doc.vendorName];
  [doc.bizNumber, doc.counterpartyAltBizNo] = [doc.counterpartyAltBizNo, doc.bizNumber];
  if (doc.docCategory === 'purchase') doc.docCategory = 'sales';
}

/** A vision model's or the receipt function's JSON answer as a document. Odd values count as unknown. */
export function normalizeAiVisionResult(answer: Answer, context: ReadingContext): OcrParsedDocument {
  const doc: OcrParsedDocument = {
    ...emptyDocument(),
    docCategory: oneOf<DocMode>(answer.docCategory, ['giro', 'sales']) ?? 'purchase',
    vendorName: withoutRowNumber(plainText(answer.vendorName)),
    counterpartyAltName: withoutRowNumber(plainText(answer.counterpartyAltName)),
    bizNumber: bizNumber(answer.bizNumber),
    counterpartyAltBizNo: bizNumber(answer.counterpartyAltBizNo),
    vatModeHint: oneOf<VatModeHint>(answer.vatModeHint, ['exclusive', 'inclusive', 'none']) ?? '',
    taxStatus: oneOf(answer.taxStatus, TAX_STATUSES) ?? 'issued',
    giroCategory: plainText(answer.giroCategory) || 'other_giro',
    date: normalizeOcrDateString(answer.date),
    dueDate: normalizeOcrDateString(answer.dueDate),
    afterDueAmount: amount(answer.afterDueAmount),
  };
  for (const field of [
    'ceoName', 'phone', 'email', 'address', 'bizType', 'bankAccount', 'electronicPayNo', 'virtualAccount', 'vehicleNo',
  ] as const) doc[field] = plainText(answer[field]); // biome-ignore format: a list of names
  const summary = plainText(answer.rawSummary);
  if (summary) doc.rawSummary = summary;
  swapOwnFirm(doc, context);

  const rows = Array.isArray(answer.items) ? answer.items : [];
  doc.items = rows.flatMap((row) => (row && typeof row === 'object' ? toItem(row as Answer) : []));
  const itemSum = doc.items.reduce((sum, { qty, unitPrice }) => sum + Math.round(qty * unitPrice), 0);
  const read = {
    supplyAmount: amount(answer.supplyAmount),
    vatAmount: amount(answer.vatAmount),
    totalAmount: amount(answer.totalAmount),
  };
  if (doc.docCategory === 'giro') {
    const due = read.totalAmount || read.supplyAmount;
    Object.assign(doc, { supplyAmount: due, vatAmount: 0, totalAmount: due });
  } else {
    const [only] = doc.items;
    if (doc.items.length === 1 && only!.qty > 1 && only!.unitPrice === read.supplyAmount)
      only!.unitPrice = Math.round(read.supplyAmount / only!.qty);
    Object.assign(doc, reconcile(read, itemSum, doc.items.length));
  }
  return resolveKnownPurchaseVendorForOcr(doc, context);
}
