/*
 * Checks which book money lands in, from the wording of the firm's account down to the rows of a
 * client's ledger. The account is set through a memo in the shared `state`, and jobs and vouchers
 * go into `state.events`, so a test has to set both before it reads. The first test asks
 * `bankBook` directly. The others read finished ledger rows, where the account's name, the payment
 * method and the words of a title come together.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument } from '../../../test/ledger';
import { state } from '../../core/state';
import type { Memo } from '../../core/types';
import { uuid } from '../../core/values/ids';
import { SUPPLIER_MEMO_SCOPE } from '../profile';
import { bankBook } from './books';
import { findLedgerRow, getDatedLedger } from './ledger/ledgers';

/**
 * Replaces the whole memo list, so a second call renames the account instead of adding another.
 */
function nameAccount(bankAccount: string): void {
  const content = JSON.stringify({ companyName: '하나광고', bankAccount });
  state.memos = [{ id: uuid(), scope: SUPPLIER_MEMO_SCOPE, content } as Memo];
}

// In the first case 하나 is also the name of a bank, but 국민은행 stands further left and matches first.
// A short name such as 농협 gets 은행 appended, while an account without a bank's name falls back to
// 보통예금.
test.each([
  ['국민은행 123456-78-901234 (주)하나광고', '국민은행'],
  ['농협 351-0000-1234-56 예금주 김대표', '농협은행'],
  ['3333-01-1234567 카카오뱅크', '카카오뱅크'],
  ['351-0000-1234-56', '보통예금'],
  ['', '보통예금'],
])('money that comes into the account "%s" stands in the book %s', (bankAccount, book) => {
  nameAccount(bankAccount);
  expect(bankBook()).toBe(book);
});

test('rows that were read before the firm named its account move into its book', () => {
  nameAccount('');
  const job = anEvent({ amount: 110_000, payment_status: 'paid', payment_method: '계좌이체' });
  const voucher = aDocument('collection', 50_000);
  state.events = [job, voucher];
  // The events stay the same objects while the account changes between the passes, so a book kept
  // from the first pass would fail the second.
  for (const [account, book] of [
    ['', '보통예금'],
    ['기업은행 010-111111-01', '기업은행'],
  ] as const) {
    nameAccount(account);
    for (const { id } of [job, voucher]) expect(findLedgerRow(id)?.ledgerBook).toBe(book);
  }
});

test.each([
  ['장판 65만원 현금', '', '', ['현금출납부']],
  ['장판 65만원', '현금', '', ['현금출납부']],
  ['장판 65만원', '', '', ['보통예금']],
  // The title tells of the deposit alone.
  ['장판 65만원 선금 20만원 현금', '', '2026-03-05', ['보통예금']],
  ['장판 65만원 선금 20만원 현금', '', '2026-03-06', ['현금출납부', '보통예금']],
])('of "%s" by "%s" with a deposit on "%s", later money stands in %j', (title, method, depositDay, books) => {
  nameAccount('');
  state.events = [
    anEvent({
      ...{ title, payment_method: method, client_name: '하늘카페', start_date: '2026-03-05' },
      ...{ amount: 650_000, paid_amount: 650_000, payment_status: 'paid', paid_at: '2026-03-09' },
      quote_data: {
        ...{ items: [], files: [], memo: '' },
        partPayments: depositDay ? [{ date: depositDay, sum: 200_000 }] : [],
      },
    }),
  ];
  // Rows of 2026-03-05 drop out, and with them a deposit of that day. A deposit one day later
  // stays in and comes first, in cash, before the remaining 450,000 of 2026-03-09 in the bank's
  // book.
  const later = getDatedLedger('하늘카페', true).filter(({ date }) => date > '2026-03-05');
  expect(later.map(({ ledgerBook }) => ledgerBook)).toEqual(books);
});
