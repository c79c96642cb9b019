/** The money of a single event, as every screen, paper and export shows it: the ledger's row of that event. */
import { perRecord } from '../../../core/data/event-views';
import { findRow } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { today } from '../../../core/values/dates';
import { isNoParty } from '../../party/vendors';
import { toNumber } from '../amounts';
import { type Claim, claimOfLedger, openAfterCredit } from '../claims/claims';
import { isGiroBillEvent, isPricedAtZero, isSavedQuoteVaultEvent, ledgerSideOf, partyOf } from '../classify';
import type { Closing, EnrichedStatement, LedgerSide } from '../types';
import {
  closedBy,
  closingsOf,
  getStatementDetails,
  holderOfProof,
  isPayable,
  isReturn,
  isVoucherRow,
  sumAllocated,
  sumOfClosings,
  turnoverOf,
} from './details';
import { getPartyLedger, ledgerRowOf } from './ledgers';

/** How far an event is paid. An expense keeps that state whether it is paid or not; a bill and a quote have none. */
export type PayState = 'none' | 'unpaid' | 'billed' | 'partial' | 'paid' | 'expense' | 'giro' | 'quote_draft';

const PAY_STATES: readonly PayState[] = [
  'unpaid',
  'billed',
  'partial',
  'paid',
  'expense',
  'giro',
  'quote_draft',
];

export interface EventLedgerNums {
  /** What was sold. A payment and a balance brought in are no sale. */
  revenue: number;
  /** Callers also know `collected`, `remaining` and `netProfit` as `paid`, `unpaid` and `net`. */
  paid: number;
  unpaid: number;
  net: number;
  collected: number;
  /** What was closed without money: with what was collected, all that is settled. */
  closings: readonly Closing[];
  remaining: number;
  /** Money of the client that has paid nothing yet. */
  credit: number;
  expense: number;
  netProfit: number;
  status: PayState;
  taxStatus: string;
  hasLedger: boolean;
}

const markOf = ({ payment_status }: CalendarEvent): PayState =>
  PAY_STATES.find((state) => state === payment_status) ?? 'none';

/** The one place that derives a payment state from what was billed and received. */
function payStateOf(event: CalendarEvent, row: EnrichedStatement | undefined): PayState {
  const mark = markOf(event);
  // What comes in before there is a price is a deposit, also on a job that nobody has marked.
  if (row?.isZeroMemo && row.receivedAmount && mark === 'none') return 'partial';
  if (!row || (row.isZeroMemo && !isVoucherRow(row)))
    return mark === 'unpaid' && isPricedAtZero(event) ? 'none' : mark;
  if (row.isPaid) return 'paid';
  if (row.isPartial) return 'partial';
  return mark === 'billed' ? 'billed' : 'unpaid';
}

/** The event's row with what reconciling its party's ledger has corrected; an edited copy is read as it is. */
function rowOf(event: CalendarEvent, side = ledgerSideOf(event)): EnrichedStatement | undefined {
  if (!side) return undefined;
  const stored = findRow('cal_events', event.id) === event ? ledgerRowOf(event, side) : undefined;
  return stored ?? getStatementDetails(event, side === 'sales');
}

function figures(fields: Partial<EventLedgerNums> & { status: PayState }): EventLedgerNums {
  const { revenue = 0, collected = 0, remaining = 0, expense = 0, credit = 0, status } = fields;
  const { closings = [], taxStatus = 'none', hasLedger } = fields;
  // Field by field: adding fields to a spread is slow, and there is one of these for each event.
  return {
    credit,
    taxStatus,
    hasLedger: hasLedger ?? (revenue !== 0 || expense !== 0 || (status !== 'none' && status !== 'expense')),
    status,
    // A job that is marked without a price has no row, and so no amounts.
    revenue,
    collected,
    paid: collected,
    closings,
    remaining,
    unpaid: remaining,
    expense,
    netProfit: revenue - expense,
    net: revenue - expense,
  };
}

/** A row is replaced whenever its party's ledger changes, so lists ask again at little cost. */
const known = new WeakMap<EnrichedStatement, EventLedgerNums>();

export function getEventLedgerNums(event: CalendarEvent | null | undefined): EventLedgerNums {
  if (!event || event.is_deleted) return figures({ status: 'none' });
  const side = ledgerSideOf(event);
  const row = rowOf(event, side);
  if (!row) return figuresOf(event, side, row);
  const nums = known.get(row) ?? figuresOf(event, side, row);
  known.set(row, nums);
  return nums;
}

