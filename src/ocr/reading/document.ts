/** One read document, whichever engine read it, and what a reader knows of the firm. */
import { provesPayment } from '../../books/rules/settlement/payment';
import type { PricedLine } from '../../core/types';
import { withoutSpaces } from '../../core/values/text';
import type { PartyNames } from '../../korean/names/parties';

export type DocMode = 'purchase' | 'sales' | 'giro';
export type VatModeHint = '' | 'exclusive' | 'inclusive' | 'none';

export type ScannedItem = Omit<PricedLine, 'note'> & { note?: string };

export interface OcrPartyProfile {
  vendorName: string;
  bizNumber: string;
  ceoName: string;
  address: string;
}

/** Texts are empty and amounts 0 where the document doesn't say. */
const blankFields = () => ({
  docCategory: 'purchase' as DocMode,
  /** The other party: the supplier of a purchase, the customer of a sale, the issuer of a notice. */
  vendorName: '',
  /** "000-00-00000" */
  bizNumber: '',
  ceoName: '',
  phone: '',
  email: '',
  address: '',
  bizType: '',
  bankAccount: '',
  date: '',
  /** `issued`, `unissued`, `card` or `cash_receipt`. */
  taxStatus: 'unissued',
  vatModeHint: '' as VatModeHint,
  supplyAmount: 0,
  vatAmount: 0,
  /** What is due, VAT inside. */
  totalAmount: 0,
  items: [] as ScannedItem[],
  /** Of a public notice. */
  giroCategory: 'other_giro',
  dueDate: '',
  afterDueAmount: 0,
  electronicPayNo: '',
  virtualAccount: '',
  vehicleNo: '',
  /** Whom the page names, as they were read. The firm itself may be among them. */
  profiles: [] as OcrPartyProfile[],
  /** What the user may choose from instead, the chosen value first. */
  detectedBizNos: [] as string[],
  detectedAmounts: [] as number[],
  detectedItems: [] as string[],
});

export interface OcrParsedDocument extends ReturnType<typeof blankFields> {
  /** Another total that is printed, and that supply and VAT don't come to. */
  otherTotal?: number;
  rawSummary?: string;
  payStatusHint?: 'unpaid' | 'paid_card' | 'paid_transfer' | 'paid_cash';
  /** The page itself says that the firm is the buyer. */
  isSoldToFirm?: boolean;
  /** The page names the firm as the supplier: whoever is the other party, it has bought. */
  isSoldByFirm?: boolean;
  /** The known supplier that the document was matched to. */
  matchedPurchaseVendor?: string;
  /** No label names the party, or the paper is between two others. */
  isPartyInDoubt?: boolean;
  /** Both sides are named, and neither is the firm. */
  isBetweenOthers?: boolean;
  /** Whether the firm has bought or sold is a guess. */
  isSideInDoubt?: boolean;
  /** The paper names no sum: the total is what its rows come to. */
  isSumAssumed?: boolean;
  /** Only goods that went back, or a payment that was called off: no purchase of its own. */
  isReturn?: boolean;
  /** Such a payment: it takes back a purchase that is in the books, or nothing. */
  isCancelled?: boolean;
  /** What goods that went back come to, below 0. */
  returned?: Pick<OcrParsedDocument, 'items' | 'supplyAmount' | 'vatAmount' | 'totalAmount'>;
  /** An offer, or the firm's own order: nobody owes anything yet. */
  isQuote?: boolean;
  /** An account's movements, or all that a card has paid: no line is a purchase of its own. */
  isBankPage?: boolean;
  /** It bills a month, whose deliveries were papers of their own. */
  isMonths?: boolean;
  /** Money that came or went, mostly for a purchase or sale that is booked already. */
  isTransfer?: boolean;
  /** A party's account: the deliveries that it lists were papers of their own. */
  isAccount?: boolean;
  /** What things cost. Nothing was bought. */
  isPriceList?: boolean;
}

export const emptyDocument: () => OcrParsedDocument = blankFields;

export interface KnownPurchaseVendor {
  name: string;
  bizNumber: string;
  ceoName: string;
  phone: string;
  address: string;
  bizType: string;
  bankAccount: string;
  /** Purchase statements of this supplier. */
  statementCount: number;
}

/** What the firm's own records tell a reader. */
export interface ReadingContext {
  firm: { companyName: string; bizNo: string; email?: string; telFax?: string };
  clients: readonly { name: string; bizNumber: string }[];
  /** The suppliers, those with most statements first. */
  vendors: readonly KnownPurchaseVendor[];
  /** What else their users have said that they are called. */
  spellings?: PartyNames['spellings'];
  today: string;
}

/** A customer who has never sold anything to the firm. */
export const isOnlyCustomer = (name: string, { clients, vendors }: ReadingContext) => {
  const isNamed = (party: { name: string }) => withoutSpaces(party.name) === withoutSpaces(name);
  return clients.some(isNamed) && !vendors.some(isNamed);
};

/** A slip of a till: it says who has sold, and is printed when it has been paid. */
export const isTillSlip = ({ taxStatus }: Pick<OcrParsedDocument, 'taxStatus'>) => provesPayment(taxStatus);

/** A purchase from somebody who has only ever bought: even a label that says so may have been misread. */
export const hasCustomerSold = (
  doc: Pick<OcrParsedDocument, 'docCategory' | 'vendorName' | 'taxStatus'>,
  context: ReadingContext,
) => doc.docCategory === 'purchase' && !isTillSlip(doc) && isOnlyCustomer(doc.vendorName, context);

export const unique = <T>(values: readonly T[]): T[] => [...new Set(values)];
/** Either holds the other; an empty text holds nothing. */
export const overlap = (a: string, b: string) => Boolean(a && b) && (a.includes(b) || b.includes(a));
