/*
 * Checks the figures, dates and names that end up on printed papers such as statements, tax
 * invoices, balance overviews and schedules. Most tests first fill shared books with booksOf, may
 * lay further rows on top with applyRows or changeRows, then derive a context through contextOf
 * and compare what the report functions make of it. The order matters, because a context reads the
 * books as they stand when it is built; hence many tables and helpers hold functions instead of
 * finished values. A later booksOf in the same test starts from new books, whereas applyRows adds
 * to them. Towards the end come functions that need no books: preset periods, schedule pages, file
 * names and page breaks.
 */
import { h } from 'preact';
import { renderToString } from 'preact-render-to-string';
import { describe, expect, test } from 'vitest';
import { anEvent } from '../../test/fixtures';
import { aDocument, anOpeningBalance, applyRows, booksOf, PARTY } from '../../test/ledger';
import { withJobMoney } from '../books/jobs';
import { askedOn } from '../books/rules/claims/instalments';
import { withLedgerData } from '../books/rules/classify';
import { salesToCorrect } from '../books/rules/issued-papers';
import { claimOn } from '../books/rules/ledger/ledgers';
import { bookDocument, saveWithSettlement, settleParty } from '../books/rules/settlement/booking';
import { togglePayment } from '../books/rules/settlement/payment-badge';
import type { LedgerData } from '../books/rules/types';
import { changeRows } from '../core/data/rows';
import type { CalendarEvent } from '../core/types';
import { addDays, today } from '../core/values/dates';
import { ledgerView } from '../ledger/view-state';
import { isLandscape, pdfName, shareTitle, sizeLabel } from '../output/names';
import { paginate } from '../output/pagination';
import { sheetPeriod } from './calendar/period';
import { requestedSum } from './context';
import { forPlannedWork } from './dispatch';
import { sumUpBalances } from './documents/balances';
import { balanceFigure, Reconciliation } from './documents/frame';
import { billedLines, groupItems, sumsAbove, taxedSales } from './documents/lines';
import type { Report } from './documents/report';
import { taxInvoiceOf } from './documents/tax-sheet';
import { reportFileName } from './file-names';
import { applyErpPrintPeriodPreset } from './modal/commands';
import { collectErpPrintContext, type ErpReportOptions, printForm } from './options';
import { periodOfWindow, presetPeriod } from './periods';

const MARCH = { startDate: '2026-03-01', endDate: '2026-03-31' };
/**
 * The options are spread last, so a test can override each default, also with an empty string,
 * which means something else than leaving the option out.
 */
const contextOf = (options: ErpReportOptions = {}) =>
  collectErpPrintContext({ mode: 'sales', scope: 'vendor', party: PARTY, ...MARCH, ...options });

