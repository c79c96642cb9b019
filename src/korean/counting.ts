/** Numbers that are written as words. */

const DIGITS = '영일이삼사오육칠팔구';
const POWERS: Record<string, number> = { 십: 10, 백: 100, 천: 1000 };
/** 한 달, 두시, 세 장 */
const COUNTS = ['한', '두', '세', '네', '다섯', '여섯', '일곱', '여덟', '아홉', '열', '열한', '열두'];

/** The letters of a number below 10,000, and the counting words, as patterns. */
export const NUMERAL = `[${DIGITS.slice(1)}십백천]`;
export const COUNT = COUNTS.toReversed().join('|');

/** 25, 이십오, 두, 유(월), 시(월); 0 for anything else. */
export function readNumeral(words: string): number {
  if (/^\d+$/.test(words)) return Number(words);
  const count = COUNTS.indexOf(words) + 1;
  if (count) return count;
  let [sum, digit] = [0, 0];
  for (const sign of { 유: '육', 시: '십' }[words] ?? words) {
    const power = POWERS[sign];
    if (!power && !DIGITS.includes(sign)) return 0;
    sum += power ? (digit || 1) * power : 0;
    digit = power ? 0 : DIGITS.indexOf(sign);
  }
  return sum + digit;
}
