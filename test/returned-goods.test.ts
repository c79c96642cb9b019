/**
 * What the ledger says of invoiced sales, what is listed for correction, what the month's upload holds and what is taxed:
 * after returns, discounts, write-offs and another status they are one sum.
 */
import { beforeEach, expect, test } from 'vitest';
import { bookEntry, type LedgerEntry } from '../src/books/entries';
import { withJobMoney } from '../src/books/jobs';
import { sumOf } from '../src/books/rules/amounts';
import { asCorrected, correctionOf, salesToCorrect } from '../src/books/rules/issued-papers';
import { turnoverOf } from '../src/books/rules/ledger/details';
import { buildAllEnrichedPsmStatements, claimOn, findLedgerRow } from '../src/books/rules/ledger/ledgers';
import {
  deleteWithSettlement,
  restoreWithSettlement,
  saveWithSettlement,
} from '../src/books/rules/settlement/booking';
import { taxedOf } from '../src/books/rules/tax-periods';
import { changeRows, commitRows, findRow } from '../src/core/data/rows';
import { addDays } from '../src/core/values/dates';
import { buildInvoices } from '../src/taxmail/hometax/invoices';
import { allSales, baseStatements, exportChoice } from '../src/taxmail/hometax/selection';
import { aClient, anEvent, TODAY } from './fixtures';
import { booksOf } from './ledger';
import { openFirm } from './no-page';

/**
 * Books sales of one client, changes them in some way, and checks that the amounts still to be
 * invoiced, to be corrected and to be taxed agree. The books are filled by `book` and `returned`,
 * the entries of `CHANGES` alter them, and `told` reads the three sums back with VAT included.
 * Marking a sale as issued moves it out of the upload, and from then on a change to it has to
 * appear as a correction. The books are state that all these helpers share, so they are set up
 * anew before each test and in each round of a loop.
 */
const party = '박지영';
/**
 * The VAT comes on top of an amount booked with this: 100,000 makes 110,000, and 60,000 makes
 * 66,000.
 */
const sale = { direction: 'sales', party, date: TODAY, vatMode: 'exclusive' } as const;
const book = (entry: Partial<LedgerEntry>) => {
  // The entry is spread last, so it can replace the direction, the party or the date.
  const booked = bookEntry({ ...sale, ...entry });
  // An entry that is refused has to end the test here, or the sums would be compared without it.
  if ('problem' in booked) throw new Error(booked.problem);
  return booked.event.id;
};
const items = (name: string) => [{ name, qty: 1 }];

/**
 * Takes the supply as a positive number and books it negative: 10,000 gives a supply of -10,000,
 * VAT of -1,000 and a total of -11,000.
 */
const returned = (supply: number) =>
  book({
    printed: { supply: -supply, vat: -supply / 10, total: -supply * 1.1 },
    items: items('안내판 반품'),
  });

beforeEach(() => {
  openFirm([aClient({ client_name: party })], `${TODAY}T09:00:00+09:00`);
  booksOf();
});

/** With VAT: what the tax office will have been told once all is issued. */
function told() {
  // The choice is kept outside of this function, and a test may have set it to one month.
  // `baseStatements` is read after it.
  exportChoice.patch({ scope: 'all' });
  const invoices = buildInvoices(baseStatements(), { month: '', groupByVendor: true, mergeAllMonths: false });
  const taxed = taxedOf(buildAllEnrichedPsmStatements(true), true, () => true);
  return {
    upload: sumOf(invoices, ({ supply, vat }) => supply + vat),
    corrections: sumOf(salesToCorrect(), (event) => correctionOf(event)!.total),
    taxed: taxed.supply + taxed.vat,
  };
}

