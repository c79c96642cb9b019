/** Whose bill of several months is meant: 11월분 관리비, 지난달 청소. */
import { type DaySpan, findDays } from '../../korean/days';

/** 3월분 4월분, 지난달 */
export const monthsIn = (text: string, day: string): DaySpan[] =>
  findDays(text.replace(/(?<=\d월)[분치]/g, ' '), { today: day, looking: 'back' }).filter(
    ({ from, to }) => from !== to,
  );

/** A bill is of the month that its title names, else of its day. Without months, any is meant. */
export function isOfMonths(
  months: readonly DaySpan[],
  { title, date }: { title: string; date: string },
): boolean {
  const [named = { from: date, to: date }] = monthsIn(title, date);
  return !months[0] || months.some(({ from, to }) => from <= named.to && to >= named.from);
}
