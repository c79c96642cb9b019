/*
 * Checks the way from stored records to the prices offered for a row: reading records, the summary
 * by category, sizes and prices in free text, price guides, similar quotes and costs. Most
 * functions under test read the shared published state, so a test publishes its own quotes or
 * cases before it calls them. The clock stands at 10 March 2026, on which the expectations about
 * the last year and 재작년 rest.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { published } from '../database/published';
import { caseKeyOf, newOnes, quoteKeyOf, readCases, readHistory, readQuotes } from '../database/records';
import { computePricingSummaryWithRecent1Yr } from '../database/summary';
import type { LearnedQuote, SubcontractRecord } from '../database/types';
import { costOf } from './cost';
import { extractDimensionsFromText, extractThicknessFromText, parseKoreanSubcontractPrice } from './measures';
import { analyzeMissingIncidentalCosts, getItemPricingGuide, missingCosts, shortWon } from './price-guide';
import {
  cleanHistClientName,
  cleanHistItemName,
  getCleanHistoricalQuotes,
  getFlatHistoricalItems,
} from './quotes';
import { findSimilarHistoricalQuotes } from './similar';
import { findSubcontractAcrylicCases } from './subcontract';

type Priced = readonly [name: string, price: number, category?: string];

/**
 * Goes through readQuotes, so the quotes have the shape of stored ones, with missing fields filled
 * in.
 */
const aQuote = (date: string, client: string, ...items: Priced[]): LearnedQuote =>
  readQuotes([
    {
      date,
      client,
      file_name: `${client}.xlsx`,
      items: items.map(([name, unit_price, category]) => ({ name, unit_price, category })),
    },
  ])[0]!;

/**
 * Replaces all that was published before, so a test can call it again for a second situation. The
 * summary is made from the same quotes and can't disagree with them.
 */
function publish(quotes: LearnedQuote[], cases: SubcontractRecord[] = []): void {
  published.set({ quotes, summary: computePricingSummaryWithRecent1Yr(quotes), cases });
}

beforeEach(() => {
  // Only Date is faked, so timers still run; months count from 0, which makes 2 March. The
  // function returned below is run by vitest after each test.
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 9), toFake: ['Date'] });
  return () => vi.useRealTimers();
});

test('prices are counted by category, those of the last year apart', () => {
  // The stored group 기타 gives way to the one found by name, while the crane stored under LED간판/채널
  // stays there. That group thus holds 1000, 2001, 3000 and 400,000.
  const summary = computePricingSummaryWithRecent1Yr([
    aQuote('2026-01-05', '가', ['LED 채널 3m', 1000, '기타'], ['크레인', 300_000]),
    aQuote('2025-03-10', '나', ['LED 채널', 2001], ['땅', 50_000_000]),
    aQuote('2025-13-40', '다', ['네온', 3000], ['크레인', 400_000, 'LED간판/채널']),
  ]);
  expect(Object.keys(summary)).toEqual(['LED간판/채널', '장비비(크레인/스카이)']);
  // The median is the mean of the middle two, 2500.5, rounded to 2501. Only the first quote is
  // recent: one exactly a year old is outside, and so is one with an impossible date.
  expect(summary['LED간판/채널']).toEqual({
    count: 4,
    avg_unit_price: 101_500,
    median_unit_price: 2501,
    min_unit_price: 1000,
    max_unit_price: 400_000,
    recent_1yr_avg: 1000,
    recent_1yr_median: 1000,
    recent_1yr_count: 1,
  });
});

test('a stored record is brought into its shape or left out, and counts once', () => {
  const good = {
    date: '2024-01-01',
    source_hash: 'a',
    items: [{ name: '간판', unit_price: '5000', specs: ['1m', '2m'] }],
  };
  const quotes = readQuotes([
    good,
    null,
    5,
    { items: {} },
    { items: [{ name: 7 }] },
    { ...good, client: '나' },
  ]);
  // The two that are left differ only in their client, which doesn't make them different quotes:
  // newOnes keeps the first.
  expect(quotes).toHaveLength(2);
  expect(quotes[0]!.items).toEqual([
    { name: '간판', unit_price: 5000, specs: '1m, 2m', qty: 1, amount: 5000, category: '' },
  ]);
  expect(newOnes(quotes, quoteKeyOf)).toEqual([quotes[0]]);
  // A reply must be a text, or the case is dropped; sizes that aren't a list only become an empty
  // one.
  const cases = readCases({ all_records: [{ vendor_reply: '3만원', sizes: 'x' }, { vendor_reply: 3 }, 'x'] });
  expect(cases).toMatchObject([{ vendor_reply: '3만원', sizes: [] }]);
  // The third argument holds what is already there, so nothing is new.
  expect(newOnes(cases, caseKeyOf, cases)).toEqual([]);
  expect(readHistory({ a: { status: 'ok' }, b: {}, '': { status: 'ok' }, c: 'x' })).toEqual([
    ['a', { status: 'ok' }],
  ]);
});

