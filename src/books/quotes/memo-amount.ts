import { command } from '../../core/command';
import { parseScheduleSmartTitle } from '../titles/smart-title';

/** The sum that a quote's memo names as its price; 0 when there is none, or more than one that may be meant. */
export const extractAmountFromQuoteMemo = command(
  'extractAmountFromQuoteMemo',
  (memo: string | null | undefined): number => {
    const read = parseScheduleSmartTitle(String(memo ?? ''));
    return read.hasPrice ? read.rawSupplySum : 0;
  },
);
