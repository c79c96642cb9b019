/*
 * Checks how captured papers end up in the books, from the filled form to the stored event, the
 * party's balance and its card. Most cases fill in a partial form, turn it into a result and book
 * it through entryOf and bookEntry, without the studio's dialogs. Others call the rules directly:
 * totals of edited rows, quote terms, the search for an entry booked before, and the bill made of
 * a notice. The clients, books and draft are shared state, so they are set anew before each case.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient, TODAY } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { type BookedEntry, bookEntry } from '../../books/entries';
import { readClient } from '../../books/party/client-record';
import { findClient, getVendorExtraMeta } from '../../books/party/master';
import { priceEventDocument } from '../../books/quotes/event-quote';
import { getStatementDetails } from '../../books/rules/ledger/details';
import { computePartySignedBalance, getPartyLedger } from '../../books/rules/ledger/ledgers';
import { memoWithoutCosts } from '../../books/visibility';
import { state } from '../../core/state';
import type { DocMode } from '../reading/document';
import { BLANK_FORM, collectCurrentOcrFormResult, type OcrForm, totalsOfItems } from '../studio/form';
import { ocrDraft } from '../studio/state';
import { findSame } from './booked-before';
import { forCardOfPaper } from './client';
import { billOf } from './giro';
import { entryOf } from './statements';
import { quoteTermsOf } from './vat-mode';

/**
 * A quantity of '' stands for a row whose quantity is blank, which the totals have to leave out.
 */
const item = (name: string, qty: number | '', unitPrice: number) => ({ name, spec: '', qty, unitPrice });
/**
 * Fields are laid over a blank form, so a case names only what it is about.
 */
const resultOf = (form: Partial<OcrForm>, mode: DocMode = 'purchase') =>
  collectCurrentOcrFormResult({ ...BLANK_FORM, ...form }, mode, TODAY);

/**
 * Follows the order of the real save: the card is worked out before the entry, because the entry
 * carries the client records along. The cast takes success for granted; a refused booking has no
 * event, and the expectations after it would fail.
 */
function save(form: Partial<OcrForm>, isSales = false) {
  const result = resultOf(form, isSales ? 'sales' : 'purchase');
  const choices = { ...forCardOfPaper(result, isSales), showOnCalendar: true, photo: '' };
  return (bookEntry(entryOf(result, isSales, choices)) as BookedEntry).event;
}

// One client is free of VAT through the tag in its memo alone; the other has old-style notes and a
// filled card that papers must not overwrite. The draft is reset because it remembers who wrote
// each field, which decides what may reach a card.
beforeEach(() => {
  ocrDraft.reset();
  state.clients = [
    aClient({ client_name: '면세상사', memo: '[세금: no_vat]' }),
    aClient({ client_name: '옛거래처', biz_no: '135-00-24685', notes: '단골', phone: '02-1', grade: 'vip' }),
  ];
  booksOf();
});

// The numbers are the expected supply, VAT and total. A lone total of 110,000 splits into 100,000
// and 10,000; a total of 220,000 typed over older parts wins and gives 200,000 and 20,000. A hint
// of no VAT yields to a VAT that was typed, and goods that went back keep their minus sign
// throughout.
test.each<[string, Partial<OcrForm>, number, number, number]>([
  ['printed amounts', { supply: 100_000, vat: 10_000, total: 110_000 }, 100_000, 10_000, 110_000],
  ['a stated VAT of 0', { supply: 100_000, total: 100_000 }, 100_000, 0, 100_000],
  ['only a total', { total: 110_000 }, 100_000, 10_000, 110_000],
  ['a total typed over the rest', { supply: 100_000, vat: 10_000, total: 220_000 }, 200_000, 20_000, 220_000],
  ['supply and total, the VAT left out', { supply: 100_000, total: 110_000 }, 100_000, 10_000, 110_000],
  [
    'a VAT that was typed for a paper without one',
    { supply: 50_000, vat: 5_000, total: 55_000, vatModeHint: 'none' },
    50_000,
    5_000,
    55_000,
  ],
  ['a paper without VAT', { total: 55_000, vatModeHint: 'none' }, 55_000, 0, 55_000],
  [
    'goods that went back',
    { supply: -100_000, vat: -10_000, total: -110_000, items: [item('아크릴', 2, -50_000)] },
    -100_000,
    -10_000,
    -110_000,
  ],
  ['a party without VAT', { vendorName: '면세상사', total: 55_000 }, 55_000, 0, 55_000],
])('what is owed is the total that the form shows: %s', (_, form, supplyAmount, vatAmount, total) => {
  const vendorName = form.vendorName ?? '가나자재';
  // The form is spread last, so a case with its own rows or party replaces the defaults.
  const event = save({ vendorName, items: [item('아크릴', 1, supplyAmount)], ...form });
  expect(getStatementDetails(event, false)).toMatchObject({ supplyAmount, vatAmount, totalAmount: total });
  // The books were emptied before, so the balance is this one paper's total.
  expect(computePartySignedBalance(vendorName, false)).toBe(total);
});

