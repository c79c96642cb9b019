import { command } from '../../core/command';
import { eventsBy } from '../../core/data/event-views';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { instant, today } from '../../core/values/dates';
import { getLedgerData, withLedgerData } from '../rules/classify';

const numberOf = (event: CalendarEvent) => String(getLedgerData(event).voucherNo ?? '');

/** "V-20250514-". */
const DAY_OF_NUMBER = /^V-\d{8}-/;

const numberedOn = eventsBy((event) =>
  event.is_deleted ? undefined : DAY_OF_NUMBER.exec(numberOf(event))?.[0],
);

function highestOf(prefix: string): number {
  const sequences = numberedOn(prefix).map((event) => numberOf(event).slice(prefix.length));
  return Math.max(0, ...sequences.filter((sequence) => /^\d+$/.test(sequence)).map(Number));
}
const numberAt = (prefix: string, sequence: number) => prefix + String(sequence).padStart(2, '0');

const documentsWith = (number: string) =>
  numberedOn(DAY_OF_NUMBER.exec(number)?.[0] ?? '').filter((event) => numberOf(event) === number);

/** Whether a document has this number; `event`: another one than this. */
export const isNumberTaken = (number: string, event?: CalendarEvent) =>
  documentsWith(number).some(({ id }) => id !== event?.id);

/** "V-20250514-03". Two devices that are offline may hand out the same number, until they hear of each other. */
export const generateNextErpVoucherNo = command('generateNextErpVoucherNo', (date: string = ''): string => {
  const prefix = `V-${(date || today()).replaceAll('-', '')}-`;
  return numberAt(prefix, highestOf(prefix) + 1);
});

const byEntry = (a: CalendarEvent, b: CalendarEvent) =>
  instant(a.created_at) - instant(b.created_at) || a.id.localeCompare(b.id);

function withNumber(event: CalendarEvent, voucherNo: string): CalendarEvent {
  const description = event.description?.replace(` ${numberOf(event)}]`, ` ${voucherNo}]`);
  return withLedgerData({ ...event, description }, { voucherNo });
}

/**
 * Of documents with one number the first keeps it, and each later one gets the next. Devices that do this at the same
 * time come to the same numbers.
 */
export function renumberDoubles(entered: Iterable<string>): CalendarEvent[] {
  const events = Array.from(entered, (id) => findRow('cal_events', id) ?? []).flat();
  const highest = new Map<string, number>();
  return [...new Set(events.map(numberOf))].sort().flatMap((number) => {
    const prefix = DAY_OF_NUMBER.exec(number)?.[0];
    if (!prefix) return [];
    const [, ...later] = documentsWith(number).sort(byEntry);
    return later.map((event) => {
      const next = (highest.get(prefix) ?? highestOf(prefix)) + 1;
      highest.set(prefix, next);
      return withNumber(event, numberAt(prefix, next));
    });
  });
}