describe('the context', () => {
  // One earlier sale, one sale and one payment in March for PARTY, a March sale of another client
  // and a purchase. The ids are those that ticked() refers to. The sums differ from each other, so
  // that a wrong balance shows which row was wrongly counted or left out.
  const fillBooks = () =>
    booksOf(
      aDocument('sales', 110_000, { id: 'february', date: '2026-02-10' }),
      aDocument('sales', 220_000, { id: 'march', date: '2026-03-05' }),
      aDocument('collection', 60_000, { date: '2026-03-20' }),
      aDocument('sales', 33_000, { id: 'other', date: '2026-03-07', party: '미소치과' }),
      aDocument('purchase', 77_000, { date: '2026-03-08' }),
    );
  const ticked = (...ids: string[]): ErpReportOptions => ({ scope: 'selected', selectedIds: new Set(ids) });

  // Plain case: 110,000 from February + 220,000 = 330,000, less 60,000 = 270,000. Leaving out the
  // carry-over changes the closing sum (270,000 - 110,000 = 160,000) but not the running balances.
  // With open amounts only, the payment goes to the oldest sale, so February keeps 110,000 -
  // 60,000 = 50,000. February alone closes at 50,000 since the March payment has come in by the
  // day of issue; issued on its last day, it closes at 110,000. Ticks that span two parties take
  // neither carry-over nor payment: 220,000 + 33,000 = 253,000.
  test.each<[string, ErpReportOptions, carry: number, balances: number[], paid: number, closing: number]>([
    ['one party', {}, 110_000, [330_000, 270_000], 60_000, 270_000],
    ['without the carry-over', { includeCarry: false }, 0, [330_000, 270_000], 60_000, 160_000],
    ['all parties', { party: '' }, 110_000, [330_000, 363_000, 303_000], 60_000, 303_000],
    ['the other side', { mode: 'purchase' }, 0, [77_000], 0, 77_000],
    ['a payment alone', { startDate: '2026-03-20', includeCarry: false }, 0, [270_000], 60_000, 0],
    [
      'open amounts, less what vouchers paid',
      { unpaidOnly: true, startDate: '' },
      0,
      [50_000, 270_000],
      60_000,
      270_000,
    ],
    ['open amounts carried over', { unpaidOnly: true }, 50_000, [270_000], 0, 270_000],
    [
      'ticks of one party, whatever the period, and what has come in since',
      { ...ticked('march'), endDate: '2026-03-02' },
      110_000,
      [330_000, 270_000],
      60_000,
      270_000,
    ],
    [
      'a month that was paid later',
      { startDate: '2026-02-01', endDate: '2026-02-28' },
      0,
      [110_000],
      0,
      50_000,
    ],
    [
      'that month on its last day',
      { endDate: '2026-02-28', startDate: '', issueDate: '2026-02-28' },
      0,
      [110_000],
      0,
      110_000,
    ],
    ['ticks of two parties', ticked('march', 'other'), 0, [220_000, 253_000], 0, 253_000],
  ])('%s', (_, options, carry, balances, paid, closing) => {
    fillBooks();
    const context = contextOf(options);
    // carry.unpaid and paidSum are compared beside the balances, because a closing sum can be
    // right while two errors in its parts cancel out.
    expect([
      context.carry.unpaid,
      context.rows.map((row) => row._runBal),
      context.paidSum,
      context.finalBalance,
    ]).toEqual([carry, balances, paid, closing]);
  });

  // The closing sum takes in the later payment, so the figure of the last day needs a field of its
  // own: periodBalance stays at 110,000, while since holds the payment with the 50,000 that it
  // leaves. The March sale isn't in since.
  test("a period's figures are those of its last day, and what came later stands by itself", () => {
    fillBooks();
    const february = { startDate: '2026-02-01', endDate: '2026-02-28' };
    const { since, periodBalance } = contextOf(february);
    expect([since.map(({ date, _runBal }) => [date, _runBal]), periodBalance]).toEqual([
      [['2026-03-20', 50_000]],
      110_000,
    ]);
  });

  test.each(['2026-03-05', '2026-03-25'])(
    'a month ends with the deposit for work of %s, whatever was paid since',
    (date) => {
      // February ends with 2,000,000 paid for the job "next" less 55,000 owed for earlier work,
      // which is a credit of 1,945,000. The job itself falls after the period, so it must not use
      // up that credit.
      booksOf(
        aDocument('sales', 55_000, { date: '2026-02-05' }),
        aDocument('sales', 4_840_000, { id: 'next', date }),
        withLedgerData(aDocument('collection', 2_000_000, { date: '2026-02-10' }), { paysFor: 'next' }),
      );
      // Of this, some is given back again.
      const money = { refunds: [{ date: '2026-03-08', sum: 10_000 }] };
      // The second payment is booked against the books just filled, so this has to come after
      // booksOf. Neither it nor its refund may show up in since or change February's credit.
      applyRows(
        bookDocument(withLedgerData(aDocument('collection', 2_000_000, { date: '2026-03-03' }), money)).rows,
      );
      const { since, credit } = contextOf({ startDate: '2026-02-01', endDate: '2026-02-28' });
      expect([since, credit]).toEqual([[], 1_945_000]);
    },
  );

  // The books are filled by functions, as the table is built before the tests run. Owed is what
  // February still has open: nothing for the return in March, and 110,000 - 50,000 = 60,000 for
  // the sale with the later refund.
  test.each<[string, () => CalendarEvent[], owed: number]>([
    [
      'for returned goods',
      () => booksOf(aDocument('sales', -33_000, { date: '2026-03-05', payStatus: 'paid' })),
      0,
    ],
    [
      'of a payment',
      () => {
        // The refund is dated in March and the payment in February; if the refund were counted by
        // the payment's date, it would distort February's balance.
        const money = { refunds: [{ date: '2026-03-05', sum: 60_000 }] };
        const sale = anEvent({ title: '간판', client_name: PARTY, amount: 110_000, paid_amount: 50_000 });
        return booksOf(withLedgerData({ ...sale, start_date: '2026-02-10', paid_at: '2026-02-10' }, money));
      },
      60_000,
    ],
  ])('what was given back after the period %s is no credit of its client', (_, book, owed) => {
    book();
    const { finalBalance, credit } = contextOf({ startDate: '2026-02-01', endDate: '2026-02-28' });
    expect([finalBalance, credit]).toEqual([owed, 0]);
  });

  test('what the firm has spent on a customer, or was called off, is on none of his papers; a free repair is', () => {
    // Each visit has the same cost of 330,000, and the last three also the same sum of 0, so
    // between those three it is the title alone that decides whether the row is printed.
    const visit = (title: string, ledger: Partial<LedgerData> = {}) =>
      withJobMoney(withLedgerData(anEvent({ title, client_name: PARTY }), ledger), { cost: 330_000 });
    booksOf(aDocument('sales', 220_000, { date: '2026-03-05' }));
    applyRows([
      visit('철물점 시멘트 33만원 카드결제'),
      visit('무상 수리', { totalAmount: 0 }),
      visit('어닝 주문취소', { totalAmount: 0 }),
      visit('어닝 계약금 환불함', { totalAmount: 0 }),
    ]);
    // A sum of 0 falls through to the title, so one list shows both the priced sale and the free
    // repair.
    expect(contextOf().rows.map(({ totalAmount, title }) => totalAmount || title)).toEqual([
      220_000,
      '무상 수리',
    ]);
  });

  // Both contracts have items worth 55,000,000 and a total of 0; only isFree differs. The items'
  // prices must not stand in for the emptied total, or the client would be billed 55,000,000
  // beside the progress bill of 22,000,000, which is 40 % of it.
  test('a contract whose price was emptied is on no paper, unless the work is free', () => {
    const items = [{ name: '인테리어 공사', qty: 1, unitPrice: 55_000_000, total: 55_000_000 }];
    const contract = (isFree: boolean) =>
      withLedgerData(
        anEvent({ title: '인테리어 공사', client_name: PARTY, amount: 0, payment_status: 'unpaid' }),
        { items, totalAmount: 0, isSalesStatement: true, isFree },
      );
    booksOf(contract(true));
    expect(contextOf().rows).toHaveLength(1);
    booksOf(contract(false), aDocument('sales', 22_000_000, { date: '2026-03-05', memo: '기성 40%' }));
    expect(contextOf().rows.map(({ totalAmount }) => totalAmount)).toEqual([22_000_000]);
  });

  // With ticks, the period runs from the first to the last ticked row, here from 10 February to 5
  // March, though the options say 1 to 31 March.
  test('ticked rows are printed with their own period, not the one that the form names', () => {
    fillBooks();
    const { startDate, endDate } = contextOf({ ...ticked('february', 'march'), endDate: '2026-03-31' });
    expect([startDate, endDate]).toEqual(['2026-02-10', '2026-03-05']);
  });

  // The opening balance is dated a day after the sale, yet the sale's running balance already
  // contains it: 500,000 + 110,000 = 610,000, then 410,000 after the payment. totalSum stays at
  // 110,000, because a balance brought in isn't turnover of the period.
  test('an opening balance is carried over, also from a day in the period, and is no item', () => {
    booksOf(
      anOpeningBalance('sales', 500_000, PARTY, '2026-03-06'),
      aDocument('sales', 110_000, { date: '2026-03-05' }),
      aDocument('collection', 200_000, { date: '2026-03-20' }),
    );
    const { carry, rows, totalSum, paidSum, finalBalance } = contextOf();
    expect(rows.map(({ _runBal }) => _runBal)).toEqual([610_000, 410_000]);
    expect([carry.rawUnpaid, totalSum, paidSum, finalBalance]).toEqual([500_000, 110_000, 200_000, 410_000]);
  });

  test("an absent option is the modal's, an empty one is open", () => {
    fillBooks();
    // The form is shared state, so it is reset once both contexts are built; otherwise its party
    // and period would reach later tests that leave options out.
    printForm.set({ party: '미소치과', ...MARCH, issueDate: '2026-05-01' });
    const absent = collectErpPrintContext({ mode: 'sales', scope: 'vendor' });
    const empty = contextOf({ party: '', startDate: '', endDate: '' });
    printForm.reset();
    expect(absent.rows.map(({ id }) => id)).toEqual(['other']);
    // The day that was chosen for one paper is no other's.
    expect(absent.issueDate).toBe(today());
    // With the party and both dates open, the four rows on the sales side remain, and the period
    // is taken from the first and the last of them. The purchase isn't among them.
    expect([empty.rows.length, empty.startDate, empty.endDate]).toEqual([4, '2026-02-10', '2026-03-20']);
  });

  test('file names', () => {
    fillBooks();
    const all = contextOf({ mode: 'purchase', scope: 'all' });
    // Under "modal" the dates are written out even though they span a whole month; under "month"
    // the same period shrinks to 2026-03, and the name carries the party.
    expect(reportFileName('modal', 'balance_overview', all)).toBe(
      '미지급금총괄잔액표_전체매입처_2026-03-01~2026-03-31',
    );
    expect(reportFileName('month', 'balance_overview', contextOf())).toBe('거래원장_하늘카페_2026-03');
  });
});

