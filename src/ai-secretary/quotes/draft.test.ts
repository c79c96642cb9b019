/*
 * Pins down both ways to a draft: cleaning up the structured object a model gives, and finding
 * priced items in its prose. The structured cases cover other key names, prices written as text,
 * and rows that must go. The prose cases feed one reply to each of the two line readers, blocks
 * and single rows.
 */
import { expect, test } from 'vitest';
import { extractQuoteDraftFromAiFallback, normalizeAiQuoteDraft } from './draft';

test("a model's draft gets its defaults, and an item without name and price goes", () => {
  // The lift's amount of 300,000 is split over 2 pieces into 150,000 each. "내일" is no
  // `YYYY-MM-DD`, so the date ends up empty.
  expect(
    normalizeAiQuoteDraft({
      vendorName: ' 하늘카페 ',
      vat_mode: 'EXCLUSIVE',
      date: '내일',
      items: [
        { item: '채널간판', qty: '2', price: '150,000원' },
        { title: '스카이차', amount: 300_000, quantity: 2 },
        { name: '현수막', unitPrice: '5만원' },
        { note: '현장 확인' },
        null,
      ],
    }),
  ).toEqual({
    client: '하늘카페',
    title: '',
    date: '',
    vatMode: 'exclusive',
    memo: '',
    basis: '',
    items: [
      { name: '채널간판', spec: '1식', qty: 2, unitPrice: 150_000, note: '' },
      { name: '스카이차', spec: '1식', qty: 2, unitPrice: 150_000, note: '' },
      { name: '현수막', spec: '1식', qty: 1, unitPrice: 50_000, note: '' },
    ],
  });
  const counted = normalizeAiQuoteDraft({
    items: [
      { name: '벽체 도장', qty: '40㎡', unitPrice: 18_000 },
      { name: '네고 금액', unitPrice: -20_000 },
      { name: '합계', unitPrice: 700_000 },
    ],
  });
  // 40 × 18,000 = 720,000; the discount stays negative and the sum row is gone.
  expect(counted!.items.map(({ qty, unitPrice }) => qty * unitPrice)).toEqual([720_000, -20_000]);
  for (const nothing of [null, '견적', { items: [] }, { items: [{}] }])
    expect(normalizeAiQuoteDraft(nothing)).toBeNull();
});

test.each([
  [
    `안녕하세요, 견적 드립니다.
1. 품목: 아크릴 현판 (500x700)
- 수량: 2개
- 단가: 40,000원
2. 품목: 시공비
- 금액: 10만원
※ 부가세 별도`,
    [
      { name: '아크릴 현판', spec: '500x700', qty: 2, unitPrice: 40_000 },
      { name: '시공비', spec: '1식', qty: 1, unitPrice: 100_000 },
    ],
  ],
  [
    `- LED 채널간판 4m: 1,200,000원
- 돌출간판 2개: 600,000원
- 합계: 1,800,000원`,
    [
      { name: 'LED 채널간판 4m', qty: 1, unitPrice: 1_200_000 },
      { name: '돌출간판', qty: 2, unitPrice: 300_000 },
    ],
  ],
])('items are found in prose', (reply, items) => {
  // In the second reply 600,000 for 2 pieces gives 300,000 each, while "4m" is no count and stays
  // in the name.
  const draft = extractQuoteDraftFromAiFallback('하늘카페 견적서 써줘', reply, '', ['하늘카페']);
  expect(draft).toMatchObject({ client: '하늘카페', items });
});

test('prose without prices is no draft', () => {
  expect(extractQuoteDraftFromAiFallback('견적 어때?', '규격을 알려 주세요.', '', [])).toBeNull();
});
