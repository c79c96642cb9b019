import { command } from '../core/command';
import {
  FIRST_SYLLABLE,
  getCharChosung,
  isHangulJamoConsonant,
  isHangulSyllable,
} from '../core/values/hangul';
import { compactName } from '../core/values/text';

/** A syllable's final consonants in Unicode order; index 0 is none. */
const FINALS = ' ㄱㄲㄳㄴㄵㄶㄷㄹㄺㄻㄼㄽㄾㄿㅀㅁㅂㅄㅅㅆㅇㅈㅊㅋㅌㅍㅎ';
/** When a vowel follows a cluster, its first consonant stays and its second starts the next syllable. */
const JONG_SPLIT: Record<string, string> = {
  ㄳ: 'ㄱㅅ',
  ㄵ: 'ㄴㅈ',
  ㄶ: 'ㄴㅎ',
  ㄺ: 'ㄹㄱ',
  ㄻ: 'ㄹㅁ',
  ㄼ: 'ㄹㅂ',
  ㄽ: 'ㄹㅅ',
  ㄾ: 'ㄹㅌ',
  ㄿ: 'ㄹㅍ',
  ㅀ: 'ㄹㅎ',
  ㅄ: 'ㅂㅅ',
};

const finalIndex = (syllable: string) => (syllable.charCodeAt(0) - FIRST_SYLLABLE) % FINALS.length;
const withFinal = (syllable: string, index: number) =>
  String.fromCharCode(syllable.charCodeAt(0) - finalIndex(syllable) + index);

/** On the way to 소원 the input method shows 송: this gives 소ㅇ. Empty when the query can't be half typed. */
function decomposeLastSyllableForIme(query: string): string {
  const last = query.slice(-1);
  if (!isHangulSyllable(last) || finalIndex(last) === 0) return '';
  const final = FINALS.charAt(finalIndex(last));
  const split = JONG_SPLIT[final] ?? ` ${final}`;
  return query.slice(0, -1) + withFinal(last, FINALS.indexOf(split.charAt(0))) + split.charAt(1);
}

const syllableAt = (offset: number) => String.fromCharCode(FIRST_SYLLABLE + offset);

/** The syllables that start with each consonant, as a range of a character class. */
const SYLLABLES_OF = new Map(
  Array.from({ length: 19 }, (_, initial) => {
    const first = syllableAt(initial * 588);
    return [getCharChosung(first), `${first}-${syllableAt(initial * 588 + 587)}`];
  }),
);

function characterPattern(typed: string, isLast: boolean): string {
  if (isHangulJamoConsonant(typed)) return `[${typed}${SYLLABLES_OF.get(typed) ?? ''}]`;
  // The last syllable may still get its final: 소 is also the start of 송.
  if (isLast && isHangulSyllable(typed) && finalIndex(typed) === 0)
    return `[${typed}-${withFinal(typed, FINALS.length - 1)}]`;
  return typed.replace(/[\\^$.*+?()[\]{}|]/, '\\$&');
}

const NEVER = '(?!)';
const patternOf = (query: string, gap = '') =>
  [...query].map((typed, at, all) => characterPattern(typed, at === all.length - 1)).join(gap) || NEVER;

/** Takes a name, and the name with its context in front; both `compact`. */
type Scorer = (name: string, whole: string) => number;

function tokenScorer(token: string): Scorer {
  const characters = [...token];
  const run = new RegExp(patternOf(token));
  const halfTyped = new RegExp(patternOf(decomposeLastSyllableForIme(token)));
  // Initials in order, with gaps: ㄷㅇㅎ for 동쪽아트홀.
  const isInitials = characters.length > 1 && characters.every(isHangulJamoConsonant);
  const initials = new RegExp(isInitials ? patternOf(token, '.*?') : NEVER);
  const any = new RegExp([run, halfTyped, initials].map(({ source }) => source).join('|'));
  const [atStart, later] = characters.some(isHangulSyllable) ? [330, 250] : [285, 220];
  return (name, whole) => {
    if (!any.test(whole)) return 0;
    const runAt = name.search(run);
    if (runAt >= 0) return runAt === 0 ? atStart : later;
    const halfTypedAt = name.search(halfTyped);
    if (halfTypedAt >= 0) return halfTypedAt === 0 ? 305 : 235;
    if (initials.test(name)) return 185;
    const contextAt = whole.search(run);
    if (contextAt >= 0) return contextAt === 0 ? 210 : 175;
    return halfTyped.test(whole) ? 195 : 0;
  };
}

/** Compiles a query once, for lists that score thousands of names at a keystroke. */
export function patternScorer(query: string): Scorer {
  const typed = query.trim().toLowerCase();
  if (!typed) return () => 1;
  const scorers = typed.split(/\s+/).map(tokenScorer);
  if (scorers.length === 1) return scorers[0]!;
  return (_name, whole) => {
    let sum = 0;
    for (const scorer of scorers) {
      const score = scorer(whole, whole);
      if (!score) return 0;
      sum += score;
    }
    return Math.min(340, Math.round(sum / scorers.length) + 25);
  };
}

/**
 * How well a query matches a name: 0 for not at all, up to 340. Initial consonants and a syllable that is
 * still being composed match too. The context (an item's usual client, say) is tried in front of the name.
 */
export const scoreSmartKoreanPattern = command(
  'scoreSmartKoreanPattern',
  (name: string, query: string, context = ''): number => {
    const target = compactName(name);
    return patternScorer(query)(target, target && compactName(context) + target);
  },
);
