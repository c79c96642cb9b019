/*
 * Builds small rows by hand and checks what survives when a device and the cloud hold different
 * versions of the same row. Times are millisecond offsets from one fixed moment, so the numbers
 * given to the helpers decide which side is later. Saved rows go through the plain later-wins
 * path, while rows with a pending mark go through the three-way merge, which compares both sides
 * with `_base` and, in some tests, with `_sent`. Single rows are passed to mergeRow and whole
 * lists to mergeCloudRowsWithLocalImages, which also reads and clears the images held on the
 * device. Those live in a map that replaces localStorage and is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { getLocalImageCache, saveLocalImageCache } from '../../device/local-images';
import type { CalendarEvent, ClientRecord, Memo, WorkspaceUser } from '../../types';
import { computeCalImgFingerprint } from './image-sources';
import { isPending, mergeCloudRowsWithLocalImages, mergeRow } from './merge';
import { momentOf } from './moments';

const memory = new Map<string, string>();
beforeEach(() => {
  memory.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => memory.get(key) ?? null,
    setItem: (key: string, text: string) => memory.set(key, text),
  });
});

/**
 * Months count from 0 in Date.UTC, so this is noon on 1 December 2026.
 */
const NOON = Date.UTC(2026, 11, 1, 12);
/** As the page writes a moment, and as the database does. */
const at = (ms: number) => new Date(NOON + ms).toISOString();
/**
 * Turns "12:00:00.000Z" into "12:00:00.000000+00:00". Equal moments therefore differ as text,
 * which takes the tests past mergeRow's shortcut for identical strings and makes them depend on
 * momentOf.
 */
const cloudAt = (ms: number) => at(ms).replace('Z', '000+00:00');
/**
 * The default title names the side, so a test can tell from the title alone whose version won.
 */
const event = (more: Partial<CalendarEvent>): CalendarEvent => ({
  id: 'a',
  title: 'local',
  start_date: '2026-12-01',
  ...more,
});
const inCloud = (ms: number, more: Partial<CalendarEvent> = {}) =>
  event({ title: 'cloud', updated_at: cloudAt(ms), ...more });
/**
 * The base is spread first, so fields that a test doesn't change equal the base and count as
 * untouched. The mark is in microseconds, hence the factor 1000, and has to match the moment in
 * `updated_at`: mergeRow compares the two to recognize its own version coming back.
 */
const pending = (ms: number, base: CalendarEvent | undefined, more: Partial<CalendarEvent> = {}) =>
  event({ ...base, updated_at: at(ms), _pendingSync: (NOON + ms) * 1000, _base: base, ...more });

test.each([
  ['the later version holds: here', event({ updated_at: at(1) }), inCloud(0), 'local'],
  ['the later version holds: there', event({ updated_at: at(0) }), inCloud(1), 'cloud'],
  ['of equal ones the cloud’s', event({ updated_at: at(0) }), inCloud(0), 'cloud'],
  [
    'a change that stands on the cloud’s version',
    pending(5, inCloud(0), { title: 'new' }),
    inCloud(0),
    'new',
  ],
  [
    'the same from a clock that is slow',
    pending(-60_000, inCloud(-90_000), { title: 'new' }),
    inCloud(-90_000),
    'new',
  ],
])('%s', (_, local, cloud, title) => {
  // With the slow clock the change is stamped 60 s before noon and the cloud's version 90 s
  // before. The cloud's moment isn't later than that of `_base`, so the local row is returned as
  // it is, without comparing any fields.
  expect(mergeRow('cal_events', local, cloud).title).toBe(title);
});

test('the mark goes when the cloud has exactly this version', () => {
  const base = inCloud(0);
  // Both moments and the mark are equal, so the cloud's copy is adopted. Keys that start with an
  // underscore aren't carried over, and the row stops being pending.
  expect(isPending(mergeRow('cal_events', pending(5, base), inCloud(5)))).toBe(false);
  // The cloud has confirmed version 5, but the device is already at 6 with another title. That
  // difference still has to be sent, so the result stays pending.
  expect(isPending(mergeRow('cal_events', pending(6, base, { title: 'newer' }), inCloud(5)))).toBe(true);
});

const photo = (name: string) => `https://cloud/storage/v1/object/${name}.webp`;
const tasks = (...done: boolean[]) => done.map((isDone, i) => ({ text: `step ${i}`, done: isDone }));
const file = (id: string) => ({ id, name: id, dataUrl: photo(id) });
const quote = (price: number, ...files: string[]) => ({
  items: [{ name: 'sign', unitPrice: price }],
  files: files.map(file),
  memo: '',
});

