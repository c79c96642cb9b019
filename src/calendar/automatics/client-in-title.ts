/** Whose job it is by its title: the client of a new job, of a copy, and of a stored one whose title is corrected. */

import { hasOwnMoneyForm } from '../../books/rules/classify';
import { customerIn, openClientIn } from '../../books/titles/smart-title';
import { payeeIn } from '../../books/titles/spending';
import { knownClientIn, visitedClientIn } from '../../books/titles/title-client';
import { hasFinancePermission } from '../../core/user/rights';
import type { EventForm } from '../event-modal/form';
import { openedForm, openings, sourceOfForm } from '../event-modal/open';
import { type Given, isJob, PICKED, withWork } from './given';
import { nameAnswers } from './name-in-title';
import { isOnAccount } from './sums';
import type { Reading } from './title-reading';

/** Whose the name in the title is. */
export const answersInForm = nameAnswers();
openings.on(answersInForm.clear);

/** Whom a title is for, or the name of which nobody has said whose it is. */
function writtenIn(title: string): string {
  const { name, open } = customerIn(title);
  return name || (open?.written ?? '');
}

/**
 * A job is for the same client until its title names another one, known or open. Whom the former title named beside its client
 * is where the work is done, and not who pays; and only where that title named the client can a new name take that place.
 */
function namedInstead(title: string, { title: former, client }: EventForm): string {
  const [before, now] = [customerIn(former), customerIn(title)];
  if (now.open && now.open.written !== before.open?.written) return now.open.written;
  const known = knownClientIn(title);
  if (known) return known === knownClientIn(former) ? client : known;
  return (before.name === client && now.name) || client;
}

/**
 * A picked item takes the place of the words that named the client. Whoever was picked stays until the title names another one; but
 * whom it says to be paid stays beside the customer whose site it names.
 */
function isReplaced({ title, client, quoteItems }: EventForm): boolean {
  if (client && [answersInForm.clientOf(title), payeeIn(title)].includes(client)) return false;
  const named = writtenIn(title);
  return named !== '' && named !== client && !quoteItems.some(({ name }) => name.includes(named));
}

/** Who was chosen, or is the client of the stored or the copied job; empty when the title may say. */
export function chosenClient({ form, opened, source, originOf }: Given): string {
  const { id, title, client } = form;
  const origin = originOf('client');
  if (source && !id && origin !== 'user' && !hasOwnMoneyForm(source)) {
    const named = namedInstead(title, opened);
    return named === openClientIn(title)?.written ? answersInForm.clientOf(title) : named;
  }
  return origin === PICKED && isReplaced(form) ? '' : client.trim();
}

/** With or without a price, the title says whose job it is, unless somebody has chosen or emptied the field. */
export function clientOf(
  { form, opened, source, originOf }: Given,
  { mayRead, title: parse }: Reading,
  chosen: string,
): string {
  const { title, paymentStatus } = form;
  if (originOf('client') === 'user') return form.client;
  if (chosen) return chosen;
  // A stored job keeps the client that it has, or hasn't, until its title is another one.
  const isAsStored = source && title === opened.title;
  if (!mayRead) return isJob(source) && !isAsStored && hasFinancePermission() ? knownClientIn(title) : '';
  if (parse) return parse.vendorName;
  if (paymentStatus === 'expense' && !source) {
    const payee = payeeIn(title);
    // What was bought on account is owed to a shop, named or not, and never to the customer.
    if (payee || isOnAccount(title)) return payee;
  }
  return isAsStored ? '' : visitedClientIn(title) || answersInForm.clientOf(title);
}

/** Whom a stored job's new title names in place of its client. Until the user says who owes it, the question stays. */
export function otherClientInTitle(form: EventForm): string {
  const { id, title, client, otherClient } = withWork(form);
  const [stored, opened] = [sourceOfForm(), openedForm.get()];
  if (!id || !client || client !== opened.client || !stored || hasOwnMoneyForm(stored)) return '';
  const named = namedInstead(title, opened);
  if (named !== client) return named;
  return otherClient !== client && writtenIn(title) === otherClient ? otherClient : '';
}
