/** Booking a completed voucher form: the document, the rows that it settles and a new party are one change. */

import {
  isAdvance,
  isSalesDirection,
  isSettlement,
  SETTLEMENT_KINDS,
} from '../../books/documents/directions';
import { buildDocument, isOpeningForm } from '../../books/documents/document';
import type { VoucherForm } from '../../books/documents/form-rules';
import { type BookedEntry, bookForm } from '../../books/entries';
import { detailsOfEvent } from '../../books/party/client-record';
import { noteOnFormerSite } from '../../books/party/known-details';
import { sumOf, toWon } from '../../books/rules/amounts';
import { bookWithoutMoney } from '../../books/rules/books';
import { invoiceToCorrect } from '../../books/rules/issued-papers';
import { findLedgerRow } from '../../books/rules/ledger/ledgers';
import { noteOnPaymentsLeft } from '../../books/rules/settlement/payments-left';
import { noteOnSurplus } from '../../books/rules/settlement/surplus';
import { findRow, type SaveOutcome } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { showParty } from '../view-state';

export function findLiveEvent(id: string): CalendarEvent | undefined {
  const event = id ? findRow('cal_events', id) : undefined;
  return event?.is_deleted ? undefined : event;
}

/** One payment that is noted twice, by two people or in two windows, would look like any other. */
function surplusOf({ paid }: VoucherForm, { event, isSales }: BookedEntry): string {
  const surplus = toWon(findLedgerRow(event.id)?.unallocatedCredit);
  // Whoever pays somebody to whom nothing is owed has been asked what for.
  if (!surplus || (!isSales && surplus === paid)) return '';
  const [owed, kept] = isSales ? ['받을', '선입금'] : ['줄', '선지급'];
  return ` ${owed} 돈보다 ${formatWon(surplus)} 많아 ${kept}으로 남았습니다. 이미 적은 돈인지 확인해 주세요.`;
}

/** The tax office still has the whole invoice of what came back. */
const noteOnInvoice = ({ event }: BookedEntry): string =>
  invoiceToCorrect(findRow('cal_events', event.id) ?? event)
    ? ' 세금계산서를 이미 발행했으니 수정세금계산서를 발행해 주세요.'
    : '';

function successMessage(form: VoucherForm, booked: BookedEntry, edited: CalendarEvent | undefined): string {
  const { creditUsed: appliedCredit, repeatNote: note } = booked;
  const { direction, party } = form;
  const [total, paid] = [formatWon(form.total), formatWon(form.paid)];
  if (isSettlement(direction)) {
    const closing = isAdvance(direction) ? undefined : bookWithoutMoney(form.ledgerBook);
    const kind = closing ?? SETTLEMENT_KINDS[direction].bookedAs;
    if (edited?.paid_amount && edited.paid_amount !== form.paid)
      return `✏️ [${party}] ${kind} ${formatWon(edited.paid_amount)}이 ${paid}으로 바뀌어 잔액에 반영되었습니다!`;
    return isAdvance(direction)
      ? `💰 [${party}] ${kind} ${paid}이 등록되었습니다! (향후 전표 등록 시 자동 차감)${note}`
      : `💵 [${party}] ${kind} ${paid}이 기장되어 잔액에 반영되었습니다!${surplusOf(form, booked) || note}`;
  }
  if (form.total < 0 && !edited && !isOpeningForm(form))
    return `↩️ [${party}] 반품 ${formatWon(-form.total)}이 저장되었습니다!${noteOnInvoice(booked)}`;
  const [before, after] = [toWon(edited?.paid_amount), toWon(booked.event.paid_amount)];
  // Money was given back.
  const [price, moved] =
    direction === 'sales' ? [edited?.amount, '받은 돈'] : [edited?.expense_amount, '준 돈'];
  if (after < before && (form.refund || form.total === price))
    return `✏️ [${party}] ${moved} ${formatWon(before)}이 ${formatWon(after)}으로 바뀌어 잔액에 반영되었습니다!`;
  const received = form.paid + form.coveredAmount;
  const surplus = edited && direction === 'sales' ? noteOnSurplus(edited, booked.event, received) : '';
  const [kind, credit, advance, settled] =
    direction === 'sales'
      ? ['출고·매출', '선입금', '선입', '선입/수금']
      : ['입고·매입', '선지급', '선지급', '선지급/지급'];
  if (appliedCredit) {
    const rest = form.total - form.paid - appliedCredit;
    const outcome = rest > 0 ? `남은 잔액 ${formatWon(rest)}` : '전액 충당 완납';
    // What had paid a corrected bill already may be ordinary payments.
    const used = form.coveredAmount
      ? `${settled} ${formatWon(appliedCredit)} 반영`
      : `기존 ${credit} ${formatWon(appliedCredit)} 자동 차감!`;
    const more = surplus || note;
    return `✅ [${party}] ${kind} 전표(${total}) 저장 · ${used} (${outcome})${more && '.'}${more}`;
  }
  return form.payStatus === 'prepaid'
    ? `💰 [${party}] ${advance}(선금) 전표(합계 ${total} / ${advance} ${paid})가 저장되었습니다!${note}`
    : `✅ [${party}] ${kind} 전표(${total})가 저장되었습니다!${surplus || note}`;
}

export interface SavedVoucher {
  id: string;
  /** To show unless the outcome is a failure. */
  message: string;
  outcome: Promise<SaveOutcome>;
}

/**
 * The ledger has changed when this returns. A form whose event is gone books a new one. `typed` is the direction of the
 * form that the user filled in: a refund begun among the purchases doesn't turn the ledger to the sales. `others` change along
 * with it.
 */
export function saveVoucher(
  form: VoucherForm,
  typed = form.direction,
  {
    said,
    paysFor,
    others = [],
  }: { said?: string | undefined; paysFor?: string | undefined; others?: readonly VoucherForm[] } = {},
): SavedVoucher {
  const { direction } = form;
  const edited = findLiveEvent(form.id);
  const tag = isSettlement(direction)
    ? SETTLEMENT_KINDS[direction].voucherTag
    : edited
      ? '전표수정'
      : '전표등록';
  const booked = bookForm(
    form,
    {
      auditTag: `[${tag}]`,
      ...(said && { columns: ({ description }) => ({ description: `${description}\n${said}` }) }),
      ...(paysFor && { data: { paysFor } }),
      documents: others.map((other) => buildDocument(other, findLiveEvent(other.id))),
    },
    edited,
  );
  const { event, party, isSales, outcome } = booked;
  if (isSalesDirection(typed) === isSales) showParty(party, isSales ? 'sales' : 'purchase', event.id);
  // A job keeps its site here, as it does in its own form.
  const site = edited ? noteOnFormerSite(detailsOfEvent(event), edited.client_name?.trim() ?? '', party) : '';
  const left = edited ? noteOnPaymentsLeft(edited, party) : '';
  const refunded = sumOf(others, ({ refund }) => refund?.sum ?? 0);
  const more = refunded ? `함께 돌려준 돈 ${formatWon(refunded)}도 반영했습니다.` : '';
  const message = [successMessage(form, booked, edited), more, left, site].filter(Boolean).join(' ');
  return { id: event.id, message, outcome };
}
