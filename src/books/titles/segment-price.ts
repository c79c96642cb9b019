import { parseKoreanMoneyValue } from '../../korean/money';
import { QUANTITY_UNIT } from '../../korean/trade-words';

export interface SegmentPrice {
  amount: number;
  /** "개당 3천원" and "3천원씩" are prices of one piece. */
  isUnitPrice: boolean;
  /** What else than a piece the price is for: the "평" of "평당 3만원". */
  measure?: string;
  /** The text without the price. */
  remainText: string;
}

const MIN_PRICE = 100;
const MAX_PRICE = 50_000_000_000;

const raw = String.raw;
const GROUPED = raw`\d{1,3}(?:,\d{3})+`;
const WHOLE = raw`(?:${GROUPED}|\d+)`;
const NUMBER = raw`${WHOLE}(?:\.\d+)?`;
const DIGIT_LETTERS = '일이삼사오육륙칠팔구';
const optional = (number: string, unit: string) => raw`(?:\s*${number}\s*${unit})?`;

/** The "500" of "3만 500", unless it begins a size ("3만 600 x 900"). */
const PLAIN_TAIL = raw`(?:\s*(?:[1-9],\d{3}|[1-9]\d{2,3})(?!\s*[*xX×]\s*\d))?`;
/** The "1천" of "1천 5백만원" alone would be a wrong price. */
const NOT_CUT_SHORT = raw`(?!(?:\s*\d+\s*[십백천])+\s*만)`;

const DIGITS_WITH_UNITS = [
  raw`${NUMBER}\s*억${optional(WHOLE, '만')}${optional(WHOLE, '천')}(?![\s\d십백천]*만)`,
  // "3백만", "1천 5백만", "2천500만"
  raw`\d[천백십](?:\s*\d[백십])*(?:\d{2,3})?\s*만${optional(WHOLE, '천')}`,
  raw`${NUMBER}\s*만${optional(NUMBER, '천')}${optional(NUMBER, '백')}${PLAIN_TAIL}`,
  raw`${NUMBER}\s*천${optional(WHOLE, '백')}${NOT_CUT_SHORT}`,
  raw`${WHOLE}\s*백\s*원`,
];
const NUMERALS = [
  raw`[${DIGIT_LETTERS}십백천]+\s*억${optional(`[${DIGIT_LETTERS}십백천]+`, '만')}`,
  raw`(?:[${DIGIT_LETTERS}십백천]+\s*)?만${optional(`[${DIGIT_LETTERS}십백]+`, '천')}`,
  raw`[${DIGIT_LETTERS}십]+\s*천`,
];
const PLAIN_NUMBERS = [raw`[₩￦]?${GROUPED}(?:\s*원)?`, raw`[₩￦]?\d{3,}\s*원`];

/** A price stands between separators. A comma, point or blank inside an amount is not one. */
const TOKEN_START = raw`(?<=^|[\s/+,(])(?!(?<=\d,)\d)(?<!\d\s*억[\s\d천백]*)`;
const TOKEN_END = raw`(?=$|[\s/+,.)])(?!(?<=\d)[,.]\d)`;

/** Without 원, "5,000 x 900" is a size and "4천 장" a quantity. */
const NO_MEASURE = raw`(?:(?<=원)|(?<!\d\s*[*xX×]\s*[\d,]+)(?!\s*[*xX×]\s*\d\d|\s*${QUANTITY_UNIT}(?:[\s),.]|$)))`;

/** Units of length, area, work and time, each with its other spellings. */
const MEASURES = ['평', 'm|M|미터', '자', '헤베|㎡|m2|제곱미터', '명|인', '일', '시간', '층|개층', '톤'];
const measureOf = (perUnit = '') => {
  const unit = perUnit.replace(/^1\s*|당$/g, '');
  return MEASURES.find((spellings) => spellings.split('|').includes(unit));
};
const PER_MEASURE = raw`(?:1\s*)?(?:${MEASURES.join('|')})당`;
/** 식당 isn't one of them: "바다 식당 30만원" names a client. */
const PER_UNIT = raw`(?:1\s*)?${QUANTITY_UNIT.replace('|식|', '|')}당|${PER_MEASURE}|각각|각|단가`;
const TRAILING = '씩|인데|임';

function priceToken(perUnit: string, amounts: string[], won: string, trailing: string): RegExp {
  const token = raw`(?:(${perUnit})\s*)?(${amounts.join('|')})${won}${NO_MEASURE}(${trailing})?`;
  return new RegExp(TOKEN_START + token + TOKEN_END, 'g');
}

/** From the surest sign of a price to the weakest. */
const PRICE_TOKENS = [
  priceToken(PER_UNIT, DIGITS_WITH_UNITS, raw`(?:\s*원)?`, `${TRAILING}|정도|예정`),
  priceToken(PER_UNIT, NUMERALS, raw`\s*원`, TRAILING),
  priceToken(PER_UNIT, PLAIN_NUMBERS, '', TRAILING),
];

/** The sign of "3만원 x 2개". */
const TIMES = new RegExp(raw`^\s*[*xX×]\s*(?=\d{1,3}\s*(?:${QUANTITY_UNIT}(?:\s|$)|$))`);

export const collapseBlanks = (text: string) => text.replace(/\s+/g, ' ').trim();

/** The text without one match of a pattern. */
export const withoutMatch = (text: string, match: RegExpExecArray) =>
  collapseBlanks(`${text.slice(0, match.index)} ${text.slice(match.index + match[0].length)}`);

const PRICE_AHEAD = raw`\s*(?=[₩￦]?(?:${GROUPED}|[\d.]+\s*[만천억원]))`;
const TIMES_PRICE = new RegExp(
  raw`(\d\s*)(${QUANTITY_UNIT}|${MEASURES.join('|')})\s*[*xX×@]${PRICE_AHEAD}`,
  'g',
);
const AT_PRICE = new RegExp(raw`\s@${PRICE_AHEAD}`, 'g');

/** "12개 x 9,000원" and "4개 @ 15,000" name what one piece costs, as "개당" does. */
const withUnitPricesNamed = (text: string) =>
  text.replace(TIMES_PRICE, '$1$2 $2당 ').replace(AT_PRICE, ' 개당 ');

/** The one price in a free text such as "현수막 3장 9만원"; of several, the last. */
export function extractPriceFromSegment(segment: string): SegmentPrice | undefined {
  if (!/원|\d\s*[만천억,]/.test(segment)) return undefined;
  const text = withUnitPricesNamed(segment.replaceAll('_', ' '));
  for (const token of PRICE_TOKENS) {
    for (const match of [...text.matchAll(token)].reverse()) {
      const [, perUnit, amountText, trailing] = match;
      const amount = parseKoreanMoneyValue(amountText);
      if (amount < MIN_PRICE || amount > MAX_PRICE) continue;
      const times = TIMES.exec(text.slice(match.index + match[0].length))?.[0] ?? '';
      const isUnitPrice = !!perUnit || trailing === '씩' || !!times;
      const after = text.slice(match.index + match[0].length + times.length);
      const measure = measureOf(perUnit);
      return {
        amount,
        isUnitPrice,
        ...(measure && { measure }),
        remainText: collapseBlanks(`${text.slice(0, match.index)} ${after}`),
      };
    }
  }
  return undefined;
}
