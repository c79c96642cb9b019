/** What the job costs its client, and the firm: by what was typed, the rows, the title or the quote's memo. */

import { priceDocument } from '../../books/documents/totals';
import { QUOTE_TOTAL, rawQuoteTotal } from '../../books/quotes/event-quote';
import { priceInMemo } from '../../books/quotes/memo-amount';
import { isFilledItem } from '../../books/quotes/rows';
import { getLedgerData, hasOwnMoneyForm, isPricedAtZero, ledgerSideOf } from '../../books/rules/classify';
import { moneyOptions } from '../../books/titles/money';
import { rowsOfTitle } from '../../books/titles/sale-of-title';
import type { PricedTitle } from '../../books/titles/smart-title';
import type { QuoteItem } from '../../core/types';
import { findAmounts } from '../../korean/money/amounts';
import { findVerbs } from '../../korean/verbs';
import { type EventForm, isSameValue } from '../event-modal/form';
import { convertAmount } from '../quote-panel/quote-draft';
import { type Given, isJob, PICKED, pricedIn, takenFor, withVat } from './given';
import { followsTitle, isCopyByTitle, type Reading } from './title-reading';

/** The title's rows, unless some were typed, or were emptied beside the same price. */
export function rowsOf(given: Given, { title }: Reading): QuoteItem[] {
  const { form, at, originOf } = given;
  const isEmptied =
    originOf('quoteItems') === 'user' && pricedIn(at.quoteItems ?? form, given).price === title?.rawSupplySum;
  return title && followsTitle(given) && !isEmptied ? rowsOfTitle(title) : form.quoteItems;
}

const totalOfRows = ({ quoteItems: items, vatMode }: EventForm) =>
  priceDocument({ items, vatMode }).grandTotal;

/** The lines of a purchase are what the firm pays. */
function isPurchase({ form, source }: Given): boolean {
  const { isPurchaseStatement } = form.extraQuoteData ?? getLedgerData(source);
  return form.paymentStatus === 'expense' || Boolean(isPurchaseStatement);
}

/** A stored price that is the title's own is corrected with it. What was received stays what it was. */
function correctedTitle({ form, opened, source, read }: Given): PricedTitle | undefined {
  if (!form.id || !isJob(source)) return undefined;
  const [before, now] = [read(opened.title, opened.client), read(form.title, form.client)];
  const wasOfTitle = before.hasPrice && withVat(before.rawSupplySum, opened) === opened.amount;
  return wasOfTitle && now.hasPrice && now.rawSupplySum !== before.rawSupplySum ? now : undefined;
}

/** "1200만원" was typed before the title says of it that the VAT comes on top. */
const lacksVat = ({ form, at, ...given }: Given, { title }: Reading) =>
  title?.vatHint === 'exclusive' &&
  !(at.amount && pricedIn(at.amount, given).vatHint === 'exclusive') &&
  form.amount === title.rawSupplySum &&
  !form.paidAmount;

/** An emptied amount stays empty until title or quote come to another one. */
function isEmptied(form: EventForm, given: Given): boolean {
  const [before, now] = [given.at.amount, form].map(
    (each) =>
      each && [pricedIn(each, given).price, rawQuoteTotal(each.quoteItems, each.quoteMemo, each.vatMode)],
  );
  return isSameValue(before, now);
}

/** Rows that were typed beside a price in the title hold until it names another one. */
function isTitleNewer(form: EventForm, given: Given): boolean {
  const [before = 0, now] = [given.at.quoteItems, form].map((each) => each && pricedIn(each, given).price);
  return before > 0 && now! > 0 && now !== before;
}