function figuresOf(event: CalendarEvent, side: LedgerSide | undefined, row: EnrichedStatement | undefined) {
  if (isGiroBillEvent(event) || isSavedQuoteVaultEvent(event))
    return figures({ status: markOf(event), hasLedger: false });
  const taxStatus = holderOfProof(event).tax_invoice_status || 'none';
  const turnover = row ? turnoverOf(row) : 0;
  if (side === 'purchase') return figures({ status: 'expense', taxStatus, expense: turnover });
  const status = payStateOf(event, row);
  const expense = Math.max(0, toNumber(event.expense_amount));
  const closings = row ? closingsOf(row) : [];
  return figures({
    // A job that has only cost money so far owes none.
    status: status === 'none' && expense && !row?.receivedAmount ? 'expense' : status,
    taxStatus,
    revenue: turnover,
    collected: (row?.receivedAmount ?? 0) - sumOfClosings(closings),
    closings,
    remaining: row?.unpaidAmount,
    credit: row?.unallocatedCredit ?? 0,
    expense,
  });
}

/** With what was closed without money: what a change of the received sum begins with. */
export const settledAmount = ({ collected, closings }: EventLedgerNums) =>
  collected + sumOfClosings(closings);

/**
 * What an event adds to a total of money collected. What its money has paid on other statements is already in what
 * those received, so of a voucher or a return only the credit counts.
 */
export function collectedAmount(event: CalendarEvent, nums = getEventLedgerNums(event)): number {
  const row = nums.collected || nums.credit ? rowOf(event) : undefined;
  if (!row) return nums.collected;
  if (isReturn(row)) return nums.collected;
  if (row.isSettlementHistory) return closedBy(row) ? 0 : nums.credit;
  return nums.collected - sumAllocated(row.settledAllocations);
}

/** Nobody owes yet what is planned for a later day. */
export const isPlanned = ({ start_date }: CalendarEvent, day = today()) => start_date > day;

/** What is open on each of a client's rows once its credit is taken off. A claim is the same until its ledger changes. */
const openRowsOf = perRecord(
  (claim: Claim): ReadonlyMap<string, number> =>
    new Map(openAfterCredit(claim).map(({ row, amount }) => [row.id, amount])),
);

const laterRowsOf = perRecord(
  ({ later }: Claim): ReadonlyMap<string, number> =>
    new Map(later.map(({ row, amount }) => [row.id, amount])),
);

/** What is still to come for an event of a later day, once the client's other rows have used its deposits. */
export const stillToCome = (event: CalendarEvent): number =>
  isPlanned(event)
    ? (laterRowsOf(claimOfLedger(getPartyLedger(partyOf(event, true), true))).get(event.id) ?? 0)
    : 0;

/**
 * What has come in for a sale and what is still to be collected for it, for whoever names its rest: a card, a message. What
 * its client has paid in advance and not used yet counts for the oldest open sales.
 */
export function collectionOf(event: CalendarEvent): { received: number; rest: number } {
  const { collected, remaining } = getEventLedgerNums(event);
  const row = ledgerRowOf(event);
  const isInBooks = row && isPayable(row) && row.unpaidAmount === remaining;
  // Customers without a name are many people.
  if (!isInBooks || isNoParty(event.client_name ?? '')) return { received: collected, rest: remaining };
  const claim = claimOfLedger(getPartyLedger(partyOf(event, true), true));
  // More than is open on the row itself, where an advance that had paid it is used up by what is owed today.
  const rest = (isPlanned(event) ? laterRowsOf : openRowsOf)(claim).get(event.id) ?? 0;
  return { received: collected + remaining - rest, rest };
}

/**
 * The events on which clients owe money today, each with what is open once the client's credit is taken off. A client
 * whose credit covers everything owes nothing, though the books keep the two apart until a document uses the credit.
 */
export function openEvents(events: readonly CalendarEvent[]): { event: CalendarEvent; unpaid: number }[] {
  const clients = new Map<string, ReadonlyMap<string, number>>();
  return events.flatMap((event) => {
    const client = partyOf(event, true);
    const open = clients.get(client) ?? openRowsOf(claimOfLedger(getPartyLedger(client, true)));
    clients.set(client, open);
    // Also what a payment of a later day will pay: until then it is owed.
    const unpaid = open.get(event.id);
    return unpaid ? [{ event, unpaid }] : [];
  });
}
