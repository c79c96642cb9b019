/*
 * Checks which rights a device gains and loses by a passcode, a PIN, a login or a staff link, and
 * what it may then change. Each test sets up a firm of its own on one shared cloud, so passcodes,
 * PINs and counted guesses of one test don't reach another. Devices join that firm, log in or
 * claim ownership through database functions, and then try to write rows. Outcomes are compared as
 * short codes; "42501" is PostgreSQL's code for a missing privilege. Within a test the order of
 * calls matters, because rights build on what the device did before.
 */
import crypto from 'node:crypto';
import type { SupabaseClient } from '@supabase/supabase-js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { hashPin } from '../../src/people/pin.ts';
import { device } from './devices.ts';
import { type Cloud, startCloud } from './index.ts';

let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

const ADMIN_PIN = '사장4821';
const MANAGER_PIN = '7310';

/** A firm with a passcode, an administrator, a manager and a staff member. */
async function aFirm(adminPin = hashPin(ADMIN_PIN)) {
  const code = `firm-${crypto.randomUUID()}`;
  // The wishes come last, so a test can replace the passcode "door" or ask to join as staff.
  const join = (wishes = {}) => device(cloud, code, { passcode: 'door', ...wishes });
  // Joins before there are any people in the firm, and later counts as an owner without having
  // entered a PIN.
  const founder = await join();
  const user = (role: string, pin_code = '') => ({
    id: crypto.randomUUID(),
    workspace_id: code,
    name: role,
    role,
    pin_code,
  });
  const [admin, manager, worker] = [
    user('admin', adminPin),
    user('manager', hashPin(MANAGER_PIN)),
    user('staff'),
  ];
  await founder.from('tq_users').insert([admin, manager, worker]).throwOnError();
  // Adds the firm's code to the arguments and throws on a database error. A test that expects an
  // error calls `rpc` itself.
  const call = async (client: SupabaseClient, name: string, args = {}) =>
    (await client.rpc(name, { code, ...args }).throwOnError()).data;
  return {
    ...{ code, join, founder, user, admin, manager, worker, call },
    isOwner: (client: SupabaseClient) => call(client, 'is_workspace_owner'),
    logIn: async (client: SupabaseClient, { id }: { id: string }, pin: string) =>
      (await call(client, 'log_in', { user_id: id, pin })).status,
  };
}

/**
 * "saved" means only that no error came back. An update that finds no row it may change reports
 * none either, so tests of such updates read the row afterwards.
 */
const change = async (client: SupabaseClient, { id }: { id: string }, fields: object) =>
  (await client.from('tq_users').update(fields).eq('id', id)).error?.code ?? 'saved';

test('the passcode of an invitation makes no owner; the PIN does, until it changes or for a login', async () => {
  const { code, join, founder, admin, manager, call, isOwner, logIn } = await aFirm();
  // The device itself asks not to be staff. As the administrator has a PIN, the passcode still
  // gives it only the staff role.
  const curious = await join({ as_staff: false });
  expect(await call(curious, 'open_workspace', { passcode: 'door' })).toMatchObject({ role: 'staff' });
  expect(await call(curious, 'workspace_passcode')).toBeNull();
  expect((await curious.rpc('set_workspace_passcode', { code, new_passcode: 'x' })).error?.code).toBe(
    '42501',
  );
  // Neither a manager's PIN nor the stored hash of the administrator's PIN works, so reading the
  // hash from the table gains nothing.
  for (const pin of [MANAGER_PIN, admin.pin_code]) {
    expect(await call(curious, 'claim_ownership', { pin })).toEqual({ status: 'wrong_pin' });
  }

  expect([await logIn(curious, admin, ADMIN_PIN), await isOwner(curious)]).toEqual(['accepted', true]);
  // The login as manager replaces the one as administrator, and the ownership that came with it
  // ends.
  expect([await logIn(curious, manager, MANAGER_PIN), await isOwner(curious)]).toEqual(['accepted', false]);
  await logIn(curious, admin, ADMIN_PIN);
  await call(curious, 'log_out');
  expect(await isOwner(curious)).toBe(false);

  // This device claims ownership directly, while the other one below holds it by a login; the
  // change of PIN has to end both.
  const phone = await join();
  expect(await call(phone, 'claim_ownership', { pin: ADMIN_PIN })).toEqual({
    status: 'accepted',
    user_id: admin.id,
  });
  await call(phone, 'log_out');
  await logIn(curious, admin, ADMIN_PIN);
  await change(founder, admin, { pin_code: hashPin('new') });
  // The founder, who changed the PIN, stays owner. The two devices that had proved the old PIN do
  // not.
  expect(await Promise.all([founder, phone, curious].map(isOwner))).toEqual([true, false, false]);

  // Even the right PIN is of no use to a device that isn't a member: it gets an error and not an
  // answer about the PIN.
  const stranger = await device(cloud);
  expect((await stranger.rpc('claim_ownership', { code, pin: 'new' })).error?.code).toBe('42501');
});

