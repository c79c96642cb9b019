/** Writes into the event form what follows from what the user has typed there. Nothing else that is automatic writes into it. */

import { isFilledItem } from '../../books/quotes/rows';
import { command } from '../../core/command';
import { eventDraft, PAID_IN_FULL } from '../event-modal/draft';
import { type EventForm, isSameValue, SCHEDULE } from '../event-modal/form';
import {
  applyClientAutoFill,
  clientDetails,
  eventAsOpened,
  openedForm,
  openings,
  sourceOfForm,
} from '../event-modal/open';
import { automaticFields } from './automatic-fields';
import { choices, FILLED, type Given, noteTyped, PICKED, readOnce, withWork } from './given';
import { recognized } from './title-reading';

const FIELDS = [
  ...SCHEDULE,
  ...(['recurrenceDays', 'excludedDates'] as const),
  ...(['category', 'color', 'phone', 'client'] as const),
  ...(['vatMode', 'vatModeBeforeTick', 'userManualVat'] as const),
  ...(['quoteItems', 'amount', 'expenseAmount', 'paidAmount', 'paymentStatus'] as const),
  ...(['paymentMethod', 'taxInvoiceStatus'] as const),
];

/** 'amounts' is the status that `draft.ts` keeps in line. */
const isFilled = (key: keyof EventForm) => [FILLED, 'amounts'].includes(eventDraft.originOf(key));

const pick = (form: EventForm, keys: readonly (keyof EventForm)[]): Partial<EventForm> =>
  Object.fromEntries(keys.map((key) => [key, form[key]]));

function given(): Given {
  const [form, opened] = [eventDraft.get(), openedForm.get()];
  const filled = pick(opened, FIELDS.filter(isFilled));
  // Only the user makes a sale of a purchase, and the amounts then tell what of it is paid.
  const isSaleNow = opened.paymentStatus === 'expense' && form.paymentStatus !== 'expense';
  if (isSaleNow && filled.paymentStatus) filled.paymentStatus = 'none';
  return {
    ...choices.get(),
    form: withWork({ ...form, ...filled }),
    opened: withWork(opened),
    source: eventAsOpened.get() ?? sourceOfForm(),
    rowsIn: form.vatMode,
    read: readOnce(`${form.title}\n${opened.title}`),
    originOf: (key) => (isFilled(key) ? 'initial' : eventDraft.originOf(key)),
  };
}

function write({ form, reading }: ReturnType<typeof automaticFields>): void {
  const [before, opened] = [eventDraft.get(), openedForm.get()];
  const [rowsBy, receivedBy] = [eventDraft.originOf('quoteItems'), eventDraft.originOf('paidAmount')];
  const changed = FIELDS.filter((key) => !isSameValue(form[key], before[key]));
  const asOpened = changed.filter((key) => isSameValue(form[key], opened[key]));
  eventDraft.set(pick(form, changed), FILLED);
  eventDraft.set(pick(form, asOpened), 'initial');
  if (receivedBy === PAID_IN_FULL) eventDraft.set(pick(form, ['paidAmount']), receivedBy);
  // Typed or picked rows in another VAT mode are still the user's.
  const areKept = rowsBy === PICKED ? !reading.title : before.quoteItems.some(isFilledItem);
  if (areKept && [PICKED, 'user'].includes(rowsBy)) eventDraft.set(pick(form, ['quoteItems']), rowsBy);
}

let isWriting = false;

const fillIn = command('runLiveSmartTitleParse', (): void => {
  isWriting = true;
  try {
    const { client, phone } = eventDraft.get();
    const filled = automaticFields(given());
    const { form, reading } = filled;
    write(filled);
    recognized.set(reading);
    if (form.phone !== phone && !form.phone) clientDetails.follow(form.client, ['phone']);
    if (form.client === client) return;
    // With his details comes his business number, which may tell how he is taxed.
    applyClientAutoFill(form.client);
    write(automaticFields(given()));
  } finally {
    isWriting = false;
  }
});

/** The price that the same work had before is only offered: the user takes it over. */
export function takePastPrice(): void {
  const { past } = recognized.get();
  const { title, client } = withWork(eventDraft.get());
  if (past) choices.patch({ taken: { past, title: title.trim(), client } });
  fillIn();
}

/** From these nothing follows, and they are long. */
const NOTES: readonly (keyof EventForm)[] = ['description', 'subtasks', 'newSubtask', 'images', 'quoteFiles'];

export function bindEventAutomatics(): void {
  eventDraft.on(({ keys, origin }) => {
    // A status that follows the amounts comes before the news of their change.
    if (isWriting || ['initial', 'amounts'].includes(origin) || keys.every((key) => NOTES.includes(key)))
      return;
    if (origin === 'user') noteTyped(keys);
    fillIn();
  });
  openings.on(() => fillIn());
}
