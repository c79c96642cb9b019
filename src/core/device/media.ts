/**
 * Pictures and files inside records are long texts. In the saved store a short key stands in their place,
 * so that a photo is written once, however often its row changes.
 */
export const LONG = 16_000;
const MARK = '\u0001media:';

/** A hash of 64 bits in two halves. */
export function hashHalves(text: string, seed = 0): [number, number] {
  let a = 0xdeadbeef ^ seed;
  let b = 0x41c6ce57 ^ seed;
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    a = Math.imul(a ^ code, 2654435761);
    b = Math.imul(b ^ code, 1597334677);
  }
  a = Math.imul(a ^ (a >>> 16), 2246822507) ^ Math.imul(b ^ (b >>> 13), 3266489909);
  b = Math.imul(b ^ (b >>> 16), 2246822507) ^ Math.imul(a ^ (a >>> 13), 3266489909);
  return [a >>> 0, b >>> 0];
}

export const contentHash = (text: string): string =>
  [text.length, ...hashHalves(text).map((half) => half.toString(36))].join('-');

/** The value with `replace` done to every text in it; itself when nothing changed, a copy otherwise. */
export function mapTexts<T>(value: T, replace: (text: string) => string): T {
  if (typeof value === 'string') return replace(value) as T;
  if (!value || typeof value !== 'object') return value;
  let copy: Record<string, unknown> | undefined;
  const record = value as Record<string, unknown>;
  for (const key in record) {
    const before = record[key];
    if (typeof before !== 'string' && (typeof before !== 'object' || before === null)) continue;
    const after = mapTexts(before, replace);
    if (after === before) continue;
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Record<string, unknown>;
    copy[key] = after;
  }
  return (copy as T) ?? value;
}

/** Takes the long texts out; `keep` names those that must stay inside. */
export function takeMediaOut<T>(value: T, prefix: string, keep?: (key: string) => boolean) {
  const media = new Map<string, string>();
  const light = mapTexts(value, (text) => {
    if (text.length < LONG) return text;
    const full = prefix + contentHash(text);
    if (keep?.(full)) return text;
    media.set(full, text);
    return MARK + full;
  });
  return { light, media };
}

export function mediaKeysOf(value: unknown): Set<string> {
  const found = new Set<string>();
  mapTexts(value, (text) => {
    if (text.startsWith(MARK)) found.add(text.slice(MARK.length));
    return text;
  });
  return found;
}

/** Puts the long texts back; one that is gone leaves an empty text. */
export const putMediaBack = <T>(value: T, media: ReadonlyMap<string, string>): T =>
  mapTexts(value, (text) => (text.startsWith(MARK) ? (media.get(text.slice(MARK.length)) ?? '') : text));
