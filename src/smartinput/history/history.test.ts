/*
 * Runs the suggestion code against a small firm that each test writes into the shared `state`:
 * items and prices, parties, payment books, past sums and the preferred VAT. A test fills
 * state.events and, where cards matter, state.clients, and then calls the function directly, so
 * results come from the real indexes and not from mocks. Everything expected depends on the order
 * of dates, the party and the side, which is why most of the data consists of nearly equal jobs
 * that differ in one of these.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient, anEvent } from '../../../test/fixtures';
import { usualVatMode } from '../../books/documents/carry-over';
import { termsOf } from '../../books/documents/form-rules';
import { state } from '../../core/state';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { collectErpBookItems } from './books';
import { rankItems, rankOwnItems } from './item-candidates';
import { buildClientSmartCandidates, collectErpPartyItems, matchKoreanSmart } from './parties';
import { lookupPastSchedulePrice } from './past-price';
import { resolvePreferredQuoteVatModeForClient } from './preferred-vat';

// New arrays for each test, as `state` is shared by the whole module and the jobs of one test
// would otherwise turn up as candidates in the next.
beforeEach(() => {
  state.events = [];
  state.clients = [];
});

/**
 * An unpaid sale of 100,000 in February 2026, titled after its first row. `data` goes into the
 * quote and `fields` over the event, and both are spread last, so they win over the defaults. With
 * no rows the title is undefined unless `fields` gives one, and a case that must have no price has
 * to set amount to 0.
 */
const job = (
  client: string,
  day: string,
  items: QuoteItem[],
  data = {},
  fields: Partial<CalendarEvent> = {},
) =>
  anEvent({
    title: items[0]?.name,
    client_name: client,
    start_date: `2026-02-${day}`,
    amount: 100_000,
    payment_status: 'unpaid',
    quote_data: { items, files: [], memo: '', ...data },
    ...fields,
  });
const banner = (unitPrice: number) => [{ name: '현수막', unitPrice }];
/**
 * Passed as `fields` to turn a job into a purchase: the sale amount is cleared, and the money
 * stands in expense_amount.
 */
const PURCHASE = { amount: 0, expense_amount: 40_000, payment_status: 'expense' };

// Columns: the row, the quote's data, the price without VAT, the price with it. Without a mode,
// prices include VAT, so 110,000 gives 100,000. Sums are brought down to one unit: 5,500 for a
// quantity of 0.5 is 11,000 with VAT and 10,000 without. In the last case the lone row has no
// price and takes the quote's total of 550,000.
test.each([
  [{ unitPrice: 100_000 }, { vatMode: 'exclusive' }, 100_000, 110_000],
  [{ unitPrice: 110_000 }, {}, 100_000, 110_000],
  [{ unitPrice: 100_000 }, { taxMode: 'no_vat' }, 100_000, 100_000],
  [{ supply: 300_000, qty: 3 }, {}, 100_000, 110_000],
  [{ total: 5500, qty: 0.5 }, {}, 10_000, 11_000],
  [{}, { totalAmount: 550_000 }, 500_000, 550_000],
])('the row %o of a quote with %o costs %i, or %i with VAT', (row, data, supplyPrice, grossPrice) => {
  state.events = [job('푸른호텔', '01', [{ name: '소원홀', ...row }], data)];
  // The query is the initial consonants of 소원홀, so this also covers the search by initials.
  expect(rankItems('ㅅㅇㅎ', '', 'supply', false)[0]).toMatchObject({ unitPrice: supplyPrice, grossPrice });
});

test("the party's own price comes before a newer one, and purchases only give the cost", () => {
  // The deleted job is the newest and costs 1, so it would show at once if it were counted. The
  // purchase has no VAT, which keeps its 40,000 the same in gross terms.
  state.events = [
    job('푸른호텔', '01', banner(70_000)),
    job('하늘카페', '09', banner(90_000)),
    job('대성자재', '05', banner(40_000), { taxMode: 'no_vat' }, PURCHASE),
    job('하늘카페', '10', banner(1), {}, { is_deleted: true }),
  ];
  // Price and lastClient come from different jobs: 푸른호텔 gets its own 70,000 from the 1st, while
  // the last client is 하늘카페 from the 9th. The samples run from newest to oldest.
  expect(rankItems('현수', '푸른호텔', 'gross', false)[0]).toMatchObject({
    unitPrice: 70_000,
    isSameClient: true,
    lastClient: '하늘카페',
    costRef: { price: 40_000 },
    priceSamples: [{ price: 90_000 }, { price: 70_000 }],
  });
  expect(rankItems('현수', '', 'gross', false)[0]?.unitPrice).toBe(90_000);
  // The last argument switches to the purchase side, where 40,000 is the price itself and there is
  // no separate cost to refer to.
  expect(rankItems('현수', '', 'gross', true)[0]).toMatchObject({ unitPrice: 40_000, costRef: undefined });
});

