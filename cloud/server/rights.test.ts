/**
 * Who may do what in a firm, by requests of the device's own: whatever its page allows, the database decides. Random lives
 * of a firm are compared with its rule in rights-lives.test.ts.
 */
import crypto from 'node:crypto';
import type { SupabaseClient } from '@supabase/supabase-js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { hashPin } from '../../src/people/pin.ts';
import { device } from './devices.ts';
import { type Cloud, startCloud } from './index.ts';

/**
 * One cloud serves all the tests here. They stay apart because aFirm() makes a firm with a random
 * code for each, so no test may count on a fixed code or on a database without other firms.
 */
let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

/**
 * The two administrators need different PINs: claim_ownership is given a PIN and no person, and
 * byAdminLink() expects it to find the partner by that PIN.
 */
const PIN = '사장4821';
const PARTNERS_PIN = '공동9999';

/** A firm with a job, a client and one member of each role. */
async function aFirm({ passcode = 'door', hasPin = true } = {}) {
  const code = `firm-${crypto.randomUUID()}`;
  // Wishes are spread after the passcode, so they can add to it or replace it: `{ as_staff: true
  // }` still sends the passcode.
  const join = (wishes = {}) => device(cloud, code, { passcode, ...wishes });
  // The founder has to join before the people are inserted. By the rule in rights-model.ts a
  // device becomes founder only while no administrator has a PIN.
  const founder = await join();
  const user = (role: string, fields = {}) => ({
    ...{ id: crypto.randomUUID(), workspace_id: code, name: role, role, pin_code: '' },
    ...fields,
  });
  // The owner stands first on purpose: in the rule, a device without a person takes on the first
  // administrator to whom it gives a PIN, so the founder acts for the owner and not for the
  // partner. The manager has a PIN even when `hasPin` is false, which doesn't close the firm, as
  // only an administrator's PIN does that.
  const people = {
    owner: user('admin', { pin_code: hasPin ? hashPin(PIN) : '' }),
    partner: user('admin', { pin_code: hasPin ? hashPin(PARTNERS_PIN) : '' }),
    manager: user('manager', { pin_code: hashPin('7310') }),
    worker: user('staff'),
    viewer: user('viewer'),
    spare: user('staff'),
  };
  await founder.from('tq_users').insert(Object.values(people)).throwOnError();
  // Adds the firm's code to the arguments and throws on an error, so a failed step of the
  // preparation can't pass for a right that is missing.
  const call = async (client: SupabaseClient, name: string, args = {}) =>
    (await client.rpc(name, { code, ...args }).throwOnError()).data;
  // Returns the client, so that a way in can end with it. The answer of work_as isn't looked at;
  // what the client can do afterwards shows whether it took effect.
  const workAs = async (client: SupabaseClient, { id }: { id: string }) => {
    await call(client, 'work_as', { user_id: id });
    return client;
  };
  // This and `remove` are requests of the founder's device, and so bound by its rights at that
  // moment. A case that takes the owner's rights away must do so after its last use of them.
  const change = (who: { id: string }, fields: object) =>
    founder.from('tq_users').update(fields).eq('id', who.id).throwOnError();
  const remove = (who: { id: string }) => founder.from('tq_users').delete().eq('id', who.id).throwOnError();
  return { code, passcode, join, founder, people, call, workAs, change, remove };
}
type Firm = Awaited<ReturnType<typeof aFirm>>;

/**
 * Suits only people without a PIN (worker, viewer, spare), since work_as is given none. The others
 * have to come in by loggedIn() or byAdminLink().
 */
const byStaffLink = async ({ join, workAs, people }: Firm, who: keyof Firm['people'] = 'worker') =>
  workAs(await join({ as_staff: true }), people[who]);

/**
 * Joins with the passcode like anybody else, and then becomes the partner by his PIN alone. The
 * check of `user_id` makes sure that the later steps, which change or remove the partner, hit the
 * person for whom this client acts.
 */
