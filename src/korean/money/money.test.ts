/*
 * Checks a strict reading of typed money, where 0 stands for anything that isn't a positive sum,
 * and a reading of form fields, where undefined marks what can't be told.
 */
import { expect, test } from 'vitest';
import { parseKoreanMoneyValue, readMoneyField } from './money';

// "1억 2천" ends without 억, so its 2천 counts in 만: 100,000,000 + 2000 × 10,000.
test.each<[unknown, number]>([
  ['5000', 5000],
  ['₩30,000', 30_000],
  ['  ￦ 3만 원 ', 30_000],
  ['3만 5천원', 35_000],
  ['3만5,000', 35_000],
  ['1,200만원정도', 12_000_000],
  ['삼만오천원', 35_000],
  ['1억2천만', 120_000_000],
  ['1억 2천', 120_000_000],
  ['１５０,０００', 150_000],
  ['이억오천만원', 250_000_000],
  ['500억', 50_000_000_000],
  ['만', 10_000],
  ['천이백', 1200],
  ['이십오', 25],
  ['3천500', 3500],
  ['5백3천', 3500],
  ['1.1만', 11_000],
  ['0.5만', 5000],
  ['12.5', 13],
  [2.5, 3],
])('%j is %i won', (typed, won) => {
  expect(parseKoreanMoneyValue(typed)).toBe(won);
});

test.each([
  undefined,
  '',
  '원',
  '일이삼',
  '-5000',
  '-3만',
  '3만개',
  '30,000원 씩',
  '1만2억',
  '1억1억',
  '3만만',
  '3만.',
  -7,
  Number.POSITIVE_INFINITY,
])('%j is no money', (typed) => {
  expect(parseKoreanMoneyValue(typed)).toBe(0);
});

// The minus is split off before the strict parser runs, since that gives 0 for "-2만".
test.each([
  ['50000', 50_000],
  ['약 5만원', 50_000],
  ['30,000 (현금)', 30_000],
  ['-2만', -20_000],
  ['', 0],
  ['0원', 0],
  ['10000+5000', undefined],
  ['30~40만원', undefined],
  ['5만원 부가세 별도', undefined],
  ['현금', undefined],
])('a field for money with "%s" holds %s', (typed, won) => {
  expect(readMoneyField(typed)).toBe(won);
});
