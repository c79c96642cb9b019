/*
 * Checks how scores become text and how a page on its head is told, on tiny inputs. The symbols
 * for `decode` come from `symbolsOf`, so both must agree on which index means no letter.
 */
import { expect, test } from 'vitest';
import type { OcrTextBox } from '../reading/table-text';
import { decode, isUpsideDown, symbolsOf } from './paddle-text';

test.each([
  ['a letter that spans two positions is one', 'aa-b', 0, 'ab'],
  ['the same letter twice, with nothing between', 'a-a', 0, 'aa'],
  ['a faint blank keeps two words apart', 'a-b', 0.01, 'a b'],
  ['a trace of a blank is none', 'a-b', 0.0005, 'ab'],
])('%s', (_, positions, blank, text) => {
  const symbols = symbolsOf(['a', 'b'], 4);
  // A dash turns into the empty symbol at index 0, so 0.9 there says no letter. The blank gets the
  // same score at each position.
  const scores = [...positions].flatMap((letter) =>
    symbols.map((symbol) => (symbol === letter.replace('-', '') ? 0.9 : symbol === ' ' ? blank : 0)),
  );
  expect(decode(Float32Array.from(scores), positions.length, symbols)).toEqual({
    text,
    mean: expect.closeTo(0.9),
  });
});

test('a dictionary of another model is refused', () => {
  // Two letters give at most four symbols: nine can't be filled, and two would cut off a letter.
  expect(() => symbolsOf(['a', 'b'], 9)).toThrow();
  expect(() => symbolsOf(['a', 'b'], 2)).toThrow();
});

test.each([
  ['its title low and its foot high', 700, 200, true],
  ['its title low and its foot in the middle', 700, 500, false],
  ['its title on top', 100, 900, false],
])('a page with %s', (_, title, foot, expected) => {
  const at = (text: string, top: number): OcrTextBox => ({ text, mean: 1, box: [[0, top]] });
  expect(isUpsideDown([at('거 래 명 세 표', title), at('인수자 :', foot)], 1000)).toBe(expected);
});
