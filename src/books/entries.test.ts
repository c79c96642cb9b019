/*
 * Runs the booking functions against in-memory books and checks the sums, notes and refusals that
 * come back. The set-up gives one client and books without events; a test then books entries and
 * reads the balance from the same shared `state`. Bookings pile up within a test, so the order of
 * its calls and expectations is part of what it checks. Rows returned by the settlement functions
 * have to be committed or applied before a later lookup can see them.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient, anEvent } from '../../test/fixtures';
import { aDocument, applyRows, booksOf } from '../../test/ledger';
import { commitRows, findRow } from '../core/data/rows';
import { state } from '../core/state';
import type { CalendarEvent, QuoteData } from '../core/types';
import { addDays, today } from '../core/values/dates';
import { type BookedEntry, bookEntry, type LedgerEntry } from './entries';
import { moneyIn, turnoverOf } from './rules/ledger/details';
import { computePartySignedBalance, findLedgerRow } from './rules/ledger/ledgers';
import { noteOnRepeatedBill, noteOnRepeatedPayment } from './rules/repeats';
import { deleteWithSettlement, setPaymentByHand } from './rules/settlement/booking';
import { togglePayment } from './rules/settlement/payment-badge';

/**
 * The cast only quiets the type checker: a refused entry comes back with `problem` and no `event`.
 * Call `bookEntry` directly where a refusal is expected.
 */
const book = (entry: LedgerEntry) => bookEntry(entry) as BookedEntry;
/**
 * The `true` picks the sales side; a negative result is credit that the client still has.
 */
const balance = () => computePartySignedBalance('하늘카페', true);

beforeEach(() => {
  // The memo sets the VAT mode of a sale that names none, so 100,000 is booked as 110,000
  // throughout these tests.
  state.clients = [aClient({ client_name: '하늘카페', memo: '[세금: vat_exclusive]' })];
  booksOf();
});

test('a sale uses the credit of the party, whose name was typed with a space and whose VAT goes on top', () => {
  book({ direction: 'prepaid_in', party: '하늘카페', amount: 30_000 });
  const { event, ...sale } = book({
    direction: 'sales',
    party: ' 하늘 카페',
    amount: 100_000,
    items: [{ name: '현수막', qty: 2 }],
    columns: { description: '사진에서 읽음' },
    data: { createdByAi: true },
  });
  // 100,000 plus 10,000 VAT is 110,000. The advance of 30,000 pays a part of it, which takes the
  // balance from -30,000 to 80,000.
  expect(sale).toMatchObject({
    party: '하늘카페',
    amounts: { supply: 100_000, vat: 10_000, total: 110_000 },
    creditUsed: 30_000,
    balanceBefore: -30_000,
    balanceAfter: 80_000,
  });
  expect(event).toMatchObject({ client_name: '하늘카페', amount: 110_000, description: '사진에서 읽음' });
  // The spelling with spaces has found the registered client, so no second record was made.
  expect(state.clients).toHaveLength(1);
  expect(computePartySignedBalance('하늘 카페', true)).toBe(80_000);

  void commitRows({ cal_events: setPaymentByHand([event.id], 'paid') });
  expect(balance()).toBe(0);
  // Deleting the sale frees the advance that it had used, but the 80,000 marked as paid by hand
  // goes with it: the balance is -30,000, not -110,000.
  void commitRows({ cal_events: deleteWithSettlement([event.id]) });
  expect(balance()).toBe(-30_000);
});

test('a paper or a payment that a colleague has entered already is called repeated', () => {
  const date = '2026-03-15';
  // Asking also books: every call leaves its document behind for the next ones to be compared
  // with, so these lines can't be reordered.
  const repeats = (entry: Partial<LedgerEntry>) =>
    Boolean(book({ direction: 'purchase', party: '대한철물', amount: 458_700, date, ...entry }).repeatNote);
  expect(repeats({})).toBe(false);
  // A payment of the same sum and day is no repeat of the bill, since bills are compared with
  // bills and payments with payments.
  expect(repeats({ direction: 'payment' })).toBe(false);
  expect(repeats({ date: '2026-03-16' })).toBe(false);
  expect(repeats({ party: '대한 철물' })).toBe(true);
  expect(repeats({ direction: 'payment' })).toBe(true);
  // Somebody types what another has photographed.
  expect(repeats({ amount: 77_000, columns: { image_data: 'data:image/png;base64,AA==' } })).toBe(false);
  // Two days apart and still repeated, whereas the bill of 458,700 above wasn't when one day
  // apart: here the earlier one carries a photo.
  expect(repeats({ amount: 77_000, date: '2026-03-17' })).toBe(true);

  const partPayments = [100_000, 200_000].map((sum) => ({ date, sum }));
  const paid = { amount: 300_000, paid_amount: 300_000, payment_status: 'paid', paid_at: date };
  booksOf(
    anEvent({ ...paid, client_name: '하늘카페', quote_data: { partPayments } as unknown as QuoteData }),
  );
  const collect = { direction: 'collection', party: '하늘카페' } as const;
  // The sum is compared with the single part payments: 200,000 is one of them, 150,000 is neither.
  expect([200_000, 150_000].map((amount) => repeats({ ...collect, amount }))).toEqual([true, false]);
});

