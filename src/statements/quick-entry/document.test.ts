/*
 * Books one-line entries the way the form does, through quickLedgerEntry and bookEntry, and reads
 * the resulting event back with the ledger's own rules. The cases cover the VAT split, the book an
 * entry lands in, the line between an advance and a statement, and how a deposit lowers a later
 * bill. Bookings within one test see each other, so their order matters there.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient, TODAY } from '../../../test/fixtures';
import { booksOf } from '../../../test/ledger';
import { type QuickEntry, quickLedgerEntry } from '../../books/documents/quick-entry';
import { type BookedEntry, bookEntry } from '../../books/entries';
import { writeMemoTags } from '../../books/party/memo-tags';
import { priceEventDocument } from '../../books/quotes/event-quote';
import { getStatementDetails } from '../../books/rules/ledger/details';
import { restQuestion } from '../../calendar/actions/billing-question';
import { state } from '../../core/state';

const ENTRY: QuickEntry = {
  date: TODAY,
  party: '새 거래처',
  items: '',
  memo: '',
  amount: 100_000,
  payStatus: 'unpaid',
  taxStatus: 'unissued',
};
/**
 * The cast assumes that the entry is accepted; bookEntry can also answer with a problem, which has
 * no event.
 */
const book = (fields: Partial<QuickEntry>, isSales = true, selectedBook = '') =>
  (bookEntry(quickLedgerEntry({ ...ENTRY, ...fields }, isSales, selectedBook)) as BookedEntry).event;

beforeEach(() => {
  booksOf();
  state.clients = [
    aClient({ client_name: '별도', memo: writeMemoTags({ vatCalc: 'vat_exclusive' }, 'purchase') }),
    aClient({ client_name: '면세', memo: writeMemoTags({ vatCalc: 'no_vat' }, 'sales') }),
  ];
});

// A price that holds the VAT is divided by 1.1: 100,000 gives 90,909 and 9,091. On top of 12,345,
// the tenth of 1,234.5 is rounded up to 1,235, so 13,580 is owed.
test.each([
  ['새 거래처', 100_000, 90_909, 9_091],
  ['별도', 12_345, 12_345, 1_235],
  ['면세', 100_000, 100_000, 0],
])('%s: %d is booked and printed with the VAT of that party', (party, amount, supply, vat) => {
  // Commas and slashes both part the items, and the empty piece after the last comma is dropped.
  const event = book({ party, amount, items: '간판, 현수막 / 시트,' });
  const total = supply + vat;
  expect(getStatementDetails(event, true)).toMatchObject({
    supplyAmount: supply,
    vatAmount: vat,
    unpaidAmount: total,
    ledgerBook: '외상매출',
    // A customer reads no line of 0원 for what he pays for.
    items: [{ name: '간판, 현수막, 시트', total }],
  });
  // The ledger's own word for the row is none for the customer.
  expect(priceEventDocument(event)).toMatchObject({ grandTotal: total, lines: [{ note: '' }] });
  // The flag is set where VAT is added on top, not where the price already holds it.
  expect(event.vat_included).toBe(party === '별도');
});

test("of wages and goods in one line it isn't said that both are free of VAT", () => {
  const vatOf = (items: string) => getStatementDetails(book({ items }, false), false).vatAmount;
  // Two words for wages leave the line without VAT; one word for goods beside them taxes the whole
  // 100,000.
  expect([vatOf('일당, 인건비'), vatOf('일당, 자재')]).toEqual([0, 9_091]);
});

test('a card slip stands in the book of the card, a transfer in that of the bank, an open bill in that of the debts', () => {
  const bookOf = (fields: Partial<QuickEntry>) =>
    getStatementDetails(book({ items: '시트지', ...fields }, false), false).ledgerBook;
  // The card's book needs both the payment and the slip: with the slip alone, the entry stays
  // among the debts.
  expect(bookOf({ payStatus: 'paid', taxStatus: 'card' })).toBe('신용카드');
  expect(bookOf({ payStatus: 'paid' })).toBe('보통예금');
  expect(bookOf({ taxStatus: 'card' })).toBe('외상매입');
});

test('"prepaid" is an advance without items, and a paid statement with them', () => {
  const advance = book({ payStatus: 'prepaid' }, false);
  expect(advance.title).toBe('[선지급·선급금] 새 거래처 · 선지급금 (선급금) (₩100,000)');
  expect(getStatementDetails(advance, false)).toMatchObject({
    voucherType: 'payment',
    isPrepaid: true,
    paidAmount: 100_000,
    ledgerBook: '보통예금',
  });

  // Separators alone still make this a statement rather than an advance, and the title falls back
  // on a general wording. The selected book takes the place of the one that the payment would
  // give.
  const paid = book(
    { payStatus: 'prepaid', items: ',/', memo: '둔산점', taxStatus: 'card' },
    false,
    '삼성카드',
  );
  expect(paid.title).toBe('[거래명세표] 새 거래처 · 자재·외주 매입 (둔산점)');
  expect(getStatementDetails(paid, false)).toMatchObject({
    voucherType: 'purchase',
    isPrepaid: true,
    isPaid: true,
    ledgerBook: '삼성카드',
    paymentMethod: '카드',
    taxStatus: 'card',
  });
});

test('a down payment entered as "prepaid" is taken off the bill of the work, unless it was billed itself', () => {
  // Sets the books up again for each deposit, as earlier ones would otherwise be taken off too. Of
  // a job of 1,500,000, a deposit of 300,000 that counts leaves 1,200,000.
  const owedAfter = (deposit: Partial<QuickEntry>) => {
    booksOf();
    book({ payStatus: 'prepaid', amount: 300_000, ...deposit });
    return getStatementDetails(book({ items: '전면간판', amount: 1_500_000 }), true).unpaidAmount;
  };
  expect(owedAfter({ items: '간판 계약금' })).toBe(1_200_000);
  expect(owedAfter({ items: '선금' })).toBe(1_200_000);
  expect(owedAfter({ items: '간판 계약금', taxStatus: 'issued' })).toBe(1_500_000);
  expect(owedAfter({ items: '현수막, 배송비 선금' })).toBe(1_500_000);
});

test.each([true, false])(
  'the rest alone is asked about while the deposit is still to be taken off (sale: %s)',
  (isSales) => {
    // Tells only whether there is a question to ask; the question itself isn't run.
    const isAsked = (text: string) =>
      Boolean(restQuestion({ party: ENTRY.party, text, amount: 1_200_000 }, isSales));
    expect(isAsked('간판 잔금')).toBe(false);
    book({ payStatus: 'prepaid', items: '계약금', amount: 300_000 }, isSales);
    // With the deposit booked, the wording decides: "잔금" speaks of the rest, while the name of the
    // work alone raises no question at the same amount.
    expect(['간판 잔금', '전면간판'].map(isAsked)).toEqual([true, false]);
  },
);
