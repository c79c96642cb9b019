/*
 * Runs the initial-consonant search and both particle helpers over Korean samples.
 */
import { expect, test } from 'vitest';
import { matchesKoreanChosungSearch, withObjectParticles, withToParticle } from './hangul';

// A space typed in the query may be missing from the text, but not the reverse: "장판" doesn't find
// "현장 판넬".
test.each([
  ['가마상사', 'ㄱㅁ', true],
  ['가마상사', '마ㅅ', true],
  ['까치 힣', 'ㄲㅊ ㅎ', true],
  ['LED 간판', ' led ㄱㅍ', true],
  ['가마상사', '', true],
  ['하늘카페 메뉴보드교체', '메뉴보드 교체', true],
  ['현장 판넬', '장판', false],
  ['가마상사', '고ㅁ', false],
  ['가마상사', 'ㄱㅅ', false],
  ['가', 'ㄱㄱ', false],
])('%s searched with "%s": %s', (text, query, found) => {
  expect(matchesKoreanChosungSearch(text, query)).toBe(found);
});

test('an object particle fits the word before it', () => {
  expect(withObjectParticles('7월 거래명세서을(를), 8월 원장을(를)')).toBe('7월 거래명세서를, 8월 원장을');
});

test('a particle fits the figure before it', () => {
  // Figures ending in 0, 3 or 6 take 으로; the closing bracket in the last sample gives 로.
  const days = ['2026-12-30', '12-13', '12-26', '12-31', '12-08', '12-30 (수요일)'];
  expect(days.map(withToParticle).join()).toBe(
    '2026-12-30으로,12-13으로,12-26으로,12-31로,12-08로,12-30 (수요일)로',
  );
});
