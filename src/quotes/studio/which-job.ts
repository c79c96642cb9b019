/** Whether a save of the studio updates the job that its document came from, or is a sale of its own. */

import { sumOfItems } from '../../books/documents/totals';
import { resolveParty } from '../../books/party/vendors';
import { eventVatMode } from '../../books/quotes/event-quote';
import { isOffer } from '../../books/rules/classify';
import { titleWithoutTag } from '../../books/rules/ledger/details';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { getEventQuoteData } from '../../core/data/quote-data';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { holds, together } from '../../core/user/desk';
import { daysBetween, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { askWhichWay, observable } from '../../ui';
import { clientOf, findSavedQuote, formOfQuote, QUOTE_STAGES, vaultDataOf } from '../vault/saved-quote';
import { JOB_TITLE, propose, QUOTE_TITLE, readStudio, studioDraft, titleOfItems } from './draft';
import { findLiveEvent, paymentFieldsOf, studioLoaded, takeColleaguesChanges } from './form-of';
import { keepsItsMoney } from './job';

/** Whom the job names in the place of the studio's client. */
export function otherClientOf({ client_name }: CalendarEvent): string {
  const name = client_name ? resolveParty(client_name).name : '';
  return name === readStudio().client ? '' : name;
}

/** Another client was put in the place of the job's: in the studio, in a later version of its quote, or in a new quote. */
export function isForOther(job: CalendarEvent, quote: CalendarEvent | undefined): boolean {
  const other = otherClientOf(job);
  if (!other || studioDraft.originOf('client') === 'user') return Boolean(other);
  if (!quote) return false;
  const { linkedEventId, versionHistory } = vaultDataOf(quote);
  return linkedEventId !== job.id || versionHistory.some(({ client }) => client === other);
}

/** Another client was typed over the one that this quote was written for, who keeps it. */
export function isTakenOver(quote: CalendarEvent): boolean {
  const [customer, { client }] = [clientOf(quote), readStudio()];
  const isOther = customer && client && resolveParty(customer).name !== client;
  return Boolean(isOther) && studioDraft.originOf('client') === 'user';
}

/** The next quote is written today and still to be talked about, however far the one that it was made of has come. */
export function beginAnew(): void {
  propose({ date: today(), stage: QUOTE_STAGES[0]! });
}

/** The calendar names who pays for the job that was offered to this client: the head office for its branch. */
export const isPaidByAnother = (job: CalendarEvent, quote: CalendarEvent): boolean =>
  Boolean(otherClientOf(job)) && !isForOther(job, quote);

/** The day on which the studio's document was loaded with its job, or first booked. */
const openedOn = observable('');
studioDraft.on(({ keys }) => {
  if (keys.includes('eventId')) openedOn.set(today());
});

/** The next order's quote was written over the job's, or from the job, and saved with a day of its own. */
function isRedated(quote: CalendarEvent, job: CalendarEvent): boolean {
  const isFromJob = Boolean(quote.created_at && job.created_at && quote.created_at > job.created_at);
  return isFromJob || vaultDataOf(quote).versionHistory.some(({ date }) => date < quote.start_date);
}

/** Last month's order, under another name and for another price, is the model of the next one. */
export function isRenamedOrder(job: CalendarEvent, quote: CalendarEvent | undefined): boolean {
  const doc = readStudio();
  const amount = Number(job.amount) || 0;
  if (job.start_date >= today() || !doc.title || doc.priced.grandTotal === amount) return false;
  // A job that a colleague has renamed or repriced meanwhile is still the same one.
  const isTyped = (['title', 'items'] as const).every((field) => studioDraft.originOf(field) === 'user');
  if (!quote && !isTyped) return false;
  const { totalAmount, versionHistory } = vaultDataOf(quote ?? job);
  const offers = quote ? [{ title: quote.title, totalAmount }, ...versionHistory] : [];
  const former = offers.find((offer) => offer.totalAmount === amount)?.title ?? job.title;
  const [title, ...others] = [
    doc.title,
    former,
    titleOfItems(doc, JOB_TITLE),
    titleOfItems(doc, QUOTE_TITLE),
  ];
  return others.every((other) => titleWithoutTag(other) !== titleWithoutTag(title));
}

/** A job whose day is over isn't put off any more: who gives it a later one has it ordered again. */
function isOrderedAgain(job: CalendarEvent, quote: CalendarEvent | undefined): boolean {
  if (job.start_date >= today()) return false;
  const isDated = studioDraft.originOf('date') === 'user' || Boolean(quote && isRedated(quote, job));
  return (isDated && readStudio().date > job.start_date) || isRenamedOrder(job, quote);
}

/** What an earlier day has left in the studio may be the start of the next order. */
const isLeftOpen = (job: CalendarEvent) => job.start_date < today() && openedOn.get() < today();

/** Yesterday's job, neither done nor paid: its price is corrected more often than it is ordered again. */
function isInProgress(job: CalendarEvent): boolean {
  const daysAgo = daysBetween(job.end_date || job.start_date, today());
  return daysAgo <= 7 && !job.is_done && getEventLedgerNums(job).status !== 'paid';
}

/** What makes the job more than this quote's: it is paid or invoiced, or its price was changed on the calendar. */
function differencesOf(job: CalendarEvent, quote: CalendarEvent): string[] {
  const { status } = getEventLedgerNums(job);
  const { totalAmount, versionHistory } = vaultDataOf(quote);
  const offered = [
    readStudio().priced.grandTotal,
    ...[totalAmount, ...versionHistory.map((version) => version.totalAmount)],
  ];
  const amount = Number(job.amount) || 0;
  return [
    status === 'paid' ? '수금이 끝난 일정입니다.' : '',
    job.tax_invoice_status === 'issued' ? '세금계산서가 발행된 일정입니다.' : '',
    amount && !offered.includes(amount) ? '이 견적과 다른 금액으로 수정된 일정입니다.' : '',
  ];
}

/**
 * The rest of a quote, or something new over last month's: most of what the job was booked for has given way to other
 * rows. The crane and the labour are in both.
 */
function isOtherWork(job: CalendarEvent): boolean {
  const named = (items: readonly QuoteItem[]) => items.filter(({ name }) => name.trim());
  const namesIn = (items: readonly QuoteItem[]) => new Set(items.map(({ name }) => name.trim()));
  const booked = named(getEventQuoteData(job).items);
  const present = named(readStudio().items);
  const [before, after] = [namesIn(booked), namesIn(present)];
  const vatMode = eventVatMode(job);
  const kept = booked.filter(({ name }) => after.has(name.trim()));
  const isReplaced = present.some(({ name }) => !before.has(name.trim()));
  // A single line may have got a better name.
  if (booked.length < 2 || !isReplaced) return false;
  return !kept.length || sumOfItems(kept, vatMode) * 2 < sumOfItems(booked, vatMode);
}

/**
 * Since the quote was loaded, a colleague may have given it a new version, and made the job. A repeat order has let go
 * of that by the user's choice.
 */
export function takeColleaguesQuote(): void {
  const { eventId, vaultId, date, category } = studioDraft.get();
  const quote = findSavedQuote(vaultId);
  if (!quote || isTakenOver(quote)) return;
  takeColleaguesChanges({ ...formOfQuote(quote), date, category });
  const job = findLiveEvent(vaultDataOf(quote).linkedEventId);
  if (!eventId && job && studioDraft.originOf('eventId') !== 'user')
    studioDraft.set({ eventId: job.id, ...paymentFieldsOf(job) }, 'initial');
}

/** The job that the user has chosen today to update with what is in the studio. */
const confirmed = observable({ jobId: '', day: '' });
holds([together(openedOn.keep, confirmed.keep)], { storedAs: 'job-of-quote' });
studioLoaded.on(() => confirmed.set({ jobId: '', day: '' }));

/**
 * A repeat order begins with the last one or its quote, and the next client's bill with this one's. Neither must replace
 * the sale that is booked. `deleted`: the studio's job, which would be restored. False: don't save.
 */
export function chooseJob(deleted?: CalendarEvent): true | Promise<boolean> {
  const { eventId, vaultId } = studioDraft.get();
  const [job, quote] = [deleted ?? findLiveEvent(eventId), findSavedQuote(vaultId)];
  if (!job || keepsItsMoney(job)) return true;
  const { jobId, day } = confirmed.get();
  const isConfirmed = job.id === jobId && day === today();
  // What was made of the quote just now is corrected, whatever its price and payment became.
  const isSavedHere = studioDraft.originOf('eventId') === 'user';
  const isOthers = isForOther(job, quote);
  const isAgain = !isConfirmed && isOrderedAgain(job, quote);
  const isOld = !isConfirmed && isLeftOpen(job);
  const changes = !isConfirmed && !isSavedHere && quote ? differencesOf(job, quote).filter(Boolean) : [];
  const isOther = !isConfirmed && !isSavedHere && isOtherWork(job);
  const differences = [
    ...(isOthers ? [`${inBrackets(job.client_name!)} 앞으로 등록한 일정입니다.`] : []),
    ...(isAgain || isOld ? ['작업 일자가 지난 일정입니다.'] : []),
    ...(isOther ? ['기존 일정과 품목이 대부분 다릅니다.'] : []),
    ...changes,
  ];
  const isRepeat =
    isOthers || isAgain || (isOld && !isInProgress(job)) || (isOther && job.start_date < today());
  return differences.length ? askWhichJob(job, differences, isRepeat) : true;
}

async function askWhichJob(
  job: CalendarEvent,
  differences: readonly string[],
  isRepeat: boolean,
): Promise<boolean> {
  const { client, date, priced, paymentStatus, loadedPaymentStatus, vaultId } = readStudio();
  const update = { value: 'update', label: '기존 일정 갱신' } as const;
  const another = { value: 'new', label: '새 일정' } as const;
  const answer = await askWhichWay({
    title: '이 견적으로 등록한 일정이 있습니다',
    text: [
      ...differences,
      '',
      `기존 일정: ${job.start_date} · ${formatWon(Number(job.amount) || 0)}`,
      `지금 견적: ${date} · ${formatWon(priced.grandTotal)}`,
    ].join('\n'),
    // A job that is still to come would be billed twice.
    choices: isRepeat ? [update, another] : [another, update],
  });
  if (answer === 'new') {
    const quote = findSavedQuote(vaultId);
    // A repeat order is owed by itself, whatever was paid for the first, and from today unless the user has typed a day.
    const isChosen = paymentStatus !== loadedPaymentStatus || isOffer(job);
    studioDraft.set({
      eventId: '',
      // The first client's quote stays with the first client's job.
      vaultId: quote && clientOf(quote) === client ? vaultId : '',
      paymentStatus: isChosen ? paymentStatus : 'unpaid',
      loadedPaymentStatus: 'none',
    });
    if (date < today()) propose({ date: today() });
  }
  if (answer === 'update') confirmed.set({ jobId: job.id, day: today() });
  return answer !== undefined;
}
