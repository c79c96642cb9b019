/** Values from files, forms and other devices as text. */

/** The text itself; an empty one for whatever else was stored in its place. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/** Numbers count as text here: a cell or a model may hold either. */
export const plainText = (value: unknown): string =>
  typeof value === 'object' ? '' : String(value ?? '').trim();

export const withoutSpaces = (value: unknown): string => String(value ?? '').replace(/\s+/g, '');

/** For comparing names: 하늘 카페 and 하늘카페 are the same, and so are ABC and abc. */
export const compactName = (name: string): string => withoutSpaces(name).toLowerCase();

/** The words of a search, without signs and single letters. */
export const searchWords = (text: string, stops?: ReadonlySet<string>): string[] =>
  text
    .toLowerCase()
    .replace(/[^가-힣a-z0-9\s]/g, ' ')
    .split(/\s+/)
    .filter((word) => word.length >= 2 && !stops?.has(word));

let latest = { query: '', pattern: /(?:)/ };
/** Whether a text holds what was searched for, both in lower case. Words typed with a space also find them written together. */
export function holdsWords(text: string, query: string): boolean {
  if (text.includes(query)) return true;
  if (!/\s/.test(query)) return false;
  // A search asks for all its texts in a row.
  if (latest.query !== query) {
    const words = query.split(/\s+/).map((word) => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'));
    latest = { query, pattern: new RegExp(words.join('\\s*')) };
  }
  return latest.pattern.test(text);
}

/** A caller's number as phones show it, `01022223333`, with its hyphens; nothing for any other text. */
export const hyphenatedPhone = (text: string): string =>
  /^(02|0\d\d)(\d{3,4})(\d{4})$/.exec(text)?.slice(1).join('-') ?? '';

export const digitsOf = (value: unknown): string => String(value ?? '').replace(/\D/g, '');

/** A business registration number as far as it is typed: "000-00-00000". */
export function formatBizNumber(typed: string): string {
  const digits = digitsOf(typed);
  return [digits.slice(0, 3), digits.slice(3, 5), digits.slice(5, 10)].filter(Boolean).join('-');
}

let collator: Intl.Collator | undefined;

/** The order of names in a Korean list. */
export function compareNames(a: string, b: string): number {
  collator ??= new Intl.Collator('ko');
  return collator.compare(a, b);
}

/** A title in brackets, for a message. A job's often begins with its tag in such brackets: "[시공] 하늘카페 간판". */
export const inBrackets = (title: string): string => (title.startsWith('[') ? title : `[${title}]`);

/** "간판 외 2건": the first of so many things. */
export const withOthers = (name: string, count: number): string =>
  count > 1 ? `${name} 외 ${count - 1}건` : name;
