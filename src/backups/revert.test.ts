/*
 * Checks that a change can be taken back from history entries without the media their job keeps,
 * just as from full entries. `life` makes a random history of one job, `withoutKeptMedia` shortens
 * its entries, and `withoutChange` undoes each change from both forms. As `withoutChange` reads
 * the shared `state`, the lists there are replaced before each call.
 */
import { expect, test, vi } from 'vitest';
import { anEvent } from '../../test/fixtures';
import { randomOf } from '../../test/random';
import { announceAllRows } from '../core/data/derived';
import { getEventQuoteData } from '../core/data/quote-data';
import { getEventImages, serializeEventImages } from '../core/device/images';
import { state } from '../core/state';
import { withoutKeptMedia } from '../core/sync/merge/history-media';
import { NO_MARKS } from '../core/sync/merge/merge';
import type { AuditLog, CalendarEvent, QuoteAttachment } from '../core/types';
import { withoutChange } from './revert';

vi.mock('../core/toast');

/**
 * Pads the number to 40 characters, so each number gives a different text of a length that base64
 * allows.
 */
const photo = (name: number) => `data:image/jpeg;base64,${`${name}`.padStart(40, 'A')}`;

/** A job's photos and files come and go, are renamed and thrown away. Each change has its entry, the newest first. */
function life(seed: number) {
  const random = randomOf(seed);
  // Goes up with each new photo or file, so that no two are alike. Titles and renamings only read
  // it, so a step may change nothing.
  let count = 0;
  const photos = getEventImages;
  const files = (event: CalendarEvent) => getEventQuoteData(event).files;
  const withPhotos = (list: string[]) => ({ image_data: serializeEventImages(list) });
  const withFiles = (list: QuoteAttachment[]) => ({ quote_data: { items: [], memo: '', files: list } });
  // A place past the end is fine for `toSpliced`: it removes nothing, and a replacement is
  // appended. The deletion has to stay last, since `steps.at(-1)` picks it to bring a deleted job
  // back before anything else happens to it.
  const steps: ((event: CalendarEvent) => Partial<CalendarEvent>)[] = [
    () => ({ title: `title ${count}` }),
    (event) => withPhotos([...photos(event), photo(++count)]),
    (event) => withPhotos(photos(event).toSpliced(random(3), 1)),
    (event) => withPhotos(photos(event).toSpliced(random(2), 1, photo(++count))),
    (event) =>
      withFiles([
        ...files(event),
        { id: `${++count}`, name: 'plan.pdf', dataUrl: `data:application/pdf,${count}` },
      ]),
    (event) => withFiles(files(event).toSpliced(random(2), 1)),
    (event) => withFiles(files(event).map((file) => ({ ...file, name: `plan ${count}.pdf` }))),
    (event) => ({ is_deleted: !event.is_deleted }),
  ];
  let present = anEvent({ ...withFiles([]), image_data: '', is_deleted: false });
  const entries: AuditLog[] = [];
  for (let step = 0; step < 12; step++) {
    const before_data = present;
    present = { ...present, ...(present.is_deleted ? steps.at(-1)! : steps[random(steps.length)]!)(present) };
    entries.unshift({
      id: `${step}`,
      target_type: 'event',
      target_id: present.id,
      before_data,
      after_data: present,
    } as AuditLog);
  }
  return { present, entries };
}

test('a change is taken back the same, though its entry holds only the photos that it took out', () => {
  for (let seed = 0; seed < 40; seed++) {
    const { present, entries } = life(seed);
    const undone = (history: AuditLog[], place: number, events: CalendarEvent[]) => {
      Object.assign(state, { events, auditLogs: history });
      announceAllRows();
      const { before_data, after_data } = history[place]!;
      return { ...withoutChange(before_data as CalendarEvent, after_data as CalendarEvent), ...NO_MARKS };
    };
    const short = entries.map(withoutKeptMedia);
    // Shortening what is already short must change nothing.
    expect(short.map(withoutKeptMedia)).toEqual(short);
    // Each change is undone with the job present. For a job that ends deleted, it is undone with
    // no row too: then the media can come only from the history's entries.
    for (const place of entries.keys()) {
      expect(undone(short, place, [present]), `seed ${seed}, ${place}`).toEqual(
        undone(entries, place, [present]),
      );
      // Deleted for good, out of the trash.
      if (present.is_deleted)
        expect(undone(short, place, []), `seed ${seed}, ${place}, gone`).toEqual(undone(entries, place, []));
    }
  }
});

test('an entry holds no photo that its job goes on having', () => {
  const before = anEvent({ title: 'a', image_data: JSON.stringify([photo(1), photo(2)]) });
  const after = { ...before, title: 'b', image_data: photo(1) };
  // Photo 1 is on both sides, once in a list and once as bare text, and must go from both. Of
  // three `data:` addresses only photo 2's is left.
  const text = JSON.stringify(withoutKeptMedia({ before_data: before, after_data: after } as AuditLog));
  expect([text.split('data:').length - 1, text.includes(photo(2))]).toEqual([1, true]);
});
