/** The one record that every report is drawn from. Nothing here looks at the screen. */

import { sumOfItems } from '../books/documents/totals';
import { sumOf } from '../books/rules/amounts';
import {
  type Claim,
  claimOfLedger,
  rowsUntil,
  type Share,
  withDepositsKept,
} from '../books/rules/claims/claims';
import { ALL_IS_ASKED, instalmentsDue, type Turn, withinBalance } from '../books/rules/claims/instalments';
import { getLedgerData } from '../books/rules/classify';
import { balanceChange, type CarryOverSummary, sumCarriedRows } from '../books/rules/ledger/chronology';
import {
  asMoneyOnly,
  closingsIn,
  isIdleWriteOff,
  isOwnCost,
  isPayable,
  isRefundRow,
  mergedClosings,
  moneyIn,
  sumOfClosings,
} from '../books/rules/ledger/details';
import { filterStatements } from '../books/rules/ledger/filters';
import type { Ledger } from '../books/rules/ledger/ledgers';
import type { Closing, EnrichedStatement, LedgerSide } from '../books/rules/types';
import { saysCalledOff } from '../books/titles/smart-title';
import { today } from '../core/values/dates';

export type ReportScope = 'vendor' | 'selected' | 'book' | 'all';

export interface ReportRequest {
  mode: LedgerSide;
  scope: ReportScope;
  /** A party's name, or for the scope `book` a payment book's. Empty for all. */
  party: string;
  /** The rows of the scope `selected`, which ignores the period and `unpaidOnly`. */
  selectedIds: ReadonlySet<string>;
  /** An empty bound is open. */
  startDate: string;
  endDate: string;
  /** The report says what is owed on this day: later rows aren't in it, payments up to it are. */
  issueDate: string;
  includeCarry: boolean;
  includeMemo: boolean;
  includeStamp: boolean;
  includeLogo: boolean;
  /** Only open statements, with their amounts as they stand now. */
  unpaidOnly: boolean;
  theme: string;
}

export type ReportRow = EnrichedStatement & { _runBal: number };

export interface ErpPrintContext
  extends Pick<ReportRequest, 'scope' | 'issueDate' | 'includeCarry' | 'includeMemo' | 'includeStamp'> {
  isSales: boolean;
  partyInput: string;
  /** Empty when the report covers several parties. */
  resolvedParty: string;
  /** The period to print: that of ticked rows is their own, and an open bound becomes the first or last row's date. */
  startDate: string;
  endDate: string;
  rawStartDate: string;
  rawEndDate: string;
  carry: CarryOverSummary;
  /** The open statements behind the carry-over. */
  carryUnpaidRows: Ledger;
  rows: readonly ReportRow[];
  /** Money that came after the period's last day for what the report lists. It is in no figure of the period. */
  since: readonly ReportRow[];
  allModeStatements: Ledger;
  supplySum: number;
  vatSum: number;
  totalSum: number;
  paidSum: number;
  /** What was closed without money. */
  closings: readonly Closing[];
  /** On the period's last day. Less than 0 when the party had paid ahead. */
  periodBalance: number;
  /** On the issue date, with what came since the period. Never negative, unlike a row's balance. */
  finalBalance: number;
  /** What of that is asked for now. */
  turn: Turn;
  /** What has been paid ahead, by the one party or by all together. */
  credit: number;
  /** In a report of all parties: what some have paid ahead, by which the balance is less than what the others owe. */
  creditInBalance: number;
}

const amountsById = (shares: readonly Share[]) => new Map(shares.map(({ row, amount }) => [row.id, amount]));

const withOpenAmount = (row: EnrichedStatement, open: number): EnrichedStatement => ({
  ...row,
  paidAmount: row.totalAmount - open,
  receivedAmount: row.totalAmount - open - sumOfClosings(row._closings),
  unpaidAmount: open,
  _allocatedByVoucher: 0,
  _chronoDeductAmt: 0,
  _paidStatements: [],
});

/**
 * Without the vouchers in the list, what they paid must count on the statement itself. Unspent credit is a row of its
 * own, or the party would be asked for what it has paid.
 */
function openRows(rows: Ledger, claim: Claim): Ledger {
  const open = amountsById(claim.open);
  const credits = amountsById(claim.credits);
  return rows.flatMap((row) => {
    const amount = open.get(row.id);
    if (amount) return withOpenAmount(row, amount);
    const credit = credits.get(row.id);
    return credit ? asMoneyOnly(row, credit) : [];
  });
}

