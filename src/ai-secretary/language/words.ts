/** Word lists as patterns. */

export const escapeWord = (word: string) => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/ /g, '\\s*');

const patterns = new Map<string, RegExp>();

/** One of the words of a comma-separated list, anywhere in a text. A blank in a word may be missing or be several. */
export function anyOf(list: string, flags: '' | 'i' = ''): RegExp {
  const key = flags + list;
  const known = patterns.get(key);
  if (known) return known;
  const pattern = new RegExp(list.split(', ').map(escapeWord).join('|'), flags);
  patterns.set(key, pattern);
  return pattern;
}

/** One of the words at the very end, followed by nothing but full stops, exclamation and question marks. */
export const endsWith = (list: string, endings = '') =>
  new RegExp(`(?:${anyOf(list).source})${endings && `\\s*(?:${anyOf(endings).source})?`}\\s*[.!?]*$`);

export const squeeze = (text: string) => text.replace(/\s+/g, ' ').trim();

/** Every match becomes a blank. */
export const blankOut = (text: string, ...patterns: RegExp[]) =>
  patterns.reduce((rest, pattern) => rest.replace(pattern, ' '), text);

const HIDDEN = '\uE000';

/**
 * The text with a party's name as one sign without a meaning: the 내일 in 내일디자인 names no day, and cleaning a
 * title must not cut the name up.
 */
export const hideName = (text: string, name: string) => (name ? text.replaceAll(name, HIDDEN) : text);
export const showName = (text: string, name: string) => text.replaceAll(HIDDEN, name);
export const withoutName = (text: string) => text.replaceAll(HIDDEN, ' ');
