/*
 * Runs voucher forms through the rules that change one field at a time, and checks how the other
 * fields follow. Most tests go one of two ways: a blank form is changed by a chain of `with…`
 * rules, or booksOf fills the books, findLedgerRow and formForDocument open a stored event as a
 * form, and completeForm and buildDocument turn the changed form back into an event. The books and
 * the client list are shared module state, so they are set again before each test, and a row has
 * to be in the books before it can be opened. The rules return new forms, so a test can branch
 * several times from the same one.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient, anEvent, TODAY } from '../../../test/fixtures';
import { aDocument, anOpeningBalance, booksOf, PARTY } from '../../../test/ledger';
import { state } from '../../core/state';
import type { CalendarEvent, VatMode } from '../../core/types';
import { priceEventDocument } from '../quotes/event-quote';
import { getLedgerData, isLedgerDocument, ledgerSideOf } from '../rules/classify';
import { bookOfMoney } from '../rules/ledger/details';
import { findLedgerRow } from '../rules/ledger/ledgers';

import { buildDocument, completeForm, findProblem } from './document';
import {
  BLANK_FORM,
  type VoucherForm,
  withDirection,
  withItems,
  withPaidAmount,
  withParty,
  withPayMethod,
  withPayStatus,
  withRow,
  withTypedAmount,
  withVatMode,
} from './form-rules';
import { formForDocument, formForNewDocument, withColleaguesChanges } from './form-values';
import { BLANK_ROW, computeErpRowValues, type RowEdit, type VoucherItemRow } from './item-rows';
import { generateNextErpVoucherNo, renumberDoubles } from './numbers';

beforeEach(() => {
  booksOf();
  // The withParty tests lean on this one client: for 한빛자재 they expect the side "purchase" and the
  // VAT mode "exclusive", where the blank form has "sales" and "inclusive". Changing its grade or
  // memo changes those results.
  state.clients = [aClient({ client_name: '한빛자재', grade: 'partner', memo: '[세금: vat_exclusive]' })];
});

/**
 * The order supply, VAT, total is the one that the expected triples below are written in.
 */
const amounts = ({ supply, vat, total }: VoucherForm) => [supply, vat, total];
/**
 * Without an id this counts as a new document. Tests that need the rules for a stored one add an
 * id, because withParty and withPayMethod branch on it.
 */
const form = { ...BLANK_FORM, party: PARTY, date: TODAY };

// The edited field decides what the rest is computed from. Three at 11,000 are 33,000: inclusive
// splits that into 30,000 and 3,000, exclusive adds 3,300 to it. A typed total is split even in
// exclusive mode, so 100,000 gives 90,909 and 9,091. A quantity of 0 counts as 1, halves round up
// (1.15 × 1,010 = 1,161.5 gives 1,162), and a tax typed by hand holds even in mode "none". An
// emptied unit price clears the amounts, but a new quantity on a row without a price leaves its
// total alone.
test.each<[Partial<VoucherItemRow>, RowEdit, VatMode, number[]]>([
  [{ qty: 3, unitPrice: 11_000 }, 'qty', 'inclusive', [30_000, 3000, 33_000]],
  [{ qty: 3, unitPrice: 11_000 }, 'unitPrice', 'exclusive', [33_000, 3300, 36_300]],
  [{ qty: 0, unitPrice: 11_000 }, 'qty', 'none', [11_000, 0, 11_000]],
  [{ qty: 1.5, unitPrice: 3333 }, 'qty', 'none', [5000, 0, 5000]],
  [{ qty: 1.15, unitPrice: 1010 }, 'qty', 'none', [1162, 0, 1162]],
  [{ total: 100_000 }, 'total', 'exclusive', [90_909, 9091, 100_000]],
  [{ supply: 12_345 }, 'supply', 'inclusive', [12_345, 1235, 13_580]],
  [{ supply: 10_000, tax: 500 }, 'tax', 'none', [10_000, 500, 10_500]],
  [{ supply: 100, tax: 10, total: 110 }, 'unitPrice', 'inclusive', [0, 0, 0]],
  [{ qty: 7, total: 110 }, 'qty', 'inclusive', [100, 10, 110]],
])('the row %j after an edit of %s in %s', (fields, edited, mode, expected) => {
  const { supply, tax, total } = computeErpRowValues({ ...BLANK_ROW, ...fields }, edited, mode);
  expect([supply, tax, total]).toEqual(expected);
});

