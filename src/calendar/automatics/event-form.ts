/**
 * What the event modal fills in by itself: client, rows and amount from the title or from a past job, and the
 * client's VAT mode. Each writes only what is empty or what an automatic wrote, and takes that back again.
 */

import { getQuoteVatBreakdown, priceDocument } from '../../books/documents/totals';
import { DIRECTORY } from '../../books/party/party-details';
import type { Whose } from '../../books/party/whose';
import { QUOTE_TOTAL, rawQuoteTotal } from '../../books/quotes/event-quote';
import { priceInMemo } from '../../books/quotes/memo-amount';
import { isFilledItem, rowsInVatMode } from '../../books/quotes/rows';
import { readVatMode } from '../../books/rules/amounts';
import { getLedgerData, hasOwnMoneyForm, isPricedAtZero, ledgerSideOf } from '../../books/rules/classify';
import { withoutCopyMark } from '../../books/rules/ledger/details';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { provesPayment } from '../../books/rules/settlement/payment';
import { anHourAfter, takeAppointment } from '../../books/titles/appointment';
import { isOfOpenJob } from '../../books/titles/open-job';
import { paperSaidIssued, saysCardSlip } from '../../books/titles/payment-method';
import { namesOffer } from '../../books/titles/priced-parts';
import {
  LEADING_TAGS,
  openClientIn,
  type PricedTitle,
  parseScheduleSmartTitle,
  receivedFor,
} from '../../books/titles/smart-title';
import { isOneDay, payeeIn } from '../../books/titles/spending';
import { knownClientIn, visitedClientIn } from '../../books/titles/title-client';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import type { VatMode } from '../../core/types';
import { holds, keeping } from '../../core/user/desk';
import { hasFinancePermission } from '../../core/user/rights';
import { phoneIn } from '../../korean/codes';
import { findAmounts } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { findVerbs } from '../../korean/verbs';
import { lookupPastSchedulePrice, type PastPriceMatch } from '../../smartinput/history/past-price';
import { PREFERRED_VAT, resolvePreferredQuoteVatModeForClient } from '../../smartinput/history/preferred-vat';
import { type DraftChange, observable } from '../../ui';
import { categoryOfTag, inCategory } from '../event-modal/category';
import { eventDraft } from '../event-modal/draft';
import { type EventForm, SCHEDULE, scheduleOf } from '../event-modal/form';
import {
  applyClientAutoFill,
  clientDetails,
  openEventModal,
  openedForm,
  openings,
  sourceOfForm,
} from '../event-modal/open';
import { rowsOfTitle, sameRows } from './auto-sale';
import { nameAnswers } from './name-in-title';

/** The origins that these automatics give to the draft's fields. */
export const TITLE = 'smart-title';
export const PAST_PRICE = 'past-price';
export const PICKED = 'picked-item';
/** Whom the title named when the user said what its money is. */
export const WITH_MONEY = 'with-money';
const MEMO = 'quote-memo';
const CARD_SLIP = 'card-slip';
const RETURNED = 'returned';
const OFFER = 'offer';
const FROM_TITLE: readonly string[] = [TITLE, PAST_PRICE];

/** What the title was last read as: its own price, else that of a past job. */
export const recognized = observable<{ title?: PricedTitle; past?: PastPriceMatch }>({});

const isFromTitle = (key: keyof EventForm) => FROM_TITLE.includes(eventDraft.originOf(key));
const withVat = (sum: number) => getQuoteVatBreakdown(sum, eventDraft.get().vatMode).grandTotal;

export function quoteGrandTotal(): number {
  const { quoteItems, quoteMemo, vatMode } = eventDraft.get();
  return withVat(rawQuoteTotal(quoteItems, quoteMemo, vatMode));
}

export const canAutoManageQuoteItems = () =>
  eventDraft.originOf('quoteItems') === TITLE || !eventDraft.get().quoteItems.some(isFilledItem);

const priceIn = (title: string) => {
  const parse = parseScheduleSmartTitle(title);
  return parse.hasPrice ? parse.rawSupplySum : 0;
};

/** A follow-up inherits its title with the price of the first job. One that is typed into it later is its own. */
function hasNewTitlePrice(): boolean {
  const price = priceIn(eventDraft.get().title);
  return price > 0 && price !== priceIn(openedForm.get().title);
}

const isCopyByTitle = () => !eventDraft.get().id && Boolean(sourceOfForm()) && isFromTitle('quoteItems');