// A column heading such as 번호 is no client: the file name is used without its date and 견적서, and
// 과거견적 when nothing remains. 귀하 is cut off only behind a space.
test.each([
  ['번호', '20240305 카페 간판 견적서.pdf', '카페 간판'],
  ['번호', '견적서.pdf', '과거견적'],
  ['OO상사 귀하', '', 'OO상사'],
  ['OO상사귀하', '', 'OO상사귀하'],
])('the client %s of %s is %s', (client, fileName, expected) => {
  expect(cleanHistClientName(client, fileName)).toBe(expected);
});

test('the same item of several quotes has its latest price', () => {
  expect(cleanHistItemName('1LED-001청담 채널')).toBe('청담 채널');
  // Spelling with or without a space or capitals makes one item. Its price is 200, of the latest
  // date; the undated 300 doesn't win.
  publish([
    aQuote('2024-05-01', '가', ['LED 채널', 100]),
    aQuote('', '나', ['LED 채널', 300]),
    aQuote('2025-05-01', '다', ['led채널', 200], ['가'.repeat(53), 5]),
  ]);
  // With VAT, 200 becomes 220. The entry of 53 letters is missing here, though its quote still has
  // it below.
  expect(getFlatHistoricalItems()).toMatchObject([
    { name: 'LED 채널', count: 3, unitPrice: 200, grossPrice: 220, lastClient: '다' },
  ]);
  expect(getCleanHistoricalQuotes()[2]!.items).toHaveLength(2);
});

// Both sides must be from 30 to 5000 mm, which rules out 20x300 and 6000x900. The shorter side
// comes first, so 500x700 and 700*500 count as one size.
test.each([
  ['500x700 및 700*500', [[500, 700]]],
  ['2024-05 발주', []],
  ['A3 2장', [[297, 420]]],
  ['20x300, 6000x900', []],
  ['1780 1660', [[1660, 1780]]],
  ['500에 700', [[500, 700]]],
])('the sizes in "%s"', (text, sizes) => expect(extractDimensionsFromText(text)).toEqual(sizes));

test('thicknesses are from 1 to 50 mm', () =>
  expect(extractThicknessFromText('5T 아크릴, 3 mm, 10티, 0T, 60T, 5t')).toEqual(['5T', '3T', '10T']));

// Mistyped units are mended first: 2민3턴 is read as 2만3천. In 2만5원 the 5 stands for 5천. Figures
// without a unit may be lengths, and a reply about a font has no price, so both give 0.
test.each([
  ['4십7만2천원', 472_000],
  ['4.5만', 45_000],
  ['2민3턴', 23_000],
  ['2만5원', 25_000],
  ['7만', 70_000],
  ['7천5백', 7500],
  ['15,000원이요', 15_000],
  ['12만나와요', 120_000],
  ['4,000', 0],
  ['1,200 1,500', 0],
  ['글꼴 3만', 0],
  ['네 알겠습니다', 0],
])('%s is %i won', (reply, price) => expect(parseKoreanSubcontractPrice(reply)).toBe(price));

// The limits belong to the outer states: 120,000 is exactly 20% above the average and already
// high, 80,000 exactly 20% below and already low. Without a price there is no devPct.
test.each([
  [120_000, { devPct: 20, devStatus: 'high' }],
  [119_000, { devPct: 19, devStatus: 'ok' }],
  [80_000, { devPct: -20, devStatus: 'low' }],
  ['', { devStatus: 'none', kwAvg: 100_000 }],
])('a price of %s against an average of 100,000', (price, expected) => {
  publish([aQuote('2026-01-01', '가', ['현수막 5m', 90_000], ['현수막 3m', 110_000])]);
  expect(getItemPricingGuide('현수막', price)).toMatchObject({ avg: 100_000, cnt: 2, ...expected });
  // One letter is too little to look for, and no crane was published.
  expect(getItemPricingGuide('현', price)).toBeUndefined();
  expect(getItemPricingGuide('크레인', price)).toBeUndefined();
});

