/**
 * What was bought for a customer, or for one of the jobs: the purchase names it in its field 연결 현장. It lowers what was
 * earned there, and nowhere else. Nothing is stored on the job, so it follows whatever is entered, renamed, deleted or
 * restored later.
 */
import { eventsBy } from '../core/data/event-views';
import type { CalendarEvent } from '../core/types';
import { daysBetween } from '../core/values/dates';
import { isSameParty, partyNames } from './party/vendors';
import { lastDayOfWork } from './recurrence';
import { sumOf, toWon } from './rules/amounts';
import { getLedgerData, hasOwnMoneyForm, isBookEntry, ledgerSideOf } from './rules/classify';
import { costHeldInJobs, DAYS_AROUND, siteWordsOf, wordsOf } from './rules/job-costs';
import { getPartyLedger } from './rules/ledger/ledgers';
import { clientsIn } from './titles/title-client';

const siteIn = (purchase: CalendarEvent) => getLedgerData(purchase).projectMemo ?? '';

const purchasesAt = eventsBy((event) =>
  ledgerSideOf(event) === 'purchase' && !hasOwnMoneyForm(event) && toWon(event.expense_amount) > 0
    ? wordsOf(siteIn(event))
    : undefined,
);

const isPricedJob = (event: CalendarEvent) =>
  Number(event.amount) > 0 && ledgerSideOf(event) === 'sales' && !hasOwnMoneyForm(event);
const jobsAt = eventsBy((event) => (isPricedJob(event) ? siteWordsOf(event) : undefined));

/** 0 on the days of the work. */
function daysFrom(job: CalendarEvent, day: string): number {
  const lastDay = lastDayOfWork(job);
  if (day < job.start_date) return daysBetween(day, job.start_date);
  return day > lastDay ? daysBetween(lastDay, day) : 0;
}

/** The jobs that go on around that day and are called by this word, unless several customers have one. */
function jobsCalled(word: string, day: string): readonly CalendarEvent[] {
  const jobs = jobsAt(word).filter((job) => daysFrom(job, day) <= DAYS_AROUND);
  return jobs.every(({ client_name }) => client_name === jobs[0]!.client_name) ? jobs : [];
}

/** Of a customer's jobs the one that the field names, else the one at whose time it was bought. */
function jobFor(purchase: CalendarEvent, jobs: readonly CalendarEvent[]): CalendarEvent | undefined {
  const named = new Set(wordsOf(siteIn(purchase)));
  const rated = jobs.map((job) => ({
    job,
    words: siteWordsOf(job).filter((word) => named.has(word)).length,
    days: daysFrom(job, purchase.start_date),
  }));
  return rated
    .filter(({ words, days }) => words > 0 || days <= DAYS_AROUND)
    .sort((a, b) => b.words - a.words || a.days - b.days || (a.job.start_date < b.job.start_date ? -1 : 1))[0]
    ?.job;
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
  return entry.names;
}

interface Site {
  client: string;
  job?: CalendarEvent | undefined;
}

function siteOf(purchase: CalendarEvent): Site {
  const [client, ...others] = customersAt(purchase);
  // Nobody has said how much was for whom.
  if (others.length) return { client: '' };
  if (client) {
    const jobs = getPartyLedger(client, true).flatMap(({ rawEvent }) =>
      isPricedJob(rawEvent) && !isBookEntry(rawEvent) ? rawEvent : [],
    );
    return { client, job: jobFor(purchase, jobs) };
  }
  const jobs = wordsOf(siteIn(purchase)).flatMap((word) => jobsCalled(word, purchase.start_date));
  const job = jobFor(purchase, jobs);
  return { client: job?.client_name ?? '', job };
}

/** It names other customers, or a job of one. */
export function isBoughtForOthers(purchase: CalendarEvent, client: string): boolean {
  const customers = customersAt(purchase);
  const named = customers.length ? customers : [siteOf(purchase).client].filter(Boolean);
  return named.length > 0 && !named.some((name) => isSameParty(name, client));
}

type Test = (event: CalendarEvent) => boolean;

function costWhere(words: readonly string[], isWanted: (site: Site) => boolean, isInPeriod: Test): number {
  const purchases = new Set(words.flatMap((word) => purchasesAt(word)));
  const found = [...purchases].filter((purchase) => isInPeriod(purchase) && isWanted(siteOf(purchase)));
  // What the cost of a job holds already counts with it.
  return sumOf(found, (event) => toWon(event.expense_amount) - costHeldInJobs(event.id));
}

/** What was bought for this customer, besides the costs that were typed on its own jobs. */
export function boughtForClient(client: string, isInPeriod: Test = () => true): number {
  const jobs = getPartyLedger(client, true).flatMap(({ rawEvent }) => siteWordsOf(rawEvent));
  return costWhere([...wordsOf(client), ...jobs], (site) => site.client === client, isInPeriod);
}

/** The same for one job. */
export const boughtForJob = (job: CalendarEvent): number =>
  costWhere(
    [...wordsOf(job.client_name ?? ''), ...siteWordsOf(job)],
    (site) => site.job?.id === job.id,
    () => true,
  );
