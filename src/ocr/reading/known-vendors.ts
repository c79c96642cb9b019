/** Matching a document to a supplier that the firm already buys from, whose record is cleaner than any reading. */

import { isFirm } from '../../books/party/whose-paper';
import { perRecord } from '../../core/data/event-views';
import { digitsOf, withoutSpaces } from '../../core/values/text';
import { isValidKoreanBizNoChecksum } from '../../korean/codes';
import { type PartyNames, partyCalled } from '../../korean/names/parties';
import {
  hasCustomerSold,
  type KnownPurchaseVendor,
  type OcrParsedDocument,
  type ReadingContext,
  unique,
} from './document';
import { withoutRowNumber } from './names';
import { COMPANY_FORM } from './text';

const PAYMENT_MARK = /\((?:카드결제|카드|현금|이체|계좌이체|외상|세금계산서|지급완료|미지급|수신)\)/g;
const CARD_MARK = /카드결제|법인카드|사업자카드/;

/** A party's name as it is shown, and its core, by which two spellings of it are the same. */
export function normalizeOcrPartyCoreName(rawName: unknown): { clean: string; core: string } {
  const clean = withoutRowNumber(String(rawName ?? ''))
    .replace(PAYMENT_MARK, '')
    .trim();
  const core = clean
    .replace(COMPANY_FORM, '')
    .replace(/[\s()[\]·.,_-]/g, '')
    .toLowerCase();
  return { clean, core };
}

export function isOcrSelfCompanyCandidate(
  rawName: string,
  rawBiz: string,
  { firm }: ReadingContext,
): boolean {
  const { clean } = normalizeOcrPartyCoreName(rawName);
  // "국민)카드결제" names the bank of the firm's own card.
  return (
    isFirm({ name: clean, bizNumber: rawBiz }, { name: firm.companyName, bizNumber: firm.bizNo }) ||
    (/^[가-힣]{2,4}\)/.test(clean) && CARD_MARK.test(rawName))
  );
}

/** The same list for one context, since it is prepared once. */
export const knownNames = perRecord(({ vendors, clients, spellings }: ReadingContext): PartyNames => {
  const names = unique([...vendors, ...clients].map(({ name }) => name));
  return Object.assign(names, spellings && { spellings });
});

const startOf = (address: string) => withoutSpaces(address).slice(0, 6);

interface Match {
  vendor: KnownPurchaseVendor;
  /** The name on the paper only resembles the supplier's. */
  isLoose?: boolean;
}

function findVendor(doc: OcrParsedDocument, context: ReadingContext): Match | undefined {
  const { vendors, firm } = context;
  const firstOf = <T>(wanted: readonly T[], fits: (vendor: KnownPurchaseVendor, value: T) => boolean) => {
    for (const value of wanted) {
      const found = vendors.find((vendor) => fits(vendor, value));
      if (found) return found;
    }
    return undefined;
  };

  /** The customer's number stands on many papers of a supplier that doesn't print its own. */
  const isOfOtherSide = (number: string) =>
    doc.profiles.some(
      ({ vendorName, bizNumber }) => vendorName && vendorName !== doc.vendorName && bizNumber === number,
    );
  const numbers = (
    isValidKoreanBizNoChecksum(doc.bizNumber)
      ? [doc.bizNumber]
      : [doc.bizNumber, ...doc.detectedBizNos.filter((number) => !isOfOtherSide(number))]
  )
    .map(digitsOf)
    .filter((digits) => digits.length === 10 && digits !== digitsOf(firm.bizNo));
  const accounts = [digitsOf(doc.bankAccount)].filter((digits) => digits.length >= 8);
  const phones = [digitsOf(doc.phone)].filter((digits) => digits.length >= 9);
  const found =
    firstOf(unique(numbers), (vendor, digits) => digitsOf(vendor.bizNumber) === digits) ??
    firstOf(accounts, (vendor, digits) => digitsOf(vendor.bankAccount) === digits) ??
    firstOf(phones, (vendor, digits) => digitsOf(vendor.phone) === digits);

  // The other names on the paper are other firms, and more or less than a known name may be one, too.
  const certain = partyCalled(normalizeOcrPartyCoreName(doc.vendorName).clean, knownNames(context));
  const named = vendors.find(({ name }) => name === certain);
  // No engine misreads a name as another supplier's.
  if (named && (!found || !named.bizNumber)) return { vendor: named };
  if (found) return { vendor: found };

  const isNameless = !doc.vendorName || isOcrSelfCompanyCandidate(doc.vendorName, doc.bizNumber, context);
  if (!isNameless || !doc.ceoName) return undefined;
  const owned = vendors.find(
    ({ ceoName, address }) =>
      ceoName === doc.ceoName && (!address || !doc.address || startOf(address) === startOf(doc.address)),
  );
  return owned && { vendor: owned, isLoose: true };
}

const PARTY_FIELDS = ['bizNumber', 'ceoName', 'phone', 'address', 'bizType', 'bankAccount'] as const;

/** A customer of a sale by its business number, where its name was misread. Of two with one number, the name tells. */
function withKnownClient(doc: OcrParsedDocument, context: ReadingContext): OcrParsedDocument {
  const number = isValidKoreanBizNoChecksum(doc.bizNumber) && digitsOf(doc.bizNumber);
  const owners = context.clients.filter(({ bizNumber }) => number && digitsOf(bizNumber) === number);
  const [owner] = owners;
  if (!owner || owners.length > 1 || partyCalled(doc.vendorName, knownNames(context))) return doc;
  return { ...doc, vendorName: owner.name };
}

/** Completes the document from the matching supplier's record; what was read stays. Notices and own sales match nobody. */
export function resolveKnownPurchaseVendorForOcr(
  doc: OcrParsedDocument,
  context: ReadingContext,
): OcrParsedDocument {
  if (doc.isSoldByFirm && doc.docCategory !== 'giro') return withKnownClient(doc, context);
  const match = doc.docCategory === 'giro' ? undefined : findVendor(doc, context);
  if (!match) return { ...doc, isSideInDoubt: doc.isSideInDoubt || hasCustomerSold(doc, context) };
  const { vendor, isLoose } = match;
  const resolved: OcrParsedDocument = {
    ...doc,
    docCategory: 'purchase',
    vendorName: vendor.name,
    matchedPurchaseVendor: vendor.name,
    isPartyInDoubt: Boolean(isLoose || doc.isBetweenOthers),
    // The paper speaks of a sale, and the firm's records of purchases.
    isSideInDoubt: Boolean(doc.isBetweenOthers) || (doc.docCategory === 'sales' && !doc.isSoldToFirm),
  };
  for (const field of PARTY_FIELDS) resolved[field] ||= vendor[field];
  if (CARD_MARK.test(doc.vendorName))
    Object.assign(resolved, { taxStatus: 'card', payStatusHint: 'paid_card' });
  return resolved;
}
