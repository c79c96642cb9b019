/**
 * What was bought for a job may be in the job's cost and stand in the purchase ledger as well. Each shows it, and
 * whatever adds up both takes it off once. A captured receipt is known to be the purchase; of a cost that was typed,
 * only the user knows.
 */
import { eventsBy, eventsWhere } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';
import { addDays } from '../../core/values/dates';
import { withoutLegalForm } from '../../korean/names/parties';
import { isNobody } from '../../korean/trade-words';
import { resolveParty } from '../party/vendors';
import { sumOf, toWon } from './amounts';
import { getLedgerData, hasOwnMoneyForm, ledgerSideOf, withLedgerData } from './classify';
import { isPayable, titleWithoutTag } from './ledger/details';
import { findLedgerRow, getPartyLedger } from './ledger/ledgers';
import type { CostReceipt } from './types';

type Test = (event: CalendarEvent) => boolean;

/** What a sum of costs and purchases holds. */
export interface Scope {
  isInPeriod: Test;
  /** Of any day: a client's events, say. By default all. */
  isIncluded?: Test;
}
const ALL: Test = () => true;

const costReceiptsOf = (job: CalendarEvent) => getLedgerData(job).costReceipts ?? [];
const includedIn = (job: CalendarEvent) => costReceiptsOf(job).filter(({ isSeparate }) => !isSeparate);

/** Jobs whose cost the user has compared with purchases. */
const jobsWithAnswers = eventsWhere((event) => !event.is_deleted && costReceiptsOf(event).length > 0);
const jobsWithReceipts = eventsWhere((event) => !event.is_deleted && includedIn(event).length > 0);

function purchaseOf({ purchaseId, party, date, total }: CostReceipt, taken: ReadonlyMap<string, unknown>) {
  const rows = purchaseId
    ? [findLedgerRow(purchaseId)].filter((row) => row !== undefined)
    : getPartyLedger(resolveParty(party).name, false).filter(
        (row) => row.date === date && row.totalAmount === total,
      );
  return rows.find((row) => isPayable(row) && !taken.has(row.id));
}

/** The purchases that jobs hold in their cost, and how much of each. */
function purchasesInJobs(isIncluded: Test): Map<string, { purchase: CalendarEvent; sum: number }> {
  const found = new Map<string, { purchase: CalendarEvent; sum: number }>();
  for (const job of jobsWithReceipts().filter(isIncluded)) {
    let rest = toWon(job.expense_amount);
    for (const receipt of includedIn(job)) {
      const row = purchaseOf(receipt, found);
      if (!row) continue;
      const sum = Math.min(rest, receipt.total, row.totalAmount);
      found.set(row.id, { purchase: row.rawEvent, sum });
      rest -= sum;
    }
  }
  return found;
}

/** How much of this purchase stands in the cost of a job, too. */
export const costHeldInJobs = (purchaseId: string): number => purchasesInJobs(ALL).get(purchaseId)?.sum ?? 0;

/** Such a purchase counts once, with its job: in the job's month, whenever the material was delivered. */
export const costsCountedTwice = ({ isInPeriod, isIncluded = ALL }: Scope): number =>
  sumOf([...purchasesInJobs(isIncluded).values()], ({ purchase, sum }) =>
    isIncluded(purchase) && isInPeriod(purchase) ? sum : 0,
  );

const hasCosts = (event: CalendarEvent) =>
  !event.is_deleted &&
  toWon(event.expense_amount) > 0 &&
  !hasOwnMoneyForm(event) &&
  ledgerSideOf(event) !== 'purchase';
const jobsWithCosts = eventsWhere(hasCosts);

/** What was typed as the cost of jobs, also of those that nobody pays for. */
export const costsOfJobs = ({ isInPeriod, isIncluded = ALL }: Scope): number =>
  sumOf(jobsWithCosts().filter(isInPeriod).filter(isIncluded), (job) => toWon(job.expense_amount));

function memoOf(purchase: CalendarEvent): string {
  const { projectMemo = '', items } = getLedgerData(purchase);
  return [purchase.title, projectMemo, ...items.flatMap(({ spec, note }) => [spec, note])].join(' ');
}
export const wordsOf = (text: string) => withoutLegalForm(text).match(/[\p{L}\p{N}]{2,}/gu) ?? [];

/** By their sum, and by each word of their memo and rows, where the site is written. */
const purchasesWith = eventsBy((event): (string | number)[] | undefined =>
  ledgerSideOf(event) === 'purchase' && !hasOwnMoneyForm(event) && toWon(event.expense_amount) > 0
    ? [toWon(event.expense_amount), ...wordsOf(memoOf(event))]
    : undefined,
);