/**
 * The money among `later` that pays what the report lists or carries over, so that nobody is asked for what has
 * arrived since, and what of it was given back. What it paid of other statements is left out.
 */
function paymentsSince(later: Ledger, isOtherStatement: (id: string) => boolean): Ledger {
  return later.flatMap((row) => {
    if (isRefundRow(row)) return isOtherStatement(row.rawEvent.id) ? [] : row;
    const elsewhere = row._paidStatements.filter(({ id }) => isOtherStatement(id));
    const amount = row._chronoDeductAmt - sumOf(elsewhere, (paid) => paid.amount);
    if (amount <= 0) return [];
    return isPayable(row) ? asMoneyOnly(row, amount) : { ...row, _chronoDeductAmt: amount };
  });
}

function sumOfCredits(rows: Ledger): number {
  const balances = new Map<string, number>();
  for (const row of rows)
    balances.set(row.vendorName, (balances.get(row.vendorName) ?? 0) + balanceChange(row));
  return sumOf([...balances.values()], (balance) => Math.max(0, -balance));
}

function onlyParty(rows: Ledger): string {
  const name = rows[0]?.vendorName ?? '';
  return rows.every((row) => row.vendorName === name) ? name : '';
}

/**
 * Costs nothing, and a customer would read of it as of a delivery: an order that was called off, or one whose price was
 * emptied though its rows have one, because it is billed stage by stage or wasn't done. Work that is free is marked so.
 */
const isNoDelivery = ({ isZeroMemo, receivedAmount, title, items, vatMode, rawEvent }: EnrichedStatement) =>
  isZeroMemo &&
  !receivedAmount &&
  (saysCalledOff(title) || (sumOfItems(items, vatMode) > 0 && !getLedgerData(rawEvent).isFree));

/** The chosen rows, and the history from which the rows before `cutoff` are carried over. */
function chooseRows(request: ReportRequest, all: Ledger) {
  const { scope, party, startDate, endDate, issueDate } = request;
  if (scope === 'selected') {
    const chosen = all.filter((row) => request.selectedIds.has(row.id));
    const vendor = onlyParty(chosen);
    const history = vendor ? withDepositsKept(rowsUntil(filterStatements(all, { vendor }), issueDate)) : [];
    return { chosen, vendor, history, cutoff: chosen[0]?.date ?? '' };
  }
  const vendor = scope === 'vendor' ? party : '';
  const counted = rowsUntil(
    filterStatements(all, { vendor, book: scope === 'book' ? party : '' }),
    issueDate,
  );
  const inScope = vendor ? withDepositsKept(counted) : counted;
  const history = request.unpaidOnly ? openRows(inScope, claimOfLedger(all, issueDate)) : inScope;
  const chosen = filterStatements(history, { window: { startDate, endDate, monthOnly: '' } });
  return { chosen, vendor, history, cutoff: startDate };
}

