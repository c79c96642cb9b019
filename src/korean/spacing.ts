/** Words that were typed without a space between them: 잔금다들어왔어, 금욜에준대, 계약금30. */
import { findDays } from './days';
import { findAmounts } from './money/amounts';
import { NUMERAL } from './money/numerals';
import { withoutLegalForm } from './names/parties';
import type { Span } from './span';
import { findTimes } from './times';
import { isAct, isProductWord } from './trade-words';
import { withoutFigures } from './usage/features';
import { likelyApart, likelyNameFirst } from './usage/usage';
import { findVerbs, isPredicate } from './verbs';
import { isWordFor } from './vocabulary';

const JOINED = /[가-힣\d][가-힣\d.,:/]+/g;
const SURE = 0.9;
/** Nobody's name is as long: there are spaces missing. */
const LONG = 12;
const LIKELY = 0.6;
/** What stands farther behind a word says nothing of it. */
const NEAR = 200;
/** 보험료십이|만사천원 is one number, but 도배일|이십만원 is work and its price. */
const DIGIT = '[일이삼사오육칠팔구]';
const IN_NUMBER = new RegExp(`(?:${NUMERAL}|[만억])$`);
const GOES_ON = new RegExp(`^(?:${NUMERAL}|[만억])+(?:원|$)`);
const BETWEEN_DIGITS = new RegExp(`${DIGIT}\\|${DIGIT}`);
function isInNumber(word: string, at: number): boolean {
  const [before, behind] = [word.slice(0, at), word.slice(at)];
  // 1,50,000원, 12만우너
  if ((/\d[.,]?$/.test(before) && /^\d/.test(behind)) || behind.startsWith('우너')) return true;
  return (
    IN_NUMBER.test(before) && GOES_ON.test(behind) && !BETWEEN_DIGITS.test(`${before.at(-1)}|${behind[0]}`)
  );
}
const IS_PARTICLE = /^[은는이가을를에의도데]$/;
/** 금욜에, 10일날, 말일까지 */
const BEHIND_DAY = /^(?:에|은|는|이|날|까지|부터|으?로)?$/;
/** 점검비는 names what the 점검 costs. */
const IS_FEE = /^비[은는이가]?$/;
const isNoun = isWordFor('deposit', 'rest', 'stage', 'receive', 'pay', 'labour', 'wage', 'thing', 'office');

const isVerbal = (piece: string) => isPredicate(piece) || findVerbs(piece)[0]?.start === 0;
/** 준대, 금욜에, 오전에, 30만, 계약금: what is no such piece may be the half of a name. */
function isUnderstood(piece: string, today: string): boolean {
  const spans = [...findDays(piece, { today }), ...findTimes(piece), ...findAmounts(piece)];
  return (
    isNoun(piece) ||
    isProductWord(piece) ||
    isVerbal(piece) ||
    spans.some(({ start, end }) => !start && BEHIND_DAY.test(piece.slice(end)))
  );
}

/** Half of all people write 하기로했어 so, and 화욜로해, 어제날짜로, 까치아니네. */
const OFTEN_JOINED = new RegExp(
  [
    '(?<=[가-힣]기로)(?=[했한함])',
    String.raw`(?<=(?:[요욜]일?|날짜|\d일?|만원?)으?로)(?=해(?![가-힣]*[서외])|바[꾸꿈꿔꿨]|옮|미[루룸뤄뤘]|변경)`,
    '(?<=어제|오늘)(?=날짜)',
    '(?<=오전|오후)(?=[거꺼])',
    '(?<=[한산준간온])(?=거(?:임|야|다|네|였))',
    '(?<=[가-힣]{2})(?=아니(?:[고라네야다]|었))',
  ].join('|'),
  'g',
);

/** The text with the spaces that nearly everybody would have typed, but for those within a known name. */
export function withSpaces(text: string, today: string, names: readonly string[]): string {
  const joined = withoutFigures(text).replace(/\s/g, '');
  let [from, read] = [0, 0];
  const spaced = text.replace(JOINED, (word, start: number) => {
    from += text.slice(read, start).replace(/\s/g, '').length;
    read = start;
    // 대성현장 is the site of 대성건설, and 건설현장 of nobody.
    const owner = /^(.{2,})현장$/.exec(word)?.[1];
    if (owner && names.some((name) => withoutLegalForm(name).trimStart().startsWith(owner)))
      return `${owner} 현장`;
    const sure = word.length > LONG ? LIKELY : SURE;
    const isApart = (at: number) => likelyApart(joined, from + at) > sure;
    const places = Array.from({ length: word.length - 1 }, (_, at) => at + 1)
      .filter((at) => isApart(at) && !isInNumber(word, at))
      // 메뉴판도 | 하나
      .filter((at, index, all) => {
        const piece = word.slice(at, all[index + 1]);
        return !IS_PARTICLE.test(piece) && !IS_FEE.test(piece);
      });
    if (!places[0]) return word;
    const isWhole = ({ start, end }: Span) => !start && end === word.length;
    // 을지로조명 is somebody's name, whatever its half means.
    const known = names.filter((name) => word.includes(name));
    // As if it stood first: a name behind [이실장] [오후 2:10] is one, too.
    const isName = !known[0] && likelyNameFirst(text.slice(start, start + NEAR)) > SURE;
    if (
      isName ||
      isNoun(word) ||
      isAct(word) ||
      isProductWord(word) ||
      [...findVerbs(word), ...findDays(word, { today })].some(isWhole)
    )
      return word;
    const pieces = [0, ...places].map((at, index) => word.slice(at, places[index]));
    return pieces.reduce((said, piece) => {
      const last = said.split(' ').at(-1)!;
      const isInName = known.some(
        (name) => (last + piece).includes(name) && !last.includes(name) && !piece.includes(name),
      );
      const isKnown = /^\d/.test(piece)
        ? // 하늘카페50만원, but neither 김영희2 nor 34나5678
          isNoun(last) || (/\D/.test(piece) && isUnderstood(piece, today))
        : [last, piece].some((one) => one.length === 1)
          ? // 다보냈다, but 매출액
            [last, piece].some(isVerbal)
          : [last, piece].some((one) => known.includes(one) || isUnderstood(one, today));
      return said + (isKnown && !isInName ? ' ' : '') + piece;
    });
  });
  return spaced.replace(OFTEN_JOINED, ' ');
}

/**
 * Words that were taken from a text with its spaces put in, as they were typed: those spaces help to understand, and are never saved. Of
 * several texts, what stands first in them holds.
 */
export function asTyped(words: string, typed: string): string {
  const text = typed.replace(/\s+/g, ' ');
  return words.replace(/\S+(?: \S+)+/g, (phrase) =>
    phrase.split(' ').reduce((said, word) => {
      const last = said.slice(said.lastIndexOf(' ') + 1);
      const [joined, apart] = [`${last}${word}`, `${last} ${word}`].map((form) => text.indexOf(form));
      const isJoined = joined! >= 0 && (apart! < 0 || joined! < apart!);
      return said + (isJoined ? '' : ' ') + word;
    }),
  );
}