test('a statement is stored with its rows, its supplier and its payment', () => {
  const event = save({
    vendorName: '가나자재',
    bizNo: '135-00-24685',
    bankAccount: '기업 123-456-78901',
    memo: '둔산점',
    payStatus: 'paid_card',
    items: [item('아크릴', 2, 15_000), item('시트', 1, 20_000), item('빠진 줄', '', 9_000)],
    supply: 50_000,
    vat: 5_000,
    total: 55_000,
  });
  // The title counts one further item, not two: the row without a quantity is left out.
  expect(event).toMatchObject({
    title: '[거래명세표] 가나자재 · 아크릴 외 1건 (둔산점)',
    payment_status: 'expense',
    payment_method: '카드',
    paid_amount: 55_000,
  });
  // With the amount set to 0 the sum has to come from the stored rows: 30,000 and 20,000 make
  // 50,000, and 5,000 VAT is added.
  expect(priceEventDocument({ ...event, amount: 0 }).grandTotal).toBe(55_000);
  expect(readClient(findClient('가나자재'))).toMatchObject({ bizNumber: '135-00-24685', grade: 'partner' });
  expect(getVendorExtraMeta('가나자재').bankAccount).toBe('기업 123-456-78901');
});

// The rows add up to 1,000,000 - 100,000 = 900,000, and the VAT of 90,000 makes 990,000. Losing
// the minus on the discount would show in both sums.
test("a discount among the rows stays one, and no customer reads the ledger's note", () => {
  const items = [item('간판', 1, 1_000_000), item('할인', 1, -100_000)];
  const form = { vendorName: '바다식당', items, supply: 900_000, vat: 90_000, total: 990_000 };
  const event = save(form, true);
  expect(priceEventDocument({ ...event, amount: 0 }).grandTotal).toBe(990_000);
  expect(computePartySignedBalance('바다식당', true)).toBe(990_000);
  expect(quoteTermsOf(resultOf(form, 'sales'), 'inclusive')).toEqual({
    vatMode: 'exclusive',
    billed: 990_000,
  });
  expect(event.description).toContain('미수금');
  expect(memoWithoutCosts(event.description)).toBe('');
});

test('a document without a party is booked, and makes nobody a client', () => {
  const event = save({ total: 110_000 });
  expect(event).toMatchObject({ client_name: '매입거래처', title: '[거래명세표] 자재·외주 매입' });
  expect(state.clients).toHaveLength(2);
});

// On a sale the account read from the paper is dropped before it can reach the customer's card.
test("a sale keeps what an old client record says, and the firm's own account out of it", () => {
  save({ vendorName: '옛거래처', total: 11_000, bankAccount: '국민 000-12-345678' }, true);
  const client = readClient(findClient('옛거래처'));
  expect(client).toMatchObject({ bizNumber: '135-00-24685', phone: '02-1', grade: 'vip' });
  expect(client.memo).toContain('단골');
  expect(getVendorExtraMeta('옛거래처').bankAccount).toBe('');
});

