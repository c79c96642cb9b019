/** What is looked at of a text, when the program learns how people write and when it judges by what it has learned. */

import { findVerbs } from '../verbs';
import { meaningsIn, SYNONYMS } from '../vocabulary';

const LONGEST = 5;
/** 계약금(?!액) is 계약금. */
const bare = (word: string) => word.replace(/\(\?.*\)$/, '');
const FIRST_OF = new Map(
  SYNONYMS.flatMap(([first = '', ...others]) =>
    others.map((other) => [bare(other), bare(first)] as const),
  ).filter((pair) => pair.every((word) => /^[가-힣]+$/.test(word))),
);
/** 스카이차 holds 스카이, and stays as it is. */
const SYNONYM = new RegExp(
  [...new Set([...FIRST_OF.keys(), ...FIRST_OF.values()])].sort((a, b) => b.length - a.length).join('|'),
  'g',
);
/** Which sum or day it is says nothing of what was meant, and neither does which of several words for the same. */
const plain = (text: string) =>
  text
    .replace(SYNONYM, (word) => FIRST_OF.get(word) ?? word)
    .replace(/\d{4}-\d\d?-\d\d?/g, '0월 0일')
    .replace(/\d[\d,.]*/g, '0')
    // 4만4천원, 44,000원
    .replace(/0(?:[천백만억]+0?)+|0(?=원)/g, '0만')
    .replace(/[.,!?~^ㅋㅎㅠㅜ]+/g, ' ');

/** Every piece of up to five characters: endings and beginnings of words, with the space that shows them. */
function piecesOf(text: string, longest = LONGEST): string[] {
  const pieces = new Set<string>();
  for (let start = 0; start < text.length; start++)
    for (let end = start + 1; end <= Math.min(text.length, start + longest); end++)
      pieces.add(text.slice(start, end));
  return [...pieces];
}

export const featuresOfText = (text: string): string[] => [
  ...piecesOf(` ${plain(text).trim().replace(/\s+/g, ' ')} `),
  ...[...meaningsIn(text)].map((meaning) => `=${meaning}`),
  ...new Set(findVerbs(text).flatMap(({ verb, mood }) => [`~${mood}`, `~${verb} ${mood}`])),
];

/** Words without the brackets and signs that stand around them, but (주)대성 and 3/18에 as one, and where each stands. */
export const wordsOf = (text: string) =>
  Array.from(
    text.matchAll(/(?:\([가-힣]\)|\d[\d,./:]*(?<=\d)|[^\s.,!?~^ㅋㅎㅠㅜ()/|·:])+/g),
    ({ 0: word, index }) => ({
      word,
      plain: plain(word),
      start: index,
      end: index + word.length,
    }),
  );

/** How the words of a text end, which says something of each of them. */
export const endingsOf = (words: readonly string[]): string[] => [
  ...new Set(words.map((word) => `with${word.slice(-2)}`)),
];

/** Of one word of a text: its own pieces, and what stands around it. `endings` may be what is known of those. */
export function featuresOfWord<Ending = string>(
  words: readonly string[],
  at: number,
  endings: readonly Ending[],
): (string | Ending)[] {
  const near = (distance: number) => words[at + distance] ?? '|';
  const around = [-2, -1, 1, 2].flatMap((distance) => {
    const word = near(distance);
    return [word, `…${word.slice(-1)}`, `…${word.slice(-2)}`, `${word.slice(0, 2)}…`].map(
      (piece) => `${distance}${piece}`,
    );
  });
  return [
    ...piecesOf(`<${words[at]}>`, 4),
    ...around,
    // Names are longer than most words.
    `long${words[at]!.length}`,
    ...endings,
    `at${Math.min(at, 4)}`,
    `left${Math.min(words.length - at, 3)}`,
    `${near(-1).slice(-1)}+${words[at]!.slice(-1)}`,
    `${words[at]!.slice(-1)}+${near(1).slice(0, 1)}`,
  ];
}

/** What a text says besides the words of an entry, whose client and work it may name. */
export const beyond = (text: string, entry: string): string =>
  text
    .split(/\s+/)
    .filter((word) => {
      const name = word.replace(/[.,!?~]+$/, '').replace(/(?<=..)(?:에서|[은는을를이가도의])$/, '');
      return !(/^[가-힣A-Za-z]{2,}$/.test(name) && entry.includes(name));
    })
    .join(' ');

const INSIDE = 4;
/** What stands around the place between two characters of a text without its spaces. */
export function featuresOfGap(joined: string, at: number): string[] {
  const before = Array.from({ length: INSIDE }, (_, i) => joined.slice(Math.max(0, at - i - 1), at));
  const behind = Array.from({ length: INSIDE }, (_, i) => joined.slice(at, at + i + 1));
  const pairs = before.flatMap((left, i) =>
    behind.flatMap((right, j) => (i + j < INSIDE ? `${left}|${right}` : [])),
  );
  return [...before.map((left) => `${left}|`), ...behind.map((right) => `|${right}`), ...pairs];
}
/** Which number it is doesn't matter for that. */
export const withoutFigures = (text: string) => text.replace(/\d/g, '0');
