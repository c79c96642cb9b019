/** Whose job it is by its title: the client of a new job, of a copy, and of a stored one whose title is corrected. */

import type { Whose } from '../../books/party/whose';
import { hasOwnMoneyForm, ledgerSideOf } from '../../books/rules/classify';
import { openClientIn, type PricedTitle, parseScheduleSmartTitle } from '../../books/titles/smart-title';
import { payeeIn } from '../../books/titles/spending';
import { knownClientIn, visitedClientIn } from '../../books/titles/title-client';
import { hasFinancePermission } from '../../core/user/rights';
import { eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { applyClientAutoFill, openedForm, openings, sourceOfForm } from '../event-modal/open';
import { isOnAccount } from './cost-in-title';
import { nameAnswers } from './name-in-title';
import { isFromTitle, PICKED, TITLE, workIn } from './title-reading';

/** Whose the name in the title is. */
export const answersInForm = nameAnswers();
openings.on(answersInForm.clear);

/** Whose job it is, the title says with or without a price. */
export function clientOfTitle(parse: PricedTitle | undefined): string {
  const { title, client, paymentStatus } = eventDraft.get();
  if (parse) return parse.vendorName;
  if (paymentStatus === 'expense' && !sourceOfForm()) {
    const payee = payeeIn(workIn(title));
    // What was bought on account is owed to a shop, named or not, and never to the customer.
    if (payee || isOnAccount(title)) return payee;
  }
  // A stored job keeps the client that it has, or hasn't, until its title is another one.
  if (sourceOfForm() && title === openedForm.get().title) return client;
  return visitedClientIn(workIn(title)) || answersInForm.clientOf(workIn(title));
}

/** Whom a title is for, who may be new. */
function customerOf(title: string): string {
  const parse = parseScheduleSmartTitle(workIn(title));
  return parse.hasPrice ? parse.vendorName : visitedClientIn(workIn(title));
}

/**
 * A job is for the same client until its title names another one. Whom the former title named beside its client is where the
 * work is done, and not who pays; and only where that title named the client can a new name take that place.
 */
function clientOfNewTitle(title: string): string {
  const { title: former, client } = openedForm.get();
  const known = knownClientIn(title);
  if (known) return known === knownClientIn(former) ? client : known;
  return (customerOf(former) === client && customerOf(title)) || client;
}

/** A name that the title didn't have, and of which nobody has said whose it is. */
function newOpenName(title: string): Whose | undefined {
  const open = openClientIn(workIn(title));
  return open?.written === openClientIn(openedForm.get().title)?.written ? undefined : open;
}

export function followOtherClient(): void {
  const { title, client } = eventDraft.get();
  const source = sourceOfForm()!;
  if (eventDraft.originOf('client') === 'user' || hasOwnMoneyForm(source)) return;
  const named = newOpenName(title) ? answersInForm.clientOf(workIn(title)) : clientOfNewTitle(title);
  if (named === client) return;
  eventDraft.set({ client: named }, TITLE);
  applyClientAutoFill(named);
}

/**
 * Whom the corrected title of a stored job names in place of its client. Only the user can say who owes it now, and until
 * then the question stays with the job.
 */
export function otherClientInTitle({ id, title, client, otherClient }: EventForm): string {
  const stored = sourceOfForm();
  if (!id || !client || client !== openedForm.get().client || !stored || hasOwnMoneyForm(stored)) return '';
  const named = newOpenName(title)?.written ?? clientOfNewTitle(title);
  if (named !== client) return named;
  const written = customerOf(title) || openClientIn(workIn(title))?.written;
  return otherClient !== client && written === otherClient ? otherClient : '';
}

/** A sale that was booked for nobody gets the client whom its corrected title names. */
export function nameClientOfSale(): void {
  const { title, client } = eventDraft.get();
  const stored = sourceOfForm();
  const isOpen = isFromTitle('client') || (!client && eventDraft.originOf('client') !== 'user');
  if (!isOpen || title === openedForm.get().title || !hasFinancePermission()) return;
  if (ledgerSideOf(stored) !== 'sales' || hasOwnMoneyForm(stored!)) return;
  const named = knownClientIn(title);
  eventDraft.set({ client: named }, TITLE);
  applyClientAutoFill(named);
}

/** A picked item takes the place of the words that named the client, who stays until the title names another one. */
export function isClientReplaced(): boolean {
  const { title, client, quoteItems } = eventDraft.get();
  if (eventDraft.originOf('client') !== PICKED || !client) return false;
  const named = customerOf(title) || (openClientIn(workIn(title))?.written ?? '');
  return named !== '' && named !== client && !quoteItems.some(({ name }) => name.includes(named));
}