// With no rows, withVatMode starts from the remembered manualBase; with a row, it recomputes the
// row and sums it. Both ways have to give the same amounts.
test.each([
  ['the summary', withTypedAmount(form, 'total', 110_000)],
  ['a row', withRow({ ...form, items: [BLANK_ROW] }, 0, { total: 110_000 }, 'total')],
])('an amount typed into %s is read anew in each VAT mode, and a paid document stays paid', (_, typed) => {
  const exclusive = withVatMode(withPayStatus(typed, 'paid'), 'exclusive');
  // The typed 110,000 becomes the price before VAT, so 11,000 is added. The paid amount moves
  // along to 121,000 because withPayStatus has cleared keepsPaid and the status is "paid".
  expect([...amounts(exclusive), exclusive.paid]).toEqual([110_000, 11_000, 121_000, 121_000]);
  // Going back starts from the typed 110,000 and not from the 121,000 shown, so switching modes
  // doesn't let the price creep up.
  expect(amounts(withVatMode(exclusive, 'inclusive'))).toEqual([100_000, 10_000, 110_000]);
});

test('the pay status follows the paid amount', () => {
  const typed = withTypedAmount(form, 'total', 110_000);
  const statuses = (start: VoucherForm) =>
    [50_000, 110_000, 0].map((paid) => withPaidAmount(start, paid).payStatus);
  // Against a total of 110,000, the status is derived from the sum: 50,000 is a part, 110,000 is
  // all, 0 is nothing.
  expect(statuses(typed)).toEqual(['partial', 'paid', 'unpaid']);
  // "prepaid" is the user's own statement and survives any sum above zero, even the full price. At
  // 0 there is no deposit left, so the status is derived again.
  expect(statuses(withPayStatus(typed, 'prepaid'))).toEqual(['prepaid', 'prepaid', 'unpaid']);
});

test('a party changes direction and price only on a new document, and a method no payment', () => {
  const paid = withPayStatus(withTypedAmount(form, 'total', 1100), 'paid');
  // A new document takes side, VAT mode and book from the party.
  expect(withParty(paid, '한빛자재')).toMatchObject({
    direction: 'purchase',
    vatMode: 'exclusive',
    ledgerBook: '외상매입',
  });
  // With an id, the price that was agreed on and the side stay. The book is still chosen anew, for
  // the party's account on the unchanged sales side.
  expect(withParty({ ...paid, id: 'x' }, '한빛자재')).toMatchObject({
    direction: 'sales',
    ledgerBook: '외상매출',
    vatMode: 'inclusive',
    total: 1100,
  });
  expect(withPayMethod(paid, '현금')).toMatchObject({
    ledgerBook: '현금출납부',
    payStatus: 'paid',
    paid: 1100,
  });
  // On a stored sale the method changes the book but not the payment: how it is paid doesn't say
  // whether it was.
  expect(withPayMethod({ ...paid, id: 'x' }, '카드')).toMatchObject({
    ledgerBook: '신용카드',
    payStatus: 'paid',
  });
  const purchase = withTypedAmount({ ...form, direction: 'purchase' }, 'total', 1100);
  const byCard = withPayMethod(purchase, '카드');
  // On a new purchase the card pays at once, so 1,100 is paid; going back to credit takes that
  // payment away again.
  expect([byCard, withPayMethod(byCard, '외상')]).toMatchObject([{ paid: 1100 }, { paid: 0 }]);
  // The third argument tells which fields the user chose by hand. With the method chosen, the
  // party's own method is left out, and the book is taken from the card after the party's terms
  // have been applied.
  expect(withParty(byCard, '한빛자재', (field) => field === 'payMethod').ledgerBook).toBe('신용카드');
});

test('a statement that gets an earlier date is moved there, not stretched', () => {
  const [stored] = booksOf(aDocument('sales', 1000, { date: '2026-03-10' }));
  const moved = { ...formForDocument(findLedgerRow(stored!.id)!, true), date: '2026-03-02' };
  // The new date lies before the stored end, so the end has to move with it; left alone, the
  // statement would run from 2 to 10 March.
  expect(buildDocument(completeForm(moved), stored).end_date).toBe('2026-03-02');
  // The length is kept as well: 10 to 11 March becomes 2 to 3 March.
  const twoDays = buildDocument(completeForm(moved), { ...stored!, end_date: '2026-03-11' });
  expect(twoDays.end_date).toBe('2026-03-03');
});

