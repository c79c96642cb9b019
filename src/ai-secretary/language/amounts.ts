/** Reads money from a spoken sentence. Without a unit a number is no amount. */

const NUMBER = String.raw`\d+(?:\.\d+)?`;
const COUNTERS =
  '개|장|매|식|ea|세트|건|대|벌|박스|통|롤|권|부|명|인|곳|층|차|회|번|평|미터|mm|cm|m|월|일|시(?!공|안|트)|분|년|주';
/** What follows a number that counts things or names a day, and so is no money: 50만 2개, 12만 3월 5일. */
const COUNTED = String.raw`\d|(?:${COUNTERS})|\s+(?:${COUNTERS})(?![가-힣])|\s*[-/:.x×*]\s*\d`;

const HUNDRED_MILLIONS = new RegExp(
  String.raw`(${NUMBER})\s*억(?:\s*(${NUMBER})\s*천)?(?:\s*(\d)\s*백(?=\s*\d*\s*만))?(?:\s*(${NUMBER})\s*만)?`,
);
const NO_COUNT = String.raw`(?!\s*(?:개|장|매))`;
const TEN_THOUSANDS = new RegExp(
  String.raw`(?:(${NUMBER})\s*천\s*)?(?:(${NUMBER})\s*백\s*)?(${NUMBER})?\s*만` +
    String.raw`(?:\s*(${NUMBER})\s*천${NO_COUNT})?(?:\s*(\d)\s*백${NO_COUNT})?(?:\s*(\d{1,4})(?!백|천|${COUNTED}))?`,
  'i',
);
const THOUSANDS = new RegExp(String.raw`(${NUMBER})\s*천\s*(?:(\d)\s*백\s*)?원`);
const PLAIN = /(\d{2,})\s*원/;

const at = (match: RegExpMatchArray, group: number) => Number(match[group] ?? 0);

/** The first amount in 만 that has a number: "만" alone means "only". */
function inTenThousands(text: string): RegExpMatchArray | undefined {
  for (const match of text.matchAll(new RegExp(TEN_THOUSANDS, 'gi'))) {
    if (match[1] || match[2] || match[3]) return match;
  }
  return undefined;
}

/** Whole won, 0 when the text names no amount. The largest unit counts, wherever it stands. */
export function parseKoreanAmountFromText(said: string): number {
  const text = said.replace(/(?<=\d),(?=\d{3})/g, '');
  const big = HUNDRED_MILLIONS.exec(text);
  if (big) return Math.round(at(big, 1) * 1e8 + at(big, 2) * 1e7 + at(big, 3) * 1e6 + at(big, 4) * 1e4);
  const middle = inTenThousands(text);
  if (middle) {
    const tenThousands = at(middle, 1) * 1000 + at(middle, 2) * 100 + at(middle, 3);
    return Math.round(tenThousands * 1e4 + at(middle, 4) * 1000 + at(middle, 5) * 100 + at(middle, 6));
  }
  const small = THOUSANDS.exec(text);
  if (small) return Math.round(at(small, 1) * 1000 + at(small, 2) * 100);
  return Number(PLAIN.exec(text)?.[1] ?? 0);
}

const BARE_SUM = new RegExp(
  String.raw`(?<![\d.,/:x×*-])(?!20\d\d(?!\d))(?:\d{1,3}(?:,\d{3})+|\d{4,9})(?!,?\d|${COUNTED})`,
  'i',
);
/**
 * Puts the 원 behind the 1,980,000 of a text that names no other sum. It may as well be a size, so whatever is booked
 * from it needs a card.
 */
export const nameBareSum = (text: string) =>
  parseKoreanAmountFromText(text) ? text : text.replace(BARE_SUM, '$&원');

/** Every amount as it is said, to be cut out of a title. */
export const AMOUNT_WORDS = [
  new RegExp(String.raw`${HUNDRED_MILLIONS.source}\s*(?:만\s*)?원?`, 'g'),
  new RegExp(String.raw`(?=\d)${TEN_THOUSANDS.source}\s*원?`, 'gi'),
  new RegExp(THOUSANDS.source, 'g'),
  /[\d,]{2,}\s*원/g,
];

/** How many amounts a text names. Of several, the reader can't know which one is meant. */
export function countAmounts(text: string): number {
  let [rest, count] = [text, 0];
  for (const pattern of AMOUNT_WORDS) {
    rest = rest.replace(pattern, () => {
      count++;
      return ' ';
    });
  }
  return count;
}

/**
 * An amount that a model or a form gives, in whole won. A plain number is what it says; anything else is read like a
 * sentence, or not at all: cutting the letters out of "50,000원 (VAT 5,000원)" would make one number of two.
 */
export function readWon(value: unknown): number {
  const text = String(value ?? '')
    .trim()
    .replace(/^₩\s*/, '');
  const isPlain = /^-?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?$/.test(text);
  return isPlain
    ? Math.max(0, Math.round(Number(text.replaceAll(',', ''))))
    : parseKoreanAmountFromText(text);
}
