/** From a request to everything that stands on a quote or transaction statement. */

import type { QuoteAttachment, VatMode } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatAmount } from '../../core/values/money';
import { isImageAttachment } from '../attachment';
import {
  asVatMode,
  type DocumentSource,
  type PricedDocument,
  priceDocument,
  type Settled,
  sumOfItems,
  toLine,
  withVatMode,
} from '../documents/totals';
import { addressOf, type PartyDetails, partyDetails } from '../party/client-record';
import { getDefaultQuoteSupplierConfig, knownFirmName, type SupplierConfig } from '../profile';
import { readVatMode } from '../rules/amounts';
import { greetingFor } from '../titles/new-client';
import { asThemeKey, type ThemeKey } from './themes';

export type DocType = 'quote' | 'statement';
export type ShareMode = '' | 'kakao_pdf' | 'image';

export interface PrintableQuoteRequest extends DocumentSource, Partial<PartyDetails> {
  client?: string;
  /** What callers of the command call `manager`, `bizNumber`, `email` and `bizType`. */
  contactPerson?: string;
  clientBizNo?: string;
  clientEmail?: string;
  clientBizType?: string;
  dateStr?: string;
  memo?: string;
  files?: readonly QuoteAttachment[];
  /** VAT comes on top; read only when there is no `vatMode`. */
  vatIncluded?: boolean;
  theme?: string;
  /** Without it the paper gets a number of its own. */
  quoteNo?: string;
  docType?: DocType;
  shareMode?: ShareMode;
  taxInvoiceStatus?: string;
  paymentMethod?: string;
  /** What its client has paid of it already, or was let off. */
  settled?: Settled | undefined;
  /** Its work is planned or still goes on, so a statement can't confirm that it was delivered. */
  isUnfinished?: boolean;
  /** The VAT mode was chosen by hand: the client's preference doesn't apply. */
  _userManualVat?: boolean;
  /** A ledger statement with gross prices: the client's preference doesn't apply. */
  _isErpGrossStatement?: boolean;
}

export type VatSignals = Pick<
  PrintableQuoteRequest,
  'clientBizNo' | 'vatIncluded' | 'taxInvoiceStatus' | 'paymentMethod'
>;
type VatPreference = (client: string, signals?: VatSignals) => string | undefined;

export interface DocumentContext {
  profile: SupplierConfig;
  /** The client directory's entry, which fills what the request leaves empty. */
  known?: Partial<PartyDetails>;
  preferredVatMode: VatPreference;
}

export interface QuoteDocument {
  type: DocType;
  theme: ThemeKey;
  /** The paper keeps its digits when it is turned from a quote into a statement. */
  numbers: Record<DocType, string>;
  date: string;
  /** Whom the page title and the file name mention. */
  party: string;
  profile: SupplierConfig;
  recipient: PartyDetails & { name: string };
  priced: PricedDocument;
  isUnfinished: boolean;
  memo: string;
  /** The notices after the first, which always tells the VAT mode. */
  notices: string[];
  images: string[];
}

const DEFAULTS = getDefaultQuoteSupplierConfig();
const TYPE_NAMES: Record<DocType, string> = { quote: '견적서', statement: '거래명세서' };

const VAT_NOTICES: Record<VatMode, string> = {
  exclusive: '상기 품목 단가는 부가세 별도 금액이며, 합계금액은 부가세(10%)가 포함된 금액입니다.',
  none: '상기 금액은 부가세 미적용 금액입니다.',
  inclusive: '상기 금액은 부가세 포함 금액입니다.',
};

const asDocType = (type: unknown): DocType => (type === 'statement' ? 'statement' : 'quote');
export const docTypeName = (type: unknown) => TYPE_NAMES[asDocType(type)];

