import { command } from '../command';
import type { CalendarEvent, QuoteData } from '../types';
import { parseJson } from '../values/json';
import { shapeQuoteData } from './row-shapes';

export const EMPTY_QUOTE_DATA: QuoteData = Object.freeze({
  items: Object.freeze([]),
  files: Object.freeze([]),
  memo: '',
}) as QuoteData;

/** The last parse of an event's quote text; beside the event, so that it is never saved or sent. */
const parsed = new WeakMap<object, { text: string; data: QuoteData }>();

function complete(value: unknown): QuoteData {
  if (Array.isArray(value)) return { items: value, files: [], memo: '' };
  if (!value || typeof value !== 'object') return { items: [], files: [], memo: '' };
  const data = value as QuoteData;
  if (!Array.isArray(data.items)) data.items = [];
  if (!Array.isArray(data.files)) data.files = [];
  if (typeof data.memo !== 'string') data.memo = data.memo ? String(data.memo) : '';
  return data;
}

/**
 * The event's quote data, whether it is stored as an object or as text. An object is completed in place;
 * of a text the shared parse is returned: change the event's `quote_data`, not the result.
 */
export function getEventQuoteData(event: Pick<CalendarEvent, 'quote_data'> | null | undefined): QuoteData {
  const raw = event?.quote_data;
  if (!event || !raw) return EMPTY_QUOTE_DATA;
  if (typeof raw === 'object') return complete(raw);
  if (typeof raw !== 'string') return EMPTY_QUOTE_DATA;
  const known = parsed.get(event);
  if (known?.text === raw) return known.data;
  const stored = parseJson(raw);
  if (stored === undefined) return EMPTY_QUOTE_DATA;
  const data = complete(shapeQuoteData(stored));
  parsed.set(event, { text: raw, data });
  return data;
}

// Imports call the function itself: it is read for every event of a list, and nothing wraps it.
command('getEventQuoteData', getEventQuoteData);
