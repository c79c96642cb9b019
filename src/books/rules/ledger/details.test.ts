/*
 * Pins down how one calendar event is read into ledger figures: its side, its row, its money
 * summary and whether it counts as a document. The tables give each case as event columns plus,
 * mostly, quote data, and `event` merges the two into one fixture. The row test feeds the result
 * of `ledgerSideOf` into `getStatementDetails`, so a change in how sides are told apart can also
 * fail cases there. The cases share constants but change none of them, so their order doesn't
 * matter.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../../test/fixtures';
import { aDocument } from '../../../../test/ledger';
import type { CalendarEvent, QuoteData } from '../../../core/types';
import { isLedgerDocument, ledgerSideOf } from '../classify';
import type { LedgerData, StatementDetails } from '../types';
import { getEventMoney, getStatementDetails } from './details';
import { getEventLedgerNums } from './event-figures';

type Columns = Partial<CalendarEvent>;
type Data = Partial<LedgerData>;
/**
 * Four cases share this priced, finished offer and the line in `ROWS`. They differ in their titles
 * alone, so it is the wording that makes two of them sales and leaves the other two on no side.
 */
const OFFER = { amount: 100, payment_status: 'none', is_done: true };
const ROWS = { items: [{ name: '간판', qty: 1, unitPrice: 100 }] };
/**
 * The columns are spread last, so a `quote_data` among them replaces `data`. The cases with quote
 * data as text rely on this order.
 */
const event = (columns: Columns, data?: Data) => anEvent({ quote_data: data as QuoteData, ...columns });

// An expected `undefined` means that the event belongs to neither side. Several cases set two
// signs against each other to fix which one wins: `isSalesStatement` beats the status "expense",
// and `isGiroBill` beats both a cost and the voucher type.
test.each<[string, Columns, Data, string | undefined]>([
  ['a job with a price', { amount: 50_000, expense_amount: 100 }, {}, 'sales'],
  ['a job without money', {}, {}, undefined],
  ['a cost alone', { expense_amount: 100 }, {}, 'purchase'],
  ['an expense with an amount', { payment_status: 'expense', amount: 100 }, {}, 'purchase'],
  ['sales marks before "expense"', { payment_status: 'expense' }, { isSalesStatement: true }, 'sales'],
  ['a giro bill', { expense_amount: 100 }, { isGiroBill: true, voucherType: 'purchase' }, undefined],
  ['a saved quote', { payment_status: 'quote_draft', amount: 100 }, {}, undefined],
  ['a deleted sale', { is_deleted: true, amount: 100 }, {}, undefined],
  ['an opening balance', { payment_status: 'expense' }, { voucherType: 'opening_balance' }, 'sales'],
  ['a purchase opening', {}, { voucherType: 'opening_balance', isPurchaseOpening: true }, 'purchase'],
  ['a quote whose work is done', { ...OFFER, title: '[실측/견적] 간판 교체' }, ROWS, 'sales'],
  ['a quote for what has only been measured', { ...OFFER, title: '[실측/견적] 간판 실측' }, ROWS, undefined],
  ['a quote for what is to be made', { ...OFFER, title: '간판 실측 및 제작 견적' }, ROWS, undefined],
  ['a quote for what was built after measuring', { ...OFFER, title: '실측 후 시공' }, ROWS, 'sales'],
  ['quote data as text', { quote_data: '{"isPaymentVoucher":true}' }, {}, 'purchase'],
  ['unreadable quote data', { quote_data: '{oops', amount: -5 }, {}, 'sales'],
])('the side of %s', (_, columns, data, side) => {
  expect(ledgerSideOf(event(columns, data))).toBe(side);
});

/**
 * VAT is inside the price: 50,000 / 11 gives 4,545 of VAT, which leaves 45,455 as supply.
 */
const sale = { amount: 50_000 };
const purchase = { expense_amount: 100_000, payment_status: 'expense' };
/**
 * The sign matters on the sales side alone. There -50,000 becomes a paid amount with a total of 0,
 * and no credit to allocate, as `isOldCredit` is not set. A purchase opening takes the absolute
 * value and owes 50,000.
 */
