/*
 * Tests the live side of the cloud with real clients of the Supabase library: broadcasts, presence
 * and feeds of changed rows. Each test signs in devices for one or more firms, subscribes their
 * channels, lets one device act and collects in lists what the others hear. Deliveries arrive some
 * time after the call that caused them, so they are awaited with `eventually`. That something does
 * not arrive is checked after a later message which had to arrive, or after the server has
 * answered with a refusal.
 */
import crypto from 'node:crypto';
import net from 'node:net';
import type { RealtimeChannel, SupabaseClient } from '@supabase/supabase-js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { eventually } from '../../test/eventually.ts';
import { connect, device } from './devices.ts';
import { type Cloud, startCloud } from './index.ts';

let cloud: Cloud;
/**
 * Clients whose channels must be removed before the cloud stops. `member` adds its own; those made
 * with `connect` are added by hand where they stay subscribed.
 */
const clients: SupabaseClient[] = [];
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(async () => {
  await Promise.all(clients.map((client) => client.removeAllChannels()));
  await cloud.stop();
});

const member = async (code?: string, wishes = {}) => {
  const client = await device(cloud, code, wishes);
  clients.push(client);
  return client;
};

/** Resolves with the first status that the channel reports. */
const subscribed = (channel: RealtimeChannel) =>
  new Promise<string>((resolve) => {
    // Later reports call `resolve` again, which has no effect. A test that needs the whole course
    // of statuses subscribes by itself.
    channel.subscribe((status) => resolve(status));
  });
/**
 * Private, so membership is checked on joining. Members of one firm meet because they build the
 * same name from its code.
 */
const room = (client: SupabaseClient, code: string, config = {}) =>
  client.channel(`tq-realtime-${code}`, { config: { private: true, ...config } });

/** A feed of one table, as the page subscribes to it; what it brings lands in the list. */
async function follow(client: SupabaseClient, code: string, table: string) {
  // Returned while still empty and filled by the handlers afterwards, so tests look at it through
  // `eventually`.
  const heard: { eventType: string; new: Record<string, unknown>; old: Record<string, unknown> }[] = [];
  const filter = `workspace_id=eq.${code}`;
  const channel = client.channel(`feed-${table}`);
  for (const event of ['INSERT', 'UPDATE'] as const) {
    channel.on('postgres_changes', { event, schema: 'public', table, filter }, (change) =>
      heard.push(change as never),
    );
  }
  // Deletions are followed without the workspace filter. It is then up to the server alone that no
  // member of another firm hears of them.
  for (const feed of [
    { event: 'DELETE', table },
    { event: '*', table: 'tq_deletions' },
  ]) {
    channel.on('postgres_changes', { ...feed, schema: 'public' } as never, (change) =>
      heard.push(change as never),
    );
  }
  // The handlers are attached before this, because the request to join tells the server which
  // changes are wanted.
  expect(await subscribed(channel)).toBe('SUBSCRIBED');
  return heard;
}

