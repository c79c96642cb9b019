/*
 * Checks what happens to a paper after it has been read, with made-up answers, names and bill
 * texts instead of real scans. A model's loose answer goes through normalizeAiVisionResult, which
 * has to turn it into a document whose sums, rows and parties agree. Two such documents then go
 * through mergeOcrParsedResults, and the helpers for names, numbers, dates and unpaid bills are
 * called directly. The cases share one constant context and change nothing in it, so they can run
 * in any order.
 */
import { expect, test } from 'vitest';
import { isValidKoreanBizNoChecksum } from '../../korean/codes';
import { emptyDocument, type OcrParsedDocument, type OcrPartyProfile, type ReadingContext } from './document';
import { unpaidBefore } from './giro';
import { isOcrSelfCompanyCandidate, normalizeOcrPartyCoreName } from './known-vendors';
import { mergeOcrParsedResults } from './merge';
import { normalizeOcrDateString, parseCleanOcrNumber } from './text';
import { normalizeAiVisionResult } from './vision-answer';

/**
 * No clients or vendors are known here, so every expectation rests on the answer itself and on the
 * firm's own name and number.
 */
const context: ReadingContext = {
  firm: { companyName: '누브라 사인', bizNo: '220-81-62517' },
  clients: [],
  vendors: [],
  today: '2027-01-03',
};
/**
 * The figures are unknown because a model may send texts such as '2개'. An amount left out is 0, so
 * a row can be given by quantity and price alone.
 */
const row = (name: string, qty: unknown, unitPrice: unknown, amount: unknown = 0) => ({
  name,
  qty,
  unitPrice,
  amount,
});

// Each case holds a title, the model's answer and the fields that matter in the result. Sums are
// believed when they explain each other: 100,000 and 10,000 make 110,000, so a total of 250,000
// gives way, but with a VAT of 30,000 nothing fits and all three stay as read. Rows can outweigh a
// supply amount too: 10 at 38,000 give 380,000, with VAT 418,000, and the 2,918,000 moves to
// otherTotal. Two rows worth 1,200,000 don't replace a supply of 5,000,000 that agrees with its
// own VAT and total.
test.each<[string, Record<string, unknown>, Partial<OcrParsedDocument>]>([
  ['texts for numbers', { supplyAmount: '1,200,000원', vatAmount: '120000' }, { totalAmount: 1_320_000 }],
  ['only a total', { totalAmount: 110_000 }, { supplyAmount: 100_000, vatAmount: 10_000 }],
  [
    'a balance for the total',
    { supplyAmount: 100_000, vatAmount: 10_000, totalAmount: 250_000 },
    { totalAmount: 110_000 },
  ],
  [
    'amounts that nothing explains',
    { supplyAmount: 100_000, vatAmount: 30_000, totalAmount: 250_000 },
    { supplyAmount: 100_000, vatAmount: 30_000, totalAmount: 250_000 },
  ],
  [
    'two of five rows',
    {
      supplyAmount: 5_000_000,
      vatAmount: 500_000,
      totalAmount: 5_500_000,
      items: [row('가', 1, 500_000), row('나', 1, 700_000)],
    },
    { supplyAmount: 5_000_000, vatAmount: 500_000, totalAmount: 5_500_000 },
  ],
  [
    'a VAT that was made up for goods without it',
    { vatModeHint: 'none', supplyAmount: 150_000, vatAmount: 15_000, totalAmount: 150_000 },
    { supplyAmount: 150_000, vatAmount: 0, totalAmount: 150_000 },
  ],
  [
    "a customer's clerk, and a receipt that says it was paid",
    { docCategory: 'sales', vendorName: '주식회사 온담 구매팀 정유리', totalAmount: 110_000, isPaid: true },
    { vendorName: '주식회사 온담', payStatusHint: 'paid_cash' },
  ],
  [
    'a balance for the total, and no VAT',
    { supplyAmount: 100_000, vatAmount: 0, totalAmount: 250_000 },
    { supplyAmount: 100_000, vatAmount: 0, totalAmount: 250_000 },
  ],
  [
    'a balance for the supply, and nothing else',
    { supplyAmount: 2_918_000 },
    { supplyAmount: 0, vatAmount: 0, totalAmount: 0, otherTotal: 2_918_000 },
  ],
  [
    'a balance for the supply, beside its rows',
    { supplyAmount: 2_918_000, items: [row('SMPS', 10, 38_000)] },
    { supplyAmount: 380_000, totalAmount: 418_000, otherTotal: 2_918_000 },
  ],
  [
    'a purchase from the firm itself',
    { docCategory: 'purchase', vendorName: '누브라 사인', counterpartyAltName: '세움금속' },
    { vendorName: '세움금속', isSideInDoubt: true },
  ],
  [
    'a paper between two others',
    { docCategory: 'sales', vendorName: '태양상사', counterpartyAltName: '한솔문구' },
    { isPartyInDoubt: true, isSideInDoubt: true },
  ],
  ['a slip of a card terminal', { taxStatus: 'card' }, { payStatusHint: 'paid_card' }],
  [
    'a tax-free total',
    { totalAmount: 110_000, vatModeHint: 'none' },
    { supplyAmount: 110_000, vatAmount: 0 },
  ],
  [
    'nobody but the firm itself',
    { vendorName: '누브라사인', totalAmount: 110_000 },
    { vendorName: '', profiles: [] },
  ],
  [
    'a notice',
    { docCategory: 'giro', supplyAmount: 45_000 },
    { totalAmount: 45_000, supplyAmount: 45_000, vatAmount: 0 },
  ],
  [
    'the firm itself as the other party',
    { vendorName: '누브라사인', counterpartyAltName: '하늘카페' },
    {
      vendorName: '하늘카페',
      profiles: [{ vendorName: '누브라사인' }] as OcrPartyProfile[],
      docCategory: 'sales',
    },
  ],
  [
    'a number without hyphens',
    { bizNumber: '1350024685', date: '26.3.5' },
    { bizNumber: '135-00-24685', date: '2026-03-05' },
  ],
  [
    'nonsense',
    { vendorName: { a: 1 }, items: [null, 'x'], qty: [], totalAmount: 'abc', taxStatus: '발행' },
    { vendorName: '', items: [], totalAmount: 0, taxStatus: 'unissued' },
  ],
])('a model answers with %s', (_, answer, expected) => {
  // Fields that a case doesn't name are not compared. Arrays must still match in length, so an
  // empty items or profiles demands that nothing is left in it.
  expect(normalizeAiVisionResult(answer, context)).toMatchObject(expected);
});

