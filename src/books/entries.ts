/**
 * Writing the books from plain values: what the voucher form, a quick line, a captured document and a sentence to
 * the assistant all call. Each call is one change, on disk all or none, and the books have changed when it returns;
 * its outcome then says how far the change got.
 */
import { changeRows, commitRows, type SaveOutcome } from '../core/data/rows';
import type { CalendarEvent, ClientRecord, QuoteItem, VatMode } from '../core/types';
import type { VatBreakdown } from '../core/values/money';
import { usualVatMode } from './documents/carry-over';
import {
  isSalesDirection,
  isSettlement,
  settlementDirection,
  type VoucherDirection,
} from './documents/directions';
import { buildDocument, completeForm, findProblem } from './documents/document';
import { BLANK_FORM, type PayMethod, type VoucherForm } from './documents/form-rules';
import { rowFromItem, type VoucherItemRow } from './documents/item-rows';
import type { ClientProfile } from './party/client-record';
import { recordsForNewParty, removePartyOfSlip } from './party/clients';
import { pickLedgerBook, pickPaymentBook } from './party/master';
import { isNoParty, resolveParty } from './party/vendors';
import { applyVatMode, toWon } from './rules/amounts';
import { bookForMethod } from './rules/books';
import { getLedgerData, isOpeningBalance, withLedgerData } from './rules/classify';
import { computePartySignedBalance } from './rules/ledger/ledgers';
import type { MoneyFact, Purpose } from './rules/purpose';
import {
  dayOfSameBill,
  dayOfSamePayment,
  noteOnOpenBill,
  noteOnRepeatedPayment,
  noteOnSameSum,
  repeatsOf,
} from './rules/repeats';
import { bookDocument } from './rules/settlement/booking';
import type { LedgerData, PayStatus } from './rules/types';

type MoneyColumn =
  'amount' | 'expense_amount' | 'paid_amount' | 'payment_status' | 'paid_at' | 'client_name' | 'quote_data';

type OwnColumns = Omit<Partial<CalendarEvent>, MoneyColumn>;

export interface LedgerEntry {
  /** A sale, a purchase, a collection, a payment, or an advance received or paid. */
  direction: VoucherDirection;
  /** As typed, read or spoken: the books find the registered spelling. */
  party: string;
  /** Today when left out. */
  date?: string;
  /** Won. On a sale or purchase whose VAT goes on top, without the VAT. */
  amount?: number;
  /** The amounts as printed on a paper. They hold over `amount`. */
  printed?: VatBreakdown;
  /** The party's own mode when left out. */
  vatMode?: VatMode;
  /** Lines without any price share the whole amount as one. */
  items?: readonly QuoteItem[];
  memo?: string;
  /** Of a sale or purchase; unpaid when left out. An unpaid one uses the party's credit. */
  payStatus?: PayStatus;
  /** What was paid on a sale or purchase that is partly paid. */
  paid?: number;
  payMethod?: PayMethod;
  /** The party's own when left out. */
  ledgerBook?: string;
  dueDate?: string;
  showOnCalendar?: boolean;
  /** Other columns of the stored event, over the usual ones: title, description, photos, tax status. */
  columns?: OwnColumns | ((document: CalendarEvent) => OwnColumns);
  /** Other fields of its quote data, such as `createdByAi`. */
  data?: Partial<
    Pick<
      LedgerData,
      | 'createdByAi'
      | 'provenDays'
      | 'hasPaper'
      | 'paysFor'
      | 'paymentMethod'
      | 'bankAccount'
      | 'theme'
      | 'memo'
      | 'clientManager'
      | 'clientBizNo'
      | 'clientBizType'
    >
  >;
  /** For the client record that a new party gets; `false` makes none. A known party's record stays as it is. */
  client?: Partial<ClientProfile> | false;
  /** Client records to store in the same change, in place of the one that a new party gets. */
  clientRecords?: readonly ClientRecord[];
  /** Other events to store in the same change. */
  events?: readonly CalendarEvent[];
  /** Other new versions of documents, which are settled in the same change. */
  documents?: readonly CalendarEvent[];
  /** Stands before the document's title in the title of the audit entry. */
  auditTag?: string;
}

