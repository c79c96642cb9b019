/*
 * Checks which row a filled form becomes, and what the ledger then reads from it: the side it is
 * booked on, what is paid or owed, the VAT and the status. created and resaved turn form fields
 * into rows. Where a result depends on earlier dealings, booksOf lays down the books before the
 * row is made, and applyRows adds rows to them, so the order of these calls matters. The last
 * tests give statusByAmounts and ledgerLine bare figures instead of a form.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument, applyRows, booksOf } from '../../../test/ledger';
import { moneyOfJob } from '../../books/jobs';
import { getPartyMasterConfig } from '../../books/party/master';
import { ledgerSideOf } from '../../books/rules/classify';
import { getStatementDetails, isOwnCost } from '../../books/rules/ledger/details';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { computePartySignedBalance, findLedgerRow } from '../../books/rules/ledger/ledgers';
import { saveWithSettlement } from '../../books/rules/settlement/booking';
import type { LedgerSide } from '../../books/rules/types';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { type EventForm, formOf, mergeForms, newForm } from './form';
import { ledgerLine, statusByAmounts } from './ledger-line';
import { recordOf } from './record';

/**
 * A new event has no source row. A title among the fields replaces the default one.
 */
const created = (fields: Partial<EventForm>) =>
  recordOf({ ...newForm('2026-03-10'), title: '간판', ...fields }, undefined, true);
/**
 * Sends the stored row through formOf and back, as opening and saving does. Anything that the form
 * can't carry has to be taken over from the event given as the source.
 */
const resaved = (event: CalendarEvent, fields: Partial<EventForm> = {}) =>
  recordOf({ ...formOf(event), ...fields }, event, true);
/**
 * Comes to 2 × 50,000 = 100,000, or 110,000 with VAT on top. The amounts below refer to these
 * sums.
 */
const twoItems = [{ name: '현수막', qty: 2, unitPrice: 50_000 }];

// The amount is the form's and isn't worked out from the items: they come to 100,000, yet a typed
// 90,000 stays and an amount of 0 remains 0. The payment does follow the status: marked as paid
// with nothing typed as received, a price of 100,000 gives a paid amount of 100,000. The other way
// round, 30,000 received turns unpaid into partial, even before there is a price.
test.each<[string, Partial<EventForm>, Partial<CalendarEvent>]>([
  ['an end before the start', { endDate: '2026-03-01' }, { end_date: '2026-03-10' }],
  ['no alert ticked', { alertMinutes: [] }, { alert_minutes_before: [30] }],
  ['alerts ticked in any order', { alertMinutes: [1440, 10] }, { alert_minutes_before: [10, 1440] }],
  ['weekdays without a repetition', { recurrenceDays: [3, 0] }, { recurrence_days: [0, 3] }],
  [
    'items with VAT on top',
    { quoteItems: twoItems, amount: 110_000, vatMode: 'exclusive' },
    { amount: 110_000, vat_included: true },
  ],
  ['a typed amount beside items', { quoteItems: twoItems, amount: 90_000 }, { amount: 90_000 }],
  ['items, of which the form shows no amount', { quoteItems: twoItems }, { amount: 0 }],
  [
    'a deposit on what its items come to',
    { quoteItems: twoItems, amount: 100_000, paidAmount: 30_000 },
    { amount: 100_000, paid_amount: 30_000, payment_status: 'partial' },
  ],
  [
    'a deposit before there is a price, marked as unpaid',
    { paidAmount: 30_000, paymentStatus: 'unpaid' },
    { paid_amount: 30_000, payment_status: 'partial' },
  ],
  [
    'a price from its items, marked as paid',
    { quoteItems: twoItems, amount: 100_000, paymentStatus: 'paid' },
    { paid_amount: 100_000, payment_status: 'paid' },
  ],
  ['a price that only its quote memo says', { quoteMemo: '철거 포함 150만원' }, { amount: 0 }],
  ['the items of an expense', { quoteItems: twoItems, paymentStatus: 'expense' }, { amount: 0 }],
])('a new event with %s', (_, fields, expected) => {
  // Compares only the fields named in the case; the rest of the row is left open.
  expect(created(fields)).toMatchObject(expected);
});