// Without a client the goods have to match as well; with one, the same sum on the same day is
// enough.
test.each([
  ['명함 3만원 현금', '스티커 3만원 현금', '', false],
  ['명함 3만원 현금', '명함 3만원 현금', '', true],
  ['명함 3만원 현금', '스티커 3만원 현금', '하늘카페', true],
])(
  '"%s" and "%s" of one day, sold to "%s", look like one sale: %s',
  (first, second, client_name, isRepeated) => {
    const sale = { client_name, amount: 30_000, start_date: '2026-03-15' };
    const [, last] = booksOf(anEvent({ ...sale, title: first }), anEvent({ ...sale, title: second }));
    expect(Boolean(noteOnRepeatedBill(last!))).toBe(isRepeated);
  },
);

test('two customers without a name pay the same at the counter, and seldom for the same goods', () => {
  const sell = (name: string) =>
    book({ direction: 'sales', party: '미지정 매출처', amount: 5000, payStatus: 'paid', items: [{ name }] });
  // `map` sells in order, so only the third sale finds an earlier one of the same goods.
  expect(['코팅', '컬러출력', '코팅'].map((name) => Boolean(sell(name).repeatNote))).toEqual([
    false,
    false,
    true,
  ]);
});

test('money that a voucher of today has brought to an older job is called repeated on the next one', () => {
  const job = { client_name: '하늘카페', amount: 800_000, payment_status: 'unpaid' };
  const [, next] = booksOf(anEvent({ ...job, start_date: '2026-01-05' }), anEvent(job));
  // Compares the job with a copy that has more paid on it. Nothing is stored, so the same question
  // can be asked before and after the voucher.
  const isRepeated = (paid_amount: number) => Boolean(noteOnRepeatedPayment(next, { ...next!, paid_amount }));
  expect(isRepeated(500_000)).toBe(false);
  // This goes to the January job, the oldest open one, and leaves the next job unpaid.
  book({ direction: 'collection', party: '하늘카페', amount: 500_000 });
  expect([isRepeated(500_000), isRepeated(300_000)]).toEqual([true, false]);

  // A deposit that pays the next job is the money itself.
  booksOf(
    anEvent({ ...job, id: 'next', amount: 500_000, start_date: today() }),
    aDocument('prepaid_in', 500_000, { date: today() }),
  );
  // Has to be read before `applyRows`, after which the lookup would give the paid version.
  const before = findRow('cal_events', 'next');
  const rows = togglePayment('next');
  applyRows(rows);
  expect(rows[0]).toMatchObject({ paid_amount: 500_000 });
  expect(noteOnRepeatedPayment(before, rows[0]!)).toBe('');
});

// With 300,000 owed, the voucher of 550,000 pays that and 250,000 of the job, leaving 300,000
// open. With 550,000 owed, it pays just the older debt, and the job still stands open at exactly
// the sum of a second voucher.
test.each([
  // The voucher has paid the older debt and a part of the job, so that a second one finds no bill of its sum.
  [300_000, 0, true],
  [300_000, 5, true],
  [300_000, 7, false],
  // Whoever orders the same again also pays the same again.
  [550_000, 5, false],
])(
  'beside %i owed, 550,000 that came for a job %i days ago is noted once more: %s',
  (older, ago, isNoted) => {
    const owed = { client_name: '하늘카페', payment_status: 'unpaid' as const };
    const jobs = [
      anEvent({ ...owed, amount: older, start_date: addDays(today(), -30) }),
      anEvent({ ...owed, id: 'job', amount: 550_000, start_date: addDays(today(), -20) }),
    ];
    const collect = (days: number) =>
      book({ direction: 'collection', party: '하늘카페', amount: 550_000, date: addDays(today(), -days) });
    booksOf(...jobs);
    collect(ago);
    const before = findRow('cal_events', 'job');
    const rows = togglePayment('job');
    applyRows(rows);
    // It has paid the older debt first, so that the job still looked unpaid.
    expect(Boolean(noteOnRepeatedPayment(before, rows[0]!))).toBe(isNoted);

    // Starts over with the same jobs, to try a second voucher in place of the payment badge.
    booksOf(...jobs);
    collect(ago);
    expect(Boolean(collect(0).repeatNote)).toBe(isNoted);
  },
);

test('printed amounts hold, and an entry without party or amount is refused', () => {
  // Working the VAT out of 100,000 would give 90,909 and 9,091, so these figures can only come
  // from the paper.
  const printed = { supply: 90_910, vat: 9090, total: 100_000 };
  expect(book({ direction: 'purchase', party: '새 자재상', printed }).amounts).toEqual(printed);
  expect(state.clients.map((client) => client.client_name)).toContain('새 자재상');
  for (const entry of [{ party: '', amount: 1 }, { party: '하늘카페' }])
    expect(bookEntry({ direction: 'collection', ...entry })).toHaveProperty('problem');
});

