/*
 * Runs several devices of a firm against a cloud server and checks that changes, deletions, files
 * and mails come out right when lines are cut, pushes fail or the server is replaced. Devices come
 * from `start`, `join` or `startDevice`. A function given to `device.run` works with that device's
 * modules and globals, so values from the test go in as arguments, and whatever it puts on
 * `globalThis` is there for the next call. Most tests share one cloud and keep apart by workspace
 * name; those that stop or copy a server start their own. `running` holds the devices to stop
 * after a test.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { connect, device as member } from '../cloud/server/devices.ts';
import { type Cloud, startCloud } from '../cloud/server/index.ts';
import type { CalendarEvent } from '../src/core/types.ts';
import { hashPin } from '../src/people/pin.ts';
import { type Device, startDevice } from './devices.ts';
import { anEvent } from './fixtures.ts';
import { reload } from './loading.ts';
import { run } from './page.ts';
import { PATIENCE } from './patience.ts';
import { startProgram } from './program.ts';
import { says } from './toasts';

let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

const running: Device[] = [];
afterEach(async () => {
  // One test leaves `Date` two days ahead; the next one has to begin with the true time.
  vi.useRealTimers();
  // `splice(0)` empties the list as it hands the devices over, so a later test doesn't stop them a
  // second time.
  for (const device of running.splice(0)) await device.stop();
});

/**
 * The answer tells whether the device got in: true after a good start, false once the firm's
 * passcode is no longer the one it knows.
 */
const connectTo = (device: Device) => device.run(({ sync }) => sync.initSupabaseConnection());

/**
 * `memory` holds pairs of key and value from a device's storage, so a device started with it goes
 * on like that one after a restart. It isn't connected yet, which lets a test alter its state or
 * its requests before it meets the cloud.
 */
async function start(workspaceId: string, memory?: [string, string][]) {
  const device = await startDevice(cloud, workspaceId, memory);
  running.push(device);
  return device;
}
/**
 * A connection that fails ends the test here, and not in some later check that would be harder to
 * read.
 */
async function join(workspaceId: string) {
  const device = await start(workspaceId);
  expect(await connectTo(device)).toBe(true);
  return device;
}

/** Makes or changes an event as the screens do: in `state`, then the command. */
const save = (device: Device, id: string, more: Partial<CalendarEvent>) =>
  device.run(
    ({ state, sync }, key, fields) => {
      // A row that exists is changed in place, so the fields that a test doesn't name stay: after
      // `save(office, id(1), { amount: 250 })` the title is still there. Only an unknown id makes
      // a new row, with an empty title and a fixed day.
      let event = state.events.find((row) => row.id === key);
      if (!event) {
        event = { id: key, title: '', start_date: '2026-12-01', end_date: '2026-12-01' };
        state.events.unshift(event);
      }
      // `fields` comes last so that a test can put its own `updated_at` in place of the present
      // moment, as the one with the slow clock does.
      Object.assign(event, { updated_at: new Date().toISOString() }, fields);
      return sync.upsertEventToCloud(event);
    },
    id,
    more,
  );
/**
 * `id(1)` ends in `000000000001`. The padding makes the ids sort like their numbers, which the
 * test with last week's copy relies on when it filters and orders by id.
 */
const id = (n: number) => `00000000-0000-4000-8000-${String(n).padStart(12, '0')}`;
/**
 * Sorted, because two devices may hold the same rows in a different order.
 */
const titles = (device: Device) =>
  device.run(({ state }) =>
    state.events
      .filter((row) => !row._isSeed)
      .map((row) => row.title)
      .sort(),
  );
/**
 * Counts the rows that still carry the mark of a change the cloud hasn't confirmed. Deletions that
 * wait are kept in `pendingDeletes` and don't show up here.
 */
const unsent = (device: Device) =>
  device.run(
    ({ state }) =>
      [state.users, state.events, state.memos, state.clients, state.emailLogs, state.auditLogs]
        .flat()
        .filter((row) => row._pendingSync).length,
  );
/** For a short while a row stays whatever the cloud says: on this device that while is over. */
const growOld = (device: Device) =>
  device.run(() => {
    // The former `now` is kept and a minute added to it, so a second call makes it two. `new
    // Date()` doesn't go through `Date.now`, so time stamps made that way stay true.
    const { now } = Date;
    Date.now = () => now() + 60_000;
  });
/**
 * The entry that a firm without jobs has after its first connection. Its `[` comes before small
 * Latin letters, so it stands first in the sorted titles.
 */
const welcome = '[실측/견적] 누브라 AI 비서 시작하기 (날짜 더블클릭으로 실측·시안·시공 일정 등록)';

test('what one device changes is on the other at once, and both changes of a cut line end up on both', async () => {
  // The two are awaited in turn, so the office meets the cloud first and the site finds the firm
  // there.
  const [office, site] = [await join('firm-cut'), await join('firm-cut')];
  await save(office, id(1), { title: 'sign', amount: 100 });
  await expect.poll(() => titles(site)).toEqual([welcome, 'sign']);

  // A clock that is years slow makes no change an old one.
  await save(site, id(1), { title: 'sign, seen', updated_at: '2020-01-01T00:00:00.000Z' });
  await expect.poll(() => titles(office)).toEqual([welcome, 'sign, seen']);

  site.line.cut();
  // False means that the change hasn't arrived. It has to wait on the device and not be lost.
  expect(await save(site, id(1), { location: 'on site' })).toBe(false);
  await save(site, id(2), { title: 'made on site' });
  // The office changes `amount` in the very row whose `location` was changed on the cut line. Both
  // must hold in the end, so joining the two goes by field; letting the later row win whole would
  // lose one of them.
  await save(office, id(1), { amount: 250 });
  await save(office, id(3), { title: 'made in the office' });
  site.line.mend();
  expect(await site.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
  for (const device of [office, site]) {
    await expect
      .poll(() => titles(device))
      .toEqual([welcome, 'made in the office', 'made on site', 'sign, seen']);
    await expect
      .poll(() => device.run(({ state }, key) => state.events.find((row) => row.id === key), id(1)))
      .toMatchObject({ amount: 250, location: 'on site' });
    expect(await unsent(device)).toBe(0);
  }
});

test('a change that is made while a PC meets its first cloud costs none of the jobs that were there before', async () => {
  const office = await start('firm-first');
  await office.run(
    async ({ state, sync }, keys) => {
      // The dates lie far back, so that being new is no reason for these jobs to be kept.
      const day = {
        start_date: '2026-01-05',
        end_date: '2026-01-05',
        updated_at: '2026-01-05T00:00:00.000Z',
      };
      state.events = keys.map((key) => ({ id: key, title: 'old job', ...day }));
      const works = globalThis.fetch;
      let readOn = () => {};
      const isChanged = new Promise<void>((resolve) => (readOn = resolve));
      globalThis.fetch = async (address, init) => {
        // The request for the checksums is held before it leaves, until `readOn` is called. That
        // stretches the moment between having a session and comparing the rows, which is where the
        // change has to fall.
        if (String(address).endsWith('table_checksums')) await isChanged;
        return works(address, init);
      };
      const connecting = sync.initSupabaseConnection();
      // Looks for the session again and again, because awaiting `connecting` here could mean
      // waiting for the very request that is being held.
      while (!sync.connectedSession()) await new Promise((resolve) => setTimeout(resolve, 1));
      state.events[0]!.title = 'old job, done';
      await sync.upsertEventToCloud(state.events[0]!);
      // By now the cloud has been sent one of the three jobs. A device that took this for the
      // firm's whole stock would drop the other two.
      readOn();
      await connecting;
    },
    [id(111), id(112), id(113)],
  );
  // The second device sees what the cloud has, so the untouched jobs must have gone up too. The
  // welcome entry is absent, as the firm came with jobs of its own.
  for (const device of [office, await join('firm-first')])
    expect(await titles(device)).toEqual(['old job', 'old job', 'old job, done']);
});

test('a power cut while the cloud has a part of one change leaves the rest to be sent', async () => {
  const office = await join('firm-split');
  await office.run(({ store }) => store.saveChangesNow());
  // At the first answer to a push, storage is copied just as it is, which is what a power cut
  // would leave. The promise that never settles keeps that answer from the device, so it can't
  // note down afterwards what has arrived.
  await office.runWhenAnswered('push_rows', () => {
    const keys = Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i)!);
    Object.assign(globalThis, { atPowerCut: keys.map((key) => [key, localStorage.getItem(key)]) });
    return new Promise(() => {});
  });
  const ids = Array.from({ length: 30 }, (_, i) => id(100 + i));
  // All thirty rows go in as one commit. If part of it is in the cloud when the copy is made, the
  // rest has to be recognised as unsent from the storage alone.
  await office.run(({ rows }, keys) => {
    const day = { start_date: '2026-12-01', end_date: '2026-12-01' };
    return rows.commitRows({ cal_events: keys.map((key) => ({ id: key, title: 'settled', ...day })) });
  }, ids);
  const memory = await vi.waitUntil(
    () => office.run(() => (globalThis as { atPowerCut?: [string, string][] }).atPowerCut),
    PATIENCE,
  );
  // The device after the power cut: it knows nothing but the copied storage.
  const again = await start('firm-split', memory);
  expect(await connectTo(again)).toBe(true);
  // Counted on a third device, which has only the cloud to go by. Exactly thirty means that none
  // was lost and none came twice.
  expect((await titles(await join('firm-split'))).filter((title) => title === 'settled')).toHaveLength(30);
});

