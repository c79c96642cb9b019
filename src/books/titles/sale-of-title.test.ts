/*
 * Checks how an event's title becomes a booked sale, and what the customer's papers then say. Most
 * cases build an event with `record`, pass it through `book` and read the rows back with
 * `getLedgerData`. Cases about corrections hand the changed sale to `withRenamedWork`, together
 * with the title and client from before the change. Where the result depends on what is owed or
 * offered already, the books are filled first, since `book` weighs a title against them.
 */
import { afterEach, expect, test } from 'vitest';
import { anEvent, USERS } from '../../../test/fixtures';
import { booksOf } from '../../../test/ledger';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { sumOfItems } from '../documents/totals';
import { getLedgerData, isPricedAtZero } from '../rules/classify';
import { getSalesStatementDetails } from '../rules/ledger/details';
import {
  applyAutoSalesLedgerAndStrictUnpaid as book,
  withoutPriceOfTitle,
  withRenamedWork,
} from './sale-of-title';

/**
 * `data` is spread last, so a case can replace the empty items or the inclusive VAT mode. It has
 * to come as the second argument: a `quote_data` among the `fields` would be overwritten here.
 */
const record = (fields: Partial<CalendarEvent>, data = {}) =>
  anEvent({ ...fields, quote_data: { items: [], files: [], memo: '', vatMode: 'inclusive', ...data } });

// Words of payment, tax, offer and own costs must all fall away from the name, and so must a bare
// figure, even in the middle: "간판 5 수리" still gives "간판 수리".
test.each([
  ...['간판 수리 미수', '간판 수리 (완납)', '간판 수리 현금 입금', '간판 수리 월말정산'],
  ...['간판 수리 33만원 계약금 10만원 받음', '간판 수리 30만원 부가세 별도'],
  ...['간판 수리 13만원 5만원 먼저 받음', '간판 수리 견적', '간판 수리 견적 5만원'],
  ...['간판 수리 완납 세금계산서 발행', '간판 수리 계약금 받고 시작', '간판 수리 계약금 3만원 12/28 입금'],
  ...['간판 수리 5', '간판 수리 5 입금', '간판 5 수리'],
  ...['간판 수리 30만원 재료비 10만원', '간판 수리 30만원 (부가세 포함, 인건비 10만원, 자재비 5만원)'],
])('of "%s" the papers name the work', (title) => {
  // The amount is 50,000 whatever the title says, so the name has to come out right even where the
  // two disagree, as with 33만원.
  const { items } = getLedgerData(book(record({ title, client_name: '하늘카페', amount: 50_000 })));
  expect(items.map(({ name }) => name)).toEqual(['간판 수리']);
});

test.each([
  '먼저것도 안줌',
  '먼저받음',
  '깎아줌',
  '계약금 30%',
  '사장 까다로움',
  '돈 없다고 함',
  '직원 몰래',
  '하나 더 해달래서',
])('what the firm notes about money or people, "%s", is on no paper, wherever it stands', (note) => {
  // Each note is tried behind the price, before it, in brackets, after a comma and with no price
  // at all, because what stands beside it could change how it is read.
  for (const title of [
    `어닝 수리 5만원 ${note}`,
    `어닝 수리 ${note} 5만원`,
    `어닝 수리 5만원 (${note})`,
    `어닝 수리 5만원, ${note}`,
    `어닝 수리 ${note}`,
  ]) {
    const { items } = getLedgerData(book(record({ title, client_name: '하늘카페', amount: 50_000 })));
    expect(items.map(({ name }) => name)).toEqual(['어닝 수리']);
  }
});

// Beside another price, 인건비 would be a cost of the firm and stay off the paper. Here it labels the
// one sum there is, so it is the work itself.
test('labour that was sold by that name is called so', () => {
  const job = record({ title: '목공 인건비 80만원', client_name: '하늘카페', amount: 900_000 });
  expect(getLedgerData(book(job)).items.map(({ name }) => name)).toEqual(['목공 인건비']);
});