/** Each lowers the sales of 110,000 and 66,000. */
const CHANGES: Record<string, [change: (sign: string) => Promise<unknown>, less: number]> = {
  'goods came back': [async () => returned(60_000), 66_000],
  'a part came back': [async () => returned(10_000), 11_000],
  'a discount was booked as a collection': [
    async () => book({ direction: 'collection', amount: 11_000, ledgerBook: '할인' }),
    11_000,
  ],
  'it was written off': [
    async () => book({ direction: 'collection', amount: 66_000, ledgerBook: '대손' }),
    0,
  ],
  'it is only offered now': [
    async (sign) =>
      commitRows({
        cal_events: saveWithSettlement(withJobMoney(findRow('cal_events', sign)!, { status: 'offer' })),
      }),
    66_000,
  ],
  'it is an expense now': [
    async (sign) =>
      commitRows({
        cal_events: saveWithSettlement(withJobMoney(findRow('cal_events', sign)!, { status: 'expense' })),
      }),
    66_000,
  ],
};

test.each(Object.keys(CHANGES))('once invoiced, %s', async (name) => {
  const [change, less] = CHANGES[name]!;
  const banner = book({ amount: 100_000, items: items('현수막') });
  const sign = book({ amount: 60_000, items: items('안내판') });
  await changeRows('cal_events', [banner, sign], { tax_invoice_status: 'issued' });
  await change(sign);
  // With 'a part came back' that is a correction of -11,000 and 165,000 taxed. It says `0 - less`
  // because a write-off lowers nothing: `-less` would be -0 there, which `toEqual` tells from 0.
  expect(told()).toEqual({ upload: 0, corrections: 0 - less, taxed: 176_000 - less });
  // Issuing the corrections settles them, and what is taxed stays as it was.
  await commitRows({ cal_events: salesToCorrect().map(asCorrected) });
  expect(told()).toEqual({ upload: 0, corrections: 0, taxed: 176_000 - less });
  // What is sold next is invoiced whole.
  book({ amount: 60_000, items: items('안내판') });
  expect(told().upload).toBe(66_000);
});

// The first four book an entry of their own, while the last two change the sale itself. The slice
// rests on the order of the keys in `CHANGES`.
test.each(Object.keys(CHANGES).slice(0, 4))('before the invoice, %s', async (name) => {
  const [change, less] = CHANGES[name]!;
  book({ amount: 100_000, items: items('현수막') });
  await change(book({ amount: 60_000, items: items('안내판') }));
  // Nothing is issued yet, so the change goes straight into the upload and leaves nothing to
  // correct.
  expect(told()).toEqual({ upload: 176_000 - less, corrections: 0, taxed: 176_000 - less });
  const invoiced = baseStatements().map(({ id }) => id);
  await changeRows('cal_events', invoiced, { tax_invoice_status: 'issued' });
  book({ amount: 60_000, items: items('안내판') });
  // The new sale adds its 66,000 to the 176,000, and the earlier change may not be taken off a
  // second time.
  expect(told()).toEqual({ upload: 66_000, corrections: 0, taxed: 242_000 - less });
});

test.each([
  ['a part came back', '01'],
  ['a discount was booked as a collection', '01'],
  ['it was written off', '02'],
])('%s, and the rest is paid before the invoice: %s', async (name, receiptOrClaim) => {
  book({ amount: 100_000, items: items('현수막') });
  await CHANGES[name]![0](book({ amount: 60_000, items: items('안내판') }));
  // Pays whatever is still claimed after the change. A sale that was partly written off still gets
  // another code than one that was paid, though nothing is left open in either case.
  book({ direction: 'collection', amount: claimOn(party).total });
  const invoices = buildInvoices(baseStatements(), { month: '', groupByVendor: true, mergeAllMonths: false });
  // The list has one element, so this also demands that both sales are on one invoice.
  expect(invoices).toMatchObject([{ receiptOrClaim }]);
});

test('goods that came back lower their own sale, and neither an older nor a later one', () => {
  const sales = [
    ['현수막', TODAY],
    ['안내판', TODAY],
    ['안내판', addDays(TODAY, 1)],
  ] as const;
  const ids = sales.map(([name, date]) => book({ amount: 60_000, items: items(name), date }));
  returned(10_000);
  // The return of 11,000 with VAT goes to the sale of the same item on the same day. The sale of
  // another item and the one dated tomorrow keep their 66,000.
  expect(ids.map((id) => findLedgerRow(id)!.unpaidAmount)).toEqual([66_000, 55_000, 66_000]);
});

