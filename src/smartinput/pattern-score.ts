import { command } from '../core/command';
import { FIRST_SYLLABLE, getCharChosung, isHangulJamoConsonant, isHangulSyllable } from '../core/hangul';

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

function matchCharSmart(target: string, typed: string, isLast: boolean): boolean {
  if (target === typed) return true;
  if (isHangulJamoConsonant(typed)) return getCharChosung(target) === typed;
  // The last syllable may still get its final: 소 is also the start of 송.
  return isLast && isHangulSyllable(target) && withFinal(target, 0) === typed;
}

/** Where the query first matches the target character by character, or -1. */
function findSmartSeqMatch(target: string, query: string): number {
  if (!query) return -1;
  const last = query.length - 1;
  for (let start = 0; start + last < target.length; start++) {
    let at = 0;
    while (at <= last && matchCharSmart(target.charAt(start + at), query.charAt(at), at === last)) at++;
    if (at > last) return start;
  }
  return -1;
}

/** Initials in order, with gaps: ㄷㅇㅎ for 동쪽아트홀. */
function matchPureChosungSubseq(target: string, query: string): boolean {
  if (query.length < 2 || ![...query].every(isHangulJamoConsonant)) return false;
  let found = 0;
  for (const character of target) {
    if (getCharChosung(character) === query[found]) found++;
  }
  return found === query.length;
}

function scoreToken(name: string, token: string, context: string): number {
  const run = findSmartSeqMatch(name, token);
  if (run >= 0) {
    const [atStart, later] = [...token].some(isHangulSyllable) ? [330, 250] : [285, 220];
    return run === 0 ? atStart : later;
  }
  const halfTyped = decomposeLastSyllableForIme(token);
  const halfTypedRun = findSmartSeqMatch(name, halfTyped);
  if (halfTypedRun >= 0) return halfTypedRun === 0 ? 305 : 235;
  if (matchPureChosungSubseq(name, token)) return 185;
  if (!context) return 0;

  const contextRun = findSmartSeqMatch(context + name, token);
  if (contextRun >= 0) return contextRun === 0 ? 210 : 175;
  return findSmartSeqMatch(context + name, halfTyped) >= 0 ? 195 : 0;
}

const compact = (text: string) => text.replace(/\s+/g, '').toLowerCase();

/**
 * How well a query matches a name: 0 for not at all, up to 340. Initial consonants and a syllable that is
 * still being composed match too. The context (an item's usual client, say) is tried in front of the name.
 */
export const scoreSmartKoreanPattern = command(
  'scoreSmartKoreanPattern',
  (name: string, query: string, context = ''): number => {
    const typed = query.trim().toLowerCase();
    if (!typed) return 1;
    const target = compact(name);
    if (!target) return 0;

    const tokens = typed.split(/\s+/);
    if (tokens.length === 1) return scoreToken(target, typed, compact(context));
    const whole = compact(context) + target;
    const scores = tokens.map((token) => scoreToken(whole, token, ''));
    if (scores.includes(0)) return 0;
    const mean = scores.reduce((sum, score) => sum + score) / scores.length;
    return Math.min(340, Math.round(mean) + 25);
  },
);
