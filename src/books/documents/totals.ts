/** A document's lines and totals: the one arithmetic behind screen, paper, messenger text and ledger. */
import { command } from '../../core/command';
import type { PricedLine, QuoteItem, VatMode } from '../../core/types';
import { formatWon, type VatBreakdown, wholeWon } from '../../core/values/money';
import { applyVatMode, invoicedTogether, sumOf, toNumber } from '../rules/amounts';
import { noteForCustomer } from './customer-note';

export const DEFAULT_SPEC = '1식';

const VAT_LABELS: Record<VatMode, string> = {
  inclusive: '부가세 포함',
  exclusive: '부가세 별도 (+10%)',
  none: '부가세 미적용',
};

/** What was entered before its client was chosen may come to another sum in his usual VAT mode. */
export const noteOnNewTotal = (vatMode: VatMode, before: number, now: number): string =>
  before === now
    ? ''
    : `🧾 거래처에 맞춰 [${VAT_LABELS[vatMode]}]로 바꿨습니다. 합계 ${formatWon(before)} → ${formatWon(now)}`;

export interface QuoteVatBreakdown {
  supply: number;
  vat: number;
  grandTotal: number;
  vatMode: VatMode;
  label: string;
}

export interface DocumentSource {
  /** Names the single line of a document without items. */
  title?: string;
  items?: readonly QuoteItem[];
  /** Stands in for the sum of the lines when they come to nothing. */
  total?: number;
  vatMode?: string;
  /** The figures in the books. They hold over the computed ones, which may round differently. */
  booked?: VatBreakdown;
  /** The client is billed for stages of a contract, too. */
  isStaged?: boolean;
}

export interface DocumentLine extends PricedLine {
  /** With VAT in an inclusive document, without it in an exclusive one. */
  amount: number;
  isIncluded?: boolean;
}

export interface PricedDocument extends QuoteVatBreakdown {
  lines: DocumentLine[];
  /** The sum that the VAT mode is applied to. */
  rawSum: number;
  /** All of its price is taken off. */
  isFree: boolean;
  /** What was paid of it already, or closed without money. */
  settled?: Settled | undefined;
}

/** A paper without priced rows has an empty one. */
export const linesOnPaper = ({ lines }: PricedDocument): readonly DocumentLine[] =>
  lines.length ? lines : [{ name: '', spec: '', qty: 1, unitPrice: 0, amount: 0, note: '' }];

export interface Settled {
  name: string;
  sum: number;
}

export const asVatMode = (mode: unknown): VatMode =>
  mode === 'exclusive' || mode === 'none' ? mode : 'inclusive';

function breakdown({ supply, vat, total }: VatBreakdown, vatMode: VatMode): QuoteVatBreakdown {
  return { supply, vat, grandTotal: total, vatMode, label: VAT_LABELS[vatMode] };
}

const applyVat = (amount: number, vatMode: VatMode) => breakdown(applyVatMode(amount, vatMode), vatMode);

/** Supply, VAT and grand total of an amount; a negative amount counts as 0. */
export const getQuoteVatBreakdown = command('getQuoteVatBreakdown', (amount: unknown, vatMode?: string) =>
  applyVat(Math.max(0, wholeWon(amount)), asVatMode(vatMode)),
);

/** Only a missing quantity is 1: a 0 or an emptied field is 0. */
export const quantityOf = (item: QuoteItem) => toNumber(item.qty ?? 1);

export function lineAmount(item: QuoteItem, vatMode: VatMode): number {
  const booked = wholeWon(vatMode === 'exclusive' ? item.supply : item.total);
  return booked || wholeWon(quantityOf(item) * toNumber(item.unitPrice));
}

export const sumOfItems = (items: readonly QuoteItem[], vatMode: VatMode) =>
  sumOf(items, (item) => lineAmount(item, vatMode));

export function toLine(item: QuoteItem, vatMode: VatMode): DocumentLine {
  const qty = quantityOf(item);
  const amount = lineAmount(item, vatMode);
  const typedPrice = toNumber(item.unitPrice);
  // Older ledger lines hold the net price in an inclusive document; the booked amount says what was meant.
  const priceFits = !qty || wholeWon(qty * typedPrice) === amount;
  return {
    name: String(item.name ?? ''),
    spec: String(item.spec ?? DEFAULT_SPEC),
    qty,
    unitPrice: priceFits ? typedPrice : wholeWon(amount / qty),
    amount,
    note: noteForCustomer(item.note),
    ...(item.isIncluded && { isIncluded: true }),
  };
}

/** Work that adds nothing to the total. */
export const lacksPrice = ({ name, amount, isIncluded }: DocumentLine) =>
  !amount && !isIncluded && !!name.trim();

/** The work without a price among work that has one. Without any, one price may have been agreed on for all of it. */
export const unpricedLines = (lines: readonly DocumentLine[]): DocumentLine[] =>
  lines.some(({ amount }) => amount) ? lines.filter(lacksPrice) : [];

/** The ledger rounds VAT line by line and lets the user type it, so its lines are added up as they stand. */
function bookedByLines(items: readonly QuoteItem[], vatMode: VatMode): VatBreakdown | undefined {
  const supply = sumOf(items, (item) => wholeWon(item.supply));
  const total = sumOf(items, (item) => wholeWon(item.total));
  const allBooked = items.every((item) => (item.supply && item.total) || !lineAmount(item, vatMode));
  if (!total || !allBooked || vatMode === 'none') return undefined;
  return { supply, vat: total - supply, total };
}

/** What the lines lack to the agreed amount. Older ones hold net prices in an inclusive document. */
function missingFromLines({ supply, total }: VatBreakdown, lineSum: number, vatMode: VatMode): number {
  if (!lineSum || lineSum === supply) return 0;
  return (vatMode === 'exclusive' ? supply : total) - lineSum;
}