test('messages reach the other members, neither the sender nor a stranger', async () => {
  const [a, b, stranger] = [await member('firm-1'), await member('firm-1'), await member('firm-2')];
  // One list each for the first device, the second, and all those who must hear nothing.
  const heard: unknown[][] = [[], [], []];
  const listen = (client: SupabaseClient, i: number, config = {}) =>
    room(client, 'firm-1', config).on('broadcast', { event: 'memo-sync' }, ({ payload }) =>
      heard[i]!.push(payload),
    );
  // With `ack` a send resolves only when the server has answered, so "ok" below is the server's
  // word. `self: false` keeps the sender from hearing itself.
  const [ofA, ofB] = [listen(a, 0, { broadcast: { self: false, ack: true } }), listen(b, 1)];
  expect(await Promise.all([ofA, ofB].map(subscribed))).toEqual(['SUBSCRIBED', 'SUBSCRIBED']);
  // Neither a member of another firm nor a client without a sign-in gets into the private room.
  expect(await subscribed(listen(stranger, 2))).toBe('CHANNEL_ERROR');
  expect(await subscribed(listen(connect(cloud), 2))).toBe('CHANNEL_ERROR');
  // Without `private` it is another channel of the same name.
  const open = connect(cloud);
  clients.push(open);
  const overheard = open
    .channel('tq-realtime-firm-1')
    .on('broadcast', { event: '*' }, (m) => heard[2]!.push(m));
  // The open channel may be joined by anyone, so it must be kept apart from the private one in
  // both directions: its forged memo must not get in, and no real one out.
  expect(await subscribed(overheard)).toBe('SUBSCRIBED');
  await overheard.send({ type: 'broadcast', event: 'memo-sync', payload: { memo: '가짜' } });

  const memo = { id: 'm1', content: '자재 📦 도착' };
  expect(await ofA.send({ type: 'broadcast', event: 'memo-sync', payload: { memo } })).toBe('ok');
  await eventually(() => expect(heard[1]).toEqual([{ memo }]));

  // A channel that isn't joined sends by HTTP, under the same rules.
  const other = await member('firm-1');
  // This client hasn't joined a channel, so its token has to be loaded before the request by HTTP.
  await other.realtime.setAuth();
  await room(other, 'firm-1').httpSend('memo-sync', { memo: 'm2' });
  await expect(room(stranger, 'firm-1').httpSend('memo-sync', { memo: 'm3' })).rejects.toThrow('permissions');
  // The refused "m3" was sent before this wait. The comparison of all three lists then shows that
  // it reached no one, and that "m2" reached both members.
  await eventually(() => expect(heard[0]).toEqual([{ memo: 'm2' }]));
  expect(heard).toEqual([[{ memo: 'm2' }], [{ memo }, { memo: 'm2' }], []]);
});

test('presence shows who is there, also to one who comes later, and who left', async () => {
  const [a, b] = [await member('firm-3'), await member('firm-3')];
  // Flattens the state, which holds a list of entries for each presence key, to the bare names.
  const present = (channel: RealtimeChannel) =>
    Object.values(channel.presenceState<{ name: string }>())
      .flat()
      .map(({ name }) => name);
  const [ofA, ofB] = [a, b].map((client) =>
    room(client, 'firm-3').on('presence', { event: 'sync' }, () => {}),
  );
  await subscribed(ofA!);
  expect(await ofA!.track({ name: '김대표' })).toBe('ok');
  // Joins after the first device has announced itself, so the name can only come from the state
  // that the server hands to newcomers.
  await subscribed(ofB!);
  await eventually(() => expect(present(ofB!)).toEqual(['김대표']));
  await ofB!.track({ name: '이기사' });
  // Sorted, since the order of the entries isn't part of what is tested.
  await eventually(() => expect(present(ofA!).sort()).toEqual(['김대표', '이기사']));
  // Announcing oneself again must replace the earlier entry, not add a second one.
  await ofB!.track({ name: '이기사 (현장)' });
  await eventually(() => expect(present(ofA!).sort()).toEqual(['김대표', '이기사 (현장)']));
  // Cuts the connection without signing off from presence, so the server itself has to notice and
  // tell the others.
  await b.realtime.disconnect();
  await eventually(() => expect(present(ofA!)).toEqual(['김대표']));
});

