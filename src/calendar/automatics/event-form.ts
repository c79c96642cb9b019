/**
 * What the event modal fills in by itself, and in which order: each file beside this one follows one subject. Each writes only
 * what is empty or what an automatic wrote, and takes that back again.
 */

import { command } from '../../core/command';
import type { DraftChange } from '../../ui';
import { eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { applyClientAutoFill, openEventModal, openedForm, sourceOfForm } from '../event-modal/open';
import { rowsOfTitle } from './auto-sale';
import {
  answersInForm,
  clientOfTitle,
  followOtherClient,
  isClientReplaced,
  nameClientOfSale,
} from './client-in-title';
import { followCost } from './cost-in-title';
import {
  followCard,
  followInvoice,
  followProofOfPayment,
  followReceived,
  followReturnedPayment,
} from './payment-and-invoice';
import {
  followCorrectedPrice,
  followMemo,
  followOffer,
  followRows,
  letCopyFollowTitle,
  letRepricedCopyFollowTitle,
  priceByRows,
  startFollowingRows,
} from './rows-and-amount';
import { followPhone, followTag, followTime } from './time-phone-and-tag';
import {
  canAutoManageQuoteItems,
  FROM_TITLE,
  isCopyByTitle,
  isFromTitle,
  isTakenForThis,
  mayReadTitle,
  PAST_PRICE,
  PICKED,
  readTitle,
  recognized,
  TITLE,
  takenPrice,
  WITH_MONEY,
  withVat,
  workIn,
} from './title-reading';
import {
  applyPreferenceOnOpening,
  followVatHint,
  syncEvtModalAutoVatForCurrentInputs,
  VAT_SIGNALS,
} from './vat-mode';

let isWriting = false;

/** The automatics follow the user and other features, never each other. */
function automatically(write: () => void): void {
  if (isWriting) return;
  isWriting = true;
  try {
    write();
  } finally {
    isWriting = false;
  }
}

/** The price that the same work had before is only offered: the user takes it over. */
export function takePastPrice(): void {
  const { past } = recognized.get();
  if (!past) return;
  automatically(() => {
    eventDraft.set({ amount: past.totalAmount }, PAST_PRICE);
    const { title, client } = eventDraft.get();
    takenPrice.set({ past, title: title.trim(), client });
    syncEvtModalAutoVatForCurrentInputs();
  });
}

/** `mayNameClient` is false while the user edits the client: a field that he has just emptied stays empty. */
function followTitle(mayNameClient: boolean): void {
  const isUnsavedCopy = !eventDraft.get().id && Boolean(sourceOfForm());
  if (isUnsavedCopy && mayNameClient) {
    followOtherClient();
    letRepricedCopyFollowTitle();
  }
  if (!mayReadTitle()) {
    if (!isUnsavedCopy && mayNameClient) nameClientOfSale();
    return;
  }
  const isCopy = isCopyByTitle();
  const { title: typed, client: named } = eventDraft.get();
  const isOfOtherMoney = eventDraft.originOf('client') === WITH_MONEY && !typed.includes(named);
  const isFollowing = (isFromTitle('client') || isClientReplaced()) && !isUnsavedCopy;
  const chosenClient = isFollowing || isOfOtherMoney ? '' : named.trim();
  const before = recognized.get();
  const { title, past } = readTitle(chosenClient || answersInForm.clientOf(workIn(eventDraft.get().title)));
  // Without a price in its new title, a copy costs what the first job did.
  if (isCopy && !title) {
    recognized.set({});
    return;
  }
  const client = clientOfTitle(title);
  // Who has emptied the field knows better than the title.
  const isOpen = mayNameClient && !chosenClient && eventDraft.originOf('client') !== 'user';
  if (isOpen && client !== eventDraft.get().client) {
    eventDraft.set({ client }, TITLE);
    applyClientAutoFill(client);
  }
  const wasPastPrice = eventDraft.originOf('amount') === PAST_PRICE && !isTakenForThis();
  if (!title && !past && !before.title && !before.past && !wasPastPrice) return;
  recognized.set({ title, past });

  if ((title || before.title) && canAutoManageQuoteItems())
    eventDraft.set({ quoteItems: title ? rowsOfTitle(title) : [] }, TITLE);
  // Only a new price is written: a corrected letter must not undo what rows or chips have added since.
  if (title?.rawSupplySum !== before.title?.rawSupplySum || wasPastPrice) {
    const amount = title ? withVat(title.rawSupplySum) : 0;
    eventDraft.autofill(TITLE, { amount }, title ? [...FROM_TITLE, PICKED] : FROM_TITLE);
    // The price has left the title, and the rows that the user has added still have theirs.
    if (!title) followRows();
    if (!eventDraft.get().amount) eventDraft.autofill('amounts', { paymentStatus: 'none' });
  }
  followVatHint(title?.vatHint ?? '', before.title?.vatHint ?? '');
  syncEvtModalAutoVatForCurrentInputs();
}

command('runLiveSmartTitleParse', () => automatically(() => followTitle(true)));

function followDraft({ keys, origin }: DraftChange<EventForm>): void {
  if (keys.includes('title')) {
    followPhone();
    followTag();
    followTime();
    followTitle(true);
    followCorrectedPrice();
  } else if (keys.includes('paymentStatus')) followTitle(true);
  else if (keys.includes('amount') && origin === 'user') followTitle(false);
  if (keys.includes('title') || keys.includes('paymentStatus')) followCost();
  if (VAT_SIGNALS.some((key) => keys.includes(key))) syncEvtModalAutoVatForCurrentInputs();
  if (keys.includes('quoteItems')) followRows();
  if (keys.includes('quoteMemo')) followMemo();
  if (!keys.includes('paidAmount') && !keys.includes('paymentStatus')) followReceived();
  if (['title', 'paymentMethod', 'paymentStatus'].some((key) => keys.includes(key as keyof EventForm)))
    followCard();
  if (['title', 'amount', 'paymentStatus'].some((key) => keys.includes(key as keyof EventForm)))
    followInvoice();
  if (keys.includes('paymentStatus')) followReturnedPayment();
  if (keys.includes('taxInvoiceStatus') || keys.includes('amount')) followProofOfPayment();
  followOffer();
}

export function bindEventAutomatics(): void {
  let followed = openedForm.get();
  eventDraft.on((change) => {
    // While the modal is being opened, the draft is filled from the store.
    if (followed === openedForm.get()) automatically(() => followDraft(change));
  });
  applyClientAutoFill.wrap('auto-price', (fill, client) => {
    fill(client);
    automatically(() => {
      followTitle(false);
      syncEvtModalAutoVatForCurrentInputs();
      followReceived();
    });
  });
  const afterOpening = (name: string, step: () => void) =>
    openEventModal.wrap(name, (open, ...args) => {
      const earlier = openedForm.get();
      open(...args);
      if (openedForm.get() !== earlier) automatically(step);
    });
  afterOpening('auto-price', () => {
    followed = openedForm.get();
    startFollowingRows(followed);
    recognized.set({});
    letCopyFollowTitle();
    priceByRows();
  });
  afterOpening('auto-vat', applyPreferenceOnOpening);
  afterOpening('smart-title', () => followTitle(true));
}
