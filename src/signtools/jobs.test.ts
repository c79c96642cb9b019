/*
 * Checks the two things that the pickers and papers take from the jobs: which events a search
 * finds, and what a job's work is called. The first test fills the books and searches them by the
 * customer's name, the second runs a table of titles through `workOf`.
 */
import { expect, test } from 'vitest';
import { anEvent, TODAY } from '../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../test/ledger';
import type { CalendarEvent } from '../core/types';
import { findJobs, workOf } from './jobs';

test('a payment, a purchase or the saved quote of a job is no job to make a proof or a photo report of', () => {
  const job = anEvent({
    id: 'job',
    title: '간판 시공',
    client_name: PARTY,
    amount: 50_000,
    start_date: TODAY,
  });
  const savedQuote = (id: string, linkedEventId: string) =>
    anEvent({
      ...{ id, client_name: PARTY, start_date: TODAY, payment_status: 'quote_draft' },
      quote_data: { isSavedQuoteVault: true, linkedEventId } as unknown as CalendarEvent['quote_data'],
    });
  // The wage has the customer's name in its title, so the words would match: only its being an
  // expense keeps it out.
  booksOf(
    job,
    savedQuote('booked', 'job'),
    savedQuote('offered', ''),
    anEvent({
      title: `${PARTY} 김반장 일당`,
      payment_status: 'expense',
      expense_amount: 180_000,
      start_date: TODAY,
    }),
    aDocument('collection', 50_000),
    aDocument('purchase', 20_000),
  );
  // `booked` is linked to a job that exists, so it is left out; `offered` has no link and stays.
  // The limit of 9 is above the six events, so it cuts nothing off.
  expect(findJobs(PARTY, 9).map(({ id }) => id)).toEqual(['job', 'offered']);
});

test.each([
  ['하늘카페 2호점 돌출간판 설치 850,000원 부가세 별도', '하늘카페 2호점 돌출간판 설치'],
  ['[시공/설치] 김영수 어닝 교체 120만원 선금 30만원 받음', '김영수 어닝 교체'],
  ['현수막 5장 각 3만원 VAT포함 계좌이체', '현수막 5장'],
  ['채널간판 350만원 (부가세별도)', '채널간판'],
  ['천원마트 간판 교체 비번 1004*', '천원마트 간판 교체'],
  ['전면 4500×900 채널간판 (2층)', '전면 4500×900 채널간판 (2층)'],
  ['면세점 간판 보수', '면세점 간판 보수'],
  ['하늘카페 간판 실측', '하늘카페 간판'],
  ['101동 1203호 시트 시공 (3층)', '101동 1203호 시트 시공 (3층)'],
  ['하늘카페 간판 교체 (급함, 사장님 깐깐함)', '하늘카페 간판 교체'],
])('"%s" is called "%s" on a paper', (title, work) => {
  expect(workOf(anEvent({ title }))).toBe(work);
});