test('row changes reach the members in order, and no one else', async () => {
  const [a, b, stranger] = [await member('firm-4'), await member('firm-4'), await member('firm-5')];
  const heard = await follow(b, 'firm-4', 'tq_events');
  // The stranger asks for the feed of a firm that isn't his, filter and all. Subscribing succeeds,
  // so the rows themselves must be held back.
  const overheard = await follow(stranger, 'firm-4', 'tq_events');
  const unsigned = connect(cloud);
  clients.push(unsigned);
  const refused = unsigned
    .channel('x')
    .on('postgres_changes', { event: '*', schema: 'public', table: 'tq_events' }, () => {});
  // Without a sign-in there is no feed at all, not even an empty one.
  expect(await subscribed(refused)).toBe('CHANNEL_ERROR');
  const id = crypto.randomUUID();
  const event = {
    id,
    workspace_id: 'firm-4',
    title: '시공',
    start_date: '2026-03-02',
    end_date: '2026-03-02',
  };
  await a.from('tq_events').insert({ ...event, amount: 5500, quote_data: { items: [] } });
  await a.from('tq_events').update({ title: '시공 완료' }).eq('id', id);
  await a.from('tq_events').delete().eq('id', id);
  await a.from('tq_events').insert({ ...event, id: crypto.randomUUID() });
  // Four steps give four entries, but the delete shows up as an INSERT: what the members hear is
  // the new row in `tq_deletions` that lists the deleted id.
  await eventually(() => expect(heard).toHaveLength(4));
  expect(heard.map(({ eventType }) => eventType)).toEqual(['INSERT', 'UPDATE', 'INSERT', 'INSERT']);
  // Numbers, JSON and truth values must arrive with their types, as 5500 and not "5500", and with
  // the columns that the database filled in.
  expect(heard[0]!.new).toMatchObject({
    ...event,
    amount: 5500,
    quote_data: { items: [] },
    is_deleted: false,
  });
  expect(heard[1]).toMatchObject({ new: { title: '시공 완료' }, old: { id } });
  expect(heard[2]!.new).toMatchObject({ table_name: 'tq_events', row_ids: [id] });
  // Feeds are delivered in order: once the stranger's own deletion has come, nothing of firm-4 is on its way.
  await stranger.from('tq_events').insert({ ...event, workspace_id: 'firm-5' });
  // The insert for firm-5 doesn't match the filter, which names firm-4. The deletion feed has no
  // filter, so the deletion is the one entry expected.
  await stranger.from('tq_events').delete().eq('id', id);
  await eventually(() => expect(overheard).toHaveLength(1));
  expect(overheard[0]!.new).toMatchObject({ workspace_id: 'firm-5' });
  // The other firm's insert and deletion must not have reached this member either.
  expect(heard).toHaveLength(4);
});

test('a changed passcode cuts off the staff device at once', async () => {
  const boss = await member('firm-6', { passcode: 'old' });
  const staff = await member('firm-6', { passcode: 'old', as_staff: true });
  const { data } = await staff.auth.getUser();
  const ends: unknown[] = [];
  // The device's id is the id of its signed-in user, so the staff device watches its own
  // membership row.
  const filter = `device_id=eq.${data.user!.id}`;
  const own = staff
    .channel('own-membership')
    .on('postgres_changes', { event: 'UPDATE', schema: 'public', table: 'tq_members', filter }, (change) =>
      ends.push(change.new.ended_at),
    );
  await subscribed(own);
  const statuses: string[] = [];
  const heard: unknown[] = [];
  const ofStaff = room(staff, 'firm-6').on('broadcast', { event: '*' }, (message) => heard.push(message));
  // Keeps all statuses, because the second one, which the server causes, is what matters here.
  ofStaff.subscribe((status) => statuses.push(status));
  await eventually(() => expect(statuses).toEqual(['SUBSCRIBED']));

  await boss.rpc('set_workspace_passcode', { code: 'firm-6', new_passcode: 'new' });
  // The channel closes without the staff device having asked for anything.
  await eventually(() => expect(statuses).toEqual(['SUBSCRIBED', 'CLOSED']));
  // The device still learns that its membership has ended, and when: the value starts with a
  // four-digit year. It comes once.
  expect(ends).toEqual([expect.stringMatching(/^\d{4}-/)]);
  const ofBoss = room(boss, 'firm-6', { broadcast: { ack: true } });
  await subscribed(ofBoss);
  expect(await ofBoss.send({ type: 'broadcast', event: 'x', payload: {} })).toBe('ok');
  // Coming back with the old session fails as well, while the boss, who changed the passcode,
  // joins and sends as before.
  expect(await subscribed(room(staff, 'firm-6'))).toBe('CHANNEL_ERROR');
  expect(heard).toEqual([]);
});

