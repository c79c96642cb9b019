import { expect, test } from 'vitest';
import { matchesKoreanChosungSearch } from './hangul';

test.each([
  ['가마상사', 'ㄱㅁ', true],
  ['가마상사', '마ㅅ', true],
  ['까치 힣', 'ㄲㅊ ㅎ', true],
  ['LED 간판', ' led ㄱㅍ', true],
  ['가마상사', '', true],
  ['가마상사', '고ㅁ', false],
  ['가마상사', 'ㄱㅅ', false],
  ['가', 'ㄱㄱ', false],
])('%s searched with "%s": %s', (text, query, found) => {
  expect(matchesKoreanChosungSearch(text, query)).toBe(found);
});