describe('item lines', () => {
  // Reads the books anew on each call, including the invoices that need a correction, so it can be
  // called again after every change within a test.
  const taxed = () => taxedSales(contextOf(), salesToCorrect());
  // An unpaid sale whose items lie in quote_data. The cast lets tests pass incomplete items, such
  // as ones without a quantity or a price, which the rules have to cope with. Without vatMode the
  // rules must find out for themselves whether prices include VAT.
  const sale = (start_date: string, amount: number, items: object[], vatMode?: string) =>
    anEvent({
      start_date,
      amount,
      client_name: PARTY,
      payment_status: 'unpaid',
      quote_data: { isSalesStatement: true, items, vatMode, files: [], memo: '' } as never,
    });
  const amounts = () => billedLines(contextOf()).lines.map(({ supply, tax }) => [supply, tax]);

  // Item a has a quantity of 0, which counts as 1 and gives 10,000 + 1000. Item b would come to 2
  // × 500 = 1000, but its booked supply is 0, and a booked 0 is a value, not a gap.
  test('a booked supply beats quantity × price, and a missing quantity is 1', () => {
    booksOf(
      sale('2026-03-05', 11_000, [
        { name: 'a', qty: 0, unitPrice: 10_000 },
        { name: 'b', qty: 2, unitPrice: 500, supply: 0 },
      ]),
    );
    expect(amounts()).toEqual([
      [10_000, 1000],
      [0, 0],
    ]);
  });

  // Three prices of 10,000 add up to the amount of 30,000, which shows that VAT is in them. Each
  // is split as 10,000 / 1.1 = 9091 and 909, and the statement's supply is the sum of the rounded
  // lines, 3 × 9091 = 27,273.
  test("a job's prices that include VAT aren't taxed again, and add up to the statement", () => {
    booksOf(sale('2026-03-05', 30_000, Array(3).fill({ name: 'a', unitPrice: 10_000 })));
    expect(amounts()).toEqual([
      [9091, 909],
      [9091, 909],
      [9091, 909],
    ]);
    expect(contextOf().supplySum).toBe(27_273);
  });

  // The sale without VAT is dropped beside a taxed one, but alone it is listed with its full
  // 50,000, so that the sheet isn't empty.
  test('a tax invoice leaves out what was sold without VAT, unless that is all', () => {
    const untaxed = sale('2026-03-04', 50_000, [{ name: 'b', unitPrice: 50_000 }], 'none');
    booksOf(untaxed, sale('2026-03-05', 11_000, [{ name: 'a', unitPrice: 11_000 }]));
    expect(taxed()).toMatchObject({ lines: [{ name: 'a' }], supply: 10_000, vat: 1000 });
    booksOf(untaxed);
    expect(taxed()).toMatchObject({ lines: [{ name: 'b' }], total: 50_000 });
  });

  // Unlike a sale without VAT, one with a card slip or cash receipt stays out even when nothing
  // else is left. Its sum isn't lost beside other sales: it is reported as withSlip.
  test.each(['card', 'cash_receipt'])(
    'nor does it hold what has the proof "%s", even if that is all',
    (proof) => {
      const proven = {
        ...sale('2026-03-04', 55_000, [{ name: 'b', unitPrice: 55_000 }]),
        tax_invoice_status: proof,
      };
      booksOf(proven, sale('2026-03-05', 11_000, [{ name: 'a', unitPrice: 11_000 }]));
      expect(taxed()).toMatchObject({
        lines: [{ name: 'a' }],
        total: 11_000,
        withSlip: 55_000,
      });
      booksOf(proven);
      expect(taxed()).toMatchObject({ lines: [], total: 0 });
    },
  );

  // An issued sale moves from the total to withInvoice as long as something else is left to
  // invoice. When it is the only one, the sheet shows it again and withInvoice goes back to 0, so
  // the sum is never in both figures.
  test('what was invoiced already is in no second one; once all is, the sheet lists it', () => {
    const issued = { ...sale('2026-03-04', 55_000, [{ name: 'b' }]), tax_invoice_status: 'issued' };
    booksOf(issued, sale('2026-03-05', 11_000, [{ name: 'a' }]));
    expect(taxed()).toMatchObject({ total: 11_000, withInvoice: 55_000 });
    booksOf(issued);
    expect(taxed()).toMatchObject({ total: 55_000, withInvoice: 0 });
  });

  // The invoiced sum is the price that the row had before changeRows. Raised to 1,320,000, there
  // are 220,000 left to invoice, that is 200,000 + 20,000.
  test('of a sale with another price than its invoice, only the difference is to be invoiced', async () => {
    const issued = { ...sale('2026-03-04', 1_100_000, [{ name: 'b' }]), tax_invoice_status: 'issued' };
    const other = sale('2026-03-05', 11_000, [{ name: 'a' }]);
    booksOf(issued);
    await changeRows('cal_events', issued.id, { amount: 1_320_000 });
    expect(taxed()).toMatchObject({ supply: 200_000, vat: 20_000, withInvoice: 1_100_000 });
    // The second change is still measured against the invoice of 1,100,000, not against the
    // 1,320,000 in between: 880,000 - 1,100,000 = -220,000.
    await changeRows('cal_events', issued.id, { amount: 880_000 });
    expect(taxed()).toMatchObject({
      lines: [{ supply: -200_000, tax: -20_000 }],
      total: -220_000,
      withInvoice: 1_100_000,
    });
    // Once there is a new sale, the correction is no longer the sheet's content: it moves to
    // toCorrect, and the total is that of the new sale alone. Adding both up would give -209,000.
    applyRows([other]);
    expect(taxed()).toMatchObject({
      total: 11_000,
      toCorrect: [-220_000],
      withInvoice: 1_100_000,
    });
    // His invoice went to somebody else.
    booksOf({ ...issued, client_name: '미소치과' });
    // The invoice was made out to the former client, so for PARTY the sale counts as not invoiced:
    // the whole sum is due, and there is nothing of his to correct.
    await changeRows('cal_events', issued.id, { client_name: PARTY });
    expect(taxed()).toMatchObject({ total: 1_100_000, correctedOn: undefined, withInvoice: 0 });
  });

  test.each<[string, Partial<CalendarEvent>]>([
    ['was deleted', { is_deleted: true }],
    ['costs nothing any more', { amount: 0 }],
    ['is another client’s now', { client_name: '미소치과' }],
  ])('the invoice of a sale that %s is to be cancelled', async (_, change) => {
    // The row must be booked with its invoice first and changed afterwards. The cancelling line
    // then has the full sum negated, 1,000,000 + 100,000, and names PARTY even where the sale now
    // belongs to another client, since the invoice was his.
    const issued = { ...sale('2026-03-04', 1_100_000, [{ name: 'b' }]), tax_invoice_status: 'issued' };
    booksOf(issued);
    await changeRows('cal_events', issued.id, change);
    expect(taxed()).toMatchObject({
      lines: [{ party: PARTY, supply: -1_000_000, tax: -100_000, note: '취소' }],
      total: -1_100_000,
      correctedOn: today(),
    });
  });

  // The split is made once, on the sum: 75,000 / 1.1 = 68,182 and 6818. Splitting each 25,000 by
  // itself would give 3 × 22,727 = 68,181, which is one off.
  test("a month's tax invoice holds 10 % of its whole sum, as the upload file does", () => {
    booksOf(...['02', '03', '04'].map((day) => sale(`2026-03-${day}`, 25_000, [{ name: 'a' }])));
    expect(taxed()).toMatchObject({ supply: 68_182, vat: 6818, total: 75_000 });
  });

  // The booked line keeps its own supply and tax, while the discount has only a price, from which
  // VAT is taken out: -320,000 / 1.1 = -290,909, and the remaining -29,091 is tax. Together they
  // make the billed 10,680,000.
  test('nor is a discount that was added to a booked line', () => {
    const booked = {
      name: 'a',
      unitPrice: 11_000_000,
      supply: 10_000_000,
      tax: 1_000_000,
      total: 11_000_000,
    };
    const discount = { name: '네고', unitPrice: -320_000 };
    booksOf(sale('2026-03-05', 10_680_000, [booked, discount], 'inclusive'));
    expect(amounts()).toEqual([
      [10_000_000, 1_000_000],
      [-290_909, -29_091],
    ]);
  });

  // The items come to 1,078,000, but 1,050,000 was billed, so a second line holds the difference
  // of -28,000, split into -25,455 and -2545. Without it the lines wouldn't add up to the bill.
  test('nor are they when the job was billed at a round sum, to which a discount leads', () => {
    booksOf(sale('2026-03-05', 1_050_000, [{ name: 'a', unitPrice: 1_078_000 }], 'inclusive'));
    expect(amounts()).toEqual([
      [980_000, 98_000],
      [-25_455, -2545],
    ]);
  });

  // Both statements lie before March and so are carried over. The older one has 55,000 left and
  // takes one line, 50,000 + 5000. With 39 items there are 40 lines in all; with 40 there would be
  // 41, and each statement is then given a single line.
  test.each([
    [39, 40],
    [40, 2],
  ])('a carried statement of %i items and a partly paid one give %i lines', (count, lines) => {
    booksOf(
      aDocument('sales', 110_000, { date: '2026-01-05' }),
      aDocument('collection', 55_000, { date: '2026-01-06' }),
      sale('2026-02-05', 1100 * count, Array(count).fill({ name: 'a', unitPrice: 1000 })),
    );
    const billed = billedLines(contextOf()).lines;
    expect(billed).toHaveLength(lines);
    expect(billed[0]).toMatchObject({ supply: 50_000, tax: 5000, note: '일부결제·잔액' });
  });

  test('items are grouped by name and specification, the largest first', () => {
    const banner = (spec: string, unitPrice: number) => ({ name: '[출력] 현수막', spec, unitPrice });
    // The empty specification and "1식" fall into one group: two pieces at 1000 plus VAT make 2200.
    // The payment is a row of the context as well, but must not turn up as an item.
    booksOf(
      sale('2026-03-05', 7700, [banner('1식', 1000), banner('', 1000), banner('3x1m', 5000)]),
      aDocument('collection', 500),
    );
    expect(groupItems(contextOf())).toMatchObject([
      { name: '[출력] 현수막', spec: '3x1m', count: 1, total: 5500 },
      { name: '[출력] 현수막', spec: '1식', count: 2, total: 2200 },
    ]);
  });
});

