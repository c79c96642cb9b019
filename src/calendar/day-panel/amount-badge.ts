/*
 * Turns an event's money into one short badge: a text, a kind for its look, and whether a click
 * may toggle the payment. `amountBadgeOf` goes through the cases from the most particular to the
 * most general and returns at the first that fits, so their order matters. Bills and settlement
 * vouchers come first, then returns, stray payments and events with nothing booked, then expenses,
 * split payments and plain sales. The figures come from the ledger rules; here they are only
 * chosen and worded.
 */
import { getGiroBillDetails } from '../../books/documents/giro-bill';
import {
  isGiroBillEvent,
  isOpeningBalance,
  isPurchaseStatementEvent,
  isSettlementVoucher,
} from '../../books/rules/classify';
import { closingsOf, settledAs, tellClosings } from '../../books/rules/ledger/details';
import { collectionOf, getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { findLedgerRow } from '../../books/rules/ledger/ledgers';
import { applyAutoSalesLedgerAndStrictUnpaid } from '../../books/titles/sale-of-title';
import type { CalendarEvent } from '../../core/types';
import { formatKRWShort } from '../../core/values/money';
import { unbookedSumOf } from './unbooked';

export interface AmountBadge {
  text: string;
  kind: 'paid' | 'billed' | 'unpaid';
  canToggle: boolean;
}

/**
 * `paid` is missing because its text depends on how the sale was settled. A status found in
 * neither place reads `금액확인`.
 */
const STATUS_LABELS = new Map([
  ['unpaid', '⚠️ 미수금'],
  ['billed', '🧾 청구완료'],
]);

function giroBadgeOf(event: CalendarEvent): AmountBadge {
  const bill = getGiroBillDetails(event);
  return {
    text: `🏛️ 지로 ${formatKRWShort(bill.totalAmount)} · ${bill.isPaid ? '납부완료' : '미납'}`,
    kind: bill.isPaid ? 'paid' : 'unpaid',
    canToggle: true,
  };
}

/** An employee's job may name a price or a cost, which is booked when somebody with the finance right saves it. */
function unbookedBadgeOf(event: CalendarEvent): AmountBadge | undefined {
  // A price is looked for in the title only when the event has no amount of its own. If that
  // yields nothing, `unbookedSumOf` is asked, and a zero from both means no badge.
  const price = event.amount ? 0 : applyAutoSalesLedgerAndStrictUnpaid(event).amount;
  const amount = price || unbookedSumOf(event);
  if (!amount) return undefined;
  return { text: `💰 ${formatKRWShort(amount)} · 장부에 없음`, kind: 'billed', canToggle: false };
}

/** An event's money in a few words; nothing for an event without any. */
export function amountBadgeOf(event: CalendarEvent): AmountBadge | undefined {
  if (isGiroBillEvent(event)) return giroBadgeOf(event);
  // A voucher records a payment, so it shows `paid_amount` and can't be toggled. The purchase flag
  // only decides between paid out and collected.
  if (isSettlementVoucher(event)) {
    const { closings } = getEventLedgerNums(event);
    const label = isPurchaseStatementEvent(event)
      ? `💸 ${settledAs(closings, '지급')}`
      : `💵 ${settledAs(closings, '수금')}`;
    return { text: `${label} ${formatKRWShort(event.paid_amount)}`, kind: 'paid', canToggle: false };
  }
  const {
    revenue,
    collected: paid,
    remaining: unpaid,
    expense,
    status,
    closings,
  } = getEventLedgerNums(event);
  // A return is booked as a negative figure on either side. With revenue -50,000 and expense 0 the
  // smaller is -50,000, so `returned` is 50,000; ordinary figures give zero or less and go on.
  const returned = -Math.min(revenue, expense);
  if (returned > 0) return { text: `↩️ 반품 ${formatKRWShort(returned)}`, kind: 'paid', canToggle: false };
  // A balance brought in is no sale and no expense, but owed all the same.
  const oldDebt = isOpeningBalance(event) ? findLedgerRow(event.id)?.totalAmount : 0;
  // For an older bill, or ahead of a price: there is no rest to name and nothing to toggle.
  if (paid && !revenue && !expense && !unpaid && status !== 'paid')
    return { text: `💵 받은 돈 ${formatKRWShort(paid)}`, kind: 'paid', canToggle: false };
  // A missing `payment_status` counts as `none`. This must come before the sales wording below, or
  // an event without money would get a badge asking to check its amount.
  const isUnmarked = status === 'none' || ['none', 'quote_draft'].includes(event.payment_status || 'none');
  if (!revenue && !expense && isUnmarked) return unbookedBadgeOf(event);
  // Only a purchase statement has a ledger row to tell paid, partly paid and unpaid apart. For
  // other expenses `state` stays undefined and is filtered out, leaving a text such as `💸 지출
  // 18만원`.
  if (status === 'expense') {
    const purchase = isPurchaseStatementEvent(event) ? findLedgerRow(event.id) : undefined;
    const paid = purchase && settledAs(closingsOf(purchase), '지급완료');
    const state = purchase && (purchase.isPaid ? paid : purchase.isPartial ? '일부 지급' : '미지급');
    return {
      text: [oldDebt ? `📦 이월 ${formatKRWShort(oldDebt)}` : `💸 지출 ${formatKRWShort(expense)}`, state]
        .filter(Boolean)
        .join(' · '),
      kind: purchase?.isPaid ? 'paid' : 'unpaid',
      canToggle: true,
    };
  }
  // A sale of 300,000 with 100,000 received reads `🌓 선금 10만원 · 잔금 20만원`. The prepayment is left
  // out when nothing was received and closings explain the difference; with neither, it is shown
  // as `0원`.
  const { received, rest } = collectionOf(event);
  if (status === 'partial' || rest !== unpaid) {
    const parts = [
      ...(received || !closings.length ? [`선금 ${formatKRWShort(received) || '0원'}`] : []),
      ...tellClosings(closings),
      `잔금 ${formatKRWShort(rest) || '0원'}`,
    ];
    return { text: `🌓 ${parts.join(' · ')}`, kind: 'billed', canToggle: true };
  }
  // An opening balance has no revenue, so its old debt takes that place. With neither, the text is
  // the state alone.
  const billed = revenue || oldDebt;
  const state = status === 'paid' ? `✅ ${settledAs(closings, '수금완료')}` : STATUS_LABELS.get(status);
  return {
    text: `💰 ${billed ? `${formatKRWShort(billed)} · ` : ''}${state ?? '금액확인'}`,
    kind: status === 'paid' || status === 'billed' ? status : 'unpaid',
    canToggle: true,
  };
}
