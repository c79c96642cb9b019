/**
 * Letters among Korean words. The Korean model has none, and takes them for figures and strokes: LED is ㄴ60 to it, and
 * SMPS 51108. The English one takes Korean syllables for letters. So it is believed only where the other finds none.
 */
import type { Box, TextLine, Word } from './tesseract-cells';

export interface Letter {
  text: string;
  /** 0 to 100. Of a letter that is none it is seldom over 95. */
  confidence: number;
  box: Box;
}

const CERTAIN = 96;
/** Where the Korean model has found nothing at all, it may be a crease. */
const CERTAIN_ALONE = 98;
/** Behind a figure stands a unit or an x. There the engine need not be so sure: 24T. */
const BEHIND_FIGURE = 88;
const OF_SIZE = /[\dA-Za-z.*×-]/;

const centreOf = ({ x0, x1, y0, y1 }: Box) => [(x0 + x1) / 2, (y0 + y1) / 2] as const;
function isInside(box: Box, { x0, x1, y0, y1 }: Box): boolean {
  const [x, y] = centreOf(box);
  return x >= x0 && x <= x1 && y >= y0 && y <= y1;
}

const isKorean = ({ text, confidence }: Word) => /[가-힣]/.test(text) && confidence >= 40;

/** A syllable is about as wide as it is high. What is much narrower or wider isn't where the engine says. */
function isWhereItSays({ text, box }: Word): boolean {
  const shape = (box.x1 - box.x0) / (box.y1 - box.y0) / text.length;
  return shape > 0.5 && shape < 1.6;
}

const around = (boxes: readonly Box[]): Box => ({
  x0: Math.min(...boxes.map(({ x0 }) => x0)),
  y0: Math.min(...boxes.map(({ y0 }) => y0)),
  x1: Math.max(...boxes.map(({ x1 }) => x1)),
  y1: Math.max(...boxes.map(({ y1 }) => y1)),
});

/** The pieces of an English word that really are letters and figures. */
function piecesOf(word: readonly Letter[], syllables: readonly Word[]): Word[] {
  const runs: Letter[][] = [[]];
  for (const letter of word) {
    const isSyllable = syllables.some(({ box }) => isInside(letter.box, box));
    if (isSyllable || letter.confidence < BEHIND_FIGURE || !OF_SIZE.test(letter.text)) runs.push([]);
    else runs.at(-1)!.push(letter);
  }
  return runs.flatMap((run) => {
    const text = run.map((letter) => letter.text).join('');
    const confidence = Math.min(...run.map((letter) => letter.confidence));
    if (!/[A-Za-z]/.test(text) || text.length < 2) return [];
    if (confidence < CERTAIN && !/^\d/.test(text)) return [];
    // A V and a v have one shape.
    const asUnit = text.replace(/(?<=\d)[vw]$/, (unit) => unit.toUpperCase());
    return [{ text: asUnit, isApart: true, confidence, box: around(run.map(({ box }) => box)) }];
  });
}

/** A number, a day or a sum of which the English engine is sure, and the Korean one may have lost all. */
const FIGURES = /^\d[\d.,:/-]*\d[.,]?$/;
const IS_READ = 60;
function figuresOf(word: readonly Letter[], syllables: readonly Word[]): Word[] {
  const text = word.map((letter) => letter.text).join('');
  const confidence = Math.min(...word.map((letter) => letter.confidence));
  const isSyllable = word.some((letter) => syllables.some(({ box }) => isInside(letter.box, box)));
  return FIGURES.test(text) && confidence >= CERTAIN && !isSyllable
    ? [{ text, isApart: true, confidence, box: around(word.map(({ box }) => box)) }]
    : [];
}

/** The gap between two words, as a part of a letter's height. */
const SPACE = 0.25;
const distance = (a: Box, b: Box) => Math.max(0, a.x0 - b.x1, b.x0 - a.x1);

/** The piece takes the place of what the Korean model made of it. */
function put(piece: Word, lines: readonly TextLine[]): void {
  const [, middle] = centreOf(piece.box);
  const beside = lines.flatMap((line) =>
    line.words
      .filter(({ box }) => middle >= box.y0 && middle <= box.y1)
      .map(({ box }) => ({ line, gap: distance(box, piece.box) })),
  );
  const line = beside.sort((a, b) => a.gap - b.gap)[0]?.line;
  if (!line) return;
  const misread = line.words.filter((word) => isInside(word.box, piece.box));
  const korean = misread.filter(isKorean);
  if (korean.length && korean.length * 2 >= misread.length) return;
  if (!misread.length && piece.confidence < CERTAIN_ALONE) return;
  if (FIGURES.test(piece.text)) {
    // What the other engine has read stays, and so does a longer word of which this is a part.
    const isPart = line.words.some((word) => isInside(piece.box, word.box) && !isInside(word.box, piece.box));
    const isWider = misread.some(({ text }) => text.length > piece.text.length + 1);
    if (isPart || isWider || misread.some(({ confidence }) => confidence >= IS_READ)) return;
  }
  const words = line.words.filter((word) => isKorean(word) || !misread.includes(word));
  const before = words.findLastIndex(({ box }) => box.x0 <= piece.box.x0);
  const gap = before < 0 ? 0 : distance(words[before]!.box, piece.box);
  const isApart = misread[0]?.isApart || gap > SPACE * (piece.box.y1 - piece.box.y0);
  line.words = words.toSpliced(before + 1, 0, { ...piece, isApart });
}

export function putLetters(lines: readonly TextLine[], english: readonly (readonly Letter[])[]): void {
  const syllables = lines.flatMap(({ words }) =>
    words.filter((word) => isKorean(word) && isWhereItSays(word)),
  );
  for (const word of english)
    for (const piece of [...piecesOf(word, syllables), ...figuresOf(word, syllables)]) put(piece, lines);
}
