/** Words that were typed without a space between them: 내일두시하늘카페실측잡아줘. */
import { findDays } from '../../korean/days';
import { findParties } from '../../korean/names/parties';
import { readText } from '../../korean/read';
import type { Span } from '../../korean/span';
import { findTimes } from '../../korean/times';
import { isProductWord, isSupply } from '../../korean/trade-words';
import { findVerbs } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { type Sense, senseOf } from './facts';

const JOINED = /[가-힣\d:.,]{5,40}/g;
const LONGEST_PIECE = 12;
const LONGEST_NAME = 7;

/** A question is an order to tell something. */
type Kind = 'party' | 'order' | 'day' | 'thing' | 'other';
type Piece = readonly [text: string, kind: Kind];

/** Words that no reader knows by themselves, but that stand in what is dictated. */
const OTHERS = new RegExp(
  `^(?:전화|주소|번호|연락처|전화번호|${wordsFor('labour', 'wage')}|나머지는?|돈은|(?:에|으로)?(?:해주|하|계약하)기로했(?:고|어|는데))$`,
);

const isOfProgram = (sense: Sense | undefined) =>
  sense === 'paper' || sense === 'book' || sense === 'calendar' || sense === 'debt';

/** What all of the piece is; nothing when a letter of it is left over. */
function kindOf(piece: string, today: string, parties: readonly string[]): Kind | undefined {
  const isWhole = ({ start, end }: Span) => start === 0 && end === piece.length;
  if (findParties(piece, parties).some((party) => party.isCertain && isWhole(party))) return 'party';
  if (findDays(piece, { today }).some(isWhole)) return 'day';
  const verb = findVerbs(piece).find(isWhole);
  if (verb) return verb.mood === 'order' ? 'order' : 'other';
  const sense = senseOf(piece);
  if (sense === 'question') return 'order';
  // 원장열어줘
  if (isOfProgram(sense)) return 'thing';
  const isOther =
    (sense !== undefined && sense !== 'order') ||
    isProductWord(piece) ||
    isSupply(piece) ||
    OTHERS.test(piece) ||
    findTimes(piece).some(isWhole) ||
    readText(piece).some(isWhole);
  return isOther ? 'other' : undefined;
}

/** The longest pieces first that leave nothing over. */
function split(word: string, today: string, parties: readonly string[]): readonly Piece[] | undefined {
  const from: (readonly Piece[] | undefined)[] = [];
  from[word.length] = [];
  for (let start = word.length - 1; start >= 0; start--)
    for (let end = Math.min(word.length, start + LONGEST_PIECE); end > start && !from[start]; end--) {
      const piece = word.slice(start, end);
      const kind = from[end] && kindOf(piece, today, parties);
      // 낼, but no other single letter
      if (kind && (piece.length > 1 || kind === 'day')) from[start] = [[piece, kind], ...from[end]!];
    }
  return from[0];
}

/** 두리치킨간판백팔십만원받았어: somebody whom the books don't know, before a sum and what became of it. */
function splitBehindName(word: string, today: string, parties: readonly string[]): string | undefined {
  for (let length = 2; length <= LONGEST_NAME; length++) {
    const pieces = split(word.slice(length), today, parties)?.map(([piece]) => piece) ?? [];
    const hasSum = pieces.some((piece) => readText(piece).some(({ kind }) => kind === 'amount'));
    if (hasSum && findVerbs(pieces.at(-1)!)[0] && /^[가-힣]+$/.test(word.slice(0, length)))
      return [word.slice(0, length), ...pieces].join(' ');
  }
  return undefined;
}

/** A word that could be somebody's name stays one. */
export const withSpaces = (text: string, today: string, parties: readonly string[]): string =>
  text.replace(JOINED, (word) => {
    const pieces = split(word, today, parties);
    if (!pieces) return splitBehindName(word, today, parties) ?? word;
    const has = (wanted: Kind) => pieces.some(([, kind]) => kind === wanted);
    const isSentence = pieces.length > 1 && (has('party') || ((has('day') || has('thing')) && has('order')));
    return isSentence ? pieces.map(([piece]) => piece).join(' ') : word;
  });
