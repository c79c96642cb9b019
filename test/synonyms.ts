/** The same text in other words, by the synonyms of the vocabulary. */
import { SYNONYMS } from '../src/korean/vocabulary';

/**
 * Where the word ends: before a particle, or before 했 and 함. The 취소 of "취소표 안내판" is another word, as is the 현금 of
 * "현금 영수증".
 */
const END =
  '(?! 영수증)(?=(?<=[았했])[가-힣]|[은는이가을를도만]?(?![가-힣])|(?:[함됨했됐완해된한]|하[고기는])(?!\\S*[판막너]))';
const plain = (word: string) => word.replace(/\(\?!.*/, '');
const GROUPS = SYNONYMS.map((words) => words.filter((word) => /^[가-힣A-Z]+$/.test(plain(word)))).filter(
  ([, other]) => other,
);
const WORDS = GROUPS.flatMap((words) =>
  words.map((word, at) => ({
    said: new RegExp(`(?<![가-힣A-Za-z\\d])${word}${END}`, 'g'),
    others: [...words.slice(at + 1), ...words.slice(0, at)].map(plain),
  })),
);
/** The most words that may take the place of one. */
export const MOST_OTHERS = Math.max(...GROUPS.map(({ length }) => length)) - 1;

/** The text with the synonyms that stand so many places behind its own words. */
export function reworded(text: string, places: number): string {
  const found = WORDS.filter(({ said }) => text.search(said) >= 0)
    .flatMap(({ said, others }) =>
      Array.from(text.matchAll(said), ({ 0: word, index }) => ({
        word,
        index,
        other: others[places] ?? word,
      })),
    )
    .sort((a, b) => b.index - a.index);
  return found.reduce(
    (rest, { word, index, other }) => rest.slice(0, index) + other + rest.slice(index + word.length),
    text,
  );
}