async function byAdminLink({ join, call, people }: Firm) {
  const client = await join();
  expect(await call(client, 'claim_ownership', { pin: PARTNERS_PIN })).toEqual({
    ...{ status: 'accepted', user_id: people.partner.id },
  });
  return client;
}

/**
 * The device comes by staff link, which by the rule gives staff rights at most until somebody logs
 * in. Whatever it can do beyond that is therefore owed to the PIN.
 */
async function loggedIn(firm: Firm, who: 'owner' | 'manager', pin: string) {
  const client = await firm.join({ as_staff: true });
  const user_id = firm.people[who].id;
  expect(await firm.call(client, 'log_in', { user_id, pin })).toMatchObject({ status: 'accepted' });
  return client;
}

/**
 * Lets the client come in first and changes the firm only then. `step` is a function because a
 * request that had already begun could overtake the entry, and the case would test the wrong
 * order.
 */
async function after<T>(result: Promise<T>, step: () => PromiseLike<unknown>): Promise<T> {
  const value = await result;
  await step();
  return value;
}

/** Whatever the answer is, the client goes on asking. */
async function knock({ code }: Firm, passcode: string) {
  // Made without a code, so the device isn't in the firm yet and the next request is its only
  // attempt to enter.
  const client = await device(cloud);
  await client.rpc('open_workspace', { code, passcode });
  return client;
}

/**
 * The founder sets it. For the owner he keeps his rights, since in the rule whoever chooses a PIN
 * has entered it; devices that entered the old one fall back to reading. In a firm without PINs
 * this is the first administrator's PIN, and ends the time when code and passcode were enough.
 */
const newPin = ({ change, people }: Firm, who: 'owner' | 'partner' = 'owner') =>
  change(people[who], { pin_code: hashPin('new') });
/**
 * By the rule this shuts out devices that entered an older passcode, except those of an
 * administrator with a PIN who didn't come by staff link.
 */
const newPasscode = ({ founder, call }: Firm) =>
  call(founder, 'set_workspace_passcode', { new_passcode: 'new' });

/** Each tries it, and tells whether it has happened. The last ones change what the others may do. */
const DEEDS: Record<string, (client: SupabaseClient, firm: Firm) => Promise<boolean>> = {
  async read(client) {
    return Boolean((await client.from('tq_events').select()).data?.length);
  },
  // An update that reaches no row is no error, so the founder looks whether the job has really
  // changed. He can still read when his own PIN is out of date, which one of the cases needs.
  async 'tick off'(client, { code, founder }) {
    await client.from('tq_events').update({ is_done: true }).eq('workspace_id', code);
    return (await founder.from('tq_events').select('is_done').throwOnError()).data![0]!.is_done === true;
  },
  // A forbidden insert does bring an error, unlike a forbidden update, so no second look is
  // needed.
  async 'add job'(client, { code }) {
    const day = '2026-12-01';
    const job = { workspace_id: code, title: '시공', start_date: day, end_date: day };
    return !(await client.from('tq_events').insert(job)).error;
  },
  async 'add photo'(client, { code }) {
    const photo = client.storage.from('cal-attachments').upload(`velmar/${code}/photo.png`, new Blob(['x']));
    return !(await photo).error;
  },
  async 'add AI key'(client, { code }) {
    const key = { workspace_id: code, target_type: 'multi_ai_key', after_data: { provider: 'x', key: 'y' } };
    return !(await client.from('tq_audit_logs').insert(key)).error;
  },
  // The client is made without an email, so 'x' can only come from this request.
  async 'edit client'(client, { code, founder }) {
    await client.from('tq_clients').update({ email: 'x' }).eq('workspace_id', code);
    return (await founder.from('tq_clients').select('email').throwOnError()).data![0]!.email === 'x';
  },
  // Has to come after 'edit client', whose check reads the firm's first client and would fail if
  // there were none. The deleted rows are asked back, because deleting nothing isn't an error
  // either.
  async 'delete client'(client, { code }) {
    return Boolean((await client.from('tq_clients').delete().eq('workspace_id', code).select()).data?.length);
  },
  async 'bank account'(client, { code }) {
    return !(await client.from('tq_memos').insert({ workspace_id: code, scope: 'supplier_cfg' })).error;
  },
  // Compared with null and not tested for truth: in a firm without a password the founder is still
  // expected to manage this.
  async 'read password'(client, { code }) {
    return (await client.rpc('workspace_passcode', { code })).data !== null;
  },
  // The test puts one backup into the firm beforehand, so an empty list means that it is hidden
  // and not that there is none.
  async 'read backups'(client) {
    return Boolean((await client.from('tq_backups').select('id')).data?.length);
  },
  async 'read what administrators remember'(client) {
    return Boolean((await client.from('tq_memos').select('id').eq('scope', 'admin_memory')).data?.length);
  },
  // Must precede 'remove member', which takes the same spare person away.
  async 'give rights'(client, { people }) {
    const given = client.from('tq_users').update({ role: 'manager' }).eq('id', people.spare.id).select();
    return Boolean((await given).data?.length);
  },
  async 'remove member'(client, { people }) {
    return Boolean((await client.from('tq_users').delete().eq('id', people.spare.id).select()).data?.length);
  },
  // Sets the password the firm was made with. Where that one is still in force the rule counts no
  // new password, so no device is shut out before the remaining deeds.
  async 'set password'(client, { code, passcode }) {
    return !(await client.rpc('set_workspace_passcode', { code, new_passcode: passcode })).error;
  },
  // Possible in a firm with PINs because the partner has one too: the rule refuses to take the
  // last administrator with a PIN away.
  async 'remove owner'(client, { people }) {
    const fired = client.from('tq_users').update({ role: 'staff' }).eq('id', people.owner.id).select();
    return Boolean((await fired).data?.length);
  },
  // When the founder gets here, 'remove owner' has made his own person staff. He still succeeds,
  // because the rule lets a person change his own PIN as long as his role stays the same.
  async 'set PIN'(client, { people }) {
    const pin_code = hashPin('mine');
    const set = client.from('tq_users').update({ pin_code }).eq('id', people.owner.id).select();
    return Boolean((await set).data?.length);
  },
};