/** What a job costs whose title names no price: by rows that were stored, by the past, or by its memo. */
function proposedPrice(form: EventForm, given: Given, { mayRead }: Reading): number {
  const { source } = given;
  const isFree = source && (hasOwnMoneyForm(source) || isPricedAtZero(source));
  const rows = totalOfRows(form);
  if (isPurchase(given) || (rows && isFree)) return 0;
  const known = rows || takenFor(form, given)?.totalAmount;
  if (known) return known;
  const hasMemo = mayRead && !form.quoteItems.some(isFilledItem);
  return hasMemo ? withVat(priceInMemo(form.quoteMemo, form.vatMode), form) : 0;
}

/** `form` has its client, rows and VAT mode already. */
export function priceOf(form: EventForm, given: Given, reading: Reading): number {
  const { opened, originOf } = given;
  const { amount } = given.form;
  const origin = originOf('amount');
  if (origin === 'user' && (amount ? !lacksVat(given, reading) : isEmptied(form, given))) return amount;
  const { title } = reading;
  // What was agreed on stays, whatever the title comes to say.
  const corrected = title ?? correctedTitle(given);
  const rows = originOf('quoteItems') === 'user' ? totalOfRows(form) : 0;
  // A stored amount follows the rows as long as it was their total, and not another one that was agreed on.
  const followsRows = opened.amount ? opened.amount === totalOfRows(opened) : !isPurchase(given);
  if (rows && followsRows && !(title && isTitleNewer(form, given))) return rows;
  const isPicked = origin === QUOTE_TOTAL || (origin === PICKED && !title);
  if (isPicked && amount) return totalOfRows(form) || amount;
  if (corrected) return withVat(corrected.rawSupplySum, form);
  if (!opened.amount) return proposedPrice(form, given, reading);
  // A copy costs what the first job did, with the VAT that was chosen since.
  const isAsCopied = isCopyByTitle(given) && amount === opened.amount;
  return isAsCopied ? convertAmount(amount, opened.vatMode, form.vatMode) : amount;
}

/** "시트 20만원 외상" was bought on account. "외상값 20만원" and "외상 20만원 송금" pay for an earlier purchase. */
export const isOnAccount = (title: string) =>
  /외상(?![값대금])/.test(title) && !findVerbs(title).some(({ verb }) => verb === 'pay');

/** What the title says was spent. What goes back to the shop is no cost, nor is what pays for an earlier purchase. */
function costIn(title: string): number {
  const isReturned = findVerbs(title).some(({ verb }) => verb === 'refund');
  const [cost, other] = moneyOptions(title).filter(({ kind }) => kind === 'spent');
  return !cost || other || isReturned || (/외상/.test(title) && !isOnAccount(title)) ? 0 : cost.sum;
}

const isReturn = (title: string) => findVerbs(title).some(({ verb }) => verb === 'refund');
/** The books hold what is still owed for this very purchase, and so take its "15만원 미지급" for a reminder. */
function costOfStored(title: string): number {
  const [sum, other] = findAmounts(title);
  return costIn(title) || (sum && !other && !isReturn(title) ? sum.value : 0);
}

/**
 * A stored or copied purchase whose sum is its title's own is corrected with it, like a price. While that sum still stands there,
 * another one is a note: "합판 57만원 외상 잔액 120만원".
 */
function correctedCost({ form, opened, originOf }: Given): number {
  const isNamed = findAmounts(form.title).some(({ value }) => value === opened.expenseAmount);
  const isAgreed = isNamed || originOf('expenseAmount') === 'user';
  return !isAgreed && costOfStored(opened.title) === opened.expenseAmount ? costOfStored(form.title) : 0;
}

/** What the rows of an expense come to is what the firm pays, and so is the price of "합판 57만원". */
export function costOf(form: EventForm, given: Given): number {
  const { title, amount, expenseAmount, paymentStatus } = form;
  if (amount) return expenseAmount;
  if (expenseAmount && given.opened.paymentStatus === 'expense') return correctedCost(given) || expenseAmount;
  if (expenseAmount || paymentStatus !== 'expense') return expenseAmount;
  // A visit without any money may turn out to be a purchase only now.
  return ledgerSideOf(given.source) ? 0 : totalOfRows(form) || costIn(title);
}
