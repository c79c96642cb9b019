/*
 * Moves devices between firms in one shared cloud and checks both ends: what the user reads and
 * the device keeps, and which rows the cloud holds. Most tests call the device's modules through
 * `run`, with `join` making the switch and returning a snapshot, while `inCloud` reads the tables
 * with the service key. The test with the phone drives real pages instead. Nothing here empties
 * the cloud between tests, so a test that founds a firm or counts rows needs codes that the
 * earlier ones left alone. What a test starts goes into `running` and is stopped after it.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { connect, device as member } from '../cloud/server/devices.ts';
import { type Cloud, startCloud } from '../cloud/server/index.ts';
import { askHost } from './bridge';
import { type Device, startDevice } from './devices.ts';
import { goTo, reload } from './loading';
import { repeatPin } from './page';
import { openPhone, startProgram } from './program';
import { says } from './toasts';

let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

const running: { stop(): Promise<unknown> }[] = [];
// `splice(0)` empties the list while handing over its entries, so the next test doesn't stop them
// a second time. The hook also runs after a failed test.
afterEach(async () => {
  for (const each of running.splice(0)) await each.stop();
});

/**
 * `memory` is what the device has stored before it starts, such as the code of its firm or its
 * role.
 */
async function start(workspaceId: string, memory: Record<string, string> = {}) {
  const device = await startDevice(cloud, workspaceId, Object.entries(memory));
  running.push(device);
  return device;
}

/**
 * A field left out reaches `applyWorkspaceSwitch` as undefined. That differs from an empty
 * passcode, and a given `role` stands for an invitation link, which may join a firm but not found
 * one.
 */
interface Wish {
  code: string;
  name?: string;
  passcode?: string;
  user?: string;
  role?: 'staff' | 'admin';
}

/** Joins as the screens do, and gives what the user reads and where the device is then. */
const join = (device: Device, wish: Wish) =>
  device.run(async ({ state, workspaces }, { code, name, passcode, user, role }) => {
    const page = globalThis as unknown as {
      showToast: { wrap(step: string, wrapper: (inner: unknown, message: string) => void): void };
      said: string;
    };
    // The wrapper doesn't call the inner function, so the message is kept instead of shown. A
    // later message replaces an earlier one, and nothing here resets `said` between two joins.
    page.showToast.wrap('listen', (_, message) => {
      page.said = message;
    });
    // The snapshot is taken after the switch has finished, so a refused join shows where the
    // device stayed. Without a current user, `current` reads "undefined undefined".
    await workspaces.applyWorkspaceSwitch(code, name, passcode, user, role);
    return {
      said: page.said,
      at: state.workspaceId,
      stored: localStorage.getItem('zodaz_workspace_id'),
      users: state.users.map((each) => `${each.name} ${each.role}`),
      current: `${state.currentUser?.name} ${state.currentUser?.role}`,
    };
  }, wish);

/** What lies in the cloud, past all rules. */
async function inCloud(table: string, workspaceId: string, column: string) {
  // The service key passes the access rules of the tables, so a row can't be missing here merely
  // because a device may not see it.
  const maker = connect({ url: cloud.url, anonKey: cloud.serviceKey });
  const { data, error } = await maker.from(table).select(column).eq('workspace_id', workspaceId);
  // A failed query must not look like an empty table, since several tests expect an empty list.
  if (error) throw error;
  return (data as unknown as Record<string, string>[]).map((row) => row[column]);
}

