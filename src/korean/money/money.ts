import { command } from '../../core/command';
import { readText } from '../read';
import { wordsLeft } from '../text';
import { numeralValue } from './numerals';

const DECIMAL = /^\d+(\.\d+)?$/;
const TRAILING_WORD = /(?:원(?:정도?|씩|인데|임|예정|결제|입금|청구)?|씩|인데|임)$/;

const wholeWon = (amount: number) => (Number.isFinite(amount) && amount > 0 ? Math.round(amount) : 0);

/**
 * Whole won from a text that is one sum and nothing else: "30,000", "₩3만 5천원", "삼만오천원", "1.5억". What is not
 * money, or is negative, gives 0.
 */
export const parseKoreanMoneyValue = command('parseKoreanMoneyValue', (value: unknown): number => {
  if (typeof value === 'number') return wholeWon(value);
  // A keyboard may be left typing full-width figures.
  const sum = String(value ?? '')
    .normalize('NFKC')
    .trim()
    .replace(/^[₩￦\s]+/, '')
    .replace(TRAILING_WORD, '')
    .replace(/[\s,]/g, '');
  if (DECIMAL.test(sum)) return wholeWon(Number(sum));
  // Without a unit, "이" or "사오" is a word rather than a number.
  return /[십백천만억]/.test(sum) ? wholeWon(numeralValue(sum, true)) : 0;
});

/**
 * What a field for money means, where a bare figure is a sum too: "약 5만원", "30,000 (현금)", "-2만". Nothing when
 * that can't be told: "10000+5000".
 */
export function readMoneyField(text: string): number | undefined {
  const [, minus, sum = ''] = /^\s*([-−△▲])?(.*)$/s.exec(text)!;
  const sign = minus ? -1 : 1;
  const exact = parseKoreanMoneyValue(sum);
  if (exact) return sign * exact;
  if (!/[^\s0,.₩원]/.test(sum)) return 0;
  const spans = readText(sum);
  const [amount, other] = spans;
  const isClear = amount?.kind === 'amount' && !other && !amount.per && !/\d/.test(wordsLeft(sum, spans));
  return isClear ? sign * amount.value : undefined;
}