test('of the firm’s profile each side’s change holds, field by field', () => {
  const profile = (fields: object, ms: number): Memo => ({
    id: 'profile',
    scope: 'supplier_cfg',
    content: JSON.stringify({ bankAccount: 'old', telFax: 'old', ...fields }),
    updated_at: cloudAt(ms),
  });
  const base = profile({}, 0);
  // The cloud's version is at 2, so the device's is once the earlier and once the later one. The
  // result must not depend on that, as the sides changed different fields.
  for (const ms of [1, 3]) {
    const mine = { ...profile({ telFax: 'new' }, ms), _pendingSync: (NOON + ms) * 1000, _base: base };
    const merged = mergeRow('cal_memos', mine, profile({ bankAccount: 'new' }, 2));
    expect(JSON.parse(merged.content!)).toEqual({ bankAccount: 'new', telFax: 'new' });
  }
});

test.each([true, false])(
  'what two devices add to the firm’s lists holds, once each (list known: %s)',
  (isKnown) => {
    const kind = (id: string, name = id) => ({ id, name });
    const price = (label: string) => ({ label, name: 'sign' });
    // When the list isn't known, `created_at` differs between the two sides. Together with the
    // missing `_base` this makes mergeRow treat them as two lists begun independently.
    const lists = (ms: number, kinds: object[], steps: string[], prices: object[], fixed: object): Memo => ({
      id: 'lists',
      scope: 'firm_lists',
      content: JSON.stringify({ kinds: [kind('a'), ...kinds], steps, prices, fixed }),
      created_at: cloudAt(isKnown ? 0 : ms),
      updated_at: cloudAt(ms),
    });
    const base = lists(0, [], ['survey'], [price('+A')], {});
    // Both sides add "crane" under different ids, c1 and c2. It is expected once, so equal names
    // have to count as the same entry.
    const here = [kind('b'), kind('c1', 'crane')];
    const there = [kind('d'), kind('c2', 'crane')];
    for (const ms of [1, 3]) {
      const own = lists(ms, here, ['survey', 'paint'], [price('+A'), price('+B')], { b: 1 });
      // Without a base the row has just its own sent version. For ms = 3 that one is later than
      // the cloud's 2, and if it counted as known, the cloud's row would be taken for outdated and
      // its additions lost. mergeRow therefore sets `_sent` aside for lists that were made twice.
      const mine = {
        ...{ ...own, _pendingSync: (NOON + ms) * 1000 },
        ...(isKnown ? { _base: base } : { _sent: [own] }),
      };
      const theirs = lists(2, there, ['survey', 'key'], [price('+A'), price('+C')], { c: 1 });
      // The last argument says that the row was just read from the cloud. Without it, a device at
      // 3 that has no base would return its own row at once, because 2 isn't later than 3.
      const { kinds, steps, prices, fixed } = JSON.parse(
        mergeRow('cal_memos', mine, theirs, undefined, true).content!,
      );
      expect(kinds.map(({ name }: { name: string }) => name).sort()).toEqual(['a', 'b', 'crane', 'd']);
      expect(steps.sort()).toEqual(['key', 'paint', 'survey']);
      expect(prices.map(({ label }: { label: string }) => label).sort()).toEqual(['+A', '+B', '+C']);
      expect(fixed).toEqual({ b: 1, c: 1 });
    }
  },
);

test('of a client’s ledger settings each side’s change holds', () => {
  const client = (memo: string, ms: number): ClientRecord => ({
    id: 'client',
    memo,
    updated_at: cloudAt(ms),
  });
  // Each bracketed setting is merged by itself. Against this base the device changes the account,
  // while the cloud changes the tax and adds free text at the end, so all three changes are
  // expected in one memo.
  const base = client('[매출거래처] [세금: vat_10] [계좌: 농협 1]', 0);
  const mine = {
    ...client('[매출거래처] [세금: vat_10] [계좌: 국민 2]', 1),
    ...{ _pendingSync: (NOON + 1) * 1000, _base: base },
  };
  const theirs = client('[매출거래처] [세금: no_vat] [계좌: 농협 1] 월말 결제', 2);
  expect(mergeRow('cal_clients', mine, theirs).memo).toBe(
    '[매출거래처] [세금: no_vat] [계좌: 국민 2] 월말 결제',
  );
});