test("last year's balance isn't owed twice when the new year's ledger is opened with it", () => {
  book({ direction: 'sales', party: '하늘카페', amount: 100_000, date: '2025-12-10' });
  const opened = {
    direction: 'sales',
    party: '하늘카페',
    items: [{ name: '전기이월' }],
    date: '2026-01-01',
  } as const;
  // The balance is 110,000, VAT included, and the opening line asks for exactly that sum again.
  expect(bookEntry({ ...opened, amount: balance() })).toHaveProperty(
    'problem',
    expect.stringContaining('이미'),
  );
  // Another sum is a debt from the time before these books.
  expect(bookEntry({ ...opened, amount: 70_000 })).not.toHaveProperty('problem');
});

// A word for an earlier time isn't enough: `작년 공사 잔금` names a debt, while `작년 간판 보수` names work
// and stays a sale.
test.each([
  ['전기이월', 'opening_balance'],
  ['이월 미수금', 'opening_balance'],
  ['2025년 외상값', 'opening_balance'],
  ['(전잔액)', 'opening_balance'],
  ['전기이월 (기초 미수금)', 'opening_balance'],
  ['이월잔액(외상)', 'opening_balance'],
  ['기존 미수금', 'opening_balance'],
  ['예전 외상값', 'opening_balance'],
  ['지난달 미수금', 'opening_balance'],
  ['11월 이월 미수금', 'opening_balance'],
  ['작년 공사 잔금', 'opening_balance'],
  ['기초', 'sales'],
  ['전면간판', 'sales'],
  ['2월 잔액 정산', 'sales'],
  ['기존 간판 이전', 'sales'],
  ['작년 간판 보수', 'sales'],
])('%s, as a line of its own, is booked as %s', (name, voucherType) => {
  // The tax status is passed on purpose: an opening balance has to override it with `none`, a sale
  // has to keep it.
  const { event, amounts, balanceAfter } = book({
    direction: 'sales',
    party: '하늘카페',
    amount: 100_000,
    items: [{ name }],
    columns: { tax_invoice_status: 'unissued' },
  });
  const isOpening = voucherType === 'opening_balance';
  expect(event.quote_data).toMatchObject({ voucherType });
  // The client's VAT goes on top of a sale, and was part of the debt that is brought along.
  expect([amounts.total, event.tax_invoice_status]).toEqual(
    isOpening ? [100_000, 'none'] : [110_000, 'unissued'],
  );
  expect(balanceAfter).toBe(amounts.total);

  const again = { direction: 'sales', party: '하늘카페', amount: 100_000, items: [{ name }] } as const;
  // Tried for opening balances only, as a second sale would be booked and raise the balance
  // checked below.
  if (isOpening) expect(bookEntry(again)).toHaveProperty('problem', expect.stringContaining('이미'));
  void bookEntry({ direction: 'collection', party: '하늘카페', amount: 40_000 });
  expect(balance()).toBe(amounts.total - 40_000);
});

test('what a client had paid ahead in earlier books is no return, and pays the next sale', () => {
  const printed = { supply: -30_000, vat: 0, total: -30_000 };
  const entry = { direction: 'sales', party: '하늘카페', items: [{ name: '전기이월' }], printed } as const;
  const { event } = book(entry);
  expect(turnoverOf(findLedgerRow(event.id)!)).toBe(0);
  expect(balance()).toBe(-30_000);
  expect(book({ direction: 'sales', party: '하늘카페', amount: 100_000 })).toMatchObject({
    creditUsed: 30_000,
    balanceAfter: 80_000,
  });
  // Looked up afresh, because the sale has used this credit since; even so it doesn't count as
  // money received.
  expect(moneyIn(findLedgerRow(event.id)!)).toBe(0);
  expect(bookEntry(entry)).toHaveProperty('problem', expect.stringContaining('-30,000원'));
});

test('a payer whose name is corrected leaves no empty party, and one that was registered stays', async () => {
  state.clients = [
    aClient({ client_name: '한솔상사', memo: '[매출거래처]', contact_phone: '02-1' }),
    aClient({ client_name: '대성', memo: '[매입거래처]' }),
  ];
  const collect = (party: string, edited?: CalendarEvent) =>
    (bookEntry({ direction: 'collection', party, amount: 100_000 }, edited) as BookedEntry).event;
  const names = () => state.clients.map((client) => client.client_name).toSorted();
  const payment = collect('김철순');
  const other = collect('박영순');
  // A second payment under this name keeps its record in use when the first one is corrected
  // below.
  collect('박영순');
  expect(names()).toEqual(['김철순', '대성', '박영순', '한솔상사']);
  const corrected = collect('김철수', payment);
  collect('박영수', other);
  expect(names()).toEqual(['김철수', '대성', '박영수', '박영순', '한솔상사']);
  // Runs from the inside out: the one payment moves to both registered clients in turn and then
  // away, and their records stay although no document is left on them.
  collect('김철수', collect('대성', collect('한솔상사', corrected)));
  expect(names()).toEqual(expect.arrayContaining(['한솔상사', '대성']));
});
