/** What the title of the event form is read as, and when it may be read. */

import { isFilledItem } from '../../books/quotes/rows';
import { getLedgerData, isMoneyUnsaid, isPricedAtZero, ledgerSideOf } from '../../books/rules/classify';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { isOfOpenJob } from '../../books/titles/open-job';
import { rowsOfTitle, sameRows } from '../../books/titles/sale-of-title';
import type { PricedTitle } from '../../books/titles/smart-title';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { holds } from '../../core/user/desk';
import { hasFinancePermission } from '../../core/user/rights';
import { lookupPastSchedulePrice, type PastPriceMatch } from '../../smartinput/history/past-price';
import { observable } from '../../ui';
import type { EventForm } from '../event-modal/form';
import { figuresOf, type Given, isJob, leftOutOf, PICKED, pricedIn, withVat } from './given';

/** The title's own price, else that of the same work before, which is only offered. */
export interface Reading {
  /** A stored amount is agreed, whatever its title comes to say. */
  mayRead?: boolean;
  title?: PricedTitle;
  past?: PastPriceMatch;
}

/** What the title was last read as. */
export const recognized = observable<Reading>({});
holds([recognized.keep]);

/** A follow-up inherits its title with the price of the first job. One that is typed into it later is its own. */
function hasNewPrice(given: Given): boolean {
  const { price } = pricedIn(given.form, given);
  return price > 0 && price !== pricedIn(given.opened, given).price;
}

/**
 * Nothing has been agreed for a copy yet: when its rows and amount are those of its title, they follow it. What was agreed
 * on in the end for the first job is no price of a copy whose title names one of its own.
 */
export function isCopyByTitle(given: Given): boolean {
  const { form, opened, source, originOf } = given;
  if (form.id || !isJob(source) || !hasFinancePermission()) return false;
  if (originOf('quoteItems') !== 'initial' && form.quoteItems.some(isFilledItem)) return false;
  const parse = given.read(opened.title, opened.client);
  const isOfTitle = parse.hasPrice && withVat(parse.rawSupplySum, opened) === opened.amount;
  if (isOfTitle && sameRows(opened.quoteItems, rowsOfTitle(parse))) return true;
  // An order that was cancelled, or done for free, may be followed by one that is paid.
  const hadPrice = opened.amount > 0 || isPricedAtZero(source);
  return hadPrice && originOf('amount') === 'initial' && opened.quoteItems.length < 2 && hasNewPrice(given);
}

/** A stored amount is agreed, and a purchase or a voucher has no price to find. */
function mayReadTitle(given: Given): boolean {
  const { source } = given;
  if (!source || isCopyByTitle(given)) return true;
  if (getLedgerData(source).isFollowOn && !hasNewPrice(given)) return false;
  // A deposit alone is in the books before there is a price, and an offer is in none.
  const hasPrice = isPricedAtZero(source) || (source.amount && ledgerSideOf(source));
  return isJob(source) && !hasPrice && hasFinancePermission();
}

/** Whether the rows are the title's to write: nobody has typed one, and those of a copy are of its former title. */
export const followsTitle = (given: Given): boolean =>
  given.originOf('quoteItems') === PICKED ||
  !given.form.quoteItems.some(isFilledItem) ||
  isCopyByTitle(given);

/** Another visit for a job that isn't done is no second sale. */
function isOpenJob(id: string): boolean {
  const job = findRow('cal_events', id);
  return Boolean(job && !job.is_done && getEventLedgerNums(job).status !== 'paid');
}

/** Once a payment is booked, its client owes nothing, and "철거 끝 90만 받음" reads like a new sale. */
const isPaidElsewhere = ({ form: { title }, opened, ...made }: Given) =>
  leftOutOf(title, opened, made)?.amount === 0;

/** It was stored by somebody who books nothing, or without an answer: "폐기물차 25만원 나옴" may as well be a cost. */
export const isPriceUnsaid = ({ title }: EventForm, opened: EventForm, stored: CalendarEvent | undefined) =>
  stored !== undefined && isMoneyUnsaid(stored) && figuresOf(title) === figuresOf(opened.title);

export function readTitle(given: Given, client: string): Reading {
  const { form, opened, source } = given;
  const { id, title, amount, quoteMemo, paymentStatus } = form;
  const mayRead = mayReadTitle(given);
  const isSpent = paymentStatus === 'expense' && !isCopyByTitle(given);
  if (!mayRead || isSpent || isPaidElsewhere(given)) return { mayRead };
  const parse = given.read(title, client);
  // With an amount that was typed, it is a job of its own.
  const isOfThisJob = amount > 0 && given.originOf('amount') === 'user';
  if (parse.hasPrice) {
    const isToBeSaid = !isOfThisJob && (isOfOpenJob(parse) || isPriceUnsaid(form, opened, source));
    return isToBeSaid ? { mayRead } : { mayRead, title: parse };
  }
  const isUnpriced = !id && followsTitle(given) && !quoteMemo.trim();
  const past = isUnpriced && hasFinancePermission() ? lookupPastSchedulePrice(title, client) : undefined;
  return past && !isOpenJob(past.sourceId) ? { mayRead, past } : { mayRead };
}