// Cutting the client's name out as mere letters would leave "막" of "현수막".
test('a client whose name begins the name of his goods leaves it whole', () => {
  const job = record({ title: '현수막 추가 15만원', client_name: '현수', amount: 150_000 });
  expect(getLedgerData(book(job)).items.map(({ name }) => name)).toEqual(['현수막']);
});

// The hint decides what 50,000 means. Without one it includes VAT: 50,000 / 1.1 is 45,454.5,
// rounded to 45,455. With 별도 the VAT comes on top, so 55,000 is owed while the row keeps its
// 50,000.
test.each([
  ['', 50_000, 45_455, 'vat_10'],
  [' 부가세별도', 55_000, 50_000, 'vat_exclusive'],
  [' 면세', 50_000, 50_000, 'no_vat'],
])('"현수막 5만원%s" is an unpaid sale of %i', (hint, amount, supplyAmount, taxMode) => {
  expect(book(record({ title: `하늘카페 현수막 5만원${hint}` }))).toMatchObject({
    amount,
    client_name: '하늘카페',
    payment_status: 'unpaid',
    quote_data: {
      isSalesStatement: true,
      taxMode,
      supplyAmount,
      items: [{ name: '현수막', unitPrice: 50_000 }],
    },
  });
});

// A paid sale counts as paid in full though no sum was entered, and a partial one without a sum
// falls back to unpaid. A billed one keeps what has come in.
test.each([
  ['none', 0, 'unpaid', 0],
  ['billed', 0, 'billed', 0],
  ['billed', 20_000, 'billed', 20_000],
  ['paid', 0, 'paid', 50_000],
  ['partial', 20_000, 'partial', 20_000],
  ['partial', 0, 'unpaid', 0],
])('%s with %i received is stored as %s with %i paid', (status, received, stored, paid) => {
  const event = book(record({ amount: 50_000, payment_status: status, paid_amount: received }));
  expect([event.payment_status, getSalesStatementDetails(event).paidAmount]).toEqual([stored, paid]);
});

test.each([
  [{ payment_status: 'expense' }, {}],
  [{ expense_amount: 50_000 }, {}],
  [{ amount: -50_000 }, {}],
  [{}, { isGiroBill: true }],
  [{}, { voucherType: 'collection' }],
  [{}, { sourceRecord: {} }],
])('%o with %o is left alone', (fields, data) => {
  const event = record({ title: '아크릴 5만원', ...fields }, data);
  // `toBe` asks for the very same object, so a copy with equal fields would fail too.
  expect(book(event)).toBe(event);
});

// It stands outside the tests and so runs after each of them. The rows are announced again because
// what was derived from them would otherwise outlast the emptied list.
afterEach(() => {
  state.events = [];
  announceAllRows();
});

