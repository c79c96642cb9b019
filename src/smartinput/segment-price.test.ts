/*
 * Pins down which Korean money phrase in a text is read as its price, in three tables: totals,
 * prices for a piece, and texts that must yield none.
 */
import { expect, test } from 'vitest';
import { extractPriceFromSegment } from './segment-price';

test.each([
  ['현수막_3만원', 30_000, '현수막'],
  ['5000원', 5000, ''],
  ['배너 ₩30,000 급함', 30_000, '배너 급함'],
  ['2백원', 200, ''],
  ['3만500', 30_500, ''],
  ['3만원정도', 30_000, ''],
  ['500억', 50_000_000_000, ''],
  ['1억 2,000만원', 120_000_000, ''],
  ['평당 삼만원', 30_000, '평당'],
  ['간판 만원', 10_000, '간판'],
  ['3만원/4만원', 40_000, '3만원/'],
  ['3만원,4만원', 40_000, '3만원,'],
  ['3만원 50,000원', 30_000, '50,000원'],
  ['600*900 5만원', 50_000, '600*900'],
  ['(3만원)', 30_000, '( )'],
  // No part of an amount is taken for the whole, and no neighbour for a part of it.
  ['간판 1,200만원', 12_000_000, '간판'],
  ['간판 3백만원', 3_000_000, '간판'],
  ['1천만원', 10_000_000, ''],
  ['1천 5백만원', 15_000_000, ''],
  ['2천500만원', 25_000_000, ''],
  ['1,500천원', 1_500_000, ''],
  ['3만 5,000원', 35_000, ''],
  ['현수막 삼만 오천원', 35_000, '현수막'],
  ['명함 3만 200장', 30_000, '명함 200장'],
  ['현수막 3만 600 x 900', 30_000, '현수막 600 x 900'],
])('"%s" costs %i and leaves "%s"', (text, amount, remainText) => {
  // toEqual compares the leftover text too: "3만원/4만원" gives the second price and leaves "3만원/",
  // while "3만원 50,000원" gives the first.
  expect(extractPriceFromSegment(text)).toEqual({ amount, remainText, isUnitPrice: false });
});

test.each([
  ['개당 3천원', 3000],
  ['평당3만원', 30_000],
  ['오십만원씩', 500_000],
  ['장당 1,500원', 1500],
])('"%s" is %i a piece', (text, amount) => {
  expect(extractPriceFromSegment(text)).toEqual({ amount, remainText: '', isUnitPrice: true });
});

// Near misses of the accepted cases mark the limits: 500억 is a price and 501억 isn't, 3만500 is and
// 3만50 isn't.
test.each([
  ' ',
  '5000',
  '99원',
  '501억',
  '2백',
  '3만50',
  '3만0500',
  '5만원x2',
  '1,200,000x2',
  '천오백원',
  '오천오백원',
  '1억2천만원',
  '1억 2천만원',
  '1억 2천 5백만원',
  '1억 2천 500만원',
  '2,3만원',
  '30,000원정도',
])('"%s" has no price', (text) => {
  expect(extractPriceFromSegment(text)).toBeUndefined();
});
