/** What the table and the cards say about one row. */

import { getLedgerData } from '../../books/rules/classify';
import { invoiceToCorrect } from '../../books/rules/issued-papers';
import {
  closedBy,
  closingsOf,
  isRefundRow,
  isReturn,
  isVoucherRow,
  notedOn,
  settledAs,
} from '../../books/rules/ledger/details';
import type { EnrichedStatement } from '../../books/rules/types';
import { today } from '../../core/values/dates';
import { formatAmount, formatWon } from '../../core/values/money';
import { withOthers } from '../../core/values/text';
import { nounsOf } from '../nouns';
import { isOpeningBalance } from './sums';

export interface Label {
  text: string;
  tone: 'muted' | 'info' | 'success' | 'warn' | 'danger' | 'credit';
  title?: string;
}

/**
 * The first match wins, so the order is the rule: an opening balance or a refund is named as such
 * whatever its voucherType says, and the plain sale or purchase is what remains at the end. The
 * text is also what payLabel puts before a voucher's state.
 */
export function typeOf(row: EnrichedStatement, isSales: boolean): Label & { class: string } {
  const type = (text: string, name: string, tone: Label['tone']) => ({
    text,
    class: `erp-type-${name}`,
    tone,
  });
  if (isOpeningBalance(row)) return type('이월', 'carry', 'warn');
  if (isRefundRow(row)) return type('환불', 'collect', 'warn');
  const closing = closedBy(row);
  // A closing names the row only when the row is settlement history; any other row with a closing
  // goes on to the voucherType tests below.
  if (closing && row.isSettlementHistory) return type(closing, isSales ? 'collect' : 'pay', 'muted');
  if (row.voucherType === 'collection')
    return row.isPrepaid ? type('선입', 'prepaid', 'credit') : type('수금', 'collect', 'success');
  if (row.voucherType === 'payment')
    return row.isPrepaid ? type('선지급', 'prepaid-out', 'credit') : type('지급', 'pay', 'success');
  if (row.isZeroMemo) return type('적요', isSales ? 'out' : 'in', 'muted');
  return isSales ? type('출고', 'out', 'info') : type('입고', 'in', 'info');
}

/**
 * True for an advance itself and for a row that an advance was applied to.
 */
const usedAdvance = (row: EnrichedStatement) => row.isPrepaid || row.isPrepaidApplied;

/**
 * Both texts continue a voucher's type: with "선입", the label reads "💰 선입충당완료" and the title "선입
 * 전액이 거래 전표에 충당 완료됨". The refunded pair needs both a refund in the ledger data and an empty list
 * of paid statements.
 */
const USED = { text: '충당완료', title: '거래 전표에 충당 완료됨' };
const REFUNDED = { text: '환불완료', title: '환불 완료됨' };
/** What became of an advance of which nothing is left. */
export const endOfAdvance = ({ _paidStatements, rawEvent }: EnrichedStatement) =>
  getLedgerData(rawEvent).refunds && !_paidStatements.length ? REFUNDED : USED;

/**
 * Goes from the special to the plain: a noted voucher applied for less than its funds, then money
 * that isn't shown as an advance, then an advance with something left, then one that is used up.
 * With funds of 100000 and a paidAmount of 70000, a noted voucher shows both sums; at 100000 of
 * 100000 it falls through to the later cases.
 */
function voucherLabel(row: EnrichedStatement, type: string): Label {
  if (notedOn(row) && row.paidAmount < row.funds)
    return {
      text: `📝 ${formatAmount(row.funds)} 중 ${formatAmount(row.paidAmount)} 적용`,
      tone: 'muted',
      title: `${type}으로 정리했던 거래가 없어졌거나 줄었습니다. 다른 거래에서는 빠지지 않습니다.`,
    };
  // Until its job has a price, what is left of a deposit stands on that.
  if (!row.isPrepaid || row.isKeptForJob) return { text: `💵 ${type}기록`, tone: 'muted' };
  // Zero left isn't a remainder: it goes on to endOfAdvance, which tells use from refund.
  if (row.unallocatedCredit > 0)
    return {
      text: `💰 ${type}잔여 ${formatAmount(row.unallocatedCredit)}`,
      tone: 'credit',
      title: `남은 ${type} 잔액 (새 거래 등록 시 자동 차감)`,
    };
  const { text, title } = endOfAdvance(row);
  return { text: `💰 ${type}${text}`, tone: 'muted', title: `${type} 전액이 ${title}` };
}

