/**
 * Money that may be counted twice: what was typed as the cost of a job may be a purchase of the ledger. Both count until
 * the user has said whether they are the same.
 */
import { eventsBy } from '../core/data/event-views';
import type { CalendarEvent } from '../core/types';
import { addDays } from '../core/values/dates';
import { isBookWord } from '../korean/trade-words';
import { sumOf, toWon } from './rules/amounts';
import { getLedgerData, hasOwnMoneyForm, ledgerSideOf } from './rules/classify';
import {
  ALL,
  costReceiptsOf,
  DAYS_AROUND,
  hasCosts,
  includedIn,
  jobsWithAnswers,
  jobsWithCosts,
  purchasesInJobs,
  type Scope,
  siteWordsOf,
  wordsOf,
} from './rules/job-costs';
import { titleWithoutTag } from './rules/ledger/details';
import { isBoughtForOthers } from './site-costs';
import { namesItsCost } from './titles/spending';

function memoOf(purchase: CalendarEvent): string {
  const { projectMemo = '', items } = getLedgerData(purchase);
  return [purchase.title, projectMemo, ...items.flatMap(({ spec, note }) => [spec, note])].join(' ');
}

/** By their sum, and by each word of their memo and rows, where the site is written. */
const purchasesWith = eventsBy((event): (string | number)[] | undefined =>
  ledgerSideOf(event) === 'purchase' && !hasOwnMoneyForm(event) && toWon(event.expense_amount) > 0
    ? [toWon(event.expense_amount), ...wordsOf(memoOf(event))]
    : undefined,
);

const jobsAt = eventsBy((event) => (hasCosts(event) ? siteWordsOf(event) : undefined), {
  isReadAhead: true,
});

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

/** What a cost was paid for that the title names. Any other cost may be the sum of several purchases. */
function paidFor(job: CalendarEvent): string[] | undefined {
  if (!namesItsCost(job)) return undefined;
  const client = new Set<string>(wordsOf(job.client_name ?? ''));
  return wordsOf(titleWithoutTag(job.title)).filter(
    (word) => !/^\d/.test(word) && !isBookWord(word) && !client.has(word),
  );
}

function isBought(purchase: CalendarEvent, goods: readonly string[]): boolean {
  const names = getLedgerData(purchase).items.map(({ name }) => name);
  const text = [purchase.title, purchase.client_name, ...names].join(' ');
  return goods.some((word) => text.includes(word));
}

export interface LikelyDouble {
  job: CalendarEvent;
  purchases: readonly CalendarEvent[];
}

export const costOfPurchases = (purchases: readonly CalendarEvent[]) =>
  sumOf(purchases, ({ expense_amount }) => toWon(expense_amount));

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
      // "인부 2명 일당" of two sites is two days' wages.
      const isOfOther = (event: CalendarEvent) => isBoughtForOthers(event, job.client_name ?? '');
      const named = naming.filter((event) => isCandidate(event) && !(job.client_name && isOfOther(event)));
      const goods = paidFor(job);
      // The same sum alone is no reason to ask about what belongs to another job, or is something else.
      const alike = sameSum.filter(
        (event) =>
          isCandidate(event) &&
          !answered.has(event.id) &&
          !isOfOther(event) &&
          (!goods || isBought(event, goods)),
      );
      const exact = [...named, ...alike].find((event) => sums.includes(toWon(event.expense_amount)));
      const parts = goods ? [] : named;
      const purchases = exact
        ? [exact]
        : parts.filter((event) => {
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
