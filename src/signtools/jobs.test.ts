import { expect, test } from 'vitest';
import { anEvent, TODAY } from '../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../test/ledger';
import { findJobs } from './jobs';

test('a payment or a purchase is no job to make a proof or a photo report of', () => {
  const job = anEvent({
    id: 'job',
    title: '간판 시공',
    client_name: PARTY,
    amount: 50_000,
    start_date: TODAY,
  });
  booksOf(job, aDocument('collection', 50_000), aDocument('purchase', 20_000));
  expect(findJobs(PARTY, 9).map(({ id }) => id)).toEqual(['job']);
});
