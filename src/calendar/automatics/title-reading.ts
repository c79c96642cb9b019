/** What the title of the event form was last read as, when it may be read, and the origins that fields get from it. */

import { getQuoteVatBreakdown } from '../../books/documents/totals';
import { rawQuoteTotal } from '../../books/quotes/event-quote';
import { isFilledItem } from '../../books/quotes/rows';
import { getLedgerData, hasOwnMoneyForm, isPricedAtZero, ledgerSideOf } from '../../books/rules/classify';
import { withoutCopyMark } from '../../books/rules/ledger/details';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { isOfOpenJob } from '../../books/titles/open-job';
import { type PricedTitle, parseScheduleSmartTitle } from '../../books/titles/smart-title';
import { findRow } from '../../core/data/rows';
import { holds } from '../../core/user/desk';
import { hasFinancePermission } from '../../core/user/rights';
import { lookupPastSchedulePrice, type PastPriceMatch } from '../../smartinput/history/past-price';
import { observable } from '../../ui';
import { eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { openedForm, openings, sourceOfForm } from '../event-modal/open';

/** The origins that these automatics give to the draft's fields. */
export const TITLE = 'smart-title';
export const PAST_PRICE = 'past-price';
export const PICKED = 'picked-item';
/** Whom the title named when the user said what its money is. */
export const WITH_MONEY = 'with-money';
export const FROM_TITLE: readonly string[] = [TITLE, PAST_PRICE];

export const isFromTitle = (key: keyof EventForm) => FROM_TITLE.includes(eventDraft.originOf(key));

/** What the title was last read as: its own price, else that of a past job. */
export const recognized = observable<{ title?: PricedTitle; past?: PastPriceMatch }>({});

/** The past price that the user took over, and what for. */
export const takenPrice = observable<{ past: PastPriceMatch; title: string; client: string } | undefined>(
  undefined,
);

/** "간판" at its past price is still that job when the title goes on: "간판 오전 방문". */
export function isTakenForThis(): boolean {
  const { title, client } = eventDraft.get();
  const taken = takenPrice.get();
  return Boolean(taken && title.startsWith(taken.title) && client === taken.client);
}

/** The past item that was picked for the title, and whose it was the last time. */
export const pickedItem = observable<{ name: string; client: string } | undefined>(undefined);
openings.on(() => pickedItem.set(undefined));

holds([recognized.keep, takenPrice.keep, pickedItem.keep]);

export const withVat = (sum: number) => getQuoteVatBreakdown(sum, eventDraft.get().vatMode).grandTotal;

export function quoteGrandTotal(): number {
  const { quoteItems, quoteMemo, vatMode } = eventDraft.get();
  return withVat(rawQuoteTotal(quoteItems, quoteMemo, vatMode));
}

export const canAutoManageQuoteItems = () =>
  eventDraft.originOf('quoteItems') === TITLE || !eventDraft.get().quoteItems.some(isFilledItem);

/** "3만워" is 3만원 on its way: the form must not empty itself between two keys. The mark of a copy is no work. */
export const workIn = (title: string) => withoutCopyMark(title).replace(/(?<=[\d백천만억])[ㅇ우워]$/, '원');

export const priceIn = (title: string) => {
  const parse = parseScheduleSmartTitle(title);
  return parse.hasPrice ? parse.rawSupplySum : 0;
};

/** A follow-up inherits its title with the price of the first job. One that is typed into it later is its own. */
export function hasNewTitlePrice(): boolean {
  const price = priceIn(eventDraft.get().title);
  return price > 0 && price !== priceIn(openedForm.get().title);
}

export const isCopyByTitle = () =>
  !eventDraft.get().id && Boolean(sourceOfForm()) && isFromTitle('quoteItems');

/** A stored amount is agreed, and a purchase or a voucher has no price to find. */
export function mayReadTitle(): boolean {
  const { extraQuoteData } = eventDraft.get();
  const stored = sourceOfForm();
  if (extraQuoteData?.isPurchaseStatement) return false;
  if (!stored || isCopyByTitle()) return true;
  if (getLedgerData(stored).isFollowOn && !hasNewTitlePrice()) return false;
  // A cost or a deposit alone is in the books before there is a price.
  const hasNoPrice = ledgerSideOf(stored) === 'sales' && !stored.amount && !isPricedAtZero(stored);
  const isInBooks =
    (ledgerSideOf(stored) && !hasNoPrice) || hasOwnMoneyForm(stored) || getLedgerData(stored).sourceRecord;
  return !isInBooks && hasFinancePermission();
}

export function readTitle(client: string): ReturnType<typeof recognized.get> {
  const { id, title, amount, quoteMemo, paymentStatus } = eventDraft.get();
  if (paymentStatus === 'expense') return {};
  const parse = parseScheduleSmartTitle(workIn(title), client);
  // With an amount that was typed, it is a job of its own.
  const isOfThisJob = amount > 0 && eventDraft.originOf('amount') === 'user';
  if (parse.hasPrice) return !isOfThisJob && isOfOpenJob(parse) ? {} : { title: parse };
  const isUnpriced = (!amount || isFromTitle('amount')) && canAutoManageQuoteItems() && !quoteMemo.trim();
  const past =
    !id && isUnpriced && hasFinancePermission() ? lookupPastSchedulePrice(title, client) : undefined;
  return past && !isOpenJob(past.sourceId) ? { past } : {};
}

/** Another visit for a job that isn't done is no second sale. */
function isOpenJob(id: string): boolean {
  const job = findRow('cal_events', id);
  return Boolean(job && !job.is_done && getEventLedgerNums(job).status !== 'paid');
}