/**
 * These lists keep the order of DEEDS, because the results are compared as arrays; a new deed has
 * to be put in at the same place in each list that should have it.
 */
const TALK = ['read', 'add photo', 'add AI key'];
const WORK = ['read', 'tick off', 'add job', 'add photo', 'add AI key', 'edit client', 'delete client'];
const MONEY = [...WORK, 'bank account'];
const ALL = Object.keys(DEEDS);
/** The books are open, but nobody can be locked out of them. */
const OPEN = [
  ...MONEY,
  ...['read password', 'read backups', 'read what administrators remember', 'give rights', 'remove member'],
];

/**
 * Leaves the default passcode in force, whereas `open` has neither PIN nor passcode.
 */
const noPin = { hasPin: false };
const open = { hasPin: false, passcode: '' };

// Each case has a title, the kind of firm, the way in which the client enters, and the deeds that
// must succeed. A deed not listed must fail.
test.each<[string, Parameters<typeof aFirm>[0], (firm: Firm) => Promise<SupabaseClient>, string[]]>([
  ['the founder before PIN and password', open, async (firm) => firm.founder, ALL],
  ['the founder', {}, async (firm) => firm.founder, ALL],
  [
    'the founder after a new PIN',
    {},
    (firm) => after(Promise.resolve(firm.founder), () => newPin(firm)),
    ALL,
  ],
  ['a stranger', open, () => device(cloud), []],
  ['with the code alone, before PIN and password', open, (firm) => firm.join(), OPEN],
  ['with the code alone, after the password', noPin, (firm) => knock(firm, ''), []],
  ['who came before the password', open, (firm) => after(firm.join(), () => newPasscode(firm)), []],
  ['with code and password, before the PIN', noPin, (firm) => firm.join(), OPEN],
  ['who came before the PIN', noPin, (firm) => after(firm.join(), () => newPin(firm)), WORK],
  ['with code and password', {}, (firm) => firm.join(), WORK],
  ['by staff link, before the PIN', noPin, (firm) => byStaffLink(firm), WORK],
  ['by staff link', {}, (firm) => byStaffLink(firm), WORK],
  [
    'by staff link, removed',
    {},
    (firm) => after(byStaffLink(firm), () => firm.remove(firm.people.worker)),
    [],
  ],
  [
    'by staff link, removed and entered anew, with the password',
    {},
    async (firm) => {
      // Removing the worker closes his device, and the new row has another id, so it doesn't bring
      // the old device back. The passcode opens it again without a person, and only then can it
      // work as the new one.
      const client = await byStaffLink(firm);
      await firm.remove(firm.people.worker);
      const again = { ...firm.people.worker, id: crypto.randomUUID() };
      await firm.founder.from('tq_users').insert(again).throwOnError();
      await firm.call(client, 'open_workspace', { passcode: firm.passcode });
      return firm.workAs(client, again);
    },
    WORK,
  ],
  [
    'by staff link, after a new password',
    {},
    (firm) => after(byStaffLink(firm), () => newPasscode(firm)),
    [],
  ],
  ['a viewer', {}, (firm) => byStaffLink(firm, 'viewer'), TALK],
  [
    'a worker who became a viewer',
    {},
    (firm) => after(byStaffLink(firm), () => firm.change(firm.people.worker, { role: 'viewer' })),
    TALK,
  ],
  ['a manager', {}, (firm) => loggedIn(firm, 'manager', '7310'), MONEY],
  [
    'a manager whose right was withdrawn',
    {},
    (firm) =>
      after(loggedIn(firm, 'manager', '7310'), () => firm.change(firm.people.manager, { role: 'staff' })),
    WORK,
  ],
  [
    'a manager with a new PIN',
    {},
    (firm) =>
      after(loggedIn(firm, 'manager', '7310'), () =>
        firm.change(firm.people.manager, { pin_code: hashPin('n') }),
      ),
    ['read'],
  ],
  ['by admin link', {}, byAdminLink, ALL],
  [
    'by admin link, removed',
    {},
    (firm) => after(byAdminLink(firm), () => firm.remove(firm.people.partner)),
    [],
  ],
  [
    'by admin link, made staff',
    {},
    (firm) => after(byAdminLink(firm), () => firm.change(firm.people.partner, { role: 'staff' })),
    WORK,
  ],
  [
    'by admin link, after a new PIN',
    {},
    (firm) => after(byAdminLink(firm), () => newPin(firm, 'partner')),
    ['read'],
  ],
  [
    'by admin link, after a new password',
    {},
    (firm) => after(byAdminLink(firm), () => newPasscode(firm)),
    ALL.filter((deed) => deed !== 'read password'),
  ],
  [
    'by admin link, after a new password and a new PIN',
    {},
    (firm) => after(byAdminLink(firm), async () => [await newPasscode(firm), await newPin(firm, 'partner')]),
    [],
  ],
  [
    'the founder, whose PIN another administrator has changed',
    {},
    async (firm) => {
      // The founder's device acts for the owner with the PIN entered earlier. Once the partner has
      // set another, the two no longer match, and by the rule the device is a guest until the new
      // one is entered.
      const partner = await byAdminLink(firm);
      const fields = { pin_code: hashPin('new') };
      await partner.from('tq_users').update(fields).eq('id', firm.people.owner.id).throwOnError();
      return firm.founder;
    },
    ['read'],
  ],
])('%s', async (_, kind, enter, allowed) => {
  const firm = await aFirm(kind);
  const { founder, code } = firm;
  const day = '2026-12-01';
  const job = { workspace_id: code, title: '시공', start_date: day, end_date: day, amount: 1_000_000 };
  // All rows are written before `enter`, which may leave the founder with no right but reading.
  await founder.from('tq_events').insert(job).throwOnError();
  await founder.from('tq_clients').insert({ workspace_id: code, client_name: '하늘카페' }).throwOnError();
  await founder.from('tq_backups').insert({ workspace_id: code, backup_label: '수동' }).throwOnError();
  await founder.from('tq_memos').insert({ workspace_id: code, scope: 'admin_memory' }).throwOnError();
  const client = await enter(firm);
  const done = [];
  // One after another, never at once: later deeds remove what earlier ones need.
  for (const [name, attempt] of Object.entries(DEEDS)) if (await attempt(client, firm)) done.push(name);
  expect(done).toEqual(allowed);
});