// Zero means that no new sale is made of the title. The same words can go either way: "5만원 입금됨"
// pays for the 현수막 that is owed, but is a sale for a 배너, which nobody owes anything for.
test.each([
  ['하늘카페 현수막 9만원 (완납)', 0],
  ['[입금] 하늘카페 현수막 9만원', 0],
  ['하늘카페 현수막 9만원 카드결제', 0],
  ['하늘카페 현수막 9만원 보내주심', 0],
  ['하늘카페 현수막 외상 9만원 받음', 0],
  ['하늘카페 현수막 5만원 입금됨', 0],
  ['하늘카페 현수막 5만원 완납', 50_000],
  ['하늘카페 현수막 5만원 완료', 50_000],
  ['하늘카페 배너 5만원 입금됨', 50_000],
  ['하늘카페 현수막 9만원 외상', 90_000],
  ['하늘카페 현수막 9만원 설치', 0],
  ['바다횟집 간판공사 20만원 이체', 0],
  ['바다횟집 간판 시트 5만원 이체', 50_000],
  // Billed with VAT on top, and partly paid
  ['바다횟집 간판 60만원 입금', 0],
  ['바다횟집 간판 60만원 완납', 0],
  // A stage of that contract, and of one that isn't in the books
  ['바다횟집 간판 2차 기성 20만원', 0],
  ['바다횟집 간판 준공금 20만원', 0],
  ['바다횟집 간판 공사대금 20만원 청구', 0],
  ['바다횟집 주방 공사대금 20만원 청구', 0],
  ['바다횟집 준공금 20만원 입금', 0],
  ['바다횟집 관리실 30만원 입금', 0],
  ['바다횟집 인건비 30만원 받음', 0],
  // Sold and paid today, or money for an older job? The user says so.
  ['바다횟집 중문 30만원 카드', 0],
  ['바다횟집 주방 1차 기성 80만원', 800_000],
  // The last stage comes to all that is left.
  ['바다횟집 간판 3차 기성 46만원', 0],
  // A part of what is left, and what is taken off
  ['바다횟집 간판 잔금 46만원 중 20만원 입금', 0],
  ['바다횟집 간판 하자 공제 5만원', 0],
  ['바다횟집 간판 하자로 5만원 차감', 0],
  ['바다횟집 공사 중단 정산 30만원', 0],
  ['바다횟집 공사 타절 30만원', 0],
  ['바다횟집 간판 50만원으로 최종 정산', 0],
  ['바다횟집 간판 최종 50만원', 0],
  ['미소치과 간판 최종 50만원', 500_000],
  ['미소치과 공사 타절 30만원', 300_000],
  ['바다횟집 배너 5만원 정산완료', 50_000],
])('with 90,000 owed for 현수막 and 460,000 for 간판, "%s" bills %i', (title, amount) => {
  // 60만원 with VAT on top is 660,000. The job is booked once to get that amount and again with
  // 200,000 paid, which leaves the 460,000 that the cases count on.
  const sign = record({ id: 'sign', title: '바다횟집 간판 60만원 부가세별도' });
  state.events = [
    book(record({ title: '하늘카페 현수막 9만원' })),
    book({ ...book(sign), payment_status: 'partial', paid_amount: 200_000 }),
  ];
  announceAllRows();
  // An event that was left unbooked may have no amount, which counts as zero here.
  expect(book(record({ id: 'new', title })).amount ?? 0).toBe(amount);
});

// Twenty at 15,000 make 300,000, but 299,999 can't be split into twenty whole prices, nor 100,000
// into three. So the row becomes one lot, and the count moves into its spec.
test.each([
  ['표지판 20개 개당 1만5천', 299_999, '20개'],
  ['표지판 3개 9만원', 100_000, '3개'],
  ['표지판 600x900 3개 9만원', 100_000, '600x900 · 3개'],
])('"%s" that is changed to %i is one lot of %s', (title, amount, spec) => {
  const booked = book(record({ title, client_name: '하늘카페' }));
  // This is the job as it stood before the edit. Title and client stay the same, so the amount is
  // the one thing that has changed.
  const opened = { title, client: '하늘카페', amount: Number(booked.amount), vatMode: 'inclusive' } as const;
  const quoteItems = getLedgerData(booked).items;
  const { items } = getLedgerData(withRenamedWork({ ...booked, amount }, { ...opened, quoteItems }));
  expect(items).toMatchObject([{ name: '표지판', spec, qty: 1 }]);
});

// 110,000 with VAT included holds 10,000 of it, where 55,000 held 5,000: the former split must not
// stay. The mode set by hand then has to win over the tax type that was stored at booking.
test('a booked job follows its amount, costs or not, and a VAT mode chosen by hand', () => {
  const booked = book(record({ amount: 55_000, expense_amount: 10_000 }));
  const edited = { ...booked, amount: 110_000 };
  expect(getLedgerData(book(edited))).toMatchObject({ vatAmount: 10_000, items: [{ total: 110_000 }] });
  const untaxed = { ...edited, quote_data: { ...getLedgerData(edited), vatMode: 'none' as const } };
  expect(getLedgerData(book(untaxed))).toMatchObject({ vatAmount: 0, taxMode: 'no_vat' });
});

// The two parts add up to 55,000, but working them out anew would give 50,000 and 5,000 and lose
// the ten won that were typed.
test('VAT that was typed in the voucher form survives a save', () => {
  const typed = { taxMode: 'vat_10', supplyAmount: 50_010, vatAmount: 4990 };
  expect(getLedgerData(book(record({ amount: 55_000 }, typed)))).toMatchObject(typed);
});

