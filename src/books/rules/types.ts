/**
 * The ledger has no table of its own: statements, settlement vouchers and opening balances are calendar
 * events whose quote data carries the fields of `LedgerFields`.
 */
import type { CalendarEvent, QuoteData, QuoteItem, VatMode } from '../../core/types';
import type { StoredVatMode } from './amounts';

/** Payables (매입) or receivables (매출). Most functions take it as `isSales`. */
export type LedgerSide = 'purchase' | 'sales';

export type PayStatus = 'paid' | 'partial' | 'unpaid' | 'prepaid';

/** What one voucher paid of one statement. */
export interface SettlementAllocation {
  /** The statement's id. */
  id: string;
  /** The statement's date at that time; for display only. */
  date: string;
  appliedAmt: number;
}

/** What closed a debt although no money came: "대손", "할인", "상계", "반품". */
export interface Closing {
  name: string;
  sum: number;
}

export interface VoucherPayment {
  voucherId: string;
  amount: number;
  /** Gives way to money. */
  isWriteOff?: true;
}

export interface DatedSum {
  date: string;
  sum: number;
}

export interface Refund extends DatedSum {
  /** Out of which book it was given back; else out of that in which it had come. */
  book?: string;
}

/** What the mark "paid" or "unpaid" replaced, so that it can be taken back. A field that was missing is null. */
export interface ReplacedPayment {
  /** The payment as the mark left it: after any other change there is nothing to take back. */
  left: string;
  day: string;
  columns: Partial<CalendarEvent>;
  data: Partial<QuoteData>;
  payers: readonly VoucherPayment[];
  /** What vouchers pay of it since the mark. */
  byVouchers?: number;
  /** It was a quote, which it is again even if its work was ticked off since. */
  wasOffer?: boolean;
}

/** A supplier's paper whose sum is in the cost of a job. */
export interface CostReceipt {
  party: string;
  date: string;
  total: number;
  /** The booked purchase, where the user has named it. */
  purchaseId?: string;
  /** The user said that the job's cost doesn't hold it. */
  isSeparate?: boolean;
}

interface LedgerFields {
  voucherType?: string;
  voucherNo?: string;
  ledgerBook?: string;
  projectMemo?: string;
  /** On a purchase: the job that the user has chosen for it, as long as `projectMemo` is what it was then. */
  siteJob?: { id: string; memo: string };
  dueDate?: string;
  paymentMethod?: string;
  bankAccount?: string;
  taxMode?: StoredVatMode;
  totalAmount?: number;

  salesPayStatus?: string;
  vendorPayStatus?: string;
  /** On a statement: settled so far, voucher payments included. On a voucher: its amount. */
  paidAmount?: number;
  fifoPaidAmount?: number;
  manualDirectPaid?: boolean;
  isPrepaid?: boolean;
  isPrepaidApplied?: boolean;
  prepaidAppliedAmt?: number;
  /** What was received by hand, where it came on other days than `paid_at` says. */
  partPayments?: readonly DatedSum[];
  /** What was given back of the money that came with this row, which has only the rest as its own. */
  refunds?: readonly Refund[];
  replacedPayment?: ReplacedPayment | null;
  /** The later bill that asked for the sum of this one again, and with which it was paid. */
  paidWith?: string;
  /** The same for the badge of the tax invoice: the status before the last click, and the one that it set. */
  replacedTaxStatus?: { status: string; by: string };
  /** For which sum the tax invoice was issued, if the sale has another price since, or was deleted, and no correction. */
  invoicedSum?: number;
  /** To whom it was issued, if the sale is another party's since. */
  invoicedTo?: string;
  /** For which day it was issued, if the sale has moved since and it is too late for another invoice. */
  invoicedOn?: string;
  /** Since which day the sale differs from its invoice. */
  toCorrectSince?: string;
  /** On a return: the sale whose goods came back. */
  lowersSale?: string | undefined;
  /** On a deleted return: it went to the trash along with that sale. */
  isDeletedWithSale?: boolean | undefined;
  /** On a return or a discount: by how much it lowers what the invoices of its sales said when it was booked. */
  correctsInvoice?: number | undefined;
  /** By how much issued corrections changed the invoice, each on the day on which it counts. */
  corrections?: readonly DatedSum[];

