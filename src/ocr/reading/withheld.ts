/**
 * What somebody has earned, on a wage slip or the receipt of one who works for himself: the work costs the gross sum,
 * whatever is withheld of it for the tax office and the insurances, and holds no VAT.
 */
import { unique } from './document';
import { parseMoney, stripNonMoneyCodes } from './text';

const WITHHELD = /원천\s?(?:징수|세)|(?:사업|근로|기타)\s?소득|(?<![\d.])(?:3\.3|8\.8)\s?(?:%|프로|퍼)/;
const PAID_OUT = /실\s?(?:지급|수령|입금)|차인\s?지급|차감\s?지급|세후|공제\s?후/;
const PAID_SUM = new RegExp(`(?:${PAID_OUT.source})[^\\d\\n]{0,8}([\\d,]{4,})`);
const GROSS = /(?:(?:지급|급여)\s?(?:총액|합계|계)|총\s?(?:지급|급여)액|세전)[^\d\n]{0,8}([\d,]{4,})/;
const HAS_VAT = /부가(?:가치)?세|공급\s?가|V\.?A\.?T/i;
/** Of fees, with the local tax. */
const RATES = [0.033, 0.088];

/** A line of such a paper that names no work: "소득세(3%) 60,000". */
export const isWithheldRow = (name: string) =>
  /원천|소득세|주민세|국민연금|(?:건강|고용|요양)\s?보험|공제/.test(name) || PAID_OUT.test(name);

const AMOUNT = /(?<![\d.,-])\d{1,3}(?:,\d{3})+(?![\d,])|(?<![\d.,-])[1-9]\d{3,8}(?![\d.,%년월일-])/g;

export interface Earned {
  /** 0 where only the sum without it is known. */
  gross: number;
}

/** Nothing for any other paper. */
export function readEarned(text: string): Earned | undefined {
  const isFee = WITHHELD.test(text);
  if (HAS_VAT.test(text) || !(isFee || PAID_OUT.test(text))) return undefined;
  const amounts = unique((stripNonMoneyCodes(text).match(AMOUNT) ?? []).map(parseMoney)).sort(
    (a, b) => b - a,
  );
  const has = (sum: number) => amounts.some((amount) => Math.abs(amount - sum) <= 10);
  const isFeeWithTax = (sum: number) =>
    isFee && RATES.some((rate) => has(sum * rate) || has(sum * (1 - rate)));
  const isPaidInPart = (sum: number) =>
    PAID_OUT.test(text) && amounts.some((paid) => paid < sum && paid > sum / 2 && has(sum - paid));
  // A day's wage, of which some hundred won are withheld.
  const paid = parseMoney(text.match(PAID_SUM)?.[1]);
  const isLittleMore = (sum: number) => sum > paid && sum < paid * 1.1;
  const gross =
    amounts.find((sum) => isFeeWithTax(sum) || isPaidInPart(sum)) ??
    (parseMoney(text.match(GROSS)?.[1]) || (amounts.find(isLittleMore) ?? 0));
  return gross || isFee ? { gross } : undefined;
}