const DISCOUNT =
  /(?:(?:할인|네고|에누리|절[삭사]|(?:단수|끝전|우수리)\s?(?:정리|조정)|D\/C)\s?(?:액|금액)?|^\s*d\.?c\.?)\s*(?:\(?\s*-?\d+(?:\.\d+)?\s*%\s*\)?)?\s*$/i;

/** A "할인 행사 현수막" is sold. */
export const isDiscount = (name: string | undefined) => DISCOUNT.test(name ?? '');
/** "단골 할인 5만원" and "단수정리 7,000" are typed without their minus. */
export const signedPrice = (name: string | undefined, price: number): number =>
  price > 0 && isDiscount(name) ? -price : price;

/** Of the line that leads from the listed prices to the agreed one. */
export const adjustmentName = (amount: number, isStaged = false) =>
  amount < 0 && !isStaged ? '할인' : '금액 조정';
/** Of the line that takes off all of a gift's price. */
const GIFT = '무상 제공';

const adjustmentLine = (name: string, amount: number): DocumentLine => ({
  name,
  spec: DEFAULT_SPEC,
  qty: 1,
  unitPrice: amount,
  amount,
  note: '',
});

/** The lines and totals of a quote or statement. A credit note keeps its negative totals. */
export function priceDocument(source: DocumentSource): PricedDocument {
  const vatMode = asVatMode(source.vatMode);
  const lumpSum = Math.max(0, wholeWon(source.total));
  const lumpLines = lumpSum ? [{ name: source.title || '견적 품목', unitPrice: lumpSum }] : [];
  const items = source.items?.length ? source.items : lumpLines;
  const lines = items.map((item) => toLine(item, vatMode));
  const lineSum = sumOf(lines, (line) => line.amount);
  const booked = source.booked ?? bookedByLines(items, vatMode);
  const adjustment = booked ? missingFromLines(booked, lineSum, vatMode) : 0;
  const agreedSum = lineSum + adjustment;
  const isFree = adjustment < 0 && !agreedSum;
  if (adjustment)
    lines.push(adjustmentLine(isFree ? GIFT : adjustmentName(adjustment, source.isStaged), adjustment));
  const rawSum = agreedSum > 0 || isFree ? agreedSum : lumpSum || lineSum;
  // No spread: a list prices thousands of documents at once, and copying was most of that time.
  const { supply, vat, grandTotal, label } = booked ? breakdown(booked, vatMode) : applyVat(rawSum, vatMode);
  return { lines, rawSum, supply, vat, grandTotal, vatMode, label, isFree };
}

/** The same lines and prices, read under another VAT mode. */
export const withVatMode = (priced: PricedDocument, vatMode: VatMode): PricedDocument =>
  vatMode === priced.vatMode ? priced : { ...priced, ...applyVat(priced.rawSum, vatMode) };

/** The same document once its lines have been edited to come to another sum. */
export function withLineSum(priced: PricedDocument, lineSum: number, vatMode: VatMode): PricedDocument {
  // One price may stand for lines without any.
  const rawSum = lineSum || priced.lines.some(({ amount }) => amount) ? lineSum : priced.rawSum;
  if (rawSum === priced.rawSum) return withVatMode(priced, vatMode);
  // Older lines hold net prices in an inclusive document.
  const isNet = vatMode === 'inclusive' && priced.vat !== 0 && priced.rawSum === priced.supply;
  const totals = applyVat(rawSum, isNet ? 'exclusive' : vatMode);
  return { ...priced, ...totals, rawSum, vatMode, label: VAT_LABELS[vatMode] };
}

/** A document's lines scaled to add up to `target`; the rounding difference goes to the largest one. */
function linesAddingUpTo({ lines, rawSum }: PricedDocument, target: number): DocumentLine[] {
  const isLumpSum = rawSum > 0 && !lines.some(({ amount }) => amount);
  const scaled = lines.map((line) => ({
    ...line,
    amount: rawSum ? wholeWon((line.amount * target) / rawSum) : 0,
    ...(isLumpSum && { isIncluded: true }),
  }));
  if (!scaled.length) return scaled;
  const largest = scaled.reduce((best, line) => (line.amount > best.amount ? line : best));
  largest.amount += target - sumOf(scaled, (line) => line.amount);
  return scaled;
}

/**
 * Several documents as one, whose total is the sum of theirs. Equal VAT modes stay; mixed ones are printed
 * gross. Relabel the lines (dates, titles) before, and spread the result into the request for paper or text.
 */
export function combineDocuments(documents: readonly PricedDocument[]) {
  const modes = new Set(documents.map((priced) => priced.vatMode));
  const vatMode = modes.size === 1 ? documents[0]!.vatMode : 'inclusive';
  const isNet = vatMode === 'exclusive';
  const items = documents
    .flatMap((priced) => linesAddingUpTo(priced, isNet ? priced.supply : priced.grandTotal))
    .map(({ amount, ...line }): QuoteItem => ({ ...line, [isNet ? 'supply' : 'total']: amount }));
  const sums = {
    supply: sumOf(documents, (priced) => priced.supply),
    vat: sumOf(documents, (priced) => priced.vat),
    total: sumOf(documents, (priced) => priced.grandTotal),
  };
  // The same VAT as on the tax invoice for all of them. Prices without it stay as they were quoted, to the won.
  const booked = isNet ? sums : invoicedTogether(documents);
  // The mode is settled: a client's preference would add VAT to amounts that already hold it.
  return { items, vatMode, booked, _userManualVat: true };
}
