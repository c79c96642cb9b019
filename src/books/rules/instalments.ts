/**
 * A contract whose sum is booked at once, but paid one part after the other: "인테리어 3,300만원 계약금 1,000만 중도금 1,000만
 * 잔금 1,300만". It is owed as a whole, yet until the work is done its client is asked only for the part whose turn it is.
 */
import { getEventQuoteData } from '../../core/quote-data';
import { formatWon, withVat } from '../../core/values/money';
import { DEPOSIT, findAmounts } from '../../korean/amounts';
import { PRICE_PART } from '../../korean/breakdowns';
import { findDays } from '../../korean/days';
import { lastDayOfWork } from '../recurrence';
import { applyVatMode, sumOf, toWon } from './amounts';
import { type Claim, openAfterCredit, type Share } from './claims';
import { getLedgerData } from './classify';
import { fitted } from './dated-payments';
import type { EnrichedStatement } from './types';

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
  row: EnrichedStatement,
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
function receivedSoFar(row: EnrichedStatement, received: number): number[] {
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

function readInstalments(terms: string, row: EnrichedStatement, received: number, day: string): Instalment[] {
  const text = day <= lastDayOfWork(row.rawEvent) ? withRest(terms) : terms;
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
function instalmentsOf(row: EnrichedStatement, received: number, day: string): Instalment[] {
  const inTitle = readInstalments(row.title, row, received, day);
  return inTitle.length ? inTitle : readInstalments(getEventQuoteData(row.rawEvent).memo, row, received, day);
}

/** The parts whose turn it is, and what is asked for later. */
function turnOf({ row, amount }: Share, day: string): { names: string[]; later: number } {
  const received = row.totalAmount - amount;
  const parts = row.rawEvent.is_done ? [] : instalmentsOf(row, received, day);
  // Of one day alone it can't be told whether it is the contract's or the work's.
  const [from, to] = [row.date, lastDayOfWork(row.rawEvent)];
  const isOver = from < to && to < day;
  const names: string[] = [];
  let reached = 0;
  for (const part of parts) {
    const isDue = !names.length || (part.day ? part.day <= day : isOver);
    if (!isDue) return { names, later: row.totalAmount - reached };
    reached += part.sum;
    if (reached > received) names.push(part.name);
  }
  return { names: [], later: 0 };
}

/** Whether this contract has parts whose turn is still to come: an invoice for all of it would be too early. */
export const hasLaterParts = (row: EnrichedStatement, day: string) =>
  turnOf({ row, amount: row.unpaidAmount }, day).later > 0;

export interface Turn {
  /** 중도금, or more of them; empty when all that is owed is asked for. */
  name: string;
  later: number;
}

/** Of what a client owes, the part that isn't asked for yet. */
export function instalmentsDue(claim: Claim): Turn {
  const turns = openAfterCredit(claim).map((share) => turnOf(share, claim.day));
  const contracts = turns.filter(({ later }) => later > 0);
  if (!contracts.length) return { name: '', later: 0 };
  // What is owed besides is asked for along with it.
  const names = contracts.flatMap((turn) => turn.names);
  return {
    name: [...(contracts.length < turns.length ? ['미수금'] : []), ...names].join('·'),
    later: sum(contracts.map(({ later }) => later)),
  };
}

/** For whoever is told a whole balance: what of it is asked for now, or nothing when that is all of it. */
export function askedNow(claim: Claim): string {
  const { name, later } = instalmentsDue(claim);
  return later ? `이번에 청구하는 금액: ${name} ${formatWon(claim.total - later)}` : '';
}