test('a collection opens with the open balance, an advance with 0; only automatic memos follow the direction', () => {
  booksOf(aDocument('sales', 330_000));
  const collection = formForNewDocument('collection', PARTY, TODAY);
  expect(collection).toMatchObject({ paid: 330_000, ledgerBook: '보통예금', memo: '외상매출 대금 입금' });
  // For a settlement the total has no meaning of its own, so an amount typed there is written to
  // `paid`, the sum that gets booked.
  expect(withTypedAmount(collection, 'total', 250_000).paid).toBe(250_000);
  // A note moves the money to the book for notes received. Back at the bank that book no longer
  // fits, so bookOfMethod replaces it with the bank's book instead of keeping it.
  const byNote = withPayMethod(collection, '어음');
  expect([byNote, withPayMethod(byNote, '은행')].map((form) => form.ledgerBook)).toEqual([
    '받을어음',
    '보통예금',
  ]);
  expect(formForNewDocument('prepaid_in', PARTY, TODAY)).toMatchObject({ paid: 0, payStatus: 'prepaid' });
  // Turned into a sale, the collection loses its automatic memo, and its 330,000 isn't taken for a
  // payment on the new sale.
  expect(withDirection(collection, 'sales')).toMatchObject({
    memo: '',
    ledgerBook: '외상매출',
    vatMode: 'inclusive',
    payStatus: 'unpaid',
    paid: 0,
  });
  const setOff = { ...collection, ledgerBook: '상계' };
  // The form's memo still speaks of money received; the title has to name the set-off, which
  // follows from the book.
  expect(buildDocument(completeForm(setOff), undefined).title).toContain('외상매출 대금 상계');
  // No money came, so nothing of it can be left for the next sale.
  const problems = [330_000, 340_000].map((paid) => findProblem(completeForm({ ...setOff, paid }))?.field);
  // The open balance is 330,000, so setting off exactly that passes and 340,000 is refused at
  // `paid`.
  expect(problems).toEqual([undefined, 'paid']);
  expect(withDirection({ ...collection, memo: '3월분' }, 'payment').memo).toBe('3월분');
  // Money that was entered as a sale: what will be booked stands in the field, and isn't booked once that is emptied.
  const meantAsPayment = withDirection(withTypedAmount(form, 'total', 220_000), 'collection');
  // withDirection copies the total into `paid` when nothing was paid yet.
  expect(meantAsPayment.paid).toBe(220_000);
  // The total of 220,000 is still in the form after `paid` is emptied, but it must not be booked
  // in its place.
  expect(findProblem(completeForm(withPaidAmount(meantAsPayment, 0)))?.field).toBe('paid');
  expect(formForNewDocument('sales', '처음 보는 곳', TODAY).ledgerBook).toBe('외상매출');
});

test('an edited statement shows only what was paid on itself', () => {
  // Two payments reach the same sale: 20,000 stored on the statement and 50,000 from a voucher.
  // Keeping them apart in the form prevents the voucher's money from being saved a second time as
  // the statement's own. Together they are 70,000 of 110,000, hence "partial".
  booksOf(aDocument('sales', 110_000, { id: 's', paid: 20_000 }), aDocument('collection', 50_000));
  expect(formForDocument(findLedgerRow('s')!, true)).toMatchObject({
    paid: 20_000,
    payStatus: 'partial',
    coveredAmount: 50_000,
  });
});

// The three prices are different readings of the same line: 100,000 is the supply, 3 × 33,333 =
// 99,999 is the supply within rounding, and 3 × 36,667 = 110,001 is the total within rounding.
// Multiplying any of them out blindly would shift the total.
test.each([
  [{ qty: 1, unitPrice: 100_000 }],
  [{ qty: 3, unitPrice: 33_333 }],
  [{ qty: 3, unitPrice: 36_667 }],
])(
  'a line of 110,000 stored with the derived price %j keeps its total when its quantity is touched',
  (stored) => {
    const items = [{ name: '간판', ...stored, supply: 100_000, tax: 10_000, total: 110_000 }];
    booksOf(anEvent({ id: 's', amount: 110_000, quote_data: { items, files: [], memo: '' } }));
    // No field changes here; naming "qty" as the edit is enough to make the row compute again.
    expect(withRow(formForDocument(findLedgerRow('s')!, true), 0, {}, 'qty').total).toBe(110_000);
  },
);