test('a remark on a row keeps the quantity, and the amount, that a colleague has changed meanwhile', () => {
  // The amount moves with the quantity, so a merge that took one without the other would fail: 3
  // pieces must come with 150,000.
  const quoteOf = (qty: number, note: string): Partial<EventForm> => ({
    quoteItems: [{ name: '현수막', spec: '', qty, unitPrice: 50_000, note }],
    amount: qty * 50_000,
  });
  // The user changed the note alone and the colleague the quantity alone. Compared with the opened
  // form, each change belongs to one side, and both survive.
  const [opened, edited, stored] = [quoteOf(2, ''), quoteOf(2, '급함'), quoteOf(3, '')].map((fields) => ({
    ...newForm('2026-03-10'),
    ...fields,
  }));
  expect(mergeForms(opened!, edited!, stored!)).toMatchObject(quoteOf(3, '급함'));
});

// Without a price, earlier dealings decide the side. Whoever has both bought and sold counts as a
// supplier here, somebody without dealings as a customer, and marking the event as an expense
// outweighs a customer's history.
test.each<[string, Partial<EventForm>, LedgerSide]>([
  ['a customer', { client: '하늘 카페' }, 'sales'],
  ['a customer, marked as an expense', { client: '하늘카페', paymentStatus: 'expense' }, 'purchase'],
  ['a supplier', { client: '대한아크릴' }, 'purchase'],
  ['somebody who buys and sells', { client: '가나광고' }, 'purchase'],
  ['somebody new', { client: '우진철강' }, 'sales'],
])('a cost typed on an unpriced job of %s', (_, fields, side) => {
  // The books have to stand before the event is created, because its side is read from them.
  booksOf(
    aDocument('sales', 10_000),
    aDocument('purchase', 10_000, { party: '대한아크릴' }),
    aDocument('sales', 10_000, { party: '가나광고' }),
    aDocument('purchase', 10_000, { party: '가나광고' }),
  );
  const event = created({ expenseAmount: 50_000, ...fields });
  expect(ledgerSideOf(event)).toBe(side);
  // Holds for either side: a cost booked on the sales side is still no revenue.
  expect(getEventLedgerNums(event)).toMatchObject({ status: 'expense', expense: 50_000, revenue: 0 });
});

test('a cost that was first read as a sale is on no paper of the customer, and no sale again when it is opened', () => {
  const [client, title] = ['하늘카페', '하늘카페 폐기물차 25만원 나옴'];
  const quoteItems = [{ name: '폐기물차', qty: 1, unitPrice: 250_000 }];
  const moved = { amount: 0, expenseAmount: 250_000 };
  const misread = created({ client, title, quoteItems, amount: 250_000 });
  // The same cost is reached in two ways, entered correctly at once or first saved as a sale and
  // then moved. Both must end in the same row.
  for (const cost of [created({ client, title, quoteItems, ...moved }), resaved(misread, moved)]) {
    // The form still hands over its item of 250,000. The row must drop it, or the customer's paper
    // would list it.
    expect(cost).toMatchObject({ amount: 0, expense_amount: 250_000, quote_data: { items: [] } });
    expect(isOwnCost(getStatementDetails(cost, true))).toBe(true);
    expect(formOf(cost).isMoneyElsewhere).toBe(true);
  }
});