test('a viewer keeps private events of his own, and nobody else’s', async () => {
  const firm = await aFirm();
  const { code, people, founder } = firm;
  const viewer = await byStaffLink(firm, 'viewer');
  const day = '2026-12-01';
  const event = (owner: { id: string }) => ({
    ...{
      workspace_id: code,
      title: '병원',
      start_date: day,
      end_date: day,
      scope: 'personal',
      owner_id: owner.id,
    },
  });
  // The viewer may write a personal event that he owns. The same event in the owner's name is
  // refused with 42501, PostgreSQL's code for a missing privilege.
  expect((await viewer.from('tq_events').insert(event(people.viewer))).error).toBeNull();
  expect((await viewer.from('tq_events').insert(event(people.owner))).error?.code).toBe('42501');
  await viewer.from('tq_events').update({ title: '치과' }).eq('workspace_id', code).throwOnError();
  // Without this refusal a viewer could bring an event into the shared calendar by way of a
  // private one, though he may not add jobs.
  const shared = viewer.from('tq_events').update({ scope: 'shared' }).eq('workspace_id', code);
  expect((await shared).error?.code).toBe('42501');
  // Exactly one row: the refused insert left nothing, and the refused change kept the scope.
  expect((await founder.from('tq_events').select('title, scope')).data).toEqual([
    { title: '치과', scope: 'personal' },
  ]);
});

