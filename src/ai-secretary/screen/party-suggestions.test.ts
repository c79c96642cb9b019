/*
 * Checks which parties an "@" before the caret offers, and what text a chosen name leaves.
 */
import { expect, test } from 'vitest';
import { completeParty, suggestParties } from './party-suggestions';

const PARTIES = ['주식회사 한빛상사', '온누리 SIGN', '미르치과', '한솔'];

test.each([
  ['내일 @', PARTIES],
  ['@ㅎㅂ', ['주식회사 한빛상사']],
  ['견적 @sig', ['온누리 SIGN']],
  ['@한', ['주식회사 한빛상사', '한솔']],
  ['@없는곳', []],
  ['@한 솔', []],
  ['office@한', []],
  ['내일 일정', []],
])('%s suggests %j', (typed, expected) => {
  expect(suggestParties(typed, PARTIES)).toEqual(expected);
});

test('a chosen name takes the place of the "@" and what follows it, whatever it contains', () => {
  expect(completeParty('내일 @ㅎ', '한솔')).toBe('내일 한솔 ');
  // As a plain replacement string, "$1" would turn into the captured blank; the replacer function
  // keeps it literal.
  expect(completeParty('@', '$1 광고')).toBe('$1 광고 ');
});
