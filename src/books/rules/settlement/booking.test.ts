/*
 * Tests what booking, editing, deleting, restoring and undoing do to a party's statements,
 * vouchers and balance. A test fills the books with `booksOf`, asks a booking function for the
 * changed rows and hands these to `applyRows`; until then nothing is stored. Expectations then
 * read the ledger rows and the signed balance, which must agree on where the money went. Order
 * matters throughout: an edit is built from the stored row of that moment, and two devices are
 * imitated by computing both results before either is applied.
 */
import { describe, expect, test } from 'vitest';
import { anEvent } from '../../../../test/fixtures';
import { aDocument, anOpeningBalance, applyRows, booksOf, PARTY } from '../../../../test/ledger';
import { findRow } from '../../../core/data/rows';
import { state } from '../../../core/state';
import { combineVersions } from '../../../core/sync/merge/combine';
import type { CalendarEvent } from '../../../core/types';
import { formatAmount } from '../../../core/values/money';
import { withLedgerData } from '../classify';
import { computePartySignedBalance, findLedgerRow, getPartyLedger } from '../ledger/ledgers';
import {
  asUnsettled,
  bookDocument,
  deleteWithSettlement,
  restoreWithSettlement,
  revertWithSettlement,
  saveWithSettlement,
  setPaymentByHand,
} from './booking';
import { togglePayment } from './payment-badge';

/**
 * The raw event, from which edits are built. `row` below gives the ledger's reading of the same
 * id, with paid amount and credit.
 */
const stored = (id: string) => findRow('cal_events', id)!;
const row = (id: string) => findLedgerRow(id)!;
const paid = (...ids: string[]) => ids.map((id) => row(id).paidAmount);
const credit = (...ids: string[]) => ids.map((id) => row(id).unallocatedCredit);
/**
 * Above zero the client still owes, below zero the firm holds more of his money than it has
 * billed.
 */
const balance = () => computePartySignedBalance(PARTY, true);
/**
 * Computes and applies in one step. Tests that need `appliedTotal`, or results from two devices,
 * call `bookDocument` themselves.
 */
const book = (document: CalendarEvent) => applyRows(bookDocument(document).rows);
const sale = (id: string, total: number, date = '2026-03-01') => aDocument('sales', total, { id, date });

// The sales are entered as c, a, b, so only their dates can give the right order. The two foreign
// documents are older than all of them, and would be paid first if party or side were ignored. The
// spaces around the client's name must not make another party of it.
test('a collection pays the oldest statements of its own party and side, and keeps the rest as credit', () => {
  booksOf(
    sale('c', 40_000, '2026-03-03'),
    anEvent({
      id: 'a',
      amount: 30_000,
      client_name: ` ${PARTY} `,
      start_date: '2026-03-01',
      color: '#123456',
    }),
    sale('b', 50_000, '2026-03-02'),
    aDocument('sales', 9000, { id: 'other party', party: '다른 곳', date: '2026-01-01' }),
    aDocument('purchase', 9000, { id: 'other side', date: '2026-01-01' }),
    aDocument('collection', 100_000, { id: 'v', date: '2026-03-09' }),
  );
  // 100,000 goes 30,000 to 'a' and 50,000 to 'b', and the last 20,000 covers half of 'c'.
  expect(paid('a', 'b', 'c', 'other party', 'other side')).toEqual([30_000, 50_000, 20_000, 0, 0]);
  // The job is paid on the voucher's day, not on its own, and being paid leaves its colour alone.
  expect(stored('a')).toMatchObject({
    payment_status: 'paid',
    paid_amount: 30_000,
    paid_at: '2026-03-09',
    color: '#123456',
  });
  expect(stored('b').color).toBe('#0ea5e9');
  // Passing the stored voucher corrects it instead of adding another. 150,000 less the 120,000 of
  // all three sales leaves 30,000; were the first 100,000 still counted, the credit would be
  // 130,000.
  book(aDocument('collection', 150_000, {}, stored('v')));
  expect([...paid('c'), ...credit('v'), balance()]).toEqual([40_000, 30_000, -30_000]);
});