test.each(Object.keys(CHANGES).slice(0, 4))('%s, and that is taken back', async (name) => {
  const [change, less] = CHANGES[name]!;
  let invoiced = 0;
  const issue = async () => {
    // Read before the sales are marked, since marking them takes them out of the upload.
    invoiced += told().upload;
    const ids = baseStatements().map(({ id }) => id);
    await changeRows('cal_events', ids, { tax_invoice_status: 'issued' });
  };
  const correct = async () => {
    invoiced += told().corrections;
    await commitRows({ cal_events: salesToCorrect().map(asCorrected) });
  };
  // Four histories: nothing is issued, all is issued after the change, all is issued before it, or
  // it is issued before and corrected after.
  for (const [before, after] of [[], [undefined, issue], [issue], [issue, correct]]) {
    booksOf();
    invoiced = 0;
    book({ amount: 100_000, items: items('현수막') });
    const sign = book({ amount: 60_000, items: items('안내판') });
    await before?.();
    // The four changes used here return the id of the entry that they book, and that entry is
    // deleted and restored below.
    const id = String(await change(sign));
    await after?.();
    // The order matters: without the entry the full 176,000 counts, and once it is back its amount
    // is off again.
    for (const [take, off] of [
      [deleteWithSettlement, 0],
      [restoreWithSettlement, less],
    ] as const) {
      await commitRows({ cal_events: take([id]) });
      const { upload, corrections, taxed } = told();
      // What was invoiced and what is still to be told make one sum. If a part came back after the
      // invoice and was corrected, 165,000 are invoiced, so deleting the return has to bring up
      // 11,000 more.
      expect([invoiced + upload + corrections, taxed]).toEqual([176_000 - off, 176_000 - off]);
    }
  }
});

test.each(['goods came back', 'a discount was booked as a collection'])(
  'once invoiced, %s, and the mark is taken off and set again',
  async (name) => {
    const [change, less] = CHANGES[name]!;
    const sign = book({ amount: 60_000, items: items('안내판') });
    await changeRows('cal_events', sign, { tax_invoice_status: 'issued' });
    await change(sign);
    for (const tax_invoice_status of ['unissued', 'issued']) {
      await changeRows('cal_events', sign, { tax_invoice_status });
      const { upload, corrections } = told();
      const invoiced = tax_invoice_status === 'issued' ? 66_000 : 0;
      // A discount of 11,000 leaves 55,000 either way: unissued it is all in the upload, issued it
      // is 66,000 less a correction of 11,000.
      expect(invoiced + upload + corrections).toBe(66_000 - less);
    }
  },
);

test.each([false, true])(
  'credit only comes from money: no return leaves any, paid before: %s',
  async (isPaid) => {
    const sign = book({ amount: 60_000, items: items('안내판') });
    // Both settle the sale in full, but a write-off brings no money, so the return after it leaves
    // the client nothing to get back.
    book({ direction: 'collection', amount: 66_000, ledgerBook: isPaid ? '보통예금' : '대손' });
    returned(60_000);
    const credit = isPaid ? 66_000 : 0;
    expect(claimOn(party).balance).toBe(0 - credit);
    await commitRows({ cal_events: deleteWithSettlement([sign]) });
    // Deleting the sale takes its return along, so the credit for the money paid stays the same.
    expect(claimOn(party).balance).toBe(0 - credit);
    await commitRows({ cal_events: restoreWithSettlement([sign]) });
    expect([claimOn(party).balance, told().taxed]).toEqual([0 - credit, 0]);
  },
);