test('a deposit is the customer’s again when its job was marked as an expense by mistake', () => {
  const job = created({ client: '하늘카페', paidAmount: 300_000 });
  // Changes the status and nothing else, so the 300,000 has to get through both changes of side.
  const mistaken = resaved(job, { paymentStatus: 'expense' });
  expect(ledgerSideOf(mistaken)).toBe('purchase');
  const corrected = resaved(mistaken, { paymentStatus: 'none' });
  expect(ledgerSideOf(corrected)).toBe('sales');
  expect(corrected.paid_amount).toBe(300_000);
  // What went back to a supplier costs something, too.
  expect(ledgerSideOf(resaved(aDocument('purchase', -50_000), { paymentStatus: 'none' }))).toBe('purchase');
});

test.each([
  ['카드결제', 0],
  ['현금', 0],
  ['계좌이체', 50_000],
])('of an expense by %s, %i won are owed', (paymentMethod, owed) => {
  const expense = { paymentStatus: 'expense', expenseAmount: 50_000 };
  // First way: the method is known when the expense is created. Cash and card settle it at once,
  // while a transfer leaves the whole 50,000 owed.
  expect(getStatementDetails(created({ ...expense, paymentMethod }), false).unpaidAmount).toBe(owed);
  // Second way: the expense is booked without a method, which is added later. The debt in the
  // ledger must come out the same.
  const unpaid = created(expense);
  booksOf(unpaid);
  applyRows(saveWithSettlement(resaved(findRow('cal_events', unpaid.id)!, { paymentMethod })));
  expect(findLedgerRow(unpaid.id)!.unpaidAmount).toBe(owed);
});

test.each([
  ['부속', { paymentMethod: '카드결제' }, 0],
  ['부속 5만원 현금 결제', {}, 0],
  ['부속', {}, 50_000],
])('of a cost "%s" %o that is marked as a purchase only later, %i won are owed', (title, fields, owed) => {
  // Empty books, so the client has no dealings and the cost starts on the sales side, as the first
  // check confirms.
  booksOf();
  const cost = created({ title, client: '대명건재', expenseAmount: 50_000, ...fields });
  expect(ledgerSideOf(cost)).toBe('sales');
  booksOf(cost);
  // With the change to an expense the payment has to be read as well, from the method or from the
  // title. If neither tells of one, the 50,000 is owed.
  applyRows(saveWithSettlement(resaved(cost, { paymentStatus: 'expense' })));
  expect(findLedgerRow(cost.id)!.unpaidAmount).toBe(owed);
});

// A cost that is fully paid stays so when it is corrected: 50,000 by card becomes 52,000 paid of
// 52,000. A paid amount that was typed is kept as it is, so 20,000 paid of 52,000 leaves 32,000
// owed.
test.each<[string, Partial<EventForm>, Partial<EventForm>, number]>([
  ['corrected upwards', {}, { expenseAmount: 52_000 }, 0],
  ['corrected downwards', {}, { expenseAmount: 48_000 }, 0],
  ['marked as owed', {}, { paidAmount: 0 }, 50_000],
  ['paid in part', { paidAmount: 20_000 }, { expenseAmount: 52_000 }, 32_000],
])('a purchase by card that is %s', (_, fields, change, owed) => {
  const expense = { paymentStatus: 'expense', paymentMethod: '카드결제', expenseAmount: 50_000 };
  const bought = created({ client: '대명건재', ...expense, ...fields });
  const corrected = resaved(bought, change);
  const { cost, received } = moneyOfJob(corrected);
  expect(cost - received).toBe(owed);
  // Saving again without a change must not take the card as a reason to count the remainder as
  // paid.
  expect(resaved(corrected).paid_amount).toBe(received);
});

// VAT inside a total is one eleventh of it: 165,000 / 11 = 15,000. Wages have none, unless
// somebody chose it by hand.
test.each<[string, Partial<EventForm>, number]>([
  ['wages', { title: '박씨 일당' }, 0],
  ['wages with VAT chosen by hand', { title: '박씨 일당', userManualVat: true }, 15_000],
  ['goods', { title: '합판' }, 15_000],
])('the VAT in an expense for %s', (_, fields, vatAmount) => {
  const event = created({ client: '박씨', expenseAmount: 165_000, paymentStatus: 'expense', ...fields });
  expect(getStatementDetails(event, false)).toMatchObject({ totalAmount: 165_000, vatAmount });
  // The choice made by hand has to survive the way through the form, or the second save would lose
  // the VAT.
  expect(getStatementDetails(resaved(event), false)).toMatchObject({ totalAmount: 165_000, vatAmount });
});