// A write-off is no money received. When its sale shrinks or goes away, the freed part may not
// become credit, or it would pay a sale that nobody has paid.
test.each<[string, () => CalendarEvent[]]>([
  ['is deleted', () => deleteWithSettlement(['a'])],
  ['is cheaper', () => saveWithSettlement({ ...stored('a'), amount: 60_000 })],
  ['is given to another client', () => saveWithSettlement({ ...stored('a'), client_name: '다른 곳' })],
])('a write-off whose sale %s is worth nothing to the next one, and closes its own again', (_, change) => {
  for (const isOlder of [false, true]) {
    booksOf(sale('a', 100_000), aDocument('collection', 100_000, { id: 'lost', ledgerBook: '대손' }));
    // Earlier versions only noted what it closes now.
    if (isOlder) applyRows([withLedgerData(stored('lost'), { writtenOff: undefined })]);
    // Taken before the change, because the undo needs the version to go back to.
    const before = stored('a');
    applyRows(change());
    // Booked after the change, so that any credit set free by it would show up here as a payment.
    book(sale('b', 50_000));
    expect([...paid('b'), ...credit('lost'), balance()]).toEqual([0, 0, 50_000]);
    // A deleted sale comes back by restoring, an edited one by reverting. Either way the write-off
    // closes the full 100,000 again and 'b' stays open.
    applyRows(stored('a').is_deleted ? restoreWithSettlement(['a']) : revertWithSettlement(before));
    expect([...paid('a', 'b'), balance()]).toEqual([100_000, 0, 50_000]);
  }
});

test('of a sale that one device writes off while the other notes its payment, nothing is written off', () => {
  const [bill] = booksOf(sale('a', 100_000));
  // Both documents are booked on the same untouched books, as two devices would do. `_base` hands
  // the merge the version of the sale from which both started.
  const [payment, writeOff] = ['', '대손'].map((ledgerBook) =>
    bookDocument(aDocument('collection', 100_000, { ledgerBook })).rows.map((each) =>
      each.id === 'a' ? { ...each, _base: bill! } : each,
    ),
  );
  const [own, theirs] = [writeOff!, payment!].map((rows) => rows.find(({ id }) => id === 'a')!);
  // The merged sale comes last, so that it stands instead of the two versions before it.
  applyRows([...payment!, ...writeOff!, combineVersions('cal_events', own!, theirs!, true)]);
  // The payment closes the sale and the write-off shrinks to 0. If both counted, the balance would
  // be -100,000.
  expect([...paid('a', writeOff![0]!.id), balance()]).toEqual([100_000, 0, 0]);
});

test('an advance pays nothing that is already open; a new statement uses advances before leftovers', () => {
  booksOf(
    aDocument('payment', 20_000, { id: 'leftover', date: '2026-01-01' }),
    aDocument('prepaid_out', 10_000, { id: 'advance', date: '2026-02-01' }),
  );
  // The advance gives its 10,000 first although the leftover is older; the leftover adds 15,000
  // and keeps 5,000.
  const { rows, appliedTotal } = bookDocument(aDocument('purchase', 25_000, { id: 's', date: '2026-03-05' }));
  applyRows(rows);
  expect([appliedTotal, ...credit('advance', 'leftover')]).toEqual([25_000, 0, 5000]);
  // Both vouchers are earlier than the statement, so it counts as paid on its own day.
  expect(stored('s')).toMatchObject({ paid_at: '2026-03-05', payment_status: 'expense' });
  expect(row('s').isPrepaidApplied).toBe(true);

  // Corrected, or given back in part, it goes on paying what it has paid.
  book(aDocument('prepaid_out', 12_000, {}, stored('advance')));
  // The statement is already full, so the 2,000 that the advance has gained stays as credit.
  expect([...paid('s'), ...credit('advance')]).toEqual([25_000, 2000]);
  expect(row('s').isPrepaidApplied).toBe(true);
  book(aDocument('prepaid_out', 8000, {}, stored('advance')));
  // 8,000 from the advance and the same 15,000 as before from the leftover.
  expect([...paid('s'), ...credit('advance')]).toEqual([23_000, 0]);
});