test('an amount typed below zero is a discount on the others, until one above zero is typed over it', () => {
  const sold = withRow({ ...form, items: [BLANK_ROW, BLANK_ROW] }, 0, { unitPrice: 330_000 }, 'unitPrice');
  // The minus marks the row as a deduction, so it lowers the sums: 330,000 − 33,000 = 297,000, of
  // which 27,000 is VAT.
  const discounted = withRow(sold, 1, { unitPrice: -33_000 }, 'unitPrice');
  expect(amounts(discounted)).toEqual([270_000, 27_000, 297_000]);
  // A positive amount that is typed over a deduction clears the mark and the old unit price, which
  // would otherwise contradict the new sign. The line now adds: 330,000 + 11,000 = 341,000.
  expect(amounts(withRow(discounted, 1, { total: 11_000 }, 'total'))).toEqual([310_000, 31_000, 341_000]);
  // 330,000 − 500,000 leaves −170,000 for the whole document.
  const belowZero = withRow(discounted, 1, { total: -500_000 }, 'total');
  // Below zero as a whole, a new document is a return. No stored sale becomes one.
  expect(findProblem(belowZero)).toBeUndefined();
  booksOf(aDocument('sales', 341_000, { id: 'sale' }), aDocument('sales', -20_000, { id: 'return' }));
  // The id makes the check look at what is stored: the sale of 341,000 may not turn negative,
  // while the return of −20,000 already was.
  const problemOf = (id: string) => findProblem({ ...belowZero, id });
  expect([problemOf('sale')?.field, problemOf('return')]).toEqual(['total', undefined]);
  // Its name says the same as the minus.
  const named = withRow(withRow(sold, 1, { name: '단골 할인' }), 1, { unitPrice: 33_000 }, 'unitPrice');
  expect(amounts(named)).toEqual([270_000, 27_000, 297_000]);
});

test('a statement with only a paid amount is a voucher; one with nothing is refused', () => {
  const payment = { ...form, direction: 'purchase', paid: 50_000 } as const;
  // completeForm changes the direction, since a purchase without a total but with 50,000 paid can
  // only be a payment. With the status "prepaid" it becomes an advance instead.
  expect(completeForm(payment)).toMatchObject({ direction: 'payment', ledgerBook: '외상매입', paid: 50_000 });
  expect(completeForm({ ...payment, payStatus: 'prepaid' }).direction).toBe('prepaid_out');
  // The three forms fail at different fields: a party of blanks only, a statement without an
  // amount, and a collection without a sum.
  const fields = [{ party: ' ' }, {}, { direction: 'collection' } as const].map(
    (typed) => findProblem(completeForm({ ...form, ...typed }))?.field,
  );
  expect(fields).toEqual(['party', 'total', 'paid']);
});

test('a statement that was booked on the wrong side is not called a purchase on the customer’s paper', () => {
  booksOf(aDocument('purchase', 110_000, { id: 's' }));
  const corrected = withDirection(formForDocument(findLedgerRow('s')!, false), 'sales');
  const { title, quote_data } = buildDocument(completeForm(corrected), findLedgerRow('s')!.rawEvent);
  // Title and details are searched together, because a word left over from the purchase in either
  // one would reach the customer.
  expect(JSON.stringify([title, quote_data])).not.toContain('매입');
});