test("a party's chips are its own items, and one without a price takes another party's", () => {
  const chips = (party: string) => rankOwnItems(party, 'gross', false).map((item) => item.unitPrice);
  // 별빛웨딩 needs both its unit price and its amount at 0, as otherwise the job's default sum could
  // serve as a price. It then takes 90,000 from the 9th and not the older 70,000.
  state.events = [
    job('푸른호텔', '01', banner(70_000)),
    job(
      '하늘카페',
      '09',
      [...banner(90_000), { name: '명함', unitPrice: 20_000 }],
      {},
      { title: '개업 준비' },
    ),
    job('별빛웨딩', '10', banner(0), {}, { amount: 0 }),
    job('푸른호텔', '11', banner(1), {}, { is_deleted: true }),
  ];
  expect(chips('푸른호텔')).toEqual([70_000]);
  expect(chips('하늘카페'), 'the title of several rows is none').toEqual([90_000, 20_000]);
  expect(chips('별빛웨딩')).toEqual([90_000]);
  // A party without any jobs gets an empty list, not the items of others.
  expect(chips('처음 온 손님')).toEqual([]);
});

test('an item keeps its whole name, and a title with a sum is none', () => {
  // The party 현수 is also the beginning of 현수막, so cutting the party off carelessly would leave
  // "막".
  state.events = [
    job('현수', '01', [{ name: '현수막', unitPrice: 50_000 }]),
    job('현수', '02', [], {}, { title: '현수 안내판 12만원 완료', amount: 0 }),
  ];
  expect(rankOwnItems('현수', 'gross', false).map(({ name }) => name)).toEqual(['현수막']);
  // The title writes the party in a longer form than the client name does. The whole word 미소치과의원
  // has to go, not just its first four syllables.
  state.events = [job('미소치과', '01', [], {}, { title: '미소치과의원 층별안내판', amount: 0 })];
  expect(rankOwnItems('미소치과', 'gross', false).map(({ name }) => name)).toEqual(['층별안내판']);
});

test("one sum for several names is no item's price, and a statement's memo is no item", () => {
  // Puts the whole 88,000 on the first name and 0 on the others, the way one sum is written for
  // several things.
  const line = (...names: string[]) =>
    names.map((name, index) => ({ name, spec: '1식', qty: 1, unitPrice: index ? 0 : 88_000 }));
  const statement = { voucherType: 'sales', projectMemo: '행사용' };
  state.events = [
    job('푸른호텔', '01', line('거치대', '배너'), statement),
    job('푸른호텔', '02', line('현수막'), statement),
  ];
  // 거치대 gets 0 although its row says 88,000, because that sum covers 배너 too. 현수막 stands alone and
  // keeps it. The memo 행사용 must not appear at all.
  const items = rankOwnItems('푸른호텔', 'gross', false).map(({ name, unitPrice }) => [name, unitPrice]);
  expect(items).toEqual([['현수막', 88_000], ['거치대', 0], ['배너', 0]]); // biome-ignore format: a table
});

test('a match brings its family, and titles that only repeat the rows are no items', () => {
  const hall = (name: string) => ({ name, unitPrice: 1000 });
  state.events = [
    job('푸른호텔', '01', [hall('소원홀'), hall('장미홀')], {}, { title: '소원홀 외 1건' }),
    job('별빛웨딩', '02', [hall('백합홀')], {}, { title: '별빛웨딩 백합홀 2개 3만원' }),
  ];
  const found = rankItems('소원', '푸른호텔', 'gross', false);
  // The scores are pinned exactly, so a change to any weight in the ranking shows up here. 소원홀 is
  // the real match; the other two are brought in as its family, and 장미홀, sold to the same party,
  // stands 300 above 백합홀, which was sold to another.
  expect(found.map(({ name, score, isPatternRecommend }) => [name, score, isPatternRecommend])).toEqual([
    ['소원홀', 834, false],
    ['장미홀', 423, true],
    ['백합홀', 123, true],
  ]);
});