  costReceipts?: readonly CostReceipt[];
  /**
   * On an offer whose work is done: whether it is billed is open, it was kept as an offer, or it was billed. Without it the
   * tick has billed it, as earlier versions did.
   */
  doneOffer?: 'open' | 'kept' | 'billed';
  /** On an offer: the client is billed for it by entries that name its stages, and never for the whole. */
  hasStageBills?: boolean;
  /** On a deleted statement: what the money that had paid it has paid since. */
  movedPayments?: readonly { voucherId: string; payments: readonly SettlementAllocation[] }[];
  /** On a deleted advance: the statements that it had paid. */
  paidInAdvance?: readonly string[];

  /** On a write-off: the statements that it was noted for. It closes no other. */
  writtenOff?: readonly SettlementAllocation[];
  /** On a statement that was called unpaid after it had been written off: these vouchers close it no more. */
  deniedWriteOffs?: readonly string[];

  /** On a payment: the bill that it was given for, where its party had several. */
  paysFor?: string;

  /** On a job without a price: whether its money pays other work. Older ones don't say, and their title tells. */
  paysOthers?: boolean;

  settledAllocations?: readonly SettlementAllocation[];
  unallocatedCredit?: number;
  /** On a statement: its own record of the allocations made to it (see `reconcile.ts`). */
  voucherPayments?: readonly VoucherPayment[];
  /** On a row that pays others: each of its allocations was also recorded in its statement's `voucherPayments`. */
  hasMirroredAllocations?: boolean;

  isSalesCreditAdjustment?: boolean;
  isPurchaseOpening?: boolean;
  /** On an opening balance. One imported from another book also has its row there. */
  sourceRecord?: { balanceChange?: number; grossAmount?: number; description?: string; sourceRow?: number };
  /** On an opening balance that was typed here below 0: what the client had paid ahead pays what comes next. */
  isOldCredit?: boolean;
  createdByAi?: boolean;
  /** Entered from its paper, of which no picture may have been kept. */
  hasPaper?: boolean;
  /** The days on which a bank's list or message has shown this money: it answers for none of another day. */
  provenDays?: readonly string[];
  /** Found in some stored documents. The party is always the event's `client_name`. */
  vendorName?: string;

  clientManager?: string;
  clientBizNo?: string;
  clientEmail?: string;
  clientBizType?: string;
}

export type LedgerData = LedgerFields & QuoteData;

/** One ledger event in normal form. Read only: changes go through `booking.ts`. */
export interface StatementDetails {
  id: string;
  date: string;
  dueDate: string;
  title: string;
  projectMemo: string;
  voucherNo: string;
  bankAccount: string;
  /** The party. */
  vendorName: string;
  voucherType: 'purchase' | 'sales' | 'payment' | 'collection' | 'opening_balance';
  isPrepaid: boolean;
  isPrepaidApplied: boolean;
  ledgerBook: string;
  vatMode: VatMode;
  /** The same as the ledger's rows spell it. */
  taxMode: 'vat_10' | 'vat_exclusive' | 'no_vat';
  isNoVat: boolean;
  /** The row carries no money. */
  isZeroMemo: boolean;
  /** The row pays; it is not paid. */
  isSettlementHistory: boolean;
  /** The money that can pay statements: a voucher's amount, a return's, or what a statement received too much. */
  funds: number;
  /** Where it went. */
  settledAllocations: readonly SettlementAllocation[];
  /** What is left of it. */
  unallocatedCredit: number;
  /** It came in for work that has no price yet, and pays no other. */
  isKeptForJob: boolean;
  totalAmount: number;
  supplyAmount: number;
  vatAmount: number;
  /** Never above the total. */
  paidAmount: number;
  /**
   * What came in on a statement, by hand and by vouchers, also where it is more than the total. Below 0 on a return whose
   * money was handed back.
   */
  receivedAmount: number;
  unpaidAmount: number;
  isPaid: boolean;
  isPartial: boolean;
  taxStatus: string;
  paymentMethod: string;
  /** Never empty. */
  items: readonly QuoteItem[];
  images: readonly string[];
  showOnCalendar: boolean;
  rawEvent: CalendarEvent;
  /** Tie-breakers of the ledger order: the row number in an imported book, and the creation instant. */
  sourceRow: number;
  createdAt: number;
}

export interface EnrichedStatement extends StatementDetails {
  /** On a statement: the part of `paidAmount` that vouchers paid. */
  _allocatedByVoucher: number;
  /** What of that was closed without money. */
  _closings: readonly Closing[];
  /** By how much the row's money lowers the balance on its date. */
  _chronoDeductAmt: number;
  /** What the row's money has paid. */
  _paidStatements: readonly { id: string; amount: number }[];
  /** The party's balance after this row. Negative is credit. */
  _vendorRunningBalance: number;
}