test('saving keeps what the form does not show, and can move a document to the other side', () => {
  const quote_data = JSON.stringify({
    isSalesStatement: true,
    salesPayStatus: 'paid',
    clientEmail: 'a@b.kr',
    files: [{ id: 'f', name: '도면' }],
  });
  const edited = anEvent({
    title: '[출고·매출] 철판',
    quote_data,
    location: '성수동',
    tax_invoice_status: 'cash_receipt',
  });
  // The rows cover three cases: the first is filled in below, the second stays wholly blank, and
  // the third has a name but no amount.
  const typed = {
    ...form,
    direction: 'purchase',
    memo: '2층',
    hasTaxInvoice: true,
    items: [BLANK_ROW, BLANK_ROW, { ...BLANK_ROW, name: '운반' }],
  } as const;
  const document = buildDocument(
    completeForm(withRow(typed, 0, { name: '철판', qty: 2, total: 110_000 }, 'total')),
    edited,
  );
  expect(ledgerSideOf(document)).toBe('purchase');
  // The title counts "철판 and 1 more", so the blank row is dropped and the named one without an
  // amount is kept. The sum stands in expense_amount with amount at 0, which puts the event on the
  // purchase side. The cash receipt stays although the form ticks a tax invoice.
  expect(document).toMatchObject({
    id: edited.id,
    title: `[거래명세표] ${PARTY} · 철판 외 1건 (2층)`,
    location: '성수동',
    amount: 0,
    expense_amount: 110_000,
    tax_invoice_status: 'cash_receipt',
    vat_included: false,
  });
  const data = getLedgerData(document);
  expect(data).toMatchObject({ clientEmail: 'a@b.kr', files: [{ name: '도면' }], vendorPayStatus: 'unpaid' });
  // The pay status is stored under a different key for each side; leaving the old key would let
  // the event claim to be a paid sale too.
  expect(data).not.toHaveProperty('salesPayStatus');
  expect(data.items[0]).toMatchObject({ unitPrice: 55_000, supply: 100_000, tax: 10_000 });
});

/** Opens a sale in the form, changes it, and returns what the save books. */
function savedFromForm(event: CalendarEvent, change = (opened: VoucherForm) => opened) {
  // The event has to be in the books first, as findLedgerRow looks it up there. It is also handed
  // to buildDocument as the edited one, so that what the form doesn't show can be carried over.
  booksOf(event);
  return buildDocument(completeForm(change(formForDocument(findLedgerRow(event.id)!, true))), event);
}

test('a job that the form gives to another party is no longer called by the former one', () => {
  const job = anEvent({ title: `[시공] ${PARTY} 간판`, client_name: PARTY, amount: 1000 });
  const given = savedFromForm(job, (opened) => ({ ...opened, party: '바다횟집' }));
  expect(given).toMatchObject({ title: '[시공] 바다횟집 간판', client_name: '바다횟집' });
});

// The book is read from several hints. The word for cash in the title points to the cash book, a
// stored payment method outweighs that word, and the proof "card" points to the card's book.
test.each([
  ['문 수리 12만원 현금', { paid_amount: 120_000 }, '현금출납부'],
  ['문 수리 12만원 계약금 5만원 현금 받음', { paid_amount: 50_000 }, '현금출납부'],
  ['문 수리 12만원 현금', { paid_amount: 120_000, payment_method: '은행' }, '보통예금'],
  ['문 수리', { paid_amount: 120_000, tax_invoice_status: 'card' }, '신용카드'],
  ['문 수리', { paid_amount: 120_000, tax_invoice_status: 'issued' }, '보통예금'],
] as const)(
  'the money of "%s" with %j keeps its book and its proof when the job is corrected',
  (title, paid, book) => {
    const job = anEvent({ id: 's', title, client_name: PARTY, amount: 120_000, ...paid });
    // This call also puts the job into the books, which the next line reads before the correction
    // is stored. The same book has to come out before and after.
    const saved = savedFromForm(job);
    expect(bookOfMoney(findLedgerRow('s')!)).toBe(book);
    booksOf({ ...job, ...saved });
    expect(bookOfMoney(findLedgerRow('s')!)).toBe(book);
    expect(saved.tax_invoice_status).toBe(
      'tax_invoice_status' in paid ? paid.tax_invoice_status : 'unissued',
    );
  },
);

test('a job takes the new price and stays the job that it was', () => {
  const own = {
    title: '전면 간판 시공',
    description: '사다리차 9시',
    category: '시공',
    color: '#123456',
    all_day: false,
    recurrence_type: 'monthly',
    is_done: false,
    is_starred: true,
    alert_minutes_before: [60],
    expense_amount: 40_000,
  } as const satisfies Partial<CalendarEvent>;
  const job = anEvent({ ...own, client_name: PARTY, amount: 110_000 });
  const saved = savedFromForm(job, (opened) => withRow(opened, 0, { total: 220_000 }, 'total'));
  // Everything in `own` comes back unchanged, including the cost of 40,000 on a job that counts as
  // a sale; the new price replaces nothing but the amount.
  expect(saved).toMatchObject({ ...own, amount: 220_000 });
  expect([ledgerSideOf(saved), isLedgerDocument(saved)]).toEqual(['sales', false]);
});

