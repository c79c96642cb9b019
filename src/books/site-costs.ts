/**
 * What was bought for a customer, or for one of the jobs: the purchase names it in its field 연결 현장, or in its title. It
 * lowers what was earned there, and nowhere else. Nothing is stored on the job, so it follows whatever is entered, renamed,
 * deleted or restored later.
 */
import { derived } from '../core/data/derived';
import { type EventList, eventsBy, perEvent, perRecord } from '../core/data/event-views';
import { findRow } from '../core/data/rows';
import type { CalendarEvent } from '../core/types';
import { addDays, daysBetween, formatDateYMD, instant, today } from '../core/values/dates';
import { groupBy } from '../core/values/groups';
import { PRICE_PART } from '../korean/money/breakdowns';
import { isAboutWork } from '../korean/names/beside-name';
import { isForAnyJob, isOfTrade } from '../korean/trade-words';
import { workTitle } from './customer-view';
import { eventsOfClient, findDirectoryEntry, isOnlySupplier } from './party/directory';
import { getPartyMasterConfig } from './party/master';
import { withSite } from './party/rename';
import { isNoParty, isSameParty, partyNames } from './party/vendors';
import { whoseName } from './party/whose';
import { lastDayOfWork } from './recurrence';
import { sumOf, toNumber, toWon } from './rules/amounts';
import { isUnfinished } from './rules/claims/instalments';
import {
  getLedgerData,
  hasOwnMoneyForm,
  isBookEntry,
  isLedgerDocument,
  ledgerSideOf,
  withLedgerData,
} from './rules/classify';
import {
  costHeldInJobs,
  DAYS_AROUND,
  goodsWordsOf,
  siteWordsOf,
  wordsOf,
  wordsWithParts,
} from './rules/job-costs';
import { isPayable } from './rules/ledger/details';
import { getEventLedgerNums, isPlanned } from './rules/ledger/event-figures';
import { findLedgerRow, getPartyLedger, type Ledger } from './rules/ledger/ledgers';
import { mayBePaid } from './titles/payout';
import { clientsIn } from './titles/title-client';

/**
 * Each row of a list asks about many purchases. An answer that depends on other entries and on whom the firm knows is kept until one of
 * them changes.
 */
function perBooks<R extends object, T>(read: (record: R) => T): (record: R) => T {
  const reader = derived(['cal_events', 'cal_clients', 'cal_users'], () => perRecord(read), today);
  return (record) => reader()(record);
}

const clientOf = ({ client_name }: CalendarEvent) => client_name ?? '';

/** Who typed the purchase into the calendar has named the site in its title. */
const siteIn = (purchase: CalendarEvent) =>
  getLedgerData(purchase).projectMemo ?? (isBookEntry(purchase) ? '' : (purchase.title ?? ''));

/** 태양헬스꺼, 태양헬스에, 태양헬스현장: what is written right behind a name */
const BEHIND_NAME = /(?:현장에?|[꺼거것에의네쪽])$/;
const wordsAt = (purchase: CalendarEvent) =>
  new Set(wordsOf(siteIn(purchase)).flatMap((word) => [word, word.replace(BEHIND_NAME, '')]));

/**
 * By the words of the field, by the name under which it is noted, as a whole, for hundreds may share a word of it, and by the job that the
 * user has chosen.
 */
const purchasesAt = eventsBy(
  (event) => {
    if (ledgerSideOf(event) !== 'purchase' || hasOwnMoneyForm(event) || !toNumber(event.expense_amount))
      return undefined;
    const { siteJob } = getLedgerData(event);
    return [...wordsAt(event), clientOf(event), siteJob?.id ?? ''].filter(Boolean);
  },
  { isReadAhead: true },
);

const isPricedJob = (event: CalendarEvent) =>
  Number(event.amount) > 0 && ledgerSideOf(event) === 'sales' && !hasOwnMoneyForm(event);
const jobsAt = eventsBy((event) => (isPricedJob(event) ? siteWordsOf(event) : undefined), {
  isReadAhead: true,
});

const byDay = (a: CalendarEvent, b: CalendarEvent) => (a.start_date < b.start_date ? -1 : 1);

/** "인테리어 3300만원 계약금 990만원" stands on the day of its contract, and is worked on for weeks. */
const IS_CONTRACT = new RegExp(PRICE_PART);
const lastDayOf = perEvent((job) => {
  const signed = IS_CONTRACT.test(job.title) ? addDays(job.start_date, DAYS_AROUND) : '';
  return [lastDayOfWork(job), signed].sort().at(-1)!;
});
/** 0 on the days of the work. */
function daysFrom(job: CalendarEvent, day: string): number {
  const lastDay = lastDayOf(job);
  if (day < job.start_date) return daysBetween(day, job.start_date);
  return day > lastDay ? daysBetween(lastDay, day) : 0;
}

