/** What a client owes and has paid, as the program's places tell it. */
import { getClientDirectoryMap } from '../src/books/party/directory';
import { sumOf } from '../src/books/rules/amounts';
import { getLedgerData } from '../src/books/rules/classify';
import { isVoucherRow } from '../src/books/rules/ledger/details';
import { claimOn, findLedgerRow, getPartyLedger } from '../src/books/rules/ledger/ledgers';
import { paymentsOf } from '../src/books/rules/settlement/part-payments';
import {
  getFilteredSettlementEvents,
  INITIAL_FILTERS,
  periodTally,
  settlementFilters,
} from '../src/clients/settlement/query';
import { statementLines } from '../src/clients/settlement/statement-lines';
import { clientStatementText } from '../src/clients/texts';
import { findRow } from '../src/core/data/rows';
import { today } from '../src/core/values/dates';
import { buildUnpaidKakaoMessage } from '../src/statements/unpaid/reminder-message';
import { ALL_MONTHS, figuresOf, periodOf } from '../src/taxmail/mail/figures';

export interface KnownRow {
  date: string;
  billed: number;
  received: number;
  /** A payment by itself. */
  isMoney?: boolean;
  /** The deposit of a job without a price, which its user has found to be for other work. */
  paysOthers?: boolean | undefined;
}

/**
 * What a party is asked for today, or as a sum below 0 what it has paid ahead. A deposit stays with the work for which it
 * came, while that is planned or has no price yet, and what is above its price pays others.
 */
export function standingOf(rows: readonly KnownRow[]): number {
  const isUnpriced = ({ billed, isMoney, paysOthers }: KnownRow) => !billed && !isMoney && !paysOthers;
  const priced = rows.filter((row) => !isUnpriced(row));
  const [now, planned] = [true, false].map((isNow) => priced.filter(({ date }) => date <= today() === isNow));
  const owed = sumOf(now!, ({ billed, received }) => billed - received);
  const jobs = planned!.filter(({ isMoney }) => !isMoney);
  const asked = owed + sumOf(jobs, ({ billed, received }) => Math.min(0, billed - received));
  return asked > 0 ? asked : owed - sumOf([...jobs, ...rows.filter(isUnpriced)], ({ received }) => received);
}

/** The same by what each row of the ledger says of itself. */
export function standingByFacts(
  facts: Readonly<
    Record<string, Omit<KnownRow, 'isMoney' | 'paysOthers'> & { party: string; isSales: boolean }>
  >,
  party: string,
  isSales: boolean,
): number {
  const own = Object.entries(facts).filter(([, fact]) => fact.party === party && fact.isSales === isSales);
  return standingOf(
    own.map(([id, fact]) => {
      const row = findLedgerRow(id)!;
      const { paysOthers } = getLedgerData(row.rawEvent);
      return { ...fact, paysOthers, isMoney: isVoucherRow(row) };
    }),
  );
}

/** The sum that follows the label. */
export const wonIn = (text: string, label: string) =>
  Number(text.match(new RegExp(`${label}: ([-\\d,]+)원`))?.[1]?.replaceAll(',', '') ?? Number.NaN);

/** What a reminder asks for, and what it says will be asked for later. */
function remindedOf(client: string): number {
  const text = buildUnpaidKakaoMessage(client, 'polite');
  const sums = text.matchAll(/(?:^💰 .*?: |청구할 (?:금액|계약 잔액): -)([\d,]+)원/gm);
  return sumOf([...sums], ([, sum]) => Number(sum!.replaceAll(',', '')));
}

export function toldOf(client: string) {
  const events = getPartyLedger(client, true).map(({ id }) => findRow('cal_events', id)!);
  settlementFilters.set({ ...INITIAL_FILTERS, period: 'all', client });
  const { remaining, revenue, collected } = periodTally();
  const lines = statementLines(getFilteredSettlementEvents().periodEvents);
  const card = getClientDirectoryMap().get(client)!;
  const sales = events.filter(({ start_date }) => start_date <= today());
  return {
    owed: {
      ledger: claimOn(client).total,
      card: card.totalUnpaid,
      settlement: remaining.sum,
      rows: sumOf(lines, ({ open }) => open),
      statement: wonIn(clientStatementText(client, sales, card), '잔여 미수금'),
      reminder: remindedOf(client),
      ...Object.fromEntries(
        [ALL_MONTHS, today().slice(0, 7)].flatMap((ym) =>
          [false, true].map((unpaidOnly) => [
            `mail of ${ym}${unpaidOnly ? ', open only' : ''}`,
            figuresOf({ party: client, side: 'sales', period: periodOf(ym), unpaidOnly }).unpaid,
          ]),
        ),
      ),
    },
    billed: { card: card.totalRevenue, settlement: revenue.sum },
    received: {
      card: card.totalPaid,
      settlement: collected.sum,
      rows: sumOf(lines, (line) => line.received),
    },
  };
}

/** What came in of a client, by day. */
export function receiptsOf(client: string): ReadonlyMap<string, number> {
  const byDay = new Map<string, number>();
  for (const { date, sum } of getPartyLedger(client, true).flatMap(paymentsOf)) {
    const day = date.slice(0, 10);
    if (sum) byDay.set(day, (byDay.get(day) ?? 0) + sum);
  }
  return byDay;
}
