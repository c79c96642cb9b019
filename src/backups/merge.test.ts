/*
 * Checks what merging or restoring a backup does to money and invoice marks on a job that both
 * sides have. Each test builds versions of one job under the same id, passes them as backup copy
 * and present row, and checks the resulting row or the Korean text shown to the user.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../test/fixtures';
import { booksOf } from '../../test/ledger';
import { withJobMoney } from '../books/jobs';
import { invoiceToCorrect } from '../books/rules/issued-papers';
import { getEventLedgerNums } from '../books/rules/ledger/event-figures';
import type { CalendarEvent } from '../core/types';
import { doubtsOfMerge, lossesOfRestore, withInvoicesOfHere, withMoneyOfBoth } from './merge';

/**
 * `day` sets both the location and the change time, so the location tells which version's other
 * fields were kept. It must be a single digit, since the date puts a 0 before it.
 */
const job = (received: number, day: number) => ({
  ...withJobMoney(anEvent({ id: 'job', title: '간판', client_name: '하늘카페' }), {
    total: 1_100_000,
    received,
    status: received ? 'partial' : 'unpaid',
  }),
  location: `day ${day}`,
  updated_at: `2026-03-0${day}T00:00:00.000Z`,
});

// The unpaid version is the later one in both cases, so day 6 wins while the missing 500,000 - 0
// is carried over from day 5.
test.each([
  ['there', job(500_000, 5), job(0, 6), 'day 6'],
  ['here', job(0, 6), job(500_000, 5), 'day 6'],
])('a deposit holds over a later change of something else, made %s', (_, own, copy, location) => {
  booksOf(own);
  const [merged] = withMoneyOfBoth([copy], [own]);
  expect(merged!.location).toBe(location);
  booksOf(merged!);
  expect(getEventLedgerNums(merged)).toMatchObject({ collected: 500_000, remaining: 600_000 });
  const doubts = doubtsOfMerge([own], [copy], new Map(), new Map([['(주)하늘카페', '하늘카페']]));
  expect(doubts).toContain('하늘카페 간판: 500,000원 (다른 쪽은 0원)');
  expect(doubts).toContain('• (주)하늘카페 / 하늘카페');
  // The same file once more changes nothing.
  expect(withMoneyOfBoth([copy], [merged!])).toEqual([copy]);
});

test('a restore names the payment that a colleague has noted since the backup, and nothing that is unchanged', () => {
  const backup = { events: [job(0, 5), anEvent({ id: 'same' })] };
  booksOf(job(500_000, 6));
  // Only `job` counts: `same` is unchanged, and `new` has no copy that could replace it.
  const present = { events: [job(500_000, 6), anEvent({ id: 'same' }), anEvent({ id: 'new' })] };
  const losses = lossesOfRestore(present, backup, false);
  expect(losses).toContain('일정·전표 1건도 옛 내용이 됩니다');
  expect(losses).toContain('하늘카페 간판: 500,000원 → 0원');
  expect(lossesOfRestore(backup, backup, false)).toBe('');
});

test('a sale that was invoiced since the backup stays so, and what was invoiced at another price is to be corrected', () => {
  const invoiced = (amount: number) => anEvent({ id: 'job', amount, tax_invoice_status: 'issued' });
  const backup = anEvent({ id: 'job', amount: 1_200_000, tax_invoice_status: 'unissued' });
  const restoredOver = (own: CalendarEvent) => withInvoicesOfHere([backup], [own])[0]!;
  expect(restoredOver(invoiced(1_200_000))).toMatchObject({
    amount: 1_200_000,
    tax_invoice_status: 'issued',
  });
  expect(invoiceToCorrect(restoredOver(invoiced(1_200_000)))).toBeUndefined();
  // The invoice was written for 1,100,000 but the restored sale says 1,200,000, so the invoiced
  // sum has to survive the restore.
  expect(invoiceToCorrect(restoredOver(invoiced(1_100_000)))).toMatchObject({ sum: 1_100_000 });
  // Without an issued invoice here, the copy comes back as the very same object.
  expect(restoredOver(anEvent({ id: 'job' }))).toBe(backup);
});