/** The jobs that go on around that day and are called by this word. */
function jobsCalled(word: string, day: string): readonly CalendarEvent[] {
  const [from, to] = [addDays(day, -DAYS_AROUND), addDays(day, DAYS_AROUND)];
  return jobsAt(word).filter((job) => job.start_date <= to && lastDayOf(job) >= from);
}

/** "302호 김영희 타일", where two customers are called 김영희: those whose names hold most of the words. */
function closestTo(words: readonly string[], clients: Iterable<string>): string[] {
  const rated = [...new Set(clients)].map((client) => ({
    client,
    hits: words.filter((word) => client.includes(word)).length,
  }));
  const most = Math.max(...rated.map(({ hits }) => hits));
  return rated.flatMap(({ client, hits }) => (hits === most ? client : []));
}

/** The jobs that these words name, unless they may be those of several customers. */
function jobsNamedBy(words: readonly string[], day: string): readonly CalendarEvent[] {
  const called = words.map((word) => jobsCalled(word, day));
  const certain = called.filter((jobs) => new Set(jobs.map(clientOf)).size === 1).flat();
  if (certain.length) return certain;
  const [client, ...others] = closestTo(words, called.flat().map(clientOf));
  return others.length ? [] : called.flat().filter((job) => clientOf(job) === client);
}

const jobsIn = perRecord((ledger: Ledger): readonly CalendarEvent[] =>
  ledger.flatMap(({ rawEvent }) => (isPricedJob(rawEvent) && !isBookEntry(rawEvent) ? rawEvent : [])),
);
const jobsOf = (client: string) => jobsIn(getPartyLedger(client, true));

interface LikelyJob {
  job: CalendarEvent;
  /** How many words of its title the field has that may name a site, without the customer's name: all his jobs have that. */
  words: number;
  /** How many words for its work or goods, unless it was at another time: the client may have had many signs. */
  goods: number;
  days: number;
  /** How many days after the purchase it was entered. */
  enteredAfter: number;
  /** A lock of 150,000 that is ordered later takes no tiles for 1,500,000 from the flat that is still being done up. */
  isTooSmall: boolean;
}

const nameWordsOf = perEvent((job): ReadonlySet<string> => new Set(wordsOf(clientOf(job))));
const enteredAt = perEvent(({ created_at }) => instant(created_at));
/** As a number of days: what is typed in one sitting was entered together. */
const enteredOn = perEvent((event) => daysBetween('1970-01-01', formatDateYMD(enteredAt(event))));

const byWords = (a: LikelyJob, b: LikelyJob) => b.words - a.words || b.goods - a.goods;

/** Within so many days material is bought for the work that comes, or is still noted for what is done. */
const NEAR = 7;

/**
 * Of a customer's jobs those that the field names, then those at whose time it was bought. A job that is entered later takes
 * no cost from one with which it has counted, unless that one was over and the other was about to begin.
 */
function likelyJobs(purchase: CalendarEvent, jobs: readonly CalendarEvent[]): LikelyJob[] {
  const named = new Set(wordsWithParts(siteIn(purchase), purchase));
  const countIn = (words: readonly string[]) => words.filter((word) => named.has(word)).length;
  const [day, cost] = [purchase.start_date, toNumber(purchase.expense_amount)];
  const isOfOtherTime = ({ days }: LikelyJob) => Number(days > DAYS_AROUND);
  const rated = jobs.map((job) => {
    const days = daysFrom(job, day);
    const name = nameWordsOf(job);
    const countBeside = (words: readonly string[]) => countIn(words.filter((word) => !name.has(word)));
    const goods = days <= DAYS_AROUND ? countBeside(goodsWordsOf(job)) : 0;
    const enteredAfter = Math.max(0, enteredOn(job) - enteredOn(purchase));
    const isTooSmall = enteredAt(job) > enteredAt(purchase) && toNumber(job.amount) < cost;
    return { job, words: countBeside(siteWordsOf(job)), goods, days, enteredAfter, isTooSmall };
  });
  const coming = rated.filter(({ job, days }) => days <= NEAR && lastDayOf(job) >= day);
  const over = rated.filter(({ job, days }) => days > NEAR && job.start_date < day);
  const givingWay = new Set(over.filter((one) => coming.some((next) => !byWords(one, next))));
  return rated
    .filter(({ job, days }) => countIn(siteWordsOf(job)) > 0 || days <= DAYS_AROUND)
    .sort(
      (a, b) =>
        byWords(a, b) ||
        isOfOtherTime(a) - isOfOtherTime(b) ||
        Number(a.isTooSmall) - Number(b.isTooSmall) ||
        Number(givingWay.has(a)) - Number(givingWay.has(b)) ||
        a.enteredAfter - b.enteredAfter ||
        a.days - b.days ||
        byDay(a.job, b.job),
    );
}