test('a corrected opening balance stays one', () => {
  const opening = anOpeningBalance('sales', 500_000);
  // withRow returns the form untouched when the index has no row, so this also relies on an
  // opening balance being opened with one line.
  booksOf(savedFromForm(opening, (opened) => withRow(opened, 0, { total: 450_000 }, 'total')));
  expect(findLedgerRow(opening.id)).toMatchObject({ voucherType: 'opening_balance', unpaidAmount: 450_000 });
});

test('an old debt that was entered for the wrong client, or with a wrong sum, is named anew', () => {
  const typed = withTypedAmount({ ...form, items: [{ ...BLANK_ROW, name: '전기이월' }] }, 'total', 440_000);
  // The sum is typed into the summary and then into the row, so that both hold 440,000 and the row
  // carries real amounts.
  const opening = buildDocument(completeForm(withRow(typed, 0, { total: 440_000 }, 'total')));
  booksOf(opening);
  const corrected = savedFromForm(opening, (opened) => ({
    ...withRow(opened, 0, { total: 404_000 }, 'total'),
    party: '미소약국',
  }));
  // Both texts were generated with the former name and sum, and have to be written anew when
  // either is corrected.
  expect([corrected.title, corrected.description].join()).not.toMatch(/하늘카페|440,000/);
  expect(getLedgerData(corrected).voucherType).toBe('opening_balance');
});

test('a discount line and a return keep their amounts', () => {
  const items = [
    { name: '간판', qty: 1, unitPrice: 110_000 },
    { name: '할인', qty: 1, unitPrice: -11_000 },
  ];
  const job = anEvent({ client_name: PARTY, amount: 99_000, quote_data: { items, files: [], memo: '' } });
  expect(priceEventDocument(savedFromForm(job)).grandTotal).toBe(99_000);
  // Two discounts of 11,000 leave 110,000 − 22,000 = 88,000.
  expect(savedFromForm(job, (opened) => withRow(opened, 1, { qty: 2 }, 'qty')).amount).toBe(88_000);
  // The discount takes part in the VAT: 99,000 plus 9,900 is 108,900.
  expect(savedFromForm(job, (opened) => withVatMode(opened, 'exclusive')).amount).toBe(108_900);
  expect(savedFromForm(anEvent({ client_name: PARTY, amount: -22_000 }))).toMatchObject({
    amount: -22_000,
    paid_amount: 0,
  });
  const handedBack = anEvent({ client_name: PARTY, amount: -22_000, payment_status: 'paid' });
  expect(savedFromForm(handedBack).payment_status).toBe('paid');
});

const memo = (form: VoucherForm) => ({ ...form, memo: '둔산점' });
/**
 * The rows are emptied so that the typed total is the whole price and no row sum competes with it.
 */
const repriced = (total: number) => (form: VoucherForm) =>
  withTypedAmount({ ...form, items: [] }, 'total', total);
const paidInFull = (form: VoucherForm) => withPayStatus(form, 'paid');

// Each case holds the change made here, the colleague's change, and what has to result. Changes to
// different fields are both kept, and for the same field the one made here wins. A payment covers
// the price that it was made for: 100,000 paid against a price raised to 130,000 is "partial".
// When vouchers paid it, `paid` stays 0, as their money is counted in coveredAmount.
test.each<[string, typeof memo, typeof memo, Partial<VoucherForm>]>([
  ['a price stays', memo, repriced(130_000), { total: 130_000, memo: '둔산점' }],
  [
    'a new name stays',
    memo,
    (form) => ({ ...form, party: '구름카페' }),
    { party: '구름카페', total: 100_000 },
  ],
  [
    'a payment is a part of the higher price',
    repriced(130_000),
    paidInFull,
    { total: 130_000, paid: 100_000, payStatus: 'partial' },
  ],
  [
    'so is a payment by a voucher',
    repriced(130_000),
    (form) => ({ ...form, coveredAmount: 100_000, payStatus: 'paid', keepsPaid: true }),
    { total: 130_000, paid: 0, payStatus: 'partial' },
  ],
  ['the price typed here counts', repriced(130_000), repriced(120_000), { total: 130_000 }],
])("beside a colleague's change, %s", (_, here, there, expected) => {
  const opened = withTypedAmount({ ...form, id: 'x' }, 'total', 100_000);
  // The opened form is the common starting point: comparing it with either side tells which fields
  // were changed there.
  expect(withColleaguesChanges(here(opened), opened, there(opened))).toMatchObject(expected);
});