test('two visits of a series that two devices have moved stay away from their old days', () => {
  const base = inCloud(0, { recurrence_type: 'weekly', excluded_dates: ['2026-12-08'] });
  const mine = pending(2, base, { excluded_dates: ['2026-12-08', '2026-12-15'] });
  const theirs = inCloud(1, { ...base, excluded_dates: ['2026-12-08', '2026-12-22'] });
  // Spreading `base` into `theirs` brought back the base's time, so the later one is set again
  // here. With the base's own moment the cloud's row would count as nothing new, and 22 December
  // would be missing.
  expect(mergeRow('cal_events', mine, { ...theirs, updated_at: cloudAt(1) }).excluded_dates?.sort()).toEqual([
    '2026-12-08',
    '2026-12-15',
    '2026-12-22',
  ]);
});

test('a job that one device puts off and another one moves has only the pauses of its own days', () => {
  const base = inCloud(0, { end_date: '2026-12-03', recurrence_type: 'none', excluded_dates: [] });
  const putOff = { end_date: '2026-12-16', excluded_dates: ['2026-12-08', '2026-12-09', '2026-12-10'] };
  const moved = { start_date: '2026-12-08', end_date: '2026-12-10' };
  const merged = (mine: Partial<CalendarEvent>, theirs: Partial<CalendarEvent>) =>
    mergeRow('cal_events', pending(2, base, mine), { ...base, ...theirs, updated_at: cloudAt(1) });
  // The device's change, at 2, is later than the cloud's, at 1, so its date range holds. The
  // pauses from 8 to 10 December would cover that whole range and leave the job without a day, so
  // they must not be joined to it.
  expect(merged(moved, putOff)).toMatchObject({ ...moved, excluded_dates: [] });
  // `putOff` doesn't touch the start, yet the start stays 1 December and doesn't become the other
  // side's 8 December: range and pauses are taken together from one side.
  expect(merged(putOff, moved)).toMatchObject({ start_date: '2026-12-01', ...putOff });
});

test('two changes of one row while offline: both are kept, whoever was later', () => {
  const base = inCloud(0, {
    location: 'old',
    amount: 100,
    start_date: '2026-12-01',
    end_date: '2026-12-01',
    subtasks: tasks(false, false),
    image_data: photo('1'),
    quote_data: quote(100, 'drawing'),
  });
  const onSite = {
    location: 'moved',
    start_date: '2026-12-20',
    end_date: '2026-12-20',
    subtasks: tasks(true, false),
    image_data: JSON.stringify([photo('1'), photo('site')]),
    quote_data: quote(100, 'drawing', 'receipt'),
  };
  const inOffice = {
    title: 'renamed',
    end_date: '2026-12-03',
    subtasks: [...tasks(false, false), { text: 'paint', done: false }],
    image_data: photo('office'),
    quote_data: quote(250, 'drawing'),
    amount: 250,
  };
  const merge = (siteAt: number, officeAt: number) => {
    const merged = mergeRow('cal_events', pending(siteAt, base, onSite), {
      ...base,
      ...inOffice,
      updated_at: cloudAt(officeAt),
    });
    // The combined row is a new version, later than both, so that either side's copy gives way to
    // it. Its mark and its `updated_at` must stand for the same moment.
    expect(merged._pendingSync).toBeGreaterThan((NOON + Math.max(siteAt, officeAt)) * 1000);
    expect(momentOf(merged.updated_at)).toBe(merged._pendingSync);
    expect(merged).toMatchObject({
      title: 'renamed',
      location: 'moved',
      amount: 250,
      subtasks: [...tasks(true, false), { text: 'paint', done: false }],
    });
    // The office replaced photo 1 and the site added one. Photo 1 is in the base but gone from the
    // office's version, so it counts as removed and isn't brought back by the site's copy.
    expect(JSON.parse(merged.image_data!).toSorted()).toEqual([photo('office'), photo('site')]);
    expect(merged.quote_data).toMatchObject({ files: [file('drawing'), file('receipt')] });
    return merged;
  };
  // A date range is one thing: half of one and half of the other would end before it begins.
  expect(merge(5, 9)).toMatchObject({ start_date: '2026-12-01', end_date: '2026-12-03' });
  // The office changed just the end, so merging field by field would give a job from 20 to 3
  // December.
  expect(merge(9, 5)).toMatchObject({ start_date: '2026-12-20', end_date: '2026-12-20' });
});