/** Hundreds of purchases may name a client with hundreds of jobs, so each is rated once, until a job of that client changes. */
const likeliestIn = perRecord((jobs: readonly CalendarEvent[]) =>
  perRecord((purchase: CalendarEvent) => likelyJobs(purchase, jobs)[0]?.job),
);

/** Which the user has chosen, until somebody writes another site into the field. */
function chosenJob(purchase: CalendarEvent): CalendarEvent | undefined {
  const { siteJob, projectMemo } = getLedgerData(purchase);
  const job = siteJob?.memo === projectMemo ? findRow('cal_events', siteJob?.id) : undefined;
  return job && isPricedJob(job) ? job : undefined;
}

/** A form that is typed into asks again at every letter. */
const known = new WeakMap<CalendarEvent, { among: unknown; names: readonly string[] }>();

/** The customers that the field names, without the supplier. They may have become known after the purchase. */
function customersAt(purchase: CalendarEvent): readonly string[] {
  const among = partyNames();
  let entry = known.get(purchase);
  if (entry?.among !== among) {
    const names = clientsIn(siteIn(purchase)).map(({ name }) => name);
    const others = names.filter((name) => !isSameParty(name, purchase.client_name ?? ''));
    entry = { among, names: [...new Set(others)] };
    known.set(purchase, entry);
  }
  // 이반장, who is only paid, has no site.
  return entry.names.filter((name) => !isOnlySupplier(name));
}

/** Money that was spent for a customer is noted under his name. What was bought from him, as a supplier, was for others. */
function isSpentFor(customer: string, purchase: CalendarEvent): boolean {
  const isCustomer = getPartyMasterConfig(customer, 'sales').role === 'sales' && !isOnlySupplier(customer);
  return isCustomer && !isNoParty(customer) && !isLedgerDocument(purchase);
}

const placesIn = perEvent((purchase) =>
  wordsOf(siteIn(purchase)).filter((word) => !isAboutWork(word) && !nameWordsOf(purchase).has(word)),
);
const sitesOf = perRecord((jobs: readonly CalendarEvent[]) => new Set(jobs.flatMap(siteWordsOf)));
/** "삼진기획 실사출력 20만원 상도동 지출": where a customer has had no job himself, he may have been paid for another one's. */
function placesOfOthers(purchase: CalendarEvent): string[] {
  // Whoever was chosen in the field is the one it was spent for: "의자", "김반장 일당".
  const client = clientOf(purchase);
  if (!mayBePaid(client) || !purchase.title?.includes(client)) return [];
  const own = sitesOf(jobsOf(clientOf(purchase)));
  return placesIn(purchase).filter((word) => !own.has(word));
}

interface Site {
  client: string;
  job?: CalendarEvent | undefined;
}

function findSite(purchase: CalendarEvent): Site {
  const chosen = chosenJob(purchase);
  if (chosen) return { client: chosen.client_name ?? '', job: chosen };
  const [client, ...others] = customersAt(purchase);
  // Nobody has said how much was for whom.
  if (others.length) return { client: '' };
  if (client) return { client, job: likeliestIn(jobsOf(client))(purchase) };
  const under = clientOf(purchase);
  const isForCustomer = isSpentFor(under, purchase);
  const words = isForCustomer ? placesOfOthers(purchase) : wordsOf(siteIn(purchase));
  const named = jobsNamedBy(words, purchase.start_date);
  const jobs = named.filter((job) => isNoParty(under) || !isSameParty(clientOf(job), under));
  const job = likelyJobs(purchase, jobs)[0]?.job;
  if (job || !isForCustomer) return { client: job?.client_name ?? '', job };
  return { client: under, job: likeliestIn(jobsOf(under))(purchase) };
}

const siteOf = perBooks(findSite);

export interface NamedSites {
  /** The customers, each with what the words say besides of the site. */
  sites: readonly string[];
  /** Only the user can tell whether it was for one of them. */
  isOpen: boolean;
  /** The word that may mean them, while it is open. */
  said?: string;
}