// Until the 10th an invoice can bear the month before.
test.each([
  ['goods came back', '2026-04-02', true],
  ['a discount was booked as a collection', '2026-04-02', true],
  ['goods came back', '2026-04-10', true],
  ['goods came back', '2026-04-11', false],
])('in the quarter after the sale, %s on %s', async (name, date, isInTime) => {
  // Replaces the firm that `beforeEach` has opened, as the result depends on today's date.
  openFirm([aClient({ client_name: party })], `${date}T09:00:00+09:00`);
  const vatOf = (months: string[]) => {
    // The month is cut out of the date: '2026-03-28' gives '03'.
    const isIn = (day: string) => months.includes(day.slice(5, 7));
    const rows = buildAllEnrichedPsmStatements(true).filter(({ date }) => isIn(date));
    return taxedOf(rows, true, isIn).vat;
  };
  for (const isIssued of [false, true]) {
    booksOf();
    const id = book({ amount: 60_000, items: items('안내판'), date: '2026-03-28' });
    if (isIssued) await changeRows('cal_events', id, { tax_invoice_status: 'issued' });
    // Here `less` is the VAT alone: 2000 of the 22,000 that came back, or 1000 of the discount of
    // 11,000.
    const [sum, less] =
      name === 'goods came back'
        ? [{ printed: { supply: -20_000, vat: -2000, total: -22_000 } }, 2000]
        : [{ direction: 'collection', amount: 11_000, ledgerBook: '할인' } as const, 1000];
    book({ ...sum, items: items('안내판'), date });
    exportChoice.patch({ scope: 'month', month: '2026-03' });
    // What is left to invoice for March is lowered on the 11th as well. The date decides about the
    // quarter below, not about this sum.
    expect(sumOf(baseStatements(), ({ vatAmount }) => vatAmount)).toBe(isIssued ? 0 : 6000 - less);
    // For goods that came back in time and before the invoice, the quarters bear 4000 and 0. If
    // the invoice was out or the 10th had passed, they bear 6000 and -2000.
    expect([vatOf(['01', '02', '03']), vatOf(['04', '05', '06'])]).toEqual(
      isIssued || !isInTime ? [6000, 0 - less] : [6000 - less, 0],
    );
  }
});

test.each(['issued', 'none'])(
  'work that goes on over the end of a quarter is taxed in the one in which it was done, its invoice being %s',
  async (tax_invoice_status) => {
    openFirm([], '2027-01-05T09:00:00+09:00');
    const days = { start_date: '2026-12-16', end_date: '2027-01-05' };
    booksOf(withJobMoney(anEvent({ ...days, id: 'job', client_name: party }), { total: 1_100_000 }));
    const vatOf = (year: string) => {
      const isIn = (day: string) => day.startsWith(year);
      const rows = buildAllEnrichedPsmStatements(true).filter(({ date }) => isIn(date));
      return taxedOf(rows, true, isIn).vat;
    };
    await changeRows('cal_events', 'job', { tax_invoice_status });
    // The whole VAT falls on the day on which the work ends, and no share of it on the days in
    // December.
    expect([vatOf('2026'), vatOf('2027')]).toEqual([0, 100_000]);
    expect(allSales().map(({ date }) => date)).toEqual(['2027-01-05']);
  },
);

test("a supplier's discount lowers what was bought and its VAT", () => {
  book({ direction: 'purchase', party: '한빛자재', amount: 100_000, items: items('아크릴') });
  book({ direction: 'payment', party: '한빛자재', amount: 11_000, ledgerBook: '할인' });
  const bought = buildAllEnrichedPsmStatements(false);
  // The 110,000 with VAT less 11,000 is 99,000, which splits into 90,000 and 9000.
  expect(sumOf(bought, turnoverOf)).toBe(99_000);
  expect(taxedOf(bought, false, () => true)).toEqual({ supply: 90_000, vat: 9000 });
  expect(told().taxed).toBe(0);
});

test('a return that was deleted by itself stays deleted when its sale comes back', async () => {
  const sign = book({ amount: 60_000, items: items('안내판') });
  const back = returned(10_000);
  const move = (take: typeof deleteWithSettlement, id: string) => commitRows({ cal_events: take([id]) });
  await move(deleteWithSettlement, sign);
  await move(restoreWithSettlement, sign);
  // Sale and return have gone and come back together: 66,000 less 11,000.
  expect(claimOn(party).balance).toBe(55_000);
  // Now the return goes first and by itself, so restoring the sale may not bring it back.
  await move(deleteWithSettlement, back);
  await move(deleteWithSettlement, sign);
  await move(restoreWithSettlement, sign);
  expect(claimOn(party).balance).toBe(66_000);
});
