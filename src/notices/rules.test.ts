/*
 * Checks the decisions behind notes, banners and the usage meter on plain values, without a
 * browser or a cloud. Small builders fill in a valid banner or note, and a case sets just the
 * fields that it turns on. The current day is handed to the rules as text, so the results don't
 * depend on when the tests run.
 */
import { expect, test } from 'vitest';
import {
  badgeOf,
  bannerStyle,
  eligibleBanners,
  linkOf,
  type SidebarBanner,
  secondsOf,
} from './banners/rules';
import { deterministicUuid, type Identity } from './identity';
import { type AdminDirectNote, isNoteForCurrentUser, isNoteRead, type NoteContent } from './notes/rules';
import { mergeMeters, meterOf, minutesFor, withMinutes } from './usage-meter';

const TODAY = '2026-12-26';
const banner = (fields: Partial<SidebarBanner>): SidebarBanner => ({
  id: fields.title ?? '',
  is_active: true,
  title: '간판 자재전',
  ...fields,
});

test('all devices find the same id for the same key', () => {
  // The value is fixed because the usage meter takes its row id from this function: another result
  // for the same key would start a second row for the same member.
  expect(deterministicUuid('abc')).toBe('1f50944c-6768-48c4-89e6-a893a996d197');
});

test('a computer that slept counts two minutes, a short gap none', () => {
  // 44 seconds are below the limit of 45. 89 / 60 rounds to 1 and 90 / 60 to 2, while 600 seconds
  // would be 10 minutes but are cut to 2.
  expect([30, 44, 45, 89, 90, 600].map(minutesFor)).toEqual([0, 0, 1, 1, 2, 2]);
});

test("minutes of other devices are taken over, and yesterday's aren't today's", () => {
  const own = {
    ...meterOf({}, '2026-12-25'),
    today_minutes: 300,
    total_minutes: 900,
    recent_days: ['2026-12-25'],
  };
  const reported = {
    today_ymd: TODAY,
    today_minutes: 40,
    total_minutes: 500,
    recent_days: ['2026-12-24', TODAY],
    active_days_count: 7,
  };
  const merged = mergeMeters(own, reported, TODAY);
  // The own 300 minutes belong to the 25th, so they count as 0 against the reported 40. The total
  // is the larger of 900 and 500, and the 7 reported days outdo the 3 list entries, which are 3
  // distinct days.
  expect(merged).toMatchObject({ today_minutes: 40, total_minutes: 900, active_days_count: 7 });
  expect(withMinutes(merged, 1, TODAY)).toMatchObject({ today_minutes: 41, total_minutes: 901 });
  expect(withMinutes(merged, 1, '2026-12-27')).toMatchObject({ today_minutes: 1, active_days_count: 8 });
});

test('the sixty newest days are kept, and all are counted', () => {
  let meter = meterOf(undefined, TODAY);
  for (let day = 1; day <= 61; day++) {
    meter = withMinutes(meter, 1, new Date(Date.UTC(2026, 0, day)).toISOString().slice(0, 10));
  }
  expect(meter.recent_days).toHaveLength(60);
  expect(meter.active_days_count).toBe(61);
});

const me: Identity = {
  workspaceId: 'nv-1',
  email: 'kim@hanbit.kr',
  phoneDigits: '01012345678',
  communityId: '',
  userName: '김대표',
  deviceType: '',
  usageKey: '',
};
const note = (after_data: NoteContent, fields: Partial<AdminDirectNote> = {}): AdminDirectNote => ({
  id: 'n1',
  workspace_id: 'direct_note',
  target_id: 'member',
  after_data,
  ...fields,
});

// A matching firm outweighs a differing e-mail, but a matching phone doesn't. Dashes in a phone
// number are ignored, and four equal digits are too few to be a match.
test.each<[string, AdminDirectNote, Identity, boolean]>([
  ['to all copies', note({}, { target_id: 'broadcast:all' }), me, true],
  ['to another edition', note({}, { target_id: 'broadcast:other' }), me, false],
  [
    "to this firm, with a colleague's e-mail",
    note({ target_workspace_id: 'nv-1', target_email: 'x@y.kr' }),
    me,
    true,
  ],
  [
    'to another e-mail and this phone',
    note({ target_email: 'x@y.kr', target_phone_digits: '01012345678' }),
    me,
    false,
  ],
  ['to this phone', note({ target_phone_digits: '010-1234-5678' }), { ...me, email: '' }, true],
  [
    'to half a phone number',
    note({ target_phone_digits: '1234' }),
    { ...me, email: '', phoneDigits: '1234' },
    false,
  ],
  ['to no one', note({}), me, false],
])('a note %s', (_, row, who, isMine) => {
  expect(isNoteForCurrentUser(row, who)).toBe(isMine);
});

test('a note for all is read on each device, a personal one once', () => {
  // The row is shared by its readers, so its read_at may come from someone else. For such a note
  // the device's own list of read ids decides.
  const toAll = note({ read_at: 'now' }, { target_id: 'broadcast:all', action_type: 'read' });
  expect([isNoteRead(toAll, []), isNoteRead(toAll, ['n1'])]).toEqual([false, true]);
  expect([isNoteRead(note({ read_at: 'now' }), []), isNoteRead(note({}), [])]).toEqual([true, false]);
});

test('banners: only those of today, the important ones first, 0 is no order', () => {
  const rows = [
    banner({ title: 'zero', sort_order: 0 }),
    banner({ title: 'five', sort_order: 5 }),
    banner({ title: 'vip', sort_order: 20, ad_tier: 'vip' }),
    banner({ title: 'over', end_date: '2026-12-25T23:00:00Z' }),
    banner({ title: 'ends today', sort_order: 30, end_date: TODAY }),
    banner({ title: 'not yet', start_date: '2026-12-27' }),
    banner({ title: ' ' }),
    banner({ title: 'off', is_active: false }),
    banner({ title: 'elsewhere', target_product: 'other' }),
  ];
  // The vip goes before "five" although 20 is more than 5. An order of 0 ranks behind 5 and ahead
  // of 30, and a banner still runs on its end date.
  expect(eligibleBanners(rows, TODAY).map(({ title }) => title)).toEqual([
    'vip',
    'five',
    'zero',
    'ends today',
  ]);
});

test("a banner's own values stay within their ranges", () => {
  // Settings come as JSON text or as an object. 40 is cut to 24, and a 0 is kept for the padding
  // but not for the icon, which gets 28.
  expect(bannerStyle('{"titleSize": 40, "iconSize": 0, "cardPadding": 0, "imgFit": "url(x)"}')).toMatchObject(
    {
      titleSize: 24,
      iconSize: 28,
      cardPadding: 0,
      imgFit: 'cover',
    },
  );
  expect(bannerStyle({ cardRadius: '9;background:url(x)', imgHeight: null })).toMatchObject({
    cardRadius: 11,
    imgHeight: 68,
  });
  expect(bannerStyle('{').titleSize).toBe(11.5);
  expect([3, 20, null].map((rotate_seconds) => secondsOf(banner({ rotate_seconds })))).toEqual([5, 20, 10]);
  expect(['', ' 새소식 ', '숨김'].map((badge_text) => badgeOf(banner({ badge_text })))).toEqual([
    'AD',
    '새소식',
    '',
  ]);
});

test.each([
  ['sign.kr', 'https://sign.kr'],
  ['TEL:0212345678', 'TEL:0212345678'],
  ['javascript:alert(1)', 'https://javascript:alert(1)'],
  ['', ''],
])('the link %s opens as %s', (link_url, opened) => {
  expect(linkOf(banner({ link_url }))).toBe(opened);
});