test('an advance of an earlier period stands on the paper, whose figures then add up', () => {
  booksOf(
    aDocument('prepaid_in', 30_000, { date: '2026-02-20' }),
    aDocument('sales', 110_000, { date: '2026-03-05' }),
  );
  // Only the context is filled in, as that is all the cast report has to supply for this frame;
  // the empty labels leave the wording to it.
  const report = { context: contextOf() } as Report;
  const html = renderToString(h(Reconciliation, { report, carry: '', paid: '', balance: '' }));
  // The pattern accepts a minus sign, because the carried advance is printed as a negative sum:
  // -30,000 + 110,000 - 0 = 80,000.
  const amounts = Array.from(html.matchAll(/₩ ([-\d,]+)/g), ([, amount]) => amount);
  expect(amounts).toEqual(['-30,000', '110,000', '0', '80,000']);
  expect(html).toContain('전기이월 선금');
});

// The second row is a wage that the firm paid, filed under the client with a total of 0. It
// wouldn't change the unpaid sum, so only the count can reveal that it slipped in.
test('what is carried over counts the rows that the client was shown, without the firm’s own costs', () => {
  booksOf(
    aDocument('sales', 110_000, { date: '2026-02-10' }),
    withJobMoney(
      anEvent({ client_name: PARTY, title: '박씨 일당', start_date: '2026-02-11', expense_amount: 50_000 }),
      { total: 0, status: 'none' },
    ),
  );
  expect(contextOf().carry).toMatchObject({ count: 1, unpaid: 110_000 });
});