test('until an administrator has a PIN the passcode suffices, but never for a staff device', async () => {
  const { join, founder, admin, call, isOwner, logIn } = await aFirm('');
  const [phone, other, staff] = [await join(), await join(), await join({ as_staff: true })];
  // Leaving and coming back with `as_staff: false` must not wash off the staff mark; the checks
  // below show that it stays.
  await call(staff, 'leave_workspace');
  await call(staff, 'open_workspace', { passcode: 'door', as_staff: false });
  // The stored PIN and the entered one are both empty here, yet that doesn't count as a match: the
  // answer is "no_pin".
  expect(await logIn(staff, admin, '')).toBe('no_pin');
  expect(await call(staff, 'claim_ownership', { pin: '' })).toEqual({ status: 'no_pin' });
  expect(await Promise.all([phone, other, staff].map(isOwner))).toEqual([true, true, false]);
  // Being an owner by passcode isn't enough to set the administrator's first PIN; the founder's
  // device may do it.
  expect(await change(phone, admin, { pin_code: hashPin(ADMIN_PIN) })).toBe('42501');
  expect(await change(founder, admin, { pin_code: hashPin(ADMIN_PIN) })).toBe('saved');
  // From the moment the PIN exists, the ownership that rested on the passcode alone is gone.
  expect(await Promise.all([founder, phone, other, staff].map(isOwner))).toEqual([true, false, false, false]);
});

test('whoever is promoted has the new rights where he has entered his PIN, and nowhere else', async () => {
  const { join, founder, worker, call, isOwner, logIn } = await aFirm();
  const [staff, other] = [await join({ as_staff: true }), await join({ as_staff: true })];
  // Both devices work under the same name while it has no PIN, so what sets them apart later is
  // only who entered one.
  for (const client of [staff, other]) await call(client, 'work_as', { user_id: worker.id });
  // Setting the PIN counts as having entered it on this device, which is why the promotion takes
  // effect here without a login.
  await change(staff, worker, { pin_code: hashPin('5555') });
  await change(founder, worker, { role: 'admin' });
  expect([await isOwner(staff), await isOwner(other)]).toEqual([true, false]);
  // The other device catches up with an ordinary login.
  expect([await logIn(other, worker, '5555'), await isOwner(other)]).toEqual(['accepted', true]);
});

test('a manager who has no PIN yet can’t be given one by whoever claims the name', async () => {
  const { join, founder, worker, logIn } = await aFirm();
  const [before, after] = [await join({ as_staff: true }), await join({ as_staff: true })];
  // This login happens while the person is still staff without a PIN. It must give no hold on the
  // profile after the promotion.
  await logIn(before, worker, '');
  await change(founder, worker, { role: 'manager' });
  expect(await logIn(after, worker, '')).toBe('no_pin');
  // Refused both for the device that took the name before the promotion and for the one that tried
  // after it.
  for (const staff of [before, after])
    expect(await change(staff, worker, { pin_code: hashPin('mine') })).toBe('42501');
});

test('a new passcode leaves the administrator’s own devices, and none that came by a staff link', async () => {
  const { join, founder, admin, call, logIn } = await aFirm('');
  // An empty passcode lets the next device in without one, so it is a member that has proved
  // nothing.
  await call(founder, 'set_workspace_passcode', { new_passcode: '' });
  const [early, linked, loggedIn] = [
    await join({ passcode: '' }),
    await join(),
    await join({ as_staff: true }),
  ];
  // An old row with its PIN in clear.
  await change(founder, admin, { pin_code: '1357' });
  // Both devices below give the right PIN, but one claims ownership and the other, which joined as
  // staff, only logs in. That difference decides who stays.
  await call(linked, 'claim_ownership', { pin: '1357' });
  await logIn(loggedIn, admin, '1357');
  await call(linked, 'set_workspace_passcode', { new_passcode: 'new' });
  const usersSeenBy = async (client: SupabaseClient) => (await client.from('tq_users').select()).data?.length;
  // The firm has three people, so 3 means still a member and 0 means shut out. The staff device
  // goes although it was logged in as administrator, and so does the one that had only the empty
  // passcode.
  expect(await Promise.all([founder, linked, loggedIn, early].map(usersSeenBy))).toEqual([3, 3, 0, 0]);
});