// The card has no manager, so the read one is filled in, while the stored phone stays.
test('a paper completes the card and replaces nothing; what the user wrote otherwise may be meant for it', () => {
  const read = { vendorName: '옛거래처', ceoName: '김에시', phone: '02-7', total: 11_000 };
  ocrDraft.set(read, 'document');
  save(read);
  expect(readClient(findClient('옛거래처'))).toMatchObject({
    manager: '김에시',
    phone: '02-1',
    grade: 'vip',
  });
  // Set without a source, the phone counts as the user's. It is offered and not written, so cards
  // stays empty. The other spelling of the manager still has the document as its origin and is
  // dropped.
  ocrDraft.set({ phone: '02-2' });
  const result = resultOf({ ...read, ceoName: '김예시', phone: '02-2' });
  expect(forCardOfPaper(result, false)).toEqual({
    cards: [],
    offer: { name: '옛거래처', details: { phone: '02-2' } },
  });
});

// 2 × 15,000 and 5,000 make 35,000, and the row without a quantity adds nothing. Prices that hold
// the VAT give 35,000 / 11, rounded to 3,182, with 31,818 left as supply.
test.each<[string, Partial<OcrForm>, ReturnType<typeof totalsOfItems>]>([
  ['with an invoice', {}, { supply: 35_000, vat: 3_500, total: 38_500 }],
  ['by card', { taxStatus: 'card' }, { supply: 35_000, vat: 0, total: 35_000 }],
  [
    'with prices that hold the VAT',
    { vatModeHint: 'inclusive' },
    { supply: 31_818, vat: 3_182, total: 35_000 },
  ],
  ['of a party without VAT', { vendorName: '면세상사' }, { supply: 35_000, vat: 0, total: 35_000 }],
])('edited rows add up: %s', (_, form, expected) => {
  const items = [item('가', 2, 15_000), item('나', 1, 5_000), item('다', '', 9_000)];
  expect(totalsOfItems({ ...BLANK_FORM, items, ...form })).toMatchObject(expected!);
});

// The same row price is billed differently by what the form says: 100,000 against a total of
// 110,000 leaves the VAT to be added, while an equal total means none, unless the hint says the
// prices exclude it. A form with nothing in it is expected to keep the mode passed in.
test.each<[number, Partial<OcrForm>, string, number]>([
  [1_000, { total: 1_000 }, 'none', 1_000],
  [1_000, { total: 1_000, vat: 91, supply: 909 }, 'inclusive', 1_000],
  [100_000, { total: 110_000 }, 'exclusive', 110_000],
  [100_000, { total: 100_000 }, 'none', 100_000],
  [100_000, { total: 100_000, vatModeHint: 'exclusive' }, 'exclusive', 110_000],
  [0, {}, 'inclusive', 0],
])('rows of %i won with %o are billed as %s at %i', (price, form, vatMode, billed) => {
  const items = price ? [item('간판', 1, price)] : [];
  expect(quoteTermsOf(resultOf({ items, ...form }), 'inclusive')).toEqual({ vatMode, billed });
});

// An entry typed up to two days before the paper's date is taken for the same purchase, one from a
// week before is not. An entry that has its own photo is not matched, even a day apart.
test.each([
  ['typed on its day', '2026-03-10', '', true],
  ['typed two days before', '2026-03-08', '', true],
  ['typed last week', '2026-03-03', '', false],
  ['photographed the day before', '2026-03-09', 'photo', false],
])('the paper of a purchase that was %s', (_, date, photo, isBooked) => {
  booksOf({ ...aDocument('purchase', 33_000, { date }), image_data: photo });
  const paper = { party: PARTY, date: '2026-03-10', total: 33_000, taxStatus: 'unissued', isSales: false };
  const found = findSame({ ...paper, isPaid: false, ledger: getPartyLedger(PARTY, false) });
  expect(found?.date).toBe(isBooked ? date : undefined);
});

// No issuer is given, so the name comes from the category, and the event starts on the due date.
// Nothing is carried over, so both sums stay as typed.
test('a notice is a bill on its due date', () => {
  const form = {
    ...BLANK_FORM,
    giroCategory: 'highway_toll',
    total: 45_000,
    dueDate: '2026-04-30',
    afterDueAmount: 46_350,
  };
  expect(billOf(form, resultOf(form, 'giro'), '')).toMatchObject({
    start_date: '2026-04-30',
    client_name: '통행료',
    payment_status: 'giro',
    quote_data: { isGiroBill: true, totalAmount: 45_000, afterDueAmount: 46_350 },
  });
});