/** `all` holds every row of the request's side, or all of the one party that it is about, in ledger order. */
export function buildPrintContext(request: ReportRequest, all: Ledger): ErpPrintContext {
  const { scope, issueDate, includeCarry, includeMemo, includeStamp } = request;
  const { chosen, vendor, history, cutoff } = chooseRows(request, all);
  const isListed = (row: EnrichedStatement) => !isOwnCost(row) && !isNoDelivery(row) && !isIdleWriteOff(row);
  const found = chosen.filter(isListed);
  // An opening balance inside the period was no sale in it: it is carried over like what lies before.
  const openings = new Set(found.filter(({ voucherType }) => voucherType === 'opening_balance'));
  const isCarried = (row: EnrichedStatement) => row.date < cutoff || openings.has(row);
  const earlier = history.filter((row) => row.date && row.date < cutoff && isListed(row));
  const carry = sumCarriedRows(includeCarry ? [...earlier, ...openings] : []);
  const showsOwnBalance = vendor !== '' && (scope === 'selected' || !request.unpaidOnly);
  let balance = carry.rawUnpaid;
  // The ledger's own balance gets them at their date only.
  let ahead = includeCarry ? sumOf([...openings], balanceChange) : 0;
  const listed = found.flatMap((row) => {
    if (openings.has(row)) {
      ahead -= includeCarry ? balanceChange(row) : 0;
      return [];
    }
    balance += balanceChange(row);
    return { ...row, _runBal: showsOwnBalance ? row._vendorRunningBalance + ahead : balance };
  });

  const chosenIds = new Set(listed.map(({ id }) => id));
  const others = new Map(history.filter(({ id }) => !chosenIds.has(id)).map((row) => [row.id, row]));
  const isOtherStatement = (id: string) => {
    const row = others.get(id);
    return row !== undefined && isPayable(row) && !(includeCarry && isCarried(row));
  };
  const later = vendor ? [...others.values()].filter((row) => !isCarried(row)) : [];
  let shownBalance = listed.at(-1)?._runBal ?? balance;
  const unneeded = new Set<string>();
  const since = paymentsSince(later, isOtherStatement).flatMap((row) => {
    // Whoever had paid ahead by the end of the period is asked for nothing: what came later is for later work.
    if (scope !== 'selected' && balance <= 0 && moneyIn(row) > 0) unneeded.add(row.rawEvent.id);
    if (unneeded.has(row.rawEvent.id)) return [];
    balance -= row._chronoDeductAmt;
    shownBalance -= row._chronoDeductAmt;
    return { ...row, _runBal: shownBalance };
  });

  // Ticked rows have no period: whatever paid them belongs to them.
  const rows = scope === 'selected' ? [...listed, ...since] : listed;
  const listsCarry = carry.unpaid > 0 && scope !== 'all';
  const claim = claimOfLedger(all, issueDate);
  const open = amountsById(claim.open);
  const finalBalance = Math.max(0, balance);
  const isClaim = request.mode === 'sales' && vendor !== '';
  const isShown = (row: EnrichedStatement) =>
    chosenIds.has(row.id) || (includeCarry && isCarried(row) && row.date <= issueDate);
  const turnOfPaper = () => {
    if (scope === 'vendor') return instalmentsDue(claim, isShown);
    // Jobs that were picked are billed wherever they stand.
    const day = [issueDate, ...rows.map(({ date }) => date)].sort().at(-1);
    return instalmentsDue(claimOfLedger(filterStatements(all, { vendor }), day), isShown, issueDate);
  };
  const isWholeLedger = scope === 'all' || scope === 'vendor';
  const asked = scope === 'selected' ? { startDate: '', endDate: '' } : request;
  return {
    isSales: request.mode === 'sales',
    ...{ scope, issueDate, includeCarry, includeMemo, includeStamp },
    partyInput: request.party,
    resolvedParty: vendor,
    startDate: asked.startDate || found[0]?.date || today(),
    endDate: asked.endDate || listed.at(-1)?.date || today(),
    rawStartDate: request.startDate,
    rawEndDate: request.endDate,
    carry,
    carryUnpaidRows: listsCarry
      ? history.flatMap((row) => {
          const amount = row.date && isCarried(row) && open.get(row.id);
          return amount ? withOpenAmount(row, amount) : [];
        })
      : [],
    rows,
    since: scope === 'selected' ? [] : since,
    allModeStatements: all,
    supplySum: sumOf(rows, (row) => row.supplyAmount),
    vatSum: sumOf(rows, (row) => row.vatAmount),
    totalSum: sumOf(rows, (row) => row.totalAmount),
    paidSum: sumOf(rows, moneyIn),
    // Without the vouchers in the list, the statement says how it was closed.
    closings: request.unpaidOnly ? mergedClosings(rows.map((row) => row._closings)) : closingsIn(rows),
    periodBalance: scope === 'selected' ? balance : balance + sumOf(since, (row) => row._chronoDeductAmt),
    finalBalance,
    turn: isClaim ? withinBalance(turnOfPaper(), finalBalance) : ALL_IS_ASKED,
    credit: isWholeLedger && includeCarry ? Math.max(0, -balance) : 0,
    creditInBalance: isWholeLedger && !vendor && includeCarry ? sumOfCredits([...earlier, ...found]) : 0,
  };
}

/** What the paper asks its client to pay now. */
export const requestedSum = ({ finalBalance, turn }: ErpPrintContext) => finalBalance - turn.later;

export const hasNothingToReport = ({ rows, since, carry }: ErpPrintContext) =>
  !rows.length && !since.length && carry.unpaid <= 0;
