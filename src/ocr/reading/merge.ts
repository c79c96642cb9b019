import { type OcrParsedDocument, type ReadingContext, type ScannedItem, unique } from './document';
import { resolveKnownPurchaseVendorForOcr } from './known-vendors';
import { isValidKoreanBizNoChecksum } from './text';

const FILLED_FROM_SECOND = [
  'vendorName', 'bizNumber', 'ceoName', 'phone', 'email', 'address', 'bizType', 'bankAccount', 'counterpartyAltName',
  'counterpartyAltBizNo', 'vatModeHint', 'date', 'dueDate', 'afterDueAmount', 'electronicPayNo', 'virtualAccount',
  'vehicleNo', 'rawSummary', 'payStatusHint', 'isSoldToFirm', 'isSoldByFirm', 'matchedPurchaseVendor',
] as const; // biome-ignore format: a list of names
const AMOUNTS = ['supplyAmount', 'vatAmount', 'totalAmount'] as const;
const LISTS = ['detectedVendors', 'detectedBizNos', 'detectedAmounts', 'detectedItems'] as const;
/** The parser's row for a document in which it found none. */
const STAND_IN = /자재·외주 매입|거래명세표 매입 품목/;

const isTaxed = ({ supplyAmount, vatAmount }: OcrParsedDocument) =>
  supplyAmount > 0 &&
  vatAmount > 0 &&
  Math.abs(vatAmount - supplyAmount * 0.1) <= Math.max(100, supplyAmount * 0.01);

const realRows = (items: readonly ScannedItem[]) => items.filter(({ name }) => name && !STAND_IN.test(name));

function addsUpTo(supply: number, items: readonly ScannedItem[]): boolean {
  if (!supply || !realRows(items).length) return false;
  const sum = items.reduce((total, { qty, unitPrice }) => total + Math.round((qty || 1) * unitPrice), 0);
  return Math.abs(sum - supply) <= Math.max(200, supply * 0.02);
}

/** Two engines' readings of one page. The first holds, but for what it lacks and what doesn't add up in it. */
export function mergeOcrParsedResults(
  first: OcrParsedDocument,
  second: OcrParsedDocument,
  context: ReadingContext,
): OcrParsedDocument {
  const merged: OcrParsedDocument = { ...first };
  const fill = (fields: readonly (keyof OcrParsedDocument)[]) => {
    for (const field of fields) if (!merged[field]) Object.assign(merged, { [field]: second[field] });
  };
  fill(FILLED_FROM_SECOND);
  if (!isValidKoreanBizNoChecksum(merged.bizNumber) && isValidKoreanBizNoChecksum(second.bizNumber))
    merged.bizNumber = second.bizNumber;

  if (first.docCategory !== 'giro' && second.docCategory === 'giro') {
    merged.docCategory = 'giro';
    merged.giroCategory = second.giroCategory || first.giroCategory;
  } else if (first.docCategory === 'purchase') merged.docCategory = second.docCategory;

  if (!isTaxed(first) && isTaxed(second)) for (const field of AMOUNTS) merged[field] = second[field];
  else fill(AMOUNTS);

  const isBetter =
    addsUpTo(merged.supplyAmount, second.items) ||
    realRows(second.items).length > realRows(first.items).length;
  if (!addsUpTo(merged.supplyAmount, first.items) && isBetter) merged.items = second.items;

  for (const field of LISTS)
    Object.assign(merged, { [field]: unique<unknown>([...first[field], ...second[field]]) });
  merged.profiles = [...first.profiles, ...second.profiles];
  return resolveKnownPurchaseVendorForOcr(merged, context);
}