export interface BookedEntry {
  /** As stored. Look it up again by its id after an `await`. */
  event: CalendarEvent;
  /** The registered spelling. */
  party: string;
  isSales: boolean;
  amounts: VatBreakdown;
  /** How much of the party's credit paid this sale or purchase. */
  creditUsed: number;
  /** The party's balance on this side before and after. Negative is credit. */
  balanceBefore: number;
  balanceAfter: number;
  /** What follows the word of success when the books held the same bill or money already. */
  repeatNote: string;
  outcome: Promise<SaveOutcome>;
}

/** Nothing was booked. */
export interface RefusedEntry {
  /** For the user, in Korean. */
  problem: string;
}

const NOTHING: VatBreakdown = { supply: 0, vat: 0, total: 0 };

function rowsOf(items: readonly QuoteItem[], amounts: VatBreakdown, mode: VatMode): VoucherItemRow[] {
  const rows = items.map((item) => rowFromItem(item, mode));
  const [first] = rows;
  if (!first || rows.some((row) => row.total)) return rows;
  const { supply, vat: tax, total } = amounts;
  return rows.with(0, { ...first, supply, tax, total });
}

function formOf(entry: LedgerEntry, edited: CalendarEvent | undefined): VoucherForm {
  const party = resolveParty(entry.party).name;
  const { voucherNo = '' } = getLedgerData(edited);
  const {
    direction,
    date = '',
    memo = '',
    payStatus = 'unpaid',
    dueDate = '',
    showOnCalendar = true,
  } = entry;
  const form = { ...BLANK_FORM, direction, party, date, voucherNo, memo, dueDate, showOnCalendar };
  const ofMethod = entry.payMethod && bookForMethod(entry.payMethod, isSalesDirection(direction));
  if (isSettlement(direction)) {
    const { payMethod = '은행', ledgerBook = ofMethod ?? pickPaymentBook(party) } = entry;
    return completeForm({ ...form, paid: toWon(entry.amount), payMethod, ledgerBook });
  }
  const names = (entry.items ?? []).map(({ name }) => name);
  const vatMode = entry.vatMode ?? usualVatMode(party, direction === 'sales', names);
  const amounts = entry.printed ?? applyVatMode(toWon(entry.amount), vatMode);
  return completeForm({
    ...form,
    ...amounts,
    vatMode,
    payStatus,
    paid: toWon(entry.paid),
    payMethod: entry.payMethod ?? (payStatus === 'unpaid' ? '외상' : '은행'),
    ledgerBook:
      entry.ledgerBook ??
      (payStatus === 'paid' ? ofMethod : undefined) ??
      pickLedgerBook(party, direction === 'sales'),
    items: rowsOf(entry.items ?? [], amounts, vatMode),
  });
}

/** The day of the same paper or payment, photographed, typed by a colleague or said before. */
export function dayBooked(
  direction: VoucherDirection,
  party: string,
  date: string,
  sum: number,
  editedId = '',
): string | undefined {
  const find = isSettlement(direction) ? dayOfSamePayment : dayOfSameBill;
  return find(party, isSalesDirection(direction), { date, sum }, editedId);
}

/**
 * What `bookEntry` books for this purpose. A bill that `replaces` a note is a new version of that: pass `row.rawEvent` as
 * the edited document. A refund is entered in the forms, which ask where the money had come from.
 */