// No status is set here, so title and client decide. Wages, fuel and goods by card become
// purchases that are paid at once, whereas the same wages on a customer's job stay a cost of that
// job with nothing paid.
test.each<[string, Partial<EventForm>, LedgerSide, number]>([
  ['wages alone', {}, 'purchase', 150_000],
  ['fuel alone', { title: '주유 15만원 법인카드' }, 'purchase', 150_000],
  ['goods by card alone', { title: '철물점 나사 15만원 카드' }, 'purchase', 150_000],
  ['wages on the job of a customer', { client: '하늘카페' }, 'sales', 0],
  ['a visit', { title: '현장 방문' }, 'sales', 0],
])('a cost without a price for %s', (_, fields, side, paid) => {
  const event = created({ title: '박씨 일당', expenseAmount: 150_000, ...fields });
  expect(ledgerSideOf(event)).toBe(side);
  expect(event.paid_amount).toBe(paid);
  const corrected = resaved(event, { expenseAmount: 160_000 });
  // The && yields 160,000 where the cost was paid, and 0 where it wasn't: a paid amount follows
  // the corrected cost, and an unpaid one stays 0.
  expect(corrected).toMatchObject({ expense_amount: 160_000, paid_amount: paid && 160_000, amount: 0 });
});

// A word for paying isn't enough. A payment that is still to come, at the end of the month or as
// planned, leaves the sum owed, and so does one that covers just a part. In the last case the card
// belongs to the thing that was bought.
test.each([
  ['부속 5만원 현금 결제', 0],
  ['소모품 5만원 (법인카드)', 0],
  ['자재비 송금 완료', 0],
  ['테이프 구입 현금 줌', 0],
  ['합판 현금 5만원', 0],
  ['합판 카드로 5만원 결제', 0],
  ['자재 5만원 삼성카드', 0],
  ['싱크대 5만원 카드 3개월 할부', 0],
  ['자재 5만원 입금 완료', 0],
  ['합판 5만원 받음', 50_000],
  ['밸브 5만원 외상', 50_000],
  ['부속 5만원', 50_000],
  ['자재비 5만원 말일 결제', 50_000],
  ['자재비 송금 예정', 50_000],
  ['자재 15만원 중 5만원 송금함', 50_000],
  ['카드 단말기', 50_000],
])('of a cost at a supplier called "%s", %i won are owed', (title, owed) => {
  // This document makes the client a supplier, so the costs below count as purchases without being
  // marked as expenses.
  booksOf(aDocument('purchase', 10_000, { party: '대한아크릴' }));
  const event = created({ title: `대한아크릴 ${title}`, client: '대한아크릴', expenseAmount: 50_000 });
  expect(getStatementDetails(event, false)).toMatchObject({ totalAmount: 50_000, unpaidAmount: owed });
});

// A card proves the purchase whether the title or the method tells of it, and a tax invoice counts
// once it has been received, not while it is expected. A status chosen in the form outweighs the
// card in the title.
test.each<[string, Partial<EventForm>, string]>([
  ['부속 5만원 카드', {}, 'card'],
  ['부속 5만원', { paymentMethod: '카드결제' }, 'card'],
  ['합판 33만원 세금계산서 받음', {}, 'issued'],
  ['합판 33만원 계산서 받을 예정', {}, 'none'],
  ['부속 5만원 현금', {}, 'none'],
  ['부속 5만원 외상', {}, 'none'],
  ['부속 5만원 카드', { taxInvoiceStatus: 'issued' }, 'issued'],
])('the purchase "%s" with %j is proven by: %s', (title, fields, proof) => {
  const event = created({
    title,
    client: '대명건재',
    expenseAmount: 50_000,
    paymentStatus: 'expense',
    ...fields,
  });
  expect(event.tax_invoice_status).toBe(proof);
  // What somebody has corrected since stays so.
  expect(resaved(event, { taxInvoiceStatus: 'none' }).tax_invoice_status).toBe('none');
});