test('guessing the PIN is slowed, also with new devices or a login of one’s own in between', async () => {
  const { join, admin, manager, logIn } = await aFirm();
  const [first, second, third] = [await join(), await join(), await join()];
  // A login of one's own succeeds after each wrong guess. If that reset the count, guessing could
  // go on without end.
  for (let i = 0; i < 4; i++) {
    expect(await logIn(first, admin, `${i}`)).toBe('wrong_pin');
    expect(await logIn(first, manager, MANAGER_PIN)).toBe('accepted');
  }
  expect(await logIn(first, admin, '4')).toBe('wrong_pin');
  // After guesses "0" to "4", five wrong ones, even the right PIN is turned away on this device.
  expect(await logIn(first, admin, ADMIN_PIN)).toBe('too_many_tries');
  // A second device still gets its own five guesses, "5" to "9". That makes ten for this
  // administrator, and a third device is then refused at its first try, with the right PIN.
  for (let i = 5; i < 10; i++) expect(await logIn(second, admin, `${i}`)).toBe('wrong_pin');
  expect(await logIn(third, admin, ADMIN_PIN)).toBe('too_many_tries');
});

test('a device that is no owner makes and changes no administrator or manager', async () => {
  const { join, user, admin, manager, worker, logIn } = await aFirm();
  const staff = await join({ as_staff: true });
  const users = () => staff.from('tq_users');
  // Any field of an administrator is closed to a staff device, even the name. For a colleague of
  // the staff, the role and whether he is active are closed.
  const refused: [{ id: string }, object][] = [
    [admin, { pin_code: hashPin('mine') }],
    [admin, { name: 'x' }],
    [manager, { pin_code: '' }],
    [worker, { role: 'manager' }],
    [worker, { is_active: false }],
  ];
  for (const [row, fields] of refused) expect(await change(staff, row, fields)).toBe('42501');
  // The same rule holds when a whole row is written: a new administrator, a new manager, or the
  // existing administrator with an emptied PIN.
  for (const row of [user('admin'), user('manager'), { ...admin, pin_code: '' }]) {
    expect((await users().upsert(row)).error?.code).toBe('42501');
  }
  // `push_rows` is a second way to write rows and must refuse the same things.
  const pushed = await staff.rpc('push_rows', { target: 'tq_users', changes: [{ row: user('admin') }] });
  expect(pushed.error?.code).toBe('42501');
  // A refused delete raises no error, it just finds no rows. The filter matches everybody with a
  // name, so the empty list means that nobody was deleted.
  expect((await users().delete().neq('name', '').select()).data).toEqual([]);

  // What stays open to staff: adding a colleague, and naming one who has no PIN yet or giving him
  // his first.
  expect((await users().insert(user('staff'))).error).toBeNull();
  expect(await change(staff, worker, { name: '이기사', pin_code: hashPin('1') })).toBe('saved');
  await logIn(staff, manager, MANAGER_PIN);
  // Logged in as manager, the device may change that manager's own name and PIN, but still can't
  // raise the role; that takes the administrator's login.
  expect((await users().upsert({ ...manager, name: '박경리', pin_code: hashPin('2') })).error).toBeNull();
  expect(await change(staff, manager, { role: 'admin' })).toBe('42501');
  await logIn(staff, admin, ADMIN_PIN);
  expect(await change(staff, worker, { role: 'manager' })).toBe('saved');
});

test('a profile with a PIN takes that PIN: nobody sets a colleague’s PIN, name or address', async () => {
  const { join, founder, worker, call, logIn } = await aFirm();
  const [own, other] = [await join({ as_staff: true }), await join({ as_staff: true })];
  await call(own, 'work_as', { user_id: worker.id });
  // Until now the profile had no PIN, so the device working under it may set one, and keeps its
  // access afterwards.
  expect(await change(own, worker, { pin_code: hashPin('5555') })).toBe('saved');
  expect(await change(own, worker, { email: 'worker@example.com' })).toBe('saved');
  // The other device never entered the new PIN, so it can't clear it, rename the person or
  // redirect the mail address.
  for (const fields of [{ pin_code: '' }, { name: 'admin' }, { email: 'thief@example.com' }])
    expect(await change(other, worker, fields)).toBe('42501');
  await logIn(other, worker, '5555');
  expect(await change(other, worker, { name: '이기사' })).toBe('saved');
  // The founder can clear a forgotten PIN without knowing it.
  expect(await change(founder, worker, { pin_code: '' })).toBe('saved');
});

