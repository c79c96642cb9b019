/** Takes a change back out of a value that may have been changed again since. */
import { sameValue } from '../core/sync/merge/values';
import { isRecord, parseJson } from '../core/values/json';
import { textOf } from '../core/values/text';
import { keyOf } from '../core/values/union';

const parsed = (text: unknown) => (/^[[{]/.test(textOf(text)) ? parseJson(textOf(text)) : undefined);

/** Not a single entry, whose fields would be half of one. */
const holdsEntries = (value: object) =>
  Array.isArray(value) || Object.values(value).every((entry) => typeof entry === 'object');

/**
 * `after` is what the change had made of `before`. Entries and fields that are still so go back; what was changed or added
 * since stays. Undefined stands for what isn't there.
 */
export function takeBack(present: unknown, after: unknown, before: unknown): unknown {
  if (sameValue(present, after)) return before;
  if (sameValue(after, before)) return present;
  const texts = [present, after, before].map(parsed);
  if (texts[0] && texts[1]) return JSON.stringify(takeBack(...(texts as [unknown, unknown, unknown])));
  const isList = Array.isArray(present) && Array.isArray(after);
  if (!isList && !(isRecord(present) && isRecord(after))) return present;
  if (before === undefined && !holdsEntries(after)) return present;
  const [now, then, former] = [present, after, before ?? (isList ? [] : {})].map((value) =>
    isList
      ? new Map((value as unknown[]).map((entry) => [keyOf(entry), entry]))
      : new Map(Object.entries(value as object)),
  ) as [Map<string, unknown>, Map<string, unknown>, Map<string, unknown>];
  const kept = [...now].flatMap(([key, value]) => {
    const entry = then.has(key) ? takeBack(value, then.get(key), former.get(key)) : value;
    return entry === undefined ? [] : [[key, entry] as const];
  });
  const back = [...former].filter(([key]) => !now.has(key) && !then.has(key));
  const entries = [...kept, ...back];
  return isList ? entries.map(([, entry]) => entry) : Object.fromEntries(entries);
}
