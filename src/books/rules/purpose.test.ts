/*
 * Checks which purposes the rules give for money or a bill, likeliest first, against books that
 * each test fills for itself. `open` starts a firm and books documents one by one; `purposesOf`
 * gets only the fact and reads those books as shared state, so booking has to come before asking.
 * `told` turns the answers into one line of text that a table row can state. The later tests also
 * book an answer, or ask about a whole list, where one line's match changes what is left for the
 * next.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { aClient, anEvent } from '../../../test/fixtures';
import { aDocument, applyRows, PARTY } from '../../../test/ledger';
import { openFirm } from '../../../test/no-page';
import type { VoucherDirection } from '../documents/directions';
import { bookEntry, entryFor } from '../entries';
import { isPayable } from './ledger/details';
import { claimOn, getPartyLedger } from './ledger/ledgers';
import { type MoneyFact, type Purpose, purposesOf, purposesOfList } from './purpose';
import { bookDocument } from './settlement/booking';
import { paymentsOf } from './settlement/part-payments';

afterAll(() => void vi.useRealTimers());

const TODAY = '2026-12-14';
/**
 * Ten days before `TODAY`: still inside the 31 days in which a note of the same named work can be
 * replaced by its paper.
 */
const LAST_WEEK = '2026-12-04';

type Booked = [kind: 'bill' | 'money' | 'advance', sum: number, day?: string, title?: string];

/**
 * The client's direction comes first, the supplier's second; `open` picks by that position.
 */
const DOCUMENTS: Record<Booked[0], [VoucherDirection, VoucherDirection]> = {
  bill: ['sales', 'purchase'],
  money: ['collection', 'payment'],
  advance: ['prepaid_in', 'prepaid_out'],
};

/**
 * Each table row needs its own fresh books: a bill or payment left from the row before would turn
 * a 'new' into 'settles' or 'noted'.
 */
function open(isSales: boolean, books: readonly Booked[]) {
  openFirm([aClient()], `${TODAY}T09:00:00+09:00`);
  for (const [kind, sum, date = LAST_WEEK, memo = ''] of books)
    applyRows(bookDocument(aDocument(DOCUMENTS[kind][isSales ? 0 : 1], sum, { date, memo })).rows);
}

/**
 * An `onAccount` that waits has no `bill` key at all, so `in` is enough to tell it from one that
 * pays an open bill.
 */
const told = (purposes: readonly Purpose[]) =>
  purposes
    .map((each) =>
      each.is === 'rest' ? `rest of ${each.advance}` : 'bill' in each ? 'pays its bill' : each.is,
    )
    .join(', ');

const MOVED = { isMoved: true, sum: 600_000 };
const PAPER = { isPaper: true };
const BILL: Booked = ['bill', 1_000_000];
const ADVANCE: Booked = ['advance', 1_000_000];
const PAID: Booked[] = [['money', 600_000, '2026-12-11']];

/**
 * The sum is 600,000 unless a row sets another. A deposit with bills of 1,000,000 and 900,000 open
 * could pay either or wait, hence three answers. Against a single bill of 500,000, money without
 * named goods settles it and leaves 100,000 over, hence 'settles, new'. Named goods settle a bill
 * only when the sum fits what is owed: 1,000,000 does, 600,000 doesn't.
 */
const TABLE: [books: Booked[], fact: Partial<MoneyFact>, purpose: string][] = [
  [[], { ...MOVED, names: 'refund' }, 'refund'],
  [[BILL], { ...MOVED, names: 'refund' }, 'refund'],

  [[], { ...MOVED, names: 'deposit' }, 'onAccount'],
  [[ADVANCE], { ...MOVED, names: 'deposit' }, 'onAccount'],
  [[BILL], { ...MOVED, names: 'deposit' }, 'settles'],
  [[BILL, ['bill', 900_000]], { ...MOVED, names: 'deposit' }, 'pays its bill, pays its bill, onAccount'],
  [PAID, { ...MOVED, ...PAPER, names: 'deposit' }, 'noted'],

  [[], { ...MOVED, names: 'goods' }, 'new'],
  [[BILL], { ...MOVED, names: 'goods' }, 'new'],
  [[BILL], { ...MOVED, names: 'goods', sum: 1_000_000 }, 'settles'],
  [[ADVANCE], { ...MOVED, names: 'goods' }, 'new'],
  [PAID, { ...MOVED, names: 'goods' }, 'new'],
  [PAID, { ...MOVED, ...PAPER, names: 'goods' }, 'noted'],

  ...(['rest', 'nothing'] as const).flatMap((names): typeof TABLE => [
    [[], { ...MOVED, names }, 'new'],
    [[BILL], { ...MOVED, names }, 'settles'],
    [[['bill', 500_000]], { ...MOVED, names }, 'settles, new'],
    [[ADVANCE], { ...MOVED, names }, `rest of 1000000${names === 'rest' ? '' : ', onAccount'}`],
    [PAID, { ...MOVED, ...PAPER, names }, 'noted'],
    [PAID, { ...MOVED, names }, 'noted, new'],
  ]),

  [[], { names: 'goods' }, 'new'],
  [[ADVANCE], { names: 'goods' }, 'new'],
  [[['bill', 600_000, TODAY]], { names: 'goods' }, 'noted, new'],
  [[['bill', 550_000, LAST_WEEK, '간판']], { ...PAPER, names: 'goods', work: '간판 시공' }, 'replaces, new'],
  [[['bill', 550_000, LAST_WEEK, '간판']], { ...PAPER, names: 'goods', work: '배너' }, 'new'],
  [[['bill', 550_000, LAST_WEEK, '간판']], { names: 'goods', work: '간판 시공' }, 'new'],
];

