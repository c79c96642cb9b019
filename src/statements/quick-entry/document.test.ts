import { beforeEach, expect, test } from 'vitest';
import { aClient, TODAY } from '../../../test/fixtures';
import { booksOf } from '../../../test/ledger';
import { type QuickEntry, quickLedgerEntry } from '../../books/documents/quick-entry';
import { type BookedEntry, bookEntry } from '../../books/entries';
import { writeMemoTags } from '../../books/party/memo-tags';
import { priceEventDocument } from '../../books/quotes/event-quote';
import { getStatementDetails } from '../../books/rules/details';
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
const book = (fields: Partial<QuickEntry>, isSales = true, selectedBook = '') =>
  (bookEntry(quickLedgerEntry({ ...ENTRY, ...fields }, isSales, selectedBook)) as BookedEntry).event;

beforeEach(() => {
  booksOf();
  state.clients = [
    aClient({ client_name: '별도', memo: writeMemoTags({ vatCalc: 'vat_exclusive' }, 'purchase') }),
    aClient({ client_name: '면세', memo: writeMemoTags({ vatCalc: 'no_vat' }, 'sales') }),
  ];
});

test.each([
  ['새 거래처', 100_000, 90_909, 9_091],
  ['별도', 12_345, 12_345, 1_235],
  ['면세', 100_000, 100_000, 0],
])('%s: %d is booked and printed with the VAT of that party', (party, amount, supply, vat) => {
  const event = book({ party, amount, items: '간판, 현수막 / 시트,' });
  const total = supply + vat;
  expect(getStatementDetails(event, true)).toMatchObject({
    supplyAmount: supply,
    vatAmount: vat,
    unpaidAmount: total,
    ledgerBook: '외상매출',
    items: [
      { name: '간판', total },
      { name: '현수막', total: 0 },
      { name: '시트', total: 0 },
    ],
  });
  // The ledger's own word for the row is none for the customer.
  expect(priceEventDocument(event)).toMatchObject({ grandTotal: total, lines: [{ note: '' }, {}, {}] });
  expect(event.vat_included).toBe(party === '별도');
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
