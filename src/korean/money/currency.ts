/** Sums that aren't in won: "US$ 12.50", "38위안", "단가(USD)". */

const SIGN = String.raw`(?:US|HK)?\s?\$|[€£¥￥]`;
const CODE = '(?<![a-z])(?:USD|EUR|JPY|CNY|RMB|GBP|HKD|TWD|SGD|AUD|CAD|VND|THB)(?![a-z])';
/** "유로폼", "엔진" and "불연" are none. */
const WORD = '(?:달러|불|위안|엔|유로|파운드|元|円)화?(?![가-힣])';
const CURRENCY = `(?:${SIGN}|${CODE}|${WORD})`;
const FIGURE = String.raw`\d[\d,]*(?:\.\d+)?`;

const SUM = new RegExp(
  String.raw`(${SIGN}|${CODE})\s?(${FIGURE})(?:\s?${CODE})?|(?<![\d.,])(${FIGURE})\s?(${CURRENCY})`,
  'gi',
);
const IN_HEADING = new RegExp(
  String.raw`(${SIGN}|${CODE}|(?<=[(/:]\s*|^\s*)${WORD}|외화|(?:달러|위안|엔|유로)화)`,
  'i',
);
const NOTED = new RegExp(
  String.raw`(?:단\s*위|통\s*화|화폐|금액|가격|currency|unit|prices?|amounts?)[^\d\t\n=]{0,12}?(${CURRENCY})(?!\s?\d)|(?:^|[\t\n])\s*[([]\s*(${CURRENCY})\s*[)\]]`,
  'i',
);

/** The currency of a text's first foreign sum, as it is printed; nothing where it has none. */
export function foreignSumIn(text: string): string {
  const [[, sign, , , word] = []] = text.matchAll(SUM);
  return (sign ?? word ?? '').trim();
}
/** "단가(USD)" */
export const currencyOfHeading = (text: string) => IN_HEADING.exec(text)?.[1]?.trim() ?? '';
/** "(단위: USD)" above a table, "All prices in USD" below it. */
export function notedCurrency(text: string): string {
  const [, named, alone] = NOTED.exec(text) ?? [];
  return (named ?? alone ?? '').trim();
}

/** With the bare figures of its foreign sums. */
export const withoutCurrency = (text: string) =>
  text.replace(SUM, (_, _sign, behind?: string, before?: string) => behind ?? before ?? '');
