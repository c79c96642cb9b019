/*
 * Checks the statement text for a client and the sum named by "all paid", using small books made
 * for each case. booksOf both returns the events and sets the books that the tested functions look
 * up by client name, so it has to run before them. A second call replaces the books of the first.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../test/fixtures';
import { aDocument, anOpeningBalance, booksOf, PARTY } from '../../test/ledger';
import { addDays, today } from '../core/values/dates';
import { sumToSettle } from '../ledger/row-actions';
import { clientStatementText } from './texts';

test('a client reads which part of the money was paid in advance', () => {
  const sale = (amount: number, paid = 0) =>
    aDocument('sales', amount, { id: 's', date: '2026-03-02', paid });
  // Only the sale is passed on. The prepaid money must therefore reach the text through the
  // client's ledger.
  const linesOf = (...documents: Parameters<typeof booksOf>) => {
    const events = booksOf(...documents).filter(({ id }) => id === 's');
    return clientStatementText(PARTY, events);
  };
  // 154,000 paid on the sale plus 500,000 in advance makes 654,000.
  expect(linesOf(sale(154_000, 154_000), aDocument('prepaid_in', 500_000))).toContain(
    '기입금 합계: 654,000원\n   (그중 미리 받은 금액: 500,000원)',
  );
  expect(linesOf(sale(154_000, 154_000))).not.toContain('미리 받은');
});

test('an old debt stands beside the sales, so that the sums lead to what is owed', () => {
  const [, sale] = booksOf(
    anOpeningBalance('sales', 150_000, PARTY, '2026-03-01'),
    aDocument('sales', 330_000, { date: '2026-03-02' }),
    aDocument('collection', 100_000),
    // Paid already, but planned for a later day.
    aDocument('sales', 70_000, { date: addDays(today(), 7), paid: 70_000 }),
  );
  // 150,000 + 330,000 - 100,000 = 380,000. The 70,000 paid for the later job must not raise the
  // received sum.
  expect(clientStatementText(PARTY, [sale!])).toContain(
    '전기이월 미수금: 150,000원\n💰 총 청구 합계: 330,000원\n💵 기입금 합계: 100,000원\n📌 잔여 미수금: 380,000원',
  );
});

test('a client reads what the work is called, not how the firm files it', () => {
  const sale = anEvent({ title: '[시공/설치] 간판 교체', client_name: PARTY, amount: 110_000 });
  expect(clientStatementText(PARTY, [sale])).toContain(`[${sale.start_date}] 간판 교체\n`);
});

test('a client is called by the name it has itself, whatever tells it from its namesake', () => {
  const [sale] = booksOf(
    aDocument('sales', 80_000, { party: '김영수(4444)' }),
    aDocument('sales', 150_000, { party: '김영수' }),
    aDocument('sales', 50_000, { party: '카페(1997)' }),
  );
  // The bracketed ending goes only where the books also hold the same name without it. The café
  // has no such namesake and keeps its brackets.
  expect(clientStatementText('김영수(4444)', [sale!])).toContain('📑 [김영수 거래명세');
  expect(clientStatementText('카페(1997)', [])).toContain('📑 [카페(1997) 거래명세');
});

test('"all paid" names the money that is still to come in, and the credit beside it', () => {
  booksOf(aDocument('sales', 1_100_000), aDocument('prepaid_in', 300_000));
  // Both books leave 1,100,000 - 300,000 = 800,000, but only prepaid money is named as credit.
  expect(sumToSettle(PARTY, true)).toBe('총 800,000원, 선입금 300,000원 충당');
  booksOf(aDocument('sales', 1_100_000), aDocument('collection', 300_000));
  expect(sumToSettle(PARTY, true)).toBe('총 800,000원');
});
