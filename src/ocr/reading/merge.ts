/*
 * Combines two readings of one page into a single document, field by field. A copy of the first
 * reading is filled or corrected from the second in stages: party, side of the sale, amounts,
 * rows, lists. Later stages read what earlier ones settled, so their order matters, and the
 * supplier lookup runs last on the result.
 */
import { isMisread } from '../../books/party/whose-paper';
import { digitsOf, withoutSpaces } from '../../core/values/text';
import { isValidKoreanBizNoChecksum } from '../../korean/codes';
import { type OcrParsedDocument, overlap, type ReadingContext, type ScannedItem, unique } from './document';
import { resolveKnownPurchaseVendorForOcr } from './known-vendors';
import { isTenth } from './sums';

const FILLED_FROM_SECOND = [
  'vatModeHint', 'date', 'dueDate', 'afterDueAmount', 'electronicPayNo', 'virtualAccount', 'vehicleNo', 'rawSummary',
  'payStatusHint', 'isReturn', 'isCancelled', 'returned',
] as const; // biome-ignore format: a list of names
const OF_PARTY = [
  'vendorName', 'bizNumber', 'ceoName', 'phone', 'email', 'address', 'bizType', 'bankAccount',
] as const; // biome-ignore format: a list of names
const AMOUNTS = ['supplyAmount', 'vatAmount', 'totalAmount'] as const;
const LISTS = ['profiles', 'detectedBizNos', 'detectedAmounts', 'detectedItems'] as const;
/** The parser's row for a document in which it found none. */
const STAND_IN = /자재·외주 매입|거래명세표 매입 품목/;

/** The sums agree with each other, and the rows or the rate of VAT with them. */
const addUp = ({
  supplyAmount: supply,
  vatAmount: vat,
  totalAmount: total,
  otherTotal,
  items,
}: OcrParsedDocument) =>
  supply > 0 &&
  !otherTotal &&
  supply + vat === total &&
  (isTenth(vat, supply) || addsUpTo(supply, items) || addsUpTo(total, items));

const realRows = (items: readonly ScannedItem[]) => items.filter(({ name }) => name && !STAND_IN.test(name));

function addsUpTo(supply: number, items: readonly ScannedItem[]): boolean {
  if (!supply || !realRows(items).length) return false;
  // A row without a quantity, or with 0, counts as one piece.
  const sum = items.reduce((total, { qty, unitPrice }) => total + Math.round((qty || 1) * unitPrice), 0);
  // 2% of the sum may be off, but at least 200: for 50,000 that is 1,000, for 5,000 still 200.
  return Math.abs(sum - supply) <= Math.max(200, supply * 0.02);
}

/** Half of one firm's details and half of another's are nobody's. */
function isSameParty(first: OcrParsedDocument, second: OcrParsedDocument): boolean {
  const [number, other] = [digitsOf(first.bizNumber), digitsOf(second.bizNumber)];
  // Two valid numbers decide alone, whatever the names say; a number that fails its checksum
  // leaves it to the names.
  if (number && other && isValidKoreanBizNoChecksum(number) && isValidKoreanBizNoChecksum(other))
    return number === other;
  const [name, otherName] = [withoutSpaces(first.vendorName), withoutSpaces(second.vendorName)];
  // A reading without a name contradicts nobody, so its details may be mixed with the other's.
  return !name || !otherName || overlap(name, otherName) || isMisread(name, otherName, 3);
}

/** Two engines' readings of one page. The first holds, but for what it lacks and what doesn't add up in it. */
export function mergeOcrParsedResults(
  first: OcrParsedDocument,
  second: OcrParsedDocument,
  context: ReadingContext,
): OcrParsedDocument {
  const unbooked = [first, second].find((doc) => doc.isBankPage || doc.isAccount || doc.isPriceList);
  // Returned as it was read, with no merging and no supplier lookup.
  if (unbooked) return unbooked;
  const merged: OcrParsedDocument = { ...first };
  merged.isMonths = first.isMonths || second.isMonths;
  merged.isTransfer = first.isTransfer || second.isTransfer;
  const fill = (fields: readonly (keyof OcrParsedDocument)[]) => {
    // Empty text, 0 and false all count as lacking, so a flag can be switched on here but not off.
    for (const field of fields) if (!merged[field]) Object.assign(merged, { [field]: second[field] });
  };
  fill(FILLED_FROM_SECOND);
  const isSame = isSameParty(first, second);
  if (isSame) fill(OF_PARTY);
  // The fill above replaces only an empty number; this also replaces one that fails its checksum.
  if (isSame && !isValidKoreanBizNoChecksum(merged.bizNumber) && isValidKoreanBizNoChecksum(second.bizNumber))
    merged.bizNumber = second.bizNumber;

  // Who has sold is one statement: half of it from each reading could say both.
  const isSideKnown = first.isSoldToFirm || first.isSoldByFirm || first.matchedPurchaseVendor;
  // One reading that has a name and no doubt is enough to clear it, provided both mean the same
  // party.
  merged.isPartyInDoubt =
    !isSame || [first, second].every(({ vendorName, isPartyInDoubt }) => !vendorName || isPartyInDoubt);
  merged.isSideInDoubt =
    first.isSideInDoubt && (second.isSideInDoubt || first.docCategory !== second.docCategory);
  if (first.docCategory !== 'giro' && second.docCategory === 'giro') {
    merged.docCategory = 'giro';
    merged.giroCategory = second.giroCategory || first.giroCategory;
  } else if (first.docCategory === 'purchase' && !isSideKnown) {
    // A purchase that nothing in the first reading supports gives way to the second's category,
    // and the side flags come along with it.
    merged.docCategory = second.docCategory;
    fill(['isSoldToFirm', 'isSoldByFirm', 'matchedPurchaseVendor']);
  }

  if (!addUp(first) && addUp(second)) {
    // All three move together: 100,000 + 10,000 = 101,000 in the first yields to 110,000 in the
    // second, and a mix might add up in neither.
    for (const field of AMOUNTS) merged[field] = second[field];
    merged.otherTotal = second.otherTotal;
    merged.isSumAssumed = second.isSumAssumed;
  } else if (!first.totalAmount) fill([...AMOUNTS, 'isSumAssumed']);

  const isBetter =
    addsUpTo(merged.supplyAmount, second.items) ||
    realRows(second.items).length > realRows(first.items).length;
  // Judged against the amounts just settled, so this must follow them. Rows of the first that fit
  // stay, even if the second has more.
  if (!addsUpTo(merged.supplyAmount, first.items) && isBetter) merged.items = second.items;

  for (const field of LISTS)
    Object.assign(merged, { [field]: unique<unknown>([...first[field], ...second[field]]) });
  // The lookup searches the merged numbers and profiles, and on a match sets the category and both
  // doubts anew.
  return resolveKnownPurchaseVendorForOcr(merged, context);
}
