/*
 * Checks what devices may open, read, change and claim, by driving a running cloud through the
 * real client library rather than calling its functions directly. One cloud is started for all
 * tests and stopped at the end, so workspaces, rows and counted guesses outlive the test that made
 * them. A test therefore uses codes of its own, such as firm-1 or firm-race, and a new test must
 * not reuse them. Each call to `device` signs in anew and so stands for another person; `connect`
 * alone stands for a caller who hasn't signed in.
 */
import crypto from 'node:crypto';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { connect, device } from './devices.ts';
import { type Cloud, startCloud } from './index.ts';

let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

const day = { start_date: '2026-03-02', end_date: '2026-03-02' };
/**
 * A random id for each call keeps rows of different tests apart in the shared database.
 */
const event = (workspace_id: string, title = '간판 시공') => ({
  id: crypto.randomUUID(),
  workspace_id,
  title,
  ...day,
});
/**
 * Hands back the answer only and drops the error, so a test that expects a refusal by error code
 * has to call `rpc` itself.
 */
const open = async (client: Awaited<ReturnType<typeof device>>, wishes: object) =>
  (await client.rpc('open_workspace', wishes)).data;

describe('opening a workspace', () => {
  test('creates it once, then asks for the passcode', async () => {
    const owner = await device(cloud);
    const made = await open(owner, {
      code: 'firm-1',
      passcode: '비밀 1',
      workspace_name: '한빛간판',
      may_create: true,
    });
    expect(made).toMatchObject({ status: 'created', role: 'owner', name: '한빛간판', has_passcode: true });

    const staff = await device(cloud);
    const ask = (passcode: string) => open(staff, { code: 'firm-1', passcode, as_staff: true });
    expect(await ask('비밀')).toMatchObject({ status: 'wrong_passcode', was_closed: false });
    expect(await ask('비밀 1')).toMatchObject({ status: 'opened', role: 'staff', name: '한빛간판' });
    // Passes only because the line before made this device a member: a member comes back without
    // giving the right passcode again.
    expect(await ask('')).toMatchObject({ status: 'opened', role: 'staff' });
    // Leaving out `as_staff` doesn't raise the role: the device stays staff, as it first came in.
    expect(await open(staff, { code: 'firm-1', passcode: '비밀 1' })).toMatchObject({ role: 'staff' });
  });

  test('a staff device creates nothing, a stranger no reserved code', async () => {
    const client = await device(cloud);
    // `toEqual` and not `toMatchObject`: the answer may hold nothing besides the status. Here
    // `as_staff` outweighs `may_create`.
    expect(await open(client, { code: 'firm-new', as_staff: true, may_create: true })).toEqual({
      status: 'not_found',
    });
    expect(await open(client, { code: 'firm-new' })).toEqual({ status: 'not_found' });
    expect(await open(client, { code: '__pelmo_lounge_v1__', may_create: true })).toMatchObject({
      status: 'wrong_passcode',
    });
    // This client never signed in. 42501 is PostgreSQL's code for insufficient privilege, so the
    // call is refused before it can answer with a status.
    const { error } = await connect(cloud).rpc('open_workspace', { code: 'firm-new', may_create: true });
    expect(error?.code).toBe('42501');
  });

  test('of two devices that create one code at once, one has created it', async () => {
    const clients = await Promise.all([device(cloud), device(cloud), device(cloud)]);
    // Each device brings its own passcode, p0 to p2, so the two that come late can't simply open
    // what the first has made. Sorting the statuses keeps the check independent of who wins.
    const answers = await Promise.all(
      clients.map((client, i) => open(client, { code: 'firm-race', passcode: `p${i}`, may_create: true })),
    );
    expect(answers.map(({ status }) => status).sort()).toEqual([
      'created',
      'wrong_passcode',
      'wrong_passcode',
    ]);
  });

  test('guessing is slowed, also when the guesses come side by side', async () => {
    const known = await device(cloud, 'firm-guess', { passcode: '7' });
    // Leaves, so that its success at the end can't come from a membership that still stands.
    await known.rpc('leave_workspace', { code: 'firm-guess' });
    const thief = await device(cloud);
    // The passcode 7 is among the guesses 0 to 9. Taken in the order sent, 0 to 4 use up the five
    // tries and 5 to 9 are turned away, the right one included. Five and five make ten, so no
    // guess got in.
    const guesses = await Promise.all(
      Array.from({ length: 10 }, (_, i) => open(thief, { code: 'firm-guess', passcode: `${i}` })),
    );
    const statuses = guesses.map(({ status }) => status);
    expect(statuses.filter((status) => status === 'wrong_passcode')).toHaveLength(5);
    expect(statuses.filter((status) => status === 'too_many_tries')).toHaveLength(5);
    expect(await open(thief, { code: 'firm-guess', passcode: '7' })).toEqual({ status: 'too_many_tries' });

    // Another device brings five more, the next one none; who was there before isn't held up by them.
    const [second, third] = [await device(cloud), await device(cloud)];
    // 10 to 14 all miss the passcode 7. With the thief's five that makes ten misses on this code,
    // and `third` is refused although it has not guessed once and brings the right passcode.
    for (let i = 10; i < 15; i++) await open(second, { code: 'firm-guess', passcode: `${i}` });
    expect(await open(third, { code: 'firm-guess', passcode: '7' })).toEqual({ status: 'too_many_tries' });
    expect(await open(known, { code: 'firm-guess', passcode: '7' })).toMatchObject({ status: 'opened' });
  });

  test('codes can’t be tried one after the other, also not by founding workspaces', async () => {
    const thief = await device(cloud);
    const codes = Array.from({ length: 31 }, (_, i) => `my-${1000 + i}`);
    // All 31 codes, my-1000 to my-1030, are new, so the calls found workspaces instead of failing.
    // Successes must count too: 30 pass and one is refused.
    const answers = await Promise.all(codes.map((code) => open(thief, { code, may_create: true })));
    expect(answers.filter(({ status }) => status === 'too_many_tries')).toHaveLength(1);
    // my-1031 was not among the codes above, so the refusal comes from the device's count, which
    // holds for this function as well.
    expect((await thief.rpc('workspace_exists', { code: 'my-1031' })).error?.code).toBe('PT429');
  });

  test('the founder’s new passcode ends the memberships of the others', async () => {
    const [boss, phone, staff] = [await device(cloud), await device(cloud), await device(cloud)];
    await open(boss, { code: 'firm-2', passcode: 'old', may_create: true });
    await open(phone, { code: 'firm-2', passcode: 'old' });
    await open(staff, { code: 'firm-2', passcode: 'old', as_staff: true });
    // Written before the passcode changes, so that the empty lists below show lost access and not
    // an empty table.
    await boss.from('tq_events').insert(event('firm-2'));

    // Gives undefined on success, because the client library then reports a null error.
    const setPasscode = async (client: typeof boss) =>
      (await client.rpc('set_workspace_passcode', { code: 'firm-2', new_passcode: 'new' })).error?.code;
    expect([await setPasscode(staff), await setPasscode(phone)]).toEqual(['42501', '42501']);
    expect((await staff.rpc('workspace_passcode', { code: 'firm-2' })).data).toBeNull();
    expect(await setPasscode(boss)).toBeUndefined();

    for (const client of [staff, phone]) {
      // The row rules hide rows instead of raising an error, so a lost membership shows as an
      // empty list.
      expect((await client.from('tq_events').select()).data).toEqual([]);
      expect((await client.from('tq_workspaces').select()).data).toEqual([]);
    }
    expect((await boss.rpc('workspace_passcode', { code: 'firm-2' })).data).toBe('new');
    // `was_closed` is true for this former member, whereas the newcomer in the first test got
    // false for a wrong passcode.
    expect(await open(staff, { code: 'firm-2', passcode: 'old', as_staff: true })).toEqual({
      ...{ status: 'wrong_passcode', was_closed: true },
    });
    expect(await open(staff, { code: 'firm-2', passcode: 'new', as_staff: true })).toMatchObject({
      status: 'opened',
    });

    await boss.rpc('set_workspace_passcode', { code: 'firm-2', new_passcode: '' });
    // This second change leaves memberships standing: staff, let back in just before, still reads
    // the one event.
    expect((await staff.from('tq_events').select()).data).toHaveLength(1);

    // Once it is out, a guess brings it no nearer where there is no passcode.
    await staff.rpc('leave_workspace', { code: 'firm-2' });
    const come = (passcode: string) => open(staff, { code: 'firm-2', passcode, as_staff: true });
    expect(await come('0000')).toEqual({ status: 'wrong_passcode', was_closed: true });
    // Differs from the code firm-2 only in its capital letter and still lets the device in.
    expect(await come('Firm-2')).toMatchObject({ status: 'opened', has_passcode: false });
  });
});

