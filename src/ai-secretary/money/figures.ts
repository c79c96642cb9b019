/** What the ledgers say about a party or a month, as the assistant tells it. */

import { likelyDoubles } from '../../books/double-costs';
import { isSameParty, NO_CLIENT } from '../../books/party/vendors';
import { sumOf } from '../../books/rules/amounts';
import { awaitedSince, type Claim, claimOfLedger, sumOfShares } from '../../books/rules/claims/claims';
import { costsCountedTwice, costsOfJobs, type Scope } from '../../books/rules/job-costs';
import { closingsIn, sumOfClosings, turnoverOf } from '../../books/rules/ledger/details';
import {
  buildAllEnrichedPsmStatements,
  claimOn,
  getPartyLedger,
  getPartyLedgers,
  type Ledger,
} from '../../books/rules/ledger/ledgers';
import { comparePsmStatementChrono } from '../../books/rules/ledger/order';
import { paymentsOf } from '../../books/rules/settlement/part-payments';
import { taxedOf } from '../../books/rules/tax-periods';
import type { Closing, EnrichedStatement } from '../../books/rules/types';
import { costOfJob, costsOfClient, discountOn, isBoughtForOthers } from '../../books/site-costs';
import { methodOfPayment } from '../../books/titles/payment-method';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { bestOf } from '../../core/values/best';
import { addDays, LAST_DAY, lastDayOf, today } from '../../core/values/dates';
import { methodIn, PAYMENT_METHODS } from '../../korean/money/payment-methods';
import type { IntentOf } from '../intent';
import { COST_KINDS, isOfKind } from './cost-kinds';

/** Statements that can be open: no notes, and no vouchers. */
export const isStatement = (row: EnrichedStatement) => !row.isZeroMemo && !row.isSettlementHistory;
const isOpening = ({ voucherType }: Ledger[number]) => voucherType === 'opening_balance';

export function getVendorUnpaidSummary(party: string, isSales = true) {
  const day = today();
  const curYm = day.slice(0, 7);
  const { balance, planned } = claimOn(party, isSales);
  const ofMonth = getPartyLedger(party, isSales).filter(({ date }) => date.startsWith(curYm) && date <= day);
  const carryUnpaid =
    claimOn(party, isSales, addDays(`${curYm}-01`, -1)).balance +
    sumOf(ofMonth.filter(isOpening), (row) => (isStatement(row) ? row.totalAmount : -row.paidAmount));
  const curTotal = sumOf(ofMonth, turnoverOf);
  const closings = closingsIn(ofMonth);
  return {
    /** `YYYY-MM` */
    curYm,
    /** This month's statements up to today. */
    curCount: ofMonth.filter((row) => isStatement(row) && !isOpening(row)).length,
    curTotal,
    /**
     * The balance at the end of last month, and what was brought along from earlier books since. With this month's statements
     * less what was received or closed without money, it is today's.
     */
    carryUnpaid,
    received: carryUnpaid + curTotal - balance - sumOfClosings(closings),
    /** What was closed of it without money. */
    closings,
    /** What the party owes or is owed today. Negative is credit. */
    balance,
    /** Open amounts of later days. */
    planned,
  };
}

export interface UnpaidParty {
  name: string;
  unpaid: number;
  /** Open statements. */
  count: number;
  /** The day from which the oldest of them is awaited. */
  since: string;
}

export interface MonthTotals {
  total: number;
  unpaid: number;
  count: number;
}

/** The largest or the oldest first; equal ones in the order of their oldest open statement. */
export function getTopUnpaidVendors(limit = 5, isSales = true, isOldestFirst = false): UnpaidParty[] {
  const sinceOf = ({ open }: Claim) => awaitedSince(open.map(({ row }) => row));
  const top = bestOf<{ name: string; claim: Claim; rank: number }>(
    limit,
    (a, b) => b.rank - a.rank || comparePsmStatementChrono(a.claim.open[0]!.row, b.claim.open[0]!.row),
  );
  for (const [name, ledger] of getPartyLedgers(isSales)) {
    const claim = claimOfLedger(ledger);
    if (!claim.total) continue;
    const rank = isOldestFirst ? -Date.parse(sinceOf(claim) || LAST_DAY) : claim.total;
    top.offer({ name, claim, rank });
  }
  return top.list.map(({ name, claim }) => ({
    name: name === NO_CLIENT ? '미지정 거래처' : name,
    unpaid: claim.total,
    count: claim.open.length,
    since: sinceOf(claim),
  }));
}

/** What was brought in from another book is no turnover. */
const isBetween = ({ date, voucherType }: Ledger[number], from: string, to: string) =>
  date >= from && date <= to && voucherType !== 'opening_balance';

