/** Rounding as a spreadsheet does it, and numbers as texts. */
import { getKoreanChosung } from '../../core/values/hangul';
import { formatNumber } from '../../core/values/numbers';

/** What holds no number counts as 0. */
export const num = (value: unknown): number => {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? number : 0;
};

/**
 * A product such as 0.29 × 100 falls just short of the whole number that it stands for. A spreadsheet
 * forgives that by the digits of the value, so large amounts need more than the fixed 0.000000001.
 */
const tolerance = (value: number) => Math.max(1e-9, Math.abs(value) * 2 ** -50);

/** The spreadsheet's INT: the largest whole number not above the value. */
export function intFloor(value: unknown): number {
  const number = num(value);
  return Math.floor(number + tolerance(number)) || 0;
}

/** The spreadsheet's TRUNC: cut off towards zero after this many decimal places. */
export function trunc(value: unknown, digits = 0): number {
  const scale = 10 ** digits;
  const scaled = num(value) * scale;
  const whole = Math.floor(Math.abs(scaled) + tolerance(scaled));
  return (Math.sign(scaled) * whole) / scale || 0;
}

/** Whole won with thousands separators. */
export const fmt = (value: unknown) => formatNumber(Math.round(num(value)) || 0);

/** A sum as the screens show it. */
export const won = (value: unknown) => `${fmt(value)}원`;

/** As `fmt`, with its decimals. */
export const fmtDec = (value: unknown) => formatNumber(num(value), 6);

const DIGITS = ['', '일', '이', '삼', '사', '오', '육', '칠', '팔', '구'];
const PLACES = ['', '십', '백', '천'];
const MYRIADS = ['', '만', '억', '조'];

/** An amount in the words of an official document: 12,345 is 일금일만이천삼백사십오원정. */
export function numberToKoreanWon(amount: unknown): string {
  const whole = Math.floor(Math.abs(num(amount)));
  if (whole === 0) return '일금영원정';
  const digits = [...String(whole)].reverse().map(Number);
  let words = '';
  for (let start = 0; start < digits.length; start += 4) {
    const group = digits
      .slice(start, start + 4)
      .map((digit, place) => (digit ? DIGITS[digit]! + PLACES[place]! : ''))
      .reverse()
      .join('');
    if (group) words = group + (MYRIADS[start / 4] ?? '') + words;
  }
  return `일금${num(amount) < 0 ? '(-) ' : ''}${words}원정`;
}

/** Each syllable as its initial consonant, letters in lower case: 석고보드 9.5T is ㅅㄱㅂㄷ 9.5t. */
export const toChoseong = (text: string) => getKoreanChosung(text).toLowerCase();
