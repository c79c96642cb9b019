/** What one line of the quick entry books. */

import type { VatMode } from '../../core/types';
import { formatAmount } from '../../core/values/money';
import type { LedgerEntry } from '../entries';
import { getPartyMasterConfig } from '../party/master';
import { applyVatMode, toWon } from '../rules/amounts';
import { bookForStatement } from '../rules/books';
import { namesDownPayment } from '../rules/claims/stages';
import { getLedgerData } from '../rules/classify';
import { usualVatMode } from './carry-over';
import { settlementDirection } from './directions';
import { documentTitle } from './document';

export const BLANK_ENTRY = {
  date: '',
  party: '',
  /** Names between commas or slashes. */
  items: '',
  memo: '',
  /** The supply amount for a party whose VAT goes on top, else the total. */
  amount: 0,
  /** "cash" is "paid" from or into the till. */
  payStatus: 'unpaid' as 'unpaid' | 'prepaid' | 'paid' | 'cash',
  taxStatus: 'unissued' as 'unissued' | 'issued' | 'card' | 'cash_receipt',
};

export type QuickEntry = typeof BLANK_ENTRY;

export const partyVatMode = (party: string): VatMode => getPartyMasterConfig(party).vatCalc;

const namesIn = ({ items }: Pick<QuickEntry, 'items'>) =>
  items.split(/[,/]+/).flatMap((name) => name.trim() || []);

/**
 * With goods or work among its items, "prepaid" means a statement that is already paid. A down payment is neither, and
 * the statement of the work must find it as credit; unless it was billed by itself, with a proof of its own.
 */
export const isAdvance = (entry: Pick<QuickEntry, 'payStatus' | 'items' | 'taxStatus'>) =>
  entry.payStatus === 'prepaid' &&
  (!entry.items || (entry.taxStatus === 'unissued' && namesIn(entry).every(namesDownPayment)));

/** An advance is the money that moved: nothing goes on top of it. */
export const vatModeOfEntry = (entry: QuickEntry, isSales: boolean): VatMode =>
  isAdvance(entry) ? 'none' : usualVatMode(entry.party, isSales, namesIn(entry));

export const amountsOf = (entry: QuickEntry, isSales: boolean) =>
  applyVatMode(toWon(entry.amount), vatModeOfEntry(entry, isSales));

const advance = (entry: QuickEntry, isSales: boolean): LedgerEntry => ({
  direction: settlementDirection(isSales, true),
  party: entry.party,
  date: entry.date,
  memo: [entry.items, entry.memo].filter(Boolean).join(' · '),
  amount: toWon(entry.amount),
  columns: (document) => ({
    description: `[${isSales ? '선입전표' : '선지급전표'} 수기 기장] ${document.client_name} / ${getLedgerData(document).ledgerBook} / ${formatAmount(document.paid_amount ?? 0)}원`,
  }),
});

function statement(entry: QuickEntry, isSales: boolean, book: string): LedgerEntry {
  const { party, date, memo, amount, payStatus, taxStatus } = entry;
  const goods = namesIn(entry).join(', ') || `${party} ${isSales ? '출고·납품' : '자재·외주 매입'}`;
  const isCard = taxStatus === 'card';
  const isCash = payStatus === 'cash' && !isCard;
  const paymentMethod = isCard ? '카드' : isCash ? '현금' : '계좌이체';
  const isPaid = payStatus === 'paid' || payStatus === 'cash';
  const [kind, fallback] = isSales
    ? ['[출고·매출전표 수기 기장]', '매출']
    : ['[매입 거래명세표 수기 기장]', '매입'];
  return {
    direction: isSales ? 'sales' : 'purchase',
    ...{ party, date, memo, amount, payStatus: isPaid ? 'paid' : payStatus },
    vatMode: vatModeOfEntry(entry, isSales),
    // A card slip stands in the card's book, by which the month is checked, and cash in that of the till.
    payMethod: isCash ? '현금' : isCard && isPaid ? '카드' : undefined,
    ledgerBook: book && !isCash ? bookForStatement(book, isSales) : undefined,
    // One price for all of them is one line on paper: nobody knows what each of them costs.
    items: [{ name: goods, note: isSales ? '출고매출' : '매입' }],
    columns: {
      title: documentTitle(isSales, party, goods, memo),
      description: `${kind} ${party} / ${entry.items || fallback} / 합계 ${formatAmount(amountsOf(entry, isSales).total)}원`,
      tax_invoice_status: taxStatus,
      payment_method: paymentMethod,
    },
    data: { paymentMethod },
  };
}

/** `book` is the one selected in the manager, if any. The entry's texts are trimmed. */
export const quickLedgerEntry = (entry: QuickEntry, isSales: boolean, book: string): LedgerEntry =>
  isAdvance(entry) ? advance(entry, isSales) : statement(entry, isSales, book);