function price(
  request: PrintableQuoteRequest,
  recipient: QuoteDocument['recipient'],
  context: DocumentContext,
) {
  const { vatMode: asked, vatIncluded, taxInvoiceStatus, paymentMethod } = request;
  const vatMode = asVatMode(asked || (vatIncluded ? 'exclusive' : context.profile.defaultVatMode));
  const priced = priceDocument({ ...request, vatMode });
  // A billed amount without priced lines already holds its VAT; no preference may add to it.
  const isBilledAmount = request.booked && !sumOfItems(request.items ?? [], vatMode);
  if (request._userManualVat || request._isErpGrossStatement || asked === 'none' || isBilledAmount)
    return priced;
  const preferred = readVatMode(
    context.preferredVatMode(recipient.name, {
      clientBizNo: recipient.bizNumber,
      vatIncluded,
      taxInvoiceStatus,
      paymentMethod,
    }),
  );
  return preferred === 'exclusive' || (preferred && !asked) ? withVatMode(priced, preferred) : priced;
}

/** What was still ahead when the work was offered. What has been delivered is no longer subject to it. */
const OFFER_TERM = /견적|발주|주문 ?후|계약금|착수|선금|제작 ?기간|납기|변동될/;

function noticesOf(profile: SupplierConfig): string[] {
  const lines = (profile.noticeLines.trim() || DEFAULTS.noticeLines).split(/\r?\n/);
  const notices = lines.map((line) => line.trim()).filter(Boolean);
  return notices.slice(1).map((line) => line.replace(/^\d+\.(?!\d)\s*/, ''));
}

/** Begins the numbers of a firm without a prefix of its own. */
const QUOTE_VAULT_NO_PREFIX = 'QT';

/** The firm's own prefix, else one for each year. */
export const quoteNumberPrefix = ({ quotePrefix }: SupplierConfig, year: string | number) =>
  (quotePrefix !== DEFAULTS.quotePrefix && quotePrefix.trim().replace(/-+$/, '')) ||
  `${QUOTE_VAULT_NO_PREFIX}-${year}`;

/** Four digits that are the same whenever, and from whichever screen, the same paper is printed again. */
export function digitsOf(...facts: readonly (string | number)[]): string {
  let hash = 0;
  for (const character of facts.join('\n')) hash = (hash * 31 + character.codePointAt(0)!) % 9000;
  return String(1000 + hash);
}

function recipientOf(request: PrintableQuoteRequest, known: DocumentContext['known']) {
  const { client = '', contactPerson = '', clientBizNo = '', clientEmail, clientBizType = '' } = request;
  const called = { manager: contactPerson, bizNumber: clientBizNo, bizType: clientBizType };
  const details = partyDetails(request, { ...called, email: addressOf(clientEmail) }, known);
  return { name: client.trim(), ...details };
}

export function buildQuoteDocument(request: PrintableQuoteRequest, context: DocumentContext): QuoteDocument {
  const { profile } = context;
  const type = asDocType(request.docType);
  const recipient = recipientOf(request, context.known);
  const date = request.dateStr || today();
  const year = date.slice(0, 4);
  const offered = price(request, recipient, context);
  // What was done for free is delivered too, and its statement says what it was.
  const isFree = type === 'statement' && !offered.lines.length && !!request.title;
  const lines = isFree ? [toLine({ name: request.title! }, offered.vatMode)] : offered.lines;
  const priced = { ...offered, lines, settled: request.settled };
  const digits = digitsOf(recipient.name, date, ...lines.flatMap(({ name, amount }) => [name, amount]));
  const numbers = {
    quote: request.quoteNo || `${quoteNumberPrefix(profile, year)}-${digits}`,
    statement: `TS-${year}-${digits}`,
  };
  const party = recipient.name || request.title || profile.companyName;
  return {
    type,
    theme: asThemeKey(request.theme || profile.defaultTheme),
    numbers,
    date,
    party,
    // A customer must see whom it is from, also before the firm has filled in its particulars.
    profile: { ...profile, companyName: profile.companyName || knownFirmName() },
    recipient,
    priced,
    isUnfinished: !!request.isUnfinished,
    memo: request.memo?.trim() ?? '',
    notices: noticesOf(profile),
    images: (request.files ?? []).filter(isImageAttachment).map((file) => file.dataUrl!),
  };
}

// The page is built from the following tables, and its live controls write them again, by element id.

/** Work may be planned for a later day, but what is offered for it is offered today. */
const dateOf = ({ date }: QuoteDocument, type: DocType) =>
  type === 'quote' && date > today() ? today() : date;