describe('the rows of a firm', () => {
  // One small row for each table, without `workspace_id`, which the test adds. The ids are made
  // once, so owner and stranger use the same ones.
  const TABLES = {
    tq_users: { id: crypto.randomUUID(), name: '김대표' },
    tq_events: { id: crypto.randomUUID(), title: '시공', ...day },
    tq_memos: { id: crypto.randomUUID(), content: '자재 주문' },
    tq_clients: { id: 'cli_1767225600000_ab12', client_name: '한빛상사' },
    tq_email_logs: { id: crypto.randomUUID(), dedupe_key: 'TEST_1' },
    tq_audit_logs: { id: crypto.randomUUID(), action_type: 'CREATE' },
    tq_backups: { id: crypto.randomUUID(), backup_label: '수동' },
  };

  test.each(Object.entries(TABLES))(
    '%s: a stranger who knows key, code and id reaches nothing',
    async (table, row) => {
      // The rounds share both firms: the first round creates them, later ones open them, and
      // `device` accepts either.
      const owner = await device(cloud, 'firm-3');
      expect((await owner.from(table).upsert({ ...row, workspace_id: 'firm-3' })).error).toBeNull();

      const stranger = await device(cloud, 'firm-elsewhere');
      const unsigned = connect(cloud);
      expect((await unsigned.from(table).select()).error?.code).toBe('42501');
      expect((await stranger.from(table).select().eq('workspace_id', 'firm-3')).data).toEqual([]);
      // A fresh id, so that the refusal can't come from a duplicate key.
      expect(
        (await stranger.from(table).insert({ ...row, id: crypto.randomUUID(), workspace_id: 'firm-3' })).error
          ?.code,
      ).toBe('42501');
      // An update that finds no visible row is no error. `select()` makes the client return the
      // touched rows, and their absence is the proof.
      expect(
        (await stranger.from(table).update({ workspace_id: 'firm-elsewhere' }).eq('id', row.id).select())
          .data,
      ).toEqual([]);
      expect((await stranger.from(table).delete().eq('id', row.id).select()).data).toEqual([]);
      // The same id in another firm is another row: it neither blocks nor reveals this one.
      expect(
        (await stranger.from(table).insert({ ...row, workspace_id: 'firm-elsewhere' })).error,
      ).toBeNull();
      // Exactly one row: the stranger's attempts left it in place, and its own row with this id
      // isn't touched.
      expect((await owner.from(table).delete().eq('id', row.id).select()).data).toHaveLength(1);
      expect((await owner.from(table).insert({ ...row, workspace_id: 'firm-3' })).error).toBeNull();
      expect((await owner.from(table).select('workspace_id').eq('id', row.id)).data).toEqual([
        { workspace_id: 'firm-3' },
      ]);
    },
  );

  test('a member of both firms cannot carry a row over', async () => {
    const client = await device(cloud, 'firm-4');
    await open(client, { code: 'firm-5', may_create: true });
    const row = event('firm-4');
    await client.from('tq_events').insert(row);
    // The client may write in both firms, so membership alone would allow this; the move itself
    // must be refused.
    const { error } = await client.from('tq_events').update({ workspace_id: 'firm-5' }).eq('id', row.id);
    expect(error?.code).toBe('42501');
    expect((await client.from('tq_events').select('workspace_id').eq('id', row.id)).data).toEqual([
      { workspace_id: 'firm-4' },
    ]);
  });

  test('a stranger who takes the id of a firm’s settings keeps none of them from the firm', async () => {
    const [member, stranger] = [await device(cloud, 'firm-12'), await device(cloud, 'firm-13')];
    const row = { id: crypto.randomUUID(), scope: 'supplier_cfg', content: '계좌', workspace_id: 'firm-12' };
    // The stranger's row takes the id first; the firm's push must then still store its own.
    await stranger.from('tq_memos').insert({ ...row, workspace_id: 'firm-13' });
    await member.rpc('push_rows', { target: 'tq_memos', changes: [{ row, stands_on: null }] });
    expect((await member.from('tq_memos').select('content')).data).toEqual([{ content: '계좌' }]);
  });

  test('memberships and workspaces are changed through the functions only', async () => {
    const client = await device(cloud, 'firm-6');
    // A real workspace and, below, the client's real device id: the forged membership fails for
    // lack of rights, not for a missing reference.
    await open(await device(cloud), { code: 'firm-7', passcode: 'p', may_create: true });
    const { data } = await client.auth.getUser();
    const forged = { workspace_id: 'firm-7', device_id: data.user!.id, role: 'owner' };
    expect((await client.from('tq_members').insert(forged)).error?.code).toBe('42501');
    expect((await client.from('tq_workspaces').insert({ workspace_id: 'firm-8' })).error?.code).toBe('42501');
    // Only builds the query; it is sent when awaited.
    const notice = (text: string) =>
      client.from('tq_workspaces').update({ direct_notice: text }).eq('workspace_id', 'firm-6');
    expect((await notice('입금하세요')).error?.code).toBe('42501');
    expect((await notice('')).error).toBeNull();
    expect(
      (await client.from('tq_workspaces').update({ workspace_name: 'x' }).eq('workspace_id', 'firm-6')).error
        ?.code,
    ).toBe('42501');
    await client.rpc('leave_workspace', { code: 'firm-6' });
    expect((await client.from('tq_workspaces').select()).data).toEqual([]);
  });
});