// March has no rows here, so the bill consists of the carried 110,000 alone. Its supply and VAT
// must come from the carried line, not from the sums of the period, which are empty.
test('a bill over earlier work alone shows the supply and the VAT that make up its total', () => {
  booksOf(aDocument('sales', 110_000, { date: '2026-02-10' }));
  const context = contextOf();
  const { lines } = billedLines(context);
  expect(sumsAbove(context, lines, context.finalBalance)).toEqual([100_000, 10_000]);
});

// Across all parties an advance of one lowers the net figure, 110,000 - 30,000 = 80,000, so the
// label states the advance; the client who owes still owes 110,000. With 90,000 more the advances
// come to 120,000 and exceed the debt: the label changes to an advance, and the figure is the
// positive 10,000.
test('the balance of all parties names what some have paid ahead, which the others owe besides', () => {
  booksOf(
    aDocument('sales', 110_000, { date: '2026-03-05' }),
    aDocument('prepaid_in', 30_000, { date: '2026-02-20', party: '미소치과' }),
  );
  const context = contextOf({ scope: 'all' });
  expect(balanceFigure(context, '잔액')).toEqual(['선금 30,000 뺀 잔액', 80_000]);
  expect(balanceFigure(contextOf(), '잔액')).toEqual(['잔액', 110_000]);
  applyRows(bookDocument(aDocument('prepaid_in', 90_000, { date: '2026-02-21', party: '미소치과' })).rows);
  expect(balanceFigure(contextOf({ scope: 'all' }), '잔액')).toEqual(['차기이월 선금', 10_000]);
});