test('only an item that was sold has a price to apply, and what fits no group none of unrelated things', () => {
  publish([
    aQuote('2026-01-01', '가', ['석고보드 가벽', 85_000], ['조명 교체', 45_000], ['폐기물', 250_000]),
    aQuote('2026-02-01', '나', ['석고보드 가벽', 90_000]),
  ]);
  const guideOf = (name: string) => getItemPricingGuide(name, '');
  // Found despite the missing space, with the later of its two prices.
  expect(guideOf('석고보드가벽')).toMatchObject({ last: 90_000, basis: '' });
  // Never sold itself, so last is 0; the similar 석고보드 가벽 gives 90,000 as a guide, not 87,500, the
  // mean of its two prices.
  expect(guideOf('유리 가벽')).toMatchObject({ last: 0, basis: '비슷한 품목', avg: 90_000 });
  // Sharing just 교체 with 조명 교체 doesn't make it similar.
  expect(guideOf('방문 교체')).toBeUndefined();

  publish([aQuote('2026-01-01', '가', ['LED 채널간판', 797_500])]);
  // No item of that name was sold, but its group has prices: they are shown as a guide, with
  // nothing to apply.
  expect(guideOf('LED모듈')).toMatchObject({ last: 0, basis: 'LED간판/채널', avg: 797_500 });
});

test('an item that was sold in several sizes has the price of the row’s own', () => {
  const inSizes = aQuote('2026-01-01', '가', ['각관 난간', 50_000], ['각관 난간', 90_000]);
  const sizes = ['1000x900', '2000x900'];
  // The same name stands twice in one quote, so only the size can tell 50,000 from 90,000. Spaces
  // around the x make no difference.
  publish([{ ...inSizes, items: inSizes.items.map((item, at) => ({ ...item, specs: sizes[at]! })) }]);
  const last = (spec: string) => getItemPricingGuide('각관 난간', '', 'exclusive', spec)!.last;
  expect([last('1000x900'), last('2000 x 900')]).toEqual([50_000, 90_000]);
});

test('a price per ㎡ is offered for rows in ㎡, and says so where the item has no other', () => {
  const list = aQuote('2026-12-01', '단가표', ['현수막', 8000]);
  // The price per ㎡ has the later date, so a choice by date alone would offer 8000 for a whole
  // banner.
  publish([
    { ...list, items: list.items.map((item) => ({ ...item, specs: '㎡' })) },
    aQuote('2026-01-01', '가', ['현수막', 45_000]),
  ]);
  const offered = (spec: string) => getItemPricingGuide('현수막', '', 'exclusive', spec)!.last;
  // 헤베 is another word for ㎡; a size such as 5000x900 still means a price for the piece.
  expect([offered('1식'), offered('5000x900'), offered('헤베')]).toEqual([45_000, 45_000, 8000]);
  // The average of the group leaves the price per ㎡ out too.
  expect(getItemPricingGuide('배너', '')!.avg).toBe(45_000);

  publish([{ ...list, items: list.items.map((item) => ({ ...item, specs: '㎡' })) }]);
  // With no other price, the one per ㎡ is offered and marked by lastPer; a row in ㎡ itself needs
  // no mark.
  expect(getItemPricingGuide('현수막', '')).toMatchObject({ last: 8000, lastPer: '㎡' });
  expect(getItemPricingGuide('현수막', '', 'exclusive', '㎡')!.lastPer).toBeUndefined();
});

test('short amounts keep their digits', () =>
  expect([5000, 12_000_000, 12_345_000].map(shortWon)).toEqual(['5,000원', '1,200만', '1,234.5만']));

test('a sign without a crane and workers has them offered, at the firm’s own price', () => {
  publish([aQuote('2026-01-01', '가', ['크레인', 300_000])]);
  const sign = { name: 'LED 간판' };
  // The crane has the published price; no quote holds one for workers, so 200,000 is a default.
  expect(missingCosts([sign]).map(({ price }) => price)).toEqual([300_000, 200_000]);
  // 설치 in the note means that the workers are already counted.
  expect(missingCosts([{ ...sign, note: '설치 포함' }]).map(({ label }) => label)).toEqual(['크레인']);
  // None of these is sign work: LED in a lamp, 돌출 in the spec of a tile and 간판 in the note of a
  // row without a name don't count.
  expect(
    analyzeMissingIncidentalCosts([
      { name: '현수막' },
      { name: 'LED 평판등 교체' },
      { name: '전면 타일', spec: '돌출 몰딩 포함' },
      { name: '아크릴 파티션' },
      { name: ' ', note: '간판' },
    ]),
  ).toEqual({
    hasSignWork: false,
    missingCrane: false,
    missingLabor: false,
  });
});

