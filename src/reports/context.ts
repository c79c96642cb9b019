/** The one record that every report is drawn from. Nothing here looks at the screen. */

import { sumOf } from '../books/rules/amounts';
import { balanceChange, type CarryOverSummary, carryOver } from '../books/rules/chronology';
import { isPayable, moneyIn } from '../books/rules/details';
import { filterStatements } from '../books/rules/filters';
import type { Ledger } from '../books/rules/ledgers';
import type { EnrichedStatement, LedgerSide } from '../books/rules/types';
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

export interface ErpPrintContext {
  isSales: boolean;
  scope: ReportScope;
  partyInput: string;
  /** Empty when the report covers several parties. */
  resolvedParty: string;
  /** The period to print: an open bound becomes the first or last row's date. */
  startDate: string;
  endDate: string;
  rawStartDate: string;
  rawEndDate: string;
  issueDate: string;
  includeCarry: boolean;
  includeMemo: boolean;
  includeStamp: boolean;
  carry: CarryOverSummary;
  /** The open statements behind the carry-over. */
  carryUnpaidRows: Ledger;
  rows: readonly ReportRow[];
  allModeStatements: Ledger;
  supplySum: number;
  vatSum: number;
  totalSum: number;
  paidSum: number;
  /** Never negative, unlike a row's balance. */
  finalBalance: number;
}

const CREDIT_ROW = {
  isSettlementHistory: true,
  totalAmount: 0,
  supplyAmount: 0,
  vatAmount: 0,
  _allocatedByVoucher: 0,
};

const isOpen = (row: EnrichedStatement) => isPayable(row) && row.unpaidAmount > 0;

/**
 * Without the vouchers in the list, what they paid must count on the statement itself. Unspent credit is a row of its
 * own, or the party would be asked for what it has paid.
 */
const openAsTheyStand = (rows: Ledger) =>
  rows.flatMap((row) => {
    if (isOpen(row)) return { ...row, _allocatedByVoucher: 0, _chronoDeductAmt: 0 };
    const { unallocatedCredit } = row;
    return unallocatedCredit > 0 ? { ...row, ...CREDIT_ROW, _chronoDeductAmt: unallocatedCredit } : [];
  });

function onlyParty(rows: Ledger): string {
  const name = rows[0]?.vendorName ?? '';
  return rows.every((row) => row.vendorName === name) ? name : '';
}

/** The chosen rows, and the history from which the rows before `cutoff` are carried over. */
function chooseRows(request: ReportRequest, all: Ledger) {
  const { scope, party, startDate, endDate } = request;
  if (scope === 'selected') {
    const chosen = all.filter((row) => request.selectedIds.has(row.id));
    const vendor = onlyParty(chosen);
    return {
      chosen,
      vendor,
      history: vendor ? filterStatements(all, { vendor }) : [],
      cutoff: chosen[0]?.date ?? '',
    };
  }
  const vendor = scope === 'vendor' ? party : '';
  const inScope = filterStatements(all, { vendor, book: scope === 'book' ? party : '' });
  const history = request.unpaidOnly ? openAsTheyStand(inScope) : inScope;
  const chosen = filterStatements(history, { window: { startDate, endDate, monthOnly: '' } });
  return { chosen, vendor, history, cutoff: startDate };
}

/** `all` holds every row of the request's side, in ledger order. */
export function buildPrintContext(request: ReportRequest, all: Ledger): ErpPrintContext {
  const { scope, includeCarry } = request;
  const { chosen, vendor, history, cutoff } = chooseRows(request, all);
  const carry = carryOver(includeCarry ? history : [], cutoff);
  const showsOwnBalance = vendor !== '' && (scope === 'selected' || !request.unpaidOnly);
  let balance = carry.rawUnpaid;
  const rows = chosen.map((row) => {
    balance += balanceChange(row);
    return { ...row, _runBal: showsOwnBalance ? row._vendorRunningBalance : balance };
  });
  const statements = rows.filter((row) => isPayable(row) && row.voucherType !== 'opening_balance');
  const listsCarry = carry.unpaid > 0 && scope !== 'all';
  return {
    isSales: request.mode === 'sales',
    scope,
    partyInput: request.party,
    resolvedParty: vendor,
    startDate: request.startDate || rows[0]?.date || today(),
    endDate: request.endDate || rows.at(-1)?.date || today(),
    rawStartDate: request.startDate,
    rawEndDate: request.endDate,
    issueDate: request.issueDate,
    includeCarry,
    includeMemo: request.includeMemo,
    includeStamp: request.includeStamp,
    carry,
    carryUnpaidRows: listsCarry ? history.filter((row) => row.date && row.date < cutoff && isOpen(row)) : [],
    rows,
    allModeStatements: all,
    supplySum: sumOf(statements, (row) => row.supplyAmount),
    vatSum: sumOf(statements, (row) => row.vatAmount),
    totalSum: sumOf(statements, (row) => row.totalAmount),
    paidSum: sumOf(
      rows.filter((row) => row.voucherType !== 'opening_balance'),
      moneyIn,
    ),
    finalBalance: Math.max(0, balance),
  };
}

export const hasNothingToReport = ({ rows, carry }: ErpPrintContext) => !rows.length && carry.unpaid <= 0;