// Only VAT on top that was chosen by hand when the sale was created teaches the client's next
// prices.
test.each([
  ['별빛치과', true, 'exclusive'],
  ['무지개약국', false, 'inclusive'],
])(
  '%s was invoiced with VAT on top, chosen by hand: %s. Its next prices are %s',
  (client, userManualVat, next) => {
    const fields = { client, amount: 110_000, taxInvoiceStatus: 'issued' };
    const event = created({ ...fields, vatMode: 'exclusive', userManualVat });
    // The rows are applied in turn and the setting is read after each. The second one has the mark
    // of a choice by hand in both cases, yet for the second client it must leave the setting
    // inclusive.
    for (const row of [event, resaved(event, { userManualVat: true, paidAmount: 110_000 })]) {
      applyRows([row]);
      expect(getPartyMasterConfig(client, 'sales').vatCalc).toBe(next);
    }
  },
);

// 330,000 / 11 = 30,000 for work that was done. A penalty for a cancelled contract contains no
// VAT, though it is a sale of the same amount.
test.each([
  ['계약 해지 위약금 33만원', 0],
  ['도배 33만원', 30_000],
])('in "%s" are %i won of VAT', (title, vatAmount) => {
  const event = created({ title, client: '하늘카페', amount: 330_000 });
  expect(getStatementDetails(event, true)).toMatchObject({ totalAmount: 330_000, vatAmount });
});

test('a visit that has only cost something is owed by nobody, also when it is saved again', () => {
  const visit = created({ client: '하늘카페', expenseAmount: 20_000 });
  booksOf(visit);
  // The second save changes the place alone. With no price there is nothing to collect, so the
  // status must not turn into unpaid.
  applyRows(saveWithSettlement(resaved(visit, { location: '마포구' })));
  expect(findRow('cal_events', visit.id)).toMatchObject({ location: '마포구', payment_status: 'none' });
});

test('a booked sale that is marked as an expense is a purchase, and the other way round', () => {
  booksOf(aDocument('sales', 55_000, { id: 's', party: '주유소' }));
  // Saves through the form and the books, then returns the party's balances, sales first and
  // purchases second. Each call goes on from the row that the one before has stored.
  const save = (fields: Partial<EventForm>) => {
    applyRows(saveWithSettlement(resaved(findRow('cal_events', 's')!, fields)));
    return [true, false].map((isSales) => computePartySignedBalance('주유소', isSales));
  };
  // The whole 55,000 changes sides and leaves no remainder in sales. Its VAT is 55,000 / 11 =
  // 5,000.
  expect(save({ paymentStatus: 'expense' })).toEqual([0, 55_000]);
  expect(findLedgerRow('s')).toMatchObject({ voucherType: 'purchase', vatAmount: 5_000 });
  expect(save({ paymentStatus: 'unpaid', amount: 110_000 })).toEqual([110_000, 0]);
  expect(findLedgerRow('s')).toMatchObject({ voucherType: 'sales', vatAmount: 10_000 });
});