// An undefined sum means that nothing may be proposed. 하늘카페 never had this work, so it doesn't get
// another party's price; "간판" is only part of a title; and 아크릴 was only ever bought. Tags for
// service calls and collected money also give nothing, whereas [시공] is simply ignored.
test.each([
  ['[시공] 간판 수리', '가나상사', 70_000],
  ['가나상사 간판  수리', '', 70_000],
  ['간판 수리', '', 90_000],
  ['간판 수리', '하늘카페', undefined],
  ['간판', '가나상사', undefined],
  ['아크릴', '', undefined],
  ['[A/S·점검] 간판 수리', '가나상사', undefined],
  ['[수금/완료] 간판 수리', '가나상사', undefined],
])('"%s" for "%s" last cost %s', (title, client, amount) => {
  const sale = (party: string, day: string, amount: number) =>
    job(party, day, [], {}, { title: `${party} 간판 수리`, amount });
  // 가나상사 has two prices, so 70,000 shows that its newer job wins, and the still newer 90,000 of 다온
  // shows that the party goes before the date.
  state.events = [
    sale('가나상사', '01', 50_000),
    sale('가나상사', '03', 70_000),
    sale('다온', '05', 90_000),
    job('대성자재', '05', [{ name: '아크릴' }], { totalAmount: 40_000 }, PURCHASE),
  ];
  expect(lookupPastSchedulePrice(title, client)?.totalAmount).toBe(amount);
});

// An empty result means no preference, which differs from 'inclusive'. The two rows for 면세처 show
// the order of strength: its memo beats a business number, but an issued invoice beats the memo.
test.each([
  ['', { clientBizNo: '123' }, 'exclusive'],
  ['미지정 고객', {}, ''],
  ['면세처', { clientBizNo: '123' }, 'none'],
  ['면세처', { taxInvoiceStatus: 'issued' }, 'exclusive'],
  ['현금처', { clientBizNo: '123' }, 'inclusive'],
  ['빈 카드', {}, ''],
  ['카드손님', {}, ''],
  ['계산서손님', {}, 'exclusive'],
  ['면세손님', {}, ''],
  ['포함가손님', {}, ''],
  ['포함가손님', { clientBizNo: '123' }, ''],
  ['계산대손님', { clientBizNo: '123' }, 'exclusive'],
  ['계산서손님', { clientBizNo: '123' }, 'exclusive'],
  ['처음손님', {}, ''],
])('"%s" with %o prefers "%s"', (client, signals, mode) => {
  state.clients = [
    aClient({ client_name: '면세처', memo: '[세금: no_vat]' }),
    aClient({ client_name: '현금처', memo: '[세금: vat_10] [거래방식: 현금거래]' }),
    aClient({ client_name: '빈 카드' }),
  ];
  // 포함가손님 and 계산대손님 both have an inclusive quote, but only the first has an issued invoice with
  // it. That is what keeps a business number from turning the first to 'exclusive', as it does the
  // second.
  state.events = [
    job('카드손님', '01', [], {}, { payment_method: '카드결제' }),
    job('계산서손님', '01', [], {}, { tax_invoice_status: 'issued' }),
    job('면세손님', '01', [], { vatMode: 'none' }, { tax_invoice_status: 'issued' }),
    job('포함가손님', '01', [], { vatMode: 'inclusive' }, { tax_invoice_status: 'issued', amount: 55_000 }),
    job('계산대손님', '01', [], { vatMode: 'inclusive' }, { paid_amount: 100_000, paid_at: '2026-02-01' }),
  ];
  expect(resolvePreferredQuoteVatModeForClient(client, signals)).toBe(mode);
});

test.each([
  ['사업자', 'exclusive'],
  ['메일손님', 'inclusive'],
  ['부가세포함처', 'inclusive'],
  ['면세처', 'none'],
  ['처음손님', 'inclusive'],
])('the job form and the voucher form propose the same VAT for %s', (client, mode) => {
  state.clients = [
    aClient({ client_name: '사업자', biz_number: '123-45-67890' }),
    aClient({ client_name: '메일손님', email: 'guest@example.com' }),
    aClient({ client_name: '부가세포함처', biz_number: '123-45-67890', memo: '[세금: vat_10]' }),
    aClient({ client_name: '면세처', memo: '[세금: no_vat]' }),
  ];
  // One form may answer with an empty string where the other already names the default, so the
  // empty answer is read as 'inclusive' before the two are compared.
  const usual = termsOf(client, 'sales').vatMode;
  expect([resolvePreferredQuoteVatModeForClient(client) || 'inclusive', usual]).toEqual([mode, mode]);
});