test('whoever becomes a viewer hears the others and is seen, but sends no change of a job any more', async () => {
  const [owner, worker] = [await member('firm-8'), await member('firm-8', { as_staff: true })];
  const person = { id: crypto.randomUUID(), workspace_id: 'firm-8', name: '이기사', role: 'staff' };
  await owner.from('tq_users').insert(person).throwOnError();
  // Ties the device to the person, so that a change of the person's role reaches the device's open
  // channel.
  await worker.rpc('work_as', { code: 'firm-8', user_id: person.id }).throwOnError();
  const heard: unknown[] = [];
  const ofOwner = room(owner, 'firm-8').on('broadcast', { event: '*' }, ({ payload }) => heard.push(payload));
  const ofWorker = room(worker, 'firm-8', { broadcast: { ack: true } });
  await Promise.all([ofOwner, ofWorker].map(subscribed));
  // The room was joined with `ack`, so the result tells whether the server took the message: "ok"
  // or "error".
  const send = (amount: number) =>
    ofWorker.send({ type: 'broadcast', event: 'event-sync', payload: { amount } });
  expect(await send(1)).toBe('ok');
  await owner.from('tq_users').update({ role: 'viewer' }).eq('id', person.id).throwOnError();
  // The channel stays open and learns of the new role a little later, so sending is repeated until
  // it is refused. Some of these may still get through, which is why the amount 2 isn't checked
  // below.
  await eventually(async () => expect(await send(2)).toBe('error'));
  // Only sending changes is closed to a viewer; showing one's presence still works.
  expect(await ofWorker.track({ name: '이기사' })).toBe('ok');
  // Loads the token for the way by HTTP, which must follow the new role too.
  await worker.realtime.setAuth();
  await expect(room(worker, 'firm-8').httpSend('event-sync', { amount: 3 })).rejects.toThrow('permissions');
  expect(heard).toContainEqual({ amount: 1 });
  expect(heard).not.toContainEqual({ amount: 3 });
});

test('one device’s odd requests cost no other device anything', async () => {
  const { hostname, port } = new URL(cloud.url);
  // The first address can't be parsed as a URL, and the other has no service behind it.
  for (const address of ['//', '/nowhere', '/nowhere']) {
    await new Promise<void>((resolve) => {
      const socket = net.connect(Number(port), hostname);
      // The connection is reset on purpose, which may raise an error here too; without a handler
      // Node would throw it. The close follows in either case, and the next round waits for it.
      socket.on('error', () => {}).on('close', () => resolve());
      const request = `GET ${address} HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`;
      // Resets the connection as soon as the request is written, so the server may find the socket
      // gone while it is still answering.
      socket.write(request, () => socket.resetAndDestroy());
    });
  }

  const [a, b, odd] = [await member('firm-8'), await member('firm-8'), await member('firm-8')];
  const heard = await follow(b, 'firm-8', 'tq_events');
  // In a plain object this key would set the prototype and not an entry, so presence has to store
  // keys in a way that takes any name.
  const present = room(odd, 'firm-8', { presence: { key: '__proto__' } });
  // It can be read, and fails on every row.
  const failing = { event: '*', schema: 'public', table: 'tq_events', filter: 'title=like.\\' } as const;
  // The pattern is a single backslash with nothing behind it to escape, which PostgreSQL rejects
  // in a LIKE.
  await subscribed(present.on('postgres_changes', failing, () => {}));
  expect(await present.track({ name: 'x' })).toBe('ok');
  const day = { start_date: '2026-03-02', end_date: '2026-03-02' };
  await a.from('tq_events').insert({ workspace_id: 'firm-8', title: '시공', ...day });
  // The same row makes the odd device's filter fail and must still reach this member, so one
  // failing feed doesn't hold up the others.
  await eventually(() => expect(heard).toHaveLength(1));
});
