/*
 * Compares the kind of the first code found in each sample with the kind its row names; an empty
 * kind means none may be found.
 */
import { expect, test } from 'vitest';
import { findCodes } from './codes';

test.each([
  ['phone', '010-1234-5678, 01012345678, 02)123-4567, 1588-1234, +82 10-1234-5678'],
  ['business', '123-45-67890, 사업자번호 1234567890'],
  ['account', '국민은행 123456-78-901234, 농협 3020123456789'],
  ['card', '1234-5678-1234-5678, 카드(1234)'],
  ['approval', '승인번호 12345678'],
  ['password', '현관 비번 1004, 도어락 #2580*'],
  ['colour', 'RAL 9016, 5000K, #ff8800'],
  ['address', '101동 1203호'],
  ['plate', '12가3456'],
  ['name', '천원마트, 5,000원국밥, 만원 김밥집 간판'],
  ['', '간판 만원 식당, 커피 5천원 김밥, 만원 병원비, 현수막 3장 9만원, 2,500,000, 도장 15만원, 600x900'],
])('is a %s number: %s', (code, texts) => {
  // Only a comma with a space parts samples, so 2,500,000 stays whole. The text stands on both
  // sides so that a failure shows its sample.
  for (const text of texts.split(', ')) expect([text, findCodes(text)[0]?.code ?? '']).toEqual([text, code]);
});