test('the rest of a price closes a job of which a part was paid in advance', () => {
  booksOf(
    sale('s', 130_000),
    aDocument('prepaid_in', 30_000, { id: 'advance' }),
    aDocument('collection', 60_000, { id: 'part' }),
  );
  // The sale was open before the advance came, so the advance waits and only the collection pays.
  expect([...paid('s'), ...credit('advance')]).toEqual([60_000, 30_000]);
  book(aDocument('collection', 40_000, { id: 'rest' }));
  // 40,000 alone would leave 30,000 open, exactly what the advance holds. So it is used now:
  // 60,000 + 40,000 + 30,000.
  expect([...paid('s'), ...credit('advance', 'rest')]).toEqual([130_000, 0, 0]);
  applyRows(deleteWithSettlement(['rest']));
  // Without the last collection the advance remains in the sale: 60,000 + 30,000.
  expect([...paid('s'), balance()]).toEqual([90_000, 40_000]);
});

describe('a statement of 50,000 of which a collection paid 30,000', () => {
  const start = () => booksOf(sale('s', 50_000), aDocument('collection', 30_000, { id: 'v' }));

  test.each<[string, () => CalendarEvent[], number]>([
    ['marked unpaid', () => setPaymentByHand(['s'], 'unpaid'), 0],
    ['marked with less', () => setPaymentByHand(['s'], 10_000), 10_000],
    [
      'saved as unpaid',
      () => saveWithSettlement({ ...stored('s'), payment_status: 'unpaid', paid_amount: 0 }),
      0,
    ],
  ])('%s outside the ledger, the collection still counts', (_, mark, direct) => {
    start();
    applyRows(mark());
    // The mark replaces what the voucher had paid into the statement, and the voucher gets its
    // 30,000 back as credit. The balance counts both: marked with 10,000, it is 50,000 - 10,000 -
    // 30,000 = 10,000.
    expect([...paid('s'), ...credit('v'), balance()]).toEqual([direct, 30_000, 20_000 - direct]);
  });

  // The extra brackets keep the ids together as one argument; otherwise `test.each` would spread
  // them over two.
  test.each([[['s', 'v']], [['v', 's']]])('deleted and restored as %j, the money counts once', (ids) => {
    start();
    applyRows(deleteWithSettlement(ids));
    expect(getPartyLedger(PARTY, true)).toEqual([]);
    // Restored one at a time, so that in one case the statement comes back without its voucher,
    // and in the other the voucher without its statement.
    for (const id of ids) applyRows(restoreWithSettlement([id]));
    expect([...paid('s'), ...credit('v'), balance()]).toEqual([30_000, 0, 20_000]);
  });

  // The collection of 30,000 stays with the party whatever happens to the statement. At 10,000 the
  // balance is 10,000 - 30,000, and with another client only the -30,000 is left.
  test.each<[Partial<CalendarEvent>, number]>([
    [{ amount: 10_000 }, -20_000],
    [{ amount: 80_000 }, 50_000],
    [{ client_name: '다른 곳' }, -30_000],
    [{ title: '제목만' }, 20_000],
  ])('edited in the calendar to %j, the balance is %d', (fields, expected) => {
    start();
    applyRows(saveWithSettlement({ ...stored('s'), ...fields }));
    expect(balance()).toBe(expected);
    // The description repeats the total in words, so it has to follow the edit.
    expect(stored('s').description).toContain(`합계 ${formatAmount(row('s').totalAmount)}원`);
  });

  // The results are dropped on purpose. A function that changed a stored row in place would alter
  // the books even when its result is never applied.
  test('booking writes nothing into the stored rows', () => {
    const before = JSON.stringify(start());
    bookDocument(aDocument('collection', 1, {}, stored('v')));
    deleteWithSettlement(['s', 'v']);
    togglePayment('s');
    expect(JSON.stringify(state.events)).toBe(before);
  });
});

