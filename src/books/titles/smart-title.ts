import { command } from '../../core/command';
import type { VatMode } from '../../core/types';
import { isOnOtherSideOnly } from '../rules/ledgers';
import { clientOfTitle, withoutClient } from './title-client';
import { parseItemSpecAndQty, type SmartTitleItem } from './title-item';
import { INSTALLS, pricedSegments } from './title-segments';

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

/** Titles under these tags are about money that the firm has already earned. */
const COLLECTION_TAG = /\[[^\]]*수금[^\]]*\]/;

const raw = String.raw;
const inBrackets = (phrase: string) => new RegExp(raw`[([\s]*(?:${phrase})[)\]\s]*`, 'gi');
const VAT = raw`(?:부가세|부가가치세|VAT|세금)[은는이가]?(?:\s*10\s*%)?\s*`;
const VAT_PHRASES: [VatMode, RegExp][] = [
  ['inclusive', inBrackets(raw`${VAT}포함|(?<![가-힣])부포(?![가-힣])`)],
  [
    'exclusive',
    inBrackets(
      [
        raw`${VAT}(?:별도|따로|제외|[미불]포함)`,
        raw`(?<![가-힣])부별(?:도)?(?![가-힣])`,
        raw`\+\s*(?:VAT|부가세(?!\s*(?:\d(?!0\s*%)|[없미])))(?:\s*10\s*%)?(?:\s*별도)?`,
        // "90만원 별도", but not "90만원, 운반비 별도"
        raw`(?<=[\d만천억원][\s(]*)별도(?=[)\s]*$)`,
      ].join('|'),
    ),
  ],
  // A 면세점 or 면세농원 is a client like any other.
  ['none', inBrackets(raw`부가세\s*(?:없음|미적용)|무자료|(?<![가-힣](?<!원))면세(?![가-힣])`)],
];

/** "오전 9시 30분", "1/15", "12월 24일(목)", "내일": when, and never whom or what. 24시 is part of a shop's name. */
const CLOCK = raw`(?:(?:오전|오후|아침|점심|저녁|새벽)\s*)?(?:2[0-3]|[01]?\d)(?:시(?:\s*\d{1,2}분|\s*반)?|:\d{2})(?:까지|쯤|경|에)?`;
const DAY = raw`(?:\d{4}[-./])?(?:1[0-2]|0?[1-9])(?:[-/.]|월\s*)(?:3[01]|[12]\d|0?[1-9])일?(?:\s*\([월화수목금토일]\))?`;
const DAY_WORD =
  '오늘|내일|모레|금일|명일|이번\\s?주|다음\\s?주|[월화수목금토일]요일|오전|오후|아침|저녁|새벽';
const BEGINNING_WHEN = new RegExp(
  raw`^(?:(?:${CLOCK}|${DAY}|${DAY_WORD})(?:\s*~\s*(?:${CLOCK}|${DAY}))?(?:\s+|$))+`,
);
/** After the client or the price, where "3.5" may be a size and 오늘 a name, only a time of day tells a date. */
const LATER_WHEN = new RegExp(raw`(?<=\s)(?:(?:${DAY}|${DAY_WORD})\s+)*${CLOCK}(?=\s|$)`, 'g');
const PHONE_NUMBER = /(?<=^|\s)0\d{1,2}-?\d{3,4}-?\d{4}(?=\s|$)/g;

/** Date and phone number belong in no item's name, which is printed on quotes and statements. */
const withoutAppointment = (text: string) =>
  text.replace(PHONE_NUMBER, ' ').trim().replace(BEGINNING_WHEN, '').replace(LATER_WHEN, ' ');

function takeVatHint(text: string): { vatHint: VatMode | ''; rest: string } {
  for (const [vatHint, phrase] of VAT_PHRASES) {
    const rest = text.replace(phrase, ' ');
    if (rest !== text) return { vatHint, rest: rest.trim() };
  }
  return { vatHint: '', rest: text };
}

/** Reads client, items and VAT mode from a title such as "하늘카페 현수막 600x900 2개 3만원 부가세별도". */
export const parseScheduleSmartTitle = command(
  'parseScheduleSmartTitle',
  (title: string, explicitClient = '', { ignoreExplicitClient = false } = {}): SmartTitleParse => {
    const [tags = ''] = LEADING_TAGS.exec(title.trim()) ?? [];
    if (COLLECTION_TAG.test(tags)) return { hasPrice: false };
    const { vatHint, rest } = takeVatHint(withoutAppointment(title.trim().slice(tags.length)));
    const segments = pricedSegments(rest);
    if (!segments[0]) return { hasPrice: false };

    const vendor = clientOfTitle(segments[0].remainText, ignoreExplicitClient ? '' : explicitClient);
    // 대한아크릴 아크릴 5장 35만원 is bought from there.
    if (isOnOtherSideOnly(vendor.name, true) && !INSTALLS.test(rest)) return { hasPrice: false };
    const items = segments.map((price) =>
      parseItemSpecAndQty(withoutClient(price.remainText, vendor.name), price),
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
