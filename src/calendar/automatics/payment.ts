/** What has been received, the status that follows from it, and the card slip, cash receipt or invoice that proves it. */

import { provesPayment } from '../../books/rules/settlement/payment';
import { proofSaid } from '../../books/titles/payment-method';
import { namesOffer } from '../../books/titles/priced-parts';
import { LEADING_TAGS, receivedFor } from '../../books/titles/smart-title';
import { methodInJob } from '../../korean/money/payment-methods';
import { PAID_IN_FULL, paidByVouchers } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { statusByAmounts } from '../event-modal/ledger-line';
import { convertAmount } from '../quote-panel/quote-draft';
import { type Given, isJob, isReceivedSet, withVat } from './given';
import type { Reading } from './title-reading';

/**
 * Who adds "입금" to the title of a stored job, or of a copy, has been paid. What it said when it was opened is in the books
 * already, or was taken back there; and of a job that has a payment, only the words for the whole price are clear.
 */
function receivedOfStored(form: EventForm, { opened, source, read }: Given): number | undefined {
  const { title, client, amount, startDate } = form;
  if (title === opened.title || !isJob(source)) return undefined;
  const receivedBy = (text: string, amount: number) => {
    const parse = read(text, client);
    if (!parse.hasPrice || ![parse.rawSupplySum, withVat(parse.rawSupplySum, form)].includes(amount))
      return { sum: 0 };
    return { sum: receivedFor(parse, amount, startDate), isMeansAlone: parse.isMeansAlone };
  };
  const [was, is] = [receivedBy(opened.title, opened.amount), receivedBy(title, amount)];
  // "15만원 현금" was the plan, and "15만원 현금 받음" is news.
  const [before, now] = [was.isMeansAlone && !is.isMeansAlone ? 0 : was.sum, is.sum];
  const isNew = !before && !opened.paidAmount;
  const isRest = now === amount && (!opened.amount || before < opened.amount);
  return now > 0 && (isNew || isRest) ? now : undefined;
}

/** A purchase that was paid for stays so when its title corrects the sum, but for a payment with a voucher of its own. */
function paidAsBefore({ id, expenseAmount }: EventForm, { opened, originOf }: Given): number | undefined {
  const isCorrected = expenseAmount !== opened.expenseAmount && originOf('expenseAmount') !== 'user';
  const wasPaid = opened.paidAmount > 0 && opened.paidAmount === opened.expenseAmount;
  return isCorrected && wasPaid && !paidByVouchers(id) ? expenseAmount : undefined;
}

/** "현수막 6만원 현금 완납" says what has come in, as long as nobody has typed another sum. */
function receivedByTitle(form: EventForm, given: Given, { title }: Reading): number | undefined {
  if (isReceivedSet(given) || given.originOf('paymentStatus') === 'user') return undefined;
  if (form.paymentStatus === 'expense') return paidAsBefore(form, given);
  if (given.source) return receivedOfStored(form, given);
  return title && receivedFor(title, form.amount, form.startDate);
}

/** Without a sum, "paid" is paid in full. Who deletes the sum has received nothing, and who deletes the price is owed nothing. */
function statusOf(form: EventForm, { opened, originOf }: Given, reading: Reading): string {
  const { title, amount, paidAmount, paymentStatus } = form;
  const isChosen = originOf('paymentStatus') === 'user';
  const isDeleted = (!paidAmount && opened.paidAmount > 0) || (!amount && opened.amount > 0);
  const isOfSums = !isChosen && ['unpaid', 'partial', 'paid'].includes(paymentStatus);
  const before = isOfSums && isDeleted ? (amount > 0 ? 'unpaid' : 'none') : paymentStatus;
  const status = statusByAmounts({ ...form, paymentStatus: before });
  // The price of a job that is only to be quoted is an offer, which nobody owes yet, unless the title itself names it.
  const isOffer = !reading.title && amount > 0 && namesOffer(title.replace(LEADING_TAGS, ''));
  return status === 'unpaid' && isOffer && !isChosen && !opened.amount ? 'offer' : status;
}

function proofOf(form: EventForm, { opened, originOf }: Given): string {
  const { amount, paymentStatus, taxInvoiceStatus: proof } = form;
  if (originOf('taxInvoiceStatus') === 'user') return proof;
  if (['none', 'unissued'].includes(proof)) {
    // A copy has no invoice yet, whatever its title says of the first one.
    const [before, said] = [opened, form].map((each) =>
      proofSaid(each.title, each.paymentStatus === 'paid', each.paymentMethod),
    );
    return said && said !== before && amount > 0 && paymentStatus !== 'expense' ? said : proof;
  }
  // A payment that was called off, "카드 취소", takes its slip along: a transfer afterwards needs an invoice.
  const isReturned = opened.paidAmount > 0 && paymentStatus === 'unpaid' && provesPayment(proof);
  return isReturned ? 'none' : proof;
}

/** "카드결제 완료" and a cash receipt say of the price that stood there that it came in. */
function receivedByProof(
  { amount, vatMode }: EventForm,
  { at: { taxInvoiceStatus: proven } }: Given,
): number {
  const sum = proven?.amount;
  return sum ? Math.min(convertAmount(sum, proven.vatMode, vatMode), amount) : amount;
}

/** "Paid" was chosen, whatever the price has become since. */
function stillInFull(form: EventForm, { opened, originOf }: Given): EventForm {
  if (originOf('paidAmount') !== PAID_IN_FULL) return form;
  // What the firm has paid for a purchase is no sum that follows a price.
  if (!form.amount)
    return opened.paymentStatus === 'expense' ? form : { ...form, paidAmount: paidByVouchers(form.id) };
  return { ...form, paidAmount: Math.max(form.amount, paidByVouchers(form.id)), paymentStatus: 'paid' };
}

export function paymentOf(priced: EventForm, given: Given, reading: Reading): EventForm {
  const form = stillInFull(priced, given);
  const { paidAmount, paymentMethod, paymentStatus, taxInvoiceStatus: proof } = form;
  const said = receivedByTitle(form, given, reading);
  const isProven =
    provesPayment(proof) && given.originOf('taxInvoiceStatus') === 'user' && paymentStatus !== 'expense';
  const isTyped = isReceivedSet(given);
  const isPaidByIt = isProven && !isTyped && !(said ?? paidAmount);
  // A cash receipt is also written for a transfer, and a stored deposit may have come otherwise.
  const isByCard = isProven && proof === 'card' && (isPaidByIt || isTyped || said !== undefined);
  const paid = {
    ...form,
    paidAmount: isPaidByIt ? receivedByProof(form, given) : (said ?? paidAmount),
    paymentMethod: paymentMethod || (isByCard ? methodInJob('카드') : ''),
  };
  const settled = { ...paid, paymentStatus: statusOf(paid, given, reading) };
  return { ...settled, taxInvoiceStatus: proofOf(settled, given) };
}