test('money of a deleted or cheaper sale pays the next open one, and a restored sale gets it back', () => {
  booksOf(
    sale('a', 100_000, '2026-03-02'),
    sale('b', 100_000, '2026-03-05'),
    aDocument('collection', 140_000, { id: 'v' }),
  );
  // Hides the imported `state` within this test.
  const state = () => [...paid('a'), ...paid('b'), ...credit('v'), balance()];
  const before = state();
  expect(before).toEqual([100_000, 40_000, 0, 60_000]);
  applyRows(deleteWithSettlement(['a']));
  // 'b' takes the 60,000 it lacked out of the 100,000 set free, and 40,000 stays as credit.
  expect([...paid('b'), ...credit('v'), balance()]).toEqual([100_000, 40_000, -40_000]);
  applyRows(restoreWithSettlement(['a']));
  // The restored sale takes its 100,000 back, so 'b' falls to 40,000 again.
  expect(state()).toEqual(before);
  const earlier = stored('a');
  applyRows(deleteWithSettlement(['a']));
  // Undoing a deletion through the history must end the same way as the trash. The second argument
  // is the version that is being undone.
  applyRows(revertWithSettlement(earlier, stored('a')));
  expect(state()).toEqual(before);
  applyRows(saveWithSettlement({ ...stored('a'), amount: 70_000 }));
  // 140,000 now splits into 70,000 for each, which leaves 30,000 of 'b' open.
  expect(state()).toEqual([70_000, 70_000, 0, 30_000]);
});

test.each<[string, (earlier: CalendarEvent) => CalendarEvent[]]>([
  ['the trash', () => restoreWithSettlement(['advance'])],
  ['the history', (earlier) => revertWithSettlement(earlier, stored('advance'))],
])('an advance that comes back from %s pays the sale that had used it', (_, bringBack) => {
  booksOf();
  // Booked before the sale, since an advance does not pay what is already open.
  applyRows(bookDocument(aDocument('prepaid_in', 40_000, { id: 'advance' })).rows);
  applyRows(bookDocument(sale('s', 100_000)).rows);
  const state = () => [...paid('s'), ...credit('advance'), balance()];
  const [before, earlier] = [state(), stored('advance')];
  expect(before).toEqual([40_000, 0, 60_000]);
  applyRows(deleteWithSettlement(['advance']));
  expect([...paid('s'), balance()]).toEqual([0, 100_000]);
  applyRows(bringBack(earlier));
  // The sale is open by now, and an ordinary advance would wait. This one had paid it before, so
  // it does so again.
  expect(state()).toEqual(before);
});

test.each<[string, () => CalendarEvent[]]>([
  ['noted twice, and deleted once', () => deleteWithSettlement(['twice'])],
  [
    'typed too high, and corrected',
    () => bookDocument(aDocument('collection', 1000, {}, stored('twice'))).rows,
  ],
])('a payment that was %s leaves the job open to the next payment', (_, correct) => {
  booksOf(
    sale('job', 220_000),
    aDocument('prepaid_in', 5000, { id: 'advance', date: '2026-03-02' }),
    aDocument('collection', 150_000, { id: 'first', date: '2026-03-03' }),
    aDocument('collection', 150_000, { id: 'twice', date: '2026-03-03' }),
    aDocument('collection', 48_000, { id: 'next', date: '2026-03-05' }),
  );
  // The second 150,000 found only 70,000 open, so the payment of 48,000 found nothing and became
  // credit.
  expect([...paid('job'), ...credit('next')]).toEqual([220_000, 48_000]);
  applyRows(correct());
  const kept = stored('twice').is_deleted ? 0 : 1000;
  // With the double gone, 150,000 + 48,000 are in the job, and 1,000 more if it was corrected
  // instead. The advance does not cover the rest, so it goes on waiting.
  expect([...paid('job'), ...credit('next', 'advance')]).toEqual([198_000 + kept, 0, 5000]);
  expect(balance()).toBe(17_000 - kept);
});

