/*
 * Checks that forgetEarlierVersions withdraws the two former lists that match on file name,
 * client, goods and day. 'corrected' names the new list's own day, and 'undated' carries the day
 * of its parsedAt. The other two differ in year or client and must stay.
 */
import { expect, test } from 'vitest';
import type { LearnedDb } from './store';
import { forgetEarlierVersions } from './versions';

const aList = (source_hash: string, client: string, date: string, unit_price: number) => ({
  ...{ quote_no: '', client, date, file_name: '단가표.xlsx', source_hash, source_type: 'excel' },
  total_supply_amount: unit_price,
  items: ['현수막', '배너'].map((name) => ({
    ...{ name, specs: '', qty: 1, unit_price, amount: unit_price, category: '' },
  })),
});

test('a corrected price list replaces the former one, and no other of its name', () => {
  const former = [
    aList('corrected', '하늘카페', '2026-03-02', 20_000),
    aList('undated', '하늘카페', '2026-03-05', 20_000),
    aList('last year', '하늘카페', '2025-03-02', 15_000),
    aList('other client', '오월의꽃', '2026-03-02', 30_000),
  ];
  // Eight in the morning, local time: at UTC+9 the ISO text already reads 4 March, so 'undated'
  // matches only if the day is taken in local time.
  const entry = { name: '단가표.xlsx', status: 'learned', parsedAt: new Date(2026, 2, 5, 8).toISOString() };
  const history = new Map(former.map(({ source_hash }) => [source_hash, entry]));
  const db: LearnedDb = { history, quotes: former, cases: [], workspace: '', unsaved: [] };
  // The new list is passed in but never put into db, so the expected result names former sources
  // only.
  const now = aList('new', '하늘카페', '2026-03-02', 25_000);
  forgetEarlierVersions(db, { hash: 'new', fileName: '단가표.xlsx', quotes: [now], cases: [] });
  expect(db.quotes.map(({ source_hash }) => source_hash)).toEqual(['last year', 'other client']);
});