const opening = { voucherType: 'opening_balance', sourceRecord: { balanceChange: -50_000 } };

// "Unpaid" in either the column or the quote data beats "paid" in the other. A paid 70,000 on a
// price of 50,000 splits into 50,000 settled and 20,000 of credit. A sale leaves 외상매출 for the book
// named in its title if the full price came on the day of the work: a payment four days later,
// three days earlier or of 20,000 keeps it there.
test.each<[string, Columns, Data, Partial<StatementDetails>]>([
  [
    'a priced job',
    { ...sale, title: '[시공] 간판' },
    {},
    {
      supplyAmount: 45_455,
      vatAmount: 4545,
      unpaidAmount: 50_000,
      taxStatus: 'unissued',
      ledgerBook: '외상매출',
      items: [expect.objectContaining({ name: '간판', total: 50_000 })],
    },
  ],
  [
    '"unpaid" in the quote data',
    { ...sale, payment_status: 'paid' },
    { salesPayStatus: 'unpaid' },
    { paidAmount: 0 },
  ],
  [
    '"unpaid" in the column',
    { ...sale, payment_status: 'unpaid' },
    { salesPayStatus: 'paid' },
    { paidAmount: 0 },
  ],
  [
    'a paid amount of 0 against the column',
    { ...sale, payment_status: 'partial', paid_amount: 30_000 },
    { paidAmount: 0 },
    { paidAmount: 0 },
  ],
  ['a sale by card', { ...sale, tax_invoice_status: 'card' }, {}, { isPaid: false, ledgerBook: '신용카드' }],
  ...(
    [
      ['현수막 5만원 현금', {}, '현금출납부'],
      ['현수막 5만원 카드', {}, '신용카드'],
      ['현수막 5만원 이체', {}, '보통예금'],
      ['현수막 5만원', {}, '외상매출'],
      ['현수막 5만원 현금', { paid_at: '2026-03-09' }, '외상매출'],
      // The money stands there on the day on which it came.
      ['현수막 5만원 현금', { paid_at: '2026-03-02' }, '외상매출'],
      ['현수막 5만원 현금', { paid_amount: 20_000 }, '외상매출'],
    ] as const
  ).map(([title, payment, ledgerBook]): [string, Columns, Data, Partial<StatementDetails>] => [
    `"${title}" with ${JSON.stringify(payment)}, sold on 2026-03-05`,
    { ...sale, title, start_date: '2026-03-05', paid_at: '2026-03-05', paid_amount: 50_000, ...payment },
    { ledgerBook: '외상매출' },
    { ledgerBook },
  ]),
  ['a purchase by card', { ...purchase, tax_invoice_status: 'card' }, {}, { isPaid: true }],
  [
    'a card purchase paid in part',
    { ...purchase, tax_invoice_status: 'card' },
    { paidAmount: 30_000 },
    { isPartial: true, unpaidAmount: 70_000 },
  ],
  ['a prepaid purchase', purchase, { vendorPayStatus: 'prepaid' }, { isPaid: true, isPrepaid: true }],
  [
    'a stored VAT of 0',
    sale,
    { vatAmount: 0, vatMode: 'exclusive' },
    { vatMode: 'none', supplyAmount: 50_000 },
  ],
  [
    'a return',
    { amount: -20_000 },
    {},
    { isSettlementHistory: true, unpaidAmount: 0, unallocatedCredit: 20_000 },
  ],
  ['a negative purchase', { ...purchase, expense_amount: -1 }, {}, { unpaidAmount: 0, unallocatedCredit: 1 }],
  [
    'more than the price',
    { ...sale, payment_status: 'paid', paid_amount: 70_000 },
    {},
    { paidAmount: 50_000, unallocatedCredit: 20_000 },
  ],
  [
    'a statement of 0',
    { payment_status: 'unpaid', tax_invoice_status: 'issued' },
    { isSalesStatement: true },
    { isZeroMemo: true, isPaid: true, taxStatus: 'none' },
  ],
  ['a collection of 0', {}, { isCollectionVoucher: true }, { isZeroMemo: true }],
  [
    'a payment of 0',
    { client_name: ' ' },
    { isPaymentVoucher: true },
    { isZeroMemo: false, vendorName: '미지정 매입처' },
  ],
  [
    'a negative sales opening',
    { start_date: '' },
    opening,
    { date: '2023-12-31', totalAmount: 0, paidAmount: 50_000, unallocatedCredit: 0 },
  ],
  ['a negative purchase opening', {}, { ...opening, isPurchaseOpening: true }, { unpaidAmount: 50_000 }],
])('details of %s', (_, columns, data, expected) => {
  // Anything that isn't "sales" is read as a purchase here, also an event without a side.
  const row = event(columns, data);
  // Compares just the fields that a case names, so a new field on the row breaks none of these.
  expect(getStatementDetails(row, ledgerSideOf(row) === 'sales')).toMatchObject(expected);
});

