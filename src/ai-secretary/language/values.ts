/** Loose values, as a model or a form gives them: "2025-3-7", "9:30", "300,000원". */
import { formatDateYMD, parseDay } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import type { Looking } from '../../korean/looking';
import { findAmounts } from '../../korean/money/amounts';
import { parseKoreanMoneyValue } from '../../korean/money/money';
import { findTimes } from '../../korean/times';

/** A day as it stands in the calendar: a model may name one that doesn't exist. */
export const isDay = (text: string | undefined): text is string =>
  text !== undefined && /^\d{4}-\d{2}-\d{2}$/.test(text) && formatDateYMD(parseDay(text)) === text;

export const readDay = (text: string, today: string, looking: Looking): string =>
  isDay(text) ? text : (findDays(text, { today, looking })[0]?.from ?? '');

export const isTime = (text: string | undefined): text is string =>
  /^(?:[01]\d|2[0-3]):[0-5]\d$/.test(text ?? '');

export const readTime = (text: string): string => (isTime(text) ? text : (findTimes(text)[0]?.from ?? ''));

/** Whole won, 0 when the value names no sum. Of "50,000원 (VAT 5,000원)" the first. */
export const readWon = (value: unknown): number =>
  parseKoreanMoneyValue(value) ||
  Math.max(0, findAmounts(String(value ?? '')).find(({ role }) => role !== 'vat')?.value ?? 0);
