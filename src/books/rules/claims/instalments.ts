/**
 * What isn't asked for yet of what a client owes. Work is paid when it is done, or on the day that was agreed. And there is
 * the contract whose sum is booked at once, but paid one part after the other: "인테리어 3,300만원 계약금 1,000만 중도금 1,000만
 * 잔금 1,300만". It is owed as a whole, yet until the work is done its client is asked only for the part whose turn it is.
 */
import { getEventQuoteData } from '../../../core/data/quote-data';
import { LAST_DAY, spokenDay } from '../../../core/values/dates';
import { formatWon, withVat } from '../../../core/values/money';
import { findDays } from '../../../korean/days';
import { DEPOSIT, findAmounts } from '../../../korean/money/amounts';
import { PRICE_PART } from '../../../korean/money/breakdowns';
import { lastDayOfWork } from '../../recurrence';
import { applyVatMode, sumOf, toWon } from '../amounts';
import { getLedgerData } from '../classify';
import { fitted } from '../ledger/dated-payments';
import type { EnrichedStatement, StatementDetails } from '../types';
import { type Claim, isAwaited, openAfterCredit, payableFrom } from './claims';

interface Instalment {
  name: string;
  sum: number;
  /** Empty when none is named. */
  day: string;
}

const PART = new RegExp(String.raw`${PRICE_PART}(?:\s?\d차)?`, 'g');
const SHARE = /^\s*[:：]?\s*(\d+)\s*(?:%|퍼센트|프로)/;

/** "2200만원 선급금 70%": until the work is done, the rest isn't asked for. */
const DEPOSIT_SHARE = new RegExp(String.raw`${DEPOSIT}\s*[:：]?\s*(\d{1,2})\s*(?:%|퍼센트|프로)`);

const sum = (values: readonly number[]) => sumOf(values, (value) => value);

/** `whole` in these proportions; the last part takes what is then left of the contract. */
function split(parts: readonly number[], whole: number, total: number): number[] {
  const sums = parts.slice(0, -1).map((part) => Math.round((whole * part) / sum(parts)));
  return [...sums, total - sum(sums)];
}

/**
 * What each part comes to; nothing unless they are all of the contract, with or without its VAT. One whose price was changed
 * later keeps its parts, and the last one takes the difference. Some clients pay the parts without VAT, and all of that at
 * the end: what has come in tells.
 */
function sumsOf(
  parts: readonly number[],
  isShare: boolean,
  price: number,
  row: StatementDetails,
  received: number,
) {
  const { totalAmount: total, supplyAmount, vatMode } = row;
  const all = sum(parts);
  const isAll = (whole: number) => (isShare ? all === 100 : all === whole || Math.round(all * 1.1) === whole);
  const isChanged = price > 0 && total !== price && total !== withVat(price);
  const agreed = isChanged ? applyVatMode(price, vatMode).total : total;
  const receivedAt = receivedSoFar(row, received);
  const splits = [agreed, total].filter(isAll).map((whole) => {
    const withoutVat = split(parts, (whole * supplyAmount) / total, total);
    const isPaidSo = withoutVat.some((_, at) => at > 0 && receivedAt.includes(sum(withoutVat.slice(0, at))));
    return isPaidSo ? withoutVat : split(parts, whole, total);
  });
  return splits.find((sums) => sums.at(-1)! > 0) ?? [];
}

/** What had come in after each payment. */
function receivedSoFar(row: StatementDetails, received: number): number[] {
  const { partPayments = [], voucherPayments = [] } = getLedgerData(row.rawEvent);
  const byVouchers = voucherPayments.map(({ amount }) => toWon(amount));
  const payments = [
    // What came in on another day is a payment of its own in a claim's ledger.
    ...fitted(partPayments, toWon(row.paidAmount - sum(byVouchers)), row.date).map((payment) => payment.sum),
    ...byVouchers,
  ];
  return [...payments.map((_, at) => sum(payments.slice(0, at + 1))), received];
}

const withRest = (terms: string) =>
  terms.match(PART)?.length === 1
    ? terms.replace(DEPOSIT_SHARE, (part, share) => `${part} 잔금 ${100 - Number(share)}%`)
    : terms;

