/** Word lists as patterns. */
import { wordsFor } from '../../korean/vocabulary';

/** What is still to be paid, by whomever. */
export const OPEN_MONEY = String.raw`(?:${wordsFor('owed', 'owedByUs', 'rest', 'balance')}|(?:받을|줄)\s*돈)`;

const escapeWord = (word: string) => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/ /g, '\\s*');

const patterns = new Map<string, RegExp>();

/** One of the words of a comma-separated list, anywhere in a text. A space in a word may be missing or be several. */
export function anyOf(list: string, flags: '' | 'i' = ''): RegExp {
  const key = flags + list;
  const known = patterns.get(key);
  if (known) return known;
  const pattern = new RegExp(list.split(', ').map(escapeWord).join('|'), flags);
  patterns.set(key, pattern);
  return pattern;
}

/** Every match becomes a space. */
export const replaceBySpaces = (text: string, ...patterns: RegExp[]) =>
  patterns.reduce((rest, pattern) => rest.replace(pattern, ' '), text);
