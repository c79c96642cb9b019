/** The learned prices on disk. */
import type { Outcome } from '../channels';
import { errorText } from '../handlers';
import { readJsonFile, writeJsonSafely } from '../store/safe-file';

type Fits = (value: unknown) => boolean;

/** A file is sound when it holds the same kind of thing as its starting value: a list or a record. */
export const fitsLike =
  (start: object): Fits =>
  (value) =>
    typeof value === 'object' && value !== null && Array.isArray(value) === Array.isArray(start);

/** Fails when the file is there but can't be read now: taken for empty, all of it would be learned again. */
export function readJsonSafe<Value extends object>(file: string, start: Value): Value {
  const read = readJsonFile(file, fitsLike(start));
  if (read.state === 'unreadable') throw read.error;
  return read.state === 'read' ? (read.value as Value) : start;
}

export function writeJsonSafe(file: string, value: object): Outcome {
  try {
    writeJsonSafely(file, value, fitsLike(value));
    return { ok: true };
  } catch (error) {
    console.error('[QuoteLearn] write err:', (error as Error).message);
    return { ok: false, error: errorText(error) };
  }
}