// Money typed in counts in spite of the mark "unpaid": 100 of 300 is partial, with 200 open. Above
// the price the mark decides: of 60 received for 50, "paid" keeps 60, while "billed" stops at 50
// and leaves no credit.
test.each<[Columns, object]>([
  [
    { amount: 300, paid_amount: 100, payment_status: 'unpaid' },
    { status: 'partial', collected: 100, paid: 100, remaining: 200, unpaid: 200, netProfit: 300, net: 300 },
  ],
  [
    { amount: 50, payment_status: 'paid' },
    { collected: 50, remaining: 0 },
  ],
  [{ amount: 50, paid_amount: 60, payment_status: 'paid' }, { collected: 60 }],
  [
    { amount: 50, paid_amount: 60, payment_status: 'billed' },
    { collected: 50, credit: 0, status: 'paid' },
  ],
  [{ payment_status: 'paid' }, { status: 'paid', collected: 0, remaining: 0 }],
  [{ expense_amount: 20 }, { status: 'expense', netProfit: -20 }],
  [
    { amount: 15, payment_status: 'expense' },
    { expense: 15, revenue: 0 },
  ],
  [
    { amount: 80, payment_status: 'giro' },
    { revenue: 0, status: 'giro', hasLedger: false },
  ],
])('figures of %j', (columns, expected) => {
  expect(getEventLedgerNums(event(columns))).toMatchObject(expected);
});

test('documents are told from priced jobs, also in the trash', () => {
  expect(isLedgerDocument({ ...aDocument('payment', 1000), is_deleted: true })).toBe(true);
  expect(isLedgerDocument(event({ title: '[거래명세표] 한빛 · 철판' }, { isPurchaseStatement: true }))).toBe(
    true,
  );
  // The sales mark alone doesn't turn a priced job into a document.
  expect(isLedgerDocument(event(sale, { isSalesStatement: true }))).toBe(false);
});

test('an amount holds its VAT however it was entered: nobody adds it once more', () => {
  const split = { supply: 1_000_000, vat: 100_000, total: 1_100_000 };
  expect(getEventMoney(anEvent({ amount: 1_100_000, vat_included: true }))).toEqual(split);
  expect(getEventMoney(anEvent({ amount: 1_100_000 }))).toEqual(split);
  // This split differs from the computed 1,000,000 and 100,000, but it adds up to the amount, so
  // it is kept as booked. If the parts missed the total, the VAT would be backed out of the amount
  // instead.
  const ledger = { items: [], files: [], memo: '', supplyAmount: 999_999, vatAmount: 100_001 };
  expect(getEventMoney(anEvent({ amount: 1_100_000, quote_data: ledger })).supply).toBe(999_999);
  // With the mode "none" the whole amount is supply, and nothing is backed out of it.
  const free = { items: [], files: [], memo: '', vatMode: 'none' as const };
  expect(getEventMoney(anEvent({ amount: 50_000, quote_data: free }))).toMatchObject({
    vat: 0,
    total: 50_000,
  });
});
