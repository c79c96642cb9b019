/*
 * Checks how statements read on paper: the names of their lines, the memo beside them and the
 * split into supply and VAT. Each test enters jobs or documents into the books, reads them back as
 * the ledger of one party, and passes the rows to the functions under test. The expected values
 * thus also depend on how the ledger builds its rows. Where the order of the rows doesn't matter,
 * results are sorted before they are compared.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { BLANK_ROW } from '../../books/documents/item-rows';
import { withJobMoney } from '../../books/jobs';
import { sumOf } from '../../books/rules/amounts';
import { withLedgerData } from '../../books/rules/classify';
import { getPartyLedger } from '../../books/rules/ledger/ledgers';
import { itemLinesOf, memoForParty, summaryName } from './lines';

test('headquarters read once for which branch each job was', () => {
  // Without a name the job has no items, and its line is called by its title.
  const job = (title: string, name = '') =>
    withLedgerData(anEvent({ title, client_name: '(주)하늘카페', amount: 100_000 }), {
      items: name ? [{ name, total: 100_000 }] : [],
    });
  booksOf(job('하늘카페 합정점 간판'), job('(주)하늘카페 2호점 배너', '배너'), job('하늘카페 명함'));
  const texts = getPartyLedger('(주)하늘카페', true).map((row) => [summaryName(row), memoForParty(row)]);
  // The branch becomes the memo only where the item doesn't name it: 배너 says nothing of 2호점, while
  // the title with 합정점 already does. The third job has no branch.
  expect(texts.toSorted()).toEqual([
    ['배너', '2호점'],
    ['하늘카페 명함', ''],
    ['하늘카페 합정점 간판', ''],
  ]);
});

// The first document has no items, so its line is already called by the memo and the memo is left
// empty. The second has 현수막 as its item and keeps 2층.
test('a memo is on the paper unless an item says the same', () => {
  const party = '바다식당';
  const items = [{ ...BLANK_ROW, name: '현수막', total: 66_000 }];
  booksOf(
    aDocument('sales', 55_000, { party, memo: '메뉴판 교체' }),
    aDocument('sales', 66_000, { party, memo: '2층', items }),
  );
  expect(getPartyLedger(party, true).map(memoForParty).toSorted()).toEqual(['', '2층']);
});

test('a job that was billed without rows is listed by its work, without the notes in its title', () => {
  const title = '[시공/설치] 하늘카페 간판 교체 (급함, 사장님 깐깐함)';
  booksOf(anEvent({ title, client_name: '하늘카페', amount: 850_000 }));
  const [row] = getPartyLedger('하늘카페', true);
  expect([itemLinesOf(row!)[0]!.name, summaryName(row!)]).toEqual(['간판 교체', '간판 교체']);
});

// The sum in the title decides: beside 5만원 the brackets hold a remark and go, and without a price
// they name a room and stay.
test.each([
  ['하늘카페 [긴급] 현수막 5만원', '[긴급] 현수막', '현수막'],
  ['하늘카페 [탕전실] 도배 외 1건', '[탕전실] 도배', '[탕전실] 도배'],
])('of a job "%s" the row "%s" is called "%s"', (title, name, expected) => {
  const quote_data = { items: [{ name, qty: 1, unitPrice: 50_000 }], files: [], memo: '' };
  booksOf(anEvent({ title, client_name: '하늘카페', amount: 50_000, payment_status: 'unpaid', quote_data }));
  expect(itemLinesOf(getPartyLedger('하늘카페', true)[0]!)[0]!.name).toBe(expected);
});

// The prices come to 16,502,000 with VAT. Of these, 2 × 3,850,000 is 7,700,000 and splits evenly
// into 7,000,000 and 700,000; the other four don't, so they take up the rounding.
test('rows with VAT lead to the job’s own supply, those that come to whole won stay as they are, and all keep their room', () => {
  const items = [
    { name: '[욕실] 공사', qty: 2, unitPrice: 3_850_000 },
    ...[4_200_000, 2_176_000, 1_176_000, 1_250_000].map((unitPrice) => ({ name: '공사', qty: 1, unitPrice })),
  ];
  const job = { ...anEvent({ client_name: '하늘카페' }), quote_data: { items, files: [], memo: '' } };
  booksOf(withJobMoney(job, { total: 16_502_000, vatMode: 'inclusive', status: 'unpaid' }));
  const [row] = getPartyLedger('하늘카페', true);
  const lines = itemLinesOf(row!);
  expect(lines[0]).toMatchObject({ name: '[욕실] 공사', supply: 7_000_000, tax: 700_000 });
  expect([sumOf(lines, ({ supply }) => supply), sumOf(lines, ({ tax }) => tax)]).toEqual([
    row!.supplyAmount,
    row!.vatAmount,
  ]);
});

test("a discount's line holds its part of the VAT", () => {
  const sale = aDocument('sales', 330_000, { date: '2026-03-01' });
  booksOf(sale, aDocument('collection', 33_000, { ledgerBook: '할인' }));
  const lines = getPartyLedger('하늘카페', true).flatMap((row) => itemLinesOf(row));
  // Matching against an array also checks its length, so each document must give exactly one line.
  expect(lines).toMatchObject([
    { supply: 300_000, tax: 30_000 },
    { supply: -30_000, tax: -3000 },
  ]);
});

// A memo that names the paid 20,000 is replaced, by 계약금 if it says so. The reason for a loss is
// hidden even without a sum, and 3월 1차분 has neither and stays.
test.each([
  ['2만원 겨우 입금 (독촉함)', '', '외상매출 대금 입금'],
  ['계약금 2만원 겨우 받음', '', '계약금'],
  ['2만원 대손 폐업', '대손', '외상매출 대금 조정'],
  ['폐업, 연락두절', '대손', '외상매출 대금 조정'],
  ['3월 1차분', '', '3월 1차분'],
])('of the payment "%s" a customer reads few words', (memo, ledgerBook, name) => {
  booksOf(aDocument('sales', 20_000), aDocument('collection', 20_000, { memo, ledgerBook }));
  // The sale has a total of 20,000 and the payment has none, which is how the two are told apart.
  const row = getPartyLedger('하늘카페', true).find(({ totalAmount }) => !totalAmount)!;
  expect([summaryName(row), memoForParty(row)]).toEqual([name, '']);
});
