/**
 * The event that is being edited. The modal's fields are bound to this draft, and other features change it
 * with `set` or `autofill` and follow it with `on`. It imports no screen, so anybody may import it.
 */

import { followRenames, renamedTitle, whenRenamed } from '../../books/party/rename';
import { findLedgerRow } from '../../books/rules/ledger/ledgers';
import { replacedDeposit } from '../../books/rules/settlement/replaced-payment';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { observable, pageValues } from '../../core/observable';
import { holds } from '../../core/user/desk';
import { createDraft, type Draft } from '../../ui/forms/draft';
import { type EventForm, newForm } from './form';
import { statusByAmounts } from './ledger-line';

export const EVENT_MODAL = 'event-modal';

export const eventDraft: Draft<EventForm> = createDraft(newForm(''));
/** Read again, the title of a job that isn't stored yet would open an account under the client's former name. */
whenRenamed(
  () => eventDraft.get().client,
  (name) => {
    const { id, title, client } = eventDraft.get();
    if (!id) eventDraft.set({ title: renamedTitle(title, client, name) }, eventDraft.originOf('title'));
  },
);
followRenames(eventDraft, 'client');

/** The user has typed or chosen nothing but these. */
export const areOnlyTyped = (...typed: readonly (keyof EventForm)[]): boolean =>
  (Object.keys(eventDraft.get()) as (keyof EventForm)[]).every(
    (key) => typed.includes(key) || eventDraft.originOf(key) !== 'user',
  );

/** Brings the payment status in line with the amounts. It runs after every change of the draft. */
const updateEventLedgerSummaryUI = command('updateEventLedgerSummaryUI', () => {
  const form = eventDraft.get();
  const paymentStatus = statusByAmounts(form);
  if (paymentStatus !== form.paymentStatus) eventDraft.set({ paymentStatus }, 'amounts');
});
eventDraft.on(({ keys }) => {
  const { amount, paidAmount, paymentStatus } = eventDraft.get();
  // "Paid" without a sum is paid in full. Who deletes the sum, or its words in the title, has received nothing.
  const isTakenBack = keys.includes('paidAmount') && !keys.includes('paymentStatus') && !paidAmount;
  if (isTakenBack && ['paid', 'partial'].includes(paymentStatus))
    eventDraft.set({ paymentStatus: amount > 0 ? 'unpaid' : 'none' }, 'amounts');
  updateEventLedgerSummaryUI();
});

export const paidByVouchers = (id: string) => findLedgerRow(id)?._allocatedByVoucher ?? 0;

/** Rows with prices that nobody has paid anything of may still be a quote. */
export const mayBeOffer = ({ id, amount, paidAmount, quoteItems }: EventForm): boolean =>
  amount > 0 && !paidAmount && quoteItems.some((row) => Number(row.unitPrice)) && !paidByVouchers(id);

/** What "paid" has replaced while the form is open. */
const depositBefore = observable(0);
holds([depositBefore.keep]);
eventDraft.on(({ origin, keys }) => {
  if (origin === 'initial' && keys.includes('id')) depositBefore.set(0);
});

/** The origin of a sum that "paid" has filled in: it follows the price. */
export const PAID_IN_FULL = 'paid-in-full';

export const onEventPaymentStatusChange = command(
  'onEventPaymentStatusChange',
  (paymentStatus: string = eventDraft.get().paymentStatus) => {
    const form = eventDraft.get();
    const { id, amount, paidAmount } = form;
    // Whoever chooses another status after "paid" goes on with the sum that it has filled in.
    if (eventDraft.originOf('paidAmount') === PAID_IN_FULL) eventDraft.set({ paidAmount });
    if (paymentStatus === 'none' && mayBeOffer(form)) eventDraft.set({ paymentStatus: 'offer' });
    else if (paymentStatus === 'paid' && amount > 0) {
      if (form.paymentStatus === 'partial') depositBefore.set(form.paidAmount);
      const received = { paidAmount: Math.max(amount, paidByVouchers(id)) };
      eventDraft.set({ paymentStatus, ...received });
      eventDraft.set(received, PAID_IN_FULL);
    } else if (paymentStatus === 'unpaid' || (paymentStatus === 'billed' && form.paymentStatus === 'paid')) {
      // "Paid" by mistake: the deposit was received all the same.
      const deposit = depositBefore.get() || replacedDeposit(findRow('cal_events', id));
      eventDraft.set({ paymentStatus, paidAmount: form.paymentStatus === 'paid' ? deposit : 0 });
    } else {
      eventDraft.set({ paymentStatus });
      // A purchase that becomes a sale is paid with the price that is still to be typed.
      if (paymentStatus === 'paid') eventDraft.set({ paidAmount }, PAID_IN_FULL);
    }
  },
);

export const addSubtaskQuick = command('addSubtaskQuick', (step: string) => {
  const text = step?.trim();
  if (text) eventDraft.set({ subtasks: [...eventDraft.get().subtasks, { text, done: false }] });
});

pageValues(eventDraft, {
  pendingSubtasks: 'subtasks',
  pendingEventImages: 'images',
  pendingQuoteItems: 'quoteItems',
  pendingQuoteFiles: 'quoteFiles',
  _pendingOcrStatementMeta: 'extraQuoteData',
  _lastEvtQuoteVatMode: 'vatMode',
});