test.each([true, false])('what money is for, with a client: %s', (isSales) => {
  for (const [books, fact, purpose] of TABLE) {
    open(isSales, books);
    // `fact` is spread last, so that `MOVED` and `PAPER` override these defaults; a row without
    // `MOVED` is asked about as a bill.
    const whole = {
      party: PARTY,
      isSales,
      sum: 600_000,
      date: TODAY,
      isMoved: false,
      names: 'nothing',
      ...fact,
    };
    // All rows share one test, so the message has to say which books and fact failed.
    expect(told(purposesOf(whole as MoneyFact)), JSON.stringify([books, fact])).toBe(purpose);
  }
});

test('money for a worker may be the rest of his advance, or other work', () => {
  openFirm([], `${TODAY}T09:00:00+09:00`);
  applyRows(bookDocument(aDocument('prepaid_out', 1_000_000, { party: '최미장', date: LAST_WEEK })).rows);
  const purposeOf = (names: MoneyFact['names']) =>
    told(purposesOf({ party: '최미장', isSales: false, sum: 680_000, date: TODAY, isMoved: true, names }));
  expect(purposeOf('rest')).toBe('rest of 1000000');
  expect(purposeOf('nothing')).toBe('rest of 1000000, new');
  expect(purposeOf('wages')).toBe('new, rest of 1000000');

  // That it was other work is asked once.
  const wage = { party: '최미장', date: '2026-12-10', payStatus: 'paid' } as const;
  // Dated after the advance and paid in full, this purchase shows that other work is paid
  // separately. 'rest' is answered before that is looked at, so it stays as it was.
  applyRows(bookDocument(aDocument('purchase', 200_000, wage)).rows);
  expect(purposeOf('nothing')).toBe('new');
  expect(purposeOf('rest')).toBe('rest of 1000000');
});

test.each([true, false])('the rest after an advance closes its deal, with a client: %s', (isSales) => {
  open(isSales, [ADVANCE]);
  const fact: MoneyFact = { party: PARTY, isSales, sum: 600_000, date: TODAY, isMoved: true, names: 'rest' };
  bookEntry({ ...entryFor(fact, purposesOf(fact)[0] as never), vatMode: 'inclusive' });
  const [deal] = getPartyLedger(PARTY, isSales).filter(isPayable);
  // The deal is the advance plus the rest, 1,000,000 + 600,000, with nothing open; its own
  // payments list only the 600,000.
  expect([deal?.totalAmount, deal?.unpaidAmount]).toEqual([1_600_000, 0]);
  expect(claimOn(PARTY, isSales).balance).toBe(0);
  expect(paymentsOf(deal!)).toEqual([{ date: TODAY, sum: 600_000 }]);
});

test('money for a quote that is still to be billed waits for that bill', () => {
  open(true, [ADVANCE]);
  const items = [{ name: '간판', qty: 1, unitPrice: 3_000_000 }];
  const quote = { client_name: PARTY, amount: 3_000_000, payment_status: 'none' };
  // The open quote is looked for before the rest of an advance is offered, and only on the
  // client's side.
  applyRows([anEvent({ ...quote, quote_data: { items, files: [], memo: '' } })]);
  const rest: MoneyFact = {
    party: PARTY,
    isSales: true,
    sum: 600_000,
    date: TODAY,
    isMoved: true,
    names: 'rest',
  };
  expect(told(purposesOf(rest))).toBe('onAccount');
});

test('each noted payment answers for one line of a list', () => {
  open(false, PAID);
  const line: MoneyFact = {
    ...{ party: PARTY, isSales: false, sum: 600_000, date: TODAY },
    ...{ isMoved: true, names: 'nothing', isPaper: true },
  };
  // The first line uses up the only noted payment, so its twin finds none.
  expect(purposesOfList([line, line]).map(told)).toEqual(['noted', 'new']);
  // A bank names the owner, and whoever is called as in the books comes first.
  expect(purposesOfList([{ ...line, party: '윤지혜' }]).map(told)).toEqual(['noted']);
  // The known party is matched first although it comes second, and the answers keep the order of
  // the lines.
  expect(purposesOfList([{ ...line, party: '윤지혜' }, line]).map(told)).toEqual(['new', 'noted']);
});
