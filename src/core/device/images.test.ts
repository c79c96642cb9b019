/*
 * Checks that image sources survive being stored as text, and how a data URL's size is estimated.
 */
import { expect, test } from 'vitest';
import type { CalendarEvent } from '../types';
import { estimateDataUrlKB, getEventImages, serializeEventImages } from './images';

const job = (more: Partial<CalendarEvent>): CalendarEvent => ({
  id: 'a',
  title: '',
  start_date: '2026-12-01',
  ...more,
});

test('images survive the way to text and back', () => {
  for (const list of [[], ['data:image/png;base64,AA'], ['https://a/1.jpg', 'data:image/png;base64,AA']]) {
    expect(getEventImages(job({ image_data: serializeEventImages(list) }))).toEqual(list);
  }
  // Text that starts with `[` but doesn't parse counts as one source.
  expect(getEventImages(job({ image_data: '[깨진 글' }))).toEqual(['[깨진 글']);
  // 20,000 characters after the comma × 0.75 / 1024 = 14.6, rounded to 15.
  expect(estimateDataUrlKB(`data:x;base64,${'A'.repeat(20_000)}`)).toBe(15);
});