export function entryFor(
  { party, isSales, sum, date, isMoved }: MoneyFact,
  purpose: Exclude<Purpose, { is: 'noted' | 'refund' }>,
): LedgerEntry {
  const entry = { party, date, amount: sum };
  const isBill = ['new', 'rest', 'replaces'].includes(purpose.is);
  if (!isBill) {
    const bill = purpose.is === 'onAccount' ? purpose.bill : undefined;
    const waits = purpose.is === 'onAccount' && !bill;
    return {
      ...entry,
      direction: settlementDirection(isSales, waits),
      ...(bill && { data: { paysFor: bill.id } }),
    };
  }
  const direction = isSales ? 'sales' : 'purchase';
  // What the advance leaves of the whole deal is the money that has moved now.
  if (purpose.is === 'rest')
    return { ...entry, direction, amount: sum + purpose.advance, payStatus: 'partial', paid: sum };
  return { ...entry, direction, payStatus: isMoved ? 'paid' : 'unpaid' };
}

/** A bank has shown the money of this row: it answers for no payment of another day. */
export const markProven = (id: string, date: string) =>
  changeRows('cal_events', id, (event) => {
    const days = getLedgerData(event).provenDays ?? [];
    return withLedgerData(event, { provenDays: [...new Set([...days, date])] });
  });

/** The document that `bookEntry` would store, for whoever asks before it does. */
export const documentOf = (entry: LedgerEntry, edited: CalendarEvent): CalendarEvent =>
  buildDocument(formOf(entry, edited), edited);

type Extras = Pick<
  LedgerEntry,
  'columns' | 'data' | 'client' | 'clientRecords' | 'events' | 'documents' | 'auditTag'
>;

/** Books a completed voucher form, as a new document or as a new version of `edited`. */
export function bookForm(form: VoucherForm, extras: Extras = {}, edited?: CalendarEvent): BookedEntry {
  const { party } = form;
  const isSales = isSalesDirection(form.direction);
  const balanceBefore = computePartySignedBalance(party, isSales);
  const sum = isSettlement(form.direction) ? form.paid : form.total;
  const repeated = edited ? undefined : dayBooked(form.direction, party, form.date, sum);
  const usual = buildDocument(form, edited);
  const columns = typeof extras.columns === 'function' ? extras.columns(usual) : extras.columns;
  // The form's tax fields are about a sale of today.
  const proof = isOpeningBalance(usual) && { tax_invoice_status: 'none' };
  const document = withLedgerData({ ...usual, ...columns, ...proof }, extras.data ?? {});
  const { rows, appliedTotal } = bookDocument(document, extras.documents);
  const newRecords = extras.client === false ? [] : recordsForNewParty(party, isSales, extras.client);
  const outcome = commitRows(
    { cal_events: [...rows, ...(extras.events ?? [])], cal_clients: extras.clientRecords ?? newRecords },
    { audit: [extras.auditTag, document.title].filter(Boolean).join(' ') },
  );
  // One that is booked as paid may be what a voucher has paid already.
  const isNewBill = !edited && !isSettlement(form.direction);
  const isSoldAgain = () => isNewBill && isNoParty(party) && repeatsOf(rows[0]!, true).length > 0;
  const former = edited?.client_name?.trim();
  if (former && former !== party) void removePartyOfSlip(edited!);
  return {
    event: rows[0]!,
    party,
    isSales,
    amounts: isSettlement(form.direction)
      ? NOTHING
      : { supply: form.supply, vat: form.vat, total: form.total },
    creditUsed: appliedTotal,
    balanceBefore,
    balanceAfter: computePartySignedBalance(party, isSales),
    repeatNote:
      (isNewBill && noteOnOpenBill(rows[0]!)) ||
      noteOnSameSum(repeated ?? (isSoldAgain() ? form.date : undefined), form.date) ||
      (isNewBill ? noteOnRepeatedPayment(undefined, rows[0]!) : ''),
    outcome,
  };
}

/**
 * Books one document, or a corrected version of `edited`. A collection pays the party's oldest open sales, a new sale
 * uses the party's credit.
 */
export function bookEntry(entry: LedgerEntry, edited?: CalendarEvent): BookedEntry | RefusedEntry {
  const form = formOf(entry, edited);
  const problem = findProblem(form);
  return problem ? { problem: problem.message } : bookForm(form, entry, edited);
}
