import { command } from '../../core/command';
import type { VatMode } from '../../core/types';
import { applyVatMode } from '../rules/amounts';
import { parseScheduleSmartTitle } from '../titles/smart-title';

/** As much as a list of forty items. What is longer holds terms or a chat, and no price is read there. */
const LONGEST_LIST = 2000;
export const isTooLongForPrice = (memo: string) => memo.length > LONGEST_LIST;
const readMemo = (memo: string) =>
  isTooLongForPrice(memo) ? ({ hasPrice: false } as const) : parseScheduleSmartTitle(memo);

/** The sum that a quote's memo names as its price; 0 when there is none, or more than one that may be meant. */
export const extractAmountFromQuoteMemo = command(
  'extractAmountFromQuoteMemo',
  (memo: string | null | undefined): number => {
    const read = readMemo(String(memo ?? ''));
    return read.hasPrice ? read.rawSupplySum : 0;
  },
);

/** The same as a price of a quote in that VAT mode: "120만원 VAT포함" stays 1,200,000 where VAT comes on top. */
export function priceInMemo(memo: string | undefined, vatMode: VatMode): number {
  const read = readMemo(memo ?? '');
  if (!read.hasPrice) return 0;
  const { vatHint, rawSupplySum } = read;
  if (!vatHint || vatHint === 'none' || vatMode === 'none') return rawSupplySum;
  const { supply, total } = applyVatMode(rawSupplySum, vatHint);
  return vatMode === 'exclusive' ? supply : total;
}
