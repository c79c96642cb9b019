/** The unit in which a table's money is printed: "(단위: 천원)", "단가(만원)". */

const WON: Record<string, number> = { 천: 1000, 만: 10_000, 백만: 1_000_000 };
export const MONEY_UNIT = '(백만|천|만)\\s*원';
const NOTED = new RegExp(`단\\s*위[\\s:：/]*${MONEY_UNIT}`);
/** "단위: 1,000원", "Unit: KRW 1,000" */
const IN_THOUSANDS =
  /(?:단\s*위|unit)[\s:：/]*(?:1,?000\s*(?:원|won|krw)|(?:krw|won|₩)\s*(?:1,?000|thousands?)(?!\d))/i;

/** How many won a 1 in thousands (천) is. */
export const wonIn = (unit: string) => WON[unit] ?? 1;
export const notedUnit = (text: string) => NOTED.exec(text)?.[1] ?? (IN_THOUSANDS.test(text) ? '천' : '');
/** "(단위: 천원)" above a table: how many won a printed 1 is. */
export const printedUnitOf = (text: string) => wonIn(notedUnit(text));