test('a job whose price is lowered after the last payment was still paid up on the day of that payment', () => {
  booksOf(
    anEvent({ id: 'a', amount: 880_000, client_name: PARTY, start_date: '2026-03-01', paid_amount: 500_000 }),
    aDocument('collection', 380_000, { id: 'v', date: '2026-03-05' }),
  );
  applyRows(saveWithSettlement({ ...stored('a'), amount: 860_000 }));
  // 500,000 was noted on the job itself, so the voucher now gives 360,000 and keeps 20,000. The
  // day of payment stays the voucher's, not the day of the edit.
  expect([...paid('a'), ...credit('v'), stored('a').paid_at]).toEqual([860_000, 20_000, '2026-03-05']);
});

test.each<[string, (paid: number) => CalendarEvent[]]>([
  ['in the calendar', (paid_amount) => saveWithSettlement({ ...stored('a'), paid_amount })],
  ['on the dashboard', (received) => setPaymentByHand(['a'], received)],
])('what is typed above the price of one job %s pays the next, until it is corrected', (_, receive) => {
  booksOf(sale('a', 200_000), sale('b', 100_000));
  applyRows(receive(260_000));
  // The 60,000 above the price moves on to 'b', but still belongs to what was typed on 'a'. That
  // is why the correction below can take it back.
  expect([...paid('a', 'b'), balance()]).toEqual([200_000, 60_000, 40_000]);
  applyRows(receive(200_000));
  expect([...paid('a', 'b'), balance()]).toEqual([200_000, 0, 100_000]);
});

test('money received after a change stays when the change is undone, and goes when the change was the payment', () => {
  const job = anEvent({ id: 's', client_name: PARTY });
  booksOf(job, aDocument('collection', 200_000, { id: 'v' }));
  const versions = [stored('s')];
  const change = (rows: CalendarEvent[]) => {
    applyRows(rows);
    versions.push(stored('s'));
  };
  change(saveWithSettlement({ ...stored('s'), amount: 1_000_000 }));
  change(setPaymentByHand(['s'], 500_000));
  change(saveWithSettlement({ ...stored('s'), amount: 1_300_000 }));
  // The 500,000 marked by hand includes the 200,000 of the collection, so the balance is 1,300,000
  // - 500,000.
  expect(balance()).toBe(800_000);
  // Undoes the change that led from version `at` to the next. Given both, the undo can tell what
  // that change did from what came later.
  const undone = (at: number) => {
    applyRows(revertWithSettlement(versions[at]!, versions[at + 1]));
    return balance();
  };
  // Latest change first: the old price gives 1,000,000 - 500,000, without the payment by hand only
  // the collection counts, and without a price its 200,000 is all credit.
  expect([undone(2), undone(1), undone(0)]).toEqual([500_000, 800_000, -200_000]);
  applyRows(setPaymentByHand(['s'], 300_000));
  // The 300,000 came after the price was set, so undoing the price once more must not remove it.
  expect([balance(), undone(0)]).toEqual([-500_000, -500_000]);
});

test('two collections entered on two offline devices both count, though one version of the statement is lost', () => {
  booksOf(sale('s', 100_000));
  // Neither device knows of the other's collection, so each returns its own version of the
  // statement.
  const [office, phone] = [30_000, 50_000].map(
    (amount) => bookDocument(aDocument('collection', amount)).rows,
  );
  applyRows([...office!, ...phone!]);
  // Whichever version of the statement survives, both vouchers count: 100,000 - 30,000 - 50,000.
  expect(balance()).toBe(20_000);
  book(aDocument('collection', 20_000));
  expect(balance()).toBe(0);
});

test('collections entered on two offline devices leave no statement open that their money covers', () => {
  booksOf(sale('a', 100_000, '2026-03-01'), sale('b', 25_000, '2026-03-02'));
  const before = stored('a');
  // Each device finds the whole of 'a' open and pays all its money into it, 125,000 together for a
  // sale of 100,000.
  const [office, phone] = [70_000, 55_000].map(
    (amount, at) => bookDocument(aDocument('collection', amount, { id: `v${at}` })).rows,
  );
  const [mine, theirs] = [office!, phone!].map((rows) => rows.find(({ id }) => id === 'a')!);
  const merged = combineVersions('cal_events', { ...mine!, _base: before }, theirs!, true);
  applyRows([...office!, ...phone!, merged]);
  // The 25,000 too much in 'a' has to move on to 'b', which closes both.
  expect([...paid('a', 'b'), ...credit('v0', 'v1'), balance()]).toEqual([100_000, 25_000, 0, 0, 0]);
  // The next change stores it, and nothing moves any more.
  book(sale('c', 10_000, '2026-03-03'));
  // Compared by identity, not by content: the ledger must be reading the stored objects
  // themselves, with no corrected copies in between.
  expect(['a', 'b', 'v0', 'v1'].map((id) => row(id).rawEvent === stored(id))).toEqual(Array(4).fill(true));
  expect([...paid('a', 'b', 'c'), balance()]).toEqual([100_000, 25_000, 0, 10_000]);
});

