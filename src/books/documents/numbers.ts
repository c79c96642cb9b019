import { command } from '../../core/command';
import { eventsBy } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { getLedgerData } from '../rules/classify';

const numberOf = (event: CalendarEvent) => String(getLedgerData(event).voucherNo ?? '');

/** By the number's date: "V-20250514-". */
const numberedOn = eventsBy((event) =>
  event.is_deleted ? undefined : /^V-\d{8}-/.exec(numberOf(event))?.[0],
);

/** "V-20250514-03". Two devices that are offline may hand out the same number; nothing relies on it being unique. */
export const generateNextErpVoucherNo = command('generateNextErpVoucherNo', (date: string = ''): string => {
  const prefix = `V-${(date || today()).replaceAll('-', '')}-`;
  const sequences = numberedOn(prefix).map((event) => numberOf(event).slice(prefix.length));
  const highest = Math.max(0, ...sequences.filter((sequence) => /^\d+$/.test(sequence)).map(Number));
  return prefix + String(highest + 1).padStart(2, '0');
});
