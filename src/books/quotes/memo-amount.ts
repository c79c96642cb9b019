import { command } from '../../core/command';
import { parseKoreanMoneyValue } from '../../korean/money';
import { sumOf } from '../rules/amounts';
import { parseScheduleSmartTitle } from '../titles/smart-title';

/** Years, months, days, digit groups joined by hyphens (dates, phone and account numbers), and sizes. */
const NOT_A_PRICE =
  /\d+[년월일]|\d+(?:-\d+)+(?![\d,]*\s*만)|(?:\d[\d,.]*\s*[×x*]\s*)?\d[\d,.]*\s*(?:mm|㎡|m²)/gi;
const TEN_THOUSANDS = /(\d[\d,]*(?:\.\d+)?)\s*만(?:\s*(\d+(?:\.\d+)?)\s*천)?/g;
const PLAIN_AMOUNT = /\d{1,3}(?:,\d{3})+|\d{4,}/g;

const numberOf = (digits = '0') => Number(digits.replaceAll(',', ''));

const sumOfTenThousands = (text: string) =>
  sumOf([...text.matchAll(TEN_THOUSANDS)], ([, tenThousands, thousands]) =>
    Math.round(numberOf(tenThousands) * 10_000 + numberOf(thousands) * 1000),
  );

const sumOfPlainAmounts = (text: string) =>
  sumOf(text.match(PLAIN_AMOUNT) ?? [], (digits) => {
    const amount = numberOf(digits);
    return amount >= 1000 && amount < 10_000_000_000 ? amount : 0;
  });

/** The won amount written in a quote's memo; 0 when there is none. */
export const extractAmountFromQuoteMemo = command(
  'extractAmountFromQuoteMemo',
  (memo: string | null | undefined): number => {
    const text = String(memo ?? '')
      .replace(NOT_A_PRICE, ' ')
      .trim();
    if (!text) return 0;
    const asTitle = parseScheduleSmartTitle(text);
    if (asTitle.hasPrice) return asTitle.rawSupplySum;
    return parseKoreanMoneyValue(text) || sumOfTenThousands(text) || sumOfPlainAmounts(text);
  },
);