/** Nothing has been agreed for a copy yet: when its rows and amount are those of its title, they follow a new price. */
function letCopyFollowTitle(): void {
  const { id, title, client, amount, quoteItems, paymentStatus } = eventDraft.get();
  const source = sourceOfForm();
  if (id || !source || !amount || paymentStatus === 'expense' || !hasFinancePermission()) return;
  if (hasOwnMoneyForm(source) || getLedgerData(source).sourceRecord) return;
  const parse = parseScheduleSmartTitle(workIn(title), client);
  const isOfTitle = parse.hasPrice && withVat(parse.rawSupplySum) === amount;
  if (!isOfTitle || !sameRows(quoteItems, rowsOfTitle(parse))) return;
  eventDraft.set({ amount, quoteItems }, TITLE);
  recognized.set({ title: parse });
}

/** What was agreed on in the end for the first job is no price of a copy whose title names one of its own. */
function letRepricedCopyFollowTitle(): void {
  const { amount, quoteItems, paymentStatus } = eventDraft.get();
  const source = sourceOfForm()!;
  const isAsCopied = eventDraft.originOf('amount') === 'initial' && quoteItems.length < 2;
  // An order that was cancelled, or done for free, may be followed by one that is paid.
  const hasPrice = amount > 0 || isPricedAtZero(source);
  if (!hasPrice || !isAsCopied || paymentStatus === 'expense' || !hasFinancePermission()) return;
  if (hasOwnMoneyForm(source) || getLedgerData(source).sourceRecord || !hasNewTitlePrice()) return;
  eventDraft.set({ amount, quoteItems }, TITLE);
}

/** A stored price that is the title's own is corrected with it, as long as nothing was received for it. */
function followCorrectedPrice(): void {
  const { id, title, client, amount } = eventDraft.get();
  const opened = openedForm.get();
  const isAsOpened = amount === opened.amount || eventDraft.originOf('amount') === TITLE;
  const stored = sourceOfForm();
  if (!id || !stored || !amount || !isAsOpened || opened.paidAmount || !hasFinancePermission()) return;
  if (ledgerSideOf(stored) !== 'sales' || hasOwnMoneyForm(stored) || getLedgerData(stored).sourceRecord)
    return;
  const [before, now] = [
    parseScheduleSmartTitle(opened.title, opened.client),
    parseScheduleSmartTitle(workIn(title), client),
  ];
  if (!before.hasPrice || withVat(before.rawSupplySum) !== opened.amount) return;
  eventDraft.set({ amount: now.hasPrice ? withVat(now.rawSupplySum) : opened.amount }, TITLE);
}