test.each([
  ['by a voucher', { coveredAmount: 100_000, paid: 0 }],
  ['by hand', { coveredAmount: 0, paid: 100_000 }],
])(
  'a note on a document that was paid %s pays nothing of the price that a colleague raises',
  (_, payment) => {
    const priced = withTypedAmount({ ...form, id: 'x' }, 'total', 100_000);
    // keepsPaid is what holds the money still. Without it, "paid" would fill up the rest of the
    // new price, writing 130,000 as paid by hand, or another 30,000 beside the voucher.
    const opened: VoucherForm = { ...priced, ...payment, payStatus: 'paid', keepsPaid: true };
    const saved = withColleaguesChanges(memo(opened), opened, repriced(130_000)(opened));
    expect(saved).toMatchObject({ total: 130_000, ...payment, payStatus: 'partial' });
  },
);

test('an agreed total above or below the listed price holds when the VAT mode is changed there and back', () => {
  const items = [
    { ...BLANK_ROW, name: '간판', unitPrice: 500_000, supply: 454_545, tax: 45_455, total: 500_000 },
  ];
  booksOf(aDocument('sales', 440_000, { id: 's', items }));
  const opened = formForDocument(findLedgerRow('s')!, true);
  // The row says 500,000 but 440,000 was agreed. Since the total differs from the row sum,
  // withVatMode carries 440,000 on as the base; summing the rows again would bring back the listed
  // price.
  expect(withVatMode(withVatMode(opened, 'none'), 'inclusive').total).toBe(440_000);
});

test.each(['sales', 'purchase'] as const)(
  'the only line of a %s document takes the total that was corrected',
  (direction) => {
    const items = [
      {
        ...BLANK_ROW,
        name: '철근',
        qty: 5,
        unitPrice: 650_000,
        supply: 2_954_545,
        tax: 295_455,
        total: 3_250_000,
      },
    ];
    booksOf(aDocument(direction, 3_250_000, { id: 'p', items }));
    const opened = formForDocument(findLedgerRow('p')!, direction === 'sales');
    // withTypedAmount changes just the summary. The line follows on saving: 2,350,000 ÷ 5 =
    // 470,000 each, so that line and total agree.
    const event = buildDocument(completeForm(withTypedAmount(opened, 'total', 2_350_000)));
    expect(getLedgerData(event).items).toMatchObject([
      { name: '철근', unitPrice: 470_000, total: 2_350_000 },
    ]);
  },
);

test('a total that was typed over the rows is the one that the VAT comes on', () => {
  const row = { ...BLANK_ROW, name: '간판', unitPrice: 400_000 };
  const priced = withRow({ ...form, items: [row] }, 0, {}, 'unitPrice');
  const agreed = withTypedAmount(priced, 'total', 150_000);
  const exclusive = withVatMode(agreed, 'exclusive');
  // The agreed 150,000 gets the VAT, giving 165,000, and not the 400,000 that the row still lists.
  expect([priced.total, exclusive.total]).toEqual([400_000, 165_000]);
  expect(withVatMode(exclusive, 'inclusive').total).toBe(150_000);
  // Editing a row writes its sum over the agreed total. Total and rows then match, so the older
  // typed base of 150,000 is passed over and the VAT comes on 300,000.
  expect(withVatMode(withRow(agreed, 0, { unitPrice: 300_000 }, 'unitPrice'), 'exclusive').total).toBe(
    330_000,
  );
});

test('rows that a colleague adds while the form is open are booked with those typed here', () => {
  const row = (name: string, total: number) => computeErpRowValues({ ...BLANK_ROW, name, total }, 'total');
  const opened = withItems({ ...form, id: 'x' }, [row('간판', 100_000)]);
  const adding = (name: string, total: number) => withItems(opened, [...opened.items, row(name, total)]);
  const saved = withColleaguesChanges(adding('볼트', 30_000), opened, adding('철판', 200_000));
  // The shared row counts once, and both additions are kept: 100,000 + 30,000 + 200,000. The row
  // added here stands before the colleague's.
  expect([saved.total, saved.items.map(({ name }) => name)]).toEqual([330_000, ['간판', '볼트', '철판']]);
});

