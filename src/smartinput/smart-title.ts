import {
  findLeadingVendor,
  isNoParty,
  resolveCanonicalVendorName,
  stripLeadingVendorText,
} from '../books/party/vendors';
import { command } from '../core/command';
import type { VatMode } from '../core/types';
import { parseItemSpecAndQty, type SmartTitleItem } from './title-item';
import { pricedSegments } from './title-segments';
import { BRANCH_SUFFIX_REGEX, isProductOrSpecWord, QUANTITY_UNIT } from './title-words';

export interface PricedTitle {
  hasPrice: true;
  /** Empty when the title names no client; both flags are false then. */
  vendorName: string;
  isExistingVendor: boolean;
  isNewVendor: boolean;
  vatHint: VatMode | '';
  /** The typed money, before any VAT mode is applied. */
  rawSupplySum: number;
  items: SmartTitleItem[];
}

export type SmartTitleParse = PricedTitle | { hasPrice: false };

export const LEADING_TAGS = /^(?:\[[^\]]+\]\s*)+/;

const inBrackets = (phrase: RegExp) => new RegExp(String.raw`[([\s]*(?:${phrase.source})[)\]\s]*`, 'gi');
const VAT_PHRASES: [VatMode, RegExp][] = [
  ['inclusive', inBrackets(/(?:부가세|VAT|세금)\s*포함/)],
  [
    'exclusive',
    inBrackets(/(?:부가세|VAT|세금)\s*(?:별도|[미불]포함)|\+\s*(?:VAT|부가세(?!\s*[\d없미]))(?:\s*별도)?/),
  ],
  // A 면세점 is a client like any other.
  ['none', inBrackets(/부가세\s*(?:없음|미적용)|무자료|면세(?!점)/)],
];

function takeVatHint(text: string): { vatHint: VatMode | ''; rest: string } {
  for (const [vatHint, phrase] of VAT_PHRASES) {
    const rest = text.replace(phrase, ' ');
    if (rest !== text) return { vatHint, rest: rest.trim() };
  }
  return { vatHint: '', rest: text };
}

/** The end of "현수막2개", "현수막(2개)" and "현수막600x900". */
const JOINED_MEASURE = new RegExp(String.raw`\(?\d+(?:${QUANTITY_UNIT}|[*xX×]\d+)\)?$`);

/** The first word, or the first two when the second is a branch and an item follows: "다온상사 강남점 간판". */
function guessNewVendor(text: string): string {
  const [first = '', second = '', third] = text.split(' ');
  if (isProductOrSpecWord(first.replace(JOINED_MEASURE, ''))) return '';
  const isBranch = third && BRANCH_SUFFIX_REGEX.test(second) && !isProductOrSpecWord(second);
  return isBranch ? `${first} ${second}` : first;
}

function findVendor(text: string, explicitClient: string): { name: string; exists: boolean } {
  if (!isNoParty(explicitClient)) return resolveCanonicalVendorName(explicitClient);
  const known = findLeadingVendor(text);
  return known ? { name: known, exists: true } : { name: guessNewVendor(text), exists: false };
}

/** Reads client, items and VAT mode from a title such as "하늘카페 현수막 600x900 2개 3만원 부가세별도". */
export const parseScheduleSmartTitle = command(
  'parseScheduleSmartTitle',
  (title: string, explicitClient = '', { ignoreExplicitClient = false } = {}): SmartTitleParse => {
    const { vatHint, rest } = takeVatHint(title.trim().replace(LEADING_TAGS, ''));
    const segments = pricedSegments(rest);
    if (!segments[0]) return { hasPrice: false };

    const vendor = findVendor(segments[0].remainText, ignoreExplicitClient ? '' : explicitClient);
    const items = segments.map((price) =>
      parseItemSpecAndQty(stripLeadingVendorText(price.remainText, vendor.name), price),
    );
    return {
      hasPrice: true,
      vendorName: vendor.name,
      isExistingVendor: vendor.exists,
      isNewVendor: !!vendor.name && !vendor.exists,
      vatHint,
      rawSupplySum: items.reduce((sum, item) => sum + item.lineSupply, 0),
      items,
    };
  },
);
