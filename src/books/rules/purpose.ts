/**
 * What money is for: decided here, whichever way it was entered. Titles, sentences, forms, bank lists and papers bring the
 * facts, and show the answer or its choices. The table is in `purpose.test.ts`.
 */

import { daysBetween, formatDateYMD } from '../../core/values/dates';
import { isPaidForWork } from '../documents/carry-over';
import { isNoParty, resolveParty } from '../party/vendors';
import { hasOffer } from '../titles/contracts';
import { sumOf } from './amounts';
import { isOwed } from './claims/instalments';
import { getLedgerData } from './classify';
import { isPayable, isVoucherRow, paidByHand } from './ledger/details';
import { claimOn, getPartyLedger, getPartyLedgers, isInBooks, type Ledger } from './ledger/ledgers';
import { dayOfSamePayment, isOfThatWeek, isSameWork, namesWork, PAPER_DAYS_APART, rowsLike } from './repeats';
import { paymentsOf } from './settlement/part-payments';
import type { EnrichedStatement } from './types';

export interface MoneyFact {
  party: string;
  /** A client's money or bill, else a supplier's. A refund goes the other way. */
  isSales: boolean;
  /** With its VAT. */
  sum: number;
  date: string;
  /** Money came or went; else it is a bill, or an agreed price. */
  isMoved: boolean;
  /** What words, a label or the field call it: 'nothing' is 입금, 송금, 수금 방문 or a bank's name. */
  names: 'deposit' | 'rest' | 'goods' | 'wages' | 'refund' | 'nothing';
  /** The work or goods that are named. */
  work?: string;
  /** From a bank's list, or a printed paper: it may repeat what was told before. */
  isPaper?: boolean;
}

export type Purpose =
  /** The books hold this very money, or this bill. `payment` is the noted payment, which answers for one line of a list. */
  | { is: 'noted'; row: EnrichedStatement; payment?: string }
  /** It pays what is open. */
  | { is: 'settles' }
  /** The rest after an advance that waits for its bill: the whole deal is `advance` + the sum. */
  | { is: 'rest'; advance: number }
  /** A deposit or an advance: it waits for its bill, or pays this open one. */
  | { is: 'onAccount'; bill?: EnrichedStatement }
  /** A new sale or purchase, which is paid if the money has moved. */
  | { is: 'new' }
  /** The paper for what was noted from words, with another sum. */
  | { is: 'replaces'; row: EnrichedStatement }
  | { is: 'refund' };

const ledgerOf = ({ party, isSales }: MoneyFact): Ledger =>
  isNoParty(party) ? [] : getPartyLedger(resolveParty(party).name, isSales);

/** A bank calls a firm by its owner's name: who isn't in the books may be anybody who has paid just that. */
const isOfAnybody = ({ party, isPaper }: MoneyFact) =>
  isPaper === true && !isInBooks(resolveParty(party).name);

/** Lunch costs the same on many days: what was written down before that day is another one. */
const isWrittenSince = ({ rawEvent: { updated_at } }: EnrichedStatement, date: string) =>
  !updated_at || formatDateYMD(updated_at) >= date;

/** Whether all of its money was seen on a bank's list already, on other days. */
function isProvenElsewhere({ rawEvent }: EnrichedStatement, date: string, payments: number): boolean {
  const { provenDays = [] } = getLedgerData(rawEvent);
  return provenDays.length >= payments && !provenDays.includes(date);
}

/** The payment of that sum which is noted closest to that day, and hasn't answered for another line. */
function notedPayment(fact: MoneyFact, answered: ReadonlySet<string>): Purpose | undefined {
  const sum = fact.names === 'refund' ? -fact.sum : fact.sum;
  const daysFrom = ({ date }: { date: string }) => Math.abs(daysBetween(date.slice(0, 10), fact.date));
  const rows = isOfAnybody(fact)
    ? [...getPartyLedgers(fact.isSales).values()].flat().filter((row) => isWrittenSince(row, fact.date))
    : ledgerOf(fact);
  const [closest] = rows
    .flatMap((row) => {
      const payments = paymentsOf(row);
      if (fact.isPaper && isProvenElsewhere(row, fact.date, payments.length)) return [];
      return payments.map((payment, at) => ({ row, ...payment, payment: `${row.id}:${at}` }));
    })
    .filter((each) => each.sum === sum && isOfThatWeek(each.date, fact.date) && !answered.has(each.payment))
    .sort((a, b) => daysFrom(a) - daysFrom(b));
  return closest && { is: 'noted', row: closest.row, payment: closest.payment };
}

/** Advances that wait for their bill. */
const waitingAdvances = (fact: MoneyFact): Ledger =>
  ledgerOf(fact).filter((row) => row.isPrepaid && isVoucherRow(row) && row.unallocatedCredit > 0);

const hasPaper = ({ images, rawEvent }: EnrichedStatement) =>
  images.length > 0 || getLedgerData(rawEvent).hasPaper === true;

const AGREED_BEFORE_DAYS = 31;
/** What was noted without its paper, for the same work and at another price, and isn't paid. */
function notesFor(fact: MoneyFact): Ledger {
  const { work = '', date, sum } = fact;
  return ledgerOf(fact).filter((row) => {
    const { title, vendorName: party } = row;
    const isNamed = namesWork(title, party) && namesWork(work, party);
    return (
      isPayable(row) &&
      !hasPaper(row) &&
      row.unpaidAmount === row.totalAmount &&
      row.totalAmount !== sum &&
      // Without its goods, one of a regular supplier's deliveries is known by its day alone.
      Math.abs(daysBetween(row.date, date)) <= (isNamed ? AGREED_BEFORE_DAYS : PAPER_DAYS_APART) &&
      isSameWork(title, work, party)
    );
  });
}