/** What is still open today of the sales or purchases of these days. */
function openOf(ledger: Ledger, from: string, to: string): number {
  const { open, total } = claimOfLedger(ledger);
  // Money held for the party may be less than what is open, but nobody owes more than the balance.
  return Math.min(total, sumOfShares(open.filter(({ row }) => isBetween(row, from, to))));
}

function totalsBetween(from: string, to: string, isSales: boolean): MonthTotals {
  const totals: MonthTotals = { total: 0, unpaid: 0, count: 0 };
  for (const ledger of getPartyLedgers(isSales).values()) {
    const rows = ledger.filter((row) => turnoverOf(row) && isBetween(row, from, to));
    if (!rows.length) continue;
    totals.total += sumOf(rows, turnoverOf);
    totals.count += rows.filter(isStatement).length;
    totals.unpaid += openOf(ledger, from, to);
  }
  return totals;
}

/** What came in on these days by a party's ledger: also what a job was marked as paid with. */
const paymentsIn = (ledger: Ledger, from = '', to = '9') =>
  ledger.flatMap((row) =>
    paymentsOf(row).flatMap(({ date, sum, book = '' }, index) =>
      date.slice(0, 10) >= from && date.slice(0, 10) <= to
        ? [
            {
              date: date.slice(0, 10),
              sum,
              method: (sum < 0 && methodIn(book)) || methodOfPayment(row, index === 0),
            },
          ]
        : [],
    ),
  );

/** All that a party has paid or was paid, the newest first. */
export const paymentsOfParty = (party: string, isSales: boolean) =>
  paymentsIn(getPartyLedger(party, isSales))
    .filter(({ sum }) => sum)
    .sort((a, b) => (a.date < b.date ? 1 : -1));

const sumOfItem = ({ total, supply = 0, tax = 0, qty, unitPrice }: QuoteItem) =>
  total ?? (supply + tax || Number(qty ?? 1) * Number(unitPrice || 0));

/** A job is called by its place or its work: the 래미안 of "래미안 욕실 공사". */
export const isCalledBy = (title: string | undefined, place: string) =>
  (title ?? '').split(/\s+/).some((word) => word.startsWith(place));

/** The jobs at a place with what each has cost, the newest first. */
export const jobsAt = (place: string) =>
  [...getPartyLedgers(true).values()]
    .flat()
    .filter((row) => isStatement(row) && !isOpening(row) && isCalledBy(row.title, place))
    .map((row) => ({
      ...row,
      billed: row.totalAmount - discountOn(row.rawEvent),
      cost: costOfJob(row.rawEvent),
    }))
    .sort((a, b) => (a.date < b.date ? 1 : -1));

type WantedItems = IntentOf<'query_items'>['params'];

/** The purchases for a client are those that lower what was earned there. A paper may also name its site in one of its lines. */
function isBoughtAt({ site = '', isPlace }: WantedItems): (row: EnrichedStatement) => boolean {
  const client = isPlace ? '' : site;
  const forClient = new Set(client && costsOfClient(client).map(({ purchase }) => purchase.id));
  const lines = ({ title, items }: EnrichedStatement) => [
    title,
    ...items.map(({ name, spec, note }) => `${name} ${spec ?? ''} ${note ?? ''}`),
  ];
  return (row) =>
    forClient.has(row.id) ||
    (lines(row).some((line) => line.includes(site)) && !(client && isBoughtForOthers(row.rawEvent, client)));
}

/**
 * What was sold or bought, the newest first, without the debts of earlier books. Of a paper with several lines only those
 * that name the thing count, unless its shop or title does.
 */
export function itemsOf(wanted: WantedItems) {
  const { isSales, thing = '', vendorName: party, method, startDate: from = '', endDate: to = '9' } = wanted;
  const kind = COST_KINDS.find(({ name }) => name === thing);
  const holds = (text: string) => (kind ? isOfKind(kind, text) : text.includes(thing));
  const rows = party ? getPartyLedger(party, isSales) : [...getPartyLedgers(isSales).values()].flat();
  const isAtSite = isBoughtAt(wanted);
  return rows
    .filter(
      (row) =>
        turnoverOf(row) !== 0 &&
        row.date >= from &&
        row.date <= to &&
        isAtSite(row) &&
        (!method || methodOfPayment(row, true) === method),
    )
    .flatMap((row) => {
      const { date, vendorName, title, items, totalAmount } = row;
      // "김반장 · 창호 설치" is labour, and no material.
      const shop = kind && !kind.booked ? vendorName : '';
      const named = items.filter(({ name, spec }) => holds(`${shop} ${name} ${spec ?? ''}`));
      const isTitle = kind ? kind.booked?.test(title) : holds(title.replace(vendorName, ''));
      const isWhole = isTitle || named.length === items.length;
      if (!isWhole && !named.length) return [];
      const names = (isWhole ? items : named).map(({ name }) => name).filter(Boolean);
      return [{ date, vendorName, names, sum: isWhole ? totalAmount : sumOf(named, sumOfItem) }];
    })
    .sort((a, b) => (a.date < b.date ? 1 : -1));
}

