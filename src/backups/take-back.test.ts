/*
 * Checks `takeBack` against a law that is simple to state for one entry, on random lives of six
 * entries, and then on an entry whose fields were changed from both sides. Each life is tried as a
 * list, as a record and as JSON text.
 */
import { expect, test } from 'vitest';
import { randomOf, walksOf } from '../../test/random';
import { takeBack } from './take-back';

const KEYS = ['a', 'b', 'c', 'd', 'e', 'f'];
type Version = number | undefined;

test.each(walksOf('TAKE_BACK', 60))(
  'life %i: what a restore did goes, and what was done since stays',
  (seed) => {
    const below = randomOf(seed);
    // Two of the four choices leave the version alone, so unchanged entries are common; the others
    // give a new version or remove the entry.
    const next = (version: Version) => [version, version, below(3) + 1, undefined][below(4)];
    // A 0 becomes undefined: such an entry isn't there at first.
    const before = KEYS.map(() => next(0) || undefined);
    const after = before.map(next);
    const present = after.map(next);
    // The law, entry by entry: nobody has touched it since, or somebody has.
    const expected = KEYS.map((_, n) => (present[n] === after[n] ? before[n] : present[n]));

    const listOf = (versions: Version[]) =>
      KEYS.flatMap((id, n) => (versions[n] === undefined ? [] : [{ id, version: versions[n] }]));
    const recordOf = (versions: Version[]) =>
      Object.fromEntries(listOf(versions).map(({ id, version }) => [id, { version }]));
    // Entries that come back are put behind those that stayed, so lists are compared in order of
    // id.
    const byId = (list: unknown) =>
      (list as { id: string }[]).toSorted((one, other) => one.id.localeCompare(other.id));
    expect(byId(takeBack(listOf(present), listOf(after), listOf(before)))).toEqual(listOf(expected));
    expect(takeBack(recordOf(present), recordOf(after), recordOf(before))).toEqual(recordOf(expected));
    const texts = [present, after, before].map((versions) => JSON.stringify(recordOf(versions)));
    expect(JSON.parse(String(takeBack(texts[0], texts[1], texts[2])))).toEqual(recordOf(expected));
  },
);

test('of an entry that both have changed, each field says for itself', () => {
  const [before, after] = [
    { id: 'a', name: '배너', price: 1 },
    { id: 'a', name: '현수막', price: 2 },
  ];
  // The name is as the restore left it and goes back to 배너; the price went from 1 to 2 to 3, so 3
  // stays.
  expect(takeBack([{ ...after, price: 3 }], [after], [before])).toEqual([{ ...before, price: 3 }]);
  // It came by the restore, and somebody works with it.
  expect(takeBack([{ ...after, price: 3 }], [after], undefined)).toEqual([{ ...after, price: 3 }]);
});
