/** What the event form fills in by itself. */

import { DIRECTORY } from '../../books/party/party-details';
import { rowsInVatMode } from '../../books/quotes/rows';
import { phoneIn } from '../../korean/codes';
import { categoryOfTag, inCategory } from '../event-modal/category';
import type { EventForm } from '../event-modal/form';
import { answersInForm, chosenClient, clientOf } from './client-in-title';
import type { Given } from './given';
import { paymentOf } from './payment';
import { whenOf } from './schedule';
import { costOf, priceOf, rowsOf } from './sums';
import { type Reading, readTitle } from './title-reading';
import { vatOf } from './vat-mode';

/** A tag that is typed says the same as one that is clicked. */
function kindOf({ form, opened, originOf }: Given): Partial<EventForm> {
  const category = categoryOfTag(form.title);
  const isNew = category !== categoryOfTag(opened.title) && originOf('category') !== 'user';
  return category && isNew ? inCategory(category, form) : {};
}

/** The number in the title is that of the site, whatever the client's own is, and never that of whom the firm pays. */
function phoneOf({ form, opened, originOf }: Given): Partial<EventForm> {
  if (form.paymentStatus === 'expense') return {};
  const phone = phoneIn(form.title);
  const isNew = phone !== phoneIn(opened.title);
  return phone && isNew && (!form.phone.trim() || originOf('phone') === DIRECTORY) ? { phone } : {};
}

/**
 * The whole form, from what the user has typed and chosen there. It depends on nothing that it filled in before, so a title
 * that is typed letter by letter, or corrected, gives the same as one that is pasted.
 */
export function automaticFields(given: Given): { form: EventForm; reading: Reading } {
  const chosen = chosenClient(given);
  const reading = readTitle(given, chosen || answersInForm.clientOf(given.form.title));
  let form = { ...given.form, ...kindOf(given), ...whenOf(given), ...phoneOf(given) };
  form = { ...form, client: clientOf(given, reading, chosen), quoteItems: rowsOf(given, reading) };
  form = { ...form, ...vatOf(form, given, reading) };
  if (form.vatMode !== given.rowsIn) form.quoteItems = rowsInVatMode(form.quoteItems, form.vatMode);
  form.amount = priceOf(form, given, reading);
  form.expenseAmount = costOf(form, given);
  return { form: paymentOf(form, given, reading), reading };
}
