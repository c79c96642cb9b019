/** A job with a price is a sale, and is unpaid until somebody says otherwise. */

import { DEFAULT_SPEC, getQuoteVatBreakdown } from '../../books/documents/totals';
import { getPartyMasterConfig } from '../../books/party/master';
import { fromTotal, TAX_MODE_OF, toNumber, toWon, VAT_MODE_OF } from '../../books/rules/amounts';
import { creditBook } from '../../books/rules/books';
import { getLedgerData, isPurchaseStatementEvent, withLedgerData } from '../../books/rules/classify';
import type { LedgerData, TaxMode } from '../../books/rules/types';
import { type PricedTitle, parseScheduleSmartTitle } from '../../books/titles/smart-title';
import { command } from '../../core/command';
import { hasFinancePermission } from '../../core/rights';
import { showToast } from '../../core/toast';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { formatAmount } from '../../core/values/money';
import { cleanScheduleTitleToItemName } from '../../smartinput/history/events';
import { lookupPastSchedulePrice, type PastPriceMatch } from '../../smartinput/history/past-price';
import { hasOwnMoneyForm } from '../event-modal/record';

/**
 * Drops lineSupply, a figure of the title parser that isn't kept with the row.
 */
export const rowsOfTitle = ({ items }: PricedTitle): QuoteItem[] =>
  items.map(({ lineSupply, ...item }) => item);

/**
 * Without a client name the brackets hold the item alone, with no separator.
 */
export const describePastPrice = ({ clientName, itemName, totalAmount }: PastPriceMatch) =>
  `[${clientName && `${clientName} · `}${itemName}] ₩${formatAmount(totalAmount)}`;

/**
 * Fills in client, rows and amount from a price in the title. Events that have a source record or
 * follow on from another are left as they are.
 */
function withTitlePrice(event: CalendarEvent): CalendarEvent {
  const data = getLedgerData(event);
  const parse = parseScheduleSmartTitle(event.title ?? '', event.client_name ?? '');
  if (!parse.hasPrice || data.sourceRecord || data.isFollowOn) return event;
  // A statement that stands in the books at 0 is meant to be free.
  if (data.isSalesStatement && !event.amount) return event;
  const named = { ...event, client_name: parse.vendorName || event.client_name };
  // Rows that are already entered win over those read from the title, whereas a client named in
  // the title wins over the one in the form.
  const items = data.items.length ? data.items : rowsOfTitle(parse);
  const vatMode = data.vatMode || (event.vat_included ? 'exclusive' : 'inclusive');
  // An amount in the form is the agreed one and is never replaced. If it is 1,000,000 and the
  // title's rows come to 1,100,000, only the client name is taken over.
  if (event.amount) {
    // Rows that come to another sum than the agreed one would be printed in its place.
    const addsUp = getQuoteVatBreakdown(parse.rawSupplySum, vatMode).grandTotal === event.amount;
    return addsUp ? withLedgerData(named, { items }) : named;
  }
  // A VAT remark in the title counts for more than the stored mode. The amount and both mode
  // fields are then set from the same mode, so that they agree.
  const mode = parse.vatHint || vatMode;
  const amount = getQuoteVatBreakdown(parse.rawSupplySum, mode).grandTotal;
  return withLedgerData({ ...named, amount }, { items, vatMode: mode, taxMode: TAX_MODE_OF[mode] });
}

/**
 * Settles the tax mode in order of weight: the user's choice by hand, the stored tax mode, the
 * stored VAT mode, the client's own setting, and last the event's flag.
 */
function taxModeOf(event: CalendarEvent, isVatChosen: boolean): TaxMode {
  const { taxMode, vatMode, vatAmount } = getLedgerData(event);
  // An imported row may have its figures and no mode.
  if (!taxMode && !isVatChosen && vatAmount === 0) return 'no_vat';
  if (vatMode && (isVatChosen || !taxMode)) return TAX_MODE_OF[vatMode];
  if (taxMode) return taxMode;
  const party = getPartyMasterConfig(event.client_name ?? '');
  // A set flag means that VAT comes on top of the price, hence the exclusive mode.
  return party.exists ? party.vatCalc : event.vat_included ? 'vat_exclusive' : 'vat_10';
}

/** The voucher form rounds VAT line by line and lets it be typed: while they fit, its figures stay. */
function figuresOf(data: LedgerData, total: number, taxMode: TaxMode) {
  // A stored 90,910 and 9,090 stay for a total of 100,000, even if a fresh split would round
  // differently. Once the total is 110,000 they no longer add up, and the split is made anew.
  const [supply, vat] = [toNumber(data.supplyAmount), toNumber(data.vatAmount)];
  const stillFits =
    (data.taxMode ?? taxMode) === taxMode && supply + vat === total && (taxMode !== 'no_vat' || !vat);
  return stillFits ? { supply, vat } : fromTotal(total, taxMode);
}

/**
 * Brings the ledger's payment state in line with the event's. A full payment is booked only when
 * the user has chosen it.
 */
