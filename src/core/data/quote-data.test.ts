/*
 * Checks that quote data stored as text or as an object, unreadable or absent, is read as an
 * object with `items`, `files` and `memo`.
 */
import { describe, expect, test } from 'vitest';
import type { CalendarEvent } from '../types';
import { EMPTY_QUOTE_DATA, getEventQuoteData } from './quote-data';

const job = (more: Partial<CalendarEvent>): CalendarEvent => ({
  id: 'a',
  title: '',
  start_date: '2026-12-01',
  ...more,
});

describe('quote data', () => {
  const items = [{ name: '채널간판', qty: 2, unitPrice: 850_000 }];
  // A memo of 0 is falsy, so it becomes '' and not '0'.
  test.each([
    ['a list as text', JSON.stringify(items), { items, files: [], memo: '' }],
    ['an object without lists', { memo: 0 }, { items: [], files: [], memo: '' }],
    ['unreadable text', '{', EMPTY_QUOTE_DATA],
    ['nothing', null, EMPTY_QUOTE_DATA],
  ])('%s', (_, quote_data, expected) => {
    expect(getEventQuoteData(job({ quote_data: quote_data as never }))).toEqual(expected);
  });
});