test('a firm is founded, and joined with its passcode alone', async () => {
  const owner = await start('nv-1');
  // The outer spaces go and the inner one becomes a hyphen, so "  한빛 광고 " gives the code "한빛-광고".
  const founded = await join(owner, { code: '  한빛 광고 ', name: '한빛', passcode: '7777', user: '김대표' });
  expect(founded).toMatchObject({
    said: "🏠 '한빛' (코드: 한빛-광고) 회사 캘린더에 연결되었습니다!",
    at: '한빛-광고',
    stored: '한빛-광고',
    users: ['김대표 admin'],
  });

  // The firm's code is stored beforehand, so that after a refusal `stored` can prove that it was
  // not overwritten.
  const colleague = await start('nv-2', { zodaz_workspace_id: 'nv-2' });
  // Three different refusals: a blank code, a wrong passcode, and an invitation to a code that
  // doesn't exist. The last one uses the firm's name, which is not its code.
  const refusals: [Wish, string][] = [
    [{ code: ' ' }, '회사 전용코드를 입력해 주세요.'],
    [
      { code: '한빛-광고', passcode: '1' },
      '🔒 이 방은 비밀번호가 설정되어 있습니다. 올바른 비밀번호를 입력해 주세요.',
    ],
    [{ code: '한빛', role: 'staff' }, expect.stringContaining('존재하지 않는 회사 전용코드입니다')],
  ];
  for (const [wish, said] of refusals) {
    expect(await join(colleague, wish)).toMatchObject({ said, at: 'nv-2', stored: 'nv-2' });
  }
  // Code and passcode are right this time, so the cut line is the only reason left to refuse, and
  // the message has to say so.
  colleague.line.cut();
  expect(await join(colleague, { code: '한빛-광고', passcode: '7777' })).toMatchObject({
    said: expect.stringContaining('인터넷 연결'),
    at: 'nv-2',
    stored: 'nv-2',
  });
  colleague.line.mend();
  // The refused invitation with the code "한빛" must not have founded a firm on the way.
  expect(await inCloud('tq_workspaces', '한빛', 'workspace_id')).toEqual([]);

  const wish = { code: '한빛-광고', passcode: '7777', user: '이과장' };
  expect((await join(colleague, wish)).users).toEqual(['김대표 admin', '이과장 admin']);
  // Joining again under the same name finds the account that is there instead of adding a third.
  expect((await join(colleague, wish)).users).toHaveLength(2);
  // Another name from a device that already belongs to the firm renames its account: 이과장 becomes
  // 이부장 and there are still two users. The empty passcode is accepted and, as the last line
  // checks, doesn't replace the stored one.
  const renamed = await join(colleague, { ...wish, passcode: '', user: '이부장' });
  expect(renamed).toMatchObject({ users: ['김대표 admin', '이부장 admin'], current: '이부장 admin' });
  // The rows may arrive after the join has returned, hence the polling. They are sorted because a
  // query without an order promises none.
  await expect
    .poll(async () => (await inCloud('tq_users', '한빛-광고', 'name')).sort())
    .toEqual(['김대표', '이부장']);
  expect(await colleague.run(({ state }) => state.workspacePasscode)).toBe('7777');
});

test('a second PC gives nobody another name, though the first has entered nothing yet', async () => {
  const first = await start('nv-8');
  // No name is given, so this device works under the default account 관리자. The partner must get an
  // account beside it, not rename it.
  await join(first, { code: 'nv-9' });
  const partner = await start('nv-10');
  expect(await join(partner, { code: 'nv-9', user: '박실장' })).toMatchObject({
    users: ['관리자 admin', '박실장 admin'],
    current: '박실장 admin',
  });
  // Fetches what the partner has written. The first device must still be 관리자 after it has seen the
  // other's account.
  await first.run(({ sync }) => sync.refreshFromCloud());
  expect(await first.run(({ state }) => state.currentUser?.name)).toBe('관리자');
});

test('a switch while a save waits carries no row from one firm to the other', async () => {
  const device = await start('nv-old');
  // The device connects first and loses the line afterwards, so the save below belongs to a firm
  // that it really is in, and waits.
  await device.run(({ sync }) => sync.initSupabaseConnection());
  device.line.cut();
  await device.run(({ state, sync }) => {
    const event = {
      id: '00000000-0000-4000-8000-000000000002',
      title: 'of the old firm',
      start_date: '2026-12-01',
      end_date: '2026-12-01',
    };
    state.events.push(event);
    return sync.upsertEventToCloud(event);
  });
  // The line is back before the switch. The waiting save can now go out while the device changes
  // firms, which is when a row could end up in the wrong one.
  device.line.mend();
  const titles = () => device.run(({ state }) => state.events.map((event) => event.title));
  await join(device, { code: 'nv-new', user: '김대표' });
  expect(await titles()).not.toContain('of the old firm');
  expect(await inCloud('tq_events', 'nv-new', 'title')).toHaveLength(1);
  // The way back shows that the save was not dropped either: the event is on the device again and
  // in the cloud under its own firm.
  await join(device, { code: 'nv-old', user: '김대표' });
  expect(await titles()).toContain('of the old firm');
  expect(await inCloud('tq_events', 'nv-old', 'title')).toContain('of the old firm');
});