test.each([
  ['both add', 'note\nmine', 'note\n\n[sizes]\n3 m', 'note\n\n[sizes]\n3 m\n\nmine'],
  ['one rewrites, one adds', 'new note', 'note\n\n[sizes]', 'new note\n\n[sizes]'],
  ['one adds, one rewrites', 'note\n\n[sizes]', 'new note', 'new note\n\n[sizes]'],
  ['both rewrite the same line', 'mine', 'theirs', 'theirs'],
  [
    'they built on what was sent from here',
    'note\nsent\nmine',
    'note\nsent\ntheirs',
    'note\nsent\ntheirs\n\nmine',
  ],
])('the notes of a job, when %s', (_, own, theirs, merged) => {
  const base = inCloud(0, { description: 'note' });
  const cloud = { ...base, description: theirs, updated_at: cloudAt(9) };
  // The cloud's version, at 9, is later than the device's, at 5. That is why its line holds where
  // both rewrote the same one, and why added lines from here follow the cloud's text.
  expect(mergeRow('cal_events', pending(5, base, { description: own }), cloud).description).toBe(merged);
});

test.each([
  ['work', 'bolts\nsilicone\n\nacrylic'],
  ['ai_memory', 'bolts\nsilicone'],
])('what two devices add to a memo of scope %s', (scope, content) => {
  const base: Memo = { id: 'm', scope, content: 'bolts', updated_at: cloudAt(0) };
  const own = { ...base, content: 'bolts\nacrylic', updated_at: at(5), _pendingSync: 1, _base: base };
  const theirs = { ...base, content: 'bolts\nsilicone', updated_at: cloudAt(9) };
  // In the scope `work` both additions are kept. In `ai_memory` the content isn't joined: the
  // later version, the cloud's at 9, replaces it and "acrylic" is gone.
  expect(mergeRow('cal_memos', own, theirs).content).toBe(content);
});

test('a photo that a colleague’s device has stored first is still one photo', () => {
  const inline = 'data:image/png;base64,AAAA';
  // The stored file's name contains the fingerprint of the inline picture, which is all that links
  // the two here. Without that match the job would end up with two photos.
  const stored = photo(`ev_${computeCalImgFingerprint(inline)}`);
  const local = pending(4, inCloud(0), { image_data: inline });
  expect(mergeRow('cal_events', local, inCloud(9, { image_data: stored })).image_data).toBe(stored);
});

test('what others took over from here is no change of theirs, though the cloud never confirmed it', () => {
  const base = inCloud(0, { location: 'old', amount: 100 });
  const sent = { ...base, location: 'sent', updated_at: at(2) };
  // Compared with the base alone, the cloud's "sent" would look like a change from "old" and,
  // being later, would beat "corrected". `_sent` shows that this value came from here, so just the
  // amount counts as theirs.
  const local = pending(4, base, { location: 'corrected', _sent: [sent] });
  const theirs = { ...sent, amount: 250, updated_at: cloudAt(9) };
  expect(mergeRow('cal_events', local, theirs)).toMatchObject({ location: 'corrected', amount: 250 });
});

test('what another device has changed and taken back stays taken back, though this one had sent the same', () => {
  const base = inCloud(0, { end_date: '2026-12-03', payment_status: 'unpaid' });
  const paid = { ...base, payment_status: 'paid', updated_at: at(2) };
  const local = pending(2, base, { payment_status: 'paid', _sent: [paid] });
  const putOff = { ...base, end_date: '2026-12-16', updated_at: cloudAt(3) };
  const met = mergeRow('cal_events', local, putOff);
  expect(met).toMatchObject({ payment_status: 'paid', end_date: '2026-12-16' });
  // After the first merge the base ends on 16 December, and the sent version has been carried over
  // to that date too. Had it kept its original 3 December, the cloud's return to the 3rd would be
  // taken for an echo of this device, and the 16th would stay.
  expect(mergeRow('cal_events', met, { ...base, updated_at: cloudAt(9) })).toMatchObject({
    payment_status: 'paid',
    end_date: '2026-12-03',
  });
});