test('a viewer puts notes away and takes them out again, by rows of his own', async () => {
  const firm = await aFirm();
  const viewer = await byStaffLink(firm, 'viewer');
  const mark = { workspace_id: firm.code, scope: 'put_away', title: 'note', owner_id: firm.people.viewer.id };
  await viewer
    .from('tq_memos')
    .insert({ ...mark, content: 'archive' })
    .throwOnError();
  // Names no owner, so the change depends on the viewer's right to his own row. The founder's view
  // below shows that it was changed and not added a second time.
  await viewer.from('tq_memos').update({ content: 'board' }).eq('scope', 'put_away').throwOnError();
  expect((await firm.founder.from('tq_memos').select('content')).data).toEqual([{ content: 'board' }]);
});

test('in a colleague’s message a viewer leaves his read mark, and every word as it was', async () => {
  const firm = await aFirm();
  const { code, people, founder } = firm;
  const viewer = await byStaffLink(firm, 'viewer');
  const title = { toName: '전체 멤버', readBy: ['worker'] };
  const message = { id: crypto.randomUUID(), workspace_id: code, scope: 'dm', content: '내일 8시 상차' };
  const owner_id = people.owner.id;
  await founder
    .from('tq_memos')
    .insert({ ...message, owner_id, title: JSON.stringify(title) })
    .throwOnError();
  // Tries everything at once: another addressee, the worker's mark dropped, the manager's forged,
  // the text changed and the message deleted. Of this only the viewer's own mark may remain, added
  // to the worker's.
  const forged = { toName: 'viewer', readBy: ['viewer', 'manager'] };
  await viewer
    .from('tq_memos')
    .update({ title: JSON.stringify(forged), content: '모레', is_deleted: true })
    .eq('id', message.id)
    .throwOnError();
  // Neither this nor the update brings an error; the request is answered, and the message stays.
  // So only the founder's reading below can tell what happened.
  await viewer.from('tq_memos').delete().eq('id', message.id).throwOnError();
  const { data } = await founder.from('tq_memos').select('title, content, is_deleted').single();
  // The title is a JSON text; parsing it keeps spaces and the order of its keys out of the
  // comparison.
  expect({ ...data, title: JSON.parse(data!.title) }).toEqual({
    ...{ content: message.content, is_deleted: false },
    title: { toName: '전체 멤버', readBy: ['worker', 'viewer'] },
  });
});