// The quote is still open, with nothing billed. The 배너 shows that it holds back its own stage and
// not other work for the same client.
test('a stage of a quote that will be billed as a whole is not billed besides it', () => {
  const items = [{ name: '칸막이', qty: 1, unitPrice: 900_000 }];
  const quote = {
    title: '칸막이',
    client_name: '하늘카페',
    amount: 900_000,
    payment_status: 'none',
  } as const;
  const bill = (title: string) => book(record({ title })).amount ?? 0;
  state.events = [record({ id: 'quote', ...quote }, { items })];
  announceAllRows();
  expect([bill('하늘카페 칸막이 1차 기성 30만원'), bill('하늘카페 배너 5만원')]).toEqual([0, 50_000]);
});

// The total stays at 550,000 even where the new title adds up to something else: five at 4만원 and
// 25만원 are 450,000. 확인 names no work, so the row from the first booking is kept.
test.each([
  ['하늘카페 현수막 10장', '하늘카페 현수막 11장', '현수막 11장'],
  ['하늘카페 현수막 10장 (복제)', '하늘카페 배너 5개', '배너 5개'],
  ['하늘카페 현수막', '하늘카페 현수막 확인', '현수막 10장'],
  ['하늘카페 현수막 10장', '하늘카페 현수막 5장 장당 4만원, 스카이차 25만원', '현수막 5장, 스카이차'],
  ['하늘카페 현수막 10장', '하늘카페 현수막 11장 50만원 계약금 10만원 배너 추가 5만원', '현수막, 배너'],
])('of a job "%s" that becomes "%s" the customer reads "%s"', (title, corrected, name) => {
  const client = '하늘카페';
  const sale = book(record({ title: '하늘카페 현수막 10장', client_name: client, amount: 550_000 }));
  const { items } = getLedgerData(withRenamedWork({ ...sale, title: corrected }, { title, client }));
  expect(items.map((row) => row.name).join(', ')).toBe(name);
  expect(sumOfItems(items, 'inclusive')).toBe(550_000);
});

// The amount wins over the price in the title. 80,000 splits into two pieces of 40,000, but not
// into three whole prices, so three pieces become one lot.
test.each([
  ['하늘카페 현수막 3장 9만원', 90_000, [{ name: '현수막', qty: 3, unitPrice: 30_000 }]],
  ['하늘카페 배너 2장 6만원', 60_000, [{ name: '배너', qty: 2 }]],
  ['하늘카페 현수막 2장 6만원 사장님 확인', 60_000, [{ name: '현수막', qty: 2 }]],
  // Another price was agreed on than either title names.
  ['하늘카페 현수막 3장 9만원', 80_000, [{ name: '현수막', spec: '3장', qty: 1, total: 80_000 }]],
  ['하늘카페 현수막 2장 6만원', 80_000, [{ name: '현수막', spec: '장', qty: 2, unitPrice: 40_000 }]],
  // The former price, because a part of it is paid
  ['하늘카페 간판 30만원', 60_000, [{ name: '간판', qty: 1, total: 60_000 }]],
])('the rows that a title wrote follow it to "%s" for %i', (corrected, amount, items) => {
  const [title, client] = ['하늘카페 현수막 2장 6만원', '하늘카페'];
  const sale = book(record({ title, client_name: client }));
  const edited = withRenamedWork({ ...sale, title: corrected, amount }, { title, client });
  expect(getLedgerData(edited).items).toMatchObject(items);
});

test('the one piece that a title priced follows the corrected amount, on paper and in the price memory', () => {
  const [title, client] = ['하늘카페 시트커팅 8만원', '하늘카페'];
  const sale = book(record({ title, client_name: client }));
  // It is booked once more after the edit, while the title still says 8만원. That second pass must
  // not bring the old price back.
  const edited = book(withRenamedWork({ ...sale, amount: 85_000 }, { title, client }));
  expect(getLedgerData(edited).items).toMatchObject([{ name: '시트커팅', unitPrice: 85_000, total: 85_000 }]);
});