test('a row that the cloud lacks stays while it is unsent or quite new', () => {
  const now = Date.now();
  const touched = (id: string, secondsAgo: number, more: Partial<CalendarEvent> = {}) =>
    event({ id, updated_at: new Date(now - secondsAgo * 1000).toISOString(), ...more });
  // The limit is 45 s, so 44 is kept and 46 is not. The fast clock's row lies an hour ahead, and
  // the distance counts in both directions. The row without any time gives NaN, which fails the
  // comparison and drops it. A pending mark outweighs both age and deletion.
  const local = [
    touched('fresh', 44),
    touched('old', 46),
    touched('of a fast clock', -3600),
    touched('trashed', 1, { is_deleted: true }),
    touched('unsent', 1e6, { _pendingSync: 1, is_deleted: true }),
    event({ id: 'timeless' }),
    event({ id: 'a', updated_at: at(0) }),
  ];
  // Kept local rows come before the cloud's and in reverse order, so `unsent` precedes `fresh`.
  expect(mergeCloudRowsWithLocalImages([inCloud(0)], local).map((row) => row.id)).toEqual([
    'unsent',
    'fresh',
    'a',
  ]);
  // Anything but an array isn't taken for an empty cloud list: all local rows are returned, even
  // those that the rules above would drop.
  expect(mergeCloudRowsWithLocalImages(null, local)).toEqual(local);
});

test('media that the cloud’s copy lacks stays on the device that has it', () => {
  const inline = `data:image/png;base64,${'A'.repeat(50)}`;
  const pdf = { id: 'f', name: 'plan.pdf', dataUrl: 'data:application/pdf;base64,AAAA' };
  const quoteWith = (dataUrl: string) => ({ items: [], memo: '', files: [{ ...pdf, dataUrl }] });
  const local = event({ updated_at: at(0), image_data: inline, quote_data: quoteWith(pdf.dataUrl) });
  expect(
    mergeRow('cal_events', local, inCloud(1, { image_data: '', quote_data: quoteWith('') })),
  ).toMatchObject({ title: 'cloud', image_data: inline, quote_data: quoteWith(pdf.dataUrl) });
  saveLocalImageCache('a', inline);
  // The local list is empty, so the picture can come just from the images stored on the device.
  expect(mergeCloudRowsWithLocalImages([inCloud(1)], [])[0]).toMatchObject({ image_data: inline });
  // Now the cloud has a stored photo, which replaces the inline one. The copy held on the device
  // is no longer needed and is cleared, as the last check shows.
  expect(mergeCloudRowsWithLocalImages([inCloud(1, { image_data: photo('1') })], [local])[0]).toMatchObject({
    image_data: photo('1'),
  });
  expect(getLocalImageCache('a')).toBe('');
});

test('whoever has read a message has read it in every version', () => {
  const message = (ms: number, readBy: string[], more: Partial<Memo> = {}): Memo => ({
    id: 'm',
    scope: 'chat',
    title: JSON.stringify({ room: 'ALL', readBy }),
    updated_at: at(ms),
    ...more,
  });
  const readers = (memo: Memo) => JSON.parse(memo.title!).readBy;
  expect(readers(mergeRow('cal_memos', message(5, ['a', 'b']), message(0, ['a', 'c'])))).toEqual([
    'a',
    'b',
    'c',
  ]);
  // The cloud's message wins by time, but its reader list lacks a and b. They are added from the
  // losing version.
  expect(readers(mergeRow('cal_memos', message(0, ['a', 'b']), message(5, ['c'])))).toEqual(['a', 'b', 'c']);
  const unsent = mergeRow(
    'cal_memos',
    message(3, ['a', 'b'], { _pendingSync: (NOON + 3) * 1000, _base: message(0, ['a']) }),
    message(5, ['a', 'c']),
  );
  expect(readers(unsent)).toEqual(['a', 'b', 'c']);
  // The cloud doesn't know yet that b has read the message, so the combined row must still be
  // sent.
  expect(isPending(unsent)).toBe(true);
});

test.each([
  ['saved', {}],
  ['with an unsent change', { name: '박경리', updated_at: at(9), _pendingSync: (NOON + 9) * 1000 }],
])('the finance flag of a user, %s, ends with the role that it came with', (_, change) => {
  const stored: WorkspaceUser = { id: 'u', name: '박', role: 'manager', updated_at: cloudAt(0) };
  const local: WorkspaceUser = { ...stored, can_view_finance: true, _base: stored, ...change };
  // The cloud's row has no finance flag, and a missing field is normally kept from the device. The
  // changed role is what removes it, even when the device's own change, at 9, is later than the
  // cloud's, at 5.
  const demoted = mergeRow('cal_users', local, { ...stored, role: 'staff', updated_at: cloudAt(5) });
  expect([demoted.role, demoted.can_view_finance]).toEqual(['staff', undefined]);
});
