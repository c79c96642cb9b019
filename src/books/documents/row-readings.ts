/** How else the row of a pasted table may be read, and what the table says of it besides. No field holds that. */
import type { QuoteItem } from '../../core/types';
import type { TextBeside } from '../tables/read-tables';

/** Rows whose one sum may be the price of a piece or of all, each with the same row as it reads otherwise. */
const readOtherwise = new WeakMap<object, object>();
export const otherReadingOf = <R extends object>(row: R) => readOtherwise.get(row) as R | undefined;

export function withOtherReading<R extends object>(row: R, other: R | undefined): R {
  if (!other) return row;
  readOtherwise.set(row, other).set(other, row);
  return row;
}

/** The user has seen how they are read. */
export const confirmReading = (rows: readonly object[]): void => {
  for (const row of rows) readOtherwise.delete(row);
};

/** What a pasted table says of a row, and no field of it holds. */
const besides = new WeakMap<object, readonly TextBeside[]>();
export const textsBeside = (row: object) => besides.get(row) ?? [];

export function withTextsBeside<R extends object>(row: R, texts: readonly TextBeside[]): R {
  if (texts.length) besides.set(row, texts);
  return row;
}

/** The user doesn't want them. */
export function withoutTextsBeside<R extends object>(row: R): R {
  besides.delete(row);
  return row;
}

/** What a row becomes, in each of its readings and with what is said of it besides. */
export function inEachReading<R extends object, S extends object>(
  row: R,
  change: (reading: R) => S,
  besides = textsBeside(row),
): S {
  const changed = (reading: R) => withTextsBeside(change(reading), besides);
  const other = otherReadingOf(row);
  return withOtherReading(changed(row), other && changed(other));
}

/** The row with such a text in its note, or for its name. */
export function takeTextBeside<R extends Pick<QuoteItem, 'name' | 'note'>>(row: R, taken: TextBeside): R {
  const { text, isName } = taken;
  const others = textsBeside(row).filter((other) => other !== taken);
  const take = (reading: R) => {
    const [name, ...notes] = isName ? [text, reading.name, reading.note] : [reading.name, reading.note, text];
    return { ...reading, name, note: notes.filter(Boolean).join(' ') };
  };
  return inEachReading(row, take, others);
}