test('a sale that was deleted along with a payment of it keeps what was paid on itself', () => {
  booksOf(sale('s', 250_000), aDocument('collection', 180_000, { id: 'v' }));
  // The collection has paid 180,000, so the mark adds 70,000 on the sale itself.
  applyRows(setPaymentByHand(['s'], 'paid'));
  applyRows(deleteWithSettlement(['v', 's']));
  for (const id of ['s', 'v']) applyRows(restoreWithSettlement([id]));
  // 70,000 of its own and 180,000 from the voucher. Had the sale come back as wholly paid on
  // itself, the voucher would be left with credit.
  expect([...paid('s'), ...credit('v'), balance()]).toEqual([250_000, 0, 0]);
});

test('what comes in above an old balance pays the next sale', () => {
  booksOf({ ...anOpeningBalance('sales', 200_000), id: 'old' }, sale('s', 80_000));
  applyRows(setPaymentByHand(['old'], 250_000));
  expect([...paid('old', 's'), balance()]).toEqual([200_000, 50_000, 30_000]);
});

test('a deposit stays when its job is marked as paid before it has a price', () => {
  booksOf();
  applyRows(saveWithSettlement(anEvent({ id: 'job', client_name: PARTY, paid_amount: 50_000 })));
  // Saving once more without touching the money must not turn the deposit into a settlement.
  applyRows(saveWithSettlement({ ...stored('job'), location: '마포구' }));
  expect(stored('job').paid_at, 'a deposit settles nothing').toBeFalsy();
  applyRows(setPaymentByHand(['job'], 'paid'));
  // Without a price there is no sum to set as paid, and the 50,000 already received must not be
  // overwritten with 0.
  expect([balance(), stored('job').payment_status]).toEqual([-50_000, 'paid']);
});

test('a deposit that was for another bill goes on paying it when it is marked as paid or corrected', () => {
  booksOf();
  const deposit = anEvent({ id: 'deposit', client_name: PARTY, paid_amount: 50_000 });
  applyRows(saveWithSettlement(withLedgerData(deposit, { paysOthers: true })));
  book(sale('s', 200_000));
  // The three marks build on each other, so their order is part of the test.
  const after = (payment: 'paid' | 'unpaid' | number) => {
    applyRows(setPaymentByHand(['deposit'], payment));
    return [...paid('s'), balance()];
  };
  expect(after('paid')).toEqual([50_000, 150_000]);
  expect(after(30_000)).toEqual([30_000, 170_000]);
  expect(after('unpaid')).toEqual([0, 200_000]);
});

test('a copy is a document of its own, without the number and the payment of the first', () => {
  const [sale] = booksOf(aDocument('sales', 110_000, { paid: 110_000, payStatus: 'paid' }));
  const costReceipts = [{ party: '대림목재', date: '2026-03-01', total: 30_000 }];
  // 30,000 of the cost of 50,000 comes from a receipt for this one job, so the copy keeps only the
  // other 20,000.
  const built = withLedgerData({ ...sale!, expense_amount: 50_000 }, { costReceipts });
  const copy = asUnsettled(built);
  // The wood was used there.
  expect(copy).toMatchObject({
    amount: 110_000,
    paid_amount: 0,
    payment_status: 'unpaid',
    expense_amount: 20_000,
  });
  // Searches the whole row as text, so that the number cannot linger in the description or the
  // ledger data either.
  expect(JSON.stringify(copy)).not.toContain('V-20260101-01');
});