// Each case gives the table, the fields that make a row one of the protected kind, a forged
// content, and fields that turn the row into a harmless one.
test.each([
  ['the firm’s profile', 'tq_memos', { scope: 'supplier_cfg' }, { content: '가짜' }, { scope: 'work' }],
  [
    'the letter to customers',
    'tq_memos',
    { scope: 'statement_letter' },
    { content: '가짜' },
    { scope: 'work' },
  ],
  [
    'what the firm has chosen for its work',
    'tq_memos',
    { scope: 'firm_lists' },
    { content: '가짜' },
    { scope: 'work' },
  ],
  [
    'the list of mail rules',
    'tq_audit_logs',
    { action_type: 'PSM_AUTO_EMAIL_SCHEDULES', target_type: 'system_setting' },
    { after_data: { email: '가짜' } },
    { target_type: 'member_usage_stats' },
  ],
])('%s takes the finance right', async (_, table, kind, forged, harmless) => {
  const { code, join, founder, worker, manager, call, logIn } = await aFirm();
  const staff = await join({ as_staff: true });
  const row = () => ({ id: crypto.randomUUID(), workspace_id: code, ...kind });
  // The harmless fields come last and replace those of the kind, and JSON drops the undefined
  // `action_type`. What remains is an ordinary row that staff may add.
  const [present, disguised] = [row(), { ...row(), ...harmless, action_type: undefined }];
  const add = async (client: SupabaseClient, added: object) =>
    (await client.from(table).insert(added)).error?.code ?? 'saved';
  expect(await add(founder, present)).toBe('saved');

  // The staff device logs in as an ordinary worker, to show that a login alone doesn't bring the
  // finance right.
  await change(founder, worker, { pin_code: hashPin('5555') });
  await logIn(staff, worker, '5555');
  expect(await add(staff, { ...row(), ...forged })).toBe('42501');
  const changes = [{ row: { ...present, ...forged }, stands_on: null }];
  expect((await staff.rpc('push_rows', { target: table, changes })).error?.code).toBe('42501');
  expect(await add(staff, disguised)).toBe('saved');
  // Three detours: turning the harmless row into the protected kind, rewriting the real row, and
  // deleting it. Their results are ignored, since a refusal may be an error or simply no row
  // found; what the founder reads next decides.
  await staff.from(table).update(kind).eq('id', disguised.id);
  await staff.from(table).update(forged).eq('id', present.id);
  await staff.from(table).delete().eq('id', present.id);
  const { data } = await founder.from(table).select().match(kind);
  // Exactly one row of the kind may exist, with its first values. A successful disguise would add
  // a second, a successful delete would leave none.
  expect(data).toEqual([expect.objectContaining(present)]);
  expect(JSON.stringify(data)).not.toContain('가짜');

  // The manager's login brings the right and the logout takes it away at once.
  await logIn(staff, manager, MANAGER_PIN);
  expect(await add(staff, row())).toBe('saved');
  await call(staff, 'log_out');
  expect(await add(staff, row())).toBe('42501');
});

// The last value is how many of its own rows the adding device can read back: one from the log,
// none from the backups.
test.each([
  ['tq_audit_logs', 'target_title', 1],
  // It holds everybody's private events, and what was deleted since.
  ['tq_backups', 'backup_label', 0],
])('a device that is no owner only adds to %s', async (table, column, readable) => {
  const { code, join, founder } = await aFirm();
  const staff = await join({ as_staff: true });
  const row = { id: crypto.randomUUID(), workspace_id: code, [column]: 'as it was' };
  expect((await staff.from(table).insert(row)).error).toBeNull();
  expect((await staff.from(table).select().eq('id', row.id)).data).toHaveLength(readable);
  // Overwriting by upsert is an error, whereas the update and the delete after it pass without one
  // and change nothing.
  expect((await staff.from(table).upsert({ ...row, [column]: 'forged' })).error?.code).toBe('42501');
  await staff
    .from(table)
    .update({ [column]: 'forged' })
    .eq('id', row.id)
    .throwOnError();
  await staff.from(table).delete().eq('id', row.id).throwOnError();
  // The founder's delete returns the row it removes, which proves three things in one step: the
  // row was still there, its text was unchanged, and an owner may delete it.
  expect((await founder.from(table).delete().eq('id', row.id).select(column)).data).toEqual([
    { [column]: 'as it was' },
  ]);
});