// Each row holds the terms, the days until the job and the sum requested. Half of 1,100,000 is
// 550,000; a deposit named as a fixed sum is taken as it is. Without terms the whole sum is due on
// the day of the job and nothing ten days ahead.
test.each([
  ['계약금 50% 잔금 50%', 0, 550_000],
  // It is planned, and its terms ask for the deposit at signing.
  ['계약금 50% 중도금 30% 잔금 20%', 10, 550_000],
  ['계약금 50%는 계약 시, 잔금은 시공 후 지급', 10, 550_000],
  ['계약금 40만원, 잔금은 시공 후', 10, 400_000],
  ['', 0, 1_100_000],
  ['', 10, 0],
])(
  'with the terms "%s", a job in %i days asks for %i in its own request, and in no reminder',
  (memo, days, sum) => {
    const quote_data = { items: [{ name: '간판', qty: 1, unitPrice: 1_000_000 }], memo, files: [] };
    const start_date = addDays(today(), days);
    const sale = { client_name: PARTY, amount: 1_100_000, payment_status: 'unpaid' };
    const job = anEvent({ ...sale, id: 'job', start_date, quote_data });
    booksOf(job);
    const asked = (options: ErpReportOptions) =>
      requestedSum(
        contextOf(
          forPlannedWork('payment_request', { mode: 'sales', scope: 'vendor', party: PARTY, ...options }),
        ),
      );
    expect(asked({ startDate: '', endDate: '' })).toBe(sum);
    // Ticking the job is an explicit wish to bill it, so where the terms ask for nothing yet, the
    // full 1,100,000 is requested instead of 0.
    expect(asked({ scope: 'selected', selectedIds: new Set(['job']) })).toBe(sum || 1_100_000);
    // The reminder goes by what is owed already: a job still ahead counts as 0 there, even if its
    // own request asks for a deposit.
    expect(askedOn(claimOn(PARTY))).toBe(days ? 0 : sum);
    // Once the deposit has come, the next part waits for the work.
    if (!days) return;
    // The id stays the same, so this replaces the job instead of adding a second one. The 550,000
    // cover the deposit in every row of the table that gets here.
    applyRows([{ ...job, paid_amount: 550_000, payment_status: 'partial', paid_at: today() }]);
    expect(asked({ startDate: '', endDate: '' })).toBe(0);
  },
);

test('jobs that are billed together ask for what the terms of each say on its own day', () => {
  const sale = { client_name: PARTY, amount: 1_100_000, payment_status: 'unpaid' };
  const title = '간판 110만원 계약금 50만원, 잔금은 시공 후';
  // Offsets from today for the first and last day: one job is under way, two are still ahead. The
  // terms are in the title this time: a deposit of 500,000 and the rest after the work.
  const days = { running: [-5, 9], soon: [5, 5], later: [13, 13] };
  const jobs = Object.entries(days).map(([id, [from, to]]) =>
    anEvent({ ...sale, id, title, start_date: addDays(today(), from!), end_date: addDays(today(), to!) }),
  );
  booksOf(...jobs);
  const context = contextOf({ scope: 'selected', selectedIds: new Set(Object.keys(days)) });
  // None of the three is finished, so each asks for its deposit only: 3 × 500,000.
  expect(requestedSum(context)).toBe(1_500_000);
  expect(context.turn.name).toBe('계약금');
  // Besides the one that was picked, only what the running one owes already.
  expect(requestedSum(contextOf({ scope: 'selected', selectedIds: new Set(['later']) }))).toBe(1_000_000);
});

// The context names PARTY, yet the other client is listed too; the one whose sale falls in April
// is not. Days are counted from the oldest open sale to the day of issue: 1 February to 15 April
// is 73. The advance makes the carry-over negative, so -30,000 + 100,000 = 70,000 remains.
test('the overview covers every party, and a carried credit lowers what remains', () => {
  booksOf(
    aDocument('prepaid_in', 30_000, { date: '2026-02-01' }),
    aDocument('sales', 100_000, { date: '2026-03-01' }),
    aDocument('sales', 200_000, { date: '2026-02-01', party: '미소치과' }),
    aDocument('sales', 900_000, { date: '2026-04-01', party: '나중상회' }),
  );
  expect(sumUpBalances(contextOf({ issueDate: '2026-04-15' })).parties).toMatchObject([
    { name: '미소치과', carry: 200_000, total: 0, remaining: 200_000, elapsedDays: 73 },
    { name: PARTY, carry: -30_000, total: 100_000, paid: 0, remaining: 70_000, elapsedDays: 45 },
  ]);
});

// The ledger nets the deposit against the debt: 2,000,000 - 1,500,000 = 500,000. But the deposit
// belongs to the job of 20 April, so the client is still asked for the full 2,000,000 of the
// finished sale.
test('the overview shows the ledger, and names what a client is asked for where a deposit waits for planned work', () => {
  booksOf(aDocument('sales', 2_000_000, { date: '2026-03-02' }));
  const sign = { client_name: PARTY, start_date: '2026-04-20', amount: 5_000_000, paid_amount: 1_500_000 };
  applyRows(saveWithSettlement(anEvent({ ...sign, payment_status: 'partial', paid_at: '2026-03-05' })));
  expect(sumUpBalances(contextOf({ issueDate: '2026-03-10' })).parties).toMatchObject([
    { name: PARTY, total: 2_000_000, paid: 1_500_000, remaining: 500_000, asked: 2_000_000 },
  ]);
});

