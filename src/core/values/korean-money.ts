import { command } from '../command';

const KOR_DIGIT = new Map(
  Object.entries({ 영: 0, 공: 0, 일: 1, 이: 2, 삼: 3, 사: 4, 오: 5, 육: 6, 륙: 6, 칠: 7, 팔: 8, 구: 9 }),
);
const KOR_SMALL_UNIT = new Map(Object.entries({ 십: 10, 백: 100, 천: 1000 }));
const MYRIAD_UNITS = [
  ['억', 100_000_000],
  ['만', 10_000],
] as const;

const DECIMAL = /^\d+(\.\d+)?$/;
const TRAILING_WORD = /(?:원(?:정도?|씩|인데|임|예정|결제|입금|청구)?|씩|인데|임)$/;

const wholeWon = (amount: number) => (Number.isFinite(amount) && amount > 0 ? Math.round(amount) : 0);

/** The part of an amount below 만, such as "3천500" or "이십오"; NaN when it holds anything else. */
function parseSubMyriad(text: string): number {
  let total = 0;
  let current = 0;
  for (const [token] of text.matchAll(/[\d.]+|./g)) {
    const unit = KOR_SMALL_UNIT.get(token);
    if (unit) {
      total += (current || 1) * unit;
      current = 0;
      continue;
    }
    current = KOR_DIGIT.get(token) ?? Number.parseFloat(token);
    if (Number.isNaN(current)) return Number.NaN;
  }
  return total + current;
}

/** Whole won from "30,000", "₩3만 5천원", "삼만오천원" or "1.5억". What is not money, or is negative, gives 0. */
export const parseKoreanMoneyValue = command('parseKoreanMoneyValue', (value: unknown): number => {
  if (typeof value === 'number') return wholeWon(value);
  // A keyboard may be left typing full-width figures.
  let rest = String(value ?? '')
    .normalize('NFKC')
    .trim()
    .replace(/^[₩￦\s]+/, '')
    .replace(TRAILING_WORD, '')
    .replace(/[\s,]/g, '');
  if (DECIMAL.test(rest)) return wholeWon(Number(rest));
  // Without a unit, "이" or "사오" is a word rather than a number.
  if (!/[십백천만억]/.test(rest)) return 0;

  let total = 0;
  for (const [unit, size] of MYRIAD_UNITS) {
    const at = rest.indexOf(unit);
    if (at < 0) continue;
    total += (at === 0 ? 1 : parseSubMyriad(rest.slice(0, at))) * size;
    rest = rest.slice(at + 1);
    // 1억 2천 is short for 1억 2천만.
    if (unit === '억' && /[십백천]/.test(rest) && !rest.includes('만')) rest += '만';
  }
  return wholeWon(total + parseSubMyriad(rest));
});
