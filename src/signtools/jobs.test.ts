import { expect, test } from 'vitest';
import { anEvent, TODAY } from '../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../test/ledger';
import type { CalendarEvent } from '../core/types';
import { findJobs } from './jobs';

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
  booksOf(
    job,
    savedQuote('booked', 'job'),
    savedQuote('offered', ''),
    aDocument('collection', 50_000),
    aDocument('purchase', 20_000),
  );
  expect(findJobs(PARTY, 9).map(({ id }) => id)).toEqual(['job', 'offered']);
});