/**
 * For whose job it was bought, as a purchase's words tell that is being entered: "푸른빌라 타일" for the customer of that name, or
 * whose job has it in its title. A 302호 or 김영희 may be several.
 */
export function sitesNamedIn(text: string, supplier: string, day: string): NamedSites {
  const isOther = (name: string) => name !== '' && !isSameParty(name, supplier);
  const customers = new Set(clientsIn(text).map(({ name }) => name));
  const sites = [...customers].filter(isOther);
  if (sites[0]) return { sites, isOpen: sites.length > 1 };
  const words = wordsOf(text).filter((word) => /\d호$/.test(word) || !(isOfTrade(word) || isForAnyJob(word)));
  const jobs = new Map<string, string>();
  for (const word of words)
    for (const client of jobsCalled(word, day).map(clientOf))
      if (isOther(client)) jobs.set(client, client.includes(word) ? client : `${client} ${word}`);
  const closest = closestTo(words, jobs.keys());
  if (closest[0]) return { sites: closest.map((client) => jobs.get(client)!), isOpen: closest.length > 1 };
  for (const said of words) {
    const called = whoseName(said).choices.flatMap(({ name, isNew }) =>
      isNew || !isOther(name) ? [] : name,
    );
    if (called[0]) return { sites: called, isOpen: true, said };
  }
  return { sites: [], isOpen: false };
}

/**
 * The customers for whom it was bought that goes back to its supplier now, empty for none: of the purchases that hold so much
 * those of just that price, else those with the goods that are named.
 */
export function sitesOfReturned(supplier: string, goods: string, sum: number, day: string): string[] {
  const possible = getPartyLedger(supplier, false).filter(
    (row) => isPayable(row) && row.totalAmount >= sum && row.date <= day,
  );
  const named = possible.filter(({ items }) => items.some(({ name }) => name && goods.includes(name)));
  const likely = named[0] ? named : possible;
  const exact = likely.filter((row) => row.totalAmount === sum);
  return [...new Set((exact[0] ? exact : likely).map(({ rawEvent }) => siteOf(rawEvent).client))];
}

/** Whether the purchase already counts with a customer. */
export const hasSite = (purchase: CalendarEvent): boolean => siteOf(purchase).client !== '';

/** It names other customers, or a job of one. */
export function isBoughtForOthers(purchase: CalendarEvent, client: string): boolean {
  const customers = chosenJob(purchase) ? [] : customersAt(purchase);
  const named = customers.length ? customers : [siteOf(purchase).client].filter(Boolean);
  return named.length > 0 && !named.some((name) => isSameParty(name, client));
}

type Test = (event: CalendarEvent) => boolean;

interface SiteCost {
  purchase: CalendarEvent;
  sum: number;
}

const asCost = (purchase: CalendarEvent): SiteCost => ({
  purchase,
  // What the cost of a job holds already counts with it.
  sum: toNumber(purchase.expense_amount) - costHeldInJobs(purchase.id),
});

const total = (costs: readonly SiteCost[]) => sumOf(costs, ({ sum }) => sum);

/** The purchases for this customer, besides the costs that were typed on its own jobs. */
export function costsOfClient(client: string, isInPeriod: Test = () => true): SiteCost[] {
  const jobs = getPartyLedger(client, true).flatMap(({ rawEvent }) => [
    rawEvent.id,
    ...siteWordsOf(rawEvent),
  ]);
  const words = new Set([client, ...wordsOf(client), ...jobs]);
  const purchases = [...new Set([...words].flatMap((word) => purchasesAt(word)))];
  return purchases
    .filter((purchase) => isInPeriod(purchase) && siteOf(purchase).client === client)
    .map(asCost);
}

export const boughtForClient = (client: string, isInPeriod?: Test): number =>
  total(costsOfClient(client, isInPeriod));

/** The purchases with one word by the job that they count with: hundreds of rows ask for those with a client's name. */
const countedByJob = perBooks((purchases: EventList) => groupBy(purchases, (each) => siteOf(each).job?.id));

function costsOfJob(job: CalendarEvent): SiteCost[] {
  const words = new Set([job.id, clientOf(job), ...wordsOf(clientOf(job)), ...siteWordsOf(job)]);
  const purchases = [...words].flatMap((word) => countedByJob(purchasesAt(word)).get(job.id) ?? []);
  return Array.from(new Set(purchases), asCost);
}

const isOnlyCost = (event: CalendarEvent) =>
  !toWon(event.amount) && toWon(event.expense_amount) > 0 && !isBookEntry(event);