test('quote data stored as text becomes an object that keeps foreign fields and loses blank rows', () => {
  // A row without a name is kept if it has a price, and one without a price if it has a name. Only
  // the second, with neither, is blank. The price typed as text is read as 50,000.
  const items = [{ name: '', unitPrice: '5만' }, { name: ' ' }, { name: '시트' }];
  const event = anEvent({
    paid_at: '2026-01-05',
    vat_included: true,
    quote_data: JSON.stringify({ items, permitAsTrack: 'as_1y' }),
  });
  const record = resaved({ ...event, legacy: 1 } as CalendarEvent, { paymentStatus: 'paid' });
  // A field that the row type doesn't know isn't carried over, in contrast to the unknown field
  // inside the quote data.
  expect(record).not.toHaveProperty('legacy');
  expect(record.paid_at).toBe('2026-01-05');
  expect(record.quote_data).toMatchObject({ permitAsTrack: 'as_1y', vatMode: 'exclusive' });
  // toHaveProperty compares the rows as a whole, so an additional field in one of them would fail,
  // which toMatchObject would let pass.
  expect(record.quote_data).toHaveProperty('items', [
    { name: '', unitPrice: 50_000 },
    { name: '시트', unitPrice: 0 },
  ]);
});

test.each([
  ['a purchase statement', aDocument('purchase', 110_000), false],
  ['a collection', aDocument('collection', 50_000), true],
  ['a return', anEvent({ amount: -20_000 }), true],
])('saving %s unchanged leaves its figures alone', (_, event, isSales) => {
  // Reads a row the way the ledger does and adds its raw amount. The row before and the row after
  // the save go through the same reading, so a drift in any of these figures shows.
  const figures = (row: CalendarEvent) => {
    const { totalAmount, paidAmount, unpaidAmount, voucherType } = getStatementDetails(row, isSales);
    return { totalAmount, paidAmount, unpaidAmount, voucherType, amount: row.amount };
  };
  expect(figures(resaved(event))).toEqual(figures(event));
});

test('the ledger reads the price and the payment that were changed in the form', () => {
  const [statement] = booksOf(aDocument('sales', 110_000));
  const edited = resaved(statement!, { amount: 220_000, paidAmount: 70_000, paymentStatus: 'partial' });
  // 220,000 with VAT inside is 200,000 and 20,000, and after 70,000 received 150,000 is open.
  // Figures left from the first statement of 110,000 would show up here.
  expect(getStatementDetails(saveWithSettlement(edited)[0]!, true)).toMatchObject({
    supplyAmount: 200_000,
    vatAmount: 20_000,
    unpaidAmount: 150_000,
  });
});

// What was received corrects a status that contradicts it: paid with 30 of 100 is partial, and
// partial with 100 is paid. Paid with nothing typed stays as chosen, and billed and expense aren't
// touched.
test.each([
  ['none', 0, 'unpaid'],
  ['unpaid', 30, 'partial'],
  ['paid', 30, 'partial'],
  ['partial', 100, 'paid'],
  ['paid', 0, 'paid'],
  ['billed', 100, 'billed'],
  ['expense', 30, 'expense'],
])('status %s with %i of 100 received becomes %s', (paymentStatus, paidAmount, expected) => {
  expect(statusByAmounts({ amount: 100, paidAmount, expenseAmount: 0, paymentStatus })).toBe(expected);
});

test('the ledger line counts from the amount with its VAT inside', () => {
  const fields = { amount: 1_100_000, paidAmount: 300_000, expenseAmount: 400_000, paymentStatus: 'partial' };
  // Balance and profit start from the amount with VAT: 1,100,000 − 300,000 = 800,000 and 1,100,000
  // − 400,000 = 700,000. The net 1,000,000 is only shown.
  expect(ledgerLine(fields, true)).toBe(
    '📊 청구 1,000,000원 (VAT포함 1,100,000원) · 입금 300,000원 · 🚨 미수잔금 800,000원 · 💎 순이익 700,000원',
  );
  const overpaid = { amount: 440_000, paidAmount: 500_000, expenseAmount: 0, paymentStatus: 'paid' };
  // With 500,000 received for 440,000 the balance stops at 0, and the other 60,000 is named as an
  // overpayment instead of a negative balance.
  expect(ledgerLine(overpaid, false)).toContain('🚨 미수잔금 0원 · 💰 초과 입금 60,000원');
});
