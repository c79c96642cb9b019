/** Numbers as Koreans write them: 1,200, 35만5천, 3천500, 이천칠백 삼십오만. */
import { WORD_END } from '../text';
import { COUNTER } from '../units';

export interface Numeral {
  start: number;
  end: number;
  value: number;
  /** The largest of 십, 백, 천, 만 and 억 in it; 1 without any. */
  unit: number;
  /** With commas between the thousands. */
  isGrouped: boolean;
  /** Without any figure: 삼만오천. */
  isSpelled: boolean;
}

const DIGITS = '영일이삼사오육칠팔구';
const UNITS = new Map(Object.entries({ 십: 10, 백: 100, 천: 1000, 만: 10_000, 억: 100_000_000 }));

/** 한 달, 두시, 세 장 */
const COUNTING_WORDS =
  '한 두 세 네 다섯 여섯 일곱 여덟 아홉 열 열한 열두 열세 열네 열다섯 열여섯 열일곱 열여덟 열아홉 스무'.split(
    ' ',
  );
export const COUNT = COUNTING_WORDS.toReversed().join('|');
/** A sum as a part of a pattern: 3만 5천원, 4만4천, 35,000. */
export const SUM = String.raw`\d[\d,.]*(?:\s?[십백천만억](?:\s?\d[\d,.]*(?=\s?[십백천만억원]))?)*\s?원?`;
/** A letter of a number below 10,000. */
export const NUMERAL = `[${DIGITS.slice(1)}십백천]`;

/** A recogniser leaves a space before a comma: 367 ,400. */
const FIGURES = String.raw`\d{1,3}(?:\s?,\d{3})+(?!,?\d)(?:\.\d+)?|\d+(?:\.\d+)?`;
/** A spelled digit is one only in front of its unit or of 원: the 이 of "5만이상" is none. */
const NUMBER = `(?:${FIGURES}|[${DIGITS}륙](?=[십백천만억원]))`;
/** The second 만 of "30만만 받음" means only. */
const SCALE = '(?:[십백천억]|(?<!만)만)';
const PART = `(?:${NUMBER}(?:${SCALE}${NUMBER}?)*|(?:${SCALE}${NUMBER}?)+)`;
const PARTS = new RegExp(
  String.raw`(?:(?<![\d.]|\d\s?,)(?=\d)|(?<![가-힣A-Za-z\d])(?=\D))${PART}(?:\s+${PART})*`,
  'g',
);
const TOKEN = new RegExp(`${FIGURES}|.`, 'g');

/** The last unit is often left out: 3만5 is 3만5천, 1억2 is 1억2천만. */
const LEFT_OUT = new Map(Object.entries({ 백: '십', 천: '백', 만: '천', 억: '천만' }));
const CUT_OFF = /([백천만억])([1-9])$/;

/**
 * The value of one number without spaces; NaN when its end is cut off, or when its units don't become smaller: in a sentence, "5백3천"
 * may be two numbers.
 */
export function numeralValue(typed: string, isAlone = false): number {
  const text = typed.replace(CUT_OFF, (said, unit) => said + LEFT_OUT.get(unit));
  let [total, section, digit] = [0, 0, undefined as number | undefined];
  let [small, large] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (const token of text.match(TOKEN) ?? []) {
    const unit = UNITS.get(token);
    if (!unit) {
      const spelled = DIGITS.indexOf(token === '륙' ? '육' : token);
      const value = spelled < 0 ? Number(token.replaceAll(',', '')) : spelled;
      if (digit !== undefined || !(value < Math.min(small, large))) return Number.NaN;
      digit = value;
    } else if (unit < 10_000) {
      if (unit >= small && !isAlone) return Number.NaN;
      section += (digit ?? 1) * unit;
      [small, digit] = [unit, undefined];
    } else {
      if (unit >= large) return Number.NaN;
      total += (section + (digit ?? 0) || 1) * unit;
      [section, small, large, digit] = [0, Number.POSITIVE_INFINITY, unit, undefined];
    }
  }
  // "3만500" and "3만5,000" are whole, and nobody knows what "3만50" means.
  if (/[만억]\d{1,2}$|억(?!\d{3,4}$)[\d,]+$/.test(text)) return Number.NaN;
  // "1억 2천" and "1억2000" are short for 1억 2천만.
  const isShort = large === UNITS.get('억') && !text.endsWith('억');
  return total + (section + (digit ?? 0)) * (isShort ? 10_000 : 1);
}

/** 25, 이십오, 두, 유(월), 시(월); 0 for anything else. */
export const readNumeral = (words: string): number =>
  COUNTING_WORDS.indexOf(words) + 1 || numeralValue({ 유: '육', 시: '십' }[words] ?? words) || 0;

const ENDS = new RegExp(String.raw`^(?:\s?원|${WORD_END})`);
const COUNTS = new RegExp(String.raw`^\s?${COUNTER}${WORD_END}`, 'i');

/** Whether a word that follows a number still belongs to it: the 5천 of "3만 5천", not the 200 of "3만 200장". */
function continues(word: string, after: string): boolean {
  if (/\d.*[십백천만억]/.test(word)) return true;
  return ENDS.test(after) && !(/^[\d,]+$/.test(word) && COUNTS.test(after));
}

function numeralIn(text: string, start: number, end: number): Numeral | undefined {
  const typed = text.slice(start, end);
  // "3만 5" may be five for 30,000.
  if (/\s\d$/.test(typed)) return undefined;
  const value = numeralValue(typed.replace(/\s/g, ''));
  if (Number.isNaN(value)) return undefined;
  return {
    start,
    end,
    value,
    unit: [...UNITS].findLast(([sign]) => typed.includes(sign))?.[1] ?? 1,
    isGrouped: typed.includes(','),
    isSpelled: !/\d/.test(typed),
  };
}

const WORD = new RegExp(PART, 'g');

/** Splits "3만 5천 2026" into numbers, each as long as it makes sense. */
function numeralsIn(text: string, from: number, to: number): Numeral[] {
  const words = [...text.slice(from, to).matchAll(WORD)].map(({ 0: word, index }) => ({
    word,
    start: from + index,
    end: from + index + word.length,
  }));
  const found: Numeral[] = [];
  for (let first = 0; first < words.length; ) {
    let next = first + 1;
    let numeral = numeralIn(text, words[first]!.start, words[first]!.end);
    for (let last = first + 1; last < words.length; last++) {
      const { word, end } = words[last]!;
      // "3만 5천" and "1,500 천원", but not "501 2만원"
      if (!/[십백천만억]$/.test(words[last - 1]!.word) && !/^[십백천만억]/.test(word)) break;
      const longer = numeralIn(text, words[first]!.start, end);
      if (!longer || (longer.unit === 1 && !longer.isGrouped)) break;
      if (continues(word, text.slice(end))) [numeral, next] = [longer, last + 1];
    }
    if (numeral) found.push(numeral);
    first = next;
  }
  return found;
}

export const findNumerals = (text: string): Numeral[] =>
  [...text.matchAll(PARTS)].flatMap(({ 0: parts, index }) => numeralsIn(text, index, index + parts.length));
