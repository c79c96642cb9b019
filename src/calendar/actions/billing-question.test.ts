/*
 * Puts one job or one ledger entry into the books and asks `sameSaleOf` whether a new bill repeats
 * it. A match is expected across the two kinds, not within one, and for the same sum at a near
 * date.
 */
import { expect, test } from 'vitest';
import { anEvent, TODAY } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { sameSaleOf } from '../../books/rules/repeats';
import { addDays } from '../../core/values/dates';

const JOB = anEvent({ client_name: PARTY, title: '간판', amount: 330_000, payment_status: 'unpaid' });
/**
 * Paid in full: a new entry is then a sale of its own, but money told again soon after is a
 * repeat.
 */
const PAID = { ...JOB, paid_amount: 330_000, payment_status: 'paid' as const };
const ENTRY = aDocument('sales', 330_000, { date: TODAY });

test.each([
  ['a job after its entry', ENTRY, { isJob: true }, true],
  ['an entry after its job', JOB, {}, true],
  ['a second job', JOB, { isJob: true }, false],
  ['a second entry', ENTRY, {}, false],
  ['another sum', ENTRY, { isJob: true, amount: 550_000 }, false],
  ['a job two months later', ENTRY, { isJob: true, date: addDays(TODAY, 60) }, false],
  ['an entry after a job that is paid', PAID, {}, false],
  ['the money of that job, told once more', PAID, { isPaid: true }, true],
  ['money for the same a month later', PAID, { isPaid: true, date: addDays(TODAY, 30) }, false],
])('%s', (_, stored, bill, isSame) => {
  booksOf(stored);
  // The bill is dated five days after TODAY unless the case brings its own date or sum.
  const found = sameSaleOf({ party: PARTY, amount: 330_000, date: addDays(TODAY, 5), ...bill });
  expect(found?.totalAmount).toBe(isSame ? 330_000 : undefined);
});
