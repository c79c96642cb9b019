/** Two versions of a firm's settings as one: what only one of them has is kept. */
import { instant } from './dates';
import { isRecord } from './json';

export const keyOf = (entry: unknown): string => {
  const { id, label } = Object(entry);
  return String(id ?? label ?? JSON.stringify(entry));
};
const timeOf = (entry: unknown) => instant(Object(entry).updatedAt);

/** Of what both have, `first` holds; with `byTime`, the later entry where each says when it was changed. */
export function unionOf(first: unknown, second: unknown, byTime = false): unknown {
  if (Array.isArray(first) && Array.isArray(second)) {
    const others = new Map(second.map((entry) => [keyOf(entry), entry]));
    const entries = first.map((entry) => {
      const other = others.get(keyOf(entry));
      others.delete(keyOf(entry));
      return byTime && timeOf(other) > timeOf(entry) ? other : entry;
    });
    return [...entries, ...others.values()];
  }
  if (!isRecord(first) || !isRecord(second)) return first;
  const entries = Object.entries(first).map(([key, value]) => [
    key,
    Object.hasOwn(second, key) ? unionOf(value, second[key], byTime) : value,
  ]);
  return { ...second, ...Object.fromEntries(entries) };
}
