/*
 * Missing spaces are put into typed Korean, while known names and well-typed words stay whole.
 */
import { expect, test } from 'vitest';
import { withSpaces } from './spacing';

test.each([
  ['미소치과 나머지 금욜에준대', '미소치과 나머지 금욜에 준대'],
  ['청운꺼 이달치 다보냈다', '청운꺼 이달치 다 보냈다'],
  ['계약금30 받았어', '계약금 30 받았어'],
  ['돈은담주수욜', '돈은 담주 수욜'],
  [
    '하늘카페간판백오십만원에하기로했고선금오십만원받았어',
    '하늘카페 간판 백오십만원에 하기로 했고 선금 오십만원 받았어',
  ],
  ['보험료십이만사천원', undefined],
  ['보험료 십이만사천원', undefined],
  ['하늘카페 현판 재설치', undefined],
  // What is typed well, and whatever is called so, stays as it is.
  ['하늘카페 입간판 매출액 어때', undefined],
  ['푸른금강펜션이랑 김영희2 통화', undefined],
  ['34나5678 미납', undefined],
  ['푸른금강현장 펜스', '푸른금강 현장 펜스'],
  ['펜션현장 펜스', undefined],
])('%s', (typed, meant = typed) => {
  // An undefined second entry expects the text back unchanged. 푸른금강현장 is split because the known
  // 푸른금강펜션 begins with 푸른금강; no name here begins with 펜션.
  expect(withSpaces(typed, '2027-01-04', ['하늘카페', '푸른금강펜션', '김영희'])).toBe(meant);
});