test('a staff invitation in the owner’s name gives no owner’s rights until the PIN is entered', async () => {
  const owner = await start('nv-3');
  await join(owner, { code: 'nv-4', user: '김대표' });
  const phone = await start('nv-5');
  // The invitation names the owner's account but asks for the staff role. The device gets neither
  // the account nor its rights, only a viewer who still has to log in.
  const asBoss = await join(phone, { code: 'nv-4', user: '김대표', role: 'staff' });
  expect(asBoss.current).toBe('로그인 필요 viewer');
  // Writes the state into the device's memory, which the next device starts with. That stands for
  // a restart of the same phone.
  await phone.run(({ store }) => store.saveStoreLocally(true));
  const restarted = await start('nv-4', Object.fromEntries(await phone.memory()));
  // `followUsers` settles anew who the current user is. Calling it before and after the PIN shows
  // whether the right comes from the PIN or merely from the stored name.
  const roleAfterStart = () =>
    restarted.run(({ people, state }) => {
      people.followUsers();
      return state.currentUser?.role;
    });
  expect(await roleAfterStart()).toBe('viewer');
  // Takes the place of entering the PIN: it is noted first, then the user is set. With the note in
  // place, `followUsers` leaves the account its admin role.
  await restarted.run(({ state, people }) => {
    people.notePinEntered(state.users[0]!);
    people.setCurrentUser(state.users[0]!);
  });
  expect(await roleAfterStart()).toBe('admin');
  expect(await inCloud('tq_users', 'nv-4', 'role')).toEqual(['admin']);

  // The owner tries the staff link: the administrator's account keeps its name.
  const tried = await join(owner, { code: 'nv-4', user: '이기사', role: 'staff' });
  expect(tried).toMatchObject({ users: ['김대표 admin', '이기사 staff'], current: '이기사 staff' });
});

test('when the line breaks while a firm is loaded, the device is what and where it was', async () => {
  // Puts a first member into the firm, so that it exists with a passcode before the device tries
  // to join.
  await member(cloud, 'nv-6', { passcode: '1' });
  const device = await start('nv-7', { zodaz_member_role: 'staff', zodaz_finance_lock_mode: 'locked' });
  await device.run(() => {
    const { initSupabaseConnection } = globalThis as unknown as {
      initSupabaseConnection: { wrap(step: string, wrapper: () => Promise<boolean>): void };
    };
    // The line itself stays whole and only this function reports a failure. The switch thus gets
    // past the checks of code and passcode and breaks off later than with a cut line.
    initSupabaseConnection.wrap('broken line', async () => false);
  });
  expect(await join(device, { code: 'nv-6', passcode: '1', role: 'admin' })).toMatchObject({
    said: expect.stringContaining('인터넷 연결'),
    at: 'nv-7',
    stored: 'nv-7',
  });
  // The wish asked for the admin role. The stored role and the lock must nevertheless be the old
  // ones, not just the firm's code.
  const memory = Object.fromEntries(await device.memory());
  expect(memory).toMatchObject({ zodaz_member_role: 'staff', zodaz_finance_lock_mode: 'locked' });
});

test('a device of an earlier version enters no firm by chance that has the code it drew, but by its user’s choice', async () => {
  await member(cloud, 'nv-100000');
  // The stored mark says that this code has not been checked yet, and the cloud already has a
  // member under the same code.
  const device = await start('nv-100000', { zodaz_unchecked_workspace_id: 'nv-100000' });
  const connects = () => device.run(({ sync }) => sync.initSupabaseConnection());
  // The step runs first and the members are counted afterwards, whatever the step returned.
  const membersAfter = async (step: () => Promise<unknown>) => {
    await step();
    return (await inCloud('tq_members', 'nv-100000', 'id')).length;
  };
  // One member means that the device stayed outside when it connected by itself. The same code
  // chosen by the user then makes two, and from there on connecting succeeds.
  expect(await membersAfter(connects)).toBe(1);
  expect(await membersAfter(() => join(device, { code: 'nv-100000' }))).toBe(2);
  expect(await connects()).toBe(true);
});