/** What has become of the price of returned goods. */
function returnLabel({ funds, unallocatedCredit }: EnrichedStatement): Label {
  // Has to come before the credit test: without funds there may be no credit either, and the row
  // would then read as taken off another deal though the money was paid back.
  if (!funds) return { text: '↩️ 환불됨', tone: 'muted', title: '반품한 금액이 돈으로 오갔습니다.' };
  return unallocatedCredit > 0
    ? {
        text: `💰 반품 잔여 ${formatAmount(unallocatedCredit)}`,
        tone: 'credit',
        title: '아직 남은 반품 금액 (새 거래 등록 시 자동 차감)',
      }
    : { text: '✅ 반품 차감됨', tone: 'success', title: '반품한 금액이 다른 거래에서 빠졌습니다.' };
}

/**
 * Vouchers and returns leave first through their own helpers, as the tests below judge a row as a
 * bill. After that the order decides again: an overpaid row shows its surplus even if it is also
 * paid, and a memo or an opening balance never reaches the general states.
 */
export function payLabel(row: EnrichedStatement, isSales: boolean): Label {
  const { prepaid, unpaid } = nounsOf(isSales);
  const paid = settledAs(closingsOf(row), nounsOf(isSales).paid);
  const rest = `잔액 ${formatAmount(row.unpaidAmount)}`;
  // The type's text comes from typeOf, so both labels of a voucher use the same word.
  if (isVoucherRow(row)) return voucherLabel(row, typeOf(row, isSales).text);
  if (isReturn(row)) return returnLabel(row);
  // Paid above its total, or before it had a price.
  if (row.unallocatedCredit > 0)
    return {
      text: `💰 초과 ${formatAmount(row.unallocatedCredit)}`,
      tone: 'credit',
      title: '거래금액보다 많은 결제액 (새 거래 등록 시 자동 차감)',
    };
  if (row.isZeroMemo) return { text: '📝 부연메모', tone: 'muted' };
  if (isOpeningBalance(row))
    return row.isPaid ? { text: '✅ 이월정산됨', tone: 'success' } : { text: '🚨 이월미수', tone: 'danger' };
  // Strictly later than today, so a row of today already counts as open. A part payment doesn't
  // change this: such a row stays "예정" until its day and shows no balance before it.
  if (!row.isPaid && row.date > today()) return { text: '🗓️ 예정', tone: 'muted' };
  // Past this line a row is paid or partly paid, which is why the two returns below need no case
  // for an untouched debt.
  if (!row.isPaid && !row.isPartial) return { text: `🚨 ${unpaid}`, tone: 'danger' };
  if (usedAdvance(row))
    return { text: row.isPaid ? `💰 ${prepaid}완료` : `💰 ${prepaid} · ${rest}`, tone: 'credit' };
  return row.isPaid ? { text: `✅ ${paid}`, tone: 'success' } : { text: `🌓 ${rest}`, tone: 'info' };
}

/**
 * Gives nothing when no invoice has to be corrected, and the callers then go on to the ordinary
 * tax state.
 */
function correctionLabel({ rawEvent }: EnrichedStatement): Label | undefined {
  const invoiced = invoiceToCorrect(rawEvent);
  if (!invoiced) return undefined;
  const title = `세금계산서는 [${invoiced.party}]에 ${formatWon(invoiced.sum)}으로 발행했습니다. 수정세금계산서를 발행한 뒤 누르면 완료로 표시됩니다.`;
  return { text: '🧾 수정발행 필요', tone: 'danger', title };
}