test('a queued mail is sent by one device, also when two have queued it', async () => {
  const [a, b] = [await device(cloud, 'firm-mail'), await device(cloud, 'firm-mail')];
  const mail = { workspace_id: 'firm-mail', dedupe_key: 'MORNING_2026-03-02_u1', status: 'pending' };
  await a.from('tq_email_logs').insert([
    { id: 'm1', ...mail },
    { id: 'm2', ...mail },
    { id: 'm3', ...mail, dedupe_key: 'MORNING_2026-03-03_u1' },
  ]);
  // Two devices each claim both twins, four calls in all. One true among them shows that a claim
  // holds for the shared `dedupe_key`, not just for one row.
  const claims = await Promise.all(
    [a, b].flatMap((client) => ['m1', 'm2'].map((log_id) => client.rpc('claim_email_log', { log_id }))),
  );
  expect(claims.map(({ data }) => data).sort()).toEqual([false, false, false, true]);

  // Claims by a conditional update: whoever comes second finds the status already at sending,
  // matches no row and gets an empty list.
  const take = (client: typeof a) =>
    client
      .from('tq_email_logs')
      .update({ status: 'sending' })
      .eq('id', 'm3')
      .eq('status', 'pending')
      .select('id');
  const taken = await Promise.all([take(a), take(b)]);
  expect(taken.flatMap(({ data }) => data)).toEqual([{ id: 'm3' }]);
});