test('drawn codes can’t be guessed', async () => {
  const device = await start('nv-100000');
  const codes = await device.run(({ workspaces }) =>
    Array.from({ length: 1000 }, () => workspaces.drawCode('nv-')),
  );
  // Takes off the prefix and the hyphens and puts the signs of all codes into one list, 12,000 for
  // 1000 codes.
  const signs = codes.flatMap((code) => [...code.replace(/^nv-/, '').replaceAll('-', '')]);
  expect(new Set(codes).size).toBe(codes.length);
  // Of 12 signs each, at least 50 bits.
  expect(signs).toHaveLength(12 * codes.length);
  // Counts how many different signs occur: 17 would give about 49 bits and fail, 18 just over 50,
  // and 32 would give 60. How evenly they are drawn is not measured.
  expect(12 * Math.log2(new Set(signs).size)).toBeGreaterThan(50);
});

test('a firm is found by its code in any case, a link founds none, and old codes keep their capitals', async () => {
  await member(cloud, 'nv-k3m9');
  await member(cloud, 'Hanbit');
  const device = await start('nv-11');
  // "Nv-K3m9" leads to the firm stored in small letters, while "Hanbit" must be found as it is and
  // not as "hanbit". The order matters, as the device has to be in "Hanbit" for the next check.
  for (const [code, at] of [
    ['Nv-K3m9', 'nv-k3m9'],
    ['Hanbit', 'Hanbit'],
  ] as const)
    expect(await join(device, { code })).toMatchObject({ at, stored: at });
  // One sign differs from a firm that exists. Because a role is given, the unknown code is refused
  // instead of founding a firm.
  expect(await join(device, { code: 'nv-k3m8', role: 'admin' })).toMatchObject({
    ...{ said: expect.stringContaining('존재하지 않는 회사 전용코드입니다'), at: 'Hanbit' },
  });
  expect(await inCloud('tq_workspaces', 'nv-k3m8', 'workspace_id')).toEqual([]);
});