test('a change that only a colleague’s message has told of reaches the cloud by its sender alone', async () => {
  const devices = [await join('firm-told'), await join('firm-told'), await join('firm-told')];
  const [teller, hearer, deaf] = devices as [Device, Device, Device];
  await save(teller, id(5), { title: 'job', client_name: 'first' });
  for (const device of devices) await expect.poll(() => titles(device)).toContain('job');
  // From here on this device hears no live messages, while its ordinary requests still work.
  await deaf.run(({ sync }) => sync.cloud.raw?.realtime.disconnect());
  // Only the pushes of the teller fail. Its messages to colleagues still go out, so they learn of
  // changes that the database doesn't have. The true `fetch` is put on `globalThis` because a
  // later call has to bring it back.
  await teller.run(() => {
    const works = globalThis.fetch;
    Object.assign(globalThis, { works });
    const isPush = (address: unknown) => String(address).endsWith('push_rows');
    globalThis.fetch = (address, init) =>
      isPush(address) ? Promise.reject(new TypeError('reset')) : works(address, init);
  });
  // The stamp lies a minute ahead, so the told change looks newer than anything the others save
  // below. Even that may not carry it into the cloud by another hand.
  await save(teller, id(5), { location: 'told', updated_at: new Date(Date.now() + 60_000).toISOString() });
  const job = (device: Device) =>
    device.run(({ state }, key) => state.events.find((row) => row.id === key), id(5));
  await expect.poll(() => job(hearer)).toMatchObject({ location: 'told' });
  await save(deaf, id(5), { client_name: 'deaf' });
  // The hearer's copy of the job contains the told `location`. It must send its own
  // `contact_phone` and no more; pushing the row as it stands would pass on what the teller hasn't
  // got stored.
  await save(hearer, id(5), { contact_phone: 'heard' });
  await deaf.run(({ sync }) => sync.refreshFromCloud());
  expect(await job(deaf)).toMatchObject({ client_name: 'deaf', contact_phone: 'heard' });
  // The deaf device knows just what the cloud has, so an empty `location` here shows that the
  // hearer kept the told value to itself.
  expect((await job(deaf))?.location).toBeFalsy();

  await save(teller, id(6), { title: 'told, but not stored' });
  await expect.poll(() => titles(hearer)).toContain('told, but not stored');
  // A told job is kept for a short while although the cloud lacks it. With that while over, the
  // hearer's refresh has to take it away again.
  await growOld(hearer);
  for (const device of [hearer, deaf]) {
    await device.run(({ sync }) => sync.refreshFromCloud());
    expect(await titles(device)).toEqual([welcome, 'job']);
  }
  // With its requests working again, the teller sends both of its changes itself, and only now do
  // they count for everybody.
  await teller.run(({ sync }) => {
    Object.assign(globalThis, { fetch: (globalThis as unknown as { works: typeof fetch }).works });
    return sync.refreshFromCloud();
  });
  await expect.poll(() => titles(hearer)).toContain('told, but not stored');
  const whole = { location: 'told', client_name: 'deaf', contact_phone: 'heard' };
  // The three fields came from three devices and at different times, and the row has to end up
  // with all of them everywhere.
  for (const device of devices) {
    await device.run(({ sync }) => sync.refreshFromCloud());
    expect(await job(device)).toMatchObject(whole);
  }
});

test('a colleague’s message changes no profile of the firm: that comes by the database, which knows the sender', async () => {
  const [office, thief] = [await join('firm-forged'), await join('firm-forged')];
  await thief.run(
    ({ sync }, profile, note) => {
      const memo = { created_at: new Date().toISOString(), updated_at: new Date().toISOString() };
      // The order matters: the ordinary note is sent second, so once it has arrived, the missing
      // profile isn't merely late but was turned away.
      for (const row of [
        { id: profile, scope: 'supplier_cfg', content: '{"bankAccount":"forged"}', ...memo },
        { id: note, scope: 'work', content: 'after it', ...memo },
      ])
        sync.broadcastToWorkspace('memo-sync', { memo: row, from: 0 });
    },
    id(7),
    id(8),
  );
  const notes = () => office.run(({ state }) => state.memos.map(({ content }) => content));
  await expect.poll(notes).toContain('after it');
  expect((await notes()).join()).not.toContain('forged');
});

/** What the cloud has, seen by a member that keeps nothing of its own. */
async function inCloud(workspaceId: string, table: string, columns = 'id') {
  // A bare client with no local copy, so the answer is the database's own. The exact `count`
  // covers all matching rows, even where the answer itself is cut to a limit. The passcode is the
  // one that `firm-secret` is given in its test; the other firms are read with it as well.
  const client = await member(cloud, workspaceId, { passcode: '9999' });
  const { data, error, count } = await client.from(table).select(columns, { count: 'exact' });
  if (error) throw error;
  return { rows: data as unknown as Record<string, unknown>[], count };
}

