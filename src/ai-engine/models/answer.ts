/** A model is asked for one JSON object and sends that, a fenced one, one among words, or plain prose. */
import { isRecord, parseJson } from '../../core/values/json';

export const stripFence = (text: string) =>
  text
    .trim()
    .replace(/^```(?:json)?\s*/i, '')
    .replace(/\s*```$/, '')
    .trim();

/** The parsed object or list, or undefined when the text holds none. */
export function parseModelJson(text: string): unknown {
  const plain = stripFence(text);
  const from = plain.indexOf('{');
  const to = plain.lastIndexOf('}');
  return parseJson(from >= 0 && to > from ? plain.slice(from, to + 1) : plain);
}

export type ModelData = Record<string, unknown>;

/** Prose becomes an answer without an action, so that the user still reads it. */
export const proseAnswer = (text: string): ModelData => ({
  reply: stripFence(text),
  action: 'none',
  params: {},
});

/** Null for an empty text, and for JSON that breaks off: nobody wants to read it. */
export function parseJsonFromAiText(text: string): ModelData | null {
  if (!text.trim()) return null;
  const parsed = parseModelJson(text);
  if (isRecord(parsed)) return parsed;
  return /^\s*[{[]/.test(stripFence(text)) ? null : proseAnswer(text);
}
