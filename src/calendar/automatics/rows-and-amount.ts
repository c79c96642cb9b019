/** The amount follows the quote's rows and memo, and that of a copy or a stored job the new price in its title. */

import { priceDocument } from '../../books/documents/totals';
import { QUOTE_TOTAL } from '../../books/quotes/event-quote';
import { priceInMemo } from '../../books/quotes/memo-amount';
import { isFilledItem } from '../../books/quotes/rows';
import { getLedgerData, hasOwnMoneyForm, isPricedAtZero, ledgerSideOf } from '../../books/rules/classify';
import { namesOffer } from '../../books/titles/priced-parts';
import { LEADING_TAGS, parseScheduleSmartTitle } from '../../books/titles/smart-title';
import { holds, keeping } from '../../core/user/desk';
import { hasFinancePermission } from '../../core/user/rights';
import { eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { openedForm, sourceOfForm } from '../event-modal/open';
import { rowsOfTitle, sameRows } from './auto-sale';
import { hasNewTitlePrice, mayReadTitle, PICKED, recognized, TITLE, withVat, workIn } from './title-reading';

const MEMO = 'quote-memo';
const OFFER = 'offer';

/** Nothing has been agreed for a copy yet: when its rows and amount are those of its title, they follow a new price. */
export function letCopyFollowTitle(): void {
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
export function letRepricedCopyFollowTitle(): void {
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
export function followCorrectedPrice(): void {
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
  keeping(
    () => followedTotal,
    (value) => {
      followedTotal = value;
    },
  ),
]);

export function startFollowingRows(form: EventForm): void {
  followedTotal = totalOfRows(form);
}

/**
 * Only what the amount field shows is booked, so it takes the total of new rows. A stored amount follows the rows too, as
 * long as it was their total and not another one that was agreed on.
 */
export function followRows(): void {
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
export function priceByRows(): void {
  const { amount } = eventDraft.get();
  const stored = sourceOfForm();
  if (amount || !stored || isPurchase() || hasOwnMoneyForm(stored) || isPricedAtZero(stored)) return;
  if (hasFinancePermission()) eventDraft.autofill(QUOTE_TOTAL, { amount: followedTotal });
}

/** Only what the amount field shows is booked, so the price in a quote's memo is written there. */
export function followMemo(): void {
  const { quoteItems, quoteMemo, paymentStatus, vatMode } = eventDraft.get();
  if (quoteItems.some(isFilledItem) || paymentStatus === 'expense' || !mayReadTitle()) return;
  eventDraft.autofill(MEMO, { amount: withVat(priceInMemo(quoteMemo, vatMode)) });
}

/** The price of a job that is only to be quoted is an offer, which nobody owes yet, in its rows or memo, or typed. */
export function followOffer(): void {
  const { title, amount, paymentStatus } = eventDraft.get();
  const isOfQuote = amount > 0 && [QUOTE_TOTAL, MEMO, 'user'].includes(eventDraft.originOf('amount'));
  const isChosen = eventDraft.originOf('paymentStatus') === 'user';
  if (openedForm.get().amount || isChosen) return;
  if (isOfQuote && paymentStatus === 'unpaid' && namesOffer(title.replace(LEADING_TAGS, '')))
    eventDraft.set({ paymentStatus: 'offer' }, OFFER);
  else if (paymentStatus === 'offer' && !(isOfQuote && namesOffer(title.replace(LEADING_TAGS, ''))))
    eventDraft.set({ paymentStatus: 'unpaid' }, OFFER);
}