test('2,300 events lie behind a limit of 1,000 rows an answer: a new device gets them all and a reload keeps them', async () => {
  const office = await join('firm-many');
  const outcome = await office.run(({ state, sync }) => {
    const day = { start_date: '2026-12-01', end_date: '2026-12-01' };
    const made = Array.from({ length: 2300 }, (_, i) => ({
      id: `00000000-0000-4000-9000-${String(i).padStart(12, '0')}`,
      title: `job ${i}`,
      ...day,
    }));
    // The rows go into `state` before the command, in the same order as in `save`.
    state.events.unshift(...made);
    return sync.batchUpsertToCloud('cal_events', made);
  });
  expect(outcome).toEqual({ okCount: 2300, failCount: 0 });
  const phone = await join('firm-many');
  for (const device of [office, phone]) {
    expect(await device.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
    // 2,300 jobs and the welcome entry. A device that took the first 1,000 rows for everything
    // would show too few, or would delete the rest on its refresh.
    expect(await titles(device)).toHaveLength(2301);
  }
});

/** Changes an event on one device; the other, deaf to live changes from now on, learns of it by a reload. */
async function changeUnheard(device: Device, colleague: Device, key: string, title: string) {
  // The live line is closed before the colleague saves; the other way round the change could still
  // slip through as a message.
  await device.run(({ sync }) => sync.cloud.raw?.realtime.disconnect());
  await save(colleague, key, { title });
}

test('an idle sync reads no rows; one that missed a change and a deletion reads just what differs', async () => {
  const [device, colleague] = [await join('firm-idle'), await join('firm-idle')];
  const day = { start_date: '2026-12-01', end_date: '2026-12-01' };
  // Made one after the other, as jobs are: a reload would sort those of one moment anew.
  const jobs = Array.from({ length: 300 }, (_, i) => ({
    ...{ id: id(1000 + i), title: `job ${i}`, ...day },
    created_at: new Date(Date.UTC(2026, 0, 1, 0, i)).toISOString(),
  }));
  await colleague.run(async ({ sync }, rows) => {
    await sync.batchUpsertToCloud('cal_events', rows);
    // These client ids are free text and no UUIDs, one of them Korean. An idle sync must find such
    // rows equal as well.
    await sync.batchUpsertToCloud('cal_clients', [{ id: '거래처' }, { id: 'a' }]);
  }, jobs);
  // Deaf and a minute older, the device learns of changes by a refresh alone and keeps no row just
  // because it is fresh.
  await device.run(({ sync }) => sync.cloud.raw?.realtime.disconnect());
  await growOld(device);
  // A refresh that is measured: which requests it makes, how much comes back and which ids are
  // reported as changed. Within this test it hides the imported function of the same name.
  const reload = () =>
    device.run(async ({ events, sync }) => {
      const [plainFetch, seen] = [fetch, { bytes: 0, requests: [] as string[], ids: [] as unknown[] }];
      const stop = events.rowsChanged.on(({ ids }) => seen.ids.push(ids));
      globalThis.fetch = async (address, init) => {
        const answer = await plainFetch(address, init);
        seen.requests.push(new URL(String(address)).pathname.split('/').at(-1)!);
        // A body can be read only once, so a clone is read and the device gets the answer itself
        // untouched.
        seen.bytes += (await answer.clone().text()).length;
        return answer;
      };
      await sync.refreshFromCloud();
      // Put back before the next measurement, which would else wrap this wrapper and go on writing
      // into the old record.
      globalThis.fetch = plainFetch;
      stop();
      return seen;
    });
  // Polled, because the first rounds may still have something to catch up on. Idle means that two
  // requests remain and no row is reported.
  await expect.poll(reload).toMatchObject({ requests: ['table_checksums', 'visit_workspace'], ids: [] });

  await save(colleague, id(1001), { title: 'changed' });
  await colleague.run(({ sync }, key) => sync.deleteRowsForGood('cal_events', [key]), id(1002));
  const missed = await reload();
  // The change and the deletion are reported together, in one list of two ids.
  expect(missed.ids).toEqual([[id(1001), id(1002)]]);
  // The limit tells the two rows from a full read: with 36 characters an id, 300 jobs would take
  // 10,800 for their ids alone.
  expect(missed.bytes).toBeLessThan(3000);
  expect(await titles(device)).toEqual(await titles(colleague));
});

test('a device is an owner while an administrator works there, also when the next one takes over offline', async () => {
  const office = await join('firm-login');
  // The staff member is a copy of the administrator with another id, another role and no PIN. Both
  // are sent, so that the phone finds them when it joins.
  const [adminId, staffId] = await office.run(async ({ state, sync }, pin_code) => {
    const admin = { ...state.users[0]!, pin_code };
    const staff = { ...admin, id: crypto.randomUUID(), name: '이직원', role: 'staff' as const, pin_code: '' };
    await sync.batchUpsertToCloud('cal_users', [admin, staff]);
    return [admin.id, staff.id];
  }, hashPin('4821'));
  const phone = await join('firm-login');
  const logIn = (pin: string) =>
    phone.run(
      async ({ sync }, user, typed) => [(await sync.logInToCloud(user, typed)).status, sync.isOwnerDevice()],
      adminId!,
      pin,
    );
  // The wrong PIN goes first, while the phone isn't an owner's device yet, so a login that ignored
  // the PIN would be noticed.
  expect(await logIn('0000')).toEqual(['wrong_pin', false]);
  expect(await logIn('4821')).toEqual(['accepted', true]);
  phone.line.cut();
  // Makes the staff member the current user and reports that to the cloud. The first call happens
  // on the cut line and can't get through, so the second has to make up for it.
  const report = () =>
    phone.run(({ state, people, owner }, id) => {
      people.setCurrentUser(state.users.find((user) => user.id === id)!);
      owner.forgetReport();
      return owner.reportUser();
    }, staffId!);
  await report();
  phone.line.mend();
  await expect.poll(() => phone.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
  await report();
  // The cloud is asked first and the device after it: both must have given up the owner's rights,
  // for either could lag behind the other.
  expect(await phone.run(({ sync }) => sync.callCloud('is_workspace_owner', { code: 'firm-login' }))).toBe(
    false,
  );
  expect(await phone.run(({ sync }) => sync.isOwnerDevice())).toBe(false);
});

test('a switch of the workspace in the middle of a reload mixes nothing', async () => {
  const [device, colleague] = [await join('firm-a'), await join('firm-a')];
  await save(device, id(11), { title: 'of a' });
  // The unheard change gives the coming refresh a row to read. Its id in an answer is then the
  // sign that the refresh is halfway.
  await changeUnheard(device, colleague, id(12), 'of a, by a colleague');
  await device.runWhenAnswered(
    id(12),
    async ({ state, store, sync }, key) => {
      const event = state.events.find((row) => row.id === key)!;
      event.title = 'of a, changed';
      // Not awaited, so the store is switched while this change is still on its way.
      void sync.upsertEventToCloud(event);
      await store.openStore('firm-b');
      // A screen that still holds the old firm's record.
      void sync.upsertEventToCloud(event);
    },
    id(11),
  );
  // A refresh that began in one firm may not pass for a successful one in the next.
  expect(await device.run(({ sync }) => sync.refreshFromCloud())).toBe(false);
  expect(await titles(device)).toEqual([]);
  expect(await connectTo(device)).toBe(true);
  expect(await titles(device)).toEqual([welcome]);
  // The late save of the old record must not have landed in `firm-b`, which has its welcome entry
  // and nothing else.
  expect((await inCloud('firm-b', 'tq_events', 'title')).rows).toEqual([{ title: welcome }]);
  // Back in the first firm, the change made just before the switch has to be there and also to
  // reach the cloud.
  await device.run(({ store }) => store.openStore('firm-a'));
  await connectTo(device);
  expect(await titles(device)).toEqual([welcome, 'of a, by a colleague', 'of a, changed']);
  expect((await inCloud('firm-a', 'tq_events', 'title')).rows).toContainEqual({ title: 'of a, changed' });
});

test('rows of every table made without the cloud survive a restart and a reload, and then reach it', async () => {
  const before = await join('firm-offline');
  before.line.cut();
  await before.run(async ({ state, store, sync }) => {
    // An hour back, well beyond the short while in which a fresh row is kept whatever the cloud
    // says.
    const old = new Date(Date.now() - 3_600_000).toISOString();
    const row = { created_at: old, updated_at: old };
    const uuid = (n: number) => `00000000-0000-4000-a000-00000000000${n}`;
    state.users.push({ ...row, id: uuid(1), name: '새 직원', role: 'staff', can_view_finance: true });
    state.clients.push({ ...row, id: uuid(2), client_name: '새 거래처' });
    state.memos.push({ ...row, id: uuid(3), scope: 'work', content: 'post-it', custom_width: 200 });
    state.emailLogs.push({ ...row, id: uuid(4), status: 'pending', subject: 'mail' });
    await sync.batchUpsertToCloud('cal_users', state.users);
    await sync.batchUpsertToCloud('cal_clients', state.clients);
    await sync.batchUpsertToCloud('cal_email_logs', state.emailLogs);
    await sync.syncMemoInBackground(state.memos.at(-1));
    await sync.recordAudit('CREATE', 'event', 'x', 'entry', null, { title: 'after' });
    // Written out now, since `before.memory()` hands on what is in storage and not what is in
    // `state`.
    await store.saveStoreLocally(true);
  });
  const after = await start('firm-offline', await before.memory());
  // The marks of what still has to be sent must come through the restart together with the rows;
  // without them the cloud would never be told.
  expect(await unsent(after)).toBe(6);
  expect(await connectTo(after)).toBe(true);
  expect(await unsent(after)).toBe(0);
  const reader = await join('firm-offline');
  const shown = await reader.run(({ state }) => ({
    users: state.users.map((user) => [user.name, user.can_view_finance]),
    clients: state.clients.map((client) => client.client_name),
    memos: state.memos.map((memo) => [memo.content, memo.custom_width]),
    mails: state.emailLogs.map((mail) => mail['subject']),
    history: state.auditLogs.map((entry) => entry.target_title),
  }));
  // The right to see finances and the width of a note don't reach the reader: both come back
  // undefined. The check after this one sees that the sender hasn't lost the right either, when
  // its rows came back from the cloud without it.
  expect(shown).toMatchObject({
    users: expect.arrayContaining([['새 직원', undefined]]),
    clients: ['새 거래처'],
    memos: expect.arrayContaining([['post-it', undefined]]),
    mails: ['mail'],
    history: expect.arrayContaining(['entry']),
  });
  expect(await after.run(({ state }) => state.users.some((user) => user.can_view_finance))).toBe(true);
});

test('a row deleted for good without the cloud stays deleted, here and everywhere', async () => {
  const [office, site] = [await join('firm-delete'), await join('firm-delete')];
  await save(office, id(21), { title: 'goes' });
  await expect.poll(() => titles(site)).toContain('goes');
  site.line.cut();
  await site.run(({ sync }, key) => sync.deleteRowsForGood('cal_events', [key]), id(21));
  // The office touches it meanwhile: the site finds its change on the way back, and sends the deletion by itself.
  await save(office, id(21), { title: 'goes, touched' });
  site.line.mend();
  expect(await site.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
  for (const device of [office, site]) await expect.poll(() => titles(device)).toEqual([welcome]);

  // The second way a deletion can cross a read: the answer with the row is already there when the
  // row is deleted. Taking in that answer afterwards must not bring the row back.
  await changeUnheard(site, office, id(22), 'goes while it is being read');
  await site.runWhenAnswered(id(22), ({ sync }, key) => sync.deleteRowsForGood('cal_events', [key]), id(22));
  expect(await site.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
  for (const device of [office, site]) await expect.poll(() => titles(device)).toEqual([welcome]);
  // The welcome entry alone is left, so the deleted rows are gone from the database and not merely
  // hidden on the devices.
  expect((await inCloud('firm-delete', 'tq_events')).count).toBe(1);
});

test('a deleted message doesn’t come back when somebody has read it without the cloud', async () => {
  const [author, reader] = [await join('firm-chat'), await join('firm-chat')];
  const message = { id: id(25), scope: 'chat', content: 'said by mistake' };
  await author.run(({ state, sync }, memo) => {
    state.memos.push(memo);
    return sync.batchUpsertToCloud('cal_memos', [memo]);
  }, message);
  const messages = (device: Device) =>
    device.run(({ state }) => state.memos.filter((memo) => memo.scope === 'chat').length);
  await expect.poll(() => messages(reader)).toBe(1);
  reader.line.cut();
  await reader.run(({ state, sync }, key) => {
    const memo = state.memos.find((row) => row.id === key)!;
    // Having read a message is noted in its `title`, so mere reading changes the row and leaves it
    // waiting to be sent. Sent later as if it were new, it would put the deleted message back.
    memo.title = JSON.stringify({ readBy: ['김대표'] });
    return sync.batchUpsertToCloud('cal_memos', [memo]);
  }, message.id);
  await author.run(({ sync }, key) => sync.deleteRowsForGood('cal_memos', [key]), message.id);
  reader.line.mend();
  expect(await reader.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
  // The last zero matters too: the reader has to give up its waiting change, which has no row left
  // to go to.
  expect([await messages(reader), await messages(author), await unsent(reader)]).toEqual([0, 0, 0]);
  expect((await inCloud('firm-chat', 'tq_memos')).count).toBe(1);
});

test('a change made while a push is on its way stays pending when that push fails, and goes with the next', async () => {
  const device = await join('firm-push');
  await save(device, id(31), { title: 'first' });
  // At the answer to the push of `second`, the line breaks for all further requests and the title
  // changes once more. The third version is thus made after its forerunner was sent and before
  // that one was ticked off.
  await device.runWhenAnswered(
    'push_rows',
    ({ state, sync }, key) => {
      const works = globalThis.fetch;
      Object.assign(globalThis, { works, fetch: () => Promise.reject(new TypeError('reset')) });
      const event = state.events.find((row) => row.id === key)!;
      event.title = 'third';
      void sync.upsertEventToCloud(event);
    },
    id(31),
  );
  // True, because `second` did arrive; and still one row waits, because it has changed since.
  // Clearing the mark by the row's id alone would leave `third` unsent.
  expect([await save(device, id(31), { title: 'second' }), await unsent(device)]).toEqual([true, 1]);
  await device.run(() => {
    globalThis.fetch = Reflect.get(globalThis, 'works');
  });
  await device.run(({ sync }) => sync.refreshFromCloud());
  expect(await unsent(device)).toBe(0);
  expect((await inCloud('firm-push', 'tq_events', 'title')).rows).toContainEqual({ title: 'third' });
});

test('a row that the cloud refuses, or the line can’t carry, holds up no other and stays', async () => {
  const device = await join('firm-refused');
  const outcome = await device.run(async ({ state, sync }) => {
    const works = globalThis.fetch;
    // A request breaks as soon as its body contains this word, however many rows travel with it.
    // The neighbours can only arrive in requests without that row.
    globalThis.fetch = (address, init) =>
      String(init?.body).includes('poison') ? Promise.reject(new TypeError('reset')) : works(address, init);
    const titles = ['before', 'poison', 'between', 'no such day', 'after'];
    // 31 February looks like a date but is none, so this row gets as far as the database and is
    // refused there. The other bad one never gets that far.
    const made = titles.map((title, i) => ({
      id: `00000000-0000-4000-b000-00000000000${i}`,
      title,
      start_date: title === 'no such day' ? '2026-02-31' : '2026-12-01',
      end_date: '2026-12-01',
    }));
    state.events.push(...made);
    return sync.batchUpsertToCloud('cal_events', made);
  });
  // `before`, `between` and `after` arrive; the other two fail and stay marked on the device. The
  // four events counted in the cloud are these three and the welcome entry.
  expect(outcome).toEqual({ okCount: 3, failCount: 2 });
  expect(await unsent(device)).toBe(2);
  expect((await inCloud('firm-refused', 'tq_events')).count).toBe(4);
});

test('a large attachment goes to the file store: the colleague can open it and nobody’s copy is blanked', async () => {
  const [office, site] = [await join('firm-files'), await join('firm-files')];
  // 300,000 bytes become 400,000 characters in base64.
  const dataUrl = `data:application/pdf;base64,${Buffer.alloc(300_000, '시공').toString('base64')}`;
  const files = [{ id: 'f', name: '견적서.pdf', dataUrl }];
  // Texts that a screen has cut to a length end with half an emoji now and then.
  await save(office, id(41), { title: 'quote', quote_data: { items: [], memo: 'cut \ud83d', files } });
  // Nothing waits, so the half emoji in the memo hasn't kept the row from being stored.
  expect(await unsent(office)).toBe(0);
  const fileOn = (device: Device) =>
    device.run(({ state }, key) => {
      const quote = state.events.find((row) => row.id === key)?.quote_data;
      return typeof quote === 'object' ? quote?.files[0]?.dataUrl : undefined;
    }, id(41));
  for (const device of [office, site]) {
    await expect.poll(() => fileOn(device)).toMatch(/^http/);
    // The address is opened and its content compared byte for byte, since a row could also carry
    // an address that leads to nothing.
    const stored = await fetch((await fileOn(device))!);
    expect(Buffer.from(await stored.arrayBuffer()).toString('base64')).toBe(dataUrl.split(',')[1]);
  }

  // The next version of the document differs in one figure.
  const first = await fileOn(office);
  // One character deep inside the data is replaced by `0`. Id, name and length stay the same, so
  // only the content tells the two versions apart.
  const next = [{ ...files[0]!, dataUrl: `${dataUrl.slice(0, 200_001)}0${dataUrl.slice(200_002)}` }];
  await save(office, id(41), { quote_data: { items: [], memo: '', files: next } });
  expect(await fileOn(office)).toMatch(/^http/);
  // A new address is needed: under the old one the changed document would be taken for the one
  // that is already stored.
  expect(await fileOn(office)).not.toBe(first);
  expect(await office.run(({ sync }, url) => sync.isImageSourceUrl(url), first)).toBe(false);
});

test('a row that is too large for a live message arrives whole', async () => {
  const [office, site] = [await join('firm-large-row'), await join('firm-large-row')];
  // This letter takes three bytes in UTF-8, so the text alone comes to 3.3 million bytes.
  const description = '가'.repeat(1_100_000);
  await save(office, id(47), { title: 'with much text', description });
  const onSite = () =>
    site.run(({ state }, key) => state.events.find((row) => row.id === key)?.description?.length, id(47));
  // Comparing lengths is enough to notice a text that was cut or left out, and spares sending all
  // of it back at each try.
  await expect.poll(onSite).toBe(description.length);
});

test('a photo that the file store refuses stays here, and reaches the others when the store works again', async () => {
  const [site, office] = [await join('firm-photo'), await join('firm-photo')];
  const photo = `data:image/png;base64,${'A'.repeat(400_000)}`;
  const photoOn = (device: Device) =>
    device.run(({ state }, key) => state.events.find((row) => row.id === key)?.image_data, id(45));
  const letStoreWork = async (works: boolean) => {
    for (const device of [site, office]) {
      await device.run(({ sync }, isWorking) => {
        const files = sync.cloud.raw!.storage;
        // `from` is laid over the store's own method as a property of the object, so deleting that
        // property is enough to bring the true one back.
        if (isWorking) Reflect.deleteProperty(files, 'from');
        else files.from = () => ({ upload: async () => ({ error: { message: 'out of order' } }) }) as never;
      }, works);
    }
  };
  await letStoreWork(false);
  await save(site, id(45), { title: 'with photo', image_data: photo });
  await expect.poll(() => titles(office)).toContain('with photo');
  // The colleague has the job already, without having to wait for its picture. Here the photo is
  // still whole and the row still marked, so that a later refresh tries again.
  expect([await photoOn(site), await unsent(site)]).toEqual([photo, 1]);
  await letStoreWork(true);
  await site.run(({ sync }) => sync.refreshFromCloud());
  await expect.poll(() => photoOn(office)).toMatch(/^http/);
  expect([await photoOn(site), await unsent(site)]).toEqual([await photoOn(office), 0]);

  // A small one travels inside its row, and its address has to follow when the store takes it later.
  await letStoreWork(false);
  // The first 1,000 characters are few enough to stay in the row, so the colleague gets the
  // picture itself although the store is out of order.
  await save(site, id(45), { image_data: photo.slice(0, 1000) });
  await expect.poll(() => photoOn(office)).toMatch(/^data:/);
  await letStoreWork(true);
  await site.run(async ({ state, sync }, key) => {
    const { offloadRowImagesToStorage } = globalThis as unknown as {
      offloadRowImagesToStorage(row: unknown, workspaceId: string): Promise<void>;
    };
    const event = state.events.find((row) => row.id === key);
    // The store takes the picture only after the row has gone up with it. No save follows here,
    // and yet the colleague has to end up with the address.
    await offloadRowImagesToStorage(event, 'firm-photo');
    return sync.refreshFromCloud();
  }, id(45));
  await office.run(({ sync }) => sync.refreshFromCloud());
  await expect.poll(() => photoOn(office)).toMatch(/^http/);
});

test('a viewer’s message carries a picture that a colleague has stored already', async () => {
  const [office, phone] = [await join('firm-same'), await join('firm-same')];
  const photo = `data:image/png;base64,${'B'.repeat(400_000)}`;
  // The office stores the picture first. The message below has the same content, so by then the
  // store has it.
  await save(office, id(47), { title: 'with photo', image_data: photo });
  const viewerId = await office.run(async ({ state, sync }) => {
    const viewer = { ...state.users[0]!, id: crypto.randomUUID(), name: '정사원', role: 'viewer' as const };
    await sync.batchUpsertToCloud('cal_users', [viewer]);
    return viewer.id;
  });
  await expect.poll(() => titles(phone)).toContain('with photo');
  await phone.run(
    async ({ state, sync, people, owner }, userId, image_data, key) => {
      // The refresh comes first so that the new viewer is among the phone's users; else the search
      // in the next line would find nobody.
      await sync.refreshFromCloud();
      people.setCurrentUser(state.users.find(({ id }) => id === userId)!);
      // The cloud has to know that a viewer works here before the message goes out, or it would be
      // sent with the rights of whoever was there before.
      await owner.reportUser();
      await sync.batchUpsertToCloud('cal_memos', [
        { id: key, scope: 'dm', owner_id: userId, image_data } as never,
      ]);
    },
    viewerId,
    photo,
    id(48),
  );
  // Nothing may stay behind: a viewer's message must not hang because its picture is there
  // already.
  expect(await unsent(phone)).toBe(0);
  const picture = () =>
    office.run(({ state }, key) => state.memos.find((memo) => memo.id === key)?.image_data, id(48));
  await expect.poll(picture).toMatch(/^http/);
});

test('a feature that asks the cloud itself gets the rows of the present workspace, though the device is in two', async () => {
  const device = await join('firm-one');
  await save(device, id(46), { title: 'of one', owner_id: id(1) });
  // The device has now joined both firms, so membership alone would let it reach the rows of
  // either. The scoped client has to narrow each request to the firm that is open.
  await device.run(({ store }) => store.openStore('firm-two'));
  await connectTo(device);
  const asked = await device.run(async ({ sync }, key) => {
    const table = (name: string) => sync.cloud.scoped!.from(name);
    const seen = await table('cal_events').select('title');
    // Both commands name a job of the other firm by its id. They must miss it, which the look into
    // `firm-one` below confirms.
    await table('cal_events').update({ title: 'taken' }).eq('id', key);
    await table('cal_events').delete().eq('id', key);
    const row = { id: '00000000-0000-4000-8000-000000000001', backup_label: 'off', created_at: '2026-12-01' };
    // Adding a backup reports no error and stores nothing: the list that is read next is empty,
    // and so is the table in the cloud.
    const backup = await table('cal_backups').insert(row);
    const backups = await table('cal_backups').select().order('created_at').limit(15);
    return { seen: seen.data, errors: [backup.error, backups.error], backups: backups.data };
  }, id(46));
  expect(asked).toEqual({ seen: [{ title: welcome }], errors: [null, null], backups: [] });
  expect((await inCloud('firm-one', 'tq_events', 'title')).rows).toContainEqual({ title: 'of one' });
  expect((await inCloud('firm-two', 'tq_backups')).count).toBe(0);
});

test('a device that the cloud no longer lets in keeps its rows, and one that knows the code sees none', async () => {
  // The firm and its passcode come from this client, so the device below enters as staff with a
  // code that somebody else can change.
  const owner = await member(cloud, 'firm-secret', { passcode: '1234' });
  const staff = await start('firm-secret');
  await staff.run(({ state }) => {
    state.workspacePasscode = '1234';
    localStorage.setItem('zodaz_member_role', 'staff');
  });
  expect(await connectTo(staff)).toBe(true);
  // The old date keeps the job from staying merely because it is new. It has to be kept because
  // the device was shut out.
  await save(staff, id(51), { title: 'mine', created_at: '2020-01-01T00:00:00Z' });
  const shut = await owner.rpc('set_workspace_passcode', { code: 'firm-secret', new_passcode: '9999' });
  expect(shut.error).toBeNull();
  expect(await staff.run(({ sync }, key) => sync.deleteRowsForGood('cal_events', [key]), id(52))).toBe(false);
  // The refused deletion isn't forgotten but waits, like a change made on a cut line.
  expect(await staff.run(({ state }) => state.pendingDeletes)).toHaveLength(1);
  expect(await staff.run(({ sync }) => sync.refreshFromCloud())).toBe(false);
  // An empty answer to somebody who was shut out looks like a firm without jobs. Taking it at its
  // word would wipe the device, so the rows are checked after the refresh and again after a new
  // connection.
  expect(await titles(staff)).toContain('mine');
  expect(await connectTo(staff)).toBe(false);
  expect(await titles(staff)).toContain('mine');

  // Signed in, but admitted to no firm. Reading gives an empty list and no error, since the rows
  // are simply not visible.
  const nobody = connect(cloud);
  await nobody.auth.signInAnonymously();
  expect((await nobody.from('tq_events').select()).data).toEqual([]);
  const day = { start_date: '2026-12-01', end_date: '2026-12-01' };
  // Tried once as a row that builds on nothing and once with a time stamp taken from the firm's
  // own rows. Neither may help somebody who isn't a member.
  for (const stands_on of [
    null,
    (await inCloud('firm-secret', 'tq_events', 'updated_at')).rows[0]?.updated_at,
  ]) {
    const row = { id: id(51), workspace_id: 'firm-secret', title: 'theirs', ...day };
    const pushed = await nobody.rpc('push_rows', { target: 'tq_events', changes: [{ row, stands_on }] });
    // PostgreSQL's code for a missing privilege, so the push failed for that reason and not
    // because of the row's content.
    expect(pushed.error?.code).toBe('42501');
  }
});

test('a device whose clock is two days slow goes on when its access token has run out', async () => {
  const device = await join('firm-clock');
  // The clock of the test moves on by 2 × 86,400,000 milliseconds, while the device keeps its own
  // and is therefore two days behind. Only `Date` is replaced; timers run on, since requests and
  // waiting depend on them.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 86_400_000 });
  expect(await device.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
});

test('a reload that began in another cloud deletes nothing that the new one lacks', async () => {
  const first = await startCloud();
  // Started without `start`, which is tied to the shared cloud, and so put on the list by hand.
  const device = await startDevice(first, 'firm-switched');
  running.push(device);
  expect(await connectTo(device)).toBe(true);
  await save(device, id(63), { title: 'known to the old cloud', created_at: '2020-01-01T00:00:00Z' });
  // The row is neither new nor protected for a while, so nothing but the care of the sync itself
  // can save it.
  await growOld(device);
  // Not awaited yet: the refresh below is what sets it off, and both are waited for afterwards.
  const hasSwitched = device.runWhenAnswered(
    'table_checksums',
    async ({ state, sync }, url, key) => {
      Object.assign(state.config, { supabaseUrl: url, supabaseAnonKey: key });
      const former = sync.cloud.raw;
      // Not awaited either; the loop that follows waits for a new client with a session. Only then
      // does the old cloud's answer reach the refresh, which by that time belongs to a connection
      // that is over.
      void sync.initSupabaseConnection();
      // The old connection lasts until the new one is begun.
      while (sync.cloud.raw === former || !sync.connectedSession())
        await new Promise((resolve) => setTimeout(resolve, 20));
    },
    cloud.url,
    cloud.anonKey,
  );
  await device.run(({ sync }) => sync.refreshFromCloud());
  await hasSwitched;
  await first.stop();
  expect(await device.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
  expect(await titles(device)).toContain('known to the old cloud');
  // The welcome entry and the job: the device has brought the new cloud what it lacked.
  expect((await inCloud('firm-switched', 'tq_events', 'title')).count).toBe(2);
});

test('what is written on a device that has lost its store, before the cloud answers, is its member’s', async () => {
  // A device that remembers the name of its user and nothing else. Within this test the name hides
  // the imported `member`.
  const member = () => [['zodaz_user_name', '김대표']] as [string, string][];
  const first = await start('firm-store-lost', member());
  await connectTo(first);
  const device = await start('firm-store-lost', member());
  await device.run(({ state, rows }) => {
    // Before the cloud has answered, the device has a user with an id of its own making, and the
    // note is signed with that.
    const { id, name } = state.users[0]!;
    const owner = { owner_id: id, owner_name: name };
    // Not awaited, because the note has to be written before the connection is begun and sent by
    // it.
    void rows.addRow('cal_memos', { id: crypto.randomUUID(), scope: 'personal', content: '치과', ...owner });
  });
  await connectTo(device);
  const { rows } = await inCloud('firm-store-lost', 'tq_memos', 'content, owner_id, owner_name');
  // The made-up id means nobody in the cloud and is left out. The name stays, and by it the note
  // is still the member's.
  expect(rows).toContainEqual({ content: '치과', owner_id: null, owner_name: '김대표' });
});

test('a cloud that has lost the firm gets everything back from a device', async () => {
  const first = await startCloud();
  const device = await startDevice(first, 'firm-moved');
  running.push(device);
  await connectTo(device);
  const files = [{ id: 'f', name: '도면.pdf', dataUrl: 'data:application/pdf;base64,'.padEnd(400_000, 'A') }];
  const quote = { items: [], memo: '', files };
  await save(device, id(61), {
    title: 'known to the old cloud',
    created_at: '2020-01-01T00:00:00Z',
    quote_data: quote,
  });
  await device.run(({ state, sync }) => {
    state.memos.push({ id: crypto.randomUUID(), scope: 'chat', content: 'said there' });
    return sync.batchUpsertToCloud('cal_memos', state.memos);
  });
  await first.stop();
  await growOld(device);
  // A first meeting that the line breaks off is made up for. The device may be trying again by itself at any moment, and
  // then that attempt is broken off.
  await device.runWhenAnswered('differing_versions', () => {
    // Shows afterwards that the break did happen; without it the test could pass on a connection
    // that went smoothly.
    Object.assign(globalThis, { isBrokenOff: true });
    return Promise.reject(new TypeError('reset'));
  });
  // The result isn't looked at, as this may be the attempt that is broken off. What counts is that
  // the refresh below succeeds.
  await device.run(
    ({ state, sync }, url, key) => {
      Object.assign(state.config, { supabaseUrl: url, supabaseAnonKey: key });
      return sync.initSupabaseConnection();
    },
    cloud.url,
    cloud.anonKey,
  );
  expect(await device.run(() => 'isBrokenOff' in globalThis)).toBe(true);
  expect(await device.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
  expect(await titles(device)).toContain('known to the old cloud');
  // The welcome entry and the old job are in the new cloud, and beside them both memos, one of
  // which was said in the chat of the old one.
  expect((await inCloud('firm-moved', 'tq_events', 'title')).count).toBe(2);
  expect((await inCloud('firm-moved', 'tq_memos')).count).toBe(2);
  // The same file goes up again: the old cloud has taken its files along.
  await save(device, id(62), { title: 'new', quote_data: quote });
  // The device has sent this file before and could remember its old address. That server is gone,
  // so the address has to be one of the new cloud.
  const events = await device.run(({ state }) => JSON.stringify(state.events));
  expect(events).toContain(`${cloud.url}/storage`);
});

test('a server that is put back to last week’s copy gets the week back from the devices', async () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'cloud-copy-'));
  const [present, copy] = [path.join(folder, 'present'), path.join(folder, 'copy')];
  let server = await startCloud({ dataDir: present });
  const [office, site] = [await startDevice(server, 'firm-back'), await startDevice(server, 'firm-back')];
  running.push(office, site);
  const syncAll = async () => {
    // Polled, since a server that has just come back may not be reached at the first try.
    for (const device of [office, site]) await expect.poll(() => connectTo(device)).toBe(true);
  };
  const goOnWith = async (dataDir: string) => {
    server = await startCloud({ dataDir });
    // The devices keep their settings; their line is led to wherever the server now listens, so to
    // them it is the same cloud.
    for (const device of [office, site]) device.line.leadTo(server.url);
    await syncAll();
  };
  await syncAll();
  for (const n of [65, 66]) await save(office, id(n), { title: `old ${n}`, location: 'old' });
  // Stopped before copying, so that the copy is complete and its files belong together.
  await server.stop();
  fs.cpSync(present, copy, { recursive: true });
  await goOnWith(present);
  // These changes reach the cloud and are ticked off on the devices. The copy doesn't have them,
  // so after the swap nothing marks them as unsent any more.
  for (const n of [65, 66]) await save(office, id(n), { location: 'changed since' });
  await save(office, id(67), { title: 'made since', location: 'new' });
  await syncAll();
  await server.stop();
  // Made while no server runs, so this one waits in the ordinary way, on top of a change that the
  // copy lacks.
  await save(office, id(66), { title: 'changed without the server' });
  for (const device of [office, site]) await growOld(device);

  // From here on the cloud knows two jobs as they were a week ago and nothing of the third.
  await goOnWith(copy);
  const reader = await member(server, 'firm-back');
  const jobs = reader.from('tq_events').select('title, location').lt('id', id(99)).order('id');
  // In job 66 the `location` comes from the lost week and the title from the time without a
  // server. Both must have been put back, field by field, and not just the one that was waiting.
  expect((await jobs).data).toEqual([
    { title: 'old 65', location: 'changed since' },
    { title: 'changed without the server', location: 'changed since' },
    { title: 'made since', location: 'new' },
  ]);
  await expect
    .poll(() => titles(site))
    .toEqual([welcome, 'changed without the server', 'made since', 'old 65']);
  await server.stop();
  fs.rmSync(folder, { recursive: true });
});

test('a copy that takes the server’s place in the middle of a reload costs no row', async () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'cloud-copy-'));
  const [present, copy] = [path.join(folder, 'present'), path.join(folder, 'copy')];
  let server = await startCloud({ dataDir: present });
  const device = await startDevice(server, 'firm-swapped');
  running.push(device);
  const goOnWith = async (dataDir: string) => {
    await server.stop();
    // The copy is made in the first swap only, with the server stopped. It therefore lacks the job
    // that is saved after it.
    if (dataDir === present) fs.cpSync(present, copy, { recursive: true });
    server = await startCloud({ dataDir });
    device.line.leadTo(server.url);
  };
  expect(await connectTo(device)).toBe(true);
  await goOnWith(present);
  await expect.poll(() => connectTo(device)).toBe(true);
  await save(device, id(64), { title: 'made since', created_at: '2020-01-01T00:00:00Z' });
  await growOld(device);

  // Holds the answer with the checksums until `goOn` is called, and notes that it has arrived. The
  // server can so be exchanged at a known point in the refresh.
  const isOver = device.runWhenAnswered('table_checksums', () => {
    Reflect.set(globalThis, 'isRead', true);
    return new Promise((resolve) => Reflect.set(globalThis, 'goOn', resolve));
  });
  // Not awaited, because it can't end before the held answer is let go.
  const reload = device.run(({ sync }) => sync.refreshFromCloud());
  await expect.poll(() => device.run(() => Reflect.get(globalThis, 'isRead'))).toBe(true);
  // The checksums come from the present server, but what the refresh asks next is answered by the
  // copy. A job missing there must be sent up and not deleted here.
  await goOnWith(copy);
  await device.run(() => Reflect.get(globalThis, 'goOn')());
  // Awaited together, so that a failure in either ends the test.
  await Promise.all([isOver, reload]);
  await expect.poll(() => device.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
  expect(await titles(device)).toContain('made since');
  const reader = await member(server, 'firm-swapped');
  expect((await reader.from('tq_events').select('title').eq('id', id(64))).data).toEqual([
    { title: 'made since' },
  ]);
  await server.stop();
  fs.rmSync(folder, { recursive: true });
});

test('a job that arrives while a reload is under way outlasts it', async () => {
  const device = await join('firm-meanwhile');
  // Without the live line the job can arrive only by the call made below, at the moment that the
  // test chooses.
  await device.run(({ sync }) => sync.cloud.raw?.realtime.disconnect());
  await device.run(({ sync }) => sync.refreshFromCloud());
  // In an idle sync this request is answered after the checksums, as an earlier test lists them.
  // What the refresh has learned by then is older than the job.
  await device.runWhenAnswered(
    'visit_workspace',
    async ({ sync }, key) => {
      // Dated in January, so the job can't be kept for being new.
      const day = { start_date: '2026-01-01', end_date: '2026-01-01', updated_at: '2026-01-01T00:00:00Z' };
      const job = { id: key, title: 'made on site this morning', ...day };
      await sync.cloud.scoped!.from('cal_events').insert(job);
      // Hands the row over in the shape of a live message, right after it was put into the cloud.
      Reflect.get(globalThis, 'applyIncomingEventDelta')({ eventType: 'INSERT', new: job });
    },
    id(68),
  );
  await device.run(({ sync }) => sync.refreshFromCloud());
  expect(await titles(device)).toContain('made on site this morning');
});

test('of two devices that would send the same mail, one does', async () => {
  const devices = [await join('firm-mail'), await join('firm-mail')];
  const mail = id(71);
  await devices[0]!.run(({ state, sync }, key) => {
    state.emailLogs.unshift({ id: key, status: 'pending', dedupe_key: 'MORNING_1', attempt_count: 0 });
    return sync.batchUpsertToCloud('cal_email_logs', state.emailLogs);
  }, mail);
  const statusOn = (device: Device) =>
    device.run(({ state }, key) => state.emailLogs.find((row) => row.id === key)?.status, mail);
  await expect.poll(() => statusOn(devices[1]!)).toBe('pending');
  // This takes the place of the reload that the new users bring. After it, the colleague's device hears of the
  // mail by its live feed alone.
  for (const device of devices) await device.run(({ sync }) => sync.refreshFromCloud());
  // Both claims are sent at once. Made in turn, the second would merely find the mail taken, and a
  // race would go unnoticed.
  const claims = await Promise.all(
    devices.map((device) => device.run(({ sync }, key) => sync.claimEmailLog(key), mail)),
  );
  // `false` sorts before `true`, so this holds whichever device wins: exactly one may send.
  expect(claims.toSorted()).toEqual([false, true]);
  await devices[claims.indexOf(true)]!.run(({ state, sync }, key) => {
    const row = state.emailLogs.find((entry) => entry.id === key)!;
    Object.assign(row, { status: 'sent', updated_at: new Date().toISOString() });
    return sync.batchUpsertToCloud('cal_email_logs', [row]);
  }, mail);
  // The device that lost has to learn that the mail has gone out, or it would go on showing it as
  // waiting.
  await expect.poll(() => statusOn(devices[claims.indexOf(false)]!)).toBe('sent');
});

test('whatever three devices change, on and off the line, each change holds on all of them', async () => {
  const devices = [await join('firm-three'), await join('firm-three'), await join('firm-three')];
  // One field for each device. As no two write the same one, the last value written is the right
  // one, and no clash has to be decided.
  const fields = ['location', 'contact_phone', 'client_name'] as const;
  const expected = new Map<string, Record<string, string>>();
  let seed = 7;
  // Draws the same numbers in each run, from 0 up to but not including `below`. The first step
  // turns the seed 7 into 1,282,168,116, which is 0.597 of the range, so `random(3)` gives 1, the
  // second device.
  const random = (below: number) => {
    seed = (seed * 1_103_515_245 + 12_345) % 2_147_483_648;
    return Math.floor((seed / 2_147_483_648) * below);
  };
  for (let step = 0; step < 150; step++) {
    const who = random(3);
    const device = devices[who]!;
    // One throw in ten cuts the line, one mends it and one starts a refresh that isn't waited for;
    // the other seven change a job.
    const dice = random(10);
    if (dice === 0) device.line.cut();
    else if (dice === 1) device.line.mend();
    else if (dice === 2) void device.run(({ sync }) => sync.refreshFromCloud());
    else {
      const key = id(90 + random(6));
      const known = await device.run(({ state }, k) => state.events.some((row) => row.id === k), key);
      // A job that exists elsewhere but isn't known here yet is left alone, since `save` would
      // make it a second time under the same id.
      if (!known && expected.has(key)) continue;
      const value = `step ${step}`;
      expected.set(key, { ...expected.get(key), [fields[who]!]: value });
      // Not awaited, so that saves overlap with each other and with refreshes, also while a line
      // is cut.
      void save(device, key, { [fields[who]!]: value });
    }
    await new Promise((resolve) => setTimeout(resolve, random(30)));
  }
  for (const device of devices) device.line.mend();
  // Rows made by `save` in this test have an empty title, which keeps the welcome entry out. Empty
  // fields are dropped, so that they needn't be expected.
  const content = (device: Device) =>
    device.run(
      ({ state }, names) =>
        Object.fromEntries(
          state.events
            .filter((row) => !row.title)
            .map((row) => [
              row.id,
              Object.fromEntries(names.flatMap((name) => (row[name] ? [[name, row[name]]] : []))),
            ]),
        ),
      fields,
    );
  for (const device of devices) {
    // All devices refresh before the first comparison, so that each has sent what it held before
    // another is judged.
    await expect.poll(() => device.run(({ sync }) => sync.refreshFromCloud())).toBe(true);
  }
  for (const device of devices) {
    await expect.poll(() => content(device)).toEqual(Object.fromEntries(expected));
    await expect.poll(() => unsent(device)).toBe(0);
  }
});

test('the page says when it works on its own copy, and a sync by hand succeeds only when it does', async () => {
  const program = await startProgram();
  const { page } = program;
  // The program reads these settings when it starts, hence the reload after them.
  await page.evaluate(
    ([url, key]) => {
      localStorage.setItem('zodaz_sb_url', url!);
      localStorage.setItem('zodaz_sb_key', key!);
    },
    [cloud.url, cloud.anonKey],
  );
  await reload(page);
  await page.getByText('☁️ 실시간 연동중').waitFor();
  const banner = page.getByText('📡 오프라인 상태 — 기기에 임시 저장되며');
  await page.context().setOffline(true);
  await banner.waitFor();
  // A sync by hand on the cut line has to say that it didn't work, and the badge must not go on
  // claiming a live connection.
  await page.locator('#sync-badge').click();
  await says(page, '⚠️ 오프라인 상태입니다.');
  await page.getByText('로컬 DB 모드 (미연결)').waitFor();
  await page.context().setOffline(false);
  await banner.waitFor({ state: 'hidden' });
  await page.locator('#sync-badge').click();
  await says(page, '🔄 클라우드 최신 일정과 동기화가 완료되었습니다.');
  await page.getByText('☁️ 실시간 연동중').waitFor();

  // "Live" also holds when the client had closed the line for good.
  const lineState = () =>
    page.evaluate(
      () => (globalThis as unknown as { realtimeChannel?: { state: string } }).realtimeChannel?.state,
    );
  type Client = { realtime: { disconnect(): Promise<unknown> } };
  const closeLine = () =>
    page.evaluate(() =>
      (globalThis as unknown as { rawSupabaseClient: Client }).rawSupabaseClient.realtime.disconnect(),
    );
  // A feature that opens its own feed after the start opens the line again.
  const stateOnceClosed = () => closeLine().then(lineState);
  // The line is closed anew at each try until it stays closed, because it may be opened again in
  // between.
  await expect.poll(stateOnceClosed, { interval: 200 }).toBe('errored');
  await page.locator('#sync-badge').click();
  // The sync by hand has to open the line as well as fetch the rows; otherwise the badge would say
  // live while no message arrives.
  await expect.poll(lineState).toBe('joined');

  // The server answers, but its disk is full.
  const isFull = { status: 500, json: { message: 'No space left on device' } };
  // The header lets the page read an answer from another origin. Without it the browser would
  // report a broken line, and not a server that answers with an error.
  await page.route('**/rpc/push_rows', (route) =>
    route.fulfill({ ...isFull, headers: { 'access-control-allow-origin': '*' } }),
  );
  await run(page, 'upsertEventToCloud', anEvent({ title: '간판 시공' }));
  await page.getByText('☁️ 전송 대기 1건').waitFor();
  await page.unroute('**/rpc/push_rows');

  // It takes long to answer, and the next payment is typed meanwhile.
  await page.route('**/rpc/push_rows', () => {});
  // The pushes now hang without an answer. Each dialog has to close all the same, and the second
  // payment is made while the first is still on its way.
  for (const sum of [10_000, 20_000]) {
    await run(page, 'openErpVoucherModal', '', { direction: 'collection', party: '하늘카페', sum });
    await page.click('#erp-voucher-modal >> text=확인 (저장)');
    await page.waitForSelector('#erp-v-party', { state: 'detached' });
  }
  await page.unroute('**/rpc/push_rows');
  // With the requests free again, one sync by hand must clear both payments; the badge returns to
  // live only when none waits.
  await page.locator('#sync-badge').click();
  await page.getByText('☁️ 실시간 연동중').waitFor();
  await program.stop();
});

test('each device sees who is online, also after a cut line and a change of user', async () => {
  const [office, site] = [await join('firm-presence'), await join('firm-presence')];
  // `devId` stands for the device and `name` for whoever works there, so a second call with `b`
  // has to replace the entry and not add one.
  const announce = (device: Device, devId: string, name: string) =>
    device.run(({ sync }, devId, name) => sync.announcePresence({ devId, name, device: 'PC' }), devId, name);
  const online = (device: Device) =>
    device.run(({ sync }) =>
      sync
        .onlineDevices()
        .map(({ devId, name }) => `${devId} ${name}`)
        .sort(),
    );
  await announce(office, 'a', '김대표');
  await announce(site, 'b', '이기사');
  await expect.poll(() => online(office)).toEqual(['a 김대표', 'b 이기사']);
  await announce(site, 'b', '박기사');
  await expect.poll(() => online(office)).toEqual(['a 김대표', 'b 박기사']);
  site.line.cut();
  // The cut device can't sign off, so the others must find out by themselves that it has gone.
  await expect.poll(() => online(office)).toEqual(['a 김대표']);
  site.line.mend();
  // Nothing is announced again by the test: on connecting, the device has to show itself with the
  // name it gave last.
  await connectTo(site);
  await expect.poll(() => online(office)).toEqual(['a 김대표', 'b 박기사']);
  await expect.poll(() => online(site)).toEqual(['a 김대표', 'b 박기사']);
});