/**
 * By the client's job of that time. "다온약국 철거 김반장 60만원" is an entry of its own: what it says to have cost counts with
 * that job.
 */
const costsNotedIn = perRecord((ledger: Ledger): ReadonlyMap<string, number> => {
  const sums = new Map<string, number>();
  for (const { rawEvent } of ledger.filter((row) => isOnlyCost(row.rawEvent))) {
    const job = likelyJobs(rawEvent, jobsOf(clientOf(rawEvent)))[0]?.job.id ?? '';
    sums.set(job, (sums.get(job) ?? 0) + toWon(rawEvent.expense_amount));
  }
  return sums;
});

/** What was bought for one job, and noted as its cost in an entry of its own. */
export const boughtForJob = (job: CalendarEvent): number =>
  total(costsOfJob(job)) + (costsNotedIn(getPartyLedger(clientOf(job), true)).get(job.id) ?? 0);

/** What was typed on a job as its cost, and bought for it. */
export const costOfJob = (job: CalendarEvent): number => getEventLedgerNums(job).expense + boughtForJob(job);

/** What was let off of a job's price, which the job hasn't earned. */
export const discountOn = (job: CalendarEvent): number =>
  sumOf(
    getEventLedgerNums(job).closings.filter(({ name }) => name === '할인'),
    ({ sum }) => sum,
  );

/** What a client was billed for so far, and what that has cost. Work that is planned or still goes on has earned nothing yet. */
export function earnedFrom(client: string) {
  const { totalRevenue = 0, totalExpense = 0 } = findDirectoryEntry(client) ?? {};
  const day = today();
  // What was bought from a client who supplies the firm too was for others.
  const [purchases, work] = [true, false].map((isPurchase) =>
    eventsOfClient(client).filter((event) => (ledgerSideOf(event) === 'purchase') === isPurchase),
  );
  const unfinished = work!.filter((event) => {
    const row = ledgerSideOf(event) === 'sales' ? findLedgerRow(event.id) : undefined;
    return isPlanned(event) || (row !== undefined && isUnfinished(row, day));
  });
  const spent = totalExpense - sumOf(purchases!, (event) => getEventLedgerNums(event).expense);
  const toCome = sumOf(unfinished, (event) => getEventLedgerNums(event).revenue);
  const spentAhead = sumOf(unfinished, costOfJob);
  return {
    billed: totalRevenue - toCome,
    cost: spent + boughtForClient(client) - spentAhead,
    toCome,
    /** What the unfinished work has cost so far. */
    spentAhead,
  };
}

interface SharedCost extends SiteCost {
  /** The jobs of the customer that it may have been bought for, this one too, by their day. */
  jobs: readonly CalendarEvent[];
  /** Nobody has said for which of them: it counts with the job at whose time it was bought. */
  isGuess: boolean;
}

/** The job's purchases that other jobs of its customer may have needed. */
export function sharedCostsOf(job: CalendarEvent): SharedCost[] {
  const costs = costsOfJob(job);
  const ofClient = costs.length ? jobsOf(job.client_name ?? '') : [];
  return costs
    .map((cost) => {
      const likely = likelyJobs(cost.purchase, ofClient);
      const [first, second] = likely;
      return {
        ...cost,
        jobs: [...new Set([job, ...likely.map((each) => each.job)])].sort(byDay),
        isGuess: !chosenJob(cost.purchase) && Boolean(first && second && !byWords(first, second)),
      };
    })
    .filter(({ sum, jobs }) => sum > 0 && jobs.length > 1)
    .sort((a, b) => byDay(a.purchase, b.purchase));
}

/** What a job is called beside the other jobs of its customer. */
export const workOf = perBooks((job: CalendarEvent) => workTitle(job.title, [], clientOf(job)));

/**
 * The purchase, given to this job. Its field names the job, also for devices that know no `siteJob`, and keeps what else
 * was noted there.
 */
export function boughtFor(job: CalendarEvent, purchase: CalendarEvent): CalendarEvent {
  const former = siteOf(purchase).job;
  const named = new Set(
    [job.client_name, job.title, ...customersAt(purchase), former?.title].flatMap((text) =>
      wordsOf(text ?? ''),
    ),
  );
  const isNote = (word: string) => !wordsOf(word).some((part) => named.has(part));
  const notes = (getLedgerData(purchase).projectMemo ?? '').split(/\s+/).filter(isNote);
  const memo = [job.client_name, workOf(job), ...notes].filter(Boolean).join(' ');
  return withLedgerData(withSite(purchase, memo), { siteJob: { id: job.id, memo } });
}
