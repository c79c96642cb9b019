/** Whom a title is for: a party that the firm knows, wherever its name stands, else the title's first words. */

import { compactName } from '../../core/values/text';
import { findQuantities } from '../../korean/quantities';
import { findSizes } from '../../korean/sizes';
import { collapseBlanks, wordsLeft } from '../../korean/text';
import { BRANCH_SUFFIX_REGEX, isProductOrSpecWord } from '../../korean/trade-words';
import { isNoParty, resolveCanonicalVendorName, vendorsByAnyKey, withoutLegalForm } from '../party/vendors';

export interface TitleClient {
  name: string;
  exists: boolean;
}

const SEPARATOR = /^[\s·:_/|,()[\]-]/;
const NAME_START = /(?<=^|[\s·:_/|,([-])[^\s·:_/|,()[\]-]/g;

/** Where the name with that key ends in a text that begins with it; blanks within the name don't count. */
function endOfKey(text: string, key: string): number {
  return new RegExp(String.raw`^(?:\s*\S){${key.length}}`).exec(text)?.[0].length ?? 0;
}

interface Found {
  name: string;
  start: number;
  end: number;
}

/** The longest known name that begins at this place. */
function vendorAt(text: string, start: number): Found | undefined {
  const vendors = vendorsByAnyKey();
  const rest = text.slice(start);
  for (let key = compactName(rest); key; key = key.slice(0, -1)) {
    const name = vendors.get(key);
    if (!name) continue;
    const length = endOfKey(rest, key);
    const after = rest.slice(length);
    const isWhole = !after || SEPARATOR.test(after);
    // "하늘카페현수막" is for 하늘카페, but "하늘나라 현수막" isn't for 하늘.
    const runsIntoItem = start === 0 && isProductOrSpecWord(after.split(/\s/)[0]!);
    // "현수막" may be a party's name too. Within a title it is the product.
    if ((isWhole && (start === 0 || !isProductOrSpecWord(name))) || runsIntoItem)
      return { name, start, end: start + length };
  }
  return undefined;
}

/** The known party whose name stands first in the text. */
function findVendor(text: string, wanted?: string): Found | undefined {
  for (const { index } of text.matchAll(NAME_START)) {
    const found = vendorAt(text, index);
    if (found && (!wanted || found.name === wanted)) return found;
  }
  return undefined;
}

const withoutLegalForms = (text: string) => collapseBlanks(withoutLegalForm(text));

const OUTER_SEPARATORS = /^[\s·:_/|-]+|[\s·:_/|-]+$/g;

/** An item's phrase without its client's name. */
export function withoutClient(phrase: string, client: string): string {
  const text = phrase.trim();
  if (!client) return text;
  if (text.toLowerCase().startsWith(client.toLowerCase()))
    return text.slice(client.length).replace(OUTER_SEPARATORS, '');
  const bare = withoutLegalForms(text);
  const found = findVendor(bare, client);
  if (!found) return text;
  return collapseBlanks(`${bare.slice(0, found.start)} ${bare.slice(found.end)}`).replace(
    OUTER_SEPARATORS,
    '',
  );
}

/** 현수막 for "현수막2개", "현수막(2개)" and "현수막600x900"; nothing for "12개". */
const withoutMeasures = (word: string) =>
  wordsLeft(word, [...findQuantities(word), ...findSizes(word)]).replace(/[\s()]/g, '');

/** The first word, or the first two when the second is a branch and an item follows: "다온상사 강남점 간판". */
function guessNewClient(text: string): string {
  const [first = '', second = '', third] = text.split(' ');
  // What is counted right after its name is an item: "팻말 12개".
  if (isProductOrSpecWord(withoutMeasures(first)) || (second && !withoutMeasures(second))) return '';
  const isBranch = third && BRANCH_SUFFIX_REGEX.test(second) && !isProductOrSpecWord(second);
  return isBranch ? `${first} ${second}` : first;
}

export function clientOfTitle(text: string, explicitClient: string): TitleClient {
  if (!isNoParty(explicitClient)) return resolveCanonicalVendorName(explicitClient);
  const known = vendorAt(text, 0) ?? findVendor(text) ?? findVendor(withoutLegalForms(text));
  return known ? { name: known.name, exists: true } : { name: guessNewClient(text), exists: false };
}