/**
 * A pending correction hides the ordinary state, and freedom from VAT comes before taxStatus: a
 * row with isNoVat reads "면세" even when its status is "issued".
 */
export function taxLabel(row: EnrichedStatement, isSales: boolean): Label {
  const { invoice } = nounsOf(isSales);
  const correction = correctionLabel(row);
  if (correction) return correction;
  if (row.isNoVat) return { text: '🚫 면세', tone: 'muted' };
  if (row.taxStatus === 'issued') return { text: `🧾 계산서 ${invoice}`, tone: 'success' };
  if (row.taxStatus === 'card') return { text: '💳 카드전표', tone: 'success' };
  if (row.taxStatus === 'cash_receipt') return { text: '💵 현금영수증', tone: 'success' };
  return { text: `⏳ 계산서 미${invoice}`, tone: 'warn' };
}

/**
 * Unlike payLabel, it has no separate state for a part payment: a row of 100000 with 30000 paid
 * shows the unpaid noun with the 70000 that are left. The advance is tested before the date, so a
 * future row that used one shows its advance rather than "예정".
 */
export function cardPayLabel(row: EnrichedStatement, isSales: boolean): Label {
  if (isReturn(row)) return returnLabel(row);
  const { prepaid, unpaid } = nounsOf(isSales);
  const paid = settledAs(closingsOf(row), nounsOf(isSales).paid);
  const rest = `${formatAmount(row.unpaidAmount)}원`;
  if (usedAdvance(row))
    return { text: row.isPaid ? `💰 ${prepaid}완료` : `💰 ${prepaid} · 잔액 ${rest}`, tone: 'credit' };
  if (row.isPaid) return { text: `✅ ${paid}`, tone: 'success' };
  return row.date > today()
    ? { text: `🗓️ 예정 ${rest}`, tone: 'muted' }
    : { text: `🚨 ${unpaid} ${rest}`, tone: 'danger' };
}

/**
 * Goes by taxStatus alone after the correction, without isNoVat; here "none" has a label of its
 * own.
 */
export function cardTaxLabel(row: EnrichedStatement, isSales: boolean): Label {
  const { taxStatus } = row;
  const { invoice } = nounsOf(isSales);
  const correction = correctionLabel(row);
  if (correction) return correction;
  if (taxStatus === 'issued') return { text: `🧾 계산서${invoice}완료`, tone: 'success' };
  if (taxStatus === 'card') return { text: '💳 카드결제완료', tone: 'success' };
  if (taxStatus === 'cash_receipt') return { text: '💵 현금영수증', tone: 'success' };
  if (taxStatus === 'none') return { text: '🚫 세금미적용', tone: 'muted' };
  return { text: `⏳ 계산서미${invoice}`, tone: 'warn' };
}

/**
 * Empty strings are skipped as well as missing values, down to the side's word for a document.
 * When the memo itself became the text, it is returned empty so that it isn't shown twice: without
 * items, "둔산점" heads the row and the memo is "".
 */
export function summaryOf(row: EnrichedStatement, isSales: boolean): { text: string; memo: string } {
  const first = row.items[0]?.name || row.projectMemo || row.title || nounsOf(isSales).doc;
  return {
    text: withOthers(first, row.items.length),
    memo: row.projectMemo === first ? '' : row.projectMemo,
  };
}

/**
 * Here today is a date string that the caller passes, not the imported function. Dates compare as
 * text, which needs YYYY-MM-DD on both sides. A bill due today isn't overdue yet, and "2027-06-09"
 * is shown as "06-09".
 */
export function dueLabel({ isPaid, dueDate }: EnrichedStatement, today: string): Label | undefined {
  if (isPaid || !dueDate) return undefined;
  const day = dueDate.slice(5);
  return dueDate < today
    ? { text: `기한경과 ${day}`, tone: 'danger' }
    : { text: `예정 ${day}`, tone: 'info' };
}