test('a phone joins by invitation, is locked when the passcode changes, and can’t make itself an owner', async () => {
  const office = await startProgram();
  running.push(office);
  await askHost(office.page, 'saveConfig', {
    supabaseUrl: cloud.url,
    supabaseAnonKey: cloud.anonKey,
    workspaceId: 'office',
    workspaceName: '한빛',
  });
  // What the page has stored itself would otherwise remain beside the config just saved. After the
  // reload it starts from that config.
  await office.page.evaluate(() => localStorage.clear());
  await reload(office.page);
  await office.page.click('#workspace-chip');
  const setPasscode = async (passcode: string) => {
    await office.page.fill('#ws-cur-passcode-edit', passcode);
    await office.page.click('#btn-save-cur-ws-passcode');
    await says(office.page, '비밀번호가 저장되었습니다');
  };
  // The passcode must get to the cloud, so the page has to be connected before it is set.
  await office.page.waitForSelector('#sync-badge.online');
  await setPasscode('1111');

  const reply = await askHost(office.page, 'getLocalMobileUrl');
  if (!reply.ok) throw new Error(reply.error);
  // The cloud of this test listens on the loopback address alone; a browser reaches that only from there.
  const address = `http://127.0.0.1:${new URL(reply.url).port}/`;
  // A picture has the same origin as the program but runs none of its scripts. The storage can so
  // be filled with the cloud's address and key before the program starts for the first time.
  const phone = await openPhone(`${address}assets/icon.png`);
  running.push({ stop: () => phone.close() });
  await phone.evaluate(
    ([url, key]) => {
      localStorage.setItem('zodaz_sb_url', url!);
      localStorage.setItem('zodaz_sb_key', key!);
    },
    [cloud.url, cloud.anonKey],
  );
  const workspaces = async () => {
    const maker = connect({ url: cloud.url, anonKey: cloud.serviceKey });
    return (await maker.from('tq_workspaces').select('workspace_id')).data?.length;
  };
  const before = await workspaces();
  await goTo(phone, `${address}?ws=office&user=${encodeURIComponent('박기사')}&role=staff&pass=1111`);
  await says(phone, '회사 캘린더에 연결되었습니다!');
  // The link's query, and with it the passcode, is gone from the address after joining.
  expect(phone.url()).toBe(address);
  expect(await phone.textContent('#m-user-short-name')).toBe('박기사');
  expect(await workspaces()).toBe(before);

  await setPasscode('2222');
  const lock = phone.locator('#staff-pass-lock');
  // The open phone locks without a reload, just because the passcode was changed at the office.
  await lock.waitFor({ state: 'visible' });
  // Without a line to the cloud a restart opens it no more.
  await phone.route(`${cloud.url}/**`, (request) => request.abort());
  await reload(phone);
  await phone.waitForSelector('#sync-badge.offline', { state: 'attached' });
  expect(await lock.isVisible()).toBe(true);
  await phone.unroute(`${cloud.url}/**`);
  // The check that each start makes with the old passcode is answered only after the new one was entered.
  let [isChecked, isEntered] = [false, false];
  await phone.route(
    `${cloud.url}/rest/v1/rpc/open_workspace`,
    async (route) => {
      // The cloud answers at once, while the phone still has the old passcode, and only the
      // delivery is held back. A call without `workspace_name` is taken for the check at the
      // start; others pass without delay.
      const response = await route.fetch();
      if (!route.request().postDataJSON().workspace_name) {
        isChecked = true;
        await expect.poll(() => isEntered).toBe(true);
      }
      await route.fulfill({ response });
    },
    { times: 2 },
  );
  await reload(phone);
  await expect.poll(() => isChecked).toBe(true);
  // The old passcode comes first and must leave the lock closed, which the next round checks
  // before the new one is entered.
  for (const [passcode, said] of [
    ['1111', '비밀번호가 일치하지 않습니다'],
    ['2222', '회사 달력 연결이 재개되었습니다'],
  ] as const) {
    expect(await lock.isVisible()).toBe(true);
    await phone.fill('#lock-staff-pass-input', passcode);
    await phone.press('#lock-staff-pass-input', 'Enter');
    await says(phone, said);
  }
  await lock.waitFor({ state: 'hidden' });
  // Lets the held answer go. It refuses the old passcode, and the short wait gives it time to
  // arrive: it must not close the lock again.
  isEntered = true;
  await phone.waitForTimeout(300);
  expect(await lock.isVisible()).toBe(false);
  await phone.waitForFunction(() => (globalThis as { realtimeChannel?: unknown }).realtimeChannel);

  const device = () =>
    phone.evaluate(() => [localStorage['zodaz_member_role'], localStorage['zodaz_finance_lock_mode']]);
  // The passcode is right, but the office has no PIN yet that could prove the owner, so the phone
  // stays a locked staff device.
  await goTo(phone, `${address}?ws=office&role=admin&pass=2222`);
  await says(phone, '이 기기를 대표용으로 바꿀 수 없습니다');
  expect(await device()).toEqual(['staff', 'locked']);

  await office.page.click('#btn-toggle-ws-qr');
  await office.page.click('#ws-no-pin-notice button');
  await office.page.fill('#usr-pin', '8642');
  await office.page.click('#btn-save-user');
  await repeatPin(office.page, '8642');
  await office.page.waitForSelector('#user-modal', { state: 'hidden' });
  // The same link as before. Now that the owner has a PIN the phone asks for it, and the right one
  // makes it the owner's device.
  await goTo(phone, `${address}?ws=office&role=admin&pass=2222`);
  await phone.fill('#finance-pin-input', '8642');
  await phone.press('#finance-pin-input', 'Enter');
  await says(phone, '회사 캘린더에 연결되었습니다!');
  expect(await device()).toEqual(['boss', 'unlocked']);
  // The closed window's step back in the history would cancel the visit.
  await phone.waitForFunction(() => !history.state?.openLayers);
  expect(phone.url()).not.toContain('pass=');
  // A failed visit to an unknown firm must not cost the phone its role or its connection, although
  // the link asks for staff.
  await goTo(phone, `${address}?ws=nowhere&role=staff`);
  await says(phone, '존재하지 않는 회사 전용코드입니다');
  await phone.waitForSelector('#sync-badge.online', { state: 'attached' });
  expect(await device()).toEqual(['boss', 'unlocked']);
});