function readInstalments(terms: string, row: StatementDetails, received: number, day: string): Instalment[] {
  const isBeforeEnd = day <= lastDayOfWork(row.rawEvent);
  const text = isBeforeEnd ? withRest(terms) : terms;
  const labels = Array.from(text.matchAll(PART), ({ index, 0: name }) => ({ index, name }));
  if (labels.length < 2) return [];
  const amounts = findAmounts(text);
  const parts = labels.map(({ index, name }, at) => {
    const end = labels[at + 1]?.index ?? text.length;
    const said = text.slice(index + name.length, end);
    const share = Number(SHARE.exec(said)?.[1] ?? 0);
    const amount = amounts.find((one) => one.end > index + name.length && one.end <= end)?.value ?? 0;
    const day = findDays(said, { today: row.date })[0]?.from ?? '';
    return { name: name.replace(/\s/g, ''), share, amount, day };
  });
  const last = parts.at(-1)!;
  // "계약금 50%는 계약 시, 잔금은 시공 후", "계약금 50만원, 잔금은 시공 후"
  if (isBeforeEnd && !last.share && !last.amount) {
    last.share = 100 - sumOf(parts, ({ share }) => share);
    last.amount = row.totalAmount - sumOf(parts, ({ amount }) => amount);
  }
  const isShare = parts.every(({ share }) => share > 0);
  const values = parts.map(({ share, amount }) => (isShare ? share : amount));
  if (values.includes(0)) return [];
  const prices = amounts.filter(({ end }) => end <= labels[0]!.index);
  const price = prices.length === 1 ? prices[0]!.value : 0;
  return sumsOf(values, isShare, price, row, received).map((sum, at) => ({
    sum,
    name: parts[at]!.name,
    day: parts[at]!.day,
  }));
}

/** By its title, or by the terms on its quote. */
function instalmentsOf(row: StatementDetails, received: number, day: string): Instalment[] {
  const inTitle = readInstalments(row.title, row, received, day);
  return inTitle.length ? inTitle : readInstalments(getEventQuoteData(row.rawEvent).memo, row, received, day);
}

/** Whether the contract's next part comes to just what is paid now. */
export function isNextPart(row: StatementDetails, paidNow: number, day: string): boolean {
  const before = toWon(row.paidAmount);
  const parts = instalmentsOf(row, before + paidNow, day);
  return parts.some(
    (part, at) => part.sum === paidNow && sum(parts.slice(0, at).map((one) => one.sum)) === before,
  );
}

interface ShareTurn {
  /** The parts whose turn it is. */
  names: string[];
  /** What isn't asked for yet. */
  later: number;
  /** From when it is; empty when nobody has said. */
  day: string;
}

const ALL_NOW: ShareTurn = { names: [], later: 0, day: '' };

function turnOf({ row, amount }: { row: StatementDetails; amount: number }, day: string): ShareTurn {
  const received = row.totalAmount - amount;
  const parts = row.rawEvent.is_done ? [] : instalmentsOf(row, received, day);
  if (!parts.length)
    return isAwaited(row, day) ? ALL_NOW : { names: [], later: amount, day: payableFrom(row) };
  // Of one day alone it can't be told whether it is the contract's or the work's.
  const lastDay = row.date < lastDayOfWork(row.rawEvent) ? payableFrom(row) : '';
  const isOver = lastDay !== '' && lastDay <= day;
  const names: string[] = [];
  let reached = 0;
  for (const [at, part] of parts.entries()) {
    const before = reached;
    reached += part.sum;
    if (reached <= received) continue;
    // The last part is for the finished work, also when it alone is left.
    const isOfEnd = at === parts.length - 1 && lastDay !== '';
    const isDue = part.day ? part.day <= day : isOver || (!names.length && !isOfEnd);
    const later = row.totalAmount - Math.max(before, received);
    if (!isDue) return { names, later, day: part.day || (isOfEnd ? lastDay : '') };
    names.push(part.name);
  }
  return ALL_NOW;
}

/** What its client is asked for by that day of what is open. */
export const askedForBy = (row: StatementDetails, day: string): number =>
  toWon(row.unpaidAmount) - turnOf({ row, amount: toWon(row.unpaidAmount) }, day).later;