test('voucher numbers count on per day', () => {
  booksOf(
    ...['V-20250514-07', 'V-20250514-12', 'V-20250514-9x', 'V-20250515-99'].map((voucherNo) =>
      aDocument('sales', 1, { voucherNo }),
    ),
  );
  // The highest sequence of the day counts, not the number of documents: 12 leads to 13. "9x"
  // isn't a number and is ignored, two digits are a minimum width, so 99 is followed by 100, and a
  // day without vouchers begins at 01.
  expect(['2025-05-14', '2025-05-15', '2025-05-16'].map((date) => generateNextErpVoucherNo(date))).toEqual([
    'V-20250514-13',
    'V-20250515-100',
    'V-20250516-01',
  ]);
});

test('of two payments that were numbered apart the later one gets the next number, on either device', () => {
  const entered = (id: string, sequence: string, minute: number) => ({
    ...aDocument('collection', 1000, { id, voucherNo: `V-20250514-${sequence}` }),
    created_at: `2025-05-14T09:${minute}:00.000Z`,
  });
  // Two pairs share a number, and created_at decides which of each pair came later. The new
  // numbers go on from the day's highest, 20.
  booksOf(entered('a', '19', 10), entered('b', '19', 11), entered('c', '20', 12), entered('d', '20', 13));
  const renumbered = (...ids: string[]) =>
    renumberDoubles(ids).map((event) => [event.id, getLedgerData(event).voucherNo, event.description]);
  const numbers = ['V-20250514-21', 'V-20250514-22'];
  const expected = ['b', 'd'].map((id, i) => [id, numbers[i], expect.stringContaining(` ${numbers[i]}]`)]);
  // One call names the earlier vouchers, the other the later ones in reverse order. Both have to
  // renumber b and d alike, or two devices would give the same payment different numbers.
  expect([renumbered('a', 'c'), renumbered('d', 'b')]).toEqual([expected, expected]);
});

test('a line that was added and left blank makes no statement of a payment', () => {
  const blank = { ...form, direction: 'sales' as const, items: [BLANK_ROW] };
  expect(findProblem(completeForm(blank))).toMatchObject({ field: 'total' });
  // The blank row must not count as goods, or the 500,000 would be refused for lack of a total
  // instead of being booked as a collection.
  expect(completeForm({ ...blank, paid: 500_000 })).toMatchObject({ direction: 'collection', paid: 500_000 });
});

test('a purchase that is given to another party still says for which site it was', () => {
  const wages = aDocument('purchase', 360_000, { party: '한솔빌라', memo: '일당' });
  booksOf(wages);
  const opened = formForDocument(findLedgerRow(wages.id)!, false);
  const corrected = { ...opened, party: '박기사', memo: '한솔빌라 방수' };
  const { title, client_name } = buildDocument(completeForm(corrected), wages);
  // The former party's name is replaced as the party, but where the user typed it into the memo,
  // it names the site and has to stay.
  expect([client_name, title]).toEqual(['박기사', '[거래명세표] 박기사 · 일당 (한솔빌라 방수)']);
});

test('a voucher says what was given back of its money, until its former sum is typed again', () => {
  const paid = aDocument('prepaid_in', 500_000, { memo: '간판 계약금' });
  const form = { ...BLANK_FORM, direction: 'prepaid_in', party: PARTY, memo: '간판 계약금' } as const;
  const givenBack = (left: number, sum: number, edited: CalendarEvent) =>
    buildDocument({ ...form, paid: left, refund: { date: '2026-03-12', sum } }, edited);
  // The inner refund is saved first: 200,000 back, 300,000 left. The outer one gives back another
  // 100,000 on the same day, and the two are merged into one entry of 300,000.
  const twice = givenBack(200_000, 100_000, givenBack(300_000, 200_000, paid));
  const { refunds, projectMemo: memo = '' } = getLedgerData(twice);
  expect([refunds, memo]).toEqual([
    [{ date: '2026-03-12', sum: 300_000 }],
    '간판 계약금 · 2026-03-12 300,000원 환불',
  ]);
  // With 500,000 typed again, nothing has been given back, so both the entry and the note that was
  // added to the memo go, and the user's own words remain.
  const corrected = getLedgerData(buildDocument({ ...form, memo, paid: 500_000 }, twice));
  expect([corrected.refunds, corrected.projectMemo]).toEqual([undefined, '간판 계약금']);
});