test('nothing is taken out of wages and taxes, but an agency that hires workers out sends an invoice', () => {
  state.clients = [aClient({ client_name: '다온인력', biz_number: '123-45-67890', memo: '[매입거래처]' })];
  // The order matters: the first 13 pairs expect 'none' and the last 5 'inclusive', so a new pair
  // has to go into its group and the count below has to follow. The last ones are near misses,
  // such as 백타일 and 정전기, which contain the name of a trade without being a worker. 다온인력 is in both
  // groups, as its insurance dues carry no VAT but its labour does.
  const paid = [
    ['김목수', '인건비'],
    ['김목수', '목공'],
    ['김반장', '하도급비'],
    ['', '철거 인부 3명'],
    ['', '다온약국 목수 두명'],
    ['', '미장 김반장 25만원 현금'],
    ['', '김타일 이틀 56만 줌'],
    ['박전기', '이틀'],
    ['', '목수 둘 이틀'],
    ['', '인력 3명 계좌이체'],
    ['', '주차딱지'],
    ['다온인력', '4대보험료'],
    ['', '부가세 납부'],
    ['다온인력', '인건비'],
    ['', '합판 30만원 부가세 포함'],
    ['김반장', '인부 안전화'],
    ['', '백타일 30박스'],
    ['', '정전기 매트'],
  ] as const;
  const modes = paid.map(([party, name]) => usualVatMode(party, false, [name]));
  expect(modes).toEqual([...Array(13).fill('none'), ...Array(5).fill('inclusive')]);
  // The same words on the sales side give 'inclusive', so the rule for wages holds for purchases
  // only.
  expect(usualVatMode('김목수', true, ['인건비'])).toBe('inclusive');
});

test('parties: a whole name first, else by side and open money; never a placeholder', () => {
  // 매출거래처 has a client card but is a placeholder, as is the party 미지정 현장 below; neither may be
  // offered.
  state.clients = [aClient({ client_name: '하늘' }), aClient({ client_name: '매출거래처' })];
  state.events = [
    job('하늘카페', '01', banner(1), {}, { payment_status: 'partial', paid_amount: 30_000 }),
    job('가나상사', '01', banner(1), {}, { payment_status: 'paid' }),
    job('대성자재', '02', banner(1), {}, PURCHASE),
    job('미지정 현장', '02', banner(1)),
  ];
  // 하늘 comes first on its exact name though it has no jobs. 하늘카페 owes 100,000 - 30,000 = 70,000.
  expect(buildClientSmartCandidates('하늘')).toMatchObject([
    { name: '하늘', count: 0 },
    { name: '하늘카페', unpaidAmt: 70_000, recentItems: ['현수막'] },
  ]);
  const names = (side: 'sales' | 'purchase') => collectErpPartyItems(side).map(({ name }) => name);
  // Sales parties with open money lead, then the one that has paid, then the one without jobs, and
  // the supplier comes last. The other side lists the same four names with the supplier in front.
  expect(names('sales')).toEqual(['하늘카페', '가나상사', '하늘', '대성자재']);
  expect(names('purchase')[0]).toBe('대성자재');
  const [supplier, ...others] = buildClientSmartCandidates('', 'purchase');
  expect([supplier, others.length]).toMatchObject([{ name: '대성자재', unpaidAmt: 40_000 }, 3]);
});

test('books: those of the payment method first, a book of the firm last', () => {
  state.events = [job('하늘카페', '01', [], { ledgerBook: '사장님 통장' })];
  const books = collectErpBookItems('은행', true);
  // Index 25 is the bank book plus 24 banks, so adding a bank to the list moves the credit book
  // and this number.
  expect([books[0]?.name, books[25]?.name]).toEqual(['보통예금', '외상매출']);
  expect(books.at(-1)).toMatchObject({ name: '사장님 통장', count: 1, total: 100_000 });
  // Initials match anywhere in a name, not just at its start: ㄱㅇ is found inside 대구은행 and 지급어음.
  // The hits stay in the order of the list.
  expect(matchKoreanSmart(collectErpBookItems('', true), 'ㄱㅇ').map(({ name }) => name)).toEqual([
    '기업은행',
    'iM뱅크 (대구은행)',
    '기업카드',
    '지급어음',
  ]);
});

test('a note of money that was booked elsewhere names no item', () => {
  const note = { title: '푸른호텔 중도금 720 들어옴', amount: 0, payment_status: 'none' };
  // The note is newer than the real job and belongs to the same party, so only isMoneyElsewhere
  // and its wording keep it from being offered as an item.
  state.events = [
    job('푸른호텔', '05', [], { isMoneyElsewhere: true }, note),
    job('푸른호텔', '04', banner(70_000)),
  ];
  const own = rankItems('', '푸른호텔', 'gross', false).filter(({ isSameClient }) => isSameClient);
  expect(own.map(({ name }) => name)).toEqual(['현수막']);
});
