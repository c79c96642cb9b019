/** Whom a title is for: a party that the firm knows, wherever its name stands, else the title's first words. */
import { derived } from '../../core/derived';
import { today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { findParties, type PartySpan } from '../../korean/parties';
import { findQuantities } from '../../korean/quantities';
import { findSizes } from '../../korean/sizes';
import { collapseBlanks, wordsLeft } from '../../korean/text';
import { BRANCH_SUFFIX_REGEX, isProductOrSpecWord } from '../../korean/trade-words';
import { isNoParty, knownVendors, resolveCanonicalVendorName } from '../party/vendors';

export interface TitleClient {
  name: string;
  exists: boolean;
}

const vendorNames = derived([], () => [...knownVendors().values()], knownVendors);

/** "현수막" may be a party's name too. Within a title it is the product. */
const isWhole = (text: string, { start, end, name, isCertain }: PartySpan) =>
  isCertain || (text.slice(start, end).startsWith(name) && !isProductOrSpecWord(name));

const OUTER_SEPARATORS = /^[\s·:_/|-]+|[\s·:_/|-]+$/g;
const PARTICLE = /(?:님|에서|에게|한테|에|께)$/;

/** An item's phrase without its client's name. */
export function withoutClient(phrase: string, client: string): string {
  const text = phrase.trim();
  if (!client) return text;
  const known = findParties(text, vendorNames()).filter(({ name }) => name === client);
  const [first = '', ...others] = text.slice(client.length).split(' ');
  const rest = text.startsWith(client) ? [first.replace(PARTICLE, ''), ...others].join(' ') : text;
  return collapseBlanks(known[0] ? wordsLeft(text, known) : rest).replace(OUTER_SEPARATORS, '');
}

/** 현수막 for "현수막2개", "현수막(2개)" and "현수막600x900"; nothing for "12개". */
const withoutMeasures = (word: string) =>
  wordsLeft(word, [...findQuantities(word), ...findSizes(word)]).replace(/[\s()]/g, '');

/** The first word, or the first two when the second is a branch and an item follows: "다온상사 강남점 간판". */
function guessNewClient(text: string): string {
  const [first = '', second = '', third] = text.split(' ');
  // What is counted right after its name is an item: "팻말 12개".
  if (isProductOrSpecWord(withoutMeasures(first)) || (second && !withoutMeasures(second))) return '';
  // 설날 현수막
  if (findDays(first, { today: today() })[0]) return '';
  const isBranch = third && BRANCH_SUFFIX_REGEX.test(second) && !isProductOrSpecWord(second);
  return isBranch ? `${first} ${second}` : first.replace(PARTICLE, '');
}

export function clientOfTitle(text: string, explicitClient: string): TitleClient {
  if (!isNoParty(explicitClient)) return resolveCanonicalVendorName(explicitClient);
  const known = findParties(text, vendorNames()).find((party) => isWhole(text, party));
  return known ? { name: known.name, exists: true } : { name: guessNewClient(text), exists: false };
}