/** Also the page's title, which a print dialog proposes as the file's name. */
export const fileNameOf = (doc: QuoteDocument, type: DocType) =>
  `${TYPE_NAMES[type]}_${(doc.party || '문서').replace(/[\\/:*?"<>|]/g, '_').trim()}_${dateOf(doc, type)}`;

/** The positions of the notices that belong on a paper of this type. */
const noticesOn = ({ notices }: QuoteDocument, type: DocType) =>
  [...notices.keys()].filter((index) => type === 'quote' || !OFFER_TERM.test(notices[index]!));

export function textsOfType(doc: QuoteDocument, type: DocType) {
  const { profile, recipient, numbers } = doc;
  const isQuote = type === 'quote';
  return {
    'sheet-main-title': TYPE_NAMES[type],
    'sheet-sub-en': isQuote ? 'Q U O T A T I O N' : 'T R A N S A C T I O N   S T A T E M E N T',
    'doc-no-label': isQuote ? '견적번호' : '명세번호',
    'doc-no-val': numbers[type],
    'doc-date-label': isQuote ? '견적일자' : '거래일자',
    'doc-date-val': dateOf(doc, type),
    'sign-th-left': isQuote ? '작성자' : '인수자 확인',
    'sign-left': isQuote ? profile.authorName || profile.ceoName : recipient.manager,
    'sign-th-right': isQuote ? '확인 / 도장' : '공급자 확인 (인)',
    'memo-heading': isQuote ? '[상세 견적 산출 메모]' : '[거래 내역 메모]',
    'images-heading': isQuote ? '[첨부 시안 / 견적 참고 이미지]' : '[첨부 이미지]',
    'sheet-footer-greeting': isQuote
      ? greetingFor(recipient.name, profile.footerGreeting || DEFAULTS.footerGreeting)
      : doc.isUnfinished
        ? '위와 같이 거래 내역을 명세합니다.'
        : '위와 같이 정히 거래(납품·시공)하였음을 명세합니다.',
    ...Object.fromEntries(noticesOn(doc, type).map((notice, at) => [`notice-no-${notice}`, `${at + 2}. `])),
  };
}

export function rowsShownForType(doc: QuoteDocument, type: DocType) {
  const { recipient, notices } = doc;
  const isStatement = type === 'statement';
  const belongs = new Set(noticesOn(doc, type));
  return {
    ...Object.fromEntries(notices.map((_, notice) => [`notice-${notice}`, belongs.has(notice)])),
    'doc-valid-row': !isStatement,
    'settled-row': isStatement && !!doc.priced.settled,
    'rest-row': isStatement && !!doc.priced.settled,
    'doc-bizno-row': isStatement || !!recipient.bizNumber,
    'doc-email-row': isStatement || !!recipient.email,
    'doc-biztype-row': isStatement || !!recipient.bizType,
  };
}

export function textsOfAmounts({ supply, vat, grandTotal, vatMode, settled }: PricedDocument) {
  const tax = vatMode === 'none' ? '부가세 미적용' : 'VAT 포함';
  return {
    'top-grand-label': `합계금액 (${tax})`,
    'bot-grand-label': `합 계 금 액 (${tax})`,
    'top-grand-val': `₩ ${formatAmount(grandTotal)}`,
    'top-supply-val': `₩ ${formatAmount(supply)}`,
    'top-vat-val': `₩ ${formatAmount(vat)}`,
    'bot-supply-val': formatAmount(supply),
    'bot-vat-val': formatAmount(vat),
    'bot-grand-val': `₩ ${formatAmount(grandTotal)}`,
    'settled-label': settled?.name ?? '',
    'settled-val': formatAmount(settled?.sum ?? 0),
    'rest-val': `₩ ${formatAmount(Math.max(0, grandTotal - (settled?.sum ?? 0)))}`,
    'notice-line-0': `1. ${VAT_NOTICES[vatMode]}`,
  };
}

export const validPeriodOf = ({ profile }: QuoteDocument) => profile.validPeriod || DEFAULTS.validPeriod;
