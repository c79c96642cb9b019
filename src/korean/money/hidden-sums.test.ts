/*
 * Pins how sums are masked as ***원 and how a masked text, edited or not, gets its sums back. The
 * tables mask a text with `hideSums`, then hand the result to `restoreSums` along with the
 * original, which is the only source of the hidden figures. `withoutSums` is tried apart, as it
 * leaves no mask behind.
 */
import { expect, test } from 'vitest';
import { hideSums, restoreSums, withoutSums } from './hidden-sums';

test.each([
  ['간판 교체 350만원', '간판 교체 ***원'],
  ['잔금 120만 받기', '잔금 ***원 받기'],
  ['잔금 120 받기, 선금 1,200,000', '잔금 ***원 받기, 선금 ***원'],
  ['예산 300~400만원', '예산 ***원'],
  ['하늘카페 현수막 2개 개당 3만5천원', '하늘카페 현수막 2개 개당 ***원'],
  ['채널간판 3500000 (VAT 별도)', '채널간판 ***원 (VAT 별도)'],
  ['₩850,000 입금', '***원 입금'],
  ['오십만원 받음', '***원 받음'],
  ['마진 30% 확보, 자재 50만원', '***원 확보, 자재 ***원'],
])('"%s" is shown as "%s"', (text, shown) => {
  expect(hideSums(text)).toBe(shown);
  expect(restoreSums(text, shown)).toEqual({ text, lost: [] });
});

test.each([
  '전면 4500x900 1식, 현관 비번 1004',
  '010-1234-5678 전화 후 방문, 잔금 3건 확인',
  '101동 1203호 3층 14:30 도착',
  '2026년 12월 24일 천원마트 간판, LED 5000K 350W',
  '가로 4200 세로 900, 갈바 1.2T 3장',
  '잔금 12월 3일에 받기',
  '시안 축소 50%, 습도 30%',
])('"%s" tells no money', (text) => {
  expect(hideSums(text)).toBe(text);
});

// In the third row the edited text matches the masked one up to the second line, so one sum is
// kept from the front and one from the end, and 50만원 between them is lost. In the last row the
// second mask has no sum left and becomes empty.
test.each([
  ['간판 교체 350만원', '간판 교체 ***원 완료', '간판 교체 350만원 완료', []],
  ['간판 교체 350만원', '간판 재시공', '간판 재시공', ['350만원']],
  ['선금 100만\n자재 50만원\n잔금 200만', '선금 ***원\n잔금 ***원', '선금 100만\n잔금 200만', ['50만원']],
  ['선금 100만\n잔금 200만', '잔금 ***원', '잔금 200만', ['100만']],
  ['간판 350만원', '간판 ***원 ***원', '간판 350만원 ', []],
])('"%s", edited as "%s", keeps its sums', (original, edited, text, lost) => {
  const restored = restoreSums(original, edited);
  expect([restored.text, restored.lost.map(({ sum }) => sum)]).toEqual([text, lost]);
});

test('a paper names the work without its price', () => {
  expect(withoutSums('라임아울렛 채널문자 357만원 시공')).toBe('라임아울렛 채널문자 시공');
  expect(withoutSums('하늘카페 / 메뉴판, 시트 / 합계 220,000원')).toBe('하늘카페 / 메뉴판, 시트');
  expect(withoutSums('하늘카페 어닝 교체 95만원 계약금 30만원')).toBe('하늘카페 어닝 교체');
  expect(withoutSums('하늘카페 인테리어 95만원 계약금 30만원, 중도금 40만원 잔금 25만원 (야간)')).toBe(
    '하늘카페 인테리어 (야간)',
  );
  expect(withoutSums('하늘카페 방수 95만원 선급금 30% 1차 기성 40% 잔금 30%')).toBe('하늘카페 방수');
});