test('what is added to a title about its payment and papers is no name for the work', () => {
  const [title, client] = ['하늘카페 간판 8만원 완납', '하늘카페'];
  const sale = book(record({ title, client_name: client }));
  const edited = withRenamedWork({ ...sale, title: `${title} 계산서 발행완료` }, { title, client });
  expect(getLedgerData(edited).items).toMatchObject([{ name: '간판' }]);
});

// "하늘 카페" already names the new client, apart from the space. Putting the new name in place of
// "하늘" would give "하늘카페 카페".
test('a client who is called by more of the title loses that word from the rows, and gets it no second time', () => {
  const title = '하늘 카페 스티커 8만원';
  const sale = book(record({ title, client_name: '하늘' }));
  const given = withRenamedWork({ ...sale, client_name: '하늘카페' }, { title, client: '하늘' });
  expect(given.title).toBe(title);
  expect(getLedgerData(given).items).toMatchObject([{ name: '스티커' }]);
});

// The name is exchanged at the start of the title or behind a bracketed tag. In "하늘카페 옆" it tells
// where the work is, so it stays.
test.each([
  ['하늘카페 현수막 10장', {}, '바다횟집 현수막 10장'],
  ['[시공] 하늘카페 현수막 10장', {}, '[시공] 바다횟집 현수막 10장'],
  ['현수막 10장, 하늘카페 옆', {}, '현수막 10장, 하늘카페 옆'],
  ['[출고·매출] 하늘카페 · 현수막', { voucherType: 'sales' }, '[출고·매출] 바다횟집 · 현수막'],
])('"%s" given to another client names the former one on no paper', (title, data, expected) => {
  const client = '하늘카페';
  const sale = book(record({ title, client_name: client, amount: 550_000 }, data));
  const [row] = getLedgerData(sale).items;
  const given = withRenamedWork({ ...sale, client_name: '바다횟집' }, { title, client });
  expect(given.title).toBe(expected);
  expect(getLedgerData(given).items).toMatchObject([{ name: row!.name }]);
  // Without this, a row that had carried the former client's name from the start would pass the
  // check above.
  expect(row!.name).not.toContain(client);
});

// Title and zero amount are the same in both cases, so the cost decides. A cost equal to the
// 300,000 of the title means that zero is not taken for the price.
test.each([
  [300_000, false],
  [100_000, true],
])('a job whose title says 300,000 and which cost %d was done for free: %s', (cost, isFree) => {
  state.currentUser = USERS.admin;
  const job = record(
    { title: '간판 30만원', client_name: '하늘카페', amount: 0, expense_amount: cost },
    { isSalesStatement: true },
  );
  expect(isPricedAtZero(withoutPriceOfTitle(job))).toBe(isFree);
});

// A stage that names no work borrows it from the title of the client's contract, not from its row
// "공사": 중도금 becomes "리모델링 중도금". "욕실 계약금" says itself what it is for and borrows nothing. An empty
// contract leaves the books without an offer.
test.each([
  ['미소치과 계약금 660만 세금계산서 발행', 6_600_000, '', '계약금'],
  ['미소치과 계약금 660만원 청구했음', 6_600_000, '', '계약금'],
  ['미소치과 중도금 300만 청구', 3_000_000, '', '중도금'],
  ['미소치과 중도금 300만 청구', 3_000_000, '미소치과 리모델링', '리모델링 중도금'],
  ['미소치과 욕실 계약금 300만원 청구', 3_000_000, '미소치과 리모델링', '욕실 계약금'],
  ['미소치과 간판 청구 300만원', 3_000_000, '', '간판'],
])('"%s" over %i is on the paper of "%s" as "%s"', (title, amount, contract, name) => {
  const items = [{ name: '공사', qty: 1, unitPrice: 22_000_000 }];
  const quote_data = { items, memo: '', files: [] };
  const offer = { title: contract, amount: 22_000_000, payment_status: 'none', quote_data };
  booksOf(...(contract ? [anEvent({ ...offer, client_name: '미소치과' })] : []));
  const job = book(anEvent({ title, amount, client_name: '미소치과' }));
  expect(getLedgerData(job).items.map((item) => item.name)).toEqual([name]);
});
