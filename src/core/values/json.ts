/** JSON that another device, an older version or a person has written. */

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Undefined for a broken text. */
export function parseJson<T = unknown>(text: string | null | undefined): T | undefined {
  try {
    return text ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}

/** The record that a text holds; an empty one for any other text. */
export function parseRecord(text: string | null | undefined): Record<string, unknown> {
  const value = parseJson(text);
  return isRecord(value) ? value : {};
}
