/*
 * Checks what leaves the device for the cloud: the cleaned copy of a row, its pictures, and the
 * names of files. Lists of input and expected output run through `sanitizeCloudPayload` and the
 * image helpers, with `localStorage` replaced by a map that is emptied before each test, so
 * nothing stored there carries over. The last test reads `cloud/schema.sql` itself and holds it
 * against `CLIENT_COLUMNS`.
 */
import fs from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import { getLocalImageCache } from '../../device/local-images';
import { CLIENT_COLUMNS } from '../../types';
import {
  computeCalImgFingerprint,
  isImageSourceUrl,
  sanitizeCalStorageWsFolder,
  stripUnuploadedBase64FromImageField,
} from './image-sources';
import { IMAGE_LEFT_OUT, sanitizeCloudPayload } from './tables';

const memory = new Map<string, string>();
beforeEach(() => {
  memory.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => memory.get(key) ?? null,
    setItem: (key: string, text: string) => memory.set(key, text),
  });
});

/**
 * The 22 characters of the prefix count towards `length`, so the limits below can be tested to the
 * exact character.
 */
const inline = (length: number) => 'data:image/png;base64,'.padEnd(length, 'A');
const stored = 'https://cloud/storage/v1/object/public/x';
const USER = '00000000-0000-4000-8000-000000000001';

// An event always gets an `owner_id`, null unless it is a UUID. An empty `end_date` first becomes
// null and then takes the `start_date`, while an empty `recurrence_until` stays null. Tables
// without a column list, such as `tq_email_logs`, lose only the keys that begin with `_`.
test.each([
  ['tq_events', { owner_id: 'me', _pendingSync: 1, deleted_at: 'x' }, { owner_id: null }],
  [
    'tq_events',
    { start_date: '2026-12-01', end_date: '' },
    { start_date: '2026-12-01', end_date: '2026-12-01', owner_id: null },
  ],
  ['tq_events', { owner_id: USER, recurrence_until: '' }, { owner_id: USER, recurrence_until: null }],
  [
    'tq_events',
    { title: '😀 cut \ud83d', subtasks: [{ text: 'a\0b' }] },
    { title: '😀 cut ', subtasks: [{ text: 'ab' }], owner_id: null },
  ],
  ['tq_users', { name: 'n', can_view_finance: true, _isSeed: true }, { name: 'n' }],
  ['tq_clients', { client_name: 'c', role: 'purchase', created_at: 'x' }, { client_name: 'c' }],
  ['tq_email_logs', { status: 'sent', _base: {} }, { status: 'sent' }],
  [
    'tq_audit_logs',
    { before_data: { title: 't', image_data: inline(400_000) }, after_data: null },
    { before_data: { title: 't', image_data: IMAGE_LEFT_OUT }, after_data: null },
  ],
])('of a row of %s goes what the cloud knows: %o', (table, row, sent) => {
  const local = { id: 'a', workspace_id: 'other', ...row };
  // `toEqual` passes over undefined fields; an event without dates gets an `end_date` of
  // undefined.
  expect(sanitizeCloudPayload(local, table, 'nv-1')).toEqual({ id: 'a', workspace_id: 'nv-1', ...sent });
  // The row stays in use on the device, so cleaning must not write into it.
  expect(local).toEqual({ id: 'a', workspace_id: 'other', ...row });
});

test('a post-it goes out complete, its large picture stays here', () => {
  const picture = inline(400_000);
  expect(sanitizeCloudPayload({ id: 'm', image_data: picture, custom_width: 9 }, 'tq_memos', 'nv-1')).toEqual(
    {
      id: 'm',
      workspace_id: 'nv-1',
      scope: 'work',
      title: '',
      content: '',
      owner_id: null,
      owner_name: '관리자',
      color: '#fef08a',
      image_data: '',
      is_pinned: false,
      is_done: false,
      is_deleted: false,
      custom_height: null,
    },
  );
  // The picture is kept under the row's id before the payload's copy is emptied; in the other
  // order it would be lost.
  expect(getLocalImageCache('m')).toBe(picture);
});

// 319,999 characters still travel, 320,000 don't. A list with one source left comes back as that
// plain address, not as JSON.
test.each([
  ['the longest that may travel', inline(319_999), inline(319_999)],
  ['one character more', inline(320_000), ''],
  ['of a list what may travel', JSON.stringify([inline(400_000), stored]), stored],
  ['an address', stored, stored],
])('inline images: %s', (_, value, sent) => {
  expect(stripUnuploadedBase64FromImageField(value)).toBe(sent);
});

test('files are named by their content and their workspace', () => {
  // A fixed result, because another fingerprint would give the same content a new name.
  expect(computeCalImgFingerprint('abc')).toBe('f32dabb565179049_3');
  const folders = ['nv-123456', 'ABC 사무실', '', 'x'.repeat(49)].map(sanitizeCalStorageWsFolder);
  expect(folders).toEqual([
    'nv-123456',
    'ABC_3eb45395',
    'default',
    expect.stringMatching(/^x{16}_[0-9a-f]{8}$/),
  ]);
  const sources = [
    inline(50),
    stored,
    'https://x/a.PNG?v=1',
    'https://x/a.pdf',
    'data:application/pdf;base64,A',
  ];
  expect(sources.map(isImageSourceUrl)).toEqual([true, true, true, false, false]);
});

test('the cloud has a column for every field of a client’s card, also where its table exists already', () => {
  const schema = fs.readFileSync('cloud/schema.sql', 'utf8');
  // Without a match `table` is empty, and the comparison of the first columns fails instead of
  // passing unnoticed.
  const [, table = ''] = /create table if not exists public\.tq_clients \((.*?)\n\);/s.exec(schema) ?? [];
  const first = Array.from(table.matchAll(/^ {2}(\w+) /gm), ([, name]) => name);
  // The table of the first version: what comes later must be added to the tables that clouds have.
  expect(first.join(' ')).toBe(
    'id workspace_id client_name manager_name contact_phone email biz_number location grade memo work_folder updated_at',
  );
  const changes = schema.match(/alter table (if exists )?public\.tq_clients[^;]*;/g) ?? [];
  const added = Array.from(changes.join().matchAll(/add column if not exists (\w+)/g), ([, name]) => name);
  // Leaves the names that neither statement provides, so a failure shows which columns are
  // missing.
  expect(CLIENT_COLUMNS.filter((name) => ![...first, ...added].includes(name))).toEqual([]);
});