/** The words of a job's title that may name its site: no goods, no rooms, no sizes. */
export const siteWordsOf = ({ title }: CalendarEvent) =>
  wordsOf(titleWithoutTag(title)).filter((word) => !/^\d/.test(word) && !isNobody(word));
const jobsAt = eventsBy((event) => (hasCosts(event) ? siteWordsOf(event) : undefined));

/** Purchases whose memo names the job's customer or its site, which is no other customer's. */
function purchasesNaming(job: CalendarEvent): readonly CalendarEvent[] {
  const name = wordsOf(job.client_name ?? '');
  const sites = siteWordsOf(job).filter((word) =>
    jobsAt(word).every(({ client_name }) => client_name === job.client_name),
  );
  const ofClient = (name[0] ? purchasesWith(name[0]) : []).filter((event) =>
    wordsOf(memoOf(event)).join(' ').includes(name.join(' ')),
  );
  return [...new Set([...ofClient, ...sites.flatMap(purchasesWith)])];
}

export interface LikelyDouble {
  job: CalendarEvent;
  purchases: readonly CalendarEvent[];
}

export const costOfPurchases = (purchases: readonly CalendarEvent[]) =>
  sumOf(purchases, ({ expense_amount }) => toWon(expense_amount));

/** How long before and after a job its material may be bought. */
export const DAYS_AROUND = 31;

/**
 * Typed costs of the period's jobs that may hold booked purchases: one of exactly that amount, or those whose memo
 * names the customer or the site. Both count until the user has said whether they are the same money.
 */
export function likelyDoubles({ isInPeriod, isIncluded = ALL }: Scope): LikelyDouble[] {
  const taken = new Set(purchasesInJobs(ALL).keys());
  const answered = new Set(
    jobsWithAnswers().flatMap((job) => costReceiptsOf(job).map((each) => each.purchaseId)),
  );
  return jobsWithCosts()
    .filter(isInPeriod)
    .filter(isIncluded)
    .flatMap((job) => {
      let rest = toWon(job.expense_amount) - sumOf(includedIn(job), ({ total }) => total);
      if (rest <= 0) return [];
      const naming = purchasesNaming(job);
      // A cost is often typed without the VAT that the purchase holds.
      const sums = [rest, Math.round(rest * 1.1)];
      const sameSum = sums.flatMap(purchasesWith);
      if (!naming.length && !sameSum.length) return [];
      const from = addDays(job.start_date, -DAYS_AROUND);
      const to = addDays(job.end_date || job.start_date, DAYS_AROUND);
      const known = new Set(costReceiptsOf(job).map(({ purchaseId }) => purchaseId));
      const isCandidate = (event: CalendarEvent) =>
        event.start_date >= from &&
        event.start_date <= to &&
        event.client_name !== job.client_name &&
        !taken.has(event.id) &&
        !known.has(event.id) &&
        isIncluded(event);
      const named = naming.filter(isCandidate);
      // The same sum alone is no reason to ask about what belongs to another job.
      const alike = sameSum.filter((event) => isCandidate(event) && !answered.has(event.id));
      const exact = [...named, ...alike].find((event) => sums.includes(toWon(event.expense_amount)));
      const purchases = exact
        ? [exact]
        : named.filter((event) => {
            const fits = toWon(event.expense_amount) <= rest;
            if (fits) rest -= toWon(event.expense_amount);
            return fits;
          });
      for (const { id } of purchases) taken.add(id);
      return purchases.length ? [{ job, purchases }] : [];
    });
}

/** Those of a purchase or a job that was just booked. */
export const likelyDoublesOf = ({ id, start_date, end_date }: CalendarEvent): LikelyDouble[] =>
  likelyDoubles({
    isInPeriod: (job) =>
      job.start_date <= addDays(end_date || start_date, DAYS_AROUND) &&
      (job.end_date || job.start_date) >= addDays(start_date, -DAYS_AROUND),
  }).filter(({ job, purchases }) => job.id === id || purchases.some((purchase) => purchase.id === id));

/** The job with the user's answer: its cost holds these purchases, or they are money apart from it. */
export const withCostAnswer = (
  job: CalendarEvent,
  purchases: readonly CalendarEvent[],
  isSeparate: boolean,
): CalendarEvent =>
  withLedgerData(job, {
    costReceipts: [
      ...costReceiptsOf(job),
      ...purchases.map((event) => ({
        party: event.client_name ?? '',
        date: event.start_date,
        total: toWon(event.expense_amount),
        purchaseId: event.id,
        ...(isSeparate && { isSeparate }),
      })),
    ],
  });
