/** The event that one line of the quick entry books: what the voucher form would, filled in from the line. */

import type { CalendarEvent } from '../../core/types';
import { formatAmount } from '../../core/values/money';
import { getPartyMasterConfig, pickLedgerBook, pickPaymentBook } from '../party/master';
import { applyTaxMode, toWon } from '../rules/amounts';
import { bookForStatement } from '../rules/books';
import { withLedgerData } from '../rules/classify';
import type { TaxMode } from '../rules/types';
import { settlementDirection } from './directions';
import { buildDocument, completeForm } from './document';
import { BLANK_FORM, type VoucherForm } from './form-rules';
import { BLANK_ROW } from './item-rows';

export interface QuickEntry {
  date: string;
  party: string;
  /** Names between commas or slashes. */
  items: string;
  memo: string;
  /** The supply amount for a party whose VAT goes on top, else the total. */
  amount: number;
  payStatus: 'unpaid' | 'prepaid' | 'paid';
  taxStatus: 'unissued' | 'issued' | 'card';
}

export const taxModeOf = (party: string): TaxMode => getPartyMasterConfig(party).vatCalc;

export const amountsOf = ({ amount, party }: QuickEntry) => applyTaxMode(toWon(amount), taxModeOf(party));

/** With items, "prepaid" means a statement that is already paid. */
export const isAdvance = (entry: QuickEntry) => entry.payStatus === 'prepaid' && !entry.items;

const documentOf = ({ date, party, memo, payStatus }: QuickEntry, fields: Partial<VoucherForm>) =>
  buildDocument(completeForm({ ...BLANK_FORM, date, party, memo, payStatus, ...fields }));

function advance(entry: QuickEntry, isSales: boolean): CalendarEvent {
  const { party } = entry;
  const paid = amountsOf(entry).total;
  const ledgerBook = pickPaymentBook(party);
  const direction = settlementDirection(isSales, true);
  return {
    ...documentOf(entry, { direction, paid, ledgerBook, payMethod: '은행' }),
    description: `[${isSales ? '선입전표' : '선지급전표'} 수기 기장] ${party} / ${ledgerBook} / ${formatAmount(paid)}원`,
  };
}

function statement(entry: QuickEntry, isSales: boolean, book: string): CalendarEvent {
  const { party, memo, taxStatus } = entry;
  const { supply, vat, total } = amountsOf(entry);
  const names = entry.items.split(/[,/]+/).flatMap((name) => name.trim() || []);
  if (!names.length) names.push(`${party} ${isSales ? '출고·납품' : '자재·외주 매입'}`);
  const event = documentOf(entry, {
    direction: isSales ? 'sales' : 'purchase',
    ledgerBook: book ? bookForStatement(book, isSales) : pickLedgerBook(party, isSales),
    vatMode: taxModeOf(party),
    supply,
    vat,
    total,
    items: names.map((name, index) => ({
      ...BLANK_ROW,
      name,
      note: isSales ? '출고매출' : '매입',
      ...(index === 0 && { supply, tax: vat, total }),
    })),
  });
  const paymentMethod = taxStatus === 'card' ? '카드' : '계좌이체';
  const [tag, kind, fallback] = isSales
    ? ['[출고·매출]', '[출고·매출전표 수기 기장]', '매출']
    : ['[거래명세표]', '[매입 거래명세표 수기 기장]', '매입'];
  return {
    ...withLedgerData(event, { paymentMethod }),
    title: `${tag} ${party} · ${names[0]}${memo && ` (${memo})`}`,
    description: `${kind} ${party} / ${entry.items || fallback} / 합계 ${formatAmount(total)}원`,
    tax_invoice_status: taxStatus,
    payment_method: paymentMethod,
  };
}

/** `book` is the one selected in the manager, if any. The entry's texts are trimmed. */
export const buildQuickDocument = (entry: QuickEntry, isSales: boolean, book: string) =>
  isAdvance(entry) ? advance(entry, isSales) : statement(entry, isSales, book);