/** Whether an invoice for all of it would be too early: its work goes on, or parts of the contract are still to come. */
export const isUnfinished = (row: EnrichedStatement, day: string): boolean =>
  !row.rawEvent.is_done &&
  (lastDayOfWork(row.rawEvent) > day ||
    (instalmentsOf(row, row.paidAmount, day).length > 0 &&
      turnOf({ row, amount: row.unpaidAmount }, day).later > 0));

/** What a client is asked for now, and what only later. */
export interface Turn {
  /** 중도금, or more of them; empty when all that is owed is asked for, or nothing of it. */
  name: string;
  later: number;
  /** The same by the day from which it is asked for, as the client is told. */
  waiting: readonly (readonly [label: string, sum: number])[];
}

export const ALL_IS_ASKED: Turn = { name: '', later: 0, waiting: [] };

const waitingLabel = (day: string) => (day ? `${spokenDay(day)}부터 청구할 금액` : '다음에 청구할 계약 잔액');

/** The planned jobs whose terms ask for a deposit that hasn't come: nobody is reminded of it, but their own papers may ask. */
export const jobsWithDepositDue = ({ later }: Claim): EnrichedStatement[] =>
  later.flatMap((share) => {
    const { row, amount } = share;
    const received = row.totalAmount - amount;
    const [deposit] = instalmentsOf(row, received, row.date);
    return deposit && received < deposit.sum && turnOf(share, row.date).names.length ? row : [];
  });

/**
 * Of what a client owes, the part that isn't asked for yet. Whatever asks for money asks here: a paper, a message, a mail.
 * `isShown`: for a paper that holds only some of the rows. `billedOn`: the user has picked them to be billed on that day, so
 * that only the parts of a contract wait. Planned work is billed as on its own day.
 */
export function instalmentsDue(
  claim: Claim,
  isShown: (row: EnrichedStatement) => boolean = () => true,
  billedOn = '',
): Turn {
  const shares = openAfterCredit(claim).filter(({ row }) => isShown(row));
  const turns = shares.map((share) => {
    if (!billedOn) return turnOf(share, claim.day);
    const { date } = share.row;
    const turn = turnOf(share, date > billedOn ? date : billedOn);
    return turn.names.length ? turn : ALL_NOW;
  });
  const waiting = turns.filter(({ later }) => later > 0);
  if (!waiting.length) return ALL_IS_ASKED;
  // What is owed besides is asked for along with it.
  const names = new Set([
    ...(waiting.length < turns.length ? ['미수금'] : []),
    ...waiting.flatMap((turn) => turn.names),
  ]);
  const byDay = new Map<string, number>();
  for (const { day, later } of waiting.toSorted((a, b) =>
    (a.day || LAST_DAY).localeCompare(b.day || LAST_DAY),
  ))
    byDay.set(day, (byDay.get(day) ?? 0) + later);
  return {
    name: [...names].join('·'),
    later: sum(waiting.map(({ later }) => later)),
    waiting: Array.from(byDay, ([day, later]) => [waitingLabel(day), later] as const),
  };
}

/** A paper may tell of less than is owed, and never asks for less than nothing. */
export function withinBalance(turn: Turn, balance: number): Turn {
  let left = balance;
  const waiting = turn.waiting.flatMap(([label, sum]) => {
    const part = Math.min(left, sum);
    left -= part;
    return part > 0 ? [[label, part] as const] : [];
  });
  return { ...turn, waiting, later: balance - left };
}

/** What a client is asked for now. */
export const askedOn = (claim: Claim): number => claim.total - instalmentsDue(claim).later;

/** For whoever is told a whole balance: what of it is asked for now, and from when the rest is. Nothing when that is all of it. */
export function tellTurn({ name, later, waiting }: Turn, balance: number): string[] {
  if (!later) return [];
  const asked = balance > later ? `${name} ${formatWon(balance - later)}` : '없음';
  return [`이번에 청구하는 금액: ${asked}`, ...waiting.map(([label, sum]) => `${label}: ${formatWon(sum)}`)];
}
export const askedNow = (claim: Claim) => tellTurn(instalmentsDue(claim), claim.total);

/** Just as much is owed, in all or for one job or purchase, or is the next part of a contract's price. */
export const isOwed = ({ total, open, day }: Claim, sum: number) =>
  sum === total || open.some(({ row, amount }) => amount === sum || isNextPart(row, sum, day));
