/** A model is asked for one JSON object and sends that, a fenced one, one among words, or plain prose. */
import { isRecord, parseJson } from '../../core/values/json';

export type ModelData = Record<string, unknown>;

const stripFence = (text: string) =>
  text
    .trim()
    .replace(/^```(?:json)?\s*/i, '')
    .replace(/\s*```$/, '')
    .trim();

/** Undefined when the text holds no JSON. */
function parseModelJson(text: string): unknown {
  const plain = stripFence(text);
  const from = plain.indexOf('{');
  const to = plain.lastIndexOf('}');
  return parseJson(from >= 0 && to > from ? plain.slice(from, to + 1) : plain);
}

/**
 * Prose becomes an answer without an action, so that the user still reads it. Null for an empty text, a bare value, and
 * JSON that breaks off: nobody wants to read it.
 */
export function parseJsonFromAiText(text: string): ModelData | null {
  const parsed = parseModelJson(text);
  if (isRecord(parsed)) return parsed;
  const said = stripFence(text);
  return !said || parsed !== undefined || /^[{[]/.test(said)
    ? null
    : { reply: said, action: 'none', params: {} };
}
