import { holdsWords } from './text';

const INITIALS = 'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ';
export const FIRST_SYLLABLE = 0xac00;
const SYLLABLES_PER_INITIAL = 21 * 28;

export const isHangulSyllable = (character: string) => character >= '가' && character <= '힣';
export const isHangulJamoConsonant = (character: string) => character >= 'ㄱ' && character <= 'ㅎ';

/** A syllable's initial consonant; any other character as it is. */
export const getCharChosung = (character: string) =>
  isHangulSyllable(character)
    ? INITIALS.charAt(Math.floor((character.charCodeAt(0) - FIRST_SYLLABLE) / SYLLABLES_PER_INITIAL))
    : character;

export const endsInConsonant = (word: string) => (word.charCodeAt(word.length - 1) - FIRST_SYLLABLE) % 28 > 0;

/** A template can't know which word comes before "을(를)". */
export const withObjectParticles = (text: string) =>
  text.replace(/([가-힣])을\(를\)/g, (_, last) => last + (endsInConsonant(last) ? '을' : '를'));

/** Behind a figure, as it is read aloud: "12-30으로" and "12-31로". */
export const withToParticle = (text: string) => text + (/[036]$/.test(text) ? '으로' : '로');

/** The text with each Hangul syllable replaced by its initial consonant: "가마 A" gives "ㄱㅁ A". */
export const getKoreanChosung = (text: string) => text.replace(/[가-힣]/g, getCharChosung);

/**
 * Whether the text contains the query, ignoring case. A bare consonant in the query stands for any syllable
 * that starts with it, so "ㄱㅁ" and the half-typed "가ㅁ" both find "가마상사".
 */
export function matchesKoreanChosungSearch(text: string, query: string): boolean {
  const haystack = text.toLowerCase();
  const needle = query.trim().toLowerCase();
  if (holdsWords(haystack, needle)) return true;
  if (!/[ㄱ-ㅎ]/.test(needle)) return false;
  const initials = getKoreanChosung(haystack);
  const wanted = needle.split('');
  for (let start = 0; start + wanted.length <= haystack.length; start++) {
    if (wanted.every((char, i) => char === haystack[start + i] || char === initials[start + i])) return true;
  }
  return false;
}