/** A stored amount is agreed, and a purchase or a voucher has no price to find. */
function mayReadTitle(): boolean {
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

/** Whether the amount is the quote's total, and was neither typed nor stored. */
function amountFollowsQuote(): boolean {
  const { amount } = eventDraft.get();
  return amount === quoteGrandTotal() && !['user', 'initial'].includes(eventDraft.originOf('amount'));
}

function setVatMode(vatMode: VatMode, origin: string): void {
  const { vatMode: before, quoteItems, amount } = eventDraft.get();
  if (vatMode === before) return;
  const follows = amount > 0 && amountFollowsQuote();
  eventDraft.set({ vatMode, lastVatMode: vatMode, vatIncluded: vatMode === 'exclusive' }, origin);
  if (origin === PREFERRED_VAT) eventDraft.set({ vatModeBeforeTick: before }, origin);
  const rows = rowsInVatMode(quoteItems, vatMode);
  if (rows !== quoteItems) eventDraft.set({ quoteItems: rows }, eventDraft.originOf('quoteItems'));
  const { title } = recognized.get();
  if (follows) eventDraft.set({ amount: quoteGrandTotal() }, eventDraft.originOf('amount'));
  else if (title && amount) eventDraft.autofill(TITLE, { amount: withVat(title.rawSupplySum) });
}

function preferredVatMode() {
  const { client, taxInvoiceStatus, paymentMethod, bizNumber } = eventDraft.get();
  // The price was typed together with the words about its invoice, and says itself whether the VAT is inside.
  const isOfTitle = isFromTitle('taxInvoiceStatus');
  const signals = {
    ...(!isOfTitle && { taxInvoiceStatus }),
    paymentMethod,
    clientBizNo: bizNumber,
  };
  return resolvePreferredQuoteVatModeForClient(client, signals);
}

function syncEvtModalAutoVatForCurrentInputs() {
  const { userManualVat, vatMode, amount, paidAmount } = eventDraft.get();
  if (userManualVat) return;
  if (taken && eventDraft.originOf('amount') === PAST_PRICE)
    return setVatMode(taken.past.vatMode, PAST_PRICE);
  const wanted = preferredVatMode() || (isFromTitle('vatMode') ? openedForm.get().vatMode : vatMode);
  // The rows would come to another total than an amount that was typed, stored or paid in full.
  // "현수막 6만원 완납" is no such sum when the VAT on top was only that of a client who has been corrected.
  const isPaidWithVat = vatMode === 'exclusive' && isFromTitle('paidAmount');
  const isPaid = paidAmount === amount && !isPaidWithVat;
  const isAgreed = isPaid || (!amountFollowsQuote() && !isFromTitle('amount'));
  const isAmountFixed = amount > 0 && quoteGrandTotal() > 0 && isAgreed;
  if (isAmountFixed && (wanted === 'exclusive' || vatMode === 'exclusive')) return;
  setVatMode(wanted, isFromTitle('client') ? TITLE : PREFERRED_VAT);
}

/** "3만워" is 3만원 on its way: the form must not empty itself between two keys. The mark of a copy is no work. */
const workIn = (title: string) => withoutCopyMark(title).replace(/(?<=[\d백천만억])[ㅇ우워]$/, '원');

function readTitle(client: string): ReturnType<typeof recognized.get> {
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

/** The past price that the user took over, and what for. */
let taken: { past: PastPriceMatch; title: string; client: string } | undefined;

/** "간판" at its past price is still that job when the title goes on: "간판 오전 방문". */
function isTakenForThis(): boolean {
  const { title, client } = eventDraft.get();
  return Boolean(taken && title.startsWith(taken.title) && client === taken.client);
}

/** The price that the same work had before is only offered: the user takes it over. */
export function takePastPrice(): void {
  const { past } = recognized.get();
  if (!past) return;
  automatically(() => {
    eventDraft.set({ amount: past.totalAmount }, PAST_PRICE);
    const { title, client } = eventDraft.get();
    taken = { past, title: title.trim(), client };
    syncEvtModalAutoVatForCurrentInputs();
  });
}

/** A VAT mode named in the title is the user's own choice, until he makes another or deletes the words. */
function followVatHint(hint: VatMode | '', earlier: VatMode | ''): void {
  if (hint === earlier) return;
  if (hint || isFromTitle('userManualVat')) eventDraft.set({ userManualVat: Boolean(hint) }, TITLE);
  if (hint) setVatMode(hint, TITLE);
  const { amount, paidAmount, title } = eventDraft.get();
  const isTypedWithoutVat = eventDraft.originOf('amount') === 'user' && amount === priceIn(workIn(title));
  if (hint === 'exclusive' && isTypedWithoutVat && !paidAmount)
    eventDraft.set({ amount: withVat(amount) }, TITLE);
}

/** Whose job it is, the title says with or without a price. */
function clientOfTitle(parse: PricedTitle | undefined): string {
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

function followOtherClient(): void {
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
function nameClientOfSale(): void {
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
function isClientReplaced(): boolean {
  const { title, client, quoteItems } = eventDraft.get();
  if (eventDraft.originOf('client') !== PICKED || !client) return false;
  const named = customerOf(title) || (openClientIn(workIn(title))?.written ?? '');
  return named !== '' && named !== client && !quoteItems.some(({ name }) => name.includes(named));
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

/** Whose the name in the title is. */
export const answersInForm = nameAnswers();
openings.on(answersInForm.clear);

/** The past item that was picked for the title, and whose it was the last time. */
export const pickedItem = observable<{ name: string; client: string } | undefined>(undefined);
openings.on(() => pickedItem.set(undefined));
holds([pickedItem.keep]);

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

command('runLiveSmartTitleParse', () => automatically(() => followTitle(true)));

const totalOfRows = ({ quoteItems: items, vatMode }: EventForm) =>
  priceDocument({ items, vatMode }).grandTotal;

/** The lines of a purchase are what the firm pays. */
function isPurchase(): boolean {
  const { paymentStatus, extraQuoteData } = eventDraft.get();
  const { isPurchaseStatement } = extraQuoteData ?? getLedgerData(sourceOfForm());
  return paymentStatus === 'expense' || Boolean(isPurchaseStatement);
}

/** What the rows came to when they were followed last. */
let followedTotal = 0;

holds([
  recognized.keep,
  keeping(
    () => [taken, followedTotal] as const,
    (values) => {
      [taken, followedTotal] = values;
    },
  ),
]);

/**
 * Only what the amount field shows is booked, so it takes the total of new rows. A stored amount follows the rows too, as
 * long as it was their total and not another one that was agreed on.
 */
function followRows(): void {
  const origin = eventDraft.originOf('amount');
  const opened = openedForm.get();
  const isTheirs =
    origin === 'initial'
      ? opened.amount > 0 && opened.amount === totalOfRows(opened)
      : [TITLE, PICKED, QUOTE_TOTAL, MEMO].includes(origin);
  const amount = totalOfRows(eventDraft.get());
  const isSameTotal = amount === followedTotal;
  followedTotal = amount;
  if (isTheirs && amount > 0) eventDraft.set({ amount }, origin === 'initial' ? QUOTE_TOTAL : origin);
  else if (!opened.amount && !isSameTotal && !isPurchase()) {
    // Without rows, the price is that of the title again.
    const { title } = recognized.get();
    const isOfTitle = !amount && title;
    const price = isOfTitle ? withVat(title.rawSupplySum) : amount;
    eventDraft.autofill(isOfTitle ? TITLE : QUOTE_TOTAL, { amount: price }, [QUOTE_TOTAL]);
  }
}

/** A job that came without an amount, from an import or another program, costs what its rows come to. */
function priceByRows(): void {
  const { amount } = eventDraft.get();
  const stored = sourceOfForm();
  if (amount || !stored || isPurchase() || hasOwnMoneyForm(stored) || isPricedAtZero(stored)) return;
  if (hasFinancePermission()) eventDraft.autofill(QUOTE_TOTAL, { amount: followedTotal });
}

/** Only what the amount field shows is booked, so the price in a quote's memo is written there. */
function followMemo(): void {
  const { quoteItems, quoteMemo, paymentStatus, vatMode } = eventDraft.get();
  if (quoteItems.some(isFilledItem) || paymentStatus === 'expense' || !mayReadTitle()) return;
  eventDraft.autofill(MEMO, { amount: withVat(priceInMemo(quoteMemo, vatMode)) });
}

/** The price of a job that is only to be quoted is an offer, which nobody owes yet, in its rows or memo, or typed. */
function followOffer(): void {
  const { title, amount, paymentStatus } = eventDraft.get();
  const isOfQuote = amount > 0 && [QUOTE_TOTAL, MEMO, 'user'].includes(eventDraft.originOf('amount'));
  const isChosen = eventDraft.originOf('paymentStatus') === 'user';
  if (openedForm.get().amount || isChosen) return;
  if (isOfQuote && paymentStatus === 'unpaid' && namesOffer(title.replace(LEADING_TAGS, '')))
    eventDraft.set({ paymentStatus: 'offer' }, OFFER);
  else if (paymentStatus === 'offer' && !(isOfQuote && namesOffer(title.replace(LEADING_TAGS, ''))))
    eventDraft.set({ paymentStatus: 'unpaid' }, OFFER);
}

/** The card slip proves a sale: with an invoice besides, its VAT would be paid twice. */
function followCard(): void {
  const { title, paymentMethod, paymentStatus, taxInvoiceStatus } = eventDraft.get();
  const isByCard = paymentMethod
    ? paymentMethod === '카드결제'
    : isFromTitle('paidAmount') && saysCardSlip(title);
  const isPaidByCard = isByCard && paymentStatus === 'paid';
  const origin = eventDraft.originOf('taxInvoiceStatus');
  if (isPaidByCard && origin !== 'user' && ['none', 'unissued'].includes(taxInvoiceStatus))
    eventDraft.set({ taxInvoiceStatus: 'card' }, CARD_SLIP);
  else if (!isPaidByCard && origin === CARD_SLIP)
    eventDraft.set({ taxInvoiceStatus: openedForm.get().taxInvoiceStatus }, 'initial');
}

/** A payment that was called off, "카드 취소", takes its slip along: a transfer afterwards needs an invoice. */
function followReturnedPayment(): void {
  const { paymentStatus, taxInvoiceStatus } = eventDraft.get();
  const opened = openedForm.get();
  const isByUser = (['paidAmount', 'paymentStatus'] as const).some(
    (key) => eventDraft.originOf(key) === 'user',
  );
  const isReturned = isByUser && opened.paidAmount > 0 && paymentStatus === 'unpaid';
  const origin = eventDraft.originOf('taxInvoiceStatus');
  if (isReturned && origin === 'initial' && provesPayment(taxInvoiceStatus))
    eventDraft.set({ taxInvoiceStatus: 'none' }, RETURNED);
  else if (!isReturned && origin === RETURNED)
    eventDraft.set({ taxInvoiceStatus: opened.taxInvoiceStatus }, 'initial');
}

/** "계산서 발행 완료" or "현금영수증 발행함" that is typed into the title of a sale. A copy has no invoice yet. */
function followInvoice(): void {
  const { title, amount, paymentStatus, taxInvoiceStatus } = eventDraft.get();
  const opened = openedForm.get();
  const [before, paper] = [opened.title, title].map((said) =>
    paperSaidIssued(said, paymentStatus === 'paid'),
  );
  const isIssued = paper && paper !== before && amount > 0 && paymentStatus !== 'expense';
  const origin = eventDraft.originOf('taxInvoiceStatus');
  if (isIssued && origin !== 'user' && ['none', 'unissued'].includes(taxInvoiceStatus))
    eventDraft.set({ taxInvoiceStatus: paper }, TITLE);
  else if (!isIssued && origin === TITLE)
    eventDraft.set({ taxInvoiceStatus: opened.taxInvoiceStatus }, 'initial');
}

/** "카드결제 완료" and a cash receipt say of the whole price that it came in, unless somebody typed what did. */
function followProofOfPayment(): void {
  const { amount, paidAmount, paymentStatus, taxInvoiceStatus } = eventDraft.get();
  const isSaid = provesPayment(taxInvoiceStatus) && eventDraft.originOf('taxInvoiceStatus') === 'user';
  const origin = eventDraft.originOf('paidAmount');
  const isPaidByIt = origin === CARD_SLIP || (!paidAmount && origin !== 'user');
  if (isSaid && isPaidByIt && paymentStatus !== 'expense') eventDraft.set({ paidAmount: amount }, CARD_SLIP);
  else if (!isSaid && origin === CARD_SLIP) eventDraft.set({ paidAmount: 0 }, 'initial');
  else return;
  // A cash receipt is also written for a transfer.
  eventDraft.autofill(CARD_SLIP, { paymentMethod: taxInvoiceStatus === 'card' ? '카드결제' : '' });
}

const VAT_SIGNALS = ['taxInvoiceStatus', 'paymentMethod', 'bizNumber'] as const;

/** A tag that is typed says the same as one that is clicked. */
function followTag(): void {
  const form = eventDraft.get();
  const category = categoryOfTag(form.title);
  const isNew = category !== categoryOfTag(openedForm.get().title);
  if (category && isNew && eventDraft.originOf('category') !== 'user')
    eventDraft.set(inCategory(category, form), TITLE);
}

/**
 * Who adds "입금" to the title of a stored job, or of a copy, has been paid. What it said when it was opened is in the books
 * already, or was taken back there; and of a job that has a payment, only the words for the whole price are clear.
 */
function followReceivedOfStored(): void {
  const { title, client, amount, paidAmount, paymentStatus, startDate } = eventDraft.get();
  const [opened, stored] = [openedForm.get(), sourceOfForm()!];
  if (paymentStatus === 'expense' || ledgerSideOf(stored) === 'purchase') return;
  if (hasOwnMoneyForm(stored) || getLedgerData(stored).sourceRecord) return;
  const receivedBy = (text: string, amount: number) => {
    const parse = parseScheduleSmartTitle(workIn(text), client);
    if (!parse.hasPrice || ![parse.rawSupplySum, withVat(parse.rawSupplySum)].includes(amount))
      return { sum: 0 };
    return { sum: receivedFor(parse, amount, startDate), isMeansAlone: parse.isMeansAlone };
  };
  const [was, is] = [receivedBy(opened.title, opened.amount), receivedBy(title, amount)];
  // "15만원 현금" was the plan, and "15만원 현금 받음" is news.
  const [before, now] = [was.isMeansAlone && !is.isMeansAlone ? 0 : was.sum, is.sum];
  const isNew = !before && !opened.paidAmount;
  const isRest = now === amount && (!opened.amount || before < opened.amount);
  const isNews = title !== opened.title && now > 0 && (isNew || isRest);
  const received = isNews ? now : opened.paidAmount;
  if (received !== paidAmount && (isNews || isFromTitle('paidAmount')))
    eventDraft.set({ paidAmount: received }, TITLE);
}

/** "현수막 6만원 현금 완납" says what has come in, as long as nobody has typed another sum. */
function followReceived(): void {
  const { amount, startDate } = eventDraft.get();
  const { title: parse } = recognized.get();
  const isChosen = (['paidAmount', 'paymentStatus'] as const).some(
    (key) => eventDraft.originOf(key) === 'user',
  );
  if (isChosen || !hasFinancePermission()) return;
  if (sourceOfForm()) followReceivedOfStored();
  else eventDraft.autofill(TITLE, { paidAmount: parse ? receivedFor(parse, amount, startDate) : 0 });
}

/** "시트 20만원 외상" was bought on account. "외상값 20만원" and "외상 20만원 송금" pay for an earlier purchase. */
const isOnAccount = (title: string) =>
  /외상(?![값대금])/.test(title) && !findVerbs(title).some(({ verb }) => verb === 'pay');

/** The one sum that a title names, with its VAT. What goes back to the shop is no cost. */
function costIn(title: string): number {
  if (findVerbs(title).some(({ verb }) => verb === 'refund')) return 0;
  const [sum, other] = findAmounts(title).filter(({ isBare }) => !isBare);
  if (!sum || other || (sum.per && !isOneDay(title, sum))) return 0;
  if (!['total', 'cost', undefined].includes(sum.role) && !(sum.role === 'balance' && isOnAccount(title)))
    return 0;
  const isNet = findVat(title).some(({ mode }) => mode === 'exclusive');
  return getQuoteVatBreakdown(sum.value, isNet ? 'exclusive' : 'inclusive').grandTotal;
}

/** Of "합판 57만원", marked as an expense, the price is what the firm pays. */
function followCost(): void {
  const { title, amount, paymentStatus } = eventDraft.get();
  const stored = sourceOfForm();
  // A visit without any money may turn out to be a purchase only now.
  const isNewHere = !stored || (!ledgerSideOf(stored) && !hasOwnMoneyForm(stored));
  if (!isNewHere || !hasFinancePermission()) return;
  const isCost = paymentStatus === 'expense' && !amount;
  eventDraft.autofill(TITLE, { expenseAmount: isCost ? costIn(workIn(title)) : 0 });
}

/** The number in the title is that of the site, whatever the client's own is. */
function followPhone(): void {
  const phone = phoneIn(eventDraft.get().title);
  const isNew = phone !== phoneIn(openedForm.get().title);
  if (phone && isNew) eventDraft.autofill(TITLE, { phone }, [DIRECTORY]);
  else if (isFromTitle('phone')) {
    eventDraft.set({ phone: openedForm.get().phone }, 'initial');
    clientDetails.follow(eventDraft.get().client, ['phone']);
  }
}

/**
 * "카페 실측 오전 10시" is at ten, as long as nobody has chosen a time. Another day is only offered, and so are hours from one to
 * another, which may be what a sign says.
 */
function followTime(): void {
  const form = eventDraft.get();
  const opened = openedForm.get();
  if (form.id || SCHEDULE.some((key) => eventDraft.originOf(key) === 'user')) return;
  const { day, time } = takeAppointment(form.title.replace(LEADING_TAGS, ''));
  const isOnDay = !day || (day.from === form.startDate && day.to === form.endDate);
  const isNamed =
    time !== undefined && time.to === anHourAfter(time.from) && isOnDay && form.title !== opened.title;
  if (isNamed || isFromTitle('startTime')) {
    const { startTime, endTime, allDay } = isNamed ? scheduleOf({ title: '', time }, form) : opened;
    eventDraft.set({ startTime, endTime, allDay }, TITLE);
  }
}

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

function applyPreferenceOnOpening() {
  const { amount, vatMode } = eventDraft.get();
  const stored = sourceOfForm();
  if (!stored) return syncEvtModalAutoVatForCurrentInputs();
  const isGross = readVatMode(getLedgerData(stored).taxMode) === 'inclusive';
  // The figures in the books are settled: no preference may add to them, on screen or on paper.
  if (isGross || (amount !== 0 && quoteGrandTotal() > 0))
    eventDraft.set({ userManualVat: true }, PREFERRED_VAT);
  else if (vatMode !== 'none' && preferredVatMode() === 'exclusive') setVatMode('exclusive', PREFERRED_VAT);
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
    followedTotal = totalOfRows(followed);
    recognized.set({});
    letCopyFollowTitle();
    priceByRows();
  });
  afterOpening('auto-vat', applyPreferenceOnOpening);
  afterOpening('smart-title', () => followTitle(true));
}
