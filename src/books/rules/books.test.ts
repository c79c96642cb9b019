import { expect, test } from 'vitest';
import { state } from '../../core/state';
import type { Memo } from '../../core/types';
import { uuid } from '../../core/values/ids';
import { SUPPLIER_MEMO_SCOPE } from '../profile';
import { bankBook } from './books';

test.each([
  ['국민은행 123456-78-901234 (주)하나광고', '국민은행'],
  ['농협 351-0000-1234-56 예금주 김대표', '농협은행'],
  ['3333-01-1234567 카카오뱅크', '카카오뱅크'],
  ['351-0000-1234-56', '보통예금'],
  ['', '보통예금'],
])('money that comes into the account "%s" stands in the book %s', (bankAccount, book) => {
  const content = JSON.stringify({ companyName: '하나광고', bankAccount });
  state.memos = [{ id: uuid(), scope: SUPPLIER_MEMO_SCOPE, content } as Memo];
  expect(bankBook()).toBe(book);
});