function withPaymentState(event: CalendarEvent, total: number, isNew: boolean, isPaidByChoice: boolean) {
  const status = event.payment_status || 'none';
  // Capped at the total: 120,000 received for a job of 100,000 counts as 100,000.
  const received = Math.min(total, toWon(event.paid_amount));
  // A stored sale that is settled by prepayment keeps that state, unless it has been set to
  // unpaid.
  if (!isNew && status !== 'unpaid' && getLedgerData(event).salesPayStatus === 'prepaid') return event;
  if (isPaidByChoice && status === 'paid')
    return withLedgerData(event, { salesPayStatus: 'paid', paidAmount: total });
  // A deposit stays in the books also while the rest is marked as billed.
  if (received && (isPaidByChoice || status === 'billed'))
    return withLedgerData(event, { salesPayStatus: 'partial', paidAmount: received });
  // Only a new event or one without a status has its own payment fields reset. One that is billed
  // without a deposit keeps that status, while the ledger has it as unpaid.
  const reset = (isNew || status === 'none') && { payment_status: 'unpaid', paid_amount: 0, paid_at: null };
  return withLedgerData({ ...event, ...reset }, { salesPayStatus: 'unpaid', paidAmount: 0 });
}

/** Returns the event as it is to be stored. `isVatChosen`: the user has set the VAT mode by hand. */
export const applyAutoSalesLedgerAndStrictUnpaid = command(
  'applyAutoSalesLedgerAndStrictUnpaid',
  (
    record: CalendarEvent,
    isNew: boolean = false,
    isPaidByChoice: boolean = false,
    isVatChosen: boolean = false,
  ): CalendarEvent => {
    // Any one of three signs makes it a purchase: a purchase statement, the expense status, or a
    // cost without a sales amount.
    const isPurchase =
      isPurchaseStatementEvent(record) ||
      record.payment_status === 'expense' ||
      (!record.amount && toNumber(record.expense_amount) > 0);
    // These records come back untouched, since booking them as a sale would overwrite figures that
    // follow other rules.
    if (record.is_deleted || isPurchase || hasOwnMoneyForm(record) || toNumber(record.amount) < 0)
      return record;

    let event = withTitlePrice(record);
    // The title's price has been tried by now, so an earlier price only fills a gap, and only for
    // a new event. The lookup needs the finance right because its result is shown in a message.
    const mayLookBack = isNew && !event.amount && hasFinancePermission();
    const past = mayLookBack ? lookupPastSchedulePrice(event.title, event.client_name, event.id) : undefined;
    if (past) {
      event = { ...event, amount: past.totalAmount, client_name: event.client_name || past.clientName };
      const text = `💰 과거 단가 자동책정: ${describePastPrice(past)}원 → 매출장부 [🚨 미수금]에 자동 기입되었습니다!`;
      // Shown a moment later, after the event has been returned to the caller.
      setTimeout(() => showToast(text, 'success'), 60);
    }
    // Read after the steps above, which may have added rows and a VAT mode.
    const data = getLedgerData(event);
    const total = toWon(event.amount || data.totalAmount);
    // Without an amount there is nothing to book, and the event stays out of the sales.
    if (!total) return event;

    // A price taken from the past brings its own tax mode, or the same total would be split
    // differently, but a choice by hand comes first.
    const taxMode = past && !isVatChosen ? past.taxMode : taxModeOf(event, isVatChosen);
    const { supply, vat } = figuresOf(data, total, taxMode);
    const name = past?.itemName || cleanScheduleTitleToItemName(event.title, event.client_name ?? '');
    // An event without rows gets one line for the whole total, named after the earlier item or the
    // cleaned title.
    const [line = { name: name || '매출 내역', spec: DEFAULT_SPEC, qty: 1, note: '', total }] = data.items;
    // A single booked line is the whole statement, and follows its amount.
    const isLumpSum = data.items.length <= 1 && line.qty === 1 && Boolean(line.total);
    // When VAT comes on top, the unit price is the net one. A total of 110,000 with a supply of
    // 100,000 gives a unit price of 100,000 and a tax of 10,000; in the other modes the unit price
    // is the total.
    const unitPrice = taxMode === 'vat_exclusive' ? supply : total;
    // Several rows, or a quantity other than 1, stay as entered; only a lump sum is rewritten to
    // match the total. A ledger book that is already set is kept.
    const booked = withLedgerData(
      { ...event, vat_included: taxMode === 'vat_exclusive' },
      {
        isSalesStatement: true,
        ledgerBook: data.ledgerBook || creditBook(true),
        taxMode,
        vatMode: VAT_MODE_OF[taxMode],
        supplyAmount: supply,
        vatAmount: vat,
        totalAmount: total,
        items: isLumpSum ? [{ ...line, unitPrice, supply, tax: vat, total }] : data.items,
      },
    );
    // Comes last, because it needs the settled total and writes the payment fields on top of the
    // booked sale.
    return withPaymentState(booked, total, isNew, isPaidByChoice);
  },
);