// The row's amount corrects its price: 30,000 for 3 gives 10,000, and 33,330 for 3 gives 11,110
// where 3,333 was read. Without an amount the price stays, and a quantity that can't be read
// counts as 1.
test.each([
  ['no price', row('가', 3, 0, 30_000), 3, 10_000],
  ["the row's amount for the price", row('가', 4, 40_000, 40_000), 4, 10_000],
  ['a price that lacks a digit', row('가', 3, 3_333, 33_330), 3, 11_110],
  ['a quantity with its unit', row('가', '2개', 500), 2, 500],
  ['an unreadable quantity', row('가', '1.2.3', 500), 1, 500],
])('an item row with %s', (_, item, qty, unitPrice) => {
  expect(normalizeAiVisionResult({ items: [item] }, context).items).toMatchObject([{ qty, unitPrice }]);
});

test('sums are no items, and returned goods are taken off', () => {
  // Only the last of these is goods: a word for a sum at the start of a name isn't enough to drop
  // the row.
  const names = ['합 계', '(서명)', '1/2', '전미수액', '합계 자재'];
  // The minus moves from the quantity to the price, so 2 at -500 still come to -1,000.
  const items = [...names.map((name) => row(name, 1, 500)), row('반품', -2, 500, -1_000)];
  expect(normalizeAiVisionResult({ items }, context).items).toMatchObject([
    { name: '합계 자재', qty: 1, unitPrice: 500 },
    { name: '반품', qty: 2, unitPrice: -500 },
  ]);
});

// The second reading adds up: 10 at 10,000 are 100,000, and with 10,000 VAT 110,000. Its sums and
// rows therefore win, while the party keeps the first reading's name.
test('of two readings the one that adds up holds', () => {
  const real = { name: '아크릴', spec: '', qty: 10, unitPrice: 10_000 };
  const first: OcrParsedDocument = {
    ...emptyDocument(),
    vendorName: '가나자재',
    bizNumber: '135-00-24680',
    supplyAmount: 90_000,
    totalAmount: 90_000,
    items: [{ name: '가나자재 자재·외주 매입', spec: '1식', qty: 1, unitPrice: 90_000 }],
    profiles: [{ vendorName: '가나자재', bizNumber: '', ceoName: '', address: '' }],
  };
  // The name differs by one letter from the first reading's, yet both must count as the same party
  // for the fields to be combined.
  const second: OcrParsedDocument = {
    ...emptyDocument(),
    vendorName: '기나자재',
    bizNumber: '135-00-24685',
    ceoName: '김예시',
    supplyAmount: 100_000,
    vatAmount: 10_000,
    totalAmount: 110_000,
    items: [real],
    profiles: [{ vendorName: '기나자재', bizNumber: '', ceoName: '', address: '' }],
  };
  // The number comes from the second reading, as its last digit passes the checksum and the first
  // one's doesn't. Both spellings stay in profiles, the chosen one first.
  expect(mergeOcrParsedResults(first, second, context)).toMatchObject({
    vendorName: '가나자재',
    bizNumber: '135-00-24685',
    ceoName: '김예시',
    supplyAmount: 100_000,
    totalAmount: 110_000,
    items: [real],
    profiles: [{ vendorName: '가나자재' }, { vendorName: '기나자재' }],
  });
});