// The sale of 20 March lies inside the period but after the day of issue, and that day is the
// limit. It must be missing from the parties and from the books alike, or the two tables would
// disagree.
test('a job that is agreed for later is not in the overview yet', () => {
  booksOf(
    aDocument('sales', 100_000, { date: '2026-03-02' }),
    aDocument('sales', 900_000, { date: '2026-03-20', party: '미소치과' }),
  );
  const { parties, books } = sumUpBalances(contextOf({ issueDate: '2026-03-10' }));
  expect(parties.map(({ name, remaining }) => [name, remaining])).toEqual([[PARTY, 100_000]]);
  expect(books.map(({ unpaid }) => unpaid)).toEqual([100_000]);
});

// Columns: end of the job, other sales, day of issue, expected date. While the month is still
// running, the invoice bears the day of issue; after that, the last day of the month in which the
// work was finished. In the last row that is March, for the other sale, and the job that ends in
// April is left for its own invoice.
test.each([
  // The other one isn't done yet.
  ['2026-03-12', [aDocument('sales', 110_000, { date: '2026-03-28' })], '2026-03-20', '2026-03-20'],
  ['2026-03-12', [], '2026-04-05', '2026-03-31'],
  // It is taxed once it is done, and not with what is March's.
  ['2026-04-08', [], '2026-05-05', '2026-04-30'],
  ['2026-04-08', [aDocument('sales', 110_000, { date: '2026-03-12' })], '2026-05-05', '2026-03-31'],
])(
  "the invoice of March's work that is over on %s, beside %j, is dated as that when it is made out on %s: %s",
  (end_date, others, issueDate, date) => {
    const sign = { client_name: PARTY, amount: 220_000, payment_status: 'unpaid' };
    booksOf(anEvent({ ...sign, start_date: '2026-03-02', end_date }), ...others);
    const report = {
      context: contextOf({ issueDate }),
      profile: {},
      recipient: {},
      partyTitle: PARTY,
      toCorrect: salesToCorrect(),
    } as Report;
    // The single line matters as much as the date: it proves that work not yet done, or done in
    // another month, wasn't put on the same invoice.
    expect(taxInvoiceOf(report)).toMatchObject({ date, lines: { length: 1 } });
  },
);

test('a credit sale that is marked as paid has its money in the book of the bank, as with a voucher', () => {
  // Takes a function because the paying rows are worked out from the books, which must hold the
  // sale first.
  const booksAfter = (pay: () => CalendarEvent[]) => {
    booksOf(aDocument('sales', 100_000, { date: '2026-03-01' }));
    applyRows(pay());
    return sumUpBalances(contextOf({ startDate: '', endDate: '' })).books;
  };
  const marked = booksAfter(() => settleParty(PARTY, true));
  // The sale stays in the book of credit sales, with nothing left unpaid, while the money is
  // counted in the bank's book. Were it settled in the first one, a mark and a voucher would give
  // different overviews.
  expect(marked).toEqual([
    { name: '외상매출', count: 1, billed: 100_000, settled: 0, unpaid: 0 },
    { name: '보통예금', count: 1, billed: 0, settled: 100_000, unpaid: 0 },
  ]);
  const voucher = aDocument('collection', 100_000, { ledgerBook: '보통예금' });
  expect(booksAfter(() => bookDocument(voucher).rows)).toEqual(marked);
});

/**
 * Shared by both cases, so the second one copies it before changing the payment fields.
 */
const sold = aDocument('sales', 100_000, { date: '2026-03-01' });
test.each([
  ['with a voucher', () => booksOf(sold, aDocument('collection', 100_000, { date: '2026-04-02' }))],
  [
    'by a mark',
    () => booksOf({ ...sold, payment_status: 'paid', paid_amount: 100_000, paid_at: '2026-04-02' }),
  ],
])("a closed month's overview isn't changed by what is paid after it %s", (_, fillBooks) => {
  fillBooks();
  // The later day is the telling one: the payment of 2 April has come in by then, yet March must
  // still show 100,000 open. Only the elapsed days move on, from 30 to 35.
  for (const issueDate of ['2026-03-31', '2026-04-05']) {
    const { parties, books } = sumUpBalances(contextOf({ issueDate }));
    const elapsedDays = issueDate === '2026-03-31' ? 30 : 35;
    expect(parties).toMatchObject([{ remaining: 100_000, elapsedDays }]);
    expect(books).toMatchObject([{ settled: 0, unpaid: 100_000 }]);
  }
});

// Weeks run from Monday here, so the Sunday is the last day of its week. prev_month counts back
// from the given start, or from today when there is none, which lets it be applied repeatedly. A
// quarter that has begun is given in full, to 31 March; one that hasn't is taken from the year
// before.
test.each([
  ['this_week', '', '2026-03-02', '2026-03-08'],
  ['prev_month', '2026-01-15', '2025-12-01', '2025-12-31'],
  ['prev_month', '', '2026-02-01', '2026-02-28'],
  ['next_day', '2026-02-28', '2026-03-01', '2026-03-09'],
  ['q1', '', '2026-01-01', '2026-03-31'],
  // Of what hasn't begun there is nothing to report.
  ['q4', '', '2025-10-01', '2025-12-31'],
  ['last_year', '', '2025-01-01', '2025-12-31'],
  ['all', '', '2026-01-01', '2026-03-08'],
])('on a Sunday, %s from "%s"', (key, startDate, ...expected) => {
  const period = presetPeriod(key, { today: '2026-03-08', startDate, endDate: '', dates: () => [] });
  expect([period?.startDate, period?.endDate]).toEqual(expected);
});