test('a claim runs out, needs the version that was seen, and gives a twin no attempts of its own', async () => {
  const client = await device(cloud, 'firm-claims');
  const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  const seen = ago(1);
  // Columns are id, key, status, attempts and last update. At 9 minutes a claim still holds, at 11
  // it has run out. The last two share key E, so the twin's 0 attempts don't help it past the 3 of
  // its sibling.
  const rows = [
    ['working', 'A', 'sending', 1, ago(9)],
    ['abandoned', 'B', 'sending', 1, ago(11)],
    ['changed', 'C', 'pending', 1, ago(0)],
    ['unchanged', 'D', 'pending', 1, seen],
    ['twin', 'E', 'pending', 0, seen],
    ['refused', 'E', 'failed', 3, seen],
  ] as const;
  const granted = [];
  await client.from('tq_email_logs').insert(
    rows.map(([id, dedupe_key, status, attempt_count, updated_at]) => ({
      id,
      workspace_id: 'firm-claims',
      dedupe_key,
      status,
      attempt_count,
      updated_at,
    })),
  );
  // The order matters: the twin asks before its sibling is granted, so a fresh claim on key E
  // can't be why it is refused.
  for (const [log_id, , , , version] of rows) {
    // Only `changed` names an outdated version, one minute older than its row, and so gets
    // nothing.
    const { data } = await client.rpc('claim_email_log', {
      log_id,
      seen: log_id === 'changed' ? seen : version,
    });
    if (data) granted.push(log_id);
  }
  expect(granted).toEqual(['abandoned', 'unchanged', 'refused']);
});