/** What a sum comes to in the ledger of each client that has any. */
const sumsByParty = (sumIn: (ledger: Ledger) => number): { name: string; sum: number }[] =>
  Array.from(getPartyLedgers(true), ([name, ledger]) => ({ name, sum: sumIn(ledger) })).filter(
    ({ sum }) => sum,
  );

const billedIn = (ledger: Ledger, from: string, to: string) =>
  sumOf(ledger, (row) => (isBetween(row, from, to) ? turnoverOf(row) : 0));
const paidIn = (ledger: Ledger, from: string, to: string) =>
  sumOf(paymentsIn(ledger, from, to), ({ sum }) => sum);

export const salesByParty = (from: string, to: string) => sumsByParty((ledger) => billedIn(ledger, from, to));
export const unpaidByParty = (from: string, to: string) => sumsByParty((ledger) => openOf(ledger, from, to));
export const receivedBetween = (from: string, to: string) =>
  sumsByParty((ledger) => paidIn(ledger, from, to));

/** What was billed to a party, or by it, and what was paid on these days. */
export function figuresOfParty(party: string, isSales: boolean, from: string, to: string) {
  const ledger = getPartyLedger(party, isSales);
  return {
    count: ledger.filter((row) => isBetween(row, from, to) && isStatement(row)).length,
    billed: billedIn(ledger, from, to),
    paid: paidIn(ledger, from, to),
  };
}

/** What clients were let off, set off or never paid on these days. */
export const closedBetween = (from: string, to: string): readonly Closing[] =>
  closingsIn([...getPartyLedgers(true).values()].flat().filter((row) => isBetween(row, from, to)));

/** For the evening's look into the cash box; the last one is what nobody has written a method for. */
export function paidByMethod(from: string, to: string, isSales: boolean) {
  const payments = [...getPartyLedgers(isSales).values()].flatMap((ledger) => paymentsIn(ledger, from, to));
  return ([...PAYMENT_METHODS, undefined] as const)
    .map((method) => ({
      method,
      sum: sumOf(payments, (payment) => (payment.method === method ? payment.sum : 0)),
    }))
    .filter(({ sum }) => sum);
}

/** What was typed as the cost of a client's jobs, or of those whose title names the place. Without either, as 인건비. */
export function costsInJobs(
  { site, isPlace, thing }: Pick<WantedItems, 'site' | 'isPlace' | 'thing'>,
  from = '',
  to = '9',
): number {
  const kind = COST_KINDS.find(({ name }) => name === thing)?.booked;
  if (!site && !kind) return 0;
  // "하늘카페 철거팀 노임 130만원" bills nothing: its title is about the cost.
  const isSpent = ({ amount, client_name, title = '' }: CalendarEvent) =>
    !amount && kind!.test(title.replace(client_name ?? '', ''));
  const isAt = ({ client_name, title }: CalendarEvent) =>
    isPlace ? isCalledBy(title, site!) : isSameParty(client_name ?? '', site!);
  return costsOfJobs({ ...between(from, to), isIncluded: site ? isAt : isSpent });
}

const between = (from: string, to: string): Scope => ({
  isInPeriod: ({ start_date: date }) => date >= from && date <= to,
});

export const getFinanceSummary = (from: string, to: string) => ({
  sales: totalsBetween(from, to, true),
  purchase: totalsBetween(from, to, false),
  /** What was typed as the jobs' own cost. */
  jobCosts: costsOfJobs(between(from, to)),
  /** Purchases that stand in the cost of a job, too. */
  twice: costsCountedTwice(between(from, to)),
});

export function taxedBetween(from: string, to: string, isSales: boolean) {
  const isInPeriod = (day: string) => day >= from && day <= to;
  const rows = buildAllEnrichedPsmStatements(isSales).filter(({ date }) => isInPeriod(date));
  return taxedOf(rows, isSales, isInPeriod);
}

export const likelyDoublesBetween = (from: string, to: string) => likelyDoubles(between(from, to));

/** `ym`: `YYYY-MM`. */
export const totalsOfMonth = (ym: string, isSales: boolean) =>
  totalsBetween(`${ym}-01`, lastDayOf(ym), isSales);

export interface HeldCredit {
  name: string;
  /** Positive won. */
  credit: number;
}

/** Parties that have paid, or were paid, more than is open. */
export const creditsHeld = (isSales: boolean): HeldCredit[] =>
  Array.from(getPartyLedgers(isSales), ([name, ledger]) => ({
    name,
    credit: -claimOfLedger(ledger).balance,
  })).filter(({ credit }) => credit > 0);