test('all data of a party end with its last payment, not with its last job', () => {
  booksOf(aDocument('sales', 110_000, { id: 'sign', date: '2026-03-05' }));
  // Marking the sale as paid dates its payment today, which is later than the only job. The preset
  // must reach that far, or the payment would be missing from the paper.
  applyRows(togglePayment('sign'));
  printForm.set({ scope: 'all' });
  // The preset takes no party or side as an argument; it works from the form and the active
  // ledger, so both are set beforehand, and the result is read back from the form.
  ledgerView.patch({ psmActiveLedgerMode: 'sales' });
  applyErpPrintPeriodPreset('all');
  expect(printForm.get()).toMatchObject({ startDate: '2026-03-05', endDate: today() });
});

// 2028 is a leap year, so an impossible 31 February is pulled back to the 29th and not carried
// into March. An end in the year 9999 or an empty one yields no period at all.
test("the manager's window ends on a real day, or is no period", () => {
  const endOf = (endDate: string) =>
    periodOfWindow({ startDate: '2028-02-01', endDate, monthOnly: '' })?.endDate;
  expect(['2028-02-31', '2028-02-15', '9999-12-31', ''].map(endOf)).toEqual([
    '2028-02-29',
    '2028-02-15',
    undefined,
    undefined,
  ]);
});

// Schedules use weeks that start on Sunday, unlike the report presets. February 2026 fills exactly
// four such weeks but still gets five, 35 days; August starts on a Saturday and needs six. The
// week views start on the Sunday before the given day, 29 March, so their label and slug can name
// the month before.
test.each([
  ['month', '2026-02', 35, '2026년 2월 일정표', '2026-02_월간일정표'],
  ['month', '2026-08', 42, '2026년 8월 일정표', '2026-08_월간일정표'],
  ['week', '2026-04', 7, '2026.3.29 ~ 4.4 (주간 일정표)', '2026-03-29_주간일정표'],
  ['2weeks', '2026-04', 14, '2026.3.29 ~ 4.11 (2주 일정표)', '2026-03-29_2주일정표'],
  ['day', '2026-04', 1, '2026년 4월 1일 (수) 일간 일정표', '2026-04-01_일간일정표'],
] as const)('the schedule of the view %s in %s', (view, month, ...expected) => {
  const { days, label, slug } = sheetPeriod(view, month, '2026-04-01');
  expect([days.length, label, slug]).toEqual(expected);
});

test('names, orientation and size of a file', () => {
  // The extension goes in either case, and a run of characters unfit for file names becomes one
  // underscore, so ":/" gives a single one. A name made up of nothing else still yields "_", never
  // an empty name.
  expect(['a:/b*c.PDF', '??'].map(pdfName)).toEqual(['a_b_c', '_']);
  expect(['가'.repeat(80), 'a.PNG', '  '].map(shareTitle)).toEqual(['가'.repeat(72), 'a', '문서']);
  const wide = '@page { size: A4 Landscape }';
  expect([isLandscape(wide), isLandscape(wide, false), isLandscape('@page{} landscape')]).toEqual([
    true,
    false,
    false,
  ]);
  // Small files are shown as at least 1 KB, and the unit changes at exactly 1024 KB.
  expect([100, 1023 * 1024, 1024 * 1024].map(sizeLabel)).toEqual(['1 KB', '1023 KB', '1.0 MB']);
});

describe('page breaks', () => {
  // Pages are 1000 high. The head is reduced to whether a page repeats one, so the expected values
  // stay readable.
  const cuts = (layout: Parameters<typeof paginate>[0]) =>
    paginate(layout, 1000).map(({ top, bottom, head }) => [top, bottom, Boolean(head)]);

  test('a row stays whole, and the next page has room for the head', () => {
    const head = { top: 0, bottom: 100 };
    // Rows of 290 end at 390, 680, 970 and 1260, so the first page stops at 970. The repeated head
    // takes 100 of the next page, which leaves 900: from 970 that reaches 1870, and the last row
    // to fit ends at 1840. Without that allowance the page would overflow by the height of the
    // head.
    const blocks = Array.from({ length: 7 }, (_, n) => ({ top: 100 + n * 290, bottom: 390 + n * 290, head }));
    expect(cuts({ top: 0, bottom: 2130, blocks: [head, ...blocks], forcedBreaks: [] })).toEqual([
      [0, 970, false],
      [970, 1840, true],
      [1840, 2130, true],
    ]);
  });

  test('an empty end of a sheet gets no page, and what is taller than a page is cut', () => {
    const blocks = [
      { top: 10, bottom: 50 },
      { top: 1020, bottom: 2500 },
    ];
    // The strip from 1000 to 1020 holds no block, so the forced break opens the second page
    // without a nearly empty one before it. The block from 1020 is 1480 high and can't be kept
    // whole, so it is cut at a full page, 2020. What lies below the last page holds no block and
    // is dropped.
    expect(cuts({ top: 0, bottom: 3100, blocks, forcedBreaks: [1020] })).toEqual([
      [0, 1000, false],
      [1020, 2020, false],
      [2020, 2992, false],
    ]);
  });
});