const NEW: Purpose = { is: 'new' };

/** What is told in the evening has the day of its paper seldom. */
const notedAtPrice = (fact: MoneyFact) =>
  ledgerOf(fact).findLast(
    (row) =>
      isPayable(row) &&
      !hasPaper(row) &&
      row.totalAmount === fact.sum &&
      Math.abs(daysBetween(row.date, fact.date)) <= PAPER_DAYS_APART,
  );

function purposesOfBill(fact: MoneyFact): Purpose[] {
  const { party, isSales, sum, date } = fact;
  const [same = fact.isPaper ? notedAtPrice(fact) : undefined] = isNoParty(party)
    ? []
    : rowsLike(party, isSales, true, { date, sum });
  if (same) return [{ is: 'noted', row: same }, NEW];
  const note = fact.isPaper ? notesFor(fact).at(-1) : undefined;
  return note ? [{ is: 'replaces', row: note }, NEW] : [NEW];
}

/** An advance pays the one open bill. Of several it is for that whose work is named, else for one that is as high, or the next. */
function accountsFor({ party, isSales, sum, work = '' }: MoneyFact): Purpose[] {
  const { open, later } = claimOn(party, isSales);
  const all = [...open, ...later];
  const high = all.filter(({ amount }) => amount >= sum);
  const rows = (high[0] ? high : all).map(({ row }) => row);
  const words = work.split(/\s+/).filter(Boolean);
  const named = rows.filter(({ title, items }) =>
    words.some((word) => [title, ...items.map(({ name }) => name)].some((known) => known.includes(word))),
  );
  const bills = named[0] ? named : rows;
  const isOffered = isSales && hasOffer(party);
  if (all.length === 1 && !isOffered) return [{ is: 'settles' }];
  const mayWait = !bills[0] || bills.length > 1 || (isOffered && !named[0]);
  return [
    ...bills.map((bill): Purpose => ({ is: 'onAccount', bill })),
    ...(mayWait ? [{ is: 'onAccount' } as const] : []),
  ];
}

/** Whoever works by the day also gets money for other work than that of his advance. */
const mayBeOtherWork = ({ party, isSales, names, work = '' }: MoneyFact) =>
  !isSales && (names === 'wages' || (names === 'nothing' && isPaidForWork(party, work)));

/** Once the user has said so, work that was paid by itself stands beside the advance. */
const isPaidBesides = (fact: MoneyFact, advances: Ledger) =>
  ledgerOf(fact).some(
    (row) =>
      isPayable(row) && paidByHand(row) >= row.totalAmount && advances.some(({ date }) => date <= row.date),
  );

function purposesOfMoney(fact: MoneyFact): Purpose[] {
  const { party, isSales, sum, names } = fact;
  if (names === 'refund') return [{ is: 'refund' }];
  if (names === 'deposit') return accountsFor(fact);
  if (isNoParty(party)) return [NEW];
  const claim = claimOn(party, isSales);
  const owed = claim.total + claim.planned;
  const isForWork = names === 'goods' || names === 'wages';
  if (isOwed(claim, sum) || (owed && !isForWork))
    return sum <= owed ? [{ is: 'settles' }] : [{ is: 'settles' }, NEW];
  const advances = waitingAdvances(fact);
  if (!advances[0] || names === 'goods') return [NEW];
  // The quote on the calendar is still to be billed, and the bill will use all that has come for it.
  if (isSales && hasOffer(party)) return [{ is: 'onAccount' }];
  const rest: Purpose = { is: 'rest', advance: sumOf(advances, (row) => row.unallocatedCredit) };
  if (names === 'rest') return [rest];
  // A second advance looks the same.
  if (!mayBeOtherWork(fact)) return [rest, { is: 'onAccount' }];
  if (isPaidBesides(fact, advances)) return [NEW];
  return names === 'wages' ? [NEW, rest] : [rest, NEW];
}

/**
 * The likeliest first; a single one is certain. `answered`: the noted payments that other lines of the same list have been
 * matched with.
 */
export function purposesOf(fact: MoneyFact, answered: ReadonlySet<string> = new Set()): Purpose[] {
  if (!fact.isMoved) return purposesOfBill(fact);
  const { party, isSales, sum, date, names, isPaper } = fact;
  const noted = notedPayment(fact, answered);
  if (noted && isPaper) return [noted];
  const purposes = purposesOfMoney(fact);
  // Whoever names goods is told of the equal entry once this one is booked.
  const isRepeated = ['rest', 'nothing'].includes(names) && dayOfSamePayment(party, isSales, { date, sum });
  return noted && isRepeated ? [noted, ...purposes] : purposes;
}

/** The lines of one list, before any of them is booked: each noted payment answers for one. */
export function purposesOfList(facts: readonly MoneyFact[]): Purpose[][] {
  const answered = new Set<string>();
  const found: Purpose[][] = [];
  // Whoever is known by name has his own payments first.
  for (const [at, fact] of [...facts.entries()].sort(([, a], [, b]) => +isOfAnybody(a) - +isOfAnybody(b))) {
    found[at] = purposesOf(fact, answered);
    const [first] = found[at];
    if (first?.is === 'noted' && first.payment) answered.add(first.payment);
  }
  return found;
}
