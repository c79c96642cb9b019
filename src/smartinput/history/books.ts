/** The payment books that a field offers. */

import { bankBook, CASH_BOOK, creditBook, noteBook } from '../../books/rules/books';
import { getPartyLedgers } from '../../books/rules/ledger/ledgers';
import { derived } from '../../core/data/derived';
import { searchTextOf } from './parties';

/**
 * Splits at a comma followed by white space, and \s also matches the line breaks inside the
 * template texts. The space in "케이뱅크 (K뱅크)" has no comma before it and stays part of the name.
 */
const listOf = (names: string) => names.split(/,\s+/);

const ALL_BANKS =
  listOf(`카카오뱅크, 토스뱅크, 케이뱅크 (K뱅크), 기업은행, 국민은행, 신한은행, 우리은행, 하나은행,
  농협은행, 지역농협 (단위농협), 새마을금고, 신협, 우체국, SC제일은행, 한국씨티은행, 산업은행, 수협은행, 부산은행,
  경남은행, iM뱅크 (대구은행), 광주은행, 전북은행, 제주은행, 저축은행`);
const ALL_CARDS =
  listOf(`신용카드, 체크카드, 카드체크기, 국민카드, 신한카드, 삼성카드, 현대카드, 롯데카드, 우리카드,
  하나카드, 농협카드, BC카드, 기업카드, 카카오페이, 토스페이, 네이버페이`);
const NOTES = [noteBook(true), noteBook(false)];

/**
 * An empty or unknown method reaches the last line, which offers both credit books, the side's own
 * first. For '은행' the bank book comes first, then 24 banks, so the credit book is at index 25.
 */
function standardBooks(payMethod: string, isSales: boolean): string[] {
  const credit = creditBook(isSales);
  if (payMethod === '은행') return [bankBook(), ...ALL_BANKS, credit, CASH_BOOK, ...ALL_CARDS];
  if (payMethod === '카드') return [...ALL_CARDS, ...ALL_BANKS, credit, CASH_BOOK];
  if (payMethod === '현금') return [CASH_BOOK, ...ALL_BANKS, ...ALL_CARDS, credit];
  if (payMethod === '어음') return [...NOTES, ...ALL_BANKS, credit];
  return [credit, creditBook(!isSales), CASH_BOOK, ...ALL_BANKS, ...ALL_CARDS, ...NOTES];
}

const turnoverOf = (isSales: boolean) =>
  derived(['cal_events'], () => {
    const books = new Map<string, { count: number; total: number }>();
    for (const ledger of getPartyLedgers(isSales).values()) {
      for (const { ledgerBook, totalAmount, paidAmount } of ledger) {
        const { count = 0, total = 0 } = books.get(ledgerBook) ?? {};
        // A row without a positive total, such as a mere payment, counts with the amount paid.
        books.set(ledgerBook, {
          count: count + 1,
          total: total + (totalAmount > 0 ? totalAmount : paidAmount),
        });
      }
    }
    return books;
  });

/**
 * Built once per side, so that each keeps its own derived result between calls.
 */
const [salesTurnover, purchaseTurnover] = [turnoverOf(true), turnoverOf(false)];

/** The books that suit the payment method first, then any other that the side uses. */
export function collectErpBookItems(payMethod: string, isSales: boolean) {
  const turnover = isSales ? salesTurnover() : purchaseTurnover();
  // A Set keeps the first occurrence, so a standard book that was also used stays in its standard
  // place and only gains its count.
  return [...new Set([...standardBooks(payMethod, isSales), ...turnover.keys()])].map((name) => ({
    name,
    ...(turnover.get(name) ?? { count: 0, total: 0 }),
    isBank: ALL_BANKS.includes(name) || name === bankBook(),
    isCard: ALL_CARDS.includes(name),
    searchText: searchTextOf(name),
  }));
}

export type BookComboItem = ReturnType<typeof collectErpBookItems>[number];