test('the most similar past quotes are found by client, words and year', () => {
  const quotes = [
    aQuote('2025-03-01', '하늘카페', ['현수막', 100]),
    aQuote('2024-03-01', '미소치과', ['LED 채널', 100], ['크레인', 5]),
    aQuote('', '하늘카페', ['현수막', 100]),
    aQuote('2026-02-01', '행복약국', ['시트', 100], ['배너', 100]),
  ];
  publish(quotes);
  const clients = (search: Parameters<typeof findSimilarHistoricalQuotes>[0]) =>
    findSimilarHistoricalQuotes(search).map(({ client }) => client);
  // The second quote of this client has no date and is left out.
  expect(clients({ client: '하늘카페' })).toEqual(['하늘카페']);
  expect(clients({ itemNames: ['LED 채널간판'] })).toEqual(['미소치과']);
  // Two years before 2026 is 2024.
  expect(clients({ rawQuery: '재작년 얼마였지' })).toEqual(['미소치과']);
  // Without anything to look for, the quotes with two items come, the latest first; the one with a
  // single item doesn't.
  expect(clients({})).toEqual(['행복약국', '미소치과']);
  expect(clients({ rawQuery: '안녕' })).toEqual([]);
});

test('the closest subcontract price leads', () => {
  const aCase = (category: string, size: string, thickness: string, vendor_reply: string) =>
    readCases([{ date: '2025-01-01', category, sizes: [size], thickness: [thickness], vendor_reply }])[0]!;
  // The last two cases must not be found: one reply only sends a file, and the other prices a
  // pipe, although its size and thickness fit exactly.
  publish(
    [],
    [
      aCase('아크릴다보현판', '511x728', '3T', '3만원'),
      aCase('고무/아크릴스카시', '700*500', '5T', '6만원'),
      aCase('고무/아크릴스카시', '9x9', '', '파일: a.ai'),
      aCase('기타하청가공', '500x700', '5T', '각파이프 28,500원'),
    ],
  );
  const found = findSubcontractAcrylicCases('아크릴 스카시 500x700 5T');
  // 700*500 in 5T is the size asked for and leads; 511x728 in 3T is merely near and follows.
  expect(found.map(({ estUnitPrice }) => estUnitPrice)).toEqual([60_000, 30_000]);
});

// A cost counts only for the same words and the same measures. 투명아크릴 matches 아크릴 and 투명 in any
// order, but 아크릴 alone doesn't. The first row has none because the answer spoke of 각파이프 instead. 천
// 배너 is priced by the metre and 명패 was answered with bare figures, so both stay without a cost.
test.each([
  ['아크릴 5T 투명', undefined],
  ['각파이프 50x50 6m', 28_500],
  ['각파이프 100x100 6m', undefined],
  ['각파이프', undefined],
  ['투명아크릴 400x600 5T', 18_000],
  ['아크릴 600x400 5T', undefined],
  // 90,000원 for three, or for each?
  ['다보현판 500x700', undefined],
  ['LED 3구 모듈', 1000],
  ['LED 1구 모듈', undefined],
  ['천 배너', undefined],
  ['포맥스 3000x600', 120_000],
  ['명패 300x100', undefined],
])('the cost of %s', (item, cost) => {
  const aCase = (request_context: string, vendor_reply: string) =>
    readCases([{ date: '2026-12-01', request_context, vendor_reply }])[0]!;
  publish(
    [],
    [
      aCase('아크릴 5T 투명도 있나요?', '각파이프 50x50 6m 는 28,500원이요'),
      aCase('아크릴 5T 600x400 투명 얼마예요?', '개당 18,000원입니다'),
      aCase('다보현판 500x700 3개 얼마예요?', '9만원입니다'),
      aCase('LED 3구 모듈 (수량 200)', '1,000원'),
      aCase('천 배너', 'm당 3,500원'),
      aCase('포맥스 가로 3000*600 얼마예요?', '12만나와요'),
      aCase('명패 사이즈 300*100 얼마예요?', '4,000'),
    ],
  );
  // Undefined covers both cases: no record of the same goods, and one whose price can't be told
  // for a single piece.
  expect(costOf(item)?.cost).toBe(cost);
});
