/*
 * Checks when a sale whose tax invoice was issued must have it corrected, and what the user is
 * told then. Importing the rules also fills the `recordInvoicedSum` hook, which notes on a changed
 * row what its invoice still says. Most tests book a sale, change it through the row store and
 * read the open corrections back. Toasts gather in one array shared by the tests, so whoever reads
 * it empties it first.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { changeRows, commitRows, findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { remindersOfDeleting } from '../kept-money';
import { renamedEvents } from '../party/rename';
import {
  asCorrected,
  asInvoicedNow,
  remindOfIssuedPapers,
  salesToCorrect,
  tellCorrection,
} from './issued-papers';
import { getPartyLedger } from './ledger/ledgers';
import { taxedOf } from './tax-periods';

const said: string[] = [];
showToast.wrap('listen', (_, message) => void said.push(message));

/**
 * The last day of a year, so that a few days' shift changes the month.
 */
const sale = anEvent({
  start_date: '2026-12-31',
  client_name: '금강건설',
  amount: 2_420_000,
  tax_invoice_status: 'issued',
});

/**
 * The figures of a sale whose price was changed earlier. Going from 1 to 2,420,000 then meets
 * `invoicedSum` again, so no toast is due although the price differs from the one before.
 */
const changed = { invoicedSum: 2_420_000, items: [], files: [], memo: '' } as CalendarEvent['quote_data'];

// Both wordings of the month's reminder contain "12월에서 1월로", so these rows hold whatever today's
// date is.
test.each<[what: string, before: Partial<CalendarEvent>, after: Partial<CalendarEvent>, told: string[]]>([
  ['another price', {}, { amount: 2_200_000 }, ['금액이']],
  ['another client', {}, { client_name: '하늘카페' }, ['거래처가']],
  ['another month', {}, { start_date: '2027-01-05' }, ['12월에서 1월로']],
  ['another price and month', {}, { amount: 1, start_date: '2027-01-05' }, ['금액이', '12월에서 1월로']],
  ['another day', {}, { start_date: '2026-12-28' }, []],
  ['the invoiced price', { amount: 1, quote_data: changed }, { amount: 2_420_000 }, []],
  ['no invoice yet', { tax_invoice_status: 'unissued' }, { start_date: '2027-01-05' }, []],
])('%s of an invoiced sale is spoken of', (_, before, after, told) => {
  said.length = 0;
  remindOfIssuedPapers({ ...sale, ...before }, { ...sale, ...before, ...after });
  // Comparing whole arrays checks the number and order of the toasts too: the price or client
  // comes before the month.
  expect(said).toEqual(told.map((part) => expect.stringContaining(part)));
});

const former = '금강건설 2,420,000원 → ';
// Each step is compared with what was invoiced, not with the step before. After 2,200,000 and 1,
// the noted sum is still 2,420,000, so returning to that price clears it.
test.each<[what: string, steps: Partial<CalendarEvent>[], open: string[]]>([
  ['another price', [{ amount: 2_200_000 }], [`${former}2,200,000원`]],
  ['the invoiced price again', [{ amount: 2_200_000 }, { amount: 1 }, { amount: 2_420_000 }], []],
  ['another client', [{ client_name: '하늘카페' }], [`${former}하늘카페`]],
  ['a third client', [{ client_name: '하늘카페' }, { client_name: '누리' }], [`${former}누리`]],
  ['another spelling', [{ client_name: '금강 건설' }], []],
  ['its client again', [{ client_name: '하늘카페' }, { client_name: '금강건설' }], []],
  ['both', [{ client_name: '하늘카페', amount: 9 }], [`${former}하늘카페 9원`]],
  ['the trash', [{ is_deleted: true }], [`${former}삭제`]],
  ['the trash after another price', [{ amount: 9 }, { is_deleted: true }], [`${former}삭제`]],
  ['the trash and back', [{ is_deleted: true }, { is_deleted: false }], []],
  ['the trash without an invoice', [{ tax_invoice_status: 'unissued' }, { is_deleted: true }], []],
])('an invoice is to be corrected as long as its sale has %s', async (_, steps, open) => {
  booksOf(sale);
  for (const step of steps) await changeRows('cal_events', sale.id, step);
  expect(salesToCorrect().map(tellCorrection)).toEqual(open);
  // The row is read anew because the noted sum and party are on the stored version; `sale` itself
  // has neither, and `asCorrected` would return it unchanged.
  if (open.length) await commitRows({ cal_events: [asCorrected(findRow('cal_events', sale.id)!)] });
  expect(salesToCorrect()).toEqual([]);
});

test.each([
  [{ amount: 242_000 }, 220_000],
  [{ is_deleted: true }, 0],
])('where the books alone were wrong, nothing is corrected: %o', async (change, supply) => {
  const earlier = { ...sale, start_date: '2026-10-05' };
  booksOf(earlier);
  await changeRows('cal_events', sale.id, change);
  await commitRows({ cal_events: [asInvoicedNow(findRow('cal_events', sale.id)!)] });
  expect(salesToCorrect()).toEqual([]);
  // A correction made with `asCorrected` would count today. `asInvoicedNow` adds none, so 242,000
  // leaves a supply of 220,000 on the sale's own day and 0 today.
  const taxedOn = (day: string) =>
    taxedOf(
      getPartyLedger('금강건설', true).filter(({ date }) => date === day),
      true,
      (each) => each === day,
    ).supply;
  expect([earlier.start_date, today()].map(taxedOn)).toEqual([supply, 0]);
});

test('a client that is called otherwise has its invoices, and one that is merged has both', async () => {
  booksOf(sale, { ...sale, id: 'moved' });
  await changeRows('cal_events', 'moved', { client_name: '하늘카페' });
  await commitRows({ cal_events: renamedEvents('금강건설', '금강종합건설') });
  expect(salesToCorrect().map(tellCorrection)).toEqual(['금강종합건설 2,420,000원 → 하늘카페']);
  // The invoice's party now has the same name as the moved sale's client, so nothing is left to
  // correct.
  await commitRows({ cal_events: renamedEvents('금강종합건설', '하늘카페') });
  expect(salesToCorrect()).toEqual([]);
});

test('whoever deletes a sale hears what its payments pay now, and what was written off of it', async () => {
  // The three vouchers settle the whole 200,000, and `ledgerBook` decides which reminder each one
  // gets.
  booksOf(
    aDocument('sales', 200_000, { id: 'sign' }),
    aDocument('collection', 150_000),
    aDocument('collection', 30_000, { ledgerBook: '대손' }),
    aDocument('collection', 20_000, { ledgerBook: '상계' }),
  );
  said.length = 0;
  await remindersOfDeleting(['sign'])(Promise.resolve('synced'));
  expect(said).toEqual([
    expect.stringContaining('수금 150,000원은 그대로 남아'),
    expect.stringContaining('대손 30,000원도 함께 빠졌습니다'),
    expect.stringContaining('상계 20,000원 전표가 남아'),
  ]);
});