test('names, numbers and dates in all their spellings', () => {
  expect(normalizeOcrPartyCoreName('12 (주)가나자재(카드결제)')).toEqual({
    clean: '(주)가나자재',
    core: '가나자재',
  });
  expect(normalizeOcrPartyCoreName('㈜ 가나 자재').core).toBe('가나자재');
  expect(isOcrSelfCompanyCandidate('가나)카드결제', '', context)).toBe(true);
  // The number alone decides here, with or without hyphens: the next line has the same name
  // without it and expects false.
  expect(isOcrSelfCompanyCandidate('가나자재', '2208162517', context)).toBe(true);
  expect(isOcrSelfCompanyCandidate('가나자재', '', context)).toBe(false);
  // Text without digits and a missing value both become 0, and a fraction is rounded to a whole
  // number.
  expect(['₩12,000원', 'abc', undefined, 2345.5].map(parseCleanOcrNumber)).toEqual([12_000, 0, 0, 2346]);
  // A month of 13 gives an empty date instead of rolling over into the next year.
  expect(['2026년 3월 5일', '26/13/05', '내일'].map(normalizeOcrDateString)).toEqual(['2026-03-05', '', '']);
  // The last digit follows from the nine before it. For 135-00-2468 it comes to 5, so 6 fails, and
  // a number that is too short fails as well.
  expect(['135-00-24685', '135-00-24686', '135'].map(isValidKoreanBizNoChecksum)).toEqual([
    true,
    false,
    false,
  ]);
});

// Each case holds the bill's text, its total and the earlier amounts within it. In the fifth,
// 215,000 and 220,000 make 435,000, so 220,000 is the old debt. An unpaid amount of 0 or a mere
// warning about not paying yields nothing, the 11 of a month is no amount, and a table with a sum
// row yields 220,000 once, not its parts 190,000 and 30,000 as well.
test.each([
  ['일반관리비 220,000\n수도료 35,000\n납부할금액 255,000\n미납금액 0', 255_000, []],
  ['일반관리비\t수도료\t미납금액\t합계\n220,000\t35,000\t0\t255,000', 255_000, []],
  ['기본료 55,000\n통화료 5,000\n청구금액 60,000\n미납 시 이용이 정지될 수 있습니다', 60_000, []],
  ['당월요금 98,700\n미납요금(11월) 65,500\n청구금액 164,200', 164_200, [65_500]],
  ['당월 관리비 215,000\n전월 미납액\n220,000\n납부할금액 435,000', 435_000, [220_000]],
  ['당월요금 98,700\n미납요금 11월 65,500\n청구금액 164,200', 164_200, [65_500]],
  ['12월분 관리비 215,000\n11월분 관리비 220,000원 (미납)\n납부할금액 435,000', 435_000, [220_000]],
  [
    '항목\t당월\t미납\t합계\n관리비\t180,000\t190,000\t370,000\n수도료\t35,000\t30,000\t65,000\n합계\t215,000\t220,000\t435,000',
    435_000,
    [220_000],
  ],
  ['당월 요금\t미납 요금\t합계\n전기\t98,700\t65,500\t164,200', 164_200, [65_500]],
])('what a bill asks for again of earlier ones says so: %j', (text, total, unpaid) => {
  expect(unpaidBefore(text, total)).toEqual(unpaid);
});

test('a second reading fills in the same party only', () => {
  const read = (vendorName: string, phone = ''): OcrParsedDocument => ({
    ...emptyDocument(),
    vendorName,
    phone,
  });
  // The first reading never has a phone, so whatever comes back was taken from the second.
  const fill = (second: OcrParsedDocument) => mergeOcrParsedResults(read('대성자재'), second, context).phone;
  // A space within the name doesn't make it another party.
  expect(fill(read('대성 자재', '02-123-4567'))).toBe('02-123-4567');
  // Another firm's phone must not end up beside this party's name, even though the field would
  // otherwise stay empty.
  expect(fill(read('한빛철강', '031-555-7777'))).toBe('');
});
